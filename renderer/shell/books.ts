import { companyOfBooks } from "../records/active-client";
import { appState } from "../records/state";
import { loadAppData } from "./loader";

/** A link may lead to a record of another company than the one whose books are open: then its own open. */
export function openBooksOf({ companyId }: { companyId?: string }): void {
  if (!companyId || companyId === companyOfBooks()?.id) return;
  Object.assign(appState, { studioActiveCompanyId: companyId, ravvedimentoResult: undefined });
  void loadAppData({ sync: false });
}
