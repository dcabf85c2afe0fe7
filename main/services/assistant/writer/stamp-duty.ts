import { isEconomicallyRelevantInvoice, missingStampDuty } from "../../../../shared/amounts";
import type { Invoice } from "../../../../shared/contracts";
import { quarterLabel, todayUtc } from "../../../../shared/dates";
import { formatEuro } from "../../../../shared/format";
import { groupBy } from "../../../../shared/lists";
import { sumMoney } from "../../../../shared/money";
import type { AiContext } from "../context";
import { isClosed } from "../rows/rows";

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

function dutyOn(invoice: Invoice): number {
  if (invoice.cycle !== "attiva") return 0;
  return invoice.bolloVirtuale ? invoice.bolloAmount : missingStampDuty(invoice);
}
