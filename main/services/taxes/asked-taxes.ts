import type {
  Company,
  FiscalDeadline,
  FiscalDeadlineStatus,
  FiscalDeadlineType,
  ManualFiscalDeadline,
  RavvedimentoTaxType,
  TaxId,
} from "../../../shared/contracts";
import type { Books } from "../common/figures";
import { asksForPayment, companyCalendar, taxTypes } from "./fiscal-calendar";
import { debtAccount } from "./tax-payments";

/** A tax that the calendar or the firm asks for, besides VAT. */
export interface AskedTax extends TaxId {
  deadlineId: string;
  deadlineType: FiscalDeadlineType;
  taxType: RavvedimentoTaxType;
  title: string;
  dueDate: string;
  /** As the firm has entered it. */
  amount?: number;
  /** What the firm says of a deadline that it has entered. */
  status?: FiscalDeadlineStatus;
  accountCode: string;
}

type Asking = Pick<FiscalDeadline, "id" | "type" | "title" | "dueDate" | "amount"> & { pays: TaxId };

/** The tax that a deadline asks for which the firm has entered: each is one of its own. */
export function enteredTax({ id, type, period }: ManualFiscalDeadline): TaxId | undefined {
  return type in taxTypes ? { tax: id, period } : undefined;
}

export function askedTax(company: Company, deadline: Asking): AskedTax {
  const { id: deadlineId, type: deadlineType, pays, title, dueDate, amount } = deadline;
  const taxType = taxTypes[deadlineType]!;
  return {
    ...pays,
    deadlineId,
    deadlineType,
    taxType,
    title,
    dueDate,
    amount,
    accountCode: debtAccount(company, taxType, dueDate),
  };
}

/** Each of them once. */
export function askedTaxes({ manualFiscalDeadlines }: Books, company: Company): AskedTax[] {
  const calendar = companyCalendar(company)
    .filter(asksForPayment)
    .filter(({ isReminder }) => !isReminder)
    .map((deadline) => askedTax(company, deadline));
  const entered = manualFiscalDeadlines.flatMap((deadline) => {
    const { status } = deadline;
    const pays = status === "annullata" ? undefined : enteredTax(deadline);
    return pays ? { ...askedTax(company, { ...deadline, pays }), status } : [];
  });
  return [...calendar, ...entered];
}
