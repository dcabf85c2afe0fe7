/*
 * Tells whether the data are right: bills that may be double, gaps in the numbers of issued
 * invoices, and whatever else is refused, unposted, missing or still open. A question enters at
 * `checked`, and `foundFor` sends it down one path: where to begin, doubles, numbers, or all of it
 * together. Each path gathers rows, keeps those that pass the `IsAsked` test, and puts them into
 * lines with `rowLine`; `toldOf` adds what these rows name to the answer. `remediesFor` stands
 * apart and returns texts on what to do for each kind of flaw found.
 */
import { formatEuro } from "../../../../shared/format";
import { sumMoney } from "../../../../shared/money";
import { counted } from "../../../../shared/text";
import type { AiContext } from "../context";
import type { RowsOf } from "../executor/found";
import { isWithin, speaksOf } from "../executor/matching";
import { run } from "../executor/run";
import { isLate } from "../executor/worth";
import type { Period, Query, Row } from "../query";
import type { Asked, Check } from "../reading/asked";
import { ofDouble, ofGap } from "../reading/trust";
import {
  allDoubles,
  areNumbersKnown,
  asDouble,
  bothOf,
  doubledBills,
  doublesAmong,
  flawsOf,
  missingNumbers,
  refusedInvoices,
  unfinishedOf,
  unpostedInvoices,
} from "../rows/flaws";
import { dataQuality, seesJournal } from "../specialist/company-data";
import { upperFirst } from "../text";
import { periodLabel } from "../writer/labels";
import { listOf, rowLine } from "../writer/rows";
import { namedIn, type Told } from "../writer/told";
import { vatWithoutDoubles } from "./doubted";
import { missingBefore } from "./since";

// Whether the data are right.

type AskedCheck = Pick<Extract<Asked, { is: "section" }>, "check" | "about">;

export function checked(asked: AskedCheck, rowsOf: RowsOf, context: AiContext): Told {
  const { check = {}, about } = asked;
  // Without a list of companies every row passes; an empty list lets none through.
  const isOfClients: IsAsked = ({ companyId }) => about?.company?.includes(companyId) ?? true;
  const told = foundFor(asked, isOfClients, rowsOf, context);
  return check.isAgain ? { ...told, text: `${whatWasLookedAt(check, isOfClients, context)}\n${told.text}` } : told;
}

function foundFor({ check = {}, about }: AskedCheck, isOfClients: IsAsked, rowsOf: RowsOf, context: AiContext): Told {
  const { isOfDoubles, isOfNumbers, isOfFirst, besides = [], period } = check;
  // Rows told before are left out by their id, so "altri ne vedi?" doesn't hear the same ones
  // again.
  const isAsked: IsAsked = (row) => isOfClients(row) && !besides.includes(row.id);
  // Tested with `isOfClients` and not `isAsked`: the place to begin may be a row that was told
  // already. Where nothing is out of order, the question goes on to the checks below.
  const first = isOfFirst && inOrder(check, rowsOf, context).find(isOfClients);
  if (first) return toldOf(`Da qui: ${rowLine(first, context)}.`, [first]);
  if (isOfDoubles) return doubles({ check, about }, isAsked, rowsOf, context);
  if (isOfNumbers) return numbers(isAsked, period, context);
  const time: Query["time"] = period && { periods: [period], by: "own" };
  const missing = missingBefore({ rows: ["sales", "purchases"], ask: "amount", time, only: about }, rowsOf, context);
  const told = allWrong(check, missing, isAsked, rowsOf, context);
  return check.isReport && !check.isAgain ? { ...told, text: `${told.text}\n${dataQuality(context)}` } : told;
}

/** "Ma sei sicuro?" What was done to find it out. */
function whatWasLookedAt({ isOfDoubles, isOfNumbers, period }: Check, isOfClients: IsAsked, context: AiContext) {
  // Counts all that was looked at, rows told before included. Of 40 invoices with 25 "passiva", 25
  // are called received and the other 15 issued.
  const all = context.invoices.filter((one) => isOfClients(one) && (!period || isWithin(period, one.issueDate)));
  const bought = all.filter(({ cycle }) => cycle === "passiva").length;
  if (isOfDoubles) return `Ho confrontato fornitore, importo, data e numero delle fatture ricevute (${bought}).`;
  if (isOfNumbers) return `Ho guardato in fila i numeri delle fatture emesse (${all.length - bought}).`;
  return `Ho guardato ${counted(all.length, "fattura", "fatture")}: se una ricevuta è doppia, se una è scartata o non registrata, se manca un numero. Un documento mai arrivato non lo vedo.`;
}

/** Whether a row is of the clients that are asked about, and wasn't told before. */
type IsAsked = (row: Pick<Row, "id" | "companyId">) => boolean;

const toldOf = (text: string, rows: readonly Row[]): Told => ({ text, named: namedIn(rows), actions: [] });

/** "Da dove comincio a sistemare?" */
function inOrder({ isOfDoubles, period }: Check, rowsOf: RowsOf, context: AiContext): Row[] {
  // The order matters, since the caller takes the first row of its client: flaws come before what
  // is merely open.
  return isOfDoubles ? doubledBills(context) : [...flawsOf(period, context), ...leftOpen(period, rowsOf, context)];
}

/** "Ci sono doppioni?", "altri ne vedi?", "e gli altri clienti?", "quella di Rossi di maggio l'ho messa due volte?" */
function doubles({ check, about }: AskedCheck, isAsked: IsAsked, rowsOf: RowsOf, context: AiContext): Told {
  // `foundFor` comes here only where `check.isOfDoubles` is set, so `check` exists.
  const { besides = [], period, isOfWhich, isOfVat, isOfCosts, isOfPaid, isAgain } = check!;
  const { party, matter = [] } = about ?? {};
  // What was issued twice takes no VAT off, nor does it cost anything.
  const issued = isOfVat || isOfCosts || isOfPaid ? [] : doublesAmong(rowsOf("sales") ?? []);
  // A pair is judged by its `double` alone: the id in `besides` and the company are those of the
  // second bill, not of the first.
  const all = [...allDoubles(context), ...issued].filter(({ double }) => isAsked(double));
  const then = all.filter(
    ({ double: { partyId = "", date } }) => (!party || party.includes(partyId)) && (!period || isWithin(period, date)),
  );
  const isOfThing = ({ matter: own, partyName }: Row) => speaksOf(matter, [...own, partyName].join(" "));
  const ofThing = then.filter(({ double }) => isOfThing(double));
  // "La spesa del gasolio l'ho messa due volte?" Where no bill is called so, one may call it otherwise.
  const meant = matter.length > 0 && !isAgain && rowsOf("purchases")?.some(isOfThing) ? ofThing : then;
  // From the narrowest to the widest. Say three pairs exist, one fits the party and period, and
  // none is called "gasolio". If no purchase at all is called so, that one is told as "Forse una";
  // if some purchase is, `meant` is empty and all three are told as "Altrove".
  const found = [ofThing, meant, all].find((some) => some.length > 0) ?? [];
  const lines = listOf(found.map(asDouble), (row) => rowLine(row, context));
  const number = found.length === 1 ? "forse una" : `forse ${found.length}`;
  if (meant.length > 0) {
    // A plain "Sì" needs doubles that match the thing named, or no thing named at all.
    const isSure = !isOfWhich && (matter.length === 0 || ofThing.length > 0);
    // Only the second bill of each pair is too much, and as a cost it counts without VAT.
    const tooMuch = `forse di ${formatEuro(sumMoney(meant, ({ double }) => double.net))} senza IVA`;
    const some = isOfVat
      ? vatWithout(meant, rowsOf, context)
      : isOfPaid
        ? howOftenPaid(meant)
        : isSure
          ? `Sì, ${isOfCosts ? tooMuch : number}`
          : upperFirst(number);
    const told = toldOf([`${some}, da confrontare con gli originali:`, ...lines].join("\n"), bothOf(found));
    // "Quindi l'IVA del trimestre è sbagliata?" is asked of the one in which they are.
    const days = meant.flatMap(({ double }) => double.date ?? []).sort();
    // Days are ISO texts, so sorting them as text puts them in order. The period named runs from
    // the first double to the last, and replaces the one from `toldOf`.
    return { ...told, named: { ...told.named, period: [days[0] ?? "", days.at(-1) ?? ""] } };
  }
  // Has to stand before the next check: `all` may be empty only because `besides` took its pairs
  // out, and saying that there are no doubles would contradict what was told before.
  if (besides.length > 0) return toldOf("No, non vedo altre fatture doppie.", []);
  if (all.length === 0)
    return toldOf("No, non vedo fatture doppie: nessuna ha nome, importo e data o numero di un'altra.", []);
  return toldOf([`No, di quelle no. Altrove ${number}:`, ...lines].join("\n"), bothOf(found));
}

/** "Ma allora l'ho pagata doppia?" */
function howOftenPaid(found: ReturnType<typeof doublesAmong>): string {
  const paid = found.filter(({ first }) => first.paidDate);
  // What was paid too much is the total less what was withheld: 1,220 with 200 withheld makes
  // 1,020.
  const twice = paid.flatMap(({ double }) => (double.paidDate ? double : []));
  if (twice.length === 0)
    return paid.length > 0 ? "No, risulta pagata una volta sola" : "Nessuna delle due è ancora pagata";
  return `Forse sì, pagata due volte: ${formatEuro(sumMoney(twice, ({ total, withheld = 0 }) => total - withheld))} in più`;
}

/** "Se ne tolgo una quanto diventa l'IVA?" Where a credit comes into it, too, only what is taken off twice is known. */
function vatWithout(found: ReturnType<typeof doublesAmong>, rowsOf: RowsOf, context: AiContext): string {
  const doubles = found.map(({ double }) => double);
  // Each tax row gets only the doubles of its own company dated within its tax period; a row
  // without such a period gets none. Rows for which nothing can be worked out drop out, and each
  // text ends its line so that the sum below starts a new one.
  const known = (rowsOf("taxes") ?? []).flatMap((vat) => {
    const { title, companyId, taxPeriod } = vat;
    const own = doubles.filter((one) => one.companyId === companyId && taxPeriod && isWithin(taxPeriod, one.date));
    return vatWithoutDoubles(vat, own, context)?.replace("Senza", `${title}: senza`).concat("\n") ?? [];
  });
  // Total less net: a double of 1,220 with a net of 1,000 adds 220.
  const twice = sumMoney(doubles, ({ total, net }) => total - net);
  return `${known.join("")}IVA detratta forse due volte, in più da versare o in meno a credito: ${formatEuro(twice)}`;
}

/** "Salta qualche numero?", "la numerazione è a posto?" */
function numbers(isAsked: IsAsked, period: Period | undefined, context: AiContext): Told {
  const isThen = (day: string | undefined) => !period || isWithin(period, day);
  const missing = missingNumbers(context).filter((row) => isAsked(row) && isThen(row.billedOn));
  if (missing.length > 0) return toldOf(missing.map((row) => `${rowLine(row, context)}.`).join("\n"), missing);
  const isKnown = areNumbersKnown(context.invoices.filter((one) => isAsked(one) && isThen(one.issueDate)));
  // Where not all numbers can be read, the answer claims nothing about the others.
  const none = `${isKnown ? "" : "tra i numeri che so leggere "}nessun numero mancante.`;
  return toldOf(`Fatture emesse${period ? `, ${periodLabel(period)}` : ""}: ${none}`, []);
}

/** The texts that tell what to do about what a check finds. */
export function remediesFor({ about }: AskedCheck, context: AiContext): string[] {
  const ways: [Row[], string][] = [
    [missingNumbers(context), ofGap],
    [refusedInvoices(context), "sdi/Fattura scartata"],
    [doubledBills(context), ofDouble],
    [unpostedInvoices(context), "prima-nota/Registrare le fatture"],
  ];
  const isOfClients = ({ companyId }: Row) => about?.company?.includes(companyId) ?? true;
  // One text for each kind of flaw, however many rows have it, in the order of `ways`.
  return ways.flatMap(([found, text]) => (found.some(isOfClients) ? text : []));
}

/** What isn't sent yet, the papers that are missing, and the taxes that aren't paid: of a time all, else those that are late. */
function leftOpen(period: Period | undefined, rowsOf: RowsOf, context: AiContext): Row[] {
  const time: Query["time"] = period && { periods: [period], by: "taxPeriod" };
  // Without a period, open taxes would bring in those that aren't due yet, so only late ones are
  // taken.
  const others = (["requests", "taxes"] as const).flatMap(
    (rows) =>
      run({ rows: [rows], state: period || rows === "requests" ? "open" : "late", time, ask: "amount" }, rowsOf).rows,
  );
  return [...unfinishedOf(period, context), ...others];
}

/** "Prima di chiudere marzo c'è qualcosa che non quadra?", "posso fidarmi dei numeri?", "e gli altri clienti?" */
function allWrong(
  { period, besides, isAgain }: Check,
  missing: string | undefined,
  isAsked: IsAsked,
  rowsOf: RowsOf,
  context: AiContext,
): Told {
  const flaws = flawsOf(period, context).filter(isAsked);
  // Asked again, open things aren't listed a second time, and so the answer doesn't speak of late
  // ones either.
  const open = isAgain ? [] : leftOpen(period, rowsOf, context).filter(isAsked);
  const lines = (rows: readonly Row[]) => listOf(rows, (row) => rowLine(row, context));
  // That debit and credit balance is said only where the journal can be seen.
  const books = seesJournal(context) ? "dare e avere quadrano, " : "";
  const [isRight, but] = open.some(isLate)
    ? [`${books}nelle fatture non vedo errori`, ", ma c'è qualcosa di scaduto"]
    : ["tutto torna, per quanto posso controllare", ""];
  const ofAll = `${isRight} (nessuna ricevuta doppia, nessuna fattura scartata o non registrata)${but}.`;
  const others = besides?.length ? ", oltre a quanto ho già detto" : "";
  // The full all-clear is given only if no papers are missing and no `besides` was handed over;
  // even an empty list leads to the narrower sentence.
  const isFine = missing || besides ? `nei documenti arrivati non vedo errori${others}.` : ofAll;
  const found = flaws.length > 0 ? `${missing ? "" : "non tutto torna, "}da controllare:` : isFine;
  const text = [
    ...(missing ? [`Non tutto torna. ${missing}`] : []),
    upperFirst(period ? `${periodLabel(period)}: ${found}` : found),
    ...lines(flaws),
    ...(open.length > 0 ? ["Restano aperti:"] : []),
    ...lines(open),
  ];
  // Both bills of each double are named, too, whatever the period, so this may name more than the
  // lines show.
  return toldOf(text.join("\n"), [...bothOf(allDoubles(context)).filter(isAsked), ...flaws, ...open]);
}
