import type { Answer } from "../../main/services/assistant/answers/answer";
import { topicOf } from "../../main/services/assistant/catalogue/catalogue";
import { type AiContext, aiContext } from "../../main/services/assistant/context";
import { readQuestions } from "../../main/services/assistant/reading/reader";
import type { Reading } from "../../main/services/assistant/reading/reading";
import { createSeedData } from "../../main/storage/seed";
import { createSessionUser } from "../../shared/auth";
import type { Company, Counterparty, Scope, Snapshot } from "../../shared/contracts";

const { accounts } = createSeedData();

interface Names {
  clients?: string[];
  customers?: string[];
  suppliers?: string[];
  advisers?: string[];
  /** The invoice that the earlier questions were answered with. */
  shown?: string;
}

/** The last of some questions, read after those before it by somebody who knows these names. */
export function read(
  questions: string | string[],
  { clients = [], customers = [], suppliers = [], advisers, shown }: Names = {},
): Reading {
  const companies = clients.map((ragioneSociale) => ({ id: ragioneSociale, ragioneSociale }) as Company);
  const party = (kind: "cliente" | "fornitore") => (denominazione: string) =>
    ({ id: denominazione, denominazione, kind }) as Counterparty;
  const parties = [...customers.map(party("cliente")), ...suppliers.map(party("fornitore"))];
  const all = [questions].flat();
  const earlier = all.slice(0, -1);
  const answers = shown ? earlier.map(() => ({ shown, told: "" })) : undefined;
  const names = { companies, accounts, advisers, answers, partiesOf: () => [parties] };
  return readQuestions(all.at(-1)!, earlier, names).at(-1)!;
}

/** What the entry of the catalogue tells that a question asks for. */
export function answerOn(question: string, context: AiContext): Answer {
  const reading = read(question);
  return topicOf(reading.topic!).answer!(reading, context);
}

/** What an answer to this user may rest on. */
export function contextOf(data: Snapshot, userId: string, companyId?: string, rights: Partial<Scope> = {}): AiContext {
  const user = data.users.find(({ id }) => id === userId)!;
  return aiContext(data, { ...createSessionUser(data, user), ...rights }, { companyId }, { connected: false });
}
