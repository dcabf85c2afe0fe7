/*
 * Runs the queries of three services twice for one client, Alfa: once with only Alfa's extra
 * records added to the firm, once with Beta's beside them. The two answers must be equal, and the
 * first must not contain a record of Beta. The records of busy give the queries something to say,
 * since an empty answer would prove nothing.
 */
import { expect, test } from "vitest";
import { checksRequests } from "../../../main/services/checks/requests";
import { kanbanRequests } from "../../../main/services/kanban/requests";
import { studioRequests } from "../../../main/services/studio/requests";
import type { Scope, Snapshot } from "../../../shared/contracts";
import { invoice } from "../../support/books";
import { firmOn, partner } from "../../support/firm";

const queries = { ...studioRequests.queries, ...checksRequests.queries, ...kanbanRequests.queries };
type Query = (data: Snapshot, scope: Scope, payload: object) => unknown;

/**
 * The other client is named only in the contents of the notes. Beta's notes carry marks such as
 * [studio-close:alfa:2026-07], which would alter Alfa's answers if a query matched marks without
 * regard to the note's own companyId.
 */
const busy = (companyId: string, other: string) => ({
  invoices: [invoice({ id: `${companyId}-late`, companyId, dueDate: "2026-05-01", sdiState: "scartata" })],
  cashLedgerDocuments: [
    {
      id: `${companyId}-f24`,
      companyId,
      type: "f24",
      date: "2026-07-16",
      total: 132,
      risk: { level: "giallo", reasons: [] },
    },
    {
      id: `${companyId}-bank`,
      companyId,
      type: "estratto_conto",
      direction: "entrata",
      date: "2026-07-16",
      total: 1220,
      risk: { level: "verde" },
    },
  ],
  manualFiscalDeadlines: [{ id: `${companyId}-imu`, companyId, type: "tributi_locali", dueDate: "2026-06-16" }],
  studioDocumentRequests: [{ id: `${companyId}-request`, companyId, status: "caricata", assignedUserId: "partner" }],
  kanbanCards: [{ id: `${companyId}-card`, companyId, status: "todo", assignee: "commercialista" }],
  studioClosureTasks: [{ id: `${companyId}-task`, companyId, period: "2026-07", area: "iva", status: "bloccata" }],
  studioClientReports: [{ id: `${companyId}-report`, companyId, period: "2026-06", generatedAt: "2026-07-01" }],
  // A note speaks for its own client, whatever it names.
  professionalNotes: ["studio-deadline:lipe-q2", "f24-confirmed:f24-deadline-ritenute"].map((work) => ({
    id: `${companyId}-${work}`,
    companyId,
    status: "chiusa",
    createdAt: "2026-07-01",
    content: `[${work}-${other}-2026-Q2] [${work}-${other}-2026-07] [normative-radar:radar-${other}-lipe-open:nuovo] [studio-close:${other}:2026-07]`,
  })),
});

test("nothing of one client appears in another's lists or changes them", () => {
  const start = firmOn("2026-07-16");
  const withClients = (...additions: object[]) => {
    const data: Record<string, unknown> = { ...start };
    for (const [key, records] of additions.flatMap((addition) => Object.entries(addition))) {
      // A new array is built, so start stays unchanged for the second call. Later additions go in
      // front: beside has Beta's records ahead of Alfa's.
      data[key] = [...records, ...(data[key] as [])];
    }
    return data as unknown as Snapshot;
  };
  const alone = withClients(busy("alfa", "beta"));
  const beside = withClients(busy("alfa", "beta"), busy("beta", "alfa"));
  for (const [name, query] of Object.entries(queries) as [string, Query][]) {
    const answer = query(alone, { ...partner, companyIds: ["alfa"] }, {});
    // Only the serialized field counts: Alfa's own notes contain the word beta, which is allowed.
    expect(JSON.stringify(answer), name).not.toContain('"companyId":"beta"');
    expect(query(beside, { ...partner, companyIds: ["alfa"] }, {}), name).toEqual(answer);
    // [] and {} are two characters long, so an empty answer fails here.
    expect(JSON.stringify(answer).length, `${name} says nothing`).toBeGreaterThan(2);
  }
});
