import type { AreaRequests } from "../requests";
import { createRavvedimentoF24, exportRavvedimentoPdf, listRavvedimentoHistory } from "./late-payments";
import { closeVatLiquidation, generateVatLiquidation, listVatLiquidations, reopenVatLiquidation } from "./liquidations";
import { exportVatRegisters, exportVatRegistersPdf } from "./register-exports";
import { getVatRegisters } from "./registers";
import { listVatSettlements, nameOldPayments } from "./settlements";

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
  start: (services) => {
    nameOldPayments(services).catch((error) => console.warn("F24 di archivi precedenti non attribuiti:", error));
  },
} satisfies AreaRequests;
