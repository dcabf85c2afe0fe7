/*
 * Defines which permissions can be listed and which of them each built-in role holds. The two
 * lists meet only in the permission codes: roles name codes directly and never the "perm-" ids, so
 * neither function calls the other and they can be called in any order.
 */
import type { Permission, PermissionCode, Role, RoleId } from "../../../shared/contracts";

/**
 * The name becomes part of the id and is written out because it can't be derived from the code:
 * "invoice" stands for "invoice:manage", but "reports" for "reports:read". Names must differ from
 * row to row, or two permissions get the same id.
 */
const permissionRows: [name: string, code: PermissionCode, description: string][] = [
  ["platform", "platform:manage", "Gestione della piattaforma, delle aziende clienti e degli account"],
  ["invoice", "invoice:manage", "Gestione fatture e SDI"],
  ["invoice-review", "invoice:review", "Controllo e revisione fatture senza emissione"],
  ["accounting", "accounting:manage", "Gestione contabilita e prima nota"],
  ["automation", "automation:manage", "Gestione regole automatiche, centri di costo e controllo"],
  ["sdi", "sdi:manage", "Configurazione e invio tramite provider SDI"],
  ["reports", "reports:read", "Consultazione bilanci e report"],
  ["security", "security:manage", "Gestione sicurezza, utenti e backup"],
  ["support", "support:manage", "Gestione conversazioni, ticket e clienti assegnati"],
  ["support-supervise", "support:supervise", "Supervisione SLA, assegnazioni e report Customer Care"],
];

/**
 * Keeps the order of the rows and drops the bare name: the row "invoice-review" becomes the id
 * "perm-invoice-review" with the code "invoice:review". Renaming a row therefore changes the id,
 * while the grants of the roles stay as they are.
 */
export function permissions(): Permission[] {
  return permissionRows.map(([name, code, description]) => ({ id: `perm-${name}`, code, description }));
}

/**
 * Ties the literals below to RoleId and PermissionCode, so that a misspelt role id or code fails
 * to compile.
 */
interface BuiltInRole extends Role {
  id: RoleId;
  permissionCodes: PermissionCode[];
}

/** "cash:manage" is granted here though the permission list does not offer it. */
export function roles(): BuiltInRole[] {
  // Grants are spelt out in full, as no role inherits from another: the customer care manager
  // lists "support:manage" besides "support:supervise". "role-accountant" and "role-studio" hold
  // the same five codes, so a change meant for both has to be made twice.
  return [
    {
      id: "role-platform",
      name: "Super Admin Telvara",
      description: "Gestione completa della piattaforma e delle aziende clienti",
      permissionCodes: [
        "platform:manage",
        "invoice:manage",
        "cash:manage",
        "accounting:manage",
        "automation:manage",
        "sdi:manage",
        "reports:read",
        "security:manage",
        "support:manage",
        "support:supervise",
      ],
    },
    {
      id: "role-admin",
      name: "Admin azienda",
      description: "Gestione operativa aziendale senza registrazioni contabili definitive",
      permissionCodes: [
        "invoice:manage",
        "cash:manage",
        "automation:manage",
        "sdi:manage",
        "reports:read",
        "security:manage",
      ],
    },
    {
      id: "role-accountant",
      name: "Contabile",
      description: "Revisione documenti, prima nota, IVA, quadrature, classificazioni e controllo di gestione",
      permissionCodes: ["invoice:review", "cash:manage", "accounting:manage", "automation:manage", "reports:read"],
    },
    {
      id: "role-operator",
      name: "Operatore",
      description: "Fatture operative e consultazione report",
      permissionCodes: ["invoice:manage", "reports:read"],
    },
    {
      id: "role-studio",
      name: "Commercialista / Studio",
      description:
        "Accesso consulenziale: revisione fatture, contabilita, IVA, bilancio, controllo e supporto ai clienti assegnati",
      permissionCodes: ["invoice:review", "cash:manage", "accounting:manage", "automation:manage", "reports:read"],
    },
    {
      id: "role-customer-care",
      name: "Operatore Customer Care",
      description: "Gestione chat, ticket, checklist e clienti assegnati senza accesso automatico ai dati contabili",
      permissionCodes: ["support:manage"],
    },
    {
      id: "role-customer-care-manager",
      name: "Responsabile Customer Care",
      description: "Supervisione del servizio, SLA, assegnazioni, knowledge base e report operativi",
      permissionCodes: ["support:manage", "support:supervise"],
    },
  ];
}
