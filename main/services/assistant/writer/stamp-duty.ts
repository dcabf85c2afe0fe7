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

/** The stamp duty on the invoices of each quarter: of this year, and until the end of February of the last one before. */
export function stampDuty(context: AiContext): string | undefined {
  if (isClosed("sales", context)) return undefined;
  const today = todayUtc();
  const year = Number(today.slice(0, 4));
  const from = today.slice(5, 7) < "03" ? `${year - 1}-10-01` : `${year}-01-01`;
  const stamped = context.invoices.filter(
    (invoice) => invoice.issueDate >= from && isEconomicallyRelevantInvoice(invoice) && dutyOn(invoice) > 0,
  );
  const quarters = groupBy(stamped, ({ issueDate }) => quarterLabel(issueDate));
  const sums = [...quarters].sort(([, [one]], [, [other]]) => one!.issueDate.localeCompare(other!.issueDate));
  const told = sums.map(([quarter, invoices]) => `${quarter} ${formatEuro(sumMoney(invoices, dutyOn))}`);
  return told.length > 0 ? `Bolli sulle fatture: ${told.join(", ")}.` : undefined;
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
  const today = todayUtc();
  const relevant = context.invoices.filter((invoice) => isEconomicallyRelevantInvoice(invoice));
  const quarters = groupBy(relevant, ({ issueDate }) => quarterLabel(issueDate));
  const sumOf = (quarter: string) => sumMoney(quarters.get(quarter) ?? [], dutyOn);
  const thisYear = Number(today.slice(0, 4));
  const due = [thisYear - 1, thisYear]
    .flatMap((year) =>
      duesOf(
        year,
        [1, 2, 3, 4].map((place) => sumOf(`${place}° trimestre ${year}`)),
      ),
    )
    .find(({ day }) => day >= today && day >= from && (to === "" || day <= to));
  return due && `In più il bollo sulle fatture: ${formatEuro(due.sum)}, entro il ${formatIsoDate(due.day)}.`;
}

function dutyOn(invoice: Invoice): number {
  if (invoice.cycle !== "attiva") return 0;
  return invoice.bolloVirtuale ? invoice.bolloAmount : missingStampDuty(invoice);
}
