/*
 * Turns the VAT register entries of one company into a file, a CSV or a PDF. Both exports load the
 * store, let selectEntries compute and filter the entries, put them in an order of their own, and
 * hand the finished content to exportWithAudit together with the details of the audit record. The
 * CSV lists the entries of all registers by date, while the PDF can be limited to some registers
 * and ends with totals. Nothing is kept between calls: the registers are computed anew from the
 * snapshot just loaded.
 */
import type { Commands, Company, ExportedFile, Scope, Snapshot, VatRegisterEntry } from "../../../shared/contracts";
import { ascending, groupBy } from "../../../shared/lists";
import { roundMoney, sumMoney } from "../../../shared/money";
import { counted } from "../../../shared/text";
import { vatTreatment } from "../../../shared/vat";
import type { AppServices } from "../app-services";
import { onlyCompany, primaryCompany } from "../common/company-scope";
import { dateRangeLabel, exportWithAudit } from "../common/exports";
import {
  buildSemicolonCsv,
  formatCsvAmount,
  formatPdfAmount,
  formatPdfDate,
  mapInSteps,
  timestampForFile,
} from "../common/files";
import { buildAccountingTablePdf } from "../documents/pdf-writer";
import { computeVatRegisters } from "./registers";

/**
 * The CSV export passes its own payload to selectEntries and periodLabel as well, so that payload
 * has to stay assignable to this type.
 */
type Selection = NonNullable<Commands["vat.exportRegistersPdf"]["payload"]>;

export async function exportVatRegisters(
  services: AppServices,
  scope: Scope,
  selection: NonNullable<Commands["vat.exportRegisters"]["payload"]>,
): Promise<ExportedFile> {
  const { company, entries } = selectEntries(await services.store.load(), scope, selection);
  // Sorting in place is harmless here, because the filter in selectEntries has made a new array.
  // The entries arrive newest first and are turned round to oldest first.
  entries.sort(
    ascending(
      ({ date }) => date,
      ({ invoiceNumber }) => invoiceNumber,
    ),
  );

  // The same label goes into the file name, the audit record and its message, so a selection
  // without period or dates reads "completo" in all three.
  const label = periodLabel(selection) ?? "completo";
  // The rows are formatted before exportWithAudit is called, so a failure among them leaves no
  // file and no audit record. The cells of a row must follow the order of the headings.
  const path = await exportWithAudit(services, scope, {
    folder: ["iva"],
    fileName: `registri-iva-${company.ragioneSociale}-${label}-${timestampForFile()}.csv`,
    content: buildSemicolonCsv(
      [
        "Data",
        "Registro",
        "Sezionale",
        "Numero documento",
        "Soggetto",
        "Imponibile",
        "IVA",
        "Aliquota",
        "Natura",
        "ID fattura",
      ],
      await mapInSteps(entries, (entry) => [
        entry.date,
        entry.registerType,
        entry.sectional,
        entry.invoiceNumber,
        entry.subjectName,
        formatCsvAmount(entry.taxable),
        formatCsvAmount(entry.vat),
        formatCsvAmount(entry.vatRate),
        entry.vatNature ?? (entry.splitPayment ? "split payment" : ""),
        entry.invoiceId,
      ]),
    ),
    companyId: company.id,
    action: "vat.exportRegisters",
    entityType: "vatRegister",
    entityId: label,
    message: `Registri IVA esportati: ${counted(entries.length, "riga", "righe")} (${label}).`,
  });
  // The heading isn't counted. A selection that matches nothing still gives a file, with 0 rows.
  return { path, rows: entries.length };
}

export async function exportVatRegistersPdf(
  services: AppServices,
  scope: Scope,
  selection: Selection,
): Promise<ExportedFile> {
  // A missing list and an empty one both mean all three registers.
  const registerTypes = selection.registerTypes?.length
    ? selection.registerTypes
    : (["vendite", "acquisti", "corrispettivi"] as const);
  const selected = selectEntries(await services.store.load(), scope, selection);
  // Rows of one register stand together, and within it they go by date. totalsByRegister relies on
  // this order for its lines.
  const entries = selected.entries
    .filter((entry) => registerTypes.includes(entry.registerType))
    .sort(
      ascending(
        ({ registerType }) => registerType,
        ({ date }) => date,
      ),
    );

  const { company } = selected;
  // Left undefined when nothing limits the time, since the file name then says "completo" but the
  // heading "periodo completo".
  const label = periodLabel(selection);
  // Both sums cover only the registers chosen above, so they agree with the printed rows.
  const taxable = sumMoney(entries, (entry) => entry.taxable);
  const vat = sumMoney(entries, (entry) => entry.vat);
  // Each row needs its eight cells in the order of the eight columns. Among the totals, the split
  // payment line comes last because its "di cui" refers to the IVA named before it.
  const path = await exportWithAudit(services, scope, {
    folder: ["iva"],
    fileName: `registri-iva-${company.ragioneSociale}-${label ?? "completo"}-${timestampForFile()}.pdf`,
    content: buildAccountingTablePdf({
      title: "REGISTRI IVA",
      company,
      period: `${label ?? "periodo completo"} | ${registerTypes.join(", ")}`,
      columns: [
        { label: "Data", width: 60 },
        { label: "Registro", width: 72 },
        { label: "Sezionale", width: 100 },
        { label: "Documento", width: 76 },
        { label: "Soggetto", width: 180 },
        { label: "Imponibile", width: 82, align: "right" },
        { label: "IVA", width: 75, align: "right" },
        { label: "Aliquota/Natura", width: 92 },
      ],
      rows: await mapInSteps(entries, (entry) => [
        formatPdfDate(entry.date),
        entry.registerType,
        entry.sectional,
        entry.invoiceNumber,
        entry.subjectName,
        formatPdfAmount(entry.taxable),
        formatPdfAmount(entry.vat),
        treatmentOf(entry),
      ]),
      totals: [
        ...totalsByRegister(entries),
        ...totalsByRate(entries),
        `Imponibile ${formatPdfAmount(taxable)}`,
        `IVA ${formatPdfAmount(vat)}`,
        `Totale ${formatPdfAmount(roundMoney(taxable + vat))}`,
        ...splitPaymentTotal(entries),
      ],
      note: "Registro IVA gestionale da verificare con il professionista prima degli adempimenti.",
    }),
    companyId: company.id,
    action: "vat.exportRegistersPdf",
    entityType: "vatRegister",
    entityId: label ?? "completo",
    message: `Registri IVA PDF esportati: ${counted(entries.length, "riga", "righe")}.`,
  });
  return { path, rows: entries.length };
}

/** What is owed and what is recovered add up to nothing that anybody could check: several registers have sums of their own. */
function totalsByRegister(entries: VatRegisterEntry[]): string[] {
  const registers = groupBy(entries, ({ registerType }) => registerType);
  // With a single register these sums would only repeat the overall totals that follow.
  return registers.size < 2 ? [] : [...registers].map(([type, own]) => `Registro ${type}: ${amountsOf(own)}`);
}

/** The return asks for the amounts of each rate, and of what bears no VAT by its nature. */
function totalsByRate(entries: VatRegisterEntry[]): string[] {
  // The minus sign puts higher rates first: -22 comes before -10. Entries of equal rate, such as
  // several natures at 0, are then ordered by their treatment. The sorted copy leaves the order of
  // the printed rows alone.
  const inOrder = entries.toSorted(
    ascending(
      ({ registerType }) => registerType,
      ({ vatRate }) => -vatRate,
      treatmentOf,
    ),
  );
  // The register is part of the key, so 22 % on sales and 22 % on purchases get a line each. The
  // groups keep the order in which they first appear, which is why the sorting comes first.
  const rates = groupBy(inOrder, (entry) => `${entry.registerType} ${treatmentOf(entry)}`);
  return [...rates].map(([name, own]) => `Totale ${name}: ${amountsOf(own)}`);
}

/**
 * A nature takes precedence over the rate, and an empty one counts as none. The last column and
 * the totals by rate both use this text, so a total can be matched with its rows.
 */
function treatmentOf(entry: VatRegisterEntry): string {
  return entry.vatNature || vatTreatment(entry);
}

function amountsOf(entries: VatRegisterEntry[]): string {
  const [taxable, vat] = [sumMoney(entries, (entry) => entry.taxable), sumMoney(entries, (entry) => entry.vat)];
  return `imponibile ${formatPdfAmount(taxable)} | IVA ${formatPdfAmount(vat)}`;
}

/** The registers show this VAT, but the company doesn't owe it. */
function splitPaymentTotal(entries: VatRegisterEntry[]): string[] {
  // Only entries of sales invoices carry this mark, so a PDF of purchases alone has no such line.
  // The amount is part of the IVA total and isn't taken off it.
  const split = entries.filter(({ splitPayment }) => splitPayment);
  return split.length > 0 ? [`di cui IVA split payment ${formatPdfAmount(sumMoney(split, ({ vat }) => vat))}`] : [];
}

/** The entries of one company that a request asks for, in a list of its own. */
function selectEntries(
  data: Snapshot,
  scope: Scope,
  { companyId, period, fromDate, toDate, sectionals }: Selection,
): { company: Company; entries: VatRegisterEntry[] } {
  const company = primaryCompany(data, scope, companyId);
  // A condition that is missing or empty lets everything pass, and those given must all hold.
  // Dates are compared as ISO text: the period "2024" or "2024-03" matches as a prefix, and both
  // bounds are inclusive, so 2024-03-31 passes a toDate of 2024-03-31.
  const entries = computeVatRegisters(data, onlyCompany(company.id)).filter(
    (entry) =>
      (!period || entry.date.startsWith(period)) &&
      (!fromDate || entry.date >= fromDate) &&
      (!toDate || entry.date <= toDate) &&
      (!sectionals?.length || sectionals.includes(entry.sectional)),
  );
  return { company, entries };
}

function periodLabel({ period, fromDate, toDate }: Selection): string | undefined {
  // A period goes before the dates, and an empty one counts as none.
  return period || dateRangeLabel(fromDate, toDate);
}
