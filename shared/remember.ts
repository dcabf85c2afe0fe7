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
 * Remembers what a pure computation gave for the same inputs, compared by identity. Collections never change in place:
 * one that is still the same object still gives the same figures, and once it is replaced they are forgotten with it.
 * The first input is an object, or nothing would ever be forgotten.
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
