/*
 * Turns the codes of logged events into Italian text. A table gives each area a label and the
 * wording of its actions, and eventLabel looks up both halves of a code such as "vat.closePeriod"
 * in it. eventMessage works on the free text of an event instead, where it swaps a pair of status
 * codes for the column names of the board. The two functions don't call each other and change no
 * state, so their order doesn't matter. A code without an entry still gives readable output: the
 * area's label, the bare area code, or the message as it was.
 */
import { kanbanStatuses } from "../records/labels";

// What the log calls by the names of requests, in the words of those who read it.

const done: Record<string, [area: string, actions: Record<string, string>]> = {
  auth: [
    "Accesso",
    { login: "accesso", logout: "uscita", changePassword: "password cambiata", firstPasswordFile: "prima password" },
  ],
  user: [
    "Utenti",
    {
      upsert: "utente salvato",
      delete: "utente eliminato",
      resetPassword: "password reimpostata",
      setActive: "accesso attivato o sospeso",
    },
  ],
  legal: ["Documenti legali", { accept: "accettati" }],
  company: ["Dati azienda", { upsert: "salvati" }],
  customer: ["Anagrafiche", { create: "cliente o fornitore salvato", changed: "dati cambiati" }],
  product: ["Articoli", { upsert: "articolo salvato" }],
  invoice: [
    "Fatture",
    {
      create: "bozza salvata",
      validate: "controllo",
      issue: "emessa",
      generateXml: "XML generato",
      exportXml: "XML esportato",
      exportPdf: "PDF esportato",
      sendSdi: "invio allo SDI",
      recordOutcome: "esito SDI registrato",
      importXml: "XML attivo importato",
      importPassiveXml: "XML passivo importato",
      linkNote: "nota collegata",
      postAccounting: "registrata in contabilita",
      setDeductibleVat: "IVA detraibile indicata",
      withdraw: "ritirata",
    },
  ],
  classification: ["Regole automatiche", { upsertRule: "regola salvata", applyInvoice: "applicate a una fattura" }],
  sdi: ["Canale SDI", { updateProvider: "impostazioni salvate" }],
  pec: [
    "PEC",
    {
      updateSettings: "casella salvata",
      testConnection: "prova di connessione",
      syncMessages: "messaggi sincronizzati",
    },
  ],
  reminder: ["Solleciti", { create: "sollecito" }],
  conservation: [
    "Conservazione",
    {
      updateSettings: "impostazioni salvate",
      testConnection: "prova di connessione",
      submitInvoice: "fattura versata",
    },
  ],
  accounting: [
    "Contabilita",
    {
      createMovement: "registrazione",
      updateMovement: "registrazione modificata",
      reverseMovement: "registrazione stornata",
      settleInvoice: "incasso o pagamento",
      upsertCause: "causale salvata",
      upsertCostCenter: "centro salvato",
      upsertDeductibilityRule: "regola di deducibilita salvata",
      upsertFixedAsset: "cespite salvato",
      postDepreciation: "ammortamento registrato",
      exportJournal: "libro giornale esportato",
      exportJournalPdf: "libro giornale esportato",
      exportLedger: "mastrino esportato",
    },
  ],
  cash: [
    "Spese, F24 e banca",
    { createDocument: "documento salvato", reverseDocument: "documento stornato", completeF24: "F24 completato" },
  ],
  management: ["Costi e ricavi", { upsertItem: "voce salvata", saveBudget: "budget salvato" }],
  vat: [
    "IVA",
    {
      generateLiquidation: "liquidazione calcolata",
      closeLiquidation: "periodo chiuso",
      closePeriod: "periodo chiuso",
      reopenLiquidation: "periodo riaperto",
      reopenPeriod: "periodo riaperto",
      exportRegisters: "registri esportati",
      exportRegistersPdf: "registri esportati",
    },
  ],
  ravvedimento: ["Ravvedimento", { createF24: "F24 preparato", exportPdf: "calcolo esportato" }],
  balance: ["Bilancio", { saveClosing: "chiusura salvata", exportReport: "bilancio esportato" }],
  studio: [
    "Studio",
    {
      recordAudit: "area di lavoro",
      clientSelected: "cliente aperto",
      clientCleared: "cliente chiuso",
      areaOpened: "area aperta",
      upsertNote: "nota salvata",
      noteCreated: "nota creata",
      noteUpdated: "nota modificata",
      upsertDeadline: "scadenza salvata",
      deadlineCreated: "scadenza creata",
      deadlineUpdated: "scadenza modificata",
      updateDeadlineStatus: "stato di una scadenza",
      deadlineStatusChanged: "stato di una scadenza",
      followSince: "inizio delle scadenze",
      followedSince: "inizio delle scadenze",
      upsertDocumentRequest: "richiesta documenti salvata",
      documentRequestCreated: "documento richiesto",
      documentRequestUpdated: "richiesta documenti modificata",
      updateDocumentRequestStatus: "stato di una richiesta documenti",
      documentRequestStatusChanged: "stato di una richiesta documenti",
      generateClosureChecklist: "checklist di chiusura generata",
      updateClosureTaskStatus: "controllo di chiusura",
      closureTaskStatusChanged: "controllo di chiusura",
      finalizeClosure: "periodo chiuso",
      reopenClosure: "periodo riaperto",
      acknowledgeNormativeRadar: "segnalazione valutata",
      normativeRadarStatusChanged: "segnalazione valutata",
      exportClientReport: "report cliente generato",
      confirmF24Payment: "pagamento F24 confermato",
      f24PaymentConfirmed: "pagamento F24 confermato",
      confirmReconciliation: "movimento riconciliato",
      confirmReconciliationBatch: "movimenti riconciliati",
      reconciliationConfirmed: "movimento riconciliato",
    },
  ],
  kanban: [
    "Attivita",
    {
      upsertCard: "attivita salvata",
      ticketCreated: "attivita creata",
      ticketUpdated: "attivita modificata",
      moveCard: "attivita spostata",
      ticketStatusChanged: "stato cambiato",
      takeCard: "presa in carico",
      ticketTaken: "presa in carico",
      deleteCard: "attivita eliminata",
      ticketDeleted: "attivita eliminata",
    },
  ],
  support: [
    "Assistenza",
    {
      createTicket: "richiesta aperta",
      createPreloginTicket: "richiesta prima dell'accesso",
      updateTicket: "richiesta aggiornata",
      addMessage: "messaggio",
      markRead: "messaggi letti",
      toggleChecklist: "controllo spuntato",
      requestAccess: "accesso ai dati richiesto",
      updateAccessGrant: "accesso ai dati deciso",
    },
  ],
  ai: ["Kelvo", { ask: "domanda", clear: "conversazione cancellata" }],
  security: [
    "Sicurezza",
    { updateSettings: "impostazioni salvate", createBackup: "backup creato", exportData: "dati esportati" },
  ],
  app: ["Aggiornamenti", { checkUpdates: "ricerca", installUpdate: "installazione" }],
  file: ["File", { openExport: "aperto", showExportInFolder: "mostrato nella cartella" }],
};

/** "kanban.ticketTaken" is "Attivita: presa in carico". */
export function eventLabel(action: string): string {
  // Only the first two parts count: "vat.closePeriod" gives "vat" and "closePeriod", and anything
  // after a second dot is dropped. A code without a dot leaves the name empty, which matches no
  // action, so "vat" alone ends up as "IVA".
  const [area = "", name = ""] = action.split(".");
  // An area that the table lacks stands in as its own label, with no actions to find.
  // "other.thing" therefore comes out as "other", without the name of its action. A new area needs
  // an entry above before the log shows more than its code.
  const [label, actions] = done[area] ?? [area, {}];
  // A known area with an unknown action falls back to the label alone, so "vat.other" reads "IVA"
  // while "vat.closePeriod" reads "IVA: periodo chiuso". Several codes share one wording, as
  // closeLiquidation and closePeriod do, so a label can't be turned back into its code and
  // shouldn't serve as a key.
  return actions[name] ? `${label}: ${actions[name]}` : label;
}

/**
 * The wider type lets any word found in a message be looked up. A word that is no status gives
 * undefined, which eventMessage tests for before it uses the name. This is the same table under
 * another type, so the log follows its wording.
 */
const statuses: Record<string, string> = kanbanStatuses;

/** "ATT-2026-1: todo -> taken." names the columns of the board. */
export function eventMessage(message: string): string {
  return message.replace(/\b(\w+) -> (\w+)\b/, (codes, from: string, to: string) =>
    statuses[from] && statuses[to] ? `da ${statuses[from]} a ${statuses[to]}` : codes,
  );
}
