/*
 * Renders the screen on which classification rules are listed, added and switched on or off,
 * together with the proposals for the selected invoice. The proposals are not worked out here:
 * they are read ready-made from the shared state, as the rules are. Saving the form and switching
 * a rule both send the same command over the bridge and then load the data again, so that the next
 * rendering shows the stored rules. A failed command ends either of them before that reload.
 */
import type { ClassificationRule, ClassificationSuggestion, Invoice } from "../../shared/contracts";
import { invoiceTitle } from "../../shared/invoices";
import { counted } from "../../shared/text";
import { activeCompanyInvoices } from "../records/active-client";
import { invoicePartyName } from "../records/labels";
import { recordById } from "../records/records";
import { appState } from "../records/state";
import { telvara } from "../shell/bridge";
import { showSaved, typedTexts } from "../shell/forms";
import { list } from "../shell/lists";
import { loadAppData } from "../shell/loader";
import { chosen, emptyState, field, folded, formFoot, options, panel, panelBody, pill, table } from "../ui/components";
import { html, type Markup } from "../ui/html";
import { numberInput, typedNumber } from "../ui/inputs";

/** The rules that propose accounts and centres, and what they propose for one invoice. */
export function renderAutomationView(): Markup {
  // The proposals come first and the form last, which is why the empty list of rules can point to
  // the form "qui sotto".
  return html`${renderSuggestions()}${renderRules()}${renderNewRule()}`;
}

// Rules

const sources: Record<ClassificationRule["source"], string> = {
  article: "Codice articolo",
  description: "Descrizione riga",
  customer: "Cliente",
  supplier: "Fornitore",
  vatNature: "Natura IVA",
};

function renderRules(): Markup {
  const rules = appState.classificationRules;
  return panel({
    title: "Regole conti e centri",
    tools: html`
      ${pill("blue", counted(rules.length, "regola", "regole"))}
      <button type="button" class="button small" data-action="unfold" data-id="new-rule">Nuova regola</button>`,
    content: list<ClassificationRule>({
      id: "classification-rules",
      label: "Regole conti e centri",
      rows: rules,
      // Rows are told apart by id because the name is free text, and nothing in the form keeps two
      // rules from having the same one.
      key: ({ id }) => id,
      columns: [
        { title: "Regola", cell: ({ name }) => name, order: ({ name }) => name },
        { title: "Riconosce", cell: ({ source, match }) => `${sources[source]} contiene "${match}"` },
        {
          title: "Propone",
          kind: "fit",
          // Empty codes are dropped before joining, so a rule with account 4010 and project P7
          // shows "4010 / P7" without blank places in between.
          cell: ({ accountCode, costCenterCode, revenueCenterCode, projectCode }) =>
            [accountCode, costCenterCode, revenueCenterCode, projectCode].filter(Boolean).join(" / "),
        },
        { title: "Priorita", kind: "amount", cell: ({ priority }) => priority, order: ({ priority }) => priority },
        {
          title: "Stato",
          kind: "fit",
          cell: ({ active }) => (active ? "Attiva" : "Disattivata"),
          // Sorts active rules, as 0, before disabled ones, as 1.
          order: ({ active }) => (active ? 0 : 1),
        },
        {
          title: "",
          kind: "fit",
          // The button carries only the id. `switchRule` works out the new state from the rule
          // itself, so the label is just wording.
          cell: ({ id, active }) =>
            html`<button type="button" class="button small" data-action="switch-rule" data-id="${id}">${active ? "Disattiva" : "Riattiva"}</button>`,
        },
      ],
      empty: emptyState({
        title: "Nessuna regola.",
        text: "Scrivi la prima qui sotto: una parola chiave e il conto o il centro da proporre.",
      }),
    }),
  });
}

/**
 * The id is the one that the button "Nuova regola" above the list names in `data-id`, so both must
 * change together. Without any rule the form starts open, since there is nothing else to do here.
 */
function renderNewRule(): Markup {
  return folded({
    id: "new-rule",
    title: "Nuova regola",
    open: appState.classificationRules.length === 0,
    content: panelBody(renderRuleForm()),
  });
}

/**
 * The input names are the keys that `submitClassificationRule` reads, so renaming one here means
 * renaming it there.
 */
function renderRuleForm(): Markup {
  // For the codes, none of which is required: a rule may fill just the ones it is to propose.
  const text = (name: string, label: string) => field({ label }, html`<input name="${name}">`);
  return html`
    <form id="classification-rule" class="form" data-form="classification-rule">
      <div class="fields">
        ${field({ label: "Nome regola" }, html`<input name="name" required>`)}
        ${field({ label: "Cerca in" }, html`<select name="source">${options(sources, "article")}</select>`)}
        ${field(
          { label: "Parole chiave", whole: true },
          html`<input name="match" placeholder="Parole chiave, separate da virgola" required>`,
        )}
        ${text("accountCode", "Conto contabile")}
        ${text("costCenterCode", "Centro costo")}
        ${text("revenueCenterCode", "Centro ricavo")}
        ${text("projectCode", "Commessa/progetto")}
        ${field(
          { label: "Priorita", hint: "Da 1 a 100: vince la piu alta" },
          numberInput("priority", 60, html`min="1" max="100"`),
        )}
      </div>
      ${formFoot("Salva regola automatica")}
    </form>`;
}

export async function submitClassificationRule(form: HTMLFormElement): Promise<void> {
  const text = typedTexts(form);
  // The source falls back to "article" when the form holds none of the known ones. An empty or
  // zero priority becomes 50 through `||`, although the form starts at 60. The name is taken from
  // the answer, so the notice tells what was stored.
  const { name } = await telvara.command("classification.upsertRule", {
    companyId: appState.companies[0]?.id ?? "",
    name: text("name"),
    source: chosen(sources, text("source")) ?? "article",
    match: text("match"),
    accountCode: text("accountCode"),
    costCenterCode: text("costCenterCode"),
    revenueCenterCode: text("revenueCenterCode"),
    projectCode: text("projectCode"),
    priority: typedNumber(text("priority")) || 50,
    active: true,
  });
  // Runs only after the command has succeeded: if it fails, the form is not marked as saved and no
  // notice appears.
  await loadAppData();
  showSaved(form);
  appState.notice = `Regola "${name}" salvata.`;
}

/** A rule that went wrong proposes nothing any more, and can be taken up again. */
export async function switchRule(id: string): Promise<void> {
  const rule = recordById(appState.classificationRules, id);
  // The rule may have gone from the state since the button was drawn; then nothing is sent.
  if (!rule) return;
  // The whole rule is sent back with only `active` turned round, so its id, codes and priority
  // stay as they are. The notice follows the state in the answer, not the one asked for.
  const { name, active } = await telvara.command("classification.upsertRule", { ...rule, active: !rule.active });
  appState.notice = active ? `Regola "${name}" riattivata.` : `Regola "${name}" disattivata: non propone piu nulla.`;
  await loadAppData({ sync: false, silent: true });
}

// What they propose

/** The invoice chosen among the invoices, else the first one. */
function selectedInvoice(): Invoice | undefined {
  const invoices = activeCompanyInvoices();
  // The selection is shared with other views and may name an invoice of another company. It is not
  // found in this list then, and the first invoice takes its place; without invoices the result is
  // undefined.
  return recordById(invoices, appState.selectedInvoiceId) ?? invoices[0];
}

function renderSuggestions(): Markup {
  const invoice = selectedInvoice();
  // For an invoice all its proposals are shown. Without one, the first 20 of the state stand in,
  // whatever invoice they belong to.
  const suggestions = invoice
    ? appState.classificationSuggestions.filter(({ invoiceId }) => invoiceId === invoice.id)
    : appState.classificationSuggestions.slice(0, 20);
  // The button to apply the proposals needs an invoice to exist, and stays visible but disabled
  // while there are none for it.
  return panel({
    title: "Suggerimenti automatici",
    description: invoice && `${invoiceTitle(invoice)} - ${invoicePartyName(invoice)}`,
    tools:
      invoice &&
      html`<button type="button" class="button small" data-action="apply-classification" data-id="${invoice.id}" ${suggestions.length === 0 && "disabled"}>Applica a fattura</button>`,
    content: table<ClassificationSuggestion>({
      label: "Suggerimenti automatici",
      rows: suggestions,
      // Identifies a row by its invoice line, which relies on there being one proposal for each
      // line.
      key: ({ lineId }) => lineId,
      columns: [
        { title: "Riga", cell: ({ sourceLabel }) => sourceLabel },
        { title: "Conto", kind: "fit", cell: ({ accountCode }) => accountCode || "-" },
        {
          title: "Centro",
          kind: "fit",
          // There is one column for both kinds of centre: the cost centre wins when a proposal has
          // both.
          cell: ({ costCenterCode, revenueCenterCode }) => costCenterCode || revenueCenterCode || "-",
        },
        { title: "Conf.", kind: "amount", cell: ({ confidence }) => `${Math.round(confidence)}%` },
        { title: "Motivo", cell: ({ reason }) => reason },
      ],
      empty: emptyState({
        title: "Nessun suggerimento",
        text: invoice
          ? "Nessuna regola riconosce le righe di questa fattura."
          : "Le regole propongono conti e centri appena c'e una fattura.",
      }),
    }),
  });
}
