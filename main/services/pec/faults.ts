/*
 * Turns a failed or silent connection to a mail server into an Italian sentence that says what to
 * check. The protocol picks the settings field to name and the port to suggest, while the error's
 * code picks the sentence. Codes without a case of their own end in a general sentence that
 * carries the failure's reason.
 */
import { failureReason } from "../../failures";

/** A server of a mailbox, where it is reached. */
export interface MailServer {
  protocol: "imap" | "smtp";
  host: string;
  port: number;
  /** Encrypted from the first byte. */
  secure: boolean;
}

// What is wrong with a connection, in words that say what to change in the mailbox.

const servers = {
  imap: { field: "server ricezione", port: 993 },
  smtp: { field: "server invio", port: 465 },
};

const untrusted = [
  "DEPTH_ZERO_SELF_SIGNED_CERT",
  "SELF_SIGNED_CERT_IN_CHAIN",
  "UNABLE_TO_VERIFY_LEAF_SIGNATURE",
  "UNABLE_TO_GET_ISSUER_CERT",
  "UNABLE_TO_GET_ISSUER_CERT_LOCALLY",
];

interface SocketFailure extends Error {
  code?: string;
  /** The certificate that holds for other names. */
  cert?: { subjectaltname?: string };
}

export function connectionFault(failure: SocketFailure, { protocol, host, port }: MailServer): string {
  const { code = "", cert, message } = failure;
  const { field, port: securePort } = servers[protocol];
  if (code === "ERR_TLS_CERT_ALTNAME_INVALID") {
    // "DNS:uno, DNS:due" becomes "uno, due", cut at 120 characters. With `||` an empty list falls
    // back to "un altro nome" as well as a missing one.
    const names = cert?.subjectaltname?.replace(/\b(?:DNS|IP Address):/g, "").slice(0, 120) || "un altro nome";
    return `Il certificato del server di posta ${host} vale per ${names}: scrivi quel nome come ${field}.`;
  }
  if (untrusted.includes(code)) {
    return `Il certificato del server di posta ${host} non viene da un'autorita riconosciuta (${message}): controlla il nome del ${field}. Se un antivirus controlla la posta, escludi questo server.`;
  }
  if (code === "CERT_HAS_EXPIRED" || code === "CERT_NOT_YET_VALID") {
    return `Il certificato del server di posta ${host} non e valido oggi: controlla la data di questo computer; se e giusta, avvisa il provider.`;
  }
  // Matched by prefix, because the detail follows it, as in ERR_SSL_WRONG_VERSION_NUMBER.
  if (/^(?:ERR_SSL|EPROTO)/.test(code)) {
    return `Il server di posta ${host} non cifra dall'inizio sulla porta ${port} (STARTTLS): usa la porta ${securePort}.`;
  }
  return `Server di posta ${host}:${port}: ${failureReason(failure)}. Controlla nome e porta del ${field}, e la connessione a Internet.`;
}

export function silence({ protocol, host, port, secure }: MailServer): string {
  const { field } = servers[protocol];
  // A server that expects TLS waits for the client to begin it, so over a plain connection both
  // sides can stay silent.
  const encryption = secure ? "" : ` Se vuole una connessione cifrata, attiva ${protocol.toUpperCase()} sicuro.`;
  return `Il server di posta ${host}:${port} non risponde: controlla nome e porta del ${field}.${encryption}`;
}
