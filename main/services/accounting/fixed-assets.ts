/*
 * Keeps a register of fixed assets, each with a year-by-year depreciation plan, and ties both to
 * the journal. Saving an asset checks the payload, rebuilds the plan around the years already
 * posted, stores the record and then books whatever purchase entries purchaseToBook yields.
 * Posting turns one planned year into a movement and writes the movement's id on that share;
 * withdrawing finds the share by the same id and plans its year again. The functions work directly
 * on the draft they receive, and the plan, the accumulated depreciation and the journal have to
 * change together.
 */
import { randomUUID } from "node:crypto";
import { accountingMovementAmount } from "../../../shared/amounts";
import type {
  AccountingMovement,
  Commands,
  CompanySelection,
  Counterparty,
  DepreciationPlanItem,
  FixedAsset,
  Scope,
  Snapshot,
} from "../../../shared/contracts";
import { isValidIsoDate } from "../../../shared/dates";
import { hasBegun, isAssetPurchase, purchaseToBook } from "../../../shared/fixed-assets";
import { documentName } from "../../../shared/invoices";
import { ascending, descending } from "../../../shared/lists";
import { exceeds, isPositiveAmount, roundMoney, sumMoney } from "../../../shared/money";
import { stands } from "../../../shared/reversal";
import { filledText } from "../../../shared/text";
import { putRecord, reading, recordById } from "../../storage/draft";
import { accountCodes } from "../common/accounts";
import { appendOperationalAudit } from "../common/audit";
import { companyOfRecord, existingRecord, reachedRecord, selectedByCompany } from "../common/company-scope";
import { companyCounterparty } from "../common/counterparties";
import { automaticMovement, creditLine, debitLine, storeMovement } from "./movements";

type AssetPayload = Commands["accounting.upsertFixedAsset"]["payload"];

/**
 * Upper bound on the number of plan items, posted years included. A cost of 1000 at 0.5% gives a
 * share of 5 and would need 200 years; instead 99 years take 5 each (495) and the hundredth takes
 * the remaining 505.
 */
const longestPlan = 100;

export function listFixedAssets(data: Snapshot, scope: Scope, { companyId }: CompanySelection): FixedAsset[] {
  return selectedByCompany(data, data.fixedAssets, scope, companyId).toSorted(
    descending(({ purchaseDate }) => purchaseDate),
  );
}

/**
 * The checks on the payload run before the record is written, so a refused payload leaves the
 * register as it was. The id in the payload decides whether a record is replaced or a new one is
 * made.
 */
export function upsertFixedAsset(draft: Snapshot, scope: Scope, payload: AssetPayload): FixedAsset {
  const { historicalCost, depreciationRate, purchaseDate, depreciationStartDate } = payload;
  const description = filledText(payload.description);
  if (!description) throw new Error("Inserisci la descrizione del cespite.");
  if (!isPositiveAmount(historicalCost)) throw new Error("Il costo storico deve essere maggiore di zero.");
  // The finite test is needed because NaN would slip through both comparisons. 100 is allowed and
  // writes the cost off in a single year; 0 is refused, since it would give no yearly share.
  if (!Number.isFinite(depreciationRate) || depreciationRate <= 0 || depreciationRate > 100) {
    throw new Error("L'aliquota di ammortamento deve essere compresa tra 0 e 100.");
  }
  // Dates are tested when they are filled in, so an empty one passes. Without a start date the
  // plan begins in the current year.
  if (purchaseDate && !isValidIsoDate(purchaseDate)) {
    throw new Error("Data di acquisto non valida. Usa il formato AAAA-MM-GG.");
  }
  if (depreciationStartDate && !isValidIsoDate(depreciationStartDate)) {
    throw new Error("Data di inizio ammortamento non valida. Usa il formato AAAA-MM-GG.");
  }
  if (payload.disposedAt && !isValidIsoDate(payload.disposedAt)) {
    throw new Error("Data di dismissione non valida. Usa il formato AAAA-MM-GG.");
  }

  // The company has to be settled first, because the invoice and the supplier are looked up within
  // it.
  const companyId = companyOfRecord(draft, draft.fixedAssets, scope, payload);
  const supplier = assetSupplier(draft, companyId, payload);
  const justification = filledText(payload.manualRegistrationJustification);
  // A missing justification counts as length 0. When an invoice is linked the text is not
  // required, and the record below drops it even if it was sent.
  if (!payload.invoiceId && (justification ?? "").length < 10) {
    throw new Error(
      "Collega la fattura di acquisto oppure inserisci una motivazione di almeno 10 caratteri per la registrazione manuale autorizzata.",
    );
  }
  assertAssetAccounts(draft, payload);
  // Read before the record is replaced: the old id, creation time, accumulated depreciation and
  // posted years carry over into the new one. Its id also keeps an edited asset from being counted
  // against itself in the invoice check.
  const existing = reading(existingRecord(draft.fixedAssets, scope, payload.id));
  assertWithinInvoice(draft, payload, existing?.id);

  const now = new Date().toISOString();
  // Accumulated depreciation comes from the payload, else from the old record, else it is 0; a
  // payload value of 0 counts as given. The annual share is the plain percentage, 2000 for a cost
  // of 10000 at 20%, while the plan may end with a smaller year. For an existing asset the posted
  // years are handed to the plan, so that changing the cost or the rate respreads just what is
  // still open.
  const asset = putRecord(draft.fixedAssets, {
    id: existing?.id ?? randomUUID(),
    companyId,
    description,
    category: payload.category,
    purchaseDate,
    invoiceId: payload.invoiceId || undefined,
    supplierId: supplier.id,
    supplierName: supplier.denominazione,
    manualRegistrationJustification: payload.invoiceId ? undefined : justification,
    historicalCost: roundMoney(historicalCost),
    depreciationRate,
    accumulatedDepreciation: roundMoney(payload.accumulatedDepreciation ?? existing?.accumulatedDepreciation ?? 0),
    annualShare: roundMoney((historicalCost * depreciationRate) / 100),
    depreciationStartDate,
    assetAccountCode: payload.assetAccountCode,
    depreciationAccountCode: payload.depreciationAccountCode,
    fundAccountCode: payload.fundAccountCode,
    costCenterCode: filledText(payload.costCenterCode),
    projectCode: filledText(payload.projectCode),
    notes: filledText(payload.notes),
    status: payload.status,
    disposedAt: payload.disposedAt || undefined,
    plan: buildDepreciationPlan(
      historicalCost,
      depreciationRate,
      depreciationStartDate,
      existing && postedYears(draft, existing),
    ),
    createdAt: existing?.createdAt ?? now,
    updatedAt: now,
  });
  // Comes after the asset is in the register, because purchaseToBook is given the list of fixed
  // assets as well as the asset itself.
  bookPurchase(draft, scope, asset);
  auditAsset(draft, scope, "accounting.upsertFixedAsset", asset, `Cespite ${description} salvato.`);
  return asset;
}

/** An asset is no cost: what the invoice that bought it put there moves to the account of the asset. */
function bookPurchase(draft: Snapshot, scope: Scope, asset: FixedAsset): void {
  const { date, entries } = purchaseToBook(asset, {
    invoices: reading(draft.invoices),
    movements: reading(draft.movements),
    fixedAssets: reading(draft.fixedAssets),
    accounts: reading(draft.accounts),
  });
  // Nothing to book is a normal outcome, and stopping here keeps a movement without lines out of
  // the journal.
  if (entries.length === 0) return;
  const { id: fixedAssetId, companyId } = asset;
  const description = `Acquisto cespite ${asset.description}`;
  // The asset id on the movement is also what postedYears searches by, which is why that search
  // has to leave purchases out.
  const content = { companyId, fixedAssetId, date, cause: "CESPITE", description, origin: "cespite" } as const;
  const lines = entries.map(debitLine);
  storeMovement(draft, scope, automaticMovement(draft, { ...content, lines }, new Date().toISOString()));
}

/** An invoice may be posted after its assets have been entered. */
export function bookPurchasesOf(draft: Snapshot, scope: Scope, invoiceId: string): void {
  // Assets are matched by invoice id alone and go through the same bookPurchase as on saving, so
  // one with nothing to book is passed over.
  const bought = reading(draft.fixedAssets).filter((asset) => asset.invoiceId === invoiceId);
  for (const asset of bought) bookPurchase(draft, scope, asset);
}

/** One that was never bought leaves the register. */
export function removeAsset(draft: Snapshot, assetId: string | undefined): void {
  // Replaces the list with a filtered one. An undefined id matches no asset and leaves the
  // register complete; movements are not touched here.
  draft.fixedAssets = reading(draft.fixedAssets).filter(({ id }) => id !== assetId);
}

/** The chosen supplier, else that of the invoice which bought the asset. */
function assetSupplier(data: Snapshot, companyId: string, { invoiceId, supplierId }: AssetPayload): Counterparty {
  // The invoice must be a "passiva" one of the same company. A given id that fails either
  // condition is refused below rather than ignored.
  const invoice = reading(data.invoices).find(
    ({ id, cycle, companyId: owner }) => id === invoiceId && cycle === "passiva" && owner === companyId,
  );
  if (invoiceId && !invoice) throw new Error("Seleziona una fattura passiva valida per il cespite.");

  // The || lets an empty supplier id fall through to the invoice, whose customerId holds the other
  // party on purchases too. With neither, the save is refused.
  const supplier = companyCounterparty(data, companyId, supplierId || invoice?.customerId);
  if (!supplier) throw new Error("Il fornitore del cespite e obbligatorio.");
  return supplier;
}

/** Who enters the same asset twice would depreciate it twice. */
function assertWithinInvoice(data: Snapshot, { invoiceId, historicalCost }: AssetPayload, assetId?: string): void {
  const invoice = recordById(reading(data.invoices), invoiceId);
  // The asset being edited is left out, otherwise its old cost would be added to its new one.
  const others = reading(data.fixedAssets).filter(
    (asset) => invoice && asset.invoiceId === invoice.id && asset.id !== assetId,
  );
  // Without a linked invoice, or with no other asset on it, the comparison is skipped; the limit
  // concerns several assets sharing one invoice.
  if (!invoice || others.length === 0) return;
  // For an invoice of 12200 with 8000 already registered, a new cost of 4000 passes (12000) and
  // one of 5000 is refused (13000).
  if (!exceeds(historicalCost + sumMoney(others, (asset) => asset.historicalCost), invoice.totale)) return;
  const names = others.map(({ description }) => description).join(", ");
  throw new Error(
    `La fattura ${documentName(invoice)} ha gia in registro ${names}: con questo cespite si supera il suo totale. Correggi il costo storico o scegli un'altra fattura.`,
  );
}

function assertAssetAccounts(data: Snapshot, payload: AssetPayload): void {
  const known = accountCodes(data.accounts);
  // postDepreciation later books on the depreciation and fund codes as the asset holds them, so an
  // unknown code is stopped while the asset is being saved.
  for (const code of [payload.assetAccountCode, payload.depreciationAccountCode, payload.fundAccountCode]) {
    if (!known.has(code)) throw new Error(`Il conto ${code} non esiste nel piano dei conti.`);
  }
}

/** The years that are in the journal. The plan may have lost some of them, or name other amounts. */
function postedYears(data: Snapshot, { id, plan }: FixedAsset): DepreciationPlanItem[] {
  // Reversed movements no longer count, and the purchase carries the same asset id without being a
  // depreciation. The year is read from the movement's date, so "2024-12-31" stands for 2024.
  const inJournal = reading(data.movements)
    .filter((movement) => movement.fixedAssetId === id && stands(movement) && !isAssetPurchase(movement))
    .map((movement) => ({
      year: Number(movement.date.slice(0, 4)),
      amount: accountingMovementAmount(movement),
      status: "registrata" as const,
      movementId: movement.id,
      postedAt: movement.createdAt,
    }));
  const inPlan = plan.filter(({ status }) => status === "registrata");
  // The map keeps the last item for a year, and the journal comes second, so its amount wins: 2023
  // at 500 in the plan and 450 in the journal gives 450. A posted year found just in the plan is
  // kept.
  return [...new Map([...inPlan, ...inJournal].map((item) => [item.year, item])).values()];
}

/** Posted years keep their amount. The others take equal yearly shares of what is left, the last one all of it. */
export function buildDepreciationPlan(
  historicalCost: number,
  rate: number,
  startDate: string,
  posted: DepreciationPlanItem[] = [],
): DepreciationPlanItem[] {
  const cost = roundMoney(historicalCost);
  // A tiny cost or rate can round to nothing: 0.40 at 1% is 0.004, which becomes 0. The floor of
  // one cent keeps the planned years from being empty.
  const share = Math.max(0.01, roundMoney((cost * rate) / 100));
  // A copy, because the loop adds to the plan while still searching the posted years, and the
  // final sort works in place.
  const plan = [...posted];
  // When the posted years already reach or pass the cost, nothing is left, the loop does not run
  // and the plan consists of them alone.
  let rest = roundMoney(cost - sumMoney(posted, ({ amount }) => amount));
  // A missing start date gives NaN and so the current year. For 1000 at 30% from 2023 the shares
  // are 300, 300, 300 and 100. With 2024 already posted at 250, the remaining 750 becomes 300 in
  // 2023, 300 in 2025 and 150 in 2026.
  for (let year = Number(startDate?.slice(0, 4)) || new Date().getFullYear(); rest > 0; year += 1) {
    if (posted.some((item) => item.year === year)) continue;
    const amount = plan.length < longestPlan - 1 ? Math.min(share, rest) : rest;
    plan.push({ year, amount, status: "pianificata" });
    // Rounding after each subtraction keeps the rest on whole cents, so it ends at exactly 0; a
    // floating-point remainder would add a further year.
    rest = roundMoney(rest - amount);
  }
  return plan.sort(ascending(({ year }) => year));
}

/** Enters one year of an asset's plan into the journal. */
export function postDepreciation(
  draft: Snapshot,
  scope: Scope,
  { assetId, year }: Commands["accounting.postDepreciation"]["payload"],
): AccountingMovement {
  const asset = reachedRecord(draft.fixedAssets, scope, assetId, "Cespite non trovato.");
  const share = asset.plan.find((item) => item.year === year);
  if (!share) throw new Error("Anno non presente nel piano di ammortamento.");
  // A second posting of the same year would add its amount to the accumulated depreciation twice.
  if (share.status === "registrata") throw new Error("La quota di questo anno risulta gia registrata.");
  // A year may be posted as soon as it has begun, although its movement is dated 31 December and
  // can therefore lie ahead of today.
  if (!hasBegun(year)) {
    throw new Error(`Il ${year} non e ancora iniziato: la sua quota di ammortamento si registra da gennaio ${year}.`);
  }

  const now = new Date().toISOString();
  const { companyId, description, depreciationAccountCode, fundAccountCode } = asset;
  const { amount } = share;
  // Both lines take the same amount from the share, which keeps the movement balanced: the cost on
  // the debit side, the fund on the credit side.
  const lines = [
    debitLine({ accountCode: depreciationAccountCode, description: `Ammortamento ${description}`, amount }),
    creditLine({ accountCode: fundAccountCode, description: `Fondo ammortamento ${description}`, amount }),
  ];
  const movement = automaticMovement(
    draft,
    {
      companyId,
      fixedAssetId: asset.id,
      date: `${year}-12-31`,
      cause: "AMMORTAMENTO",
      description: `Quota ammortamento ${year} - ${description}`,
      origin: "cespite",
      lines,
    },
    now,
  );
  // The share is the object inside the asset's plan, so this marks the plan itself. The movement
  // id is the link withdrawDepreciation depends on; without it the year could not be planned
  // again.
  Object.assign(share, { status: "registrata", movementId: movement.id, postedAt: now });
  asset.accumulatedDepreciation = roundMoney(asset.accumulatedDepreciation + amount);
  asset.updatedAt = now;
  auditAsset(draft, scope, "accounting.postDepreciation", asset, `Quota ammortamento ${year} registrata.`);
  return storeMovement(draft, scope, movement);
}

/** The year of a share that was taken back is planned again, beside those that stay posted. */
export function withdrawDepreciation(draft: Snapshot, movement: AccountingMovement): void {
  const asset = recordById(draft.fixedAssets, movement.fixedAssetId);
  // Movements that posted no share, such as a purchase, find nothing here, and the asset stays
  // unchanged.
  const share = asset?.plan.find(({ movementId }) => movementId === movement.id);
  if (!asset || !share) return;
  const { historicalCost, depreciationRate, depreciationStartDate } = asset;
  const posted = reading(asset.plan).filter(
    ({ status, movementId }) => status === "registrata" && movementId !== movement.id,
  );
  // Undoes the addition made by postDepreciation, using the amount held in the plan rather than
  // one computed anew.
  asset.accumulatedDepreciation = roundMoney(asset.accumulatedDepreciation - share.amount);
  // For 1000 at 25% from 2023 with 2023 and 2024 posted, withdrawing 2023 keeps 2024 at 250 and
  // plans 2023, 2025 and 2026 at 250 each.
  asset.plan = buildDepreciationPlan(historicalCost, depreciationRate, depreciationStartDate, posted);
  asset.updatedAt = new Date().toISOString();
}

function auditAsset(draft: Snapshot, scope: Scope, action: string, asset: FixedAsset, message: string): void {
  appendOperationalAudit(draft, scope, action, asset.companyId, "fixedAsset", asset.id, message);
}
