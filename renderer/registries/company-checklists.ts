/*
 * Judges how ready a company is and gives the answer as a list of items, each with a label,
 * whether it is done, and the view it belongs to. The set-up list depends on the company's own
 * fields and on the issues that `companyFieldIssues` finds in them. The operational list begins
 * with those same items and adds what the records in `appState` show of actual use. Nothing is
 * stored: each call judges anew.
 */
import { startingCompany } from "../../shared/companies";
import type { CompanyTexts } from "../../shared/company-rules";
import type { Company } from "../../shared/contracts";
import { filledText } from "../../shared/text";
import { isPlatformUser } from "../records/access";
import { activeCompanyUsers } from "../records/labels";
import { appState } from "../records/state";
import type { SetupItem } from "../shell/registry";
import { companyFieldIssues } from "./company-rules";

/** What a company must have, and what it had better have, before its users work. */
export function buildCompanySetupChecklist(company: Company): SetupItem[] {
  // The rules run once for the whole company, and the items below only look up names in the set.
  const wrong = new Set(companyFieldIssues(company).map(({ name }) => name));
  // One wrong field is enough to leave its item undone: an issue named `cap` keeps "Sede e
  // recapiti" open even when the rest of the address is in order.
  const inOrder = (...fields: (keyof CompanyTexts)[]) => fields.every((field) => !wrong.has(field));
  // The `required` flag made here is what the set-up panel counts. An item that moves between the
  // two helpers changes when a company is called ready.
  const required = (label: string, done: boolean, detail: string): SetupItem => {
    return { label, done, detail, view: "companies", required: true };
  };
  const recommended = (label: string, done: boolean, detail: string): SetupItem => {
    return { label, done, detail, view: "companies", required: false };
  };
  return [
    required(
      "Identita fiscale",
      inOrder("ragioneSociale", "partitaIva", "codiceFiscale", "regimeFiscale"),
      "Ragione sociale reale, partita IVA, codice fiscale e regime fiscale.",
    ),
    required(
      "Sede e recapiti",
      inOrder("indirizzo", "cap", "comune", "provincia", "email"),
      "Indirizzo, CAP, comune, provincia e almeno un recapito.",
    ),
    required("PEC o SDI", inOrder("pec"), "Serve una PEC aziendale o un codice destinatario valido."),
    required(
      "Regime contabile e IVA",
      inOrder("ateco", "accountingRegime", "ivaPeriodicity") &&
        areFilled(company.fiscalYearStart, company.fiscalYearEnd),
      "ATECO, regime contabile, periodicita IVA ed esercizio.",
    ),
    required(
      "Conti automatici",
      inOrder("defaultVatAccount", "defaultCustomerAccount", "defaultSupplierAccount"),
      "Conto IVA, clienti e fornitori presenti nel piano dei conti.",
    ),
    required("IBAN aziendale", inOrder("iban"), "IBAN usato in fatture, PDF, incassi, pagamenti e riconciliazioni."),
    recommended(
      "Logo in fattura",
      Boolean(company.logoDataUrl),
      "Consigliato per PDF fattura e immagine professionale.",
    ),
    recommended(
      "Commercialista collegato",
      areFilled(company.accountantName, company.accountantEmail),
      "Consigliato per note, richieste e area studio.",
    ),
  ];
}

/**
 * One missing text makes the whole answer false. This asks only whether something is there, not
 * whether it obeys the company rules.
 */
function areFilled(...texts: (string | undefined)[]): boolean {
  return texts.every(filledText);
}

/** The set-up, and how far the application has come into use. */
export function buildCompanyOperationalChecklist(company: Company): SetupItem[] {
  // These are the records that the page holds at the moment, so an item can be undone simply
  // because its data haven't come. Lists without data are empty, but `balance` is absent, hence
  // the test against undefined further down.
  const { customers, products, cashDocuments, movements, balance, invoices } = appState;
  // A record without a company is nobody's own. Products make an exception below, where one
  // without a company counts for every company.
  const isOwn = (record: { companyId?: string }) => record.companyId === company.id;
  const counterparties = customers.filter(isOwn);
  // A single counterparty counts only if its VAT number is filled and differs from the one a
  // starting company has. Two or more count whatever their numbers are.
  const { partitaIva: placeholder } = startingCompany();
  // Only platform users are asked for at least one active user of the company. For others that
  // item is done from the start, and it leads to their companies view.
  const platform = isPlatformUser();
  return [
    ...buildCompanySetupChecklist(company),
    {
      label: "Anagrafiche clienti/fornitori",
      done:
        counterparties.length >= 2 ||
        counterparties.some(({ partitaIva }) => filledText(partitaIva) && partitaIva !== placeholder),
      detail: "Dati completi per emissione, XML e riconciliazioni.",
      view: "invoices",
    },
    {
      label: "Articoli e servizi",
      done: products.filter((product) => !product.companyId || isOwn(product)).length >= 2,
      detail: "Codici, IVA, conti e centri per automatizzare fatture.",
      view: "invoices",
    },
    {
      label: "Spese, F24 e banca",
      done: cashDocuments.some(isOwn),
      detail: "F24, scontrini, estratti conto e ricevute collegati alla gestione.",
      view: "cash",
    },
    {
      label: "Contabilita e bilancio",
      done: movements.some(isOwn) && balance !== undefined,
      detail: "Movimenti contabili e conto economico alimentati.",
      view: "accounting",
    },
    {
      label: "Utenti e ruoli",
      done: !platform || activeCompanyUsers(company.id).length > 0,
      detail: "Cliente, contabile e commercialista collegati all'azienda corretta.",
      view: platform ? "platform" : "companies",
    },
    {
      label: "Fatture operative",
      done: invoices.some(isOwn),
      detail: "Fatture attive/passive da validare, inviare, registrare e analizzare.",
      view: "invoices",
    },
  ];
}
