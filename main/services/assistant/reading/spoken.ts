import type { Company } from "../../../../shared/contracts";
import type { Reading } from "./reading";
import { hasOwnTopic, inAll, ofAnyone, ofOtherPeople, ofThemAll, ofThird } from "./references";
import { readTime } from "./times";
import { type Answered, type KnownNames, nameOfParty } from "./whom";
import { plainText } from "./words";

// Whom the questions before, and their answers, were about.

/** The clients of the firm whom the last answer named, the only customer or supplier, and the month that stood out. */
export function toldIn(
  answer: Answered,
  { each, topic }: Reading,
  { companies, chosen, partiesOf }: KnownNames,
): Reading["told"] {
  // Who is left out wasn't told.
  const told = answer.told.replace(/ \(senza [^)]+\)/, "");
  const parties = partiesOf(chosen).flatMap((list) => list.filter(({ denominazione }) => told.includes(denominazione)));
  const clients = companies.filter(({ ragioneSociale }) => told.includes(ragioneSociale));
  const names = new Set(parties.map(({ denominazione }) => denominazione));
  // "Ottobre 2026, costi": the best month stands first.
  const { time } = each === "most" || each === "least" ? readTime(plainText(told.split(",")[0]!), "last") : {};
  // "IVA da versare: 587,60 € (dicembre 2026) entro il 18/01/2027"
  const [, arisen] = (topic === "vat" && /\(([^()]+ 20\d\d)\)/.exec(told)) || [];
  const arisenIn = arisen ? readTime(plainText(arisen), "last").time?.period : undefined;
  return { named: parties, parties: names.size === 1 ? parties : [], companies: clients, time, arisenIn };
}

/** "Sicuro?" asks the same again. */
export const doubts = /^(?:e |ma )?(?:(?:ne )?sei |e )?(?:proprio )?(?:sicur[oa]|cert[oa]|davvero)\??$/;

/**
 * "Al 5% che tasse ha?": a firm that says nobody's name speaks of the client that it spoke of last, and so it does with
 * his suppliers.
 */
export function clientOf({ plain, text, companies, clients, parties }: Reading, before: Reading): Company[] {
  const [client, ...others] = before.companies;
  const isOfAnyone = clients !== undefined || ofAnyone.test(plain) || ofAllClients.test(plainText(text));
  if (!client || others.length > 0 || companies.length > 0 || isOfAnyone) return companies;
  const isHis =
    parties.length > 0
      ? parties.every(({ companyId }) => companyId === client.id)
      : ofThird.test(plain) || /\bfornitori\b/.test(plain);
  return isHis ? [client] : [];
}

/** "Documenti che mi devono ancora mandare", "una srl che paga un avvocato", "se uno versa in ritardo" */
const ofAllClients = /\bclienti\b|\bmi (?:hanno|devono)\b|\buna (?:srl|snc|sas|spa|ditta|societa)\b|\bse uno\b/;

/**
 * "E dagli altri cosa aspetto?" after some clients of the firm names those who weren't spoken of, "e di tutti?" all of
 * them, and "totale?" those who were.
 */
export function withOtherClients(own: Reading, before: Reading, { companies, chosen }: KnownNames): Reading {
  const spokenOf = clientsSpokenOf(before);
  if (chosen || before.parties.length + own.companies.length > 0 || spokenOf.length === 0) return own;
  const said = plainText(own.text);
  if (ofThemAll.test(said)) return { ...own, clients: "all" };
  if (inAll.test(said) && spokenOf.length > 1) return { ...own, companies: [...new Set(spokenOf)] };
  const left = companies.filter((company) => !spokenOf.includes(company));
  return ofOtherPeople.test(said) && left.length > 0 ? { ...own, companies: left, clients: undefined } : own;
}

/** "E l'osteria?" after what another client owes to Enel is about its own account with Enel. */
export function ofSameName(
  own: Reading,
  { topic }: Reading,
  before: Reading,
  { partiesOf }: KnownNames,
): Partial<Reading> {
  const [company, ...others] = own.companies;
  const isSame = company && others.length === 0 && before.parties.length > 0 && topic === before.topic;
  if (!isSame || hasOwnTopic(own) || own.parties.length + own.accounts.length + own.unknown.length > 0) return {};
  const called = new Set(before.parties.map(nameOfParty));
  const parties = partiesOf(company).flatMap((list) => list.filter((party) => called.has(nameOfParty(party))));
  return parties.length > 0 ? { parties } : { unknown: [...called] };
}

/** Those of whom the same was asked one after the other, or who were the answer to it. */
function clientsSpokenOf({ companies, clients, told, topic, goesOnFrom, before }: Reading): Company[] {
  const earlier = goesOnFrom && before?.topic === topic ? clientsSpokenOf(before!) : [];
  return [...(companies.length > 0 || clients !== "which" ? companies : (told?.companies ?? [])), ...earlier];
}
