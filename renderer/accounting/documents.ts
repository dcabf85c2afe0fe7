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

export function renderPostingPanel(): Markup {
  const { ready, blocked, registered } = postingQueue(activeCompanyInvoices());
  const waiting = Math.min(5, ready.length) + Math.min(4, blocked.length);
  return panel({
    id: "accounting-documents",
    title: "Stato documenti contabili",
    description: "Documenti pronti, da classificare e gia protocollati restano separati e sempre apribili.",
    tools: pill(waiting > 0 ? "amber" : "green", `${waiting} aperti`),
    content: panelBody(html`
      <div class="thirds">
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
      </div>`),
  });
}

function group(title: string, empty: string, invoices: Invoice[], end: (invoice: Invoice) => Markup): Markup {
  return html`
    <section>
      <h3>${title} <small class="muted">${invoices.length}</small></h3>
      ${items(
        title,
        invoices.map((invoice) => ({
          key: invoice.id,
          title: invoicePartyName(invoice),
          note: `${invoiceTitle(invoice)} - ${formatDate(invoice.dueDate)} - ${formatEuro(invoice.totale)} - ${status(invoice)}`,
          opens: html`data-detail="invoice-document" data-id="${invoice.id}"`,
          end: end(invoice),
        })),
        html`<p class="muted">${empty}</p>`,
      )}
    </section>`;
}

function status(invoice: Invoice): string {
  const { accountingMovementId, accountingProtocol } = invoice;
  return accountingMovementId ? `protocollo ${accountingProtocol ?? "assegnato"}` : registrationStatusLabel(invoice);
}
