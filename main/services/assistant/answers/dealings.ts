import type { Invoice } from "../../../../shared/contracts";
import { formatEuro } from "../../../../shared/format";
import { documentName } from "../../../../shared/invoices";
import { ascending } from "../../../../shared/lists";
import { exceeds, sumMoney } from "../../../../shared/money";
import { invoiceCounterpartyName } from "../../common/counterparties";
import type { AiContext } from "../context";
import { isOverdue } from "../open-work";
import type { AskedAmount } from "../reading/conditions";
import type { Reading } from "../reading/reading";
import { formatIsoDate } from "../text";
import { sideBySide } from "./comparison";
import { openOf } from "./invoices";
import { orders } from "./which-invoice";

// What is said of invoices and their money, on the side of customers and of suppliers.

export const sides = {
  attiva: {
    issued: "fatture emesse",
    one: "fattura emessa",
    settled: "incassi",
    open: "da incassare",
  },
  passiva: {
    issued: "fatture ricevute",
    one: "fattura ricevuta",
    settled: "pagamenti",
    open: "da pagare",
  },
} as const;

export function oneLine(invoice: Invoice, context: AiContext): string {
  const owner = context.companyCount > 1 ? `${context.companies.get(invoice.companyId)?.ragioneSociale}: ` : "";
  return `${documentName(invoice)} del ${formatIsoDate(invoice.issueDate)}, ${owner}${invoiceCounterpartyName(context, invoice)}, ${formatEuro(invoice.totale)} con IVA`;
}

export function pickFrom(invoices: readonly Invoice[], pick: NonNullable<Reading["pick"]>): Invoice | undefined {
  return invoices.toSorted(orders[pick])[0];
}

/** What narrows the documents down, as it stands in the first line. */
export function conditionsOf({ accounts, unknown, amount, besides }: Reading): string[] {
  return [
    ...(besides?.invoice ? ["oltre a quella"] : []),
    ...accounts.map(({ description }) => description),
    ...(unknown.length > 0 ? [`con "${unknown.join(" ")}"`] : []),
    ...(amount ? [boundsText(amount)] : []),
  ];
}

function boundsText({ from, to }: AskedAmount): string {
  if (from === to) return `da ${formatEuro(from)}`;
  if (from === 0) return `fino a ${formatEuro(to)}`;
  return to === Number.POSITIVE_INFINITY
    ? `da almeno ${formatEuro(from)}`
    : `da ${formatEuro(from)} a ${formatEuro(to)}`;
}

/** "Mi ha pagato di piu Rossi o Bianchi?", "Rossi mi deve meno di Bianchi?" */
export function eachByName(
  paid: readonly { amount: number; invoice: Invoice }[],
  reading: Reading,
  context: AiContext,
) {
  const names = [...new Set(reading.parties.map(({ denominazione }) => denominazione))];
  if (names.length < 2 || !/\b(?:piu|meno)\b/.test(reading.plain)) return undefined;
  const figures = names.map((label) => {
    const own = paid.filter(({ invoice }) => invoiceCounterpartyName(context, invoice) === label);
    const sum = sumMoney(own, ({ amount }) => amount);
    return { label, net: sum, total: sum };
  });
  return sideBySide(figures, reading);
}

/** Of which invoices something is open, the one that fell due first before the others. */
export function owing(invoices: readonly Invoice[], context: AiContext): Invoice[] {
  return invoices
    .filter((invoice) => exceeds(openOf(invoice, context), 0))
    .toSorted(ascending(({ dueDate }) => dueDate));
}

/** By when the rest is to be paid: whether somebody is late can't be told without. */
export function aheadText(invoices: readonly Invoice[], context: AiContext): string {
  const open = owing(invoices, context);
  const [next, ...others] = open.filter((invoice) => !isOverdue(invoice));
  if (!next) return "";
  const isLate = open.some(isOverdue);
  const due = `${others.length > 0 ? "prossima scadenza" : isLate ? "il resto entro" : "in scadenza"} il ${formatIsoDate(next.dueDate)}`;
  return `, ${due}`;
}
