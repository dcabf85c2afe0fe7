/*
 * Splits the invoices of the books into ready, blocked and registered ones and draws a panel for
 * each. renderPostingPanels takes the groups from postingQueue and hands each to renderGroup with
 * its own limit, end control and empty text. What tells a registered invoice from an open one is
 * its accountingMovementId alone, both in the queue and in the status text.
 */
import { canPostInvoiceAccounting } from "../../shared/amounts";
import type { Invoice } from "../../shared/contracts";
import { formatDate, formatEuro } from "../../shared/format";
import { invoiceTitle } from "../../shared/invoices";
import { ascending, descending } from "../../shared/lists";
import { remembered } from "../../shared/remember";
import { renderPostAccountingButton } from "../invoicing/guards";
import { scopeToBooks } from "../records/active-client";
import { registrationStatusLabel } from "../records/invoices";
import { invoicePartyName } from "../records/labels";
import { appState } from "../records/state";
import { items, panel, panelBody, pill } from "../ui/components";
import { html, type Markup } from "../ui/html";

// The invoices that wait for the journal, and those that have just come into it.

/** The invoices of a company by what is to be done with them, the most urgent first. */
export const postingQueue = remembered((invoices: Invoice[]) => {
  // The filter makes a new array, so sorting it in place does not reorder the invoices in the
  // state. The ready and blocked groups keep this order by due date, since filtering them does not
  // move anything.
  const current = invoices.filter(({ state }) => state !== "archiviata").sort(ascending(({ dueDate }) => dueDate));
  const open = current.filter(({ accountingMovementId }) => !accountingMovementId);
  // One test splits the open invoices, so each is either ready or blocked. The registered ones are
  // sorted once more, by when they were registered; one without that time goes by its last update.
  return {
    ready: open.filter(canPostInvoiceAccounting),
    blocked: open.filter((invoice) => !canPostInvoiceAccounting(invoice)),
    registered: current
      .filter(({ accountingMovementId }) => accountingMovementId)
      .sort(descending(({ accountingRegisteredAt, updatedAt }) => accountingRegisteredAt ?? updatedAt)),
  };
});

export function renderPostingPanels(): Markup {
  const { ready, blocked, registered } = postingQueue(scopeToBooks(appState.invoices));
  return html`
    <section id="accounting-documents" class="thirds" aria-label="Stato documenti contabili">
      ${renderGroup({
        title: "Documenti da registrare",
        invoices: ready,
        most: 5,
        end: (invoice) => renderPostAccountingButton(invoice, "button small", "Registra"),
        empty: "Nessun documento pronto.",
      })}
      ${renderGroup({
        title: "Da classificare o verificare",
        invoices: blocked,
        most: 4,
        end: ({ id }) =>
          html`<button type="button" class="button small" data-detail="invoice-document" data-id="${id}">Apri e completa</button>`,
        empty: "Nessun documento bloccato.",
      })}
      ${renderGroup({
        title: "Documenti registrati",
        invoices: registered,
        most: 4,
        end: () => pill("green", "Registrato"),
        empty: "Nessun documento registrato.",
      })}
    </section>`;
}

interface Group {
  title: string;
  invoices: Invoice[];
  /** So many are shown; what is done with one makes room for the next. */
  most: number;
  /**
   * Draws what stands at the end of a row: a button to post, a button to open, or a plain pill.
   */
  end: (invoice: Invoice) => Markup;
  empty: string;
}

function renderGroup({ title, invoices, most, end, empty }: Group): Markup {
  // With seven invoices and a limit of five the tools read "5 di 7"; with two they read "2 di 2".
  const shown = invoices.slice(0, most);
  return panel({
    title,
    tools: html`<span class="muted">${shown.length} di ${invoices.length}</span>`,
    content: items(
      title,
      shown.map((invoice) => ({
        key: invoice.id,
        title: invoicePartyName(invoice),
        // Three groups share the width: what is cut off at its end can be done without.
        note: `${formatEuro(invoice.totale)} - ${invoiceTitle(invoice)} - ${formatDate(invoice.dueDate)} - ${status(invoice)}`,
        opens: html`data-detail="invoice-document" data-id="${invoice.id}"`,
        end: end(invoice),
      })),
      panelBody(html`<p class="muted">${empty}</p>`),
    ),
  });
}

function status(invoice: Invoice): string {
  const { accountingMovementId, accountingProtocol } = invoice;
  // A movement without a protocol still counts as registered and reads "protocollo assegnato".
  return accountingMovementId ? `protocollo ${accountingProtocol ?? "assegnato"}` : registrationStatusLabel(invoice);
}
