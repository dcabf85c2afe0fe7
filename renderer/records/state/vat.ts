/*
 * Holds the choices of the VAT view, which opens on the registers by month, for the period of the
 * day it is given.
 */
import type { VatRegisterEntry } from "../../../shared/contracts";
import type { Today } from "./today";

export interface VatState {
  vatTab: "registers" | "liquidations";
  vatPeriodMode: "month" | "quarter" | "year" | "custom";
  vatYear: number;
  vatMonth: number;
  vatQuarter: number;
  vatFromDate: string;
  vatToDate: string;
  vatSectional: "all" | VatRegisterEntry["sectional"];
}

/**
 * `followDay` calls this again on a new day, so a choice of the user's must not be added here.
 */
export function vatPeriod({ year, month, quarter, firstDay, lastDay }: Today) {
  return { vatYear: year, vatMonth: month, vatQuarter: quarter, vatFromDate: firstDay, vatToDate: lastDay };
}

export function vatState(day: Today): VatState {
  return { vatTab: "registers", vatPeriodMode: "month", ...vatPeriod(day), vatSectional: "all" };
}
