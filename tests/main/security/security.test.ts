/*
 * Runs commands as different users and checks what each may export, read in the event log, open or
 * change. Marker words are planted in whatever must stay hidden, and the whole exported file or
 * event list is searched for them as text, so a leak in an unexpected field fails too. The same
 * archive is then looked at as the platform user, or through app.data, to show that the data was
 * withheld from one reader and not lost. Commands leave events and settings behind in the app, so
 * the order of calls within a test matters.
 */
import { readFileSync } from "node:fs";
import { join } from "node:path";
import { expect, test } from "vitest";
import type {
  AiMessage,
  ConservationSettings,
  Invoice,
  KanbanCard,
  PecMailboxSettings,
  ProfessionalNote,
  RavvedimentoCalculation,
  SdiLogEntry,
  SecurityEvent,
  Snapshot,
  SupportMessage,
  SupportTicket,
} from "../../../shared/contracts";
import { invoice } from "../../support/books";
import { application, office } from "../../support/requests";

/**
 * Makes one record for each of the two companies. What make returns is spread last and can
 * override companyId: the SDI logs set it to undefined, which leaves invoiceId as their link to a
 * company. The cast allows records with just the fields a test needs.
 */
function ofBothCompanies<Item>(make: (companyId: string) => object): Item[] {
  return ["company-initial", "company-other"].map((companyId) => ({ companyId, ...make(companyId) }) as Item);
}

test("a company user exports what he reaches, and nobody exports credentials", async () => {
  const app = application({
    users: office().users.map((user) => ({ ...user, passwordHash: "segreto-utente" })),
    invoices: ofBothCompanies<Invoice>((companyId) => ({ id: `invoice-${companyId}` })),
    sdiLogs: ofBothCompanies<SdiLogEntry>((companyId) => ({ invoiceId: `invoice-${companyId}`, companyId: undefined })),
    pecMailboxSettings: ofBothCompanies<PecMailboxSettings>(() => ({ password: "segreto-pec" })),
    conservationSettings: ofBothCompanies<ConservationSettings>(() => ({ apiKey: "segreto-conservazione" })),
  });
  // The search for the marker stands in here so that it covers the platform's export as well as
  // the company user's. The planted user, mailbox and conservation secrets all contain "segreto".
  const exportedBy = async (userId: string) => {
    const { path } = await app.command(userId, "security.exportData");
    const text = readFileSync(path, "utf8");
    expect(text).not.toContain("segreto");
    return JSON.parse(text) as Snapshot;
  };

  const own = await exportedBy("admin");
  expect(own.companies.map((company) => company.id)).toEqual(["company-initial"]);
  expect(own.invoices.map((invoice) => invoice.id)).toEqual(["invoice-company-initial"]);
  // The entry has no company of its own, so it must be kept or dropped by the company of its
  // invoice.
  expect(own.sdiLogs.map((entry) => entry.invoiceId)).toEqual(["invoice-company-initial"]);
  expect(own.users.map((user) => user.id)).not.toContain("platform");
  // The flag tells the reader that a password exists without giving it.
  expect(own.pecMailboxSettings).toEqual([{ companyId: "company-initial", passwordStored: true }]);
  expect(own.accounts).toEqual(app.data.accounts);
  expect(own.accountingCauses).toEqual(app.data.accountingCauses);
  expect(own.securityEvents).toEqual([]);

  const whole = await exportedBy("platform");
  expect(whole.invoices).toHaveLength(2);
  expect(whole.users).toHaveLength(app.data.users.length);
  // Removing secrets must work on a copy: the running archive still needs the mailbox password
  // after two exports.
  expect(app.data.pecMailboxSettings[0]!.password).toBe("segreto-pec");
  expect(app.data.securitySettings.lastExportAt).toBeDefined();
});

test("an export holds no more than its user sees on the page", async () => {
  const companyId = "company-initial";
  // Every record belongs to the exporting user's own company, so visibility or ownership has to
  // hold it back; a filter by company would let it through.
  const of = <Item>(parts: object) => ({ companyId, ...parts }) as Item;
  const app = application({
    professionalNotes: [
      of<ProfessionalNote>({ visibility: "cliente", title: "Documenti mancanti", createdAt: "" }),
      of<ProfessionalNote>({ visibility: "studio", title: "riservato allo studio" }),
    ],
    kanbanCards: [
      of<KanbanCard>({ visibility: "azienda", title: "Inventario", createdAt: "" }),
      of<KanbanCard>({ visibility: "solo_studio", title: "riservato allo studio" }),
    ],
    supportTickets: [of<SupportTicket>({ id: "t1", requesterUserId: "admin", lastMessageAt: "" })],
    supportMessages: [of<SupportMessage>({ ticketId: "t1", visibility: "interna", body: "riservato agli operatori" })],
    aiMessages: [of<AiMessage>({ userId: "accountant", role: "user", content: "riservato a chi lo chiede" })],
  });
  const { path } = await app.command("admin", "security.exportData");
  const text = readFileSync(path, "utf8");
  // The word is in the studio's note and card, in an internal support message and in another
  // user's AI question.
  expect(text).not.toContain("riservato");
  expect(JSON.parse(text)).toMatchObject({
    professionalNotes: [{ title: "Documenti mancanti" }],
    kanbanCards: [{ title: "Inventario" }],
  });
  // Compares names and order of the keys: a collection with nothing to show stays in the file, so
  // that it still has the shape of a whole document.
  expect(Object.keys(JSON.parse(text))).toEqual(Object.keys(app.data));
});

test("users see the events of their own and of their companies", async () => {
  const app = application();
  // The rejection is swallowed because the test looks at the events, not at the answer.
  await app.command("accountant", "file.openExport", { path: "altrove" }).catch(() => {});

  expect(await app.ask("admin", "security.events")).toHaveLength(1);
  expect(await app.ask("platform", "security.events")).toHaveLength(2);
});

test("a client reads no title that the firm keeps to itself, nor what was refused it about others", async () => {
  const secret = "Cliente moroso";
  // The id is the text of the parts, so events with different parts get different ids. Each
  // carries the secret title in its message unless the parts say otherwise.
  const event = (parts: Partial<SecurityEvent>): SecurityEvent => ({
    ...{ id: JSON.stringify(parts), action: "", occurredAt: "2026-01-01", status: "success", userId: "studio" },
    ...{ companyIds: ["company-initial"], message: secret },
    ...parts,
  });
  // The planted events cover a private card that still exists, a card and a note that are gone and
  // can no longer be asked for their visibility, and a failure that also concerns a company the
  // client does not belong to.
  const app = application({
    kanbanCards: [{ id: "old", companyId: "company-initial", visibility: "solo_studio", title: secret } as KanbanCard],
    securityEvents: [
      event({ entityType: "kanbanCard", entityId: "old" }),
      event({ entityType: "kanbanCard", entityId: "deleted" }),
      event({ entityType: "professionalNote", entityId: "deleted" }),
      event({ status: "failure", companyIds: ["company-initial", "company-other"] }),
    ],
  });
  const card = { status: "todo", priority: "low", assignee: "commercialista" } as const;
  const note = { category: "fiscale", status: "aperta", content: "Sospendere la pratica" } as const;
  const request = { description: "", category: "altro", priority: "low" } as const;
  // The private pass must come first. The second one reuses the ids c, n and r, so the records end
  // up visible to the client while the events of the first pass still carry the secret title.
  // Judging an event by the record's present visibility would therefore leak it.
  for (const isPrivate of [true, false]) {
    const title = isPrivate ? secret : "Delega";
    const visibility = isPrivate ? "solo_studio" : "cliente_studio";
    // Each is shown to the client later, under another title.
    await app.command("studio", "kanban.upsertCard", { ...card, id: "c", title, visibility });
    await app.command("studio", "studio.upsertNote", {
      ...{ ...note, id: "n", title },
      visibility: isPrivate ? "studio" : "cliente",
    });
    await app.command("studio", "studio.upsertDocumentRequest", { ...request, id: "r", title, visibility });
    const judgement = { requestId: "r", status: "respinta", responseNote: "Illeggibile" } as const;
    await app.command("studio", "studio.updateDocumentRequestStatus", judgement);
  }

  const { path } = await app.command("admin", "security.exportData");
  expect(readFileSync(path, "utf8")).not.toContain(secret);
  const shown = await app.ask("admin", "security.events");
  expect(JSON.stringify(shown)).not.toContain(secret);
  // Guards against hiding too much: events written under the shared title must still reach the
  // client.
  for (const type of ["kanbanCard", "professionalNote", "studioDocumentRequest"]) {
    expect(shown.find(({ entityType }) => entityType === type)?.message).toContain("Delega");
  }
  // Splitting into 9 pieces means 8 occurrences, which matches the four planted events plus the
  // four commands of the private pass. The platform still reads them in full.
  expect(JSON.stringify(await app.ask("platform", "security.events")).split(secret)).toHaveLength(9);
});

test("only files below the exports folder are opened, and only by those who may see them", async () => {
  const companyIds = ["company-other"];
  // The studio user is moved to the other company, so that files of company-initial are out of his
  // reach.
  const users = office().users.map((user) => (user.id === "studio" ? { ...user, companyIds } : user));
  const app = application({ users, invoices: [invoice({ companyId: "company-initial" })] });
  const exports = join(app.store.getBaseDir(), "exports");

  const { path } = await app.command("operator", "invoice.exportPdf", { invoiceId: "f1" });
  expect(await app.command("operator", "file.openExport", { path })).toEqual({ path });
  await expect(app.command("studio", "file.openExport", { path })).rejects.toThrow("Accesso negato");
  // What was printed of a record is found again with it, also after a new start.
  const calculation = { id: "r1", companyId: "company-initial", pdfPath: join(exports, "ravvedimenti", "r1.pdf") };
  // The record goes in directly, without a print command, so its pdfPath is what links the file to
  // a company. The void drops the number that push returns, leaving the callback without a result.
  await app.store.mutate((draft) => void draft.ravvedimentoCalculations.push(calculation as RavvedimentoCalculation));
  await app.command("accountant", "file.openExport", { path: calculation.pdfPath });
  await expect(app.command("studio", "file.openExport", { path: calculation.pdfPath })).rejects.toThrow(
    "Accesso negato",
  );
  // Takes off the accountant's opening, so that the final list holds just the operator's two.
  app.opened.pop();
  expect(await app.command("operator", "file.showExportInFolder", { path: exports })).toEqual({ path: exports });
  // In turn: a sibling folder whose name starts with the same text, which a bare prefix comparison
  // would accept; a path that join has already resolved to a neighbouring folder; one with its
  // ".." still inside; and a relative one.
  const refused = [`${exports}-old/a.csv`, join(exports, "..", "backups", "a.json"), `${exports}/../a.csv`, "a.csv"];
  for (const outside of refused) {
    await expect(app.command("operator", "file.openExport", { path: outside })).rejects.toThrow(
      "Percorso export non valido.",
    );
  }
  // Also shows that none of the refused calls reached the desktop before failing.
  expect(app.opened).toEqual([path, exports]);
});

test("a backup is noted in the settings, whose protections stay on", async () => {
  const app = application();

  const { path } = await app.command("admin", "security.createBackup");
  expect(JSON.parse(readFileSync(path, "utf8"))).toHaveProperty("encrypted", true);
  const { securitySettings, lastBackupAt, backupDirectory } = await app.ask("admin", "security.status");
  expect(path.startsWith(backupDirectory)).toBe(true);
  expect(lastBackupAt).toBeDefined();

  // Asks for encryption off and telemetry on, together with a harmless change. The answer must
  // turn the first two back and still keep the 5 minutes, so the request is corrected and not
  // refused.
  const unprotected = { ...securitySettings, encryptionAtRest: false, telemetryEnabled: true, autoLockMinutes: 5 };
  const expected = { ...unprotected, encryptionAtRest: true, telemetryEnabled: false };
  // Two companies share them.
  await expect(app.command("admin", "security.updateSettings", unprotected)).rejects.toThrow("chi gestisce");
  expect(await app.command("platform", "security.updateSettings", unprotected)).toEqual(expected);
  // The answer alone could be right while the archive kept the unprotected values.
  expect(app.data.securitySettings).toEqual(expected);
});
