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

/** Companies, customers and suppliers, articles, and the rules that classify invoices. */
export const registries: Area = {
  views: { companies: renderCompaniesView },

  modals: {
    company: {
      title: companyModalTitle,
      body: renderCompanyForm,
      open: openCompany,
      get layout() {
        return companyBeingEdited() && "wide";
      },
    },
  },

  forms: { company: { submit: submitCompanyForm, refresh: refreshCompanyForm } },

  controls: { "data-company-field": { click: goToCompanyField } },

  places: { companySetup: (company) => buildCompanySetupChecklist(withoutInventions(company)) },
};
