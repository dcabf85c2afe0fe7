/*
 * Draws the cases a professional has to judge, both as rows of a list and as a page of their own.
 * Both take the case from the loaded state and share one choice of where its main button leads,
 * which depends on a linked card, the backlog, the F24 forms and the view named by the case. The
 * buttons only carry data attributes with the id; the decisions themselves are carried out
 * elsewhere. A backlog case keeps its place in the list but opens its own form.
 */
import type { ProfessionalCase } from "../../shared/contracts";
import { dateOrLast } from "../../shared/dates";
import { formatDate, formatEuro } from "../../shared/format";
import { riskLevelTone } from "../records/labels";
import { recordById } from "../records/records";
import { appState, ifLoaded } from "../records/state";
import { clientViewButton } from "../shell/books";
import { list } from "../shell/lists";
import type { Detail } from "../shell/registry";
import { type Column, facts, iconButton, pill, renderInfoField, twoLines } from "../ui/components";
import { humanizeCode } from "../ui/format";
import { type Content, html, type Markup } from "../ui/html";
import { isBacklogCase, renderBacklog } from "./backlog";
import { formButton, paymentButton } from "./f24";
import { renderRestore } from "./judgements";
import { clientColumn, placeData } from "./links";

// What a professional has to judge, in lists and by itself.

const kindLabels: Record<ProfessionalCase["source"], string> = {
  invoice: "Fattura",
  cash: "Prima nota",
  deadline: "Scadenza",
  work: "Attivita",
};

/**
 * The label is also put, in lower case, among the tags of a document request: a cash case gives
 * "prima nota". Changing a label changes the tags of new cards.
 */
export function caseKind({ source }: ProfessionalCase): string {
  return kindLabels[source];
}

/** What comes next is plain text: the colour of a row says how urgent it is. */
const stages: Record<ProfessionalCase["actionRequired"], string> = {
  validazione: "validazione",
  integrazione: "documenti",
  registrazione: "registrazione",
  invio: "invio SDI",
  controllo: "controllo",
};

/** Leads to where the case is worked on: to the payment of a tax, as soon as the F24 forms have come. */
function continueButton(found: ProfessionalCase, label: string): Content {
  const { id, source, actionView, companyId, entityId, cycle, period, cardId } = found;
  // The order of these checks matters: the first that fits wins. A linked card comes before all
  // else, even for a case that could also lead to a payment.
  if (cardId) {
    return html`<button type="button" class="button small" data-detail="kanban-card" data-id="${cardId}">Apri scheda</button>`;
  }
  // Stands before the wait for the F24 forms, because the backlog's own page can be opened without
  // them.
  if (isBacklogCase(found)) {
    return html`<button type="button" class="button small" data-detail="professional-case" data-id="${id}">${label}</button>`;
  }
  // Until the forms have come, it cannot be told whether the case leads to a payment or to a view,
  // so the button is drawn disabled rather than with a target that may change.
  if (!ifLoaded(() => appState.studioF24Workflows)) {
    return html`<button type="button" class="button small" data-awaits="studioF24Workflows" disabled>${label}</button>`;
  }
  // The entity is passed as an invoice only when the case has a cycle or leads to accounting;
  // otherwise its id would be taken for that of an invoice.
  const place = html`
    ${placeData({ invoiceId: cycle || actionView === "accounting" ? entityId : undefined, cycle, period })}
    ${actionView === "studio" && html`data-tab="${studioTabOf(found)}"`}
    ${actionView === "vat" && period && html`data-tab="liquidations"`}`;
  // Each attempt must give something falsy when it does not apply, so that the next is tried. The
  // view named by the case is the last resort.
  return (
    paymentButton(id.replace(/^deadline:/, ""), label) ||
    (source === "cash" && formButton(entityId, label)) ||
    clientViewButton(actionView, companyId, label, place)
  );
}

/** Requests and closure tasks are worked on in the studio itself. */
function studioTabOf({ id }: ProfessionalCase): string {
  return id.startsWith("work:closure-") ? "vat_closing" : "documents";
}

/**
 * A critical case is red with its date, or with "critico" if it has none. Any other shows the
 * plain date or "-".
 */
function renderDay({ priority, dueDate }: ProfessionalCase): Content {
  const day = dueDate ? formatDate(dueDate) : "-";
  return priority === "critical" ? pill("red", dueDate ? day : "critico") : day;
}

/** The client and what is to be done for him have all the room that the rest leaves. */
const columns: Column<ProfessionalCase>[] = [
  {
    title: "Da fare",
    cell: ({ title, reason }) => twoLines(title, reason),
    order: ({ title }) => title,
    wide: true,
  },
  {
    title: "Stato",
    kind: "fit",
    cell: ({ actionRequired }) => stages[actionRequired],
    order: ({ actionRequired }) => stages[actionRequired],
    spare: true,
  },
  { title: "Impatto", cell: ({ impact }) => impact, order: ({ impact }) => impact, spare: true, wide: true },
  {
    title: "Importo",
    kind: "amount",
    // Compared with undefined, so that an amount of zero is still shown. For sorting, a missing
    // amount counts as zero.
    cell: ({ amount }) => amount !== undefined && formatEuro(amount),
    order: ({ amount = 0 }) => amount,
  },
  {
    title: "Scadenza",
    kind: "fit",
    cell: renderDay,
    order: ({ dueDate }) => dateOrLast(dueDate),
  },
  {
    title: "Azione",
    kind: "fit",
    // A case with a card shows only the button for that card. The others can ask for a document,
    // and can be dismissed unless `endsBy` is "deed".
    cell: (found) => html`
      <span class="actions">
        ${continueButton(found, "Continua")}
        ${
          !found.cardId && [
            iconButton(
              "send",
              "Richiedi documento",
              html`data-action="professional-request-doc" data-id="${found.id}"`,
            ),
            found.endsBy !== "deed" &&
              iconButton("x", "Non rilevante", html`data-action="professional-dismiss" data-id="${found.id}"`),
          ]
        }
      </span>`,
  },
];

export function renderCaseList(id: string, cases: ProfessionalCase[], empty: Markup): Markup {
  return list({
    id,
    label: "Controlli professionali",
    columns: [...clientColumn<ProfessionalCase>(), ...columns],
    rows: cases,
    key: (found) => found.id,
    // Follows the same rule as the button in the row: with a card, the card is opened instead of
    // the case. The `id` here is the case's and hides the list's `id` outside.
    opens: ({ id, cardId }) =>
      cardId
        ? html`data-detail="kanban-card" data-id="${cardId}"`
        : html`data-detail="professional-case" data-id="${id}"`,
    wayBack: renderRestore,
    empty,
  });
}

export function findProfessionalCase(id: string): ProfessionalCase | undefined {
  return recordById(appState.professionalCases, id);
}

export function renderProfessionalCase(id: string): Detail | undefined {
  const found = findProfessionalCase(id);
  // A case may have gone since the link was drawn. Here that gives no detail, whereas the actions
  // on a case throw an error.
  if (!found) return undefined;
  // Has to come before the general page, whose buttons for validating or dismissing a case are not
  // part of the backlog's form.
  if (isBacklogCase(found)) return { title: `${found.companyName}: ${found.title}`, body: renderBacklog(found) };
  const { actionRequired, title, amount, dueDate } = found;
  // Red as in its list: on its last day, too.
  const level = found.priority === "critical" ? "rosso" : "giallo";
  return {
    title: `Caso ${level.toUpperCase()} - ${title}`,
    body: html`
      <div>${pill(riskLevelTone(level), level.toUpperCase())}</div>
      ${facts(html`
        ${renderInfoField("Cliente", found.companyName)}
        ${renderInfoField("Tipo", caseKind(found))}
        ${renderInfoField("Documento", humanizeCode(found.documentLabel))}
        ${amount !== undefined && renderInfoField("Importo", formatEuro(amount))}
        ${renderInfoField("Motivo", found.reason)}
        ${renderInfoField("Impatto", found.impact)}
        ${renderInfoField("Azione richiesta", stages[actionRequired])}
        ${renderInfoField("Deve agire", actionRequired === "validazione" ? "Professionista" : "Studio")}
        ${dueDate && renderInfoField("Scadenza", formatDate(dueDate))}`)}
      ${renderCaseActions(found)}`,
  };
}

/** Leads to the step that ends a case, where no validation does. */
function renderStep({ source, actionRequired, endsBy }: ProfessionalCase): string {
  // The wording has to agree with `validateProfessionalCase`, which the button calls in all these
  // cases: without `endsBy` it leaves a note, otherwise it leads to cash for anything but an
  // invoice, and to the invoices for the rest.
  if (!endsBy) return "Valida";
  if (source !== "invoice") return "Vai al pagamento";
  return actionRequired === "invio" ? "Vai all'invio" : "Vai alla sostituta";
}

/**
 * Above stand the ways to work on the case, below the decisions on it. "Non rilevante" is missing
 * under the same condition as in the list, so both must be changed together.
 */
function renderCaseActions(found: ProfessionalCase): Markup {
  const { id, companyId, endsBy } = found;
  return html`
    <div class="actions">
      ${continueButton(found, "Apri area collegata")}
      ${clientViewButton("ai", companyId, "Chiedi all'AI")}
      <button type="button" class="button small" data-action="professional-note" data-id="${id}">Crea nota</button>
    </div>
    <footer class="form-foot">
      ${endsBy !== "deed" && html`<button type="button" class="button" data-action="professional-dismiss" data-id="${id}">Non rilevante</button>`}
      <button type="button" class="button" data-action="professional-request-doc" data-id="${id}">Richiedi documento</button>
      <button type="button" class="button primary" data-action="professional-validate" data-id="${id}">
        ${renderStep(found)}
      </button>
    </footer>`;
}
