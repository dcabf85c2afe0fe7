import { groupBy } from "../../shared/lists";
import { remembered as rememberedByIdentity } from "../../shared/remember";
import { reading } from "./draft";

/** Remembers a computation by its inputs. Inside a change a draft counts as what it holds at that moment. */
export function remembered<Inputs extends [object, ...unknown[]], Result>(
  compute: (...inputs: Inputs) => Result,
): (...inputs: Inputs) => Result {
  const known = rememberedByIdentity(compute);
  return (...given) => known(...(given.map(reading) as Inputs));
}

/** The list that a company's records were last grouped in, by the last of them: new records come at the head. */
const lastGroups = new WeakMap<object, unknown[]>();

/** A group in which nothing has changed stays the same list, so that what was computed from it stays remembered. */
function sameGroup<Item extends object>(group: Item[]): Item[] {
  const end = group.at(-1)!;
  const last = lastGroups.get(end);
  if (last?.length === group.length && group.every((record, place) => record === last[place])) return last as Item[];
  lastGroups.set(end, group);
  return group;
}

const groupByCompany = remembered(<Item extends { companyId?: string }>(records: Item[]) => {
  const groups = groupBy(records, ({ companyId }) => companyId);
  for (const [companyId, group] of groups) groups.set(companyId, sameGroup(group));
  return groups;
});

const none: never[] = [];

/**
 * The records of one company, in stored order, without walking the whole collection again for each company. The list
 * stays the same object while none of these records changes.
 */
export function recordsOfCompany<Item extends { companyId?: string }>(records: Item[], companyId: string): Item[] {
  return groupByCompany(records).get(companyId) ?? none;
}

/** The records under their ids, for whoever looks up many of them. */
export const recordsById = remembered(
  <Item extends { id: string }>(records: Item[]): ReadonlyMap<string | undefined, Item> =>
    new Map(records.map((record) => [record.id, record])),
);
