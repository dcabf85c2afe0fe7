const euro = new Intl.NumberFormat("it-IT", { style: "currency", currency: "EUR", useGrouping: "always" });
const rate = new Intl.NumberFormat("it-IT", {
  minimumFractionDigits: 2,
  maximumFractionDigits: 4,
  useGrouping: "always",
});

/** 1234.5 as "1.234,50 €". */
export function formatEuro(amount: number): string {
  return euro.format(amount);
}

/** 2.5 as "2,50%"; anything that is not a number as "0%". */
export function formatPercentPrecise(value: number): string {
  return Number.isFinite(value) ? `${rate.format(value)}%` : "0%";
}
