/*
 * Runs the card commands of the board against a whole application, as different users of a firm,
 * and checks who may do what and what is stored. Each test calls `board` for an application of its
 * own and then sends commands through the helpers it returns. Results are read from the returned
 * card, from later questions to the application or directly from its data. Within a test the steps
 * build on each other, since each command works on what the earlier ones stored.
 */
import { expect, test } from "vitest";
import type { Commands, KanbanCard, KanbanStatus } from "../../../shared/contracts";
import { firmOn } from "../../support/firm";
import { application } from "../../support/requests";

type Payload = Commands["kanban.upsertCard"]["payload"];

/**
 * Sets up a fresh application on a fixed day, whose year shows in the card codes expected below,
 * such as ATT-2026-0001.
 */
function board() {
  const app = application(firmOn("2026-07-16"));
  const store = (userId: string, parts: Partial<Payload> = {}) => {
    // The parts come last, so they win over the defaults here and over the assignment below. A key
    // that is present but undefined wins as well: `{ companyId: undefined }` sends no company
    // instead of "alfa". Passing a stored card as parts brings its id along, which turns the
    // command into a change of that card.
    const card = { title: "Caricare F24", description: "", status: "doing", priority: "high", tags: [], ...parts };
    const assignment = { assignee: "cliente", visibility: "cliente_studio", companyId: "alfa" };
    return app.command(userId, "kanban.upsertCard", { ...assignment, ...card } as Payload);
  };
  // Like the two helpers below, this takes just the id from the card, so an object from an earlier
  // step serves as well as the latest one.
  const move = (userId: string, { id: cardId }: KanbanCard, status: KanbanStatus) =>
    app.command(userId, "kanban.moveCard", { cardId, status });
  const take = (userId: string, { id: cardId }: KanbanCard) => app.command(userId, "kanban.takeCard", { cardId });
  const remove = (userId: string, { id: cardId }: KanbanCard) => app.command(userId, "kanban.deleteCard", { cardId });
  return { app, store, move, take, remove };
}

/**
 * The history grows at its end, so the last entry tells how the latest command was understood. It
 * is undefined for an empty history.
 */
const lastStep = ({ history }: KanbanCard) => history.at(-1)?.action;

test("a card of somebody who has left is nobody's: it waits for those who manage the board, who can take it", async () => {
  const { app, store, take } = board();
  const card = await store("partner", { assignee: "commercialista" });
  await take("assistant", card);
  // Counts the card in two places: in the day of the given user, and in the studio's cases, which
  // are asked for as "partner" whoever the user is. Hence [0, 1] means that the card is an open
  // case but not on this user's list.
  const dayOf = async (userId: string) => {
    const [{ items }, cases] = [await app.ask(userId, "work.today"), await app.ask("partner", "studio.cases")];
    return [items, cases].map((list) => list.filter(({ cardId }) => cardId === card.id).length);
  };
  // While the assistant holds the card, it is neither in the partner's day nor among the cases.
  expect(await dayOf("partner")).toEqual([0, 0]);
  await expect(take("partner", card)).rejects.toThrow("Scheda gia presa in carico da Sara Villa.");

  // Only the account is changed, behind the back of the commands; no command touches the card.
  // What the card shows from here on therefore follows from its holder being inactive.
  await app.store.mutate((draft) => {
    draft.users.find(({ id }) => id === "assistant")!.active = false;
  });
  expect(await dayOf("partner")).toEqual([1, 1]);
  expect(await dayOf("clerk")).toEqual([0, 1]);
  const [free] = await app.ask("partner", "kanban.cards");
  // The status stays "taken" although nobody holds the card any more. Whoever reads it has to go
  // by the lock and the missing holder, not by the status.
  expect(free).toMatchObject({ status: "taken", assignmentLocked: false });
  expect(free).not.toHaveProperty("assignedUserId");
  expect(free).not.toHaveProperty("takenInChargeAt");
  expect(await take("partner", card)).toMatchObject({ assignedUserId: "partner", takenInChargeByName: "Paola Conti" });
  // Checks the stored card, not the answer: taking the card over has to record a new time in the
  // data.
  expect(app.data.kanbanCards[0]!.takenInChargeAt).not.toBeUndefined();
  expect(await dayOf("bookkeeper")).toEqual([0, 1]);
});

test("clients ask for work; of a card that is there they change only comments and attachments", async () => {
  const { app, store, move } = board();
  // The clerk asks for a finished, private card assigned to the clerk. None of this is refused;
  // the values are replaced by those of a plain request to the studio, compared below.
  const asked = await store("clerk", {
    status: "done",
    visibility: "solo_studio",
    assignee: "contabile",
    assignedUserId: "clerk",
  });
  const request = { status: "todo", visibility: "cliente_studio", assignee: "commercialista", department: "cliente" };
  expect(asked).toMatchObject({ ...request, actionRequiredTo: "commercialista", code: "ATT-2026-0001" });
  expect(asked.assignedUserId).toBeUndefined();

  const file = { name: "f24.pdf", dataUrl: "data:application/pdf;base64," };
  const checklist = [{ text: "Fatto" }];
  // Sends the whole card with its id, as a page would. The new title and the checklist are dropped
  // without an error, while the comment and the attachment go through.
  const changed = await store("clerk", {
    ...asked,
    title: "Altro",
    checklist,
    comments: [{ content: "Ecco" }],
    attachments: [file],
  });
  expect(changed).toMatchObject({
    title: "Caricare F24",
    checklist: [],
    comments: [{ content: "Ecco" }],
    attachments: [{ name: "f24.pdf" }],
  });
  expect(lastStep(changed)).toBe("commented");

  const onlyStudio = "Puoi completare soltanto le attivita visibili";
  await expect(move("clerk", asked, "done")).rejects.toThrow(onlyStudio);
  // Handing the card back is what gives the client a say in its status: the same move to "done" is
  // refused above and succeeds below.
  const handedBack = await store("partner", { ...asked, actionRequiredTo: "cliente" });
  expect(lastStep(handedBack)).toBe("assigned");
  // Even then the client may complete the card but not move it to "doing".
  await expect(move("clerk", asked, "doing")).rejects.toThrow(onlyStudio);
  expect(lastStep(await move("clerk", asked, "done"))).toBe("completed");
  // All the commands of this test worked on one card; none of them created a second.
  expect(app.data.kanbanCards).toHaveLength(1);
});

// Follows one document request through upload, rejection, a second upload and verification. The
// card and the request are linked by the entity type and id, and each side changes the other: a
// file on the card moves the request on, and the verdict on the request moves the card.
test("a file on the card of a requested document hands it in, again after it was rejected, but not once it is verified", async () => {
  const { app, store } = board();
  const request = { companyId: "alfa", title: "Estratto conto", description: "", category: "banca" } as const;
  const { id: requestId } = await app.command("partner", "studio.upsertDocumentRequest", {
    ...{ ...request, priority: "high", visibility: "cliente_studio" },
  });
  const file = (name: string) => ({ name, dataUrl: "data:application/pdf;base64,JVBERg==" });
  const stored = () => app.data.studioDocumentRequests[0];
  // The default is evaluated at each call, so a verdict concerns the file stored at that moment
  // unless another id is passed.
  const judge = (status: "respinta" | "verificata", fileId = stored()?.fileId) =>
    app.command("partner", "studio.updateDocumentRequestStatus", {
      ...{ requestId, status, fileId, responseNote: "Manca maggio" },
    });

  const { id } = await store("clerk", {
    linkedEntityType: "document",
    linkedEntityId: requestId,
    attachments: [file("a")],
  });
  expect(stored()).toMatchObject({ status: "caricata", attachmentName: "a" });
  // Kept before the second upload replaces it, to try a verdict on a file that is no longer the
  // current one.
  const { fileId: seen } = stored()!;
  await judge("respinta");
  // A comment alone must not count as handing in, or a rejected request would look answered
  // without a new file.
  await app.command("clerk", "kanban.upsertCard", { id, comments: [{ content: "Arriva" }] });
  expect(stored()?.status).toBe("respinta");
  await app.command("clerk", "kanban.upsertCard", { id, attachments: [file("b")] });
  expect(stored()).toMatchObject({ status: "caricata", attachmentName: "b" });
  // A verdict names the file it was formed on. Neither the id of file "a" nor an empty id fits
  // once "b" is there, so nobody can verify a document they haven't seen. The empty string doesn't
  // trigger the default of `judge`, which applies to undefined alone.
  for (const former of [seen, ""]) {
    await expect(judge("verificata", former)).rejects.toThrow("e arrivato un altro file");
  }
  expect(stored()?.status).toBe("caricata");
  expect(app.data.kanbanCards[0]).toMatchObject({ id, status: "todo" });
  await judge("verificata");
  expect(app.data.kanbanCards[0]).toMatchObject({ id, status: "done", completedAt: expect.any(String) });
  // The command itself succeeds, but the request keeps "b", the file that was verified.
  await app.command("clerk", "kanban.upsertCard", { id, attachments: [file("c")] });
  expect(stored()).toMatchObject({ status: "verificata", attachmentName: "b" });
});

test("a card stays with its client unless who manages the board says otherwise", async () => {
  const { store, take } = board();
  const card = await store("partner", { companyId: "beta", assignedUserId: "assistant" });
  // A missing company means no change, not a card without a client.
  expect(await store("partner", { ...card, companyId: undefined })).toMatchObject({ companyId: "beta" });
  // The refusal concerns the assigned assistant, who must be linked to the company the card moves
  // to.
  await expect(store("partner", { ...card, companyId: "gamma" })).rejects.toThrow("non e collegato a questa azienda");
  const moved = await store("partner", { ...card, companyId: "alfa" });
  // The code survives the move, although each company numbers its cards separately.
  expect(moved).toMatchObject({ companyId: "alfa", code: card.code });
  // The clerk's attempt to move the card resolves instead of failing, and the company is ignored.
  await expect(store("clerk", { ...card, companyId: "beta" })).resolves.toMatchObject({ companyId: "alfa" });
  await expect(take("bookkeeper", await store("partner", { companyId: "beta" }))).rejects.toThrow("Accesso negato");
});

test("who has taken a card keeps it", async () => {
  const { store, take } = board();
  const card = await store("partner");
  const taken = await take("partner", card);
  expect(taken).toMatchObject({ status: "taken", assignee: "commercialista", takenInChargeByName: "Paola Conti" });
  // Managing users gives no right to take a card from its holder either. The clerk below is turned
  // away for a different reason, the role.
  for (const other of ["bookkeeper", "user-admin"]) {
    await expect(take(other, card)).rejects.toThrow("Scheda gia presa in carico da Paola Conti.");
  }
  await expect(take("clerk", card)).rejects.toThrow("riservata a contabili");
  // Taking a card twice is harmless to its holder: the time of the first taking stays.
  expect((await take("partner", card)).takenInChargeAt).toBe(taken.takenInChargeAt);

  // The lock covers the assignment and not the rest of the card. The same user may change the
  // title below, because that command repeats the assignment as it is, and "user-admin" may even
  // reassign the card.
  await expect(store("bookkeeper", { ...taken, assignedUserId: "bookkeeper" })).rejects.toThrow(
    "L'assegnazione e bloccata",
  );
  expect(lastStep(await store("bookkeeper", { ...taken, title: "F24 di luglio" }))).toBe("updated");
  expect(lastStep(await store("user-admin", { ...taken, assignedUserId: "bookkeeper" }))).toBe("assigned");
});

test("comments are signed by who writes them and never lost", async () => {
  const { store } = board();
  const comments = Array.from({ length: 120 }, (_, index) => ({ id: `c${index}`, content: `Commento ${index}` }));
  const card = await store("partner", { comments: comments.slice(0, 2) });
  expect(card.comments[0]).toMatchObject({ id: "c0", authorUserId: "partner", authorName: "Paola Conti" });

  const forged = { authorUserId: "partner", authorName: "Paola Conti", content: "Va bene cosi" };
  // The clerk leaves out comment c0, rewrites c1, signs a new comment as the partner and adds a
  // blank one. The outcome below: c0 and c1 stay as they were, the new one bears the clerk's own
  // name, and the blank one is dropped.
  const answered = await store("clerk", {
    ...card,
    comments: [{ ...card.comments[1], content: "Altro" }, forged, { content: " " }],
  });
  expect(answered.comments.map(({ authorName, content }) => `${authorName}: ${content}`)).toEqual([
    "Paola Conti: Commento 0",
    "Paola Conti: Commento 1",
    "Carlo Alfieri: Va bene cosi",
  ]);

  // Three comments are stored already and 117 are added, c3 to c119, which makes 120.
  const full = await store("partner", { ...card, comments: [...answered.comments, ...comments.slice(3)] });
  expect(full.comments).toHaveLength(120);
  const latest = await store("partner", { ...full, comments: [...full.comments, { content: "Ultimo" }] });
  // A page that has not loaded since sends what was cut off in the meantime.
  const stale = await store("clerk", { ...full, comments: full.comments });
  // The old page must not bring the dropped comment back as if the clerk had just written it, so
  // the list has to equal the latest one entry for entry.
  expect(stale.comments).toEqual(latest.comments);
});

test("what two people change at the same time both stays", async () => {
  const { app, store } = board();
  const { id, checklist } = await store("partner", {
    checklist: [{ text: "Modello" }, { text: "Quietanza" }, { text: "Invio" }],
  });
  const [form, receipt, sending] = checklist;
  // Commands may carry just the parts that change. Checklist items are matched by id, so this
  // ticks "Modello" without mentioning the other two.
  await app.command("partner", "kanban.upsertCard", { id, checklist: [{ id: form!.id, done: true }] });
  await app.command("assistant", "kanban.upsertCard", { id, comments: [{ content: "Pagato" }] });
  // The assistant's list lacks "Modello", which stays ticked: an absent item is kept, and an empty
  // text is what removes one. An entry without an id becomes a new item.
  const card = await app.command("assistant", "kanban.upsertCard", {
    id,
    checklist: [{ id: receipt!.id, done: true }, { id: sending!.id, text: "" }, { text: "Archivio" }],
  });
  expect(card.checklist.map(({ text, done }) => `${text} ${done}`)).toEqual([
    "Modello true",
    "Quietanza true",
    "Archivio false",
  ]);
  expect(card).toMatchObject({ title: "Caricare F24", comments: [{ content: "Pagato" }] });
  // An unknown id is an error and doesn't create a card.
  await expect(app.command("partner", "kanban.upsertCard", { id: "gone", comments: [] })).rejects.toThrow(
    "Scheda non trovata.",
  );
});

test("a card says when it was completed and archived, until it is opened again", async () => {
  const { store, move } = board();
  let card = await store("partner");
  // The rows form one chain, each starting from the status the row before left, so they can't be
  // reordered. Archiving a completed card keeps its completion, completing an archived one ends
  // the archiving, and "cancelled" clears both, which the history calls "reopened". The last row
  // starts from a card that is neither completed nor archived, hence a mere "status_changed".
  const steps: [status: KanbanStatus, action: string, completed: boolean, archived: boolean][] = [
    ["archived", "archived", false, true],
    ["done", "completed", true, false],
    ["archived", "archived", true, true],
    ["cancelled", "reopened", false, false],
    ["todo", "status_changed", false, false],
  ];
  for (const [status, action, completed, archived] of steps) {
    card = await move("partner", card, status);
    expect([lastStep(card), Boolean(card.completedAt), Boolean(card.archivedAt)], status).toEqual([
      action,
      completed,
      archived,
    ]);
  }
});

test("an empty cover or due date is taken away, an absent cover stays", async () => {
  const { store } = board();
  const card = await store("partner", { coverColor: "#176b87", dueDate: "2026-08-20", startDate: "2026-07-01" });
  // The three fields follow different rules: an undefined cover is kept, an empty due date is
  // removed, and an empty start date changes nothing.
  const kept = await store("partner", { ...card, coverColor: undefined, dueDate: "", startDate: "" });
  expect(kept).toMatchObject({ coverColor: "#176b87", startDate: "2026-07-01" });
  expect(kept.dueDate).toBeUndefined();
  expect((await store("partner", { ...card, coverColor: "" })).coverColor).toBeUndefined();
});

test("no new card gets the code of one that is there", async () => {
  const { store, remove } = board();
  // Three cards are created in turn, and the middle one is picked so that its removal leaves a
  // gap: 0001 and 0003 remain.
  const [, second] = [await store("partner"), await store("partner"), await store("partner")];
  await expect(remove("clerk", second!)).rejects.toThrow("possono eliminare una scheda operativa");
  await remove("partner", second!);
  // Counting the remaining cards would give 0003 again, which is in use. The new code follows the
  // highest one instead, and "beta" has a count of its own.
  expect(await store("partner")).toMatchObject({ code: "ATT-2026-0004" });
  expect(await store("partner", { companyId: "beta" })).toMatchObject({ code: "ATT-2026-0001" });
});

test("what the studio keeps to itself exists for the studio alone", async () => {
  const { app, store, move, take, remove } = board();
  const card = await store("partner", { visibility: "solo_studio" });
  expect(card.department).toBe("studio");
  // The firm's bookkeeper sees the private card, whereas the manager gets an empty list and not an
  // error.
  expect(await app.ask("bookkeeper", "kanban.cards")).toHaveLength(1);
  expect(await app.ask("manager", "kanban.cards")).toEqual([]);
  await expect(move("manager", card, "done")).rejects.toThrow("Scheda privata studio non modificabile.");
  await expect(take("manager", card)).rejects.toThrow("Scheda privata studio non accessibile.");
  await expect(remove("manager", card)).rejects.toThrow("Scheda privata studio non eliminabile.");
  await expect(store("manager", { ...card, title: "Mia" })).rejects.toThrow("Scheda privata studio non modificabile.");
  // Creating a private card is refused outright here, whereas the clerk's request above was turned
  // into a shared card.
  await expect(store("manager", { visibility: "solo_studio" })).rejects.toThrow("possono creare schede private studio");
});
