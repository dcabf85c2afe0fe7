/*
 * Asks questions about the registers of a small archive (parties, companies, work, document
 * requests, reminders) and checks the Italian answers. The questions are queries already: the
 * sentence in a table only names its case, so what is tested begins at answerQuery, which gets the
 * query and a context that contextOf makes of a snapshot. A manager's context is bound to the
 * company alfa, while an accountant's has no company and covers the firm. The dates in the answers
 * hang on the 15 May 2026 that archive gives to firmOn.
 */
import { expect, test } from "vitest";
import { answerQuery } from "../../../main/services/assistant/answering";
import type { Query } from "../../../main/services/assistant/query";
import type { Counterparty, PaymentReminder, Snapshot } from "../../../shared/contracts";
import { contextOf } from "../../support/assistant";
import { invoice } from "../../support/books";
import { firmOn } from "../../support/firm";

/**
 * A party has a PEC made of its id unless parts says otherwise, since parts is spread last; the
 * cases about missing ones rest on the blank pec of zanetti and bruni.
 */
const party = (id: string, denominazione: string, parts: Partial<Counterparty> = {}) =>
  ({
    ...{ id, companyId: "alfa", kind: "cliente", denominazione, partitaIva: "", codiceFiscale: "", codiceSdi: "" },
    ...{ pec: `${id}@pec.example`, email: "", indirizzo: "", cap: "", comune: "Todi", provincia: "", paese: "IT" },
    ...parts,
  }) as Counterparty;

const sold = (id: string, customerId: string, issueDate: string) =>
  invoice({ id, number: id, companyId: "alfa", customerId, issueDate, dueDate: issueDate });

/** Zanetti has bought since March, Èlite since January, Bruni never; ink is bought from Nardi. */
function archive(): Snapshot {
  const firm = firmOn("2026-05-15");
  return {
    ...firm,
    movements: [],
    cashLedgerDocuments: [],
    companies: firm.companies.map((one) => (one.id === "beta" ? { ...one, pec: "", ateco: "62.01.00" } : one)),
    customers: [
      party("zanetti", "Zanetti Srl", { pec: "" }),
      party("elite", "Èlite Spa"),
      party("bruni", "Bruni Carlo", { pec: "" }),
      party("nardi", "Nardi Inchiostri", { kind: "fornitore" }),
    ],
    invoices: [sold("1", "elite", "2026-01-10"), sold("2", "zanetti", "2026-03-10"), sold("3", "elite", "2026-04-10")],
  };
}

const customers = { kind: ["customer" as const] };
/**
 * With "own" the period is held against the first purchase: Èlite bought on 10 April too, but
 * began in January and so isn't new from March.
 */
const since = (from: string) => ({ periods: [{ from, to: "2026-12-31" }], by: "own" as const });
const lacking: Partial<Query> = { state: "missing", ask: ["pec"] };

// Èlite stands between Bruni and Zanetti, so names are sorted as the language does it; by
// character codes È would come after Z. Where nobody is new the nearest one is offered: from April
// on that is Zanetti with 10 March.
test.each<[asked: string, query: Partial<Query>, told: string]>([
  ["elenco clienti", { only: customers }, "Clienti: 3.\n- Bruni Carlo\n- Èlite Spa\n- Zanetti Srl"],
  ["clienti senza PEC", { ...lacking, only: customers }, "2 clienti senza PEC:\n- Bruni Carlo\n- Zanetti Srl"],
  ["fornitori senza PEC", { ...lacking, only: { kind: ["supplier"] } }, "Tutti i fornitori hanno la PEC."],
  ["PEC di Bruni", { ask: ["pec"], only: { party: ["bruni"] } }, "Bruni Carlo: PEC non indicata."],
  ["il mio primo cliente", { only: customers, first: { which: "least", of: "date" } }, "Èlite Spa, dal 10/01/2026."],
  [
    "nuovi clienti da marzo",
    { only: customers, time: since("2026-03-01") },
    "Clienti nuovi, dal 01/03/2026 al 31/12/2026: 1.\n- Zanetti Srl, dal 10/03/2026",
  ],
  [
    "nuovi clienti da aprile",
    { only: customers, time: since("2026-04-01") },
    "Nessun cliente nuovo, dal 01/04/2026 al 31/12/2026.\nIl più vicino: Zanetti Srl, dal 10/03/2026.",
  ],
  ["clienti di Bologna", { only: { ...customers, party: ["di Bologna"] } }, "Nessun cliente di Bologna."],
  [
    "Nardi è un cliente?",
    { ask: "whether", only: { ...customers, party: ["nardi"] } },
    "No. Nardi Inchiostri non risulta tra i clienti.",
  ],
])("%s", (_asked, query, told) => {
  const context = contextOf(archive(), "manager", "alfa");
  expect(answerQuery({ rows: ["parties"], ask: "amount", ...query }, context).text).toBe(told);
});

// Without a company the word clienti means the companies that the firm looks after. Only beta lost
// its PEC in archive, hence one; those with and without employees are 1 and 4.
test.each<[asked: string, query: Partial<Query>, told: string]>([
  ["clienti senza PEC", lacking, "1 azienda senza PEC:\n- Beta S.n.c."],
  ["clienti con dipendenti", { only: { kind: ["dipendenti"] } }, "Aziende con dipendenti: 1.\n- Alfa S.r.l."],
  [
    "clienti senza dipendenti",
    { only: { except: [["dipendenti"]] } },
    'Aziende, senza "dipendenti": 4.\n- Beta S.n.c.\n- Dario Longo\n- Epsilon S.r.l.\n- Gamma Neri',
  ],
  [
    "Beta ha dipendenti?",
    { ask: "whether", only: { company: ["beta"], kind: ["dipendenti"] } },
    "No. Beta S.n.c. non risulta tra le aziende con dipendenti.",
  ],
  ["codice ATECO di Beta", { ask: ["ateco"], only: { company: ["beta"] } }, "Beta S.n.c.: codice ATECO 62.01.00."],
])("an accountant: %s", (_asked, query, told) => {
  const context = contextOf(archive(), "partner");
  expect(answerQuery({ rows: ["companies"], ask: "amount", ...query }, context).text).toBe(told);
});

const card = (title: string, dueDate?: string) => ({
  ...{ id: title, companyId: "alfa", title, description: "", dueDate, status: "todo", priority: "media", tags: [] },
  ...{ visibility: "cliente_studio", comments: [], assignee: "", createdAt: "2026-05-01T08:00:00Z" },
});

test("what is to be done today is late, due or has no day, and the next thing has one", () => {
  const kanbanCards = [
    card("Scaduta", "2026-05-14"),
    card("Di oggi", "2026-05-15"),
    card("Senza data"),
    card("Tra poco", "2026-05-19"),
    card("Più avanti", "2026-05-25"),
  ];
  const context = contextOf({ ...archive(), invoices: [], kanbanCards } as unknown as Snapshot, "manager", "alfa");
  // Gives the titles in the order of kanbanCards and not of the text, so the expectations say
  // which cards are listed and nothing about their order.
  const told = (query: Partial<Query>) => {
    const { text } = answerQuery({ rows: ["work"], state: "open", ask: "amount", ...query }, context);
    return kanbanCards.map(({ title }) => title).filter((title) => text.includes(`- ${title}`));
  };
  const today = { periods: [{ from: "2026-05-15", to: "2026-05-15" }], by: "due" as const };
  // The period is 15 May alone, yet what is overdue or has no day counts as well; the card of 19
  // May doesn't. The next thing by date passes over both kinds and begins with today.
  expect(told({ time: today })).toEqual(["Scaduta", "Di oggi", "Senza data"]);
  expect(told({ first: { which: "next", of: "date" } })).toEqual(["Di oggi"]);
});

test("papers that never came aren't to be looked at", () => {
  const request = { id: "r1", companyId: "alfa", title: "Inventario", description: "", status: "richiesta" };
  const studioDocumentRequests = [{ ...request, dueDate: "2026-05-20", createdAt: "2026-05-04T08:00:00Z" }];
  const context = contextOf({ ...archive(), studioDocumentRequests } as unknown as Snapshot, "partner");
  const { text } = answerQuery(
    { rows: ["requests"], state: "toCheck", ask: "whether", only: { company: ["alfa"] } },
    context,
  );
  // A request with the status richiesta has brought nothing yet, so there is nothing to check, and
  // its title mustn't appear as if there were.
  expect(text).toMatch(/^No\. /);
  expect(text).not.toContain("Inventario");
});

test("whom one has reminded has got a letter, and no draft", () => {
  const reminder = (id: string, invoiceId: string, status: PaymentReminder["status"]) => ({
    id,
    companyId: "alfa",
    invoiceId,
    status,
    subject: `Promemoria ${id}`,
    createdAt: "2026-05-10T08:00:00Z",
  });
  const paymentReminders = [reminder("a", "1", "inviato"), reminder("b", "2", "bozza"), reminder("c", "3", "incerto")];
  const context = contextOf({ ...archive(), paymentReminders } as unknown as Snapshot, "manager", "alfa");
  // A reminder holds the id of its invoice and no customer, who is found through that: 1 and 3 are
  // Èlite's, so a and c stand in one line. The draft b, on Zanetti's invoice, is neither counted
  // nor named, while the uncertain one counts and is marked.
  expect(answerQuery({ rows: ["reminders"], ask: "amount", per: "party" }, context).text).toBe(
    "Solleciti: 2 solleciti.\n- Èlite Spa: Promemoria a: inviato il 10/05/2026; Promemoria c (incerto): inviato il 10/05/2026",
  );
});
