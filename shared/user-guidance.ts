/*
 * Turns a caught failure into the Italian guidance a user reads. The failure is first reduced to
 * its own message, then a lower-case copy of that message is compared with an ordered table of
 * word lists. The rule that fits supplies the title, the action, the code and perhaps a milder
 * severity, while the message itself is passed on. A failure that fits nowhere gets one general
 * answer, so callers need no case of their own for it. Because the table is read from the top,
 * narrow wordings have to stand above broader ones that they contain.
 */
import { messageOf } from "./text";

/** A failure in words that help: what happened, what to do now, and a code to quote when asking for help. */
export interface UserGuidance {
  /**
   * Fixed text of the rule. Two rules may share it, as AUTH_ENDED and AUTH_SESSION do, with
   * different advice below.
   */
  title: string;
  /**
   * The failure's own words in their original case, without technical prefixes. It is never empty:
   * a fixed sentence stands in where the failure says nothing.
   */
  message: string;
  /**
   * Written once for each rule, so it can't name the record or the amount concerned. Several
   * actions therefore lean on the message, as "Correggi il dato indicato" does, and the two have
   * to be shown together.
   */
  action: string;
  /**
   * Comes from the rule and not from the failure. It isn't a unique key: FORM_REQUIRED stands on
   * two rules, one for importing an XML and one for fields left empty.
   */
  code: string;
  /**
   * "blocked" unless the rule that fits says "warning".
   */
  severity: "blocked" | "warning";
}

/**
 * What can be said before a failure is known. The message is left out because it comes from the
 * failure, and the severity is declared anew so that a rule may omit it.
 */
interface Rule extends Omit<UserGuidance, "message" | "severity"> {
  /** The message contains one word of each list; lower case. */
  words: string[][];
  /**
   * Only the milder value can be written here; a rule without it counts as "blocked".
   */
  severity?: "warning";
}

/** The first rule that fits decides. */
const rules: Rule[] = [
  {
    // Before all others: the message quotes what somebody has written.
    code: "SYNC_COLLEAGUE",
    words: [["un collega ha cambiato gli stessi dati", "un collega ha eliminato quello che stavi modificando"]],
    title: "Modificato anche da un collega",
    action: "Quello che hai scritto e ancora qui: salva di nuovo per tenerlo, oppure correggilo prima.",
    severity: "warning",
  },
  {
    // Before the others, too: a session that has ended as well is no reason to make the change again.
    code: "SYNC_UNCONFIRMED",
    words: [["non ha confermato il salvataggio"]],
    title: "Salvataggio da controllare",
    action: "Premi Ricarica dati e cerca quello che hai salvato: ripeti l'operazione solo se manca.",
    severity: "warning",
  },
  {
    code: "SYNC_ARRIVED",
    words: [["di cui il server non aveva dato conferma"]],
    title: "Era gia salvato",
    action: "Chiudi senza salvare: quello che hai scritto e gia in archivio.",
    severity: "warning",
  },
  {
    // The sign-in page says so, where there is nothing to leave.
    code: "AUTH_ENDED",
    words: [["il server ha chiuso la sessione"]],
    title: "Accesso da rinnovare",
    action: "Accedi di nuovo. Se non riesci, chiedi all'amministratore se il tuo account e attivo.",
  },
  {
    code: "SYNC_FILE",
    words: [["nel frattempo e arrivato un altro file"]],
    title: "C'e un altro file da guardare",
    action: "Apri l'allegato che trovi ora nella richiesta, poi giudica quello.",
    severity: "warning",
  },
  {
    code: "DATA_COMPANY",
    words: [["correggi uno dei due", "esiste gia un'azienda"]],
    title: "Dati azienda da correggere",
    action: "Correggi il dato indicato e salva di nuovo: quello che hai scritto e ancora qui.",
  },
  {
    code: "WORK_TAKEN",
    words: [["presa in carico da"]],
    title: "Se ne occupa gia un collega",
    action: "Passa a un'altra attivita, oppure accordati con chi l'ha presa in carico.",
    severity: "warning",
  },
  {
    code: "PEC_MISSING",
    words: [["configura prima la casella pec"]],
    title: "Casella PEC da configurare",
    action:
      "Apri PEC e ricevute e compila Configurazione casella: indirizzo, password e server del tuo gestore. Poi salva e riprova.",
    severity: "warning",
  },
  {
    code: "PEC_UNCONFIRMED",
    words: [["esito incerto"]],
    title: "Invio da verificare",
    action: "Premi Sincronizza inbox in PEC e ricevute: se la ricevuta arriva, il sollecito passa da solo a inviato.",
    severity: "warning",
  },
  {
    // The message quotes what a mail server says of users, passwords and connections.
    code: "PEC_MAILBOX",
    words: [["server di posta", "pec smtp", "pec imap"]],
    title: "Casella PEC da controllare",
    action:
      "Apri PEC e ricevute, correggi in Configurazione casella quello che il messaggio indica e premi Test connessione.",
  },
  {
    code: "AUTH_SESSION",
    words: [
      [
        "sessione scaduta",
        "accesso non effettuato",
        "token scaduto",
        "non autenticato",
        "sessione server non inizializzata",
        "accedi per caricare i dati",
      ],
    ],
    title: "Accesso da rinnovare",
    action: "Esci e accedi nuovamente. I dati gia salvati non vengono cancellati.",
  },
  {
    code: "AUTH_CREDENTIALS",
    words: [["credenziali non valide", "password errata", "account disattivato"]],
    title: "Accesso non riuscito",
    action:
      "Controlla email e password. Se l'account e bloccato, chiedi all'amministratore di riattivarlo o reimpostare la password.",
  },
  {
    code: "AUTH_PERMISSION",
    words: [["permesso insufficiente", "non autorizzato", "accesso negato"]],
    title: "Operazione non consentita",
    action: "Usa un account con il ruolo corretto oppure chiedi all'amministratore di verificare i permessi assegnati.",
  },
  {
    code: "NETWORK_SERVER",
    words: [
      [
        "server non raggiungibile",
        "api non raggiungibile",
        "telvara non raggiungibile",
        "failed to fetch",
        "fetch failed",
        "network",
        "connessione rifiutata",
        "connection refused",
        "timeout",
        "timed out",
        "err_name_not_resolved",
      ],
    ],
    title: "Server momentaneamente non raggiungibile",
    action:
      "Verifica la connessione Internet e premi Ricarica dati. Se il problema continua, attendi qualche minuto e comunica all'assistenza data e ora del tentativo.",
  },
  {
    code: "ACCOUNTING_BALANCE",
    words: [
      ["non bilanciato", "non quadra", "squadratura", "dare", "avere"],
      ["movimento", "scrittura", "prima nota", "differenza", "quadratura", "bilanciat"],
    ],
    title: "Registrazione non quadrata",
    action: "Apri le righe contabili e correggi Dare o Avere finche la differenza e 0,00 euro, quindi salva di nuovo.",
  },
  {
    code: "COMPANY_DATA",
    words: [["dati azienda da completare"]],
    title: "Azienda da completare",
    action:
      "Apri \"Dati azienda\", compila quello che manca e ripeti l'operazione. Se non puoi modificarli, li completa l'amministratore dell'azienda.",
  },
  {
    code: "INVOICE_DATE",
    words: [["la data del documento e futura"]],
    title: "Documento con data futura",
    action: "Non c'e nulla da correggere: emettilo da quel giorno. Se la data e sbagliata, scrivi un nuovo documento.",
    severity: "warning",
  },
  {
    code: "FORM_REQUIRED",
    words: [["incolla un xml"]],
    title: "Dati da completare",
    action: "Scegli il file della fattura, oppure incolla il suo contenuto, e ripeti l'importazione.",
  },
  {
    // What others have written is not for its reader to correct.
    code: "INVOICE_FILE",
    words: [["xml fatturapa "]],
    title: "File non importato",
    action:
      "Scarica di nuovo il file dal portale Fatture e Corrispettivi e importalo. Se il messaggio resta lo stesso, chiedi a chi ha emesso il documento di controllarlo.",
  },
  {
    code: "INVOICE_PARTY",
    words: [["indirizzo cliente", "comune cliente", "cap cliente", "provincia cliente", "nazione cliente"]],
    title: "Cliente o fornitore da completare",
    action:
      'In "Clienti e fornitori" inseriscilo di nuovo con la stessa partita IVA e i dati che mancano, poi ripeti l\'operazione: il documento resta quello.',
  },
  {
    code: "INVOICE_XSD",
    words: [["xsd", "xml fatturapa", "validazione fatturapa", "schema fatturapa"]],
    title: "Documento FatturaPA da correggere",
    action:
      "Una bozza salvata non si modifica: scrivi un nuovo documento con i dati indicati dal controllo e premi Valida. Procedi con l'invio solo quando non restano errori bloccanti.",
  },
  {
    code: "SDI_CONFIGURATION",
    words: [["provider sdi", "canale sdi", "pec autorizzata", "invio automatico bloccato"]],
    title: "Invio SDI non configurato",
    action:
      "Non ripetere l'invio. Scarica l'XML e caricalo sul portale Fatture e Corrispettivi dell'Agenzia, oppure completa il canale in \"Invio SDI\".",
  },
  {
    code: "PERIOD_UNSENT",
    words: [["non chiudibile"], ["da inviare prima allo sdi"]],
    title: "Fatture ancora da inviare",
    action: "Emetti e invia allo SDI le fatture del periodo, registrale in prima nota, poi chiudi di nuovo il periodo.",
  },
  {
    code: "PERIOD_UNPOSTED",
    words: [["non chiudibile"]],
    title: "Fatture ancora da registrare",
    action: 'Registrale in "Prima nota contabile", alla voce "Fatture da registrare", poi chiudi di nuovo il periodo.',
  },
  {
    code: "INVOICE_WORKFLOW",
    words: [
      ["solo una fattura in bozza", "prima dell'invio", "prima della registrazione", "non registrabile", "non_inviata"],
    ],
    title: "Passaggio precedente da completare",
    action:
      "Apri la fattura e completa nell'ordine i controlli indicati: valida, emetti, genera XML e verifica l'esito SDI. Poi ripeti l'operazione.",
  },
  {
    code: "FILE_SIZE",
    words: [
      [
        "allegato troppo grande",
        "file troppo grande",
        "logo azienda troppo grande",
        "logo troppo grande",
        "limite 5 mb",
        "limite 2 mb",
      ],
    ],
    title: "File non accettato",
    action:
      "Riduci o comprimi il file entro il limite indicato e caricalo di nuovo. Per i documenti multipagina puoi dividerlo in piu allegati.",
  },
  {
    code: "STEP_FIRST",
    words: [
      [
        ...["registra", "storna", "stornala", "stornale", "stornali", "genera", "calcola", "completa"],
        ...["conferma", "configura", "collega", "documento", "quietanza f24"],
      ].map((step) => `${step} prima`),
    ],
    title: "Passaggio precedente da completare",
    action: "Completa prima quello che il messaggio indica, poi ripeti l'operazione.",
  },
  {
    code: "ALREADY_DONE",
    words: [
      [
        ...["gia stornat", "gia ritirat", "gia completamente incassata", "risulta gia pagat"],
        ...["risulta gia saldata", "risulta gia incassata", "risulta gia registrata", "esiste gia un'anagrafica"],
      ],
    ],
    title: "Operazione gia registrata",
    action: "Non serve ripeterla: premi Ricarica dati per vedere la situazione aggiornata.",
  },
  {
    code: "FORM_REQUIRED",
    words: [["obbligatori", "obbligatorio", "mancante", "inserisci ", "seleziona ", "indica un", "scrivi una domanda"]],
    title: "Dati da completare",
    action:
      "Compila o correggi il campo indicato e ripeti l'operazione. I campi non validi restano evidenziati nel modulo.",
  },
  {
    code: "FORM_FORMAT",
    words: [
      [
        "non valido",
        "non valida",
        "non e valid",
        "formato errato",
        "deve avere",
        "deve contenere",
        "fuori intervallo",
        "esiste gia ",
        "non puo precedere",
        "non puo essere successiva",
        "supera ",
        "superano ",
        "supererebbero ",
        "non puo superare",
        "non possono superare",
        "compresa tra",
        "comprese tra",
        "maggiore di zero",
        "positivo",
        "negativi",
        "non corretta",
      ],
    ],
    title: "Formato da correggere",
    action: "Controlla il formato richiesto accanto al campo, correggi il valore e salva nuovamente.",
  },
  {
    code: "SYNC_CONFLICT",
    words: [
      [
        "remotesnapshotconflicterror",
        "conflitto",
        "versione piu recente",
        "aggiornato da un'altra postazione",
        "aggiornati da un altro dispositivo",
      ],
    ],
    title: "Dati aggiornati da un'altra postazione",
    action:
      "Premi Ricarica dati, controlla la versione piu recente e ripeti l'operazione. L'azione interrotta non e stata applicata due volte.",
    severity: "warning",
  },
];

/**
 * Kept outside the table and reached only when no rule fits. Its empty list of words is never
 * compared; inside the table it would fit every message, since a condition on no lists is always
 * met, and would hide all the rules below it.
 */
const otherwise: Rule = {
  code: "GENERIC_OPERATION",
  words: [],
  title: "Operazione non completata",
  action:
    "Controlla i dati inseriti e riprova. Se il problema si ripete, apri Sicurezza e backup, annota l'evento piu recente e comunicalo all'assistenza Telvara.",
};

/** The message without what the way to the page has put before it. */
function cleanErrorMessage(failure: unknown): string {
  // Null and undefined become an empty text here, and so end in the fallback sentence below.
  // Without this the user would read the word "undefined" or "null".
  const text = messageOf(failure ?? "");
  // Each pattern is anchored to the start and works on what the one before has left, so a bare
  // "Error:" has to go first for the longer prefixes to be found. "Error: Error invoking remote
  // method 'save': Error: Importo mancante" loses "Error: ", then everything up to "Importo
  // mancante". A prefix left in place would be shown to the user, and the method's name would take
  // part in the search for a rule: one containing "network" would pass for a connection failure.
  const message = text
    .replace(/^Error:\s*/i, "")
    .replace(/^Error invoking remote method (["'])[^"']+\1:\s*(Error:\s*)?/i, "")
    .replace(/^Invoking remote method (["'])[^"']+\1 failed:\s*(Error:\s*)?/i, "")
    .trim();
  // Tests for an empty text and not just for a missing one, so an Error without a message, or with
  // nothing but spaces, is covered too. The sentence contains no word of any rule and therefore
  // leads to GENERIC_OPERATION.
  return message || "Errore non specificato.";
}

/**
 * Depends on nothing but the failure and the table. "Periodo non chiudibile: 2 fatture da inviare
 * prima allo SDI" meets both lists of PERIOD_UNSENT and gets its advice to send the invoices.
 * Without the part about the SDI it misses the second list, and PERIOD_UNPOSTED, which asks for
 * "non chiudibile" alone, answers instead. With those two rules in the opposite order
 * PERIOD_UNSENT could never be chosen.
 */
export function userGuidanceFromError(failure: unknown): UserGuidance {
  // Cleaned before the search, so that rules see only what the failure itself says.
  const message = cleanErrorMessage(failure);
  // A copy for comparing only. The words of the rules are in lower case, so a capital letter in a
  // rule would keep that word from ever being found. Accents and spaces are not evened out and
  // must match as they are written.
  const text = message.toLowerCase();
  // Lists are joined by "and", the words within a list by "or". "Movimento non bilanciato" fits
  // ACCOUNTING_BALANCE because each of its two lists has a word in it, while "Dare 100,00" meets
  // only the first. Words are found anywhere in the text, also inside longer ones: "gia stornat"
  // covers "gia stornato" and "gia stornata", and a very short word would catch unrelated
  // messages.
  const fits = (rule: Rule) => rule.words.every((list) => list.some((word) => text.includes(word)));
  // The position in the table decides, not the number of words that match. "Server di posta:
  // credenziali non valide" would fit AUTH_CREDENTIALS too, but PEC_MAILBOX stands higher, so the
  // user is sent to the mailbox settings and not to the password of the account.
  const { title, action, code, severity = "blocked" } = rules.find(fits) ?? otherwise;
  // Built field by field, so the word lists of the rule don't reach the caller.
  return { title, message, action, code, severity };
}
