import { expect, test } from "vitest";
import { describeList, rebuildList } from "../../shared/list-changes";

const [a, b, c, d] = ["a", "b", "c", "d"].map((id) => ({ id }));
const old = [a, b, c];

test.each([
  ["nothing", old, 0],
  ["a record at the head", [d, a, b, c], 1],
  ["a changed record", [a, { id: "b" }, c], 1],
  ["a removed record", [a, c], 0],
  ["another order", [c, b, a], 0],
  ["one record twice", [a, a, b], 0],
  ["everything", [d, { id: "e" }], 2],
  ["an emptied list", [], 0],
])("%s", (_, list, added) => {
  const change = JSON.parse(JSON.stringify(describeList(old, list)));
  expect(change.added).toHaveLength(added);
  expect(rebuildList(old, change)).toEqual(list);
});

test("a list in which nothing has changed is still the same list", () => {
  expect(rebuildList(old, describeList(old, [...old]))).toBe(old);
  expect(rebuildList([], describeList([], []))).toEqual([]);
});
