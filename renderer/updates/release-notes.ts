/** What a release has brought, told to its users: plain words on daily use. */
export interface ReleaseNote {
  /**
   * Dotted numbers kept as text, so the compiler checks neither their form nor their order: the
   * place in `releaseNotes` alone says which is newer. A new release goes in at the top, above
   * 1.0.40. The list steps down by one in the last number, from 1.0.40 to 1.0.0, then goes on from
   * 0.99.66 to 0.99.4, and no version stands twice. Comparing these as strings would break that
   * order: "1.0.9" sorts after "1.0.10", since "9" is greater than "1" where the two first differ.
   * Compare them number by number instead.
   */
  version: string;
  /**
   * One short line in Italian that names the gain for the user, written as a heading without a
   * full stop at its end, unlike the sentences in `items`. The type asks only for a string, so an
   * empty title would compile as well. Several titles hold an apostrophe, as "L'applicazione si
   * aggiorna da sola" does, which the double quotes around them let stand unescaped.
   */
  title: string;
  /**
   * Whole sentences in Italian, each closed by a full stop and readable by itself. Release 1.0.40
   * has three and the others two, but the type sets no number: an empty array would compile too.
   * The order is that of the array, so the main point belongs first. The `readonly` on
   * `releaseNotes` covers the outer list only: this array and the fields beside it stay writable
   * to the compiler, and since the list is one shared constant, a caller that sorts or pushes here
   * changes the notes for every other reader. Copy it before changing it.
   */
  items: string[];
}

/** From the newest, which is the application's own version, to the oldest. */
export const releaseNotes: readonly ReleaseNote[] = [
  {
    version: "1.0.40",
    title: "L'applicazione si aggiorna da sola",
    items: [
      "Telvara cerca le nuove versioni in sottofondo e le scarica mentre lavori.",
      "L'installazione parte solo quando la chiedi tu; alla fine Telvara si riapre aggiornata.",
      "Un download interrotto riprende da dove si era fermato.",
    ],
  },
  {
    version: "1.0.39",
    title: "Kelvo risponde sui dati della tua azienda",
    items: [
      "Fai una domanda con parole tue su fatture, IVA, scadenze o margini e ricevi una risposta ricavata dai tuoi dati.",
      "Sotto la risposta trovi i dati, le fonti e i limiti su cui si basa.",
    ],
  },
  {
    version: "1.0.38",
    title: "Dalla risposta di Kelvo al lavoro da fare",
    items: [
      "Sotto le risposte compaiono i pulsanti che aprono la sezione in cui agire.",
      "Le domande pronte cambiano con il tuo ruolo, così non parti da un foglio bianco.",
    ],
  },
  {
    version: "1.0.37",
    title: "Kelvo dice quando serve il professionista",
    items: [
      "Le risposte operative distinguono la situazione, quello che manca e la prossima azione consigliata.",
      "Una riga dice se e che cosa va verificato con il commercialista.",
    ],
  },
  {
    version: "1.0.36",
    title: "Kelvo legge il bilancio con te",
    items: [
      "Chiedi come va l'azienda: ricevi il risultato, gli indici e le voci che pesano di più.",
      "La risposta segnala anche i controlli di chiusura ancora aperti.",
    ],
  },
  {
    version: "1.0.35",
    title: "Scadenze e F24 nelle risposte di Kelvo",
    items: [
      "Chiedi quali F24 sono da pagare o quali scadenze fiscali si avvicinano.",
      "Kelvo indica anche gli F24 pagati a cui manca la quietanza.",
    ],
  },
  {
    version: "1.0.34",
    title: "Lo studio professionale in un solo posto",
    items: [
      "Clienti, pratiche, documenti, scadenze, chiusure, report e carico del team stanno in schede vicine.",
      "La scheda Oggi raccoglie ciò che aspetta una decisione dello studio.",
    ],
  },
  {
    version: "1.0.33",
    title: "Un cliente alla volta, senza confusione",
    items: [
      "Il professionista sceglie il cliente attivo e vede soltanto i suoi documenti.",
      "Il cliente si cambia dalla barra in alto, in qualunque sezione.",
    ],
  },
  {
    version: "1.0.32",
    title: "Le scadenze fiscali di ogni cliente",
    items: [
      "Telvara calcola le scadenze IVA, i versamenti, le dichiarazioni e i contributi in base al profilo fiscale del cliente.",
      "Lo studio può aggiungere a mano le scadenze che riguardano un solo cliente.",
    ],
  },
  {
    version: "1.0.31",
    title: "Richieste di documenti ai clienti",
    items: [
      "Lo studio chiede fatture, estratti conto o quietanze indicando che cosa serve ed entro quando.",
      "Il cliente carica il file e il professionista lo verifica, lo respinge con un motivo o lo archivia.",
    ],
  },
  {
    version: "1.0.30",
    title: "Conferma degli F24 con la quietanza",
    items: [
      "Un F24 si conferma quando la sua quietanza è allegata.",
      "La conferma segna il pagamento e completa la registrazione in prima nota.",
    ],
  },
  {
    version: "1.0.29",
    title: "Riconciliazione tra banca e fatture",
    items: [
      "Per le fatture scadute Telvara propone il movimento di banca che corrisponde meglio.",
      "L'incasso o il pagamento viene registrato solo dopo la conferma del professionista.",
    ],
  },
  {
    version: "1.0.28",
    title: "La chiusura del mese, passo per passo",
    items: [
      "Una lista di controlli dice che cosa manca per chiudere il periodo di un cliente.",
      "Se i dati cambiano dopo la chiusura, Telvara lo segnala e il periodo si può riaprire.",
    ],
  },
  {
    version: "1.0.27",
    title: "Report periodici pronti per il cliente",
    items: [
      "Il report riassume andamento, IVA, incassi, pagamenti, F24 e documenti da rivedere.",
      "Ogni report si esporta in PDF e resta nell'elenco dello studio.",
    ],
  },
  {
    version: "1.0.26",
    title: "Il carico di lavoro del team",
    items: [
      "Lo studio vede quante richieste, schede e controlli ha ciascun collaboratore.",
      "Le attività in ritardo e quelle vicine alla scadenza sono contate a parte.",
    ],
  },
  {
    version: "1.0.25",
    title: "Il radar normativo dello studio",
    items: [
      "Il radar indica, cliente per cliente, i punti normativi che chiedono attenzione adesso.",
      "Ogni punto cita la fonte ufficiale su cui si basa e si può segnare come preso in carico.",
    ],
  },
  {
    version: "1.0.24",
    title: "Crediti e debiti ordinati per ritardo",
    items: [
      "Lo studio vede per ogni cliente quanto resta da incassare e da pagare, diviso per giorni di ritardo.",
      "Gli importi tengono conto degli incassi e dei pagamenti già registrati.",
    ],
  },
  {
    version: "1.0.23",
    title: "I documenti che lo studio deve rivedere",
    items: [
      "Fatture ferme, non classificate o non ancora registrate compaiono in un solo elenco.",
      "Un documento verificato esce dalla lista e la verifica resta nelle note.",
    ],
  },
  {
    version: "1.0.22",
    title: "Note professionali con la giusta riservatezza",
    items: [
      "Lo studio annota decisioni, controlli e informazioni da chiedere al cliente.",
      "Una nota può restare privata dello studio oppure essere visibile anche al cliente.",
    ],
  },
  {
    version: "1.0.21",
    title: "Un quadro di tutti i clienti dello studio",
    items: [
      "Ogni cliente ha un punteggio con i motivi che lo spiegano, così si comincia da chi ne ha più bisogno.",
      "Dal quadro si apre la scheda del cliente con tutto ciò che è in sospeso.",
    ],
  },
  {
    version: "1.0.20",
    title: "Bacheca condivisa tra azienda e studio",
    items: [
      "Richieste, promemoria e lavori stanno in schede ordinate per stato.",
      "Lo studio sposta le schede da una colonna all'altra trascinandole.",
    ],
  },
  {
    version: "1.0.19",
    title: "Tutto il lavoro dentro la sua scheda",
    items: [
      "Ogni scheda raccoglie descrizione, lista di cose da fare, commenti, allegati e storico.",
      "Chi segue la pratica può prenderla in carico, e tutti vedono a chi è affidata.",
    ],
  },
  {
    version: "1.0.18",
    title: "Dal cliente allo studio con una richiesta",
    items: [
      "L'azienda apre una richiesta allo studio dalla bacheca e ne segue lo stato.",
      "Lo studio può tenere riservate le schede che riguardano solo il proprio lavoro.",
    ],
  },
  {
    version: "1.0.17",
    title: "Assistenza con chat e ticket",
    items: [
      "Apri una richiesta all'assistenza e segui la conversazione fino alla soluzione.",
      "Un numero accanto alla voce del menu avvisa quando c'è una risposta da leggere.",
    ],
  },
  {
    version: "1.0.16",
    title: "Decidi tu se l'assistenza vede i dati",
    items: [
      "Se serve guardare i tuoi dati, l'assistenza chiede un consenso temporaneo.",
      "Puoi accettare, rifiutare o revocare il consenso quando vuoi.",
    ],
  },
  {
    version: "1.0.15",
    title: "Aiuto anche quando non riesci a entrare",
    items: [
      "Dalla pagina di accesso puoi scrivere all'assistenza senza avere una sessione aperta.",
      "Ricevi un codice con cui ritrovare la tua richiesta.",
    ],
  },
  {
    version: "1.0.14",
    title: "Guide rapide nella pagina di assistenza",
    items: [
      "Brevi guide rispondono alle domande più frequenti su accessi, fatture e aggiornamenti.",
      "Le guide si leggono accanto alle richieste, senza lasciare la pagina.",
    ],
  },
  {
    version: "1.0.13",
    title: "Strumenti per chi segue le richieste",
    items: [
      "Gli operatori assegnano le richieste, ne cambiano priorità e stato e tengono una lista di controlli.",
      "Le note interne degli operatori non vengono mostrate al cliente.",
    ],
  },
  {
    version: "1.0.12",
    title: "Copie di sicurezza dell'archivio",
    items: [
      "Un clic salva una copia cifrata dell'archivio.",
      "La pagina della sicurezza dice quando è stata fatta l'ultima copia.",
    ],
  },
  {
    version: "1.0.11",
    title: "I tuoi dati in un file leggibile",
    items: [
      "L'esportazione dei dati produce un file che si può leggere anche senza Telvara.",
      "Password e chiavi dei servizi non finiscono mai nel file esportato.",
    ],
  },
  {
    version: "1.0.10",
    title: "Lo storico delle operazioni",
    items: [
      "Ogni comando lascia una traccia con data, utente ed esito.",
      "Chi amministra la sicurezza può consultare lo storico dalla pagina dedicata.",
    ],
  },
  {
    version: "1.0.9",
    title: "Aziende e account in una sola pagina",
    items: [
      "L'amministratore della piattaforma crea le aziende clienti e gli account dei loro utenti.",
      "Da ogni account si gestiscono ruoli, blocco e reimpostazione della password.",
    ],
  },
  {
    version: "1.0.8",
    title: "Attività da fare ordinate per urgenza",
    items: [
      "Telvara raccoglie i lavori in sospeso e spiega perché ciascuno è importante.",
      "Ogni persona trova le attività che spettano al suo ruolo.",
    ],
  },
  {
    version: "1.0.7",
    title: "Un controllo continuo sui dati",
    items: [
      "Telvara segnala dati mancanti o incoerenti in fatture, contabilità, IVA e altre aree.",
      "Ogni segnalazione dice quali sono le conseguenze e come rimediare.",
    ],
  },
  {
    version: "1.0.6",
    title: "Il centro operativo della giornata",
    items: [
      "Le priorità di oggi e i controlli tra dati già presenti stanno in una sola finestra.",
      "Le proposte che approvi diventano schede della bacheca, da seguire fino alla fine.",
    ],
  },
  {
    version: "1.0.5",
    title: "Una panoramica che parla del tuo lavoro",
    items: [
      "La prima pagina mostra ricavi, costi, margine e IVA stimata del mese.",
      "Dalle scorciatoie si arriva subito alle operazioni più frequenti.",
    ],
  },
  {
    version: "1.0.4",
    title: "Tutorial guidato dentro l'applicazione",
    items: [
      "Il tutorial indica i pulsanti e i campi veri della pagina e spiega a che cosa servono.",
      "I percorsi proposti dipendono dal tuo ruolo, e puoi riprenderli quando vuoi.",
    ],
  },
  {
    version: "1.0.3",
    title: "Il bilancio dai movimenti contabili",
    items: [
      "Stato patrimoniale e conto economico si calcolano dalla prima nota, sempre aggiornati.",
      "Grafici e indici aiutano a leggere il risultato senza fare conti a mano.",
    ],
  },
  {
    version: "1.0.2",
    title: "Controlli prima di chiudere l'anno",
    items: [
      "Telvara verifica documenti da registrare, IVA, ammortamenti, ratei, rimanenze e risultato.",
      "La chiusura salvata conserva una copia del bilancio di quell'anno.",
    ],
  },
  {
    version: "1.0.1",
    title: "Il bilancio in PDF e in CSV",
    items: [
      "Stato patrimoniale e conto economico si esportano per inviarli o archiviarli.",
      "Dopo l'esportazione puoi aprire il file o la cartella che lo contiene.",
    ],
  },
  {
    version: "1.0.0",
    title: "Controlli adatti al regime contabile",
    items: [
      "La pagina del bilancio mostra le verifiche previste per il regime dell'azienda.",
      "Ogni verifica dice se è tutto a posto o che cosa conviene fare.",
    ],
  },
  {
    version: "0.99.66",
    title: "I registri IVA sempre aggiornati",
    items: [
      "Vendite, acquisti e corrispettivi si ricavano da fatture e documenti di cassa.",
      "Puoi filtrare i registri per periodo ed esportarli in PDF o in CSV.",
    ],
  },
  {
    version: "0.99.65",
    title: "Le liquidazioni IVA del periodo",
    items: [
      "Telvara calcola l'IVA a debito e a credito del mese o del trimestre.",
      "Il periodo non si chiude finché restano fatture da registrare in prima nota.",
    ],
  },
  {
    version: "0.99.64",
    title: "Riaprire un periodo IVA lascia traccia",
    items: [
      "Per riaprire un periodo chiuso serve un motivo scritto.",
      "Chiusure e riaperture restano nello storico delle operazioni.",
    ],
  },
  {
    version: "0.99.63",
    title: "Il ravvedimento operoso calcolato per te",
    items: [
      "Indica il tributo, l'importo e le date: Telvara calcola sanzione ridotta e interessi.",
      "Il prospetto si esporta in PDF e avverte quando è meglio sentire il commercialista.",
    ],
  },
  {
    version: "0.99.62",
    title: "Dal ravvedimento all'F24 in un clic",
    items: [
      "Il calcolo del ravvedimento prepara l'F24 con il totale da versare.",
      "I calcoli già fatti restano nell'elenco dell'azienda.",
    ],
  },
  {
    version: "0.99.61",
    title: "La prima nota in partita doppia",
    items: [
      "Ogni registrazione deve quadrare al centesimo tra dare e avere.",
      "I movimenti validati non si modificano: si correggono con una rettifica.",
    ],
  },
  {
    version: "0.99.60",
    title: "Dalla fattura alla prima nota",
    items: [
      "Una fattura emessa o ricevuta si registra in contabilità con un solo comando.",
      "La registrazione riceve il suo protocollo e non può essere ripetuta per errore.",
    ],
  },
  {
    version: "0.99.59",
    title: "Incassi e pagamenti, anche parziali",
    items: [
      "Registra quanto hai incassato o pagato di una fattura, per intero o per singola rata.",
      "Telvara mostra sempre quanto resta aperto.",
    ],
  },
  {
    version: "0.99.58",
    title: "Le partite aperte in ordine di scadenza",
    items: [
      "Le fatture da incassare e da pagare stanno in un solo elenco, con quelle scadute in evidenza.",
      "Dall'elenco si registra subito l'incasso o il pagamento.",
    ],
  },
  {
    version: "0.99.57",
    title: "Scritture manuali più semplici",
    items: ["I totali di dare e avere si aggiornano mentre scrivi.", "La causale scelta propone i conti da usare."],
  },
  {
    version: "0.99.56",
    title: "I mastrini di ogni conto",
    items: [
      "Il mastrino mostra saldo iniziale, movimenti e saldo progressivo di un conto.",
      "Si può limitare a un periodo o a un cliente ed esportare in PDF o in CSV.",
    ],
  },
  {
    version: "0.99.55",
    title: "Il libro giornale da esportare",
    items: [
      "Il giornale si esporta in CSV, con una riga per ogni conto, oppure in PDF.",
      "Telvara propone di aprire il file appena è pronto.",
    ],
  },
  {
    version: "0.99.54",
    title: "Cespiti e piani di ammortamento",
    items: [
      "Il registro dei cespiti calcola il piano di ammortamento anno per anno.",
      "La quota dell'anno si registra in prima nota con un clic.",
    ],
  },
  {
    version: "0.99.53",
    title: "Causali, centri e commesse su misura",
    items: [
      "Ogni azienda può aggiungere le proprie causali contabili.",
      "Centri di costo e commesse aiutano a sapere dove nascono costi e ricavi.",
    ],
  },
  {
    version: "0.99.52",
    title: "Regole di deducibilità dei costi",
    items: [
      "Imposta una volta quanto un tipo di costo è deducibile e quanta IVA si recupera.",
      "La regola propone le percentuali quando registri una spesa.",
    ],
  },
  {
    version: "0.99.51",
    title: "Spese, ricevute e scontrini in cassa",
    items: [
      "Registra scontrini, ricevute, movimenti di banca e altri documenti con il loro allegato.",
      "La scrittura in prima nota viene preparata dove serve.",
    ],
  },
  {
    version: "0.99.50",
    title: "Un semaforo per i documenti di cassa",
    items: [
      "Verde, giallo o rosso dicono subito se un documento è a posto o va controllato.",
      "Accanto al colore trovi i motivi che lo spiegano.",
    ],
  },
  {
    version: "0.99.49",
    title: "Gli F24 tra i documenti di cassa",
    items: [
      "Gli F24 si registrano con il loro importo e lo stato del pagamento.",
      "La quietanza si allega al documento, così resta tutto insieme.",
    ],
  },
  {
    version: "0.99.48",
    title: "Il testo in corso non va perso",
    items: [
      "Il modulo delle spese conserva ciò che hai scritto anche se lo chiudi prima di salvare.",
      "Quando lo riapri, Telvara ti avvisa che la bozza è stata ripristinata.",
    ],
  },
  {
    version: "0.99.47",
    title: "Costi, ricavi e margini a confronto",
    items: [
      "L'analisi mostra ricavi, costi e margine del periodo che scegli.",
      "Puoi filtrare per centro, commessa, cliente, conto o categoria.",
    ],
  },
  {
    version: "0.99.46",
    title: "Il budget mese per mese",
    items: [
      "Imposta gli obiettivi dei dodici mesi e confrontali con i risultati.",
      "Il grafico mette accanto ricavi, costi e budget.",
    ],
  },
  {
    version: "0.99.45",
    title: "Voci di costo e ricavo senza fattura",
    items: [
      "Puoi aggiungere costi e ricavi che non nascono da una fattura.",
      "Entrano nell'analisi dei margini insieme agli altri.",
    ],
  },
  {
    version: "0.99.44",
    title: "Le fatture elettroniche, dalla bozza all'XML",
    items: [
      "La fattura nasce come bozza, si controlla, si emette e diventa un file XML FatturaPA.",
      "La scheda della fattura mostra a che punto è arrivata.",
    ],
  },
  {
    version: "0.99.43",
    title: "Controlli prima di emettere una fattura",
    items: [
      "Telvara verifica dati anagrafici, codici, righe e totali prima dell'emissione.",
      "Se qualcosa non va, il messaggio dice quale dato correggere.",
    ],
  },
  {
    version: "0.99.42",
    title: "Il file XML controllato sullo schema ufficiale",
    items: [
      "Ogni XML viene confrontato con lo schema ufficiale della FatturaPA.",
      "Gli errori sono spiegati con il nome del campo a cui si riferiscono.",
    ],
  },
  {
    version: "0.99.41",
    title: "Note di credito e di debito collegate",
    items: [
      "La nota riprende i dati della fattura che corregge.",
      "Una nota di credito non può superare quanto resta da rettificare.",
    ],
  },
  {
    version: "0.99.40",
    title: "Ritenute, casse previdenziali e bollo",
    items: [
      "La fattura calcola ritenuta d'acconto, contributo previdenziale e imposta di bollo.",
      "Il netto da pagare si aggiorna mentre compili.",
    ],
  },
  {
    version: "0.99.39",
    title: "Pagamenti a rate nelle fatture",
    items: [
      "Dividi il totale in rate con scadenze e importi propri.",
      "Le rate devono coincidere al centesimo con l'importo da pagare.",
    ],
  },
  {
    version: "0.99.38",
    title: "Fatture ricevute importate da XML",
    items: [
      "Scegli il file XML di un fornitore e la fattura entra nell'archivio.",
      "Se il fornitore è nuovo, la sua anagrafica viene creata insieme alla fattura.",
    ],
  },
  {
    version: "0.99.37",
    title: "La copia leggibile della fattura",
    items: [
      "Ogni fattura si esporta in PDF con il logo dell'azienda.",
      "Il PDF serve da copia di cortesia; il documento fiscale resta l'XML.",
    ],
  },
  {
    version: "0.99.36",
    title: "La coda verso il Sistema di Interscambio",
    items: [
      "Telvara tiene la coda delle fatture pronte e ne annota ogni passaggio.",
      "I passaggi si consultano nella pagina dell'invio SDI.",
    ],
  },
  {
    version: "0.99.35",
    title: "Il canale SDI si imposta una volta",
    items: [
      "Scegli se lavorare a mano, con la PEC o con un fornitore del servizio.",
      "Finché il canale non è completo, Telvara dice che cosa manca per mettere in coda le fatture.",
    ],
  },
  {
    version: "0.99.34",
    title: "Un semaforo anche per le fatture",
    items: [
      "Ogni fattura ha un livello di attenzione con i motivi che lo spiegano.",
      "Quando il livello è rosso, Telvara consiglia una verifica professionale.",
    ],
  },
  {
    version: "0.99.33",
    title: "L'archivio delle fatture si trova subito",
    items: [
      "Fatture attive e passive hanno ciascuna il proprio elenco, con filtri e ordinamento.",
      "Tornando all'elenco lo ritrovi come lo avevi lasciato.",
    ],
  },
  {
    version: "0.99.32",
    title: "Regole che classificano le righe",
    items: [
      "Una parola chiave basta per proporre conto e centro di costo delle righe di una fattura.",
      "Le proposte si applicano solo quando le confermi.",
    ],
  },
  {
    version: "0.99.31",
    title: "La PEC dell'azienda dentro Telvara",
    items: [
      "Collega la casella PEC e leggi ricevute e messaggi recenti senza cambiare programma.",
      "Le ricevute che citano una fattura vengono collegate al documento.",
    ],
  },
  {
    version: "0.99.30",
    title: "I gestori PEC più diffusi sono già pronti",
    items: [
      "Scegli il gestore e i dati dei server si compilano da soli.",
      "Una prova di connessione dice se la casella risponde.",
    ],
  },
  {
    version: "0.99.29",
    title: "Solleciti di pagamento preparati per te",
    items: [
      "Per una fattura scaduta Telvara propone destinatario, oggetto e testo del sollecito.",
      "I solleciti si inviano con la PEC dell'azienda e restano nello storico.",
    ],
  },
  {
    version: "0.99.28",
    title: "La conservazione delle fatture",
    items: [
      "Scegli tra il servizio gratuito dell'Agenzia delle Entrate e un conservatore esterno.",
      "Per ogni fattura resta annotato a che punto è la conservazione.",
    ],
  },
  {
    version: "0.99.27",
    title: "I dati dell'azienda, completi e ordinati",
    items: [
      "Una lista mostra quali dati fiscali mancano prima di cominciare.",
      "La partita IVA e gli altri codici vengono controllati mentre li scrivi.",
    ],
  },
  {
    version: "0.99.26",
    title: "Il logo dell'azienda sui documenti",
    items: ["Carica il logo una volta e compare nei documenti PDF.", "Vanno bene immagini in formato PNG o JPEG."],
  },
  {
    version: "0.99.25",
    title: "Clienti e fornitori con i loro conti",
    items: [
      "Per ogni cliente o fornitore vedi documenti, totali, importi aperti e scaduti.",
      "Da qui si passa alle sue fatture o al prossimo pagamento.",
    ],
  },
  {
    version: "0.99.24",
    title: "Articoli e servizi pronti da fatturare",
    items: ["Salva articoli e servizi con prezzo e IVA.", "Nella fattura basta sceglierli per compilare la riga."],
  },
  {
    version: "0.99.23",
    title: "Più persone sullo stesso archivio",
    items: [
      "Le modifiche dei colleghi compaiono da sole mentre lavori.",
      "Se due persone cambiano lo stesso dato, Telvara non sovrascrive in silenzio.",
    ],
  },
  {
    version: "0.99.22",
    title: "Ogni utente vede solo ciò che gli spetta",
    items: [
      "Ruoli e aree decidono quali sezioni e quali aziende può aprire ciascuno.",
      "Le sezioni che non ti riguardano non compaiono nel menu.",
    ],
  },
  {
    version: "0.99.21",
    title: "Notifiche su ciò che aspetta te",
    items: [
      "La campanella raccoglie scadenze, PEC, SDI e documenti da controllare.",
      "Un clic sulla notifica apre la sezione giusta.",
    ],
  },
  {
    version: "0.99.20",
    title: "Cerca in tutto l'archivio",
    items: [
      "Dal campo in alto trovi fatture, anagrafiche, spese, messaggi PEC e attività.",
      "Si può usare anche solo con la tastiera.",
    ],
  },
  {
    version: "0.99.19",
    title: "Errori spiegati in parole semplici",
    items: [
      "Ogni messaggio dice che cosa è successo e che cosa fare adesso.",
      "Il riferimento in fondo al messaggio aiuta l'assistenza a capire il problema.",
    ],
  },
  {
    version: "0.99.18",
    title: "Niente moduli persi per sbaglio",
    items: [
      "Prima di chiudere una finestra con dati non salvati, Telvara chiede conferma.",
      "Se il salvataggio non riesce, ciò che hai scritto resta al suo posto.",
    ],
  },
  {
    version: "0.99.17",
    title: "Tema chiaro e tema scuro",
    items: ["Scegli l'aspetto che affatica meno la vista.", "La scelta viene ricordata al prossimo avvio."],
  },
  {
    version: "0.99.16",
    title: "Più spazio per gli elenchi",
    items: [
      "Il menu laterale si riduce alle sole icone quando serve spazio.",
      "Nomi e importi lunghi si leggono per intero passandoci sopra.",
    ],
  },
  {
    version: "0.99.15",
    title: "Ogni riga apre il suo dettaglio",
    items: [
      "Un clic su un documento o su un movimento mostra i suoi dati e ciò che vi è collegato.",
      "Dal dettaglio si passa agli altri documenti senza perdere il filo.",
    ],
  },
  {
    version: "0.99.14",
    title: "Totali che tornano al centesimo",
    items: [
      "Righe, IVA, rate e totali usano la stessa regola di arrotondamento in ogni pagina.",
      "Un importo ancora aperto è lo stesso ovunque lo leggi.",
    ],
  },
  {
    version: "0.99.13",
    title: "Più aziende nella stessa installazione",
    items: [
      "Ogni azienda ha anagrafiche, fatture e contabilità proprie.",
      "Chi segue più aziende le trova tutte con un solo accesso.",
    ],
  },
  {
    version: "0.99.12",
    title: "Importi scritti come si usa in Italia",
    items: [
      "Scrivi gli importi con la virgola e i punti delle migliaia.",
      "Date, euro e percentuali seguono ovunque lo stesso formato.",
    ],
  },
  {
    version: "0.99.11",
    title: "Archivi grandi, risposte rapide",
    items: [
      "Gli elenchi con migliaia di documenti si aprono e si scorrono senza attese.",
      "Telvara ricalcola solo ciò che è cambiato.",
    ],
  },
  {
    version: "0.99.10",
    title: "Password più sicure per tutti",
    items: [
      "Al primo accesso ogni utente sostituisce la password provvisoria con la propria.",
      "Le password degli utenti non vengono mai conservate in chiaro.",
    ],
  },
  {
    version: "0.99.9",
    title: "Documenti legali sempre consultabili",
    items: [
      "Al primo accesso leggi e accetti i documenti obbligatori.",
      "Quando un documento cambia, Telvara ti chiede di confermare la nuova versione.",
    ],
  },
  {
    version: "0.99.8",
    title: "La diagnostica è una tua scelta",
    items: [
      "Il consenso alla diagnostica è facoltativo e parte disattivato.",
      "Puoi cambiare idea dalla pagina della sicurezza.",
    ],
  },
  {
    version: "0.99.7",
    title: "Collegamento protetto con il server centrale",
    items: [
      "Utenti e password vengono verificati dal server centrale a ogni accesso.",
      "Se il server non risponde, Telvara lo dice e non usa dati vecchi.",
    ],
  },
  {
    version: "0.99.6",
    title: "I file esportati si ritrovano facilmente",
    items: [
      "Dopo ogni esportazione vedi dove si trova il file.",
      "Puoi aprirlo o mostrarlo nella sua cartella con un pulsante.",
    ],
  },
  {
    version: "0.99.5",
    title: "Una finestra tutta per Telvara",
    items: [
      "Telvara ha la sua icona e la sua finestra, separate da quelle del browser.",
      "I collegamenti esterni si aprono nel tuo browser abituale.",
    ],
  },
  {
    version: "0.99.4",
    title: "Installazione semplice su Windows",
    items: [
      "Basta un doppio clic, senza password di amministratore.",
      "Disinstallando il programma, i dati e le impostazioni restano.",
    ],
  },
];
