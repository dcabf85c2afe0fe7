/*
 * Examines VAT at three levels: invoices with their lines, stored liquidations, and periods worked
 * out from the company's data. Faults in an invoice, a line or a liquidation are told one by one,
 * while purchases that may deduct too much and liquidations under the flat-rate regime are summed
 * up with a count. A stored liquidation is compared with the worked-out period of the same name,
 * which also supplies the debt that is tested. Credit used beyond what was available is read from
 * the periods, so it is found even where no liquidation was stored.
 */
import { totalsOfParts } from "../../../shared/amounts";
import { isUnpaidForm } from "../../../shared/cash";
import type { Company, Invoice, InvoiceLine, VatLiquidation, VatPeriod } from "../../../shared/contracts";
import { addDaysIso, isValidPeriod, todayUtc, yearStart } from "../../../shared/dates";
import { proposedShare } from "../../../shared/deductibility";
import { formatDate, formatEuro } from "../../../shared/format";
import { documentName, isFlatRateInvoice, isRejected } from "../../../shared/invoices";
import { ifAny } from "../../../shared/lists";
import { differs } from "../../../shared/money";
import { paysVat } from "../../../shared/taxes";
import { counted } from "../../../shared/text";
import {
  closedLiquidation,
  isFlatRatePeriod,
  isUsualVatRate,
  vatHasChanged,
  vatPeriodMonths,
} from "../../../shared/vat";
import { companyVatPeriods, vatPeriodOf } from "../taxes/periods";
import type { Check, Checked, Finding } from "./check";

/** Whether the VAT of documents and liquidations is right and paid. */
export const checkVat: Check = (data, company) => {
  // The regime is asked for each period and not once for the company, so liquidations of periods
  // outside the flat-rate regime are not counted.
  const needless = data.vatLiquidations.filter(({ period }) => isFlatRatePeriod(company, period));
  // Going back 120 days lands in the previous year until about the end of April. In March the
  // search for purchases therefore starts with January of last year, in June with January of this
  // year. Liquidations with an invalid period are dropped before they are compared, as there would
  // be no months to compare them with.
  return [
    ...data.invoices.flatMap((invoice) => checkInvoice(invoice, isFlatRateInvoice(company, invoice))),
    ...ifAny(
      purchasesSince(yearStart(addDaysIso(todayUtc(), -120)), data).filter((invoice) =>
        mayDeductTooMuch(data, company, invoice),
      ),
      tooMuchDeducted,
    ),
    ...ifAny(needless, needlessLiquidations),
    ...data.vatLiquidations
      .filter(({ period }) => isValidPeriod(period))
      .flatMap((liquidation) => checkLiquidation(data, company, liquidation)),
    ...companyVatPeriods(data, company.id).flatMap(checkCredit),
  ];
};

// Invoices

function checkInvoice(invoice: Invoice, flatRate: boolean): Finding[] {
  const number = documentName(invoice);
  const entity = { entityType: "invoice", entityId: invoice.id, severity: "critical" } as const;
  const findings: Finding[] = [];
  // What suppliers charge is right as it stands.
  if (flatRate && invoice.cycle === "attiva" && invoice.lines.some(({ vatRate }) => vatRate > 0)) {
    findings.push({
      ...entity,
      title: "IVA non coerente con regime forfettario",
      detail: `Fattura ${number} contiene righe con IVA ordinaria.`,
      impact: "Nel forfettario l'IVA ordinaria non va esposta salvo casi particolari da gestire separatamente.",
      action: "Correggi aliquota/natura e fai validare il trattamento dal professionista.",
    });
  }
  // The totals are worked out again from the parts of the invoice. One differing figure is enough,
  // and several still give a single finding: with parts of 100 and 22 but a stored total of 120,
  // the expected 122 differs and is reported. What counts as a difference is left to the shared
  // money rule.
  const expected = totalsOfParts(invoice);
  if ((["imponibile", "imposta", "totale"] as const).some((total) => differs(expected[total], invoice[total]))) {
    findings.push({
      ...entity,
      title: "Totali IVA incoerenti",
      detail: `Fattura ${number}: righe ${formatEuro(expected.imponibile)} + IVA ${formatEuro(expected.imposta)} = ${formatEuro(expected.totale)}, documento ${formatEuro(invoice.totale)}.`,
      impact: "Registri IVA, liquidazioni e XML possono essere errati.",
      action: "Correggi righe, aliquote, bollo o totale documento.",
    });
  }
  // The fields of the line finding are spread last, so its own severity wins over the "critical"
  // of the entity. Reversing the two would make the unusual rate critical as well.
  return [
    ...findings,
    ...invoice.lines.flatMap((line) => checkLine(line, number).map((finding) => ({ ...entity, ...finding }))),
  ];
}

/**
 * A rate of 0 needs a nature and a rate above 0 must not have one. The unusual rate is tested
 * separately, so a line with such a rate and a nature gives two findings. Only that first test
 * sets a severity; the others leave it to the caller.
 */
function checkLine(
  { vatRate, vatNature }: InvoiceLine,
  number: string,
): (Pick<Finding, "title" | "detail" | "impact" | "action"> & Partial<Finding>)[] {
  // An entry whose condition fails can be false, undefined or an empty string, depending on which
  // part fails. Replacing every falsy value with an empty array removes them all.
  return [
    !isUsualVatRate(vatRate) && {
      severity: "warning" as const,
      title: "Aliquota IVA da verificare",
      detail: `Aliquota ${vatRate}% sulla fattura ${number}.`,
      impact: "Aliquote non ordinarie richiedono controllo di catalogo e natura.",
      action: "Conferma aliquota o imposta la natura IVA corretta.",
    },
    vatRate === 0 &&
      !vatNature && {
        title: "Natura IVA mancante",
        detail: `Riga a IVA 0 senza Natura sulla fattura ${number}.`,
        impact: "XML FatturaPA e registri IVA non sono completi.",
        action: "Imposta Natura IVA e riferimento normativo se necessario.",
      },
    vatRate > 0 &&
      vatNature && {
        title: "Natura IVA incoerente",
        detail: `Natura ${vatNature} presente con aliquota ${vatRate}% sulla fattura ${number}.`,
        impact: "La natura IVA e ammessa per operazioni non imponibili/esenti/non soggette.",
        action: "Rimuovi Natura oppure correggi aliquota.",
      },
  ].flatMap((finding) => finding || []);
}

function purchasesSince(day: string, { invoices }: Checked): Invoice[] {
  // The given day itself is included.
  return invoices.filter(({ cycle, issueDate }) => cycle === "passiva" && issueDate >= day);
}

/**
 * Earlier versions have deducted the VAT of every purchase whole. Until the return of the year is due, in April, that can
 * still be put right.
 */
function mayDeductTooMuch({ vatLiquidations, accounts }: Checked, company: Company, invoice: Invoice): boolean {
  const { issueDate, lines } = invoice;
  if (isRejected(invoice)) return false;
  const propose = proposedShare(company, accounts);
  // A stored percentage settles the line, even if it is 100 or 0; only undefined leaves it open. A
  // line at 22% without a percentage is doubtful when the proposal is 40, but not when it is 100.
  // One doubtful line is enough for the whole invoice.
  const isDoubtful = lines.some(
    (line) => line.vatRecoverabilityPercent === undefined && line.vatRate > 0 && propose(line) < 100,
  );
  // Where the liquidation for the invoice's date is already closed, the purchase is no longer
  // reported.
  return isDoubtful && !isFlatRateInvoice(company, invoice) && !closedLiquidation(vatLiquidations, company, issueDate);
}

function tooMuchDeducted(count: number, invoice: Invoice): Finding {
  const found = counted(count, "fattura ricevuta detrae", "fatture ricevute detraggono");
  return {
    severity: "warning",
    title: "IVA detratta per intero da verificare",
    detail: `${found} tutta l'IVA, ma le regole fiscali dell'azienda ne ammettono una parte: la prima e la ${documentName(invoice)} del ${formatDate(invoice.issueDate)}.`,
    impact: "L'IVA da versare puo risultare troppo bassa.",
    action: "Apri la fattura e conferma o cambia la percentuale di IVA detraibile.",
    entityType: "invoice",
    entityId: invoice.id,
  };
}

// Liquidations

function needlessLiquidations(count: number, { id }: VatLiquidation): Finding {
  return {
    severity: "critical",
    title: "Liquidazioni IVA su forfettario",
    detail: `${count} liquidazioni IVA presenti su azienda in regime forfettario.`,
    impact: "Il report IVA puo indurre il cliente a versamenti non dovuti o non coerenti.",
    action: "Annulla o archivia le liquidazioni non pertinenti e gestisci solo casi particolari.",
    entityType: "vat",
    entityId: id,
  };
}

/** A sale that came later may have taken it away; or it is older than the documents that are kept here. */
function checkCredit({ period, overdrawnCredit = 0 }: VatPeriod): Finding[] {
  // A period without the field counts as 0, so only an amount that is really overdrawn is
  // reported.
  if (overdrawnCredit === 0) return [];
  // Points to the period itself, because the finding comes from a worked-out period and not from a
  // stored liquidation with an id.
  return [
    {
      severity: "warning",
      title: "Credito IVA compensato oltre il disponibile",
      detail: `Periodo ${period}: compensati ${formatEuro(overdrawnCredit)} in piu del credito che risulta dai documenti.`,
      impact: "Un credito usato senza esserci va riversato, con sanzione e interessi.",
      action: "Verifica se il credito nasce prima dei documenti in archivio; altrimenti riversalo con ravvedimento.",
      entityType: "vat",
      entityId: period,
    },
  ];
}

/**
 * Asks two separate questions: whether the stored liquidation still agrees with the registers, and
 * whether a form exists for what is owed. Both findings can occur for the same period.
 */
function checkLiquidation(data: Checked, company: Company, liquidation: VatLiquidation): Finding[] {
  const { id, period, status } = liquidation;
  const entity = { entityType: "vat", entityId: id } as const;
  const vatPeriod = vatPeriodOf(data, company, period);
  const findings: Finding[] = [];
  if (vatHasChanged(liquidation, vatPeriod)) {
    findings.push({
      severity: "critical",
      title: "Liquidazione IVA non allineata",
      detail: `Periodo ${period}: registri ${formatEuro(vatPeriod.balance)}, liquidazione ${formatEuro(liquidation.balance)}.`,
      impact: "Il saldo F24 puo essere sbagliato.",
      action: "Rigenera la liquidazione dopo aver chiuso registri e fatture passive.",
      ...entity,
    });
  }
  // Forms are matched by the months that the period covers for this company, not by the name of
  // the period.
  const months = vatPeriodMonths(company, period);
  // Only a form that is still unpaid counts as prepared. One already paid for the same months does
  // not silence the finding while something remains to be paid.
  const isPrepared = data.cashLedgerDocuments.some((form) => isUnpaidForm(form) && paysVat(form, months));
  if (vatPeriod.toPay > 0 && !isPrepared) {
    // The missing form is critical once the liquidation is closed, and a warning in any other
    // state. A period with nothing to pay needs no form.
    findings.push({
      severity: status === "chiusa" ? "critical" : "warning",
      title: "F24 IVA non collegato",
      detail: `Liquidazione ${period} con debito ${formatEuro(vatPeriod.toPay)} senza F24 collegato in prima nota cassa.`,
      impact: "Il controllo scadenze/versamenti resta incompleto.",
      action: "Carica o collega F24 al periodo.",
      ...entity,
    });
  }
  return findings;
}
