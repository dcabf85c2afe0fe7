/** The views of the page. A view is offered once its area has registered it. */
export const viewIds = [
  "platform",
  "dashboard",
  "tasks",
  "studio",
  "companies",
  "counterparties",
  "invoices",
  "cash",
  "accounting",
  "management",
  "automation",
  "vat",
  "balance",
  "sdi",
  "pec",
  "ai",
  "support",
  "updates",
  "security",
] as const;

export type ViewId = (typeof viewIds)[number];
