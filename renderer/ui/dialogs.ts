import { progressBar } from "./figures";
import { type Content, html, type Markup } from "./html";
import { parse } from "./merge";

// Short questions that a handler asks in between. They lie over everything, and live outside the drawn page.

function show(markup: Markup): HTMLDialogElement {
  const dialog = parse(markup).firstElementChild as HTMLDialogElement;
  // The page beneath must not take the keys for its own: Escape would close what lies under the dialog.
  dialog.addEventListener("keydown", (event) => event.stopPropagation());
  dialog.querySelector('[type="button"]')!.addEventListener("click", () => dialog.close());
  document.body.append(dialog);
  dialog.showModal();
  return dialog;
}

/** Shows a question until its user has answered; gives what the pressed button stands for, nothing for Escape. */
function answerTo(question: Markup): Promise<{ value: string; dialog: HTMLDialogElement }> {
  const dialog = show(question);
  return new Promise((resolve) => {
    dialog.addEventListener("close", () => {
      dialog.remove();
      resolve({ value: dialog.returnValue, dialog });
    });
  });
}

function renderQuestion(
  title: string,
  content: Content,
  { yes, no = "Annulla", proposes = "yes" }: Pick<Confirmation, "yes" | "no" | "proposes">,
): Markup {
  const isCautious = proposes === "no";
  return html`
    <dialog class="question" aria-labelledby="question">
      <form method="dialog" class="form">
        <h2 id="question">${title}</h2>
        ${content}
        <footer class="form-foot">
          ${isCautious && html`<button class="button" value="yes">${yes}</button>`}
          <button type="button" class="button ${isCautious && "primary"}" ${isCautious && "autofocus"}>${no}</button>
          ${!isCautious && html`<button class="button primary" value="yes">${yes}</button>`}
        </footer>
      </form>
    </dialog>`;
}

interface Confirmation {
  question: string;
  text?: Content;
  /** What the button does that says yes. */
  yes: string;
  no?: string;
  /** Which of both is the accented button, that the Enter key stands for. */
  proposes?: "yes" | "no";
}

/** Whether the user wants it: `if (!(await confirmed({ question: "Chiudere il periodo?", yes: "Chiudi" }))) return;` */
export async function confirmed({ question, text, ...answers }: Confirmation): Promise<boolean> {
  const { value } = await answerTo(renderQuestion(question, text && html`<p>${text}</p>`, answers));
  return value === "yes";
}

interface Message {
  title: string;
  content: Content;
  /** What the only button does. */
  close: string;
}

/** Shows what is to be read once: nothing of it stays in the page. Ends when the user has closed it. */
export async function told({ title, content, close }: Message): Promise<void> {
  await answerTo(html`
    <dialog class="question" aria-labelledby="question">
      <div class="form">
        <h2 id="question">${title}</h2>
        ${content}
        <footer class="form-foot"><button type="button" class="button primary">${close}</button></footer>
      </div>
    </dialog>`);
}

interface Field {
  /** What the field asks for. */
  label: string;
  /** What stands in it at first. */
  value?: string;
}

interface Question {
  question: string;
  /** What follows from it. */
  text?: Content;
  yes: string;
}

/** A text from the user, trimmed and maybe empty; nothing when he has turned away. */
export async function ask({ label, value, ...question }: Question & Field): Promise<string | undefined> {
  const answers = await askAll({ ...question, fields: [{ label, value }] });
  return answers?.[0];
}

/** Several texts at once, in the order of the fields. */
export async function askAll({
  question,
  text,
  fields,
  yes,
}: Question & { fields: Field[] }): Promise<string[] | undefined> {
  const inputs = fields.map(
    ({ label, value }, place) =>
      html`<label class="field"><span>${label}</span><input value="${value}" autocomplete="off" ${place === 0 && "autofocus"}></label>`,
  );
  const { value: answer, dialog } = await answerTo(
    renderQuestion(question, html`${text && html`<p>${text}</p>`}${inputs}`, { yes }),
  );
  return answer === "yes" ? [...dialog.querySelectorAll("input")].map(({ value }) => value.trim()) : undefined;
}

/**
 * Does long work one piece after the other and shows how far it has come. The user can stop it before the next piece.
 * Gives how many pieces were worked on.
 */
export async function workThrough<Piece>(
  title: string,
  pieces: readonly Piece[],
  work: (piece: Piece) => Promise<void>,
): Promise<number> {
  const dialog = show(html`
    <dialog class="question" aria-labelledby="question">
      <div class="form">
        <h2 id="question">${title}</h2>
        <div data-progress></div>
        <footer class="form-foot"><button type="button" class="button">Interrompi</button></footer>
      </div>
    </dialog>`);
  let done = 0;
  try {
    while (done < pieces.length && dialog.open) {
      const bar = progressBar(`${done + 1} di ${pieces.length}`, (done / pieces.length) * 100);
      dialog.querySelector("[data-progress]")!.replaceChildren(parse(bar));
      await work(pieces[done]!);
      done += 1;
    }
  } finally {
    dialog.remove();
  }
  return done;
}
