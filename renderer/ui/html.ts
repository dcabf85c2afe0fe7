/** Finished markup. Only `html` makes it, so that every text that reaches the page has been escaped exactly once. */
export class Markup {
  constructor(readonly text: string) {}

  toString(): string {
    return this.text;
  }
}

/** What may be put into markup. `false`, `null`, `undefined` and empty lists leave nothing behind. */
export type Content = Markup | string | number | false | null | undefined | readonly Content[];

const entities: Record<string, string> = { "&": "&amp;", "<": "&lt;", ">": "&gt;", '"': "&quot;", "'": "&#039;" };

/** A value as text of the page; it serves for attribute values between double quotes as well. */
function escapeHtml(value: unknown): string {
  return String(value ?? "").replace(/[&<>"']/g, (character) => entities[character]!);
}

function write(content: Content): string {
  if (content instanceof Markup) return content.text;
  if (typeof content === "string") return escapeHtml(content);
  if (typeof content === "number") return String(content);
  return content ? content.map(write).join("") : "";
}

/**
 * Markup from a template: html`<p title="${name}">${name}</p>`. Texts are escaped, markup and lists of markup are taken
 * as they are, and a condition that fails writes nothing: ${open && html`<b>aperta</b>`}.
 */
export function html(parts: TemplateStringsArray, ...contents: Content[]): Markup {
  let text = parts[0]!;
  for (const [position, content] of contents.entries()) text += write(content) + parts[position + 1]!;
  return new Markup(text);
}

export const nothing = new Markup("");

/** A text with its line breaks. */
export function escapeHtmlWithBreaks(text: string): Markup {
  return new Markup(escapeHtml(text).replaceAll("\n", "<br>"));
}
