/*
 * Carries out what a professional decides about a case, a deadline or a document under review.
 * Most decisions end as a note sent through the bridge, whose content carries a marker with the id
 * of what it settles, and the form is closed only after the command has succeeded. Cases that need
 * a real step, such as a payment or an invoice to be sent, lead to the view where it is done and
 * write no note. Restoring works backwards, by taking markers out of the notes that hold them.
 */
import type { ProfessionalCase, ProfessionalNote } from "../../shared/contracts";
import { addDaysIso, todayUtc } from "../../shared/dates";
import { formatDate } from "../../shared/format";
import { isKanbanClosed, isOpenDeadline, noteMarker, withoutMarkers } from "../../shared/studio";
import { closeSentence } from "../../shared/text";
import { defaultAssigneeForCompany } from "../records/labels";
import { recordById } from "../records/records";
import { appState } from "../records/state";
import { telvara } from "../shell/bridge";
import { openEntityDetail } from "../shell/detail";
import { closeSaved } from "../shell/forms";
import { loadAppData, loadNews } from "../shell/loader";
import { caseKind, findProfessionalCase } from "./cases";
import { openViewForClient } from "./client-choice";
import { placeOfPayment } from "./f24";
import { judgementsOf, markersOf } from "./judgements";

// How a professional settles what the studio has found. What he has dealt with is closed by a note that names it.

type Note = Pick<ProfessionalNote, "companyId" | "category" | "title" | "content">;

/**
 * The visibility is fixed to the studio here, so callers choose only the status and the notice.
 * `note` is spread last, but its type has neither of those two fields and so cannot be meant to
 * replace them.
 */
async function leaveNote(note: Note, status: ProfessionalNote["status"], notice: string): Promise<void> {
  await telvara.command("studio.upsertNote", { visibility: "studio", status, ...note });
  await closeSaved(notice);
}

// Cases

function requireCase(id: string): ProfessionalCase {
  // Throws before anything is written, so a button left from an older drawing cannot leave a note
  // on a case that is gone.
  const found = findProfessionalCase(id);
  if (!found) throw new Error("Caso professionale non trovato.");
  return found;
}

/**
 * The marker goes last, after the text for the reader. Without it `restoreProfessionalCase` would
 * have nothing to remove from the note.
 */
function noteOn({ id, companyId, source }: ProfessionalCase, title: string, content: string): Note {
  return {
    companyId,
    category: source === "deadline" ? "fiscale" : "contabile",
    title,
    content: `${content} ${noteMarker("case", id)}`,
  };
}

export async function validateProfessionalCase(id: string): Promise<void> {
  const found = requireCase(id);
  // Leaves before the note is built: a case with `endsBy` is not marked as validated by this
  // button.
  if (found.endsBy) return openStep(found);
  const { title, reason, impact } = found;
  const content = `Caso validato dal professionista. Motivo: ${closeSentence(reason)} Impatto: ${closeSentence(impact)}`;
  await leaveNote(noteOn(found, `Validazione: ${title}`, content), "chiusa", `Caso validato: ${title}.`);
}

/** An invoice is sent or written again, a tax is paid: no word does that. */
async function openStep({ id, source, companyId, entityId, cycle, actionRequired }: ProfessionalCase): Promise<void> {
  // Cash cases and deadlines share this way. A known entity is passed as the one to complete;
  // otherwise the payment is looked up by the id without its prefix, so "deadline:abc" is asked
  // for as "abc". An id without that prefix is passed as it is.
  if (source !== "invoice") {
    const place = entityId ? { complete: entityId } : placeOfPayment(id.replace(/^deadline:/, ""));
    return openViewForClient("cash", { companyId, ...place });
  }
  // Any cycle but "passiva", a missing one included, opens the active invoices.
  await openViewForClient("invoices", {
    companyId,
    invoiceId: entityId,
    cycle: cycle === "passiva" ? "passive" : "active",
  });
  if (actionRequired === "invio") {
    appState.error =
      "Completa prima l'invio SDI della fattura: il caso verra chiuso quando non risultera piu non_inviata.";
    return;
  }
  // The refused invoice says who writes its replacement, and has the button for it.
  await loadAppData({ sync: false, silent: true, whole: true });
  // Opened only after the full load has been awaited, so that the detail is drawn from the data
  // just fetched.
  openEntityDetail("invoice-document", entityId ?? "");
}

export async function dismissProfessionalCase(id: string): Promise<void> {
  const found = requireCase(id);
  const content = `Caso segnato come non rilevante dal professionista. Motivo originario: ${closeSentence(found.reason)}`;
  const note = noteOn(found, `Non rilevante: ${found.title}`, content);
  await leaveNote(note, "chiusa", `Caso non rilevante: ${found.title}.`);
}

/** What was judged too quickly waits for its professional again, and the note says so. */
export async function restoreProfessionalCase(id: string): Promise<void> {
  // The notes are rewritten one after the other, and the view is closed once, after the last. If a
  // command fails, the notes before it stay changed and the loop stops.
  for (const note of judgementsOf(id)) {
    const { id: noteId, companyId, category, visibility, status } = note;
    // One note may have closed several deadlines.
    const content = markersOf(id).reduce((text, marker) => text.replace(marker, "").trim(), note.content);
    // True only when no marker is left. If a note closed deadlines A and B and only A is restored,
    // B's marker remains: the text still differs from its stripped form, so title and wording stay
    // and B stays settled by it. Once B is taken out too, the note is titled as restored.
    const isRestored = withoutMarkers({ content }) === content;
    // The note's own id goes along, with its category, visibility and status as they were; only
    // the title and content may change.
    await telvara.command("studio.upsertNote", {
      id: noteId,
      companyId,
      category,
      visibility,
      status,
      title: isRestored ? `Ripristinato - ${note.title}` : note.title,
      content: isRestored ? `${content} Il caso e stato poi rimesso tra quelli da gestire.` : content,
    });
  }
  await closeSaved("Caso di nuovo da gestire.");
}

/** The case stays where it is. */
export async function noteProfessionalCase(id: string): Promise<void> {
  const found = requireCase(id);
  const content = `Da valutare: ${closeSentence(found.reason)} Impatto stimato: ${closeSentence(found.impact)}`;
  const note = noteOn(found, `Nota controllo: ${found.title}`, content);
  // Overrides what `noteOn` chose: a note on a cash case would be "contabile", but here it is
  // filed under "documentale".
  const category = found.source === "cash" ? "documentale" : note.category;
  await leaveNote({ ...note, category }, "aperta", "Nota salvata nel fascicolo del cliente.");
}

/** Asks the client for what is missing, once: whoever asks again is led to what still waits. */
export async function requestProfessionalCaseDocument(id: string): Promise<void> {
  // Must come before the case is read, since the checks for an earlier request below rely on
  // `documentRequestId` and the cards in the state.
  await loadNews();
  const found = requireCase(id);
  if (found.documentRequestId) return openEntityDetail("document-request", found.documentRequestId);
  const { companyId, source, priority, dueDate, reason, entityId = "" } = found;
  const title = `Documento richiesto: ${found.title}`;
  // The title is compared whole, so the same wording must be used here and in the card created
  // below, and the "documenti" tag must stay on that card. A card without a linked entity counts
  // as "", which matches the default of `entityId`. Closed cards do not count: after one is
  // closed, the document can be asked for again.
  const isAsked = appState.kanbanCards.some(
    (card) =>
      card.companyId === companyId &&
      !isKanbanClosed(card.status) &&
      card.tags.includes("documenti") &&
      card.title === title &&
      (card.linkedEntityId ?? "") === entityId,
  );
  if (isAsked) return openViewForClient("tasks", { companyId });

  // ISO dates compare correctly as text. If today is 10 March, a due date of 3 March becomes 17
  // March, while 10 March or later is kept, and a missing date stays missing.
  await telvara.command("kanban.upsertCard", {
    companyId,
    title,
    description: `Serve integrazione per il caso: ${reason}`,
    status: "todo",
    priority,
    assignee: "cliente",
    visibility: "cliente_studio",
    // What is overdue already leaves the client a week.
    dueDate: dueDate && dueDate < todayUtc() ? addDaysIso(todayUtc(), 7) : dueDate,
    tags: ["commercialista", "documenti", caseKind(found).toLowerCase()],
    assignedUserId: defaultAssigneeForCompany(companyId),
    linkedEntityType: source === "invoice" || source === "cash" ? source : "none",
    linkedEntityId: entityId,
  });
  // This note is written for the client to read and stays open. It carries no marker, so it does
  // not settle the case.
  await telvara.command("studio.upsertNote", {
    companyId,
    category: "documentale",
    visibility: "cliente",
    status: "aperta",
    title: `Richiesta documenti: ${found.title}`,
    content: `Per completare la verifica serve integrazione: ${reason}`,
  });
  await closeSaved(`Documento richiesto a ${found.companyName}: la richiesta e nella bacheca delle attivita.`);
}

// Deadlines and reviews

export async function completeStudioDeadline(id: string): Promise<void> {
  const deadline = recordById(appState.studioDeadlines, id);
  if (!deadline) throw new Error("Scadenza studio non trovata.");
  // Already settled: closes without a notice and without a second note for the same deadline.
  if (!isOpenDeadline(deadline)) return closeSaved(undefined);
  const { companyId, title, detail, dueDate } = deadline;
  // Uses the same kind of marker as the backlog's confirmation, so a deadline is named alike
  // whether it is completed singly or with others.
  const note: Note = {
    companyId,
    category: "fiscale",
    title: `Completata scadenza: ${title}`,
    content: `Scadenza verificata e completata dal professionista. Dettaglio: ${closeSentence(detail)} Scadenza: ${formatDate(dueDate)}. ${noteMarker("studio-deadline", id)}`,
  };
  await leaveNote(note, "chiusa", `Scadenza completata: ${title}.`);
}

export async function completeStudioReview(id: string): Promise<void> {
  const review = recordById(appState.studioReviewDocuments, id);
  if (!review) throw new Error("Documento studio non trovato.");
  if (review.isVerified) return closeSaved(undefined);
  const { companyId, title, documentType, reason } = review;
  // The cast lets any document type be looked up. Types outside the two listed give undefined and
  // fall back to "contabile" below.
  const categories = { iva: "fiscale", anagrafica: "documentale" } as Record<string, ProfessionalNote["category"]>;
  const note: Note = {
    companyId,
    category: categories[documentType] ?? "contabile",
    title: `Verificato documento: ${title}`,
    content: `Documento verificato dal professionista. Motivo originario: ${closeSentence(reason)} ${noteMarker("studio-review", id)}`,
  };
  await leaveNote(note, "chiusa", `Documento verificato: ${title}.`);
}
