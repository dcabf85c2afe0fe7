/*
 * Answers whether a cost can be taken off the taxes and whether its VAT comes back, as lines of
 * text. A table pairs the words of a question with a rule, and three of its entries are also
 * compared by identity where an amount or the flat rate changes the outcome. Users under the flat
 * rate get a short answer of their own; for the others the ordinary rules are tried from the most
 * specific to a general one, and a limit and an action are added. A question that follows another
 * on the same topic is read together with it.
 */
import type { AiContext } from "../context";
import type { Reading } from "../reading/reading";
import { plainText } from "../reading/words";
import { both, type Case, isUnderFlatRate, tells, toldCase, verdictOn } from "./told";

// What of a cost is taken off the taxes, and whether its VAT comes back.

const meal =
  "(?:pranz\\w*|past[oi]|cen[ae]|ristorant\\w*|trattori\\w*|pizz\\w+|bar|caffe|colazion\\w+|hotel|alberg\\w+|trasfert\\w+|mangiare)";
/**
 * A piece of pattern, not a finished one: it is spliced into larger expressions, hence a string
 * with doubled backslashes. Next to a word for a meal it turns a meal of one's own into one
 * offered to others, which has another rule for its VAT.
 */
const guest = "(?:client\\w*|fornitor\\w*|xcliente|xfornitore|offr\\w+|offert\\w+|invit\\w+)";

/**
 * The rule for the VAT has no pattern of its own, because it is reached only through the thing it
 * belongs to.
 */
type Verdict = Omit<Case, "told">;
/** Of some things only a part counts; and where their VAT isn't treated alike, what holds for that. */
type Thing = Case & { isPartly?: true; vat?: Verdict & { isPartly?: true } };

/** What costs no more is deducted at once (art. 102 of the TUIR). */
export const smallAsset = 516.46;
/** By the rates of D.M. 31/12/1988. */
export const yearsOfDepreciation =
  "furgoni, autocarri e computer in 5 anni (di regola il 20% l'anno), le auto in 4 (il 25%); nel primo anno conta la meta. Un bene fino a 516,46 euro si puo dedurre subito per intero (art. 102 del TUIR).";

/**
 * Stands outside the table because lines() recognises it by identity, so the table must hold this
 * very object and not a copy. The text here serves when no exact amount was given; with one,
 * lines() says which side of the limit it falls on. The 516,46 in the text is written out and has
 * to change together with smallAsset.
 */
const tools: Thing = {
  told: /\b(?:computer|pc|portatile|tablet|ipad|stampant\w+|attrezz\w+|macchinar\w+|utensil\w+|trapan\w+|smerigliatric\w+|scrivani\w+|mobili|sedi[ae]|monitor|fotocamera|ben[ei]|arred\w+|manichin\w+|scaffal\w+|espositor\w+|insegn[ae]|registrator\w+)\b/,
  is: "si",
  said: "attrezzi, computer e mobili che servono all'attivita si scaricano, con tutta l'IVA: il costo subito se non supera 516,46 euro, altrimenti in piu anni con l'ammortamento.",
};

/** In euro, for each. */
const smallPresent = 50;
/**
 * Also recognised by identity in lines(), where an amount above smallPresent replaces this text.
 * The 50 is written out here, so the two have to be changed together.
 */
const presents: Thing = {
  told: /\b(?:regal\w+|omagg\w+|cest[oi]|panetton\w+|bottigli\w+)\b/,
  is: "si",
  said: "gli omaggi ai clienti si scaricano per intero, IVA compresa, fino a 50 euro l'uno; oltre valgono i limiti delle spese di rappresentanza e l'IVA non si detrae.",
};

/**
 * Takes a gift word and a word for staff. "Regali ai dipendenti" would fit the plain presents too,
 * so this entry stands before them in the table. Being another object, it is also kept from the 50
 * euro branch in lines(), whatever amount is named.
 */
const presentsToStaff: Thing = {
  told: both(
    "(?:regal\\w+|omagg\\w+|cest[oi]|panetton\\w+|buon[oi]|bottigli\\w+)",
    "(?:dipendent\\w+|operai\\w?|impiegat\\w|personale|collaborator\\w+)",
  ),
  is: "si",
  said: "fino a 1.000 euro l'anno a testa (2.000 con figli a carico) i regali ai dipendenti sono esenti, contando anche gli altri benefit (dal 2025 al 2027, Legge 207/2024); oltre il limite si tassa tutto. L'azienda li deduce.",
};

/**
 * Words for private life. Plain "spesa" is not among them, only "spesa di casa", since a business
 * has expenses as well.
 */
const ofFamily = /\b(?:moglie|marito|figli\w*|famiglia|personal[ei]|vacanz\w+|spesa di casa)\b/;

/**
 * Has a name because deductible() looks for exactly this object: under the flat rate it is the one
 * thing that still gets a yes.
 */
const contributions: Thing = {
  told: /\b(?:inps|contribut\w+)\b/,
  is: "si",
  said: "i contributi previdenziali obbligatori del titolare si deducono dal reddito nella sua dichiarazione, nell'anno in cui sono pagati.",
};

/**
 * Several entries overlap, and the narrower one stands above the broader: "benzina in contanti"
 * fits both the fuel paid in cash, which is a no, and the general entry for cars, which is a
 * partial yes. A new special case belongs above the general one it overlaps with. Entries without
 * "is" give no yes or no, because the answer is a number of years or hangs on a proof or on whose
 * name is on the paper. A "vat" is given only where the VAT follows another rule than the cost.
 */
const things: Thing[] = [
  {
    told: /\bda un privato\b/,
    is: "si",
    said: "se serve all'attivita il costo si deduce, con una ricevuta firmata da chi vende, i suoi dati e un pagamento tracciabile. Un privato non mette l'IVA, quindi non c'e IVA da detrarre.",
  },
  {
    told: both("(?:benzin\\w+|gasolio|carburant\\w+|diesel)", "(?:contant\\w+|cash)"),
    is: "no",
    said: "il carburante pagato in contanti non si scarica, ne il costo ne l'IVA: va pagato con carta o bonifico.",
  },
  {
    told: both("(?:quanti anni|piu anni|ammortizz\\w+)", "(?:furgon\\w*|autocarr\\w+|auto|macchina|computer|pc)"),
    said: yearsOfDepreciation,
  },
  {
    told: both("(?:benzin\\w+|gasolio|carburant\\w+|diesel)", "(?:scontrin\\w+|sched[ae]|ricevut\\w+)"),
    is: "no",
    said: "per il carburante serve la fattura elettronica, pagata con carta o bonifico: lo scontrino e la scheda carburante non bastano.",
  },
  {
    told: /\b(?:da|di|fornitor\w) (?:un[oa]? )?(?:\w+ )?forf\w+/,
    is: "si",
    said: "la fattura di un fornitore in regime forfettario si deduce come le altre. Non c'e IVA, quindi non c'e nulla da detrarre.",
  },
  {
    told: /\b(?:buttat\w+|buttare|rovinat\w+|distrutt\w+|rott[aeio]|avariat\w+)\b/,
    said: "la merce buttata resta un costo e la sua IVA resta detratta, ma serve una prova, altrimenti si considera venduta: prima di eliminarla fai fare la comunicazione all'Agenzia delle Entrate (D.P.R. 441/1997).",
  },
  {
    told: /\b(?:rubat\w+|furto|incendi\w+|alluvion\w+)\b/,
    said: "fai subito la denuncia e conservala: con quella l'IVA gia detratta sulla merce persa resta detratta e la perdita si deduce; senza una prova la merce si considera venduta (D.P.R. 441/1997).",
  },
  {
    told: /\b(?:regal|omagg)\w*\b.*\b(?:devo|fattur\w+|scontrin\w+|merce|prodott\w+|vend\w+|cap[oi]|vestit\w|bors[ae]|giacc\w+|camici\w+|magli\w+|sciarp\w+|cravatt\w+)\b/,
    is: "si",
    said: "se regali merce che vendi tu, l'IVA sul suo valore va versata lo stesso, di solito con un'autofattura TD27. Per un omaggio comprato apposta fino a 50 euro non serve nulla.",
  },
  {
    told: /\b(?:mult[ae]|contravvenzion\w+|sanzion\w+)\b/,
    is: "no",
    said: "le multe e le sanzioni non si scaricano, neanche quelle prese con un mezzo dell'azienda.",
  },
  {
    told: ofFamily,
    is: "no",
    said: "si scarica solo cio che serve all'attivita: le spese private e della famiglia restano fuori.",
  },
  {
    told: /\bpers[oaie]\b/,
    said: "senza un documento la spesa non si scarica: chiedi una copia dello scontrino o della fattura a chi te l'ha dato. Le fatture elettroniche ricevute restano sul portale Fatture e Corrispettivi.",
  },
  {
    told: /\b(?:chilometr\w+|km)\b/,
    is: "si",
    said: "i rimborsi chilometrici per trasferte fuori dal comune si deducono con le tabelle ACI, fino a 17 cavalli fiscali o 20 se l'auto e diesel (art. 95 del TUIR). Non c'e IVA.",
  },
  {
    told: /\b(?:a|di) mio nome\b|\bintestat\w+ a me\b|\bmi[ao] personale\b/,
    said: "si scarica cio che e intestato all'azienda. Una societa non scarica un'auto intestata a te, ma puo rimborsarti i chilometri; in una ditta individuale il bene va registrato tra quelli dell'attivita.",
  },
  presentsToStaff,
  presents,
  {
    told: /\bassicur\w+/,
    is: "si",
    said: "l'assicurazione dell'attivita, o di un furgone usato solo per lavoro, si deduce per intero; quella di un'auto a uso promiscuo al 20%. Non c'e IVA da detrarre.",
    vat: { is: "no", said: "sulle assicurazioni non c'e IVA da detrarre. Il costo si deduce." },
  },
  {
    told: both(
      "(?:furgon\\w*|ducato|camion\\w*)",
      "(?:weekend|fine settimana|anche (?:per|a) casa|uso personale|uso privato)",
    ),
    is: "si",
    isPartly: true,
    said: "se il furgone si usa anche per scopi privati si scarica solo la parte che riguarda il lavoro, costo e IVA.",
  },
  {
    told: /\b(?:furgon\w*|autocarr\w+|camion\w*|pick ?up|ducato|fiorino|doblo|transit|daily|sprinter)\b/,
    is: "si",
    said: "per furgoni e autocarri usati solo per l'attivita l'IVA si detrae per intero, anche su carburante e manutenzione, e il costo si deduce: quello d'acquisto in piu anni, di regola il 20% l'anno con la meta nel primo.",
    vat: {
      is: "si",
      said: "l'IVA di un furgone usato solo per l'attivita si detrae per intero, anche su carburante e manutenzione.",
    },
  },
  {
    told: both("(?:auto|macchin\\w|vettur\\w)", "(?:dipendent\\w|operai\\w?|impiegat\\w)"),
    is: "si",
    isPartly: true,
    said: "si deduce il 70% dei costi di un'auto data a un dipendente anche per uso privato per la maggior parte dell'anno (art. 164 del TUIR). Dell'IVA si detrae il 40%, o tutta se il dipendente paga per l'uso privato un corrispettivo con IVA.",
    vat: {
      is: "si",
      isPartly: true,
      said: "di un'auto data a un dipendente anche per uso privato si detrae il 40% dell'IVA; tutta, se il dipendente paga per quell'uso un corrispettivo con IVA.",
    },
  },
  {
    told: /\b(?:auto|macchina|vettura|benzin\w+|gasolio|carburant\w+|diesel|pedagg\w+|telepass|autostrad\w+|parchegg\w+|gomme|bollo auto)\b/,
    is: "si",
    isPartly: true,
    said: "per un'auto a uso promiscuo, e per il suo carburante, si detrae il 40% dell'IVA e si deduce il 20% del costo (l'acquisto fino a 18.075,99 euro). Per un mezzo usato solo per lavoro, come un furgone, si scarica tutto. Il carburante va pagato con carta o bonifico.",
  },
  {
    told: /\b(?:telefon\w*|cellular\w*|smartphone|internet|fibra|iphone)\b/,
    is: "si",
    isPartly: true,
    said: "telefono, cellulare e internet si deducono all'80%; l'IVA si detrae per la parte usata nell'attivita, di solito la meta.",
    vat: {
      is: "si",
      isPartly: true,
      said: "l'IVA di telefono e internet si detrae per la parte usata nell'attivita, di solito il 50%; tutta solo se li usi solo per lavoro. Il costo si deduce all'80%.",
    },
  },
  {
    told: both("(?:contant\\w+|cash)", `(?:${meal}|rappresentanz\\w*|taxi)`),
    is: "no",
    said: "dal 2025 pasti, alberghi, taxi e spese di rappresentanza pagati in contanti in Italia non si deducono: servono carta o bonifico.",
  },
  {
    told: both(`(?:${meal}|rappresentanz\\w*|spes[ae])`, `(?:${guest}|rappresentanz\\w*)`),
    is: "si",
    isPartly: true,
    said: "pasti offerti a clienti e fornitori sono spese di rappresentanza: si deduce il 75% del costo, entro l'1,5% dei ricavi, se paghi con carta o bonifico. L'IVA non si detrae.",
    vat: {
      is: "no",
      said: "l'IVA di pasti offerti a clienti e fornitori non si detrae: sono spese di rappresentanza, di cui si deduce il 75% del costo, entro l'1,5% dei ricavi.",
    },
  },
  {
    told: new RegExp(`\\b${meal}\\b`),
    is: "si",
    isPartly: true,
    said: "se e una spesa di lavoro si deduce il 75% del costo di ristoranti e alberghi; l'IVA si detrae solo con la fattura, non con lo scontrino.",
    vat: {
      is: "si",
      said: "se e una spesa di lavoro l'IVA di ristoranti e alberghi si detrae per intero, ma solo con la fattura, non con lo scontrino.",
    },
  },
  {
    told: /\b(?:bors[ae] di carta|sacchett\w+|shopper\w*|imball\w+|scatol\w+)\b/,
    is: "si",
    said: "sacchetti, scatole e imballaggi per la merce si scaricano per intero, IVA compresa.",
  },
  {
    told: /\b(?:rivend\w+|(?:che|da) vend\w+|vetrina)\b/,
    is: "si",
    said: "la merce che compri per rivenderla si scarica per intero, con la sua IVA, anche mentre sta in vetrina.",
  },
  {
    told: /\bcommission\w+\b/,
    is: "si",
    said: "le commissioni di banca, carte e POS si deducono per intero; di solito sono senza IVA.",
  },
  {
    told: /\b(?:scarponi|antinfortunistic\w+|tut[ae] da lavoro|divis[ae]|guanti|(?:abbigliamento|vestiti|scarpe|abiti) da lavoro|casco)\b/,
    is: "si",
    said: "scarpe, tute e divise da lavoro si scaricano per intero, IVA compresa. Gli abiti normali no.",
  },
  {
    told: /\b(?:vestit\w+|abit[oi]|scarpe|giacc\w+|cravatt\w+|occhiali|felp[ae]|jeans|pantalon\w+|camici\w+|magli\w+|cappott\w+|bors[ae]|orologi\w*)\b/,
    is: "no",
    said: "gli abiti che si possono usare anche fuori dal lavoro non si scaricano; divise e scarpe antinfortunistiche si.",
  },
  tools,
  {
    told: both("(?:affitt\\w+|luce|gas|bollett\\w+|riscaldamento|acqua)", "(?<!lavor\\w+ (?:in|da|a) )casa"),
    is: "no",
    said: "affitto e bollette di casa restano fuori. Solo chi ci lavora, ditta individuale o professionista, ne deduce la meta, se non ha un altro locale nello stesso comune.",
  },
  {
    told: /\b(?:affitt\w+|luce|gas|bollett\w+|condominial\w+|riscaldamento|acqua)\b/,
    is: "si",
    said: "affitto e bollette del locale usato solo per l'attivita si deducono per intero, con la loro IVA. Se lavori in casa, ditte individuali e professionisti deducono la meta, se non hanno un altro locale nello stesso comune.",
  },
  {
    told: /\b(?:tren[oi]|taxi|aere[oi]|vol[oi]|bigliett\w+)\b/,
    is: "si",
    said: "treno, aereo e taxi per lavoro si deducono, ma la loro IVA non si detrae.",
    vat: { is: "no", said: "l'IVA di treno, aereo e taxi non si detrae. Il costo si deduce." },
  },
  contributions,
  {
    told: /\b(?:tari|imu|rifiuti|camerale)\b/,
    is: "si",
    said: "la TARI e il diritto camerale si deducono per intero, l'IMU solo per gli immobili usati nell'attivita. Non c'e IVA.",
  },
  {
    told: /\b(?:irpef|ires|imposta sostitutiva|le tasse)\b/,
    is: "no",
    said: "le imposte sul reddito non si scaricano.",
  },
  {
    told: /\b(?:cors[oi]|formazione|abbonament\w+|software|sito|pubblicit\w+|commercialista|consulen\w+|avvocat\w+|canva|adobe|google|facebook|cancelleria|hosting|dominio|merc[ei]|material\w+|ricamb\w+|pezz[oi]|stoff\w+|vino|aliment\w+)\b/,
    is: "si",
    said: "se serve all'attivita si scarica per intero: il costo nell'anno di competenza, l'IVA con la fattura.",
  },
];

/**
 * Says that there is a receipt or no invoice. It matters for the VAT above all, since the cost may
 * still be deducted with a receipt that shows enough.
 */
const withoutInvoice = /\b(?:scontrin\w+|ricevut[ae]|senza fattura|non ho la fattura)\b/;

/** "E il computer nuovo?", "ma la palestra la scarico?" */
const otherThing =
  /^(?:(?:e|ed|ma|invece|anche|nemmeno|neanche|neppure|per) )*((?:(?:il|lo|la|i|gli|le|un|uno|una) |l'|un')(?!iva\b|cost\w\b|scontrin|fattur|spes|rest|met[aà]|ricevut|altr|poss|puo|scaric|detra|dedu|recuper|mett|pag|us\w\b|ho\b|dev)[a-z]{3,}(?: (?:nuov|vecchi|usat)\w)?)/i;

/** After one thing "e la palestra?" is none of those before it, also where nothing is known of it. */
function thingOf(reading: Reading): Thing | undefined {
  // The pattern wants an article and a noun right at the start, after words such as "e" or "ma".
  // "E la palestra?" fits it and no entry of the table, so it counts as something unknown and gets
  // no thing. "E il computer nuovo?" fits it too, but the table knows computers, so it is looked
  // up. "E l'IVA?" is turned down by the lookahead, as it goes on about the same thing.
  const isOther = otherThing.test(reading.text) && !things.some(({ told }) => told.test(plainText(reading.text)));
  return isOther ? undefined : toldCase(things, reading);
}

/**
 * The ordinary rules, tried in a fixed order: tools with an exact amount, presents above the
 * limit, a missing invoice, the rule of the thing, and last the general principle. The first that
 * applies returns, so a computer with an exact price is answered by that price even if a receipt
 * is mentioned. On each path the first line begins with "Risposta:".
 */
function lines(reading: Reading): string[] {
  const thing = thingOf(reading);
  const { amount } = reading;
  // True only if VAT is named and no word for cost, deducting or expense is. "L'IVA della cena?"
  // is about VAT alone; "l'IVA e il costo della cena?" is not, and gets the rule that covers both.
  const isOfVat = /\biva\b/i.test(reading.text) && !/\b(?:cost\w+|dedu\w+|spes[ae])\b/i.test(reading.text);
  // Equal ends mean one exact sum. An open range such as "sopra i 300 euro" may lie on both sides
  // of the limit, so it falls through to the general text for tools.
  if (thing === tools && amount && amount.from === amount.to) {
    // The limit itself still counts as small: 516.46 is deducted at once, 516.47 over several
    // years.
    const isSmall = amount.to <= smallAsset;
    const said = isSmall
      ? "un bene fino a 516,46 euro si scarica subito per intero, IVA compresa."
      : "il costo si deduce in piu anni con l'ammortamento, perche supera 516,46 euro; l'IVA si detrae subito per intero.";
    // The VAT comes back at once on either side of the limit, so the size plays no part when only
    // VAT was asked about.
    if (isOfVat)
      return [
        `Risposta: ${verdictOn({ is: "si", said: "l'IVA si detrae subito per intero, con la fattura." }, reading)}`,
      ];
    // Above the limit the cost is still deducted, only not at once. For 800 euro "lo scarico?"
    // gets a yes and "lo scarico subito?" a no, while 300 euro gets a yes both times.
    return [
      `Risposta: ${verdictOn({ is: isSmall || !/\bsubito\b/i.test(reading.text) ? "si" : "no", said }, reading)}`,
    ];
  }
  // Strictly above: a present of exactly 50 euro keeps the normal rule from the table. For a range
  // the lower end decides, so from 40 to 80 euro does not come in here.
  if (thing === presents && amount && amount.from > smallPresent) {
    const said = `in parte: sopra ${smallPresent} euro l'uno gli omaggi sono spese di rappresentanza, deducibili entro l'1,5% dei ricavi, e l'IVA non si detrae.`;
    const ofVat = `l'IVA di un omaggio sopra ${smallPresent} euro non si detrae; il costo si deduce come spesa di rappresentanza, entro l'1,5% dei ricavi.`;
    // The two halves part here: the cost stays deductible within a limit, hence a yes "in parte",
    // but the VAT is lost, hence a no when only VAT was asked about.
    return [`Risposta: ${verdictOn(isOfVat ? { is: "no", said: ofVat } : { is: "si", said }, reading)}`];
  }
  // This looks at the whole reading, whereas isOfReceipt below tests the words of the present
  // question alone and also wants the one before to have been about deducting.
  const hasReceipt = tells(withoutInvoice, reading);
  // Used twice: as the whole answer when the receipt is the point, and as an extra line under the
  // rule of a thing.
  const vatOfReceipt = "con il solo scontrino l'IVA non si detrae: serve una fattura, da chiedere quando compri.";
  // "E se ho solo lo scontrino?" after what is deducted of a dinner
  const isOfReceipt = reading.before?.topic === "deductible" && withoutInvoice.test(plainText(reading.text));
  // A receipt takes over only if no thing was recognised, if it is what a follow-up question adds,
  // or if VAT is named. "Scarico la cena con lo scontrino?" asked on its own meets none of these
  // and goes on to the rule for meals.
  if (hasReceipt && (!thing || isOfReceipt || /\biva\b/i.test(reading.text))) {
    // The no is about the VAT alone. The second line is needed so that nobody takes the cost for
    // lost as well.
    return [
      `Risposta: ${verdictOn({ is: "no", said: vatOfReceipt }, reading)}`,
      "Costo: si puo dedurre, se serve all'attivita, con uno scontrino che dice cosa hai comprato e porta il tuo codice fiscale o la partita IVA.",
    ];
  }
  if (thing) {
    // The noun with its article, such as "il tablet", ready to be put into a sentence. The pattern
    // has no global flag, so running it again keeps no position from an earlier call.
    const other = otherThing.exec(reading.text)?.[1];
    const { before } = reading;
    // Both questions must lead to the same object in the table. After a computer "e il tablet?"
    // finds tools again and is introduced with "lo stesso vale per il tablet"; after a dinner it
    // finds another entry and is not.
    const isSame = other && before?.topic === "deductible" && toldCase(things, before) === thing;
    // Whether all of it is asked for, which turns a partial yes into a no further down.
    const isWhole = /\b(?:tutt[oa]|(?:per )?intero|completamente|100)\b/i.test(reading.text);
    // The separate VAT rule is taken as a whole or not at all, so that "is", "isPartly" and the
    // text belong together. For a restaurant the cost is deducted in part, but a question about
    // VAT alone gets a full yes, because its rule carries no "isPartly".
    const { is, isPartly, said: rule }: Omit<Thing, "told"> = (isOfVat && thing.vat) || thing;
    const said = isSame ? `lo stesso vale per ${other}: ${rule}` : rule;
    // "Scarico la cena?" gets a yes with "in parte", while "scarico tutta la cena?" gets a no with
    // "solo in parte". The rule that follows is the same.
    const verdict = isPartly
      ? verdictOn({ is: isWhole ? "no" : is, said: `${isWhole ? "solo " : ""}in parte: ${said}` }, reading)
      : verdictOn({ is, said }, reading);
    // The line on VAT is added only where the rule does not speak of an invoice itself. Meals
    // already say "solo con la fattura"; tools do not, so a computer bought with a receipt gets
    // the extra line.
    return [`Risposta: ${verdict}`, ...(hasReceipt && !/\bfattura\b/.test(said) ? [`IVA: ${vatOfReceipt}`] : [])];
  }
  // Nothing was recognised, so no yes or no is given, only the principle and the best known
  // limits. The percentages repeat those in the table and have to be kept in step with them.
  return [
    "Risposta: si scarica cio che serve all'attivita ed e documentato: l'IVA con una fattura ricevuta e registrata, il costo nell'anno di competenza.",
    "Con limiti: auto (IVA 40%, costo 20%), telefono (80%), ristoranti e alberghi (75%), omaggi (fino a 50 euro l'uno). Mai: multe e spese private.",
  ];
}

/** Under the flat rate costs are not counted one by one. */
export function deductible(reading: Reading, context: AiContext): string[] {
  // Must come before the ordinary rules, whose percentages would be wrong for somebody whose costs
  // are not counted one by one. The closing lines on ordinary rules are left out for the same
  // reason.
  if (isUnderFlatRate(reading, context)) {
    // Without a match exec gives null; the empty array lets the destructuring go through and
    // leaves other undefined.
    const [, other] = otherThing.exec(reading.text) ?? [];
    // Set only when the question before was about deducting too. It goes into the refusal below
    // and not into the answer on contributions.
    const either = other && reading.before?.topic === "deductible" ? `lo stesso vale per ${other}: ` : "";
    // A thing that is unknown or missing gets the refusal as well, since only this one object
    // leads to the yes.
    return thingOf(reading) === contributions
      ? [
          `Risposta: ${verdictOn({ is: "si", said: "i contributi previdenziali obbligatori sono l'unica spesa che si toglie dal reddito in regime forfettario, nell'anno in cui li paghi." }, reading)}`,
        ]
      : [
          `Risposta: ${verdictOn({ is: "no", said: `${either}in regime forfettario non si scaricano ne le singole spese ne la loro IVA: il reddito si calcola con un coefficiente sugli incassi. Si deducono solo i contributi previdenziali versati.` }, reading)}`,
        ];
  }
  // Whichever branch lines() took, the limit and the action follow, so its result should hold
  // neither of them.
  return [
    ...lines(reading),
    "Limite: sono le regole ordinarie in vigore nel 2026; agenti, professionisti e usi particolari hanno percentuali proprie, da confermare con il commercialista.",
    'Azione: conserva la fattura e controlla le percentuali dell\'azienda in "Impostazioni contabili".',
  ];
}
