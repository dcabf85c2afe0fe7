/*
 * Tells what customers owed, or what was owed to suppliers, at the end of a day in the past.
 * `standingDay` decides whether a question is of this kind and gives the day; `stoodAnswer` takes
 * that day and builds the answer. No past balance is stored here: `openOn` starts from what is
 * open now and adds back what was settled after the day.
 */
import { invoicePayableAmount } from "../../../../shared/amounts";
import type { Invoice, InvoiceCycle } from "../../../../shared/contracts";
import { todayUtc } from "../../../../shared/dates";
import { formatEuro } from "../../../../shared/format";
import { exceeds, sumMoney } from "../../../../shared/money";
import { counted } from "../../../../shared/text";
import type { AiContext } from "../context";
import type { Reading } from "../reading/reading";
import { plainText } from "../reading/words";
import { formatIsoDate } from "../text";
import { type Answer, placeOf } from "./answer";
import { byParty, fitting, listOf, openOf, readLine, whoOf } from "./invoices";
import { askedFor, namesText } from "./lead";
import { professionalLine } from "./parts";

// What was open at the end of a day that is over.

/** "Mi dovevano", but not "mi dovevano pagare", which asks what fell due then. */
const owedThen = /\b(?:dovev|restav|mancav)\w+\b(?!.*\b(?:pag|arriv|entr|incass|vers|d)ar\w+)/;
const balance = /\b(?:credit[oi]|debit[oi]|saldo)\b/;

/** The last day of the time of which somebody asks how things stood: "quanto mi dovevano a fine anno?" */
export function standingDay({ text, plain, time }: Reading): string | undefined {
  // A period that ends today or later is not over, and one with several parts has no single
  // closing day, so neither gives an answer here.
  if (!time || time.period.parts || time.period.to >= todayUtc()) return undefined;
  const said = plainText(text);
  // "Saldo al 31 ottobre" asks for a state on a day; without such a preposition a balance word is
  // not enough.
  const isBalance =
    (balance.test(plain) && /^(?:ad?|al|alla|all)$/.test(time.preposition)) ||
    // "Scaduto clienti al 31 ottobre"
    (/\bscadut/.test(plain) && (time.preposition === "al" || /\bavev\w+/.test(said)));
  return isBalance || owedThen.test(said) ? time.period.to : undefined;
}

/** What was paid and credited later was still open. */
function openOn(day: string, invoice: Invoice, context: AiContext): number {
  // A payment made on the day itself counts as made, so it is not added back.
  const later = (context.payments.get(invoice.id) ?? []).filter(({ date }) => date > day);
  const credited = context.invoices.filter(
    ({ relatedInvoiceId, type, issueDate }) => type === "TD04" && relatedInvoiceId === invoice.id && issueDate > day,
  );
  // With 600 euro open now and 400 paid on 10 January, the amount open on 31 December is 1,000.
  // Later credit notes are added back in the same way.
  return openOf(invoice, context) + sumMoney(later, ({ amount }) => amount) + sumMoney(credited, invoicePayableAmount);
}

export function stoodAnswer(day: string, cycle: InvoiceCycle, reading: Reading, context: AiContext): Answer {
  // `overdue` is taken out for `fitting` and applied below against `day`: an invoice due on that
  // very day is not yet overdue.
  const shares = fitting(context.invoices, { ...reading, overdue: undefined }, context)
    .filter((invoice) => invoice.cycle === cycle && invoice.issueDate <= day)
    .map((invoice) => ({ invoice, amount: openOn(day, invoice, context), date: invoice.dueDate }))
    .filter(({ amount, date }) => exceeds(amount, 0) && (!reading.overdue || date < day));
  // Keyed by the invoice object itself, so `byParty` must be given these same objects; a copy
  // would find no amount and the `!` would hide it.
  const amounts = new Map(shares.map(({ invoice, amount }) => [invoice, amount]));
  const total = sumMoney(shares, ({ amount }) => amount);
  const parties = byParty([...amounts.keys()], (invoice) => amounts.get(invoice)!, context);
  const isSale = cycle === "attiva";
  // A name leads the answer when the question is "who". The `||` puts in "niente era aperto." when
  // the list of parties comes out empty.
  return {
    verdict: askedFor(reading) === "who" ? namesText(shares, cycle, reading, context) : undefined,
    said: `${readLine(`al ${formatIsoDate(day)}`, reading.overdue && "gia scaduto", isSale ? "ancora da incassare" : "ancora da pagare", whoOf(reading, cycle))}: ${formatEuro(total)} (${counted(shares.length, "fattura", "fatture")}).`,
    amount: total,
    parts: {
      situation:
        listOf(parties, ({ name, amount }) => `${name}: ${formatEuro(amount)}`, "altri", 12) || "niente era aperto.",
      missing: "Contano le fatture emesse fino a quel giorno, meno quanto risulta pagato o stornato entro allora.",
      action: 'Per come stanno le cose oggi apri "Partite aperte".',
      professional: professionalLine(context, false),
    },
    actions: [placeOf("open-items", "Apri partite aperte", "cash", context)],
  };
}
