/*
 * Draws the dossier of one client: period progress above, then a row of tabs, the tools of the
 * current section and its body. The current tab is kept in appState.studioDossierTab;
 * renderDossier looks it up in the table of sections and falls back to the overview, the one tab
 * without an entry there. Sections get their rows in two ways: some from the perimeter helpers,
 * which take no client here, and others by the id of the client passed in. The overview gathers
 * the figures and checks of studioDossier and links each to the place where it is handled.
 */
import type {
  ClientDossier,
  Company,
  DossierChecklistItem,
  F24OperationalItem,
  FiscalDeadlineType,
} from "../../shared/contracts";
import { formatDate, formatEuro } from "../../shared/format";
import { groupBy } from "../../shared/lists";
import { remembered } from "../../shared/remember";
import { isOpenDeadline, isOpenF24 } from "../../shared/studio";
import { recordsOfCompany } from "../records/active-client";
import { movementTotals } from "../records/movements";
import { appState, ifLoaded } from "../records/state";
import type { DossierTab, StudioTab } from "../records/state/studio";
import { clientViewButton } from "../shell/books";
import { drawSafely } from "../shell/guidance";
import { canOpenView } from "../shell/views";
import { emptyState, type Figure, figures, panelBody, pill, type Tone, tabs, type ViewTab } from "../ui/components";
import { type Content, html, type Markup, nothing } from "../ui/html";
import { renderDeadlineList } from "./deadlines";
import { renderDocumentRequestList } from "./document-requests";
import { renderF24List } from "./f24";
import { renderNoteList } from "./notes";
import { inPerimeter, openRequests, studioDeadlines, studioDossier, studioReviews } from "./perimeter";
import { renderPracticeList, studioPractices } from "./practices";
import { renderClientPeriodProgress } from "./progress";
import { renderReportsTab } from "./reports";
import { renderReviewList } from "./reviews";

// Everything about one client.

const statusLabels: Record<ClientDossier["tone"], string> = {
  red: "prioritario",
  amber: "da seguire",
  green: "in ordine",
};

/**
 * Turns the tone of a dossier into words, so the text and the colour in the overview come from the
 * same value and cannot disagree.
 */
export function dossierStatus({ tone }: ClientDossier): string {
  return statusLabels[tone];
}

/**
 * Groups the open payments of all companies in one go, so a single result answers for any company
 * id. A company without open payments has no group at all.
 */
const openPayments = remembered((items: F24OperationalItem[]) =>
  groupBy(items.filter(isOpenF24), ({ companyId }) => companyId),
);

/** How many tax payments of a client are not confirmed yet. */
export function openF24Count(companyId: string): number {
  // No group means no open payments, hence the zero.
  return openPayments(appState.studioF24Workflows).get(companyId)?.length ?? 0;
}

interface Section {
  label: string;
  /**
   * Left out where a section has no number to show. The result appears beside the tab label, and
   * only when it is above zero.
   */
  count?: (client: Company) => number;
  /** Leads to where the work goes on. */
  tools: (client: Company) => Content;
  draw: (client: Company) => Markup;
}

const tabButton = (tab: string, label: string) =>
  html`<button type="button" class="button small" data-studio-tab="${tab}">${label}</button>`;

/**
 * The deadline types that belong under the VAT tab. A deadline also has to be open to be listed
 * there, so adding a type here shows only its open ones.
 */
const vatTypes: FiscalDeadlineType[] = ["lipe", "iva_annuale", "registri", "iva"];

const sections: Record<Exclude<DossierTab, "overview">, Section> = {
  practices: {
    label: "Attivita",
    // The client is not used: the number comes from the same studioPractices() that draw lists.
    count: () => studioPractices().length,
    tools: () => tabButton("practices", "Apri registro pratiche"),
    draw: () => renderPracticeList("dossier-practices", studioPractices(), "Nessuna attivita aperta"),
  },
  documents: {
    label: "Documenti",
    count: () => studioReviews().length + openRequests().length,
    tools: () => tabButton("documents", "Apri coda documenti"),
    draw: renderDocuments,
  },
  vat: {
    label: "IVA",
    tools: ({ id }) => clientViewButton("vat", id, "Apri IVA"),
    draw: () =>
      renderDeadlineList(
        "dossier-vat",
        studioDeadlines().filter((deadline) => isOpenDeadline(deadline) && vatTypes.includes(deadline.type)),
        noneOf("Nessun adempimento IVA aperto"),
      ),
  },
  f24: {
    label: "F24",
    // Counts open payments only, while the list below takes every payment in the perimeter. With
    // three payments of which one is open, the tab says 1 and the list has three rows.
    count: ({ id }) => openF24Count(id),
    tools: ({ id }) => clientViewButton("cash", id, "Apri F24 e banca"),
    draw: () =>
      renderF24List("dossier-f24", inPerimeter(appState.studioF24Workflows), noneOf("Nessun F24 disponibile")),
  },
  accounting: {
    label: "Prima nota",
    tools: ({ id }) => clientViewButton("accounting", id, "Apri prima nota"),
    draw: renderAccounting,
  },
  management: {
    label: "Costi e ricavi",
    tools: ({ id }) => clientViewButton("management", id, "Apri costi e ricavi"),
    draw: renderManagement,
  },
  reports: {
    label: "Report",
    count: () => inPerimeter(appState.studioClientReports).length,
    tools: () => tabButton("reports", "Apri report"),
    // Takes only the content of the reports tab, since the dossier has its own part above. That
    // content may be absent, hence the fallback.
    draw: () => renderReportsTab().content ?? nothing,
  },
  history: {
    label: "Storico",
    tools: () => html`<button type="button" class="button small" data-modal="professionalNote">Aggiungi nota</button>`,
    draw: () =>
      renderNoteList(
        "dossier-notes",
        inPerimeter(appState.professionalNotes),
        emptyState({ title: "Nessuna nota nello storico", text: "Una nota resta nel fascicolo del cliente." }),
      ),
  },
};

/** What is missing of the two is not spoken of, unless it is both. */
function renderDocuments(): Markup {
  // Both lists are read once here, so the test for emptiness, the headings and the rows work on
  // the same data.
  const [requests, reviews] = [openRequests(), studioReviews()];
  if (requests.length + reviews.length === 0) return noneOf("Nessun documento da revisionare");
  // Gives false for an empty list, which drops the heading together with the list. With 2 requests
  // and no reviews only "Richiesti al cliente" appears. The lists therefore need no empty state of
  // their own and are passed nothing.
  const part = (title: string, rows: unknown[], list: Markup) =>
    rows.length > 0 && html`<header class="panel-head"><h3>${title}</h3></header>${list}`;
  return html`
    ${part("Richiesti al cliente", requests, renderDocumentRequestList("dossier-requests", requests, nothing))}
    ${part("Da revisionare", reviews, renderReviewList("dossier-reviews", reviews, nothing))}`;
}

function noneOf(title: string): Markup {
  return emptyState({ title, text: "Per questo cliente non c'e nulla da fare qui." });
}

export function renderDossier(client: Company): ViewTab {
  const { studioDossierTab: current } = appState;
  // An undefined section stands for the overview from here on: it has no tools, and the body is
  // drawn by renderOverview.
  const section = current === "overview" ? undefined : sections[current];
  // The tabs follow the order in which the sections are written in the table, so moving an entry
  // there moves its tab.
  const names = Object.entries(sections).map(([id, { label, count }]) => {
    // Undefined both for a section without a count and when ifLoaded yields no number. The next
    // line hides that as well as a zero: 3 gives a small 3 after the label, 0 gives the label
    // alone.
    const open = count && ifLoaded(() => count(client));
    return [id, html`${label}${open !== undefined && open > 0 && html` <small>${open}</small>`}`] as const;
  });
  // The overview is written first so that it leads the row. The cast restores the tab names, which
  // Object.fromEntries loses in its type.
  const entries = { overview: "Panoramica", ...Object.fromEntries(names) } as Record<DossierTab, Content>;
  return {
    above: drawSafely(() => renderClientPeriodProgress(client)),
    content: html`
      <header id="studio-dossier-tabs" class="panel-head">
        ${tabs("Sezioni del dossier cliente", entries, current, (id) => html`data-studio-dossier-tab="${id}"`)}
        <div class="actions">${section?.tools(client)}</div>
      </header>
      ${drawSafely(() => (section ? section.draw(client) : renderOverview(client)))}`,
  };
}

const checklistTones: Record<DossierChecklistItem["status"], Tone> = { critical: "red", warning: "amber", ok: "green" };
const checklistLabels: Record<DossierChecklistItem["status"], string> = {
  critical: "critico",
  warning: "da controllare",
  ok: "ok",
};

function renderOverview({ id }: Company): Markup {
  const dossier = studioDossier(id);
  // Here openRequests is a number from the dossier; it is renamed so that it does not hide the
  // imported function of the same name.
  const { nextDeadline, openTasks, openRequests: missing, interventionCount, riskReasons, checklist } = dossier;
  // The order of the reasons matters: the first becomes the suggested next step and the rest
  // follow in one sentence. From a, b and c come "a" in bold and "Poi: b, c."; a single reason
  // leaves that sentence out.
  const [nextStep, ...others] = riskReasons;
  // Taken from openF24Count and not from the dossier, so it equals the number on the F24 tab.
  const payments = openF24Count(id);
  const waiting = (label: string, value: number, opens: Markup): Figure => {
    return { label, value, tone: value > 0 ? "amber" : "green", opens };
  };
  return html`
    ${figures("Situazione del cliente", [
      { label: "Stato", value: dossierStatus(dossier), tone: dossier.tone },
      {
        label: "Prossima scadenza",
        value: nextDeadline ? formatDate(nextDeadline.dueDate) : "Nessuna",
        note: nextDeadline?.title,
        opens: nextDeadline && html`data-detail="studio-deadline" data-id="${nextDeadline.id}"`,
      },
      waiting("Attivita aperte", openTasks, html`data-studio-dossier-tab="practices"`),
      waiting("Documenti mancanti", missing, html`data-studio-dossier-tab="documents"`),
      waiting("F24 aperti", payments, html`data-studio-dossier-tab="f24"`),
      { label: "Anomalie", value: interventionCount },
    ])}
    ${panelBody(html`
      <p class="actions">
        <span>Prossimo passo consigliato: <strong>${nextStep}</strong></span>${tabButton("today", "Apri lavorazioni")}
      </p>
      ${others.length > 0 && html`<p class="muted">Poi: ${others.join(", ")}.</p>`}
      <ul class="checklist" aria-label="Controlli del dossier">${checklist.map((check) => renderCheck(id, check))}</ul>`)}`;
}

/**
 * Keyed by the exact label of a check, which is also the text shown. If a label is reworded where
 * the checklist is made, its key has to change too, or the link is lost.
 */
const viewsOfChecks: Record<string, string> = {
  "Fatture e SDI": "invoices",
  "Prima nota": "accounting",
  "PEC e ricevute": "pec",
  Margine: "management",
};

/**
 * Checks handled in a tab of the studio itself. These are looked up by label as well, and win over
 * a view.
 */
const tabsOfChecks: Record<string, StudioTab> = {
  "IVA e F24": "tax",
  "Review documenti": "documents",
  "Chiusura periodo": "vat_closing",
};

/** Leads to where the check is dealt with; nowhere for those who may not go there. */
function renderCheckName(companyId: string, label: string): Content {
  const [view = "", tab] = [viewsOfChecks[label], tabsOfChecks[label]];
  // Only views are subject to canOpenView; a check with a tab skips that test. "Review documenti"
  // gets a button to the documents tab, while "Margine" gets one to the management view of this
  // company, or stays plain text if that view may not be opened.
  if (!tab && !canOpenView(view)) return label;
  const opens = tab
    ? html`data-studio-tab="${tab}"`
    : html`data-studio-open-view="${view}" data-company-id="${companyId}"`;
  return html`<button type="button" class="link-button" ${opens}>${label}</button>`;
}

function renderCheck(companyId: string, { label, status, detail }: DossierChecklistItem): Markup {
  return html`
    <li data-key="${label}">
      ${pill(checklistTones[status], checklistLabels[status])}
      <strong>${renderCheckName(companyId, label)}</strong><small>${detail}</small>
    </li>`;
}

function renderAccounting({ id }: Company): Markup {
  const movements = recordsOfCompany(appState.movements, id);
  const { debit, credit, difference } = totals(movements);
  // The sign of the difference is dropped and the colour tells whether there is one: -200 shows as
  // 200 in red, and only exactly zero is green.
  return figures("Prima nota", [
    { label: "Movimenti", value: movements.length },
    { label: "Dare", value: formatEuro(debit) },
    { label: "Avere", value: formatEuro(credit) },
    { label: "Differenza", value: formatEuro(Math.abs(difference)), tone: difference === 0 ? "green" : "red" },
  ]);
}

/**
 * Declared below its use, which works because renderAccounting runs only when a dossier is drawn,
 * after this line has been evaluated.
 */
const totals = remembered(movementTotals);

function renderManagement({ id }: Company): Markup {
  const { revenue, costs, margin, passiveInvoices } = studioDossier(id);
  // A negative margin turns red only when there is revenue: revenue 1000 with margin -200 is red,
  // revenue 0 with margin -500 stays green.
  return figures("Controllo di gestione", [
    { label: "Ricavi", value: formatEuro(revenue) },
    { label: "Costi", value: formatEuro(costs) },
    { label: "Margine", value: formatEuro(margin), tone: revenue > 0 && margin < 0 ? "red" : "green" },
    { label: "Fatture passive", value: passiveInvoices },
  ]);
}
