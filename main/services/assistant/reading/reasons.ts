import type { Period, Query, QueryFilter } from "../query";
import { type AskedPeriod, isOfMonths, monthsOf, shifted } from "./periods";
import type { Signs } from "./rows";
import type { Sentence } from "./sentence";
import { hasAny, ofDocuments, queryIn, type Turn } from "./thread";

// Why a document's money isn't its total: "come mai solo 2.400 e non 2.928?"

const isLess =
  /\b(?:solo|soltanto|solamente|appena|poc[oa]|meno|invece d\w+|anziche|tutt[oa]|per intero|differen\w+|divers[oaie]|(?:e|era|erano|sono) (?:di )?piu|piu bass[oa]|inferiore|non (?:torna|corrisponde|coincide)|senza (?:l )?iva|non (?:ha|hanno|c e) (?:l )?iva)\b/;
export function isBareWhy({ plain }: Sentence): boolean {
  return /^(?:(?:e|ma) )*perche(?: mai)?$/.test(plain);
}
/** "L'IVA la paga lui?", "chi versa l'IVA sulla fattura del Comune?" Its invoice tells whose duty that is. */
const isOfDuty =
  /\biva\b.*\b(?:l[ao] (?:paga|versa) (?:lui|il|l[oa]|chi)|l[ao] versiamo|(?:non )?ce l[ao]|chi l[ao] (?:paga|versa))\b|\bchi (?:versa|paga) l iva/;
/** "Ma la fattura non era di 1.195?" */
const isDoubt = /\b(?:non|ma) (?:\w+ ){0,4}(?:era(?:no)?|dovev\w+ essere)\b/;

/** "Cosa è aumentato?", "a cosa è dovuta la differenza?" */
const ofWhatChanged = /^(?:e )?(?:(?:a |da )?(?:che )?cosa|dove) .*\b(?:aument|cresc|cal|diminu|cambiat|dovut)\w*/;

/** What isn't asked of documents. */
const others = "bank result work paper refused draft compared limit of=days late-cost per".split(" ");

/** Nothing is paid of these yet: "perché?" asks for what is wrong with them. */
const unowed = new Set<Query["state"]>(["refused", "draft", "unsent", "sent", "unposted", "posted"]);

/** Amounts that are spoken of, without numbers of documents, days and years. */
function amountsIn({ plain, documents }: Sentence): number[] {
  const said = plain.match(/(?<![\w/.,])\d[\d.]*(?:,\d{1,2})?(?![\w/])/g) ?? [];
  return said
    .filter((one) => !documents.includes(one) && !/^20[12]\d$/.test(one))
    .map((one) => Number(one.replace(/\.(?=\d{3})/g, "").replace(",", ".")))
    .filter((amount) => amount > 31);
}

/** The documents whose money is asked about: those of whoever is named, else what was spoken of. */
export function reasonAsked(
  sentence: Sentence,
  signs: Signs,
  before: Turn | undefined,
  named: QueryFilter,
): Query | undefined {
  const { plain } = sentence;
  const amounts = amountsIn(sentence);
  const old = before && queryIn(before.asked);
  const isOfDocuments = old?.rows.every((one) => ofDocuments.has(one)) === true && !old.per && !old.against;
  const isWhy = signs.has("ask=why") || ofWhatChanged.test(plain);
  const change =
    isWhy && old && !named.party && amounts.length === 0 && sentence.words.length <= 7
      ? changeOf(old, plain, before.earlier)
      : undefined;
  if (change) return change;
  const ofWhom = named.party || named.document ? named : old && isOfDocuments ? spokenOf(before!, old) : undefined;
  if (ofWhom && signs.has("kind=iva") && !signs.has("if") && isOfDuty.test(plain))
    return { rows: ["sales"], ask: "why", amounts: [], only: { party: ofWhom.party, document: ofWhom.document } };
  const isAsked = isWhy ? amounts.length > 0 || isLess.test(plain) : amounts.length > 0 && isDoubt.test(plain);
  const isAfterAmount = isBareWhy(sentence) && isOfDocuments && old?.ask === "amount" && !unowed.has(old.state);
  if (!(isAsked || isAfterAmount) || hasAny(signs, ...others)) return undefined;
  const { party, document, company } = named;
  const whose = party || document ? { party, document, company } : isOfDocuments ? spokenOf(before!, old!) : undefined;
  // "Perché ho speso 5.000 euro?" holds nothing against each other.
  const isCompared = amounts.length > 1 || (amounts.length > 0 && isLess.test(plain));
  if (!whose && (!isCompared || signs.has("tax"))) return undefined;
  return { rows: ["sales", "purchases"], ask: "why", amounts, ...(whose && { only: whose }) };
}

/** "Quanto ho fatturato ad agosto?" - "come mai così poco?" Who or what has changed since the time before is the reason. */
function changeOf(
  { rows, state, only, time, per, against }: Query,
  plain: string,
  before: AskedPeriod | undefined,
): Query | undefined {
  const [period, ...others] = time?.periods ?? [];
  const isOfTotal = !per && !state && !only?.party && !only?.document && !only?.matter;
  if (!isOfTotal || !period || others.length > 0 || !isOfMonths(period)) return undefined;
  if (rows.length > 1 || !(ofDocuments.has(rows[0]!) || rows[0] === "result")) return undefined;
  // "Quanto ho venduto quest'anno?" - "e l'anno scorso?" - "perché di più?"
  const isOfOther = before && before.from !== period.from && monthsOf(before).length === monthsOf(period).length;
  const earlier: Period | undefined = against && "time" in against ? against.time : isOfOther ? before : undefined;
  const isOfLast = earlier === undefined || earlier.from < period.from;
  const former = isOfLast ? (earlier ?? shifted(period, -1)) : period;
  const isOfLess = isOfLast && /\b(?:poc[oah]\w*|men[oi]|bass\w|cal\w+|sces\w|diminu\w+)\b/.test(plain);
  return {
    rows,
    ask: "amount",
    time: isOfLast ? time : { ...time!, periods: [{ from: earlier.from, to: earlier.to }] },
    ...(only && { only }),
    per: rows[0] === "purchases" ? "account" : "party",
    first: { which: isOfLess ? "least" : "most", of: "amount" },
    against: { time: { from: former.from, to: former.to } },
  };
}

function spokenOf({ named, about }: Turn, { only }: Query): QueryFilter | undefined {
  const document = only?.document ?? (named?.document?.length === 1 ? named.document : undefined);
  const party = only?.party ?? about?.party;
  return document ? { document } : party?.length ? { party } : undefined;
}
