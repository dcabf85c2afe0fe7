import { todayUtc } from "../../../../shared/dates";
import { refusalOf, smallTalkOf } from "../guards";
import { isAccountWord } from "./accounts";
import { beginsAnew } from "./anew";
import { type Clues, cluesOf, toldAlike } from "./clues";
import { ofUsual, pickOf } from "./conditions";
import { isDealing } from "./dealings";
import { entryOf } from "./entries";
import { dealing, hasExampleLike, language, near, sure } from "./lessons";
import { type Matter, matterOf } from "./matter";
import { unknownIn } from "./nobody";
import { usualYear } from "./periods";
import { questionOf } from "./question";
import type { Reading } from "./reading";
import { hasOwnTopic, namesOnlyOther, ofOneOrOther } from "./references";
import { partsOf } from "./several";
import { clientOf, doubts, ofSameName, toldIn, withOtherClients } from "./spoken";
import { saysTax } from "./taxes";
import { continued } from "./thread";
import { timeMark } from "./times";
import { dateOf, notHeldAgainst } from "./when";
import type { KnownNames } from "./whom";
import { plainText, withoutGreeting } from "./words";

// Questions, one after the other, each with what those before it add to it.

/** Reads what is asked after the questions before it, the oldest first. Two questions in one are two. */
export function readQuestions(asked: string, earlier: readonly string[], names: KnownNames): Reading[] {
  const isTalk = (text: string) => smallTalkOf(withoutGreeting(text)) !== undefined;
  let before: Reading | undefined;
  for (const [place, question] of earlier.entries()) {
    if (isTalk(question)) continue;
    const answer = names.answers?.[place];
    const reading = read(question, names, before);
    // Nobody goes on from what was refused.
    if (refusalOf(question, reading.plain)) continue;
    // "Quanto e l'IVA?" that was answered by an invoice asks for no rule.
    const isOfInvoice = reading.topic === "sale-vat" && answer?.shown !== undefined;
    const topic = isOfInvoice ? undefined : reading.topic;
    before = { ...reading, topic, shown: answer?.shown, told: answer && toldIn(answer, reading, names) };
  }
  const readings = partsOf(asked, names, read).map((part) => {
    const reading = read(part, names, isTalk(part) ? undefined : before);
    before = reading;
    return reading;
  });
  // "Quanto ho incassato e quanto ho speso a ottobre?"
  const { time, dueTime } = readings.at(-1)!;
  return readings.map((reading) => (reading.time ? reading : { ...reading, time, dueTime }));
}

function read(asked: string, names: KnownNames, before?: Reading): Reading {
  const whole = readAlone(cluesOf(questionOf(asked, names), names), names);
  if (!before) return whole;
  if (doubts.test(plainText(whole.text))) return before;
  if (beginsAnew(whole, before)) return { ...whole, companies: clientOf(whole, before) };
  const own = readAlone(cluesOf(questionOf(asked, names, before), names), names);
  const ofWhom = withOtherClients(own, before, names);
  const thread = continued(ofWhom, before, (text) => read(text, names));
  // Each is asked for documents of his own.
  const isOfOwnDocuments = ofWhom !== own && thread.topic === "requests";
  const matter = isOfOwnDocuments ? { plain: own.plain, time: own.time, dueTime: own.dueTime } : {};
  // "Rossi ha pagato? E Bianchi?" asks the same of somebody else.
  const isSameForm = thread.topic === before.topic && namesOnlyOther(own.plain) && !ofUsual.test(plainText(own.text));
  const form = isSameForm ? { text: before.text } : {};
  return { ...thread, ...form, ...matter, ...ofSameName(own, thread, before, names), itself: own, before };
}

/** What a question means by itself. */
function readAlone(clues: Clues, names: KnownNames): Reading {
  const matter = matterOf(clues, names);
  const { marked, named, conditions } = clues;
  const { topic, asks, clients, accounts, isWithout } = matter;
  return {
    ...conditions,
    ...datesOf(clues, matter),
    text: clues.text,
    plain: marked,
    guesses: clues.guesses,
    topic,
    isDoubtful: isDoubtful(clues, matter),
    asks,
    companies: named.companies,
    clients,
    parties: named.parties,
    besides: named.besides,
    accounts,
    isWithout: isWithout || undefined,
    unknown: unknownOf(clues, matter, names),
    pick: clues.isOfBestTime ? undefined : pickOf(marked),
  };
}

const reminds =
  /\b(?<!\b(?:ho|abbiamo) )(?:(?:sollecit|chiam|contatt|telefon)(?:are|o|iamo)|chiedere (?:dei |i )?soldi|sent(?:ire|o|iamo)|rincorrere)\b/;

/** The time, by which date it goes, and what is late. */
function datesOf(
  { marked, typed, conditions, named, earlier, dueTime }: Clues,
  { topic, clients, meant, isOfNamed, isOfYear }: Matter,
): Pick<Reading, "overdue" | "time" | "dueTime" | "by"> {
  // Whoever hasn't paid a tax is late with it.
  const isUnpaid =
    clients === "which" && /\bnon (?:l )?(?:ha|hanno|e|sono)(?: ancora)? (?:stat\w )?(?:versat|pagat)/.test(marked);
  // Who is in order has nothing that is late.
  const isInOrder = clients === "which" && /\b(?:in regola|a posto|in pari)\b/.test(marked);
  // Whoever is to be called about his money is late, and "oggi" is when he is called.
  const isReminding = topic === "to-collect" && reminds.test(marked);
  const overdue =
    conditions.overdue ??
    (isUnpaid || isInOrder || (isReminding && named.parties.length === 0) ? { days: 1 } : undefined);
  const by = topic === "sales" || topic === "purchases" ? "issue" : dateOf(meant, marked, typed);
  const isOfCall = isReminding && by === "due";
  // "Sono in ritardo con qualcosa questo mese?" is asked of today, "cosa e scaduto questo mese?" of the month.
  const isOfToday =
    overdue !== undefined &&
    dueTime !== undefined &&
    !dueTime.isUntil &&
    dueTime.period.to >= todayUtc() &&
    !new RegExp(`\\bscadut[aeio] (?:\\w+ )?${timeMark}|${timeMark} .*\\bscadut`).test(marked);
  const time = isOfCall ? undefined : isOfNamed && ofOneOrOther.test(marked) ? notHeldAgainst(meant) : meant;
  // "Chi ne ha di piu?" is about what was spoken of.
  const isOfUsualYear = isOfYear && !earlier?.time && (!earlier || hasOwnTopic({ plain: marked, unknown: [] }));
  return {
    overdue,
    time: time ?? (isOfUsualYear ? { period: usualYear(), preposition: "", isUntil: false } : undefined),
    dueTime: isOfCall || isOfToday ? undefined : dueTime,
    by,
  };
}

function unknownOf(clues: Clues, { accounts }: Matter, names: KnownNames): string[] {
  const { words, best, before, capitals } = clues;
  // "Il telefono di Rossi" is no sale.
  if (clues.isSold && clues.isOfMoney) return words.filter((word) => isAccountWord(word, names.accounts));
  if (accounts.length > 0) return [];
  const { vocabulary, wordsOf } = language.value;
  const usual = wordsOf.get(best?.topic ?? before?.guesses[0]?.topic ?? "") ?? vocabulary;
  return unknownIn(words, usual, capitals, vocabulary);
}

const ofTurnover = new Set<string | undefined>(["ranking", "sales", "purchases"]);

/** Whether another topic is nearly as likely, and no word tells which is meant. */
function isDoubtful(clues: Clues, { topic, accounts, isOfSum, isOnlyLikely }: Matter): boolean {
  const { marked, named, best, next, confidence, isSaid, isCost } = clues;
  if (!next || next.confidence <= near || confidence >= sure || !isOnlyLikely) return false;
  if (clues.isOfDue || isOfSum || clues.isOfMonth || clues.balance || saysTax(marked, topic)) return false;
  // Who names a kind of cost asks for it.
  if ((isCost || accounts.length > 0) && topic === "result") return false;
  // "Quali mesi di affitto sono indietro?" says what is paid for, and whether it is done.
  if (isCost && isSaid && isDealing(topic ?? "")) return false;
  // "Il pastificio mi ha pagata?" says whom. Two who are compared need no more words.
  if (toldAlike(isCost).has(best!.topic) && named.parties.length > (isSaid ? 0 : 1)) return false;
  // "Qualcuno deve qualcosa a me?" says who owes whom.
  if (best!.topic === dealing && isSaid && best!.confidence > 2 * next.confidence) return false;
  // "Chi fattura di piu?" may be taken for either.
  const other = entryOf(next.topic, marked);
  const isSame = other === topic || [topic, other].every((one) => ofTurnover.has(one));
  return !isSame && !(topic && hasExampleLike(marked, topic));
}
