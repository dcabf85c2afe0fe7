import { localToday, todayUtc } from "../../../shared/dates";
import { journalPeriod } from "./accounting";
import { appState } from "./index";
import { managementPeriod } from "./management";
import { today } from "./today";
import { vatPeriod } from "./vat";

// A window may stay open for days.

/** Today where the user is, and as due dates are judged: the two begin at different hours. */
function calendar(): string {
  return `${localToday()} ${todayUtc()}`;
}

let shown = { calendar: calendar(), day: today() };

/** Whether the page still tells of an earlier day: on a new one other things are due. */
export function isNewDay(): boolean {
  return shown.calendar !== calendar();
}

/** The periods that views open on go on with the day; one that the user has chosen stays, and so does the balance. */
export function followDay(): void {
  if (!isNewDay()) return;
  const before = shown.day;
  shown = { calendar: calendar(), day: today() };
  for (const periodOn of [vatPeriod, managementPeriod]) {
    const usual = Object.entries(periodOn(before)) as [keyof typeof appState, unknown][];
    if (usual.every(([field, value]) => appState[field] === value)) Object.assign(appState, periodOn(shown.day));
  }
  const { accountingPeriodPreset: preset, accountingFilters: applied, accountingChoices: chosen } = appState;
  if (preset === "custom") return;
  const period = journalPeriod(preset, shown.day);
  appState.accountingFilters = { ...applied, ...period };
  appState.accountingChoices = chosen === applied ? appState.accountingFilters : { ...chosen, ...period };
}
