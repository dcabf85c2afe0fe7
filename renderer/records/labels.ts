import { isUnpaidForm } from "../../shared/cash";
import { isTaxNumber } from "../../shared/companies";
import type {
  AreaModule,
  CashLedgerDocument,
  Counterparty,
  Invoice,
  KanbanDepartment,
  KanbanLink,
  KanbanStatus,
  LedgerAccount,
  OperationalRole,
  Priority,
  RiskLevel,
  RoleId,
  UserAccount,
} from "../../shared/contracts";
import { alphabetical, compareNumbered, groupBy } from "../../shared/lists";
import { remembered } from "../../shared/remember";
import { type Tone, twoLines } from "../ui/components";
import type { Content } from "../ui/html";
import { showsSeveralCompanies } from "./access";
import { recordById } from "./records";
import { appState } from "./state";

// The words and colours that screens of several areas have for the same thing.

export function customerDisplayName(customerId: string): string {
  return recordById(appState.customers, customerId)?.denominazione ?? customerId;
}

/** Customers and suppliers as choices, by name. Where several share one, their number and their town tell them apart. */
export function partyNames(parties: Counterparty[]): [id: string, name: string][] {
  const key = ({ denominazione }: Counterparty) => denominazione.trim().toLowerCase();
  const alike = groupBy(parties, key);
  const nameOf = (party: Counterparty) => {
    const { denominazione, partitaIva, codiceFiscale, comune } = party;
    const marks = [isTaxNumber(partitaIva) ? partitaIva : codiceFiscale, comune].filter(Boolean).join(", ");
    return alike.get(key(party))!.length > 1 && marks ? `${denominazione} - ${marks}` : denominazione;
  };
  return parties
    .map((party): [string, string] => [party.id, nameOf(party)])
    .sort(([, left], [, right]) => compareNumbered(left, right));
}

export function companyDisplayName(companyId: string): string {
  return recordById(appState.companies, companyId)?.ragioneSociale ?? companyId;
}

/** Whoever works for several companies reads beneath a name to which of them it belongs. */
export function withCompany(name: string, companyId: string): Content {
  return showsSeveralCompanies() ? twoLines(name, companyDisplayName(companyId)) : name;
}

export function invoicePartyName(invoice: Invoice): string {
  return (invoice.cycle === "passiva" && invoice.supplierName?.trim()) || customerDisplayName(invoice.customerId);
}

const accountDescriptions = remembered(
  (accounts: LedgerAccount[]) => new Map(accounts.map(({ code, description }) => [code, description])),
);

export function accountDescription(code: string): string {
  return accountDescriptions(appState.accounts).get(code) ?? "Conto non censito";
}

/** Stands in no journal movement and in no cost or revenue. An F24 form waits for its payment first. */
export function isUnlinkedCashDocument(document: CashLedgerDocument): boolean {
  return !isUnpaidForm(document) && !document.movementId && !document.managementItemId;
}

export function riskLevelTone(level: RiskLevel): Tone {
  return level === "rosso" ? "red" : level === "giallo" ? "amber" : "green";
}

/** The active users of a company, by name. */
export function activeCompanyUsers(companyId: string): UserAccount[] {
  return appState.users
    .filter((user) => user.active && user.scope === "company" && user.companyIds.includes(companyId))
    .sort(alphabetical(({ fullName }) => fullName));
}

/** Who takes up what a company is asked for: its administrator, else an operator, else anybody. */
export function defaultAssigneeForCompany(companyId: string): string | undefined {
  const users = activeCompanyUsers(companyId);
  const holder = (roleId: RoleId) => users.find(({ roleIds }) => roleIds.includes(roleId));
  return (holder("role-admin") ?? holder("role-operator") ?? users[0])?.id;
}

export function userRoleNames({ roleIds }: Pick<UserAccount, "roleIds">): string {
  const names = roleIds.map((roleId) => recordById(appState.roles, roleId)?.name ?? roleId);
  return names.join(", ") || "senza ruolo";
}

export const areaNames: Record<AreaModule, string> = {
  fatture: "Fatture",
  sdi: "Invio SDI",
  pec: "PEC",
  cash: "Spese e banca",
  contabilita: "Contabilita",
  controllo: "Costi e ricavi",
  iva: "IVA",
  bilancio: "Bilancio",
  studio: "Studio",
  ai: "Kelvo",
  support: "Assistenza",
};

const priorities: Record<Priority, { label: string; tone: Tone }> = {
  critical: { label: "Critica", tone: "red" },
  high: { label: "Alta", tone: "amber" },
  medium: { label: "Media", tone: "blue" },
  low: { label: "Bassa", tone: "green" },
};

export function priorityLabel(priority: Priority): string {
  return priorities[priority].label;
}

export function priorityChoices(...order: Priority[]): [Priority, string][] {
  return order.map((priority) => [priority, priorityLabel(priority)]);
}

export function priorityTone(priority: Priority): Tone {
  return priorities[priority].tone;
}

/** Refused is red; what has not arrived yet is amber. */
export const sdiTones: Record<Invoice["sdiState"], Tone> = {
  non_inviata: "amber",
  in_coda: "amber",
  inviata: "amber",
  consegnata: "green",
  scartata: "red",
};

/** In the order of the board's columns. */
export const kanbanStatuses: Record<KanbanStatus, string> = {
  todo: "Aperta",
  integration: "Da integrare",
  waiting_client: "In attesa cliente",
  waiting_studio: "In attesa studio",
  waiting_professional: "In attesa commercialista",
  waiting: "In attesa (generica)",
  taken: "Presa in carico",
  doing: "In lavorazione",
  review: "In verifica",
  blocked: "Bloccata",
  later: "Pianificata",
  done: "Completata",
  archived: "Archiviata",
  cancelled: "Annullata",
};

/** For whom a card waits. */
export const kanbanRoles: Record<OperationalRole, string> = {
  cliente: "Cliente",
  contabile: "Contabile",
  commercialista: "Commercialista",
  admin: "Admin",
  nessuno: "Nessuno",
};

export const kanbanDepartments: Record<KanbanDepartment, string> = {
  amministrazione: "Amministrazione",
  contabilita: "Contabilita",
  fiscale: "Fiscale",
  documenti: "Documenti",
  banca: "Banca e tesoreria",
  studio: "Studio",
  cliente: "Cliente",
};

/** Who sees a card, or a request for documents. */
export const visibilityNames = {
  cliente_studio: "Cliente e studio",
  solo_studio: "Solo studio",
};

/** What a card is about. */
export const kanbanLinks: Record<KanbanLink, string> = {
  none: "Nessun collegamento",
  invoice: "Fattura",
  cash: "Prima nota/F24/scontrino",
  movement: "Movimento contabile",
  vat: "IVA",
  balance: "Bilancio",
  company: "Azienda",
  customer: "Cliente",
  supplier: "Fornitore",
  f24: "F24",
  bank: "Movimento banca",
  deadline: "Scadenza fiscale",
  document: "Documento/Allegato",
};

/** The same on a card, where there is little room. */
export const kanbanLinksInShort: Record<KanbanLink, string> = {
  ...kanbanLinks,
  none: "",
  cash: "Prima nota",
  movement: "Movimento",
  bank: "Banca",
  deadline: "Scadenza",
  document: "Documento",
};
