import { ascending, groupBy } from "../../../../shared/lists";
import { isToPost } from "../../../../shared/vat";
import { likeness } from "../../cash/risk";
import type { AiContext } from "../context";
import type { Row } from "../query";
import { invoiceRows } from "./documents";
import { workRow } from "./work";

// What is wrong in the data: figures may still change by it.

/**
 * Of two bills with the same supplier, day and amount one may be the other, entered twice: the open one, else the later,
 * and which it repeats.
 */
export function doublesAmong(bills: readonly Row[]): { double: Row; first: Row }[] {
  const known = bills.filter(({ documentId, isApart, total }) => documentId !== undefined && !isApart && total > 0);
  const alike = groupBy(known, ({ companyId, date = "", partyName: subjectName = "", total }) =>
    likeness(companyId, { date, subjectName }, total),
  );
  return [...alike.values()].flatMap((same) => {
    const [first, ...others] = same.toSorted(
      ascending(
        ({ states }) => (states.includes("open") ? 1 : 0),
        ({ title }) => title,
      ),
    );
    return others.map((double) => ({ double, first: first! }));
  });
}

const flawed = (row: Row, said: string): Row => ({ ...row, title: `${row.title} ${said}`, states: [] });

export function doubledBills(context: AiContext): Row[] {
  const bills = context.invoices.filter(({ cycle }) => cycle === "passiva");
  return doublesAmong(invoiceRows(bills, context)).map(({ double, first }) =>
    flawed(double, `forse doppia di ${first.title}`),
  );
}

export function unpostedInvoices(context: AiContext): Row[] {
  const unposted = context.invoices.filter((invoice) => isToPost(context.companies.get(invoice.companyId), invoice));
  return invoiceRows(unposted, context).map((row) => flawed(row, "non ancora registrata in contabilità"));
}

/** Invoices that are wrong, also for whoever doesn't see the journal, and the mistakes that the checks find in it and in VAT. */
export function flawsIn(context: AiContext): Row[] {
  const mistakes = context.auditReport.issues.filter(
    ({ severity, domain }) => severity === "critical" && (domain === "contabilita" || domain === "iva"),
  );
  return [
    ...doubledBills(context),
    ...unpostedInvoices(context),
    ...mistakes.map(({ id, companyId, title, detail }) =>
      workRow({ id, companyId, title: `${title}: ${detail.replace(/\.$/, "")}` }),
    ),
  ];
}
