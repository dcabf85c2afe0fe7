/*
 * Turns what `missingRight` reports into a refusal: nothing missing lets the request through,
 * otherwise the message names the account, the area or the role to have checked.
 */
import type { Scope } from "../../shared/contracts";
import { type GuardedRequest, missingRight } from "../../shared/rights";

/** Refuses a request that the session's rights do not reach. */
export function authorize(session: Scope, name: GuardedRequest): void {
  const missing = missingRight(session, name);
  if (!missing) return;
  if (missing === "platform") {
    throw new Error(
      "Permesso insufficiente. Usa un account Super Admin oppure chiedi all'amministratore di verificare il ruolo assegnato.",
    );
  }
  // A gap without an area falls through to the general message.
  if (missing.area)
    throw new Error(`Permesso insufficiente. L'area "${missing.area}" non e abilitata per il tuo ruolo.`);
  throw new Error("Permesso insufficiente. Chiedi all'amministratore di verificare i permessi del tuo ruolo.");
}
