import { connect, type Socket } from "node:net";
import { failureReason } from "../common/failures";
import { connectSecurely, localDomain } from "./connection";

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
export async function testMailEndpoint(endpoint: MailEndpoint): Promise<ProbeResult> {
  const { protocol, host, port, secure } = endpoint;
  let socket: Socket | undefined;
  try {
    socket = secure ? connectSecurely(host, port) : connect({ host, port });
    const greeting = await firstText(socket);
    return protocol === "imap" ? greetImap(socket, greeting) : greetSmtp(socket, greeting);
  } catch (error) {
    return { ok: false, message: failureReason(error) };
  } finally {
    socket?.destroySoon();
  }
}

function firstText(socket: Socket): Promise<string> {
  return new Promise((resolve, reject) => {
    const timer = setTimeout(() => reject(new Error("timeout connessione")), probeTimeoutMs);
    socket.once("data", (data) => {
      clearTimeout(timer);
      resolve(data.toString());
    });
    socket.on("error", (error) => {
      clearTimeout(timer);
      reject(error);
    });
  });
}

function greetImap(socket: Socket, greeting: string): ProbeResult {
  socket.write("A1 LOGOUT\r\n");
  return { ok: /^\* OK|IMAP/i.test(greeting), message: "server IMAP raggiunto" };
}

function greetSmtp(socket: Socket, greeting: string): ProbeResult {
  if (!greeting.startsWith("220")) return { ok: false, message: `risposta inattesa: ${greeting.slice(0, 80)}` };
  socket.write(`EHLO ${localDomain}\r\n`);
  return { ok: true, message: "server SMTP raggiunto" };
}
