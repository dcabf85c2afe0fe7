import { monthsApart, todayUtc } from "../../../../shared/dates";
import { ever, type Query, type QueryFilter, times } from "../query";
import { withoutArrears } from "./arrears";
import { isMark, isTime } from "./names";
import { monthsOf, moved } from "./periods";
import { type Sentence, unknownWords } from "./sentence";
import { lastAsked, type Spoken, together } from "./spoken";
import { inFull, thingsIn } from "./things";
import { ofTrade, periodsOf, traded } from "./values";

// "E nel 2025?", "e Bianchi?", "e insieme?" What was asked before is asked again, of something else.

export const isOfTrade = ({ rows, value }: Query) => !value && rows.every((one) => ofTrade.has(one));

/** What a question says besides times and names: "e di Rossi a maggio?" says nothing, nor does "con gli arretrati?" */
export function ownWords({ words }: Sentence): string[] {
  const said = withoutArrears(words.join(" ")).split(" ").filter(Boolean);
  return said.filter((word) => !isTime(word) && !isMark(word) && !small.test(word));
}

/** "Con gli arretrati?", "senza contare lo scaduto?" */
function isOfArrears({ words }: Sentence): boolean {
  const said = words.join(" ");
  return withoutArrears(said) !== said;
}

/** "Quanto ha venduto Giulia?" - "e Marco?", "e ai turisti di passaggio?" Nobody knows any of them. */
function isOfStranger(sentence: Sentence, { only }: Query): boolean {
  const { capitals, sold, bought, workers, plain } = sentence;
  const people = /^e (?:quanto )?(?:a|co|da)(?:i|gli|lle) /.test(plain)
    ? unknownWords(sentence).map(({ word }) => word)
    : [];
  const isStranger = (word: string) =>
    (capitals.has(word) || people.includes(word)) && !sold.has(word) && !bought.has(word) && !workers.includes(word);
  const others = ownWords(sentence).filter((word) => word !== "quanto");
  return !only?.matter && others.length > 0 && others.every(isStranger);
}

/** "La LIPE quando scade?" - "e chi la manda tardi?" - "quella di marzo?" The text was about that tax: it is still spoken of. */
function isOfText({ plain }: Sentence, { query, section, asked }: Spoken): boolean {
  const kind = query?.rows.join() === "taxes" && query.only?.kind?.join();
  const isAgain =
    kind && asked?.is === "section" && asked.taxes?.kind?.join() === kind && /^(?:e )?quell\w /.test(plain);
  return section !== undefined && !isAgain;
}

/** Whether a question names nothing but another time or somebody else. */
export function asksAgain(sentence: Sentence, spoken: Spoken): boolean {
  const { query } = spoken;
  if (!query || isOfText(sentence, spoken)) return false;
  if (isOfTrade(query) && isOfStranger(sentence, query)) return true;
  const isAnything = isOfArrears(sentence) || sentence.words.some((word) => isTime(word) || isMark(word));
  return isAnything && ownWords(sentence).length === 0;
}

/** "Quanto ha speso di benzina?" - "e di programmi per il PC?", "e le bollette?" Nothing is said but another thing. */
export function asksOfOther(sentence: Sentence, { query, section }: Spoken, things: readonly string[][]): boolean {
  if (section || !query || !isOfTrade(query)) return false;
  const said = sentence.words.join(" ");
  const [, of, rest] =
    /^(?:(?:e|ma|solo) )*(di |con |co[il] |tra )?(?:(?:il|lo|la|l|i|gli|le) )?(.+?)(?: invece)?$/.exec(said) ?? [];
  const named = thingsIn(sentence, things).map(([thing = ""]) => inFull(thing, sentence));
  return named.length > 0 && named.join(" e ") === rest && (of !== undefined || query.rows.join() === "purchases");
}

/** The question before, asked of another thing: of what it is called where there is any. */
export function ofOtherThing(
  found: Query,
  said: string[] | undefined,
  { query: last, series }: Spoken,
  isThere: (query: Query) => boolean,
): Query {
  // "Quanto spendo di luce?" - "la bolletta più alta?" - "e di gas?" is asked of all.
  const query = (last!.first?.of === "amount" && series.findLast(({ first }) => !first)) || last;
  const { company } = query!.only ?? {};
  const asked = (matter?: string[]): Query => ({
    ...query!,
    only: company || matter ? { ...(company && { company }), ...(matter && { matter }) } : undefined,
  });
  return asked(said && isThere({ ...asked(said), time: ever }) ? said : found.only?.matter);
}

const reckoning = /^(?:mi|fa\w*|conto|quanto)$/;

/** "Che multa c'è per l'IVA in ritardo?" - "e per Rossi?", "mi fai il conto per Rossi?" The same text is asked of him. */
export function asksTextAgain(sentence: Sentence, { section }: Spoken): boolean {
  const isNamed = sentence.companies.length + sentence.parties.length > 0;
  return section !== undefined && isNamed && ownWords(sentence).every((word) => reckoning.test(word));
}

/** "Da chi compro di più?", "qual è il mese migliore?" - "che percentuale è sul totale?" is asked of the first. */
export function shareOfFirst(query: Query, { parties }: Sentence, { query: before, named }: Spoken): Query {
  const isOfOne = query.value === "share" && !query.per && !query.only?.matter;
  if (!isOfOne || parties.length > 0 || before?.first?.of !== "amount") return query;
  if (before.per === "month") return { ...before, value: "share" };
  const party = query.only?.party ?? named.party?.slice(0, 1);
  return before.per === "party" ? { ...query, rows: before.rows, only: { ...query.only, party } } : query;
}

const small =
  /^(?:e|ed|ma|no|poi|cui|pure|invece|anche|ne(?:mmeno|anche|ppure)|niente|nulla|solo|vero|allora|quindi|a|ad|al|da|dal|di|del|(?:a|da|de|ne)ll[oa]?|(?:a|da|de|co)(?:i|gli|lle)|co[ln]|in|nel|per|il|lo|la|le|gli|i|l|quell\w+|quest\w*)$/;

/** "E nel 2025?", "e Bianchi?" Who names nothing but another time or somebody else asks the same again. */
export function askedAgain(sentence: Sentence, found: Query, spoken: Spoken): Query | undefined {
  const last = lastAsked(spoken);
  if (!last || isOfText(sentence, spoken)) return undefined;
  // "Nient'altro?" - "anche Rossi?" Then he counts.
  const { apart: _, ...query } = last;
  const { words, past, due, parties } = sentence;
  // "Cosa devo pagare questa settimana?" - "e Rossi?" No tax is owed to him.
  if (parties.length > 0 && query.rows.length > 1) query.rows = query.rows.filter((one) => one !== "taxes");
  const { time } = found;
  const [isOfTime, isNamed] = [words.some(isTime), words.some(isMark)];
  if (ownWords(sentence).length > 0 || query.only?.document || past?.comparedWith) return undefined;
  const only = isNamed ? ofOther(sentence, query) : query.only;
  if (isNamed && !only) return undefined;
  // "Chi mi deve di più?" - "e poi?" - "e a Rossi?" begins with the first again.
  if (isNamed && query.first) query.first = { ...query.first, after: undefined };
  if (!isOfTime) return isNamed || isOfArrears(sentence) ? { ...query, ...(only && { only }) } : undefined;
  // "Entra qualcosa questo mese?" - "e a ottobre?" What falls due is still to come, but not "il mese prima".
  const periods =
    query.time?.by === "due" && past && due
      ? periodsOf(due.period.to < todayUtc() ? past : due)
      : ((query.per === "month" && past ? periodsOf(past) : time?.periods) ?? []);
  const [before, period] = [query.time?.periods[0], periods[0]];
  if (!before?.from || !period) return undefined;
  const { against, per, first } = query;
  const isHeld = against && "time" in against;
  // "Rispetto all'anno prima" goes along with it.
  const held = isHeld && moved(period, monthsApart(before.from, against.time.from));
  const isOfMonths = per && times.has(per) && monthsOf(period).length < 2;
  return {
    ...query,
    // "E quella di agosto?" is another part.
    only: only?.instalment ? { ...only, instalment: undefined } : only,
    first: first && first.which !== "next" ? { ...first, after: undefined } : undefined,
    time: { periods, by: query.time!.by },
    ...(held && { against: { time: { from: held.from, to: held.to } } }),
    ...(isOfMonths && { per: undefined, first: undefined }),
  };
}

/** Whoever is named, in the place of who was, if anybody: "incassi di ottobre" - "solo Rossi". */
function ofOther({ parties, companies }: Sentence, { rows, only = {} }: Query): QueryFilter | undefined {
  const ids = (named: readonly { id: string }[]) => named.map(({ id }) => id);
  if (only.without || (companies.length > 0 && parties.length > 0)) return undefined;
  if (companies.length > 0) return { ...only, company: ids(companies), party: undefined };
  // A tax isn't owed to whom one buys from.
  if (!only.party && !rows.every((one) => traded.has(one))) return undefined;
  // "Quanto ho speso di gasolio?" - "e da Enel?" isn't asked of diesel.
  const isOfThing = only.matter && !only.party;
  return { ...only, ...(isOfThing && { matter: undefined, things: undefined }), party: ids(parties.flat()) };
}

const ofThoseAll =
  /\b(?:tutt[ie] e (?:due|tre)|entramb[ie]|in due|insieme|somm\w+)\b|^(?:e |quindi )?(?:il |in |quanto )*(?:totale|tutto)$/;
const amongThose = /\b(?:de(?:i|lle) (?:due|tre)|(?:tra|fra) (?:loro|i due|le due)|di quest[ei] (?:due|tre))\b/;

/** "Quanto mi deve Rossi?" - "e Bianchi?" - "e insieme?", "chi dei due di più?" */
export function ofAll(query: Query, { plain, parties, companies }: Sentence, { series }: Spoken): Query {
  const isOfRow = series.length > 1 && String(series[0]!.rows) === String(query.rows);
  const isAmong = amongThose.test(plain);
  if (!isOfRow || parties.length + companies.length > 0 || !(isAmong || ofThoseAll.test(plain))) return query;
  const { only, time } = together(series);
  const { things } = only ?? {};
  const isOfSome = Object.keys(only ?? {}).length > 0;
  return {
    ...query,
    only: isOfSome ? only : undefined,
    time,
    ...(things ? { per: "account" } : !isAmong && { per: undefined, first: undefined }),
  };
}
