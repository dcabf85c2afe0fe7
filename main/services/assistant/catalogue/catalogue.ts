/*
 * Gathers the assistant's topics from six themed lists into one ordered array and gives access to
 * them by id. The lists are spread when the module loads, so each must be initialised by then, and
 * an import cycle leading back here could break that. A last topic, declared here, gathers
 * questions outside the books. It has example phrases but no answer function, so code that picks a
 * topic must allow for a missing answer. The id index is built from the finished array, which
 * makes a new entry in one of the lists reachable by id with no further registration.
 */
import { company } from "./company";
import { dealings } from "./dealings";
import { guides } from "./guides";
import { laws } from "./laws";
import { records } from "./records";
import type { Topic } from "./topic";
import { work } from "./work";

/** What is asked of Kelvo and can't be told from the books: recognised, so that no figure of anything else is given. */
const beyond: Topic = {
  id: "beyond",
  examples: `
      quanti dipendenti ho / buste paga di ottobre / quanto guadagnano i dipendenti / ferie dei dipendenti
      quanto prende di stipendio Mario / stipendi / tfr / quante ore ha lavorato Mario
      assumere un dipendente quanto costa / quanto ho in magazzino / giacenza di magazzino
      quanti pezzi mi restano / scorte / inventario / ordini da evadere / ordini dei clienti / preventivi aperti
      quanti preventivi ho fatto / fammi un preventivo / contratti in scadenza / quanto vale la mia azienda
      a quanto posso vendere l'azienda / prezzo giusto per il mio lavoro / che prezzo devo fare
      posso avere un mutuo / mutuo / leasing quanto mi resta / rata del leasing / prestito della banca
      quanto pago di irpef l'anno prossimo / calcola le mie tasse personali / modello 730 / detrazioni figli
      isee / pensione quando ci vado / quanto prendo di pensione / bonus ristrutturazione / incentivi / bandi
      finanziamenti a fondo perduto / c'è un bonus se compro una cassa nuova / chi sono i miei concorrenti / come trovo nuovi clienti
      scrivi un contratto / contratto di affitto / privacy gdpr / sicurezza sul lavoro / quanto costa telvara
      abbonamento telvara / quanto inquina / iban di Rossi / numero di conto del cliente / dove è nato Rossi
      quanti anni ha Rossi / che lavoro fa Rossi / costituzione della società / una spinta alle vendite
      verifica se è arrivata la merce / spedizione del pacco / appuntamenti di oggi / chi è il presidente
      traduci in inglese / multe da pagare / cartelle esattoriali / ho debiti con agenzia riscossione / durc
      visura / cassetto fiscale / pratiche camera di commercio / assicurazione furgone scadenza / revisione auto
      bollo auto / quanto costa un'ora di lavoro / costo orario / quanto vale la mia ora / a quanto metto l'ora
      quanto mi resta dopo le tasse / netto in tasca dopo le tasse / quanto vale il furgone
      posso pagare l'iva a rate / quali clienti ho perso / chi non compra da me da tempo
      chi è il mio commercialista / quando mi risponde il commercialista / posso assumere / conviene la srl
      costo del venduto / ricarico medio / quanto posso prelevare / posso comprare un furgone nuovo
      posso permettermi un dipendente / mi consigli un ristorante per stasera
      quanto tempo ho per contestare la merce di un fornitore / posso contestare una fattura del fornitore
      mi è arrivata una multa / ho preso multe / multe ricevute / devo restituire soldi a un cliente
      Enel mi ha rimborsato / devo rimborsare qualcuno / devo ridare dei soldi a Rossi
      Rossi vuole uno sconto / ho fatto sconti a Rossi / ho pagato lo stipendio / Rossi è contento
    `,
};

/** All that Kelvo can tell. A new answer is one more entry. */
export const catalogue: readonly Topic[] = [...dealings, ...records, ...company, ...work, ...laws, ...guides, beyond];

/**
 * Built once, after the array is complete, so a topic added to the array at run time would not be
 * found here. Ids have to be unique across all the lists: a Map keeps the last value set for a
 * key, so if two entries shared the id "vat", the array would still hold both while the lookup
 * gave only the later one. The order of the spread would then decide which, and the topic declared
 * in this module, being last, would win over any other with its id.
 */
const byId = new Map(catalogue.map((topic) => [topic.id, topic]));

/**
 * Turns an id back into its full topic, with examples, answer and the optional fields. The id must
 * be one the catalogue holds, spelled exactly: "vat" gives the first entry of the company list,
 * while "VAT" matches nothing, since Map keys are compared as they are. It returns the same object
 * that sits in the array, not a copy, so a change made to the result would be seen by everyone who
 * reads the catalogue.
 */
export function topicOf(id: string): Topic {
  // The exclamation mark only tells the compiler that the entry exists and checks nothing at run
  // time. For an id outside the catalogue the value is undefined although the type says Topic, and
  // the error would surface later, where a field is read. Ids that come from stored or typed text
  // therefore need checking before the call.
  return byId.get(id)!;
}
