/*
 * Finds the sentence that names who does a task when the user's own role may not. Each entry of
 * the table ties a test on the context to guide titles and to one Italian sentence; otherDoer
 * looks up the title first and then asks the test. A title that stands in no entry gives
 * undefined, just as a permitted user does, so a guide is open to everybody until it is listed
 * here.
 */
import type { AiContext } from "../context";
import { worksInStudio } from "../operational/work";
import { hasModule } from "../roles";

interface Doer {
  /**
   * Asked only once the title has matched, so a test may be about one group of guides alone.
   */
  may: (context: AiContext) => boolean;
  /** Who does it, for whoever may not. */
  otherwise: string;
  /** The guides that tell it, by their titles. */
  titles: string[];
}

/** What not everybody may do in the application. */
const doers: Doer[] = [
  {
    may: ({ profile }) => profile === "cliente" || profile === "amministratore",
    otherwise: "Lo fa l'azienda: con il tuo ruolo controlli i documenti, ma non li scrivi. Ecco i passi.",
    titles: [
      "Creare una fattura",
      "Mettere uno sconto in fattura",
      "Far pagare una fattura a rate",
      "Ritenuta e cassa previdenziale in fattura",
      "Ripetere una fattura già fatta",
      "Articoli e servizi",
      "Correggere o togliere una bozza",
      "Correggere una fattura con una nota",
      "Clienti e fornitori",
      "Fatture da e verso l'estero",
      "Fattura scartata",
    ],
  },
  {
    may: (context) => hasModule(context, "sdi"),
    otherwise: "Lo fa l'amministratore dell'azienda: il tuo ruolo non lo permette. Ecco i passi.",
    titles: [
      "Inviare una fattura allo SDI",
      "Inviare a mano il file XML",
      "Configurare il canale",
      "Dati della tua azienda",
    ],
  },
  {
    // What counts is that the context holds security data at all, not what they say.
    may: ({ security }) => security !== undefined,
    otherwise: "Lo fa l'amministratore dell'azienda: il tuo ruolo non apre questa sezione. Ecco i passi.",
    titles: [
      "Creare un backup",
      "Ripristinare i dati",
      "Esportare i dati in chiaro",
      "Backup e conservazione a norma",
      "Accessi falliti e storico",
    ],
  },
  {
    may: (context) => hasModule(context, "pec"),
    otherwise: "La PEC la apre l'azienda: il tuo ruolo non la vede. Ecco i passi.",
    titles: ["Collegare la casella", "Leggere inbox e ricevute", "Mancata consegna di una PEC"],
  },
  {
    // The reverse of the last entry's test: whoever works in the studio gets this sentence for the
    // rules, and everybody else gets the studio's sentence for its tasks.
    may: (context) => !worksInStudio(context),
    otherwise: "Le regole automatiche le tiene l'azienda: il tuo ruolo non le apre. Ecco i passi.",
    titles: ["Creare una regola", "Applicare le regole a una fattura"],
  },
  {
    // Entries go by title, not by the guide's module: "Registrare un incasso o un pagamento" is
    // filed under "banca" among the guides, yet it needs "contabilita" here.
    may: (context) => hasModule(context, "contabilita"),
    otherwise: "Lo fa chi tiene la contabilita, il contabile o lo studio: il tuo ruolo non lo permette. Ecco i passi.",
    titles: [
      "Registrare le fatture",
      "Scrivere una registrazione",
      "Spese e commissioni di banca",
      "Correggere una registrazione",
      "Piano dei conti, causali e centri",
      "Cespiti e ammortamenti",
      "Calcolare la liquidazione IVA",
      "Chiudere un periodo IVA",
      "Registri IVA",
      "Stampare il libro giornale",
      "Aggiungere conti, causali e centri",
      "Registrare un incasso o un pagamento",
    ],
  },
  {
    may: worksInStudio,
    otherwise: "Lo fa lo studio: il tuo ruolo non lo permette. Ecco i passi.",
    titles: [
      "Riconciliare la banca",
      "Chiudere il mese",
      "Report per il cliente",
      "Revisionare documenti",
      "Segnare una scadenza come fatta",
    ],
  },
];

/** Who does what a guide tells, unless the user may do it himself. */
export function otherDoer(title: string, context: AiContext): string | undefined {
  // Titles are compared letter by letter, so a renamed guide that keeps its old name here loses
  // its sentence without any error.
  return doers.find(({ titles, may }) => titles.includes(title) && !may(context))?.otherwise;
}
