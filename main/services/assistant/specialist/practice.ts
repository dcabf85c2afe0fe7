/*
 * Holds ready Italian answers to recurring questions of tax practice. Each entry of the table
 * pairs a pattern with a function that builds the lines of the answer from the question and the
 * assistant's context. Where a figure or a day of the law is needed, the entry asks the context's
 * `quoted` for it by title and puts the result among its plain strings. Entries can overlap in
 * what they match, so their order in the table is part of the behaviour.
 */
import { formatEuro } from "../../../../shared/format";
import type { AiContext } from "../context";
import type { Quote } from "../knowledge/quotes";
import { anyOf } from "../text";

/** A recurring question of tax practice, found by what it is called, whose answer is always the same. */
interface Topic {
  /**
   * Written for text in the form that `normalizeQuestion` gives: lower case, no accents, a space
   * for every other sign. Hence "sostitut[oi] d imposta" has a space where the apostrophe was. The
   * phrases are pieces of a regular expression, so "td1[6-9]" covers TD16 to TD19.
   */
  names: RegExp;
  /** Figures and days of the law are quoted: they change with the years. */
  lines: (asked: string, context: AiContext) => (string | Quote)[];
}

/** The first that a question names counts. */
export const practiceTopics: readonly Topic[] = [
  {
    names: anyOf("lipe", "liquidazion[ei] periodic(?:a|he)"),
    // The number beside the VAT estimate counts all invoices in the context, whatever their period
    // or direction. The question is not read.
    lines: (_asked, { kpis, invoices, quoted }) => [
      "Risposta: la comunicazione LIPE si prepara solo dopo aver quadrato i registri IVA: fatture attive e passive, note di variazione, reverse charge e operazioni con l'estero.",
      quoted("LIPE del primo trimestre 2026"),
      quoted("LIPE dei trimestri successivi"),
      "Controllo: confronta il saldo della liquidazione con l'eventuale credito precedente e con gli F24 versati; ogni differenza va spiegata prima dell'invio.",
      `Dati app: IVA stimata ${formatEuro(kpis.vatPayable)} su ${invoices.length} fatture disponibili.`,
      "Azione: apri IVA e scadenze, chiudi i documenti da registrare e conserva la ricevuta della trasmissione.",
    ],
  },
  {
    names: anyOf("inps", "quadro rr", "artigian…", "commerciant…"),
    // The quotes are asked for by title, so these strings must agree with the titles under which
    // they are kept. A question with both "inps" and "ritenute" fits this entry and the later one
    // on withholdings; this one stands first.
    lines: (_asked, { quoted }) => [
      quoted("Minimale INPS di artigiani e commercianti"),
      quoted("Rate INPS sul minimale"),
      quoted("Saldo e acconti INPS del quadro RR"),
      "Limite: Gestione Separata, soci, collaboratori, regimi agevolati e redditi oltre il minimale richiedono la posizione previdenziale e i dati della dichiarazione.",
      "Azione: controlla il Cassetto previdenziale e collega ogni F24 alla sua scadenza e alla quietanza.",
    ],
  },
  {
    names: anyOf("td1[6-9]", "reverse charge", "inversione contabile", "intracomunit…"),
    // Only the first line depends on the question. "reverse charge" alone brings a question here
    // without any TD code, so `integrationOf` must have an answer for that too.
    lines: (asked) => [
      `Risposta: ${integrationOf(asked)}`,
      "Controlli obbligatori: natura dell'operazione, territorialita, Paese della controparte, data di ricezione o di effettuazione, imponibile, aliquota e registri interessati.",
      "Non duplicare l'IVA: il documento di integrazione va collegato alla fattura integrata e a scritture IVA e contabili coerenti.",
      "Azione: importa la fattura ricevuta, scegli il tipo documento corretto, valida l'XML e fai approvare il caso al commercialista prima dell'invio definitivo.",
    ],
  },
  {
    names: anyOf("split payment", "scissione dei pagamenti"),
    lines: () => [
      "Risposta: con lo split payment l'IVA esposta in fattura non viene incassata dal fornitore come in una fattura ordinaria.",
      "Controlli: qualifica del destinatario, esigibilita IVA, imponibile, natura dell'operazione ed eventuali esclusioni.",
      "Contabilita: tieni distinto il credito verso il cliente dall'IVA gestita dal meccanismo; il totale documento non e mai un incasso ordinario.",
      "Azione: segna il caso come professionale, conserva il presupposto applicato e controlla registri e liquidazione prima della chiusura.",
    ],
  },
  {
    names: anyOf("not[ae] di credito", "not[ae] di debito", "td04", "td05"),
    // The test repeats the debit half of `names`. A new word for debit notes has to go into both,
    // or it would get the TD04 line. A question that names both, as "differenza tra td04 e td05",
    // gets the TD05 line.
    lines: (asked) => [
      "Risposta: una nota di variazione va collegata alla fattura di origine; cliente, valuta, righe, aliquote e motivo della rettifica devono essere coerenti.",
      /\b(not[ae] di debito|td05)\b/.test(asked)
        ? "TD05 aumenta quanto gia fatturato e non richiede necessariamente una precedente nota di credito: serve una valida ragione di integrazione/rettifica."
        : "TD04 riduce o storna il documento originario, totalmente o parzialmente.",
      "Contabilita e IVA: registra solo la differenza, con il segno corretto, ed evita di duplicare la fattura di origine.",
      "Azione: apri la fattura di origine e genera da li la nota, conservando riferimento, motivo e traccia della variazione.",
    ],
  },
  {
    names: anyOf("ritenut…", "sostitut[oi] d imposta"),
    lines: (_asked, { quoted }) => [
      "Risposta: servono tipo di reddito, codice tributo usato in origine, periodo, data di pagamento e qualifica del sostituto d'imposta.",
      quoted("Codici delle sanzioni sulle ritenute"),
      "Attenzione: non usare un solo codice per tutti i casi e non confermare interessi o periodo senza il modello e la quietanza originari.",
      "Azione: collega F24, documento del percipiente e scadenza; fai validare certificazioni (CU, 770) e totali delle ritenute prima della chiusura.",
    ],
  },
  {
    names: anyOf(
      ...["rate[oi]", "riscont[oi]", "costo ammortizzato", "svalutazione crediti", "fondo svalutazione"],
      ...["cespit[ei]", "ammortament[oi]"],
    ),
    // The two spread lists above become one list of arguments; the grouping does not affect the
    // match. "rate[oi]" finds "rateo" and "ratei" but not "rate", so a question about instalments
    // does not land here.
    lines: () => [
      "Risposta: la scrittura segue la competenza economica e il principio contabile OIC applicabile, non la sola data di pagamento.",
      "Dati necessari: contratto o documento, periodo di competenza, importo, vita utile o scadenza, recuperabilita e criterio adottato.",
      "Controllo: scrittura gestionale, assestamento civilistico e trattamento fiscale vanno distinti e possono non coincidere.",
      "Azione: prepara una proposta di scrittura con gli allegati e lascia la registrazione definitiva al contabile o al commercialista quando il criterio richiede una stima.",
    ],
  },
  {
    names: anyOf(
      ...["aging", "scaduto clienti", "scaduto fornitori", "cash flow", "rendiconto finanziario", "tesoreria"],
    ),
    // The phrases above match only word for word: "scaduto clienti" is found, "scaduto dei
    // clienti" is not.
    lines: () => [
      "Risposta: vanno distinti saldo contabile, scadenzario e movimenti bancari riconciliati; il fatturato non e liquidita.",
      "Aging: raggruppa partite aperte per 0-30, 31-60, 61-90 e oltre 90 giorni, al netto di note di credito e incassi/pagamenti collegati.",
      "Cash flow: parti dai movimenti effettivi e separa gestione operativa, investimenti e finanziamenti; segnala i dati stimati e quelli mancanti.",
      "Azione: riconcilia banca e partite aperte, poi usa scaduti e previsioni per solleciti, fabbisogno finanziario e priorita di pagamento.",
    ],
  },
];

/** Which document integrates the purchase that a question is about. */
function integrationOf(asked: string): string {
  // Tested first, so TD16 wins when several codes are named. The word boundaries keep
  // "internazionale" from counting as "interno".
  if (/\b(td16|intern[oi])\b/.test(asked)) return "TD16 riguarda l'integrazione per reverse charge interno.";
  // Without the code, goods and an intra-community word are both needed: "acquisto
  // intracomunitario di beni" gives TD18, while "servizi intracomunitari" falls through to TD17.
  if (/\btd18\b/.test(asked) || (/\bbeni\b/.test(asked) && /\bintra/.test(asked))) {
    return "TD18 riguarda l'integrazione per acquisto intracomunitario di beni.";
  }
  if (/\btd19\b/.test(asked)) {
    return "TD19 riguarda l'integrazione/autofattura per acquisto di beni ex art. 17, comma 2.";
  }
  // What is left ends here: TD17 by name, but also a question that gives no code and no other
  // hint.
  return "TD17 riguarda l'integrazione/autofattura per acquisto di servizi dall'estero.";
}
