/*
 * Builds the list of everyday tax and invoicing questions, in Italian, that are answered from what
 * the law says. Each entry ties an id and a block of sample phrasings, set apart by slashes and
 * line breaks, to an answering function and, where given, to a subject, details, sources or a
 * guide. Nothing is answered when the list is built: the rule runs when an entry's answer is
 * called with a reading and a context, and its result is shortened into the text of the reply.
 * Four entries, on contributions, accruals, the flat-rate regime and deductible costs, try a more
 * specific answer before the general rule. The module keeps no state between calls, so an answer
 * depends on the reading, the context and whatever the imported rules consult.
 */
import type { Answering } from "../answers/answer";
import { planOfAsset } from "../answers/books";
import { deductible } from "../answers/deductible";
import { flatRate, flatRateTaxes, orFlatRateIncome } from "../answers/flat-rate";
import * as rules from "../answers/rules";
import { vatOnSale } from "../answers/sales-vat";
import * as selling from "../answers/selling";
import { stampDuty } from "../answers/stamp-duty";
import * as taxRules from "../answers/tax-rules";
import { conciseAnswer } from "../text";
import type { Topic } from "./topic";

/**
 * The extra fields are spread last, so an answer given there replaces the one made from the rule,
 * and the rule passed as second argument is then built into a function that nobody calls. For
 * "accruals", for instance, the answer that counts is the one wrapped in ofAssets, while
 * toldBy(rules.accruals) is dropped. Someone who changes the rule of such an entry must therefore
 * change it inside the answer too. Spreading first would silently undo these overrides. An entry
 * may leave the last argument out, as "late-interest" does, and then has just its id, examples and
 * answer.
 */
function law(id: string, rule: rules.Rule, examples: string, more: Partial<Topic> = {}): Topic {
  return { id, examples, answer: toldBy(rule), ...more };
}

/**
 * Turns a rule into an answering function by deferring it: the rule is called anew for each
 * question, with that question's reading and context, and what it returns goes through
 * conciseAnswer. The result is always an object with a text, never null or undefined, so this can
 * only stand last in a chain of ?? fallbacks; anything placed after it would never be reached.
 * Errors are not caught here, so one thrown by a rule reaches whoever asked for the answer.
 */
function toldBy(rule: rules.Rule): Answering {
  return (reading, context) => ({ text: conciseAnswer(rule(reading, context)) });
}

/** What the law says, unless the plan of the asset that is spoken of tells it. */
function ofAssets(rule: rules.Rule): Answering {
  // The plan must be tried first, because toldBy always returns an object and would leave the
  // right side of ?? unused if the two were swapped. Only null or undefined from planOfAsset lets
  // the rule speak; when a plan is found, the rule is not run at all. Both "accruals" and
  // "deductible" go through here, so a question on how many years a van takes gets the same first
  // lookup whether it is matched as "in quanti anni si ammortizza un furgone" or as "in quanti
  // anni scarico il furgone".
  return (reading, context) => planOfAsset(reading, context) ?? toldBy(rule)(reading, context);
}

/** What the law says to everyday questions. */
export const laws: Topic[] = [
  law(
    "tax-code",
    taxRules.taxCode,
    `
      che codice tributo uso per l'iva di aprile / codice tributo iva
      quale codice tributo metto in un f24 da versare per l'iva / codice tributo ritenute / codice tributo inps
      codice tributo irpef / codici tributo / codice f24 iva ottobre / codice tributo iva trimestrale
      che codice metto nell'f24 / per la sanzione iva da ravvedimento uso il codice 8904 / codici di sanzione e interessi
      per il ravvedimento delle ritenute di lavoro autonomo uso il codice 8948 o il codice 8947
      codice tributo imposta sostitutiva / codice tributo forfettari / codice tributo imu / codice tributo tari
      con che codice pago l'irap / con che codice pago la tari / codice tributo acconto irpef / che codice ha il bollo sulle fatture
      codice tributo del ravvedimento / codice tributo per la ritenuta d'acconto
      codice tributo iva di novembre e quando si versa / che codice ha l'iva di maggio ed entro quando la pago
      che codice uso per la ritenuta dell'avvocato ed entro quando la pago / codice e scadenza dell'iva di giugno
      che numero scrivo nella casella del tributo / numero da mettere nell'f24 per l'iva di luglio
      numerino per la sostitutiva nell'f24 / che sigla metto per gli artigiani inps / causale contributo inps nell'f24
      a cosa corrisponde il 1040 / il 6035 a cosa serve / cos'è il codice 1792 / 6099 che tributo è / 3850 cosa pago / 1001 cos'è
      con quale codice si versa la ritenuta del geometra / l'imposta di bollo con che numero la verso
      sto compilando l'f24 cosa scrivo come tributo / sezione erario cosa ci scrivo per l'iva
      per gli interessi del ravvedimento che codice va
      codice delle ritenute dei professionisti / il codice per l'acconto iva qual è
    `,
    { subject: "codice tributo", sources: ["F24-TRIBUTI-001", "ADE-CODICI-RAVV-IVA", "ADE-CODICI-RAVV-RITENUTE"] },
  ),
  law(
    "stamp-duty",
    stampDuty,
    `
      l'f24 del bollo come si fa / devo mettere il bollo / quando serve il bollo / quando scade il bollo / marca da bollo in fattura
      serve il bollo sulle fatture esenti / quant'è il bollo / devo mettere la marca da bollo
      bollo fattura forfettario / quando va messo il bollo / il bollo si mette sopra quale importo
      bollo da 2 euro quando / quando si paga il bollo delle fatture / scadenza bollo fatture elettroniche
      il bollo lo paga il cliente / fatture con bollo virtuale / quanto bollo ho messo in fattura
      bolli da versare / ho dimenticato il bollo su una fattura già mandata / quanto devo versare di bollo / totale bolli del trimestre
      quante fatture con il bollo ho fatto / bollo virtuale di quest'anno
      imposta di bollo da pagare sulle fatture / bollo su fattura in reverse charge / bollo su fattura con iva
      serve il bollo in reverse charge
      ci va il bollo / ci va il bollo su una fattura da 60 euro / sulle mie fatture ci va la marca da bollo
      sulle fatture ce l'ho messa la marca da bollo
      ho dimenticato il bollo / il bollo chi lo paga io o il cliente
      posso mettere il bollo a carico del cliente / i 2 euro li posso chiedere al cliente / entro quando verso il bollo
      sopra i 77 euro devo aggiungere qualcosa / i due euro li faccio pagare a loro / quei 2 euro in fattura chi li mette
      la marca la compro in tabaccheria o la metto nel programma
      mi sono dimenticata i due euro su una fattura da 900 / non ho messo i due euro
      fattura da 80 euro senza iva serve qualcosa in più / cosa succede se non metto la marca
      quando devo pagare i bolli delle fatture di ottobre / entro quando pago il bollo delle fatture di settembre
    `,
    { details: ["term", "penalty"], sources: ["ADE-FE-001"] },
  ),
  law(
    "sale-vat",
    vatOnSale,
    `
      un turista vuole lo scontrino senza iva / una turista straniera vuole comprare senza iva
      che iva metto / aliquota iva per un idraulico / che iva metto per una riparazione in casa / iva agevolata
      iva al 10 quando / quale aliquota iva uso / iva per manutenzione caldaia / iva per ristrutturazione
      devo applicare il reverse charge a Rossi / applico il reverse charge al cliente
      che iva ci va sui lavori in casa / iva lavori edili / aliquota iva ridotta / quando si applica l'iva al 10
      iva per un condominio / che iva applico a un privato per un bagno nuovo / iva al 4 prima casa
      iva alimentari / iva ristorante / aliquote iva / quanto è l'iva / iva 10 o 22
      con che iva fatturo la sostituzione della caldaia / aliquota iva per un elettricista
      che iva metto per un lavoro da idraulico in un appartamento / iva sui ricambi
      codice natura per un subappalto / natura iva subappalto / che natura metto per un subappalto edile
      natura n2.2 / codice natura forfettario / natura iva esente / quale natura iva uso
      natura per reverse charge edilizia / n6.3 o n6.7 / codici natura / natura operazione per cliente estero
      natura per esportazione / fattura senza iva che natura metto / che codice natura devo mettere
      differenza tra n3 e n4 / natura iva cessione intracomunitaria / cosa vuol dire n4 / cosa vuol dire n2.1
      natura per impianto idraulico in reverse charge / n1 n2 n3 / fattura a impresa edile senza iva natura
      un cliente americano mi paga in dollari che fattura faccio / per un cliente in germania cosa scrivo in fattura / fattura a un cliente tedesco che natura metto / che natura metto per un cliente francese
      lavoro in subappalto che codice iva / fattura in subappalto senza iva / posso fare una fattura senza iva
      quando si fa una fattura senza iva / fattura senza iva / fattura a impresa edile per impianto nuovo
      impianto nuovo per un'impresa come fatturo / lavoro per un'impresa edile che iva metto
      impianto idraulico in cantiere reverse charge o iva normale / reverse charge o iva normale per un impianto
      devo mettere l'iva in fattura / ci va l'iva in fattura / in fattura ci metto l'iva / fattura con iva o senza
      ci va l'iva o no su un lavoro in cantiere / per un impianto a un'impresa edile ci va l'iva o no
      iva sui vestiti / iva su riparazione in un negozio / iva sui lavori in un ufficio / aliquota iva per manutenzione su abitazione
      aliquota per manutenzione ordinaria su abitazione / rifaccio il bagno a un privato che iva ci metto
      monto un condizionatore in casa di privati 10 o 22 / l'iva è al 10 o al 22 / iva al 10 o al 22 per cento
      metto il 10 o il 22 / posso fare l'iva al 10 / vendo solo il materiale che iva metto
      lavoro per Rossi devo mettere l'iva / in subappalto l'iva la metto / faccio un lavoro in subappalto per Rossi con che iva
      se lavoro in subappalto fattura senza iva giusto / aliquota per la sostituzione degli infissi
      che iva ha il vino / con che iva vendo / iva di un corso / iva sulla consulenza
      come faccio una fattura a un cliente estero / fattura a un cliente tedesco / fatturare all'estero
      fattura per cliente svizzero / come fatturo a un cliente francese / vendo a un cliente extra ue come fatturo
      a un cliente straniero metto l'iva / posso fare fattura a un cliente tedesco con iva / un cliente estero paga l'iva / i clienti esteri pagano l'iva
      vendo solo una caldaia senza montarla
      vendo online a un privato francese che iva metto / un turista compra in negozio gli tolgo l'iva
      lavoro per una ditta svizzera con iva o senza / fattura a un'azienda spagnola
      lavoro per una ditta di berlino come fatturo / faccio un sito per un cliente di parigi come lo fatturo
      Rossi mi chiede la fattura senza iva è corretto / rimborso spese in fattura ci va l'iva / le spese di trasferta le fatturo con iva
      e in un capannone che iva / e se è un negozio che iva / il mio cliente dice che devo mettere l'iva
      cambio i tubi in un bar che iva faccio / sostituisco un rubinetto in un ristorante che iva metto / cambio le finestre a un privato iva
      reverse charge pulizie che natura / natura per le pulizie in reverse charge / l'iva la devo aggiungere al prezzo / al prezzo aggiungo l'iva
      iva sulle camicie / iva sulle scarpe / iva sulla pasta / in subappalto la faccio senza iva giusto / la fattura la faccio senza iva
      che iva ha la cassa previdenza / condizioni per l'iva agevolata / quando ci va l'iva al 10
      un cliente inglese mi chiede una fattura / una turista compra un vestito tax free / tax free come funziona
      il cliente mi chiede l'iva al 4 posso / fattura a un'azienda americana
      iva sul trasporto e la chiamata / iva sulle spese di trasferta / quando metto il 10 e quando il 22
      il dieci per cento vale anche per un negozio / ci va il dieci o il ventidue
      quanta iva pago se fatturo 1000 euro / cambio un lavandino alla signora quanta iva le faccio / ho cambiato una porta in un appartamento che aliquota ci metto
      e se è un ufficio / e se fosse un negozio invece di una casa / e se invece è un condominio / e se lo faccio in un bar
      se il lavoro è in un magazzino cambia l'iva / i pezzi di ricambio hanno la stessa iva del lavoro
      a un'impresa edile l'imposta la espongo o no / cliente di vienna con partita iva cosa indico in fattura
      un'agenzia di zurigo mi ha preso come grafica che iva applico / un signore di lugano compra in negozio e se lo fa spedire
      spedisco un pacco a un privato in belgio con che iva / fuori campo iva articolo 7 ter che codice
      tovaglie e lenzuola che aliquota hanno / sul pane quanta iva c'è / un abito su misura è al 22
      mi conviene scrivere 10 o 22 sulla caldaia / la signora sostiene che doveva essere il 10 per cento
      il cliente si lamenta che gli ho messo il 22 / sull'uscita del tecnico ci va l'iva
      manodopera al 10 e materiale al 22 / iva somministrazione / che iva per la somministrazione
      lo smontaggio del vecchio bagno che aliquota prende / beni significativi come li calcolo
      la caldaia è un bene significativo / bottiglia di vino da portare via iva / l'iva sul bicchiere di vino al banco
      ho installato un condizionatore dal dentista con o senza iva / i calzini sono al 22
      la riparazione di un termosifone da un privato va al 10
    `,
    { subject: "fattura", sources: ["IVA-DPR633-001", "ADE-FE-COMPILAZIONE-2024"] },
  ),
  law(
    "lipe",
    taxRules.lipe,
    `
      cosa scrivo nella lipe / lipe / cos'è la lipe / entro quando va inviata la lipe del primo trimestre 2026
      chi deve fare la lipe / quando va mandata la lipe del trimestre / liquidazioni periodiche / comunicazione liquidazioni periodiche / devo fare la lipe
      come si fa la lipe / come invio la lipe / da dove mando la lipe
      termine per le liquidazioni periodiche del quarto trimestre / la comunicazione trimestrale all'agenzia la faccio io
      quella comunicazione dell'iva ogni tre mesi chi la manda / la lipe del terzo trimestre quando scade
      scadenza lipe del quarto trimestre
      per il terzo trimestre la comunicazione iva quando va fatta
    `,
    { details: ["term", "doer", "penalty"], sources: ["ADE-LIPE-Q1-2026"], guide: ["iva", "LIPE"] },
  ),
  law(
    "vat-return",
    rules.vatReturn,
    `
      devo fare la dichiarazione iva / sono obbligato alla dichiarazione iva / chi deve fare la dichiarazione iva
      sono forfettaria devo fare la dichiarazione iva / un forfettario fa la dichiarazione iva / dichiarazione iva annuale chi la fa
      ma io la dichiarazione annuale dell'iva la presento / devo presentare qualcosa per l'iva ogni anno
      dichiarazione iva annuale da quando a quando si presenta / da che giorno si può mandare la dichiarazione iva
      tra che date si invia la dichiarazione annuale iva / da quando è aperto l'invio della dichiarazione iva
      con il forfettario la dichiarazione iva si salta / se sono nei minimi la dichiarazione iva la devo mandare
    `,
    { details: ["term"], sources: ["IVA-DPR633-001"] },
  ),
  law(
    "inps",
    taxRules.inps,
    `
      qual è l'aliquota contributiva per le scadenze inps / prossime scadenze: circolare inps
      quali sono le scadenze 2026 dei contributi fissi inps per gli artigiani
      qual è il minimale inps 2026 per i commercianti / come si versano saldo e acconto inps con il quadro rr
      contributi artigiani / minimale inps / quadro rr / contributi inps commercianti quanto sono
      l'ultima rata dei commercianti quando va pagata all'inps / quando si pagano i contributi fissi / contributi minimi artigiani / quanto sono i contributi inps
      gestione separata aliquota
      i contributi da artigiano quando li pago / quante rate di contributi ci sono in un anno
      l'ultima rata inps dei commercianti / la prossima rata inps quando cade / quanto prende l'inps a una grafica / i contributi si pagano anche se non guadagno
      qual è il minimo di contributi da versare / commercianti inps date dei versamenti
      quanto versa un artigiano all'inps in un anno / rata fissa inps di novembre quanto è
    `,
    {
      sources: ["INPS-ART-COM-2026", "INPS-QUADRO-RR-2026"],
      // Overrides the answer that law() makes from the rule above. flatRateTaxes gets the first
      // try, and the general text on contributions follows only when it returns null or undefined.
      // The fallback has to name taxRules.inps again, since the function built from the second
      // argument is discarded; replacing the rule in one place only would leave the old text in
      // use here. The "flat-rate" entry starts with the same lookup but falls back to its own rule
      // and wraps the whole in orFlatRateIncome, so a change to flatRateTaxes affects both topics.
      answer: (reading, context) => flatRateTaxes(reading, context) ?? toldBy(taxRules.inps)(reading, context),
    },
  ),
  law(
    "document-types",
    rules.documentTypes,
    `
      mi serve il vies / devo iscrivermi al vies / senza vies posso comprare in europa
      reverse charge / quando posso usare il reverse charge / td17 o td18 per la pubblicità di google
      td16 / che cos'è il td17 / quando si usa il td16 / reverse charge interno / acquisto di beni intracomunitari
      acquisto intracomunitario di beni / cosa indico con il td17 / quando fare l'autofattura
      per integrare una fattura in reverse charge interno uso il tipo documento td16 o td17
      ricevo una fattura di servizi da un fornitore francese devo usare il td17
      che documento faccio per una fattura estera ricevuta / fattura di google come la integro / td18 quando
      fattura di un fornitore forfettario come la registro / che iva registro sulla fattura di uno in forfettario
      il fornitore non mi manda la fattura che faccio / ho pagato ma la fattura del fornitore non è mai arrivata cosa devo fare
      per un acquisto dalla germania che codice uso / che codice documento per una fattura dalla spagna
      td19 quando si usa / inversione contabile / reverse charge su beni intra ue
      ho comprato un software da una ditta irlandese che td uso
      fattura di un fornitore estero che tipo documento / abbonamento adobe che td
      reverse charge interno e nota di credito / integrazione fattura estera
      è arrivata una fattura dall'estero senza iva come la registro / arrivata fattura di Enel senza iva come la registro
      ho comprato merce in germania che documento / quale td per facebook / td16 td17 td18 td19 differenza
      quando si usa il td24 / che cos'è il td01 / che tipo documento va sulla nota di credito / che tipo documento ha una nota di credito / cosa vuol dire td04 / cos'è il td04 / td24 o td01 / td20 quando si usa / tipi di documento
      cos'è il td06 / td26 a cosa serve / quale tipo documento per una parcella / fattura differita td24
      td27 quando si usa / come integro una fattura in reverse charge
      come integro la fattura di un'impresa di pulizie in reverse charge interno
      come registro un reverse charge / dove faccio l'integrazione / come faccio un'autofattura
      la loro fattura senza iva la posso ignorare / posso non fare niente con la fattura di Google
      come faccio il td17 / ho una fattura dall'irlanda senza iva devo fare qualcosa
      fattura di adobe dall'irlanda senza iva cosa devo fare / fattura estera senza iva devo fare qualcosa
      è arrivata una fattura di google senza iva come la registro / arrivata fattura irlandese senza iva dove la registro
      arrivata fattura di una ditta tedesca come la registro / un artigiano croato mi ha fatturato senza iva
      fattura straniera senza iva come la registro
      fattura microsoft ireland come la registro / arrivata la fattura di facebook senza iva come la registro
      come registro una fattura estera senza iva / il fornitore straniero non ha messo l'iva
      ho comprato da un fornitore spagnolo e la fattura è senza iva / acquisto dalla cina che documento faccio
      fattura da un fornitore extra ue che ci faccio / fattura di un fornitore olandese come la metto
      fattura di facebook per la pubblicità non c'è l'iva / è arrivata la fattura della pubblicità online senza iva
      nella fattura del fornitore manca l'iva è straniero
      è arrivata una fattura di Enel senza iva come la registro / materiale preso da una ditta austriaca senza iva / entro quando mando il td17 / entro quando faccio il td18
      fattura di Enel dall'estero senza iva come la registro / mi è arrivata una fattura dalla germania senza iva
      fattura ricevuta senza iva da un'impresa di pulizie come si fa / un subappaltatore mi ha fatto fattura senza iva
      mi è arrivata una fattura in reverse charge cosa devo fare / un forfettario integra le fatture estere
      ho preso un font da un sito americano senza iva devo fare qualcosa / fattura estera anche se sono forfettaria
      l'abbonamento arriva dall'irlanda senza iva devo fare qualcosa / ho comprato una licenza da un sito americano
      sono forfettario ho comprato da un fornitore estero devo fare qualcosa
      entro che giorno mando il td18 / entro quando si trasmette il td17 / td18 scadenza
      la ditta delle pulizie mi fattura senza iva / devo pagare l'iva su Enel / Beta ha comprato da Enel in irlanda cosa deve versare / devo pagare l'iva sugli acquisti di google / quanta iva pago su adobe
      fattura senza iva di un fornitore forfettario è normale / autofattura per omaggi che td
      fattura di Enel che td uso / con che td integro Enel / tipo documento per la fattura di Enel
      quando va emesso il td26 / quando si fa il td20
      mi ha fatturato canva senza iva va fatto qualcosa / uno spagnolo ci ha fatturato dei raccordi come la tratto
      ho preso stoffe da una ditta di lione che devo fare con l'iva
      l'impresa di pulizie ci fattura con n6.7 come la integriamo / fornitore belga fattura a zero iva
      pago un hosting americano ogni mese devo integrare / su instagram faccio pubblicità e arriva una fattura senza imposta
      ho comprato tessuti in turchia / meta mi manda la ricevuta della pubblicità che ci devo fare
      un programma pagato in dollari come lo registro / fattura da dublino senza imposta / che cosa indica td04
      td07 cosa significa
      pago un abbonamento a un sito estero la fattura è senza iva va bene così / l'abbonamento a figma è senza iva va bene
      zoom mi fattura senza iva / una piattaforma estera mi fattura le commissioni / le commissioni di booking come le gestisco
      etsy mi addebita delle commissioni / per un corso online di una scuola americana devo versare l'iva
    `,
    { details: ["term", "vat"], sources: ["ADE-FE-COMPILAZIONE-2024", "IVA-DPR633-001"] },
  ),
  law(
    "split-payment",
    rules.splitPayment,
    `
      split payment / come espongo in fattura l'iva in split payment verso una pubblica amministrazione
      scissione dei pagamenti / fattura alla pubblica amministrazione iva chi la versa
      fattura al comune con split payment / cos'è lo split payment
      fattura al comune split / una scuola pubblica vuole lo split payment / fattura a un ente pubblico con iva
      devo fatturare alla scuola statale l'iva me la pagano loro / il comune dice che l'iva la versa lui
      l'asl mi paga senza iva è normale / lavoro per un ente pubblico come funziona con l'imposta
      perché il ministero mi ha pagato solo l'imponibile / la provincia trattiene l'iva
      l'università mi liquida la fattura senza iva / la regione paga l'iva direttamente allo stato
      l'iva me la paga la scuola o la versa lei
      lavoro per l'ospedale chi versa l'iva / la caserma mi paga senza iva
      la biblioteca comunale vuole una fattura come la faccio
    `,
    { sources: ["IVA-DPR633-001"] },
  ),
  law(
    "withholding",
    rules.withholding,
    `
      quando si versa la ritenuta / ritenuta d'acconto / sostituto d'imposta
      entro quando verso la ritenuta d'acconto / quando una ritenuta non versata va segnalata al commercialista
      quando pago la ritenuta del professionista / quanto è la ritenuta d'acconto / come funziona la ritenuta
      ritenuta sulle fatture dei professionisti / devo versare la ritenuta del commercialista
      ritenuta 20 per cento / quando si pagano le ritenute / ritenuta quando / fattura a condominio ritenuta 4%
      il condominio mi trattiene il 4% / ritenuta del condominio / il condominio trattiene la ritenuta
      devo mettere la ritenuta in fattura / il condominio vuole tenersi il 4% sulla fattura può farlo
      l'amministratore di condominio mi ha pagato il 4 per cento in meno / Rossi vuole trattenere il 4%
      un cliente vuole togliermi il 20% di ritenuta ma sono forfettario / mi hanno trattenuto la ritenuta è giusto
      Rossi vuole farmi la ritenuta ma sono in regime forfettario / il cliente mi toglie il 20% dal compenso
      perché il condominio mi ha pagato di meno / il condominio mi ha trattenuto dei soldi
      devo subire la ritenuta / perché mi trattengono la ritenuta / come recupero la ritenuta che mi hanno trattenuto
      il condominio quando mi paga mi trattiene qualcosa di tasse / quanto trattiene il condominio su 1000 euro
      Rossi mi ha pagato meno del totale perché / che ritenuta fa un condominio / mi deve trattenere la ritenuta
      la parcella del commercialista ha la ritenuta chi la paga / la ritenuta dell'avvocato chi la versa
      fattura di un avvocato con ritenuta come funziona
      devo trattenere la ritenuta a un professionista forfettario / la ritenuta me la devono togliere
      sulle mie fatture ci va la ritenuta / un cliente vuole trattenermi il 20% è giusto
      Rossi mi ha tolto dei soldi dal bonifico è normale / il condominio mi ha fatto un bonifico più basso / fattura da registrare con ritenuta quanto pago
      posso compensare la ritenuta subita / ritenuta su un agente di commercio
      perché il cliente non mi deve trattenere niente / la ritenuta del condominio la perdo / fattura con ritenuta quanto gli pago
      l'avvocato mi ha mandato la parcella devo trattenergli qualcosa / devo trattenere qualcosa al consulente
      al geometra quanto devo togliere dalla parcella / quanto tengo giù all'architetto
      pago un fotografo gli faccio la ritenuta / quanta ritenuta va sulla parcella di un avvocato e con che codice si versa
      percentuale di ritenuta per un consulente / se pago 800 euro a un architetto quanto verso io
      entro che giorno verso quello che ho trattenuto all'avvocato / il notaio ci ha messo il 20 per cento in meno che faccio
      dal bonifico del condominio mancano dei soldi / l'amministratore dice che deve trattenere
      un cliente nuovo dice che manca la ritenuta in fattura / pago l'ingegnere cosa trattengo
    `,
    { details: ["term", "wording", "penalty"], sources: ["F24-TRIBUTI-001", "ADE-CODICI-RAVV-RITENUTE"] },
  ),
  law(
    "certificate",
    rules.certificate,
    `
      devo fare la certificazione unica a un professionista / devo fare la cu al mio consulente
      la cu a un professionista forfettario si fa / la cu per i forfettari è ancora obbligatoria / cu a un forfettario
      la certificazione unica quando me la danno / il condominio mi deve fare la cu / chi mi manda la cu
      entro quando si consegna la cu / quando mando la cu degli autonomi / la cu la fa il commercialista
      cos'è la cu / ai minimi serve la certificazione unica / devo dare la cu all'avvocato che ho pagato
      il cliente non mi ha mandato la certificazione unica
    `,
    { sources: ["F24-TRIBUTI-001"] },
  ),
  law(
    "accruals",
    rules.accruals,
    `
      ratei e risconti / come si registrano ratei e risconti a fine anno su un canone di noleggio
      quando un credito va valutato al costo ammortizzato in bilancio / costo ammortizzato
      come separo crediti e debiti oltre l'esercizio nello stato patrimoniale / risconto attivo / cos'è un rateo
      come funziona l'ammortamento / fondo svalutazione crediti / da quando parte l'ammortamento di un macchinario entrato in funzione a luglio
      un computer da 400 euro è un costo deducibile subito o un cespite da ammortizzare
      quali impianti ammortizzo / ammortamento di un computer / svalutazione crediti
      in quanti anni si ammortizza un furgone / come si ammortizza il furgone
      come calcolo i risconti del premio assicurativo / la polizza è a cavallo d'anno come la divido
      affitto pagato in anticipo per l'anno dopo come lo tratto / una bolletta di dicembre che arriva a gennaio è un rateo
      aliquota di ammortamento dell'arredamento / in quanti anni si ammortizza l'arredo del negozio
      che percentuale di ammortamento ha un macchinario / fatture da ricevere a fine anno come si trattano
    `,
    { sources: ["BILANCIO-CC-OIC-001"], answer: ofAssets(rules.accruals) },
  ),
  law(
    "cash-flow",
    rules.cashFlow,
    `
      aging / cash flow / rendiconto finanziario / come leggo l'aging dello scaduto clienti oltre i 90 giorni
      come preparo una previsione di cash flow per i prossimi tre mesi / tesoreria
      lo scaduto fornitori supera la cassa disponibile come ordino i pagamenti / previsione di cassa
      flusso di cassa
      come faccio una previsione dei soldi dei prossimi mesi / come si prepara un piano di tesoreria
      cosa guardo per capire se avrò liquidità / differenza tra cash flow e utile
    `,
    { sources: ["BILANCIO-CC-OIC-001"] },
  ),
  law(
    "flat-rate",
    flatRate,
    `
      limite del forfettario / qual è il limite del regime forfettario / quanto posso fatturare in forfettario
      se guadagno 90000 euro cosa succede / se fatturo 90mila euro resto forfettario / se incasso 87000 euro quest'anno
      sono ancora nei minimi / quanto manca a Beta per arrivare a 85000 / a che punto sono rispetto agli 85000 / quanto mi manca agli 85mila / quanto mi resta prima del limite quest'anno / quanto manca al limite degli 85000 / sto per superare il limite del forfettario
      quanto posso ancora fatturare prima di uscire dal forfettario / soglia forfettario
      85000 euro forfettario / cosa succede se supero gli 85000 euro / supero il limite del forfettario
      ho già superato gli 85mila / resto nel forfettario l'anno prossimo / quanto mi manca per uscire dal forfettario
      posso avere un dipendente in forfettario / fino a quanto posso guadagnare col forfettario
      posso restare forfettario / limite fatturato forfettari / sono vicino agli 85mila / se supero 100000 euro
      cos'è il regime forfettario / forfettario devo mettere l'iva / un forfettario detrae l'iva
      quanto pago di tasse in forfettario / imposta sostitutiva forfettario / aliquota forfettario 5 o 15
      sono forfettario devo fare la fattura elettronica / il forfettario versa l'iva
      che dicitura metto in fattura se sono forfettario / che dicitura ci vuole in fattura se non faccio l'iva / un forfettario applica la ritenuta
      coefficiente di redditività / qual è il mio reddito imponibile / quindi di imponibile quanto fa / quanto posso ancora fatturare quest'anno / quanto posso fatturare ancora
      ho superato la soglia / Beta supera gli 85000 / Beta è sotto gli 85000 / che dicitura metto in fattura
      che frase scrivo in fattura / dicitura regime forfettario / quante tasse pago sul fatturato
      imposta sostitutiva quanto è / che percentuale di tasse pago
      di sostitutiva quanto le viene / quanto viene di imposta sostitutiva / quanta sostitutiva pago più o meno
      stima dell'imposta sostitutiva di Beta / quanto paga di sostitutiva Beta / sostitutiva di quest'anno
      se fatturo 90000 euro che succede / se incasso 90000 euro che succede / se incasso più di 85000 euro esco dal forfettario / che scritta devo mettere in fattura
      che scritta ci va in fattura / cosa scrivo in fattura se sono forfettaria / sono forfettaria devo versare l'iva
      posso prendere un dipendente in forfettario
      fino a quanto posso incassare senza cambiare regime / quanto posso incassare senza uscire dal regime
      che aliquota pago i primi anni / pago il 5 o il 15 per cento / se supero gli 85000 cosa cambia
      posso passare al forfettario / mi conviene il forfettario / quando posso entrare nel forfettario
      quanto devo accantonare ogni 1000 euro incassati / quanto metto da parte per le tasse su 1000 euro / quanto devo tenere da parte per tasse e inps
      cosa devo scrivere in fattura per il forfettario / cosa scrivo in fattura
      ho paura di sforare il tetto dei forfettari / a quanto sta il tetto del regime
      se a dicembre arrivo a 86mila che mi succede / quella frase lunga della legge 190 la devo mettere sempre
      di cento euro che incasso quanti vanno in tasse / su 1000 euro quanto va via tra tasse e contributi / quanto metto via su 3000 euro
      sto sotto il limite per restare nel regime agevolato / quanto spazio ho ancora prima di perdere il regime agevolato
      quando si esce subito dal forfettario / passo all'ordinario se supero il limite
      ai fini degli 85000 conta il fatturato o l'incassato / il 78 per cento cosa sarebbe
      posso avere anche un lavoro dipendente col forfettario / con il forfettario le spese non contano vero
      come faccio a sapere se ho diritto al 5 per cento / la dicitura in fattura qual è / che tasse ho con la flat tax
      mi avvicino agli 85 mila cosa devo fare / quanto mi conviene tenere da parte per le tasse / quanto accantono per le tasse
      per le tasse quanto devo accantonare quest'anno
      quest'anno rischio di uscire dal regime
      le tasse le pago su quello che fatturo o su quello che incasso / fatturo a dicembre e incasso a gennaio in che anno lo dichiaro
      la fattura di marzo di Rossi la dichiaro quest'anno o il prossimo
      fattura di marzo incassata ad aprile conta per quest'anno / un lavoro pagato l'anno dopo in quale anno conta
      se Rossi mi paga a gennaio la fattura conta per l'anno vecchio o per il nuovo / una fattura vecchia pagata adesso in quale anno va tassata
      siamo lontani dal limite / quanto le manca per arrivare al tetto / quanto è lontana dal limite / sono lontano dalla soglia / quanto margine ha Beta prima della soglia
      che frase ci va quando non faccio l'iva / cosa devo scrivere in fattura visto che non metto l'iva / siccome non applico l'iva cosa ci scrivo sotto / cosa scrivo in fattura se sono senza iva
      se assume qualcuno resta forfettaria / può prendere un dipendente o perde il regime
    `,
    {
      details: ["standing"],
      sources: ["TUIR-DEDUCIBILITA-001"],
      // About how much it is, where the books tell.
      answer: orFlatRateIncome(
        (reading, context) => flatRateTaxes(reading, context) ?? toldBy(flatRate)(reading, context),
      ),
    },
  ),
  law(
    "invoice-content",
    selling.invoiceContent,
    `
      quali dati deve contenere il file xml fatturapa prima dell'invio allo sdi / dati obbligatori di una fattura
      cosa deve contenere una fattura elettronica / cosa deve esserci in una fattura / contenuto della fattura
      quali dati sono obbligatori in fattura / cosa devo scrivere in fattura
    `,
    { sources: ["FPA-FORMATO-001", "IVA-DPR633-001"] },
  ),
  law(
    "invoice-duty",
    selling.invoiceDuty,
    `
      devo fare la fattura elettronica / la fattura elettronica è obbligatoria / chi deve fare la fattura elettronica
      posso fare una fattura cartacea / sono obbligato alla fattura elettronica / posso fare la fattura a mano
      vuole la fattura devo battere lo stesso lo scontrino / chiede la fattura lo scontrino lo faccio comunque
      devo per forza fare fattura / basta lo scontrino o serve la fattura / fattura o scontrino
      obbligo di fattura elettronica
      devo fare fattura anche se il cliente paga in contanti / devo fare fattura per 50 euro / devo fatturare anche 20 euro
      devo fare fattura anche se non la vuole / posso non fare fattura / un amico mi paga devo fare fattura / un'amica mi paga in contanti devo fatturare
      posso fare solo la ricevuta / il cliente non vuole la fattura / per un lavoretto piccolo serve la fattura
      il cliente vuole la fattura dopo lo scontrino / ho già fatto lo scontrino e ora vuole la fattura
      mi chiedono la fattura ma avevo fatto lo scontrino / posso intestare la fattura a un'altra persona
      mi ha chiesto di intestare la fattura alla moglie posso / fattura a nome di un altro
      devo fare la fattura elettronica anche ai privati / sono forfettaria devo fare la fattura elettronica
      mi ha chiesto la fattura ma ho già battuto lo scontrino / fattura elettronica a un cliente estero è obbligatoria
      devo dare la fattura anche in pdf / devo dare una copia della fattura al cliente
      devo fatturare anche la chiamata / devo mandare allo sdi anche la fattura di un privato / se il cliente è un privato la mando allo sdi
      devo fare scontrino o fattura / scontrino o fattura a casa del cliente / a un'azienda faccio scontrino o fattura
      devo fare la fattura elettronica anche a una signora senza partita iva / anche ai privati serve la fattura elettronica
      posso fare ancora fatture su carta / se non mi chiedono niente la fattura la faccio uguale
      mio cugino mi paga un lavoro devo fatturarlo / posso fare una ricevuta invece della fattura / posso cavarmela con una ricevuta a mano / vale una fattura in word
      è obbligatorio passare dallo sdi / la fattura la vuole il marito ma ha pagato la moglie
      anche io che sono nei minimi devo usare la fattura elettronica
      un cliente vuole la fattura invece dello scontrino / preferisce la fattura allo scontrino cosa faccio
      se uno paga cash la fattura la faccio lo stesso / posso lavorare senza fattura per un amico
    `,
    { details: ["term", "penalty", "refund", "receipt"], sources: ["ADE-FE-GUIDA-001"] },
  ),
  law(
    "card-terminal",
    rules.cardTerminal,
    `
      devo collegare il pos alla cassa / collegamento pos registratore di cassa / pos e registratore telematico
      è vero che devo collegare il pos alla cassa / obbligo pos cassa 2026 / come collego il pos
      devo comunicare il pos all'agenzia delle entrate / dal 2026 cassa e pos collegati come si fa
    `,
  ),
  law(
    "card-payments",
    selling.cardPayments,
    `
      devo accettare la carta / sono obbligato ad avere il pos / posso rifiutare la carta / obbligo pos
      devo accettare il bancomat / posso rifiutare il pagamento con carta / multa se non ho il pos
      posso rifiutare il bancomat sotto i 10 euro / devo prendere la carta anche per pochi euro
      posso far pagare la commissione della carta al cliente
      posso far pagare di più a chi usa la carta / 2 euro in più a chi paga col bancomat / supplemento per chi paga con carta
      devo accettare banconote da 500 / posso rifiutare i contanti
      il pos lo devo avere per forza / sono obbligato al pos
      se uno vuole pagare un caffè con la carta lo posso mandare via
      il cliente insiste per pagare col telefono devo accettare / non ho il pos cosa rischio
      aggiungo un euro a chi usa il bancomat posso / posso dire che il pos è rotto / devo prendere american express
      c'è un minimo per pagare con la carta / se vado a lavorare a casa dei clienti mi serve il pos
    `,
    { details: ["penalty"] },
  ),
  law(
    "receipt-duty",
    selling.receiptDuty,
    `
      devo fare lo scontrino anche se pagano col bancomat / mi riportano una giacca comprata ieri / se mi restituisce la merce come funziona / lo scontrino va fatto anche per un caffè / devo fare sempre lo scontrino / obbligo di scontrino
      multa se non faccio lo scontrino / serve lo scontrino se pagano con la carta / quando si fa lo scontrino
      devo battere lo scontrino se faccio la fattura / facendo fattura lo scontrino serve
      mi riportano una giacca comprata con lo scontrino cosa faccio / reso di merce venduta con scontrino
      un cliente restituisce un articolo e vuole i soldi indietro / cambio merce con scontrino
      ho sbagliato uno scontrino come lo annullo / ho battuto uno scontrino sbagliato / annullare uno scontrino
      scontrino sbagliato come rimedio / lo scontrino di ieri è sbagliato / buoni regalo quando faccio lo scontrino / vendo un buono regalo
      quanto costa non fare uno scontrino / che multa prendo se non faccio lo scontrino
      posso tenere i corrispettivi a mano / devo avere il registratore di cassa / regalo una cosa devo fare lo scontrino
      un cliente vuole fare il reso e ho fatto lo scontrino / un cliente rende un maglione con lo scontrino / ho battuto 100 invece di 10 sullo scontrino
      esco senza dare lo scontrino quanto rischio / se entra la finanza e non ho fatto lo scontrino
      ho battuto 50 euro in più come sistemo lo scontrino / una cliente riporta un vestito e vuole i soldi / riporta una camicia e rivuole i soldi
      lo scontrino va fatto anche per un euro / la cassa è rotta come faccio gli scontrini
      si è rotto il registratore telematico / entro quanto si mandano i corrispettivi all'agenzia
      chiusura giornaliera dimenticata / una signora mi chiede il reso
      mi riportano un maglione e rivogliono i soldi che documento gli faccio
      una cliente cambia la taglia che documento faccio / cambio di un capo con un altro devo rifare qualcosa
      pagano con carta devo comunque fare lo scontrino / quanti giorni ho per inviare i corrispettivi / sui buoni regalo metto iva subito
    `,
    { details: ["term", "penalty", "refund"] },
  ),
  law(
    "late-interest",
    rules.lateInterest,
    `
      interessi di mora su fattura non pagata / posso chiedere gli interessi al cliente che paga tardi
      che interessi posso chiedere a chi non paga / interessi a chi paga tardi
      interessi di mora / quanti interessi chiedo per il ritardo / penale per ritardato pagamento
      il cliente paga in ritardo posso chiedere gli interessi / tasso di mora
      quanto si paga di mora se un'azienda paga tardi / mora per un cliente che paga in ritardo / quanta mora posso chiedere
      dal condominio che paga dopo sei mesi posso pretendere gli interessi
      posso far pagare qualcosa in più a chi è in ritardo / posso chiedere 40 euro di spese a chi paga tardi
      quanto aggiungo per ogni mese di ritardo del cliente / mi pagano sempre tardi posso mettere una penale
      interessi per le aziende che pagano dopo la scadenza
      entro quando deve pagare un'azienda per legge / quanti giorni di legge ha un cliente a pagare la fattura
      c'è un termine di legge sui pagamenti tra aziende
      gli posso mettere gli interessi / posso aggiungere gli interessi a chi non ha pagato
    `,
  ),
  law(
    "unpaid-vat",
    selling.unpaidVat,
    `
      il cliente non paga da mesi posso recuperare l'iva / recupero iva fattura non pagata / cliente fallito iva
      il cliente è fallito come recupero l'iva / fattura mai pagata che faccio con l'iva / credito inesigibile
      perdita su crediti / nota di credito per mancato pagamento / posso stornare una fattura mai pagata
      iva per cassa cos'è / posso usare l'iva per cassa / iva per cassa / come funziona l'iva per cassa
      posso versare l'iva quando mi pagano / devo pagare l'iva anche se non ho incassato
      verso l'iva solo quando incasso / iva su fatture non incassate la devo versare
      se un cliente non mi paga l'iva la devo versare lo stesso / il cliente non ha pagato ma l'iva la verso
      posso versare l'iva dopo che incasso / posso pagare l'iva quando incasso / anticipo l'iva di fatture non pagate
      un cliente è fallito che faccio con la fattura / Rossi è fallito cosa faccio con la fattura / non mi pagherà mai recupero l'iva
      l'iva di una fattura non pagata è persa
      un cliente non mi paga devo pagare le tasse lo stesso / pago le tasse anche sulle fatture non incassate
      uno è sparito senza pagarmi l'iva la riprendo / devo dare l'iva allo stato pure se il cliente non ha saldato
      il cliente ha chiuso l'attività e non ha pagato / la ditta è in liquidazione e mi deve dei soldi che faccio con l'imposta
      concordato del cliente posso fare la nota
    `,
    { sources: ["IVA-DPR633-001"] },
  ),
  law(
    "building-bonus",
    rules.buildingBonus,
    `
      bonifico parlante / detrazione 50 per cento che scrivo in fattura / fattura per ristrutturazione con detrazione
      perché la banca mi trattiene l'11 per cento / ritenuta bonifico ristrutturazione / bonus casa fattura
      il cliente vuole la detrazione cosa scrivo / ecobonus fattura / bonifico per ristrutturazione
      mi è arrivato un bonifico più basso della fattura / cosa deve scrivere il cliente nel bonifico
      cosa ci deve essere scritto nel bonifico parlante / causale del bonifico per la detrazione / cosa scrive il cliente nel bonifico parlante
      la banca mi ha dato meno soldi del bonifico per la detrazione
      cosa serve al cliente per la detrazione / bonus ristrutturazione cosa devo dare al cliente
      la cliente vuole detrarre il bagno in fattura che ci metto / mi chiede la fattura per il 50 per cento
      la banca si è tenuta l'11 per cento / vuole scaricare la caldaia nel 730 che dati servono
      come deve pagarmi il cliente per avere la detrazione / per l'ecobonus che documenti devo dare
    `,
    { sources: ["ADE-FE-GUIDA-001"] },
  ),
  law(
    "vat-rhythm",
    rules.vatRhythm,
    `
      quanti interessi pago perché sono trimestrale / posso passare a trimestrale / iva mensile o trimestrale cosa conviene
      l'iva la pago ogni mese / pago l'iva ogni mese o ogni tre mesi / io verso ogni trimestre vero
      chi può fare l'iva trimestrale / interessi dell'1 per cento iva trimestrale / come passo all'iva mensile
      limite per essere trimestrale / ogni quanto si versa l'iva / ogni quanto pago l'iva / quando versano l'iva i trimestrali
      limite per passare a contabilità ordinaria / fino a quanto posso restare in contabilità semplificata / limiti contabilità semplificata
      meglio fare l'iva ogni mese o ogni tre / cosa cambia tra mensile e trimestrale / perché pago l'1 per cento in più
      fino a che fatturato posso stare trimestrale / sono trimestrale quanto mi costa in più
      voglio versare l'iva ogni tre mesi / quando si sceglie la periodicità dell'iva
      Beta paga l'iva a trimestre o al mese
    `,
    { sources: ["IVA-DPR633-001"] },
  ),
  law(
    "deposit",
    rules.deposit,
    `
      se mi pagano in anticipo faccio fattura subito / come fatturo un acconto / mi danno un acconto devo fare fattura / acconto del cliente devo fare la fattura
      acconto del 30 per cento come lo fatturo / fattura di acconto come si fa / fattura a saldo dopo l'acconto
      il cliente mi ha versato un anticipo faccio fattura / caparra devo fare fattura / fattura di anticipo
      quando devo emettere fattura se mi danno un acconto / come tolgo l'acconto dalla fattura finale
      mi fanno un anticipo fatturo subito / mi danno un anticipo fatturo subito o alla fine
      ho ricevuto un acconto / acconto su lavori fattura / td02 quando / td02 acconto
      che tipo documento uso per un acconto
      mi ha dato 500 euro di anticipo fatturo subito / ho preso una caparra per un vestito
      il cliente paga metà prima dei lavori cosa emetto / ha versato una parte prima di iniziare devo fatturarla
      sulla fattura finale come sottraggo quello che mi ha già dato / per l'acconto serve una fattura a parte
      paga metà adesso e metà fra un mese come funziona con la fattura / metà prima e metà alla fine come fatturo
      mi paga metà subito e metà a fine lavori / vuole dare metà adesso e il resto alla fine
      una sposa lascia una caparra fattura o scontrino / mi lascia 200 euro per prenotare cosa gli do
      la prima parte me la paga subito la fatturo
    `,
    { sources: ["IVA-DPR633-001", "ADE-FE-COMPILAZIONE-2024"] },
  ),
  law(
    "sending-term",
    selling.sendingTerm,
    `
      entro quanti giorni devo inviare la fattura / quanti giorni ho per mandare la fattura
      entro quando va emessa la fattura / termine di invio fattura elettronica / 12 giorni per la fattura
      quanto tempo ho per inviare una fattura / fattura in ritardo che succede
      sanzione se non mando la fattura / cosa rischio se non faccio la fattura
      che sanzione ho se mando una fattura in ritardo / sanzione fattura inviata in ritardo / multa fattura tardiva
      posso datare la fattura indietro / posso mettere una fattura con la data di ieri / entro quando devo fare la fattura / fattura differita entro quando
      posso mandare la fattura il mese dopo / quanti gg per inviare fattura
      quando devo mandare la fattura se il cliente mi paga oggi / il cliente ha pagato quando faccio la fattura
      quando va fatta la fattura / devo fare la fattura subito / ho incassato quando devo fare la fattura
      che data metto in fattura / sono in ritardo a mandare una fattura cosa rischio
      quanti giorni ho per fare la fattura dopo un lavoro / dopo quanti giorni devo fare la fattura
      ho fatto un lavoro e non ho ancora fatto fattura sono nei guai / ho finito un lavoro da un mese devo ancora fatturare
      posso aspettare a fare la fattura / posso fare la fattura quando mi paga / posso fatturare dopo l'incasso
      posso fare una fattura con data di ieri / posso mettere la data di oggi a un lavoro del mese scorso
      ho dimenticato di fare una fattura / la faccio adesso o quando mi paga
      fattura prima o dopo che mi pagano / mi ha pagato a dicembre e fatturo a gennaio va bene / posso fatturare il mese dopo l'incasso
      ravvedimento per una fattura in ritardo / fattura tardiva ravvedimento
      e se non la faccio / se non faccio la fattura cosa succede / consegno la merce oggi e mi pagano dopo quando fatturo
      un cliente vuole la fattura con la data di dicembre ma ho lavorato a gennaio / posso cambiare la data della fattura
      chiede la fattura invece dello scontrino quanto tempo ho / ho consegnato la merce lunedì entro quando la fatturo
      sono passate due settimane dal pagamento posso ancora emetterla / mi sono ricordato adesso di un lavoro di agosto
      il cliente mi ha già pagato e non ho ancora emesso nulla / posso fatturare tutto a fine mese
      quanti giorni passano al massimo tra incasso e fattura
      siamo al 20 e il lavoro è del 2 faccio in tempo a fatturare / faccio in tempo a fatturarlo
      quanto posso tardare con la fattura / entro quando la spedisco
      entro quando va mandata una fattura immediata allo sdi
      posso fare una sola fattura per più lavori / due lavori allo stesso cliente li metto in un'unica fattura
      faccio una fattura unica a fine mese per lo stesso cliente
      entro quanti giorni va trasmessa una fattura immediata / entro quando va mandata allo sdi una fattura immediata
      merce uscita con bolla a marzo quando va fatturata / se consegno con ddt a maggio che data ha la fattura
      ho portato il materiale in cantiere il mese scorso con la bolla faccio in tempo a fatturarlo / td24 entro quando
      lavoro fatto a marzo e pagato ad aprile quando si fattura / ddt del mese scorso quando li fatturo
    `,
    { details: ["penalty"], sources: ["IVA-DPR633-001", "ADE-FE-GUIDA-001"] },
  ),
  law(
    "recipient-code",
    rules.recipientCode,
    `
      posso fare fattura a chi non ha la partita iva / emettere fattura a un cliente senza partita iva / codice destinatario per un privato / che codice sdi metto per un privato / codice univoco privati
      cliente senza codice sdi cosa metto / fattura a un privato senza partita iva che codice metto
      codice destinatario 0000000 / codice destinatario estero / codice sdi per un condominio
      come riceve la fattura elettronica un consumatore finale senza pec / il cliente non ha la pec
      codice univoco per cliente estero / cliente privato codice destinatario
      cosa scrivo nel codice destinatario / codice univoco pubblica amministrazione / fattura a un comune che codice metto / un cliente privato senza partita iva come lo fatturo
      posso fare fattura senza la partita iva del cliente / fattura a una persona fisica / come fatturo a un privato
      posso emettere fattura a un privato senza partita iva / il cliente non ha la partita iva come fatturo
      mi serve la partita iva di un cliente privato / che dati mi servono per fatturare a un privato
      i sette zeri quando si usano / che codice si usa per uno straniero / xxxxxxx quando si mette
      una ditta non mi ha dato il codice sdi / fattura a un pensionato cosa metto come destinatario
      codice ufficio di una scuola / codice ipa del comune dove lo trovo
      il condominio vuole il codice fiscale in fattura / ha solo il codice fiscale basta / con il solo codice fiscale posso fatturare / non ha partita iva va bene il codice fiscale
    `,
    { sources: ["ADE-FE-GUIDA-001"] },
  ),
  law(
    "deductible",
    deductible,
    `
      le spese di Enel contano per le tasse / ho preso una multa col furgone / posso scaricare il furgone / posso scaricare l'iva dell'auto / si scarica la benzina
      posso detrarre il telefono / l'iva sull'auto aziendale a uso promiscuo è detraibile per intero
      quanto scarico dell'auto / posso scaricare il pranzo / i ristoranti si scaricano / cosa posso scaricare
      gli scontrini del bar valgono come spesa / posso dedurre l'affitto / quanto si deduce del telefono / posso scaricare il computer
      si può detrarre l'iva del ristorante / quanto scarico di gasolio / spese deducibili / quali spese posso togliere dalle tasse / l'hotel lo deduciamo
      il cellulare si scarica / posso scaricare i vestiti / posso portare in detrazione l'auto
      regali ai clienti deducibili / detraibilità / la cena con un cliente la scarico / scaricare le spese
      omaggi ai clienti iva / iva sugli omaggi
      il pranzo con lo scontrino lo scarico / il pranzo di ieri lo posso scaricare / cena col fornitore la scarico
      se porto a cena un fornitore la scarico / se offro il pranzo a un cliente lo scarico / cena di lavoro la metto in detrazione
      ho solo lo scontrino recupero l'iva / con lo scontrino recupero l'iva / l'iva dello scontrino la detraggo
      l'iva di quello la recupero / l'iva la recupero / la recupero l'iva del furgone / mi torna indietro l'iva
      la multa la scarico / multa presa con il furgone / le multe si scaricano / posso scaricare gli scarponi da lavoro
      l'abbonamento lo detraggo / l'abbonamento di canva lo scarico / il corso lo posso scaricare / il commercialista si scarica
      in quanti anni scarico il furgone / il furgone nuovo in quanti anni lo scarico / il computer nuovo lo scarico tutto
      le bollette di casa le posso scaricare / lavoro da casa posso scaricare l'affitto / quanto scarico dell'assicurazione
      regalo una bottiglia a un cliente la scarico / regalo merce a un cliente devo fare qualcosa per l'iva
      mi hanno rubato delle giacche / mi hanno rubato la merce cosa faccio con l'iva / merce rubata / si è allagato il magazzino la merce persa la scarico
      posso scaricare i contributi inps / il treno si scarica / posso mettere in costo il telefono
      autostrada e gasolio quanto recupero / quanto recupero di iva sul gasolio / quanto recupero dell'auto
      un trapano lo scarico subito o in più anni / attrezzi da 300 euro li scarico subito / un macchinario lo scarico tutto subito
      cesti natalizi per i clienti iva / cesti di natale li scarico / compro merce da un privato senza fattura come la scarico
      compro usato da un privato lo scarico / l'iva sul vino la può detrarre un ristorante / l'iva sulla merce la detraggo
      iva indetraibile sul telefono / iva indetraibile auto / limite spese di rappresentanza / la posso mettere nelle spese / lo metto nei costi
      omaggio al cliente ci va lo scontrino / regalo merce del negozio cosa devo fare
      rimborso chilometrico deducibile / compro un'auto a mio nome la scarico con la ditta / ho perso lo scontrino posso scaricare lo stesso
      ho buttato della merce rovinata e l'iva / ho buttato delle giacche rovinate cosa devo fare / merce rotta da buttare / la merce scaduta la scarico
      lo scontrino del gasolio basta / basta lo scontrino per il carburante
      il gasolio del furgone lo posso scalare tutto / mi sono presa un ipad per lavoro
      i manichini nuovi posso metterli tra le spese / la parte di bolletta di casa la posso usare
      mi conviene intestare l'auto alla ditta / posso far passare come spesa un viaggio / il cellulare nuovo a metà o tutto
      la fattura di un fornitore forfettario la scarico
      da forfettaria posso scaricare qualcosa / una cena con gli amici la faccio passare
      regali di natale ai dipendenti limite / un cesto ai dipendenti fino a quanto si può
      buoni regalo al personale quanto è esente / l'iva sui pasti dei dipendenti si detrae
    `,
    {
      subject: "la spesa",
      details: ["proof", "years"],
      sources: ["IVA-DPR633-001", "TUIR-DEDUCIBILITA-001"],
      answer: ofAssets(deductible),
    },
  ),
  law(
    "vat-of-december",
    rules.vatOfDecember,
    `
      posso esercitare in gennaio la detrazione iva di una fattura ricevuta con data di dicembre
      fattura di dicembre arrivata a gennaio quando detraggo l'iva / fattura a cavallo d'anno
      iva fattura ricevuta a gennaio ma di dicembre / detrazione iva fatture di fine anno
      fattura arrivata a gennaio con data dicembre / fattura con data di dicembre registrata a gennaio iva
      posso detrarre l'iva di una fattura vecchia / fattura dell'anno scorso posso ancora detrarre l'iva
      iva su una fattura di dicembre arrivata a gennaio / fattura datata dicembre arrivata il 3 gennaio quando detraggo
      entro quando posso detrarre l'iva di una fattura / fattura di acquisto dimenticata posso detrarre l'iva
      un fornitore mi ha mandato adesso la fattura del mese scorso che faccio con l'iva / fattura vecchia di Enel arrivata ieri l'iva la tolgo subito
      fattura di novembre arrivata a dicembre iva in quale mese / in che mese detraggo l'iva di una fattura arrivata dopo
      in che liquidazione va una fattura ricevuta il mese dopo /
      entro quando si registrano le fatture di acquisto / quanto tempo ho per registrare le fatture dei fornitori
      posso registrare a gennaio una fattura di ottobre / ho registrato tardi una fattura posso detrarre l'iva
      la bolletta di dicembre è arrivata dopo capodanno / un fornitore mi manda in ritardo la fattura dell'anno vecchio
      mi è arrivata adesso una fattura di tre mesi fa l'iva la perdo / ho trovato una fattura vecchia mai registrata
      la fattura arriva a gennaio ma è di dicembre cosa cambia
    `,
    { sources: ["IVA-DPR633-001"] },
  ),
  law(
    "cash-limit",
    selling.cashLimit,
    `
      limite contanti / limite pagamenti cash / tetto contante / massimo in contanti
      un cliente mi vuole dare 6000 euro in contanti / un cliente vuole pagare 6000 euro in contanti si può
      posso pagare un fornitore in contanti / quanto posso pagare in contanti / posso farmi pagare in contanti
      limite pagamento contante / posso accettare 3000 euro in contanti / incassare in contanti fino a quanto
      un cliente vuole pagare metà in contanti e metà con bonifico / ho pagato un fornitore in contanti ho sbagliato
      un cliente paga in contanti va bene / posso prendere i soldi in contanti / quanti contanti posso prendere
      il cliente ha pagato 1200 euro cash ci sono problemi / mi ha pagato in contanti è un problema
      posso pagare gli stipendi in contanti / posso dare i soldi in mano a un operaio
      un cliente mi paga con un assegno da 7000 euro va bene / c'è un limite per i bonifici / posso pagare mia moglie in contanti
      quanti soldi in mano posso accettare / mi pagano a mano 4000 euro / fino a che cifra si può pagare cash
      un fornitore vuole essere pagato a mano
    `,
    { details: ["penalty"] },
  ),
  law(
    "vat-advance",
    taxRules.vatAdvance,
    `
      acconto iva / quando si paga l'acconto iva / acconto iva dicembre / quanto è l'acconto iva
      acconto iva 27 dicembre / come si calcola l'acconto iva / devo pagare l'acconto iva / l'acconto di dicembre l'abbiamo pagato
      Beta ha versato l'acconto iva di dicembre / quali clienti devono pagare l'acconto iva
      acconto iva col metodo storico quanto viene / acconto iva metodo storico per ogni cliente
      chi deve pagare l'acconto iva e quanto / acconto iva dei clienti
      a natale devo dare un anticipo di iva / l'88 per cento di cosa / a dicembre si paga anche l'acconto dell'iva
      Beta ha pagato l'acconto
    `,
    { sources: ["IVA-DPR633-001"] },
  ),
  law(
    "legal-interest",
    rules.legalInterest,
    `
      interessi legali / tasso legale / quale tasso legale si usa nel 2026 per il ravvedimento
      interessi legali 2026 / tasso di interesse legale
      con che tasso calcolo gli interessi del ravvedimento
    `,
    { sources: ["GU-INTERESSI-LEGALI-2026"] },
  ),
  law(
    "keeping-years",
    rules.keepingYears,
    `
      le mie fatture vanno conservate / tempo massimo conservazione fatture / quanti anni devo conservare le fatture
      per quanti anni devo tenere le fatture / quanto tempo conservare i documenti
      per quanto tempo si conservano le fatture / dopo quanti anni posso buttare le fatture / per quanto conservo le bolle
      quanti anni tengo gli scontrini / per quanto tempo tengo le ricevute / quanti anni tenere i documenti
      quando posso buttare i documenti del 2015 / posso buttare le fatture vecchie
      per quanti anni vanno conservate le fatture elettroniche / conservazione fatture quanti anni
      quanti anni mi possono chiedere le carte indietro / fino a quando può controllare l'agenzia
      dieci anni devo tenere tutto / gli scatoloni vecchi dell'ufficio li posso eliminare
      devo tenere la carta o basta il file / posso distruggere i documenti vecchi
      le carte di dieci anni fa le posso mettere nel tritacarte / posso buttare via le ricevute del 2012
      le fatture di tanti anni fa servono ancora
      le bollette vecchie quando le butto / posso fare pulizia dei documenti / gli scontrini del negozio per quanto si tengono
    `,
    { sources: ["AGID-DOC-CONS-001"] },
  ),
];
