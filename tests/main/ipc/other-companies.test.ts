/*
 * Tries every command in attempts, and every registered query, on the records of a company that
 * the user doesn't work for. withOtherCompany puts one record per collection, apart from the
 * common ones, into that company under an id known beforehand, and the attempts name those ids.
 * whoMay picks a sender whose role allows the request, so that a refusal speaks of the company and
 * not of missing rights. Commands must fail with the expected message, while a query may fail or
 * answer, as long as nothing of the other company shows in what it says.
 */
import { readFileSync } from "node:fs";
import { expect, test, vi } from "vitest";
import { authorize } from "../../../main/ipc/authorization";
import { queries, type ServedByAreas } from "../../../main/services/registry";
import { createSessionUser } from "../../../shared/auth";
import {
  type CommandName,
  type Counterparty,
  collectionKeys,
  type QueryName,
  type Snapshot,
} from "../../../shared/contracts";
import { shortMonthNames } from "../../../shared/dates";
import { invoice } from "../../support/books";
import { application, office } from "../../support/requests";

// Every user here works for "company-initial"; all that these tests ask for belongs to "company-other".

const companyId = "company-other";
const noAccess = "Accesso negato ai dati di un'altra azienda.";

const date = "2026-03-10";
const lines = [
  { accountCode: "100.001", description: "Cassa", debit: 10, credit: 0 },
  { accountCode: "110.001", description: "Banca", debit: 0, credit: 10 },
];
/**
 * Names no company: the attempts add either companyId or the id of a record in the other company,
 * depending on what the command goes by. Debit and credit are both 10, as double entry requires.
 */
const movement = { date, cause: "GIROCONTO", description: "Versamento", lines };
const asset = {
  description: "Tornio",
  category: "Macchinari",
  purchaseDate: date,
  historicalCost: 1000,
  depreciationRate: 20,
  depreciationStartDate: date,
  manualRegistrationJustification: "Acquistato prima dell'archivio",
  assetAccountCode: "100.001",
  depreciationAccountCode: "100.001",
  fundAccountCode: "100.001",
  status: "in_uso",
};
const cashDocument = {
  date,
  type: "scontrino",
  direction: "uscita",
  subjectName: "Cartoleria",
  category: "Cancelleria",
  description: "Carta",
  amount: 100,
  vatRate: 22,
  paymentStatus: "pagato",
  accountCode: "610.001",
};
const costItem = { date, type: "costo", category: "Auto", description: "Benzina", amount: 50, accountCode: "610.001" };
const late = { taxAmount: 100, dueDate: "2026-03-16", paymentDate: "2026-04-16" };
/**
 * The path is relative, so the tests have to be started from the folder that holds tests.
 */
const xml = readFileSync("tests/fixtures/fatturapa/sconti.xml", "utf8");
/**
 * The month of date above, so the records made from usual fall into the period that the attempts
 * name.
 */
const period = "2026-03";
/**
 * Must match the ids that withOtherCompany makes, "other-" and the collection's name. An id that
 * leads to no record would prove nothing about access to companies.
 */
const ticketId = "other-supportTickets";
const invoiceId = "other-invoices";

/** Accounts are the platform's business, and what is left concerns no company's records. */
type WithoutCompany = `${"user" | "app" | "security" | "file"}.${string}` | "sdi.updateProvider";
/**
 * A command that joins this type needs a payload in attempts before the types check, since a
 * Record must have every key. Names left out by WithoutCompany aren't tried as commands here.
 */
type Attempted = Exclude<CommandName & ServedByAreas, WithoutCompany>;

/** What a user would send to get at the other company. */
const attempts: Record<Attempted, object> = {
  "company.upsert": { ...office().companies[1] },
  "customer.create": { companyId, denominazione: "Rossi", codiceFiscale: "RSSMRA80A01H501U", pec: "r@pec.it" },
  "product.upsert": { id: "other-products", code: "A", description: "Articolo", unitPrice: 1, vatRate: 22 },

  "invoice.create": { ...invoice({ customerId: "other-customers" }) },
  "invoice.importXml": { companyId, xml },
  "invoice.importPassiveXml": { companyId, xml },
  "invoice.validate": { invoiceId },
  "invoice.issue": { invoiceId },
  "invoice.withdraw": { invoiceId, reason: "Importata due volte" },
  "invoice.setDeductibleVat": { invoiceId, vatRecoverabilityPercent: 40 },
  "invoice.linkNote": { invoiceId },
  "invoice.generateXml": { invoiceId },
  "invoice.exportXml": { invoiceId },
  "invoice.exportPdf": { invoiceId },
  "invoice.sendSdi": { invoiceId },
  "invoice.recordOutcome": { invoiceId, outcome: "scartata" },
  "classification.upsertRule": { companyId, name: "Regola", match: "carta", accountCode: "610.001" },
  "classification.applyInvoice": { invoiceId },

  "pec.updateSettings": { companyId },
  "pec.testConnection": { companyId },
  "pec.syncMessages": { companyId },
  "reminder.create": { invoiceId, channel: "email" },
  "conservation.updateSettings": { companyId, providerName: "Archivio" },
  "conservation.testConnection": { companyId },
  "conservation.submitInvoice": { invoiceId },

  "invoice.postAccounting": { invoiceId },
  "accounting.createMovement": { ...movement, companyId },
  "accounting.updateMovement": { ...movement, movementId: "other-movements" },
  "accounting.reverseMovement": { movementId: "other-movements" },
  "accounting.settleInvoice": { invoiceId, date, amount: 10, accountCode: "100.001" },
  "accounting.exportJournal": { companyId },
  "accounting.exportJournalPdf": { companyId },
  "accounting.exportLedger": { companyId, accountCode: "100.001", format: "csv" },
  "accounting.upsertCause": { id: "other-accountingCauses", code: "GIRO", label: "Giroconto" },
  "accounting.upsertCostCenter": { id: "other-costCenters", code: "NORD", name: "Nord" },
  "accounting.upsertDeductibilityRule": {
    companyId,
    rule: { category: "Auto", costDeductibilityPercent: 20, vatRecoverabilityPercent: 40 },
  },
  "accounting.upsertFixedAsset": { ...asset, id: "other-fixedAssets", supplierId: "own-supplier" },
  "accounting.postDepreciation": { assetId: "other-fixedAssets", year: 2026 },
  "cash.createDocument": { ...cashDocument, companyId },
  "cash.payDocument": { documentId: "other-cashLedgerDocuments", date: "2026-03-10", amount: 1 },
  "cash.reverseDocument": { documentId: "other-cashLedgerDocuments" },
  "cash.completeF24": { ...cashDocument, type: "f24", documentId: "other-cashLedgerDocuments" },
  "management.upsertItem": { ...costItem, id: "other-costRevenueItems" },
  "management.saveBudget": { companyId, year: 2026, months: shortMonthNames.map((month) => ({ month, budget: 1 })) },
  "vat.generateLiquidation": { companyId, period },
  "vat.closeLiquidation": { liquidationId: "other-vatLiquidations" },
  "vat.reopenLiquidation": { liquidationId: "other-vatLiquidations", reason: "Fattura arrivata tardi" },
  "vat.exportRegisters": { companyId, period },
  "vat.exportRegistersPdf": { companyId, period },
  "vat.confirmOpeningCredit": { companyId, amount: 100 },
  "ravvedimento.exportPdf": { ...late, companyId },
  "ravvedimento.createF24": { ...late, companyId },
  "balance.saveClosing": { companyId, year: 2026 },
  "balance.exportReport": { companyId, reportType: "completo", format: "csv" },

  "studio.recordAudit": { companyId, action: "clientSelected" },
  "studio.upsertNote": { id: "other-professionalNotes", title: "Nota", content: "Testo", visibility: "cliente" },
  "studio.upsertDeadline": { id: "other-manualFiscalDeadlines", title: "IMU", detail: "Acconto", dueDate: date },
  "studio.followSince": { companyId, since: date },
  "studio.updateDeadlineStatus": { deadlineId: "other-manualFiscalDeadlines", status: "completata" },
  "studio.upsertDocumentRequest": { id: "other-studioDocumentRequests", title: "Contratto" },
  "studio.updateDocumentRequestStatus": { requestId: "other-studioDocumentRequests", status: "respinta" },
  "studio.generateClosureChecklist": { companyId, period },
  "studio.updateClosureTaskStatus": { taskId: "other-studioClosureTasks", status: "completata" },
  "studio.finalizeClosure": { companyId, period, declaration: true },
  "studio.reopenClosure": { companyId, period, reason: "Fattura arrivata tardi" },
  "studio.acknowledgeNormativeRadar": { impactId: `radar-${companyId}-lipe-open`, status: "preso_in_carico" },
  "studio.exportClientReport": { companyId, period },
  "studio.confirmF24Payment": { itemId: "other-cashLedgerDocuments" },
  "studio.confirmReconciliation": { invoiceId, cashDocumentIds: ["other-cashLedgerDocuments"], amount: 10 },
  "studio.confirmReconciliationBatch": {
    allocations: [{ invoiceId, cashDocumentId: "other-cashLedgerDocuments", amount: 10 }],
  },

  "kanban.upsertCard": { id: "other-kanbanCards", title: "Scheda", status: "todo", tags: [] },
  "kanban.moveCard": { cardId: "other-kanbanCards", status: "doing" },
  "kanban.takeCard": { cardId: "other-kanbanCards" },
  "kanban.deleteCard": { cardId: "other-kanbanCards" },
  "ai.ask": { companyId, question: "Quanto ho fatturato?" },
  "ai.clear": { companyId },
  "support.createTicket": { companyId, subject: "Aiuto", description: "Non riesco a entrare" },
  "support.addMessage": { ticketId, body: "Grazie" },
  "support.updateTicket": { ticketId, status: "risolto" },
  "support.toggleChecklist": { ticketId, label: "Richiamare" },
  "support.requestAccess": { ticketId, scopes: ["fatture"] },
  "support.updateAccessGrant": { ticketId, action: "grant" },
  "support.markRead": { ticketId },
};

/** Where the user chooses from lists of his own, the other company's records aren't there at all. */
const answers: { [Name in Attempted]?: string } = {
  "invoice.create": "Cliente non trovato per l'azienda selezionata.",
  "studio.acknowledgeNormativeRadar": "Segnalazione Radar non trovata",
  "studio.confirmF24Payment": "F24 operativo non trovato.",
};

/** What lists need of a record; the rest doesn't matter here. */
const usual = {
  ...{ date, period, createdAt: date, code: "A", label: "A", title: "Di altri", content: "", amount: 10, total: 10 },
  ...{ invoiceId, active: true, match: "consulenza", accountCode: "705.001" },
};

/** One record of each collection in the other company, called "other-" and the collection's name. */
function withOtherCompany(): Snapshot {
  const data = office();
  // These stay as office() gives them. Were users or roles replaced by a single made-up record,
  // nobody would be left to send the attempts.
  const common = [
    ...["companies", "users", "roles", "permissions", "accounts"],
    ...["legalDocuments", "supportKnowledgeArticles", "securityEvents"],
  ];
  // Each remaining collection becomes a list of one record: the key "movements", for example, gets
  // a record with the id "other-movements". id and companyId come last so that nothing in
  // invoice() or usual replaces them.
  const others = collectionKeys
    .filter((key) => !common.includes(key))
    .map((key) => [key, [{ ...(key === "invoices" ? invoice() : usual), id: `other-${key}`, companyId }]]);
  // The fixed asset in attempts names this supplier of the user's own company, so the asset's id
  // is the only foreign thing in that payload and the refusal can't be about the supplier.
  const supplier = { id: "own-supplier", companyId: "company-initial", denominazione: "Officina" } as Counterparty;
  // others comes after data and so replaces the office's own lists, customers included; that's why
  // the supplier is added afterwards.
  const snapshot: Snapshot = { ...data, ...Object.fromEntries(others) };
  return { ...snapshot, customers: [supplier, ...snapshot.customers] };
}

/** A user of the first company whose role lets him send the request. */
function whoMay(name: ServedByAreas): string {
  // The platform user isn't a candidate, because he reaches the other company and would prove
  // nothing. The first of the four that fits is taken.
  return ["admin", "accountant", "studio", "support"].find((id) => {
    try {
      // authorize throws when the role isn't enough, which the catch turns into a no. It's given
      // no payload, so only the name of the request counts, and data, declared further down, is
      // ready by the time a test calls this.
      authorize(createSessionUser(data, data.users.find((user) => user.id === id)!), name);
      return true;
    } catch {
      return false;
    }
  })!;
}

const data = withOtherCompany();

test("no command reaches into a company that the user doesn't work for", async () => {
  const app = application(data);
  // The attempts run at once on one application; each ends in a pair of name and message, so that
  // one failure doesn't hide the others.
  const answered = Object.entries(attempts).map(async ([name, payload]) => {
    const command = name as Attempted;
    // A command that goes through answers "done", in which none of the expected texts occurs, so
    // the comparison names it.
    const answer = await app.command(whoMay(command), command, payload as never).then(
      () => "done",
      (error: Error) => error.message,
    );
    return [name, answer];
  });
  const expected = Object.keys(attempts).map((name) => [
    name,
    expect.stringContaining(answers[name as Attempted] ?? noAccess),
  ]);
  expect(Object.fromEntries(await Promise.all(answered))).toEqual(Object.fromEntries(expected));
});

test("no query tells of a company that the user doesn't work for", async () => {
  const app = application(data);
  // The platform reaches these records, too: most of its figures fail on what little they hold.
  vi.spyOn(console, "error").mockReturnValue();
  const asked = { companyId, invoiceId, ticketId };
  const tells = async (userId: string, name: QueryName, payload: object) => {
    // A query that refuses or fails counts as telling nothing. JSON.stringify gives undefined for
    // such an answer, hence the empty text.
    const answer = await app.ask(userId, name, payload as never).catch(() => undefined);
    return /other-|-other|Altra azienda/.test(JSON.stringify(answer) ?? "");
  };

  const toldToPlatform = [];
  // The names come from the registry, so a new query is tested without being added here.
  for (const name of queries.keys() as Iterable<QueryName & ServedByAreas>) {
    if ((await tells("platform", name, {})) || (await tells("platform", name, asked))) toldToPlatform.push(name);
    // Asked first without ids, where a list could give too much, then with the other company's
    // ids.
    expect(await tells(whoMay(name), name, {}), name).toBe(false);
    expect(await tells(whoMay(name), name, asked), name).toBe(false);
  }
  // Since a failing query counts as silent, the checks above would pass even if everything failed.
  // The platform user shows that the records can be told of and are recognised in the answers.
  expect(toldToPlatform.length).toBeGreaterThan(30);
});
