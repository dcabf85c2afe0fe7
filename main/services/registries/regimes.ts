import { isPaidForm } from "../../../shared/cash";
import { usualRegimeStart } from "../../../shared/companies";
import type { Company, EarlierRegime, Snapshot } from "../../../shared/contracts";
import { isValidIsoDate, localToday } from "../../../shared/dates";
import { standing } from "../../../shared/reversal";
import { f24Rows } from "../../../shared/taxes";
import { recordsOfCompany } from "../../storage/remember";

// How a company is taxed, and since when: what is changed today leaves the time before as it was.

type Regimes = Pick<Company, "accountingRegime" | "regimeFiscale" | "ivaPeriodicity">;

/** Today's regimes are the last: they end never. */
const never = "9999-12-31";

/** The history of a company whose regimes change; nothing where they stay as they are. */
export function regimeHistory(
  data: Snapshot,
  company: Company,
  { regimeSince, ...changes }: Partial<Regimes> & { regimeSince?: string },
): Partial<Company> {
  const { accountingRegime, regimeFiscale, ivaPeriodicity, earlierRegimes = [] } = company;
  const next = { accountingRegime, regimeFiscale, ivaPeriodicity, ...changes };
  const taxation = { accountingRegime: next.accountingRegime, regimeFiscale: next.regimeFiscale };
  const rhythm = { ivaPeriodicity: next.ivaPeriodicity };
  const isTaxedAnew = accountingRegime !== next.accountingRegime || regimeFiscale !== next.regimeFiscale;
  const hasNewRhythm = ivaPeriodicity !== next.ivaPeriodicity;
  if (!isTaxedAnew && !hasNewRhythm) return {};

  const today = localToday();
  const ofDocuments = documentDates(data, company.id);
  const dates = [...ofDocuments, today];
  let all: EarlierRegime[] = [...earlierRegimes, { accountingRegime, regimeFiscale, ivaPeriodicity, until: never }];
  const start = regimeSince || usualRegimeStart(today, ofDocuments.length > 0);
  assertRegimeStart(start, accountingRegime === "forfettario" && next.accountingRegime !== "forfettario");
  if (isTaxedAnew) all = changedFrom(start, all, taxation);
  if (hasNewRhythm) all = changedFrom(rhythmStart(data, company.id, regimeSince || today), all, rhythm);
  // What was before the first document concerns nobody.
  return { earlierRegimes: all.filter(({ until }) => until !== never && dates.some((date) => date < until)) };
}

function documentDates({ invoices, cashLedgerDocuments }: Snapshot, companyId: string): string[] {
  return [
    ...recordsOfCompany(invoices, companyId).map(({ issueDate }) => issueDate),
    ...standing(recordsOfCompany(cashLedgerDocuments, companyId)).map(({ date }) => date),
  ];
}

/** The law knows one regime for a whole year, but who grows too large for the flat rate leaves it at once. */
function assertRegimeStart(start: string, leavesFlatRate: boolean): void {
  if (isValidIsoDate(start) && (start.endsWith("-01-01") || leavesFlatRate)) return;
  throw new Error(
    "Il nuovo regime vale dal 1 gennaio di un anno. Un altro giorno lo puo indicare solo chi esce dal forfettario durante l'anno.",
  );
}

/**
 * The law knows one rhythm for a whole year. As long as nothing of the year is liquidated, the change corrects it; after
 * that it holds from the next one.
 */
function rhythmStart({ vatLiquidations, cashLedgerDocuments }: Snapshot, companyId: string, since: string): string {
  const year = since.slice(0, 4);
  const isClosed = recordsOfCompany(vatLiquidations, companyId).some(
    ({ status, period }) => status === "chiusa" && period.startsWith(year),
  );
  const isPaid = standing(recordsOfCompany(cashLedgerDocuments, companyId)).some(
    (form) => isPaidForm(form) && f24Rows(form).some(({ tax, period }) => tax === "iva" && period.startsWith(year)),
  );
  return `${Number(year) + (isClosed || isPaid ? 1 : 0)}-01-01`;
}

/** The history with these regimes from a day on. Neighbours that say the same are one. */
function changedFrom(start: string, history: EarlierRegime[], regimes: Partial<Regimes>): EarlierRegime[] {
  const changed = history.flatMap((one, place) => {
    const begins = history[place - 1]?.until ?? "";
    if (one.until <= start) return one;
    const after = { ...one, ...regimes };
    return begins >= start ? after : [{ ...one, until: start }, after];
  });
  return changed.filter((one, place) => {
    const following = changed[place + 1];
    return !following || fields.some((field) => one[field] !== following[field]);
  });
}

const fields = ["accountingRegime", "regimeFiscale", "ivaPeriodicity"] as const;
