import { todayUtc } from "../../../../../shared/dates";
import { saysDealing } from "../dealings";
import type { Reading } from "../reading";
import {
  connective,
  howMuch,
  interrogative,
  namesOnlyOther,
  namesThing,
  object,
  ofAll,
  ofOtherPeople,
  ofSpending,
  ofStanding,
  ofThird,
  ofThose,
  ofWhole,
  pronoun,
} from "../references";
import { latestOf } from "../times";
import { isOfCost, ofIncome } from "./costs";
import {
  areOfThose,
  bothDealings,
  isOpen,
  isRule,
  joinedText,
  namesSomething,
  ofRest,
  ofSide,
  ofSums,
  otherEnd,
  subjectOf,
  textUpTo,
} from "./matter";
import { besidesNamed } from "./people";
import { timeAfter } from "./times";
import { dueWith, newTopic, ofLateDocuments, topicAfter } from "./topics";
import type { Turn } from "./turn";

// A question that says too little by itself, together with the one before it.

/** What it asks for, and how much of what was spoken of it is still about. */
interface Bond {
  topic: string | undefined;
  isSame: boolean;
  /** From one side or state of invoices to another: "e incassato?" after what was invoiced. */
  isShifted: boolean;
  goesOn: boolean;
  isAhead: boolean;
  /** Whether what falls due is asked of a time that has begun. */
  isNow: boolean;
  keepsThings: boolean;
  keepsNames: boolean;
}

export function together(turn: Turn): Reading {
  const { own, before, said, companies, readAlone } = turn;
  const whole = readAlone(`${own.plain.replace(object, "")} ${subjectOf(before, own.asks)}`);
  const bond = bondOf(turn, whole);
  const { topic, isSame, isShifted, keepsNames } = bond;
  return {
    ...own,
    goesOnFrom: textUpTo(before),
    guesses: isSame ? before.guesses : whole.topic === topic ? whole.guesses : own.guesses,
    // Whoever goes on has found himself understood; and what is read alike alone and together is certain.
    isDoubtful: !isSame && [own, whole].some((one) => one.topic === topic) && own.isDoubtful && whole.isDoubtful,
    plain:
      isSame || topic === "party-data"
        ? joinedText(keepsNames ? before.plain : withoutThings(before), own.plain)
        : asked(before.plain, (isShifted || whole.topic !== topic) && own.asks === "data" ? own.plain : whole.plain),
    asks: own.asks === "data" && isSame && !interrogative.test(said) && !ofOwn.test(said) ? before.asks : own.asks,
    companies,
    ...namesKept(turn, bond),
    ...conditionsKept(turn, bond),
    each: eachKept(turn, bond),
    ...timeAfter(own, before, topic),
    ...(isShifted ? ofDocuments(own, before, said) : {}),
  };
}

function bondOf(turn: Turn, whole: Reading): Bond {
  const { own, before, said, isElliptic, isReferring, isOfAnyone, ofOpen } = turn;
  const topic =
    ofOpen ??
    ofLateDocuments(own, before) ??
    (isElliptic ? topicAfter(own, before, whole) : newTopic(own, before, whole, isReferring));
  const isSame = topic === before.topic;
  const isShifted = !isSame && isElliptic && bothDealings(topic, before.topic);
  const goesOn = isSame || isShifted;
  const isNow = own.dueTime !== undefined && own.dueTime.period.from <= todayUtc();
  const isAhead =
    own.dueTime !== undefined &&
    (!isNow || (own.dueTime.period.to > todayUtc() && /\b(?:in scadenza|scade|scadono)\b/.test(said)));
  // "E l'osteria?" after what another client spends on electricity is on the electricity, too.
  const keepsThings =
    !namesSomething({ ...own, companies: [] }) &&
    !(ofAll.test(said) && (isOpen(topic) || ofSide.test(said))) &&
    !isOfAnyone &&
    // "E quanto resta fuori?" after what somebody has paid
    (goesOn || isElliptic || isReferring || (connective.test(said) && !own.time && bothDealings(topic, before.topic)));
  // "A chi?" after the bills that are late is still about bills.
  const keepsNames = keepsThings && !/\b(?:da|a|di) chi\b/.test(said);
  return { topic, isSame, isShifted, goesOn, isAhead, isNow, keepsThings, keepsNames };
}

type Names = "topic" | "clients" | "parties" | "documents" | "accounts" | "unknown" | "besides";

function namesKept(turn: Turn, { topic, goesOn, keepsThings, keepsNames }: Bond): Pick<Reading, Names> {
  const { own, last, before, said, companies, isOfOtherClient, isOfAnyone, isOneOfThose } = turn;
  const parties = keepsNames && !isOfOtherClient ? before.parties : own.parties;
  const isOfThing = keepsNames && before.accounts.length > 0 && !ofRest.test(own.plain);
  const isIncome = isOfCost(own, before) && ofIncome.has(topic ?? "");
  return {
    topic:
      topic === "due" && isOfThing
        ? "to-pay"
        : topic === "due" || topic === "deadlines"
          ? dueWith(parties, topic)
          : topic,
    clients: own.clients ?? (goesOn && companies.length === 0 && !isOneOfThose ? before.clients : undefined),
    parties,
    // "Da chi la aspettiamo?"
    documents:
      !isOfOtherClient && (keepsNames || (pronoun.test(said) && !namesSomething(own)))
        ? before.documents
        : own.documents,
    accounts:
      keepsThings && !ofRest.test(own.plain) && !namesThing(own.plain) && !isIncome ? before.accounts : own.accounts,
    unknown: keepsThings && !namesThing(own.plain) ? before.unknown : own.unknown,
    // "E il prossimo?" after this month is no other invoice.
    besides:
      own.besides ??
      (isOfAnyone && ofOtherPeople.test(said) ? besidesNamed(last) : own.time ? undefined : before.besides),
  };
}

type Narrowing = "pick" | "amount" | "isAhead" | "overdue" | "isPartly" | "vat";

function conditionsKept(turn: Turn, bond: Bond): Pick<Reading, Narrowing> {
  const { own, before, said, isOfAnyone } = turn;
  const { topic, isSame, goesOn, isAhead, isNow, keepsNames } = bond;
  const isOnThatPick =
    goesOn && (ofThatAlone.test(said) || ![interrogative, ofStanding, ofNext, ofSide].some((form) => form.test(said)));
  const isStillLate =
    goesOn &&
    !isAhead &&
    own.isAhead === undefined &&
    !ofWhole.test(said) &&
    // "E da pagare ancora?" after the F24 that are late
    !(topic === "f24" && saysDealing(own.plain)) &&
    (!namesSomething({ ...own, companies: [] }) || /\bsolo\b/.test(said) || namesOnlyOther(own.plain));
  return {
    pick:
      (before.each && otherEnd(before.each, said) ? undefined : own.pick) ?? (isOnThatPick ? before.pick : undefined),
    amount: own.amount ?? (goesOn && !(isRule(topic ?? "tax-code") && /\d/.test(said)) ? before.amount : undefined),
    // What is still to come can't be late, and after what is late only that is asked for.
    isAhead:
      own.isAhead ??
      (isAhead && isNow && before.overdue ? true : isOfAnyone || !isSame || own.overdue ? undefined : before.isAhead),
    overdue: own.overdue ?? (isStillLate ? before.overdue : undefined),
    isPartly: own.isPartly ?? (goesOn && keepsNames ? before.isPartly : undefined),
    vat: own.vat ?? (goesOn ? before.vat : undefined),
  };
}

function eachKept({ own, before, said, isOfBoth }: Turn, { topic, goesOn }: Bond): Reading["each"] {
  const isOfDocument =
    own.each === "average" && /\bquante (?:fattur|bollett)/.test(before.plain) && !/\bmes[ei]|\bmensil/.test(said);
  if (isOfDocument) return "document";
  // "Il mese peggiore?" after the petrol is the dearest.
  const [, end] = /\b(peggior|miglior)/.exec(said) ?? [];
  const isOfCosts = before.accounts.some(({ nature }) => nature === "costo") || ofSpending.test(before.plain);
  if (end && isOfCosts && (own.each ?? before.each) && topic === before.topic)
    return end === "peggior" ? "most" : "least";
  if (own.each) return own.each;
  // "Quanto fatturo al mese? E quanto spendo?"
  if (connective.test(said) && !own.time && before.each === "average" && topic === "result") return before.each;
  return goesOn && !own.time && !isOfBoth ? (otherEnd(before.each, said) ?? before.each) : undefined;
}

/** A question that says all by itself takes no more than whom or when it is about. */
export function ownQuestion({
  own,
  last,
  said,
  previous,
  before,
  companies,
  isOfHim,
  isOfBoth,
  isElliptic,
  isReferring,
  ofOpen,
}: Turn): Reading | undefined {
  const isWhole = !isElliptic || (ofSide.test(own.plain) && saysDealing(own.plain));
  if (
    ofOpen ||
    !own.topic ||
    own.topic === "beyond" ||
    !isWhole ||
    isReferring ||
    connective.test(said) ||
    howMuch.test(said) ||
    isOfBoth
  )
    return undefined;
  // "Quale mese ho speso di piu?" after the petrol of one month and another is on the petrol.
  const isOfThing = own.each !== undefined && own.topic === "result" && before.topic === "result" && !own.time;
  if (isOfThing && !namesSomething(own)) {
    const { accounts, unknown } = before;
    return { ...own, accounts, unknown, companies, goesOnFrom: textUpTo(before) };
  }
  // What wasn't understood at first still told whom it is about.
  const parties = namesSomething(own) || (last.topic && !isOfHim) ? own.parties : previous.parties;
  const isShort = said.split(" ").length < 4;
  // "Che natura metto?" after the VAT for a builder
  if (isShort && own.topic === before.topic && isRule(own.topic))
    return { ...own, companies, goesOnFrom: textUpTo(before) };
  // "Utile?" after the costs of a year
  const { time, dueTime } = isShort && !own.time && ofSums.has(own.topic) && ofSums.has(last.topic ?? "") ? last : own;
  return ofThird.test(said) || isShort ? { ...own, time, dueTime, companies, parties } : own;
}

/** "Ne ho?", "cosa devo fare?" after what a word means */
const ofOwn = /\b(?:ne|ce n) (?:ho|abbiamo|ha|e|sono)\b|\b(?:cosa|che) (?:devo|dobbiamo) fare\b/;

/** Without what it was about, where something else is named: "quanto ho speso in stoffe?", "e da Enel?" */
function withoutThings({ plain, unknown }: Reading): string {
  return plain
    .split(" ")
    .filter((word) => !unknown.includes(word))
    .join(" ");
}

const wasDone = /\b(?:ho|ha|abbiamo|hanno|stat[aoei]) (?:gia )?\w+[aiu]t[aoei]\b/;

/** "E di tasse?" after "quanto ho guadagnato?" asks how much, too. */
function asked(before: string, own: string): string {
  return interrogative.test(own) || wasDone.test(own) ? own : `${interrogative.exec(before)?.[0] ?? ""} ${own}`.trim();
}

/** "Quante ne ho incassate?" are those of that time, "e incassato?" is what came in then. */
function ofDocuments(own: Reading, before: Reading, said: string): Partial<Reading> {
  const wasIssued = before.topic === "sales" || before.topic === "purchases";
  // After "quante ne hanno pagate?" it is still about those.
  if (areOfThose(before)) return { plain: `${own.plain} fatture` };
  if (wasIssued && ofThose.test(said)) {
    const { time = latestOf(before.time), dueTime = before.dueTime } = own;
    return { plain: `${own.plain} fatture`, by: "issue", time, dueTime };
  }
  return { by: own.time ? own.by : "due" };
}

/** "Quanto?", "quando?", "da chi?" after the last payment */
const ofThatAlone =
  /^(?:e |ma )?(?:(?:di )?quant[oi]?(?: (?:e|era|ho pagato|abbiamo pagato))?|quando(?: (?:e|era)(?: stato)?)?|(?:da|di|a) chi(?: (?:e|era))?)$/;

/** "E poi?" after the most urgent one */
const ofNext = /^(?:e )?(?:poi|dopo)\b/;
