/*
 * Draws the closing of one client's month and sends the commands that generate its checklist,
 * finalize it and reopen it. The summaries come from appState.studioClosureSummaries; nothing here
 * writes to them, and each command is followed by loadAppData instead. Status and
 * changedAfterClose together decide what the gate holds: the declaration form before a closing,
 * its details afterwards.
 */
import type { StudioClosureSummary } from "../../shared/contracts";
import { monthLabel } from "../../shared/dates";
import { formatDateTime } from "../../shared/format";
import { recordsOfCompany } from "../records/active-client";
import { appState } from "../records/state";
import { telvara } from "../shell/bridge";
import { loadAppData } from "../shell/loader";
import type { Arguments } from "../shell/registry";
import {
  ask,
  checkbox,
  confirmed,
  facts,
  folded,
  formFoot,
  panelBody,
  pill,
  renderInfoField,
  type Tone,
  WrongField,
} from "../ui/components";
import { type Content, html, type Markup } from "../ui/html";

// The closing of a client's month: what its data say, and the declaration that all was verified.

export const closureStatuses: Record<StudioClosureSummary["status"], [tone: Tone, label: string]> = {
  non_avviata: ["amber", "Non avviata"],
  in_lavorazione: ["amber", "In lavorazione"],
  bloccata: ["red", "Bloccata"],
  pronta: ["green", "Pronta"],
  chiusa: ["green", "Chiusa"],
};

/** How far a client is with a month; nothing while its checklist has not been made. */
export function closureOf(companyId: string, period: string): StudioClosureSummary | undefined {
  // A summary that is non_avviata is passed over as if absent, so a caller gets undefined both for
  // an unknown month and for one not started.
  return recordsOfCompany(appState.studioClosureSummaries, companyId).find(
    (summary) => summary.period === period && summary.status !== "non_avviata",
  );
}

export async function generateChecklist(companyId: string, period: string): Promise<void> {
  // The reload waits for the command. If the command rejects, the reload is skipped and the
  // failure goes to the caller.
  await telvara.command("studio.generateClosureChecklist", { companyId, period });
  await loadAppData();
}

/** There is nothing left to do but to close the month, or it was closed already. */
function isAtGate(summary: StudioClosureSummary): boolean {
  return summary.status === "pronta" || wasClosed(summary);
}

/** Whatever its user did with the gate before, it opens once the month has come to it. */
function gateId(summary: StudioClosureSummary): string {
  // For company c1 and 2026-03 this gives closure-c1-2026-03-ahead while in_lavorazione and
  // closure-c1-2026-03-open from pronta on, so what is kept under the first id does not carry over
  // to the second. The button of renderWayToGate must take its id from here too, or it would name
  // a section that is not on the page.
  return `closure-${summary.companyId}-${summary.period}-${isAtGate(summary) ? "open" : "ahead"}`;
}

/** The checklist before it may be long. */
export function renderWayToGate(summary: StudioClosureSummary): Content {
  // The change after closing is tested first, so an altered month offers reopening whatever its
  // status. Where neither case holds, label is false and no button is made.
  const label = summary.changedAfterClose ? "Riapri periodo" : summary.status === "pronta" && "Chiudi periodo";
  return (
    label &&
    html`<button type="button" class="button small" data-action="unfold" data-id="${gateId(summary)}">${label}</button>`
  );
}

const worth =
  "Chiusura operativa Telvara: non sostituisce bilancio civilistico, dichiarazioni o validazione fiscale definitiva.";

export function renderClosureGate(summary: StudioClosureSummary): Markup {
  const { companyId, period, status, evidence, warnings } = summary;
  // The PDF button stands outside the choice at the end of the panel, so it is there in every
  // status.
  return folded({
    id: gateId(summary),
    title: `Chiusura di ${monthLabel(period)}`,
    tools: pill(...closureStatuses[status]),
    open: isAtGate(summary),
    content: panelBody(html`
      ${facts(evidence.map(renderEvidence))}
      ${warnings.length > 0 && html`<ul class="muted">${warnings.map((text) => html`<li>${text}</li>`)}</ul>`}
      <div class="actions">
        <button type="button" class="button small" data-action="studio-export-report" data-id="${companyId}" data-period="${period}">Genera PDF cliente</button>
        <small class="muted"><strong>Prima della consegna</strong> Verifica aging, scadenze, F24, quadrature e note aperte.</small>
      </div>
      ${wasClosed(summary) ? renderClosed(summary) : renderDeclaration(summary)}`),
  });
}

/**
 * A change after closing counts as closed whatever the status says, which keeps the declaration
 * form away for as long as the flag is set.
 */
function wasClosed({ status, changedAfterClose }: StudioClosureSummary): boolean {
  return status === "chiusa" || changedAfterClose;
}

function renderEvidence({ label, value, status }: StudioClosureSummary["evidence"][number]): Markup {
  // An ok value has no tone and stays plain text; the others become a pill. Without "as const" the
  // colours would widen to string and no longer fit a Tone.
  const tones = { ok: undefined, warning: "amber", critical: "red" } as const;
  const tone = tones[status];
  return renderInfoField(label, tone ? pill(tone, value) : value);
}

function renderClosed({ companyId, period, changedAfterClose, ...closure }: StudioClosureSummary): Markup {
  const { closedAt, closedByName, closureVersion } = closure;
  // An empty field leaves a falsy entry, which the filter drops before the join, so a closing
  // without a version ends after the name with no dangling dash.
  const details = [
    closedAt && formatDateTime(closedAt),
    closedByName && `da ${closedByName}`,
    closureVersion && `versione ${closureVersion}`,
  ];
  return html`
    <small class="muted">${worth}</small>
    <section class="notice ${changedAfterClose && "warning"}">
      <p>
        <strong>${changedAfterClose ? "Periodo modificato dopo la chiusura" : "Periodo chiuso"}</strong>
        <small>${details.filter(Boolean).join(" - ")}</small>
      </p>
      ${
        changedAfterClose &&
        html`<button type="button" class="button" data-action="studio-reopen-closure" data-id="${companyId}" data-period="${period}">Riapri e ricontrolla</button>`
      }
    </section>`;
}

function renderDeclaration({ companyId, period, status }: StudioClosureSummary): Markup {
  // A disabled fieldset also keeps its checkbox out of the form data, so a blocked form that was
  // submitted all the same would fail the check in submitClosure.
  const isBlocked = status !== "pronta";
  return html`
    <form id="declaration-${companyId}-${period}" class="form" data-form="studio-closure" data-company-id="${companyId}" data-period="${period}">
      <fieldset ${isBlocked && "disabled"}>
        ${checkbox(
          "declaration",
          "Confermo di avere verificato documenti, registrazioni, IVA, F24, banca ed evidenze del periodo.",
        )}
      </fieldset>
      ${formFoot("Finalizza chiusura", html`<p>${isBlocked && "La chiusura si abilita quando tutti i controlli sono completati. "}${worth}</p>`, isBlocked)}
    </form>`;
}

export async function submitClosure(form: HTMLFormElement): Promise<void> {
  const { companyId, period = "" } = form.dataset;
  // An unticked checkbox is absent from FormData, so its presence alone is the test. The name must
  // match the one that renderDeclaration gives to the checkbox.
  if (!new FormData(form).has("declaration")) {
    const message = "Conferma la dichiarazione di verifica prima di finalizzare la chiusura.";
    throw new WrongField(message, "declaration");
  }
  // Missing items do not forbid the closing, they only have to be confirmed: two items "F24" and
  // "IVA" are shown as "F24; IVA." and a refusal sends nothing. With an empty list the dialog is
  // skipped.
  const missing = companyId ? (closureOf(companyId, period)?.missing ?? []) : [];
  const question = {
    question: `Chiudere ${monthLabel(period)}, anche se manca qualcosa?`,
    text: `${missing.join("; ")}.`,
    yes: "Chiudi comunque",
  };
  if (missing.length > 0 && !(await confirmed(question))) return;
  await telvara.command("studio.finalizeClosure", { companyId, period, declaration: true });
  appState.notice = `Periodo ${monthLabel(period)} chiuso.`;
  await loadAppData();
}

export async function reopenClosure(companyId: string, { period = "" }: Arguments): Promise<void> {
  const reason = await ask({
    question: `Riaprire ${monthLabel(period)}?`,
    label: "Motivo della riapertura del periodo",
    value: "Nuove registrazioni o documenti acquisiti dopo la chiusura",
    yes: "Riapri periodo",
  });
  // An emptied reason ends here just as a dismissed dialog does: nothing is sent and no notice is
  // set.
  if (!reason) return;
  await telvara.command("studio.reopenClosure", { companyId, period, reason });
  appState.notice = `Periodo ${monthLabel(period)} riaperto.`;
  await loadAppData();
}
