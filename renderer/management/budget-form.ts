/*
 * Shows and saves the monthly margin targets of one year. The form is filled from the budgets in
 * appState, and on submit each month is read back through its field name and sent in one command.
 * Names of the form "budget-" plus the short month tie the two halves together, so both must
 * change at once.
 */
import { shortMonthNames } from "../../shared/dates";
import { booksHint, companyOfBooks } from "../records/active-client";
import { appState } from "../records/state";
import { telvara } from "../shell/bridge";
import { closeSaved, typedTexts } from "../shell/forms";
import { closeButton, field, formFoot, formSection } from "../ui/components";
import { html, type Markup } from "../ui/html";
import { amountInput, typedNumber } from "../ui/inputs";
import { budgetOf } from "./analysis";

// The margin that a company wants to reach, month by month.

export function renderBudgetPlanForm(): Markup {
  const { managementYear: year, managementSeries } = appState;
  // The Map keeps one amount per month, and a month without a stored budget starts at 0 in its
  // field.
  const budgets = new Map(budgetOf(managementSeries, year));
  return html`
    <form id="management-budget" class="form" data-form="management-budget">
      <p class="muted">
        <strong>Budget inserito manualmente.</strong>
        Gli importi sono l'obiettivo mensile di margine; ricavi e costi effettivi arrivano dalle fatture e dalle voci
        gestionali registrate.
      </p>
      ${formSection({
        title: "Piano budget",
        description: booksHint() || undefined,
        fields: field(
          { label: "Anno" },
          html`<input name="year" type="number" min="2000" max="2100" step="1" required value="${year}">`,
        ),
      })}
      <div class="fields">
        ${shortMonthNames.map((month, place) =>
          field(
            { label: month },
            amountInput(
              `budget-${month}`,
              budgets.get(month) ?? 0,
              html`min="0" required ${place === 0 && "autofocus"}`,
            ),
          ),
        )}
      </div>
      <p class="muted">
        Lo scostamento mostrato nell'analisi e il margine effettivo meno il budget. Il budget non viene mai stimato
        automaticamente.
      </p>
      ${formFoot("Salva budget", closeButton("Annulla"))}
    </form>`;
}

export async function submitManagementBudget(form: HTMLFormElement): Promise<void> {
  const text = typedTexts(form);
  const year = Number(text("year"));
  // Awaited before anything else changes: if the command rejects, the chosen year stays as it was
  // and closeSaved is not reached. Months left at 0 are sent along with the others.
  await telvara.command("management.saveBudget", {
    companyId: companyOfBooks()?.id,
    year,
    months: shortMonthNames.map((month) => ({ month, budget: typedNumber(text(`budget-${month}`)) })),
  });
  // Moves the analysis to the year just saved, which may differ from the one the form was opened
  // with.
  appState.managementYear = year;
  await closeSaved(`Budget ${year} salvato. Gli scostamenti sono stati ricalcolati sui dati consuntivi.`, {
    sync: false,
  });
}
