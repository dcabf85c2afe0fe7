import { todayUtc } from "../../../shared/dates";
import { remembered } from "../../../shared/remember";
import {
  withBillBefore,
  withCosts,
  withDebtorsNow,
  withDoubles,
  withDueFromCustomers,
  withDueUntilThen,
  withEstimate,
  withLateTaxes,
  withOtherDelays,
  withOtherDues,
  withThingsFound,
} from "./answering/beside";
import { checked } from "./answering/checked";
import { daysOfEach } from "./answering/days-of-each";
import { type Grounds, groundsOf } from "./answering/doubted";
import { byPartyOf, notesOn, ofSuchCompanies, oneByOne, paidInJournal, toldElsewhere } from "./answering/elsewhere";
import { papersOfMonths, whoeverHasNone } from "./answering/in-order";
import { withMonthAlone, withVatDueNow } from "./answering/month-alone";
import { insteadOfNothing } from "./answering/nothing";
import {
  beforeFirstPaper,
  missingBefore,
  ofKnownMonths,
  oneMonthAlone,
  paidUnknown,
  withoutPapers,
} from "./answering/since";
import {
  againstLimit,
  balanceDay,
  closingsHeldUp,
  ifPaidLate,
  nextInvoice,
  otherVatDay,
  overview,
  standingOf,
  unknownDocument,
  withheldFromWhom,
  withheldOncePaid,
} from "./answering/special";
import {
  byCompany,
  ofLastInstalment,
  ofLostParties,
  ofNextDue,
  ofPaidPeriods,
  usually,
  withoutDebtors,
} from "./answering/usual";
import type { AiContext } from "./context";
import type { RowsOf } from "./executor/found";
import { run } from "./executor/run";
import type { Query, Row, RowKind } from "./query";
import { asOfDay } from "./rows/past";
import { moneyOfDay } from "./rows/registers";
import { isClosed, sources } from "./rows/rows";
import { habitOf, usualDelay } from "./writer/habit";
import { lastVatAdvance } from "./writer/last-advance";
import { withoutAny } from "./writer/missing";
import { reasonsOf, vatOn } from "./writer/reasons";
import { shareOf } from "./writer/share";
import type { Told } from "./writer/told";
import { creditOrigin } from "./writer/vat-credit";

// From a query to its answer.

/** Each source is gathered once for a question, however often the reader looks whether there is anything of what it asks. */
const rowsIn = remembered((context: AiContext): RowsOf => {
  const known = new Map<string, Row[] | undefined>();
  return (rows, time) => {
    const day = time?.periods.at(-1)?.to || todayUtc();
    // "Quanto avevamo in banca il 30 giugno?" Beside what was due then it is told as it stands today.
    const isOfPast = time?.by === "standing" || (rows === "money" && time?.by === "own" && day < todayUtc());
    const key = isOfPast ? `${rows} ${day}` : rows;
    if (!known.has(key))
      known.set(key, isClosed(rows, context) ? undefined : rowsOn(rows, context, isOfPast ? day : undefined));
    return known.get(key);
  };
});

function rowsOn(rows: RowKind, context: AiContext, day: string | undefined): Row[] {
  if (day && rows === "money") return moneyOfDay(context, day);
  const own = sources[rows].rows(context);
  return day ? asOfDay(own, day, context) : own;
}

type Rule = (query: Query, rowsOf: RowsOf, context: AiContext) => Told | Query | undefined;

/** The first that has something to say is told; where it is another query, that one is answered. */
const rules: readonly Rule[] = [
  unknownDocument,
  notesOn,
  ofSuchCompanies,
  withoutAny,
  whoeverHasNone,
  papersOfMonths,
  withoutPapers,
  paidUnknown,
  withheldOncePaid,
  closingsHeldUp,
  standingOf,
  lastVatAdvance,
  otherVatDay,
  withheldFromWhom,
  overview,
  beforeFirstPaper,
  oneMonthAlone,
  againstLimit,
  byPartyOf,
  oneByOne,
  reasonsOf,
  creditOrigin,
  vatOn,
  shareOf,
  toldElsewhere,
  balanceDay,
  daysOfEach,
  nextInvoice,
  habitOf,
  usualDelay,
];

/** What is asked for, and the rows that may tell it: of a single client who is named only his. */
function settingOf(asked: Query, context: AiContext): { query: Query; rowsOf: RowsOf; own: AiContext } {
  const query = usually.reduce((one, meaning) => meaning(one, context), withoutThose(asked, context));
  const [company, ...companies] = query.only?.company ?? [];
  // Where no client is of a kind, nobody is asked about.
  const isOfOne = company && companies.length === 0 && context.companyCount > 1 && context.companies.has(company);
  const own = isOfOne ? context.ofClient(company) : context;
  return { query, rowsOf: rowsIn(own), own };
}

/** "Nient'altro?" What was told is left out. */
function withoutThose({ apart, ...query }: Query, context: AiContext): Query {
  if (!apart) return query;
  const { query: told, rowsOf } = settingOf(apart, context);
  const without = run(told, rowsOf).rows.map(({ id, documentId = id }) => documentId);
  return { ...query, only: { ...query.only, without } };
}

/** What has to be known before the answer: papers that never came. */
export function missingFor(asked: Query, context: AiContext): string | undefined {
  const { query, rowsOf, own } = settingOf(asked, context);
  return missingBefore(ofSuchCompanies(query, rowsOf) ?? query, rowsOf, own);
}

/** What an answer rests on, and what may still change it. */
export function groundsFor(asked: Query, context: AiContext): Grounds {
  const { query, rowsOf, own } = settingOf(asked, context);
  return groundsOf(query, rowsOf, own);
}

/** What a check of the data finds. */
export function checkData({ check, about }: Parameters<typeof checked>[0], context: AiContext): Told {
  return checked({ check, about }, rowsIn(context), context);
}

/** What is meant as far as the rows tell it. */
const byTheirRows: readonly ((query: Query, rowsOf: RowsOf) => Query)[] = [
  ofKnownMonths,
  ifPaidLate,
  withoutDebtors,
  ofLostParties,
  ofNextDue,
  ofPaidPeriods,
  ofLastInstalment,
];

/** What stands beside an answer, whatever it was asked for. */
const besides = [withCosts, withLateTaxes, withMonthAlone, withDebtorsNow, withDueUntilThen, withThingsFound] as const;

/** And beside that there is nothing, too. */
const always = [
  withBillBefore,
  withDueFromCustomers,
  withOtherDues,
  withOtherDelays,
  withVatDueNow,
  withDoubles,
] as const;

/** "Lì dentro c'è anche ottobre?" What isn't a part of a sum is told beside it. */
function partOf(query: Query, whole: Query, context: AiContext): Told {
  const [own, all] = [query, whole].map((one) => {
    const { query: asked, rowsOf } = settingOf(one, context);
    return run(asked, rowsOf).rows.map(({ id }) => id);
  }) as [string[], string[]];
  const told = answerQuery(query, context);
  const isPart = own.length > 0 && own.every((id) => all.includes(id));
  return { ...told, text: `${isPart ? "Sì, è compreso" : "No, è a parte"}. ${told.text}`, isEmpty: false };
}

export function answerQuery({ within, ...asked }: Query, context: AiContext): Told {
  if (within) return partOf(asked, within, context);
  const { query: said, rowsOf, own } = settingOf(asked, context);
  const query = byTheirRows.reduce((one, meaning) => meaning(one, rowsOf), said);
  const special = firstOf(rules, (rule) => rule(query, rowsOf, own));
  if (special) return "rows" in special ? answerQuery(special, context) : special;
  const found = run(byCompany(query, own), rowsOf);
  const unbilled = paidInJournal(query, found, rowsOf);
  if (unbilled) return answerQuery(unbilled, context);
  const told = withEstimate(query, found, rowsOf, own);
  const nothing = { told, rowsOf, context: own, answer: (other: Query) => answerQuery(other, own) };
  const answer = told.isEmpty
    ? (firstOf(insteadOfNothing, (rule) => rule(query, nothing)) ?? told)
    : besides.reduce((one, beside) => beside(one, found, rowsOf, own), told);
  return always.reduce((one, beside) => beside(one, found, rowsOf, own), answer);
}

function firstOf<One, Answer>(rules: readonly One[], ask: (rule: One) => Answer | undefined): Answer | undefined {
  for (const rule of rules) {
    const answer = ask(rule);
    if (answer) return answer;
  }
  return undefined;
}
