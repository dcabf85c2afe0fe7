/*
 * Checks whether a company's own data, its base accounts and the details of its accountant suffice
 * to keep the books. Company and accountant are reported separately, so a company yields at most
 * two findings, each naming its gaps in one sentence. The rules for what counts as lacking are
 * shared; here they are joined with the chart of accounts and with the words to show.
 */
import { lacks, seat } from "../../../shared/company-rules";
import type { Company } from "../../../shared/contracts";
import { accountCodes } from "../common/accounts";
import { namesOfMissing } from "../registries/missing-data";
import type { Check, Finding } from "./check";

/** Whether the books can be kept with what is known of a company and of its accountant. */
export const checkCompanySetup: Check = ({ accounts }, company) => {
  const findings: Finding[] = [];
  const entity = { entityType: "company", entityId: company.id } as const;
  const chart = accountCodes(accounts);
  // Hands the chart to the shared rules as a question, since they need it only to tell whether an
  // account code exists.
  const isAccount = (code: string) => chart.has(code);
  const missing = missingData(company, isAccount);
  if (missing.length > 0) {
    // The list of gaps is wider than the critical one: a missing IBAN alone gives a warning, while
    // an invalid VAT number makes the whole finding critical.
    findings.push({
      severity: lacks(company, critical, isAccount) ? "critical" : "warning",
      title: "Setup azienda incompleto",
      detail: `Dati mancanti o non verificabili: ${missing.join(", ")}.`,
      impact:
        "Il commercialista non puo validare fatture, IVA, prima nota e bilancio senza anagrafica e conti base affidabili.",
      action: "Completa Dati azienda prima di chiudere scadenze, registrazioni o consulenze definitive.",
      ...entity,
    });
  }
  // These gaps don't touch the bookkeeping itself, so they remain a warning however many there
  // are.
  const missingOfAccountant = namesOfMissing({
    "nome studio/professionista": !company.accountantName,
    "email studio": !company.accountantEmail,
    "codice fiscale studio": !company.accountantFiscalCode,
  });
  if (missingOfAccountant.length > 0) {
    findings.push({
      severity: "warning",
      title: "Dati professionista incompleti",
      detail: `Dati studio mancanti: ${missingOfAccountant.join(", ")}.`,
      impact: "Le note professionali e il fascicolo cliente sono meno riconoscibili.",
      action: "Completa i riferimenti dello studio nella scheda azienda.",
      ...entity,
    });
  }
  return findings;
};

/** Without them postings and returns are wrong. */
const critical = [
  "validVatNumber",
  "accountingRegime",
  "knownVatAccount",
  "knownCustomerAccount",
  "knownSupplierAccount",
] as const;

function missingData(company: Company, isAccount: (code: string) => boolean): string[] {
  const { defaultVatAccount, defaultCustomerAccount, defaultSupplierAccount } = company;
  // An account left blank is already reported as missing, so only a code that is filled in can be
  // reported as unknown. Without this test a blank VAT account would appear twice, the second time
  // without a code in its text.
  const isUnknown = (code: string, datum: (typeof critical)[number]) =>
    Boolean(code) && lacks(company, [datum], isAccount);
  // The keys become the text of the finding, in this order. The computed ones carry the configured
  // code, so the reader sees which account to create or correct.
  return namesOfMissing({
    "ragione sociale reale": lacks(company, ["realName"]),
    "partita IVA valida": lacks(company, ["validVatNumber"]),
    "codice fiscale": lacks(company, ["taxCode"]),
    "regime contabile": lacks(company, ["accountingRegime"]),
    "periodicita IVA": lacks(company, ["vatRhythm"]),
    "codice ATECO": lacks(company, ["ateco"]),
    "sede legale completa": lacks(company, seat),
    "IBAN aziendale": lacks(company, ["iban"]),
    "conto IVA": lacks(company, ["vatAccount"]),
    "conto clienti": lacks(company, ["customerAccount"]),
    "conto fornitori": lacks(company, ["supplierAccount"]),
    [`conto IVA ${defaultVatAccount} non presente`]: isUnknown(defaultVatAccount, "knownVatAccount"),
    [`conto clienti ${defaultCustomerAccount} non presente`]: isUnknown(defaultCustomerAccount, "knownCustomerAccount"),
    [`conto fornitori ${defaultSupplierAccount} non presente`]: isUnknown(
      defaultSupplierAccount,
      "knownSupplierAccount",
    ),
    "canale ricezione SDI/PEC": lacks(company, ["channel"]),
  });
}
