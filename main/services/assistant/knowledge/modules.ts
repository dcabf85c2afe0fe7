import type { KnowledgeModule, OperationalIntent } from "../../../../shared/contracts";
import { ascending } from "../../../../shared/lists";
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

/** The words that lead to a module. Where responsibility ends is told with every other. */
const moduleKeywords: Record<Exclude<KnowledgeModule, "limiti-responsabilita">, string[]> = {
  fatture: [
    "fattura",
    "fatture",
    "documento elettronico",
    "nota di credito",
    "nota di debito",
    "td01",
    "td04",
    "td05",
    "pdf fattura",
    "xml fattura",
    "anagrafica cliente",
    "fornitore",
  ],
  sdi: [
    "sdi",
    "sistema di interscambio",
    "scarto",
    "scartata",
    "consegna",
    "consegnata",
    "mancata consegna",
    "ricevuta sdi",
    "invio fattura",
    "in coda",
  ],
  pec: [
    "pec",
    "posta elettronica certificata",
    "ricevuta di accettazione",
    "ricevuta di consegna",
    "mancata consegna",
    "messaggio certificato",
    "casella certificata",
  ],
  f24: ["f24", "codice tributo", "quietanza", "delega di pagamento", "compensazione", "versamento", "addebito fiscale"],
  banca: [
    "banca",
    "estratto conto",
    "riconciliazione",
    "movimento bancario",
    "contabile bancaria",
    "incasso",
    "pagamento",
    "saldo conto",
    "tesoreria",
  ],
  "prima-nota": [
    "prima nota",
    "dare",
    "avere",
    "partita doppia",
    "movimento contabile",
    "registrazione contabile",
    "libro giornale",
    "piano dei conti",
    "causale contabile",
  ],
  iva: [
    "iva",
    "liquidazione",
    "registro vendite",
    "registro acquisti",
    "corrispettivi",
    "lipe",
    "detraibile",
    "pro rata",
    "reverse charge",
    "split payment",
  ],
  ravvedimento: [
    "ravvedimento",
    "tardivo versamento",
    "omesso versamento",
    "sanzione ridotta",
    "interessi legali",
    "violazione tributaria",
  ],
  bilancio: [
    "bilancio",
    "conto economico",
    "stato patrimoniale",
    "margine",
    "costi e ricavi",
    "ebitda",
    "roi",
    "ros",
    "cash flow",
    "budget",
    "forecast",
    "aging",
    "rateo",
    "risconto",
    "ammortamento",
  ],
  automazioni: [
    "regola automatica",
    "regole automatiche",
    "automazione",
    "automazioni",
    "classificazione automatica",
    "conto automatico",
    "centro di costo automatico",
    "centro di ricavo automatico",
    "commessa automatica",
    "parole chiave",
    "confidenza",
  ],
  kanban: [
    "kanban",
    "bacheca",
    "scheda attivita",
    "checklist",
    "assegnatario",
    "attivita da fare",
    "promemoria",
    "commento attivita",
  ],
  studio: [
    "studio",
    "commercialista",
    "contabile",
    "portafoglio clienti",
    "cliente studio",
    "richiesta cliente",
    "revisione documenti",
    "collaboratore",
    "carico di lavoro",
    "report cliente",
    "chiusura mese",
    "chiusura mensile",
  ],
  "radar-normativo": [
    "radar normativo",
    "novita fiscale",
    "aggiornamento normativo",
    "impatto normativo",
    "fonte ufficiale",
    "scadenza fiscale",
    "presa in carico",
    "adempimento",
  ],
  core: [
    "core",
    "sincronizzazione",
    "sync",
    "coda tecnica",
    "retry",
    "gateway",
    "server centrale",
    "integrita dati",
    "servizio offline",
  ],
  sicurezza: [
    "sicurezza",
    "backup",
    "ripristino",
    "cifratura",
    "mfa",
    "pin",
    "accesso fallito",
    "audit log",
    "conservazione",
    "archivio documentale",
  ],
};

/** The modules that a question speaks of, the best first. */
export function selectKnowledgeModules(question: string, intent?: OperationalIntent): KnowledgeModule[] {
  if (intent) return modulesByIntent[intent];
  const text = normalizeQuestion(question);
  const found = (Object.entries(moduleKeywords) as [KnowledgeModule, string[]][])
    .map(([module, keywords]) => ({ module, score: scoreOf(keywords, text) }))
    .filter(({ score }) => score > 0)
    .sort(
      ascending(
        ({ score }) => -score,
        ({ module }) => module,
      ),
    )
    .slice(0, 3);
  return found.length > 0 ? [...found.map(({ module }) => module), "limiti-responsabilita"] : [];
}

/** A phrase says more than a word. */
function scoreOf(keywords: string[], text: string): number {
  return keywords
    .filter((keyword) => holdsPhrase(text, keyword))
    .reduce((sum, keyword) => sum + (keyword.includes(" ") ? 4 : 2), 0);
}
