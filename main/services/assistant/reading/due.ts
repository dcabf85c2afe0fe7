import { addDaysIso, daysBetween, monthNames, monthsAfter, taxDueDate, todayUtc } from "../../../../shared/dates";
import {
  billedFee,
  billedFor,
  ever,
  incomeTaxes,
  isEver,
  movedForAll,
  type Period,
  type Query,
  type RowKind,
} from "../query";
import type { LatePayment } from "./asked";
import { daysLateIn } from "./numbers";
import { isOfMonths, isYear, moved } from "./periods";
import type { Sentence } from "./sentence";
import type { Spoken } from "./spoken";
import { around } from "./time-forms";
import { isOver } from "./times";
import { periodsOf } from "./values";

// Of which time a query is, and whether of what is over or still to come: the same words mean either, by the day.

const wasMoved = /\b(?:pagat|versat|trattenut|incassat|entrat|arrivat|ricevut|spes|uscit|res|dat|fatt)[oiae]\b/;
const will = "(?:h?e)?r(?:o|ai?|emo|anno)";
/** "Incasso", but neither "l'incasso" nor "gli incassi" nor "il saldo" */
export const isMoving = new RegExp(
  `\\b(?:pag|vers|(?<!\\bl )incass(?!i\\b)|entr|arriv|ricev|prend|d[eo]v|dobbiam|sald(?!o\\b)|esc|usci(?!te?\\b))(?:h?i|o|a|e|h?iamo|ono|ano|${will})?\\b|\\btocca\\b|\\bin uscita\\b`,
);

/** "Quanto devono di IVA per il trimestre?" What is paid of it nobody owes any more. */
function stillOwed(query: Query, { plain }: Sentence): Query {
  const { rows, state, value, ask, first, against } = query;
  const isOfSum = rows.join() === "taxes" && (ask === "amount" || ask === "number") && !state && !value;
  return isOfSum && !first && !against && isMoving.test(plain) ? { ...query, state: "open" } : query;
}

/** What is owed may be three months late: January's VAT is that of the last one until the next is much nearer. */
const isLastMeant = (last: string, next: string) =>
  next <= todayUtc() || daysBetween(last, todayUtc()) - 92 <= daysBetween(todayUtc(), next);

/** "L'IVA di agosto", "quanta IVA devo per marzo?" A month that is named has its own, "questo mese" what falls due in it. */
function ownVat({ rows, only }: Query, { past, due, plain }: Sentence): Period[] | undefined {
  const isOfVat = rows.join() === "taxes" && only?.kind?.join() === "iva" && !only.matter;
  if (!isOfVat || !past || !due || !/^(?:del?|di|per|cost.*)$/.test(past.preposition)) return undefined;
  const { from, to } = past.period;
  if (!isOfMonths(past.period) || isYear(past.period) || !isLastMeant(to, due.period.from)) return undefined;
  return to < todayUtc() || isCalled(from, plain) ? periodsOf(past) : undefined;
}

const isCalled = (month: string, plain: string) => plain.includes(monthNames[Number(month.slice(5, 7)) - 1]!);

/** "Quanto incasso a marzo?", "mi tocca l'IVA a marzo?" in February: that is what falls due then, and no March that is over. */
function toCome(query: Query, { past, due, plain }: Sentence): Query {
  const { rows, state = "open", value, time, only, ask } = query;
  const [next, last] = [due?.period.from ?? "", past?.period.to ?? ""];
  const today = todayUtc();
  const isGone = time?.by !== "standing" && time?.periods.every(({ to }) => to !== "" && to < today);
  const isSaid = isMoving.test(plain);
  // "Quanto incasso questo mese?" is asked of what is still to come in.
  const isRunningNow = isSaid && !query.against && rows.join() === "collections" && time?.periods.some(isRunning);
  const isToCome = isRunningNow || (isGone && next > today);
  if (rows.length > 1 || state !== "open" || value || !isToCome || wasMoved.test(plain)) return query;
  const isOwn = rows[0] === "taxes" && /^(?:d|per$)/.test(past!.preposition);
  // Without a verb it is the nearer one, and nothing explains a tax to come.
  if ((isOwn && ask === "why") || ((isOwn || !isSaid) && isLastMeant(last, next))) return query;
  if (!isSaid && !/^(?:payments|collections)$/.test(rows.join())) return query;
  const ofPayments: RowKind[] = only?.kind
    ? ["taxes"]
    : only?.party || only?.matter
      ? ["purchases"]
      : ["purchases", "taxes"];
  const toBeMoved = { collections: ["sales" as const], payments: ofPayments }[rows.join()] ?? rows;
  return { ...query, rows: toBeMoved, state, time: { periods: periodsOf(due!), by: isOwn ? "taxPeriod" : "due" } };
}

/** "E se lo pago il 10?", "e se ritardo di un mese?" */
export const ifPaid = /^(?:(?:e|ma) )*se (?:non )?(?:l\w{1,2} )?(?:pag|vers|sald|ritard|facci)\w+/;

/**
 * "L'IVA di aprile, se pago il 10", "se pago la settimana prossima", "se aspetto fine mese": that is no period of a tax.
 */
export function latePayment({ past, due, plain }: Pick<Sentence, "past" | "due" | "plain">): LatePayment {
  const last = due && periodsOf(due).at(-1)!;
  const isOfMonth = /\bfine (?!settimana)/.test(plain) || /^(?:ad?|aspett\w+)$/.test(due?.preposition ?? "");
  const end = isOfMonth && last && last.to > todayUtc() ? last.to : undefined;
  const isOfPayment = ({ from, to }: Period) =>
    from === to || (from > todayUtc() && daysBetween(from, to) < 7) || (end !== undefined && to.endsWith(end.slice(5)));
  const periods = past ? periodsOf(past).filter((one) => !isOfPayment(one)) : [];
  return {
    paidOn: end ?? (due && periodsOf(due).find(isOfPayment)?.from),
    daysLate: daysLateIn(plain),
    time: periods.length > 0 ? { periods, by: "taxPeriod" } : undefined,
  };
}

/** A week or a month that has begun and isn't over. */
const isRunning = ({ from, to }: Period) =>
  from !== "" && from <= todayUtc() && to >= todayUtc() && daysBetween(from, to) < 31;

const isAMonth = ({ from, to }: Period) => from !== "" && from.slice(0, 7) === to.slice(0, 7);

const fee = "(?:parcell|fattur|compens|notul)\\w+";
/** "La parcella pagata a marzo", "la ritenuta trattenuta a marzo": what is withheld then is March's own, due in April. */
const paidFee = new RegExp(
  `\\b${fee}(?: (?!l |e )\\w+){0,4} (?:pag|sald)at\\w\\b|\\b(?:pag|sald)at\\w (?:(?:a|l|il|la|lo|all?|alla) )?(?:xfornitore|${fee})\\b|\\bquella (?:che \\w+ \\w+ )?(?:pag|sald)at\\w\\b|trattenut\\w (?:all?a? xfornitore )?a xmese|\\ba xmese\\w* (?:\\w+ ){0,3}trattenut`,
);

/** "La ritenuta sulla parcella di marzo", "sulla fattura del geometra di marzo" */
const feeOfMonth = new RegExp(`\\b${fee}(?: (?!\\w*(?:pag|sald))\\w+){0,4} (?:di|del) xmese`);

/** What is withheld on a bill is owed once that is paid: the month is that of the bill. */
function ofBilledFee(query: Query, { words, plain }: Pick<Sentence, "words" | "plain">): Query {
  const { rows, only, state, time, ask } = query;
  const isWithheld = rows.join() === "taxes" && only?.kind?.join() === "ritenute";
  // "Quanto ho trattenuto a Rossi?" What is paid of it counts, too; that of December is due in January.
  const isInAll = !state && !time && /\b(?:trattenut|era\b|fatt[aeio]\b|operat|di ritenut)/.test(plain);
  if (isWithheld && isInAll && ask !== "why")
    return { ...query, time: { periods: [around(monthsAfter(todayUtc(), -1), "anno")], by: "taxPeriod" } };
  const isOfFee = isWithheld && feeOfMonth.test(words.join(" "));
  return isOfFee ? { ...query, only: { ...only, matter: [billedFee, ...(only.matter ?? [])] } } : query;
}

const ofTax = /\b(?:tass[ae]|impost[ae]|ires|irpef|irap|accont[oi])\b/;

/**
 * "Le rate dell'IRES le ho finite?", "quante ne mancano?", "quanto fanno tutte e tre?" So are June's taxes on the income paid,
 * and November's advance is none of them.
 */
export function ofInstalments(query: Query, { plain }: Pick<Sentence, "plain">, { query: before }: Spoken): Query {
  const { rows, state, value, ask, only, time, first } = query;
  const isAgain = before?.only?.matter?.[0] === "saldo" && !ofTax.test(plain);
  // "Quante ne restano?"
  const kept = isAgain && /\bne\b/.test(plain) ? before.only?.kind : undefined;
  const kind = kept ?? only?.kind ?? (ofTax.test(plain) ? incomeTaxes : []);
  const isOfIncome = kind.length > 0 && kind.every((one) => incomeTaxes.includes(one));
  const isOfThem = isOfIncome && !value && !only?.instalment && (isAgain || /\brat[ae]\b/.test(plain));
  // "La rata del secondo acconto", "la rata di novembre"
  const isOfAdvance =
    /^(?:acconto|secondo)$/.test(only?.matter?.[0] ?? "") || time?.periods.some(({ from }) => from.slice(5, 7) > "10");
  if (rows.join() !== "taxes" || !isOfThem || isOfAdvance) return query;
  const { from, to } = around(monthsAfter(todayUtc(), -6), "anno");
  // Until the end of June nobody has divided the next ones, but "la prossima" is the first of them.
  const isOfNext = state === "open" && (ask === "when" || first !== undefined);
  const periods = [{ from, to: isOfNext ? around(todayUtc(), "anno").to : to }];
  return {
    ...query,
    only: { ...only, kind, matter: ["saldo"] },
    ...(!time && state !== "paid" && { time: { periods, by: "due" } }),
    // "L'ultima di quando era?"
    ...(isAgain && /\bultima\b/.test(plain) && { first: { which: "last", of: "date" } }),
  };
}

/** What is due on a Saturday is paid on the Monday after it: "a metà marzo", "il 16". */
const untilDue = ({ from, to }: Period): Period => ({
  from,
  to: /-1[56]$/.test(to) ? taxDueDate(`${to.slice(0, 8)}16`) : to,
});

/** A time beside a tax is its own, or the one in which it is paid: the words say which. */
export function paidThen(query: Query, { words, plain, past, due }: Sentence): Query {
  const { rows, only, time, ask, state, value } = query;
  if (rows.join() !== "taxes" || !past || !due) return query;
  const at = (...periods: Period[]) => ({ ...query, time: { periods, by: "due" as const } });
  // "Dopo marzo quando versa di nuovo l'IVA?"
  if (ask === "when" && /\bdopo (?:il )?x(?:giorno|mese)/.test(words.join(" "))) {
    const { from, to } = due.period;
    const later = at({ from: from === to ? addDaysIso(to, 1) : from, to: "" });
    return { ...later, state: "open", first: { which: "next", of: "date" } };
  }
  // What is paid at Christmas is the advance.
  if (only?.kind?.join() === "iva" && !only.matter && /\bnatale\b/.test(plain)) {
    const { from } = (state === "open" ? due : past).period;
    return { ...at(around(from, "mese")), only: { ...only, matter: ["acconto"] } };
  }
  // No tax is owed for "gli ultimi tre mesi" from day to day.
  const isPaidThen = time?.by === "due" || (time?.by === "taxPeriod" && !time.periods.some(isOfMonths));
  if (!isPaidThen || value) return query;
  return { ...at(...time.periods.map(untilDue)), ...(/\bdi che mese\b/.test(plain) && { ask: ["purpose"] }) };
}

/** "L'IVA di dicembre è partita a gennaio?" One month names what was paid, the other says when. */
const ofOneInAnother = /\bd(?:i|el|ell\w?) xmese\w* (?:\w+ ){1,6}(?:ad?|in) xmese/;

/** "Dicembre 2025", "dicembre scorso", but not "l'ultima rata di dicembre" */
const saysYear = /\b(?:20\d\d|scors\w|passat\w|anno)\b/;

/** A time that goes with the others: one month is no ranking of months, and what is held against another has its own. */
export function settled(time: Query["time"], query: Query, sentence: Sentence): Query["time"] {
  const { rows, state, only, per, first, against, value } = query;
  const { past, plain, words, workers } = sentence;
  const isHeld = against && "time" in against && against.time.from === past?.comparedWith?.from;
  if (isHeld && past) return { periods: periodsOf(past), by: time?.by === "taxPeriod" ? "taxPeriod" : "own" };
  // "Come mai così tanto?" holds this year against the last one.
  if (against && "time" in against && !time) return { periods: [around(todayUtc(), "anno")], by: "own" };
  // All that there ever was is told only to whoever says so: "il mese migliore di sempre"
  if (isEver(time) || (first?.of === "amount" && !state && !value && !time))
    return /\b(?:tutto|totale|sempre|mai|assoluto)\b/.test(plain) ? ever : undefined;
  const isOfTax = rows.join() === "taxes";
  // "Domani scade l'IVA di settembre", "chi versa l'IVA di marzo entro il 16 aprile?"
  const months = time?.periods.filter(isOfMonths) ?? [];
  const isOwnMonth = isOfTax && months.length === 1 && /^d/.test(past?.preposition ?? "");
  if (time?.periods.length === 2 && (isOwnMonth || ofOneInAnother.test(words.join(" "))))
    return { periods: months.slice(0, 1), by: isOfTax ? "taxPeriod" : time.by };
  const [month, ...others] = time?.periods ?? [];
  // "L'IVA di fine anno l'ho pagata?" is that of December.
  const isOfEnd = only?.kind?.join() === "iva" && /\b(?:a|di) fine (?:dell )?anno\b/.test(plain);
  if (isOfEnd && month && isYear(month) && month.to < todayUtc())
    return { ...time!, periods: [around(month.to, "mese")] };
  // "Chi non ha saldato la roba di novembre?" is asked of what was billed then, unless it says that it fell due.
  const isBilled = rows.every((one) => one === "sales" || one === "purchases") && past?.preposition === "di";
  const isGone = past && isOfMonths(past.period) && past.period.to < todayUtc();
  if (isBilled && isGone && time?.by === "due" && !/\b(?:scad|pagament|incass|rat[ae]\b)/.test(plain))
    return { periods: periodsOf(past), by: "own" };
  const own = time && time.by !== "standing" && !per ? ownVat(query, sentence) : undefined;
  if (own) return { periods: own, by: "taxPeriod" };
  if (!month || others.length > 0 || !isAMonth(month)) return time;
  // "Lo stipendio di ottobre" may be paid in November, what was given "a ottobre" may be that of September.
  if (workers.length > 0 && /^d/.test(past?.preposition ?? "")) return { ...time!, by: "taxPeriod" };
  if (past && only?.kind?.join() === "ritenute" && paidFee.test(words.join(" ")))
    return { periods: [around(past.period.from, "mese")], by: "taxPeriod" };
  // "Ho versato l'IVA a marzo?", "chi la doveva versare il mese scorso?" is asked of what was due then, not "quella di marzo?"
  const wasToPay = /\bdovev\w+/.test(plain) && !/^(?:d|per)/.test(past?.preposition ?? "");
  const isThen = isOfTax && ((state === "paid" && past?.preposition === "a") || wasToPay);
  if (isThen && time!.by === "taxPeriod") return { ...time!, by: "due" };
  if (per === "month") {
    // "Ottobre o settembre?", "ottobre è stato il migliore?", "mese per mese?"
    const { comparedWith } = past ?? {};
    if (comparedWith) return { ...time!, periods: [month, { from: comparedWith.from, to: comparedWith.to }] };
    return first && past ? undefined : { ...time!, periods: [around(month.from, "anno")] };
  }
  // "L'IVA del mese" is the one that is paid in it, until its day.
  const isToPay =
    isRunning(month) && todayUtc() <= taxDueDate(`${month.from.slice(0, 8)}16`) && !isCalled(month.from, plain);
  if (isToPay && time!.by === "taxPeriod" && only?.kind?.join() === "iva" && !/\b(?:stim\w+|finora)\b/.test(plain))
    return { ...time!, by: "due" };
  // In November "l'affitto di dicembre l'ho pagato?" is asked of the one to come.
  const next = moved(month, 12);
  const isPaid = state === "paid" && rows.includes("purchases") && past && !saysYear.test(plain);
  const isNext = isPaid && next.from > todayUtc() && daysBetween(todayUtc(), next.from) < 45;
  return isNext ? { ...time!, periods: [next] } : time;
}

/** "Quanto mi entra a ottobre?" - "e quanto devo dare ai fornitori?" Either is asked of the same time. */
export function ofOtherSide({ rows, state, only }: Query, { plain }: Sentence, before?: Query): Query["time"] {
  const isOpen = state === "open" && before?.state === "open" && before.time?.by === "due";
  const isOther = isOpen && !only?.party && rows.every((kind) => !before.rows.includes(kind));
  const isThen = /^(?:e|ma) (?!.*\b(?:tutto|totale|adesso|ora|oggi|ancora)\b)/.test(plain);
  return isOther && isThen ? before.time : undefined;
}

/** "Chi non paga mai in ritardo?" */
const neverLate = /(?<!\bcome )\bmai\b.*\b(?:ritard\w*|tardi)\b/;

/** "Chi non ha pagato l'acconto IVA?", but neither what he risks nor when he has to. */
const hasNotPaid =
  /^(?:(?:e|ma|c e|ci sono) )*(?:chi|qualcuno|qual(?:i|che) \w+|client[ei]|aziend[ae])(?: (?!non)\w+){0,3} non (?:[mc]i )?ha(?:nno)? (?:ancora )?(?:pagat|versat|saldat)\w\b(?!.*\b(?:c?os[ae]|come|quanto|quando|che|rischi\w+|sanzion\w+|dev\w+|puo|poi)\b)/;

/** "C'è qualcuno che non ha versato il secondo acconto?" is asked for each of them, and not whether it is so. */
function whoHasNotPaid(query: Query, { plain }: Pick<Sentence, "plain">): Query {
  const isOfClients = query.rows.join() === "taxes" && !query.only?.company && hasNotPaid.test(plain);
  return isOfClients ? { ...query, ask: "amount", per: "company" } : query;
}

const isInOrder = /\b(?:in regola|a posto|in pari|ha(?:nno)? (?:\w+ )?\w+to tutt\w)\b/;
const isNegated = /\bnon (?:\w+ ){0,2}(?:e|sono|ha|hanno)\b/;
/** "Chi non ha debiti", "chi non deve niente", but not "chi non ha pagato", which is asked of what is open. */
const hasNone =
  /\bnon (?:(?:mi|ci|vi|gli|ne) )*(?:dev\w+|devo|e|sono|ha(?:nno)?(?: (?:ancora|mai|piu))? (?!(?:ancora |mai |piu )?\w+[ts]o\b))\b/;

/** Whoever asks for those who don't have, owe or do something wants the others. */
function whoHasNone(query: Query, { plain }: Pick<Sentence, "plain">): Query {
  const { rows, state, per, first } = query;
  const isOfWhom =
    (per === "party" || per === "company") && !first && /\b(?:chi|qual[ei]|quant[ei]|client[ei])\b/.test(plain);
  if (!isOfWhom || rows.includes("work")) return query;
  const isOfNone = isInOrder.test(plain) ? !isNegated.test(plain) : hasNone.test(plain);
  const isOfAll = state === "paid" && isInOrder.test(plain);
  if (isOfNone && (state === "open" || state === "late" || isOfAll))
    return { ...query, state: isOfAll ? "open" : state, isOfOthers: true };
  // "Chi non ha emesso fatture ad agosto?"
  const isOfTrade = !state && (rows.join() === "sales" || rows.join() === "purchases");
  return isOfTrade && isNegated.test(plain) ? { ...query, state: "missing" } : query;
}

/** "Quando scadeva l'IVA di gennaio?", "e quella di marzo 2025?" That day is over, paid or not: the next one isn't meant. */
function wasDue({ state, ...query }: Query, { plain }: Sentence): Query {
  const isOfDay = query.rows.join() === "taxes" && query.ask === "when" && query.time?.by === "taxPeriod";
  const isOfPast = isOfDay && state === "open" && (isOver(plain) || saysYear.test(plain));
  return isOfPast || !state ? query : { ...query, state };
}

/** "Quanti giorni mancano?", "di quanti giorni sono in ritardo?" The days are the answer, and no amount or date. */
function inDays(query: Query, { plain }: Sentence): Query {
  const { state, ask, per, first, value } = query;
  if (!/\bquanti giorni\b/.test(plain) || ask === "whether" || per || value || first?.of === "days") return query;
  if (state === "late" || state === "delayed") return { ...query, ask: "amount", first: { which: "most", of: "days" } };
  return state === "open" && ask === "when" ? { ...query, first: { which: "next", of: "days" } } : query;
}

/** "C'è qualcuno che salda sempre entro la scadenza?" is asked of somebody, and not whether all do. */
function whoIsPunctual(query: Query, { plain }: Pick<Sentence, "plain">): Query {
  const { state, ...others } = query;
  const isPunctual = state === "inTime" || neverLate.test(plain);
  const isOfAnybody = query.ask === "whether" && !query.only?.party && /\b(?:qualcuno|clienti che|chi)\b/.test(plain);
  if (!isPunctual || !isOfAnybody || !/^(?:sales|collections)$/.test(query.rows.join())) return query;
  const first = { which: "least", of: "days" } as const;
  return { ...others, rows: ["collections"], value: "days", ask: "amount", per: "party", first };
}

/** "Quindi non devo soldi a nessuno?" The State is somebody, too. */
function owedToAll(query: Query, { plain }: Pick<Sentence, "plain">): Query {
  const { rows, state, ask, only } = query;
  const isOfAll = rows.join() === "purchases" && state === "open" && ask === "whether";
  const isOfSome = only?.party ?? only?.matter ?? only?.document;
  const isOwed = /\b(?:a|con) (?:nessuno|qualcuno|tutti)\b|\bnessun debito\b/.test(plain);
  return isOfAll && !isOfSome && isOwed ? { ...query, rows: ["purchases", "taxes"] } : query;
}

const billThen =
  /\b(?:fattur|vendut|vendit|bollett|parcell)\w+ (?:d\w+ )?(?:quest\w* )?x(?:mese|trimestre|anno|settimana|giorno)/;

/** "Quanto ho incassato delle fatture di maggio?" whenever it came; "Rossi ha pagato a maggio?" whatever for. */
function ofMoneyOrBill(query: Query, { words, past, plain }: Pick<Sentence, "words" | "past" | "plain">): Query {
  const { rows, state, ask, only, time } = query;
  if (time?.by !== "own") return query;
  const isOfBill = billThen.test(words.join(" "));
  if (isOfBill) return rows.every((kind) => kind in billedFor) ? { ...query, time: { ...time, by: "billed" } } : query;
  const isPaid = state === "paid" && ask === "whether" && only?.party && !only.matter;
  // "Rossi ha pagato marzo?" is asked of its invoice, but not "due mesi fa".
  const isThen =
    /^(?:ad?|in|ne\w*|da\w*)$/.test(past?.preposition ?? "") || (past && !isCalled(past.period.from, plain));
  const moved = isPaid && isThen && !/^d(?:i|el\w*)?$/.test(past?.preposition ?? "di") && movedForAll(rows);
  return moved ? { ...query, rows: moved, state: undefined } : query;
}

/** What a query means by the time it is of, each after the one before. */
export const byItsTime = [
  toCome,
  stillOwed,
  ofBilledFee,
  ofInstalments,
  paidThen,
  wasDue,
  inDays,
  whoIsPunctual,
  whoHasNotPaid,
  whoHasNone,
  owedToAll,
  ofMoneyOrBill,
] as const;
