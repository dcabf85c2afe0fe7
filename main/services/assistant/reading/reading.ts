import type { Company, Counterparty, LedgerAccount } from "../../../../shared/contracts";
import type { Guess } from "./classifier";
import type { AskedClients } from "./clients";
import type { Conditions, Pick } from "./conditions";
import type { AskedPeriod } from "./periods";
import type { AskedTime } from "./times";

/** What a question means: its topic and what narrows it down. Every answer takes from here whom and when it is about. */
export interface Reading extends Conditions {
  /** As it was asked. */
  text: string;
  /** The question before it, without which it says too little. */
  goesOnFrom?: string;
  /** The question before it. */
  before?: Reading;
  /** The invoice that it was answered with, by its id. */
  shown?: string;
  /** Who is left out, as in "tutti tranne Rossi", and what was told before "e gli altri?", an invoice by its id. */
  besides?: { invoice?: string; parties?: Counterparty[] };
  /**
   * Who was the answer, or which month, all customers and suppliers whom it named, and the period of the VAT that is to be
   * paid.
   */
  told?: {
    companies: Company[];
    parties: Counterparty[];
    named: Counterparty[];
    time?: AskedTime;
    arisenIn?: AskedPeriod;
  };
  /** What it says by itself, where the question before has added to it. */
  itself?: Reading;
  /** In small letters, with marks for names, times and numbers. */
  plain: string;
  /** The entry of the catalogue that it asks for; none when that isn't certain. */
  topic?: string;
  /** What it may be about, the likeliest first. */
  guesses: Guess[];
  /** Whether the entry is only likely: who hears the answer is told so. */
  isDoubtful?: boolean;
  /** How something is done, or what it means; an order is something that the user has to do himself. */
  asks: "data" | "how" | "meaning" | "order";
  /** Clients of the firm, or the user's own company. */
  companies: Company[];
  /** Where each client of the firm is asked about, or those of whom something is true. */
  clients?: AskedClients;
  /** Customers and suppliers; several may share a name. */
  parties: Counterparty[];
  /** What stands where a name stands, and is nobody's. */
  unknown: string[];
  /** Costs and revenues by what they are for. */
  accounts: LedgerAccount[];
  /** Whether what they are for is left out: "tolto l'affitto". */
  isWithout?: boolean;
  pick?: Pick;
  /** A month without its year is the last one that has begun. */
  time?: AskedTime;
  /** The same for what falls due: the next one. */
  dueTime?: AskedTime;
  /** By which date a document belongs to that time. */
  by: "issue" | "due";
}
