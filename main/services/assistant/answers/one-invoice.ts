/*
 * Answers a question about one invoice, or about a few named together, with a short Italian reply,
 * an optional "Si" or "No", supporting parts and a button. The invoices and the matters asked
 * about come from askedInvoices, and an undefined result leaves the question to the caller. toldOf
 * lets askedOf narrow the matters for each invoice, looks them up in the tellings table and joins
 * the fragments into a sentence. Entries of that table call one another, so a change to one
 * wording can show up in several answers. The code here reads the context and leaves it unchanged.
 */
import { canPostInvoiceAccounting, missingStampDuty } from "../../../../shared/amounts";
import type { AiAction, Invoice, SdiState } from "../../../../shared/contracts";
import { addDaysIso, daysBetween, todayUtc } from "../../../../shared/dates";
import { formatEuro } from "../../../../shared/format";
import { documentName, invoiceTitle, isRejected, isToReplace } from "../../../../shared/invoices";
import { descending } from "../../../../shared/lists";
import { exceeds, roundMoney, sumMoney } from "../../../../shared/money";
import { closeSentence, counted } from "../../../../shared/text";
import { invoiceCounterpartyName } from "../../common/counterparties";
import type { AiContext } from "../context";
import { isOverdue, lastDayToSend } from "../open-work";
import { asksWhether, type InvoiceMatter } from "../reading/invoice";
import type { Reading } from "../reading/reading";
import { namesOnlyOther } from "../reading/references";
import { formatIsoDate } from "../text";
import { type Answer, placeOf } from "./answer";
import { openOf, readLine, settledOf } from "./invoices";
import { firstAndMore, professionalLine } from "./parts";
import { type AskedInvoices, askedInvoices, orders, stillToSend } from "./which-invoice";

// A question on one invoice: what was asked of it comes first, then which one it is.

/** Within so many days a refused invoice is sent again. */
const daysToSendAgain = 5;

/**
 * These are fragments for use in the middle of a sentence, hence the small first letters and the
 * missing full stop. The sent telling also puts "gia " in front of them. The Record type makes the
 * compiler ask for a wording when a new SdiState is added.
 */
const sdiStates: Record<SdiState, string> = {
  non_inviata: "non ancora inviata allo SDI",
  in_coda: "in coda verso lo SDI",
  inviata: "inviata allo SDI, in attesa di esito",
  consegnata: "consegnata",
  scartata: "scartata dallo SDI",
};

/** What is asked of one invoice, or of several that are named by their numbers; nothing where the question is on more. */
export function oneInvoiceAnswer(reading: Reading, context: AiContext): Answer | undefined {
  // Undefined means that the question isn't on particular invoices, while an empty list means that
  // it is but none was found. The two must stay apart, since the second gets an answer from here.
  const asked = askedInvoices(reading, context);
  if (!asked) return undefined;
  const { invoices, matters } = asked;
  // One matter of payment or due date is enough to file the whole answer under the open items,
  // even if other matters are asked along with it.
  const intent = matters.some((matter) => matter === "paid" || matter === "due") ? "partite_aperte" : "stato_sdi";
  const [invoice] = invoices;
  if (!invoice) {
    // A document number that was named leads to "non c'e". Without one the question was on a party
    // and a month, so noneThen can offer the latest invoice instead.
    const isNumbered = (reading.itself ?? reading).documents.length > 0;
    return { intent, ...(isNumbered ? nothingFound(reading, context) : noneThen(asked, reading, context)) };
  }
  // With several invoices the first one alone decides what is missing, the next step, the
  // professional line and the button. The situation part still describes them all.
  const isRefused = isToReplace(invoice);
  return {
    intent,
    ...toldOf(asked, reading, context),
    parts: {
      situation: invoices.map((one) => detailsOf(one, context)).join("\n"),
      missing: isRefused ? reasonOf(invoice, context) : whatIsMissing(invoice, openOf(invoice, context)),
      action: nextStep(invoice, openOf(invoice, context)),
      professional: professionalLine(context, isRefused),
    },
    actions: [openInvoice(invoice)],
  };
}

/** The button that leads to it. */
export function openInvoice(invoice: Invoice): AiAction {
  // The view is opened with both the company and the invoice, so the button carries the right
  // company even where the user has several. The tone turns to a warning while a refused invoice
  // waits for its replacement.
  const { id: invoiceId, companyId } = invoice;
  const tone = isToReplace(invoice) ? "warning" : "primary";
  return { id: "open-invoice", label: `Apri ${invoiceTitle(invoice)}`, view: "invoices", companyId, invoiceId, tone };
}

/** What doesn't exist and what belongs to others is told alike. */
function nothingFound({ documents, parties }: Reading, context: AiContext): Answer {
  // Only the first named party is mentioned; without one the phrase is dropped and the sentence
  // still reads on.
  const from = parties[0] ? ` di ${parties[0].denominazione}` : "";
  return {
    said: `Fattura ${documents.join(", ")}: non c'e.`,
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

/** "Ho gia fatto la fattura di gennaio ai Verdi?" */
function asksForExistence(plain: string): boolean {
  // The pattern alone would also fit a statement such as "ho fatto la fattura", so asksWhether has
  // to agree that something is being asked.
  return asksWhether(plain) && /\b(?:ho|abbiamo) (?:gia )?(?:fatt|emess)[oa] (?:la |una )?fattura\b/.test(plain);
}

/** Somebody's invoice of a month in which there is none: the last one may be meant. */
function noneThen({ others = [] }: AskedInvoices, { parties, time, plain }: Reading, context: AiContext): Answer {
  // toSorted makes a copy, which keeps the order of the others as it was. With no others, latest
  // is undefined, and the party's name, the situation and the button below all have their own
  // fallback for that.
  const [latest] = others.toSorted(orders.latest);
  const party = latest ? invoiceCounterpartyName(context, latest) : (parties[0]?.denominazione ?? "questo nome");
  const last = latest ? ` L'ultima e la ${lowered(nameOf(latest, context))}.` : "";
  return {
    verdict: asksForExistence(plain) ? "No" : undefined,
    said: `Nessuna fattura di ${time?.period.label} con ${closeSentence(party)}${last}`,
    parts: {
      situation: latest ? detailsOf(latest, context) : "nessun documento con questo nome nei dati visibili.",
      missing: "Il documento potrebbe non essere ancora stato creato, ricevuto o importato.",
      action: 'Cerca la fattura in "Fatture e documenti", oppure chiedimi quella di un altro mese.',
      professional: professionalLine(context, false),
    },
    actions: latest ? [openInvoice(latest)] : [],
  };
}

// What is asked

interface Told {
  /**
   * A fragment without a closing full stop: toldOf joins several with "; " and adds the
   * punctuation itself.
   */
  text: string;
  /** Whether it is so, for whoever asks that. */
  isSo?: boolean;
}

/**
 * The third argument is the wording of the question, which a telling searches for verbs and
 * tenses. One telling that borrows another's text may pass "" so that none of those patterns match
 * and the neutral wording comes back.
 */
type Telling = (invoice: Invoice, context: AiContext, asked: string) => Told;

/**
 * Builds the verdict and the spoken text. Each invoice is told separately, and the results stay in
 * the order of the invoices, because the lines further down pair names and texts by their place.
 */
function toldOf({ invoices, matters, others = [] }: AskedInvoices, reading: Reading, context: AiContext) {
  // "La 3 la posso mandare? E la 2?" asks the same of another one.
  const own = reading.itself ?? reading;
  // The words of the question itself count, without those carried over from before, unless they do
  // no more than name another invoice. Then the full reading supplies what is asked.
  const asked = (namesOnlyOther(own.plain) ? reading : own).plain;
  const tell = (invoice: Invoice) => {
    // The matters are narrowed per invoice, so in one question a credit note and a refused invoice
    // can be answered on different matters.
    const about = askedOf(invoice, matters);
    const told = about.map((matter) => tellings[matter](invoice, context, asked));
    // "Se e scartata la deve pagare?" asks whether he has to pay.
    const main = about.findIndex((matter) => matter !== "refusal");
    // The verdict comes from the first matter other than the refusal. If the refusal is the only
    // one, findIndex gives -1 and Math.max turns that into place 0. Without a yes-or-no question
    // isSo stays undefined, whatever the tellings returned.
    return {
      isSo: matters.length > 0 && asksWhether(asked) ? told[Math.max(main, 0)]!.isSo : undefined,
      // What one tells with more to it needn't be said twice.
      text: [...new Set(told.map(({ text }) => text))]
        .filter((text, _place, texts) => !texts.some((other) => other !== text && other.startsWith(text)))
        .join("; "),
    };
  };
  // The default on the next line covers an empty list; from it comes no verdict and an empty text.
  const all = invoices.map(tell);
  const [{ isSo, text } = { text: "" }] = all;
  const isThere = matters.length === 0 && asksForExistence(asked) && "Si";
  // A shared "Si" or "No" needs the same isSo for all invoices. If number 3 is paid and number 2
  // is not, the verdict is left out and the lines speak for themselves.
  const verdict = isThere
    ? isThere
    : isSo === undefined || all.some((one) => one.isSo !== isSo)
      ? undefined
      : isSo
        ? "Si"
        : "No";
  const names = invoices.map((invoice) => nameOf(invoice, context));
  if (invoices.length > 1) {
    // Place by place, names and tellings belong to the same invoice, so neither list may be
    // filtered or sorted on its own before this.
    const lines = names.map((name, place) => `${name}: ${all[place]!.text}.`);
    const sum = (amountOf: (invoice: Invoice) => number) => formatEuro(sumMoney(invoices, amountOf));
    const isOfMoney = matters.some((matter) => matter === "paid" || matter === "amount");
    // False entries are filtered out before joining. One asked number that fits several invoices
    // gets a header saying so; otherwise a header with totals appears only where payment or
    // amounts were asked about.
    const header = [
      reading.documents.length === 1 && `${lines.length} fatture con questo numero.`,
      reading.documents.length !== 1 &&
        isOfMoney &&
        `${lines.length} fatture, in tutto ${sum(({ totale }) => totale)}, ancora aperti ${sum((one) => openOf(one, context))}.`,
    ];
    return { verdict, said: [...header, ...lines].filter(Boolean).join("\n") };
  }
  // Others exist where the question fitted more invoices than the one chosen, so the answer says
  // that it took the latest.
  const which = `${names[0]}${others.length > 0 ? ", l'ultima" : ""}`;
  // Decides what stands first in the sentence. "Qual e l'ultima fattura?" puts the invoice's name
  // before the details, while "e pagata?" puts the answer first and the name after it. A question
  // on the origin of a note keeps the answer first, because "quale fattura" there means the
  // corrected one.
  const asksWhich =
    matters.length === 0 ||
    (!matters.includes("origin") &&
      /\b(?:qual|quale|che) (?:e |era )?(?:la |l )?(?:fattura|ultima|piu|prima)\b/.test(asked));
  const said = asksWhich ? `${which}: ${text}.` : `${closeSentence(readLine(text))} ${which}.`;
  // For a due date the other invoices matter as well, since one of them may still be waiting for
  // payment.
  return { verdict, said: said + (matters.includes("due") ? alsoOpen(others, context) : "") };
}

/**
 * Returns an empty string when nothing else is open, so the caller can append it unconditionally.
 * The leading space separates it from the sentence before. The limit of 4 keeps a long list from
 * swamping the answer.
 */
function alsoOpen(invoices: readonly Invoice[], context: AiContext): string {
  const open = invoices.filter((invoice) => exceeds(openOf(invoice, context), 0));
  const text = (invoice: Invoice) =>
    `${documentName(invoice)} (${formatEuro(openOf(invoice, context))}, scadenza ${formatIsoDate(invoice.dueDate)})`;
  return open.length > 0 ? ` Ancora aperte anche ${firstAndMore(open, 4, text, "altre")}.` : "";
}

/** A note that is asked about isn't asked for, and "perche" asks for a refusal only where there is one. */
function askedOf(invoice: Invoice, matters: readonly InvoiceMatter[]): InvoiceMatter[] {
  // Drops the matters that make no sense for this invoice or that another asked matter already
  // covers, keeping the order of the rest.
  const isNote = invoice.type === "TD04";
  const isToDo = isToReplace(invoice) && matters.some((matter) => matter === "due" || matter === "remedy");
  // For example, "refusal" and "paid" asked of an invoice that was not refused leave "paid". For a
  // refused one still to be replaced, "due" and "sent" leave "due", whose text already says it was
  // refused and by when to send it again. Where "change" is asked too, "due" gives way to it,
  // because that answer ends with the same term.
  const idle: (InvoiceMatter | false)[] = [
    isNote && "note",
    isNote && "refusal",
    !isNote && "origin",
    matters.length > 1 && !isRejected(invoice) && "refusal",
    isToDo && "sent",
    isToDo && "paid",
    isToDo && matters.includes("due") && "remedy",
    isToDo && matters.includes("change") && "due",
    isToDo && matters.includes("number") && "paid",
  ];
  const asked = matters.filter((matter) => !idle.includes(matter));
  // The result is never empty, which toldOf relies on when it takes told[0]. A note asked about
  // with "note" alone loses that matter and is described by its subject, which includes the
  // invoice it corrects.
  return asked.length > 0 ? asked : [isNote ? "subject" : "standing"];
}

/** "Fattura 33/2026 del 12/10/2026, Rossi S.r.l., 610,00 €". */
function nameOf(invoice: Invoice, context: AiContext): string {
  // The company's name is put in front only where the user sees more than one, since numbers can
  // then repeat between companies.
  const owner = context.companyCount > 1 ? `${context.companies.get(invoice.companyId)?.ragioneSociale}: ` : "";
  return `${owner}${invoiceTitle(invoice)} del ${formatIsoDate(invoice.issueDate)}, ${invoiceCounterpartyName(context, invoice)}, ${formatEuro(invoice.totale)}`;
}

/**
 * One telling per matter. They may call each other as long as the calls can't go in circles:
 * remedy passes on to sent and change only when the invoice needs no replacement, and those two
 * pass back to remedy only when it does.
 */
const tellings: Record<InvoiceMatter, Telling> = {
  // Payment is told in a fixed order: a note through the invoice it corrects, then what isn't
  // issued, then what is settled, and last what is still open.
  paid: (invoice, context, asked) => {
    // A note isn't paid by itself here, so the state of the corrected invoice is told instead. If
    // that invoice isn't in the context, the code goes on and treats the note like any other
    // document.
    const corrected = invoice.type === "TD04" ? originOf(invoice, context) : undefined;
    if (corrected) {
      return {
        text: `la nota riduce la ${lowered(nameOf(corrected, context))}: ${tellings.paid(corrected, context, "").text}`,
      };
    }
    // This has to come before the sums, or a draft without an open amount would be reported as
    // closed.
    if (notIssued(invoice)) return { isSo: false, text: `${notIssued(invoice)}: per ora non e dovuta` };
    const open = openOf(invoice, context);
    // Where settledOf has nothing for the invoice, both sums start at zero and no payment day is
    // shown.
    const { paid = 0, credited = 0, lastPaidOn } = settledOf(invoice, context) ?? {};
    const [done, toDo] = invoice.cycle === "attiva" ? ["incassati", "da incassare"] : ["pagati", "da pagare"];
    const paidText = `${done} ${formatEuro(paid)}${lastPaidOn ? ` il ${formatIsoDate(lastPaidOn)}` : ""}`;
    // Turns the meaning of yes around. For an invoice with nothing open, "e pagata?" gets "Si",
    // but "devo ancora pagarla?" gets "No".
    const isAskedAsOpen = stillToPay.test(asked);
    // "chiusa" is said where nothing is open although no payment was recorded, for example when a
    // credit note took the whole amount.
    if (!exceeds(open, 0)) {
      return { isSo: !isAskedAsOpen, text: `${exceeds(paid, 0) ? paidText : "chiusa"}${creditText(credited)}` };
    }
    // "Quanto ho incassato?" wants the paid sum first. With 400 paid and 600 open the text starts
    // "incassati 400,00 €, restano 600,00 €"; otherwise it starts with "restano" and adds the 400
    // after "gia". The paid sum is thus told once in either case.
    const asksForPaid = /\bquanto\b.*\b(?:incassat|pagat|saldat|dat[oi]\b)/.test(asked);
    const part = exceeds(paid, 0) && !asksForPaid ? `, gia ${paidText}` : "";
    // For an open invoice yes is right in two cases: the question was whether something is still
    // owed, or whether a part was paid and a part really was.
    return {
      isSo: isAskedAsOpen || (/\b(?:a meta|in parte|acconto)\b/.test(asked) && exceeds(paid, 0)),
      text: `${asksForPaid ? `${paidText}, ` : ""}restano ${formatEuro(open)} ${toDo}${part}${creditText(credited)}, ${termOf(invoice, ["scaduti il", "entro il"])}`,
    };
  },
  // Refused invoices are tested before notIssued, which would catch them as well and tell the
  // payment term instead of the term for sending again.
  due: (invoice, context, asked) => {
    // "Da quando" and "da quanti giorni" look back, so the refusal with its day is told rather
    // than a deadline.
    if (isToReplace(invoice) && /\bda (?:quant|quand)/.test(asked)) return { text: refusalText(invoice, context) };
    if (isToReplace(invoice)) return { text: `scartata, va rimandata ${termToSendAgain(invoice, context)}` };
    // Nothing can be late yet, so isSo is false. The sending state comes first and the payment
    // term is added for information.
    if (notIssued(invoice)) {
      const { text } = tellings.sent(invoice, context, asked);
      return { isSo: false, text: `${text}; scadenza del pagamento ${formatIsoDate(invoice.dueDate)}` };
    }
    // The verdict on lateness is given only if the question speaks of "scaduta" or "ritardo"; to
    // "quando scade?" a yes or no would be out of place.
    if (exceeds(openOf(invoice, context), 0)) {
      const isLate = isOverdue(invoice);
      return {
        isSo: /\b(?:scadut|ritard)/.test(asked) ? isLate : undefined,
        text: termOf(invoice, ["scaduta il", "scade il"]),
      };
    }
    // Nothing is open any more, so the term is told in the past tense and the answer to "e
    // scaduta?" is no, even if the day has gone by.
    return {
      isSo: /\b(?:scadut|ritard)/.test(asked) ? false : undefined,
      text: `scadeva il ${formatIsoDate(invoice.dueDate)}, ${tellings.paid(invoice, context, asked).text}`,
    };
  },
  // The order of the tests matters: a purchase first, then a refusal, then what hasn't been sent,
  // and last what has gone out.
  sent: (invoice, context, asked) => {
    const { cycle, sdiState, issueDate } = invoice;
    if (cycle === "passiva") return { isSo: true, text: `ricevuta, del ${formatIsoDate(issueDate)}` };
    // "La posso ancora mandare?", "e se la mando domani?"
    const isToCome = stillToSend.test(asked) || /\b(?:mando|invio|spedisco|mandiamo)\b/.test(asked);
    // Comes before the general refusal, so that "la posso rimandare?" is told how to do it and not
    // merely that it was refused.
    if (isToReplace(invoice) && isToCome) return tellings.remedy(invoice, context, asked);
    // A refusal is an answer from the exchange, so yes fits only a question whether it has
    // answered. To "e stata inviata?" the verdict is no.
    if (isRejected(invoice)) return { isSo: /\brispost/.test(asked), text: refusalText(invoice, context) };
    if (sdiState === "non_inviata") {
      const still =
        invoice.state === "bozza" ? "ancora in bozza, da emettere e inviare" : `${sdiStates[sdiState]}, da inviare`;
      // The last day may be missing, and then the sentence simply ends after "da inviare".
      const lastDay = lastDayToSend(invoice);
      // "La posso mandare?" gets yes and "l'ho mandata?" gets no. With "se" in the question there
      // is nothing to confirm, so no verdict is given.
      return {
        isSo: /\bse\b/.test(asked) ? undefined : isToCome,
        text: `${still}${lastDay ? ` entro il ${formatIsoDate(lastDay)}` : ""}`,
      };
    }
    // The data hold the issue date but not the day of sending, so the answer says so and doesn't
    // pass one off as the other.
    const day = /\b(?:quando|giorno|data)\b/.test(asked)
      ? `; emessa il ${formatIsoDate(issueDate)}, il giorno dell'invio non e tra i dati`
      : "";
    // Nobody may send again what has gone out.
    if (isToCome) return { isSo: false, text: `gia ${sdiStates[sdiState]}` };
    // An invoice in the queue has not left yet and counts as not sent.
    return { isSo: sdiState !== "in_coda", text: `${sdiStates[sdiState]}${day}` };
  },
  // If there was no refusal, words such as "scartata" or "errore" get a plain no with the sending
  // state. Other wordings, a bare "perche" for example, fall back to the general standing.
  refusal: (invoice, context, asked) =>
    isRejected(invoice)
      ? { isSo: true, text: refusalText(invoice, context) }
      : /\b(?:scartat|rifiutat|respint|errore)/.test(asked)
        ? { isSo: false, text: `non risulta scartata: ${tellings.sent(invoice, context, "").text}` }
        : tellings.standing(invoice, context, asked),
  remedy: (invoice, context, asked) => {
    // With nothing to replace, "rifare" is taken as a wish to change the document and "rimandare"
    // as a question on its sending. Other wordings get the usual next step, made to fit into a
    // sentence.
    if (!isToReplace(invoice)) {
      if (/\b(?:ri|re)f[ai]/.test(asked)) return tellings.change(invoice, context, asked);
      if (/\b(?:ri|re)(?:mand|invi|sped|trasm)/.test(asked)) return tellings.sent(invoice, context, "");
      return { text: lowered(trimmed(nextStep(invoice, openOf(invoice, context)))) };
    }
    // "Uguale" asks whether it may go out unchanged, which is answered no because the cause of the
    // refusal must be corrected first. With "stesso numero" the same word is about the number,
    // which does stay.
    const isAsItWas = /\b(?:ugual\w+|cosi com e)\b/.test(asked) && !/\bstesso numero\b/.test(asked);
    // "L'ho gia rimandata?" can only be answered "non ancora" here, since a replaced invoice would
    // not have passed the test above.
    const isDone =
      /\b(?:e|stata|gia|ho|abbiamo|ha|hanno) (?:poi |gia )*(?:rifatt|rimandat|reinviat|ritrasmess|rispedit|sistemat|corrett)[aoei]\b/.test(
        asked,
      );
    return {
      // "Cambio numero?"
      isSo: !isDone && !/\b(?:cambi\w*|nuovo numero|numero nuovo|altro numero)\b/.test(asked) && !isAsItWas,
      text: `${isDone ? "non ancora: " : ""}correggi la causa dello scarto${missingFromIt(invoice, context)} e rimandala con lo stesso numero e la stessa data, senza nota di credito. Apri la fattura e scegli "Scrivi la sostituta", ${termToSendAgain(invoice, context)}`,
    };
  },
  change: (invoice, context, asked) => {
    // A refused invoice is corrected and sent again, so remedy answers. Its verdict is overridden
    // with no where the question is about cancelling or deleting.
    if (isToReplace(invoice)) {
      const isUndone = /\b(?:annull|cancell|elimin|togli)/.test(asked);
      return { ...tellings.remedy(invoice, context, asked), ...(isUndone && { isSo: false }) };
    }
    // "Posso modificarla?" gets no on each of the paths below, and the text then names the way
    // that is open. Without such a verb no verdict is given.
    const isSo = /\b(?:poss\w+|puo|riesc\w+)\b/.test(asked) ? false : undefined;
    if (invoice.cycle === "passiva") {
      return { isSo, text: "una fattura ricevuta la corregge il fornitore, con una sua nota di credito" };
    }
    // Drafts and notes are handled before the general case, because its advice, a credit or debit
    // note, doesn't fit them.
    if (invoice.state === "bozza") {
      return { isSo, text: "una bozza non si modifica e non si elimina: non emetterla e crea il documento corretto" };
    }
    if (invoice.type === "TD04") {
      return {
        isSo,
        text: "una nota emessa non si modifica: se era troppo alta apri la fattura e fai una nota di debito per la differenza, se era troppo bassa un'altra nota di credito",
      };
    }
    // An invoice that hasn't gone out yet must be sent before a note can correct it, so the text
    // adds that order.
    const after = invoice.sdiState === "non_inviata" ? ", dopo averla inviata" : "";
    return {
      isSo,
      text: `un documento emesso non si modifica e non si cancella: si corregge con una nota${after}. Apri la fattura e scegli "Nota credito" per ridurla o annullarla, "Nota debito" per aumentarla`,
    };
  },
  origin: (invoice, context) => {
    const origin = originOf(invoice, context);
    if (origin)
      return { text: `sulla ${lowered(nameOf(origin, context))}: ${tellings.paid(origin, context, "").text}` };
    // The linked invoice may not be among those in the context. The number written on the note is
    // then all there is to tell.
    const { relatedInvoiceNumber } = invoice;
    return { text: relatedInvoiceNumber ? `sulla fattura ${relatedInvoiceNumber}` : "non indica nessuna fattura" };
  },
  note: (invoice, context, asked) => {
    const { id, type } = invoice;
    if (type === "TD04") return tellings.origin(invoice, context, "");
    if (isRejected(invoice)) return { isSo: false, text: "una fattura scartata si rimanda, senza nota di credito" };
    // Notes point to their invoice by id, not by number, so numbers that repeat over the years
    // can't mix them up.
    const notes = context.invoices.filter((one) => one.type === "TD04" && one.relatedInvoiceId === id);
    // "Come faccio a stornarla?" wants the way to do it, so even existing notes aren't listed
    // then. "C'e una nota di credito?" lists them if there are some.
    const isWished = /\b(?:come|poss\w+|puo|far\w+|stornar\w*)\b/.test(asked);
    return notes.length > 0 && !isWished
      ? { isSo: true, text: notes.map((note) => nameOf(note, context)).join("; ") }
      : {
          isSo: isWished || undefined,
          text: `${isWished ? "" : "nessuna nota di credito; "}per ridurla o annullarla apri la fattura e scegli "Nota credito": cliente e righe sono gia compilati`,
        };
  },
  stamp: (invoice, _context, asked) => {
    const { cycle, bolloVirtuale, bolloAmount } = invoice;
    // Zero means that no stamp is lacking. The invoice's own stamp is tested first, so a stamp
    // that is there is reported with its amount.
    const missing = missingStampDuty(invoice);
    const isOfNeed = /\b(?:va|vuole|voleva|andava|serv\w+|bisogno|devo|dovev\w+|mett\w+)\b/.test(asked);
    if (bolloVirtuale) return { isSo: true, text: `bollo di ${formatEuro(bolloAmount)}` };
    if (missing === 0 || cycle === "passiva") {
      return { isSo: false, text: "il bollo non serve: va solo sulle fatture senza IVA oltre 77,47 €" };
    }
    // The same fact turns the verdict around: "ci vuole il bollo?" is yes, "c'e il bollo?" is no.
    // The words of need select which of the two was asked.
    return {
      isSo: isOfNeed,
      text: `${isOfNeed ? "" : "il bollo non c'e e "}ci vuole, ${formatEuro(missing)}: confermalo sul portale Fatture e Corrispettivi dell'Agenzia, dove si versa ogni trimestre`,
    };
  },
  counted: (invoice) => {
    // A reason why it isn't issued is also the reason why it doesn't count, so turnover follows
    // the same rule as payment.
    const why = notIssued(invoice);
    return { isSo: !why, text: why ? `non conta nel fatturato: e ${why}` : "conta nel fatturato del suo mese" };
  },
  posted: (invoice, _context, asked) => {
    const isPosted = invoice.accountingMovementId !== undefined;
    const isToDo = /\b(?:registrar|contabilizzar)\w*/.test(asked);
    const before = notIssued(invoice) ? ": si registra dopo l'invio" : "";
    // Compares the state with the way of asking. For a posted invoice "e registrata?" is yes and
    // "la devo registrare?" is no; for one not yet posted it is the other way round.
    return {
      isSo: isPosted !== isToDo,
      text: isPosted ? "gia registrata in contabilita" : `non ancora registrata in contabilita${before}`,
    };
  },
  compared: (invoice, context) => {
    const { customerId, cycle, issueDate, type } = invoice;
    // Compared with the latest earlier one of the same customer, direction and type, so a purchase
    // or a credit note can't slip in. The comparison of dates is strict, which leaves out others
    // of the same day. The sort works on the filtered copy and leaves the context's order alone.
    const [last] = context.invoices
      .filter((one) => one.customerId === customerId && one.cycle === cycle && one.type === type)
      .filter((one) => one.issueDate < issueDate)
      .sort(descending((one) => one.issueDate));
    if (!last) return { text: `${formatEuro(invoice.totale)}; non ce n'e una precedente` };
    // 610 now against 500 before gives 110, shown with a plus sign, and "e aumentata?" gets yes. A
    // decrease brings its own minus sign.
    const change = roundMoney(invoice.totale - last.totale);
    return {
      isSo: exceeds(change, 0),
      text: `${formatEuro(invoice.totale)} contro ${formatEuro(last.totale)} della precedente del ${formatIsoDate(last.issueDate)}: ${change > 0 ? "+" : ""}${formatEuro(change)}`,
    };
  },
  party: (invoice, context) => ({ text: invoiceCounterpartyName(context, invoice) }),
  subject: (invoice, context) => ({
    text: [subjectOf(invoice), invoice.type === "TD04" && tellings.origin(invoice, context, "").text]
      .filter(Boolean)
      .join(", "),
  }),
  date: (invoice, _context, asked) => {
    const text = `il ${formatIsoDate(invoice.issueDate)}`;
    // "L'abbiamo gia fatturato?"
    if (!/\b(?:fatturat|emess)[ao]\b/.test(asked)) return { text };
    // When this is false the invoice is a draft or refused, and in both cases notIssued has a text
    // to show. An invoice that is issued but not yet sent counts as issued here.
    const isIssued = invoice.state !== "bozza" && !isRejected(invoice);
    return {
      isSo: isIssued,
      text: isIssued ? text : `${notIssued(invoice)}, con data ${formatIsoDate(invoice.issueDate)}`,
    };
  },
  amount: (invoice, context) => {
    // The credit is taken off only if there is one. With a total of 610 and a credit of 100 the
    // text adds 510 after the credit note.
    const { credited = 0 } = settledOf(invoice, context) ?? {};
    const net = exceeds(credited, 0)
      ? `, ${formatEuro(roundMoney(invoice.totale - credited))} tolta la nota di credito`
      : "";
    return { text: amountsOf(invoice) + net };
  },
  number: (invoice) => ({
    text: `${isToReplace(invoice) ? "lo stesso numero" : "numero"} ${invoice.number}/${invoice.year}`,
  }),
  // The general description: how a sale stands with the exchange, then how it stands with payment.
  // The second half is left out while notIssued gives a reason, because the first already says why
  // nothing is owed.
  standing: (invoice, context) => {
    const sale = invoice.cycle === "attiva" && tellings.sent(invoice, context, "").text;
    const { text } = tellings[invoice.type === "TD04" ? "origin" : "paid"](invoice, context, "");
    return { text: [sale, !notIssued(invoice) && text].filter(Boolean).join("; ") };
  },
};

function termToSendAgain({ id }: Invoice, { refusals }: AiContext): string {
  // The first ten characters of the timestamp are its ISO day. Without a recorded day the term can
  // only be told in general words.
  const refusedOn = refusals.get(id)?.occurredAt.slice(0, 10);
  if (!refusedOn) return "entro cinque giorni dallo scarto, o subito se sono passati";
  // A refusal on 2026-11-01 gives 2026-11-06 as the last day. That day still counts, and ISO dates
  // compare correctly as plain strings.
  const lastDay = addDaysIso(refusedOn, daysToSendAgain);
  if (lastDay >= todayUtc()) return `entro il ${formatIsoDate(lastDay)}`;
  return `subito: i cinque giorni dallo scarto sono finiti il ${formatIsoDate(lastDay)}, senti anche il commercialista`;
}

/** Why nothing is owed of it yet. */
function notIssued(invoice: Invoice): string | undefined {
  // Callers use the result both as a flag and as text: undefined means issued. A draft is tested
  // first, and the unsent state holds back sales only, since purchases aren't sent by the user.
  if (invoice.state === "bozza") return "ancora in bozza";
  if (isRejected(invoice)) return "scartata dallo SDI";
  return invoice.cycle === "attiva" && invoice.sdiState === "non_inviata" ? sdiStates.non_inviata : undefined;
}

/** "Scaduta il 11/10/2026, da 40 giorni". */
function termOf({ dueDate }: Invoice, [past, toCome]: [past: string, toCome: string]): string {
  const today = todayUtc();
  // Due today isn't late yet. The day is told with "oggi", and the day after it becomes one day
  // late.
  const [isLate, day] = [dueDate < today, formatIsoDate(dueDate)];
  // The earlier date goes first in either case, so the number of days is counted forwards and is
  // not negative.
  const days = counted(isLate ? daysBetween(dueDate, today) : daysBetween(today, dueDate), "giorno", "giorni");
  return isLate ? `${past} ${day}, da ${days}` : `${toCome} ${day}, ${dueDate === today ? "oggi" : `tra ${days}`}`;
}

/** "Devo ancora pagare la fattura?" */
const stillToPay =
  /\b(?:dev\w+|dobbiamo|da|manca\w*|resta\w*) (?:\w+ )?(?:pagar|saldar|incassar|dar|qualcosa)|\b(?:mi|ci) dev(?:e|ono)\b|\b(?:apert|insolut|rimast)[ao]\b/;

/**
 * Begins with a comma because it is appended to a sentence, and is empty without a credit.
 */
function creditText(credited: number): string {
  return exceeds(credited, 0) ? `, tolti ${formatEuro(credited)} di nota di credito` : "";
}

/**
 * Searches the invoices in the context and gives undefined where the link is missing or leads to
 * none of them.
 */
function originOf({ relatedInvoiceId }: Invoice, { invoices }: AiContext): Invoice | undefined {
  return invoices.find(({ id }) => id === relatedInvoiceId);
}

function subjectOf({ lines, causale }: Invoice): string {
  // Equal descriptions are told once. If the lines yield no text, the causale is used, and if that
  // is empty too, a fixed phrase.
  return [...new Set(lines.map(({ description }) => description))].join(", ") || causale || "nessuna descrizione";
}

function amountsOf({ imponibile, imposta, totale, lines }: Invoice): string {
  // Rates are listed once each, in the order of the lines: 22, 22 and 10 become "22% e 10%".
  const rates = [...new Set(lines.map(({ vatRate }) => `${vatRate}%`))].join(" e ");
  return `${formatEuro(totale)}${exceeds(imposta, 0) ? ` con IVA: imponibile ${formatEuro(imponibile)}, IVA ${rates} ${formatEuro(imposta)}` : ", senza IVA"}`;
}

/**
 * Needs a text with at least one character, since the first one is read without a check.
 */
const lowered = (text: string) => text[0]!.toLowerCase() + text.slice(1);
const trimmed = (sentence: string) => sentence.replace(/\.$/, "");

/** "Scartata dallo SDI il 01/11/2026, 00417: ..." */
export function refusalText(invoice: Invoice, { refusals }: AiContext): string {
  // A refusal without a record gives an empty message and no day. From a message the part starting
  // with a five-digit code is taken, up to an opening bracket and without the space before it; if
  // no such code is found the whole message is used.
  const { occurredAt, message = "" } = refusals.get(invoice.id) ?? {};
  // The error alone, without the name of the receipt.
  const error = /\b\d{5}: [^(]*[^( ]/.exec(message)?.[0] ?? message;
  const day = occurredAt ? ` il ${formatIsoDate(occurredAt)}` : "";
  // A refused invoice that needs no replacement any more is told as already replaced.
  const replaced = isToReplace(invoice) ? "" : " e gia sostituita";
  return `scartata dallo SDI${day}${replaced}, ${trimmed(error) || "il motivo e nella ricevuta dello SDI"}`;
}

/** Which number it lacked, as far as the customer's data tell. */
function missingFromIt({ id, customerId }: Invoice, { refusals, customers }: AiContext): string {
  const customer = customers.find((one) => one.id === customerId);
  // Speaks up only if the customer is known and the message carries code 00417; for other refusals
  // the sentence in remedy goes on without an addition.
  if (!customer || !/\b00417\b/.test(refusals.get(id)?.message ?? "")) return "";
  const { partitaIva, codiceFiscale } = customer;
  // The partita IVA goes before the codice fiscale. If the customer has neither, the text says
  // that one of them is missing.
  const number = partitaIva ? `la partita IVA ${partitaIva}` : codiceFiscale && `il codice fiscale ${codiceFiscale}`;
  return number
    ? ` (scrivi ${number} del cliente, che mancava)`
    : " (manca la partita IVA o il codice fiscale del cliente)";
}

/** What the exchange system has said of it last. */
function reasonOf({ id }: Invoice, { refusals }: AiContext): string {
  // Shows the message in full, unlike refusalText, because this part has room for it. An empty
  // message is treated like a missing one.
  const reason = refusals.get(id)?.message;
  return reason
    ? `Ultimo esito registrato: ${reason}`
    : "Il motivo dello scarto non e tra i dati visibili: leggilo nella ricevuta dello SDI.";
}

// What else there is to know

function detailsOf(invoice: Invoice, context: AiContext): string {
  const posted = invoice.accountingMovementId ? "registrata in contabilita" : "non ancora registrata in contabilita";
  // The standing is asked for directly with an empty question, so this line reads the same however
  // the user phrased it.
  return `${invoiceTitle(invoice)}, ${subjectOf(invoice)}: ${amountsOf(invoice)}; ${tellings.standing(invoice, context, "").text}; ${posted}.`;
}

/**
 * Refused invoices don't reach this; oneInvoiceAnswer gives the reason for the refusal instead.
 * The draft is tested before the residual, because issuing comes before collecting.
 */
function whatIsMissing(invoice: Invoice, residual: number): string {
  if (invoice.state === "bozza") return "La fattura e ancora una bozza: va emessa e inviata.";
  if (exceeds(residual, 0)) {
    return `Non risulta registrato ${invoice.cycle === "attiva" ? "l'incasso" : "il pagamento"} del residuo.`;
  }
  return "Nulla nei dati visibili.";
}

/**
 * The first rule that fits wins, in the order in which the work has to be done: replace, send,
 * post, then record the payment. The remedy telling reuses these sentences inside its own, so each
 * should start with a plain word and end with one full stop.
 */
function nextStep(invoice: Invoice, residual: number): string {
  const { cycle, sdiState } = invoice;
  if (isToReplace(invoice)) return 'Apri la fattura, usa "Scrivi la sostituta", correggi l\'errore e inviala.';
  if (cycle === "attiva" && sdiState === "non_inviata") return "Apri la fattura, completa i dati e inviala allo SDI.";
  if (canPostInvoiceAccounting(invoice)) return "Apri la fattura e registrala in contabilita.";
  if (exceeds(residual, 0)) {
    return `Apri la fattura e registra ${cycle === "attiva" ? "l'incasso" : "il pagamento"} quando e avvenuto.`;
  }
  return "Non serve altro: apri la fattura per vederne i dettagli.";
}
