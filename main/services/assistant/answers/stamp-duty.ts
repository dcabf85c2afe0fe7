/*
 * Answers questions about the stamp duty on electronic invoices, joining a general answer in
 * Italian with figures from the user's own invoices. `stampDuty` is the entry: it has `answerOn`
 * choose one sentence by rule, then returns the check of `whetherThere`, or that sentence preceded
 * by figures when figures are asked for. The figures come from `dueNext` for what is to be paid
 * next, or from the invoices of the period. An invoice counts when `stampDutyOf` gives more than
 * zero. Questions are sorted by regular expressions tried in a fixed order, so moving a test
 * changes which answer wins.
 */
import { dateIso, todayUtc } from "../../../../shared/dates";
import { formatEuro } from "../../../../shared/format";
import { groupBy } from "../../../../shared/lists";
import { sumMoney } from "../../../../shared/money";
import { counted } from "../../../../shared/text";
import type { AiContext } from "../context";
import { isOfMonths, monthsOf, thisYear } from "../reading/periods";
import type { Reading } from "../reading/reading";
import { plainText } from "../reading/words";
import { formatIsoDate } from "../text";
import { stampDutyDate, stampDutyOf } from "./due";
import { inTime, invoiceLines, readLine } from "./invoices";
import { both, type Case, isUnderFlatRate, tells, toldCase, verdictOn } from "./told";

// The stamp duty on electronic invoices.

function termOf(year: number, quarter: number): string {
  // Passes the first day of the quarter's last month, so quarter 2 of 2025 becomes 1 June 2025,
  // and `stampDutyDate` gives the term for it.
  return stampDutyDate(dateIso(year, quarter * 3, 1));
}

/**
 * Gives the term of the quarter asked about, or else of the first quarter whose term is not yet
 * past.
 */
function termLine({ time }: Reading): string {
  const today = todayUtc();
  const year = Number(today.slice(0, 4));
  const months = time && isOfMonths(time.period) ? monthsOf(time.period) : [];
  const quarters = [year - 1, year].flatMap((one) => [1, 2, 3, 4].map((quarter) => ({ year: one, quarter })));
  // One to three months name a quarter, taken from the last of them: for April and May, ceil(5 /
  // 3) = 2. A longer time, such as a year, falls back to the next term. The `!` holds as long as
  // the fourth quarter of this year falls due after today, which the end of February named in
  // `terms` gives.
  const { year: of, quarter } =
    months.length > 0 && months.length <= 3
      ? { year: Number(months[0]!.slice(0, 4)), quarter: Math.ceil(Number(months.at(-1)!.slice(5)) / 3) }
      : quarters.find((one) => termOf(one.year, one.quarter) >= today)!;
  return `il bollo del ${quarter}° trimestre ${of} si versa entro il ${formatIsoDate(termOf(of, quarter))}.`;
}

const terms =
  "Scadenze: 31 maggio, 30 settembre, 30 novembre e fine febbraio. Fino a 5.000 euro il primo trimestre si puo versare con il secondo, e i primi due con il terzo.";
const payment =
  "Azione: Telvara non scrive il bollo nella fattura, ma il suo dettaglio dice quando e dovuto. Sul portale Fatture e Corrispettivi l'Agenzia delle Entrate elenca a parte le fatture in cui manca (elenco B): confermale li e versalo.";
const rule =
  "serve, da 2,00 euro, sulle fatture senza IVA (esenti, escluse, fuori campo o in regime forfettario) che superano 77,47 euro.";

/**
 * When a payment is spoken of, `answerOn` takes the first entry whose `told` matches, so the order
 * here decides between overlapping patterns. Entries without `is` answer questions that have no
 * yes or no.
 */
const cases: Case[] = [
  {
    told: /\bpreventiv\w+/,
    is: "no",
    said: "su un preventivo il bollo di regola non serve: va sulla fattura senza IVA che supera 77,47 euro.",
  },
  {
    told: /\b(?:ricav\w+|compens[oi]|reddit\w+|fatturato|limite)\b/,
    is: "si",
    said: "i 2 euro che addebiti al cliente sono un ricavo come il resto della fattura, anche in regime forfettario.",
  },
  {
    told: /\b(?:cartace\w+|tabacc\w+|adesiv\w+|contrassegno)\b/,
    is: "no",
    said: "sulle fatture elettroniche la marca di carta non si usa: il bollo e virtuale e si versa ogni trimestre all'Agenzia delle Entrate.",
  },
  {
    told: /\b(?:dimentic\w+|sanzion\w+|mult[ae]|tardi|ritardo|risch\w+|succed\w+)\b/,
    said: "se il bollo manca in fattura lo aggiunge l'Agenzia nel conteggio del trimestre, e lo versi con gli altri. Se lo versi in ritardo la sanzione e il 25% del bollo, ridotta dal ravvedimento (violazioni dal 1 settembre 2024), piu gli interessi.",
  },
  {
    told: /\briga\b|\baggiung\w+\b.*\btotale\b|\b(?:posso|puo)\b.*\b(?:client\w|addebit\w+|carico|chied\w+)\b/,
    is: "si",
    said: "puoi addebitare al cliente i 2 euro, aggiungendoli in fattura. All'Agenzia li versi comunque tu, ogni trimestre.",
  },
  {
    told: both("(?:chi|client\\w|carico|pago io)", "(?:pag\\w+|vers\\w+|addebit\\w+|carico)"),
    said: "lo versa all'Agenzia chi emette la fattura, ogni trimestre; i 2 euro puoi addebitarli al cliente, aggiungendoli in fattura.",
  },
];
/** "Come lo metto?", "dove si paga il bollo?", "va indicato in fattura?" */
const isWithoutVat = /\b(?:senza iva|esent\w+|forfet+ar\w+)\b/;
/**
 * Like the other patterns here, it is in lower case, without accents and without the `i` flag, so
 * it has to be tested on text that went through `plainText`.
 */
const asksForWay =
  /\b(?:come|dove) (?:(?:faccio|fare|devo|posso|va|a|si|lo|la|li|ce|ci|il|i) )*(?:mett|inser|aggiung|scriv|segn|appl|indic|attiv|pag|vers|mess)|\bf24\b.*\bcome\b|\bcome\b.*\bf24\b|\b(?:scritt[oa]|scriver\w+|indicat[oa]|indicar\w+|riportat[oa])\b/;
/**
 * `stampDuty` compares the end of its answer with this text to see whether the portal has been
 * explained already.
 */
const way =
  "in fattura il bollo va indicato (D.M. 17 giugno 2014, art. 6), ma Telvara non ha ancora il campo per scriverlo. Rimedi sul portale Fatture e Corrispettivi dell'Agenzia delle Entrate: trovi la fattura tra quelle senza bollo (elenco B), la confermi e lo versi con gli altri del trimestre.";
const wayToPay =
  "il bollo si versa ogni trimestre sul portale Fatture e Corrispettivi dell'Agenzia delle Entrate, che calcola l'importo: con addebito sul conto o con l'F24.";
/**
 * The last alternative accepts a bare "quando" or "e entro quando", a follow-up that does not
 * repeat the subject.
 */
const asksForTerm =
  /\b(?:quando|entro)\b.*\b(?:pag|vers|scad)|\bentro\b.*\bbollo|\bbollo\b.*\bquando$|\bscad|\btrimestr|^(?:e |ma )?(?:entro )?quando$/;

/**
 * Goes from the special to the general: a told case, a payment already made, the term, the way, a
 * given amount, the flat rate, reverse charge, and last the plain rule. The first that fits
 * returns, so "quando e come si paga" gets the term and not the way.
 */
function answerOn(reading: Reading, context: AiContext): string {
  const { amount, text } = reading;
  const isOfPayment = /\b(?:pagat|versat)\w\b/.test(plainText(text));
  // With "pagato" or "versata" in the question the cases are matched by their pattern alone;
  // otherwise `toldCase` decides with the whole reading.
  const told = isOfPayment ? cases.find((one) => one.told.test(plainText(text))) : toldCase(cases, reading);
  if (told) return verdictOn(told, reading);
  if (isOfPayment)
    return "se il bollo e gia stato pagato non risulta nei dati di Telvara: lo vedi sul portale Fatture e Corrispettivi dell'Agenzia delle Entrate.";
  if (asksForTerm.test(plainText(text)))
    return `il bollo si versa a trimestri, non fattura per fattura: ${termLine(reading)}`;
  if (asksForWay.test(plainText(text))) {
    // "Come verso il bollo?" is about paying, while "dove lo metto?" is about the invoice; both
    // pass `asksForWay`, and the verb or F24 tells them apart.
    return /\b(?:(?:pag|vers)\w+|f24\b)/.test(plainText(text)) ? wayToPay : verdictOn({ is: "si", said: way }, reading);
  }
  const isFlat = isUnderFlatRate(reading, context);
  // Needs one exact amount, not a range. Above 2 keeps the 2 euro of the duty itself from being
  // read as the total of an invoice. The limit is strict: 77.47 gets "no", 77.48 gets "si".
  if (amount && amount.from === amount.to && amount.to > 2 && (isFlat || tells(isWithoutVat, reading))) {
    return amount.to > 77.47
      ? verdictOn(
          {
            is: "si",
            said: `su una fattura senza IVA di ${formatEuro(amount.to)} va il bollo da 2 euro, perche supera 77,47 euro.`,
          },
          reading,
        )
      : verdictOn(
          { is: "no", said: `su una fattura di ${formatEuro(amount.to)} il bollo non va: serve sopra 77,47 euro.` },
          reading,
        );
  }
  if (isFlat) {
    return verdictOn(
      { is: "si", said: "in regime forfettario il bollo da 2 euro va su ogni fattura che supera 77,47 euro." },
      reading,
    );
  }
  if (tells(/\breverse\b/, reading)) {
    return verdictOn(
      { is: "no", said: "sulle fatture in reverse charge per lavori in Italia il bollo non va." },
      reading,
    );
  }
  // A "no" needs a known accounting regime and a question that does not speak of an invoice
  // without VAT. Otherwise the rule is told without a verdict.
  const isWithVat = context.accountingRegime !== undefined && !tells(isWithoutVat, reading);
  return isWithVat
    ? verdictOn({ is: "no", said: `sulle fatture con IVA il bollo non va; ${rule}` }, reading)
    : `il bollo ${rule}`;
}

/** What is paid next: that of the last quarter that is over, and those before it that nobody may have paid yet. */
function dueNext(context: AiContext): string[] {
  const today = todayUtc();
  const owed = context.invoices.filter((invoice) => stampDutyOf(invoice) > 0);
  const year = Number(today.slice(0, 4));
  // Last year is searched too because its fourth quarter falls due in this one: by the dates in
  // `terms`, 15 January gives quarter 4 of last year and 10 May gives quarter 1 of this year. ISO
  // dates compare correctly as strings.
  const { of, quarter } = [year - 1, year]
    .flatMap((one) => [1, 2, 3, 4].map((place) => ({ of: one, quarter: place })))
    .find((one) => termOf(one.of, one.quarter) >= today)!;
  const isOfYear = ({ issueDate }: { issueDate: string }) => Number(issueDate.slice(0, 4)) === of;
  const quarterOf = ({ issueDate }: { issueDate: string }) => Math.ceil(Number(issueDate.slice(5, 7)) / 3);
  const due = owed.filter((invoice) => isOfYear(invoice) && quarterOf(invoice) === quarter);
  // Looks back within the year of the chosen quarter, so with quarter 1 nothing is earlier. No
  // payment is consulted, hence the "se non li hai gia versati" in the text.
  const earlier = owed.filter((invoice) => isOfYear(invoice) && quarterOf(invoice) < quarter);
  const before =
    earlier.length > 0
      ? ` Dei trimestri prima ${formatEuro(sumMoney(earlier, stampDutyOf))}, se non li hai gia versati.`
      : "";
  const owners = [...groupBy(due, ({ companyId }) => companyId)].map(
    ([id, those]) => `${context.companies.get(id)?.ragioneSociale} ${formatEuro(sumMoney(those, stampDutyOf))}`,
  );
  // The split by company is shown when the context covers more than one; with a single company it
  // would repeat the total.
  const whose = context.companyCount > 1 && due.length > 0 ? `${owners.join(", ")}. ` : "";
  return [
    `${whose}${readLine(`Bollo del ${quarter}° trimestre ${of}`)}: ${formatEuro(sumMoney(due, stampDutyOf))} (${counted(due.length, "fattura", "fatture")}) entro il ${formatIsoDate(termOf(of, quarter))}.${before}`,
    ...(due.length > 0 ? [invoiceLines(due, context)] : []),
  ];
}

/** "Sulle mie dell'anno scorso c'era?", "su quali fatture manca?" */
const asksIfThere =
  /^(?!.*\b(?:se|pag\w+|vers\w+|bisogno)\b)(?=.*\b(?:c (?:e|era)|manca\w*|avev\w+|hanno|senza(?! (?:l |partita )?iva)|(?:ho|abbiamo) (?:mess|fatt)[oa])\b)(?=.*\b(?:fatture|qualche fattura|mi[ae]|nostr[ae]|(?:ho|abbiamo) (?:gia )?(?:mess|fatt|emess|mandat)[oaie])\b)/;

/** "Io l'ho messa?" */
const hasPut =
  /\b(?:l[aoie]?|ne) (?:ho|ha|abbiamo|hanno) (?:gia |sempre |mai )?(?:mess|dimenticat)[oaie]\b|\bquante (?:mi |le )?mancano\b/;

/** Whether the invoices of a time that need it bear it. */
function whetherThere({ time, text }: Reading, context: AiContext): string[] {
  // The period goes in as asked, possibly undefined, without the `thisYear()` that `stampDuty`
  // falls back on.
  const charged = inTime(context.invoices, time?.period, "issue").filter((invoice) => stampDutyOf(invoice) > 0);
  const missing = charged.filter(({ bolloVirtuale }) => !bolloVirtuale);
  const asked = plainText(text);
  const there = charged.length - missing.length;
  const borne = there === 0 ? "No" : missing.length > 0 ? `Solo su ${there}` : "Si";
  // "Manca?" turns the verdict round. With 5 invoices that need the duty and 2 without it, "c'e il
  // bollo?" gets "Solo su 3", while "manca il bollo?" gets "Si".
  const verdict = /\b(?:manca|dimentic)/.test(asked) ? (missing.length > 0 ? "Si" : "No") : borne;
  const state =
    charged.length === 0
      ? "nessuna richiede il bollo"
      : missing.length === 0
        ? `il bollo c'e su tutte quelle che lo richiedono (${there})`
        : `il bollo manca ${charged.length === 1 ? "sull'unica che lo richiede" : `su ${missing.length} delle ${charged.length} che lo richiedono`}, in tutto ${formatEuro(sumMoney(missing, stampDutyOf))}`;
  // "Quali" and "quante" cannot be answered by yes or no, so the verdict is dropped for them.
  return [
    `${/\b(?:qual|quant)/.test(asked) ? "" : `${verdict}. `}${readLine(time?.period.label, "fatture emesse")}: ${state}.`,
    ...(missing.length > 0 ? [invoiceLines(missing, context), payment] : []),
  ];
}

/** Whether an invoice needs it; for whoever asks how much of it there is, that first. */
export function stampDuty(reading: Reading, context: AiContext): string[] {
  const { plain, time } = reading;
  const answer = answerOn(reading, context);
  const period = time?.period ?? thisYear();
  const charged = inTime(context.invoices, period, "issue").filter((invoice) => stampDutyOf(invoice) > 0);
  const asked = plainText(reading.text);
  // A question that matches a told case keeps its general answer, unless `hasPut` shows that it is
  // about the user's own invoices.
  if (hasPut.test(asked) || (asksIfThere.test(asked) && !cases.some(({ told }) => told.test(asked)))) {
    return whetherThere(reading, context);
  }
  const isOwed = /\b(?:devo|dobbiamo|deve|da (?:pag|vers)are)\b/.test(asked) && period.to >= todayUtc();
  // What is due next replaces the figures of the period when no time is named, or when somebody
  // must pay for a period that is not over. Naming invoices keeps the figures of the period.
  const toPay = (!time || isOwed) && !/\bfattur/.test(plain) ? dueNext(context) : undefined;
  const isOfRule = cases.some(({ told }) => told.test(asked)) || (asksForWay.test(asked) && !/\bquant/.test(asked));
  // "Quanto costa il bollo?" asks for the rule and gets no figures, but "quanto e il bollo da
  // pagare?" does, because of the lookahead for "pagare" or "versare".
  const asksForFigures =
    !isOfRule &&
    /\b(?:quanto|quante|totale|virtuale|bolli|(?:ha|hanno|ho|abbiamo|c e) (?:il |del )?bollo da (?:vers|pag)\w+)\b/.test(
      plain,
    ) &&
    !/\bquant[oe]? (?:e|costa)\b(?!.*\b(?:pag|vers)are\b)|\bsopra\b|\bquando\b|\bdimentic|\bsanzion/.test(plain);
  // Figures come first, then the answer and the terms. `payment` is left out after `way`, which
  // already sends the user to the portal.
  return [
    ...(asksForFigures
      ? (toPay ?? [
          `${readLine(period.label, "fatture con bollo dovuto")}: ${charged.length}, bollo ${formatEuro(sumMoney(charged, stampDutyOf))}.`,
          ...(charged.length > 0 ? [invoiceLines(charged, context)] : []),
        ])
      : []),
    `Risposta: ${answer}`,
    terms,
    ...(answer.endsWith(way) ? [] : [payment]),
  ];
}
