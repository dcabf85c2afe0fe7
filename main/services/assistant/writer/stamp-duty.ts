import { isEconomicallyRelevantInvoice, missingStampDuty } from "../../../../shared/amounts";
import type { Invoice } from "../../../../shared/contracts";
import { dateIso, quarterLabel, taxDueDate, todayUtc } from "../../../../shared/dates";
import { formatEuro } from "../../../../shared/format";
import { groupBy } from "../../../../shared/lists";
import { sumMoney } from "../../../../shared/money";
import type { AiContext } from "../context";
import type { Period } from "../query";
import { isClosed } from "../rows/rows";
import { formatIsoDate } from "../text";

/** What of it is to be paid by when, and of which quarters: of this year, and until the end of February of the last one. */
export function stampDuty(context: AiContext): string | undefined {
  if (isClosed("sales", context)) return undefined;
  const today = todayUtc();
  const isOfNow = (year: number, place: number) =>
    today.startsWith(String(year)) || (place === 4 && today.slice(5, 7) < "03");
  const quarters = dutyByYear(context).flatMap(({ year, sums }) =>
    sums.flatMap((sum, at) =>
      sum > 0 && isOfNow(year, at + 1) ? `${at + 1}° trimestre ${year} ${formatEuro(sum)}` : [],
    ),
  );
  const dues = duesFrom(today, context).map(({ day, sum }) => `${formatEuro(sum)} entro il ${formatIsoDate(day)}`);
  return quarters.length > 0 ? `Bolli sulle fatture: ${[...dues, quarters.join(", ")].join("; ")}.` : undefined;
}

/** Up to so much the duty of the first quarters waits for that of the next. */
const fewest = 5000;

/** When the duty of the four quarters of a year falls due. */
export function duesOf(year: number, [first, second, third, fourth]: readonly number[]) {
  const inMay = first! > fewest ? first! : 0;
  const untilSeptember = first! + second!;
  const inSeptember = untilSeptember > fewest ? untilSeptember - inMay : 0;
  return [
    { day: dateIso(year, 5, 31), sum: inMay },
    { day: dateIso(year, 9, 30), sum: inSeptember },
    { day: dateIso(year, 11, 30), sum: untilSeptember + third! - inMay - inSeptember },
    { day: dateIso(year + 1, 3, 0), sum: fourth! },
  ]
    .map(({ day, sum }) => ({ day: taxDueDate(day), sum }))
    .filter(({ sum }) => sum > 0);
}

/** What of it is still to be paid in a time. */
export function stampDutyIn({ from, to }: Period, context: AiContext): string | undefined {
  if (isClosed("sales", context) || context.companyCount > 1) return undefined;
  const due = duesFrom([todayUtc(), from].sort()[1]!, context).find(({ day }) => to === "" || day <= to);
  return due && `In più il bollo sulle fatture: ${formatEuro(due.sum)}, entro il ${formatIsoDate(due.day)}.`;
}

/** What falls due from a day on. */
function duesFrom(from: string, context: AiContext) {
  return dutyByYear(context)
    .flatMap(({ year, sums }) => duesOf(year, sums))
    .filter(({ day }) => day >= from);
}

/** On the invoices of each quarter of the last year and of this one. */
function dutyByYear({ invoices }: AiContext) {
  const relevant = invoices.filter((invoice) => isEconomicallyRelevantInvoice(invoice));
  const quarters = groupBy(relevant, ({ issueDate }) => quarterLabel(issueDate));
  const thisYear = Number(todayUtc().slice(0, 4));
  return [thisYear - 1, thisYear].map((year) => ({
    year,
    sums: [1, 2, 3, 4].map((place) => sumMoney(quarters.get(`${place}° trimestre ${year}`) ?? [], dutyOn)),
  }));
}

function dutyOn(invoice: Invoice): number {
  if (invoice.cycle !== "attiva") return 0;
  return invoice.bolloVirtuale ? invoice.bolloAmount : missingStampDuty(invoice);
}
