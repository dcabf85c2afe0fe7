import { type AiContext, aiContext } from "../../main/services/assistant/context";
import { readQuotes } from "../../main/services/assistant/knowledge/quotes";
import { createSessionUser } from "../../shared/auth";
import type { Scope, Snapshot } from "../../shared/contracts";

const quoted = await readQuotes({ resourcesDir: "resources" });

/** What an answer to this user may rest on. */
export function contextOf(data: Snapshot, userId: string, companyId?: string, rights: Partial<Scope> = {}): AiContext {
  const user = data.users.find(({ id }) => id === userId)!;
  return aiContext(data, { ...createSessionUser(data, user), ...rights }, { companyId }, { connected: false }, quoted);
}
