/*
 * Exports a company's journal for a period, either as a semicolon CSV or as a printable PDF table.
 * Both exports load the data, choose company and movements through selectMovements, build their
 * rows in steps and pass the content to exportWithAudit, whose path they return with the number of
 * rows. The CSV has a row for each movement line, while the PDF folds a movement into one row and
 * adds totals that show whether debit and credit agree.
 */
import { sidesOf } from "../../../shared/amounts";
import type {
  AccountingMovement,
  Commands,
  Company,
  ExportedFile,
  MovementLine,
  Scope,
  Snapshot,
} from "../../../shared/contracts";
import { documentName } from "../../../shared/invoices";
import { ascending } from "../../../shared/lists";
import { roundMoney } from "../../../shared/money";
import { counted } from "../../../shared/text";
import { recordsById } from "../../storage/remember";
import type { AppServices } from "../app-services";
import { primaryCompany } from "../common/company-scope";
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
import { accountingMovementsForPeriod } from "./movements";

type Selection = NonNullable<Commands["accounting.exportJournalPdf"]["payload"]>;

/** The journal line by line, for spreadsheets and other programs. */
export async function exportAccountingJournal(
  services: AppServices,
  scope: Scope,
  selection: NonNullable<Commands["accounting.exportJournal"]["payload"]>,
): Promise<ExportedFile> {
  const { company, movements } = selectMovements(await services.store.load(), scope, selection);
  // Without a list of ids the filter lets the whole period through. An empty list is different: it
  // becomes an empty set, which still counts as given, so no movement is exported.
  const named = selection.movementIds && new Set(selection.movementIds);
  // The filter produces a new array, so sorting it leaves the selected list alone. The id settles
  // the order of movements that share a date.
  const exported = movements
    .filter(({ id }) => !named || named.has(id))
    .sort(
      ascending(
        ({ date }) => date,
        ({ id }) => id,
      ),
    );
  // Each movement yields a list of rows, one per line, and flat joins them: two movements with 2
  // and 3 lines make 5 rows, the number reported to the user.
  const rows = (await mapInSteps(exported, journalLines)).flat();

  const range = dateRangeLabel(selection.fromDate, selection.toDate) ?? "completo";
  const path = await exportWithAudit(services, scope, {
    folder: ["contabilita"],
    fileName: `libro-giornale-${company.ragioneSociale}-${range}-${timestampForFile()}.csv`,
    content: buildSemicolonCsv(
      [
        "Data",
        "ID movimento",
        "Protocollo",
        "Causale",
        "Descrizione",
        "Conto",
        "Descrizione conto",
        "Dare",
        "Avere",
        "Cliente/Fornitore",
        "Centro",
        "Progetto",
        "Fattura collegata",
      ],
      rows,
    ),
    companyId: company.id,
    action: "accounting.exportJournal",
    entityType: "accountingJournal",
    entityId: company.id,
    message: `Libro giornale esportato: ${counted(rows.length, "riga", "righe")} (${range}).`,
  });
  return { path, rows: rows.length };
}

function journalLines(movement: AccountingMovement): string[][] {
  // The movement's own fields are repeated on each of its lines, so a row can be filtered or
  // sorted by itself. The cells must keep the order of the CSV header, and missing values become
  // empty text so that later columns do not shift.
  return movement.lines.map((line) => [
    movement.date,
    movement.id,
    movement.protocolNumber ?? "",
    movement.cause,
    movement.description,
    line.accountCode,
    line.description,
    formatCsvAmount(line.debit),
    formatCsvAmount(line.credit),
    line.customerId ?? "",
    line.costCenterCode ?? "",
    line.projectCode ?? "",
    movement.invoiceId ?? "",
  ]);
}

/** The journal as it is printed, a row for each movement. */
export async function exportAccountingJournalPdf(
  services: AppServices,
  scope: Scope,
  selection: Selection,
): Promise<ExportedFile> {
  const data = await services.store.load();
  const { company, movements } = selectMovements(data, scope, selection);
  // Totals are summed from the movement lines, since the table rows hold formatted text.
  const { debit, credit } = sidesOf(movements.flatMap(({ lines }) => lines));
  // Rounded so that a floating-point remainder does not spoil the comparison with 0 that prints
  // "OK"; any other value is printed as the amount by which the sides differ.
  const difference = roundMoney(debit - credit);
  // The column list and the cells of journalRow are matched by position: eleven of each, in the
  // same order.
  const path = await exportWithAudit(services, scope, {
    folder: ["contabilita"],
    fileName: `libro-giornale-${company.ragioneSociale}-${timestampForFile()}.pdf`,
    content: buildAccountingTablePdf({
      title: "LIBRO GIORNALE",
      company,
      period: `${formatPdfDate(selection.fromDate)} - ${formatPdfDate(selection.toDate)}`,
      columns: [
        { label: "Data", width: 45 },
        { label: "Reg.", width: 32 },
        { label: "Causale", width: 68 },
        { label: "Descrizione", width: 105 },
        { label: "Conto Dare", width: 92 },
        { label: "Conto Avere", width: 92 },
        { label: "Dare", width: 54, align: "right" },
        { label: "Avere", width: 54, align: "right" },
        { label: "Documento", width: 60 },
        { label: "Protocollo", width: 62 },
        { label: "Centro/Comm.", width: 70 },
      ],
      rows: await mapInSteps(movements, (movement) => journalRow(data, movement)),
      totals: [
        `Totale Dare ${formatPdfAmount(debit)}`,
        `Totale Avere ${formatPdfAmount(credit)}`,
        `Quadratura ${difference === 0 ? "OK" : formatPdfAmount(difference)}`,
      ],
      note: "Registro gestionale prodotto da Telvara Nimbra. Verificare e validare con il professionista.",
    }),
    companyId: company.id,
    action: "accounting.exportJournalPdf",
    entityType: "accountingJournal",
    entityId: company.id,
    message: `Libro giornale PDF esportato: ${counted(movements.length, "registrazione", "registrazioni")}.`,
  });
  return { path, rows: movements.length };
}

function selectMovements(
  data: Snapshot,
  scope: Scope,
  { companyId, fromDate, toDate }: Selection,
): { company: Company; movements: AccountingMovement[] } {
  // The period is read with the id of the resolved company, not with the one in the request, which
  // may be absent.
  const company = primaryCompany(data, scope, companyId);
  return { company, movements: accountingMovementsForPeriod(data, company.id, fromDate, toDate) };
}

function journalRow(data: Snapshot, movement: AccountingMovement): string[] {
  const { lines } = movement;
  const { debit, credit } = sidesOf(lines);
  const invoice = recordsById(data.invoices).get(movement.invoiceId);
  // A linked invoice comes first, then a mark for a cash document; with neither, the row shows a
  // dash.
  const document = invoice ? documentName(invoice) : movement.cashDocumentId && "Doc. cassa";
  // A line's cost centre takes precedence over its project. Blanks are dropped and repeats merged,
  // so lines with A, A and B print "A, B".
  const centers = new Set(lines.map((line) => line.costCenterCode || line.projectCode).filter(Boolean));
  return [
    formatPdfDate(movement.date),
    String(movement.sequenceNumber ?? "-"),
    movement.cause,
    movement.description,
    bookedOn(lines, ({ debit: amount }) => amount),
    bookedOn(lines, ({ credit: amount }) => amount),
    formatPdfAmount(debit),
    formatPdfAmount(credit),
    document || "-",
    movement.protocolNumber || invoice?.accountingProtocol || "-",
    [...centers].join(", ") || "-",
  ];
}

/** The accounts on one side, each on a line of its own; of several each has its amount. */
function bookedOn(lines: MovementLine[], amount: (line: MovementLine) => number): string {
  // Lines of the other side hold 0 here and fall out. A single account needs no amount, because
  // the Dare or Avere column of the row already shows it; two debits of 100 and 22 print as two
  // text lines, each ending with its own figure.
  const booked = lines.filter((line) => amount(line) > 0);
  if (booked.length < 2) return accountsOf(booked);
  return booked.map((line) => `${accountsOf([line])}: ${formatPdfAmount(amount(line))}`).join("\n");
}

/** For example "610.001 Carta, 260.002 IVA a credito". */
export function accountsOf(lines: AccountingMovement["lines"]): string {
  // An empty list joins to empty text and so prints as a dash, which bookedOn relies on for a side
  // without lines.
  return lines.map(({ accountCode, description }) => `${accountCode} ${description}`).join(", ") || "-";
}
