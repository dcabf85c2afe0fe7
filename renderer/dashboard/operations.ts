/*
 * Sums up whether the day's work, the company data and the books need attention, once briefly for
 * the dashboard and once in full for a dialog. Both start from the same summary cards: the
 * dashboard panel replaces the first by the plan and links the rest to the dialog, which shows
 * them all without links. The dialog adds panels for priorities, company setup, reconciliation
 * checks and the audit report. What a user sees of the audit passes through one filter by domain,
 * so the counts and the rows cover the same issues.
 */
import type { AuditDomain, AuditIssue, Company, ViewId } from "../../shared/contracts";
import { isCriticalPecMessage, isUnlinkedReceipt } from "../../shared/pec";
import { counted } from "../../shared/text";
import {
  canEditCompanyData,
  canUseAccounting,
  canUsePec,
  isAccountantOnlyUser,
  isPlatformUser,
  isProfessionalUser,
  visibleCompanies,
} from "../records/access";
import { activeCompanyInvoices, activeCompanyMovements } from "../records/active-client";
import { recordById } from "../records/records";
import { appState, ifLoaded } from "../records/state";
import { buildCompanyOperationalChecklist } from "../registries/company-checklists";
import { missingRequiredSetupItems } from "../shell/company-setup";
import { drawSafely } from "../shell/guidance";
import type { SetupItem } from "../shell/registry";
import { canOpenView } from "../shell/views";
import { emptyState, type Figure, figures, items, panel, panelBody, pill, type Tone } from "../ui/components";
import { type Content, html, type Markup, nothing } from "../ui/html";
import { opensFor, renderPlan } from "./autopilot";
import { allRecords, buildDailyPriorities, buildReconciliationChecks, missingSetup } from "./priorities";

// The short, verifiable plan of the day, and whether the data hold together.

const ofProfessionals = ["studio", "conservazione", "ai"];

/**
 * Platform and professional users see every domain. For the others the listed ones are left out: a
 * client sees issues of "iva" but none of "studio". It takes any string because the keys of the
 * report's domains are tested as well.
 */
function visibleDomain(domain: string): boolean {
  return isPlatformUser() || isProfessionalUser() || !ofProfessionals.includes(domain);
}

function visibleIssues(): AuditIssue[] {
  // Without a report the list is empty, so callers can filter and count it directly.
  return (appState.auditReport?.issues ?? []).filter(({ domain }) => visibleDomain(domain));
}

function opensCentre(): Markup {
  return html`data-modal="operationsCenter"`;
}

/**
 * Narrower than the value of a common figure, so that the launch panel can add up the numbers and
 * treat the word as zero.
 */
interface SummaryCard extends Figure {
  value: number | "OK";
}

/**
 * A count of 3 gives the value 3, the waiting text and the tone passed in. A count of 0 gives
 * "OK", the fine text and green, whatever tone was passed.
 */
function summaryCard(label: string, count: number, tone: Tone, waiting: string, fine: string): SummaryCard {
  const open = count > 0;
  return {
    label,
    value: open ? count : "OK",
    note: open ? waiting : fine,
    tone: open ? tone : "green",
    opens: opensCentre(),
  };
}

function buildOperationsSummary(): SummaryCard[] {
  // Any tone but green counts as open, as in the panel of these checks.
  const checks = buildReconciliationChecks().filter(({ tone }) => tone !== "green").length;
  const issues = visibleIssues();
  const critical = issues.filter(({ severity }) => severity === "critical").length;
  const professional = isProfessionalUser();
  // The actions of the day have to stay first, since the launch panel drops the first card by its
  // place. A mail message that is both critical and unlinked counts once, because one filter tests
  // both. The audit card shows the critical issues alone if there are any: 2 critical among 7 give
  // a red 2, while 5 that are not critical give an amber 5.
  return [
    summaryCard(
      "Azioni oggi",
      buildDailyPriorities(allRecords()).length,
      "amber",
      "Attivita operative da completare",
      "Nessuna urgenza operativa",
    ),
    summaryCard("Quadrature", checks, "amber", "Controlli da chiudere", "Controlli allineati"),
    summaryCard(
      professional ? "Dati azienda" : "Setup azienda",
      missingSetup().length,
      "red",
      professional ? "Dati fiscali da segnalare al cliente" : "Dati aziendali mancanti",
      "Dati principali completi",
    ),
    ...(canUsePec()
      ? [
          summaryCard(
            "PEC",
            appState.pecMessages.filter((message) => isCriticalPecMessage(message) || isUnlinkedReceipt(message))
              .length,
            "amber",
            "Ricevute o messaggi da verificare",
            "Nessuna attenzione PEC",
          ),
        ]
      : []),
    critical > 0
      ? summaryCard("Audit", critical, "red", "Criticita da gestire", "")
      : summaryCard("Audit", issues.length, "amber", "Attenzioni aperte", "Nessuna criticita visibile"),
  ];
}

/** Stands on the dashboard: what to do next, and the way to the rest. */
export function renderOperationsLaunchPanel(): Markup {
  const cards = buildOperationsSummary();
  // The first card is included although it isn't drawn among the figures here: the values 4, "OK"
  // and 2 make 6 to look at.
  const total = cards.reduce((sum, { value }) => sum + (value === "OK" ? 0 : value), 0);
  const setup = isAccountantOnlyUser()
    ? "dati fiscali, quadrature e attivita contabili"
    : "setup azienda, quadrature e azioni del giorno";
  // The button leads to the same dialog as the figures, so the centre can be reached even when
  // everything is in order.
  return panel({
    id: "operations-launch",
    title: "Centro operativo",
    description: `Audit, ${setup} raccolti in un unico pannello.`,
    tools: html`
      ${total > 0 ? pill("amber", `${total} da vedere`) : pill("green", "tutto ok")}
      <button type="button" class="button small" data-modal="operationsCenter">Apri centro operativo</button>`,
    // The plan itself says how much there is to do.
    content: html`${renderPlan()}${figures("Centro operativo", cards.slice(1))}`,
  });
}

/**
 * Names the view alone, without a company; opensFor is the one that names a company where several
 * are shown.
 */
function opens(view: string): Markup | false {
  return canOpenView(view) && html`data-view="${view}"`;
}

function renderDailyPrioritiesPanel(): Markup {
  // The cut comes before the counting, so the pill speaks of the rows that are shown. With 6
  // priorities, it counts the red ones among the first 4.
  const priorities = buildDailyPriorities(allRecords()).slice(0, 4);
  const red = priorities.filter(({ tone }) => tone === "red").length;
  // Whatever is not red counts as amber here.
  const amber = priorities.length - red;
  // One red row decides the verdict, and the amber ones then go unmentioned: 1 red and 3 amber
  // read as one critical.
  const verdict: [Tone, string] =
    red > 0
      ? ["red", counted(red, "critica", "critiche")]
      : amber > 0
        ? ["amber", counted(amber, "attenzione", "attenzioni")]
        : ["green", "tutto ok"];
  // The action button and the row lead to the same view. Where that view is closed to the user,
  // both are left out and the row remains as information.
  return panel({
    title: "Azioni da fare oggi",
    description: "La lista corta delle cose che bloccano fatture, IVA, incassi o margini.",
    tools: pill(...verdict),
    content: items(
      "Azioni da fare oggi",
      priorities.map(({ id, title, detail, impact, actionLabel, view, tone }) => ({
        key: id,
        title,
        note: `${detail} ${impact}`,
        opens: opens(view),
        end: html`${pill(tone, tone === "red" ? "critica" : "attenzione")}${opens(view) && html`<button type="button" class="button small" ${opens(view)}>${actionLabel}</button>`}`,
      })),
      emptyState({
        title: "Nessuna azione urgente",
        text: "Non risultano blocchi operativi sui dati disponibili. Puoi continuare con fatture, prima nota o controllo di gestione.",
      }),
    ),
  });
}

function renderReconciliationPanel(): Markup {
  const checks = buildReconciliationChecks();
  const open = checks.filter(({ tone }) => tone !== "green").length;
  // All checks are listed, those in order too. A check may name a more exact place than its view;
  // this place is used only if the user can open the view at all, so it gives no way around that
  // test.
  return panel({
    title: "Quadrature operative",
    description: "Controlli di coerenza tra dati gia presenti: contabilita, prima nota, IVA, banca e allegati.",
    tools: open > 0 ? pill("amber", `${open} da controllare`) : pill("green", "allineato"),
    content: items(
      "Quadrature operative",
      checks.map(({ id, title, impact, detail, view, place, tone }) => ({
        key: id,
        title,
        note: impact,
        opens: opens(view) && (place ?? opens(view)),
        end: pill(tone, detail),
      })),
      nothing,
    ),
  });
}

/**
 * Entries that are not done get the pill passed in, which lets one function draw required and
 * recommended ones. An empty list gives nothing, so that no heading stands alone.
 */
function checklistItems(title: string, entries: SetupItem[], open: [Tone, string]): Content {
  if (entries.length === 0) return nothing;
  return html`
    ${panelBody(html`<h3>${title}</h3>`)}
    ${items(
      title,
      entries.map(({ label, detail, done, view }) => ({
        key: label,
        title: label,
        note: detail,
        opens: opens(view),
        end: done ? pill("green", "ok") : pill(...open),
      })),
      nothing,
    )}`;
}

/**
 * The id goes with the button because the company shown need not be the one the user is working
 * on.
 */
function openCompany({ id }: Company): Markup {
  return html`<button type="button" class="button small" data-modal="company" data-company-id="${id}">Apri dati azienda</button>`;
}

/**
 * Depends on no state, so one piece of markup made at load serves all uses.
 */
const readCompany = html`<button type="button" class="button small" data-view="companies">Consulta dati azienda</button>`;

/** What a company still lacks, or that all are ready: among several the first that lacks something has its turn. */
function renderCompanySetupPanel(): Markup {
  const companies = visibleCompanies();
  // Only required items decide whose turn it is. If the first company lacks just a recommended
  // item and the second a required one, the second is shown. If none lacks a required one, the
  // first company stands in.
  const company = companies.find((one) => missingRequiredSetupItems(one).length > 0) ?? companies[0];
  // Without any visible company there is nothing to set up.
  if (!company) return nothing;
  // Named only if there are several to tell apart. Otherwise it is false, which the branches below
  // use to choose another heading or to leave the line out.
  const whose = companies.length > 1 && html`<strong>${company.ragioneSociale}</strong>`;
  const checklist = buildCompanyOperationalChecklist(company);
  // Takes in required and recommended items alike, whereas the missing ones further down are the
  // required alone. The first decides whether the company is ready, the second how urgent the rest
  // is.
  const open = checklist.filter(({ done }) => !done);
  const required = checklist.filter((item) => item.required);
  const missing = required.filter(({ done }) => !done);
  const mayEdit = canEditCompanyData();
  // Ready means that no recommended item is open either. From here on at least one is, which the
  // two cases below rely on.
  if (open.length === 0) {
    return panel({
      title: "Setup operativo azienda",
      description: mayEdit
        ? "I dati principali risultano compilati. Puoi riaprire la scheda azienda per aggiornare anagrafiche, contatti e parametri fiscali."
        : "I dati principali risultano compilati e sono disponibili come riferimento fiscale e contabile in sola lettura.",
      tools: html`${pill("green", `${checklist.length}/${checklist.length} pronti`)}${mayEdit ? openCompany(company) : readCompany}`,
      content: panelBody(
        html`<p><strong>${company.ragioneSociale}</strong> Configurazione operativa pronta per fatture, controlli, IVA e gestione.</p>`,
      ),
    });
  }
  // Who may not edit gets the names of the open items to pass on, and a button that only leads to
  // the data.
  if (!mayEdit) {
    return panel({
      title: "Dati azienda da completare",
      description:
        "Alcuni dati fiscali o contabili non sono ancora disponibili. Il contabile puo verificarli e segnalarli, mentre la modifica resta al cliente amministratore.",
      tools: html`${pill("amber", `${open.length} da segnalare`)}${readCompany}`,
      content: panelBody(
        html`<p>${whose || html`<strong>Dati mancanti</strong>`} ${open.map(({ label }) => label).join(", ")}</p>`,
      ),
    });
  }
  // With 2 required items missing the pill is red and counts those 2. With none missing but 3 of
  // 10 open it is amber and says 7/10. The lists below show finished items too, marked as ok.
  return panel({
    title: "Prima configurazione azienda",
    description:
      "Compila prima i dati aziendali obbligatori: servono per fatture, PEC/SDI, IVA, PDF, conti e controlli automatici.",
    tools: html`
      ${
        missing.length > 0
          ? pill("red", counted(missing.length, "obbligatorio", "obbligatori"))
          : pill("amber", `${checklist.length - open.length}/${checklist.length} pronti`)
      }
      ${openCompany(company)}`,
    content: html`
      ${whose && panelBody(html`<p>${whose}</p>`)}
      ${checklistItems("Obbligatori", required, ["red", "obbligatorio"])}
      ${checklistItems(
        "Consigliati",
        checklist.filter((item) => !item.required),
        ["blue", "consigliato"],
      )}`,
  });
}

/** Where what an audit finds is put right. */
const auditedIn: Record<AuditDomain, ViewId> = {
  contabilita: "accounting",
  iva: "vat",
  fatturapa: "invoices",
  pec: "pec",
  studio: "studio",
  controllo: "management",
  bilancio: "balance",
  conservazione: "security",
  ai: "ai",
};

/** What is wrong in the journal is put right, or taken back, from the movement itself. */
function opensMovements({ domain, entityType, entityId }: AuditIssue): Markup | false {
  // False makes the caller fall back on the view of the issue's domain, so each exit here still
  // leaves the row a way to open where that view is allowed.
  if (domain !== "contabilita" || !canUseAccounting()) return false;
  if (entityType === "movement") {
    // Looked for among the movements of the active company. One that isn't found there, such as
    // that of another company, gives no link to a detail.
    const movement = ifLoaded(() => recordById(activeCompanyMovements(), entityId));
    return movement !== undefined && html`data-detail="movement" data-id="${entityId}"`;
  }
  // Any other kind of entity is tried as an invoice. An id that belongs to none gives undefined,
  // and so does an invoice without a movement, so a single comparison covers both.
  const invoice = recordById(activeCompanyInvoices(), entityId);
  return (
    invoice?.accountingMovementId !== undefined && html`data-action="invoice-linked-movements" data-id="${entityId}"`
  );
}

/**
 * Limits the rows only; the figures above them count all visible issues.
 */
const longestAudit = 6;

function renderDataAuditPanel(): Markup {
  const { auditReport } = appState;
  // Before there is a report no panel is drawn, rather than one full of zeros.
  if (!auditReport) return nothing;
  const issues = visibleIssues();
  const critical = issues.filter(({ severity }) => severity === "critical").length;
  const tone: Tone = critical > 0 ? "red" : issues.length > 0 ? "amber" : "green";
  // The same filter as for the issues, so that the passed checks and the findings added to them
  // cover the same domains.
  const fine = Object.entries(auditReport.domains)
    .filter(([domain]) => visibleDomain(domain))
    .reduce((sum, [, { ok }]) => sum + ok, 0);
  // With 9 issues 3 remain unshown and are mentioned. With 4 the result is -2, and the line is
  // left out.
  const more = issues.length - longestAudit;
  // Checks in the figures are findings plus passed ones: 4 issues and 20 passed make 24. A row
  // prefers the movement itself and otherwise opens the view of its domain at the company
  // concerned.
  return panel({
    title: "Audit dati",
    description: isPlatformUser()
      ? "Controllo automatico su contabilita, IVA, FatturaPA, bilancio, gestione, conservazione e AI."
      : isProfessionalUser()
        ? "Controlli ordinati per priorita professionale sui clienti collegati."
        : "Controlli operativi sui dati aziendali visibili per il tuo account.",
    tools: pill(tone, `${auditReport.score}/100`),
    content: html`
      ${figures("Audit dati", [
        { label: "Critici", value: critical, tone: critical > 0 ? "red" : "green" },
        { label: "Attenzioni", value: issues.length - critical, tone: issues.length > critical ? "amber" : "green" },
        { label: "Domini ok", value: fine },
        { label: "Controlli", value: issues.length + fine },
      ])}
      ${items(
        "Audit dati",
        issues.slice(0, longestAudit).map((issue) => ({
          key: issue.id,
          title: issue.title,
          note: html`${issue.companyName} · ${issue.action}`,
          opens: opensMovements(issue) || opensFor(issue.companyId, auditedIn[issue.domain]),
          end: issue.severity === "critical" ? pill("red", "Critico") : pill("amber", "Attenzione"),
        })),
        emptyState({
          title: "Controlli automatici",
          text: "Nessuna criticita rilevata nei controlli automatici disponibili.",
        }),
      )}
      ${
        more > 0 &&
        panelBody(
          html`<p><strong>Altri ${more} controlli disponibili</strong> Apri le sezioni operative collegate per gestirli con piu dettaglio.</p>`,
        )
      }`,
  });
}

export function renderOperationsCenterBody(): Markup {
  // The cards lose their links here, since those would open the dialog they already stand in. The
  // summary and each panel go through drawSafely separately, and the panels are split into two
  // columns: what to do on one side, whether the data agree on the other.
  return html`
    ${drawSafely(() =>
      figures(
        "Centro operativo",
        buildOperationsSummary().map(({ opens: _, ...card }) => card),
      ),
    )}
    <div class="halves">
      <div class="stack">${[renderDailyPrioritiesPanel, renderCompanySetupPanel].map(drawSafely)}</div>
      <div class="stack">${[renderReconciliationPanel, renderDataAuditPanel].map(drawSafely)}</div>
    </div>`;
}
