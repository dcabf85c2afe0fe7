import { isEconomicallyRelevantInvoice } from "../../../../shared/amounts";
import type { Invoice, InvoiceCycle } from "../../../../shared/contracts";
import { daysBetween, todayUtc } from "../../../../shared/dates";
import { formatEuro } from "../../../../shared/format";
import { documentName } from "../../../../shared/invoices";
import { ascending, descending, groupBy } from "../../../../shared/lists";
import { exceeds, sumMoney } from "../../../../shared/money";
import { counted } from "../../../../shared/text";
import { invoiceCounterpartyName } from "../../common/counterparties";
import type { AiContext } from "../context";
import { isOverdue } from "../open-work";
import { ofMonths } from "../reading/periods";
import type { Reading } from "../reading/reading";
import { ofOneOrOther, ofStanding } from "../reading/references";
import { plainText } from "../reading/words";
import { formatIsoDate } from "../text";
import { openOf, readLine, splitOf } from "./invoices";
import { asksLess } from "./verdict";

// Who, since when, by when, how many: where no amount was asked for, that stands before the figures.

type Asked = "subjects" | "months" | "since" | "when" | "count" | "which" | "who";

const forms: [Asked, RegExp][] = [
  [
    "subjects",
    /\b(?:che|quali) (?:lavori|interventi|servizi)\b|\bcosa (?:ho|abbiamo|mi ha|ci ha) (?:fatto|vendut\w|comprat\w)\b/,
  ],
  ["months", /\b(?:che|quali|quanti) (?:sono i )?mesi\b|\b(?:di|per) (?:che|quale) mese\b/],
  [
    "since",
    /^quanto e che\b|\bda (?:quanto|quando|tanto|molto|parecchio|che (?:mese|giorno|data))\b|\b(?:di|da|quanti) (?:quanti )?giorni\b|\bdi quanto (?:e|sono) in ritardo|\bin ritardo di (?:quanto|tanto|molto)\b|^(?:e )?di quanto$/,
  ],
  ["when", /\bquando\b|\b(?:che|quale) (?:giorno|data)\b|\bentro che\b/],
  [
    "count",
    /\bnumero (?:di |delle )(?:fattur|bollett|document)|\bquant[ie]\b(?! (?:ne (?:entr|esc)\w+|soldi|euro|entrate|uscite|spese|costi|ricavi|vendite|acquisti|debiti|crediti|giorni|mesi|tasse))/,
  ],
  ["which", /\b(?:qual(?!che)\w*|che) (?:e |sono )?(?:(?:la|le) )?(?:fattur[ae]|bollett[ae])\b|\bscade (?:per )?prim/],
  [
    "who",
    /\bchi\b|\bquello che\b.*\b(?:piu|meno|meglio|peggio)\b|\b(?:chiamare|sentire|sollecitare) qualcuno\b|\b(?:qual\w*|(?<!\b(?:fattur\w|sold\w|quello) )che) (?:\w+ ){0,2}(?:client|fornitor|aziend|ditt)|\bquale (?:dei miei|di loro)\b|\b(?:con|da|a) qual[ei]\b(?! (?:fattur|bollett|document|data|punto))|\b(?:elenco|lista) (?:dei |di )?(?:client|fornitor)|\bi (?:client|fornitor)i (?:a cui|con cui|da cui|che)\b/,
  ],
];

/** What a question asks for beside an amount. */
export function askedFor({ text, before }: Pick<Reading, "text" | "before">): Asked | undefined {
  const said = plainText(text);
  // "Quanti soldi entrano? E quanti ne escono?"
  if (/\bquanti ne\b/.test(said) && /\b(?:soldi|euro)\b/.test(plainText(before?.text ?? ""))) return undefined;
  return forms.find(([, form]) => form.test(said))?.[0];
}

const superlative = /\b(?:soprattutto|piu|maggior\w*|meno|peggi\w+)\b(?! (?:di|del|dei|della|delle|da) )/;

/** What an invoice counts for in an answer, and when that is or was. */
export interface Share {
  invoice: Invoice;
  amount: number;
  date: string;
}

/** Whom the amounts belong to, the largest first: all of them, or the one that stands out. */
export function namesText(
  shares: readonly Share[],
  cycle: InvoiceCycle,
  reading: Reading,
  context: AiContext,
  isOwed = false,
): string {
  const ownerOf =
    (context.companyCount > 1 && splitOf(reading, cycle, context)) ||
    ((invoice: Invoice) => invoiceCounterpartyName(context, invoice));
  const parties = [...groupBy(shares, ({ invoice }) => ownerOf(invoice))]
    .map(([name, those]) => ({ name, amount: sumMoney(those, ({ amount }) => amount) }))
    .filter(({ amount }) => exceeds(amount, 0))
    .sort((asksLess(reading, isOwed) ? ascending : descending)(({ amount }) => amount));
  const texts = parties.map(({ name, amount }) => `${name} ${formatEuro(amount)}`);
  if (texts.length === 0) return "Nessuno";
  return superlative.test(plainText(reading.text)) ? texts[0]! : enumerated(texts, mostNames);
}

const mostNames = 5;

/** "A, B e C", "A, B e altri 4". */
export function enumerated(texts: readonly string[], most: number): string {
  const shown = texts.slice(0, most);
  const last = texts.length > most ? `altri ${texts.length - most}` : shown.pop();
  return shown.length > 0 ? `${shown.join(", ")} e ${last}` : last!;
}

/** "Mi deve di piu Rossi o Bianchi?" */
function isBetween({ parties, plain }: Reading): boolean {
  return parties.length > 1 && ofOneOrOther.test(plain);
}

/** "Chi mi deve soldi da piu tempo?", "chi e il piu in ritardo?" */
const forLongest =
  /\bda (?:piu|tanto|molto) (?:tempo|a lungo)\b|\bpiu (?:in (?:ritardo|arretrato)|indietro)\b|\b(?:in ritardo|indietro) (?:di|da) piu\b/;

/** Of open invoices: who, since when they are late, by when they are due, how many they are. */
export function openLead(
  shares: readonly Share[],
  cycle: InvoiceCycle,
  reading: Reading,
  context: AiContext,
): string | undefined {
  const isOfAmount = /^(?:e )?di quanto$/.test(plainText(reading.text)) && !reading.overdue;
  const asked = isBetween(reading) ? "who" : isOfAmount ? undefined : askedFor(reading);
  if (asked === "who" && ofStanding.test(reading.plain)) return inOrderText(cycle, context);
  const [oldest] = shares.toSorted(ascending(({ date }) => date));
  if (asked === "who" && oldest && forLongest.test(reading.plain)) {
    const since = isOverdue({ dueDate: oldest.date }) ? `, da ${daysText(oldest.date)}` : "";
    return `${invoiceCounterpartyName(context, oldest.invoice)}${since}`;
  }
  // "Chi e in ritardo? E Bianchi?" isn't answered by "nessuno".
  const isNone = shares.length === 0 && reading.parties.length > 0;
  if (asked === "who") return isNone ? undefined : namesText(shares, cycle, reading, context, true);
  if (asked === "count") return countText(shares, reading);
  if (asked === "months") return monthsText(shares, reading);
  // Many of them are listed below.
  const isFirst = /\bprim[ao]\b/.test(plainText(reading.text));
  if (!asked || asked === "subjects" || shares.length === 0 || (asked === "which" && shares.length > 3 && !isFirst))
    return undefined;
  // "Chi mi deve di piu, e da quanto?"
  const nameOf = ({ invoice }: Share) => invoiceCounterpartyName(context, invoice);
  const isOfMost = asked === "since" && /\bchi\b/.test(reading.plain) && superlative.test(reading.plain);
  const [most] = isOfMost
    ? [...groupBy(shares, nameOf).values()].sort(descending((those) => sumMoney(those, ({ amount }) => amount)))
    : [];
  const [today, inOrder] = [todayUtc(), (most ?? shares).toSorted(ascending(({ date }) => date))];
  const late = inOrder.filter(({ date }) => date < today);
  // "Chi mi deve dei soldi, e da quanto?"
  if (asked === "since" && /\bchi\b/.test(reading.plain) && !isOfMost) {
    const texts = [...groupBy(inOrder, nameOf)].map(([name, [oldest]]) =>
      oldest!.date < today ? `${name} da ${daysText(oldest!.date)}` : `${name}, non ancora in ritardo`,
    );
    return enumerated(texts, mostNames);
  }
  // "Quando scade la prossima?" asks for what is still to come.
  const ahead = /\bprossim[aoei]\b/.test(reading.plain) ? inOrder.slice(late.length) : [];
  const told = asked === "since" && late.length > 0 ? late : ahead.length > 0 ? ahead.slice(0, 1) : inOrder;
  const party = (invoice: Invoice) => (asked === "which" ? ` di ${invoiceCounterpartyName(context, invoice)}` : "");
  const texts = told.map(
    ({ invoice, date }) =>
      `la ${documentName(invoice)}${party(invoice)} ${date < today ? "e scaduta" : "scade"} il ${formatIsoDate(date)}`,
  );
  // Of many the first that is late and the next that falls due say most.
  const next = asked === "when" && late.length > 0 && late.length < told.length ? texts[late.length] : undefined;
  const text =
    texts.length > 3 ? `${texts[0]}; poi altre ${texts.length - 1}${next ? `, ${next}` : ""}` : enumerated(texts, 3);
  if (asked === "which" && isFirst) return readLine(texts[0]);
  if (asked !== "since") return readLine(text);
  const whose = most ? `${nameOf(most[0]!)}, da` : "Da";
  return late.length > 0 ? `${whose} ${daysText(late[0]!.date)}: ${text}` : `Niente e scaduto: ${text}`;
}

/** "Mi deve pagare qualcuno?": yes, and who. */
export function anybodyText(
  shares: readonly Share[],
  cycle: InvoiceCycle,
  reading: Reading,
  context: AiContext,
): string | undefined {
  const isAsked = /\b(?:qualcuno|qualche (?:client|fornitor)\w+)\b/.test(plainText(reading.text)) && !askedFor(reading);
  if (!isAsked || reading.parties.length > 0) return undefined;
  return shares.length > 0 ? `Si, ${namesText(shares, cycle, reading, context)}` : "No";
}

/** "Quali clienti sono in regola?": those with whom nothing is late. */
function inOrderText(cycle: InvoiceCycle, context: AiContext): string {
  const own = context.invoices.filter((invoice) => invoice.cycle === cycle && isEconomicallyRelevantInvoice(invoice));
  const nameOf = (invoice: Invoice) => invoiceCounterpartyName(context, invoice);
  const late = own.filter((invoice) => isOverdue(invoice) && exceeds(openOf(invoice, context), 0));
  const lateNames = new Set(late.map(nameOf));
  const names = [...new Set(own.map(nameOf))].filter((name) => !lateNames.has(name));
  const those = names.length > 0 ? enumerated(names, mostNames) : "Nessuno";
  return lateNames.size > 0 ? `In regola: ${those}; in ritardo: ${enumerated([...lateNames], mostNames)}` : "Tutti";
}

/** "Di che mesi?": those that the invoices were issued in. */
function monthsText(shares: readonly { invoice: Invoice }[], { text }: Reading): string | undefined {
  const months = [...new Set(shares.map(({ invoice }) => invoice.issueDate.slice(0, 7)))].sort();
  const labels = months.map((month) => ofMonths(Number(month.slice(0, 4)), Number(month.slice(5))).label);
  const count = /\bquanti mesi\b/.test(plainText(text)) ? `${counted(labels.length, "mese", "mesi")}: ` : "";
  return labels.length > 0 ? readLine(count + enumerated(labels, 12)) : undefined;
}

function daysText(since: string): string {
  return counted(daysBetween(since, todayUtc()), "giorno", "giorni");
}

/** Of documents and payments: who, when the last one was, how many they are. */
export function doneLead(
  shares: readonly Share[],
  cycle: InvoiceCycle,
  reading: Reading,
  context: AiContext,
): string | undefined {
  const asked = isBetween(reading) ? "who" : askedFor(reading);
  if (asked === "who") return namesText(shares, cycle, reading, context);
  if (asked === "count") {
    // What is paid in part isn't "pagata".
    const isOfPaid = /\b(?:pagat|saldat|incassat)e\b/.test(plainText(reading.text)) && !reading.isPartly;
    return countText(
      shares.filter(({ invoice }) => !isOfPaid || !exceeds(openOf(invoice, context), 0)),
      reading,
    );
  }
  if (asked === "subjects" && shares.length > 0) {
    const subjects = new Set(shares.flatMap(({ invoice }) => invoice.lines.map(({ description }) => description)));
    return enumerated([...subjects], mostNames);
  }
  const [last] = shares.toSorted(descending(({ date }) => date));
  // "Da quanto non lavoro per Rossi?"
  if (asked === "since" && last && /\bnon\b/.test(reading.plain)) return `Da ${daysText(last.date)}`;
  // "E cliente da quando?"
  const [first] = reading.parties.length > 0 && !reading.time ? shares.toSorted(ascending(({ date }) => date)) : [];
  if (asked === "since" && first) return `Dal ${formatIsoDate(first.date)}`;
  return asked === "when" && last ? `Il ${formatIsoDate(last.date)}` : undefined;
}

/** How many documents, or how many customers or suppliers they are of. */
function countText(shares: readonly { invoice: Invoice }[], { text }: Reading): string {
  const of = /\bquant[ie] (?:(?!fattur|bollett|document)\w+ ){0,2}(client|fornitor)/.exec(plainText(text))?.[1];
  if (!of) {
    const documents = [...new Set(shares.map(({ invoice }) => invoice))];
    const notes = documents.filter(({ type }) => type === "TD04").length;
    const invoices = documents.length - notes;
    return `${invoices > 0 ? counted(invoices, "fattura", "fatture") : "Nessuna fattura"}${notes > 0 ? ` e ${counted(notes, "nota di credito", "note di credito")}` : ""}`;
  }
  const count = new Set(shares.map(({ invoice }) => invoice.customerId)).size;
  return of === "client" ? counted(count, "cliente", "clienti") : counted(count, "fornitore", "fornitori");
}
