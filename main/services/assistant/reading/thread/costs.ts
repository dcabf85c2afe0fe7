import { dealingOf, isDealing, saysDealing } from "../dealings";
import type { Reading } from "../reading";
import { isTopical, ofSpending, pronoun, thingLeftOut } from "../references";
import { askedAgain, isDealingOrResult, isRule, namesSomething, ofRest, ofSide, ofSums, textUpTo } from "./matter";
import type { Turn } from "./turn";

// What is asked of costs by what they are for: "e senza l'affitto?", "e di vino?"

/** "Quanto mi costa la linea?" after what is to be paid */
export function costOfThing({ own, before, companies }: Turn): Reading | undefined {
  const isOfCosts = own.topic === "result" && /\b(?:cost|spend)\w+/.test(own.plain) && namesSomething(own);
  return isOfCosts && isDealing(before.topic ?? "") && !ofSums.has(before.topic ?? "purchases")
    ? { ...own, companies }
    : undefined;
}

/** "E senza l'affitto?" after the costs; of what is owed or earned no kind can be left out. */
export function withoutThing({ own, before }: Turn): Reading | undefined {
  const [, left] =
    (!own.besides && !hasOwnSum.test(own.plain) && isDealingOrResult(before.topic) && thingLeftOut.exec(own.plain)) ||
    [];
  if (left && !(before.topic === "result" && ofSpending.test(before.plain))) {
    if (namesSomething(own)) return { ...own, topic: undefined };
  } else if (left) {
    const { accounts } = own;
    const unknown = accounts.length > 0 ? [] : [left];
    return { ...askedAgain(own, before), accounts, unknown, isWithout: true };
  }
  return undefined;
}

/** "E di vino?" after what is spent on light */
export function ofOtherThing({ own, before }: Turn): Reading | undefined {
  const [, thing] =
    /^(?:(?:e|ma|invece|solo) )*(?:(?:di|per|in) (?:(?:il|la|l|le|i|gli) )?|(?:le|il|la|l) )(?!euro|media|total|percent|contant)([a-z]{4,})$/.exec(
      own.plain,
    ) ?? [];
  const isOfOther =
    thing && isTopical(thing) && !namesSomething({ ...own, unknown: [] }) && ofSums.has(before.topic ?? "");
  if (!isOfOther || !(own.topic === undefined || isRule(own.topic))) return undefined;
  return { ...askedAgain(own, before), accounts: [], unknown: [thing] };
}

/** "Quanto pago di affitto? E quante mensilita devo?" */
export function owedForCost({ own, said, before, companies }: Turn): Reading | undefined {
  const isUsual = own.each !== undefined && /\b(?:pag|spend|cost)\w+/.test(own.plain);
  // "Quanto paghiamo al mese?"
  const ofThatCost = isUsual ? "result" : dealingOf(`fornitori ${own.plain}`);
  // "E quanto ho incassato?" after the petrol isn't on the petrol.
  if (
    !isOfCost(own, before) ||
    !(saysDealing(own.plain) || isUsual) ||
    ofRest.test(own.plain) ||
    ofIncome.has(ofThatCost)
  )
    return undefined;
  // "L'ho pagato?" after the rent of November is about that month's.
  const { time, dueTime } = before;
  const isOfThat = !isUsual && !own.time && time && pronoun.test(said);
  return {
    ...own,
    ...(isOfThat ? { time, dueTime, by: "issue" as const } : {}),
    isDoubtful: false,
    goesOnFrom: textUpTo(before),
    topic: ofThatCost,
    companies,
    parties: before.parties,
    accounts: before.accounts,
    unknown: before.unknown,
    besides: before.besides,
  };
}

/** "Da chi?" after what was spent */
export function suppliersOfCost({ own, said, before, companies }: Turn): Reading | undefined {
  if (before.topic !== "result" || !/\bda (?:chi|(?:che|qual[ei]) fornitor[ei])\b/.test(said) || namesSomething(own))
    return undefined;
  const { accounts, unknown } = before;
  const { time = before.time } = own;
  return {
    ...own,
    topic: "purchases",
    by: "issue",
    isDoubtful: false,
    goesOnFrom: textUpTo(before),
    companies,
    accounts,
    unknown,
    time,
  };
}

export const ofIncome = new Set(["sales", "collected", "to-collect"]);

/** "Quanto ho speso senza l'affitto?" says it all. */
export const hasOwnSum = /\b(?:spes[oaie]|spend\w+|cost\w+|fatturat\w|incassat\w)\b/;

/** "Quanto devo ancora?" after the rent */
export function isOfCost(own: Reading, before: Reading): boolean {
  // "E gli devo ancora qualcosa?" after what was spent on fabrics
  const isOfThing = before.accounts.length > 0 || (before.topic === "result" && before.unknown.length > 0);
  return isOfThing && !namesSomething(own) && !ofSide.test(own.plain);
}
