import { groupBy } from "../../../shared/lists";
import { reading } from "../../storage/draft";

class Remembered<Result> {
  result?: { value: Result };
  private readonly byObject = new WeakMap<object, Remembered<Result>>();
  private readonly byValue = new Map<unknown, Remembered<Result>>();

  after(input: unknown): Remembered<Result> {
    const known = isObject(input) ? this.byObject.get(input) : this.byValue.get(input);
    if (known) return known;
    const next = new Remembered<Result>();
    if (isObject(input)) this.byObject.set(input, next);
    else this.byValue.set(input, next);
    return next;
  }
}

function isObject(input: unknown): input is object {
  return typeof input === "object" && input !== null;
}

/**
 * Remembers what a pure computation gave for the same inputs, compared by identity. The document never changes in
 * place: a collection that is still the same object still gives the same figures, and once it is replaced they are
 * forgotten with it. The first input is an object, or nothing would ever be forgotten. Inside a change a draft counts as
 * what it holds at that moment.
 */
export function remembered<Inputs extends [object, ...unknown[]], Result>(
  compute: (...inputs: Inputs) => Result,
): (...inputs: Inputs) => Result {
  const start = new Remembered<Result>();
  return (...given) => {
    const inputs = given.map(reading) as Inputs;
    const place = inputs.reduce<Remembered<Result>>((step, input) => step.after(input), start);
    place.result ??= { value: compute(...inputs) };
    return place.result.value;
  };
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
