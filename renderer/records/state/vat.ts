import type { RavvedimentoResult } from "../../../shared/contracts";
import type { Today } from "./today";

export interface VatState {
  ravvedimentoResult?: RavvedimentoResult;
  vatPeriodMode: string;
  vatYear: number;
  vatMonth: number;
  vatQuarter: number;
  vatFromDate: string;
  vatToDate: string;
  vatSectional: string;
}

export function vatState({ year, month, quarter, firstDay, lastDay }: Today): VatState {
  return {
    vatPeriodMode: "month",
    vatYear: year,
    vatMonth: month,
    vatQuarter: quarter,
    vatFromDate: firstDay,
    vatToDate: lastDay,
    vatSectional: "all",
  };
}
