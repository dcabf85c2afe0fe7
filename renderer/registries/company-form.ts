/*
 * Builds the form for a company's data, checks it while the user types and saves it. openCompany
 * puts an id into appState.editingCompanyId, and companyBeingEdited resolves it again for drawing,
 * refreshing and saving, so that id must stay put until the save has read it.
 * readCompanyFormFields turns the form into texts that feed both the remarks and the payload.
 * submitCompanyForm sends the payload with the logo, closes the modal, reloads the app data and
 * then leaves a notice. With no company to edit, a platform user gets a shorter form that goes
 * through the same reading and saving.
 */
import { companyDefaults, usualRegimeStart, vatPeriodicityOf, withCompanyDefaults } from "../../shared/companies";
import type { CompanyTexts } from "../../shared/company-rules";
import type { Company, CompanyPayload } from "../../shared/contracts";
import { localToday } from "../../shared/dates";
import { formatDateTime } from "../../shared/format";
import { counted } from "../../shared/text";
import { canEditCompanyData, isPlatformUser, visibleCompanies } from "../records/access";
import { recordsOfCompany } from "../records/active-client";
import { recordById } from "../records/records";
import { appState } from "../records/state";
import { today } from "../records/state/today";
import { telvara } from "../shell/bridge";
import { needsCompanySetup } from "../shell/company-setup";
import { changesTo, typedTexts } from "../shell/forms";
import { loadAppData } from "../shell/loader";
import { endModal } from "../shell/modals";
import { navigateToView } from "../shell/navigation";
import type { Arguments } from "../shell/registry";
import {
  checkbox,
  chosen,
  closeButton,
  field,
  formFoot,
  formSection,
  options,
  pill,
  showRemarks,
} from "../ui/components";
import { html, type Markup, nothing } from "../ui/html";
import { amountInput, typedNumber } from "../ui/inputs";
import { merge, parse } from "../ui/merge";
import { chosenLogo, logoRefusal, previewCompanyLogo, renderLogo, resolveCompanyLogo } from "./company-logo";
import { companyFieldIssues, textFields, withoutInventions } from "./company-rules";
import { formats, slipsIn } from "./formats";

// Which company is edited

/** None while a platform user creates a new one. */
export function companyBeingEdited(): Company | undefined {
  // Looked up at each call and not kept, so a caller that needs the company as it was before a
  // save has to take it before the reload.
  return recordById(appState.companies, appState.editingCompanyId);
}

export function companyModalTitle(): string {
  return companyBeingEdited() ? "Modifica azienda" : "Nuova azienda cliente";
}

export function openCompany({ companyId }: Arguments): void {
  // Checked before the state is touched, so a refused user leaves editingCompanyId as it was.
  if (!canEditCompanyData()) {
    throw new Error("Il profilo contabile puo consultare i dati aziendali, ma non modificarli.");
  }
  // A given id wins. Without one, a platform user gets undefined, which stands for a new company,
  // and anyone else gets the first company visible to them. If none is visible the id is undefined
  // as well, and renderCompanyForm then draws the full form from the defaults, because the short
  // one is for platform users.
  appState.editingCompanyId = companyId ?? (isPlatformUser() ? undefined : visibleCompanies()[0]?.id);
}

// Choices

const periodicities: Record<Company["ivaPeriodicity"], string> = {
  mensile: "IVA mensile",
  trimestrale: "IVA trimestrale",
};

/**
 * Like the other label tables keyed by a field of Company, this one stops compiling when the type
 * gains a value without a label. The keys are also the values of the select's options, and the
 * same table is used to read the choice back.
 */
const regimes: Record<Company["accountingRegime"], string> = {
  ordinaria: "Ordinaria",
  semplificata: "Semplificata",
  forfettario: "Forfettario",
};

/**
 * NonNullable keeps the unanswered state out of the keys. The form offers that state separately,
 * as "Da verificare" with an empty value.
 */
const legalForms: Record<NonNullable<Company["legalForm"]>, string> = {
  ditta_individuale: "Ditta individuale",
  professionista: "Professionista",
  societa_persone: "Societa di persone",
  societa_capitali: "Societa di capitali",
  ente: "Ente",
  altro: "Altro",
};

/**
 * "nessuna" is an answer in its own right and differs from the empty choice, which is saved as
 * null.
 */
const inpsManagements: Record<NonNullable<Company["inpsManagement"]>, string> = {
  nessuna: "Nessuna gestione INPS",
  artigiani: "Artigiani",
  commercianti: "Commercianti",
  gestione_separata: "Gestione separata",
  altro: "Altra gestione",
};

const sdiChannels: Record<Company["sdiChannel"], string> = {
  provider: "Provider automatico",
  pec: "PEC automatizzata",
  manuale: "Fallback XML",
};

/**
 * Turns the text of a yes/no select back into a boolean. The empty choice has no entry here, so
 * the lookup gives undefined and companyPayload makes it null.
 */
const answers: Record<string, boolean> = { true: true, false: false };

// What the form holds

/** Whoever reads them wants capital letters. */
const codes = new Set<string>([
  "codiceFiscale",
  "regimeFiscale",
  "provincia",
  "codiceSdi",
  "iban",
  "accountantFiscalCode",
]);

function readCompanyFormFields(form: HTMLFormElement): CompanyTexts {
  const text = typedTexts(form);
  const fields = new FormData(form);
  // Only names that the form really has are read. The pre-registration form, for one, has no iban
  // field, so iban stays absent from the result and isn't passed on as a text that the user
  // emptied.
  const present = textFields.filter((name) => fields.has(name));
  // Codes are raised to capitals at each reading, so the checks, the comparison with the stored
  // company and the payload all see the same text: "rf19" counts as "RF19", while a name such as
  // "Milano" keeps its letters.
  const typed = present.map((name) => [name, codes.has(name) ? text(name).toUpperCase() : text(name)]);
  return {
    ...Object.fromEntries(typed),
    ivaPeriodicity: chosen(periodicities, text("ivaPeriodicity")),
    accountingRegime: chosen(regimes, text("accountingRegime")),
    sdiChannel: chosen(sdiChannels, text("sdiChannel")),
  };
}

/** What the user changes of the company, and defaults in place of what is missing. */
function companyPayload(form: HTMLFormElement): CompanyPayload {
  const text = typedTexts(form);
  const company = companyBeingEdited();
  // The form has no fields for the country and the fiscal year, so they are carried over from the
  // stored company. Left out, they would count as missing and be open to the defaults. For a new
  // company all four are undefined.
  const { id, paese, fiscalYearStart, fiscalYearEnd } = company ?? {};
  // regimeSince goes along only when the taxation changes. Its input holds a proposed date even
  // while it is hidden, and without the condition that date would be sent with each save.
  const values = {
    ...withCompanyDefaults({ paese, fiscalYearStart, fiscalYearEnd, ...readCompanyFormFields(form) }),
    capitaleSociale: typedNumber(text("capitaleSociale")),
    clientSince: text("clientSince"),
    ...(isTaxedAnew(form) && { regimeSince: text("regimeSince") }),
  };
  // The answers are reviewed together: whoever changes one vouches for all.
  const profile = {
    legalForm: chosen(legalForms, text("legalForm")) ?? null,
    withholdingAgent: answers[text("withholdingAgent")] ?? null,
    hasEmployees: answers[text("hasEmployees")] ?? null,
    inpsManagement: chosen(inpsManagements, text("inpsManagement")) ?? null,
    irapSubject: answers[text("irapSubject")] ?? null,
  };
  const reviewed = Object.keys(changesTo(company, profile)).length > 0;
  // The profile goes whole or not at all: changing only hasEmployees sends all five answers,
  // changing only the address sends none of them. The spread comes last and repeats a changed
  // answer with the same value.
  return { id, ...changesTo(company, values), ...(reviewed && profile) };
}

// The form

export function renderCompanyForm(): Markup {
  const company = companyBeingEdited();
  // Both conditions count: a platform user who edits an existing company gets the full form.
  if (!company && isPlatformUser()) return renderCompanyPreRegistrationForm();
  // Invented sample data is blanked before the defaults are applied. withoutInventions leaves
  // alone the texts that have an entry in companyDefaults, and blanks the other texts that still
  // equal the sample.
  const shown: Partial<Company> = withCompanyDefaults(company ? withoutInventions(company) : {});
  // While the setup is still due, the introduction is shown and the close button is left out of
  // the foot.
  const gated = needsCompanySetup();

  // In these builders the input's name is the name of the company's field. readCompanyFormFields
  // and goToCompanyField find inputs by it, so a renamed input would drop out of both.
  const text = (name: keyof CompanyTexts, label: string, hint?: string, format?: Markup) =>
    field({ label, hint }, html`<input name="${name}" value="${shown[name]}" ${format}>`);
  // For fields that are needed on their own. Email and phone, or PEC and SDI code, go through the
  // optional builder instead, since one of each pair is enough and an attribute on a single input
  // can't say that.
  const required = (name: keyof CompanyTexts, label: string, example = "", format?: Markup) =>
    field({ label }, html`<input name="${name}" value="${shown[name]}" placeholder="${example}" required ${format}>`);
  const address = html`type="email"`;
  const wide = (name: keyof CompanyTexts, label: string) =>
    field({ label, width: "wide" }, html`<input name="${name}" value="${shown[name]}" required>`);

  // refreshCompanyForm finds its places by data-company-missing and data-company-logo. The first
  // starts empty and is filled there; the second starts with the stored logo.
  return html`
    <form id="company-${company?.id ?? "new"}" class="form" data-form="company">
      <div class="guided">
        <aside>
          ${
            gated &&
            html`
              <h3>Setup iniziale azienda</h3>
              <p>Compila questi dati prima di usare fatture, SDI, PDF, contabilita e AI sui dati aziendali.</p>`
          }
          <div class="stack" data-company-missing data-keep></div>
        </aside>
        <div class="stack">
          ${formSection({
            title: "Dati fiscali",
            fields: html`
              ${wide("ragioneSociale", "Ragione sociale")}
              ${required("partitaIva", "Partita IVA", "11 cifre, senza IT")}
              ${required("codiceFiscale", "Codice fiscale", "Per le societa, la partita IVA", formats.taxCode)}
              ${required("regimeFiscale", "Regime fiscale", "RF01 ordinario, RF19 forfettario", formats.taxRegime)}
              ${required("ateco", "Codice ATECO", "Dalla visura, es. 62.01.00")}
              ${text("rea", "REA", "Es. MI-1234567")}
              ${field(
                { label: "Capitale sociale" },
                amountInput("capitaleSociale", shown.capitaleSociale ?? 0, html`min="0"`),
              )}`,
          })}
          ${formSection({
            title: "Logo azienda",
            fields: html`
              <div class="logo" data-company-logo data-keep>${renderLogo(company?.logoDataUrl)}</div>
              ${field(
                { label: "Immagine", hint: "PNG o JPG, entro 512 KB" },
                html`<input name="logoFile" type="file" accept="image/png,image/jpeg">`,
              )}
              ${checkbox("removeLogo", "Rimuovi logo")}`,
          })}
          ${formSection({
            title: "Sede e contatti",
            fields: html`
              ${wide("indirizzo", "Indirizzo")}
              ${required("cap", "CAP", "", formats.postalCode)}
              ${required("comune", "Comune")}
              ${required("provincia", "Provincia", "Sigla, es. MI", formats.province)}
              ${text("email", "Email", "Basta uno tra email e telefono", address)}
              ${text("telefono", "Telefono")}`,
          })}
          ${formSection({
            title: "Contabilita",
            fields: html`
              ${field(
                { label: "Periodicita IVA" },
                html`<select name="ivaPeriodicity">${options(periodicities, shown.ivaPeriodicity)}</select>`,
              )}
              ${field(
                { label: "Regime contabile" },
                html`<select name="accountingRegime">${options(regimes, shown.accountingRegime)}</select>`,
              )}
              ${field(
                {
                  label: "Nuovo regime dal",
                  hint: "Di norma dal 1 gennaio. Un altro giorno vale solo per chi esce dal forfettario durante l'anno.",
                },
                html`<input name="regimeSince" type="date" value="${usualRegimeStart(localToday(), hasDocuments())}">`,
              )}
              ${text("chartOfAccountsTemplate", "Template piano conti")}
              ${text("defaultVatAccount", "Conto IVA")}
              ${text("defaultCustomerAccount", "Conto clienti")}
              ${text("defaultSupplierAccount", "Conto fornitori")}`,
          })}
          ${renderFiscalProfile(shown)}
          ${formSection({
            title: "SDI, banca e commercialista",
            fields: html`
              ${text("pec", "PEC", "Oppure un codice SDI", address)}
              ${text("codiceSdi", "Codice SDI", `${companyDefaults.codiceSdi} se ricevi via PEC`, formats.recipientCode)}
              ${field(
                { label: "Canale SDI" },
                html`<select name="sdiChannel">${options(sdiChannels, shown.sdiChannel)}</select>`,
              )}
              ${text("sdiProvider", "Provider SDI")}
              ${required("iban", "IBAN", "IT...")}
              ${text("bankName", "Banca")}
              ${text("accountantName", "Commercialista/studio")}
              ${text("accountantEmail", "Email commercialista", undefined, address)}
              ${text("accountantPhone", "Telefono commercialista")}
              ${text("accountantFiscalCode", "CF commercialista")}`,
          })}
        </div>
      </div>
      ${formFoot("Salva azienda", !gated && closeButton())}
    </form>`;
}

/** Who comes from the deadlines of a client has only his fiscal profile to complete, and goes on there. */
function isOpenedFromStudio(): boolean {
  // Decides two things: which questions of the fiscal profile ask for the focus, and whether the
  // user stays in the same view after saving.
  return appState.view === "studio";
}

function renderFiscalProfile(company: Partial<Company>): Markup {
  const question = (name: keyof Company, label: string, choices: Record<string, string>) => {
    // Makes the stored value match the keys of the choices: true gives "true", false gives
    // "false", and undefined or null gives the empty choice. With || in place of ??, a stored "No"
    // would look unanswered.
    const answer = String(company[name] ?? "");
    // A stored false has become "false", which isn't empty, so it counts as answered and doesn't
    // ask for the focus.
    const isAsked = isOpenedFromStudio() && !answer;
    return field(
      { label },
      html`<select name="${name}" ${isAsked && "autofocus"}>${options({ "": "Da verificare", ...choices }, answer)}</select>`,
    );
  };
  const { fiscalProfileReviewedAt } = company;
  return formSection({
    title: "Profilo fiscale e previdenziale",
    description:
      'Questi dati determinano quali scadenze lo Studio deve mostrare. Se non conosci un valore scegli "da verificare".',
    fields: html`
      ${question("legalForm", "Forma giuridica", legalForms)}
      ${question("withholdingAgent", "Sostituto d'imposta", { true: "Si", false: "No" })}
      ${question("hasEmployees", "Dipendenti/collaboratori", { true: "Presenti", false: "Assenti" })}
      ${question("inpsManagement", "Gestione INPS", inpsManagements)}
      ${question("irapSubject", "Soggettivita IRAP", { true: "Soggetto IRAP", false: "Non soggetto IRAP" })}
      ${renderBeginning(company.clientSince)}
      ${fiscalProfileReviewedAt && html`<p class="whole muted">Ultima verifica profilo: ${formatDateTime(fiscalProfileReviewedAt)}</p>`}`,
  });
}

/**
 * Shared by both forms, so that companyPayload finds clientSince in either of them. The
 * pre-registration has no stored date to pass.
 */
function renderBeginning(clientSince: string | undefined): Markup {
  return field(
    { label: "Scadenze seguite dal", hint: "Quelle di prima non vengono richieste" },
    html`<input name="clientSince" type="date" value="${clientSince}">`,
  );
}

/** A new client of the platform: his users complete the rest at their first access. */
function renderCompanyPreRegistrationForm(): Markup {
  const year = new Date().getFullYear();
  const steps = [
    `Crea scheda azienda ${year}`,
    "Collega l'account del cliente alla nuova azienda",
    "Il cliente completa il setup guidato",
  ];
  // Uses the same data-form and the same field names as the full form, so reading and saving need
  // no separate path.
  return html`
    <form id="company-new" class="form" data-form="company">
      <div class="notice">
        <p>
          <strong>Pre-anagrafica cliente</strong><br>
          Qui crei solo la scheda azienda da collegare all'account. Al primo accesso sara il cliente a completare sede,
          PEC/SDI, IBAN, regime fiscale, conti e logo.
        </p>
      </div>
      ${formSection({
        title: "Dati minimi azienda",
        fields: html`
          ${field(
            { label: "Ragione sociale", width: "wide" },
            html`<input name="ragioneSociale" required placeholder="Officina Rossi S.r.l.">`,
          )}
          ${field({ label: "Partita IVA" }, html`<input name="partitaIva" placeholder="11 cifre, se disponibile">`)}
          ${field({ label: "Codice fiscale" }, html`<input name="codiceFiscale" placeholder="Se diverso dalla partita IVA">`)}
          ${field({ label: "Email referente" }, html`<input name="email" type="email" placeholder="nome@azienda.example">`)}
          ${field({ label: "Telefono referente" }, html`<input name="telefono" placeholder="+39 ...">`)}
          ${field(
            { label: "Commercialista/studio", width: "wide" },
            html`<input name="accountantName" placeholder="Facoltativo: il cliente lo vede nei suoi dati">`,
          )}
          ${renderBeginning(undefined)}`,
      })}
      <ol class="numbered">${steps.map((step) => html`<li>${step}</li>`)}</ol>
      ${formFoot("Crea pre-anagrafica", closeButton())}
    </form>`;
}

// What happens while the user types

function hasDocuments(): boolean {
  // Invoices and cash documents count alike: one of either kind is enough. The answer influences
  // the date that is proposed for a new regime.
  const { invoices, cashDocuments, editingCompanyId = "" } = appState;
  const own = [recordsOfCompany(invoices, editingCompanyId), recordsOfCompany(cashDocuments, editingCompanyId)];
  return own.some(({ length }) => length > 0);
}

/** Whether another regime is chosen than the company has, or another rhythm of its VAT. */
function isTaxedAnew(form: HTMLFormElement): boolean {
  // Within this function, chosen means the values in the form and hides the imported helper of
  // that name.
  const chosen = readCompanyFormFields(form);
  const company = companyBeingEdited();
  const isNew = (field: "accountingRegime" | "regimeFiscale" | "ivaPeriodicity") => company?.[field] !== chosen[field];
  // A company that doesn't exist yet has no earlier regime to leave. Without the first test its
  // fields would read as undefined, and any chosen value would look like a change. Going from
  // trimestrale to mensile gives true; going back before the save gives false again.
  return company !== undefined && (isNew("accountingRegime") || isNew("regimeFiscale") || isNew("ivaPeriodicity"));
}

/**
 * Brings the visible state in line with the form's current values. The optional name says which
 * input changed and matters only to the logo preview; the rest is worked out afresh on each call.
 */
export function refreshCompanyForm(form: HTMLFormElement, changed?: string): void {
  const since = form.querySelector<HTMLElement>('[name="regimeSince"]')?.closest<HTMLElement>(".field");
  // Hides the whole field with its label and hint, not just the input. The input stays in the
  // form, which is why companyPayload repeats the same test.
  if (since) since.hidden = !isTaxedAnew(form);
  const missing = form.querySelector<HTMLElement>("[data-company-missing]");
  // The pre-registration form has no such block and ends here: what it leaves out is for the
  // client to fill in later, so it isn't reported as missing.
  if (!missing) return;
  const texts = readCompanyFormFields(form);
  const issues = companyFieldIssues(texts);
  // A field that already has an issue isn't listed a second time as a slip. If both lists name
  // iban, only the issue remains.
  const slips = slipsIn(texts).filter(({ name }) => !issues.some((issue) => issue.name === name));
  const file = chosenLogo(form);
  const refusal = file && logoRefusal(file);
  // A refused picture is remarked at its own field only; the list at the side holds just issues
  // and slips.
  showRemarks(form, [...issues, ...slips, ...(refusal ? [{ name: "logoFile", message: refusal }] : [])]);
  merge(missing, parse(html`${renderMissing(issues)}${renderRemarks("Da ricontrollare", slips)}`));
  // Redrawn only after a change to one of the two logo inputs. The preview of a chosen file
  // creates a new object URL at each call, so refreshing it on every keystroke would pile them up.
  if (changed === "logoFile" || changed === "removeLogo") {
    const preview = previewCompanyLogo(form, companyBeingEdited()?.logoDataUrl);
    form.querySelector("[data-company-logo]")?.replaceChildren(...parse(preview).childNodes);
  }
}

/**
 * The name is that of the input concerned, which lets a remark lead to its field.
 */
type Remarks = { name: string; message: string }[];

function renderMissing(issues: Remarks): Markup {
  if (issues.length === 0) return pill("green", "dati obbligatori completi");
  // Keeps the first issue for each message, so that fields sharing one message are listed and
  // counted once. With messages A, A, B, findIndex gives 0, 0, 2: the second A stands at place 1
  // and is dropped, and the pill counts 2.
  const first = issues.filter(({ message }, place) => issues.findIndex((one) => one.message === message) === place);
  return html`
    ${pill("amber", counted(first.length, "campo da completare", "campi da completare"))}
    ${renderRemarks("Dati obbligatori mancanti", first)}`;
}

function renderRemarks(title: string, remarks: Remarks): Markup {
  if (remarks.length === 0) return nothing;
  // The type "button" is needed because these stand inside the form, where a plain button would
  // submit it.
  return html`
    <h3>${title}</h3>
    <ul>
      ${remarks.map(
        ({ name, message }) => html`<li><button type="button" data-company-field="${name}">${message}</button></li>`,
      )}
    </ul>`;
}

/** Leads from what is missing to its field. */
export function goToCompanyField(name: string, link: HTMLElement): void {
  // Looks only inside the form that holds the link, and does nothing when that form has no such
  // field.
  link.closest("form")?.querySelector<HTMLElement>(`[name="${name}"]`)?.focus();
}

// Saving

/** VAT is paid in one rhythm for a whole year: whoever changes it is told for which. */
function changedRhythm({ ivaPeriodicity: before }: Company, company: Company): string | undefined {
  const { ivaPeriodicity } = company;
  // No text for an unchanged rhythm; the notice then leaves this part out.
  if (before === ivaPeriodicity) return undefined;
  const { year } = today();
  // Asks the saved company which rhythm holds in the current year. If that is already the new one,
  // the change covers the whole year. If the old one still holds, the new one is announced for 1
  // January of the next year.
  return vatPeriodicityOf(company, String(year)) === ivaPeriodicity
    ? `La liquidazione IVA e ${ivaPeriodicity} per tutto il ${year}.`
    : `La liquidazione IVA diventa ${ivaPeriodicity} dal 1/1/${year + 1}: il ${year} ha gia periodi chiusi o versati.`;
}

export async function submitCompanyForm(form: HTMLFormElement): Promise<void> {
  // Comes first because it can fail: a refused or unreadable picture throws here, before anything
  // is sent, and the modal stays open.
  const logoDataUrl = await resolveCompanyLogo(form);
  // Taken before the command and the reload, so that changedRhythm has the old values to compare
  // with. It is undefined for a new company, which therefore gets no remark on its rhythm.
  const before = companyBeingEdited();
  // If the command fails, the error leaves the function here: the modal isn't closed and no notice
  // of success is set.
  const company = await telvara.command("company.upsert", { ...companyPayload(form), logoDataUrl });
  // Settled before the modal ends and the data is loaded again, while the view and the upper modal
  // still tell where the form was opened.
  const staysInPlace = isPlatformUser() || isOpenedFromStudio() || appState.upperModal !== undefined;
  endModal();
  await loadAppData();
  if (!staysInPlace) {
    // Asked after the reload, so it goes by the data just saved: whoever still has setup to do
    // lands on the companies, anyone else on the dashboard.
    navigateToView(needsCompanySetup() ? "companies" : "dashboard");
  }
  // Slips are judged on the company that the service returned, not on what stands in the form.
  // They don't prevent the save, they are only added to its notice.
  const slips = slipsIn(company).map(({ message }) => message);
  appState.notice = [`Dati di ${company.ragioneSociale} salvati.`, before && changedRhythm(before, company), ...slips]
    .filter(Boolean)
    .join(" ");
}
