import { openAmount } from "../../../../shared/amounts";
import type { Invoice, OperationalIntent } from "../../../../shared/contracts";
import { formatEuro } from "../../../../shared/format";
import { exceeds, sumMoney } from "../../../../shared/money";
import type { AiContext } from "../context";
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

/** Where a collection or payment is recorded, and on which invoices it can be. */
export function settlementGuidanceAnswer(context: AiContext, intent: OperationalIntent): OperationalAnswerParts {
  const settled = new Map(context.settledInvoices.map((invoice) => [invoice.id, invoice]));
  const residual = (invoice: Invoice) => openAmount(invoice, settled.get(invoice.id));
  const posted = context.invoices.filter(({ type, accountingMovementId }) => type !== "TD04" && accountingMovementId);
  const open = posted.filter((invoice) => exceeds(residual(invoice), 0));
  const toCollect = open.filter(({ cycle }) => cycle === "attiva");
  const toPay = open.filter(({ cycle }) => cycle === "passiva");
  const asked = open.filter(({ cycle }) => cycle === (cycles[intent] ?? cycle));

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
  return {
    situation: `Nei dati visibili risultano ${asked.length} fatture aperte compatibili con la richiesta (${toCollect.length} da incassare e ${toPay.length} da pagare). Residuo da incassare ${formatEuro(sumMoney(toCollect, residual))}, da pagare ${formatEuro(sumMoney(toPay, residual))}.`,
    missing: "Prima di confermare verifica fattura, residuo, data, conto banca/cassa ed eventuale rata.",
    ...guidance,
  };
}
