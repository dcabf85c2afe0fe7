import { accounts } from "./accounts";
import { deductibleShare } from "./amounts";
import type { Company, DeductibilityRule, Invoice, InvoiceLine, LedgerAccount } from "./contracts";
import { descending } from "./lists";

// How much of the VAT of a purchase its company's own rules let it deduct.

interface Kind {
  category: RegExp;
  /** What suppliers write for the things that the category names. */
  said: RegExp;
  /** The ATECO codes, those of 2025 and of before, of those who buy them to sell, or to use them up in what they sell. */
  traders: RegExp;
}

const cars: Kind = {
  category: /\bauto\b|autovettur|automobil|veicol/,
  said: /\b(?:autovettur\w+|automobil\w+)\b/,
  traders: /^(?:45|46\.71|47\.81|95\.31)/,
};

const kinds: Kind[] = [
  {
    category: /carburant/,
    // What heats a building or drives a tractor is no fuel of cars.
    said: /^(?!.*\b(?:riscaldamento|agricol\w+)).*\b(?:carburant\w+|gasolio|benzin\w+|diesel|autotrazione)\b/s,
    traders: /^(?:46\.[78]1|47\.3)/,
  },
  {
    category: /telefon/,
    said: /\b(?:telefon[oi]|cellular[ei]|smartphone|(?:line[ae]|traffico) telefonic\w+)\b/,
    traders: /^(?:46\.5|47\.4)/,
  },
  cars,
];

/** The trades that the sector of a rule may name, by the first digits of their ATECO codes. */
const trades: [sector: RegExp, ateco: RegExp][] = [
  [/agricol/, /^0[1-3]/],
  [/industri|manifattur|produzion/, /^(?:[12]|3[0-3])/],
  [/edil|costruzion/, /^4[1-3]/],
  [/commerc/, /^4[5-7]/],
  [/trasport|logistic/, /^(?:49|5[0-3])/],
  [/ristora|alberg|turis/, /^5[56]/],
  [/profession|consulen/, /^(?:69|7[0-5])/],
];

/** What the law lets everybody deduct of a car, as long as the company has no rule of its own for it. */
export const carRule: DeductibilityRule = {
  id: "rule-autovetture",
  category: "Autovetture",
  sector: "generale",
  costDeductibilityPercent: 20,
  vatRecoverabilityPercent: 40,
  suggestedAccountCode: accounts.generalCosts,
  suggestedCause: "DOCUMENTO_SPESA",
  note: "Auto a uso promiscuo: acquisto, noleggio e manutenzione. Percentuali da validare in base all'impiego.",
  active: true,
};

function names(text: string, category: string): boolean {
  const [said, wanted] = [text.toLowerCase(), category.toLowerCase()];
  const words = wanted.match(/[a-z]{4,}/g) ?? [];
  const isSaid = (word: string) => new RegExp(`\\b${word.slice(0, -1)}[aeio]{0,2}\\b`).test(said);
  if (words.length > 0 && words.every(isSaid)) return true;
  return kinds.some((kind) => kind.category.test(wanted) && kind.said.test(said));
}

/** The account that purchases are imported on says nothing of what was bought. */
function isTelling(accountCode: string | undefined): boolean {
  return Boolean(accountCode) && accountCode !== accounts.generalCosts;
}

type Purchased = Pick<InvoiceLine, "accountCode" | "description">;

/** Goods and materials are sold again, and so is what a company trades in unless it was booked as something else. */
function isForResale({ ateco = "" }: Buyer, { accountCode, description }: Purchased): boolean {
  if (isTelling(accountCode)) return accountCode!.startsWith(accounts.goods);
  return kinds.find(({ said }) => said.test(description.toLowerCase()))?.traders.test(ateco) ?? false;
}

/** How closely a rule is meant for a company: for its trade, for everybody, or not at all. */
function closeness({ sector = "" }: DeductibilityRule, { ateco = "" }: Buyer): number {
  const wanted = sector.toLowerCase();
  if (!wanted || wanted === carRule.sector) return 1;
  // Another word is the company's own for what it does.
  return trades.every(([name, codes]) => !name.test(wanted) || codes.test(ateco)) ? 2 : 0;
}

/** Whose purchases they are. */
type Buyer = Partial<Pick<Company, "deductibilityRules" | "ateco">>;

/**
 * The rule that a purchase follows. The account of its line names the category, where that tells nothing its words do. Of
 * several the one for the company's trade comes first, then the newest.
 */
function deductibilityRuleFor(company: Buyer, chart: LedgerAccount[], line: Purchased): DeductibilityRule | undefined {
  if (isForResale(company, line)) return undefined;
  const { deductibilityRules: own = [] } = company;
  const rules = (own.some(({ category }) => cars.category.test(category.toLowerCase())) ? own : [...own, carRule])
    .filter((rule) => rule.active && closeness(rule, company) > 0)
    .toSorted(descending((rule) => closeness(rule, company)));
  const { accountCode, description } = line;
  const booked = isTelling(accountCode) ? chart.find(({ code }) => code === accountCode)?.description : undefined;
  const ofAccount = rules.filter(
    ({ category, suggestedAccountCode: code }) =>
      (isTelling(code) && code === accountCode) || (booked && names(booked, category)),
  );
  const isSaid = ({ category }: DeductibilityRule) => names(description, category);
  return ofAccount.find(isSaid) ?? ofAccount[0] ?? rules.find(isSaid);
}

type ShareOf = (line: InvoiceLine) => number;

/** What is proposed for the lines of a purchase. A note gives back what its invoice has deducted. */
export function proposedShare(company: Buyer, chart: LedgerAccount[], corrected?: Invoice): ShareOf {
  const charged = corrected?.lines ?? [];
  const isAlike = charged.every((line) => deductibleShare(line) === deductibleShare(charged[0]!));
  return (line) => {
    const same = isAlike ? charged[0] : charged.find(({ description }) => description === line.description);
    return same ? deductibleShare(same) : (deductibilityRuleFor(company, chart, line)?.vatRecoverabilityPercent ?? 100);
  };
}

/** The contribution to a pension fund follows the fee that it is charged with. */
export function withShares<Purchase extends Pick<Invoice, "lines" | "pensionFund">>(
  purchase: Purchase,
  shareOf: ShareOf,
): Purchase {
  const lines = purchase.lines.map((line) => ({ ...line, vatRecoverabilityPercent: shareOf(line) }));
  const { vatRecoverabilityPercent } = lines[0] ?? {};
  const pensionFund = purchase.pensionFund && { ...purchase.pensionFund, vatRecoverabilityPercent };
  return { ...purchase, lines, pensionFund };
}
