import type { Company } from "../../../../shared/contracts";
import { todayUtc } from "../../../../shared/dates";
import { formatEuro } from "../../../../shared/format";
import { descending } from "../../../../shared/lists";
import { roundMoney, sumMoney } from "../../../../shared/money";
import type { AiContext } from "../context";
import { sumOf } from "../executor/worth";
import { isClosed, sources } from "../rows/rows";

/** The company under the flat rate of which alone is spoken, how much of what it collects is its income, and the rates. */
function underFlatRate(context: AiContext) {
  const rates = context.quoted("Percentuali del regime forfettario");
  const [company, ...others] = context.companies.values();
  const share = company && incomeShare(rates.text, company.ateco);
  const isAlone = others.length === 0 && context.accountingRegime === "forfettario";
  return isAlone && share ? { ...rates, company, share } : undefined;
}

/**
 * About how much goes to taxes: of this year, and until its balance is paid in June of the year before. In the first months
 * only that one tells something.
 */
export function flatRateTaxes(context: AiContext, isOfBalance = false, asked?: number): string | undefined {
  const known = underFlatRate(context);
  if (!known) return undefined;
  const { text, outdated, until = "", company, share } = known;
  const [year, month] = todayUtc().split("-").map(Number) as [number, number];
  // "Quante tasse pago a giugno?" is asked of what is paid then.
  const usual = [...(month > 3 && !(isOfBalance && month < 7) ? [year] : []), ...(month < 7 ? [year - 1] : [])];
  const years = asked ? [asked] : usual;
  const estimates = years.flatMap((one) => estimateOf(String(one), share, text, company, context) ?? []);
  if (estimates.length === 0) return undefined;
  const [, days] = /^- Si paga: (.+)$/m.exec(text) ?? [];
  // Until June the balance of the year before is still to be paid, with the first advance.
  const paid =
    month < 7
      ? `Quella del ${year - 1}, tolti gli acconti già versati, si paga ${days?.replace(" e ", ` con il primo acconto per il ${year}, il secondo acconto `)}`
      : `Si paga ${days}`;
  // Whatever changes at New Year, that of the year before is worked out as it was.
  const isOfLater = years.some((one) => `${one}-12-31` > until);
  return [...estimates, days && `${paid}, con F24.`, isOfLater && outdated].filter(Boolean).join(" ");
}

/** "Quanto metto da parte sui 3.700 euro di Rossi?" */
export function flatRateTaxesOn(collected: number, context: AiContext): string | undefined {
  const known = underFlatRate(context);
  if (!known) return undefined;
  const { text, company, share } = known;
  const income = roundMoney((collected * share) / 100);
  const rates = [percentOf(text, "Imposta")!, percentOf(text, "Gestione Separata")!];
  const most = sumMoney(rates, (rate) => roundMoney((income * rate) / 100));
  // The contributions of craftsmen and merchants don't follow from one sum.
  const whole =
    company.inpsManagement === "gestione_separata" ? `al massimo circa ${formatEuro(most)} di tasse e INPS: ` : "";
  return `su ${formatEuro(collected)} incassati ${whole}il reddito è il ${share}%, ${formatEuro(income)}. ${taxesOn(income, income, text, company)}`;
}

/** Under any other regime nobody knows the tax before it is declared, but what was earned. */
export function earnedBeforeTaxes(context: AiContext, asked?: number): string | undefined {
  if (context.companyCount > 1 || context.accountingRegime === "forfettario" || isClosed("result", context))
    return undefined;
  const running = Number(todayUtc().slice(0, 4));
  const year = asked ?? running;
  const earned = sumOf(
    sources.result.rows(context).filter(({ date, isApart }) => !isApart && date?.startsWith(String(year))),
    {},
  );
  const until = year === running ? "finora " : "";
  return `le tasse sul reddito non ci sono, le calcola il commercialista. Ricavi meno costi del ${year} fanno ${until}${formatEuro(earned)}, prima delle tasse.`;
}

function estimateOf(
  year: string,
  share: number,
  text: string,
  company: Company,
  context: AiContext,
): string | undefined {
  const moved = (rows: "collections" | "payments") =>
    sources[rows].rows(context).filter(({ date }) => date?.startsWith(year));
  const collected = sumOf(moved("collections"), {});
  if (collected <= 0) return undefined;
  const income = roundMoney((collected * share) / 100);
  // Of all costs only one's own contributions are taken off: where there is staff, nobody knows which they are.
  const ofInps = company.hasEmployees ? [] : moved("payments").filter(({ kind }) => kind.includes("inps"));
  const contributions = sumOf(ofInps, {});
  const taxed = Math.max(0, roundMoney(income - contributions));
  const less =
    contributions > 0 ? `, meno ${formatEuro(contributions)} di INPS pagati nell'anno: ${formatEuro(taxed)}` : "";
  return `Stima per il ${year}: su ${formatEuro(collected)} incassati il reddito è il ${share}%, ${formatEuro(income)}${less}. ${taxesOn(income, taxed, text, company)}`;
}

function taxesOn(income: number, taxed: number, text: string, { inpsManagement }: Company): string {
  const part = (name: string, base = taxed) => {
    const rate = percentOf(text, name)!;
    return { sum: formatEuro(roundMoney((base * rate) / 100)), rate: `${rate}%` };
  };
  const [usual, reduced] = [part("Imposta"), part("Imposta dei primi anni")];
  const inps =
    inpsManagement === "gestione_separata"
      ? `circa ${part("Gestione Separata", income).sum} di INPS`
      : "i contributi INPS";
  return `L'imposta è circa ${usual.sum} al ${usual.rate}, o ${reduced.sum} al ${reduced.rate}, più ${inps}.`;
}

/** "Imposta: 15%". */
function percentOf(text: string, name: string): number | undefined {
  const [, said] = new RegExp(`^- ${name}: ([\\d,]+)%`, "m").exec(text) ?? [];
  return said === undefined ? undefined : Number(said.replace(",", "."));
}

/** How much of what a trade collects counts as its income, in percent: the longest code that its own begins with tells. */
function incomeShare(text: string, ateco: string): number | undefined {
  const codes = [...text.matchAll(/^- ATECO (.+): (\d+)%/gm)].flatMap(([, listed, share]) =>
    listed!.split(", ").map((code) => ({ code, share: Number(share) })),
  );
  const own = codes.filter(({ code }) => ateco.startsWith(code)).sort(descending(({ code }) => code.length));
  return own[0]?.share ?? (ateco ? percentOf(text, "Altre attività") : undefined);
}
