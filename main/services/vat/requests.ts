/*
 * Ties the names of the VAT requests to the functions that answer them, grouped into queries,
 * changes and operations.
 */
import type { AreaRequests } from "../requests";
import { closeVatLiquidation, generateVatLiquidation, listVatLiquidations, reopenVatLiquidation } from "./liquidations";
import { exportVatRegisters, exportVatRegistersPdf } from "./register-exports";
import { getVatRegisters } from "./registers";

/**
 * With `satisfies` the table is checked against AreaRequests, yet keeps the precise type of each
 * function.
 */
export const vatRequests = {
  queries: {
    "vat.registers": getVatRegisters,
    "vat.liquidations": listVatLiquidations,
  },
  changes: {
    "vat.generateLiquidation": generateVatLiquidation,
    "vat.closeLiquidation": closeVatLiquidation,
    "vat.reopenLiquidation": reopenVatLiquidation,
  },
  operations: {
    "vat.exportRegisters": exportVatRegisters,
    "vat.exportRegistersPdf": exportVatRegistersPdf,
  },
} satisfies AreaRequests;
