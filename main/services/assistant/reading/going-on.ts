import type { Counterparty } from "../../../../shared/contracts";
import { addDaysIso, daysBetween, todayUtc } from "../../../../shared/dates";
import type { Kind, Period, Query, QueryFilter, RowKind } from "../query";
import { ever, incomeTaxes, movedFor, otherSide } from "../query";
import { ownWords } from "./again";
import { ifPaid, latePayment, ofInstalments } from "./due";
import { isMark, isTime } from "./names";
import { isYear, shifted } from "./periods";
import type { Sentence } from "./sentence";
import { lastAsked, type Spoken, together } from "./spoken";
import { thingsIn } from "./things";
import { around } from "./time-forms";
import { isOver } from "./times";
import { ofTrade, periodsOf, some, traded } from "./values";

// "E in tutto?", "e il resto?", "e dopo?", "e l'IRES?", "quanto?" Who says one part of what was asked changes that part alone:
// whom, what for, when, on which side, how it stands, or what is asked. All others stay, also where nothing is found then.

type Rule = (
  said: string,
  last: Query,
  spoken: Spoken,
  sentence: Sentence,
  things: readonly string[][],
) => Query | undefined;

const isOwed = ({ state }: Query) => state === "open" || state === "late";
const isOfTaxes = ({ rows }: Query) => rows.join() === "taxes";
const monthOf = (month: string): Period => around(`${month}-01`, "mese");
const rest = { which: "next", of: "date" } as const;
const fromToday = () => ({ periods: [{ from: todayUtc(), to: "" }], by: "due" as const });

/** The narrowest part of what was asked is the first to go. */
const narrow = ["document", "instalment", "matter", "party", "kind", "company"] as const;

const without = (last: Query, ...parts: (keyof QueryFilter)[]): Query => ({
  ...last,
  only: { ...last.only, ...Object.fromEntries(parts.map((part) => [part, undefined])) },
});

/** What was asked in one part less: "l'IVA di aprile" is one of all months, "la luce di aprile" is a part of what April cost. */
function widened(last: Query): Query | undefined {
  const part = narrow.find((one) => last.only?.[one] && (one !== "kind" || isOfTaxes(last)));
  if (part && !(isOfTaxes(last) && last.time?.by === "taxPeriod")) return without(last, part, "things", "except");
  return isOfTaxes(last) && last.time ? { ...last, time: undefined } : undefined;
}

/** "Quanto mi deve Rossi?" - "e in tutto?", "e tutti insieme?" */
const inAll: Rule = (said, last, { series }) => {
  const { only, per, first } = last;
  const isOfEverybody = /^(?:in tutto )?(?:tutti(?: quanti)?(?: insieme)?|(?:tutti )?i clienti)$/.test(said);
  if (isOfEverybody && (only?.party ?? only?.company)) return without(last, "party", "company");
  // "E Bianchi?" - "e in totale?" is asked of both, "quanto in tutto?" of him alone.
  const { only: all = {}, time } = together(series);
  const areSeveral = series.length > 1 && JSON.stringify([all, time]) !== JSON.stringify([only ?? {}, last.time]);
  if (!/^(?:quanto )?in (?:tutto|totale)$/.test(said) || areSeveral) return undefined;
  if (first ?? per)
    return { ...last, ask: last.ask === "when" ? "amount" : last.ask, first: undefined, per: undefined };
  return said.startsWith("quanto") ? undefined : widened(last);
};

export const restSaid =
  /^(?:(?:e|ma) )*(?:(?:co[nl]|a|di|da|per|su) )?(?:il resto(?: (?:per )?quando\b.*)?|le altre(?: tasse)?|(?:chi|cos|che) altro)$/;

/** "Quanto devo a Rossi?" - "e il resto?", "sono in ritardo con l'IVA?" - "e le altre?" */
const theRest: Rule = (said, last) => {
  // "Quanta IVA ho pagato?" - "e il resto?" has still to be paid.
  if (!restSaid.test(said) || (said.endsWith("resto") && last.state === "paid" && isOfTaxes(last))) return undefined;
  // "Di cui scaduto?" - "e il resto per quando?" isn't due yet.
  if (last.state === "late" && last.ask !== "whether" && said.includes("resto"))
    return { ...last, state: "open", ask: said.includes("quando") ? "when" : "amount", time: fromToday() };
  // Whether he has paid or not, he was told.
  const state = last.state === "paid" && !isOfTaxes(last) ? undefined : last.state;
  const apart: Query = { ...last, state, ask: "amount", first: undefined, per: undefined };
  const all = said.endsWith("tasse") ? without(last, "kind", "matter", "instalment") : widened(last);
  if (all ?? last.state === "late") return { ...(all ?? { ...last, state: "open", ask: "amount" }), apart };
  const isToPay = last.state === "open" && last.rows.join() === "purchases";
  return isToPay ? { rows: ["taxes"], state: "open", ask: last.ask } : undefined;
};

/** "Quando devo pagare l'IVA?" - "e dopo?", "e la prossima?" goes on from the day that was told. */
const afterThat: Rule = (said, asked, spoken, sentence) => {
  // "Verso l'IVA ogni mese o ogni trimestre?" - "e la prossima?" is the next VAT.
  const isOfRhythm = asked.rows.join() === "companies" && asked.ask.includes("vatRhythm");
  const last: Query = isOfRhythm
    ? { rows: ["taxes"], state: "late", ask: "when", only: { company: asked.only?.company, kind: ["iva"] } }
    : asked;
  const { state, only: { matter: [part] = [] } = {}, time } = last;
  const isNext =
    /^(?:poi|(?:(?:la|lo|il|quell[ao]) )?(?:dopo|prossim\w|successiv\w|seguente)(?: ancora| quando(?: \w+)?)?)$/;
  const [until = ""] = [spoken.named.due ?? "", time?.by === "due" ? time.periods.at(-1)!.to : ""].sort().reverse();
  const isAhead = until >= todayUtc() && state !== "paid";
  const isGone = state === "late" || state === "paid" || part === "saldo";
  if (!isNext.test(said) || !(isOfTaxes(last) || isOwed(last)) || !(isAhead || isGone)) return undefined;
  // "Cosa scade questa settimana?" - "e la prossima?", but "e il prossimo?" is the next month.
  const [{ from, to } = { from: "", to: "" }] = (time?.by === "due" && !last.first && time.periods) || [];
  if (
    from &&
    from < to &&
    /^(?:la|quella) /.test(said) === daysBetween(from, to) < 7 &&
    /^(?:la|il|quell\w) /.test(said)
  )
    return { ...last, time: { periods: [shifted({ from, to }, 1)], by: "due" } };
  const same = without(last, "document", "instalment", ...(part === "secondo" ? (["matter", "kind"] as const) : []));
  const next: Query = { rows: last.rows, only: same.only, state: "open", ask: "when", first: rest };
  if (!isAhead) return ofInstalments(next, sentence, spoken);
  return { ...next, time: { periods: [{ from: addDaysIso(until, 1), to: "" }], by: "due" } };
};

/** What was asked of some rows, asked of others: what is owed is owed, and of what was paid the money has moved. */
function askedOf(rows: RowKind, last: Query, whom?: QueryFilter): Query {
  const { state = isOfTaxes(last) ? "open" : undefined, ask, time } = last;
  const only = { company: last.only?.company, ...whom };
  const moved = state === "paid" && ask !== "whether" && movedFor[rows];
  if (moved) return { rows: [moved], ask, only, time: time && { ...time, by: "own" } };
  return { rows: [rows], state, ask, only, time: time?.by === "due" ? time : undefined };
}

const taxSaid = /^(?:(?:l|la|le|i|gli|di|per|il) )*(?:(iva|ires|irap|irpef|inps|inail|ritenute)|(secondo) acconto)$/;

/** "Quando devo pagare l'IVA?" - "e l'IRES?", "e il secondo acconto?" */
const ofTax: Rule = (said, last) => {
  const [isSaid, tax, part] = taxSaid.exec(said) ?? [];
  const only: QueryFilter = { kind: tax ? [tax as Kind] : undefined, matter: part ? [part] : undefined };
  const isOfDay = last.rows.join() === "purchases" && last.state === "open" && last.ask === "when";
  if (!isSaid || !(isOfTaxes(last) || isOfDay)) return undefined;
  if (isOfDay) return askedOf("taxes", last, only);
  const isOfYear = part !== undefined || incomeTaxes.includes(tax as Kind);
  const time = isOfYear && last.time?.by === "taxPeriod" ? undefined : last.time;
  return { ...last, only: { company: last.only?.company, ...only }, time };
};

/** After taxes: "e i clienti?", "e ai fornitori?", "e Rossi?"; after what others owe: "e noi?" */
const ofOthers: Rule = (said, last, _, sentence) => {
  const other = otherSide[last.rows.join() as RowKind];
  if (other && last.state && /^(?:noi|loro a noi|noi a loro)$/.test(said))
    return { ...askedOf(other, last, said === "noi" ? {} : { party: last.only?.party }), per: last.per };
  if (!isOfTaxes(last)) return undefined;
  const [, side] = /^(?:a|da|co)?i (clienti|fornitori)$/.exec(said) ?? [];
  if (side) return askedOf(side === "clienti" ? "sales" : "purchases", last);
  const [named] = sentence.parties as [Counterparty, ...Counterparty[]][];
  if (!named || sentence.past || ownWords(sentence).length > 0) return undefined;
  const rows = named[0].kind === "cliente" ? "sales" : "purchases";
  // Of a lawyer there may be a tax.
  const isOfFee = last.only?.kind?.includes("ritenute") && rows === "purchases";
  return isOfFee ? undefined : askedOf(rows, last, { party: named.map(({ id }) => id) });
};

/** "Chi non ha ancora pagato?" - "quanto?" is asked of all of them, after a ranking of the first. */
const howMuch: Rule = (said, last, { named }) => {
  const { rows, per, first, only, value } = last;
  if (said === "senza iva" && rows.every((one) => traded.has(one))) return last;
  if (said !== "quanto" || !per || value || rows.some((one) => one !== "taxes" && !ofTrade.has(one))) return undefined;
  if (!first) return { ...last, ask: "amount" };
  const [month] = named.month ?? [];
  const own: Query = { ...last, ask: "amount", per: undefined, first: undefined };
  const whom = per === "party" || per === "company" ? named[per]?.slice(0, 1) : undefined;
  if (whom?.length) return { ...own, only: { ...only, [per]: whom } };
  return per === "month" && month ? { ...own, time: { periods: [monthOf(month)], by: "own" } } : undefined;
};

const isLeft =
  /^(?:(?:dopo|poi|alla fine|in banca|sul conto) )*(?:quanto|cosa|che) (?:mi|ci|gli|le) (?:rest|riman|rimarr|avanz)\w+(?: (?:dopo|poi|alla fine|sul conto|in banca|in cassa|in mano|in tasca))*$/;

/** "Cosa devo pagare questa settimana?" - "e sul conto?" - "quanto mi resta?" What is in the bank less just that. */
const leftOncePaid: Rule = (said, _, { toPay }) =>
  toPay && isLeft.test(said) ? { ...toPay, rows: ["money", ...toPay.rows] } : undefined;

/** "Chi non mi ha mandato i documenti?" - "era per quando?", "chi è in ritardo con l'IVA?" - "da quando?" Each has its day. */
const daysOfAll: Rule = (said, { rows, state, only }, { named }) => {
  const isAsked =
    /^(?:era(?:no)? per quando|per quando era(?:no)?|(?:entro )?quando scadeva(?:no)?|da quando|(?:di )?(?:che|quale) mese)$/;
  if (!isAsked.test(said) || (named.company?.length ?? 0) < 2) return undefined;
  if (rows.join() === "taxes" && state === "late") return { rows, state, ask: "when", only };
  return rows.join() === "requests" && said !== "da quando" ? { rows, state, ask: ["dueDate"], only } : undefined;
};

const muchThen = /^quanto? (?:(era|erano|fu|stat[oa])|(?:rest|manc|tocc|dev)\w+(?: \w+)?)$/;

/**
 * "Quanta IVA devo pagare?" - "e ad aprile quant'era?" is the one of April, whether it is paid or not. "Chi non ha pagato
 * l'acconto IVA?" - "a Rossi quanto tocca?" is his advance, "e a gennaio quanto restava?" what December's has left.
 */
const muchOfTax: Rule = (_, last, { named }, sentence) => {
  const { companies, parties, past } = sentence;
  const [isAsked, was] = muchThen.exec(ownWords(sentence).join(" ")) ?? [];
  const isOfAdvance = /^(?:acconto|secondo)$/.test(last.only?.matter?.[0] ?? "");
  const isOther = parties.length === 0 && (past !== undefined || companies.length > 0);
  const isLater = !past || past.period.from > (named.period?.[1] ?? "");
  if (!isAsked || !isOfTaxes(last) || !isOther || !(was || (isOfAdvance && isLater))) return undefined;
  const company = some(companies.map(({ id }) => id)) ?? last.only?.company;
  const matter = was || !past ? last.only?.matter : undefined;
  const time = past ? { periods: periodsOf(past), by: was ? ("taxPeriod" as const) : ("due" as const) } : last.time;
  const only = { ...last.only, company, matter };
  return { rows: last.rows, state: was ? undefined : "open", ask: "amount", only, time };
};

/** "L'acconto IVA l'avevo versato?" - "e il resto quando l'ho saldato?" An advance leaves the rest of its own period. */
const restOfAdvance: Rule = (said, { rows, only }, { named }, { plain }) => {
  const [from, to] = named.period ?? [];
  const isAsked =
    /\b(?:il (?:resto|rimanente|saldo)|la differenza)\b(?! (?:de|tra|fra|con))/.test(said) && rows.join() === "taxes";
  if (!isAsked || only?.matter?.[0] !== "acconto" || !from || !to) return undefined;
  const isPaid = isOver(plain);
  // Its own amount is told with its day: what the period came to has the advance.
  const asked = isPaid || said.includes("quando") ? "when" : "amount";
  const ask = /\bquan/.test(said) ? asked : "whether";
  const time = { periods: [{ from, to }], by: "taxPeriod" as const };
  return { rows, state: isPaid ? "paid" : "open", ask, only: { ...only, matter: undefined }, time };
};

const before =
  /^(?:quando (?:\w+ ){0,4})?(quell[aeio]|la volta) (?:(?:di|sull\w+ \w+) )?(?:prima|scorsa|precedent[ei])(?: invece)?(?: quando\b.*)?$/;

/** "La ritenuta l'ho versata?" - "e quelle di prima quando?" are all before, "quella di prima" and "la volta scorsa" one. */
const allBefore: Rule = (said, { rows, state, ask, only, time, first }, { named }) => {
  const [, which = ""] = before.exec(said) ?? [];
  const isOfBill = state && only && named.document?.length === 1 && rows.every((kind) => traded.has(kind));
  const isOne = which === "la volta" || (/[ao]$/.test(which) && (isOfBill || only?.kind?.join() === "ritenute"));
  if (isOne ? first : !/[ei]$/.test(which) || state !== "paid" || only?.document) return undefined;
  const [from = "", to = ""] = named.period ?? [];
  const [asked] = time?.periods ?? [];
  // Contributions are owed for a year, and paid in parts; where several were told, they are meant.
  const isOfYear = isYear({ from, to });
  const [begins, by] = from && !isOfYear ? [from, "taxPeriod" as const] : [asked?.from, isOfYear ? "own" : time?.by];
  const until = begins && by ? { periods: [{ from: "", to: addDaysIso(begins, -1) }], by } : ever;
  const newest = { which: "last", of: "date", after: until === ever ? 1 : undefined } as const;
  const own = { rows, only: { ...only, document: undefined }, time: until, first: newest };
  if (isOne) return rows.join() === "taxes" ? { ...own, state: "paid", ask: "when" } : { ...own, state, ask };
  const found = first?.which === "last" ? { first: { ...first, after: 1, count: 5 } } : { time: until };
  return { rows, state, ask: said.includes("quando") ? "when" : ask, only, ...found };
};

/** "Sei sicuro che ci hai messo anche la fattura di Rossi?" */
const isAdded =
  /^(?:c|dentro|rientra|tenuto|(?:contat|conteggiat|mess|inclus|compres|considerat|calcolat|inserit|sommat|aggiunt)[oaie])$/;
const besideAdded =
  /^(?:sei|sicur[oa]|li|cifra|somma|totale|importo|iva|che|c[ei]|l[oi]|tu|no|non|si|o|gia|pure|tra|fra|hai|avete|sono|conto|fattur[ae])$/;

/**
 * "Quanto ho speso a maggio?" - "Rossi l'hai contato?", "c'è dentro l'affitto?" is asked of what that figure is made of, VAT
 * of its invoices.
 */
const addedThere: Rule = (_, last, { named }, sentence, things) => {
  const { rows, ask, only, time, within = last } = last;
  const [matter] = thingsIn(sentence, things);
  const [party, company] = [sentence.parties.flat(), sentence.companies].map((all) => some(all.map(({ id }) => id)));
  const ofThing = matter?.[0]?.split(" ") ?? [];
  const said = ownWords(sentence).filter((word) => !besideAdded.test(word) && !ofThing.includes(word));
  if (said.length === 0 || !said.every((word) => isAdded.test(word))) return undefined;
  const [isOfTrader, isOfAny] = [party ?? matter, party ?? matter ?? company];
  // "Quanta IVA devo pagare?" - "lì dentro c'è anche ottobre?"
  const month = !isOfAny && isOfTaxes(last) && ask === "amount" && sentence.past;
  if (month) return { rows, ask, only, time: { periods: periodsOf(month), by: "taxPeriod" }, within };
  // "Quanto mi deve Bianchi?" Nobody else is in that.
  if (!isOfAny || (ask !== "whether" && ((party && only?.party) ?? (company && only?.company)))) return undefined;
  const [from, to] = named.period ?? [];
  const ofVat = isOfTaxes(last) && only?.kind?.includes("iva") && from && to ? [{ from, to }] : undefined;
  const isOfBoth = isOfTrader && (ofVat ?? rows.join() === "result");
  if (isOfTrader && !isOfBoth && !rows.every((one) => traded.has(one))) return undefined;
  // "E l'affitto l'hai contato?" Whoever was asked about before isn't meant any more.
  const before = ask === "whether" ? { ...only, party: undefined, matter: undefined } : only;
  const about = JSON.parse(JSON.stringify({ party, company, matter })) as QueryFilter;
  if (!isOfBoth) return { rows, state: last.state, ask: "whether", only: { ...before, ...about }, time };
  const both = { ...before, ...about, kind: undefined };
  const then = ofVat ? { periods: ofVat, by: "own" as const } : time;
  return { rows: ["sales", "purchases"], ask: "whether", only: both, time: then };
};

/** "Cosa devo versare il 20?" - "e se lo pago il 10 settembre?" is what it costs by then. */
const paidLater: Rule = (said, { rows, state, only, time }, _, sentence) => {
  const { paidOn, daysLate } = latePayment(sentence);
  const isAsked = ifPaid.test(said) && (paidOn ?? daysLate);
  if (!isAsked || !rows.includes("taxes") || state === "paid") return undefined;
  return { rows: ["taxes"], state: state ?? "open", value: "lateCost", ask: "amount", only, time, paidOn, daysLate };
};

const gap = /\b(?:quanto|differenza)\b.* (?:(miglior|peggior)\w+|second\w)\b/;

/** "Il mese più fiacco?" - "di quanto sotto a quello migliore?" Both were told: one is held against the other. */
const toOtherMonth: Rule = (said, { rows, only, time, per, first }, { named: { month: [told, ...others] = [] } }) => {
  const [isAsked, end] = gap.exec(said) ?? [];
  const isOfEnd = end && first?.which === (end === "miglior" ? "least" : "most");
  const other = isOfEnd ? others.findLast((month) => month < todayUtc().slice(0, 7)) : end ? undefined : others[0];
  if (!isAsked || per !== "month" || !told || !other) return undefined;
  const when = { periods: [monthOf(told)], by: time?.by ?? "own" };
  return { rows, ask: "amount", only, time: when, against: { time: monthOf(other) } };
};

const balance =
  /^(?:\w+ ){0,4}differenza$|^siamo (?:sotto|sopra|in (?:rosso|perdita|attivo|pari))$|^(?:cosa|quanto) .*\b(?:rest|riman|rimast|avanz)\w+$|^(?:e )?(?:uscit|entrat)o (?:di )?piu\b/;

/** "Quanto è entrato a maggio?" - "e quanto è uscito?" - "quindi siamo sotto?" One is held against the other. */
const ofBothSides: Rule = (said, { rows: [row, other], state, only, time }, { earlier }) => {
  const isOther =
    earlier?.rows.join() === (otherSide[row!] ?? "") &&
    JSON.stringify([earlier?.only, earlier?.time]) === JSON.stringify([only, time]);
  if (!balance.test(said) || state || !(isOther || other === "payments")) return undefined;
  return { rows: movedFor[row!] ? ["result"] : ["collections", "payments"], ask: "amount", only, time };
};

const ofRefusal = /\b(?:perche|come mai)\b.*\b(?:hanno|stata) (?:scart|rifiut|respin)\w+$/;

/** "Perché l'hanno rifiutata?" Of several that were told the first may be a draft. */
export function whyRefused({ plain, words }: Sentence, { named, company }: Spoken): Query | undefined {
  if (!ofRefusal.test(plain) || words.some((word) => isMark(word) || isTime(word))) return undefined;
  const document = named.document?.length === 1 && named.state?.includes("refused") ? named.document : undefined;
  return { rows: ["sales"], state: "refused", ask: "why", only: { company, document } };
}

/** "Chi non ha pagato l'IVA?" - "e tra i mensili?" is asked of those alone, "e contando anche i mensili?" of all. */
const ofSuch: Rule = (said, { only, ...last }) => {
  const [, name = ""] = /^(?:(?:tra|fra|solo|per) )?(?:i )?(mensil|trimestral|forfettar)i$/.exec(said) ?? [];
  const areAdded = /\b(?:anche|pure|compresi|con) (?:i )?(?:mensil|trimestral)i\b/.test(said);
  const others = only?.kind?.filter((one) => !/^(?:mens|trim|forf)/.test(one)) ?? [];
  if (areAdded && others.length > 0) return { ...last, only: { ...only, kind: others } };
  if (!name || last.rows[0] === "companies") return undefined;
  const kind: Kind[] = [...others, name === "forfettar" ? "forfettario" : (`${name}e` as Kind)];
  return { ...last, only: { ...only, company: undefined, party: undefined, without: undefined, kind } };
};

/** "Di chi mi posso fidare di più?" - "e di chi meno?", "e il meno?" is the other end of what was told. */
const otherEnd: Rule = (said, { first, ...last }, { text }) => {
  const [, way] =
    /^(?:(?:d[ia]|a|su|con) )?(?:chi|qual\w*|il|la)(?: (?:e|il|la|mi|ci|di))* (piu|meno|meglio|peggio)$/.exec(said) ??
    [];
  const isOfEnd = first && /^(?:most|least)$/.test(first.which) && first.of !== "date";
  // "Chi paga puntuale e chi no?" - "di quanti giorni sfora?" is no punctual one.
  const isLate = first?.which === "least" && first.of === "days" && /^di quant\w+ (?:giorni )?sfora\b/.test(said);
  if (!isOfEnd || !(isLate || (way && !text.split(" ").includes(way)))) return undefined;
  return { ...last, first: { which: first.which === "most" ? "least" : "most", of: first.of } };
};

const rules: readonly Rule[] = [
  restOfAdvance,
  ...[inAll, theRest, afterThat, ofTax, ofOthers, howMuch, ofBothSides],
  ...[otherEnd, ofSuch, toOtherMonth, paidLater, leftOncePaid, daysOfAll, muchOfTax, allBefore, addedThere],
];

/** What is asked for, where the words alone don't say it and what was told does. */
export function anotherSide(sentence: Sentence, spoken: Spoken, things: readonly string[][]): Query | undefined {
  const query = lastAsked(spoken);
  if (!query || spoken.section) return undefined;
  const said = sentence.plain
    .replace(/^(?:(?:e|ed|ma|ok|quindi|allora|dunque|poi|invece) )+/, "")
    .replace(/ (?:invece|vero|allora|no|giusto)$/, "");
  for (const rule of rules) {
    const asked = rule(said, query, spoken, sentence, things);
    if (asked) return tidy(asked);
  }
  return undefined;
}

/** Without parts that are empty. */
function tidy(query: Query): Query {
  const { only, ...others } = JSON.parse(JSON.stringify(query)) as Query;
  return Object.keys(only ?? {}).length > 0 ? { ...others, only } : others;
}

const ofAnyone =
  /\b(?:chi|qual[ei]|client[ei]|aziend[ae]|ditt[ae]|nessuno|qualcuno|tutt[ie]|altr[ie]|loro|studio|nostr[ie])\b/;
const ofThem = /^(?:e |ma )?(?:(?:quant\w|cosa|quando) (?:\w+ )?)?(?:\w+[ao]n+o|devono)\b/;
const ofAllTaxes = /\b(?:tass\w+|impost\w+|f24|tribut\w+|altr\w|tutt\w|total\w+|scadenz\w+)\b/;

/**
 * What isn't said anew stays as it was: of the client who was named, until another is or all are asked for ("a dicembre
 * altro?"), of those who were listed ("chi liquida ogni tre mesi?" - "e quanto versano lunedì?"), of the same tax, and without
 * what was left out.
 */
export function stillOfSame(query: Query, { plain, companies, parties, words }: Sentence, spoken: Spoken): Query {
  const { query: before, named, section } = spoken;
  const { rows, state, ask, only = {}, per, time } = query;
  const isOpen = !(only.company ?? only.party ?? only.document) && companies.length + parties.length === 0;
  if (!before) return query;
  // "Quanto ha fatturato Rossi?" - "chi di più?"
  if (per === "company" && query.first && companies.length === 0 && only.company?.length === 1)
    return tidy({ ...query, only: { ...only, company: undefined } });
  const isOfList = before.rows.join() === "companies" || (before.per === "company" && !before.first);
  const areListed = isOfList && (before.only ?? before.state ?? before.time) && ofThem.test(plain);
  if (isOpen && areListed && named.company && !ofAnyone.test(plain))
    return { ...query, only: { ...only, company: named.company } };
  if (section || String(before.rows) !== String(rows)) return query;
  // "Chi ci deve dei soldi?" - "quando scade?" Of a few each has his day; otherwise their names say nothing more.
  const areAll = (key: "party" | "company") =>
    (named[key]?.length ?? 0) > 1 && String(only[key] ?? named[key]) === String(named[key]) && !before.only?.[key];
  const isNoWider = isOwed(before) && (state === "late" || state === before.state);
  const isOfSame = isNoWider && !before.first && !before.time && !time;
  const isNamed = (key: "party" | "company") =>
    !(isOfSame && areAll(key) && String(before.only?.kind) === String(only.kind));
  const areFew = ask === "when" && !query.first && traded.has(rows[0]!) && (named.party?.length ?? 6) < 6;
  const isNarrower = only.kind ?? only.matter ?? only.party ?? only.document ?? only.instalment;
  const isWithout = !isNarrower && before.state === state && !/\b(?:tutt|total)/.test(plain);
  const isOfClient = before.only?.company?.length === 1 && isOpen && !ofAnyone.test(plain);
  // "Quanto mi deve Rossi?" - "la rata di giugno?", "devo ancora pagare la luce?" - "a chi?"
  const isPart =
    isOpen && !isNarrower && !per && /^(?:e |ma )*(?:l[ae]|il|quell\w) /.test(plain) && !ofAnyone.test(plain);
  const isOfWhom = /^(?:e )?d?a chi$/.test(plain) && !isNarrower;
  const isOfTax = isOfTaxes(query) && !isNarrower && words.length < 6 && !ofAllTaxes.test(plain);
  // "Quanta IVA devo pagare?" - "l'ho già pagata?" is asked of that which was told, and of none before it.
  const isOfTold = isOfTaxes(query) && state === "paid" && before.state === "open" && !time && named.due;
  const { company, except, kind, matter } = before.only ?? {};
  // "Quanto ho speso di siringhe?" - "è pagata?" Only one bill was told.
  const isOfOne = isOpen && /^(?!.*\b(?:chi|tutt\w+)\b).*\bpag\w+$/.test(plain) && words.length < 4;
  const kept: QueryFilter = {
    ...(isOfOne && ask === "whether" && named.document?.length === 1 && { document: named.document }),
    party: isNamed("party") ? only.party : areFew ? named.party : undefined,
    ...(isPart && words.length < 6 && before.only?.party && { party: before.only.party }),
    company: isOfClient ? company : isNamed("company") ? only.company : undefined,
    ...(isWithout && except && { except }),
    ...((isOfTax || isOfWhom) && { kind, matter }),
  };
  const due = isOfTold && { periods: [{ from: isOfTold, to: isOfTold }], by: "due" as const };
  const ofAll = isOfClient && per === "company" ? undefined : per;
  return tidy({ ...query, per: ofAll, only: { ...only, ...kept }, ...(due && { time: due }) });
}

/** A time that nobody says anew is the one before, as what is asked now has it. */
export function timeKept(query: Query, { past, plain, words }: Sentence, spoken: Spoken): Partial<Query> {
  const { query: asked, named, section } = spoken;
  const before = lastAsked(spoken);
  const { rows, state, only, first, time } = query;
  const isOfTrade = rows.every((one) => ofTrade.has(one)) && !isOwed(query);
  if (past || !before?.time || section || !isOfTrade) return {};
  const [[month], [who]] = [named.month ?? [], named.party ?? []];
  const isOfMonth = month !== undefined && before.per === "month";
  // "Chi è il cliente migliore?" - "quante fatture?" is asked of the time in which he was the best.
  const isOfBest = !asked!.time && before.per === "party" && who !== undefined && only?.party?.join() === who && !state;
  const isMore = /^e (?:quanto )?(?:(?:ho|abbiamo|ha|hanno) )?\w+[aiu]to$/.test(plain);
  const isKept = time ? time.periods === before.time.periods : isMore || isOfBest || (isOfMonth && words.length < 4);
  if (!isKept) return {};
  // "In che mese ho speso di più?" - "per cosa?", "e incassato?"
  if (isOfMonth && before.first && !first)
    return { time: { periods: [monthOf(month)], by: "own" }, per: query.per === "month" ? undefined : query.per };
  const hasBegun = before.time.periods.every(({ from }) => from && from <= todayUtc());
  return hasBegun ? { time: { ...before.time, by: "own" } } : {};
}
