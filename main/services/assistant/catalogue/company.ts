/*
 * Pairs sample questions about taxes, results and the books with the functions that answer them.
 * Each entry is plain data: slash-separated phrases, a function reference and optional hints such
 * as the details it takes or the guide it points to. The answer functions run only when a caller
 * invokes them, but the uses(...) calls and the wrapping of resultAnswer by orFlatRateIncome
 * happen once, at load. Ids must stay unique because the catalogue indexes by them, whereas an
 * intent may repeat: the cash and bank entries share one. The array is spread into the catalogue
 * in the order written.
 */
import { bankAnswer, cashAnswer, depreciationAnswer, journalAnswer, receiptsAnswer } from "../answers/books";
import { companyAnswer } from "../answers/company";
import { budgetGuidance, dataQuality } from "../answers/company-data";
import { deadlinesAnswer } from "../answers/deadlines";
import { f24Answer, f24ReceiptAnswer } from "../answers/f24";
import { orFlatRateIncome } from "../answers/flat-rate";
import { ravvedimentoAnswer } from "../answers/late-payment";
import { resultAnswer } from "../answers/results";
import { vatAnswer } from "../answers/vat";
import { vatRatesAnswer } from "../answers/vat-rates";
import { type Topic, uses } from "./topic";

/** Taxes, results and the books. */
export const company: Topic[] = [
  {
    id: "vat",
    subject: "iva",
    examples: `
      quanta iva devo versare / la prossima iva quando scade e quant'è / iva trimestrale quanto viene / chi versa l'iva trimestrale e quanto deve / l'iva scaduta l'ho pagata / l'iva di questo trimestre è più alta di quella dello scorso / quanto devo versare di iva / iva da versare / iva da pagare / saldo iva / iva / l'iva
      iva detraibile sugli acquisti di marzo / mi dici l'iva degli acquisti di marzo / perché l'iva viene così alta / come mai pago tanta iva
      qual è il saldo iva / liquidazione iva / liquidazione iva da controllare
      liquidazione / verifica della liquidazione / la liquidazione quadra / i registri quadrano
      controlla iva e liquidazione del periodo / iva del quarto trimestre / iva di ottobre / iva primo trimestre
      quanta iva pago a giugno / iva a debito / iva a credito / quanto ho di iva a credito / ho credito iva
      sono a credito di iva / quando devo pagare l'iva / quando scade l'iva / quando pago l'iva / iva scaduta
      ho iva arretrata / quanta iva / quanto pago di iva / quanto ho pagato di iva quest'anno
      ho pagato l'iva di settembre / ho già versato l'iva / iva vendite e iva acquisti di ottobre
      iva sulle vendite / iva sugli acquisti / quanto è l'iva del mese / registri iva
      i registri iva quadrano con la liquidazione / controlla i registri iva / verifica iva
      devo versare l'iva questo mese quanto viene / quanto viene di iva / l'iva da versare quanto viene
      quanta iva risulta da versare / importo iva novembre / iva nov / iva trimestre
      quanto viene l'iva questo mese / credito iva da riportare / iva entro il 16 / l'iva è a debito o a credito
      quanto devo all'erario di iva / quali clienti hanno iva da versare / l'iva di questo mese quanto fa
      l'iva quanto mi costa / quanto devo dare di iva allo stato / saldo iva stimato del mese
      quanta iva stimata ho / qual è l'iva stimata / iva stimata / debito iva stimato
      quanto devo versare di iva stimata / stima dell'iva / iva prevista / stima iva del mese / iva presunta
      come calcolo l'iva / come si calcola la liquidazione / come faccio la liquidazione iva
      come si arriva all'iva di marzo / da dove esce l'iva che devo versare / mi spieghi i conti dell'iva di maggio
      come viene fuori quella cifra dell'iva / fammi vedere il calcolo dell'iva
      dove calcolo la liquidazione / come si calcola l'iva da versare / fai la liquidazione / calcola l'iva
      come verifico che i registri iva quadrino con la liquidazione del trimestre / chi è in ritardo con l'iva / qualcuno è indietro con l'iva
      quali clienti sono in ritardo con l'iva / chi non ha versato l'iva / clienti con iva scaduta
      iva trimestrale versata / l'iva di Beta è stata versata / Beta ha versato l'iva / l'iva è stata pagata
      stiamo pagando più iva dell'anno scorso / paghiamo più iva di prima / l'iva è aumentata
      quali clienti sono a credito iva / chi è a credito di iva / Beta con l'iva è a credito o a debito
      Beta è in ritardo con l'iva / quando ho pagato l'iva l'ultima volta / quanta iva pago al mese in media / in che mese ho versato più iva
      Beta deve versare iva per dicembre
      con l'iva sono sopra o sotto questo mese / e Beta la sua iva / l'iva di Beta a quanto ammonta / la sua iva quant'è / con l'iva vado a credito o a debito / Beta com'è messa con l'iva a credito o a debito / quanta iva mi tocca
      di iva come sono messo / iva da tirare fuori / quanta iva mi tornano indietro
      conteggio iva di ottobre vendite meno acquisti / iva vendite meno iva acquisti / il conto dell'iva del mese
      se l'iva di settembre l'ho data o no / l'iva di settembre l'ho versata o no
      non mi ricordo se l'iva l'abbiamo pagata / quant'era l'iva di ottobre
      situazione iva dei clienti / riepilogo iva di tutti / chi è sotto con l'iva / chi dei clienti è indietro con l'iva / clienti con iva a debito / con l'iva è a credito o a debito Beta / l'iva di quest'anno è un credito o un debito
      fino a quando ho tempo per l'iva del terzo trimestre / entro che giorno va pagata l'iva di ottobre
      chi è messo peggio con l'iva / chi dei miei è indietro con l'iva
    `,
    answer: vatAnswer,
    tellsClients: ["all", "which"],
    guide: ["iva", "Calcolare la liquidazione IVA"],
    intent: "iva_da_controllare",
    takes: ["time", "amount"],
  },
  {
    id: "vat-rates",
    subject: "per aliquota iva",
    examples: `
      vendite di ottobre per aliquota iva / acquisti di ottobre per aliquota / vendite divise per aliquota, imponibile e imposta
      imponibile e iva per aliquota / riepilogo iva per aliquota del trimestre / riepilogo acquisti per aliquota
      totali del registro vendite aliquota per aliquota / quanto ho fatturato al 10% / quanto ho venduto al 22% a ottobre
      imponibile al 22% di novembre / iva al 10% sulle vendite di ottobre
      quanto abbiamo comprato con iva al 10 / dividi il fatturato tra 10 e 22 per cento
      totale fatture in reverse charge / quanto ho fatturato in reverse charge quest'anno / suddivisione del fatturato per aliquote iva
      quanta iva al 22 ho sugli acquisti / iva al 10 delle fatture ricevute a marzo / la parte al 22 per cento di novembre quant'è
      che imponibile ho al 10 per cento a marzo / imponibile e imposta degli acquisti di ottobre
      vendite di marzo imponibile iva e totale / totale degli acquisti con imponibile e iva a parte
    `,
    answer: vatRatesAnswer,
    takes: ["party", "time"],
  },
  {
    id: "f24",
    subject: "f24",
    examples: `
      quali f24 devo pagare / chi paga il 16 / chi ha da versare il 16 / chi deve pagare cosa il 16 / a febbraio cosa devo versare / quali clienti pagano l'inps a febbraio / f24 da pagare / f24 da pagare entro fine mese / f24 / f24 scaduti
      tasse da pagare da qui a fine mese / cosa mi aspetta di tasse a giugno / di tasse quanto mi costerà quest'anno
      quali f24 devo versare / f24 in scadenza / tasse da pagare / quante tasse devo pagare
      quanto devo di tasse / tributi da versare / deleghe in scadenza / f24 del mese / f24 da preparare
      prossimo f24 / quando devo pagare il prossimo f24 / contributi da versare / ritenute da versare
      inps da pagare / quanto devo allo stato / quanto devo al fisco / devo soldi allo stato / imposte da pagare / ho f24 arretrati
      Beta cosa versa il 16 / c'è qualche f24 non pagato / f24 rimasti indietro / f24 di dicembre / quanto devo versare il 16 / quali clienti hanno f24 scaduti
      f24 dei clienti questa settimana / a fine mese devo pagare qualcosa di tasse / che tasse ho questo mese
      devo pagare tasse a fine novembre / ci sono tasse da pagare entro fine mese
      quali f24 dei clienti deve autorizzare il commercialista questa settimana / quanto devo versare
      tasse in arretrato / ho tasse non pagate / versamenti in scadenza / quanto pago di tasse a dicembre
      f24 aperti / quanto c'è da pagare di f24 / quando si paga il prossimo f24 / quanto devo di inps
      acconto imposte quanto pago / acconto irpef novembre / quanto pago di contributi / quante tasse ho pagato quest'anno / f24 pagati
      quante tasse pago sul 2026 più o meno / Beta quanto deve pagare di acconto a novembre
      ho pagato l'f24 / quanto ho versato di f24 / quanto ho speso in contributi obbligatori
      quanto ho pagato di tasse nel 2026 / f24 già versati / quali f24 ho pagato
      l'f24 di ottobre è stato pagato / tasse pagate / contributi versati quest'anno
      quanto ho versato allo stato / ho già pagato gli f24 di novembre / elenco f24 pagati
      quanto ho pagato di inps / come pago l'f24 / dove pago l'f24 / paga l'f24 / come si paga un f24
      posso pagare l'f24 da qui / l'f24 si paga in banca / posso pagare l'f24 con telvara
      quanto versa Beta il 16 / quanto deve versare Beta a dicembre / quanto versa Beta per il quarto trimestre / Beta quanto versa per il terzo trimestre e quando
      che f24 ci sono da fare / ci sono f24 da fare entro venerdì / quanto era la tari / importo della tari
      f24 bloccato cosa vuol dire / come pago l'iva / come pago le tasse / quanto metto via per le tasse
      quanto devo mettere da parte per le tasse / quante tasse pagherò / tasse previste / quando pago le tasse
      come sto messo con il fisco / sono in regola con le tasse / ho debiti con il fisco
      sono a posto con le tasse / rata inps di novembre pagata / quando è la prossima rata inps / l'inps quand'è / quanto versiamo lunedì
      quanto devo di tari / quanto devo di imu / la rata dell'inps / cos'è un f24 / prossima rata inps
      quanto mi chiede lo stato / cosa vuole il fisco da me / c'è qualche modello da pagare in banca / deleghe da addebitare / quanto mi costa il fisco quest'anno
      quanto ho lasciato allo stato / quanto si prende lo stato / mi restano tasse da saldare
      quanti soldi dovrei tenere da parte per le tasse / quanto devo tenere da parte per tasse e inps di quest'anno / quanti soldi metto via per le tasse
      devo ancora qualcosa all'inps / devo dei soldi all'inps / ho ancora qualcosa in sospeso col fisco
    `,
    answer: f24Answer,
    tellsClients: ["all", "which"],
    guide: ["f24", "Dal modello al pagamento confermato"],
    intent: "f24_da_pagare",
    area: ["F24", uses("cash")],
    takes: ["time"],
  },
  {
    id: "f24-receipts",
    examples: `
      ho pagato l'f24 ma manca la quietanza / f24 senza quietanza / f24 senza ricevuta
      ho perso la ricevuta dell'f24 come la recupero / dove metto la quietanza / dove metto la ricevuta di un f24 / dove carico la quietanza dell'f24 / manca la ricevuta dell'f24 / quietanze mancanti / ho pagato l'f24 ma manca la ricevuta
      quali f24 non hanno la quietanza / ricevute di pagamento mancanti / quietanza f24 / quietanze da caricare
      f24 pagati senza quietanza / dove trovo la quietanza / come scarico la quietanza
      dove metto la quietanza che mi ha dato la banca
      quale quietanza prova il pagamento di un f24 / dove allego la quietanza / cos'è la quietanza
      ho pagato l'f24 ma non ho la ricevuta / mi serve la ricevuta di un pagamento
      per quali f24 non abbiamo ancora la ricevuta della banca / f24 pagati di cui non ho la prova
      prova del pagamento dell'f24 / attestazione di pagamento dell'f24
      mi manca la prova che l'f24 è stato addebitato
      la ricevuta dell'f24 di settembre ce l'ho caricata / le quietanze ci sono tutte / ho caricato tutte le quietanze
    `,
    answer: f24ReceiptAnswer,
    guide: ["f24", "Quietanza di un F24"],
    intent: "f24_senza_quietanza",
    area: ["F24", uses("cash")],
  },
  {
    id: "deadlines",
    examples: `
      quali sono le prossime scadenze / prossime scadenze / scadenze di Beta da qui a fine mese / scadenze fiscali / scadenze fiscali urgenti
      che adempimenti ci sono il 1 giugno / scadenze superate / scadenze urgenti / prossime scadenze normative / scadenze / scadenze di dicembre
      quando scade la lipe / quando scade la certificazione unica / adempimenti fiscali / scadenze iva
      scadenze inps / quando scade il 770 / quando scade la dichiarazione dei redditi
      ho scadenze questo mese / ho qualche scadenza oggi
      scadenze del mese prossimo / scadenze fiscali del mese prossimo / scadenze del prossimo mese / ci sono scadenze / ho scadenze fiscali / calendario fiscale
      adempimenti del mese / scadenze scadute / scadenze dei clienti
      quali clienti hanno scadenze questa settimana / prossimo adempimento / quando devo mandare la lipe
      scadenze di fine anno / quando si presenta la dichiarazione iva / scadenze di gennaio
      quando devo fare la dichiarazione dei redditi / scadenzario fiscale / modello 770 quando / 770 scadenza
      dichiarazione redditi quando / cu quando / scadenze passate / scadenze saltate / scadenze arretrate
      quando scade l'imu / quando scade l'irpef / quando si paga l'acconto / scadenze aperte / qnd scade
      quando ho scadenze / ho una scadenza il 15 / termine 770 / termine dichiarazione iva / quando vanno mandate le cu
      entro quando si manda il 770 / entro quando la dichiarazione iva / scadenza inps novembre / scadenza imu
      scadenza tari / secondo acconto imposte quando / acconto di novembre quando
      il secondo acconto lo devo fare anch'io / devo pagare il secondo acconto
      quando si paga il secondo acconto / termine lipe / la scadenza più vicina / la cu dei dipendenti entro quando / termine redditi / quando si manda la lipe
      cosa c'è in calendario nei prossimi 15 giorni / prossimi appuntamenti con l'agenzia delle entrate
      Beta ha qualcosa che scade col fisco / cosa abbiamo in calendario per i clienti / date da segnare sul calendario
      che obblighi ho nei prossimi giorni / prossime date fiscali
      c'è qualche scadenza grossa a dicembre / agenda fiscale di dicembre / cosa c'è in agenda col fisco
      quadro delle scadenze dei clienti / panoramica delle scadenze / riepilogo delle scadenze della settimana
      chi è in ritardo con le scadenze / qualcuno è indietro con le scadenze del fisco
      che scadenze ho fino a natale
    `,
    answer: deadlinesAnswer,
    tellsClients: ["all"],
    intent: "scadenza_fiscale",
    area: ["scadenze fiscali", uses("studio", "iva", "cash")],
    takes: ["time"],
  },
  {
    id: "late-tax",
    subject: "f24 in ritardo",
    examples: `
      quanto costa se pago l'iva oggi / posso pagare l'iva in ritardo / posso pagare l'f24 dopo la scadenza / posso pagare l'f24 dopo / quanto viene l'iva con le sanzioni / quanto costa se pagano oggi l'iva / se la pago oggi quanto ci rimetto / quanto pago se verso oggi / se lo pago oggi quanto pago in più / quanto mi costa il ritardo
      f24 pagato con 10 giorni di ritardo che sanzione c'è / ravvedimento operoso / ravvedimento / come funziona il ravvedimento / omesso versamento
      ho pagato in ritardo l'iva / ho versato in ritardo l'iva di marzo come calcolo il ravvedimento
      se non pago l'iva di aprile cosa succede / ho dimenticato di pagare l'f24 / non ho pagato l'f24 cosa succede / tardivo versamento
      quanto pago di sanzione se pago in ritardo / mora sull'iva pagata tardi / cosa rischio se non pago l'iva
      sanzione f24 in ritardo / ho saltato l'f24 / posso ancora usare il ravvedimento dopo un atto notificato
      pagare l'iva in ritardo / il ravvedimento resta possibile se è già iniziato un controllo fiscale
      quale sanzione tributaria si applica a un omesso versamento / quanto mi costa pagare tardi
      f24 pagato in ritardo cosa faccio / calcolo ravvedimento / sanzioni e interessi iva
      come calcolo il ravvedimento / dove calcolo il ravvedimento / calcola il ravvedimento
      quanto viene col ravvedimento / se verso l'iva di maggio domani quanto viene col ravvedimento
      omesso pagamento / sanzione ridotta / calcolatore ravvedimento / f24 scaduto cosa faccio / come pago un f24 scaduto / l'f24 è scaduto come lo pago
      mi sono scordato l'iva quanto ci devo aggiungere / ho saltato l'iva del 16 quanto aggiungo
      quanto pago in più se l'iva la verso dopo / mi sono scordato di versare l'inps
      non ho fatto in tempo a pagare l'f24 / che multa prendo se pago l'iva dopo
      quanto mi costa regolarizzare l'iva di ottobre / mettermi in regola con l'iva quanto costa
      quanto ci metto di interessi se pago l'iva adesso / sistemare l'iva arretrata quanto mi costa
      ho pagato l'inps dopo la data c'è da aggiungere qualcosa / ho versato dopo la scadenza devo aggiungere qualcosa
    `,
    answer: ravvedimentoAnswer,
    sources: ["RIFORMA-SANZIONI-2024", "GU-INTERESSI-LEGALI-2026"],
    takes: ["time"],
    intent: "ravvedimento_operoso",
  },
  {
    id: "result",
    subject: "costi",
    examples: `
      margini e costi / margine del mese / com'è il margine del mese / costi e ricavi / ricavi di ottobre
      gasolio del furgone in totale / i numeri di Beta mese per mese
      quanto paghiamo di affitto del capannone / l'affitto del magazzino quanto ci costa
      ricavi / quanto ho guadagnato / quanto guadagno / utile di ottobre / sono in perdita / siamo in utile / sono in attivo quest'anno / quali clienti sono in perdita / siamo in attivo o in rosso
      sto guadagnando / quanto ho perso / ebitda / redditività / qual è il margine gestionale
      qual è il mio utile presunto / ricavi previsti / analisi dei ricavi stimati / quanto mi resta in tasca / mi è rimasto qualcosa
      quanto guadagno tolte le tasse / quanto rimane tolte le spese / risultato del mese / ricavi classificati / quanto ho speso a ottobre
      quanto ho speso questo mese / spese del mese / costi di novembre / costi del mese scorso
      quanto abbiamo speso quest'anno / uscite di ottobre / spese totali / quanto spendo al mese / costi diretti
      costi indiretti / costi diretti del mese / quanto mi avanza a fine mese / mi restano soldi a fine mese / quanto mi è rimasto a ottobre / spese fisse al mese / quanto costa tenere aperto al mese / vado in pari / l'anno sta andando bene
      margine in percentuale / quanto mi rimane su 100 euro che fatturo / su una fattura da 1000 quanto mi resta / guadagno netto
      confronta i costi di ottobre e novembre / costi rispetto all'anno scorso / margine per mese
      a che cifra ho chiuso l'anno / con quanto abbiamo chiuso il 2025 / utile mese per mese / ho guadagnato più dell'anno scorso
      quanto ci abbiamo rimesso / profitto / andamento costi / totale costi
      quali aziende hanno un margine in calo da discutere con il commercialista
      quanto ho guadagnato a novembre / guadagni / stiamo guadagnando o perdendo / spese e guadagni
      quanto ho speso / costi / quanto spendo di luce / quanto spendo di luce al mese / luce e telefono
      affitto del magazzino quanto pago / quanto ho speso di benzina / spese di carburante / quanto pago di affitto / costi principali
      dove spendo di più / per cosa spendo di più / cosa ha pesato di più / che cosa pesa di più sulle spese / costi per categoria / voci di spesa
      quanto mi costa la luce / quanto spendo di telefono / spese di pubblicità / quanto ho speso in consulenze
      bolletta della luce quanto spendo / spese per categoria / dettaglio dei costi / quanto spendo di gasolio
      gasolio del furgone in tutto l'anno / la benzina del furgone quanto fa in totale
      costi di manutenzione / quanto spendo per le assicurazioni / quali sono i costi più alti
      in cosa se ne vanno i soldi / principali voci di costo / costi energia / spese bancarie di quest'anno
      quanto ci costa il telefono / affitto di ottobre quanto era / spese di viaggio / quanto va in affitto
      quanto ho speso di luce e gas / la luce di Beta / quanto spende Beta di luce / chi ha perso soldi / Beta ha perso soldi quest'anno / Beta è in perdita / composizione dei costi / conto 610.024 / saldo del conto 610.024
      mastrino energia / quanto spendo di commercialista / quanto ho speso in tutto / come si calcola il margine
      cos'è il margine / quale margine ha lasciato ogni commessa nell'ultimo trimestre / margine per commessa
      cos'è l'ebitda / dove vedo i margini / come aggiorno il forecast dei ricavi dopo la chiusura del mese
      spese auto / spese per l'auto / quanto mi costa il commercialista / quanto mi è costato il commercialista
      spese del furgone / quanto spendo per la macchina / costo del lavoro / spese pubblicità
      com'è andato ottobre / riepilogo di ottobre / riassunto del mese / com'è andato il mese
      differenza tra ottobre e novembre / dicembre contro novembre / ottobre e novembre insieme / com'è andato il 2026 rispetto al 2025 / confronta ottobre e novembre / resoconto di ottobre
      come è andato il 2025 / com'è andata quest'anno / fammi un riassunto di novembre
      com'è andato l'ultimo trimestre / perché il margine è calato / quanto pago di internet
      quanto pago di assicurazione / cosa vuol dire ebitda / cosa significa margine
      che differenza c'è tra ricavi e margine / il terzo trimestre è andato meglio o peggio del secondo
      quarto trimestre meglio o peggio del terzo / siamo sopra o sotto l'anno scorso / sono avanti o indietro rispetto all'anno scorso / stiamo sotto il mese scorso / è andata meglio o peggio dell'anno scorso
      costi per tipo di spesa / spese per tipologia / spese divise per tipo / siamo andati meglio a ottobre o a novembre / a marzo ho fatto meglio che a febbraio
      questo mese sto andando meglio di ottobre / l'attività va meglio o peggio di prima / le spese sono aumentate
      sto spendendo più di luce quest'anno
      il materiale mi costa più di prima / novembre sta andando bene
      quanti soldi mi partono per il gasolio / al mese quanto esce per la luce / quanti soldi se ne vanno in benzina
      quanto mi parte al mese di gasolio / quale azienda sta andando meglio / tra i clienti dello studio chi va peggio
      il 2026 è stato un buon anno / è stato un mese buono / quanti soldi ho speso a ottobre
      alla fine quanto mi resta / il negozio mi rende qualcosa / l'attività rende / su cosa potrei risparmiare
      dove posso tagliare le spese / quali spese posso ridurre / quanto ci guadagno davvero
      tirate le somme quanto mi resta / quanto se ne va in spese / cosa incide di più sui costi
      quali clienti sono in perdita / chi dei miei è in perdita / incidenza degli acquisti sul fatturato
      quanto incidono le spese sul fatturato / quanto mi costa tenere in piedi la baracca
      quanti soldi mi porta via il furgone / quanto mi porta via la macchina / quanto mi mangia il telefono
      quanto mi costa il magazzino in un anno / il magazzino quanto mi costa
      il magazzino quanto mi viene a costare / quanto mi viene a costare l'ufficio
      chi perde soldi / quale cliente è in perdita / quale cliente consuma più gasolio
    `,
    answer: orFlatRateIncome(resultAnswer),
    guide: ["bilancio", "Costi, ricavi e margini"],
    intent: "margini_costi_ricavi",
    area: ["margini, costi e ricavi", uses("fatture", "controllo", "bilancio")],
    takes: ["party", "time", "account", "amount"],
  },
  {
    id: "company",
    examples: `
      bilancio gestionale / com'è la situazione economica / situazione patrimoniale / stato patrimoniale
      come sta andando l'azienda / come va il bilancio gestionale / andamento economico / situazione finanziaria
      stato del bilancio / bilancio 2026 / bilancio / bilancio di quest'anno / bilancio dell'anno scorso
      attivo e passivo / patrimonio netto / risultato di esercizio / conto economico dell'anno
      fammi vedere il bilancio / analisi situazione patrimoniale / analizza il bilancio / analizzami i conti
      analizza i conti / come va la mia azienda / come sta l'azienda / come siamo messi / come va l'azienda
      salute dell'azienda / indici di bilancio / roi e ros / spiegami come va l'azienda / analisi di bilancio
      com'è messa Beta / come sono messi i conti di Beta
      come vanno gli affari / come stiamo andando / va bene la mia attività / analizza l'andamento
      l'azienda è sana / dammi un'analisi dell'azienda / come sta andando la mia attività / spiegami i risultati
      come si legge il bilancio / cosa vuol dire il bilancio gestionale / spiegami il bilancio
      come leggo il conto economico / differenza tra bilancio gestionale e civilistico / cosa vuol dire roi
      cos'è il ros / come leggo gli indici / cosa significa ccn / conto economico del mese
      mi dai un quadro generale di come va la ditta / come siamo messi in generale / la ditta è messa bene
      la ditta è solida / un quadro della situazione dell'azienda / fammi una fotografia dell'azienda
      che voto daresti alla mia azienda / che voto dai ai miei conti / siamo messi male / punti deboli dell'azienda
      è un buon periodo per l'azienda / il negozio va bene / è un buon momento per la ditta
      come andiamo / come butta in azienda
    `,
    answer: companyAnswer,
    guide: ["bilancio", "Leggere il bilancio gestionale"],
    intent: "bilancio_gestionale",
    takes: ["time"],
  },
  {
    id: "cash",
    examples: `
      quanto ho in cassa / quanto ho in banca / qual è la mia liquidità disponibile / saldo banca
      quanti soldi ho / saldo conto corrente / disponibilità liquide / quanto c'è sul conto / liquidità
      quanti soldi ci sono in cassa / saldo cassa / soldi in banca / quanto abbiamo sul conto
      quanto ho sul conto corrente / saldo del conto / ho abbastanza soldi per pagare / quanto posso spendere
      posso permettermi una spesa / cassa / banca / ce la faccio a pagare tutto
      posso pagare i fornitori con quello che ho in banca / i soldi in banca bastano
      riesco a pagare tutti con quello che mi entra / quello che incasso basta per i fornitori
      basta per i fornitori / riesco a pagare i fornitori / ho i soldi per pagare l'iva / mi bastano i soldi / quanto ho in tasca
      quanto mi rimane se pago tutti / se saldo tutti i fornitori cosa mi resta
      se pago tutto quello che devo resto senza soldi / se pago tutto quanto mi resta sul conto
      resto a secco se pago i fornitori / quanto c'è in banca adesso / il conto è in rosso / siamo scoperti in banca
      in cassa siamo messi bene / abbiamo soldi in cassa / ho ancora i soldi per pagare Enel
      posso spendere 2000 euro adesso / saldo contabile della banca / quanto contante ho / quanti contanti ho
      soldi contanti in cassa
      ho soldi abbastanza per le tasse di fine mese / ci sto coi soldi fino a fine mese
    `,
    answer: cashAnswer,
    guide: ["banca", "Saldo contabile e saldo in banca"],
    intent: "movimento_banca_non_riconciliato",
  },
  {
    id: "receipts",
    subject: "scontrini",
    examples: `
      scontrini di ottobre / quanto ho speso di scontrini / elenco scontrini / scontrini / ricevute di spesa
      spese senza fattura / quanti scontrini ho caricato / scontrini e ricevute del mese / spese con scontrino
      corrispettivi di ottobre / corrispettivi / totale scontrini / ultimi scontrini inseriti / piccole spese
      quanto ho incassato con gli scontrini / corrispettivi del mese / scontrini registrati / spese in contanti
      incassi giornalieri di ottobre / chiusure di cassa di ottobre / ricevute che ho caricato
      spesucce con lo scontrino / giustificativi di spesa inseriti
      totale ricevute del mese / ricevute di ottobre
      i corrispettivi ci sono dentro / hai contato anche gli scontrini / nell'iva ci sono anche i corrispettivi
      il fatturato comprende gli scontrini / i corrispettivi sono compresi
    `,
    answer: receiptsAnswer,
    area: ["spese e scontrini", uses("cash")],
    takes: ["time"],
  },
  {
    id: "bank",
    subject: "movimento bancario",
    examples: `
      movimenti da riconciliare / movimenti senza match / movimenti bancari non riconciliati
      riconciliazione bancaria / bonifici da abbinare / estratto conto da riconciliare
      incassi senza collegamento / movimenti banca non riconciliati / cosa devo riconciliare
      la banca è riconciliata / movimenti bancari aperti / pagamenti da abbinare / movimenti senza abbinamento
      la banca quadra / estratto conto non riconciliato / come riconcilio un bonifico
      come collego un movimento bancario / dove riconcilio la banca / riconcilia il bonifico
      come abbino un movimento / riconcilia il movimento di banca / come si fa la riconciliazione
      come collego il bonifico alla fattura / riconciliare la banca
      bonifici che non ho ancora agganciato / cosa resta da abbinare sull'estratto conto
      la banca è a posto con la contabilità / movimenti di banca da sistemare
      righe dell'estratto conto senza fattura / bonifici che non so di chi sono
      che righe della banca non tornano / c'è qualche incasso in banca non assegnato a una fattura
      quali bonifici non sono assegnati
    `,
    answer: bankAnswer,
    guide: ["banca", "Riconciliare la banca"],
    clientGuide: ["banca", "Registrare un incasso o un pagamento"],
    intent: "movimento_banca_non_riconciliato",
    area: ["banca e riconciliazione", uses("cash")],
  },
  {
    id: "journal",
    examples: `
      la prima nota quadra / la prima nota non quadra / dare e avere quadrano / i conti tornano
      prima nota non quadrata / mostrami la quadratura / differenza dare avere / movimenti sbilanciati
      quanti movimenti ci sono in prima nota / la contabilità quadra / registrazioni di ottobre
      scritture sbilanciate / quadratura / prima nota / totale dare e avere / contabilità non quadra
      quanti movimenti contabili ho / movimenti che non quadrano / cosa controllo se la prima nota non quadra
      come sistemo la prima nota che non quadra / perché la prima nota non quadra
      come trovo l'errore in prima nota / la prima nota non quadra cosa faccio
      quante registrazioni abbiamo fatto a ottobre / quante scritture ci sono a novembre
      movimenti registrati in contabilità a ottobre / numero di registrazioni contabili / dare e avere sono pari
      la contabilità è bilanciata / la contabilità è in equilibrio / ci sono scritture che non pareggiano
      il bilancio quadra / il bilancio di Beta quadra
    `,
    answer: journalAnswer,
    guide: ["prima-nota", "Prima nota che non quadra"],
    intent: "prima_nota_non_quadrata",
    area: ["prima nota", uses("contabilita")],
    takes: ["time"],
  },
  {
    id: "depreciation",
    subject: "ammortamento",
    examples: `
      ammortamento furgone 2026 / quanto ammortizziamo quest'anno sul furgone / quota di ammortamento del 2026
      quanto è l'ammortamento di quest'anno / ammortamenti 2026 / quanto ammortizzo nel 2026
      quota ammortamento furgone / quanto ammortamento ho sul furgone / ammortamenti da registrare
      ammortamento dei cespiti di quest'anno / elenco cespiti / quali cespiti ho / quote di ammortamento
      quanto si porta in costo del furgone quest'anno / il furgone quanto vale ancora / valore residuo del furgone
      che beni ammortizzabili abbiamo / beni strumentali dell'azienda / quanto resta da ammortizzare
      quando finisce l'ammortamento del furgone / fondo ammortamento
      ammortamento del furgone già fatto / l'ammortamento del furgone è stato fatto / ammortamento furgone già registrato / l'ammortamento di quest'anno è già registrato
      il furgone a quanto l'ho comprato / quanto è costato il furgone nuovo
      che percentuale ammortizziamo il furgone / aliquota ammortamento auto / che aliquota di ammortamento ha un furgone / aliquota di ammortamento del furgone
    `,
    answer: depreciationAnswer,
    guide: ["prima-nota", "Cespiti e ammortamenti"],
    takes: ["time"],
  },
  {
    id: "data-quality",
    examples: `
      i calcoli sono corretti / i dati sono corretti / ci sono errori nei dati / i dati sono affidabili
      i conti sono corretti / posso fidarmi dei numeri / qualità dei dati / controlla se i dati sono giusti
      ci sono dati sbagliati / verifica i calcoli / audit dati / i numeri sono giusti / ci sono incongruenze
      dati incompleti / cosa c'è di sbagliato nei dati / c'è un bug nei totali / i dati quadrano
      mi posso fidare di questi numeri / c'è qualche dato che non torna / quanto sono attendibili questi dati
      i numeri che mi dai sono veri / c'è qualcosa di strano nei dati
      trovi errori in quello che ho inserito / ho inserito qualcosa di sbagliato / controllami i dati inseriti
    `,
    // The small function adapts dataQuality to the shape of an answer: it drops the first
    // argument, hands over the context alone and puts the result under text. Passing dataQuality
    // directly would give it the wrong argument first. So "verifica i calcoli" and "ci sono dati
    // sbagliati" lead to the same call, and with an equal context the wording makes no difference.
    // The call waits until an answer is wanted, so it works on the context of that moment. The
    // round brackets around the braces are needed: without them the braces would be a function
    // body and nothing would be returned.
    answer: (_, context) => ({ text: dataQuality(context) }),
  },
  {
    id: "budget",
    examples: `
      dove modifico il budget / come imposto il budget / dove trovo il budget / come inserisco il budget
      come funziona il budget / come imposto il budget dei margini per il prossimo anno / il budget da dove arriva
      non trovo il budget / budget / budget e scostamenti / impostare un obiettivo di margine
      dove metto gli obiettivi per l'anno prossimo / dove scrivo gli obiettivi di vendita
      dove inserisco le previsioni di spesa
    `,
    // Here too the question itself is ignored and only the context counts, so "dove modifico il
    // budget" and the bare "budget" get their reply from the same call. A period named in the
    // phrase, as in "per il prossimo anno", does not reach budgetGuidance, and the entry declares
    // no takes to match. To make the reply depend on the period, the first argument would have to
    // be passed on as well. The entry has no guide, intent or area either, so the text is all that
    // it supplies.
    answer: (_, context) => ({ text: budgetGuidance(context) }),
  },
];
