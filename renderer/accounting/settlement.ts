/*
 * Lets the user collect, pay or refund one registered invoice. The choice is held in `appState` as
 * two ids, set on opening and dropped on closing, and title and form look the records up again at
 * each rendering, so they follow reloaded data. Submitting reads the form's own fields instead of
 * those ids. It checks invoice, amount and accounting year in that order, and only then sends the
 * command, shows the returned movement in the journal and reloads the data.
 */
import { invoicePayableAmount, type OpenInstallment } from "../../shared/amounts";
import type { Invoice } from "../../shared/contracts";
import { localToday } from "../../shared/dates";
import { formatDate, formatEuro } from "../../shared/format";
import { documentName } from "../../shared/invoices";
import { remembered } from "../../shared/remember";
import { accountOptions } from "../records/accounts";
import { invoicePartyName, withCompany } from "../records/labels";
import { financialAccounts } from "../records/movements";
import { settlementLabel } from "../records/payment-status";
import {
  invoiceResidual,
  listInstallmentsBeforeNotes,
  listOpenInstallments,
  listOpenRegisteredInvoices,
  settledAndCredited,
} from "../records/receivables";
import { recordById } from "../records/records";
import { appState } from "../records/state";
import { telvara } from "../shell/bridge";
import { mayChangeYears } from "../shell/closed-years";
import { typedTexts } from "../shell/forms";
import { loadAppData } from "../shell/loader";
import type { Arguments } from "../shell/registry";
import {
  closeButton,
  emptyState,
  facts,
  field,
  formFoot,
  options,
  renderInfoField,
  TurnedAway,
} from "../ui/components";
import { html, type Markup } from "../ui/html";
import { amountInput, typedNumber } from "../ui/inputs";
import { showJournal } from "./navigation";

// Collecting and paying invoices.

/** The invoice is chosen once: when somebody else settles it meanwhile, no other one may take its place. */
export function openSettlement({ settlementInvoiceId, settlementInstallmentId }: Arguments): void {
  // Without a given id the first open invoice is taken. When nothing is open the id stays
  // undefined, and the form shows its empty state.
  appState.settlementInvoiceId = settlementInvoiceId ?? listOpenRegisteredInvoices()[0]?.id;
  // Assigned even when undefined, so that an installment chosen at an earlier opening does not
  // carry over to this one.
  appState.settlementInstallmentId = settlementInstallmentId;
}

/**
 * An installment id means something only together with its invoice, so both go at once.
 */
export function closeSettlement(): void {
  appState.settlementInvoiceId = appState.settlementInstallmentId = undefined;
}

/**
 * Searches the open invoices only. Once the chosen one is settled this gives undefined, and title
 * and form fall back to their neutral versions instead of moving on to the next invoice.
 */
function selectedSettlementInvoice(): Invoice | undefined {
  return recordById(openInvoices(), appState.settlementInvoiceId);
}

/** Those of the company that the chosen invoice belongs to. */
function openInvoices(): Invoice[] {
  // The company is read from all invoices, because the chosen one may have left the open list. Its
  // company is then still known, and the list does not change under the user.
  return listOpenRegisteredInvoices(recordById(appState.invoices, appState.settlementInvoiceId)?.companyId);
}

export function settlementModalTitle(): string {
  const invoice = selectedSettlementInvoice();
  if (!invoice) return "Registra incasso o pagamento";
  return `${settlementLabel(invoice)} ${invoice.type === "TD04" ? "nota di credito" : "fattura"}`;
}

export function renderSettlementForm(): Markup {
  const invoice = selectedSettlementInvoice();
  // Reached in two cases: nothing is open at all, or the chosen invoice has been settled since the
  // form was opened.
  if (!invoice) {
    return emptyState({
      title: "Nessuna partita registrata da chiudere.",
      text: "Prima registra contabilmente la fattura; poi potrai collegare incasso o pagamento senza reinserire IVA e deducibilita.",
      action: closeButton(),
    });
  }
  // A negative residual is money to give back. With -50 the form speaks of a refund and proposes
  // 50.
  const isRefund = invoiceResidual(invoice) < 0;
  const open = listOpenInstallments(invoice);
  // Two lists of the same installments work together: `offered` decides what can be chosen and the
  // highest amount, `open` what is proposed. A refund concerns the document as a whole, so it
  // offers none.
  const offered = isRefund ? [] : listInstallmentsBeforeNotes(invoice);
  // The remembered installment counts only while it is offered for this invoice. Otherwise the
  // first open one is taken, and if there is none either, the whole residual is settled and the
  // installment field is left out.
  const installment = recordById(offered, appState.settlementInstallmentId) ?? recordById(offered, open[0]?.id);
  // An installment that is offered but no longer in `open` counts as 0 here.
  const openOf = (one: OpenInstallment) => recordById(open, one.id)?.open ?? 0;
  const amount = installment ? openOf(installment) : Math.abs(invoiceResidual(invoice));
  // If an installment has 100 in `offered` and 60 in `open`, the form proposes 60 and accepts up
  // to 100. If it has nothing left in `open`, `amount` is 0 and the field proposes the full 100.
  // Without an installment both values are the residual.
  const most = installment?.open ?? amount;
  const label = settlementLabel(invoice);
  // The id names invoice and installment, so another choice makes another form. The date may run
  // from the day of issue to today.
  return html`
    <form id="settlement-${invoice.id}-${installment?.id}" class="form" data-form="settlement">
      <fieldset class="fields">
        <legend>Partita da regolare</legend>
        ${field(
          { label: "Documento", whole: true },
          html`
            <select id="settlement-invoice" name="invoiceId" required data-settlement-invoice-select>
              ${invoiceOptions(openInvoices(), appState.settledInvoices, appState.customers, invoice.id)}
            </select>`,
        )}
        ${
          installment &&
          field(
            { label: "Rata da regolare", whole: true },
            html`
              <select id="settlement-installment" name="installmentId" data-settlement-installment-select>
                ${options(
                  offered.map((one) => [one.id, installmentLabel(one, openOf(one))]),
                  installment.id,
                )}
              </select>`,
          )
        }
        ${field(
          { label: label.replace("Registra", "Data") },
          html`<input name="date" type="date" required min="${invoice.issueDate}" max="${localToday()}" value="${localToday()}">`,
        )}
        ${field({ label: "Importo" }, amountInput("amount", amount || most, html`min="0.01" max="${most}" required autofocus`))}
        ${field(
          { label: "Conto finanziario" },
          html`<select name="accountCode" required>${accountOptions("", financialAccounts())}</select>`,
        )}
        ${field(
          { label: "Nota", whole: true },
          html`<input name="note" placeholder="Es. bonifico CRO, contanti, pagamento parziale">`,
        )}
      </fieldset>
      ${facts(html`
        ${renderInfoField("Controparte", withCompany(invoicePartyName(invoice), invoice.companyId))}
        ${renderInfoField("Totale documento", formatEuro(invoice.totale))}
        ${renderInfoField("Netto da regolare", formatEuro(invoicePayableAmount(invoice)))}
        ${renderInfoField(isRefund ? "Pagamenti e note di credito" : "Gia regolato", formatEuro(settledAndCredited(invoice)))}
        ${renderInfoField(installment ? "Residuo rata" : isRefund ? "Da rimborsare" : "Residuo", formatEuro(amount))}`)}
      <p class="muted">
        <strong>IVA e deducibilita non vengono richieste:</strong>
        sono gia determinate nella registrazione del documento. Questa operazione movimenta soltanto cliente/fornitore e banca o cassa, mantenendo il collegamento alla fattura.
      </p>
      ${formFoot(label, closeButton())}
    </form>`;
}

/** There may be thousands: they are written once for the same data. */
const invoiceOptions = remembered((invoices: Invoice[], _settled: object, _names: object, chosen: string): Markup => {
  // The two parameters with an underscore are not read here. They only tell `remembered` on what
  // else the texts depend, besides the invoices and the chosen id.
  const choices = invoices.map((invoice): [string, string] => {
    const { id, cycle } = invoice;
    const open = invoiceResidual(invoice);
    // The sign goes before the cycle: a residual of -50 is "Da rimborsare" for issued and received
    // invoices alike, and is then written as 50.
    const action = open < 0 ? "Da rimborsare" : cycle === "attiva" ? "Da incassare" : "Da pagare";
    const residual = formatEuro(Math.abs(open));
    return [id, `${action} - ${documentName(invoice)} - ${invoicePartyName(invoice)} - residuo ${residual}`];
  });
  return options(choices, chosen);
});

/**
 * `open` comes separately because the installment's own `open` is the ceiling from the offered
 * list, while the label tells what is still due.
 */
function installmentLabel({ place, dueDate }: OpenInstallment, open: number): string {
  return `Rata ${place} - scadenza ${formatDate(dueDate)} - residuo ${formatEuro(open)}`;
}

export async function submitSettlement(form: HTMLFormElement): Promise<void> {
  const text = typedTexts(form);
  // Looks through all loaded invoices, not only the open ones, so the error below means that the
  // invoice is gone from the data.
  const invoice = recordById(appState.invoices, text("invoiceId"));
  if (!invoice) throw new Error("La fattura selezionata non e piu disponibile nella sessione corrente.");
  const amount = typedNumber(text("amount"));
  if (amount <= 0) throw new Error("Inserisci un importo maggiore di zero.");

  // Has to be answered before the command is sent, as it decides whether anything is booked for
  // that date at all.
  if (!(await mayChangeYears([text("date")], invoice.companyId))) throw new TurnedAway();
  // The amount is positive for refunds too, and no direction is sent: the cause of the returned
  // movement tells which operation it was. Installment and note are optional, so empty text
  // becomes undefined.
  const movement = await telvara.command("accounting.settleInvoice", {
    invoiceId: invoice.id,
    installmentId: text("installmentId") || undefined,
    date: text("date"),
    amount,
    accountCode: text("accountCode"),
    note: text("note") || undefined,
  });
  // Any cause other than these two is announced as a refund.
  const operation = { INCASSO_FATTURA: "Incasso", PAGAMENTO_FATTURA: "Pagamento" }[movement.cause] ?? "Rimborso";
  // Works with the movement that the command returned, so it need not wait for the reload.
  showJournal(movement, `${operation} registrato e collegato alla fattura ${documentName(invoice)}.`);
  await loadAppData();
}
