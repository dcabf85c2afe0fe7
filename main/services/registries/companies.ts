import { randomUUID } from "node:crypto";
import { isVatNumber, withCompanyDefaults } from "../../../shared/companies";
import type { Company, CompanyPayload, Scope, Snapshot } from "../../../shared/contracts";
import { addDaysIso, todayUtc } from "../../../shared/dates";
import { standing } from "../../../shared/reversal";
import { filledText } from "../../../shared/text";
import { reading, recordById } from "../../storage/draft";
import { recordsOfCompany } from "../../storage/remember";
import { assertKnownAccountCodes } from "../common/accounts";
import { userName } from "../common/audit";
import { assertCompanyAccess, canAccessCompany } from "../common/company-scope";

const longestLogo = 750_000;

export function listCompanies(data: Snapshot, scope: Scope): Company[] {
  return data.companies.filter(({ id }) => canAccessCompany(scope, id));
}

/** The platform drafts a company from its name and a tax number; every later save asks for the complete record. */
export function upsertCompany(draft: Snapshot, scope: Scope, payload: CompanyPayload): Company {
  const existing = recordById(draft.companies, payload.id);
  const company = withOpenQuestions(payload);
  return existing || scope.scope !== "platform"
    ? updateCompany(draft, scope, existing, company)
    : createCompany(draft, company);
}

function withOpenQuestions(payload: CompanyPayload): Partial<Company> {
  return Object.fromEntries(Object.entries(payload).map(([field, value]) => [field, value ?? undefined]));
}

function createCompany(draft: Snapshot, payload: Partial<Company>): Company {
  const company = {
    ...normalizeCompanyPayload(payload),
    id: payload.id || randomUUID(),
    createdAt: new Date().toISOString(),
  };
  assertIdentified(company);
  validateCompanyLogo(company);
  assertKnownDefaultAccounts(draft, company);
  draft.companies.unshift(company);
  return company;
}

/** The request names what changes; the record that comes of it must be complete. */
function updateCompany(
  draft: Snapshot,
  scope: Scope,
  existing: Company | undefined,
  changes: Partial<Company>,
): Company {
  const stored = existing && canAccessCompany(scope, existing.id) ? reading(existing) : undefined;
  const company = { ...stored, ...changes };
  validateCompanyPayload(company);
  assertKnownDefaultAccounts(draft, company);
  if (!existing) throw new Error("Solo un account autorizzato puo creare nuove aziende.");
  assertCompanyAccess(scope, existing.id);
  return Object.assign(
    existing,
    changes,
    stored && regimeHistory(draft, stored, changes),
    hasFiscalProfile(changes) && fiscalProfileReview(draft, scope),
  );
}

/**
 * A company that begins or gives up the flat rate keeps the VAT registers of the time before. The new regime holds from
 * the beginning of the year, or from the day after the last document that is already in the books.
 */
function regimeHistory(
  data: Snapshot,
  { id, accountingRegime, earlierRegimes = [] }: Company,
  { accountingRegime: next = accountingRegime }: Partial<Company>,
): Partial<Company> {
  if ((next === "forfettario") === (accountingRegime === "forfettario")) return {};
  const dates = [
    ...recordsOfCompany(data.invoices, id).map(({ issueDate }) => issueDate),
    ...standing(recordsOfCompany(data.cashLedgerDocuments, id)).map(({ date }) => date),
  ];
  const last = dates.sort().at(-1);
  if (!last) return {};
  const [, until = last] = [`${todayUtc().slice(0, 4)}-01-01`, addDaysIso(last, 1)].sort();
  return { earlierRegimes: [...earlierRegimes, { accountingRegime, until }] };
}

function normalizeCompanyPayload(payload: Partial<Company>): Omit<Company, "id"> {
  return {
    ragioneSociale: "",
    partitaIva: "",
    email: "",
    telefono: "",
    indirizzo: "",
    comune: "",
    provincia: "",
    cap: "",
    ateco: "",
    rea: "",
    capitaleSociale: 0,
    iban: "",
    bankName: "",
    accountantName: "",
    accountantEmail: "",
    accountantPhone: "",
    accountantFiscalCode: "",
    ...withCompanyDefaults(payload),
    codiceFiscale: filledText(payload.codiceFiscale) ?? filledText(payload.partitaIva) ?? "",
    pec: filledText(payload.pec) ?? "",
    sdiProvider: filledText(payload.sdiProvider) ?? "",
  };
}

/** The first sentence whose fields are not all filled is the one the user reads. */
const requiredFields: [(company: Partial<Company>) => (string | undefined)[], refusal: string][] = [
  [({ codiceFiscale }) => [codiceFiscale], "Codice fiscale azienda obbligatorio."],
  [({ regimeFiscale }) => [regimeFiscale], "Regime fiscale obbligatorio."],
  [({ ateco }) => [ateco], "Codice ATECO azienda obbligatorio."],
  [
    ({ indirizzo, cap, comune, provincia }) => [indirizzo, cap, comune, provincia],
    "Sede azienda incompleta: indirizzo, CAP, comune e provincia sono obbligatori.",
  ],
  [
    ({ email, telefono }) => [filledText(email) ?? telefono],
    "Inserisci almeno un recapito aziendale tra email e telefono.",
  ],
  [({ codiceSdi, pec }) => [filledText(codiceSdi) ?? pec], "Serve codice SDI o PEC aziendale."],
  [({ ivaPeriodicity }) => [ivaPeriodicity], "Periodicita IVA obbligatoria."],
  [({ accountingRegime }) => [accountingRegime], "Regime contabile obbligatorio."],
  [({ defaultVatAccount }) => [defaultVatAccount], "Conto IVA predefinito obbligatorio."],
  [({ defaultCustomerAccount }) => [defaultCustomerAccount], "Conto clienti predefinito obbligatorio."],
  [({ defaultSupplierAccount }) => [defaultSupplierAccount], "Conto fornitori predefinito obbligatorio."],
  [({ iban }) => [iban], "IBAN aziendale obbligatorio."],
];

function validateCompanyPayload(company: Partial<Company>): void {
  assertIdentified(company);
  for (const [fields, refusal] of requiredFields) {
    if (!fields(company).every(filledText)) throw new Error(refusal);
  }
  validateCompanyLogo(company);
}

function assertIdentified({ ragioneSociale, partitaIva, codiceFiscale }: Partial<Company>): void {
  if (!filledText(ragioneSociale)) throw new Error("Ragione sociale azienda obbligatoria.");
  if (!filledText(partitaIva) && !filledText(codiceFiscale)) {
    throw new Error("Partita IVA o codice fiscale azienda obbligatori.");
  }
  if (partitaIva && filledText(partitaIva) && !isVatNumber(partitaIva)) {
    throw new Error("Partita IVA azienda formalmente non valida.");
  }
}

function validateCompanyLogo({ logoDataUrl }: Partial<Company>): void {
  if (!logoDataUrl) return;
  if (!/^data:image\/(?:png|jpeg);base64,[a-z0-9+/]+=*$/i.test(logoDataUrl)) {
    throw new Error("Logo azienda non valido. Usa PNG o JPG.");
  }
  if (logoDataUrl.length > longestLogo) throw new Error("Logo azienda troppo grande.");
}

function assertKnownDefaultAccounts(data: Snapshot, company: Partial<Company>): void {
  const { defaultVatAccount, defaultCustomerAccount, defaultSupplierAccount } = company;
  assertKnownAccountCodes(data, [defaultVatAccount, defaultCustomerAccount, defaultSupplierAccount]);
}

/** "No" is an answer, nothing is not. */
function hasFiscalProfile(company: Partial<Company>): boolean {
  const { legalForm, withholdingAgent, hasEmployees, inpsManagement, irapSubject } = company;
  return [legalForm, inpsManagement].every(Boolean) && [withholdingAgent, hasEmployees, irapSubject].every(isAnswered);
}

function isAnswered(answer: boolean | undefined): boolean {
  return typeof answer === "boolean";
}

function fiscalProfileReview(data: Snapshot, scope: Scope): Partial<Company> {
  return { fiscalProfileReviewedAt: new Date().toISOString(), fiscalProfileReviewedBy: userName(data, scope.id) };
}
