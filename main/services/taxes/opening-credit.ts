import type { Commands, Company, OpeningVatCredit, Scope, Snapshot, VatPeriod } from "../../../shared/contracts";
import { todayUtc } from "../../../shared/dates";
import { formatEuro } from "../../../shared/format";
import { isAmount, roundMoney, sumMoney } from "../../../shared/money";
import { missingRight } from "../../../shared/rights";
import { openingVatPeriod } from "../../../shared/vat";
import { reading, recordById } from "../../storage/draft";
import type { AppServices } from "../app-services";
import { appendOperationalAudit, userName } from "../common/audit";
import { canAccessCompany, primaryCompany } from "../common/company-scope";
import type { Books } from "../common/figures";
import { companyVatPeriods } from "./periods";

// The VAT credit that there was when a company became a client. Who has the purchases of a year, but not its takings, finds
// one in his documents that nobody has: somebody has to say how much it is.

export function confirmOpeningCredit(
  draft: Snapshot,
  scope: Scope,
  { companyId, amount }: Commands["vat.confirmOpeningCredit"]["payload"],
): OpeningVatCredit {
  const company = primaryCompany(draft, scope, companyId);
  if (!isAmount(amount)) throw new Error("Indica il credito IVA iniziale con un importo, anche zero.");
  const word: OpeningVatCredit = {
    period: openingVatPeriod(reading(company)).period,
    amount: roundMoney(amount),
    confirmedAt: new Date().toISOString(),
    confirmedByName: userName(draft, scope.id),
  };
  const others = (reading(company).openingVatCredits ?? []).filter(({ period }) => period !== word.period);
  company.openingVatCredits = [...others, word];
  const told = `Credito IVA iniziale confermato: ${formatEuro(word.amount)}.`;
  appendOperationalAudit(draft, scope, "vat.confirmOpeningCredit", company.id, "company", company.id, told);
  return word;
}

/**
 * Earlier versions took the credit as documents tell it. Where VAT was paid with it whose day is past, it counts as
 * confirmed: nobody is asked again for what was settled. That is decided once.
 */
export async function decideOpeningCredits({ store }: AppServices, scope: Scope): Promise<void> {
  if (missingRight(scope, "vat.confirmOpeningCredit")) return;
  const data = await store.load();
  const undecided = data.companies.filter((one) => !one.openingVatCredits && canAccessCompany(scope, one.id));
  if (undecided.length === 0) return;
  const unconfirmed = {
    ...data,
    companies: data.companies.map((one) => ({ ...one, openingVatCredits: one.openingVatCredits ?? [] })),
  };
  const used = new Map(undecided.map((company) => [company.id, usedCredits(data, unconfirmed, company)]));
  await store.mutate((draft) => {
    for (const [id, credits] of used) {
      const company = recordById(draft.companies, id);
      if (company) company.openingVatCredits ??= credits;
    }
  });
}

function usedCredits(data: Books, unconfirmed: Books, company: Company): OpeningVatCredit[] {
  const periods = companyVatPeriods(data, company.id);
  const { period, openingCredit: amount } = periods.find(({ openingCredit }) => openingCredit) ?? {};
  if (!period || !amount || overdue(companyVatPeriods(unconfirmed, company.id)) <= overdue(periods)) return [];
  return [{ period, amount, confirmedAt: new Date().toISOString() }];
}

/** All that is asked for though its day is past. */
function overdue(periods: VatPeriod[]): number {
  const today = todayUtc();
  return sumMoney(periods, ({ dueDate, toPay, advance, missedAdvance = 0 }) => {
    const ahead = advance && advance.dueDate < today ? (advance.amount ?? 0) : missedAdvance;
    return ahead + (dueDate < today ? toPay : 0);
  });
}
