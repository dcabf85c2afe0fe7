/*
 * Plays two people working at the same moment against one central server and checks what the
 * second gets: the next number, the same record, a refusal or a warning. workstations() starts the
 * server and signs in both before either writes, so the second starts from data that is out of
 * date by the time it acts. The function a workstation returns runs a service command inside the
 * store's mutate, with the session as scope. Tests then look at the results or at server.snapshot,
 * and sign in a new pair when another simultaneous start is needed.
 */
import { afterEach, expect, test, vi } from "vitest";
import { createAccountingMovement } from "../../../main/services/accounting/journal";
import { upsertCostCenter } from "../../../main/services/accounting/master-data";
import { reverseCashDocument } from "../../../main/services/accounting/reversals";
import { createCashLedgerDocument } from "../../../main/services/cash/ledger";
import { upsertKanbanCard } from "../../../main/services/kanban/cards";
import { upsertCompany } from "../../../main/services/registries/companies";
import { confirmStudioReconciliation } from "../../../main/services/studio/bank-matches";
import { companyClosure } from "../../../main/services/studio/closure-summary";
import {
  finalizeStudioClosure,
  generateStudioClosureChecklist,
  reopenStudioClosure,
  updateStudioClosureTaskStatus,
} from "../../../main/services/studio/closures";
import { createSupportTicket } from "../../../main/services/support/tickets";
import { createRavvedimentoF24 } from "../../../main/services/taxes/late-payments";
import { generateVatLiquidation } from "../../../main/services/vat/liquidations";
import { RemoteSnapshotDataStore } from "../../../main/storage/remote-snapshot-store";
import type { CashLedgerDocument, CompanyPayload, F24Payload, Scope, Snapshot } from "../../../shared/contracts";
import { possibleDouble } from "../../../shared/risk";
import { CentralServer, centralPassword } from "../../support/central-server";
import { firmOn } from "../../support/firm";
import { desktop } from "../../support/requests";

// Two workstations on the same server, of which neither has seen what the other does at the same moment.

let server: CentralServer;
// Closes the server that was assigned last; a test that starts several has to close the others
// itself.
afterEach(() => server.close());

async function workstations(parts: Partial<Snapshot> = {}) {
  // A collection given in parts replaces the firm's whole one and is not merged with it.
  server = await CentralServer.start({ ...firmOn("2026-06-12"), ...parts });
  return [await workstation("partner"), await workstation("assistant")] as const;
}

async function workstation(user: string) {
  const store = new RemoteSnapshotDataStore({ baseUrl: server.baseUrl, timeoutMs: 5000 }, "", desktop().encryption);
  const session = await store.authenticate(`${user}@studio.test`, centralPassword);
  // Without fake timers setSystemTime replaces Date alone: the clock stands still between clicks
  // and moves on by 1 ms with each.
  return <Payload, Result>(command: (draft: Snapshot, scope: Scope, payload: Payload) => Result, payload: Payload) => {
    // No two clicks fall on the same millisecond.
    vi.setSystemTime(Date.now() + 1);
    return store.mutate((draft) => command(draft, session, payload));
  };
}

/**
 * This and the two below take no payload; the {} given in the test goes unread.
 */
const movement = (draft: Snapshot, scope: Scope) =>
  createAccountingMovement(draft, scope, {
    companyId: "alfa",
    date: "2026-03-10",
    cause: "GIROCONTO",
    description: "Versamento",
    lines: [
      { accountCode: "100.001", description: "Banca", debit: 10, credit: 0 },
      { accountCode: "100.002", description: "Cassa", debit: 0, credit: 10 },
    ],
  }).protocolNumber;

const card = (draft: Snapshot, scope: Scope) =>
  upsertKanbanCard(draft, scope, {
    companyId: "alfa",
    title: "Caricare F24",
    description: "",
    status: "todo",
    priority: "high",
    tags: [],
    assignee: "cliente",
    visibility: "cliente_studio",
  }).code;

const ticket = (draft: Snapshot, scope: Scope) =>
  createSupportTicket(draft, scope, {
    companyId: "alfa",
    subject: "Fattura non consegnata",
    description: "SDI non risponde da ieri.",
  }).code;

test.each([
  ["movement", movement, ["GEN-2026-000021", "GEN-2026-000022"]],
  ["card", card, ["ATT-2026-0001", "ATT-2026-0002"]],
  ["ticket", ticket, ["TLR-2026-00001", "TLR-2026-00002"]],
])("of two that take the number of a %s at the same moment one gets the next", async (_, take, numbers) => {
  const [anna, bruno] = await workstations();
  // Bruno signed in before Anna's write. Counting on what he had then would give 000021 twice.
  expect([await anna(take, {}), await bruno(take, {})]).toEqual(numbers);
});

test("two colleagues who close the same month close it once, and one of them opens it again", async () => {
  const [anna, bruno] = await workstations();
  const month = { companyId: "alfa", period: "2026-05" };
  const tasks = await anna(generateStudioClosureChecklist, month);
  // Equal down to the ids, so both work on the same checklist.
  expect(await bruno(generateStudioClosureChecklist, month)).toEqual(tasks);
  for (const { id: taskId, status } of tasks) {
    if (status !== "completata") await anna(updateStudioClosureTaskStatus, { taskId, status: "completata" });
  }
  // Signed in anew once the tasks are done, so that both start from a month that can be closed and
  // is still open.
  const [carla, dario] = [await workstation("partner"), await workstation("assistant")];
  for (const close of [carla, dario]) {
    const { status, closureVersion } = await close(finalizeStudioClosure, { ...month, declaration: true });
    // The version is 1 for the second too: closing what a colleague has just closed is not a new
    // closure.
    expect([status, closureVersion]).toEqual(["chiusa", 1]);
  }
  await dario(reopenStudioClosure, { ...month, reason: "Fattura arrivata tardi" });
  // Were there two closures, opening one would leave the other standing.
  expect(companyClosure(server.snapshot, "alfa", month.period).status).toBe("pronta");
});

test("two colleagues who settle the same quarter leave one liquidation, also in place of one of an older archive", async () => {
  const [anna, bruno] = await workstations();
  const quarter = { companyId: "beta", period: "2026-04" };
  const calculated = await anna(generateVatLiquidation, quarter);
  expect(await bruno(generateVatLiquidation, quarter)).toEqual(calculated);
  expect(server.snapshot.vatLiquidations).toEqual([calculated]);

  server.edit((snapshot) => {
    // A record of the same period under a different id and with another amount, put on the server
    // without either workstation.
    snapshot.vatLiquidations = [{ ...calculated, id: "3b0f6c52-0f3f-4c1e-9d57-5d1c4ad3c1a7", salesVat: 1 }];
  });
  const [carla, dario] = [await workstation("partner"), await workstation("assistant")];
  for (const generate of [carla, dario]) {
    const { id, salesVat } = await generate(generateVatLiquidation, quarter);
    // The calculated id comes back, so it cannot be drawn at random: it has to be the same for the
    // same company and period, or the two colleagues would not meet in one record.
    expect([id, salesVat]).toEqual([calculated.id, calculated.salesVat]);
  }
  expect(server.snapshot.vatLiquidations).toHaveLength(1);
});

test("two colleagues who prepare the same late payment leave one form to pay", async () => {
  const [anna, bruno] = await workstations();
  const late = { companyId: "alfa", taxType: "ritenute", taxAmount: 500, dueDate: "2026-05-18" } as const;
  const before = server.snapshot.cashLedgerDocuments.length;
  const form = await anna(createRavvedimentoF24, { ...late, paymentDate: "2026-06-15" });
  // Same input gives the same id, and the count below grows by one and not by two.
  expect((await bruno(createRavvedimentoF24, { ...late, paymentDate: "2026-06-15" })).id).toBe(form.id);
  expect(server.snapshot.cashLedgerDocuments).toHaveLength(before + 1);
});

test("of a bank movement that one takes back and the other matches at the same moment, the second is told", async () => {
  const statement = {
    id: "s1",
    companyId: "alfa",
    date: "2026-06-11",
    type: "estratto_conto",
    direction: "entrata",
    subjectName: "Banca",
    total: 1220,
    accountCode: "100.001",
    risk: { reasons: [] },
  } as object as CashLedgerDocument;
  // A match of 500 out of the 1220 is enough to keep the statement from being taken back.
  const matched = { invoiceId: "alfa-attiva-6", cashDocumentIds: ["s1"], amount: 500 };
  // Command, payload, and the message the other one gets when this one has come first.
  const takesBack = [reverseCashDocument, { documentId: "s1" }, "non esiste piu"] as const;
  const matches = [confirmStudioReconciliation, matched, "gia abbinato a fatture"] as const;
  for (const [first, second] of [
    [takesBack, matches],
    [matches, takesBack],
  ] as const) {
    // A new server for each order, as the first round has already changed the statement.
    const [anna, bruno] = await workstations({ cashLedgerDocuments: [statement] });
    await anna<never, unknown>(first[0], first[1] as never);
    await expect(bruno<never, unknown>(second[0], second[1] as never)).rejects.toThrow(first[2]);
    // The next round assigns another server, and afterEach would not reach this one. After the
    // last round it is closed twice, which close() has to bear.
    await server.close();
  }
});

/**
 * The session's scope is raised to the platform's for this command alone.
 */
const newClient = (draft: Snapshot, scope: Scope, payload: Partial<CompanyPayload>) =>
  upsertCompany(draft, { ...scope, scope: "platform" }, payload as CompanyPayload);

test("what may exist only once is entered once: the second is told who has it", async () => {
  const center = { companyId: "alfa", code: "CANTIERE", name: "Cantiere", kind: "commessa", active: true } as const;
  const client = { ragioneSociale: "Nuova S.r.l.", partitaIva: "01234567897" };
  const [anna, bruno] = await workstations();
  await anna(newClient, client);
  await expect(bruno(newClient, client)).rejects.toThrow("Esiste gia un'azienda con la partita IVA 01234567897");
  await anna(upsertCostCenter, center);
  // The name differs and the code is the same: the code decides.
  await expect(bruno(upsertCostCenter, { ...center, name: "Cantiere Nord" })).rejects.toThrow(
    "Esiste gia un centro/commessa con codice CANTIERE",
  );

  // One that has got another number since keeps its identity.
  const found = () => server.snapshot.companies.filter(({ ragioneSociale }) => ragioneSociale === "Nuova S.r.l.");
  // The number 01234567897 becomes free, so the next entry is a new company. If ids were made from
  // the number alone, it would get the id of the first.
  server.edit(() => {
    found()[0]!.partitaIva = "01234567806";
  });
  await (await workstation("partner"))(newClient, client);
  expect(new Set(found().map(({ id }) => id)).size).toBe(2);
});

test("the same F24 and the same bank movement, entered by both, are told as possible doubles", async () => {
  const entered = { date: "2026-06-11", direction: "uscita", subjectName: "Agenzia delle Entrate" };
  const unpaid = { companyId: "alfa", category: "Ritenute", description: "Ritenute di maggio", vatRate: 0 };
  const form = { type: "f24", amount: 500, paymentStatus: "non_pagato", dueDate: "2026-06-16", accountCode: "270.001" };
  const statement = { type: "estratto_conto", amount: 700, paymentStatus: "pagato", accountCode: "100.001" };
  const [anna, bruno] = await workstations();
  for (const kind of [form, statement]) {
    const payload = { ...entered, ...unpaid, deductible: "no", ...kind } as F24Payload & { companyId: string };
    const [first, second] = [
      await anna(createCashLedgerDocument, payload),
      await bruno(createCashLedgerDocument, payload),
    ];
    // Marked, not refused: the second is entered under an id of its own. In the second round the
    // first is false again, as a statement is no double of the forms already there.
    expect([first, second].map(({ risk }) => risk.reasons.includes(possibleDouble))).toEqual([false, true]);
    expect(second.id).not.toBe(first.id);
  }
});
