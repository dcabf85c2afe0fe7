import type { Invoice, TaxId } from "../../../../shared/contracts";
import { todayUtc } from "../../../../shared/dates";
import { exceeds } from "../../../../shared/money";
import { isVatAdvance } from "../../../../shared/studio";
import type { AiContext } from "../context";
import type { Kind, Row } from "../query";
import { invoiceRows } from "../rows/documents";
import { standing } from "../rows/standing";
import { workRow } from "../rows/work";
import { formatIsoDate } from "../text";

// What an everyday answer counts, one by one: names, amounts and days as in every other answer.

interface Item {
  id: string;
  companyId: string;
  title: string;
  dueDate?: string;
}

interface Payment extends Item {
  dueDate: string;
  amount?: number;
  pays?: TaxId;
}

interface Entry extends Item {
  date: string;
  amount?: number;
  partyName?: string;
}

const blank = { matter: [], kind: [], net: 0, total: 0 } satisfies Partial<Row>;

export function invoicesCounted(invoices: readonly Invoice[], context: AiContext): Row[] {
  return invoiceRows(invoices, context);
}

/** Something that is only to be done. */
export const toDo = (item: Item): Row => workRow(item);

/** What has no amount yet is told as unknown, and the VAT of a month that still runs isn't owed. */
export function toPay({ id, companyId, title, dueDate, amount = 0, pays }: Payment, kind: Kind[] = []): Row {
  const left = exceeds(amount, 0) && !kind.includes("duty") ? amount : undefined;
  const isRunning = pays?.tax === "iva" && pays.period >= todayUtc().slice(0, 7);
  const isApart = isRunning && !isVatAdvance({ pays, dueDate });
  const money = { net: amount, total: amount, left, states: isApart ? [] : standing(left, dueDate) };
  return { ...blank, rows: "taxes", id, companyId, title, kind, dueDate, ...money, isApart };
}

/** Money or a paper of a day, which is neither owed nor paid. */
export function entered({ id, companyId, title, amount = 0, date, partyName }: Entry): Row {
  const named = {
    title: `${title} del ${formatIsoDate(date)}`,
    partyName: title.includes(partyName ?? "") ? undefined : partyName,
  };
  return { ...blank, rows: "journal", id, companyId, ...named, date, net: amount, total: amount, states: [] };
}
