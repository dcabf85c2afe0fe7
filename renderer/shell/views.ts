/*
 * Holds the table of the app's views, with the icon, group, texts and access rule of each, and
 * decides from it what a session may open. canOpenView is the gate: it wants a session and a
 * registered view, then applies either the short list of reserved views or the view's own rule.
 * defaultViewForSession looks for a starting view through that gate, and ensureViewAllowed moves
 * appState.view there when the present one is closed. Nothing is cached, so answers follow the
 * session as it changes.
 */
import { type ViewId, viewIds } from "../../shared/contracts";
import {
  canManageSecurity,
  canSendSdi,
  canUseAccounting,
  canUseCash,
  canUsePec,
  hasPermissionCode,
  isAccountantOnlyUser,
  isAccountantOrStudio,
  isModuleEnabled,
  isPlatformUser,
  isStudioOnlyUser,
  isSupportManager,
  isSupportOnlyUser,
  mayAsk,
} from "../records/access";
import { lacksClient } from "../records/active-client";
import { appState } from "../records/state";
import type { IconName } from "../ui/icons";
import { needsCompanySetup } from "./company-setup";
import { registry } from "./registry";

/**
 * Title, description and access are functions because they can depend on who is signed in; icon
 * and group are the same for everybody.
 */
interface View {
  icon: IconName;
  group: string;
  title: () => string;
  description: () => string;
  /**
   * The view's own rule only. It knows nothing of reserved views, a missing session or
   * registration, so ask canOpenView instead of calling this directly.
   */
  allowed: () => boolean;
}

/** Some texts address an accountant, who checks what others have entered. */
function forAccountants(accountants: string, others: string): () => string {
  // The role is asked when the text is read, not when the table is built, which happens once as
  // the module loads.
  return () => (isAccountantOnlyUser() ? accountants : others);
}

/**
 * The Record type makes the compiler demand an entry for every ViewId. Rules such as
 * canSeeInvoices can be named here before they appear in the file, because function declarations
 * are hoisted.
 */
const views: Record<ViewId, View> = {
  platform: {
    icon: "users-round",
    group: "Amministrazione",
    title: () => "Aziende e account",
    description: () => "Gestisci le aziende clienti, i loro utenti e gli accessi.",
    allowed: isPlatformUser,
  },
  dashboard: {
    icon: "layout-dashboard",
    group: "Oggi",
    title: forAccountants("Panoramica contabile", "Panoramica operativa"),
    description: forAccountants(
      "Controlla registrazioni, quadrature, IVA, scadenze e anomalie contabili.",
      "Controlla priorita, ricavi, margini, alert e prossime azioni.",
    ),
    allowed: () => !isStudioOnlyUser(),
  },
  tasks: {
    icon: "list-todo",
    group: "Oggi",
    title: () => "Attivita da fare",
    description: () => "Organizza richieste, promemoria e lavoro condiviso con clienti e studio.",
    // No condition of its own, but canOpenView still closes it without a session or while views
    // are reserved.
    allowed: () => true,
  },
  studio: {
    icon: "briefcase-business",
    group: "Oggi",
    title: () => "Studio professionale",
    description: () => "Organizza clienti, documenti, contabilita, scadenze, chiusure e lavoro del team.",
    // All three must hold: the module, the permission and the role. An accountant without
    // reports:read does not get in.
    allowed: () => isModuleEnabled("studio") && hasPermissionCode("reports:read") && isAccountantOrStudio(),
  },
  companies: {
    icon: "building-2",
    group: "Azienda",
    title: forAccountants("Dati fiscali azienda", "Dati azienda"),
    description: forAccountants(
      "Consulta i dati fiscali e contabili dell'azienda assegnata in sola lettura.",
      "Completa anagrafica, regime fiscale, PEC, SDI, IBAN e conti base.",
    ),
    allowed: () => !isStudioOnlyUser(),
  },
  counterparties: {
    icon: "users-round",
    group: "Azienda",
    title: () => "Clienti e fornitori",
    description: () => "Controlla anagrafiche, documenti, fatturato, acquisti, scadenze e partite aperte.",
    allowed: canSeeInvoices,
  },
  invoices: {
    icon: "files",
    group: "Azienda",
    title: forAccountants("Fatture da verificare", "Fatture e documenti"),
    description: forAccountants(
      "Verifica documenti attivi e passivi, XML, classificazioni e registrazioni contabili.",
      "Crea, controlla, invia e scarica fatture elettroniche, XML e PDF.",
    ),
    allowed: canSeeInvoices,
  },
  cash: {
    icon: "landmark",
    group: "Azienda",
    title: () => "Spese, F24 e banca",
    description: () => "Registra spese, incassi, pagamenti, F24 e documenti bancari.",
    allowed: canUseCash,
  },
  accounting: {
    icon: "book-open-check",
    group: "Contabilita",
    title: () => "Prima nota contabile",
    description: () => "Controlla movimenti, quadrature, conti e registrazioni contabili.",
    allowed: canUseAccounting,
  },
  management: {
    icon: "chart-no-axes-combined",
    group: "Contabilita",
    title: () => "Costi, ricavi e margini",
    description: () => "Leggi costi, ricavi, margini e andamento economico dell'azienda.",
    // Two ways in once the module is on: automation:manage for anyone, or accounting:manage for a
    // user who belongs only to a studio.
    allowed: () =>
      isModuleEnabled("controllo") &&
      (hasPermissionCode("automation:manage") || (isStudioOnlyUser() && hasPermissionCode("accounting:manage"))),
  },
  automation: {
    icon: "workflow",
    group: "Contabilita",
    title: () => "Regole automatiche",
    description: () => "Imposta regole per classificare documenti, conti e centri di costo.",
    // Stricter than the management view: a studio-only user stays out even with automation:manage,
    // which opens that other view to him.
    allowed: () => !isStudioOnlyUser() && hasPermissionCode("automation:manage") && isModuleEnabled("controllo"),
  },
  vat: {
    icon: "calendar-clock",
    group: "Contabilita",
    title: () => "IVA e scadenze fiscali",
    description: () => "Verifica registri IVA, liquidazioni, F24, LIPE, scadenze fiscali e Ravvedimento Operoso.",
    // Who keeps the books, or the company itself.
    allowed: () => mayAsk("vat.confirmOpeningCredit"),
  },
  balance: {
    icon: "scale",
    group: "Contabilita",
    title: () => "Bilancio e conto economico",
    description: () => "Consulta stato patrimoniale, conto economico, indici e voci manuali.",
    allowed: () => isModuleEnabled("bilancio"),
  },
  sdi: {
    icon: "send",
    group: "Invio e strumenti",
    title: () => "Invio SDI",
    description: () => "Configura invio, ricevute e stato dei documenti verso il Sistema di Interscambio.",
    allowed: canSendSdi,
  },
  pec: {
    icon: "mail-check",
    group: "Invio e strumenti",
    title: () => "PEC e ricevute",
    description: () => "Collega la PEC aziendale, sincronizza messaggi e ricevute utili.",
    allowed: canUsePec,
  },
  ai: {
    icon: "sparkles",
    group: "Invio e strumenti",
    title: () => "Kelvo",
    description: () => "Chiedi a Kelvo spiegazioni operative sui dati aziendali, contabili e fiscali disponibili.",
    allowed: () => isModuleEnabled("ai"),
  },
  support: {
    icon: "life-buoy",
    group: "Assistenza",
    title: () => (isSupportManager() ? "Console Customer Care" : "Chat e ticket"),
    description: () =>
      isSupportManager()
        ? "Gestisci conversazioni, ticket, assegnazioni, SLA e assistenza alle aziende."
        : "Apri richieste, conversa con l'assistenza e controlla lo stato delle risposte.",
    allowed: () => isModuleEnabled("support"),
  },
  updates: {
    icon: "download",
    group: "Strumenti",
    title: () => "Aggiornamenti app",
    description: () => "Vedi cosa cambia nell'app e controlla se e disponibile una nuova versione.",
    // This view is also in both reserved lists, so a session keeps it during setup and with
    // support-only access.
    allowed: () => true,
  },
  security: {
    icon: "shield-check",
    group: "Strumenti",
    title: () => "Sicurezza e backup",
    description: () => "Gestisci backup, archivio locale, accessi e storico delle operazioni.",
    allowed: canManageSecurity,
  },
};

/**
 * Shared by the invoices and counterparties views, so that both open and close together. A
 * studio-only user needs two modules, "fatture" and "studio"; for anyone else "fatture" is enough.
 */
function canSeeInvoices(): boolean {
  return isModuleEnabled("fatture") && (!isStudioOnlyUser() || isModuleEnabled("studio"));
}

export function viewIcon(view: ViewId): IconName {
  return views[view].icon;
}

/**
 * The same view can have different names: "invoices" is "Fatture da verificare" to someone who is
 * only an accountant and "Fatture e documenti" to others.
 */
export function viewTitle(view: ViewId): string {
  return views[view].title();
}

export function viewGroup(view: ViewId): string {
  return views[view].group;
}

export function viewDescription(view: ViewId): string {
  return views[view].description();
}

/** Views that always show one company: its books, and its activity board. */
export function isOneCompanyView(view: string): boolean {
  // Takes any string, so an unknown name simply gives false.
  return ["tasks", "cash", "accounting", "management", "vat", "balance"].includes(view);
}

/**
 * These views show one company to a user of an accounting firm: he chooses a client first. What he was given himself
 * stands beside the board of a client.
 */
export function waitsForClient(view: ViewId): boolean {
  // Counterparties, invoices and ai wait for a client too, though isOneCompanyView does not count
  // them. Adding them there instead would also change when the top bar shows its client selector.
  const showsOneCompany = isOneCompanyView(view) || ["counterparties", "invoices", "ai"].includes(view);
  // The board is in the list above and is taken out again here, so it opens without a chosen
  // client.
  return showsOneCompany && view !== "tasks" && lacksClient();
}

/** The views that stay open to a session while something must come first. */
function reservedViews(): ViewId[] | undefined {
  // Asked before the setup, so a support-only user keeps these two views even if a setup is
  // pending.
  if (isSupportOnlyUser()) return ["support", "updates"];
  if (needsCompanySetup()) return ["companies", "support", "updates", "security"];
  // Undefined means that nothing is reserved and each view's own rule decides; an empty list would
  // close every view.
  return undefined;
}

/**
 * A true answer also narrows the string to ViewId for the caller, which is why plain strings can
 * be passed in.
 */
export function canOpenView(view: string): view is ViewId {
  // Must come before the cast: the lookup in the table below relies on the name being that of a
  // view.
  if (!appState.session || !(view in registry.views)) return false;
  const id = view as ViewId;
  const reserved = reservedViews();
  if (!reserved) return views[id].allowed();
  // The reserved list replaces the view's own rule, so support opens during setup without its
  // module being asked for. Security is the exception and still requires the right to manage it.
  return reserved.includes(id) && (id !== "security" || canManageSecurity());
}

/**
 * Gives a preference, not a permission. The first two cases follow the order of reservedViews, so
 * that the preferred view is among the reserved ones; keep the two in step.
 */
function startingView(): ViewId {
  if (isSupportOnlyUser()) return "support";
  if (needsCompanySetup()) return "companies";
  if (isStudioOnlyUser()) return isModuleEnabled("studio") ? "studio" : "tasks";
  return isPlatformUser() ? "platform" : "dashboard";
}

export function defaultViewForSession(): ViewId {
  const preferred = startingView();
  // If the preferred view is closed, the first open one in the order of viewIds is taken. If none
  // is open, as without a session, the preferred one is returned all the same, so the result is no
  // proof of access.
  return canOpenView(preferred) ? preferred : (viewIds.find(canOpenView) ?? preferred);
}

export function ensureViewAllowed(): void {
  // A view that is still allowed is left alone, so calling this repeatedly does not move the user.
  if (!canOpenView(appState.view)) appState.view = defaultViewForSession();
}
