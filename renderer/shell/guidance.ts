import { messageOf } from "../../shared/text";
import { type UserGuidance, userGuidanceFromError } from "../../shared/user-guidance";
import { appState, NotLoaded } from "../records/state";
import { emptyState } from "../ui/components";
import { type Content, html, type Markup, nothing } from "../ui/html";
import { icon } from "../ui/icons";

function renderGuidanceBody({ title, message, action, code }: UserGuidance): Markup {
  return html`
    <span class="guidance-mark" aria-hidden="true">!</span>
    <div class="guidance-text">
      <strong>${title}</strong>
      <p>${message}</p>
      <p class="guidance-action"><span>Cosa fare ora</span> ${action}</p>
      <small>Riferimento ${code}</small>
    </div>`;
}

function guidanceBox(id: string, failure: string, close: Content): Markup {
  const guidance = userGuidanceFromError(failure);
  return html`<section id="${id}" class="guidance ${guidance.severity}" role="alert">${renderGuidanceBody(guidance)}${close}</section>`;
}

/** A failure that stays as long as its reason does: that of a form until the next attempt. */
export function renderFailure(id: string, failure: string): Markup {
  return guidanceBox(id, failure, undefined);
}

/** The page's last failure, until the user closes it. */
export function renderErrorBox(id: string, failure: string | undefined): Markup {
  if (!failure) return nothing;
  const close = html`
    <button type="button" class="icon-button" data-action="dismiss-error" aria-label="Chiudi errore" title="Chiudi">
      ${icon("x")}
    </button>`;
  return guidanceBox(id, failure, close);
}

/** Without data a screen would say that there is nothing, and propose to enter it again. */
export function renderMissingData(): Markup {
  return emptyState({
    title: "Dati non caricati",
    text: "I dati salvati non sono stati modificati. Riprova tra qualche istante.",
    action: html`<button type="button" class="button primary" data-action="refresh">Ricarica dati</button>`,
  });
}

/** Stands where something is to be shown that is still on its way; the loader sees by it what to fetch first. */
function renderAwaited({ field }: NotLoaded): Markup {
  if (!appState.loading) return renderMissingData();
  return html`<div class="empty" role="status" data-awaits="${field}"><p>Caricamento dei dati in corso...</p></div>`;
}

/**
 * Draws a screen, or a part of one. A part that needs data which are still on their way waits for them by itself; one
 * that fails must not take away the way to the others.
 */
export function drawSafely(draw: () => Markup): Markup {
  try {
    return draw();
  } catch (failure) {
    if (failure instanceof NotLoaded) return renderAwaited(failure);
    console.error(failure);
    return renderFailure("screen-failure", `Questa schermata non puo essere mostrata: ${messageOf(failure)}`);
  }
}
