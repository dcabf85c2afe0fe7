import type { VatPeriod, VatRegisterEntry } from "../../../../shared/contracts";
import { vatNatures } from "../../../../shared/fiscal-catalogs";
import { formatEuro } from "../../../../shared/format";
import { descending, groupBy } from "../../../../shared/lists";
import { exceeds, roundMoney, sumMoney } from "../../../../shared/money";
import { vatPeriodMonths } from "../../../../shared/vat";
import type { AiContext } from "../context";
import type { RowsOf } from "../executor/found";
import { run } from "../executor/run";
import type { Query, Row } from "../query";
import { vatPeriodName } from "../rows/months";
import { sources } from "../rows/rows";
import { listed } from "./labels";
import { rowLine } from "./rows";
import { namedIn, type Told } from "./told";

// Where a VAT credit comes from: the periods that have left one, and what was bought and sold in them.

/** The periods of one credit, the newest first: it began where nothing was left of any before. */
function periodsOfCredit({ companyId, taxPeriod }: Row, { vatPeriods }: AiContext): VatPeriod[] {
  const last = taxPeriod!.to.slice(0, 7);
  const until = vatPeriods.filter((one) => one.companyId === companyId && one.period <= last).toReversed();
  const before = until.findIndex(({ remainingCredit }) => !exceeds(remainingCredit, 0));
  return before < 0 ? until : until.slice(0, before);
}

const most = 3;

/** "Perché siamo a credito di IVA?", "da quando?" */
export function creditOrigin(query: Query, rowsOf: RowsOf, context: AiContext): Told | undefined {
  const { value, ask, first, rows } = query;
  const isOfBeginning = ask === "when" && first?.which === "least" && first.of === "date";
  if (value !== "credit" || rows.join() !== "taxes" || !(ask === "why" || isOfBeginning)) return undefined;
  const found = run({ ...query, ask: "amount", first: undefined }, rowsOf).rows.filter(({ credit = 0 }) => credit > 0);
  const [row, ...others] = found;
  const company = row && context.companies.get(row.companyId);
  if (!company || others.length > 0) return undefined;
  const periods = periodsOfCredit(row, context);
  const nameOf = ({ period }: VatPeriod) => vatPeriodName(company, period);
  const line = `${rowLine(row, context)}.`;
  const told = (...lines: string[]): Told => ({
    text: [...lines, line].join("\n"),
    named: namedIn([row]),
    actions: [],
  });
  if (isOfBeginning) {
    const beginning = periods.at(-1)!;
    // What was before all books nobody knows.
    const isKnown = context.vatPeriods.some((one) => one.companyId === company.id && one.period < beginning.period);
    return told(`${isKnown ? "Da" : "Almeno da"} ${nameOf(beginning)}.`);
  }
  const causes = periods.filter(({ balance }) => balance < 0).toSorted(descending(({ balance }) => -balance));
  if (causes.length === 0) return undefined;
  const months = new Set(causes.flatMap(({ period }) => vatPeriodMonths(company, period)));
  const entries = context.vatOfDocuments.filter(
    ({ companyId, date }) => companyId === company.id && months.has(date.slice(0, 7)),
  );
  const sums = causes.map((one) => `${nameOf(one)} ${formatEuro(one.purchaseVat)} contro ${formatEuro(one.salesVat)}`);
  const more = causes.length > most ? `; e altri ${causes.length - most} periodi` : "";
  const reasons = [largestPurchases(entries, context), saleReasons(entries)];
  return told(
    `Perché c'è più IVA sugli acquisti che sulle vendite: ${sums.slice(0, most).join("; ")}${more}.`,
    // What happens again and again has its reason in the sales.
    ...(causes.length > most ? reasons.toReversed() : reasons).flat(),
  );
}

/** From whom was bought with most VAT, and what. */
function largestPurchases(entries: readonly VatRegisterEntry[], context: AiContext): string[] {
  const purchases = groupBy(
    entries.filter(({ registerType }) => registerType === "acquisti"),
    ({ subjectName }) => subjectName,
  );
  const bills = new Map(sources.purchases.rows(context).map((row) => [row.id, row]));
  const ranked = [...purchases]
    .map(([seller, own]) => {
      const [largest] = own.toSorted(descending(({ vat }) => vat));
      return { seller, vat: sumMoney(own, ({ vat }) => vat), purpose: bills.get(largest!.invoiceId)?.fields?.purpose };
    })
    .toSorted(descending(({ vat }) => vat));
  const all = sumMoney(ranked, ({ vat }) => vat);
  // A few that explain it, and none of many small ones.
  const large = ranked.slice(0, most).filter(({ vat }) => vat >= all / 10);
  const told = large.map(({ seller, vat, purpose }) => `${seller}${purpose ? ` (${purpose})` : ""} ${formatEuro(vat)}`);
  return told.length > 0 ? [`- Gli acquisti con più IVA: ${listed(told)}`] : [];
}

/** Why so little VAT is charged: customers who owe it themselves, or a rate below that of what is bought. */
function saleReasons(entries: readonly VatRegisterEntry[]): string[] {
  const [bought, sold] = [true, false].map((isBought) =>
    // What the company owes on a purchase is no sale of its own.
    entries.filter(({ registerType, id }) => (registerType === "acquisti") === isBought && !id.endsWith("-dovuta")),
  ) as [VatRegisterEntry[], VatRegisterEntry[]];
  const taxable = (own: readonly VatRegisterEntry[]) => sumMoney(own, (entry) => entry.taxable);
  const all = taxable(sold);
  const parts = [...groupBy(sold, treatmentOf)]
    .map(([treatment, own]) => ({ treatment, sum: taxable(own) }))
    .filter(({ treatment, sum }) => treatment && sum >= all / 10)
    .toSorted(descending(({ sum }) => sum))
    .map(({ treatment, sum }) => `${formatEuro(sum)} ${treatment}`);
  const [low, usual] = [meanRate(sold), meanRate(bought)];
  return [
    ...(parts.length > 0 ? [`- Vendite su cui non incassi l'IVA: ${listed(parts)}`] : []),
    ...(low > 0 && usual - low >= 2
      ? [
          `- L'IVA è in media del ${low}% sulle ${parts.length > 0 ? "altre " : ""}vendite, del ${usual}% sugli acquisti`,
        ]
      : []),
  ];
}

function treatmentOf({ splitPayment, vatNature, vatRate }: VatRegisterEntry): string | undefined {
  if (splitPayment) return "in split payment, la versa il cliente allo Stato";
  if (vatRate > 0) return undefined;
  if (vatNature?.startsWith("N6")) return "in reverse charge, la versa il cliente";
  const nature = vatNatures.find(({ code }) => code === vatNature);
  return nature ? `senza IVA, ${nature.label.toLowerCase()}` : "senza IVA";
}

/** The rate of all that bears VAT, in percent. */
function meanRate(entries: readonly VatRegisterEntry[]): number {
  const taxed = entries.filter(({ vatRate, splitPayment }) => vatRate > 0 && !splitPayment);
  const taxable = sumMoney(taxed, (entry) => entry.taxable);
  const charged = sumMoney(taxed, (entry) => roundMoney((entry.taxable * entry.vatRate) / 100));
  return taxable > 0 ? Math.round((100 * charged) / taxable) : 0;
}
