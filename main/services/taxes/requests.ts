import type { AreaRequests } from "../requests";
import { createRavvedimentoF24, exportRavvedimentoPdf, listRavvedimentoHistory } from "./late-payments";
import { listVatPeriods } from "./periods";
import { listOpenTaxes, nameOldPayments } from "./taxes";

export const taxesRequests = {
  queries: {
    "vat.periods": listVatPeriods,
    "studio.openTaxes": listOpenTaxes,
    "accounting.ravvedimentoHistory": listRavvedimentoHistory,
  },
  changes: {
    "ravvedimento.createF24": createRavvedimentoF24,
  },
  operations: {
    "ravvedimento.exportPdf": exportRavvedimentoPdf,
  },
  completeArchive: nameOldPayments,
} satisfies AreaRequests;
