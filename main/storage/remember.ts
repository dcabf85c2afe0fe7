import { groupBy } from "../../shared/lists";
import { remembered as rememberedByIdentity } from "../../shared/remember";
import { reading } from "./draft";
import { changedStretch } from "./stretch";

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
  return Object.freeze(group) as Item[];
}

interface Owned {
  companyId?: string;
}

type Groups = Map<string | undefined, Owned[]>;

const grouped = (records: Owned[]): Groups => groupBy(records, ({ companyId }) => companyId);

/** How each collection was last grouped, by the last of its records. */
const lastGroupings = new WeakMap<object, { records: Owned[]; groups: Groups }>();

/** Groups a collection. Only those companies are looked at in which something has changed since the last time. */
const groupByCompany = remembered((records: Owned[]): Groups => {
  const end = records.at(-1);
  if (!end) return new Map();
  const last = lastGroupings.get(end);
  const groups = last ? regrouped(last.records, last.groups, records) : grouped(records);
  if (!last) for (const [companyId, group] of groups) groups.set(companyId, sameGroup(group));
  lastGroupings.set(end, { records, groups });
  return groups;
});

/** The groups of a collection from those of an earlier one, where one run of records has taken the place of another. */
function regrouped(before: Owned[], known: Groups, after: Owned[]): Groups {
  const { start, beforeEnd, afterEnd } = changedStretch(before, after);
  const removed = grouped(before.slice(start, beforeEnd));
  const added = grouped(after.slice(start, afterEnd));
  const groups = new Map(known);
  for (const companyId of new Set([...removed.keys(), ...added.keys()])) {
    const group = known.get(companyId) ?? [];
    const [first, ...others] = removed.get(companyId) ?? [];
    const place = first
      ? group.indexOf(first)
      : before.slice(0, start).filter((record) => record.companyId === companyId).length;
    const next = group.toSpliced(place, first ? 1 + others.length : 0, ...(added.get(companyId) ?? []));
    if (next.length > 0) groups.set(companyId, sameGroup(next));
    else groups.delete(companyId);
  }
  return groups;
}

const none: never[] = [];

/**
 * Finds the records of a company, in stored order, without walking the whole collection again for each company. The list
 * stays the same object while none of these records changes.
 */
export function recordsByCompany<Item extends Owned>(records: Item[]): (companyId: string) => Item[] {
  const groups = groupByCompany(records);
  return (companyId) => (groups.get(companyId) as Item[] | undefined) ?? none;
}

export function recordsOfCompany<Item extends Owned>(records: Item[], companyId: string): Item[] {
  return recordsByCompany(records)(companyId);
}

/** The records under their ids, for whoever looks up many of them. */
export const recordsById = remembered(
  <Item extends { id: string }>(records: Item[]): ReadonlyMap<string | undefined, Item> => {
    const byId = new Map<string | undefined, Item>();
    for (const record of records) byId.set(record.id, record);
    return byId;
  },
);
