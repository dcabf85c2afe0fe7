import { companyOfBooks } from "../records/active-client";
import { appState } from "../records/state";
import { type Content, html, type Markup } from "../ui/html";
import { loadAppData } from "./loader";
import { canOpenView } from "./views";

/** A link may lead to a record of another company than the one whose books are open: then its own open. */
export function openBooksOf({ companyId }: { companyId?: string }): void {
  if (!companyId || companyId === companyOfBooks()?.id) return;
  Object.assign(appState, { studioActiveCompanyId: companyId, ravvedimentoResult: undefined });
  void loadAppData({ sync: false });
}

/** A button that opens another view for a client; nothing for those who may not open it. */
export function clientViewButton(view: string, companyId: string, label: string, data?: Markup): Content {
  return (
    canOpenView(view) &&
    html`<button type="button" class="button small" data-studio-open-view="${view}" data-company-id="${companyId}" ${data}>${label}</button>`
  );
}
