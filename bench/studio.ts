import { performance } from "node:perf_hooks";
import type { Desktop } from "../main/desktop";
import { answerPage } from "../main/desktop/page-answers";
import { requestHandler } from "../main/ipc";
import { registerSession, type Sessions } from "../main/ipc/sessions";
import { postAccounting } from "../main/services/accounting/posting";
import { AppServices } from "../main/services/app-services";
import { applyChange, freeze } from "../main/storage/changes";
import type { DataStore } from "../main/storage/data-store";
import { createSessionUser } from "../shared/auth";
import { type IpcEnvelope, type IpcMessage, ipcChannels, type QueryName, type Snapshot } from "../shared/contracts";
import { type Benchmark, median, milliseconds } from "./measure";

const runs = 15;

/** What the page asks for the studio's sake whenever it loads. */
const studioQueries: QueryName[] = [
  "work.today",
  "audit.report",
  "kanban.cards",
  "studio.deadlines",
  "studio.reviewDocuments",
  "studio.notes",
  "studio.documentRequests",
  "studio.closureTasks",
  "studio.closureSummaries",
  "studio.normativeRadar",
  "studio.aging",
  "studio.bankReconciliation",
  "studio.f24Workflows",
  "studio.teamWorkload",
  "studio.clientReports",
  "studio.cases",
  "studio.dossiers",
];

/** A member of the firm who works for every client: what it costs the main thread to answer his page. */
export const studio: Benchmark = {
  name: "Tutte le risposte dello studio, con 100 clienti",
  async run(archive) {
    let data = freeze<Snapshot>(JSON.parse(JSON.stringify(archive)));
    const session = createSessionUser(data, data.users.find(({ id }) => id === "user-studio")!);
    const sessions: Sessions = new Map();
    const { token: authToken } = registerSession(sessions, session);
    const store = { load: async () => data } as DataStore;
    const handle = requestHandler({ services: new AppServices(store, {} as Desktop), sessions });
    const editions = new Map<QueryName, number | undefined>();

    let cost = 0;
    const ask = async (envelope: Partial<IpcEnvelope>): Promise<IpcMessage> => {
      const body = Buffer.from(JSON.stringify([{ ...envelope, authToken }]));
      const request = { method: "POST", url: `app://telvara/${ipcChannels.query}`, isNavigation: false, body };
      const start = performance.now();
      const answer = await answerPage({ home: "app://telvara/" }, handle, request);
      cost += performance.now() - start;
      const [head = ""] = String(answer?.body).split("\n", 1);
      return JSON.parse(head);
    };
    const answerAll = async () => {
      cost = 0;
      for (const name of studioQueries) {
        const { error, list, rest } = await ask({ name, edition: editions.get(name) });
        if (error) throw new Error(error);
        editions.set(name, list?.edition);
        for (let next = rest; next !== undefined; ) next = (await ask({ rest: next })).rest;
      }
      return cost;
    };

    const first = await answerAll();
    const waiting = data.invoices.filter(
      ({ cycle, accountingMovementId }) => cycle === "passiva" && !accountingMovementId,
    );
    const changed: number[] = [];
    const unchanged: number[] = [];
    for (const { id: invoiceId } of waiting.slice(0, runs)) {
      data = applyChange(data, (draft) => postAccounting(draft, session, { invoiceId })).next;
      changed.push(await answerAll());
      unchanged.push(await answerAll());
    }
    return [
      { label: "alla prima richiesta", value: milliseconds(first) },
      { label: "dopo una modifica a un cliente", value: milliseconds(median(changed)) },
      { label: "senza novità", value: milliseconds(median(unchanged)) },
    ];
  },
};
