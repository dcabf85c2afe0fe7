/*
 * Picks which knowledge modules an answer draws on. A recognised intent is looked up in a fixed
 * table; otherwise the question is normalized and scored against the keyword lists in a text
 * resource. Both ways return module names in order of relevance, but only the second reads a file
 * and can come back empty. The order in the table is written by hand, while scored modules are
 * sorted by points.
 */
import type { KnowledgeModule, OperationalIntent } from "../../../../shared/contracts";
import { ascending } from "../../../../shared/lists";
import { type Installation, readResource } from "../resources";
import { holdsPhrase, normalizeQuestion } from "../text";

/** What an everyday question needs, however it is worded. */
const modulesByIntent: Record<OperationalIntent, KnowledgeModule[]> = {
  cosa_devo_fare_oggi: ["studio", "kanban", "limiti-responsabilita"],
  fattura_non_inviata: ["fatture", "sdi", "limiti-responsabilita"],
  stato_sdi: ["sdi", "fatture", "limiti-responsabilita"],
  fattura_da_registrare: ["fatture", "prima-nota", "limiti-responsabilita"],
  documento_mancante: ["studio", "fatture", "sicurezza"],
  f24_da_pagare: ["f24", "limiti-responsabilita"],
  f24_senza_quietanza: ["f24", "sicurezza", "limiti-responsabilita"],
  movimento_banca_non_riconciliato: ["banca", "prima-nota", "limiti-responsabilita"],
  prima_nota_non_quadrata: ["prima-nota", "limiti-responsabilita"],
  iva_da_controllare: ["iva", "prima-nota", "limiti-responsabilita"],
  scadenza_fiscale: ["studio", "iva", "f24", "limiti-responsabilita"],
  ravvedimento_operoso: ["ravvedimento", "f24", "limiti-responsabilita"],
  bilancio_gestionale: ["bilancio", "prima-nota", "limiti-responsabilita"],
  margini_costi_ricavi: ["bilancio", "banca", "limiti-responsabilita"],
  attivita_kanban: ["kanban", "studio"],
  richiesta_cliente: ["studio", "kanban", "sicurezza"],
  coda_commercialista: ["studio", "kanban", "limiti-responsabilita"],
  report_studio: ["studio", "bilancio", "limiti-responsabilita"],
  chiusura_contabile: ["studio", "prima-nota", "iva", "bilancio", "limiti-responsabilita"],
  radar_normativo: ["radar-normativo", "studio", "iva", "f24", "limiti-responsabilita"],
  sicurezza_backup: ["sicurezza", "core", "limiti-responsabilita"],
  core_sync: ["core", "sicurezza", "limiti-responsabilita"],
  dove_registro_incasso: ["prima-nota", "banca", "fatture", "limiti-responsabilita"],
  registra_incasso_fattura: ["fatture", "prima-nota", "banca", "limiti-responsabilita"],
  registra_pagamento_fornitore: ["fatture", "prima-nota", "banca", "limiti-responsabilita"],
  partite_aperte: ["fatture", "banca", "prima-nota", "limiti-responsabilita"],
  fattura_non_visibile_incassi: ["fatture", "prima-nota", "core", "limiti-responsabilita"],
  pagamento_parziale: ["fatture", "banca", "prima-nota", "limiti-responsabilita"],
  incasso_parziale: ["fatture", "banca", "prima-nota", "limiti-responsabilita"],
  prima_nota_incasso: ["prima-nota", "fatture", "banca", "limiti-responsabilita"],
  movimento_banca_riconciliazione: ["banca", "prima-nota", "limiti-responsabilita"],
};

/** The modules that a question speaks of, the best first. */
export async function selectKnowledgeModules(
  question: string,
  installation: Installation,
  intent?: OperationalIntent,
): Promise<KnowledgeModule[]> {
  // A known intent settles the choice, so the question's wording is ignored and no resource is
  // read. The array is the table's own, not a copy: changing it would change later answers too.
  if (intent) return modulesByIntent[intent];
  const text = normalizeQuestion(question);
  // The first line of the resource is dropped, and runs of line breaks count as one, so blank
  // lines between entries do no harm.
  const [, ...lines] = (await readResource("ai-knowledge/modules.txt", installation)).trim().split(/\n+/);
  // Each line reads "module: keyword / keyword". Modules without a hit fall out before the cut to
  // three, and equal scores are ordered by module name, so the result does not depend on the order
  // of lines in the file.
  const found = lines
    .map((line) => line.split(": ") as [KnowledgeModule, string])
    .map(([module, keywords]) => ({ module, score: scoreOf(keywords.split(" / "), text) }))
    .filter(({ score }) => score > 0)
    .sort(
      ascending(
        ({ score }) => -score,
        ({ module }) => module,
      ),
    )
    .slice(0, 3);
  // The limits of responsibility come on top of the three best, which makes four at most. They are
  // not added when nothing matched, so an empty list still means that no module fits.
  return found.length > 0 ? [...found.map(({ module }) => module), "limiti-responsabilita"] : [];
}

/** A phrase says more than a word. */
function scoreOf(keywords: string[], text: string): number {
  // A keyword counts once, however often the question repeats it. One keyword with a space and one
  // without give 4 + 2 = 6; two single words give 4, the same as one phrase.
  return keywords
    .filter((keyword) => holdsPhrase(text, keyword))
    .reduce((sum, keyword) => sum + (keyword.includes(" ") ? 4 : 2), 0);
}
