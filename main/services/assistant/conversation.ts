import { randomUUID } from "node:crypto";
import { isStaffAccount } from "../../../shared/accounts";
import { invoiceNetAmount } from "../../../shared/amounts";
import { longestQuestion } from "../../../shared/assistant";
import { counterpartyOperationalKind } from "../../../shared/cash";
import type {
  AccountingMovement,
  AiMessage,
  Commands,
  Company,
  CompanySelection,
  Counterparty,
  Invoice,
  InvoiceCycle,
  Scope,
  Snapshot,
  UserAccount,
} from "../../../shared/contracts";
import { isPublicBody } from "../../../shared/invoices";
import { descending } from "../../../shared/lists";
import { closeSentence } from "../../../shared/text";
import { isCentralStore } from "../../storage/data-store";
import { reading } from "../../storage/draft";
import { recordsOfCompany, remembered } from "../../storage/remember";
import type { AppServices } from "../app-services";
import { canAccessCompany, primaryCompanyId, scopedCompanyIds } from "../common/company-scope";
import { answerQuery } from "./answering";
import { type AiContext, aiContext, contextCompanies } from "./context";
import { everydayQuestion, goesOn } from "./everyday/questions";
import { conversationEvidence } from "./evidence";
import { stemOf } from "./executor/matching";
import { isOfWeather, isPastime, outsideScope, talkWithin } from "./guards";
import { readQuotes } from "./knowledge/quotes";
import { answerAll, answerEveryday, answerTalk, answerWithoutData, refusal, type Setting } from "./pipeline";
import { type Asked, type Exchange, isOrder, isUnderstood } from "./reading/asked";
import { loadLanguage } from "./reading/language";
import type { Known } from "./reading/sentence";
import { ofFigures } from "./reading/trust";
import { namedBy, understand } from "./reading/understand";
import { holdsPhrase, normalizeQuestion } from "./text";

/** Each user has a conversation of his own. What it says about a company is seen as long as he works for it. */
export function listAiMessages(data: Snapshot, scope: Scope): AiMessage[] {
  return data.aiMessages.filter(({ userId, companyId }) => userId === scope.id && canAccessCompany(scope, companyId));
}

/** Answers a question. It is kept before the answer is sought, which may take a while. */
export async function askAi(
  { store, desktop }: AppServices,
  scope: Scope,
  { question, companyId }: Commands["ai.ask"]["payload"],
): Promise<AiMessage> {
  const text = question?.trim();
  if (!text) throw new Error("Scrivi una domanda per il motore AI.");
  if (text.length > longestQuestion) {
    throw new Error(`La domanda è troppo lunga: scrivi al massimo ${longestQuestion} caratteri.`);
  }

  const central = isCentralStore(store) ? store : undefined;
  const core = { connected: central !== undefined, revision: central?.getRevision() };
  const data = await store.load();
  const context = aiContext(data, scope, { companyId }, core, await readQuotes(desktop));
  const say = (message: Pick<AiMessage, "role" | "content" | "evidence" | "actions" | "named">) =>
    store.mutate((draft) => {
      const { id: userId } = scope;
      const signature = { id: randomUUID(), companyId: context.companyId, userId };
      const said: AiMessage = { ...signature, ...message, createdAt: new Date().toISOString() };
      draft.aiMessages.push(said);
      return said;
    });

  await say({ role: "user", content: text });
  const setting = {
    question: text,
    context,
    installation: desktop,
    centralChat: central?.completeWithKelvo.bind(central),
  };
  return say({ role: "assistant", ...(await answerTo(setting, data, scope, companyId)) });
}

/** The order of answers: what needs no data, the everyday questions, then whatever the reader understands. */
async function answerTo(setting: Setting, data: Snapshot, scope: Scope, companyId: string | undefined) {
  const { question, context, installation } = setting;
  const atOnce = answerWithoutData(question, context);
  if (atOnce) return atOnce;

  const earlier = earlierExchanges(data, scope, companyId);
  const known = knownTo(data, scope, companyId, context);
  const language = await loadLanguage(installation);
  const { parties, companies, documents } = namedBy(question, known, language);
  // A client of the firm has everyday questions, too; whoever names anybody else asks for him.
  const isEveryday = parties.length + documents.length === 0 && companies.length < 2;
  const isPart = earlier.length > 0 && (goesOn(question) || isOfRefused(question, earlier.at(-1)!));
  const intent = isEveryday && !isPart ? everydayQuestion(question, companies[0]?.ragioneSociale) : undefined;
  if (intent) return answerOn(companies[0], setting, (own) => answerEveryday(intent, own));

  const asked = understand(question, earlier, known, language);
  const isOfCheck = asked.some((one) => one.is === "section" && one.section === ofFigures && !one.isGuess);
  const reason = outsideScope(question, (word) =>
    context.customers.some(({ denominazione }) => holdsPhrase(normalizeQuestion(denominazione), word)),
  );
  const [first] = asked;
  // Whoever is named belongs to the user's work, and who asks the assistant for something hears what it does: but no poem.
  const isOfSomebody = parties.length + companies.length + documents.length > 0;
  const isNear = first?.is === "unsure" && first.understood !== undefined && first.words.length < 2;
  const isOwn = reason === "ambiguous" && (isOfSomebody || isPart || isNear || isOrder(first) || isOfAssistant(first));
  const isAside = isOfWeather(question) || (isPastime(question) && !asked.some(({ is }) => is === "query"));
  if (reason && !isOwn && !isOfCheck && (isAside || !asked.some(isUnderstood))) {
    const talk = reason === "ambiguous" ? talkWithin(question) : undefined;
    if (talk) return answerTalk(talk, context);
    if (isAside || reason !== "ambiguous" || !asked.some(isGuess)) return refusal(reason);
  }
  return answerOn(namedClient(asked, data), { ...setting, isAmbiguous: reason === "ambiguous" }, (own) =>
    answerAll(asked, own),
  );
}

/** "La fattura è stata scartata." - "cosa devo fare adesso?" is asked of that one, and of no day's work. */
function isOfRefused(question: string, { named }: Exchange): boolean {
  const isOfOne = named?.document?.length === 1 && named.state?.includes("refused");
  return (
    isOfOne === true &&
    /\b(?:che|cosa) (?:devo|dobbiamo|posso) fare(?: adesso| ora)?$/.test(normalizeQuestion(question))
  );
}

/** Of several clients an answer looks at the one that is named. A conversation about one is about no other. */
function answerOn<Answer>(client: Company | undefined, setting: Setting, answer: (own: Setting) => Answer) {
  const { context } = setting;
  if (!client) return answer(setting);
  if (context.companyCount > 1) return answer({ ...setting, context: context.ofClient(client.id) });
  return client.id === context.companyId ? answer(setting) : answerOnOtherClient(client, context);
}

/** A text that may be meant is told, but none for a recipe. */
function isGuess(asked: Asked): boolean {
  return asked.is === "section" && asked.isGuess === true;
}

/** "Sei sicuro?", "puoi pagare tu?" */
function isOfAssistant(asked: Asked | undefined): boolean {
  return asked?.is === "section" && !asked.isGuess && asked.section.includes("Kelvo");
}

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
function knownTo(data: Snapshot, scope: Scope, companyId: string | undefined, context: AiContext): Known {
  const companies = data.companies.filter(({ id }) => canAccessCompany(scope, id));
  const inReach = contextCompanies(data, scope, { companyId });
  return {
    companies,
    hasNothing: (query) => answerQuery(query, context).isEmpty === true,
    chosen: companies.find(({ id }) => id === companyId),
    advisers: advisersOf(scope, data),
    people: companies.length > 1 ? peopleOf(companies, data) : [],
    partiesOf: (company) => (company ? [company.id] : inReach).map((id) => recordsOfCompany(data.customers, id)),
    isTraded: (word, cycle) =>
      inReach.some((id) => goodsOf(recordsOfCompany(data.invoices, id))[cycle].has(stemOf(word))),
    goods: () => inReach.flatMap((id) => goodsOf(recordsOfCompany(data.invoices, id)).words),
    isPlace: (word) =>
      placesOf(data.companies).has(word) ||
      inReach.some((id) => placesOf(recordsOfCompany(data.customers, id)).has(word)),
    livingIn: (place, whom) => {
      const isThere = (one: Company | Counterparty) => {
        const { comune = "", paese = "IT" } = one;
        if (place === "pubblico") return isPublicBody(one);
        if (place === "estero") return paese.toUpperCase() !== "IT";
        return paese.toLowerCase() === place || normalizeQuestion(comune).split(" ").includes(place);
      };
      if (whom === "azienda") return companies.filter(isThere);
      const found = inReach.flatMap((id) => recordsOfCompany(data.customers, id).filter(isThere));
      return whom ? found.filter((party) => [whom, "entrambi"].some((side) => side === sideOf(party, data))) : found;
    },
    papers: inReach.flatMap((id) => recordsOfCompany(data.studioDocumentRequests, id).map(({ title }) => title)),
    isWorker: (word) => inReach.some((id) => workersIn(recordsOfCompany(data.movements, id)).has(word)),
    documentsCalled: (name, { companies: owners, parties }) => {
      const isCalled = (invoice: Invoice) =>
        typeof name === "number"
          ? [invoice.totale, invoice.imponibile, invoiceNetAmount(invoice)].includes(name)
          : [invoice.number, `${invoice.number}/${invoice.year}`].some((own) => own.toLowerCase() === name);
      const all = inReach
        .filter((id) => owners.length === 0 || owners.some((owner) => owner.id === id))
        .flatMap((id) => recordsOfCompany(data.invoices, id));
      const isOfNamed = ({ customerId }: Invoice) => parties.flat().some(({ id }) => id === customerId);
      const exactly = all.filter(isCalled);
      // "La 140" of a supplier who writes C140.
      const endsSo = (invoice: Invoice) => invoice.cycle === "passiva" && isEndOf(name, invoice.number);
      const isKnown = parties.length > 0 ? exactly.some(isOfNamed) : exactly.length > 0;
      const ends = isKnown
        ? []
        : all.filter((invoice) => endsSo(invoice) && (parties.length === 0 || isOfNamed(invoice)));
      // Where several suppliers have one that ends so, "la 7" is none of theirs.
      const byEnd = new Set(ends.map(({ customerId }) => customerId)).size > 1 && parties.length === 0 ? [] : ends;
      const found = (byEnd.length > 0 ? byEnd : exactly)
        // A number without a supplier is that of an invoice of one's own.
        .sort(
          descending(
            ({ cycle }) => (cycle === "attiva" ? 1 : 0),
            ({ issueDate }) => issueDate,
          ),
        );
      const ofNamed = found.filter(isOfNamed);
      // A number that is wrong by itself is said of another's invoice; an amount may be any payment's.
      const isOfAny = parties.length === 0 || (ofNamed.length === 0 && typeof name === "string");
      return (isOfAny ? found : ofNamed).map(({ id }) => id);
    },
  };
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

/** The only client that is named. */
function namedClient(asked: readonly Asked[], { companies }: Snapshot): Company | undefined {
  const ids = asked.flatMap((one) => {
    const only = one.is === "query" ? one.query.only : one.is === "section" ? one.about : undefined;
    return only?.company ?? [];
  });
  const [id, ...others] = new Set(ids);
  return others.length === 0 ? companies.find((company) => company.id === id) : undefined;
}

/** What was asked before and what the answers named, as far as the user can still see it. */
function earlierExchanges(data: Snapshot, scope: Scope, companyId: string | undefined) {
  const messages = listAiMessages(data, scope).filter((message) => !companyId || message.companyId === companyId);
  const exchanges = messages.flatMap(({ role, content }, place) => {
    if (role !== "user" || content.length > longestQuestion) return [];
    const next = messages[place + 1];
    const answer = next?.role === "assistant" ? next : undefined;
    // Nobody goes on from thanks, nor from what was refused.
    const isOfData = !["conversation", "scope_guard"].includes(answer?.evidence?.answerMode ?? "");
    return isOfData
      ? [{ question: content, named: answer?.named, isAlone: answer?.evidence?.intent !== undefined }]
      : [];
  });
  return exchanges.slice(-5);
}

/** The conversation is about one client: another one has his own. */
function answerOnOtherClient({ ragioneSociale }: Company, { companyName }: AiContext) {
  return {
    content: closeSentence(
      `La domanda riguarda ${ragioneSociale}, ma stai lavorando su ${companyName}: i dati di clienti diversi non vengono mai mescolati. Per la risposta scegli ${ragioneSociale} nel selettore in alto`,
    ),
    evidence: conversationEvidence(),
  };
}

/** Forgets what the user has said about a company, or all of it; the central service forgets its part as well. */
export async function clearAiMessages(
  { store }: AppServices,
  scope: Scope,
  { companyId }: CompanySelection,
): Promise<{ cleared: number }> {
  const cleared = await store.mutate((draft) => {
    const messages = reading(draft.aiMessages);
    const companyIds = companyId && clearedCompanies(draft, scope, companyId);
    draft.aiMessages = messages.filter(
      (message) =>
        message.userId !== scope.id || (companyIds && message.companyId && !companyIds.includes(message.companyId)),
    );
    return messages.length - draft.aiMessages.length;
  });
  if (isCentralStore(store)) await store.resetKelvoMemory();
  return { cleared };
}

/** An administrator's conversation is about the platform, whichever company he looks at. */
function clearedCompanies(data: Snapshot, scope: Scope, companyId: string): string[] {
  return scope.scope === "platform" ? scopedCompanyIds(data, scope) : [primaryCompanyId(data, scope, companyId)];
}
