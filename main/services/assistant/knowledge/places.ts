import type { AiAction, Invoice } from "../../../../shared/contracts";
import { isOwnDocument, isRejected } from "../../../../shared/invoices";
import { recordsById } from "../../../storage/remember";
import type { AiContext } from "../context";
import { worksInStudio } from "../everyday/work";
import { hasModule } from "../roles";
import type { KnowledgeSection } from "./sections";

// Where something is done in the application, and by whom.

export type Place = Pick<AiAction, "id" | "label" | "view">;

/** By the files of the texts, or by names of their own. */
export const places = {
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
  anagrafiche: { id: "open-counterparties", label: "Apri clienti e fornitori", view: "counterparties" },
  azienda: { id: "open-company", label: "Apri dati azienda", view: "companies" },
  aggiornamenti: { id: "open-updates", label: "Apri aggiornamenti", view: "updates" },
  cassa: { id: "open-cash", label: "Apri spese, F24 e banca", view: "cash" },
  gestione: { id: "open-management", label: "Apri costi e ricavi", view: "management" },
  lavoro: { id: "open-work-queue", label: "Apri attivita", view: "tasks" },
} satisfies Record<string, Place>;

export function placeOf({ module, place = module }: KnowledgeSection<string>): Place | undefined {
  return (places as Record<string, Place>)[place];
}

interface Doer {
  may: (context: AiContext) => boolean;
  /** Who does it, for whoever may not. */
  otherwise: string;
}

/** What not everybody may do in the application. */
export const doers: Record<string, Doer> = {
  azienda: {
    may: ({ profile }) => profile === "cliente" || profile === "amministratore",
    otherwise: "Lo fa l'azienda: con il tuo ruolo controlli i documenti, ma non li scrivi.",
  },
  amministratore: {
    may: (context) => hasModule(context, "sdi"),
    otherwise: "Lo fa l'amministratore dell'azienda: il tuo ruolo non lo permette.",
  },
  sicurezza: {
    may: ({ security }) => security !== undefined,
    otherwise: "Lo fa l'amministratore dell'azienda: il tuo ruolo non apre questa sezione.",
  },
  pec: {
    may: (context) => hasModule(context, "pec"),
    otherwise: "La PEC la apre l'azienda: il tuo ruolo non la vede.",
  },
  regole: {
    may: (context) => !worksInStudio(context),
    otherwise: "Le regole automatiche le tiene l'azienda: il tuo ruolo non le apre.",
  },
  contabilita: {
    may: (context) => hasModule(context, "contabilita"),
    otherwise: "Lo fa chi tiene la contabilita, il contabile o lo studio: il tuo ruolo non lo permette.",
  },
  studio: { may: worksInStudio, otherwise: "Lo fa lo studio: il tuo ruolo non lo permette." },
};

/** Who does what a text tells, unless the user may do it himself. */
export function otherDoer({ doer }: KnowledgeSection<string>, context: AiContext): string | undefined {
  const known = doer ? doers[doer]! : undefined;
  return known && !known.may(context) ? `${known.otherwise} Ecco i passi.` : undefined;
}

/** The text of an id for this user, who may come to the same in another way, and for the document that is named. */
export function textOf(
  id: string,
  all: KnowledgeSection<string>[],
  context: AiContext,
  documents: readonly string[] = [],
): KnowledgeSection<string> {
  const section = all.find((one) => one.id === id)!;
  const instead = otherDoer(section, context) ? section.instead : undefined;
  const other = instead ?? forDocument(section, documents, context);
  return other ? textOf(other, all, context) : section;
}

/** "Come invio una fattura?" - "e quella di Neri?" The only one of his that wasn't sent, or was refused. */
export function invoiceToSolve(party: readonly string[] = [], { invoices }: AiContext): string[] | undefined {
  const isToSolve = (one: Invoice) => isOwnDocument(one) && (isRejected(one) || one.sdiState === "non_inviata");
  const found = invoices.filter((one) => party.includes(one.customerId) && isToSolve(one));
  return found.length === 1 ? [found[0]!.id] : undefined;
}

/** "Ho sbagliato la 17": an invoice that was never sent needs no credit note. */
function forDocument(
  { ifSent, ifUnsent, ifRefused }: KnowledgeSection<string>,
  [id, ...others]: readonly string[],
  { invoices }: AiContext,
): string | undefined {
  const invoice = id && others.length === 0 ? recordsById(invoices).get(id) : undefined;
  if (!invoice || !isOwnDocument(invoice)) return undefined;
  if (isRejected(invoice)) return ifRefused;
  return invoice.sdiState === "non_inviata" ? ifUnsent : ifSent;
}

/** Most views show a firm one client, whom it chooses first. */
export function waitsForClient({ view }: Place, { profile, companyCount }: AiContext): boolean {
  const looksAtAll = profile === "commercialista" && companyCount > 1;
  return looksAtAll && !["studio", "support", "updates", "security"].includes(view);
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
