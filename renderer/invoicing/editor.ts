/*
 * Turns the draft held in appState into the markup of its form; nothing here writes to that state.
 * The draft's type decides which set of texts is shown, which parties and VAT are offered, and
 * whether an origin has to be chosen. The form's function looks up the origin and the refused
 * invoice once and hands them down to the lines, charges and instalments, while smaller helpers
 * ask the state again through editor-origin. A refused invoice takes precedence over the origin
 * wherever both could fill a field. The markup of a single line or instalment comes from functions
 * of its own, which take their values as arguments.
 */
import type { Counterparty, Invoice, InvoiceLine, Product } from "../../shared/contracts";
import { dateOneMonthAhead, localToday } from "../../shared/dates";
import { documentName, isAdjustmentNote, isToItself } from "../../shared/invoices";
import { compareNumbered } from "../../shared/lists";
import { remembered } from "../../shared/remember";
import { visibleCompanies } from "../records/access";
import { catalogOptions, vatRateOptions } from "../records/catalogs";
import { partyNames } from "../records/labels";
import { recordById } from "../records/records";
import { appState } from "../records/state";
import { entries, entry, field, formFoot, options, panel, totals } from "../ui/components";
import { html, type Markup } from "../ui/html";
import { icon } from "../ui/icons";
import { amountInput, computed, numberInput } from "../ui/inputs";
import { renderCharges } from "./editor-charges";
import {
  draftingCompany,
  draftingCompanyId,
  draftOrigin,
  isDraftFlatRate,
  isIntegration,
  originReference,
  renderOriginFields,
  renderReceivedField,
  replacedInvoice,
  usualVat,
  vatOfDraft,
} from "./editor-origin";

// The invoice that is being written. Its form keeps what is typed; the page's state holds its type and, for a note, the
// invoice that it corrects.

interface Kind {
  name: string;
  title: string;
  hint: string;
  submit: string;
  /**
   * A function because the text names the origin, which may not be chosen yet: each kind must also
   * give a wording for undefined. A draft that replaces a refused invoice doesn't call it and
   * keeps the text of that invoice.
   */
  causale: (origin: Invoice | undefined) => string;
}

/**
 * Both the fallback of draftKind and the base that specialKind and ownKind spread, so a change to
 * the title, button or causale here reaches those two as well.
 */
const invoiceKind: Kind = {
  name: "FATTURA",
  title: "Nuova fattura elettronica",
  hint: "Aggiungi tutti gli articoli e servizi venduti: ogni riga puo avere quantita, prezzo, IVA e classificazione differenti.",
  submit: "Crea fattura attiva",
  causale: () => "Operazione commerciale gestita da Telvara",
};

/**
 * Keyed by document type. A type that is not listed gives undefined at run time although the
 * declared type doesn't say so; draftKind relies on that to go on to its next choice.
 */
const noteKinds: Record<string, Kind> = {
  TD04: {
    name: "NOTA DI CREDITO",
    title: "Nuova nota di credito elettronica",
    hint: "Seleziona la fattura originaria: tutte le righe vengono riportate e puoi modificare soltanto quelle da stornare o rettificare.",
    submit: "Crea nota di credito",
    causale: (origin) =>
      origin
        ? `Nota di credito per storno o rettifica fattura ${originReference(origin)}`
        : "Nota di credito per storno o rettifica documento precedente",
  },
  TD05: {
    name: "NOTA DI DEBITO",
    title: "Nuova nota di debito elettronica",
    hint: "Seleziona la fattura originaria da integrare o rettificare in aumento. Le righe restano modificabili singolarmente e il caso richiede controllo professionale.",
    submit: "Crea nota di debito",
    causale: (origin) =>
      origin
        ? `Nota di debito per integrazione fattura ${originReference(origin)}`
        : "Nota di debito per integrazione documento precedente",
  },
};

/**
 * Also the base of the flat-rate variant, which replaces nothing but the hint.
 */
const integrationKind: Kind = {
  name: "INTEGRAZIONE DI UN ACQUISTO",
  title: "Nuova integrazione di un acquisto",
  hint: "Riporta quanto ha fatturato il fornitore con la sua aliquota: l'IVA risulta dovuta e detratta, al fornitore spetta il solo imponibile.",
  submit: "Crea integrazione",
  causale: (origin) =>
    origin ? `Integrazione IVA fattura ${originReference(origin)}` : "Integrazione IVA di un acquisto",
};

/** Documents that belong to no sale, though they are written and booked as one. */
const specialKind: Kind = {
  ...invoiceKind,
  name: "CASO DA VERIFICARE",
  hint: "Telvara scrive e registra questo documento come una vendita dell'azienda: fai verificare parti e IVA dal professionista prima di emetterlo.",
};

const ownKind: Kind = {
  ...invoiceKind,
  name: "AUTOFATTURA",
  hint: "Nel file FatturaPA l'azienda e sia cedente sia cessionario; il cliente scelto resta nell'archivio e non deve nulla: la sola IVA è un costo dell'azienda. Fai verificare l'IVA dal professionista.",
};

/** Under the flat rate nobody gives the VAT of a purchase back. */
const flatRateIntegrationKind: Kind = {
  ...integrationKind,
  hint: "Riporta quanto ha fatturato il fornitore con la sua aliquota: nel regime forfettario l'IVA è dovuta e non detratta, quindi è un costo; al fornitore spetta il solo imponibile.",
};

/**
 * The order of the tests matters: integrations come first because their texts also depend on the
 * flat rate, then documents to oneself, then notes. The last fallback is the plain invoice, so a
 * kind is found even for an unknown type.
 */
function draftKind(): Kind {
  const type = appState.invoiceDraftType;
  if (isIntegration()) return isDraftFlatRate() ? flatRateIntegrationKind : integrationKind;
  // The draft's state has no cycle, so it is given here: what is written in this form is an issued
  // document.
  if (isToItself({ type, cycle: "attiva" })) return ownKind;
  // The pattern is anchored and accepts exactly TD20, TD22, TD23, TD28 and TD29. If the tests
  // above let them through, TD04 finds its note texts, TD28 gets the warning of specialKind and
  // TD24 falls to the plain invoice.
  return noteKinds[type] ?? (/^TD2[02389]$/.test(type) ? specialKind : invoiceKind);
}

/**
 * Taken from the type alone: a draft that replaces a refused invoice bears the same title as a new
 * one.
 */
export function invoiceModalTitle(): string {
  return draftKind().title;
}

// Choices

/** Whoever has several companies is told which of them issues the document. */
function issuerHint(): string | false {
  // With no issuer, or with a single visible company, the result is false and not an empty text.
  const issuer = draftingCompany();
  return issuer !== undefined && visibleCompanies().length > 1 && `Documento emesso da ${issuer.ragioneSociale}`;
}

/**
 * An article without a company belongs to all of them. Without a drafting company only such
 * articles remain, since no company id equals undefined. The company is an argument, not read
 * inside, so that the remembered list can't outlive a change of company.
 */
const productsOf = remembered((products: Product[], company: string | undefined) =>
  products.filter(({ companyId }) => !companyId || companyId === company),
);

/** What people look for by its name stands in the order of names. */
function named(choices: [value: string, label: string][]): [value: string, label: string][] {
  // Sorts in place and returns the same array. Callers must pass a list of their own, as the one
  // fresh from map below; a list of the state would be reordered for everybody.
  return choices.sort(([, left], [, right]) => compareNumbered(left, right));
}

/**
 * Keeps the order of the state, not that of names. A new draft takes its first line from the head
 * of this list.
 */
function products(): Product[] {
  return productsOf(appState.products, draftingCompanyId());
}

/**
 * Remembered as well, because the select of every line asks for the same sorted choices.
 */
const productChoices = remembered((products: Product[]) =>
  named(products.map(({ id, code, description }) => [id, `${code} - ${description}`])),
);

/**
 * The entry with the empty value stands for a line that is written by hand, without an article.
 */
function productOptions(productId: string | undefined): Markup {
  return options([["", "Riga manuale"], ...productChoices(products())], productId);
}

/**
 * The issuing company's customers, or suppliers, and the party of the linked invoice whatever it is; then the others, who
 * become both with the first document.
 */
function partyChoices(origin: Invoice | undefined): { usual: Counterparty[]; others: Counterparty[] } {
  // The party of the origin passes both filters below, so it is offered among the usual ones even
  // if it belongs to another company or has the kind that doesn't fit.
  const company = draftingCompanyId();
  // The kind that does not fit the draft. Comparing against it, and not against the wanted one,
  // keeps a party of any further kind among the usual: for a sale only "fornitore" is set apart,
  // for an integration only "cliente".
  const other = isIntegration() ? "cliente" : "fornitore";
  const isUsual = ({ id, kind }: Counterparty) => id === origin?.customerId || kind !== other;
  const parties = appState.customers.filter(
    ({ id, companyId }) => id === origin?.customerId || !companyId || companyId === company,
  );
  // The two lists share nobody and together hold all the parties kept above.
  return { usual: parties.filter(isUsual), others: parties.filter((party) => !isUsual(party)) };
}

/** What was typed stays beneath. A refused invoice may have named its customer by data that are wrong. */
function newPartyButton(look: string): Markup {
  const kind = isIntegration() ? "fornitore" : "cliente";
  // When an invoice is being replaced, the button opens its customer for correction and carries
  // that id; otherwise it has no id and offers a new party of the kind that the draft needs.
  const refused = replacedInvoice()?.customerId;
  const correction = { cliente: "Correggi i dati del cliente", fornitore: "Correggi i dati del fornitore" }[kind];
  const id = refused && html`data-counterparty-id="${refused}"`;
  return html`<button type="button" class="${look}" data-modal="customer" data-over data-counterparty-kind="${kind}" data-company-id="${draftingCompanyId()}" ${id}>${refused ? correction : `Nuovo ${kind}`}</button>`;
}

// Lines and instalments

type EditorLine = Omit<InvoiceLine, "id" | "vatNorm"> & { productId?: string };

/**
 * The VAT is worked out at each call, so it follows the draft's type and date: 0 with N2.2 under
 * the flat rate, otherwise the first rate of the catalogue, or 22 while there is none.
 */
export function defaultInvoiceLine(): EditorLine {
  return { description: "", quantity: 1, unitOfMeasure: "pz", unitPrice: 0, ...usualVat() };
}

/** The lines of the invoice that is corrected, or one line with the first article. */
function initialEditorLines(origin: Invoice | undefined): EditorLine[] {
  // The argument is the refused invoice if there is one, since the form passes its template and
  // not just the origin.
  if (!origin) {
    const [product] = products();
    // The default comes first because an article brings no quantity: the 1 stays, and the rest is
    // overwritten by what the article says.
    return [product ? { ...defaultInvoiceLine(), ...productLine(product.id) } : defaultInvoiceLine()];
  }
  // The stored line's id is left behind, so that the draft's line doesn't pass for the one it was
  // copied from.
  return origin.lines.map(({ id: _, ...line }) => {
    // Stored lines are matched by code. If no article of the drafting company has it any more, the
    // line is shown as a manual one but keeps its description, price and codes.
    const product = products().find(({ code }) => code === line.productCode);
    // What follows the spread overrides the stored line. In an integration a line at 10 keeps its
    // rate, while one at 0 gets the usual rate and loses its nature. The fallbacks use || so that
    // an empty text, like a missing one, is filled from the article.
    return {
      ...line,
      ...(isIntegration() && vatOfDraft(line)),
      // Its integration takes away what the supplier's credit note does.
      unitPrice: isIntegration() && origin.type === "TD04" ? -line.unitPrice : line.unitPrice,
      productId: product?.id,
      unitOfMeasure: line.unitOfMeasure || product?.unitOfMeasure || "pz",
      accountCode: line.accountCode || product?.accountCode,
      costCenterCode: line.costCenterCode || product?.costCenterCode,
      projectCode: line.projectCode || product?.projectCode,
    };
  });
}

/** What a line takes over from an article. */
export function productLine(productId: string): Omit<EditorLine, "quantity"> | undefined {
  // Searched among all articles, not just those of the drafting company. An id that finds none
  // gives undefined, which callers must expect. The quantity is left out of the result because an
  // article has none to give.
  const product = recordById(appState.products, productId);
  if (!product) return undefined;
  const { code, description, unitPrice, accountCode, costCenterCode, projectCode } = product;
  const unitOfMeasure = product.unitOfMeasure || "pz";
  // The article's own VAT is only a proposal: an article at 22 enters a flat-rate draft at 0 with
  // N2.2, and one at 0 enters an integration at the usual rate.
  return {
    productId,
    productCode: code,
    description,
    unitOfMeasure,
    unitPrice,
    ...vatOfDraft(product),
    accountCode,
    costCenterCode,
    projectCode,
  };
}

/**
 * Each row uses the same field names, so a name alone doesn't tell which line a value belongs to.
 * The codes in hidden inputs have no visible field, yet must be there to be submitted with the
 * line.
 */
export function renderInvoiceLine(line: EditorLine): Markup {
  const fields = html`
    ${field({ label: "Articolo o servizio" }, html`<select name="productId" data-line-product>${productOptions(line.productId)}</select>`)}
    ${field(
      { label: "Descrizione", width: "wide" },
      html`<input name="description" required maxlength="1000" placeholder="Descrizione della fornitura" value="${line.description}">`,
    )}
    ${field({ label: "Quantita", width: "narrow" }, numberInput("quantity", line.quantity, html`min="0.01" required`))}
    ${field(
      { label: "Unita", width: "narrow" },
      html`<input name="unitOfMeasure" placeholder="pz" value="${line.unitOfMeasure}">`,
    )}
    ${field(
      { label: "Prezzo unitario", width: "medium" },
      amountInput("unitPrice", line.unitPrice, html`min="0" required`),
    )}
    ${field({ label: "Aliquota IVA", width: "medium" }, html`<select name="vatRate">${vatRateOptions(line.vatRate)}</select>`)}
    ${field(
      { label: "Natura IVA", width: "medium" },
      html`<select name="vatNature">${catalogOptions(appState.catalogs?.vatNatures, line.vatNature, "Solo con IVA 0%")}</select>`,
    )}
    <input type="hidden" name="productCode" value="${line.productCode}">
    <input type="hidden" name="accountCode" value="${line.accountCode}">
    <input type="hidden" name="costCenterCode" value="${line.costCenterCode}">
    <input type="hidden" name="projectCode" value="${line.projectCode}">`;
  // No total is calculated here: the foot only provides the marked places for the classification
  // and the amount.
  return entry(
    fields,
    html`<span data-line-classification></span><span>Totale riga ${computed(html`data-line-total`)}</span>`,
  );
}

/**
 * Without an amount the row starts open, as the first instalment of a new draft does. An amount,
 * once typed, must be at least 0.01.
 */
export function renderInstallment(dueDate: string, due?: number): Markup {
  return entry(html`
    ${field(
      { label: "Scadenza", width: "medium" },
      html`<input name="installmentDate" type="date" required value="${dueDate}">`,
    )}
    ${field({ label: "Importo", width: "medium" }, amountInput("installmentAmount", due, html`min="0.01" required`))}`);
}

// The form

export function renderInvoiceEditorForm(): Markup {
  const type = appState.invoiceDraftType;
  // A note also takes over the charges of its origin, whereas an integrated purchase hands on its
  // lines alone.
  const isNote = isAdjustmentNote({ type });
  const integration = isIntegration();
  // Undefined for types that have no origin, even if an invoice was chosen earlier; the next
  // lookup still finds that one.
  const origin = draftOrigin();
  // Another type of document keeps what is in the form.
  const linked = recordById(appState.invoices, appState.invoiceDraftRelatedInvoiceId);
  const replaced = replacedInvoice();
  // A refused note is rewritten from its own lines, not from those of the invoice that it
  // corrects.
  const template = replaced ?? origin;
  const kind = draftKind();
  // While the catalogues are absent the empty object leaves all three undefined instead of
  // failing.
  const { invoiceTypes, paymentTerms, paymentModes } = appState.catalogs ?? {};
  const { usual, others } = partyChoices(origin);
  // The customer of the refused invoice comes first, then that of the linked one, then the first
  // usual party. With no usual party it stays undefined, and if there are others the select begins
  // with an empty choice that "required" doesn't accept.
  const party = (replaced ?? linked)?.customerId ?? usual[0]?.id;
  // The form's id follows the chosen invoice and not the type. With a linked invoice "a7", going
  // from TD04 to TD01 leaves no origin but the id remains invoice-form-a7; choosing another
  // invoice changes it.
  return html`
    <form id="invoice-form-${replaced?.id ?? linked?.id ?? "new"}" class="form" data-form="invoice">
      <div class="notice">
        <p>
          <strong>${kind.name}</strong>
          ${
            replaced
              ? `Sostituisce la ${documentName(replaced)} scartata, con lo stesso numero e la stessa data: correggi la causa dello scarto e ritrasmettila entro cinque giorni.`
              : kind.hint
          }
        </p>
      </div>
      ${
        usual.length === 0 &&
        html`
          <div id="invoice-no-customer" class="notice warning">
            <p>${integration ? "Prima aggiungi il fornitore dell'acquisto." : "Prima di scrivere una fattura aggiungi il cliente che la riceve."}</p>
            ${newPartyButton("button")}
          </div>`
      }
      <div class="fields">
        ${field(
          {
            label: integration ? "Fornitore" : "Cliente",
            hint: usual.length > 0 && html`${newPartyButton("link-button")} ${issuerHint()}`,
            whole: true,
          },
          html`
            <select name="customerId" required>
              ${usual.length === 0 && others.length > 0 && html`<option value="">Scegli</option>`}
              ${options(partyNames(usual), party)}
              ${others.length > 0 && html`<optgroup label="${integration ? "Clienti" : "Fornitori"}">${options(partyNames(others), party)}</optgroup>`}
            </select>`,
        )}
        ${field(
          { label: "Tipo documento" },
          html`<select id="invoice-type" name="type" data-invoice-type-select>${catalogOptions(invoiceTypes, type)}</select>`,
        )}
        ${isNote && renderOriginFields(type, origin)}
        ${integration && renderReceivedField(origin)}
        ${field({ label: "Data emissione" }, html`<input name="issueDate" type="date" required value="${replaced?.issueDate ?? localToday()}">`)}
        ${field(
          { label: "Scadenza" },
          html`<input name="dueDate" type="date" required value="${replaced?.dueDate ?? dateOneMonthAhead()}">`,
        )}
        ${field({ label: "Condizioni" }, html`<select name="paymentTerms">${catalogOptions(paymentTerms, replaced?.paymentTerms ?? "TP02")}</select>`)}
        ${field(
          { label: "Pagamento" },
          html`<select name="paymentMode">${catalogOptions(paymentModes, replaced?.paymentMode ?? "MP05")}</select>`,
        )}
      </div>
      <div class="stack" data-key="content" data-keep>
        ${renderLines(template)}
        <div class="grid">${renderCharges(replaced ?? (isNote ? origin : undefined), isNote && !replaced)}</div>
        <fieldset name="plan">${renderInstallments(replaced)}</fieldset>
      </div>
      ${field(
        { label: "Causale", whole: true },
        html`<textarea name="causale" rows="2">${replaced ? replaced.causale : kind.causale(origin)}</textarea>`,
      )}
      ${formFoot(
        kind.submit,
        html`<p>Il documento verra salvato in bozza e potra essere controllato prima dell'emissione.</p>`,
        isNote && !origin,
      )}
    </form>`;
}

/**
 * The name is the only link between this place and the figure that belongs in it, so it has to
 * match the one used by whatever calculates the totals.
 */
function output(name: string): Markup {
  return computed(html`name="${name}"`);
}

/**
 * Called with the template, so the rows may come from a refused invoice. Even without one there is
 * a row to show, in keeping with the least of 1.
 */
function renderLines(origin: Invoice | undefined): Markup {
  return panel({
    title: "Righe fattura",
    description: "Prezzo e trattamento IVA sono indipendenti per ciascun articolo o servizio.",
    content: html`
      ${entries({ name: "lines", one: "riga", least: 1, rows: initialEditorLines(origin).map(renderInvoiceLine) })}
      <footer class="panel-foot">
        <button type="button" class="button small" data-action="invoice-add-line" data-entries="lines">${icon("plus")}Aggiungi riga</button>
        <ul data-vat-breakdown></ul>
        ${totals({
          Righe: output("lineCount"),
          Imponibile: output("taxable"),
          IVA: output("vat"),
          "Totale documento": output("total"),
        })}
      </footer>`,
  });
}

/**
 * Only a refused invoice hands on its plan. A note or an integration starts afresh, because the
 * instalments of its origin concern another amount.
 */
function renderInstallments(replaced: Invoice | undefined): Markup {
  // An invoice without instalments is treated like no invoice, save for the date: if it was due on
  // 30 June, the single row bears 30 June and an open amount; a new draft's row falls due a month
  // ahead.
  const planned = replaced?.installments.map(({ dueDate, amount }) => renderInstallment(dueDate, amount)) ?? [];
  return panel({
    title: "Piano scadenze",
    description: "Il totale delle rate deve coincidere con il netto da incassare.",
    tools: html`<button type="button" class="button small" data-action="invoice-add-installment" data-entries="installments">${icon("plus")}Aggiungi rata</button>`,
    content: html`
      ${entries({ name: "installments", one: "rata", least: 1, rows: planned.length > 0 ? planned : [renderInstallment(replaced?.dueDate ?? dateOneMonthAhead())] })}
      <footer class="panel-foot">
        <span class="pill" data-plan-balance>Una rata da allineare al netto.</span>
        ${totals({
          Ritenuta: output("withheld"),
          Cassa: output("fundTotal"),
          "Netto da incassare": output("netDue"),
        })}
      </footer>`,
  });
}
