/*
 * Exercises saving and listing professional notes through an archive that applies each change and
 * holds the result in `archive.data`. Each test starts from fresh books, creates notes and feeds
 * the returned ids back in, either to edit a note or to attempt an edit that must fail. The acting
 * user's role and companies decide what is listed and what is refused.
 */
import { expect, test } from "vitest";
import { listProfessionalNotes, upsertProfessionalNote } from "../../../main/services/studio/notes";
import { accountant, books, keeping } from "../../support/books";

const client = { ...accountant, id: "user-carlo", companyIds: ["alfa"], roleIds: ["role-operator"] };
const memo = {
  category: "fiscale",
  visibility: "studio",
  status: "aperta",
  title: " IVA ",
  content: " Chiedere ",
} as const;

test("a note stays with its client unless it is moved, and is signed by whoever changed it last", () => {
  const archive = keeping(books());
  const { id } = archive.change(upsertProfessionalNote, { ...memo, companyId: "beta" });
  // This edit names no company, so beta has to come from the stored note.
  const changed = archive.change(
    upsertProfessionalNote,
    { ...memo, id, title: "IVA di marzo" },
    {
      ...accountant,
      id: "user-nobody",
    },
  );
  expect(changed).toMatchObject({ id, companyId: "beta", title: "IVA di marzo", authorName: "Professionista" });
  expect(archive.change(upsertProfessionalNote, { ...memo, id, companyId: "alfa" })).toMatchObject({
    companyId: "alfa",
    content: "Chiedere",
    createdAt: changed.createdAt,
  });
  expect(archive.data.professionalNotes).toHaveLength(1);
});

test("what the studio notes for itself is hidden from its clients", () => {
  const archive = keeping(books());
  const privateNote = archive.change(upsertProfessionalNote, { ...memo, companyId: "alfa" });
  const shared = archive.change(upsertProfessionalNote, { ...memo, visibility: "cliente", companyId: "alfa" });
  archive.change(upsertProfessionalNote, { ...memo, visibility: "cliente", companyId: "beta" });
  expect(listProfessionalNotes(archive.data, client, {})).toEqual([shared]);
  // Listing another company gives an empty result, whereas saving into it throws.
  expect(listProfessionalNotes(archive.data, client, { companyId: "beta" })).toEqual([]);
  expect(listProfessionalNotes(archive.data, accountant, {})).toHaveLength(3);

  // Blank content is reported first, although this client could not write a studio note anyway.
  // The private note is refused for its stored visibility, even though the request asks for
  // `cliente`.
  const refused: [object, string][] = [
    [{ content: " " }, "Titolo e contenuto nota obbligatori."],
    [{ id: privateNote.id, visibility: "cliente" }, "Nota privata studio non modificabile."],
    [{ id: shared.id }, "Solo studio, contabili e amministratori possono creare note private studio."],
    [{ id: "n1", visibility: "cliente", companyId: "beta" }, "Accesso negato ai dati di un'altra azienda."],
  ];
  for (const [parts, reason] of refused) {
    expect(() => archive.change(upsertProfessionalNote, { ...memo, ...parts }, client)).toThrow(reason);
  }
});
