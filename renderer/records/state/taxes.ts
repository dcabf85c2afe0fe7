import type { RavvedimentoResult } from "../../../shared/contracts";

export interface TaxesState {
  /** The late payment that has been calculated last. */
  ravvedimentoResult?: RavvedimentoResult;
}
