/*
 * Turns a tax that is paid late into a printed statement or an F24 form, and lists what a company
 * has calculated so far. Statement and form each calculate the result anew from the request, then
 * find or add its record by the same rule, so both hang on one calculation. The statement loads
 * the snapshot, writes its PDF and then changes the store by itself; the form is made inside a
 * draft that the caller hands in. The link from calculation to form is what keeps a repeated
 * request from making a second form.
 */
import { randomUUID } from "node:crypto";
import { isF24 } from "../../../shared/cash";
import type {
  Company,
  CompanySelection,
  F24Form,
  RavvedimentoCalculation,
  RavvedimentoInput,
  RavvedimentoResult,
  Scope,
  Snapshot,
  TaxId,
} from "../../../shared/contracts";
import { localToday } from "../../../shared/dates";
import { formatEuro } from "../../../shared/format";
import { descending } from "../../../shared/lists";
import { differs, roundMoney } from "../../../shared/money";
import { calculateRavvedimentoOperoso } from "../../../shared/ravvedimento";
import { stands } from "../../../shared/reversal";
import { unnamedAmount } from "../../../shared/taxes";
import { findRecord, reading, recordById } from "../../storage/draft";
import { recordsOfCompany } from "../../storage/remember";
import type { AppServices } from "../app-services";
import { appendOperationalAudit, markExported, userName } from "../common/audit";
import { primaryCompany, primaryCompanyId, selectedByCompany } from "../common/company-scope";
import { formatPdfAmount, formatPdfDate, timestampForFile, writeExport } from "../common/files";
import { numberedId } from "../common/numbers";
import { buildAccountingTablePdf } from "../documents/pdf-writer";
import { askedTaxes } from "./asked-taxes";
import { taxPaidLate } from "./older-forms";
import { rowsWithinDebts } from "./overpayment";
import { vatPeriodOf } from "./periods";
import { debtAccount } from "./tax-payments";

type LatePayment = RavvedimentoInput & CompanySelection;

export function listRavvedimentoHistory(
  data: Snapshot,
  scope: Scope,
  { companyId }: CompanySelection,
): RavvedimentoCalculation[] {
  // Sorting makes a copy, so the snapshot's own list keeps its order while the caller sees the
  // latest calculation first.
  return selectedByCompany(data, data.ravvedimentoCalculations, scope, companyId).toSorted(
    descending(({ generatedAt }) => generatedAt),
  );
}

export async function exportRavvedimentoPdf(
  services: AppServices,
  scope: Scope,
  request: LatePayment,
): Promise<{ path: string }> {
  const data = await services.store.load();
  // A blocked result is printed too, with its outcome stated in the totals; only the making of an
  // F24 refuses it.
  const result = calculateRavvedimentoOperoso(request);
  const company = primaryCompany(data, scope, request.companyId);
  const path = await writeExport(
    services.store.getBaseDir(),
    scope,
    ["ravvedimenti"],
    `ravvedimento-${result.taxType}-${result.taxYear}-${result.period}-${timestampForFile()}.pdf`,
    buildRavvedimentoPdf(result, company),
  );

  // The PDF is written before this, because the record needs its path: if writing fails, neither
  // the history nor the audit speaks of an export.
  await services.store.mutate((draft) => {
    // Exporting the same calculation again changes the record that is there, which then holds the
    // time and path of the last export. Its status stays, so one that already has an F24 isn't set
    // back.
    const calculation = findOrAddCalculation(draft, scope, company.id, result);
    calculation.exportedAt = new Date().toISOString();
    calculation.pdfPath = path;
    appendOperationalAudit(
      draft,
      scope,
      "ravvedimento.exportPdf",
      company.id,
      "ravvedimento",
      result.period,
      `Prospetto ravvedimento ${result.taxType} esportato.`,
    );
    markExported(draft);
  });
  return { path };
}

export function createRavvedimentoF24(draft: Snapshot, scope: Scope, request: LatePayment): F24Form {
  const result = calculateRavvedimentoOperoso(request);
  // This comes before the draft is touched, so a refused request leaves no calculation behind.
  if (result.isBlocked) {
    throw new Error("Il calcolo presenta elementi bloccanti: serve la verifica professionale prima di creare l'F24.");
  }
  const companyId = primaryCompanyId(draft, scope, request.companyId);
  const calculation = findOrAddCalculation(draft, scope, companyId, result);
  const prepared = recordById(draft.cashLedgerDocuments, calculation.linkedF24DocumentId);
  // Asking twice gives the same form, with no second audit entry. Once the linked form no longer
  // stands, a new one is made and takes over the link.
  if (prepared && isF24(prepared) && stands(prepared)) return prepared;

  // Built before it joins the list, as its protocol number counts the forms already there and
  // would otherwise count the new one as well.
  const document = f24Document(draft, companyId, result);
  draft.cashLedgerDocuments.unshift(document);
  // Besides serving the next request, the link tells older-forms.ts that this calculation is
  // taken: there, a form without a link is matched by total only with calculations that have none.
  calculation.linkedF24DocumentId = document.id;
  calculation.status = "f24_creato";
  appendOperationalAudit(
    draft,
    scope,
    "ravvedimento.createF24",
    companyId,
    "cashDocument",
    document.id,
    `F24 ravvedimento ${result.period} predisposto e collegato.`,
  );
  return document;
}

/**
 * A company keeps one calculation for each tax, code, period, dates and amount; a later request finds it again, and one
 * of the same moment makes the same identity of it.
 */
function findOrAddCalculation(
  draft: Snapshot,
  scope: Scope,
  companyId: string,
  result: RavvedimentoResult,
): RavvedimentoCalculation {
  // An empty tax code is stored as undefined, so it is turned back into "" to be found again.
  // Penalty, interest and notes aren't compared: a record that is found keeps those it was added
  // with.
  const existing = findRecord(
    draft.ravvedimentoCalculations,
    (calculation) =>
      calculation.companyId === companyId &&
      calculation.taxType === result.taxType &&
      (calculation.taxCode ?? "") === result.taxCode &&
      calculation.period === result.period &&
      calculation.dueDate === result.dueDate &&
      calculation.paymentDate === result.paymentDate &&
      !differs(calculation.taxAmount, result.taxAmount),
  );
  if (existing) return existing;

  const { taxType, taxCode, period, dueDate, paymentDate, taxAmount } = result;
  draft.ravvedimentoCalculations.unshift({
    id: numberedId("late-payment", companyId, taxType, taxCode, period, dueDate, paymentDate, taxAmount),
    companyId,
    taxType,
    taxCode: taxCode || undefined,
    period,
    dueDate,
    paymentDate,
    taxAmount,
    penaltyAmount: result.penalty,
    interestAmount: result.interest,
    totalAmount: result.totalDue,
    generatedAt: new Date().toISOString(),
    generatedByUserId: scope.id,
    generatedByName: userName(draft, scope.id),
    status: "calcolato",
    notes: result.input.notes || undefined,
  });
  // Taken from the list and not from the literal above, since callers go on to set the export,
  // link or status on it, and these must reach the record that the draft holds.
  return draft.ravvedimentoCalculations[0]!;
}

function f24Document(data: Snapshot, companyId: string, result: RavvedimentoResult): F24Form {
  const createdAt = new Date().toISOString();
  const company = recordById(data.companies, companyId)!;
  // A tax that the user has chosen goes first; otherwise it is told from the kind of tax, its
  // period and its due date.
  const pays = result.input.pays ?? taxPaidLate(result, { company, asked: askedTaxes(data, company) });
  // A VAT period is a month, so "2025-03" becomes the date "2025-03-01"; other taxes look up their
  // account by the due date.
  const accountCode = debtAccount(company, result.taxType, pays.tax === "iva" ? `${pays.period}-01` : result.dueDate);
  // All that isn't the tax itself: with 1,010 entered, 10 of it quarterly interest, and 1,050 due
  // in total, it is 40 + 10 = 50.
  const surcharge = roundMoney(
    result.totalDue - result.taxAmount + interestWithin(data, company, pays, result.taxAmount),
  );
  const row = { ...pays, amount: result.totalDue, surcharge, accountCode };
  const rows = rowsWithinDebts(data, { companyId, createdAt }, [row], result.paymentDate);
  // Whatever the rows can't put to a known debt is told to the user as a second reason of the
  // risk; at 0 that reason is left out.
  const beyond = unnamedAmount(rows);
  // All F24 forms of the company count, whatever they pay: after three of them the protocol ends
  // in 0004.
  const earlier = recordsOfCompany(reading(data.cashLedgerDocuments), companyId).filter(isF24).length;
  // The form starts unpaid and falls due on the planned day of payment, not on the day that was
  // missed.
  return {
    id: randomUUID(),
    companyId,
    date: localToday(),
    type: "f24",
    direction: "uscita",
    subjectType: "altro",
    subjectName: "Agenzia delle Entrate",
    category: "Ravvedimento operoso",
    description: `F24 ravvedimento ${result.taxTypeLabel} - ${result.period}`,
    amount: result.totalDue,
    vatRate: 0,
    total: result.totalDue,
    paymentStatus: "non_pagato",
    dueDate: result.paymentDate,
    accountCode,
    deductible: "no",
    costDeductibilityPercent: 0,
    vatRecoverabilityPercent: 0,
    deductibilityReason: "Tributi, sanzioni e interessi da verificare separatamente con il professionista.",
    rows,
    f24DocumentType: "modello",
    f24Protocol: `RAVV-${result.taxYear}-${String(earlier + 1).padStart(4, "0")}`,
    notes: result.f24Codes
      .map((row) => `${row.section} ${row.code} ${formatEuro(row.amount)} - ${row.label}`)
      .join(" | "),
    risk: {
      level: "giallo",
      message: "F24 predisposto da verificare",
      reasons: [
        "Controllare codici tributo, anno, sezione e importi prima del versamento.",
        ...(beyond > 0
          ? [`${formatEuro(beyond)} oltre quanto risulta da versare: completa l'F24 e indica di cosa sono.`]
          : []),
      ],
    },
    createdAt,
  };
}

/** The VAT of a quarter is paid late together with the interest that is due on it in any case. */
function interestWithin(data: Snapshot, company: Company, { tax, period }: TaxId, amount: number): number {
  // For other taxes the amount entered is taken as tax alone.
  if (tax !== "iva") return 0;
  const { toPay, interestToPay } = vatPeriodOf(data, company, period);
  // The amount covers the VAT first and the interest last. Of 1,010 to pay with 10 of interest,
  // 600 holds none, 1,004 holds 4, and 1,200 holds no more than the 10.
  return Math.min(interestToPay, Math.max(0, amount - (toPay - interestToPay)));
}

function buildRavvedimentoPdf(result: RavvedimentoResult, company: Company): Iterable<Uint8Array> {
  return buildAccountingTablePdf({
    title: "PROSPETTO RAVVEDIMENTO OPEROSO",
    company,
    period: `${result.taxYear} | ${result.period} | Pagamento previsto ${formatPdfDate(result.paymentDate)}`,
    columns: [
      { label: "Sezione", width: 80 },
      { label: "Codice", width: 80 },
      { label: "Descrizione", width: 430 },
      { label: "Importo", width: 110, align: "right" },
      { label: "Verifica", width: 70 },
    ],
    rows: result.f24Codes.map((row) => [
      row.section,
      row.code,
      row.label,
      formatPdfAmount(row.amount),
      row.requiresReview ? "Richiesta" : "Ordinaria",
    ]),
    totals: [
      `Tributo non versato ${formatPdfAmount(result.taxAmount)} | Sanzione ${formatPdfAmount(result.penalty)} | Interessi ${formatPdfAmount(result.interest)}`,
      `Totale stimato da versare ${formatPdfAmount(result.totalDue)}`,
      `Ritardo ${result.daysLate} giorni | Fascia ${result.bracket}`,
      result.isBlocked
        ? "ESITO: BLOCCATO fino alla verifica professionale"
        : "ESITO: predisposto, da validare prima dell'invio F24",
    ],
    note: `${result.normativeReference} Calcolo operativo da verificare con il professionista prima dell'invio F24.`,
  });
}
