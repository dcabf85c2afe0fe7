import { descending } from "../../../../shared/lists";
import { officialPages } from "../../../../shared/official-pages";
import { holdsPhrase, normalizeQuestion } from "../text";

/** A page of a public body or a rule of the house on which answers rest. */
export interface Source {
  id: string;
  title: string;
  /** "Telvara" for a rule of the house, whose address leads nowhere. */
  authority: string;
  url: string;
  /** When the source itself last changed, and when it was last looked at. */
  updatedAt: string;
  verifiedAt: string;
}

export interface FiscalKnowledgeSource extends Source {
  tags: string[];
  /** What the source settles. Its longer words help to find it: whoever rewrites it changes what is found. */
  summary: string;
}

/** To be raised with every revision of the table. */
export const fiscalKnowledgeVersion = "2026.07.21.2";

const taxCodes = "https://www1.agenziaentrate.gov.it/servizi/codici/ricerca/index.php";
const telematicServices = "https://telematici.agenziaentrate.gov.it/Main/index.jsp";

/** In the order that settles ties. */
export const fiscalKnowledgeBase: readonly FiscalKnowledgeSource[] = [
  {
    id: "FPA-FORMATO-001",
    title: "Formato FatturaPA e documentazione tecnica",
    authority: "FatturaPA",
    url: "https://www.fatturapa.gov.it/it/norme-e-regole/documentazione-fattura-elettronica/formato-fatturapa/",
    updatedAt: "2026-06-22",
    verifiedAt: "2026-07-20",
    tags: ["fatturapa", "xml", "xsd", "sdi", "fattura elettronica"],
    summary:
      "Riferimento operativo per la struttura XML FatturaPA: tipo documento, dati di trasmissione, dati generali, beni e servizi, riepiloghi IVA, pagamenti.",
  },
  {
    id: "ADE-FE-001",
    title: "Agenzia Entrate - Fatturazione elettronica",
    authority: "Agenzia Entrate",
    url: "https://www.agenziaentrate.gov.it/portale/web/guest/aree-tematiche/fatturazione-elettronica",
    updatedAt: "2026-06-25",
    verifiedAt: "2026-07-20",
    tags: [
      "fattura elettronica",
      "sdi",
      "ricevute",
      "scarto",
      "conservazione",
      "agenzia entrate",
      "fatture e corrispettivi",
    ],
    summary:
      "Pagina istituzionale di Agenzia Entrate sulla fatturazione elettronica: accesso a informazioni operative, servizi, trasmissione, ricezione, consultazione e gestione dei documenti elettronici.",
  },
  {
    id: "ADE-FE-GUIDA-001",
    title: "Agenzia Entrate - Guida alla fatturazione elettronica",
    authority: "Agenzia Entrate",
    url: "https://www.agenziaentrate.gov.it/portale/web/guest/aree-tematiche/fatturazione-elettronica/guida-fatturazione-elettronica",
    updatedAt: "2026-06-25",
    verifiedAt: "2026-07-20",
    tags: [
      "guida fatturazione elettronica",
      "fattura elettronica",
      "sdi",
      "emissione",
      "ricezione",
      "consultazione",
      "conservazione",
      "consumatore finale",
    ],
    summary:
      "Guida istituzionale per spiegare flusso e operativita della fatturazione elettronica: quando emettere, come trasmettere tramite SDI, come gestire ricezione, consultazione e conservazione.",
  },
  {
    id: "ADE-FE-COMPILAZIONE-2024",
    title: "Agenzia Entrate - Guida compilazione fatture elettroniche ed esterometro, versione 1.9",
    authority: "Agenzia Entrate",
    url: "https://www.agenziaentrate.gov.it/portale/documents/20143/451259/Guida_compilazione-FE-Esterometro-V_1.9_2024-03-05.pdf/67fe4c2d-1174-e8de-f1ee-cea77b7f5203",
    updatedAt: "2024-03-05",
    verifiedAt: "2026-07-21",
    tags: [
      "guida compilazione",
      "fattura elettronica",
      "esterometro",
      "tipo documento",
      "td01",
      "td04",
      "td05",
      "td16",
      "td17",
      "td18",
      "td19",
      "td20",
      "td21",
      "td22",
      "td23",
      "td26",
      "td28",
      "natura iva",
      "reverse charge",
      "split payment",
      "integrazione",
      "autofattura",
      "nota di credito",
      "nota di debito",
    ],
    summary:
      "Guida ufficiale, versione 1.9, su tipi documento, nature IVA, reverse charge interno, acquisti esteri, note di variazione, integrazioni e autofatture.",
  },
  {
    id: "AGID-PEC-001",
    title: "AgID - Posta elettronica certificata",
    authority: "AgID",
    url: "https://www.agid.gov.it/it/piattaforme/posta-elettronica-certificata",
    updatedAt: "2026-07-21",
    verifiedAt: "2026-07-21",
    tags: [
      "pec",
      "posta elettronica certificata",
      "ricevuta accettazione",
      "ricevuta consegna",
      "mancata consegna",
      "messaggio certificato",
      "opponibile ai terzi",
    ],
    summary:
      "La PEC attesta invio e consegna tramite le ricevute del gestore. La prova va valutata leggendo messaggio, ricevuta di accettazione, ricevuta di consegna o mancata consegna e relativi allegati.",
  },
  {
    id: "AGID-DOC-CONS-001",
    title: "AgID - Linee guida sul documento informatico",
    authority: "AgID",
    url: "https://www.agid.gov.it/sites/agid/files/2024-06/Linee_guida_sul_documento_informatico.pdf",
    updatedAt: "2024-06-27",
    verifiedAt: "2026-07-21",
    tags: [
      "documento informatico",
      "conservazione",
      "conservazione a norma",
      "backup",
      "archivio",
      "metadati",
      "integrita",
      "immodificabilita",
    ],
    summary:
      "Le linee guida disciplinano formazione, gestione e conservazione dei documenti informatici. Un backup operativo protegge la disponibilita, ma da solo non sostituisce un processo di conservazione conforme.",
  },
  {
    id: "ADE-F24-ONLINE-001",
    title: "Agenzia Entrate - Servizi telematici F24",
    authority: "Agenzia Entrate",
    url: telematicServices,
    updatedAt: "2026-07-21",
    verifiedAt: "2026-07-21",
    tags: [
      "f24",
      "f24 web",
      "versamento",
      "addebito",
      "quietanza",
      "ricevuta",
      "compensazione",
      "saldo zero",
      "codice tributo",
    ],
    summary:
      "I servizi telematici consentono predisposizione e trasmissione dei modelli F24. Un modello preparato o trasmesso non va confuso con un pagamento confermato: occorrono esito, quietanza o ricevuta di addebito.",
  },
  {
    id: "IVA-DPR633-001",
    title: "DPR 633/1972 - IVA",
    authority: "Normattiva",
    url: "https://www.normattiva.it/uri-res/N2Ls?urn:nir:presidente.repubblica:decreto:1972-10-26;633",
    updatedAt: "2026-05-22",
    verifiedAt: "2026-07-21",
    tags: [
      "iva",
      "registri iva",
      "liquidazione",
      "detrazione",
      "fatturazione",
      "split payment",
      "esigibilita",
      "reverse charge",
    ],
    summary:
      "Base normativa IVA: presupposti, fatturazione, registrazione, detrazione, liquidazione e controlli. Le valutazioni operative devono sempre essere confermate sul testo vigente.",
  },
  {
    id: "ADE-LIPE-Q1-2026",
    title: "Agenzia Entrate - Scadenza LIPE primo trimestre 2026",
    authority: "Agenzia Entrate",
    url: officialPages.deadlinesOfJune2026,
    updatedAt: "2026-06-01",
    verifiedAt: "2026-07-21",
    tags: ["lipe", "liquidazioni periodiche", "comunicazione iva", "primo trimestre 2026", "scadenza iva"],
    summary:
      "Scadenzario istituzionale degli adempimenti del 1 giugno 2026, compresa la comunicazione delle liquidazioni periodiche IVA del primo trimestre 2026.",
  },
  {
    id: "TU-SANZIONI-RAVV-2026",
    title: "D.Lgs. 173/2024 - Testo unico sanzioni tributarie, articolo 14 Ravvedimento (dal 1/1/27)",
    authority: "Normattiva",
    url: "https://www.normattiva.it/uri-res/N2Ls?urn:nir:stato:decreto.legislativo:2024-11-05;173",
    updatedAt: "2025-12-31",
    verifiedAt: "2026-07-21",
    tags: [
      "ravvedimento",
      "sanzione",
      "omesso versamento",
      "tardivo versamento",
      "atto notificato",
      "controllo",
      "articolo 14",
      "decreto 173",
    ],
    summary:
      "Dal 1 gennaio 2027 il riferimento sistematico del ravvedimento e l'articolo 14 del Testo unico sanzioni tributarie; fino al 2026 vale l'art. 13 del D.Lgs. 472/1997. La riduzione dipende da data della violazione e fase del controllo.",
  },
  {
    id: "RIFORMA-SANZIONI-2024",
    title: "D.Lgs. 87/2024 - Revisione del sistema sanzionatorio tributario",
    authority: "Normattiva",
    url: "https://www.normattiva.it/uri-res/N2Ls?urn:nir:stato:decreto.legislativo:2024-06-14;87~art5",
    updatedAt: "2024-06-28",
    verifiedAt: "2026-07-21",
    tags: [
      "ravvedimento",
      "sanzione 25",
      "sanzione 12,5",
      "violazione dal 1 settembre 2024",
      "riforma sanzioni",
      "decreto 87",
    ],
    summary:
      "La riforma si applica alle violazioni commesse dal 1 settembre 2024 e modifica sanzioni base e scansione delle riduzioni da ravvedimento.",
  },
  {
    id: "GU-INTERESSI-LEGALI-2026",
    title: "MEF - Saggio degli interessi legali per il 2026",
    authority: "Gazzetta Ufficiale",
    url: "https://www.gazzettaufficiale.it/eli/id/2025/12/13/25A06705/sg",
    updatedAt: "2025-12-13",
    verifiedAt: "2026-07-21",
    tags: ["interessi legali", "tasso legale", "1,60", "1.6", "ravvedimento 2026"],
    summary: "Il saggio degli interessi legali e fissato all'1,60% annuo dal 1 gennaio 2026.",
  },
  {
    id: "ADE-CODICI-RAVV-IVA",
    title: "Agenzia Entrate - Codici tributo per ravvedimento IVA",
    authority: "Agenzia Entrate",
    url: taxCodes,
    updatedAt: "2026-07-21",
    verifiedAt: "2026-07-21",
    tags: ["ravvedimento iva", "codice 8904", "codice 1991", "f24 iva", "sanzione iva", "interessi iva"],
    summary:
      "La ricerca guidata ufficiale, per il ravvedimento IVA, espone il codice 8904 per la sanzione e 1991 per gli interessi.",
  },
  {
    id: "ADE-CODICI-RAVV-RITENUTE",
    title: "Agenzia Entrate - Codici sanzione per ravvedimento ritenute",
    authority: "Agenzia Entrate",
    url: taxCodes,
    updatedAt: "2026-07-21",
    verifiedAt: "2026-07-21",
    tags: [
      "ravvedimento ritenute",
      "ritenute",
      "codice 8947",
      "codice 8948",
      "codice 8949",
      "lavoro autonomo",
      "lavoro dipendente",
      "redditi capitale",
    ],
    summary:
      "La scelta del codice sanzione dipende dalla categoria di ritenuta: 8947 dipendenti e assimilati, 8948 autonomi e provvigioni, 8949 redditi di capitale.",
  },
  {
    id: "INPS-ART-COM-2026",
    title: "INPS circolare 14/2026 - Contributi artigiani e commercianti",
    authority: "INPS",
    url: "https://www.inps.it/it/it/inps-comunica/atti/circolari-messaggi-e-normativa/dettaglio.circolari-e-messaggi.2026.02.circolare-numero-14-del-09-02-2026_15162.html",
    updatedAt: "2026-02-09",
    verifiedAt: "2026-07-21",
    tags: [
      "inps",
      "artigiani",
      "commercianti",
      "minimale",
      "contributi fissi",
      "18 maggio",
      "20 agosto",
      "16 novembre",
      "16 febbraio",
    ],
    summary:
      "Per il 2026 definisce aliquote, minimale di reddito di 18.808 euro, contributi minimi e le quattro scadenze dei contributi sul minimale.",
  },
  {
    id: "INPS-QUADRO-RR-2026",
    title: "INPS circolare 62/2026 - Quadro RR, saldo e acconti",
    authority: "INPS",
    url: "https://www.inps.it/content/dam/inps-site/it/scorporati/circolari-e-messaggi/2026/05/Circolare_15271/Allegati/16793_Circolare-numero-62-del-27-05-2026.pdf",
    updatedAt: "2026-05-27",
    verifiedAt: "2026-07-21",
    tags: [
      "quadro rr",
      "saldo inps",
      "acconto inps",
      "gestione separata",
      "30 giugno 2026",
      "30 luglio 2026",
      "30 novembre 2026",
    ],
    summary:
      "Istruzioni 2026 per il quadro RR: saldo 2025 e primo acconto 2026 entro il 30 giugno, percorso differito o rateale ove previsto, secondo acconto entro il 30 novembre.",
  },
  {
    id: "IVA-REGISTRI-002",
    title: "Registri IVA, liquidazioni e controlli periodo",
    authority: "Agenzia Entrate",
    url: taxCodes,
    updatedAt: "2026-06-25",
    verifiedAt: "2026-07-21",
    tags: ["registri iva", "liquidazione iva", "iva a debito", "iva a credito", "detrazione", "corrispettivi"],
    summary:
      "Metodo operativo: separare IVA vendite e corrispettivi da IVA acquisti, riconciliare fatture e prima nota, verificare la detraibilita, chiudere il periodo solo a quadratura fatta.",
  },
  {
    id: "F24-TRIBUTI-001",
    title: "Modello F24 e versamenti tributari",
    authority: "Agenzia Entrate",
    url: telematicServices,
    updatedAt: "2026-07-21",
    verifiedAt: "2026-07-21",
    tags: [
      "f24",
      "f24 web",
      "codice tributo",
      "versamento",
      "iva",
      "ritenute",
      "compensazione",
      "quietanza",
      "addebito",
    ],
    summary:
      "Gli F24 e le compensazioni richiedono periodo, codice tributo, importo, coordinate di addebito e collegamento al debito fiscale. Preparazione, trasmissione, addebito e quietanza sono stati distinti; ritenute, compensazioni e ravvedimenti vanno a verifica professionale.",
  },
  {
    id: "TUIR-DEDUCIBILITA-001",
    title: "Principi fiscali su costi, deducibilita e competenza",
    authority: "Normattiva",
    url: "https://www.normattiva.it/",
    updatedAt: "2026-06-25",
    verifiedAt: "2026-07-21",
    tags: ["deducibile", "detraibile", "competenza", "costo", "ricavo", "cespite", "ammortamento"],
    summary:
      "Le classificazioni su deducibilita, competenza, cespiti e ammortamenti non devono essere chiuse dall'AI se il caso non e ordinario o mancano documenti di supporto.",
  },
  {
    id: "BILANCIO-CC-OIC-001",
    title: "Bilancio civilistico e principi contabili OIC",
    authority: "OIC",
    url: "https://www.fondazioneoic.eu/",
    updatedAt: "2026-07-16",
    verifiedAt: "2026-07-21",
    tags: [
      "bilancio",
      "conto economico",
      "stato patrimoniale",
      "ratei",
      "risconti",
      "competenza",
      "crediti",
      "debiti",
      "costo ammortizzato",
      "cespiti",
      "ammortamento",
      "rendiconto finanziario",
      "cash flow",
      "aging",
      "scaduto clienti",
      "scaduto fornitori",
    ],
    summary:
      "Riferimento professionale per classificazione, competenza economica, schemi di bilancio, valutazioni e informativa.",
  },
  {
    id: "TLR-PARTITA-DOPPIA-001",
    title: "Regole interne Telvara per partita doppia",
    authority: "Telvara",
    url: "local://telvara/double-entry",
    updatedAt: "2026-06-25",
    verifiedAt: "2026-07-20",
    tags: ["partita doppia", "dare", "avere", "prima nota", "piano dei conti", "quadratura"],
    summary:
      "Ogni movimento deve essere bilanciato, usare conti presenti nel piano e mantenere la traccia tra documento, prima nota, IVA, controllo di gestione e audit log.",
  },
  {
    id: "TLR-ESCALATION-001",
    title: "Regole interne Telvara per escalation al professionista",
    authority: "Telvara",
    url: "local://telvara/professional-escalation",
    updatedAt: "2026-06-25",
    verifiedAt: "2026-07-20",
    tags: [
      "commercialista",
      "rosso",
      "giallo",
      "reverse charge",
      "split payment",
      "estero",
      "ritenuta",
      "nota di credito",
    ],
    summary:
      "L'AI puo gestire i casi ordinari e preparare checklist; deve rimandare al commercialista reverse charge, split payment, estero, ritenute, cespiti, note di credito complesse, ravvedimenti, accertamenti e casi societari straordinari.",
  },
  {
    id: "TLR-CONTROLLO-001",
    title: "Metodo gestionale Telvara",
    authority: "Telvara",
    url: "local://telvara/management-control",
    updatedAt: "2026-06-22",
    verifiedAt: "2026-07-20",
    tags: [
      "controllo gestione",
      "margine",
      "budget",
      "cash flow",
      "centri costo",
      "forecast",
      "aging",
      "scaduto clienti",
      "scaduto fornitori",
      "tesoreria",
    ],
    summary:
      "Metodo interno: ogni riga economica deve essere tracciata su conto, centro, progetto e periodo; l'AI deve distinguere dati consuntivi, dati mancanti, stime e azioni consigliate.",
  },
];

/** What a question must say to find a source, and what each word is worth. */
const searchTerms = fiscalKnowledgeBase.map((source) => ({
  source,
  terms: [
    ...source.tags.map((tag): Term => [tag, 5]),
    ...longWords(source.title, 4).map((word): Term => [word, 2]),
    ...longWords(source.summary, 6).map((word): Term => [word, 1]),
  ],
}));

type Term = [phrase: string, points: number];

function longWords(text: string, letters: number): string[] {
  return normalizeQuestion(text)
    .split(" ")
    .filter((word) => word.length >= letters);
}

/** For a question that no source fits. */
const generalRules = fiscalKnowledgeBase.filter(({ id }) => ["TLR-ESCALATION-001", "TLR-CONTROLLO-001"].includes(id));

/** The four sources that fit a question best. */
export function selectFiscalKnowledge(question: string): FiscalKnowledgeSource[] {
  const text = normalizeQuestion(question);
  const found = searchTerms
    .map(({ source, terms }) => ({
      source,
      score: terms.reduce((sum, [phrase, points]) => sum + (holdsPhrase(text, phrase) ? points : 0), 0),
    }))
    .filter(({ score }) => score > 0)
    .sort(descending(({ score }) => score))
    .slice(0, 4);
  return found.length > 0 ? found.map(({ source }) => source) : generalRules;
}

/** The sources as a language model is told of them. */
export function formatKnowledgeReferences(sources: readonly Source[]): string {
  return sources
    .map(
      ({ id, title, authority, updatedAt, verifiedAt, url }) =>
        `[${id}] ${title} (${authority}), fonte aggiornata ${updatedAt}, verificata ${verifiedAt} - ${url}`,
    )
    .join("\n");
}
