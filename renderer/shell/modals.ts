import type { ModalName } from "../records/names";
import { appState } from "../records/state";
import { facts, renderInfoField } from "../ui/components";
import { html, type Markup, nothing } from "../ui/html";
import { icon } from "../ui/icons";
import { drawSafely, renderErrorBox } from "./guidance";
import { type Arguments, registry } from "./registry";

/** Whether an area offers this modal: a button that opens it is drawn only then. */
export function canOpenModal(name: ModalName): boolean {
  return name in registry.modals;
}

/**
 * Opens a modal with what the opening element says about it, in place of one that is open, or with `data-over` on top of
 * it. What covers the whole window stays beneath.
 */
export function openModal(name: ModalName, data: Arguments = {}): void {
  const modal = registry.modals[name];
  if (!modal) return;
  const layer = data["over"] !== undefined && appState.activeModal ? "upperModal" : "activeModal";
  while (appState.upperModal ?? (layer === "activeModal" && appState.activeModal)) endModal();
  appState.error = undefined;
  appState.notice = undefined;
  appState.notificationOpen = false;
  modal.open?.(data);
  appState[modal.layout === "full" ? "fullModal" : layer] = name;
}

/** Ends the topmost modal. A user who would lose what he typed has been asked before his click came here. */
export function endModal(): void {
  const layer = appState.upperModal ? "upperModal" : appState.activeModal ? "activeModal" : "fullModal";
  const name = appState[layer];
  appState[layer] = undefined;
  if (name) registry.modals[name]?.close?.();
}

export function endAllModals(): void {
  while (appState.activeModal ?? appState.fullModal) endModal();
}

export function renderModals(): Markup {
  const { upperModal, activeModal, fullModal, error } = appState;
  const message = renderErrorBox("modal-error", error);
  return html`
    ${renderModal("full-modal", fullModal)}
    ${renderModal("modal", activeModal, upperModal ? nothing : message)}
    ${renderModal("upper-modal", upperModal, message)}`;
}

function renderModal(id: string, name: ModalName | undefined, message = nothing): Markup {
  const modal = name && registry.modals[name];
  if (!modal) return nothing;
  return html`
    <div id="${id}" class="overlay" data-modal-overlay>
      <section
        id="modal-${name}"
        class="dialog ${modal.layout ?? ""}"
        role="dialog"
        aria-modal="true"
        aria-labelledby="${id}-title"
        tabindex="-1"
      >
        <header class="dialog-head">
          <h2 id="${id}-title">${modal.title()}</h2>
          <button type="button" class="icon-button" data-modal-close aria-label="Chiudi" title="Chiudi">${icon("x")}</button>
        </header>
        <div id="${id}-content" class="dialog-body">${message}${drawSafely(modal.body)}</div>
      </section>
    </div>`;
}

/** Where an export has put its file, and how to get there. */
export function renderExportPathDetail(path: string): Markup {
  return html`${facts(renderInfoField("Percorso", path))}<div class="actions">${fileButtons(path)}</div>`;
}

export function fileButtons(path: string): Markup {
  return html`
    <button type="button" class="button" data-action="open-export" data-path="${path}" title="${path}">Apri file</button>
    <button type="button" class="button" data-action="show-export" data-path="${path}" title="${path}">Apri cartella</button>`;
}
