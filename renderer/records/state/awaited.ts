/** Data that are to be shown or worked with have not come from the archive yet. */
export class NotLoaded extends Error {
  constructor(readonly field: string) {
    super("Questi dati non sono ancora caricati. Riprova tra qualche istante.");
  }
}

/** Lets a field be read only once it has been set: nobody takes what is still on its way for what is not there. */
export function awaitField(state: object, field: string): void {
  Object.defineProperty(state, field, {
    configurable: true,
    enumerable: false,
    get: () => {
      throw new NotLoaded(field);
    },
    set: (value) => {
      Object.defineProperty(state, field, { value, configurable: true, enumerable: true, writable: true });
    },
  });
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
