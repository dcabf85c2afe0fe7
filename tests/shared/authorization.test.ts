import { expect, test } from "vitest";
import {
  canManageKanbanWorkflow,
  canSeeStudioPrivate,
  isProfessionalUser,
  sessionHasPermission,
} from "../../shared/authorization";
import type { Scope } from "../../shared/contracts";

const rules: Record<string, (session?: Scope) => boolean> = {
  professional: isProfessionalUser,
  private: canSeeStudioPrivate,
  board: canManageKanbanWorkflow,
  support: (session) => sessionHasPermission(session, "support:manage"),
  supervises: (session) => sessionHasPermission(session, "support:supervise"),
};

test.each<[roles: string, allowed: string, rights?: Partial<Scope>]>([
  ["admin", "board"],
  ["accountant", "professional private board"],
  ["studio", "professional private board"],
  ["operator", ""],
  ["operator", "board", { permissionCodes: ["accounting:manage"] }],
  ["customer-care", "support"],
  ["customer-care-manager", "support supervises"],
  ["studio", "private board support supervises", { scope: "platform" }],
])("what the role %s allows by itself: %s", (role, allowed, rights) => {
  const nothing = { id: "", companyIds: [], permissionCodes: [], enabledModules: [] };
  const session: Scope = { ...nothing, scope: "company", roleIds: [`role-${role}`], ...rights };
  const found = Object.keys(rules).filter((name) => rules[name]!(session));
  expect(found.join(" ")).toBe(allowed);
});

test("without a session nothing is allowed", () => {
  expect(Object.values(rules).some((rule) => rule())).toBe(false);
});
