/*
 * Tries out a mailbox's IMAP or SMTP server and turns what happens into a flag and a message, so a
 * failed attempt comes back as a result instead of an exception. With a stored password it
 * performs a real sign-in; without one it opens a connection, reads the greeting and leaves.
 */
import type { PecMailboxSettings } from "../../../shared/contracts";
import { failureReason } from "../../failures";
import { localDomain, MailConnection } from "./connection";
import type { MailServer } from "./faults";
import { isImapGreeting, signInToImap } from "./imap";
import { signInToSmtp } from "./smtp";

const probeTimeoutMs = 7_000;

interface ProbeResult {
  ok: boolean;
  message: string;
}

/** Whether a mailbox can be used on one of its servers; without its password, whether the server answers. */
export async function testMailServer(
  protocol: MailServer["protocol"],
  mailbox: PecMailboxSettings,
): Promise<ProbeResult> {
  const { imapHost, imapPort, imapSecure, smtpHost, smtpPort, smtpSecure } = mailbox;
  const server =
    protocol === "imap"
      ? { protocol, host: imapHost, port: imapPort, secure: imapSecure }
      : { protocol, host: smtpHost, port: smtpPort, secure: smtpSecure };
  // This comes before the encryption check: with no password to send, an unencrypted server can
  // still be probed.
  if (!mailbox.password) return testMailEndpoint(server);
  const name = protocol.toUpperCase();
  if (!server.secure) {
    return { ok: false, message: `attiva ${name} sicuro: la password viaggia solo su una connessione cifrata.` };
  }
  try {
    await (protocol === "imap" ? signInToImap : signInToSmtp)(mailbox);
    return { ok: true, message: `accesso ${name} riuscito` };
  } catch (error) {
    return { ok: false, message: failureReason(error) };
  }
}

/** Whether a mail server answers. Only its greeting is read; no credentials are sent. */
export async function testMailEndpoint(server: MailServer): Promise<ProbeResult> {
  let connection: MailConnection | undefined;
  try {
    connection = new MailConnection(server);
    // The wait ends at the first line break, or after seven seconds.
    const greeting = await connection.answer((text) => text.includes("\n"), probeTimeoutMs, "timeout connessione.");
    if (server.protocol === "imap") {
      connection.close("A1 LOGOUT");
      return { ok: isImapGreeting(greeting), message: "server IMAP raggiunto" };
    }
    // SMTP announces a ready server with 220. A greeting such as "554 ..." becomes a failure that
    // quotes at most 80 characters of it.
    if (!greeting.startsWith("220")) throw new Error(`risposta inattesa: ${greeting.slice(0, 80)}`);
    connection.close(`EHLO ${localDomain}`);
    return { ok: true, message: "server SMTP raggiunto" };
  } catch (error) {
    connection?.destroy();
    return { ok: false, message: failureReason(error) };
  }
}
