import type {
  Company,
  FiscalDeadline,
  FiscalDeadlineStatus,
  FiscalDeadlineType,
  ManualFiscalDeadline,
  RavvedimentoTaxType,
  TaxId,
} from "../../../shared/contracts";
import { taxDueDate } from "../../../shared/dates";
import { standing } from "../../../shared/reversal";
import { f24Rows, taxKey } from "../../../shared/taxes";
import { recordsOfCompany } from "../../storage/remember";
import type { Books } from "../common/figures";
import { isSaidDone } from "../common/resolutions";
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

/**
 * The calendar of a company, which knows no amounts. Where the firm has entered one for a tax of the same kind and day, that
 * deadline asks for it, unless the tax was paid, prepared or closed by its own name. What is withheld stands in documents.
 */
export function calendarWithAmounts(books: Books, company: Company): FiscalDeadline[] {
  const calendar = companyCalendar(company);
  const known = recordsOfCompany(books.manualFiscalDeadlines, company.id).filter(
    ({ amount, status }) => amount !== undefined && status !== "annullata",
  );
  if (known.length === 0) return calendar;
  const forms = standing(recordsOfCompany(books.cashLedgerDocuments, company.id));
  const named = new Set(forms.flatMap(f24Rows).map(taxKey));
  const entered = new Map(
    calendar.flatMap(({ id, type, dueDate, pays, isReminder }) => {
      if (!pays || isReminder || type === "ritenute" || named.has(taxKey(pays)) || isSaidDone(books, id)) return [];
      const same = known.find((one) => one.type === type && taxDueDate(one.dueDate) === dueDate);
      return same ? [[taxKey(pays), enteredTax(same)]] : [];
    }),
  );
  return calendar.map((deadline) => {
    const pays = deadline.pays && entered.get(taxKey(deadline.pays));
    return pays ? { ...deadline, pays, isReminder: true } : deadline;
  });
}

/** Each of them once. */
export function askedTaxes(books: Books, company: Company): AskedTax[] {
  const calendar = calendarWithAmounts(books, company)
    .filter(asksForPayment)
    .filter(({ isReminder }) => !isReminder)
    .map((deadline) => askedTax(company, deadline));
  const entered = recordsOfCompany(books.manualFiscalDeadlines, company.id).flatMap((deadline) => {
    const { status } = deadline;
    const pays = status === "annullata" ? undefined : enteredTax(deadline);
    return pays ? { ...askedTax(company, { ...deadline, pays }), status } : [];
  });
  return [...calendar, ...entered];
}
