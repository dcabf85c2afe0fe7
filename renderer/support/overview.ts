/*
 * Sums up the tickets in appState twice: as a table with one row for each visible company, and as
 * a report on punctuality, workload and categories. Both leave it to isOpen to say what is still
 * open. The table's figures come from clientOf, which shares one grouping of the tickets among all
 * rows. A row's button leads to showClient, which narrows the inbox to that company, selects its
 * first ticket and loads the data.
 */
import type { Company, SupportTicket } from "../../shared/contracts";
import { latest } from "../../shared/dates";
import { descending, groupBy } from "../../shared/lists";
import { remembered } from "../../shared/remember";
import { visibleCompanies } from "../records/access";
import { appState } from "../records/state";
import { list } from "../shell/lists";
import { loadAppData } from "../shell/loader";
import { bars, emptyState, figures, panel, panelBody } from "../ui/components";
import { html, type Markup } from "../ui/html";
import { categoryNames, formatElapsedShort, isLate, isOpen, shownTickets } from "./tickets";

// How the customer care stands with each client, and as a whole.

// Clients

interface Client {
  company: Company;
  open: number;
  /**
   * Counted among the open tickets alone, so it never exceeds open.
   */
  critical: number;
  /**
   * Empty for a company without tickets; the column that shows and sorts it has to cope with that.
   */
  lastContact: string;
}

/**
 * clientOf asks for the groups once per company, so they are remembered instead of being built
 * again for each row.
 */
const ticketsByCompany = remembered((tickets: SupportTicket[]) => groupBy(tickets, ({ companyId }) => companyId));

function clientOf(company: Company): Client {
  // A company without tickets has no group. The empty list gives it zeros, and it keeps its row.
  const tickets = ticketsByCompany(appState.supportTickets).get(company.id) ?? [];
  const open = tickets.filter(isOpen);
  const lastContact = latest(tickets.map(({ updatedAt }) => updatedAt)) ?? "";
  return {
    company,
    open: open.length,
    critical: open.filter(({ priority }) => priority === "critica").length,
    lastContact,
  };
}

export function renderSupportClientGrid(): Markup {
  return list({
    id: "support-clients",
    label: "Clienti",
    columns: [
      {
        title: "Cliente",
        cell: ({ company }) => company.ragioneSociale,
        order: ({ company }) => company.ragioneSociale,
      },
      {
        title: "Contatto",
        // An address made of blanks trims to an empty text, which || passes over and ?? would have
        // accepted.
        cell: ({ company }) => company.email?.trim() || company.pec?.trim() || "Contatto non disponibile",
      },
      { title: "Aperti", kind: "amount", cell: ({ open }) => open, order: ({ open }) => open },
      {
        title: "Critici",
        kind: "amount",
        cell: ({ critical }) => html`<span class="${critical > 0 && "wrong"}">${critical}</span>`,
        order: ({ critical }) => critical,
      },
      {
        title: "Ultimo contatto",
        kind: "amount",
        cell: ({ lastContact }) => formatElapsedShort(lastContact),
        // An empty date parses to NaN, which cannot be ordered. Zero stands for 1970, so companies
        // never heard from sort before those with a recent contact.
        order: ({ lastContact }) => Date.parse(lastContact) || 0,
      },
      {
        title: "Richieste",
        kind: "fit",
        cell: ({ company }) =>
          html`<button type="button" class="button small" data-action="support-client" data-id="${company.id}">Apri ticket</button>`,
      },
    ],
    rows: visibleCompanies().map(clientOf),
    key: ({ company }) => company.id,
    empty: emptyState({ title: "Nessuna azienda", text: "Le aziende assegnate al Customer Care compaiono qui." }),
  });
}

/** The client's tickets and no others: nobody must answer one client in the belief that he writes to another. */
export function showClient(companyId: string): Promise<void> {
  Object.assign(appState, {
    supportCompanyFilterId: companyId,
    supportStatusFilter: "all",
    supportSearch: "",
    supportWorkspaceTab: "inbox",
  });
  // Has to follow the assignment above, because shownTickets takes the filters from the state. A
  // client without tickets leaves nothing selected, so the conversation of another one does not
  // stay open.
  appState.supportSelectedTicketId = shownTickets()[0]?.id;
  return loadAppData({ sync: false });
}

// Reports

export function renderSupportReports(): Markup {
  const { supportTickets, users } = appState;
  const open = supportTickets.filter(isOpen);
  const inTime = open.filter((ticket) => !isLate(ticket));
  // With nothing open the division would be 0 by 0, so the share is set to 100. With 3 open and 2
  // in time it is 66.67, shown as 67.
  const share = open.length === 0 ? 100 : Math.round((inTime.length / open.length) * 100);
  // Tickets without a holder form a group that no operator looks up, so the bars can add up to
  // less than the number of open tickets.
  const ofOperator = groupBy(open, ({ assignedUserId }) => assignedUserId);
  const team = users.filter(
    ({ active, roleIds }) => active && roleIds.some((id) => id.startsWith("role-customer-care")),
  );
  const load = team.map(({ id, fullName }) => {
    const count = ofOperator.get(id)?.length ?? 0;
    // The bar is measured against a fixed ten tickets, not against the busiest colleague: 3 open
    // ones fill 30 percent.
    return { label: fullName, text: `${count} aperti`, percent: count * 10 };
  });
  return panelBody(html`
    ${figures("Qualita del servizio", [
      { label: "Risolti", value: supportTickets.length - open.length },
      { label: "Aperti entro SLA", value: `${share}%` },
    ])}
    <div class="halves">
      ${panel({
        title: "Carico operatori",
        content: panelBody(load.length > 0 ? bars("Carico operatori", load) : "Nessun operatore configurato."),
      })}
      ${panel({ title: "Categorie ricorrenti", content: panelBody(renderSupportCategoryCounts(supportTickets)) })}
    </div>`);
}

function renderSupportCategoryCounts(tickets: SupportTicket[]): Markup {
  if (tickets.length === 0) return html`Nessun dato disponibile.`;
  const counts = [...groupBy(tickets, ({ category }) => category)]
    .map(([category, { length }]) => ({ label: categoryNames[category], count: length }))
    .sort(descending(({ count }) => count));
  // Each ticket has one category and resolved ones count too, so the shares add up to 100. With 3
  // tickets out of 8 the bar gets 37.5, unrounded.
  const rows = counts.map(({ label, count }) => ({
    label,
    text: String(count),
    percent: (count / tickets.length) * 100,
  }));
  return bars("Categorie ricorrenti", rows);
}
