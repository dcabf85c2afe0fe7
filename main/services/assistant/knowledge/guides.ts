import type { KnowledgeModule } from "../../../../shared/contracts";
import { normalizeQuestion } from "../text";
import type { KnowledgeSection } from "./sections";

/** A section of the guidance that tells how something is done. */
export interface Guide {
  module: KnowledgeModule;
  title: string;
}

const asksHow =
  /\b(come|dove|posso|si puo|non riesco|non trovo|cosa (faccio|vuol dire|significa)|puoi|ho (perso|dimenticato))\b/;

const toAdd = "(aggiung|inser|crea|creo|nuov|impost|configur)\\w*";
const toMake = "(facc|fare|crea|creo|emett|prepar|compil)\\w*";
const toMend = "(correg|modific|annull|storn|cancell|elimin)\\w*";

/** What is done to what, as a normalised question says it. The first that fits wins. */
export const guides: [KnowledgeModule, title: string, RegExp][] = [
  ["sdi", "Fattura scartata", /\bfattur.* scartat|\bscart.* fattur|(vuol dire|significa) scart/],
  [
    "fatture",
    "Correggere una fattura con una nota",
    new RegExp(`\\b${toMend} .*fattur|\\bnot[ae] di (credito|debito)`),
  ],
  ["fatture", "Importare una fattura emessa o ricevuta", /\b(import|caric)\w* .*(fattur|xml)/],
  ["sdi", "Inviare una fattura allo SDI", /\b(invi|mand|sped|trasmett)\w* .*fattur/],
  ["fatture", "Dalla bozza alla registrazione", /\b(stamp|scaric)\w* .*(fattur|pdf)/],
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
  ["iva", "Detrazione e detraibilità", /\bdetra|\b(scaric|recuper)\w* .*\biva\b/],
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
  ["pec", "Inviare un sollecito di pagamento", /\bsollecit/],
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
  ["core", "Un dato non compare", /\bnon (trovo|vedo)\b/],
];

/** The guide for a question on how something is done in the application. */
export function findGuide(question: string): Guide | undefined {
  const text = normalizeQuestion(question);
  const found = asksHow.test(text) && guides.find(([, , form]) => form.test(text));
  return found ? { module: found[0], title: found[1] } : undefined;
}

/** The guide's text; nothing when its file is missing. */
export function guideAnswer({ title }: Guide, sections: KnowledgeSection[] = []): string | undefined {
  const section = sections.find((candidate) => candidate.title === title);
  return section && `${title}:\n${section.content}`;
}
