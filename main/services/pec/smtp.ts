import { randomUUID } from "node:crypto";
import type { PecMailboxSettings } from "../../../shared/contracts";
import { connectSecurely, excerpt, localDomain, MailConnection, refusedLogin } from "./connection";

const replyTimeoutMs = 16_000;

/** Sends one message from a mailbox. It counts as sent once the server has accepted it. */
export async function sendSmtpMessage(
  settings: PecMailboxSettings,
  recipient: string,
  subject: string,
  body: string,
): Promise<{ reference: string }> {
  const { emailAddress, username, password, smtpHost, smtpPort, smtpSecure } = settings;
  if (!password) {
    throw new Error("Password PEC non disponibile. Salva nuovamente le credenziali della casella e riprova.");
  }
  if (!smtpSecure) {
    throw new Error(
      "L'invio dei solleciti richiede SMTP sicuro. Abilita SMTP sicuro nella configurazione PEC e riprova.",
    );
  }
  if (/[\r\n]/.test(recipient + subject)) throw new Error("Destinatario o oggetto PEC non validi.");
  if (/[\r\n]/.test(emailAddress + username + password)) throw new Error("Credenziali PEC non valide.");

  const reference = `<${randomUUID()}@${localDomain}>`;
  const dialogue: [line: string, accepted: string[]][] = [
    [`EHLO ${localDomain}`, ["250"]],
    ["AUTH LOGIN", ["334"]],
    [base64(username), ["334"]],
    [base64(password), ["235"]],
    [`MAIL FROM:<${emailAddress}>`, ["250"]],
    [`RCPT TO:<${recipient}>`, ["250", "251"]],
    ["DATA", ["354"]],
    [composeMessage(emailAddress, recipient, subject, body, reference), ["250"]],
  ];
  const connection = new MailConnection("smtp", connectSecurely(smtpHost, smtpPort));
  try {
    const greeting = await nextReply(connection);
    if (!greeting.startsWith("220")) throw new Error(`PEC SMTP: ${greeting.slice(0, 240)}`);
    for (const [line, accepted] of dialogue) {
      connection.send(line);
      const reply = await nextReply(connection);
      const code = reply.match(/^\d{3}/)?.[0] ?? "errore";
      if (accepted.includes(code)) continue;
      throw new Error(
        `${code === "535" ? refusedLogin : ""}PEC SMTP ${code}: ${excerpt(reply, 300, base64(password), password)}`,
      );
    }
    connection.close("QUIT");
    return { reference };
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

function composeMessage(from: string, to: string, subject: string, body: string, reference: string): string {
  const encodedBody = base64(body.replace(/\r?\n/g, "\r\n")).replace(/.{1,76}/g, "$&\r\n");
  return [
    `From: <${from}>`,
    `To: <${to}>`,
    `Subject: =?UTF-8?B?${base64(subject)}?=`,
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

function base64(text: string): string {
  return Buffer.from(text).toString("base64");
}
