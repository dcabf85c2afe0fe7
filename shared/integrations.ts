import type { Invoice } from "./contracts";
import { addsOnlyVat, isOwnDocument, isRejected } from "./invoices";
import { differs } from "./money";

// What the integration of a purchase (TD16 to TD19) belongs together with.

type Integration = Pick<Invoice, "customerId" | "imponibile">;

/**
 * It adds the VAT to the supplier's own document, which holds the cost and the debt. As long as that isn't here, it holds
 * them itself; what integrates a credit, below zero, then lowers the purchase that it names.
 */
export function integrationLinks(
  invoices: readonly Invoice[],
  integration: Integration,
  named: Invoice | undefined,
): Pick<Invoice, "relatedInvoiceId" | "creditedInvoiceId"> {
  if (integration.imponibile >= 0) return { relatedInvoiceId: named && !isOwnDocument(named) ? named.id : undefined };
  const purchaseId = named && addsOnlyVat(named) ? named.relatedInvoiceId : named?.id;
  const note = named?.type === "TD04" ? named : waitingNote(invoices, integration, purchaseId);
  return note ? { relatedInvoiceId: note.id } : { creditedInvoiceId: purchaseId };
}

/** The supplier's credit note that comes to the same, bears no VAT, and for which nothing has added it yet. */
function waitingNote(
  invoices: readonly Invoice[],
  { customerId, imponibile }: Integration,
  purchaseId: string | undefined,
): Invoice | undefined {
  const isIntegrated = ({ id }: Invoice) =>
    invoices.some((one) => one.relatedInvoiceId === id && addsOnlyVat(one) && !isRejected(one));
  return invoices.find(
    (note) =>
      note.type === "TD04" &&
      note.cycle === "passiva" &&
      note.customerId === customerId &&
      note.imposta === 0 &&
      !differs(note.imponibile, -imponibile) &&
      (!purchaseId || !note.relatedInvoiceId || note.relatedInvoiceId === purchaseId) &&
      !isRejected(note) &&
      !isIntegrated(note),
  );
}
