/*
 * Checks whether a balance can be drawn from a company's journal and whether a closing has been
 * saved for the year that is due. The three tests are independent, so one run can report an
 * unbalanced journal, lines outside the chart and a missing closing together.
 */
import type { AccountingMovement, BalanceReport, LedgerAccount } from "../../../shared/contracts";
import { formatEuro } from "../../../shared/format";
import { differs } from "../../../shared/money";
import { journalSides } from "../accounting/journal";
import { accountCodes } from "../common/accounts";
import { bookedCodes } from "../common/figures";
import type { Check, Finding } from "./check";

/** How many lines are on accounts that the chart doesn't have. */
function linesOffChart(accounts: LedgerAccount[], movements: AccountingMovement[]): number {
  const chart = accountCodes(accounts);
  // The distinct codes are compared first, so the lines are walked only when some code is unknown.
  // The result counts lines, not accounts: two lines on one missing account make 2.
  const unknown = new Set([...bookedCodes(movements)].filter((code) => !chart.has(code)));
  if (unknown.size === 0) return 0;
  return movements.flatMap(({ lines }) => lines).filter(({ accountCode }) => unknown.has(accountCode)).length;
}

/** The year before, until its closing is saved; then the present one. A year without movements has none. */
function yearToClose(movements: AccountingMovement[], closings: BalanceReport[]): number | undefined {
  const thisYear = new Date().getFullYear();
  // The order of the two years sets the priority. If it is 2025 and both years have movements,
  // 2024 is returned until its closing is saved, then 2025, and undefined after that. A movement
  // without a date belongs to no year.
  return [thisYear - 1, thisYear].find(
    (year) => movements.some(({ date }) => date?.startsWith(`${year}-`)) && !closings.some((one) => one.year === year),
  );
}

/** Whether the journal yields a balance, and the year has one saved. */
export const checkBalance: Check = ({ accounts, movements, balanceReports }, company) => {
  const entity = { entityType: "balance", entityId: company.id } as const;
  const findings: Finding[] = [];
  // Totals of the whole journal, so two movements that are off by 10 in opposite directions cancel
  // out here.
  const { debit, credit } = journalSides(movements);
  const unknown = linesOffChart(accounts, movements);
  if (differs(debit, credit)) {
    findings.push({
      severity: "critical",
      title: "Bilancio non producibile",
      detail: `Totale movimenti Dare ${formatEuro(debit)}, Avere ${formatEuro(credit)}.`,
      impact: "Lo stato patrimoniale non puo quadrare.",
      action: "Correggi la prima nota prima di chiudere il bilancio.",
      ...entity,
    });
  }
  if (unknown > 0) {
    findings.push({
      severity: "critical",
      title: "Movimenti fuori piano dei conti",
      detail: `${unknown} righe usano conti non presenti.`,
      impact: "Schemi di bilancio e indici non sono affidabili.",
      action: "Completa il piano dei conti o riclassifica le righe.",
      ...entity,
    });
  }
  const year = yearToClose(movements, balanceReports);
  // Undefined when neither year has movements that await a closing.
  if (year) {
    findings.push({
      severity: "warning",
      title: `Chiusura bilancio non salvata: ${year}`,
      detail: `Il bilancio ${year} e calcolabile dai movimenti ma non risulta un report di chiusura salvato.`,
      impact: "Manca il pacchetto di chiusura storico.",
      action: "Genera e salva il pacchetto bilancio del periodo.",
      ...entity,
    });
  }
  return findings;
};
