import { accounts } from "../../../shared/accounts";
import { dayOfPayment } from "../../../shared/cash";
import { isFlatRate, paysCorporateTax } from "../../../shared/companies";
import type { CashLedgerDocument, Company, F24Row, RavvedimentoTaxType, TaxId } from "../../../shared/contracts";
import { roundMoney } from "../../../shared/money";
import { withTaxAlone } from "../../../shared/taxes";

/** What a row of an F24 form has paid. */
export interface TaxPayment extends TaxId {
  formId: string;
  /** The day on which it was paid. */
  date: string;
  /** Without the surcharge. */
  amount: number;
  surcharge: number;
}

export function paymentsWith(form: CashLedgerDocument, rows: readonly F24Row[]): TaxPayment[] {
  const date = dayOfPayment(form);
  return rows
    .map((row) => withTaxAlone(row, date))
    .map(({ tax, period, amount, surcharge = 0 }) => ({
      formId: form.id,
      tax,
      period,
      date,
      amount: roundMoney(amount - surcharge),
      surcharge,
    }));
}

/** The account on which a company owes a tax, at a time. */
export function debtAccount(company: Company | undefined, taxType: RavvedimentoTaxType, date: string): string {
  const debts: Record<RavvedimentoTaxType, string> = {
    iva_periodica: isFlatRate(company, date)
      ? accounts.vatToLiquidate
      : company?.defaultVatAccount || accounts.outputVat,
    ritenute: accounts.withheldFromSuppliers,
    imposte_dirette: paysCorporateTax(company) ? accounts.ires : accounts.irpef,
    irap: accounts.irap,
    inps: accounts.inps,
    altro: accounts.taxes,
  };
  return debts[taxType];
}
