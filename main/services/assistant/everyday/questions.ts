import type { OperationalIntent } from "../../../../shared/contracts";
import { withoutGreeting } from "../reading/words";
import { normalizeQuestion } from "../text";

/**
 * What each everyday question sounds like; the first line that fits wins. An alternative is a row of steps, which follow
 * each other somewhere in the question; of the phrases of a step one suffices, and "…" stands for any ending.
 */
const lines: [OperationalIntent, ...string[]][] = [
  [
    "fattura_non_visibile_incassi",
    "fattur…/document… > non vedo/non la vedo/non compare/sparit… > incass…/partit… apert…",
    "incass…/partit… apert… > non vedo/non compare > fattur…",
  ],
  [
    "prima_nota_incasso",
    "prima nota > incass…/pagament…",
    "incass…/pagament… > prima nota",
    "come va > prima nota > incass…/pagament…",
  ],
  ["registra_incasso_fattura", "registr…/inser… > incass… > fattur…", "fattur… > registr…/inser… > incass…"],
  [
    "registra_pagamento_fornitore",
    "registr…/inser… > pagament… > fornitor…/fattur… passiv…",
    "fornitor…/fattur… passiv… > registr…/inser… > pagament…",
  ],
  ["incasso_parziale", "incass… > parzial…", "saldo > parzial… > client…"],
  ["incasso_parziale", "incass… > parzial… > come faccio"],
  ["pagamento_parziale", "pagament… > parzial…", "saldo > parzial… > fornitor…"],
  ["pagamento_parziale", "pagament… > parzial… > come faccio"],
  ["partite_aperte", "partit… > apert…", "residuo/scaduto > incass…/pagament…"],
  [
    "dove_registro_incasso",
    "dove/come > registr…/inser…/metto > incass…/pagament…",
    "incass…/pagament… > dove/come > registr…/inser…",
  ],
  [
    "movimento_banca_riconciliazione",
    "come/dove > riconcil…/colleg… > moviment…/banca/bancari…/bonific…",
    "moviment…/banca/bonific… > come/dove > riconcil…/colleg…",
  ],
  [
    "chiusura_contabile",
    "chiusur… > contabil…/mensil…/period…",
    "posso/si puo/pronto/pronta > chiudere/chiusura > mese/period…",
    "checklist/gate > chiusur…",
    "blocchi/evidenze/controlli contabili/impediscono > chiusur…",
  ],
  [
    "radar_normativo",
    "radar/novit…/aggiornament…/impatt… > normativ…/fiscal…",
    "cosa cambia > norm…/fisco/adempiment…",
    "segnalazioni normativ…",
    "impatti > radar > prendere in carico",
    // As the button of a finding asks.
    "analizza la segnalazione > radar > generata > azione operativa > indica > serve > formulare conclusioni > definitive",
  ],
  [
    "f24_senza_quietanza",
    "f24 > senza/manca… > quietanz…/ricevut…",
    "quietanz…/ricevut… > f24/pagamento",
    "pagato/addebitato > f24 > ma/senza > ricevut…/quietanz…",
  ],
  [
    "movimento_banca_non_riconciliato",
    "moviment…/estratto/banca/bancari… > non riconcil…/non sono riconcil…/da riconcil…",
    "riconciliazione banc…",
    "bonific…/incass…/pagament… > da abbin…/non abbin…/senza match/senza collegamento",
    "qualcosa/cosa/ho > da riconcil…/da abbin…",
    "moviment… senza match/moviment… senza abbinamento",
  ],
  [
    "prima_nota_non_quadrata",
    "prima nota/dare avere/dare e avere/avere e dare > non quadr…/differenz…/squadr…",
    "non quadr…/squadr… > prima nota/contabil…",
    "i conti/dare e avere > tornano/quadrano",
    "prima nota > quadra/quadratura",
    "quadratura$",
  ],
  [
    "fattura_non_inviata",
    "fattur…/document… > non inviat…/non sono inviat…/non state inviat…/non sono state inviat…/da inviare > sdi",
    "non ho inviat… > fattur…",
    "fattur… > ancora > inviare",
    "quali/che > fattur…/document… > devo spedire/sono ferme",
  ],
  [
    "stato_sdi",
    "stato/esito/ricevut…/scart…/consegn…/coda > sdi",
    "sdi > stato/esito/ricevut…/scart…/consegn…/coda",
    "che fine ha fatto > fattur…",
    "fattur… > e arrivata/arrivata al cliente/e stata scartata",
  ],
  [
    "fattura_da_registrare",
    "fattur…/document… > da registr…/non registr…/devo registr…",
    "registrare/registrazione > fattur…/document…",
    "cosa manca > prima nota",
    "document…/fattur… > fuori contabilita/non entrat… > contabilita",
  ],
  ["documento_mancante", "document…/allegat… > manc…/assent…/da caricare", "manc…/assent… > document…/allegat…"],
  [
    "f24_da_pagare",
    "f24 > pagare/da pag…/scad…/versare/preparare",
    "pagare/versare > f24/tribut…",
    "delegh…/versament… > aperte/in scadenza/da predisporre",
  ],
  [
    "iva_da_controllare",
    "iva/liquidazion…/registri > controll…/verific…/quadra…/saldo",
    "controll…/verific… > iva/liquidazion…/registri",
    "quanto/quale > iva > devo versare/da versare/risulta",
  ],
  ["ravvedimento_operoso", "ravvediment…", "ravvedimento operoso", "omess…/tardiv… > versament…/pagament…/tribut…"],
  [
    "scadenza_fiscale",
    "scadenz…/adempiment… > fiscal…/iva/lipe/cu/770/redditi/inps/ritenut…",
    "quando scade/prossime scadenze",
    "cosa scade > questo mese/trimestre",
  ],
  [
    "bilancio_gestionale",
    "analisi/situazione/stato/andamento > bilancio/economica/finanziaria/patrimoniale",
    "bilancio gestionale",
    "come sta andando > azienda",
  ],
  ["margini_costi_ricavi", "margin…/costi/ricavi/ebitda/redditivita/cash flow"],
  [
    "attivita_kanban",
    "kanban/bacheca/schede > attivit…/scad…/assegn…/fare/aperte",
    "attivit… > kanban",
    "cosa/quali > e fermo/sono ferme/senza responsabile",
  ],
  ["richiesta_cliente", "richiest… > cliente/studio", "cliente/studio > richiest…/caricato"],
  [
    "coda_commercialista",
    "coda/priorita/clienti critici/revisioni > commercialista/studio/clienti",
    "commercialista/studio > coda/priorita/revisioni",
    "quale cliente > prima/cominciare/iniziare",
    "casi rossi > validare",
  ],
  ["report_studio", "report/relazione > studio/cliente/periodic…", "genera/prepara > report/relazione"],
  ["sicurezza_backup", "sicurezza/backup/cifratura/mfa/pin/ripristino", "quando > backup"],
  [
    "core_sync",
    "core/sincronizz…/server > coda/dati/stato/errore/alline…/funziona",
    "coda/dati/stato/errore/alline… > core/sincronizz…/server",
    "dato/fattura/movimento > non compare/non arriva > app/core/server",
  ],
  [
    "cosa_devo_fare_oggi",
    "cosa/che > devo/posso > fare/controllare > oggi/adesso/ora",
    "priorita/azioni > oggi/giorno",
    "^cosa devo fare$",
    "da dove cominciare/da dove iniziare/da dove comincio/da dove inizio/da dove devo cominciare/da dove devo iniziare",
    "cosa c e da fare",
    "ci sono problemi/ci sono dei problemi/ci sono anomalie/ci sono criticita > azienda/impresa/attivita",
    "azienda/impresa/attivita > ha/presenta/ci sono > problemi/anomalie/criticita",
    "va tutto bene/qualcosa non va > azienda/impresa/attivita",
  ],
];

/** "Prossima LIPE quando scade?" The day of one tax is told by itself, as whatever else is named. */
const ofOneTax =
  /^(?=.*\b(?:quando scade|prossim[ao])\b)(?=.*\b(?:iva|lipe|f24|cu|770|inps|redditi|ritenut\w+|fattur\w+)\b)/;

/** "Verifica partita IVA" is asked of a number, and of no tax. */
const ofVatNumber = /\bpartit[ae] iva\b/;

/** "Ricavi mese per mese", "costi per fornitore": whoever divides them by times, people or kinds wants the figures. */
const isDivided =
  /\bper (?:ogni )?(?:giorn|settiman|mes[ei]\b|trimestr|ann[oi]\b|client|fornitor|aziend|societa|categori|cont[oi]\b|voc[ei]\b|tip[oi]\b)/;

/** "I conti tornano o manca qualcosa?" is asked of more than the journal. */
const isOfMore = / o manca\b/;

/** "Come inserisco gli incassi del giorno?" No invoice is paid by them. "Quali F24 scadono questo mese?" are not all. */
const ofTime = /\bincass\w+ (?:del giorno|di oggi)\b|\bf24\b.*\bmese\b/;

/** What people say around any of them. */
const smallWords = wordsOf(`
  a ad al allo alla ai agli alle all da dal dallo dalla dai dagli dalle dall di d del dello della dei degli delle dell
  in nel nello nella nei negli nelle nell su sul sullo sulla sui sugli sulle sull con per tra fra il lo la i gli le l
  un uno una e ed o ma che cosa c ci si mi ti me ne se io noi mio mia miei mie nostro nostra nostri nostre
  questo questa questi queste quest quello quella quelli quelle quali quale qual quanti quante
  sono siamo ho ha hai abbiamo hanno c e stato stata stati state fatto fatta devo dobbiamo puoi potresti vorrei voglio
  dimmi mostrami mostra fammi dammi elenca elencami indicami controllami vedere sapere solo tutto tutta tutti tutte
  perche spiega spiegami analizza approfondisci interpreta illustrami valuta confronta consigliami
  gia ancora anche adesso ora oggi non per favore piacere grazie
  prossimo prossima prossimi prossime ultimo ultima ultimi ultime attivo corrente attuale momento punto com app telvara
`);

/** Ask for something else, unless a line itself has them: for the way, the day, the amount, the right to do it, of whom, a part. */
const askingWords = new Set(
  "come dove posso quando quanto quanti settimana clienti parziale mensile mensili".split(" "),
);

function wordsOf(text: string): string[] {
  return text.split(/[ >/^$\n]+/).filter(Boolean);
}

function anyWord(words: readonly string[]): RegExp {
  return new RegExp(`^(?:${[...new Set(words)].join("|").replaceAll("…", "\\w*")})$`);
}

function patternOf(alternative: string): string {
  const steps = alternative.replaceAll("…", "\\w*").split(" > ");
  return steps.map((step) => `\\b(?:${step.replaceAll("/", "|")})\\b`).join(".*");
}

const questions = lines.map(([intent, ...alternatives]) => ({
  intent,
  pattern: new RegExp(alternatives.map(patternOf).join("|")),
  ownWords: anyWord(alternatives.flatMap(wordsOf)),
}));

const knownWords = anyWord([...smallWords, ...lines.flatMap(([, ...alternatives]) => alternatives.flatMap(wordsOf))]);

/**
 * Which everyday question this is. Whoever says anything else in it, as a name, a number or a month, asks for that: but
 * for the name of the client that the answer is about.
 */
export function everydayQuestion(question: string, client = ""): OperationalIntent | undefined {
  const name = normalizeQuestion(client).split(" ");
  const said = normalizeQuestion(withoutGreeting(question.replace(/"[^"]*"/g, ""))).split(" ");
  const words = said.filter((word) => knownWords.test(word) || !name.includes(word));
  const text = words.join(" ");
  const isOfOther = [ofOneTax, ofVatNumber, isDivided, isOfMore, ofTime].some((one) => one.test(text));
  if (isOfOther || !words.every((word) => knownWords.test(word))) return undefined;
  const asking = words.filter((word) => askingWords.has(word));
  return questions.find(({ pattern, ownWords }) => pattern.test(text) && asking.every((word) => ownWords.test(word)))
    ?.intent;
}

/** After another question "e gli F24 da pagare?", "costi?", "quando scade la prima?" and "ravvedimento a oggi?" go on from that one. */
export function goesOn(question: string): boolean {
  const said = withoutGreeting(question).trim();
  const words = normalizeQuestion(said).split(" ");
  const own = words.filter((word) => !smallWords.includes(word));
  // "E arrivata la fattura?" lacks an accent.
  return (
    /^(?:(?:i|gli|le|l|il) )?(?:cost|spes|ricav|entrat|uscit|util|margin|incass|pagament)\w*$/.test(words.join(" ")) ||
    /^e\s(?!\w+[aiu]t[oa]\b)/i.test(said) ||
    (words.length > 1 && /^(?:prim[ao] )?(?:quando scade|ravvedimento)(?: prim[ao])?$/.test(own.join(" ")))
  );
}
