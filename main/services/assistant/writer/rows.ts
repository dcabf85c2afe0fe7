import { vatPaidByBuyer } from "../../../../shared/amounts";
import { daysBetween, latest, todayUtc } from "../../../../shared/dates";
import { formatEuro } from "../../../../shared/format";
import { exceeds, sumMoney } from "../../../../shared/money";
import { counted } from "../../../../shared/text";
import { recordsById } from "../../../storage/remember";
import { smallAmount } from "../../taxes/small-amounts";
import type { AiContext } from "../context";
import { daysOf } from "../executor/worth";
import type { Row } from "../query";
import { formatIsoDate, lowerFirst } from "../text";
import { isOfRunningTime } from "./figures";
import { companyName } from "./labels";

// One row in a line.

/** What our own log says of every refusal: its reason stands in the notice alone. */
const ofAnyRefusal = "Fattura scartata dallo SDI: e come se";

/** Of a refusal only what the exchange system says of its reason. */
export function refusalOf({ reason = "" }: Row): string | undefined {
  const [, error] = /Errore (.*?)\.?$/s.exec(reason) ?? [];
  return error ?? (reason.startsWith(ofAnyRefusal) ? undefined : reason.replace(/\.$/, "") || undefined);
}

const toPay: Partial<Record<Row["rows"], string>> = {
  sales: "da incassare",
  purchases: "da pagare",
  taxes: "da versare",
};
const wasPaid: Partial<Record<Row["rows"], string>> = { sales: "incassata", purchases: "pagata", taxes: "versata" };

function dueText(row: Row): string {
  const { dueDate, left = 0 } = row;
  // For what is to be paid back no day was agreed.
  if (!dueDate || left < 0) return "";
  const days = daysOf(row);
  if (dueDate >= todayUtc()) return `entro il ${formatIsoDate(dueDate)}`;
  return `scadenza ${formatIsoDate(dueDate)}, in ritardo di ${counted(days, "giorno", "giorni")}`;
}

/** "Da mandare entro il 22/02/2026". */
function sendingText({ sendBy, states }: Row): string | undefined {
  if (!sendBy) return undefined;
  const verb = states.includes("refused") ? "rimanda" : "manda";
  const isOver = sendBy < todayUtc();
  return `${isOver ? `andava ${verb}ta` : `da ${verb}re`} entro il ${formatIsoDate(sendBy)}`;
}

/** "Il 01/09/2026, 12 giorni dopo la scadenza del 20/08/2026". */
function paidText(row: Row, paidDate = row.paidDate): string {
  if (!paidDate) return "";
  const [payment, ...others] = row.payments ?? [];
  if (payment) return others.length > 0 ? paidInParts(row) : paidText(payment);
  const days = row.dueDate ? daysBetween(row.dueDate, paidDate) : 0;
  const late =
    days > 0 ? `, ${counted(days, "giorno", "giorni")} dopo la scadenza del ${formatIsoDate(row.dueDate!)}` : "";
  return `il ${formatIsoDate(paidDate)}${late}`;
}

/** "In 2 volte: 480,00 € il 30/06/2026 (rata 1 di 2), 482,10 € il 16/07/2026 (rata 2 di 2)". */
function paidInParts({ title: whole, payments = [] }: Row): string {
  const parts = payments.map((payment) => {
    const part = payment.title.slice(whole.length + 2);
    return `${formatEuro(payment.total)} ${paidText(payment)}${part && ` (${part})`}`;
  });
  return `in ${parts.length} volte: ${parts.join(", ")}`;
}

/** What has been paid of an invoice that is still open. */
function paidInPart({ rows, documentId = "", states, left = 0, total }: Row, { payments }: AiContext): string {
  const isOpen = (rows === "sales" || rows === "purchases") && states.includes("open") && exceeds(total, left);
  const moved = (isOpen && payments.get(documentId)) || [];
  const last = latest(moved.map(({ date }) => date));
  const sum = sumMoney(moved, ({ amount }) => amount);
  return last ? `${rows === "sales" ? "incassati" : "pagati"} ${formatEuro(sum)} il ${formatIsoDate(last)}, ` : "";
}

/** An invoice that is settled with less than its total: the State or a credit note has the rest. */
function paidForLess(row: Row, { payments }: AiContext): string | undefined {
  const { rows, documentId = "", states, total } = row;
  if (!(rows === "sales" || rows === "purchases") || !states.includes("paid")) return undefined;
  const sum = sumMoney(payments.get(documentId) ?? [], ({ amount }) => amount);
  const moved = `${rows === "sales" ? "incassati" : "pagati"} ${formatEuro(sum)} ${paidText(row)}`;
  return exceeds(sum, 0) && exceeds(total, sum) ? moved.trim() : undefined;
}

/** What was left on the evening of a day that is past. */
function openOn({ rows, leftOn, left = 0 }: Row): string | undefined {
  return leftOn && `${toPay[rows]} ${formatEuro(left)} al ${formatIsoDate(leftOn)}`;
}

/** How a row stands: what is left and until when, since when it is paid, why it was refused. */
function standingText(row: Row): string {
  const { rows, states, left, paid = 0, paidDate, total } = row;
  const is = (state: Row["states"][number]) => states.includes(state);
  const sending = sendingText(row);
  if (is("refused"))
    return [["scartata dallo SDI", refusalOf(row)].filter(Boolean).join(", errore "), sending]
      .filter(Boolean)
      .join(", ");
  if (is("draft")) {
    return `in bozza, non ancora emessa${is("open") && left ? `, già incassati ${formatEuro(-left)}` : ""}`;
  }
  const exchange = is("unsent") ? ["non ancora inviata allo SDI", sending].filter(Boolean).join(", ") : "";
  if (rows === "result") return exchange;
  if (rows === "requests" && is("done")) {
    const check = is("toCheck") ? ", da controllare" : "";
    return `caricato${paidDate ? ` il ${formatIsoDate(paidDate)}` : ""}${check}`;
  }
  if (rows === "reminders" && is("sent")) return `inviato il ${formatIsoDate(row.date!)}`;
  if (rows === "collections" || rows === "payments") {
    const moved = total < 0 ? "restituiti" : rows === "collections" ? "incassati" : "pagati";
    return `${moved} ${paidText(row, row.date)}`;
  }
  // Of a period's tax that is long due, and has no amount, nobody knows whether it was ever owed.
  if (rows === "taxes" && row.taxPeriod && is("late") && left === undefined && !row.kind.includes("duty"))
    return `non risulta versata, importo non noto, scadenza ${formatIsoDate(row.dueDate!)}`;
  if (is("open") && left === undefined)
    return [toPay[rows] && !row.kind.includes("duty") && "importo non noto", dueText(row)].filter(Boolean).join(", ");
  if (is("open") && left !== undefined) {
    const isWhole = !exceeds(total, left) && rows !== "taxes";
    const rest =
      left < 0
        ? `${rows === "purchases" ? "a tuo credito" : "da restituire"} ${formatEuro(-left)}`
        : `${toPay[rows]}${isWhole ? "" : ` ${row.isMinimum ? "almeno " : ""}${formatEuro(left)}`}`;
    const part = row.dues && row.dues.length > 1 ? `di cui ${formatEuro(row.dues[0]!.left!)} ` : "";
    const on = row.partPaidOn ? ` il ${formatIsoDate(row.partPaidOn)}` : "";
    return [exchange, paid > 0 && `versati ${formatEuro(paid)}${on}`, rest, `${part}${dueText(row)}`]
      .filter(Boolean)
      .join(", ");
  }
  if (row.kind.includes("creditNote")) return [exchange, row.fields?.purpose].filter(Boolean).join(", ");
  if (rows === "taxes" && is("paid") && exceeds(paid, row.paidAhead ?? 0) && row.paidAhead)
    return `versati ${formatEuro(paid - row.paidAhead)} ${paidText(row)}, dopo l'acconto di ${formatEuro(row.paidAhead)}`;
  if (rows === "taxes" && is("paid") && total > 0) {
    const together = row.paidWith
      ? `, insieme a ${row.paidWith} (fino a ${formatEuro(smallAmount)} può aspettare)`
      : "";
    return [`versati ${formatEuro(paid || total)}`, paidText(row)].filter(Boolean).join(" ") + together;
  }
  if (row.kind.includes("duty"))
    return is("done") ? "segnata come fatta" : `non segnata come fatta, scadenza ${formatIsoDate(row.dueDate!)}`;
  if (is("paid")) return [wasPaid[rows], paidText(row)].filter(Boolean).join(" ");
  if (rows === "taxes" && is("done") && row.credit) return `a credito di ${formatEuro(row.credit)}`;
  // Whoever has sent nothing isn't known to owe nothing.
  if (is("done") && row.isEmpty) return "nessun documento con IVA";
  return exchange || (is("done") ? "a posto" : "");
}

/** "Perché 3.800 e non 4.636?" A public body pays the VAT to the State. */
function vatOfBuyer({ rows, id, documentId = id, states }: Row, { invoices }: AiContext): string {
  const invoice = rows === "sales" && states.includes("open") && recordsById(invoices).get(documentId);
  return invoice && exceeds(vatPaidByBuyer(invoice), 0) ? ", l'IVA la versa il cliente allo Stato" : "";
}

/** VAT of a time that still runs, and what its advance leaves of it. */
function soFar({ total, left = 0, credit = 0, paidAhead = 0, leftWithUnsent, dueDate, taxPeriod }: Row): string {
  const then = leftWithUnsent === undefined || leftWithUnsent > 0 ? "" : "a credito di ";
  const more =
    leftWithUnsent === undefined || leftWithUnsent === left
      ? ""
      : `, con le fatture ancora da inviare ${then}${formatEuro(Math.abs(leftWithUnsent))}${then ? "" : " da versare"}`;
  if (total === 0 && credit > 0) return `a credito di ${formatEuro(credit)}${more}`;
  if (paidAhead === 0) return `${formatEuro(total)}${more}${dueDate ? `, entro il ${formatIsoDate(dueDate)}` : ""}`;
  const day = formatIsoDate(dueDate!);
  // Until it is over nobody knows that nothing will be left.
  const rest = exceeds(left, 0)
    ? `restano ${formatEuro(left)} da versare entro il ${day}`
    : `per ora non resta nulla da versare entro il ${day}, contano le fatture fino al ${formatIsoDate(taxPeriod!.to)}`;
  return `${formatEuro(total)}; tolto l'acconto di ${formatEuro(paidAhead)} ${rest}${more}`;
}

/** "Di chi sono le ritenute?" */
function payees({ partyName, fees = [] }: Row): string | undefined {
  const names = [...new Set(fees.map((fee) => fee.partyName))];
  return partyName ?? (names.length > 0 && names.length <= mostPayees ? names.join(", ") : undefined);
}

const mostPayees = 3;

/** "610,00 € compensati con nota di credito 10/2026", and on the note with the invoice. */
const setOffText = ({ setOff = [] }: Row) =>
  setOff.map(({ title, amount }) => `, ${formatEuro(Math.abs(amount))} compensati con ${lowerFirst(title)}`).join("");

/** "Fattura 8/2026 del 22/04/2026, Hotel Miramare Srl, 9.028,00 €: da incassare 5.028,00 €, ..." */
export function rowLine(row: Row, context: AiContext, isOfOne = context.companyCount === 1): string {
  const { title, companyId, rows, total } = row;
  const owner = !isOfOne && rows !== "companies" ? companyName(companyId, context) : undefined;
  const isNote = row.kind.includes("creditNote") && total < 0;
  const amount = exceeds(Math.abs(total), 0) && rows !== "taxes" ? formatEuro(isNote ? -total : total) : undefined;
  const standing = isOfRunningTime(row)
    ? `periodo ancora in corso, finora ${soFar(row)}`
    : (openOn(row) ??
      paidInPart(row, context) +
        (paidForLess(row, context) ?? standingText(row)) +
        setOffText(row) +
        vatOfBuyer(row, context));
  return [[owner, title, rows !== "parties" && payees(row), amount].filter(Boolean).join(", "), standing]
    .filter(Boolean)
    .join(": ");
}

/** What happens on a day, which isn't said again. */
export function onDay(day: string, line: string): string {
  return `${day}: ${line.replaceAll(`, entro il ${day}`, "")}.`;
}

/** The days on which something is still to fall due. */
export function daysAhead(rows: readonly Row[]): string[] {
  const days = rows.flatMap(({ dueDate = "" }) => (dueDate >= todayUtc() ? dueDate : []));
  return [...new Set(days)].sort();
}

export function listOf<Item>(items: readonly Item[], line: (item: Item) => string, most = 10): string[] {
  const more = items.length - most;
  return [...items.slice(0, most).map((item) => `- ${line(item)}`), ...(more > 0 ? [`- e altri ${more}`] : [])];
}
