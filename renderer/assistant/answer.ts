/*
 * Turns an answer of the assistant into markup. `renderAnswer` reads the plain text line by line
 * and finds paragraphs, lists and leading labels in it. `renderAnswerFoot` adds what comes with
 * the text: buttons to the views that the user may open, and the evidence, which is a single line
 * when nothing was analysed and a folded section otherwise. The functions keep nothing between
 * calls, so the same message gives the same markup as long as the user's permissions stay the
 * same.
 */
import { aiRoleNames } from "../../shared/authorization";
import type { AiAction, AiEvidence, AiMessage } from "../../shared/contracts";
import { formatDate } from "../../shared/format";
import { canOpenView } from "../shell/views";
import { items, pill, type Tone } from "../ui/components";
import { humanizeCode } from "../ui/format";
import { type Content, html, type Markup } from "../ui/html";
import { icon } from "../ui/icons";

// An answer: its text, where it leads, on what it rests.

/** A line ends a paragraph, but not between two items of a list. */
const paragraphEnd = /\n(?!- )|(?<=^(?!- ).*)\n/m;

/** What stands around any answer steps back behind what was asked. */
const isFrame = /^(?:Sulla base dei dati disponibili nella sessione corrente|Verifica professionale:)/;

/** Answers are lines that begin with what they are about: "Situazione: ...". Those with a dash are a list. */
export function renderAnswer(content: string): Markup[] {
  // The items of a list stay together in one piece: "A\n- b\n- c\nD" becomes "A", "- b\n- c" and
  // "D".
  return content.split(paragraphEnd).map((line) => {
    // A piece that begins with a dash holds nothing but items, so each of its lines can lose its
    // first two characters.
    if (line.startsWith("- "))
      return html`<ul>${line.split("\n").map((item) => html`<li>${withLabel(item.slice(2))}</li>`)}</ul>`;
    // A label starts with a capital or a digit, has 2 to 90 more characters and ends at the first
    // colon, which a space or the end must follow. "Situazione: ok" has one, "Ore 10:30" has none.
    // A full stop is allowed inside, as in "Art. 10: testo", but not where a new sentence begins
    // after it. Without a label the empty string is used, and the line stays whole.
    const [label] = /^[\p{Lu}\d](?:[^:.]|\.(?! \p{Lu}|$)){2,90}:(?= |$)/u.exec(line) ?? [""];
    return html`<p ${isFrame.test(line) && html`class="muted"`}>${label && html`<strong>${label}</strong>`}${line.slice(label.length)}</p>`;
  });
}

/** The cases of a rule are told apart by their names: "**Casa privata**: 10%". */
function withLabel(item: string): Content {
  // "**Casa privata**: 10%" gives "Casa privata" and ": 10%". An item without leading asterisks
  // matches nothing, leaves both names undefined and is returned as it came.
  const [, label, text] = /^\*\*(.+?)\*\*(.*)$/s.exec(item) ?? [];
  return label ? html`<strong>${label}</strong>${text}` : item;
}

/**
 * Both parts may be missing. Actions are filtered first, so that no empty navigation is left when
 * the user may open none of their views.
 */
export function renderAnswerFoot({ actions = [], evidence }: Partial<AiMessage>): Content {
  const open = actions.filter(({ view }) => canOpenView(view));
  return [
    open.length > 0 &&
      html`<nav class="actions" aria-label="Azioni consigliate da Kelvo">${open.map(renderAction)}</nav>`,
    evidence && renderAiEvidence(evidence),
  ];
}

/** Where in a view the user finds what the answer is about. */
const places: Record<string, { tab?: string; filter?: string }> = {
  "open-accounting": { tab: "journal" },
  "open-items": { tab: "openItems" },
  "open-bank": { tab: "openItems" },
  "open-cash-f24": { filter: "f24" },
  "open-work-queue": { tab: "today" },
  "open-document-requests": { tab: "documents" },
  "open-studio-closing": { tab: "vat_closing" },
  "open-normative-radar": { tab: "tax" },
};

/**
 * The id of the action decides on tab and filter. One that is not in `places` still works and
 * simply opens its view.
 */
function renderAction({ id, label, view, tone, invoiceId }: AiAction): Content {
  const { tab, filter } = places[id] ?? {};
  return html`
    <button
      type="button"
      class="button small ${tone === "warning" && "warning"}"
      data-view="${view}"
      ${tab && html`data-tab="${tab}"`}
      ${filter && html`data-filter="${filter}"`}
      ${invoiceId && html`data-invoice-id="${invoiceId}"`}
    >${label}</button>`;
}

// On what it rests

const confidenceMarks: Record<AiEvidence["confidence"], [Tone, label: string]> = {
  professionale: ["red", "Validazione professionale"],
  da_verificare: ["amber", "Da verificare"],
  operativa: ["green", "Supporto operativo"],
};

/**
 * The two early modes have no analysis to account for, so they return before the confidence and
 * the sources are read. Every other mode gets the full section.
 */
function renderAiEvidence(evidence: AiEvidence): Markup {
  const { answerMode, dataScope } = evidence;
  if (answerMode === "conversation") {
    return renderNoAnalysis("Risposta conversazionale", pill("green", "Nessuna analisi fiscale"), dataScope);
  }
  if (answerMode === "scope_guard") {
    return renderNoAnalysis("Ambito professionale protetto", pill("amber", "Richiesta non inoltrata"), dataScope);
  }
  return html`
    <details class="evidence">
      <summary data-unfolds-below>${icon("chevron-right")}Trasparenza della risposta ${pill(...confidenceMarks[evidence.confidence])}</summary>
      <div class="stack">${renderFacts(evidence)}${renderTools(evidence)}${renderSources(evidence)}${renderLimits(evidence)}</div>
    </details>`;
}

function renderNoAnalysis(title: string, mark: Markup, dataScope: string): Markup {
  return html`<p class="evidence" title="${dataScope}">${title} ${mark}</p>`;
}

function renderFacts({ normativePeriod, dataScope, operationalRole, intent, engineLabel }: AiEvidence): Markup {
  // The context needs both role and intent. If either is missing the value is empty, and the row
  // is left out below.
  const context = operationalRole && intent && `${aiRoleNames[operationalRole]} · ${humanizeCode(intent)}`;
  const entries = [
    ["Periodo normativo", normativePeriod],
    ["Dati analizzati", dataScope],
    ["Contesto operativo", context],
    ["Motore della risposta", engineLabel],
  ];
  // An entry without text loses its term as well, so no label stands alone.
  return html`
    <dl class="codes">
      ${entries.map(([label, text]) => text && html`<dt>${label}</dt><dd>${text}</dd>`)}
    </dl>`;
}

function renderTools({ tools = [] }: AiEvidence): Content {
  return items(
    "Controlli eseguiti",
    tools.map(({ id, label, summary, recordCount }) => ({
      key: id,
      title: label,
      note: summary,
      end: `${recordCount} record`,
    })),
    undefined,
  );
}

/**
 * The number in the heading is given even when it is 0. A source without an address has no link,
 * and the section on retrieved modules appears only if there are any.
 */
function renderSources({ sources, retrievalSections = [] }: AiEvidence): Markup {
  return html`
    <section>
      <h3>Fonti consultate (${sources.length}) e limiti</h3>
      ${items(
        "Fonti consultate",
        sources.map((source) => ({
          key: source.id,
          title: source.title,
          note: `${source.authority} · ${source.sourceType === "official" ? "fonte ufficiale" : "regola interna"} · Aggiornata ${formatDate(source.sourceUpdatedAt)} · verificata ${formatDate(source.verifiedAt)}`,
          end:
            source.url &&
            html`<a class="link-button" href="${source.url}" target="_blank" rel="noreferrer">Apri fonte</a>`,
        })),
        undefined,
      )}
    </section>
    ${
      retrievalSections.length > 0 &&
      html`
        <section>
          <h3>Sezioni operative recuperate</h3>
          ${items(
            "Sezioni operative recuperate",
            retrievalSections.map(({ module, title, version }) => ({
              key: `${module} / ${title}`,
              title: `${module} / ${title}`,
              end: `v${version}`,
            })),
            undefined,
          )}
        </section>`
    }`;
}

function renderLimits(evidence: AiEvidence): Markup {
  const { limitations, knowledgeVersion, moduleKnowledgeVersion, knowledgeModules = [] } = evidence;
  // Only the first entry is certain. The others may be undefined or false and are filtered out
  // before joining, or the line would show them between its separators.
  const versions = [
    `Knowledge fiscale ${knowledgeVersion}`,
    moduleKnowledgeVersion && `Knowledge operativa ${moduleKnowledgeVersion}`,
    knowledgeModules.length > 0 && `Moduli: ${knowledgeModules.join(", ")}`,
  ];
  return html`
    <section>
      <h3>Limiti della risposta</h3>
      <ul>${limitations.map((limit) => html`<li>${limit}</li>`)}</ul>
    </section>
    <small class="muted">${versions.filter(Boolean).join(" · ")}</small>`;
}
