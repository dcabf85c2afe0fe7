/*
 * Builds, once at module load, a flat list of help topics that ties the ways a user may phrase a
 * question in Italian to the guidance entry that answers it. Each topic goes through one small
 * helper, which turns a module and a title into both the topic's id and its guide reference, so
 * the two cannot drift apart. The phrasings sit in multi-line template strings, with a slash or a
 * line break between one and the next. A few topics add extra fields, such as a subject, a
 * follow-up question or a separate guide for clients. Nothing here matches or ranks questions; the
 * list is plain data for its importers.
 */
import type { KnowledgeModule } from "../../../../shared/contracts";
import type { Topic } from "./topic";

/**
 * Module and title together identify a topic: "fatture" with "Creare una fattura" gives the id
 * "fatture/Creare una fattura" and the guide pair ["fatture", "Creare una fattura"]. Rewording a
 * title therefore changes the id and the reference at once, and anything that holds the old text
 * stops matching. The module is checked against KnowledgeModule, but the title is a free string,
 * so the compiler won't catch a typo in it. Two calls with the same pair would yield two topics
 * with one id, as no check for duplicates is made here. Leaving out the last argument adds no
 * fields.
 */
function guide(module: KnowledgeModule, title: string, examples: string, more: Partial<Topic> = {}): Topic {
  // The extra fields are spread last, so they win over the three set before them: passing an id or
  // a guide there would break the link between id and title. For the first invoice topic the
  // result holds id, examples and guide plus subject and next; a call with three arguments yields
  // just the first three. The examples text is stored exactly as written, including the opening
  // line break and the indentation, so whoever splits it has to trim the pieces and drop the empty
  // ones. A clientGuide has the same module and title shape as guide, but it is written by hand
  // and doesn't follow a renamed title.
  return { id: `${module}/${title}`, examples, guide: [module, title], ...more };
}

/** How things are done in the application, as its guidance tells it. */
export const guides: Topic[] = [
  guide(
    "fatture",
    "Creare una fattura",
    `
      come faccio una fattura / come faccio una nuova fattura / come si fa una fattura / fai una fattura a Rossi
      crea una fattura per Bianchi / voglio fare una fattura / dove creo una fattura
      come emetto una fattura elettronica / nuova fattura / fammi la fattura per Rossi
      come fatturo a un cliente / devo fare una fattura come si fa
      come faccio una fattura a un privato / devo fare una fattura a un cliente nuovo da dove parto
      posso creare io una fattura / ho finito un lavoro come gli faccio la fattura / posso fare io la fattura per conto di Beta
      posso mettere più righe con prezzi diversi
      come aggiungo una nota in fondo alla fattura / dove scrivo una frase per il cliente in fattura
      come metto due aliquote nella stessa fattura / come aggiungo una riga alla fattura
      da che parte comincio per fatturare un lavoro / dove clicco per fare una fattura nuova
      non ho mai fatto una fattura qui dentro come parto / voglio fatturare a una ditta cosa schiaccio
      la prima fattura dell'anno come la faccio
      devo scrivere una fattura per un lavoro finito ieri / mi serve emettere un documento per una vendita
      che campi devo riempire per fatturare
      come aggiungo le ore di manodopera / dove scrivo il lavoro che ho fatto nella fattura
      il prezzo a corpo dove si mette
    `,
    { subject: "fattura", next: "come mando la fattura allo sdi" },
  ),
  guide(
    "fatture",
    "Mettere uno sconto in fattura",
    `
      come metto uno sconto in fattura / come inserisco uno sconto / voglio fare uno sconto al cliente in fattura
      dove metto lo sconto / applicare uno sconto del 10 per cento / sconto in fattura come si fa
      gli ho promesso 50 euro in meno come lo scrivo / voglio abbassare il prezzo in fattura
      dove indico la riduzione del 5 per cento / come tolgo qualcosa dal totale per un cliente affezionato / abbuono in fattura
      vorrei togliere 20 euro dal conto della signora / come faccio a togliere 20 euro in fattura
      le faccio pagare un po' meno come lo metto / un piccolo sconto dove si scrive / sconto merce come si inserisce
    `,
  ),
  guide(
    "fatture",
    "Far pagare una fattura a rate",
    `
      come faccio una fattura a rate / il cliente vuole pagare in 3 rate / pagamento a rate in fattura
      come metto due scadenze in fattura / dove scrivo le rate / fattura con pagamento in due volte
      come divido il pagamento della fattura in rate / vuole pagare metà subito e metà dopo come lo scrivo in fattura
      paga un po' alla volta come lo imposto / gli faccio pagare in tre mesi dove lo scrivo
      scadenza a 30 e 60 giorni come la metto / voglio due date di pagamento sulla stessa fattura
      si può dilazionare il pagamento in fattura
      la cliente paga in 4 volte come lo segno in fattura / vuole pagare un po' per volta / come scrivo che mi paga a 60 giorni
      come metto due scadenze
      voglio scrivere che mi paga tra 60 giorni / mi paga tra due mesi come lo scrivo
    `,
  ),
  guide(
    "fatture",
    "Cambiare la scadenza di una fattura",
    `
      la fattura scade a 30 giorni posso cambiarla / come cambio la scadenza di una fattura / posso spostare la data di pagamento di una fattura già mandata
      il cliente chiede di pagare più tardi come cambio la data / prorogare il pagamento di una fattura emessa
      come modifico la scadenza di una fattura di un fornitore / cambiare la data di scadenza di una passiva
      gli ho dato un mese in più come lo segno / la scadenza della fattura è sbagliata
    `,
  ),
  guide(
    "fatture",
    "Ritenuta e cassa previdenziale in fattura",
    `
      la rivalsa inps del 4 posso metterla / come metto la ritenuta in fattura / come metto la rivalsa inps in fattura / come aggiungo la cassa previdenziale
      dove inserisco la ritenuta d'acconto nella fattura / come aggiungo il 4 per cento di rivalsa
      dove metto la rivalsa / contributo integrativo in fattura come si mette
      il 4 per cento di inps dove lo aggiungo / dove c'è il campo della cassa
      come inserisco la trattenuta del condominio in fattura / dove spunto la ritenuta
      come si mette la ritenuta / dove si mette la ritenuta per il condominio
    `,
  ),
  guide(
    "fatture",
    "Ripetere una fattura già fatta",
    `
      posso duplicare una fattura / come duplico una fattura / come copio una fattura / fare una fattura uguale a quella del mese scorso
      rifare la stessa fattura di prima / ogni mese faccio la stessa fattura come la ripeto / fattura ricorrente
      voglio una fattura identica all'altra / si può copiare una fattura vecchia / copio l'ultima senza riscriverla
      ogni mese la stessa parcella devo riscriverla / la posso clonare / rifammi quella dell'altra volta
      canone mensile uguale come evito di riscriverlo / parto da una fattura vecchia e cambio la data
      faccio sempre la stessa fattura a Rossi posso copiarla / a Rossi faccio ogni mese la stessa fattura
    `,
  ),
  guide(
    "fatture",
    "Articoli e servizi",
    `
      come aggiungo un articolo / come aggiungo un prodotto / come inserisco un prodotto nel listino / dove metto i miei servizi con il prezzo
      nuovo articolo / come creo un articolo / dove sono gli articoli / cambiare il prezzo di un articolo
      aggiungere un servizio al listino
      vorrei salvare i prezzi che uso sempre / dove tengo il mio listino / come memorizzo una voce che uso spesso
      prezzario dove sta
      dove metto i prodotti che vendo con il loro prezzo / dove inserisco le cose che vendo
    `,
  ),
  guide(
    "fatture",
    "Trovare una fattura",
    `
      come cerco una fattura per importo
      come faccio a vedere una fattura vecchia / dove trovo le fatture dei fornitori / dove trovo le mie fatture / come cerco una fattura / dove sono le fatture emesse
      dove vedo le fatture ricevute / come trovo una fattura vecchia / dove guardo le fatture di un cliente
      dove stanno le fatture passive / come filtro le fatture / come vedo solo le fatture di un cliente
      vedere le fatture di Rossi / voglio vedere le fatture di Rossi / come vedo le fatture di marzo / vedere le fatture di un mese
      mi serve ripescare una fattura di marzo dove guardo / in che schermata ci sono le fatture dei fornitori
      come ritrovo una fattura di marzo
      dove sta l'archivio delle fatture / come recupero una vecchia fattura / dove le trovo le bollette caricate
    `,
  ),
  guide(
    "fatture",
    "Scaricare il PDF o il file XML",
    `
      come scarico il pdf di una fattura / dove trovo il pdf della fattura / come stampo la fattura
      mi mandi il pdf della fattura / come scarico l'xml / scarica il pdf / voglio il pdf della fattura
      stampa la fattura / copia della fattura da mandare al cliente / mi serve il pdf da girare al cliente
      dove scarico le fatture in pdf / come mando la fattura in pdf per email al cliente / dove prendo l'xml / dove trovo l'xml
      il cliente ha perso la fattura e ne vuole un'altra copia
      come la mando per mail
      il cliente vuole la copia di cortesia / come gliela giro via mail / mi serve stampare l'ultima
      ristampare una fattura vecchia / una copia della fattura di settembre
      come ottengo il file da dare al cliente / vorrei la fattura su carta / come la salvo sul computer
      mandare la fattura su whatsapp / gli giro la fattura col telefono
      come mando le fatture al commercialista / esportare le fatture per lo studio / una copia della fattura 12 per il cliente
      posso scaricare tutte le fatture di ottobre in zip / scaricare in blocco gli xml del mese
    `,
  ),
  guide(
    "fatture",
    "Correggere o togliere una bozza",
    `
      come modifico una bozza / posso cancellare una bozza / elimina la bozza / correggi la bozza / ho sbagliato la bozza
      posso cancellare una fattura in bozza / come tolgo una bozza / cambiare una fattura non ancora emessa
      l'ho lasciata a metà e non mi serve più / non l'ho ancora emessa e c'è un errore / come butto via una bozza
      la bozza ha il prezzo sbagliato / riprendere una fattura iniziata e non finita
      la fattura che stavo scrivendo non mi serve più / avevo cominciato una fattura e la voglio buttare
      come cancello una fattura non finita / la fattura in bozza è sbagliata
      devo buttare via una bozza
      ho scritto male una fattura e non l'ho ancora mandata / fattura sbagliata ma non ancora inviata
    `,
  ),
  guide(
    "fatture",
    "Importare una fattura emessa o ricevuta",
    `
      come importo una fattura / come carico una fattura ricevuta / importa xml
      come carico le fatture dei fornitori / dove carico l'xml / carica la fattura di Enel
      come inserisco una fattura passiva / importare fatture da un altro programma
      importo le fatture dal cassetto fiscale / mi è arrivata una fattura come la metto dentro
      come inserisco la fattura di un fornitore / ho una bolletta in pdf dove la carico / come metto la bolletta del gas / dove inserisco le fatture della luce
      ho il file di una fattura come lo faccio entrare / una bolletta me l'hanno data su carta dove va
      il fornitore mi ha mandato la fattura per mail dove la metto / come faccio arrivare qui le fatture di acquisto
      portare dentro le fatture del vecchio gestionale
      dove inserisco la fattura del commercialista / la fattura di un avvocato dove va
      dove si importano le fatture elettroniche ricevute / caricare le fatture elettroniche dei fornitori
      dove si mettono le fatture che ricevo / le fatture che mi arrivano dove vanno
    `,
  ),
  guide(
    "fatture",
    "Fattura ricevuta importata due volte",
    `
      ho importato due volte la fattura di un fornitore / come elimino un doppione di una fattura ricevuta
      la bolletta è doppia come la tolgo / ho caricato due volte la stessa fattura di Enel
      fattura passiva doppia
      il fornitore ha mandato due volte la stessa fattura
      vedo due volte la stessa bolletta / una fattura del fornitore compare doppia / c'è un duplicato tra gli acquisti
    `,
  ),
  guide(
    "fatture",
    "Clienti e fornitori",
    `
      come inserisco un cliente nuovo / come aggiungo un fornitore / nuovo cliente
      aggiungi un cliente / dove inserisco il codice sdi del cliente / crea fornitore / come creo un fornitore
      come registro un cliente nuovo / aggiungere l'anagrafica di un cliente / dove metto i dati di un nuovo cliente
      ho un cliente che non c'è in elenco dove lo aggiungo / una signora nuova dove la scrivo
      salvare i recapiti di un fornitore / dove si mette il codice fiscale di uno nuovo
      dove scrivo la partita iva del cliente nuovo
    `,
  ),
  guide(
    "fatture",
    "Correggere i dati di un cliente",
    `
      come correggo i dati di un cliente / ho sbagliato la partita iva sulla fattura / ho messo il codice fiscale sbagliato in fattura come faccio / modifica l'indirizzo di Rossi
      un cliente ha una nuova pec dove la cambio
      cambiare la pec di un cliente / il cliente ha cambiato indirizzo / come cancello un cliente
      come modifico un'anagrafica / ho sbagliato il codice fiscale del cliente / ha cambiato ragione sociale
      ho sbagliato l'indirizzo di un cliente come lo cambio / un fornitore ha cambiato sede
      se ho sbagliato la partita iva del cliente / come cancello un cliente che non uso più / togliere un fornitore
      una cliente si è trasferita dove lo cambio / la mail di un cliente è sbagliata / si è sposata e ha cambiato cognome
      il fornitore ha una partita iva nuova / l'indirizzo di Rossi non è più quello
      devo correggere il numero di telefono di un cliente / cambiare il telefono di un cliente / aggiornare la mail di Rossi
      il codice fiscale del cliente è sbagliato / il nome del cliente è scritto male
      posso togliere un cliente che non uso più / un cliente con due indirizzi / eliminare un fornitore
    `,
  ),
  guide(
    "fatture",
    "Dati della tua azienda",
    `
      dove cambio i dati della mia azienda / come cambio il nome della ditta / dove metto il mio iban / dove scrivo l'iban per farmi pagare / come cambio il logo / mettere il logo in fattura
      dove imposto che sono forfettario / abbiamo cambiato sede dove lo scrivo / cambiare l'indirizzo della ditta
      dove si sceglie il regime forfettario
      dove inserisco il mio codice sdi / come cambio la periodicità iva / dove imposto il regime fiscale
      l'iban non esce in fattura / modificare i dati aziendali / dove scrivo la mia pec
      ho cambiato banca dove aggiorno l'iban / ci siamo trasferiti dove aggiorno la sede
      dove si scrive il telefono della ditta che esce in fattura / in fattura c'è il vecchio indirizzo mio
      voglio cambiare il mio numero di telefono in fattura / il logo è vecchio lo cambio
      cambiare il regime fiscale di un cliente / il regime di Beta è cambiato
      la mia partita iva è scritta sbagliata
    `,
  ),
  guide(
    "fatture",
    "Fatture da e verso l'estero",
    `
      come si fa una fattura a un cliente straniero
      fattura estera / fattura per un cliente straniero / devo fare l'esterometro / esterometro / come funzionano le fatture con l'estero
      per i clienti stranieri devo mandare una comunicazione a parte
    `,
  ),
  guide(
    "sdi",
    "Mancata consegna",
    `
      cosa vuol dire mancata consegna / fattura non consegnata al cliente cosa faccio
      mancata consegna della fattura / il cliente non ha ricevuto la fattura
      lo sdi non riesce a consegnare la fattura / impossibilità di recapito
      dice impossibile consegnare cosa vuol dire / la fattura risulta non recapitata / mancata consegna devo rifarla
      il cliente dice che non gli è arrivata la fattura elettronica / lo sdi l'ha messa nel cassetto del cliente
      lo sdi non ha consegnato la fattura la rimando / se non viene consegnata devo rifarla / non consegnata che significa
      il cliente non l'ha ricevuta la rimando / la consegna è fallita la fattura vale lo stesso
    `,
  ),
  guide(
    "sdi",
    "Inviare a mano il file XML",
    `
      come invio l'xml a mano / caricare l'xml sul portale / invio manuale della fattura / scarico l'xml e poi
      fatture e corrispettivi come carico il file
      posso caricare io il file sul sito dell'agenzia / senza canale come la trasmetto
      la mando io dal portale dell'agenzia delle entrate
      come la invio
    `,
  ),
  guide(
    "sdi",
    "Configurare il canale",
    `
      come configuro il canale sdi / collegare lo sdi / impostare invio automatico delle fatture
      dove imposto il canale / canale di invio / posso mandare le fatture dalla pec
      come faccio a far partire le fatture da sole / cosa serve per collegarsi allo sdi
      non ho ancora impostato l'invio allo sdi
    `,
  ),
  guide(
    "iva",
    "Chiudere un periodo IVA",
    `
      come chiudo il periodo iva / chiudi l'iva di ottobre / come riapro un periodo iva / riapri il periodo iva
      come riapro ottobre
      non mi fa chiudere il periodo iva
      blocco il mese dell'iva come si fa / devo rimettere mano all'iva di settembre già chiusa / come congelo il trimestre
      non riesco a chiudere settembre / perché non mi lascia chiudere il mese iva
    `,
  ),
  guide(
    "iva",
    "Registri IVA",
    `
      come stampo i registri iva / dove esporto i registri iva di Beta / dove trovo i registri iva / esportare il registro iva
      stampa registro acquisti / registro vendite pdf / mi serve il registro iva vendite
      registro iva vendite da stampare / voglio il registro iva acquisti / dove trovo il registro iva di un cliente
      scaricare i registri iva di Beta / da dove si scaricano i registri
      come stampo l'elenco delle fatture / esportare le fatture in excel / elenco fatture in excel
      il commercialista vuole i registri dove li prendo / tirare fuori il registro delle vendite
      registro acquisti del trimestre in pdf
      stampare tutte le fatture insieme / tutte le fatture dell'anno in un foglio solo
      come vedo i registri di un cliente
    `,
  ),
  guide(
    "iva",
    "Corrispettivi",
    `
      come registro i corrispettivi / dove inserisco gli incassi del giorno / registrare gli scontrini emessi
      chiusura di cassa giornaliera dove la metto / cosa sono i corrispettivi
      incassi senza fattura come li registro / dove inserisco gli incassi del negozio / incasso di ieri in negozio
      dove scrivo quanto ho battuto oggi in cassa / la striscia di chiusura dove la riporto
      ho dimenticato di inserire gli incassi di sabato
      i totali degli scontrini dove si segnano
      quello che ho venduto oggi al banco dove lo scrivo
      dove scrivo quanto ha fatto il negozio stasera / quanto ho battuto oggi dove va / dove metto l'incasso della giornata
      chiusura serale della cassa come la registro
      dove vanno gli incassi giornalieri
    `,
  ),
  guide(
    "iva",
    "Aprire o chiudere la partita IVA",
    `
      posso chiudere la partita iva / come apro la partita iva / come chiudo la partita iva
      voglio cessare l'attività / cambiare codice ateco / chiusura partita iva
      smetto di lavorare cosa devo fare con la partita iva / voglio mettermi in proprio come apro la posizione
      cambio tipo di attività devo dirlo a qualcuno
    `,
  ),
  guide(
    "f24",
    "Preparare un F24",
    `
      come preparo un f24 / come compilo un f24 / nuovo f24 / crea un f24 / dove faccio l'f24
      prepara l'f24 dell'iva / come inserisco un f24 / come carico un f24
      devo pagare l'iva mi prepari il modello / da dove genero il modello per le tasse
      come faccio il modello di pagamento dell'iva / creare la delega di pagamento
      devo fare un f24 per l'iva dove / devo compilare un f24 da dove parto
    `,
  ),
  guide(
    "f24",
    "Registrare un F24 già pagato",
    `
      come registro un f24 pagato / come registro l'f24 pagato da Beta / ho già pagato l'f24 dove lo segno
      dove segno che ho pagato l'f24 / l'f24 è stato addebitato come lo inserisco / segna l'f24 come pagato
      ho pagato l'f24 in banca adesso cosa faccio / ho pagato l'f24 oggi cosa devo fare qui
      dove metto la quietanza dell'f24 / registra il pagamento dell'f24
      come registro il versamento dell'iva / ho versato l'iva dove lo scrivo / f24 pagato ieri come lo registro
      l'f24 di ottobre l'ho pagato dalla banca come lo metto qui / come registro il pagamento della tari
      come registro il pagamento dell'imu / ho pagato l'inps dove lo registro
      ho pagato le tasse dal sito della banca dove lo registro / come inserisco un f24 già versato
      l'iva l'ho pagata ma qui risulta ancora da pagare / dove spunto che la delega è stata pagata
      la banca ha già addebitato le tasse cosa segno
      l'f24 è stato pagato ma risulta ancora aperto / l'f24 risulta da pagare ma l'ho già pagato
      ho pagato le tasse ma qui risultano ancora da versare / l'iva è pagata ma mi dice che è scaduta
    `,
  ),
  guide(
    "f24",
    "Correggere un F24 inserito",
    `
      come correggo un f24 inserito sbagliato / ho sbagliato un f24 come lo cambio / come cancello un f24 / elimina l'f24
      ho inserito due volte lo stesso f24 / modificare un f24
      nell'f24 ho messo l'anno sbagliato / il modello inserito ha l'importo errato / togliere un f24 doppio
    `,
  ),
  guide(
    "f24",
    "Compensazioni e saldo zero",
    `
      posso compensare il credito iva / un f24 a saldo zero con compensazione si può pagare in banca
      come compenso un credito / f24 a zero / usare il credito iva per pagare l'inps / compensazione orizzontale
      posso compensare / compensazione credito iva f24 / posso compensarlo subito in f24 / lo posso compensare
      posso usare il credito in f24 / da quando posso compensare il credito iva / posso usarlo in compensazione da subito o aspetto la dichiarazione
      ho un credito iva lo uso per i contributi / scalare il credito dalle altre tasse / il credito lo porto avanti o lo uso
      posso pagare l'inps con l'iva a credito
    `,
  ),
  guide(
    "banca",
    "Caricare scontrini, ricevute ed estratti conto",
    `
      come registro uno scontrino / come carico l'estratto conto / dove carico le ricevute / dove metto le spese
      dove si mette l'affitto / dove metto le spese del negozio / spese pagate in contanti dove le segno
      dove metto gli scontrini / carica l'estratto conto / come inserisco una spesa
      registrare una spesa senza fattura / come allego un documento / dove carico la ricevuta del pranzo
      registra lo scontrino / inserire uno scontrino del bar
      ho lo scontrino di un parcheggio dove lo segno / ho in mano la ricevuta del taxi dove va
      dove butto dentro gli scontrini della benzina / il foglio della banca dove lo carico
      inserire le spese del furgone / gli scontrini per il commercialista dove li carico
      ho pagato il pranzo con la carta dove lo scrivo / spesa piccola senza fattura come la inserisco
      pedaggio autostradale dove lo registro / ho comprato due viti in ferramenta dove lo metto
      ho pagato il parcheggio 4 euro dove lo inserisco / ho pagato il casello dove lo metto
      ho comprato una cosa senza fattura dove la inserisco / ho preso del materiale in ferramenta con lo scontrino
      allegare la foto di uno scontrino
    `,
  ),
  guide(
    "banca",
    "Pagare un fornitore",
    `
      come pago un fornitore da qui / posso fare un bonifico da telvara / fai il bonifico a Enel
      posso pagare le bollette dal programma / la posso pagare da qui / come faccio un bonifico al fornitore / paga la fattura di Enel
      si possono fare i pagamenti da questo programma / fammi partire un bonifico / il programma paga da solo le bollette
    `,
  ),
  guide(
    "banca",
    "Registrare un rimborso",
    `
      come registro un rimborso a un cliente / un fornitore mi ha rimborsato dei soldi come lo registro
      devo ridare i soldi a un cliente come lo segno / il cliente vuole indietro i soldi / il fornitore mi ha restituito i soldi
      ho ridato i soldi a una cliente dove lo scrivo / mi hanno riaccreditato una spesa come la metto
      bonifico di ritorno da un fornitore / ho restituito 30 euro a un cliente
    `,
  ),
  guide(
    "banca",
    "Saldo contabile e saldo in banca",
    `
      perché il saldo in banca è diverso / il saldo non corrisponde alla banca
      differenza tra saldo contabile e banca / il conto non torna con la banca
      qui vedo una cifra e in banca un'altra / il conto corrente dice un altro numero
      i soldi in banca non sono quelli che dici tu
    `,
  ),
  guide(
    "prima-nota",
    "Scrivere una registrazione",
    `
      come scrivo una registrazione / nuova registrazione / come faccio una scrittura in prima nota
      inserire un movimento contabile / come registro un movimento / come registro gli stipendi
      come si fa una prima nota
      dove metto le buste paga / come registro il leasing / come registro un giroconto / registra un movimento / come registro la rata del mutuo / come registro un prestito
      ho pagato gli stipendi come li metto a libro / come annoto un prelievo / ho messo soldi miei nella ditta come lo registro
      ho spostato soldi da un conto all'altro / finanziamento soci come si registra
      ho versato in banca i contanti della cassa / giroconto da cassa a banca
    `,
  ),
  guide(
    "prima-nota",
    "Spese e commissioni di banca",
    `
      come registro le commissioni della banca / spese bancarie come si registrano / dove metto le spese del conto
      registrare il canone del conto corrente / la banca ha trattenuto una commissione dove la scrivo
      come registro gli interessi passivi / commissioni del pos dove le registro
      la banca mi ha addebitato delle commissioni / la banca mi ha tolto 5 euro di spese
      la banca mi ha preso 12 euro dove li segno / il costo del pos dove lo metto / competenze trimestrali della banca
      imposta di bollo del conto corrente dove la registro
    `,
  ),
  guide(
    "prima-nota",
    "Regole di Dare e Avere",
    `
      come funziona la partita doppia / come funziona la partita doppia tra dare e avere per un costo
      cosa va in dare / cosa va in avere / differenza tra dare e avere cosa significa / dare e avere spiegazione
      quale voce del piano dei conti uso in avere per un pagamento con carta aziendale
      spiegami la partita doppia
      non ho mai capito dare e avere / un costo sta a destra o a sinistra / perché la banca è in avere quando pago
    `,
  ),
  guide(
    "prima-nota",
    "Correggere una registrazione",
    `
      come correggo una registrazione / ho sbagliato una registrazione / modifica il movimento
      ho sbagliato l'importo di uno scontrino come lo correggo / ho messo un importo sbagliato in una spesa come lo cambio
      cancella il movimento / come si sistema una scrittura sbagliata in prima nota
      annulla la registrazione / come elimino una scrittura / stornare una registrazione
      ho registrato due volte lo stesso incasso / ho sbagliato a registrare un incasso / ho sbagliato a registrare una fattura
      come tolgo una fattura pagata per errore / ho segnato incassata la fattura sbagliata
      ho registrato due volte lo stesso pagamento a un fornitore / come tolgo un incasso / come annullo un pagamento registrato / ho segnato pagata una fattura per errore
      registrato l'incasso sulla fattura sbagliata / devo stornare una scrittura contabile
      togli l'incasso / come annullo la registrazione di una fattura
      ho segnato un incasso che non era suo / ho messo pagata quella sbagliata / torno indietro su un pagamento segnato
      risulta pagata ma non è vero come la riapro / come levo un movimento doppio / ho scritto 100 invece di 1000 in un incasso
      ho inserito due volte la stessa spesa / cancellare una spesa doppia
    `,
  ),
  guide(
    "bilancio",
    "Crediti, debiti e liquidità",
    `
      perché il fatturato è diverso dagli incassi / che differenza c'è tra utile e soldi in banca
      perché ho pochi soldi in banca se ho fatturato tanto / sono in utile ma non ho soldi / dove sono finiti i soldi
      perché non ho soldi se guadagno / differenza tra fatturato e incassato
      fatturo tanto ma il conto è sempre vuoto / ho guadagnato ma dove sono i soldi / come mai l'utile non è in banca
    `,
  ),
  guide(
    "prima-nota",
    "Piano dei conti, causali e centri",
    `
      dove trovo i mastrini / dove vedo il piano dei conti / a cosa serve il mastro
      cos'è un mastrino / scheda contabile di un fornitore / dove sono le causali / causale contabile / a cosa serve il mastrino / stampa il mastrino
      dove vedo tutti i movimenti di un conto / elenco dei conti contabili / la scheda del conto banca dov'è
      dove si cambia la causale di un movimento
    `,
  ),
  guide(
    "prima-nota",
    "Aggiungere conti, causali e centri",
    `
      come aggiungo una causale / come creo un centro di costo / come aggiungo un nuovo conto
      creare un conto nel piano dei conti / modificare il piano dei conti / nuova commessa / manca un conto come lo inserisco
      mi serve una voce nuova per le spese del furgone / vorrei dividere i costi per cantiere
      aggiungere una categoria di spesa
    `,
  ),
  guide(
    "prima-nota",
    "Stampare il libro giornale",
    `
      come stampo il libro giornale / esportare il libro giornale / come esporto la prima nota
      stampa della prima nota / libro giornale in pdf
      la prima nota del mese su carta / mi serve il giornale in excel
    `,
  ),
  guide(
    "prima-nota",
    "Cespiti e ammortamenti",
    `
      come registro un cespite / come inserisco un cespite / registrare l'acquisto di un macchinario
      dove inserisco l'ammortamento / nuovo cespite / ho comprato un furgone come lo registro
      dove vedo i cespiti / come registro la quota di ammortamento / registrare l'ammortamento dell'anno
      ho preso un macchinario da 5000 euro come lo inserisco / il furgone nuovo dove lo metto tra i beni
      elenco dei beni ammortizzabili / ho venduto il furgone vecchio come lo tolgo
      abbiamo comprato una saldatrice dove la inserisco / dove registro un bene che dura anni
    `,
  ),
  guide(
    "pec",
    "Ricevute della PEC",
    `
      quale ricevuta pec prova la consegna del messaggio / ricevuta di accettazione / ricevuta di consegna pec
      che valore ha la ricevuta pec / differenza tra accettazione e consegna
      come dimostro che la pec gli è arrivata / la pec vale come raccomandata / basta l'accettazione per dire che l'ha ricevuta
    `,
  ),
  guide(
    "pec",
    "Mancata consegna di una PEC",
    `
      come procedo dopo una mancata consegna della pec / la pec non è stata consegnata / pec tornata indietro
      casella pec piena
      il destinatario ha la casella piena
    `,
  ),
  guide(
    "pec",
    "Collegare la casella",
    `
      come collego la pec / configurare la pec / la casella certificata / impostare la casella pec
      dove inserisco la pec dell'azienda / la pec non funziona / come imposto la posta certificata
      dove scrivo i parametri della pec / che server metto per la pec / vorrei vedere qui la mia pec
    `,
  ),
  guide(
    "pec",
    "Leggere inbox e ricevute",
    `
      dove leggo la pec / ho pec da leggere / messaggi pec / nuove pec / sincronizza la pec / pec ricevute
      ci sono pec nuove
      messaggi pec di un cliente / dove vedo i messaggi della pec
      dove si vede la posta certificata
      mi è arrivato qualcosa sulla pec / c'è posta certificata da guardare
    `,
  ),
  guide(
    "pec",
    "Inviare un sollecito di pagamento",
    `
      mandagli un promemoria per le fatture dei clienti / manda un promemoria di pagamento a Rossi
      come mando un sollecito / mandale un promemoria / mandagli un promemoria / vorrei mandare un promemoria di pagamento a Rossi / manda il sollecito / sollecita Rossi / prepara un sollecito per Rossi
      il cliente non mi paga cosa faccio / come sollecito un cliente / invia un sollecito di pagamento
      un cliente non vuole pagare / scrivi a Rossi che deve pagare / sollecito di pagamento
      non mi pagano cosa posso fare / scrivi a Rossi di pagare / di' a Rossi di pagare
      gli vorrei ricordare che deve pagarmi / mandagli due righe per i soldi che mi deve / lettera per chi non paga
      come gli chiedo i soldi con gentilezza / si può far partire un avviso a chi è in ritardo
      uno fa finta di niente e non paga
      Rossi non mi paga gli scriviamo / mandiamo un avviso a Rossi / come gli ricordo di pagare / gli scriviamo di pagare
      ricordagli la fattura / mandiamo un sollecito / mando un sollecito a Rossi / gli mandiamo un sollecito
    `,
    { subject: "il sollecito" },
  ),
  guide(
    "studio",
    "Scegliere il cliente su cui lavorare",
    `
      dove cambio cliente / come passo a un altro cliente / come cambio azienda / dove scelgo il cliente su cui lavorare
      vedere un cliente alla volta / come torno a tutti i clienti / selezionare un'altra azienda
      come vedo solo i dati di Beta / lavorare solo su Beta / dove apro la situazione di un solo cliente
      come passo da un cliente all'altro nel programma / voglio guardare solo una ditta / dove si cambia azienda
      sono dentro la ditta sbagliata come esco / come apro i conti di un'altra società
      dove cambio il cliente su cui lavoro / cambio cliente da dove
      dove sta il selettore del cliente
      come faccio a passare ad un altro cliente / voglio andare su un'altra ditta
      come passo ai dati di Beta / mi sposto su Beta come faccio / aprimi Beta / come vado su Beta / voglio vedere Beta e basta
    `,
  ),
  guide(
    "studio",
    "Aggiungere un cliente",
    `
      come aggiungo un cliente allo studio / come apro la pratica di un cliente nuovo / ho un nuovo cliente da seguire come lo aggiungo
      nuova azienda cliente dello studio / come metto in telvara un'altra ditta / caricare una nuova azienda
      lo studio ha preso un cliente nuovo / aggiungere un'azienda
      ho preso un nuovo assistito dove lo carico / da gennaio seguo anche una pizzeria come la inserisco
      prendere in carico un cliente nuovo
      un'altra partita iva da seguire come la apro
      ho un nuovo cliente come lo metto nel programma / lo studio ha un cliente nuovo da inserire
    `,
    { clientGuide: ["fatture", "Clienti e fornitori"] },
  ),
  guide(
    "studio",
    "Verificare un documento ricevuto",
    `
      come segno un documento come ricevuto / il cliente ha mandato il documento come lo verifico
      come chiudo una richiesta documenti / come respingo un documento / il documento è arrivato per email dove lo carico
      come tolgo una richiesta documenti che non serve più / il cliente ha caricato la ricevuta sbagliata
      ho avuto il contratto a mano lo segno arrivato io
      un documento del cliente non mi torna lo rimando indietro
      come archivio il documento del cliente / segna ricevuto l'estratto conto
      un cliente mi ha portato i documenti a mano come li carico / il cliente ha mandato il documento sbagliato
      se me lo manda sbagliato / dove vedo i documenti caricati dai clienti / documenti caricati dai clienti da verificare
      l'estratto conto di Beta mi è arrivato per mail dove lo metto
      mi ha caricato il file giusto come lo accetto / il cliente ha allegato la cosa sbagliata come gliela rimando
      un cliente mi ha dato un verbale dove lo metto / archiviare un contratto che mi ha portato il cliente
      ha portato l'estratto conto in studio lo segno io / come metto a posto una richiesta già soddisfatta
      un cliente mi ha dato i documenti a mano dove li carico / Beta mi ha dato le carte a mano dove le metto
      i corrispettivi sono arrivati come chiudo la richiesta / come controllo i documenti chiesti / come approvo i documenti chiesti
      dove trovo i documenti che mi hanno caricato i clienti / dove sono i file mandati dai clienti
      dove vedo i documenti che ha caricato il cliente / dove sono i documenti caricati dai clienti / dove guardo i documenti caricati dai clienti
    `,
    { clientGuide: ["studio", "Mandare un documento allo studio"] },
  ),
  guide(
    "studio",
    "Note su un cliente",
    `
      dove leggo le note su Beta / dove sono gli appunti su un cliente
      dove scrivo una nota su un cliente / come aggiungo un appunto su un cliente / nota interna dello studio
      scrivere un promemoria nel fascicolo del cliente / dove segno gli appunti sul cliente
      mi voglio appuntare una cosa su Beta / dove lascio scritto che ha chiamato / memo su un assistito visibile solo a noi
      come tolgo una nota su un cliente / cancellare un appunto
    `,
  ),
  guide(
    "studio",
    "Scrivere a un cliente",
    `
      come mando un messaggio al cliente / come scrivo al cliente da qui / come comunico con il cliente
      posso scrivere al cliente dal programma / manda un messaggio a Beta
      segnalare a Beta che deve pagare l'iva / mandare a Beta l'f24 da pagare / avvisare un cliente della scadenza
      avvisare tutti i clienti insieme / un avviso a tutti i clienti
      come avviso Beta di una cosa / vorrei mandare due righe a un assistito / c'è una chat con i clienti
    `,
  ),
  guide(
    "studio",
    "Aggiungere una scadenza",
    `
      come inserisco una scadenza a mano / come aggiungo una scadenza / nuova scadenza / dove metto una scadenza
      aggiungi una scadenza per Beta / inserire una scadenza fiscale / come creo una scadenza
      voglio segnarmi una data importante / come mi metto un promemoria per il 20 / aggiungo io una data al calendario
      metti una scadenza per Beta / segna una scadenza nuova il 20
      segnami il rinnovo della polizza
      aggiungere a mano la tari / inserire a mano l'imu di Beta / una scadenza che non c'è tipo la tari
      ho inserito una scadenza sbagliata
    `,
    { clientGuide: ["kanban", "Usare la bacheca delle attività"] },
  ),
  guide(
    "studio",
    "Segnare una scadenza come fatta",
    `
      come segno fatta una scadenza / come tolgo una scadenza dall'elenco / dove segno che ho inviato la lipe
      ho già fatto la dichiarazione dove lo segno / come chiudo una scadenza / completare una scadenza
      la dichiarazione è partita la tolgo dall'elenco / questa l'ho già fatta come la spunto
      risulta ancora da fare ma è fatta
      come segno che la lipe è stata inviata / dove dico che la dichiarazione è stata inviata
      la lipe è già andata come la spunto / come chiudo una scadenza già passata
      la lipe l'ho inviata dove lo segno
    `,
  ),
  guide(
    "studio",
    "F24 dei clienti",
    `
      dove vedo gli f24 di tutti i clienti / dove controllo gli f24 dei clienti / dove sono gli f24 dei clienti
      dove seguo le quietanze dei clienti / dove valido il pagamento di un f24
      in che schermata vedo le deleghe di tutti / dove tengo d'occhio i modelli degli assistiti
    `,
  ),
  guide(
    "studio",
    "Revisionare documenti",
    `
      come si revisiona un documento / come approvo un documento
      cosa verifica il commercialista prima di approvare il bilancio di un cliente
      come valido un documento del cliente
      do l'ok a un documento dove si fa / dove metto il visto sul bilancio
    `,
  ),
  guide(
    "studio",
    "Carico di lavoro del team",
    `
      chi ha troppo lavoro / carico di lavoro dei collaboratori / chi segue quale cliente
      come distribuisco il lavoro / cosa stanno facendo i collaboratori / carico di lavoro del team
      come assegno un lavoro a un collaboratore / assegnare un'attività a un collega
      come passo un cliente a un'altra collega
      chi in studio ha più lavoro / lavori della squadra
      chi dei colleghi è più libero / vorrei passare una pratica a un altro / quante cose ha in mano ciascuno
      affido Beta a un altro dello studio
      dare un compito a un collega / affidare un lavoro alla collega
      il lavoro delle mie collaboratrici / cosa fanno le mie colleghe
    `,
  ),
  guide(
    "sicurezza",
    "Ripristinare i dati",
    `
      ripristino / come ripristino i dati / ripristina il backup / ho perso i dati / recuperare i dati
      come si ripristina un backup / si è rotto il computer ritrovo tutto / ho cambiato computer come recupero i dati
      si è bruciato il pc come riprendo tutto / ho cancellato roba per sbaglio torno a ieri
      mi hanno rubato il portatile i dati li ritrovo
    `,
  ),
  guide(
    "sicurezza",
    "Esportare i dati in chiaro",
    `
      come esporto i dati / esporta i dati / posso avere una copia dei miei dati / esportare tutto
      esporta in json / mi serve una copia di tutti i miei dati
      voglio portarmi via tutto su una chiavetta / se smetto di usare il programma mi porto via i dati
    `,
  ),
  guide(
    "sicurezza",
    "Backup e conservazione a norma",
    `
      il backup di telvara sostituisce la conservazione a norma
      dove imposto la conservazione dei documenti contabili
      la conservazione garantisce l'integrita di un documento informatico aziendale
      devo portare in conservazione anche le ricevute pec / conservazione a norma
      conservazione sostitutiva delle fatture / le fatture sono conservate a norma
      conservazione elettronica attiva / come archivio le fatture a norma / come conservo le fatture
      le fatture vengono archiviate per legge / basta il backup o serve altro / le fatture elettroniche chi le conserva
      le fatture le conserva il programma o devo farlo io
    `,
  ),
  guide(
    "sicurezza",
    "Accessi e password",
    `
      come cambio la password / ho dimenticato la password / non riesco ad accedere
      ho perso la password / cambiare password / non entro più / password sbagliata / non mi fa entrare
      non mi ricordo come si entra / mi chiede la parola d'ordine e non la so / vorrei una password più semplice
      mi ha bloccato dopo tre tentativi
      cambiare la mail con cui entro / ho cambiato indirizzo email per accedere
    `,
  ),
  guide(
    "sicurezza",
    "Dare accesso a un collega",
    `
      come do accesso a un collega / come aggiungo una collega / come aggiungo un utente / nuovo utente / disattiva un utente
      aggiungere un collaboratore / come do l'accesso al mio commercialista / creare un account per un dipendente
      come faccio entrare anche mia moglie nel programma / togliere l'accesso a chi non lavora più qui
      un'altra persona deve usare il programma / vorrei dare la password a mia figlia / mio figlio vorrebbe entrare nel programma
      la mia impiegata deve poterlo usare / ho assunto una ragazza in ufficio come la faccio entrare
      come aggiungo la mia commessa al programma
      una persona è andata via le tolgo l'ingresso / anche mio fratello vorrebbe vedere i conti
      far vedere i conti al mio socio
      vorrei che mio figlio usasse il programma / vorrei che lo usasse anche la segretaria
      deve poter fare le fatture ma non vedere i guadagni / uno che possa solo fatturare
    `,
  ),
  guide(
    "sicurezza",
    "Accessi falliti e storico",
    `
      chi ha modificato la fattura / storico delle operazioni / audit log / chi è entrato nel programma
      chi ha fatto questa modifica / come vedo cosa ha fatto un collega oggi / accessi falliti
      chi ha toccato questa fattura / voglio vedere chi ha cancellato una cosa / qualcuno è entrato col mio nome
      chi ha cambiato la fattura / chi ha messo questo pagamento / chi ha inserito questa spesa
      chi ha cambiato una registrazione / chi ha modificato i dati di un cliente
      come faccio a sapere chi ha cambiato un dato
      posso vedere cosa ha fatto il mio collaboratore
    `,
  ),
  guide(
    "sicurezza",
    "Chi vede i tuoi dati",
    `
      chi può vedere i miei dati / chi vede i miei dati / chi può vedere le mie fatture / il commercialista vede tutto
      altre aziende vedono i miei conti
      il mio commercialista cosa vede di me / altri possono guardare i miei numeri / i miei dipendenti vedono quanto guadagno
    `,
  ),
  guide(
    "core",
    "Un dato non compare",
    `
      non trovo la fattura / non vedo i dati / non vedo un documento / manca un cliente nell'elenco
      come mai non trovo più la fattura di Rossi / dove sono finite le fatture dell'anno scorso / è sparita una fattura / non vedo più niente / non trovo un documento / i dati non si aggiornano
      dove è finita la fattura
      ieri c'era e oggi non c'è più / l'ho inserita ma non la vedo / non mi compare un cliente / la lista è vuota come mai
    `,
  ),
  guide(
    "core",
    "Server non raggiungibile",
    `
      il server non risponde / server non raggiungibile / errore di connessione / non si collega
      telvara non si connette
      dice che non c'è collegamento / non carica niente / rimane fermo sulla rotellina
    `,
  ),
  guide(
    "core",
    "Che cosa non si fa con Telvara",
    `
      come faccio un preventivo / posso fare i ddt da qui / come si fa lo scontrino elettronico da telvara
      come inserisco un ordine / posso fare le buste paga con telvara / dove creo un documento di trasporto
      come gestisco il magazzino / cosa non si può fare con telvara
      fate anche i preventivi / bolle di consegna si fanno qui / ci posso tenere il magazzino
      fa anche gli scontrini
      le buste paga si fanno con questo programma
      collegare il conto in banca al programma / i movimenti della banca arrivano da soli / scaricare in automatico i movimenti del conto
    `,
  ),
  guide(
    "core",
    "Usare Telvara da un altro computer o dal telefono",
    `
      si può usare dal telefono / posso fare le fatture dal telefonino / c'è un'app per il cellulare / posso entrare da un altro computer / come lo uso da casa
      si può installare sul tablet / posso usare telvara su due computer
      la fattura la posso fare dal telefono
      in cantiere vorrei usarlo col cellulare / funziona sul mac / lo posso mettere sul portatile / da casa come ci entro
      esiste per iphone / lo apro anche dal tablet in cantiere / lo uso su due pc insieme
      mia moglie può entrare da casa
    `,
  ),
  guide(
    "core",
    "Aggiornare Telvara",
    `
      come aggiorno il programma / come installo l'aggiornamento / c'è una nuova versione / aggiornare telvara
      il programma non si aggiorna / l'aggiornamento non va avanti
      ho l'ultima versione / dove vedo se ci sono aggiornamenti / dove trovo gli aggiornamenti / ci sono aggiornamenti
      si aggiorna da solo / è uscita roba nuova nel programma
    `,
  ),
  guide(
    "core",
    "Imparare a usare Telvara",
    `
      esiste una guida / ci sono istruzioni
      c'è una guida del programma / dove trovo le istruzioni / c'è un manuale / tutorial / come imparo a usare telvara
      sono nuovo da dove imparo / fate un corso per usarlo / mi fai vedere come funziona il programma
      video o spiegazioni per cominciare
    `,
  ),
  guide(
    "core",
    "Aspetto, menu e uscita",
    `
      come metto lo sfondo scuro / tema scuro / troppo chiaro lo schermo / cambiare i colori del programma
      il programma mi dà fastidio agli occhi / modalità notte / come esco dal programma / come mi disconnetto
      chiudere la sessione / il menu occupa troppo spazio / come nascondo il menu a sinistra / logout
    `,
  ),
  guide(
    "core",
    "Notifiche e ricerca",
    `
      dove vedo le notifiche / cos'è la campanella / ho degli avvisi dove li leggo / il numero rosso in alto cos'è
      come cerco una cosa nel programma / dove si cerca / c'è una ricerca / cercare per nome o importo
    `,
  ),
  guide(
    "core",
    "Chiedere assistenza",
    `
      come contatto l'assistenza / non funziona / il programma si blocca / ho bisogno di aiuto da un operatore
      chi mi aiuta se non capisco una cosa / apri un ticket / voglio parlare con un operatore / assistenza / numero di assistenza / quanti ticket aperti
      il programma non parte / qualcosa nel programma non va
      il programma dà errore / è lento / ho un problema con il programma con chi parlo
      c'è un numero da chiamare / vorrei parlare con una persona vera / mi date una mano che non ci capisco niente
      si è bloccato tutto chi chiamo
      chiedere aiuto a qualcuno / a chi chiedo aiuto
    `,
  ),
  guide(
    "core",
    "Che cosa è Telvara Core",
    `
      cos'è telvara core / a cosa serve il core / dove sono salvati i miei dati / dove stanno i dati
      i miei dati stanno su internet o sul computer / dove finiscono le cose che scrivo
    `,
  ),
  guide(
    "bilancio",
    "Stampare il bilancio",
    `
      come stampo il bilancio / stampa del bilancio / dove scarico il conto economico in pdf / esportare il bilancio
      mi serve il bilancio da portare in banca / stampare lo stato patrimoniale
      la banca vuole il bilancio come lo tiro fuori / conto economico su carta
    `,
  ),
  guide(
    "bilancio",
    "Prima di salvare una chiusura",
    `
      come chiudo il bilancio / come si fa il bilancio di fine anno / chiusura di bilancio / come faccio la chiusura dell'anno / salvare il bilancio
      chiudo l'anno come si fa / cosa controllo prima di chiudere l'esercizio
    `,
  ),
  guide(
    "automazioni",
    "A cosa servono le regole automatiche",
    `
      automazioni / a cosa servono le regole automatiche / le parole chiave / cosa fanno le regole automatiche
      classificazione automatica / come funzionano le automazioni / cos'è una regola automatica
      come fa a capire da solo dove va una spesa / il programma decide da solo il conto
      a cosa servono le automazioni / le automazioni cosa fanno / perché ha messo da solo il conto
    `,
  ),
  guide(
    "automazioni",
    "Creare una regola",
    `
      come creo una regola / nuova regola automatica / crea una regola per Enel
      come automatizzo la classificazione / aggiungere una regola
      vorrei che le fatture di Enel andassero sempre sull'energia / far mettere sempre lo stesso conto a un fornitore
      le bollette di Enel mettile sempre tra l'energia / come gli insegno dove mettere una spesa
      ogni bolletta di Enel deve andare da sola nel conto giusto
    `,
  ),
  guide(
    "limiti-responsabilita",
    "Usare Kelvo",
    `
      come ti faccio le domande / come si usa questa chat / come cancello la chat
      voglio ricominciare la conversazione / cancellare le domande che ho fatto / cosa ti posso chiedere
    `,
  ),
  guide(
    "limiti-responsabilita",
    "Che cosa Kelvo non fa",
    `
      puoi registrare le fatture da solo / puoi pagare tu / fai tu la dichiarazione / puoi fare tu le cose
      cosa non puoi fare / puoi modificare i dati
      le cose le fai tu o devo farle io / puoi mandare tu le fatture / sei in grado di registrare al posto mio
    `,
  ),
];
