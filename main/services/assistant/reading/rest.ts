import { spokenNumber } from "../claims";
import type { Query } from "../query";
import type { Asked } from "./asked";
import { restSaid } from "./going-on";
import type { Language } from "./language";
import { isFirm, type Known, sentenceOf } from "./sentence";
import type { Spoken } from "./spoken";
import { leaving, thingsIn } from "./things";
import { ofTrade, some } from "./values";
import { plainText } from "./words";

// Who or what is left out: "a parte l'IVA", "oltre a loro", "gli altri", "nient'altro?"

/** What is said next: "a parte Rossi chi altro?", "senza l'affitto quanto spendo?", "oltre a questo entro marzo?" */
const next =
  "(?:ho|abbiamo|ha|hanno|c['’]è|ci|dev\\p{L}+|dobbiamo|aspett\\p{L}+|sono|siamo|è|quant\\p{L}+|chi|cos\\p{L}+|che|entro|quest[oa]|oggi|ad?|in|nel|per|da)(?!\\p{L})|(?<!\\s[eo]\\s)(?:il|lo|la|i|gli|le|l(?=['’]))(?!\\p{L})";
const named = new RegExp(`(?<!\\p{L})${leaving} (.+?)(?=[,?]|\\s+(?:${next})|\\s*$)`, "iu");
const among = /\bdi loro\b|\b(?:tra|fra|di) (questi)\b(?! (?:due|tre)\b)/i;
const nothingElse =
  /^(?:(?:e|ma|c e|ho) )*(?:(?:nient |qualcos )?altro|solo (?:quest|quell)\w+|tutto qui)(?: sei sicur[oa])?$/;
/** "E gli altri?", "e dagli altri clienti?" say nothing else: all the rest is as it was. */
const onlyOthers = /^(?:(?:e|ma|con|co|a|da|di|per|tutti) )*(?:(?:d?[ae]?gli|i) )?altri(?: clienti| fornitori)?$/;
const others =
  /\b(?:d?[ae]?gli altri|qualcun altro|altri (?:client|fornitor)\w+)\b(?! (?:mes|ann|giorn|soldi|cost|document|pagament))|\baltre (tasse)\b/;

/** Who or what is left out, or alone is meant, and the question without that. */
function saidIn(question: string): { said: string; rest: string; areMeant?: boolean } | undefined {
  const plain = plainText(question);
  if (nothingElse.test(plain)) return { said: "questo", rest: "" };
  const [those, areThese] = among.exec(question) ?? [];
  if (those) return { said: areThese ?? "loro", rest: question.replace(those, ""), areMeant: true };
  const [whole, said] = named.exec(question) ?? [];
  if (whole) return { said: said!, rest: question.replace(whole, " ").replace(/^[\s,]+/, "") };
  const [areOthers, areTaxes] = others.exec(plain) ?? [];
  return areOthers ? { said: areTaxes ? "questo" : "loro", rest: question } : undefined;
}

/** "Lui" is whoever was told last, "questi due" are the last two, "loro" all of them. */
function toldIn(plain: string, told: readonly string[]): string[] {
  const [isSaid, one, count = ""] = /\b(?:(lui|lei)|loro|(?:quest|quell)i(?: (due|tre))?)\b/.exec(plain) ?? [];
  return isSaid ? told.slice(0, one ? 1 : spokenNumber(count)) : [];
}

/** "È pagata?" asks for the same. */
const isOwed = ({ rows, ask, state = rows.join() === "taxes" ? "open" : undefined }: Query) =>
  (state === "open" || state === "late" || (state === "paid" && ask === "whether")) &&
  rows.every((one) => one === "sales" || one === "purchases" || one === "taxes" || one === "requests");

/** The question before, without what is left out now. */
function lastWithout(last: Query, whom: readonly string[], things: readonly string[], isAlone: boolean): Query {
  const { rows, state = "open", ask, time, only = {} } = last;
  const { company, party, kind = [], matter = [], document = [] } = only;
  const others = (ids?: string[]) => some(ids?.filter((id) => !whom.includes(id)));
  // "Chi versa l'IVA ogni mese?" - "gli altri quando la versano?"
  if (isAlone && rows.join() === "companies") return { rows, ask };
  // "Chi è in ritardo?" - "e gli altri?" owe something, too.
  if (isAlone && state === "late" && !party && !company && !only.matter) return { ...last, state: "open" };
  if (rows.join() === "companies" && /mensile|trimestrale/.test(kind.join()))
    return { rows: ["taxes"], state: "open", ask, only: { kind: ["iva"] } };
  const tax = rows.join() === "taxes" ? only.matter : undefined;
  const about = isAlone ? { kind: only.kind, except: only.except, matter: tax } : only;
  if (whom.length > 0) return { ...last, only: { ...about, party: others(party), company: others(company) } };
  const own = [...kind.filter((one) => one !== "f24"), ...matter, ...document, ...(party ?? [])];
  const isOfThat = things.length > 0 ? own.some((one) => things.includes(one)) : own.length > 0;
  if (!isOwed(last)) return last;
  const isToPay = rows.every((one) => one === "purchases" || one === "taxes");
  // "È tutto pagato?" - "nient'altro?" is asked of what isn't.
  if (!isOfThat) return state === "paid" ? { ...last, state: "open" } : last;
  return {
    ...{ rows: isToPay ? ["purchases", "taxes"] : rows, state: state === "paid" ? "late" : state, ask },
    ...(company && { only: { company } }),
    ...(time?.by === "due" && { time }),
  };
}

/** What is asked of all others, or of those alone: nothing where nobody knows who or what is said. */
export function besides(
  question: string,
  spoken: Spoken,
  known: Known,
  language: Language,
  read: (rest: string, before: Spoken) => Asked,
): Asked | undefined {
  const found = saidIn(question);
  if (!found || restSaid.test(plainText(question))) return undefined;
  const { said, rest, areMeant } = found;
  const sentence = sentenceOf(said, known, language);
  const { plain, parties, companies } = sentence;
  const { query: last, section, told } = spoken;
  const whole = /\btasse\b/.test(plain) ? "taxes" : /\b(?:fornitori|fatture)\b/.test(plain) ? "purchases" : undefined;
  const ofTaxes =
    plain.replace("contributi", "inps").match(/\b(?:iva|inps|inail|irpef|ires|irap|ritenut[ae])\b/g) ?? [];
  const things = [...ofTaxes.map((one) => [one]), ...thingsIn(sentence, language.lexicon.things)];
  // "La palestra ha pagato la luce?" - "e gli altri fornitori?", "Rossi deve soldi alla palestra?" - "e gli altri?" are hers.
  const ofFirm = /\bclienti dello studio\b|\bnostri clienti\b/.test(plainText(question));
  const areHers = !ofFirm && (last?.only?.party !== undefined || /\baltri fornitori\b/.test(plainText(question)));
  const company = areHers ? last?.only?.company : undefined;
  const whose = isFirm(known) && !company ? "company" : "party";
  const whom = [...[...parties.flat(), ...companies].map(({ id }) => id), ...toldIn(plain, told[whose])];
  const isOfLast = whom.length === 0 && /\b(?:quest|quell|loro)/.test(plain) && last && !section && isOwed(last);
  const isAnything = isOfLast || whole || things.length + whom.length > 0;
  // "Chi di loro?" is asked of several, "tra questi" of all that were listed.
  const areInvoices = areMeant && whose === "party" && /\bdi questi\b/i.test(question);
  if (!isAnything || areInvoices || (areMeant && whom.length < (said === "loro" ? 2 : 1))) return undefined;
  const isAlone = !section && onlyOthers.test(plainText(question));
  const before = last && lastWithout(last, whom, things.flat(), isAlone);
  const others = whom.length > 0 ? { named: {}, party: undefined, company } : {};
  // "Solo quella?" is no sum, and what was paid isn't asked for again.
  const again = before && (said === "questo" ? { ...before, ask: "whether" as const } : before);
  const asked =
    !(isAlone && before) && /\p{L}{2}/u.test(rest) ? read(rest, { ...spoken, query: before, ...others }) : undefined;
  // "Gli altri hanno pagato tutto?" goes on from what was told, however few words it has.
  const understood = asked?.is === "unsure" && asked.words.length === 0 ? (again ?? asked.understood) : undefined;
  const query = asked?.is === "query" ? asked.query : asked ? understood : again;
  const isTold = query?.rows.every(
    (one) =>
      one === "taxes" ||
      ofTrade.has(one) ||
      (one === "requests" && (said === "questo" || isAlone || areMeant)) ||
      ((one === "companies" || one === "work") && isAlone),
  );
  if (!query || !isTold || (things.length + whom.length === 0 && !isOwed(query))) return undefined;
  if (areMeant) return { is: "query", query: { ...query, only: { ...query.only, [whose]: whom } } };
  // "L'IVA di marzo?" - "oltre all'IVA cosa gli scade?" Whatever has to be paid, unless it goes to the State.
  const isOfAny = things.length > 0 && before !== last && !/\b(?:vers|tass)/i.test(rest);
  const rows = (isOfAny ? before!.rows : query.rows).filter((one) => one !== whole);
  // "Fatture senza IVA da pagare?"
  if (rows.length === 0 || (ofTaxes.length > 0 && !rows.includes("taxes"))) return undefined;
  const only = {
    ...query.only,
    ...(company && { company }),
    ...(whom.length > 0 && { without: whom }),
    ...(things.length > 0 && { except: [...(query.only?.except ?? []), ...things] }),
  };
  // Whether it was paid or not, it was told.
  const apart = last?.state === "paid" ? { ...last, state: undefined } : last;
  // "E gli altri quando?" Each has his own day.
  const isOfDays = whom.length > 0 && /\bquando\b/i.test(rest);
  const { doubt, ...sure } = asked?.is === "query" ? asked : { is: "query" as const, doubt: undefined };
  const isGuess = doubt && rest === question && String(rows) !== String(last?.rows);
  return {
    ...{ ...sure, ...(isGuess && { doubt }) },
    query: {
      ...query,
      ...{ rows, ...(Object.keys(only).length > 0 && { only }), ...(isOfLast && { apart }) },
      ...(isOfAny && query.ask === "when" && { ask: "amount" }),
      ...(isOfDays && { ask: "when", time: undefined }),
      ...(isAlone && query.ask === "amount" && !query.per && { per: whose }),
      ...(isAlone && query.per === "company" && query.rows.join() === "requests" && { isOfOthers: true as const }),
    },
  };
}
