import { activeStudioCompanyId, lacksClient } from "../records/active-client";
import { appState } from "../records/state";
import { failureMessage, telvara } from "../shell/bridge";
import { loadAppData } from "../shell/loader";
import type { Arguments } from "../shell/registry";
import { renderApp } from "../shell/render";
import { confirmed } from "../ui/components";

/** A link may bring a question, which is asked at once; without a client it waits in the field for one. */
export function openAssistant({ question }: Arguments): void {
  if (!question) return;
  if (lacksClient()) appState.aiDraft = question;
  else void askAssistant(question);
}

/** Asks one question at a time. If there is no answer, the question is in the field again. */
export async function askAssistant(typed: string): Promise<void> {
  const text = typed.trim();
  if (!text || appState.aiPendingQuestion) return;
  const companyId = activeStudioCompanyId();
  appState.aiPendingQuestion = { text, companyId, after: appState.aiMessages.at(-1)?.id };
  appState.error = undefined;
  if (appState.aiDraft.trim() === text) appState.aiDraft = "";
  renderApp();
  try {
    await telvara.command("ai.ask", { question: text, companyId });
    await loadAppData({ sync: false, silent: true });
  } catch (failure) {
    const message = failureMessage(failure);
    // The session has ended, and with it the conversation.
    if (!message) return;
    appState.error = message;
    appState.aiDraft ||= text;
  }
  appState.aiPendingQuestion = undefined;
  renderApp();
  // The field was closed meanwhile. Whoever has gone on to something else stays there.
  if (document.activeElement === document.body) document.getElementById("ai-question")?.focus();
}

/** Keeps what is typed, and gives it the room that it needs. */
export function fitQuestion(form: HTMLFormElement): void {
  const field = form.querySelector("textarea")!;
  // What is kept has not to be saved: nobody is asked before he leaves the view.
  appState.aiDraft = field.defaultValue = field.value;
  field.style.height = "";
  field.style.height = `${Math.min(132, Math.max(46, field.scrollHeight))}px`;
}

export async function clearConversation(): Promise<void> {
  const agreed = await confirmed({
    question: "Azzero la conversazione AI visibile per questo account?",
    text: "I dati aziendali non verranno toccati.",
    yes: "Nuova conversazione",
  });
  if (!agreed) return;
  const companyId = activeStudioCompanyId();
  await telvara.command("ai.clear", companyId ? { companyId } : undefined);
  appState.aiMessages = appState.aiMessages.filter((message) => companyId && message.companyId !== companyId);
}
