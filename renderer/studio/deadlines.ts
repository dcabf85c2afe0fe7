/*
 * Shows fiscal deadlines as a list and one at a time in detail, and changes the status of those
 * entered by hand. The source decides how one is finished: a manual deadline takes a status
 * button, given the permission, while another is completed by a separate action in the detail, or
 * by its payment. Amount and explanatory text come from deadlinePayment in list and detail alike,
 * so the two views agree. Both find their records by id in appState.studioDeadlines.
 */
import type { FiscalDeadline, FiscalDeadlineStatus } from "../../shared/contracts";
import { todayUtc } from "../../shared/dates";
import { formatDate, formatEuro } from "../../shared/format";
import { endOfDeadline, isFiscalDeadlineClosedStatus, isOpenDeadline } from "../../shared/studio";
import { canEditCompanyData, hasPermissionCode } from "../records/access";
import { recordById } from "../records/records";
import { appState } from "../records/state";
import { telvara } from "../shell/bridge";
import { closeSaved } from "../shell/forms";
import { list } from "../shell/lists";
import type { Detail } from "../shell/registry";
import { type Column, facts, pill, renderInfoField, type Tone, twoLines } from "../ui/components";
import { type Content, html, type Markup } from "../ui/html";
import { deadlineTypeLabel } from "./deadline-form";
import { deadlinePayment, paymentButton } from "./f24";
import { renderRestore } from "./judgements";
import { clientColumn, officialLink, renderNextSteps } from "./links";

// What the law asks of the clients, and when.

const statuses: Record<FiscalDeadlineStatus, [tone: Tone, label: string]> = {
  ok: ["green", "chiusa"],
  da_calcolare: ["blue", "da calcolare"],
  da_versare: ["amber", "da versare"],
  attenzione: ["amber", "attenzione"],
  da_preparare: ["blue", "da preparare"],
  preparata: ["blue", "preparata"],
  in_attesa_documento: ["amber", "attesa documento"],
  in_attesa_f24: ["blue", "attesa F24"],
  da_pagare: ["amber", "da pagare"],
  pagata: ["amber", "pagata"],
  quietanza_mancante: ["red", "quietanza mancante"],
  quietanza_caricata: ["amber", "quietanza caricata"],
  confermata: ["green", "confermata"],
  scaduta: ["red", "scaduta"],
  da_verificare: ["amber", "da verificare"],
  completata: ["green", "completata"],
  annullata: ["green", "annullata"],
};

/** A known debt is done once it is paid, and not by a word, unless the firm itself has entered it. */
export function isPaidByForm(deadline: FiscalDeadline): boolean {
  // A manual deadline gives false whatever its end would be, so renderCompletion does not withhold
  // the button from it on this ground.
  return deadline.source !== "manuale" && endOfDeadline(deadline) === "deed";
}

export function isOverdueDeadline(deadline: FiscalDeadline): boolean {
  // The days are compared as text, which needs both in year-month-day form. The comparison is
  // strict: if today is 2026-03-16, an open deadline of 2026-03-15 is overdue and one of
  // 2026-03-16 is not.
  return isOpenDeadline(deadline) && deadline.dueDate < todayUtc();
}

/** Whether it concerns the client at all cannot be told before his fiscal profile is complete. */
export function waitsForProfile({ missingData = [] }: FiscalDeadline): boolean {
  return missingData.length > 0;
}

/** The client's own administrator answers for what is known of his company. */
export function renderProfileCompletion(companyId: string): Markup {
  return canEditCompanyData()
    ? html`<button type="button" class="button small" data-modal="company" data-company-id="${companyId}">Completa profilo</button>`
    : html`<span class="muted">L'amministratore dell'azienda deve completare questi dati.</span>`;
}

// The list

export function renderDeadlineList(id: string, deadlines: FiscalDeadline[], empty: Markup): Markup {
  // The action column is added only if at least one row has something to put in it. The test calls
  // the same function that fills the cells, so the two cannot disagree.
  return list({
    id,
    label: "Scadenze fiscali",
    columns: [...columns(), ...(deadlines.some(renderStatusButton) ? [statusButtonColumn] : [])],
    rows: deadlines,
    key: ({ id }) => id,
    opens: ({ id }) => html`data-detail="studio-deadline" data-id="${id}"`,
    // Looks in the whole state and not in the rows handed in, so a deadline that has dropped out
    // of this selection can still be found.
    settledAs: ({ id }) => recordById(appState.studioDeadlines, id),
    wayBack: renderStatusButton,
    empty,
  });
}

function columns(): Column<FiscalDeadline>[] {
  return [
    {
      title: "Scadenza",
      kind: "fit",
      cell: ({ dueDate }) => formatDate(dueDate),
      // Ordered by the stored date, not by the formatted one: with the year first, the order of
      // text is the order of time.
      order: ({ dueDate }) => dueDate,
    },
    {
      title: "Adempimento",
      // Missing data take the place of the payment text: two missing items "regime" and "sede"
      // read "Dati mancanti: regime, sede".
      cell: (deadline) => twoLines(deadline.title, missingText(deadline) ?? deadlinePayment(deadline).detail),
      order: ({ title }) => title,
    },
    ...clientColumn<FiscalDeadline>(),
    {
      title: "Importo",
      kind: "amount",
      // Compared with undefined so that an amount of zero is still shown, while an unknown one
      // leaves the cell without text.
      cell: (deadline) => {
        const { amount } = deadlinePayment(deadline);
        return amount !== undefined && formatEuro(amount);
      },
      // An unknown amount sorts as zero, among the smallest, although its cell shows none.
      order: (deadline) => deadlinePayment(deadline).amount ?? 0,
    },
    {
      title: "Stato",
      kind: "fit",
      cell: renderState,
      // Sorted by the label that the user reads, so ok is placed under "chiusa".
      order: ({ status }) => statuses[status][1],
    },
  ];
}

/** One colour in each row: what is overdue is red, whatever its state. */
function renderState(deadline: FiscalDeadline): Markup {
  // An overdue da_pagare with missing data gets a red pill "da pagare" and below it "scaduta,
  // profilo da completare". When the status itself is scaduta the pill says so already, and the
  // remark is dropped.
  const { status } = deadline;
  const uncertain = doubtAbout(deadline);
  if (!isOverdueDeadline(deadline)) return twoLines(pill(...statuses[status]), uncertain);
  const remarks = [status !== "scaduta" && "scaduta", uncertain];
  return twoLines(pill("red", statuses[status][1]), remarks.filter(Boolean).join(", "));
}

/** A complete profile may leave it open as well: then the professional decides. */
function doubtAbout(deadline: FiscalDeadline): string | undefined {
  // Missing data are tested first: until they are complete, the recorded applicability is not
  // shown at all.
  if (waitsForProfile(deadline)) return "profilo da completare";
  return { applicabile: undefined, da_verificare: "da verificare", non_applicabile: "non applicabile" }[
    deadline.applicability
  ];
}

function missingText({ missingData = [] }: FiscalDeadline): string | undefined {
  // Gives undefined and not an empty string, because the list falls back to the payment text with
  // ??, which an empty string would stop.
  return missingData.length > 0 ? `Dati mancanti: ${missingData.join(", ")}` : undefined;
}

/** Only what was entered by hand is completed here; computed deadlines are done once their work is. */
function canChangeStatus({ source }: FiscalDeadline): boolean {
  return source === "manuale" && hasPermissionCode("accounting:manage");
}

/** At the right, where a button stays while the mark of a finished row widens the column. */
const statusButtonColumn: Column<FiscalDeadline> = { title: "Azioni", kind: "amount", cell: renderStatusButton };

function renderStatusButton(deadline: FiscalDeadline): Content {
  // Where the status cannot be changed, a closed deadline is left to renderRestore and an open one
  // gives false. Those false values are what lets renderDeadlineList leave the column out.
  if (!canChangeStatus(deadline)) return !isOpenDeadline(deadline) && renderRestore({ id: `deadline:${deadline.id}` });
  // The button carries the status it leads to: an open deadline goes to completata, a closed one
  // back to da_verificare and not to the status it had before.
  const [status, label] = isOpenDeadline(deadline) ? ["completata", "Completa"] : ["da_verificare", "Riapri"];
  return html`<button type="button" class="button small" data-action="studio-deadline-status" data-id="${deadline.id}" data-status="${status}">${label}</button>`;
}

/**
 * Without a status, attenzione is sent. The cast does not check the text, and the message has two
 * forms only, so any status that does not count as closed is announced as a reopening.
 */
export async function changeDeadlineStatus(deadlineId: string, status = "attenzione"): Promise<void> {
  const next = status as FiscalDeadlineStatus;
  await telvara.command("studio.updateDeadlineStatus", { deadlineId, status: next });
  await closeSaved(
    isFiscalDeadlineClosedStatus(next)
      ? "Scadenza completata e archiviata nello storico."
      : "Scadenza riaperta e rimessa tra le attivita da verificare.",
  );
}

// The detail

export function renderDeadline(id: string): Detail | undefined {
  const deadline = recordById(appState.studioDeadlines, id);
  // An id that the state does not hold gives no detail, instead of failing on the fields below.
  if (!deadline) return undefined;
  const { dueDate, authority, sourceUrl } = deadline;
  const { detail, amount } = deadlinePayment(deadline);
  return {
    title: deadline.title,
    body: html`
      ${renderState(deadline)}
      ${facts(html`
        ${renderInfoField("Cliente", deadline.companyName)}
        ${renderInfoField("Tipo", deadlineTypeLabel(deadline.type))}
        ${renderInfoField("Periodo", deadline.period)}
        ${renderInfoField("Scadenza", formatDate(dueDate))}
        ${amount !== undefined && renderInfoField("Importo", formatEuro(amount))}
        ${renderInfoField("Fonte", sourceUrl ? officialLink(sourceUrl, authority) : authority)}`)}
      <p>${detail}</p>
      ${
        deadline.professionalNote &&
        html`<p class="muted">${deadline.professionalNote} ${waitsForProfile(deadline) && renderProfileCompletion(deadline.companyId)}</p>`
      }
      <div class="actions">${renderNextSteps(deadline, deadline.actionView, "Crea o controlla attivita", paymentButton(id, "Apri F24"))}</div>
      ${isOpenDeadline(deadline) && renderCompletion(deadline)}`,
  };
}

function renderCompletion(deadline: FiscalDeadline): Content {
  const { id, source } = deadline;
  // The order narrows the cases: a manual deadline needs the permission, and one that is done by
  // its payment gets no button. What remains may be completed here.
  if (source === "manuale" && !canChangeStatus(deadline)) return undefined;
  if (isPaidByForm(deadline)) return undefined;
  // A manual deadline uses the same action as its button in the list, with the status written out;
  // the other action names no status and sends the id alone.
  const completes =
    source === "manuale"
      ? html`data-action="studio-deadline-status" data-status="completata"`
      : html`data-action="studio-complete-deadline"`;
  return html`
    <footer class="form-foot">
      <button type="button" class="button primary" ${completes} data-id="${id}">Completa</button>
    </footer>`;
}
