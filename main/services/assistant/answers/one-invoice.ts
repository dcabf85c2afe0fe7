import { canPostInvoiceAccounting, isVatRelevantInvoice } from "../../../../shared/amounts";
import type { AiAction, Invoice, SdiState } from "../../../../shared/contracts";
import { addDaysIso, todayUtc } from "../../../../shared/dates";
import { formatEuro } from "../../../../shared/format";
import { invoiceTitle, isRejected, isToReplace } from "../../../../shared/invoices";
import { exceeds } from "../../../../shared/money";
import { invoiceCounterpartyName } from "../../common/counterparties";
import type { AiContext } from "../context";
import type { Reading } from "../reading/reading";
import { formatIsoDate } from "../text";
import { type Answer, placeOf } from "./answer";
import { openOf, settledOf } from "./invoices";
import { professionalLine } from "./parts";

// A question on one invoice, which it names by its number.

/** Within so many days an invoice is sent. */
const daysToSend = 12;

const sdiStates: Record<SdiState, string> = {
  non_inviata: "non ancora inviata allo SDI",
  in_coda: "in coda verso lo SDI",
  inviata: "inviata allo SDI, in attesa di esito",
  consegnata: "consegnata",
  scartata: "scartata dallo SDI",
};

/** The invoices with a number that the question names; of a number without its year those of the last one. */
function namedInvoices({ documents, parties }: Reading, { invoices }: AiContext): Invoice[][] {
  const ofParties = parties.length > 0 ? new Set(parties.map(({ id }) => id)) : undefined;
  return documents.map((named) => {
    const [number, year] = named.split(/\/(?=20\d\d$)/);
    const withNumber = (isNamed: (own: string) => boolean) =>
      invoices.filter(
        (invoice) => isNamed(invoice.number.toLowerCase()) && (!ofParties || ofParties.has(invoice.customerId)),
      );
    const exact = withNumber((own) => own === number || own === named);
    // A supplier's "102/A" is called "102".
    const found = exact.length > 0 ? exact : withNumber((own) => own.startsWith(`${number}/`));
    const latest = Math.max(...found.map((invoice) => invoice.year));
    return found.filter((invoice) => invoice.year === Number(year ?? latest));
  });
}

/** How the invoices stand that a question names by their numbers. A supplier may have used the same number. */
export function oneInvoiceAnswer(reading: Reading, context: AiContext): Answer {
  const { plain, documents } = reading;
  const received = /fornitor|passiv|ricevut|acquist/.test(plain);
  const named = namedInvoices(reading, context).map((found) => {
    const ofCycle = found.filter(({ cycle }) => (cycle === "passiva") === received);
    return ofCycle.length > 0 ? ofCycle : found;
  });
  const intent = /pagat|incass|dev[eo]|salda|scad/.test(plain) ? "partite_aperte" : "stato_sdi";
  const [invoice] = named.flat();
  if (!invoice) return { intent, ...nothingFound(reading, context) };

  const isRefused = isToReplace(invoice);
  const missing = documents
    .filter((_, place) => named[place]!.length === 0)
    .map((number) => `Fattura ${number}: non trovata.`);
  return {
    intent,
    parts: {
      situation: [...named.flat().map((one) => howItStands(one, reading, context)), ...missing].join("\n"),
      missing: isRefused ? reasonOf(invoice, context) : whatIsMissing(invoice, openOf(invoice, context)),
      action: nextStep(invoice, openOf(invoice, context)),
      professional: professionalLine(context, isRefused),
    },
    actions: [openInvoice(invoice)],
  };
}

/** The button that leads to it. */
export function openInvoice(invoice: Invoice): AiAction {
  const { id: invoiceId, companyId } = invoice;
  const tone = isToReplace(invoice) ? "warning" : "primary";
  return { id: "open-invoice", label: `Apri ${invoiceTitle(invoice)}`, view: "invoices", companyId, invoiceId, tone };
}

/** The first invoice that a question names by its number. */
export function namedInvoice(question: Reading, context: AiContext): Invoice | undefined {
  return namedInvoices(question, context).flat()[0];
}

/** What doesn't exist and what belongs to others is told alike. */
function nothingFound({ documents, parties }: Reading, context: AiContext): Answer {
  const from = parties[0] ? ` di ${parties[0].denominazione}` : "";
  return {
    parts: {
      situation: `non trovo la fattura ${documents.join(", ")}${from} tra i documenti che puoi vedere.`,
      missing: "Il numero potrebbe essere diverso, oppure il documento non e ancora stato creato o importato.",
      action:
        'Cerca la fattura in "Fatture e documenti" per data o controparte, oppure chiedimi le fatture di un mese o di un cliente.',
      professional: professionalLine(context, false),
    },
    actions: [placeOf("open-invoices", "Apri fatture e documenti", "invoices", context)],
  };
}

function howItStands(invoice: Invoice, { plain, vat }: Reading, context: AiContext): string {
  const { issueDate, dueDate, imponibile, imposta, totale, cycle, sdiState, accountingMovementId } = invoice;
  const settled = settledOf(invoice, context);
  const residual = openOf(invoice, context);
  const isSale = cycle === "attiva";
  const due = `${dueDate < todayUtc() ? "scaduta il" : "scadenza"} ${formatIsoDate(dueDate)}`;
  const payment = isRejected(invoice)
    ? "non dovuta"
    : exceeds(residual, 0)
      ? `da ${isSale ? "incassare" : "pagare"} ${formatEuro(residual)}, ${due}`
      : `${isSale ? "incassata" : "pagata"}${settled?.lastPaidOn ? ` il ${formatIsoDate(settled.lastPaidOn)}` : ""}`;
  const states = [
    isSale &&
      (invoice.state === "bozza"
        ? "ancora in bozza"
        : sdiState === "non_inviata"
          ? `${sdiStates[sdiState]}, da inviare entro il ${formatIsoDate(addDaysIso(issueDate, daysToSend))}`
          : sdiStates[sdiState]),
    // Of what has not been issued nothing is owed.
    (isVatRelevantInvoice(invoice) || isRejected(invoice)) && payment,
    accountingMovementId ? "registrata in contabilita" : "non ancora registrata in contabilita",
  ];
  const party = invoiceCounterpartyName(context, invoice);
  const parts =
    vat !== undefined || /\b(iva|nett[oa]|imposta)\b/.test(plain)
      ? ` Imponibile ${formatEuro(imponibile)}, IVA ${formatEuro(imposta)}.`
      : "";
  return `${invoiceTitle(invoice)} del ${formatIsoDate(issueDate)}, ${party}, ${formatEuro(totale)}: ${states.filter(Boolean).join("; ")}.${parts}`;
}

/** What the exchange system has said of it last. */
export function reasonOf({ id }: Invoice, { refusals }: AiContext): string {
  const reason = refusals.get(id);
  return reason
    ? `Ultimo esito registrato: ${reason}`
    : "Il motivo dello scarto non e tra i dati visibili: leggilo nella ricevuta dello SDI.";
}

function whatIsMissing(invoice: Invoice, residual: number): string {
  if (invoice.state === "bozza") return "La fattura e ancora una bozza: va emessa e inviata.";
  if (exceeds(residual, 0)) {
    return `Non risulta registrato ${invoice.cycle === "attiva" ? "l'incasso" : "il pagamento"} del residuo.`;
  }
  return "Nulla nei dati visibili.";
}

function nextStep(invoice: Invoice, residual: number): string {
  const { cycle, sdiState } = invoice;
  if (isToReplace(invoice)) return "Apri la fattura, correggi la causa dello scarto e ritrasmettila.";
  if (cycle === "attiva" && sdiState === "non_inviata") return "Apri la fattura, completa i dati e inviala allo SDI.";
  if (canPostInvoiceAccounting(invoice)) return "Apri la fattura e registrala in contabilita.";
  if (exceeds(residual, 0)) {
    return `Apri la fattura e registra ${cycle === "attiva" ? "l'incasso" : "il pagamento"} quando e avvenuto.`;
  }
  return "Non serve altro: apri la fattura per vederne i dettagli.";
}
