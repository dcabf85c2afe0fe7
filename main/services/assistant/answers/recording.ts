/*
 * Explains how to record a collection or a payment, and why an invoice may not show up where it is
 * collected or paid. The wording decides the side, sales or purchases, and then the invoices meant
 * are looked for: one named outright, else those that fit the party or amount, else the open
 * posted ones of that side. stepsFor turns the choice into instructions that depend on whether the
 * user has the accounting module. Credit notes (TD04) are kept out when open invoices are chosen
 * by side, and an invoice counts as posted once it has an accountingMovementId.
 */
import type { Invoice, InvoiceCycle, OperationalIntent } from "../../../../shared/contracts";
import { formatEuro } from "../../../../shared/format";
import { documentName } from "../../../../shared/invoices";
import { exceeds } from "../../../../shared/money";
import { invoiceCounterpartyName } from "../../common/counterparties";
import type { AiContext } from "../context";
import type { Reading } from "../reading/reading";
import { hasModule } from "../roles";
import type { Answer } from "./answer";
import { fitting, inTime, invoiceLines, openOf, standingOf } from "./invoices";
import { openInvoice } from "./one-invoice";
import { professionalLine } from "./parts";
import { namedInvoice } from "./which-invoice";

/**
 * Some stems are left open at the end on purpose, so "fornitor" takes in "fornitore" and
 * "fornitori". A match makes the question one about purchases, in intentOf as well as in
 * recordingAnswer.
 */
const ofPurchase =
  /\b(?:fornitor|passiv|xfornitore|bollett|acquist|(?:ho|abbiamo) (?:pagat|dat[oi]\b|saldat)|pagament\w* (?:parzial|fatt|effettuat))/;
/**
 * Changes both the intent and the wording of the amount in stepsFor, which then speaks of the part
 * paid and of the rest that stays open.
 */
const ofPart = /\b(?:parzial|parte\b|meta\b|mezz|acconto|meno\b|pezzo)/;
const severalAtOnce = /\b(?:due|tre|piu|diverse|insieme) fattur|\btutte insieme\b/;
const inCash = /\b(?:contant|in mano|cash|cassa)/;

/**
 * The order of the tests matters. "Ho pagato un acconto al fornitore" matches both ofPart and
 * ofPurchase and has to come out as "pagamento_parziale", so the part is tested first. "Prima
 * nota" is tested before the purchase words and wins over them.
 */
function intentOf(plain: string): OperationalIntent {
  if (ofPart.test(plain)) return ofPurchase.test(plain) ? "pagamento_parziale" : "incasso_parziale";
  if (/\bprima nota\b/.test(plain)) return "prima_nota_incasso";
  if (ofPurchase.test(plain)) return "registra_pagamento_fornitore";
  // The words count in either order, "fattura incassata" or "incassare la fattura". With neither,
  // the question is taken as one about where to record.
  return /\bfattur.*incass|\bincass.*fattur/.test(plain) ? "registra_incasso_fattura" : "dove_registro_incasso";
}

/** How a collection or a payment is recorded, and on which invoice: those that are posted wait for it. */
export function recordingAnswer(reading: Reading, context: AiContext): Answer {
  const { invoices } = context;
  // A cost account named in the question is taken as a sign of a purchase even when no purchase
  // word is used.
  const isPurchase = ofPurchase.test(reading.plain) || reading.accounts.length > 0;
  const cycle: InvoiceCycle = isPurchase ? "passiva" : "attiva";
  // Open means that something above zero is left on it, as openOf works it out, and that it isn't
  // a credit note.
  const isOpen = (invoice: Invoice) => invoice.type !== "TD04" && exceeds(openOf(invoice, context), 0);
  const posted = invoices.filter(({ type, accountingMovementId }) => type !== "TD04" && accountingMovementId);
  const named = namedInvoice(reading, context);
  // An invoice named outright is taken as it is, without the tests of side and openness. That is
  // how a settled one reaches stepsFor, which then says that nothing else needs recording.
  const meant = named ? [named] : meantBy(reading, context).filter((one) => one.cycle === cycle && isOpen(one));
  // When no invoice is singled out, the counts fall back on the posted open ones of the side asked
  // for. Those not yet posted are counted apart below.
  const asked = meant.length > 0 ? meant : posted.filter((one) => one.cycle === cycle && isOpen(one));
  const count = (side: InvoiceCycle) => asked.filter((one) => one.cycle === side).length;
  const isUnposted = (one: Invoice) => one.cycle === cycle && isOpen(one) && !one.accountingMovementId;
  // Zero when particular invoices are meant, since the remark about others still to be posted
  // belongs to the general answer.
  const unposted = meant.length > 0 ? 0 : invoices.filter(isUnposted).length;
  // The list of invoices and the button to open one depend on meant, not on asked: the general
  // fallback gives numbers alone. The button needs exactly one invoice, because it can open no
  // more than that.
  return {
    intent: intentOf(reading.plain),
    said: stepsFor(cycle, meant, reading, context),
    parts: {
      situation:
        asked.length > 0
          ? `Nei dati visibili risultano ${asked.length} fatture aperte compatibili con la richiesta (${count("attiva")} da incassare e ${count("passiva")} da pagare).${unposted > 0 ? ` Altre ${unposted} sono ancora da registrare in contabilita.` : ""}${meant.length > 0 ? `\n${invoiceLines(meant, context)}` : ""}`
          : `Non risultano fatture aperte compatibili nei dati e nel periodo visibili. Le fatture registrate contabilmente controllate sono ${posted.length}.`,
      missing:
        asked.length > 0
          ? "Prima di confermare verifica fattura, residuo, data, conto banca/cassa ed eventuale rata."
          : "Il pulsante puo non comparire se la fattura e in bozza, non e registrata in contabilita, e gia saldata, e fuori periodo oppure non e sincronizzata.",
      action: hasModule(context, "contabilita")
        ? 'Registra l\'operazione dalla fattura aperta, da "Clienti e fornitori", da "Prima Nota" con "Registra incasso/pagamento" oppure dalla riconciliazione bancaria, quando esiste un movimento collegabile. Per un importo parziale inserisci la quota: il residuo resta aperto fino al saldo.'
        : "Comunica data, importo e fattura a chi tiene la contabilita.",
      professional: professionalLine(context, false),
    },
    actions: meant.length === 1 ? [openInvoice(meant[0]!)] : [],
  };
}

/** The invoices that the question speaks of, by whom, how much and when. */
function meantBy(reading: Reading, context: AiContext): Invoice[] {
  // With neither a party nor an amount the search would have nothing to narrow it, so no invoice
  // is taken as meant.
  if (reading.parties.length === 0 && !reading.amount) return [];
  // Words that were not understood are cleared first, so that a stray one doesn't take part in the
  // choice.
  const found = fitting(context.invoices, { ...reading, unknown: [] }, context);
  // The time is tried as the issue date and dropped if it leaves nothing, because in such a
  // question it may be the day of the payment instead.
  const then = inTime(found, reading.time?.period, "issue");
  return then.length > 0 ? then : found;
}

function stepsFor(cycle: InvoiceCycle, meant: Invoice[], { plain }: Reading, context: AiContext): string {
  // Gives undefined unless exactly one invoice is meant; with several, the steps speak of "la
  // fattura" in general.
  const [only] = meant.length === 1 ? meant : [];
  // Settled already, so the instructions would mislead; the answer tells how the invoice stands
  // and stops here.
  if (only && !exceeds(openOf(only, context), 0)) {
    return `Non serve registrare altro: la fattura ${documentName(only)} (${invoiceCounterpartyName(context, only)}) risulta ${standingOf(only, context)}.`;
  }
  const [button, verb] = cycle === "attiva" ? ["Registra incasso", "incassare"] : ["Registra pagamento", "pagare"];
  const document = only
    ? `la fattura ${documentName(only)} (${invoiceCounterpartyName(context, only)}, da ${verb} ${formatEuro(openOf(only, context))})`
    : "la fattura";
  // An invoice that isn't posted has to be posted before it can be collected, so that button is
  // named first. The leading space is needed, as the text is joined straight onto "usa".
  const first = only && !only.accountingMovementId ? ' prima "Registra in contabilita", poi' : "";
  const amount = ofPart.test(plain) ? "importo della sola parte versata (il resto rimane aperto)" : "importo";
  const several = severalAtOnce.test(plain) ? " Ripeti per ogni fattura, ognuna con la sua parte." : "";
  const steps = `${document} e usa${first} "${button}": data, ${amount} e conto, ${inCash.test(plain) ? "cioe la cassa" : "banca o cassa"}.${several}`;
  // Without the accounting module the user can't do it alone, so the same steps are told as what
  // somebody else does, with the data to hand over.
  return hasModule(context, "contabilita")
    ? `Apri ${steps}`
    : `Lo registra chi tiene la contabilita, il contabile o lo studio: digli data e importo. Apre ${steps}`;
}

/** Why an invoice isn't where it is collected or paid. */
export function missingInvoiceAnswer(_reading: Reading, context: AiContext): Answer {
  // The counts in the answer rest on posted invoices; those with something left but no posting are
  // listed by themselves, since that is the reason they don't appear among collections and
  // payments.
  const posted = context.invoices.filter(({ type, accountingMovementId }) => type !== "TD04" && accountingMovementId);
  const open = posted.filter((invoice) => exceeds(openOf(invoice, context), 0));
  const count = (cycle: InvoiceCycle) => open.filter((invoice) => invoice.cycle === cycle).length;
  const unposted = context.invoices.filter(
    (invoice) => !invoice.accountingMovementId && exceeds(openOf(invoice, context), 0),
  );
  return {
    parts: {
      situation: `Nei dati visibili risultano ${open.length} fatture aperte compatibili con la richiesta (${count("attiva")} da incassare e ${count("passiva")} da pagare).${unposted.length > 0 ? `\nNon ancora registrate in contabilita, e per questo non tra incassi e pagamenti:\n${invoiceLines(unposted, context)}` : ""}`,
      missing:
        "Il pulsante puo non comparire se la fattura e in bozza, non e registrata in contabilita, e gia saldata, e fuori periodo oppure non e sincronizzata.",
      action:
        'Apri la fattura: se c\'e "Registra in contabilita", registrala; poi comparira tra gli incassi o i pagamenti.',
      professional: professionalLine(context, false),
    },
  };
}
