import { monthNames } from "../../../../shared/dates";
import { withoutAccents } from "../../../../shared/text";

const shortMonths = monthNames.map((name) => name.slice(0, 3)).join("|");

// How people write, and which words mean the same.

/** "Gen-mar". */
const fromMonthToMonth = new RegExp(`\\b((?:${shortMonths})[a-z]*) ?- ?(?=(?:${shortMonths})[a-z]*\\b)`, "g");

/** A question in small letters without accents and short forms, with punctuation only inside numbers: "16/12", "1.200,50". */
export function plainText(question: string): string {
  return (
    withoutAccents(question)
      .toLowerCase()
      .replaceAll("€", " euro ")
      .replaceAll("%", " per cento ")
      .replace(fromMonthToMonth, "$1 fino a ")
      // "N.c.", "s.r.l."
      .replace(/(?<=\b[a-z])\.(?=[a-z]\b)/g, "")
      .replace(/[^a-z0-9.,/-]+/g, " ")
      .replace(/(?<!\d)[.,/-]+|[.,]+(?!\d)|[/-]+(?![a-z\d])/g, " ")
      .replace(/ +/g, " ")
      .replace(/\bp iva\b/g, "partita iva")
      .trim()
      .replace(/[a-z]+/g, (word) => shortForms[word] ?? word)
  );
}

/** "Nn" is "non". */
const shortForms: Record<string, string> = {
  x: "per",
  nn: "non",
  lho: "l ho",
  lha: "l ha",
  cm: "come",
  ki: "chi",
  ke: "che",
  sn: "sono",
  tt: "tutto",
  tot: "totale",
  prox: "prossima",
  pross: "prossima",
  qnd: "quando",
  quand: "quando",
  qlcs: "qualcosa",
  quant: "quanto",
  qunto: "quanto",
  qndo: "quando",
  qnt: "quanto",
  qnto: "quanto",
  qto: "quanto",
  qnti: "quanti",
  qnte: "quante",
  xke: "perche",
  xche: "perche",
  perke: "perche",
  pke: "perche",
  cmq: "comunque",
  fatt: "fatture",
  ft: "fattura",
  nc: "nota di credito",
  gg: "giorni",
  trim: "trimestre",
  piva: "partita iva",
  cf: "codice fiscale",
};

/** "Amm.to", "pag.ti". */
const cutForms: Record<string, string> = { amm: "ammortament", pag: "pagament", vers: "versament" };

/** One letter too many, too few or wrong, or two that have changed places. */
export function isSlipOf(should: string, typed: string): boolean {
  if (Math.abs(should.length - typed.length) > 1 || should === typed) return false;
  let start = 0;
  while (start < typed.length && typed[start] === should[start]) start++;
  const [one, other] = [typed.slice(start), should.slice(start)];
  const isSwapped = one[0] === other[1] && one[1] === other[0] && one.slice(2) === other.slice(2);
  return isSwapped || one.slice(1) === other.slice(1) || one.slice(1) === other || one === other.slice(1);
}

/** Another number or gender of a word is no slip: "servizio" and "servizi". */
export function isInflected(word: string, typed: string): boolean {
  const [one, other] = [word, typed].map((whole) => whole.slice(0, -1));
  return one === other || one === typed || other === word;
}

/** A plain text without slips: "fattrue" as "fatture". Words that are known, mean something or are names stay. */
export function spellOut(text: string, vocabulary: ReadonlyMap<string, number>, isName: (word: string) => boolean) {
  const whole = text.replace(/\b(amm|pag|vers) t([oi])\b/g, (_, start: string, end) => `${cutForms[start]}${end}`);
  return whole.replace(/[a-z]+/g, (word) => {
    if (vocabulary.has(word) || byMeaning(word) || isName(word)) return word;
    // "Liva", "dellaffitto"
    const [, article, noun] = /^((?:d?e?l|al|dal|nel|sul)?l|un|quest)([aeiouf]\w{2,})$/.exec(word) ?? [];
    if (noun && (vocabulary.has(noun) || isName(noun))) return `${article} ${noun}`;
    if (word.length < 6) return word;
    const meant = [...vocabulary].filter(
      ([known]) => known[0] === word[0] && isSlipOf(known, word) && !isInflected(known, word),
    );
    return meant.sort(([, one], [, other]) => other - one)[0]?.[0] ?? word;
  });
}

/**
 * Words that mean the same, or nearly so, to whoever asks; beginnings of words end in "…". What stands here under no
 * name counts as itself.
 */
const meanings: Record<string, string> = {
  come: "come dove modo",
  quando: "quando",
  perche: "perche motivo mai",
  possibile: "posso possiamo puo si",
  chi: "chi",
  quanto: "quanto quanti quante quanta totale somma ammontare importo importi",
  fattura: "fattura fatture parcella parcelle",
  fatturato: "fatturato fatturati fatturo fatturiamo fatturando",
  documento: "documento documenti carte",
  allegato: "allegat… giustificativ… scontrin… file",
  vendita: "attiva attive emess… cliente clienti xcliente fatte vendut… vendit… vendo vendiamo",
  acquisto: "passiva passive ricevuta ricevute fornitor… xfornitore acquist… compr… bollett… arrivata arrivate merce",
  pagare: "pag… sald… versa… versiamo verso",
  scadere: "scade scadono scadenz… scadev… scadr… scadere",
  spesa: "spesa spese speso spesi spend… costo costi costa costano uscit…",
  consumo:
    "luce corrente elettric… energia benzin… gasolio diesel carburant… telefono cellular… internet fibra affitt… locazion… assicurazion… pubblicit… manutenzion… consulenz… cancelleria software viaggi… noleggi… marketing",
  ricavo: "ricav…",
  utile: "utile utili guadagn… margin… profitt… perdita perdite perdendo ebitda redditivita rimesso",
  tassa: "tass… impost… tribut… f24 fisco erario deleg… irpef ires irap imu",
  contributo: "inps contribut… inail",
  stima: "stimat… stima previst… presunt…",
  soldi: "soldi liquid… cassa banc… conto disponib…",
  movimento: "bonific… moviment…",
  riconciliare: "riconcil… abbin… colleg… match",
  registrare: "registr… contabilizz… scrittur… segno segna segnare segnala",
  quadrare: "quadr… torna tornano squadr… sbilanci…",
  nuovo: "nuov… crea creo creare aggiung… inser… fai fare faccio emett… prepar… compil… fammi",
  correggere: "correg… modific… annull… cancell… elimin… storn… sbagliat… cambi… togli…",
  inviare: "invi… mand… spedi… sped… trasm…",
  scartare: "scart… rifiut… respint…",
  bozza: "bozza bozze",
  azienda: "aziend… attivita impresa affari ditta negozio",
  studio: "commercialista studio",
  chiedere: "chiest… richiest… chied… serve vuole aspetta",
  mancare: "manca… mancant… senza",
  chiudere: "chiu…",
  primo: "miglior… principal… top classifica piu primi grande grandi gross… maggior…",
  tardi: "ritard… tardi dimenticat… saltat… omesso tardivo scadut… arretrat… superat…",
  forfettario: "forfettari… forfait… forfetari…",
  limite: "limite soglia super… 85000 85mila",
  detrarre:
    "scalo scala scalare scalano scarico scarica scaricare scaricano scarichi scaricar… detra… dedu… indetra… indedu…",
  codice: "codice codici",
  natura: "natura nature",
  aliquota: "aliquot… percentuale",
  bollo: "bollo bolli marca",
  giorni: "giorno giorni tempo",
  ritenuta: "ritenut…",
  estero:
    "ester… stranier… intracomunit… extra tedesc… frances… irlandes… germania francia svizzer… google adobe facebook amazon irlanda ireland spagn… olandes… olanda austriac… austria cinese cinesi cina polacc… polonia american… ingles… microsoft canva linkedin booking airbnb openai",
  privato: "privat… consumatore",
  accesso: "password accesso accedere utente",
  copia: "backup copia",
  nota: "nota note",
  subappalto: "subappalt…",
};

const byWord = new Map<string, string>();
const byBeginning: [string, string][] = [];
for (const [meaning, words] of Object.entries(meanings)) {
  for (const word of words.split(" ")) {
    if (word.endsWith("…")) byBeginning.push([word.slice(0, -1), meaning]);
    else byWord.set(word, meaning);
  }
}

/** Words that stand in any question. */
const smallWords = new Set(
  `a ad ai al alla alle agli all allo anche che ci con da dai dal dalla dalle dall dei del della delle dell degli di e ed
   dagli negli sugli nelle sulle dalle nell dell sull quell gli ha hanno ho abbiamo i il in io l la le lo li ma me mi mia mio miei mie ne nel nella nei o per questa questo queste
   questi quella quelle quelli quello quali quale qual se sono e era su sul sulla sui siamo sta un una uno tra fra cosa c dimmi
   mostrami vedere elenco lista ancora gia adesso ora stato stata stati state tutte tutti tutto ogni quest devo dobbiamo
   deve devono vi ti te tu puoi poi invece nostro nostra nostri nostre vostro vostra vostri vostre`.split(/\s+/),
);

/** Stand in a text for what was read and taken out of it. */
export const marks = /^x(tempo|somma|mese|numero|cliente|fornitore|azienda)$/;

function byMeaning(word: string): string | undefined {
  return byWord.get(word) ?? byBeginning.find(([beginning]) => word.startsWith(beginning))?.[1];
}

/** What a word means; nothing for one that says nothing by itself. */
export function meaningOf(word: string): string | undefined {
  const meaning = byMeaning(word);
  if (meaning) return `=${meaning}`;
  if (smallWords.has(word)) return undefined;
  return word.length > 4 ? word.replace(/[aeio]+$/, "") : word;
}

/** How much of what two plain texts mean they have in common, between 0 and 1. */
export function likenessOf(one: string, other: string): number {
  const [meant, others] = [one, other].map((text) => new Set(text.split(" ").flatMap((word) => meaningOf(word) ?? [])));
  const common = [...meant!].filter((meaning) => others!.has(meaning)).length;
  return common / Math.max(1, meant!.size + others!.size - common);
}

/** "Doveva pagarmi venerdi, o ricordo male?", "se non sbaglio" */
const doubtOfOneself =
  /[\s,]*\b(?:se non (?:mi )?(?:sbaglio|ricordo male)|se (?:mi )?ricordo bene|o (?:mi )?(?:ricordo male|sbaglio|confondo))\b/gi;

/** "Buongiorno Kelvo, quanto mi deve Rossi?" */
export function withoutGreeting(asked: string): string {
  const greeting =
    /^\s*(?:(?:ciao|salve|buongiorno|buonasera|ehi|hey|scusa(?:mi)?|senti|ok|ah|oh|uff|mah|boh|per favore|kelvo)\b[\s,.!]*|(?:va bene|bene|perfetto|ottimo|capito|d'accordo|grazie(?: mille)?)\s*[,.!]+\s*)+(?=\p{L})/iu;
  // What it is for is no part of the question.
  const said = asked
    .replace(/[\s,]*\bkelvo\b/gi, "")
    .replace(doubtOfOneself, "")
    .replace(/[?.,;]\s*(?:che )?mi serv\w+ (?:per|a)\b[^?]*$/i, "");
  return said.replace(greeting, "") || said || asked;
}
