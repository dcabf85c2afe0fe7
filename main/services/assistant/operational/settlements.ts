/*
 * Tells how much is still to be collected and paid on invoices, and how to record it. The posted
 * invoices are matched with their settlements to get what is left on each, then split into sales
 * and purchases. The intent, or else the wording, decides which side is reported. For each side
 * the amounts line gives the total, the largest parties and the overdue documents, oldest first.
 * The text on how to record a payment is the same whether or not anything is open.
 */
import { openAmount } from "../../../../shared/amounts";
import type { Invoice, OperationalIntent } from "../../../../shared/contracts";
import { formatEuro } from "../../../../shared/format";
import { documentName } from "../../../../shared/invoices";
import { ascending, descending, groupBy } from "../../../../shared/lists";
import { exceeds, sumMoney } from "../../../../shared/money";
import { invoiceCounterpartyName } from "../../common/counterparties";
import type { AiContext } from "../context";
import { isOverdue } from "../open-work";
import type { Question } from "../question";
import { formatIsoDate } from "../text";
import { type OperationalAnswerParts, professionalLine } from "./parts";

/** What a question on collections and payments is about. A question without a line here is about both. */
const cycles: { [Intent in OperationalIntent]?: Invoice["cycle"] } = {
  dove_registro_incasso: "attiva",
  registra_incasso_fattura: "attiva",
  incasso_parziale: "attiva",
  prima_nota_incasso: "attiva",
  registra_pagamento_fornitore: "passiva",
  pagamento_parziale: "passiva",
};

/** Who speaks of his customers or of his suppliers alone; nothing for a question on both. */
function askedCycle({ asked: text }: Question): Invoice["cycle"] | undefined {
  // Only the wording is looked at. "Chi mi deve pagare" matches the sales pattern alone, "a chi
  // devo pagare" the purchases one.
  const ofSales =
    /\b(mi|ci) (dev|pag)|\bnon (mi |ci )?(ha|hanno|pagano)\b|\bincass|\briscuot|\bclient|\bricevere\b|\bprendere\b|\bmoros|\barriv|\bsollecit|\bcrediti\b/.test(
      text,
    );
  const ofPurchases =
    /\b(devo|dobbiamo|ho da) (ancora )?(pagare|saldare|dare)\b|\ba chi\b|\bfornitor|\bdebiti\b|\b(ho|abbiamo) (gia )?pagato\b|\b(devo|dobbiamo) soldi\b/.test(
      text,
    );
  // Equal means that both patterns matched, as with "clienti e fornitori", or neither did. In both
  // cases no side can be preferred.
  if (ofSales === ofPurchases) return undefined;
  return ofSales ? "attiva" : "passiva";
}

/** What is still to be collected and paid, and where it is recorded. */
export function settlementGuidanceAnswer(
  context: AiContext,
  intent: OperationalIntent,
  question: Question,
): OperationalAnswerParts {
  const settled = new Map(context.settledInvoices.map((invoice) => [invoice.id, invoice]));
  // Credit notes (TD04) are left out, as they are not amounts to be collected or paid in
  // themselves. An invoice without an accounting movement isn't posted yet and doesn't count
  // either.
  const posted = context.invoices.filter(({ type, accountingMovementId }) => type !== "TD04" && accountingMovementId);
  // An invoice without an entry in the map is passed on with undefined as its settlement. Those
  // with nothing left above zero drop out here, so later steps can rely on a positive residual.
  const open = posted
    .map((invoice) => ({ invoice, residual: openAmount(invoice, settled.get(invoice.id)) }))
    .filter(({ residual }) => exceeds(residual, 0));
  const toCollect = open.filter(({ invoice }) => invoice.cycle === "attiva");
  const toPay = open.filter(({ invoice }) => invoice.cycle === "passiva");
  // The intent's own side comes first, then the wording, then both. The result is one of the three
  // arrays itself, not a copy, and the amounts below depend on that.
  const asked = { attiva: toCollect, passiva: toPay, both: open }[cycles[intent] ?? askedCycle(question) ?? "both"];

  const guidance = {
    action:
      'Registra l\'operazione dalla fattura aperta, da "Clienti e fornitori", da "Prima Nota" con "Registra incasso/pagamento" oppure dalla riconciliazione bancaria, quando esiste un movimento collegabile. Per un importo parziale inserisci la quota: il residuo resta aperto fino al saldo.',
    professional: professionalLine(context, false),
  };
  if (asked.length === 0) {
    return {
      situation: `Non risultano fatture aperte compatibili nei dati e nel periodo visibili. Le fatture registrate contabilmente controllate sono ${posted.length}.`,
      missing:
        "Il pulsante puo non comparire se la fattura e in bozza, non e registrata in contabilita, e gia saldata, e fuori periodo oppure non e sincronizzata.",
      ...guidance,
    };
  }
  // Adds up what was paid on posted invoices, including those fully settled, which are no longer
  // among the open ones. Without a settlement an invoice adds 0.
  const settledOn = (side: Invoice["cycle"]) =>
    formatEuro(
      sumMoney(
        posted.filter(({ cycle }) => cycle === side),
        ({ id }) => settled.get(id)?.paid ?? 0,
      ),
    );
  // The comparisons are by identity: if both sides are asked, the array is neither of the two, and
  // both lines appear. Copying an array when choosing it would make both lines appear every time.
  // Parts that are false or empty are removed before joining.
  const amounts = [
    /\bincassato\b/i.test(question.asked) && `Incassati finora ${settledOn("attiva")}.`,
    /\b(ho|abbiamo) (gia )?pagato\b/.test(question.asked) && `Pagati finora ${settledOn("passiva")}.`,
    asked !== toPay && amountsLine(context, "Da incassare", toCollect),
    asked !== toCollect && amountsLine(context, "Da pagare", toPay),
  ];
  return {
    situation: [
      `Nei dati visibili risultano ${asked.length} fatture aperte compatibili con la richiesta (${toCollect.length} da incassare e ${toPay.length} da pagare).`,
      ...amounts.filter(Boolean),
    ].join("\n"),
    missing: "Prima di confermare verifica fattura, residuo, data, conto banca/cassa ed eventuale rata.",
    ...guidance,
  };
}

/**
 * An invoice with what is left to settle on it, which can be less than its total after a part
 * payment.
 */
interface OpenInvoice {
  invoice: Invoice;
  residual: number;
}

/** The whole amount, what of it is overdue, and who makes up most of it. */
function amountsLine(context: AiContext, label: string, open: OpenInvoice[]): string {
  if (open.length === 0) return "";
  const totalOf = (invoices: OpenInvoice[]) => sumMoney(invoices, ({ residual }) => residual);
  // Grouped by id and sorted by the sum, so a party with two open invoices of 200 and 300 ranks
  // with 500, ahead of one with a single invoice of 400.
  const parties = [...groupBy(open, ({ invoice }) => invoice.customerId).values()]
    .map((invoices) => ({
      name: invoiceCounterpartyName(context, invoices[0]!.invoice),
      total: totalOf(invoices),
    }))
    .sort(descending(({ total }) => total));
  const largest = listOf(parties, ({ name, total }) => `${name} ${formatEuro(total)}`, "altri");
  const amount = `${label} ${formatEuro(totalOf(open))}:${largest}`;
  // The filter makes a new array, so sorting by due date leaves the order of the open invoices as
  // it was. The longest overdue come first and are the ones shown when there are more than fit.
  const overdue = open.filter(({ invoice }) => isOverdue(invoice)).sort(ascending(({ invoice }) => invoice.dueDate));
  if (overdue.length === 0) return amount;
  const described = ({ invoice, residual }: OpenInvoice) =>
    `${documentName(invoice)} ${invoiceCounterpartyName(context, invoice)} ${formatEuro(residual)} dal ${formatIsoDate(invoice.dueDate)}`;
  return `${amount}\nScadute ${overdue.length} per ${formatEuro(totalOf(overdue))}:${listOf(overdue, described, "altre")}`;
}

/** The first ones below each other, and how many more there are. */
function listOf<Item>(items: readonly Item[], text: (item: Item) => string, others: "altri" | "altre"): string {
  // Seven items give five lines and then "altri 2"; five or fewer get no closing line. Each line
  // brings its own line break in front, so callers put the list straight after the colon.
  const lines = items.slice(0, 5).map(text);
  return [...lines, ...(items.length > 5 ? [`${others} ${items.length - 5}`] : [])]
    .map((line) => `\n- ${line}`)
    .join("");
}
