// What a question asks for, once it is read. Nothing behind the reader sees the text: whatever can be asked is said here,
// and one executor runs it over rows of one shape.

/** What is looked at. Several kinds are added up; "result" is sales less purchases. */
export const rowKinds = [
  "sales",
  "purchases",
  "taxes",
  "collections",
  "payments",
  "result",
  "money",
  "work",
  "requests",
  "companies",
  "parties",
  "reminders",
  "assets",
  "journal",
] as const;
export type RowKind = (typeof rowKinds)[number];

/**
 * "missing" is what proves a payment, a paper that the firm waits for, or what isn't in a register; of sales, purchases and
 * collections with a group whoever has none then. "inTime" and "delayed" are told by the days, paid or not.
 */
export const rowStates = [
  "open",
  "late",
  "paid",
  /** Something was paid of what is still open. */
  "inPart",
  "inTime",
  "delayed",
  "draft",
  "unsent",
  "sent",
  "refused",
  "unposted",
  "posted",
  "done",
  /** A client's paper that nobody of the firm has looked at yet. */
  "toCheck",
  "missing",
] as const;
export type RowState = (typeof rowStates)[number];

/** What tells the rows of one source apart; a row may be of several kinds. */
export const kinds = [
  ...(["invoice", "creditNote", "debitNote", "receipt"] as const),
  /** "f24" is whatever is paid with that form, "duty" what is only to be handed in. */
  ...(["f24", "duty", "iva", "ritenute", "inps", "inail", "irpef", "ires", "irap", "tributi_locali"] as const),
  ...(["lipe", "cu", "iva_annuale", "redditi", "770", "bilancio"] as const),
  ...(["closure", "card"] as const),
  ...(["bank", "cash"] as const),
  ...(["customer", "supplier"] as const),
  ...(["revenue", "cost"] as const),
  ...(["dipendenti", "mensile", "trimestrale", "ordinaria", "semplificata", "forfettario"] as const),
] as const;
export type Kind = (typeof kinds)[number];

/** What is the same with those from whom one buys as with those to whom one sells. */
export const otherSide: Partial<Record<RowKind, RowKind>> = {
  ...{ sales: "purchases", purchases: "sales", collections: "payments", payments: "collections" },
};

/** The money that moves for what is billed. */
export const movedFor: Partial<Record<RowKind, RowKind>> = { sales: "collections", purchases: "payments" };

/** What money moves for. */
export const billedFor: Partial<Record<RowKind, RowKind>> = { collections: "sales", payments: "purchases" };

/** The money that moves for all of it; nothing where some of it isn't billed. */
export function movedForAll(rows: readonly RowKind[]): RowKind[] | undefined {
  const moved = rows.flatMap((kind) => movedFor[kind] ?? []);
  return moved.length === rows.length ? moved : undefined;
}

/** The taxes on what was earned. */
export const incomeTaxes: Kind[] = ["irpef", "ires", "irap"];

/** "La ritenuta sulla parcella di marzo" is on what was billed then, whenever that was paid: what such a tax is for. */
export const billedFee = "parcella";

/** "Entro il 30" has no beginning: it is empty, as the end of "da marzo in poi" is. */
export interface Period {
  from: string;
  to: string;
}

/** Which rows count. A condition binds only the rows that know it: a bank balance has no customer. */
export interface QueryFilter {
  party?: string[];
  /** "Senza il comune". */
  without?: string[];
  company?: string[];
  document?: string[];
  /** Words of which one stands in an account's name, a line's text or a supplier's name: "luce", "energia". */
  matter?: string[];
  /** What each of several things was called: the other words mean the same. */
  things?: string[];
  /** "Senza l'affitto": what is left out, thing by thing, and what else each is called. */
  except?: string[][];
  kind?: Kind[];
  /** "La seconda rata" of a tax that was paid in parts. */
  instalment?: number;
}

/** Whom and what an answer has named, and how it stands: "e adesso che faccio?" */
export interface Named extends QueryFilter {
  state?: string[];
  /** The months that were ranked, as YYYY-MM. */
  month?: string[];
  /** The first and the last day of the only time that a tax was told for. */
  period?: string[];
  /** The first and the last day of the time that a ranking was made over, whether it was said or not. */
  within?: string[];
  /** The day on which what was told falls due: "e dopo?" */
  due?: string;
}

export const asks = ["amount", "number", "whether", "when", "why", "average", "overview"] as const;
export const rowValues = ["vat", "credit", "lateCost", "days", "withheld", "share"] as const;
export const groups = ["party", "company", "day", "week", "month", "quarter", "year", "account"] as const;

export interface Query {
  rows: RowKind[];
  only?: QueryFilter;
  state?: RowState;
  /**
   * By the rows' own date, by the day on which they fall due, or by the period that a tax is owed for. "Standing" is what
   * was open on the evening of a day that is past: all until then. "Billed" is the day of the invoice that a payment is for.
   */
  time?: { periods: Period[]; by: "own" | "due" | "taxPeriod" | "standing" | "billed" };
  atLeast?: { amount?: number; days?: number };
  atMost?: { amount?: number; days?: number };
  /** What comes first in the answer; the rest is told beside it. An overview tells how somebody or a company stands. */
  ask: (typeof asks)[number] | RowField[];
  /** Another amount than the usual one of the rows; "withheld" is what a customer has kept back for the State, "share" a part of all. */
  value?: (typeof rowValues)[number];
  /** Asked why the money of a document isn't its total: the amounts that are held against each other, if any are. */
  amounts?: number[];
  /** The day on which what is late would be paid; else today. */
  paidOn?: string;
  /** "Nient'altro?", "oltre all'affitto di novembre": what this one finds is left out. */
  apart?: Query;
  /** "Chi non deve niente?", "chi è in regola?" Whoever has none of these. */
  isOfOthers?: true;
  /** "È in regola?" is asked of no sales: an overview has what is late alone. */
  isOfOrder?: true;
  /** "Lì dentro c'è anche ottobre?" Whether it is a part of what this one finds. */
  within?: Query;
  /** By how many days it would be late: "con 20 giorni di ritardo". */
  daysLate?: number;
  per?: (typeof groups)[number];
  /**
   * "Il cliente con più fatture" is the first by their number. "Gli ultimi cinque incassi", "i primi tre clienti": how many
   * of them. "E il terzo?": how many come before him.
   */
  first?: {
    which: "most" | "least" | "next" | "last";
    of: "amount" | "number" | "days" | "date";
    count?: number;
    after?: number;
  };
  /** A time that nobody has said is only a guess: "le spese sono aumentate?" */
  against?: { time: Period; isGuess?: boolean } | { limit: number };
}

/** Groups that are times; all others are of somebody or something. */
export const times: ReadonlySet<Query["per"]> = new Set(["day", "week", "month", "quarter", "year"] as const);

/** All that there is, whenever it was. */
export const ever: NonNullable<Query["time"]> = { periods: [{ from: "", to: "" }], by: "own" };

export function isEver(time: Query["time"]): boolean {
  return time?.periods.some(({ from, to }) => from === "" && to === "") === true;
}

/** Somebody has to do something about these. */
export const toBeSolved: ReadonlySet<RowState | undefined> = new Set(["late", "refused", "draft", "unsent"] as const);

/** One thing that can be counted, added up or named, whatever it is. */
export interface Row {
  rows: RowKind;
  id: string;
  /** The invoice that a payment or a reminder is for. */
  documentId?: string;
  /** As the screens call it: "Fattura 12/2026". */
  title: string;
  companyId: string;
  partyId?: string;
  partyName?: string;
  /** What it is for: the names of its accounts and the texts of its lines. */
  matter: string[];
  kind: Kind[];
  date?: string;
  /** Of a payment: the day of its invoice. */
  billedOn?: string;
  dueDate?: string;
  /** Of an advance: when the rest of its tax falls due. */
  restDue?: string;
  /** The last day on which an invoice that isn't sent yet, or was refused, reaches the exchange system in time. */
  sendBy?: string;
  paidDate?: string;
  taxPeriod?: Period;
  net: number;
  total: number;
  /** What is still to be paid of it. Without an amount it is open all the same: then it is unknown. */
  left?: number;
  /** Of a tax: wages or the rest of its month add to it. */
  isMinimum?: true;
  /** A credit note that names no invoice is taken off what its party owes; on the note itself below zero. */
  setOff?: { title: string; date: string; amount: number }[];
  /** The day on which so much was left, if it isn't today. */
  leftOn?: string;
  /** What was paid of a tax so far. */
  paid?: number;
  /** When that was, if on one day alone, while some of it is still open. */
  partPaidOn?: string;
  /** Of a tax: each payment, with the day by which it was to be made. */
  payments?: Row[];
  /** Which part of a tax a payment was, if its form says so. */
  instalment?: number;
  /** Of VAT: what was paid of it as an advance, and what is still to be paid so. */
  paidAhead?: number;
  /** What would be left of it with the invoices that have still to be sent; below zero a credit. */
  leftWithUnsent?: number;
  states: RowState[];
  /** Added up only where its state is asked for: nobody owes a draft, nor the VAT of a month that hasn't ended. */
  isApart?: boolean;
  /** Of a tax: perhaps nothing is owed, as of INAIL without staff. Only whoever asks for that very tax hears of it. */
  isDoubtful?: true;
  /** Of an invoice: what its customer keeps back for the State. */
  withheld?: number;
  /** Of a tax: the small amounts of earlier periods that have waited for it. */
  waited?: Row[];
  /** Of such an amount: the tax with which it is paid. */
  paidWith?: string;
  /** Of what is withheld from suppliers: the payments to them. */
  fees?: Row[];
  /** Of VAT: no document of its period is there, neither sold nor bought. */
  isEmpty?: true;
  /** Of VAT: what its period leaves for the next one. */
  credit?: number;
  /** Why it stands as it does: the reason of a refusal. */
  reason?: string;
  fields?: Partial<Record<RowField, string>>;
  /** What it is made of, where that goes onto several accounts. */
  parts?: RowPart[];
  /** How many of its instalments are paid, where nothing is paid of the next one. */
  duesPaid?: number;
  /** Its instalments, where it has several: each falls due by itself. */
  dues?: Pick<Row, "id" | "dueDate" | "left" | "states">[];
}

export interface RowPart {
  account: string;
  matter: string[];
  net: number;
  total: number;
}

/** What is told of a company, a customer or a supplier as it stands in the registers. */
export const rowFields = [
  "pec",
  "email",
  "phone",
  "address",
  "vatNumber",
  "taxCode",
  "sdiCode",
  "iban",
  "ateco",
  "regime",
  "vatRhythm",
  "account",
  "party",
  "number",
  /** What a document was for. */
  "purpose",
  "date",
  /** Of whatever falls due. */
  "dueDate",
] as const;
export type RowField = (typeof rowFields)[number];
