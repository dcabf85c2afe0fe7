export interface CashState {
  cashFilter: string;
  cashDocumentDraftType: string;
}

export function cashState(): CashState {
  return {
    cashFilter: "all",
    cashDocumentDraftType: "scontrino",
  };
}
