import { accounts } from "../../../shared/accounts";
import { paysWhatIsDue } from "../../../shared/cash";
import type {
  CashLedgerDocument,
  Company,
  FiscalDeadline,
  FiscalDeadlineType,
  RavvedimentoCalculation,
} from "../../../shared/contracts";
import { daysBetween } from "../../../shared/dates";
import { differs } from "../../../shared/money";
import { vatDueDate, vatPeriodLabel, vatPeriodMonths } from "../../../shared/vat";

// What an F24 form pays. Its category and description tell, else its account; many forms leave it open.

type Due = Pick<FiscalDeadline, "period" | "dueDate" | "amount">;

interface Tax {
  deadlines: FiscalDeadlineType[];
  words: RegExp;
  accounts: string[];
}

const taxes: Tax[] = [
  // The form proposes the account of output VAT for every tax: it tells nothing.
  { deadlines: ["iva"], words: /\biva\b/i, accounts: [accounts.vatToSettle] },
  { deadlines: ["ritenute"], words: /ritenut/i, accounts: [accounts.withheldFromSuppliers] },
  {
    deadlines: ["ritenute", "inps", "inail", "contributi"],
    words: /contribut|dipendent|\b(inps|inail)\b/i,
    accounts: [accounts.inps],
  },
  {
    deadlines: ["irpef", "ires", "irap", "acconti_saldi"],
    // What is withheld is IRPEF, too, but that of others.
    words: /(?<!ritenut.*)\b(irpef|ires|irap|imposte)\b/i,
    accounts: [accounts.irpef, accounts.ires, accounts.irap],
  },
  { deadlines: ["tributi_locali"], words: /\b(imu|tari|tributi locali)\b/i, accounts: [] },
];

function taxesToldBy({ category, description, accountCode }: CashLedgerDocument): FiscalDeadlineType[] {
  const named = taxes.filter(({ words }) => words.test(category) || words.test(description));
  const told = named.length > 0 ? named : taxes.filter((tax) => tax.accounts.includes(accountCode));
  return told.flatMap(({ deadlines }) => deadlines);
}

function mayPay(form: CashLedgerDocument, type: FiscalDeadlineType): boolean {
  const told = taxesToldBy(form);
  return told.length === 0 || told.includes(type);
}

/** "2026-05" or "2026 Q2", but no date. */
function periodToldBy({ description }: CashLedgerDocument): string | undefined {
  return /\b\d{4}(-\d{2}\b(?!-)| Q[1-4]\b)/.exec(description)?.[0];
}

/** What a period may be called: by its label, or by any of its months. */
function namesOf(company: Company, period: string): string[] {
  return [...vatPeriodMonths(company, period), vatPeriodLabel(company, period)];
}

/** The VAT of the period that a form's description names, else that which falls due in its own month. */
export function paysVatOf(form: CashLedgerDocument, company: Company, period: string): boolean {
  if (form.type !== "f24" || !mayPay(form, "iva")) return false;
  const told = periodToldBy(form);
  if (told) return namesOf(company, period).includes(told);
  return (form.dueDate || form.date).startsWith(vatDueDate(company, period).slice(0, 7));
}

/**
 * The VAT of a period that a form proves to be paid: by its very amount, or because it says so. Of a late payment it is
 * the tax without penalty and interest.
 */
export function vatPaidWith(
  form: CashLedgerDocument,
  company: Company,
  due: Due,
  latePayments: RavvedimentoCalculation[],
): number | undefined {
  if (form.type !== "f24" || form.paymentStatus !== "pagato") return undefined;
  const late = latePayments.find(
    ({ taxType, period, totalAmount }) =>
      taxType === "iva_periodica" && namesOf(company, due.period).includes(period) && !differs(totalAmount, form.total),
  );
  if (late) return late.taxAmount;
  const isTold = taxesToldBy(form).includes("iva") || periodToldBy(form) !== undefined;
  const isOfPeriod = isTold ? paysVatOf(form, company, due.period) : mayPay(form, "iva") && paysWhatIsDue(form, due);
  return isOfPeriod ? form.total : undefined;
}

/** A form made for the VAT of a period stays the one to pay when a later invoice changes what is due. */
function isMadeFor(form: CashLedgerDocument, company: Company, { type, source, period }: FiscalDeadline): boolean {
  const namesVat = taxesToldBy(form).includes("iva") && periodToldBy(form) !== undefined;
  return type === "f24" && source === "calcolata" && namesVat && paysVatOf(form, company, period);
}

/**
 * The deadlines that a form pays: the VAT that it names, else those of its very amount, else what may be paid with it on
 * the day nearest to its own. The withholdings of the 16th are not the income taxes of the 30th.
 */
export function deadlinesPaidBy(
  form: CashLedgerDocument,
  company: Company,
  deadlines: FiscalDeadline[],
): FiscalDeadline[] {
  const named = deadlines.filter((deadline) => isMadeFor(form, company, deadline));
  if (named.length > 0) return named;
  const fitting = deadlines.filter(
    (deadline) => paysWhatIsDue(form, deadline) && (deadline.type === "f24" || mayPay(form, deadline.type)),
  );
  const exact = fitting.filter(({ amount }) => amount !== undefined);
  if (exact.length > 0) return exact;
  const distance = ({ dueDate }: FiscalDeadline) =>
    Math.abs(daysBetween(form.dueDate || form.paidAt || form.date, dueDate));
  const nearest = Math.min(...fitting.map(distance));
  return fitting.filter((deadline) => distance(deadline) === nearest);
}
