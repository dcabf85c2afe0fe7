import { addDaysIso, latest, monthsFrom, todayUtc } from "../../../../shared/dates";
import { descending } from "../../../../shared/lists";
import { counted } from "../../../../shared/text";
import type { AiContext } from "../context";
import { unmarkedIn } from "../executor/counting";
import { type Found, isForgotten, isNothing, isUnmarked } from "../executor/found";
import { asksForPayment, daysOf, isRefund, isTaxPaidInPart, sumOf } from "../executor/worth";
import { incomeTaxes, isEver, type Query, type Row, type RowKind, type RowState } from "../query";
import { formatIsoDate } from "../text";
import { figureText, isOfMoney, isOfRunningTime } from "./figures";
import { whatWasRead } from "./labels";
import { listOf, rowLine } from "./rows";
import { asksForDelay, isOfNewest, isOpen, isPaid, toBeBilled, toldIn, toPay } from "./states";

// Yes or no, and the rows that say so.

/** What is next to a time that has nothing. */
export function nextTo({ query, nearest = [], arrears }: Found, context: AiContext): string[] {
  // What is overdue is told as such.
  if (nearest.every(({ id }) => arrears.some((row) => row.id === id))) return [];
  const sum = nearest.length > 1 && isOfMoney(query) ? `${figureText(nearest, query)}: ` : "";
  const lines = nearest.slice(0, 5).map((row) => rowLine(row, context));
  return [`${query.time ? "Il più vicino" : "L'ultimo documento"}: ${sum}${lines.join("; ")}.`];
}

type Opening = (found: Found) => string | undefined;

const isLateNow = (row: Row) => isOpen(row) && row.states.includes("late");
const asksFor = ({ query }: Found, ...states: RowState[]) => states.includes(query.state!);

/** "Bastano i soldi?", "vado sotto?" */
const ofMoney: Opening = ({ query, holds }) =>
  query.rows.includes("money") ? (holds ? "I soldi bastano. " : "I soldi non bastano. ") : undefined;

/** "Ha fatto il bonifico?" A first instalment is no "no". */
const ofInstalments: Opening = (found) => {
  const { rows, holds, query } = found;
  const [paid] = rows.flatMap(({ duesPaid }) => duesPaid || []);
  // "È a posto?" The instalments that are to come are no fault.
  const isInOrder = holds && !query.time && rows.length > 1;
  if (!asksFor(found, "paid") || !paid || isInOrder) return undefined;
  if (rows.length > 1) return "Solo in parte. ";
  return paid === 1 ? "Solo la prima rata. " : `Solo le prime ${paid} rate. `;
};

const paidLate = "Pagata, ma in ritardo. ";

/** "Siamo in ritardo?" and "siamo in regola?" ask the same: what was paid late is late no more. */
const ofDelay: Opening = (found) => {
  const { rows, apart, holds, wasInTime } = found;
  const isOfTime = asksFor(found, "inTime");
  if (!isOfTime && !asksForDelay(found.query)) return undefined;
  // Nobody knows whether it was done in time.
  if (rows.some(isUnmarked)) return "Da controllare. ";
  if (wasInTime && !holds) return "Finora sempre in tempo, ora no. ";
  if (rows.length > 0 && rows.every(isForgotten))
    return rows.length > 1 ? "Non risultano versate. " : "Non risulta versata. ";
  if (rows.some(isLateNow)) return isOfTime ? "No. " : "Ci sono ritardi. ";
  const wasLate = rows.some((row) => row.paidDate && daysOf(row) > 0);
  // "Rossi mi deve qualcosa di scaduto?", "sono indietro con l'IVA?" Either is asked of all that is owed, though one alone was late.
  const { only, time } = found.query;
  const isOfSome = (only?.document ?? only?.matter) !== undefined || (time !== undefined && !isEver(time));
  const isOfOne = rows.length === 1 && isOfSome;
  if (wasLate) return isOfOne ? paidLate : "Ora niente è scaduto, prima sì. ";
  // What isn't due yet wasn't paid in time either.
  if (isOfTime && !rows.every((row) => isOpen(row) || isOfRunningTime(row))) return "Sì. ";
  if (isOfTime && time && rows.length > 0) return "Non ancora, ma niente è scaduto. ";
  const known = apart.some(isForgotten) ? " tra i versamenti di importo noto" : "";
  return notRecorded(found) ?? `Nessun ritardo${known}. `;
};

/** "È pagata?", "è da pagare?", "è in pari?" Yes and no would each be wrong for one of them. */
const ofPayment: Opening = (found) => {
  const { query, rows, coming } = found;
  const { ask, only, first } = query;
  const isOfSome = asksFor(found, "paid") || (asksFor(found, "open") && (only ?? first) !== undefined);
  const isOfTrade = rows.every((row) => toBeBilled.has(row.rows) && (isPaid(row) || isOpen(row)));
  if (ask !== "whether" || !isOfSome || !isOfTrade || rows.length === 0) return undefined;
  const isOfOne = rows.length === 1;
  const open = rows.filter(isOpen);
  // "Devo restituire soldi a qualcuno?"
  if (asksFor(found, "open") && only?.kind?.join() === "creditNote" && rows.some(isRefund)) return "Sì. ";
  if (open.length === 0) return coming ? "Finora tutto pagato. " : isOfOne ? "Già pagata. " : "Tutto pagato. ";
  if (rows.every(({ states }) => states.includes("inPart"))) return "Pagata solo in parte. ";
  const isLate = open.some(isLateNow);
  return isOfOne
    ? `Non ancora pagata${isLate ? "" : ", ma non è scaduta"}. `
    : `Non tutto pagato${isLate ? "" : ", ma niente è scaduto"}. `;
};

/** "L'IVA l'ho versata?", "l'ho pagata in ritardo?" What was paid late was paid, and what isn't due yet isn't missing. */
const ofPaidTaxes: Opening = (found) => {
  const { rows, query, coming } = found;
  if (!asksForPayment(query) || rows.length === 0) return undefined;
  if (!rows.every((row) => row.rows === "taxes")) return undefined;
  // "Ho pagato il secondo acconto?" That of last year was, and this one's is to come.
  const until = latest(rows.map(({ dueDate = "" }) => dueDate))!.slice(0, 4);
  if (rows.every(isOnIncome) && !query.time && coming && (coming.dueDate ?? "").slice(0, 4) > until)
    return "Quest'anno non ancora. ";
  // Of what had only to be handed in nobody may have said so.
  if (rows.some(isUnmarked)) return "Non risulta. ";
  const open = rows.filter(isOpen);
  const known = open.filter((row) => !isForgotten(row));
  if (open.length > known.length && !known.some(isLateNow)) return "Non risulta. ";
  // Nor does anybody know of those before.
  const isDuty = open.some(({ kind }) => kind.includes("duty"));
  if (open.length > 0 && open.every(isTaxPaidInPart)) return "Solo in parte. ";
  if (open.length > 0) return isDuty || open.some(isLateNow) ? "Non ancora. " : "Non ancora, ma niente è scaduto. ";
  const unknown = notRecorded(found);
  if (unknown) return unknown;
  if (coming?.states.includes("late")) return undefined;
  // "Ho pagato l'IRAP a giugno?" It was due then.
  const end = query.time?.by === "due" && !query.only?.instalment && latest(query.time.periods.map(({ to }) => to));
  const isAfter = ({ payments, paidDate = "" }: Row) => end && (payments?.[0]?.paidDate ?? paidDate) > end;
  if (!rows.some((row) => row.paidDate && daysOf(row) > 0)) return rows.every(isAfter) ? "Sì, ma dopo. " : undefined;
  // "Versata nei termini?" A "sì" would be half untrue.
  return rows.length === 1 ? paidLate : "Tutto pagato, ma non sempre in tempo. ";
};

/** What is still to be done of them, and that nothing is. */
export const toDo: Partial<Record<RowKind, [some: string, none: string]>> = {
  taxes: ["C'è ancora da versare. ", "Niente da versare. "],
  purchases: ["C'è ancora da pagare. ", "Niente da pagare. "],
  sales: ["C'è ancora da incassare. ", "Niente da incassare. "],
  work: ["C'è ancora da fare. ", "Niente da fare. "],
  requests: ["Manca ancora qualcosa. ", "Niente in sospeso. "],
};

/** "Devo ancora pagare?", "ho finito?" One asks for the opposite of the other. */
const ofWhatIsOpen: Opening = (found) => {
  const { query, rows, apart } = found;
  if (!asksFor(found, "open") || query.ask !== "whether") return undefined;
  const [kind, ...others] = query.rows;
  const [some, none] = toDo[others.length > 0 && query.rows.every((one) => toPay.has(one)) ? "purchases" : kind!] ?? [];
  const isDuty = rows.length > 0 && rows.every((row) => row.kind.includes("duty"));
  // "Li devo versare adesso?" What is due in months is none yet, unless that time is asked for; a supplier's bill is to be
  // paid all the same.
  const soon = addDaysIso(todayUtc(), 31);
  const isFar =
    !query.time && rows.length > 0 && rows.every((row) => row.rows === "taxes" && (row.dueDate ?? "") > soon);
  if (isFar && unmarkedIn(found).length > 0) return "Da controllare. ";
  if (isFar) return notRecorded({ query, apart: apart.filter(({ duesPaid }) => duesPaid) }) ?? "Adesso niente. ";
  const running = rows.filter(isOfRunningTime);
  const isOnlyOpen = running.length === rows.length || !rows.some(isOpen);
  // What is in order beside it says nothing of a time that still runs.
  if (isOnlyOpen && sumOf(running, query) > 0) return "Non ancora, il periodo non è finito. ";
  if (rows.length > 0 && running.length === rows.length) return "Finora niente. ";
  if (rows.some(isOpen)) return isDuty ? toDo.work![0] : some;
  if (rows.length > 0 && rows.every(isPaid))
    return kind === "taxes" ? (notRecorded(found) ?? "Già versato. ") : "Già pagato. ";
  return apart.some(isForgotten) ? "Niente di importo noto. " : none;
};

/** "È stata corretta?" Read as whether it was sent, a "sì" would be untrue. */
const ofSent: Opening = (found) => {
  const { query, rows, holds } = found;
  const isOfOne = rows.length === 1 && rows[0]!.rows === "sales";
  return asksFor(found, "sent") && query.ask === "whether" && holds && isOfOne ? "Già inviata. " : undefined;
};

/** "È partita?" and "è da mandare?" ask for the opposite, too. */
const ofUnsent: Opening = (found) => {
  const { query, rows, holds } = found;
  if (!asksFor(found, "unsent", "draft") || query.ask !== "whether") return undefined;
  if (!holds) return rows.length > 0 ? "Già inviata. " : "Niente da inviare. ";
  return "C'è ancora da inviare. ";
};

/** "Sono registrate?" and "ce ne sono non ancora registrate?" */
const ofPosting: Opening = (found) => {
  const { query, rows, holds } = found;
  if (!asksFor(found, "posted") || query.ask !== "whether" || rows.length === 0) return undefined;
  if (rows.length === 1) return holds ? "Già registrata. " : "Non ancora registrata. ";
  return holds ? "Tutte registrate. " : "Non tutte registrate. ";
};

const openings: readonly Opening[] = [
  ofMoney,
  ofInstalments,
  ofDelay,
  ofPayment,
  ofPaidTaxes,
  ofWhatIsOpen,
  ofSent,
  ofUnsent,
  ofPosting,
];

/**
 * What the rows say that are told, whatever the question was read as: "sì" and "no" stand only where they can be said to
 * nothing else.
 */
export function yesOrNo(found: Found): string {
  const { without, except } = found.query.only ?? {};
  const said = saidOf(found);
  return without || except ? said.replace(/^Niente /, "Nient'altro ").replace(/^Nessun /, "Nessun altro ") : said;
}

function saidOf(found: Found): string {
  const { rows, holds, query, coming } = found;
  for (const opening of openings) {
    const said = opening(found);
    if (said) return said;
  }
  // "E la ritenuta di novembre?" Whether it is paid tells more than that it comes to nothing.
  const areTaxes = rows.length > 0 && rows.every((row) => row.rows === "taxes");
  if (areTaxes && asksFor(found, "open") && rows.every(isPaid)) return "Già versato. ";
  if (areTaxes && asksFor(found, "paid") && rows.every((row) => isOpen(row) || isOfRunningTime(row)))
    return "Non ancora. ";
  if (query.ask === "when" && !holds) return "Non ancora. ";
  if (asksFor(found, "open", "sent", "paid") && query.ask !== "whether" && !holds)
    return rows.some(({ states }) => states.includes("inPart")) ? "Nulla per intero. " : "Nulla. ";
  // "L'IVA del 2025 è pagata?" Its last quarter isn't due yet.
  const isPart = coming?.rows === "sales" || (coming?.kind.includes("iva") && query.time?.by === "taxPeriod");
  return holds ? (isPart ? "Finora sì. " : "Sì. ") : "No. ";
}

const isOnIncome = ({ kind }: Row) => kind.some((one) => incomeTaxes.includes(one));

/** Nobody knows whether what has no amount was paid. Fixed contributions, and the rest of a tax, are owed in any case. */
function notRecorded({ apart, query }: Pick<Found, "apart" | "query">): string | undefined {
  // Taxes on the income are hardly ever nought, but what was due long ago the firm may never enter.
  const isNew = ({ dueDate = "" }: Row) => query.rows.join() === "taxes" && dueDate > monthsFrom(todayUtc(), -6);
  const isOwed = (row: Row) =>
    isForgotten(row) && (row.kind.includes("inps") || row.duesPaid || (isNew(row) && isOnIncome(row)));
  const [owed] = apart.filter(isOwed).sort(descending(({ dueDate = "" }) => dueDate));
  const unknown = owed?.duesPaid ? ", importo non noto" : "";
  return owed && `Non risulta versata${unknown}: ${owed.title}, scaduta il ${formatIsoDate(owed.dueDate!)}. `;
}

function isAwaited({ states }: Row): boolean {
  return states.includes("missing");
}

/** What decides it is told at once. */
export function verdict(found: Found, asked: string, context: AiContext): string[] | undefined {
  const { rows, holds } = found;
  if (holds === undefined) return undefined;
  // "Mi ha dato qualcosa?", "mi deve qualcosa?", "è in ritardo?" He has paid it all.
  const isAllPaid =
    ["inPart", "open", "late"].includes(found.query.state ?? "") && rows.length > 0 && rows.every(isPaid);
  const query: Query = isAllPaid ? { ...found.query, state: "paid" } : found.query;
  const label = isAllPaid ? whatWasRead(query, context) : asked;
  const isOfMoneyOwed = query.state !== "posted" && query.state !== "sent";
  const isOwed = isOfMoneyOwed && rows.some(isOpen);
  // What isn't late, or not yet paid, is not told under that name.
  const isOther = holds
    ? (query.state === "inTime" && rows.every(isOpen)) || (query.state === "delayed" && isOwed)
    : asksForDelay(query) ||
      query.state === "sent" ||
      query.state === "posted" ||
      (isOwed && ["paid", "inTime", "inPart", "done"].includes(query.state ?? ""));
  // "Sono partite tutte?" Those that are told didn't leave.
  const undone = query.state === "posted" ? "unposted" : query.state === "sent" ? "unsent" : undefined;
  const read = isOther ? whatWasRead({ ...query, state: undone ?? (isOwed ? "open" : undefined) }, context) : label;
  // "Perche non ha pagato?" is asked of what is open, however the question says it.
  const isAsSaid = isOwed || query.state === "refused" || (query.state === "sent" && !holds);
  // Of a tax that nobody owed "yes, paid" would be untrue.
  if (rows.every(isNothing)) {
    const over = rows.filter(({ dueDate = "" }) => dueDate <= todayUtc());
    const isAhead = over.length === 0;
    const lines = (isAhead ? rows : over).map((row) => rowLine(row, context));
    return [
      `${notRecorded(found) ?? `${isAhead ? "Non c'è ancora" : "Non c'era"} nulla da versare. `}${lines.join("; ")}.`,
      ...nextTo(found, context),
    ];
  }
  const said = query.ask === "why" ? (isAsSaid ? "" : "Non risulta così. ") : yesOrNo(found);
  // "L'estratto conto ce l'avete?" - "vi manca altro?"
  const isOfPapers = query.rows.join() === "requests" && query.state === "open" && !query.time && !query.only;
  const rest = isOfPapers && holds ? " Nient'altro." : "";
  if (rows.length === 1) return [`${said}${rowLine(rows[0]!, context)}${inTimeText(rows[0]!, query)}.${rest}`];
  // "È arrivato qualche documento?", "sono arrivati i documenti?"
  const arrived = query.state === "done" ? rows.filter((row) => row.rows === "requests" && !isAwaited(row)) : [];
  if (arrived.length > 0 && !holds) {
    const inOrder = [...arrived, ...rows.filter(isAwaited)];
    return [`${asked}: ${arrived.length} su ${rows.length}.`, ...listOf(inOrder, (row) => rowLine(row, context))];
  }
  // What was paid late is no part of what is left.
  const left = isOwed && !query.rows.includes("money") ? rows.filter(isOpen) : rows;
  const figure = figureText(left, { ...query, state: isOwed ? "open" : query.state });
  if (query.ask === "amount" && isOwed) {
    return [
      `${read}: ${isOfMoney(query) ? "nulla per intero" : "ancora nessuna"}, restano ${figure}.`,
      ...listOf(rows, (row) => rowLine(row, context)),
    ];
  }
  return [
    `${said}${delaysText(found)}${read}: ${isOwed && !query.rows.includes("money") ? "restano " : ""}${figure}.`,
    ...listOf(rows, (row) => rowLine(row, context)),
  ];
}

/** Whoever asks whether it was paid or late hears both days. */
function inTimeText({ paidDate, dueDate, instalment }: Row, query: Query): string {
  const isAsked = asksForDelay(query) || query.state === "inTime" || query.state === "paid";
  return isAsked && !instalment && paidDate && dueDate && paidDate <= dueDate
    ? `, entro la scadenza del ${formatIsoDate(dueDate)}`
    : "";
}

/** "Fatture pagate in ritardo", "i clienti pagano puntuali?" What was paid late is told from what is still open. */
export function delaysText({ query, rows, holds }: Found): string {
  const open = rows.filter(isOpen);
  const paid = rows.length - open.length;
  const areLate = query.state === "inTime" ? holds === false : query.state === "delayed" && holds !== false;
  const areTaxes = query.rows.join() === "taxes" && query.ask !== "whether" && query.first?.of !== "days";
  const isOfTrade = query.rows.every((kind) => toBeBilled.has(kind));
  if (!areLate || !(isOfTrade || areTaxes) || open.length === 0 || (paid === 0 && !areTaxes)) return "";
  const verb = areTaxes ? "versat" : query.rows.join() === "sales" ? "incassat" : "pagat";
  const late = paid === 0 ? `Nessuna ${verb}a` : counted(paid, `${verb}a`, `${verb}e`);
  return `${late} in ritardo, ${counted(open.length, "ancora aperta", "ancora aperte")}. `;
}

/** Perhaps it is only a draft. */
export function lastOfThem(found: Found, read: string, context: AiContext): string[] | undefined {
  if (!isOfNewest(found)) return undefined;
  const [last, ...others] = toldIn(found);
  // "È arrivata la bolletta?" Whether the last one is the one that is meant, its day tells.
  const isOfLast = last!.rows === "purchases" && !found.query.time;
  const whether = found.apart.includes(last!) ? "Non ancora. " : isOfLast ? "" : "Sì. ";
  const answer = `${whether}${others.length > 0 && whether !== "Non ancora. " ? "L'ultima: " : ""}`;
  const total = [`${read}: ${figureText(found.rows, found.query)}.`, ...listOf(others, (row) => rowLine(row, context))];
  return [`${answer}${rowLine(last!, context)}.`, ...(others.length > 0 ? total : [])];
}
