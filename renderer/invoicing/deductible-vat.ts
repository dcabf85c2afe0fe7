/*
 * Renders the footer on deductible VAT under the lines of an invoice and handles the form inside
 * it. Rendering goes from the cases with nothing to show, through the flat-rate scheme with its
 * fixed zero, to the general case with amounts and form. The form carries the id of its invoice,
 * by which the submit handler finds the record again before it sends the new share and reloads the
 * data.
 */
import { deductedVat, deductibleShare } from "../../shared/amounts";
import type { Invoice } from "../../shared/contracts";
import { proposedShare } from "../../shared/deductibility";
import { formatEuro } from "../../shared/format";
import { isFlatRateInvoice, isRejected } from "../../shared/invoices";
import { closedLiquidation } from "../../shared/vat";
import { mayCorrectReceived } from "../records/access";
import { recordById } from "../records/records";
import { appState, ifLoaded } from "../records/state";
import { telvara } from "../shell/bridge";
import { mayChangeYears } from "../shell/closed-years";
import { showSaved, typedTexts } from "../shell/forms";
import { loadAppData } from "../shell/loader";
import { options, TurnedAway } from "../ui/components";
import { html, type Markup, nothing } from "../ui/html";
import { formatNumber, numberInput, typedNumber } from "../ui/inputs";

/** How much of the VAT of a purchase is deducted, and the way to change it until its period is closed. */
export function renderDeductibleVat(invoice: Invoice): Markup {
  const { id, cycle, companyId, issueDate, imposta, lines } = invoice;
  const company = recordById(appState.companies, companyId);
  // Sales, invoices of an unknown company and those without VAT have nothing to deduct.
  if (cycle !== "passiva" || !company || imposta === 0) return nothing;
  if (isRejected(invoice)) return nothing;
  if (isFlatRateInvoice(company, invoice)) {
    return html`
      <footer class="panel-foot" data-key="deductible-vat">
        <p><strong>IVA detraibile</strong> ${formatEuro(0)} su ${formatEuro(imposta)}: nel regime forfettario è un costo.</p>
      </footer>`;
  }

  const closed = ifLoaded(() => closedLiquidation(appState.vatLiquidations, company, issueDate));
  // Lines at a rate of zero carry no VAT. Left in, they would add their own share to the
  // comparison below and could lower the proposal.
  const taxed = lines.filter(({ vatRate }) => vatRate > 0);
  const shares = new Set(taxed.map(deductibleShare));
  // The lowest proposal of all taxed lines: 100 and 40 give 40. Without taxed lines `Math.min`
  // returns Infinity, which the next condition turns down.
  const proposed = Math.min(...taxed.map(proposedShare(company, appState.accounts)));
  // The proposal is shown only while the period is open, at least one line has no share set and
  // the rules propose less than the full VAT.
  const isUndecided = !closed && taxed.some((line) => line.vatRecoverabilityPercent === undefined) && proposed < 100;
  const choices = taxed.map((line): [string, string] => [
    line.id,
    `${line.description} (${formatNumber(deductibleShare(line))}%)`,
  ]);
  // The value the form starts with. Lines that all have 40 give 40, while 100 and 40 have no
  // common value, so the field stays empty and must be typed.
  const share = isUndecided ? proposed : shares.size === 1 ? [...shares][0] : undefined;
  return html`
    <footer class="panel-foot" data-key="deductible-vat">
      <p>
        <strong>IVA detraibile</strong> ${formatEuro(deductedVat(invoice))} su ${formatEuro(imposta)}.
        ${isUndecided && html`Le regole fiscali dell'azienda propongono il ${formatNumber(proposed)}%.`}
        ${closed && html`Il periodo IVA ${closed.period} e chiuso.`}
      </p>
      ${
        !closed &&
        mayCorrectReceived(invoice) &&
        html`
          <form id="deductible-vat-${id}" class="one-field" data-form="deductible-vat" data-invoice="${id}">
            ${choices.length > 1 && html`<select name="lineId" aria-label="Riga">${options([["", "Tutte le righe"], ...choices], "")}</select>`}
            ${numberInput("share", share, html`min="0" max="100" required aria-label="IVA detraibile, in percentuale" placeholder="%"`)}
            <button class="button">Cambia %</button>
          </form>`
      }
    </footer>`;
}

export async function submitDeductibleVat(form: HTMLFormElement): Promise<void> {
  const text = typedTexts(form);
  const invoice = recordById(appState.invoices, form.dataset.invoice)!;
  // Only a posted invoice raises the question about its year. A refusal throws before the command,
  // so nothing is changed.
  if (invoice.accountingMovementId && !(await mayChangeYears([invoice.issueDate], invoice.companyId)))
    throw new TurnedAway();
  // An empty `lineId` stands for "Tutte le righe" and is sent as undefined. The same happens with
  // a single taxed line, where no choice is drawn.
  const changed = await telvara.command("invoice.setDeductibleVat", {
    invoiceId: invoice.id,
    lineId: text("lineId") || undefined,
    vatRecoverabilityPercent: typedNumber(text("share")),
  });
  await loadAppData();
  showSaved(form);
  appState.notice = `IVA detraibile: ${formatEuro(deductedVat(changed))} su ${formatEuro(changed.imposta)}.`;
}
