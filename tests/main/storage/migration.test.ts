/*
 * Feeds documents as older versions left them to `migrateSnapshot` and checks what comes out:
 * missing fields filled in, outdated rows replaced, users' own values kept. Most tests go through
 * `migrated`, which adds the basic lists and freezes the input, so a test names only the records
 * that it is about. Several migrate the result a second time and expect the same object back. One
 * test goes further and puts the migrated data behind the application's queries, to show that
 * broken records don't make them fail.
 */
import { expect, test } from "vitest";
import { createArchive } from "../../../bench/archive";
import { queries } from "../../../main/services/registry";
import { freeze } from "../../../main/storage/changes";
import { migrateSnapshot } from "../../../main/storage/migration";
import { knownTypes } from "../../../main/storage/migration/known-types";
import { createSeedData } from "../../../main/storage/seed";
import {
  type CollectionKey,
  collectionKeys,
  type QueryName,
  type Snapshot,
  settingsKeys,
} from "../../../shared/contracts";
import { lastDayToSend } from "../../../shared/invoices";
import { application, office } from "../../support/requests";

/** Records as an older version left them. */
type OldRecord = Record<string, unknown>;

/** A document with the lists that every archive has, migrated. It is frozen: the migration must not touch it. */
function migrated(parts: Record<string, OldRecord[] | OldRecord> = {}): Snapshot {
  // `parts` is spread after these, so a test replaces an empty list by naming it.
  const lists = { companies: [], customers: [], invoices: [], movements: [], sdiLogs: [], aiMessages: [] };
  return migrateSnapshot(freeze({ ...lists, ...parts }) as unknown as Snapshot);
}

test("an old document gains what it lacks, and migrating the result changes nothing", () => {
  // Each record lacks something that has to be derived from its other fields or its surroundings.
  // The customer, for instance, names no company, and the only one there is `c1`.
  const old = {
    companies: [{ id: "c1", ragioneSociale: "Prima" }],
    customers: [{ id: "k1", denominazione: "Cliente" }],
    invoices: [{ id: "i1", customerId: "k1", totale: 122, dueDate: "2025-02-28", lines: [{ vatRate: 0 }] }],
    movements: [{ id: "m1", companyId: "c1", invoiceId: "i1", cause: "FATTURA", date: "2025-01-31" }],
    kanbanCards: [
      { id: "card-0042", status: "done", createdAt: "2024-12-31T23:30:00.000Z", assignee: "cliente" },
      { status: "archived", updatedAt: null },
    ],
    cashLedgerDocuments: [{ id: "d1", direction: "entrata", deductible: "parziale", vatRate: 22 }],
    supportTickets: [{ id: "t1", companyId: "c1", subject: "Accesso" }],
    users: [{ id: "u1", email: "u@telvara.test", roleIds: [] }],
  };
  // The result is frozen as well, because it is the input of the second migration at the end of
  // this test.
  const document = freeze(migrated(old));

  // Comparing the sorted keys catches both a collection that was not added and a key that does not
  // belong in a document.
  expect(Object.keys(document).sort()).toEqual([...collectionKeys, ...settingsKeys].sort());
  expect(document.accounts).toHaveLength(82);
  expect(document.customers[0]).toMatchObject({ companyId: "c1" });
  expect(document.users[0]).toMatchObject({ scope: "company", companyIds: ["c1"], legalAcceptances: [] });
  // A user without a password must not get an invented one.
  expect(document.users[0]).not.toHaveProperty("passwordHash");
  // The percentage comes from `parziale`, which becomes 50, and the subject type from the
  // direction: `entrata` gives `cliente`.
  expect(document.cashLedgerDocuments[0]).toMatchObject({ subjectType: "cliente", costDeductibilityPercent: 50 });
  expect(document.supportTickets[0]).toMatchObject({ accessGrant: { status: "non_richiesto", scopes: [] } });
  // Half an hour before midnight in Greenwich is the next year in Italy.
  expect(document.kanbanCards[0]).toMatchObject({ code: "ATT-2025-0042", actionRequiredTo: "cliente", history: [] });
  // `toBe` asks for the same object, not an equal one, so a migration that copies without need
  // fails here.
  expect(migrateSnapshot(document)).toBe(document);
});

test("a current archive comes back itself, however big", () => {
  const archive = freeze(createArchive({ companies: 3, invoices: 120, movements: 400 }));
  expect(migrateSnapshot(archive)).toBe(archive);
});

// A list that is missing and an object in the place of a list are refused alike, and so is a value
// that is no document at all.
test.each([undefined, null, [], { ...createSeedData(), movements: undefined }, { ...createSeedData(), sdiLogs: {} }])(
  "a document without the lists that make an archive is refused",
  (document) => {
    expect(() => migrateSnapshot(document as unknown as Snapshot)).toThrow("Archivio non valido");
  },
);

test("rows of the application follow its version, what users changed stays", () => {
  const { roles, legalDocuments, permissions, securitySettings } = migrated({
    roles: [
      { id: "role-admin", name: "Capo", permissionCodes: ["platform:manage"] },
      { id: "role-own", name: "Nostro", permissionCodes: ["reports:read"] },
    ],
    legalDocuments: [{ id: "tlr-terms", version: "1.0.0" }, { id: "own-terms" }],
    permissions: [{ id: "perm-sdi", code: "sdi:manage", description: "Nostra" }],
    securitySettings: { encryptionAtRest: false, autoLockMinutes: 5 },
  });
  const seed = createSeedData();

  // The whole row of the seed comes back, so neither the changed name `Capo` nor the shortened
  // permissions survive.
  expect(roles[0]).toEqual(seed.roles.find(({ id }) => id === "role-admin"));
  expect(roles[1]).toMatchObject({ id: "role-own", permissionCodes: ["reports:read"] });
  expect(roles).toHaveLength(8);
  expect(legalDocuments[0]).toEqual(seed.legalDocuments[0]);
  // The replaced document keeps its place in the list, and the user's own one still follows it.
  expect(legalDocuments.map(({ id }) => id).slice(0, 2)).toEqual(["tlr-terms", "own-terms"]);
  // Permissions differ from roles here: a changed description stays, and only the missing rows are
  // added.
  expect(permissions[0]!.description).toBe("Nostra");
  expect(permissions).toHaveLength(10);
  // `encryptionAtRest` is forced to true, while the user's 5 minutes stay. `toEqual` also shows
  // that no further setting is added.
  expect(securitySettings).toEqual({ encryptionAtRest: true, autoLockMinutes: 5 });
});

test("nobody is without INPS because the question was left open", () => {
  // These are the answers that don't count as a decision: with exactly these values, `nessuna` is
  // dropped unless the profile carries a review date.
  const open = { legalForm: "ditta_individuale", withholdingAgent: false, hasEmployees: false, irapSubject: false };
  const filledIn = { ...open, inpsManagement: "nessuna" };
  // The same stored `nessuna` goes or stays depending on the fields around it. With the four open
  // answers it goes; with `fiscalProfileReviewedAt`, or with `irapSubject` missing from the four,
  // it stays. A real choice such as `artigiani` stays even beside open answers.
  const cases: [object, string | undefined][] = [
    [{}, undefined],
    [open, undefined],
    // What earlier versions made of the same two.
    [{ inpsManagement: "nessuna" }, undefined],
    [filledIn, undefined],
    [{ ...filledIn, fiscalProfileReviewedAt: "2026-03-01T09:00:00.000Z" }, "nessuna"],
    [{ ...filledIn, irapSubject: undefined }, "nessuna"],
    [{ ...filledIn, inpsManagement: "artigiani" }, "artigiani"],
  ];
  for (const [stored, expected] of cases) {
    expect(migrated({ companies: [{ id: "c1", ...stored }] }).companies[0]!.inpsManagement).toBe(expected);
  }
});

test("a company gets its centres and rules, but no address of another one", () => {
  const { companies, costCenters } = migrated({
    companies: [
      { id: "c1", indirizzo: null, cap: "", paese: "SM" },
      { id: "c2", deductibilityRules: [{ id: "rule-telefonia", suggestedAccountCode: "610.025" }] },
    ],
    costCenters: [{ id: "own", companyId: "c1", code: "GEN", name: "Sede" }],
  });
  // `null` and missing address fields become empty texts, and `SM` is not overwritten with another
  // country.
  expect(companies[0]).toMatchObject({ indirizzo: "", comune: "", email: "", cap: "", ateco: "", paese: "SM" });
  expect(companies[0]!.chartOfAccountsTemplate).toBe("PMI servizi Italia");
  expect(companies[0]!.deductibilityRules!.map(({ suggestedAccountCode }) => suggestedAccountCode)).toEqual(
    Array(5).fill("610.001"),
  );
  // What a company has made of its rules is its own.
  expect(companies[1]!.deductibilityRules).toEqual([{ id: "rule-telefonia", suggestedAccountCode: "610.025" }]);
  // The company's own centre stays first and the five added ones carry the company's id in theirs,
  // which keeps them apart from those of `c2`.
  expect(costCenters.filter(({ companyId }) => companyId === "c1").map(({ id }) => id)).toEqual([
    "own",
    "center-c1-amm",
    "center-c1-comm",
    "center-c1-prod",
    "center-c1-mkt",
    "center-c1-mag",
  ]);
});

// The first two cases differ only in the model: a disabled `lmstudio` without one becomes an
// enabled `kelvo`, but a model name shows that the user had set it up, so it stays, disabled. The
// last case keeps its model and gains the missing `baseUrl`.
test.each([
  [
    { provider: "lmstudio", enabled: false, model: "" },
    { provider: "kelvo", enabled: true },
  ],
  [
    { provider: "lmstudio", enabled: false, model: "mio" },
    { provider: "lmstudio", enabled: false },
  ],
  [
    { provider: "internal", enabled: false },
    { provider: "kelvo", enabled: true, temperature: 0.2 },
  ],
  [
    { provider: "lmstudio", enabled: true, model: "mio" },
    { baseUrl: "http://127.0.0.1:1234/v1", model: "mio" },
  ],
])("assistant settings %o become %o", (stored, expected) => {
  expect(migrated({ aiSettings: stored }).aiSettings).toMatchObject(expected);
});

test("simulated deliveries leave the log", () => {
  // The first entry has no message and goes because of its id; the second has an ordinary id and
  // goes because of its message. The third has neither mark and stays.
  const sdiLogs = [{ id: "sdi-demo-7" }, { id: "l1", message: "Consegna SIMULATA" }, { id: "l2", message: "Consegna" }];
  expect(migrated({ sdiLogs }).sdiLogs.map(({ id }) => id)).toEqual(["l2"]);
});

test("a month that was settled twice has one liquidation: the closed one, else the last", () => {
  const settled = (id: string, period: string, status: string, day: string) => ({
    ...{ id, companyId: "c1", period, status, generatedAt: `2026-06-${day}T09:00:00.000Z` },
  });
  // In May the closed one wins although the other was generated two days later and stands before
  // it. April has no closed one, so `last` wins, which is later both by date and by place.
  const vatLiquidations = [
    settled("newer", "2026-05", "calcolata", "12"),
    settled("closed", "2026-05", "chiusa", "10"),
    settled("first", "2026-04", "calcolata", "01"),
    settled("last", "2026-04", "calcolata", "02"),
  ];
  expect(migrated({ vatLiquidations }).vatLiquidations.map(({ id }) => id)).toEqual(["closed", "last"]);
});

// The last instalment takes the difference: 33.33 three times is 99.99, so 100 makes the third
// 33.34, and 100 + 100 against 50 makes the second -50. Without instalments there is one over the
// whole sum. A sum of 10.01 against 10 is left as it is.
test.each([
  { stored: [], due: 102, expected: [102] },
  { stored: [33.33, 33.33, 33.33], due: 100, expected: [33.33, 33.33, 33.34] },
  { stored: [100, 100], due: 50, expected: [100, -50] },
  { stored: [60, 40], due: 100, expected: [60, 40] },
  { stored: [5, 5.01], due: 10, expected: [5, 5.01] },
])("instalments $stored of $due become $expected", ({ stored, due, expected }) => {
  const installments = stored.map((amount) => ({ amount, note: "vecchio campo" }));
  // The total is 20 above `due` and the withholding takes the same 20 off again, so a migration
  // that forgets the withholding ends with a wrong `amountDue`.
  const invoice = { id: "i1", dueDate: "2025-03-31", totale: due + 20, withholding: { amount: 20 }, installments };
  const document = migrated({ invoices: [invoice] });

  expect(document.invoices[0]!.amountDue).toBe(due);
  // Ids are made from the invoice's id and a place counted from 1, the date is that of the
  // invoice, and the old `note` is gone.
  expect(document.invoices[0]!.installments).toEqual(
    expected.map((amount, index) => ({ id: `i1-rata-${index + 1}`, dueDate: "2025-03-31", amount })),
  );
  expect(migrateSnapshot(document)).toBe(document);
});

test("what integrates a purchase is no sale, unless it stands in the journal as one", () => {
  const integration = {
    type: "TD17",
    dueDate: "2025-03-31",
    imposta: 22,
    totale: 122,
    installments: [{ amount: 122 }],
  };
  // Both invoices have the same content; only `accountingMovementId` tells them apart.
  const document = migrated({
    invoices: [
      { id: "open", ...integration },
      { id: "posted", accountingMovementId: "m1", ...integration },
    ],
  });
  // The open one turns into a purchase and owes 122 - 22 = 100, without the tax, and its
  // instalment follows. The posted one stays a sale at 122, since changing it would contradict its
  // entry in the journal.
  expect(document.invoices).toMatchObject([
    { cycle: "passiva", amountDue: 100, installments: [{ id: "open-rata-1", amount: 100 }] },
    { cycle: "attiva", amountDue: 122, installments: [{ amount: 122 }] },
  ]);
  expect(migrateSnapshot(document)).toBe(document);
});

test("what replaces a refused invoice knows by when that has to be sent", () => {
  const refused = { id: "old", state: "archiviata", sdiState: "scartata", updatedAt: "2026-03-10T09:00:00.000Z" };
  const next = { id: "new", state: "bozza", sdiState: "non_inviata", replacesInvoiceId: "old" };
  // Only the first invoice is looked at, so the replacement has to be passed before the refused
  // one.
  const lastDay = (...invoices: OldRecord[]) => lastDayToSend(migrated({ invoices }).invoices[0]!);
  // The limit is five days after the refusal: the 8th gives the 13th. Without `refusedAt` the last
  // update stands in, so the 10th gives the 15th, and with neither date there is no limit.
  expect(lastDay(next, { ...refused, refusedAt: "2026-03-08T09:00:00.000Z" })).toBe("2026-03-13");
  expect(lastDay(next, refused)).toBe("2026-03-15");
  expect(lastDay(next, { ...refused, updatedAt: undefined })).toBeUndefined();
});

test("a line names a VAT nature exactly when its rate is 0", () => {
  const hour = { description: "Consulenza", quantity: 1, unitPrice: 50, unitOfMeasure: "h" };
  const lines = [
    { ...hour, vatRate: 22, vatNature: "N4" },
    { ...hour, vatRate: 0 },
    { ...hour, vatRate: 0, vatNature: "N4" },
  ];
  // A rate of 22 loses its nature, a rate of 0 without one gets `N2.2`, and a nature that was
  // given with 0 stays.
  expect(migrated({ invoices: [{ id: "i1", lines }] }).invoices[0]!.lines).toEqual([
    { ...hour, vatRate: 22 },
    { ...hour, vatRate: 0, vatNature: "N2.2" },
    { ...hour, vatRate: 0, vatNature: "N4" },
  ]);
});

/**
 * Lists inside a record can have holes too: an entry may be `null` or an object without fields.
 */
const lists = { lines: [null, {}], installments: [null, {}] };
/** Something else where a text, a number or a list belongs. */
const strange = (known: object) =>
  Object.entries(known).map(([field, example]) => [
    field,
    typeof example === "number" || Array.isArray(example) ? {} : 7,
  ]);

test.each<[string, (key: CollectionKey) => object]>([
  ["lacks everything", () => ({ createdAt: "31/12/2025", ...lists })],
  ["holds values of other types", (key) => Object.fromEntries(strange(knownTypes[key]))],
])("a record that %s, or is none, keeps nobody from the others", async (_, content) => {
  // `id` and `companyId` come last so that the content can't replace them: the queries below have
  // to reach this record by its id and company.
  const record = (key: CollectionKey) => ({ ...content(key), id: "bare", companyId: "company-initial" });
  // The good records of the office stay in front, so each query has real data to work on beside
  // the `null` and the broken record.
  const collections = collectionKeys.map((key) => [key, [...office()[key], null, record(key)]]);
  const app = application(migrateSnapshot(freeze({ ...office(), ...Object.fromEntries(collections) })));
  expect(migrateSnapshot(app.data)).toBe(app.data);

  // One payload serves all queries; `invoiceId` points at the broken invoice itself.
  const payload = { companyId: "company-initial", invoiceId: "bare", period: "2026-01", year: 2026 };
  for (const name of queries.keys()) {
    for (const user of ["platform", "studio"]) {
      // The `catch` turns a rejection into a value, so the same check covers an answer and an
      // error. Two users ask, since a query may refuse one of them before it touches the data.
      const failure = await app.ask(user, name as QueryName, payload as never).catch((error) => error);
      // A refusal in the application's own words has no cause.
      expect(failure?.cause, name).toBeUndefined();
    }
  }
});

test("movements without a number get free ones by date within their company", () => {
  const { movements } = migrated({
    invoices: [{ id: "sale" }, { id: "purchase", cycle: "passiva" }],
    movements: [
      { id: "march", companyId: "c1", date: "2025-03-01", cause: "PAGAMENTO_F24" },
      { id: "numbered", companyId: "c1", date: "2025-02-01", cause: "RISCONTO", sequenceNumber: 1 },
      { id: "january", companyId: "c1", date: "2025-01-15", cause: "PRIMA_NOTA_MANUALE", invoiceId: "sale" },
      { id: "early", companyId: "c3", date: "2025-01-01", sequenceNumber: 5 },
      { id: "late", companyId: "c3", date: "2025-02-01", sequenceNumber: 2 },
      { id: "last", companyId: "c3", date: "2025-03-01", sequenceNumber: null },
      { id: "other", companyId: "c2", date: "2025-06-01", cause: "AUTOMATICO", invoiceId: "purchase" },
    ],
  });
  // In `c1` number 1 is taken, so January gets 2 and March 3, whatever their places in the list.
  // Existing numbers stay even when they run against the dates, as 5 and 2 do in `c3`, where the
  // new one lies above both. `c2` starts at 1 again. A linked invoice decides the prefix and
  // outweighs the cause: January is `VEN` and `fattura` despite `PRIMA_NOTA_MANUALE`.
  expect(movements).toMatchObject([
    { protocolNumber: "GEN-2025-000003", origin: "f24", status: "validata", createdByName: "Utente Telvara" },
    { protocolNumber: "GEN-2025-000001", origin: "manuale" },
    { protocolNumber: "VEN-2025-000002", origin: "fattura", status: "bozza" },
    { sequenceNumber: 5 },
    { sequenceNumber: 2 },
    { sequenceNumber: 7 },
    { protocolNumber: "ACQ-2025-000001", sequenceNumber: 1 },
  ]);
});

test("a posted invoice gets the registration that stands in the journal", () => {
  // The payment stands first and names the same invoice, so taking the first movement found would
  // be wrong; the cause tells which one is the posting.
  const { invoices } = migrated({
    customers: [{ id: "hungarian", paese: " hu " }],
    invoices: [{ id: "i1", cycle: "passiva", customerId: "hungarian" }, { id: "unposted" }],
    movements: [
      { id: "payment", invoiceId: "i1", cause: "PAGAMENTO_FATTURA", date: "2025-04-01", createdAt: "2025-04-01" },
      { id: "posting", invoiceId: "i1", cause: "FATTURA_PASSIVA", date: "2025-03-01", createdAt: "2025-03-02" },
    ],
  });
  // The protocol date is the movement's `date` and the registration time its `createdAt`, which
  // differ by a day here to keep them apart. The country ` hu ` counts as one of the EU in spite
  // of its blanks and small letters.
  expect(invoices[0]).toMatchObject({
    accountingMovementId: "posting",
    accountingProtocol: "ACQ-2025-000001",
    accountingRegisteredAt: "2025-03-02",
    accountingProtocolDate: "2025-03-01",
    accountingRegister: "iva_acquisti",
    accountingSectional: "acquisti_ue",
    accountingRegistrationStatus: "registrato",
  });
  // An invoice without a movement must not look registered, so the field is absent and not merely
  // empty.
  expect(invoices[1]).not.toHaveProperty("accountingRegistrationStatus");
});

test("an F24 whose money left the bank was a payment, though it was entered as a taking", () => {
  // `[side]` comes after the two zeros and overwrites one of them, so the line moves 100 on
  // exactly one side. A credit means that money left, whatever direction the document states.
  const paidWith = (side: "debit" | "credit") => {
    const form = { id: "d1", companyId: "c1", type: "f24", direction: "entrata", movementId: "m1" };
    const lines = [{ id: "l1", accountCode: "100.001", description: "", debit: 0, credit: 0, [side]: 100 }];
    const movement = { id: "m1", companyId: "c1", date: "2026-05-16", lines };
    return migrated({ cashLedgerDocuments: [form], movements: [movement] }).cashLedgerDocuments[0]!.direction;
  };
  expect([paidWith("credit"), paidWith("debit")]).toEqual(["uscita", "entrata"]);
});

test("an old debt that was paid from the cash book is no cost, unless its user has made it one", () => {
  // Item and document are paired by place. The first two agree on a debt account, the third
  // differs because the item was moved to `610.001`, and the fourth agrees on `280.001`, which is
  // kept.
  const items = ["220.002", "260.001", "610.001", "280.001"].map((accountCode, place) => ({
    id: `i${place}`,
    accountCode,
  }));
  const document = migrated({
    costRevenueItems: items.map((item) => ({ ...item, type: "costo", amount: 400, date: "2026-10-10" })),
    // The third was put on the account of a cost since.
    cashLedgerDocuments: ["220.002", "260.001", "220.002", "280.001"].map((accountCode, place) => ({
      id: `d${place}`,
      managementItemId: `i${place}`,
      type: "altro",
      direction: "uscita",
      accountCode,
    })),
  });
  expect(document.costRevenueItems.map(({ id }) => id)).toEqual(["i2", "i3"]);
  // A document whose item was removed loses its link as well; otherwise it would point at an item
  // that no longer exists.
  expect(document.cashLedgerDocuments.map(({ managementItemId }) => managementItemId)).toEqual([
    undefined,
    undefined,
    "i2",
    "i3",
  ]);
});

test("what earlier versions said of the cost of taxes and bank movements is taken back", () => {
  const cost = "Costo potenzialmente non deducibile o da verificare.";
  const others = ["F24: verificare codici tributo.", "Possibile documento duplicato."];
  // Each case gives the stored reasons and the level that should follow from the document once the
  // remark on costs no longer counts. The receipt shows the limit of this: for it the same remark
  // still means `giallo`.
  const cases: [document: OldRecord, reasons: string[], level: string][] = [
    [{ type: "f24", paymentStatus: "pagato" }, [cost, ...others], "verde"],
    [{ type: "f24", paymentStatus: "non_pagato" }, [cost, others[0]!], "giallo"],
    [{ type: "estratto_conto", direction: "entrata" }, [cost], "verde"],
    // What left the bank waits for the document that it has paid.
    [{ type: "estratto_conto", direction: "uscita" }, [cost], "giallo"],
    [{ type: "estratto_conto", direction: "uscita", movementId: "m1" }, [cost], "verde"],
    [{ type: "estratto_conto" }, [cost, others[1]!], "rosso"],
    [{ type: "ricevuta" }, [cost], "giallo"],
  ];
  const { cashLedgerDocuments } = migrated({
    cashLedgerDocuments: cases.map(([document, reasons], index) => {
      // Every document starts at `giallo`, so `verde` and `rosso` can only come from a new
      // assessment.
      return { id: `d${index}`, companyId: "c1", ...document, risk: { level: "giallo", message: "", reasons } };
    }),
  });
  expect(cashLedgerDocuments.map(({ risk }) => risk.level)).toEqual(cases.map(([, , level]) => level));
});
