/*
 * Covers the way into and out of a session: it draws the login, entering and password-change
 * screens and carries out their submissions, the support request before login, the logout and the
 * end of a session that the server refused. A login and a password change both finish in enter,
 * which resets the record, loads the data and takes up interrupted work. Handlers leave their
 * outcome in appState, where the next render picks it up. Passwords go from the form straight into
 * the command and are never put in appState.
 */
import { version } from "../../package.json";
import type { PreloginSupportReceipt, SessionUser } from "../../shared/contracts";
import { PASSWORD_POLICY_MESSAGE, validateNewPassword } from "../../shared/password-policy";
import { lockedOutAdvice, normalizePreloginSupportPayload } from "../../shared/prelogin-support";
import { readRememberedLoginEmail, rememberLoginEmail } from "../records/preferences";
import { appState, resetAppState } from "../records/state";
import { field } from "../ui/components";
import { type Content, html, type Markup, nothing } from "../ui/html";
import { type IconName, icon } from "../ui/icons";
import { failureMessage, isNimbraEdition, telvara } from "./bridge";
import { typedTexts } from "./forms";
import { renderErrorBox } from "./guidance";
import { interruptedState, interruptWork, resumeWork } from "./interrupted";
import { holdsInput } from "./leaving";
import { loadAppData } from "./loader";
import { renderApp } from "./render";

// Screens

function brandedField(name: IconName, field: Markup, tools: Markup = nothing): Markup {
  return html`<span class="sign-in-field">${icon(name)}${field}${tools}</span>`;
}

function renderProgress(): Markup {
  return html`
    <p id="login-progress" class="sign-in-progress" role="status">
      <img src="/assets/brand-logo.png" alt="" width="24" height="24">
      Connessione sicura al server e sincronizzazione dati aziendali.
    </p>`;
}

/**
 * One flag serves both the login password and the new password of the change screen, so the field
 * type and the toggle button cannot disagree.
 */
function passwordType(): string {
  return appState.loginPasswordVisible ? "text" : "password";
}

/**
 * Takes the attribute that locks the button while a login runs; the password-change screen passes
 * false because it has no such state. The flag is turned into text because aria-pressed needs the
 * word "true" or "false" in both cases.
 */
function renderPasswordToggle(off: Content): Markup {
  const { loginPasswordVisible } = appState;
  return html`
    <button
      type="button"
      class="icon-button"
      data-login-toggle-password
      aria-label="${loginPasswordVisible ? "Nascondi password" : "Mostra password"}"
      aria-pressed="${String(loginPasswordVisible)}"
      ${off}
    >
      ${icon(loginPasswordVisible ? "eye-off" : "eye")}
    </button>`;
}

function renderLoginForm(): Markup {
  const { authLoading, loginEmail, loginRemember, loginHelpVisible } = appState;
  // Disabled fields are left out of FormData, so submitLogin has to collect its values before the
  // render that sets this. The email is drawn again from appState, whereas the password field gets
  // no value from the record.
  const off = authLoading && "disabled";
  return html`
    <form id="login" class="sign-in-form" data-form="login" autocomplete="off">
      <label class="sr-only" for="login-email">Email</label>
      ${brandedField(
        "user-round",
        html`
          <input
            id="login-email"
            name="email"
            type="email"
            placeholder="Email"
            value="${loginEmail}"
            autocapitalize="none"
            spellcheck="false"
            required
            ${off}
          >`,
      )}
      <label class="sr-only" for="login-password">Password</label>
      ${brandedField(
        "lock-keyhole",
        html`<input id="login-password" name="password" type="${passwordType()}" placeholder="Password" required ${off}>`,
        renderPasswordToggle(off),
      )}
      <div class="sign-in-options">
        <label class="check">
          <input id="login-remember" name="rememberEmail" type="checkbox" value="1" ${loginRemember && "checked"} ${off}>
          Ricordami
        </label>
        <button type="button" class="link-button" data-login-help ${off}>Password dimenticata?</button>
      </div>
      ${
        loginHelpVisible &&
        html`
          <p id="login-help" class="notice" role="status">
            ${
              isLocalArchive()
                ? lockedOutAdvice
                : "Per proteggere i dati aziendali, chiedi all'amministratore Telvara di generare una password temporanea. Al prossimo accesso potrai sceglierne una nuova."
            }
          </p>`
      }
      <button class="button primary large" ${off}>
        ${authLoading ? "Accesso in corso..." : html`Accedi ${icon("arrow-right")}`}
      </button>
      ${authLoading && renderProgress()}
    </form>`;
}

/**
 * Takes the place of the support form for as long as loginSupportReceipt is set. The line about
 * being contacted by email is left out for a local archive, where the request stays in the archive
 * itself.
 */
function renderSupportReceipt({ code, message }: PreloginSupportReceipt): Markup {
  return html`
    <div id="login-support-receipt" class="support-receipt" role="status">
      ${icon("circle-check")}
      <strong>Richiesta inviata</strong>
      <p>${message}</p>
      <p class="two-lines"><small>Codice pratica</small><strong>${code}</strong></p>
      ${!isLocalArchive() && html`<p class="muted">Conserva il codice: il Customer Care userà l'email indicata per ricontattarti.</p>`}
      <button type="button" class="button" data-login-support-new>Invia un'altra richiesta</button>
    </div>`;
}

/**
 * The field names are the ones that submitPreloginSupportRequest reads. The website field is kept
 * out of the tab order and hidden from assistive technology, so people do not normally fill it in,
 * yet its value travels with the request.
 */
function renderSupportForm(): Markup {
  const { loginSupportSubmitting, loginSupportError } = appState;
  const off = loginSupportSubmitting && "disabled";
  return html`
    <form id="login-support" class="form" data-form="login-support" autocomplete="off">
      <p>
        ${
          isLocalArchive()
            ? "Ciao, descrivi il problema di accesso. La richiesta resta in questo archivio: la legge un suo amministratore."
            : "Ciao, descrivi il problema di accesso. La richiesta arriverà al Customer Care e sarà assegnata da un responsabile."
        }
      </p>
      ${field({ label: "Nome e cognome" }, html`<input name="name" required minlength="2" maxlength="80" ${off}>`)}
      ${field(
        { label: "Email" },
        html`<input name="email" type="email" required maxlength="160" value="${appState.loginEmail}" ${off}>`,
      )}
      ${field(
        { label: "Oggetto" },
        html`<input name="subject" required minlength="5" maxlength="120" placeholder="Es. Non riesco ad accedere" ${off}>`,
      )}
      ${field(
        { label: "Messaggio" },
        html`
          <textarea
            name="message"
            rows="4"
            required
            minlength="10"
            maxlength="2000"
            placeholder="Spiega cosa stavi facendo e quale messaggio compare."
            ${off}
          ></textarea>`,
      )}
      <label class="sr-only" aria-hidden="true">
        Sito web <input name="website" tabindex="-1" autocomplete="off" ${off}>
      </label>
      <p class="notice warning">Non inserire password, PIN, codici OTP, token o dati fiscali riservati.</p>
      ${loginSupportError && html`<p id="login-support-error" class="notice danger" role="alert">${loginSupportError}</p>`}
      <button class="button primary">${icon("send")} Invia richiesta</button>
    </form>`;
}

function renderSupportPanel(): Markup {
  // A closed panel keeps its markup and merely gets the hidden attribute. Inside it, the receipt
  // has precedence over the form.
  const { loginSupportOpen, loginSupportReceipt } = appState;
  return html`
    <section id="login-support-panel" class="support-panel" role="dialog" aria-labelledby="login-support-title" ${!loginSupportOpen && "hidden"}>
      <header class="dialog-head">
        <div><h2 id="login-support-title">Assistenza Telvara</h2><p>Ti aiutiamo ad accedere</p></div>
        <button
          type="button"
          class="icon-button"
          data-login-support-close
          aria-label="Chiudi assistenza"
          title="Chiudi"
        >
          ${icon("x")}
        </button>
      </header>
      <div class="dialog-body">
        ${loginSupportReceipt ? renderSupportReceipt(loginSupportReceipt) : renderSupportForm()}
      </div>
      <footer class="support-foot">${icon("lock-keyhole")} Canale protetto per la sola assistenza di accesso</footer>
    </section>`;
}

/** A page without the shell: a card in the middle of the window, and what stands around it. */
function renderSignInPage(name: "login" | "password", card: Markup, around: Markup = nothing): Markup {
  // The name becomes part of the ids: "login" gives login-screen and login-card. The entering
  // screen passes the same name as the login screen and so shares its ids.
  return html`
    <main id="${name}-screen" class="sign-in">
      <img class="sign-in-backdrop" src="/assets/login-nimbra-bg.png" alt="">
      <div id="${name}-card" class="sign-in-card">
        <img class="sign-in-logo" src="/assets/brand-logo.png" alt="Telvara" width="56" height="56">
        ${card}
      </div>
      ${around}
    </main>`;
}

export function renderLoginScreen(): Markup {
  // The password file is known only once askAboutArchive has its answer; until then, or when there
  // is no such file, the hint is absent.
  const { error, loginSupportOpen, firstPasswordFile } = appState;
  const card = html`
    <h1>Bentornato!</h1>
    <p class="muted">Accedi al tuo account per continuare</p>
    ${renderErrorBox("login-error", error)}
    ${
      firstPasswordFile &&
      html`
        <p id="first-password" class="notice">
          <span>Email e password del primo accesso si trovano nel file <strong>${firstPasswordFile}</strong></span>
        </p>`
    }
    ${renderLoginForm()}`;
  // Three states of loginSupportOpen count here: undefined leaves the panel out of the page, false
  // puts it there hidden, and true shows it. For aria-expanded, undefined counts as false.
  const around = html`
    <footer class="sign-in-foot">
      <span role="group" aria-label="Versione applicazione">Telvara Nimbra v${version}</span>
      <span>${icon("shield-check")} Sicuro. <strong>Affidabile. Sempre con te.</strong></span>
    </footer>
    <button
      type="button"
      class="support-launcher"
      data-login-support-open
      aria-expanded="${String(loginSupportOpen ?? false)}"
    >
      ${icon("life-buoy")}<span><small>Serve aiuto?</small>Contatta l'assistenza</span>
    </button>
    ${loginSupportOpen !== undefined && renderSupportPanel()}`;
  return renderSignInPage("login", card, around);
}

/** Between the sign-in and the first data. */
export function renderEnteringScreen(): Markup {
  // No form is drawn while the data is on its way, so nothing can be submitted a second time from
  // this screen.
  const card = html`
    <h1>Bentornato!</h1>
    <p class="muted">Accesso in corso...</p>
    ${renderProgress()}`;
  return renderSignInPage("login", card);
}

export function renderPasswordChangeScreen(): Markup {
  // Each name does three jobs: it ties the label to its input, it is the key under which
  // submitPasswordChange reads the value, and its ending lets emptyPasswords find the field.
  // Renaming one means checking all three.
  const passwordField = (name: string, label: string, attributes: Markup, toggle?: Markup) => html`
    <label class="sr-only" for="${name}">${label}</label>
    ${brandedField("lock-keyhole", html`<input id="${name}" name="${name}" placeholder="${label}" required ${attributes}>`, toggle)}`;
  // The temporary password stays masked; just the new one follows the visibility flag and has the
  // toggle. The minlength of 12 is the browser's own check, and submitPasswordChange applies
  // validateNewPassword besides.
  const card = html`
    <h1>Cambia password</h1>
    ${renderErrorBox("password-error", appState.error)}
    <form id="password-change" class="sign-in-form" data-form="password-change">
      ${passwordField("currentPassword", "Password temporanea", html`type="password"`)}
      ${passwordField(
        "newPassword",
        "Nuova password",
        html`type="${passwordType()}" minlength="12" aria-describedby="password-policy"`,
        renderPasswordToggle(false),
      )}
      <p id="password-policy" class="muted">${PASSWORD_POLICY_MESSAGE}</p>
      <button class="button primary large">Aggiorna password</button>
    </form>
    <button type="button" class="link-button" data-action="logout">Esci</button>`;
  return renderSignInPage("password", card);
}

// Handlers

/** Whoever starts with a new archive is told where his password is, and whoever has lost his who can help him. */
export async function askAboutArchive(): Promise<void> {
  try {
    // Both questions are asked at once, and the failure of either discards both answers, leaving
    // the record as it was. Since the render is inside the try as well, the promise does not
    // reject and callers can leave it unawaited.
    const [firstPasswordFile, hasCentralServer] = await Promise.all([
      telvara.query("auth.firstPasswordFile"),
      telvara.query("auth.hasCentralServer"),
    ]);
    Object.assign(appState, { firstPasswordFile, hasCentralServer });
    renderApp();
  } catch {
    // He can still read it on the terminal.
  }
}

function isLocalArchive(): boolean {
  // The strict comparison matters: while the answer is still undefined, the archive does not count
  // as local and the texts for a central server are shown.
  return appState.hasCentralServer === false;
}

function textOf(fields: FormData, name: string): string {
  // A field that is absent from the form gives null, which would otherwise become the text "null".
  return String(fields.get(name) ?? "");
}

/** A failed attempt leaves no password behind: the next one begins with the first. */
function emptyPasswords(form: HTMLFormElement): void {
  // The first letter is left out of the selector because its case varies: it has to match password
  // as well as currentPassword and newPassword.
  const fields = form.querySelectorAll<HTMLInputElement>('[name$="assword"]');
  for (const field of fields) field.value = "";
  fields[0]?.focus();
}

/** The demonstration edition says so to whoever comes in. */
export function shouldOpenDemoNotice(): boolean {
  // Reads the session from the record, so enter can ask this only after the reset has put the new
  // session there. A user who still has to change his password is not shown the notice.
  return !isNimbraEdition() && appState.session !== undefined && !appState.session.mustChangePassword;
}

/**
 * Opens the page to a user who has just proved who he is. Nothing of an earlier user is left; whose own work was
 * interrupted goes on where he was.
 */
async function enter(session: SessionUser): Promise<void> {
  // Both values are taken out before the reset replaces the record, then handed back to it.
  const { loginEmail, loginRemember } = appState;
  const interrupted = interruptedState(session.id);
  // With a password change due, nothing of the interrupted work is merged into the record and the
  // user starts as if there were none.
  const work = session.mustChangePassword ? undefined : interrupted;
  const view = session.scope === "platform" ? "platform" : "dashboard";
  // The order decides who wins: the interrupted work may replace the starting view, but the
  // session, the login fields and the cleared error come after it and cannot be overwritten by
  // older values. Spreading an undefined work adds nothing.
  resetAppState({ view, ...work, error: undefined, loginEmail, loginRemember, session, resuming: Boolean(work) });
  appState.demoNoticeOpen = !work && shouldOpenDemoNotice();
  // The load has to follow the reset, which has already put the session in place; started earlier,
  // its results would be wiped out by the reset.
  await loadAppData({ whole: Boolean(work) });
  appState.resuming = false;
  // A load can return without having brought the data, so dataLoaded is checked before the work is
  // taken up again.
  if (work && appState.dataLoaded) resumeWork(session.id);
}

/** The server no longer knows the user: nothing of his is left in sight, and what he was typing waits for him alone. */
export function endRefusedSession(reason: string): void {
  // The session is held in a local variable because its id and email are needed further down, when
  // the record may already have been emptied.
  const { session, loginRemember } = appState;
  if (!session) return;
  const error = `Il server ha chiuso la sessione. ${reason}`;
  // Typed input decides between the two ways: with some, the work is set aside under the user's id
  // and the message says so; without, the record is simply reset.
  if (holdsInput()) {
    interruptWork(session.id);
    appState.error = `${error} Quello che stavi scrivendo ti aspetta.`;
  } else {
    resetAppState({ loginRemember, error });
  }
  // Set after both branches, since a reset would replace it. The user finds his address filled in
  // even if he never asked for it to be remembered.
  appState.loginEmail = session.email;
  // Rendering comes first, so the sign-in screen does not wait for the two queries of
  // askAboutArchive, which renders again once it has their answers.
  renderApp();
  void askAboutArchive();
}

async function signIn(email: string, password: string): Promise<SessionUser> {
  try {
    // The await is needed: a bare return would hand the rejected promise to the caller and the
    // catch below would never run.
    return await telvara.command("auth.login", { email, password });
  } catch (failure) {
    // The central server's session is sometimes not ready at the first attempt; one more is enough.
    if (!/sessione server non inizializzata/i.test(failureMessage(failure) ?? "")) throw failure;
    // After a pause of 400 ms the second attempt runs outside the try, so its failure goes to the
    // caller whatever its message. There are at most two attempts, and any failure other than the
    // one tested above gets no second one.
    await new Promise((resolve) => setTimeout(resolve, 400));
    return telvara.command("auth.login", { email, password });
  }
}

export async function submitLogin(form: HTMLFormElement): Promise<void> {
  // Has to come before renderApp below, which draws the fields as disabled and would leave a later
  // FormData without them.
  const fields = new FormData(form);
  const loginEmail = textOf(fields, "email").trim();
  // The "1" is the value attribute of the checkbox; unticked, it is missing from the form and get
  // returns null.
  const loginRemember = fields.get("rememberEmail") === "1";
  // Done before the attempt and so whatever its outcome: an unticked box forgets the stored
  // address even if the login then fails.
  rememberLoginEmail(loginRemember ? loginEmail : undefined);
  Object.assign(appState, { loginEmail, loginRemember, loginHelpVisible: false, authLoading: true });
  renderApp();
  try {
    // A failure while entering ends in the same catch as a refused login: the message goes to the
    // record and the password is emptied.
    await enter(await signIn(loginEmail, textOf(fields, "password")));
  } catch (failure) {
    appState.error = failureMessage(failure);
    emptyPasswords(form);
  }
  // Cleared on success and failure alike, or the form would stay locked. Nothing is rendered here
  // after the outcome.
  appState.authLoading = false;
}

export async function submitPasswordChange(form: HTMLFormElement): Promise<void> {
  const fields = new FormData(form);
  const [currentPassword, newPassword] = [textOf(fields, "currentPassword"), textOf(fields, "newPassword")];
  // This check and the next stand outside the try on purpose of effect: what they throw goes to
  // the caller and the typed passwords stay in place, whereas a failure of the command empties
  // them.
  validateNewPassword(newPassword);
  if (newPassword === currentPassword) throw new Error("Scegli una password tua: quella temporanea non puo restare.");
  try {
    // The command answers with a session, which goes through enter like that of a login, so the
    // record is reset and the data loaded here too.
    await enter(await telvara.command("auth.changePassword", { currentPassword, newPassword }));
  } catch (failure) {
    appState.error = failureMessage(failure);
    emptyPasswords(form);
  }
}

export async function submitPreloginSupportRequest(form: HTMLFormElement): Promise<void> {
  const text = typedTexts(form);
  // An error from an earlier attempt is removed at once, so that it does not stand beside a
  // request that is still running.
  Object.assign(appState, { loginSupportSubmitting: true, loginSupportError: undefined });
  renderApp();
  try {
    // The result of the check that follows is not used. It can hold the request back just by
    // throwing, which skips the command and ends in the same catch as a refusal by the server.
    const request = {
      name: text("name"),
      email: text("email"),
      subject: text("subject"),
      message: text("message"),
      website: text("website"),
    };
    // A password in it must not even be on its way to the server.
    normalizePreloginSupportPayload(request);
    appState.loginSupportReceipt = await telvara.command("support.createPreloginTicket", request);
    // An address already present for the login is kept; the one from the request fills in only
    // when there is none.
    appState.loginEmail ||= request.email;
  } catch (failure) {
    appState.loginSupportError = failureMessage(failure);
  }
  appState.loginSupportSubmitting = false;
}

/** Ends the session here in any case; a server that could not be told is mentioned on the sign-in screen. */
export async function logout(): Promise<void> {
  // The failure is kept in a variable, not in the record, because the reset below would wipe it
  // out before it could be shown.
  let error: string | undefined;
  try {
    await telvara.command("auth.logout");
  } catch (failure) {
    error = failureMessage(failure);
  }
  const { loginRemember } = appState;
  // With the box ticked the address comes back from storage, not from the record; otherwise the
  // field is emptied. The render is left to askAboutArchive, which makes one when its queries
  // succeed.
  resetAppState({ loginRemember, loginEmail: loginRemember ? readRememberedLoginEmail() : "", error });
  void askAboutArchive();
}
