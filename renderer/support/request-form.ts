/*
 * Opens, draws and sends a new request, for customers and operators alike. The field
 * supportNewRequest in appState drives it: startRequest sets it to chat or ticket, which puts the
 * form in place of the conversation, and closing or sending clears it. An unsent reply can be
 * carried over on the way, so startRequest has to find the old form before drawing and the new one
 * after.
 */
import { isSupportManager, namedCompanies } from "../records/access";
import { appState } from "../records/state";
import { readAttachment } from "../shell/files";
import { forgetInput, noteInput, typedTexts } from "../shell/forms";
import { mayLeaveView } from "../shell/leaving";
import { renderApp } from "../shell/render";
import { chosen, field, formFoot, iconButton, options } from "../ui/components";
import { html, type Markup } from "../ui/html";
import { runSupportCommand } from "./commands";
import { categoryNames, chosenCompany, priorityNames } from "./tickets";

// A new request. Customers tell what has happened; everything else the customer care decides.

const chatWords = {
  eyebrow: "NUOVA CONVERSAZIONE",
  title: "Parla con il Customer Care",
  subject: "Argomento",
  submit: "Avvia conversazione",
};

const ticketWords = {
  eyebrow: "NUOVA RICHIESTA",
  title: "Descrivi il problema",
  subject: "Oggetto",
  submit: "Crea ticket",
};

export function renderSupportNewTicketForm(): Markup {
  const isOperator = isSupportManager();
  // The chat mode changes the wording for customers and nothing else: the fields and the command
  // are the same. Operators get the ticket wording in either mode.
  const words = appState.supportNewRequest === "chat" && !isOperator ? chatWords : ticketWords;
  return html`
    <form id="support-request" class="form panel-body" data-form="support-new-ticket">
      <header class="pane-head">
        <div><span class="eyebrow">${words.eyebrow}</span><h2>${words.title}</h2></div>
        ${iconButton("x", "Chiudi", html`data-action="support-close-request"`)}
      </header>
      <div class="fields">
        ${isOperator && renderOperatorFields()}
        ${field(
          { label: words.subject, whole: true },
          html`<input name="subject" required minlength="5" placeholder="Es. Fattura non risulta consegnata">`,
        )}
        ${field(
          { label: "Descrizione", whole: true },
          html`
            <textarea
              name="description"
              rows="4"
              required
              minlength="10"
              placeholder="Indica cosa stavi facendo, cosa e comparso e quale risultato ti aspettavi."
            ></textarea>`,
        )}
        ${field({ label: "Allegato", whole: true }, html`<input type="file" name="attachmentFile">`)}
      </div>
      ${
        !isOperator &&
        html`
          <p class="muted">
            Priorita, categoria, assegnazione e tempi operativi saranno definiti dal responsabile Customer Care.
          </p>`
      }
      ${formFoot(words.submit, html`<p>Non inserire password, PIN o chiavi riservate.</p>`)}
    </form>`;
}

function renderOperatorFields(): Markup {
  const companies = namedCompanies();
  // Options follow the order of the object's keys, so media is taken out and put back in front to
  // open the list.
  const { media, ...others } = priorityNames;
  return html`
    ${field(
      { label: "Azienda", whole: true },
      html`<select name="companyId" required>${options(companies, chosenCompany())}</select>`,
    )}
    ${field({ label: "Categoria" }, html`<select name="category">${options(categoryNames, "accesso")}</select>`)}
    ${field({ label: "Priorita" }, html`<select name="priority">${options({ media, ...others }, "media")}</select>`)}`;
}

/** What its user could no longer send with a resolved request goes into the new one. */
export async function startRequest(mode: string | undefined): Promise<void> {
  // Looked up before the drawing below, which may hide the reply or take it out of the page.
  const unsent = document.querySelector<HTMLFormElement>(".reply.closed");
  // Comes before the question about leaving, since this text is going along and should not count
  // as left behind.
  if (unsent) forgetInput(unsent);
  if (!(await mayLeaveView())) return;
  Object.assign(appState, { supportNewRequest: mode === "chat" ? "chat" : "ticket", supportWorkspaceTab: "inbox" });
  // Draws at once, because the next line needs the new form in the page.
  renderApp();
  const form = document.querySelector<HTMLFormElement>("#support-request");
  form?.querySelector<HTMLElement>('[name="subject"]')?.focus();
  // Whether the reply is hidden is read after the drawing; a hidden one is not carried over.
  if (form && unsent && !unsent.hidden) takeOver(form, unsent);
}

function takeOver(form: HTMLFormElement, unsent: HTMLFormElement): void {
  // Both forms must have a textarea and a file input: a missing one would throw here.
  const description = form.querySelector("textarea")!;
  description.value = unsent.querySelector("textarea")!.value;
  // A browser lets no script set the path of a file input, but a list of files already chosen can
  // be handed on.
  form.querySelector<HTMLInputElement>("[type=file]")!.files =
    unsent.querySelector<HTMLInputElement>("[type=file]")!.files;
  // A value set by code fires no input event, so the text has to be noted by hand or it would not
  // count as typed.
  noteInput(form, description.name);
}

export async function closeRequest(): Promise<void> {
  // A refusal leaves the form as it is.
  if (await mayLeaveView()) appState.supportNewRequest = undefined;
}

export async function submitRequest(form: HTMLFormElement): Promise<void> {
  const text = typedTexts(form);
  // The customer's form has no company field, so its company is sent as undefined. The attachment
  // is read while the arguments are put together: if that fails, nothing has been sent.
  await runSupportCommand(
    "support.createTicket",
    {
      companyId: text("companyId") || undefined,
      subject: text("subject"),
      description: text("description"),
      category: chosen(categoryNames, text("category")),
      priority: chosen(priorityNames, text("priority")),
      ...(await readAttachment(form)),
    },
    "Richiesta inviata al Customer Care. Il responsabile la classifichera e la assegnera.",
  );
  // Comes after the command, so a failed one leaves the form open with all that was typed.
  appState.supportNewRequest = undefined;
}
