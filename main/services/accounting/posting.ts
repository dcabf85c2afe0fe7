/*
 * Turns invoices and credit notes into journal movements, reverses them when a document is refused
 * and restores them when the refusal proves wrong. The document's parts go on one side and the
 * counterparty, with withholding and split VAT, on the other; storeMovement refuses the result if
 * the two sides differ. The invoice keeps the link: accountingMovementId points to its posting,
 * and after a reversal refusedMovementId remembers which movement it was. Restoring depends on
 * that second id and on the reversal recorded on the movement.
 */
import { accounts } from "../../../shared/accounts";
import {
  invoiceAccountingSign,
  invoicePayableAmount,
  linePrice,
  pensionFundLines,
  undeductedVat,
  vatPaidByBuyer,
} from "../../../shared/amounts";
import type {
  AccountingMovement,
  Invoice,
  InvoiceLine,
  InvoiceReference,
  MovementLine,
  Scope,
  Snapshot,
} from "../../../shared/contracts";
import {
  addsOnlyVat,
  correctedInvoiceId,
  documentName,
  isFlatRateInvoice,
  isOwnDocument,
  isRejected,
  isRevenue,
  isToItself,
  standingInvoice,
} from "../../../shared/invoices";
import { bookedLines, chargeAccounts } from "../../../shared/management";
import { sumMoney } from "../../../shared/money";
import { accountingProtocol, invoiceRegistration, registrationFields } from "../../../shared/registration";
import { standing } from "../../../shared/reversal";
import { reading, recordById } from "../../storage/draft";
import { requireInvoice } from "../common/company-scope";
import { invoiceCounterpartyName } from "../common/counterparties";
import { bookPurchasesOf } from "./fixed-assets";
import { automaticMovement, creditLine, debitLine, type MovementEntry, partyAccount, storeMovement } from "./movements";
import { moveToNewCustomer } from "./payments";
import { enterOpposite, takeBack } from "./reversals";

/** The accounts of an invoice's parts and how their lines read. */
const postings = {
  attiva: {
    lineAccount: accounts.services,
    ...chargeAccounts.attiva,
    party: "Cliente",
    withholding: { accountCode: accounts.withheldByCustomers, name: "Ritenuta subita" },
  },
  passiva: {
    lineAccount: accounts.generalCosts,
    ...chargeAccounts.passiva,
    party: "Fornitore",
    withholding: { accountCode: accounts.withheldFromSuppliers, name: "Ritenuta da versare" },
  },
};

/**
 * Input VAT has one fixed account, while a company can choose its own for output VAT.
 */
const inputVat = { accountCode: accounts.inputVat, description: "IVA a credito" };

/** Enters an invoice into the journal, once: asked again, it answers with the movement made then. */
export function postAccounting(draft: Snapshot, scope: Scope, { invoiceId }: InvoiceReference): AccountingMovement {
  // Two views of one invoice: the record receives the registration at the end, the other serves
  // for reading.
  const record = requireInvoice(draft, invoiceId, scope);
  const invoice = reading(record);
  // Comes before the checks on the state, so an invoice already posted gets its movement back even
  // if it could no longer be posted today. An id that leads to no movement is ignored and the
  // invoice is posted anew.
  const posted = reading(draft.movements).find(({ id }) => id === invoice.accountingMovementId);
  if (posted) return posted;
  assertCanBePosted(invoice);

  const now = new Date().toISOString();
  const movement = invoiceMovement(draft, invoice, now);
  const register = invoice.cycle === "passiva" ? "ACQ" : "VEN";
  // Derived from the movement's own date and number, so it can be worked out only once the
  // movement is built, and it is stored with it.
  const protocolNumber = accountingProtocol(movement.date, movement.sequenceNumber, register);
  const stored = storeMovement(draft, scope, { ...movement, protocolNumber });
  const country = recordById(draft.customers, invoice.customerId)?.paese;
  // Written after storing, so a movement refused by storeMovement leaves the invoice unregistered.
  Object.assign(record, invoiceRegistration(invoice, stored, country), { updatedAt: now });
  bookPurchasesOf(draft, scope, invoiceId);
  return stored;
}

/** Takes an invoice out of the books that turned out never to be issued, whatever was collected on it. */
export function reversePosting(draft: Snapshot, scope: Scope, invoice: Invoice, reason = "scartata dallo SDI"): void {
  const { accountingMovementId } = invoice;
  const posted = recordById(reading(draft.movements), accountingMovementId);
  if (posted) takeBack(draft, scope, posted, `Storno fattura ${documentName(invoice)} ${reason}`);
  // The movement's id was read before this loop strips the registration, so it can still be kept
  // as refusedMovementId. An invoice that had no posting loses its registration fields without
  // gaining that id.
  for (const field of registrationFields) delete invoice[field];
  if (posted) invoice.refusedMovementId = accountingMovementId;
}

/**
 * Puts an invoice back as it was in the books that its refusal had taken it out of: it was issued after all. What had
 * gone over to the customer of another invoice in its place is its own customer's again.
 */
export function restorePosting(draft: Snapshot, scope: Scope, invoice: Invoice): void {
  const reason = `Ripristino fattura ${documentName(invoice)}: non era scartata dallo SDI`;
  // These are the transfers that moveToNewCustomer made when another invoice took this one's
  // place. The filter yields a separate list, so the opposites entered in the loop do not disturb
  // it.
  const transfers = standing(reading(draft.movements)).filter(
    ({ invoiceId, cause }) => invoiceId === invoice.id && cause === "GIROCONTO",
  );
  for (const transfer of transfers) enterOpposite(draft, scope, transfer, reason);

  // Has to be looked up before the id is deleted on the next line.
  const posted = recordById(draft.movements, invoice.refusedMovementId);
  delete invoice.refusedMovementId;
  const reversal = recordById(reading(draft.movements), posted?.reversedBy);
  // The journal is not rewritten: the reversal gets an opposite of its own. For a posting of 1,000
  // the three movements read 1,000, -1,000 and 1,000. The invoice is then registered on the first
  // posting again, no longer marked as reversed. If it was never posted, this whole step is
  // skipped.
  if (posted && reversal) {
    enterOpposite(draft, scope, reversal, reason);
    delete posted.reversedBy;
    const country = recordById(draft.customers, invoice.customerId)?.paese;
    Object.assign(invoice, invoiceRegistration(invoice, reading(posted), country));
    bookPurchasesOf(draft, scope, invoice.id);
  }
  // This invoice may itself stand in for an earlier refused one; if it does not, the call returns
  // at once.
  moveToNewCustomer(draft, scope, reading(invoice));
}

function assertCanBePosted(invoice: Invoice): void {
  const { state, sdiState } = invoice;
  if (state === "bozza") throw new Error("La fattura deve essere emessa prima della registrazione contabile.");
  // Concerns the company's own documents; for the others the sending state does not matter.
  if (isOwnDocument(invoice) && sdiState === "non_inviata") {
    throw new Error(
      "La fattura attiva non e ancora stata inviata allo SDI: inviala o esporta XML prima della registrazione contabile definitiva.",
    );
  }
  if (invoice.withdrawal) throw new Error("La fattura e stata ritirata: non si registra.");
  if (isRejected(invoice)) {
    throw new Error("La fattura e scartata: correggi il documento prima della registrazione contabile.");
  }
}

/**
 * The movement bears the issue date, whatever the day of posting. The cause is put together from
 * two choices, so a credit note received from a supplier gives NOTA_CREDITO_PASSIVA.
 */
function invoiceMovement(data: Snapshot, invoice: Invoice, createdAt: string): AccountingMovement {
  const { companyId, cycle, issueDate } = invoice;
  const number = documentName(invoice);
  const creditNote = invoiceAccountingSign(invoice) === -1;
  const registration = `Registrazione fattura ${cycle === "passiva" ? "ricevuta" : "emessa"} ${number}`;
  return automaticMovement(
    data,
    {
      companyId,
      invoiceId: invoice.id,
      date: issueDate,
      cause: `${creditNote ? "NOTA_CREDITO" : "FATTURA"}_${cycle === "passiva" ? "PASSIVA" : "ATTIVA"}`,
      description: creditNote ? `Storno nota di credito ${number}` : registration,
      origin: "fattura",
      lines: invoiceMovementLines(data, invoice, creditNote),
    },
    createdAt,
  );
}

/** The document's parts on one side, its counterparty on the other; a credit note has them the other way round. */
function invoiceMovementLines(data: Snapshot, invoice: Invoice, creditNote: boolean): MovementLine[] {
  const purchase = !isRevenue(invoice);
  const parts = documentEntries(data, invoice);
  const party = partyEntries(data, invoice);
  // A sale has its parts in credit and the customer in debit, a purchase the reverse. A credit
  // note flips either: for one on a sale, false differs from true, so the parts go in debit and
  // the party in credit.
  const [partLine, partyLine] = purchase === creditNote ? [creditLine, debitLine] : [debitLine, creditLine];
  // Affects just the order in which the lines read: parts first on a purchase, counterparty first
  // on a sale.
  return purchase
    ? [...parts.map(partLine), ...party.map(partyLine)]
    : [...party.map(partyLine), ...parts.map(partLine)];
}

function documentEntries(data: Snapshot, invoice: Invoice): MovementEntry[] {
  const { pensionFund, imposta, bolloAmount, discount = 0 } = invoice;
  const { lineAccount, fundAccount, stampDuty, discount: discountEntry } = postings[invoice.cycle];
  const company = recordById(reading(data.companies), invoice.companyId);
  const flatRate = isFlatRateInvoice(company, invoice);
  const outputVat = { accountCode: company?.defaultVatAccount || accounts.outputVat, description: "IVA a debito" };
  // Under the flat-rate scheme, VAT that falls on the buyer goes to an account of its own instead
  // of the usual output VAT.
  const ownVat = flatRate ? { ...outputVat, accountCode: accounts.vatToLiquidate } : outputVat;

  const purchase = !isRevenue(invoice);
  // Shared by the invoice lines and the pension fund, so both are priced under the same scheme.
  const price = (line: Omit<InvoiceLine, "description">) => linePrice(invoice, line, flatRate);
  // An account code that is missing or made of spaces falls back on the default of the cycle.
  const lines = bookedLines(invoice).map((line) => ({
    accountCode: line.accountCode?.trim() || lineAccount,
    description: line.description,
    amount: price(line),
    costCenterCode: line.costCenterCode,
    projectCode: line.projectCode,
  }));
  // Amounts below zero end up on the opposite side. On a purchase where the buyer pays the VAT,
  // 220 fully deductible gives 220 in debit as input VAT and -220, thus 220 in credit, as output
  // VAT. In the same way a discount of 50 on a sale stands in debit among parts in credit. Lines
  // at zero are kept, unless the document adds only VAT.
  return [
    ...(addsOnlyVat(invoice) ? charged(lines) : lines),
    ...charged([
      {
        accountCode: fundAccount,
        description: `Contributo previdenziale ${pensionFund?.fundType}`,
        amount: sumMoney(pensionFundLines(pensionFund), price),
      },
      {
        ...(purchase ? inputVat : outputVat),
        amount: flatRate || isToItself(invoice) ? 0 : imposta - (purchase ? undeductedVat(invoice) : 0),
      },
      { ...ownVat, amount: purchase ? -vatPaidByBuyer(invoice) : 0 },
      { ...stampDuty, amount: addsOnlyVat(invoice) ? 0 : bolloAmount },
      { ...discountEntry, amount: -discount },
    ]),
  ];
}

/** What the counterparty owes or is owed, and what he pays or has withheld for the tax office. */
function partyEntries(data: Snapshot, invoice: Invoice): MovementEntry[] {
  // Nobody owes anything on such a document, so its VAT entries have to balance among themselves.
  if (addsOnlyVat(invoice)) return [];
  const { companyId, cycle, withholding: withheld } = invoice;
  const flatRate = isFlatRateInvoice(recordById(reading(data.companies), companyId), invoice);
  const { party, withholding } = postings[invoice.cycle];
  const owed = invoiceOnWhichIsOwed(data, invoice);
  // Together these entries must equal the document's parts. With 1,000 plus 220 VAT and 200
  // withheld, the customer owes 1,020 and 200 goes to the withholding account. The first entry
  // stays even at zero, because partyAccount later recognises the account by the line with a
  // customerId. Without a withholding the amount is 0 and the entry is dropped, so its unfinished
  // description never reaches the journal.
  return [
    {
      accountCode: partyAccount(data, owed),
      description: `${party} ${invoiceCounterpartyName(data, owed)}`,
      amount: invoicePayableAmount(invoice),
      customerId: owed.customerId,
    },
    ...charged([
      {
        accountCode: withholding.accountCode,
        description: `${withholding.name} ${withheld?.type}`,
        amount: withheld?.amount ?? 0,
      },
      {
        accountCode: accounts.splitPaymentVat,
        description: "IVA split payment non incassata",
        amount: cycle === "passiva" || flatRate ? 0 : vatPaidByBuyer(invoice),
      },
    ]),
  ];
}

/** A note changes what is owed on the invoice that it corrects, or on the one that has replaced it. */
function invoiceOnWhichIsOwed(data: Snapshot, invoice: Invoice): Invoice {
  const invoices = reading(data.invoices);
  const corrected = recordById(invoices, correctedInvoiceId(invoice));
  // A note can thus be booked on the customer of the replacing invoice. A document that corrects
  // nothing found here stands for itself.
  return corrected ? standingInvoice(invoices, corrected) : invoice;
}

/** A document that takes back more VAT than it charges, as bills with an adjustment do, has VAT below zero. */
function charged(entries: MovementEntry[]): MovementEntry[] {
  // Drops zero amounts and keeps negative ones, which debitLine and creditLine turn to the other
  // side.
  return entries.filter(({ amount }) => amount);
}
