import { expect, test } from "vitest";
import { answerQuery } from "../../../main/services/assistant/answering";
import type { Query } from "../../../main/services/assistant/query";
import type { Counterparty, Snapshot } from "../../../shared/contracts";
import { contextOf } from "../../support/assistant";
import { invoice } from "../../support/books";
import { firmOn } from "../../support/firm";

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
const since = (from: string) => ({ periods: [{ from, to: "2026-12-31" }], by: "own" as const });
const lacking: Partial<Query> = { state: "missing", ask: ["pec"] };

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
