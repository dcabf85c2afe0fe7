/*
 * Drives the certified mail commands through a whole test application: saving a mailbox, testing
 * its servers and reading messages from it. The first group needs no network. The second starts
 * local IMAP and SMTP servers and points a mailbox at their ports. `form` builds what a user
 * types, with stray spaces and capitals, while `mailbox` builds a record that is already stored,
 * so a test can skip the saving. Results are read from the answers and also from `app.data`, where
 * the password may be seen.
 */
import { describe, expect, it } from "vitest";
import type { Commands, PecMailboxSettings, PecMessage } from "../../../shared/contracts";
import { defaultPecSettings } from "../../../shared/pec";
import { invoice } from "../../support/books";
import { startImapServer, startSmtpServer, useMailServers } from "../../support/mail-servers";
import { application } from "../../support/requests";

const companyId = "company-initial";
/**
 * Spread into the test servers and into the stored mailbox alike, so signing in works unless a
 * test overrides the password on one side.
 */
const credentials = { username: "Ditta@pec.it", password: "segreta" };

const form = (parts: Partial<Commands["pec.updateSettings"]["payload"]> = {}) => ({
  companyId,
  enabled: true,
  providerPreset: "aruba",
  providerName: " Aruba PEC ",
  emailAddress: " Ditta@PEC.it",
  username: "",
  password: "segreta",
  imapHost: "localhost",
  imapPort: 993,
  imapSecure: true,
  smtpHost: "localhost",
  smtpPort: 465,
  smtpSecure: true,
  ...parts,
});

describe("settings", () => {
  it("keeps the password to itself", async () => {
    const app = application();
    const saved = await app.command("admin", "pec.updateSettings", form());
    expect(saved).toMatchObject({ emailAddress: "ditta@pec.it", username: "Ditta@PEC.it", passwordStored: true });
    // A blank password means "keep the stored one". The port still changes from 993 to 1993, and
    // the record keeps its id.
    await app.command("admin", "pec.updateSettings", form({ password: " ", imapPort: 1993 }));
    const shown = await app.ask("admin", "pec.settings");
    expect(shown).toEqual([expect.objectContaining({ id: saved.id, imapPort: 1993, passwordStored: true })]);
    expect(JSON.stringify([saved, shown])).not.toContain("segreta");
    expect(app.data.pecMailboxSettings[0]!.password).toBe("segreta");
  });

  // The second save names the first mailbox's id under a different company. Were that id accepted,
  // two companies would share one record's identity.
  it("never takes the id of another company's mailbox", async () => {
    const app = application();
    const first = await app.command("platform", "pec.updateSettings", form());
    const second = await app.command(
      "platform",
      "pec.updateSettings",
      form({ companyId: "company-other", id: first.id }),
    );
    expect(second.id).not.toBe(first.id);
  });

  // An undefined refusal means that the form is saved. The first two rows differ only in
  // `enabled`: a missing password is accepted while the mailbox is off. 99.5 lies within the range
  // of ports, but isn't a whole number.
  it.each<[Parameters<typeof form>[0], string | undefined]>([
    [{ password: "", enabled: false }, undefined],
    [{ password: "" }, "Password PEC obbligatoria per abilitare la casella."],
    [{ providerName: " " }, "Provider PEC obbligatorio."],
    [{ emailAddress: "ditta@pec" }, "Indirizzo PEC non valido."],
    [{ smtpHost: " " }, "Server IMAP e SMTP PEC obbligatori."],
    [{ imapPort: 0 }, "Porta IMAP PEC non valida."],
    [{ smtpPort: 99.5 }, "Porta SMTP PEC non valida."],
  ])("checks %j", async (parts, refusal) => {
    const app = application();
    const saving = app.command("admin", "pec.updateSettings", form(parts));
    if (refusal) await expect(saving).rejects.toThrow(refusal);
    else await expect(saving).resolves.toMatchObject({ passwordStored: false });
  });

  it("are the company's own matter", async () => {
    const app = application({
      pecMailboxSettings: [defaultPecSettings(companyId, "ditta@pec.it")],
      pecMessages: [{ id: "message", companyId } as PecMessage],
    });
    const studio = app.data.users.find(({ id }) => id === "admin")!;
    // A copy of the company's admin that also holds the studio role. The extra role takes access
    // away: queries then answer with empty lists, while the command is refused with an error.
    await app.store.mutate((draft) => {
      draft.users.push({ ...studio, id: "both", roleIds: ["role-admin", "role-studio"] });
    });
    expect(await app.ask("admin", "pec.messages")).toHaveLength(1);
    expect(await app.ask("both", "pec.messages")).toEqual([]);
    expect(await app.ask("both", "pec.settings")).toEqual([]);
    await expect(app.command("both", "pec.syncMessages", { companyId })).rejects.toThrow("gestite dall'azienda");
  });
});

describe("servers", () => {
  useMailServers();

  // The order of the spreads matters: `credentials` replaces the username and password of the
  // defaults, and `parts` replaces both.
  const mailbox = (parts: Partial<PecMailboxSettings>): PecMailboxSettings => ({
    ...defaultPecSettings(companyId, "ditta@pec.it"),
    ...credentials,
    passwordStored: true,
    enabled: true,
    imapHost: "localhost",
    smtpHost: "localhost",
    ...parts,
  });

  it("are tested by signing in, and the outcome is kept until the mailbox is another one", async () => {
    const smtp = await startSmtpServer(credentials);
    const imap = await startImapServer({ ...credentials, messages: [] });
    const ports = { smtpPort: smtp.port, imapPort: imap.port };
    // Starts with a wrong password, so both servers are reached and both refuse. The message has
    // to explain that without repeating the password.
    const app = application({ pecMailboxSettings: [mailbox({ ...ports, password: "sbagliata" })] });
    const test = () => app.command("admin", "pec.testConnection", { companyId });
    const change = (settings: Commands["pec.updateSettings"]["payload"]) =>
      app.command("admin", "pec.updateSettings", { companyId, ...settings });

    const refused = await test();
    expect(refused).toMatchObject({ ok: false, imapOk: false, smtpOk: false });
    expect(refused.message).toMatch(
      /^Connessione PEC incompleta\. IMAP: Il server di posta non accetta utente o password/,
    );
    expect(refused.message).not.toContain("sbagliata");
    const [failed] = await app.ask("admin", "pec.settings");
    expect(failed).toMatchObject({ lastTestStatus: "failure", lastTestMessage: refused.message });

    // `change` sends just the field that differs, and the rest stays as stored. A new password or
    // port clears the last outcome, as it was found with other access data; a new provider name
    // keeps it.
    expect((await change({ password: "segreta" })).lastTestStatus).toBeUndefined();
    expect((await test()).message).toContain("Utente e password accettati.");
    expect((await change({ providerName: "Altro" })).lastTestStatus).toBe("success");
    expect((await change({ smtpPort: 1 })).lastTestStatus).toBeUndefined();
    // Nothing is expected to listen on port 1, so SMTP fails while IMAP still succeeds. The
    // message reports each half on its own.
    expect((await test()).message).toMatch(/IMAP: accesso IMAP riuscito SMTP: .*ECONNREFUSED/);
  });

  it("are tested as they are typed, and get no password that was saved for others", async () => {
    const smtp = await startSmtpServer(credentials);
    // The stored mailbox points at port 1, so an SMTP success below can come only from the typed
    // port.
    const app = application({ pecMailboxSettings: [mailbox({ smtpPort: 1, imapPort: 1 })] });
    const { imapHost, imapPort, imapSecure, smtpHost, smtpSecure } = mailbox({ imapPort: 1 });
    const servers = { imapHost, imapPort, imapSecure, smtpHost, smtpSecure, smtpPort: smtp.port };
    const test = (typed: Partial<PecMailboxSettings> = {}) =>
      app.command("admin", "pec.testConnection", { companyId, servers: { ...servers, ...typed } });
    expect(await test()).toMatchObject({ ok: false, smtpOk: true });
    // The typed servers aren't the ones the stored password was saved for, so without a typed
    // password SMTP is reached but no sign-in is tried. This check must precede the next two
    // calls, which do sign in.
    expect(smtp.lines.join()).not.toContain("AUTH");
    expect(await test({ password: "errata" })).toMatchObject({ smtpOk: false });
    expect(await test({ password: credentials.password })).toMatchObject({ smtpOk: true });
    expect(app.data.pecMailboxSettings[0]!.lastTestStatus).toBeUndefined();
  });

  it("give the newest messages, which are stored once and linked to invoices", async () => {
    const messages = [
      "Date: Mon, 05 Jan 2026 10:00:00 +0100\r\nSubject: Avviso di mancata consegna fattura 1/2026",
      "Subject: Senza data",
      "Date: Tue, 06 Jan 2026 10:00:00 +0100\r\nSubject: CONSEGNA fattura 1/2026 IT01.xml\r\nFrom: gestore@pec.it",
    ];
    const imap = await startImapServer({ ...credentials, messages });
    const app = application({
      pecMailboxSettings: [mailbox({ imapPort: imap.port })],
      invoices: [invoice({ companyId })],
    });
    const first = await app.command("admin", "pec.syncMessages", { companyId });
    // Two of the three subjects name invoice 1/2026 and are linked. The failed delivery is one of
    // them, and also the one that needs attention.
    expect(first).toMatchObject({ imported: 3, updated: 0, linked: 2, attention: 1 });
    expect(first.message).toBe("Sincronizzati 3 messaggi PEC. Collegati 2 documenti.");

    const stored = await app.ask("admin", "pec.messages", { companyId });
    // Newest first. The undated message takes the time of reading, which puts it ahead of those
    // from January.
    expect(stored.map(({ subject, status, receiptType }) => [subject, status, receiptType])).toEqual([
      ["Senza data", "da_leggere", "altro"],
      ["CONSEGNA fattura 1/2026 IT01.xml", "collegata", "consegna"],
      ["Avviso di mancata consegna fattura 1/2026", "attenzione", "mancata_consegna"],
    ]);
    expect(stored[2]).toMatchObject({ from: "mittente non disponibile", to: ["ditta@pec.it"], linkedInvoiceId: "f1" });

    // The server starts its numbers anew: the message without a date stays itself, another one takes a known number.
    messages[0] = "Date: Wed, 07 Jan 2026 10:00:00 +0100\r\nSubject: Un altro messaggio";
    // One new message, and two known ones recognised again. The one of 5 January is gone from the
    // server but stays stored, which makes four.
    expect(await app.command("admin", "pec.syncMessages", { companyId })).toMatchObject({ imported: 1, updated: 2 });
    expect(app.data.pecMessages).toHaveLength(4);
    expect(app.data.pecMessages.find(({ subject }) => subject === "Senza data")!.id).toBe(stored[0]!.id);
    expect(app.data.invoices).toEqual([invoice({ companyId })]);
  });

  // Each row spoils one setting of a mailbox that would otherwise do. No server is started, so the
  // refusal has to come from the settings and not from a failed connection.
  it.each([
    [{ enabled: false }, "Attiva la gestione PEC"],
    [{ password: undefined }, "Inserisci e salva la password PEC"],
    [{ imapSecure: false }, "Abilita IMAP sicuro"],
  ])("are not asked for messages while %j", async (parts, refusal) => {
    const app = application({ pecMailboxSettings: [mailbox(parts)] });
    await expect(app.command("admin", "pec.syncMessages", { companyId })).rejects.toThrow(refusal);
  });
});
