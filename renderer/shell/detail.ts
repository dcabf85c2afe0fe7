import type { DetailKind } from "../records/names";
import { appState, ifLoaded } from "../records/state";
import { html, type Markup, nothing } from "../ui/html";
import { renderExportPathDetail } from "./modals";
import { type Detail, registry } from "./registry";

/** Shows a title and a body in the detail modal. */
export function showDetail({ title, body, layout }: Detail): void {
  // What takes the place of something else is read from its beginning.
  if (title !== appState.detailTitle) document.getElementById("modal-content")?.scrollTo(0, 0);
  appState.detailTitle = title;
  appState.detailHtml = body;
  appState.detailLayout = layout;
  appState.detailRecord = undefined;
  appState.activeModal = "detail";
}

/** Whether an area shows records of this kind: a link to one is drawn only then. */
export function canOpenDetail(kind: DetailKind): boolean {
  return kind in registry.details;
}

/** Shows a record in the detail modal; a record that is no longer loaded opens nothing. */
export function openEntityDetail(kind: DetailKind, id: string): void {
  const detail = registry.details[kind]?.(id);
  if (!detail) return;
  // What was said before would be read as a word on this record.
  if (appState.detailRecord?.id !== id) appState.notice = undefined;
  showDetail(detail);
  appState.detailRecord = { kind, id };
}

/** The record is drawn anew each time, so that a list in it is sorted and turned like any other. */
export function renderDetail(): Markup {
  const { detailRecord: record, detailHtml = nothing } = appState;
  const detail = record && ifLoaded(() => registry.details[record.kind]?.(record.id));
  return detail?.body ?? detailHtml;
}

/** After a load: the open detail tells of its record as it is now. */
export function refreshDetail(): void {
  const { activeModal, detailRecord } = appState;
  if (activeModal === "detail" && detailRecord) openEntityDetail(detailRecord.kind, detailRecord.id);
}

interface Export {
  title: string;
  /** How much was exported, for example "12 righe esportate". */
  content: string;
  note: string;
  path: string;
}

/** Tells what an export holds, and where it is. */
export function showExport({ title, content, note, path }: Export): void {
  showDetail({
    title,
    body: html`<p><strong>${content}</strong><br>${note}</p>${renderExportPathDetail(path)}`,
  });
}
