/*
 * Lists regulatory findings about clients, shows one in detail and sends back the answer given to
 * it. `levels` drives colour, label, rank and the test for seriousness, so a change there reaches
 * all four. An answer travels from the `data-id` and `data-status` of a button to `answerImpact`,
 * which sends the command and then reloads the data that lists and details are drawn from.
 */
import type { NormativeRadarImpact, NormativeRadarStatus } from "../../shared/contracts";
import { formatDate } from "../../shared/format";
import { ascending } from "../../shared/lists";
import { remembered } from "../../shared/remember";
import { recordById } from "../records/records";
import { appState } from "../records/state";
import { clientViewButton } from "../shell/books";
import { telvara } from "../shell/bridge";
import { list } from "../shell/lists";
import { loadAppData } from "../shell/loader";
import type { Detail } from "../shell/registry";
import { emptyState, facts, pill, renderInfoField, type Tone, twoLines } from "../ui/components";
import { type Content, html, type Markup } from "../ui/html";
import { clientColumn, officialLink } from "./links";

// Points of the law that the data of a client touch now.

type Level = NormativeRadarImpact["level"];

/** The most serious first. */
const levels: Record<Level, [tone: Tone, label: string]> = {
  critica: ["red", "Critica"],
  alta: ["red", "Alta"],
  attenzione: ["amber", "Attenzione"],
  info: ["blue", "Informativa"],
};

/**
 * The order of the keys in `levels` is the ranking: `critica` is 0, `alta` 1, `attenzione` 2 and
 * `info` 3. Moving an entry changes how the findings are sorted.
 */
const ranks = Object.keys(levels);

const statuses: Record<NormativeRadarStatus, string> = {
  nuovo: "Nuovo",
  preso_in_carico: "Preso in carico",
  non_applicabile: "Non applicabile",
};

/**
 * `nuovo` and `preso_in_carico` both count: taking charge of a finding does not finish it.
 */
export function isToJudge({ status }: NormativeRadarImpact): boolean {
  return status !== "non_applicabile";
}

/**
 * Seriousness follows the tone: `critica` and `alta` are red. Giving either another colour would
 * also drop it from what counts as serious.
 */
export function isSerious({ level }: NormativeRadarImpact): boolean {
  return levels[level][0] === "red";
}

/** What does not apply stays in the list, behind the rest. */
const inOrder = remembered((impacts: NormativeRadarImpact[]) =>
  impacts.toSorted(
    ascending(
      (impact) => (isToJudge(impact) ? 0 : 1),
      ({ level }) => ranks.indexOf(level),
    ),
  ),
);

export function renderRadarList(id: string, impacts: NormativeRadarImpact[]): Markup {
  return list({
    id,
    label: "Radar normativo",
    columns: [
      {
        title: "Livello",
        kind: "fit",
        cell: ({ level, status }) => twoLines(pill(...levels[level]), statuses[status]),
        // By level alone: sorted this way, a `critica` that is `non_applicabile` comes before an
        // `alta` that is `nuovo`, while `inOrder` puts it after.
        order: ({ level }) => ranks.indexOf(level),
      },
      {
        title: "Impatto sui dati del cliente",
        cell: ({ title, summary }) => twoLines(title, summary),
        order: ({ title }) => title,
        wide: true,
      },
      ...clientColumn<NormativeRadarImpact>(),
      { title: "Azioni", kind: "fit", cell: (impact) => html`<span class="actions">${renderAnswers(impact)}</span>` },
    ],
    rows: inOrder(impacts),
    key: ({ id }) => id,
    settledAs: ({ id }) => recordById(appState.normativeRadar, id),
    opens: ({ id }) => html`data-detail="radar-impact" data-id="${id}"`,
    empty: emptyState({
      title: "Nessun impatto rilevato sui dati disponibili.",
      text: "Le segnalazioni sono calcolate su scadenze, IVA, F24 e stati SDI.",
    }),
  });
}

function renderAnswers({ id, status }: NormativeRadarImpact): Content {
  const answer = (next: NormativeRadarStatus, label: string) =>
    html`<button type="button" class="button small" data-action="studio-radar-status" data-id="${id}" data-status="${next}">${label}</button>`;
  // The present status is not offered again. `nuovo` gets both answers, `preso_in_carico` gets
  // `Non applicabile` alone, and `non_applicabile` gets `Prendi in carico` and `Riapri`, which
  // sets it back to `nuovo`.
  return [
    status !== "preso_in_carico" && answer("preso_in_carico", "Prendi in carico"),
    status === "non_applicabile" ? answer("nuovo", "Riapri") : answer("non_applicabile", "Non applicabile"),
  ];
}

export async function answerImpact(impactId: string, status: string | undefined): Promise<void> {
  await telvara.command("studio.acknowledgeNormativeRadar", { impactId, status: status as NormativeRadarStatus });
  // The impact is not changed locally; its new status is left to this reload. A rejected command
  // skips it.
  await loadAppData();
}

export function renderImpact(id: string): Detail | undefined {
  const impact = recordById(appState.normativeRadar, id);
  // An id that matches no loaded impact has no detail.
  if (!impact) return undefined;
  const { companyId, level, status, title, reasons, missingData } = impact;
  // The title alone identifies the finding in the question; summary and reasons are not written
  // into it.
  const question = `Analizza la segnalazione del Radar normativo "${title}". Spiega i dati che l'hanno generata, cosa manca e la prossima azione operativa. Indica se serve la verifica del commercialista e non formulare conclusioni fiscali definitive.`;
  return {
    title,
    body: html`
      <p>${pill(...levels[level])} ${statuses[status]}</p>
      <div><p>${impact.summary}</p><ul class="muted">${reasons.map((reason) => html`<li>${reason}</li>`)}</ul></div>
      ${facts(html`
        ${renderInfoField("Cliente", impact.companyName)}
        ${missingData.length > 0 && renderInfoField("Dati da completare", missingData.join(", "))}
        ${renderInfoField("Prossima azione", impact.recommendedAction)}
        ${renderInfoField("Fonte", officialLink(impact.sourceUrl, impact.authority))}
        ${renderInfoField("Regola", `${impact.ruleVersion} - verificata ${formatDate(impact.verifiedAt)}`)}`)}
      <div class="actions">
        ${renderAnswers(impact)}
        ${clientViewButton("ai", companyId, "Chiedi a Kelvo", html`data-question="${question}"`)}
      </div>`,
  };
}
