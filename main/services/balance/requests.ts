/*
 * Maps the balance area's request names to their handlers, grouped as queries, changes and
 * operations, while `satisfies` checks the shape without widening the handlers' types.
 */
import type { AreaRequests } from "../requests";
import { calculateBalanceFromMovements, getCurrentBalance } from "./balance";
import { exportBalanceReport, saveBalanceClosing } from "./closing";

export const balanceRequests = {
  queries: {
    "balance.current": getCurrentBalance,
    "balance.calculated": calculateBalanceFromMovements,
  },
  changes: {
    "balance.saveClosing": saveBalanceClosing,
  },
  operations: {
    "balance.exportReport": exportBalanceReport,
  },
} satisfies AreaRequests;
