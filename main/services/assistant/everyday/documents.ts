/*
 * Turns the session's invoices, exchange logs, client requests and cash documents into ready-made
 * answers. Each builder filters the context down to the records its question is about, words a
 * situation, a gap and a next step from them, and hands the same records on as counted rows. The
 * builders share no state and can be called in any order; what they return is laid out by linesOf.
 * Where nothing is found, three of them return early without counted or professional, so linesOf
 * falls back to the milder advice for the role.
 */
import { canPostInvoiceAccounting, openAmount } from "../../../../shared/amounts";
import type { InvoiceCycle, SdiState } from "../../../../shared/contracts";
import { isToReplace, isUndelivered } from "../../../../shared/invoices";
import { descending } from "../../../../shared/lists";
import { exceeds } from "../../../../shared/money";
import { recordsById } from "../../../storage/remember";
import { hasAttachment } from "../../common/attachments";
import type { AiContext } from "../context";
import { issuedInvoices } from "../figures";
import { isOverdue, openRequests } from "../open-work";
import { hasModule } from "../roles";
import { entered, invoicesCounted, toDo } from "./counted";
import { invoiceLabel, invoiceList, type OperationalAnswerParts } from "./frame";

// Invoices on their way to the exchange system, the journal and the bank, and papers that are missing.

/** Which posted invoices are open, for whoever wants to record what was collected or paid on them. */
export function settlementParts(context: AiContext, asked?: InvoiceCycle): OperationalAnswerParts {
  // Settlements are looked up by invoice id. An invoice without an entry gives openAmount
  // undefined as its second argument, so that case has to stay supported there.
  const settled = recordsById(context.settledInvoices);
  // TD04 is the credit note in the Italian e-invoice format: nothing is collected or paid on it
  // here. An invoice with no accounting movement is left out too, however much of it is unpaid.
  const posted = context.invoices.filter(({ type, accountingMovementId }) => type !== "TD04" && accountingMovementId);
  // A residue of exactly zero counts as settled, and so does a negative one.
  const open = posted.filter((invoice) => exceeds(openAmount(invoice, settled.get(invoice.id)), 0));
  const ofCycle = (cycle: InvoiceCycle) => open.filter((invoice) => invoice.cycle === cycle);
  // Without an asked cycle both are taken: 3 active and 2 passive open invoices give a target of
  // 5. Asked for "passiva", the target is 2.
  const target = asked ? ofCycle(asked) : open;
  // An empty target swaps the first two texts: the user gets the number of posted invoices that
  // were looked at, of both cycles, and the usual reasons why the button doesn't appear. The
  // action stays the same, with one more sentence for a role without the accounting module, which
  // has to pass the data on.
  return {
    situation:
      target.length > 0
        ? `Nei dati visibili risultano ${target.length} fatture aperte compatibili con la richiesta (${ofCycle("attiva").length} da incassare e ${ofCycle("passiva").length} da pagare).`
        : `Non risultano fatture aperte compatibili nei dati e nel periodo visibili. Le fatture registrate contabilmente controllate sono ${posted.length}.`,
    missing:
      target.length > 0
        ? "Prima di confermare verifica fattura, residuo, data, conto banca/cassa ed eventuale rata."
        : "Il pulsante puo non comparire se la fattura e in bozza, non e registrata in contabilita, e gia saldata, e fuori periodo oppure non e sincronizzata.",
    action: `Registra l'operazione dalla fattura aperta, da "Clienti e fornitori", da "Prima Nota" con "Registra incasso/pagamento" oppure dalla riconciliazione bancaria, quando esiste un movimento collegabile. Per un importo parziale inserisci la quota: il residuo resta aperto fino al saldo.${hasModule(context, "contabilita") ? "" : " Se il tuo ruolo non lo permette, comunica data, importo e fattura a chi tiene la contabilita."}`,
    counted: invoicesCounted(target, context),
  };
}

/**
 * Goes by the exact state "non_inviata" among the issued invoices. One that is queued or rejected
 * has left that state and belongs to exchangeParts.
 */
export function unsentParts(context: AiContext): OperationalAnswerParts {
  const unsent = issuedInvoices(context.invoices).filter(({ sdiState }) => sdiState === "non_inviata");
  // Drafts are part of the unsent, not added to them: of 5 unsent with 2 drafts, the text names
  // the 2 and speaks of the other 3 as those that need a validated XML.
  const drafts = unsent.filter(({ state }) => state === "bozza").length;
  if (unsent.length === 0) {
    return {
      situation: "Non risultano fatture attive marcate come non inviate nei dati visibili.",
      missing:
        "Mancano eventuali documenti creati fuori dall'app o non ancora sincronizzati; senza invio non esiste un esito SDI da valutare.",
      action: "Controlla il filtro fatture e la sincronizzazione prima di considerare chiuso il flusso.",
    };
  }
  // The situation gives the full number but names at most five: with 7 unsent, invoiceList ends in
  // "altre 2". A single overdue invoice is enough to ask for the professional.
  return {
    situation: `${unsent.length} fatture attive risultano non inviate allo SDI: ${invoiceList(unsent)}.`,
    missing: `${drafts} sono ancora in bozza. Per le altre servono XML validato e conferma dell'effettivo invio.`,
    action: "Apri la prima fattura, completa i dati, valida l'XML e avvia l'invio; poi attendi una ricevuta SDI.",
    professional: unsent.some(isOverdue),
    counted: invoicesCounted(unsent, context),
  };
}

/**
 * Sums up the exchange by state and picks one next step. A rejected invoice goes before an unsent
 * one, and an unsent one before the general advice to open the monitor.
 */
export function exchangeParts(context: AiContext): OperationalAnswerParts {
  const issued = issuedInvoices(context.invoices);
  // Counts by exact state over the issued invoices, so passive ones don't enter the figures.
  const count = (state: SdiState) => issued.filter(({ sdiState }) => sdiState === state).length;
  // The first match in the order of the context is the one the action names. It is found with
  // isToReplace, the test that also decides the order of the counted rows, so both point at the
  // same kind of invoice.
  const rejected = issued.find(isToReplace);
  const unsent = issued.find(({ sdiState }) => sdiState === "non_inviata");
  const logs = context.sdiLogs.length;
  // The gap is chosen in another order than the action: an unsent invoice comes first, because
  // without a sending there is no outcome to speak of; then it depends on whether there are logs.
  // The counted rows are sorted on a copy, with the key 1 for those to replace. The sort is
  // stable: undelivered A, rejected B, undelivered C become B, A, C, and the invoices in context
  // stay in place.
  return {
    situation:
      issued.length > 0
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
    professional: rejected !== undefined,
    // What was refused has to be seen to first.
    counted: invoicesCounted(
      issued
        .filter((invoice) => isUndelivered(invoice) || isToReplace(invoice))
        .toSorted(descending((invoice) => (isToReplace(invoice) ? 1 : 0))),
      context,
    ),
  };
}

/**
 * Which invoices can be posted is left to canPostInvoiceAccounting, so a change of that rule
 * changes this answer as well.
 */
export function unpostedParts(context: AiContext): OperationalAnswerParts {
  const waiting = context.invoices.filter(canPostInvoiceAccounting);
  const [first] = waiting;
  if (!first) {
    return {
      situation: "Non risultano fatture registrabili senza movimento contabile collegato.",
      missing:
        "Il controllo usa solo i collegamenti presenti nell'app; registrazioni esterne non sincronizzate non sono visibili.",
      action: "Controlla le nuove fatture passive e gli invii SDI prima della prossima chiusura.",
    };
  }
  // The prefix catches TD16 to TD19, the integrations and self-invoices of the reverse charge.
  // TD01 and TD04 don't match, since their third character is 0. One such invoice among many is
  // enough to call for the professional.
  const isDelicate = waiting.some(({ type }) => type.startsWith("TD1"));
  return {
    situation: `${waiting.length} fatture risultano senza movimento contabile collegato: ${invoiceList(waiting)}.`,
    missing:
      "Prima della registrazione vanno verificati stato documento, conti, IVA, competenza e presenza di eventuali note di variazione.",
    action: `Apri ${invoiceLabel(first)}, controlla classificazione e genera la registrazione in prima nota.`,
    professional: isDelicate,
    counted: invoicesCounted(waiting, context),
  };
}

/**
 * Joins two kinds of record under one test, hasAttachment: open client requests and cash
 * documents. They stay in separate lists because they carry different fields and are worded
 * differently.
 */
export function missingDocumentParts(context: AiContext): OperationalAnswerParts {
  const requests = openRequests(context).filter((request) => !hasAttachment(request));
  const documents = context.cashDocuments.filter((document) => !hasAttachment(document));
  const total = requests.length + documents.length;
  if (total === 0) {
    return {
      situation: "Non risultano documenti mancanti nei controlli visibili.",
      missing: "Il controllo non puo rilevare documenti mai censiti o conservati fuori dall'app.",
      action: "Verifica il fascicolo del periodo e archivia solo documenti gia controllati.",
    };
  }
  // At most three of each kind, so that many requests can't crowd out the documents. With 5
  // requests and 1 document the text names 3 titles and 1 "type: subject", while the situation
  // still says 6.
  const missing = [
    ...requests.slice(0, 3).map(({ title }) => title),
    ...documents.slice(0, 3).map(({ type, subjectName }) => `${type}: ${subjectName}`),
  ];
  // Requests go before documents in the action. The assertion on documents[0] rests on the early
  // return above: the total is not zero, so without requests there is at least one document. For
  // the counted rows a document gets title, partyName and amount from its description, subjectName
  // and total, the names under which entered receives them.
  return {
    situation: `${total} elementi richiedono documentazione: ${requests.length} richieste cliente e ${documents.length} documenti di cassa/F24/banca senza allegato.`,
    missing: missing.join("; "),
    action: requests[0]
      ? `Apri la richiesta '${requests[0].title}' e carica o sollecita il documento.`
      : `Apri '${documents[0]!.description}' e collega l'allegato originale.`,
    professional: true,
    counted: [
      ...requests.map(toDo),
      ...documents.map((document) =>
        entered({ ...document, title: document.description, partyName: document.subjectName, amount: document.total }),
      ),
    ],
  };
}
