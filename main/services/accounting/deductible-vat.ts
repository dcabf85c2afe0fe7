/*
 * Changes the deductible VAT share of a received invoice and carries the consequences through the
 * draft: first the invoice, then the notes that correct it, last an audit entry. `changeShares`
 * does the work for both: it takes back the journal entry, writes the new lines, adjusts the fixed
 * assets and posts again. A closed VAT period refuses the change of the invoice, but merely leaves
 * a note as it is.
 */
import { deductibleShare, linePrice } from "../../../shared/amounts";
import type { Commands, Invoice, InvoiceLine, Scope, Snapshot } from "../../../shared/contracts";
import { proposedShare, withShares } from "../../../shared/deductibility";
import {
  correctedInvoiceId,
  documentName,
  invoiceTitle,
  isFlatRateInvoice,
  isRejected,
} from "../../../shared/invoices";
import { differs, isPercentage } from "../../../shared/money";
import { closedLiquidation } from "../../../shared/vat";
import { reading, recordById } from "../../storage/draft";
import { recordsOfCompany } from "../../storage/remember";
import { appendOperationalAudit } from "../common/audit";
import { requireInvoice } from "../common/company-scope";
import { upsertFixedAsset } from "./fixed-assets";
import { postAccounting } from "./posting";
import { assertMayCorrect, takeBack } from "./reversals";

/** Changes how much of the VAT of a purchase is deducted, until its period is closed. */
export function setDeductibleVat(
  draft: Snapshot,
  scope: Scope,
  { invoiceId, lineId, vatRecoverabilityPercent: share }: Commands["invoice.setDeductibleVat"]["payload"],
): Invoice {
  const invoice = requireInvoice(draft, invoiceId, scope);
  if (invoice.cycle !== "passiva" || isRejected(invoice)) {
    throw new Error("L'IVA detraibile si indica per le fatture ricevute che contano nei registri.");
  }
  if (!isPercentage(share)) throw new Error("La percentuale di IVA detraibile deve essere compresa tra 0 e 100.");
  const closed = closedPeriodOf(draft, invoice);
  if (closed) throw new Error(`Il periodo IVA ${closed} e chiuso: riaprilo per cambiare l'IVA detraibile.`);

  // Without a `lineId` the share goes to every line. With one, the others return the share they
  // have: lines at 100 and 40, the first set to 50, end at 50 and 40.
  changeShares(draft, scope, invoice, (line) => (lineId && line.id !== lineId ? deductibleShare(line) : share));
  // Its notes give back what it has deducted.
  const company = recordById(reading(draft.companies), invoice.companyId)!;
  // Read after the change above, so that the notes get their proposal from the new shares.
  const corrected = reading(recordById(draft.invoices, invoiceId)!);
  const notes = recordsOfCompany(reading(draft.invoices), invoice.companyId).filter(
    (note) => correctedInvoiceId(note) === invoiceId && !isRejected(note),
  );
  // A note can fall in another period than its invoice, so its own date decides.
  for (const { id } of notes.filter((note) => !closedPeriodOf(draft, note))) {
    changeShares(
      draft,
      scope,
      recordById(draft.invoices, id)!,
      proposedShare(company, reading(draft.accounts), corrected),
    );
  }
  const message = `${invoiceTitle(invoice)}: IVA detraibile al ${share}%.`;
  appendOperationalAudit(draft, scope, "invoice.setDeductibleVat", invoice.companyId, "invoice", invoiceId, message);
  return invoice;
}

/** The VAT period of an invoice, once it is closed. */
export function closedPeriodOf(data: Snapshot, { companyId, issueDate }: Invoice): string | undefined {
  const company = recordById(reading(data.companies), companyId);
  return closedLiquidation(reading(data.vatLiquidations), company, issueDate)?.period;
}

/** What is in the journal is entered anew, and an asset costs what its line does now. */
function changeShares(draft: Snapshot, scope: Scope, invoice: Invoice, shareOf: (line: InvoiceLine) => number): void {
  const before = reading(invoice);
  const after = withShares(before, shareOf);
  // Lines are compared by place, so `withShares` must keep their order. Equal shares leave the
  // journal alone and skip `assertMayCorrect`.
  const isChanged = after.lines.some((line, place) => deductibleShare(line) !== deductibleShare(before.lines[place]!));
  if (isChanged) assertMayCorrect(draft, scope, before);
  const posted = isChanged && recordById(reading(draft.movements), before.accountingMovementId);
  if (posted) takeBack(draft, scope, posted, `Storno fattura ${documentName(before)}: cambia l'IVA detraibile`);
  const { lines, pensionFund } = after;
  Object.assign(invoice, { lines, pensionFund, updatedAt: new Date().toISOString() });

  const flatRate = isFlatRateInvoice(recordById(reading(draft.companies), before.companyId), before);
  for (const asset of reading(draft.fixedAssets).filter(({ invoiceId }) => invoiceId === before.id)) {
    // The line of an asset is found by its price under the old shares, then followed by id to its
    // new price. An asset whose cost fits no line stays as it is.
    const line = before.lines.find((one) => !differs(linePrice(before, one, flatRate), asset.historicalCost));
    const now = after.lines.find(({ id }) => id === line?.id);
    if (now) upsertFixedAsset(draft, scope, { ...asset, historicalCost: linePrice(after, now, flatRate) });
  }
  // Comes last because the invoice is passed by id and must hold its new lines by now. One that
  // was not in the journal before is not entered here.
  if (posted) postAccounting(draft, scope, { invoiceId: before.id });
}
