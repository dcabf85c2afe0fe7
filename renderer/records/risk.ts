/*
 * Renders a risk as a notice: its level picks both the extra class of the section, none for
 * `verde`, and the tone of the pill, while the reasons become list items.
 */
import type { Risk } from "../../shared/contracts";
import { pill } from "../ui/components";
import { html, type Markup } from "../ui/html";
import { riskLevelTone } from "./labels";

/** The verdict on a document, with its reasons. */
export function renderRisk({ level, message, reasons }: Risk): Markup {
  const look = { verde: "", giallo: "warning", rosso: "danger" }[level];
  return html`
    <section class="notice ${look}" aria-label="Rischio">
      ${pill(riskLevelTone(level), level.toUpperCase())}
      <div><strong>${message}</strong><ul>${reasons.map((reason) => html`<li>${reason}</li>`)}</ul></div>
    </section>`;
}
