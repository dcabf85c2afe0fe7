/*
 * Turns the loaded records and `appState` into a short list of warnings and draws that list as a
 * drawer. Each source function looks at one kind of matter and gives a single notice that sums up
 * its records in counts, or `false` when there is nothing to say. `buildOperationalNotifications`
 * runs the sources one after the other and keeps the notices whose view the user may open;
 * `renderNotificationPanel` makes each of them a button that leads to that view. No notice is
 * stored: whoever needs the list builds it anew from the current state.
 */
import type { Invoice, SettledInvoice, ViewId } from "../../shared/contracts";
import { todayUtc } from "../../shared/dates";
import { formatDate } from "../../shared/format";
import { isCriticalPecMessage, isUnlinkedReceipt } from "../../shared/pec";
import { remembered } from "../../shared/remember";
import { isPressing } from "../../shared/studio";
import { counted } from "../../shared/text";
import {
  canManageInvoices,
  canReviewInvoices,
  canSeeStudioCaseAlerts,
  canSendSdi,
  canUseCash,
  isModuleEnabled,
  visibleCompanies,
} from "../records/access";
import {
  activeCompanyCashDocuments,
  activeCompanyInvoices,
  cardsGivenToUser,
  urgentWorkQueueItems,
} from "../records/active-client";
import { companyDisplayName } from "../records/labels";
import { isLate } from "../records/receivables";
import { appState, ifLoaded } from "../records/state";
import { emptyState } from "../ui/components";
import { html, type Markup } from "../ui/html";
import { icon } from "../ui/icons";
import { missingRequiredSetupItems, needsCompanySetup } from "./company-setup";
import { registry } from "./registry";
import { canOpenView } from "./views";

/**
 * `view` does two jobs: the button leads there, and the notice is dropped when the user may not
 * open it. `tone` ends up as a CSS class on the button and on its dot.
 */
interface OperationalNotification {
  title: string;
  detail: string;
  view: ViewId;
  /** What the view shows of its records. */
  filter?: string;
  tone: "red" | "amber";
}

/**
 * `false` means that a source has looked and found nothing. It is not the `undefined` of
 * `ifLoaded`, which stands for a list that hasn't come yet; both leave the notice out.
 */
type Notice = OperationalNotification | false;

function companySetup(): Notice {
  if (!needsCompanySetup()) return false;
  // Counted for the first visible company alone, whatever the others lack.
  const missing = missingRequiredSetupItems(visibleCompanies()[0]).length;
  const detail = `${counted(missing, "dato obbligatorio mancante", "dati obbligatori mancanti")} prima di usare l'app.`;
  return { title: "Completa dati azienda", detail, view: "companies", tone: "red" };
}

function update(): Notice {
  // Without an update status `state` is undefined, and the next line ends the matter. Of the three
  // states that pass, "downloaded" alone is red.
  const { state, availableVersion } = appState.updateStatus ?? {};
  if (state !== "available" && state !== "downloading" && state !== "downloaded") return false;
  const ready = state === "downloaded";
  return {
    title: ready ? "Aggiornamento pronto" : "Aggiornamento disponibile",
    detail: availableVersion ? `Versione ${availableVersion}` : "Apri la sezione aggiornamenti.",
    view: "updates",
    tone: ready ? "red" : "amber",
  };
}

/**
 * The title counts all pressing cards, while detail and tone come from the first one, so the order
 * of `cardsGivenToUser` decides what is shown. A first card due today or earlier is red; one due
 * later or without a date is amber.
 */
function givenWork(): Notice {
  const cards = cardsGivenToUser().filter(isPressing);
  const [first] = cards;
  if (!first) return false;
  const { title, companyId, dueDate } = first;
  // Stays empty without a due date; `filter(Boolean)` then drops it, so that the detail doesn't
  // end in a loose " - ".
  const day = dueDate && `entro il ${formatDate(dueDate)}`;
  return {
    title: counted(cards.length, "attivita affidata a te", "attivita affidate a te"),
    detail: [title, companyDisplayName(companyId), day].filter(Boolean).join(" - "),
    view: "tasks",
    filter: "given",
    tone: dueDate && dueDate <= todayUtc() ? "red" : "amber",
  };
}

function urgentWork(): Notice {
  // Without this module the notice still appears while the tasks view is open, so the result
  // depends on where the user is.
  if (!isModuleEnabled("controllo") && appState.view !== "tasks") return false;
  const items = urgentWorkQueueItems();
  const critical = items.filter(({ priority }) => priority === "critical").length;
  // Whatever is not critical is called high: 5 items with 2 critical ones read as 2 and 3. This
  // holds as long as `urgentWorkQueueItems` gives no third priority.
  const high = items.length - critical;
  if (items.length === 0) return false;
  const detail = `${counted(critical, "critica", "critiche")}, ${counted(high, "alta", "alte")} da gestire oggi.`;
  return { title: "Priorita operative", detail, view: "tasks", filter: "work", tone: critical > 0 ? "red" : "amber" };
}

function sdiAlerts(): Notice {
  // The count comes ready-made from the dashboard; as long as there is no dashboard it is 0 and
  // nothing is reported.
  const alerts = appState.dashboard?.sdiAlerts ?? 0;
  if (alerts === 0 || !canSendSdi()) return false;
  return {
    title: "Alert SDI",
    detail: `${counted(alerts, "segnalazione", "segnalazioni")} da verificare sulle fatture.`,
    view: "sdi",
    tone: "amber",
  };
}

/**
 * The body doesn't read `_settled`. It is an argument because a remembered figure is kept for the
 * arguments it was given: when the settled invoices are replaced, or the day changes, the invoices
 * are counted again.
 */
const overdueInvoices = remembered(
  (invoices: Invoice[], _settled: SettledInvoice[], today: string) =>
    invoices.filter((invoice) => invoice.cycle === "attiva" && isLate(invoice, today)).length,
);

function dueInvoices(): Notice {
  // Either right is enough. The check stands first, so that the invoices aren't read for a user
  // who has neither.
  if (!canReviewInvoices() && !canManageInvoices()) return false;
  const overdue = overdueInvoices(activeCompanyInvoices(), appState.settledInvoices, todayUtc());
  if (overdue === 0) return false;
  return {
    title: "Fatture scadute",
    detail: `${counted(overdue, "documento richiede", "documenti richiedono")} attenzione.`,
    view: "invoices",
    tone: "red",
  };
}

/**
 * The tone follows the number of documents, not their level: two flagged ones are amber, three are
 * red, even if all three are merely yellow.
 */
function flaggedCash(): Notice {
  const flagged = canUseCash() ? activeCompanyCashDocuments().filter(({ risk }) => risk.level !== "verde").length : 0;
  if (flagged === 0) return false;
  const detail = `${counted(flagged, "documento", "documenti")} con semaforo giallo/rosso.`;
  return {
    title: "Prima nota da controllare",
    detail,
    view: "cash",
    filter: "review",
    tone: flagged > 2 ? "red" : "amber",
  };
}

function certifiedMail(): Notice {
  if (!isModuleEnabled("pec")) return false;
  const critical = appState.pecMessages.filter(isCriticalPecMessage).length;
  if (critical > 0) {
    const detail = `${counted(critical, "messaggio richiede", "messaggi richiedono")} controllo immediato.`;
    return { title: "PEC critica", detail, view: "pec", tone: "red" };
  }
  // Reached only without critical messages. One critical message and four unlinked receipts give
  // the critical notice alone.
  const unlinked = appState.pecMessages.filter(isUnlinkedReceipt).length;
  if (unlinked === 0) return false;
  const detail = `${counted(unlinked, "ricevuta non collegata", "ricevute non collegate")} a fatture.`;
  return { title: "Ricevute PEC da collegare", detail, view: "pec", tone: "amber" };
}

/**
 * The cases come from a place that an area may fill. If none has, or the user lacks the right, the
 * list is empty. Four cases with one critical read as 1 red and 3 yellow, and a single critical
 * one turns the notice red.
 */
function professionalCases(): Notice {
  const cases = canSeeStudioCaseAlerts() ? (registry.places.professionalCases?.() ?? []) : [];
  if (cases.length === 0) return false;
  const red = cases.filter(({ priority }) => priority === "critical").length;
  const yellow = counted(cases.length - red, "giallo", "gialli");
  const detail = `${counted(red, "rosso", "rossi")}, ${yellow} in coda professionale.`;
  return { title: "Casi da validare", detail, view: "studio", tone: red > 0 ? "red" : "amber" };
}

/**
 * The order here is the order in the drawer. The functions are listed uncalled, because `ifLoaded`
 * has to run them itself. A new kind of notice needs its entry here.
 */
const sources = [
  companySetup,
  update,
  givenWork,
  urgentWork,
  sdiAlerts,
  dueInvoices,
  flaggedCash,
  certifiedMail,
  professionalCases,
];

/** What waits for the user, each kind at most once, in a fixed order. */
export function buildOperationalNotifications(): OperationalNotification[] {
  return sources.flatMap((source) => {
    // Each source is wrapped by itself: one that reads a list still on its way drops out of this
    // drawing without holding up the others.
    const notice = ifLoaded(source);
    return notice && canOpenView(notice.view) ? [notice] : [];
  });
}

/**
 * The `data-` attributes beside `data-view` reach the view as arguments, so `data-filter` is
 * written only for a notice that has a filter. `aria-modal` also matters to `enterView` in
 * `page.ts`, which leaves the focus alone while it is inside such an element.
 */
export function renderNotificationPanel(notifications: OperationalNotification[]): Markup {
  return html`
    <div id="notifications" class="drawer-layer">
      <button type="button" class="drawer-backdrop" data-action="close-notifications" aria-label="Chiudi notifiche" tabindex="-1"></button>
      <section class="drawer" role="dialog" aria-modal="true" aria-label="Notifiche operative" tabindex="-1">
        <header class="drawer-head">
          <h2>Notifiche</h2>
          <span>${counted(notifications.length, "elemento", "elementi")}</span>
          <button type="button" class="icon-button" data-action="close-notifications" aria-label="Chiudi notifiche" title="Chiudi">
            ${icon("x")}
          </button>
        </header>
        ${notifications.map(
          ({ title, detail, view, filter, tone }) => html`
            <button type="button" class="notification ${tone}" data-view="${view}" data-search="" ${filter && html`data-filter="${filter}"`}>
              <span class="dot ${tone}" aria-hidden="true"></span><strong>${title}</strong><small>${detail}</small>
            </button>`,
        )}
        ${
          notifications.length === 0 &&
          emptyState({ title: "Tutto in ordine", text: "Nessuna urgenza operativa in questo momento." })
        }
      </section>
    </div>`;
}
