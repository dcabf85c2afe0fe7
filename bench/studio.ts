/*
 * Answers the studio's queries through the request handler and adds up their times: once at first,
 * then after each posted invoice, and once more with nothing changed. The store hands out whatever
 * `data` holds at that moment, so replacing it is all it takes for the next query to see a change.
 */
import { postAccounting } from "../main/services/accounting/posting";
import { applyChange, freeze } from "../main/storage/changes";
import type { DataStore } from "../main/storage/data-store";
import type { QueryName, Snapshot } from "../shared/contracts";
import { type Benchmark, median, milliseconds } from "./measure";
import { signedInPage } from "./signed-in";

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

/** A member of the firm who works for every client: what it costs the main process to answer his page. */
export const studio: Benchmark = {
  name: "Tutte le risposte dello studio, con 100 clienti",
  async run(archive) {
    // A copy, because the other benchmarks share the archive, which must be neither frozen nor
    // changed here.
    let data = freeze<Snapshot>(JSON.parse(JSON.stringify(archive)));
    const store = { load: async () => data } as DataStore;
    const { telvara, session, times } = await signedInPage(store, data, "user-studio");
    const answerAll = async () => {
      // Emptied in place, since the page client adds its times to this same array.
      times.length = 0;
      for (const name of studioQueries) await telvara.query(name);
      return times.reduce((sum, time) => sum + time, 0);
    };

    const first = await answerAll();
    const waiting = data.invoices.filter(
      ({ cycle, accountingMovementId }) => cycle === "passiva" && !accountingMovementId,
    );
    const changed: number[] = [];
    const unchanged: number[] = [];
    for (const { id: invoiceId } of waiting.slice(0, runs)) {
      // Applied directly and not sent as a command, so that the posting's own time stays out of
      // the sums.
      data = applyChange(data, (draft) => postAccounting(draft, session, { invoiceId })).next;
      changed.push(await answerAll());
      // Must follow the line above without a change in between, as it measures what a repeated
      // request costs.
      unchanged.push(await answerAll());
    }
    return [
      { label: "alla prima richiesta", value: milliseconds(first) },
      { label: "dopo una modifica a un cliente", value: milliseconds(median(changed)) },
      { label: "senza novità", value: milliseconds(median(unchanged)) },
    ];
  },
};
