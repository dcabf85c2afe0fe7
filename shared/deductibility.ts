import { accounts } from "./accounts";
import { deductibleShare } from "./amounts";
import type { Company, DeductibilityRule, Invoice, InvoiceLine } from "./contracts";

// How much of the VAT of a purchase its company's own rules let it deduct.

/** What suppliers write for the things that a category names. */
const otherNames: [category: RegExp, said: RegExp][] = [
  [/carburant/, /\b(?:gasolio|benzin\w+|diesel|autotrazione)\b/],
  [/telefon/, /\b(?:telefon[oi]|cellular[ei]|smartphone|(?:line[ae]|traffico) telefonic\w+)\b/],
  [/\bauto\b|autovettur|automobil|veicol/, /\b(?:autovettur\w+|automobil\w+)\b/],
];

function names(description: string, category: string): boolean {
  const [said, wanted] = [description.toLowerCase(), category.toLowerCase()];
  const words = wanted.match(/[a-z]{4,}/g) ?? [];
  const isSaid = (word: string) => new RegExp(`\\b${word.slice(0, -1)}[aeio]{0,2}\\b`).test(said);
  if (words.length > 0 && words.every(isSaid)) return true;
  return otherNames.some(([ofCategory, others]) => ofCategory.test(wanted) && others.test(said));
}

/** The account that purchases are imported on says nothing of what was bought. */
function isTelling(accountCode: string | undefined): boolean {
  return Boolean(accountCode) && accountCode !== accounts.generalCosts;
}

/**
 * The rule that a purchase follows: the one for the account of its line, where that or the rule has none of its own the one
 * that its words name. The company's newest rule comes first.
 */
function deductibilityRuleFor(
  { deductibilityRules = [] }: Pick<Company, "deductibilityRules">,
  { accountCode, description }: Pick<InvoiceLine, "accountCode" | "description">,
): DeductibilityRule | undefined {
  const isForAccount = ({ suggestedAccountCode: code }: DeductibilityRule) => isTelling(code) && code === accountCode;
  const possible = deductibilityRules.filter(
    (rule) => rule.active && (isForAccount(rule) || !isTelling(accountCode) || !isTelling(rule.suggestedAccountCode)),
  );
  return possible.find(({ category }) => names(description, category)) ?? possible.find(isForAccount);
}

type ShareOf = (line: InvoiceLine) => number;

/** What is proposed for the lines of a purchase. A note gives back what its invoice has deducted. */
export function proposedShare(company: Pick<Company, "deductibilityRules">, corrected?: Invoice): ShareOf {
  const charged = corrected?.lines ?? [];
  const isAlike = charged.every((line) => deductibleShare(line) === deductibleShare(charged[0]!));
  return (line) => {
    const same = isAlike ? charged[0] : charged.find(({ description }) => description === line.description);
    return same ? deductibleShare(same) : (deductibilityRuleFor(company, line)?.vatRecoverabilityPercent ?? 100);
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
