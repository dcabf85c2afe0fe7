import type { InvoiceCycle, OperationalIntent } from "../../../../shared/contracts";
import { formatEuro } from "../../../../shared/format";
import { exceeds, sumMoney } from "../../../../shared/money";
import type { AiContext } from "../context";
import type { Reading } from "../reading/reading";
import type { Answer } from "./answer";
import { invoiceLines, openOf } from "./invoices";
import { professionalLine } from "./parts";

/** Which collection or payment is to be recorded, the first that fits. */
const intents: [OperationalIntent, RegExp, InvoiceCycle][] = [
  [
    "pagamento_parziale",
    /\bparzial.*fornitor|\bfornitor.*parzial|\bpagament.*parzial|\bparte al fornitor|\bacconto al fornitor/,
    "passiva",
  ],
  ["incasso_parziale", /\bparzial|\bparte\b|\bmeta\b|\bacconto|\bmeno\b/, "attiva"],
  ["prima_nota_incasso", /\bprima nota\b/, "attiva"],
  ["registra_pagamento_fornitore", /\bfornitor|\bpassiv|\bxfornitore|\bbollett/, "passiva"],
  ["registra_incasso_fattura", /\bfattur.*incass|\bincass.*fattur/, "attiva"],
];

/** Where a collection or a payment is recorded, and which invoices wait for it: those that are posted. */
export function recordingAnswer({ plain }: Reading, context: AiContext): Answer {
  const [intent, , cycle] = intents.find(([, form]) => form.test(plain)) ?? ["dove_registro_incasso", /./, "attiva"];
  const posted = context.invoices.filter(({ type, accountingMovementId }) => type !== "TD04" && accountingMovementId);
  const open = posted.filter((invoice) => exceeds(openOf(invoice, context), 0));
  const [toCollect, toPay] = (["attiva", "passiva"] as const).map((side) => open.filter((one) => one.cycle === side));
  const asked = cycle === "attiva" ? toCollect! : toPay!;
  return {
    intent,
    parts: {
      situation:
        asked.length > 0
          ? `Nei dati visibili risultano ${asked.length} fatture aperte compatibili con la richiesta (${toCollect!.length} da incassare e ${toPay!.length} da pagare).\n${cycle === "attiva" ? "Da incassare" : "Da pagare"} ${formatEuro(sumMoney(asked, (invoice) => openOf(invoice, context)))}:\n${invoiceLines(asked, context)}`
          : `Non risultano fatture aperte compatibili nei dati e nel periodo visibili. Le fatture registrate contabilmente controllate sono ${posted.length}.`,
      missing:
        asked.length > 0
          ? "Prima di confermare verifica fattura, residuo, data, conto banca/cassa ed eventuale rata."
          : "Il pulsante puo non comparire se la fattura e in bozza, non e registrata in contabilita, e gia saldata, e fuori periodo oppure non e sincronizzata.",
      action:
        'Registra l\'operazione dalla fattura aperta, da "Clienti e fornitori", da "Prima Nota" con "Registra incasso/pagamento" oppure dalla riconciliazione bancaria, quando esiste un movimento collegabile. Per un importo parziale inserisci la quota: il residuo resta aperto fino al saldo.',
      professional: professionalLine(context, false),
    },
  };
}

/** Why an invoice isn't where it is collected or paid. */
export function missingInvoiceAnswer(_reading: Reading, context: AiContext): Answer {
  const posted = context.invoices.filter(({ type, accountingMovementId }) => type !== "TD04" && accountingMovementId);
  const open = posted.filter((invoice) => exceeds(openOf(invoice, context), 0));
  const count = (cycle: InvoiceCycle) => open.filter((invoice) => invoice.cycle === cycle).length;
  const unposted = context.invoices.filter(
    (invoice) => !invoice.accountingMovementId && exceeds(openOf(invoice, context), 0),
  );
  return {
    parts: {
      situation: `Nei dati visibili risultano ${open.length} fatture aperte compatibili con la richiesta (${count("attiva")} da incassare e ${count("passiva")} da pagare).${unposted.length > 0 ? `\nNon ancora registrate in contabilita, e per questo non tra incassi e pagamenti:\n${invoiceLines(unposted, context)}` : ""}`,
      missing:
        "Il pulsante puo non comparire se la fattura e in bozza, non e registrata in contabilita, e gia saldata, e fuori periodo oppure non e sincronizzata.",
      action:
        'Apri la fattura: se c\'e "Registra in contabilita", registrala; poi comparira tra gli incassi o i pagamenti.',
      professional: professionalLine(context, false),
    },
  };
}
