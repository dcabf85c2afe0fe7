/*
 * Puts into words what an account can reach, for the account views. It builds a session for the
 * account out of appState and asks it which modules are open and which permissions are held,
 * instead of reading the roles itself. The result is a description: it grants nothing and changes
 * nothing.
 */
import { createSessionUser } from "../../shared/auth";
import { sessionHasPermission } from "../../shared/authorization";
import type { AreaModule, PermissionCode, UserAccount } from "../../shared/contracts";
import { companyDisplayName } from "../records/labels";
import { appState } from "../records/state";

/** The companies that a user works for, by name; the platform's own accounts may have none. */
export function userCompaniesLabel({ companyIds, scope }: UserAccount): string {
  return companyIds.map(companyDisplayName).join(", ") || scope;
}

/**
 * One row of the access list. A closed area is returned too, with enabled set to false, so the
 * rows and their order are the same for every account.
 */
interface AccessArea {
  area: string;
  enabled: boolean;
  detail: string;
}

/** What an account may do once it has signed in, in words. */
export function userAccessAreas(account: UserAccount): AccessArea[] {
  const session = createSessionUser(appState, account);
  // Module and permission are separate conditions: most areas below need both, so a permission
  // without its module does not open them.
  const opens = (area: AreaModule) => session.enabledModules.includes(area);
  // One of the codes is enough. With the cash module open, reports:read alone enables "Spese, F24
  // e banca", while "Prima nota contabile" insists on accounting:manage.
  const may = (...codes: PermissionCode[]) => codes.some((code) => sessionHasPermission(session, code));
  // Three rows differ from the rest: the companies depend on the account alone, "Controllo
  // gestione" on its module alone and "Sicurezza" on its permission alone. Up to 3 companies are
  // listed by name; 4 become "4 aziende".
  return [
    {
      area: "Aziende collegate",
      enabled: account.scope === "platform" || account.companyIds.length > 0,
      detail: account.companyIds.length > 3 ? `${account.companyIds.length} aziende` : userCompaniesLabel(account),
    },
    {
      area: "Fatture cliente",
      enabled: opens("fatture") && may("invoice:manage", "invoice:review"),
      detail: "Crea, controlla o revisiona fatture in base al ruolo.",
    },
    {
      area: "Spese, F24 e banca",
      enabled: opens("cash") && may("cash:manage", "accounting:manage", "reports:read"),
      detail: "F24, scontrini, estratti conto, banca, allegati e movimenti operativi.",
    },
    {
      area: "Prima nota contabile",
      enabled: opens("contabilita") && may("accounting:manage"),
      detail: "Registrazioni definitive, quadrature contabili e movimenti di contabilita generale.",
    },
    {
      area: "Studio commercialista",
      enabled: opens("studio") && may("reports:read"),
      detail: "Coda casi, pacchetto verifica, note e clienti assegnati.",
    },
    {
      area: "Customer Care",
      enabled: opens("support") && may("support:manage"),
      detail: "Chat, ticket, assegnazioni, SLA e assistenza alle aziende assegnate.",
    },
    {
      area: "Controllo gestione",
      enabled: opens("controllo"),
      detail: "Centri costo/ricavo, margini, classificazioni e alert.",
    },
    {
      area: "Sicurezza",
      enabled: may("security:manage"),
      detail: "Backup, export, impostazioni locali e audit log.",
    },
  ];
}
