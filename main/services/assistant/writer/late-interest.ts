import { daysBetween, todayUtc } from "../../../../shared/dates";
import { formatEuro } from "../../../../shared/format";
import { isPublicBody } from "../../../../shared/invoices";
import { descending, groupBy } from "../../../../shared/lists";
import { roundMoney, sumMoney } from "../../../../shared/money";
import { counted } from "../../../../shared/text";
import type { AiContext } from "../context";
import { matchingRows } from "../executor/matching";
import { countOf } from "../executor/worth";
import type { QueryFilter, Row } from "../query";
import { isClosed, sources } from "../rows/rows";

// What customers owe for paying late. The text has the rate, for which half-year it is, and what each invoice costs beside it.

const mostNamed = 3;

/** Other rules hold for private customers. Public bodies pay as companies do. */
function paysAsCompany(partyId: string | undefined, { customers }: AiContext): boolean {
  const customer = customers.find(({ id }) => id === partyId);
  return (
    customer !== undefined &&
    (customer.partitaIva !== "" || isPublicBody(customer)) &&
    !/^condomini/i.test(customer.denominazione)
  );
}

/** A year's interest on what is left, for the days since it fell due. */
function interestOn({ left = 0, dueDate = "" }: Row, rate: number): number {
  return roundMoney((left * rate * daysBetween(dueDate, todayUtc())) / 36500);
}

/** "Morandi quanto mi deve di interessi?" Of several clients of a firm nobody asks for a sum. */
export function lateInterest(context: AiContext, text: string, only: QueryFilter): string | undefined {
  const [, halfYear, percent = ""] = /nel (\w+ semestre \d{4}) (?:era )?il (\d+(?:,\d+)?)%/i.exec(text) ?? [];
  const [, perInvoice] = /(\d+) euro per ogni fattura/.exec(text) ?? [];
  if (!halfYear || !perInvoice || isClosed("sales", context) || context.companyCount > 1) return undefined;
  const rate = Number(percent.replace(",", "."));
  const late = matchingRows(sources.sales.rows(context), {
    rows: ["sales"],
    state: "late",
    ask: "amount",
    only,
  }).filter(({ states, left = 0, partyId }) => states.includes("late") && left > 0 && paysAsCompany(partyId, context));
  if (late.length === 0) return only.party ? "Nessun interesse, adesso niente è scaduto." : undefined;
  const interest = (rows: readonly Row[]) => sumMoney(rows, (row) => interestOn(row, rate));
  const parties = [...groupBy(late, ({ partyName = "" }) => partyName)];
  const ofRow = (row: Row) =>
    `${row.title}, ${formatEuro(row.left!)} per ${counted(daysBetween(row.dueDate!, todayUtc()), "giorno", "giorni")}: ${formatEuro(interestOn(row, rate))}`;
  const parts =
    parties.length === 1
      ? late.toSorted(descending((row) => interestOn(row, rate))).map(ofRow)
      : parties
          .toSorted(descending(([, rows]) => interest(rows)))
          .map(([name, rows]) => `${name} ${formatEuro(interest(rows))}`);
  const others = parts.length - mostNamed;
  const named = `${parts.slice(0, mostNamed).join("; ")}${others > 0 ? `; e altri ${others}` : ""}`;
  const whom = parties.length === 1 ? `${parties[0]![0]}, ` : "";
  const costs = formatEuro(Number(perInvoice) * countOf(late));
  return `${whom}circa ${formatEuro(interest(late))} di interessi fino a oggi, con il ${percent}% del ${halfYear}, più ${costs} di spese. ${named}.`;
}
