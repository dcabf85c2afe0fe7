import { ofUsual } from "../conditions";
import { isDealing } from "../dealings";
import { usualYear } from "../periods";
import type { Reading } from "../reading";
import { againstOther } from "../references";
import { ofTaxes } from "../taxes";
import { plainText } from "../words";
import { hasOwnSum } from "./costs";
import { askedAgain, isDealingOrResult, joinedText, namesSomething, ofSums, textUpTo } from "./matter";
import { ofDifference } from "./times";
import type { Turn } from "./turn";

// What is asked of a sum that was told: its VAT, its share, what it lacks, what it is beside another.

/** "E l'IVA?" after what was sold in a month is that of these sales. */
export function vatOfThem({ own, last, readAlone }: Turn): Reading | undefined {
  const isOfDocuments = (last.topic === "sales" || last.topic === "purchases") && last.time && !last.shown;
  if (
    !isOfDocuments ||
    last.parties.length + last.unknown.length > 0 ||
    !/^(?:e |ma )?(?:l |di )?iva(?: (?:su|di) (?:quell|quest)\w+)?$/.test(own.plain)
  )
    return undefined;
  const { topic, plain, guesses } = readAlone(`iva ${last.topic === "sales" ? "sulle vendite" : "sugli acquisti"}`);
  return { ...askedAgain(own, last), topic, plain, guesses, by: "issue" };
}

/** "Quanti soldi sono?" is the sum of what was spoken of. */
export function sumOfThem({ own, last, said, readAlone, goOn }: Turn): Reading | undefined {
  if (!own.topic || !ofThatSum.test(said) || !(isDealing(last.topic ?? "") || ofTaxes.has(last.topic ?? "")))
    return undefined;
  return goOn({ ...readAlone("quanto"), text: own.text, topic: undefined }, last);
}

/** "Senza?" after a sum with VAT */
export function withOrWithoutVat({ own, last, said }: Turn): Reading | undefined {
  if (!last.vat || !/^(?:e |ma )?(?:con|senza)$/.test(said)) return undefined;
  return { ...askedAgain(own, last), vat: said.endsWith("con") ? "with" : "without" };
}

/** "Quanto e uscito? E entrato? Differenza?" */
export function flowsCompared({ own, last, said }: Turn): Reading | undefined {
  const flows = [last.topic, last.before?.topic];
  if (!ofDifference.test(said) || !flows.includes("collected") || !flows.includes("paid") || last.parties.length > 0)
    return undefined;
  return { ...askedAgain(own, last), topic: "in-and-out" };
}

/** "E in percentuale?" after what somebody was invoiced */
export function shareOfSum({ own, last, said }: Turn): Reading | undefined {
  if (!ofShare.test(said) || !(last.topic === "ranking" || ofSums.has(last.topic ?? ""))) return undefined;
  const topic = last.topic === "sales" && last.parties.length > 0 ? "ranking" : last.topic;
  return { ...askedAgain(own, last), topic };
}

/** "E quanto manca a 80.000?" after what was invoiced; the limit of the flat rate is a question of its own. */
export function shortOfAmount({ own, last }: Turn): Reading | undefined {
  if (!own.amount || !isShortOf.test(own.plain) || !ofSums.has(last.topic ?? "")) return undefined;
  const { text, amount, plain } = own;
  return own.topic === "flat-rate"
    ? own
    : { ...last, text, amount, plain, goesOnFrom: textUpTo(last), pick: undefined };
}

/** "Quanto ho speso di materiale a ottobre? Piu della media?", "e ogni fattura di quanto e?" */
export function besideUsual({ own, last, said }: Turn): Reading | undefined {
  const isOfSame = own.each === "document" || (own.each === "average" && ofUsual.test(said));
  if (isOfSame && !namesSomething(own) && !hasOwnSum.test(own.plain) && ofSums.has(last.topic ?? "")) {
    const { time = last.time, each } = own;
    return { ...last, text: own.text, goesOnFrom: textUpTo(last), time, each };
  }
  return undefined;
}

/** "Piu o meno dell'affitto?" after the petrol */
export function besideOther({ own, last, said, previous }: Turn): Reading | undefined {
  const compared = withOther(own, previous, said);
  return compared ? { ...compared, goesOnFrom: textUpTo(last) } : undefined;
}

/** "Totale IVA?" after invoices is what stands on them. */
export function totalVat({ own, last, said }: Turn): Reading | undefined {
  if (!(last.topic === "sales" || last.topic === "purchases") || !vatOnThem.test(said)) return undefined;
  const side = last.topic === "sales" ? "vendite" : "acquisti";
  return {
    ...askedAgain(own, last),
    topic: "vat-rates",
    plain: `iva ${side}`,
    itself: own,
    before: last,
  };
}

/** "Divisa per aliquota?" after the VAT or the sales of a month is of that month. */
export function vatByRate({ own, last }: Turn): Reading | undefined {
  if (own.topic !== "vat-rates" || own.time || !last.time) return undefined;
  const { companies, parties } = namesSomething(own) ? own : last;
  return { ...own, companies, parties, time: last.time, goesOnFrom: textUpTo(last), isDoubtful: false };
}

/** What the last question was about before something else was held against it. */
function firstOf(last: Reading): Reading {
  return last.before && againstOther.test(plainText(last.text)) ? firstOf(last.before) : last;
}

/** "Piu o meno dell'affitto?", "e l'affitto costa di piu?" after the petrol holds the two against each other. */
function withOther(own: Reading, before: Reading, said: string): Reading | undefined {
  const last = firstOf(before);
  // "Piu dell'affitto? E della luce?"
  const isNext = last !== before && /^(?:e |o )(?:di|a|d?all?\w?|dell?\w?|dei) /.test(said);
  const isOther = isNext || againstOther.test(said);
  const isAsked = isOther || (/\b(?:piu|meno)$/.test(said) && !/\b(?:chi|qual\w*|cosa|quando|dove)\b/.test(said));
  const named = own.accounts.length + own.parties.length + own.companies.length;
  if (!isAsked || own.time || own.amount || named !== 1) return undefined;
  const isAnother = <One>(ones: readonly One[], others: readonly One[]) => others.length === 1 && others[0] !== ones[0];
  const isAlike =
    own.accounts.length === 1
      ? last.topic === "result" && last.accounts[0] !== own.accounts[0]
      : own.parties.length === 1
        ? isAnother(own.parties, last.parties)
        : isAnother(own.companies, last.companies) && last.parties.length === 0 && isDealingOrResult(last.topic);
  if (!isAlike) return undefined;
  const [one, other] = isOther ? [last, own] : [own, last];
  return {
    ...last,
    text: isNext ? `${before.text} ${own.text}` : own.text,
    plain: joinedText(last.plain, own.plain),
    accounts: [...one.accounts, ...other.accounts],
    parties: [...one.parties, ...other.parties],
    companies: [...new Set([...one.companies, ...other.companies])],
    time: last.time ?? (last.topic === "result" ? { period: usualYear(), preposition: "", isUntil: false } : undefined),
    each: undefined,
  };
}

const ofThatSum =
  /^(?:(?:e|ma|quindi) )*quant\w (?:soldi|euro) (?:e|sono|fa|fanno|viene|vengono)(?: in (?:tutto|totale))?$/;

const ofShare =
  /^(?:(?:e|ma|in|che|quale|quanto|la) )*(?:percentuale|per cento|quota|fetta|pesa|incide)(?: (?:e|fa|sul|del|su)\b.*)?$/;

/** "Quanto mi manca per arrivare a 80.000?" */
export const isShortOf = /\bquanto (?:mi |ci )?manca\w*\b.* xsomma\b/;

const vatOnThem =
  /^(?:(?:e|ma|di|cui|il) )*(?:totale (?:dell |d |di )?iva|quant[ao] (?:e |era )?(?:l |di |d )?iva(?: c e| c era| in tutto)?|(?:l )?iva (?:in tutto|totale|complessiva))$/;
