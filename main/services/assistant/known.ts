import { isStaffAccount } from "../../../shared/accounts";
import { invoiceNetAmount } from "../../../shared/amounts";
import { counterpartyOperationalKind } from "../../../shared/cash";
import type {
  AccountingMovement,
  CashLedgerDocument,
  Company,
  Counterparty,
  Invoice,
  InvoiceCycle,
  Scope,
  Snapshot,
  UserAccount,
} from "../../../shared/contracts";
import { isPublicBody } from "../../../shared/invoices";
import { descending } from "../../../shared/lists";
import { recordsOfCompany, remembered } from "../../storage/remember";
import { canAccessCompany } from "../common/company-scope";
import { answerQuery } from "./answering";
import { type AiContext, contextCompanies } from "./context";
import { stemOf } from "./executor/matching";
import type { Known } from "./reading/sentence";
import { normalizeQuestion } from "./text";

// Whom and what the questions of a user may name.

/** The words for what a company has sold or bought; names among them have a capital. */
const goodsOf = remembered((invoices: readonly Invoice[]) => {
  const wordsIn = (text: string) => (text === text.toUpperCase() ? text : text.replace(/(?<=.)\b\p{Lu}\p{L}*/gu, ""));
  const wordsOf = (cycle: InvoiceCycle) => {
    const lines = invoices.filter((one) => one.cycle === cycle).flatMap((one) => one.lines);
    const texts = new Set(lines.map(({ description }) => description));
    return [...new Set(normalizeQuestion([...texts].map(wordsIn).join(" ")).split(" "))];
  };
  const [sold, bought] = [wordsOf("attiva"), wordsOf("passiva")];
  return { attiva: new Set(sold.map(stemOf)), passiva: new Set(bought.map(stemOf)), words: [...sold, ...bought] };
});

/** The names of those to whom wages are paid, as far as the journal has them. */
const workersIn = remembered((movements: readonly AccountingMovement[]) => {
  const isOfWages = ({ origin, lines }: AccountingMovement) =>
    origin !== "f24" && lines.some(({ accountCode }) => isStaffAccount(accountCode));
  const wages = movements.filter(isOfWages);
  const texts = new Set(wages.map(({ description }) => description));
  return new Set([...texts].flatMap((text) => text.match(/(?<=\s)\p{Lu}\p{L}+/gu) ?? []).map(normalizeQuestion));
});

/** Whoever stands in the cash book by his name alone: an employee, a bank, a shop. */
const enteredByName = remembered((documents: readonly CashLedgerDocument[]) => {
  const named = documents.filter(({ type, subjectId, subjectName }) => type !== "f24" && !subjectId && subjectName);
  const names = new Map(named.map((one) => [one.subjectName, one]));
  return [...names].map(([denominazione, { companyId, direction }]) => {
    const kind = direction === "uscita" ? "fornitore" : "cliente";
    return { id: denominazione, companyId, kind, denominazione } as Counterparty;
  });
});

/** The words of the places where companies and people are. */
const placesOf = remembered(
  (items: readonly (Company | Counterparty)[]) =>
    new Set(items.flatMap(({ comune = "" }) => normalizeQuestion(comune).split(" "))),
);

/** Whether one sells to somebody or buys from him, whatever he was entered as. */
function sideOf({ id, companyId, kind }: Counterparty, data: Snapshot): Counterparty["kind"] {
  const own = recordsOfCompany(data.invoices, companyId).filter(({ customerId }) => customerId === id);
  return counterpartyOperationalKind(kind, new Set(own.map(({ cycle }) => cycle)));
}

/** Whom and what a question may name. Nobody out of the user's reach is among them. */
export function knownTo(data: Snapshot, scope: Scope, companyId: string | undefined, context: AiContext): Known {
  const companies = data.companies.filter(({ id }) => canAccessCompany(scope, id));
  const inReach = contextCompanies(data, scope, { companyId });
  return {
    companies,
    hasNothing: (query) => answerQuery(query, context).isEmpty === true,
    namedOf: (query) => answerQuery(query, context).named,
    chosen: companies.find(({ id }) => id === companyId),
    advisers: advisersOf(scope, data),
    people: companies.length > 1 ? peopleOf(companies, data) : [],
    partiesOf: (company) =>
      (company ? [company.id] : inReach).flatMap((id) => [
        recordsOfCompany(data.customers, id),
        enteredByName(recordsOfCompany(context.cashDocuments, id)),
      ]),
    isTraded: (word, cycle) =>
      inReach.some((id) => goodsOf(recordsOfCompany(data.invoices, id))[cycle].has(stemOf(word))),
    goods: () => inReach.flatMap((id) => goodsOf(recordsOfCompany(data.invoices, id)).words),
    isPlace: (word) =>
      placesOf(data.companies).has(word) ||
      inReach.some((id) => placesOf(recordsOfCompany(data.customers, id)).has(word)),
    livingIn: (place, whom) => {
      if (whom === "azienda") return companies.filter((one) => isIn(place, one));
      const found = inReach.flatMap((id) => recordsOfCompany(data.customers, id).filter((one) => isIn(place, one)));
      return whom ? found.filter((party) => [whom, "entrambi"].some((side) => side === sideOf(party, data))) : found;
    },
    papers: inReach.flatMap((id) => recordsOfCompany(data.studioDocumentRequests, id).map(({ title }) => title)),
    isWorker: (word) => inReach.some((id) => workersIn(recordsOfCompany(data.movements, id)).has(word)),
    documentsCalled: (name, { companies: owners, parties }) => {
      const ownerIds = inReach.filter((id) => owners.length === 0 || owners.some((owner) => owner.id === id));
      const invoices = ownerIds.flatMap((id) => recordsOfCompany(data.invoices, id));
      return (
        invoicesCalled(name, invoices, parties.flat())
          // A number without a supplier is that of an invoice of one's own.
          .toSorted(
            descending(
              ({ cycle }) => (cycle === "attiva" ? 1 : 0),
              ({ issueDate }) => issueDate,
            ),
          )
          .map(({ id }) => id)
      );
    },
  };
}

/** Whether somebody is in a town, in a country or abroad ("estero"), or is a public body ("pubblico"). */
function isIn(place: string, one: Company | Counterparty): boolean {
  const { comune = "", paese = "IT" } = one;
  if (place === "pubblico") return isPublicBody(one);
  if (place === "estero") return paese.toUpperCase() !== "IT";
  return paese.toLowerCase() === place || normalizeQuestion(comune).split(" ").includes(place);
}

/** The invoices with a number or an amount: those of who is named, if anybody. */
function invoicesCalled(name: string | number, invoices: readonly Invoice[], parties: readonly Counterparty[]) {
  const isOfNamed = ({ customerId }: Invoice) => parties.length === 0 || parties.some(({ id }) => id === customerId);
  const called = invoices.filter((one) => isCalled(name, one));
  const ofNamed = called.filter(isOfNamed);
  if (ofNamed.length > 0) return ofNamed;
  // "La 140" of a supplier who writes C140. Where several have one that ends so, it is none of theirs.
  const bills = invoices.filter((one) => one.cycle === "passiva" && isOfNamed(one) && isEndOf(name, one.number));
  const suppliers = new Set(bills.map(({ customerId }) => customerId));
  if (suppliers.size === 1 || (suppliers.size > 1 && parties.length > 0)) return bills;
  // A number that is wrong by itself is said of another's invoice; an amount may be any payment's.
  return typeof name === "string" ? called : [];
}

function isCalled(name: string | number, invoice: Invoice): boolean {
  const { number, year, totale, imponibile } = invoice;
  return typeof name === "number"
    ? [totale, imponibile, invoiceNetAmount(invoice)].includes(name)
    : [number, `${number}/${year}`].some((own) => own.toLowerCase() === name);
}

/** "140" is the end of "C140" and of "2026/00140", but not of "1140". */
function isEndOf(name: string | number, number: string): boolean {
  const [, digits] = /(?:^|\D)0*(\d+)$/.exec(number) ?? [];
  return typeof name === "string" && digits === name.replace(/^0+/, "");
}

function firstNameOf({ fullName }: UserAccount): string {
  return normalizeQuestion(fullName).split(" ")[0]!;
}

/** The first names of those who work for the firm that keeps the user's books. */
function advisersOf({ id, companyIds }: Scope, { users }: Snapshot): string[] {
  return users
    .filter((user) => user.id !== id && user.roleIds.includes("role-studio"))
    .filter((user) => user.companyIds.some((companyId) => companyIds.includes(companyId)))
    .map(firstNameOf)
    .filter(Boolean);
}

/** Who works for one client of the firm alone. */
function peopleOf(companies: readonly Company[], { users }: Snapshot) {
  return users.flatMap((user) => {
    const company = user.companyIds.length === 1 && companies.find(({ id }) => id === user.companyIds[0]);
    const name = firstNameOf(user);
    return company && name ? [{ name, company }] : [];
  });
}
