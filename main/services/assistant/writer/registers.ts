import { counted } from "../../../../shared/text";
import type { AiContext } from "../context";
import type { Found } from "../executor/found";
import { matchingRows } from "../executor/matching";
import type { Query, Row, RowField } from "../query";
import { sources } from "../rows/rows";
import { formatIsoDate } from "../text";
import { companyName, isPlace, listed, partyNames, whatWasRead } from "./labels";
import { listOf } from "./rows";

// Registers add up to nothing: they are told by how many there are, and by name.

/** So many names are read through; whoever has more looks them up where they are kept. */
const mostNames = 50;

/** What somebody may lack in a register. */
const possessions: Partial<Record<RowField, [article: string, name: string]>> = {
  ...{ pec: ["la ", "PEC"], email: ["l'", "email"], phone: ["il ", "telefono"], address: ["l'", "indirizzo"] },
  ...{ vatNumber: ["la ", "partita IVA"], taxCode: ["il ", "codice fiscale"], iban: ["l'", "IBAN"] },
  ...{ sdiCode: ["il ", "codice destinatario"], ateco: ["il ", "codice ATECO"] },
};

interface Noun {
  one: string;
  many: string;
  none: string;
  all: string;
  article: "i" | "le";
}

/** By what the label of a register begins with. */
const nouns: Record<string, Noun> = {
  "Clienti e fornitori": { one: "nome", many: "nomi", none: "Nessun nome", all: "Tutti", article: "i" },
  Clienti: { one: "cliente", many: "clienti", none: "Nessun cliente", all: "Tutti i clienti", article: "i" },
  Fornitori: { one: "fornitore", many: "fornitori", none: "Nessun fornitore", all: "Tutti i fornitori", article: "i" },
  Aziende: { one: "azienda", many: "aziende", none: "Nessuna azienda", all: "Tutte le aziende", article: "le" },
};

/** A list of customers, suppliers or companies; nothing where it is asked what the register has of them. */
export function registerLines({ query, rows, holds, nearest }: Found, context: AiContext): string[] | undefined {
  const { ask, state, per, first, time, only = {} } = query;
  const [register, ...others] = query.rows;
  const isOfNames = others.length === 0 && (register === "parties" || register === "companies") && !per;
  if (!isOfNames || holds !== undefined || Array.isArray(ask) !== (state === "missing")) return undefined;

  // Names are read in the list: they needn't stand above it, too.
  const whose = register === "companies" ? "company" : "party";
  const own = register === "companies" && context.companyCount === 1 ? [context.companyId] : [];
  const named = (only[whose] ?? own).filter((id) => !isPlace(id));
  const label = whatWasRead({ ...query, only: { ...only, [whose]: only[whose]?.filter(isPlace) } }, context);
  const [beginning, noun] = Object.entries(nouns).find(([start]) => label.startsWith(start))!;
  const line = ({ companyId, title, date }: Row) => {
    const owner = context.companyCount > 1 && register === "parties" ? `${companyName(companyId, context)}, ` : "";
    return `${owner}${title}${(time || first) && date ? `, dal ${formatIsoDate(date)}` : ""}`;
  };
  const lines = listOf(rows, line, mostNames);
  const [areNew, isNew] = time && register === "parties" ? [" nuovi", " nuovo"] : ["", ""];
  if (state === "missing") return [lackText(query, rows, noun, context), ...lines];

  const names = register === "companies" ? named.map((id) => companyName(id, context)) : partyNames(named, context);
  // "Gori ha dipendenti?"
  if (names.length > 0 && (ask === "whether" || rows.length === 0)) {
    const answer = ask !== "whether" ? "" : rows.length > 0 ? "Sì. " : "No. ";
    const isSo = `${rows.length > 0 ? "" : "non "}${names.length > 1 ? "risultano" : "risulta"}`;
    return [`${answer}${listed(names)} ${isSo} tra ${noun.article} ${label[0]!.toLowerCase()}${label.slice(1)}.`];
  }
  if (rows.length === 0) {
    const next = nearest?.[0] ? [`Il più vicino: ${line(nearest[0])}.`] : [];
    return [`${label.replace(beginning, noun.none + isNew)}.`, ...next];
  }
  return first && rows.length === 1
    ? [`${line(rows[0]!)}.`]
    : [`${label.replace(beginning, beginning + areNew)}: ${rows.length}.`, ...lines];
}

/** "3 clienti senza PEC", "tutti i clienti hanno la PEC" */
function lackText(query: Query, rows: readonly Row[], { one, many, none, all }: Noun, context: AiContext): string {
  const fields = (query.ask as RowField[]).map((field) => possessions[field] ?? ["", field]);
  if (rows.length > 0) return `${counted(rows.length, one, many)} senza ${listed(fields.map(([, name]) => name!))}:`;
  const known = matchingRows(sources[query.rows[0]!].rows(context), { ...query, state: undefined });
  return known.length > 0 ? `${all} hanno ${listed(fields.map((words) => words.join("")))}.` : `${none}.`;
}
