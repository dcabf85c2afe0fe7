/*
 * Shows one account in a dialog and carries out what an administrator may do with it: reset its
 * password, block or reactivate it, delete it. Rendering reads the account from appState; the
 * actions send a command over the bridge and then reload the data, so the view changes through the
 * reloaded state and not by editing the record here. Company accounts get an edit form around
 * their access list and buttons, while accounts of another scope get plain facts and a footer.
 */
import { enabledModulesForUser, roleModules } from "../../shared/auth";
import type { AreaModule, UserAccount } from "../../shared/contracts";
import { formatDateTime } from "../../shared/format";
import { areaNames, userRoleNames } from "../records/labels";
import { recordById } from "../records/records";
import { appState } from "../records/state";
import { telvara } from "../shell/bridge";
import { loadAppData } from "../shell/loader";
import { endModal } from "../shell/modals";
import type { Detail } from "../shell/registry";
import { confirmed, facts, pill, renderInfoField, told } from "../ui/components";
import { html, type Markup } from "../ui/html";
import { renderAccountEditForm } from "./account-form";
import { userAccessAreas, userCompaniesLabel } from "./accounts";

// One account: who it is, what it opens, and what an administrator does with it.

export function renderPlatformUser(id: string): Detail | undefined {
  // An id that is not among the loaded users gives undefined instead of a detail, which is what
  // happens to an open account once it is deleted and the data reloaded.
  const account = recordById(appState.users, id);
  return account && { title: `Account ${account.fullName}`, body: renderPlatformUserDetail(account), layout: "wide" };
}

/** What a form lets change is not said a second time above it. */
function renderPlatformUserDetail(account: UserAccount): Markup {
  const { fullName, email, scope, active, mustChangePassword, lastLoginAt } = account;
  // Decides the layout twice: whether name, email, companies and roles appear as facts, and
  // whether the access list and the buttons are handed to the edit form or stand on their own.
  const isOfCompany = scope === "company";
  return html`
    ${facts(html`
      ${
        !isOfCompany &&
        html`
          ${renderInfoField("Nome", fullName)}
          ${renderInfoField("Email", email)}
          ${renderInfoField("Aziende", userCompaniesLabel(account))}
          ${renderInfoField("Ruoli", userRoleNames(account))}`
      }
      ${renderInfoField("Stato", active ? "attivo" : pill("amber", "bloccato"))}
      ${renderInfoField("Cambio password", mustChangePassword ? "richiesto" : "non richiesto")}
      ${renderInfoField("Ultimo accesso", lastLoginAt && formatDateTime(lastLoginAt))}
      ${renderInfoField("Scope", scope)}`)}
    ${
      isOfCompany
        ? renderAccountEditForm(account, renderAccess(account), renderActions(account))
        : html`${renderAccess(account)}<footer class="form-foot">${renderActions(account)}</footer>`
    }`;
}

/**
 * Sets the modules that the roles allow beside those actually enabled for the user, so that a
 * difference between the two can be seen. Areas that are closed stay in the list, muted, instead
 * of being left out.
 */
function renderAccess(account: UserAccount): Markup {
  return html`
    ${facts(html`
      ${renderInfoField("Moduli consentiti dal ruolo", moduleNames(roleModules(account)))}
      ${renderInfoField("Moduli effettivi visibili", moduleNames(enabledModulesForUser(account)))}`)}
    <ul class="checklist" aria-label="Permessi">
      ${userAccessAreas(account).map(
        ({ area, enabled, detail }) => html`
          <li class="${!enabled && "muted"}">${pill("blue", enabled ? "abilitato" : "bloccato")}<strong>${area}</strong><small>${detail}</small></li>`,
      )}
    </ul>`;
}

function renderActions({ id, active }: UserAccount): Markup {
  // These buttons may stand inside the edit form, where a button without type="button" would
  // submit it. data-active holds the state to be reached, not the present one: an active account
  // carries "false".
  return html`
    <button type="button" class="button" data-action="user-delete" data-id="${id}">Elimina account</button>
    <button type="button" class="button" data-action="user-toggle-active" data-id="${id}" data-active="${String(!active)}">
      ${active ? "Blocca account" : "Riattiva account"}
    </button>
    <button type="button" class="button" data-action="user-reset-password" data-id="${id}">Reset password</button>`;
}

function moduleNames(modules: AreaModule[]): string {
  // An empty list joins to nothing, and the word "nessuno" takes its place.
  return modules.map((area) => areaNames[area]).join(", ") || "nessuno";
}

/** The new password is read now, by whoever hands it over: only its digest is kept. */
export async function resetPassword(userId: string): Promise<void> {
  const { user, temporaryPassword } = await telvara.command("user.resetPassword", { userId });
  // The dialog is built from the command's answer and not from appState, because the password in
  // plain text comes with this answer. The promise is kept and not awaited here, so the reload
  // need not wait for the reader.
  const read = told({
    title: "Password temporanea generata",
    content: html`
      ${facts(html`
        ${renderInfoField("Utente", `${user.fullName} - ${user.email}`)}
        ${renderInfoField("Password temporanea", temporaryPassword)}`)}
      <p>Comunicala adesso: non si potra piu leggere. Al prossimo accesso l'utente ne scegliera una nuova.</p>`,
    close: "Torna all account",
  });
  // Ends when both the dialog and the reload are done, and fails as soon as either does.
  await Promise.all([read, loadAppData()]);
}

export async function toggleAccount(userId: string, active: boolean): Promise<void> {
  // active is the state to set, not the one to turn round. A refused command throws, and the
  // reload is then skipped.
  await telvara.command("user.setActive", { userId, active });
  await loadAppData();
}

export async function deleteAccount(userId: string): Promise<void> {
  // Nothing has been sent up to the answer, so declining leaves the account and the open dialog as
  // they were.
  const agreed = await confirmed({
    question: "Eliminare definitivamente questo account?",
    text: "L'azienda e le fatture non verranno eliminate.",
    yes: "Elimina account",
  });
  if (!agreed) return;
  await telvara.command("user.delete", { userId });
  // Comes after the command, so a failed deletion leaves the dialog open, and before the reload,
  // after which the dialog's account can no longer be found.
  endModal();
  await loadAppData();
}
