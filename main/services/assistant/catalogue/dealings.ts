import { dueAnswer } from "../answers/all-due";
import { documentsAnswer } from "../answers/documents";
import { orFlatRateIncome } from "../answers/flat-rate";
import { inAndOutAnswer } from "../answers/in-and-out";
import { openAnswer } from "../answers/open-invoices";
import { paymentsAnswer } from "../answers/payments";
import type { Dealing } from "../reading/dealings";
import type { Topic } from "./topic";

/** Invoices and their money. Which of these a question is about is told by who pays whom, and whether it is done. */
export const dealings: (Topic & { id: Dealing })[] = [
  {
    id: "sales",
    subject: "fatture emesse",
    examples: `
      quanto ci ho fatto con Rossi / quanto ci abbiamo fatto con loro
      quanto ho fatturato a ottobre / fatturato di settembre / fatturato / quanto fatturo al mese
      quanto mi ha fatto guadagnare Rossi
      quant'è il fatturato di quest'anno / totale fatture di settembre senza iva / totale fatture di settembre
      fatture emesse ad aprile / quante fatture ho fatto a ottobre / elenco fatture emesse / quali fatture ho mandato a marzo / fatture attive
      mostrami le fatture attive / quante fatture attive ho / totale fatture attive / fatture attive di maggio
      quanto ho fatturato con le fatture attive / riepilogo fatture emesse / fatturato medio mensile
      quanto ho venduto la settimana scorsa / vendite di novembre / vendite a Rossi / quanto ho fatturato a Rossi
      quanto abbiamo fatturato a Rossi quest'anno / fatture di Rossi / fatture fatte a Bianchi
      ultima fattura fatta / qual è l'ultima fattura che ho emesso / fattura più alta di quest'anno
      che fatture ho fatto ieri / fatture del mese scorso / le fatture di oggi / fatture di ottobre
      differenza di fatturato tra Rossi e Bianchi / che differenza di fatturato c'è tra Rossi e Bianchi / confronta il fatturato di aprile e marzo / fatturato 2025 e 2026 / fatturato rispetto all'anno scorso
      fatturato di aprile contro marzo / quanto vale in media una mia fattura / importo medio delle fatture
      le vendite stanno calando / vendo di più in autunno o d'inverno / Rossi mi ha dato più lavoro dell'anno scorso
      quanto manca per arrivare a 20000 di fatturato / il mio trimestre migliore / il mio mese record
      quanti lavori faccio al mese / quante fatture faccio in media al mese
      imponibile fatturato nel terzo trimestre / numero fatture emesse quest'anno
      quante fatture abbiamo emesso / fatt emesse ott / fatturato ott / tot fatture nov / quanto fatturato fatto
      quanto ho fatto di fatture questo mese / l'ultima volta che ho fatturato a Rossi
      quando ho fatto l'ultima fattura a Bianchi / fatture sopra i 1000 euro / fatture oltre 5000 euro
      giro d'affari di quest'anno / volume d'affari / ammontare delle vendite / quanto ha fatturato l'azienda
      il cliente quanto ha fatturato / quanto abbiamo fatto a novembre di fatturato / vendite per mese
      fatturato mese per mese / andamento del fatturato / stiamo fatturando più dell'anno scorso
      ho fatturato di più a ottobre o a novembre / quanto ho fatturato al netto dell'iva
      quanto ho fatturato iva compresa / fattura da 610 euro / a chi ho fatto la fattura da 976 euro
      cerca la fattura di Rossi / trova fattura Rossi marzo / corrispettivi e vendite del mese
      fatture elettroniche inviate questo mese / qual è la fattura più grossa / quanto vale Rossi come cliente / chi mi ha comprato qualcosa a ottobre / importo medio delle fatture / quanto faccio in media a fattura / dimmi le fatture di ieri / fammi vedere le fatture di Rossi
      quante fatture ho / documenti emessi a marzo / in quale mese ho fatturato di più
      che mese ho venduto di più / quanto prendo da Rossi all'anno / quanto lavoro con Rossi
      il mese migliore di fatturato / media fatturato mensile / media del fatturato / quanto fattura Rossi
      quanto mi porta Rossi / fatture che superano i 5000 euro / quali fatture superano i 1000 euro
      fatture tra 500 e 1000 euro / qual è stato il mese migliore dell'anno / mese migliore
      mese peggiore / il mese peggiore per le vendite / in che mese ho lavorato di più / il mio fatturato è cresciuto / il fatturato è calato
      sto fatturando di più o di meno / il fatturato sta aumentando / quanti lavori ho fatto quest'anno / che lavori ho fatto per Rossi / che lavori erano
      il fatturato è in calo
      quanto abbiamo lavorato questo mese / quanto ha speso Rossi da me / quanto spende Rossi da me
      quanto mi ha fatto lavorare Rossi / differenza di fatturato tra quest'anno e l'anno scorso
      differenza tra il fatturato di ottobre e settembre / quanto manca a 15000 euro di fatturato
      vado meglio dell'anno scorso con le vendite / che importo aveva la fattura di ottobre a Rossi
      di quanto era la fattura a Rossi / le vendite vanno bene / quante fatture ho staccato
      che cosa ho venduto a Rossi
      Rossi mi ha comprato più dell'anno scorso / la fattura 24 di quanto era / che importo ha la fattura 12
      quanto ho chiesto a Rossi per l'ultimo lavoro
      mi fai il conto di quello che ho fatturato / il conto di quello che ho fatturato fin qui
      com'è andato il primo semestre di fatturato
      la vendita più grossa del mese / sto crescendo rispetto al 2025 / sono cresciuta rispetto all'anno scorso / chi ha venduto di meno a ottobre
      a chi l'ha fatta / a chi l'ho fatta
    `,
    answer: documentsAnswer("attiva"),
    intent: "margini_costi_ricavi",
    takes: ["party", "time", "account", "amount"],
  },
  {
    id: "purchases",
    subject: "fatture dei fornitori",
    examples: `
      legname comprato nel 2025 totale / tubi comprati l'anno scorso in tutto
      quanto ho comprato a ottobre / acquisti di settembre / fatture ricevute / fatture passive
      quante fatture passive ho / elenco fatture passive / quante fatture passive ho caricato
      fatture dei fornitori di novembre / totale acquisti / quanto ho speso da Enel
      quanto ho speso con Enel quest'anno / fatture di acquisto / fatture fornitori
      che fatture mi sono arrivate questa settimana / merce comprata l'anno scorso totale / quante fatture ho ricevuto / ultima fattura ricevuta
      quando è arrivata l'ultima fattura di Enel / acquisti da Enel / quanto abbiamo acquistato dai fornitori
      totale fatture passive di ottobre / imponibile acquisti / spesa fornitori / fatture arrivate ieri
      bollette di Enel / l'ultima bolletta di Enel / quanto era l'ultima bolletta della luce
      quanto spendo da Enel al mese / fatture di spesa / documenti ricevuti a marzo / acquisti mese per mese
      acquisti del trimestre iva esclusa / fatt ricevute nov / quanto mi è costato Enel / quanto compro da Enel
      la merce di ottobre da chi l'ho presa / le camicie da chi le ho comprate
      fattura del fornitore Enel / quanta merce ho comprato / quanto ho speso di merce dai fornitori
      mostrami le fatture di acquisto / nuove fatture dei fornitori / sono arrivate fatture nuove
      fattura ricevuta da 366 euro / è arrivata la fattura di Enel / mi è arrivata la fattura di Enel
      Enel mi ha mandato la fattura / mi hanno mandato fatture i fornitori / bolletta più cara
      qual è la bolletta più alta / la bolletta della luce è aumentata / l'ultima bolletta è più cara di quella prima
      quante fatture passive sono entrate a ottobre / quanta roba ho preso da Enel / fatture entrate dai fornitori
      documenti passivi di ottobre / documenti dei fornitori / mi è arrivata qualche fattura / c'è qualche fattura nuova
    `,
    answer: documentsAnswer("passiva"),
    intent: "margini_costi_ricavi",
    takes: ["party", "time", "account", "amount"],
  },
  {
    id: "collected",
    subject: "fatture dei clienti",
    examples: `
      quanto ho incassato a marzo / incassi di marzo / quanto incassato ott / quanto ho incassato quest'anno / chi mi ha pagato dopo agosto
      Rossi mi ha dato un acconto / vedere se un cliente ha pagato / dove controllo se un cliente mi ha pagato / dove guardo se ha pagato il cliente / dove vedo se un cliente ha pagato
      incassato / quanto ho incassato giorno per giorno / incassi della settimana / quanto mi hanno pagato i clienti / chi mi ha pagato questa settimana
      chi ha pagato a ottobre / quanti soldi sono entrati a novembre / entrate di ottobre dai clienti
      a quale fattura corrisponde il bonifico da 976 euro / il bonifico di Rossi a che fattura corrisponde
      Rossi ha pagato / Rossi mi ha pagato / ha pagato Bianchi / quando mi ha pagato Rossi
      quanto mi ha già dato Rossi / incassi registrati / ultimo incasso / qual è l'ultimo incasso
      quanto mi manca per arrivare a 20000 euro di incassi / fatture incassate / fatture già incassate / fatture pagate dai clienti / quali fatture sono state pagate
      bonifici ricevuti / soldi entrati questo mese / pagamenti ricevuti / quanto abbiamo riscosso
      incassi mese per mese / chi ha saldato / ho ricevuto pagamenti oggi / è arrivato il bonifico di Rossi
      ci ha pagato Rossi / totale incassato / quanto ho incassato in media al mese / incassato da Rossi
      quanto ha incassato Beta nel 2026 / quanto ha incassato Beta mi serve per il forfettario
      incassi da Rossi / sono arrivati soldi ieri / in ferie è entrato qualcosa / quanti soldi ho preso
      quanto ho portato a casa dai clienti / soldi portati a casa a settembre
      quanto ho intascato quest'anno / quanto ho tirato su finora
      mi hanno pagato / una fattura è stata pagata / incassi del mese
      di quello che ho fatturato quanto ho visto davvero / quanto del fatturato ho già incassato
    `,
    answer: orFlatRateIncome(paymentsAnswer("attiva")),
    intent: "partite_aperte",
    takes: ["party", "time", "account", "amount"],
  },
  {
    id: "paid",
    subject: "fatture dei fornitori",
    examples: `
      la luce dell'ufficio è pagata / l'affitto è pagato
      quanto ho pagato dopo Pasqua / cosa ho pagato dopo il 10 maggio
      quanto ho pagato ai fornitori / quanto ho pagato a Enel / pagamenti fatti a ottobre
      quanto ho già pagato quest'anno / soldi usciti a novembre / quanti soldi sono usciti questo mese
      ho pagato Enel / abbiamo pagato Enel / ho già pagato la bolletta di Enel / quando ho pagato Enel
      fatture fornitori pagate / fatture passive già pagate / pagamenti ai fornitori di marzo
      ultimo pagamento fatto / uscite verso fornitori / bonifici fatti / cosa ho pagato la settimana scorsa
      quanto abbiamo versato ai fornitori / pagamenti effettuati / a chi ho pagato ieri
      totale pagato ai fornitori / elenco pagamenti fatti / affitto di ottobre pagato / ho pagato l'affitto
      la bolletta della luce è stata pagata / ho già pagato l'affitto di questo mese / la luce l'ho pagata
      quanto ho dato a Enel quest'anno / quanti soldi ho dato ai fornitori
      quanto ho sborsato per i fornitori / che bonifici abbiamo fatto
    `,
    answer: paymentsAnswer("passiva"),
    intent: "partite_aperte",
    takes: ["party", "time", "account", "amount"],
  },
  {
    id: "to-collect",
    subject: "fatture dei clienti",
    examples: `
      quando mi arrivano dei soldi / quando incasso la prossima fattura / se tutti saldano in orario quanto mi entra / quando vedo i prossimi pagamenti dei clienti
      quanto devo incassare / chi mi deve dei soldi / chi mi deve ancora dei soldi / quanto mi devono i clienti
      quanto mi deve Rossi / fatture da incassare / fatture attive da incassare
      quali clienti sono in regola / quali fatture attive devo incassare / fatture emesse e non incassate
      fatture di novembre non ancora incassate / emesse a novembre e non pagate / clienti che non pagano
      clienti in ritardo / chi è in ritardo / chi è in ritardo con i pagamenti / chi non mi ha ancora pagato / chi non ha pagato
      quali clienti non hanno pagato
      fatture non pagate dai clienti / fatture attive non pagate / crediti verso clienti / crediti / insoluti
      preparami la lista degli insoluti da far vedere al titolare
      clienti morosi / chi mi deve di più / quanto devo riscuotere / quanto devo ancora ricevere
      soldi che devo ancora prendere / quanto avanzo da Rossi / quanto mi deve ancora dare Rossi
      quando mi arrivano i prossimi soldi / scaduto clienti / fatture scadute da incassare / clienti scaduti / fatture scadute clienti
      clienti che devono più di 1000 euro / chi mi deve più di 2000 euro / Rossi deve ancora pagare / Rossi è in ritardo / Rossi non ha pagato
      quante sono da incassare / quante non sono state incassate / quanto resta da incassare
      quanto manca da incassare / incassi previsti a gennaio / quanto incasso a dicembre
      quanti soldi devono entrare / quanti soldi mi entrano il mese prossimo / entrate previste
      residuo dei clienti / chi devo sollecitare / a chi devo mandare un sollecito
      chi devo chiamare per i pagamenti / fatture insolute / fatture aperte clienti / quanti soldi ho in giro
      quante fatture attive aperte ho / quali clienti devono ancora pagare
      che fatture scadono a maggio dei clienti / scadenzario clienti / quanto mi devono / dimmi chi deve pagare
      i clienti mi pagano / quanto c'è ancora fuori da incassare / fatture vecchie non incassate
      nn mi ha pagato nessuno / da quanto tempo mi deve dei soldi Rossi / chi è che non mi paga
      Rossi quanto ci deve pagare e da quanto tempo / quando mi paga Rossi / quando mi pagano
      soldi che mi devono i clienti / chi mi deve soldi / dove vedo chi mi deve soldi
      qualcuno mi deve qualcosa / quanti giorni di ritardo ha Rossi
      lista di chi mi deve soldi / previsione incassi dicembre / da chi devo farmi pagare per primo
      incassi in arrivo / quante fatture ha in sospeso Rossi / clienti con fatture in sospeso
      saldo clienti / quanti soldi devono ancora arrivarmi / a dicembre quanto incasso / quanto ho ancora fuori / scaduto clienti per fascia / quando me li danno
      quando devono arrivare i soldi di Rossi / quando arriva il bonifico di Rossi / chi mi doveva pagare la settimana scorsa
      chi ha più crediti scaduti / chi ha i crediti più vecchi
      chi deve ancora pagarmi / Beta chi le deve più soldi / chi deve più soldi a Beta
      quanti soldi ho fuori / chi fa il furbo e non paga / chi devo rincorrere per i soldi / chi non paga
      quanti soldi devono ancora entrarmi / soldi che devono ancora entrare / clienti che hanno sforato la scadenza
      quanto sono esposto con Rossi / chi è indietro coi pagamenti / sto aspettando soldi da qualcuno
      fatture emesse ancora scoperte / quando prendo i soldi da Rossi / soldi in arrivo a dicembre
      se pagassero tutti quanto mi entrerebbe / se pagano puntuali quanto mi entra / se mi pagano tutti quanto prendo / entro quando dovrebbe pagarmi Rossi
      quando dovrebbe pagare Rossi / Rossi quanto deve ancora darci
      quanto dovrei incassare entro fine anno / quanti soldi sto aspettando
      quale cliente è messo peggio con gli incassi / cosa deve entrarmi / mi deve arrivare qualche bonifico
      Beta ha gente che non paga / Beta ha clienti che non pagano
    `,
    answer: openAnswer("attiva"),
    intent: "partite_aperte",
    takes: ["party", "time", "account", "amount"],
  },
  {
    id: "to-pay",
    subject: "fatture dei fornitori",
    examples: `
      scaduto dei fornitori diviso per fornitore / con il fornitore del legno siamo a posto / col fornitore della farina sono in pari
      quanto devo ai fornitori / quanto devo a Enel / quanto devo ancora dare a Enel / fatture da pagare / fatture passive da pagare
      fatture fornitori da pagare / debiti verso fornitori / debiti / a chi devo dei soldi / chi devo pagare
      a chi devo pagare / fatture dei fornitori scadute / quali fatture devo pagare
      quanto devo pagare ai fornitori / devo ancora pagare Enel / quanto resta da pagare ai fornitori
      fornitori da pagare / scaduto fornitori / sono in ritardo con qualche fornitore
      sono in ritardo con i pagamenti ai fornitori / scadenzario fornitori / bollette da pagare
      quanto manca da pagare a Enel / fatture ricevute non ancora pagate / fatture di acquisto non pagate
      fatture passive scadute / quanto devo dare a Enel / debiti coi fornitori scaduti
      quali fornitori aspettano soldi / a quale fornitore devo di più / saldo fornitori / quanto vuole ancora Enel / quale fattura dei fornitori scade per prima / la fattura di Enel è da pagare
      quanto devo ancora a Enel / pagamenti ai fornitori da fare / prossime fatture da pagare
      fatture di ottobre dei fornitori ancora da saldare / cosa devo ai fornitori / siamo in arretrato con Enel
      con l'affitto siamo in pari / siamo in pari con Enel / siamo a posto con l'affitto / sono in pari con le bollette
      le bollette le abbiamo saldate tutte / ho saldato tutto con i fornitori / sono indietro con l'affitto / siamo indietro con i fornitori
      quanto avanza Enel da noi / sono indietro con le bollette
      siamo indietro coi fornitori
      quanto vuole Enel da me / quanto manca per saldare Enel / Enel aspetta soldi da me / con Enel sono in regola
      quanti mesi di affitto sono indietro / che mesi dell'affitto mi mancano
      fatture di Enel pagate solo a metà / bollette pagate in parte
      quanti affitti devo ancora pagare / da quando non pago Enel / da quanto tempo non saldo l'affitto
      quale fornitore è meglio pagare prima
      a Enel devo ancora tanto / ho ancora molto da dare a Enel
      con l'affitto del magazzino siamo in pari / sono indietro con l'affitto del magazzino
      quanti soldi devo ancora dare ai fornitori
    `,
    answer: openAnswer("passiva"),
    intent: "partite_aperte",
    takes: ["party", "time", "account", "amount"],
  },
  {
    id: "open-items",
    subject: "fatture",
    examples: `
      partite aperte / mostrami le partite aperte / quali partite sono aperte / situazione crediti e debiti / crediti debiti
      crediti/debiti / residuo complessivo delle fatture / qual è il residuo complessivo delle fatture
      non vedo la fattura tra le partite aperte / quanto devo avere e quanto devo dare / fatture aperte
      clienti e fornitori ancora aperti / totale aperto / chi deve a chi
      fatture ancora aperte da incassare e da pagare / dare e avere con clienti e fornitori
      partite da chiudere / residuo da incassare e da pagare / scaduto incassi e pagamenti
      situazione incassi e pagamenti / entrate e uscite previste / cosa entra e cosa esce questo mese
      quanto entra e quanto esce / crediti e debiti aperti / quanti soldi entrano e quanti escono
      fatture scadute / fatt scadute / fatture scadute da più di 60 giorni / fatture non pagate
      che fatture scadono la prossima settimana / ho più soldi da prendere o da dare
      sono di più i crediti o i debiti
      devo dare di più o devo ricevere di più
      saldo tra quello che dobbiamo avere e quello che dobbiamo dare
    `,
    answer: openAnswer("attiva", "passiva"),
    intent: "partite_aperte",
    takes: ["party", "time", "account", "amount"],
  },
  {
    id: "in-and-out",
    subject: "soldi entrati e usciti",
    examples: `
      entrate e uscite di ottobre / quanto è entrato e uscito a ottobre / ho speso più di quanto ho incassato
      le entrate superano le uscite / sono entrati più soldi di quelli che sono usciti / incassi e pagamenti di marzo
      ho incassato meno di quello che ho pagato / quanti soldi sono entrati e quanti usciti questo mese
    `,
    answer: inAndOutAnswer,
    intent: "partite_aperte",
    takes: ["time"],
  },
  {
    id: "due",
    subject: "pagamenti",
    examples: `
      quanto gli devo ancora dare / quanto devo ancora dargli
      cosa devo pagare / cosa pago da qui a fine mese / cosa devo pagare entro venerdì / devo pagare qualcosa entro venerdì
      roba già scaduta / soltanto quello che è scaduto / c'è qualcosa in scadenza questo mese
      cosa scade per tutti / cosa scade questa settimana / cosa scade oggi / cosa devo pagare questo mese / che pagamenti ho a dicembre
      pagamenti in scadenza / cosa devo pagare entro fine mese / a giugno cosa devo pagare
      entro venerdì che devo pagare / cosa ho da pagare / quanto devo pagare questo mese in tutto
      quanto devo pagare in totale entro fine anno / pagamenti della prossima settimana / che scadenze ho domani / domani che scadenze ho
      cosa scade domani / scadenze di questa settimana / scadenze dei prossimi 30 giorni / cosa pago a gennaio
      quanto devo tirare fuori questo mese / che soldi devono uscire a dicembre / uscite previste
      ho pagamenti in arretrato / devo pagare qualcosa / c'è qualcosa da pagare / cosa è scaduto
      ho dimenticato di pagare qualcosa / sono in ritardo con qualche pagamento / cosa sono in ritardo a pagare
      prossimi pagamenti / quali pagamenti ho in ritardo / cosa scade nel mese / cosa scade entro fine anno
      tutto quello che devo pagare / il prossimo pagamento qual è / quanto mi serve per pagare tutto a dicembre / sono a posto con i pagamenti / sono in regola con i pagamenti
      quanto devo in tutto / quanto devo tra tasse e fornitori / devo dei soldi a qualcuno
      che spese mi aspettano a dicembre / quanti soldi mi servono a dicembre / mi è scappato qualche pagamento
      quanto devo sborsare / a marzo ho in scadenza qualcosa
      spese in arrivo nelle prossime settimane
      quanto devo ancora dargli
    `,
    answer: dueAnswer,
    intent: "partite_aperte",
    takes: ["time", "amount"],
  },
];
