/*
 * Produces the ledger of one account, as CSV or PDF, with a running balance on each row. The
 * account's lines are gathered from the beginning of the journal up to the end date and split at
 * the start date: the earlier part gives the opening balance, the rest becomes the rows. The same
 * rows feed both formats, while the totals before, within and after the period appear in the PDF
 * alone. accountLedger does the calculation without writing a file, so it can be used apart from
 * the export.
 */
import { sidesOf } from "../../../shared/amounts";
import type {
  AccountingMovement,
  Commands,
  Company,
  ExportedFile,
  Invoice,
  LedgerAccount,
  MovementLine,
  Scope,
  Snapshot,
} from "../../../shared/contracts";
import { documentName } from "../../../shared/invoices";
import { roundMoney } from "../../../shared/money";
import { recordsById } from "../../storage/remember";
import type { AppServices } from "../app-services";
import { primaryCompany } from "../common/company-scope";
import { companyCounterparty } from "../common/counterparties";
import { exportWithAudit } from "../common/exports";
import { buildSemicolonCsv, formatPdfAmount, formatPdfDate, mapInSteps, timestampForFile } from "../common/files";
import { buildAccountingTablePdf, type TablePdfColumn } from "../documents/pdf-writer";
import { accountsOf } from "./journal-exports";
import { accountingMovementsForPeriod } from "./movements";

type Selection = Commands["accounting.exportLedger"]["payload"];
/**
 * The calculation does not depend on the output format, so callers of accountLedger need not name
 * one.
 */
type LedgerSelection = Omit<Selection, "format">;

/**
 * Keeps a line together with its movement and invoice, because a row draws on all three and the
 * line alone does not lead back to them.
 */
interface LedgerEntry {
  movement: AccountingMovement;
  line: MovementLine;
  invoice: Invoice | undefined;
}

/**
 * One list serves both formats: header names the CSV column, label and width shape the printed
 * one. The order must match the cells of ledgerRow, which are placed by position.
 */
const columns: (TablePdfColumn & { header: string })[] = [
  { header: "Data movimento", label: "Movimento", width: 48 },
  { header: "Causale", label: "Caus.", width: 48 },
  { header: "Data documento", label: "Data doc.", width: 48 },
  { header: "Numero documento", label: "N. doc.", width: 55 },
  { header: "Protocollo", label: "Protocollo", width: 60 },
  { header: "Partita", label: "Partita", width: 58 },
  { header: "Dare", label: "Dare", width: 52, align: "right" },
  { header: "Avere", label: "Avere", width: 52, align: "right" },
  { header: "Saldo progressivo", label: "Saldo progr.", width: 62, align: "right" },
  { header: "Contropartita", label: "Contropartita", width: 135 },
  { header: "Centro/Commessa", label: "Centro", width: 60 },
];

/** Writes the lines of one account with the balance after each of them. */
export async function exportAccountLedger(
  services: AppServices,
  scope: Scope,
  selection: Selection,
): Promise<ExportedFile> {
  const data = await services.store.load();
  const company = primaryCompany(data, scope, selection.companyId);
  // An account without a company id is shared, so it is accepted for whichever company was
  // selected.
  const account = data.accounts.find(
    ({ code, companyId }) => code === selection.accountCode && (!companyId || companyId === company.id),
  );
  if (!account) throw new Error("Azienda o conto contabile non trovato.");

  const ledger = await accountLedger(data, company.id, selection);
  // Whatever is not "csv" becomes a PDF, and the file extension and audit message follow this
  // value rather than the request.
  const format = selection.format === "csv" ? "csv" : "pdf";
  const path = await exportWithAudit(services, scope, {
    folder: ["contabilita", "mastrini"],
    fileName: `mastrino-${account.code}-${timestampForFile()}.${format}`,
    content:
      format === "csv"
        ? buildSemicolonCsv(
            columns.map(({ header }) => header),
            ledger.rows,
          )
        : ledgerPdf(company, subjectOf(data, company.id, account, selection), selection, ledger),
    companyId: company.id,
    action: "accounting.exportLedger",
    entityType: "account",
    entityId: account.code,
    message: `Mastrino ${account.code} esportato in ${format.toUpperCase()}.`,
  });
  return { path, rows: ledger.rows.length };
}

interface Totals {
  debit: number;
  credit: number;
  balance: number;
}

interface Ledger {
  /** What the account held before the first row. */
  previous: Totals;
  /**
   * Sums of the shown rows alone; adding them to previous gives current, the position at the end
   * of the period.
   */
  period: Totals;
  current: Totals;
  rows: string[][];
}

/** The lines of an account in a period, with the balance after each of them. */
export async function accountLedger(data: Snapshot, companyId: string, selection: LedgerSelection): Promise<Ledger> {
  const entries = ledgerEntries(data, companyId, selection);
  // ISO dates compare correctly as text. The split relies on the entries being in date order.
  // Without a start date the first entry already matches, so nothing counts as earlier.
  const first = entries.findIndex(({ movement }) => movement.date >= (selection.fromDate ?? ""));
  // No match means that the whole history lies before the period: it all goes into the opening
  // balance and no rows are shown.
  const earlier = first < 0 ? entries : entries.slice(0, first);
  const shown = entries.slice(earlier.length);
  const previous = totalsOf(earlier);
  let balance = previous.balance;
  const rows = await mapInSteps(shown, (entry) => {
    // Starts from the opening balance and depends on the entries being handled in order. From 500,
    // a debit of 200 gives 700 and a credit of 50 then gives 650.
    balance = roundMoney(balance + entry.line.debit - entry.line.credit);
    return ledgerRow(data, entry, balance);
  });
  return { previous, period: totalsOf(shown), current: totalsOf(entries), rows };
}

/** The account's lines up to the end of the period, of one centre or party where these are asked for. */
function ledgerEntries(
  data: Snapshot,
  companyId: string,
  { accountCode, toDate, costCenterCode, partyId }: LedgerSelection,
): LedgerEntry[] {
  const invoices = recordsById(data.invoices);
  // No start date is passed on purpose: lines before the period are needed for the opening
  // balance.
  return accountingMovementsForPeriod(data, companyId, undefined, toDate).flatMap((movement) => {
    const invoice = invoices.get(movement.invoiceId);
    // A movement with two lines on the account gives two entries. The party may be named on the
    // line or just on the linked invoice, so either one is enough to match.
    return movement.lines
      .filter(
        (line) =>
          line.accountCode === accountCode &&
          (!costCenterCode || line.costCenterCode === costCenterCode) &&
          (!partyId || line.customerId === partyId || invoice?.customerId === partyId),
      )
      .map((line) => ({ movement, line, invoice }));
  });
}

function totalsOf(entries: LedgerEntry[]): Totals {
  const { debit, credit } = sidesOf(entries.map(({ line }) => line));
  // Debit minus credit, so an account with more credit than debit shows a negative balance.
  return { debit, credit, balance: roundMoney(debit - credit) };
}

function sidesText({ debit, credit }: Totals): string {
  return `D ${formatPdfAmount(debit)} | A ${formatPdfAmount(credit)}`;
}

function ledgerRow(data: Snapshot, { movement, line, invoice }: LedgerEntry, balance: number): string[] {
  // Compares the line objects, not their codes, so a second line on the same account still appears
  // among the counterparts. Lines without an amount are left out.
  const others = movement.lines.filter((other) => other !== line && (other.debit > 0 || other.credit > 0));
  const party = companyCounterparty(data, movement.companyId, line.customerId);
  // Without an invoice the document date falls back to the movement's date. The "Partita" cell
  // joins year, cycle and number: an "attiva" invoice 15 of 2024 gives "2024V15", one of the other
  // cycle "2024A15".
  return [
    formatPdfDate(movement.date),
    movement.cause,
    formatPdfDate(invoice?.issueDate ?? movement.date),
    documentNumber(movement, invoice),
    movement.protocolNumber || invoice?.accountingProtocol || "-",
    invoice ? `${invoice.year}${invoice.cycle === "attiva" ? "V" : "A"}${invoice.number}` : "-",
    formatPdfAmount(line.debit),
    formatPdfAmount(line.credit),
    formatPdfAmount(balance),
    `${party ? `${party.denominazione} - ` : ""}${accountsOf(others)}`,
    line.costCenterCode || line.projectCode || "-",
  ];
}

function documentNumber({ cashDocumentId, sequenceNumber }: AccountingMovement, invoice: Invoice | undefined): string {
  // The invoice takes precedence over a cash document, and the movement's own sequence number is
  // the last resort.
  if (invoice) return documentName(invoice);
  return cashDocumentId ? "CASSA" : String(sequenceNumber ?? "-");
}

/** What a printed ledger is about, for example "100.001 - Banca c/c | Cliente: Rossi Spa". */
function subjectOf(
  data: Snapshot,
  companyId: string,
  account: LedgerAccount,
  { partyId, partyKind, costCenterCode }: Selection,
): string {
  // Without a party or a centre, that part is empty and is filtered out, so no stray separator is
  // printed. A party kind other than "fornitore" is labelled "Cliente".
  const party = companyCounterparty(data, companyId, partyId);
  return [
    `${account.code} - ${account.description}`,
    party && `${partyKind === "fornitore" ? "Fornitore" : "Cliente"}: ${party.denominazione}`,
    costCenterCode && `Centro: ${costCenterCode}`,
  ]
    .filter(Boolean)
    .join(" | ");
}

function ledgerPdf(
  company: Company,
  subject: string,
  { fromDate, toDate }: Selection,
  { previous, period, current, rows }: Ledger,
): Iterable<Uint8Array> {
  // The dates already stand in the title, so the period field of the table carries the subject
  // instead.
  return buildAccountingTablePdf({
    title: `STAMPA MASTRINO CONTO DAL ${formatPdfDate(fromDate)} AL ${formatPdfDate(toDate)}`,
    company,
    period: subject,
    columns,
    rows,
    totals: [
      `Totale precedente ${sidesText(previous)} | Saldo ${formatPdfAmount(previous.balance)}`,
      `Totale al periodo ${sidesText(period)}`,
      `Totale attuale ${sidesText(current)}`,
      `Saldo finale ${formatPdfAmount(current.balance)}`,
    ],
    note: "Scheda contabile gestionale da verificare con il professionista.",
  });
}
