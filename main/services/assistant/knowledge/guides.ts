/*
 * Turns a question on how something is done into a guide, its text and the buttons that lead
 * there. findGuide runs the normalised question through an ordered table of patterns and gives
 * back a module and a title. With these, placesOf chooses the view to open and guideAnswer takes
 * the matching section out of those it is handed. Both look for an invoice named in the question
 * and add it to what they return. Nothing is changed on the way: the result is text and actions to
 * click.
 */
import type { AiAction, KnowledgeModule } from "../../../../shared/contracts";
import { invoiceTitle } from "../../../../shared/invoices";
import type { AiContext } from "../context";
import { standingOf } from "../operational/invoice-choice";
import { namedInvoice, openInvoice } from "../operational/one-invoice";
import type { Question } from "../question";
import { conciseAnswer, normalizeQuestion } from "../text";
import type { KnowledgeSection } from "./sections";

/** A section of the guidance that tells how something is done. */
export interface Guide {
  /**
   * Chooses the view to open, unless the title has a view of its own.
   */
  module: KnowledgeModule;
  /**
   * The key that joins the tables: the section's title, placesByTitle and the titles in doers must
   * all be spelt the same, or the lookup finds nothing.
   */
  title: string;
}

/**
 * Stems with any ending: "aggiung" takes "aggiungo" and "aggiungere". The word boundary in front
 * is left to the patterns that use it, and the brackets keep the alternatives together when it is
 * put into a longer one.
 */
const toAdd = "(aggiung|inser|crea|creo|nuov|impost|configur)\\w*";
/**
 * Short forms such as "fa" and "fai" stand here without a free ending, and the patterns put a
 * space after them. So "fa una fattura" fits, while "fatto" isn't taken for "fa".
 */
const toMake = "(facc\\w*|fa|fai|fare|fammi|si fa|crea\\w*|creo|emett\\w*|prepar\\w*|compil\\w*)";
/**
 * The patterns for mending an invoice come before the one for creating it. "Devo fare una nota di
 * credito per la fattura" therefore reaches the credit note, though "fare" and "fattur" would fit
 * "Creare una fattura" as well.
 */
const toMend = "(correg|modific|annull|storn|cancell|elimin|cambi|sbagli)\\w*";

/** What is done to what, as a normalised question says it. The first that fits wins. */
export const guides: [KnowledgeModule, title: string, RegExp][] = [
  [
    "pec",
    "Inviare un sollecito di pagamento",
    /\bsollecit|\bnon (mi |ci )?(paga|pagano|ha pagato|hanno pagato|vuole pagare)\b/,
  ],
  ["sdi", "Fattura scartata", /\bfattur.* scartat|\bscart.* fattur|(vuol dire|significa) scart/],
  [
    "fatture",
    "Clienti e fornitori",
    new RegExp(`\\b${toMend} .*\\b(partitaiva|codice fiscale|indirizzo|codice sdi|nome|ragione sociale)\\b`),
  ],
  [
    "fatture",
    "Correggere una fattura con una nota",
    new RegExp(`\\b${toMend} .*fattur|\\bnot[ae] (di )?(credito|debito)`),
  ],
  ["fatture", "Dalla bozza alla registrazione", new RegExp(`\\b${toMend} .*\\bbozz[ae]`)],
  [
    "banca",
    "Registrare un incasso o un pagamento",
    /\bsegn\w* .*(pagat|incassat|saldat)|\b(registr|inser)\w* .*(incass|pagament)/,
  ],
  ["fatture", "Fatture da e verso l'estero", /\b(ester[oi]|stranier\w+|intra ?ue|extra ?ue)\b/],
  ["fatture", "Importare una fattura emessa o ricevuta", /\b(import|caric)\w* .*(fattur|xml)/],
  [
    "fatture",
    "Dalla bozza alla registrazione",
    /\b(stamp|scaric)\w* .*(fattur|pdf)|\bpdf\b|\b(emett|valid)\w* (la|il) /,
  ],
  ["sdi", "Inviare una fattura allo SDI", /\b(invi|mand|sped|trasmett)\w* .*fattur/],
  ["prima-nota", "Registrare le fatture", /\b(registr|contabilizz)\w* .*fattur/],
  ["fatture", "Creare una fattura", new RegExp(`\\b${toMake} .*fattur|\\bnuova fattura\\b`)],
  ["fatture", "Clienti e fornitori", new RegExp(`\\b(${toAdd}|${toMend}) .*(client|fornitor|anagrafic)`)],
  [
    "banca",
    "Caricare estratti conto e ricevute",
    /\b(caric|inser|importa|alleg|registr)\w* .*(estratt|ricevut|scontrin)/,
  ],
  ["f24", "Dal modello al pagamento confermato", /\bpag\w* .*f24/],
  ["f24", "Preparare un F24", new RegExp(`\\b(${toAdd}|${toMake}) .*f24`)],
  ["f24", "Quietanza mancante", /\b(scaric|trov)\w* .*quietanz/],
  [
    "iva",
    "Calcolare la liquidazione IVA",
    new RegExp(`\\bcalcol\\w* .*\\biva\\b|\\b(calcol\\w*|${toMake}) .*liquidazion`),
  ],
  ["iva", "Chiudere un periodo IVA", /\b(chiud|riapr)\w* .*\biva\b/],
  [
    "iva",
    "Detrazione e detraibilità",
    /\bdetra|\b(scaric|recuper)\w* .*\biva\b|\b(si scarica\w*|scaricar\w+|scarico)\b/,
  ],
  ["prima-nota", "Cespiti e ammortamenti", /\b(registr|inser|aggiung)\w* .*cespit/],
  [
    "prima-nota",
    "Correggere una registrazione",
    new RegExp(`\\b${toMend} .*(registrazion|scrittur|moviment|scontrin)|\\bsbagli\\w* .*scontrin`),
  ],
  [
    "prima-nota",
    "Scrivere una registrazione",
    new RegExp(`\\b(${toAdd}|${toMake}) .*(registrazion|scrittur|moviment)`),
  ],
  ["prima-nota", "Piano dei conti, causali e centri", /\b(mastrin|piano dei conti|causal)/],
  ["pec", "Collegare la casella", /\b(colleg|configur|impost)\w* .*pec\b/],
  ["automazioni", "Creare una regola", new RegExp(`\\b${toAdd} .*regol`)],
  ["kanban", "Usare la bacheca delle attività", new RegExp(`\\b${toAdd} .*(attivita|scheda|promemoria)`)],
  ["studio", "Richiedere documenti al cliente", /\b(chied|richied)\w* .*document/],
  ["sicurezza", "Esportare i dati in chiaro", /\besport\w* .*dati\b/],
  ["sicurezza", "Ripristinare i dati", /\bripristin/],
  [
    "sicurezza",
    "Accessi e password",
    new RegExp(`\\bpassword\\b|\\b(${toAdd}|disattiv\\w*) .*(utent|account|collega\\b)`),
  ],
  ["core", "Chiedere assistenza", /\b(non funziona|si blocca|assistenza|operatore)\b/],
  ["core", "Un dato non compare", /\bnon (trovo|vedo)\b/],
];

/** Where the user does what a module's guides tell. */
const places: { [Module in KnowledgeModule]?: Pick<AiAction, "id" | "label" | "view"> } = {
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

/**
 * Looked up before the module's view. "Clienti e fornitori" belongs to "fatture" but opens the
 * counterparties, and the payment reminder belongs to "pec" but opens the open items, where the
 * unpaid invoices are dealt with.
 */
const placesByTitle: Record<string, Pick<AiAction, "id" | "label" | "view">> = {
  "Clienti e fornitori": { id: "open-counterparties", label: "Apri clienti e fornitori", view: "counterparties" },
  "Inviare un sollecito di pagamento": places.banca!,
};

/** The guide for what a question wants to have done, or to know how to do. */
export function findGuide({ plain }: Pick<Question, "plain">): Guide | undefined {
  // A "partita IVA" is no VAT.
  const text = normalizeQuestion(plain).replace(/\b(partita|p) iva\b/g, "partitaiva");
  // With "partita iva" made one word, "modifico la partita iva" fits the pattern for customers'
  // data, and patterns that look for "iva" as a whole word pass it by. A new entry must stand
  // above any broader one that would fit the same question. The patterns carry no g flag, which
  // would make test remember its position from one question to the next.
  const found = guides.find(([, , form]) => form.test(text));
  // No fitting pattern gives undefined, which tells the caller that the question asks for no known
  // guide.
  return found && { module: found[0], title: found[1] };
}

/** The invoice that the question is about, and where it is done. */
export function placesOf({ module, title }: Guide, question: Question, context: AiContext): AiAction[] {
  // guideAnswer looks with the same question and context, so the button and the line on the
  // invoice's standing belong together.
  const invoice = namedInvoice(question, context);
  const place = placesByTitle[title] ?? places[module];
  // The invoice comes first, then the general view; either may be absent, and the list may be
  // empty. The spread makes a new object for each answer, so the company's id never ends up in the
  // shared tables.
  return [
    ...(invoice ? [openInvoice(invoice)] : []),
    ...(place ? [{ ...place, companyId: context.companyId, tone: "primary" as const }] : []),
  ];
}

/** The guide's text; nothing when its file is missing. Nothing is done in the user's name. */
export function guideAnswer(
  { title }: Guide,
  question: Question,
  context: AiContext,
  sections: KnowledgeSection[] = [],
): string | undefined {
  // Only the title is compared, not the module: of two sections with the same title the first one
  // handed over is told.
  const section = sections.find((candidate) => candidate.title === title);
  // Leaves before the answer is put together, so the refusal to act is never said without the
  // steps that should follow it.
  if (!section) return undefined;
  const invoice = namedInvoice(question, context);
  // The refusal is there only for an order; a question on how to do it gets the steps straight
  // away. The invoice's standing comes last and is undefined when no invoice was found.
  return conciseAnswer([
    question.asks === "order" ? "Non posso farlo io: ecco dove lo fai tu." : undefined,
    `${title}:\n${section.content}`,
    invoice && `${invoiceTitle(invoice)}: ${standingOf(invoice, context)}.`,
  ]);
}
