import { isDealing } from "./dealings";
import type { Reading } from "./reading";
import {
  details,
  hasOwnTopic,
  ofAnyone,
  ofBoth,
  ofHim,
  ofOtherPeople,
  ofOthers,
  ofReminder,
  oneOfThose,
  refers,
  whichInvoices,
} from "./references";
import { otherCase } from "./thread/cases";
import { costOfThing, ofOtherThing, owedForCost, suppliersOfCost, withoutThing } from "./thread/costs";
import {
  codeInInvoice,
  laterThanThose,
  leftToBeDone,
  mostUrgent,
  ofOneSide,
  onThatDocument,
  receivedOnes,
  sendingLate,
  unsentOnes,
  wayIfItHappens,
} from "./thread/documents";
import { isOpen, namesSomething, ofSide } from "./thread/matter";
import {
  dataOfParty,
  habitOfPayer,
  isOfBest,
  nextInOrder,
  ofThem,
  paysInTime,
  widened,
  withOneBefore,
  withoutSomebody,
  withWhomItTold,
} from "./thread/people";
import {
  besideOther,
  besideUsual,
  flowsCompared,
  shareOfSum,
  shortOfAmount,
  sumOfThem,
  totalVat,
  vatByRate,
  vatOfThem,
  withOrWithoutVat,
} from "./thread/sums";
import {
  amountDue,
  codeOfTax,
  figuresOfReport,
  formOfThatTax,
  onSameTax,
  stampOnThat,
  taxOfThatCode,
  whySoMuch,
} from "./thread/taxes";
import {
  besideNextTime,
  besideTime,
  bestOfTimes,
  bothTimes,
  isOnAnother,
  monthOfTax,
  ofSum,
  onBestMonth,
  otherMonths,
} from "./thread/times";
import { ownQuestion, together } from "./thread/together";
import { openOnes } from "./thread/topics";
import type { Step, Turn } from "./thread/turn";
import { wayAfterWay, wayToRecord } from "./thread/ways";
import { plainText, withoutGreeting } from "./words";

// What a question takes from the one before it. It is read twice: as it stands, and with what was spoken of put in, as
// whoever hears it does: "come la pago?" after VAT is "come pago l'IVA?".

/** The first that knows the question reads it. */
const steps: Step[] = [
  otherMonths,
  vatOfThem,
  sumOfThem,
  withOrWithoutVat,
  dataOfParty,
  flowsCompared,
  monthOfTax,
  onBestMonth,
  nextInOrder,
  withoutSomebody,
  shareOfSum,
  shortOfAmount,
  mostUrgent,
  laterThanThose,
  receivedOnes,
  wayToRecord,
  paysInTime,
  besideUsual,
  besideOther,
  habitOfPayer,
  stampOnThat,
  onThatDocument,
  wayIfItHappens,
  leftToBeDone,
  ofOneSide,
  totalVat,
  vatByRate,
  sendingLate,
  codeInInvoice,
  figuresOfReport,
  formOfThatTax,
  taxOfThatCode,
  amountDue,
  codeOfTax,
  whySoMuch,
  wayAfterWay,
  onSameTax,
  unsentOnes,
  otherCase,
  costOfThing,
  withoutThing,
  ofOtherThing,
  bestOfTimes,
  ownQuestion,
  bothTimes,
  besideNextTime,
  besideTime,
  owedForCost,
  suppliersOfCost,
];

/** A question that goes on, with what the one before it tells. */
export function continued(own: Reading, last: Reading, readAlone: (text: string) => Reading): Reading {
  // What was only understood by the invoice that it was on leaves open what was asked before it.
  const { shown, told } = last;
  const isOfOneBefore = shown || (own.time && !hasOwnTopic(own));
  if (!last.topic && isOfOneBefore && last.before?.topic)
    return continued(own, { ...last.before, shown, told }, readAlone);
  const turn = turnOf(own, last, readAlone);
  for (const step of steps) {
    const reading = step(turn);
    if (reading) return reading;
  }
  return together(turn);
}

function turnOf(own: Reading, last: Reading, readAlone: (text: string) => Reading): Turn {
  const said = plainText(withoutGreeting(own.text));
  const isOfBoth = ofBoth.test(said) || (ofSum.test(said) && isOnAnother(last));
  const isOfThem = details.has(own.topic ?? "") && ofThem.test(said) && !namesSomething(own);
  const isOfHim =
    (isOfThem || ofHim.test(said) || isOfBest(own, last, said) || ofReminder.test(said)) && !ofAnyone.test(said);
  const previous = isOfHim ? withWhomItTold(last, isOfThem) : last;
  const isOfOtherClient = own.companies.length > 0;
  const isOfAnyone =
    (ofAnyone.test(said) && !ofHim.test(said) && !isOfBoth) || (ofOtherPeople.test(said) && !isOfOtherClient);
  const before = isOfOtherClient ? previous : goneOnFrom(previous, said, isOfHim, isOfBoth);
  const isOneOfThose = own.pick !== undefined && oneOfThose.test(said);
  return {
    own,
    last,
    said,
    readAlone,
    goOn: (question, after) => continued(question, after, readAlone),
    previous,
    before,
    companies: isOfOtherClient || own.clients || isOfAnyone ? own.companies : before.companies,
    isOfHim,
    isOfBoth,
    isOfAnyone,
    isOfOtherClient,
    isOneOfThose,
    isElliptic: !details.has(own.topic ?? "") && (isOneOfThose || leavesOpen(own, last, said)),
    isReferring: isOnLast(own, last, said),
    ofOpen: openOnes(own, before),
  };
}

function goneOnFrom(previous: Reading, said: string, isOfHim: boolean, isOfBoth: boolean): Reading {
  if (ofOthers.test(said)) {
    const rest = /\bil resto\b/.test(said) ? { ...previous, shown: undefined } : previous;
    return widened(rest, isOfHim, /\bgenerale\b/.test(said));
  }
  return isOfBoth ? withOneBefore(previous, said) : previous;
}

function leavesOpen(own: Reading, last: Reading, said: string): boolean {
  return (
    !hasOwnTopic(own) ||
    (last.parties.length > 0 && ofOneInvoice.test(said)) ||
    (isDealing(last.topic ?? "") && whichInvoices.test(said))
  );
}

function isOnLast(own: Reading, last: Reading, said: string): boolean {
  // "Siamo in pari coi pagamenti?" after the rent, or after somebody who was named
  const isStanding = isOpen(own.topic) && namesSomething(last) && standsSo.test(said) && !ofSide.test(said);
  // "In tutto quanti soldi mi servono?" after what falls due by Monday
  const isNeeded = isOpen(own.topic) && isOpen(last.topic) && /\b(?:serv|occorr)(?:e|ono)\b/.test(said);
  return isNeeded || refers(said) || ofReminder.test(said) || details.has(own.topic ?? "") || isStanding;
}

/** "E la fattura di aprile?" after somebody's */
const ofOneInvoice = /^(?:e |ma )?la (?:fattura|bolletta) d\w+ \w+$/;

const standsSo = /\b(?:sono|siamo|stiamo) (?:gia |ancora |tutti )?(?:a posto|in regola|in pari|indietro|in ritardo)\b/;
