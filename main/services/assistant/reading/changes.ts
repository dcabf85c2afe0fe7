import { todayUtc } from "../../../../shared/dates";
import type { Period, Query, QueryFilter } from "../query";
import { comparesTimes } from "./compared";
import {
  amountsOf,
  askSaid,
  compare,
  filterOf,
  isJudged,
  narrowed,
  onSideOf,
  orderSaid,
  sideOf,
  stateSaid,
  timeOf,
  toBePaid,
  valuesOf,
} from "./compose";
import { monthsOf, ofDays, shifted } from "./periods";
import type { Known, Sentence } from "./sentence";
import { ordinalIn } from "./thread";
import { timeMark } from "./times";

// Questions that go on: what they say anew takes its place in the query before, and all else stays as it was.

interface Next {
  sentence: Sentence;
  known: Known;
  /** What the answer before named. */
  named?: QueryFilter;
}

/** The query with one part as it is said now; nothing if it isn't said. */
type Change = (query: Query, next: Next) => Query | undefined;

/** The query before with the parts that are said anew; nothing if none is. */
export function continued(before: Query, next: Next): Query | undefined {
  const changes = [
    ofOthers,
    inOtherState,
    ofOtherRows,
    ofOneNamed,
    askedOtherwise,
    inOtherOrder,
    atOtherTime,
    ofAmount,
  ];
  const spokenOf = ofFound(before, next) ?? before;
  const query = changes.reduce((changed, change) => change(changed, next) ?? changed, spokenOf);
  return query === spokenOf ? undefined : query;
}

/** "Qual è la fattura più alta?", "l'ha pagata?": the one that was found is spoken of, unless others are asked for. */
const ofFound: Change = (query, { sentence, known, named }) => {
  const isOfOthers =
    sentence.past !== undefined ||
    Object.keys(filterOf(sentence, known)).length > 0 ||
    ordinalIn(sentence) !== undefined ||
    valuesOf(sentence, "first").length > 0;
  if (!query.first || isOfOthers) return undefined;
  if (query.per) return valuesOf(sentence, "per").length > 0 ? undefined : ofPlace(query, 0, named);
  const document = named?.document?.slice(0, 1);
  return document?.length ? { ...withoutOrder(query), only: { ...query.only, document } } : undefined;
};

function withoutOrder({ per: _, first: __, ...query }: Query): Query {
  return query;
}

const ofOthers: Change = (query, { sentence, known }) => {
  const said = filterOf(sentence, known);
  if (Object.keys(said).length === 0) return undefined;
  const { party, document, ...only } = query.only ?? {};
  // "E la scuola?" is somebody else, whoever that is.
  const isOfSameParty = party && !said.company && sentence.things.length === 0;
  const isOfOther = said.party !== undefined || said.company !== undefined;
  const kept = { ...only, ...(isOfSameParty && { party }), ...(document && !isOfOther && { document }) };
  return { ...(isOfOther ? withoutOrder(query) : query), only: { ...kept, ...said } };
};

const inOtherState: Change = (query, { sentence }) => {
  // "Quanto manca?" and "quando scade?" are asked of what isn't paid.
  const isOfRest = query.state === "paid" && (sentence.signals.has("open") || sentence.signals.has("falls"));
  const state = stateSaid(query, sentence) ?? (isOfRest ? "open" : undefined);
  return state && { ...query, state, ask: isJudged(sentence) ? "whether" : query.ask };
};

const ofOtherRows: Change = (query, { sentence }) => {
  // "Ho abbastanza soldi per le tasse?", "e per i fornitori?"
  const paid = query.rows.includes("money") ? toBePaid(sentence) : [];
  if (paid.length > 0) return { ...query, rows: ["money", ...paid], state: "open" };
  const rows = narrowed(query.rows, sentence).map((one) => onSideOf(sideOf(sentence), one));
  return rows.join() === query.rows.join() ? undefined : { ...query, rows };
};

/** "E il secondo?" */
const ofOneNamed: Change = (query, { sentence, named }) => {
  const place = ordinalIn(sentence);
  return place === undefined ? undefined : ofPlace(query, place, named);
};

/** The one that the answer named in that place, alone. */
function ofPlace(query: Query, place: number, named: QueryFilter = {}): Query | undefined {
  const of = query.per === "company" ? "company" : "party";
  const ids = query.per && named[of]?.slice(place, place + 1);
  return ids?.length ? { ...withoutOrder(query), only: { ...query.only, [of]: ids } } : undefined;
}

const askedOtherwise: Change = (query, { sentence }) => {
  const ask = askSaid(sentence, query.rows.includes("parties") || query.rows.includes("companies"));
  return ask && { ...withoutOrder(query), ask };
};

const inOtherOrder: Change = (query, { sentence, known }) => {
  const { per = query.per, first = query.first } = orderSaid(query, sentence, known);
  if (per === query.per && first === query.first) return undefined;
  return { ...query, per, first, ask: query.ask === "whether" ? "amount" : query.ask };
};

/** "Solo sopra i 1000 euro": how late it is stays as it was said. */
const ofAmount: Change = (query, { sentence }) => {
  const { atLeast, atMost } = amountsOf(sentence);
  const isSaid = atLeast !== undefined || atMost !== undefined;
  return isSaid
    ? {
        ...query,
        ...(atLeast && { atLeast: { ...query.atLeast, ...atLeast } }),
        ...(atMost && { atMost: { ...query.atMost, ...atMost } }),
      }
    : undefined;
};

/** "Con quella di agosto?", "e anche luglio?": one more time beside the others. */
const isAdded = /\b(?:con|anche|piu|insieme a|aggiung\w+|somm\w+) (?:(?:a )?quell\w|(?:il |l )?xtempo)/;

const atOtherTime: Change = (query, { sentence }) => {
  const isOfOrder = valuesOf(sentence, "first").length > 0;
  const isCompared = sentence.signals.has("compare=times") || (comparesTimes(sentence.plain) && !isOfOrder);
  if (isCompared && !sentence.words.includes(timeMark)) return { ...query, ...againstBefore(query) };
  const time = timeOf(query, sentence);
  if (!time) return undefined;
  const changed = isAdded.test(sentence.plain) ? together(query, time) : { ...query, time };
  compare(changed, sentence);
  return changed;
};

function together(query: Query, added: NonNullable<Query["time"]>): Query {
  const { time, state } = query;
  // What is late and one month more is all until then.
  const isLate = state === "late";
  const periods: Period[] =
    isLate && !time ? [{ from: "", to: added.periods.at(-1)!.to }] : [...(time?.periods ?? []), ...added.periods];
  return { ...query, state: isLate ? "open" : state, time: { by: time?.by ?? added.by, periods } };
}

/** What was told of a time that is over is held against the one that runs. */
function againstBefore({ time }: Query): Pick<Query, "time" | "against"> {
  const today = todayUtc();
  const [spoken] = time?.periods ?? [];
  const own = ofDays(spoken?.from || `${today.slice(0, 4)}-01-01`, spoken?.to ?? `${today.slice(0, 4)}-12-31`);
  const isOver = own.to < today;
  const years = isOver && monthsOf(own).length < 12 ? 12 / monthsOf(own).length : 1;
  const [now, then] = isOver ? [shifted(own, years), own] : [own, shifted(own, -1)];
  return {
    time: { by: "own", periods: [now] },
    against: { time: then },
  };
}
