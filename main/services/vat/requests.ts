import type { AreaRequests } from "../requests";
import { createRavvedimentoF24, exportRavvedimentoPdf, listRavvedimentoHistory } from "./late-payments";
import { closeVatLiquidation, generateVatLiquidation, listVatLiquidations, reopenVatLiquidation } from "./liquidations";
import { exportVatRegisters, exportVatRegistersPdf } from "./register-exports";
import { getVatRegisters } from "./registers";
import { listVatSettlements } from "./settlements";
import { nameOldPayments } from "./taxes";

export const vatRequests = {
  queries: {
    "vat.registers": getVatRegisters,
    "vat.liquidations": listVatLiquidations,
    "vat.settlements": listVatSettlements,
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
