/*
 * Compares a year's documents with the tax regime in force on its last day and returns the
 * controls to show. buildRegimeControls counts taxed entries, VAT liquidations and journal
 * movements, and the small builders turn those counts into a status and a text. Controls whose
 * text never varies are constants. Nothing is stored or changed.
 */
import { onlyMovesMoney } from "../../../shared/cash";
import { accountingRegimeOn, isFlatRate } from "../../../shared/companies";
import type { CashLedgerDocument, Company, RegimeControl } from "../../../shared/contracts";
import { isRejected } from "../../../shared/invoices";
import { standing } from "../../../shared/reversal";
import { counted } from "../../../shared/text";
import { recordById } from "../../storage/draft";
import { recordsOfCompany } from "../../storage/remember";
import type { Books } from "../common/figures";
import { lacksFiscalData } from "../registries/missing-data";

/** Whether a year's documents fit the tax regime that the company declares. */
export function buildRegimeControls(data: Books, companyId: string, year: number): RegimeControl[] {
  const company = recordById(data.companies, companyId);
  // A company without a regime, or one that is not found, is judged as ordinary.
  const regime = accountingRegimeOn(company, `${year}-12-31`) || "ordinaria";
  // A year in which the company came to the flat rate, or left it, is judged by what follows.
  const ofYear = (date: string) =>
    date.startsWith(`${year}-`) && isFlatRate(company, date) === (regime === "forfettario");
  // With the flat rate in force at the year's end but begun in July, a document of March is left
  // out here, and so are the movements, liquidations and invoices of that time.
  const documents = recordsOfCompany(data.cashLedgerDocuments, companyId).filter(({ date }) => ofYear(date));
  const movements = standing(recordsOfCompany(data.movements, companyId)).filter(({ date }) => ofYear(date)).length;
  const liquidations = recordsOfCompany(data.vatLiquidations, companyId).filter(({ period }) => ofYear(period)).length;
  const invoices = recordsOfCompany(data.invoices, companyId).filter(
    (invoice) => ofYear(invoice.issueDate) && !isRejected(invoice),
  );
  // What suppliers charge is right under any regime.
  const isJudged = (isSale: boolean) => isSale || regime !== "forfettario";
  // Under the flat rate the purchases drop out here, so VAT charged by a supplier does not block
  // the company.
  const lines = invoices.flatMap((invoice) => (isJudged(invoice.cycle === "attiva") ? invoice.lines : []));
  // The controls tell zero from more than zero for their status; the number itself goes into the
  // text.
  const withVat =
    lines.filter(({ vatRate }) => vatRate > 0).length +
    documents.filter((document) => isJudged(document.direction === "entrata") && carriesVat(document)).length;
  // There is one VAT control and one on the journal under any regime. Missing company data and
  // special cases add theirs only when found.
  return [
    ...(lacksFiscalData(company) ? [missingData] : []),
    regime === "forfettario" ? flatRateControl(withVat, liquidations) : vatControl(regime, withVat, liquidations),
    regime === "ordinaria" ? journalControl(movements) : withoutJournal,
    ...(documents.some(isSpecialCase) ? [specialCases] : []),
  ];
}

const missingData: RegimeControl = {
  id: "regime-company-data",
  status: "blocked",
  title: "Dati fiscali azienda incompleti",
  detail: "Partita IVA, regime fiscale o regime contabile non sono completi.",
  action: "Completa la sezione Azienda prima di usare bilancio, IVA e consulenza AI.",
};

/**
 * A single taxed sale or a single liquidation is enough to block, since neither belongs to the
 * flat rate.
 */
function flatRateControl(withVat: number, liquidations: number): RegimeControl {
  return {
    id: "regime-forfettario-vat",
    status: withVat + liquidations > 0 ? "blocked" : "ok",
    title: "Regime forfettario senza IVA ordinaria",
    detail: `${counted(withVat, "documento", "documenti")} con IVA ordinaria e ${counted(liquidations, "liquidazione IVA rilevata", "liquidazioni IVA rilevate")}.`,
    action: "Usa IVA 0 con natura coerente e fai verificare eventuali operazioni estere o reverse charge.",
  };
}

/**
 * Warns when there is VAT but no liquidation at all: 5 taxed entries and 0 liquidations warn,
 * while 5 and 1 are ok, as are 0 and 0.
 */
function vatControl(regime: Company["accountingRegime"], withVat: number, liquidations: number): RegimeControl {
  return {
    id: "regime-ordinary-vat",
    status: liquidations > 0 || withVat === 0 ? "ok" : "warning",
    title: regime === "semplificata" ? "Regime semplificato" : "Regime ordinario",
    detail: `${counted(withVat, "documento", "documenti")} con IVA ordinaria e ${counted(liquidations, "liquidazione salvata", "liquidazioni salvate")}.`,
    action: "Mantieni registri IVA, scadenze F24 e conti clienti/fornitori allineati.",
  };
}

function journalControl(movements: number): RegimeControl {
  return {
    id: "regime-accounting-depth",
    status: movements > 0 ? "ok" : "warning",
    title: "Profondita contabilita",
    detail: `${counted(movements, "movimento contabile presente", "movimenti contabili presenti")}: servono scritture complete per bilancio attendibile.`,
    action: "Registra tutte le scritture contabili prima di chiudere.",
  };
}

/**
 * Has the id of journalControl and takes its place outside the ordinary regime, where a thin
 * journal is no reason to warn.
 */
const withoutJournal: RegimeControl = {
  id: "regime-accounting-depth",
  status: "ok",
  title: "Profondita contabilita",
  detail: "Il bilancio resta gestionale e deve essere letto in base al regime adottato.",
  action: "Usa il report come controllo gestionale e condividilo col professionista.",
};

const specialCases: RegimeControl = {
  id: "regime-special-cases",
  status: "warning",
  title: "Casi fiscali speciali presenti",
  detail: "Sono presenti reverse charge, split payment, ritenute o documenti esteri in prima nota.",
  action: "Valida il trattamento con contabile/commercialista prima di salvare la chiusura.",
};

function carriesVat(document: CashLedgerDocument): boolean {
  // A document that merely moves money doesn't count, even if it has a rate.
  return document.vatRate > 0 && !onlyMovesMoney(document);
}

/**
 * One of the four marks is enough. Purchases count as well, also under the flat rate, because the
 * documents come here without the sales test.
 */
function isSpecialCase(document: CashLedgerDocument): boolean {
  return Boolean(document.reverseCharge || document.foreignDocument || document.splitPayment || document.withholding);
}
