import { html, type Markup } from "../ui/html";

interface Cover {
  label: string;
  /** The part of the page's palette that comes nearest. */
  look: string;
}

/** The colours by which users tell cards apart, as the archive holds them. */
const covers: Record<string, Cover> = {
  "#176b87": { label: "Blu fiscale", look: "series-4" },
  "#d97732": { label: "Arancio scadenza", look: "series-2" },
  "#2f855a": { label: "Verde completamento", look: "series-positive" },
  "#8e2f25": { label: "Rosso blocco", look: "series-negative" },
  "#4c3a7a": { label: "Viola studio", look: "series-5" },
};

export function coverChoices(): [string, string][] {
  return [
    ["", "Nessuna copertina"],
    ...Object.entries(covers).map(([color, { label }]): [string, string] => [color, label]),
  ];
}

export function coverLook(color: string | undefined): Markup | false {
  return Boolean(color) && html`class="covered ${covers[color!]?.look ?? "series-6"}"`;
}
