import { isFlatRate } from "../../../shared/companies";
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
import { descending, groupBy } from "../../../shared/lists";
import { differs, roundMoney, sumMoney } from "../../../shared/money";
import { standing } from "../../../shared/reversal";
import { f24Rows, surchargeIn, taxKey } from "../../../shared/taxes";
import { recordsOfCompany } from "../../storage/remember";
import type { Books } from "../common/figures";
import { isSaidDone } from "../common/resolutions";
import { asksForPayment, companyCalendar, taxTypes } from "./fiscal-calendar";
import { debtAccount, paymentsWith, type TaxPayment } from "./tax-payments";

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

/** The tax that a deadline asks for which the firm has entered: one of its own, unless it was paid by another name. */
function enteredTax({ id, type, period }: ManualFiscalDeadline): TaxId | undefined {
  return type in taxTypes ? { tax: id, period } : undefined;
}

interface SameTaxes {
  /** What the firm has entered in the place of a tax of the calendar, by the key of that. */
  entered: Map<string, TaxId>;
  /** The tax of the calendar that a deadline of the firm asks for, by the deadline's id. */
  ofCalendar: Map<string, TaxId>;
}

/**
 * The calendar knows no amounts. Where the firm has entered one for a tax of the same kind and day, that deadline asks for
 * it. Once the tax was paid or prepared by its own name, the deadline of that very amount is the same, and any other one is
 * for somebody else's. What is withheld stands in documents.
 */
function sameTaxes(books: Books, company: Company): SameTaxes {
  const found: SameTaxes = { entered: new Map(), ofCalendar: new Map() };
  const known = recordsOfCompany(books.manualFiscalDeadlines, company.id).filter(
    ({ amount, status }) => amount !== undefined && status !== "annullata",
  );
  if (known.length === 0) return found;
  const forms = standing(recordsOfCompany(books.cashLedgerDocuments, company.id));
  const payments = groupBy(
    forms.flatMap((form) => paymentsWith(form, f24Rows(form))),
    taxKey,
  );
  for (const { id, type, title, dueDate, pays, isReminder } of companyCalendar(company)) {
    // "Acconti e saldi" may be any tax on income: its title says which. Under the flat rate there is only one.
    const isFlat = isFlatRate(company, dueDate);
    const taxOf = (said: string) => taxNamed(isFlat ? said.replace(/imposta sostitutiva/i, "irpef") : said);
    const named = taxOf(title);
    const isOfTax = (one: ManualFiscalDeadline) =>
      one.type === type ||
      (type === "acconti_saldi" && (one.type === "ires" || one.type === "irpef")) ||
      (named && one.type === "acconti_saldi" && taxOf(one.title) === named);
    const same = known.filter((one) => isOfTax(one) && taxDueDate(one.dueDate) === dueDate);
    if (!pays || isReminder || type === "ritenute" || same.length === 0) continue;
    const paid = payments.get(taxKey(pays));
    if (paid) for (const one of ofAmounts(same, paid)) found.ofCalendar.set(one.id, pays);
    else if (!isSaidDone(books, id)) found.entered.set(taxKey(pays), enteredTax(same[0]!)!);
  }
  return found;
}

/** "irpef" of "IRPEF: saldo e primo acconto" */
function taxNamed(title: string): string | undefined {
  return /\b(?:irpef|ires|irap|sostitutiva)\b/.exec(title.toLowerCase())?.[0];
}

/** The deadlines whose amount was paid, each with a payment of its own or one with all of them. */
function ofAmounts(deadlines: ManualFiscalDeadline[], payments: TaxPayment[]): ManualFiscalDeadline[] {
  const [last] = payments.toSorted(descending(({ date }) => date));
  const whole = { ...last!, amount: sumMoney(payments, ({ amount }) => amount) };
  const inOne = deadlines.find((deadline) => isOfAmount(deadline, whole));
  if (inOne) return [inOne];
  const left = [...payments];
  // What was paid late is a little more than its tax: that is the largest below it.
  return deadlines.toSorted(descending(({ amount = 0 }) => amount)).filter((deadline) => {
    const place = left.findIndex((payment) => isOfAmount(deadline, payment));
    return place >= 0 && left.splice(place, 1);
  });
}

function isOfAmount({ type, dueDate, amount: left = 0 }: ManualFiscalDeadline, { amount, date, ...pays }: TaxPayment) {
  const tax = { ...pays, left, surcharge: 0, dueDate: taxDueDate(dueDate), taxType: taxTypes[type]! };
  return !differs(roundMoney(amount - surchargeIn(amount, tax, date)), left);
}

/** The calendar of a company, with what the firm has entered in the place of its taxes. */
export function calendarWithAmounts(books: Books, company: Company): FiscalDeadline[] {
  const { entered } = sameTaxes(books, company);
  return companyCalendar(company).map((deadline) => {
    const pays = deadline.pays && entered.get(taxKey(deadline.pays));
    return pays ? { ...deadline, pays, isReminder: true } : deadline;
  });
}

/** What the deadlines ask for that the firm has entered, by their ids. One for a tax of the calendar only reminds of it. */
export function enteredTaxes(books: Books, company: Company): Map<string, Pick<FiscalDeadline, "pays" | "isReminder">> {
  const { ofCalendar } = sameTaxes(books, company);
  return new Map(
    recordsOfCompany(books.manualFiscalDeadlines, company.id).map((deadline) => {
      const pays = ofCalendar.get(deadline.id);
      return [deadline.id, pays ? { pays, isReminder: true } : { pays: enteredTax(deadline) }];
    }),
  );
}

/** Each of them once. */
export function askedTaxes(books: Books, company: Company): AskedTax[] {
  const calendar = calendarWithAmounts(books, company)
    .filter(asksForPayment)
    .filter(({ isReminder }) => !isReminder)
    .map((deadline) => askedTax(company, deadline));
  const taxes = enteredTaxes(books, company);
  const entered = recordsOfCompany(books.manualFiscalDeadlines, company.id).flatMap((deadline) => {
    const { id, status } = deadline;
    const { pays, isReminder } = taxes.get(id)!;
    return pays && !isReminder && status !== "annullata" ? { ...askedTax(company, { ...deadline, pays }), status } : [];
  });
  return [...calendar, ...entered];
}
