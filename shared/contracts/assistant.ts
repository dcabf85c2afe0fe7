// The record types and requests of this area.
export interface AiMessage {
  id: string;
  companyId: string;
}
export interface AiSettings {
  id: string;
  companyId: string;
}
export type AssistantQueries = Record<never, never>;
export type AssistantCommands = Record<never, never>;
