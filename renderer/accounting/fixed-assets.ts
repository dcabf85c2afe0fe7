/*
 * Lists the fixed assets of the books, shows one of them with its depreciation plan, and books its
 * purchase or its yearly shares. The register and the detail draw buttons that carry the asset's
 * id and, for a share, the year; bookPurchase and postDepreciation receive these. Both ask first
 * whether the year may change, then send a command, leave a notice and load the data again, so
 * what is shown comes from the reloaded state and is not patched here.
 */
import type { DepreciationPlanItem, FixedAsset } from "../../shared/contracts";
import { hasBegun, purchaseToBook } from "../../shared/fixed-assets";
import { formatDate, formatEuro, formatPercentPrecise } from "../../shared/format";
import { roundMoney } from "../../shared/money";
import { scopeToBooks } from "../records/active-client";
import { invoiceLink } from "../records/invoices";
import { recordById } from "../records/records";
import { appState } from "../records/state";
import { telvara } from "../shell/bridge";
import { mayChangeYears } from "../shell/closed-years";
import { list } from "../shell/lists";
import { loadAppData } from "../shell/loader";
import type { Detail } from "../shell/registry";
import { type Column, emptyState, facts, pill, renderInfoField, table, twoLines, type ViewTab } from "../ui/components";
import { humanizeCode } from "../ui/format";
import { html, type Markup, nothing } from "../ui/html";

/**
 * The columns are a constant declared further down, so this can only be called once the module has
 * finished loading.
 */
export function renderFixedAssetRegisterTab(): ViewTab {
  return {
    description: "Schede beni, piano modificabile e quote collegate alla Prima Nota.",
    tools: html`<button type="button" class="button small" data-modal="fixedAsset">Nuovo cespite</button>`,
    content: list({
      id: "fixed-assets",
      label: "Registro cespiti e ammortamenti",
      columns,
      rows: scopeToBooks(appState.fixedAssets),
      key: ({ id }) => id,
      opens: ({ id }) => html`data-detail="fixed-asset" data-id="${id}"`,
      empty: emptyState({
        title: "Nessun cespite registrato.",
        text: "Crea la prima scheda o collega una fattura di acquisto.",
      }),
    }),
  };
}

/**
 * What is left after the whole fund, including a part that the asset brought along. A cost of 1000
 * with a fund of 300 leaves 700. It can differ from the residual of the plan, which counts the
 * planned shares alone.
 */
function residualCost({ historicalCost, accumulatedDepreciation }: FixedAsset): number {
  return roundMoney(historicalCost - accumulatedDepreciation);
}

/**
 * A missing supplier is spelled out, while a missing cost centre is dropped together with its
 * dash: "Fornitore non indicato - registrazione manuale".
 */
function registrationNote({ supplierName, invoiceId, costCenterCode }: FixedAsset): string {
  return [
    supplierName || "Fornitore non indicato",
    invoiceId ? "documento collegato" : "registrazione manuale",
    costCenterCode,
  ]
    .filter(Boolean)
    .join(" - ");
}

/**
 * Where a column has an order, it sorts by the raw value and not by the text in the cell:
 * formatted amounts and dates would sort by their characters.
 */
const columns: Column<FixedAsset>[] = [
  {
    title: "Bene",
    cell: (asset) => twoLines(asset.description, registrationNote(asset)),
    order: ({ description }) => description,
  },
  {
    title: "Categoria",
    kind: "fit",
    cell: ({ category, status }) =>
      twoLines(humanizeCode(category), pill(status === "attivo" ? "green" : "amber", status)),
    order: ({ category }) => category,
  },
  {
    title: "Acquisto",
    kind: "fit",
    cell: ({ purchaseDate }) => formatDate(purchaseDate),
    order: ({ purchaseDate }) => purchaseDate,
  },
  {
    title: "Costo storico",
    kind: "amount",
    cell: ({ historicalCost }) => formatEuro(historicalCost),
    order: ({ historicalCost }) => historicalCost,
  },
  { title: "Fondo", kind: "amount", cell: ({ accumulatedDepreciation }) => formatEuro(accumulatedDepreciation) },
  { title: "Aliquota", kind: "amount", cell: ({ depreciationRate }) => formatPercentPrecise(depreciationRate) },
  { title: "Residuo", kind: "amount", cell: (asset) => formatEuro(residualCost(asset)), order: residualCost },
  { title: "Piano", kind: "fit", cell: (asset) => twoLines(renderNextShare(asset), postedShares(asset)) },
];

function postedShares({ plan }: FixedAsset): string {
  // A plan of five shares with two posted reads "2/5 quote registrate".
  return `${plan.filter(({ status }) => status === "registrata").length}/${plan.length} quote registrate`;
}

function renderNextShare({ id, plan }: FixedAsset): Markup {
  // The first share still planned, in the order of the plan, is the only one offered; the next
  // gets its button once this one is posted.
  const next = plan.find(({ status }) => status === "pianificata");
  if (!next) return pill("green", "Piano completato");
  // A share whose year has not begun shows a text in place of the button, so it cannot be posted
  // from here.
  if (!hasBegun(next.year)) return html`<span>Quota ${next.year} da gennaio</span>`;
  return html`<button type="button" class="button small" data-action="asset-post-depreciation" data-id="${id}" data-year="${next.year}">Registra quota ${next.year}</button>`;
}

// The plan

interface PlanRow extends DepreciationPlanItem {
  /**
   * The sum of the shares up to and including this one.
   */
  fund: number;
  /**
   * The historical cost less that sum, never below zero.
   */
  residual: number;
}

/** The planned shares alone: a fund that the asset brought along is not in them. */
export function planRows({ plan, historicalCost }: Pick<FixedAsset, "plan" | "historicalCost">): PlanRow[] {
  // Runs along the plan, so its rows must be in order of year. With a cost of 1000 and shares of
  // 200 the first row has a fund of 200 and a residual of 800, the second 400 and 600.
  let fund = 0;
  return plan.map((item) => {
    // Rounded at each step, so that tiny remainders of decimal sums do not pile up over the years.
    fund = roundMoney(fund + item.amount);
    return { ...item, fund, residual: Math.max(0, roundMoney(historicalCost - fund)) };
  });
}

export function renderFixedAsset(id: string): Detail | undefined {
  const asset = recordById(appState.fixedAssets, id);
  if (!asset) return undefined;
  const invoice = recordById(appState.invoices, asset.invoiceId);
  // Entries still to be made mean that the cost has not been moved to the asset account. They
  // bring up the notice and the button that leads to bookPurchase.
  const isInCosts = purchaseToBook(asset, appState).entries.length > 0;
  return {
    title: asset.description,
    body: html`
      ${
        isInCosts &&
        html`
          <section class="notice">
            <p>
              <strong>L'acquisto e ancora tra i costi</strong><br>
              La fattura e registrata su un conto di costo: con l'ammortamento il bene conta due volte.
            </p>
            <button type="button" class="button" data-action="asset-book-purchase" data-id="${id}">Sposta sul conto cespite</button>
          </section>`
      }
      ${facts(html`
        ${invoice && renderInfoField("Documento", invoiceLink(invoice))}
        ${renderInfoField("Fornitore", registrationNote(asset))}
        ${renderInfoField("Costo storico", formatEuro(asset.historicalCost))}
        ${renderInfoField("Fondo", formatEuro(asset.accumulatedDepreciation))}
        ${renderInfoField("Aliquota", formatPercentPrecise(asset.depreciationRate))}
        ${renderInfoField("Residuo", formatEuro(residualCost(asset)))}
        ${renderInfoField("Piano ammortamento", `${asset.plan.length} anni, ${postedShares(asset)}`)}`)}
      ${table({ label: "Piano ammortamento", columns: planColumns, rows: planRows(asset), key: ({ year }) => String(year), empty: nothing })}
      <div class="actions">${renderNextShare(asset)}</div>`,
  };
}

/** A share that was posted by mistake is taken back from its movement. */
function renderShareStatus({ status, movementId }: PlanRow): Markup {
  // The status is a link only if its movement is among those loaded; otherwise a plain pill is
  // shown, green for a posted share and blue for the rest.
  if (!recordById(appState.movements, movementId)) return pill(status === "registrata" ? "green" : "blue", status);
  return html`<button type="button" class="link-button" data-detail="movement" data-id="${movementId}">${status}</button>`;
}

const planColumns: Column<PlanRow>[] = [
  { title: "Anno", cell: ({ year }) => String(year) },
  { title: "Quota", kind: "amount", cell: ({ amount }) => formatEuro(amount) },
  { title: "Fondo progressivo", kind: "amount", cell: ({ fund }) => formatEuro(fund) },
  { title: "Residuo", kind: "amount", cell: ({ residual }) => formatEuro(residual) },
  { title: "Stato", kind: "fit", cell: renderShareStatus },
];

/** Saving an asset books what is missing of its purchase. Its fund stays as posted, perhaps by a colleague meanwhile. */
export async function bookPurchase(id: string): Promise<void> {
  // The four fields named first are taken out so that they are not sent; the rest goes back
  // unchanged, with its id. The id must be that of a loaded asset, as taking apart undefined would
  // throw.
  const { supplierName, annualShare, plan, accumulatedDepreciation, ...asset } = recordById(appState.fixedAssets, id)!;
  // The year that must be open is that of the invoice, since the cost is moved with its date.
  const bought = recordById(appState.invoices, asset.invoiceId)?.issueDate;
  // A refusal ends here without a command, a notice or a reload.
  if (!(await mayChangeYears([bought], asset.companyId))) return;
  await telvara.command("accounting.upsertFixedAsset", asset);
  appState.notice = "Costo spostato sul conto del cespite, con la data della fattura.";
  await loadAppData({ sync: false, silent: true });
}

export async function postDepreciation(assetId: string, year: string | undefined): Promise<void> {
  // The share is checked against the last day of its year: 2024 gives "2024-12-31".
  if (!(await mayChangeYears([`${year}-12-31`]))) return;
  // The year arrives as text from the button's data-year, so it is turned into a number for the
  // command.
  await telvara.command("accounting.postDepreciation", { assetId, year: Number(year) });
  appState.notice = "Quota di ammortamento registrata in Prima Nota.";
  await loadAppData({ sync: false, silent: true });
}
