/*
 * Has two companies do the same work in one application and expects the same answers for both,
 * which holds only if numbers, uniqueness and periods are kept per company. twins() sets up the
 * pair, keepBooks() runs the commands of one company and then the queries, and comparable() evens
 * out the ids that have to differ. The data is also held on to between the two rounds, to see that
 * the second leaves the first company's records alone.
 */
import { readFileSync } from "node:fs";
import { afterEach, expect, test, vi } from "vitest";
import { queries } from "../../../main/services/registry";
import { recordsOfCompany } from "../../../main/storage/remember";
import { startingCompany } from "../../../shared/companies";
import {
  type CommandName,
  type Company,
  collectionKeys,
  type QueryName,
  type Snapshot,
} from "../../../shared/contracts";
import { shortMonthNames } from "../../../shared/dates";
import { defaultPecSettings } from "../../../shared/pec";
import { invoice } from "../../support/books";
import { application, office } from "../../support/requests";

const date = "2026-03-10";
const accountCode = "610.001";
/**
 * The path is relative to the working directory, so the tests have to be started from the project
 * root.
 */
const xml = readFileSync("tests/fixtures/fatturapa/sconti.xml", "utf8");
const lines = [
  { accountCode: "100.001", description: "Banca", debit: 10, credit: 0 },
  { accountCode: "100.002", description: "Cassa", debit: 0, credit: 10 },
];

/**
 * Id and company are left out, so one and the same payload serves both companies.
 */
const { id: _, companyId: __, ...usual } = defaultPecSettings("", "ditta@pec.it");
const mailbox = { ...usual, imapHost: "imap.pec.it", smtpHost: "smtp.pec.it" };

/** Something of everything that is numbered, unique, or kept once for a period. */
const work: [by: "admin" | "accountant", CommandName, payload: object][] = [
  ["admin", "customer.create", { denominazione: "Rossi Spa", partitaIva: "09876543210", codiceSdi: "ABC1234" }],
  ["admin", "pec.updateSettings", mailbox],
  ["admin", "conservation.updateSettings", { enabled: true, providerName: "", agreementConfirmed: true }],
  ["accountant", "accounting.createMovement", { date, cause: "GIROCONTO", description: "Prelievo", lines }],
  ["accountant", "accounting.upsertCause", { code: "GIRO", label: "Giroconto", active: true }],
  ["accountant", "accounting.upsertCostCenter", { code: "NORD", name: "Nord", kind: "costo", active: true }],
  [
    "accountant",
    "management.upsertItem",
    { date, type: "costo", category: "Auto", description: "Benzina", amount: 50, accountCode },
  ],
  [
    "accountant",
    "management.saveBudget",
    { year: 2026, months: shortMonthNames.map((month) => ({ month, budget: 100 })) },
  ],
  [
    "accountant",
    "cash.createDocument",
    {
      ...{ date, type: "scontrino", direction: "uscita", subjectName: "Bar", category: "Vitto", description: "Pranzo" },
      ...{ amount: 20, vatRate: 10, paymentStatus: "pagato", deductible: "si", accountCode },
    },
  ],
  ["accountant", "vat.generateLiquidation", { period: "2026-03" }],
  ["accountant", "ravvedimento.createF24", { taxAmount: 10, dueDate: "2026-04-16", paymentDate: "2026-05-16" }],
  ["accountant", "balance.saveClosing", { year: 2026 }],
];

/** Two companies that differ in nothing but their id, each with an administrator and an accountant of its own. */
function twins() {
  // The office's own users are set aside, leaving only the staff made below, such as
  // "admin-azienda-uno", who reaches that one company.
  const { users, ...data } = office();
  const companies = ["azienda-uno", "azienda-due"].map((id): Company => ({ ...startingCompany(), id }));
  const staff = companies.flatMap(({ id }) =>
    users
      .filter((user) => user.id === "admin" || user.id === "accountant")
      .map((user) => ({ ...user, id: `${user.id}-${id}`, companyIds: [id] })),
  );
  return application({ ...data, companies, users: staff });
}

/** Does a company's work, and answers with all that its people can ask for after it. */
async function keepBooks(app: ReturnType<typeof twins>, company: string): Promise<string> {
  const { id: invoiceId, customerId } = await app.command(`admin-${company}`, "invoice.importXml", { xml });
  // The customer comes from the import above, which therefore has to run first.
  const draft = { ...invoice({ customerId }), relatedInvoiceId: undefined, installments: undefined };
  await app.command(`admin-${company}`, "invoice.create", draft);
  await app.command(`accountant-${company}`, "invoice.postAccounting", { invoiceId });
  // One after the other, not in parallel, so that numbers are given out in the same order in both
  // companies.
  for (const [by, command, payload] of work) await app.command(`${by}-${company}`, command, payload as never);

  const answers = [];
  for (const name of queries.keys() as Iterable<QueryName>) {
    // The same payload also goes to queries that need no invoice. allSettled keeps a refusal as an
    // answer, so both companies must be refused alike too.
    const asked = ["admin", "accountant"].map((by) => app.ask(`${by}-${company}`, name, { invoiceId } as never));
    answers.push([name, ...(await Promise.allSettled(asked))]);
  }
  return JSON.stringify(answers, undefined, 1);
}

/** Without what differs by nature. Another company's id would still be there. */
function comparable(answers: string, company: string): string {
  // Ids are numbered by first appearance. For a new one indexOf gives -1, plus 1 is 0, so push
  // adds it and returns its place, say 1; met again, it gives 0 + 1 = 1. References between
  // records thus stay comparable.
  const ids: string[] = [];
  return answers
    .replaceAll(company, "azienda")
    .replace(
      /[0-9a-f]{8}(-[0-9a-f]{4}){3}-[0-9a-f]{12}|[0-9a-f]{16,}/g,
      (id) => `id ${ids.indexOf(id) + 1 || ids.push(id)}`,
    );
}

afterEach(() => vi.useRealTimers());

test("two companies that do the same work get the same answers, and neither touches the other's records", async () => {
  // Only Date is faked, and it stands still, so both rounds carry the same time while real timers
  // go on working.
  vi.useFakeTimers({ toFake: ["Date"], now: new Date("2026-06-30T10:00:00Z") });
  const app = twins();
  const first = await keepBooks(app, "azienda-uno");
  const before = app.data;
  const second = await keepBooks(app, "azienda-due");

  expect(comparable(second, "azienda-due")).toBe(comparable(first, "azienda-uno"));
  for (const key of collectionKeys) {
    const owned = (data: Snapshot) => recordsOfCompany(data[key] as { companyId?: string }[], "azienda-uno");
    expect(owned(app.data), key).toEqual(owned(before));
  }
});
