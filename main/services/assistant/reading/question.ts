import { topicOf } from "../catalogue/catalogue";
import { isAccountWord } from "./accounts";
import type { Classifier } from "./classifier";
import { type AskedClients, readClients } from "./clients";
import { type Conditions, readConditions } from "./conditions";
import { certain, language } from "./lessons";
import { type Phrased, phrase } from "./phrasing";
import type { Reading } from "./reading";
import type { AskedTime } from "./times";
import { readTimes } from "./when";
import { type KnownNames, nameThem, withoutLeftOut } from "./whom";

// What a question says, whatever it asks for: of whom, of when, and what else narrows it down.

export interface Question extends Phrased {
  /** With marks for names, times and numbers. */
  marked: string;
  words: string[];
  conditions: Conditions;
  time?: AskedTime;
  dueTime?: AskedTime;
  named: ReturnType<typeof withoutLeftOut>;
  /** Whether a firm asks that names nobody. */
  isOfFirm: boolean;
  /** Of which of its clients it asks then. */
  ofFirm?: AskedClients;
  /** The question before, where this one goes on from it. */
  before?: Reading;
  /** The same where its time still counts. */
  earlier?: Reading;
}

export function questionOf(asked: string, names: KnownNames, before?: Reading): Question {
  const phrased = phrase(asked, names, before);
  const { rest: unconditioned, ...conditions } = readConditions(withAmount(phrased.plain, before));
  // How late something is paid is no time that the next question counts from.
  const earlier = before?.topic === "late-tax" ? undefined : before;
  const { rest, ...times } = readTimes(unconditioned, phrased.tense, earlier);
  const named = withoutLeftOut(
    nameThem(rest.split(" "), names, {
      vocabulary: language.value.vocabulary,
      capitals: phrased.capitals,
      isThing: (word) => isAccountWord(word, names.accounts),
      isReply:
        before !== undefined && (before.parties.length + before.companies.length > 0 || isOfSomebody(before.topic)),
    }),
    names,
  );
  const isOfFirm = names.companies.length > 1 && !names.chosen && named.companies.length + named.parties.length === 0;
  const { clients: ofFirm, rest: marked } = readFirm(named.words.join(" "), isOfFirm, language.value.classify);
  const words = marked.split(" ");
  return { ...phrased, ...times, marked, words, conditions, named, isOfFirm, ofFirm, before, earlier };
}

/** "E per 100?" after an amount is one, too. */
function withAmount(plain: string, before: Reading | undefined): string {
  if (!before) return plain;
  const lastNumber = before.amount
    ? /(?<=^|[a-z] )\d[\d.,]*(?=$| (?:allora|invece)$)/
    : /(?<=\b(?:sono|per|su) )(?!20[12]\d$)\d[\d.,]{2,}$/;
  return plain.replace(lastNumber, "$& euro");
}

function isOfSomebody(topic: string | undefined): boolean {
  return topic !== undefined && topicOf(topic).takes?.includes("party") === true;
}

/** How many clients there are, which, and who comes first are questions of their own. */
function readFirm(marked: string, isOfFirm: boolean, classify: Classifier): ReturnType<typeof readClients> {
  const found = isOfFirm ? readClients(marked) : { rest: marked };
  const [best] = found.clients ? classify(marked) : [];
  const isOwn = best?.topic === "parties" || best?.topic === "studio-queue";
  return isOwn && best.confidence >= certain ? { rest: marked } : found;
}
