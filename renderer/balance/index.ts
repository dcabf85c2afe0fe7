import type { Area } from "../shell/registry";
import { openBalanceTab, renderBalanceView, showYear } from "./balance-view";
import { exportBalance, saveClosing } from "./closing";
import { renderBalanceLine, renderProfitLossLine } from "./details";

/** What the journal amounts to: balance sheet, profit and loss, and what is missing for the year's closing. */
export const balance: Area = {
  views: { balance: { body: renderBalanceView } },
  details: { "balance-line": renderBalanceLine, "pl-line": renderProfitLossLine },
  actions: { "balance-export": exportBalance, "balance-save-closing": saveClosing },
  controls: {
    "data-balance-tab": { click: openBalanceTab },
    "data-balance-year": { change: showYear },
  },
};
