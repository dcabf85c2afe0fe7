import { monthNames } from "../../../../shared/dates";
import { spokenNumber } from "../claims";

// What narrows a question down, beside whom and when: read off the text and taken out of it, so that neither a year is
// taken for an amount nor "IVA esclusa" for a question on VAT.

/** "976 euro", "oltre i 1.000 euro", "tra 500 e 1.000 euro". */
export interface AskedAmount {
  from: number;
  to: number;
}

export interface Conditions {
  amount?: AskedAmount;
  /** What is late, and by how many days at least. */
  overdue?: { days: number };
  /** What isn't late yet; "false" where that is asked for, too. */
  isAhead?: boolean;
  /** What was paid only in part. */
  isPartly?: boolean;
  vat?: "with" | "without";
  /** Month by month, on average, in which month it was most or least, or on average of the documents. */
  each?: "month" | "average" | "most" | "least" | "document";
  /** The numbers of invoices in small letters: "3", "3/2026", "e145". */
  documents: string[];
}

/** Stands for "al mese". */
const monthMark = "xmese";
/** Stands for the number of a document. */
const documentMark = "xnumero";
const amountMark = "xsomma";

export function readConditions(plain: string): Conditions & { rest: string } {
  const found: Conditions = { documents: [] };
  // "00417" is what the exchange system calls an error.
  let rest = plain
    .replace(/\b(?:mille|[a-z]+(?:cento|mila))\b/g, (word) => String(spokenNumber(word) ?? word))
    .replace(/\b00\d{3}\b/g, "errore sdi")
    // "Da 1.000 euro in su"
    .replace(/\b(?:da|dai) (\d[\d.]*(?: euro)?) (?:in (su|giu)|(?:a salire))\b/g, (_, sum: string, way?: string) =>
      way === "giu" ? `fino a ${sum}` : `almeno ${sum}`,
    );
  const take = (form: RegExp, note: (said: RegExpExecArray) => void, mark = "") => {
    const said = form.exec(rest);
    if (!said) return;
    note(said);
    rest = `${rest.slice(0, said.index)} ${mark} ${rest.slice(said.index + said[0].length)}`.replace(/ +/g, " ").trim();
  };
  take(lateBy, ([, count, unit]) => {
    found.overdue = { days: (spokenNumber(count!) ?? (Number(count) || 1)) * daysOf[unit!.slice(0, 3)]! };
  });
  take(withoutVat, () => {
    found.vat = "without";
  });
  take(withVat, () => {
    found.vat = "with";
  });
  if (eachDocument.test(rest)) found.each = "document";
  const end = endOf(rest);
  if (!found.each && bestQuarter.test(rest)) found.each = end;
  if (!found.each) {
    take(
      bestMonth,
      () => {
        found.each = end;
      },
      monthMark,
    );
  }
  for (const [each, form] of months) {
    if (found.each) break;
    take(
      form,
      () => {
        found.each = each;
      },
      monthMark,
    );
  }
  found.each ??=
    /^(?:e |ma )?(?:la )?media$|\b(?:(?:in|di) media|mediamente|media de\w+|(?:fatturat|guadagn|incass|spes|util|margin|ricav)\w* medi[oa]|a questo ritmo|di questo passo|avanti cosi)\b(?! (?:paga|ci mett|per fattur|a fattur))/.test(
      rest,
    )
      ? "average"
      : undefined;
  for (const form of documentForms) {
    for (const said of rest.matchAll(form)) if (said[1] && !/^20\d\d$/.test(said[1])) found.documents.push(said[1]);
    rest = rest.replace(form, (whole, number?: string) =>
      number && found.documents.includes(number) ? whole.replace(number, documentMark) : whole,
    );
  }
  found.documents = [...new Set(found.documents)];
  const euro = (digits: string, thousands?: string) =>
    Number(digits.replace(/\.(?=\d{3})/g, "").replace(",", ".")) * (thousands ? 1000 : 1);
  take(
    betweenAmounts,
    ([, from, to]) => {
      found.amount = { from: euro(from!), to: euro(to!) };
    },
    amountMark,
  );
  const amount = found.amount ? undefined : amountForms.map((form) => form.exec(rest)).find(Boolean);
  if (amount) {
    const [whole, bound = "", digits, thousands] = amount;
    const named = euro(digits!, thousands);
    found.amount = { from: atMost.test(bound) ? 0 : named, to: atLeast.test(bound) ? Number.POSITIVE_INFINITY : named };
    rest = rest.replace(whole, `${bound} ${amountMark} `).replace(/ +/g, " ").trim();
  }
  if (
    !found.overdue &&
    /\b(scadut|ritard|arretrat|insolut|moros|(?<!\b(?:ho|ha|abbiamo|hanno) (?:gia )?)superat|superat\w (?:la |le |il |i )?(?:scadenz|termin)|oltre (?:la )?scadenza|saltat|scappat|sforat|qualc\w+ .*(?:dimenticat|scordat)|(?:dimenticat|scordat)\w (?:\w+ ){0,3}qualc|(?:altr[iaeo]|e|sono|siamo|sta|stanno|rimast\w|piu) indietro|gia passat[aei]\b|non (?:\w+ ){0,3}(?:pagat|saldat)\w (?:in tempo|in orario|puntual)|pagat\w da (?:mesi|settimane|tempo|un pezzo)\b|dev(?:e|ono) (?:gia )?(?:aver|esser)\w* (?:gia )?(?:pagat|saldat|dat))/.test(
      rest.replace(notYetLate, ""),
    )
  )
    found.overdue = { days: 1 };
  if (notYetLate.test(rest)) found.isAhead = true;
  if (lateToo.test(rest)) {
    found.isAhead = false;
    found.overdue = undefined;
  }
  if (ofPart.test(rest)) found.isPartly = true;
  return { ...found, rest };
}

/** "Debiti non ancora scaduti", "quelli ancora in tempo" are those to come. */
const notYetLate =
  /\b(?:quell[aeio]|document\w|fattur\w) (?:\w+ )?in tempo\b|\b(?:ancora da|dev(?:e|ono) ancora) scadere\b|\bnon (?:ancora |sono |e |gia )*(?:scadut\w*|in (?:ritardo|arretrato))|\b(?:senza|esclus\w|escludendo|tranne|a parte|tolt\w) (?:contare |considerare )?(?:(?:gli|i|le|l|quell[aeio]|quelli) )?(?:(?:fatture|gia) )*(?:scadut|arretrat)\w*/;

/** "E con gli arretrati?", "contando anche quelli scaduti", "anche non scaduto", "scadute e non": all of it. */
const lateToo =
  /\banche (?:(?:se|le|i|quell[aeio]) )?(?:ancora )?non (?:ancora )?(?:e |sono )?scadut|\bscadut\w (?:e|o) (?:no|meno|non(?= scadut|$))\b|(?:^(?:e |ma )?con|\b(?:compres\w|inclus\w|contando|consider\w+|mett\w+|aggiung\w+|sommando))(?: anche)? (?:(?:gli|i|le|quell[aeio]) )(?:(?:fatture|gia) )*(?:scadut|arretrat)\w*/;

/** "Quali abbiamo pagato solo per meta?", but not "mi ha pagato una parte, come la registro?" */
const ofPart =
  /\b(?:quali|quant[ei]|chi|fatture|bollette|clienti|fornitori|ci sono|c e|ce ne sono)\b.*\b(?:pagat|saldat|incassat)\w\b.*\b(?:(?:solo )?(?:in parte|(?:per|a) meta|parzial\w+|una parte|un pezzo)|solo un acconto)\b|\b(?:ci sono|quali|quanti|abbiamo|ho) (?:dei )?(?:pagamenti|incassi) parziali\b/;

/** One of them alone: "l'ultima fattura", "la spesa piu alta". Asked of a text whose time has its mark. */
export type Pick = "latest" | "oldest" | "largest" | "smallest" | "urgent" | "next";

export function pickOf(text: string): Pick | undefined {
  return picks.find(([, form]) => form.test(text))?.[0];
}

const daysOf: Record<string, number> = { gio: 1, set: 7, mes: 30, ann: 365 };
const lateBy =
  /\b(?:da |oltre |piu di |piu vecchi\w* di |di )*(?:piu di|oltre|almeno|da|vecchi\w* di|super(?:a|ano|ior[ei] a)) (?:i )?(\d{1,3}|un|una|due|tre|quattro|cinque|sei) (giorn\w|settiman\w|mes\w|ann\w)\b(?! fa)/;
const withoutVat =
  /(?<!\bfattura )\b(?:senza (?:l )?iva|iva (?:esclusa(?! quell)|escl\b)|al netto (?:dell )?iva|netto iva|(?<!\b(?:pag|vers|dev|ha|hanno|chi)\w* )piu iva|imponibil\w+(?! al \d)|tolta l iva)\b/;
/** "Chi e in ritardo con l'IVA?" asks for the tax. */
const withVat =
  /\b(?:(?<!\b(?:mese|trimestre|ritardo|regola|posto|pari|mess[aoei]|indietro|peggio|meglio|male|bene) )con (?:l )?iva(?! (?:a (?:debito|credito)|da (?:vers|pag)|scadut|arretrat|trimestral|mensil|non\b))(?: compresa| inclusa)?|iva (?:compresa|inclusa|incl)|compres\w (?:l )?iva|ivat\w|lord\w)\b/;
/** "Piu del solito", "sotto la media", "ottobre e stato un buon mese?": a month is held against the others. */
export const ofUsual = new RegExp(
  [
    "\\b(?:rispetto al|del) solito\\b",
    "\\b(?:rispetto alla|sopra la|sotto la|della) media\\b",
    "\\brispetto agli altri(?: mesi)?\\b",
    "\\bun (?:buon|bel|brutto) (?:mese|periodo)\\b",
    // "Ho speso tanto?"
    `(?<=\\b(?:spes|incassat|vendut|comprat|guadagnat)o )(?:tanto|molto|troppo|poco)(?=$| (?:a|ad|in|questo) (?:mese|${monthNames.join("|")})\\b)`,
  ].join("|"),
);

/** "Quanto vale in media una fattura?" */
const eachDocument =
  /\bquant.*\bogni (?:fattura|bolletta)\b|\bogni (?:fattura|bolletta)\b.*\bquant|\b(?:(?:in media|mediamente)\b.*\b(?:una|un|a|per|ogni) (?:\w+ )?(?:fattura|lavoro|bolletta)|(?:fattura|bolletta|importo|valore) (?!in )(?:\w+ )?medi[oa]\b(?! mensil| al mese))/;
const best =
  "(?:piu|meno|meglio|peggio|miglior\\w*|peggior\\w*|record|top|fort[ei]|fiacc\\w+|magr\\w|scars\\w+|debol\\w|mosc\\w+)\\b";

/** "Il mese migliore", "in che mese ho speso di piu", "i mesi con meno vendite", "quando ho incassato meno". */
function standingOut(unit: string): RegExp {
  const forms = [
    `(?:(?:in )?(?:quale|quali|che)|in quanti|quali sono (?:stati )?i|qual e (?:stato )?il)(?: mi[eo]i?)? ${unit}(?= .*\\b${best})`,
    `(?<=^|\\b(?:i|il|nel|nei|mio) )${unit}(?= (?:con|in cui|che|dove) .*\\b${best})`,
    `(?<!\\b(?:prim|second|terz|quart|quest)[oi] |\\b(?:al|ogni|un|a) )${unit}(?= (?:(?:andat|stat)\\w )?${best}(?<!\\b(?:piu|meno)(?= (?:o|tardi|di)\\b)))`,
    `(?<=\\b(?:miglior|peggior)[ei]? )${unit}`,
  ];
  return new RegExp(`\\b(?:${forms.join("|")})\\b`);
}
const bestMonth = new RegExp(
  `${standingOut("(?:(?:due|tre|quattro|cinque|\\d) )?(?:mes[ei]|periodo(?: dell anno)?)").source}|^quando(?= .*\\b${best})|quando(?= (?:ho|abbiamo|ha) \\w+o (?:di )?(?:piu|meno)$)|(?<=\\b(?:${monthNames.join("|")}) (?:\\w+ ){0,3})(?:il|tra i) (?:miglior|peggior)[ei]$`,
);
const bestQuarter = standingOut("trimestr[ei]");

/** The worst month for what is spent is the dearest. */
function endOf(text: string): "most" | "least" {
  const isOfCosts = /\b(?:spes|spend|cost|uscit|acquist)/.test(text);
  const least = isOfCosts ? /\b(?:meno|miglior\w*|meglio|bass[oi])\b/ : lowest;
  return least.test(text) ? "least" : "most";
}
const lowest = /\b(?:meno|peggi\w+|bass[oi]|fiacc\w+|magr\w|scars\w+|debol\w|mosc\w+)\b/;

const months: [NonNullable<Conditions["each"]>, RegExp][] = [
  ["month", /\b(?:mese per mese|mese x mese|per (?:ogni |ciascun )?mese|mesi per mesi|andamento(?= .*\bmesi\b))\b/],
  [
    "average",
    new RegExp(
      `\\b(?:al|ogni|a) mese(?! (?:scors|passat|prossim|preced|success|prima|dopo|di (?:${monthNames.join("|")})\\b))`,
    ),
  ],
  [
    "average",
    /\b(?:medi[aeio](?= (?:\w+ ){1,2}mensil)|medi[aeio] mensil\w+|(?:in )?media (?:al mese|mensile)|mensil\w+|(?:di|il) solito)\b/,
  ],
  ["average", ofUsual],
];

const picks: [Pick, RegExp][] = [
  [
    "urgent",
    /\bpiu urgente\b|\bda (?:chi|quale|quali) (?:\w+ ){0,2}(?:cominci|inizi|part)\w+\b|\b(?:qual\w*|chi|cosa)\b(?!.*\bscad\w+).*\bper prim[aoi]\b|\b(?:una? sol[ao]|solo una?)\b.*\bquale\b|\bquale\b.*\b(?:una? sol[ao]|solo una?)\b/,
  ],
  [
    "next",
    /^(?:e |qual e )?(?:la )?prossim[ao] (?:scadenza|pagamento|incasso)(?: (?:dei|coi|con i|da|dai))? (?:client|fornitor)|\bprossim[ao] (?:fattura|bolletta)\b(?=.*\b(?:pag|sald|incass|scad))|\b(?:pag|sald|incass|scad)\w* (?:la|il) prossim[ao]$|\b(?:la|il) prossim[ao] (?:che|a|da) (?:scad|incass|pag)\w+|\b(?:arriv|entr|incass)\w+ (?:il|la) prossim[ao] (?:pagament|incass|bonific|fattur)\w+/,
  ],
  [
    "latest",
    /\bl altra volta\b|\bvolta (?:scorsa|prima|precedente)\b|\bultimi (?:soldi|incassi|pagamenti|bonifici)\b|\bultim[ao] (?!volta che (?:mi|ci)\b)(?!xtempo)|\bper ultim[ao]\b|\bpiu recente|\bl ultim[ao]\b/,
  ],
  [
    "oldest",
    /\bpiu vecchi[ao]|\bmeno recente|\bprim[ao] fattura|\bpiu antic|\b(?:fattura|bolletta) (?:\w+ )?(?:piu in|in maggior\w*) ritardo/,
  ],
  [
    "largest",
    /^(?:e |qual e )?(?:la|quella|il|quello) piu (?:alt|grand|gross|car)\w+\b|\b(?:fattur|bollett|import|spes|incass|pagament|nota|costo|acquisto)\w* (?:(?:d\w+ )?(?:x?(?:client|fornitor)\w*|passiva|attiva|ricevuta|emessa) )?(?:e |era )?(?:la |il )?(?:piu (?:alt|grand|gross|car|sostanz|import)\w*|maggiore|massim\w)|\bpiu (?:alt|grand|gross)\w* (?:fattur|import|spes|incass|pagament)|\b(?:fattura|bolletta) grossa\b/,
  ],
  [
    "smallest",
    /^(?:e |qual e )?(?:la|quella|il|quello) piu (?:bass|piccol)\w+\b|\b(?:fattur|import|spes)\w* (?:piu (?:bass|piccol)\w*|minore)/,
  ],
];

const notANumber = `(?!\\d| ?(?:euro|eur\\b|mes[ei]\\b|giorn|ann[oi]\\b|settiman|trimestr|semestr|per cento|mila|fattur|client|fornitor|${monthNames.join("|")}))`;
const number = `(?:n |nr |num |numero )?(?!td\\d\\d|f24|[a-z]\\d[a-z]*\\b)((?:[a-z]{0,4}[/-]?)\\d[a-z\\d/-]*)\\b${notANumber}`;

/** "Fattura 3", "la n 3/2026", "e la 5", "E145". */
const documentForms = [
  `\\b(?:fattura|fatture|bozza|nota(?: di (?:credito|debito))?|documento|bolletta) ${number}`,
  `^(?:e |ed |invece |ma |perche |come mai |quando )?(?:la|l(?= (?:8\\d?|11)\\b)|il(?= n)) ${number}`,
  // "Fatture 24, 27 e 30".
  `(?<=xnumero )(?:e |ed )?(?:la )?${number}`,
  `(?<=xnumero )(?:e |ed )?(?:la )?${number}`,
  `\\b(?:la|della|alla|sulla|nella|dalla) ${number}(?= |$)`,
  `\\b((?!(?:f24|td\\d\\d|n\\d|rf\\d\\d|a\\d|h24|q\\d|co2)\\b)[a-z]{1,4}[/-]?\\d{2,}[a-z\\d/-]*|\\d{1,5}/(?:[a-z]|20\\d\\d))\\b`,
].map((form) => new RegExp(form, "g"));

const atLeast = /piu di|oltre|sopra|almeno|superior|maggior|supera/;
const atMost = /meno di|sotto|inferior|minor|fino a|massimo/;
const bound =
  "(?:(piu di|oltre|sopra|almeno|superior[ei] a|maggior[ei] di|supera(?:no|to|ti)?|meno di|sotto|inferior[ei] a|minor[ei] di|fino a|massimo)(?: ai| a| i| gli)? )";
const sum = "(\\d[\\d.]*(?:,\\d{1,2})?)(?![\\d/-])";

const betweenAmounts = new RegExp(
  `\\b(?:tra|fra|da) (?:i )?${sum} (?:e|ed|a|ai) (?:i )?${sum}(?= euro\\b| eur\\b|$)(?: euro?)?`,
);

/** "976 euro", "euro 1.200,50", "2mila euro"; without the currency "oltre i 1000" and "la fattura da 610". */
const amountForms = [
  `${bound}?(?:euro )${sum}( ?mila\\b)?`,
  `${bound}?${sum}( ?mila)? ?(?:euro|eur)\\b`,
  `()${sum}( ?mila)?(?= (?:in |di )?(?:contant|cash))`,
  `(?<=\\b(?:arriv(?:o|a|iamo|assi)|incass(?:o|a|iamo)|guadagn(?:o|a|iamo)|fa(?:ccio|cciamo)?) (?:a )?)()${sum}( ?mila\\b)`,
  `()${sum}( ?mila)?(?= di (?:fatturat|incass|ricav|vendit))`,
  `(?<=\\b(?:manca\\w*|rispetto) (?:.* )?(?:a|ai|agli) )()${sum}( ?mila\\b)?$`,
  `${bound}(?!20[12]\\d\\b)${sum}( ?mila\\b)?(?= |$)(?! (?:giorn|mes|ann|client|fattur))`,
  `(?<=\\b(?:fattur|lavor|quell|bonific|incass|pagament|versament|import)\\w* (?:da|di) )()(?!20[12]\\d\\b|\\d\\b)${sum}( ?mila\\b)?(?= |$)`,
  // "Parcella dell'avvocato 1200 + cassa", "la ritenuta su 1500"
  `(?<=\\b(?:(?:parcell|compens|onorar)\\w+ (?:[a-z]+ ){0,3}|su ))()(?=[\\d.]{3})(?!20[12]\\d\\b)${sum}(?= |$)`,
  // With its cents it can be nothing else.
  "()(\\d[\\d.]*,\\d{2})(?![\\d/-])()",
].map((form) => new RegExp(`\\b${form}`));
