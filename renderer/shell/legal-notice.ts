/*
 * Draws two notices that cover the window, one for the demo and one for the legal documents, and
 * handles the answer to the second. Both are drawn from `appState`: flags there decide whether a
 * notice is shown, and the session supplies the telemetry choice. The legal form carries each
 * acceptance as a checkbox value, which the submit handler takes apart again and sends to the
 * server. The session that comes back is checked for acceptances still pending before the legal
 * notice gives way to the demo notice. A failure stays in `appState` as a message that the next
 * drawing shows inside the form.
 */
import type { LegalDocument } from "../../shared/contracts";
import { counted } from "../../shared/text";
import { isAccepted, pendingRequiredLegalDocuments } from "../records/legal-documents";
import { appState } from "../records/state";
import { pill } from "../ui/components";
import { html, type Markup, nothing } from "../ui/html";
import { type IconName, icon } from "../ui/icons";
import { failureMessage, isNimbraEdition, telvara } from "./bridge";
import { shouldOpenDemoNotice } from "./sign-in";

/**
 * Drawn in this order, one list item for each entry.
 */
const demoPoints: [icon: IconName, title: string, text: string][] = [
  ["flask-conical", "Usa dati dimostrativi", "Non inserire dati reali o documenti riservati durante la prova."],
  [
    "shield-alert",
    "Verifica le operazioni sensibili",
    "Risultati fiscali e contabili richiedono il controllo del professionista.",
  ],
  [
    "message-square-warning",
    "Segnala eventuali anomalie",
    "Indica sezione, operazione eseguita e comportamento riscontrato.",
  ],
];

/**
 * Gives `nothing` while the flag is down, and in the Nimbra edition even when it is up. The flag
 * is set anew after a successful legal acceptance, and the loader lowers it while required
 * documents are pending.
 */
export function renderDemoNotice(): Markup {
  if (!appState.demoNoticeOpen || isNimbraEdition()) return nothing;
  return html`
    <div id="demo-notice" class="overlay blurred">
      <section class="dialog narrow" role="dialog" aria-modal="true" aria-labelledby="demo-title" tabindex="-1">
        <div class="dialog-body notice-page">
          <img src="/assets/brand-logo.png" alt="Telvara" width="44" height="44">
          <p class="eyebrow">VERSIONE DIMOSTRATIVA</p>
          <h2 id="demo-title">Benvenuto nella demo di Telvara</h2>
          <p>
            Questa versione è destinata a prove guidate. Potrebbero essere presenti anomalie funzionali, strutturali o
            grafiche mentre il prodotto viene finalizzato.
          </p>
          <ul class="points">
            ${demoPoints.map(
              ([name, title, text]) => html`<li>${icon(name)}<div><strong>${title}</strong><p>${text}</p></div></li>`,
            )}
          </ul>
          <button type="button" class="button primary large" data-action="demo-notice-ack" autofocus>Ho capito, entra nella demo</button>
        </div>
      </section>
    </div>`;
}

/**
 * Only a required document gets a checkbox; an informative one can be read but sends nothing. The
 * checkbox value joins id and version with "|", and submitting splits it there, so neither may
 * contain that character: "a|b" with version "2" would arrive as document "a", version "b".
 */
function renderLegalDocument(document: LegalDocument): Markup {
  const { id, version, title, required, summary, content, acknowledgementLabel } = document;
  return html`
    <article class="legal-document" data-key="${id}">
      <header>
        <div><strong>${title}</strong><small>Versione ${version}</small></div>
        ${required ? pill(isAccepted(document) ? "green" : "amber", "Obbligatorio") : pill("blue", "Informativo")}
      </header>
      <p>${summary}</p>
      <details><summary>Leggi il documento</summary><div class="legal-text" tabindex="0">${content}</div></details>
      ${
        required &&
        html`
          <label class="check">
            <input type="checkbox" name="legalAcceptance" value="${id}|${version}" required ${isAccepted(document) && "checked"}>
            ${acknowledgementLabel}
          </label>`
      }
    </article>`;
}

export function renderLegalNotice(): Markup {
  const { session, legalNoticeOpen, legalDocuments, legalAcceptanceError } = appState;
  // The session is needed as well as the flag, because the diagnostics checkbox is filled from its
  // privacy preferences.
  if (!session || !legalNoticeOpen) return nothing;
  // With 0 pending the close button appears and the footer speaks of preferences; with 2 there is
  // no close button and the footer counts two documents.
  const pending = pendingRequiredLegalDocuments().length;
  return html`
    <div id="legal-notice" class="overlay blurred">
      <section class="dialog" role="dialog" aria-modal="true" aria-labelledby="legal-title" tabindex="-1">
        <header class="dialog-head">
          <div>
            <p class="eyebrow">PRIVACY E CONDIZIONI</p>
            <h2 id="legal-title">Controlla i documenti prima di continuare</h2>
            <p>Le accettazioni sono registrate per documento e versione. I consensi facoltativi restano separati.</p>
          </div>
          ${
            pending === 0 &&
            html`
              <button type="button" class="icon-button" data-action="close-legal" aria-label="Chiudi" title="Chiudi">
                ${icon("x")}
              </button>`
          }
        </header>
        <form id="legal-acceptance" class="dialog-form" data-form="legal-acceptance">
          <div class="dialog-body">
            ${legalDocuments.map(renderLegalDocument)}
            <label class="check legal-document">
              <input
                type="checkbox"
                name="telemetryEnabled"
                value="1"
                ${session.privacyPreferences.telemetryEnabled && "checked"}
              >
              <span>
                <strong>Diagnostica facoltativa</strong>
                <small>
                  Invia soltanto eventi tecnici e prestazioni per migliorare il prodotto. Nessun documento contabile o
                  fiscale. Puoi cambiare scelta in Sicurezza.
                </small>
              </span>
            </label>
            ${
              legalAcceptanceError &&
              html`
                <div id="legal-error" class="notice danger" role="alert">
                  <div>
                    <strong>Salvataggio non completato</strong>
                    <p>${legalAcceptanceError}</p>
                    <p>
                      Le selezioni sono state conservate. Controlla la connessione e premi nuovamente Salva e continua.
                    </p>
                  </div>
                </div>`
            }
          </div>
          <footer class="dialog-foot">
            <p>
              ${
                pending > 0
                  ? `${counted(pending, "documento obbligatorio", "documenti obbligatori")} da accettare.`
                  : "Puoi aggiornare le preferenze in qualsiasi momento."
              }
            </p>
            <button class="button primary">Salva e continua</button>
          </footer>
        </form>
      </section>
    </div>`;
}

/** It stays as long as something must still be accepted. */
export function closeLegalNotice(): void {
  // With one document pending the flag becomes true, even if it was false before; only a count of
  // 0 closes the notice.
  appState.legalNoticeOpen = pendingRequiredLegalDocuments().length > 0;
}

/**
 * A failed request doesn't reject: it ends as a message in `appState`, with the notice still open.
 */
export async function submitLegalAcceptance(form: HTMLFormElement): Promise<void> {
  // `FormData` leaves out unchecked boxes, so only ticked documents are sent, and an unticked
  // diagnostics box reads as null, which becomes false.
  const fields = new FormData(form);
  const acceptances = fields.getAll("legalAcceptance").map((accepted) => {
    const [documentId = "", version = ""] = String(accepted).split("|");
    return { documentId, version };
  });
  // Cleared before the request, or the message of an earlier attempt would outlast a success.
  appState.legalAcceptanceError = undefined;
  try {
    const telemetryEnabled = fields.get("telemetryEnabled") === "1";
    // The new session is stored before the count below, and it stays even if that count makes the
    // attempt fail.
    appState.session = await telvara.command("legal.accept", { acceptances, telemetryEnabled });
    const missing = pendingRequiredLegalDocuments().length;
    if (missing > 0) {
      const unconfirmed = counted(missing, "accettazione obbligatoria", "accettazioni obbligatorie");
      // Caught just below, so an incomplete confirmation is shown like a failed request and the
      // notice stays open.
      throw new Error(`Il server non ha confermato ${unconfirmed}. Riprova tra pochi secondi.`);
    }
    appState.legalNoticeOpen = false;
    // Decided only once nothing is pending, so the demo notice follows the legal one.
    appState.demoNoticeOpen = shouldOpenDemoNotice();
  } catch (failure) {
    // An empty message, which the loader treats as the end of the session, draws no error box.
    appState.legalAcceptanceError = failureMessage(failure);
  }
}
