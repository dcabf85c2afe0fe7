/*
 * Runs one piece of work over a list of clients, collects the failures on the way, loads the data
 * anew and reports the outcome: a notice if all went well, an error with a summary if any client
 * failed.
 */
import type { CompanyItem } from "../../shared/contracts";
import { counted } from "../../shared/text";
import { appState } from "../records/state";
import { failureMessage } from "../shell/bridge";
import { loadAppData } from "../shell/loader";
import { workThrough } from "../ui/components";

/**
 * With five failures, three are spelled out and the message ends with "Altri 2 clienti."
 */
const namedFailures = 3;

/** Does the same for many clients. One that fails keeps none of the others from it, and is named with its reason. */
export async function doForClients(
  title: string,
  clients: readonly CompanyItem[],
  work: (companyId: string) => Promise<unknown>,
): Promise<void> {
  const failures: string[] = [];
  const reached = await workThrough(title, clients, async ({ companyId, companyName }) => {
    try {
      await work(companyId);
    } catch (failure) {
      const reason = failureMessage(failure);
      // A failure without a message is not counted as this client's; it is passed on to
      // workThrough.
      if (!reason) throw failure;
      failures.push(`${companyName}: ${reason}`);
    }
  });
  // Comes before the outcome is told, so the data are fresh even when the summary is thrown as an
  // error.
  await loadAppData();
  // Fewer reached than given means that the run ended early. With 10 clients, 6 reached and 1
  // failed, the text counts 5 done "su 10" and 1 not.
  const stopped = reached < clients.length ? ` su ${clients.length}` : "";
  const done = `fatto per ${counted(reached - failures.length, "cliente", "clienti")}${stopped}`;
  if (failures.length > 0) {
    const others = failures.length > namedFailures ? ` Altri ${failures.length - namedFailures} clienti.` : "";
    throw new Error(`${title}: ${done}, ${failures.length} no. ${failures.slice(0, namedFailures).join(" ")}${others}`);
  }
  appState.notice = `${title}: ${done}.`;
}
