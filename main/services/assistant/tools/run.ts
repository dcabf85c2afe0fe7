/*
 * Chooses the read tools that suit a question, runs them on the context and shapes what they
 * return for the screen and for a language model. A known intent decides the tools by a table;
 * otherwise the words of the question do. The findings then go two ways: their summaries, replaced
 * where the user's role has no access to the area, become evidence and prompt text, and their
 * actions become a short list of buttons.
 */
import type { AiAction, AiToolEvidence, AreaModule, OperationalIntent, ReadTool } from "../../../../shared/contracts";
import type { AiContext } from "../context";
import { hasModule } from "../roles";
import { anyOf, normalizeQuestion } from "../text";
import { readTools } from "./read-tools";

/** What the tools say to one question. */
interface ToolRun {
  tools: AiToolEvidence[];
  /**
   * Can be shorter than `tools`, since actions with the same view are merged; the two lists must
   * not be paired by position.
   */
  actions: AiAction[];
  /** What the tools say, as a language model reads it. */
  promptContext: string;
}

/**
 * The order within a list matters, because the first tool to point to a view keeps its button. For
 * a "commercialista", `studio_queue` and `document_gaps` both open "studio", so
 * `coda_commercialista` shows only the button of the former.
 */
const toolsByIntent: Record<OperationalIntent, ReadTool[]> = {
  cosa_devo_fare_oggi: ["studio_queue", "tax_deadlines", "document_gaps"],
  fattura_non_inviata: ["invoice_exceptions", "sdi_monitor"],
  stato_sdi: ["sdi_monitor", "invoice_exceptions"],
  fattura_da_registrare: ["invoice_exceptions", "accounting_balance"],
  documento_mancante: ["document_gaps", "studio_queue"],
  f24_da_pagare: ["f24_monitor", "tax_deadlines"],
  f24_senza_quietanza: ["f24_monitor", "document_gaps"],
  movimento_banca_non_riconciliato: ["bank_reconciliation", "accounting_balance"],
  prima_nota_non_quadrata: ["accounting_balance"],
  iva_da_controllare: ["accounting_balance", "tax_deadlines"],
  scadenza_fiscale: ["tax_deadlines", "f24_monitor"],
  ravvedimento_operoso: ["tax_deadlines", "f24_monitor"],
  bilancio_gestionale: ["financial_summary", "accounting_balance"],
  margini_costi_ricavi: ["financial_summary"],
  attivita_kanban: ["studio_queue"],
  richiesta_cliente: ["document_gaps", "studio_queue"],
  coda_commercialista: ["studio_queue", "document_gaps", "tax_deadlines"],
  report_studio: ["financial_summary", "studio_queue"],
  sicurezza_backup: ["core_sync"],
  core_sync: ["core_sync"],
  chiusura_contabile: ["closure_gate", "document_gaps", "accounting_balance"],
  radar_normativo: ["normative_radar", "tax_deadlines"],
  dove_registro_incasso: ["invoice_exceptions", "bank_reconciliation", "accounting_balance"],
  registra_incasso_fattura: ["invoice_exceptions", "bank_reconciliation", "accounting_balance"],
  registra_pagamento_fornitore: ["invoice_exceptions", "bank_reconciliation", "accounting_balance"],
  partite_aperte: ["invoice_exceptions", "bank_reconciliation"],
  fattura_non_visibile_incassi: ["invoice_exceptions", "core_sync"],
  pagamento_parziale: ["invoice_exceptions", "bank_reconciliation"],
  incasso_parziale: ["invoice_exceptions", "bank_reconciliation"],
  prima_nota_incasso: ["invoice_exceptions", "accounting_balance"],
  movimento_banca_riconciliazione: ["bank_reconciliation", "accounting_balance"],
};

/** The words of a question that call for a tool. */
const keywords: [ReadTool, RegExp][] = [
  ["financial_summary", anyOf("ricavi", "costi", "margin…", "ebitda", "bilancio", "conto economico")],
  ["invoice_exceptions", anyOf("fattur…", "nota di credito", "nota di debito")],
  ["sdi_monitor", anyOf("sdi", "scart…", "consegna", "inviat…")],
  ["accounting_balance", anyOf("prima nota", "dare", "avere", "quadratura", "registrazion…")],
  ["tax_deadlines", anyOf("scadenz…", "lipe", "iva annuale", "cu", "770", "inps")],
  ["f24_monitor", anyOf("f24", "quietanza", "codice tributo")],
  ["bank_reconciliation", anyOf("banca", "riconciliazione", "estratto conto")],
  ["studio_queue", anyOf("studio", "commercialista", "attivita", "priorita", "oggi", "kanban")],
  ["document_gaps", anyOf("document…", "allegat…", "mancant…", "richiesta cliente")],
  ["closure_gate", anyOf("chiusura (contabile|mensile|periodo)", "checklist chiusura", "gate chiusura")],
  ["normative_radar", anyOf("radar normativo", "novita (fiscal|normativ)…", "impatto normativo", "cosa cambia")],
  ["core_sync", anyOf("core", "sync", "sincronizzazione", "server", "backup", "sicurezza")],
];

/** What a tool counts lies in one of these areas. */
const areas: { [Tool in ReadTool]?: AreaModule[] } = {
  accounting_balance: ["contabilita"],
  tax_deadlines: ["studio", "iva"],
  f24_monitor: ["cash"],
  bank_reconciliation: ["cash"],
};

/** Closed to the user, what a tool counts would seem to be nothing. */
function summaryFor(tool: ReadTool, summary: string, context: AiContext): string {
  // One open area is enough: `tax_deadlines` is shown to a user with "studio" or "iva". A tool
  // without an entry in `areas` has no restriction, hence the `true`.
  const isOpen = areas[tool]?.some((area) => hasModule(context, area)) ?? true;
  return isOpen ? summary : "Dati non visibili con il tuo ruolo.";
}

/** Counts in the data what a question is about. Without an intent its words decide which tools run. */
export function executeAiReadTools(
  question: string,
  intent: OperationalIntent | undefined,
  context: AiContext,
): ToolRun {
  const { companyId } = context;
  // With an intent the words of the question are not looked at.
  const selected = intent ? toolsByIntent[intent] : toolsByWords(question);
  const results = selected.map((id) => ({ id, ...readTools[id](context) }));
  const tools = results.map(({ id, label, recordCount, summary }) => ({
    id,
    label,
    recordCount,
    summary: summaryFor(id, summary, context),
  }));
  // The prompt text is built from `tools`, after `summaryFor`, so the model reads the same
  // replaced sentence as the user. In the actions "primary" comes before the spread, where a
  // tool's own tone overrides it, and the company after it. With no tools the joined text is empty
  // and `||` puts in the fixed sentence.
  return {
    tools,
    actions: uniqueActions(results.map(({ action }) => ({ tone: "primary", ...action, companyId }))),
    promptContext:
      tools.map(({ id, summary }) => `[${id}] ${summary}`).join("\n") ||
      "Nessuno strumento dati aggiuntivo necessario per questa domanda.",
  };
}

function toolsByWords(question: string): ReadTool[] {
  const text = normalizeQuestion(question);
  const called = keywords.filter(([, words]) => words.test(text));
  // At most four, in the order of `keywords` and not of the question. "Oggi quali scadenze,
  // fatture, F24 e documenti?" calls five tools: `invoice_exceptions`, `tax_deadlines`,
  // `f24_monitor` and `studio_queue` run, `document_gaps` is cut.
  return called.slice(0, 4).map(([id]) => id);
}

/** One button for each view, the first ones. */
export function uniqueActions(actions: AiAction[]): AiAction[] {
  // An action stays if no earlier one has its view. The views studio, cash, studio, tasks, sdi
  // leave studio, cash, tasks: repeats go before the cut to three, so they take no place.
  const isFirst = ({ view }: AiAction, place: number) => actions.findIndex((action) => action.view === view) === place;
  return actions.filter(isFirst).slice(0, 3);
}
