import { isUnpaidForm } from "../../../shared/cash";
import type { CashLedgerDocument, Invoice, ProfessionalNote, Risk, Snapshot } from "../../../shared/contracts";
import { invoiceChecks, remarkOnRefusal, toPost } from "../../../shared/invoice-risk";
import { hasOpenExchange, hasOpenRefusal } from "../../../shared/invoices";
import { assessRisk } from "../../../shared/risk";
import { recordsById, remembered } from "../../storage/remember";
import { isJudged, type Judged } from "./resolutions";

// What the firm has to judge about documents.

type Books = Pick<Snapshot, "customers" | "invoices">;

/**
 * An invoice with what gives reason to look at it twice; how many wait to be posted is told once. What has to be sent is
 * done once it is sent, or is of no concern.
 */
export function invoiceToJudge({ customers, invoices }: Books, invoice: Invoice): Judged & { risk: Risk } {
  const checks = invoiceChecks(invoice, recordsById(customers).get(invoice.customerId), invoices);
  const risk = assessRisk(checks.filter(([, , reason]) => reason !== toPost));
  return {
    id: `invoice:${invoice.id}`,
    risk,
    facts: { matters: risk.reasons },
    ...(hasOpenExchange(invoice) && invoice.sdiState !== "in_coda" && { endsBy: "dismissal" }),
    since: hasOpenRefusal(invoice) ? undefined : "",
  };
}

/** A receipt, an F24 form or a bank statement. What a form is to pay is done once it is paid. */
export function cashDocumentToJudge(document: CashLedgerDocument): Judged {
  const { id, risk, professionalControls = [] } = document;
  const facts = { matters: [...risk.reasons, ...professionalControls.map(({ caseType }) => caseType)] };
  return { id: `cash:${id}`, facts, ...(isUnpaidForm(document) ? { endsBy: "deed" } : { since: "" }) };
}

/** Without those that were refused and that nobody will write again, as the firm says: they wait for nothing. */
export const invoicesAtWork = remembered((invoices: Invoice[], notes: ProfessionalNote[]): Invoice[] => {
  const isGivenUp = (invoice: Invoice) => {
    const facts = { matters: [remarkOnRefusal(invoice) ?? ""] };
    return isJudged({ professionalNotes: notes }, { id: `invoice:${invoice.id}`, facts, endsBy: "dismissal" });
  };
  const givenUp = new Set(invoices.filter((invoice) => hasOpenRefusal(invoice) && isGivenUp(invoice)));
  return givenUp.size > 0 ? invoices.filter((invoice) => !givenUp.has(invoice)) : invoices;
});
