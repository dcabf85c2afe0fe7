import { accounts } from "../../../shared/accounts";
import { invoiceAccountingSign, invoiceLineTaxable, invoicePayableAmount } from "../../../shared/amounts";
import type {
  AccountingMovement,
  Invoice,
  InvoiceReference,
  MovementLine,
  Scope,
  Snapshot,
} from "../../../shared/contracts";
import { documentName, isAdjustmentNote } from "../../../shared/invoices";
import { accountingProtocol, invoiceRegistration } from "../../../shared/registration";
import { reading, recordById } from "../../storage/draft";
import { requireInvoice } from "../common/company-scope";
import { invoiceCounterpartyName } from "../common/counterparties";
import { automaticMovement, creditLine, debitLine, type MovementEntry, partyAccount, storeMovement } from "./movements";

/** The accounts of an invoice's parts and how their lines read. */
const postings = {
  attiva: {
    lineAccount: accounts.services,
    fundAccount: accounts.pensionFundRevenues,
    vat: { accountCode: accounts.outputVat, description: "IVA a debito" },
    stampDuty: { accountCode: accounts.services, description: "Addebito bollo virtuale" },
    party: "Cliente",
    withholding: { accountCode: accounts.withheldByCustomers, name: "Ritenuta subita" },
  },
  passiva: {
    lineAccount: accounts.generalCosts,
    fundAccount: accounts.pensionFundCosts,
    vat: { accountCode: accounts.inputVat, description: "IVA a credito" },
    stampDuty: { accountCode: accounts.taxes, description: "Bollo su fattura ricevuta" },
    party: "Fornitore",
    withholding: { accountCode: accounts.withheldFromSuppliers, name: "Ritenuta da versare" },
  },
};

/** Enters an invoice into the journal, once: asked again, it answers with the movement made then. */
export function postAccounting(draft: Snapshot, scope: Scope, { invoiceId }: InvoiceReference): AccountingMovement {
  const record = requireInvoice(draft, invoiceId, scope);
  const invoice = reading(record);
  const posted = reading(draft.movements).find(({ id }) => id === invoice.accountingMovementId);
  if (posted) return posted;
  assertCanBePosted(invoice);

  const now = new Date().toISOString();
  const movement = invoiceMovement(draft, invoice, now);
  const register = invoice.cycle === "passiva" ? "ACQ" : "VEN";
  const protocolNumber = accountingProtocol(movement.date, movement.sequenceNumber, register);
  const stored = storeMovement(draft, scope, { ...movement, protocolNumber });
  const country = recordById(draft.customers, invoice.customerId)?.paese;
  Object.assign(record, invoiceRegistration(invoice, stored, country), { updatedAt: now });
  return stored;
}

function assertCanBePosted({ cycle, state, sdiState }: Invoice): void {
  if (state === "bozza") throw new Error("La fattura deve essere emessa prima della registrazione contabile.");
  if (cycle === "attiva" && sdiState === "non_inviata") {
    throw new Error(
      "La fattura attiva non e ancora stata inviata allo SDI: inviala o esporta XML prima della registrazione contabile definitiva.",
    );
  }
  if (state === "scartata" || sdiState === "scartata") {
    throw new Error("La fattura e scartata: correggi il documento prima della registrazione contabile.");
  }
}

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
  const purchase = invoice.cycle === "passiva";
  const parts = documentEntries(data, invoice);
  const party = partyEntries(data, invoice);
  const [partLine, partyLine] = purchase === creditNote ? [creditLine, debitLine] : [debitLine, creditLine];
  return purchase
    ? [...parts.map(partLine), ...party.map(partyLine)]
    : [...party.map(partyLine), ...parts.map(partLine)];
}

function documentEntries(data: Snapshot, invoice: Invoice): MovementEntry[] {
  const { pensionFund, imposta, bolloAmount } = invoice;
  const { lineAccount, fundAccount, vat, stampDuty } = postings[invoice.cycle];
  const outputVatAccount = recordById(data.companies, invoice.companyId)?.defaultVatAccount;
  return [
    ...invoice.lines.map((line) => ({
      accountCode: line.accountCode?.trim() || lineAccount,
      description: line.description,
      amount: invoiceLineTaxable(line),
      costCenterCode: line.costCenterCode,
      projectCode: line.projectCode,
    })),
    ...charged([
      {
        accountCode: fundAccount,
        description: `Contributo previdenziale ${pensionFund?.fundType}`,
        amount: pensionFund?.contributionAmount ?? 0,
      },
      {
        accountCode: (invoice.cycle === "attiva" && outputVatAccount) || vat.accountCode,
        description: vat.description,
        amount: imposta,
      },
      { ...stampDuty, amount: bolloAmount },
    ]),
  ];
}

/** What the counterparty owes or is owed, and what he withholds or has withheld for the tax office. */
function partyEntries(data: Snapshot, invoice: Invoice): MovementEntry[] {
  const { customerId, withholding: withheld } = invoice;
  const { party, withholding } = postings[invoice.cycle];
  const corrected = isAdjustmentNote(invoice) && recordById(reading(data.invoices), invoice.relatedInvoiceId);
  return [
    {
      accountCode: partyAccount(data, corrected || invoice),
      description: `${party} ${invoiceCounterpartyName(data, invoice)}`,
      amount: invoicePayableAmount(invoice),
      customerId,
    },
    ...charged([
      {
        accountCode: withholding.accountCode,
        description: `${withholding.name} ${withheld?.type}`,
        amount: withheld?.amount ?? 0,
      },
    ]),
  ];
}

/** A document that takes back more VAT than it charges, as bills with an adjustment do, has VAT below zero. */
function charged(entries: MovementEntry[]): MovementEntry[] {
  return entries.filter(({ amount }) => amount);
}
