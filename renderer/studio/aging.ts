/*
 * Draws a client's open items twice from one CompanyAging: a summary with a row for receivables
 * and one for payables, split by delay, and below it the list of single items. Amounts per bucket
 * and totals come ready in the data and are not added up here. Without rows a message takes the
 * place of both tables.
 */
import type { AgingBucketTotal, AgingItem, CompanyAging } from "../../shared/contracts";
import { formatDate, formatEuro } from "../../shared/format";
import { descending } from "../../shared/lists";
import { remembered } from "../../shared/remember";
import { counted } from "../../shared/text";
import { list } from "../shell/lists";
import { type Column, emptyState, pill, table, twoLines } from "../ui/components";
import { html, type Markup, nothing } from "../ui/html";

// What a client has still to collect and to pay, and for how long it has been overdue.

export function renderAging(aging: CompanyAging | undefined): Markup {
  if (!aging || aging.rows.length === 0) {
    return emptyState({
      title: "Nessuna scadenza clienti o fornitori.",
      text: "Le fatture con un importo ancora aperto compaiono qui, divise per giorni di ritardo.",
    });
  }
  // The list starts with the longest overdue, and with the larger residual among equal delays. A
  // row opens its invoice if it has an invoiceId, and otherwise its cash document.
  return html`
    ${table({ label: "Crediti e debiti per ritardo", columns: bucketColumns(aging), rows: sidesOf(aging), key: ({ side }) => side, empty: nothing })}
    ${list({
      id: "studio-aging",
      label: "Partite aperte",
      columns,
      rows: openRows(aging),
      key: ({ id }) => id,
      opens: ({ invoiceId, cashDocumentId }) =>
        invoiceId
          ? html`data-detail="invoice-document" data-id="${invoiceId}"`
          : html`data-detail="cash-document" data-id="${cashDocumentId}"`,
      empty: emptyState({ title: "Nessuna partita da regolare.", text: "Restano aperte soltanto note di credito." }),
    })}`;
}

/**
 * One row of the summary; its buckets are matched to the columns by position.
 */
interface Side {
  side: string;
  buckets: AgingBucketTotal[];
  total: number;
}

function sidesOf({ receivables, payables, receivablesTotal, payablesTotal }: CompanyAging): Side[] {
  return [
    { side: "Crediti", buckets: receivables, total: receivablesTotal },
    { side: "Debiti", buckets: payables, total: payablesTotal },
  ];
}

/**
 * The headings come from the receivables alone and serve both rows, so receivables and payables
 * must hold the same buckets in the same order.
 */
function bucketColumns({ receivables }: CompanyAging): Column<Side>[] {
  return [
    { title: "Giorni di ritardo", cell: ({ side }) => side },
    ...receivables.map(
      ({ label }, place): Column<Side> => ({
        title: label,
        kind: "amount",
        // A side with fewer buckets than there are columns shows zero in the remaining ones.
        cell: ({ buckets }) => formatEuro(buckets[place]?.amount ?? 0),
      }),
    ),
    { title: "Totale", kind: "amount", cell: ({ total }) => html`<strong>${formatEuro(total)}</strong>` },
  ];
}

/** With what is to be paid back, below zero: they add up to the totals. */
const openRows = remembered(({ rows }: CompanyAging) =>
  rows.toSorted(
    descending(
      ({ daysOverdue }) => daysOverdue,
      ({ residualAmount }) => residualAmount,
    ),
  ),
);

/**
 * The order functions return the stored values, so sorting does not depend on how dates and
 * amounts are written out.
 */
const columns: Column<AgingItem>[] = [
  {
    title: "Scadenza",
    kind: "fit",
    cell: ({ dueDate, daysOverdue, status }) => {
      const late = counted(daysOverdue, "giorno di ritardo", "giorni di ritardo");
      // The pill appears from one day of delay on; at zero or below the date stands alone. Status
      // decides only its colour.
      return twoLines(formatDate(dueDate), daysOverdue > 0 && pill(status === "critico" ? "red" : "amber", late));
    },
    order: ({ dueDate }) => dueDate,
  },
  {
    title: "Controparte",
    cell: ({ counterparty, documentNumber }) => twoLines(counterparty, documentNumber),
    order: ({ counterparty }) => counterparty,
  },
  {
    title: "Partita",
    kind: "fit",
    // Whatever is not "attiva" reads as a debt.
    cell: ({ cycle }) => (cycle === "attiva" ? "credito" : "debito"),
    order: ({ cycle }) => cycle,
  },
  {
    title: "Residuo",
    kind: "amount",
    // The original amount is added only after a part has been settled: of 1000 with 400 settled,
    // the cell shows the residual and "su" with the 1000.
    cell: ({ residualAmount, originalAmount, settledAmount }) =>
      twoLines(formatEuro(residualAmount), settledAmount > 0 && `su ${formatEuro(originalAmount)}`),
    order: ({ residualAmount }) => residualAmount,
  },
];
