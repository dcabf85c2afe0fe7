import { companyDefaults, foreignRecipientCode, isVatNumber } from "../../shared/companies";
import type { CounterpartyKind } from "../../shared/contracts";
import { showsSeveralCompanies, visibleCompanies } from "../records/access";
import { recordById } from "../records/records";
import { appState } from "../records/state";
import { telvara } from "../shell/bridge";
import { closeSaved, typedTexts } from "../shell/forms";
import type { Arguments } from "../shell/registry";
import { chosen, field, formFoot, options, showRemarks } from "../ui/components";
import { html, type Markup } from "../ui/html";
import { countries } from "./countries";
import { formats, slipsIn } from "./formats";

const kinds: Record<CounterpartyKind, string> = {
  cliente: "Cliente",
  fornitore: "Fornitore",
  entrambi: "Cliente e fornitore",
};

const titles: Record<CounterpartyKind, string> = {
  cliente: "Nuovo cliente",
  fornitore: "Nuovo fornitore",
  entrambi: "Nuova controparte",
};

export function counterpartyModalTitle(): string {
  return titles[appState.counterpartyDraftKind];
}

export function openCounterparty({ counterpartyKind = "", companyId }: Arguments): void {
  appState.counterpartyDraftCompanyId = companyId;
  appState.counterpartyDraftKind = chosen(kinds, counterpartyKind) ?? "cliente";
}

/** Whoever sees several companies is told whose customer it becomes: the first company's, as his invoices are. */
function ownerHint(): string | false {
  const owner = recordById(appState.companies, appState.counterpartyDraftCompanyId) ?? visibleCompanies()[0];
  return showsSeveralCompanies() && `Nell'anagrafica di ${owner?.ragioneSociale}`;
}

export function renderCounterpartyForm(): Markup {
  return html`
    <form id="counterparty" class="form" data-form="customer">
      <div class="fields">
        ${field(
          { label: "Tipo anagrafica" },
          html`<select name="kind">${options(kinds, appState.counterpartyDraftKind)}</select>`,
        )}
        ${field({ label: "Denominazione", width: "wide", hint: ownerHint() }, html`<input name="denominazione" required autofocus>`)}
        ${field({ label: "Paese" }, html`<select name="paese">${options(countries, companyDefaults.paese)}</select>`)}
        ${field(
          { label: "Numero IVA estero", hint: "A un privato che non ne ha: 0000000" },
          html`<input name="foreignVatNumber" maxlength="32" required>`,
        )}
        ${field(
          { label: "Partita IVA", hint: "A un privato basta il codice fiscale" },
          html`<input name="partitaIva" inputmode="numeric" placeholder="11 cifre, senza IT">`,
        )}
        ${field({ label: "Codice fiscale", hint: "Vuoto: vale la partita IVA" }, html`<input name="codiceFiscale" ${formats.taxCode}>`)}
        ${field(
          { label: "Codice SDI", hint: `${companyDefaults.codiceSdi} se riceve via PEC` },
          html`<input name="codiceSdi" value="${companyDefaults.codiceSdi}" ${formats.recipientCode}>`,
        )}
        ${field({ label: "PEC", width: "wide" }, html`<input name="pec" type="email">`)}
        ${field({ label: "Email" }, html`<input name="email" type="email">`)}
        ${field({ label: "Indirizzo", width: "wide" }, html`<input name="indirizzo">`)}
        ${field({ label: "Comune" }, html`<input name="comune">`)}
        ${field({ label: "Provincia" }, html`<input name="provincia" placeholder="Sigla, es. MI" ${formats.province}>`)}
        ${field({ label: "CAP" }, html`<input name="cap" inputmode="numeric" ${formats.postalCode}>`)}
      </div>
      ${formFoot("Salva anagrafica")}
    </form>`;
}

/** What only parties in Italy have. */
const italianFields = ["partitaIva", "codiceFiscale", "codiceSdi", "pec", "provincia", "cap"];

/** Invoices name this one for every place abroad. */
const foreignPostalCode = "00000";

function isAbroad(country: string): boolean {
  return country !== companyDefaults.paese;
}

function offer(form: HTMLFormElement, name: string, isOffered: boolean): void {
  const input = form.querySelector<HTMLInputElement>(`[name="${name}"]`)!;
  input.disabled = !isOffered;
  input.closest<HTMLElement>(".field")!.hidden = !isOffered;
}

/**
 * A business is known by its VAT number, a private person by his tax code: one of the two is needed. Whoever gets
 * invoices needs an address as well: without it none can be issued to him.
 */
export function refreshCounterpartyForm(form: HTMLFormElement): void {
  const abroad = isAbroad(form.querySelector<HTMLSelectElement>('[name="paese"]')!.value);
  for (const name of italianFields) offer(form, name, !abroad);
  offer(form, "foreignVatNumber", abroad);
  const text = typedTexts(form);
  const partitaIva = text("partitaIva");
  form.querySelector<HTMLInputElement>('[name="partitaIva"]')!.required = !text("codiceFiscale");
  for (const name of ["indirizzo", "comune", "provincia", "cap"]) {
    form.querySelector<HTMLInputElement>(`[name="${name}"]`)!.required = text("kind") !== "fornitore";
  }
  const slips = slipsTyped(text);
  const wrong = partitaIva && !isVatNumber(partitaIva);
  const remark = { name: "partitaIva", message: "La partita IVA deve avere 11 cifre." };
  showRemarks(form, wrong ? [remark, ...slips] : slips);
}

function slipsTyped(text: ReturnType<typeof typedTexts>) {
  return isAbroad(text("paese"))
    ? []
    : slipsIn({ partitaIva: text("partitaIva"), codiceFiscale: text("codiceFiscale") });
}

export async function submitCounterpartyForm(form: HTMLFormElement): Promise<void> {
  const text = typedTexts(form);
  const code = (name: string) => text(name).toUpperCase();
  const paese = text("paese");
  const abroad = isAbroad(paese);
  const { id, denominazione } = await telvara.command("customer.create", {
    companyId: appState.counterpartyDraftCompanyId,
    kind: chosen(kinds, text("kind")),
    denominazione: text("denominazione"),
    partitaIva: abroad ? text("foreignVatNumber") : text("partitaIva"),
    codiceFiscale: code("codiceFiscale") || text("partitaIva"),
    codiceSdi: code("codiceSdi") || (abroad ? foreignRecipientCode : companyDefaults.codiceSdi),
    pec: text("pec"),
    email: text("email"),
    indirizzo: text("indirizzo"),
    comune: text("comune"),
    provincia: code("provincia"),
    cap: abroad ? foreignPostalCode : text("cap"),
    paese,
  });
  if (appState.upperModal) appState.addedCounterpartyId = id;
  const wasKnown = recordById(appState.customers, id) !== undefined;
  const slips = slipsTyped(text).map(({ message }) => ` ${message}`);
  await closeSaved(
    wasKnown
      ? `${denominazione} era gia in anagrafica: ora e sia cliente sia fornitore. I dati che aveva restano quelli.`
      : `${denominazione} salvato in anagrafica.${slips.join("")}`,
  );
}
