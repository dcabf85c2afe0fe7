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

const groupByCompany = remembered(<Item extends { companyId?: string }>(records: Item[]) =>
  groupBy(records, ({ companyId }) => companyId),
);

/** The records of one company, in stored order, without walking the whole collection again for each company. */
export function recordsOfCompany<Item extends { companyId?: string }>(records: Item[], companyId: string): Item[] {
  return groupByCompany(records).get(companyId) ?? [];
}

/** The records under their ids, for whoever looks up many of them. */
export const recordsById = remembered(
  <Item extends { id: string }>(records: Item[]): ReadonlyMap<string | undefined, Item> =>
    new Map(records.map((record) => [record.id, record])),
);
