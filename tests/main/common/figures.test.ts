/*
 * Checks that figures are remembered from one snapshot to the next and made anew only for the
 * company whose data has changed. The first test counts the runs of a small figure of its own; the
 * second watches whether balance and issues come back as the same objects. In both, data is
 * replaced by the result of a change, so the expectations build on one another and cannot be
 * reordered.
 */
import { expect, test } from "vitest";
import { computeBalanceFromMovements } from "../../../main/services/balance/balance";
import { companyIssues } from "../../../main/services/checks/report";
import { onlyCompany } from "../../../main/services/common/company-scope";
import { companyFigures } from "../../../main/services/common/figures";
import { applyChange } from "../../../main/storage/changes";
import type { LedgerAccount, MovementLine } from "../../../shared/contracts";
import { books, invoice } from "../../support/books";

test("figures of a company are made anew for what it reads, not for what changes in another", () => {
  const runs: string[] = [];
  // The list names the collections the figure reads, and the callback gets them cut down to the
  // company. For "none" both are empty: an empty array prints as nothing, which gives " 0".
  const turnover = companyFigures(["companies", "invoices"], ({ companies, invoices }, companyId, cycle: string) => {
    runs.push(companyId);
    return `${companies.map(({ ragioneSociale }) => ragioneSociale)} ${invoices.filter((one) => one.cycle === cycle).length}`;
  });
  let data = books({ invoices: [invoice(), invoice({ id: "f2", companyId: "beta" })] });
  const both = () => ["alfa", "beta", "none"].map((companyId) => turnover(data, companyId, "attiva"));
  const after = (change: (draft: typeof data) => unknown) => {
    // Emptied in place, as the callback pushes to this same array. What is returned is that array
    // too, so it has to be looked at before the next call.
    runs.length = 0;
    data = applyChange(data, change).next;
    return [both(), runs];
  };

  expect(after(() => {})).toEqual([
    ["Alfa Srl 1", "Beta Snc 1", " 0"],
    ["alfa", "beta", "none"],
  ]);
  expect(after((draft) => draft.invoices.unshift(invoice({ id: "f3", companyId: "beta" })))).toEqual([
    ["Alfa Srl 1", "Beta Snc 2", " 0"],
    ["beta"],
  ]);
  expect(after((draft) => Object.assign(draft.companies[0]!, { ragioneSociale: "Alfa Spa" }))[1]).toEqual(["alfa"]);
  // Movements are not among the collections the figure reads, so nothing runs.
  expect(after((draft) => draft.movements.pop())[1]).toEqual([]);
  // The cycle is part of what an answer is remembered by; otherwise this would give the 1 kept for
  // "attiva".
  expect(turnover(data, "alfa", "passiva")).toBe("Alfa Spa 0");

  // A draft must not get the remembered answer either: its invoices have just been removed, so 0
  // and not 1.
  const inside = applyChange(data, (draft) => {
    draft.invoices.splice(0);
    return turnover(draft, "alfa", "attiva");
  });
  expect(inside.result).toBe("Alfa Spa 0");
});

test("an account that is new in the chart concerns the companies that have booked on it or chosen it, no others", () => {
  const lines = [
    { accountCode: "620.099", debit: 80, credit: 0 },
    { accountCode: "100.001", debit: 0, credit: 80 },
  ] as MovementLine[];
  const movement = { id: "m1", companyId: "alfa", date: "2026-03-10", description: "Canone", lines };
  const start = books({ movements: [movement] });
  // Alfa has booked on 620.099 and Beta chooses 260.099, neither of them in the chart yet.
  let data = applyChange(start, ({ companies }) => {
    companies[1]!.defaultVatAccount = "260.099";
  }).next;
  const figuresOf = (companyId: string) => ({
    balance: computeBalanceFromMovements(data, onlyCompany(companyId), 2026),
    issues: companyIssues(data, companyId),
  });
  const costsOfAlfa = () => figuresOf("alfa").balance.profitAndLoss[0];
  const unknownAccounts = () =>
    ["alfa", "beta"].map(
      (id) => figuresOf(id).issues.filter(({ detail }) => /\.099|conti non presenti/.test(detail)).length,
    );
  /** Whose figures are others than before. */
  const concernedBy = (change: (accounts: LedgerAccount[]) => unknown) => {
    const before = ["alfa", "beta"].map(figuresOf);
    data = applyChange(data, ({ accounts }) => void change(accounts)).next;
    return ["alfa", "beta"].filter((id, place) => {
      const { balance, issues } = figuresOf(id);
      // Compared by identity: a remembered result is the same object, while one made anew counts
      // as changed even with equal content.
      return balance !== before[place]!.balance || issues !== before[place]!.issues;
    });
  };
  const adds = (code: string) => (accounts: LedgerAccount[]) =>
    accounts.unshift({ id: code, code, description: "Noleggi", nature: "costo", section: "dare" });

  expect([costsOfAlfa()?.label, unknownAccounts()]).toEqual(["Conto 620.099", [2, 1]]);
  expect(concernedBy(adds("620.098"))).toEqual([]);
  expect(concernedBy(adds("620.099"))).toEqual(["alfa"]);
  expect([costsOfAlfa()?.label, unknownAccounts()]).toEqual(["Noleggi", [0, 1]]);
  // adds puts accounts at the front, so the newest is 620.099 here, the one Alfa has booked on.
  expect(concernedBy(([newest]) => Object.assign(newest!, { description: "Noleggio auto" }))).toEqual(["alfa"]);
  expect(costsOfAlfa()?.label).toBe("Noleggio auto");
  expect(concernedBy(adds("260.099"))).toEqual(["beta"]);
  expect(unknownAccounts()).toEqual([0, 0]);
});
