import { isF24, isF24Receipt, isPaidForm, isUnpaidForm } from "../../../shared/cash";
import type {
  F24Form,
  F24OperationalItem,
  F24Row,
  F24WorkflowStatus,
  FiscalDeadline,
  Snapshot,
  TaxAccount,
} from "../../../shared/contracts";
import { todayUtc } from "../../../shared/dates";
import { formatDate, formatEuro } from "../../../shared/format";
import { ascending } from "../../../shared/lists";
import { roundMoney } from "../../../shared/money";
import { calculationOf, missingForDelay } from "../../../shared/ravvedimento";
import { remarkOnUnnamed } from "../../../shared/risk";
import { isMarkedDone, isPaidF24, noteMarker } from "../../../shared/studio";
import { f24Surcharge, f24Total, taxKey, unnamedAmount } from "../../../shared/taxes";
import { recordsById } from "../../storage/remember";
import { assessedDocuments } from "../cash/risk";
import { hasAttachment } from "../common/attachments";
import { companyItem } from "../common/company-scope";
import { companyFigures, listOverCompanies } from "../common/figures";
import { isF24Confirmed } from "../common/workflows";
import { companyF24Rows } from "../taxes/periods";
import { companyTaxes, isSaidPaid } from "../taxes/taxes";
import { companyDeadlines, deadlineCollections, f24ItemId } from "./deadlines";

const urgency: Record<F24WorkflowStatus, number> = {
  bloccato: 0,
  da_preparare: 1,
  preparato: 2,
  allegato: 3,
  pagato: 4,
  confermato: 5,
};

/** What is due first stands first, however far its form is. */
const inDueOrder = ascending<F24OperationalItem>(
  ({ dueDate }) => dueDate,
  ({ status }) => urgency[status],
);

/** What a company has still to pay, and its F24 forms: those that were paid are to be checked. */
export const companyF24Items = companyFigures(deadlineCollections, (data, companyId): F24OperationalItem[] => {
  const forms = assessedDocuments(data, companyId).filter(isF24);
  const rows = companyF24Rows(data, companyId);
  const prepared = forms.filter(isUnpaidForm);
  const deadlines = recordsById(companyDeadlines(data, companyId));
  const accounts = companyTaxes(data, companyId);
  const taxes = new Map(accounts.map((account) => [taxKey(account), account]));

  const taken = new Set<F24Form>();
  const asked = accounts.flatMap((account) => {
    const deadline = deadlines.get(account.deadlineId);
    if (!deadline || (account.isPaid && !isSaidPaid(deadline))) return [];
    const pays = (form: F24Form) => rowPaying(account, rows.get(form.id)!);
    const form = prepared.find(pays);
    if (form) taken.add(form);
    return taxItem(deadline, account, form, form && pays(form));
  });
  const others = forms
    .filter((form) => !taken.has(form))
    .map((form) => {
      const item = formItem(form, rows.get(form.id)!, taxes);
      return isConfirmed(data, form.id, item.id) ? { ...item, status: "confermato" as const } : item;
    });
  return [...asked, ...others]
    .map((item) => ({ ...companyItem(data, companyId), ...item, detail: withDelay(data, item) }))
    .sort(inDueOrder);
});

export const computeF24OperationalItems = listOverCompanies(companyF24Items, inDueOrder);

/** A form for a late payment that is still not made asks for less than is due by now. */
function withDelay(data: Pick<Snapshot, "ravvedimentoCalculations">, { cashDocumentId, status, detail }: Item): string {
  const calculated = calculationOf(data.ravvedimentoCalculations, cashDocumentId);
  if (!calculated || isPaidF24({ status })) return detail;
  const missing = missingForDelay(calculated, { paid: calculated.totalAmount, paidOn: todayUtc() });
  if (missing === 0) return detail;
  return `Calcolato per il ${formatDate(calculated.paymentDate)}: oggi mancano ${formatEuro(missing)} di sanzione e interessi, ricalcola il ravvedimento. ${detail}`;
}

/** Whether the firm has checked the payment of a form. */
function isConfirmed(
  data: Pick<Snapshot, "professionalNotes" | "studioWorkflowRecords">,
  formId: string,
  itemId: string,
) {
  return isF24Confirmed(data, formId) || isMarkedDone(data.professionalNotes, noteMarker("f24-confirmed", itemId));
}

/** What was withheld from wages may stand in two rows, one of them for INPS. */
function rowPaying(account: TaxAccount, rows: F24Row[]): F24Row | undefined {
  const own = rows.filter(
    (row) => taxKey(row) === taxKey(account) || (account.wages && row.tax === "inps" && row.period === account.period),
  );
  return own[0] && { ...own[0], amount: f24Total(own), surcharge: f24Surcharge(own) || undefined };
}

/** The accounts of a company's taxes, by their keys. */
type Taxes = ReadonlyMap<string, TaxAccount>;

type Item = Omit<F24OperationalItem, "companyId" | "companyName">;

/** A tax that is still to be paid, with the form that was prepared for it. */
function taxItem(deadline: FiscalDeadline, account: TaxAccount, form?: F24Form, row?: F24Row): Item {
  const { id, title, period, dueDate } = deadline;
  return {
    id: f24ItemId(id),
    title,
    period,
    dueDate,
    amount: account.left ?? row?.amount ?? 0,
    pays: { tax: account.tax, period: account.period },
    status: taxStatus(deadline, form, form && row && dayToPay(deadline, form, row)),
    detail: taxDetail(deadline, account, form, row),
    fiscalDeadlineId: id,
    cashDocumentId: form?.id,
    attachmentName: form?.attachmentName,
    ...(form && !missingEvidence(form) && { isProven: true }),
  };
}

/** What a late payment costs is worked out for its own day. */
function dayToPay({ dueDate }: Pick<FiscalDeadline, "dueDate">, form: F24Form, { surcharge }: F24Row): string {
  return (surcharge && form.dueDate) || dueDate;
}

function taxStatus({ status, dueDate }: FiscalDeadline, form?: F24Form, toPayBy?: string): F24WorkflowStatus {
  if (isSaidPaid({ status })) return "pagato";
  const isPrepared = status === "preparata" || status === "in_attesa_f24";
  const known = form ? statusOfForm(form, toPayBy) : dueDate < todayUtc() ? "bloccato" : "da_preparare";
  return isPrepared && known !== "bloccato" ? "preparato" : known;
}

/** What comes next. Once there is a form, a deadline that asks for one has nothing more to say. */
function taxDetail(deadline: FiscalDeadline, { left }: TaxAccount, form?: F24Form, row?: F24Row): string {
  const { detail, source, applicability, missingData = [] } = deadline;
  if (form && row) {
    // Penalty and interest of a late payment come on top of what is owed.
    const { amount, surcharge = 0 } = row;
    const hasChanged = left !== undefined && (left > amount || left < roundMoney(amount - surcharge));
    const toPayBy = dayToPay(deadline, form, row);
    const said = [
      hasChanged && `Il modello registrato e di ${formatEuro(amount)}: verifica l'importo.`,
      missingEvidence(form) &&
        (toPayBy < todayUtc()
          ? `F24 scaduto il ${formatDate(toPayBy)}: se non è stato versato calcola il ravvedimento.`
          : `F24 pronto, da versare entro il ${formatDate(toPayBy)}.`),
      source === "manuale" && detail,
    ];
    return withEvidence(said.filter(Boolean).join(" "), form);
  }
  if (applicability !== "da_verificare") return detail;
  const remedy = missingData.length > 0 ? ": completa il profilo fiscale aziendale" : "";
  return `${detail} Applicabilita da verificare${remedy}.`;
}

/** A form that was paid, or that no open tax waits for. */
function formItem(form: F24Form, rows: F24Row[], taxes: Taxes): Item {
  const { id, description, category, date, dueDate, total, risk, attachmentName, paidAt } = form;
  return {
    id: `f24-cash-${id}`,
    title: description || `F24 ${category}`,
    period: date.slice(0, 7),
    dueDate: dueDate || date,
    amount: total,
    // Another form, or a payment, is there for a tax that is known.
    status: statusOfForm(form, rows.some((row) => taxes.has(taxKey(row))) ? undefined : dueDate),
    detail: withEvidence(remarkOn(form, rows, taxes) || risk.message, form),
    ...(isNeedless(form, rows, taxes) && { isNeedless: true }),
    ...(!missingEvidence(form) && { isProven: true }),
    cashDocumentId: id,
    attachmentName,
    paidAt,
  };
}

/** A form that was prepared for taxes which are paid by now. What nobody knows the amount of may be paid in parts. */
function isNeedless(form: F24Form, rows: F24Row[], taxes: Taxes): boolean {
  const isSettled = (row: F24Row) => {
    const { isPaid, isToldByForms } = taxes.get(taxKey(row)) ?? {};
    return isPaid && !isToldByForms;
  };
  return isUnpaidForm(form) && rows.length > 0 && rows.every(isSettled);
}

function remarkOn(form: F24Form, rows: F24Row[], taxes: Taxes): string {
  const unnamed = unnamedAmount(rows);
  if (unnamed > 0) return remarkOnUnnamed(unnamed);
  if (isNeedless(form, rows, taxes)) return "Il tributo risulta gia versato: ritira questo F24, se non lo versi.";
  if (isPaidForm(form)) return "";
  const others = rows.flatMap((row) => taxes.get(taxKey(row)) ?? []);
  if (others.some(({ isPaid }) => !isPaid)) {
    return "Per lo stesso tributo e pronto un altro F24: storna quello che non versi.";
  }
  return others.length > 0
    ? "Per lo stesso tributo risulta gia un versamento: ritira questo F24, se non lo versi."
    : "";
}

function statusOfForm(document: F24Form, toPayBy?: string): F24WorkflowStatus {
  if (isPaidForm(document)) return "pagato";
  if (toPayBy && toPayBy < todayUtc() && missingEvidence(document)) return "bloccato";
  if (hasAttachment(document)) return "allegato";
  return document.risk.level === "rosso" ? "bloccato" : "preparato";
}

/** What a document still lacks to prove its payment. */
function missingEvidence(document: F24Form): string | undefined {
  if (!hasAttachment(document)) return "Manca il file del modello o della quietanza.";
  if (!document.f24DocumentType) return "Classifica l'allegato come modello, ricevuta di controllo o quietanza.";
  if (!isF24Receipt(document.f24DocumentType)) return "Il documento non prova il pagamento: serve la quietanza.";
  if (!document.f24Protocol?.trim()) return "Manca il protocollo della quietanza.";
  if (document.f24PaymentOutcome !== "positivo") return "L'esito del pagamento non risulta positivo.";
  return undefined;
}

function withEvidence(detail: string, document: F24Form): string {
  const missing = missingEvidence(document);
  return `${detail} ${missing ?? "Quietanza completa: pronta per la conferma del professionista."}`.trim();
}
