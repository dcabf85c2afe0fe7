/*
 * Checks how files travel between the archive and a page. A list gives a short reference where the
 * record holds a data URL, "file.content" turns that reference into the content for whoever is
 * shown the record, and a record saved with references keeps what the archive holds. archive()
 * builds a new application for each test, with files in a cash document, a document request, a
 * card and the company logos.
 */
import { expect, test } from "vitest";
import type { CashLedgerDocument, Commands, KanbanCard, StudioDocumentRequest } from "../../../shared/contracts";
import { application, office } from "../../support/requests";

const companyId = "company-initial";
/**
 * Repeating the text 500 times makes even "F24" 1500 bytes, or 2000 characters in base64, so a
 * list that still carried the content would break the limit of 200 characters.
 */
const pdf = (text: string) => `data:application/pdf;base64,${Buffer.from(text.repeat(500)).toString("base64")}`;

const document = { id: "d1", companyId, date: "2026-03-01", attachmentName: "a.pdf", attachmentDataUrl: pdf("F24") };
const request = { id: "r1", companyId, title: "Contratto", status: "richiesta", priority: "high" };
const card = {
  ...{ id: "c1", companyId, title: "Bilancio", description: "", status: "todo", priority: "high", tags: [] },
  ...{ assignee: "cliente", visibility: "solo_studio", checklist: [], comments: [], history: [] },
  attachments: [
    { id: "a1", name: "uno.pdf", dataUrl: pdf("uno"), createdAt: "" },
    { id: "a2", name: "due.pdf", dataUrl: pdf("due"), createdAt: "" },
  ],
};

function archive() {
  return application({
    companies: office().companies.map((company) => ({ ...company, logoDataUrl: "data:image/png;base64,iVBORw0=" })),
    cashLedgerDocuments: [document as unknown as CashLedgerDocument],
    studioDocumentRequests: [{ ...request, attachmentDataUrl: pdf("contratto") } as unknown as StudioDocumentRequest],
    kanbanCards: [card as unknown as KanbanCard],
  });
}

test("lists say that there is a file, and give it to whoever is shown the record", async () => {
  const app = archive();
  const [listed] = await app.ask("accountant", "cash.documents");
  expect(listed!.attachmentName).toBe("a.pdf");
  expect(listed!.attachmentDataUrl!.length).toBeLessThan(200);
  expect(await app.ask("accountant", "file.content", { file: listed!.attachmentDataUrl! })).toBe(pdf("F24"));

  const [shown] = await app.ask("accountant", "kanban.cards");
  // The second of two attachments, so a reference that led only to the card could give back the
  // wrong file.
  const file = shown!.attachments[1]!.dataUrl!;
  expect(await app.ask("accountant", "file.content", { file })).toBe(pdf("due"));
  // The studio's own card doesn't exist for the client, nor the cash book for whoever has no access to it.
  await expect(app.ask("admin", "file.content", { file })).rejects.toThrow("non e piu disponibile");
  const hidden = { file: listed!.attachmentDataUrl! };
  await expect(app.ask("operator", "file.content", hidden)).rejects.toThrow("Permesso insufficiente");
  // The platform user is shown a second company; its reference, passed to an administrator who
  // doesn't work there, must be worth nothing.
  const [, other] = await app.ask("platform", "companies.list");
  await expect(app.ask("admin", "file.content", { file: other!.logoDataUrl! })).rejects.toThrow(
    "non e piu disponibile",
  );
});

test("a record that comes back without the content of its files keeps them", async () => {
  const app = archive();
  const [shown] = await app.ask("accountant", "kanban.cards");
  const [first, second] = shown!.attachments;
  const added = { ...first!, id: "a3", name: "tre.pdf", dataUrl: pdf("tre") };
  // The first attachment is left out, the second goes back with its reference only, and the third
  // brings its content. So "uno" must go, "due" be filled in from the archive, and "tre" be stored
  // as sent.
  const saved = await app.command("accountant", "kanban.upsertCard", { ...shown!, attachments: [second!, added] });

  expect(app.data.kanbanCards[0]!.attachments.map(({ dataUrl }) => dataUrl)).toEqual([pdf("due"), pdf("tre")]);
  // Two contents of 2000 characters each would exceed this, so the answer has to carry references
  // as well.
  expect(JSON.stringify(saved).length).toBeLessThan(3000);

  const reversed = await app.command("accountant", "cash.reverseDocument", { documentId: document.id });
  expect(JSON.stringify(reversed).length).toBeLessThan(1000);
  expect(app.data.cashLedgerDocuments[0]).toMatchObject({ attachmentDataUrl: pdf("F24") });

  const [asked] = await app.ask("studio", "studio.documentRequests");
  await app.command("studio", "studio.upsertDocumentRequest", { ...asked!, title: "Contratto firmato" });
  expect(app.data.studioDocumentRequests[0]).toMatchObject({ attachmentDataUrl: pdf("contratto") });
});

test("a picture is another one for the page as soon as its content is", async () => {
  const app = archive();
  const logoOf = async () => (await app.ask("admin", "companies.list"))[0]!.logoDataUrl;
  const before = await logoOf();
  expect(await logoOf()).toBe(before);
  // The new data URL has the same length and differs in one letter, so a reference made from the
  // length alone wouldn't change.
  await app.store.mutate((draft) => {
    draft.companies[0]!.logoDataUrl = "data:image/png;base64,iVBORx0=";
  });
  expect(await logoOf()).not.toBe(before);
});

test("a file counts with what it holds, whatever the page says of its size", async () => {
  const app = archive();
  const withFile = (bytes: number) => {
    const attachmentDataUrl = `data:application/pdf;base64,${Buffer.alloc(bytes).toString("base64")}`;
    const file = { attachmentName: "video.pdf", attachmentSize: 1, attachmentDataUrl };
    const { title, description, status, priority, tags, assignee, visibility } = card;
    const task = { title, description, companyId, priority, visibility };
    const entered = { date: "2026-03-05", type: "scontrino", direction: "uscita", subjectName: "Neri", vatRate: 22 };
    const booked = { paymentStatus: "pagato", accountCode: "610.001", deductible: "si", amount: 100 };
    return {
      "cash.createDocument": { ...entered, ...booked, companyId, category: "Carta", description: "Carta", ...file },
      "studio.upsertDocumentRequest": { ...task, category: "banca", ...file },
      "kanban.upsertCard": {
        ...{ ...task, status, tags, assignee },
        attachments: [{ name: file.attachmentName, size: 1, dataUrl: attachmentDataUrl }],
      },
      "support.createTicket": { companyId, subject: "Fattura", description: "Non si apre la fattura.", ...file },
      "support.addMessage": { ticketId: app.data.supportTickets[0]?.id, body: "Ecco", ...file },
    } as unknown as Commands;
  };
  // The limit itself, 5,242,880 bytes, is accepted and one byte more is refused. The size stored
  // is counted from the content, not the 1 that the page claims.
  const largest = 5 * 1024 * 1024;
  // Tickets are created before messages are added, in the order of the keys, and withFile is
  // called again for each request so that it finds the ticket's id by then.
  for (const name of Object.keys(withFile(1)) as (keyof Commands)[]) {
    const send = (bytes: number) => app.command("platform", name, withFile(bytes)[name] as never);
    const stored = await send(largest);
    expect(JSON.stringify(stored), name).toMatch(/"(attachmentS|s)ize":5242880/);
    await expect(send(largest + 1), name).rejects.toThrow("limite 5 MB");
  }
});
