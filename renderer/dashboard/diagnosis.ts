/*
 * Shows what the management figures of one year consist of: totals, largest categories and alerts.
 * The totals come from the monthly series in the state, while the categories are built anew from
 * invoices, management items and asset costs. The year of the first point in the series links the
 * two, since it picks the records that go into the categories. Everything the categories depend on
 * is passed in as an argument, so a new source has to become one as well.
 */
import { isVatRelevantInvoice } from "../../shared/amounts";
import type { Company, Invoice, ManagementItem } from "../../shared/contracts";
import { formatEuro, formatPercentOneDecimal } from "../../shared/format";
import { isFlatRateInvoice, isRevenue } from "../../shared/invoices";
import { changesResult, invoiceCategory, resultAsBooked } from "../../shared/management";
import { cents, roundMoney, sumMoney } from "../../shared/money";
import { remembered } from "../../shared/remember";
import { standing } from "../../shared/reversal";
import { categoriesOf, managementAlerts } from "../management/analysis";
import { isModuleEnabled } from "../records/access";
import { recordById } from "../records/records";
import { appState } from "../records/state";
import { canOpenView } from "../shell/views";
import { figures, items, panel, pill } from "../ui/components";
import { html, type Markup, nothing } from "../ui/html";

/**
 * The common form of invoices and management items, so that both can be grouped together.
 */
type Entry = Pick<ManagementItem, "type" | "category" | "amount">;

/** What all companies have earned and spent in a year, by its name: together as much as the monthly chart shows. */
const categoriesOfYear = remembered(
  (
    invoices: Invoice[],
    entered: ManagementItem[],
    assetCosts: ManagementItem[],
    companies: Company[],
    year: string,
  ) => {
    // Issue dates begin with the year, so a comparison of the beginning is enough to pick it.
    const ofInvoices = invoices
      .filter((invoice) => invoice.issueDate.startsWith(year) && isVatRelevantInvoice(invoice))
      .flatMap((invoice): Entry[] => {
        // Found once and used twice below: whether an invoice counts and how much it counts for
        // must rest on the same regime.
        const flatRate = isFlatRateInvoice(recordById(companies, invoice.companyId), invoice);
        // An empty list makes flatMap leave the invoice out.
        if (!changesResult(invoice, flatRate)) return [];
        const type = isRevenue(invoice) ? "ricavo" : "costo";
        return [{ type, category: invoiceCategory(invoice), amount: resultAsBooked(invoice, flatRate) }];
      });
    // These already have a type, a category and an amount, so the year is all that is left to
    // check.
    const others = [...entered, ...assetCosts].filter(({ date }) => date.startsWith(year));
    // Grouping each type by itself keeps a category name that occurs among both costs and revenues
    // from mixing the two.
    const ofType = (type: Entry["type"]) =>
      categoriesOf([...ofInvoices, ...others].filter((entry) => entry.type === type));
    return { costo: ofType("costo"), ricavo: ofType("ricavo") };
  },
);

/**
 * Limits each list; the categories beyond it are not gathered in a row of their own.
 */
const shownCategories = 5;

/** What costs and revenues are made of in the year that the chart shows, and what stands out in them. */
export function renderManagementInsightsPanel(): Markup {
  const { dashboardSeries: series, managementItems, invoices, assetCosts, companies, cashDocuments } = appState;
  // Without a single management item there is no panel, even if invoices have filled the series.
  if (!isModuleEnabled("controllo") || managementItems.length === 0) return nothing;
  const year = String(series[0]?.year ?? "");
  const revenues = sumMoney(series, (point) => point.revenues);
  const costs = sumMoney(series, ({ directCosts, indirectCosts }) => directCosts + indirectCosts);
  const margin = roundMoney(revenues - costs);
  // Revenues of 1000 and costs of 750 leave a margin of 250, which is 25 percent. Without revenues
  // the division has no meaning, so the share is set to 0.
  const marginPercent = revenues === 0 ? 0 : (margin / revenues) * 100;
  // Above zero means better than planned. A month of 50 against a budget of 80 and one of 100
  // against 60 give -30 and 40, together 10.
  const budgetGap = sumMoney(series, (point) => point.margin - point.budget);
  const alerts = managementAlerts(revenues, costs, marginPercent, budgetGap, managementItems, standing(cashDocuments));
  const categories = categoriesOfYear(invoices, managementItems, assetCosts, companies, year);
  // Shared by the four figures; false where the user can't open the view, which leaves them
  // without a link.
  const opens = canOpenView("management") && html`data-view="management"`;
  // The type is also the key into the categories, so title and type have to be passed as a
  // matching pair.
  const list = (type: Entry["type"], title: string, none: string) => html`
    <section class="stack" aria-label="${title}">
      <h3>${title}</h3>
      ${items(
        title,
        categories[type].slice(0, shownCategories).map(({ category, amount }) => ({
          key: category,
          title: category,
          end: formatEuro(amount),
        })),
        html`<p>${none}</p>`,
      )}
    </section>`;
  return panel({
    title: `Diagnosi controllo di gestione ${year}`,
    description: "Margini, categorie e anomalie calcolati dai movimenti, dalle fatture e dalla prima nota cassa.",
    tools: pill(alerts.length > 0 ? "amber" : "green", `${alerts.length} alert`),
    content: html`
      ${figures("Diagnosi controllo di gestione", [
        { label: "Ricavi classificati", value: formatEuro(revenues), opens },
        { label: "Costi classificati", value: formatEuro(costs), opens },
        { label: "Margine", value: formatEuro(margin), tone: cents(margin) < 0 ? "red" : undefined, opens },
        { label: "Margine %", value: formatPercentOneDecimal(marginPercent), opens },
      ])}
      <div class="panel-body grid">
        ${list("costo", "Costi principali", "Nessun costo classificato.")}
        ${list("ricavo", "Ricavi principali", "Nessun ricavo classificato.")}
        <section class="stack" aria-label="Alert gestionali">
          <h3>Alert gestionali</h3>
          ${items(
            "Alert gestionali",
            alerts.map(({ title, detail }) => ({ key: title, title, note: detail })),
            html`<p>Nessuna anomalia gestionale evidente.</p>`,
          )}
        </section>
      </div>`,
  });
}
