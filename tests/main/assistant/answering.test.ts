import { expect, test } from "vitest";
import { answerQuery } from "../../../main/services/assistant/answering";
import type { Query } from "../../../main/services/assistant/query";
import type { CashLedgerDocument, Snapshot } from "../../../shared/contracts";
import { contextOf } from "../../support/assistant";
import { f24Row } from "../../support/f24";
import { firmOn, unpaid } from "../../support/firm";

const form = (paidAt: string, tax: string, total: number) =>
  ({
    ...{ id: paidAt, companyId: "alfa", type: "f24", direction: "uscita", date: paidAt, dueDate: paidAt, paidAt },
    ...{ description: `F24 ${tax}`, total, amount: total, paymentStatus: "pagato", rows: [f24Row(tax, total)] },
    risk: { level: "verde", reasons: [], message: "" },
  }) as Partial<CashLedgerDocument> as CashLedgerDocument;

const cashLedgerDocuments = [
  form("2025-12-16", "iva 2025-11", 300),
  form("2026-02-16", "iva 2026-01", 132),
  form("2026-03-16", "ritenute 2026-03", 50),
  form("2026-04-16", "iva 2026-03", 132),
];

const during = (from: string, to: string, by: "own" | "due" = "own"): Pick<Query, "time"> => ({
  time: { by, periods: [{ from, to }] },
});
const paid: Partial<Query> = { rows: ["taxes"], state: "paid" };
const late: Partial<Query> = { rows: ["taxes"], state: "late" };
const open: Partial<Query> = { rows: ["taxes"], state: "open" };

test.each<[question: string, day: string, companyId: string | undefined, query: Partial<Query>, told: RegExp]>([
  [
    "Quante tasse ho pagato quest'anno?",
    ...(["2026-04-20", "alfa"] as const),
    { ...paid, ...during("2026-01-01", "2026-12-31") },
    /^Pagamenti, F24, .*2026: 314,00 € \(3 pagamenti\)/,
  ],
  [
    "F24 pagati a dicembre",
    ...(["2026-04-20", "alfa"] as const),
    { ...paid, only: { kind: ["f24"] }, ...during("2026-12-01", "2026-12-31", "due") },
    /^Pagamenti, F24, .*dicembre 2025: 300,00 €/,
  ],
  [
    "Ultimi F24 pagati",
    ...(["2026-04-20", "alfa"] as const),
    { ...paid, only: { kind: ["f24"] }, first: { which: "last", of: "date", count: 3 } },
    /: 314,00 € \(3 pagamenti\)/,
  ],
  [
    "IVA per trimestre",
    ...(["2026-11-20", "beta"] as const),
    { rows: ["taxes"], only: { kind: ["iva"] }, per: "quarter" },
    /\n- 1° trimestre 2026: 399,96 €.*\n- 2° trimestre 2026: .*\n- 3° trimestre 2026: .*\n- 4° trimestre 2026: /,
  ],
  // Until April the year that is over tells more.
  [
    "IVA per trimestre",
    ...(["2027-01-14", "beta"] as const),
    { rows: ["taxes"], only: { kind: ["iva"] }, per: "quarter" },
    /\n- 1° trimestre 2026: .*\n- 4° trimestre 2026: .*\n- 1° trimestre 2027: /s,
  ],
  ["Tasse scadute", "2026-02-10", "beta", late, /^Nessun ritardo\. Il prossimo: INPS .*16\/02\/2026\.$/],
  [
    "INPS scaduta",
    "2026-11-10",
    "gamma",
    { ...late, only: { kind: ["inps"] } },
    /^Versamenti scaduti, INPS.*\n- INPS .*1 rata.*\nDa controllare: .*\nCon le cifre del 2026/s,
  ],
  [
    "INPS versata nel 2026",
    ...(["2026-11-10", "gamma"] as const),
    { ...paid, only: { kind: ["inps"] }, ...during("2026-01-01", "2026-12-31") },
    /^Nessun versamento registrato\. Da versare, INPS.*\nCon le cifre del 2026/s,
  ],
  // The calendar of the next year is known before it begins.
  [
    "Scadenze fiscali di febbraio",
    ...(["2026-11-10", "delta"] as const),
    { ...open, ...during("2027-02-01", "2027-02-28", "due") },
    /^Da versare, .*febbraio 2027: INPS contributi fissi 1 rata, importo non noto\.\n(?!.*Stima)/s,
  ],
  [
    "Scadenze fiscali di dicembre",
    ...(["2026-11-10", "delta"] as const),
    { ...open, ...during("2026-12-01", "2026-12-31", "due") },
    /^Da versare, .*dicembre 2026: non risulta nulla in questo periodo\.(?!.*Stima)/s,
  ],
  // Of the quarters that haven't ended nothing can be sent.
  [
    "Clienti con LIPE da inviare",
    ...(["2027-01-14", undefined] as const),
    { ...open, only: { kind: ["lipe"] }, per: "company" },
    /: 4 adempimenti\.\n- Alfa S\.r\.l\.: 1 adempimento\n/,
  ],
  [
    "Acconti ai fornitori",
    "2026-04-20",
    "alfa",
    { rows: ["payments"], state: "inPart" },
    /: 0,00 €, non risulta nulla\.$/,
  ],
  // What customers had to pay then is no answer to it.
  [
    "Pagamenti di ottobre",
    ...(["2026-11-15", "alfa"] as const),
    { rows: ["purchases", "taxes"], state: "open", ...during("2026-10-01", "2026-10-31", "due") },
    /^(?!.*Da incassare)/s,
  ],
])("%s on %s, %s", (_, day, companyId, query, told) => {
  const data = { ...unpaid(firmOn(day), "alfa-attiva-9"), cashLedgerDocuments } as Snapshot;
  const { text } = answerQuery({ rows: [], ask: "amount", ...query }, contextOf(data, "partner", companyId));
  expect(text.replaceAll("\u00a0", " ")).toMatch(told);
});
