/*
 * Draws, adjusts and sends the form that registers a fixed asset, with or without its purchase
 * invoice. renderFixedAssetForm starts from the invoice named in appState.assetInvoiceId; when
 * another is picked in the open form, alignFixedAsset brings in its data. Both read the invoice
 * through purchaseOf, so they propose the same description, cost and date. submitFixedAsset then
 * reads the controls by name, asks whether the year of the purchase may change, and sends the
 * command.
 */
import { accounts } from "../../shared/accounts";
import { invoiceLineTaxable, linePrice } from "../../shared/amounts";
import type { Counterparty, FixedAsset, Invoice } from "../../shared/contracts";
import { localToday } from "../../shared/dates";
import { isAssetAccount } from "../../shared/fixed-assets";
import { formatEuro } from "../../shared/format";
import { documentName, isFlatRateInvoice } from "../../shared/invoices";
import { descending } from "../../shared/lists";
import { remembered } from "../../shared/remember";
import { accountOptions, accountsOfNature, costCenterOptions } from "../records/accounts";
import { companyOfBooks, scopeToBooks } from "../records/active-client";
import { invoicePartyName, partyNames } from "../records/labels";
import { recordById } from "../records/records";
import { appState } from "../records/state";
import { telvara } from "../shell/bridge";
import { mayChangeYears } from "../shell/closed-years";
import { closeSaved, typedTexts } from "../shell/forms";
import { chosen, closeButton, field, formFoot, options, TurnedAway } from "../ui/components";
import { html, type Markup } from "../ui/html";
import { amountInput, formatNumber, numberInput, typedNumber } from "../ui/inputs";

/**
 * The same record fills the select and checks the sent value in submitFixedAsset. A new category
 * in the contract does not compile until it has a label here.
 */
const categories: Record<FixedAsset["category"], string> = {
  mobili_arredi: "Mobili e arredi",
  macchine_ufficio: "Macchine ufficio",
  hardware: "Computer e hardware",
  software: "Software",
  automezzi: "Automezzi",
  attrezzature: "Attrezzature",
  impianti: "Impianti",
  altro: "Altri beni",
};

const statuses: Record<FixedAsset["status"], string> = { attivo: "Attivo", dismesso: "Dismesso" };

/** The choices among purchases and their suppliers: thousands, written once for the same data. */
const purchaseChoices = remembered(
  (invoices: Invoice[], customers: Counterparty[], chosen: string, supplier: string) => {
    const purchases = invoices.filter(({ cycle }) => cycle === "passiva");
    // On a purchase customerId holds the supplier. Whoever has sent one is offered as a supplier,
    // even if its kind says otherwise; without this the supplier of a chosen invoice could be
    // missing from the select.
    const sellers = new Set(purchases.map(({ customerId }) => customerId));
    const suppliers = customers.filter(
      ({ id, kind }) => kind === "fornitore" || kind === "entrambi" || sellers.has(id),
    );
    // The first choice of either list has an empty value, which submitFixedAsset turns into
    // undefined.
    return {
      suppliers: options([["", "Seleziona fornitore"], ...partyNames(suppliers)], supplier),
      invoices: options(
        [
          ["", "Registrazione manuale autorizzata"],
          ...purchases.map((invoice): [string, string] => [
            invoice.id,
            `${documentName(invoice)} - ${invoicePartyName(invoice)} - ${formatEuro(invoice.totale)}`,
          ]),
        ],
        chosen,
      ),
    };
  },
);

/** What an invoice says of the asset that it bought: of several lines the dearest is taken to be it. */
function purchaseOf(invoice: Invoice) {
  // toSorted works on a copy, so the lines of the stored invoice keep their order. Of lines worth
  // 80, 900 and 40 the one of 900 is taken. An invoice without lines gives undefined here, hence
  // the fallbacks below.
  const [line] = invoice.lines.toSorted(descending(invoiceLineTaxable));
  // The price of a line depends on whether the invoice is a flat-rate one, and that is judged
  // together with the company it belongs to.
  const flatRate = isFlatRateInvoice(recordById(appState.companies, invoice.companyId), invoice);
  // The account is passed on only if it is an asset account. A line booked on a cost account gives
  // undefined, and the form then proposes the hardware account.
  return {
    description: line?.description ?? "",
    cost: line && linePrice(invoice, line, flatRate),
    date: invoice.issueDate,
    account: isAssetAccount(line?.accountCode) ? line?.accountCode : undefined,
  };
}

export function renderFixedAssetForm(): Markup {
  // Looked up among the invoices of the current books, so an id left from other books finds
  // nothing and the form opens as a manual registration.
  const invoice = recordById(scopeToBooks(appState.invoices), appState.assetInvoiceId);
  // Without an invoice the empty object lets the defaults apply: no description, no cost, and
  // today as the date.
  const { description = "", cost, date: bought = localToday(), account: own } = invoice ? purchaseOf(invoice) : {};
  const { id = "", customerId = "" } = invoice ?? {};
  const purchases = purchaseChoices(scopeToBooks(appState.invoices), scopeToBooks(appState.customers), id, customerId);
  // Purchase and start of depreciation begin with the same date; the user can change either one.
  const date = (label: string, name: string) =>
    field({ label }, html`<input name="${name}" type="date" required value="${bought}">`);
  // The usual account is the one proposed, among accounts of the given nature only.
  const account = (label: string, name: string, nature: "attivo" | "costo" | "passivo", usual: string) =>
    field({ label }, html`<select name="${name}" required>${accountOptions(usual, accountsOfNature(nature))}</select>`);
  return html`
    <form id="fixed-asset-${id}" class="form" data-form="fixed-asset">
      <section class="notice">
        <p>
          <strong>Registrazione cespite</strong><br>
          Fornitore e documento sono obbligatori. Senza fattura serve una motivazione manuale autorizzata e tracciata.
          Con la fattura il suo costo passa sul conto del cespite.
        </p>
      </section>
      <fieldset class="fields">
        <legend>Scheda cespite</legend>
        ${field(
          { label: "Descrizione bene", width: "wide" },
          html`<input name="description" required value="${description}" placeholder="Es. notebook reparto commerciale">`,
        )}
        ${field({ label: "Categoria" }, html`<select name="category">${options(categories, "hardware")}</select>`)}
        ${date("Data acquisto", "purchaseDate")}
        ${field({ label: "Fattura collegata", width: "wide" }, html`<select name="invoiceId">${purchases.invoices}</select>`)}
        ${field({ label: "Fornitore", width: "wide" }, html`<select name="supplierId" required>${purchases.suppliers}</select>`)}
        ${field(
          { label: "Motivazione registrazione manuale", whole: true },
          html`<textarea name="manualRegistrationJustification" rows="2" ${!invoice && "required"} minlength="10" placeholder="Obbligatoria solo se non colleghi una fattura"></textarea>`,
        )}
        ${field({ label: "Costo storico" }, amountInput("historicalCost", cost, html`min="0.01" required`))}
        ${field({ label: "Aliquota ammortamento" }, numberInput("depreciationRate", 20, html`min="0.01" max="100" required`))}
        ${field({ label: "Fondo iniziale" }, amountInput("accumulatedDepreciation", 0, html`min="0"`))}
        ${date("Inizio ammortamento", "depreciationStartDate")}
        ${account("Conto cespite", "assetAccountCode", "attivo", own ?? accounts.hardware)}
        ${account("Conto ammortamento", "depreciationAccountCode", "costo", accounts.depreciation)}
        ${account("Fondo ammortamento", "fundAccountCode", "passivo", accounts.depreciationFund)}
        ${field({ label: "Centro / Commessa" }, html`<select name="costCenterCode">${costCenterOptions()}</select>`)}
        ${field({ label: "Progetto" }, html`<input name="projectCode" placeholder="Codice progetto facoltativo">`)}
        ${field({ label: "Stato" }, html`<select name="status">${options(statuses, "attivo")}</select>`)}
        ${field(
          { label: "Note", whole: true },
          html`<textarea name="notes" rows="2" placeholder="Matricola, ubicazione, criteri interni..."></textarea>`,
        )}
      </fieldset>
      <p class="muted">
        La scheda genera il piano annuale e collega ogni quota alla Prima Nota. Aliquote e deducibilita fiscali devono essere validate dal professionista.
      </p>
      ${formFoot("Salva e genera piano", closeButton("Annulla"))}
    </form>`;
}

/** An invoice brings its supplier along, and what is not typed yet; it needs no justification. */
export function alignFixedAsset(form: HTMLFormElement, changed?: string): void {
  const invoice = recordById(appState.invoices, typedTexts(form)("invoiceId"));
  // Set before the early return below, so it follows every refresh: removing the invoice makes the
  // justification required again.
  form.querySelector<HTMLTextAreaElement>('[name="manualRegistrationJustification"]')!.required = !invoice;
  // Only a change of the invoice itself copies its data. On other edits the copying would undo a
  // supplier or date that was corrected by hand afterwards.
  if (!invoice || changed !== "invoiceId") return;
  const control = (name: string) => form.querySelector<HTMLInputElement>(`[name="${name}"]`)!;
  const { description, cost, date } = purchaseOf(invoice);
  control("supplierId").value = invoice.customerId;
  // Supplier and both dates are replaced even if they were filled in, as they belong to the
  // invoice just chosen.
  control("purchaseDate").value = control("depreciationStartDate").value = date;
  // Description and cost are filled only where the box is empty.
  control("description").value ||= description;
  // A cost of zero or none leaves the box empty, so the required field asks for an amount.
  control("historicalCost").value ||= cost ? formatNumber(cost, 2) : "";
}

export async function submitFixedAsset(form: HTMLFormElement): Promise<void> {
  const text = typedTexts(form);
  // An empty box reads as an empty text; sent as undefined it counts as not given.
  const optional = (name: string) => text(name) || undefined;
  // Its cost leaves those of the year in which it was bought.
  const bought = recordById(appState.invoices, text("invoiceId"))?.issueDate;
  // A manual registration has no invoice, so the date passed here is undefined. A refusal throws
  // before the command, so nothing is sent and the closing step at the end is not reached.
  if (!(await mayChangeYears([bought]))) throw new TurnedAway();
  // Numbers are read from their typed form with typedNumber. A category or status that is not in
  // its record falls back to "altro" or "attivo".
  await telvara.command("accounting.upsertFixedAsset", {
    companyId: companyOfBooks()?.id,
    description: text("description"),
    category: chosen(categories, text("category")) ?? "altro",
    purchaseDate: text("purchaseDate"),
    invoiceId: optional("invoiceId"),
    supplierId: optional("supplierId"),
    manualRegistrationJustification: optional("manualRegistrationJustification"),
    historicalCost: typedNumber(text("historicalCost")),
    depreciationRate: typedNumber(text("depreciationRate")),
    accumulatedDepreciation: typedNumber(text("accumulatedDepreciation")),
    depreciationStartDate: text("depreciationStartDate"),
    assetAccountCode: text("assetAccountCode"),
    depreciationAccountCode: text("depreciationAccountCode"),
    fundAccountCode: text("fundAccountCode"),
    costCenterCode: optional("costCenterCode"),
    projectCode: optional("projectCode"),
    notes: optional("notes"),
    status: chosen(statuses, text("status")) ?? "attivo",
  });
  // Reached only once the command has succeeded; if it throws, no success is announced.
  await closeSaved("Cespite salvato e piano di ammortamento generato.", { sync: false });
}
