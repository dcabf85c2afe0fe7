/*
 * Shows how invoices and bank movements stand towards each other and confirms a proposed match.
 * `isProposal` tests for an invoice, a movement and an amount, and that one test decides the
 * sorting, the button on the row and whether `confirmReconciliation` goes ahead. Confirming looks
 * the item up again by id, asks for amount and note, sends the command and reloads. Bank movements
 * stand in the same list under ids with the prefix `bank-cash-`, which `noteOn` relies on.
 */
import type { BankReconciliationItem, BankReconciliationStatus } from "../../shared/contracts";
import { formatDate, formatEuro } from "../../shared/format";
import { descending } from "../../shared/lists";
import { remembered } from "../../shared/remember";
import { recordById } from "../records/records";
import { appState } from "../records/state";
import { clientViewButton } from "../shell/books";
import { telvara } from "../shell/bridge";
import { list } from "../shell/lists";
import { loadAppData } from "../shell/loader";
import { askAll, type Column, pill, type Tone, twoLines } from "../ui/components";
import { type Content, html, type Markup } from "../ui/html";
import { formatNumber, typedNumber } from "../ui/inputs";
import { clientColumn } from "./links";

// Bank movements and invoices that still have to find each other.

const statuses: Record<BankReconciliationStatus, [tone: Tone, label: string]> = {
  riconciliato: ["green", "riconciliato"],
  candidato: ["blue", "abbinamento proposto"],
  manca_allegato: ["amber", "manca allegato"],
  movimento_assente: ["amber", "movimento assente"],
  pagamento_scaduto: ["red", "scaduto"],
  da_riconciliare: ["blue", "da riconciliare"],
};

export function isUnreconciled({ status }: BankReconciliationItem): boolean {
  return status !== "riconciliato";
}

/** An invoice with the bank movement that seems to settle it. */
export function isProposal({ status, invoiceId, cashDocumentIds, matchedAmount }: BankReconciliationItem): boolean {
  // A `candidato` without an invoice, a movement or a non-zero amount is no proposal. `Boolean` is
  // needed because the chain would otherwise yield a string or a number.
  return status === "candidato" && Boolean(invoiceId && cashDocumentIds.length > 0 && matchedAmount);
}

/** What only needs a confirmation comes first, the surest before the rest. */
export const inOrderOfCertainty = remembered((items: BankReconciliationItem[]) =>
  items.toSorted(descending((item) => (isProposal(item) ? (item.confidence ?? 1) : 0))),
);

export function renderReconciliationList(id: string, items: BankReconciliationItem[], empty: Markup): Markup {
  return list({
    id,
    label: "Riconciliazione banca",
    columns: [
      {
        title: "Data",
        kind: "fit",
        // `||` lets an empty due date fall back to the document's date, just as a missing one
        // does.
        cell: ({ date, dueDate }) => formatDate(dueDate || date),
        order: ({ date, dueDate }) => dueDate || date,
      },
      {
        title: "Documento o movimento",
        cell: (item) => twoLines(item.title, noteOn(item)),
        order: ({ title }) => title,
        wide: true,
      },
      ...clientColumn<BankReconciliationItem>(),
      { title: "Importo", kind: "amount", cell: ({ amount }) => formatEuro(amount), order: ({ amount }) => amount },
      {
        title: "Stato",
        kind: "fit",
        cell: ({ status, confidence }) =>
          twoLines(pill(...statuses[status]), status === "candidato" && `affidabilita ${confidence}%`),
        // Sorts by the label shown, so `candidato` goes under `abbinamento proposto`.
        order: ({ status }) => statuses[status][1],
      },
      { title: "Azioni", kind: "fit", cell: renderNextStep },
    ] satisfies Column<BankReconciliationItem>[],
    rows: inOrderOfCertainty(items),
    key: ({ id }) => id,
    settledAs: ({ id }) => recordById(appState.studioBankReconciliation, id),
    empty,
  });
}

/** Whose invoice it is, and which bank movement is proposed for it; else what a document still needs. */
function noteOn(item: BankReconciliationItem): string {
  if (!item.invoiceId || item.type !== "fattura") return item.detail;
  // The movement stands in the same list, whatever else is loaded.
  const movement = recordById(appState.studioBankReconciliation, `bank-cash-${item.cashDocumentIds[0]}`);
  // Without a cash document id the key above ends in `undefined` and finds nothing, so the
  // counterparty stands alone.
  return movement
    ? `${item.counterparty}: ${formatEuro(movement.amount)} in banca il ${formatDate(movement.date)}`
    : item.counterparty;
}

function renderNextStep(item: BankReconciliationItem): Content {
  if (isProposal(item)) {
    return html`<button type="button" class="button small" data-action="studio-confirm-reconciliation" data-id="${item.id}" title="Conferma abbinamento">Conferma</button>`;
  }
  const { type, direction, entityId, actionView, companyId } = item;
  // Any direction but `entrata` leads to the passive cycle.
  const cycle = direction === "entrata" ? "active" : "passive";
  const record =
    type === "fattura"
      ? html`data-invoice-id="${entityId}" data-cycle="${cycle}"`
      : html`data-document-id="${entityId}"`;
  return clientViewButton(actionView, companyId, "Apri", record);
}

export async function confirmReconciliation(itemId: string): Promise<void> {
  const item = recordById(appState.studioBankReconciliation, itemId);
  // The item may have changed or gone since its button was drawn, so the test is repeated. The
  // separate check of `invoiceId` narrows its type, which `isProposal`, returning a plain boolean,
  // cannot do.
  if (!item?.invoiceId || !isProposal(item)) {
    throw new Error("La proposta di riconciliazione non contiene tutti i dati necessari. Ricarica e riprova.");
  }
  const { invoiceId, cashDocumentIds, matchedAmount = 0 } = item;
  const answers = await askAll({
    question: `${item.title}. ${noteOn(item)}`,
    fields: [
      { label: "Importo da riconciliare", value: formatNumber(matchedAmount, 2) },
      {
        label: "Nota interna sulla verifica del movimento",
        value: "Abbinamento verificato su importo, direzione e data",
      },
    ],
    yes: "Conferma abbinamento",
  });
  // Without answers nothing is sent and nothing changes.
  if (!answers) return;
  const [typed = "", note] = answers;
  const amount = typedNumber(typed);
  // Zero and negative amounts stop here, before the command.
  if (amount <= 0) throw new Error("Inserisci un importo di riconciliazione valido.");
  // All movements of the proposal go along here, whereas `proposedShares` takes just the first of
  // them.
  await telvara.command("studio.confirmReconciliation", { invoiceId, cashDocumentIds, amount, note });
  // Set once the command has resolved, with the amount that was typed, which may differ from the
  // one proposed.
  appState.notice = `${formatEuro(amount)} riconciliati e registrati in prima nota.`;
  await loadAppData();
}
