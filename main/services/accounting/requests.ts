import type { AreaRequests } from "../requests";
import { createCashLedgerDocument, listCashLedgerDocuments } from "./cash-ledger";
import { getDashboard } from "./dashboard";
import { createAccountingMovement, listAccountingMovements, updateAccountingMovement } from "./journal";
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
    "cash.createDocument": createCashLedgerDocument,
    "management.upsertItem": upsertManagementItem,
    "management.saveBudget": saveManagementBudget,
  },
} satisfies AreaRequests;
