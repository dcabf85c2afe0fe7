/*
 * Words the answer for a query that found nothing. The special cases come first and return at
 * once: duties the role can't see, an invoice that was not issued, a customer with nothing to pay
 * yet, a period still running. What is left gets one general sentence, put together from a
 * verdict, what was read, and a zero or a "nobody".
 */
import { todayUtc } from "../../../../shared/dates";
import { formatEuro } from "../../../../shared/format";
import type { AiContext } from "../context";
import { type Found, isForgotten } from "../executor/found";
import { type Kind, times } from "../query";
import { duties, seesDuties } from "../rows/taxes";
import { isOfMoney } from "./figures";
import { listed, partyNames } from "./labels";
import { rowLine } from "./rows";
import { isOfNamed, unissuedIn } from "./states";
import { nextTo, yesOrNo } from "./verdict";

// Where there is nothing.

const unfollowed: ReadonlySet<Kind> = new Set(["tributi_locali", "inps", "inail", "irpef", "ires", "irap"]);

export const closedText = "con il tuo ruolo non vedi questa parte. Chiedi a chi tiene la contabilità o allo studio.";

export function nothing(found: Found, read: string, context: AiContext): string[] {
  const { query, holds, nearest } = found;
  // "Le dichiarazioni sono partite?"
  if (query.only?.kind?.some((kind) => duties.has(kind)) && query.rows.join() === "taxes" && !seesDuties(context))
    return [`${read}: ${closedText}`];
  // Of a tax that nobody follows here "0,00" would say that there is nothing to pay.
  const isAhead = query.rows.includes("taxes") && query.time?.periods.every(({ from }) => from > todayUtc());
  // A query that names no kind counts as followed, but one unfollowed kind among several is enough
  // to lose the zero, and so are taxes whose periods all start after today.
  const isFollowed =
    !isAhead && (query.only?.kind?.every((kind) => !unfollowed.has(kind) && !duties.has(kind)) ?? true);
  const isKnown = !found.apart.some(isForgotten);
  // Sales with no rows give "0,00 €, non risulta nulla", while "inps" gives "non risulta nulla nei
  // tuoi dati", without a figure.
  const isZero = isKnown && isOfMoney(query) && !Array.isArray(query.ask) && !query.only?.matter && isFollowed;
  const where = nearest && query.time ? " in questo periodo" : isZero ? "" : " nei tuoi dati";
  const isOfThem = query.per === "party" || query.per === "company";
  const none = isOfThem ? "nessuno, " : isZero ? `${formatEuro(0)}, ` : "";
  // "La fattura di Rossi com'è finita?" It was refused.
  const [other] = isOfNamed(found) ? unissuedIn(found) : [];
  // With a state in the query the general sentence below answers instead.
  if (other && !query.state) return [`${query.ask === "whether" ? "Non ancora. " : ""}${rowLine(other, context)}.`];
  // "Paga puntuale?" He has had nothing to pay yet.
  if (query.state === "inTime" && query.only?.party && isOfMoney(query))
    return [`${listed(partyNames(query.only.party, context))}: finora non c'era nulla da pagare.`];
  // "Posso chiudere giugno?" on the 9th
  const isOfClosing = query.rows.join() === "work" && query.only?.kind?.join() === "closure";
  // A period that ends today is still running. Without a time this is falsy, so the closure gets
  // the general sentence.
  const isRunning = query.time?.by === "taxPeriod" && query.time.periods.every(({ to }) => to >= todayUtc());
  if (isOfClosing && isRunning) return [`${read}: il periodo non è ancora finito.`, ...nextTo(found, context)];
  // "Mesi in perdita?"
  const isOfBound = query.per !== undefined && (query.atLeast ?? query.atMost) !== undefined;
  const nobody = times.has(query.per) ? "nessun periodo" : "nessuno";
  // With a bound per group, "nobody" replaces the whole phrase, zero and place included, since
  // rows may exist that just don't reach the bound.
  const said = isOfBound ? nobody : `${none}non risulta nulla${where}`;
  // What nobody has asked for isn't missing.
  const isOpen = query.rows.join() === "requests" && query.state === "open" && query.ask === "whether";
  const verdict = holds === undefined && !isOpen ? "" : query.ask === "why" ? "Non risulta così. " : yesOrNo(found);
  return [`${verdict}${read}: ${said}.`, ...nextTo(found, context)];
}
