import { invoiceTypes, paymentModes, paymentTerms, vatNatures, vatRates } from "../../../shared/fiscal-catalogs";
import type { AreaRequests } from "../requests";
import { listCompanies, upsertCompany } from "./companies";
import { createInvoice, getInvoice, listInvoices } from "./invoices";
import { createCustomer, listCustomers, listProducts, upsertProduct } from "./registries";

export const invoicingRequests = {
  queries: {
    "catalogs.fiscal": () => ({ invoiceTypes, vatRates, vatNatures, paymentTerms, paymentModes }),
    "companies.list": listCompanies,
    "customers.list": listCustomers,
    "products.list": listProducts,
    "invoices.list": listInvoices,
    "invoice.detail": getInvoice,
  },
  changes: {
    "company.upsert": upsertCompany,
    "customer.create": createCustomer,
    "product.upsert": upsertProduct,
    "invoice.create": createInvoice,
  },
} satisfies AreaRequests;
