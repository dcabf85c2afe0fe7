import type { CompanyItem, InvoiceCycle } from "../../shared/contracts";
import { companyDisplayName } from "../records/labels";
import { clientViewButton } from "../shell/books";
import type { Column } from "../ui/components";
import { type Content, html, type Markup } from "../ui/html";
import { studioClient } from "./perimeter";

// Where the rows and details of the studio lead.

/** Among the rows of all clients each names its own, which leads to the same list of that client alone. */
export function clientColumn<Row extends Owned>(): Column<Row>[] {
  if (studioClient()) return [];
  return [
    {
      title: "Cliente",
      cell: (row) => clientLink(row),
      order: ({ companyId }) => companyDisplayName(companyId),
      // Clients often differ in the end of their names alone.
      wide: true,
    },
  ];
}

type Owned = Pick<CompanyItem, "companyId">;

/** `data` may say what is looked at there. */
export function clientLink({ companyId }: Owned, data?: Markup): Markup {
  return html`<button type="button" class="link-button" data-studio-client="${companyId}" ${data}>${companyDisplayName(companyId)}</button>`;
}

interface Place {
  invoiceId?: string;
  cycle?: InvoiceCycle;
  period?: string;
}

/** What is looked at in the view that a button opens: an invoice, or a month. */
export function placeData({ invoiceId, cycle, period }: Place): Markup {
  return html`
    ${invoiceId && html`data-invoice-id="${invoiceId}"`}
    ${cycle && html`data-cycle="${cycle === "attiva" ? "active" : "passive"}"`}
    ${period && html`data-period="${period}"`}`;
}

/** What can be done about a finding beyond closing it; `way` leads to where it is worked on. */
export function renderNextSteps(
  { companyId, ...place }: CompanyItem & Place,
  actionView: string,
  tasks: string,
  way?: Content,
): Content {
  return [
    way || clientViewButton(actionView, companyId, "Apri area collegata", placeData(place)),
    clientViewButton("tasks", companyId, tasks),
    clientViewButton("ai", companyId, "Chiedi all AI"),
  ];
}

/** A page of the tax agency or another authority, in the user's own browser. */
export function officialLink(address: string, authority: string): Markup {
  return html`<a class="link-button" href="${address}" target="_blank" rel="noreferrer">${authority}</a>`;
}
