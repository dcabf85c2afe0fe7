import { type Content, html, type Markup } from "./html";
import type { Tone } from "./marks";

export interface Figure {
  label: string;
  value: Content;
  /** What it means; shows when the pointer rests on it. */
  note?: string | false;
  /** What belongs to the value and is read with it. */
  beside?: string;
  /** Only red and amber are seen. */
  tone?: Tone;
  /** What a click does, as attributes. */
  opens?: Markup | false;
}

/** What is worth knowing at a glance, in one line. */
export function figures(label: string, entries: readonly Figure[]): Markup {
  return html`<ul class="figures" aria-label="${label}">${entries.map(renderFigure)}</ul>`;
}

function renderFigure({ label, value, beside, note, tone, opens }: Figure): Markup {
  const content = html`<span>${label}</span> <strong>${value}${beside && html` <small>${beside}</small>`}</strong>${note && html`<small class="sr-only">${note}</small>`}`;
  const look = html`class="figure ${tone}" ${note && html`title="${note}"`}`;
  return html`<li data-key="${label}">${opens ? html`<button type="button" ${look} ${opens}>${content}</button>` : html`<div ${look}>${content}</div>`}</li>`;
}

/** One line of `facts`; what is empty shows as "-". */
export function renderInfoField(label: string, value: Content): Markup {
  return html`<div><dt>${label}</dt><dd>${value === 0 ? value : value || "-"}</dd></div>`;
}

export function facts(fields: Content): Markup {
  return html`<dl class="facts">${fields}</dl>`;
}

/** What a table or a list adds up to, at its foot; an amount that doesn't exist is left out. */
export function totals(amounts: Record<string, Content>): Markup {
  const entries = Object.entries(amounts).filter(([, amount]) => amount !== undefined);
  return html`
    <dl class="totals">${entries.map(([label, amount]) => html`<div><dt>${label}</dt><dd>${amount}</dd></div>`)}</dl>`;
}

/** How far long work has come, from 0 to 100; without a number, that it goes on. */
export function progressBar(label: string, percent?: number): Markup {
  return html`
    <label class="progress-bar">
      <span>${label}</span>
      <progress max="100" ${percent !== undefined && html`value="${percent}"`}></progress>
      ${percent !== undefined && `${Math.round(percent)}%`}
    </label>`;
}
