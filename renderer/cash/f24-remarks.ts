import type { F24Row } from "../../shared/contracts";
import { formatEuro } from "../../shared/format";
import { roundMoney, sumMoney } from "../../shared/money";
import { calculationOf, costOfDelay, costOfExtension, remarkOnDelay } from "../../shared/ravvedimento";
import { contributionsIn, taxKey } from "../../shared/taxes";
import { openTax } from "../records/open-taxes";
import { appState, ifLoaded } from "../records/state";

// What there is to say of an F24 form before it is saved.

/** A form that was made for a late payment costs more with each day. */
export function remarkOnLatePayment(paid: number, paidOn: string): string {
  const calculated = ifLoaded(() => calculationOf(appState.ravvedimentoHistory, appState.cashDocumentId));
  return remarkOnDelay(calculated, { paid, paidOn }) ?? "";
}

/** What a late payment lacks that brings neither penalty nor interest. INPS asks for its own by itself. */
export function remarkOnMissingPenalty(rows: F24Row[], paidOn: string): string {
  const late = rows.flatMap(({ amount, surcharge = 0, ...row }) => {
    const tax = openTax(taxKey(row));
    if (!tax || tax.taxType === "inps" || paidOn <= tax.dueDate || surcharge > tax.surcharge) return [];
    const { dueDate, firstDueDate = dueDate, taxType } = tax;
    const taxAmount = amount - surcharge - contributionsIn(amount - surcharge, tax);
    const payment = { taxAmount, dueDate, taxType, paymentDate: paidOn };
    const extension = costOfExtension({ ...payment, dueDate: firstDueDate });
    return { cost: extension ?? costOfDelay(payment), isExtended: extension !== undefined };
  });
  const cost = sumMoney(late, (payment) => payment.cost);
  if (cost === 0) return "";
  return late.every(({ isExtended }) => isExtended)
    ? `Fino al 30 luglio si versa senza sanzione con lo 0,40% in piu, ${formatEuro(cost)}: aggiungili all'importo.`
    : `Oltre la scadenza il ravvedimento costa ${formatEuro(cost)} di sanzione e interessi: aggiungili all'importo.`;
}

/**
 * What becomes of the VAT credit that was taken off: whoever pays more than was asked for keeps it, unless he has paid with
 * it.
 */
export function remarkOnCredit(rows: F24Row[], paidWithIt: number): string {
  const [vat] = rows.flatMap((row) => {
    const tax = openTax(taxKey(row));
    return tax?.earlierCredit && row.amount > 0 ? [{ tax, credit: tax.earlierCredit, paid: row.amount }] : [];
  });
  if (!vat) return "";
  const { tax, credit, paid } = vat;
  const used = Math.max(0, Math.min(credit, roundMoney((tax.left ?? 0) + credit - paid)));
  const kept = roundMoney(credit - used - paidWithIt);
  if (used === 0 && kept <= 0) return "";
  return kept > 0
    ? `Il credito IVA di ${formatEuro(kept)} resta per il prossimo periodo: se ha gia pagato altri tributi, registra anche quell'F24.`
    : `Credito periodi precedenti ${formatEuro(used)} gia detratto.`;
}
