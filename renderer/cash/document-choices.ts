/*
 * Holds what the form of a cash document offers: fixed lists of labels, and choices worked out
 * from the company's data. The fixed lists are mostly typed by the payloads of the contract, so
 * form and contract cannot drift apart unnoticed. The lists of subjects and projects are built as
 * markup from the records passed in, while the usual account and the active rules are read from
 * the company of the books.
 */
import { accounts } from "../../shared/accounts";
import { counterpartyOperationalKind } from "../../shared/cash";
import type {
  CashLedgerPayload,
  CostCenter,
  Counterparty,
  DeductibilityRule,
  F24Payload,
  Invoice,
  InvoiceCycle,
} from "../../shared/contracts";
import { groupBy } from "../../shared/lists";
import { remembered } from "../../shared/remember";
import { companyOfBooks } from "../records/active-client";
import { partyNames } from "../records/labels";
import { recordById } from "../records/records";
import { options } from "../ui/components";
import { html, type Markup } from "../ui/html";

// What can be chosen in the form of a cash document.

type Choices<Name extends keyof Payload, Payload = CashLedgerPayload> = Record<
  NonNullable<Payload[Name]> & string,
  string
>;

/**
 * Choices demands a label for each value the contract allows, so a new document type does not
 * compile until it is named here. The keys are the values of the payload, the labels are what the
 * user reads.
 */
export const types: Choices<"type"> = {
  scontrino: "Scontrino",
  f24: "F24",
  estratto_conto: "Estratto conto",
  ricevuta: "Ricevuta",
  altro: "Altro",
};
export const directions: Choices<"direction"> = { uscita: "Uscita / costo", entrata: "Entrata / ricavo" };
export const subjectTypes: Choices<"subjectType"> = {
  fornitore: "Fornitore",
  cliente: "Cliente",
  altro: "Altro soggetto",
};
export const paymentStatuses: Choices<"paymentStatus"> = {
  pagato: "Pagato",
  non_pagato: "Non pagato",
  parziale: "Parziale",
};
/**
 * The second parameter takes the values from F24Payload instead of the general cash payload.
 */
export const f24DocumentTypes: Choices<"f24DocumentType", F24Payload> = {
  modello: "Modello F24",
  ricevuta_controllo: "Ricevuta di controllo",
  quietanza_addebito: "Quietanza di addebito",
  quietanza_saldo_zero: "Quietanza saldo zero",
};
export const f24Outcomes: Choices<"f24PaymentOutcome", F24Payload> = {
  da_verificare: "Da verificare",
  positivo: "Positivo",
  negativo: "Negativo",
};
export const deductibilities: Choices<"deductible"> = {
  si: "Deducibile",
  parziale: "Parziale",
  da_verificare: "Da verificare",
  no: "Non deducibile",
};

/** What the user wants to do with an F24 form. Only whether it is paid follows from it. */
export const f24Operations = {
  debt: "Inserire F24 da pagare",
  paid: "Registrare F24 gia pagato",
  receipt: "Caricare quietanza",
  deadline: "Collegare F24 a scadenza",
  vat: "Collegare F24 a IVA / ravvedimento",
};

export const usualCategories = [
  "F24 IVA",
  "F24 tributi",
  "F24 ritenute",
  "F24 contributi / dipendenti",
  "Banca",
  "Carburante",
  "Materiale",
  "Ristorazione",
  "Canoni software",
  "Consulenze",
  "Spese generali",
];

export const specialCases = {
  reverseCharge: "Reverse charge",
  splitPayment: "Split payment",
  withholding: "Ritenuta",
  asset: "Cespiti",
  foreignDocument: "Documento estero",
};

/**
 * Shared by three types below, so that their wording stays the same.
 */
const posts = "Allega il documento: il salvataggio crea anche prima nota e voce di costo o ricavo.";

/** What saving does, by the type that is chosen. */
export const consequences: Record<CashLedgerPayload["type"], string> = {
  scontrino: posts,
  ricevuta: posts,
  altro: posts,
  f24: "Tributi, ritenute e contributi, non le buste paga. Non servono dati IVA ne di deducibilita.",
  estratto_conto: "Riconcilia incassi e pagamenti e segnala i movimenti senza documento, senza dati IVA.",
};

// What depends on the company

export function usualAccount(type: CashLedgerPayload["type"], direction: string): string {
  // For an F24 the direction plays no part. The fallback also applies when the company's account
  // is an empty text, because || is used and not ??.
  if (type === "f24") return companyOfBooks()?.defaultVatAccount || accounts.outputVat;
  if (type === "estratto_conto") return accounts.bank;
  // Anything but "entrata" is treated as a cost, so an unexpected direction ends up on the general
  // costs.
  return direction === "entrata" ? accounts.services : accounts.generalCosts;
}

/**
 * Gathers the cycles in which each party appears, once for all invoices, so that the list of
 * subjects need not search them again for each party.
 */
const cyclesByParty = remembered((invoices: Invoice[]) => {
  const cycles = new Map<string, Set<InvoiceCycle>>();
  for (const [party, documents] of groupBy(invoices, ({ customerId }) => customerId)) {
    // A set drops the repeats: ten invoices of one cycle and one of another leave two entries.
    cycles.set(party, new Set(documents.map(({ cycle }) => cycle)));
  }
  return cycles;
});

/** There may be thousands: they are written once for the same data. */
export const subjectOptions = remembered((customers: Counterparty[], invoices: Invoice[]): Markup => {
  // A party without invoices has no entry in this map, so its kind is worked out from the
  // configured one and undefined.
  const cycles = cyclesByParty(invoices);
  // The ids come from partyNames over the same customers, which is why the lookup counts on
  // finding each record. The search text joins the name and tax codes that are present, in lower
  // case, so whatever is compared with it must be in lower case too.
  return html`
    <option value="">Seleziona il soggetto</option>
    ${partyNames(customers).map(([id, name]) => {
      const { kind: configured, denominazione, partitaIva, codiceFiscale } = recordById(customers, id)!;
      const kind = counterpartyOperationalKind(configured, cycles.get(id));
      const search = [denominazione, partitaIva, codiceFiscale].filter(Boolean).join(" ").toLowerCase();
      return html`<option value="${id}" data-kind="${kind}" data-search="${search}">${name} - ${kind}</option>`;
    })}`;
});

export function projectOptions(projects: CostCenter[], chosen: string | undefined): Markup {
  // The value is the project code where there is one and otherwise the plain code, while the label
  // shows the plain code in either case. chosen has to follow the same rule, or no option will
  // match it.
  const choices = projects.map(({ code, projectCode, name }): [string, string] => [
    projectCode || code,
    `${code} - ${name}`,
  ]);
  return options([["", "Nessuna commessa"], ...choices], chosen);
}

export function activeRules(): DeductibilityRule[] {
  // No company, no rules and no active rule all give an empty list, so callers need no test for
  // undefined.
  return companyOfBooks()?.deductibilityRules?.filter(({ active }) => active) ?? [];
}
