import { reverseCashDocument } from "../accounting/reversals";
import type { AreaRequests } from "../requests";
import { createCashLedgerDocument, listCashLedgerDocuments } from "./ledger";

export const cashRequests = {
  queries: {
    "cash.documents": listCashLedgerDocuments,
  },
  changes: {
    "cash.createDocument": createCashLedgerDocument,
    "cash.reverseDocument": reverseCashDocument,
  },
} satisfies AreaRequests;
