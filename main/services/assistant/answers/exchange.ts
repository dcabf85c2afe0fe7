/*
 * Answers questions on invoices between draft and journal: unsent, in draft, delivered, refused,
 * waiting to be posted or to be classified, and the next number. Most answers narrow
 * context.invoices through ofReading and then build a verdict (the short reply to the exact
 * question), a said line with the count, and longer parts. Verdicts are tried in order, and
 * undefined passes the question on to the next one. leftToSend feeds both the deadline verdict and
 * the list under an answer, so the two agree on order and wording. No state is kept between calls.
 */
import { canPostInvoiceAccounting, invoiceAccountingSign } from "../../../../shared/amounts";
import type { Invoice, InvoiceCycle, SdiState } from "../../../../shared/contracts";
import { todayUtc } from "../../../../shared/dates";
import { formatEuro } from "../../../../shared/format";
import { documentName, isRejected, isToReplace } from "../../../../shared/invoices";
import { ascending, groupBy } from "../../../../shared/lists";
import { counted } from "../../../../shared/text";
import { invoiceCounterpartyName } from "../../common/counterparties";
import type { AiContext } from "../context";
import { issuedInvoices, unclassifiedLines } from "../figures";
import { isOverdue, lastDayToSend } from "../open-work";
import { asksWhether } from "../reading/invoice";
import { isWithin } from "../reading/periods";
import type { Reading } from "../reading/reading";
import { connective } from "../reading/references";
import { plainText } from "../reading/words";
import { formatIsoDate } from "../text";
import { type Answer, placeOf } from "./answer";
import { amountText, inTime, invoiceLines, listOf, readLine, sumsOf, whoOf } from "./invoices";
import { openInvoice, refusalText } from "./one-invoice";
import { firstAndMore, invoiceLabel, invoiceList, type OperationalAnswerParts, professionalLine } from "./parts";
import { asksWhen } from "./verdict";

// On their way from the draft over the exchange system to the journal.

function ofReading({ parties, time }: Reading, context: AiContext) {
  // Without a named party the set is empty and every invoice passes; the time is applied
  // afterwards, by the issue side of the reading.
  const ids = new Set(parties.map(({ id }) => id));
  const ofParties = context.invoices.filter(({ customerId }) => ids.size === 0 || ids.has(customerId));
  return inTime(ofParties, time?.period, "issue");
}

/** What still has to reach the exchange system, and by when; the most urgent comes first. */
function leftToSend(invoices: readonly Invoice[]) {
  return issuedInvoices([...invoices])
    .filter((invoice) => isToReplace(invoice) || invoice.sdiState === "non_inviata")
    .map((invoice) => {
      // The last day serves both as sort key and as source of the wording. "9" stands for an
      // invoice without a known last day: compared as text it comes after any date beginning with
      // 2, and the test for it leaves the term blank. If today is 2025-03-10, a last day of
      // 2025-03-07 reads "subito", while 2025-03-10 itself still reads "entro il", because the
      // comparison is strict.
      const lastDay = isToReplace(invoice) ? "" : (lastDayToSend(invoice) ?? "9");
      const by = lastDay < todayUtc() ? "subito" : lastDay === "9" ? "" : `entro il ${formatIsoDate(lastDay)}`;
      // Having to be replaced is tested before the draft state, so an invoice to which both apply
      // is told as refused.
      const [state, toDo] = isToReplace(invoice)
        ? ["scartata", "da correggere e rimandare"]
        : invoice.state === "bozza"
          ? ["in bozza", "da emettere e inviare"]
          : ["", "da inviare"];
      return { invoice, lastDay, by, state, toDo };
    })
    .sort(ascending(({ lastDay }) => lastDay));
}

function stillToSend(invoices: readonly Invoice[], context: AiContext): string {
  const line = ({ invoice, state, toDo, by }: ReturnType<typeof leftToSend>[number]) => {
    const owner = context.companyCount > 1 ? `${context.companies.get(invoice.companyId)?.ragioneSociale}: ` : "";
    // Empty pieces are dropped before joining, so an issued invoice without a term reads just "da
    // inviare", with no stray comma or space.
    const what = [state && `${state},`, toDo, by].filter(Boolean).join(" ");
    return `${owner}${documentName(invoice)}, ${invoiceCounterpartyName(context, invoice)}, ${formatEuro(invoice.totale)}: ${what}`;
  };
  // Takes the invoices unfiltered, since leftToSend does the choosing; callers may pass delivered
  // ones along.
  return listOf(leftToSend(invoices), line, "altre", 12);
}

/** "Entro quando vanno mandate?", "quali no?", "ho ancora tempo?": each with its day. */
function termsVerdict(reading: Reading, invoices: readonly Invoice[], context: AiContext): Answer["verdict"] {
  const asked = plainText(reading.text);
  // On the status topic "quali" may ask after all invoices rather than those left behind. "Quali
  // fatture sono arrivate" has neither the bare short form nor a word for what is stuck, so it
  // counts as being of all and gets no list of unsent ones. "Quali no" matches the short form and
  // does get it.
  const isOfAll =
    reading.topic === "sdi-status" &&
    !/^(?:\w+ )?\w+(?: sono)?$|\b(?:no|non|manca\w*|ferm\w+|blocc\w+|apert\w+)\b/.test(asked);
  const asksWhom = /^(?:e |ma )?(?:a|per) chi\b/.test(asked);
  const asksWhich = asksWhom || (/^(?:e |ma )?(?:qual[ei]|che fatture|cosa)\b/.test(asked) && !isOfAll);
  // Words for reply, outcome, arrival or delivery rule this out: "quando arriva l'esito" asks
  // after the exchange system's time, not after the last day to send.
  const asksForTerm =
    (asksWhen(reading) || /\bsubito\b|^(?:e |ma )?se\b/.test(asked)) &&
    !/\b(?:rispost|esit|arriv|consegn)/.test(reading.plain);
  const isLateAsked = /\b(?:in ritardo|tardi)\b/.test(asked);
  // Inside this function the name hides the imported asksWhether. "Ho ancora tempo" counts, but a
  // word beginning with "quant" anywhere in the question rules the "tempo" form out, as that asks
  // for a length and not for yes or no.
  const asksWhether = isLateAsked || /^(?!.*\bquant).*\btempo\b/.test(asked);
  const left = leftToSend(invoices);
  // Undefined lets the caller go on to its next verdict. With nothing left to send there is no day
  // to name either.
  if (!(asksWhich || asksForTerm || asksWhether) || left.length === 0) return undefined;
  const text = ({ invoice, state, by }: ReturnType<typeof leftToSend>[number]) => {
    const owner = context.companyCount > 1 && `di ${context.companies.get(invoice.companyId)?.ragioneSociale}`;
    const term = asksForTerm || asksWhether ? by : "";
    const whom = asksWhom && `per ${invoiceCounterpartyName(context, invoice)}`;
    return [`la ${documentName(invoice)}`, whom, owner, state && `(${state})`, term].filter(Boolean).join(" ");
  };
  // Being late is a yes to "sono in ritardo?" and a no to "ho ancora tempo?", hence the comparison
  // of the two flags below. With one late invoice the first gives true and true, so "Si"; the
  // second gives true and false, so "No".
  const isLate = left.some(({ by }) => by === "subito");
  return (
    (asksWhether ? `${isLate === isLateAsked ? "Si" : "No"}. ` : "") + readLine(firstAndMore(left, 6, text, "altre"))
  );
}

/** "Quante sono?" */
function countVerdict({ text }: Reading, count: number): Answer["verdict"] {
  // Matches just the bare question with at most one more word: "quante sono" gets the number,
  // "quante fatture ho" goes on to the other verdicts. A count of zero comes back as the text "0",
  // which is a verdict like the others.
  return /^(?:e |ma )?quante(?: \w+)?$/.test(plainText(text)) ? String(count) : undefined;
}

/**
 * Stems of what can happen to an invoice on its way, open at the end so that every inflection
 * matches. Without one of them verdictOn gives no verdict.
 */
const isOfWay =
  /\b(?:mand|invi|sped|part|arriv|consegn|accett|ricev|trasm|registr|scart|rifiut|respin|bocci|ferm|blocc|post[oi]|regola|sospes)\w*/;

/** "Devo pagare l'IVA sulle scartate?" isn't answered by that there are some. */
const isOnSending = /\b(?:ho|abbiamo|ha|hanno|sono|e)\b|\b(?:devo|dobbiamo) (?!pag|vers)/;

/** "Ci sono fatture non inviate?", "ce n'e qualcuna che non e partita?" */
const unsentOnes =
  /(?<=\b(?:c e|ci sono|ho|abbiamo|ha|hanno) .*)\b(?:che )?non (?:(?:e|sono|ancora|stat\w) )*(?=(?:inviat|mandat|spedit|trasmess|partit)\w\b)/;

/** "Ho mandato tutte le fatture?" and "ci sono fatture da mandare?" hope for opposite answers. */
function verdictOn({ plain: whole, itself }: Reading, isDone: boolean): Answer["verdict"] {
  // A follow-up's own words are judged if they speak of the way themselves; otherwise the text of
  // the whole reading is. The connective is cut off, so that the tests below see the question
  // proper.
  const plain = (itself && isOfWay.test(itself.plain) ? itself.plain : whole).replace(connective, "");
  // A follow-up that isn't a yes-or-no question gets no "Si" or "No", whatever the whole reading
  // looks like.
  if (itself && !asksWhether(itself.plain)) return undefined;
  // The "non" that belongs to the invoices, as in "ci sono fatture non inviate", is taken out for
  // the first test alone. The later tests need it again, because it turns round which answer is
  // hoped for.
  if (!asksWhether(plain.replace(unsentOnes, "")) || !isOfWay.test(plain) || !isOnSending.test(plain)) return undefined;
  // True where "Si" would mean that all is done. "Ho mandato tutte le fatture" has a participle
  // and no negation, so with everything sent it gets "Si". "Ci sono fatture da mandare" has no
  // such participle: with some left, isDone and the hope are both false, which again gives "Si".
  // The replace cuts the last letter of "scartate" and the like, so that the closing word boundary
  // can match the stem.
  const hopesForYes =
    !/\b(?:scartat|respint|rifiutat|non|mai)\b/.test(plain.replace(/(scartat|respint|rifiutat)\w/g, "$1")) &&
    /\b(?:mandat|inviat|spedit|partit|arrivat|consegnat|accettat|ricevut|trasmess|registrat|a posto|in regola)/.test(
      plain,
    );
  return isDone === hopesForYes ? "Si" : "No";
}

/**
 * Drafts are unsent as well but are counted apart: with four unsent, one of them a draft, the
 * amount is 3 and the draft follows after "piu". Refused invoices are counted from the same asked
 * list, and stand beside the amount instead of inside it.
 */
export function unsentInvoicesAnswer(reading: Reading, context: AiContext): Answer {
  const asked = ofReading(reading, context);
  const unsent = issuedInvoices(asked).filter(({ sdiState }) => sdiState === "non_inviata");
  const toSend = unsent.filter(({ state }) => state !== "bozza");
  const left = toSend.length;
  const drafts = unsent.length - left;
  const refused = issuedInvoices(asked).filter(isToReplace).length;
  const others = [
    refused > 0 && `${counted(refused, "scartata", "scartate")} da rimandare`,
    drafts > 0 && `${counted(drafts, "bozza", "bozze")} da emettere`,
  ].filter(Boolean);
  // Shared by both returns below. The deadline verdict comes first, as a bare yes or no wouldn't
  // answer "entro quando". Drafts alone don't turn the second verdict, which looks at issued and
  // refused ones. stillToSend gets all that was asked about and not just the unsent, so refused
  // invoices are listed even where nothing is unsent.
  const told = {
    verdict: termsVerdict(reading, asked, context) ?? verdictOn(reading, left + refused === 0),
    said: `${readLine(reading.time?.period.label, "fatture da inviare allo SDI", whoOf(reading, "attiva"))}: ${left || "nessuna"}${others.length > 0 ? `, piu ${others.join(" e ")}` : ""}${context.companyCount > 1 ? ownersText(unsent, context) : ""}.${stillToSend(asked, context)}`,
  };
  if (unsent.length === 0) {
    return {
      ...told,
      amount: 0,
      parts: {
        situation: "Non risultano fatture attive marcate come non inviate nei dati visibili.",
        missing:
          "Mancano eventuali documenti creati fuori dall'app o non ancora sincronizzati; senza invio non esiste un esito SDI da valutare.",
        action: "Controlla il filtro fatture e la sincronizzazione prima di considerare chiuso il flusso.",
        professional: professionalLine(context, false),
      },
    };
  }
  // At least one invoice is unsent from here on. A button to open it is offered if exactly one is
  // ready to send, or, where all are drafts, if there is a single draft; one ready invoice beside
  // three drafts still gets its button.
  return {
    ...told,
    amount: left,
    parts: {
      situation: `${unsent.length} fatture attive risultano non inviate allo SDI: ${invoiceList(unsent)}.\n${invoiceLines(unsent, context)}`,
      missing: `${drafts} sono ancora in bozza. Per le altre servono XML validato e conferma dell'effettivo invio.`,
      action: "Apri la prima fattura, completa i dati, valida l'XML e avvia l'invio; poi attendi una ricevuta SDI.",
      professional: professionalLine(context, unsent.some(isOverdue)),
    },
    actions: (toSend.length > 0 ? toSend : unsent).length === 1 ? [openInvoice(toSend[0] ?? unsent[0]!)] : [],
  };
}

export function nextNumberAnswer(_reading: Reading, context: AiContext): Answer {
  // Without a number the said line stays undefined and the situation gives the reason: with
  // several companies the question has to name one, with a single one the role doesn't show it.
  // The year shown is that of the current UTC day.
  const { nextInvoiceNumber, companyCount } = context;
  const year = todayUtc().slice(0, 4);
  return {
    said: nextInvoiceNumber ? `Prossima fattura emessa: numero ${nextInvoiceNumber}/${year}.` : undefined,
    parts: {
      situation: nextInvoiceNumber
        ? "contano tutti i documenti emessi nell'anno, bozze e note comprese."
        : companyCount > 1
          ? "la numerazione e di una sola azienda: nominala nella domanda."
          : "la numerazione non e visibile con il tuo ruolo.",
      missing: "Documenti emessi con altri programmi contano solo se importati.",
      action: 'Crea la fattura con "+ Fattura attiva": il numero si assegna da solo.',
      professional: professionalLine(context, false),
    },
  };
}

/** Of which of a firm's clients they are, or for which customers. */
function ownersText(invoices: readonly Invoice[], context: AiContext): string {
  const { companies, companyCount } = context;
  const isOfFirm = companyCount > 1;
  // With several companies the map must hold the company of each invoice passed in, since its name
  // is read without a check.
  const names = invoices.map((invoice) =>
    isOfFirm ? companies.get(invoice.companyId)!.ragioneSociale : invoiceCounterpartyName(context, invoice),
  );
  // The set names a client with three drafts once. An empty list gives no text, so the caller can
  // close its sentence right after the count.
  return names.length > 0
    ? `, ${isOfFirm ? "di" : "per"} ${firstAndMore([...new Set(names)], 4, (name) => name, "altri")}`
    : "";
}

export function draftsAnswer(reading: Reading, context: AiContext): Answer {
  // The deadline verdict below gets these drafts alone, so issued invoices that still wait to be
  // sent don't enter it.
  const drafts = issuedInvoices(ofReading(reading, context)).filter(({ state }) => state === "bozza");
  return {
    verdict: termsVerdict(reading, drafts, context),
    said: `${readLine(reading.time?.period.label, "fatture in bozza")}: ${drafts.length}${ownersText(drafts, context)}.`,
    amount: drafts.length,
    parts: {
      situation: drafts.length > 0 ? `\n${invoiceLines(drafts, context)}` : "nessuna bozza nei dati visibili.",
      missing:
        "Una bozza non e emessa: non conta per IVA, ricavi e incassi. Lavori mai messi in una fattura qui non risultano.",
      action: drafts.length > 0 ? "Apri la bozza, validala, emettila e inviala allo SDI." : "Non serve altro.",
      professional: professionalLine(context, false),
    },
    actions: drafts.length === 1 ? [openInvoice(drafts[0]!)] : [],
  };
}

/**
 * Three ways to ask how long a reply takes. "Entro quanto" and "quando" need a word for reply or
 * outcome after them: "quando arriva l'esito" matches, "quando la mando" doesn't.
 */
const asksHowLong =
  /\bquanto (?:tempo )?(?:ci )?(?:mette|impiega|vuole)\b|\b(?:entro|in) quanto\b.*\b(?:rispost|esit|rispond)|\bquando\b.*\b(?:rispost|esit|rispond)/;

export function sdiStatusAnswer(reading: Reading, context: AiContext): Answer {
  const invoices = issuedInvoices(ofReading(reading, context));
  const inState = (state: SdiState) => invoices.filter(({ sdiState }) => sdiState === state);
  const count = (state: SdiState) => inState(state).length;
  // The first invoice of each state is the one that the action names. A refused one goes before an
  // unsent one, and its presence also sets the flag for the professional line.
  const [rejected] = inState("scartata");
  const [unsent] = inState("non_inviata");
  const logs = context.sdiLogs.length;
  // The first three invoices are shown only if a party was named; otherwise the counts by state
  // have to do.
  const latest =
    reading.parties.length > 0 && invoices.length > 0 ? `\n${invoiceLines(invoices.slice(0, 3), context)}` : "";
  const delivered = count("consegnata");
  // Some delivered, but not all: a bare "No" then becomes "No, non tutte". A longer verdict that
  // merely begins with "No" isn't equal to it and stays as it is.
  const isPart = delivered > 0 && delivered < invoices.length;
  // The usual reply time goes before all other verdicts. verdictOn is asked only if there are
  // invoices: with none, 0 delivered of 0 would count as everything done.
  const verdict = asksHowLong.test(reading.plain)
    ? "Lo SDI risponde di solito in pochi minuti, al massimo in cinque giorni"
    : (termsVerdict(reading, invoices, context) ??
      (invoices.length > 0 ? verdictOn(reading, delivered === invoices.length) : undefined));
  return {
    verdict: verdict === "No" && isPart ? "No, non tutte" : verdict,
    said: `${readLine(reading.time?.period.label, "fatture emesse", whoOf(reading, "attiva"))}: ${delivered} consegnate dallo SDI su ${invoices.length}.${stillToSend(invoices, context)}`,
    parts: {
      situation:
        invoices.length > 0
          ? `Stati visibili: non inviate ${count("non_inviata")}, in coda ${count("in_coda")}, inviate ${count("inviata")}, consegnate ${delivered}, scartate ${count("scartata")}.${latest}`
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
    },
    actions: invoices.length === 1 ? [openInvoice(invoices[0]!)] : undefined,
  };
}

/** Which invoices the exchange system has refused, and why. */
export function rejectedAnswer(reading: Reading, context: AiContext): Answer {
  const { time } = reading;
  // Without a recorded refusal the issue date stands in. The time is taken out of the reading
  // below, so that ofReading filters by party alone: an invoice issued on 28 September and refused
  // on 2 October would otherwise be lost to a question on October.
  const refusedOn = ({ id, issueDate }: Invoice) => context.refusals.get(id)?.occurredAt ?? issueDate;
  // "Scartate questo mese" were refused in it, "quelle di ottobre" issued.
  const rejected = issuedInvoices(ofReading({ ...reading, time: undefined }, context)).filter(
    (invoice) =>
      isRejected(invoice) &&
      (!time || [invoice.issueDate, refusedOn(invoice)].some((date) => isWithin(time.period, date))),
  );
  // The count covers all refused invoices, while advice, action and button follow those still to
  // be corrected. With three refused and one of them left, the line says 3 and then "ancora da
  // correggere 1".
  const toReplace = rejected.filter(isToReplace);
  const lines = listOf(
    rejected,
    (invoice) =>
      `${context.companyCount > 1 ? `${context.companies.get(invoice.companyId)?.ragioneSociale}: ` : ""}${invoiceLabel(invoice)}, ${invoiceCounterpartyName(context, invoice)}: ${refusalText(invoice, context)}`,
    "altre",
    8,
  );
  const left = toReplace.length < rejected.length ? `, ancora da correggere ${toReplace.length}` : "";
  const advice =
    toReplace.length > 0
      ? "\nCorreggi e ritrasmetti la stessa fattura entro cinque giorni dallo scarto, o subito se sono passati: non serve una nota di credito."
      : "";
  // A question on the term gets the fixed term. For verdictOn, no refusals count as done, so "ci
  // sono fatture scartate" with two of them is answered "Si".
  return {
    verdict: /\b(?:quanti giorni|quanto tempo|entro quando)\b/.test(reading.plain)
      ? "Entro cinque giorni dallo scarto"
      : verdictOn(reading, rejected.length === 0),
    said: `${readLine(reading.time?.period.label, "fatture scartate dallo SDI")}: ${rejected.length}${left}.${lines}${advice}`,
    amount: rejected.length,
    parts: {
      situation: rejected.length > 0 ? `${invoiceList(rejected)}.` : "nessuna fattura scartata nei dati visibili.",
      missing:
        "Una fattura scartata si considera non emessa: va corretta e trasmessa di nuovo entro cinque giorni dallo scarto, senza nota di credito.",
      action: toReplace[0]
        ? `Apri ${invoiceLabel(toReplace[0])}, usa "Scrivi la sostituta", correggi l'errore e inviala.`
        : "Non serve altro: controlla gli esiti dei prossimi invii.",
      professional: professionalLine(context, toReplace.length > 0),
    },
    actions: toReplace[0]
      ? [openInvoice(toReplace[0])]
      : [placeOf("open-invoices", "Apri fatture e documenti", "invoices", context)],
  };
}

const sideNames = { attiva: "emesse", passiva: "ricevute" } as const;

/** The side that a question names, if it names only one; whoever goes on may ask for the other. */
function sideOf({ plain, itself }: Reading): InvoiceCycle | undefined {
  // A follow-up's own words are asked first, by the same rules; the whole reading decides if they
  // name no side, or both.
  const own = itself && sideOf(itself);
  if (own) return own;
  const isIssued = /\b(attiv[aeio]|emess\w*|client[ei]|vendit\w*)\b/.test(plain);
  const isReceived = /\b(passiv[aeio]|ricevut\w*|arrivat\w*|fornitor\w*|acquist\w*)\b/.test(plain);
  // Both sides or neither come to the same: undefined, which callers take as no filter by side.
  if (isIssued === isReceived) return undefined;
  return isIssued ? "attiva" : "passiva";
}

/** What they come to, sales and purchases each by themselves. */
function totalsText(invoices: Invoice[], context: AiContext): string {
  // Grouping by cycle keeps sales and purchases from being added together. An empty list makes no
  // group and so leaves no text behind.
  const totals = [...groupBy(invoices, ({ cycle }) => cycle)].map(
    ([cycle, those]) => `${sideNames[cycle]} ${amountText(sumsOf(those, context), undefined)}`,
  );
  return totals.length > 0 ? ` Totale: ${totals.join("; ")}.` : "";
}

/** "Quante fatture ho registrato?", but not "sono tutte registrate?" */
function asksForPosted({ plain }: Reading): boolean {
  // "Fatture registrate" asks for the posted ones. "Da registrare" has no participle, and "non
  // registrate" is stopped by the second test, so both are answered with those still waiting.
  return (
    /\b(?:registrat|contabilizzat)[aeio]\b/.test(plain) &&
    !/\b(?:non|da|senza|manca\w*|tutt\w)\b/.test(plain) &&
    !asksWhether(plain)
  );
}

export function invoicesToPostAnswer(reading: Reading, context: AiContext): Answer {
  const side = sideOf(reading);
  // Found before the branch on posted invoices, because that answer also tells how many are still
  // waiting.
  const waiting = ofReading(reading, context).filter(
    (invoice) => canPostInvoiceAccounting(invoice) && (!side || invoice.cycle === side),
  );
  const [first] = waiting;
  // False unless a party was named, so the label then leaves it out. The fallback to "attiva"
  // merely serves the wording; it doesn't narrow the invoices.
  const whose = reading.parties.length > 0 && whoOf(reading, side ?? "attiva");
  if (asksForPosted(reading)) {
    // Being posted means having a linked accounting movement. This branch returns without verdict
    // or parts.
    const posted = ofReading(reading, context).filter(
      ({ cycle, accountingMovementId }) => accountingMovementId !== undefined && (!side || cycle === side),
    );
    const left = waiting.length > 0 ? `, ancora da registrare ${waiting.length}` : "";
    return {
      said: `${readLine(reading.time?.period.label, `fatture ${side ? `${sideNames[side]} ` : ""}gia registrate in contabilita`, whose)}: ${posted.length || "nessuna"}${left}.${totalsText(posted, context)}`,
      amount: posted.length,
    };
  }
  const clients = [...groupBy(waiting, ({ companyId }) => context.companies.get(companyId)?.ragioneSociale ?? "")];
  // The total is multiplied by the accounting sign, so a document with sign -1 and a total of 100
  // shows as minus 100.
  const text = (invoice: Invoice) =>
    `${documentName(invoice)} ${invoiceCounterpartyName(context, invoice)} ${formatEuro(invoiceAccountingSign(invoice) * invoice.totale)}`;
  // With several companies there is one line for each client, holding its count and first
  // invoices; with one company each invoice has a line of its own.
  const lines =
    context.companyCount > 1
      ? listOf(
          clients,
          ([name, those]) => `${name}: ${those.length} (${firstAndMore(those, 6, text, "altre")})`,
          "altri",
          12,
        )
      : listOf(waiting, text, "altre", 12);
  // No first invoice means that nothing waits. The professional flag depends on document types
  // beginning with "TD1", which TD16 does and TD01 doesn't.
  const parts: OperationalAnswerParts = first
    ? {
        situation: `${waiting.length} fatture risultano senza movimento contabile collegato: ${invoiceList(waiting)}.`,
        missing:
          "Prima della registrazione vanno verificati stato documento, conti, IVA, competenza e presenza di eventuali note di variazione.",
        action: `Apri ${invoiceLabel(first)}, controlla classificazione e genera la registrazione in prima nota.`,
        professional: professionalLine(
          context,
          waiting.some(({ type }) => type.startsWith("TD1")),
        ),
      }
    : {
        situation: "Non risultano fatture registrabili senza movimento contabile collegato.",
        missing:
          "Il controllo usa solo i collegamenti presenti nell'app; registrazioni esterne non sincronizzate non sono visibili.",
        action: "Controlla le nuove fatture passive e gli invii SDI prima della prossima chiusura.",
        professional: professionalLine(context, false),
      };
  // "Quante sono" gets the number before a yes or no is tried; an empty waiting list counts as
  // done.
  return {
    verdict: countVerdict(reading, waiting.length) ?? verdictOn(reading, waiting.length === 0),
    said: `${readLine(reading.time?.period.label, `fatture ${side ? `${sideNames[side]} ` : ""}da registrare in contabilita`, whose)}: ${waiting.length || "nessuna"}.${totalsText(waiting, context)}${lines}`,
    amount: waiting.length,
    parts,
  };
}

/** Documents whose lines lack their account or their centre. */
export function toClassifyAnswer(_reading: Reading, context: AiContext): Answer {
  // Archived documents don't count. Each invoice is first tested alone and the lines are then
  // counted over all of them: two invoices with three and one open lines make 2 documents and 4
  // lines. The reading isn't consulted, so a named period or party doesn't narrow this.
  const incomplete = context.invoices.filter(
    (invoice) => invoice.state !== "archiviata" && unclassifiedLines([invoice]).length > 0,
  );
  const lines = unclassifiedLines(incomplete).length;
  return {
    said: `Documenti da classificare: ${incomplete.length} (${counted(lines, "riga", "righe")} senza conto o centro).`,
    amount: incomplete.length,
    parts: {
      situation:
        incomplete.length > 0 ? `\n${invoiceLines(incomplete, context)}` : "tutte le righe hanno conto e centro.",
      missing: "Senza conto e centro costi, ricavi e margini restano incompleti.",
      action: 'Apri la fattura e completa le righe, oppure usa "Regole automatiche".',
      professional: professionalLine(context, incomplete.length > 0),
    },
  };
}
