/*
 * Gathers the benches into one list, whose order is the one a caller meets when walking through
 * it; a new bench has to be added here to be included.
 */
import { answers } from "./answers";
import { anySize } from "./any-size";
import { assistant } from "./assistant";
import { books } from "./books";
import { changePackage } from "./change-package";
import { documents } from "./documents";
import { editInvoice } from "./edit-invoice";
import type { Benchmark } from "./measure";
import { page } from "./page";
import { storage } from "./storage";
import { studio } from "./studio";

export const benchmarks: Benchmark[] = [
  editInvoice,
  books,
  studio,
  changePackage,
  documents,
  page,
  storage,
  anySize,
  assistant,
  answers,
];
