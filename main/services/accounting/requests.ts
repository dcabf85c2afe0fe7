import type { AreaRequests } from "../requests";
import { createCashLedgerDocument, listCashLedgerDocuments } from "./cash-ledger";
import { getDashboard } from "./dashboard";
import { listFixedAssets, postDepreciation, upsertFixedAsset } from "./fixed-assets";
import { createAccountingMovement, listAccountingMovements, updateAccountingMovement } from "./journal";
import { exportAccountingJournal, exportAccountingJournalPdf } from "./journal-exports";
import { exportAccountLedger } from "./ledger-export";
import { listManagementItems, listManagementSeries, saveManagementBudget, upsertManagementItem } from "./management";
import {
  listAccountingCauses,
  listCostCenters,
  upsertAccountingCause,
  upsertCostCenter,
  upsertDeductibilityRule,
} from "./master-data";
import { postAccounting } from "./posting";
import { settleInvoice } from "./settlement";

export const accountingRequests = {
  queries: {
    "dashboard.get": getDashboard,
    "accounts.list": ({ accounts }) => accounts,
    "accounting.causes": listAccountingCauses,
    "accounting.costCenters": listCostCenters,
    "accounting.movements": listAccountingMovements,
    "accounting.fixedAssets": listFixedAssets,
    "cash.documents": listCashLedgerDocuments,
    "management.series": listManagementSeries,
    "management.items": listManagementItems,
  },
  changes: {
    "invoice.postAccounting": postAccounting,
    "accounting.createMovement": createAccountingMovement,
    "accounting.updateMovement": updateAccountingMovement,
    "accounting.settleInvoice": settleInvoice,
    "accounting.upsertCause": upsertAccountingCause,
    "accounting.upsertCostCenter": upsertCostCenter,
    "accounting.upsertDeductibilityRule": upsertDeductibilityRule,
    "accounting.upsertFixedAsset": upsertFixedAsset,
    "accounting.postDepreciation": postDepreciation,
    "cash.createDocument": createCashLedgerDocument,
    "management.upsertItem": upsertManagementItem,
    "management.saveBudget": saveManagementBudget,
  },
  operations: {
    "accounting.exportJournal": exportAccountingJournal,
    "accounting.exportJournalPdf": exportAccountingJournalPdf,
    "accounting.exportLedger": exportAccountLedger,
  },
} satisfies AreaRequests;
