/*
 * Lets a user withdraw a received invoice: a button, the notice on a withdrawn one, and the dialog
 * that asks for the reason before the command is sent. The invoice stays on record with its
 * withdrawal, which renderWithdrawal then displays.
 */
import type { Invoice } from "../../shared/contracts";
import { formatDate } from "../../shared/format";
import { invoiceTitle, isOwnDocument, isRejected } from "../../shared/invoices";
import { mayCorrectReceived } from "../records/access";
import { recordById } from "../records/records";
import { appState } from "../records/state";
import { telvara } from "../shell/bridge";
import { changedClosing, changedLiquidation } from "../shell/closed-years";
import { loadAppData } from "../shell/loader";
import { ask } from "../ui/components";
import { html, type Markup, nothing } from "../ui/html";

// The way back from a received invoice that was imported by mistake.

export function renderWithdrawButton(invoice: Invoice): Markup {
  // Own documents and rejected ones don't get the button, nor do users without the right to
  // correct this received invoice.
  if (isOwnDocument(invoice) || isRejected(invoice) || !mayCorrectReceived(invoice)) return nothing;
  return html`<button type="button" class="button" data-key="withdraw" data-action="withdraw-invoice" data-id="${invoice.id}">Ritira</button>`;
}

export function renderWithdrawal({ withdrawal }: Invoice): Markup | undefined {
  if (!withdrawal) return undefined;
  const { reason, at, byName } = withdrawal;
  // at is a full timestamp of which the first ten characters are the date: "2025-03-14T09:30:00Z"
  // gives "2025-03-14".
  return html`
    <section class="notice" data-key="withdrawal">
      <p><strong>Ritirata il ${formatDate(at.slice(0, 10))} da ${byName}</strong>: non conta piu in nessun calcolo. Motivo: ${reason}</p>
    </section>`;
}

export async function withdrawInvoice(invoiceId: string): Promise<void> {
  const invoice = recordById(appState.invoices, invoiceId);
  if (!invoice) return;
  // Taken before the question, which warns about the periods affected. The closing is mentioned
  // only if the invoice has an accounting movement.
  const { companyId, issueDate, accountingMovementId } = invoice;
  const reason = await ask({
    question: `Ritirare la ${invoiceTitle(invoice)}?`,
    text: html`
      Esce da IVA, contabilita, costi e scadenze. Resta in elenco, e il suo file si puo importare di nuovo.
      ${changedLiquidation(issueDate, companyId)}
      ${accountingMovementId && changedClosing(issueDate, companyId)}`,
    label: "Motivo",
    value: "Importata per errore",
    yes: "Ritira",
  });
  // Only undefined counts as having dismissed the dialog; a reason given goes to the command.
  if (reason === undefined) return;
  await telvara.command("invoice.withdraw", { invoiceId, reason });
  await loadAppData();
  appState.notice = `${invoiceTitle(invoice)} ritirata.`;
}
