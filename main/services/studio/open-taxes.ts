/*
 * Lists the taxes a company has still to pay, in one shape whatever they come from. VAT is taken
 * from the computed settlements, the other taxes from the open deadlines, and both are merged by
 * due date. Deadlines for VAT payments are left out of the second source, or a period could appear
 * twice.
 */
import type { Company, OpenTax, VatSettlement } from "../../../shared/contracts";
import { todayUtc } from "../../../shared/dates";
import { ascending } from "../../../shared/lists";
import { isFlatRatePeriod, vatPeriodLabel } from "../../../shared/vat";
import { companyFigures, listOverCompanies } from "../common/figures";
import { debtAccount } from "../vat/f24-forms";
import { companyVatSettlements } from "../vat/settlements";
import { deadlineCollections, isVatPayment, openDeadlines, taxOf } from "./deadlines";
import { asksForPayment, paidTaxes } from "./f24";

const inDueOrder = ascending<OpenTax>(({ dueDate }) => dueDate);

/** The taxes that a company has still to pay: an F24 form is for one of them. */
const companyOpenTaxes = companyFigures(deadlineCollections, (data, companyId): OpenTax[] => {
  const [company] = data.companies;
  if (!company) return [];
  // A settlement with nothing to pay is listed only while its advance is due. It then has no
  // amount, rather than an amount of zero.
  const vat = companyVatSettlements(data, companyId)
    .filter((settlement) => settlement.toPay > 0 || takesAdvance(company, settlement))
    .map(({ period, dueDate, toPay, interestToPay, earlierCredit }) => ({
      companyId,
      pays: { tax: "iva", period },
      taxType: "iva_periodica" as const,
      title: `${toPay > 0 ? "F24" : "Acconto"} IVA ${vatPeriodLabel(company, period)}`,
      dueDate,
      amount: toPay > 0 ? toPay : undefined,
      surcharge: interestToPay,
      earlierCredit,
      accountCode: debtAccount(company, "iva_periodica", `${period}-01`),
    }));
  const others = openDeadlines(data, companyId)
    .filter((deadline) => asksForPayment(deadline) && !isVatPayment(deadline))
    .map((deadline) => {
      const { type, title, dueDate, amount } = deadline;
      const taxType = paidTaxes[type]!;
      // The account is looked up for the due date here, for VAT by the first day of the period.
      const accountCode = debtAccount(company, taxType, dueDate);
      return { companyId, pays: taxOf(deadline), taxType, title, dueDate, amount, surcharge: 0, accountCode };
    });
  return [...vat, ...others].sort(inDueOrder);
});

/** The advance of December is paid before the documents of the period are known. */
function takesAdvance(company: Company, { period, dueDate }: VatSettlement): boolean {
  // Both ends count. For period 2025-12 with a due date of 2025-12-29, the advance shows from
  // 2025-12-01 through 2025-12-29, and on 2025-12-30 no longer.
  const today = todayUtc();
  return period.endsWith("-12") && `${period}-01` <= today && today <= dueDate && !isFlatRatePeriod(company, period);
}

export const listOpenTaxes = listOverCompanies(companyOpenTaxes, inDueOrder);
