/*
 * Exercises what happens when a company changes its tax regime or VAT rhythm while documents and
 * settlements of the old one exist. Each test builds an archive with `office`, sets today with
 * `on` where the date matters, and saves partial company changes. The effect is then read from the
 * invoice XML, the VAT registers or the list of VAT periods. The order of steps matters, since a
 * save is judged by what the archive and the calendar hold at that moment.
 */
import { afterEach, expect, test, vi } from "vitest";
import type {
  CashLedgerDocument,
  Company,
  CompanyPayload,
  Invoice,
  InvoiceDraftPayload,
  VatLiquidation,
} from "../../../shared/contracts";
import { invoice } from "../../support/books";
import { f24Row } from "../../support/f24";
import { application, realCompany, rossi } from "../../support/requests";

const companyId = "company-initial";
/**
 * The two fields describe one regime and must agree, so they are changed together.
 */
const flatRate = { accountingRegime: "forfettario", regimeFiscale: "RF19" } as const;
const ordinary = { accountingRegime: "ordinaria", regimeFiscale: "RF01" } as const;

/**
 * Fakes the date alone, so timers keep running and awaited work can finish.
 */
function on(day: string): void {
  vi.useFakeTimers({ toFake: ["Date"], now: new Date(`${day}T09:00:00.000Z`) });
}

afterEach(() => void vi.useRealTimers());

function office(...invoices: Partial<Invoice>[]) {
  const app = application({
    companies: [realCompany()],
    customers: [rossi],
    invoices: invoices.map((parts) => invoice({ companyId, ...parts })),
  });
  return {
    ...app,
    // The spread copies `data` as it is now; this function overrides it and reads the current
    // archive at each call.
    data: () => app.data,
    save: (changes: CompanyPayload) => app.command("admin", "company.upsert", { id: companyId, ...changes }),
  };
}

test("an invoice bears the regime of its date, and a note that of the invoice which it corrects", async () => {
  const sent = { id: "sent", number: "1", issueDate: "2026-12-30", dueDate: "2027-01-30" };
  const draft = { ...sent, id: "draft", number: "2", state: "bozza", sdiState: "non_inviata" } as const;
  const app = office(sent, draft);
  const regimeOf = async (invoiceId: string) =>
    /<RegimeFiscale>(.*)<\/RegimeFiscale>/.exec(await app.ask("admin", "invoice.xmlPreview", { invoiceId }))?.[1];
  // Creates and issues an invoice of 100 euro. A rate of 0 needs a nature, and `parts` comes last
  // so that it can turn the invoice into a credit note.
  const write = async (issueDate: string, vatRate: number, parts: Partial<InvoiceDraftPayload> = {}) => {
    const line = { description: "Consulenza", quantity: 1, unitPrice: 100, vatRate };
    const lines = [{ ...line, vatNature: vatRate ? undefined : "N2.2" }];
    const terms = { type: "TD01", dueDate: "2027-02-28", paymentMode: "MP05", paymentTerms: "TP02" };
    const payload = { customerId: "rossi", issueDate, ...terms, lines, ...parts };
    const { id: invoiceId } = await app.command("admin", "invoice.create", payload);
    await app.command("admin", "invoice.issue", { invoiceId });
    return invoiceId;
  };
  on("2027-01-04");
  const early = await write("2027-01-04", 22);
  await app.save(flatRate);

  // What was written before the change stays as it was, whenever its file is written.
  await app.command("admin", "invoice.issue", { invoiceId: "draft" });
  // `draft` is issued after the change, and `early` bears the very date on which new invoices are
  // flat-rate, yet both keep RF01.
  for (const id of ["sent", "draft", early]) expect(await regimeOf(id), id).toBe("RF01");
  await expect(write("2027-01-04", 22)).rejects.toThrow("Regime forfettario");
  expect(await regimeOf(await write("2027-01-04", 0))).toBe("RF19");
  // Written now but dated in the old year, so it takes that year's regime and may charge 22%.
  expect(await regimeOf(await write("2026-12-31", 22))).toBe("RF01");
  // The note is dated under the flat rate, but it corrects an invoice of 2026-12-30 and takes RF01
  // from there, so its 22% is accepted.
  expect(await regimeOf(await write("2027-01-04", 22, { type: "TD04", relatedInvoiceId: "sent" }))).toBe("RF01");

  // Its VAT was charged, and is owed.
  await app.command("admin", "invoice.exportXml", { invoiceId: early });
  // 22% of 100 euro: the later flat rate doesn't take the VAT of `early` out of the January
  // register.
  expect(await app.ask("accountant", "vat.registers", { period: "2027-01" })).toMatchObject([{ vat: 22 }]);

  // It was a mistake: the next document already has the regime of before.
  await app.save(ordinary);
  expect(await regimeOf(await write("2027-01-04", 22))).toBe("RF01");
});

test("regimes that contradict each other aren't saved, in whatever order they are told", async () => {
  const app = office();
  // The first two rows change one field and clash with the stored other one, so the check must
  // look at the merged company, not at the request alone.
  for (const changes of [
    { regimeFiscale: "RF19" },
    { accountingRegime: "forfettario" },
    { ...ordinary, regimeFiscale: "RF19" },
    { ...flatRate, regimeFiscale: "RF01" },
  ] as Partial<Company>[]) {
    await expect(app.save(changes), JSON.stringify(changes)).rejects.toThrow("correggi uno dei due");
  }
  await app.save(flatRate);
  await app.save(ordinary);
  // An archive of before may hold such a pair: its other data can still be corrected.
  await app.store.mutate(({ companies }) => void Object.assign(companies[0]!, { regimeFiscale: "RF19" }));
  expect(await app.save({ telefono: "02 1234567" })).toMatchObject({ regimeFiscale: "RF19" });
});

test("two companies can't have the same VAT number", async () => {
  const app = office();
  const create = (partitaIva: string) =>
    app.command("platform", "company.upsert", { ragioneSociale: "Nuova S.r.l.", partitaIva });
  const { id } = await create("02345678901");
  await expect(create("02345678901")).rejects.toThrow("Esiste gia un'azienda con la partita IVA 02345678901");
  await expect(app.save({ partitaIva: "02345678901" })).rejects.toThrow("Esiste gia un'azienda");
  expect(app.data().companies.filter(({ partitaIva }) => partitaIva === "02345678901")).toMatchObject([{ id }]);
  // Some are known by their fiscal code alone.
  for (const _ of ["an association", "another one"]) await create("00000000000");
});

test("VAT is settled in one rhythm for a whole year, and earlier years keep theirs", async () => {
  // Each month owes 220 euro; the press of December leaves a credit of 2.000.
  const sales = ["2025", "2026"].flatMap((year) =>
    ["01", "02", "03", "04", "05", "06", "07", "08", "09", "10", "11", "12"]
      .map((month) => `${year}-${month}-10`)
      .filter((issueDate) => issueDate < "2026-03")
      .map((issueDate) => ({ id: issueDate, issueDate })),
  );
  // December 2025 owes 220 on its sale; the 2,220 deductible on this purchase turns that into the
  // credit of 2,000.
  const press = { id: "press", cycle: "passiva", issueDate: "2025-12-05", imposta: 2220 } as const;
  const lines = [{ id: "l1", description: "Pressa", quantity: 1, unitPrice: 10090.91, vatRate: 22 }];
  const app = office(...sales, { ...press, lines });
  const periods = async (year: string) =>
    (await app.ask("accountant", "vat.periods")).filter(({ period }) => period.startsWith(year));

  on("2026-03-20");
  await app.save({ ivaPeriodicity: "trimestrale" });
  expect(await periods("2025")).toHaveLength(12);
  const [first, ...others] = await periods("2026");
  expect(others).toEqual([]);
  // The quarter bears the name of its last month. January and February owe 440, the credit of
  // 2,000 covers it, and 1,560 is carried on.
  expect(first).toMatchObject({ period: "2026-03", balance: 440, earlierCredit: 440, toPay: 0, remainingCredit: 1560 });

  // Nothing of the year is settled yet: it was a slip.
  await app.save({ ivaPeriodicity: "mensile" });
  expect(await periods("2026")).toHaveLength(3);
  await app.save({ ivaPeriodicity: "trimestrale" });

  on("2026-10-05");
  const closed = { id: "q1", companyId, period: "2026-01", status: "chiusa" } as VatLiquidation;
  await app.store.mutate(({ vatLiquidations }) => void vatLiquidations.push(closed));
  // The save goes through, but a closed settlement of 2026 holds the whole year to quarters.
  await app.save({ ivaPeriodicity: "mensile" });
  expect((await periods("2026")).map(({ period }) => period)).toEqual(["2026-03", "2026-06", "2026-09", "2026-12"]);
  // So does a payment.
  const paid = { id: "f24", companyId, type: "f24", paymentStatus: "pagato", date: "2026-05-18", total: 1 };
  await app.store.mutate((draft) => {
    // Without this the closed settlement would still fix the rhythm, and the payment would prove
    // nothing.
    draft.vatLiquidations = [];
    draft.cashLedgerDocuments.push({ ...paid, rows: [f24Row("iva 2026-03", 1)] } as CashLedgerDocument);
  });
  await app.save({ ivaPeriodicity: "trimestrale" });
  await app.save({ ivaPeriodicity: "mensile" });
  expect((await periods("2026")).map(({ period }) => period)).toEqual(["2026-03", "2026-06", "2026-09", "2026-12"]);
  on("2027-02-10");
  // The monthly rhythm saved in October takes hold with the new year, and the list ends at the
  // current month.
  expect((await periods("2027")).map(({ period }) => period)).toEqual(["2027-01", "2027-02"]);
  expect(await periods("2025")).toHaveLength(12);
});

test("another rhythm of VAT that is entered in December for the new year leaves the old one as it is", async () => {
  const app = office({ id: "november", issueDate: "2026-11-10" });
  const rhythm = async () => (await app.ask("accountant", "vat.periods")).map(({ period }) => period);
  on("2026-12-12");
  // `regimeSince` dates the change ahead: December stays monthly, and the first quarter appears
  // only in 2027.
  await app.save({ ivaPeriodicity: "trimestrale", regimeSince: "2027-01-01" });
  expect(await rhythm()).toEqual(["2026-11", "2026-12"]);
  on("2027-02-10");
  expect(await rhythm()).toEqual(["2026-11", "2026-12", "2027-03"]);
  // Who had always paid by quarter says so.
  await app.save({ ivaPeriodicity: "mensile", regimeSince: "2027-01-01" });
  // Dated back to January 2026, the quarterly rhythm takes in the November invoice as well, so a
  // single 2026-12 replaces the two months.
  await app.save({ ivaPeriodicity: "trimestrale", regimeSince: "2026-01-01" });
  expect(await rhythm()).toEqual(["2026-12", "2027-03"]);
});

test("the regime of a company that has written nothing yet is no change, also in December", async () => {
  on("2026-12-24");
  const app = office();
  // With no invoice written, the new regime replaces the old at once and no earlier one is
  // recorded.
  expect((await app.save(flatRate)).earlierRegimes ?? []).toEqual([]);
  const inBusiness = office({ id: "sold", issueDate: "2026-12-10" });
  // A single invoice makes it a change: the old regime then runs to the end of the year.
  expect((await inBusiness.save(flatRate)).earlierRegimes).toMatchObject([{ until: "2027-01-01" }]);
});
