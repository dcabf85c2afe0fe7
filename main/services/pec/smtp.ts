import { randomUUID } from "node:crypto";
import type { PecMailboxSettings } from "../../../shared/contracts";
import { excerpt, localDomain, MailConnection, refusedLogin } from "./connection";

const replyTimeoutMs = 16_000;

const unavailable = "Il server di posta non accetta collegamenti. ";

interface MailMessage {
  /** Whom its recipient sees as the sender of the mailbox. */
  senderName: string;
  recipient: string;
  subject: string;
  body: string;
  /** The name by which receipts call it. */
  reference: string;
}

export function newReference(): string {
  return `<${randomUUID()}@${localDomain}>`;
}

/**
 * Sends one message from a mailbox. It counts as sent once the server has accepted it. Where the line is cut after the
 * message and before the answer, nobody knows: then it is not confirmed.
 */
export async function sendSmtpMessage(
  settings: PecMailboxSettings,
  message: MailMessage,
): Promise<{ isConfirmed: boolean }> {
  const { recipient, subject } = message;
  if (!settings.password) {
    throw new Error("Password PEC non disponibile. Salva nuovamente le credenziali della casella e riprova.");
  }
  if (!settings.smtpSecure) {
    throw new Error(
      "L'invio dei solleciti richiede SMTP sicuro. Abilita SMTP sicuro nella configurazione PEC e riprova.",
    );
  }
  if (/[\r\n]/.test(recipient + subject)) throw new Error("Destinatario o oggetto PEC non validi.");

  return runSmtpSession(settings, async ({ ask, check, take }) => {
    const refusal = "Il server di posta non accetta il messaggio. ";
    await take(`MAIL FROM:<${settings.emailAddress}>`, ["250"], refusal);
    await take(`RCPT TO:<${recipient}>`, ["250", "251"], "Il server di posta non accetta il destinatario. ");
    await take("DATA", ["354"], refusal);
    const reply = await ask(composeMessage(settings.emailAddress, message)).catch(() => undefined);
    if (reply === undefined) return { isConfirmed: false };
    check(reply, ["250"], refusal);
    return { isConfirmed: true };
  });
}

/** Whether the server that sends knows the mailbox; it fails when it doesn't. */
export function signInToSmtp(settings: PecMailboxSettings): Promise<void> {
  return runSmtpSession(settings, async () => {});
}

interface SmtpSession {
  /** Says a line and gives the answer. */
  ask(line: string): Promise<string>;
  /** Fails when a reply has none of the codes; the reason says what that means. */
  check(reply: string, accepted: string[], reason: string): void;
  take(line: string, accepted: string[], reason: string): Promise<void>;
}

/** Signs in, which only an encrypted connection can carry. */
async function runSmtpSession<Result>(
  { emailAddress, username, password = "", smtpHost, smtpPort }: PecMailboxSettings,
  useSession: (session: SmtpSession) => Promise<Result>,
): Promise<Result> {
  if (/[\r\n]/.test(emailAddress + username + password)) throw new Error("Credenziali PEC non valide.");
  const connection = new MailConnection({ protocol: "smtp", host: smtpHost, port: smtpPort, secure: true });
  const ask = (line: string) => {
    connection.send(line);
    return nextReply(connection);
  };
  const check = (reply: string, accepted: string[], reason: string) => {
    const code = reply.match(/^\d{3}/)?.[0] ?? "errore";
    if (accepted.includes(code)) return;
    throw new Error(`${reason}PEC SMTP ${code}: ${excerpt(reply, 300, base64(password), password)}`);
  };
  const take = async (line: string, accepted: string[], reason: string) => check(await ask(line), accepted, reason);
  try {
    const greeting = await nextReply(connection);
    if (!greeting.startsWith("220")) {
      throw new Error(`${unavailable}PEC SMTP: ${greeting.slice(0, 240)}`);
    }
    await take(`EHLO ${localDomain}`, ["250"], unavailable);
    const login = [
      ["AUTH LOGIN", "334"],
      [base64(username), "334"],
      [base64(password), "235"],
    ] as const;
    for (const [line, accepted] of login) {
      const reply = await ask(line);
      // A server that is short of something says nothing of the password.
      check(reply, [accepted], reply.startsWith("4") ? unavailable : refusedLogin);
    }
    const result = await useSession({ ask, check, take });
    connection.close("QUIT");
    return result;
  } catch (error) {
    connection.destroy();
    throw error;
  }
}

/** A reply is over with a line whose code no hyphen follows. */
async function nextReply(connection: MailConnection): Promise<string> {
  const isComplete = (text: string) => text.endsWith("\n") && /^\d{3}(?: |$)/.test(lines(text).at(-1) ?? "");
  return lines(await connection.answer(isComplete, replyTimeoutMs, "Timeout risposta SMTP PEC.")).join("\n");
}

function lines(text: string): string[] {
  return text.split(/\r?\n/).filter((line) => line.trim());
}

function composeMessage(address: string, { senderName, recipient, subject, body, reference }: MailMessage): string {
  const encodedBody = base64(body.replace(/\r?\n/g, "\r\n")).replace(/.{1,76}/g, "$&\r\n");
  return [
    `From: ${phrase(senderName)} <${address}>`,
    `To: <${recipient}>`,
    `Subject: ${encodedWord(subject)}`,
    `Date: ${new Date().toUTCString()}`,
    `Message-ID: ${reference}`,
    "MIME-Version: 1.0",
    "Content-Type: text/plain; charset=UTF-8",
    "Content-Transfer-Encoding: base64",
    "",
    encodedBody,
    ".",
  ].join("\r\n");
}

/** A name before an address. */
function phrase(name: string): string {
  return /^[\x20-\x7e]*$/.test(name) ? `"${name.replace(/["\\]/g, "\\$&")}"` : encodedWord(name);
}

function encodedWord(text: string): string {
  return `=?UTF-8?B?${base64(text)}?=`;
}

function base64(text: string): string {
  return Buffer.from(text).toString("base64");
}
