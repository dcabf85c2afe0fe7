import { beforeAll, expect, test } from "vitest";
import { appState, resetAppState } from "../../renderer/records/state";
import { registry } from "../../renderer/shell/registry";
import { renderSidebar } from "../../renderer/shell/sidebar";
import { canOpenView, defaultViewForSession } from "../../renderer/shell/views";
import { nothing } from "../../renderer/ui/html";
import { createSessionUser } from "../../shared/auth";
import { viewIds } from "../../shared/contracts";
import { office } from "../support/requests";

const { users, roles, companies } = office();

beforeAll(() => {
  for (const view of viewIds) registry.views[view] = { body: () => nothing };
});

/** Signs a user in with the given roles and a company that has, or lacks, its required data. */
function enter(roleIds: string[], setupComplete = true): void {
  const user = { ...users.find(({ id }) => id === "operator")!, roleIds };
  resetAppState({ session: createSessionUser({ roles }, user), companies, dataLoaded: true });
  registry.places.companySetup = () => [{ label: "IBAN", done: setupComplete, detail: "", view: "companies" }];
}

/** What the sidebar leads to. */
function sidebarViews(): string[] {
  return Array.from(renderSidebar().text.matchAll(/data-view="(\w+)"/g), ([, view]) => view!).sort();
}

test.each<[roleIds: string[], first: string, allowed: string, offered?: string]>([
  [["role-operator"], "dashboard", "dashboard tasks companies counterparties invoices support updates"],
  [
    ["role-studio"],
    "studio",
    "tasks studio counterparties invoices cash accounting management vat balance ai support updates",
  ],
  [["role-customer-care"], "support", "support updates", "support"],
  [["role-customer-care", "role-operator"], "dashboard", "dashboard tasks companies support updates"],
])("%s starts on %s and may open its views", (roleIds, first, allowed, offered = allowed) => {
  enter(roleIds);
  expect(defaultViewForSession()).toBe(first);
  expect(viewIds.filter(canOpenView).sort()).toEqual(allowed.split(" ").sort());
  expect(sidebarViews()).toEqual(offered.split(" ").sort());
});

test("a company without its required data comes first, but only once the data are there", () => {
  enter(["role-admin"], false);
  expect(defaultViewForSession()).toBe("companies");
  expect(viewIds.filter(canOpenView).sort()).toEqual(["companies", "security", "support", "updates"]);
  expect(sidebarViews()).toEqual(["companies", "security", "support", "updates"]);
  enter(["role-operator"], false);
  expect(sidebarViews()).toEqual(["companies", "support", "updates"]);
  appState.dataLoaded = false;
  expect(defaultViewForSession()).toBe("dashboard");
});

test("the first view that may be opened takes the place of one that is not there yet", () => {
  enter(["role-operator"]);
  delete registry.views.dashboard;
  expect(defaultViewForSession()).toBe("tasks");
  registry.views.dashboard = { body: () => nothing };
});
