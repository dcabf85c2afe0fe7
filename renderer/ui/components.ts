import { type Content, html, type Markup } from "./html";
import { type IconName, icon } from "./icons";

// The parts that screens are made of. Buttons, notices and grids are plain markup with the classes of the style sheet:
// "button", "button primary" (one on each view), "button small", "icon-button", "link-button", "actions" for a row of
// them, "notice" with "success", "warning" or "danger", "grid" and "stack" for panels.

/** Red blocks, amber asks for attention, green is in order, blue informs. */
export type Tone = "red" | "amber" | "green" | "blue";

export function pill(tone: Tone, text: string): Markup {
  return html`<span class="pill ${tone}">${text}</span>`;
}

interface Panel {
  /** Needed where the panel can come and go beside others. */
  id?: string;
  title: string;
  description?: string;
  /** Buttons and marks at the right of the title. */
  tools?: Content;
  /** What a click anywhere on the panel does, as attributes. */
  opens?: Markup | false;
  /** Filters, tabs, tables and pagination reach the panel's edges; wrap other content in `panelBody`. */
  content: Content;
}

export function panel({ id, title, description, tools, opens, content }: Panel): Markup {
  return html`
    <section class="panel" ${id && html`id="${id}"`} aria-label="${title}" ${opens}>
      <header class="panel-head">
        <div><h2>${title}</h2>${description && html`<p>${description}</p>`}</div>
        ${tools && html`<div class="actions">${tools}</div>`}
      </header>
      ${content}
    </section>`;
}

export function panelBody(content: Content): Markup {
  return html`<div class="panel-body stack">${content}</div>`;
}

/** Says what is missing and how to get it: the action is a button. */
export function emptyState({ title, text, action }: { title: string; text: string; action?: Content }): Markup {
  return html`<div class="empty">${icon("inbox")}<strong>${title}</strong><p>${text}</p>${action}</div>`;
}

export interface Column<Row> {
  title: string;
  cell: (row: Row) => Content;
  /**
   * "fit": as wide as its content, for dates, codes and marks. "amount": the same, at the right. Without a kind the
   * column shares what is left, and cuts what is too long; the full text shows when the pointer rests on it.
   */
  kind?: "fit" | "amount";
}

export interface Table<Row> {
  /** What the table lists, for those who cannot see it. */
  label: string;
  columns: Column<Row>[];
  rows: readonly Row[];
  key: (row: Row) => string;
  /** What a click on the row does, as attributes: html`data-detail="movement" data-id="${row.id}"`. */
  opens?: (row: Row) => Markup;
  /** The keyboard reaches a button in the row that does the same or more, and not the row itself as well. */
  hasButton?: boolean;
  selected?: (row: Row) => boolean;
  /** Stands in place of the table when there is no row. */
  empty: Markup;
}

function tableCell<Row>({ cell, kind }: Column<Row>, row: Row): Markup {
  const content = cell(row);
  const cut = !kind && typeof content === "string" && content;
  return html`<td class="${kind}" ${cut && html`title="${cut}"`}>${content}</td>`;
}

/** A cell that says two things: the main one, and beneath it what goes with it. */
export function twoLines(main: Content, note: Content): Markup {
  const whole = (content: Content) => typeof content === "string" && html`title="${content}"`;
  return html`<span class="two-lines"><span ${whole(main)}>${main}</span><small ${whole(note)}>${note}</small></span>`;
}

export function table<Row>({ label, columns, rows, key, opens, hasButton, selected, empty }: Table<Row>): Markup {
  if (rows.length === 0) return empty;
  return html`
    <table class="table" aria-label="${label}">
      <thead>
        <tr>${columns.map(({ title, kind }) => html`<th class="${kind}" scope="col">${title}</th>`)}</tr>
      </thead>
      <tbody>
        ${rows.map(
          (row) => html`
            <tr data-key="${key(row)}" ${opens && html`tabindex="${hasButton ? -1 : 0}" ${opens(row)}`} ${selected?.(row) && html`aria-selected="true"`}>
              ${columns.map((column) => tableCell(column, row))}
            </tr>`,
        )}
      </tbody>
    </table>`;
}

export interface PageOfRows<Row> {
  rows: Row[];
  page: number;
  pages: number;
  size: number;
  /** Of the whole list. */
  total: number;
}

/** The part of a list that a page shows. A page beyond the last one shows the last. */
export function pageOf<Row>(rows: readonly Row[], page: number, size: number): PageOfRows<Row> {
  const pages = Math.max(1, Math.ceil(rows.length / size));
  const current = Math.min(Math.max(1, page), pages);
  return { rows: rows.slice((current - 1) * size, current * size), page: current, pages, size, total: rows.length };
}

/**
 * The foot of a long list. `turn` gives a button's attributes for a page, `resize` those of the choice of its length:
 *
 *     pagination(shown, {
 *       turn: (page) => html`data-action="invoice-page" data-page="${page}"`,
 *       resize: html`data-invoice-page-size`,
 *     })
 */
export function pagination(
  { page, pages, size, total }: PageOfRows<unknown>,
  { turn, resize }: { turn: (page: number) => Markup; resize: Markup },
): Markup {
  const first = total === 0 ? 0 : (page - 1) * size + 1;
  return html`
    <nav class="pagination" aria-label="Pagine">
      <span>${first}-${Math.min(total, page * size)} di ${total}</span>
      <label>Righe <select ${resize}>${options({ 25: "25", 50: "50", 100: "100" }, size)}</select></label>
      <button type="button" class="button small" ${turn(page - 1)} ${page === 1 && "disabled"}>Precedente</button>
      <span aria-current="page">Pagina ${page} di ${pages}</span>
      <button type="button" class="button small" ${turn(page + 1)} ${page === pages && "disabled"}>Successiva</button>
    </nav>`;
}

export function tabs<Id extends string>(
  label: string,
  entries: Record<Id, Content>,
  current: Id,
  open: (id: Id) => Markup,
): Markup {
  return html`
    <div class="tabs" role="tablist" aria-label="${label}">
      ${(Object.entries(entries) as [Id, Content][]).map(
        ([id, name]) => html`
          <button type="button" class="tab" role="tab" aria-selected="${String(id === current)}" ${open(id)}>${name}</button>`,
      )}
    </div>`;
}

// Figures and facts

const kpiLooks: [word: string, icon: IconName, tone: string][] = [
  ["ricavi", "trending-up", "positive"],
  ["costi", "trending-down", "negative"],
  ["margine", "chart-pie", "warning"],
];

/** A figure at a glance. Revenues, costs and margins are recognised by their label. */
export function renderKpiCard(label: string, value: string, detail?: string): Markup {
  const look = kpiLooks.find(([word]) => label.toLowerCase().includes(word));
  const [, name, tone] = look ?? ["", "chart-no-axes-combined" as const, "informative"];
  const spoken = detail ? `${label}: ${value}. ${detail}` : `${label}: ${value}`;
  return html`
    <article class="kpi ${tone}" aria-label="${spoken}">
      <span class="kpi-label">${label}</span>${icon(name)}
      <strong class="kpi-value">${value}</strong>
      ${detail && html`<p class="kpi-detail">${detail}</p>`}
    </article>`;
}

/** A figure whose tone says how it stands. */
export function renderAccountingActionCard(label: string, value: string, note: string, tone: Tone): Markup {
  return html`
    <article class="kpi ${tone}">
      <span class="kpi-label">${label}</span><span class="dot ${tone}" aria-hidden="true"></span>
      <strong class="kpi-value">${value}</strong>
      ${note && html`<p class="kpi-detail">${note}</p>`}
    </article>`;
}

/** One line of `facts`; a value that is empty or zero shows as "-". */
export function renderInfoField(label: string, value: Content): Markup {
  return html`<div><dt>${label}</dt><dd>${value || "-"}</dd></div>`;
}

export function facts(fields: Content): Markup {
  return html`<dl class="facts">${fields}</dl>`;
}

// Fields

interface FieldLabel {
  label: string;
  hint?: string | false;
  /** Takes the whole width of its row. */
  whole?: boolean;
  /** Its share of a row: "wide" counts for two, "rest" takes what the first field leaves. Rows of `entries` know others. */
  width?: "narrow" | "medium" | "wide" | "rest";
}

/**
 * A labelled control: field({ label: "PEC" }, html`<input name="pec" type="email" value="${company.pec}">`). Fields stand in
 * a `<div class="fields">` of a form that has an `id`.
 */
export function field({ label, hint, whole, width }: FieldLabel, control: Markup): Markup {
  return html`
    <div class="field ${whole && "whole"} ${width}" data-key="${label}">
      <label><span>${label}</span>${control}</label>${hint && html`<small>${hint}</small>`}
    </div>`;
}

/**
 * Says beneath fields what they still need, in place of their hints. It belongs into a form's `refresh`, because a
 * drawing takes these remarks away.
 */
export function showRemarks(form: HTMLFormElement, remarks: readonly { name: string; message: string }[]): void {
  for (const old of form.querySelectorAll(".field > .remark")) old.remove();
  for (const { name, message } of remarks) {
    const remark = document.createElement("small");
    remark.className = "remark";
    remark.textContent = message;
    form.querySelector(`[name="${name}"]`)?.closest(".field")?.append(remark);
  }
}

interface FormSection {
  title: string;
  description?: string;
  /** Fields, and what else stands in their rows. */
  fields: Content;
}

/** A part of a long form. */
export function formSection({ title, description, fields }: FormSection): Markup {
  return html`
    <fieldset class="form-section">
      <legend>${title}</legend>
      ${description && html`<p>${description}</p>`}
      <div class="fields">${fields}</div>
    </fieldset>`;
}

/** The choices of a `<select>`, by value; a list of pairs keeps numbers in their order. */
export function options(
  choices: Record<string, string> | [value: string, label: string][],
  chosen: string | number | undefined,
): Markup {
  const pairs = Array.isArray(choices) ? choices : Object.entries(choices);
  return html`${pairs.map(
    ([value, label]) =>
      html`<option value="${value}" ${value === String(chosen ?? "") && "selected"}>${label}</option>`,
  )}`;
}

/** What a `<select>` that offers these choices holds; nothing for its empty option. */
export function chosen<Value extends string>(choices: Record<Value, string>, value: string): Value | undefined {
  return value in choices ? (value as Value) : undefined;
}

export function checkbox(name: string, label: Content, checked = false): Markup {
  return html`
    <label class="check" data-key="${name}">
      <input type="checkbox" name="${name}" value="1" ${checked && "checked"}><span>${label}</span>
    </label>`;
}

/** `attributes` names the input and says what it filters: html`name="q" data-kanban-search value="${text}"`. */
export function searchBox(label: string, attributes: Markup, placeholder = label): Markup {
  return html`
    <label class="search-box">
      ${icon("search")}
      <input type="search" aria-label="${label}" placeholder="${placeholder}" autocomplete="off" ${attributes}>
    </label>`;
}

/** The last row of a form; it stays in sight while the form is longer than its dialog. */
export function formFoot(submitLabel: string, others?: Content, blocked = false): Markup {
  return html`
    <footer class="form-foot">
      ${others}<button class="button primary" ${blocked && "disabled"}>${submitLabel}</button>
    </footer>`;
}
