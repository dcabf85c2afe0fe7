import { flatRateReason } from "../../shared/companies";
import type { Company, Counterparty, Invoice, InvoiceLine } from "../../shared/contracts";
import { localToday } from "../../shared/dates";
import { formatDate, formatEuro } from "../../shared/format";
import {
  acceptsNotes,
  documentName,
  integratesPurchase,
  isAdjustmentNote,
  isFlatRateInvoice,
  isOwnDocument,
} from "../../shared/invoices";
import { descending } from "../../shared/lists";
import { remembered } from "../../shared/remember";
import { visibleCompanies } from "../records/access";
import { isCorrectableInvoice } from "../records/invoices";
import { customerDisplayName } from "../records/labels";
import { recordById } from "../records/records";
import { appState } from "../records/state";
import { field, options } from "../ui/components";
import { html, type Markup } from "../ui/html";

// The invoice that the one being written corrects or completes, and the fields that choose it.

/** The draft adds the VAT to a purchase. */
export function isIntegration(): boolean {
  return integratesPurchase({ type: appState.invoiceDraftType });
}

/** The refused invoice that the draft begins with. */
export function replacedInvoice(): Invoice | undefined {
  return recordById(appState.invoices, appState.invoiceDraftReplacesId);
}

/**
 * New documents belong to the first company of the session: others' customers and invoices would be refused. One that
 * takes the place of another stays with its company.
 */
export function draftingCompany(): Company | undefined {
  return recordById(appState.companies, replacedInvoice()?.companyId) ?? visibleCompanies()[0];
}

export function draftingCompanyId(): string | undefined {
  return draftingCompany()?.id;
}

export type Vat = Pick<InvoiceLine, "vatRate" | "vatNature">;

function draftDate(): string {
  return appState.invoiceDraftDate || (replacedInvoice()?.issueDate ?? localToday());
}

/** Whether the flat rate holds for the draft: that of its date, or of the invoice that it corrects. */
export function isDraftFlatRate(): boolean {
  const { invoiceDraftType: type } = appState;
  const issueDate = draftDate();
  const { issueDate: relatedInvoiceDate, regimeFiscale } = draftOrigin() ?? {};
  return isFlatRateInvoice(draftingCompany(), { type, issueDate, relatedInvoiceDate, regimeFiscale });
}

/** The VAT that the company's own documents usually bear: none under the flat rate, which only integrations escape. */
export function usualVat(): Vat {
  const isExempt = !isIntegration() && isDraftFlatRate();
  return isExempt ? { vatRate: 0, vatNature: "N2.2" } : { vatRate: appState.catalogs?.vatRates[0]?.rate ?? 22 };
}

/**
 * The VAT that something bears in the draft whatever it bears elsewhere: an integration exists for its VAT, and under the
 * flat rate nothing else has any.
 */
export function vatOfDraft({ vatRate, vatNature }: Vat): Vat {
  const usual = usualVat();
  if (isIntegration()) return { vatRate: vatRate || usual.vatRate, vatNature: undefined };
  return usual.vatRate === 0 ? usual : { vatRate, vatNature };
}

/** The legal reference of what bears no VAT. Under the flat rate the law wants to be named. */
export function vatNormOf(vatNature: string | undefined): string | undefined {
  if (vatNature && vatNature === usualVat().vatNature) return flatRateReason(draftDate());
  return appState.catalogs?.vatNatures.find(({ code }) => code === vatNature)?.description;
}

/** The drafting company's invoices that can be the origin of a document, the newest first. */
function originsWhich(fits: (invoice: Invoice) => boolean): () => Invoice[] {
  const originsOf = remembered((invoices: Invoice[], companyId: string | undefined) =>
    invoices
      .filter((invoice) => invoice.companyId === companyId && fits(invoice))
      .sort(descending(({ issueDate }) => issueDate)),
  );
  return () => originsOf(appState.invoices, draftingCompanyId());
}

export const correctableInvoices = originsWhich(isCorrectableInvoice);

/**
 * The purchases that were received as invoices, which may lack nothing but their VAT, and what was integrated without one:
 * a credit lowers it.
 */
const receivedInvoices = originsWhich(
  (invoice) => !isOwnDocument(invoice) || (integratesPurchase(invoice) && acceptsNotes(invoice)),
);

/** The invoice that the draft corrects or integrates. Documents of other types have none, whatever was chosen before. */
export function draftOrigin(): Invoice | undefined {
  const { invoiceDraftType: type, invoiceDraftRelatedInvoiceId: id } = appState;
  if (isAdjustmentNote({ type })) return recordById(correctableInvoices(), id);
  return isIntegration() ? recordById(receivedInvoices(), id) : undefined;
}

function notesOf(origin: Invoice, type: "TD04" | "TD05"): Invoice[] {
  const notes = appState.invoices.filter(
    (note) =>
      note.type === type &&
      note.cycle === "attiva" &&
      note.companyId === origin.companyId &&
      (note.relatedInvoiceId === origin.id || namesOrigin(note, origin)),
  );
  return notes.sort(descending(({ issueDate }) => issueDate));
}

function namesOrigin({ relatedInvoiceNumber, relatedInvoiceDate }: Invoice, origin: Invoice): boolean {
  return relatedInvoiceNumber === origin.number && (!relatedInvoiceDate || relatedInvoiceDate === origin.issueDate);
}

export function invoiceOptionLabel(invoice: Invoice): string {
  const { issueDate, customerId, totale, sdiState } = invoice;
  return `${documentName(invoice)} - ${formatDate(issueDate)} - ${customerDisplayName(customerId)} - ${formatEuro(totale)} - ${sdiState}`;
}

export function originReference(origin: Invoice): string {
  return `${documentName(origin)} del ${formatDate(origin.issueDate)}`;
}

/** Thousands of choices in a big archive: they are written once for the same data. */
const originOptions = remembered((invoices: Invoice[], _names: Counterparty[], originId: string | undefined) => {
  const choices = invoices.map((invoice): [string, string] => [invoice.id, invoiceOptionLabel(invoice)]);
  return options([["", "Seleziona la fattura collegata"], ...choices], originId);
});

export function renderReceivedField(origin: Invoice | undefined): Markup {
  return field(
    {
      label: "Fattura ricevuta",
      hint: "Se e gia tra le fatture passive, costo e debito restano i suoi: l'integrazione aggiunge la sola IVA. Una nota di credito del fornitore si integra con prezzi negativi: scegli la nota o, se non c'è, l'acquisto che rettifica.",
      width: "rest",
    },
    html`
      <select id="invoice-received" name="relatedInvoiceId" data-related-invoice-select>
        ${originOptions(receivedInvoices(), appState.customers, origin?.id)}
      </select>`,
  );
}

export function renderOriginFields(type: string, origin: Invoice | undefined): Markup {
  return html`
    ${field(
      {
        label: "Fattura originaria da rettificare",
        hint: correctableInvoices().length === 0 && "Si possono rettificare le fatture attive gia inviate allo SDI.",
        width: "rest",
      },
      html`
        <select id="invoice-origin" name="relatedInvoiceId" required ${!origin && "autofocus"} data-related-invoice-select>
          ${originOptions(correctableInvoices(), appState.customers, origin?.id)}
        </select>`,
    )}
    <div id="invoice-origin-remark" class="notice whole ${!origin && "danger"}">
      <p>
        <strong>${origin ? "Documento collegato" : "Collegamento obbligatorio"}</strong><br>
        ${origin && html`${invoiceOptionLabel(origin)}<br>`}${originRemark(type, origin)}
      </p>
    </div>`;
}

function originRemark(type: string, origin: Invoice | undefined): string {
  if (type === "TD04") {
    return origin
      ? "Cliente, IVA e riferimento XML saranno coerenti con questa fattura."
      : "Senza fattura originaria la nota non verra creata.";
  }
  if (!origin) {
    return "Seleziona la fattura originaria da integrare: senza il collegamento la nota di debito non verra creata.";
  }
  const numbers = (notes: Invoice[]) => notes.map(documentName).join(", ");
  const [credits, debits] = [numbers(notesOf(origin, "TD04")), numbers(notesOf(origin, "TD05"))];
  return [
    "Riferimento originario pronto per l'XML.",
    credits && `Note di credito collegate: ${credits}.`,
    debits && `Note di debito gia create: ${debits}.`,
    "Verifica professionale consigliata.",
  ]
    .filter(Boolean)
    .join(" ");
}
