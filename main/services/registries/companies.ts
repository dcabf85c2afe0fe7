/*
 * Lists, creates and updates companies in a draft of the archive and refuses records that are
 * incomplete or contradict themselves. Every save enters through upsertCompany, which checks the
 * closed choices and then hands over either to creation, with a short list of checks, or to an
 * update, whose merged record must be complete. An update that changes the regime has to write the
 * old one down on invoices and in the history before the stored record is overwritten. A separate
 * pass, which opens its own draft through the store, dates companies that have neither a creation
 * date nor a beginning.
 */
import { randomUUID } from "node:crypto";
import {
  isTaxNumber,
  isVatNumber,
  regimeContradiction,
  startingCompany,
  withCompanyDefaults,
} from "../../../shared/companies";
import type { Company, CompanyPayload, Scope, Snapshot } from "../../../shared/contracts";
import { isValidIsoDate, yearStart } from "../../../shared/dates";
import { taxRegimeOf } from "../../../shared/invoices";
import { isAmount } from "../../../shared/money";
import { missingRight } from "../../../shared/rights";
import { filledText } from "../../../shared/text";
import { latestUnknownBeginning } from "../../../shared/vat";
import { reading, recordById } from "../../storage/draft";
import { recordsOfCompany } from "../../storage/remember";
import { defaultDeductibilityRules } from "../../storage/seed/journal";
import type { AppServices } from "../app-services";
import { assertKnownAccountCodes } from "../common/accounts";
import { userName } from "../common/audit";
import { assertCompanyAccess, canAccessCompany } from "../common/company-scope";
import { contentId } from "../common/numbers";
import { regimeHistory } from "./regimes";
import { unusedStartingCompany } from "./starting-company";

/**
 * Counts the characters of the whole data URL, prefix included. Base64 spends four characters on
 * three bytes, so the image itself may have about 562,000 bytes.
 */
const longestLogo = 750_000;

export function listCompanies(data: Snapshot, scope: Scope): Company[] {
  return data.companies.filter(({ id }) => canAccessCompany(scope, id));
}

/** The platform drafts a company from its name and a tax number; every later save asks for the complete record. */
export function upsertCompany(draft: Snapshot, scope: Scope, payload: CompanyPayload): Company {
  const existing = recordById(draft.companies, payload.id);
  // The day from which a new regime holds is split off here, so it is never stored as a field of
  // the company; only an update uses it, for the history.
  const { regimeSince, ...company } = withOpenQuestions(payload);
  assertKnownChoices(company);
  // A platform user with an unknown id creates a company under that id. Anybody else with an
  // unknown id, or none, goes to updateCompany, which validates the data and then refuses.
  return existing || scope.scope !== "platform"
    ? updateCompany(draft, scope, existing, company, regimeSince)
    : createCompany(draft, company);
}

/**
 * Turns null into undefined but keeps the key, so a field sent as null clears the stored value
 * when the changes are merged, while a field left out keeps it. False, 0 and empty text pass
 * unchanged.
 */
function withOpenQuestions(payload: CompanyPayload): Partial<Company> & Pick<CompanyPayload, "regimeSince"> {
  return Object.fromEntries(Object.entries(payload).map(([field, value]) => [field, value ?? undefined]));
}

/**
 * Completes the payload, runs all checks on the result and only then touches the draft, so a
 * refused company leaves the list as it was.
 */
function createCompany(draft: Snapshot, payload: Partial<Company>): Company {
  // A payload with its own id never takes the place of the invented company. Without one, the
  // invented id is used again, so records that already carry it still belong to a company.
  const invented = payload.id ? undefined : unusedStartingCompany(draft);
  // The order of the fields decides who wins: the deductibility rules stand before the payload and
  // can be replaced by it, while id, creation date and opening credits stand after it and cannot.
  const company = {
    deductibilityRules: defaultDeductibilityRules(),
    ...normalizeCompanyPayload(payload),
    id: payload.id || invented?.id || newCompanyId(draft, payload),
    createdAt: new Date().toISOString(),
    openingVatCredits: [],
  };
  assertIdentified(company);
  assertOwnVatNumber(draft, company);
  assertRegimesAgree(company);
  assertBeginning(company);
  validateCompanyLogo(company);
  assertKnownDefaultAccounts(draft, company);
  // The invented company leaves before the new one enters, since both have the same id and the
  // list would otherwise hold it twice.
  if (invented) draft.companies = reading(draft.companies).filter(({ id }) => id !== invented.id);
  draft.companies.unshift(company);
  return company;
}

function newCompanyId({ companies }: Snapshot, { partitaIva = "" }: Partial<Company>): string {
  return isTaxNumber(partitaIva) ? contentId(companies, "company", partitaIva) : randomUUID();
}

/** The request names what changes; the record that comes of it must be complete. */
function updateCompany(
  draft: Snapshot,
  scope: Scope,
  existing: Company | undefined,
  changes: Partial<Company>,
  regimeSince?: string,
): Company {
  // A company outside the scope is treated as not stored until assertCompanyAccess refuses it
  // below, so no earlier message depends on its data.
  const stored = existing && canAccessCompany(scope, existing.id) ? reading(existing) : undefined;
  const company = { ...stored, ...changes };
  // Checks the merged record, not the changes alone: a new phone number is refused, too, as long
  // as the stored company has no IBAN.
  validateCompanyPayload(company);
  assertBeginning(changes);
  // Looks at the regimes only when the request names one of them, so an old contradiction does not
  // block a change of address.
  if (changes.regimeFiscale || changes.accountingRegime) assertRegimesAgree(company);
  assertKnownDefaultAccounts(draft, company);
  if (!existing) throw new Error("Solo un account autorizzato puo creare nuove aziende.");
  assertCompanyAccess(scope, existing.id);
  if (changes.partitaIva && changes.partitaIva !== stored?.partitaIva) assertOwnVatNumber(draft, company);
  // Must come before the assignment below: the invoices need the regime that held until now, and
  // afterwards the record has the new one.
  if (stored && changes.regimeFiscale && changes.regimeFiscale !== stored.regimeFiscale) noteRegimes(draft, stored);
  // All arguments are worked out before Object.assign writes, so regimeHistory still compares with
  // the old values. Later arguments win over the changes, and one that comes out as undefined or
  // false adds nothing.
  return Object.assign(
    existing,
    changes,
    stored && regimeHistory(draft, stored, { ...changes, regimeSince }),
    hasFiscalProfile(changes) && fiscalProfileReview(draft, scope),
  );
}

/** What was written before a change keeps its regime, from whatever day on the new one holds. */
function noteRegimes(draft: Snapshot, company: Company): void {
  // Reads through the plain records and writes to the draft only where something changes; place is
  // the same position in both lists.
  reading(draft.invoices).forEach((invoice, place) => {
    const { companyId, cycle, state, regimeFiscale } = invoice;
    // An invoice that already names its regime is left alone. After a change from A to B and later
    // from B to C, the oldest invoices still say A and only those written in between get B.
    if (companyId !== company.id || cycle !== "attiva" || state === "bozza" || regimeFiscale) return;
    draft.invoices[place]!.regimeFiscale = taxRegimeOf(company, invoice);
  });
}

/**
 * Starts from blank fields so that none is missing, then lays the payload with its defaults over
 * them. The last three fields are settled at the end: without a codice fiscale, the partita IVA
 * stands in for it.
 */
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
    // One blank field is enough for a refusal, so an address without its CAP fails. Where either
    // of two fields will do, the list entry has already picked the filled one.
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

/**
 * The table below must list every value that Company allows for these fields, so a value added to
 * the type doesn't compile until it is entered there.
 */
type Chosen = "ivaPeriodicity" | "accountingRegime" | "legalForm" | "inpsManagement" | "sdiChannel";

/** What may be said where there is a choice, and the refusal of anything else. */
const choices: { [Field in Chosen]: [answers: Record<NonNullable<Company[Field]>, true>, refusal: string] } = {
  ivaPeriodicity: [{ mensile: true, trimestrale: true }, "Periodicita IVA non valida."],
  accountingRegime: [{ ordinaria: true, semplificata: true, forfettario: true }, "Regime contabile non valido."],
  legalForm: [
    {
      ditta_individuale: true,
      professionista: true,
      societa_persone: true,
      societa_capitali: true,
      ente: true,
      altro: true,
    },
    "Forma giuridica non valida.",
  ],
  inpsManagement: [
    { nessuna: true, artigiani: true, commercianti: true, gestione_separata: true, altro: true },
    "Gestione INPS non valida.",
  ],
  sdiChannel: [{ provider: true, pec: true, manuale: true }, "Canale SDI non valido."],
};

function assertKnownChoices(company: Partial<Company>): void {
  for (const [field, [answers, refusal]] of Object.entries(choices)) {
    const answer = company[field as Chosen];
    // An absent answer passes, because an update names only what changes. Object.hasOwn keeps
    // inherited names such as "toString" from counting as answers.
    if (answer && !Object.hasOwn(answers, answer)) throw new Error(refusal);
  }
  if (company.capitaleSociale && !isAmount(company.capitaleSociale)) throw new Error("Capitale sociale non valido.");
}

/** Two companies under one number would be one taxpayer with two books. Those of earlier versions stay. */
function assertOwnVatNumber({ companies }: Snapshot, { id, partitaIva }: Partial<Company>): void {
  // The number of the starting company may occur more than once, and so may anything that isn't a
  // tax number.
  if (!isTaxNumber(partitaIva) || partitaIva === startingCompany().partitaIva) return;
  // The company's own id is left out, so it doesn't collide with itself. That also covers the
  // invented company, which is still in the list while its successor is checked under the same id.
  if (!reading(companies).some((other) => other.id !== id && other.partitaIva === partitaIva)) return;
  throw new Error(`Esiste gia un'azienda con la partita IVA ${partitaIva}: controlla il numero o usa quella.`);
}

function assertBeginning({ clientSince }: Partial<Company>): void {
  if (clientSince && !isValidIsoDate(clientSince)) {
    throw new Error("Data di inizio delle scadenze non valida. Usa il formato AAAA-MM-GG.");
  }
}

function assertRegimesAgree(company: Partial<Company>): void {
  const contradiction = regimeContradiction(company);
  if (contradiction) throw new Error(contradiction);
}

function validateCompanyLogo({ logoDataUrl }: Partial<Company>): void {
  if (!logoDataUrl) return;
  // Takes PNG and JPEG as base64 data URLs alone; a link to an image or an SVG is refused.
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
  // All five answers must come in the same request for the review to be stamped, since
  // updateCompany passes the changes and not the merged record. A false counts as answered, an
  // undefined doesn't.
  return [legalForm, inpsManagement].every(Boolean) && [withholdingAgent, hasEmployees, irapSubject].every(isAnswered);
}

function isAnswered(answer: boolean | undefined): boolean {
  return typeof answer === "boolean";
}

function fiscalProfileReview(data: Snapshot, scope: Scope): Partial<Company> {
  return { fiscalProfileReviewedAt: new Date().toISOString(), fiscalProfileReviewedBy: userName(data, scope.id) };
}

/**
 * Writes down since when a company has been a client where an older archive doesn't say: no later document may change what it
 * owes.
 */
export async function noteBeginnings({ store }: AppServices, scope: Scope): Promise<void> {
  if (missingRight(scope, "company.upsert")) return;
  const isUnknown = ({ id, createdAt, clientSince }: Company) =>
    !createdAt && !clientSince && canAccessCompany(scope, id);
  // Looks at the loaded archive first, so nothing is written when every company has its date. The
  // draft is filtered again because the archive may have changed in between.
  if (!(await store.load()).companies.some(isUnknown)) return;
  await store.mutate((draft) => {
    for (const { id } of reading(draft.companies).filter(isUnknown)) {
      const entered = recordsOfCompany(reading(draft.invoices), id).flatMap(({ createdAt }) => createdAt || []);
      // The earliest date wins, as ISO dates sort as text in order of time. The fixed bound keeps
      // the list from being empty when no invoice has a creation date, and no result starts from a
      // later day than that.
      recordById(draft.companies, id)!.createdAt = yearStart([...entered, latestUnknownBeginning].sort()[0]!);
    }
  });
}
