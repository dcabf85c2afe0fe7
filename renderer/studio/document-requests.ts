/*
 * Takes a document request from its creation through the upload to the verdict. Creation and
 * upload both send studio.upsertDocumentRequest, the upload with the id of a request already in
 * the state, and the verdict goes by studio.updateDocumentRequestStatus. An upload sets the status
 * to caricata; the buttons then lead to respinta or verificata, and from verificata to archiviata.
 * Lists and details are drawn from appState.studioDocumentRequests. The proposed due date and the
 * preselected client come from the perimeter that is chosen in the Studio.
 */
import type {
  DocumentRequestCategory,
  DocumentRequestStatus,
  Priority,
  StudioDocumentRequest,
} from "../../shared/contracts";
import { addDaysIso, dateIso, dateOrLast, latest, localToday, todayUtc } from "../../shared/dates";
import { formatDate, formatDateTime } from "../../shared/format";
import { isDocumentSettled, requestedDocumentTitle } from "../../shared/studio";
import { hasPermissionCode, namedCompanies } from "../records/access";
import { cardOfRequest } from "../records/active-client";
import {
  activeCompanyUsers,
  companyDisplayName,
  defaultAssigneeForCompany,
  priorityChoices,
  priorityLabel,
  visibilityNames,
} from "../records/labels";
import { recordById } from "../records/records";
import { appState } from "../records/state";
import { telvara } from "../shell/bridge";
import { attachmentLabel, readAttachment, renderAttachmentLink } from "../shell/files";
import { closeSaved, showSaved, typedTexts } from "../shell/forms";
import { list } from "../shell/lists";
import { loadAppData } from "../shell/loader";
import type { Detail } from "../shell/registry";
import {
  ask,
  type Column,
  chosen,
  closeButton,
  facts,
  field,
  formFoot,
  options,
  pill,
  renderInfoField,
  type Tone,
  twoLines,
  WrongField,
} from "../ui/components";
import { type Content, html, type Markup } from "../ui/html";
import { clientColumn } from "./links";
import { openStudioDeadlines, studioClient, studioPeriod } from "./perimeter";

// Documents that the firm asks its clients for: asked for, handed in, judged, filed.

const categories: Record<DocumentRequestCategory, string> = {
  fatture: "Fatture",
  banca: "Banca",
  f24: "F24",
  iva: "IVA",
  contratti: "Contratti",
  bilancio: "Bilancio",
  anagrafica: "Anagrafica",
  paghe: "Paghe",
  inps: "INPS",
  redditi: "Redditi",
  altro: "Altro",
};

const statuses: Record<DocumentRequestStatus, { label: string; tone: Tone }> = {
  richiesta: { label: "da richiedere", tone: "amber" },
  caricata: { label: "caricato", tone: "blue" },
  in_verifica: { label: "da verificare", tone: "blue" },
  respinta: { label: "da correggere", tone: "red" },
  verificata: { label: "verificato", tone: "green" },
  archiviata: { label: "archiviato", tone: "green" },
};

function renderStatus({ status }: StudioDocumentRequest): Markup {
  // A status that the table does not know at run time is drawn like archiviata, because
  // destructuring undefined would throw.
  const { label, tone } = statuses[status] ?? statuses.archiviata;
  return pill(tone, label);
}

/** When the document came to its end, else when it arrived or is due. */
function stepOf({ completedAt, uploadedAt, dueDate }: StudioDocumentRequest): [day: string, step: string] {
  // The first date found decides, the latest stage first. A request due on 2026-03-10 and uploaded
  // on 2026-03-12 shows its upload, so it is no longer called overdue once a file has come.
  if (completedAt) return [formatDate(completedAt), "verificato"];
  if (uploadedAt) return [formatDate(uploadedAt), "caricato"];
  // A request due today still reads "entro"; it turns to "scaduta" the day after. Without a date
  // there is a dash, which renderDocumentRequest leaves out of its text.
  return dueDate ? [formatDate(dueDate), dueDate < todayUtc() ? "scaduta" : "entro"] : ["-", "senza scadenza"];
}

/**
 * Status and category are ordered by their stored codes, not by the labels on screen: caricata and
 * richiesta are compared, not "caricato" and "da richiedere".
 */
const columns: Column<StudioDocumentRequest>[] = [
  { title: "Stato", kind: "fit", cell: renderStatus, order: ({ status }) => status },
  {
    title: "Documento",
    // The || also replaces an empty description, which ?? would let through as a blank line.
    cell: ({ title, description }) => twoLines(title, description || "Nessun dettaglio."),
    order: ({ title }) => title,
  },
  {
    title: "Categoria",
    cell: (request) =>
      twoLines(categories[request.category] ?? categories.altro, attachmentLabel(request) ?? "Nessun file allegato"),
    order: ({ category }) => category,
  },
  {
    title: "Data",
    kind: "fit",
    cell: (request) => twoLines(...stepOf(request)),
    // The order follows the due date even where the cell shows an upload or a completion, so the
    // days on screen need not run in sequence.
    order: ({ dueDate }) => dateOrLast(dueDate),
  },
];

export function renderDocumentRequestList(id: string, requests: StudioDocumentRequest[], empty: Markup): Markup {
  return list({
    id,
    label: "Richieste documenti",
    columns: [...clientColumn<StudioDocumentRequest>(), ...columns],
    rows: requests,
    key: ({ id }) => id,
    // Searches all requests of the state, so one that has left the rows handed in can still be
    // found by its id.
    settledAs: ({ id }) => recordById(appState.studioDocumentRequests, id),
    opens: (request) => html`data-detail="document-request" data-id="${request.id}"`,
    empty,
  });
}

// One request

export function renderDocumentRequest(id: string): Detail | undefined {
  const request = recordById(appState.studioDocumentRequests, id);
  if (!request) return undefined;
  const [day, step] = stepOf(request);
  // The detail puts the step before the day, the reverse of the list, and gives the step alone
  // when the request has neither a due date nor an upload.
  const due = request.dueDate || request.uploadedAt ? `${step} ${day}` : step;
  // Looked up by company, request id and document title; where no card is found, the line "Inviato
  // con" is omitted.
  const card = cardOfRequest(request.companyId, id, requestedDocumentTitle(request));
  return {
    title: request.title,
    body: html`
      <p>${renderStatus(request)}</p>
      ${facts(html`
        ${renderInfoField("Cliente", companyDisplayName(request.companyId))}
        ${renderInfoField("Categoria", categories[request.category] ?? categories.altro)}
        ${renderInfoField("Priorita", priorityLabel(request.priority))}
        ${renderInfoField("Tempi", due)}
        ${renderInfoField("Richiesto da", `${request.requestedByName} - ${formatDateTime(request.createdAt)}`)}
        ${renderInfoField("Allegato", renderAttachmentLink(request))}
        ${card && renderInfoField("Inviato con", html`<button type="button" class="link-button" data-detail="kanban-card" data-id="${card.id}">Scheda ${card.code}</button>`)}
        ${request.responseNote && renderInfoField("Nota", request.responseNote)}`)}
      <p>${request.description || "Nessun dettaglio."}</p>
      ${!isDocumentSettled(request.status) && renderUpload(request)}
      ${renderJudgement(request)}`,
  };
}

function renderUpload({ id }: StudioDocumentRequest): Markup {
  // The hidden requestId is the only link to the request. submitDocumentRequestUpload takes
  // everything else from the state, so the form need not repeat it.
  return html`
    <section>
      <form id="upload-${id}" class="form" data-form="studio-request-upload">
        <input type="hidden" name="requestId" value="${id}">
        <div class="fields">
          ${field({ label: "File" }, html`<input type="file" name="attachmentFile">`)}
          ${field({ label: "Nota" }, html`<input name="responseNote" placeholder="Nota ricezione documento">`)}
        </div>
        <footer class="form-foot"><button class="button">Carica nel fascicolo</button></footer>
      </form>
    </section>`;
}

/** What the professional says of a document, once there is one. Each button names the file that stands above it. */
function renderJudgement({ id, fileId, status, attachmentName, attachmentDataUrl }: StudioDocumentRequest): Content {
  // A name or the data alone is enough to count as a document. Without either, or without the
  // permission, there is no verdict to give and no footer.
  if (!(attachmentName || attachmentDataUrl) || !hasPermissionCode("accounting:manage")) return undefined;
  const judge = (verdict: DocumentRequestStatus, label: string, look = "") => html`
    <button type="button" class="button ${look}" data-action="studio-request-status" data-id="${id}" data-file="${fileId}" data-status="${verdict}">${label}</button>`;
  // Rejection is offered whatever the status, even after a verification. Archiving appears only
  // from verificata, so it cannot be chosen here before the document has been verified.
  return html`
    <footer class="form-foot">
      ${judge("respinta", "Respinta")}
      ${!isDocumentSettled(status) && judge("verificata", "Verifica documento", "primary")}
      ${status === "verificata" && judge("archiviata", "Archivia", "primary")}
    </footer>`;
}

/**
 * Holds a message only for the verdicts that the buttons offer. With another status judgeDocument
 * would hand undefined to closeSaved.
 */
const judged: { [Status in DocumentRequestStatus]?: string } = {
  verificata: "Documento verificato.",
  archiviata: "Documento archiviato nel fascicolo del cliente.",
  respinta: "Documento respinto: il cliente trova il motivo nella richiesta.",
};

/** A rejected document tells its client why. Where another file has arrived, it is shown, and nothing is judged. */
export async function judgeDocument(requestId: string, status: DocumentRequestStatus, fileId = ""): Promise<void> {
  // Stays undefined for every verdict but a rejection, so no note goes along with a verification
  // or an archiving.
  let responseNote: string | undefined;
  if (status === "respinta") {
    responseNote = await ask({
      question: "Motivo del respingimento da comunicare al cliente?",
      label: "Motivo",
      value: recordById(appState.studioDocumentRequests, requestId)?.responseNote,
      yes: "Respingi",
    });
    // The two empty answers differ: undefined means that the dialog was left, and ends quietly,
    // while an empty text means a rejection without a reason, and is an error.
    if (responseNote === undefined) return;
    if (!responseNote) throw new Error("Indica al cliente il motivo del respingimento.");
  }
  try {
    await telvara.command("studio.updateDocumentRequestStatus", { requestId, status, responseNote, fileId });
  } catch (failure) {
    // The data are loaded again before the failure is passed on, so the screen is up to date when
    // the message appears. Without the rethrow the caller would take the verdict as given.
    await loadAppData({ silent: true });
    throw failure;
  }
  await closeSaved(judged[status]);
}

export async function submitDocumentRequestUpload(form: HTMLFormElement): Promise<void> {
  const text = typedTexts(form);
  // The request is read from the state at the moment of sending, so it may be gone since the form
  // was drawn; then nothing is uploaded.
  const request = recordById(appState.studioDocumentRequests, text("requestId"));
  if (!request) throw new Error("Richiesta documento non trovata.");
  const attachment = await readAttachment(form);
  // The file input is not marked as required, so this check is what stops an upload without a
  // file. It names the input, so that the error belongs to a field.
  if (!attachment.attachmentDataUrl) {
    throw new WrongField("Seleziona un file da caricare nel fascicolo.", "attachmentFile");
  }
  // All these fields are sent again as the state holds them, so the command differs from the
  // stored request only in status, note and attachment. An empty note keeps the former one, which
  // after a rejection may be the reason given to the client. A field added to requests has to be
  // added here as well if an upload is to carry it.
  const { id, companyId, title, description, category, priority, dueDate, assignedUserId, visibility } = request;
  await telvara.command("studio.upsertDocumentRequest", {
    id,
    companyId,
    title,
    description,
    category,
    priority,
    dueDate,
    assignedUserId,
    visibility,
    linkedEntityType: request.linkedEntityType,
    linkedEntityId: request.linkedEntityId,
    status: "caricata",
    responseNote: text("responseNote") || request.responseNote,
    ...attachment,
  });
  await loadAppData();
  showSaved(form);
  appState.notice = "Documento caricato nel fascicolo: ora puo essere verificato.";
}

// A new request

/**
 * The end of the month that the documents have reached, but never less than a week from today: unless VAT falls due
 * before, which needs them the day before.
 */
function proposedDueDate(): string {
  const today = localToday();
  const [year, month] = studioPeriod().split("-").map(Number) as [number, number];
  // Day 0 of the following month is the last day of the month itself. With period 2026-03 and
  // today 2026-03-10, the month's end 2026-03-31 beats 2026-03-17; with today 2026-03-28, the week
  // wins and gives 2026-04-04. The list is never empty, hence the assertion.
  const usual = latest([dateIso(year, month + 1, 0), addDaysIso(today, 7)])!;
  // The first match is taken, not the smallest date, so the result rests on the order in which
  // openStudioDeadlines gives them. VAT deadlines already past are skipped.
  const nextVat = openStudioDeadlines().find(({ type, dueDate }) => type === "iva" && dueDate >= today);
  if (!nextVat || nextVat.dueDate > usual) return usual;
  // VAT due on 2026-03-16 proposes 2026-03-15. If it falls due today, the day before would lie in
  // the past and below the minimum of the input, so today is proposed.
  return latest([today, addDaysIso(nextVat.dueDate, -1)])!;
}

export function renderDocumentRequestForm(): Markup {
  // The form has two shapes. With a client, the company is a hidden input, the title takes the
  // focus and an assignee can be chosen. Without one, the choice of client takes the focus and the
  // assignee field is left out, since its users depend on the company.
  const client = studioClient();
  return html`
    <form id="document-request" class="form" data-form="studio-document-request">
      <p class="muted">La richiesta resta collegata al cliente fino alla verifica.</p>
      <div class="fields">
        ${client ? html`<input type="hidden" name="companyId" value="${client.id}">` : renderClientField()}
        ${field({ label: "Documento", whole: true }, html`<input name="title" required ${client && "autofocus"} placeholder="Documento da richiedere">`)}
        ${field({ label: "Categoria" }, html`<select name="category">${options(categories, "fatture")}</select>`)}
        ${field(
          { label: "Priorita" },
          html`<select name="priority">${options(priorityChoices("high", "critical", "medium", "low"), "high")}</select>`,
        )}
        ${field({ label: "Scadenza" }, html`<input type="date" name="dueDate" min="${localToday()}" value="${proposedDueDate()}">`)}
        ${client && renderAssigneeField(client.id)}
        ${field({ label: "Visibilita" }, html`<select name="visibility">${options(visibilityNames, "cliente_studio")}</select>`)}
        ${field({ label: "Allegato", width: client ? undefined : "wide" }, html`<input type="file" name="attachmentFile">`)}
        ${field(
          { label: "Dettaglio", whole: true },
          html`<textarea name="description" placeholder="Cosa deve inviare il cliente e per quale periodo"></textarea>`,
        )}
      </div>
      ${formFoot("Crea richiesta", closeButton("Annulla"))}
    </form>`;
}

function renderClientField(): Markup {
  const clients = namedCompanies();
  // The empty entry is selected at first and the select is required, so the browser asks for a
  // real choice before it submits.
  const choice = html`<select name="companyId" required autofocus>${options([["", "Seleziona il cliente"], ...clients], "")}</select>`;
  return field({ label: "Cliente", whole: true }, choice);
}

function renderAssigneeField(companyId: string): Markup {
  const users = activeCompanyUsers(companyId).map(({ id, fullName }): [string, string] => [id, fullName]);
  // The empty value stands for no choice; submitDocumentRequest then puts the default assignee of
  // the company in its place.
  const choice = html`<select name="assignedUserId">${options([["", "Assegna al referente"], ...users], "")}</select>`;
  return field({ label: "Assegnata a" }, choice);
}

export async function submitDocumentRequest(form: HTMLFormElement): Promise<void> {
  const text = typedTexts(form);
  const attachment = await readAttachment(form);
  const companyId = text("companyId");
  // Repeats on submit what the select demands, and also covers a form whose hidden companyId is
  // empty.
  if (!companyId) throw new WrongField("Seleziona il cliente prima di creare una richiesta documenti.", "companyId");
  // No id is sent, unlike in the upload. Category and visibility fall back to "altro" and
  // "cliente_studio" when the typed value is not a usable choice, and an empty date becomes
  // undefined instead of an empty string. The status is richiesta even if a file comes along.
  await telvara.command("studio.upsertDocumentRequest", {
    companyId,
    title: text("title"),
    description: text("description"),
    category: chosen(categories, text("category")) ?? "altro",
    status: "richiesta",
    priority: text("priority") as Priority,
    dueDate: text("dueDate") || undefined,
    assignedUserId: text("assignedUserId") || defaultAssigneeForCompany(companyId),
    visibility: chosen(visibilityNames, text("visibility")) ?? "cliente_studio",
    linkedEntityType: "none",
    ...attachment,
  });
  // Set only after the command has succeeded, so that the list of requests is the one selected
  // when the form closes; a failure leaves the former choice.
  appState.studioDocumentList = "requests";
  await closeSaved(`${companyDisplayName(companyId)}: documento richiesto.`);
}
