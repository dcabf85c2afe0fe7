/*
 * Checks an invoice and its two parties and gathers what is wrong as findings with a field, a
 * message and a severity. Each group of checks returns tuples whose first entry says whether the
 * rule is broken; the exported function joins them, keeps the broken ones and decides validity.
 * Nothing is thrown and no record is changed, so one run shows everything there is to correct.
 * Some checks apply only while the invoice is still to be sent, because what has already left
 * can't be put right here.
 */
import { invoiceNetAmount, partyAmount, totalsOfParts } from "../../../shared/amounts";
import { hasCheckSign, isTaxNumber, isVatNumber } from "../../../shared/companies";
import type {
  CatalogEntry,
  Company,
  Counterparty,
  FatturaPaIssue,
  FatturaPaValidation,
  Invoice,
  InvoiceLine,
} from "../../../shared/contracts";
import { isValidIsoDate, localToday } from "../../../shared/dates";
import { invoiceTypes, paymentModes, paymentTerms, vatNatures } from "../../../shared/fiscal-catalogs";
import {
  integratesPurchase,
  isAdjustmentNote,
  isOwnDocument,
  issueDateRefusal,
  partyRefusal,
} from "../../../shared/invoices";
import { agree, isAmount, sumMoney } from "../../../shared/money";
import { filledText } from "../../../shared/text";

/**
 * The message is built even when the rule holds, so it has to tolerate missing values: that is why
 * a refusal that may be undefined is written with an empty text to fall back on.
 */
type Rule = [broken: boolean, field: string, message: string, severity?: FatturaPaIssue["severity"]];

const codesOf = (entries: CatalogEntry[]) => new Set(entries.map(({ code }) => code));
/**
 * Sets of the catalog codes, built once when the module loads. Membership is exact, so a code in
 * other letter case counts as unknown.
 */
const known = {
  types: codesOf(invoiceTypes),
  modes: codesOf(paymentModes),
  terms: codesOf(paymentTerms),
  natures: codesOf(vatNatures),
};

/** What the exchange system asks of a document beyond its schema: every finding at once, in the order of the rules. */
export function validateFatturaPaBusinessRules(
  company: Company,
  counterparty: Counterparty | undefined,
  invoice: Invoice,
): FatturaPaValidation {
  // The order here is the order of the findings: parties, document, lines, amounts. An invoice
  // without lines adds nothing in the third step; documentRules reports that case.
  const rules = [
    ...partyRules(company, counterparty, invoice),
    ...documentRules(invoice),
    ...invoice.lines.flatMap((line, index) => lineRules(invoice, line, index)),
    ...amountRules(invoice),
  ];
  // A tuple of three entries has no severity and becomes an error, so a rule that should merely
  // warn must say so in its fourth entry.
  const issues = rules
    .filter(([broken]) => broken)
    .map(([, field, message, severity = "error"]) => ({ field, message, severity }));
  // Warnings leave the document valid: one warning and no error gives valid true with one issue in
  // the list.
  return { valid: issues.every(({ severity }) => severity !== "error"), issues };
}

/** What is still to be sent can be put right. */
function isToSend(invoice: Invoice): boolean {
  // Both conditions are needed: the invoice must be the company's own document, and its state must
  // be one of the two that come before sending.
  return isOwnDocument(invoice) && (invoice.sdiState === "non_inviata" || invoice.sdiState === "in_coda");
}

/**
 * The company is checked in either cycle. For the counterparty a wrong VAT number is only a
 * warning, while a refusal or a faulty address is an error.
 */
function partyRules(company: Company, counterparty: Counterparty | undefined, invoice: Invoice): Rule[] {
  const { cycle } = invoice;
  const own: Rule[] = [
    [!isVatNumber(company.partitaIva ?? ""), "azienda.partitaIva", "Partita IVA azienda mancante o non valida."],
    ...numberRules("azienda", invoice, company),
    ...addressRules("azienda", company),
  ];
  // Without a counterparty the remaining checks have nothing to read, so the function ends here.
  // The absence itself is an error only in the cycle "attiva"; otherwise just the findings on the
  // company remain.
  if (!counterparty) return [...own, [cycle === "attiva", "cliente", "Cliente obbligatorio per fattura attiva."]];
  const { partitaIva, paese } = counterparty;
  // An empty country counts as Italy, like a missing one, because || also replaces the empty
  // string. "it" is accepted too.
  const isItalian = (paese?.toUpperCase() || "IT") === "IT";
  const refusal = isToSend(invoice) ? partyRefusal(invoice, counterparty) : undefined;
  return [
    ...own,
    [refusal !== undefined, "cliente", refusal ?? ""],
    [
      isItalian && Boolean(partitaIva) && !isVatNumber(partitaIva),
      "cliente.partitaIva",
      "Partita IVA cliente non formalmente valida.",
      "warning",
    ],
    ...(isItalian ? numberRules("cliente", invoice, counterparty) : []),
    ...addressRules("cliente", counterparty),
  ];
}

/** A slip of the keys makes a number that nobody has: the exchange system refuses the invoice. */
function numberRules(
  party: "azienda" | "cliente",
  invoice: Invoice,
  { partitaIva, codiceFiscale }: Pick<Counterparty, "partitaIva" | "codiceFiscale">,
): Rule[] {
  // Concerns numbers that pass isTaxNumber and fail on the check sign alone. Once the invoice is
  // no longer to be sent this is false for every number, so neither warning appears.
  const isSlip = (number: string) => isToSend(invoice) && isTaxNumber(number) && !hasCheckSign(number);
  const [vatNumber, taxCode] = [`${party}.partitaIva`, `${party}.codiceFiscale`];
  const advice = "non esiste: ricontrollala, o lo SDI scarta la fattura.";
  return [
    [isVatNumber(partitaIva) && isSlip(partitaIva), vatNumber, `La partita IVA ${partitaIva} ${advice}`, "warning"],
    [
      codiceFiscale !== partitaIva && isSlip(codiceFiscale),
      taxCode,
      `Il codice fiscale ${codiceFiscale} non esiste: ricontrollalo, o lo SDI scarta la fattura.`,
      "warning",
    ],
  ];
}

type Address = Pick<Counterparty, "indirizzo" | "comune" | "cap" | "provincia" | "paese">;

function addressRules(prefix: "azienda" | "cliente", { indirizzo, comune, cap, provincia, paese }: Address): Rule[] {
  // The same fallback to Italy as in partyRules, so that an address without a country still has to
  // name a province.
  const country = paese?.toUpperCase() || "IT";
  // Judged in capitals: "mi" passes, "Milano" and a missing province don't. It counts against the
  // address only when the country is IT.
  const isProvince = /^[A-Z]{2}$/.test(provincia?.toUpperCase() ?? "");
  return [
    [!filledText(indirizzo), `${prefix}.indirizzo`, `Indirizzo ${prefix} obbligatorio per FatturaPA.`],
    [!filledText(comune), `${prefix}.comune`, `Comune ${prefix} obbligatorio per FatturaPA.`],
    [!/^\d{5}$/.test(cap ?? ""), `${prefix}.cap`, `CAP ${prefix} obbligatorio e composto da 5 cifre.`],
    [
      country === "IT" && !isProvince,
      `${prefix}.provincia`,
      `Provincia ${prefix} obbligatoria e composta da 2 lettere.`,
    ],
    [!/^[A-Z]{2}$/.test(country), `${prefix}.paese`, `Codice nazione ${prefix} non valido.`],
  ];
}

function documentRules(invoice: Invoice): Rule[] {
  const { type, paymentMode, number, issueDate, lines } = invoice;
  // Today's date matters only for what is still to be sent; an older invoice must not become
  // invalid as time passes.
  const refusal = isToSend(invoice) ? issueDateRefusal(invoice, localToday()) : undefined;
  return [
    [!known.types.has(type), "tipoDocumento", `Tipo documento ${type} non presente nel catalogo locale.`],
    [
      isAdjustmentNote(invoice) && !invoice.relatedInvoiceNumber,
      "fatturaCollegata",
      "Nota di credito/debito senza riferimento alla fattura originaria.",
    ],
    [!known.modes.has(paymentMode), "modalitaPagamento", `Modalita pagamento ${paymentMode} non valida.`],
    [
      !known.terms.has(invoice.paymentTerms),
      "condizioniPagamento",
      `Condizioni pagamento ${invoice.paymentTerms} non valide.`,
    ],
    [!filledText(number), "numero", "Numero documento obbligatorio."],
    [!isValidIsoDate(issueDate), "data", "Data emissione non valida."],
    [refusal !== undefined, "data", refusal ?? ""],
    [lines.length === 0, "righe", "Almeno una riga documento e obbligatoria."],
  ];
}

/** What was issued elsewhere may show its discounts as lines below zero, and a credit is integrated that way. */
function lineRules(
  invoice: Invoice,
  { description, quantity, unitPrice, vatRate, vatNature }: InvoiceLine,
  index: number,
): Rule[] {
  // Counted from one, as people number lines: index 0 gives righe[1].
  const line = `righe[${index + 1}]`;
  // Two cases lift the ban on negative prices: an invoice in the state "consegnata" and a document
  // that integrates a purchase.
  const mayBeNegative = invoice.sdiState === "consegnata" || integratesPurchase(invoice);
  // Even where a negative price is allowed, NaN and infinity are refused: -10 passes on a
  // delivered invoice, NaN does not.
  const isPrice = mayBeNegative ? Number.isFinite(unitPrice) : isAmount(unitPrice);
  return [
    [!filledText(description), `${line}.descrizione`, "Descrizione riga obbligatoria."],
    [!(quantity > 0), `${line}.quantita`, "Quantita riga positiva obbligatoria."],
    [!isPrice, `${line}.prezzo`, "Prezzo unitario non puo essere negativo."],
    [vatRate === 0 && !vatNature, `${line}.natura`, "Aliquota IVA 0 richiede Natura."],
    [
      Boolean(vatNature) && !known.natures.has(vatNature ?? ""),
      `${line}.natura`,
      `Natura IVA ${vatNature} non valida.`,
    ],
    [vatRate > 0 && Boolean(vatNature), `${line}.natura`, "Natura IVA ammessa solo con aliquota 0."],
  ];
}

/** The stored amounts against the lines they come from. */
function amountRules(invoice: Invoice): Rule[] {
  // Without installments the planned sum is 0, which would disagree with any amount to pay; the
  // check on their number keeps such invoices from being reported. Due dates are compared as text,
  // which follows the calendar as long as both are ISO dates: "2024-01-31" comes before
  // "2024-02-01". A due date equal to the issue date is accepted.
  const { installments = [] } = invoice;
  const expected = totalsOfParts(invoice);
  // Computed once and compared twice: with the net amount of the invoice and with the sum of the
  // installments.
  const payable = partyAmount(invoice);
  const planned = sumMoney(installments, ({ amount }) => amount);
  return [
    [
      !agree(expected.imponibile, invoice.imponibile),
      "imponibile",
      "Imponibile documento non coerente con il totale delle righe.",
    ],
    [
      !agree(expected.imposta, invoice.imposta),
      "imposta",
      "IVA documento non coerente con le righe e le aliquote indicate.",
    ],
    [
      !agree(expected.totale, invoice.totale),
      "totale",
      "Totale documento non coerente con imponibile, imposta e bollo.",
    ],
    [
      !agree(payable, invoiceNetAmount(invoice)),
      "importoDaPagare",
      "Netto da pagare non coerente con totale documento e ritenuta.",
    ],
    [
      installments.length > 0 && !agree(planned, payable),
      "rate",
      "La somma delle rate non coincide con il netto da pagare.",
    ],
    [
      installments.some(({ dueDate }) => dueDate < invoice.issueDate),
      "rate",
      "Una scadenza di pagamento precede la data del documento.",
    ],
  ];
}
