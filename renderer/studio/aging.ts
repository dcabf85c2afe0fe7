import type { AgingBucketTotal, AgingItem, CompanyAging } from "../../shared/contracts";
import { formatDate, formatEuro } from "../../shared/format";
import { descending } from "../../shared/lists";
import { exceeds } from "../../shared/money";
import { remembered } from "../../shared/remember";
import { list } from "../shell/lists";
import { bars, type Column, emptyState, figures, panelBody, pill, twoLines } from "../ui/components";
import { counted } from "../ui/format";
import { html, type Markup } from "../ui/html";

// What a client has still to collect and to pay, and for how long it has been overdue.

export function renderAging(aging: CompanyAging | undefined): Markup {
  if (!aging || aging.rows.length === 0) {
    return emptyState({
      title: "Nessuna scadenza clienti o fornitori.",
      text: "Le fatture con un importo ancora aperto compaiono qui, divise per giorni di ritardo.",
    });
  }
  const { receivables, payables, receivablesTotal, payablesTotal, overdueReceivables } = aging;
  const largest = Math.max(1, ...[...receivables, ...payables].map(({ amount }) => Math.abs(amount)));
  return html`
    ${figures("Crediti e debiti", [
      { label: "Crediti", value: formatEuro(receivablesTotal) },
      { label: "Debiti", value: formatEuro(payablesTotal) },
      {
        label: "Scaduto clienti",
        value: formatEuro(overdueReceivables),
        tone: overdueReceivables > 0 ? "red" : "green",
      },
    ])}
    ${panelBody(html`
      <div class="halves">${renderBuckets("Crediti", receivables, largest)}${renderBuckets("Debiti", payables, largest)}</div>`)}
    ${list({
      id: "studio-aging",
      label: "Partite aperte",
      columns,
      rows: openRows(aging),
      key: ({ id }) => id,
      opens: ({ invoiceId }) => html`data-detail="invoice-document" data-id="${invoiceId}"`,
      empty: emptyState({ title: "Nessuna partita da regolare.", text: "Restano aperte soltanto note di credito." }),
    })}`;
}

function renderBuckets(side: string, buckets: AgingBucketTotal[], largest: number): Markup {
  const rows = buckets.map(({ label, amount }) => ({
    label: `${side} ${label}`,
    text: formatEuro(amount),
    percent: Math.max(4, Math.round((Math.abs(amount) / largest) * 100)),
  }));
  return bars(side, rows);
}

/** A credit note reduces what is open, but nobody waits for it. */
const openRows = remembered(({ rows }: CompanyAging) =>
  rows
    .filter(({ residualAmount }) => exceeds(residualAmount, 0))
    .sort(
      descending(
        ({ daysOverdue }) => daysOverdue,
        ({ residualAmount }) => residualAmount,
      ),
    ),
);

const columns: Column<AgingItem>[] = [
  {
    title: "Scadenza",
    kind: "fit",
    cell: ({ dueDate, daysOverdue, status }) => {
      const late = counted(daysOverdue, "giorno di ritardo", "giorni di ritardo");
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
    cell: ({ cycle }) => (cycle === "attiva" ? "credito" : "debito"),
    order: ({ cycle }) => cycle,
  },
  {
    title: "Residuo",
    kind: "amount",
    cell: ({ residualAmount, originalAmount, settledAmount }) =>
      twoLines(formatEuro(residualAmount), settledAmount > 0 && `su ${formatEuro(originalAmount)}`),
    order: ({ residualAmount }) => residualAmount,
  },
];
