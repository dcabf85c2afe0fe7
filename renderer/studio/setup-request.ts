/*
 * Decides what the studio is offered when a closure waits for company data. Whoever may edit that
 * data gets a button to the form; anyone else gets a button to the request already open, or one
 * that prepares a new card for the client. The new card arrives filled in with title, description
 * and assignee. An open request is recognised by its title, so the title constant links the cards
 * made earlier to the check made here.
 */
import type { Company, StudioClosureTask, UserAccount } from "../../shared/contracts";
import { isKanbanClosed } from "../../shared/studio";
import { canEditCompanyData } from "../records/access";
import { recordsOfCompany } from "../records/active-client";
import { activeCompanyUsers } from "../records/labels";
import { recordById } from "../records/records";
import { appState, ifLoaded } from "../records/state";
import { html, type Markup } from "../ui/html";

// A month waits for data of the client, the firm's own among them, in a form that the firm may not open: he is asked.

const title = "Completa Dati azienda per la chiusura";

/**
 * Takes the first active user with the administrator role. A client without one gives undefined,
 * which whoCompletesSetup turns into a different sentence.
 */
function administratorOf(companyId: string): UserAccount | undefined {
  return activeCompanyUsers(companyId).find(({ roleIds }) => roleIds.includes("role-admin"));
}

export function whoCompletesSetup(companyId: string): string {
  // Empty for someone who can complete the data himself, as there is nobody else to point to.
  if (canEditCompanyData()) return "";
  const administrator = administratorOf(companyId);
  return administrator
    ? `Puo farlo ${administrator.fullName}, in "Dati azienda".`
    : 'Puo farlo l\'amministratore di Telvara, in "Dati azienda": il cliente non ha ancora un suo account.';
}

export function renderSetupRequest({ companyId, detail }: StudioClosureTask): Markup {
  if (canEditCompanyData()) {
    return html`<button type="button" class="button small" data-modal="company" data-company-id="${companyId}">Apri dati azienda</button>`;
  }
  // While the cards cannot be read yet, the list counts as empty and the button for a new request
  // is shown.
  const cards = ifLoaded(() => recordsOfCompany(appState.kanbanCards, companyId)) ?? [];
  // The title must match to the letter, so rewording the constant would leave earlier open
  // requests unfound and offer a second one. A closed card does not count: the client can then be
  // asked again.
  const asked = cards.find((card) => card.title === title && !isKanbanClosed(card.status));
  if (asked) {
    return html`<button type="button" class="button small" data-detail="kanban-card" data-id="${asked.id}">Apri richiesta</button>`;
  }
  return html`
    <button
      type="button"
      class="button small"
      data-modal="kanbanCard"
      data-company-id="${companyId}"
      data-title="${title}"
      data-description="${descriptionFor(companyId, detail)}"
      data-assigned-user-id="${administratorOf(companyId)?.id}"
    >
      Chiedi al cliente
    </button>`;
}

function descriptionFor(companyId: string, detail: string): string {
  // Without a company record the description keeps its first two lines, the detail and the
  // instruction.
  const company = recordById(appState.companies, companyId);
  return [detail, 'Apri "Dati azienda", completa quello che manca e salva.', ...(company ? ownData(company) : [])].join(
    "\n",
  );
}

/** What the firm can tell of itself, so that the client has only to copy it: as another client has it. */
function ownData(company: Company): string[] {
  const { accountantName, accountantEmail, accountantFiscalCode } = company;
  // Complete data need no lines at all. If even one of the three is missing, all three are written
  // out, so that the client sees them together.
  if (accountantName && accountantEmail && accountantFiscalCode) return [];
  // Only a company with all three values filled in qualifies, so whatever is borrowed comes from
  // one record. What the client already has goes first: with just a name of his own, he keeps it
  // and gets the email and the fiscal code from the other company.
  const known = appState.companies.find((one) => one.accountantName && one.accountantEmail && one.accountantFiscalCode);
  const { session } = appState;
  return [
    "Dati dello studio da riportare:",
    `Commercialista/studio: ${accountantName || known?.accountantName || session?.fullName}`,
    `Email commercialista: ${accountantEmail || known?.accountantEmail || session?.email}`,
    `CF commercialista: ${accountantFiscalCode || known?.accountantFiscalCode || ""}`,
  ];
}
