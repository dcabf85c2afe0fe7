/*
 * Draws what the balance page shows while there is no report: a checklist of journal, fiscal
 * documents and VAT registers. For each source renderSource turns a count of records into a pill
 * and a sentence, followed by a link where the user may open the matching view. The counts come
 * from data already in memory, so nothing is loaded here.
 */
import { activeCompanyMovements } from "../records/active-client";
import { appState } from "../records/state";
import { canOpenView } from "../shell/views";
import { panel, panelBody, pill } from "../ui/components";
import { html, type Markup } from "../ui/html";

/** Without a balance: which of its three sources are there. */
export function renderPreparation(): Markup {
  // The movements are counted through activeCompanyMovements, whereas invoices and VAT rows are
  // counted as they stand in appState. Each link depends on canOpenView, so a user without access
  // to a view still sees the state of its source but gets no button.
  return panel({
    title: "Il prospetto non e ancora disponibile",
    description:
      "Completa le fonti contabili del periodo per generare uno stato patrimoniale e un conto economico attendibili.",
    tools: pill("amber", "preparazione dati"),
    content: panelBody(html`
      <ul class="checklist">
        ${renderSource(
          "Libro giornale",
          activeCompanyMovements().length,
          "movimenti disponibili per la riclassificazione.",
          "Registra o importa almeno un movimento contabile quadrato.",
          canOpenView("accounting") &&
            html`<button type="button" class="button small" data-view="accounting">Apri prima nota</button>`,
        )}
        ${renderSource(
          "Documenti fiscali",
          appState.invoices.length,
          "documenti disponibili; verifica che quelli rilevanti siano registrati.",
          "Carica o crea i documenti attivi e passivi del periodo.",
          canOpenView("invoices") &&
            html`<button type="button" class="button small" data-view="invoices">Apri fatture</button>`,
        )}
        ${renderSource(
          "Registri IVA",
          appState.vatRegisters.length,
          "righe IVA disponibili per il controllo del periodo.",
          "Verifica registri, liquidazioni e periodo IVA prima della chiusura.",
          canOpenView("vat") && html`<button type="button" class="button small" data-view="vat">Apri IVA</button>`,
        )}
      </ul>
      <p class="muted">
        <strong>Dato gestionale, non bilancio civilistico definitivo.</strong>
        La prossima azione consigliata e completare le fonti mancanti e affidare la chiusura al professionista.
      </p>
      ${canOpenView("tasks") && html`<div class="actions"><button type="button" class="button" data-view="tasks">Apri attivita di controllo</button></div>`}`),
  });
}

/**
 * The count decides everything: 12 gives a green pill and "12" in front of the present text, 0
 * gives an amber pill and the missing text alone. It says that records exist, not that they are
 * complete. present must therefore read on from a number, while missing has to be a full sentence.
 */
function renderSource(label: string, count: number, present: string, missing: string, link: Markup | false): Markup {
  return html`
    <li>
      ${count > 0 ? pill("green", "presente") : pill("amber", "da fare")}
      <strong>${label}</strong><small>${count > 0 ? `${count} ${present}` : missing}</small>${link}
    </li>`;
}
