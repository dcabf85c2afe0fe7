/*
 * Drives payment reminders through an application that holds an invoice, a customer and recorded
 * payments, and checks both the answer and what the archive then stores. The drafting tests settle
 * amount, text, recipient and refusals. The sending tests add local SMTP and IMAP servers: a
 * reminder leaves under a Message-ID, and a receipt that quotes this ID comes back through a
 * mailbox sync and moves the reminder's status. Each test builds its own application, so one
 * test's data can't reach another.
 */
import { describe, expect, it, vi } from "vitest";
import type { AccountingMovement, Commands, Counterparty, PaymentReminder, Snapshot } from "../../../shared/contracts";
import { defaultPecSettings, isCriticalPecMessage } from "../../../shared/pec";
import { invoice } from "../../support/books";
import { startImapServer, startSmtpServer, useMailServers } from "../../support/mail-servers";
import { application } from "../../support/requests";

const companyId = "company-initial";
const customer = { id: "rossi", companyId, denominazione: "Rossi Spa", pec: "Rossi@PEC.it", email: "" } as Counterparty;

/**
 * Without an instalment id the payment counts against the invoice as a whole. The id is made from
 * the amount, so two payments in one test need different amounts.
 */
const collected = (amount: number, installmentId?: string) =>
  ({
    id: `m${amount}`,
    companyId,
    invoiceId: "f1",
    installmentId,
    cause: "INCASSO_FATTURA",
    lines: [{ accountCode: "100.001", debit: amount, credit: 0 }],
  }) as AccountingMovement;

/**
 * `parts` replaces whole collections: passing `invoices` drops both default invoices. The two
 * instalments make up the 1,220 euro that the tests reckon with.
 */
const office = (parts: Partial<Snapshot> = {}) =>
  application({
    customers: [customer],
    invoices: [
      invoice({
        companyId,
        installments: [
          { id: "f1-rata-1", dueDate: "2026-04-10", amount: 610 },
          { id: "f1-rata-2", dueDate: "2026-05-10", amount: 610 },
        ],
      }),
      invoice({ id: "acquisto", companyId, cycle: "passiva" }),
    ],
    ...parts,
  });

const request = (parts: Partial<Commands["reminder.create"]["payload"]> = {}) => ({
  invoiceId: "f1",
  channel: "pec" as const,
  ...parts,
});

// Payments of 600 and 610 leave 1,220 - 1,210 = 10 euro. What is open on the whole invoice caps
// the 610 of the chosen instalment.
it("asks for what is open of an instalment", async () => {
  // The second instalment looks untouched, but the invoice as a whole has only 10 euro left.
  const app = office({ movements: [collected(600, "f1-rata-1"), collected(610)] });
  const reminder = await app.command("admin", "reminder.create", request({ installmentId: "f1-rata-2", subject: " " }));
  expect(reminder).toMatchObject({
    status: "bozza",
    recipient: "rossi@pec.it",
    subject: "Promemoria pagamento fattura 1/2026",
    actorName: "Utente admin",
  });
  expect(reminder.body.split("\n")).toEqual([
    "Gentile Rossi Spa,",
    "",
    "dai dati Telvara risulta ancora aperto l'importo di 10,00\u00a0€ relativo alla fattura 1/2026, con scadenza 10/5/2026.",
    "Se il pagamento e gia stato eseguito, ti chiediamo di ignorare questo promemoria e di inviarci la relativa evidenza.",
    "",
    "Cordiali saluti",
    "Azienda iniziale S.r.l.",
  ]);
  expect(await app.ask("admin", "reminders.list")).toEqual([reminder]);
});

it.each<[Partial<Commands["reminder.create"]["payload"]>, Partial<Snapshot>, string]>([
  [{ invoiceId: "acquisto" }, {}, "solo per una fattura attiva"],
  [{}, { customers: [] }, "Cliente della fattura non trovato."],
  [{ installmentId: "altra" }, {}, "Rata selezionata non trovata."],
  [{}, { movements: [collected(1219.99)] }, "risulta gia incassata"],
  [{ channel: "email" }, {}, "Inserisci un indirizzo email valido"],
  [{ recipient: "rossi@pec" }, {}, "Inserisci un indirizzo PEC valido"],
])("refuses %j", async (parts, data, refusal) => {
  const app = office(data);
  await expect(app.command("admin", "reminder.create", request(parts))).rejects.toThrow(refusal);
  // A refused request must not leave a draft behind.
  expect(app.data.paymentReminders).toEqual([]);
});

describe("sending", () => {
  useMailServers();

  const mailbox = {
    ...defaultPecSettings(companyId, "ditta@pec.it"),
    enabled: true,
    username: "ditta",
    password: "segreta",
    smtpHost: "localhost",
  };

  it("goes out by certified mail", async () => {
    const server = await startSmtpServer({ username: "ditta", password: "segreta" });
    const app = office({ pecMailboxSettings: [{ ...mailbox, smtpPort: server.port }] });
    const reminder = await app.command("admin", "reminder.create", request({ body: "Città", sendNow: true }));
    expect(reminder.status).toBe("inviato");
    expect(server.messages).toEqual([expect.stringContaining(`Message-ID: ${reminder.providerReference}\r\n`)]);
    expect(server.messages[0]).toContain(Buffer.from("Città").toString("base64"));
  });

  it("names the company, and asks for what is open when it leaves", async () => {
    const server = await startSmtpServer({ username: "ditta", password: "segreta" });
    // 1,220 less the 1,000 collected leaves the 220 expected in the body.
    const app = office({ pecMailboxSettings: [{ ...mailbox, smtpPort: server.port }], movements: [collected(1000)] });
    await app.command("admin", "reminder.create", request({ sendNow: true }));
    const [head, body] = server.messages[0]!.split("\r\n\r\n");
    expect(head).toContain('From: "Azienda iniziale S.r.l." <ditta@pec.it>');
    expect(Buffer.from(body!, "base64").toString()).toContain("l'importo di 220,00");
  });

  /** An office whose mailbox also receives, and what its provider says of a reminder. */
  async function correspondence(refusals: Record<string, string | null> = {}) {
    const credentials = { username: "ditta", password: "segreta" };
    const smtp = await startSmtpServer({ ...credentials, refusals });
    // The IMAP server is started with this very array, so a receipt that `answer` pushes later is
    // there for the next sync.
    const messages: string[] = [];
    const imap = await startImapServer({ ...credentials, messages });
    const servers = { smtpPort: smtp.port, imapHost: "localhost", imapPort: imap.port, passwordStored: true };
    const delivered = invoice({ companyId, state: "consegnata", sdiState: "consegnata" });
    const app = office({ invoices: [delivered], pecMailboxSettings: [{ ...mailbox, ...servers }] });
    return {
      ...{ app, smtp },
      send: () => app.command("admin", "reminder.create", request({ sendNow: true })),
      // Plays the provider: puts a receipt made of headers alone in the mailbox, tied to the
      // reminder by its reference, then syncs.
      answer: async (said: string, { subject, providerReference }: PaymentReminder) => {
        messages.push(
          [
            `Date: ${new Date().toUTCString()}`,
            "From: posta-certificata@pec.gestore.it",
            `Subject: ${said}: ${subject}`,
            `X-Riferimento-Message-ID: ${providerReference}`,
          ].join("\r\n"),
        );
        await app.command("admin", "pec.syncMessages", { companyId });
      },
    };
  }

  it("is uncertain when the line is cut behind the message, until the provider's receipt tells", async () => {
    // The null cuts the line at the final dot, when the server already holds the message. The
    // sender can't tell whether it was taken, and sending again could deliver it twice.
    const { app, smtp, send, answer } = await correspondence({ ".": null });
    const reminder = await send();
    expect(reminder).toMatchObject({
      status: "incerto",
      errorMessage: expect.stringContaining("Prima di rispedire la PEC"),
    });
    expect(smtp.messages).toHaveLength(1);
    await answer("ACCETTAZIONE", reminder);
    expect(app.data.paymentReminders).toMatchObject([{ status: "inviato", sentAt: expect.any(String) }]);
  });

  it.each(["AVVISO DI MANCATA CONSEGNA", "AVVISO DI NON ACCETTAZIONE"])(
    "asks for attention after an %s, until the next one has left",
    async (said) => {
      const { app, send, answer } = await correspondence();
      await answer(said, await send());
      expect(app.data.paymentReminders).toMatchObject([{ status: "errore" }]);
      expect(app.data.pecMessages).toMatchObject([{ status: "attenzione", linkedInvoiceId: "f1" }]);
      // Once the second reminder is accepted, the earlier failure notice for the same invoice no
      // longer counts as critical.
      await answer("ACCETTAZIONE", await send());
      expect(app.data.pecMessages.filter(isCriticalPecMessage)).toEqual([]);
    },
  );

  it("isn't done when it failed: what went wrong before stays open, and whoever asks is told", async () => {
    const { app, send, answer } = await correspondence();
    for (const _time of [1, 2]) await answer("AVVISO DI MANCATA CONSEGNA", await send());
    // Two failures give two open notices: the second attempt closes nothing, and the second sync
    // stores no further copy of the first receipt.
    expect(app.data.pecMessages.filter(isCriticalPecMessage)).toHaveLength(2);
    const { content } = await app.command("admin", "ai.ask", { question: "Ho già mandato un sollecito a Rossi?" });
    expect(content).toContain("Promemoria pagamento fattura 1/2026 (errore)");
    expect(content).not.toContain("a posto");
  });

  it("is recorded as soon as the archive takes it", async () => {
    const { app, smtp, send } = await correspondence();
    const { mutate } = app.store;
    // Once the SMTP server holds the message, every write to the archive fails, so whatever it
    // shows then was written before the sending. `call` gives the detached method its store back.
    app.store.mutate = (async (change) => {
      if (smtp.messages.length > 0) throw new Error("Server non raggiungibile");
      return mutate.call(app.store, change);
    }) as typeof mutate;
    // Faked before the send, so that the timer for the repeated write runs on the fake clock.
    vi.useFakeTimers({ toFake: ["setTimeout", "clearTimeout"] });
    try {
      expect(await send()).toMatchObject({ status: "inviato" });
      // The caller hears `inviato` while the archive still holds the `incerto` written ahead of
      // the sending. If the program stopped here, the record would show doubt.
      expect(app.data.paymentReminders).toMatchObject([{ status: "incerto" }]);
      // Attempts during this minute still fail; with the real `mutate` back, one within the next
      // minute must succeed.
      await vi.advanceTimersByTimeAsync(60_000);
      app.store.mutate = mutate;
      await vi.advanceTimersByTimeAsync(60_000);
      expect(app.data.paymentReminders).toMatchObject([{ status: "inviato" }]);
    } finally {
      vi.useRealTimers();
    }
    // Only the record is tried again, never the mail.
    expect(smtp.messages).toHaveLength(1);
  });

  // The PEC rows end in `errore`, be it for the settings or for a refused connection. Ordinary
  // email ends in the queue, with the reason for the wait in the same `errorMessage` field.
  it.each([
    [{ ...mailbox, enabled: false }, "pec", "errore", "Casella PEC non attiva"],
    [{ ...mailbox, smtpSecure: false }, "pec", "errore", "richiede SMTP sicuro"],
    [{ ...mailbox, smtpPort: 1 }, "pec", "errore", "ECONNREFUSED"],
    [mailbox, "email", "in_coda", "Invio email ordinario in attesa"],
  ] as const)("records what did not go out: %#", async (settings, channel, status, reason) => {
    const app = office({ pecMailboxSettings: [settings] });
    const parts = request({ channel, recipient: "Rossi@posta.it", sendNow: true });
    const reminder = await app.command("admin", "reminder.create", parts);
    expect(reminder).toMatchObject({
      status,
      recipient: "rossi@posta.it",
      errorMessage: expect.stringContaining(reason),
    });
    expect(app.data.paymentReminders).toEqual([reminder]);
  });
});
