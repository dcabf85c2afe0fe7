import type { Invoice, InvoiceCycle, StudioDocumentRequest } from "../../../../shared/contracts";
import { addDaysIso, todayUtc } from "../../../../shared/dates";
import { formatEuro } from "../../../../shared/format";
import { documentName, isToReplace } from "../../../../shared/invoices";
import { ascending, groupBy } from "../../../../shared/lists";
import { exceeds } from "../../../../shared/money";
import { isUrgent } from "../../../../shared/studio";
import { hasAttachment } from "../../common/attachments";
import { invoiceCounterpartyName } from "../../common/counterparties";
import type { AiContext } from "../context";
import { isOverdue, openCards, openF24, openRequests } from "../open-work";
import type { Reading } from "../reading/reading";
import { formatIsoDate } from "../text";
import type { Answer } from "./answer";
import { listOf, sumsOf } from "./invoices";
import { firstOf, missingDataSummary, type OperationalAnswerParts, professionalLine } from "./parts";

// What there is to do: today's work, the board, documents that clients hand in.

/** What waits in a company, named one by one; of a firm's clients the most urgent work. */
export function todayAnswer(_reading: Reading, context: AiContext): Answer {
  const { workItems, companyCount, invoices } = context;
  const queue = workItems.map(({ companyName, title }) => (companyCount > 1 ? `${companyName}: ${title}` : title));
  if (companyCount > 1)
    return { said: `Da fare:${listOf(queue, (one) => one, "altre", 12)}`, parts: todayState(context) };
  const soon = addDaysIso(todayUtc(), 10);
  const issued = invoices.filter(({ cycle, state }) => cycle === "attiva" && state !== "archiviata");
  const nameOf = (invoice: Invoice) => `${documentName(invoice)} (${invoiceCounterpartyName(context, invoice)})`;
  const late = (asked: InvoiceCycle) =>
    sumsOf(
      invoices.filter(({ cycle }) => cycle === asked),
      context,
    ).overdue;
  const lines = [
    ...issued
      .filter(isToReplace)
      .map((invoice) => `correggi e rimanda la fattura ${nameOf(invoice)}, scartata dallo SDI`),
    ...issued
      .filter(({ sdiState }) => sdiState === "non_inviata")
      .map((invoice) => `${invoice.state === "bozza" ? "finisci la bozza" : "invia la fattura"} ${nameOf(invoice)}`),
    ...openF24(context)
      .filter(({ amount, dueDate }) => amount > 0 && dueDate <= soon)
      .map(
        (item) =>
          `paga ${item.title} ${formatEuro(item.amount)}, ${isOverdue(item) ? "scaduto il" : "entro il"} ${formatIsoDate(item.dueDate)}`,
      ),
    ...openRequests(context)
      .filter(({ status }) => status === "richiesta")
      .map(
        ({ title, dueDate }) => `manda allo studio: ${title}${dueDate ? ` entro il ${formatIsoDate(dueDate)}` : ""}`,
      ),
    exceeds(late("attiva"), 0) && `sollecita i clienti: scaduti ${formatEuro(late("attiva"))}`,
    exceeds(late("passiva"), 0) && `paga i fornitori: scaduti ${formatEuro(late("passiva"))}`,
  ].filter((one): one is string => Boolean(one));
  return {
    said: `Da fare: ${lines.length || "niente di aperto"}.${listOf(lines, (one) => one, "altre", 15)}`,
    parts: todayState(context),
  };
}

/** The work queue holds what the user may see, the most urgent first. */
function todayState(context: AiContext): OperationalAnswerParts {
  const { workItems } = context;
  const [first] = workItems;
  if (!first) {
    return {
      situation: "Priorita operative: non risultano attivita aperte nei dati visibili della sessione.",
      missing:
        "Nessuna mancanza operativa e stata rilevata dai controlli disponibili; potrebbero esistere documenti non ancora caricati nell'app.",
      action: "Controlla nuove fatture, scadenze e richieste prima di chiudere la giornata.",
      professional: professionalLine(context, false),
    };
  }
  const top = firstOf(workItems, 4, ({ companyName, title }) => `${companyName}: ${title}`);
  return {
    situation: `Priorita operative: ${workItems.length} attivita visibili. In ordine: ${top}.`,
    missing: missingDataSummary(context),
    action: `${first.actionLabel} per ${first.companyName}, poi passa alla priorita successiva.`,
    professional: professionalLine(context, workItems.some(isUrgent)),
  };
}

export function kanbanAnswer(context: AiContext): OperationalAnswerParts {
  const open = openCards(context);
  const overdue = open.filter(isOverdue);
  const unassigned = open.filter(({ assignee, assignedUserId }) => assignee === "nessuno" && !assignedUserId);
  return {
    situation: `${open.length} schede Kanban aperte, ${overdue.length} scadute e ${unassigned.length} non assegnate.`,
    missing:
      open.length > 0
        ? "Le schede senza scadenza, responsabile o collegamento al documento riducono la tracciabilita del lavoro."
        : "Non risultano attivita aperte nella bacheca visibile.",
    action: overdue[0]
      ? `Apri '${overdue[0].title}', assegna un responsabile e aggiorna stato e scadenza.`
      : unassigned[0]
        ? `Assegna '${unassigned[0].title}' al responsabile corretto.`
        : "Crea o aggiorna le schede solo per attivita concrete e verificabili.",
    professional: professionalLine(context, overdue.some(isUrgent)),
  };
}

/** What a client is asked for, or what the firm waits for. */
export function requestsAnswer(_reading: Reading, context: AiContext): Answer {
  const asked = openRequests(context)
    .filter(({ status }) => status === "richiesta")
    .sort(ascending(({ dueDate }) => dueDate ?? "9999"));
  const arrived = openRequests(context).filter(({ status }) => status !== "richiesta" && status !== "respinta");
  const text = ({ title, dueDate, companyId }: StudioDocumentRequest) => {
    const client = context.companyCount > 1 ? `${context.companies.get(companyId)?.ragioneSociale}: ` : "";
    const due = dueDate ? ` entro il ${formatIsoDate(dueDate)}${isOverdue({ dueDate }) ? ", in ritardo" : ""}` : "";
    return `${client}${title}${due}`;
  };
  return {
    said: `Documenti chiesti dallo studio: ${asked.length === 0 ? "nessuno in attesa" : `${asked.length}${listOf(asked, text, "altri", 10)}`}${arrived.length > 0 ? `\nGia arrivati: ${arrived.map(({ title }) => title).join("; ")}.` : ""}`,
    parts: requestsState(context),
  };
}

/** A text to copy for each client that still owes documents. Nothing is sent. */
export function requestReminder(_reading: Reading, context: AiContext): Answer {
  const asked = openRequests(context).filter(({ status }) => status === "richiesta");
  if (asked.length === 0) return { text: "Lo studio non aspetta documenti: non c'e niente da sollecitare." };
  const texts = [...groupBy(asked, ({ companyId }) => companyId)].map(([companyId, requests]) => {
    const lines = requests.toSorted(ascending(({ dueDate }) => dueDate ?? "9999")).map(({ title, dueDate }) => {
      const due = dueDate && `${isOverdue({ dueDate }) ? "era atteso" : "serve"} entro il ${formatIsoDate(dueDate)}`;
      return `- ${[title, due].filter(Boolean).join(", ")}`;
    });
    const name = context.companies.get(companyId)?.ragioneSociale ?? context.companyName;
    return [`Per ${name}:`, "Buongiorno,", "ci servono ancora questi documenti:", ...lines, "Grazie"].join("\n");
  });
  return { text: ["Testo da copiare, non ho inviato nulla.", ...texts].join("\n") };
}

function requestsState(context: AiContext): OperationalAnswerParts {
  const open = openRequests(context);
  const uploaded = open.filter(({ status }) => status === "caricata" || status === "in_verifica");
  const awaited = open.filter(({ status }) => status === "richiesta");
  return {
    situation: `${open.length} richieste cliente aperte: ${awaited.length} in attesa e ${uploaded.length} caricate o in verifica.`,
    missing:
      firstOf(open, 4, ({ title, status }) => `${title} (${status})`) ||
      "Non risultano richieste aperte nel perimetro visibile.",
    action: uploaded[0]
      ? `Verifica l'allegato di '${uploaded[0].title}' e chiudi o respingi con una motivazione.`
      : awaited[0]
        ? `Sollecita '${awaited[0].title}' e conferma la scadenza.`
        : "Controlla il fascicolo e crea una richiesta solo se manca un documento necessario.",
    professional: professionalLine(context, open.some(isUrgent)),
  };
}

export function missingDocumentsAnswer(context: AiContext): OperationalAnswerParts {
  const requests = openRequests(context).filter((request) => !hasAttachment(request));
  const cashDocuments = context.cashDocuments.filter((document) => !hasAttachment(document));
  const total = requests.length + cashDocuments.length;
  if (total === 0) {
    return {
      situation: "Non risultano documenti mancanti nei controlli visibili.",
      missing: "Il controllo non puo rilevare documenti mai censiti o conservati fuori dall'app.",
      action: "Verifica il fascicolo del periodo e archivia solo documenti gia controllati.",
      professional: professionalLine(context, false),
    };
  }
  const missing = [
    ...requests.slice(0, 3).map(({ title }) => title),
    ...cashDocuments.slice(0, 3).map(({ type, subjectName }) => `${type}: ${subjectName}`),
  ];
  return {
    situation: `${total} elementi richiedono documentazione: ${requests.length} richieste cliente e ${cashDocuments.length} documenti di cassa/F24/banca senza allegato.`,
    missing: missing.join("; "),
    action: requests[0]
      ? `Apri la richiesta '${requests[0].title}' e carica o sollecita il documento.`
      : `Apri '${cashDocuments[0]!.description}' e collega l'allegato originale.`,
    professional: professionalLine(context, true),
  };
}
