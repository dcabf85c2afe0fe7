import type {
  Company,
  FiscalDeadline,
  FiscalDeadlineStatus,
  RavvedimentoTaxType,
  TaxId,
} from "../../../shared/contracts";
import { taxKey } from "../../../shared/taxes";
import type { Books } from "../common/figures";
import { asksForPayment, companyCalendar, owedAs, taxTypes } from "./fiscal-calendar";
import { debtAccount } from "./tax-payments";

/** A tax that the calendar or the firm asks for, besides VAT. */
export interface AskedTax extends TaxId {
  deadlineId: string;
  taxType: RavvedimentoTaxType;
  title: string;
  dueDate: string;
  /** As the firm has entered it. */
  amount?: number;
  /** What the firm says of a deadline that it has entered. */
  status?: FiscalDeadlineStatus;
  accountCode: string;
}

type Asking = Pick<FiscalDeadline, "id" | "type" | "title" | "period" | "dueDate" | "amount">;

/** The tax that a deadline of a company asks for, as an F24 form names it. */
export function taxOf(company: Company, { id, period }: Pick<Asking, "id" | "period">): TaxId {
  const name = id.replace(`-${company.id}-${period}`, "");
  return { tax: name === vatPayment ? "iva" : owedAs(company, name), period };
}

/** How the ids of deadlines begin that ask for the VAT of a period. */
export const vatPayment = "f24-iva";

export function askedTax(company: Company, deadline: Asking): AskedTax {
  const { id: deadlineId, title, dueDate, amount } = deadline;
  const taxType = taxTypes[deadline.type]!;
  const accountCode = debtAccount(company, taxType, dueDate);
  return { ...taxOf(company, deadline), deadlineId, taxType, title, dueDate, amount, accountCode };
}

/** Each of them once: of several deadlines for one debt the one that bears its name. */
export function askedTaxes({ manualFiscalDeadlines }: Books, company: Company): AskedTax[] {
  const calendar = companyCalendar(company)
    .filter(asksForPayment)
    .map((deadline) => askedTax(company, deadline))
    .filter(({ deadlineId, tax }) => deadlineId.startsWith(tax));
  const entered = manualFiscalDeadlines
    .filter((deadline) => asksForPayment({ ...deadline, applicability: "applicabile" }))
    .map((deadline) => ({ ...askedTax(company, deadline), status: deadline.status }));
  return [...new Map([...calendar, ...entered].map((one) => [taxKey(one), one])).values()];
}
