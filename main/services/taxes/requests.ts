/*
 * Binds the names of tax requests to the functions that answer them; `satisfies` checks the table
 * against the shared shape but keeps its exact type.
 */
import type { AreaRequests } from "../requests";
import { createRavvedimentoF24, exportRavvedimentoPdf, listRavvedimentoHistory } from "./late-payments";
import { confirmOpeningCredit, decideOpeningCredits } from "./opening-credit";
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
    "vat.confirmOpeningCredit": confirmOpeningCredit,
  },
  operations: {
    "ravvedimento.exportPdf": exportRavvedimentoPdf,
  },
  completeArchive: async (services, scope) => {
    await nameOldPayments(services, scope);
    // Loads the store only after the step before has ended, so overdue VAT is weighed on what that
    // left. Companies with a list of opening credits, even an empty one, stay as they are when
    // this runs again.
    await decideOpeningCredits(services, scope);
  },
} satisfies AreaRequests;
