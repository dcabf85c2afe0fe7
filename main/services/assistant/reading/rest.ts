import type { Query, RowKind } from "../query";
import type { Asked } from "./asked";
import type { Language } from "./language";
import { type Known, sentenceOf } from "./sentence";
import type { Spoken } from "./spoken";
import { leaving, thingsIn } from "./things";
import { periodsOf, some } from "./values";

// What is left of what is owed once something was named or told: "a parte l'IVA", "altri debiti?", "nient'altro?"

const clause =
  "(?:ho|abbiamo|ha|hanno|c['’]è|ci|devo|dobbiamo|deve|devono|sono|siamo|è|quant\\p{L}+|chi|cos\\p{L}+|che)";
const time = "(?:entro|quest[oa]|oggi|ad?|in|nel|per|da)";
const article = "(?<!\\s[eo])\\s+(?:il|lo|la|i|gli|le|l(?=['’]))";
const tax =
  "(?:a\\p{L}*['’ ])?(?:l['’]|(?:la|le|i) )?(?:iva|inps|inail|irpef|ires|irap|ritenut[ae]|tasse|contributi)(?!\\p{L}| d)";
const named = new RegExp(
  `(?<!\\p{L})${leaving}(?: contare| considerare)? (${tax}(?: e ${tax})*|.+?(?=[,?]|\\s+(?:${clause}|${time})(?!\\p{L})|${article}(?!\\p{L})|\\s*$))|(?<!\\p{L})((?:l['’])?iva) (?:esclusa|a parte)(?!\\p{L})`,
  "iu",
);

const taxes = /\b(?:iva|inps|inail|irpef|ires|irap|ritenut[ae])\b/g;
const allOf: [said: RegExp, rows: RowKind][] = [
  [/\b(?:tass[ae]|fisco|f24|stato|tributi)\b/, "taxes"],
  [/\b(?:fornitori|fatture)\b/, "purchases"],
];

/** "A parte l'IVA ho altro di scaduto?" What is left out, and the question without it. */
export function apartIn(question: string): { said: string; rest: string } | undefined {
  const [whole, ...said] = named.exec(question) ?? [];
  const rest = whole && question.replace(whole, " ").replace(/^[\s,]+/, "");
  return rest === undefined ? undefined : { said: said.join(""), rest };
}

/** "È pagata?" asks for the same. */
const isOwed = ({ rows, ask, state = rows.join() === "taxes" ? "open" : undefined }: Query) =>
  (state === "open" || state === "late" || (state === "paid" && ask === "whether")) &&
  rows.every((one) => one === "sales" || one === "purchases" || one === "taxes");

/** What is owed besides: nothing where it is asked of anything else, or nobody knows what is left out. */
export function besides(asked: Asked, said: string, known: Known, language: Language): Asked | undefined {
  if (asked.is !== "query" || !isOwed(asked.query)) return undefined;
  const sentence = sentenceOf(said, known, language);
  const { plain, past, parties, companies } = sentence;
  const whole = allOf.flatMap(([words, kind]) => (words.test(plain) ? kind : []));
  const rows = asked.query.rows.filter((one) => !whole.includes(one));
  // "Fatture senza IVA da pagare?"
  const ofTaxes = rows.includes("taxes") ? (plain.replace("contributi", "inps").match(taxes) ?? []) : [];
  const things = [...ofTaxes.map((one) => [one]), ...thingsIn(sentence, language.lexicon.things)];
  const whom = [...parties.flat(), ...companies].map(({ id }) => id);
  if (rows.length === 0 || whole.length + things.length + whom.length === 0) return undefined;
  const { doubt: _, ...sure } = asked;
  const query = { ...asked.query, rows };
  // "Oltre all'affitto di novembre": that of October may be late, too.
  if (past && things.length > 0) {
    const [of, by] = ofTaxes.length > 0 ? (["taxes", "taxPeriod"] as const) : (["purchases", "own"] as const);
    const only = { matter: things.flat() };
    const apart: Query = { rows: [of], ask: "amount", only, time: { periods: periodsOf(past), by } };
    return { ...sure, query: { ...query, apart } };
  }
  const only = { ...query.only, ...(whom.length > 0 && { without: whom }), except: some(things) };
  return { ...sure, query: { ...query, only } };
}

const other = /(?<!\b(?:l|gli|le|un|d) )\baltr[oaie]\b(?! (?:ieri|giorn|mes|ann|settiman|trimestr|volt))/;

/** "La luce è pagata?" - "ho altro di scaduto?" What was told isn't meant. */
export function besidesTold(asked: Asked, plain: string, { query: apart, section }: Spoken): Asked {
  const isOfOthers = asked.is === "query" && isOwed(asked.query) && !asked.query.only?.without && other.test(plain);
  return isOfOthers && apart && !section ? { ...asked, query: { ...asked.query, apart } } : asked;
}

const nothingElse =
  /^(?:(?:c e|ho) )?(?:(?:nient |nulla |null |qualcos |nessun |qualcun |dell )?altro|(?:oltre a|a parte) (?:quest|quell)\w*|sol(?:o|tanto) (?:quest|quell|lor|lu|le)\w*|(?:e )?tutto qui|e tutto|sono tutti)(?: (?:sei|ne|proprio|sicur[oa]|certo))*$/;

/**
 * "Ho tasse scadute?" - "solo quella?", "nient'altro?" Besides a single thing that is whatever is owed, besides somebody it
 * is the same of others.
 */
export function anythingElse(said: string, last: Query): Query | undefined {
  const { rows, state = "open", only = {}, time } = last;
  if (!nothingElse.test(said) || !isOwed(last)) return undefined;
  const isOfOthers = said.includes("un altro");
  const isOfOne =
    /altro|oltre|parte/.test(said) && (only.matter ?? only.party ?? only.document ?? only.kind) !== undefined;
  const isOfAny = isOfOne && !isOfOthers;
  return {
    rows: isOfAny && !rows.includes("sales") ? ["purchases", "taxes"] : rows,
    state: state === "paid" ? "late" : state,
    ask: "whether",
    only: isOfAny ? { company: only.company } : isOfOthers ? { ...only, party: undefined, company: undefined } : only,
    ...(time && !isOfAny && { time }),
    apart: last,
  };
}
