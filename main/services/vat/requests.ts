import type { AreaRequests } from "../requests";
import { createRavvedimentoF24, exportRavvedimentoPdf, listRavvedimentoHistory } from "./late-payments";
import { closeVatLiquidation, generateVatLiquidation, listVatLiquidations, reopenVatLiquidation } from "./liquidations";
import { listVatPeriods } from "./periods";
import { exportVatRegisters, exportVatRegistersPdf } from "./register-exports";
import { getVatRegisters } from "./registers";
import { nameOldPayments } from "./taxes";

export const vatRequests = {
  queries: {
    "vat.registers": getVatRegisters,
    "vat.liquidations": listVatLiquidations,
    "vat.periods": listVatPeriods,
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
  completeArchive: nameOldPayments,
} satisfies AreaRequests;
