/*
 * Follows support tickets through the application's commands and queries: opening, conversation,
 * attachments, visibility, sorting, checklist, access consent, requests left before sign-in and
 * reassignment. Each test opens its own application, acts on it and compares the answers or the
 * stored data, with ask to open a ticket and ticketOf to read its present state. The clock is
 * faked and moves only where a test moves it, so deadlines, codes and timestamps can be compared
 * exactly.
 */
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import type { Commands, FileAttachment, SupportMessage, SupportTicket } from "../../../shared/contracts";
import { application, office } from "../../support/requests";

// "support" is the operator; "admin" and "operator" work for the company that asks for help.

beforeEach(() => vi.useFakeTimers({ now: new Date("2026-03-10T10:00:00.000Z") }));
afterEach(() => vi.useRealTimers());

type App = ReturnType<typeof application>;

const question = { subject: " Fattura non consegnata ", description: "SDI non risponde da ieri." };

function ask(app: App, userId = "admin", more: Partial<Commands["support.createTicket"]["payload"]> = {}) {
  return app.command(userId, "support.createTicket", { ...question, ...more });
}

function ticketOf(app: App, { id }: SupportTicket): SupportTicket {
  return app.data.supportTickets.find((ticket) => ticket.id === id)!;
}

test("a customer asks, and the customer care decides how urgent it is", async () => {
  const app = application();

  // critica and sdi are not taken from a customer: the ticket is media and altro, due after 24
  // hours. The blank relatedEntityId leaves no value behind; toEqual treats a missing field and an
  // undefined one alike.
  const ticket = await ask(app, "admin", { priority: "critica", category: "sdi", relatedEntityId: " " });
  expect(ticket).toEqual({
    id: expect.any(String),
    code: "TLR-2026-00001",
    companyId: "company-initial",
    requesterUserId: "admin",
    requesterName: "Utente admin",
    requesterEmail: "admin@telvara.test",
    subject: "Fattura non consegnata",
    description: "SDI non risponde da ieri.",
    status: "da_assegnare",
    priority: "media",
    category: "altro",
    slaDueAt: "2026-03-11T10:00:00.000Z",
    createdAt: "2026-03-10T10:00:00.000Z",
    updatedAt: "2026-03-10T10:00:00.000Z",
    lastMessageAt: "2026-03-10T10:00:00.000Z",
    unreadBySupport: 1,
    unreadByCustomer: 0,
    tags: [],
    accessGrant: { status: "non_richiesto", scopes: [] },
  });
  // An operator's own choice stands, and alta shortens the deadline to 8 hours.
  expect(await ask(app, "support", { priority: "alta", category: "sdi" })).toMatchObject({
    code: "TLR-2026-00002",
    status: "nuovo",
    priority: "alta",
    category: "sdi",
    slaDueAt: "2026-03-10T18:00:00.000Z",
  });

  // The running number belongs to the year: the third ticket is 00001 again in 2027.
  vi.setSystemTime("2027-01-01T00:00:00.000Z");
  expect(await ask(app)).toMatchObject({ code: "TLR-2027-00001" });
  // Eight characters as typed, four once trimmed: the minimum applies to the trimmed text.
  await expect(ask(app, "admin", { subject: "  Ciao  " })).rejects.toThrow("un oggetto di almeno 5 caratteri");
  await expect(ask(app, "admin", { description: "Aiuto!" })).rejects.toThrow("almeno 10 caratteri");
});

test("a conversation counts what each side has still to read, and moves the ticket on", async () => {
  const app = application();
  const ticket = await ask(app);
  const { id: ticketId } = ticket;
  const write = (userId: string, body: string, visibility?: SupportMessage["visibility"]) => {
    // A minute passes before each message, so the first one is dated 10:01 and can be told from
    // the ticket's creation.
    vi.advanceTimersByTime(60_000);
    return app.command(userId, "support.addMessage", { ticketId, body, visibility });
  };
  const standing = () => {
    const { status, unreadBySupport, unreadByCustomer } = ticketOf(app, ticket);
    return [status, unreadBySupport, unreadByCustomer];
  };

  // An internal note takes up the ticket and clears the operators' count, from 1 to 0, but gives
  // the customer nothing to read. It still moves lastMessageAt.
  await write("support", "Chiamare SDI", "interna");
  expect(standing()).toEqual(["in_lavorazione", 0, 0]);
  expect(ticketOf(app, ticket).lastMessageAt).toBe("2026-03-10T10:01:00.000Z");
  await write("support", " Quale numero ha la fattura? ");
  await app.command("support", "support.updateTicket", { ticketId, status: "attesa_cliente" });
  expect(standing()).toEqual(["attesa_cliente", 0, 1]);
  // The customer asks for interna, yet the message is kept as cliente, as the list below shows.
  // His answer also takes the ticket out of attesa_cliente and clears his own count.
  await write("admin", "La 12", "interna");
  expect(standing()).toEqual(["in_lavorazione", 1, 0]);
  await app.command("support", "support.markRead", { ticketId });
  expect(standing()).toEqual(["in_lavorazione", 0, 0]);

  const seenBy = async (userId: string) => {
    const messages = await app.ask(userId, "support.messages", { ticketId });
    return messages.map(({ authorKind, visibility, body }) => [authorKind, visibility, body]);
  };
  const forAll = [
    ["operatore", "cliente", "Quale numero ha la fattura?"],
    ["cliente", "cliente", "La 12"],
  ];
  expect(await seenBy("admin")).toEqual(forAll);
  expect(await seenBy("support")).toEqual([["operatore", "interna", "Chiamare SDI"], ...forAll]);

  await expect(write("admin", "  ")).rejects.toThrow("Scrivi un messaggio prima di inviare.");
  await app.command("support", "support.updateTicket", { ticketId, status: "risolto" });
  // A resolved ticket takes no more messages from the customer; an operator's still goes through
  // and leaves the status as it is.
  await expect(write("admin", "Non va ancora")).rejects.toThrow("Il ticket e risolto.");
  await write("support", "Fatto");
  expect(standing()).toEqual(["risolto", 0, 1]);
});

test("files are given to whoever may read what they came with", async () => {
  const app = application();
  // The content is made from the name, so a file can be told by what comes back. attachmentSize is
  // just what the sender states.
  const file = (name: string, attachmentSize = 2) => ({
    attachmentName: name,
    attachmentMimeType: "text/plain",
    attachmentSize,
    attachmentDataUrl: `data:text/plain,${name}`,
  });
  const { id: ticketId } = await ask(app, "admin", file("schermata.png"));
  const write = (attachment: object, visibility?: SupportMessage["visibility"]) =>
    app.command("support", "support.addMessage", { ticketId, body: "Ecco", visibility, ...attachment });
  const answer = await write(file("guida.pdf"));
  const note = await write(file("log.txt"), "interna");
  const [ticket] = await app.ask("admin", "support.tickets");

  const contentFor = (userId: string, { attachmentDataUrl = "" }: FileAttachment) =>
    app.ask(userId, "file.content", { file: attachmentDataUrl });
  for (const record of [ticket!, answer]) {
    const content = `data:text/plain,${record.attachmentName}`;
    // The record holds a reference in place of the content; file.content turns it back for those
    // who may read it.
    expect(record.attachmentDataUrl).not.toBe(content);
    expect(await contentFor("admin", record)).toBe(content);
    expect(await contentFor("support", record)).toBe(content);
    await expect(contentFor("operator", record)).rejects.toThrow();
  }
  expect(await contentFor("support", note)).toBe("data:text/plain,log.txt");
  // The refusal reads as if the file were gone, without saying that it belongs to an internal
  // note.
  await expect(contentFor("admin", note)).rejects.toThrow("Il file non e piu disponibile.");

  // One byte over the limit, 5,242,881, by the stated size; the content itself is a few characters
  // long.
  const tooLarge = file("video.mp4", 5 * 1024 * 1024 + 1);
  await expect(write(tooLarge)).rejects.toThrow("limite 5 MB");
  await expect(ask(app, "admin", tooLarge)).rejects.toThrow("limite 5 MB");
});

test("a ticket is seen by who opened it and by the operators of its company", async () => {
  const app = application();
  const own = await ask(app, "admin");
  const ofColleague = await ask(app, "operator");
  const elsewhere = await ask(app, "platform", { companyId: "company-other" });
  const ids = async (userId: string) => (await app.ask(userId, "support.tickets")).map(({ id }) => id).sort();

  expect(await ids("admin")).toEqual([own.id]);
  expect(await ids("support")).toEqual([own.id, ofColleague.id].sort());
  expect(await ids("platform")).toEqual([own.id, ofColleague.id, elsewhere.id].sort());
  expect(await app.ask("platform", "support.tickets", { companyId: "company-other", status: "risolto" })).toEqual([]);

  // Reading and writing must give the same refusal, so four requests are tried with each ticket.
  // The unknown id is asked for by platform, who sees both companies, so that a lack of access
  // can't be the cause.
  const refusals: [userId: string, SupportTicket, refusal: string][] = [
    ["admin", ofColleague, "soltanto le richieste di assistenza create dal tuo account"],
    ["support", elsewhere, "Accesso negato ai dati di un'altra azienda."],
    ["platform", { ...own, id: "unknown" }, "Ticket di assistenza non trovato."],
  ];
  for (const [userId, { id: ticketId }, refusal] of refusals) {
    await expect(app.ask(userId, "support.messages", { ticketId })).rejects.toThrow(refusal);
    await expect(app.ask(userId, "support.checklist", { ticketId })).rejects.toThrow(refusal);
    await expect(app.command(userId, "support.addMessage", { ticketId, body: "Salve" })).rejects.toThrow(refusal);
    await expect(app.command(userId, "support.markRead", { ticketId })).rejects.toThrow(refusal);
  }
});

test("operators sort tickets: what they don't send stays as it is", async () => {
  const customerCare = { id: "manager", roleIds: ["role-customer-care-manager"], fullName: "Responsabile" };
  const users = office().users.map((user) => (user.id === "studio" ? { ...user, ...customerCare } : user));
  const app = application({ users });
  const ticket = await ask(app);
  const update = (changes: object) =>
    app.command("support", "support.updateTicket", { ticketId: ticket.id, ...changes });

  // At half past eleven it shows that deadlines count from the ticket's creation at 10:00: critica
  // gives 2 hours, so 12:00 and not 13:30.
  vi.setSystemTime("2026-03-10T11:30:00.000Z");
  expect(await update({ priority: "critica" })).toMatchObject({ slaDueAt: "2026-03-10T12:00:00.000Z" });
  expect(await update({ priority: "bassa" })).toMatchObject({ slaDueAt: "2026-03-12T10:00:00.000Z" });

  const tags = ["", " urgente ", " ", ...Array.from({ length: 15 }, (_, place) => `${place}`)];
  // Sixteen tags are left without the blank ones, and the first 12 are kept: urgente and 0 to 10.
  expect((await update({ tags, assignedUserId: "manager" })).tags).toEqual(["urgente", ...tags.slice(3, 14)]);
  expect(await update({ status: "risolto" })).toMatchObject({
    priority: "bassa",
    assignedUserName: "Responsabile",
    resolvedAt: "2026-03-10T11:30:00.000Z",
  });
  // null takes the operator away, while a field that is left out stays, as the tags do. Leaving
  // risolto drops resolvedAt.
  const reopened = await update({ status: "in_lavorazione", assignedUserId: null });
  expect([reopened.resolvedAt, reopened.assignedUserId, reopened.assignedUserName]).toEqual([
    undefined,
    undefined,
    undefined,
  ]);
  expect(reopened.tags).toHaveLength(12);

  // admin exists but is no operator; nobody doesn't exist. The status sent along must not be
  // applied either, which the last check shows.
  for (const assignedUserId of ["admin", "nobody"]) {
    await expect(update({ assignedUserId, status: "risolto" })).rejects.toThrow("operatore Customer Care valido");
  }
  expect(ticketOf(app, ticket).status).toBe("in_lavorazione");
});

test("the checklist of a ticket is the operators' own", async () => {
  const app = application();
  const [{ id: ticketId }, other] = [await ask(app), await ask(app)];
  // One command does three things: a label adds an item, an itemId alone flips it, and completed
  // sets it to the given value.
  const toggle = (more: object) => app.command("support", "support.toggleChecklist", { ticketId, ...more });

  const item = await toggle({ label: " Verificare la ricevuta " });
  expect(item).toMatchObject({ ticketId, label: "Verificare la ricevuta", completed: false });
  expect(await toggle({ itemId: item.id })).toMatchObject({ completed: true, completedByUserId: "support" });
  expect(await toggle({ itemId: item.id, completed: true })).toMatchObject({ completed: true });
  // Back to the first state in full: completedByUserId has no value again.
  expect(await toggle({ itemId: item.id })).toEqual(item);
  // An item of another ticket is not found under this one, so the command takes the request for a
  // new item and asks for its text.
  await expect(toggle({ itemId: item.id, ticketId: other.id })).rejects.toThrow("Inserisci il testo della checklist.");

  expect(await app.ask("support", "support.checklist", { ticketId })).toHaveLength(1);
  expect(await app.ask("admin", "support.checklist", { ticketId })).toEqual([]);
});

test("the customer alone gives and takes his consent", async () => {
  const app = application();
  const { id: ticketId } = await ask(app);
  const answer = (userId: string, action: "grant" | "revoke", expiresAt?: string) =>
    app.command(userId, "support.updateAccessGrant", { ticketId, action, expiresAt });

  const asked = await app.command("support", "support.requestAccess", { ticketId, scopes: [" log ", " "] });
  const request = { scopes: ["log"], requestedAt: "2026-03-10T10:00:00.000Z" };
  expect(asked.accessGrant).toEqual({ status: "richiesto", ...request });
  for (const operator of ["support", "platform"]) {
    await expect(answer(operator, "grant")).rejects.toThrow("concesso o revocato dal cliente autorizzato");
  }
  // Without an expiry of its own the consent lasts one hour.
  const granted = { ...request, grantedAt: "2026-03-10T10:00:00.000Z", expiresAt: "2026-03-10T11:00:00.000Z" };
  expect((await answer("admin", "grant")).accessGrant).toEqual({ status: "concesso", ...granted });
  const revokedAt = "2026-03-10T10:00:00.000Z";
  // Revoking keeps the dates of the grant and adds its own; granting again removes revokedAt.
  expect((await answer("admin", "revoke")).accessGrant).toEqual({ status: "revocato", ...granted, revokedAt });
  const expiresAt = "2026-03-10T12:00:00.000Z";
  expect((await answer("admin", "grant", expiresAt)).accessGrant).toEqual({
    status: "concesso",
    ...granted,
    expiresAt,
  });
});

// Before the sign-in

const helpMe = {
  name: " Anna   Rossi ",
  email: " Admin@Telvara.test ",
  subject: "Non  riesco ad entrare",
  message: "Ho perso la password.\nChe cosa faccio?",
  website: "",
};

/**
 * Goes in through handle and names no user, since nobody is signed in yet.
 */
function askOutside(app: App, request: Partial<typeof helpMe> = {}) {
  const payload = { ...helpMe, ...request };
  return app.handle("tlr:command", { name: "support.createPreloginTicket", payload });
}

test("who can't sign in leaves a request, which is his own under the address of an active user", async () => {
  // operator is made inactive, so a request under his address must not become his.
  const users = office().users.map((user) => (user.id === "operator" ? { ...user, active: false } : user));
  const app = application({ users });

  const receipt = await askOutside(app);
  const [ticket] = app.data.supportTickets;
  expect(receipt).toEqual({
    code: expect.stringMatching(/^TLR-ACCESS-20260310-[0-9A-F]{6}$/),
    createdAt: "2026-03-10T10:00:00.000Z",
    message: expect.stringContaining("Solo un amministratore di questo archivio può darti una nuova password."),
  });
  // The name is the one typed in the form, with its inner blanks reduced to one, and the address
  // is trimmed and lowercased to find admin. The description keeps its line break.
  expect(ticket).toMatchObject({
    companyId: "company-initial",
    requesterUserId: "admin",
    requesterName: "Anna Rossi",
    requesterEmail: "admin@telvara.test",
    subject: "Non riesco ad entrare",
    description: helpMe.message,
    status: "da_assegnare",
    priority: "media",
    category: "accesso",
    tags: ["pre-login"],
    slaDueAt: "2026-03-11T10:00:00.000Z",
  });
  expect(app.data.securityEvents[0]).toMatchObject({ action: "support.createPreloginTicket", status: "success" });
  // The address points to admin, but nobody has signed in as him, so the event names no user.
  expect(app.data.securityEvents[0]!.userId).toBeUndefined();

  await askOutside(app, { email: "operator@telvara.test" });
  const [unknown] = app.data.supportTickets;
  expect([unknown!.companyId, unknown!.requesterUserId]).toEqual(["__prelogin__", undefined]);
  expect(await app.ask("admin", "support.tickets")).toMatchObject([{ id: ticket!.id }]);
  expect(await app.ask("support", "support.tickets")).toHaveLength(2);
  expect(await app.ask("support", "support.messages", { ticketId: unknown!.id })).toEqual([]);
  // The two requests from outside have codes of another form but count for the running number.
  expect(await ask(app)).toMatchObject({ code: "TLR-2026-00003" });
});

test("a request from outside is refused while something is wrong with it", async () => {
  const app = application();
  const secret = "Non inserire password, PIN, codici temporanei, token o chiavi API nella richiesta.";
  // The first case has a bad name too and shows that a filled website is answered first, with a
  // refusal that gives no detail. Secrets are found in subject and message, in upper or lower
  // case, with blanks around the sign and across a line break.
  const cases: [request: Partial<typeof helpMe>, refusal: string][] = [
    [{ website: "x", name: "" }, "Richiesta non valida."],
    [{ name: " A " }, "Inserisci un nome valido, da 2 a 80 caratteri."],
    [{ email: "anna@telvara" }, "Inserisci un indirizzo email valido."],
    [{ email: `${"a".repeat(150)}@telvara.test` }, "Inserisci un indirizzo email valido."],
    [{ subject: "Ciao" }, "Inserisci un oggetto da 5 a 120 caratteri."],
    [{ message: "a".repeat(2001) }, "Descrivi il problema usando da 10 a 2.000 caratteri."],
    [{ message: "Uso questa: PassWord = segreta" }, secret],
    [{ message: "Il codice di\nrecupero:1234 non va" }, secret],
    [{ subject: "La mia api_key: 77" }, secret],
  ];
  for (const [request, refusal] of cases) await expect(askOutside(app, request)).rejects.toThrow(refusal);
  expect(app.data.supportTickets).toEqual([]);
  // Words such as pin and password may be mentioned: it is a value after the colon that is
  // refused, and here only blanks follow.
  await askOutside(app, { message: "Il pin non arriva, la password: \n" });
});

test("a request of an operator who has left is to be assigned again", async () => {
  const app = application();
  const { id: ticketId } = await ask(app);
  // formerUserId null states that the ticket is thought to be free, so a second operator can't
  // take it over unawares.
  const assign = (assignedUserId: string) =>
    app.command("platform", "support.updateTicket", { ticketId, assignedUserId, formerUserId: null });
  await assign("support");
  await expect(assign("platform")).rejects.toThrow("La richiesta e gia in carico a Utente support.");

  await app.command("platform", "user.delete", { userId: "support" });
  const [ticket] = await app.ask("platform", "support.tickets");
  expect(ticket).not.toHaveProperty("assignedUserId");
  // The deletion has cleared the assignment, so the request that failed above now succeeds.
  expect(await assign("platform")).toMatchObject({ assignedUserId: "platform" });
});
