import { sessionHasPermission } from "../../shared/authorization";
import type { Scope } from "../../shared/contracts";
import type { ServedByAreas } from "../services/registry";
import { rights } from "./rights";

/** Refuses a request that the session's rights do not reach. */
export function authorize(session: Scope, name: ServedByAreas): void {
  const right = rights[name];
  if (session.scope === "platform" || right === "everyone") return;
  if (right === "platform") {
    throw new Error(
      "Permesso insufficiente. Usa un account Super Admin oppure chiedi all'amministratore di verificare il ruolo assegnato.",
    );
  }
  const { area, permission = [] } = right;
  const permissions = [permission].flat();
  if (permissions.length > 0 && !permissions.some((code) => sessionHasPermission(session, code))) {
    throw new Error("Permesso insufficiente. Chiedi all'amministratore di verificare i permessi del tuo ruolo.");
  }
  if (area && !session.enabledModules.includes(area)) {
    throw new Error(`Permesso insufficiente. L'area "${area}" non e abilitata per il tuo ruolo.`);
  }
}
