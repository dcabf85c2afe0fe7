import { topicOf } from "../../catalogue/catalogue";
import type { RuleDetail } from "../../catalogue/topic";
import { isDealing, saysDealing } from "../dealings";
import type { Reading } from "../reading";
import { connective, hasOwnTopic, interrogative, isTopical, object, pronoun, refers, supposes } from "../references";
import { onlyTax } from "../taxes";
import { isRule, namesBefore, namesSomething, ofSuch, subjectOf, textUpTo } from "./matter";
import type { Turn } from "./turn";

// What else is asked of a rule: another case of it, or a detail.

/** "E se e un ufficio?", "e la benzina?" after a rule */
export function otherCase({ own, said, readAlone, before, companies }: Turn): Reading | undefined {
  if (!isOtherCase(own, before, said, readAlone)) return undefined;
  const { topic, guesses, asks } = before;
  const { time = before.time, dueTime = before.dueTime } = own;
  const amount = own.amount ?? (/\d/.test(said) ? undefined : before.amount);
  return {
    ...own,
    time,
    dueTime,
    amount,
    topic,
    guesses,
    // "Entro quando la posso fare?" after how it is done
    asks: /^(?:entro )?quando\b/.test(said) ? own.asks : asks,
    companies,
    goesOnFrom: textUpTo(before),
    isDoubtful: false,
  };
}

/** Whether one may or must. */
const may = /\b(?:posso|possiamo|devo|dobbiamo|deve|si puo|serve|basta|bisogna)\b/;

/** Below that another case of a rule is no question of its own. */
const certainlyOther = 0.95;

/** The same where no more than a thing is named: "e la ritenuta?" */
const likelyOther = 0.85;

/** After a rule "e se e un ufficio?" and "e la benzina?" ask what it says to that. */
function isOtherCase(
  own: Reading,
  { topic, asks, parties, plain }: Reading,
  said: string,
  readAlone: (text: string) => Reading,
): boolean {
  if (!topic) return false;
  const { guide, isWay, answer } = topicOf(topic);
  if (!isRule(topic) && !((guide || isWay) && asks === "how") && answer) return false;
  const [best] = own.guesses;
  if (asksForDetail(own, topic, said)) return true;
  // "Su 1500 quanto e?"; "quindi quanto gli pago?" is on the one of that case, who has no name.
  const isOfCase = own.amount ? !hasOwnTopic(own) : parties.length === 0 && ofThatCase.test(said);
  if (isRule(topic) && isOfCase && !namesSomething(own) && !own.time) return true;
  // "Che codice?" after the document that a purchase needs
  if (topic === "document-types" && own.topic === "tax-code" && !onlyTax.test(own.plain)) return true;
  // "Nelle mie fatture ce ne sono?" is no question on these invoices.
  const isOfThese = ofSuch.test(said) && (own.topic === undefined || isDealing(own.topic));
  if (isRule(topic) && isOfThese) return true;
  const isBare =
    (connective.test(said) || /\banche$/.test(said)) && said.replace(connective, "").split(" ").length <= 3;
  // "E la ritenuta?" after the VAT of a boiler; "e l'IVA?" after a dinner is on the dinner.
  // "E lo recupero?" is on what was spoken of, "e la devo conservare?" another rule on the same.
  const asked = pronoun.test(said)
    ? readAlone(`${own.plain.replace(object, "")} ${subjectOf({ topic, plain }, own.asks)}`)
    : own;
  const isOtherRule =
    asked.topic !== undefined &&
    asked.topic !== topic &&
    asked.topic !== "sale-vat" &&
    (isRule(asked.topic) || asked.topic === "deadlines" || !topicOf(asked.topic).answer) &&
    ((asked.guesses[0]?.confidence ?? 0) >= likelyOther || /\b(?:cu|770|lipe|imu|tari|inps)\b/.test(own.plain));
  const isOther = isOtherRule && !supposes.test(said);
  if (isRule(topic) && !isOther && (isAsWell.test(said) || (namesCase.test(said) && !namesBefore.test(said))))
    return true;
  // "Quindi la posso ignorare?", "e i sanitari li compro io?"
  const isUnclear = (best?.confidence ?? 0) < likelyOther && own.time === undefined;
  const isGuess = own.topic === undefined || (!isDealing(own.topic) && (best?.confidence ?? 0) < 0.6);
  if (isUnclear && isGuess && !isOtherRule && refers(said) && may.test(said) && !namesBefore.test(own.plain))
    return true;
  const isOfMoney = own.topic === undefined || isDealing(own.topic);
  if (isUnclear && isOfMoney && own.unknown.length > 0 && connective.test(said) && !interrogative.test(said))
    return true;
  return (
    (isBare && !saysDealing(own.plain) && !interrogative.test(said) && !isOtherRule) ||
    (supposes.test(said) &&
      ((best?.confidence ?? 0) < certainlyOther ||
        (isRule(topic) && /^(?:e |ma )?se\b/.test(said) && !interrogative.test(said))))
  );
}

/** "Nemmeno se superano 77 euro?" */
const isAsWell = /^(?:e |ma )?(?:anche|nemmeno|neanche|neppure)\b/;

/** "E il trapano nuovo da 700 euro?", "e il vestito che metto in negozio?", but not "e la ritenuta?" */
const namesCase =
  /^(?:(?:(?:e|ma|invece) )+(?:per )?(?:il|lo|la|l|i|gli|le|un|uno|una|al|allo|alla|all|ai|agli) \w+(?! .*\b(?:chi|qual\w*|quant\w*|quando|come|dove|cosa|perche|dev\w+|dobbiamo|poss\w+|puo|serve|va|vanno|bisogna|pag\w+|vers\w+|mett\w+ (?:in fattura|l)|f(?:accio|atto|are))\b)|(?:il|lo|la|l|i|gli|le) \w+(?: \w+)?$)/;

/** "Quanto gli pago?", "chi lo paga?" */
const ofThatCase =
  /\b(?:gli|le) (?:pag|do\b|dev|dar|vers|trat+|teng|facc|bonific)|\bchi l[oaie] (?:pag|vers|mett|fa\b)|\bl[oa]? (?:ho|ha|hanno|abbiamo) (?:gia )?(?:pagat|versat)|^(?:e |ma )?va (?:mandat|inviat|trasmess|fatt)/;

const detailWords = {
  term: /\b(?:quando|entro|termin\w+|scad\w+|che giorno|giorno dopo|quant\w+ (?:tempo|giorni))\b/,
  years: /\b(?:quanti|piu) anni\b/,
  penalty: /\b(?:mult[ae]|sanzion\w+|ritardo|tardi|dimentic\w+|salt\w+|risch\w+|succede)\b/,
  vat: /\biva\b/,
  refund: /\biva\b(?: (?:la|me|si|posso))* recuper\w+/,
  wording: /\b(?:scriv\w+|dicitur\w+|scritt[ao]|fras[ei])\b(?: metto)?(?: (?:in|nella|sulla) fattura)?/,
  doer: /\b(?:commercialist\w|consulente|studio|io|noi)\b|\bchi (?:la|lo|li|ci|se)\b/,
  // "Dove lo metto?" asks for the way.
  proof:
    /(?<!\b(?:dove|come)\b.*)\b(?:scontrin\w+|ricevut[ae]|senza (?:la )?fattura|non ho (?:la )?fattura)\b(?!.*\b(?:dove|come)\b)/,
  receipt: /\bscontrin\w+/,
  standing:
    /\b(?:a (?:che punto|quanto)|quanto (?:mi |le |gli )?(?:manca|rest|riman)\w*|(?:sta|sto|sono|e) (?:\w+ )?(?:tranquill|larg|comod|dentro|vicin|lontan|sotto|sopra)\w*|rischi\w*(?: di uscire)?)\b/,
} satisfies Record<RuleDetail, RegExp>;

/** "Entro quando lo mando?", "va pagata l'IVA?" after the document for a purchase from abroad */
function asksForDetail(own: Reading, topic: string, said: string): boolean {
  const words = (topicOf(topic).details ?? []).map((detail) => detailWords[detail]).filter((form) => form.test(said));
  // "La multa quant'e se sforiamo?"
  const rest = words
    .reduce((text, form) => text.replace(new RegExp(form, "g"), " "), said)
    .replace(/\bse (?:\w+ )?\w+$/, "");
  return (
    words.length > 0 &&
    !namesSomething(own) &&
    !own.time &&
    !rest.split(" ").some((word) => isTopical(word) && !/^far/.test(word))
  );
}
