// The record types and requests of this area.
export interface KanbanCard {
  id: string;
  companyId: string;
}
export interface ManualFiscalDeadline {
  id: string;
  companyId: string;
}
export interface ProfessionalNote {
  id: string;
  companyId: string;
  visibility: "cliente" | "studio";
}
export interface StudioClientReport {
  id: string;
  companyId: string;
}
export interface StudioClosureTask {
  id: string;
  companyId: string;
}
export interface StudioDocumentRequest {
  id: string;
  companyId: string;
}
export interface StudioSettlement {
  id: string;
  companyId: string;
}
export interface StudioWorkflowRecord {
  id: string;
  companyId: string;
}
export type StudioQueries = Record<never, never>;
export type StudioCommands = Record<never, never>;
