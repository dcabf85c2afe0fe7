import { accounts } from "../../../shared/accounts";
import { dayOfPayment, isF24, isPaidForm } from "../../../shared/cash";
import type {
  CashLedgerDocument,
  Company,
  F24Form,
  F24Row,
  RavvedimentoCalculation,
  TaxId,
  VatPeriod,
} from "../../../shared/contracts";
import { daysBetween } from "../../../shared/dates";
import { isRejected } from "../../../shared/invoices";
import { ascending } from "../../../shared/lists";
import { differs, exceeds, roundMoney, sumMoney } from "../../../shared/money";
import { calculationOf, costOfDelay } from "../../../shared/ravvedimento";
import { f24Rows, paysTaxes, unknownTax, withRestApart } from "../../../shared/taxes";
import { vatPaidLate, vatPeriodMonths } from "../../../shared/vat";
import type { Books } from "../common/figures";
import { vatKnownAt } from "../vat/registers";
import { type AskedTax, askedTaxes } from "./asked-taxes";
import { rowsPaidTogether } from "./small-amounts";
import { withheldByDueMonth } from "./withholdings";

// Forms of earlier versions name one tax at the most, and many none. What they paid is looked for here, and nowhere else,
// and written into them once. What can't be told pays no tax: then it stays asked for, and the user says what it was.

type PeriodsWith = (rows: ReadonlyMap<string, F24Row[]>) => VatPeriod[];

/** The rows of all F24 forms of a company, by the ids of the forms. */
export function rowsOfForms(data: Books, company: Company, periodsWith: PeriodsWith): ReadonlyMap<string, F24Row[]> {
  const forms = data.cashLedgerDocuments.filter(isF24);
  const isKnown = (form: F24Form) => form.rows !== undefined || !paysTaxes(form);
  const rows = new Map(forms.filter(isKnown).map((form) => [form.id, f24Rows(form)]));
  const older = forms
    .filter((form) => !isKnown(form))
    .sort(ascending<F24Form>((form) => (isPaidForm(form) ? 0 : 1), dayOfPayment));
  if (older.length === 0) return rows;

  const asked = askedTaxes(data, company);
  const known = (): Known => ({ data, company, asked, vat: periodsWith(rows) });
  for (const form of older) rows.set(form.id, rowsOfOlder(form, known()));
  for (const form of older) {
    const [row] = f24Rows(form) as [F24Row];
    if (!isPaidForm(form) || row.tax !== unknownTax || rows.get(form.id)![0]!.tax !== unknownTax) continue;
    const account = known();
    const pays = vatOwedThen(form, account);
    if (pays) rows.set(form.id, withoutExcess(form, { ...row, ...pays }, account));
  }
  return rows;
}

interface Known {
  data: Books;
  company: Company;
  asked: AskedTax[];
  /** The VAT account as the forms before this one have left it. */
  vat: VatPeriod[];
}

function rowsOfOlder(form: F24Form, known: Known): F24Row[] {
  const [row] = f24Rows(form) as [F24Row];
  const late = latePaymentOf(form, known);
  if (late) {
    const surcharge = roundMoney(Math.max(0, form.total - late.taxAmount));
    return [{ ...row, ...(form.pays ?? taxPaidLate(late, known)), surcharge }];
  }
  const named = row.tax === unknownTax ? { ...row, ...guessedTax(form, known) } : row;
  return named.tax === "iva" && isPaidForm(form) ? withoutExcess(form, named, known) : [named];
}

/** The calculation that a form was made from, or whose total it has paid. */
function latePaymentOf({ id, total, surcharge, pays }: F24Form, { data }: Known): RavvedimentoCalculation | undefined {
  const linked = calculationOf(data.ravvedimentoCalculations, id);
  if (linked || surcharge) return linked;
  return data.ravvedimentoCalculations.find(
    ({ linkedF24DocumentId, totalAmount, period }) =>
      !linkedF24DocumentId && !differs(totalAmount, total) && (!pays || pays.period === period),
  );
}

type LateTax = Pick<RavvedimentoCalculation, "taxType" | "period" | "dueDate">;

/** Which tax is paid late where nobody has chosen it: that of this kind which was due on the day. */
export function taxPaidLate(late: LateTax, { company, asked }: Pick<Known, "company" | "asked">): TaxId {
  const { taxType, period, dueDate } = late;
  const vatPeriod = taxType === "iva_periodica" && vatPaidLate(company, late);
  if (vatPeriod) return { tax: "iva", period: vatPeriod };
  if (taxType === "ritenute") return withholdingsOf(dueDate);
  const due = asked.filter((one) => one.taxType === taxType && one.dueDate === dueDate);
  return due.length === 1 ? { tax: due[0]!.tax, period: due[0]!.period } : { tax: taxType, period };
}

// VAT

/**
 * What a form has paid above the VAT of its period was for something else. Before the end of the period it was an advance,
 * and for a period without documents it pays those that are kept elsewhere.
 */
function withoutExcess(form: CashLedgerDocument, row: F24Row, { data, company, vat }: Known): F24Row[] {
  const months = vatPeriodMonths(company, row.period);
  const vatPeriod = vat.find(({ period }) => months.includes(period));
  const paidOn = dayOfPayment(form);
  if (!vatPeriod || paidOn.slice(0, 7) <= vatPeriod.period) return [row];
  const { salesVat, purchaseVat, balance, interest, paid, dueDate } = vatPeriod;
  const refused = sumMoney(
    data.invoices.filter((one) => isRejected(one) && months.includes(one.issueDate.slice(0, 7))),
    ({ imposta }) => imposta,
  );
  if (salesVat === 0 && purchaseVat === 0 && refused === 0) return [row];

  const due = vat.flatMap(({ period, owed, toPay: left, interestToPay: surcharge }) =>
    period <= vatPeriod.period ? { period, owed, left, surcharge } : [],
  );
  const together = rowsPaidTogether(row, due);
  if (together) return together;

  // What later documents have taken off is credit.
  const askedFor = Math.max(0, balance, vatKnownAt(data, company, vatPeriod.period, form.createdAt));
  const owed = Math.max(0, roundMoney(askedFor + refused + interest - paid));
  const surcharge = row.surcharge ?? 0;
  const beyond = roundMoney(row.amount - surcharge - owed);
  if (!exceeds(beyond, 0)) return [row];
  if (paidOn > dueDate && beyond <= costOfDelay({ taxAmount: owed, dueDate, paymentDate: paidOn }) + 1) {
    return [{ ...row, surcharge: roundMoney(surcharge + beyond) }];
  }
  return withRestApart(row, beyond);
}

// Forms that name no tax

/**
 * The tax whose title and day a form bears, or on whose debt it is booked next to its day; else the one that owes its very
 * amount. Of several VAT periods that owe it, it pays the one that falls due in its month, unless that day is past.
 */
function guessedTax(form: CashLedgerDocument, { data, company, asked, vat }: Known): TaxId | undefined {
  const day = form.dueDate || dayOfPayment(form);
  const made = asked.find(({ title, dueDate }) => title === form.description && dueDate === form.dueDate);
  if (made) return idOf(made);
  if (form.accountCode === accounts.withheldFromSuppliers || isOfWithheld(form, day, data)) return withholdingsOf(day);

  const distance = ({ dueDate }: AskedTax) => Math.abs(daysBetween(day, dueDate));
  const [booked] = asked
    .filter(
      ({ amount, dueDate, accountCode }) =>
        amount === undefined && dueDate.slice(0, 7) === day.slice(0, 7) && accountCode === form.accountCode,
    )
    .sort(ascending(distance));
  if (booked) return idOf(booked);

  const paidOn = dayOfPayment(form);
  const periods = mayBeVat(form, company)
    ? vat.filter(({ period, ...open }) => period < paidOn.slice(0, 7) && mayBeAll(form.total, open))
    : [];
  const due = periods.length > 1 ? periods.filter((open) => isInTime(paidOn, open)) : periods;
  if (due.length === 1) return { tax: "iva", period: due[0]!.period };
  const ofAmount = asked.filter(({ amount }) => amount !== undefined && !differs(amount, form.total));
  return periods.length === 0 && ofAmount.length === 1 ? idOf(ofAmount[0]!) : undefined;
}

/** They fall due once a month, also in months that the calendar shows no more. */
function withholdingsOf(day: string): TaxId {
  return { tax: "ritenute", period: day.slice(0, 7) };
}

/** It says what it pays, and its amount is the very one that was withheld from suppliers for the month of its day. */
function isOfWithheld(
  { companyId, category, description, total }: CashLedgerDocument,
  day: string,
  data: Books,
): boolean {
  if (!/\britenut/i.test(`${category} ${description}`)) return false;
  // Of what only a bank statement has settled nothing is known here: then the form names no tax, and that stays owed.
  const withheld = withheldByDueMonth({ ...data, studioSettlements: [] }, companyId).get(day.slice(0, 7));
  return withheld !== undefined && !differs(withheld, total);
}

function idOf({ tax, period }: TaxId): TaxId {
  return { tax, period };
}

const namesOtherTax = /ritenut|contribut|dipendent|imposte|\b(inps|inail|irpef|ires|irap|imu|tari)\b/i;

function mayBeVat(form: CashLedgerDocument, { defaultVatAccount }: Company): boolean {
  const vatAccounts = [defaultVatAccount, accounts.outputVat, accounts.vatToLiquidate, undefined];
  return vatAccounts.includes(form.accountCode) && !namesOtherTax.test(`${form.category} ${form.description}`);
}

/** The VAT that was due on the day of a form and owed its amount then, whatever documents have come since. */
function vatOwedThen(form: F24Form, { data, company, vat }: Known): TaxId | undefined {
  if (!mayBeVat(form, company)) return undefined;
  const period = vat.find(
    (open) =>
      isInTime(dayOfPayment(form), open) && mayBeAll(form.total, asKnownAt(data, company, open, form.createdAt)),
  )?.period;
  return period ? { tax: "iva", period } : undefined;
}

function isInTime(paidOn: string, { dueDate }: Pick<VatPeriod, "dueDate">): boolean {
  return paidOn <= dueDate && dueDate.slice(0, 7) === paidOn.slice(0, 7);
}

function asKnownAt(data: Books, company: Company, { period, ...open }: VatPeriod, time: string): typeof open {
  const later = roundMoney(open.balance - vatKnownAt(data, company, period, time));
  return { ...open, toPay: roundMoney(open.toPay - later), balance: roundMoney(open.balance - later) };
}

/** Whether an amount is all that a period has left, with or without the interest, or all that it owes of its own. */
function mayBeAll(amount: number, { toPay, interestToPay, balance, paid }: Omit<VatPeriod, "period">): boolean {
  return [toPay, toPay - interestToPay, ...(paid > 0 ? [] : [balance])].some((one) => one > 0 && !differs(one, amount));
}
