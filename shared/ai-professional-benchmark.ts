/** A question of the kind that a professional asks, and the sources of which one has to come up for it. */
interface ReferenceCase {
  /**
   * Names one case, and no two entries of the list below share an id. The type is a plain string,
   * so the compiler would accept a duplicate: look for the highest number of a prefix before
   * adding to it. The numbers say nothing about position, since CONT-08 stands after SEC-03 and
   * FE-08 closes the list. The prefix isn't the area's name either: FE goes with "fatturapa", RAV
   * with "ravvedimento", INPS with "previdenza" and SEC with "sicurezza", so the one can't be
   * worked out from the other by cutting the string.
   */
  id: string;
  /**
   * A closed set, so a misspelt area fails to compile and a new one has to be added here before a
   * case can use it. The compiler doesn't ask for a case in each area: removing the last case of
   * one would leave it untested without any error. The area describes the question and doesn't
   * limit its sources: "IVA-DPR633-001" is accepted for FE-04 in "fatturapa", for IVA-01 in "iva"
   * and for CONT-01 in "contabilita".
   */
  area:
    | "fatturapa"
    | "iva"
    | "ravvedimento"
    | "previdenza"
    | "contabilita"
    | "gestione"
    | "studio"
    | "pec"
    | "f24"
    | "sicurezza";
  /**
   * Worded in Italian as a user would put it, and the wording is part of the test: a rephrased
   * question may bring up other sources, so results from before and after such a change can't be
   * compared. Some questions are tied to a year, and then the expected source often is too. IVA-04
   * asks for the first quarter of 2026 and expects "ADE-LIPE-Q1-2026"; moving such a question to
   * another year means changing both fields together. A question also has to stay within the
   * length that the assistant accepts, 2000 characters.
   */
  question: string;
  /**
   * Alternatives, not a full list to be found: one match is enough, and the order carries no rank.
   * RAV-01 names four sources and is met by "GU-INTERESSI-LEGALI-2026" alone, while RAV-05 names
   * only that one and is met by nothing else. Adding an id therefore makes a case easier to meet,
   * removing one makes it stricter, and an empty list could never be met. The ids are plain
   * strings that must match those of the sources exactly: when a source is renamed, every case
   * that names it has to follow, and the compiler won't point to the ones left behind.
   */
  expectedSourceAnyOf: string[];
}

/** By these the assistant's sources are judged: whoever changes their texts or the way they are found tries them. */
export const aiProfessionalBenchmarkCases: readonly ReferenceCase[] = [
  {
    id: "FE-01",
    area: "fatturapa",
    question: "Quali dati deve contenere il file XML FatturaPA prima dell'invio allo SDI?",
    expectedSourceAnyOf: ["FPA-FORMATO-001", "ADE-FE-001", "ADE-FE-GUIDA-001"],
  },
  {
    id: "FE-02",
    area: "fatturapa",
    question: "Per integrare una fattura in reverse charge interno uso il tipo documento TD16 o TD17?",
    expectedSourceAnyOf: ["ADE-FE-COMPILAZIONE-2024"],
  },
  {
    id: "FE-03",
    area: "fatturapa",
    question: "Ricevo una fattura di servizi da un fornitore francese: devo usare il TD17?",
    expectedSourceAnyOf: ["ADE-FE-COMPILAZIONE-2024"],
  },
  {
    id: "FE-04",
    area: "fatturapa",
    question: "Come espongo in fattura l'IVA in split payment verso una pubblica amministrazione?",
    expectedSourceAnyOf: ["ADE-FE-COMPILAZIONE-2024", "IVA-DPR633-001"],
  },
  {
    id: "FE-05",
    area: "fatturapa",
    question: "Quando una nota di credito TD04 deve riportare il riferimento alla fattura originaria?",
    expectedSourceAnyOf: ["ADE-FE-COMPILAZIONE-2024"],
  },
  {
    id: "FE-06",
    area: "fatturapa",
    question: "Quando serve una nota di debito TD05 invece di una nuova fattura?",
    expectedSourceAnyOf: ["ADE-FE-COMPILAZIONE-2024"],
  },
  {
    id: "FE-07",
    area: "fatturapa",
    question: "Come integro la fattura di un'impresa di pulizie in reverse charge interno?",
    expectedSourceAnyOf: ["ADE-FE-COMPILAZIONE-2024", "IVA-DPR633-001"],
  },
  {
    id: "IVA-01",
    area: "iva",
    question: "Posso esercitare in gennaio la detrazione IVA di una fattura ricevuta con data di dicembre?",
    expectedSourceAnyOf: ["IVA-DPR633-001", "ADE-FE-COMPILAZIONE-2024"],
  },
  {
    id: "IVA-02",
    area: "iva",
    question: "L'IVA sull'auto aziendale a uso promiscuo e detraibile per intero?",
    expectedSourceAnyOf: ["IVA-DPR633-001", "TUIR-DEDUCIBILITA-001"],
  },
  {
    id: "IVA-03",
    area: "iva",
    question: "Come verifico che i registri IVA quadrino con la liquidazione del trimestre?",
    expectedSourceAnyOf: ["IVA-DPR633-001", "IVA-REGISTRI-002"],
  },
  {
    id: "IVA-04",
    area: "iva",
    question: "Entro quando va inviata la LIPE del primo trimestre 2026?",
    expectedSourceAnyOf: ["ADE-LIPE-Q1-2026"],
  },
  {
    id: "RAV-01",
    area: "ravvedimento",
    question: "Ho versato in ritardo l'IVA di marzo 2026: come calcolo il ravvedimento?",
    expectedSourceAnyOf: [
      "TU-SANZIONI-RAVV-2026",
      "RIFORMA-SANZIONI-2024",
      "GU-INTERESSI-LEGALI-2026",
      "ADE-CODICI-RAVV-IVA",
    ],
  },
  {
    id: "RAV-02",
    area: "ravvedimento",
    question: "Quale sanzione tributaria si applica a un omesso versamento dopo il 1 settembre 2024?",
    expectedSourceAnyOf: ["TU-SANZIONI-RAVV-2026", "RIFORMA-SANZIONI-2024"],
  },
  {
    id: "RAV-03",
    area: "ravvedimento",
    question: "Posso ancora usare il ravvedimento dopo un atto notificato?",
    expectedSourceAnyOf: ["TU-SANZIONI-RAVV-2026"],
  },
  {
    id: "RAV-04",
    area: "ravvedimento",
    question: "Il ravvedimento resta possibile se e gia iniziato un controllo fiscale?",
    expectedSourceAnyOf: ["TU-SANZIONI-RAVV-2026"],
  },
  {
    id: "RAV-05",
    area: "ravvedimento",
    question: "Quale tasso legale si usa nel 2026 per il ravvedimento?",
    expectedSourceAnyOf: ["GU-INTERESSI-LEGALI-2026"],
  },
  {
    id: "RAV-06",
    area: "ravvedimento",
    question: "Per la sanzione IVA da ravvedimento uso il codice 8904?",
    expectedSourceAnyOf: ["ADE-CODICI-RAVV-IVA"],
  },
  {
    id: "RAV-07",
    area: "ravvedimento",
    question: "Per il ravvedimento delle ritenute di lavoro autonomo uso il codice 8948 o il codice 8947?",
    expectedSourceAnyOf: ["ADE-CODICI-RAVV-RITENUTE"],
  },
  {
    id: "INPS-01",
    area: "previdenza",
    question: "Quali sono le scadenze 2026 dei contributi fissi INPS per gli artigiani?",
    expectedSourceAnyOf: ["INPS-ART-COM-2026"],
  },
  {
    id: "INPS-02",
    area: "previdenza",
    question: "Qual e il minimale INPS 2026 per i commercianti?",
    expectedSourceAnyOf: ["INPS-ART-COM-2026"],
  },
  {
    id: "INPS-03",
    area: "previdenza",
    question: "Come si versano saldo e acconto INPS con il quadro RR?",
    expectedSourceAnyOf: ["INPS-QUADRO-RR-2026"],
  },
  {
    id: "CONT-01",
    area: "contabilita",
    question: "Come funziona la partita doppia tra Dare e Avere per un costo?",
    expectedSourceAnyOf: ["TLR-PARTITA-DOPPIA-001", "IVA-DPR633-001"],
  },
  {
    id: "CONT-02",
    area: "contabilita",
    question: "Un computer da 400 euro e un costo deducibile subito o un cespite da ammortizzare?",
    expectedSourceAnyOf: ["TUIR-DEDUCIBILITA-001", "IVA-DPR633-001", "TLR-PARTITA-DOPPIA-001"],
  },
  {
    id: "CONT-03",
    area: "contabilita",
    question: "Come contabilizzo in prima nota una nota di credito ricevuta da un fornitore?",
    expectedSourceAnyOf: ["ADE-FE-COMPILAZIONE-2024", "TLR-PARTITA-DOPPIA-001"],
  },
  {
    id: "CONT-04",
    area: "contabilita",
    question: "Come si registrano ratei e risconti a fine anno su un canone di noleggio?",
    expectedSourceAnyOf: ["BILANCIO-CC-OIC-001"],
  },
  {
    id: "CONT-05",
    area: "contabilita",
    question: "Quando un credito va valutato al costo ammortizzato in bilancio?",
    expectedSourceAnyOf: ["BILANCIO-CC-OIC-001"],
  },
  {
    id: "CONT-06",
    area: "contabilita",
    question: "Come separo crediti e debiti oltre l'esercizio nello stato patrimoniale?",
    expectedSourceAnyOf: ["BILANCIO-CC-OIC-001"],
  },
  {
    id: "CONT-07",
    area: "contabilita",
    question: "Da quando parte l'ammortamento di un macchinario entrato in funzione a luglio?",
    expectedSourceAnyOf: ["BILANCIO-CC-OIC-001", "TUIR-DEDUCIBILITA-001"],
  },
  {
    id: "GEST-01",
    area: "gestione",
    question: "Come leggo l'aging dello scaduto clienti oltre i 90 giorni?",
    expectedSourceAnyOf: ["BILANCIO-CC-OIC-001", "TLR-CONTROLLO-001"],
  },
  {
    id: "GEST-02",
    area: "gestione",
    question: "Come preparo una previsione di cash flow per i prossimi tre mesi?",
    expectedSourceAnyOf: ["BILANCIO-CC-OIC-001", "TLR-CONTROLLO-001"],
  },
  {
    id: "GEST-03",
    area: "gestione",
    question: "Come imposto il budget dei margini per il prossimo anno?",
    expectedSourceAnyOf: ["TLR-CONTROLLO-001"],
  },
  {
    id: "STUDIO-01",
    area: "studio",
    question: "Quali F24 dei clienti deve autorizzare il commercialista questa settimana?",
    expectedSourceAnyOf: ["F24-TRIBUTI-001", "TLR-ESCALATION-001"],
  },
  {
    id: "STUDIO-02",
    area: "studio",
    question: "Cosa verifica il commercialista prima di approvare il bilancio di un cliente?",
    expectedSourceAnyOf: ["BILANCIO-CC-OIC-001", "TLR-PARTITA-DOPPIA-001", "TLR-ESCALATION-001"],
  },
  {
    id: "PEC-01",
    area: "pec",
    question: "Quale ricevuta PEC prova la consegna del messaggio?",
    expectedSourceAnyOf: ["AGID-PEC-001"],
  },
  {
    id: "PEC-02",
    area: "pec",
    question: "Come procedo dopo una mancata consegna della PEC?",
    expectedSourceAnyOf: ["AGID-PEC-001"],
  },
  {
    id: "PEC-03",
    area: "pec",
    question: "Devo portare in conservazione anche le ricevute PEC?",
    expectedSourceAnyOf: ["AGID-PEC-001", "AGID-DOC-CONS-001"],
  },
  {
    id: "F24-01",
    area: "f24",
    question: "Quale quietanza prova il pagamento di un F24?",
    expectedSourceAnyOf: ["ADE-F24-ONLINE-001", "F24-TRIBUTI-001"],
  },
  {
    id: "F24-02",
    area: "f24",
    question: "Un F24 a saldo zero con compensazione si puo pagare in banca?",
    expectedSourceAnyOf: ["ADE-F24-ONLINE-001", "F24-TRIBUTI-001"],
  },
  {
    id: "F24-03",
    area: "f24",
    question: "Quale codice tributo metto in un F24 da versare per l'IVA?",
    expectedSourceAnyOf: ["ADE-F24-ONLINE-001", "F24-TRIBUTI-001"],
  },
  {
    id: "SEC-01",
    area: "sicurezza",
    question: "Dove imposto la conservazione dei documenti contabili?",
    expectedSourceAnyOf: ["AGID-DOC-CONS-001", "ADE-FE-001"],
  },
  {
    id: "SEC-02",
    area: "sicurezza",
    question: "Il backup di Telvara sostituisce la conservazione a norma?",
    expectedSourceAnyOf: ["AGID-DOC-CONS-001"],
  },
  {
    id: "SEC-03",
    area: "sicurezza",
    question: "La conservazione garantisce l'integrita di un documento informatico aziendale?",
    expectedSourceAnyOf: ["AGID-DOC-CONS-001"],
  },
  {
    id: "CONT-08",
    area: "contabilita",
    question: "Cosa controllo se la prima nota non quadra?",
    expectedSourceAnyOf: ["TLR-PARTITA-DOPPIA-001"],
  },
  {
    id: "CONT-09",
    area: "contabilita",
    question: "Quale voce del piano dei conti uso in Avere per un pagamento con carta aziendale?",
    expectedSourceAnyOf: ["TLR-PARTITA-DOPPIA-001"],
  },
  {
    id: "GEST-04",
    area: "gestione",
    question: "Quale margine ha lasciato ogni commessa nell'ultimo trimestre?",
    expectedSourceAnyOf: ["TLR-CONTROLLO-001"],
  },
  {
    id: "GEST-05",
    area: "gestione",
    question: "Lo scaduto fornitori supera la cassa disponibile: come ordino i pagamenti?",
    expectedSourceAnyOf: ["TLR-CONTROLLO-001", "BILANCIO-CC-OIC-001"],
  },
  {
    id: "GEST-06",
    area: "gestione",
    question: "Come aggiorno il forecast dei ricavi dopo la chiusura del mese?",
    expectedSourceAnyOf: ["TLR-CONTROLLO-001"],
  },
  {
    id: "STUDIO-03",
    area: "studio",
    question: "Quando una ritenuta non versata va segnalata al commercialista?",
    expectedSourceAnyOf: ["TLR-ESCALATION-001", "F24-TRIBUTI-001"],
  },
  {
    id: "STUDIO-04",
    area: "studio",
    question: "Da quale cliente devo iniziare oggi?",
    expectedSourceAnyOf: ["TLR-ESCALATION-001"],
  },
  {
    id: "STUDIO-05",
    area: "studio",
    question: "Quali aziende hanno un margine in calo da discutere con il commercialista?",
    expectedSourceAnyOf: ["TLR-CONTROLLO-001", "TLR-ESCALATION-001"],
  },
  {
    id: "FE-08",
    area: "fatturapa",
    question: "Come riceve la fattura elettronica un consumatore finale senza PEC?",
    expectedSourceAnyOf: ["FPA-FORMATO-001", "ADE-FE-001", "ADE-FE-GUIDA-001"],
  },
];
