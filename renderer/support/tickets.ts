import { createSessionUser } from "../../shared/auth";
import { sessionHasPermission } from "../../shared/authorization";
import {
  type Company,
  PRELOGIN_SUPPORT_COMPANY_ID,
  type SupportAccessGrant,
  type SupportCategory,
  type SupportPriority,
  type SupportStatus,
  type SupportTicket,
  type UserAccount,
} from "../../shared/contracts";
import { ascending } from "../../shared/lists";
import { remembered } from "../../shared/remember";
import { isSupportManager, namedCompanies } from "../records/access";
import { recordById } from "../records/records";
import { appState } from "../records/state";
import type { Tone } from "../ui/components";

// What the desk's screens read off its tickets, and the words they have for it.

/** In the order of the board's columns. */
export const statusNames: Record<SupportStatus, string> = {
  nuovo: "Nuovo",
  da_assegnare: "Da assegnare",
  in_lavorazione: "In lavorazione",
  attesa_cliente: "Attesa cliente",
  escalation_tecnica: "Escalation tecnica",
  escalation_professionale: "Escalation professionale",
  risolto: "Risolto",
};

/** From the least urgent. */
export const priorityNames: Record<SupportPriority, string> = {
  bassa: "Bassa",
  media: "Media",
  alta: "Alta",
  critica: "Critica",
};

export const priorityTones: { [Priority in SupportPriority]?: Tone } = { critica: "red", alta: "amber" };

export const categoryNames: Record<SupportCategory, string> = {
  accesso: "Accesso",
  fatture: "Fatture",
  sdi: "Sdi",
  pec: "Pec",
  f24: "F24",
  contabilita: "Contabilita",
  kelvo: "Kelvo",
  aggiornamenti: "Aggiornamenti",
  altro: "Altro",
};

export function isOpen({ status }: SupportTicket): boolean {
  return status !== "risolto";
}

export function isLate(ticket: SupportTicket): boolean {
  return isOpen(ticket) && Date.parse(ticket.slaDueAt) < Date.now();
}

/** A consent ends by itself when its time is over. */
export function grantStatus({ status, expiresAt = "" }: SupportAccessGrant): SupportAccessGrant["status"] {
  return status === "concesso" && Date.parse(expiresAt) <= Date.now() ? "scaduto" : status;
}

function isOperator(user: UserAccount | undefined): boolean {
  return user !== undefined && sessionHasPermission(createSessionUser(appState, user), "support:manage");
}

/** Asked on the sign-in page, by somebody who could not get in. */
function isFromOutside({ code }: SupportTicket): boolean {
  return code.startsWith("TLR-ACCESS-");
}

/** Whether the customer reads the answers: not when an operator wrote his request down, nor before he is in again. */
export function hasReader(ticket: SupportTicket): boolean {
  const requester = recordById(appState.users, ticket.requesterUserId);
  if (!requester?.active || isOperator(requester)) return false;
  return !isFromOutside(ticket) || (requester.lastLoginAt ?? "") > ticket.createdAt;
}

/** Who waits for an answer, and where he is reached: the company, when an operator wrote its request down. */
export function requesterOf(ticket: SupportTicket): string[] {
  const { requesterUserId, requesterName, requesterEmail, companyId } = ticket;
  const isWrittenDown = isOperator(recordById(appState.users, requesterUserId)) && !isFromOutside(ticket);
  if (!isWrittenDown) return [requesterName, requesterEmail];
  const { ragioneSociale, email, pec, telefono } = recordById(appState.companies, companyId) ?? {};
  const addresses = [telefono, email?.trim() || pec].filter((address) => address?.trim());
  return [ragioneSociale ?? requesterName, addresses.join(" · ") || "Contatto non disponibile"];
}

export function supportCompanyName(companyId: string): string {
  if (companyId === PRELOGIN_SUPPORT_COMPANY_ID) return "Assistenza pre-login";
  return recordById(appState.companies, companyId)?.ragioneSociale ?? "Azienda";
}

// Times

/** How long ago something was, in a few letters: "ora", "12 min", "3 h", "5 g". */
export function formatElapsedShort(time: string): string {
  const minutes = Math.max(0, Math.round((Date.now() - Date.parse(time)) / 60_000));
  if (Number.isNaN(minutes)) return "-";
  if (minutes < 1) return "ora";
  if (minutes < 60) return `${minutes} min`;
  return minutes < 1440 ? `${Math.floor(minutes / 60)} h` : `${Math.floor(minutes / 1440)} g`;
}

const dayAndMonth = new Intl.DateTimeFormat("it-IT", { day: "2-digit", month: "short" });

/** "05 gen". */
export function formatDayMonthShort(time: string): string {
  return Number.isNaN(Date.parse(time)) ? "-" : dayAndMonth.format(new Date(time));
}

// The list

export const companyChoices = remembered((tickets: SupportTicket[], companies: Company[]): [string, string][] => [
  ["all", "Tutte le aziende"],
  ...(tickets.some(({ companyId }) => companyId === PRELOGIN_SUPPORT_COMPANY_ID)
    ? [[PRELOGIN_SUPPORT_COMPANY_ID, supportCompanyName(PRELOGIN_SUPPORT_COMPANY_ID)] as [string, string]]
    : []),
  ...namedCompanies(companies),
]);

/** The company that is chosen, as long as the choice is still offered: nothing is hidden that no control tells of. */
export function chosenCompany(): string {
  const { supportTickets, companies, supportCompanyFilterId: chosen } = appState;
  const isOffered = isSupportManager() && companyChoices(supportTickets, companies).some(([id]) => id === chosen);
  return isOffered ? chosen : "all";
}

/** Operators begin with what is open, most urgent first; customers with what was said last, as the tickets come. */
const inOrder = remembered((tickets: SupportTicket[], forOperators: boolean): SupportTicket[] => {
  if (!forOperators) return tickets;
  const ranks = Object.keys(priorityNames);
  return tickets.toSorted(
    ascending(
      (ticket) => (isOpen(ticket) ? 0 : 1),
      ({ priority }) => -ranks.indexOf(priority),
      ({ slaDueAt }) => slaDueAt,
    ),
  );
});

const textOf = remembered(({ code, subject, requesterName, companyId }: SupportTicket, _companies: Company[]) =>
  [code, subject, requesterName, supportCompanyName(companyId)].join(" ").toLowerCase(),
);

const filtered = remembered(
  (tickets: SupportTicket[], companies: Company[], companyId: string, status: string, query: string) =>
    tickets.filter(
      (ticket) =>
        (companyId === "all" || ticket.companyId === companyId) &&
        (status === "all" || ticket.status === status) &&
        (!query || textOf(ticket, companies).includes(query)),
    ),
);

export function shownTickets(): SupportTicket[] {
  const { supportTickets, companies, supportStatusFilter, supportSearch } = appState;
  const tickets = inOrder(supportTickets, isSupportManager());
  return filtered(tickets, companies, chosenCompany(), supportStatusFilter, supportSearch.trim().toLowerCase());
}
