/*
 * Checks the rules by which a company's data counts as complete, directly on the functions and
 * without a browser. The field rules and the setup checklist are held against each other, so that
 * a form and a checklist can't disagree about the same company. Some of the checks also read the
 * shared appState, such as the chart of accounts and the records, which is why it is emptied
 * before each test.
 */
import { beforeEach, expect, test } from "vitest";
import { appState, resetAppState } from "../../../renderer/records/state";
import {
  buildCompanyOperationalChecklist,
  buildCompanySetupChecklist,
} from "../../../renderer/registries/company-checklists";
import { logoRefusal } from "../../../renderer/registries/company-logo";
import { companyFieldIssues, withoutInventions } from "../../../renderer/registries/company-rules";
import { startingCompany } from "../../../shared/companies";
import type { Company, LedgerAccount, SessionUser } from "../../../shared/contracts";

/**
 * Complete as it stands: the first row of the table below changes nothing and expects no issue.
 * The other rows each spoil one thing.
 */
const company: Company = {
  ...startingCompany(),
  ragioneSociale: "Gallo",
  partitaIva: "01234567890",
  codiceFiscale: "x",
};

beforeEach(() => resetAppState({}));

function missing(change: Partial<Company>): string[] {
  const items = buildCompanySetupChecklist({ ...company, ...change });
  return items.filter(({ required, done }) => required && !done).map(({ label }) => label);
}

// Each row gives the change, the fields at fault and the checklist item that stays open, or no
// item if nothing is missing. An e-mail address or a telephone number is enough, and so is a PEC
// address or an SDI code; both fields are named only if both are empty. The end of the fiscal year
// is asked for by the checklist alone.
test.each<[Partial<Company>, string[], string?]>([
  [{}, []],
  [{ ragioneSociale: "Azienda iniziale S.r.l." }, ["ragioneSociale"], "Identita fiscale"],
  [{ partitaIva: "12345678901" }, ["partitaIva"], "Identita fiscale"],
  [{ partitaIva: " 01234567890" }, ["partitaIva"], "Identita fiscale"],
  [{ codiceFiscale: " 12345678901 " }, ["codiceFiscale"], "Identita fiscale"],
  [{ cap: " " }, ["cap"], "Sede e recapiti"],
  [{ email: "" }, []],
  [{ email: "", telefono: "" }, ["email", "telefono"], "Sede e recapiti"],
  [{ pec: "" }, ["pec", "codiceSdi"], "PEC o SDI"],
  [{ pec: "", codiceSdi: "ABC1234" }, []],
  [{ ateco: "" }, ["ateco"], "Regime contabile e IVA"],
  [{ fiscalYearEnd: "" }, [], "Regime contabile e IVA"],
  [{ defaultVatAccount: "" }, ["defaultVatAccount"], "Conti automatici"],
  [{ iban: "" }, ["iban"], "IBAN aziendale"],
])("a company with %o misses %j", (change, fields, item) => {
  expect(companyFieldIssues({ ...company, ...change }).map(({ name }) => name)).toEqual(fields);
  expect(missing(change)).toEqual(item ? [item] : []);
});

test("an account is looked up only by who has the chart of accounts", () => {
  // With no accounts loaded the code can't be looked up, so an unknown one isn't held against the
  // user.
  expect(missing({ defaultVatAccount: "999.999" })).toEqual([]);
  appState.accounts = ["260.001", "120.001", "220.001"].map((code) => ({ code }) as LedgerAccount);
  expect(missing({ defaultVatAccount: " 260.001 " })).toEqual([]);
  expect(missing({ defaultVatAccount: "999.999" })).toEqual(["Conti automatici"]);
});

test("nothing that a new installation has invented passes for the user's own", () => {
  const { iban, indirizzo, legalForm, codiceSdi } = withoutInventions(startingCompany());
  expect([iban, indirizzo, legalForm, codiceSdi]).toEqual(["", "", undefined, "0000000"]);
  // The company still carries the IBAN and address of the starting one, but has a name and tax
  // numbers of its own. It is then left alone, and comes back as the very same object.
  expect(withoutInventions(company)).toBe(company);
});

test("the operational checklist counts the company's own records", () => {
  appState.session = { scope: "company" } as SessionUser;
  // The first eight items are skipped, and only the open ones among the rest are listed.
  const open = () =>
    buildCompanyOperationalChecklist(company)
      .slice(8)
      .filter(({ done }) => !done)
      .map(({ label }) => label);
  // The fields come last, so a record can be given to another company, or to none.
  const record = <Item>(fields: object) => ({ companyId: company.id, ...fields }) as Item;
  expect(open()).toHaveLength(5);

  appState.customers = [record({ companyId: "other", partitaIva: "09876543210" }), record({ partitaIva: "" })];
  appState.products = [record({}), record({ companyId: undefined })];
  appState.movements = [record({})];
  // Only one of the five items is closed. The customer with a VAT number belongs to another
  // company, and the company's own has none, so neither counts; a single movement isn't enough for
  // the accounting.
  expect(open()).toEqual([
    "Anagrafiche clienti/fornitori",
    "Spese, F24 e banca",
    "Contabilita e bilancio",
    "Fatture operative",
  ]);
});

test("a logo is a picture of at most 512 KB", () => {
  // 512 times 1.024 bytes is 524.288, and the limit itself is still accepted.
  expect(logoRefusal({ type: "image/png", size: 524_288 })).toBeUndefined();
  expect(logoRefusal({ type: "image/png", size: 524_289 })).toMatch("512 KB");
  expect(logoRefusal({ type: "image/gif", size: 10 })).toMatch("PNG o JPG");
});
