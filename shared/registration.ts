// How documents and movements are registered in the books.

import type { AccountingMovement, Invoice, InvoiceCycle, InvoiceRegistration, VatSectional } from "./contracts";

/** The member states of the European Union other than Italy, as invoices name them. */
const europeanUnion = new Set(
  "AT BE BG HR CY CZ DK EE FI FR DE GR HU IE LV LT LU MT NL PL PT RO SK SI ES SE".split(" "),
);

/** The VAT register section of a document, from its side and the counterparty's country. */
export function vatSectional(cycle: InvoiceCycle, country: string | undefined): VatSectional {
  const code = country?.trim().toUpperCase() || "IT";
  const area = code === "IT" ? "italia" : europeanUnion.has(code) ? "ue" : "extra_ue";
  return `${cycle === "attiva" ? "vendite" : "acquisti"}_${area}`;
}

/** For example "VEN-2025-000007". */
export function accountingProtocol(date: string, sequenceNumber: number, register: "VEN" | "ACQ" | "GEN"): string {
  const year = /^\d{4}-/.test(date) ? date.slice(0, 4) : String(new Date().getFullYear());
  return `${register}-${year}-${String(sequenceNumber).padStart(6, "0")}`;
}

/** What an invoice notes of the movement that posts it; the country is that of its counterparty. */
export function invoiceRegistration(
  { cycle }: Pick<Invoice, "cycle">,
  movement: AccountingMovement,
  country: string | undefined,
): Partial<InvoiceRegistration> {
  return {
    accountingMovementId: movement.id,
    accountingProtocol: movement.protocolNumber,
    accountingRegisteredAt: movement.validatedAt ?? movement.createdAt,
    accountingProtocolDate: movement.date,
    accountingRegister: cycle === "attiva" ? "iva_vendite" : "iva_acquisti",
    accountingSectional: vatSectional(cycle, country),
    accountingAnnualSequence: movement.sequenceNumber,
    accountingRegisteredByName: movement.validatedByName ?? movement.createdByName,
    accountingRegistrationStatus: "registrato",
  };
}

/** A field that is missing here doesn't compile: an invoice that leaves the books would keep it. */
const registration: Record<keyof InvoiceRegistration, true> = {
  accountingMovementId: true,
  accountingProtocol: true,
  accountingRegisteredAt: true,
  accountingProtocolDate: true,
  accountingRegister: true,
  accountingSectional: true,
  accountingAnnualSequence: true,
  accountingRegisteredByName: true,
  accountingRegistrationStatus: true,
};

/** What an invoice loses when it leaves the books. */
export const registrationFields = Object.keys(registration) as (keyof InvoiceRegistration)[];
