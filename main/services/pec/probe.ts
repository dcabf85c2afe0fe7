import { connect } from "node:net";
import { failureReason } from "../../failures";
import { connectSecurely, localDomain, MailConnection } from "./connection";
import { isImapGreeting } from "./imap";

const probeTimeoutMs = 7_000;

interface MailEndpoint {
  protocol: "imap" | "smtp";
  host: string;
  port: number;
  /** Encrypted from the first byte. */
  secure: boolean;
}

interface ProbeResult {
  ok: boolean;
  message: string;
}

/** Whether a mail server answers. Only its greeting is read; no credentials are sent. */
export async function testMailEndpoint({ protocol, host, port, secure }: MailEndpoint): Promise<ProbeResult> {
  let connection: MailConnection | undefined;
  try {
    connection = new MailConnection(protocol, secure ? connectSecurely(host, port) : connect({ host, port }));
    const greeting = await connection.answer((text) => text.includes("\n"), probeTimeoutMs, "timeout connessione");
    if (protocol === "imap") {
      connection.close("A1 LOGOUT");
      return { ok: isImapGreeting(greeting), message: "server IMAP raggiunto" };
    }
    if (!greeting.startsWith("220")) throw new Error(`risposta inattesa: ${greeting.slice(0, 80)}`);
    connection.close(`EHLO ${localDomain}`);
    return { ok: true, message: "server SMTP raggiunto" };
  } catch (error) {
    connection?.destroy();
    return { ok: false, message: failureReason(error) };
  }
}
