import { addDaysIso, daysBetween, todayUtc } from "../../../../shared/dates";
import { ever, type Period, type Query } from "../query";
import { ownWords } from "./again";
import { ifPaid, latePayment, ofInstalments } from "./due";
import { isMark, isTime } from "./names";
import { isYear } from "./periods";
import type { Sentence } from "./sentence";
import type { Spoken } from "./spoken";
import { thingsIn } from "./things";
import { around } from "./time-forms";
import { isOver } from "./times";
import { periodsOf, some, traded } from "./values";

// A few words that name nothing themselves ask for another side of what was told just before, whatever that was.

type Rule = (
  said: string,
  last: Query,
  spoken: Spoken,
  sentence: Sentence,
  things: readonly string[][],
) => Query | undefined;

const isLeft =
  /^(?:(?:dopo|poi|alla fine|in banca|sul conto) )*(?:quanto|cosa|che) (?:mi|ci|gli|le) (?:rest|riman|rimarr|avanz)\w+(?: (?:dopo|poi|alla fine|sul conto|in banca|in cassa|in mano|in tasca))*$/;

/** "Cosa devo pagare questa settimana?" - "e sul conto?" - "quanto mi resta?" What is in the bank less just that. */
const leftOncePaid: Rule = (said, _, { toPay }) =>
  toPay && isLeft.test(said) ? { ...toPay, rows: ["money", ...toPay.rows] } : undefined;

/** "Chi non mi ha mandato i documenti?" - "era per quando?" Of several papers each has its day. */
const daysOfAll: Rule = (said, { rows, state, only }, { named }) => {
  const isAsked = /^(?:era(?:no)? per quando|per quando era(?:no)?|(?:entro )?quando scadeva(?:no)?)$/.test(said);
  const areSeveral = rows.join() === "requests" && (named.company?.length ?? 0) > 1;
  return isAsked && areSeveral ? { rows, ...(state && { state }), ask: ["dueDate"], ...(only && { only }) } : undefined;
};

/** "Quanto ho fatto ad agosto?" - "e di scontrini?", "solo le fatture?" */
const ofOneKind: Rule = (said, last) => {
  const [, kind] =
    /^(?:sol[oi] )?(?:(?:d|co|su|da|in|per)\w* )?(?:gli |i |le )?(scontrini|corrispettivi|fatture)$/.exec(said) ?? [];
  const isSold = last.rows.every((one) => one === "sales" || one === "collections") && !last.state && !last.value;
  return kind && isSold
    ? { ...last, only: { ...last.only, kind: [kind === "fatture" ? "invoice" : "receipt"] } }
    : undefined;
};

/** "L'affitto è aumentato?" - "e in un anno quanto fa in più?" That is told beside what it costs more each time. */
const inAYear: Rule = (said, last) =>
  last.against &&
  last.only?.matter &&
  /^(?:in|all) (?:un )?anno (?:quanto|quant) (?:e|fa|fanno|sono|viene)(?: (?:in|di) piu)?$/.test(said)
    ? last
    : undefined;

/** "È stato pagato l'affitto?" - "con quanti giorni di ritardo?" What is paid is late no more, but was. */
const delayOf: Rule = (said, { first: _, per: _per, ...last }, { named }) => {
  const isAsked =
    /^(?:con |di )?quant[oi] (?:giorni )?(?:(?:di |in )?ritardo|dopo(?: la scadenza)?|oltre la scadenza)$/.test(said);
  const isPaid = last.state === "paid" && named.state?.length === 0;
  return isAsked && isPaid ? { ...last, state: "delayed", ask: "whether" } : undefined;
};

/**
 * "Quanta IVA devo pagare il 16?" - "e ad aprile quant'era?" is the one of April, whether it is paid or not. "L'acconto l'ha
 * versato?" - "e quello di Rossi di quanto era?" is his advance.
 */
const taxThen: Rule = (_, { rows, only, time }, __, sentence) => {
  const { past, companies, parties } = sentence;
  const isAsked = /^quanto? (?:era|erano|fu|stat[oa])$/.test(ownWords(sentence).join(" ")) && parties.length === 0;
  if (!isAsked || rows.join() !== "taxes" || !(past || companies.length > 0)) return undefined;
  const whose = companies.length > 0 && { company: companies.map(({ id }) => id) };
  const when = past ? { periods: periodsOf(past), by: "taxPeriod" as const } : time;
  return { rows, ask: "amount", ...((only || whose) && { only: { ...only, ...whose } }), ...(when && { time: when }) };
};

const isOwed = /^quanto? (?:rest|manc|tocc|dev)\w+(?: \w+)?$/;

/**
 * "Chi non ha pagato l'acconto IVA?" - "a Rossi quanto tocca?" is asked of his advance, not of all that he owes, and "e a
 * gennaio quanto restava?" of what December's has left.
 */
const afterAdvance: Rule = (_, { rows, only, time }, { named }, sentence) => {
  const { companies, past, due } = sentence;
  const isOfAdvance = rows.join() === "taxes" && /^(?:acconto|secondo)$/.test(only?.matter?.[0] ?? "");
  if (!isOfAdvance || !isOwed.test(ownWords(sentence).join(" "))) return undefined;
  const until = named.period?.[1] ?? time?.periods[0]?.to ?? "";
  const rest = [past, due].find((one) => one && one.period.from > until && daysBetween(until, one.period.from) < 92);
  if (past && !rest) return undefined;
  const company = some(companies.map(({ id }) => id)) ?? only?.company ?? named.company;
  const when = rest ? { periods: periodsOf(rest), by: "due" as const } : time;
  return {
    ...{ rows, state: "open", ask: "amount" },
    only: { ...only, ...(company && { company }), ...(rest && { matter: undefined }) },
    ...(when && { time: when }),
  };
};

/** "Quante rate ho pagato?", "l'IVA di marzo l'ho versata?" - "e la prossima?" is still to be paid. */
const nextTax: Rule = (said, { rows, state, only }, spoken, sentence) => {
  const isAsked = /^(?:la |quella )?(?:prossima|successiva|dopo)(?: quando(?: \w+)?)?$/.test(said);
  if (!isAsked || rows.join() !== "taxes" || (state !== "paid" && only?.matter?.[0] !== "saldo")) return undefined;
  const first = { which: "next", of: "date" } as const;
  return ofInstalments({ rows, state: "open", ask: "when", ...(only && { only }), first }, sentence, spoken);
};

/** "L'acconto IVA l'avevo versato?" - "e il resto quando l'ho saldato?" An advance leaves the rest of its own period. */
const restOfAdvance: Rule = (said, { rows, only }, { named }, { plain }) => {
  const [from, to] = named.period ?? [];
  const isAsked = /\bil (?:resto|rimanente|saldo)\b(?! de)/.test(said);
  if (!isAsked || rows.join() !== "taxes" || only?.matter?.[0] !== "acconto" || !from || !to) return undefined;
  const isPaid = isOver(plain);
  // Its own amount is told with its day: what the period came to has the advance.
  const asked = isPaid || said.includes("quando") ? "when" : "amount";
  return {
    rows,
    state: isPaid ? "paid" : "open",
    ask: /\bquan/.test(said) ? asked : "whether",
    only: { ...only, matter: undefined },
    time: { periods: [{ from, to }], by: "taxPeriod" },
  };
};

/** "La ritenuta l'ho versata?" - "e quelle di prima quando?" These are all before, not only the one next to it. */
const allBefore: Rule = (said, { rows, state, ask, only, time, first }, { named }) => {
  const isAsked =
    /^(?:quando (?:\w+ ){0,4})?quell[ei] (?:(?:di|sull\w+ \w+) )?(?:prima|precedenti)(?: quando\b.*)?$/.test(said);
  if (!isAsked || state !== "paid" || only?.document) return undefined;
  const [from = "", to = ""] = named.period ?? [];
  const [asked] = time?.periods ?? [];
  // Contributions are owed for a year, and paid in parts; where several were told, they are meant.
  const isOfYear = isYear({ from, to });
  const [begins, by] = from && !isOfYear ? [from, "taxPeriod" as const] : [asked?.from, isOfYear ? "own" : time?.by];
  const until = begins && by ? { periods: [{ from: "", to: addDaysIso(begins, -1) }], by } : ever;
  const which = first?.which === "last" ? { first: { ...first, after: 1, count: 5 } } : { time: until };
  return { rows, state, ask: said.includes("quando") ? "when" : ask, ...(only && { only }), ...which };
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
  const { rows, state, ask, only, time, within = last } = last;
  const [thing = []] = thingsIn(sentence, things);
  const ofThing = thing[0]?.split(" ") ?? [];
  const [party, company] = [sentence.parties.flat(), sentence.companies].map((all) => some(all.map(({ id }) => id)));
  const said = ownWords(sentence).filter((word) => !besideAdded.test(word) && !ofThing.includes(word));
  if (said.length === 0 || !said.every((word) => isAdded.test(word))) return undefined;
  const matter = some(thing);
  // "Quanta IVA devo pagare?" - "lì dentro c'è anche ottobre?"
  const month = !(party ?? company ?? matter) && rows.join() === "taxes" && ask === "amount" && sentence.past;
  if (month) return { rows, ask, ...(only && { only }), time: { periods: periodsOf(month), by: "taxPeriod" }, within };
  // "Quanto mi deve Bianchi?" Nobody else is in that.
  const isOfOther = ask !== "whether" && ((party && only?.party) ?? (company && only?.company));
  if (!(party ?? company ?? matter) || isOfOther) return undefined;
  const [from, to] = named.period ?? [];
  const ofVat = rows.join() === "taxes" && only?.kind?.includes("iva") && from && to;
  const isOfBoth = (party ?? matter) && (ofVat || rows.join() === "result");
  if ((party ?? matter) && !isOfBoth && !rows.every((one) => traded.has(one))) return undefined;
  const when = isOfBoth && ofVat ? { periods: [{ from, to }], by: "own" as const } : time;
  return {
    rows: isOfBoth ? ["sales", "purchases"] : rows,
    ...(state && !isOfBoth && { state }),
    ask: "whether",
    only: {
      ...only,
      // "E l'affitto l'hai contato?" Whoever was asked about before isn't meant any more.
      ...(ask === "whether" && { party: undefined, matter: undefined }),
      ...(party && { party }),
      ...(company && { company }),
      ...(matter && { matter }),
      ...(isOfBoth && { kind: undefined }),
    },
    ...(when && { time: when }),
  };
};

/** "Cosa devo versare il 20?" - "e se lo pago il 10 settembre?" is what it costs by then. */
const paidLater: Rule = (said, { rows, state, only, time }, _, sentence) => {
  const { paidOn, daysLate } = latePayment(sentence);
  const isAsked = ifPaid.test(said) && (paidOn ?? daysLate);
  if (!isAsked || !rows.includes("taxes") || state === "paid") return undefined;
  const whatFor = { ...(only && { only }), ...(time && { time }) };
  return { rows: ["taxes"], state: state ?? "open", value: "lateCost", ask: "amount", ...whatFor, paidOn, daysLate };
};

const gap = /\b(?:quanto|differenza)\b.* (?:(miglior|peggior)\w+|second\w)\b/;

/** "Il mese più fiacco?" - "di quanto sotto a quello migliore?" Both were told: one is held against the other. */
const toOtherMonth: Rule = (said, { rows, only, time, per, first }, { named: { month: [told, ...others] = [] } }) => {
  const [isAsked, end] = gap.exec(said) ?? [];
  const isOfEnd = end && first?.which === (end === "miglior" ? "least" : "most");
  const other = isOfEnd ? others.findLast((month) => month < todayUtc().slice(0, 7)) : end ? undefined : others[0];
  if (!isAsked || per !== "month" || !told || !other) return undefined;
  const [own, against] = [told, other].map((month) => around(`${month}-01`, "mese")) as [Period, Period];
  const when = { periods: [own], by: time?.by ?? "own" };
  return { rows, ask: "amount", ...(only && { only }), time: when, against: { time: against } };
};

const ofRefusal = /\b(?:perche|come mai)\b.*\b(?:hanno|stata) (?:scart|rifiut|respin)\w+$/;

/** "Perché l'hanno rifiutata?" Of several that were told the first may be a draft. */
export function whyRefused({ plain, words }: Sentence, { named, company }: Spoken): Query | undefined {
  if (!ofRefusal.test(plain) || words.some((word) => isMark(word) || isTime(word))) return undefined;
  const document = named.document?.length === 1 && named.state?.includes("refused") ? named.document : undefined;
  return { rows: ["sales"], state: "refused", ask: "why", only: { company, document } };
}

/** "Una bolletta della luce non è arrivata, quale?" - "di solito di quant'è?" is asked of those that are there. */
const usualOfMissing: Rule = (said, { rows, state, only }) =>
  state === "missing" && only?.matter && /\b(?:di solito|normalmente|in genere|in media)\b/.test(said)
    ? { rows, ask: "average", only }
    : undefined;

/** "Qualche trimestrale è indietro con l'IVA?" - "e contando anche i mensili?" is asked of either. */
const ofAllPayers: Rule = (said, last) => {
  const kind = last.only?.kind?.filter((one) => one !== "mensile" && one !== "trimestrale");
  const areAdded = /\b(?:anche|pure|compresi|con) (?:i )?(?:mensil|trimestral)i\b/.test(said);
  return areAdded && kind?.length ? { ...last, only: { ...last.only, kind } } : undefined;
};

/** "Di chi mi posso fidare di più?" - "e di chi meno?", "e il meno?" is the other end of what was told. */
const otherEnd: Rule = (said, { first, ...last }, { text }) => {
  const [, way] =
    /^(?:(?:d[ia]|a|su|con) )?(?:chi|qual\w*|il|la)(?: (?:e|il|la|mi|ci|di))* (piu|meno)$/.exec(said) ?? [];
  const isOfEnd = first && /^(?:most|least)$/.test(first.which) && first.of !== "date";
  // "Chi paga puntuale e chi no?" - "di quanti giorni sfora?" is no punctual one.
  const isLate = first?.which === "least" && first.of === "days" && /^di quant\w+ (?:giorni )?sfora\b/.test(said);
  if (!isOfEnd || !(isLate || (way && !text.split(" ").includes(way)))) return undefined;
  return { ...last, first: { which: first.which === "most" ? "least" : "most", of: first.of } };
};

const rules: readonly Rule[] = [
  otherEnd,
  usualOfMissing,
  ofAllPayers,
  toOtherMonth,
  paidLater,
  leftOncePaid,
  daysOfAll,
  ofOneKind,
  inAYear,
  delayOf,
  taxThen,
  afterAdvance,
  nextTax,
  restOfAdvance,
  allBefore,
  addedThere,
];

/** What is asked for, where the words alone don't say it and what was told does. */
export function anotherSide(sentence: Sentence, spoken: Spoken, things: readonly string[][]): Query | undefined {
  const { query, section } = spoken;
  if (!query || section) return undefined;
  const said = sentence.plain
    .replace(/^(?:(?:e|ed|ma|ok|quindi|allora|dunque|poi|invece) )+/, "")
    .replace(/ (?:invece|vero|allora|no|giusto)$/, "");
  for (const rule of rules) {
    const asked = rule(said, query, spoken, sentence, things);
    if (asked) return asked;
  }
  return undefined;
}
