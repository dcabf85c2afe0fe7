/*
 * Times the accounting figures of one company, and the dashboard of all of them, on data that
 * looks freshly changed. Each work gets a new snapshot from the same change function and is
 * reported as a median. A plain pass over the archive comes first, as a yardstick for the others.
 */
import { accountLedger } from "../main/services/accounting/ledger-export";
import { computeBalanceFromMovements } from "../main/services/balance/balance";
import type { Reach } from "../main/services/common/company-scope";
import { calculateDashboardFromData } from "../main/services/dashboard/dashboard";
import { computeVatRegisters } from "../main/services/vat/registers";
import type { Snapshot } from "../shared/contracts";
import { groupBy } from "../shared/lists";
import { type Benchmark, medianTime } from "./measure";

type Work = (data: Snapshot) => unknown;

/** Figures as the page asks for them after a change: nothing that was computed before it still holds. */
export const books: Benchmark = {
  name: "Contabilità di un'azienda, dopo una modifica",
  async run(archive) {
    // Records that were read from a file are quicker to walk than those that a generator has put together.
    const data: Snapshot = JSON.parse(JSON.stringify(archive));
    const companyId = data.companies[0]!.id;
    const company: Reach = { scope: "company", companyIds: [companyId] };
    const everyone: Reach = { scope: "platform", companyIds: [] };
    const accountCode = busiestAccount(data, companyId);
    const works: [label: string, work: Work][] = [
      ["un passaggio sull'archivio, per confronto", onePass],
      ["dati del cruscotto", (changed) => calculateDashboardFromData(changed, company)],
      ["bilancio dell'anno", (changed) => computeBalanceFromMovements(changed, company, 2026)],
      ["registri IVA di un mese", (changed) => registersOfMonth(changed, company)],
      [`mastrino del conto ${accountCode}`, (changed) => accountLedger(changed, companyId, { accountCode })],
      ["cruscotto di tutte le 100 aziende", (changed) => calculateDashboardFromData(changed, everyone)],
    ];
    // Makes a new snapshot with new lists of invoices and movements, while the records inside stay
    // the same objects. Results remembered for the earlier snapshot or for those two lists
    // therefore do not apply.
    const change = () => ({ ...data, invoices: [...data.invoices], movements: [...data.movements] });
    const figures = [];
    for (const [label, work] of works) figures.push({ label, value: await medianTime(change, work) });
    return figures;
  },
};

function onePass({ invoices, movements }: Snapshot): number {
  return [...invoices, ...movements].filter(({ companyId }) => companyId === "").length;
}

/**
 * The month is picked out after the registers have been computed for the whole reach, so the time
 * covers all of them.
 */
function registersOfMonth(data: Snapshot, reach: Reach) {
  return computeVatRegisters(data, reach).filter(({ date }) => date.startsWith("2026-03"));
}

/**
 * The account with the most journal lines, which makes the ledger as long as it can be for this
 * company. On a tie the first one found wins; a company without lines would make reduce throw, as
 * it has no initial value.
 */
function busiestAccount({ movements }: Snapshot, companyId: string): string {
  const lines = movements.filter((movement) => movement.companyId === companyId).flatMap((movement) => movement.lines);
  const accounts = [...groupBy(lines, ({ accountCode }) => accountCode)];
  return accounts.reduce((busiest, account) => (account[1].length > busiest[1].length ? account : busiest))[0];
}
