/*
 * Lists the risk checks of one invoice, each a condition with a colour and a text, from the
 * invoice itself, its counterparty and the other invoices. Checks that don't hold stay in the list
 * with a false condition. Two indexes over the whole list answer whether a purchase has been
 * integrated and whether a number is used twice, and both leave rejected documents out.
 */
import { companyDefaults } from "./companies";
import type { Counterparty, Invoice, InvoiceLine } from "./contracts";
import { todayUtc } from "./dates";
import { addsOnlyVat, integratesPurchase, isRejected, isReplaced, isToReplace, isUnclassified } from "./invoices";
import { groupBy } from "./lists";
import { remembered } from "./remember";
import type { RiskCheck } from "./risk";
import { isUsualVatRate } from "./vat";

/** Said of each invoice that waits for its posting. */
export const toPost = "Fattura consegnata ma non ancora registrata in contabilita.";

/** Said of a refused invoice, and of the one in its place until that is sent. */
export function remarkOnRefusal(invoice: Invoice): string | undefined {
  // This comes first, so a replacement that is refused in its turn asks for a new one instead of
  // being completed.
  if (isToReplace(invoice)) return "Fattura scartata dallo SDI: scrivi quella che la sostituisce.";
  const isReplacing = invoice.replacesInvoiceId !== undefined && invoice.sdiState === "non_inviata";
  return isReplacing ? "Sostituisce una fattura scartata dallo SDI: completa l'invio." : undefined;
}

/** What an invoice itself gives reason to look at twice. It may have a double among the others. */
export function invoiceChecks(invoice: Invoice, customer: Counterparty | undefined, invoices: Invoice[]): RiskCheck[] {
  // A refused or withdrawn invoice that is archived has nothing left to check. For a purchase,
  // `customer` is the supplier.
  if (isReplaced(invoice)) return [];
  const { cycle, type, state, sdiState, dueDate, bolloVirtuale, bolloAmount } = invoice;
  const sale = cycle === "attiva";
  const delivered = sdiState === "consegnata";
  const refusal = remarkOnRefusal(invoice);
  // The lines are judged with the cycle, the document with its type alone: a TD17 entered as a
  // sale still gets the reverse charge warning, but its negative prices are flagged. A due date of
  // today has not passed yet.
  return [
    [refusal !== undefined, "rosso", refusal ?? ""],
    [sale && !canReceive(customer), "giallo", "Anagrafica cliente incompleta per invio e recapito FatturaPA."],
    [!sale && !invoice.supplierName, "giallo", "Fornitore non identificato o senza categoria collegata."],
    [
      sale && sdiState === "non_inviata" && state !== "bozza",
      "giallo",
      "Fattura attiva non ancora inviata allo SDI: completa l'invio prima della registrazione contabile definitiva.",
    ],
    ...invoice.lines.flatMap((line) => lineChecks(line, integratesPurchase(invoice))),
    [
      type === "TD04" && !invoice.withdrawal,
      "rosso",
      "Nota di credito: verificare collegamento alla fattura originaria.",
    ],
    [
      integratesPurchase({ type }) || isToIntegrate(invoice, customer, invoices),
      "rosso",
      "Documento reverse charge/estero: verifica professionale consigliata.",
    ],
    [type === "TD20", "rosso", "Autofattura da regolarizzazione: caso potenzialmente complesso."],
    [bolloVirtuale && !(bolloAmount > 0), "giallo", "Bollo virtuale indicato senza importo bollo."],
    [sale && delivered && !invoice.accountingMovementId, "giallo", toPost],
    [
      dueDate < todayUtc() && !delivered && !isRejected(invoice),
      "giallo",
      "Scadenza passata senza consegna/chiusura evidente.",
    ],
    [hasTwin(invoice, invoices), "rosso", "Possibile fattura duplicata per numero, anno e ciclo."],
  ];
}

/**
 * Holds the ids of the purchases that already have their integration. A rejected one doesn't
 * count, so its purchase is flagged again.
 */
const integratedIds = remembered(
  (invoices: Invoice[]) =>
    new Set(
      invoices
        .filter((invoice) => addsOnlyVat(invoice) && !isRejected(invoice))
        .map(({ relatedInvoiceId }) => relatedInvoiceId),
    ),
);

/** A supplier abroad charges no VAT: the company does, with a document of its own. */
function isToIntegrate(invoice: Invoice, supplier: Counterparty | undefined, invoices: Invoice[]): boolean {
  const { id, cycle, imposta } = invoice;
  // A missing or blank country counts as the company's default one, and " de " is read as "DE".
  const isFromAbroad = (supplier?.paese?.trim().toUpperCase() || companyDefaults.paese) !== companyDefaults.paese;
  if (cycle !== "passiva" || !isFromAbroad || imposta !== 0 || isRejected(invoice)) return false;
  return !integratedIds(invoices).has(id);
}

/** A private person has no VAT number; a company is found by its own, whether or not its tax code is known. */
function canReceive({ partitaIva, codiceFiscale, codiceSdi, pec }: Partial<Counterparty> = {}): boolean {
  // One tax identifier and one address are enough: a tax code with a PEC passes, a VAT number
  // alone doesn't. A missing customer is read as an empty one and fails.
  return Boolean((partitaIva || codiceFiscale) && (codiceSdi || pec));
}

function lineChecks(line: InvoiceLine, mayBeCredit: boolean): RiskCheck[] {
  // The empty default keeps a missing nature out of the pattern test below, which would otherwise
  // read it as the text "undefined".
  const { description, quantity, unitPrice, vatRate, vatNature = "" } = line;
  const named = `Riga "${description}"`;
  // A price below zero is accepted only where `mayBeCredit` is set; a quantity of zero or less
  // never is. The last pattern wants a digit after the point: "N6.3" matches, "N6" doesn't.
  return [
    [!description.trim(), "giallo", "Riga fattura senza descrizione articolo/servizio."],
    [!(quantity > 0) || (unitPrice < 0 && !mayBeCredit), "rosso", `${named} con quantita o prezzo non coerente.`],
    [vatRate === 0 && !vatNature, "giallo", `${named} con IVA 0 senza natura IVA.`],
    [vatRate > 0 && vatNature !== "", "giallo", `${named} con natura IVA su aliquota positiva.`],
    [!isUsualVatRate(vatRate), "giallo", `Aliquota IVA ${vatRate}% da verificare.`],
    [isUnclassified(line), "giallo", `${named} senza conto o centro costo/ricavo.`],
    [/^N6\.[1-9]$/.test(vatNature), "rosso", `${named} con natura reverse charge: verificare integrazione IVA.`],
  ];
}

/**
 * Numbers are grouped as they are written, so "12" and "0012" don't meet as doubles.
 */
const documentsByNumber = remembered((invoices: Invoice[]) => groupBy(invoices, ({ number }) => number));

/** Each supplier counts his own documents. The number of a refused one is free again. */
function hasTwin(invoice: Invoice, invoices: Invoice[]): boolean {
  if (isRejected(invoice)) return false;
  const { id, companyId, customerId, cycle, year, number } = invoice;
  const alike = documentsByNumber(invoices).get(number) ?? [];
  // The list holds the invoice itself, hence the comparison of ids. Two sales numbered 12 in one
  // year are doubles whoever the customers are; two purchases numbered 12 only when they share the
  // supplier.
  return alike.some(
    (other) =>
      other.id !== id &&
      !isRejected(other) &&
      other.companyId === companyId &&
      other.cycle === cycle &&
      other.year === year &&
      (cycle === "attiva" || other.customerId === customerId),
  );
}
