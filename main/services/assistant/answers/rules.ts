/*
 * Answers recurring questions of tax practice with fixed wording, chosen by the words of the
 * question and by the tax regime of the company. A Rule takes the reading and the context and
 * returns the finished lines, with the one that answers marked "Risposta" and placed as near the
 * top as the question allows. Exceptions are tested before the general text, so the order of the
 * early returns carries meaning. Sentences needed in more than one place are kept as constants,
 * and a few rules work out an amount or a due date from the question. Nothing is stored or
 * changed: apart from reading and context, the answers depend on today's date alone.
 */
import { isFlatRate, settlesByQuarter } from "../../../../shared/companies";
import type { Company } from "../../../../shared/contracts";
import { dateIso, taxDueDate, todayUtc } from "../../../../shared/dates";
import { invoiceTypes } from "../../../../shared/fiscal-catalogs";
import { formatEuro } from "../../../../shared/format";
import { descending, groupBy } from "../../../../shared/lists";
import { roundMoney, sumMoney } from "../../../../shared/money";
import { vatDueDate } from "../../../../shared/vat";
import type { AiContext } from "../context";
import { monthsOf } from "../reading/periods";
import type { Reading } from "../reading/reading";
import { plainText } from "../reading/words";
import { formatIsoDate } from "../text";
import { smallAsset, yearsOfDepreciation } from "./deductible";
import { type Case, isUnderFlatRate, tells, toldCase, verdictOn } from "./told";
import { asksWhen, asksWho } from "./verdict";

// Recurring questions of tax practice. What they rest on is law, with the time for which it holds; what depends on the
// case is for the professional.

/** The lines of an answer. */
export type Rule = (reading: Reading, context: AiContext) => string[];

/**
 * Closes the answers whose outcome can change with the case. Kept in one place so that the wording
 * stays the same.
 */
export const askTheProfessional = "Verifica: se il caso non e quello ordinario, fallo confermare al commercialista.";

/** Which clients settle VAT and which don't. */
export function withVatText(what: string, { time }: Reading, companies: Company[]): string {
  const today = todayUtc();
  // The regime is looked up at the end of the period asked about, but not later than today: for a
  // year that is over its last day counts, for the current one today does.
  const day = time && time.period.to < today ? time.period.to : today;
  // Splits the companies in two passes, first those under the flat rate and then the others. The
  // cast tells the compiler that two values in give exactly two lists out.
  const [flat, others] = [true, false].map((is) =>
    companies.filter((company) => isFlatRate(company, day) === is).map(({ ragioneSociale }) => ragioneSociale),
  ) as [string[], string[]];
  const exempt = flat.length > 0 ? `; non per ${flat.join(", ")}, in regime forfettario` : "";
  // Without a company that settles VAT the sentence still holds, with "nessun cliente" in place of
  // the names.
  return `${what} da fare per ${others.join(", ") || "nessun cliente"}${exempt}.`;
}

/** The yearly VAT return. */
export const vatReturn: Rule = (reading, context) => {
  // The regime decides both the yes or no and the text; verdictOn then fits it to how the question
  // was put.
  const rule: Omit<Case, "told"> = isUnderFlatRate(reading, context)
    ? {
        is: "no",
        said: "in regime forfettario la dichiarazione IVA non si presenta. Resta la dichiarazione dei redditi.",
      }
    : {
        is: "si",
        said: "chi ha la partita IVA presenta ogni anno la dichiarazione IVA, tra il 1 febbraio e il 30 aprile dell'anno dopo. Ne e escluso chi e in regime forfettario o fa solo operazioni esenti.",
      };
  const { companies, companyCount } = context;
  // Names are listed just for a firm with several companies that asks who; a single company gets
  // the rule alone.
  const whose = companyCount > 1 && asksWho(reading);
  return [
    ...(whose ? [withVatText("Dichiarazione IVA", reading, [...companies.values()])] : []),
    `Risposta: ${verdictOn(rule, reading)}`,
    askTheProfessional,
  ];
};

/**
 * Names of well-known online services count as well, because a question may say who was paid and
 * not what was bought. integrationOf tests this pattern before goods, so a text that matches both
 * is taken as a service.
 */
const services =
  /\b(serviz|pubblicit|abbonament|software|licenz|consulen|hosting|dominio|inserzion|app\b|cloud|google|facebook|meta\b|instagram|linkedin|adobe|microsoft|zoom|canva|booking|airbnb|font\b|programm|plugin|cors[oi]\b|ebook)/;
/**
 * The lookahead after the verb of buying keeps "compro un software" and "compro un servizio" out
 * of the goods.
 */
const goods =
  /\b(ben[ie]\b|merc[ei]|material|prodott|pezzi|macchinari|attrezzatur|raccord|tub[io]\b|tessut|stoff|bors[ae]|vestit|camici|legno|component|compr[aoi]\w* (?!un (?:software|servizio)))/;

const outsideUnion =
  /\b(cina|cines|svizzer|american|america|stati uniti|usa\b|ingles|inghilterra|regno unito|londra|turc|giappon|india\b|extra ?-?(?:ue|cee|europ)|fuori (?:ue|europa))/;

/** Whether the one who sold without VAT is Italian, too. */
function isInland(plain: string): boolean {
  // Trades and the word "interno" point to a domestic reverse charge. Codes count only if TD16 is
  // the sole one named: "td16 o td17?" joins to "td16,td17" and doesn't match. With no code, match
  // gives null, and a Set made of null is empty.
  return (
    /\binterno\b|\bitalian|\bpulizi|\bsubappalt|\b(?:imbianchin|murator|idraulic|elettricist|artigian)/.test(plain) ||
    [...new Set(plain.match(/\btd1[6-9]\b/g))].join() === "td16"
  );
}

/** Which document integrates the purchase that a question is about: what was bought decides, not the codes named. */
function integrationOf(plain: string): string {
  // The codes are consulted only after the words for gifts, domestic work, services and goods have
  // failed. Somebody who names TD18 but writes of software is therefore told TD17.
  const codes = [...new Set(plain.match(/\btd1[6-9]\b/g))];
  if (/\b(?:omagg\w+|regal\w+|autoconsumo)\b/.test(plain)) {
    return "TD27 e l'autofattura per omaggi e autoconsumo, senza addebitare l'IVA al cliente.";
  }
  if (isInland(plain)) {
    return "TD16 riguarda l'integrazione per reverse charge interno.";
  }
  if (services.test(plain)) return "TD17 riguarda l'integrazione/autofattura per acquisto di servizi dall'estero.";
  if (goods.test(plain)) return "TD18 riguarda l'integrazione per acquisto intracomunitario di beni.";
  // A code decides only when it stands alone; with two of them, or none, the last line sets out
  // the choices instead.
  if (codes.join() === "td17") return "TD17 riguarda l'integrazione/autofattura per acquisto di servizi dall'estero.";
  if (codes.join() === "td18") return "TD18 riguarda l'integrazione per acquisto intracomunitario di beni.";
  if (codes.join() === "td19") {
    return "TD19 riguarda l'integrazione/autofattura per acquisto di beni ex art. 17, comma 2.";
  }
  return "il documento dipende dall'acquisto: TD16 per il reverse charge interno, TD17 per servizi dall'estero, TD18 per beni da un Paese UE, TD19 per beni gia in Italia ceduti da un soggetto estero.";
}

/** The types of documents, and those that integrate a purchase. */
/** "Il fornitore non mi manda la fattura" */
const neverInvoiced =
  /\bfornitor\w+\b.*\bnon\b.*\b(?:mand|invi|emett|emess|f(?:a|atto|anno)\b)|\bfattura\b.*\bnon (?:mi |ci )?(?:e |sta )?(?:mai |ancora )?arriv/;

export const documentTypes: Rule = (reading, context) => {
  // With the names as they were typed: a supplier tells what was bought.
  const asked = plainText(reading.text);
  // A question that says what was bought is read by itself. Otherwise the one before it is joined
  // on, so that a short follow-up keeps its subject.
  const namesPurchase = /\b(?:omagg|regal)/.test(asked) || services.test(asked) || goods.test(asked) || isInland(asked);
  // "E per la merce?" after a service
  const plain = namesPurchase ? asked : plainText([reading.goesOnFrom, reading.text].filter(Boolean).join(" "));
  // Repeated codes are counted once, and written in capitals to match those of the catalogue.
  const codes = [...new Set(plain.match(/\btd\d\d\b/g))].map((code) => code.toUpperCase());
  // With no codes every gives true, so a question that names none is treated as one about
  // integration. "TD24" alone gives false and goes to the description of the types, unless words
  // such as "reverse" or "estero" occur.
  const integrates =
    codes.every((code) => /TD1[6-9]/.test(code)) || /\breverse|\binversione|\bintegr|\bester|\bintra/.test(plain);
  // Asking when reverse charge applies, without naming a purchase, is answered from the side of
  // sales first, and the purchases follow.
  if (codes.length === 0 && /\bquando\b.*\breverse\b/.test(plain) && !namesPurchase) {
    return [
      "Risposta: nelle vendite quando lavori in subappalto edile (N6.3), o fai impianti, pulizie, demolizioni e completamento di edifici per chi ha la partita IVA (N6.7): l'IVA la versa il cliente.",
      `Acquisti: ${integrationOf(plain)}`,
    ];
  }
  if (codes.length === 0 && /\bnot[ae] di credito\b/.test(plain) && !/\breverse|\bintegr/.test(plain)) {
    return ["Risposta: la nota di credito ha il tipo documento TD04, anche quella di un fornitore."];
  }
  if (!integrates) {
    // Codes not in the catalogue are passed over when another one is known; if none is known, the
    // text says that they aren't document types.
    const known = invoiceTypes.filter(({ code }) => codes.includes(code));
    const ofMonth =
      "TD24 serve quando consegne o prestazioni del mese, con documento di trasporto o altra prova, si fatturano insieme entro il 15 del mese dopo.";
    // When TD24 comes with words such as "insieme" or "mese", the rule for deferred invoices is
    // the answer and leads. Otherwise it follows the description of the code, so it is told once
    // either way.
    const isOfMonth = codes.includes("TD24") && /\b(?:piu|tutt[ei]|insieme|stesso mese|mese)\b/.test(plain);
    return [
      ...(isOfMonth ? [`Risposta: ${ofMonth}`] : []),
      `${isOfMonth ? "Codici" : "Risposta"}: ${known.map(({ code, label, description }) => `${code} (${label}): ${description}`).join(" ") || `${codes.join(", ")} non e un tipo documento FatturaPA.`}`,
      ...(codes.includes("TD24") && !isOfMonth ? [ofMonth] : []),
      'Azione: scegli il tipo documento quando crei la fattura con "+ Fattura attiva".',
    ];
  }
  // Skipped when the user's own company is under the flat rate, because the word may then refer to
  // himself and not to the supplier.
  if (
    context.accountingRegime !== "forfettario" &&
    (/\bforfet+ar/.test(asked) ||
      /\b(?:fornitor\w+|da (?:un )?|acquist\w+ .*)(?:in )?(?:regime )?forfet+ar/.test(plain))
  ) {
    return [
      "Risposta: un fornitore in regime forfettario fa la fattura senza IVA: registrala cosi com'e, senza integrarla. Non c'e IVA da detrarre ne ritenuta da trattenere.",
      askTheProfessional,
    ];
  }
  // Must come before the general text, which would offer a TD document for goods that go through
  // customs. A question that also mentions a service is let through.
  if (codes.length === 0 && outsideUnion.test(plain) && goods.test(plain) && !services.test(plain)) {
    return [
      "Risposta: per la merce importata da fuori UE l'IVA si paga in dogana: si registra la bolletta doganale negli acquisti, e non serve un documento TD17, TD18 o TD19.",
      "Controllo: la fattura del fornitore estero vale per il costo; l'IVA si detrae con la bolletta doganale, che trovi sul portale dell'Agenzia delle Dogane o chiedi allo spedizioniere.",
      askTheProfessional,
    ];
  }
  // Tested on the question as typed and not joined to the one before, and only without a code:
  // whoever names one wants to know about that document.
  if (codes.length === 0 && neverInvoiced.test(asked)) {
    return [
      "Risposta: sollecitala al fornitore. Se non arriva, entro 90 giorni dal termine in cui doveva emetterla comunicalo all'Agenzia delle Entrate con un documento TD29: cosi eviti la sanzione (D.Lgs. 87/2024).",
      'Prima controlla nella tua area riservata dell\'Agenzia delle Entrate, in "Fatture e corrispettivi": puo essere li anche se non ti e stata recapitata.',
      askTheProfessional,
    ];
  }
  const isFlat = isUnderFlatRate(reading, context);
  if (/\bvies\b/.test(plain)) {
    const said =
      "per comprare da imprese di altri Paesi UE, o vendere loro, serve l'iscrizione al VIES: si chiede gratis sul sito dell'Agenzia delle Entrate.";
    return [`Risposta: ${verdictOn({ is: "si", said }, reading)}`, askTheProfessional];
  }
  // Asking about a penalty or something forgotten needs an answer on what to do now, so the choice
  // of document is left out.
  if (/\b(?:dimentic\w+|sanzion\w+|mult[ae]|risch\w+)\b/.test(asked)) {
    return [
      "Risposta: mandalo subito, anche in ritardo: la sanzione dipende dal caso e con il ravvedimento si riduce. L'importo lo calcola il commercialista.",
    ];
  }
  // Asks for the deadline: "entro" or "SDI" is enough, and so is a question that ends in "quando".
  // Domestic reverse charge is kept out, since the term below speaks of TD17, TD18 and TD19.
  const asksForTerm =
    !isInland(plain) &&
    /\b(?:sdi|entro|termin\w+|quando(?: (?:l[aoie]|si))?(?: (?:mando|faccio|invio|va|fa)|$)|scad\w+|che giorno)\b/.test(
      asked,
    );
  // The remark about customs is left out when a service was bought, as it concerns goods.
  const term = `TD17, TD18 e TD19 si trasmettono allo SDI entro il 15 del mese dopo quello in cui hai ricevuto la fattura; se il fornitore e fuori UE, dopo quello dell'operazione.${services.test(plain) ? "" : " Per la merce importata da fuori UE l'IVA si paga in dogana, senza TD."}`;
  // Whoever knows no codes hears first what becomes of the VAT.
  const asksForCode = /\b(?:td\w*|document\w+|codic\w+|tipo)\b/.test(plainText(reading.text));
  // Needs a known kind of purchase and neither a code nor a deadline in the question; then what
  // happens to the VAT is told before the document.
  const isOfVat = !asksForCode && !asksForTerm && !isInland(plain) && (services.test(plain) || goods.test(plain));
  // The regime changes the outcome: under the flat rate the VAT is really paid and not deducted,
  // otherwise the two entries can cancel out.
  const ofVat = isFlat
    ? "il fornitore estero non mette l'IVA: la versi tu, di regola il 22%, con F24 entro il 16 del mese dopo, e non la detrai."
    : "il fornitore estero non mette l'IVA: la aggiungi tu, di regola il 22%, e la registri sia nelle vendite sia negli acquisti. Se e detraibile per intero, non c'e nulla da versare.";
  // Sees to it that one line alone is called "Risposta": the deadline, the VAT or, if neither
  // leads, the document.
  const isFirst = !asksForTerm && !isOfVat;
  // "Posso ignorarla?" needs a plain no, which a yes on the rule itself would hide.
  const ignores = /\b(?:ignorar\w*|lasciar\w* (?:stare|perdere))\b/.test(asked);
  // The first two lines exclude each other, because isOfVat requires that no deadline was asked
  // for. The deadline and the VAT appear further down only if they haven't opened the answer.
  return [
    ...(asksForTerm ? [`Risposta: ${term}`] : []),
    ...(isOfVat ? [`Risposta: ${ignores ? `no, ${ofVat}` : verdictOn({ is: "si", said: ofVat }, reading)}`] : []),
    `${isFirst ? "Risposta" : "Documento"}: ${integrationOf(plain)}`,
    ...(isInland(plain) || asksForTerm ? [] : [`Entro quando: ${term}`]),
    ...(isOfVat
      ? []
      : [
          isFlat
            ? "In regime forfettario: l'IVA dell'integrazione, di regola il 22%, si versa con F24 entro il 16 del mese dopo e non si detrae."
            : "IVA: aggiungi quella italiana, di regola il 22%, e registrala sia nelle vendite sia negli acquisti: se e detraibile per intero, non c'e nulla da versare.",
        ]),
    ...(isFlat
      ? [
          "Per comprare da altri Paesi UE serve l'iscrizione al VIES. Per i beni, fino a 10.000 euro l'anno, la regola e diversa: chiedi al commercialista.",
        ]
      : []),
    "Controlli obbligatori: natura dell'operazione, territorialita, Paese della controparte, data di ricezione o di effettuazione, imponibile, aliquota e registri interessati.",
    "Non duplicare l'IVA: il documento di integrazione va collegato alla fattura integrata e a scritture IVA e contabili coerenti.",
    'Azione: registra la fattura ricevuta, poi apri "+ Fattura attiva", scegli il tipo documento di integrazione e collegala. Fai approvare il caso al commercialista prima dell\'invio.',
  ];
};

/**
 * For a company under the flat rate the refusal goes first, and the general explanation still
 * follows for invoices it may have to understand.
 */
export const splitPayment: Rule = (reading, context) => [
  ...(isUnderFlatRate(reading, context)
    ? [
        "Risposta: no, lo split payment non vale per chi e in regime forfettario: in fattura non c'e IVA e incassi l'intero importo.",
      ]
    : []),
  "Risposta: con lo split payment, che vale per le fatture a enti pubblici e alle societa che controllano, l'IVA esposta in fattura non viene incassata dal fornitore come in una fattura ordinaria.",
  "In pratica incassi l'imponibile: l'IVA la versa l'ente o la societa che riceve la fattura.",
  "Controlli: qualifica del destinatario, esigibilita IVA, imponibile, natura dell'operazione ed eventuali esclusioni.",
  "Validita: dal 1 luglio 2025 le societa quotate non vi rientrano piu. L'autorizzazione europea allo split payment arrivava al 30 giugno 2026. Per le fatture successive conferma con il commercialista che sia stata prorogata.",
  "Contabilita: tieni distinto il credito verso il cliente dall'IVA gestita dal meccanismo; il totale documento non e mai un incasso ordinario.",
  "Azione: segna il caso come professionale, conserva il presupposto applicato e controlla registri e liquidazione prima della chiusura.",
];

/**
 * The wording to put on an invoice, quoted as it stands wherever withheldByCustomers offers it.
 */
export const withoutWithholding =
  "si richiede la non applicazione della ritenuta alla fonte a titolo d'acconto ai sensi dell'art. 1, comma 67, della Legge 190/2014.";

/** "Pago un fotografo, devo togliergli la ritenuta?", but not "mi hanno pagato di meno". */
const paysSomebody =
  /\b(?:pago|paghiamo|(?:ho|abbiamo) (?:pagato|preso)|(?:devo|dovevo|dobbiamo|dovevamo) trat+en\w+|trat+engo|\w{2,}(?:ar|er|ir)(?:gli|le)|gli (?:facci\w+|tolg\w+|trat+en\w+|teng\w+|pag\w+|do)|(?:trat+en\w+|togl\w+|tolg\w+|tener\w+) (?:\w+ )?(?:al|allo|alla|all|a un|a una)(?! client\w*| xcliente))\b/;
/**
 * These words point to somebody being paid, but less surely than paysSomebody does, so paysOthers
 * lets signs of one's own invoices outweigh them.
 */
const ofProfessionals = /\b(?:parcell\w+|avvocat\w+|consulent\w+|notai\w+|geometr\w+|architett\w+|quando|vers\w+)\b/;
const ofOwnInvoices =
  /\b(?:client\w*|xcliente|fattur(?:o|iamo)|mi[ae] fattur\w|(?:mi|ci) (?:ha|hanno|trat+\w+|tien\w+|togl\w+|pag\w+|dev\w+|chied\w+))\b/;

function paysOthers(reading: Reading): boolean {
  // A direct phrase such as "devo trattenere" settles it. The mere mention of a professional
  // counts only if nothing speaks of customers or of one's own invoices.
  return tells(paysSomebody, reading) || (tells(ofProfessionals, reading) && !tells(ofOwnInvoices, reading));
}

/** What customers keep back, for whoever asks about his own invoices. */
function withheldByCustomers(reading: Reading, { accountingRegime }: AiContext): string[] | undefined {
  const { amount, plain } = reading;
  // A building, or a 4% kept back, is a case of customers withholding whatever else the question
  // says.
  const isByBuilding = tells(/\bcondomin|\btrat+\w+ (?:il )?4 ?(?:%|per cento)/, reading);
  const isKept = tells(
    /\b(trat+en|trattien|tener|tien[ei]|togl|tolt|subi|recuper|in meno|di meno|meno del|in fattura|farmi|mett|applic)/,
    reading,
  );
  const isFlat = accountingRegime === "forfettario";
  // Undefined leaves the question to withholding, which deals with paying others. A building is
  // answered here in every case; otherwise there must be words for keeping back or a flat-rate
  // company, and no sign that somebody else is being paid.
  if (!isByBuilding && (!(isKept || isFlat) || paysOthers(reading))) return undefined;
  if (isFlat || tells(/\bforfet+ar/, reading)) {
    const said =
      "in regime forfettario sulle tue fatture non si applica la ritenuta, ne il 20% ne il 4% dei condomini (art. 1, comma 67, della Legge 190/2014): il cliente ti paga l'intero importo.";
    const back =
      "chiedi al cliente la differenza; se ha gia versato la ritenuta, fatti dare la certificazione e la recuperi nella dichiarazione dei redditi.";
    const asksForWording = tells(/\b(?:scriv\w+|scritt\w+|dicitur\w+|fras[ei])\b/, reading);
    const isKeptBack = /\b(?:recuper\w+|indietro|lo stesso|gia (?:tolt|trat+enut)\w)\b/;
    // When the wording for the invoice is asked for, just the question as typed is searched for
    // signs of money already kept back; otherwise tells does the matching.
    if (asksForWording ? isKeptBack.test(plainText(reading.text)) : tells(isKeptBack, reading)) {
      return [`Risposta: ${back}`, `Regola: ${said}`, `Dicitura da mettere in fattura: ${withoutWithholding}`];
    }
    // Whoever asks what to write gets the wording first and the rule after it; for others the
    // verdict leads. The wording appears once in either case.
    return [
      ...(asksForWording ? [`Risposta: in fattura scrivi: ${withoutWithholding}`] : []),
      `${asksForWording ? "Regola" : "Risposta"}: ${verdictOn({ is: "no", said }, reading)}`,
      ...(asksForWording ? [] : [`Dicitura da mettere in fattura: ${withoutWithholding}`]),
      `Se l'ha gia trattenuta: ${back}`,
    ];
  }
  // A range has no single base for a calculation, so only an exact amount gives an example.
  const asked = amount && amount.from === amount.to ? amount.to : undefined;
  // The preposition "su" marks the amount as the base: on 1.000 euro without VAT, 1000 × 0,04
  // gives 40.
  const example =
    asked && /\bsu\b/.test(plain)
      ? ` Su ${formatEuro(asked)} senza IVA sono ${formatEuro(roundMoney(asked * 0.04))}.`
      : "";
  const way =
    "e un acconto delle tue imposte, che recuperi nella dichiarazione dei redditi con la Certificazione Unica del cliente. In fattura incassi il netto.";
  // Getting it back is asked in two opposite ways. "La perdo?" is answered no and "la recupero?"
  // yes, with the same explanation after both.
  if (tells(/\b(?:recuper\w+|compens\w+|scal\w+|perd\w+)\b/, reading)) {
    const isLost = tells(/\bperd\w+/, reading);
    const certificate = "Il cliente te la consegna entro il 16 marzo dell'anno dopo.";
    return [
      `Risposta: ${verdictOn({ is: isLost ? "no" : "si", said: `la ritenuta che ti hanno trattenuto ${way} ${certificate}` }, reading)}`,
      askTheProfessional,
    ];
  }
  const byBuilding = `sui lavori e servizi in appalto un condominio deve trattenere il 4% dell'importo senza IVA (art. 25-ter del D.P.R. 600/1973) e lo versa lui con F24, di regola entro il 16 del mese dopo, con i codici 1019 o 1020.${example}`;
  // A building gets its own rate and the exception for special transfers; other questions get the
  // general rule for professionals, in which the building is just mentioned.
  return [
    `Risposta: ${
      isByBuilding
        ? verdictOn({ is: "si", said: byBuilding }, reading)
        : "sui compensi dei professionisti il cliente con partita IVA trattiene di regola il 20% e lo versa per loro. Un'impresa non la subisce sulle sue normali fatture; un condominio trattiene il 4% sugli appalti."
    }`,
    `Non e perso: ${way}`,
    ...(isByBuilding
      ? ["Eccezione: se paga con il bonifico parlante per le detrazioni, trattiene la banca e il 4% non si applica."]
      : []),
    askTheProfessional,
  ];
}

/**
 * Split from its subject so that it can follow other words: withholdingTerm puts "la ritenuta"
 * before it, while the rule below uses it alone when no date can be worked out.
 */
const whenWithheldIsPaid = "si versa con F24 entro il 16 del mese dopo quello in cui hai pagato il compenso";
export const withholdingTerm = `la ritenuta ${whenWithheldIsPaid}`;

/** What the company keeps back from professionals. */
const withheldFromOthers: Case[] = [
  {
    told: /\b(?:in ritardo|tardi|salto|dimentic\w+|sanzion\w+|mult[ae])\b/,
    said: "se versi la ritenuta in ritardo la sanzione e il 25%, la meta entro 90 giorni, piu gli interessi (violazioni dal 1 settembre 2024); il ravvedimento la riduce ancora. I codici della sanzione sono 8948 per i professionisti e 8947 per i dipendenti.",
  },
  {
    told: /\bforfet+ar/,
    is: "no",
    said: "a un professionista o agente in regime forfettario non trattieni la ritenuta: gli paghi tutta la fattura.",
  },
  {
    told: /\bsenza (?:la )?ritenuta\b/,
    said: "e giusto se il professionista e in regime forfettario: gli paghi tutta la fattura. Altrimenti la ritenuta ci va, anche se in fattura manca: chiedigli di correggerla prima di pagare.",
  },
  {
    told: /\b(?:murator\w|artigian\w|elettricist\w|imbianchin\w|idraulic\w|falegnam\w|giardinier\w|impres[ae]|ditt[ae]|subappalt\w+)\b/,
    is: "no",
    said: "a un'impresa o a un artigiano con partita IVA non trattieni nulla: la ritenuta riguarda professionisti e agenti.",
  },
  {
    told: /\b(?:agent[ei]|rappresentant[ei]|provvigion\w+)\b/,
    said: "sulle provvigioni di un agente la ritenuta e il 23% della meta dell'importo, o del 20% se l'agente ha dipendenti o collaboratori; si versa con F24 entro il 16 del mese dopo, codice tributo 1040.",
  },
  {
    told: /\bchi\b.*\b(?:vers|pag)|\bio o l[ue]i\b/,
    said: `la versi tu che paghi il professionista: gli dai il compenso meno il 20% e ${withholdingTerm}, codice tributo 1040.`,
  },
];

export const withholding: Rule = (reading, context) => {
  // Tried first, so that a question about one's own invoices doesn't receive the instructions for
  // those who pay a professional.
  const kept = withheldByCustomers(reading, context);
  if (kept) return kept;
  // Comes before the cases, since they assume a company that has to withhold.
  if (context.accountingRegime === "forfettario") {
    const said =
      "in regime forfettario non trattieni la ritenuta a chi paghi: gli dai l'intera parcella, e nella tua dichiarazione dei redditi indichi il suo codice fiscale e l'importo (art. 1, comma 69, della Legge 190/2014).";
    return [
      `Risposta: ${verdictOn({ is: "no", said }, reading)}`,
      "Neanche sulle tue fatture si applica: il cliente ti paga l'intero importo. Sugli stipendi dei dipendenti invece va fatta.",
      askTheProfessional,
    ];
  }
  // Special cases such as agents, craftsmen or late payment replace the general answer, and the
  // amounts below aren't worked out for them.
  const told = toldCase(withheldFromOthers, reading);
  if (told) return [`Risposta: ${verdictOn(told, reading)}`, askTheProfessional];
  const { amount } = reading;
  // "Se lo pago il 20 dicembre" is still to come.
  const time = /\bpagat\w\b/.test(plainText(reading.text)) ? reading.time : (reading.dueTime ?? reading.time);
  const fee = amount && amount.from === amount.to ? amount.to : undefined;
  // The deadline hangs on the month of payment, so a date is worked out only for a time within a
  // single month; for a whole year the general wording is used.
  const paidIn = time && monthsOf(time.period).length === 1 ? time.period.from : undefined;
  // "2025-03-01" gives 2025 and 3. Without a date the text is empty and month is undefined, which
  // does no harm because the next step checks paidIn first.
  const [year, month] = (paidIn ?? "").split("-").map(Number);
  // The 16th of the month after payment, as adjusted by taxDueDate. For a payment in March 2025 it
  // starts from 16 April 2025; for December dateIso is handed month 13 and has to carry it into
  // January.
  const day = paidIn && taxDueDate(dateIso(year!, month! + 1, 16));
  // On the day itself the payment still counts as in time, as the comparison is strict.
  const isLate = day !== undefined && day < todayUtc();
  const due =
    day &&
    (isLate
      ? `si versava entro il ${formatIsoDate(day)}, ora con il ravvedimento`
      : `si versa entro il ${formatIsoDate(day)}`);
  const term = `${due ?? whenWithheldIsPaid}, codice tributo 1040`;
  const share = fee
    ? `su un compenso di ${formatEuro(fee)} e di ${formatEuro(roundMoney(fee * 0.2))}, il 20%`
    : "e di regola il 20% del compenso, senza IVA e contributo della cassa";
  // "Quindi quanto gli pago?"
  if (fee && /\bquanto (?:(?:gli|le|devo|al|all) )*(?:pag|do\b|dare|bonific|vers\w+ a)/.test(plainText(reading.text))) {
    // For a fee of 1.000 euro 200 are kept back; with VAT the invoice comes to 1.220, so 1.020 are
    // paid to the professional.
    const kept = roundMoney(fee * 0.2);
    return [
      `Risposta: il totale della fattura meno ${formatEuro(kept)} di ritenuta: con l'IVA al 22% e senza contributo della cassa ${formatEuro(roundMoney(fee * 1.22 - kept))}.`,
      askTheProfessional,
    ];
  }
  // Decides which half of the answer leads. A known due date or the word for when puts the
  // deadline first, unless the question asks how much.
  const isOfTerm =
    (due || asksWhen(reading)) && !/\b(?:quant[oa]|che ritenuta|percentuale)\b/.test(plainText(reading.text));
  // The example on 1.000 euro is given only without an amount of the user's own, whose share is
  // already in the first line.
  return [
    `Risposta: la ritenuta ${(isOfTerm ? [term, share] : [share, term]).join("; ")}.`,
    ...(fee
      ? []
      : [
          "Esempio: per una parcella di 1.000 euro piu IVA al professionista paghi 1.020 euro, e con l'F24 ne versi 200.",
        ]),
    "Chi e in regime forfettario non la subisce: gli paghi tutta la fattura.",
    "Ravvedimento: la sanzione usa codici distinti per dipendenti/assimilati (8947), autonomi/provvigioni (8948) e redditi di capitale (8949).",
    "Azione: collega F24, documento del percipiente e scadenza; fai validare certificazioni (CU, 770) e totali delle ritenute prima della chiusura.",
  ];
};

/**
 * Said of certificates received as well as of those handed out, so both branches share it.
 */
const handedOver = "entro il 16 marzo dell'anno dopo";

/** The yearly certificate of what was withheld. */
export const certificate: Rule = (reading, { accountingRegime }) => {
  // Tells a certificate that is due to the user from one he has to give, by phrases such as "mi
  // arriva" or "ci mandano".
  const isReceived = tells(
    /\b(?:mi|ci|me la|ce la) (?:\w+ )?(?:dev|dan|da\b|dev\w+|arriv|mand|consegn|spett|serv|fa|fann)/,
    reading,
  );
  // The user's own regime is tested first and the professional's second. Only when neither is
  // under the flat rate does it matter whether the certificate is received or given.
  const rule: Omit<Case, "told"> =
    accountingRegime === "forfettario"
      ? {
          is: "no",
          said: "in regime forfettario la Certificazione Unica non la ricevi piu dai clienti (dai compensi del 2024, D.Lgs. 1/2024) e non la fai ai professionisti che paghi.",
        }
      : tells(/\bforf\w+/, reading)
        ? {
            is: "no",
            said: "ai professionisti in regime forfettario la Certificazione Unica non si fa piu, dai compensi del 2024 (D.Lgs. 1/2024).",
          }
        : isReceived
          ? {
              is: "si",
              said: `chi ti ha trattenuto una ritenuta ti consegna la Certificazione Unica ${handedOver}: con quella recuperi la ritenuta nella dichiarazione dei redditi.`,
            }
          : {
              is: "si",
              said: `a ogni professionista a cui hai trattenuto la ritenuta la Certificazione Unica va consegnata ${handedOver}. La prepara e la trasmette all'Agenzia delle Entrate di solito il commercialista.`,
            };
  return [`Risposta: ${verdictOn(rule, reading)}`, askTheProfessional];
};

/**
 * The remarks on small assets and on depreciation are added before the general answer when the
 * question calls for them. An exact amount up to and including smallAsset brings the first; a
 * range brings none. The lookahead keeps "ammortizzato" from asking for the rates.
 */
export const accruals: Rule = ({ plain, amount }) => [
  ...(amount && amount.from === amount.to && amount.to <= smallAsset
    ? ["Risposta: non serve: un bene fino a 516,46 euro si puo dedurre subito per intero (art. 102 del TUIR)."]
    : []),
  ...(/\b(ammort(?!izzato)|cespit|computer|furgon|macchinar)/.test(plain)
    ? [
        `Ammortamento fiscale: ${yearsOfDepreciation} Parte da quando il bene entra in funzione; le altre aliquote dipendono dal settore.`,
      ]
    : []),
  "Risposta: la scrittura segue la competenza economica e il principio contabile OIC applicabile, non la sola data di pagamento.",
  "Dati necessari: contratto o documento, periodo di competenza, importo, vita utile o scadenza, recuperabilita e criterio adottato.",
  "Controllo: scrittura gestionale, assestamento civilistico e trattamento fiscale vanno distinti e possono non coincidere.",
  "Azione: prepara una proposta di scrittura con gli allegati e lascia la registrazione definitiva al contabile o al commercialista quando il criterio richiede una stima.",
];

/** What is open by how late it is, as the firm's own list shows it. */
function agingLines({ aging }: AiContext): string[] {
  // Ties the word shown to the field it is read from; "as const" keeps the field names literal, so
  // that company[side] stays typed.
  const sides = { clienti: "receivables", fornitori: "payables" } as const;
  return Object.entries(sides).flatMap(([who, side]) => {
    // Entries of different companies with the same age label are put together: 100 from one and 50
    // from another are told as 150.
    const byAge = groupBy(
      aging.flatMap((company) => company[side]),
      ({ label }) => label,
    );
    const amounts = [...byAge].map(([age, those]) => `${age} ${formatEuro(sumMoney(those, ({ amount }) => amount))}`);
    // A side with no entries gives no line at all, rather than an empty heading.
    return amounts.length > 0 ? [`Partite aperte, ${who}: ${amounts.join("; ")}.`] : [];
  });
}

/**
 * The user's own figures by age come first, but only when the question speaks of aging or of what
 * is overdue; the general guidance follows in either case.
 */
export const cashFlow: Rule = ({ plain }, context) => [
  ...(/\baging|\bscadut/.test(plain) ? agingLines(context) : []),
  "Risposta: vanno distinti saldo contabile, scadenzario e movimenti bancari riconciliati; il fatturato non e liquidita.",
  "Aging: raggruppa partite aperte per 0-30, 31-60, 61-90 e oltre 90 giorni, al netto di note di credito e incassi/pagamenti collegati.",
  "Cash flow: parti dai movimenti effettivi e separa gestione operativa, investimenti e finanziamenti; segnala i dati stimati e quelli mancanti.",
  "Azione: riconcilia banca e partite aperte, poi usa scaduti e previsioni per solleciti, fabbisogno finanziario e priorita di pagamento.",
];

/**
 * Used for the bookkeeping regime and for the choice of the quarter, so a change of the limits is
 * made here once.
 */
const smallBusiness = "500.000 euro di ricavi con i servizi o 800.000 con altre attivita (limiti in vigore dal 2023)";

/** What the 1% of those who settle by quarter comes to, for whoever asks about it. */
function quarterlyInterest({ plain }: Reading, { vatSettlements, companyCount }: AiContext): string[] {
  // Leaves out the current month and later ones by comparing "2025-06" with today's year and month
  // as text, then takes the newest that carries interest. The filter makes a copy, so the sort
  // leaves the context as it was.
  const [latest] = vatSettlements
    .filter(({ interest, period }) => interest > 0 && period < todayUtc().slice(0, 7))
    .sort(descending(({ period }) => period));
  // With several companies the latest settlement might belong to any of them, so no figure is
  // given and vatRhythm goes on to the general rule.
  if (!latest || companyCount > 1) return [];
  const { period, interest, owed } = latest;
  // The interest is already part of what is owed, so the base is found by taking it off: owed
  // 1.010 with interest 10 gives 1.000. Month 6 divided by 3 names the second quarter, which needs
  // a period that ends a quarter.
  return [
    `Risposta: ${/\b(?:quant\w+|perche|come mai)\b/.test(plain) ? "" : "si, "}chi versa l'IVA ogni trimestre aggiunge l'1% di interessi. Gli importi che vedi in Telvara lo comprendono gia: per il ${Number(period.slice(5)) / 3}° trimestre ${period.slice(0, 4)} sono ${formatEuro(interest)} su ${formatEuro(roundMoney(owed - interest))}, in tutto ${formatEuro(owed)}.`,
  ];
}

export const vatRhythm: Rule = (reading, context) => {
  // A figure from the user's own settlements is worth more than the rule, so it ends the answer;
  // an empty list means that there was none to show.
  const interest = ofInterest.test(plainText(reading.text)) ? quarterlyInterest(reading, context) : [];
  if (interest.length > 0) return interest;
  const own = ownRhythm(reading, context);
  // Under the flat rate the company's own line is enough, and the rule for those who settle VAT
  // would contradict it. Others get their own rhythm and then the rule.
  return context.accountingRegime === "forfettario" && own.length > 0 ? own : [...own, ...rhythmRule(reading)];
};

/** "Ogni quanto pago l'IVA?" */
function ownRhythm({ text }: Reading, { companies, companyCount, accountingRegime }: AiContext): string[] {
  const [company] = companies.values();
  // Leaves out questions about whether one may or should change, since they ask for the conditions
  // and not for the present rhythm. Several companies can't be answered with one rhythm either.
  if (
    !company ||
    companyCount > 1 ||
    /\b(?:poss(?:o|iamo)|conviene|passare)\b/.test(plainText(text)) ||
    !/\b(?:ogni quanto|quante volte|ogni (?:mes[ei]|tre mesi|trimestre)|mensile o)\b/.test(plainText(text))
  )
    return [];
  // The regime is tested before the periodicity, so that a flat-rate company isn't told a rhythm
  // for VAT on its sales.
  const said =
    accountingRegime === "forfettario"
      ? "in regime forfettario non versi l'IVA sulle vendite"
      : settlesByQuarter(company, todayUtc())
        ? "la tua azienda versa l'IVA ogni trimestre"
        : "la tua azienda versa l'IVA ogni mese, entro il 16 del mese dopo";
  return [`Risposta: ${said}.`];
}

/**
 * The lookbehind keeps other figures out: "1 per cento" matches, while "21 per cento" and "0,1 per
 * cento" don't.
 */
const ofInterest = /(?<![\d.,])1 per cento\b|\binteress\w+/;

/** "Quando si versa il quarto trimestre?" */
function quarterTerm({ time, text }: Reading): string[] {
  const months = time ? monthsOf(time.period) : [];
  // Answers only for a time of exactly three months, and only if a deadline is asked for.
  if (months.length !== 3 || !/\b(?:quando|entro|scad\w+)\b/.test(plainText(text))) return [];
  // The last of the three months stands for the quarter. The periodicity is set by hand because
  // the question is about a quarter, whatever the company itself has chosen.
  const day = vatDueDate({ ivaPeriodicity: "trimestrale" }, months[2]!);
  return [`Risposta: l'IVA del ${time!.period.label} si versa entro il ${formatIsoDate(day)}.`];
}

/**
 * Serves two subjects: the word "contabilita" leads to the limits for simplified bookkeeping,
 * anything else to the rhythm of VAT.
 */
const rhythmRule = (reading: Reading): string[] =>
  tells(/\bcontabilita\b/, reading)
    ? [
        `Risposta: la contabilita semplificata si puo tenere fino a ${smallBusiness}; chi li supera passa all'ordinaria dall'anno dopo. Le societa di capitali sono sempre in ordinaria.`,
        askTheProfessional,
      ]
    : [
        ...(/\b(?:poss(?:o|iamo)|conviene|passare)\b/.test(plainText(reading.text))
          ? [`Risposta: si, se nell'anno prima non hai superato ${smallBusiness}; costa l'1% di interessi in piu.`]
          : []),
        ...quarterTerm(reading),
        `Regola: l'IVA si versa ogni mese entro il 16 del mese dopo. Puo scegliere il trimestre chi nell'anno prima non ha superato ${smallBusiness}, e paga l'1% di interessi in piu.`,
        "Scadenze trimestrali: 16 maggio, 20 agosto, 16 novembre e, per l'ultimo trimestre, 16 marzo con il saldo annuale.",
        "Verifica: la scelta vale per tutto l'anno e la conferma il commercialista.",
      ];

/** "Entro quando mi deve pagare un'azienda per legge?" */
const ofLegalTerm = /\b(?:entro|quanti giorni|quanto tempo|termin\w+)\b/;

/**
 * The legal term is an answer of its own, so when it is asked for it takes the first place and the
 * interest follows under another heading.
 */
export const lateInterest: Rule = (reading) => [
  ...(tells(ofLegalTerm, reading)
    ? [
        "Risposta: tra imprese il termine e di 30 giorni da quando ricevono la fattura, se non avete concordato altro; oltre 60 giorni va concordato per iscritto (art. 4 del D.Lgs. 231/2002).",
      ]
    : []),
  `${tells(ofLegalTerm, reading) ? "Interessi" : "Risposta"}: tra imprese gli interessi di mora partono da soli dal giorno dopo la scadenza, al tasso BCE piu 8 punti, con 40 euro per le spese di recupero (D.Lgs. 231/2002). Con un privato servono una richiesta scritta e il tasso legale, se non e stato concordato altro.`,
  'Azione: in "Partite aperte" usa "Prepara sollecito" e indica importo e scadenza.',
  askTheProfessional,
];

const talkingTransfer =
  "per le detrazioni sui lavori in casa il cliente paga con un bonifico parlante: causale con la norma, il suo codice fiscale, la tua partita IVA, numero e data della fattura.";
const keptByBank =
  "la banca trattiene l'11% come ritenuta (dal 1 marzo 2024): sul conto arriva meno del totale, e la differenza e un credito d'imposta tuo.";

/**
 * The same two facts in either order: somebody who received less hears first what the bank keeps,
 * others hear first how the customer has to pay.
 */
export const buildingBonus: Rule = (reading) => [
  ...(tells(/\b(?:meno|bass\w+|trattien\w+|trat+enut\w+|11|ritenut\w+)\b/, reading)
    ? [`Risposta: ${keptByBank}`, `Bonifico: ${talkingTransfer}`]
    : [`Risposta: ${talkingTransfer}`, `Incasso: ${keptByBank}`]),
  "Fattura: descrivi i lavori e l'immobile, con l'aliquota IVA dell'intervento. Percentuale e limiti della detrazione cambiano ogni anno: li conferma il commercialista del cliente.",
];

export const cardTerminal: Rule = (reading) => {
  const penalty = "chi non collega il POS rischia da 1.000 a 4.000 euro (Legge 207/2024).";
  // The earlier question is left out on purpose, so that a penalty or a date mentioned there
  // doesn't choose the case for this one.
  const told = toldCase(
    [
      { told: /\bse non\b|\b(?:risch|mult|sanzion|succed)\w+/, said: penalty },
      { told: /\b(?:da )?quando\b/, said: "l'obbligo vale dal 1 gennaio 2026." },
    ],
    { ...reading, goesOnFrom: undefined },
  );
  const said = `dal 1 gennaio 2026 il POS va collegato al registratore di cassa. Non serve un cavo: il collegamento si registra una volta sul portale Fatture e Corrispettivi dell'Agenzia delle Entrate; ${penalty}`;
  // A narrow question about the penalty or the starting date gets that sentence alone; otherwise
  // the whole duty is told as a yes, with the penalty at its end.
  return [`Risposta: ${told?.said ?? verdictOn({ is: "si", said }, reading)}`, askTheProfessional];
};

const ofDeposit =
  "un acconto incassato va fatturato subito, con la sua IVA: tipo documento TD02, trasmesso allo SDI entro 12 giorni dall'incasso.";
const ofRest =
  "nella fattura finale indica il lavoro intero e togli l'acconto gia fatturato, richiamando quella fattura, cosi l'IVA non si paga due volte.";

/**
 * Words for the final invoice put the rest first and the deposit second. Both are told in either
 * case, because taking off the deposit presumes that it was invoiced.
 */
export const deposit: Rule = (reading) => [
  ...(tells(/\b(?:saldo|final[ei]|tolgo|resto)\b/, reading)
    ? [`Risposta: ${ofRest}`, `Acconto: ${ofDeposit}`]
    : [`Risposta: ${ofDeposit}`, `Saldo: ${ofRest}`]),
  "Una caparra confirmatoria non e un acconto: finche resta tale non ha IVA. Fai confermare il testo del contratto al commercialista.",
];

/**
 * Mentioning the tax code makes it a question of whether that is enough, which gets a verdict.
 * Others are told what to write in the field for the code.
 */
export const recipientCode: Rule = (reading) => [
  /\bcodice fiscale\b/.test(plainText(reading.text))
    ? `Risposta: ${verdictOn({ is: "si", said: "per un privato bastano nome, indirizzo e codice fiscale; come codice destinatario scrivi sette zeri, 0000000." }, reading)}`
    : "Risposta: per un privato, un condominio o un cliente senza codice scrivi sette zeri, 0000000, e il suo codice fiscale. Se ti da una PEC, indicala accanto.",
  "Estero: sette volte la lettera X, XXXXXXX. Pubblica amministrazione: il codice univoco di sei caratteri dell'ufficio.",
  "Copia: il privato trova la fattura nella sua area riservata dell'Agenzia delle Entrate; consegnagli comunque una copia in PDF o su carta.",
  'Azione: il codice si indica nell\'anagrafica del cliente, con "Nuovo cliente".',
];

export const vatOfDecember: Rule = (reading) => {
  const { time } = reading;
  const ofDecember =
    "l'IVA di una fattura di dicembre ricevuta a gennaio si detrae a gennaio, non nella liquidazione di dicembre.";
  const ofOthers =
    "si puo detrarre nel mese dell'operazione, se la fattura arriva ed e registrata entro il 15 del mese dopo; altrimenti nel mese in cui la registri. Solo tra dicembre e gennaio non si puo anticipare.";
  const ofLastYear =
    "se l'hai ricevuta entro dicembre l'IVA si detrae nella dichiarazione annuale di quell'anno, con una registrazione separata; se e arrivata a gennaio, si detrae a gennaio.";
  const ofOld = "l'IVA si detrae al piu tardi con la dichiarazione annuale dell'anno in cui hai ricevuto la fattura.";
  // The cases go from the narrow to the broad. "Gennaio" alone also occurs in questions that name
  // December, so the pair of months stands before it, and the mere arrival of an invoice comes
  // last.
  const told = toldCase(
    [
      {
        told: /\b(?:entro|quando)\b.*\bregistr/,
        said: "una fattura ricevuta si registra prima della liquidazione in cui detrai l'IVA: entro il 15 del mese dopo per detrarla nel mese dell'operazione, e al piu tardi entro la dichiarazione IVA dell'anno in cui l'hai ricevuta (art. 25 del D.P.R. 633/1972).",
      },
      {
        told: /\b(?:termin\w+|vecchi\w*|anno scorso|anno prima|dimenticat\w+|entro quando|al piu tardi)\b/,
        said: ofOld,
      },
      {
        told: /\b(?:dicembre|30\/12|31\/12)\b.*\bgennaio\b|\bgennaio\b.*\bdicembre\b|\bfine anno\b|\bcavallo\b/,
        said: ofDecember,
      },
      { told: /\bgennaio\b/, said: ofLastYear },
      { told: /\barrivat\w+|\bricevut\w+/, said: ofOthers },
    ],
    reading,
  );
  // Characters 6 and 7 of the start date are the month: "2025-03-01" gives "03", so the ordinary
  // rule applies. With no time given, the question is taken to be about December.
  const isOfOther = time !== undefined && time.period.from.slice(5, 7) !== "12";
  return [
    `Risposta: ${told?.said ?? (isOfOther ? ofOthers : ofDecember)}`,
    ...(told?.said === ofOld ? [] : [`Fattura piu vecchia: ${ofOld}`]),
    "Ricevuta entro il 31 dicembre ma registrata dopo: si detrae nella dichiarazione annuale di quell'anno, con una registrazione separata.",
    askTheProfessional,
  ];
};

export const legalInterest: Rule = () => [
  "Risposta: il tasso degli interessi legali e 1,60% annuo dal 1 gennaio 2026; nel 2025 era il 2%.",
  ...(todayUtc() >= "2027"
    ? ["Dal 1 gennaio 2027 vale il tasso del decreto pubblicato a fine 2026: controllalo in Gazzetta Ufficiale."]
    : []),
  "Nel ravvedimento gli interessi si calcolano giorno per giorno, ogni anno con il proprio tasso.",
  'Azione: usa "Calcola ravvedimento" in "Spese, F24 e banca".',
];

/**
 * Depends on neither the question nor the company, so it takes no parameters, which the type Rule
 * allows.
 */
export const keepingYears: Rule = () => [
  "Risposta: fatture, registri e scritture contabili si conservano per dieci anni; piu a lungo se e in corso un accertamento.",
  "Le fatture elettroniche vanno conservate a norma, con il servizio dell'Agenzia delle Entrate o di un conservatore: un backup non basta.",
];
