/*
 * Answers, in Italian, which VAT goes on a sale, or which nature code takes its place on a line at
 * 0%. Everything passes through vatOnSale, which rules out one kind of sale after another: a
 * customer abroad, a seller under the flat rate, a domestic case in reverse charge, a nature code
 * asked for by name, a domestic case with a rate, and at last the general rule. The wording sits
 * in two lists of cases, one for abroad and one for home, in which narrow patterns stand ahead of
 * the wider ones that match the same words. No state is kept: the reading and the context go in,
 * and the lines of the answer come out.
 */
import { vatNatures } from "../../../../shared/fiscal-catalogs";
import type { AiContext } from "../context";
import type { Reading } from "../reading/reading";
import { plainText } from "../reading/words";
import { wording } from "./flat-rate";
import { both, type Case, isUnderFlatRate, tells, toldCase, verdictOn } from "./told";

// Which VAT goes on what is sold: its rate, or the code of nature that stands in its place.

const confirmRate =
  "Azione: imposta l'aliquota nella riga della fattura e, in caso di dubbio, falla confermare al commercialista prima dell'invio.";
/**
 * Closes the answers that lead to a line at 0%, while confirmRate closes those that give a rate.
 * The domestic flat-rate answer takes neither.
 */
const confirmNature =
  "Azione: scegli la natura nella riga con IVA 0% e falla confermare al commercialista la prima volta che la usi.";

/**
 * A fragment of a pattern, kept as a string so that it can be built into larger ones; the outer
 * group holds its alternatives together there. "Usa" counts only after an article, because alone
 * it is also the Italian verb for "uses".
 */
const outsideUnion =
  "(?:cina|cinesi?|svizzer\\w+|american\\w+|america|stati uniti|(?:negli|dagli|gli) usa|ingles\\w+|inghilterra|regno unito|londra|zurigo|lugano|new york|turc\\w+|giappon\\w+|extra ?-?(?:ue|cee|europ\\w+)|fuori (?:ue|europa))";
/**
 * Only the test for abroad reads this: sentAbroad has no case of its own for the Union, where it
 * matters instead whether the customer is a business or a private person. Monaco needs "di
 * baviera", since the bare name is also the principality.
 */
const inUnion =
  "(?:tedesc\\w+|germania|berlino|monaco di baviera|parigi|madrid|barcellona|vienna|bruxelles|amsterdam|frances\\w+|francia|spagn\\w+|olandes\\w+|olanda|austriac\\w+|austria|belg\\w+|polacc\\w+|polonia|croat\\w+|irlandes\\w+|portoghes\\w+|grec\\w+|europe\\w+|(?:della |in )ue|intracomunitari\\w+)";
const abroad = new RegExp(`\\b(?:${outsideUnion}|${inUnion}|ester[oi]|stranier\\w+|turist\\w+)\\b`);
const consumer = "(?:privat\\w+|consumator\\w+|signor\\w*)";

/**
 * Serves twice: as the case of a business abroad, and as the fallback in abroadLines when no case
 * is told.
 */
const toBusinessAbroad =
  "di regola senza IVA a un'impresa di un altro Paese: per un servizio natura N2.1 con la dicitura \"inversione contabile\", per i beni venduti nell'UE N3.2, per quelli esportati fuori N3.1. A un privato di regola l'IVA si mette.";

/** To whoever lives or works abroad. */
const sentAbroad: Case[] = [
  {
    told: /\b(?:in|nel|al) (?:mio )?negozio\b|\bturist\w+|\btax free\b/,
    said: "in negozio metti l'IVA italiana anche a uno straniero. Un turista che abita fuori dall'UE puo averla indietro (tax free) su acquisti oltre 70 euro, con una fattura fatta tramite il sistema OTELLO delle Dogane.",
  },
  {
    told: both(outsideUnion, "(?:spedi\\w+|esport\\w+|merc[ei]|vend\\w+)"),
    said: "senza IVA: la merce spedita fuori UE e un'esportazione (natura N3.1). Conserva la prova doganale dell'uscita.",
  },
  {
    told: both(outsideUnion, consumer),
    said: "a un privato fuori UE i servizi hanno di regola l'IVA italiana; i beni spediti sono senza IVA (natura N3.1).",
  },
  {
    told: new RegExp(`\\b${outsideUnion}\\b`),
    said: "di regola senza IVA: per un servizio a un'impresa fuori UE la natura e N2.1, per i beni esportati N3.1.",
  },
  {
    told: /\b(?:impres\w+|ditt[ae]|aziend\w+|societa|negozi\w*|con (?:la )?partita iva)\b/,
    said: toBusinessAbroad,
  },
  {
    told: new RegExp(`\\b${consumer}\\b`),
    said: "a un privato di un altro Paese UE metti l'IVA italiana. Se con le vendite a distanza superi 10.000 euro l'anno in tutta l'UE, vale quella del suo Paese, da versare con lo sportello OSS.",
  },
];
/**
 * One sentence for every customer abroad, because under the flat rate the VAT is missing anyway
 * and only the code changes.
 */
const abroadUnderFlatRate =
  "senza IVA, come sempre in regime forfettario: natura N2.1 per un servizio a un'impresa estera (nell'UE con la dicitura \"inversione contabile\"), N2.2 per i beni e per i privati.";

/**
 * Under the flat rate the list of cases isn't consulted at all. Otherwise the told case answers,
 * and a customer of whom only the country is known is taken for a business: "un cliente tedesco"
 * names neither a business nor a consumer, so toBusinessAbroad is the answer.
 */
function abroadLines(reading: Reading, isFlat: boolean): string[] {
  return [
    `Risposta: ${isFlat ? abroadUnderFlatRate : (toldCase(sentAbroad, reading)?.said ?? toBusinessAbroad)}`,
    "Imprese UE: controlla prima che la loro partita IVA sia valida nel VIES; deve esserlo anche la tua.",
    "Fattura: nell'anagrafica del cliente metti il suo Paese e, al posto del codice SDI, sette volte la lettera X.",
    confirmNature,
  ];
}

/**
 * A pattern and not a flag, in spite of its name. It takes in "condominio" too, which is why the
 * cases for condominiums stand ahead of those built on it.
 */
const isHome = "(?:cas[ae]|appartament\\w+|abitazion\\w+|condomini\\w*|bagn[oi]|vill[ae]|villett\\w+|palazzin\\w+)";
/**
 * The goods on which the 10% is capped. The same words serve with a home, with a condominium, with
 * premises that aren't homes, for a sale without fitting, and alone.
 */
const significant =
  "(?:ben[ei] significativ\\w+|caldai\\w+|condizionator\\w+|climatizzator\\w+|infiss\\w+|finestr\\w+|sanitari|rubinett\\w+|ascensor\\w+|videocitofon\\w+)";
/**
 * Trades in buildings, which mean reverse charge only when a business is named as well, in either
 * order. "Impianto elettrico per una ditta" gives N6.7; "impianto elettrico in casa" names no
 * business and ends at the 10% for homes.
 */
const building =
  "(?:impiant\\w*|cantier\\w*|edil\\w*|costru\\w+|tubatur\\w+|idraulic\\w+|elettric\\w+|caldai\\w+|pulizi\\w+|demoli\\w+|bagn[oi])";
/**
 * A form of "mettere" is work only before an article or the like: "metti la caldaia" is a job,
 * whereas "mettere l'IVA" is merely how the question is put.
 */
const work =
  "(?:lavor\\w+|ripar\\w+|manutenzion\\w+|sostitu\\w+|cambi\\w+|install\\w+|mont\\w+|mett\\w+ (?:un\\w*|il|lo|la|i|gli|le|dei|delle)|rif\\w+|aggiust\\w+|sistem\\w+|bagn[oi]|tub\\w+|impiant\\w+|caldai\\w+|revision\\w+)";
const business = "(?:impres\\w+|ditt[ae]|aziend\\w+|societa|costruttor\\w+|costruzioni|srl|spa|snc)";

/**
 * Tried first with words for taking away (22%), then with words for serving (10%), and last alone,
 * where the answer has to give both rates.
 */
const drink = "(?:vin[oi]|birr[ae]|acqua|bibit\\w+|bevand\\w+|alcolic\\w+|liquor\\w+|bottigli\\w+)";

const atHome =
  "10% per manutenzioni, riparazioni e ristrutturazioni di abitazioni, anche nelle parti comuni di un condominio. Per sanitari, rubinetteria, caldaie e infissi il 10% vale solo fino al valore del resto del lavoro, poi il 22%.";
/**
 * In the example the rest is 3.000 - 2.000 = 1.000 euro. The 10% covers that 1.000 and as much
 * again of the boiler, so 2.000 in all, and the remaining 1.000 of the boiler goes at 22%. The
 * line break inside makes two lines out of this one string.
 */
const significantGoods =
  "10% sul lavoro in un'abitazione. Caldaie, condizionatori, infissi, sanitari e rubinetteria sono beni significativi: 10% solo fino al valore del resto (manodopera e altri materiali), 22% sulla parte che lo supera.\nEsempio: totale 3.000 euro, di cui caldaia 2.000 e resto 1.000: 10% su 2.000 euro, 22% su 1.000. In fattura il valore del bene va indicato a parte.";

/** Without VAT there is a code that says why. */
type Sale = Case & { nature?: string };

/**
 * Order matters when adding a case. A subcontract for building systems stands before any other
 * subcontract, a condominium with a boiler before a plain condominium, and a bare "al 4" or "al
 * 10" at the end, where nothing more precise was said. The cases with a nature are those in
 * reverse charge, and vatOnSale answers them on a path of their own. A nature is text to be shown,
 * at times with alternatives in brackets, so it can't be used as a key into vatNatures.
 */
const domestic: Sale[] = [
  {
    told: /\b(?:prima casa|casa nuova)\b/,
    said: "4% per costruire la prima casa, 10% per una casa che non e la prima e per ristrutturare.",
  },
  {
    told: both("sub ?ap+alt\\w*", "(?:impiant\\w*|idraulic\\w+|elettric\\w+|pulizi\\w+|demoli\\w+)"),
    nature: "N6.7",
    said: "l'IVA non si mette: per gli impianti negli edifici, anche in subappalto, la versa l'impresa che ti da il lavoro (reverse charge).",
  },
  {
    told: /\bsub ?ap+alt\w*/,
    nature: "N6.3 (N6.7 per impianti, pulizie, demolizioni e completamento di edifici)",
    said: "l'IVA non si mette: nel subappalto edile la versa l'impresa che ti da il lavoro (reverse charge).",
  },
  {
    told: new RegExp(
      `\\b${building}\\b.*\\b${business}\\b|\\b${business}\\b.*\\b${building}\\b|\\bin cantiere\\b|\\b(?:impres\\w+|ditt\\w+) edil\\w+|\\bcostruzioni\\b|\\breverse\\b|\\binversione\\b`,
    ),
    nature: "N6.7 (N6.3 per gli altri subappalti edili)",
    said: "l'IVA non si mette: per impianti, pulizie, demolizioni e completamento di edifici la versa il cliente, se ha la partita IVA (reverse charge).",
  },
  {
    told: /\b(?:rimbors\w+|spese anticipat\w+|anticipazion\w+|spese di trasferta|chiamata|trasporto)\b/,
    said: "le spese che riaddebiti al cliente hanno la stessa IVA del lavoro. Senza IVA (natura N1) vanno solo quelle pagate in nome e per conto del cliente, con il documento intestato a lui.",
  },
  {
    told: both("condomini\\w*", significant),
    said: significantGoods,
  },
  {
    told: /\bcondomini\w*\b/,
    said: "10% per manutenzioni e riparazioni sulle parti comuni, se il condominio e in prevalenza di abitazioni. Per caldaie e altri beni significativi il 10% vale solo fino al valore del resto del lavoro, poi il 22%.",
  },
  {
    told: /\b(?:(?:material\w+|sanitari|caldaia|pezz\w+|rubinett\w+|piastrell\w+)\b.*\b(?:li |la |lo |le )?(?:compr\w+|port\w+|fornisc\w+|mett\w+) (?:lui|lei|il client\w+)|(?:compr\w+|port\w+|fornisc\w+|mett\w+) (?:lui|lei|il client\w+)\b.*\b(?:material\w+|sanitari|caldaia|pezz\w+|rubinett\w+|piastrell\w+))\b/,
    said: "se il materiale lo compra il cliente fatturi solo il lavoro: in un'abitazione e tutto al 10%.",
  },
  {
    told: both(
      `(?:${work}|${significant})`,
      "(?:stud[io]\\w*|dentist\\w+|medic\\w+|avvocat\\w+|notai\\w+|estetist\\w+|parrucchier\\w+|negoz\\w+|uffici\\w*|capannon\\w+|magazzin\\w+|laborator\\w+|scuol\\w+|palestr\\w+|fabbric\\w+|officin\\w+|bar|ristorant\\w+|alberg\\w+|hotel|parrocchi\\w+|chies\\w+|asil\\w+|ospedal\\w+|comune|caserm\\w+|farmaci\\w+|banca)",
    ),
    said: "22%: il 10% vale per le abitazioni. Se pero il cliente ha la partita IVA e lavori sugli impianti dell'edificio, l'IVA non si mette (reverse charge, natura N6.7).",
  },
  { told: both(isHome, significant), said: significantGoods },
  {
    told: new RegExp(
      `\\b(?:sol[oi]|vend\\w+|senza (?:posa|montaggio|installazione))\\b.*\\b(?:${significant}|material\\w+|ricamb\\w+|pezz\\w+)\\b|\\b(?:ricamb\\w+|pezz\\w+)\\b`,
    ),
    said: "22% se vendi solo il materiale. Se lo monti tu nella manutenzione di un'abitazione segue il lavoro, al 10%.",
  },
  {
    told: new RegExp(`\\b${significant}\\b`),
    said: significantGoods,
  },
  {
    told: new RegExp(`\\bristruttur\\w+|\\b${isHome}\\b|\\bmanutenzion\\w+ (?:ordinari\\w|straordinari\\w)`),
    said: atHome,
  },
  { told: both(work, `(?:${consumer}|famigli\\w+)`), said: atHome },
  {
    told: /\b(?:usat[oaie]|seconda mano|vintage)\b/,
    said: "22%. Per i beni usati comprati da privati puoi scegliere il regime del margine: l'IVA si calcola solo sulla differenza tra vendita e acquisto (art. 36 del D.L. 41/1995).",
  },
  {
    told: /\b(?:vestit\w+|camici\w+|giacc\w+|scarp\w+|abbigliament\w+|stoff\w+|tessut\w+|maglion\w+|sartori\w+|cravatt\w+|sciarp\w+|bors[ae]|cintur\w+|cappell\w+|guant\w+|calz\w+|gonn\w+|pantalon\w+)\b/,
    said: "22%: per l'abbigliamento non ci sono aliquote ridotte.",
  },
  { told: /\b(?:libr[oi]|giornal\w+|quotidian\w+|rivist\w+)\b/, said: "4% per libri e giornali, anche digitali." },
  {
    told: /\b(?:grafic\w+|logo|sit[oi]|consulenz\w+|progett\w+|fotograf\w+|trasport\w+ merc\w+|pubblicit\w+)\b/,
    said: "22%: e l'aliquota ordinaria, anche per grafica, consulenze e servizi alle imprese.",
  },
  {
    told: both(drink, "(?:asporto|(?:port\\w+|portar\\w+) (?:\\w+ )?(?:via|a casa)|take ?away)"),
    said: "22% per vino, birra, bibite e acqua in bottiglia da portare via; serviti al tavolo o al banco sono al 10%.",
  },
  {
    told: both(
      drink,
      "(?:serv\\w+|tavol\\w+|banco|bicchier\\w+|calic\\w+|past[oi]|pranz\\w+|cen[ae]|ristorant\\w+|bar|pizzeri\\w+)",
    ),
    said: "10%: vino e altre bevande serviti al tavolo o al banco fanno parte della somministrazione. Al 22% e solo la bottiglia venduta da portare via.",
  },
  {
    told: new RegExp(`\\b${drink}\\b`),
    said: "22% per vino, birra, bibite e acqua in bottiglia da portare via, 10% se li servi al tavolo o al banco.",
  },
  {
    told: /\b(?:catering|buffet|banchett\w+|ristorant\w+|past[oi]|pranz\w+|cen[ae]|caffe|asporto|somministraz\w+|albergh\w+|hotel|camer[ae])\b/,
    said: "10% per pasti e bevande serviti al ristorante o al bar, e per l'albergo.",
  },
  {
    told: /\b(?:aliment\w+|pane|latte|frutta|verdur\w+|carne|pesce)\b/,
    said: "dipende dall'alimento: 4% per pane, latte, pasta, frutta e verdura, 10% per carne, pesce e quasi tutto il resto, 22% per vino, birra e acqua in bottiglia.",
  },
  {
    told: /\b(?:cassa (?:previdenz\w+|professional\w+|nazional\w+|4)|contributo integrativo|rivalsa)\b/,
    said: "il contributo della cassa previdenziale ha la stessa IVA del compenso, di regola il 22%.",
  },
  {
    told: /\bal 4\b|\b4 per cento\b/,
    said: "il 4% vale solo per costruire la prima casa, per gli ausili a persone disabili e per alimenti di base e libri. Manutenzioni e ristrutturazioni di abitazioni sono al 10%.",
  },
  { told: /\bagevolat\w+|\b(?:al|il) 10\b/, said: atHome },
];

/** Whoever asks for codes by name hears what they are. */
function natureLines({ plain }: Reading): string[] {
  // Without a match the result is null, and a Set made from null is empty, so no code is found and
  // no line comes out. The Set also drops a code typed twice.
  const codes = [...new Set(plain.match(/\bn[1-7](?:\.[1-9])?\b/g))].map((code) => code.toUpperCase());
  // A code without a decimal brings its whole family: "n6" finds N6 and whatever begins with
  // "N6.", while "n2.1" finds just that entry. The answer follows the order of the catalog, not
  // that of the question.
  const named = vatNatures.filter(({ code }) => codes.some((one) => code === one || code.startsWith(`${one}.`)));
  return named.length > 0
    ? [`Risposta: ${named.map(({ code, label, description }) => `${code} (${label}): ${description}`).join(" ")}`]
    : [];
}

/**
 * Written by hand and not drawn from vatNatures, so a change in the catalog doesn't reach this
 * sentence.
 */
const allNatures =
  "N6.3 subappalti edili e N6.7 impianti, pulizie, demolizioni e completamento di edifici (in reverse charge: l'IVA la versa il cliente), N2.2 regime forfettario, N2.1 servizi a imprese estere, N3.1 esportazioni, N3.2 cessioni a imprese UE, N4 operazioni esenti, N1 anticipazioni in nome e per conto del cliente.";

/** What goes on the invoice: a rate, or no VAT and why. */
export function vatOnSale(reading: Reading, context: AiContext): string[] {
  const isFlat = isUnderFlatRate(reading, context);
  // A sign of Italy outweighs a foreign word: "un'impresa tedesca di Milano" goes on to the
  // domestic cases. The cities count only after "di" or "a".
  const isInland =
    /\bitalian\w+|\bin italia\b|\b(?:di|a) (?:milano|roma|torino|como|lecco|bergamo|brescia|monza|genova|venezia|verona|bologna|firenze|napoli)\b/.test(
      plainText(reading.text),
    );
  // Must come before the flat-rate answer, which knows only N2.2, while a service to a business
  // abroad takes N2.1 under that regime too.
  if (!isInland && tells(abroad, reading)) return abroadLines(reading, isFlat);
  if (isFlat) {
    const said = "in regime forfettario non si mette l'IVA: riga con IVA 0% e natura N2.2.";
    // If the VAT was already charged, the remedy comes first as the answer and the rule follows as
    // "Regola"; otherwise the rule itself is the answer.
    const isDone = tells(/\b(?:sbagli\w+|mess[ao]|per errore)\b/, reading);
    return [
      ...(isDone
        ? [
            "Risposta: se l'hai gia messa storna la fattura con una nota di credito e rifalla senza, altrimenti quell'IVA va versata.",
          ]
        : []),
      `${isDone ? "Regola" : "Risposta"}: ${verdictOn({ is: "no", said }, reading)}`,
      `Dicitura: ${wording}`,
      "Bollo: 2,00 euro sulle fatture sopra 77,47 euro.",
    ];
  }
  // Looked up once and used twice: here for a case with a nature, and further down for one with a
  // rate, after the codes asked for by name have had their turn.
  const told = toldCase(domestic, reading);
  if (told?.nature) {
    const { nature, said } = told;
    // "La faccio senza IVA, giusto?" is so for the same reason for which "devo mettere l'IVA?" isn't.
    const is = /\b(?:senza|reverse)\b/i.test(reading.text) ? "si" : "no";
    // Whoever asks for the code gets it at the head of the answer; whoever asks whether to charge
    // VAT gets the verdict first and the code on a line of its own.
    return /\b(?:natur\w+|codice|n6)\b/i.test(reading.text)
      ? [`Risposta: natura ${nature}. In fattura ${said}`, confirmNature]
      : [`Risposta: ${verdictOn({ is, said }, reading)}`, `Natura: ${nature}.`, confirmNature];
  }
  const codes = natureLines(reading);
  // A named code wins over a case that has only a rate, but not over one in reverse charge, which
  // has already returned.
  if (codes.length > 0) return [...codes, confirmNature];
  if (told) {
    // This reads the text as typed, with its apostrophe. The test on reading.plain below expects a
    // space in the same place.
    const isWithout = /\bsenza (?:l')?iva\b/i.test(reading.text);
    // To "senza IVA?" the verdict opens with a no, and its text ends in a colon so that the
    // sentence of the case can follow on.
    return [
      `Risposta: ${isWithout ? verdictOn({ is: "no", said: "l'IVA ci va: " }, reading) : ""}${told.said}`,
      confirmRate,
    ];
  }
  // Reached only when neither a case nor a code was found. reading.vat can bring the question here
  // even if its words don't match.
  if (/\bnatur\w+|\bsenza (?:l )?iva\b/.test(reading.plain) || reading.vat === "without") {
    const said = `di regola l'IVA ci va. Senza IVA, con la natura che dice perche, sono solo: ${allNatures}`;
    return [`Risposta: ${verdictOn({ is: "no", said }, reading)}`, confirmNature];
  }
  return [
    "Risposta: l'aliquota ordinaria e il 22%, e vale se non ce n'e una ridotta per quel bene o servizio (Tabella A allegata al D.P.R. 633/1972).",
    "Ridotte: 10% per lavori in abitazioni, ristoranti e molti alimentari; 4% per la costruzione della prima casa, pane, latte e libri.",
    "Senza IVA: subappalti edili, impianti in edifici per chi ha la partita IVA (reverse charge) e quasi sempre le imprese estere.",
    confirmRate,
  ];
}
