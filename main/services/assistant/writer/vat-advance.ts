import { isVatQuarterly } from "../../../../shared/companies";
import type { VatPeriod } from "../../../../shared/contracts";
import { monthsAfter, todayUtc } from "../../../../shared/dates";
import { formatEuro } from "../../../../shared/format";
import {
  isFlatRatePeriod,
  smallestVatAdvance,
  vatAdvanceAfter,
  vatAdvanceBase,
  vatAdvanceShare,
  vatPeriodMonths,
} from "../../../../shared/vat";
import { vatSoFar } from "../../taxes/periods";
import type { AiContext } from "../context";
import { vatPeriodName } from "../rows/months";
import { unsentVat } from "../rows/taxes";

const share = `${100 * vatAdvanceShare}%`;

interface LastYear {
  /** The last months of the periods that are held against each other. */
  before: string;
  now: string;
  base: number;
  byLastYear: number;
  nameOf: (period: string) => string;
}

/** The December whose advance is asked about: until its VAT is paid, the one that is over. */
export const december = () => `${monthsAfter(todayUtc(), -2).slice(0, 4)}-12`;

/** What the end of a year says of the next one's advance. */
function lastYearOf({ companies, vatPeriods }: AiContext): LastYear | undefined {
  const [company, ...others] = companies.values();
  const now = december();
  const before = monthsAfter(now, -12);
  if (!company || others.length > 0 || isFlatRatePeriod(company, now)) return undefined;
  const last = vatPeriods.find(({ period }) => period === before);
  // A quarter tells nothing of a month.
  if (!last || isVatQuarterly(company, before) !== isVatQuarterly(company, now)) return undefined;
  const nameOf = (period: string) => vatPeriodName(company, period);
  return { before, now, base: vatAdvanceBase(last), byLastYear: vatAdvanceAfter(last), nameOf };
}

/** "Toce versa l'acconto?" Who owed little or nothing a year ago pays none. */
export function withoutVatAdvance(context: AiContext): string | undefined {
  const known = lastYearOf(context);
  if (!known || known.byLastYear >= smallestVatAdvance) return undefined;
  const { before, base, nameOf } = known;
  return `Nessun acconto IVA: ${nameOf(before)} è finito con ${formatEuro(base)} da versare, e l'${share} fa meno di ${formatEuro(smallestVatAdvance)}.`;
}

/** "Con lo storico quanto viene?", "conviene il previsionale?" The advance of December by both ways of working it out. */
export function vatAdvanceWays(context: AiContext): string | undefined {
  const lastYear = lastYearOf(context);
  if (!lastYear || lastYear.byLastYear < smallestVatAdvance) return undefined;
  const { before, now, base, byLastYear, nameOf } = lastYear;
  const known = context.vatPeriods.find(({ period }) => period === now);
  const forecast = known && forecastOf(known, context);
  const below = `se l'IVA ${nameOf(now)} resta sotto ${formatEuro(base)}`;
  const unsent = forecast?.isWithUnsent ? ", con le fatture ancora da inviare" : "";
  const byHistory = `Con lo storico ${formatEuro(byLastYear)}: ${share} di ${formatEuro(base)} (IVA ${nameOf(before)}).`;
  // Once December is over, its own VAT tells what would have done.
  if (known && now < todayUtc().slice(0, 7)) {
    const enough = vatAdvanceAfter(known);
    return enough < byLastYear
      ? `${byHistory} Con il previsionale bastavano ${formatEuro(enough)}: ${share} di ${formatEuro(vatAdvanceBase(known))} (IVA ${nameOf(now)}).`
      : byHistory;
  }
  return [
    byHistory,
    forecast &&
      `Con il previsionale ${formatEuro(forecast.advance)}: ${share} di ${formatEuro(forecast.tax)} (IVA ${nameOf(now)} finora${unsent}).`,
    forecast && forecast.advance >= byLastYear ? "Conviene lo storico." : `Il previsionale conviene solo ${below}.`,
  ]
    .filter(Boolean)
    .join(" ");
}

/** What would be paid ahead by the VAT that there is so far. */
function forecastOf(vatPeriod: VatPeriod, { companies, invoices }: AiContext) {
  const company = companies.get(vatPeriod.companyId)!;
  const more = unsentVat(invoices, company.id, vatPeriodMonths(company, vatPeriod.period));
  const { tax } = vatSoFar(company, vatPeriod, { more });
  return { tax, advance: vatAdvanceAfter({ owed: tax, interest: 0 }), isWithUnsent: more !== 0 };
}
