/*
 * Turns the tutorial's state into markup for two overlays, the catalog of paths and the tour
 * itself. The catalog joins the available paths with the progress stored for the session id and
 * hands each pair to a card with its start button. The tour draws the step that
 * currentTutorialStep reports. Both yield nothing without a session. The buttons carry data-action
 * names that index.ts maps to functions, so the names must agree in both places.
 */
import { isAccountantOnlyUser, isPlatformUser, isStudioOnlyUser, isSupportOnlyUser } from "../records/access";
import { appState } from "../records/state";
import { html, type Markup, nothing } from "../ui/html";
import { icon } from "../ui/icons";
import { availableTutorialPaths } from "./paths";
import { loadTutorialProgress } from "./progress";
import type { TutorialPath, TutorialStep } from "./steps";
import { currentTutorialStep } from "./tour";

/**
 * The first check that holds decides the title, so a user to whom two checks apply gets the
 * earlier one. When none holds, the role list tells a company's administrator from its other
 * users: without role-admin the title is "Cliente azienda".
 */
function sessionRoleTitle(): string {
  if (isPlatformUser()) return "Amministratore Telvara";
  if (isSupportOnlyUser()) return "Customer Care";
  if (isStudioOnlyUser()) return "Commercialista";
  if (isAccountantOnlyUser()) return "Contabile";
  return appState.session?.roleIds.includes("role-admin") ? "Amministratore azienda" : "Cliente azienda";
}

/**
 * Asks the same checks in the same order as sessionRoleTitle, so that both texts in the catalog
 * speak of one role. Company administrators and other company users share the last text.
 */
function sessionRoleFocus(): string {
  if (isPlatformUser()) return "Controllo piattaforma, aziende, ruoli e continuita operativa";
  if (isSupportOnlyUser()) return "Richieste dei clienti, conversazioni e SLA";
  if (isStudioOnlyUser()) return "Priorita clienti, scadenze, revisioni e lavoro dello Studio";
  if (isAccountantOnlyUser()) return "Documenti, registrazioni, quadrature, IVA e chiusure";
  return "Dati aziendali, documenti, scadenze e controllo quotidiano";
}

/**
 * Derived from the loader's return type, so it follows a change there. Undefined stands for a path
 * with no stored entry.
 */
type PathProgress = ReturnType<typeof loadTutorialProgress>["paths"][string] | undefined;

function startButton({ id }: TutorialPath, progress: PathProgress): Markup {
  // Completion outranks the stored position. Otherwise stepIndex, which counts from 0, becomes a
  // number for people: 2 gives "Riprendi dal passo 3", while 0 or no entry gives "Inizia".
  const [label, image] = progress?.completed
    ? (["Rivedi", "refresh-cw"] as const)
    : ([
        progress && progress.stepIndex > 0 ? `Riprendi dal passo ${progress.stepIndex + 1}` : "Inizia",
        "arrow-right",
      ] as const);
  // An attribute holds text, so the flag is written as "true" or "false", and index.ts compares it
  // with "true". A completed path thus asks for a restart, another one does not.
  return html`
    <button type="button" class="button" data-action="tutorial-start" data-id="${id}" data-restart="${String(progress?.completed ?? false)}">
      ${icon(image)}${label}
    </button>`;
}

function pathCard(path: TutorialPath, progress: PathProgress): Markup {
  return html`
    <article class="tutorial-path" data-key="${path.id}">
      ${icon(progress?.completed ? "circle-check" : path.icon)}
      <div>
        <h3>${path.title}</h3>
        <p>${path.description}</p>
        <small>${path.steps.length} passaggi · ${path.estimatedMinutes} min</small>
      </div>
      ${startButton(path, progress)}
    </article>`;
}

/** The paths that the user can choose from; at his first access, the question whether he wants to. */
export function renderTutorialCatalog(): Markup {
  const { session, tutorialCatalogOpen, tutorialFirstAccessPrompt: first } = appState;
  if (!session || !tutorialCatalogOpen) return nothing;
  const paths = availableTutorialPaths();
  const progress = loadTutorialProgress(session.id).paths;
  // Counted over the paths on offer, not over all stored progress, so the figure cannot exceed the
  // total: with four paths, two of them completed, it reads 2/4.
  const completed = paths.filter(({ id }) => progress[id]?.completed).length;
  return html`
    <div id="tutorial-catalog" class="overlay">
      <section class="dialog" role="dialog" aria-modal="true" aria-labelledby="tutorial-catalog-title" tabindex="-1">
        <header class="dialog-head">
          <h2 id="tutorial-catalog-title">${first ? "Vuoi fare un giro guidato?" : "Scegli cosa imparare"}</h2>
          <button type="button" class="icon-button" data-action="tutorial-catalog-close" aria-label="Chiudi tutorial" title="Chiudi">
            ${icon("x")}
          </button>
        </header>
        <div class="dialog-body">
          <p>
            ${
              first
                ? "Puoi iniziare ora oppure continuare a lavorare. La guida non modifica dati e potrai riaprirla dal menu laterale."
                : `Percorsi disponibili per ${sessionRoleTitle()}. Il progresso viene salvato soltanto per questo account.`
            }
          </p>
          <p class="tutorial-summary"><strong>${completed}/${paths.length} completati</strong> <span>${sessionRoleFocus()}</span></p>
          <div class="tutorial-paths">${paths.map((path) => pathCard(path, progress[path.id]))}</div>
          <footer class="form-foot">
            <small>${icon("shield-check")} Nessuna operazione sensibile viene eseguita dal tutorial.</small>
            <button type="button" class="button" data-action="tutorial-catalog-close">
              ${first ? "Continua senza tutorial" : "Chiudi"}
            </button>
          </footer>
        </div>
      </section>
    </div>`;
}

/**
 * All three texts are rendered together. When the user has done his part,
 * handleTutorialInteraction just adds the class "done" to the tour element and draws again after
 * its delay, so the text for that moment must already be in the page.
 */
function statusLines({ interaction }: TutorialStep): Markup {
  return html`
    <div class="tutorial-status" role="status">
      <span class="now">${
        interaction
          ? html`<span class="dot" aria-hidden="true"></span>Completa l’azione evidenziata per proseguire`
          : html`${icon("circle-check")}Passaggio esplicativo`
      }</span>
      <span class="waiting">Sto aspettando che l’elemento sia disponibile. Puoi uscire o saltare questo passaggio.</span>
      <span class="done">${icon("circle-check")}Azione completata. Apro il passaggio successivo…</span>
    </div>`;
}

/** The ring around an element of the page and what there is to say about it. `position.ts` puts both in their places. */
export function renderTutorialTour(): Markup {
  const current = appState.session && currentTutorialStep();
  if (!current) return nothing;
  const { path, step, index } = current;
  const total = path.steps.length;
  // The index counts from 0, hence the added 1: step 3 of 7 gives 42.86, rounded to 43, and the
  // last step gives 100.
  const percent = Math.round(((index + 1) / total) * 100);
  return html`
    <div id="tutorial-tour" data-step="${step.id}">
      <div class="tutorial-ring" hidden></div>
      <section class="tutorial-tooltip" role="dialog" aria-labelledby="tutorial-step-title" tabindex="-1">
        <header>
          <small>${path.title} · ${index + 1} di ${total}</small>
          <button type="button" class="icon-button" data-action="tutorial-exit" aria-label="Esci dal tutorial" title="Esci">${icon("x")}</button>
        </header>
        <progress max="100" value="${percent}" aria-label="Avanzamento">${percent}%</progress>
        <div class="tutorial-text">
          <h3 id="tutorial-step-title">${step.title}</h3>
          <dl>
            <dt>A cosa serve</dt><dd>${step.purpose}</dd>
            <dt>Cosa fare</dt><dd><strong>${step.instruction}</strong></dd>
            <dt>Risultato atteso</dt><dd>${step.result}</dd>
          </dl>
          ${
            step.demoNote &&
            html`<p class="notice warning">${icon("shield-alert")}<span><strong>Esempio protetto</strong> ${step.demoNote}</span></p>`
          }
          ${statusLines(step)}
        </div>
        <footer class="actions">
          <button type="button" class="button" data-action="tutorial-exit">Esci</button>
          <button type="button" class="button" data-action="tutorial-prev" ${index === 0 && "disabled"}>Indietro</button>
          <button type="button" class="button" data-action="tutorial-skip-step">Salta passaggio</button>
          ${
            !step.interaction &&
            html`<button type="button" class="button primary" data-action="tutorial-next">${index + 1 === total ? "Completa" : "Avanti"}</button>`
          }
        </footer>
      </section>
    </div>`;
}
