/*
 * Answers a question that names an invoice by its number, with four texts, a fitting intent and a
 * button that opens it. The number can belong to more than one invoice, so the wording picks a
 * main one; the situation describes the others as well, while the advice and the button concern
 * the main one alone. What is still open is computed for it once and handed to the functions that
 * say what is missing and what to do next.
 */
import { canPostInvoiceAccounting, openAmount } from "../../../../shared/amounts";
import type { AiAction, Invoice, OperationalIntent, SdiState, SettledInvoice } from "../../../../shared/contracts";
import { todayUtc } from "../../../../shared/dates";
import { formatEuro } from "../../../../shared/format";
import { invoiceTitle, isRejected, isToReplace } from "../../../../shared/invoices";
import { descending } from "../../../../shared/lists";
import { exceeds } from "../../../../shared/money";
import { invoiceCounterpartyName } from "../../common/counterparties";
import type { AiContext } from "../context";
import { namedInvoices } from "../question";
import { formatIsoDate } from "../text";
import { type OperationalAnswerParts, professionalLine } from "./parts";

// A question on one invoice, which it names by its number.

const sdiStates: Record<SdiState, string> = {
  non_inviata: "non ancora inviata allo SDI",
  in_coda: "in coda verso lo SDI",
  inviata: "inviata allo SDI, in attesa di esito",
  consegnata: "consegnata",
  scartata: "scartata dallo SDI",
};

interface OneInvoiceAnswer {
  intent: OperationalIntent;
  parts: OperationalAnswerParts;
  actions: AiAction[];
}

/** How the invoice stands; nothing for a question that names none. A supplier may have used the same number. */
export function oneInvoiceAnswer(question: string, context: AiContext): OneInvoiceAnswer | undefined {
  // No match ends in undefined, which leaves the question to be answered some other way by the
  // caller.
  const named = namedInvoices(question, context.invoices);
  const received = /fornitor|passiv|ricevut|acquist/i.test(question);
  const ofCycle = named.filter(({ cycle }) => (cycle === "passiva") === received);
  // With a sale and a purchase both numbered 12, "fattura 12" picks the sale and "fattura 12 del
  // fornitore" the purchase. If the preferred side has no such number, the invoices found on the
  // other side are used instead of giving no answer.
  const [invoice, ...others] = ofCycle.length > 0 ? ofCycle : named;
  if (!invoice) return undefined;

  // Unlike openOf in the module that chooses invoices, this doesn't set an unposted invoice to
  // zero, so the amount can be named before posting.
  const residual = openAmount(invoice, settledOf(invoice, context));
  const isRefused = isToReplace(invoice);
  const { id: invoiceId, companyId } = invoice;
  // Words about payment lead to the open items; any other question about the invoice is treated as
  // one on its SDI state.
  return {
    intent: /pagat|incass|dev[eo]|salda|scadut/i.test(question) ? "partite_aperte" : "stato_sdi",
    parts: {
      situation: [invoice, ...others].map((one) => howItStands(one, context)).join(" "),
      missing: isRefused ? reasonOf(invoice, context) : whatIsMissing(invoice, residual),
      action: nextStep(invoice, residual),
      professional: professionalLine(context, isRefused),
    },
    actions: [
      {
        id: "open-invoice",
        label: `Apri ${invoiceTitle(invoice)}`,
        view: "invoices",
        companyId,
        invoiceId,
        tone: isRefused ? "warning" : "primary",
      },
    ],
  };
}

/**
 * Undefined when nothing is recorded for the invoice; openAmount is given that as it is, and
 * howItStands then leaves out the payment date.
 */
function settledOf(invoice: Invoice, { settledInvoices }: AiContext): SettledInvoice | undefined {
  return settledInvoices.find(({ id }) => id === invoice.id);
}

function howItStands(invoice: Invoice, context: AiContext): string {
  const { issueDate, dueDate, totale, cycle, sdiState, accountingMovementId } = invoice;
  const settled = settledOf(invoice, context);
  const residual = openAmount(invoice, settled);
  const isSale = cycle === "attiva";
  // An invoice due today still reads "scadenza", because the comparison of the ISO dates is
  // strict.
  const due = `${dueDate < todayUtc() ? "scaduta il" : "scadenza"} ${formatIsoDate(dueDate)}`;
  // Rejection is tested before the amount, so a rejected invoice isn't presented as money to
  // collect or pay even if a residual remains.
  const payment = isRejected(invoice)
    ? "non dovuta"
    : exceeds(residual, 0)
      ? `da ${isSale ? "incassare" : "pagare"} ${formatEuro(residual)}, ${due}`
      : `${isSale ? "incassata" : "pagata"}${settled?.lastPaidOn ? ` il ${formatIsoDate(settled.lastPaidOn)}` : ""}`;
  // For a purchase the first entry is false and is filtered out below, since the SDI state is told
  // only for sales.
  const states = [
    isSale && sdiStates[sdiState],
    payment,
    accountingMovementId ? "registrata in contabilita" : "non ancora registrata in contabilita",
  ];
  const party = invoiceCounterpartyName(context, invoice);
  return `${invoiceTitle(invoice)} del ${formatIsoDate(issueDate)}, ${party}, ${formatEuro(totale)}: ${states.filter(Boolean).join("; ")}.`;
}

function reasonOf({ id }: Invoice, { sdiLogs }: AiContext): string {
  // Sorted by time, newest first, so the reason quoted is the latest outcome and not that of an
  // earlier attempt. With no log for this invoice last is undefined and the text points to the
  // receipt.
  const [last] = sdiLogs
    .filter(({ invoiceId }) => invoiceId === id)
    .toSorted(descending(({ occurredAt }) => occurredAt));
  return last
    ? `Ultimo esito registrato: ${last.message}`
    : "Il motivo dello scarto non e tra i dati visibili: leggilo nella ricevuta dello SDI.";
}

function whatIsMissing(invoice: Invoice, residual: number): string {
  // A draft comes before the residual: it has to be issued first, so a missing payment isn't
  // mentioned yet.
  if (invoice.state === "bozza") return "La fattura e ancora una bozza: va emessa e inviata.";
  if (exceeds(residual, 0)) {
    return `Non risulta registrato ${invoice.cycle === "attiva" ? "l'incasso" : "il pagamento"} del residuo.`;
  }
  return "Nulla nei dati visibili.";
}

function nextStep(invoice: Invoice, residual: number): string {
  const { cycle, sdiState } = invoice;
  // The steps follow the life of an invoice: correct a rejection, send, post, then record the
  // payment. The first one still to be done is returned, so an unsent sale with 610 € open gets
  // the advice to send it, not to record the money.
  if (isToReplace(invoice)) return "Apri la fattura, correggi la causa dello scarto e ritrasmettila.";
  if (cycle === "attiva" && sdiState === "non_inviata") return "Apri la fattura, completa i dati e inviala allo SDI.";
  if (canPostInvoiceAccounting(invoice)) return "Apri la fattura e registrala in contabilita.";
  if (exceeds(residual, 0)) {
    return `Apri la fattura e registra ${cycle === "attiva" ? "l'incasso" : "il pagamento"} quando e avvenuto.`;
  }
  return "Non serve altro: apri la fattura per vederne i dettagli.";
}
