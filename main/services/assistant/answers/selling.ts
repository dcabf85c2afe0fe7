/*
 * Answers, in Italian, what a seller must issue and by when: invoices, receipts, cards and cash,
 * unpaid invoices and corrections. Most functions pass a list of cases to answered, which gives
 * the text of the told case or else a general rule with further lines. Some settle first what no
 * list can: the seller's regime or legal form, a date on which a term depends, or a sum to hold
 * against the cash limit. Cases that suit both invoices and receipts are constants shared by the
 * two lists. Nothing is stored between calls, but the terms depend on today's date, which is read
 * anew each time.
 */
import { addDaysIso, dateIso, monthLabel, todayUtc } from "../../../../shared/dates";
import { formatEuro } from "../../../../shared/format";
import type { AiContext } from "../context";
import type { Reading } from "../reading/reading";
import { plainText } from "../reading/words";
import { formatIsoDate } from "../text";
import { wording } from "./flat-rate";
import { askTheProfessional, type Rule } from "./rules";
import { both, type Case, isUnderFlatRate, tells, toldCase, verdictOn } from "./told";

// What whoever sells has to write, by when, and what becomes of it when the sale changes or isn't paid.

/** What holds for the case that was told; without one the rule, and what else is worth knowing. */
function answered(cases: readonly Case[], reading: Reading, rule: Omit<Case, "told">, ...more: string[]): string[] {
  // The result has at least one line, and the first begins with "Risposta: "; sendingTerm relies
  // on both when it rearranges the lines.
  const told = toldCase(cases, reading);
  // The further lines go out only with the general rule. A told case gets its verdict and the
  // advice to ask the professional, which callers must pass themselves if the rule is to carry it
  // too.
  return told
    ? [`Risposta: ${verdictOn(told, reading)}`, askTheProfessional]
    : [`Risposta: ${verdictOn(rule, reading)}`, ...more];
}

// Invoices and receipts

/** What stands in every invoice. */
export const invoiceContent: Rule = (_reading, { accountingRegime }) => {
  // Only the accounting regime in the context decides on the extra line; the words of the question
  // aren't read.
  return [
    "Risposta: data e numero; nome, indirizzo e partita IVA di chi vende; nome, indirizzo e partita IVA o codice fiscale del cliente; cosa hai venduto e quanto; imponibile, aliquota e IVA (art. 21 del D.P.R. 633/1972).",
    "Fattura elettronica: anche tipo documento, regime fiscale, codice destinatario o PEC e, dove l'IVA non c'e, la natura dell'operazione.",
    ...(accountingRegime === "forfettario" ? [`Regime forfettario: scrivi ${wording}`] : []),
    'Azione: "+ Fattura attiva" chiede questi dati e, se ne manca uno, lo dice prima dell\'invio.',
  ];
};

/**
 * Shared by invoiceDuty and receiptDuty. The lookbehind leaves out "cosa cambia", which asks about
 * a difference and not about an exchange of goods. There is no `is`, because the text explains
 * what to do instead of settling a yes or no.
 */
const returned: Case = {
  told: /\b(?:res[oi]|rend\w+|riport\w+|restitui\w+|(?<!cosa )cambi\w+|rimbors(?:o|are|iamo)|indietro)\b/,
  said: "se riprendi merce venduta con lo scontrino, fai dal registratore un documento commerciale per reso che richiama quello scontrino, poi rimborsi o dai un buono. La nota di credito serve solo se avevi fatto una fattura.",
};

/**
 * Has to stand above the cases that follow, since their texts read it while the module loads.
 * Several sentences further down spell out "12 giorni" themselves, and the pattern for days gone
 * by starts from 13, so a new term must be carried there as well.
 */
const daysToSend = 12;
/**
 * Begins in lower case because it serves both as the tail of the next case and as the whole text
 * of another in invoiceDuty.
 */
const afterReceipt =
  "richiama lo scontrino nella fattura e togli quella vendita dai corrispettivi del giorno: cosi l'IVA si paga una volta sola.";

/**
 * Also in the list of receiptDuty, where it has to precede the bare word for invoice: that one
 * answers that no receipt is needed, which doesn't fit a receipt already made.
 */
const invoiceAfterReceipt: Case = {
  told: /\bdopo\b.*\bscontrin|\bgia\b.*\bscontrin|\bscontrin\w+\b.*\b(?:vuole|chied\w+|dopo|poi)\b|\b(?:gia|fatto|per) (?:lo |uno )?scontrin|\b(?:vuole|chied\w+) (?:la |una )?fattura (?:dopo|poi)\b/,
  is: "si",
  said: `puoi farla, ma dopo lo scontrino non sei obbligato: la fattura va chiesta al piu tardi al momento dell'acquisto (art. 22 del D.P.R. 633/1972). Se la fai, entro ${daysToSend} giorni dall'incasso, ${afterReceipt}`,
};

/**
 * In both lists this comes after the case for returned goods, whose pattern looks for the return
 * itself. This one needs only the VAT and its recovery to be named.
 */
const vatOfReturned: Case = {
  told: both("iva", "recuper\\w+"),
  is: "si",
  said: "l'IVA della merce resa la recuperi: se avevi fatto la fattura con una nota di credito, altrimenti con il documento commerciale per reso.",
};

/**
 * Holds only if the question opens with the time, perhaps after "e" or "ma": "e quando la mando"
 * fits, but "quando faccio lo scontrino" is refused by the lookahead, as the term for a receipt is
 * another.
 */
const invoiceTerm: Case = {
  told: /^(?:e |ma )?(?:entro|quando|quanti giorni)\b(?!.*\bscontrin)/,
  said: `la fattura si trasmette allo SDI entro ${daysToSend} giorni da quando incassi, o da quando consegni la merce se viene prima.`,
};

/**
 * The list is built at each call and not when the module loads. That is what lets it use
 * lateInvoice, a constant declared further down, which would throw if it were read at the top
 * level before its declaration.
 */
export function invoiceDuty(reading: Reading): string[] {
  // Several questions fit more than one pattern with opposite verdicts, so take care when moving a
  // case. "Devo dare una copia in PDF?" fits both the case of the copy, a yes, and that of the
  // paper invoice, a no, and the copy stands first. In the same way "ricevuta invece di" precedes
  // the bare "invece". The case for fines refuses any mention of a receipt, because its sums are
  // those for invoices.
  return answered(
    [
      {
        told: /\bfirm(?:a|e|are|ata|ate|o)\b/,
        is: "no",
        said: "tra imprese e verso i privati la firma digitale sulla fattura elettronica non e obbligatoria; serve solo per la pubblica amministrazione.",
      },
      returned,
      {
        told: /\bdev\w+ (?:fare|battere|dare) (?:anche )?(?:lo )?scontrin\w+ (?:anche )?se\b.*\bfattur/,
        is: "no",
        said: "se fai la fattura quando il cliente paga, lo scontrino non serve.",
      },
      {
        told: /\b(?:gratis|gratuit\w+|senza farm[ei] pagare|non (?:mi|lo) (?:faccio )?pag\w+)\b/,
        is: "no",
        said: "se non ti fai pagare non c'e un incasso da fatturare. Per un'impresa pero un lavoro gratuito che vale piu di 50 euro, o merce regalata, puo richiedere l'IVA (artt. 2 e 3 del D.P.R. 633/1972): senti il commercialista.",
      },
      invoiceAfterReceipt,
      {
        told: /\b(?:due volte|doppi\w+)\b|\bscontrin\w+\b.*\b(?:dove|che fine|cosa (?:ne |ci )?facc|lo (?:mett|tengo|butt|annull))/,
        is: "no",
        said: afterReceipt,
      },
      invoiceTerm,
      vatOfReturned,
      {
        told: /^(?!.*\bscontrin).*\b(?:sanzion\w+|mult[ae]|risch\w+)\b/,
        said: `per una fattura non fatta o in ritardo ${lateInvoice}`,
      },
      {
        told: /\bfattur\w*\b.*\bscontrin\w+\b.*\b(?:lo stesso|comunque|anche)\b|\bfattur\w*\b.*\banche (?:lo )?scontrin/,
        is: "no",
        said: "se fai la fattura quando il cliente paga, lo scontrino non serve.",
      },
      {
        told: /\bricevut\w\b.*\b(?:invece|al posto) d/,
        is: "no",
        said: "una ricevuta non basta: chi ha la partita IVA documenta l'incasso con la fattura elettronica, o con lo scontrino se vende al dettaglio.",
      },
      {
        told: /\b(?:invece|al posto)\b/,
        is: "si",
        said: "se il cliente la chiede prima di pagare fai solo la fattura: lo scontrino non serve.",
      },
      {
        told: /\b(?:intest\w+|a nome (?:di|della|del)|altra persona|un altro nome|moglie|marito)\b/,
        is: "si",
        said: "puoi farlo, ma solo se e lui o lei il cliente: la fattura si intesta a chi ha ordinato il lavoro o comprato la merce, anche se paga un altro. Per le detrazioni sui lavori in casa contano anche fattura e bonifico: senti prima il commercialista del cliente.",
      },
      {
        told: /\b(?:dare|dar\w+|consegn\w+|mandar\w+)\b.*\b(?:copia|pdf|carta)\b/,
        is: "si",
        said: "a un privato va consegnata anche una copia, in PDF o su carta, se non ci rinuncia. L'originale resta la fattura elettronica.",
      },
      {
        told: /\b(?:cartace\w+|a mano|di carta|blocchetto|pdf|word|excel)\b/,
        is: "no",
        said: "la fattura e elettronica per chi ha una partita IVA in Italia, dal 2024 anche in regime forfettario. Quella di carta o in PDF e solo una copia.",
      },
      {
        told: /\b(?:ester[oi]|stranier\w+)\b/,
        is: "si",
        said: "anche le fatture a clienti esteri si trasmettono allo SDI, con sette volte la lettera X al posto del codice destinatario. Al cliente mandi una copia, per esempio in PDF.",
      },
      {
        told: /\bprivat\w+\b.*\bscontrin|\bscontrin\w+\b.*\bprivat/,
        said: "a un privato, in negozio o a casa sua, basta lo scontrino se non chiede la fattura.",
      },
      {
        told: /\bscontrin\w+\b.*\bo\b.*\bfattur|\bfattur\w+\b.*\bo\b.*\bscontrin/,
        said: "a un'impresa o a un professionista la fattura. A un privato, in negozio o a casa sua, basta lo scontrino se non chiede la fattura.",
      },
      {
        told: /\belettronic\w+\b/,
        is: "si",
        said: "la fattura elettronica e obbligatoria per chi ha una partita IVA in Italia, dal 2024 anche in regime forfettario, verso imprese, privati e pubblica amministrazione.",
      },
    ],
    reading,
    {
      is: "si",
      said: "ogni incasso va documentato, anche piccolo, in contanti o da un amico: con la fattura elettronica, o con lo scontrino se vendi al dettaglio o lavori in casa di privati e il cliente non chiede la fattura.",
    },
    "Eccezione: le prestazioni sanitarie a privati non passano dallo SDI.",
    askTheProfessional,
  );
}

/**
 * The closing full stop belongs to the text: both places that use it go straight on with a new
 * sentence.
 */
const noReceipt = "il 70% dell'IVA non documentata, almeno 300 euro (violazioni dal 1 settembre 2024).";

export function receiptDuty(reading: Reading, { companies }: AiContext): string[] {
  // The legal form counts only with exactly one company. With none, or with several, it isn't
  // clear who is asking, and the rule for shops applies. The test on the size comes first, so the
  // entry read after it exists.
  const isProfessional = companies.size === 1 && [...companies.values()][0]!.legalForm === "professionista";
  if (isProfessional) {
    const said = "un professionista non fa scontrini: per ogni incasso emetti la fattura elettronica.";
    return [`Risposta: ${verdictOn({ is: "no", said }, reading)}`];
  }
  // "Buono regalo" also contains the word for a gift, so the voucher comes first. Likewise daily
  // takings with a question of time precede takings alone, which would be answered as a question
  // about the handwritten register. The bare word for invoice is last, because many of the
  // questions above it mention one.
  return answered(
    [
      {
        told: /\bbuon[oi] (?:regalo|acquisto|spesa)?/,
        said: "se tutto cio che il buono compra ha la stessa aliquota, lo scontrino con l'IVA si fa quando vendi il buono; altrimenti quando il cliente lo usa (artt. 6-bis e 6-ter del D.P.R. 633/1972).",
      },
      {
        told: /\b(?:regal\w+|omagg\w+)\b/,
        is: "si",
        said: "se regali merce che vendi l'IVA sul suo valore va versata: si documenta con uno scontrino che la indica come omaggio, o con un'autofattura TD27.",
      },
      {
        told: both("(?:cassa|registrator\\w+)", "(?:rott\\w|guast\\w|non (?:va|funziona)|ferm[oa])"),
        said: "chiama subito un tecnico abilitato e, finche la cassa non e riparata, segna gli incassi in un registro di emergenza. Sul portale Fatture e Corrispettivi indica che il registratore e fuori servizio.",
      },
      {
        told: both("corrispettiv\\w+", "(?:entro|quando|quant[oi] (?:giorni|tempo))"),
        said: "i corrispettivi si memorizzano ogni giorno e si trasmettono entro 12 giorni: di solito lo fa da solo il registratore telematico (art. 2 del D.Lgs. 127/2015).",
      },
      {
        told: /\b(?:a mano|corrispettiv\w+)\b/,
        is: "no",
        said: "i corrispettivi si memorizzano e si trasmettono con il registratore telematico, o con la procedura web dell'Agenzia delle Entrate. Il registro a mano serve solo se il registratore e guasto.",
      },
      returned,
      {
        told: /\b(?:giorno dopo|piu tardi|domani|quando|in un secondo momento)\b/,
        is: "no",
        said: "lo scontrino si fa quando il cliente paga, o quando gli dai la merce se viene prima.",
      },
      {
        told: /\b(?:mult[ae]|sanzion\w+|risch\w+|cost[ao]|dimentic\w+)\b/,
        said: `uno scontrino non fatto costa ${noReceipt} Quattro in cinque anni portano alla chiusura temporanea.`,
      },
      {
        told: /\bsbagli\w+|\bdoppi\w+|\bdue volte\b|\bannull\w+|\binvece\b|\bper errore\b/,
        said: "uno scontrino sbagliato si annulla dal registratore con un documento commerciale per annullo che lo richiama, poi se ne fa uno giusto.",
      },
      invoiceAfterReceipt,
      vatOfReturned,
      {
        told: /\b(?:avev\w+|era|c era|con) (?:\w+ )?(?:la )?fattura\b/,
        said: "se avevi fatto la fattura, per la merce resa serve una nota di credito (TD04) collegata a quella, con la stessa IVA, che cosi recuperi.",
      },
      {
        told: /\bfattur\w+/,
        is: "no",
        said: "se per la stessa vendita fai subito la fattura lo scontrino non serve.",
      },
    ],
    reading,
    {
      is: "si",
      said: "lo scontrino (documento commerciale) va emesso per ogni vendita al dettaglio, anche se il cliente paga con carta, bancomat o bonifico. Non serve se per la stessa vendita fai una fattura.",
    },
    `Sanzione: ${noReceipt} Alcune attivita sono esonerate.`,
  );
}

/**
 * The verdicts presume the usual form of each question: "devo accettare" for cash and for the
 * general duty, hence a yes, and "posso mettere" for a minimum or a surcharge, hence a no. The
 * 5.000 euro in the text are the limit that cashLimit works with.
 */
export function cardPayments(reading: Reading): string[] {
  return answered(
    [
      {
        told: /\b(?:banconot\w+|contant\w+)\b/,
        is: "si",
        said: "i contanti si devono accettare, anche in banconote grandi, finche il pagamento resta sotto 5.000 euro.",
      },
      {
        told: /\b(?:minim\w+|almeno|solo sopra)\b/,
        is: "no",
        said: "non puoi mettere un importo minimo: carta e bancomat vanno accettati per qualsiasi cifra. Chi li rifiuta rischia 30 euro piu il 4% dell'importo.",
      },
      {
        told: /\b(?:commission\w+|sovrapprezzo|supplement\w+|in piu|di piu)\b/,
        is: "no",
        said: "la commissione della carta resta a tuo carico: non si puo chiedere un supplemento a chi paga con carta o bancomat (D.Lgs. 11/2010).",
      },
    ],
    reading,
    {
      is: "si",
      said: "chi vende beni o servizi, professionisti compresi, deve accettare i pagamenti con carta e bancomat, di qualsiasi importo. Chi li rifiuta rischia 30 euro piu il 4% dell'importo (regola in vigore dal 30 giugno 2022).",
    },
    askTheProfessional,
  );
}

// By when

const lateInvoice =
  "la sanzione va da 250 a 2.000 euro se l'IVA e stata versata in tempo, altrimenti e il 70% dell'IVA, almeno 300 euro (violazioni dal 1 settembre 2024). Mandala subito: il ravvedimento la riduce, e l'importo lo calcola il commercialista.";

/**
 * The lookbehind refuses papers that are said to be missing: "con ddt" fits, "senza ddt" and
 * "senza il ddt" don't. A customs bill, "bolla doganale", is no delivery note either. sendingTerm
 * uses the pattern twice, to try for a dated term and as a case in its list.
 */
const withDeliveryNote =
  /(?<!\bsenza (?:il |un )?)\b(?:ddt|document\w+ di trasporto|boll[ae](?! doganal)|differit\w+|td24|riepilogativ\w+)\b/;

/** "Prima di Natale" is the day before it at the latest. */
const beforeSome = /\bprima d\w+ (?:l )?xtempo\b/;

/** The last day of a time that begins and ends alike, to so many letters of its date. */
function lastDayOf({ plain, time }: Reading, alike: number): string | undefined {
  // Without a period both ends are undefined. They then compare as equal, and the result is `to`,
  // again undefined, so callers need to test for one value only.
  const { from, to } = time?.period ?? {};
  // With 7 letters the month has to agree, with 10 the day. A period from 2026-12-01 to 2026-12-31
  // gives its last day at 7 and nothing at 10. After "prima di" the end is taken even if the two
  // differ.
  return from?.slice(0, alike) === to?.slice(0, alike) || beforeSome.test(plain) ? to : undefined;
}

/** What was delivered with its papers in one month is invoiced by the 15th of the next (art. 21, comma 4, D.P.R. 633/1972). */
function deferredTerm(reading: Reading): string[] | undefined {
  const day = lastDayOf(reading, "2026-12".length);
  // Gives up when no single month was told, or when that month is still to come; sendingTerm then
  // goes on with its general answer. Months written as year and month in fixed width compare
  // correctly as strings.
  if (day === undefined || day.slice(0, 7) > todayUtc().slice(0, 7)) return undefined;
  const [year, month] = day.split("-").map(Number) as [number, number];
  // The month is counted from 1, so deliveries of 2026-05 are due on 2026-06-15. For December the
  // call passes 13 and counts on dateIso to carry it into January of the next year.
  const last = dateIso(year, month + 1, 15);
  // The comparison is strict: on the 15th itself the invoice is still in time.
  const isPast = last < todayUtc();
  const asksIfInTime = /\bin tempo\b/.test(reading.plain);
  // Only "in tempo" asks for a yes or no. To any other question the term alone is the answer, so
  // nothing is put in front of it.
  const verdict = asksIfInTime ? (isPast ? "no, " : "si, ") : "";
  return [
    `Risposta: ${verdict}per le consegne di ${monthLabel(day.slice(0, 7))} con documento di trasporto ${isPast ? "il termine era il" : "hai tempo fino al"} ${formatIsoDate(last)}, con una fattura differita (TD24). L'IVA resta quella del mese di consegna.`,
    ...(isPast
      ? ["Mandala subito: il ravvedimento riduce la sanzione, e l'importo lo calcola il commercialista."]
      : []),
    "Senza documento di trasporto i giorni sono 12 dalla consegna.",
  ];
}

export function sendingTerm(reading: Reading): string[] {
  // Where a time was recognised, the plain text can hold the token "xtempo". It doesn't count
  // here, since there is no word boundary before its "tempo".
  const asksForDay = /\b(?:giorni|entro|quando|tempo)\b/.test(reading.plain);
  // The dated answer for deferred invoices needs both a question of time and a delivery note. It
  // returns on its own, without the list below, because with those papers the twelve days don't
  // apply.
  const deferred = asksForDay && tells(withDeliveryNote, reading) ? deferredTerm(reading) : undefined;
  if (deferred) return deferred;
  // Here the very day must be known, not just the month, because the twelve days run from it.
  const day = lastDayOf(reading, "2026-12-24".length);
  // A delivery on 2026-12-24 gives 2027-01-05. Without a day this stays undefined, and the line
  // about the day is left out.
  const last = day && addDaysIso(day, daysToSend);
  const isPast = last !== undefined && last < todayUtc();
  // Either one line or none, so that it can be spread into the answer without a further test.
  const ofDay = day
    ? [
        `Qui: se hai consegnato o incassato il ${formatIsoDate(day)}, ${isPast ? "il termine era il" : "hai tempo fino al"} ${formatIsoDate(last!)}.`,
      ]
    : [];
  // Days gone by count as late only from 13 up, or from two weeks: "passati 10 giorni" doesn't fit
  // that case. "Immediata" together with "differita" has to come before the delivery note, whose
  // pattern contains "differit" too. The delivery-note case remains for questions that name the
  // papers but gave no month to reckon with.
  const lines = answered(
    [
      {
        told: /\buna? (?:fattura )?(?:sola|unica)\b|\bfattura (?:unica|cumulativa|riepilogativa)\b|\btutt[ie] i lavor\w+/,
        is: "si",
        said: "piu lavori per lo stesso cliente possono stare in una sola fattura, una riga per ciascuno: quelli dello stesso mese, documentati, si fatturano insieme entro il 15 del mese dopo (fattura differita, TD24).",
      },
      {
        told: /\bnon (?:mi |ci |l )*(?:ha |hanno |e stat\w )?(?:ancora )?(?:pagat\w|paga|incassat\w)\b/,
        is: "no",
        said: "per un lavoro che il cliente non ha ancora pagato non sei in ritardo: i 12 giorni partono dall'incasso. Per la merce partono dalla consegna.",
      },
      {
        told: /\bpassat[ie] (?:gia )?(?:(?:1[3-9]|[2-9]\d|venti|trenta)(?: giorni)?|(?:due|tre|quattro|[2-9]) (?:settimane|mesi)|un mese)\b/,
        said: `dopo piu di ${daysToSend} giorni dall'incasso, o dalla consegna della merce, la fattura e in ritardo: ${lateInvoice}`,
      },
      {
        told: /\b(?:sanzion\w+|mult[ae]|risch\w+|succede|in ritardo|tardi\w*|sfor\w+|guai|dimenticat\w+|non (?:la |le )?facc\w+)\b/,
        said: `per una fattura in ritardo ${lateInvoice}`,
      },
      {
        told: both("immediat\\w+", "differit\\w+"),
        said: "la fattura immediata si manda entro 12 giorni dall'operazione; quella differita (TD24) riunisce le consegne o i lavori documentati di un mese e si manda entro il 15 del mese dopo.",
      },
      {
        told: withDeliveryNote,
        said: "una fattura differita (TD24) si emette e si trasmette entro il 15 del mese dopo le consegne, con documento di trasporto, o le prestazioni documentate.",
      },
      {
        told: /\bconsegn\w+|\bmerc[ei]\b/,
        said: "per la merce conta la consegna, non il pagamento: la fattura si trasmette entro 12 giorni, o entro il 15 del mese dopo con il documento di trasporto (fattura differita, TD24).",
      },
      {
        told: /\b(?:data|datar\w+)\b/,
        said: "la data della fattura e quella dell'operazione (consegna dei beni o, per i servizi, incasso), e hai 12 giorni da allora per inviarla. Una data piu vecchia di cosi vuol dire fattura in ritardo.",
      },
      {
        told: /\bgia pagat\w+/,
        said: "se il cliente ha gia pagato hai 12 giorni dall'incasso per trasmettere la fattura, con la data dell'incasso.",
      },
      {
        told: /\b(?:prima|subito|aspett\w+)\b.*\b(?:pag|incass|sald)/,
        said: "per un servizio puoi aspettare l'incasso: la fattura e dovuta entro 12 giorni da quando il cliente paga. Per i beni conta la consegna.",
      },
    ],
    reading,
    {
      said: "una fattura si trasmette allo SDI entro 12 giorni dall'operazione: la consegna dei beni o, per i servizi, l'incasso. La data della fattura resta quella dell'operazione. Se il cliente non ha ancora pagato un lavoro, non sei in ritardo.",
    },
    "Fattura differita (TD24): per consegne con documento di trasporto o prestazioni documentate, una sola fattura entro il 15 del mese dopo.",
  );
  // If the question was about the day and the day is known, the date becomes the answer and the
  // verdict is relabelled as the rule. Otherwise the verdict stays first and the date, if there is
  // one, follows it. The replacements look for the exact labels "Qui: " and "Risposta: ", so those
  // can't be changed in one place alone.
  return asksForDay && ofDay.length > 0
    ? [ofDay[0]!.replace("Qui: ", "Risposta: "), lines[0]!.replace("Risposta: ", "Regola: "), ...lines.slice(1)]
    : [lines[0]!, ...ofDay, ...lines.slice(1)];
}

// Cash

const cashLimitAmount = 5_000;

export function cashLimit(reading: Reading): string[] {
  // Comes before any look at the sum, because wages can't be paid in cash whatever their amount; a
  // small sum would otherwise be answered with a yes.
  if (
    tells(
      /\b(?:stipend\w+|moglie|marito|opera(?:i|io)|dipendent\w+|commess[aoie]|camerier\w|apprendist\w|bust[ae] paga|collaborator\w+)\b/,
      reading,
    )
  ) {
    const said =
      "gli stipendi non si pagano in contanti, di nessun importo: servono bonifico, assegno o un altro mezzo tracciabile (Legge 205/2017).";
    return [`Risposta: ${verdictOn({ is: "no", said }, reading)}`];
  }
  const typed = plainText(reading.text);
  const isTraced = /\b(?:assegn\w+|bonific\w+)\b/;
  // If the reading goes on from an earlier one, only the words typed now are tested, and tells is
  // left out. Otherwise tells decides.
  const isOther = reading.goesOnFrom ? isTraced.test(typed) : tells(isTraced, reading);
  // A question that also names cash, a half or a remainder isn't about the transfer alone. "3.000
  // in contanti e il resto con bonifico" therefore passes on to the test for shared payments.
  if (isOther && !/\b(?:contant\w+|cash|meta|resto)\b/.test(typed)) {
    const said =
      "con bonifico, carta o assegno non trasferibile non c'e un limite: riguarda solo i contanti, da 5.000 euro in su.";
    return [`Risposta: ${verdictOn({ is: "si", said }, reading)}`];
  }
  // Keeping cash isn't paying with it, so this returns before a sum can be measured against the
  // limit: 8.000 euro in the till would otherwise get a no.
  if (tells(/\b(?:tenere|in cassa)\b/, reading)) {
    return [
      "Risposta: in cassa puoi tenere quanto vuoi: il limite riguarda i pagamenti, vietati in contanti da 5.000 euro in su.",
    ];
  }
  // Ahead of the sums as well: whoever asks "cosa rischio" with 6.000 euro wants the fine, not the
  // news that the payment isn't allowed.
  if (/\b(?:mult[ae]|sanzion\w+|cosa (?:rischi\w+|succede))\b/.test(plainText(reading.text))) {
    return [
      "Risposta: chi paga e chi incassa in contanti 5.000 euro o piu rischia una sanzione da 1.000 a 50.000 euro ciascuno (art. 63 del D.Lgs. 231/2007).",
    ];
  }
  const { amount, plain } = reading;
  const limit =
    "i pagamenti in contanti sono vietati da 5.000 euro in su (limite in vigore dal 2023): si puo arrivare a 4.999,99 euro.";
  // Only an exact sum counts. A range has two different ends and is treated as if no sum had been
  // told, so the limit is stated in general.
  const asked = amount && amount.from === amount.to ? amount.to : undefined;
  // Part of the payment is in cash and part by traceable means, which is allowed if the cash stays
  // below the limit. Both a word for a part and a means of payment are needed.
  const isShared =
    /\b(?:meta|parte|resto|un po)\b/.test(plain) && /\b(?:bonific\w+|cart\w+|assegn\w+|bancomat)\b/.test(plain);
  // Tested only after the shared payment is ruled out, since "meta" fits both: with "bonifico" it
  // is a shared payment, without any other means a cash payment in pieces. Two numbers of at least
  // three digits in a row also count, as in "4000 oggi e 3000 domani".
  const isSplit =
    !isShared &&
    (/\d{3,}\D+\d{3,}/.test(reading.text) ||
      /\b(?:rat[ae]|volte|divis\w+|divid\w+|tranche|meta|spezz\w+)\b/.test(plain));
  // The shared payment goes first because its sum may be the total, which is allowed to pass the
  // limit. After that the sum decides: 4.999,99 euro is a yes and 5.000 already a no, because the
  // ban includes the limit itself.
  const verdict = isShared
    ? verdictOn(
        {
          is: "si",
          said: "se la parte in contanti resta sotto 5.000 euro e il resto e pagato con bonifico, carta o assegno.",
        },
        reading,
      )
    : asked === undefined
      ? limit
      : asked >= cashLimitAmount
        ? verdictOn({ is: "no", said: `${formatEuro(asked)} in contanti non si possono: ${limit}` }, reading)
        : verdictOn(
            {
              is: "si",
              said: `${formatEuro(asked)} in contanti si possono pagare e ricevere: il divieto parte da 5.000 euro (limite in vigore dal 2023).`,
            },
            reading,
          );
  // Takes precedence over the verdict on the sum: each piece may be below the limit, but the ban
  // looks at the payment as a whole, as with 8.000 euro "in due volte".
  if (isSplit) {
    const said =
      "dividere un unico pagamento in piu parti in contanti per restare sotto 5.000 euro non e ammesso; valgono solo le rate previste dal contratto.";
    return [`Risposta: ${verdictOn({ is: "no", said }, reading)}`];
  }
  // Below the limit the second line is a reminder to document the takings. Without a sum, or from
  // the limit up, it warns against splitting, the way round the ban that would come to mind next.
  return [
    `Risposta: ${verdict}`,
    isSplit || asked === undefined || asked >= cashLimitAmount
      ? "Dividere un unico pagamento in piu parti in contanti per restare sotto non e ammesso."
      : "Fai comunque la fattura o lo scontrino, e registra l'incasso.",
  ];
}

// What isn't paid

const cashVat =
  "versi l'IVA delle fatture quando il cliente paga, al piu tardi dopo un anno, e detrai quella degli acquisti quando li paghi. Vale per le fatture a imprese e professionisti, non a privati, fino a 2 milioni di euro di volume d'affari (art. 32-bis del D.L. 83/2012).";

export function unpaidVat(reading: Reading, context: AiContext): string[] {
  // Must precede the cases, all of which presume that the invoice carries VAT.
  if (isUnderFlatRate(reading, context)) {
    const said =
      "in regime forfettario paghi le tasse solo su cio che incassi, e in fattura non c'e IVA da versare o da recuperare.";
    return [`Risposta: ${verdictOn({ is: "no", said }, reading)}`];
  }
  // Insolvency stands before recovery because the verdicts are opposite. "Recupero l'IVA se il
  // cliente e fallito?" fits both and deserves the yes, whereas mere delay gets the no. "Quando
  // incasso" is a yes with a condition, so its text adds what holds without the cash scheme.
  // cashVat brings its own full stop, and a sentence can follow it directly.
  return answered(
    [
      { told: /\bper cassa\b/, is: "si", said: `con l'IVA per cassa ${cashVat}` },
      {
        told: /\b(?:dopo che|solo quando|quando|solo se) (?:\w+ )?(?:incass\w+|pagan?o?|paga)\b/,
        is: "si",
        said: `puoi farlo, ma solo se scegli l'IVA per cassa: ${cashVat} Altrimenti l'IVA si versa anche se non hai incassato.`,
      },
      {
        told: /\b(?:fallit\w+|fallisc\w+|falliment\w+|liquidazione giudiziale|concordat\w+|procedur\w+)\b/,
        is: "si",
        said: "se il cliente e in una procedura concorsuale (aperta dal 26 maggio 2021) recuperi l'IVA con una nota di credito appena la procedura si apre (art. 26 del D.P.R. 633/1972). L'importo si porta a perdita.",
      },
      {
        told: /\btass[ae]\b/,
        is: "si",
        said: "l'IVA di una fattura emessa si versa anche se il cliente non ha pagato, e in contabilita ordinaria anche le imposte sul reddito contano le fatture, non gli incassi.",
      },
      {
        told: /\b(?:recuper\w+|indietro|riprend\w+|riaver\w+|rimbors\w+|scal\w+|storn\w+|perd\w+|persa)\b/,
        is: "no",
        said: "per il solo ritardo l'IVA non si recupera: resta dovuta. Serve che il cliente entri in una procedura concorsuale o che un pignoramento non abbia dato esito; allora si fa una nota di credito (art. 26 del D.P.R. 633/1972).",
      },
    ],
    reading,
    {
      is: "si",
      said: "l'IVA di una fattura emessa si versa anche se il cliente non ha pagato, a meno che tu abbia scelto l'IVA per cassa.",
    },
    "Alternativa: chi sceglie l'IVA per cassa la versa quando incassa, al piu tardi dopo un anno, per le fatture a imprese e professionisti.",
    askTheProfessional,
  );
}

// What has changed after the invoice

/** Which note corrects an invoice. */
export function variationNotes(reading: Reading): string[] {
  // The step to take in the program, the same for every correction; it is added after the answer
  // has been chosen, whichever case was told.
  const way =
    'Azione: apri la fattura di origine e scegli "Nota credito" o "Nota debito": cliente, righe e riferimento sono gia compilati. Lascia solo cio che va rettificato, poi invia la nota allo SDI.';
  // The common opening of the answers that reduce an invoice. Each goes on after a comma with how
  // much of it to reverse: the excess, the returned goods, the discount or the whole.
  const lower = "una nota di credito (TD04) collegata alla fattura originaria";
  // "Troppo" is refused before "poco", because "troppo poco" calls for a debit note and not a
  // credit note. Goods sent back to a supplier come before returned goods in general: "rendo la
  // merce al fornitore" fits both, but there the supplier issues the note and the user only
  // records it. Cancelling or changing a sent invoice is the only case with a plain no.
  const lines = answered(
    [
      {
        told: /\b(?:troppo(?! poco)|(?:in|di) piu|piu del dovuto|gonfiat\w+)\b/,
        said: `${lower}, per l'importo in piu e la sua IVA. La fattura gia inviata non si modifica.`,
      },
      {
        told: /\bnot[ae] di debito|\btd05/,
        said: "una nota di variazione va collegata alla fattura di origine. TD05 aumenta quanto gia fatturato e non richiede necessariamente una precedente nota di credito: serve una valida ragione di integrazione/rettifica.",
      },
      {
        told: /\b(?:fallit\w+|falliment\w+|procedur\w+|concordat\w+)\b/,
        said: "se il cliente entra in una procedura concorsuale (aperta dal 26 maggio 2021) la nota di credito si puo emettere da quando la procedura si apre, e l'IVA si recupera (art. 26 del D.P.R. 633/1972).",
      },
      {
        told: /\b(?:entro|quanto tempo|giorni|termine|(?:dopo|oltre) (?:\w+ )*(?:ann[oi]|mes[ei]))\b/,
        said: "per un errore o un accordo successivo l'IVA si recupera con una nota di credito solo entro un anno dall'operazione (art. 26 del D.P.R. 633/1972).",
      },
      {
        told: /\bmi dev\w+ (?:fare|mandare|dare)\b|\b(?:xfornitore|al fornitore)\b/,
        said: "per la merce che rendi e il fornitore a mandarti una nota di credito (TD04): registrala negli acquisti, cosi riduce quanto gli devi e l'IVA detratta.",
      },
      {
        told: /\b(?:riferiment\w+|originari\w+|d origine)\b/,
        said: "la nota di credito (TD04) riporta numero e data della fattura originaria ogni volta che ne storna una, tutta o in parte.",
      },
      {
        told: /\b(?:rend\w+|res[oaie]|riport\w+|restitui\w+|indietro|difettos\w+)\b/,
        said: `${lower}, solo per la merce resa e con la stessa IVA. La fattura gia inviata non si modifica.`,
      },
      {
        told: /\b(?:scont\w+|abbuon\w+|ribass\w+)\b/,
        said: `${lower}, per l'importo dello sconto e la sua IVA, se lo concedi dopo aver emesso la fattura.`,
      },
      {
        told: /\b(?:cancell\w+|elimin\w+|modific\w+)\b/,
        is: "no",
        said: "una fattura gia inviata non si cancella e non si modifica: fai una nota di credito (TD04) per tutto l'importo, poi rifalla giusta.",
      },
      {
        told: /\b(?:annull\w+|disdett\w+|non si fa|salta\w+|rinunci\w+|non vuole piu|doppi\w+|due volte|sbagliato client|client\w+ sbagliat\w+)\b/,
        said: `${lower}, per tutto l'importo. La fattura gia inviata non si cancella.`,
      },
      {
        told: /\b(?:in meno|troppo poco|piu bass\w+|dimenticat\w+ (?:una riga|di mettere))\b/,
        said: "una nota di debito (TD05) per la differenza, collegata alla fattura originaria, oppure una seconda fattura per cio che manca.",
      },
    ],
    reading,
    {
      said: "una nota di variazione va collegata alla fattura di origine. TD04 riduce o storna il documento originario, totalmente o parzialmente; TD05 lo aumenta.",
    },
    "Termine: per un errore o un accordo successivo entro un anno dall'operazione; negli altri casi (art. 26 del D.P.R. 633/1972) conferma il termine con il commercialista.",
  );
  // The action closes the answer, after the advice to ask the professional if a case was told, or
  // after the line on the term if only the rule was given.
  return [...lines, way];
}
