/*
 * Answers recurring tax questions from an ordered table that pairs a pattern with the lines to
 * say. The question is normalised, the first topic whose pattern matches is taken, and its lines
 * go to conciseAnswer. Most topics are fixed text; the one on tax codes also reads the period
 * asked and how the companies pay VAT, and the one on LIPE reads the regime, the estimated VAT and
 * the number of invoices. Helpers choose the sentence where one topic covers several codes or
 * document types. A question that names no topic gives undefined, which leaves the caller free to
 * answer in another way.
 */
import type { RavvedimentoTaxType } from "../../../../shared/contracts";
import { formatEuro } from "../../../../shared/format";
import { taxCodes } from "../../../../shared/ravvedimento";
import type { AiContext } from "../context";
import type { AskedPeriod } from "../period";
import type { Question } from "../question";
import { anyOf, conciseAnswer, normalizeQuestion } from "../text";

/** A recurring question of tax practice, found by what it is called, whose answer doesn't depend on the data. */
interface Topic {
  /**
   * Tested against normalised text and shared by all questions, so it must not be a global
   * expression: test() would then start from where the last match ended.
   */
  names: RegExp;
  /**
   * The first argument is the normalised text, the one to search for words. The question itself is
   * passed as well for its period.
   */
  lines: (asked: string, context: AiContext, question: Question) => string[];
}

/**
 * Order matters, because the first match wins. "codice tributo ritenute" also names the topic on
 * withholdings, but is answered here with a code; a broad pattern placed higher would hide the
 * ones below it.
 */
export const fiscalTopics: readonly Topic[] = [
  {
    names: anyOf("codic[ei] tribut[oi]"),
    lines: (asked, { companies }, { period }) => {
      // Quarterly codes are chosen if no company in view pays on another schedule; one monthly
      // payer is enough for monthly codes. With an empty map every() gives true.
      const byQuarter = [...companies.values()].every(({ ivaPeriodicity }) => ivaPeriodicity === "trimestrale");
      return [
        `Risposta: ${taxCodeOf(asked, byQuarter, period)}`,
        "Controllo: nell'F24 il codice va insieme all'anno e al periodo di riferimento; per gli altri tributi vale la ricerca ufficiale dell'Agenzia delle Entrate.",
        'Azione: apri "Spese, F24 e banca", scegli "Nuovo F24" e fai confermare il modello prima del pagamento.',
      ];
    },
  },
  {
    names: anyOf("(marca da )?bollo"),
    // Amounts and threshold are plain text, not read from the settings or the invoices, so a
    // change in the rules means editing these sentences.
    lines: () => [
      "Risposta: il bollo di 2,00 euro serve sulle fatture senza IVA (esenti, escluse, fuori campo o in regime forfettario) che superano 77,47 euro. Sulle operazioni con IVA non si applica.",
      "Controllo: esportazioni, cessioni intracomunitarie e reverse charge hanno regole proprie: in dubbio chiedi al commercialista.",
      "Azione: nella fattura attiva il bollo virtuale; l'importo si versa poi ogni trimestre con i servizi dell'Agenzia delle Entrate.",
    ],
  },
  {
    names: /\baliquot\w* (dell )?iva\b|\biva (ridotta|agevolata)\b/,
    // In the pattern above, "dell iva" has a space because normalising removes the apostrophe.
    lines: () => [
      "Risposta: l'aliquota ordinaria e il 22%. Quelle ridotte, 10%, 5% e 4%, valgono di regola per i beni e i servizi elencati nella Tabella A allegata al D.P.R. 633/1972.",
      "Controllo: cerca il bene o il servizio nella Tabella A; per cio che non vi compare vale l'aliquota ordinaria, salvo esenzioni o esclusioni.",
      "Azione: imposta l'aliquota nella riga della fattura e, in caso di dubbio, falla confermare al commercialista prima dell'invio.",
    ],
  },
  {
    names: anyOf("lipe", "liquidazioni periodiche"),
    // The regime decides the whole answer: under "forfettario" no VAT figure is quoted, since the
    // communication is not due. The deadline in the other branch is written for 2026 and does not
    // follow the period asked.
    lines: (_question, { kpis, invoices, accountingRegime }) =>
      accountingRegime === "forfettario"
        ? [
            "Risposta: chi e in regime forfettario non presenta la LIPE, perche non liquida l'IVA sulle vendite.",
            "Azione: verifica che il regime dell'azienda sia ancora quello; se cambia, la comunicazione torna dovuta.",
          ]
        : [
            "Risposta: la comunicazione LIPE si prepara solo dopo aver quadrato i registri IVA: fatture attive e passive, note di variazione, reverse charge e operazioni con l'estero.",
            "Periodo 2026: per il primo trimestre la scadenza istituzionale riportata e il 1 giugno 2026.",
            "Controllo: confronta il saldo della liquidazione con l'eventuale credito precedente e con gli F24 versati; ogni differenza va spiegata prima dell'invio.",
            `Dati app: IVA stimata ${formatEuro(kpis.vatPayable)} su ${invoices.length} fatture disponibili.`,
            "Azione: apri IVA e scadenze, chiudi i documenti da registrare e conserva la ricevuta della trasmissione.",
          ],
  },
  {
    names: anyOf("inps", "quadro rr", "artigian…", "commerciant…"),
    // Income floor and due dates are fixed sentences for 2026 and are not computed, so they have
    // to be updated together when the year changes.
    lines: () => [
      "Risposta: nel 2026 per artigiani e commercianti il minimale di reddito e di 18.808 euro; gli importi dipendono da gestione, soggetto ed eventuali agevolazioni.",
      "Contributi sul minimale: scadenze 18/05/2026, 20/08/2026, 16/11/2026 e 16/02/2027.",
      "Saldo 2025 e primo acconto 2026 collegati al Quadro RR: termine ordinario 30/06/2026; secondo acconto 30/11/2026, ferme le opzioni previste dalla circolare INPS.",
      "Limite: Gestione Separata, soci, collaboratori, regimi agevolati e redditi oltre il minimale richiedono la posizione previdenziale e i dati della dichiarazione.",
      "Azione: controlla il Cassetto previdenziale e collega ogni F24 alla sua scadenza e alla quietanza.",
    ],
  },
  {
    names: anyOf(
      "td16",
      "td17",
      "td18",
      "td19",
      "autofattur…",
      "reverse charge",
      "inversione contabile",
      "intracomunit…",
    ),
    // The opening sentence alone depends on the question; the checks after it hold for whichever
    // document type is named.
    lines: (question) => [
      `Risposta: ${integrationOf(question)}`,
      "Controlli obbligatori: natura dell'operazione, territorialita, Paese della controparte, data di ricezione o di effettuazione, imponibile, aliquota e registri interessati.",
      "Non duplicare l'IVA: il documento di integrazione va collegato alla fattura integrata e a scritture IVA e contabili coerenti.",
      "Azione: importa la fattura ricevuta, scegli il tipo documento corretto, valida l'XML e fai approvare il caso al commercialista prima dell'invio definitivo.",
    ],
  },
  {
    names: anyOf("split payment", "scissione dei pagamenti"),
    // A question that names both reverse charge and split payment never gets here, as the topic
    // above matches first.
    lines: () => [
      "Risposta: con lo split payment l'IVA esposta in fattura non viene incassata dal fornitore come in una fattura ordinaria.",
      "Controlli: qualifica del destinatario, esigibilita IVA, imponibile, natura dell'operazione ed eventuali esclusioni.",
      "Contabilita: tieni distinto il credito verso il cliente dall'IVA gestita dal meccanismo; il totale documento non e mai un incasso ordinario.",
      "Azione: segna il caso come professionale, conserva il presupposto applicato e controlla registri e liquidazione prima della chiusura.",
    ],
  },
  {
    names: anyOf("nota di credito", "note di credito", "nota di debito", "note di debito", "td04", "td05"),
    // Debit notes are looked for first and credit notes are the default, so a question with both
    // "td04" and "td05" gets the TD05 sentence, and one that says just "nota di credito" gets
    // TD04.
    lines: (question) => [
      "Risposta: una nota di variazione va collegata alla fattura di origine; cliente, valuta, righe, aliquote e motivo della rettifica devono essere coerenti.",
      holds(question, "nota di debito", "note di debito", "td05")
        ? "TD05 aumenta quanto gia fatturato e non richiede necessariamente una precedente nota di credito: serve una valida ragione di integrazione/rettifica."
        : "TD04 riduce o storna il documento originario, totalmente o parzialmente.",
      "Contabilita e IVA: registra solo la differenza, con il segno corretto, ed evita di duplicare la fattura di origine.",
      "Azione: apri la fattura di origine e genera da li la nota, conservando riferimento, motivo e traccia della variazione.",
    ],
  },
  {
    names: anyOf("ritenut…", "sostituto d imposta"),
    // Reached when withholdings are named without asking for a "codice tributo". It lists the
    // separate codes by type of income, where the first topic gives the main one.
    lines: () => [
      "Risposta: servono tipo di reddito, codice tributo usato in origine, periodo, data di pagamento e qualifica del sostituto d'imposta.",
      "Ravvedimento: la sanzione usa codici distinti per dipendenti/assimilati (8947), autonomi/provvigioni (8948) e redditi di capitale (8949).",
      "Attenzione: non usare un solo codice per tutti i casi e non confermare interessi o periodo senza il modello e la quietanza originari.",
      "Azione: collega F24, documento del percipiente e scadenza; fai validare certificazioni (CU, 770) e totali delle ritenute prima della chiusura.",
    ],
  },
  {
    names: anyOf(
      "rateo",
      "ratei",
      "risconto",
      "risconti",
      "costo ammortizzato",
      "svalutazione crediti",
      "fondo svalutazione",
      "cespit…",
      "ammortament…",
    ),
    // Several accounting matters share this answer because the method is the same; no entry is
    // calculated or proposed with amounts.
    lines: () => [
      "Risposta: la scrittura segue la competenza economica e il principio contabile OIC applicabile, non la sola data di pagamento.",
      "Dati necessari: contratto o documento, periodo di competenza, importo, vita utile o scadenza, recuperabilita e criterio adottato.",
      "Controllo: scrittura gestionale, assestamento civilistico e trattamento fiscale vanno distinti e possono non coincidere.",
      "Azione: prepara una proposta di scrittura con gli allegati e lascia la registrazione definitiva al contabile o al commercialista quando il criterio richiede una stima.",
    ],
  },
  {
    names: anyOf("aging", "cash flow", "rendiconto finanziario", "tesoreria"),
    lines: () => [
      "Risposta: vanno distinti saldo contabile, scadenzario e movimenti bancari riconciliati; il fatturato non e liquidita.",
      "Aging: raggruppa partite aperte per 0-30, 31-60, 61-90 e oltre 90 giorni, al netto di note di credito e incassi/pagamenti collegati.",
      "Cash flow: parti dai movimenti effettivi e separa gestione operativa, investimenti e finanziamenti; segnala i dati stimati e quelli mancanti.",
      "Azione: riconcilia banca e partite aperte, poi usa scaduti e previsioni per solleciti, fabbisogno finanziario e priorita di pagamento.",
    ],
  },
];

function holds(question: string, ...words: string[]): boolean {
  // Looks for plain substrings, also inside longer words and without adjusting case, so the words
  // passed must be specific and written as normalised text has them.
  return words.some((word) => question.includes(word));
}

/**
 * The first match wins here too: "ritenute irpef" is taken as a withholding. The third element
 * carries its article where Italian needs one, as it is printed after "per".
 */
const taxesByName: [RegExp, RavvedimentoTaxType, string][] = [
  [/\britenut/, "ritenute", "le ritenute"],
  [/\b(irpef|ires|impost[ae])\b/, "imposte_dirette", "IRPEF e IRES"],
  [/\birap\b/, "irap", "l'IRAP"],
  [/\binps\b/, "inps", "l'INPS"],
];

/** That of VAT tells its period. */
function taxCodeOf(asked: string, byQuarter: boolean, period: AskedPeriod | undefined): string {
  // When no tax is named the empty array leaves tax undefined and the question is treated as one
  // about VAT.
  const [, tax, name] = taxesByName.find(([words]) => words.test(asked)) ?? [];
  if (tax) return `per ${name}: ${taxCodes[tax].main}.`;
  // Takes the last month of the period and drops the year and dash: "2026-05" gives "05", then 5.
  // With no month the result is NaN, which the next test treats as missing.
  const month = Number(period?.months.at(-1)?.slice(5));
  // A span over three months, such as a year, has no single code, so the ranges are listed
  // instead.
  if (!period || !month || period.months.length > 3) {
    return `dipende dal tributo e dal periodo. IVA mensile da 6001 (gennaio) a 6012 (dicembre), IVA trimestrale da 6031 a 6033, saldo annuale 6099; ritenute ${taxCodes.ritenute.main}.`;
  }
  // May gives 5 / 3, rounded up to 2, hence 6032. December gives 4, which has no code in the 603
  // series and goes with the annual balance.
  const quarter = Math.ceil(month / 3);
  const ofQuarter = quarter === 4 ? "6099, con il saldo annuale" : `603${quarter}`;
  // Exactly three months are read as a quarter even for monthly payers. For May alone a monthly
  // payer gets 6005 and a quarterly one 6032.
  const isQuarter = byQuarter || period.months.length === 3;
  return `per l'IVA di ${period.label} ${isQuarter ? ofQuarter : `60${String(month).padStart(2, "0")}`}.`;
}

/** Which document integrates the purchase that a question is about. */
function integrationOf(question: string): string {
  // The tests run from the most specific to the broadest, and the first that holds decides, so a
  // question naming several types gets one of them.
  if (holds(question, "td16", "interno")) return "TD16 riguarda l'integrazione per reverse charge interno.";
  // Goods and "intra" may come in either order. This has to precede the test for foreign purchases
  // below, or "beni intracomunitari dall estero" would be taken for services.
  if (holds(question, "td18") || /\bbeni\b.*\bintra|\bintra.*\bbeni\b/.test(question)) {
    return "TD18 riguarda l'integrazione per acquisto intracomunitario di beni.";
  }
  // Chosen when the code itself is named; goods described in words without it go on to the tests
  // below.
  if (holds(question, "td19")) {
    return "TD19 riguarda l'integrazione/autofattura per acquisto di beni ex art. 17, comma 2.";
  }
  // Stems cover the inflected forms: "serviz" finds servizio and servizi, "ester" finds estero and
  // estera.
  if (/td17|serviz|\bester/.test(question)) {
    return "TD17 riguarda l'integrazione/autofattura per acquisto di servizi dall'estero.";
  }
  return "il documento dipende dall'acquisto: TD16 per il reverse charge interno, TD17 per servizi dall'estero, TD18 per beni da un Paese UE, TD19 per beni gia in Italia ceduti da un soggetto estero.";
}

/** The answer of the first topic that a question names. */
export function createProfessionalFiscalAnswer(question: Question, context: AiContext): string | undefined {
  const asked = normalizeQuestion(question.plain);
  // find() stops at the first topic in table order, so a question touching two subjects is
  // answered on one.
  const topic = fiscalTopics.find(({ names }) => names.test(asked));
  return topic && conciseAnswer(topic.lines(asked, context, question));
}
