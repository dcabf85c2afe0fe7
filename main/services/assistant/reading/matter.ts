import type { LedgerAccount } from "../../../../shared/contracts";
import { todayUtc } from "../../../../shared/dates";
import { asksOf } from "./asking";
import { type AskedClients, firmTopicOf } from "./clients";
import { type Clues, likelyEntry } from "./clues";
import { dealingOf, isDealing, saysDealing } from "./dealings";
import { sure } from "./lessons";
import type { Reading } from "./reading";
import { besidesDocument, leavesOut, ofSpending } from "./references";
import { ofTaxes, taxTopicOf } from "./taxes";
import type { AskedTime } from "./times";
import { dateOf } from "./when";
import { type KnownNames, nameOfParty } from "./whom";

// What a question asks for: from what it is likely about to the entry of the catalogue that answers it.

export interface Matter {
  topic?: string;
  asks: Reading["asks"];
  clients?: AskedClients;
  accounts: LedgerAccount[];
  /** Whether what they are for is left out. */
  isWithout: boolean;
  /** The time that is meant: money to come has its own. */
  meant?: AskedTime;
  /** Whether several clients of the firm are asked about. */
  isOfSeveral: boolean;
  /** Whether those who are named are held against each other. */
  isOfNamed: boolean;
  /** Whether whatever comes to a sum is looked for. */
  isOfSum: boolean;
  /** Whether the year is meant where no time is named. */
  isOfYear: boolean;
  /** Whether nothing but the guess and whom it is about has told the topic. */
  isOnlyLikely: boolean;
}

export function matterOf(clues: Clues, names: KnownNames): Matter {
  const { marked, typed, spoken, time, conditions, named, isOfFirm } = clues;
  const entry = likelyEntry(clues, names);
  const meant = moneyAhead(clues, entry) ?? time;
  const later = entryAhead(clues, entry, meant);
  const accounts = accountsOf(clues);
  const isOfSum = conditions.amount !== undefined && ofWhose.test(marked);
  const asks = isOfSum || (time && /^differenza/.test(marked)) ? "data" : asksOf(spoken);
  const isOfOneOf = isOfPayer(clues) || (clues.balance && /\b(?:chi|qualcuno|nessuno)\b/.test(marked));
  const clients = clues.ofFirm ?? (isOfFirm && isOfOneOf ? "which" : undefined);
  const isOfSeveral = clients !== undefined || named.companies.length > 1;
  const isOfNamed = holdsNamed(clues, later);
  const ofMoney = moneyOf(clues, later, asks);
  const ofThem = isOfNamed
    ? dealingOf(marked)
    : names.companies.length > 1
      ? firmTopicOf(marked, ofMoney, isOfSeveral)
      : ofMoney;
  const ofMatter = ofWhatIsSaid(clues, later, ofThem, asks);
  const isLeftOut = leavesSomethingOut(clues, later, accounts);
  const isOfThings = accounts.length > 0 && named.parties.length === 0 && named.besides === undefined;
  const isWithout = isLeftOut && isOfThings && later === "result" && ofSpending.test(marked);
  // The advance of November is that on income, the one on VAT is paid in December.
  const isOfIncome = ofMatter === "vat-advance" && !/\biva\b/.test(marked) && time?.period.from.slice(5, 7) === "11";
  const told = isLeftOut && !isWithout ? undefined : isOfIncome ? "f24" : taxTopicOf(marked, ofMatter, asks);
  // "Cosa non ho ancora pagato di ottobre?" is about the invoices of that month.
  const isOfPast = told === "due" && time !== undefined && time.period.to < todayUtc();
  const topic = isOfPast && dateOf(time, marked, typed) === "issue" ? "to-pay" : isOfSum ? "sales" : told;
  return {
    topic,
    asks,
    clients,
    accounts,
    isWithout,
    meant,
    isOfSeveral,
    isOfNamed,
    isOfSum,
    isOfYear: isOfSeveral && (later === "ranking" || later === "result"),
    isOnlyLikely: topic === ofThem,
  };
}

/** When money is to come or to be paid, where that is asked. */
function moneyAhead({ marked, tense, dueTime, before }: Clues, entry: string | undefined): AskedTime | undefined {
  // What arises in a time has begun, also where its tax is still to be paid.
  const isOfTax = ofTaxes.has(before?.topic ?? "");
  // "Ho entrate a dicembre?" is asked of what is still to come.
  const isExpecting =
    /\b(?:ho|abbiamo|ci sono) (?:\w+ )?(?:entrate|incassi)\b/.test(marked) &&
    dueTime !== undefined &&
    dueTime.period.from > todayUtc();
  const isAhead = (tense === "ahead" || isExpecting) && !isOfTax;
  return isAhead && (entry === "result" || isDealing(entry ?? "")) ? dueTime : undefined;
}

/** What is paid and collected in time to come is still open. */
const toCome: Record<string, string> = { "in-and-out": "open-items", paid: "due", collected: "to-collect" };

function entryAhead({ marked, tense }: Clues, entry: string | undefined, meant?: AskedTime): string | undefined {
  if (!meant) return entry;
  const { period, isUntil } = meant;
  const today = todayUtc();
  // "Quanto incassa entro fine mese?"
  const isFromToday = (period.from === today || (isUntil && tense !== "over")) && period.to > today;
  if (period.from <= today && !isFromToday) return entry;
  return toCome[entry === "result" && /\bsp(?:es|end)/.test(marked) ? "paid" : (entry ?? "")] ?? entry;
}

/** The costs and revenues that it is about. */
function accountsOf({ marked, things, isCost, isSold }: Clues): LedgerAccount[] {
  if (isSold) return [];
  const costs = things.filter(({ nature }) => nature === "costo");
  return costs.length > 0 && !isCost && /\b(?:spes|spend|cost)/.test(marked) ? costs : things;
}

/** "Chi paga piu luce?" */
function isOfPayer({ marked, isCost, ofFirm }: Clues): boolean {
  return isCost && (ofFirm === "which" || /(?<!\b(?:a|da|di) )\bchi (?!(?:mi|ci|dev\w+)\b)/.test(marked));
}

/** "Lavoro di piu con Rossi o con Bianchi?" holds these two against each other. */
function holdsNamed({ marked, named }: Clues, later: string | undefined): boolean {
  return (
    (later === "ranking" || isDealing(later ?? "")) &&
    /\b(?:piu|meno)\b/.test(marked) &&
    new Set(named.parties.map(nameOfParty)).size > 1
  );
}

/** What is paid for is nobody's debt to the user. */
const ofCosts: Record<string, string> = {
  sales: "purchases",
  collected: "paid",
  "to-collect": "to-pay",
  "open-items": "to-pay",
  due: "to-pay",
  // "Chi paga piu luce?"
  "payment-days": "result",
};

/** What is paid for is told by what it costs, or by what is still to be paid. */
function moneyOf(
  { marked, things, isCost, isSold }: Clues,
  later: string | undefined,
  asks: Reading["asks"],
): string | undefined {
  // "Quanto devo di luce?"
  const isOwed =
    isCost &&
    later === "result" &&
    ["to-pay", "due"].includes(dealingOf(marked)) &&
    !/\bquanto (?:pag(?:o|hiamo)|esce)\b/.test(marked);
  // "Pago in tempo i fornitori?"
  const isOfPaying = later === "payment-days" && /\bfornitor/.test(marked) && asks === "data";
  if (isOwed || isOfPaying) return "to-pay";
  // "La luce e pagata?"
  if (isCost && later === "result" && /\b(?:e|sono|stat\w) (?:gia )?(?:pagat|saldat)\w$/.test(marked)) return "paid";
  // "Mi costa di piu la luce o la merce?"
  if (isCost && things.length > 1 && later === "ranking") return "result";
  if (isSold) return later === "result" ? "sales" : later;
  return isCost ? (ofCosts[later ?? ""] ?? later) : later;
}

const bestCustomer =
  /\b(?:mi[ao]|nostr[ao]) (?:(?:miglior\w*|principale?|maggiore?) (?:client|fornitor)|(?:client|fornitor)\w+ (?:miglior|principal|maggior))/;

/** "E senza Rossi?" can't be told, and Rossi alone is no answer. Of costs one kind can be left out. */
function leavesSomethingOut(
  { marked, conditions, named }: Clues,
  later: string | undefined,
  accounts: readonly LedgerAccount[],
): boolean {
  const isSum = later === "result" || isDealing(later ?? "");
  return (
    (isSum &&
      !conditions.isAhead &&
      ((leavesOut.test(marked) && named.parties.length + accounts.length > 0) || besidesDocument.test(marked))) ||
    (later === "result" && named.besides !== undefined) ||
    // Who the best customer is has to be asked first.
    (isDealing(later ?? "") && bestCustomer.test(marked))
  );
}

/** What the words say of money beyond any guess. */
function ofWhatIsSaid(
  clues: Clues,
  later: string | undefined,
  ofThem: string | undefined,
  asks: Reading["asks"],
): string | undefined {
  const { marked, conditions, named, best, isOfFirm, isCost, isSold } = clues;
  // "Quali abbiamo pagato solo per meta?" asks for those, not how a part is recorded.
  // "Fatture oltre 90 giorni" are open ones, too.
  const isOfOpen =
    conditions.isPartly || (conditions.overdue !== undefined && /^(?:ranking|sales|purchases)$/.test(ofThem ?? ""));
  const ofPart = isOfOpen && asks === "data" ? dealingOf(`fatture aperte ${marked}`) : ofThem;
  // What the clients of a firm have to "versare" are their taxes.
  const isOfTaxes = isOfFirm && isDealing(ofPart ?? "") && /\bdev\w+ versare\b/.test(marked) && asks === "data";
  if (isOfTaxes) return "f24";
  const isLikelyBeyond = later === undefined || (later === "beyond" && best!.confidence < sure);
  if (isOfFirm && isOfPayer(clues) && isLikelyBeyond) return "result";
  // "Sono indietro con l'affitto?": what is paid for and whether it is done tell enough.
  const isOfCost =
    ((isCost && !isSold) || (named.parties.length > 0 && later === undefined && best?.topic !== "profile")) &&
    !conditions.isPartly &&
    isLikelyBeyond &&
    asks === "data" &&
    saysDealing(marked);
  return isOfCost ? dealingOf(isCost ? `fornitori ${marked}` : marked) : ofPart;
}

/** "5548,56 di chi e?", "cos'e quel 587,60?" look for whatever comes to that. */
const ofWhose =
  /^(?:e |ma )?(?:(?:di|a|da) chi|cos|(?:che|quale) (?:fattura|bonifico))\b.*\bxsomma$|^xsomma (?:(?:di|a|da) chi|cos)\b/;
