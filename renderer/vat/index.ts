import type { VatRegisterEntry } from "../../shared/contracts";
import { type appState, sets } from "../records/state";
import type { Area } from "../shell/registry";
import { chooseVatPeriod, closePeriod, reopenPeriod, submitVatLiquidation } from "./liquidations";
import { confirmOpeningCredit } from "./opening-credit";
import { exportVatRegisters, exportVatRegistersPdf, renderVatEntry } from "./registers";
import { openVat, openVatTab, renderVatView } from "./vat-view";

/** VAT registers and their liquidations. */
export const vat: Area = {
  views: { vat: { body: renderVatView, open: openVat } },

  details: { "vat-entry": renderVatEntry },

  forms: {
    "vat-liquidation": { submit: submitVatLiquidation, busyLabel: "Calcolo in corso..." },
  },

  actions: {
    "vat-export": exportVatRegisters,
    "vat-export-pdf": exportVatRegistersPdf,
    "vat-opening-credit": confirmOpeningCredit,
    "vat-close": ({ id }) => closePeriod(id),
    "vat-reopen": ({ id }) => reopenPeriod(id),
  },

  controls: {
    "data-vat-period": { change: chooseVatPeriod },
    "data-vat-tab": { click: openVatTab },
    "data-vat-period-mode": { change: sets((mode) => ({ vatPeriodMode: mode as typeof appState.vatPeriodMode })) },
    "data-vat-year": { change: sets((year) => ({ vatYear: Number(year) })) },
    "data-vat-month": { change: sets((month) => ({ vatMonth: Number(month) })) },
    "data-vat-quarter": { change: sets((quarter) => ({ vatQuarter: Number(quarter) })) },
    "data-vat-from": { change: sets((vatFromDate) => ({ vatFromDate })) },
    "data-vat-to": { change: sets((vatToDate) => ({ vatToDate })) },
    "data-vat-sectional": { change: sets((code) => ({ vatSectional: code as VatRegisterEntry["sectional"] | "all" })) },
  },
};
