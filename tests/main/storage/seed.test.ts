/*
 * Checks that the starting document is complete, consistent and independent between calls. Its
 * keys must be exactly the shared collection and settings keys, two calls must give equal content
 * in separate objects, and the account codes that the company and the causes name must exist among
 * the accounts.
 */
import { expect, test } from "vitest";
import { createSeedData } from "../../../main/storage/seed";
import { collectionKeys, settingsKeys } from "../../../shared/contracts";

test("a new document has every collection, and shares nothing with the next one", () => {
  const first = createSeedData();
  const second = createSeedData();
  expect(Object.keys(first).sort()).toEqual([...collectionKeys, ...settingsKeys].sort());
  expect(second).toEqual(first);

  for (const key of collectionKeys) {
    for (const [position, record] of first[key].entries()) expect(second[key][position]).not.toBe(record);
  }
  // The loop above compares only whole records; emptying a nested list shows that the arrays
  // inside them are separate too.
  first.roles[0]!.permissionCodes.length = 0;
  expect(second.roles[0]!.permissionCodes).toHaveLength(10);
});

test("the rows of the seed fit together", () => {
  const { accounts, accountingCauses, companies, costCenters, permissions, roles } = createSeedData();
  expect([accounts, accountingCauses, costCenters, permissions, roles].map(({ length }) => length)).toEqual([
    82, 19, 6, 10, 7,
  ]);

  const codes = new Set(accounts.map(({ code }) => code));
  expect(codes.size).toBe(accounts.length);
  const [company] = companies;
  const named = [company!.defaultVatAccount, company!.defaultCustomerAccount, company!.defaultSupplierAccount];
  for (const cause of accountingCauses) named.push(cause.debitAccountCode ?? "", cause.creditAccountCode ?? "");
  // A cause may lack one side, which was pushed as an empty string, so blanks are dropped before
  // the lookup.
  expect(named.filter((code) => code && !codes.has(code))).toEqual([]);

  const granted = new Set(roles.flatMap(({ permissionCodes }) => permissionCodes));
  const listed = permissions.map(({ code }) => code);
  expect([...granted].filter((code) => !listed.includes(code))).toEqual(["cash:manage"]);
});
