/*
 * Builds and submits the two forms for company accounts, one for creating and one for editing,
 * which share the role choices, the company checkboxes and the address check. Submitting reads the
 * form's fields, checks them against appState, sends user.upsert and then lets the form helpers
 * report the result. The company picker keeps its search text in appState.companySearch, tied to a
 * form by its id, while the ticks themselves live in the form until it is sent.
 */
import { addressRefusal } from "../../shared/auth";
import type { Role, UserAccount } from "../../shared/contracts";
import { companyDisplayName, userRoleNames } from "../records/labels";
import { recordById } from "../records/records";
import { appState } from "../records/state";
import { telvara } from "../shell/bridge";
import { changesTo, closeSaved, noteInput, showSaved, typedTexts } from "../shell/forms";
import { loadAppData } from "../shell/loader";
import type { Arguments } from "../shell/registry";
import { closeButton, field, formFoot, options, searchBox, WrongField } from "../ui/components";
import { html, type Markup } from "../ui/html";

// Accounts of the companies' own people. Nobody becomes an administrator of the platform here.

function assignableRoles(): Role[] {
  // Both forms draw on this list. An account that holds the platform role therefore finds no match
  // for it in the edit form and is shown its present roles instead.
  return appState.roles.filter(({ id }) => id !== "role-platform");
}

/**
 * Pairs for options(): the role id is the value that gets submitted, the name and description are
 * the visible text.
 */
function roleChoices(): [string, string][] {
  return assignableRoles().map(({ id, name, description }) => [id, `${name} - ${description}`]);
}

/**
 * Fixed text, shown in this order under the new account's fields. It is not tied to
 * appState.roles, so a role that is renamed or added there must be changed here by hand.
 */
const roleNotes = {
  "Cliente/Admin azienda": "Gestisce fatture, anagrafiche, SDI e report. Non vede la vista Studio.",
  Contabile: "Lavora su prima nota, quadrature, IVA, classificazioni e bilancio. Non emette fatture.",
  "Commercialista / Studio": "Lavora nella vista Studio per le aziende a cui e collegato.",
};

// A new account

/** A link may name the company that the user is to work for. */
export function openAccountForm({ companyId }: Arguments): void {
  // Also set when the link names no company: undefined then clears the choice left by an earlier
  // opening.
  appState.newAccountCompanyId = companyId;
}

export function renderAccountForm(): Markup {
  const { companies, newAccountCompanyId } = appState;
  // Of several companies only the administrator knows whose data the account is to open.
  const companyId = newAccountCompanyId ?? (companies.length === 1 ? companies[0]!.id : undefined);
  return html`
    <form id="platform-user" class="form" data-form="platform-user" autocomplete="off">
      <div class="fields">
        ${field({ label: "Nome" }, html`<input name="fullName" placeholder="Nome referente">`)}
        ${field({ label: "Email" }, html`<input name="email" type="email" placeholder="nome@azienda.example">`)}
        ${field(
          { label: "Password" },
          html`<input name="password" type="password" autocomplete="new-password" placeholder="Password temporanea">`,
        )}
        ${field({ label: "Ruolo", whole: true }, html`<select name="roleId">${options(roleChoices(), undefined)}</select>`)}
      </div>
      <dl class="codes">${Object.entries(roleNotes).map(([role, note]) => html`<dt>${role}</dt><dd>${note}</dd>`)}</dl>
      ${renderCompanyChoice("platform-user", companyId ? [companyId] : [])}
      ${formFoot("Crea account azienda", closeButton("Annulla"))}
    </form>`;
}

export async function submitPlatformUserCreate(form: HTMLFormElement): Promise<void> {
  const text = typedTexts(form);
  // Throws when no company is ticked. This and the address check come before the command, so a
  // refused form creates nothing.
  const companyIds = selectedCompanyIds(form);
  assertFreeAddress(text("email"));
  // No id is passed, unlike in the edit. The scope is fixed to "company", and the password is
  // taken straight from FormData, so it goes out exactly as typed.
  const { fullName } = await telvara.command("user.upsert", {
    email: text("email"),
    fullName: text("fullName"),
    password: String(new FormData(form).get("password")),
    scope: "company",
    companyIds,
    roleIds: [text("roleId")],
    active: true,
    mustChangePassword: true,
  });
  await closeSaved(
    `Account di ${fullName} creato. Comunica la password temporanea: al primo accesso ne scegliera una nuova.`,
  );
}

function assertFreeAddress(email: string, before?: UserAccount): void {
  // Checks against the users loaded in appState, so it is as fresh as the last reload. The edit
  // passes the account as it stands in `before`; a new account has none.
  const refusal = addressRefusal(appState.users, { email }, before);
  // WrongField names the input as well as the reason, so the message can be tied to the email
  // field.
  if (refusal) throw new WrongField(refusal, "email");
}

// An account that is there

/** Between its fields and its buttons stands what the account opens. */
export function renderAccountEditForm(account: UserAccount, access: Markup, actions: Markup): Markup {
  const { id, fullName, email, roleIds, companyIds } = account;
  // Preselects a role only if the account has exactly one and it can be assigned here. With two
  // roles, none, or the platform role, this stays undefined.
  const role = roleIds.length === 1 ? assignableRoles().find((one) => one.id === roleIds[0]) : undefined;
  // An extra first choice that lists the present roles, so that the select does not suggest one
  // role for an account that has several. It is absent when a single role could be preselected.
  const several: [string, string][] = role ? [] : [["", `Ruoli attuali: ${userRoleNames(account)}`]];
  return html`
    <form id="platform-user-${id}" class="form" data-form="platform-user-edit" autocomplete="off">
      <input type="hidden" name="userId" value="${id}">
      <div class="fields">
        ${field({ label: "Nome" }, html`<input name="fullName" required placeholder="Nome referente" value="${fullName}">`)}
        ${field({ label: "Email" }, html`<input name="email" type="email" required placeholder="Email" value="${email}">`)}
        ${field(
          { label: "Ruolo", width: "wide" },
          html`<select name="roleId">${options([...several, ...roleChoices()], role?.id)}</select>`,
        )}
      </div>
      ${renderCompanyChoice(`platform-user-${id}`, companyIds)}
      ${access}
      ${formFoot("Aggiorna ruolo/account", actions)}
    </form>`;
}

export function editedAccount(form: HTMLFormElement): UserAccount | undefined {
  // Finds the account through the hidden userId field; gives undefined if the loaded data no
  // longer holds it, and the submit then ends without sending anything.
  return recordById(appState.users, typedTexts(form)("userId"));
}

/** Sends what was changed and nothing else: who corrects an address leaves all roles as they are. */
export async function submitPlatformUserEdit(form: HTMLFormElement): Promise<void> {
  const text = typedTexts(form);
  const account = editedAccount(form);
  if (!account) return;
  const { id, roleIds } = account;
  const companyIds = selectedCompanyIds(form);
  const role = text("roleId");
  assertFreeAddress(text("email"), account);
  // Spreading false adds no key, so an unchanged list of companies or roles is left out of the
  // command altogether. For an account linked to A and B, ticks read back as B, A count as
  // unchanged; adding C sends all three ids, not just the new one.
  await telvara.command("user.upsert", {
    id,
    ...changesTo(account, { email: text("email"), fullName: text("fullName") }),
    ...(!isSame(companyIds, account.companyIds) && { companyIds }),
    ...(role && !isSame([role], roleIds) && { roleIds: [role] }),
  });
  // Reached only if the command went through; after a failure neither the saved mark nor the
  // notice appears.
  await loadAppData();
  showSaved(form);
  appState.notice = "Account aggiornato.";
}

function isSame(ids: string[], others: string[]): boolean {
  // Ignores order, which is needed because the checkboxes follow the order of the company list and
  // not that of the account. Equal length plus membership settles it as long as neither list
  // repeats an id.
  return ids.length === others.length && ids.every((id) => others.includes(id));
}

// The companies that a user works for

const fewCompanies = 10;

function renderCompanyChoice(form: string, chosenIds: string[]): Markup {
  const { companies, companySearch } = appState;
  // A search typed in one form must not narrow the companies of another, so the text counts only
  // if it was stored under this form's id.
  const text = companySearch?.form === form ? companySearch.text : "";
  const query = text.trim().toLowerCase();
  const isChosen = (id: string) => chosenIds.includes(id);
  // Linked companies that are not among the loaded ones still get a checkbox. Without it their ids
  // would be missing from the submitted ticks, and saving any other change would unlink them.
  const unknown = chosenIds.filter((id) => !recordById(companies, id));
  const ids = [...unknown, ...companies.map(({ id }) => id)];
  const isFound = (id: string) => companyDisplayName(id).toLowerCase().includes(query);
  // Companies linked to the account come first. Those that the search rules out are hidden, not
  // removed, because a ticked box must stay in the form to be submitted. The search box and its
  // button appear from 11 companies on; form="none" keeps the search text out of the surrounding
  // form's fields.
  return html`
    <fieldset class="form">
      <legend>Aziende collegate</legend>
      ${
        companies.length > fewCompanies &&
        html`
          <div class="actions">
            ${searchBox("Cerca azienda", html`form="none" data-company-search="${form}" value="${text}"`)}
            <button type="button" class="button small" data-action="user-all-companies">Tutte o nessuna</button>
          </div>`
      }
      <div class="choices">
        ${[...ids.filter(isChosen), ...ids.filter((id) => !isChosen(id))].map(
          (id) => html`
            <label class="check" data-key="${id}" ${!isFound(id) && "hidden"}>
              <input type="checkbox" name="companyIds" value="${id}" ${isChosen(id) && "checked"}><span title="${companyDisplayName(id)}">${companyDisplayName(id)}</span>
            </label>`,
        )}
        ${!ids.some(isFound) && html`<p class="muted">Nessuna azienda trovata.</p>`}
      </div>
    </fieldset>`;
}

/** Ticks what the search has left; once all of it is ticked, takes the ticks away. */
export function chooseAllCompanies(button: HTMLElement): void {
  const { form } = button as HTMLButtonElement;
  // Takes the boxes whose label is not hidden, so companies outside the search keep their ticks.
  const boxes = [...form!.querySelectorAll<HTMLInputElement>('label:not([hidden]) > [name="companyIds"]')];
  // With 2 of 3 visible boxes ticked this is false and all 3 get ticked; a second press finds them
  // all ticked and clears them.
  const all = boxes.every(({ checked }) => checked);
  for (const box of boxes) box.checked = !all;
  // Setting checked from code fires no input event, so the change has to be reported by hand.
  noteInput(form!, "companyIds");
}

export function filterCompanies(text: string, input: HTMLElement): void {
  // The form's id comes from the attribute that renderCompanyChoice put on the search box, and the
  // next drawing compares it with its own.
  appState.companySearch = { form: input.dataset["companySearch"]!, text };
}

function selectedCompanyIds(form: HTMLFormElement): string[] {
  // Reads ticked boxes only, including those that the search has hidden.
  const ids = new FormData(form).getAll("companyIds").map(String);
  if (ids.length === 0) throw new Error("Seleziona almeno una azienda da collegare all'utente.");
  return ids;
}
