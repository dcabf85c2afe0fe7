/*
 * Checks how a document becomes text and how one document becomes the next. The first test
 * compares the written bytes with `JSON.stringify` and reads them back from cut or differently
 * indented text. The second passes each change on as text to a copy, which must stay equal to the
 * document through a chain of random edits.
 */
import { expect, test } from "vitest";
import { createArchive } from "../../../bench/archive";
import { Random } from "../../../bench/random";
import { changedDocument, documentChange } from "../../../main/storage/document-change";
import { documentText, readDocument } from "../../../main/storage/document-text";
import type { Invoice } from "../../../shared/contracts";

const start = createArchive({ companies: 2, invoices: 40, movements: 60 });

function written(document: object): Buffer {
  return Buffer.concat([...documentText(document)]);
}

/**
 * The `causale` holds quotes, a line break and brackets indented like those of a document, so a
 * reader must not take text inside a string for structure.
 */
function touched(invoice: Invoice, step: number): Invoice {
  return { ...invoice, causale: `Passo ${step}: "perché"\n  "finto": [\n    },\n    {` };
}

test("a document is written indented by two blanks, and read again from pieces of any length", async () => {
  // Unlike filled records, `[]`, `null` and `{}` are written without line breaks inside.
  const document = { ...start, invoices: start.invoices.map(touched), customers: [], sdiLogs: [null, {}] };
  const text = written(document);
  expect(text.toString()).toBe(JSON.stringify(document, null, 2));

  for (const length of [1000, 77_777, text.length]) {
    const pieces = Array.from({ length: Math.ceil(text.length / length) }, (_, index) =>
      text.subarray(index * length, (index + 1) * length),
    );
    expect(await readDocument(pieces)).toEqual(document);
  }
  for (const indent of [0, 1, 4]) {
    expect(await readDocument([Buffer.from(JSON.stringify(document, null, indent))])).toEqual(document);
  }
});

/** What commands do to a list, several between two writes. */
const edits: ((invoices: Invoice[], random: Random, step: number) => Invoice[])[] = [
  (invoices, random, step) => [{ ...touched(invoices[0]!, step), id: random.id() }, ...invoices],
  (invoices, random, step) => invoices.with(random.integer(0, invoices.length - 1), touched(invoices[0]!, step)),
  (invoices, random) => invoices.toSpliced(random.integer(0, invoices.length - 1), 1),
  (invoices) => invoices.toReversed(),
  (invoices, random, step) => invoices.map((invoice) => (random.chance(0.1) ? touched(invoice, step) : invoice)),
];

test("a document follows every change, of which no more is written than what is new", async () => {
  const random = new Random(7);
  let document = start;
  let copy: object = structuredClone(start);
  for (let step = 0; step < 60; step += 1) {
    let { invoices } = document;
    for (let count = random.integer(1, 3); count > 0; count -= 1) {
      invoices = invoices.length > 0 ? random.pick(edits)(invoices, random, step) : start.invoices;
    }
    // `aiSettings` is a new object with equal content at each step; step 30 empties the list,
    // which the next edit fills from `start` again.
    const next = { ...document, invoices: step === 30 ? [] : invoices, aiSettings: { ...document.aiSettings } };
    // The copy learns of `next` only through the text of the change, so an error made in one step
    // is carried into the following ones.
    copy = changedDocument(copy, await readDocument(documentText(documentChange(document, next))));
    document = next;
    expect(copy).toEqual(document);
  }

  const edited = touched(start.invoices[5]!, 1);
  const invoices = [edited, ...start.invoices.with(5, edited)];
  // A pair is a range of the old list, as start and count: `[0, 5]` stands for invoices 0 to 4.
  // Only the edited invoice is written out, twice because it stands there twice.
  expect(documentChange(start, { ...start, invoices })).toEqual({
    invoices: [edited, [0, 5], edited, [6, start.invoices.length - 6]],
  });
});
