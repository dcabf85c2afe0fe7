import { beforeEach, expect, test } from "vitest";
import type { Query } from "../../../main/services/assistant/query";
import type { Asked, Exchange } from "../../../main/services/assistant/reading/asked";
import { learn, notInData } from "../../../main/services/assistant/reading/lessons";
import type { Known } from "../../../main/services/assistant/reading/sentence";
import { namesSomebody, understand } from "../../../main/services/assistant/reading/understand";
import type { Company, Counterparty } from "../../../shared/contracts";
import { firmOn } from "../../support/firm";

// A vet and his advisers: neither the examples nor the words know them.

const party = (id: string, kind: Counterparty["kind"], denominazione: string) =>
  ({ id, kind, denominazione, companyId: "vet" }) as Counterparty;
const parties = [
  party("stable", "cliente", "Scuderia Valverde S.s."),
  party("kennel", "cliente", "Canile Comunale di Orvieto"),
  party("lab", "fornitore", "Laboratorio Analisi Zeta S.r.l."),
];
const companies = [
  { id: "vet", ragioneSociale: "Ambulatorio Ferri" },
  { id: "farm", ragioneSociale: "Agricola Montebello S.r.l." },
] as Company[];

const owner: Known = {
  companies: companies.slice(0, 1),
  advisers: ["silvia"],
  partiesOf: () => [parties],
  documentsCalled: (number) => (number === "12" ? ["vet-12"] : []),
};
const firm: Known = { ...owner, companies, advisers: [] };

beforeEach(() => {
  firmOn("2026-11-20");
});

/** The last question of a conversation, as it is read. */
async function read(questions: string[], known = owner, named?: Exchange["named"]): Promise<Asked[]> {
  const earlier = questions.slice(0, -1).map((question) => ({ question, named }));
  return understand(questions.at(-1)!, earlier, known, await learn({ resourcesDir: "resources" }));
}

const during = (from: string, to = from) => [{ from, to }];
const october = during("2026-10-01", "2026-10-31");
const owed: Query = { rows: ["sales"], state: "open", ask: "amount" };
const received: Query = { rows: ["collections"], ask: "amount" };
const ofStable = { party: ["stable"] };

test.each<[string, Query]>([
  // Who pays whom.
  ["quanto mi devono i clienti?", owed],
  ["chi nn mi a ancora pagato", { ...owed, per: "party" }],
  ["la scuderia mi deve soldi?", { ...owed, ask: "whether", only: ofStable }],
  ["how much does Valverde owe me?", { ...owed, only: ofStable }],
  ["quanto devo al laboratorio?", { ...owed, rows: ["purchases"], only: { party: ["lab"] } }],
  ["da quanti giorni è scaduta la 12?", { ...owed, state: "late", only: { document: ["vet-12"] } }],
  // When, and how much.
  ["quanto o incassato a ottobre", { ...received, time: { by: "own", periods: october } }],
  [
    "cosa devo pagare entro il 30?",
    {
      ...owed,
      rows: ["purchases", "taxes"],
      time: { by: "due", periods: during("", "2026-11-30") },
    },
  ],
  ["chi mi deve più di mille euro", { ...owed, per: "party", atLeast: { amount: 1000 } }],
  [
    "quando scade la prossima tassa?",
    { rows: ["taxes"], state: "open", ask: "when", first: { which: "next", of: "date" } },
  ],
  // What for.
  ["quanto ho speso di siringhe?", { rows: ["purchases"], ask: "amount", only: { matter: ["siringhe"] } }],
  ["quali pratiche sono aperte?", { rows: ["work"], state: "open", ask: "amount" }],
  ["cosa vuole la silvia da me?", { rows: ["requests"], state: "open", ask: "amount" }],
])("%j", async (question, query) => {
  expect(await read([question])).toEqual([{ is: "query", query }]);
});

test.each<[string[], Query]>([
  [
    ["quanto ho incassato a ottobre?", "e dalla scuderia?"],
    { ...received, only: ofStable, time: { by: "own", periods: october } },
  ],
  [["quanto mi deve la scuderia?", "e il canile?"], { ...owed, only: { party: ["kennel"] } }],
  [["chi mi deve di più?", "e lui quanto mi ha pagato?"], { ...received, only: { party: ["kennel"] } }],
  [
    ["quanto ho fatturato a ottobre?", "e quanto ho speso?"],
    { rows: ["purchases"], ask: "amount", time: { by: "own", periods: october } },
  ],
  [
    ["qual è la fattura più alta?", "l'ha pagata?"],
    { rows: ["sales"], state: "paid", ask: "whether", only: { document: ["vet-12"] } },
  ],
  [["chi mi deve di più?", "e il secondo?"], { ...owed, only: ofStable }],
  [["chi mi deve soldi da più tempo?", "e lui quanto mi deve in tutto?"], { ...owed, only: { party: ["kennel"] } }],
])("%j", async (questions, query) => {
  expect(await read(questions, owner, { party: ["kennel", "stable"], document: ["vet-12"] })).toEqual([
    { is: "query", query },
  ]);
});

test("two questions in one are two", async () => {
  expect(await read(["quanto ho incassato e quanto ho speso?"])).toHaveLength(2);
});

test.each<[string, object]>([
  ["come si corregge una fattura già mandata?", { is: "section" }],
  ["paga l'f24 di ottobre", { is: "section", isOrder: true }],
])("%j", async (question, asked) => {
  expect(await read([question])).toEqual([expect.objectContaining(asked)]);
});

// A figure for something else than what was asked is worse than none.
test.each([
  ["quanto mi devono i clienti tranne la scuderia?"],
  ["quanto mi devono in tutto meno la scuderia?"],
  ["quanto ho speso senza contare l'affitto?"],
  ["quanto ho in banca di mangimi?"],
  ["quanti cavalli ho visitato?"],
])("%j: no figure", async (question) => {
  const [asked] = await read([question]);
  expect(asked!.is).not.toBe("query");
});

test("what a client owes to the firm isn't in that client's books", async () => {
  expect(await read(["quanto ci deve Montebello?"], firm)).toEqual([{ is: "section", section: notInData }]);
  expect(await read(["quanto deve Montebello ai fornitori?"], firm)).toMatchObject([
    { is: "query", query: { only: { company: ["farm"] } } },
  ]);
});

test.each([
  ["la scuderia ha pagato?", true],
  ["quanto devo a Zeta?", true],
  ["la 12 è stata pagata?", true],
  ["quali fatture devo ancora mandare?", false],
  ["ci sono F24 da pagare?", false],
])("%j names somebody: %j", async (question, isOfSomebody) => {
  expect(namesSomebody(question, owner, await learn({ resourcesDir: "resources" }))).toBe(isOfSomebody);
});
