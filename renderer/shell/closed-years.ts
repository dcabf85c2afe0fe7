import type { SavedClosing } from "../../shared/contracts";
import { formatDate } from "../../shared/format";
import { closedLiquidation } from "../../shared/vat";
import { recordById } from "../records/records";
import { appState, ifLoaded } from "../records/state";
import { today } from "../records/state/today";
import { confirmed } from "../ui/components";

// What was closed keeps its figures, unless its user wants otherwise.

/** The closings that entries of these days would change. They are known of the company whose books are open. */
function closingsOf(companyId: string | undefined, dates: (string | undefined)[]): SavedClosing[] {
  const { companyId: owner, closings = [] } = appState.balance ?? {};
  if (companyId && companyId !== owner) return [];
  return closings.filter(({ year }) => dates.some((date) => date?.startsWith(`${year}-`)));
}

/** What a question adds about the closed year of an entry, after a blank. */
export function changedClosing(date: string, companyId?: string): string {
  const [closing] = closingsOf(companyId, [date]);
  return closing ? ` Il bilancio ${closing.year}, gia chiuso, cambia e va salvato di nuovo.` : "";
}

/** The same of the liquidation that has closed the VAT period of an entry. */
export function changedLiquidation(date: string, companyId: string): string {
  const company = recordById(appState.companies, companyId);
  const closed = ifLoaded(() => closedLiquidation(appState.vatLiquidations, company, date));
  return closed ? ` La liquidazione IVA ${closed.period}, gia chiusa, cambia e va ricontrollata.` : "";
}

/**
 * The year that is still going on changes every day: there one answer holds until the company closes it again. Each
 * closing is known by its time.
 */
const agreedClosings = new Set<string>();

/** Asks before an entry changes a closed year: `if (!(await mayChangeYears([date]))) return;`, in a form `throw new TurnedAway()`. */
export async function mayChangeYears(dates: (string | undefined)[], companyId?: string): Promise<boolean> {
  const closing = closingsOf(companyId, dates).find(({ savedAt }) => !agreedClosings.has(savedAt));
  if (!closing) return true;
  const { year, savedAt } = closing;
  const agreed = await confirmed({
    question: `Il bilancio ${year} e gia chiuso. Vuoi cambiarlo?`,
    text: `La chiusura e stata salvata il ${formatDate(savedAt.slice(0, 10))}. Questa registrazione porta la data di quell'anno e ne cambia le cifre: poi la chiusura va controllata e salvata di nuovo.`,
    yes: "Registra comunque",
  });
  if (agreed && year === today().year) agreedClosings.add(savedAt);
  return agreed;
}
