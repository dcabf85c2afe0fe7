import type { Company, Counterparty } from "../../../../shared/contracts";
import { remembered } from "../../../../shared/remember";
import { findNames, type Names } from "./names";

// Whom a question names.

/** Whom a question may name. Nobody out of the user's reach is among them. */
export interface KnownNames {
  companies: readonly Company[];
  /** The only one that the conversation is about. */
  chosen?: Company;
  /** The customers and suppliers of a company, or of all that the answer may speak of, list by list. */
  partiesOf: (company: Company | undefined) => (readonly Counterparty[])[];
  /** What the people of the firm are called by the user, in small letters. */
  advisers?: readonly string[];
  /** The first names of those who work for a client of the firm, in small letters. */
  people?: readonly { name: string; company: Company }[];
}

const nameOfCompany = ({ ragioneSociale }: Company) => ragioneSociale;
const nameOfParty = ({ denominazione }: Counterparty) => denominazione;

/** Stand in a text for a customer, a supplier and a client of the firm. */
export const [customerMark, supplierMark, clientMark] = ["xcliente", "xfornitore", "xazienda"];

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
