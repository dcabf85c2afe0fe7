/*
 * Calculates the VAT liquidation of a company's period and moves it between calculated and closed.
 * Generating sums up the register entries and either returns the liquidation already there or puts
 * a new one in place of those of the period. Closing goes through only when no invoice issued in
 * its months still waits to be posted, and reopening asks for a reason. Closing and reopening
 * leave an audit entry, generating does not. The checks throw before the draft is changed.
 */
import { canPostInvoiceAccounting } from "../../../shared/amounts";
import type { Commands, CompanySelection, Invoice, Scope, Snapshot, VatLiquidation } from "../../../shared/contracts";
import { isValidPeriod } from "../../../shared/dates";
import { isRejected } from "../../../shared/invoices";
import { counted } from "../../../shared/text";
import {
  isFlatRatePeriod,
  isOfVatPeriod,
  vatHasChanged,
  vatPeriodLabel,
  vatPeriodMonths,
  vatTotals,
} from "../../../shared/vat";
import { reading, recordById } from "../../storage/draft";
import { recordsOfCompany } from "../../storage/remember";
import { appendOperationalAudit, userName } from "../common/audit";
import { primaryCompany, reachedRecord, selectedByCompany } from "../common/company-scope";
import { numberedId } from "../common/numbers";
import { entriesForVatPeriod } from "./registers";

export function listVatLiquidations(data: Snapshot, scope: Scope, { companyId }: CompanySelection): VatLiquidation[] {
  return selectedByCompany(data, data.vatLiquidations, scope, companyId);
}

export function generateVatLiquidation(
  draft: Snapshot,
  scope: Scope,
  { period, companyId }: Commands["vat.generateLiquidation"]["payload"],
): VatLiquidation {
  const company = primaryCompany(draft, scope, companyId);
  if (!isValidPeriod(period)) throw new Error("Periodo IVA non valido. Usa il formato AAAA-MM.");
  if (isFlatRatePeriod(company, period)) {
    throw new Error(
      "Regime forfettario: la liquidazione IVA ordinaria non e prevista. Usa il controllo regime in Bilancio/IVA e verifica eventuali casi particolari con il professionista.",
    );
  }
  const totals = vatTotals(entriesForVatPeriod(draft, company, period));
  // The same test picks what may be reused and what is replaced below, so the two cannot disagree
  // about which liquidations belong to the period.
  const isOfPeriod = (one: VatLiquidation) => isOfVatPeriod(company, one, period);
  // The first match is the candidate for reuse. If there are others, none is reused and a single
  // new one takes the place of them all.
  const [earlier, ...others] = reading(draft.vatLiquidations).filter(isOfPeriod);
  // What a colleague has just calculated stays untouched.
  if (earlier?.status === "calcolata" && others.length === 0 && !vatHasChanged(earlier, totals)) return earlier;
  const liquidation: VatLiquidation = {
    id: numberedId("vat-liquidation", company.id, vatPeriodLabel(company, period)),
    companyId: company.id,
    period,
    ...totals,
    status: "calcolata",
    generatedAt: new Date().toISOString(),
  };
  draft.vatLiquidations = [liquidation, ...reading(draft.vatLiquidations).filter((one) => !isOfPeriod(one))];
  return liquidation;
}

export function closeVatLiquidation(
  draft: Snapshot,
  scope: Scope,
  { liquidationId }: Commands["vat.closeLiquidation"]["payload"],
): VatLiquidation {
  const liquidation = requireLiquidation(draft, scope, liquidationId);
  // Closing twice changes nothing: the first closing keeps its time and its user, and no second
  // audit entry is written.
  if (liquidation.status === "chiusa") return liquidation;

  const unposted = unpostedInvoices(draft, liquidation);
  if (unposted.length > 0) {
    // These are part of the unposted ones, not added to them: with 3 unposted invoices, 1 of which
    // cannot be posted yet, the message names 3 and then 1 to be sent first.
    const unsent = unposted.filter((invoice) => !canPostInvoiceAccounting(invoice)).length;
    const first = unsent > 0 ? ` Da inviare prima allo SDI: ${unsent}.` : "";
    throw new Error(
      `Periodo non chiudibile: ${counted(unposted.length, "fattura non risulta registrata", "fatture non risultano registrate")} in contabilita. Registra o verifica i documenti e riprova.${first}`,
    );
  }

  const closedByName = userName(draft, scope.id);
  const closedAt = new Date().toISOString();
  Object.assign(liquidation, { status: "chiusa", closedAt, closedByUserId: scope.id, closedByName });
  // A closed liquidation carries no trace of an earlier reopening; its reason remains in the audit
  // entry that reopening wrote.
  delete liquidation.reopenedAt;
  delete liquidation.reopenedByUserId;
  delete liquidation.reopenedByName;
  delete liquidation.reopenReason;
  auditPeriod(draft, scope, "vat.closePeriod", liquidation, `chiuso da ${closedByName}.`);
  return liquidation;
}

/** Drafts and unsent invoices do; rejected and archived ones will never be posted. */
export function holdsPeriodOpen(invoice: Invoice): boolean {
  return !invoice.accountingMovementId && invoice.state !== "archiviata" && !isRejected(invoice);
}

/** What is still to be posted of some months. */
export function holdingOpen(invoices: readonly Invoice[], months: readonly string[]): Invoice[] {
  // The issue date decides, cut to its month: "2024-03-31" becomes "2024-03", the form in which
  // the months are given.
  return invoices.filter((invoice) => months.includes(invoice.issueDate.slice(0, 7)) && holdsPeriodOpen(invoice));
}

function unpostedInvoices(data: Snapshot, liquidation: VatLiquidation): Invoice[] {
  const company = recordById(data.companies, liquidation.companyId);
  // The liquidation names one month, but its period may have several, and an unposted invoice in
  // any of them prevents closing. Without the company's record only the named month is looked at.
  const months = company ? vatPeriodMonths(company, liquidation.period) : [liquidation.period];
  return holdingOpen(recordsOfCompany(data.invoices, liquidation.companyId), months);
}

export function reopenVatLiquidation(
  draft: Snapshot,
  scope: Scope,
  payload: Commands["vat.reopenLiquidation"]["payload"],
): VatLiquidation {
  const reason = payload.reason?.trim() ?? "";
  // Measured after trimming, so eight spaces count as no reason at all.
  if (reason.length < 8) {
    throw new Error("Indica una motivazione di almeno 8 caratteri per riaprire il periodo IVA.");
  }
  const liquidation = requireLiquidation(draft, scope, payload.liquidationId);
  if (liquidation.status !== "chiusa") throw new Error("Solo un periodo IVA chiuso puo essere riaperto.");

  const reopenedAt = new Date().toISOString();
  // The data of the last closing stay on the record, so only the status tells whether the period
  // is closed.
  Object.assign(liquidation, {
    status: "calcolata",
    reopenedAt,
    reopenedByUserId: scope.id,
    reopenedByName: userName(draft, scope.id),
    reopenReason: reason,
  });
  auditPeriod(draft, scope, "vat.reopenPeriod", liquidation, `riaperto. Motivo: ${reason}`);
  return liquidation;
}

function requireLiquidation(draft: Snapshot, scope: Scope, liquidationId: string): VatLiquidation {
  return reachedRecord(draft.vatLiquidations, scope, liquidationId, "Liquidazione IVA non trovata.");
}

/**
 * Called as the last step, after the checks and the change, so a refused request leaves no entry.
 * The outcome completes a sentence that begins with the period.
 */
function auditPeriod(
  draft: Snapshot,
  scope: Scope,
  action: string,
  { id, companyId, period }: VatLiquidation,
  outcome: string,
): void {
  appendOperationalAudit(draft, scope, action, companyId, "vatLiquidation", id, `Periodo IVA ${period} ${outcome}`);
}
