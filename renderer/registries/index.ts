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
import {
  counterpartyModalTitle,
  openCounterparty,
  refreshCounterpartyForm,
  renderCounterpartyForm,
  submitCounterpartyForm,
} from "./counterparty-form";
import { refreshProductForm, renderProductForm, submitProductForm } from "./product-form";
import { chooseImportCycle, importModalTitle, openXmlImport, renderImportXmlForm, submitXmlImport } from "./xml-import";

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
    customer: { title: counterpartyModalTitle, body: renderCounterpartyForm, open: openCounterparty },
    product: { title: () => "Nuovo articolo o servizio", body: renderProductForm },
    importXml: { title: importModalTitle, body: renderImportXmlForm, open: openXmlImport },
  },

  forms: {
    company: { submit: submitCompanyForm, refresh: refreshCompanyForm },
    customer: { submit: submitCounterpartyForm, refresh: refreshCounterpartyForm },
    product: { submit: submitProductForm, refresh: refreshProductForm },
    "import-xml": { submit: submitXmlImport },
  },

  controls: {
    "data-company-field": { click: goToCompanyField },
    "data-import-xml-cycle": { click: chooseImportCycle },
  },

  places: { companySetup: (company) => buildCompanySetupChecklist(withoutInventions(company)) },
};
