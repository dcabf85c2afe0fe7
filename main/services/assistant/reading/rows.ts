import type { Query } from "../query";

// Which rows a question is about: a table, read from the top.

/** What is known of a question: the meanings of its words, who pays whom, and how far it is. */
export type Signs = ReadonlySet<string>;

export type Choice = Pick<Query, "rows" | "state" | "value">;

const both: Query["rows"] = ["sales", "purchases"];
const due: Query["rows"] = ["purchases", "taxes"];

/** Signs that must all be there; "!": not this one, "|": one of them, "+": it may be said, too. */
export const table: readonly (readonly [signs: string, choice: Choice])[] = [
  // Words that are about one thing, whatever else is said.
  ["next-number", { rows: ["sales"] }],
  ["limit !invoice !if +way", { rows: ["collections"] }],
  ["field=account", { rows: ["purchases"] }],
  ["field=party in moved", { rows: ["collections"] }],
  ["field=party out moved", { rows: ["payments"] }],
  ["field=party out", { rows: ["purchases"] }],
  ["field=party", { rows: ["sales"] }],
  ["field", { rows: ["parties"] }],
  ["costs if give !customer", { rows: ["taxes"], state: "late", value: "lateCost" }],
  ["late-cost +if", { rows: ["taxes"], state: "late", value: "lateCost" }],
  ["reminder", { rows: ["reminders"] }],
  ["asset", { rows: ["assets"] }],
  ["company-kind !invoice !tax", { rows: ["companies"] }],
  ["draft", { rows: ["sales"], state: "draft" }],
  ["refused", { rows: ["sales"], state: "refused" }],
  ["post whether done !takings !payments", { rows: both, state: "posted" }],
  ["post pending|whether !takings !payments +paper", { rows: both, state: "unposted" }],
  ["balanced +journal", { rows: ["journal"], state: "done" }],
  ["journal", { rows: ["journal"] }],
  ["closing whether|way !result !loss", { rows: ["work"], state: "done" }],
  ["closing !result !loss", { rows: ["work"], state: "open" }],
  ["todo !document !money !invoice !tax !deadline !paper !result", { rows: ["work"], state: "open" }],
  ["register whether|per=party arrive|send|hand done", { rows: ["requests"], state: "done" }],
  ["register arrive|want|send|open", { rows: ["requests"], state: "open" }],
  ["paper exchange pending", { rows: ["sales"], state: "unsent" }],
  ["paper !kind=f24 !exchange whether|per=party arrive|send|hand done", { rows: ["requests"], state: "done" }],
  ["paper !kind=f24", { rows: ["requests"], state: "open" }],
  ["want suppliers|supplier !paper", { rows: ["purchases"], state: "open" }],
  ["arrive money-word whether done", { rows: ["sales"], state: "paid" }],
  ["arrive|want money-word", { rows: ["sales"], state: "open" }],
  ["send to-me|adviser !invoice", { rows: ["requests"], state: "open" }],
  ["want !invoice !money", { rows: ["requests"], state: "open" }],
  ["send pending !tax", { rows: ["sales"], state: "unsent" }],
  ["send !out !tax", { rows: ["sales"], state: "sent" }],
  ["arrive invoice !customer !clients !whether", { rows: ["purchases"] }],
  ["exchange open", { rows: ["sales"], state: "unsent" }],
  ["exchange", { rows: ["sales"], state: "sent" }],
  ["outcome company invoice !customer", { rows: ["purchases"] }],
  ["outcome !out !paper", { rows: ["sales"], state: "sent" }],
  ["arrive in !payments !money-word !takings", { rows: ["sales"], state: "sent" }],

  // What there is, and what it is needed for.
  ["if give left !customer !tax", { rows: ["money", ...due], state: "open" }],
  ["bank|enough tax +way +if", { rows: ["money", "taxes"], state: "open" }],
  ["bank in moved !if !enough", { rows: ["collections"] }],
  ["bank out moved !if !enough !suppliers", { rows: ["payments"] }],
  ["bank in if give|get|credits|takings", { rows: ["money", "sales"], state: "open" }],
  ["bank in open", { rows: ["sales"], state: "open" }],
  ["bank|enough out suppliers|supplier +way +if", { rows: ["money", "purchases"], state: "open" }],
  ["bank|enough out give|debts +way +if", { rows: ["money", ...due], state: "open" }],
  ["enough +bank", { rows: ["money", ...due], state: "open" }],
  ["bank", { rows: ["money"] }],

  ["withheld !me !owe !way", { rows: ["collections"], value: "withheld" }],
  ["kind=ritenute suffered", { rows: ["collections"], value: "withheld" }],
  ["kind=ritenute to-me !owe !give !me !open !late !way", { rows: ["collections"], value: "withheld" }],
  ["advance moved !customer !to-me !invoice", { rows: ["taxes"], state: "paid" }],
  ["advance !customer !to-me !invoice", { rows: ["taxes"], state: "open" }],
  ["vat-credit !invoice !sales", { rows: ["taxes"], value: "credit" }],
  ["tax suppliers", { rows: due, state: "open" }],
  ["tax|duty late moved !customer !supplier !to-me", { rows: ["taxes"], state: "delayed" }],
  ["tax in-time", { rows: ["taxes"], state: "inTime" }],
  ["tax late", { rows: ["taxes"], state: "late" }],
  ["tax get", { rows: ["sales"], value: "vat" }],
  ["tax moved", { rows: ["taxes"], state: "paid" }],
  ["tax buy", { rows: ["taxes"], state: "paid" }],
  ["tax open|give|owing", { rows: ["taxes"], state: "open" }],
  ["tax sales", { rows: ["sales"], value: "vat" }],
  ["tax costs", { rows: ["purchases"], value: "vat" }],
  ["kind=iva invoice|bills", { rows: both, value: "vat" }],
  ["tax", { rows: ["taxes"] }],
  ["duty moved !to-me !customer !supplier !suppliers", { rows: ["taxes"], state: "paid" }],
  ["duty !to-me !customer !supplier !suppliers !thing", { rows: ["taxes"], state: "open" }],
  ["earn clients|per=party !firm", { rows: ["sales"] }],
  ["wanted party", { rows: ["purchases"], state: "open" }],
  ["result|loss", { rows: ["result"] }],

  // Who pays whom, and how far it is.
  ["takings|get costs|payments", { rows: ["collections", "payments"] }],
  ["credits debts", { rows: both, state: "open" }],
  ["or get give", { rows: both, state: "open" }],
  ["in of=days moved|average", { rows: ["collections"], value: "days" }],
  ["out of=days moved|average", { rows: ["payments"], value: "days" }],
  ["out of=days habit first", { rows: ["payments"], value: "days" }],
  ["of=days habit first", { rows: ["collections"], value: "days" }],
  ["in of=days first", { rows: ["sales"], state: "late" }],
  ["out of=days first", { rows: ["purchases"], state: "late" }],
  ["in late moved per=party|ask=why", { rows: ["collections"], state: "late" }],
  ["in late moved", { rows: ["sales"], state: "delayed" }],
  ["out late moved", { rows: ["purchases"], state: "delayed" }],
  ["late moved", { rows: both, state: "delayed" }],
  ["in in-time", { rows: ["sales"], state: "inTime" }],
  ["out in-time", { rows: ["purchases"], state: "inTime" }],
  ["in-time", { rows: both, state: "inTime" }],
  ["in late", { rows: ["sales"], state: "late" }],
  ["out late", { rows: ["purchases"], state: "late" }],
  ["invoice|document late", { rows: both, state: "late" }],
  ["in open customer|company +if", { rows: ["sales"], state: "open" }],
  ["in open +if", { rows: ["sales"], state: "open" }],
  [
    "out open suppliers|supplier|party|thing|debts|bills|costs|invoice|document|per=party",
    { rows: ["purchases"], state: "open" },
  ],
  ["out open", { rows: due, state: "open" }],
  ["invoice|document falls", { rows: both, state: "open" }],
  ["deadline document", { rows: both }],
  ["deadline late", { rows: due, state: "late" }],
  ["deadline|falls", { rows: due, state: "open" }],
  ["in moved whether sum", { rows: ["collections"] }],
  ["out moved whether sum", { rows: ["payments"] }],
  ["in moved whether|ask=why|document !compared", { rows: ["sales"], state: "paid" }],
  ["out moved whether|ask=why|document !compared", { rows: ["purchases"], state: "paid" }],
  ["in moved", { rows: ["collections"] }],
  ["out moved", { rows: ["payments"] }],
  ["moved", { rows: both, state: "paid" }],
  ["going per=month|per=day|per=quarter|per=year", { rows: ["sales"] }],
  ["left !money !customer !supplier !document", { rows: ["result"] }],
  ["standing|going !money !invoice", { rows: ["result"] }],
  ["in billed", { rows: ["sales"] }],
  ["out billed", { rows: ["purchases"] }],
  ["in|clients first|invoice", { rows: ["sales"] }],
  ["out|suppliers first|invoice", { rows: ["purchases"] }],
  ["invoice party !in !out open", { rows: both, state: "open" }],
  ["invoice party !in !out", { rows: both }],
  ["invoice|document open", { rows: ["sales"], state: "open" }],
  ["invoice|document", { rows: ["sales"] }],
  ["thing out", { rows: ["purchases"] }],
  ["money-word clients", { rows: ["sales"], state: "open" }],
  ["clients|suppliers !party", { rows: ["parties"] }],
  ["firm-clients", { rows: ["companies"] }],
  ["first per=month|per=day|per=quarter|per=year", { rows: ["sales"] }],
  ["of=days first", { rows: ["sales"], state: "late" }],
  ["of=days", { rows: ["collections"], value: "days" }],
  ["open party", { rows: both, state: "open" }],
  ["late party", { rows: both, state: "late" }],
  ["late per=party|clients", { rows: ["sales"], state: "late" }],
  ["late", { rows: ["sales", ...due], state: "late" }],
  ["compare company", { rows: ["result"] }],
  ["compare compared", { rows: ["sales"] }],
  ["party !ask", { rows: ["result"] }],
];

function holds(condition: string, signs: Signs): boolean {
  if (condition.startsWith("+")) return true;
  return condition.startsWith("!")
    ? !signs.has(condition.slice(1))
    : condition.split("|").some((sign) => signs.has(sign));
}

/** The choice, and the signs that it rests on. */
export function chooseRows(signs: Signs): { choice: Choice; used: string[] } | undefined {
  const row = table.find(([conditions]) => conditions.split(" ").every((condition) => holds(condition, signs)));
  if (!row) return undefined;
  return { choice: row[1], used: row[0].split(/[ |+]+/).filter((sign) => !sign.startsWith("!")) };
}
