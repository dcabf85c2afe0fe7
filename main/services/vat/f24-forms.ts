import { accounts } from "../../../shared/accounts";
import { isPaidForm } from "../../../shared/cash";
import { isFlatRate } from "../../../shared/companies";
import type { CashLedgerDocument, Company, RavvedimentoTaxType } from "../../../shared/contracts";
import { ascending } from "../../../shared/lists";
import { roundMoney } from "../../../shared/money";
import { taxNamedBy } from "../../../shared/vat";

// What F24 forms pay. They say it themselves; those of older archives are looked at here, and nowhere else.

/** What a form has paid of the VAT of a period. */
export interface VatPayment {
  formId: string;
  /** A month of the period. */
  period: string;
  /** The day on which it was paid. */
  date: string;
  /** Without the surcharge. */
  amount: number;
  surcharge: number;
}

/** Whether a form, paid or only prepared, is for the VAT of the period that these months make up. */
export function isForVatOf(months: string[], form: CashLedgerDocument): boolean {
  const pays = form.type === "f24" ? taxNamedBy(form) : undefined;
  return pays?.tax === "iva" && months.includes(pays.period);
}

export function vatPayment(form: CashLedgerDocument, period: string): VatPayment {
  const { id: formId, total, surcharge = 0, paidAt, date } = form;
  return { formId, period, date: paidAt || date, amount: roundMoney(total - surcharge), surcharge };
}

/** The account on which a company owes a tax, at a time. */
export function debtAccount(company: Company | undefined, taxType: RavvedimentoTaxType, date: string): string {
  const paysCorporateTax = company?.legalForm === "societa_capitali" || company?.legalForm === "ente";
  const ownVat = company?.defaultVatAccount || accounts.outputVat;
  const debts: Record<RavvedimentoTaxType, string> = {
    iva_periodica: isFlatRate(company, date) ? accounts.vatToSettle : ownVat,
    ritenute: accounts.withheldFromSuppliers,
    imposte_dirette: paysCorporateTax ? accounts.ires : accounts.irpef,
    irap: accounts.irap,
    inps: accounts.inps,
    altro: accounts.taxes,
  };
  return debts[taxType];
}

const otherTaxes = /ritenut|contribut|dipendent|imposte|\b(inps|inail|irpef|ires|irap|imu|tari)\b/i;

/** The paid forms that name no tax and may be for VAT, the oldest first: their amount alone can tell. */
export function formsWithoutTax(forms: CashLedgerDocument[], { defaultVatAccount }: Company): CashLedgerDocument[] {
  const vatAccounts = [defaultVatAccount, accounts.outputVat, accounts.vatToSettle, undefined];
  return forms
    .filter(
      (form) =>
        isPaidForm(form) &&
        !taxNamedBy(form) &&
        vatAccounts.includes(form.accountCode) &&
        !otherTaxes.test(`${form.category} ${form.description}`),
    )
    .sort(ascending(({ paidAt, date }) => paidAt || date));
}
