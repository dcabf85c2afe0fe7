/*
 * Maps request names to the functions that answer them, for invoices, their classification and the
 * SDI channel. The group decides what a handler is given: queries get a snapshot to read, changes
 * a draft to alter, and operations the services, through which they open the store themselves, as
 * sendSdi does. A function must therefore stand in the group whose arguments it expects.
 */
import { invoiceTypes, paymentModes, paymentTerms, vatNatures, vatRates } from "../../../shared/fiscal-catalogs";
import type { AreaRequests } from "../requests";
import {
  applyInvoiceClassification,
  getClassificationRules,
  getClassificationSuggestions,
  upsertClassificationRule,
} from "./classification";
import { importDoubts } from "./import-doubts";
import { importPassiveXml, importXml } from "./invoice-import";
import { createInvoice, getInvoice, listInvoices, listNewestInvoices } from "./invoices";
import {
  exportInvoicePdf,
  exportInvoiceXml,
  generateXml,
  issueInvoice,
  validateInvoice,
  xmlPreview,
} from "./lifecycle";
import { linkNote } from "./note-links";
import { getSdiProvider, listSdiLogs, sendSdi, updateSdiProvider } from "./sdi-queue";
import { withdrawInvoice } from "./withdrawal";

/**
 * Fixed lists: the query that returns them looks at neither data nor scope.
 */
const catalogs = { invoiceTypes, vatRates, vatNatures, paymentTerms, paymentModes };

/**
 * The satisfies at the end checks the table against AreaRequests without widening it, so the exact
 * names and handler types stay known to whoever imports it.
 */
export const invoicingRequests = {
  queries: {
    "catalogs.fiscal": () => catalogs,
    "invoices.list": listInvoices,
    "invoices.newest": listNewestInvoices,
    "invoice.detail": getInvoice,
    "invoice.xmlPreview": xmlPreview,
    "invoice.importDoubts": importDoubts,
    "classification.rules": getClassificationRules,
    "classification.suggestions": getClassificationSuggestions,
    "sdi.provider": getSdiProvider,
    "sdi.logs": listSdiLogs,
  },
  changes: {
    "invoice.create": createInvoice,
    "invoice.issue": issueInvoice,
    "invoice.linkNote": linkNote,
    "invoice.withdraw": withdrawInvoice,
    "classification.upsertRule": upsertClassificationRule,
    "classification.applyInvoice": applyInvoiceClassification,
    "sdi.updateProvider": updateSdiProvider,
  },
  operations: {
    "invoice.validate": validateInvoice,
    "invoice.generateXml": generateXml,
    "invoice.exportXml": exportInvoiceXml,
    "invoice.exportPdf": exportInvoicePdf,
    "invoice.sendSdi": sendSdi,
    "invoice.importXml": importXml,
    "invoice.importPassiveXml": importPassiveXml,
  },
} satisfies AreaRequests;
