/*
 * Runs the mail client against servers started on this machine: sending by SMTP, reading headers
 * by IMAP and probing an endpoint. A test tells its server how to greet or which command to
 * refuse, then checks the client's result or message and often the lines the server received. Much
 * of it concerns what may be said after a failure: whether a message may have arrived, and that no
 * password appears in the text.
 */
import { type AddressInfo, createServer } from "node:net";
import { describe, expect, it, vi } from "vitest";
import type { MailServer } from "../../../main/services/pec/faults";
import { escapeImapQuoted, fetchRecentPecHeaders } from "../../../main/services/pec/imap";
import { testMailEndpoint } from "../../../main/services/pec/probe";
import { newReference, sendSmtpMessage } from "../../../main/services/pec/smtp";
import type { PecMailboxSettings } from "../../../shared/contracts";
import { defaultPecSettings } from "../../../shared/pec";
import { startImapServer, startSmtpServer, useMailServers } from "../../support/mail-servers";

/**
 * The quote, the backslash and the accented letter all need care on their way into a login
 * command.
 */
const credentials = { username: "ditta@pec.it", password: 'Pà"ss\\w' };

useMailServers();

const mailbox = (parts: Partial<PecMailboxSettings>): PecMailboxSettings => ({
  ...defaultPecSettings("alfa", "ditta@pec.it"),
  ...credentials,
  imapHost: "localhost",
  smtpHost: "localhost",
  ...parts,
});

describe("sending", () => {
  // The body has a bare line feed and a long line, so that line ends and wrapping are both put to
  // work.
  const message = {
    senderName: "Rossi S.r.l.",
    recipient: "cliente@pec.it",
    subject: "Fattura è scaduta",
    body: `Città\n${"lungo ".repeat(30)}`,
    reference: newReference(),
  };
  const send = (settings: Partial<PecMailboxSettings>) => sendSmtpMessage(mailbox(settings), message);

  it("hands a message over", async () => {
    const server = await startSmtpServer(credentials);
    expect(await send({ smtpPort: server.port })).toEqual({ isConfirmed: true });
    // The first empty line parts the headers from the body.
    const [head, body] = server.messages[0]!.split("\r\n\r\n");
    expect(head!.split("\r\n")).toEqual([
      'From: "Rossi S.r.l." <ditta@pec.it>',
      "To: <cliente@pec.it>",
      `Subject: =?UTF-8?B?${Buffer.from("Fattura è scaduta").toString("base64")}?=`,
      expect.stringMatching(/^Date: \w{3}, \d\d \w{3} \d{4} \d\d:\d\d:\d\d GMT$/),
      `Message-ID: ${message.reference}`,
      "MIME-Version: 1.0",
      "Content-Type: text/plain; charset=UTF-8",
      "Content-Transfer-Encoding: base64",
    ]);
    expect(Buffer.from(body!, "base64").toString()).toBe(`Città\r\n${"lungo ".repeat(30)}`);
    // The body is 188 bytes long with its line end made "\r\n", which gives 252 base64 characters:
    // three lines of 76 and one of 24.
    expect(Math.max(...body!.split("\r\n").map((line) => line.length))).toBe(76);
  });

  it("takes the server's word for it once the message is accepted", async () => {
    // By the time QUIT is refused, the message has been accepted. Reporting a failure here would
    // invite sending it twice.
    const server = await startSmtpServer({ ...credentials, refusals: { QUIT: "500 no\r\n" } });
    await expect(send({ smtpPort: server.port })).resolves.toEqual({ isConfirmed: true });
  });

  it("doesn't know what became of a message when the line is cut behind it", async () => {
    // The line is cut after the message has gone out but before the reply to it. The client can
    // neither confirm nor deny delivery, so it resolves with `isConfirmed: false` instead of
    // throwing; the server did get the message.
    const server = await startSmtpServer({ ...credentials, refusals: { ".": null } });
    expect(await send({ smtpPort: server.port })).toEqual({ isConfirmed: false });
    expect(server.messages).toHaveLength(1);
  });

  // The lines of a longer reply are joined by spaces behind the code. In the last case the server
  // repeats the password and an encoded text, and both have to come out as "***".
  it.each([
    [
      "an unknown recipient",
      { RCPT: "550-5.1.1 casella\r\n550 inesistente\r\n" },
      "PEC SMTP 550: 550-5.1.1 casella 550 inesistente",
    ],
    ["a refused message", { ".": "554 5.7.1 rifiutato\r\n" }, "PEC SMTP 554: 554 5.7.1 rifiutato"],
    [
      "a server that knows nobody just now",
      { AUTH: "454 4.7.0 riprova\r\n" },
      /^Il server di posta non accetta collegamenti\. PEC SMTP 454: 454 4\.7\.0 riprova/,
    ],
    ["no password", { MAIL: `503 ${credentials.password} UMOgInNzXHc=\r\n` }, "PEC SMTP 503: 503 *** ***"],
  ])("reports %s", async (_, refusals, message) => {
    const server = await startSmtpServer({ ...credentials, refusals });
    await expect(send({ smtpPort: server.port })).rejects.toThrow(message);
  });

  it("notices at once that the server has hung up, or never comes to an end", async () => {
    const started = performance.now();
    const gone = await startSmtpServer({ ...credentials, refusals: { RCPT: null } });
    await expect(send({ smtpPort: gone.port })).rejects.toThrow("il server ha chiuso la connessione");
    // Far less than waiting for a timeout would take, so the closed connection itself must have
    // ended the attempt.
    expect(performance.now() - started).toBeLessThan(5000);
    // About four million characters without a line end. The client has to stop collecting at some
    // limit, or such a server could fill its memory.
    const talkative = await startSmtpServer({ ...credentials, greeting: "220-ciao ".repeat(450_000) });
    await expect(send({ smtpPort: talkative.port })).rejects.toThrow("risposta del server troppo lunga");
  });

  it("gives no credentials to a server that does not want to talk or can't be trusted", async () => {
    const busy = await startSmtpServer({ ...credentials, greeting: "421 occupato\r\n" });
    await expect(send({ smtpPort: busy.port })).rejects.toThrow("PEC SMTP: 421 occupato");
    // Takes back the mocks, and with them the acceptance of the test servers' certificate, so the
    // next connection meets an ordinary self-signed one.
    vi.restoreAllMocks();
    const unknown = await startSmtpServer(credentials);
    await expect(send({ smtpPort: unknown.port })).rejects.toThrow("self-signed certificate");
    // Neither server received a single line, so the login can't have been among what was sent.
    expect([...busy.lines, ...unknown.lines]).toEqual([]);
  });

  // No server is started, so each refusal has to come from checking the settings and the message.
  // The last recipient contains a line break that would smuggle a second RCPT command into the
  // conversation.
  it.each([
    [{ password: "" }, "cliente@pec.it", "Password PEC non disponibile."],
    [{ smtpSecure: false }, "cliente@pec.it", "L'invio dei solleciti richiede SMTP sicuro."],
    [{}, "cliente@pec.it>\r\nRCPT TO:<altro@pec.it", "Destinatario o oggetto PEC non validi."],
  ])("refuses before it connects: %j to %j", async (settings, recipient, refusal) => {
    await expect(sendSmtpMessage(mailbox(settings), { ...message, recipient })).rejects.toThrow(refusal);
  });
});

describe("reading the inbox", () => {
  const read = (imapPort: number, settings: Partial<PecMailboxSettings> = {}) =>
    fetchRecentPecHeaders(mailbox({ imapPort, ...settings }));

  it("gives the headers of the newest 25 messages", async () => {
    const messages = Array.from({ length: 30 }, (_, index) => `Subject: Messaggio ${index + 1}`);
    // The subject has two encoded words on separate lines. The break between them belongs to the
    // folding and vanishes, while the spaces inside them count, so the result reads "fattura è
    // arrivata".
    messages[29] = [
      "Date: Mon, 05 Jan 2026 10:00:00 +0100",
      "From: =?UTF-8?Q?Posta_Certificata?= <posta-certificata@pec.it>",
      "To: ditta@pec.it, studio@pec.it",
      "Subject: CONSEGNA: fattura=?UTF-8?B?IMOo?=\r\n =?UTF-8?Q?_arrivata?= IT01_1.xml",
    ].join("\r\n");
    const server = await startImapServer({ ...credentials, messages });
    const headers = await read(server.port);
    expect(headers).toHaveLength(25);
    // The test server's UIDs are ten times the position. Of 30 messages the newest 25 start at the
    // sixth, hence UID 60, and end at UID 300.
    expect(headers[0]).toMatchObject({ messageUid: "60", subject: "Messaggio 6", attachmentNames: [] });
    expect(headers[24]).toEqual({
      messageUid: "300",
      subject: "CONSEGNA: fattura è arrivata IT01_1.xml",
      from: "Posta Certificata <posta-certificata@pec.it>",
      to: ["ditta@pec.it", "studio@pec.it"],
      receivedAt: "2026-01-05T09:00:00.000Z",
      arrivedAt: "2026-01-05T09:00:00.000Z",
      attachmentNames: ["allegato.xml"],
      bodyPreview: "CONSEGNA: fattura è arrivata IT01_1.xml",
    });
    // The client doesn't wait for the server to get its LOGOUT, so the line may arrive after the
    // headers were returned.
    await vi.waitFor(() => expect(server.lines.at(-1)).toBe("ZZ99 LOGOUT"));
  });

  it("finds what is wanted among all that has come since a day, and nothing else of it", async () => {
    // The Date header lies far in the future and differs from the arrival, which shows that the
    // search goes by the day of arrival and not by what the sender wrote.
    const dated = (day: number, subject: string) =>
      `Date: Thu, 01 Jan 2099 10:00:00 +0100\r\nArrived: ${day} Mar 2026 10:00:00 +0100\r\nSubject: ${subject}`;
    const newer = Array.from({ length: 700 }, (_, index) => dated(12, `Offerta ${index}`));
    // The first message matches the filter but came before the day asked for. The third has a
    // subject that looks like part of a server's reply and must not be taken for a UID.
    const messages = [dated(1, "Ricevuta vecchia"), dated(10, "Ricevuta"), dated(10, "UID 9 ricevuta"), ...newer];
    const server = await startImapServer({ ...credentials, messages });
    const headers = await fetchRecentPecHeaders(mailbox({ imapPort: server.port }), "2026-03-09", ({ subject }) =>
      /ricevuta/i.test(subject),
    );
    // The two matches, which lie 700 messages back, and the newest 25, which come along without
    // matching.
    expect(headers).toHaveLength(27);
    expect(headers.slice(0, 2)).toMatchObject([
      { messageUid: "20", subject: "Ricevuta", arrivedAt: "2026-03-10T09:00:00.000Z" },
      { messageUid: "30", subject: "UID 9 ricevuta" },
    ]);
  });

  it("asks for nothing more when the inbox is empty", async () => {
    const server = await startImapServer({ ...credentials, messages: [] });
    expect(await read(server.port)).toEqual([]);
    expect(server.lines.filter((line) => line.includes("FETCH"))).toEqual([]);
  });

  it("reports a refusal, but not the password that it repeats", async () => {
    // The server's refusal repeats the whole login. The user name may stay in the report; the
    // password, escaped quote included, may not.
    const server = await startImapServer({ ...credentials, messages: [] });
    await expect(read(server.port, { password: 'al"tra' })).rejects.toThrow(
      /^Il server di posta non accetta utente o password della casella\. PEC IMAP NO: TLR001 NO \[AUTHENTICATIONFAILED\] LOGIN "ditta@pec\.it" \*\*\* $/,
    );
  });

  it.each(["utf8", "latin1"] as const)("reads letters that come as they are, in %s", async (encoding) => {
    const server = await startImapServer({ ...credentials, messages: ["Subject: Città"], encoding });
    expect(await read(server.port)).toMatchObject([{ subject: "Città" }]);
  });

  it("gives up on a server that does not greet", async () => {
    const server = await startImapServer({ ...credentials, messages: [], greeting: "* BYE chiuso\r\n" });
    // Just the timers are faked, so the connection itself goes on as usual while the wait for a
    // greeting is cut short.
    vi.useFakeTimers({ toFake: ["setTimeout", "clearTimeout"] });
    try {
      // The expectation is attached before the clock moves, so the rejection finds a handler when
      // it comes.
      const reading = expect(read(server.port)).rejects.toThrow("Timeout greeting PEC IMAP.");
      await vi.advanceTimersByTimeAsync(9000);
      await reading;
    } finally {
      // Restored even after a failure, or the tests that follow would wait on a clock that stands
      // still.
      vi.useRealTimers();
    }
  });

  it("refuses credentials that would begin a command of their own", () => {
    expect(escapeImapQuoted('a"b\\c')).toBe('"a\\"b\\\\c"');
    // A line break would end the login command and let the rest run as the next one. No escape
    // exists for these characters in a quoted string, so they are refused.
    for (const text of ["a\r\nTLR002 DELETE INBOX", "a\nb", "a\0"]) expect(() => escapeImapQuoted(text)).toThrow();
  });
});

describe("probing", () => {
  it.each([
    ["smtp", "220 pronto\r\n", { ok: true, message: "server SMTP raggiunto" }],
    ["smtp", "554 chiuso\r\n", { ok: false, message: "risposta inattesa: 554 chiuso\r\n" }],
    ["imap", "* OK pronto\r\n", { ok: true, message: "server IMAP raggiunto" }],
    ["imap", "* BYE chiuso\r\n", { ok: false, message: "server IMAP raggiunto" }],
  ] as const)("judges an %s server by its greeting %j", async (protocol, greeting, result) => {
    // The SMTP test server does for both protocols, since a probe judges nothing but the greeting.
    const server = await startSmtpServer({ ...credentials, greeting });
    expect(await testMailEndpoint({ protocol, host: "localhost", port: server.port, secure: true })).toEqual(result);
  });

  it("tells what to change where a server can't be reached", async (context) => {
    const server = await startSmtpServer(credentials);
    // Greets without encryption, which a client that starts with TLS can't understand. The client
    // then drops the line, and without the handler the resulting socket error would end the
    // process.
    const plain = createServer((socket) => socket.on("error", () => {}).end("220 pronto\r\n"));
    // Port 0 lets the system choose a free port, which is read back below.
    await new Promise<void>((resolve) => plain.listen(0, "localhost", resolve));
    context.onTestFinished(() => void plain.close());
    const { port } = plain.address() as AddressInfo;
    // Each case changes one thing about the endpoint: a port where nothing listens, a number
    // beyond the range of ports, a server without encryption, and an address the certificate
    // doesn't name. The messages have to tell the user what to change in the settings.
    const cases: [Partial<MailServer>, RegExp][] = [
      [{ port: 1 }, /^Server di posta localhost:1: connessione rifiutata .*Controlla nome e porta del server invio/],
      [{ port: 99999 }, /99999/],
      [{ port }, /non cifra dall'inizio sulla porta \d+ \(STARTTLS\): usa la porta 465\.$/],
      [
        { port: server.port, host: "127.0.0.1" },
        /^Il certificato del server di posta 127\.0\.0\.1 vale per localhost: scrivi quel nome come server invio\.$/,
      ],
    ];
    for (const [parts, message] of cases) {
      const endpoint = { protocol: "smtp", host: "localhost", port: 465, secure: true, ...parts } as const;
      expect(await testMailEndpoint(endpoint)).toEqual({ ok: false, message: expect.stringMatching(message) });
    }
  });
});
