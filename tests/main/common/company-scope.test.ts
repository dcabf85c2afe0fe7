/*
 * Checks which records scopedByCompany lets through for a reach: a company reach also needs the
 * company to exist in the snapshot, while a platform reach filters nothing.
 */
import { expect, test } from "vitest";
import { canAccessCompany, type Reach, scopedByCompany } from "../../../main/services/common/company-scope";
import { books } from "../../support/books";

test("a list holds the records of the companies that are there and in reach; what has none is the platform's", () => {
  const records = ["alfa", "beta", "gone", undefined].map((companyId) => ({ companyId }));
  const seen = (reach: Reach) => scopedByCompany(books(), records, reach).map(({ companyId }) => companyId);

  expect(seen({ scope: "platform", companyIds: [] })).toEqual(["alfa", "beta", "gone", undefined]);
  expect(seen({ scope: "company", companyIds: ["beta", "gone"] })).toEqual(["beta"]);
  expect(seen({ scope: "company", companyIds: ["alfa", "beta"] })).toEqual(["alfa", "beta"]);
  expect(seen({ scope: "company", companyIds: [] })).toEqual([]);
  // No snapshot is passed here, so the reach alone decides, even for a company that is not there.
  expect(canAccessCompany({ scope: "company", companyIds: ["gone"] }, "gone")).toBe(true);
});
