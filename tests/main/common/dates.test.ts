/*
 * Sends commands whose payload carries an impossible day and expects a refusal that leaves the
 * stored data as it was. The table pairs a command with a payload, and test.each runs each pair on
 * an application of its own.
 */
import { expect, test } from "vitest";
import type { CommandName } from "../../../shared/contracts";
import { application } from "../../support/requests";

/**
 * February 2026 ends on the 28th. The text has the form of a date, and Date would roll these
 * numbers on to 2 March instead of failing.
 */
const day = "2026-02-30";
const lines = [
  { accountCode: "100.001", description: "Banca", debit: 10, credit: 0 },
  { accountCode: "100.002", description: "Cassa", debit: 0, credit: 10 },
];
const card = { title: "Chiamare", description: "", status: "todo", priority: "high", tags: [], assignee: "cliente" };
const document = { title: "Estratto conto", description: "", category: "banca", priority: "high" };
const item = { type: "costo", category: "Auto", description: "Benzina", amount: 50, accountCode: "610.001" };
const visibility = "cliente_studio";

const commands: [CommandName, payload: object][] = [
  ["accounting.createMovement", { date: day, cause: "GIROCONTO", description: "Prelievo", lines }],
  [
    "accounting.upsertFixedAsset",
    { description: "Furgone", historicalCost: 9, depreciationRate: 20, purchaseDate: day },
  ],
  ["kanban.upsertCard", { ...card, visibility, dueDate: day }],
  ["kanban.upsertCard", { ...card, visibility, startDate: day }],
  ["management.upsertItem", { ...item, date: day }],
  ["studio.upsertDeadline", { title: "IMU", detail: "Acconto", type: "tributi_locali", dueDate: day }],
  ["studio.upsertDocumentRequest", { ...document, visibility, dueDate: day }],
];

test.each(commands)("%s takes no day that no calendar has", async (name, payload) => {
  const app = application();
  const before = app.data;
  await expect(app.command("platform", name, payload as never)).rejects.toThrow(/valid[ae]|scadenza/i);
  // A refusal may be logged as a security event, so these are emptied on both sides before
  // comparing.
  expect({ ...app.data, securityEvents: [] }).toEqual({ ...before, securityEvents: [] });
});
