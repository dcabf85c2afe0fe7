import { type Content, html, type Markup } from "./html";
import type { Tone } from "./marks";

/** The colours that tell the parts of a chart apart, in their order; "positive" and "negative" judge. */
export type ChartColour = 1 | 2 | 3 | 4 | 5 | 6 | "positive" | "negative";

/** `least` is what the smallest value still shows. */
const paper = { height: 120, gap: 3, bar: 10, least: 5 };

interface ChartValue {
  /** Below zero it hangs from the base line. */
  value: number;
  text: string;
  /** Where its series' own colour would mislead. */
  colour?: ChartColour;
}

interface ChartColumn {
  label: string;
  /** Beneath the label. */
  note?: string;
  /** What the note stands for, under the pointer. */
  hint?: string;
  /** One for each series. */
  values: ChartValue[];
  /** What a click does, as attributes. */
  opens?: Markup | false;
}

interface ColumnChart {
  label: string;
  series: { name: string; colour: ChartColour }[];
  columns: readonly ChartColumn[];
}

/** Values of the same kind side by side, month after month for example. */
export function columnChart({ label, series, columns }: ColumnChart): Markup {
  const values = columns.flatMap((column) => column.values.map(({ value }) => value));
  const [highest, lowest] = [Math.max(0, ...values), Math.min(0, ...values)];
  const scale = paper.height / Math.max(1, highest - lowest);
  const base = paper.height + lowest * scale;
  return html`
    <figure class="chart" aria-label="${label}">
      <div class="chart-columns">
        ${columns.map((column) => renderColumn(column, series, scale, base))}
      </div>
      ${series.length > 1 && html`<figcaption class="legend">${series.map(({ name, colour }) => html`<span class="series-${colour}">${name}</span>`)}</figcaption>`}
    </figure>`;
}

function renderColumn(
  { label, note, hint = note, values, opens }: ChartColumn,
  series: ColumnChart["series"],
  scale: number,
  base: number,
): Markup {
  const texts = series.map(({ name }, index) => `${name} ${values[index]!.text}`.trim());
  const width = series.length * (paper.bar + paper.gap) - paper.gap;
  const content = html`
    <svg viewBox="0 0 ${width} ${paper.height}" preserveAspectRatio="none" aria-hidden="true">
      ${series.map(({ colour: usual }, index) => {
        const { value, colour = usual } = values[index]!;
        const height = Math.max(paper.least, Math.abs(value) * scale);
        const top = value < 0 ? Math.min(base, paper.height - height) : Math.max(0, base - height);
        const left = index * (paper.bar + paper.gap);
        return html`<rect class="series-${colour}" x="${left}" y="${top}" width="${paper.bar}" height="${height}"/>`;
      })}
    </svg>
    <span>${label}</span>${note && html`<small>${note}</small>`}
    <span class="sr-only">${texts.join(", ")}</span>`;
  const title = [label, ...texts, hint].filter(Boolean).join(" | ");
  return opens
    ? html`<button type="button" data-key="${label}" title="${title}" ${opens}>${content}</button>`
    : html`<div data-key="${label}" title="${title}">${content}</div>`;
}

interface Bar {
  label: string;
  note?: string;
  /** The value as a text. */
  text: string;
  /** Its length, from 0 to 100. */
  percent: number;
  /** Red and amber colour the text, and a bar without a colour of its own. */
  tone?: Tone;
  colour?: ChartColour;
  /** Another value beneath it. */
  second?: { percent: number; colour: ChartColour };
  /** What a click does, as attributes. */
  opens?: Markup | false;
}

/** Values of one kind from the largest to the smallest, or how far several things have come. */
export function bars(label: string, rows: readonly Bar[]): Markup {
  return html`<ul class="bars" aria-label="${label}">${rows.map(renderBar)}</ul>`;
}

function renderBar({ label, note, text, percent, tone, colour, second, opens }: Bar): Markup {
  const seen = tone === "red" || tone === "amber" ? tone : "";
  const look = colour ? `series-${colour}` : seen || "series-1";
  const content = html`
    <span class="bar-label">${label}${note && html` <small>${note}</small>`}</span><strong class="${seen}">${text}</strong>
    ${renderLength(percent, look)}${second && renderLength(second.percent, `series-${second.colour}`)}`;
  return html`<li data-key="${label}">${opens ? html`<button type="button" ${opens}>${content}</button>` : html`<div>${content}</div>`}</li>`;
}

function renderLength(percent: number, look: string): Markup {
  const length = Math.min(100, Math.max(0, percent));
  return html`
    <svg viewBox="0 0 100 1" preserveAspectRatio="none" aria-hidden="true">
      <rect class="${look}" width="${length}" height="1"/>
    </svg>`;
}

interface Slice {
  label: string;
  text: string;
  percent: number;
  colour: ChartColour;
  /** What a click on its line does, as attributes. */
  opens?: Markup | false;
}

interface Ring {
  label: string;
  /** Stands in the middle. */
  middle: Content;
  slices: readonly Slice[];
  /** Beside it, in place of a line for each slice. */
  caption?: Content;
}

const radius = 42;
const circumference = 2 * Math.PI * radius;

/** The parts of a whole. What the slices leave stays pale. */
export function ring({ label, middle, slices, caption }: Ring): Markup {
  let turned = 0;
  return html`
    <figure class="chart ring" aria-label="${label}">
      <div class="ring-drawing">
        <svg viewBox="0 0 100 100" aria-hidden="true">
          <circle cx="50" cy="50" r="${radius}"/>
          ${slices.map(({ percent, colour }) => {
            const length = (Math.min(100, Math.max(1, percent)) / 100) * circumference;
            const arc = html`<circle class="series-${colour}" cx="50" cy="50" r="${radius}" stroke-dasharray="${length} ${circumference}" stroke-dashoffset="${-turned}"/>`;
            turned += length;
            return arc;
          })}
        </svg>
        <span>${middle}</span>
      </div>
      ${caption ? html`<figcaption>${caption}</figcaption>` : html`<ul class="legend">${slices.map(renderSlice)}</ul>`}
    </figure>`;
}

function renderSlice({ label, text, colour, opens }: Slice): Markup {
  const content = html`<span class="series-${colour}">${label}</span><strong>${text}</strong>`;
  return html`<li data-key="${label}">${opens ? html`<button type="button" ${opens}>${content}</button>` : html`<div>${content}</div>`}</li>`;
}
