/*
 * Withdraws a received invoice and undoes what followed from it in the books. On one draft it
 * checks reason, origin and permission, reverses the posted movement, removes the assets bought,
 * looks for payments, releases the note links and at last marks the invoice and writes the audit
 * entry. Some checks throw after the draft has changed, so a draft that failed must be discarded.
 */
import type { Commands, FixedAsset, Invoice, Scope, Snapshot } from "../../../shared/contracts";
import { invoiceTitle, isOwnDocument } from "../../../shared/invoices";
import { standing } from "../../../shared/reversal";
import { reading, recordById } from "../../storage/draft";
import { removeAsset } from "../accounting/fixed-assets";
import { assertMayCorrect, reverseMovement } from "../accounting/reversals";
import { paidAmount } from "../accounting/settlement";
import { appendOperationalAudit, userName } from "../common/audit";
import { requireInvoice } from "../common/company-scope";
import { leaveWithdrawn } from "./note-links";

/**
 * The way back from an import by mistake: the invoice stays in sight and counts nowhere, as if it had never been received.
 * Its file can be imported again.
 */
export function withdrawInvoice(
  draft: Snapshot,
  scope: Scope,
  { invoiceId, reason: given }: Commands["invoice.withdraw"]["payload"],
): Invoice {
  // Blanks at the ends don't count: " errore " is left with six characters and is refused.
  const reason = given?.trim() ?? "";
  if (reason.length < 8) throw new Error("Indica una motivazione di almeno 8 caratteri per ritirare la fattura.");
  const invoice = requireInvoice(draft, invoiceId, scope);
  if (isOwnDocument(invoice)) {
    throw new Error("Si ritirano solo le fatture ricevute: un documento emesso si corregge con una nota.");
  }
  if (invoice.withdrawal) throw new Error("Fattura gia ritirata.");
  assertMayCorrect(draft, scope, invoice);

  const posted = recordById(reading(draft.movements), invoice.accountingMovementId);
  const bought = reading(draft.fixedAssets).filter((asset) => asset.invoiceId === invoiceId);
  // All assets are checked before the reversal starts, since a single one with depreciation blocks
  // the whole withdrawal.
  for (const asset of bought) assertNotDepreciated(draft, asset);
  if (posted) reverseMovement(draft, scope, { movementId: posted.id });
  for (const { id } of bought) removeAsset(draft, id);
  // Counted on the draft as the reversal left it. Any remainder stops the withdrawal, a negative
  // one too.
  if (paidAmount(reading(draft), invoiceId) !== 0) {
    throw new Error("Sulla fattura risultano pagamenti: stornali o collegali alla fattura giusta, poi riprova.");
  }
  leaveWithdrawn(draft, reading(invoice));

  const at = new Date().toISOString();
  // A second attempt is refused because of the withdrawal field, not because of the state.
  Object.assign(invoice, {
    state: "archiviata",
    withdrawal: { reason, at, byName: userName(draft, scope.id) },
    updatedAt: at,
  });
  const message = `${invoiceTitle(invoice)} ritirata. Motivo: ${reason}`;
  appendOperationalAudit(draft, scope, "invoice.withdraw", invoice.companyId, "invoice", invoiceId, message);
  return invoice;
}

/** What it bought was bought with another document, if at all. */
function assertNotDepreciated(data: Snapshot, asset: FixedAsset): void {
  const shares = standing(reading(data.movements)).filter(({ cause }) => cause === "AMMORTAMENTO");
  if (!shares.some(({ fixedAssetId }) => fixedAssetId === asset.id)) return;
  throw new Error(`Sul cespite ${asset.description} risultano quote di ammortamento: stornale prima, poi riprova.`);
}
