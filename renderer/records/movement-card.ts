/*
 * Draws a journal movement as a panel with its origin, its balance, its lines and its totals.
 * `renderMovementCard` takes sums and balance from the movement helpers, asks the two functions
 * before it for the badge and the source document, and looks up names in `appState`. It changes no
 * state and only returns markup.
 */
import type { AccountingMovement, MovementLine } from "../../shared/contracts";
import { formatDate, formatEuro } from "../../shared/format";
import { type Column, panel, pill, type Tone, table, totals, twoLines } from "../ui/components";
import { html, type Markup, nothing } from "../ui/html";
import { accountDescription, companyDisplayName, invoicePartyName } from "./labels";
import { cashDocumentOfMovement, classifyMovementOrigin, isMovementBalanced, movementTotals } from "./movements";
import { recordById } from "./records";
import { appState } from "./state";

/**
 * Keyed by what `classifyMovementOrigin` can return, so a new origin does not compile until it has
 * a label and a tone here.
 */
const origins: Record<ReturnType<typeof classifyMovementOrigin>, { label: string; tone: Tone }> = {
  invoices: { label: "Fattura", tone: "blue" },
  cash: { label: "Finanza/F24", tone: "green" },
  manual: { label: "Scrittura manuale", tone: "amber" },
};

/**
 * The order decides: a reversed movement reads "Stornata" even when it does not balance, and the
 * origin is asked only for one that balances and has no part in a reversal.
 */
export function movementOriginBadge(movement: AccountingMovement): { label: string; tone: Tone } {
  if (movement.reversedBy) return { label: "Stornata", tone: "blue" };
  if (movement.reverses) return { label: "Storno", tone: "blue" };
  if (!isMovementBalanced(movement)) return { label: "Da verificare", tone: "red" };
  return origins[classifyMovementOrigin(movement)];
}

/** The document that a movement comes from. */
export function movementDocument({ id, invoiceId }: AccountingMovement): string {
  // A movement names its invoice itself. When that invoice is not among the loaded ones, the
  // search goes on to the cash documents and may end at "Registrazione manuale".
  const invoice = recordById(appState.invoices, invoiceId);
  if (invoice) return `Fattura ${invoice.number} - ${invoicePartyName(invoice)}`;
  // Here the link runs the other way: the cash document is looked up by the id of the movement.
  const document = cashDocumentOfMovement(appState.cashDocuments).get(id);
  return document ? `${document.type} - ${document.subjectName}` : "Registrazione manuale";
}

/** A journal movement with its lines; it opens the movement's detail. */
export function renderMovementCard(movement: AccountingMovement): Markup {
  const { id, date, cause, companyId, description, lines } = movement;
  const { debit, credit, difference } = movementTotals([movement]);
  // Decides both the second pill and the look of the difference. The origin badge may say
  // something else: an unbalanced movement that was reversed shows "Stornata" beside a red
  // "verifica".
  const balanced = isMovementBalanced(movement);
  const origin = movementOriginBadge(movement);
  // Used on the panel and on its button, so that both lead to the same detail.
  const opens = html`data-detail="movement" data-id="${id}"`;
  // The amount in the heading is the larger side: with 100 in debit and 80 in credit it shows 100,
  // while the footer gives both sides and the difference.
  return panel({
    id: `movement-${id}`,
    title: description,
    description: `${formatDate(date)} - ${cause} - ${companyDisplayName(companyId)}`,
    tools: html`
      ${pill(origin.tone, origin.label)}
      ${pill(balanced ? "green" : "red", balanced ? "quadrata" : "verifica")}
      <strong>${formatEuro(Math.max(debit, credit))}</strong>`,
    opens,
    content: html`
      ${table({ label: "Righe contabili", columns: lineColumns, rows: lines, key: (line) => line.id, empty: nothing })}
      <footer class="panel-foot">
        <button type="button" class="button small" ${opens}>Apri dettaglio</button>
        <span>${lines.length} righe contabili</span>
        ${totals({
          Documento: movementDocument(movement),
          Dare: formatEuro(debit),
          Avere: formatEuro(credit),
          Differenza: balanced ? formatEuro(difference) : pill("red", formatEuro(difference)),
        })}
      </footer>`,
  });
}

/**
 * In the two amount columns a zero yields false rather than a formatted zero, so a line shows a
 * figure only on the side where it has one.
 */
const lineColumns: Column<MovementLine>[] = [
  { title: "Conto", cell: ({ accountCode }) => twoLines(accountCode, accountDescription(accountCode)) },
  {
    title: "Descrizione",
    cell: ({ description, costCenterCode, projectCode }) => {
      // A missing code leaves an empty entry, which the filter drops before joining: centre "A1"
      // without a project gives "Centro A1", with no separator left over.
      const centers = [costCenterCode && `Centro ${costCenterCode}`, projectCode && `Commessa ${projectCode}`];
      return twoLines(description, centers.filter(Boolean).join(" · "));
    },
  },
  { title: "Dare", kind: "amount", cell: ({ debit }) => debit !== 0 && formatEuro(debit) },
  { title: "Avere", kind: "amount", cell: ({ credit }) => credit !== 0 && formatEuro(credit) },
];
