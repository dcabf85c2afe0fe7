import { readFileSync } from "node:fs";
import { expect, test } from "vitest";
import { queries } from "../../../main/services/registry";
import { recordsOfCompany } from "../../../main/storage/remember";
import { startingCompany } from "../../../shared/companies";
import { type Company, collectionKeys, type QueryName, type Snapshot } from "../../../shared/contracts";
import { shortMonthNames } from "../../../shared/dates";
import { application, office } from "../../support/requests";

const date = "2026-03-10";
const line = { description: "Consulenza", quantity: 1, unitPrice: 1000, vatRate: 22 };
const payment = { paymentMode: "MP05", paymentTerms: "TP02" };
const xml = readFileSync("tests/fixtures/fatturapa/sconti.xml", "utf8");

/** Two companies that differ in nothing but their id, each with an administrator and an accountant of its own. */
function twins() {
  const { users, ...data } = office();
  const companies = ["azienda-uno", "azienda-due"].map((id): Company => ({ ...startingCompany(), id }));
  const staff = companies.flatMap(({ id }) =>
    users
      .filter((user) => user.id === "admin" || user.id === "accountant")
      .map((user) => ({ ...user, id: `${user.id}-${id}`, companyIds: [id] })),
  );
  return application({ ...data, companies, users: staff });
}

/** Something of everything that is numbered, unique or kept once for a period; then all that the company can ask. */
async function work(app: ReturnType<typeof twins>, company: string): Promise<string> {
  const [admin, accountant] = [`admin-${company}`, `accountant-${company}`];
  const customer = { denominazione: "Rossi Spa", partitaIva: "01234567890", codiceSdi: "ABC1234" };
  const { id: customerId } = await app.command(admin, "customer.create", { ...customer, kind: "cliente" } as never);
  const draft = { ...payment, customerId, issueDate: date, dueDate: date, type: "TD01", lines: [line] };
  await app.command(admin, "invoice.create", draft);
  const invoice = await app.command(admin, "invoice.importXml", { xml });
  await app.command(accountant, "invoice.postAccounting", { invoiceId: invoice.id });

  const lines = [
    { accountCode: "100.001", description: "", debit: 10, credit: 0 },
    { accountCode: "100.002", description: "", debit: 0, credit: 10 },
  ];
  await app.command(accountant, "accounting.createMovement", { date, cause: "GIROCONTO", description: "Cassa", lines });
  await app.command(accountant, "accounting.upsertCause", { code: "GIRO", label: "Giroconto", active: true });
  await app.command(accountant, "accounting.upsertCostCenter", {
    code: "N",
    name: "Nord",
    kind: "costo",
    active: true,
  });
  const item = {
    date,
    type: "costo",
    category: "Auto",
    description: "Benzina",
    amount: 50,
    accountCode: "610.001",
  } as const;
  await app.command(accountant, "management.upsertItem", item);
  const months = shortMonthNames.map((month) => ({ month, budget: 100 }));
  await app.command(accountant, "management.saveBudget", { year: 2026, months });
  await app.command(accountant, "cash.createDocument", {
    ...{ date, type: "scontrino", direction: "uscita", subjectName: "Bar", category: "Vitto", description: "Pranzo" },
    ...{ amount: 20, vatRate: 10, paymentStatus: "pagato", accountCode: "610.001", deductible: "si" },
  } as never);
  await app.command(accountant, "vat.generateLiquidation", { period: "2026-03" });
  await app.command(accountant, "ravvedimento.createF24", {
    ...{ taxAmount: 100, dueDate: "2026-03-16", paymentDate: "2026-04-16" },
  });
  await app.command(accountant, "balance.saveClosing", { year: 2026 });
  const mailbox = {
    providerPreset: "custom",
    providerName: "PEC",
    emailAddress: "a@pec.it",
    username: "a",
    enabled: false,
  };
  const servers = { imapHost: "imap.pec.it", imapPort: 993, imapSecure: true, smtpHost: "smtp.pec.it", smtpPort: 465 };
  await app.command(admin, "pec.updateSettings", { ...mailbox, ...servers, smtpSecure: true } as never);
  await app.command(admin, "conservation.updateSettings", {
    enabled: true,
    providerName: "",
    agreementConfirmed: true,
  });

  const answers = [];
  for (const name of queries.keys() as Iterable<QueryName>) {
    const asked = [admin, accountant].map((user) => app.ask(user, name, { invoiceId: invoice.id } as never));
    answers.push([name, ...(await Promise.allSettled(asked))]);
  }
  return JSON.stringify(answers, undefined, 1);
}

/** Without what differs by nature: ids and times. Another company's id would still be there. */
function comparable(answers: string, company: string): string {
  const ids: string[] = [];
  return answers
    .replaceAll(company, "azienda")
    .replace(/[0-9a-f]{8}(-[0-9a-f]{4}){3}-[0-9a-f]{12}/g, (id) => `id ${ids.indexOf(id) + 1 || ids.push(id)}`)
    .replace(/[-0-9]{10}T[:.0-9]{12}Z/g, "ora");
}

test("two companies that do the same work get the same answers, and neither touches the other's records", async () => {
  const app = twins();
  const first = await work(app, "azienda-uno");
  const before = app.data;
  const second = await work(app, "azienda-due");

  expect(comparable(second, "azienda-due")).toBe(comparable(first, "azienda-uno"));
  for (const key of collectionKeys) {
    const owned = (data: Snapshot) => recordsOfCompany(data[key] as { companyId?: string }[], "azienda-uno");
    expect(owned(app.data), key).toEqual(owned(before));
  }
});
