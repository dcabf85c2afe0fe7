/*
 * Binds the request names of bookkeeping to the functions that answer them, in three groups:
 * queries, changes and operations. The work is done in the imported functions; only the list of
 * accounts is answered here, straight from the data. Exports of the journal and the ledger stand
 * under operations, apart from the changes that post, settle or reverse.
 */
import type { AreaRequests } from "../requests";
import { setDeductibleVat } from "./deductible-vat";
import { listFixedAssets, postDepreciation, upsertFixedAsset } from "./fixed-assets";
import { createAccountingMovement, listAccountingMovements, updateAccountingMovement } from "./journal";
import { exportAccountingJournal, exportAccountingJournalPdf } from "./journal-exports";
import { exportAccountLedger } from "./ledger-export";
import {
  listAccountingCauses,
  listCostCenters,
  upsertAccountingCause,
  upsertCostCenter,
  upsertDeductibilityRule,
} from "./master-data";
import { settleInvoice } from "./payments";
import { postAccounting } from "./posting";
import { reverseMovement } from "./reversals";
import { listSettledInvoices } from "./settlement";

/**
 * `satisfies` checks the table against AreaRequests yet keeps its exact keys and handler types,
 * which an annotation would widen. reverseMovement also uses its name here to look up its payload
 * type in Commands and as audit action, so a rename must reach both.
 */
export const accountingRequests = {
  queries: {
    "invoices.settled": listSettledInvoices,
    "accounts.list": ({ accounts }) => accounts,
    "accounting.causes": listAccountingCauses,
    "accounting.costCenters": listCostCenters,
    "accounting.movements": listAccountingMovements,
    "accounting.fixedAssets": listFixedAssets,
  },
  changes: {
    "invoice.postAccounting": postAccounting,
    "invoice.setDeductibleVat": setDeductibleVat,
    "accounting.createMovement": createAccountingMovement,
    "accounting.updateMovement": updateAccountingMovement,
    "accounting.reverseMovement": reverseMovement,
    "accounting.settleInvoice": settleInvoice,
    "accounting.upsertCause": upsertAccountingCause,
    "accounting.upsertCostCenter": upsertCostCenter,
    "accounting.upsertDeductibilityRule": upsertDeductibilityRule,
    "accounting.upsertFixedAsset": upsertFixedAsset,
    "accounting.postDepreciation": postDepreciation,
  },
  operations: {
    "accounting.exportJournal": exportAccountingJournal,
    "accounting.exportJournalPdf": exportAccountingJournalPdf,
    "accounting.exportLedger": exportAccountLedger,
  },
} satisfies AreaRequests;
