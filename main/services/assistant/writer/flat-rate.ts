import { todayUtc } from "../../../../shared/dates";
import { formatEuro } from "../../../../shared/format";
import { roundMoney } from "../../../../shared/money";
import type { AiContext } from "../context";
import { sumOf } from "../executor/worth";
import { sources } from "../rows/rows";

/** How much of what a trade collects counts as its income under the flat rate, in percent, by its ATECO code. */
const incomeShares: [code: RegExp, share: number][] = [
  [/^47\.8[29]/, 54],
  [/^46\.1/, 62],
  [/^(10|11|45|46|47|55|56)/, 40],
  [/^(41|42|43|68)/, 86],
  [/^(64|65|66|69|7[0-5]|8[5-8])/, 78],
  [/^\d\d/, 67],
];

/** Of whoever has no other pension fund. */
const separateContribution = 0.2607;

/** About how much of a year goes to taxes: in the first months that of the year before, which is paid now. */
export function flatRateTaxes(context: AiContext): string | undefined {
  const [company, ...others] = context.companies.values();
  const share = incomeShares.find(([code]) => company && code.test(company.ateco))?.[1];
  if (!company || others.length > 0 || !share || context.accountingRegime !== "forfettario") return undefined;
  const [year, month] = todayUtc().split("-").map(Number) as [number, number];
  const asked = String(month > 3 ? year : year - 1);
  const collected = sumOf(
    sources.collections.rows(context).filter(({ date }) => date?.startsWith(asked)),
    {},
  );
  if (collected <= 0) return undefined;
  const income = roundMoney((collected * share) / 100);
  const part = (rate: number) => formatEuro(roundMoney(income * rate));
  const inps =
    company.inpsManagement === "gestione_separata"
      ? `circa ${part(separateContribution)} di INPS`
      : "i contributi INPS";
  return `Stima per il ${asked}: su ${formatEuro(collected)} incassati il reddito è il ${share}%, ${formatEuro(income)}. L'imposta è circa ${part(0.15)} al 15%, o ${part(0.05)} al 5%, più ${inps}.`;
}
