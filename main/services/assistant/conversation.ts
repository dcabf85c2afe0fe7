import { randomUUID } from "node:crypto";
import type {
  AiMessage,
  Commands,
  Company,
  CompanySelection,
  Scope,
  Snapshot,
  UserAccount,
} from "../../../shared/contracts";
import { closeSentence } from "../../../shared/text";
import { isCentralStore } from "../../storage/data-store";
import { reading } from "../../storage/draft";
import { recordsOfCompany } from "../../storage/remember";
import type { AppServices } from "../app-services";
import { canAccessCompany, primaryCompanyId, scopedCompanyIds } from "../common/company-scope";
import { type AiContext, aiContext, contextCompanies } from "./context";
import { conversationEvidence } from "./evidence";
import { createPrivateAiAnswer } from "./pipeline";
import { learn } from "./reading/lessons";
import { readQuestions } from "./reading/reader";
import type { Reading } from "./reading/reading";
import { doubts } from "./reading/spoken";
import { plainText } from "./reading/words";
import { saidAgain } from "./unsure";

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
  const asked = question?.trim();
  if (!asked) throw new Error("Scrivi una domanda per il motore AI.");

  const central = isCentralStore(store) ? store : undefined;
  const core = { connected: central !== undefined, revision: central?.getRevision() };
  const data = await store.load();
  const companies = data.companies.filter(({ id }) => canAccessCompany(scope, id));
  const chosen = companies.find(({ id }) => id === companyId);
  const inReach = contextCompanies(data, scope, { companyId });
  const earlier = earlierExchanges(data, scope, companyId);
  await learn();
  const readings = readQuestions(
    asked,
    earlier.map(({ question }) => question),
    {
      companies,
      chosen,
      accounts: data.accounts,
      advisers: advisersOf(scope, data),
      people: companies.length > 1 ? peopleOf(companies, data) : [],
      answers: earlier,
      partiesOf: (company) => (company ? [company.id] : inReach).map((id) => recordsOfCompany(data.customers, id)),
    },
  );
  const named = namedClient(readings);
  const context = aiContext(data, scope, { companyId: companyId ?? named?.id }, core);
  const say = (message: Pick<AiMessage, "role" | "content" | "evidence" | "actions">) =>
    store.mutate((draft) => {
      const { id: userId } = scope;
      const signature = { id: randomUUID(), companyId: context.companyId, userId };
      const said: AiMessage = { ...signature, ...message, createdAt: new Date().toISOString() };
      draft.aiMessages.push(said);
      return said;
    });

  await say({ role: "user", content: asked });
  if (named && named.id !== context.companyId) {
    return say({ role: "assistant", ...answerOnOtherClient(wholeQuestion(readings), named, context) });
  }
  const centralChat = central?.completeWithKelvo.bind(central);
  const answer = await createPrivateAiAnswer(readings, context, desktop, centralChat);
  const last = earlier.at(-1);
  const said = plainText(asked);
  const isDoubted = doubts.test(said);
  const isSaidAgain =
    (isDoubted || readings[0]?.itself) &&
    last?.answer === answer.content &&
    !tellsCase.test(last.question) &&
    !asksForList.test(said) &&
    !asksWhetherDone.test(said) &&
    !(asksForSum.test(said) && last.told.includes("€"));
  const content = isSaidAgain ? saidAgain(answer.content, isDoubted) : answer.content;
  return say({ role: "assistant", ...answer, content });
}

/** "Ho preso una multa. La posso scaricare?" is one question. */
const tellsCase = /^(?:ho|abbiamo) /i;

function firstNameOf({ fullName }: UserAccount): string {
  return plainText(fullName).split(" ")[0]!;
}

/** "I versamenti risultano fatti?": what each has still to pay tells that, too. */
const asksWhetherDone = /\b(?:risulta|risultano) (?:fatt|pagat|versat)[aeio]\b/;

/** "Elencamele", "quali sono?", "di chi?": what was told before is told in full. */
const asksForList = /^(?:e |ma )?(?:elenc|mostra|dimm|dammi|fammi vedere|qual[ei]\b|(?:e |sono )?di chi\b)/;

/** "E quanto era?", "di quanto?", "e il totale?": the amount was told, and is the answer again. */
const asksForSum =
  /^(?=.*\b(?:quant|total))(?:(?:e|ma|quindi|di|in|il|tutto|totale|quant[oi]?|soldi|era|erano|sono|fa|fanno|manca|(?:mi |ci )?serv\w+)(?: |$))+$/;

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
function namedClient(readings: readonly Reading[]): Company | undefined {
  const [only, ...others] = new Set(readings.flatMap(({ companies }) => companies));
  return others.length === 0 ? only : undefined;
}

/** With the question that it goes on from, since another conversation doesn't know it. */
function wholeQuestion([first]: readonly Reading[]): string {
  return [first!.goesOnFrom, first!.text].filter(Boolean).join(" ");
}

/** What was asked before and what the answer said first, as far as the user can still see it. */
function earlierExchanges(data: Snapshot, scope: Scope, companyId: string | undefined) {
  const messages = listAiMessages(data, scope).filter((message) => !companyId || message.companyId === companyId);
  const exchanges = messages.flatMap(({ role, content }, place) => {
    if (role !== "user") return [];
    const next = messages[place + 1];
    const answer = next?.role === "assistant" ? next : undefined;
    const told = answer?.content.split("\n")[0] ?? "";
    return [{ question: content, answer: answer?.content, shown: answer?.actions?.[0]?.invoiceId, told }];
  });
  return exchanges.slice(-8);
}

/** The conversation is about one client: a question on another is asked in that one's own. */
function answerOnOtherClient(question: string, { id: companyId, ragioneSociale }: Company, { companyName }: AiContext) {
  const label = `Chiedi per ${ragioneSociale}`;
  return {
    content: closeSentence(
      `La domanda riguarda ${ragioneSociale}, ma stai lavorando su ${companyName}: i dati di clienti diversi non vengono mai mescolati. Per la risposta premi "${label}"`,
    ),
    evidence: conversationEvidence(),
    actions: [
      {
        id: "ask-client",
        label,
        view: "ai" as const,
        companyId,
        tone: "primary" as const,
        question,
      },
    ],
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
