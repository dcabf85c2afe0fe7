/*
 * Imports invoices and credit notes as XML and checks how a note comes to point at the invoice it
 * corrects, through relatedInvoiceId. A reference in the note's file links it by itself, in either
 * order of import; a note without one is linked and unlinked by command, within the total of the
 * invoice. The last test asks for doubts about a file, which come back as sentences and not as a
 * failure.
 */
import { expect, test } from "vitest";
import type { Invoice } from "../../../shared/contracts";
import { receivedXml } from "../../support/received";
import { application } from "../../support/requests";

/**
 * With no date the inner && yields the empty string, so the Data element is left out and the note
 * cites its invoice by number alone.
 */
const names = (number: string, date = "") =>
  `<DatiFattureCollegate><IdDocumento>${number}</IdDocumento>${date && `<Data>${date}</Data>`}</DatiFattureCollegate>`;

const invoiceXml = receivedXml({ number: "41" });
const lastYear = receivedXml({ number: "41", date: "2025-03-10" });
const noteXml = (related = "") => receivedXml({ type: "TD04", number: "NC1", date: "2026-03-20", related });

test("a credit note finds its invoice, whichever is imported first", async () => {
  // The third field tells whether the note must end up linked. In "among equal numbers the last"
  // the invoice of 2025 is imported second, yet the note goes to that of 2026: the date of the
  // document decides, not the order of import.
  const cases: [name: string, files: string[], linked: boolean][] = [
    ["after it", [invoiceXml, noteXml(names("41"))], true],
    ["before it", [noteXml(names("41")), invoiceXml], true],
    ["of the same day", [invoiceXml, receivedXml({ type: "TD04", number: "NC1", related: names("41") })], true],
    ["by its date", [lastYear, noteXml(names("41", "2026-03-10")), invoiceXml], true],
    ["among equal numbers the last", [invoiceXml, lastYear, noteXml(names("41"))], true],
    ["not one of another date", [noteXml(names("41", "2026-03-09")), invoiceXml], false],
    [
      "not one of another supplier",
      [noteXml(names("41")), receivedXml({ number: "41", supplier: "01234567897" })],
      false,
    ],
    ["none without a reference", [invoiceXml, noteXml()], false],
  ];
  for (const [name, files, linked] of cases) {
    const app = application();
    for (const xml of files) await app.command("accountant", "invoice.importXml", { xml });
    const note = app.data.invoices.find(({ type }) => type === "TD04");
    // The year keeps the 2025 invoice, which has the same number 41, from being taken for the
    // expected target.
    const invoice = app.data.invoices.find(({ type, year }) => type === "TD01" && year === 2026);
    expect(note?.relatedInvoiceId, name).toBe(linked ? invoice?.id : undefined);
  }
});

test("a note without a reference is linked by hand, until the right invoice is found", async () => {
  const app = application();
  const take = (xml: string) => app.command("accountant", "invoice.importXml", { xml });
  const [one, other, foreign, small, note, named] = [
    await take(invoiceXml),
    await take(receivedXml({ number: "42" })),
    await take(receivedXml({ number: "1", supplier: "01234567897" })),
    await take(receivedXml({ number: "43", lines: [[100, 22]] })),
    await take(noteXml()),
    await take(receivedXml({ type: "TD04", number: "NC2", date: "2026-03-20", related: names("41", "2026-03-10") })),
  ];
  const link = (from: Invoice, to?: Invoice) =>
    app.command("accountant", "invoice.linkNote", { invoiceId: from.id, relatedInvoiceId: to?.id });
  // How much of each of the two invoices is covered by notes; one that is missing from the answer
  // counts as 0.
  const open = async () => {
    const settled = await app.ask("accountant", "invoices.settled");
    return [one, other].map(({ id }) => settled.find((record) => record.id === id)?.credited ?? 0);
  };

  expect(await open()).toEqual([1220, 0]);
  // NC2 cites 41 and has used up its 1220 already. Invoice 43 totals 100 + 22 = 122, too little
  // for a note of 1220.
  await expect(link(note, one)).rejects.toThrow("supererebbero il totale");
  await expect(link(note, small)).rejects.toThrow("supererebbero il totale");
  await expect(link(note, foreign)).rejects.toThrow("stessa controparte");
  await expect(link(note, named)).rejects.toThrow("stessa controparte");
  await expect(link(one, other)).rejects.toThrow("solo le note");
  // A reference in the file outranks the hand: NC2 names 41/2026 and cannot be moved to 42.
  await expect(link(named, other)).rejects.toThrow("La nota cita la fattura 41/2026");
  // Said twice, it counts once.
  for (const _ of ["first", "again"]) {
    expect(await link(note, other)).toMatchObject({ relatedInvoiceId: other.id });
  }
  expect(await open()).toEqual([1220, 1220]);
  expect(await link(note)).not.toHaveProperty("relatedInvoiceId");
  expect(await open()).toEqual([1220, 0]);
});

test("a file that is there already, or meant for another company, is told before it is imported", async () => {
  const app = application();
  const doubts = (xml: string, cycle?: "attiva") => app.ask("accountant", "invoice.importDoubts", { xml, cycle });
  const customer = app.data.companies[0]!.partitaIva;
  const received = receivedXml({ number: "41", customer });

  expect(await doubts(received)).toEqual([]);
  await app.command("accountant", "invoice.importXml", { xml: received });
  // Other goods under the same number, date and type are still the same invoice. The next two
  // checks change the year or the type, and the doubt is gone.
  expect(await doubts(received.replace("Merce", "Altra merce"))).toEqual([
    expect.stringMatching(/^Fattura 41\/2026 di Fornitore Srl c'e gia dal /),
  ]);
  expect(await doubts(receivedXml({ number: "41", customer, date: "2025-03-10" }))).toEqual([]);
  expect(await doubts(receivedXml({ number: "41", customer, type: "TD04" }))).toEqual([]);
  expect(await doubts(receivedXml({ customer: "11111111115" }))).toEqual([
    "E intestata a Cliente Srl (11111111115), non a Azienda iniziale S.r.l.",
  ]);
  expect(await doubts(receivedXml({ customer: "00000000000" }))).toEqual([]);
  // In the cycle "attiva" the company has to be the supplier, so the issuer is doubted here and
  // not the customer.
  expect(await doubts(receivedXml(), "attiva")).toEqual([
    "E stata emessa da Fornitore Srl (09876543217), non da Azienda iniziale S.r.l.",
  ]);
});
