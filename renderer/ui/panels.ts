import { type Content, html, type Markup } from "./html";
import { type IconName, icon } from "./icons";

interface Panel {
  /** Needed where the panel can come and go beside others. */
  id?: string;
  title: string;
  /** Stand in place of the title, which they say. */
  tabs?: Content;
  description?: string;
  /** Buttons and marks at the right of the title. */
  tools?: Content;
  /** What a click anywhere on the panel does, as attributes. */
  opens?: Markup | false;
  /** Filters, tabs, tables and lists reach the panel's edges; wrap other content in `panelBody`. */
  content: Content;
}

export function panel({ id, title, tabs, description, tools, opens, content }: Panel): Markup {
  return html`
    <section class="panel" ${id && html`id="${id}"`} aria-label="${title}" ${opens}>
      <header class="panel-head">
        ${tabs ?? html`<h2>${title}</h2>`}${headNote(description)}${tools && html`<div class="actions">${tools}</div>`}
      </header>
      ${content}
    </section>`;
}

function headNote(note: Content): Content {
  return note && html`<p>${note}</p>`;
}

export function panelBody(content: Content): Markup {
  return html`<div class="panel-body stack">${content}</div>`;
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

/** What a tab of a view shows: beneath the line of tabs, and around it. */
export interface ViewTab {
  above?: Markup;
  description?: string;
  tools?: Content;
  content?: Markup;
  below?: Markup;
}

/** For rows and heads where words find no room; the label shows when the pointer rests on it. */
export function iconButton(name: IconName, label: string, does: Markup): Markup {
  return html`<button type="button" class="icon-button" title="${label}" aria-label="${label}" ${does}>${icon(name)}</button>`;
}

interface ActionLine {
  title: string;
  note?: Content;
  /** Small buttons, and marks that say how things stand. */
  actions: Content;
}

/** What can be started from here, in one line. */
export function actionLine({ title, note, actions }: ActionLine): Markup {
  return html`
    <section class="action-line" aria-label="${title}">
      <div class="lead"><h2>${title}</h2>${headNote(note)}</div><div class="actions">${actions}</div>
    </section>`;
}

interface Folded {
  id: string;
  title: string;
  description?: string;
  /** Marks that say how it stands while it is folded. */
  tools?: Content;
  /** How it is drawn at first; from then on it stays as its user leaves it. */
  open?: boolean;
  content: Content;
}

/**
 * What is set up once, and then stands back behind what is read daily. A button leads there from the top of the view:
 * html`<button type="button" class="button small" data-action="unfold" data-id="${id}">`.
 */
export function folded({ id, title, description, tools, open, content }: Folded): Markup {
  return html`
    <details id="${id}" class="panel folded" ${open && "open"}>
      <summary class="panel-head">
        ${icon("chevron-right")}<h2>${title}</h2>${headNote(description)}${tools && html`<div class="actions">${tools}</div>`}
      </summary>
      ${content}
    </details>`;
}

/** Says what is missing and how to get it: the action is a button. */
export function emptyState({ title, text, action }: { title: string; text: string; action?: Content }): Markup {
  return html`<div class="empty">${icon("inbox")}<strong>${title}</strong><p>${text}</p>${action}</div>`;
}

export interface Item {
  key: string;
  title: Content;
  note?: Content;
  /** What a click on the text does, as attributes. */
  opens?: Markup | false;
  /** Marks, amounts or buttons. */
  end?: Content;
  /** It is shown beside the list. */
  current?: boolean;
}

/** Short rows for what needs no columns. */
export function items(label: string, entries: readonly Item[], empty: Content): Content {
  if (entries.length === 0) return empty;
  return html`<ul class="items" aria-label="${label}">${entries.map(renderItem)}</ul>`;
}

function renderItem({ key, title, note, opens, end, current }: Item): Markup {
  const text = html`<strong>${title}</strong>${note && html`<small>${note}</small>`}`;
  return html`
    <li data-key="${key}" ${current && html`aria-current="true"`}>
      ${opens ? html`<button type="button" ${opens}>${text}</button>` : html`<div>${text}</div>`}
      ${end && html`<span class="actions">${end}</span>`}
    </li>`;
}

/** A line with something at each end; what stands first gives way. */
export function bothEnds(first: Content, last: Content): Markup {
  return html`<span class="both-ends"><span>${first}</span><span>${last}</span></span>`;
}

interface Panes {
  /** What happens in the detail is work in the list, which holds still meanwhile. */
  listId: string;
  list: Content;
  /** What is chosen in the list, or a word on how to choose. */
  detail: Content;
  /** What belongs to it, for those who work on it. */
  aside?: Content;
}

/** A list beside what it opens. In a panel, they take the height that the view has left and scroll by themselves. */
export function panes({ listId, list, detail, aside }: Panes): Markup {
  return html`
    <div class="panes" data-list="${listId}">
      <div class="pane" data-key="list">${list}</div>
      <div class="pane" data-key="detail">${detail}</div>
      ${aside && html`<div class="pane" data-key="aside">${aside}</div>`}
    </div>`;
}

interface BoardColumn {
  key: string;
  title: string;
  count: number;
  /** A `<ul>` of `boardCard`s, as long as a `longList` makes it. */
  cards: Content;
  /** Stands in place of the cards when there is none. */
  empty: Content;
  /** A button beside the title. */
  tool?: Content;
  /** What becomes of a card that is dropped here, as attributes. */
  takes?: Markup | false;
}

/** What is at which point: a column for each, in their order. In a panel of its own, each scrolls by itself. */
export function board(label: string, columns: readonly BoardColumn[]): Markup {
  return html`
    <div class="board" role="group" aria-label="${label}" tabindex="0" autofocus data-board>
      ${columns.map(
        ({ key, title, count, cards, empty, tool, takes }) => html`
          <section class="board-column" data-key="${key}" aria-label="${title}" ${takes}>
            <h3><span>${title}</span> <small>${count}</small>${tool}</h3>
            ${count > 0 ? cards : html`<p>${empty}</p>`}
          </section>`,
      )}
    </div>`;
}

interface BoardCard {
  key: string;
  /** Finds the card again in another column, with the focus on it. */
  id?: string;
  title: Content;
  note?: Content;
  /** Marks and small facts. */
  marks?: Content;
  /** What a click does, as attributes. */
  opens: Markup;
  /** Buttons that show while the pointer or the focus is on the card; the keyboard has other ways. */
  tools?: Content;
  /** What else the card is and does, as attributes. */
  more?: Markup;
}

export function boardCard({ key, id, title, note, marks, opens, tools, more }: BoardCard): Markup {
  return html`
    <li data-key="${key}" ${id && html`id="${id}"`} ${more}>
      <button type="button" ${opens}><strong>${title}</strong>${note && html`<small>${note}</small>`}</button>
      ${marks && html`<span class="actions">${marks}</span>`}
      ${tools && html`<span class="card-tools">${tools}</span>`}
    </li>`;
}
