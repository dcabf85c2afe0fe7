import { expect, test } from "vitest";
import { computeStudioTeamWorkload } from "../../../main/services/studio/workload";
import type { KanbanCard, StudioClosureTask, StudioDocumentRequest } from "../../../shared/contracts";
import { firmOn, partner } from "../../support/firm";

const request = (parts: Partial<StudioDocumentRequest>) =>
  ({ companyId: "alfa", status: "richiesta", assignedUserId: "partner", ...parts }) as StudioDocumentRequest;
const card = (parts: Partial<KanbanCard>) =>
  ({ companyId: "alfa", status: "todo", assignee: "commercialista", ...parts }) as KanbanCard;
const task = (parts: Partial<StudioClosureTask>) =>
  ({ companyId: "alfa", status: "da_fare", assignedTo: "commercialista", ...parts }) as StudioClosureTask;

test("everybody's load is what he was given, heavier when it is due, and what waits for his role", () => {
  const firm = firmOn("2026-05-31");
  const data = {
    ...firm,
    // Who has no role takes up nothing that waits for none.
    users: firm.users.map((user) => (user.id === "bookkeeper" ? { ...user, roleIds: [] } : user)),
    studioDocumentRequests: [
      request({ dueDate: "2026-05-30" }),
      request({ dueDate: "2026-06-08" }),
      request({ status: "archiviata" }),
      request({ companyId: "gamma", assignedUserId: "clerk" }),
    ],
    kanbanCards: [
      card({ dueDate: "2026-06-07" }),
      card({ status: "archived" }),
      card({ status: "cancelled" }),
      card({ assignee: "cliente", dueDate: "2026-05-31" }),
      // One that was given by name waits for nobody else, whatever his role.
      card({ assignedUserId: "manager" }),
      card({ assignee: "nessuno" }),
    ],
    studioClosureTasks: [task({ companyId: "gamma" }), task({}), task({ status: "completata" })],
  };
  const rows = computeStudioTeamWorkload(data, partner, {});
  expect(rows.map(({ userId, loadScore, nextDueDate }) => [userId, loadScore, nextDueDate])).toEqual([
    // Two requests, one of them late; a card and two tasks of his role.
    ["partner", 3 * 2 + 2 + 4 * 2 + 5 + 2, "2026-05-30"],
    // The same card and the task of the client that they share.
    ["assistant", 2 + 4 + 2, "2026-06-07"],
    ["clerk", 2 + 2, "2026-05-31"],
    ["manager", 2, undefined],
    ["bookkeeper", 0, undefined],
  ]);
  expect(rows[0]).toMatchObject({ roleLabel: "Commercialista / Studio", companyIds: partner.companyIds });

  const ofGamma = computeStudioTeamWorkload(data, partner, { companyId: "gamma" });
  expect(ofGamma).toMatchObject([{ userId: "partner", companyIds: ["gamma"], openClosureTasks: 1, loadScore: 4 }]);
});
