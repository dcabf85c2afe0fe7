/*
 * Changes a list of records at random three hundred times and, after each change, compares the
 * lists per company and their ordered join with what plain filtering and sorting give. One `join`
 * serves the whole run, so anything it carried over wrongly from an earlier call would show.
 */
import { expect, test } from "vitest";
import { Random } from "../../../bench/random";
import { orderedJoin } from "../../../main/services/common/ordered-join";
import { recordsOfCompany } from "../../../main/storage/remember";
import { ascending } from "../../../shared/lists";

test("lists of many companies, brought up to date, are what they would be if they were made anew", () => {
  const random = new Random();
  const companies = ["a", "b", "c", "d", "e", "f", "g"];
  const newRecord = () => ({ id: random.id(), companyId: random.pick(companies), day: random.integer(1, 9) });
  const order = ascending<ReturnType<typeof newRecord>>(({ day }) => day);
  const join = orderedJoin(order);
  let records = Array.from({ length: 60 }, newRecord);
  let kept = 0;

  for (let step = 0; step < 300; step += 1) {
    const before = companies.map((companyId) => recordsOfCompany(records, companyId));
    const place = random.chance(0.3) ? 0 : random.integer(0, records.length);
    const added = Array.from({ length: random.integer(0, 2) }, newRecord);
    records = records.toSpliced(place, random.integer(0, 2), ...added);

    const groups = companies.map((companyId) => recordsOfCompany(records, companyId));
    expect(groups).toEqual(companies.map((companyId) => records.filter((record) => record.companyId === companyId)));
    // `sort` is stable, so records of the same day must come out by company first and then in list
    // order.
    expect(join(groups)).toEqual(groups.flat().sort(order));
    // Identity counts here, not equality: of 300 × 7 = 2,100 comparisons, more than 1,200 must
    // find the very same array.
    kept += groups.filter((group, company) => group === before[company]).length;
  }
  // Few companies have changed at each step, and the others' figures still hold.
  expect(kept).toBeGreaterThan(300 * 4);
});
