import type { CollectionKey, Snapshot } from "../../../shared/contracts";
import { todayUtc } from "../../../shared/dates";
import { remembered } from "../../../shared/remember";
import { reading } from "../../storage/draft";
import type { Reach } from "./company-scope";

const bookCollections = [
  "companies",
  "customers",
  "invoices",
  "accounts",
  "movements",
  "cashLedgerDocuments",
  "costRevenueItems",
  "managementSeries",
  "vatLiquidations",
] as const satisfies CollectionKey[];

/** All that figures of the books are computed from. */
export type Books = Pick<Snapshot, (typeof bookCollections)[number]>;

const place = remembered((..._collections: [object, ...object[]]): { books?: Books } => ({}));

/** The same object for every document with the same books. */
function booksOf(data: Books): Books {
  const [first, ...others] = bookCollections;
  const known = place(data[first], ...others.map((key) => data[key]));
  known.books ??= data;
  return known.books;
}

/**
 * Remembers what a computation gives for the companies that a scope reaches, until something changes in the books. A
 * new day counts as a change: figures may speak of the current month.
 */
export function rememberedFigures<Options extends unknown[], Result>(
  compute: (books: Books, reach: Reach, ...options: Options) => Result,
): (data: Books, reach: Reach, ...options: Options) => Result {
  const known = remembered(
    (books: Books, _today: string, scope: Reach["scope"], companyIds: string, ...options: Options) =>
      compute(books, { scope, companyIds: companyIds.split(",") }, ...options),
  );
  return (data, { scope, companyIds }, ...options) =>
    known(booksOf(reading(data)), todayUtc(), scope, companyIds.join(), ...options);
}
