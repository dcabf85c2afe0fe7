/** Data that are to be shown or worked with have not come from the archive yet. */
export class NotLoaded extends Error {
  constructor(readonly field: string) {
    super("Questi dati non sono ancora caricati. Riprova tra qualche istante.");
  }
}

/** In the place of data that have not come yet. */
const awaited = Symbol("awaited");

/** The watched fields that have been read since this was last cleared: what is in sight has been drawn from them. */
export const fieldsRead = new Set<string>();

/** What some fields are read as for a while. */
let part: Record<string, unknown> = {};

/** What `read` gives from a part of the archive, where the whole of it is still on its way. */
export function fromPart<Value>(of: object, read: () => Value): Value {
  part = { ...of };
  try {
    return read();
  } finally {
    part = {};
  }
}

/**
 * Notes whenever a field is read, and lets it be read only once its data have come: nobody takes what is still on its way
 * for what is not there.
 */
export function watchField(state: Record<string, unknown>, field: string): void {
  let value = state[field];
  Object.defineProperty(state, field, {
    get: () => {
      fieldsRead.add(field);
      if (field in part) return part[field];
      if (value === awaited) throw new NotLoaded(field);
      return value;
    },
    set: (next) => {
      value = next;
    },
  });
}

export function awaitField(state: object, field: string): void {
  Object.assign(state, { [field]: awaited });
}

/** What `read` gives; nothing while it needs data that have not come yet. */
export function ifLoaded<Value>(read: () => Value): Value | undefined {
  try {
    return read();
  } catch (failure) {
    if (failure instanceof NotLoaded) return undefined;
    throw failure;
  }
}
