/*
 * Reports which payment reminders were prepared, for whom and in what state, with the newest
 * first. Reminders are tied to customers through their invoices, so an index of invoices by id
 * serves both the filter and the lines.
 */
import type { PaymentReminder } from "../../../../shared/contracts";
import { descending } from "../../../../shared/lists";
import { recordsById } from "../../../storage/remember";
import { invoiceCounterpartyName } from "../../common/counterparties";
import type { AiContext } from "../context";
import { asksWhether } from "../reading/invoice";
import { isWithin } from "../reading/periods";
import type { Reading } from "../reading/reading";
import { formatIsoDate } from "../text";
import { type Answer, placeOf } from "./answer";
import { listOf, readLine, whoOf } from "./invoices";
import { invoiceLabel } from "./parts";
import { customersSpokenOf } from "./which-invoice";

/**
 * Typed by the status itself, so a status added to the contract without a wording here fails to
 * compile.
 */
const states: Record<PaymentReminder["status"], string> = {
  bozza: "in bozza",
  in_coda: "in coda",
  inviato: "inviato",
  incerto: "inviato, senza conferma",
  errore: "non partito",
};

/** Whether customers were reminded of what they owe, and when. */
export function remindersAnswer(reading: Reading, context: AiContext): Answer {
  const parties = reading.parties.length > 0 ? reading.parties : customersSpokenOf(reading, context);
  const ids = new Set(parties.map(({ id }) => id));
  const invoices = recordsById(context.invoices);
  // With no customer given nothing is filtered out. With one given, a reminder whose invoice isn't
  // found gets "" as customer and drops out. The filters make a new array, so the sort in place
  // doesn't disturb the order in the context.
  const found = context.reminders
    .filter(({ invoiceId }) => ids.size === 0 || ids.has(invoices.get(invoiceId)?.customerId ?? ""))
    .filter(({ createdAt }) => !reading.time || isWithin(reading.time.period, createdAt))
    .sort(descending(({ createdAt }) => createdAt));
  // An unconfirmed sending counts as sent; drafts, queued and failed ones don't.
  const isSent = found.some(({ status }) => status === "inviato" || status === "incerto");
  // A reminder without sentAt is dated by the day it was created.
  const lines = listOf(
    found,
    ({ invoiceId, createdAt, sentAt = createdAt, status }) => {
      const invoice = invoices.get(invoiceId);
      // Without its invoice a reminder is still listed, with state and day but no name.
      const of = invoice ? `${invoiceLabel(invoice)}, ${invoiceCounterpartyName(context, invoice)}: ` : "";
      return `${of}${states[status]} il ${formatIsoDate(sentAt.slice(0, 10))}`;
    },
    "altri",
  );
  // "Si" or "No" is given just to a question that asks whether, judged on reading.itself where
  // there is one. A count of zero is falsy, so it reads "nessuno registrato".
  return {
    verdict: asksWhether((reading.itself ?? reading).plain) ? (isSent ? "Si" : "No") : undefined,
    said: `${readLine(reading.time?.period.label, "solleciti di pagamento", whoOf({ parties }, "attiva"))}: ${found.length || "nessuno registrato"}.${lines}`,
    text: "Contano i solleciti preparati in Telvara: quelli scritti o detti altrove non compaiono.",
    amount: found.length,
    actions: [placeOf("open-items", "Apri partite aperte", "cash", context)],
  };
}
