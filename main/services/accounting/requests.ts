import type { AreaRequests } from "../requests";
import { createAccountingMovement, listAccountingMovements, updateAccountingMovement } from "./journal";
import { postAccounting } from "./posting";
import { settleInvoice } from "./settlement";

export const accountingRequests = {
  queries: {
    "accounts.list": ({ accounts }) => accounts,
    "accounting.movements": listAccountingMovements,
  },
  changes: {
    "invoice.postAccounting": postAccounting,
    "accounting.createMovement": createAccountingMovement,
    "accounting.updateMovement": updateAccountingMovement,
    "accounting.settleInvoice": settleInvoice,
  },
} satisfies AreaRequests;
