/*
 * Draws up the checklist of a year's closing: documents, VAT, fixed assets, accruals, inventory
 * and result. buildBalanceClosingSteps first narrows the company's records to the year, then hands
 * each step what it needs; the steps share no state and change nothing. The account totals it
 * receives are the exception, as they also hold the earlier years. Within a step the cases are
 * tried from the most pressing down, and the first that fits gives the status and the text.
 */
import { accounts } from "../../../shared/accounts";
import { canPostInvoiceAccounting, invoiceAccountingSign } from "../../../shared/amounts";
import { isFlatRate } from "../../../shared/companies";
import type {
  AccountingMovement,
  BalanceClosingStep,
  CashLedgerDocument,
  DepreciationPlanItem,
  FixedAsset,
  Invoice,
  ManagementItem,
} from "../../../shared/contracts";
import { isAssetAccount, isAssetPurchase, purchaseToBook } from "../../../shared/fixed-assets";
import { formatEuro } from "../../../shared/format";
import { documentName } from "../../../shared/invoices";
import { cents, differs, roundMoney, sumMoney } from "../../../shared/money";
import { standing } from "../../../shared/reversal";
import { counted } from "../../../shared/text";
import { isOfVatPeriod, vatLeft } from "../../../shared/vat";
import { recordById } from "../../storage/draft";
import { recordsOfCompany } from "../../storage/remember";
import { judgedDocuments } from "../cash/risk";
import { latestActivityMonth } from "../common/activity";
import { onlyCompany } from "../common/company-scope";
import type { Books } from "../common/figures";
import { companyVatPeriods } from "../taxes/periods";
import { computeVatRegisters } from "../vat/registers";
import { type AccountBalances, netDebit } from "./account-balances";

/** What is still to be done or looked at before a year's balance can be trusted. */
export function buildBalanceClosingSteps(
  data: Books,
  companyId: string,
  balances: AccountBalances,
  result: number,
  year: number,
): BalanceClosingStep[] {
  const ofYear = (date: string) => date.startsWith(`${year}-`);
  const invoices = recordsOfCompany(data.invoices, companyId).filter((invoice) => ofYear(invoice.issueDate));
  const documents = judgedDocuments(data, companyId).filter((document) => ofYear(document.date));
  const movements = standing(recordsOfCompany(data.movements, companyId)).filter((movement) => ofYear(movement.date));
  const items = recordsOfCompany(data.costRevenueItems, companyId).filter((item) => ofYear(item.date));
  const registers = computeVatRegisters(data, onlyCompany(companyId));
  const entries = registers.filter((entry) => ofYear(entry.date)).length;

  // The month given to the VAT step comes from records already narrowed to the year, so it is
  // undefined when the year has neither invoices nor items.
  return [
    documentsStep(invoices, documents),
    vatStep(data, companyId, balances, year, latestActivityMonth(invoices, items)),
    assetsStep(documents, movements, leftInCosts(data, companyId, invoices), sharesOf(data, companyId, year)),
    accrualsStep(movements),
    inventoryStep(items),
    resultStep(result, entries, movements.length),
  ];
}

function documentsStep(invoices: Invoice[], documents: CashLedgerDocument[]): BalanceClosingStep {
  const unposted = invoices.filter(canPostInvoiceAccounting);
  const cases = documents.filter(({ professionalControls }) => professionalControls?.length);
  // Each invoice counts with its own accounting sign, so those of opposite sign offset each other.
  // The amount covers what is still unposted and is 0 once all is posted.
  const amount = sumMoney(unposted, (invoice) => invoice.totale * invoiceAccountingSign(invoice));
  const step = { id: "closing-documents", category: "documenti", title: "Documenti registrati", amount };
  // Unposted invoices come before the professional cases, which stay unmentioned until these are
  // done.
  if (unposted.length > 0) {
    return {
      ...step,
      status: "blocked",
      detail: `${counted(unposted.length, "fattura puo ancora essere registrata", "fatture possono ancora essere registrate")} in contabilita.`,
      action: "Registra le fatture prima della chiusura.",
    };
  }
  return {
    ...step,
    status: cases.length > 0 ? "warning" : "ok",
    detail:
      cases.length > 0
        ? `${counted(cases.length, "documento di prima nota ha", "documenti di prima nota hanno")} casi professionali da validare.`
        : "Fatture registrabili e prima nota ordinaria risultano allineate.",
    action: "Conserva il pacchetto documentale.",
  };
}

function vatStep(
  data: Books,
  companyId: string,
  balances: AccountBalances,
  year: number,
  latestMonth: string | undefined,
): BalanceClosingStep {
  const company = recordById(data.companies, companyId);
  // A company may choose an account of its own for VAT after some was booked on the usual one.
  const { outputVat, inputVat, vatToLiquidate, splitPaymentVat } = accounts;
  const ownVat = company?.defaultVatAccount || outputVat;
  // A set, because the company's own account is often the usual one and would otherwise be added
  // twice.
  const vatAccounts = new Set([outputVat, ownVat, inputVat, vatToLiquidate, splitPaymentVat]);
  // The sign is turned so that VAT owed is positive. 220 in credit on output VAT and 100 in debit
  // on input VAT give -220 + 100 = -120, hence 120.
  const amount = roundMoney(-sumMoney([...vatAccounts], (account) => netDebit(balances, account)));
  const step = { id: "closing-vat", category: "iva", title: "IVA e liquidazioni", amount };
  // Earlier years stay in, so a period left unpaid back then still counts as open in this one.
  const vatPeriods = companyVatPeriods(data, companyId).filter(({ period }) => period <= `${year}-12`);
  const open = vatPeriods.filter(({ toPay }) => toPay > 0);
  const toPay = sumMoney(open, (vatPeriod) => vatPeriod.toPay);
  // The regime on the last day of the year decides for the whole step.
  if (isFlatRate(company, `${year}-12-31`)) {
    // What was paid in excess for one month pays for no other.
    const isOwed = toPay > 0;
    return {
      ...step,
      status: isOwed ? "warning" : "ok",
      detail: `Regime forfettario: liquidazione IVA ordinaria non prevista, salvo casi particolari.${isOwed ? ` IVA ancora da versare ${formatEuro(toPay)}.` : ""}`,
      action: isOwed ? "Versa con F24 l'IVA degli acquisti integrati." : "Verifica solo operazioni fuori regime.",
    };
  }
  // Needs a closed liquidation of this year that covers the latest month with activity; one for an
  // earlier month alone is not enough.
  const isLiquidated =
    company !== undefined &&
    latestMonth !== undefined &&
    data.vatLiquidations.some(
      (liquidation) =>
        liquidation.status === "chiusa" &&
        liquidation.period.startsWith(`${year}-`) &&
        isOfVatPeriod(company, liquidation, latestMonth),
    );
  // What the periods leave to pay or in credit, for comparison with the accounts. With no activity
  // in the year it is the accounts' own amount, so no difference is reported.
  const left = latestMonth ? vatLeft({ toPay, remainingCredit: vatPeriods.at(-1)?.remainingCredit ?? 0 }) : amount;
  const asLiquidated = differs(left, amount) ? ` Saldo delle liquidazioni ${formatEuro(left)}.` : "";
  // The last period may wait for its day once its liquidation is closed; those before it don't.
  const isLate = latestMonth !== undefined && open.some(({ period }) => period < latestMonth);
  // Late periods warn even when the accounts are at zero. Otherwise a balance of at least one cent
  // warns as long as the latest month is not liquidated.
  return {
    ...step,
    status: isLate || (cents(amount) !== 0 && !isLiquidated) ? "warning" : "ok",
    detail: `Saldo IVA contabile stimato ${formatEuro(amount)}${latestMonth ? ` sul periodo ${latestMonth}` : ""}.${asLiquidated}`,
    action: "Chiudi liquidazioni e collega F24 prima del bilancio.",
  };
}

/** The purchases that are, or look like, fixed assets, and are still posted to a cost. */
function leftInCosts(data: Books, companyId: string, invoices: Invoice[]): Invoice[] {
  const assets = recordsOfCompany(data.fixedAssets, companyId);
  const withAsset = new Set(assets.map(({ invoiceId }) => invoiceId));
  // Only posted purchases can sit in a cost. One is a candidate if an asset was entered from it or
  // if one of its lines names an asset account.
  const purchases = invoices.filter(
    ({ id, cycle, accountingMovementId, lines }) =>
      cycle === "passiva" &&
      accountingMovementId &&
      (withAsset.has(id) || lines.some(({ accountCode }) => isAssetAccount(accountCode))),
  );
  if (purchases.length === 0) return [];
  const postings = new Set(purchases.map(({ accountingMovementId }) => accountingMovementId));
  // purchaseToBook gets to see just these movements: the postings of the candidates and the later
  // transfers to asset accounts. Any further kind that it comes to need must be let through here.
  const movements = recordsOfCompany(data.movements, companyId).filter(
    (movement) => postings.has(movement.id) || isAssetPurchase(movement),
  );
  return purchases.filter(({ id, accountingMovementId }) => {
    const own = assets.filter(({ invoiceId }) => invoiceId === id);
    const books = { ...data, invoices: purchases, fixedAssets: assets, movements };
    // With assets entered, the purchase is still in costs if at least one of them has entries left
    // to book.
    if (own.length > 0) return own.some((asset) => purchaseToBook(asset, books).entries.length > 0);
    const posting = recordById(movements, accountingMovementId);
    // With no asset entered, the posting itself decides: it must have no line on an asset account.
    // If the posting is not found, the purchase is left out.
    return posting && !posting.lines.some(({ accountCode }) => isAssetAccount(accountCode));
  });
}

/** What the year's invoices have put on the accounts of fixed assets, at once or when the asset was entered. */
function boughtByInvoice(movements: AccountingMovement[]): number {
  const lines = movements
    .filter((movement) => movement.invoiceId || isAssetPurchase(movement))
    .flatMap((movement) => movement.lines.filter(({ accountCode }) => isAssetAccount(accountCode)));
  // Credits are taken off, so a purchase of 1000 and a credit of 200 on the same kind of account
  // leave 800.
  return sumMoney(lines, ({ debit, credit }) => debit - credit);
}

/**
 * The plan item doesn't name its asset, and the step's text has to.
 */
type YearlyShare = DepreciationPlanItem & Pick<FixedAsset, "description">;

/** The depreciation of a year, whenever its assets were bought. */
function sharesOf({ fixedAssets }: Books, companyId: string, year: number): YearlyShare[] {
  // A share already posted counts whatever became of the asset; one that is not posted counts only
  // while the asset is active.
  return recordsOfCompany(fixedAssets, companyId).flatMap(({ description, status, plan }) =>
    plan
      .filter((share) => share.year === year && (share.status === "registrata" || status === "attivo"))
      .map((share) => ({ ...share, description })),
  );
}

function assetsStep(
  documents: CashLedgerDocument[],
  movements: AccountingMovement[],
  inCosts: Invoice[],
  shares: YearlyShare[],
): BalanceClosingStep {
  // Purchases of the year alone, from cash documents that carry an asset and from invoices. It can
  // be 0 while older assets still have shares to post, which is why the cases below look at both.
  const amount = roundMoney(
    sumMoney(documents, (document) => (document.asset ? document.amount : 0)) + boughtByInvoice(movements),
  );
  // Judged by the words of the movements, not by their accounts: a depreciation entry whose cause
  // and description lack this stem goes unnoticed.
  const depreciated = movementsMention(movements, /ammort/i);
  const step = { id: "closing-assets", category: "ammortamenti", title: "Cespiti e ammortamenti", amount };
  if (inCosts.length > 0) {
    const names = inCosts.map((invoice) => `${documentName(invoice)} ${invoice.supplierName ?? ""}`.trim());
    return {
      ...step,
      status: "warning",
      detail: `Cespiti ancora registrati tra i costi: ${counted(names.length, "fattura", "fatture")} (${names.join(", ")}).`,
      action: "Registra il cespite dalla fattura, oppure apri la sua scheda e sposta il costo sul conto del cespite.",
    };
  }
  const unposted = shares.filter(({ status }) => status === "pianificata");
  // Names the shares to post when nothing was bought or when some depreciation is already in the
  // books. With 5000 bought, a share planned and no depreciation mentioned, the last case gives
  // its general warning instead.
  if (unposted.length > 0 && (amount <= 0 || depreciated)) {
    const total = formatEuro(sumMoney(unposted, (share) => share.amount));
    const names = unposted.map(({ description }) => description).join(", ");
    return {
      ...step,
      status: "warning",
      detail: `${counted(unposted.length, "quota di ammortamento da registrare", "quote di ammortamento da registrare")} per ${total} (${names}).`,
      action: "Registra la quota dell'anno dalla scheda del cespite.",
    };
  }
  // No share is still planned at this point, as the case above would have caught it.
  if (amount <= 0 && shares.length > 0) {
    return {
      ...step,
      status: "ok",
      detail: `Ammortamenti dell'anno registrati per ${formatEuro(sumMoney(shares, (share) => share.amount))}.`,
      action: "Aggiorna se vengono acquistati beni pluriennali.",
    };
  }
  if (amount <= 0) {
    return {
      ...step,
      status: "ok",
      detail: "Nessun cespite caricato in prima nota.",
      action: "Aggiorna se vengono acquistati beni pluriennali.",
    };
  }
  // Here something was bought in the year, and the mention of depreciation alone decides the
  // status.
  return {
    ...step,
    status: depreciated ? "ok" : "warning",
    detail: `Cespiti caricati per ${formatEuro(amount)}${
      depreciated ? " con evidenza ammortamenti." : " senza ammortamenti rilevati."
    }`,
    action: "Completa registro cespiti, fondo ammortamento e quota annua.",
  };
}

/**
 * Searches the texts of the year's movements for the usual words. A year without movements is ok,
 * since there is nothing that could have to be split between years.
 */
function accrualsStep(movements: AccountingMovement[]): BalanceClosingStep {
  const found = movementsMention(movements, /ratei|rateo|riscont/i);
  return {
    id: "closing-accruals",
    category: "ratei_risconti",
    title: "Ratei e risconti",
    status: found || movements.length === 0 ? "ok" : "warning",
    detail: found
      ? "Sono presenti scritture o descrizioni di ratei/risconti."
      : "Non risultano ratei o risconti espliciti nel periodo.",
    action: "Verifica canoni, assicurazioni, interessi e costi/ricavi a cavallo d'anno.",
  };
}

function inventoryStep(items: ManagementItem[]): BalanceClosingStep {
  // Looks at the management items and not at the journal. Unlike the accruals, a year without
  // items does warn, as goods in stock may have been forgotten.
  const found = items.some((item) => /rimanenz|magazzino|inventario/i.test(`${item.category} ${item.description}`));
  return {
    id: "closing-inventory",
    category: "rimanenze",
    title: "Rimanenze e magazzino",
    status: found ? "ok" : "warning",
    detail: found
      ? "Sono presenti evidenze gestionali di rimanenze/magazzino."
      : "Nessuna voce rimanenze/inventario rilevata.",
    action: "Se l'azienda ha merci o lavori in corso, inserisci rimanenze finali prima della chiusura.",
  };
}

/**
 * A loss warns and a result of zero is ok. The two counts serve the text and have no part in the
 * status.
 */
function resultStep(result: number, entries: number, movements: number): BalanceClosingStep {
  return {
    id: "closing-result",
    category: "risultato",
    title: "Risultato dell'esercizio",
    status: result < 0 ? "warning" : "ok",
    detail: `Risultato economico calcolato ${formatEuro(result)} su ${counted(entries, "riga", "righe")} IVA e ${counted(movements, "movimento", "movimenti")}.`,
    amount: result,
    action:
      result < 0
        ? "Analizza margini, costi e perdite prima di approvare il bilancio."
        : "Salva il pacchetto bilancio quando i controlli sono chiusi.",
  };
}

function movementsMention(movements: AccountingMovement[], words: RegExp): boolean {
  // The expression must not have the g flag: test would then resume from its last match and could
  // miss a movement.
  return movements.some((movement) => words.test(`${movement.cause} ${movement.description}`));
}
