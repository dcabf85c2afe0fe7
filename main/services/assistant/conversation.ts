import { randomUUID } from "node:crypto";
import { longestQuestion } from "../../../shared/assistant";
import type {
  AiMessage,
  Commands,
  Company,
  CompanySelection,
  OperationalIntent,
  Scope,
  Snapshot,
} from "../../../shared/contracts";
import { closeSentence } from "../../../shared/text";
import { isCentralStore } from "../../storage/data-store";
import { reading } from "../../storage/draft";
import type { AppServices } from "../app-services";
import { canAccessCompany, primaryCompanyId, scopedCompanyIds } from "../common/company-scope";
import { type AiContext, aiContext } from "./context";
import { everydayQuestion, goesOn } from "./everyday/questions";
import { conversationEvidence } from "./evidence";
import { isOfWeather, isPastime, outsideScope, talkWithin } from "./guards";
import { readQuotes } from "./knowledge/quotes";
import { knownTo } from "./known";
import { answerAll, answerEveryday, answerTalk, answerWithoutData, refusal, type Setting } from "./pipeline";
import { type Asked, isOrder, isUnderstood } from "./reading/asked";
import { loadLanguage, notInData } from "./reading/language";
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
  // Whoever names anybody but a client of the firm asks for him.
  const isEveryday = parties.length + documents.length === 0 && companies.length < 2;
  const isPart = earlier.length > 0 && goesOn(question);
  const intent = isEveryday && !isPart ? everydayQuestion(question, companies[0]?.ragioneSociale) : undefined;
  const everyday = () => answerOn(companies[0], setting, (own) => answerEveryday(intent!, own));
  if (intent && (companies.length === 0 || !ofAllThereIs.has(intent))) return everyday();

  const asked = understand(question, earlier, known, language);
  if (intent && !asked.every(isOfData)) return everyday();

  const isOfCheck = asked.some((one) => one.is === "section" && one.section === ofFigures && !one.isGuess);
  const reason = outsideScope(question, (word) =>
    context.customers.some(({ denominazione }) => holdsPhrase(normalizeQuestion(denominazione), word)),
  );
  const [first] = asked;
  // Whoever is named belongs to the user's work, and who asks the assistant for something hears what it does: but no poem.
  const isOfSomebody = parties.length + companies.length + documents.length > 0;
  const isNear = first?.is === "unsure" && first.understood !== undefined && first.words.length < 2;
  const isOwn = reason === "ambiguous" && (isOfSomebody || isPart || isNear || isOrder(first) || isOfOwnWork(first));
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

/** "Sei sicuro?", "puoi pagare tu?", and "quante chiavi ho duplicato?", though no row tells it. */
function isOfOwnWork(asked: Asked | undefined): boolean {
  return asked?.is === "section" && !asked.isGuess && (asked.section.includes("Kelvo") || asked.section === notInData);
}

/** Everyday answers that look neither at a side nor at a time: of a client the reader may tell just what is asked. */
const ofAllThereIs = new Set<OperationalIntent>([
  "partite_aperte",
  "f24_da_pagare",
  "scadenza_fiscale",
  "prima_nota_non_quadrata",
]);

/** All that was said is answered from the data. */
function isOfData(asked: Asked): boolean {
  return (asked.is === "query" || (asked.is === "section" && asked.check !== undefined)) && !asked.unread;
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
