import { todayUtc } from "../../../../shared/dates";
import type { Query } from "../query";
import type { Sentence } from "./sentence";
import type { Spoken } from "./spoken";
import { except } from "./things";
import { some } from "./values";

// "Con gli arretrati quanto fa?", "senza contare lo scaduto?" Whether what fell due before counts is said by the words.

const arrears = "(?:arretrat|scadut)[oi]";
/** "Più gli arretrati", but neither "chi ha più arretrati?" nor "i clienti con scaduti" */
const counted =
  "(?<!\\b(?:client|fornitor|aziend|ditt)\\w )con|cont(?:o|iamo|ando)|compres[oi]|compren\\w+|inclus[oi]|inclu\\w+|consider\\w+|anche|pure|piu(?! arr| sca)|mett\\w+|aggiung\\w+";
const withThem = new RegExp(
  `\\b(?:${counted})(?: (?:anche|pure|tutt[oi]|gli|i|l|lo|quell[oi]))* ${arrears}\\b|\\b${arrears} (?:compres|inclus)[oi]\\b`,
);
const withoutThem = new RegExp(`${except}(?:quelli )?${arrears}\\b|\\b${arrears} (?:esclus[oi]|a parte)\\b`);

/** What a question says besides. */
export function withoutArrears(words: string): string {
  return words.replace(withoutThem, "").replace(withThem, "");
}

const anythingLate =
  /^(?:(?:e|ma|quindi|allora|il|la|da|con|per|lui|lei|loro|xazienda) )*(?:non )?(?:(?:c e|ho|ha|abbiamo|hanno|risulta) )?(?:(?:niente|nulla|qualcosa|roba)(?: altro)? (?:di |in |gia )?(?:scadut[oa]|arretrat[oa]|ritardo)|(?<=\bha )(?:scaduti|arretrati))(?: (?:vero|giusto|allora|quindi|per|da|di|il|la|xazienda))*$/;

/**
 * "Quindi non c'è niente di scaduto?", "Rossi ha qualcosa di scaduto?" Either is asked of all that there is, to pay or to
 * collect. Of a customer it is what he owes.
 */
export function anythingLateIn(
  { words, plain, companies }: Sentence,
  spoken: Spoken,
  isOfFirm: boolean,
): Query | undefined {
  const company = some(companies.map(({ id }) => id)) ?? spoken.company;
  const isOfCustomer = spoken.query?.only?.party || (!isOfFirm && /\b(?:ha|hanno|lui|lei|loro)\b/.test(plain));
  if (!anythingLate.test(words.join(" ")) || isOfCustomer || (isOfFirm && !company)) return undefined;
  return {
    rows: ["sales", "purchases", "taxes"],
    state: "late",
    ask: "whether",
    ...(company && { only: { company } }),
  };
}

const ofDelay = /\b(?:sanzion|mult|mora|interess|ravved)\w*/;

/** What is owed for a time with all that fell due before it, or without that. */
export function countingArrears(query: Query, { plain }: Pick<Sentence, "plain">): Query {
  const { state = "open", ask, time, value } = query;
  const isWithout = withoutThem.test(plain);
  const isOfRest = state === "open" || state === "late";
  const isOfCost = value && (value !== "lateCost" || ofDelay.test(plain));
  const isOfSum = ask === "amount" || ask === "number";
  if (!isOfRest || !isOfSum || isOfCost || !(isWithout || withThem.test(plain))) return query;
  const { value: _, ...open } = { ...query, state: "open" as const };
  if (isWithout) return { ...open, time: time ?? { periods: [{ from: todayUtc(), to: "" }], by: "due" } };
  return { ...open, ...(time && { time: { ...time, periods: time.periods.map(({ to }) => ({ from: "", to })) } }) };
}
