/*
 * Checks what a request meets before it is served: the session, the name, the permissions and the
 * area that it needs. Refusals are compared by their text, and app.data.securityEvents shows what
 * a command leaves behind. app.ask and app.command send as a user named by id, while app.handle
 * takes the raw request, so that a token can be missing or wrong.
 */
import { expect, test, vi } from "vitest";
import { refusalOf } from "../../../main/failures";
import { type CommandName, ipcChannels } from "../../../shared/contracts";
import { application } from "../../support/requests";

const expired = "Sessione scaduta o accesso non effettuato";
const noPermission = "Chiedi all'amministratore di verificare i permessi del tuo ruolo.";

test("requests without a session are refused, and a command leaves its trace", async () => {
  const app = application();

  await expect(app.handle(ipcChannels.query, { name: "users.list" })).rejects.toThrow(expired);
  await expect(app.handle(ipcChannels.command, { name: "user.delete", authToken: "old" })).rejects.toThrow(expired);

  const [event] = app.data.securityEvents;
  expect(event).toMatchObject({ action: "user.delete", status: "failure", message: expect.stringContaining(expired) });
  // The token "old" belongs to no session, so the event can't say who sent the command.
  expect(event!.userId).toBeUndefined();
});

test("names that nobody serves are refused by name", async () => {
  const app = application();
  // Plain objects inherit "toString", so a lookup by name that didn't rule out inherited
  // properties would find something to call.
  const unknown = "toString" as "users.list" & "user.delete";

  await expect(app.ask("operator", unknown)).rejects.toThrow("Query non supportata: toString");
  await expect(app.command("operator", unknown)).rejects.toThrow("Comando non supportato: toString");
  expect(app.data.securityEvents[0]).toMatchObject({ userId: "operator", companyIds: ["company-initial"] });
});

test("a fault of the program reaches the user as a sentence, and the log as it was", async () => {
  const app = application();
  const log = vi.spyOn(console, "error").mockReturnValue();
  const sentence = /^Operazione non riuscita per un errore di Telvara\. .*riprova/;

  // Sent without a payload, so that the program trips over undefined. The user gets the general
  // sentence; the console gets the TypeError and the security event its text.
  await expect(app.handle(ipcChannels.command, { name: "support.createPreloginTicket" })).rejects.toThrow(sentence);
  expect(log).toHaveBeenCalledWith("support.createPreloginTicket:", expect.any(TypeError));
  expect(app.data.securityEvents[0]!.message).toMatch(/undefined/);
});

test.each([
  [Object.assign(new Error("ENOSPC: no space left on device, write"), { code: "ENOSPC" }), "disco pieno"],
  [new Error("Fattura non trovata."), /^Fattura non trovata\.$/],
])("%s", (failure, told) => {
  // The pattern with both anchors asks that a message meant for the user stays as it is, while the
  // disk's error has to turn into words of its own.
  expect(() => {
    throw refusalOf(failure);
  }).toThrow(told);
});

test("queries ask for a permission first, then for an area", async () => {
  const app = application();

  expect(await app.ask("platform", "permissions.list")).toHaveLength(10);
  await expect(app.ask("admin", "permissions.list")).rejects.toThrow("Usa un account Super Admin");
  await expect(app.ask("operator", "security.events")).rejects.toThrow(noPermission);
  // The operator lacks the area here, not a permission, and the refusal names it.
  await expect(app.ask("operator", "accounts.list")).rejects.toThrow('"contabilita"');
  expect(await app.ask("operator", "companies.list")).not.toHaveLength(0);
});

test("commands ask for the permissions and the area of the first rule that fits", async () => {
  // The third value is a text that the refusal must contain; without it the user's rights are
  // enough.
  const cases: [userId: string, command: CommandName, refusal?: string][] = [
    ["operator", "company.upsert", noPermission],
    ["admin", "user.delete", noPermission],
    ["operator", "invoice.issue"],
    ["accountant", "invoice.issue", noPermission],
    ["accountant", "invoice.validate"],
    ["accountant", "invoice.exportPdf"],
    ["operator", "invoice.sendSdi", noPermission],
    ["admin", "invoice.postAccounting", noPermission],
    ["operator", "pec.syncMessages", '"pec"'],
    ["operator", "ravvedimento.exportPdf", '"iva"'],
    ["support", "ravvedimento.exportPdf", noPermission],
    ["accountant", "studio.upsertNote", '"studio"'],
    ["operator", "ai.ask", '"ai"'],
    ["support", "support.updateTicket"],
    ["operator", "support.updateTicket", noPermission],
    ["operator", "support.markRead"],
    ["platform", "company.upsert"],
  ];
  const app = application();

  for (const [userId, name, refusal] of cases) {
    // No payload is sent, so an allowed command may still fail later on. That is why the rows
    // without a refusal only rule out a lack of permission.
    const failure = await app.command(userId, name).then(
      () => "",
      (error: Error) => error.message,
    );
    if (refusal) expect(failure, `${userId} ${name}`).toContain(refusal);
    else expect(failure, `${userId} ${name}`).not.toContain("Permesso insufficiente");
  }
});

test("a sign-out ends the session and leaves no event", async () => {
  const app = application();
  // Counted before, because the sign-out and the refused query after it must both add nothing.
  const events = app.data.securityEvents.length;

  expect(await app.command("operator", "auth.logout")).toEqual({ ok: true });
  await expect(app.ask("operator", "users.list")).rejects.toThrow(expired);
  expect(app.data.securityEvents).toHaveLength(events);
});
