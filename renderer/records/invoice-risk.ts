/*
 * Rates an invoice by putting checks into one list, each a condition, a level and a text, and
 * handing it to `assessRisk`. The checks come from the company's data, from the shared invoice
 * rules and from the company's margin.
 */
import { lacks } from "../../shared/company-rules";
import type { Company, Invoice, ManagementSeriesPoint, Risk } from "../../shared/contracts";
import { invoiceChecks } from "../../shared/invoice-risk";
import { sumMoney } from "../../shared/money";
import { remembered } from "../../shared/remember";
import { assessRisk, type RiskCheck } from "../../shared/risk";
import { recordsOfCompany } from "./active-client";
import { recordById } from "./records";
import { appState } from "./state";

/** How much care an invoice needs, judged from what is loaded: itself, its company, and what the company earns. */
export function assessInvoiceRisk(invoice: Invoice): Risk {
  const { companies, customers, invoices, managementSeries } = appState;
  // The margin counts only for an "attiva" invoice with a taxable amount above zero. Margins of
  // 500 and -800 add up to -300 and raise the warning; a sum of exactly 0 does not.
  return assessRisk([
    ...companyChecks(recordById(companies, invoice.companyId)),
    ...invoiceChecks(invoice, recordById(customers, invoice.customerId), invoices),
    [
      invoice.cycle === "attiva" &&
        invoice.imponibile > 0 &&
        loadedMargin(recordsOfCompany(managementSeries, invoice.companyId)) < 0,
      "giallo",
      "Margine gestionale negativo: controllare costi/ricavi collegati.",
    ],
  ]);
}

/**
 * `recordsOfCompany` hands over the same list while the collection stays the same, so a remembered
 * sum can serve several invoices of one company.
 */
const loadedMargin = remembered((series: ManagementSeriesPoint[]) => sumMoney(series, ({ margin }) => margin));

/**
 * A company that is not found becomes an empty object, so the bank check still applies instead of
 * the code failing.
 */
function companyChecks(company: Partial<Company> = {}): RiskCheck[] {
  return [
    [
      lacks(company, ["vatNumber", "taxRegime", "accountingRegime", "vatAccount"]),
      "giallo",
      "Dati aziendali fiscali o contabili incompleti.",
    ],
    [lacks(company, ["channel"]), "giallo", "Canale SDI/PEC aziendale non configurato."],
    [lacks(company, ["iban"]) || !company.bankName, "giallo", "Dati banca aziendale incompleti per incassi/pagamenti."],
  ];
}
