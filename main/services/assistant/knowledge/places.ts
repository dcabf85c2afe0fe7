import type { AiAction, KnowledgeModule } from "../../../../shared/contracts";
import type { AiContext } from "../context";

type Place = Pick<AiAction, "id" | "label" | "view">;

/** Where the user does what a module's guides tell. */
const places: { [Module in KnowledgeModule]?: Place } = {
  fatture: { id: "open-invoices", label: "Apri fatture e documenti", view: "invoices" },
  sdi: { id: "open-invoices", label: "Apri fatture e documenti", view: "invoices" },
  banca: { id: "open-items", label: "Apri partite aperte", view: "cash" },
  f24: { id: "open-cash-f24", label: "Apri F24 e banca", view: "cash" },
  iva: { id: "open-vat", label: "Apri IVA e scadenze", view: "vat" },
  "prima-nota": { id: "open-accounting", label: "Apri prima nota", view: "accounting" },
  pec: { id: "open-pec", label: "Apri PEC e ricevute", view: "pec" },
  automazioni: { id: "open-rules", label: "Apri regole automatiche", view: "automation" },
  kanban: { id: "open-tasks", label: "Apri attività", view: "tasks" },
  studio: { id: "open-document-requests", label: "Apri richieste Studio", view: "studio" },
  core: { id: "open-support", label: "Apri assistenza", view: "support" },
  sicurezza: { id: "open-security", label: "Apri sicurezza e backup", view: "security" },
};

const placesByTitle: Record<string, Place> = {
  "Clienti e fornitori": { id: "open-counterparties", label: "Apri clienti e fornitori", view: "counterparties" },
  "Dati della tua azienda": { id: "open-company", label: "Apri dati azienda", view: "companies" },
  "Mandare un documento allo studio": { id: "open-tasks", label: "Apri attività", view: "tasks" },
  "Scrivere a un cliente": { id: "open-tasks", label: "Apri attività", view: "tasks" },
  "Dare accesso a un collega": { id: "open-support", label: "Apri assistenza", view: "support" },
  "Accessi e password": { id: "open-support", label: "Apri assistenza", view: "support" },
  "Aggiungere un cliente": { id: "open-support", label: "Apri assistenza", view: "support" },
  "Aggiornare Telvara": { id: "open-updates", label: "Apri aggiornamenti", view: "updates" },
  "Inviare un sollecito di pagamento": places.banca!,
};

export function placeOfGuide(module: KnowledgeModule, title: string): Place | undefined {
  return placesByTitle[title] ?? places[module];
}

/** Most views show a firm one client, whom it chooses first. */
export function waitsForClient({ view }: Place, context: AiContext): boolean {
  return looksAtAll(context) && !["studio", "support", "updates", "security"].includes(view);
}

function looksAtAll({ profile, companyCount }: AiContext): boolean {
  return profile === "commercialista" && companyCount > 1;
}

/** Views are called otherwise for whoever checks what others have entered. */
const namesForBookkeepers = {
  '"Fatture e documenti"': '"Fatture da verificare"',
  '"Dati azienda"': '"Dati fiscali azienda"',
};

export function withOwnNames(text: string, { profile }: AiContext): string {
  if (profile !== "contabile") return text;
  return Object.entries(namesForBookkeepers).reduce((said, [name, own]) => said.replaceAll(name, own), text);
}
