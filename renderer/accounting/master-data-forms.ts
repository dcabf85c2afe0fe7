/*
 * Holds three forms for what a company adds to its accounting set-up: causes, centres and
 * deductibility rules. Each form is a pair: one function draws the fields, the other reads them
 * back by name, sends them with the company of the books and closes the form. The field names are
 * the only tie between the two halves, so a name changed in one must be changed in the other. The
 * forms open with fixed starting values and load no existing record.
 */
import { accounts } from "../../shared/accounts";
import type { CostCenter } from "../../shared/contracts";
import { isAssetAccount } from "../../shared/fixed-assets";
import { accountOptions, accountsOfNature } from "../records/accounts";
import { companyOfBooks } from "../records/active-client";
import { telvara } from "../shell/bridge";
import { closeSaved, typedTexts } from "../shell/forms";
import { checkbox, chosen, closeButton, field, formFoot, options } from "../ui/components";
import { type Content, html, type Markup } from "../ui/html";
import { numberInput, typedNumber } from "../ui/inputs";

// What an accountant adds to the causes, centres and rules of a company.

function text(label: string, name: string, placeholder: string, attributes?: Content): Markup {
  // Shared by the three forms for plain text inputs. Further attributes, such as "required" or a
  // starting value, are placed inside the tag as they come.
  return field({ label }, html`<input name="${name}" placeholder="${placeholder}" ${attributes}>`);
}

/**
 * Made with the html tag, like the other attributes handed to these helpers, so that it goes in as
 * markup and not as a quoted string.
 */
const required = html`required`;

// Causes

export function renderAccountingCauseForm(): Markup {
  // The first option has an empty value, which the submit turns into undefined. A cause may
  // therefore suggest one account, both or none.
  const suggestion = (label: string, name: string) =>
    field(
      { label },
      html`<select name="${name}"><option value="">Nessun suggerimento</option>${accountOptions()}</select>`,
    );
  return html`
    <form id="accounting-cause" class="form" data-form="accounting-cause">
      <fieldset class="fields">
        <legend>Nuova causale aziendale</legend>
        ${text("Codice", "code", "ES. INCASSO_POS", required)}
        ${text("Descrizione", "label", "Incasso tramite POS", required)}
        ${text("Note", "description", "Quando usare questa causale")}
        ${suggestion("Conto Dare suggerito", "debitAccountCode")}
        ${suggestion("Conto Avere suggerito", "creditAccountCode")}
        ${checkbox("active", "Causale attiva", true)}
      </fieldset>
      ${formFoot("Salva causale", closeButton("Annulla"))}
    </form>`;
}

export async function submitAccountingCause(form: HTMLFormElement): Promise<void> {
  // Within the submit functions this name hides the helper above that draws an input. Here it
  // reads the value of a named field.
  const text = typedTexts(form);
  // Optional fields left empty are sent as undefined, so that no empty code or note is stored. The
  // tick is read as text too: whatever is not empty means active, so an unticked box has to read
  // as empty.
  await telvara.command("accounting.upsertCause", {
    companyId: companyOfBooks()?.id,
    code: text("code"),
    label: text("label"),
    description: text("description") || undefined,
    debitAccountCode: text("debitAccountCode") || undefined,
    creditAccountCode: text("creditAccountCode") || undefined,
    active: Boolean(text("active")),
  });
  // Reached only once the command has succeeded. If it fails, the error leaves the function here
  // and the form stays open with what was typed.
  await closeSaved("Causale aziendale salvata.", { sync: false });
}

// Cost and revenue centres

const centerKinds: Record<CostCenter["kind"], string> = {
  costo: "Centro di costo",
  ricavo: "Centro di ricavo",
  commessa: "Commessa / progetto",
  generale: "Generale",
};

/**
 * The choices come from centerKinds, whose type demands a label for every kind of centre. A kind
 * added to the contract does not compile until it has a name there.
 */
export function renderCostCenterForm(): Markup {
  return html`
    <form id="cost-center" class="form" data-form="cost-center">
      <fieldset class="fields">
        <legend>Centro di costo, ricavo o commessa</legend>
        ${text("Codice", "code", "ES. COMM-ALFA", required)}
        ${text("Nome", "name", "Commessa cliente Alfa", required)}
        ${field({ label: "Tipo" }, html`<select name="kind">${options(centerKinds, "costo")}</select>`)}
        ${text("Codice progetto", "projectCode", "Facoltativo")}
        ${checkbox("active", "Centro attivo", true)}
      </fieldset>
      ${formFoot("Salva centro", closeButton("Annulla"))}
    </form>`;
}

export async function submitCostCenter(form: HTMLFormElement): Promise<void> {
  const text = typedTexts(form);
  // The kind is checked against the same list that filled the select. Without a match it becomes
  // "costo", which is also what the form starts with.
  await telvara.command("accounting.upsertCostCenter", {
    companyId: companyOfBooks()?.id,
    code: text("code"),
    name: text("name"),
    kind: chosen(centerKinds, text("kind")) ?? "costo",
    projectCode: text("projectCode") || undefined,
    active: Boolean(text("active")),
  });
  await closeSaved("Centro di costo o commessa salvato.", { sync: false });
}

// Deductibility rules

export function renderDeductibilityRuleForm(): Markup {
  // Both percentages start at 100, that is, fully deductible and fully recoverable. They are
  // required, so the browser stops an empty one before it could be read as a number, and it holds
  // them between 0 and 100.
  const percent = (label: string, name: string) =>
    field({ label }, numberInput(name, 100, html`min="0" max="100" required`));
  // The accounts that a purchase can land on: all cost accounts, and of the assets only those that
  // isAssetAccount accepts. Offering every account of nature "attivo" would mix in ones that this
  // check leaves out.
  const purchased = [
    ...accountsOfNature("costo"),
    ...accountsOfNature("attivo").filter(({ code }) => isAssetAccount(code)),
  ];
  // The form proposes general costs and an expense cause, and both can be changed. Clearing either
  // one is allowed and sends undefined.
  return html`
    <form id="deductibility-rule" class="form" data-form="deductibility-rule">
      <fieldset class="fields">
        <legend>Regola fiscale aziendale</legend>
        ${text("Categoria costo", "category", "Es. Carburante", required)}
        ${text("Attivita / settore", "sector", "Es. trasporti, generale")}
        ${percent("Deducibilita costo %", "costDeductibilityPercent")}
        ${percent("Detraibilita IVA %", "vatRecoverabilityPercent")}
        ${field(
          { label: "Conto suggerito" },
          html`<select name="suggestedAccountCode"><option value="">Nessun conto</option>${accountOptions(accounts.generalCosts, purchased)}</select>`,
        )}
        ${text("Causale suggerita", "suggestedCause", "", html`value="DOCUMENTO_SPESA"`)}
        ${field(
          { label: "Nota professionale", whole: true },
          html`<textarea name="note" placeholder="Presupposti, limiti e documenti da conservare"></textarea>`,
        )}
        ${checkbox("active", "Regola attiva", true)}
      </fieldset>
      <p class="muted">Le percentuali sono configurabili e devono essere validate dal professionista.</p>
      ${formFoot("Salva regola", closeButton("Annulla"))}
    </form>`;
}

export async function submitDeductibilityRule(form: HTMLFormElement): Promise<void> {
  const text = typedTexts(form);
  // The values sit inside "rule", unlike the flat commands of the other two forms. Percentages go
  // through typedNumber because inputs yield text: "40" has to arrive as the number 40, and as 40
  // rather than 0.4.
  await telvara.command("accounting.upsertDeductibilityRule", {
    companyId: companyOfBooks()?.id,
    rule: {
      category: text("category"),
      sector: text("sector") || undefined,
      costDeductibilityPercent: typedNumber(text("costDeductibilityPercent")),
      vatRecoverabilityPercent: typedNumber(text("vatRecoverabilityPercent")),
      suggestedAccountCode: text("suggestedAccountCode") || undefined,
      suggestedCause: text("suggestedCause") || undefined,
      note: text("note") || undefined,
      active: Boolean(text("active")),
    },
  });
  await closeSaved("Regola fiscale aziendale salvata.", { sync: false });
}
