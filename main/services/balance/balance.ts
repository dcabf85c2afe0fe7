/*
 * Turns a company's journal into the balance of a year, with its indexes, closing steps and regime
 * controls. The movements are added up twice, once from the beginning to the year's end and once
 * for the year alone, and classify makes lines out of the two totals. companyBalance does this for
 * those who want the bare balance and for balanceWithClosings, which also sets the saved closings
 * beside the same years computed again. The results must be on their side before the lines are
 * sorted and the indexes taken, as both read the finished lists.
 */
import type {
  AccountNature,
  BalanceIndex,
  BalanceLine,
  BalanceReport,
  CompanySelection,
  LedgerAccount,
  SavedClosing,
  Scope,
  Snapshot,
} from "../../../shared/contracts";
import { alphabetical } from "../../../shared/lists";
import { roundMoney, sumMoney } from "../../../shared/money";
import { recordsOfCompany } from "../../storage/remember";
import { canAccessCompany, primaryCompanyId, type Reach, scopeForCompanySelection } from "../common/company-scope";
import { type Books, bookCollections, companyFigures } from "../common/figures";
import { type AccountBalances, balancesOf, inferAccountNature, netDebit } from "./account-balances";
import { buildBalanceClosingSteps } from "./closing-steps";
import { buildRegimeControls } from "./regime-controls";

export function calculateBalanceFromMovements(
  data: Snapshot,
  scope: Scope,
  { companyId, year = new Date().getFullYear() }: CompanySelection & { year?: number },
): BalanceReport {
  return balanceWithClosings(data, primaryCompanyId(data, scopeForCompanySelection(data, scope, companyId)), year);
}

const balanceWithClosings = companyFigures(
  [...bookCollections, "balanceReports"],
  (data, companyId, year: number): BalanceReport => {
    const closings = data.balanceReports.flatMap((saved): SavedClosing[] => {
      if (!saved.savedAt) return [];
      // Computed for the closing's own year, not for the one asked for, so that a movement entered
      // late shows up as a change.
      const now = companyBalance(data, companyId, saved.year);
      return [
        {
          year: saved.year,
          savedAt: saved.savedAt,
          result: resultOf(saved),
          resultNow: resultOf(now),
          isChanged: figuresOf(saved) !== figuresOf(now),
        },
      ];
    });
    return { ...companyBalance(data, companyId, year), closings };
  },
);

/** A year that ends at zero has no line of its result. */
export function resultOf({ profitAndLoss }: BalanceReport): number {
  return profitAndLoss.find(({ code }) => code === "RIS")?.amount ?? 0;
}

/** All amounts as one text: accounts may have got other names. */
function figuresOf({ assets, liabilities, profitAndLoss }: BalanceReport): string {
  // The lines come sorted by code from sortBalanceLines, so equal figures give equal text.
  return [assets, liabilities, profitAndLoss]
    .map((lines) => lines.map(({ code, amount }) => `${code} ${amount}`).join())
    .join("/");
}

/** The newest saved closing that the scope reaches, of any year. */
export function getCurrentBalance(
  data: Snapshot,
  scope: Scope,
  { companyId }: CompanySelection,
): BalanceReport | undefined {
  const selected = scopeForCompanySelection(data, scope, companyId);
  // Takes the first match, which is the newest because saveBalanceClosing puts each closing at the
  // head of the list.
  return data.balanceReports.find((report) => canAccessCompany(selected, report.companyId));
}

/** The balance of one company and year from its journal, drafts included: that of the first that the scope reaches. */
export function computeBalanceFromMovements(data: Books, reach: Reach, year: number): BalanceReport {
  return companyBalance(data, primaryCompanyId(data, reach), year);
}

const companyBalance = companyFigures(bookCollections, (data, companyId, year: number): BalanceReport => {
  // Dates are compared as text, which works as long as they are written year first. Earlier years
  // stay in, since asset and liability accounts carry their totals on.
  const movements = recordsOfCompany(data.movements, companyId).filter((movement) => movement.date <= `${year}-12-31`);
  const closing = balancesOf(movements);
  const period = balancesOf(movements.filter((movement) => movement.date.startsWith(`${year}-`)));

  const { assets, liabilities, profitAndLoss, earlierResult, debt, equity } = classify(data.accounts, closing, period);
  // Revenues are positive here and costs negative, so the sum is the result: 1000 and -600 give
  // 400.
  const result = totalOf(profitAndLoss);
  // Puts a profit among the liabilities and a loss, made positive, among the assets, which keeps
  // the two sides equal if the journal is. With 400 in the bank, costs of 600 and revenues of
  // 1000, the assets are 400 and the profit of 400 stands against them. A zero goes to the
  // liabilities and is dropped when they are sorted.
  const onEitherSide = (amount: number, profit: [string, string], loss: [string, string]) => {
    if (amount < 0) assets.push({ code: loss[0], label: loss[1], amount: -amount });
    else liabilities.push({ code: profit[0], label: profit[1], amount });
  };
  onEitherSide(
    earlierResult,
    ["PN-PREG", "Risultati esercizi precedenti"],
    ["PERD-PREG", "Perdite esercizi precedenti"],
  );
  onEitherSide(result, ["PN-RIS", "Risultato economico dell'esercizio"], ["PERDITA", "Perdita dell'esercizio"]);

  return {
    id: `balance-calculated-${companyId}-${year}`,
    companyId,
    year,
    assets: sortBalanceLines(assets),
    liabilities: sortBalanceLines(liabilities),
    profitAndLoss: sortBalanceLines([
      ...profitAndLoss,
      { code: "RIS", label: "Risultato dell'esercizio", amount: result },
    ]),
    indexes: balanceIndexes({
      revenues: totalOf(profitAndLoss.filter((line) => line.nature === "ricavo")),
      result,
      assets: totalOf(assets),
      debt,
      equity: roundMoney(equity + earlierResult + result),
    }),
    closingSteps: buildBalanceClosingSteps(data, companyId, closing, result, year),
    regimeControls: buildRegimeControls(data, companyId, year),
  };
});

const totalOf = (lines: BalanceLine[]) => sumMoney(lines, (line) => line.amount);

/**
 * Keeps the nature at hand for the sum of the revenues; sortBalanceLines takes it off again.
 */
interface ProfitAndLossLine extends BalanceLine {
  nature: AccountNature;
}

/** Puts every account on its side. One that stands against its nature changes sides and says so. */
function classify(accounts: LedgerAccount[], closing: AccountBalances, period: AccountBalances) {
  const assets: BalanceLine[] = [];
  const liabilities: BalanceLine[] = [];
  const profitAndLoss: ProfitAndLossLine[] = [];
  let earlierResult = 0;
  let debt = 0;
  let equity = 0;

  // The year's movements are among those of the closing totals, so these keys cover both.
  for (const code of closing.keys()) {
    const { label, nature } = describeAccount(accounts, code);
    if (nature === "ricavo" || nature === "costo") {
      const ofYear = netDebit(period, code);
      profitAndLoss.push({ code, label, amount: roundMoney(-ofYear), nature });
      // Adds what the account earned before this year. A revenue account at -1500 in all and -1000
      // in the year adds -1000 + 1500 = 500.
      earlierResult = roundMoney(earlierResult + ofYear - netDebit(closing, code));
      continue;
    }
    const amount = netDebit(closing, code);
    // An asset account at zero stays among the assets; other accounts need a real debit to come
    // here. A bank account at -200 goes on to the liabilities as 200.
    if (nature === "attivo" ? amount >= 0 : amount > 0) {
      assets.push({ code, label: nature === "attivo" ? label : `${label} (saldo dare)`, amount });
      continue;
    }
    liabilities.push({ code, label: nature === "attivo" ? `${label} (saldo avere)` : label, amount: -amount });
    // Whatever is on this side and is not equity counts as debt, an overdrawn asset account
    // included.
    if (nature === "patrimonio") equity = roundMoney(equity - amount);
    else debt = roundMoney(debt - amount);
  }
  return { assets, liabilities, profitAndLoss, earlierResult, debt, equity };
}

/**
 * An account missing from the chart still gets a line, with a label made of its code and a nature
 * taken from the first digit. An empty description is replaced too.
 */
function describeAccount(accounts: LedgerAccount[], code: string): { label: string; nature: AccountNature } {
  const account = accounts.find((candidate) => candidate.code === code);
  return {
    label: account?.description || `Conto ${code}`,
    nature: account?.nature ?? inferAccountNature(code),
  };
}

/**
 * Where the divisor is zero, or equity is not positive, the index is 0, which then means that
 * there is no ratio to show. A debt of 300 on an equity of 150 gives 2.
 */
function balanceIndexes(figures: {
  revenues: number;
  result: number;
  assets: number;
  debt: number;
  equity: number;
}): BalanceIndex[] {
  const { revenues, result, assets, debt, equity } = figures;
  const index = (code: BalanceIndex["code"], label: string, value: number, unit: BalanceIndex["unit"]) => ({
    code,
    label,
    value: roundMoney(value),
    unit,
  });
  return [
    index("ROS", "Risultato su ricavi", revenues === 0 ? 0 : (result / revenues) * 100, "%"),
    index("ROI", "Risultato su totale attivo", assets === 0 ? 0 : (result / assets) * 100, "%"),
    index("DEBT/EQ", "Debiti su patrimonio netto", equity <= 0 ? 0 : debt / equity, "x"),
    index("CCN", "Attivo meno debiti operativi", assets - debt, "EUR"),
  ];
}

/** Drops what is nothing and sorts the rest by code; the results come after the accounts. */
function sortBalanceLines(lines: BalanceLine[]): BalanceLine[] {
  // Amounts are rounded to cents, so the limit drops zeros and keeps a single cent.
  return lines
    .filter((line) => Math.abs(line.amount) > 0.004)
    .map(({ code, label, amount }) => ({ code, label, amount }))
    .sort(alphabetical(({ code }) => code));
}
