/*
 * Lists professional notes, shows one in detail and saves new ones. The list receives its rows
 * from the caller, whereas the detail looks its note up in `appState`, so the `data-id` written on
 * a row is what leads from one to the other. The text of a note passes through `withoutMarkers`
 * before it is shown. The form is read by field name on submission, so the names in
 * `renderNoteForm` and `submitStudioNote` have to agree.
 */
import type { ProfessionalNote } from "../../shared/contracts";
import { formatDateTime } from "../../shared/format";
import { withoutMarkers } from "../../shared/studio";
import { namedCompanies } from "../records/access";
import { companyDisplayName } from "../records/labels";
import { recordById } from "../records/records";
import { appState } from "../records/state";
import { telvara } from "../shell/bridge";
import { closeSaved, typedTexts } from "../shell/forms";
import { list } from "../shell/lists";
import type { Detail } from "../shell/registry";
import {
  type Column,
  closeButton,
  facts,
  field,
  formFoot,
  options,
  pill,
  renderInfoField,
  twoLines,
} from "../ui/components";
import { escapeHtmlWithBreaks, html, type Markup } from "../ui/html";
import { studioClient } from "./perimeter";

// Decisions, requests and reminders that professionals keep with a client.

const categories: Record<ProfessionalNote["category"], string> = {
  fiscale: "Fiscale",
  contabile: "Contabile",
  gestionale: "Gestionale",
  documentale: "Documentale",
};

const visibilities: Record<ProfessionalNote["visibility"], string> = {
  studio: "Solo studio",
  cliente: "Visibile al cliente",
};

export function renderNoteList(id: string, notes: ProfessionalNote[], empty: Markup): Markup {
  // With one client chosen its name is already known, so this column is left out; otherwise it
  // comes first.
  const client: Column<ProfessionalNote> = {
    title: "Cliente",
    cell: ({ companyId }) => companyDisplayName(companyId),
    order: ({ companyId }) => companyDisplayName(companyId),
  };
  return list({
    id,
    label: "Note professionali",
    columns: studioClient() ? columns : [client, ...columns],
    rows: notes,
    key: (note) => note.id,
    opens: (note) => html`data-detail="professional-note" data-id="${note.id}"`,
    empty,
  });
}

/**
 * `renderNoteList` refers to this constant above its declaration, which works because the function
 * body runs later. Calling it while this module is still loading would throw.
 */
const columns: Column<ProfessionalNote>[] = [
  {
    title: "Nota",
    cell: (note) => twoLines(note.title, withoutMarkers(note)),
    order: ({ title }) => title,
    wide: true,
  },
  {
    title: "Categoria",
    kind: "fit",
    cell: ({ category, visibility }) => twoLines(categories[category], visibilities[visibility]),
    // Sorts by the stored key, not by the label shown.
    order: ({ category }) => category,
  },
  {
    title: "Scritta",
    kind: "fit",
    cell: ({ createdAt, authorName }) => twoLines(formatDateTime(createdAt), authorName),
    // Sorts by the raw timestamp, since a formatted date need not sort in order of time.
    order: ({ createdAt }) => createdAt,
  },
  {
    title: "Stato",
    kind: "fit",
    // Any status but `aperta` is shown in green.
    cell: ({ status }) => pill(status === "aperta" ? "amber" : "green", status),
    order: ({ status }) => status,
  },
];

export function renderNote(id: string): Detail | undefined {
  const note = recordById(appState.professionalNotes, id);
  // The id may match none of the loaded notes; then there is no detail to show.
  if (!note) return undefined;
  return {
    title: note.title,
    body: html`
      ${facts(html`
        ${renderInfoField("Cliente", companyDisplayName(note.companyId))}
        ${renderInfoField("Categoria", categories[note.category])}
        ${renderInfoField("Visibilita", visibilities[note.visibility])}
        ${renderInfoField("Scritta", `${formatDateTime(note.createdAt)} da ${note.authorName}`)}
        ${renderInfoField("Stato", note.status)}`)}
      <p>${escapeHtmlWithBreaks(withoutMarkers(note))}</p>`,
  };
}

// A new note

export function renderNoteForm(): Markup {
  const companies = namedCompanies();
  return html`
    <form id="studio-note" class="form" data-form="studio-note">
      <div class="fields">
        ${field(
          { label: "Cliente", whole: true },
          html`<select name="companyId" required>${options(companies, studioClient()?.id)}</select>`,
        )}
        ${field({ label: "Categoria" }, html`<select name="category">${options(categories, "fiscale")}</select>`)}
        ${field({ label: "Visibilita" }, html`<select name="visibility">${options(visibilities, "studio")}</select>`)}
        ${field(
          { label: "Titolo", whole: true },
          html`<input name="title" required autofocus placeholder="Titolo nota">`,
        )}
        ${field(
          { label: "Nota", whole: true },
          html`<textarea name="content" rows="5" required placeholder="Decisione presa, controllo da eseguire o informazione da chiedere"></textarea>`,
        )}
      </div>
      ${formFoot("Salva nota", closeButton("Annulla"))}
    </form>`;
}

export async function submitStudioNote(form: HTMLFormElement): Promise<void> {
  const text = typedTexts(form);
  // A new note is sent as `aperta`, so `judgementsOf`, which reads notes with status `chiusa`,
  // does not count it yet. No id is sent with it.
  await telvara.command("studio.upsertNote", {
    companyId: text("companyId"),
    category: text("category") as ProfessionalNote["category"],
    visibility: text("visibility") as ProfessionalNote["visibility"],
    status: "aperta",
    title: text("title"),
    content: text("content"),
  });
  // Reached once the command has resolved; if it rejects, the error goes to the caller and no
  // message of success appears.
  await closeSaved("Nota salvata nel fascicolo del cliente.");
}
