/*
 * Answers a question about one area of the application by saying how things stand there, what is
 * missing and what to do next. A table maps a module to a function that reads its counts and
 * amounts from the context; access is checked before that function runs. The common frame then
 * adds the opening sentence, the profile's introduction and the reminder of a professional check.
 * The balance goes to its own analysis, and automation rules have a text of their own. A module
 * without any of these gives undefined.
 */
import type { AreaModule, KnowledgeModule } from "../../../../shared/contracts";
import { formatEuro } from "../../../../shared/format";
import { isUndelivered } from "../../../../shared/invoices";
import { roundMoney } from "../../../../shared/money";
import { closeSentence } from "../../../../shared/text";
import { journalSides } from "../../accounting/journal";
import type { AiContext } from "../context";
import { linesOf, type OperationalAnswerParts, unavailableModule } from "../everyday/frame";
import { issuedInvoices } from "../figures";
import { isOverdue, openBankItems, openCards, openDeadlines, openF24, openRequests, unprovenF24 } from "../open-work";
import { hasModule, profileIntroLine } from "../roles";
import { conciseAnswer } from "../text";
import { createBalanceAnalysisAnswer } from "./balance";

/**
 * A reading returns its parts as unfinished text, and linesOf turns them into lines. The type is
 * partial on purpose: a module without an entry simply has no reading.
 */
const readings: { [Module in KnowledgeModule]?: (context: AiContext) => OperationalAnswerParts } = {
  fatture: ({ invoices }) => {
    // Archived received invoices are left out of the count, while the issued ones follow the
    // filter of issuedInvoices.
    const received = invoices.filter(({ cycle, state }) => cycle === "passiva" && state !== "archiviata");
    return {
      situation: `sono visibili ${issuedInvoices(invoices).length} documenti attivi e ${received.length} passivi.`,
      missing:
        "controparte, tipo, date, righe, IVA, pagamento, stato XML/SDI e collegamento contabile del documento da controllare.",
      action: "indica numero o controparte della fattura e il controllo desiderato; analizzerò solo quel documento.",
    };
  },
  sdi: ({ invoices, sdiLogs }) => {
    // Both figures below start from the issued invoices. They are filtered independently and
    // neither is subtracted from the other, so they should not be added together.
    const issued = issuedInvoices(invoices);
    const rejected = issued.filter(({ sdiState }) => sdiState === "scartata");
    return {
      situation: `${issued.filter(isUndelivered).length} documenti hanno il ciclo SDI aperto e ${rejected.length} risultano scartati.`,
      missing: `una ricevuta o un log aggiornato che confermi l'esito; i log visibili sono ${sdiLogs.length}.`,
      action: "apri prima gli scarti, poi le code meno recenti, senza duplicare numero o documento.",
    };
  },
  pec: ({ pecMessages }) => {
    // Two states call for action, messages still to be read and those marked for attention. The
    // total quoted beside them includes the other messages too.
    const waiting = pecMessages.filter(({ status }) => status === "attenzione" || status === "da_leggere");
    return {
      situation: `sono visibili ${pecMessages.length} messaggi PEC; ${waiting.length} richiedono lettura o collegamento.`,
      missing:
        "la conferma che ogni ricevuta appartenga al messaggio e al documento giusti; password e credenziali non sono raggiungibili dalla chat.",
      action:
        "controlla prima mancate consegne e scarti, poi collega accettazione e consegna al documento di riferimento.",
    };
  },
  // Separates forms still open from those already paid but lacking a receipt, because the second
  // group needs a document and not a payment.
  f24: (context) => ({
    situation: `risultano ${openF24(context).length} F24 aperti e ${unprovenF24(context).length} pagati senza quietanza collegata.`,
    missing: "modello, codice tributo, periodo, importo, scadenza e prova dell'addebito devono coincidere.",
    action: "lavora prima quelli scaduti o bloccati e chiudi solo dopo aver allegato la quietanza.",
  }),
  // The open items are set against the length of the whole reconciliation list, so 3 open out of
  // 40 reads as a share of the work.
  banca: (context) => ({
    situation: `${openBankItems(context).length} elementi bancari non risultano riconciliati su ${context.bankReconciliation.length} disponibili.`,
    missing: "data valuta, importo, controparte, estratto conto e collegamento a fattura o prima nota.",
    action:
      "abbina solo corrispondenze verificabili; pagamenti cumulativi e differenze richiedono un controllo manuale.",
  }),
  "prima-nota": ({ movements }) => {
    // The difference keeps its sign: Dare 900 and Avere 1000 show -100, which tells the side that
    // is short. It is rounded because subtracting decimals leaves residues, as 0.3 - 0.1 gives
    // 0.19999999999999998.
    const { debit, credit } = journalSides(movements);
    return {
      situation: `${movements.length} movimenti, Dare ${formatEuro(debit)}, Avere ${formatEuro(credit)}, differenza ${formatEuro(roundMoney(debit - credit))}.`,
      missing: "la sola quadratura non dimostra competenza, correttezza dei conti o presenza dei documenti.",
      action: "individua il movimento o il periodo da controllare e verifica causale, conti, allegato e collegamenti.",
    };
  },
  // Gives the estimate and the number of register rows and settlements, without comparing them;
  // the action asks the user to reconcile first.
  iva: ({ kpis, vatRegisters, vatLiquidations }) => ({
    situation: `IVA stimata ${formatEuro(kpis.vatPayable)}, ${vatRegisters.length} righe registro e ${vatLiquidations.length} liquidazioni visibili.`,
    missing: "documenti completi, note di variazione, detraibilita, credito precedente e operazioni particolari.",
    action: "chiudi i documenti da registrare, riconcilia registri e prima nota, poi prepara la liquidazione.",
  }),
  // Takes nothing from the context: the answer lists the data needed for the calculation and
  // quotes no amount.
  ravvedimento: () => ({
    situation: "il ravvedimento è una simulazione fino alla validazione del presupposto e dei dati della violazione.",
    missing:
      "tributo, codice, periodo, prima scadenza, data di pagamento, importo, versamenti precedenti e atti ricevuti.",
    action:
      "completa questi dati, calcola separatamente tributo, sanzione e interessi e sottoponi il risultato al professionista.",
  }),
  kanban: (context) => {
    // Overdue cards are counted among the open ones, which is what "di cui" promises; a closed
    // card past its date is not included.
    const open = openCards(context);
    return {
      situation: `${open.length} schede aperte, di cui ${open.filter(isOverdue).length} scadute.`,
      missing:
        "ogni scheda dovrebbe avere responsabile, scadenza, visibilita, checklist ed eventuale documento collegato.",
      action: "assegna le schede scadute e completa prima quelle legate a invii o pagamenti.",
    };
  },
  // The figures cover the companies in view taken together, so the text asks for a client to be
  // chosen before any precise analysis.
  studio: (context) => ({
    situation: `per ${context.companyCount} aziende risultano ${context.reviewDocuments.length} revisioni, ${openDeadlines(context).length} scadenze aperte e ${openRequests(context).length} richieste documentali.`,
    missing:
      "la scelta del cliente, quando serve un'analisi contabile o fiscale precisa; i dati di aziende diverse non vengono mai mescolati.",
    action: "ordina la coda per rischio e scadenza, assegna il responsabile e conserva l'evidenza del controllo.",
  }),
  // Revision is compared with undefined and not tested for truth, so revision 0 is still shown.
  // This reading sets its own professional note, which replaces the general one.
  core: ({ core }) => ({
    situation: `collegamento Core ${core.connected ? "attivo" : "non confermato"}${core.revision === undefined ? "" : `, revisione ${core.revision}`}.`,
    missing: "la chat non espone code tecniche, credenziali o dettagli infrastrutturali non autorizzati.",
    action: "il Super Admin deve controllare coda, retry, servizi e integrità nel pannello Core.",
    professional: "necessaria solo se il problema tecnico ha effetti su invii, registrazioni o scadenze fiscali.",
  }),
  sicurezza: ({ security }) => {
    // Security data may be absent from the context. The optional chain then stops before filter(),
    // the list becomes empty, and the answer reports no backup date and 0 visible failures.
    const failures = security?.recentEvents.filter(({ status }) => status === "failure") ?? [];
    return {
      situation: `ultimo backup ${security?.settings.lastBackupAt ?? "non disponibile"}; eventi falliti visibili ${failures.length}.`,
      missing:
        "un backup e affidabile solo se esiste, e integro e il ripristino e stato provato; non sostituisce la conservazione a norma.",
      action: "controlla data, integrita e una prova di ripristino; segnala al Super Admin gli accessi anomali.",
    };
  },
};

/** Whoever may not see an area is told so, not that it is empty. */
const areas: { [Module in KnowledgeModule]?: [AreaModule, title: string] } = {
  "prima-nota": ["contabilita", "prima nota"],
  f24: ["cash", "F24"],
  banca: ["cash", "banca e riconciliazione"],
  pec: ["pec", "PEC"],
};

function readingOf(module: KnowledgeModule, context: AiContext): OperationalAnswerParts | undefined {
  // Modules not listed in areas leave both names undefined and go straight to their reading.
  const [area, title] = areas[module] ?? [];
  // Access comes first, so that a closed area does not produce counts of zero. The title can be
  // asserted because area and title come from the same pair: if one is there, so is the other.
  return area && !hasModule(context, area) ? unavailableModule(title!, context) : readings[module]?.(context);
}

/**
 * Starts in lower case because it follows a label such as "Verifica professionale:". Readings and
 * the automation text share it.
 */
const checkRequired = "richiesta prima di invii, versamenti, registrazioni definitive o chiusure fiscali.";

/** What is said about the area that a question speaks of; nothing for an area without an answer of its own. */
export function createKnowledgeModuleAnswer(
  module: KnowledgeModule | undefined,
  context: AiContext,
): string | undefined {
  // Leaves before the common frame, since the balance analysis has its own heading and closing
  // limits.
  if (module === "bilancio") return createBalanceAnalysisAnswer(context);
  // An undefined module passes through as undefined. "automazioni" has no entry in the table and
  // gives no reading either, so its lines are chosen by name just below.
  const reading = module && readingOf(module, context);
  // The general note comes before the spread, so a reading that has its own professional text
  // wins, as the Core one does. A reading that set the key to undefined would also override it, so
  // the key must be left out to keep the default.
  const lines =
    module === "automazioni"
      ? automationLines(context)
      : reading && linesOf({ professional: checkRequired, ...reading }, context);
  // No lines means that the area has no answer here; returning before the frame avoids an
  // introduction with nothing after it.
  if (!lines) return undefined;
  return conciseAnswer([
    closeSentence(`Sulla base dei dati disponibili nella sessione corrente per ${context.companyName}`),
    profileIntroLine(context),
    ...lines,
  ]);
}

/** How rules classify documents by themselves. */
function automationLines({ profile }: AiContext): string[] {
  // Describes how the rules work without reading rules or documents, so the text is the same for
  // every company. The profile alters one line: a "cliente" is told to pass doubtful cases on, the
  // others which cases to look at themselves.
  return [
    "Le regole automatiche classificano le righe dei documenti in base a elementi verificabili come articolo, fornitore, descrizione e parole chiave.",
    "Possono proporre conto contabile, centro di costo o ricavo e commessa; la percentuale di confidenza indica quanto e forte la corrispondenza, senza certificarne la correttezza contabile o fiscale.",
    "Cosa manca per applicare una regola: un criterio riconoscibile, un conto presente nel piano dei conti, l'eventuale centro o commessa e la priorita della regola rispetto alle altre.",
    "La prossima azione consigliata e: apri le regole automatiche, prova la regola sul documento, controlla il suggerimento e confermalo prima della registrazione definitiva.",
    profile === "cliente"
      ? "Per il cliente la regola riduce l'inserimento manuale; una classificazione dubbia deve essere inviata al contabile o commercialista."
      : "Per contabile e commercialista la regola e un supporto ripetibile: eccezioni, operazioni nuove e bassa confidenza richiedono revisione.",
    `Verifica professionale: ${checkRequired}`,
  ];
}
