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
 * forgotten with it. The first input is an object, or nothing would ever be forgotten.
 */
export function remembered<Inputs extends [object, ...unknown[]], Result>(
  compute: (...inputs: Inputs) => Result,
): (...inputs: Inputs) => Result {
  const start = new Remembered<Result>();
  return (...inputs) => {
    const place = inputs.reduce<Remembered<Result>>((step, input) => step.after(input), start);
    place.result ??= { value: compute(...inputs) };
    return place.result.value;
  };
}

const groupByCompany = remembered((records: { companyId?: string }[]) => {
  const groups = new Map<string | undefined, { companyId?: string }[]>();
  for (const record of records) {
    const group = groups.get(record.companyId);
    if (group) group.push(record);
    else groups.set(record.companyId, [record]);
  }
  return groups;
});

/** The records of one company, in stored order, without walking the whole collection again for each company. */
export function recordsOfCompany<Item extends { companyId?: string }>(records: Item[], companyId: string): Item[] {
  return (groupByCompany(reading(records)).get(companyId) ?? []) as Item[];
}
