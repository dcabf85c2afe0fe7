/*
 * Takes back journal movements and cash documents by asking the backend for the opposite entry,
 * and shows what has been reversed. Both reversals follow one path: find the record, work out in
 * words what will change, ask for consent, send the command, reload the data and leave a notice.
 * The wording comes from the state as it stands before the command, so it has to be built first.
 * Nothing is caught on the way, so a failed command or reload reaches the caller and no notice of
 * success is set.
 */
import { accountingMovementAmount, isInvoiceSettlementMovement, refundCause } from "../../shared/amounts";
import { onlyMovesMoney } from "../../shared/cash";
import type { AccountingMovement, CashLedgerDocument } from "../../shared/contracts";
import { isAssetPurchase } from "../../shared/fixed-assets";
import { formatDate, formatEuro } from "../../shared/format";
import { documentName } from "../../shared/invoices";
import { stands } from "../../shared/reversal";
import { mayAsk } from "../records/access";
import { cashDocumentOfMovement } from "../records/movements";
import { recordById } from "../records/records";
import { appState, ifLoaded } from "../records/state";
import { telvara } from "../shell/bridge";
import { changedClosing, changedLiquidation } from "../shell/closed-years";
import { loadAppData } from "../shell/loader";
import { confirmed } from "../ui/components";
import { type Content, html, nothing } from "../ui/html";

// The way back from what was entered by mistake.

export function renderReverseButton(movement: AccountingMovement): Content {
  // The button needs both the right to reverse and a movement that still stands.
  if (!mayAsk("accounting.reverseMovement") || !stands(movement)) return nothing;
  return html`<button type="button" class="button" data-action="reverse-movement" data-id="${movement.id}">Storna</button>`;
}

/** Of a record that was taken back: since when, and by which movement. */
export function renderReversed(what: string, reversedBy: string | undefined): Content {
  if (!reversedBy) return nothing;
  // The notice can be drawn before the movements are loaded; it then still says that the record no
  // longer counts, but without date and link.
  const reversal = ifLoaded(() => recordById(appState.movements, reversedBy));
  const link =
    reversal &&
    html` il ${formatDate(reversal.createdAt.slice(0, 10))} con la <button type="button" class="link-button" data-detail="movement" data-id="${reversedBy}">registrazione ${reversal.sequenceNumber}</button>`;
  return html`<section class="notice"><p><strong>${what}</strong>${link}: non conta piu in nessun calcolo.</p></section>`;
}

/** What follows for everything that rests on a movement. */
function consequenceOf(movement: AccountingMovement): string {
  // The first matching case wins, from the invoice's own registration to settlements, cash
  // documents and fixed assets. An empty answer means that nothing else is affected.
  const { id, invoiceId, fixedAssetId, date } = movement;
  const invoice = recordById(appState.invoices, invoiceId);
  // Other movements can carry the same invoice id; only the one the invoice points back to is its
  // registration.
  if (invoice && invoice.accountingMovementId === id) {
    return `la fattura ${documentName(invoice)} torna da registrare`;
  }
  // The cause tells the direction: undoing a refund leaves the amount to be refunded again,
  // undoing a payment reopens the invoice for it.
  if (invoice && isInvoiceSettlementMovement(movement)) {
    const amount = formatEuro(accountingMovementAmount(movement));
    return movement.cause === refundCause
      ? `restano da rimborsare ${amount} sulla fattura ${documentName(invoice)}`
      : `la fattura ${documentName(invoice)} torna aperta per ${amount}`;
  }
  const document = cashDocumentOfMovement(appState.cashDocuments).get(id);
  if (document) return consequenceOfDocument(document);
  const asset = recordById(appState.fixedAssets, fixedAssetId);
  if (!asset) return "";
  // A movement tied to an asset is either its purchase or a yearly quota, named by the year of its
  // date: 2025-12-31 gives "la quota 2025".
  return isAssetPurchase(movement)
    ? `il cespite ${asset.description} lascia il registro e il suo costo torna tra quelli della fattura`
    : `la quota ${date.slice(0, 4)} del cespite ${asset.description} torna da registrare`;
}

/**
 * The text starts in lower case because it also continues a sentence about a movement; the
 * reversal of a document capitalises it. It is never empty, which that step relies on.
 */
function consequenceOfDocument({ type, paymentStatus }: CashLedgerDocument): string {
  if (type === "f24") return `l'F24 non ${paymentStatus === "pagato" ? "risulta piu versato" : "conta piu"}`;
  return type === "estratto_conto" ? "il movimento bancario non conta piu" : "il documento esce da IVA, costi e cassa";
}

/** The VAT that a document takes with it out of a period that was liquidated with it. */
function changedVatPeriod(document: CashLedgerDocument | undefined): string {
  // Without a document, with a rate of 0 or with a mere transfer of money there is no VAT to warn
  // about.
  if (!document || document.vatRate === 0 || onlyMovesMoney(document)) return "";
  return changedLiquidation(document.date, document.companyId);
}

export async function reverseMovement(movementId: string): Promise<void> {
  const movement = recordById(appState.movements, movementId);
  if (!movement) return;
  const consequence = consequenceOf(movement);
  const changed = changedVatPeriod(cashDocumentOfMovement(appState.cashDocuments).get(movementId));
  // An empty consequence drops its whole clause, with the comma and "e", so the sentence ends
  // after "data".
  const agreed = await confirmed({
    question: `Stornare la registrazione ${movement.sequenceNumber}?`,
    text: `In prima nota entra la scrittura opposta con la stessa data${consequence && `, e ${consequence}`}.${changed}${changedClosing(movement.date, movement.companyId)}`,
    yes: "Storna",
  });
  if (!agreed) return;
  const reversal = await telvara.command("accounting.reverseMovement", { movementId });
  await loadAppData({ sync: false, silent: true });
  appState.notice = `Registrazione ${movement.sequenceNumber} stornata con la ${reversal.sequenceNumber}: ora puoi inserire quella giusta.`;
}

export async function reverseCashDocument(documentId: string): Promise<void> {
  const document = recordById(appState.cashDocuments, documentId);
  if (!document) return;
  // Does double duty: it adds the clause about the journal and, when empty, also suppresses the
  // warning about closed years, as a document without a movement leaves the journal untouched.
  const inJournal = document.movementId ? ", e in prima nota entra la scrittura opposta" : "";
  const consequence = consequenceOfDocument(document);
  const agreed = await confirmed({
    question: `Stornare ${formatEuro(document.total)} - ${document.subjectName}?`,
    text: `${consequence[0]!.toUpperCase()}${consequence.slice(1)}${inJournal}.${changedVatPeriod(document)}${inJournal && changedClosing(document.date, document.companyId)}`,
    yes: "Storna",
  });
  if (!agreed) return;
  await telvara.command("cash.reverseDocument", { documentId });
  await loadAppData({ sync: false, silent: true });
  appState.notice = "Documento stornato: ora puoi caricare quello giusto.";
}
