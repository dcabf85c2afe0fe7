import { isDealing } from "../dealings";
import { joined } from "../periods";
import type { Reading } from "../reading";
import { ofHabit, whichInvoices } from "../references";
import { plainText } from "../words";
import { askedAgain, awaited, isOpen, matterOf, namesSomething, ofSums, subjectOf, textUpTo } from "./matter";
import { heldTogether, ofSum } from "./times";
import type { Turn } from "./turn";

// Whom it is about: "quanto mi deve?", "e il secondo?", "e gli altri?"

/** "La PEC?" after somebody's data is his. */
export function dataOfParty({ own, last, said }: Turn): Reading | undefined {
  if (last.topic !== "party-data" || own.topic !== "profile" || /\b(?:mi[ao]|nostr[ao])\b/.test(said)) return undefined;
  return { ...askedAgain(own, last), plain: own.plain };
}

/** "E senza contare Rossi?" */
export function withoutSomebody({ own, last }: Turn): Reading | undefined {
  if (!own.besides || own.topic || !isDealing(last.topic ?? "")) return undefined;
  return { ...askedAgain(own, last), parties: [], besides: own.besides };
}

/** "Paga in orario?" is no order. */
export function paysInTime({ own, last, said, readAlone, goOn, previous }: Turn): Reading | undefined {
  if (own.asks !== "order" || !/^(?:e |ma )?paga\b/.test(said) || previous.parties.length === 0) return undefined;
  const { topic, guesses, asks } = readAlone(`xcliente ${own.plain}`);
  return asks !== "order" ? goOn({ ...own, topic, guesses, asks }, last) : undefined;
}

/** "Di solito ritarda cosi?", "lo fa spesso?" after what a customer owes */
export function habitOfPayer({ own, last, said, previous }: Turn): Reading | undefined {
  const { parties: payers } = withWhomItTold(last);
  if (
    !ofPaying.has(last.topic ?? "") ||
    !ofHabit.test(said) ||
    own.time ||
    own.parties.length + own.companies.length > 0 ||
    payers.length === 0
  )
    return undefined;
  const { companies } = previous;
  const { text, plain, guesses, by } = own;
  const habit = { topic: "payment-days", documents: [], accounts: [], unknown: [], goesOnFrom: textUpTo(last) };
  return { ...habit, text, plain, guesses, by, companies, parties: payers, asks: "data" };
}

/** What a customer owes or has paid. */
const ofPaying = new Set(["to-collect", "collected", "payment-days"]);

/** "Chi mi deve di piu?" */
const asksForBest =
  /^(?=.*\b(?:qual\w*|chi|client\w*)\b).*\b(?:piu|meno|meglio|peggio|prima|(?:miglior|peggior|maggior)\w*)\b/;

/** "Da quando?", "entro quando?" after "chi mi deve di piu?" */
export function isOfBest(own: Reading, { plain, told, clients }: Reading, said: string): boolean {
  const isOne =
    (asksForBest.test(plain) && told?.parties.length === 1) || (clients === "which" && told?.companies.length === 1);
  return (
    isOne &&
    !own.time &&
    !namesSomething(own) &&
    (/^(?:(?:e|ma|entro|da|in|di) )*(?:quan(?:do|t\w)|quali?)\b/.test(said) || whichInvoices.test(said))
  );
}

const places = ["prim", "second", "terz", "quart"];

const ofPlace = /\b(?:(second|terz|quart)[oa]|poi|dopo|chi altr[oi]|l altr[oa])\b/;

const besidePlace = /^(?:(?:e|ma|chi|c|il|la|al|subito|viene|di|lui|lei|posto|client\w+|fornitor\w+)(?: |$))*$/;

/** "E il secondo?", "e dopo di lui?" after "chi mi deve di piu?" is the same question on the others. */
export function nextInOrder({ own, last, said }: Turn): Reading | undefined {
  const [whole, place] = ofPlace.exec(said) ?? [];
  if (!whole || own.time || !besidePlace.test(said.replace(whole, "").replace(/ +/g, " ").trim())) return undefined;
  // Something else may have been asked of him in between.
  let top: Reading | undefined = last;
  while (top?.goesOnFrom && !asksForBest.test(plainText(top.text))) top = top.before;
  if (!top || top.pick || !asksForBest.test(plainText(top.text)) || top.told?.parties.length !== 1) return undefined;
  const parties = [...(top.besides?.parties ?? []), ...top.told.parties];
  if (place && places.indexOf(place) !== parties.length) return undefined;
  return { ...top, besides: { parties }, goesOnFrom: textUpTo(last) };
}

/** "Quelli pagano in orario?" after who has to pay tomorrow */
export const ofThem = /\b(?:quelli|questi|loro|pagano)\b/;

/**
 * "Quanto mi deve?", of whoever was the answer to "chi e il mio miglior cliente?", or was spoken of last; of all whom it
 * named, where several are meant.
 */
export function withWhomItTold(last: Reading, areSeveral = false): Reading {
  const spokenOf = (one: Reading | undefined): Pick<Reading, "parties" | "companies"> => {
    if (!one) return { parties: [], companies: [] };
    const parties = one.parties.length > 0 ? one.parties : (one.told?.[areSeveral ? "named" : "parties"] ?? []);
    const told = one.told?.companies.length === 1 ? one.told.companies : [];
    const companies = one.companies.length > 0 ? one.companies : told;
    return parties.length + companies.length > 0 || one.clients ? { parties, companies } : spokenOf(one.before);
  };
  return { ...last, ...spokenOf(last) };
}

/** "Quale dei due?" Both that were asked for, one after the other. */
export function withOneBefore(last: Reading, said: string): Reading {
  const { before, time, parties, accounts, companies } = last;
  if (!before) return last;
  const isOfTimes = time && before.time && time.period.from !== before.time.period.from;
  const period = isOfTimes && joined([before.time!.period, time.period]);
  // "Insieme?" adds them up, "quale dei due?" holds them against each other.
  const isSum = ofSum.test(said) || /\b(?:insieme|in (?:tutto|totale)|ne(?:i|lle) due)\b/.test(said);
  // After who comes first and who comes next
  const inOrder =
    last.besides?.parties && last.told?.parties.length === 1
      ? [...last.besides.parties, ...last.told.parties]
      : undefined;
  return {
    ...last,
    parties: inOrder ?? [...new Set([...before.parties, ...parties])],
    besides: inOrder ? undefined : last.besides,
    accounts: [...new Set([...before.accounts, ...accounts])],
    companies: [...new Set([...before.companies, ...companies])],
    ...(period &&
      (isSum
        ? { time: { ...time, period }, dueTime: undefined }
        : (heldTogether(last) ?? {
            time: { ...time, period, comparedWith: before.time!.period },
            dueTime: undefined,
          }))),
    // What falls due in one time or the other is added up.
    ...(period && last.dueTime && before.dueTime && isOpen(last.topic)
      ? { dueTime: { ...last.dueTime, period: joined([before.dueTime.period, last.dueTime.period]) } }
      : {}),
  };
}

/** All who were asked for one after the other. */
export function besidesNamed(last: Reading): Reading["besides"] {
  const namedIn = ({ parties, told, before, topic }: Reading): Reading["parties"] => {
    const named = parties.length > 0 ? parties : (told?.named ?? []);
    return named.length === 0 ? [] : [...named, ...(before && before.topic === topic ? namedIn(before) : [])];
  };
  const parties = namedIn(last);
  return parties.length > 0 ? { parties } : undefined;
}

/** Without what narrowed it down. Beside those that are paid, the others are open. */
export function widened(before: Reading, isOfHim: boolean, isGeneral: boolean): Reading {
  const { topic, by, time, shown } = before;
  const besides = shown ? { invoice: shown } : undefined;
  if (time && by === "issue" && !isGeneral && (topic === "collected" || topic === "paid")) {
    return { ...before, besides, topic: topic === "paid" ? "to-pay" : "to-collect" };
  }
  // After one that has arrived the others are anybody's.
  const isOnOne = topic !== undefined && !isDealing(topic) && !isOfHim;
  return {
    ...before,
    // "E gli altri documenti?" after the contract
    plain: awaited.has(topic ?? "") ? subjectOf(before, "data") : matterOf(before.plain),
    besides,
    // After what is late the rest isn't.
    isAhead: before.overdue && !shown ? true : undefined,
    parties: isOnOne ? [] : before.parties,
    unknown: [],
    overdue: undefined,
    pick: undefined,
    documents: [],
    time: !shown && ofSums.has(topic ?? "") ? time : undefined,
    dueTime: undefined,
    amount: undefined,
  };
}
