/*
 * Supplies the legal texts that users are asked to acknowledge, as complete records with the
 * Italian wording, a short summary and the label of the acknowledgement. Nothing is read from disk
 * or computed: the one function builds the list from literals and spreads the same version and
 * date out of a shared constant into each entry. Because all entries draw on that constant, a new
 * version made for one text counts as a new version of all of them.
 */
import type { LegalDocument } from "../../../shared/contracts";

/** A new text needs a new version: users then accept it again. */
const edition = { version: "1.1.0", generatedAt: "2026-08-10T00:00:00.000Z" };

/**
 * Takes no input and reads no clock, so two calls give lists of equal content. The array and its
 * objects are built anew on each call: a caller may change what it gets without touching the list
 * of the next one. For the same reason a test with === between two calls fails, so code that
 * compares that way, as changedStretch does, would see five different entries where only the
 * objects are new.
 */
export function legalDocuments(): LegalDocument[] {
  // The spread of edition brings in version and generatedAt. A version written after it in an
  // entry would win for that entry alone; one written before it would be overwritten. In content,
  // each piece except the last ends with a space, since + joins them without any. The path is a
  // plain value here: content doesn't come from it, so the two have to be kept in step by hand.
  // Only the "dpa" entry has required set to false, and its own text says that it takes effect
  // once completed and signed.
  return [
    {
      id: "tlr-terms",
      type: "terms",
      title: "Termini d'uso Telvara Nimbra",
      ...edition,
      path: "legal/termini-uso.md",
      required: true,
      summary: "Regola accesso, uso consentito, responsabilita dell'utente e disponibilita del servizio.",
      content:
        "Telvara va usata soltanto con dati che si è autorizzati a trattare e per le aziende collegate al proprio account. " +
        "L'utente custodisce le credenziali, non le comunica ad altri e segnala subito ogni accesso sospetto. " +
        "Prima di emettere fatture, registrare movimenti o versare imposte verifica che i dati inseriti e quelli calcolati siano completi e corretti. " +
        "Il servizio può essere aggiornato per ragioni tecniche, normative o di sicurezza; gli aggiornamenti vanno installati quando sono disponibili. " +
        "Non è consentito copiare il software, aggirarne i controlli o accedere ai dati di aziende per le quali non si è autorizzati.",
      acknowledgementLabel: "Dichiaro di aver letto e accetto i Termini d'uso.",
    },
    {
      id: "tlr-privacy",
      type: "privacy",
      title: "Informativa privacy",
      ...edition,
      path: "legal/privacy.md",
      required: true,
      summary: "Descrive dati trattati, finalita, conservazione, sicurezza e diritti dell'interessato.",
      content:
        "Telvara tratta i dati dell'account (nome, email, ruolo e accessi), le anagrafiche di aziende, clienti e fornitori e i documenti fiscali e contabili che gli utenti inseriscono o importano, per fornire il servizio richiesto. " +
        "Ogni utente raggiunge soltanto i dati delle aziende per le quali è autorizzato, e le operazioni svolte sono registrate per ragioni di sicurezza. " +
        "La telemetria è facoltativa e resta disattivata finché l'utente non la abilita. " +
        "I tempi di conservazione e le modalità per esercitare i diritti dell'interessato sono stabiliti nel contratto applicabile.",
      acknowledgementLabel: "Dichiaro di aver letto l'Informativa privacy.",
    },
    {
      id: "tlr-license",
      type: "license",
      title: "Licenza software",
      ...edition,
      path: "legal/licenza-software.md",
      required: true,
      summary: "Concede un diritto d'uso limitato e vieta copia, rivendita e distribuzione non autorizzata.",
      content:
        "La licenza concede un diritto d'uso personale, limitato e non trasferibile, per la propria attività e per le aziende che si assistono. " +
        "Il software resta di proprietà del titolare dei diritti. " +
        "Non è consentito riprodurlo, rivenderlo, noleggiarlo o distribuirlo a terzi senza autorizzazione scritta. " +
        "Il diritto d'uso cessa alla scadenza del contratto o quando queste condizioni sono violate.",
      acknowledgementLabel: "Accetto le condizioni della Licenza software.",
    },
    {
      id: "tlr-disclaimer",
      type: "disclaimer",
      title: "Limiti contabili, fiscali e di Kelvo",
      ...edition,
      path: "legal/limiti-responsabilita.md",
      required: true,
      summary: "I dati sono gestionali; gli adempimenti e i casi rilevanti richiedono verifica professionale.",
      content:
        "Importi, registri, scadenze e bilanci mostrati da Telvara sono strumenti di lavoro e non sostituiscono i bilanci, le dichiarazioni e le comunicazioni previsti dalla legge. " +
        "Le risposte di Kelvo si basano sui dati presenti in archivio, possono essere incomplete o errate e non sono un parere professionale. " +
        "Prima di un adempimento o di una decisione rilevante occorre la verifica di un professionista abilitato. " +
        "I backup proteggono dalla perdita dei dati, ma non costituiscono conservazione digitale a norma.",
      acknowledgementLabel: "Comprendo i limiti gestionali e la necessita della verifica professionale.",
    },
    {
      id: "tlr-dpa",
      type: "dpa",
      title: "Accordo sul trattamento dei dati",
      ...edition,
      path: "legal/accordo-trattamento-dati.md",
      required: false,
      summary: "Schema operativo per i rapporti nei quali occorre disciplinare il trattamento per conto del cliente.",
      content:
        "Questo schema serve quando dati personali sono trattati per conto del cliente, secondo l'articolo 28 del Regolamento (UE) 2016/679. " +
        "Va completato con le parti, l'oggetto e la durata del trattamento, le categorie di dati e di interessati, le misure di sicurezza e gli eventuali altri responsabili. " +
        "Ha effetto soltanto dopo essere stato compilato e sottoscritto da entrambe le parti.",
      acknowledgementLabel: "Ho preso visione dello schema sul trattamento dei dati.",
    },
  ];
}
