/** Sums of fractions leave tiny remainders: one below zero is shown as zero, without a sign. */
const euro = new Intl.NumberFormat("it-IT", {
  style: "currency",
  currency: "EUR",
  useGrouping: "always",
  signDisplay: "negative",
});
const plain = new Intl.NumberFormat("it-IT", {
  minimumFractionDigits: 2,
  maximumFractionDigits: 2,
  useGrouping: "always",
  signDisplay: "negative",
});
const rate = new Intl.NumberFormat("it-IT", {
  minimumFractionDigits: 2,
  maximumFractionDigits: 4,
  useGrouping: "always",
});

/** 1234.5 as "1.234,50 €". */
export function formatEuro(amount: number): string {
  return euro.format(amount);
}

/** 1234.5 as "1.234,50". */
export function formatAmount(amount: number): string {
  return plain.format(amount);
}

/** 2.5 as "2,50%"; anything that is not a number as "0%". */
export function formatPercentPrecise(value: number): string {
  return Number.isFinite(value) ? `${rate.format(value)}%` : "0%";
}

/** 12.345 as "12,3%"; anything that is not a number as "0%". */
export function formatPercentOneDecimal(value: number): string {
  // What rounds to nothing has no sign.
  const rounded = Math.round(value * 10) / 10 || 0;
  return Number.isFinite(value) ? `${rounded.toFixed(1).replace(".", ",")}%` : "0%";
}

/** 5 January 2026 as "5/1/2026"; a text that is no date as it stands. */
export function formatDate(date: string): string {
  const time = new Date(date);
  return Number.isNaN(time.getTime()) ? date : `${time.getDate()}/${time.getMonth() + 1}/${time.getFullYear()}`;
}

/** "14:05". */
export function formatTimeOfDay(moment: string): string {
  const time = new Date(moment);
  return Number.isNaN(time.getTime()) ? "" : `${twoDigits(time.getHours())}:${twoDigits(time.getMinutes())}`;
}

/** "05/01/26, 14:30"; a text that is no time as it stands. */
export function formatDateTime(moment: string): string {
  const time = new Date(moment);
  if (Number.isNaN(time.getTime())) return moment;
  const date = [time.getDate(), time.getMonth() + 1, time.getFullYear() % 100].map(twoDigits).join("/");
  return `${date}, ${formatTimeOfDay(moment)}`;
}

function twoDigits(value: number): string {
  return String(value).padStart(2, "0");
}
