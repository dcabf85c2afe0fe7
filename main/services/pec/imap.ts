import type { PecMailboxSettings } from "../../../shared/contracts";
import { connectSecurely, excerpt, MailConnection, refusedLogin } from "./connection";
import { type FetchedPecHeader, parseAttachmentNames, parseFetchedPecHeaders } from "./headers";

const greetingTimeoutMs = 9_000;
const responseTimeoutMs = 16_000;
const newestMessages = 25;

interface ImapSession {
  /** Runs a command and gives all that the server answers to it. */
  command(text: string): Promise<string>;
}

/** The headers of the newest messages in the inbox, with the names of what is attached. None is marked as read. */
export async function fetchRecentPecHeaders(settings: PecMailboxSettings): Promise<FetchedPecHeader[]> {
  const { username, password = "" } = settings;
  const login = `LOGIN ${escapeImapQuoted(username)} ${escapeImapQuoted(password)}`;
  return runImapSession(settings, async ({ command }) => {
    await command(login);
    await command("SELECT INBOX");
    const ids = parseImapSearchIds(await command("UID SEARCH ALL")).slice(-newestMessages);
    if (!ids.length) return [];
    const fields = "BODY.PEEK[HEADER.FIELDS (SUBJECT FROM TO DATE)]";
    const headers = parseFetchedPecHeaders(await command(`UID FETCH ${ids.join(",")} (UID ${fields})`));
    // A server that can't tell has given the messages all the same.
    const structures = await command(`UID FETCH ${ids.join(",")} (UID BODYSTRUCTURE)`).catch(() => "");
    const names = parseAttachmentNames(structures);
    return headers.map((header) => ({
      ...header,
      attachmentNames: names.get(header.messageUid) ?? header.attachmentNames,
    }));
  });
}

async function runImapSession<Result>(
  { imapHost, imapPort, password = "" }: PecMailboxSettings,
  useSession: (session: ImapSession) => Promise<Result>,
): Promise<Result> {
  const connection = new MailConnection("imap", connectSecurely(imapHost, imapPort));
  let commands = 0;
  const command = async (text: string) => {
    const tag = `TLR${String(++commands).padStart(3, "0")}`;
    const completion = new RegExp(`^${tag} (OK|NO|BAD)\\b.*\\r?\\n`, "im");
    const answer = connection.answer(
      (received) => completion.test(received),
      responseTimeoutMs,
      "Timeout risposta PEC IMAP.",
    );
    connection.send(`${tag} ${text}`);
    const response = await answer;
    const outcome = response.match(completion)?.[1]?.toUpperCase();
    if (outcome === "OK") return response;
    const reason = outcome === "NO" && text.startsWith("LOGIN") ? refusedLogin : "";
    throw new Error(`${reason}PEC IMAP ${outcome}: ${excerpt(response, 240, escapeImapQuoted(password), password)}`);
  };
  try {
    await connection.answer(isImapGreeting, greetingTimeoutMs, "Timeout greeting PEC IMAP.");
    const result = await useSession({ command });
    connection.close("ZZ99 LOGOUT");
    return result;
  } catch (error) {
    connection.destroy();
    throw error;
  }
}

export function isImapGreeting(text: string): boolean {
  return /^\* OK|IMAP/i.test(text);
}

/** A text as the server takes it within quotes, where a line break would begin a command of its own. */
export function escapeImapQuoted(text: string): string {
  if (/[\r\n\0]/.test(text)) throw new Error("Credenziali PEC non valide.");
  return `"${text.replace(/["\\]/g, "\\$&")}"`;
}

/** The ids that stand on the line of a search, in the server's order. */
export function parseImapSearchIds(response: string): string[] {
  const [, ids = ""] = response.match(/^\* SEARCH\b(.*)/im) ?? [];
  return ids.match(/\d+/g) ?? [];
}
