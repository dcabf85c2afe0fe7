/*
 * Feeds raw strings to the functions that turn mail text into messages, without a server or an
 * application. Headers are decoded and unfolded first, then a subject and its attachment names
 * give the kind of receipt and the invoice it names. The kind in turn decides whether the reader
 * is asked to act.
 */
import { describe, expect, it } from "vitest";
import { decodeMimeHeader, headerValue, parseFetchedPecHeaders } from "../../../main/services/pec/headers";
import { parseImapSearchIds } from "../../../main/services/pec/imap";
import { asSeenTo } from "../../../main/services/pec/outcomes";
import { classifyPecReceipt, findInvoiceIdForPecMessage } from "../../../main/services/pec/receipts";
import type { Invoice, PecMessage } from "../../../shared/contracts";
import { isCriticalPecMessage, isUnlinkedReceipt } from "../../../shared/pec";
import { books, invoice } from "../../support/books";

// In the third row "à" is split over two encoded words, C3 in one and A0 in the other, so bytes
// must be joined before they are decoded. The fourth does this across base64 and quoted-printable,
// and keeps the spaces around plain text. An unknown charset is read as UTF-8.
it.each([
  ["=?ISO-8859-15?Q?Citt=E0_=A4?=", "Città ¤"],
  ["=?windows-1252?Q?n=B0_5_=80?=", "n° 5 €"],
  ["=?utf-8?q?Citt=C3?= =?utf-8?q?=A0?=", "Città"],
  ["=?utf-8?b?w6g=?= =?utf-8?q?=C3=A9?= e =?utf-8?q?basta?=", "èé e basta"],
  ["=?ignoto?q?a=C3=A8?= ", "aè"],
  ["senza =? codici", "senza =? codici"],
])("decodes %j", (header, text) => {
  expect(decodeMimeHeader(header)).toBe(text);
});

it("reads headers that are folded, empty or missing", () => {
  const block = "* 1 FETCH (BODY[HEADER.FIELDS (SUBJECT)] {9}\r\nSUBJECT: uno\r\n\tdue\r\nTo:\r\nDate: mai\r\n\r\n)";
  expect(headerValue(block, "Subject")).toBe("uno due");
  expect(headerValue(block, "To")).toBe("");
  expect(headerValue(block, "From")).toBeUndefined();
  // Empties the subject. With no readable date either, the message still gets an id of 16 hex
  // digits, and the time of reading as its date.
  const [header] = parseFetchedPecHeaders(block.replace(": uno\r\n\tdue", ":"));
  expect(header).toMatchObject({ subject: "(senza oggetto)", from: "", to: [] });
  expect(header!.messageUid).toMatch(/^[0-9a-f]{16}$/);
  expect(Math.abs(Date.parse(header!.receivedAt) - Date.now())).toBeLessThan(5000);
});

// The digits in "3 EXISTS", in the tag and in "4 trovati" aren't ids and must be left out.
it.each([
  ["* 3 EXISTS\r\n* search 1 2 30\r\nTLR003 OK 4 trovati", ["1", "2", "30"]],
  ["* SEARCH\r\nTLR003 OK 4 trovati", []],
])("finds the ids of %j", (response, ids) => {
  expect(parseImapSearchIds(response)).toEqual(ids);
});

// A failed delivery also contains "consegna", so it has to win over a delivery. After a leading
// "ACCETTAZIONE:" comes the subject of the mail that was accepted, so "scarto" in it doesn't
// count.
it.each([
  ["Notifica di scarto", "scarto"],
  ["AVVISO DI MANCATA CONSEGNA", "mancata_consegna"],
  ["Messaggio non consegnato", "mancata_consegna"],
  ["Accettazione e consegna", "consegna"],
  ["ACCETTAZIONE: fattura", "accettazione"],
  ["AVVISO DI NON ACCETTAZIONE: fattura", "mancata_consegna"],
  ["ACCETTAZIONE: I: Notifica di scarto IT01234567890_A1B2C_NS_001.xml", "accettazione"],
  ["Buongiorno", "altro"],
])("takes %j for %s", (subject, type) => {
  expect(classifyPecReceipt(subject, [])).toBe(type);
});

it.each([
  ["AVVISO DI MANCATA CONSEGNA: Disdetta contratto", [], "nothing"],
  ["ACCETTAZIONE: Disdetta contratto", [], "nothing"],
  ["AVVISO DI MANCATA CONSEGNA: Invio fattura 99/2020", [], "attention"],
  ["AVVISO DI MANCATA CONSEGNA: invio file", ["IT01234567890_A1B2C.xml"], "attention"],
  ["ACCETTAZIONE: Fattura di agosto", [], "its invoice"],
])("%j with %j asks for %s", (subject, attachmentNames, asks) => {
  const receiptType = classifyPecReceipt(subject, attachmentNames);
  const status = receiptType === "mancata_consegna" ? "attenzione" : "da_leggere";
  const received = { subject, attachmentNames, receiptType, status, from: "posta-certificata@pec.example" };
  const message = asSeenTo(books(), received as PecMessage);
  const asked = isCriticalPecMessage(message) ? "attention" : isUnlinkedReceipt(message) ? "its invoice" : "nothing";
  // The status stays as stored even where nothing is asked: the undelivered "Disdetta contratto"
  // is still "attenzione", but isn't critical, as it concerns no invoice.
  expect([asked, message.status]).toEqual([asks, status]);
});

describe("the invoice that a message names", () => {
  // Traps for a loose match: a number without digits, the same number 12 at another company, and
  // 112, which contains 12.
  const data = books({
    invoices: [
      { id: "senza-numero", number: "-" },
      { id: "altrui", number: "12", companyId: "beta" },
      { id: "dodici", number: "12" },
      { id: "centododici", number: "112" },
      { id: "lettera", number: "FT-7/A", xmlHash: "ABCDEF0123456789" },
    ].map((parts: Partial<Invoice>) => invoice(parts)),
  });

  // A number must stand alone: "3-12" and the year "20261" match nothing. Case and separators may
  // differ, and the first 12 characters of the hash are enough.
  it.each([
    ["Consegna fattura n. 12/2026 del 5/3", "dodici"],
    ["Consegna fattura 112/2026", "centododici"],
    ["Fattura 12 - 2026", "dodici"],
    ["Fattura 3-12/2026", undefined],
    ["Fattura 12/20261", undefined],
    ["Fattura ft 7/a/2026", "lettera"],
    ["Ricevuta abcdef012345", "lettera"],
    ["Auguri per il 2026", undefined],
  ])("%s", (subject, id) => {
    expect(findInvoiceIdForPecMessage(data, "alfa", subject, [])).toBe(id);
  });
});
