import type { InvoiceDraftPayload, InvoiceInstallment, InvoicePensionFund, InvoiceWithholding } from "./contracts";
import { isValidIsoDate } from "./dates";
import { formatEuro } from "./format";
import { paymentReasonRefusal } from "./invoices";
import { agree, isAmount, isPercentage, roundMoney, sumMoney } from "./money";
import { filledText } from "./text";

// What keeps a document from being written. The editor leads to the field; the services refuse the request.

export interface DraftFault {
  message: string;
  /** As the editor names it. */
  field: string;
  /** Which of the lines or instalments has it. */
  row?: number;
}

type Rule = [isBroken: boolean, field: string, message: string | undefined];

/** The first thing that is wrong with a document, apart from its instalments. */
export function draftFault(draft: InvoiceDraftPayload): DraftFault | undefined {
  const { customerId, issueDate, dueDate, lines, withholding, pensionFund } = draft;
  return (
    firstBroken([
      [!customerId, "customerId", "Cliente obbligatorio."],
      [!isValidIsoDate(issueDate), "issueDate", "Data emissione non valida. Usa il formato AAAA-MM-GG."],
      [!isValidIsoDate(dueDate), "dueDate", "Data scadenza non valida. Usa il formato AAAA-MM-GG."],
      [dueDate < issueDate, "dueDate", "La scadenza non puo precedere la data di emissione."],
      [!lines?.length, "description", "Inserisci almeno una riga nel documento."],
    ]) ??
    firstOf(lines, lineRules) ??
    (pensionFund && firstBroken(fundRules(pensionFund))) ??
    (withholding && firstBroken(withholdingRules(withholding)))
  );
}

/** What is wrong with a payment plan that has to come to an amount. */
export function planFault(
  plan: readonly Omit<InvoiceInstallment, "id">[],
  issueDate: string,
  due: number,
): DraftFault | undefined {
  const planned = sumMoney(plan, ({ amount }) => amount);
  const message = `Il totale delle rate (${formatEuro(planned)}) deve coincidere con il netto (${formatEuro(due)}).`;
  return (
    firstOf(plan, (installment, row) => installmentRules(installment, row, issueDate)) ??
    firstBroken([[!agree(planned, due), "installmentAmount", message]])
  );
}

function firstBroken(rules: Rule[], row?: number): DraftFault | undefined {
  const [, field, message] = rules.find(([isBroken]) => isBroken) ?? [];
  return field && message ? { field, message, row } : undefined;
}

function firstOf<Item>(items: readonly Item[], rulesOf: (item: Item, row: number) => Rule[]): DraftFault | undefined {
  for (const [index, item] of items.entries()) {
    const fault = firstBroken(rulesOf(item, index + 1), index + 1);
    if (fault) return fault;
  }
  return undefined;
}

function lineRules(line: InvoiceDraftPayload["lines"][number], row: number): Rule[] {
  const { description, quantity, unitPrice, vatRate, vatNature } = line;
  return [
    [!filledText(description), "description", `Riga ${row}: inserisci la descrizione.`],
    [!(quantity > 0), "quantity", `Riga ${row}: la quantita deve essere maggiore di zero.`],
    [!isAmount(unitPrice), "unitPrice", `Riga ${row}: il prezzo non puo essere negativo.`],
    [!isPercentage(vatRate), "vatRate", `Riga ${row}: aliquota IVA non valida.`],
    [vatRate === 0 && !vatNature, "vatNature", `Riga ${row}: seleziona la natura IVA per l'aliquota 0%.`],
    [vatRate > 0 && Boolean(vatNature), "vatNature", `Riga ${row}: la natura IVA va indicata solo con l'aliquota 0%.`],
  ];
}

function fundRules(fund: InvoicePensionFund): Rule[] {
  const { fundType, taxableAmount, rate, contributionAmount, vatRate, vatNature } = fund;
  return [
    [!/^TC(?:0[1-9]|1\d|2[0-2])$/.test(fundType), "fundType", "Tipo cassa previdenziale non valido."],
    [!(taxableAmount > 0), "fundTaxable", "L'imponibile della cassa previdenziale deve essere maggiore di zero."],
    [!isCharged(rate), "fundRate", "Inserisci un'aliquota valida per la cassa previdenziale."],
    [
      !agree(contributionAmount, (taxableAmount * rate) / 100),
      "fundTaxable",
      "Il contributo previdenziale non coincide con imponibile e aliquota.",
    ],
    [!isPercentage(vatRate), "fundVatRate", "Aliquota IVA della cassa previdenziale non valida."],
    [
      vatRate === 0 && !vatNature,
      "fundVatNature",
      "Seleziona la natura IVA applicabile alla cassa previdenziale con aliquota 0%.",
    ],
    [
      vatRate > 0 && Boolean(vatNature),
      "fundVatNature",
      "La natura IVA della cassa previdenziale va indicata solo con l'aliquota 0%.",
    ],
  ];
}

function withholdingRules({ type, taxableAmount, rate, amount, paymentReason }: InvoiceWithholding): Rule[] {
  const refusal = paymentReasonRefusal(paymentReason);
  return [
    [!/^RT0[1-6]$/.test(type), "withholdingType", "Tipo ritenuta non valido."],
    [!(taxableAmount > 0), "withholdingTaxable", "L'imponibile della ritenuta deve essere maggiore di zero."],
    [!isCharged(rate), "withholdingRate", "Inserisci un'aliquota valida per la ritenuta."],
    [
      !agree(amount, (taxableAmount * rate) / 100),
      "withholdingTaxable",
      "L'importo della ritenuta non coincide con imponibile e aliquota.",
    ],
    [refusal !== undefined, "withholdingReason", refusal],
  ];
}

function isCharged(rate: number): boolean {
  return isPercentage(rate) && rate > 0;
}

function installmentRules({ dueDate, amount }: Omit<InvoiceInstallment, "id">, row: number, issueDate: string): Rule[] {
  return [
    [!isValidIsoDate(dueDate), "installmentDate", `Rata ${row}: inserisci una scadenza valida.`],
    [dueDate < issueDate, "installmentDate", `Rata ${row}: non puo scadere prima dell'emissione.`],
    [!(roundMoney(amount) > 0), "installmentAmount", `Rata ${row}: inserisci un importo maggiore di zero.`],
  ];
}
