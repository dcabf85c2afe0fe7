/*
 * Binds the names of the cash requests to the functions that answer them, keeping the one that
 * lists documents apart from those that change something.
 */
import { reverseCashDocument } from "../accounting/reversals";
import type { AreaRequests } from "../requests";
import { completeF24 } from "./f24";
import { createCashLedgerDocument, listCashLedgerDocuments } from "./ledger";
import { payCashDocument } from "./payments";

export const cashRequests = {
  queries: {
    "cash.documents": listCashLedgerDocuments,
  },
  changes: {
    "cash.createDocument": createCashLedgerDocument,
    "cash.payDocument": payCashDocument,
    "cash.reverseDocument": reverseCashDocument,
    "cash.completeF24": completeF24,
  },
} satisfies AreaRequests;
