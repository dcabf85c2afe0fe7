import { expect, test } from "vitest";
import { userGuidanceFromError } from "../../shared/user-guidance";

test.each([
  ["Sessione scaduta o accesso non effettuato. Esci e accedi nuovamente.", "AUTH_SESSION"],
  ["Credenziali non valide.", "AUTH_CREDENTIALS"],
  ["Il server di posta non accetta utente o password. PEC IMAP NO: credenziali non valide", "PEC_MAILBOX"],
  ["Configura prima la casella PEC.", "PEC_MISSING"],
  ["Accesso negato ai dati di un'altra azienda.", "AUTH_PERMISSION"],
  ["API Telvara non raggiungibile (503).", "NETWORK_SERVER"],
  ["API Telvara non raggiungibile: timeout connessione.", "NETWORK_SERVER"],
  ["fetch failed", "NETWORK_SERVER"],
  ["Movimento non bilanciato: dare 100, avere 90.", "ACCOUNTING_BALANCE"],
  ["La scrittura non quadra: Dare 100,00 €, Avere 90,00 €.", "ACCOUNTING_BALANCE"],
  ["Validazione XSD FatturaPA fallita: manca un campo.", "INVOICE_XSD"],
  ["Validazione FatturaPA fallita: Indirizzo cliente obbligatorio per FatturaPA.", "INVOICE_PARTY"],
  ["XML FatturaPA non importabile: il totale del documento (1.100,00 €) non coincide con righe e IVA.", "INVOICE_FILE"],
  ["Validazione FatturaPA fallita: La data del documento e futura: puoi emetterlo dal 2/1/2027.", "INVOICE_DATE"],
  ["Dati azienda da completare prima di emettere. Inserisci l'IBAN aziendale.", "COMPANY_DATA"],
  ["Configura prima il provider SDI automatico.", "SDI_CONFIGURATION"],
  ["Solo una fattura in bozza o validata puo essere emessa.", "INVOICE_WORKFLOW"],
  ["Allegato troppo grande: limite 5 MB.", "FILE_SIZE"],
  ["Seleziona il conto banca o cassa movimentato.", "FORM_REQUIRED"],
  ["Incolla un XML FatturaPA da importare.", "FORM_REQUIRED"],
  ["Periodo di chiusura non valido.", "FORM_FORMAT"],
  ["L'importo supera quanto resta da pagare (100,00 €).", "FORM_FORMAT"],
  ["Registra prima la fattura in contabilita, poi rileva l'incasso o il pagamento.", "STEP_FIRST"],
  ["Documento gia stornato.", "ALREADY_DONE"],
  ["Esiste gia un'anagrafica con questa partita IVA.", "ALREADY_DONE"],
  ["La password deve contenere almeno 12 caratteri.", "FORM_FORMAT"],
  ["Il record invoices/1 e stato aggiornato da un'altra postazione.", "SYNC_CONFLICT"],
  ['Un collega ha cambiato gli stessi dati mentre scrivevi. Titolo: "Sessione scaduta".', "SYNC_COLLEAGUE"],
  ["Il server ha chiuso la sessione. Token scaduto.", "AUTH_ENDED"],
  ["Il server ha chiuso la sessione. Il server non ha confermato il salvataggio.", "SYNC_UNCONFIRMED"],
  ["La modifica di cui il server non aveva dato conferma risulta salvata: non ripeterla.", "SYNC_ARRIVED"],
  ["Nel frattempo e arrivato un altro file: il documento non e stato giudicato.", "SYNC_FILE"],
  ["Scheda presa in carico da Bruno Serra. L'assegnazione e bloccata.", "WORK_TAKEN"],
  ["Qualcosa si e rotto mandando il documento.", "GENERIC_OPERATION"],
])("%s gives %s", (message, code) => {
  expect(userGuidanceFromError(new Error(message))).toMatchObject({ message, code });
});

test("the user reads the sentence alone, without what the way to the page has put before it", () => {
  const carried = `Error invoking remote method 'tlr:command': Error: Fattura non trovata.`;
  expect(userGuidanceFromError(new Error(carried)).message).toBe("Fattura non trovata.");
  expect(userGuidanceFromError(undefined).message).toBe("Errore non specificato.");
});
