import {
  draftsAnswer,
  invoicesToPostAnswer,
  nextNumberAnswer,
  rejectedAnswer,
  sdiStatusAnswer,
  toClassifyAnswer,
  unsentInvoicesAnswer,
} from "../answers/exchange";
import { notesAnswer } from "../answers/notes";
import {
  partiesAnswer,
  partyAnswer,
  partyDataAnswer,
  paymentDaysAnswer,
  profileAnswer,
  rankingAnswer,
} from "../answers/parties";
import { missingInvoiceAnswer, recordingAnswer } from "../answers/recording";
import { reminderAnswer } from "../answers/reminder";
import { remindersAnswer } from "../answers/reminders";
import { type Topic, uses } from "./topic";

/** Documents on their way, customers and suppliers. */
export const records: Topic[] = [
  {
    id: "notes",
    subject: "nota di credito",
    next: "come mando la fattura allo sdi",
    examples: `
      come faccio a correggere una fattura / note di credito emesse / quante note di credito ho fatto / note di credito di ottobre
      elenco note di credito / ho note di credito / note di credito ricevute / note di credito fatte a Rossi
      la nota di credito a Rossi su quale fattura va / mi rendono la merce che avevo fatturato che documento faccio
      la nota di credito su che fattura va e quanto resta di quella / ci sono note di credito aperte / totale note di credito / mostrami le note di credito
      note di variazione emesse quest'anno / abbiamo fatto storni quest'anno / ultima nota di credito
      quante note credito / nota di credito / nota di debito td05 / nota di debito / nota di credito per un debito
      td05 quando si usa / quando serve una nota di debito td05 invece di una nuova fattura / td04
      cos'è una nota di credito / entro quando posso fare una nota di credito / quanto tempo ho per fare una nota di credito / quando si fa una nota di credito
      differenza tra nota di credito e nota di debito / che differenza c'è tra td04 e td05
      se sbaglio una fattura che faccio / una cliente mi riporta una cosa fatturata
      come correggo una fattura / se sbaglio una fattura come rimedio / come si rimedia a una fattura sbagliata / posso cancellare una fattura / annulla la fattura
      come registro un reso di merce / come annullo una fattura già inviata / come faccio una nota di credito
      ho sbagliato l'importo della fattura / ho sbagliato la fattura / storno di una fattura / storna la fattura
      modifica la fattura / elimina la fattura / posso modificare una fattura inviata
      fattura con importo sbagliato / ho sbagliato l'iva in una fattura già mandata / ho messo l'iva sbagliata / come faccio lo storno / fai una nota di credito a Rossi
      fattura doppia come la tolgo / ho mandato una fattura doppia al cliente / ho emesso due volte la stessa fattura
      ho fatto la fattura al cliente sbagliato / annullare fattura
      quando una nota di credito td04 deve riportare il riferimento alla fattura originaria / annullamento fattura
      il cliente ha annullato l'ordine ma ho già fatto la fattura / cancella la fattura
      un cliente mi rende della merce già fatturata che documento faccio / Rossi mi ha reso la merce che documento devo fare / mi rendono delle scarpe che gli avevo fatturato che documento serve
      vorrei disdire una fattura / voglio ritirare una fattura che ho mandato
      nota di credito dopo più di un anno recupero l'iva
      Rossi ha restituito un pezzo difettoso già fatturato / cliente ha reso un articolo che avevo fatturato
      posso fare uno sconto dopo aver mandato la fattura / posso fare una nota di credito se il cliente è fallito
      ho restituito della merce a Enel che documento mi deve fare / ho reso della merce al fornitore
      ho messo l'iva ma era reverse charge che faccio / ho sbagliato aliquota in fattura
      ho dimenticato la ritenuta in una fattura già mandata
      mi rendono un capo già fatturato che faccio / mi ridanno indietro dei capi già fatturati cosa faccio nel programma
      reso di merce fatturata / mi riportano roba che avevo fatturato cosa faccio / merce difettosa già fatturata
      ho fatto uno sconto dopo la fattura come lo sistemo / ho concesso uno sconto a fattura già inviata
      ho fatturato ma il lavoro non si fa più / ho fatturato un lavoro che poi è saltato cosa faccio
      ho fatturato di meno come rimedio / ho fatturato troppo / entro quando si emette la nota di credito
      la fattura è partita con un errore / due fatture per lo stesso lavoro come ne tolgo una
      una cliente rimanda indietro una cosa fatturata
      mi rendono due giacche già fatturate cosa faccio nel programma / un cliente con fattura mi riporta un maglione che faccio
      un cliente rende dei capi già fatturati che documento ci vuole / merce resa già fatturata che documento faccio
    `,
    answer: notesAnswer,
    guide: ["fatture", "Correggere una fattura con una nota"],
    intent: "stato_sdi",
    takes: ["party", "time"],
  },
  {
    id: "next-number",
    examples: `
      che numero ha la prossima fattura / numero prossima fattura / che numero metto in fattura
      a che numero di fattura sono arrivato / ultimo numero di fattura / a quale numero siamo arrivati con le fatture
      numerazione fatture / prossimo numero fattura / che numero devo dare alla fattura
      con l'anno nuovo la numerazione riparte / come si numerano le fatture
      la prima fattura dell'anno riparte dal numero 1 / a gennaio ricomincio da uno con i numeri / posso aprire l'anno con la fattura 1
    `,
    answer: nextNumberAnswer,
  },
  {
    id: "drafts",
    next: "dove vedo le ricevute dello sdi",
    examples: `
      fatture in bozza / ho bozze / bozze da finire / quante bozze ho / ho bozze in sospeso / fatture non finite
      quali clienti hanno bozze / quali fatture sono ancora in bozza / bozze da completare / c'è qualche fattura in bozza
      fatture da emettere / che fatture devo ancora emettere / a chi devo ancora fare fattura / chi deve ancora emettere fatture
      fatture lasciate a metà / bozze / emetti la fattura / valida la fattura
      come emetto la bozza / ho finito la bozza cosa faccio
      la fattura è ancora in bozza come la mando / come mando una fattura in bozza / è in bozza come la spedisco al cliente
      ci sono fatture iniziate e mai finite / fatture che ho cominciato e non finito
      ho iniziato una fattura e non l'ho finita
      ho qualche fattura da completare / fatture che non ho completato
      avevo cominciato una fattura dove la ritrovo / dove è finita la fattura che stavo facendo / riprendere la fattura iniziata ieri
      c'è una bozza per Rossi come faccio a mandarla
    `,
    answer: draftsAnswer,
    guide: ["fatture", "Dalla bozza alla registrazione"],
    intent: "fattura_non_inviata",
    takes: ["party", "time"],
  },
  {
    id: "unsent",
    subject: "fattura da inviare allo sdi",
    next: "dove vedo le ricevute dello sdi",
    examples: `
      ci sono fatture ancora da mandare allo sdi / quali fatture non sono state inviate allo sdi / ho fatture non ancora inviate / fatture da inviare
      fatture da mandare / quali fatture devo ancora mandare / quali fatture devo spedire
      ho fatture che devono ancora partire / ho fatture di ottobre non partite / fatture di marzo mai partite / devo trasmettere qualcosa allo sdi
      non ho inviato la fattura / fatture ferme / quali fatture sono ferme / fatture da inviare allo sdi / quali documenti devo spedire
      fatture non inviate / ho mandato tutte le fatture / devo inviare qualche fattura
      documenti da trasmettere allo sdi / fatture emesse ma non spedite / ci sono fatture da spedire
      fattura ancora da inviare / fatture da trasmettere / mi sono dimenticato di mandare qualche fattura
      tutte le fatture sono partite / come invio una fattura allo sdi / come invio una fattura / come si invia una fattura elettronica / non riesco a inviare la fattura
      manda la fattura / invia la fattura / come mando la fattura / spedisci la fattura al cliente
      ho fatto la fattura ma non parte / perché la fattura non parte / la fattura resta ferma e non va allo sdi
      come trasmetto la fattura / il pulsante invia con sdi è spento / non mi fa inviare la fattura / mandala
      invia la fattura di Rossi / non riesco a mandare la fattura
      ho una fattura scritta ma mai partita come si manda / come la faccio arrivare allo sdi
      il tasto per spedire la fattura è grigio
      cosa premo per mandare la fattura / mandare più fatture insieme
      l'ho preparata ma non l'ho spedita / da dove si trasmette
      c'è qualche fattura che deve partire / cosa è rimasto da spedire / ne ho da mandare
      c'è qualcosa che non ho mandato allo sdi / fatture fatte ma non spedite / mi manca qualche fattura da spedire
      ce n'è qualcuna che non è ancora partita / le fatture che ho fatto ieri sono partite tutte
      quelle che ho emesso questa settimana sono andate / come invio quella al condominio che non è partita
      ho fatture che devono ancora partire / fatture pronte che devono partire
    `,
    answer: unsentInvoicesAnswer,
    guide: ["sdi", "Inviare una fattura allo SDI"],
    intent: "fattura_non_inviata",
    area: ["SDI", uses("sdi", "fatture")],
    takes: ["party", "time"],
  },
  {
    id: "sdi-status",
    subject: "fattura inviata allo sdi",
    next: "come registro una fattura",
    examples: `
      come vedo se la fattura è arrivata / la fattura l'ha ricevuta
      le fatture sono arrivate ai clienti / stato sdi / qual è lo stato sdi / esito sdi / come sono messe le fatture con lo sdi
      che fine ha fatto la fattura / la fattura è arrivata / la fattura è arrivata al cliente
      la fattura è partita / la fattura è stata scartata / fatture in coda
      la fattura non è stata inviata allo sdi: qual è lo stato sdi / ricevute sdi / consegna sdi
      quali fatture non sono ancora state consegnate / fatture non ancora consegnate
      fatture consegnate / lo sdi ha accettato le fatture / la fattura di Rossi è stata consegnata
      Rossi ha ricevuto la fattura / fatture in attesa di esito / coda sdi / stato invii
      le fatture sono arrivate / le fatture di ottobre sono arrivate tutte / le fatture di marzo sono state consegnate / stato delle fatture elettroniche / hanno ricevuto le fatture / controllo fatture
      cosa vuol dire in coda / cosa significa consegnata / che differenza c'è tra inviata e consegnata
      cosa vuol dire non inviata / cosa significano gli stati sdi / cosa vuol dire lo stato inviata
      le fatture sono a posto / c'è qualcosa in sospeso con lo sdi / problemi con lo sdi
      le mie fatture sono a posto / tutte le fatture sono state consegnate / la fattura a Rossi è partita
      la fattura di Rossi è partita / è partita la fattura di ieri / quanto tempo ci mette lo sdi
      dove vedo le ricevute dello sdi / quando arriva la risposta dello sdi
      quanto ci mette lo sdi a rispondere
      dove guardo se una fattura è arrivata al cliente / una fattura è arrivata / una fattura è stata ricevuta dal cliente / come controllo se è stata consegnata / dove vedo l'esito dell'invio
      la fattura è in coda da ieri cosa faccio
      l'agenzia l'ha presa o no la mia fattura
      una fattura è stata accettata
      Rossi l'ha ricevuta la fattura / la fattura a Rossi è arrivata a destinazione
      Rossi dice che non ha ricevuto la fattura
      c'è qualche fattura bloccata / fatture bloccate / fatture in sospeso con lo sdi
      le fatture di ottobre sono andate tutte / quali fatture sono ancora aperte con lo sdi
      le ultime fatture sono state accettate / hanno accettato le mie fatture
    `,
    answer: sdiStatusAnswer,
    guide: ["sdi", "Leggere lo stato SDI"],
    intent: "stato_sdi",
    sources: ["ADE-FE-GUIDA-001"],
    area: ["SDI", uses("sdi", "fatture")],
    takes: ["party", "time"],
  },
  {
    id: "rejected",
    subject: "fattura scartata",
    next: "dove vedo le ricevute dello sdi",
    examples: `
      perché è stata scartata la fattura / la fattura scartata la devo rifare da capo / devo rifarla da capo / perché la fattura è stata rifiutata / fatture scartate
      ho fatture scartate / ci sono fatture scartate / quali fatture sono state scartate
      quante fatture scartate / motivo dello scarto / perché mi hanno scartato la fattura / perché hanno scartato la 12
      perché lo sdi ha rifiutato la fattura / fattura respinta come mai / che errore ha dato lo sdi
      errore fattura scartata / codice errore dello sdi cosa vuol dire / errore 00417 / codice scarto 00305
      fatture rifiutate / perché non è passata la fattura / codice errore dello scarto
      cosa c'era di sbagliato nella fattura scartata / fatture respinte dallo sdi
      come mai è stata scartata la fattura di Rossi / scarti sdi / ci sono scarti / fatture dei clienti scartate
      fattura scartata cosa faccio / cosa devo fare se la fattura è scartata / cosa vuol dire scartata
      come rimando una fattura scartata / fattura rifiutata come la correggo
      come correggo una fattura scartata / cosa succede se lo sdi scarta la fattura
      la fattura scartata va rifatta / cosa significa 00417 / 00305 cosa vuol dire / 00404
      ci sono errori nelle fatture / fattura elettronica rifiutata dal cliente / errori fatture
      entro quando devo rimandare la fattura scartata / entro quando va rimandata
      quanti giorni ho per rimandare una fattura scartata / se me ne scartano una quanti giorni ho
      mi hanno scartato qualcosa / ne hanno bocciata una
      quella che mi hanno bocciato l'ho sistemata / c'è qualche scarto
      lo sdi me ne ha bocciata qualcuna / perché la fattura di Rossi è tornata indietro / fatture tornate indietro
      fatture bocciate / me ne hanno respinta qualcuna / c'è qualche fattura scartata in giro
      cos'ha che non va la fattura 37 / cosa c'è che non va nella fattura
      cosa ha scritto lo sdi / il messaggio dello sdi sulla fattura scartata
    `,
    answer: rejectedAnswer,
    guide: ["sdi", "Fattura scartata"],
    intent: "stato_sdi",
    takes: ["party", "time"],
  },
  {
    id: "to-post",
    subject: "fatture da registrare",
    next: "come registro un incasso",
    examples: `
      fatture da registrare / quali documenti sono da registrare ora / quali documenti devo registrare ora
      devo registrare la fattura: manca il documento / cosa manca per la prima nota
      che cosa manca per la prima nota / documenti fuori contabilità / fatture non registrate
      quante fatture ho già registrato / fatture già contabilizzate / quante ne abbiamo registrate a ottobre
      fatture da contabilizzare / cosa devo registrare / quante fatture devo ancora registrare
      quante fatture passive ho ancora da registrare / fatture dei fornitori ancora da registrare
      fatture non ancora in contabilità / le fatture sono tutte registrate / documenti da contabilizzare
      c'è qualcosa da registrare / fatture passive da registrare / registrazioni da fare
      manca qualcosa in contabilità / fatture senza registrazione / quali documenti mancano in prima nota
      come si registra una fattura di un fornitore arrivata oggi / come registro la nota di credito di un fornitore / come registro una fattura passiva / come registro una fattura / registra la fattura
      posso registrare io la fattura del cliente / dove trovo le fatture da contabilizzare
      registra in contabilità la fattura / come contabilizzo una fattura / dove registro le fatture
      registrare fattura di acquisto / contabilizza la fattura di Enel
      come contabilizzo in prima nota una nota di credito ricevuta da un fornitore
      ho registrato tutto / è tutto registrato a ottobre / Beta ha registrato tutto ottobre
      a che punto è la contabilità di Beta / a che punto siamo con la contabilità
      quante fatture mi restano da contabilizzare / quante me ne restano da registrare
    `,
    answer: invoicesToPostAnswer,
    guide: ["prima-nota", "Registrare le fatture"],
    intent: "fattura_da_registrare",
    area: ["prima nota", uses("contabilita")],
    takes: ["party", "time"],
  },
  {
    id: "to-classify",
    examples: `
      quali documenti sono da classificare / righe senza conto / documenti da classificare
      fatture senza centro di costo / documenti senza centro / cosa c'è da classificare / righe da classificare / fatture da classificare
      righe senza conto o centro
      righe a cui manca il conto / a quali righe manca il conto
      come si classifica una riga
    `,
    answer: toClassifyAnswer,
    intent: "fattura_da_registrare",
  },
  {
    id: "recording",
    examples: `
      registrare un bonifico ricevuto da Rossi / dove registro un incasso / dove registro l'incasso / come registro un incasso
      come collego un pagamento alla sua fattura / come abbino un bonifico a una fattura
      dove metto un pagamento ricevuto / come inserisco un incasso / dove inserisco il bonifico del cliente
      come registro un pagamento / dove segno che mi hanno pagato / come segno una fattura come incassata
      come segno che ho pagato l'affitto / come segno pagata una fattura / dove segno l'incasso / dove metto i soldi che ho ricevuto
      mi hanno pagato dove lo scrivo / registra l'incasso della fattura / registrare l'incasso di una fattura
      inserire incasso fattura / la fattura come registro l'incasso / registra incasso fattura di Rossi
      segna incassata la fattura / segna come pagata la fattura / come registro il pagamento di un fornitore
      registra pagamento fornitore / registrare il pagamento della fattura passiva
      inserire pagamento fornitore / come segno pagata la fattura di un fornitore
      ho pagato un fornitore dove lo registro / segna pagata la bolletta / come registro un incasso parziale
      incasso parziale / il cliente ha pagato solo una parte / saldo parziale del cliente
      mi ha dato un acconto come lo registro / come registro un acconto su una fattura di acquisto
      il cliente mi ha dato i soldi in contanti come lo segno / incassata solo metà fattura / cliente ha pagato meno come faccio
      pagamento parziale / come registro un pagamento parziale / saldo parziale fornitore
      ho pagato solo una parte al fornitore / ho dato un acconto al fornitore / incasso in prima nota
      come registro un incasso in prima nota / prima nota di un pagamento / registrare incasso nella prima nota
      scrittura dell'incasso in prima nota / mi ha pagato metà fattura / mi hanno pagato solo metà
      ha pagato solo un pezzo / se il bonifico copre due fatture
      mi ha pagato in contanti dove lo scrivo / è arrivato il bonifico cosa devo fare qui
      non trovo dove mettere che mi hanno pagato
      Rossi mi ha dato in mano i soldi come lo segno
      non riesco a trovare dove si segna che un cliente ha pagato / non so dove scrivere che mi hanno pagato
      ho dato dei soldi a Enel dove lo scrivo / Rossi mi ha pagato devo fare qualcosa nel programma
    `,
    answer: recordingAnswer,
    isWay: true,
    intent: "dove_registro_incasso",
    takes: ["party", "time", "account", "amount"],
  },
  {
    id: "missing-invoice",
    examples: `
      la fattura non la vedo negli incassi / non trovo la fattura tra gli incassi
      la fattura non compare nelle partite aperte / fattura sparita dagli incassi
      perché non vedo la fattura da incassare / non vedo il pulsante incassa
      la fattura non compare tra quelle da pagare / perché una fattura non compare tra incassi e pagamenti
    `,
    answer: missingInvoiceAnswer,
    guide: ["fatture", "Perché una fattura non compare tra incassi e pagamenti"],
    intent: "fattura_non_visibile_incassi",
  },
  {
    id: "reminder",
    examples: `
      scrivimi due righe per sollecitare Rossi / scrivimi un sollecito per Rossi / testo per sollecitare Rossi
      preparami una mail per sollecitare Rossi / scrivimi due righe per sollecitarlo / mi scrivi due righe per Rossi
      bozza di sollecito per Rossi / testo del sollecito / scrivimi una mail di sollecito gentile
      scrivigli un sollecito per le fatture dei clienti / preparagli due righe per le fatture non pagate
      scrivimelo tu il sollecito / scrivigli una mail per le fatture dei clienti / fammi due righe per Rossi / fammi due righe per loro per le fatture dei clienti
      scrivi due righe a Rossi per i soldi che mi deve / due righe per ricordare a Rossi di pagare
      mi butti giù un messaggio per Rossi che non paga / un messaggio gentile per Rossi che è in ritardo
      come glielo scrivo a Rossi che deve pagarmi / come scrivo a un cliente che non paga senza offenderlo
      mi prepari un messaggio per chi non paga
      gli mando un sollecito / dici che mando un sollecito a Rossi
      scrivi a Rossi che mi deve pagare / scrivi a Rossi di pagarmi
    `,
    answer: reminderAnswer,
    takes: ["party"],
  },
  {
    id: "reminders",
    subject: "i solleciti",
    examples: `
      ho già mandato un sollecito a Rossi / ho mandato solleciti / solleciti inviati / l'ho già sollecitato
      il sollecito a Rossi è già stato fatto / Rossi l'abbiamo già sollecitato
      gli ho già scritto un sollecito / quando ho sollecitato Rossi / l'ultimo sollecito a Rossi quando è partito
      quanti solleciti ho mandato / abbiamo già sollecitato Rossi / a chi ho già mandato solleciti
      è partito il sollecito per Rossi / le ho già mandato un promemoria di pagamento / Rossi è già stato sollecitato
    `,
    answer: remindersAnswer,
    takes: ["party", "time"],
  },
  {
    id: "ranking",
    subject: "clienti",
    examples: `
      quanto vale Rossi sul totale / chi è cresciuto di più rispetto al mese prima / miglior cliente / chi è il mio miglior cliente / clienti principali / i clienti più grandi
      clienti per fatturato / classifica clienti / a chi fatturo di più / chi compra di più / top clienti
      chi mi fa guadagnare di più / quale cliente fattura di più / fatturato per cliente
      quali clienti contano di più / primi 5 clienti / clienti che hanno comprato di più quest'anno
      qual è il cliente più importante / chi mi ha dato più lavoro / quanto pesa il primo cliente
      ripartizione del fatturato per cliente / miglior fornitore / fornitori principali / da chi compro di più
      dove spendo di più tra i fornitori / classifica fornitori / spesa per fornitore / chi mi costa di più
      fornitori più grandi / qual è il fornitore più caro / a quale fornitore do più soldi / top fornitori
      acquisti per fornitore / da quale fornitore spendo di più / chi è il fornitore più importante / i fornitori più cari
      dove guadagno di più / con chi guadagno di più / con chi lavoro di più
      chi fattura di più tra i miei clienti / fatturato di ogni cliente / fatturato 2026 cliente per cliente / fatturato cliente per cliente / dammi il fatturato di ogni cliente
      quanto ha fatturato ogni cliente / il mio miglior cliente / qual è il mio cliente migliore quest'anno
      il mio cliente migliore / il cliente migliore del 2026
      qual è il mio cliente più grande / numero fatture per cliente
      quali clienti superano i 50000 euro di fatturato / clienti sopra i 10000 euro
      lista dei fornitori con quanto ho speso / quanto ho speso per ogni fornitore
      elenco fornitori con importi / quale cliente mi fa lavorare di più
      qual è il cliente che mi fa lavorare di più / acquisti divisi per fornitore / fatturato diviso per cliente
      quali clienti sono cresciuti rispetto all'anno scorso / chi è cresciuto di più / quali clienti sono calati
      quanto pesa Enel sui miei acquisti / quanto pesa Rossi sul mio fatturato / chi compra meno / chi mi compra di più
      il mio fatturato dipende troppo da un cliente / mettimi in fila i clienti per fatturato
      quale cliente è cresciuto di più / chi è calato di più / clienti in crescita
      quale azienda è cresciuta di più da marzo ad aprile / con chi ho fatturato di più quest'anno
      quale azienda ha fatturato meno ad aprile
      tra i fornitori a chi diamo più soldi
      chi mi porta più soldi / i fornitori dove lascio più soldi / chi ha calato gli ordini / chi compra meno di prima
      da chi dipendo di più / chi mi dà da vivere / chi mi frutta di più
      i clienti in ordine di importanza / clienti dal più grande al più piccolo / metti in fila i clienti per fatturato
      chi è il cliente più piccolo / vendite per cliente / fatturato in ordine crescente / clienti in ordine decrescente di fatturato
      metti in fila i clienti per fatturato / fornitori in ordine di spesa
      dove compro di più / che percentuale fa Rossi del mio fatturato
      qual è il cliente che mi rende meno / il cliente che mi rende di più / chi mi rende poco
      il cliente che fattura meno / qual è quello che fattura di meno
      chi è cresciuto rispetto al trimestre scorso / chi è calato a ottobre
    `,
    answer: rankingAnswer,
    intent: "partite_aperte",
    takes: ["party", "time", "account", "amount"],
  },
  {
    id: "profile",
    subject: "della mia azienda",
    examples: `
      che regime ho / sono mensile o trimestrale / in che regime sono / qual è la mia partita iva / la mia partita iva
      qual è il mio codice sdi / la mia pec / i dati della mia azienda / sono in contabilità semplificata o ordinaria
      l'iva la pago ogni mese o ogni trimestre / qual è il mio codice destinatario / che regime fiscale ho
      sono forfettario / dati aziendali / la pec di Beta / pec di Beta / codice sdi di Beta / che regime ha Beta / partita iva di Beta / il codice fiscale di Beta / Beta è mensile o trimestrale
      il nostro iban / su che conto ci devono pagare i clienti / iban da dare al cliente per il bonifico / il codice fiscale della nostra ditta
      mi serve l'iban della ditta da girare a Rossi / che codice univoco do ai fornitori per le fatture / che pec ha Beta
      l'iva la pago ogni tre mesi giusto / faccio l'iva mensile io / sono mensile io / verso l'iva ogni mese o ogni tre
      sono in regime forfettario / siamo forfettari / che codice ateco ho / qual è il mio ateco / l'ateco della mia attività
      Beta ha dipendenti / Beta ha dei dipendenti o no / risulta che ho dipendenti
    `,
    answer: profileAnswer,
  },
  {
    id: "payment-days",
    examples: `
      in quanti giorni mi pagano i clienti / tempi medi di pagamento / tempo medio di incasso
      dopo quanto paga Rossi / quanto ci mette Rossi a pagare / chi paga peggio / chi mi paga meglio / chi paga più tardi
      chi paga sempre in ritardo / i clienti pagano puntuali / perché i clienti pagano tardi
      Rossi paga puntuale / Rossi paga in orario / Rossi è puntuale / Rossi è un buon pagatore / Rossi è affidabile nei pagamenti / giorni medi di incasso / quale cliente ci mette di più a pagare
      ritardo medio dei pagamenti / quanto tempo ci mettono a pagarmi / chi paga bene / dso
      chi mi ha pagato in ritardo / chi mi ha pagato in ritardo quest'anno / Rossi quando paga di solito
      Rossi paga di solito in ritardo / quando paga di solito Rossi / di solito in quanto mi pagano / in quanto tempo pagano
      chi è il più lento a pagare / chi paga con più calma / chi è il più puntuale a pagare / Rossi è lento a pagare
      in media dopo quanti giorni vedo i soldi / Rossi è uno che paga / dopo quanto vedo i soldi
      i miei clienti sono puntuali / c'è da fidarsi di Rossi per i pagamenti
      Rossi ha mai pagato in anticipo / in ritardo ha mai pagato Rossi / Rossi ha pagato in ritardo qualche volta / Rossi paga prima della scadenza
      quale cliente è il più puntuale / il cliente più lento a saldare / chi dei clienti salda sempre nei termini / Rossi salda di solito o devo corrergli dietro
      Rossi ritarda spesso / Rossi salda regolarmente / Rossi è abituato a pagare tardi
    `,
    answer: paymentDaysAnswer,
    intent: "partite_aperte",
    takes: ["party"],
  },
  {
    id: "party",
    examples: `
      com'è la situazione con Rossi / dimmi tutto su Rossi / situazione di Rossi / situazione con Enel / Rossi
      Rossi è un buon cliente / conviene lavorare con Rossi / da quanto tempo lavoro con Rossi
      scheda di Bianchi / cosa sai di Rossi / riepilogo Rossi / storico di Rossi / rapporti con Enel
      che rapporti ho con Bianchi / parlami di Rossi / informazioni su Rossi / come va con Rossi / punto su Enel
      estratto conto di Rossi / situazione contabile di Rossi / conto di Rossi / mastrino di Rossi / partitario di Enel
      scheda cliente Rossi / Enel / saldo Rossi / saldo di Enel
      come siamo messi con Rossi / come siamo messi con Enel / a che punto siamo con Rossi
      da quando è cliente Rossi / da quando compra da me Rossi
      raccontami di Rossi / tutto su Rossi / con Rossi com'è andata finora
      Rossi com'è messo / come sta messo Bianchi / come stanno le cose con Enel
    `,
    answer: partyAnswer,
    takes: ["party", "time"],
  },
  {
    id: "party-data",
    examples: `
      partita iva di Rossi / piva Rossi / codice fiscale di Bianchi / pec di Rossi / codice sdi di Rossi
      indirizzo di Rossi / email di Rossi / dove sta Rossi / mi dai la partita iva di Rossi
      codice destinatario di Rossi / qual è la pec di Enel / dati di Rossi / telefono di Rossi / mail di Bianchi
      sede di Enel / anagrafica di Rossi / codice univoco di Rossi
      dove mando la roba a Rossi / in che via sta Rossi / come contatto Rossi / il numero di Rossi / che numero di telefono ha Rossi / hai il suo numero di telefono / il suo numero
    `,
    answer: partyDataAnswer,
    guide: ["fatture", "Clienti e fornitori"],
    intent: "partite_aperte",
    takes: ["party"],
  },
  {
    id: "parties",
    subject: "clienti",
    examples: `
      quanti clienti ho / quanti fornitori ho / elenco clienti / elenco dei fornitori / chi sono i miei clienti
      lista clienti / quali clienti ho in anagrafica / quanti clienti abbiamo / quali fornitori ho
      dove trovo l'elenco dei miei clienti
      clienti nuovi / mostrami i clienti / quante aziende seguo / quanti clienti segue lo studio
      elenco delle aziende clienti / chi sono i clienti dello studio / quali clienti sono trimestrali / chi liquida l'iva ogni tre mesi
      elenco clienti forfettari / clienti in contabilità semplificata / quali clienti sono in regime ordinario
      quali aziende sono mensili / clienti forfettari / chi sono i clienti / chi dei miei clienti è trimestrale
      da quanti fornitori compriamo / chi tra i miei è in forfettario / quanti dei miei clienti sono forfettari
      quanti clienti trimestrali ho / quali dei miei sono in semplificata / chi è in regime forfettario
      chi ha dipendenti / quali clienti hanno dipendenti / chi non ha dipendenti / le ditte con dipendenti
      chi è trimestrale / chi è mensile e chi trimestrale / chi è soggetto a irap / quali hanno l'iva trimestrale
      che fornitori abbiamo / che clienti ho io
      fornitori di Beta
    `,
    answer: partiesAnswer,
    guide: ["fatture", "Clienti e fornitori"],
    intent: "partite_aperte",
  },
];
