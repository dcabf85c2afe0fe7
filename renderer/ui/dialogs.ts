import { type Content, html, type Markup } from "./html";
import { parse } from "./merge";

// Short questions that a handler asks in between. They lie over everything, and live outside the drawn page.

/** Shows a question until its user has answered; gives what the pressed button stands for, nothing for Escape. */
function answerTo(question: Markup): Promise<{ value: string; dialog: HTMLDialogElement }> {
  const dialog = parse(question).firstElementChild as HTMLDialogElement;
  // The page beneath must not take the keys for its own: Escape would close what lies under the question.
  dialog.addEventListener("keydown", (event) => event.stopPropagation());
  dialog.querySelector('[type="button"]')!.addEventListener("click", () => dialog.close());
  document.body.append(dialog);
  dialog.showModal();
  return new Promise((resolve) => {
    dialog.addEventListener("close", () => {
      dialog.remove();
      resolve({ value: dialog.returnValue, dialog });
    });
  });
}

function renderQuestion(title: string, content: Content, yes: string, no: string): Markup {
  return html`
    <dialog class="question" aria-labelledby="question">
      <form method="dialog" class="form">
        <h2 id="question">${title}</h2>
        ${content}
        <footer class="form-foot">
          <button type="button" class="button">${no}</button><button class="button primary" value="yes">${yes}</button>
        </footer>
      </form>
    </dialog>`;
}

interface Confirmation {
  question: string;
  text?: string;
  /** What the button does that says yes. */
  yes: string;
  no?: string;
}

/** Whether the user wants it: `if (!(await confirmed({ question: "Chiudere il periodo?", yes: "Chiudi" }))) return;` */
export async function confirmed({ question, text, yes, no = "Annulla" }: Confirmation): Promise<boolean> {
  const { value } = await answerTo(renderQuestion(question, text && html`<p>${text}</p>`, yes, no));
  return value === "yes";
}

interface Question {
  question: string;
  /** What the field asks for. */
  label: string;
  /** What stands in it at first. */
  value?: string;
  yes: string;
}

/** A text from the user, trimmed and maybe empty; nothing when he has turned away. */
export async function ask({ question, label, value, yes }: Question): Promise<string | undefined> {
  const field = html`
    <label class="field"><span>${label}</span><input value="${value}" autocomplete="off" autofocus></label>`;
  const { value: answer, dialog } = await answerTo(renderQuestion(question, field, yes, "Annulla"));
  return answer === "yes" ? dialog.querySelector("input")!.value.trim() : undefined;
}
