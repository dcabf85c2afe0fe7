import type { PecMailboxSettings } from "../../../shared/contracts";
import { excerpt, MailConnection, refusedLogin } from "./connection";
import { type FetchedPecHeader, parseAttachmentNames, parseFetchedPecHeaders } from "./headers";

const greetingTimeoutMs = 9_000;
const responseTimeoutMs = 16_000;
const newestMessages = 25;
/** Headers asked for at once: far below what one answer may hold. */
const headersAtOnce = 500;

interface ImapSession {
  /** Runs a command and gives all that the server answers to it. */
  command(text: string): Promise<string>;
}

/**
 * The headers of the newest messages in the inbox, with the names of what is attached, and of the messages before them
 * that have come since a day and that the caller wants. None is marked as read.
 */
export async function fetchRecentPecHeaders(
  settings: PecMailboxSettings,
  since?: string,
  isWanted: (header: FetchedPecHeader) => boolean = () => false,
): Promise<FetchedPecHeader[]> {
  return runImapSession(settings, async ({ command }) => {
    await command("SELECT INBOX");
    const newest = parseImapSearchIds(await command("UID SEARCH ALL")).slice(-newestMessages);
    if (!newest.length) return [];
    const recent = since ? parseImapSearchIds(await command(`UID SEARCH SINCE ${imapDate(since)}`)) : [];
    const earlier = await fetchHeaders(
      command,
      recent.filter((id) => !newest.includes(id)),
    );
    const headers = [...earlier.filter(isWanted), ...(await fetchHeaders(command, newest))];
    const names = await fetchAttachmentNames(
      command,
      headers.map(({ messageUid }) => messageUid),
    );
    return headers.map((header) => ({
      ...header,
      attachmentNames: names.get(header.messageUid) ?? header.attachmentNames,
    }));
  });
}

async function fetchHeaders(command: ImapSession["command"], ids: string[]): Promise<FetchedPecHeader[]> {
  const fields = "BODY.PEEK[HEADER.FIELDS (SUBJECT FROM TO DATE X-TRASPORTO X-RIFERIMENTO-MESSAGE-ID)]";
  const headers: FetchedPecHeader[] = [];
  for (const some of inPortions(ids)) {
    headers.push(...parseFetchedPecHeaders(await command(`UID FETCH ${some} (UID INTERNALDATE ${fields})`)));
  }
  return headers;
}

async function fetchAttachmentNames(command: ImapSession["command"], ids: string[]): Promise<Map<string, string[]>> {
  const names = new Map<string, string[]>();
  for (const some of inPortions(ids)) {
    // A server that can't tell has given the messages all the same.
    const structures = await command(`UID FETCH ${some} (UID BODYSTRUCTURE)`).catch(() => "");
    for (const [uid, files] of parseAttachmentNames(structures)) names.set(uid, files);
  }
  return names;
}

function inPortions(ids: string[]): string[] {
  const count = Math.ceil(ids.length / headersAtOnce);
  return Array.from({ length: count }, (_, index) =>
    ids.slice(index * headersAtOnce, (index + 1) * headersAtOnce).join(","),
  );
}

/** "2026-12-05" as "5-Dec-2026". */
function imapDate(date: string): string {
  const [, day, month, year] = new Date(date).toUTCString().split(" ");
  return `${Number(day)}-${month}-${year}`;
}

/** Whether the server that receives knows the mailbox; it fails when it doesn't. */
export function signInToImap(settings: PecMailboxSettings): Promise<void> {
  return runImapSession(settings, async () => {});
}

/** Signs in, which only an encrypted connection can carry. */
async function runImapSession<Result>(
  { imapHost, imapPort, username, password = "" }: PecMailboxSettings,
  useSession: (session: ImapSession) => Promise<Result>,
): Promise<Result> {
  const login = `LOGIN ${escapeImapQuoted(username)} ${escapeImapQuoted(password)}`;
  const connection = new MailConnection({ protocol: "imap", host: imapHost, port: imapPort, secure: true });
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
    const reason = text === login ? refusedLogin : "Il server di posta non consegna i messaggi della casella. ";
    throw new Error(`${reason}PEC IMAP ${outcome}: ${excerpt(response, 240, escapeImapQuoted(password), password)}`);
  };
  try {
    await connection.answer(isImapGreeting, greetingTimeoutMs, "Timeout greeting PEC IMAP.");
    await command(login);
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
