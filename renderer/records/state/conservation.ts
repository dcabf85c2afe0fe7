export interface ConservationState {
  /** Whose documents are shown; those of the first company as long as none is chosen. */
  conservationCompanyId?: string;
}
