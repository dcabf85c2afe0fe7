/*
 * Checks what the assistant makes of bills that come back: how many months lie between them, what
 * one costs now and what it cost before. Amounts by date become paid rows, which go either
 * straight into the search for a regular price or through a query into the Italian text of an
 * answer. The second way also needs a firm on a fixed day, from which the context for the wording
 * is built.
 */
import { expect, test } from "vitest";
import { regularOf } from "../../../main/services/assistant/executor/regular";
import { run } from "../../../main/services/assistant/executor/run";
import type { Query, Row } from "../../../main/services/assistant/query";
import { tell } from "../../../main/services/assistant/writer/tell";
import { contextOf } from "../../support/assistant";
import { firmOn } from "../../support/firm";

type Amounts = Record<string, number>;

/**
 * The date is id and title too, so ids differ as the keys of one object do. Net and total are
 * equal, so a figure does not tell which of the two it came from.
 */
const billed = (amounts: Amounts, rows: Row["rows"] = "purchases") =>
  Object.entries(amounts).map(
    ([date, net]): Row => ({
      ...{ rows, id: date, title: date, companyId: "alfa", partyId: "rossi", matter: ["Canone"], kind: ["invoice"] },
      ...{ date, net, total: net, states: ["paid"] },
    }),
  );
/** One every so many months, from a month on. */
const every = (months: number, from: string, ...amounts: number[]): Amounts =>
  Object.fromEntries(
    amounts.map((net, at) => [
      new Date(Date.parse(`${from}-02`) + at * months * 30.5 * 864e5).toISOString().slice(0, 10),
      net,
    ]),
  );

// Expected are the months between bills, the price now and the one before. Two bills of 50 in
// January count as one month of 100. Amounts that go up and down leave the interval alone, and
// uneven gaps or a single bill give undefined.
test.each<[string, Amounts, [every: number, now?: number, before?: number] | undefined]>([
  ["a rent that has just risen", every(1, "2026-01", 780, 780, 780, 780, 810), [1, 810, 780]],
  ["one that never did", every(1, "2026-01", 780, 780, 780), [1, 780]],
  ["two bills in a month", { "2026-01-02": 50, "2026-01-20": 50, "2026-02-03": 100, "2026-03-02": 100 }, [1, 100]],
  ["a rent by quarter", every(3, "2025-01", 2400, 2400, 2400, 2400, 2550, 2550), [3, 2550, 2400]],
  ["a yearly bill", { "2025-02-20": 2480, "2026-02-10": 2610 }, [12, 2610, 2480]],
  ["electricity that is dearer in winter", every(1, "2025-01", 210, 210, 210, 160, 160, 160, 210, 210), [1]],
  ["fuel", { "2026-01-02": 400, "2026-02-02": 530, "2026-03-02": 480 }, [1]],
  [
    "what is bought when it is needed",
    { "2025-01-02": 90, "2025-02-02": 90, "2025-07-02": 90, "2026-03-02": 90 },
    undefined,
  ],
  ["a single bill", { "2026-01-02": 810 }, undefined],
])("what comes regularly, and its price: %s", (_, amounts, expected) => {
  const regular = regularOf(billed(amounts));
  // A price that is missing drops out, so a rent that stayed at 780 gives [1, 780].
  const prices = [regular?.price?.net, regular?.before?.net].filter((one) => one !== undefined);
  expect(regular && [regular.every, ...prices]).toEqual(expected);
});

const year = (name: number) => ({ from: `${name}-01-01`, to: `${name}-12-31` });
const rent: Query = { rows: ["purchases"], ask: "amount", only: { party: ["rossi"] } };
/**
 * With isGuess the last power bill is held against the one a year before, 280 against 250. Cases
 * that replace `against` without it compare sums: 330 + 280 = 610 against 300 + 250 = 550.
 */
const risen: Query = {
  ...rent,
  time: { periods: [year(2026)], by: "own" },
  against: { time: year(2025), isGuess: true },
};
/**
 * Steps of 91.5 days put the fifth bill, the first of 2550, on 3 January 2026. All six make
 * 14,700.
 */
const raised = every(3, "2025-01", 2400, 2400, 2400, 2400, 2550, 2550);
const power = every(2, "2025-02", 300, 250, 260, 240, 270, 310, 330, 280);

// The question just names the case; what runs is the query. Two questions with equal queries
// therefore get one answer and check different pieces of it, such as the quarterly 2550 and its
// third, 850 a month.
test.each<[asked: string, query: Query, amounts: Amounts, begins: string]>([
  [
    "quanto pago di affitto?",
    rent,
    raised,
    "2.550,00 € a trimestre da gennaio 2026, prima 2.400,00 €. In tutto 14.700,00 €",
  ],
  ["quant'è al mese?", { ...rent, ask: "average", per: "month" }, raised, "2.550,00 € a trimestre da gennaio 2026"],
  ["è aumentato?", risen, raised, "150,00 € di più a trimestre (+6,3%) da gennaio 2026: 2.550,00 €, prima 2.400,00 €"],
  [
    "e in un anno quanto fa in più?",
    risen,
    raised,
    "150,00 € di più a trimestre (+6,3%) da gennaio 2026: 2.550,00 €, prima 2.400,00 €. In un anno 600,00 € di più.",
  ],
  ["e al mese?", { ...rent, ask: "average", per: "month" }, raised, "850,00 € al mese. Acquisti e spese, "],
  [
    "quant'è la bolletta?",
    { ...rent, only: { matter: ["bolletta del canone", "canone"] } },
    power,
    '280,00 €: pagata.\nAcquisti e spese, "canone", Alfa S.r.l., 2026: 610,00 €',
  ],
  ["gli abbiamo alzato il prezzo?", { ...risen, rows: ["sales"] }, raised, "150,00 € di più a trimestre"],
  [
    "è aumentato?",
    risen,
    every(3, "2025-01", 900, 900, 900, 900, 900),
    "Sempre lo stesso: 900,00 € a trimestre da gennaio 2025",
  ],
  [
    "la luce è aumentata?",
    risen,
    power,
    "30,00 € di più (+12,0%) rispetto a un anno prima: l'ultima volta 280,00 € il 05/04/2026, quella prima 330,00 €, un anno prima 250,00 €.",
  ],
  [
    "l'ultima è piu cara?",
    { ...risen, time: undefined, first: { which: "last", of: "date" } },
    power,
    "30,00 € di più (+12,0%) rispetto a un anno prima: l'ultima volta 280,00 €",
  ],
  [
    "abbiamo speso piu dell'anno scorso?",
    { ...risen, against: { time: year(2025) } },
    power,
    "60,00 € di più (+10,9%) nelle stesse 2 volte dell'anno prima (610,00 € contro 550,00 €)",
  ],
  [
    "abbiamo speso piu di due anni fa?",
    { ...risen, against: { time: year(2024) } },
    power,
    "Del periodo 2024 non c'è nulla nei dati. Acquisti e spese, ",
  ],
])("%s", (_, query, amounts, begins) => {
  const context = contextOf(firmOn("2026-05-20"), "partner", "alfa");
  const rows = billed(amounts, query.rows[0]);
  const { text } = tell(
    run(query, (kind) => rows.filter((row) => row.rows === kind)),
    context,
  );
  // Non-breaking spaces become plain ones to match the text typed above, which may stand anywhere
  // in the answer.
  expect(text.replaceAll("\u00a0", " ")).toContain(begins);
});
