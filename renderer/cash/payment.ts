/*
 * Settles what is still owed on a cash document through a dialog. Opening it stores just the
 * document's id in the app state; title, form and submission each look the document up again by
 * that id, so all of them see the data as last loaded. Submitting checks the year, sends the
 * payment over the bridge, closes the dialog, reloads the data and leaves a notice.
 */
import { cashDocumentTypeLabel, openCashAmount } from "../../shared/cash";
import type { CashLedgerDocument } from "../../shared/contracts";
import { localToday } from "../../shared/dates";
import { formatDate, formatEuro } from "../../shared/format";
import { accountOptions } from "../records/accounts";
import { financialAccounts } from "../records/movements";
import { cashPaymentLabel } from "../records/payment-status";
import { recordById } from "../records/records";
import { appState } from "../records/state";
import { telvara } from "../shell/bridge";
import { mayChangeYears } from "../shell/closed-years";
import { typedTexts } from "../shell/forms";
import { loadAppData } from "../shell/loader";
import { endModal } from "../shell/modals";
import type { Arguments } from "../shell/registry";
import { closeButton, emptyState, facts, field, formFoot, renderInfoField, TurnedAway } from "../ui/components";
import { html, type Markup } from "../ui/html";
import { amountInput, typedNumber } from "../ui/inputs";

// Paying a receipt that was entered as unpaid.

export function openCashPayment({ documentId }: Arguments): void {
  appState.paidCashDocumentId = documentId;
}

function paidDocument(): CashLedgerDocument | undefined {
  return recordById(appState.cashDocuments, appState.paidCashDocumentId);
}

/**
 * Falls back to a general title when the stored id finds no document, the same case for which the
 * form shows its empty state.
 */
export function cashPaymentTitle(): string {
  const document = paidDocument();
  return document ? cashPaymentLabel(document) : "Registra pagamento";
}

export function renderCashPaymentForm(): Markup {
  const document = paidDocument();
  const open = document ? openCashAmount(document) : 0;
  // A document that has gone and one with nothing left to pay end in the same message, so the form
  // below has a document and an open amount other than zero to use as value and upper limit.
  if (!document || open === 0) {
    return emptyState({
      title: "Il documento risulta gia pagato.",
      text: "Un collega puo averlo registrato nel frattempo.",
      action: closeButton(),
    });
  }
  // Without financial accounts the whole field is left out, as a required select with no choices
  // could not be submitted; the command then goes without an account code.
  const accounts = financialAccounts();
  return html`
    <form id="cash-payment-${document.id}" class="form" data-form="cash-payment">
      ${facts(html`
        ${renderInfoField("Soggetto", document.subjectName)}
        ${renderInfoField("Documento", `${cashDocumentTypeLabel(document.type)} del ${formatDate(document.date)}`)}
        ${renderInfoField("Residuo", formatEuro(open))}`)}
      <div class="fields">
        ${field(
          { label: "Data" },
          html`<input name="date" type="date" required min="${document.date}" max="${localToday()}" value="${localToday()}">`,
        )}
        ${field({ label: "Importo" }, amountInput("amount", open, html`min="0.01" max="${open}" required autofocus`))}
        ${
          accounts.length > 0 &&
          field(
            { label: "Conto finanziario" },
            html`<select name="accountCode" required>${accountOptions("", accounts)}</select>`,
          )
        }
        ${field({ label: "Nota", whole: true }, html`<input name="note" placeholder="Es. bonifico CRO, contanti">`)}
      </div>
      ${formFoot(cashPaymentLabel(document), closeButton())}
    </form>`;
}

export async function submitCashPayment(form: HTMLFormElement): Promise<void> {
  const text = typedTexts(form);
  const document = paidDocument();
  if (!document) throw new Error("Il documento non e piu disponibile.");
  // What counts is the year of the payment, not that of the document: one dated December and paid
  // in January is checked for the new year. The check comes before the command, so a refusal
  // leaves nothing recorded.
  if (!(await mayChangeYears([text("date")], document.companyId))) throw new TurnedAway();
  const { paymentStatus } = await telvara.command("cash.payDocument", {
    documentId: document.id,
    date: text("date"),
    amount: typedNumber(text("amount")),
    accountCode: text("accountCode") || undefined,
    note: text("note") || undefined,
  });
  // Reached only once the command has succeeded; a failure throws earlier and does not close the
  // dialog here.
  endModal();
  await loadAppData();
  // Whether a rest stays open is taken from the command's answer, because the document held here
  // was read before the payment. An "entrata" answered with "parziale" gives "Incasso registrato
  // in prima nota: il resto rimane aperto."
  appState.notice = `${document.direction === "entrata" ? "Incasso" : "Pagamento"} registrato in prima nota${paymentStatus === "parziale" ? ": il resto rimane aperto" : ""}.`;
}
