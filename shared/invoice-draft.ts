/*
 * Checks an invoice draft against ordered lists of rules and reports the first broken one, with
 * the field and row that the editor can point to. Small builders each turn one part of the draft
 * into rule tuples, whose conditions are worked out before a search begins. One entry point takes
 * the first broken rule and its refusal; the other first looks for a broken rule with a remark for
 * the user, then falls back to the former. Payment plans without a draft go through a separate
 * loop that returns plain text.
 */
import type { InvoiceDraftPayload, InvoiceInstallment, InvoicePensionFund, InvoiceWithholding } from "./contracts";
import { isValidIsoDate } from "./dates";
import { formatEuro } from "./format";
import { integratesPurchase } from "./invoices";
import { agree, isAmount, isPercentage, roundMoney, sumMoney } from "./money";
import { filledText } from "./text";

// What keeps a document from being written.

export interface DraftFault {
  /**
   * The remark when `editorFault` finds one, else the refusal.
   */
  message: string;
  /** As the editor names it. */
  field: string;
  /** Which of the lines or instalments has it. */
  row?: number;
}

/** The services refuse a request with one sentence; where the editor has its own, it stops before it sends anything. */
type Rule = [isBroken: boolean, field: string, refusal: string, remark?: string, row?: number];

/** Why the services refuse a document. */
export function draftFault(draft: InvoiceDraftPayload): DraftFault | undefined {
  const { lines = [], installments = [], withholding, pensionFund } = draft;
  // The order decides which fault is told when several rules are broken. All conditions are
  // computed up front, so one must not rely on an earlier rule having stopped a bad value.
  const rules = [
    ...headRules(draft),
    ...lines.flatMap(lineRulesOf(draft)),
    ...installments.flatMap((installment, index) => installmentRules(installment, index, draft.issueDate)),
    ...(withholding ? withholdingRules(withholding) : []),
    ...(pensionFund ? fundRules(pensionFund) : []),
  ];
  // When no rule is broken, the empty array leaves `field` and `message` undefined, and the result
  // is undefined as well.
  const [, field, message, , row] = rules.find(([isBroken]) => isBroken) ?? [];
  return field && message ? { field, message, row } : undefined;
}

/** What the user of the editor is asked to put right, of a document that comes to `netDue`. */
export function editorFault(draft: InvoiceDraftPayload, netDue: number): DraftFault | undefined {
  const { lines, installments = [], withholding, pensionFund } = draft;
  const planned = sumMoney(installments, ({ amount }) => amount);
  const plan = `Il piano rate (${formatEuro(planned)}) deve coincidere con il netto da incassare (${formatEuro(netDue)}).`;
  // Here the fund comes before the withholding, and the instalments come last, followed by their
  // total. So a wrong total is told only when no instalment has a remark of its own to show.
  const rules: Rule[] = [
    ...headRules(draft),
    ...lines.flatMap(lineRulesOf(draft)),
    ...(pensionFund ? fundRules(pensionFund) : []),
    ...(withholding ? withholdingRules(withholding) : []),
    ...installments.flatMap((installment, index) => installmentRules(installment, index, draft.issueDate)),
    [!agree(planned, netDue), "installmentAmount", plan, plan],
  ];
  // Broken rules without a remark are passed over, even when they stand earlier. With no customer
  // and a described first line of quantity 0, the user reads "Riga 1: la quantita deve essere
  // maggiore di zero." and not yet "Cliente obbligatorio."
  const [, field, , message, row] = rules.find(([isBroken, , , remark]) => isBroken && remark) ?? [];
  // The second pass catches the broken rules that have only a refusal. Without it a draft without
  // a customer would count as complete here.
  return field && message ? { field, message, row } : draftFault(draft);
}

/** Why a payment plan, given by due date, doesn't fit what it has to come to. */
export function planRefusal(
  plan: readonly Omit<InvoiceInstallment, "id">[],
  issueDate: string,
  due: number,
): string | undefined {
  for (const [index, { dueDate, amount }] of plan.entries()) {
    // ISO dates sort as text in the order of the calendar, so `<` is enough once the form is known
    // to be valid. An instalment due on the day of issue passes.
    if (!isValidIsoDate(dueDate) || dueDate < issueDate) return `La data della rata ${index + 1} non e valida.`;
    // Rounding comes first, so an amount that rounds to zero is refused too. The negated
    // comparison also catches NaN, which `<= 0` would let through.
    if (!(roundMoney(amount) > 0)) return withoutAmount(index);
  }
  const planned = sumMoney(plan, ({ amount }) => amount);
  if (agree(planned, due)) return undefined;
  return `Il totale delle rate (${formatEuro(planned)}) deve coincidere con il netto da pagare (${formatEuro(due)}).`;
}

function headRules({ customerId, issueDate, dueDate, bolloAmount = 0, lines }: InvoiceDraftPayload): Rule[] {
  // Missing dates are told before malformed ones, and the field is the issue date when both are
  // missing. Only the rule about lines has a remark, so the others reach the editor through the
  // fallback.
  return [
    [!customerId, "customerId", "Cliente obbligatorio."],
    [!issueDate || !dueDate, issueDate ? "dueDate" : "issueDate", "Date obbligatorie."],
    [!isValidIsoDate(issueDate), "issueDate", "Data emissione non valida. Usa il formato AAAA-MM-GG."],
    [!isValidIsoDate(dueDate), "dueDate", "Data scadenza non valida. Usa il formato AAAA-MM-GG."],
    [dueDate < issueDate, "dueDate", "La scadenza non puo precedere la data di emissione."],
    [!isAmount(bolloAmount), "bolloAmount", "L'imposta di bollo non puo essere negativa."],
    [!lines?.length, "description", "Inserisci almeno una riga fattura.", "Inserisci almeno una riga nel documento."],
  ];
}

/** A supplier's credit is integrated with prices below zero. */
function lineRulesOf(draft: InvoiceDraftPayload) {
  // Only the type is passed, so the cycle plays no part. A price of -50 is accepted on a TD17,
  // where any finite number will do, and refused where `isAmount` decides.
  const isPrice = integratesPurchase({ type: draft.type }) ? Number.isFinite : isAmount;
  return (line: InvoiceDraftPayload["lines"][number], index: number) => lineRules(line, index, isPrice);
}

function lineRules(
  line: InvoiceDraftPayload["lines"][number],
  index: number,
  isPrice: (price: number) => boolean,
): Rule[] {
  const { description, quantity, unitPrice, vatRate, vatNature } = line;
  const row = index + 1;
  // `!(quantity > 0)` covers zero, negative numbers and NaN alike. Rate and nature exclude each
  // other: 0 needs a nature, a positive rate must not have one.
  const rules: Rule[] = [
    [!filledText(description), "description", "Ogni riga deve avere una descrizione.", "inserisci la descrizione."],
    [!(quantity > 0), "quantity", "La quantita deve essere positiva.", "la quantita deve essere maggiore di zero."],
    [!isPrice(unitPrice), "unitPrice", "Il prezzo non puo essere negativo.", "il prezzo non puo essere negativo."],
    [!isPercentage(vatRate), "vatRate", "Aliquota IVA non valida.", "aliquota IVA non valida."],
    [
      vatRate === 0 && !vatNature,
      "vatNature",
      "Le righe con aliquota IVA 0 richiedono una natura IVA.",
      "seleziona la natura IVA per l'aliquota 0%.",
    ],
    [vatRate > 0 && Boolean(vatNature), "vatNature", "La natura IVA va indicata solo per righe con aliquota IVA 0."],
  ];
  // The second line's remark becomes "Riga 2: ...". A missing remark has to stay undefined: with
  // the prefix it would be a non-empty text, and `editorFault` would show it.
  return rules.map(([isBroken, field, refusal, remark]) => [
    isBroken,
    field,
    refusal,
    remark && `Riga ${row}: ${remark}`,
    row,
  ]);
}

function installmentRules(
  { dueDate, amount }: Omit<InvoiceInstallment, "id">,
  index: number,
  issueDate: string,
): Rule[] {
  const row = index + 1;
  const wrongDate = `La data della rata ${row} non e valida.`;
  // An empty date has a remark, a malformed one only a refusal. The due date may equal the issue
  // date but not precede it.
  return [
    [!dueDate, "installmentDate", wrongDate, `Rata ${row}: inserisci la scadenza.`, row],
    [!isValidIsoDate(dueDate), "installmentDate", wrongDate, undefined, row],
    [dueDate < issueDate, "installmentDate", `La rata ${row} non puo scadere prima dell'emissione.`, undefined, row],
    [
      !(roundMoney(amount) > 0),
      "installmentAmount",
      withoutAmount(index),
      `Rata ${row}: inserisci un importo maggiore di zero.`,
      row,
    ],
  ];
}

/**
 * Takes the index from zero and names the instalment from one, for both `planRefusal` and
 * `installmentRules`.
 */
function withoutAmount(index: number): string {
  return `L'importo della rata ${index + 1} deve essere maggiore di zero.`;
}

function withholdingRules({ type, taxableAmount, rate, amount, paymentReason }: InvoiceWithholding): Rule[] {
  const notPositive = "Imponibile e aliquota della ritenuta devono essere positivi.";
  const noLetter = "La causale pagamento della ritenuta deve essere una lettera da A a Z.";
  // A missing reason becomes an empty text, which the pattern for one or two letters then refuses.
  const reason = paymentReason?.trim() ?? "";
  // The amount has to follow from the other two: 1000 at 20% gives 200. A reason of two letters
  // passes the rule with the remark but breaks the next one, so it is still refused, by way of the
  // fallback.
  return [
    [!/^RT0[1-6]$/.test(type), "withholdingType", "Tipo ritenuta non valido."],
    [
      !(taxableAmount > 0),
      "withholdingTaxable",
      notPositive,
      "L'imponibile della ritenuta deve essere maggiore di zero.",
    ],
    [!isCharged(rate), "withholdingRate", notPositive, "Inserisci un'aliquota valida per la ritenuta."],
    [
      !agree(amount, (taxableAmount * rate) / 100),
      "withholdingTaxable",
      "L'importo della ritenuta non coincide con imponibile e aliquota.",
    ],
    [
      !/^[a-z]{1,2}$/i.test(reason),
      "withholdingReason",
      noLetter,
      "La causale pagamento della ritenuta deve contenere uno o due caratteri alfabetici.",
    ],
    [reason.length !== 1, "withholdingReason", noLetter],
    [/[fjk]/i.test(reason), "withholdingReason", "Le causali pagamento F, J e K non esistono nella FatturaPA."],
  ];
}

function fundRules(fund: InvoicePensionFund): Rule[] {
  const { fundType, taxableAmount, rate, contributionAmount, vatRate, vatNature } = fund;
  const notPositive = "Imponibile e aliquota della cassa previdenziale devono essere positivi.";
  // A taxable amount of 0 passes the first check on it and is refused only after the rate, without
  // a remark. The contribution must match: 1000 at 4% gives 40.
  return [
    [!/^TC(?:0[1-9]|1\d|2[0-2])$/.test(fundType), "fundType", "Tipo cassa previdenziale non valido."],
    [!(taxableAmount >= 0), "fundTaxable", notPositive, "L'imponibile della cassa previdenziale non e valido."],
    [!isCharged(rate), "fundRate", notPositive, "Inserisci un'aliquota valida per la cassa previdenziale."],
    [taxableAmount === 0, "fundTaxable", notPositive],
    [
      !agree(contributionAmount, (taxableAmount * rate) / 100),
      "fundTaxable",
      "Il contributo previdenziale non coincide con imponibile e aliquota.",
    ],
    [!isPercentage(vatRate), "fundVatRate", "Aliquota IVA della cassa previdenziale non valida."],
    [
      vatRate === 0 && !vatNature,
      "fundVatNature",
      "La cassa con IVA 0 richiede una natura IVA.",
      "Seleziona la natura IVA applicabile alla cassa previdenziale con aliquota 0%.",
    ],
    [vatRate > 0 && Boolean(vatNature), "fundVatNature", "La natura IVA della cassa e ammessa solo con aliquota 0."],
  ];
}

/**
 * Unlike a VAT rate, which may be 0 when a nature explains it, the rate of a withholding or a fund
 * has to be above zero.
 */
function isCharged(rate: number): boolean {
  return isPercentage(rate) && rate > 0;
}
