/*
 * Ties the ways people ask in Italian about pending work, requested documents, the board, the
 * firm's queue and reports, month closing, rule changes, backups and synchronisation to the
 * functions that answer them. An entry's `answer` takes the reading of the question and the user's
 * context, and gives back a sentence in `said` beside the `parts`. Some entries name an answer
 * function directly, others wrap simpler ones with `as`, and two write their own because their
 * parts depend on the question. Entries with an `area` also carry a test on the context.
 * `examplesOf` cuts the phrases at line breaks and at " / ", so no phrase may contain either.
 */
import type { Answering } from "../answers/answer";
import { coreAnswer, securityAnswer, securityLead } from "../answers/installation";
import type { OperationalAnswerParts } from "../answers/parts";
import {
  closureAnswer,
  closureLead,
  normativeRadarAnswer,
  radarLead,
  reportLead,
  studioQueueAnswer,
  studioReportAnswer,
  worksInStudio,
} from "../answers/studio";
import {
  boardLead,
  kanbanAnswer,
  missingDocumentsAnswer,
  noteToClient,
  requestReminder,
  requestsAnswer,
  todayAnswer,
} from "../answers/work";
import type { AiContext } from "../context";
import type { Reading } from "../reading/reading";
import type { Topic } from "./topic";

/**
 * Builds an `Answering` out of a function for the parts and, if there is one, a function for the
 * opening sentence. It is called while the array below is being built, but the two functions run
 * only when a question is answered, so they work on the context of that moment. The parts are
 * given the context alone: two questions that land on the same topic with the same context differ
 * at most in their lead. A topic whose parts depend on the wording or on a month that was named
 * can't use this and needs its own function, as "closure" has.
 */
function as(
  parts: (context: AiContext) => OperationalAnswerParts,
  lead?: (context: AiContext, reading: Reading) => string | undefined,
): Answering {
  // The order of the arguments changes here: an `Answering` is called with the reading first,
  // while a lead takes the context first and the reading second. Without a lead the optional call
  // is skipped and `said` is undefined, so `as(coreAnswer)` gives `{ said: undefined, parts:
  // coreAnswer(context) }`. A lead may also return undefined itself, and the result then looks the
  // same, so whoever uses the answer must cope with parts that have no sentence before them. The
  // lead runs before the parts.
  return (reading, context) => ({ said: lead?.(context, reading), parts: parts(context) });
}

/** What there is to do, in the company and in the firm, and how the installation stands. */
export const work: Topic[] = [
  {
    id: "today",
    examples: `
      cosa devo fare oggi / cosa devo fare / cosa c'è da fare / da dove comincio / da dove devo iniziare
      quali priorità ci sono oggi / priorità / ci sono problemi in azienda / va tutto bene in azienda
      c'è qualche problema / fammi il punto / alert gestionali / cosa faccio adesso / cosa c'è di urgente
      riassunto della situazione / cose da fare questa settimana / attività urgenti
      devo preoccuparmi di qualcosa / cosa devo fare domani / cosa mi sono dimenticato / ho qualcosa di urgente
      lavori urgenti di oggi / qual è il lavoro più urgente / novità / urgenze / riepilogo della situazione / c'è qualcosa che non va / cosa devo controllare oggi
      tutto a posto / tutto ok / ci sono anomalie / da dove parto oggi / da dove parto / con cosa inizio oggi
      attività di oggi / azioni del giorno / cosa posso fare adesso / l'azienda presenta criticità / l'impresa ha anomalie
      che ho da fare stamattina / cosa c'è da sistemare per Beta
      cosa bolle in pentola oggi / su cosa mi concentro stamattina / ho qualcosa in sospeso / cosa ho in ballo
      a cosa devo dare la precedenza / cosa c'è sul tavolo oggi / su cosa devo stare attento
      a cosa devo pensare oggi / cosa è rimasto indietro
      oggi posso stare tranquillo / posso stare sereno / dammi le tre cose più importanti da fare
      le cose più importanti da fare / c'è qualcosa che mi sto dimenticando / mi sfugge qualcosa
      c'è altro che devo fare / cosa mi consigli di fare per prima cosa / la prima cosa da fare oggi
      cosa faccio per primo
      che si fa oggi / riassumimi la giornata / come si presenta la giornata
      ho 10 minuti che faccio / ho mezz'ora libera cosa faccio / Beta è indietro con qualcosa
    `,
    answer: todayAnswer,
    tellsClients: ["all"],
    takes: ["time"],
    intent: "cosa_devo_fare_oggi",
  },
  {
    id: "missing-documents",
    subject: "documenti chiesti",
    examples: `
      documenti mancanti / che documenti mancano / allegati mancanti / scontrini senza allegato
      documenti da caricare / manca qualche documento / manca un allegato
      spese senza allegato / ricevute senza file
      mi serve un documento / giustificativi mancanti
      mancano documenti / che documenti mancano a Beta
      allegati assenti
    `,
    // Two kinds of question meet in this topic: documents that somebody still has to hand over,
    // and receipts or costs recorded without their file. The wording alone decides between them,
    // so the function needs the reading for more than the lead and can't be made with `as`. It
    // starts from the same `requestsAnswer` that the "requests" topic uses, so a question about
    // awaited documents gets the same answer whichever of the two topics it is matched to, and a
    // change to that function shows in both.
    answer: (reading, context) => {
      // Called before the wording is tested because both outcomes need it: one returns it whole,
      // the other keeps everything in it but the parts. Moving the call into one branch would
      // leave the other without its sentence.
      const answer = requestsAnswer(reading, context);
      // Whom one waits for is no question on receipts that lack their file.
      const isOfFiles = /\b(?:mancant|allegat|scontrin|ricevut|giustificativ|file|spes)/.test(reading.plain);
      // The stems are open at the end and tied to the start of a word, so one stem covers several
      // endings: "allegat" finds both "allegato" and "allegati". For "scontrini senza allegato"
      // the test succeeds at "scontrin" and the parts are those of `missingDocumentsAnswer`. For
      // "che documenti mancano a Beta" it fails, since "mancano" doesn't contain "mancant", and
      // the answer about requests goes out unchanged. The pattern tells capitals from small
      // letters, so it counts on `reading.plain` being in lower case. The spread makes a new
      // object in which only `parts` is replaced; `said` still comes from `requestsAnswer`. A new
      // stem moves every question with that word to the receipts, so try it against the examples
      // above.
      return isOfFiles ? { ...answer, parts: missingDocumentsAnswer(context) } : answer;
    },
    takes: ["time"],
    intent: "documento_mancante",
  },
  {
    id: "requests",
    subject: "documenti chiesti",
    examples: `
      quanti documenti sto aspettando / cosa ha chiesto il commercialista / cosa mi ha chiesto il commercialista / cosa vuole lo studio
      che documenti devo mandare al commercialista / per il furgone che documento vogliono in studio / richieste dello studio / richieste del cliente
      quali richieste ha il cliente / il commercialista aspetta qualcosa da me / cosa devo mandare allo studio
      cosa serve al commercialista / richieste aperte / documenti richiesti
      il commercialista mi ha chiesto qualcosa / devo dare qualcosa al commercialista
      cosa manca al commercialista / documenti chiesti dallo studio / richieste ai clienti ancora aperte
      chi è in ritardo con i documenti / chi è indietro con i documenti che ho chiesto / cosa mi deve arrivare dai clienti
      chi non ha risposto alle richieste / richieste documenti in attesa / cosa devo consegnare allo studio
      cosa gli manca al commercialista / che carte vuole il commercialista / richieste clienti
      Beta mi deve ancora qualche carta / mi manca qualche foglio da Beta / mi devono ancora dei documenti
      ho detto al cliente che mi serve il contratto dove lo chiedo
      documenti da ricevere dai clienti / cosa mi deve arrivare la settimana prossima / che documenti mi devono arrivare entro aprile / cosa mi deve arrivare dai clienti
      dove carico i documenti chiesti / come mando i documenti chiesti / dove faccio la richiesta di un documento / come mando una richiesta al cliente
      chiedere i corrispettivi di dicembre a Beta
      i corrispettivi sono arrivati allo studio / la commercialista ha ricevuto i documenti
      chi non mi ha ancora mandato i documenti / chi non mi ha ancora mandato i documenti che ho chiesto / come mando i documenti allo studio
      lo studio mi ha chiesto documenti / la ricevuta dell'inps l'ho mandata / la ricevuta quando scade / quanto manca alla scadenza per la ricevuta / ho già dato al commercialista la ricevuta che voleva
      come mando la ricevuta inps al commercialista / il commercialista vuole il contratto da dove lo carico
      dove carico l'estratto conto per il commercialista
      chi è in ritardo con i documenti che ho chiesto / devo chiedere le ricevute a Beta come si fa
      devo sollecitare qualcuno per i documenti / mi manca qualcosa da Beta / chi mi ha dato i corrispettivi / chi mi ha mandato qualcosa
      i clienti come mi mandano i documenti / come dico a Beta che manca una ricevuta
      il commercialista ha ricevuto l'estratto conto
      entro quando devo mandare i documenti al commercialista / come chiedo un documento al cliente / come chiedo gli scontrini a Beta dal programma
      richiedi i documenti a Rossi / chiedi l'estratto conto al cliente / come faccio una richiesta documenti
      devo avere ancora qualche foglio dai clienti
      come richiedo un documento / come apro una richiesta di documenti / come faccio a chiedere un documento a Beta da qui / i corrispettivi come li passo allo studio / chi mi deve ancora l'estratto conto
      chi deve ancora mandare l'estratto conto 
      Beta mi ha mandato l'estratto conto / i corrispettivi di Beta sono arrivati / documenti in arrivo / Beta deve mandarmi qualcosa / entro quando Beta deve mandarmi il contratto / Beta mi ha mandato la ricevuta inps / Beta ha mandato i corrispettivi / è arrivato il contratto di Beta
      a chi devo sollecitare i documenti / chi è in ritardo coi documenti / Beta ha consegnato tutto
      chi mi ha già mandato i documenti / Beta ha caricato i documenti / il cliente ha caricato i documenti / cosa ha caricato il cliente
      chi non mi ha ancora mandato i documenti
      che documenti vuole da me la Paola / la Paola cosa sta aspettando da me / Paola aspetta dei documenti da me quali
      che carte aspetta da me la Giulia / chiedere un estratto conto a Beta tramite il programma dove si fa
      chi non mi ha ancora dato i documenti / chi non mi ha ancora mandato niente / scartoffie per il commercialista
      chi deve ancora mandarmi roba
      il commercialista ha bisogno di qualcosa da me
      richieste che ho fatto ai clienti e non hanno risposto / devo mandare qualche carta al commercialista
      devo portare qualcosa al commercialista
      ho messaggi dal commercialista
      chi mi deve mandare i documenti / chi non ha ancora inviato i documenti
      chi deve ancora mandarmi i documenti / quali clienti non hanno mandato i documenti
      cosa deve ancora mandare Beta / che documenti aspetto da Beta / cosa aspetto ancora da Beta
      cosa mi serve ancora da Beta / cosa serve da Beta / cosa mi deve arrivare da Beta / da chi aspetto documenti
      quanti documenti ho in attesa / documenti in attesa dai clienti
      da chi aspetto ancora qualcosa / che documenti devono arrivare / quanti documenti aspetto
      di chi sto ancora aspettando le carte / di chi mi mancano le carte / cosa manca a Beta
      cosa manca per Beta / documenti che non mi hanno ancora mandato
      cosa sta aspettando da me il commercialista / lo studio aspetta ancora qualcosa
      il contratto del furgone l'ho già dato al commercialista / il leasing gliel'ho mandato allo studio
      a che punto è Beta con i documenti / Beta con l'estratto conto a che punto è
      i corrispettivi li avete ricevuti
      notizie dei corrispettivi di Beta / hai visto arrivare l'estratto conto di Beta
      Beta cosa mi deve ancora dare / il contratto di leasing è arrivato / è arrivato il contratto
    `,
    answer: requestsAnswer,
    tellsClients: ["all", "which"],
    takes: ["time"],
    guide: ["studio", "Richiedere documenti al cliente"],
    clientGuide: ["studio", "Mandare un documento allo studio"],
    intent: "richiesta_cliente",
  },
  {
    id: "request-reminder",
    examples: `
      scrivimi due righe per chiedere i documenti a Beta / testo per sollecitare i documenti che mancano
      scrivi una mail al cliente per i documenti mancanti / prepara un sollecito per i documenti di Beta
      scrivimi il sollecito per i documenti chiesti / prepara un sollecito per i documenti chiesti
      scrivigli due righe per i documenti / mandagli un promemoria per i documenti dei clienti
      mi prepari un messaggio per Beta che si ricordi i documenti / un messaggio a Beta per le carte che mancano
      scrivi a Beta che mi servono i documenti
      scrivi a Beta che mi manca l'estratto conto / scrivi al cliente che mi mancano delle ricevute
      sollecitare Beta per la ricevuta inps / come sollecito un cliente per i documenti / sollecita i documenti a Beta
      come ricordo a Beta la ricevuta / si possono sollecitare in automatico le carte che mancano
      il cliente non mi manda gli scontrini come lo sollecito / posso ricordare ai clienti i documenti che mancano
    `,
    answer: requestReminder,
  },
  {
    id: "client-note",
    area: ["nota al cliente", worksInStudio],
    examples: `
      prepara una nota breve da inviare al cliente / prepara una nota per il cliente / scrivi una nota a Beta
      scrivi al cliente cosa deve fare / prepara un messaggio per Beta
    `,
    answer: noteToClient,
  },
  {
    id: "board",
    examples: `
      cosa è fermo in bacheca / cosa c'è nella bacheca delle attività / attività kanban / schede aperte
      attività senza responsabile / attività in bacheca / schede scadute / attività assegnate a me / kanban
      bacheca / cosa c'è in bacheca / schede ferme / come aggiungo un'attività / crea un promemoria
      quali pratiche sono aperte / pratiche ancora da finire
      come uso la bacheca / nuova scheda / aggiungi una cosa da fare / ricordami di pagare
      cosa è fermo / inserire un promemoria / crea una scheda / ricordami la scadenza / come imposto un promemoria per un pagamento
      le attività assegnate a me dove sono / le pratiche che devo fare io
      un promemoria per il bollo del furgone / ricordarmi l'assicurazione del furgone
    `,
    answer: as(kanbanAnswer, boardLead),
    guide: ["kanban", "Usare la bacheca delle attività"],
    intent: "attivita_kanban",
  },
  {
    id: "studio-queue",
    area: ["coda Studio", worksInStudio],
    examples: `
      da quale cliente devo iniziare / da quale cliente devo cominciare / da quale cliente devo iniziare oggi
      mostrami solo i casi rossi da validare / coda studio: mostrami i casi rossi da validare / clienti critici
      priorità dello studio / revisioni da fare / coda dello studio / quale cliente è messo peggio
      quali clienti hanno problemi / clienti urgenti / casi critici / clienti indietro / revisioni clienti
      lavoro arretrato dello studio / quale cliente è più indietro / documenti da revisionare
      cosa vogliono i clienti oggi / chi è messo peggio / chi devo seguire per primo
      documenti in attesa di revisione / revisioni in sospeso / quale cliente ha più lavoro arretrato
      chi ha più cose da sistemare / quale cliente mi dà più da fare / quale cliente seguo per primo / quale cliente prima / quale cliente faccio prima
      quale pratica apro per prima / dove ho più arretrato di lavoro / chi è più incasinato
      quale cliente è più in disordine / che pratiche ho in arretrato / su quale cliente mi concentro
      chi ha bisogno di me / a chi do la precedenza tra i clienti
      chi mi preoccupa di più / da chi parto stamattina / quale cliente mi preoccupa / chi è più a rischio
      chi ha più problemi / chi ha i conti più in ordine / quale cliente è più a posto
      clienti con più cose in sospeso / quale cliente è in condizioni peggiori / quale cliente sta peggio
      cosa ho da validare / cosa devo validare
    `,
    answer: studioQueueAnswer,
    tellsClients: ["all", "each", "which"],
    intent: "coda_commercialista",
  },
  {
    id: "studio-report",
    area: ["report Studio", worksInStudio],
    examples: `
      genera il report cliente / prepara il report / prepara la relazione / report cliente / relazione per il cliente / ultimo report
      report periodico / report dello studio
      fammi il report di ottobre / come faccio il report per il cliente / dove genero il pdf cliente
      come creo il report
      mi serve un riepilogo da consegnare al cliente / un documento con i risultati da dare al cliente
      stampa la situazione per il cliente
      preparare il resoconto di novembre per Beta
      prepara il resoconto per Beta / prepara un documento da mandare a Beta con i risultati
      come stampo la situazione di Beta
    `,
    answer: as(studioReportAnswer, reportLead),
    guide: ["studio", "Report per il cliente"],
    intent: "report_studio",
  },
  {
    id: "closure",
    examples: `
      posso chiudere il mese / come chiudo il mese / posso chiudere il periodo / posso chiudere ottobre / chiusura del mese
      a che punto è la chiusura del periodo / quali controlli contabili impediscono la chiusura del periodo
      posso chiudere il trimestre / ottobre è chiuso / chiusura contabile
      posso chiudere il periodo del cliente attivo indicami blocchi ed evidenze mancanti / checklist di chiusura
      cosa blocca la chiusura / quali mesi sono chiusi / chiudi il mese / cosa manca per chiudere ottobre
      quali clienti posso chiudere / settembre è già chiuso / come si chiude il mese
      come chiudo il mese di un cliente / come genero la checklist di chiusura
      come faccio la chiusura del periodo / come faccio la chiusura di ottobre di Beta / quali clienti non hanno chiuso ottobre
      quali clienti hanno chiuso il mese / chi non ha ancora chiuso novembre / chiusura di ottobre dei clienti
      che mesi restano aperti / quali mesi devo ancora chiudere / mi manca qualcosa per chiudere novembre
      fino a che mese abbiamo chiuso / a che punto sono le chiusure / come vanno le chiusure dei clienti
    `,
    // Written out rather than made with `as`, because there the parts would never learn which
    // month was asked about. The sentence and the parts must be given the same period: if only one
    // of them had it, the answer could open with one month and list the checks of another. When
    // the reading holds no time, as may happen with a question that names no month, `time?.period`
    // is undefined instead of an error, and both functions are left to settle on a period without
    // it. Any change to how the period is picked therefore has to be made in both calls. The
    // `takes` entry below declares that the figures follow the time named.
    answer: ({ time }, context) => ({
      said: closureLead(context, time?.period),
      parts: closureAnswer(context, time?.period),
    }),
    takes: ["time"],
    guide: ["studio", "Chiudere il mese"],
    intent: "chiusura_contabile",
  },
  {
    id: "radar",
    examples: `
      radar normativo / ci sono segnalazioni normative / novità fiscali / cosa cambia con la nuova norma
      aggiornamenti normativi / cosa dice il radar normativo
      quali impatti del radar normativo devo prendere in carico per il cliente attivo / novità normative
      una segnalazione normativa / cosa cambia l'anno prossimo per il fisco / ci sono nuove leggi
      impatto normativo / cosa cambia negli adempimenti
      è uscita qualche norma nuova / qualche legge nuova che mi riguarda / cambia qualcosa con la manovra
      cambia qualcosa per i forfettari quest'anno / ci sono cambiamenti per i forfettari
    `,
    answer: as(normativeRadarAnswer, radarLead),
    intent: "radar_normativo",
  },
  {
    id: "security",
    examples: `
      stato del backup / ho un backup / ultimo backup / quando è stato fatto l'ultimo backup
      i dati sono al sicuro / sicurezza / la cifratura è attiva / mfa attiva / stato sicurezza / accessi sospetti
      backup / come faccio un backup / crea un backup / fai il backup / dove salvo una copia dei dati
      salvare i dati / pin locale
      quando abbiamo salvato i dati l'ultima volta / l'ultimo salvataggio / i miei dati sono salvati da qualche parte
      se si rompe il pc perdo i dati
      se mi rubano il computer ho una copia di tutto / se perdo il computer perdo i dati
      i dati sono al sicuro se si rompe il pc
    `,
    answer: as(securityAnswer, securityLead),
    guide: ["sicurezza", "Creare un backup"],
    intent: "sicurezza_backup",
  },
  {
    id: "core",
    area: ["Telvara Core", ({ operationalRole }) => operationalRole === "super_admin"],
    examples: `
      stato del server core / il server funziona / sincronizzazione / stato della sincronizzazione
      il core è allineato / errori del server / i dati sono sincronizzati / coda core / connessione al server
      la sincronizzazione è a posto / i dati non arrivano al server / un dato non arriva all'app / una fattura non compare sul server
    `,
    answer: as(coreAnswer),
    intent: "core_sync",
  },
];
