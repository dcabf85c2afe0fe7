import { expect, test } from "vitest";
import { companyFigures } from "../../../main/services/common/figures";
import { applyChange } from "../../../main/storage/changes";
import { books, invoice } from "../../support/books";

test("figures of a company are made anew for what it reads, not for what changes in another", () => {
  const runs: string[] = [];
  const turnover = companyFigures(["companies", "invoices"], ({ companies, invoices }, companyId, cycle: string) => {
    runs.push(companyId);
    return `${companies.map(({ ragioneSociale }) => ragioneSociale)} ${invoices.filter((one) => one.cycle === cycle).length}`;
  });
  let data = books({ invoices: [invoice(), invoice({ id: "f2", companyId: "beta" })] });
  const both = () => ["alfa", "beta", "none"].map((companyId) => turnover(data, companyId, "attiva"));
  const after = (change: (draft: typeof data) => unknown) => {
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
  expect(after((draft) => draft.movements.pop())[1]).toEqual([]);
  expect(turnover(data, "alfa", "passiva")).toBe("Alfa Spa 0");

  const inside = applyChange(data, (draft) => {
    draft.invoices.splice(0);
    return turnover(draft, "alfa", "attiva");
  });
  expect(inside.result).toBe("Alfa Spa 0");
});
