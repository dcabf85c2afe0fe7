import { afterEach, expect, test, vi } from "vitest";
import { firmOfForty, invoiceOf, partner } from "../../bench/firm";
import { listProfessionalCases } from "../../main/services/studio/cases";
import { listClientDossiers } from "../../main/services/studio/dossiers";
import type { Invoice, Snapshot } from "../../shared/contracts";
import { formatDate } from "../../shared/format";
import { isPressing } from "../../shared/studio";

afterEach(() => vi.useRealTimers());

const today = "2026-12-11";

function setClock(day: string): void {
  vi.useFakeTimers({ toFake: ["Date"], now: new Date(`${day}T08:00:00.000Z`) });
}

const unsent = { state: "emessa", sdiState: "non_inviata" } as const;
const refused = { state: "scartata", sdiState: "scartata", refusedAt: "2026-12-06T15:00:00.000Z" } as const;

function planted(companyId: string, cycle: Invoice["cycle"], day: string, parts: Partial<Invoice>): Invoice {
  return { ...invoiceOf(companyId, cycle, day), id: `${companyId}-${parts.number}`, ...parts };
}

/** What has gone wrong or come in since, in a firm that is otherwise up to date. */
function week(firm: Snapshot): Snapshot {
  const entered = { type: "tributi_locali", status: "da_preparare", detail: "", createdAt: "2026-11-01" };
  const parts: { [Key in keyof Snapshot]?: object[] } = {
    invoices: [
      planted("srl-0", "attiva", "2026-12-04", { number: "90", ...refused }),
      planted("ditta-3", "attiva", "2026-12-02", { number: "91", ...unsent }),
      planted("srl-4", "passiva", "2026-11-25", { number: "92" }),
    ],
    manualFiscalDeadlines: [
      { ...entered, id: "tari", companyId: "snc-1", title: "TARI", period: "2026-11", dueDate: "2026-11-30" },
      { ...entered, id: "imu", companyId: "ditta-2", title: "IMU: saldo", period: "2026", dueDate: "2026-12-16" },
    ],
    studioDocumentRequests: [
      { id: "r1", companyId: "snc-5", title: "Visura", status: "richiesta", priority: "high", dueDate: "2026-12-14" },
    ],
  };
  const added = Object.fromEntries(
    Object.entries(parts).map(([key, records]) => [key, [...records!, ...(firm[key as "invoices"] as object[])]]),
  );
  // Somebody else has looked after this client until now.
  const isNew = ({ companyId }: { companyId: string }) => companyId === "forfait-7";
  return {
    ...firm,
    ...added,
    professionalNotes: firm.professionalNotes.filter((note) => !isNew(note)),
    studioWorkflowRecords: firm.studioWorkflowRecords.filter((record) => !isNew(record)),
    cashLedgerDocuments: firm.cashLedgerDocuments.filter((one) => !(isNew(one) && one.type === "f24")),
  } as Snapshot;
}

const ten = Array.from({ length: 10 }, (_, number) => number);

/** What its people would write down on the morning of the 11th: by when, for whom, what. Critical work has a mark. */
const toDo = [
  "! 2/11/2026 forfait-7: Dichiarazione Redditi/IRAP",
  "! 30/11/2026 snc-1: TARI",
  "! 30/11/2026 forfait-7: Secondo acconto imposte",
  // Refused on the 6th.
  "! 11/12/2026 srl-0: Fattura 90/2026",
  // Issued on the 2nd.
  "14/12/2026 ditta-3: Fattura 91/2026",
  "14/12/2026 snc-5: Richiesta documento: Visura",
  ...ten.flatMap((number) => [
    `16/12/2026 srl-${number}: Liquidazione IVA 2026-11`,
    `16/12/2026 srl-${number}: Ritenute e contributi dicembre 2026`,
    `16/12/2026 ditta-${number}: Liquidazione IVA 2026-11`,
  ]),
  "16/12/2026 ditta-2: IMU: saldo",
  "16/12/2026 srl-4: 1 fattura da registrare in prima nota",
  // The taxes of the year before, asked for in June and July.
  "- forfait-7: 1 scadenza arretrata",
];

test("in a firm of forty clients the first two pages are the work of the week, and who is in order stays green", {
  timeout: 120_000,
}, () => {
  const reddened: string[] = [];
  const firm = firmOfForty(today, setClock, (books, day) => {
    const companyIds = books.companies.map(({ id }) => id);
    const [dossier] = listClientDossiers(books, { ...partner, companyIds }, {});
    if (dossier!.tone !== "green") reddened.push(`${day} ${dossier!.companyId}: ${dossier!.riskReasons}`);
  });
  expect(reddened).toEqual([]);

  const scope = { ...partner, companyIds: firm.companies.map(({ id }) => id) };
  const cases = listProfessionalCases(week(firm), scope, {}).filter(isPressing);
  const listed = cases.map(({ companyId, title, dueDate, priority }) => {
    return `${priority === "critical" ? "! " : ""}${dueDate ? formatDate(dueDate) : "-"} ${companyId}: ${title}`;
  });
  // Of the same day the clients stand in their own order.
  expect(listed.toSorted()).toEqual(toDo.toSorted());
  const days = (rows: string[]) => rows.map((row) => row.slice(0, row.indexOf("/2026")));
  expect(days(listed)).toEqual(days(toDo));
  expect(listed.length).toBeLessThanOrEqual(2 * 25);
});
