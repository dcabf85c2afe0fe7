import type { F24Form, TaxId } from "./cash";
import type { OpeningVatCredit } from "./registries";
import type { CompanySelection, Request } from "./request";
import type { FiscalDeadlineType } from "./studio";

/** The VAT account of a period: what it owes, and what is left of that once credit and payments are taken off. */
export interface VatPeriod {
  companyId: string;
  /** Its last month, YYYY-MM. */
  period: string;
  /** By when it is to be paid: a small amount may wait for the next period. */
  dueDate: string;
  salesVat: number;
  purchaseVat: number;
  /** Of this period alone: above zero it is owed. */
  balance: number;
  /** As much of the credit of earlier periods as is taken off. */
  earlierCredit: number;
  /** As much of it as has paid other taxes in this period without being there, as far as documents tell. */
  overdrawnCredit?: number;
  /** Of the last period that was over when the company became a client: the credit there was, as documents tell it. */
  openingCredit?: number;
  /** What is left of that, as long as nobody has confirmed it: it pays no VAT. */
  waitingCredit?: number;
  /** What those who pay by quarter pay more. */
  interest: number;
  /** All that is to be paid for the period: its balance less the credit, with the interest. */
  owed: number;
  /** With F24 forms for this period; of a late payment the tax alone. */
  paid: number;
  /** What is left to pay now. Never below zero. */
  toPay: number;
  /** How much of that is interest: the tax is paid first. */
  interestToPay: number;
  /** What is left for the next period, payments in excess among it. */
  remainingCredit: number;
  /** Whether something was owed, and nothing of it is left. */
  isPaid: boolean;
  /** What is still to be paid ahead in December: it is due before the period is over. */
  advance?: VatAdvance;
  /** What of that was left when the period was over: it is late, though the period isn't due yet. */
  missedAdvance?: number;
  /**
   * Of the end of a year, until it is due: what purchases take off that were entered in the new one. The VAT of those that
   * arrived then is deducted from January on.
   */
  enteredInNewYear?: number;
}

export interface VatAdvance {
  dueDate: string;
  /** What is left of it, by what the end of the last year came to; nothing where that isn't known. */
  amount?: number;
}

/** The account of a tax for one period: what is owed, what was paid, what is left. */
export interface TaxAccount extends TaxId {
  companyId: string;
  /** The deadline that asks for it, and its type. */
  deadlineId: string;
  deadlineType: FiscalDeadlineType;
  taxType: RavvedimentoTaxType;
  title: string;
  /** By when it is to be paid: a small amount may wait for the next period, what is paid in parts for the next of them. */
  dueDate: string;
  /** When it was to be paid at first, if a part was paid in time and another one may follow. */
  firstDueDate?: string;
  /** None where neither documents nor forms nor the firm tell it: then the tax is open until something is paid for it. */
  owed?: number;
  /** Whether more may be owed than is known: for a period that still runs, or for wages that are kept elsewhere. */
  isMinimum?: true;
  /** As much of it as wages owe. */
  wages?: Record<"withheld" | "contributions", { owed: number; left: number }>;
  /** Whether only F24 forms tell how much is owed: what was paid needn't be all of it. */
  isToldByForms?: true;
  /** Without penalty and interest. */
  paid: number;
  /** The last day on which something was. */
  paidOn?: string;
  /** What is still to be paid, as far as it is known. */
  left?: number;
  /** How much of that is no tax but interest. */
  surcharge: number;
  /** The VAT credit of earlier periods that is taken off already. */
  earlierCredit?: number;
  isPaid: boolean;
  /** The account on which it is owed. */
  accountCode: string;
}

export type RavvedimentoTaxType = "iva_periodica" | "ritenute" | "imposte_dirette" | "irap" | "inps" | "altro";

export interface RavvedimentoInput {
  taxAmount: number;
  dueDate: string;
  paymentDate: string;
  taxType?: RavvedimentoTaxType;
  taxCode?: string;
  taxYear?: string;
  period?: string;
  legalInterestRate?: number;
  hasFormalNotice?: boolean;
  hasAuditStarted?: boolean;
  hasTaxCollectionAct?: boolean;
  hasPaymentNotice?: boolean;
  notes?: string;
  /** The tax, where it was chosen among those that the company has open. */
  pays?: TaxId;
}

export interface RavvedimentoInterestPeriod {
  year: number;
  days: number;
  rate: number;
  interest: number;
}

/** One suggested line of the F24 form. */
export interface RavvedimentoF24Row {
  role: "tributo" | "sanzione" | "interessi";
  section: "Erario" | "Regioni" | "INPS";
  code: string;
  amount: number;
  label: string;
  note: string;
  requiresReview: boolean;
}

export interface RavvedimentoResult {
  /** The normalised input: computing it again gives this same result. */
  input: Required<Omit<RavvedimentoInput, "legalInterestRate" | "pays">> &
    Pick<RavvedimentoInput, "legalInterestRate" | "pays">;
  taxAmount: number;
  dueDate: string;
  paymentDate: string;
  daysLate: number;
  taxType: RavvedimentoTaxType;
  taxTypeLabel: string;
  taxCode: string;
  taxYear: string;
  period: string;
  bracket: string;
  normativeRegime: "ante_2024_09" | "dal_2024_09";
  normativeReference: string;
  penaltyRate: number;
  penalty: number;
  interestRate: number;
  interest: number;
  interestBreakdown: RavvedimentoInterestPeriod[];
  f24Codes: RavvedimentoF24Row[];
  totalDue: number;
  isBlocked: boolean;
  blockingReasons: string[];
  warnings: string[];
  assumptions: string[];
  warning: string;
  disclaimer: string;
}

export interface RavvedimentoCalculation {
  id: string;
  companyId: string;
  taxType: RavvedimentoTaxType;
  taxCode?: string;
  period: string;
  dueDate: string;
  paymentDate: string;
  taxAmount: number;
  penaltyAmount: number;
  interestAmount: number;
  totalAmount: number;
  generatedAt: string;
  generatedByUserId?: string;
  generatedByName: string;
  status: "calcolato" | "f24_creato";
  exportedAt?: string;
  pdfPath?: string;
  notes?: string;
  linkedF24DocumentId?: string;
}

export interface TaxesQueries {
  "accounting.ravvedimentoHistory": Request<CompanySelection | undefined, RavvedimentoCalculation[]>;
  "studio.openTaxes": Request<CompanySelection | undefined, TaxAccount[]>;
  "vat.periods": Request<CompanySelection | undefined, VatPeriod[]>;
}

export interface TaxesCommands {
  "ravvedimento.exportPdf": Request<RavvedimentoInput & CompanySelection, { path: string }>;
  "ravvedimento.createF24": Request<RavvedimentoInput & CompanySelection, F24Form>;
  "vat.confirmOpeningCredit": Request<{ amount: number } & CompanySelection, OpeningVatCredit>;
}
