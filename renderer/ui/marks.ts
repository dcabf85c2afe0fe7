import { html, type Markup } from "./html";

/** Red is wrong, amber waits for the user. Green and blue say that all is well, and have no colour. */
export type Tone = "red" | "amber" | "green" | "blue";

export function pill(tone: Tone, text: string): Markup {
  return html`<span class="pill ${tone}">${text}</span>`;
}
