/** One request of the page: what it sends and what it gets. */
export interface Request<Payload, Result> {
  payload: Payload;
  result: Result;
}

/** Most lists can be narrowed to one company; without one they cover every company the session reaches. */
export interface CompanySelection {
  companyId?: string;
}

export interface InvoiceReference {
  invoiceId: string;
}

/** A file that an export wrote, and how many rows it holds. */
export interface ExportedFile {
  path: string;
  rows: number;
}
