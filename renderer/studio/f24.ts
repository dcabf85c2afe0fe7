import type { F24OperationalItem, F24WorkflowStatus, FiscalDeadline } from "../../shared/contracts";
import { localToday, todayUtc } from "../../shared/dates";
import { formatDate, formatEuro } from "../../shared/format";
import { remembered } from "../../shared/remember";
import { isOpenF24, isPaidF24 } from "../../shared/studio";
import { recordById } from "../records/records";
import { appState, ifLoaded } from "../records/state";
import { clientViewButton } from "../shell/books";
import { telvara } from "../shell/bridge";
import { list } from "../shell/lists";
import { loadAppData } from "../shell/loader";
import type { Arguments } from "../shell/registry";
import { ask, type Column, iconButton, pill, type Tone, twoLines } from "../ui/components";
import { type Content, html, type Markup } from "../ui/html";
import { clientColumn } from "./links";

// Tax payments, from the form to the confirmed receipt.

const statuses: Record<F24WorkflowStatus, [tone: Tone, label: string]> = {
  bloccato: ["red", "bloccato"],
  da_preparare: ["amber", "da preparare"],
  preparato: ["blue", "preparato"],
  allegato: ["blue", "allegato"],
  pagato: ["green", "pagato"],
  confermato: ["green", "confermato"],
};

/** What its state doesn't say by itself. */
function remarkOn(item: F24OperationalItem): string | undefined {
  if (lacksReceipt(item)) return "senza quietanza";
  return item.status === "bloccato" && item.dueDate < todayUtc() ? "scaduto" : undefined;
}

/** Paid, as far as the client says. */
export function lacksReceipt(item: F24OperationalItem): boolean {
  return isOpenF24(item) && isPaidF24(item) && !item.isProven;
}

export function renderF24List(id: string, items: F24OperationalItem[], empty: Markup): Markup {
  return list({
    id,
    label: "F24 e quietanze",
    columns: [
      { title: "Scadenza", kind: "fit", cell: ({ dueDate }) => formatDate(dueDate), order: ({ dueDate }) => dueDate },
      {
        title: "F24",
        cell: ({ title, detail, attachmentName }) =>
          twoLines(title, [detail, attachmentName].filter(Boolean).join(" - ")),
        order: ({ title }) => title,
        wide: true,
      },
      ...clientColumn<F24OperationalItem>(),
      {
        title: "Importo",
        kind: "amount",
        cell: ({ amount }) => amount > 0 && formatEuro(amount),
        order: ({ amount }) => amount,
      },
      {
        title: "Stato",
        kind: "fit",
        cell: (item) => twoLines(pill(...statuses[item.status]), remarkOn(item)),
        order: ({ status }) => Object.keys(statuses).indexOf(status),
      },
      { title: "Azioni", kind: "fit", cell: renderNextStep },
    ] satisfies Column<F24OperationalItem>[],
    rows: items,
    key: ({ id }) => id,
    settledAs: ({ id }) => recordById(appState.studioF24Workflows, id),
    empty,
  });
}

/** Where the form with which it is paid is completed; while there is none, an empty one for its tax. */
function placeOfForm({ cashDocumentId, pays }: F24OperationalItem): Arguments {
  return cashDocumentId ? { complete: cashDocumentId } : { filter: "f24", ...pays };
}

/** A form that was prepared, but not paid by its day, asks for less than is due by now. */
function placeOfLatePayment({ status, dueDate, cashDocumentId, pays }: F24OperationalItem): Arguments | undefined {
  const isLate = cashDocumentId && pays && status === "bloccato" && dueDate < todayUtc();
  return isLate ? { tab: "latePayments", ...pays } : undefined;
}

function placeButton({ companyId }: F24OperationalItem, label: string, place: Arguments): Content {
  const data = Object.entries(place).map(([name, value]) => html`data-${name}="${value}" `);
  return clientViewButton("cash", companyId, label, html`${data}`);
}

function documentButton(item: F24OperationalItem, label: string): Content {
  return placeButton(item, label, placeOfForm(item));
}

function latePaymentButton(item: F24OperationalItem): Content {
  const place = placeOfLatePayment(item);
  return place && placeButton(item, "Calcola ravvedimento", place);
}

const byDeadline = remembered(
  (items: F24OperationalItem[]) => new Map(items.filter(isOpenF24).map((item) => [item.fiscalDeadlineId, item])),
);

function paymentOf(deadlineId: string): F24OperationalItem | undefined {
  return ifLoaded(() => byDeadline(appState.studioF24Workflows).get(deadlineId));
}

/** The way to the payment that a fiscal deadline asks for; nothing where it asks for none. */
export function paymentButton(deadlineId: string, label: string): Content {
  const item = paymentOf(deadlineId);
  return item && (latePaymentButton(item) || documentButton(item, label));
}

/** Where `paymentButton` leads. */
export function placeOfPayment(deadlineId: string): Arguments {
  const item = paymentOf(deadlineId);
  return item ? (placeOfLatePayment(item) ?? placeOfForm(item)) : { filter: "f24" };
}

/** What comes next for a fiscal deadline, and its amount: once there is the form that pays it, that says so. */
export function deadlinePayment({ id, detail, amount }: FiscalDeadline): Pick<FiscalDeadline, "detail" | "amount"> {
  const item = paymentOf(id);
  return item?.cashDocumentId ? { detail: item.detail, amount: amount ?? item.amount } : { detail, amount };
}

/** What comes next for a form; nothing where it is confirmed, or the document is none. */
export function formButton(documentId: string | undefined, label: string): Content {
  const item = ifLoaded(() =>
    appState.studioF24Workflows.find((one) => one.cashDocumentId === documentId && isOpenF24(one)),
  );
  if (!documentId || !item) return undefined;
  return item.isProven ? confirmButton(item, label) : documentButton(item, label);
}

function confirmButton({ id }: F24OperationalItem, label: string): Markup {
  return html`<button type="button" class="button small" data-action="studio-confirm-f24" data-id="${id}">${label}</button>`;
}

function renderNextStep(item: F24OperationalItem): Content {
  const { status, cashDocumentId, isNeedless, isProven } = item;
  if (status === "confermato") return undefined;
  if (isNeedless) {
    return html`<button type="button" class="button small" data-action="reverse-cash-document" data-id="${cashDocumentId}">Ritira F24</button>`;
  }
  if (!cashDocumentId) return documentButton(item, "Prepara F24");
  if (isProven) return confirmButton(item, "Valida pagamento");
  const receipt = "Completa quietanza";
  const late = latePaymentButton(item);
  if (!late) return documentButton(item, receipt);
  // Two long buttons in one row would cut the names in all rows.
  const place = html`data-studio-open-view="cash" data-company-id="${item.companyId}" data-complete="${cashDocumentId}"`;
  return html`<span class="actions">${late} ${iconButton("paperclip", receipt, place)}</span>`;
}

/** The day of the payment is that of its receipt, whenever the professional confirms it. */
export async function confirmF24(itemId: string): Promise<void> {
  const item = recordById(appState.studioF24Workflows, itemId);
  if (!item) throw new Error("F24 operativo non trovato.");
  const note = await ask({
    question: `Confermare il pagamento di ${formatEuro(item.amount)}: ${item.title}?`,
    label: "Nota interna sulla conferma F24 o quietanza",
    yes: "Valida pagamento",
  });
  if (note === undefined) return;
  await telvara.command("studio.confirmF24Payment", { itemId, paidAt: item.paidAt ?? localToday(), note });
  appState.notice = "Pagamento F24 confermato: la scadenza collegata e completata.";
  await loadAppData();
}
