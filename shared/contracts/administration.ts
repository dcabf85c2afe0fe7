// The record types and requests of this area.
export interface SupportChecklistItem {
  id: string;
  companyId: string;
}
export interface SupportKnowledgeArticle {
  id: string;
  companyId: string;
}
export interface SupportMessage {
  id: string;
  companyId: string;
}
export interface SupportTicket {
  id: string;
  companyId: string;
}
export type AdministrationQueries = Record<never, never>;
export type AdministrationCommands = Record<never, never>;
