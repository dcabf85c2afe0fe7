/*
 * Answers questions about credit notes either with the notes on record or with the general
 * explanation from `variationNotes`. The wording decides first; the invoices are then narrowed by
 * the question, by time, by type and state, and by direction. What remains gives the headline, the
 * list and the button.
 */
import { formatEuro } from "../../../../shared/format";
import { sumMoney } from "../../../../shared/money";
import { conciseAnswer } from "../text";
import { type Answering, placeOf } from "./answer";
import { fitting, inTime, invoiceLines, readLine, whoOf } from "./invoices";
import { oneInvoiceAnswer, openInvoice } from "./one-invoice";
import { professionalLine } from "./parts";
import { variationNotes } from "./selling";

/**
 * "Note" is in this pattern and the next, so a bare "note di credito" gets the list, while a bare
 * "nota di credito" gets the explanation.
 */
const asksForList =
  /\b((?:quale|che) fattura|quant[ei]|elenco|note|ultima|emess|ricevut|fatt[eo]|ho|abbiamo|mostra\w*|storni)\b/;
/** Whoever tells what has happened asks what to do. */
const speaksOfNotes = /\b(?:not[ae]|storn[oi])\b/;
const asksForRule =
  /\b(fallit\w+|falliment\w+|debito|td0[45]|cos e|quando si|serve|differenz\w+|entro quando|quanto tempo|giorni|posso|recuper\w+)\b/;

/** The credit notes of some time; whoever asks what one is hears that. */
export const notesAnswer: Answering = (reading, context) => {
  const { plain, time, parties } = reading;
  const isOfData = speaksOfNotes.test(plain) && (time !== undefined || parties.length > 0 || asksForList.test(plain));
  // A word of the rule outweighs a named time or party: "entro quando faccio la nota di credito a
  // Rossi?" is explained, not searched.
  if (!isOfData || asksForRule.test(plain)) return { text: conciseAnswer(variationNotes(reading)) };
  const notes = inTime(fitting(context.invoices, reading, context), time?.period, "issue").filter(
    ({ type, state }) => type === "TD04" && state !== "archiviata",
  );
  // Issued is the default: "note di credito di marzo" leaves out those received unless the
  // question says "ricevute" or names suppliers.
  const isReceived = /\bricevut|\bx?fornitor/.test(plain);
  const found = notes.filter(({ cycle }) => (cycle === "passiva") === isReceived);
  // "La nota di credito su quale fattura e?"
  if (found.length === 1 && /\b(?:quale|che) fattur/.test(plain)) {
    // The note's own number replaces the documents of the reading, so the question is answered as
    // if it had named that note.
    return oneInvoiceAnswer({ ...reading, documents: [found[0]!.number] }, context) ?? {};
  }
  const label = readLine(
    time?.period.label,
    `note di credito ${isReceived ? "ricevute" : "emesse"}`,
    whoOf(reading, isReceived ? "passiva" : "attiva"),
  );
  // With no notes the sum is skipped, and the button leads to the invoices, as it does for
  // several.
  return {
    said:
      found.length > 0
        ? `${label}: ${found.length}, in tutto ${formatEuro(sumMoney(found, ({ totale }) => totale))} con IVA.`
        : `${label}: nessuna.`,
    parts: {
      situation: found.length > 0 ? `\n${invoiceLines(found, context)}` : "nessuna nota di credito nei dati visibili.",
      missing: "Una nota di credito riduce il residuo della fattura collegata e il fatturato del suo mese.",
      action: 'Per farne una apri la fattura originaria e scegli "Nota credito".',
      professional: professionalLine(context, false),
    },
    actions: [
      found.length === 1
        ? openInvoice(found[0]!)
        : placeOf("open-invoices", "Apri fatture e documenti", "invoices", context),
    ],
  };
};
