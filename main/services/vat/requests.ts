import type {
  CompanySelection,
  Queries,
  Scope,
  Snapshot,
  VatLiquidation,
  VatRegisterEntry,
} from "../../../shared/contracts";
import { scopeForCompanySelection, selectedByCompany } from "../common/company-scope";
import type { AreaRequests } from "../requests";
import { createRavvedimentoF24, exportRavvedimentoPdf, listRavvedimentoHistory } from "./late-payments";
import { closeVatLiquidation, generateVatLiquidation, reopenVatLiquidation } from "./liquidations";
import { exportVatRegisters, exportVatRegistersPdf } from "./register-exports";
import { computeVatRegisters } from "./registers";

/** A period may be a month or a whole year. */
function getVatRegisters(
  data: Snapshot,
  scope: Scope,
  { companyId, period = "" }: NonNullable<Queries["vat.registers"]["payload"]>,
): VatRegisterEntry[] {
  const entries = computeVatRegisters(data, scopeForCompanySelection(data, scope, companyId));
  return period ? entries.filter((entry) => entry.date.startsWith(period)) : entries;
}

function listVatLiquidations(data: Snapshot, scope: Scope, { companyId }: CompanySelection): VatLiquidation[] {
  return selectedByCompany(data, data.vatLiquidations, scope, companyId);
}

export const vatRequests = {
  queries: {
    "vat.registers": getVatRegisters,
    "vat.liquidations": listVatLiquidations,
    "accounting.ravvedimentoHistory": listRavvedimentoHistory,
  },
  changes: {
    "vat.generateLiquidation": generateVatLiquidation,
    "vat.closeLiquidation": closeVatLiquidation,
    "vat.reopenLiquidation": reopenVatLiquidation,
    "ravvedimento.createF24": createRavvedimentoF24,
  },
  operations: {
    "vat.exportRegisters": exportVatRegisters,
    "vat.exportRegistersPdf": exportVatRegistersPdf,
    "ravvedimento.exportPdf": exportRavvedimentoPdf,
  },
} satisfies AreaRequests;
