/*
 * Explains a tax or accounting word with one fixed Italian sentence. The words of the question are
 * cut from the text, and what is left has to open with a known term, behind articles at most. The
 * table is searched from the top and its first fitting pattern wins, so the order of rows counts:
 * a bare "sdi" gets the system's meaning, because that row stands above the one on the recipient
 * code, which also accepts it. Every way out without a match gives undefined.
 */
import type { Reading } from "../reading/reading";
import { plainText } from "../reading/words";

// What the words of taxes and accounts mean, for whoever doesn't work with them.

const terms: [words: string, meaning: string][] = [
  [
    "reverse charge|inversione contabile",
    "con il reverse charge l'IVA la versa chi compra, non chi vende: la fattura arriva senza IVA e chi la riceve la aggiunge.",
  ],
  [
    "split payment|scissione",
    "con lo split payment l'ente pubblico ti paga l'importo senza IVA, e l'IVA la versa lui.",
  ],
  [
    "ritenut\\w+",
    "la ritenuta d'acconto e la parte del compenso che chi paga un professionista trattiene e versa allo Stato: per il professionista e un anticipo delle sue imposte.",
  ],
  ["not[ae] di credito", "la nota di credito annulla o riduce una fattura gia inviata."],
  [
    "(?:fattur\\w+ )?scart\\w+",
    "una fattura scartata dallo SDI non e stata emessa: va corretta e rimandata entro 5 giorni.",
  ],
  ["not[ae] di debito", "la nota di debito aumenta l'importo di una fattura gia inviata."],
  ["imponibil\\w+", "l'imponibile e l'importo senza IVA, su cui l'IVA si calcola."],
  ["aliquot\\w+", "l'aliquota e la percentuale con cui si calcola l'IVA o un'altra imposta."],
  [
    "sdi|sistema di interscambio",
    "lo SDI e il sistema dell'Agenzia delle Entrate che riceve le fatture elettroniche, le controlla e le consegna al cliente.",
  ],
  ["lipe", "la LIPE e la comunicazione con cui ogni trimestre si dice all'Agenzia delle Entrate quanta IVA risulta."],
  [
    "liquidazion\\w+",
    "la liquidazione IVA e il conto di quanto versare: l'IVA sulle vendite meno quella sugli acquisti.",
  ],
  [
    "scontrin\\w+ parlant\\w+",
    "lo scontrino parlante riporta anche il codice fiscale di chi compra, a cui serve per le detrazioni.",
  ],
  ["corrispettiv\\w+", "i corrispettivi sono gli incassi per cui si fa lo scontrino e non la fattura."],
  [
    "ravvediment\\w+",
    "il ravvedimento permette di pagare in ritardo una tassa di propria iniziativa, con una sanzione ridotta e gli interessi.",
  ],
  [
    "ben[ei] significativ\\w+",
    "i beni significativi sono caldaie, condizionatori, infissi, sanitari, rubinetteria, ascensori, videocitofoni e impianti di sicurezza: nei lavori in casa hanno l'IVA al 10% solo fino al valore del resto del lavoro.",
  ],
  ["f24", "l'F24 e il modulo con cui si pagano tasse e contributi."],
  ["quietanz\\w+", "la quietanza e la ricevuta che prova il pagamento di un F24."],
  [
    "coefficient\\w+(?: di redditivita)?",
    "il coefficiente di redditivita dice quanta parte degli incassi conta come reddito: il resto vale come spese, qualunque cifra tu abbia speso.",
  ],
  ["gestione separata", "la Gestione Separata e la previdenza INPS di chi lavora in proprio e non ha un'altra cassa."],
  [
    "(?:(?:principio di )?competenza|cassa) e (?:cassa|competenza)",
    "per competenza conta quando il lavoro o la spesa avviene, per cassa quando i soldi arrivano o escono.",
  ],
  ["prima nota", "la prima nota e l'elenco, per data, dei movimenti dell'azienda: fatture, incassi, pagamenti."],
  [
    "detra\\w+|dedu\\w+|scaric\\w+",
    "detrarre vuol dire togliere l'IVA pagata da quella da versare; dedurre, togliere la spesa dal reddito su cui si pagano le tasse.",
  ],
  [
    "cespit\\w+|ben[ei] strumental\\w+|ammortament\\w+|ammortizz\\w+",
    "un cespite e un bene che si usa per piu anni, come un furgone; l'ammortamento divide il suo costo tra quegli anni.",
  ],
  ["ebitda", "l'EBITDA e il guadagno prima di ammortamenti, interessi e tasse."],
  ["partit[ae] apert[ae]", "una partita aperta e una fattura non ancora pagata per intero."],
  [
    "riconcili\\w+",
    "riconciliare vuol dire collegare i movimenti della banca alle fatture e ai pagamenti che riguardano.",
  ],
  ["vies", "il VIES e l'elenco delle partite IVA abilitate a comprare e vendere tra Paesi UE."],
  ["codice ateco|ateco", "il codice ATECO dice che attivita fa l'azienda."],
  [
    "(?:codice )?(?:sdi|destinatario|univoco)",
    "il codice destinatario dice allo SDI dove consegnare le fatture elettroniche del cliente.",
  ],
  [
    "regime del margine",
    "con il regime del margine, per i beni usati, l'IVA si calcola solo sulla differenza tra prezzo di vendita e di acquisto.",
  ],
  [
    "iva (?:e )?a credito|credito iva",
    "l'IVA e a credito quando quella pagata sugli acquisti supera quella delle vendite: la differenza si toglie dai versamenti dopo.",
  ],
  ["iva$", "l'IVA e l'imposta che aggiungi al prezzo e versi allo Stato, tolta quella che hai pagato sugli acquisti."],
];

/**
 * Matched against the result of plainText, hence "cos" and "c e" without apostrophes. The g flag
 * lets one replace cut several phrases, as in "spiegami cosa sono i corrispettivi", where both
 * "spiegami" and "cosa sono" go. With that flag, test or exec would carry lastIndex from one call
 * to the next, so keep this pattern for replace.
 */
const asking =
  /^(?:mi (?:spieghi|spiega|dici|dice)|spiegami|dimmi) |\b(?:che )?(?:cosa|cos|che) (?:vuol dire|vogliono dire|significa\w*|e|sono)\b|\b(?:vuol|vogliono) dire\b|\bsignifica\w*\b|\b(?:che )?differenza (?:c e )?(?:tra|fra)\b/g;
/**
 * Each word needs the space after it, so the "l" here can't bite into "lipe". The repetition takes
 * "la parola" as well as no article at all.
 */
const articles = "(?:(?:che|il|lo|la|l|i|gli|le|un|una|sta|sto|questa|questo|parola|termine) )*";
/** More of it asks for something else: "cosa sono le ritenute di gennaio che devo pagare?" */
const mostWords = 6;

/** "Cosa vuol dire imponibile?" */
export function meaningOfTerm({ text, asks }: Reading): string | undefined {
  // Terms turn up in other questions, too: a bare "iva" would fit the last row, so the kind of
  // question has to be settled before the table is tried.
  if (asks !== "meaning") return undefined;
  const term = plainText(text).replace(asking, " ").trim();
  // Articles still count here: "le ritenute di gennaio che devo pagare" is left with seven words
  // and gets no explanation.
  if (term.split(" ").length > mostWords) return undefined;
  // The group around the row's words makes the anchor and the word end hold for each of its
  // alternatives. Only the start is tied down, so "ritenuta d acconto" fits by its first word,
  // while "ritenute di gennaio" is refused, as it asks for certain ones. In "nota di credito" the
  // "di" belongs to the pattern itself and does no harm.
  const found = terms.find(([words]) => new RegExp(`^${articles}(?:${words})\\b(?! (?:di|del|dell|da) )`).test(term));
  return found && `In breve: ${found[1]}`;
}
