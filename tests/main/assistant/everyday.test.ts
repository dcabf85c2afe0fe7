/*
 * Checks how the wording of a question is sorted, without any books or application behind it. One
 * function gives the name of the everyday intent that a question fits, or undefined where it asks
 * for something else; the other tells whether a question leans on the one before. The near misses
 * matter as much as the hits, since a question that wrongly fits an intent would get a ready line
 * instead of an answer to what was asked.
 */
import { expect, test } from "vitest";
import { everydayQuestion, goesOn } from "../../../main/services/assistant/everyday/questions";

/** As the firm's radar asks about one of its findings. */
const ofFinding = `Analizza la segnalazione del Radar normativo "Fatture 12 e 13". Spiega i dati che l'hanno generata, cosa manca e la prossima azione operativa. Indica se serve la verifica del commercialista e non formulare conclusioni fiscali definitive.`;

// A row begins with the intent, and the rest are questions that must lead to it; undefined stands
// for none. Small differences decide: "Quali F24 devo pagare?" fits an intent, but with "a luglio"
// added it fits none, as a month is asked for. "Costituzione" begins with the letters of "Costi"
// and still must not count as costs.
test.each<[intent: string | undefined, ...questions: string[]]>([
  ["fattura_non_visibile_incassi", "La fattura non la vedo negli incassi"],
  ["prima_nota_incasso", "Come va in prima nota l'incasso?"],
  ["registra_incasso_fattura", "Devo registrare l'incasso di una fattura"],
  ["registra_pagamento_fornitore", "Registra pagamento fattura passiva"],
  ["incasso_parziale", "Ho un incasso parziale"],
  ["pagamento_parziale", "Pagamento parziale al fornitore"],
  ["partite_aperte", "Non vedo la fattura tra le partite aperte"],
  // The way is asked for, which the line of recording an invoice's collection doesn't tell.
  ["dove_registro_incasso", "Dove registro l'incasso di una fattura?"],
  ["movimento_banca_riconciliazione", "Come collego un bonifico?"],
  ["chiusura_contabile", "Posso chiudere il periodo del cliente attivo? Indicami blocchi ed evidenze mancanti."],
  ["radar_normativo", "Cosa cambia per il fisco?", ofFinding],
  ["f24_senza_quietanza", "Ho pagato l'F24 ma manca la quietanza"],
  ["movimento_banca_non_riconciliato", "Quali movimenti bancari non sono riconciliati?"],
  ["prima_nota_non_quadrata", "I conti tornano?", "La prima nota quadra?", "Mostrami la quadratura"],
  ["fattura_non_inviata", "Quali fatture non sono state inviate allo SDI?"],
  ["stato_sdi", "La fattura non è stata inviata allo SDI: qual è lo stato SDI?"],
  ["fattura_da_registrare", "Devo registrare la fattura: manca il documento", "Quali documenti devo registrare ora?"],
  ["documento_mancante", "Ci sono allegati mancanti?"],
  ["f24_da_pagare", "Quali F24 devo pagare?", "Perché devo pagare degli F24?"],
  ["iva_da_controllare", "I registri IVA quadrano?"],
  ["ravvedimento_operoso", "Ho un omesso versamento"],
  ["scadenza_fiscale", "Buongiorno Kelvo, quali sono le prossime scadenze?", "Quando scade?"],
  ["bilancio_gestionale", "Come sta andando l'azienda?"],
  ["margini_costi_ricavi", "Com'è il margine del mese?"],
  ["attivita_kanban", "Cosa è fermo?"],
  ["richiesta_cliente", "Ci sono richieste dello studio?"],
  ["coda_commercialista", "Da quale cliente devo cominciare?", "Mostrami solo i casi rossi da validare."],
  ["report_studio", "Prepara il report del cliente"],
  ["sicurezza_backup", "Quando è stato fatto l'ultimo backup?"],
  ["core_sync", "Stato del server"],
  ["cosa_devo_fare_oggi", "Buongiorno Kelvo, cosa devo fare?", "Va tutto bene in azienda?"],
  // Words that only begin or end like those of a line.
  [undefined, "Costituzione della società", "Una spinta alle vendite"],
  // Something else is asked for: somebody, a month, an amount, the way, a rule, the day of one tax.
  [undefined, "Prossima LIPE quando scade?", "Quando scade il prossimo F24?"],
  [undefined, "Quali F24 deve pagare Rossi?", "Quali F24 devo pagare a luglio?", "Quanto sono i costi?"],
  // Divided by times, people or kinds they are figures.
  [undefined, "Costi per fornitore", "Ricavi mese per mese", "Margine per azienda", "Costi per trimestre"],
  [undefined, "Documenti mancanti per cliente", "F24 da pagare per ogni cliente"],
  [undefined, "Come registro un pagamento parziale?", "Dove registro un incasso parziale?"],
  // What was sold in the shop pays no invoice.
  [undefined, "Come inserisco gli incassi del giorno?", "Dove metto l'incasso di oggi?"],
  [undefined, "Come si corregge una fattura da registrare?", "Prossime scadenze: circolare INPS"],
])("everyday question %s", (intent, ...questions) => {
  // Collecting the questions that miss their intent shows all of them in one failure, where an
  // expectation for each would stop at the first. The comparison is strict, so a row without an
  // intent needs undefined itself, not null or an empty string.
  expect(questions.filter((question) => everydayQuestion(question) !== intent)).toEqual([]);
});

test("what begins with an 'and' goes on from the question before; an 'is' doesn't", () => {
  const questions = [
    "E gli F24 da pagare?",
    "E scartate dallo SDI?",
    "Quando scade la prossima?",
    "I costi?",
    "È stata scartata la fattura?",
    "E arrivata al cliente?",
  ];
  // map hands over the position and the list as well, so a second parameter added to goesOn would
  // receive the index here.
  expect(questions.map(goesOn)).toEqual([true, true, true, true, false, false]);
});
