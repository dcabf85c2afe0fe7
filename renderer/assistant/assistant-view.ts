/*
 * Draws the assistant's view: profile, quick questions and status on one side, the conversation on
 * the other. It only reads `appState`, so it must be rendered again after each change there. The
 * pending question connects the parts: while it is set, the controls are disabled, and the
 * conversation shows the question and a typing sign until the stored messages contain them. Stored
 * answers get their text and foot from `answer.ts`.
 */
import { longestQuestion } from "../../shared/assistant";
import type { AiMessage } from "../../shared/contracts";
import { closeSentence } from "../../shared/text";
import { ownProfile, ownRole } from "../records/access";
import { activeStudioCompanyId } from "../records/active-client";
import { companyDisplayName } from "../records/labels";
import { appState } from "../records/state";
import { longListFromEnd } from "../shell/long-list";
import { facts, folded, panel, panelBody, pill, renderInfoField } from "../ui/components";
import { conversation, said } from "../ui/conversation";
import { escapeHtmlWithBreaks, html, type Markup } from "../ui/html";
import { icon } from "../ui/icons";
import { renderAnswer, renderAnswerFoot } from "./answer";
import { quickPrompts } from "./quick-prompts";

/**
 * One piece of markup for the persona, the welcome and each answer.
 */
const picture = html`<img src="/assets/kelvo.svg" alt="">`;

export function renderAiAssistantView(): Markup {
  return html`
    <div class="companion">
      <aside>${renderPersona()}${renderAiStatusCard()}</aside>
      ${renderChat()}
    </div>`;
}

// Beside the conversation

function renderPersona(): Markup {
  return panel({
    title: "Kelvo",
    tools: pill("green", "Operativa"),
    content: panelBody(html`
      <div class="persona">
        ${picture}
        <div>
          <small class="eyebrow">Assistente operativo Telvara</small>
          <p>Legge i dati autorizzati della sessione e ti guida verso la prossima azione.</p>
        </div>
      </div>
      ${facts(renderInfoField("Profilo attivo", ownRole()))}
      <section class="prompts" aria-label="Azioni rapide">
        <h3 title="Controlli pronti per il tuo ruolo.">Azioni rapide</h3>
        ${renderAiQuickPrompts()}
      </section>`),
  });
}

function renderAiQuickPrompts(): Markup[] {
  // The button opens this same view with a question, which `openAssistant` asks at once or,
  // without a client, puts into the field. It is disabled while an answer is awaited, since
  // `askAssistant` ignores a second question until then.
  return quickPrompts[ownProfile()].map(
    ({ label, question }) => html`
        <button
          type="button"
          class="button small"
          data-view="ai"
          data-question="${question}"
          title="${question}"
          ${appState.aiPendingQuestion && "disabled"}
        >
          ${icon("sparkles")}${label}
        </button>`,
  );
}

function renderAiStatusCard(): Markup {
  return folded({
    id: "ai-status",
    title: "Stato assistente",
    content: panelBody(html`
      ${facts(html`
        ${renderInfoField("Conoscenza", "15 moduli specialistici versionati")}
        ${renderInfoField("Profilo risposta", ownRole())}
        ${renderInfoField("Trasparenza", "Fonti, periodo normativo e limiti")}
        ${renderInfoField("Protezione", "Solo dati visibili nella sessione")}`)}
      <p class="muted">
        Richieste estranee e tentativi di manipolazione vengono bloccati prima della risposta.
      </p>`),
  });
}

// The conversation

function renderChat(): Markup {
  const companyId = activeStudioCompanyId();
  // Any pending question counts, also one asked for another client. After a change of client the
  // field is therefore disabled, although `renderMessages` shows nothing under way.
  const isBusy = appState.aiPendingQuestion !== undefined;
  return panel({
    title: "Parla con Kelvo",
    description: companyId
      ? closeSentence(`Contesto attivo: ${companyDisplayName(companyId)}`)
      : "Dati aziendali, contabilita e controlli Telvara.",
    tools: html`
      <button type="button" class="button small" data-action="ai-clear" ${isBusy && "disabled"}>
        ${icon("refresh-cw")}Nuova conversazione
      </button>`,
    content: html`
      ${conversation({
        id: "ai-conversation",
        label: "Conversazione con Kelvo",
        busy: isBusy,
        content: renderMessages(companyId),
      })}
      ${renderQuestionForm(isBusy)}`,
  });
}

/**
 * Only three fields are required, so that a question not yet stored can stand among the stored
 * messages.
 */
type Message = Pick<AiMessage, "id" | "role" | "content"> & Partial<AiMessage>;

/** The stored conversation, and what is under way. */
function renderMessages(companyId: string | undefined): Markup {
  const { aiMessages, aiPendingQuestion } = appState;
  // A question belongs to the client for whom it was asked, and is not shown in the conversation
  // of another.
  const pending = aiPendingQuestion?.companyId === companyId ? aiPendingQuestion : undefined;
  // `after` is the id of the last message at the time of asking. With messages a, b, c and `after`
  // b, this leaves c. If the id is undefined or no longer found, `findIndex` gives -1 and the
  // whole list is taken.
  const sinceAsked = aiMessages.slice(aiMessages.findIndex(({ id }) => id === pending?.after) + 1);
  // Reloaded data may already hold the question or its answer while `aiPendingQuestion` is still
  // set. Checking each role by itself keeps them from appearing twice.
  const isNew = (role: AiMessage["role"]) => pending && !sinceAsked.some((message) => message.role === role);
  // `filter` makes a new array, so the push below does not touch the stored messages. Without an
  // active client all of them are shown.
  const messages: Message[] = aiMessages.filter((message) => !companyId || message.companyId === companyId);
  if (isNew("user")) messages.push({ id: "pending", role: "user", content: pending!.text });
  // Stands after the push, so that the very first question replaces the welcome at once.
  if (messages.length === 0) return renderAiWelcome();
  // Of equal questions in a row only the last stays: question, question, answer becomes question,
  // answer. This includes the pending one, so asking again after a failure adds no second line.
  const shown = messages.filter((message, place) => !isSameQuestion(message, messages[place + 1]));
  return html`
    ${longListFromEnd("ai-conversation", shown, (rows) => html`${rows.map(renderMessage)}`)}
    ${isNew("assistant") && typingIndicator}`;
}

/** A question that got no answer may have been asked again. */
function isSameQuestion({ role, content }: Message, next: Message | undefined): boolean {
  // Only direct neighbours are compared. The same question asked again after an answer stays.
  return role === "user" && next?.role === "user" && next.content === content;
}

function renderMessage(message: Message): Markup {
  const { id: key, role, content, createdAt: time } = message;
  // The user's own text is escaped and keeps its line breaks. It is not searched for labels or
  // lists, and gets no foot.
  if (role === "user") return said({ key, author: "Tu", own: true, time, text: escapeHtmlWithBreaks(content) });
  return said({ key, author: "Kelvo", picture, time, text: renderAnswer(content), more: renderAnswerFoot(message) });
}

/**
 * Depends on no data, so it is built once when the module loads.
 */
const typingIndicator = said({
  key: "typing",
  author: "Kelvo",
  picture,
  text: html`
    <p class="typing" role="status" aria-label="Kelvo sta elaborando la risposta" title="Sto consultando dati e controlli disponibili">
      Sto elaborando la risposta<i></i><i></i><i></i>
    </p>`,
});

function renderAiWelcome(): Markup {
  return html`
    <div class="welcome">
      ${picture}
      ${pill("green", "Pronta sui dati della sessione")}
      <h3>Ciao, sono Kelvo.</h3>
      <p>Posso controllare priorita, documenti, scadenze e numeri disponibili, spiegarti cosa manca e indicarti il prossimo passo.</p>
      <small>Le risposte fiscali riportano fonti, periodo normativo e quando serve la verifica del professionista.</small>
    </div>`;
}

/** Whatever is typed is kept, also while another view is open. */
function renderQuestionForm(isBusy: boolean): Markup {
  // The text comes from `aiDraft`, which `fitQuestion` updates from the field and which is also
  // what gets submitted. The id of the field is needed by `askAssistant`, which puts the focus
  // back there after the answer.
  return html`
    <form id="ai-form" class="composer" data-form="ai">
      <textarea
        id="ai-question"
        name="question"
        rows="1"
        maxlength="${longestQuestion}"
        placeholder="Scrivi a Kelvo: fatture, IVA, SDI, F24, banca, bilancio..."
        aria-label="Scrivi una domanda a Kelvo"
        data-enter-sends
        ${isBusy && "disabled"}
      >${appState.aiDraft}</textarea>
      <button id="ai-send" class="button primary" ${isBusy && html`disabled aria-busy="true"`}>
        ${isBusy ? "Attendi" : html`${icon("send")}Invia`}
      </button>
    </form>`;
}
