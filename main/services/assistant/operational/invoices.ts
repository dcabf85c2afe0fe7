/*
 * Writes the four texts for three questions on invoices: which are not sent, how they stand with
 * the SDI, and which wait to be posted. Each answer filters the visible invoices, gives counts or
 * a list of them, and bases its advice on the first match or a general hint if there is none. The
 * functions just read the context and share no state.
 */
import { canPostInvoiceAccounting } from "../../../../shared/amounts";
import type { SdiState } from "../../../../shared/contracts";
import type { AiContext } from "../context";
import { issuedInvoices } from "../figures";
import { isOverdue } from "../open-work";
import { invoiceLabel, invoiceList, type OperationalAnswerParts, professionalLine } from "./parts";

export function unsentInvoicesAnswer(context: AiContext): OperationalAnswerParts {
  // Drafts are part of this list as long as their SDI state is "non_inviata"; the count below
  // separates them. With 5 unsent and 2 drafts, "le altre" in the text are the remaining 3.
  const unsent = issuedInvoices(context.invoices).filter(({ sdiState }) => sdiState === "non_inviata");
  if (unsent.length === 0) {
    return {
      situation: "Non risultano fatture attive marcate come non inviate nei dati visibili.",
      missing:
        "Mancano eventuali documenti creati fuori dall'app o non ancora sincronizzati; senza invio non esiste un esito SDI da valutare.",
      action: "Controlla il filtro fatture e la sincronizzazione prima di considerare chiuso il flusso.",
      professional: professionalLine(context, false),
    };
  }
  const drafts = unsent.filter(({ state }) => state === "bozza").length;
  return {
    situation: `${unsent.length} fatture attive risultano non inviate allo SDI: ${invoiceList(unsent)}.`,
    missing: `${drafts} sono ancora in bozza. Per le altre servono XML validato e conferma dell'effettivo invio.`,
    action: "Apri la prima fattura, completa i dati, valida l'XML e avvia l'invio; poi attendi una ricevuta SDI.",
    professional: professionalLine(context, unsent.some(isOverdue)),
  };
}

export function sdiStatusAnswer(context: AiContext): OperationalAnswerParts {
  const invoices = issuedInvoices(context.invoices);
  const inState = (state: SdiState) => invoices.filter(({ sdiState }) => sdiState === state);
  const count = (state: SdiState) => inState(state).length;
  // Takes the first match in the order of the invoices, or undefined when no invoice is in that
  // state; both texts below branch on this.
  const [rejected] = inState("scartata");
  const [unsent] = inState("non_inviata");
  // Counts the logs of the whole context without matching them to invoices, so it shows whether
  // there is some evidence of outcomes, not that each invoice has one.
  const logs = context.sdiLogs.length;
  // The two texts rank cases differently. With one rejected and two unsent invoices, missing
  // speaks of the two unsent, while action starts from the rejected one, and the professional line
  // gets its flag from the rejection too.
  return {
    situation:
      invoices.length > 0
        ? `Stati visibili: non inviate ${count("non_inviata")}, in coda ${count("in_coda")}, inviate ${count("inviata")}, consegnate ${count("consegnata")}, scartate ${count("scartata")}.`
        : "Non risultano fatture attive nel perimetro visibile.",
    missing: unsent
      ? `${count("non_inviata")} fatture non sono mai state inviate: per queste non si puo affermare che lo SDI non abbia rilevato errori. Log SDI disponibili: ${logs}.`
      : logs > 0
        ? "Gli esiti disponibili sono quelli registrati nell'app; verifica che l'ultima sincronizzazione sia aggiornata."
        : "Non risultano log o ricevute SDI sufficienti per confermare il ciclo di consegna.",
    action: rejected
      ? `Apri lo scarto di ${invoiceLabel(rejected)}, correggi la causa e ritrasmetti senza duplicare il documento.`
      : unsent
        ? `Completa e invia ${invoiceLabel(unsent)}, quindi attendi la ricevuta.`
        : "Apri il monitor SDI e verifica ricevute e data dell'ultima sincronizzazione.",
    professional: professionalLine(context, rejected !== undefined),
  };
}

export function invoicesToPostAnswer(context: AiContext): OperationalAnswerParts {
  // Starts from the full list of invoices rather than the issued ones, and leaves the decision on
  // what can be posted to canPostInvoiceAccounting.
  const waiting = context.invoices.filter(canPostInvoiceAccounting);
  const [first] = waiting;
  // Testing the first element covers the empty list and also lets the compiler treat first as
  // defined in the text further down.
  if (!first) {
    return {
      situation: "Non risultano fatture registrabili senza movimento contabile collegato.",
      missing:
        "Il controllo usa solo i collegamenti presenti nell'app; registrazioni esterne non sincronizzate non sono visibili.",
      action: "Controlla le nuove fatture passive e gli invii SDI prima della prossima chiusura.",
      professional: professionalLine(context, false),
    };
  }
  // The prefix "TD1" catches document types such as TD16 or TD17, but not TD01 or TD04. One of
  // them among the waiting invoices is enough to set the flag of the professional line.
  return {
    situation: `${waiting.length} fatture risultano senza movimento contabile collegato: ${invoiceList(waiting)}.`,
    missing:
      "Prima della registrazione vanno verificati stato documento, conti, IVA, competenza e presenza di eventuali note di variazione.",
    action: `Apri ${invoiceLabel(first)}, controlla classificazione e genera la registrazione in prima nota.`,
    professional: professionalLine(
      context,
      waiting.some(({ type }) => type.startsWith("TD1")),
    ),
  };
}
