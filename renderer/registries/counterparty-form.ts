/*
 * Creates a customer or supplier, or completes and corrects one that is already on record.
 * openCounterparty leaves the kind, company and party in appState, from where the title, the form
 * and the submission read them. While the user types, refreshCounterpartyForm switches between
 * Italian and foreign fields and sets what is required. On submission the entries become one
 * object, a party with the same taxpayer data is looked for in the same company, and the user is
 * asked before its old data are replaced. Only then is the command sent.
 */
import { companyDefaults, foreignRecipientCode, isVatNumber } from "../../shared/companies";
import type { Counterparty, CounterpartyKind, EnteredCounterparty, PartyData } from "../../shared/contracts";
import {
  foreignPostalCode,
  isSameTaxpayer,
  knownPartyRefusal,
  partyChanges,
  partyData,
  partyFields,
  replacedFields,
} from "../../shared/counterparties";
import { showsSeveralCompanies, visibleCompanies } from "../records/access";
import { companyDisplayName } from "../records/labels";
import { recordById } from "../records/records";
import { appState } from "../records/state";
import { telvara } from "../shell/bridge";
import { closeSaved, typedTexts } from "../shell/forms";
import type { Arguments } from "../shell/registry";
import { chosen, confirmed, field, formFoot, options, showRemarks, TurnedAway } from "../ui/components";
import { html, type Markup } from "../ui/html";
import { isEdited } from "../ui/merge";
import { countries } from "./countries";
import { formats, slipsIn } from "./formats";

/**
 * Gives the select its options and is also what chosen checks a kind against, both on opening and
 * on submission.
 */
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
  const party = partyToCorrect();
  return party ? `Dati di ${party.denominazione}` : titles[appState.counterpartyDraftKind];
}

/**
 * Every opening overwrites all three drafts, so nothing of the previous party is left when an
 * argument is missing. A kind that isn't among the known ones becomes "cliente".
 */
export function openCounterparty({ counterpartyKind = "", companyId, counterpartyId }: Arguments): void {
  appState.counterpartyDraftCompanyId = companyId;
  appState.counterpartyDraftId = counterpartyId;
  appState.counterpartyDraftKind = chosen(kinds, counterpartyKind) ?? "cliente";
}

/** Of a refused invoice: its form begins with what is known of him. */
function partyToCorrect(): Counterparty | undefined {
  return recordById(appState.customers, appState.counterpartyDraftId);
}

/**
 * The search for a known party needs a definite company, so the first visible one stands in for a
 * missing draft company. enteredParty sends the draft's own value, which may be undefined.
 */
function ownerId(): string | undefined {
  return appState.counterpartyDraftCompanyId ?? visibleCompanies()[0]?.id;
}

/** Whoever sees several companies is told whose customer it becomes: the first company's, as his invoices are. */
function ownerHint(): string | false {
  return showsSeveralCompanies() && `Nell'anagrafica di ${companyDisplayName(ownerId() ?? "")}`;
}

export function renderCounterpartyForm(): Markup {
  const party: Partial<Counterparty> = partyToCorrect() ?? {};
  // A new party has no id, so its form is called "counterparty-new"; a party to correct gives the
  // form its own id.
  const { id = "new", partitaIva, codiceFiscale, codiceSdi = companyDefaults.codiceSdi } = party;
  // The country decides which of the two VAT inputs receives the stored number. Both are in the
  // markup, and refreshCounterpartyForm shows the one that applies. The tax code is left blank
  // when it equals the VAT number, because enteredParty fills it in again from there.
  const paese = party.paese ?? companyDefaults.paese;
  return html`
    <form id="counterparty-${id}" class="form" data-form="customer">
      <div class="fields">
        ${field(
          { label: "Tipo anagrafica" },
          html`<select name="kind">${options(kinds, appState.counterpartyDraftKind)}</select>`,
        )}
        ${field({ label: "Denominazione", width: "wide", hint: ownerHint() }, html`<input name="denominazione" value="${party.denominazione}" required autofocus>`)}
        ${field({ label: "Paese" }, html`<select name="paese">${options(countries, paese)}</select>`)}
        ${field(
          { label: "Numero IVA estero", hint: "A un privato che non ne ha: 0000000" },
          html`<input name="foreignVatNumber" value="${isAbroad(paese) && partitaIva}" maxlength="32" required>`,
        )}
        ${field(
          { label: "Partita IVA", hint: "A un privato basta il codice fiscale" },
          html`<input name="partitaIva" value="${!isAbroad(paese) && partitaIva}" inputmode="numeric" placeholder="11 cifre, senza IT">`,
        )}
        ${field({ label: "Codice fiscale", hint: "Vuoto: vale la partita IVA" }, html`<input name="codiceFiscale" value="${codiceFiscale !== partitaIva && codiceFiscale}" ${formats.taxCode}>`)}
        ${field(
          { label: "Codice SDI", hint: `${companyDefaults.codiceSdi} se riceve via PEC` },
          html`<input name="codiceSdi" value="${codiceSdi}" ${formats.recipientCode}>`,
        )}
        ${field({ label: "PEC", width: "wide" }, html`<input name="pec" value="${party.pec}" type="email">`)}
        ${field({ label: "Email" }, html`<input name="email" value="${party.email}" type="email">`)}
        ${field({ label: "Indirizzo", width: "wide" }, html`<input name="indirizzo" value="${party.indirizzo}">`)}
        ${field({ label: "Comune" }, html`<input name="comune" value="${party.comune}">`)}
        ${field({ label: "Provincia" }, html`<input name="provincia" value="${party.provincia}" placeholder="Sigla, es. MI" ${formats.province}>`)}
        ${field({ label: "CAP" }, html`<input name="cap" value="${party.cap}" inputmode="numeric" ${formats.postalCode}>`)}
      </div>
      ${formFoot("Salva anagrafica")}
    </form>`;
}

/** What only parties in Italy have. */
const italianFields = ["partitaIva", "codiceFiscale", "codiceSdi", "pec", "provincia", "cap"];

function isAbroad(country: string): boolean {
  return country !== companyDefaults.paese;
}

/**
 * Hiding alone would not do: a hidden input that is required would still block the submission,
 * while a disabled one is exempt from the browser's validation. Both lookups expect the input to
 * exist within a ".field".
 */
function offer(form: HTMLFormElement, name: string, isOffered: boolean): void {
  const input = form.querySelector<HTMLInputElement>(`[name="${name}"]`)!;
  input.disabled = !isOffered;
  input.closest<HTMLElement>(".field")!.hidden = !isOffered;
}

/**
 * A business is known by its VAT number, a private person by his tax code: one of the two is needed. So is an address of
 * whoever gets invoices, and of suppliers abroad, whose invoices the company integrates: without it none can be issued.
 */
export function refreshCounterpartyForm(form: HTMLFormElement): void {
  const abroad = isAbroad(form.querySelector<HTMLSelectElement>('[name="paese"]')!.value);
  // The Italian fields and the foreign number exclude each other, so a change of country swaps
  // them in one pass.
  for (const name of italianFields) offer(form, name, !abroad);
  offer(form, "foreignVatNumber", abroad);
  const text = typedTexts(form);
  const partitaIva = text("partitaIva");
  // A typed tax code frees the VAT number from being required; with neither, the browser stops at
  // the VAT number. For a party abroad this has no effect, as the input is disabled.
  form.querySelector<HTMLInputElement>('[name="partitaIva"]')!.required = !text("codiceFiscale");
  // An Italian party of kind "fornitore" may go without an address. Abroad all four are marked as
  // required, but province and postal code are disabled by then, so only street and town are
  // really asked for.
  for (const name of ["indirizzo", "comune", "provincia", "cap"]) {
    form.querySelector<HTMLInputElement>(`[name="${name}"]`)!.required = abroad || text("kind") !== "fornitore";
  }
  const slips = slipsTyped(text);
  // An empty number is no mistake here, since the required flag deals with it. A number of 9
  // digits gets this remark alone: the slip about its check digit is raised only once isVatNumber
  // accepts it.
  const wrong = partitaIva && !isVatNumber(partitaIva);
  const remark = { name: "partitaIva", message: "La partita IVA deve avere 11 cifre." };
  showRemarks(form, wrong ? [remark, ...slips] : slips);
}

/**
 * The checks know Italian codes only, so a party abroad has no slips. They are run while typing
 * and again after saving, for the notice.
 */
function slipsTyped(text: ReturnType<typeof typedTexts>) {
  return isAbroad(text("paese"))
    ? []
    : slipsIn({ partitaIva: text("partitaIva"), codiceFiscale: text("codiceFiscale") });
}

function enteredParty(form: HTMLFormElement): EnteredCounterparty {
  const text = typedTexts(form);
  // Codes are brought to upper case, so that "mi" and "MI" are stored alike.
  const code = (name: string) => text(name).toUpperCase();
  const paese = text("paese");
  const abroad = isAbroad(paese);
  // Empty codes get a value here. An Italian business that types only its VAT number has it as tax
  // code too; an empty recipient code becomes the company default, or the foreign code for a party
  // abroad, whose postal code is fixed as well.
  return {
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
  };
}

/** What the user wants to have replaced of a party that is known already; nothing if he turns away. */
async function dataToReplace(
  form: HTMLFormElement,
  known: Counterparty,
  entered: EnteredCounterparty,
): Promise<PartyData | undefined> {
  // An input disabled for the chosen country doesn't count as touched, even if it was edited
  // before the country changed.
  const touched = partyFields.filter((name) => {
    const input = form.querySelector<HTMLInputElement>(`[name="${name}"]`)!;
    return !input.disabled && isEdited(input);
  });
  // Without anything to lose there is no question, and the submission goes straight on.
  const lost = replacedFields(known, entered, touched);
  const agreed =
    lost.length === 0 ||
    (await confirmed({
      question: `${knownPartyRefusal(entered)} Vuoi sostituire i dati vecchi con i nuovi?`,
      text: html`${partyChanges(known, entered, lost).map((change) => html`${change}<br>`)}Le fatture già inviate restano com'erano.`,
      yes: "Sostituisci i dati",
    }));
  // The values handed back are taken from the known record, not from the entries, which travel
  // separately in the command. Undefined is kept for a refusal: the submission stops on it.
  return agreed ? partyData(known, lost) : undefined;
}

function savedNotice(known: Counterparty, saved: Counterparty, replaces: PartyData): string {
  const { denominazione } = saved;
  const hasReplaced = Object.keys(replaces).length > 0;
  // A customer saved again as supplier comes back as "entrambi" and gets the longer notice below.
  // If the record was "entrambi" before, or still has one kind, the notice only says whether data
  // were corrected or completed.
  if (saved.kind !== "entrambi" || known.kind === "entrambi") {
    return `${denominazione} era già in anagrafica: dati ${hasReplaced ? "corretti" : "completati"}.`;
  }
  const data = hasReplaced ? "I suoi dati sono corretti." : "I dati che aveva restano quelli.";
  return `${denominazione} era gia in anagrafica: ora e sia cliente sia fornitore. ${data}`;
}

export async function submitCounterpartyForm(form: HTMLFormElement): Promise<void> {
  const entered = enteredParty(form);
  const owner = ownerId();
  // The same taxpayer may be on record with several companies; only the owner's record counts as
  // known.
  const known = appState.customers.find((party) => party.companyId === owner && isSameTaxpayer(party, entered));
  const replaces = known && (await dataToReplace(form, known, entered));
  // Thrown before the command, so a refusal changes nothing on record.
  if (known && !replaces) throw new TurnedAway();
  const saved = await telvara.command("customer.create", { ...entered, replaces });
  // Only when upperModal is set is the id left in appState; otherwise addedCounterpartyId keeps
  // its value.
  if (appState.upperModal) appState.addedCounterpartyId = saved.id;
  // Slips don't prevent saving. They are added to the notice of a new party, each after a blank,
  // and left out of the notice of a known one.
  const slips = slipsTyped(typedTexts(form)).map(({ message }) => ` ${message}`);
  await closeSaved(
    known && replaces
      ? savedNotice(known, saved, replaces)
      : `${saved.denominazione} salvato in anagrafica.${slips.join("")}`,
  );
}
