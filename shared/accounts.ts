/** The accounts that rules know by heart, by what is booked on them. The chart of accounts holds them all. */
export const accounts = {
  bank: "100.001",
  customers: "120.001",
  withheldByCustomers: "120.010",
  assets: "150.001",
  hardware: "150.230",
  suppliers: "220.001",
  depreciationFund: "250.900",
  outputVat: "260.001",
  inputVat: "260.002",
  vatToLiquidate: "260.003",
  splitPaymentVat: "260.004",
  withheldFromSuppliers: "260.010",
  irpef: "260.020",
  ires: "260.021",
  irap: "260.022",
  inps: "270.001",
  /** The accounts of what is bought to be sold, or to be made into it, begin like this. */
  goods: "600.",
  /** What staff costs, and what is owed to it, stands on accounts that begin like these. */
  staffCosts: "650.",
  staff: "280.",
  generalCosts: "610.001",
  pensionFundCosts: "610.010",
  taxes: "640.001",
  depreciation: "660.001",
  nonDeductibleCosts: "680.001",
  sales: "700.001",
  services: "705.002",
  discountsReceived: "700.004",
  otherCosts: "630.011",
  pensionFundRevenues: "705.010",
} as const;

function isBeside(code: string, account: string): boolean {
  return code.split(".")[0] === account.split(".")[0];
}

/** One of a bank or of the cash box. */
export function isMoneyAccount(code: string): boolean {
  return isBeside(code, accounts.bank);
}

/** One of what is owed to suppliers, in Italy or abroad. */
export function isSupplierAccount(code: string): boolean {
  return isBeside(code, accounts.suppliers);
}

export function isVatAccount(code: string): boolean {
  const { outputVat, inputVat, vatToLiquidate, splitPaymentVat } = accounts;
  return [outputVat, inputVat, vatToLiquidate, splitPaymentVat].some((account) => account === code);
}

/** One of what staff costs, or of what is owed to it. */
export function isStaffAccount(code: string): boolean {
  return code.startsWith(accounts.staffCosts) || code.startsWith(accounts.staff);
}
