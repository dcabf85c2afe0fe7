import { isVatNumber } from "../../../shared/companies";
import type { Company } from "../../../shared/contracts";
import { accountCodes } from "../common/accounts";
import { lacksChannel, lacksName, lacksSeat, namesOfMissing } from "../registries/missing-data";
import type { Check, Finding } from "./check";

/** Whether the books can be kept with what is known of a company and of its accountant. */
export const checkCompanySetup: Check = ({ accounts }, company) => {
  const findings: Finding[] = [];
  const entity = { entityType: "company", entityId: company.id } as const;
  const missing = missingData(company, accountCodes(accounts));
  if (missing.length > 0) {
    findings.push({
      severity: missing.some((item) => /partita IVA|regime|conto/.test(item)) ? "critical" : "warning",
      title: "Setup azienda incompleto",
      detail: `Dati mancanti o non verificabili: ${missing.join(", ")}.`,
      impact:
        "Il commercialista non puo validare fatture, IVA, prima nota e bilancio senza anagrafica e conti base affidabili.",
      action: "Completa Dati azienda prima di chiudere scadenze, registrazioni o consulenze definitive.",
      ...entity,
    });
  }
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

function missingData(company: Company, chart: ReadonlySet<string>): string[] {
  const { defaultVatAccount, defaultCustomerAccount, defaultSupplierAccount } = company;
  const isUnknown = (code: string) => Boolean(code) && !chart.has(code);
  return namesOfMissing({
    "ragione sociale reale": lacksName(company),
    "partita IVA valida": !isVatNumber(company.partitaIva),
    "codice fiscale": !company.codiceFiscale,
    "regime contabile": !company.accountingRegime,
    "periodicita IVA": !company.ivaPeriodicity,
    "codice ATECO": !company.ateco,
    "sede legale completa": lacksSeat(company),
    "IBAN aziendale": !company.iban,
    "conto IVA": !defaultVatAccount,
    "conto clienti": !defaultCustomerAccount,
    "conto fornitori": !defaultSupplierAccount,
    [`conto IVA ${defaultVatAccount} non presente`]: isUnknown(defaultVatAccount),
    [`conto clienti ${defaultCustomerAccount} non presente`]: isUnknown(defaultCustomerAccount),
    [`conto fornitori ${defaultSupplierAccount} non presente`]: isUnknown(defaultSupplierAccount),
    "canale ricezione SDI/PEC": lacksChannel(company),
  });
}
