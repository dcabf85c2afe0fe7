// The record types and requests of this area.
export interface ClassificationRule {
  id: string;
  companyId: string;
}
export interface Company {
  id: string;
  companyId: string;
}
export interface ConservationSettings {
  id: string;
  companyId: string;
}
export interface ConservationSubmission {
  id: string;
  companyId: string;
}
export interface Counterparty {
  id: string;
  companyId: string;
}
export interface Invoice {
  id: string;
  companyId: string;
}
export interface PaymentReminder {
  id: string;
  companyId: string;
}
export interface PecMailboxSettings {
  id: string;
  companyId: string;
}
export interface PecMessage {
  id: string;
  companyId: string;
}
export interface Product {
  id: string;
  companyId: string;
}
export interface SdiLogEntry {
  id: string;
  companyId: string;
}
export interface SdiProviderSettings {
  id: string;
  companyId: string;
}
export type InvoicingQueries = Record<never, never>;
export type InvoicingCommands = Record<never, never>;
