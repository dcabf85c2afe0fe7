/** One request of the page: what it sends and what it gets. */
export interface Request<Payload, Result> {
  payload: Payload;
  result: Result;
}

/** Most lists can be narrowed to one company; without one they cover every company the session reaches. */
export interface CompanySelection {
  companyId?: string;
}

export interface PeriodSelection extends CompanySelection {
  period?: string;
}

export interface InvoiceReference {
  invoiceId: string;
}

/** A file that an export wrote, and how many rows it holds. */
export interface ExportedFile {
  path: string;
  rows: number;
}

export interface DateRange {
  fromDate?: string;
  toDate?: string;
}

export type Priority = "critical" | "high" | "medium" | "low";

/** Who is to act: the role that a task, a card or a deadline waits for. */
export type OperationalRole = "cliente" | "contabile" | "commercialista" | "admin" | "nessuno";

export interface CompanyItem {
  companyId: string;
  companyName: string;
}

export interface FileAttachment {
  attachmentName?: string;
  attachmentMimeType?: string;
  attachmentSize?: number;
  attachmentDataUrl?: string;
}
