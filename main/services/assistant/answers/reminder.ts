/*
 * Writes a payment reminder for one customer, to be copied by hand. The customer is the one named,
 * else one spoken of before, else the sole customer with late invoices. If that doesn't settle on
 * one, or he has nothing open, the answer is a short text that says so or asks for a name.
 */
import type { Counterparty } from "../../../../shared/contracts";
import { formatEuro } from "../../../../shared/format";
import { documentName } from "../../../../shared/invoices";
import { ascending } from "../../../../shared/lists";
import { exceeds } from "../../../../shared/money";
import type { AiContext } from "../context";
import { isOverdue } from "../open-work";
import type { Reading } from "../reading/reading";
import { formatIsoDate } from "../text";
import { type Answer, placeOf } from "./answer";
import { byParty, fitting, listOf, openOf, openSum } from "./invoices";
import { customersSpokenOf } from "./which-invoice";

// A text for whoever owes something.

/** "Come glielo scrivo, a quello in ritardo?" */
function onlyLateCustomer(context: AiContext): Counterparty[] {
  // The late sales invoices with something left to collect.
  const late = context.invoices.filter(
    (invoice) => invoice.cycle === "attiva" && isOverdue(invoice) && exceeds(openOf(invoice, context), 0),
  );
  // Several late invoices of one customer count once in the set. With two or more customers the
  // choice would be a guess, so the result is empty and reminderAnswer asks.
  const ids = new Set(late.map(({ customerId }) => customerId));
  return ids.size === 1 ? context.customers.filter(({ id }) => ids.has(id)) : [];
}

/** A text to copy for whoever owes something, the late invoices first. Nothing is sent. */
export function reminderAnswer(reading: Reading, context: AiContext): Answer {
  const named = reading.parties.length > 0 ? reading.parties : customersSpokenOf(reading, context);
  const parties = named.length > 0 ? named : onlyLateCustomer(context);
  // The late and amount conditions of the question are cleared, so that the reminder covers what
  // the customer has open and not just the invoice that prompted it.
  const open = fitting(
    context.invoices,
    { ...reading, parties, overdue: undefined, amount: undefined },
    context,
  ).filter((invoice) => invoice.cycle === "attiva" && exceeds(openOf(invoice, context), 0));
  const late = open.filter(isOverdue);
  // Late invoices push out those not yet due; if none is late, the coming ones are listed under a
  // milder heading. Oldest due date first.
  const asked = (late.length > 0 ? late : open).toSorted(ascending(({ dueDate }) => dueDate));
  const [first] = asked;
  // No first invoice means that nothing is open, which needs another text than an unclear
  // customer. In the second case the late debtors are listed to choose from.
  if (parties.length !== 1 || !first) {
    const owing = byParty(late, (invoice) => openOf(invoice, context), context);
    return {
      text:
        parties.length === 1
          ? `${parties[0]!.denominazione} non ha fatture da pagare: non c'e niente da sollecitare.`
          : `Dimmi per quale cliente e ti preparo il testo.${listOf(owing, ({ name, amount }) => `${name}: scaduti ${formatEuro(amount)}`, "altri", 8)}`,
    };
  }
  const invoices = asked.map(
    (invoice) =>
      `- fattura ${documentName(invoice)} del ${formatIsoDate(invoice.issueDate)}, scadenza ${formatIsoDate(invoice.dueDate)}: ${formatEuro(openOf(invoice, context))}`,
  );
  // The letter is signed by the company of the first invoice listed, and by the context's company
  // name if that one isn't found.
  return {
    text: [
      "Testo da copiare, non ho inviato nulla:",
      `Gentile ${parties[0]!.denominazione},`,
      late.length > 0 ? "ci risultano ancora da pagare:" : "le ricordiamo le prossime scadenze:",
      ...invoices,
      `In tutto ${formatEuro(openSum(asked, context))}. Le chiediamo di provvedere appena possibile; se ha gia pagato, non tenga conto di questo messaggio.`,
      "Cordiali saluti",
      context.companies.get(first.companyId)?.ragioneSociale ?? context.companyName,
    ].join("\n"),
    actions: [placeOf("open-items", "Apri partite aperte", "cash", context)],
  };
}
