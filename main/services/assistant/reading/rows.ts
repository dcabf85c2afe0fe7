import type { Query } from "../query";

// Which rows a question is about: a table, read from the top.

/** What is known of a question: the meanings of its words, who pays whom, and how far it is. */
export type Signs = ReadonlySet<string>;

export type Choice = Pick<Query, "rows" | "state" | "value"> & { ask?: Query["ask"] };

interface Rule extends Omit<Choice, "rows"> {
  /**
   * "Documents" are the invoices of whoever gets or pays the money, "moves" what has been paid: both sides if neither is said.
   * "Rest" is what stays in the bank.
   */
  rows: Choice["rows"] | "documents" | "moves" | "rest";
}

const sides = {
  documents: { in: ["sales"], out: ["purchases"], both: ["sales", "purchases"] },
  moves: { in: ["collections"], out: ["payments"], both: ["collections", "payments"] },
} as const;
const due: Choice["rows"] = ["purchases", "taxes"];
/** What only some of all that is owed or paid is called by. */
const narrow = "supplier|suppliers|party|thing|bills|invoice|document";

/** Signs that must all be there; "!": not these, "|": one of them, "+": it may be said, too. */
export const table: readonly (readonly [signs: string, rule: Rule])[] = [
  // Words that are about one thing, whatever else is said.
  ["next-number", { rows: ["sales"] }],
  ["limit !if !law +way", { rows: ["collections"] }],
  ["vat-on thing|party|document|invoice", { rows: "documents", value: "vat", ask: "whether" }],
  ["field=account", { rows: ["purchases"] }],
  ["field=number !party !document !thing !out", { rows: ["sales"] }],
  ["field !of-row", { rows: ["parties"] }],
  ["late-cost +if", { rows: ["taxes"], state: "late", value: "lateCost" }],
  ["deadline|falls document", { rows: "documents", ask: ["dueDate"] }],
  ["reminder me done !owe", { rows: ["reminders"] }],
  ["reminder pending|owe|todo|per=party +way", { rows: ["sales"], state: "late" }],
  ["reminder", { rows: ["reminders"] }],
  ["asset", { rows: ["assets"] }],
  ["company-kind one-company !ask !owe !invoice !tax !if", { rows: ["companies"], ask: ["regime", "vatRhythm"] }],
  ["company-kind firm ask|whether give|owing !invoice !tax", { rows: ["taxes"], state: "open" }],
  ["company-kind !invoice !tax !ask=amount", { rows: ["companies"] }],
  // "La ricevuta INPS l'ha mandata?"
  ["titled send|arrive|hand whether", { rows: ["requests"], state: "done" }],
  ["draft", { rows: ["sales"], state: "draft" }],
  ["refused", { rows: ["sales"], state: "refused" }],
  ["ask=why document !money !late", { rows: ["sales"], state: "refused" }],
  ["post whether done !takings !payments", { rows: "documents", state: "posted" }],
  ["post pending|whether !takings !payments +paper", { rows: "documents", state: "unposted" }],
  ["balanced +journal", { rows: ["journal"], state: "done", ask: "whether" }],
  ["journal", { rows: ["journal"] }],
  ["closing whether|way !open !todo !result", { rows: ["work"], state: "done" }],
  ["closing !result", { rows: ["work"], state: "open" }],
  ["check paper|arrive|clients !invoice !tax", { rows: ["requests"], state: "toCheck" }],
  ["todo !customer !supplier !money !invoice !tax !paper", { rows: ["work"], state: "open" }],

  // "Chi mi deve mandare la CU?" Whoever has withheld something.
  ["kind=cu to-me per=party|clients !firm", { rows: ["collections"], value: "withheld" }],

  // "A che punto è la fattura di Rossi?"
  ["standing|progress invoice party|document|thing|first=last !ask !money", { rows: "documents", ask: "overview" }],

  // What is sent and what arrives.
  ["statement customer|supplier", { rows: "documents", state: "open" }],
  ["exchange open|pending", { rows: ["sales"], state: "unsent" }],
  ["paper !kind=f24 !sell done", { rows: ["requests"], state: "done" }],
  ["paper !kind=f24 !sell", { rows: ["requests"], state: "open" }],
  // "C'è qualche fornitore che aspetta da tanto?"
  ["wait suppliers|supplier !invoice", { rows: ["purchases"], state: "late" }],
  ["want of=days !supplier !suppliers", { rows: ["sales"], state: "late" }],
  ["want !invoice !money !tax", { rows: ["requests"], state: "open" }],
  ["send pending !tax", { rows: ["sales"], state: "unsent" }],
  ["arrive|outcome not invoice !customer !to-me !out !money", { rows: ["sales"], state: "unsent" }],
  ["arrive some !invoice !paper !firm !out !adviser", { rows: ["collections"] }],
  ["send|exchange|outcome !out !tax", { rows: ["sales"], state: "sent" }],
  ["arrive document clients", { rows: ["sales"], state: "sent" }],
  ["arrive in !money", { rows: ["sales"], state: "sent" }],

  // "Se mi pagano tutti e pago i fornitori quanto resta?", "ce la faccio con l'IVA?"
  ["all-in|left if give|debts all-in|tax|suppliers|supplier|debts +bank", { rows: "rest" }],
  ["ahead bank|money-word !in !out !enough !if !tax", { rows: ["money", "sales", ...due], state: "open" }],
  ["bank in if !tax", { rows: ["money", "sales"], state: "open" }],
  ["bank moved !if !enough !tax", { rows: "moves" }],
  ["bank|enough tax|suppliers|supplier|enough|out +way +if", { rows: "rest" }],
  ["bank", { rows: ["money"] }],
  ["paying tax ask=amount !sell !result +if", { rows: ["taxes"], state: "open", value: "lateCost" }],
  ["paying debts !tax !suppliers +if", { rows: due, state: "open" }],

  ["withheld|kind=ritenute invoice customer !firm !me", { rows: ["sales"], value: "withheld" }],
  ["withheld !me", { rows: ["collections"], value: "withheld" }],
  // "A chi ho fatto la ritenuta?", "su quale fattura?"
  ["kind=ritenute per=party|of-row !firm !to-me !customer", { rows: ["taxes"], ask: "why" }],
  ["kind=ritenute suffered|to-me|customer !open !late !way", { rows: ["collections"], value: "withheld" }],
  ["part +in-part", { rows: "documents", state: "inPart" }],
  ["advance open in|supplier|document !kind", { rows: "documents", state: "open" }],
  ["advance in|supplier|document !kind", { rows: "moves", state: "inPart" }],
  ["vat-credit", { rows: ["taxes"], value: "credit" }],
  ["tax suppliers", { rows: due, state: "open" }],
  ["tax late moved", { rows: ["taxes"], state: "delayed" }],
  ["tax in-time", { rows: ["taxes"], state: "inTime" }],
  // "Chi è messo peggio col fisco?"
  ["tax late|first=worst", { rows: ["taxes"], state: "late" }],
  ["tax get|sales|customer", { rows: ["sales"], value: "vat" }],
  ["tax moved|buy", { rows: ["taxes"], state: "paid" }],
  ["tax firm deadline|falls !ask !whether", { rows: ["taxes"], state: "open", ask: "when" }],
  ["tax open|give|owing|deadline|falls|want", { rows: ["taxes"], state: "open" }],
  ["tax kind=iva costs|invoice|bills !to-me", { rows: "documents", value: "vat" }],
  ["tax", { rows: ["taxes"] }],
  // "Quanto guadagna Mario?"
  ["worker !open", { rows: ["payments"], state: "paid" }],
  // "Con chi guadagno di più?" Only companies have a result.
  ["result clients|per=party !firm !company", { rows: ["sales"] }],
  ["result customer|thing !firm", { rows: ["sales"] }],
  // "La cartiera quanto avanza?"
  ["result supplier", { rows: ["purchases"], state: "open" }],
  ["result", { rows: ["result"] }],

  // "Quanto incide l'affitto sui costi?"
  ["weight party|thing !late", { rows: "documents", value: "share" }],

  // Who pays whom, and how far it is.
  ["takings|get costs|payments", { rows: ["collections", "payments"] }],
  ["credits debts", { rows: "documents", state: "open", ask: "amount" }],
  ["or get|owing give|owing", { rows: ["sales", "purchases"], state: "open" }],
  ["take supplier|adviser|thing !firm !open", { rows: ["purchases"] }],
  ["of=days moved|ask=average|habit out", { rows: ["payments"], value: "days" }],
  ["of=days moved|ask=average|habit", { rows: ["collections"], value: "days" }],
  // "Chi paga tardi?"
  ["late moved in per=party !them", { rows: ["sales"], state: "late" }],
  ["late moved in ask=why", { rows: ["collections"], state: "late" }],
  ["late moved", { rows: "documents", state: "delayed" }],
  ["in-time !ask=number", { rows: "documents", state: "inTime", ask: "whether" }],
  // "Ho dimenticato di pagare qualcosa?", "quanto deve Alfa di arretrato?" Suppliers and taxes may be owed.
  [`late out|company !in !${narrow} !per=party`, { rows: due, state: "late" }],
  ["late in|out|invoice|document|party", { rows: "documents", state: "late" }],
  // "Chi non è in regola?" An accountant's clients are late with their taxes.
  ["late firm per=party !clients", { rows: ["taxes"], state: "late" }],
  ["late per=party|clients", { rows: ["sales"], state: "late" }],
  ["late", { rows: ["sales", ...due], state: "late" }],
  // "Cosa manca dai clienti?"
  ["open firm-clients !ask !money !invoice !per", { rows: ["requests"], state: "open" }],
  ["in open +if", { rows: ["sales"], state: "open" }],
  [`out open ${narrow}|adviser|debts|per=party +if`, { rows: ["purchases"], state: "open" }],
  ["out open", { rows: due, state: "open" }],
  [`falls|deadline ${narrow}|clients`, { rows: "documents", state: "open" }],
  ["falls|deadline", { rows: due, state: "open" }],
  // "Quando ha pagato la fattura di marzo?"
  ["moved ask=when invoice !first", { rows: "documents", state: "paid" }],
  [`moved all out !${narrow} !sum !dated`, { rows: due, state: "paid" }],
  ["moved dated|sum|some !all", { rows: "moves" }],
  // "Sono arrivati soldi questo mese?"
  [`moved whether takings|payments|arrive|money-word !${narrow} !instalment`, { rows: "moves" }],
  ["moved whether|ask=why|document !compared", { rows: "documents", state: "paid" }],
  ["moved", { rows: "moves" }],
  ["first per=month|per=day|per=quarter|per=year !money", { rows: ["sales"] }],
  ["standing clients|suppliers !firm-clients !money !invoice", { rows: "documents", state: "open" }],
  ["standing|left|progress !money !invoice", { rows: ["result"], ask: "overview" }],
  ["going !money !invoice", { rows: ["result"] }],
  // "Quanto gasolio abbiamo fatto?"
  ["deed thing !party !invoice !company", { rows: ["sales", "purchases"] }],
  ["billed in|out", { rows: "documents" }],
  // "Cosa manca all'ingegnere?"
  [`open firm company !money !${narrow}`, { rows: ["requests"], state: "open" }],
  ["open party|document", { rows: "documents", state: "open" }],
  ["first|invoice|document clients|suppliers|party|document", { rows: "documents" }],
  // "Enel è aumentata?", "sono arrivate fatture?"
  ["thing|compare|first|invoice out", { rows: ["purchases"] }],
  ["invoice open", { rows: ["sales"], state: "open" }],
  ["invoice", { rows: ["sales"] }],
  ["of-row|kind=receipt", { rows: "documents" }],
  ["clients|suppliers !party", { rows: ["parties"] }],
  ["firm-clients", { rows: ["companies"] }],
  ["of=days", { rows: ["collections"], value: "days" }],
  // "Quanti soldi ho adesso?"
  ["money-word me ask=amount", { rows: ["money"] }],
  ["compare|first compared", { rows: ["sales"] }],
  // "A quanto siamo?"
  ["so-far", { rows: ["sales"] }],
  // "Cartiera quanto?"
  ["party ask=amount|ask=when", { rows: "documents", state: "open" }],
  ["party !ask", { rows: ["result"], ask: "overview" }],
];

function holds(condition: string, signs: Signs): boolean {
  const [sort, names] = /^[+!]/.test(condition) ? [condition[0], condition.slice(1)] : ["", condition];
  return sort === "+" || names.split("|").some((sign) => signs.has(sign)) === (sort === "");
}

export function ruleFor(signs: Signs) {
  return table.find(([conditions]) => conditions.split(" ").every((condition) => holds(condition, signs)));
}

/** Of what is to be paid only taxes, or only suppliers, where those are named. */
function restOf(signs: Signs): Choice["rows"] {
  const isOfSuppliers = signs.has("suppliers") || signs.has("supplier");
  const isOfBoth = isOfSuppliers === signs.has("tax");
  const owed = due.filter((rows) => isOfBoth || (rows === "purchases") === isOfSuppliers);
  return signs.has("all-in") ? ["money", "sales", ...owed] : ["money", ...owed];
}

/** The choice, and the signs that it rests on. */
export function chooseRows(signs: Signs): { choice: Choice; used: string[] } | undefined {
  const found = ruleFor(signs);
  if (!found) return undefined;
  const [conditions, { rows, ...rest }] = found;
  const used = conditions.replace(/!\S+/g, "").split(/[ |+]+/);
  if (rows === "rest") return { choice: { rows: restOf(signs), state: signs.has("late") ? "late" : "open" }, used };
  const side = signs.has("in") ? "in" : signs.has("out") ? "out" : "both";
  const choice = { ...rest, rows: typeof rows === "string" ? [...sides[rows][side]] : rows };
  return { choice, used };
}
