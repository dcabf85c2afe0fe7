/*
 * Checks how companies, counterparties and articles are entered and changed, by sending commands
 * as different users and looking at the answer, the refusal message and the stored data. The user
 * who sends a command decides which companies it may reach, so some requests are repeated as
 * another user. The tables of refusals start from a complete entry and change one thing per row,
 * which gives each refusal a single cause.
 */
import { expect, test } from "vitest";
import { createSeedData } from "../../../main/storage/seed";
import type { Commands, Company, Snapshot } from "../../../shared/contracts";
import { application, office, realCompany, rossi } from "../../support/requests";

/**
 * Returns its argument unchanged; the type makes each row a pair of change and expected message.
 */
const refusals = <Payload>(cases: [Payload, string][]) => cases;

test("the platform drafts a company from its name and VAT number, and completes it later", async () => {
  const app = application();
  // The empty id asks for a new company, and the blank fiscal code is filled from the VAT number.
  const draft = { id: "", ragioneSociale: "Nuova S.r.l.", partitaIva: "12345678901", codiceFiscale: " " };
  const company = await app.command("platform", "company.upsert", draft);

  expect(company).toMatchObject({
    codiceFiscale: "12345678901",
    regimeFiscale: "RF01",
    codiceSdi: "0000000",
    paese: "IT",
    fiscalYearStart: "01-01",
    ivaPeriodicity: "mensile",
    accountingRegime: "ordinaria",
    defaultVatAccount: "260.001",
    sdiChannel: "manuale",
  });
  expect(company.id).not.toBe("");
  expect(company.fiscalProfileReviewedAt).toBeUndefined();
  expect(app.data.companies[0]).toEqual(company);
  // Sending the stored draft back is a save of an existing company, which demands the data that
  // the first entry was spared.
  await expect(app.command("platform", "company.upsert", company)).rejects.toThrow("Codice ATECO azienda");
});

test("the first real company takes the place of the invented one, unless somebody has made something of that", async () => {
  const seed = createSeedData();
  const [invented] = seed.companies;
  const users = [...seed.users, { ...office().users[0]!, id: "colleague" }];
  const operator = office().users.find(({ id }) => id === "operator")!;
  const create = async (parts: Partial<Snapshot>) => {
    const app = application({ ...seed, users, ...parts });
    const draft = { ragioneSociale: "Officina Rossi S.r.l.", partitaIva: "01234567897" };
    const { id } = await app.command("colleague", "company.upsert", draft);
    expect(app.data.companies[0]).toMatchObject({ id, ...draft });
    return app.data.companies;
  };

  const [company, ...others] = await create({});
  expect(others).toEqual([]);
  // The invented company's id is kept, while its other data, such as IBAN and legal form, must not
  // survive in the real one.
  expect(company).toMatchObject({ id: "company-initial", codiceFiscale: "01234567897", iban: "" });
  expect(company).not.toHaveProperty("legalForm");
  // Each row is one sign of use: a changed name, a counterparty, another user. Any of them keeps
  // the old company beside the new one, which then gets an id of its own.
  for (const used of [
    { companies: [{ ...invented!, ragioneSociale: "Officina Bellini S.r.l." }] },
    { customers: [rossi] },
    { users: [...users, operator] },
  ]) {
    expect((await create(used)).map(({ id }) => id)).toEqual([expect.not.stringMatching("initial"), "company-initial"]);
  }
});

test("a company user saves his company alone, and only complete", async () => {
  const app = application();
  const [own] = await app.ask("admin", "companies.list");
  const company = own as Company;

  // The casts let values through that the types forbid, because the command must check them itself
  // at run time. The last two rows are about rights: an id not yet known would create a company,
  // that of another company would change it, and this admin may do neither.
  for (const [change, message] of refusals<Partial<Company>>([
    [{ ragioneSociale: " " }, "Ragione sociale azienda obbligatoria."],
    [{ partitaIva: " 12345678901" }, "Partita IVA azienda formalmente non valida."],
    [{ cap: "" }, "Sede azienda incompleta"],
    [{ email: "", telefono: " " }, "almeno un recapito"],
    [{ codiceSdi: "", pec: "" }, "Serve codice SDI o PEC aziendale."],
    [{ logoDataUrl: "data:image/gif;base64,R0lG" }, "Usa PNG o JPG"],
    [{ logoDataUrl: `data:image/png;base64,${"A".repeat(750_000)}` }, "troppo grande"],
    [{ ivaPeriodicity: "settimanale" as "mensile" }, "Periodicita IVA non valida."],
    [{ capitaleSociale: -1 }, "Capitale sociale non valido."],
    [{ telefono: 7 as unknown as string }, "telefono"],
    [{ defaultVatAccount: "999.999" }, "Conti non presenti nel piano dei conti: 999.999"],
    [{ id: "company-new" }, "Solo un account autorizzato"],
    [{ id: "company-other" }, "Accesso negato"],
  ])) {
    await expect(app.command("admin", "company.upsert", { ...company, ...change }), message).rejects.toThrow(message);
  }
  expect(app.data.companies).toHaveLength(2);

  // A request names what changes; what comes of it must be complete.
  await expect(app.command("admin", "company.upsert", { id: company.id, cap: "" })).rejects.toThrow("Sede azienda");
  // Only the postcode is sent; the rest comes from the stored company, and the check falls on the
  // merged whole.
  expect(await app.command("admin", "company.upsert", { id: company.id, cap: "00100" })).toEqual({
    ...company,
    cap: "00100",
  });
});

test("a complete fiscal profile carries who reviewed it, an incomplete one keeps the earlier review", async () => {
  const app = application();
  const [company] = await app.ask("admin", "companies.list");
  const { irapSubject: _, ...unanswered } = company!;

  expect(await app.command("admin", "company.upsert", unanswered)).not.toHaveProperty("fiscalProfileReviewedBy");
  // `false` is an answer too and completes the profile, so a test for truthiness would miss it.
  const reviewed = await app.command("admin", "company.upsert", { ...unanswered, irapSubject: false });
  expect(reviewed.fiscalProfileReviewedBy).toBe("Utente admin");
  // A missing key leaves the stored answer as it is, so the company comes back with its stamp. An
  // explicit `null`, as below, clears the answer.
  expect(await app.command("admin", "company.upsert", unanswered)).toEqual(reviewed);

  await app.command("admin", "company.upsert", { ...unanswered, irapSubject: null });
  expect(app.data.companies[0]!.irapSubject).toBeUndefined();
});

test("a VAT number names one counterparty of a company", async () => {
  const app = application();
  const acme = {
    denominazione: "Acme S.r.l.",
    partitaIva: "01234567890",
    codiceFiscale: "",
    codiceSdi: "ABC1234",
  } as Commands["customer.create"]["payload"];
  const create = (change: Partial<typeof acme>) => app.command("platform", "customer.create", { ...acme, ...change });

  expect(await create({})).toMatchObject({ companyId: "company-initial", kind: "cliente", paese: "IT" });
  // The same number is free in another company: it has to be unique only within one.
  expect(await create({ companyId: "company-other" })).toMatchObject({ companyId: "company-other" });
  await create({ partitaIva: "", codiceFiscale: "RSSMRA80A01F205X" });
  // Eleven zeros don't count as a number that names somebody, so the next entry may carry them
  // too, under another fiscal code.
  await create({ partitaIva: "00000000000", codiceFiscale: "BNCLRA80A41F205X" });
  await create({ partitaIva: "00000000000", codiceFiscale: "VRDLCU80A01F205X" });
  // The empty change repeats the first entry and meets it as a duplicate. A leading space doesn't
  // make up for a missing digit, and without a VAT number the empty fiscal code of `acme` leaves
  // nothing to identify the party.
  for (const [change, message] of refusals<Partial<typeof acme>>([
    [{}, "Esiste gia un'anagrafica"],
    [{ partitaIva: " 1234567890" }, "formalmente non valida"],
    [{ partitaIva: "" }, "Partita IVA o codice fiscale obbligatori."],
    [{ codiceSdi: " " }, "Serve codice SDI o PEC."],
  ])) {
    await expect(create(change), message).rejects.toThrow(message);
  }
  // The first entry and the three known by fiscal code; the one in `company-other` is hidden from
  // this admin.
  expect(await app.ask("admin", "customers.list")).toHaveLength(4);
});

test("whoever has sent an invoice can get one, and whoever gets one can send some", async () => {
  const supplier = { ...rossi, kind: "fornitore", codiceSdi: "0000000", indirizzo: "" } as const;
  const app = application({ customers: [supplier] });
  const typed = { ...supplier, kind: undefined, denominazione: "rossi", indirizzo: "Via Po 2", codiceSdi: "ABC1234" };
  const entered = await app.command("operator", "customer.create", { ...typed, companyId: undefined });
  const both = { kind: "entrambi", denominazione: "Rossi Spa", indirizzo: "Via Po 2", codiceSdi: "ABC1234" };
  // The supplier becomes both, keeps his id and the spelling of his name, and receives the address
  // and code that he lacked. Seven zeros count as no code here.
  expect(entered).toMatchObject({ id: "rossi", ...both });
  expect(app.data.customers).toHaveLength(1);

  const byMail = application({ customers: [{ ...supplier, pec: "rossi@pec.it" }] });
  // Here a PEC address is already known, so the typed code isn't taken over and the zeros stay.
  expect(await byMail.command("operator", "customer.create", typed)).toMatchObject({ codiceSdi: "0000000" });

  // The other way round the form knows nothing that the company didn't know better.
  const known = { ...rossi, kind: "cliente", pec: "rossi@pec.it", email: "" } as const;
  const selling = application({ customers: [known] });
  const form = { ...known, ...{ denominazione: "ROSSI", codiceSdi: "0000000", pec: "", email: "a@rossi.it" } };
  // The id in the form must not count: the answer below keeps the known one and gains only the
  // wider kind and the email that was empty.
  const forged = { ...form, id: "other", companyId: "company-initial", kind: "fornitore" as const };
  expect(await selling.command("operator", "customer.create", forged)).toEqual({
    ...known,
    ...{ kind: "entrambi", email: "a@rossi.it" },
  });

  // By now the party is both customer and supplier, so no kind adds anything and the entry is a
  // plain duplicate.
  for (const kind of ["cliente", "fornitore", "entrambi"] as const) {
    const again = app.command("operator", "customer.create", { ...typed, kind });
    await expect(again).rejects.toThrow("Esiste gia un'anagrafica");
  }

  // Invoicing a supplier widens his kind just as entering him as a customer does.
  const invoicing = application({ customers: [supplier], companies: [realCompany()] });
  await invoicing.command("operator", "invoice.create", {
    ...{ customerId: "rossi", issueDate: "2026-03-10", dueDate: "2026-04-10", type: "TD01" },
    ...{ paymentMode: "MP05", paymentTerms: "TP02" },
    lines: [{ description: "Consulenza", quantity: 1, unitPrice: 1000, vatRate: 22 }],
  });
  expect(invoicing.data.customers[0]!.kind).toBe("entrambi");
});

test("what is known of a party is completed when it is entered again, and replaced on its user's word alone", async () => {
  const known = { ...rossi, kind: "cliente", codiceSdi: "ABC1234", pec: "old@pec.it", email: "" } as const;
  const { id: _id, companyId: _companyId, ...form } = known;
  type Entered = Commands["customer.create"]["payload"];
  const refusal = "Esiste gia un'anagrafica con questa partita IVA.";
  // A string as outcome is the refusal, an object the fields that end up changed. `replaces`
  // carries the old values that the user has seen, and these must match the archive: ABC1234 does
  // and gives way to XYZ9876, while OLD0000 is out of date and is refused. An emptied field that
  // `replaces` doesn't name keeps its value, so `pec` survives in one row and is cleared in the
  // next.
  const cases: [what: string, entered: Partial<Entered>, outcome: Partial<Entered> | string][] = [
    ["nothing is new", {}, refusal],
    ["what was missing", { email: "a@rossi.it" }, { email: "a@rossi.it" }],
    [
      "a difference that nobody has seen",
      { codiceSdi: "XYZ9876", email: "a@rossi.it" },
      `${refusal} Codice SDI: XYZ9876 al posto di ABC1234. Vuoi sostituire i dati vecchi con i nuovi?`,
    ],
    [
      "one that the user agrees to",
      { codiceSdi: "XYZ9876", pec: "", replaces: { codiceSdi: "ABC1234" } },
      { codiceSdi: "XYZ9876", pec: "old@pec.it" },
    ],
    [
      "what he has emptied",
      { codiceSdi: "0000000", pec: "", replaces: { codiceSdi: "ABC1234", pec: "old@pec.it" } },
      { codiceSdi: "0000000", pec: "" },
    ],
    [
      "what a colleague has changed meanwhile",
      { codiceSdi: "XYZ9876", replaces: { codiceSdi: "OLD0000" } },
      "Codice SDI: XYZ9876 al posto di ABC1234",
    ],
    ["the codes that the form proposes", { codiceSdi: "0000000", pec: "", codiceFiscale: rossi.partitaIva }, refusal],
  ];
  for (const [what, entered, outcome] of cases) {
    const app = application({ customers: [known] });
    const answer = app.command("operator", "customer.create", { ...form, ...entered });
    if (typeof outcome === "string") await expect(answer, what).rejects.toThrow(outcome);
    else expect(await answer, what).toEqual({ ...known, ...outcome });
    // A refusal must save nothing at all, not even the email that would have been filled in
    // without the clash.
    expect(app.data.customers, what).toEqual([typeof outcome === "string" ? known : { ...known, ...outcome }]);
    const logged = app.data.securityEvents.filter(({ action }) => action === "customer.changed");
    expect(logged, what).toHaveLength(typeof outcome === "string" ? 0 : 1);
  }

  // Without a VAT number the party is found by his fiscal code, and his address is replaced in
  // place.
  const person = { ...known, partitaIva: "", codiceFiscale: "RSSMRA80A01F205X" };
  const app = application({ customers: [person] });
  const moved = { ...form, partitaIva: "", codiceFiscale: person.codiceFiscale, indirizzo: "Via Po 2" };
  await app.command("operator", "customer.create", { ...moved, replaces: { indirizzo: person.indirizzo } });
  expect(app.data.customers).toEqual([{ ...person, indirizzo: "Via Po 2" }]);
  expect(app.data.securityEvents.find(({ action }) => action === "customer.changed")?.message).toBe(
    `Rossi Spa: Indirizzo: Via Po 2 al posto di ${person.indirizzo}.`,
  );
});

test("a foreign counterparty is known by the number that his own country gave him", async () => {
  const app = application();
  const create = (partitaIva: string, paese: string) => {
    const numbers = { partitaIva, codiceFiscale: "", codiceSdi: "XXXXXXX", pec: "", paese };
    const address = { indirizzo: "Hauptstr. 1", comune: "Berlin", provincia: "", cap: "00000" };
    return app.command("admin", "customer.create", { denominazione: "Muster", ...numbers, ...address });
  };
  // Prefix, space and dots are dropped and the country is put in capitals, so `de 123.456.789` and
  // `DE123456789` come out as the same number and the second is a duplicate.
  expect(await create("de 123.456.789", "de")).toMatchObject({ partitaIva: "123456789", paese: "DE" });
  await expect(create("DE123456789", "DE")).rejects.toThrow("Esiste gia un'anagrafica");
  // Number and country identify together: the same digits under PT are another party.
  expect(await create("123456789", "PT")).toMatchObject({ paese: "PT" });
  for (const _ of ["two private persons", "without a number"]) await create("0000000", "US");
  await expect(create("12/34", "US")).rejects.toThrow("Numero IVA estero non valido");
  await expect(create("123456789", "Germania")).rejects.toThrow("Paese non valido");
});

test("an article has a price and either VAT or a reason for none, and stays with its company", async () => {
  const app = application();
  const hour = {
    code: "H1",
    description: "Ora di consulenza",
    unitOfMeasure: "h",
    unitPrice: 80,
    vatRate: 22,
    accountCode: "705.002",
    costCenterCode: "",
    kind: "consulenza",
  } as Commands["product.upsert"]["payload"];
  const save = (change: Partial<typeof hour>, user = "admin") =>
    app.command(user, "product.upsert", { ...hour, ...change });

  const { id } = await save({});
  // With the id, the same code is a change of this article, not a second one called H1.
  await save({ id, unitPrice: 90 });
  expect(await app.ask("admin", "products.list")).toMatchObject([{ id, unitPrice: 90, companyId: "company-initial" }]);
  // The platform user names another company for an existing article, but it doesn't move: the
  // first company's admin still lists it.
  await save({ id, unitPrice: 90, companyId: "company-other" }, "platform");
  expect(await app.ask("admin", "products.list")).toHaveLength(1);
  // The same code is accepted in another company; the last row below uses this id.
  const foreign = await save({ companyId: "company-other" }, "platform");
  // `NaN` has its own row because a plain `< 0` comparison is false for it. The VAT rows work both
  // ways: rate 0 needs a nature, and the 22 of `hour` forbids one.
  for (const [change, message] of refusals<Partial<typeof hour>>([
    [{ code: " " }, "Codice articolo obbligatorio."],
    [{ unitPrice: -1 }, "Prezzo articolo non puo essere negativo."],
    [{ unitPrice: Number.NaN }, "Prezzo articolo non puo essere negativo."],
    [{ vatRate: 300 }, "Aliquota IVA non valida."],
    [{ vatRate: 0 }, "Articolo con IVA 0 richiede natura IVA."],
    [{ vatNature: "N2.2" }, "Natura IVA ammessa solo per aliquota 0."],
    [{ accountCode: "999.999" }, "Conti non presenti nel piano dei conti: 999.999."],
    [{ id: foreign.id }, "Accesso negato"],
  ])) {
    await expect(save(change), message).rejects.toThrow(message);
  }
});
