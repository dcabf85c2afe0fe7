import type { Company, Counterparty, LedgerAccount } from "../../../../shared/contracts";
import { remembered } from "../../../../shared/remember";
import { clientMark } from "./clients";
import { findNames, type Names } from "./names";
import type { Reading } from "./reading";
import { leavesOut } from "./references";

// Whom a question names, and whom it leaves out.

/** Whom a question may name. Nobody out of the user's reach is among them. */
export interface KnownNames {
  companies: readonly Company[];
  /** The only one that the conversation is about. */
  chosen?: Company;
  /** The customers and suppliers of a company, or of all that the answer may speak of, list by list. */
  partiesOf: (company: Company | undefined) => (readonly Counterparty[])[];
  accounts: readonly LedgerAccount[];
  /** What the people of the firm are called by the user, in small letters. */
  advisers?: readonly string[];
  /** The first names of those who work for a client of the firm, in small letters. */
  people?: readonly { name: string; company: Company }[];
  /** What the earlier questions were answered with, one by one. */
  answers?: readonly Answered[];
}

export interface Answered {
  /** The invoice that it leads to, by its id. */
  shown?: string;
  /** What it said first. */
  told: string;
}

const nameOfCompany = ({ ragioneSociale }: Company) => ragioneSociale;
export const nameOfParty = ({ denominazione }: Counterparty) => denominazione;

export const [customerMark, supplierMark] = ["xcliente", "xfornitore"];

const somebody = "x(?:cliente|fornitore|azienda)\\b";
/** "Tranne Rossi", "senza contare le fatture di Rossi e Bianchi", "Rossi escluso". */
const leavesOutSomebody = new RegExp(
  `(?:\\b(?:ditt|client|fornitor|aziend)\\w+ )?\\bche non (?:sono|sia|siano) (?:(?!x)\\w{1,5} )?${somebody}|${leavesOut.source} (?:(?!x|per\\b)\\w+ ){0,4}${somebody}(?:(?: (?:e|o|ne|di|il|la|l))* ${somebody})*|(?:(?:il|la|l) )?${somebody} (?:esclus\\w|a parte)\\b(?! (?:l|le|la|gli|i|quell\\w|fattur\\w+)\\b)`,
);

export const namesFor = remembered(
  (names: KnownNames): { companies: Names<Company>; parties: Names<Counterparty> } => ({
    companies: { lists: [names.companies], nameOf: nameOfCompany },
    parties: { lists: names.partiesOf(names.chosen), nameOf: nameOfParty },
  }),
);

/** Clients of the firm, and customers and suppliers; in the text marks stand in their place. */
export function nameThem(words: string[], names: KnownNames, known: Parameters<typeof findNames>[2]) {
  const { companies: companyNames } = namesFor(names);
  // The customers of the client that the conversation is about come before the firm's other clients.
  const ownParties: Names<Counterparty> = {
    lists: names.chosen ? names.partiesOf(names.chosen) : [],
    nameOf: nameOfParty,
  };
  const mine = findNames(words, ownParties, known);
  const isTaken = (from: number) => mine.some((one) => from >= one.from && from < one.to);
  const companies = findNames(words, companyNames, known).filter(
    ({ from, items }) => !isTaken(from) && items.length === 1,
  );
  const only = companies.length === 1 ? companies[0]!.items[0] : undefined;
  const others = names.chosen
    ? []
    : findNames(words, { lists: names.partiesOf(only), nameOf: nameOfParty }, known).filter(
        ({ from }) => !companies.some((one) => from >= one.from && from < one.to),
      );
  const parties = [...mine, ...others];
  const marks = [
    ...companies.map(({ from, to }) => ({ from, to, mark: clientMark })),
    ...parties.map(({ from, to, items }) => ({
      from,
      to,
      mark: items.every(({ kind }) => kind === "fornitore") ? supplierMark : customerMark,
    })),
  ].sort((one, other) => other.from - one.from);
  const marked = [...words];
  for (const { from, to, mark } of marks) marked.splice(from, to - from, mark);
  return {
    words: marked,
    companies: [...new Set(companies.flatMap(({ items }) => items))],
    parties: [...new Set(parties.flatMap(({ items }) => items))],
  };
}

/** Whoever is left out is nobody whom it is about: the others are. */
export function withoutLeftOut(
  named: ReturnType<typeof nameThem>,
  { companies }: KnownNames,
): ReturnType<typeof nameThem> & Pick<Reading, "besides"> {
  const text = named.words.join(" ");
  // Whose kind they are tells the side.
  const kinds = new Set(named.parties.map(({ kind }) => (kind === "fornitore" ? "fornitori" : "clienti")));
  const others = /\b(?:client|fornitor|chi\b)/.test(text) ? "" : [...kinds].join(" ");
  const rest = text.replace(leavesOutSomebody, ` ${others} `).replace(/ +/g, " ").trim();
  if (rest === text || new RegExp(somebody).test(rest)) return named;
  return {
    words: rest.split(" "),
    companies: named.companies.length > 0 ? companies.filter((company) => !named.companies.includes(company)) : [],
    parties: [],
    besides: named.parties.length > 0 ? { parties: named.parties } : undefined,
  };
}
