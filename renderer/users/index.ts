/*
 * Registers the platform's administration with the shell: each table maps a key to the function
 * that answers for it, and the work itself is done in the account and platform modules. Values
 * from the page arrive as text, so the toggle action compares its flag with "true" before it
 * passes a boolean on.
 */
import { appState } from "../records/state";
import type { Area } from "../shell/registry";
import { deleteAccount, renderPlatformUser, resetPassword, toggleAccount } from "./account-detail";
import {
  chooseAllCompanies,
  editedAccount,
  filterCompanies,
  openAccountForm,
  renderAccountForm,
  submitPlatformUserCreate,
  submitPlatformUserEdit,
} from "./account-form";
import { openPlatform, openPlatformTab, renderPlatformView } from "./platform-view";

/** The platform's administration: client companies and the accounts of all their users. */
export const users: Area = {
  views: { platform: { body: renderPlatformView, open: openPlatform } },

  modals: {
    platformUser: {
      title: () => "Nuovo account azienda",
      body: renderAccountForm,
      open: openAccountForm,
      // The chosen company and the text of its search are cleared together, so that neither
      // outlives the modal and turns up in the next account.
      close: () => {
        appState.newAccountCompanyId = appState.companySearch = undefined;
      },
    },
  },

  details: { "platform-user": renderPlatformUser },

  forms: {
    "platform-user": { submit: submitPlatformUserCreate },
    "platform-user-edit": { submit: submitPlatformUserEdit, edits: editedAccount },
  },

  actions: {
    "user-reset-password": ({ id }) => resetPassword(id),
    "user-toggle-active": ({ id, active }) => toggleAccount(id, active === "true"),
    "user-delete": ({ id }) => deleteAccount(id),
    "user-all-companies": (_data, button) => chooseAllCompanies(button),
  },

  controls: {
    "data-platform-tab": { click: openPlatformTab },
    "data-company-search": { input: filterCompanies },
  },
};
