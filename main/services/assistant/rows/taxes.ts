import type { Company, FiscalDeadline, VatSettlement } from "../../../../shared/contracts";
import { dateIso, isValidPeriod, monthLabel, monthsOfQuarter, todayUtc } from "../../../../shared/dates";
import { isFiscalDeadlineClosedStatus } from "../../../../shared/studio";
import { vatPeriodMonths } from "../../../../shared/vat";
import { asksForPayment } from "../../vat/fiscal-calendar";
import type { AiContext } from "../context";
import type { Kind, Period, Row } from "../query";
import { standing } from "./standing";

// What is owed to the State, and what is only to be handed in.

export function monthsPeriod(months: readonly string[]): Period {
  const [year, month] = months.at(-1)!.split("-").map(Number) as [number, number];
  return { from: `${months[0]}-01`, to: dateIso(year, month + 1, 0) };
}

/** "2026-07", "2026-Q1" or "2026" as its days; nothing for the words of a deadline that was entered by hand. */
function periodOf(text: string): Period | undefined {
  const [, year, quarter] = /^(\d{4})(?:[- ]Q([1-4]))?$/.exec(text) ?? [];
  if (isValidPeriod(text)) return monthsPeriod([text]);
  if (quarter) return monthsPeriod(monthsOfQuarter(`${year}-${String(Number(quarter) * 3).padStart(2, "0")}`));
  return year ? { from: `${year}-01-01`, to: `${year}-12-31` } : undefined;
}

function vatRow(settlement: VatSettlement, company: Company): Row {
  const { companyId, period, dueDate, owed, toPay, balance, remainingCredit } = settlement;
  const months = vatPeriodMonths(company, period);
  const quarter = `${Math.ceil(Number(period.slice(5)) / 3)}° trimestre ${period.slice(0, 4)}`;
  const isRunning = period >= todayUtc().slice(0, 7);
  return {
    rows: "taxes",
    id: `iva-${companyId}-${period}`,
    title: `IVA ${months.length > 1 ? quarter : monthLabel(period)}`,
    companyId,
    matter: [],
    kind: ["iva", "f24"],
    date: dueDate,
    dueDate,
    taxPeriod: monthsPeriod(months),
    net: balance,
    total: owed,
    left: toPay,
    states: isRunning ? [] : owed > 0 ? standing(toPay, dueDate) : ["done"],
    isApart: isRunning,
    credit: remainingCredit,
  };
}

const dutyKinds = new Set<string>(["lipe", "cu", "iva_annuale", "redditi", "770", "bilancio"] satisfies Kind[]);
const taxKinds: Partial<Record<FiscalDeadline["type"], Kind[]>> = {
  acconti_saldi: ["irpef", "ires", "irap"],
  contributi: ["inps"],
  manuale: [],
};

function deadlineRow(deadline: FiscalDeadline): Row {
  const { id, companyId, type, title, period, dueDate, amount, status, detail } = deadline;
  const isDone = isFiscalDeadlineClosedStatus(status);
  const isDuty = dutyKinds.has(type);
  const left = isDone ? 0 : amount;
  // Nobody says of what had only to be handed in whether it was.
  const isForgotten = isDuty && dueDate < todayUtc();
  return {
    rows: "taxes",
    id,
    title,
    companyId,
    matter: [title, detail],
    kind: [...(taxKinds[type] ?? [type as Kind]), isDuty ? "duty" : "f24"],
    date: dueDate,
    dueDate,
    taxPeriod: periodOf(period),
    net: amount ?? 0,
    total: amount ?? 0,
    left: isDuty ? undefined : left,
    states: isForgotten ? [] : isDone ? ["done", "paid"] : standing(left, dueDate),
    isApart: isForgotten,
  };
}

export function taxRows(context: AiContext): Row[] {
  const { vatSettlements, deadlines, companies } = context;
  const others = deadlines.filter(
    (deadline) =>
      (asksForPayment(deadline) && deadline.type !== "f24") ||
      dutyKinds.has(deadline.type) ||
      deadline.type === "manuale",
  );
  return [
    ...vatSettlements.map((settlement) => vatRow(settlement, companies.get(settlement.companyId)!)),
    ...others.map(deadlineRow),
  ];
}
