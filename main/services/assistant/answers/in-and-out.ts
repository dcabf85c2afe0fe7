/*
 * Answers how much money came in and went out, counted on the day of payment where one is
 * recorded. A period that starts after today goes to openAnswer instead, which tells what is still
 * open. Otherwise flowIn sums one period from invoice payments, paid cash documents and F24 items,
 * and runs again for each month or compared part to fill the list. The totals make up the main
 * sentence, their sources the details under it.
 */
import { todayUtc } from "../../../../shared/dates";
import { formatEuro } from "../../../../shared/format";
import { exceeds, roundMoney, sumMoney } from "../../../../shared/money";
import type { AiContext } from "../context";
import { type AskedPeriod, isWithin, monthsOf, ofMonths } from "../reading/periods";
import type { Reading } from "../reading/reading";
import { hasModule } from "../roles";
import { type Answer, placeOf } from "./answer";
import { whetherMore } from "./comparison";
import { listOf, readLine } from "./invoices";
import { openAnswer } from "./open-invoices";
import { yearOf } from "./over-time";
import { professionalLine } from "./parts";

// The money that has come and gone, whatever it was for.

interface Flow {
  label: string;
  collected: number;
  takings: number;
  suppliers: number;
  taxes: number;
  expenses: number;
  came: number;
  went: number;
}

function flowIn(period: AskedPeriod, context: AiContext): Flow {
  // Payments are filtered by their own date, not the invoice's: an invoice of September paid half
  // in October and half in November counts half in each. One without payments adds nothing.
  const ofCycle = (asked: "attiva" | "passiva") =>
    sumMoney(
      context.invoices
        .filter(({ cycle }) => cycle === asked)
        .flatMap(({ id }) => context.payments.get(id) ?? [])
        .filter(({ date }) => isWithin(period, date)),
      ({ amount }) => amount,
    );
  // Documents of type f24 stay out because taxes are summed from f24Items below. A paid document
  // with no paidAt counts on its own date.
  const receipts = context.cashDocuments.filter(
    ({ type, paymentStatus, paidAt, date }) =>
      type !== "f24" && type !== "estratto_conto" && paymentStatus === "pagato" && isWithin(period, paidAt || date),
  );
  const ofReceipts = (side: "entrata" | "uscita") =>
    sumMoney(
      receipts.filter(({ direction }) => direction === side),
      ({ total }) => total,
    );
  const [collected, takings] = [ofCycle("attiva"), ofReceipts("entrata")];
  const [suppliers, expenses] = [ofCycle("passiva"), ofReceipts("uscita")];
  // An item without paidAt is left out; no other date stands in for it, unlike for the receipts
  // above.
  const taxes = sumMoney(
    context.f24Items.filter(({ paidAt }) => paidAt && isWithin(period, paidAt)),
    ({ amount }) => amount,
  );
  const came = roundMoney(collected + takings);
  const went = roundMoney(suppliers + taxes + expenses);
  return { label: period.label, collected, takings, suppliers, taxes, expenses, came, went };
}

/**
 * Parts that don't exceed zero are dropped, and with none left the text is "niente".
 */
function partsText(parts: [name: string, amount: number][]): string {
  const told = parts.filter(([, amount]) => exceeds(amount, 0));
  return told.map(([name, amount]) => `${name} ${formatEuro(amount)}`).join(", ") || "niente";
}

/** "E entrato piu di quanto e uscito?", "entrate e uscite di ottobre" */
export function inAndOutAnswer(reading: Reading, context: AiContext): Answer {
  // What is to come is still open.
  if (reading.time && reading.time.period.from > todayUtc()) return openAnswer("attiva", "passiva")(reading, context);
  const period = yearOf(reading);
  const flow = flowIn(period, context);
  const { collected, takings, suppliers, taxes, expenses, came, went } = flow;
  // "Di piu o di meno di ottobre?" is told by both times.
  const more = period.parts
    ? {}
    : whetherMore({ label: "uscite", amount: went }, { label: "entrate", amount: came }, reading);
  const months = monthsOf(period).map((month) => ofMonths(Number(month.slice(0, 4)), Number(month.slice(5))));
  // Compared parts are taken as they are. A single month isn't broken down, since its one line
  // would repeat the total, and months that begin after today are skipped.
  const times = period.parts ?? (months.length > 1 ? months.filter(({ from }) => from <= todayUtc()) : []);
  const lines = listOf(
    times.map((time) => flowIn(time, context)),
    (one) => `${one.label}: entrati ${formatEuro(one.came)}, usciti ${formatEuro(one.went)}`,
    "altri",
    12,
  );
  // Settles where the lines go: into the main sentence when times are compared or reading.each is
  // set, otherwise into the details.
  const isOfTimes = period.parts !== undefined || reading.each !== undefined;
  // Positive when more came in: 1.000 in and 1.200 out give -200, told as 200,00 € "in piu
  // usciti". The sign stays in amount, while the text names the side in words.
  const change = roundMoney(came - went);
  const rest = change === 0 ? "in pari" : `${formatEuro(Math.abs(change))} in piu ${change > 0 ? "entrati" : "usciti"}`;
  // Spread first, so that the fields set below win over those of the same name in the comparison.
  return {
    ...more,
    said: `${readLine(period.label, "soldi")}: entrati ${formatEuro(came)}, usciti ${formatEuro(went)}, ${rest}.${isOfTimes ? lines : ""}`,
    amount: change,
    parts: {
      situation: `entrati: ${partsText([
        ["clienti", collected],
        ["altri incassi", takings],
      ])}; usciti: ${partsText([
        ["fornitori", suppliers],
        ["F24", taxes],
        ["scontrini e altre spese", expenses],
      ])}.${isOfTimes ? "" : lines}`,
      missing: hasModule(context, "cash")
        ? "Contano i movimenti registrati, IVA compresa: stipendi, prelievi e spese non inserite mancano."
        : "Contano solo i pagamenti delle fatture, IVA compresa: F24 e altre spese non li vedi.",
      action: 'Apri "Spese, F24 e banca" per i movimenti di cassa e banca.',
      professional: professionalLine(context, false),
    },
    actions: [placeOf("open-cash", "Apri spese, F24 e banca", "cash", context)],
  };
}
