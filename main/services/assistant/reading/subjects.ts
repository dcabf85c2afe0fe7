import type { RowKind, RowState } from "../query";
import type { Said } from "./lexicon";
import { customerMark, supplierMark } from "./whom";

// What a question is about, by its words: who pays whom, and how far it is.

/** What people ask of their data, as the examples call it, and the rows that tell it. */
export const subjects = {
  sold: { rows: ["sales"] },
  "owed-to-us": { rows: ["sales"], state: "open" },
  received: { rows: ["collections"] },
  bought: { rows: ["purchases"] },
  "owed-by-us": { rows: ["purchases"], state: "open" },
  paid: { rows: ["payments"] },
  "all-open": { rows: ["sales", "purchases"], state: "open" },
  "in-and-out": { rows: ["collections", "payments"] },
  due: { rows: ["purchases", "taxes"], state: "open" },
  taxes: { rows: ["taxes"] },
  "late-cost": { rows: ["taxes"], state: "late" },
  limit: { rows: ["collections"] },
  result: { rows: ["result"] },
  standing: { rows: ["result"] },
  money: { rows: ["money"] },
  "bank-lines": { rows: ["money"], state: "unposted" },
  drafts: { rows: ["sales"], state: "draft" },
  unsent: { rows: ["sales"], state: "unsent" },
  sent: { rows: ["sales"], state: "sent" },
  refused: { rows: ["sales"], state: "refused" },
  unposted: { rows: ["sales", "purchases"], state: "unposted" },
  registers: { rows: ["parties"] },
  requests: { rows: ["requests"], state: "open" },
  work: { rows: ["work"], state: "open" },
  reminders: { rows: ["reminders"] },
  assets: { rows: ["assets"] },
  journal: { rows: ["journal"] },
} satisfies Record<string, { rows: RowKind[]; state?: RowState }>;

export type Subject = keyof typeof subjects;

/** Of what a thing can be asked for: "quanto ho speso di farina", but not "quanto ho in banca di farina". */
export const ofThings: ReadonlySet<Subject> = new Set([
  ...(["sold", "owed-to-us", "received", "bought", "owed-by-us", "paid", "all-open", "due", "taxes"] as const),
  ...(["assets", "requests", "work", "unposted", "journal"] as const),
]);

/** The meanings of a text and how many words say each: more words are surer. */
export type Signals = ReadonlyMap<string, number>;

export function signalsOf(phrases: readonly Said[]): Signals {
  const signals = new Map<string, number>();
  for (const { from, to, meanings } of phrases) {
    for (const { part, value } of meanings) {
      const name = part ? `${part}=${value}` : value;
      signals.set(name, Math.max(signals.get(name) ?? 0, to - from));
    }
  }
  return signals;
}

type Side = "in" | "out";
const dealings = ["in-owed", "in-moved", "in-billed", "out-owed", "out-moved", "out-billed"] as const;
const byDealing: Record<(typeof dealings)[number], Subject> = {
  "in-billed": "sold",
  "in-owed": "owed-to-us",
  "in-moved": "received",
  "out-billed": "bought",
  "out-owed": "owed-by-us",
  "out-moved": "paid",
};

/** Told by verbs alone: "ho pagato", "mi deve". */
export function isOfDealing(subject: Subject): boolean {
  return Object.values(byDealing).includes(subject);
}

/** What tells the same of a question: whatever is asked, and where it is whether somebody has paid, or why. */
const toldAlike: readonly (readonly Subject[])[] = [
  ["bought", "paid"],
  ["standing", "result"],
];
const judgedAlike: readonly (readonly Subject[])[] = [
  ["owed-to-us", "received", "all-open"],
  ["owed-by-us", "paid", "all-open", "due"],
  ["taxes", "due"],
];

export function areAlike(one: Subject, other: Subject, isJudged: boolean): boolean {
  const pairs = isJudged ? [...toldAlike, ...judgedAlike] : toldAlike;
  return pairs.some((those) => those.includes(one) && those.includes(other));
}

/** What is said beside these words is about them, whatever money does: the first that is there counts. */
const ownWords: [string, Subject][] = [
  ["late-cost", "late-cost"],
  ["hand-over", "requests"],
  ["reminded", "reminders"],
  ["asset", "assets"],
  ["bank-line", "bank-lines"],
  ["limit", "limit"],
  ["draft", "drafts"],
  ["refused", "refused"],
  ["unposted", "unposted"],
];

/** What companies are told apart by. */
const companyKinds = ["mensile", "trimestrale", "ordinaria", "semplificata", "forfettario"];

export function subjectOf(words: readonly string[], signals: Signals): Subject | undefined {
  const has = (...names: string[]) => names.some((name) => signals.has(name));
  const hasPart = (part: string) => [...signals.keys()].some((name) => name.startsWith(`${part}=`));
  if (has("field=account")) return "bought";
  if (has("field=party")) return "sold";
  if (hasPart("field")) return "registers";
  if (!has("invoice", "limit", "tax") && companyKinds.some((kind) => has(`kind=${kind}`))) return "registers";
  const own = ownWords.find(([name]) => has(name));
  if (own) return own[1];
  const isOfInvoice = has("invoice");
  if (has("paper") && has("asked") && !isOfInvoice) return "requests";
  if (has("unsent")) return "unsent";
  if (has("closing")) return "work";
  if (has("sent")) return "sent";
  if (has("journal")) return "journal";
  if (has("money")) return "money";
  const side: Side | undefined =
    words.includes(supplierMark) || has("suppliers")
      ? "out"
      : words.includes(customerMark) || has("clients")
        ? "in"
        : undefined;
  if (has("tax")) return has("suppliers") ? "due" : "taxes";
  if (has("result")) return "result";
  if (has("credit") && !side) return "taxes";
  const said = dealings.filter((name) => has(name)).sort((one, other) => signals.get(other)! - signals.get(one)!);
  if (has("standing") && said.length === 0) return "standing";
  if (has("both-sides") || (has("in-owed") && has("out-owed") && !side && words.includes("e"))) return "all-open";
  if (!side && !isOfInvoice && has("pay-all", "deadline", "falls")) return "due";
  const dealing = said.find((name) => !side || name.startsWith(side)) ?? said[0];
  const isOpen = has("open", "late", "deadline", "falls");
  if (dealing) {
    const [of, stage] = dealing.split("-") as [Side, string];
    const reached = stage === "billed" && isOpen && isOfInvoice ? "owed" : stage;
    return byDealing[`${side ?? of}-${reached}` as keyof typeof byDealing];
  }
  if (isOfInvoice && !side && has("late")) return "all-open";
  if (isOfInvoice || side) {
    return byDealing[`${side ?? "in"}-${isOpen ? "owed" : "billed"}`];
  }
  if (has("late")) return "owed-to-us";
  if (has("per=month", "per=day") && hasPart("first")) return "sold";
  return has("to-do") ? "work" : undefined;
}
