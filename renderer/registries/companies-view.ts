/*
 * Draws the page of one company: how far its set-up is, its identity, and three panels for
 * accounting, accountant and SDI channel. `renderCompaniesView` picks the company and hands the
 * same object to each part, so all of them tell of the same data. Without a company a single panel
 * takes the place of everything else. The parts only read: changes start from buttons whose data
 * attributes name the modal and, for an existing company, its id. What the user may edit decides
 * between those buttons and a read-only text.
 */
import { vatPeriodicityOf } from "../../shared/companies";
import type { Company } from "../../shared/contracts";
import { counted } from "../../shared/text";
import { canEditCompanyData, isCompanySideUser, visibleCompanies } from "../records/access";
import { today } from "../records/state/today";
import { missingRequiredSetupItems, needsCompanySetup } from "../shell/company-setup";
import type { SetupItem } from "../shell/registry";
import { facts, folded, panel, panelBody, pill, renderInfoField } from "../ui/components";
import { html, type Markup, nothing } from "../ui/html";
import { buildCompanySetupChecklist } from "./company-checklists";
import { renderLogo } from "./company-logo";
import { withoutInventions } from "./company-rules";

export function renderCompaniesView(): Markup {
  // Only the first visible company is shown, so the order that `visibleCompanies` gives decides
  // which one. From an empty list `stored` is undefined, which the next line catches.
  const [stored] = visibleCompanies();
  if (!stored) return renderNoCompany();
  // Everything below has to get this result and not `stored`, or the panels and the checklist
  // could judge different values.
  const company = withoutInventions(stored);
  return html`
    ${renderCompanySetupPanel(company)}
    ${renderIdentity(company)}
    <div class="thirds">${renderAccounting(company)}${renderAccountant(company)}${renderSdiChannel(company)}</div>`;
}

/**
 * Whoever may not edit company data gets an explanation without a button, as somebody else has to
 * act first. Whoever may gets the button that creates one.
 */
function renderNoCompany(): Markup {
  if (!canEditCompanyData()) {
    return panel({
      title: "Nessuna azienda assegnata",
      tools: pill("amber", "assegnazione richiesta"),
      content: panelBody(
        "Il tuo account contabile non e ancora collegato a un'azienda. L'assegnazione deve essere completata da un amministratore.",
      ),
    });
  }
  // This button carries no `data-company-id`, unlike those that change an existing company: there
  // is no id to give yet.
  return panel({
    title: "Configura azienda",
    tools: pill("red", "setup richiesto"),
    content: panelBody(html`
      <p>Prima di usare Telvara serve creare l'anagrafica aziendale con dati fiscali, recapiti, PEC/SDI e conti base.</p>
      <div class="actions"><button type="button" class="button" data-modal="company">Crea azienda</button></div>`),
  });
}

// How far the set-up is

/** For the company's own people, who are the ones to complete it. */
function renderCompanySetupPanel(company: Company): Markup {
  // `nothing` leaves the place in the page empty, and the checklist isn't even built for other
  // users.
  if (!isCompanySideUser()) return nothing;
  const items = buildCompanySetupChecklist(company);
  const required = items.filter((item) => item.required);
  // Only required items count for the progress. The checklist has six of them, so with four in
  // order the pill reads `4/6 obbligatori` and the panel stays open.
  const done = required.filter((item) => item.done).length;
  // Counts only what is still to be done, so the hint below disappears at 0. These items never
  // hold back `ready`.
  const recommended = items.filter((item) => !item.required && !item.done).length;
  // One flag steers the title, the description, the colour of the pill, the label of the button
  // and whether the panel starts open, so that they can't contradict each other.
  const ready = done === required.length;
  return folded({
    id: "company-setup",
    open: !ready,
    title: ready ? "Azienda pronta" : "Completa i dati aziendali",
    description: ready
      ? "I dati minimi sono completi: puoi usare le funzioni operative dell'app."
      : "Questi dati competono al cliente e servono prima di usare fatture, SDI, PDF, contabilita e AI sui dati aziendali.",
    tools: pill(ready ? "green" : "red", `${done}/${required.length} obbligatori`),
    content: panelBody(html`
      <ul class="checklist">${items.map(renderSetupItem)}</ul>
      <div class="actions">
        ${
          canEditCompanyData()
            ? html`
                <button type="button" class="button" data-modal="company" data-company-id="${company.id}">
                  ${ready ? "Aggiorna dati" : "Modifica dati azienda"}
                </button>`
            : !ready && html`<span>L'amministratore dell'azienda deve completare questi dati.</span>`
        }
        ${recommended > 0 && html`<span class="muted">${counted(recommended, "dato consigliato", "dati consigliati")} da completare dopo il setup.</span>`}
      </div>`),
  });
}

function renderSetupItem({ label, done, detail, required }: SetupItem): Markup {
  // `done` is tested first, so a finished item reads "ok" whether it was required or not. An item
  // that has no `required` at all falls through to "consigliato".
  const mark = done ? pill("green", "ok") : required ? pill("amber", "da fare") : pill("blue", "consigliato");
  return html`<li>${mark}<strong>${label}</strong><small>${detail}</small></li>`;
}

// What is known of the company

function renderIdentity(company: Company): Markup {
  // The four parts of the address are joined into one field. `join` turns an absent part into
  // empty text and `trim` cuts the ends, so a company without any of them gives an empty text and
  // not "undefined".
  const { id, ragioneSociale, indirizzo, cap, comune, provincia, logoDataUrl } = company;
  // The labels end up in one warning above the data, separated by commas; with none missing there
  // is no warning. Users who can only read see it too.
  const missing = missingRequiredSetupItems(company).map(({ label }) => label);
  const editable = canEditCompanyData();
  return panel({
    title: ragioneSociale || "Azienda da completare",
    description: editable ? undefined : "Profilo fiscale consultabile in sola lettura.",
    tools: editable
      ? html`
          <button type="button" class="button" data-modal="company" data-company-id="${id}">
            ${needsCompanySetup() ? "Completa dati" : "Modifica"}
          </button>`
      : pill("blue", "sola lettura"),
    content: panelBody(html`
      ${missing.length > 0 && html`<div class="notice warning"><p><strong>Dati mancanti</strong> ${missing.join(", ")}</p></div>`}
      <div class="pictured">
        ${logoDataUrl && html`<div class="logo">${renderLogo(logoDataUrl)}</div>`}
        ${facts(html`
          ${renderInfoField("Partita IVA", company.partitaIva)}
          ${renderInfoField("Codice fiscale", company.codiceFiscale)}
          ${renderInfoField("Regime fiscale", company.regimeFiscale)}
          ${renderInfoField("ATECO", company.ateco)}
          ${renderInfoField("PEC", company.pec)}
          ${renderInfoField("Codice SDI", company.codiceSdi)}
          ${renderInfoField("Indirizzo", [indirizzo, cap, comune, provincia].join(" ").trim())}
          ${renderInfoField("IBAN", company.iban)}
          ${renderInfoField("Banca", company.bankName)}`)}
      </div>`),
  });
}

/** A change may wait for the next year. */
function vatRhythm(company: Company): string {
  // The year is a number here because the text below needs the next one, while `vatPeriodicityOf`
  // gets it as text.
  const { year } = today();
  const current = vatPeriodicityOf(company, String(year));
  // Without a periodicity of its own the company falls back to the current one, so the two are
  // equal and no change is announced. If 2025 gives X and the company holds Y, the field reads `X,
  // dal 2026 Y`.
  const { ivaPeriodicity = current } = company;
  return current === ivaPeriodicity ? current : `${current}, dal ${year + 1} ${ivaPeriodicity}`;
}

function renderAccounting(company: Company): Markup {
  // These defaults serve the display only. A company without fiscal year dates shows `01-01 /
  // 12-31` here, while the checklist reads the fields themselves and still holds them to be
  // missing.
  const { fiscalYearStart = "01-01", fiscalYearEnd = "12-31", accountingRegime = "ordinaria" } = company;
  return panel({
    title: "Contabilita",
    tools: pill("blue", accountingRegime),
    content: panelBody(
      facts(html`
        ${renderInfoField("Liquidazione IVA", vatRhythm(company))}
        ${renderInfoField("Esercizio", `${fiscalYearStart} / ${fiscalYearEnd}`)}
        ${renderInfoField("Piano conti", company.chartOfAccountsTemplate)}
        ${renderInfoField("Conto IVA", company.defaultVatAccount)}
        ${renderInfoField("Conto clienti", company.defaultCustomerAccount)}
        ${renderInfoField("Conto fornitori", company.defaultSupplierAccount)}`),
    ),
  });
}

/**
 * The checklist recommends only the name and the email of these; the telephone and the fiscal code
 * don't count there.
 */
function renderAccountant(company: Company): Markup {
  return panel({
    title: "Commercialista",
    tools: pill("blue", "Consulente"),
    content: panelBody(
      facts(html`
        ${renderInfoField("Studio/Nome", company.accountantName)}
        ${renderInfoField("Email", company.accountantEmail)}
        ${renderInfoField("Telefono", company.accountantPhone)}
        ${renderInfoField("Codice fiscale", company.accountantFiscalCode)}`),
    ),
  });
}

/**
 * The default stands in only for an absent channel, and both the pill and the first field take it
 * from here, so they agree.
 */
function renderSdiChannel({ sdiChannel = "manuale", sdiProvider, pec, codiceSdi }: Company): Markup {
  return panel({
    title: "Canale SDI",
    tools: pill("blue", sdiChannel),
    content: panelBody(
      facts(html`
        ${renderInfoField("Canale", sdiChannel)}
        ${renderInfoField("Provider", sdiProvider)}
        ${renderInfoField("PEC", pec)}
        ${renderInfoField("Codice destinatario", codiceSdi)}`),
    ),
  });
}
