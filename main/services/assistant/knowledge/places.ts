import type { AiAction, KnowledgeModule, WorkProfile } from "../../../../shared/contracts";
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

const documents = '"Fatture e documenti"';
const residuals = `${documents}, colonna "Residuo"`;
const states = `${documents}, colonna "Stato"`;
const margins = '"Costi, ricavi e margini"';
const counterparties = '"Clienti e fornitori"';
const handedIn = '"Attivita da fare", scheda "Priorita operative"';
const taxes = '"Spese, F24 e banca", scheda "Documenti", filtro "F24"';
const ofFirm = '"Studio professionale", area "Scadenze e F24"';

/** Where the application shows what a topic tells; some of it stands elsewhere for other users, or nowhere. */
const shown: Record<string, string | { [Profile in WorkProfile]?: string }> = {
  sales: `${documents}, scheda "Fatture attive"`,
  purchases: `${documents}, scheda "Fatture passive"`,
  drafts: `${documents}, scheda "Fatture attive"`,
  notes: `${documents}, scheda "Fatture attive"`,
  "sdi-status": states,
  unsent: states,
  rejected: states,
  "to-collect": residuals,
  "to-pay": residuals,
  "open-items": residuals,
  due: residuals,
  collected: `${documents}, colonna "Pagamento"`,
  paid: `${documents}, colonna "Pagamento"`,
  party: counterparties,
  "party-data": "Scrivi il nome nella ricerca in alto: mostra partita IVA e codice SDI.",
  parties: counterparties,
  ranking: counterparties,
  result: margins,
  budget: margins,
  company: '"Bilancio e conto economico"',
  cash: {
    cliente: '"Bilancio e conto economico", scheda "Stato patrimoniale"',
    contabile: '"Prima nota contabile", scheda "Mastrini"',
    commercialista: '"Prima nota contabile", scheda "Mastrini"',
  },
  receipts: '"Spese, F24 e banca", scheda "Documenti"',
  bank: {
    cliente: "Nel programma li abbina lo studio: qui trovi quelli ancora aperti.",
    contabile: "Nel programma li abbina lo studio: qui trovi quelli ancora aperti.",
    commercialista: ofFirm,
  },
  "to-post": '"Prima nota contabile", elenco "Documenti da registrare"',
  journal: '"Prima nota contabile", scheda "Libro giornale"',
  vat: {
    cliente: '"Panoramica", alla voce "IVA stimata"',
    contabile: '"IVA e scadenze fiscali", scheda "Liquidazione IVA"',
    commercialista: '"IVA e scadenze fiscali", scheda "Liquidazione IVA"',
  },
  f24: { cliente: taxes, contabile: taxes, commercialista: ofFirm },
  "late-tax": '"Spese, F24 e banca", scheda "Ravvedimento operoso"',
  deadlines: {
    cliente: "Nel programma il calendario delle scadenze lo tiene lo studio: qui trovi le tue.",
    contabile: '"IVA e scadenze fiscali"',
    commercialista: ofFirm,
  },
  requests: {
    cliente: handedIn,
    contabile: handedIn,
    commercialista: '"Studio professionale", area "Documenti"',
  },
  board: {
    cliente: '"Attivita da fare"',
    contabile: '"Attivita da fare"',
    commercialista: '"Studio professionale", area "Pratiche"',
  },
  "studio-queue": '"Studio professionale", area "Oggi"',
  "studio-report": '"Studio professionale", area "Report"',
  radar: { commercialista: ofFirm },
  security: { cliente: '"Sicurezza e backup"' },
};

/** The sentence for whoever asks where to look. */
export function whereShown(topic: string, context: AiContext): string | undefined {
  const place = shown[topic];
  const own = typeof place === "string" ? place : place?.[context.profile];
  if (!own) return undefined;
  const isOfOne = looksAtAll(context) && !own.startsWith('"Studio');
  if (!own.startsWith('"')) return own;
  return `Si vede in ${own}${isOfOne ? ", dopo aver scelto il cliente in alto" : ""}.`;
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
