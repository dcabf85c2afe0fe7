import { onlyMovesMoney } from "../../../shared/cash";
import { accountingRegimeOn, isFlatRate } from "../../../shared/companies";
import type { CashLedgerDocument, RegimeControl } from "../../../shared/contracts";
import { recordById } from "../../storage/draft";
import { recordsOfCompany } from "../../storage/remember";
import type { Books } from "../common/figures";

/** Whether a year's documents fit the tax regime that the company declares. */
export function buildRegimeControls(data: Books, companyId: string, year: number): RegimeControl[] {
  const company = recordById(data.companies, companyId);
  const regime = accountingRegimeOn(company, `${year}-12-31`) || "ordinaria";
  // A year in which the company came to the flat rate, or left it, is judged by what follows.
  const ofYear = (date: string) =>
    date.startsWith(`${year}-`) && isFlatRate(company, date) === (regime === "forfettario");
  const documents = recordsOfCompany(data.cashLedgerDocuments, companyId).filter((document) => ofYear(document.date));
  const movements = recordsOfCompany(data.movements, companyId).filter((movement) => ofYear(movement.date)).length;
  const liquidations = recordsOfCompany(data.vatLiquidations, companyId).filter((liquidation) =>
    ofYear(liquidation.period),
  ).length;
  const withVat =
    recordsOfCompany(data.invoices, companyId)
      .filter((invoice) => ofYear(invoice.issueDate))
      .reduce((count, invoice) => count + invoice.lines.filter((line) => line.vatRate > 0).length, 0) +
    documents.filter(carriesVat).length;

  const controls: RegimeControl[] = [];
  if (!company?.partitaIva || !company.regimeFiscale || !company.accountingRegime) {
    controls.push({
      id: "regime-company-data",
      status: "blocked",
      title: "Dati fiscali azienda incompleti",
      detail: "Partita IVA, regime fiscale o regime contabile non sono completi.",
      action: "Completa la sezione Azienda prima di usare bilancio, IVA e consulenza AI.",
    });
  }
  controls.push(
    regime === "forfettario"
      ? {
          id: "regime-forfettario-vat",
          status: withVat + liquidations > 0 ? "blocked" : "ok",
          title: "Regime forfettario senza IVA ordinaria",
          detail: `${withVat} documenti con IVA ordinaria e ${liquidations} liquidazioni IVA rilevate.`,
          action: "Usa IVA 0 con natura coerente e fai verificare eventuali operazioni estere o reverse charge.",
        }
      : {
          id: "regime-ordinary-vat",
          status: liquidations > 0 || withVat === 0 ? "ok" : "warning",
          title: regime === "semplificata" ? "Regime semplificato" : "Regime ordinario",
          detail: `${withVat} documenti con IVA ordinaria e ${liquidations} liquidazioni salvate.`,
          action: "Mantieni registri IVA, scadenze F24 e conti clienti/fornitori allineati.",
        },
    regime === "ordinaria"
      ? {
          id: "regime-accounting-depth",
          status: movements > 0 ? "ok" : "warning",
          title: "Profondita contabilita",
          detail: `${movements} movimenti contabili presenti: servono scritture complete per bilancio attendibile.`,
          action: "Registra tutte le scritture contabili prima di chiudere.",
        }
      : {
          id: "regime-accounting-depth",
          status: "ok",
          title: "Profondita contabilita",
          detail: "Il bilancio resta gestionale e deve essere letto in base al regime adottato.",
          action: "Usa il report come controllo gestionale e condividilo col professionista.",
        },
  );
  if (documents.some(isSpecialCase)) {
    controls.push({
      id: "regime-special-cases",
      status: "warning",
      title: "Casi fiscali speciali presenti",
      detail: "Sono presenti reverse charge, split payment, ritenute o documenti esteri in prima nota.",
      action: "Valida il trattamento con contabile/commercialista prima di salvare la chiusura.",
    });
  }
  return controls;
}

function carriesVat(document: CashLedgerDocument): boolean {
  return document.vatRate > 0 && !onlyMovesMoney(document);
}

function isSpecialCase(document: CashLedgerDocument): boolean {
  return Boolean(document.reverseCharge || document.foreignDocument || document.splitPayment || document.withholding);
}
