/*
 * Takes requests for client documents from creation to archiving and checks who may do which step.
 * Each test builds an archive with books, runs the services through archive.change and compares
 * the returned request or archive.data afterwards. The order of steps matters: a file must be
 * attached before a request is verified, and it must be verified before it is archived. Listing is
 * checked for what a client may see and for its sort order.
 */
import { expect, test } from "vitest";
import {
  listStudioDocumentRequests,
  updateStudioDocumentRequestStatus,
  upsertStudioDocumentRequest,
} from "../../../main/services/studio/document-requests";
import type { DocumentRequestStatus } from "../../../shared/contracts";
import { accountant, books, keeping } from "../../support/books";

/**
 * Takes over the accountant's fields, then narrows company, role and permissions. With alfa as his
 * one company, the refusals below come from his rights or from the input, not from a foreign
 * company.
 */
const client = {
  ...accountant,
  companyIds: ["alfa"],
  roleIds: ["role-operator"],
  permissionCodes: ["reports:read"],
};
/**
 * The spaces around the title are deliberate: the stored title is expected without them.
 */
const statement = {
  title: " Estratto conto ",
  description: "",
  category: "banca",
  priority: "high",
  visibility: "cliente_studio",
} as const;
const file = { attachmentName: "conto.pdf", attachmentDataUrl: "data:application/pdf;base64,AA==" };

test("a document is asked for, handed in, verified and archived, and every judgement leaves a note", () => {
  const archive = keeping(books());
  const { id } = archive.change(upsertStudioDocumentRequest, { ...statement, companyId: "beta" });
  const judge = (status: DocumentRequestStatus, responseNote?: string) =>
    archive.change(updateStudioDocumentRequestStatus, { requestId: id, status, responseNote });
  expect(archive.data.studioDocumentRequests[0]).toMatchObject({ title: "Estratto conto", status: "richiesta" });
  expect(() => judge("verificata")).toThrow("Allega il documento prima di verificarlo o archiviarlo.");

  // Without its company the request stays with the client that it was made to.
  const handedIn = archive.change(upsertStudioDocumentRequest, { ...statement, id, status: "caricata", ...file });
  expect(handedIn).toMatchObject({
    companyId: "beta",
    requestedByName: "Anna Bianchi",
    uploadedAt: expect.any(String),
  });
  // Handing in leaves the status at caricata, so archiving is still refused although the file is
  // there.
  expect(() => judge("archiviata")).toThrow("Verifica il documento prima di archiviarlo.");

  // The note is trimmed, and the verification after it passes none, so "Manca marzo" has to
  // survive from the rejection.
  judge("respinta", " Manca marzo ");
  expect(judge("verificata")).toMatchObject({ responseNote: "Manca marzo", completedAt: expect.any(String) });
  const { archivedAt } = judge("archiviata");
  // An array in toMatchObject must also match in length: three judgements leave two notes, as
  // verifying and archiving share the closing one.
  expect(archive.data.professionalNotes).toMatchObject([
    {
      companyId: "beta",
      visibility: "studio",
      status: "chiusa",
      content: `Richiesta documento chiusa dal professionista. Manca marzo [studio-request:${id}]`,
    },
    { visibility: "cliente", status: "aperta", title: "Documento respinto: Estratto conto" },
  ]);

  const again = archive.change(upsertStudioDocumentRequest, { ...statement, id, status: "caricata", ...file });
  // A new hand-in clears completedAt but keeps the earlier archivedAt.
  expect(again).toMatchObject({ status: "caricata", completedAt: undefined, archivedAt });
});

test("a client hands in, the studio judges", () => {
  const archive = keeping(books({ users: [{ id: "user-anna", fullName: "Anna", companyIds: ["beta"] }] }));
  const hidden = archive.change(upsertStudioDocumentRequest, {
    ...statement,
    visibility: "solo_studio",
    companyId: "alfa",
  });
  // Each case changes one thing in an otherwise acceptable request. Anna exists but belongs to
  // beta, so she fails on the company, whereas "nobody" fails on the lookup.
  const refused: [object, string][] = [
    [{ title: "" }, "Titolo richiesta documento obbligatorio."],
    [{ visibility: "solo_studio" }, "possono creare richieste private studio."],
    [{ id: hidden.id }, "Richiesta privata studio non modificabile."],
    [
      { status: "verificata", ...file },
      "Solo contabili, commercialisti e amministratori autorizzati possono verificare",
    ],
    [{ assignedUserId: "nobody" }, "Utente assegnato non trovato."],
    [{ assignedUserId: "user-anna" }, "L'utente assegnato non e collegato a questa azienda."],
  ];
  for (const [parts, reason] of refused) {
    expect(() => archive.change(upsertStudioDocumentRequest, { ...statement, ...parts }, client)).toThrow(reason);
  }
  expect(() =>
    archive.change(updateStudioDocumentRequestStatus, { requestId: hidden.id, status: "respinta" }, client),
  ).toThrow("possono completare il flusso Studio.");
  // The private request belongs to the client's own company, so it is its visibility that hides
  // it.
  expect(listStudioDocumentRequests(archive.data, client, {})).toEqual([]);
});

test("a document is handed in although who was to bring it has left the company", () => {
  const left = { id: "r1", companyId: "alfa", assignedUserId: "gone", status: "richiesta" } as const;
  const archive = keeping(books({ studioDocumentRequests: [left] }));
  // The assignee is the one already stored. An unknown one newly chosen is refused in the test
  // above.
  const sent = { ...statement, id: "r1", assignedUserId: "gone", status: "caricata", ...file } as const;
  expect(archive.change(upsertStudioDocumentRequest, sent, client)).toMatchObject({ status: "caricata" });
});

test("what was handed in comes first, then what is urgent and due", () => {
  const request = { companyId: "alfa", visibility: "cliente_studio" } as const;
  // Stored in exactly the reverse of the expected order, so that an unsorted list fails. Status
  // outranks priority (a low "caricata" precedes a critical "richiesta"), priority outranks the
  // due date, and a request without a date follows a dated one.
  const data = books({
    studioDocumentRequests: [
      { ...request, id: "done", status: "verificata", priority: "critical" },
      { ...request, id: "some day", status: "richiesta", priority: "high" },
      { ...request, id: "in march", status: "richiesta", priority: "high", dueDate: "2026-03-01" },
      { ...request, id: "critical", status: "richiesta", priority: "critical" },
      { ...request, id: "rejected", status: "respinta", priority: "low" },
      { ...request, id: "handed in", status: "caricata", priority: "low" },
    ],
  });
  expect(listStudioDocumentRequests(data, accountant, {}).map(({ id }) => id)).toEqual([
    "handed in",
    "rejected",
    "critical",
    "in march",
    "some day",
    "done",
  ]);
});
