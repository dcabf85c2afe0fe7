/*
 * Checks three kanban rules on plain values, without opening a page: how typed checklist text is
 * matched to existing items, where the arrows lead from a status, and how the time taken by work
 * is worded.
 */
import { expect, test } from "vitest";
import { leadTime, nextKanbanStatus, previousKanbanStatus } from "../../../renderer/kanban/cards";
import { parseChecklistText } from "../../../renderer/kanban/form";
import type { KanbanCard } from "../../../shared/contracts";

test("an item that is typed again stays the same one, and done", () => {
  const existing = [
    { id: "a", text: "verifica f24", done: false },
    { id: "b", text: "Invio", done: true },
  ];
  // Matching ignores case and outer spaces, and the new spelling replaces the old one under id a.
  // Invio has no mark yet stays done; the blank line and the bare [x] give no item.
  expect(parseChecklistText("[X] Verifica F24\r\n\n  Invio\n[x]\nArchivio", existing)).toEqual([
    { id: "a", text: "Verifica F24", done: true },
    { id: "b", text: "Invio", done: true },
    { id: undefined, text: "Archivio", done: false },
  ]);
});

test("the arrows lead through the work; what is blocked leaves it by another way", () => {
  expect([previousKanbanStatus("todo"), nextKanbanStatus("todo")]).toEqual([undefined, "integration"]);
  expect([previousKanbanStatus("taken"), nextKanbanStatus("later")]).toEqual(["later", "taken"]);
  expect([previousKanbanStatus("done"), nextKanbanStatus("done")]).toEqual(["review", undefined]);
  expect([previousKanbanStatus("blocked"), nextKanbanStatus("blocked")]).toEqual([undefined, undefined]);
});

// An hour and a half becomes 2 h and 36 hours become 2 gg; an end before the start counts as 0.
test.each([
  ["2026-07-01T10:45:00Z", "45 min"],
  ["2026-07-01T11:30:00Z", "2 h"],
  ["2026-07-02T22:00:00Z", "2 gg"],
  ["2026-06-30T10:00:00Z", "0 min"],
])("work that was taken at ten and finished at %s has lasted %s", (completedAt, text) => {
  expect(leadTime({ takenInChargeAt: "2026-07-01T10:00:00Z", completedAt } as KanbanCard)).toBe(text);
});
