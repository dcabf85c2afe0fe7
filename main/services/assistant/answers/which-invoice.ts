import { canPostInvoiceAccounting, isVatRelevantInvoice } from "../../../../shared/amounts";
import type { Counterparty, Invoice } from "../../../../shared/contracts";
import { todayUtc } from "../../../../shared/dates";
import { isRejected, isToReplace } from "../../../../shared/invoices";
import { ascending, descending } from "../../../../shared/lists";
import { exceeds } from "../../../../shared/money";
import type { AiContext } from "../context";
import { isOverdue } from "../open-work";
import { isDealing, saysDealing } from "../reading/dealings";
import { type InvoiceMatter, mattersOf, speaksOfOne } from "../reading/invoice";
import { isWithin } from "../reading/periods";
import type { Reading } from "../reading/reading";
import { besidesDocument, ofWhole, pronoun } from "../reading/references";
import { namesTax } from "../reading/taxes";
import { plainText } from "../reading/words";
import { isFor, isOfAmount, openOf, saysNothing } from "./invoices";
import { asksWhen } from "./verdict";

// Which invoice a question is about: by its number, by what it was for, by customer, date or amount, or because it was
// spoken of before.

/** "L'ultima fattura che mi è arrivata", "la 102 l'ho pagata?" */
const ofReceived =
  /fornitor|passiv|acquist|bollett|\b(?:ho|abbiamo|fattur\w+|document\w+) ricevut|\bmi (?:e|sono|hanno) (?:arrivat|mandat)|\b(?:ho|abbiamo|devo|dobbiamo) (?:\w+ )?(?:pagat|pagar)|pagat\w+ da noi/;

/** The invoices with a number that the question names; of a number without its year those of the last one. */
function namedInvoices({ documents, parties, time, plain }: Reading, { invoices }: AiContext): Invoice[][] {
  const ofParties = parties.length > 0 ? new Set(parties.map(({ id }) => id)) : undefined;
  const received = ofReceived.test(plain);
  return documents.map((named) => {
    const [, number = named, shortYear] = /^(.+)\/(?:20)?(\d\d)$/.exec(named) ?? [];
    const withNumber = (isNamed: (own: string) => boolean) =>
      invoices.filter(
        (invoice) => isNamed(invoice.number.toLowerCase()) && (!ofParties || ofParties.has(invoice.customerId)),
      );
    const exact = withNumber((own) => own === number || own === named);
    // A supplier's "102/A" is called "102".
    const found = exact.length > 0 ? exact : withNumber((own) => own.startsWith(`${number}/`));
    const inTime = time ? found.filter(({ issueDate }) => isWithin(time.period, issueDate)) : [];
    const dated = inTime.length > 0 ? inTime : found;
    const latest = Math.max(...dated.map(({ year }) => year));
    const ofYear = dated.filter(({ year }) => year === (shortYear ? 2000 + Number(shortYear) : latest));
    const ofCycle = ofYear.filter(({ cycle }) => (cycle === "passiva") === received);
    return ofCycle.length > 0 ? ofCycle : ofYear;
  });
}

/** The first invoice that a question names by its number. */
export function namedInvoice(reading: Reading, context: AiContext): Invoice | undefined {
  return namedInvoices(reading, context).flat()[0];
}

export interface AskedInvoices {
  invoices: Invoice[];
  matters: InvoiceMatter[];
  /** Those that may be meant as well: the last one was taken. */
  others?: Invoice[];
  /** Whether the answer led to it, without a question on it alone. */
  isShown?: boolean;
}

/** Topics that say no more than how one invoice stands, where the question is on one. */
const ofInvoices = new Set(
  `vat sales purchases collected paid to-collect to-pay open-items due notes drafts unsent sdi-status rejected to-post
   missing-invoice deadlines today stamp-duty sending-term payment-days next-number party beyond dealings`.split(/\s+/),
);

/** Where that isn't certain, a rule that is likely asked for is on no invoice of the books, unless somebody is named. */
function isOnInvoices(reading: Reading): boolean {
  const {
    topic,
    guesses: [best],
    parties,
    plain,
  } = reading;
  // "Quando devo versare l'IVA la prossima volta?"
  if (topic === "vat" && asksWhen(reading) && !speaksOfOne(reading)) return false;
  // "Quando scade la TARI del magazzino?" is no rent.
  if (topic === "deadlines" && namesTax.test(plain) && !speaksOfOne(reading)) return false;
  const isNamed = topic === undefined && parties.length > 0;
  // "Quanta IVA c'è nella fattura dei rubinetti?" is no rule.
  const isWritten = topic === "sale-vat" && /\b(?:c e|c era)\b.*\b(?:[nds]u?\w*lla) fattura\b/.test(plain);
  // "E stato registrato l'affitto di novembre?" is no question on its cost.
  const isPosted = topic === "result" && /\bregistrat\w\b/.test(plain);
  return isNamed || isWritten || isPosted || ofInvoices.has(topic ?? best?.topic ?? "due");
}

/** Those that leave open which invoice, after one that was spoken of. */
const ofAnyInvoice = new Set(["notes", "unsent", "sdi-status", "rejected", "stamp-duty", "sending-term", undefined]);

/** The one invoice that a question is on, or those that it names by their numbers; nothing where it is on more. */
export function askedInvoices(reading: Reading, context: AiContext): AskedInvoices | undefined {
  const asIs = reading.itself ?? reading;
  // "Tolta quella quanto ci resta?" after a credit note is what its invoice has left.
  const own = { ...asIs, plain: asIs.plain.replace(/^(?:e |ma )?tolt\w quell\w /, "") };
  if (own.time?.comparedWith || own.each || besidesDocument.test(own.plain)) return undefined;
  if (reading.itself && own.documents.length === 0 && ofWhole.test(plainText(own.text)) && saysDealing(own.plain))
    return undefined;
  // "Qual e il piu urgente?" of the documents asked for is no invoice.
  const isOfElse = !own.topic && reading.topic !== undefined && !ofInvoices.has(reading.topic);
  if (isOfElse && own.documents.length === 0 && !/\bfattur/.test(own.plain)) return undefined;
  const { matters: said, rest } = mattersOf(own.plain);
  // "In quella di novembre ce l'ho messa?" after the stamp duty.
  const matters: InvoiceMatter[] =
    said.every((matter) => matter === "sent") && reading.itself && reading.topic === "stamp-duty" ? ["stamp"] : said;
  // "Se una fattura viene scartata quanti giorni ho?", "e se non la mando?" and what a word means are asked of any.
  if (/\b(?:se|quando) (?:mi |ci )?(?:\w+ )?una fattura\b|\bse (?:poi )?non (?:la|le|l) \w/.test(own.plain))
    return undefined;
  // "Se aspetto lunedi va bene?" is told by the day of each.
  if (own.time && /\bse\b.*\b(?:aspett|ritard|lasci|succed)/.test(own.plain)) return undefined;
  if (own.asks === "meaning" && !reading.itself && !speaksOfOne(own)) return undefined;
  const isWay = own.asks === "how" ? !/^(?:posso|possiamo|si puo)\b/.test(own.plain) : own.asks !== "data";
  // "Cambia il numero?" is no order.
  const isOrder = own.asks === "order" && !/\?\s*$/.test(own.text);
  if (isOrder || (isWay && !matters.some((matter) => ofDoing.has(matter)))) return undefined;
  // So is by when one is made for what was delivered, whatever invoice speaks of such goods.
  if (own.topic === "sending-term" && (/\b(?:fare|emettere|fatturare)\b/.test(own.plain) || namesNone(own, reading)))
    return undefined;
  // Who pays the duty, and when, is law.
  if (reading.topic === "stamp-duty" && matters.some((matter) => ofMoney.has(matter))) return undefined;
  // "Su una fattura di 100 euro serve?" names none of the books.
  const isAnyAmount = own.amount && !own.time && own.parties.length + own.documents.length === 0;
  const isOfRule = reading.topic === "stamp-duty" && !/\b(?:ho|ha|abbiamo|c e|c era)\b/.test(own.plain);
  if (isOfRule && isAnyAmount) return undefined;
  // So is what is left when a customer fails, and whether VAT comes back.
  if (/\b(?:fallit|falliment|concordat|ritenut)|\brecuper\w+ (?:l )?iva\b/.test(own.plain)) return undefined;
  const spokenOf = own.companies.length === 0 ? spokenOfBefore(reading, context) : undefined;
  // "E la 5?"
  const isOnlyWhen = /^(?:e |ma )?quando$/.test(own.plain);
  // "Rossi ha pagato? Quando?" isn't answered by the day of the invoice that was shown.
  if (isOnlyWhen && spokenOf?.isShown) return undefined;
  const isBare = matters.length === 0 || isOnlyWhen;
  // "Si puo ancora cambiare? E allora cosa faccio?"
  const isStillToChange =
    (matters.join() === "remedy" && spokenOf?.matters.includes("change")) ||
    // "Per quanto?" after whether it was credited
    (matters.join() === "amount" && spokenOf?.matters.includes("note") && spokenOf.invoices[0]?.type !== "TD04");
  const asked = (isBare || isStillToChange) && reading.itself && spokenOf?.matters.length ? spokenOf.matters : matters;
  if (own.documents.length > 0) {
    const isKnown =
      !own.topic || ofInvoices.has(own.topic) || asked.some((matter) => own.asks === "data" || matter === "remedy");
    return isKnown ? { invoices: namedInvoices(own, context).flat(), matters: asked } : undefined;
  }
  // "Entro quando vanno mandate?" after those that are to be sent is asked of each.
  const isOfTerm =
    /\bmanca\b/.test(own.plain) ||
    (matters.length > 0 && matters.every((matter) => matter === "sent" || matter === "due")) ||
    /^(?:e )?(?:a|per) chi$/.test(own.plain);
  const isOfEach = isOfTerm && !/\b(?:pag|sald|incass|scad|bonific|sold)/.test(own.plain);
  if (spokenOf?.isShown && isOfEach && !own.time && /^(?:unsent|drafts)$/.test(reading.topic ?? "")) return undefined;
  const things = rest.filter((word) => !/^x[a-z]+$/.test(word));
  // "La piu vecchia di quando e?", of those that were spoken of.
  if (own.pick && reading.itself && isOfDocuments(reading) && (things.length === 0 || isPickAlone.test(own.plain))) {
    // After a single one "l'ultima" is the last of all.
    const time = own.time ?? (spokenOf ? undefined : reading.time);
    const topic = reading.topic === "result" ? "purchases" : reading.topic;
    const asksForIt = { ...reading, time, topic, plain: `la fattura ${own.plain}` };
    const pickOf = (one: Reading) => describedInvoice(one, [], ["standing"], context, onNamedSide(reading.before));
    // Where nothing is left to be sent "l'ultima" is the last of all.
    const picked = pickOf(asksForIt) ?? (topic === "unsent" ? pickOf({ ...asksForIt, topic: "sales" }) : undefined);
    if (picked) return { ...picked, matters };
  }
  // "Quella di Enel di quand'e?" after what is late is the late one.
  const ofThose = isOneOfThose(own)
    ? {
        ...own,
        topic: own.topic ?? reading.topic,
        parties: own.parties.length > 0 ? own.parties : reading.parties,
        time: own.time ?? (reading.by === "issue" ? reading.time : undefined),
        overdue: lateBefore(reading),
      }
    : own;
  const named = isOnInvoices(own) ? describedInvoice(ofThose, things, matters, context) : undefined;
  if (named) return { ...named, matters: isOneOfThose(own) ? asked : matters };
  const [invoice, ...more] = spokenOf?.invoices ?? [];
  if (invoice && more.length === 0 && besideIt.test(own.plain)) {
    const next = oneBeside(invoice, reading, context);
    return next && { invoices: [next], matters: asked };
  }
  // "Che numero ci metto?" on the refused one that is sent again.
  const isNumbered = own.topic === "next-number" && invoice && isToReplace(invoice) && !/\bprossim/.test(own.plain);
  const isOnNumber = reading.documents.length > 0 && ofInvoices.has(reading.topic ?? "due");
  const isStillOnIt =
    isOnNumber ||
    ((ofAnyInvoice.has(own.topic) || isNumbered) &&
      (things.length < 2 || matters.some((matter) => ofDoing.has(matter))));
  const isOther =
    // "In totale fa?" after one customer and another, or one month and another
    (!own.time && reading.time?.period.parts !== undefined) ||
    (own.parties.length === 0 && new Set(reading.parties.map(({ denominazione }) => denominazione)).size > 1) ||
    (isOfMany.test(own.plain) && !matters.includes("origin")) ||
    ofAllAnew.test(own.plain) ||
    // "E di questo quanto e scaduto?" asks for what is late, and not what the invoice comes to.
    (own.overdue !== undefined && /(?<!\bda )\bquanto\b/.test(own.plain)) ||
    // "Quanto gli devo ancora?" is all that he is owed, not what the answer showed by chance.
    (spokenOf?.isShown === true && owes.test(own.plain)) ||
    // So is "cosa mi resta?" after what was sold and bought.
    (spokenOf?.isShown === true && own.topic === "result") ||
    // "E quanto ha da incassare?" after a supplier's
    (invoice?.cycle === "passiva" && /\bincass/.test(own.plain)) ||
    (own.topic === "today" && own.time !== undefined) ||
    (own.topic === "vat" && matters.some((matter) => matter !== "amount"));
  if (!invoice || more.length > 0 || isOther || (things.length > 0 && !isStillOnIt)) return undefined;
  const { isShown } = spokenOf!;
  // "Quindi Alfa non l'ha ricevuta?" after the invoice of Alfa
  const isHis = own.parties.length > 0 && own.parties.every(({ id }) => id === invoice.customerId);
  if (isHis && !isShown && matters.length > 0 && pronoun.test(own.plain))
    return { invoices: [invoice], matters: asked };
  if (rest.length === things.length) {
    return matters.length > 0 ? { invoices: [invoice], matters: asked, isShown } : undefined;
  }
  // "E quella di marzo?" "E Bianchi?", but not of what the answer showed by chance.
  const isOfOther = own.parties.length > 0 && !isShown && !reading.topic;
  if ((asked.length === 0 && !isOfOther) || (isShown && matters.length > 0)) return undefined;
  // "E con Enel quanto?" after the oldest of many
  if (own.parties.length > 0 && reading.before?.pick) return undefined;
  const parties =
    own.parties.length > 0 ? own.parties : context.customers.filter(({ id }) => id === invoice.customerId);
  const ofWhom = (whom: Counterparty[]) =>
    describedInvoice({ ...ofThose, plain: `la fattura ${own.plain}`, parties: whom }, [], asked, context);
  // After those of a month that of another may be somebody else's.
  const other = ofWhom(isShown && own.parties.length === 0 ? [] : parties);
  return other && { ...other, matters: asked };
}

/** Whether a question that goes on from none says neither whose invoice, nor its number, amount or place among others. */
function namesNone({ documents, parties, amount, pick, plain }: Reading, { itself }: Reading): boolean {
  return !itself && documents.length + parties.length === 0 && !amount && !pick && !/\bbozza\b/.test(plain);
}

function isOneOfThose({ plain }: Reading): boolean {
  return /\bquell[ao] d/.test(plain);
}

/** Whether those were late that the question is on one of, and the one before it on another. */
function lateBefore({ itself, overdue, before }: Reading): Reading["overdue"] {
  return overdue ?? (itself && before && isOneOfThose(itself) ? lateBefore(before) : undefined);
}

/** "La piu vecchia da quanto la aspetto?" */
const isPickAlone = /^(?:(?:e|ma|qual|quale) )*(?:la|il|quell[ao]) piu \w+/;

/** After taxes or documents asked for "la piu urgente" is no invoice. */
function isOfDocuments({ topic = "due", pick, itself }: Reading): boolean {
  // "Il piu alto?" after payments is one of them.
  const isOfPayments = (topic === "collected" || topic === "paid") && (pick === "largest" || pick === "latest");
  if (isOfPayments && !/\b(?:fattura|bolletta)\b/.test(itself?.plain ?? "")) return false;
  return isDealing(topic) || topic === "result" || ofAnyInvoice.has(topic) || topic in among;
}

/** Those that an answer was on, where its topic says which. */
const among: Record<string, (invoice: Invoice) => boolean> = {
  "to-post": canPostInvoiceAccounting,
  drafts: ({ state }) => state === "bozza",
  unsent: ({ cycle, sdiState }) => cycle === "attiva" && sdiState === "non_inviata",
  "sending-term": ({ cycle, sdiState }) => cycle === "attiva" && sdiState === "non_inviata",
  rejected: isToReplace,
};

/** "La piu grossa?" after those of suppliers. */
function onNamedSide(before: Reading | undefined): (invoice: Invoice) => boolean {
  const isReceived = before !== undefined && /\b(?:fornitor|passiv|ricevut)/.test(before.plain);
  return ({ cycle }) => !isReceived || cycle === "passiva";
}

/** "E quella prima?", "e quella dopo?" */
const besideIt =
  /\b(?:quella|la) (?:di )?(?:prima|precedente|dopo|successiva|seconda)(?: ancora)?$|\bquella (?:di )?(?:prima|precedente|dopo|successiva)\b/;

/** "La piu alta? Di chi e? E la seconda?" */
function pickBefore({ before }: Reading): Reading["pick"] {
  return before && (before.pick ?? (before.goesOnFrom ? pickBefore(before) : undefined));
}

function oneBeside(last: Invoice, reading: Reading, context: AiContext): Invoice | undefined {
  const isAfter = /\b(?:dopo|successiva|seconda)/.test(
    besideIt.exec(reading.itself?.plain ?? reading.plain)?.[0] ?? "",
  );
  // After what is open the next one is open, too.
  const isOfOpen = isAfter && /^to-/.test(reading.topic ?? "");
  // "E quella prima?" after the bill for electricity is that of the same supplier.
  const isNamed = reading.parties.length + reading.accounts.length + reading.unknown.length > 0;
  const isOfSame = ({ cycle, type, customerId }: Invoice) =>
    cycle === last.cycle && type === last.type && (!isNamed || customerId === last.customerId);
  // After the largest one the next is the largest of the others.
  const order = orders[isAfter ? (pickBefore(reading) ?? "oldest") : "latest"];
  return context.invoices
    .filter((invoice) => isOfSame(invoice) && invoice.state !== "archiviata" && order(last, invoice) < 0)
    .filter((invoice) => !isOfOpen || exceeds(openOf(invoice, context), 0))
    .toSorted(order)[0];
}

/** What the last question that was understood was on. */
function spokenOfBefore({ before }: Reading, context: AiContext): AskedInvoices | undefined {
  if (!before) return undefined;
  const shown = context.invoices.find(({ id }) => id === before.shown);
  return (
    askedInvoices(before, context) ??
    (shown
      ? { invoices: [shown], matters: [], isShown: true }
      : before.topic && before.documents.length === 0 && !(before.topic === "sending-term" && before.itself)
        ? undefined
        : spokenOfBefore(before, context))
  );
}

/** Whose invoice the question before was on. */
export function customersSpokenOf(reading: Reading, context: AiContext): Counterparty[] {
  const ids = new Set(spokenOfBefore(reading, context)?.invoices.map(({ customerId }) => customerId));
  return context.customers.filter(({ id }) => ids.has(id));
}

/** Asked as something that is done, and answered by how the invoice stands. */
const ofDoing = new Set<InvoiceMatter>(["remedy", "change", "note", "origin", "refusal", "stamp"]);

const ofMoney = new Set<InvoiceMatter>(["paid", "due", "party", "amount"]);

/** "Chi non ha pagato?", "quanto ho incassato?" are on all of them, whatever was spoken of. */
const ofAllAnew =
  /\bne (?:ho|abbiamo)\b|\bchi (?:di )?(?:piu|meno)\b|\bchi (?:invece )?(?:no|si)$|\bchi (?:non )?(?:mi |ci )?(?:ha|hanno|dev\w+|paga)\b|\bquanto (?:ho|abbiamo)\b|\bqualcosa\b/;

const isOfMany =
  /\b(?:fatture|scadenze|pagamenti|bollette|parcelle|bozze|note|partite|altr[ei]|de(?:i|lle) due|quante|quali|quell[ei]|tutte|tutti|sono|(?:mi|ci) devono(?!.* su (?:quell|quest)a))\b/;

/** What is asked of a single invoice, also where it is only called by what it was for. */
const ofItsWay = new Set<InvoiceMatter>(["sent", "paid", "due", "posted", "refusal", "change", "date"]);

/** What is asked of all that was spent or sold. */
const ofSums = /\b(?:spes\w*|spend\w+|fatturat\w+|vendut\w+|cost(?:o|i|a|are)|al mese|all anno)\b/;

const owes = /\b(?:quanto|chi) (?:\w+ )?(?:dev\w+|dobbiamo)\b/;

/** Asked of a draft or a refused invoice only where there is no other. */
const ofIssued = new Set<InvoiceMatter>(["paid", "due", "amount", "date", "compared"]);

/** So many are told one by one. */
const few = 3;

type Found = Omit<AskedInvoices, "matters">;

/** The invoice of somebody, of a time, of an amount, or for something that its lines name. */
function describedInvoice(
  reading: Reading,
  things: readonly string[],
  matters: readonly InvoiceMatter[],
  context: AiContext,
  isOnSide: (invoice: Invoice) => boolean = () => true,
): Found | undefined {
  const { plain, topic, parties, time, amount } = reading;
  // "L'ultima volta che l'abbiamo pagata" is a day, and no invoice.
  const isOfPayment =
    /\bultima volta\b/.test(plain) || (asksWhen(reading) && /\bpagat/.test(plain) && !/\bfattur|\bbollett/.test(plain));
  const pick = isOfPayment ? undefined : reading.pick;
  const isOne = speaksOfOne(reading) || (parties.length > 0 && matters.includes("subject"));
  const isRefused = /\b(?:scartat|rifiutat|respint|bocciat|errore sdi)/.test(plain);
  const isAmongThem = (pick && among[reading.topic ?? ""]) || (() => true);
  const isDraft = isOne && /\bbozza\b/.test(plain);
  // What falls due by some day is looked for among all of them.
  if (isOfMany.test(plain) || (!isOne && owes.test(plain)) || time?.isUntil) return undefined;
  const ids = new Set(parties.map(({ id }) => id));
  // "Devo fare la nota di credito?" is on the invoice that it would be for.
  const isNote =
    isOne &&
    /\b(?:nota (?:di )?credito|storno)\b/.test(plain) &&
    !/\b(?:fare|faccio|fa|emettere|serve|vuole|bisogno d\w*) (?:la |una |lo |uno )?(?:nota|storno)\b/.test(plain);
  const possible = context.invoices.filter(
    (invoice) =>
      (ids.size === 0 || ids.has(invoice.customerId)) &&
      (!amount || isOfAmount(invoice, amount, context)) &&
      (!isRefused || isToReplace(invoice)) &&
      (!isDraft || invoice.state === "bozza") &&
      (invoice.type === "TD04") === isNote &&
      !(invoice.cycle === "attiva" && /\bfornitor/.test(plain)) &&
      isOnSide(invoice) &&
      isAmongThem(invoice) &&
      (pick !== "next" || (!isOverdue(invoice) && exceeds(openOf(invoice, context), 0))) &&
      invoice.state !== "archiviata",
  );
  const known = things.filter(
    (thing) => thing.length > 3 && !saysNothing.test(thing) && possible.some((invoice) => isFor([thing], invoice)),
  );
  // "Cosa c'è di urgente?" is on all there is to do, whatever an invoice calls so.
  const isOfAll = topic === "today" || ofSums.test(plain);
  const isNamed = known.length > 0 && (matters.some((matter) => ofItsWay.has(matter)) || !isOfAll);
  // "Nota di credito" asks what one is.
  const isToldNote = isNote && /\b(?:la|[dns]\w*lla|quella) nota\b|\b(?:lo|[dns]\w*llo|quello) storno\b/.test(plain);
  const isTold = isRefused || isDraft || isToldNote || ids.size > 0 || time || amount || known.length > 0 || pick;
  if (!(isOne || isRefused || isNamed) || !(isTold || matters.includes("remedy"))) return undefined;
  if (known.length === 0 && reading.unknown.some((word) => things.includes(word))) return undefined;
  const fitting = inAskedTime(possible, reading, context).filter((invoice) => isFor(known, invoice));
  const found = preferred(fitting, reading, matters, context);
  if (found.length === 0 && isOne && time && parties.length === 1) return { invoices: [], others: [...possible] };
  if (found.length === 1) return { invoices: found };
  if (found.length === 0 || (matters.length === 0 && !(isOne && ids.size > 0))) return undefined;
  // "L'ultima che mi ha pagato Rossi qual era?"
  const paid = namesPaid.test(plain) ? found.filter((invoice) => !exceeds(openOf(invoice, context), 0)) : found;
  if (pick) return { invoices: paid.toSorted(orders[pick]).slice(0, 1) };
  const isSure = isOne || isRefused || matters.some((matter) => ofItsWay.has(matter));
  if ((ids.size === 0 && known.length === 0) || !isSure) return undefined;
  // "Da quanto non pago l'affitto?" is on what is open of it together.
  if (!isOne && topic === "to-pay") return undefined;
  if (found.length <= few) return { invoices: matters.includes("due") ? found.toSorted(orders.urgent) : found };
  // Whether all is paid, or all that was done, tells more than one invoice of many.
  if (matters.includes("paid") || /\b(?:lavori|interventi|servizi)\b/.test(plain)) return undefined;
  const [latest, ...others] = found.toSorted(orders.latest);
  return { invoices: [latest!], others };
}

const namesPaid = /\b(?:ultima|prima) (?:fattura )?che (?:(?:mi|ci) )?(?:ha|hanno|ho|abbiamo) (?:pagat|saldat)/;

/** Issued in that time; where none was, due or paid in it, if that is what was asked. */
function inAskedTime(
  invoices: readonly Invoice[],
  { time, plain }: Reading,
  { payments }: AiContext,
): readonly Invoice[] {
  if (!time) return invoices;
  const isThen = (date: string) => isWithin(time.period, date);
  const issued = invoices.filter(({ issueDate }) => isThen(issueDate));
  if (issued.length > 0) return issued;
  // "La posso ancora mandare oggi?", "e se la mando domani?"
  if (time.period.from >= todayUtc()) return invoices;
  if (/\bscad/.test(plain)) return invoices.filter(({ dueDate }) => isThen(dueDate));
  // "La fattura di marzo" is no other one that was paid in March.
  const isOfPayment = !/^d[ei]/.test(time.preposition) && /\b(?:pagat|saldat|incassat|bonific)/.test(plain);
  return isOfPayment ? invoices.filter(({ id }) => payments.get(id)?.some(({ date }) => isThen(date))) : [];
}

/** "Va ancora mandata?", "la posso inviare?" */
export const stillToSend =
  /\b(?:poss\w+|dev\w+|dobbiamo|da|va|vanno) (?:ancora )?(?:mandar|inviar|spedir|trasmetter|(?:mandat|inviat|spedit|trasmess)[ae]\b)/;

/** What the question leaves open is decided by what it would be asked of, one after the other. */
function preferred(
  invoices: readonly Invoice[],
  { plain, topic = "", accounts, overdue }: Reading,
  matters: readonly InvoiceMatter[],
  context: AiContext,
): Invoice[] {
  const codes = new Set<string | undefined>(accounts.map(({ code }) => code));
  const isReceived = ofReceived.test(plain) || ["purchases", "paid", "to-pay", "due"].includes(topic);
  const isOpen =
    /^to-(?:collect|pay)$|^due$|^open-items$/.test(topic) ||
    /\b(?:scadut|ritard|apert|scade\b|non (?:\w+ )*(?:pagat|saldat|incassat))/.test(plain);
  const preferences: ((invoice: Invoice) => boolean)[] = [
    ({ cycle, sdiState }) => !stillToSend.test(plain) || (cycle === "attiva" && sdiState === "non_inviata"),
    (invoice) => !matters.includes("remedy") || isToReplace(invoice),
    ({ lines }) => codes.size === 0 || lines.some(({ accountCode }) => codes.has(accountCode)),
    (invoice) => !matters.some((matter) => ofIssued.has(matter)) || (invoice.state !== "bozza" && !isRejected(invoice)),
    (invoice) => !(matters.includes("paid") || matters.includes("due")) || isVatRelevantInvoice(invoice),
    ({ cycle }) => (cycle === "passiva") === isReceived,
    (invoice) => !isOpen || exceeds(openOf(invoice, context), 0),
    (invoice) => !overdue || (isOverdue(invoice) && exceeds(openOf(invoice, context), 0)),
  ];
  return preferences.reduce<Invoice[]>(
    (left, fits) => {
      const those = left.filter(fits);
      return those.length > 0 ? those : left;
    },
    [...invoices],
  );
}

export const orders: Record<NonNullable<Reading["pick"]>, (one: Invoice, other: Invoice) => number> = {
  latest: descending<Invoice>(({ issueDate }) => issueDate),
  oldest: ascending<Invoice>(({ issueDate }) => issueDate),
  largest: descending<Invoice>(({ totale }) => totale),
  smallest: ascending<Invoice>(({ totale }) => totale),
  urgent: ascending<Invoice>(({ dueDate }) => dueDate),
  next: ascending<Invoice>(({ dueDate }) => dueDate),
};
