/*
 * Times three ready-made queries against the archive as one studio user sees it. The quotes are
 * read once, before any clock starts, while the context is built anew inside each measurement and
 * so counts towards it. Each figure comes from a single run, so the first question also bears
 * whatever is paid only on first use.
 */
import { answerQuery } from "../main/services/assistant/answering";
import { aiContext } from "../main/services/assistant/context";
import { readQuotes } from "../main/services/assistant/knowledge/quotes";
import type { Query } from "../main/services/assistant/query";
import { freeze } from "../main/storage/changes";
import { createSessionUser } from "../shared/auth";
import type { Snapshot } from "../shared/contracts";
import { type Benchmark, milliseconds } from "./measure";

const asked: [label: string, query: Query][] = [
  ["la prima, su chi deve pagare", { rows: ["sales"], state: "open", per: "party", ask: "amount" }],
  ["la seconda, su quanto si è venduto", { rows: ["sales"], ask: "amount" }],
  ["sulle tasse da pagare", { rows: ["taxes"], state: "open", ask: "amount" }],
];

/** What it costs to answer a question that was understood, to whoever works for every client. */
export const answers: Benchmark = {
  name: "Risposte di Kelvo sui dati di 100 clienti",
  async run(archive) {
    // The JSON round trip makes a separate copy, so freezing it leaves the caller's archive as it
    // was.
    const data = freeze<Snapshot>(JSON.parse(JSON.stringify(archive)));
    const session = createSessionUser(data, data.users.find(({ id }) => id === "user-studio")!);
    const quoted = await readQuotes({ resourcesDir: "resources" });
    return asked.map(([label, query]) => {
      const start = performance.now();
      answerQuery(query, aiContext(data, session, {}, { connected: false }, quoted));
      return { label, value: milliseconds(performance.now() - start) };
    });
  },
};
