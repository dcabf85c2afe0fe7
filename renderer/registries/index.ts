/*
 * Ties the registries' views, modals, forms and controls into one object for the shell. Functions
 * are handed over uncalled, so they read appState when the shell calls them, not when the module
 * loads. The keys under forms match the data-form attribute of the customer and product forms, so
 * renaming one means renaming the other. Any tab value but "suppliers" selects the clients.
 */
import { alignVatNature } from "../records/catalogs";
import { appState, sets } from "../records/state";
import type { Area } from "../shell/registry";
import { renderCompaniesView } from "./companies-view";
import { buildCompanySetupChecklist } from "./company-checklists";
import {
  companyBeingEdited,
  companyModalTitle,
  goToCompanyField,
  openCompany,
  refreshCompanyForm,
  renderCompanyForm,
  submitCompanyForm,
} from "./company-form";
import { withoutInventions } from "./company-rules";
import { renderCounterpartiesView } from "./counterparties-view";
import {
  counterpartyModalTitle,
  openCounterparty,
  refreshCounterpartyForm,
  renderCounterpartyForm,
  submitCounterpartyForm,
} from "./counterparty-form";
import { renderProductForm, submitProductForm } from "./product-form";

/** Companies, customers and suppliers, articles. */
export const registries: Area = {
  views: {
    companies: { body: renderCompaniesView },
    counterparties: { body: renderCounterpartiesView },
  },

  modals: {
    company: {
      title: companyModalTitle,
      body: renderCompanyForm,
      open: openCompany,
      // Without this the id of the last edited company would stay in appState after the modal is
      // gone.
      close: () => {
        appState.editingCompanyId = undefined;
      },
      // A getter, since the answer depends on which company is being edited when it is read; a
      // plain property would keep the value from module load.
      get layout() {
        return companyBeingEdited() && "wide";
      },
    },
    customer: { title: counterpartyModalTitle, body: renderCounterpartyForm, open: openCounterparty },
    product: { title: () => "Nuovo articolo o servizio", body: renderProductForm },
  },

  forms: {
    company: { submit: submitCompanyForm, edits: companyBeingEdited, refresh: refreshCompanyForm },
    customer: { submit: submitCounterpartyForm, refresh: refreshCounterpartyForm },
    product: { submit: submitProductForm, refresh: alignVatNature },
  },

  controls: {
    "data-counterparty-tab": {
      click: sets((tab) => ({ counterpartyTab: tab === "suppliers" ? "suppliers" : "clients" })),
    },
    "data-company-field": { click: goToCompanyField },
  },

  places: { companySetup: (company) => buildCompanySetupChecklist(withoutInventions(company)) },
};
