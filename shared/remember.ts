class Remembered<Result> {
  result?: { value: Result };
  private byObject?: WeakMap<object, Remembered<Result>>;
  private byValue?: Map<unknown, Remembered<Result>>;

  after(input: unknown): Remembered<Result> {
    if (isObject(input)) {
      this.byObject ??= new WeakMap();
      return next(this.byObject, input);
    }
    this.byValue ??= new Map();
    return next(this.byValue, input);
  }
}

function next<Input, Result>(
  places: { get(input: Input): Remembered<Result> | undefined; set(input: Input, place: Remembered<Result>): unknown },
  input: Input,
): Remembered<Result> {
  let place = places.get(input);
  if (!place) {
    place = new Remembered();
    places.set(input, place);
  }
  return place;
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
