import { canPostInvoiceAccounting } from "../../shared/amounts";
import type { Invoice } from "../../shared/contracts";
import { formatDate, formatEuro } from "../../shared/format";
import { ascending, descending } from "../../shared/lists";
import { remembered } from "../../shared/remember";
import { renderPostAccountingButton } from "../invoicing/guards";
import { activeCompanyInvoices } from "../records/active-client";
import { registrationStatusLabel } from "../records/invoices";
import { invoicePartyName, invoiceTitle } from "../records/labels";
import { items, panel, panelBody, pill } from "../ui/components";
import { html, type Markup } from "../ui/html";

// The invoices that wait for the journal, and those that have just come into it.

/** The invoices of a company by what is to be done with them, the most urgent first. */
export const postingQueue = remembered((invoices: Invoice[]) => {
  const current = invoices.filter(({ state }) => state !== "archiviata").sort(ascending(({ dueDate }) => dueDate));
  const open = current.filter(({ accountingMovementId }) => !accountingMovementId);
  return {
    ready: open.filter(canPostInvoiceAccounting),
    blocked: open.filter((invoice) => !canPostInvoiceAccounting(invoice)),
    registered: current
      .filter(({ accountingMovementId }) => accountingMovementId)
      .sort(descending(({ accountingRegisteredAt, updatedAt }) => accountingRegisteredAt ?? updatedAt)),
  };
});

export function renderPostingPanels(): Markup {
  const { ready, blocked, registered } = postingQueue(activeCompanyInvoices());
  return html`
    <section id="accounting-documents" class="thirds" aria-label="Stato documenti contabili">
      ${group("Documenti da registrare", "Nessun documento pronto.", ready.slice(0, 5), (invoice) =>
        renderPostAccountingButton(invoice, "button small", "Registra"),
      )}
      ${group(
        "Da classificare o verificare",
        "Nessun documento bloccato.",
        blocked.slice(0, 4),
        ({ id }) =>
          html`<button type="button" class="button small" data-detail="invoice-document" data-id="${id}">Apri e completa</button>`,
      )}
      ${group("Documenti registrati", "Nessun documento registrato.", registered.slice(0, 4), () =>
        pill("green", "Registrato"),
      )}
    </section>`;
}

function group(title: string, empty: string, invoices: Invoice[], end: (invoice: Invoice) => Markup): Markup {
  return panel({
    title,
    tools: html`<span class="muted">${invoices.length}</span>`,
    content: items(
      title,
      invoices.map((invoice) => ({
        key: invoice.id,
        title: invoicePartyName(invoice),
        note: `${invoiceTitle(invoice)} - ${formatDate(invoice.dueDate)} - ${formatEuro(invoice.totale)} - ${status(invoice)}`,
        opens: html`data-detail="invoice-document" data-id="${invoice.id}"`,
        end: end(invoice),
      })),
      panelBody(html`<p class="muted">${empty}</p>`),
    ),
  });
}

function status(invoice: Invoice): string {
  const { accountingMovementId, accountingProtocol } = invoice;
  return accountingMovementId ? `protocollo ${accountingProtocol ?? "assegnato"}` : registrationStatusLabel(invoice);
}
