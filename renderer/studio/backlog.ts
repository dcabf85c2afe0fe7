/*
 * Gathers one client's backlog of old open deadlines, draws it as the body of a single case, and
 * offers two ways out of it. Either the firm sets the date from which deadlines are followed, or
 * the professional confirms the old ones as done in a closed note. The selection is worked out
 * again from the loaded state on each call, so the confirmation does not depend on what the form
 * drew earlier. Deadlines that are paid by a form are listed, but left out of the confirmation.
 */
import type { FiscalDeadline, ProfessionalCase } from "../../shared/contracts";
import { formatDate } from "../../shared/format";
import { isBacklog, isOpenDeadline, nextSteps, noteMarker } from "../../shared/studio";
import { counted } from "../../shared/text";
import { appState } from "../records/state";
import { telvara } from "../shell/bridge";
import { closeSaved, typedTexts } from "../shell/forms";
import { field, items } from "../ui/components";
import { html, type Markup, nothing } from "../ui/html";
import { isPaidByForm } from "./deadlines";

// What was due months ago, of which nobody has said here whether it was done.

function backlogOf(companyId: string): FiscalDeadline[] {
  // Narrowed to the client and to open deadlines before `nextSteps` sees them, so neither other
  // clients nor settled deadlines can influence what it picks.
  const own = appState.studioDeadlines.filter((deadline) => deadline.companyId === companyId);
  return nextSteps(own.filter(isOpenDeadline)).filter(isBacklog);
}

/** The case that stands for all of them. */
export function isBacklogCase({ id }: ProfessionalCase): boolean {
  // The test rests on the id's prefix alone; ids built with another prefix would get the ordinary
  // case page instead of this form.
  return id.startsWith("work:backlog-");
}

export function renderBacklog({ companyId, reason }: ProfessionalCase): Markup {
  const deadlines = backlogOf(companyId);
  // With five old deadlines, two of them paid by F24, the list shows five and the button counts
  // three. At zero the button is left out and only the date can be set.
  const toConfirm = deadlines.filter((deadline) => !isPaidByForm(deadline));
  return html`
    <p>${reason}</p>
    ${items(
      "Scadenze arretrate",
      deadlines.map((deadline) => ({
        key: deadline.id,
        title: deadline.title,
        note: isPaidByForm(deadline) && "Si chiude con il suo F24",
        opens: html`data-detail="studio-deadline" data-id="${deadline.id}"`,
        end: formatDate(deadline.dueDate),
      })),
      nothing,
    )}
    <form id="studio-following" class="form" data-form="studio-following">
      <input type="hidden" name="companyId" value="${companyId}">
      <div class="fields">
        ${field(
          { label: "Scadenze seguite dal", hint: "Quelle di prima non vengono piu richieste" },
          html`<input name="since" type="date" required>`,
        )}
      </div>
      <footer class="form-foot">
        ${
          toConfirm.length > 0 &&
          html`<button type="button" class="button" data-action="studio-confirm-backlog" data-id="${companyId}">Conferma ${counted(toConfirm.length, "adempimento", "adempimenti")}</button>`
        }
        <button class="button primary">Segui da questa data</button>
      </footer>
    </form>`;
}

export async function submitFollowing(form: HTMLFormElement): Promise<void> {
  const text = typedTexts(form);
  const since = text("since");
  // Awaited first: if the command is refused, the form is not closed as saved.
  await telvara.command("studio.followSince", { companyId: text("companyId"), since });
  await closeSaved(`Scadenze seguite dal ${formatDate(since)}: quelle di prima non vengono piu richieste.`);
}

/** One note names them all. VAT is done once it is paid, and not by a word. */
export async function confirmBacklog(companyId: string): Promise<void> {
  const deadlines = backlogOf(companyId).filter((deadline) => !isPaidByForm(deadline));
  const count = counted(deadlines.length, "scadenza arretrata", "scadenze arretrate");
  const said = deadlines.map(({ title, dueDate }) => `${title} (${formatDate(dueDate)})`).join(", ");
  // Each deadline adds its own marker to the content, separated by spaces. The markers tie the
  // note to the single deadlines, and the readable list before them is for people.
  await telvara.command("studio.upsertNote", {
    companyId,
    category: "fiscale",
    visibility: "studio",
    status: "chiusa",
    title: `Confermate ${count}`,
    content: `Adempiute secondo il professionista: ${said}. ${deadlines.map(({ id }) => noteMarker("studio-deadline", id)).join(" ")}`,
  });
  await closeSaved(`Confermate ${count}.`);
}
