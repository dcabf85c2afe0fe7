import { type AiContext, aiContext } from "../../main/services/assistant/context";
import { type Question, readQuestions } from "../../main/services/assistant/question";
import { createSeedData } from "../../main/storage/seed";
import { createSessionUser } from "../../shared/auth";
import type { Scope, Snapshot } from "../../shared/contracts";
import { groupBy } from "../../shared/lists";

/** A question as it is read over the names that a context holds. */
export function asked(text: string, { customers }: AiContext, ...earlier: string[]): Question {
  const ofCompanies = [...groupBy(customers, (party) => party.companyId).values()];
  return readQuestions(text, earlier, { companies: [], accounts, partiesOf: () => ofCompanies }).at(-1)!;
}

const { accounts } = createSeedData();

/** What an answer to this user may rest on. */
export function contextOf(data: Snapshot, userId: string, companyId?: string, rights: Partial<Scope> = {}): AiContext {
  const user = data.users.find(({ id }) => id === userId)!;
  return aiContext(data, { ...createSessionUser(data, user), ...rights }, { companyId }, { connected: false });
}
