/*
 * Checks that the text of an archive, held in pieces, stays equal to its document while only
 * changes are applied to it. documentChange compares the last known document with the new one,
 * DocumentText applies the result, and the joined pieces are parsed and compared. Known and
 * document must advance together, or the next change would be computed against something the text
 * does not hold.
 */
import { expect, test } from "vitest";
import { createArchive } from "../../../bench/archive";
import { Random } from "../../../bench/random";
import { DocumentText, documentChange } from "../../../main/storage/archive-text";
import type { Invoice, Snapshot } from "../../../shared/contracts";

const start = createArchive({ companies: 2, invoices: 40, movements: 60 });

/**
 * Joins the bytes before decoding, so a letter of several bytes survives a piece boundary inside
 * it.
 */
function written(text: DocumentText): string {
  return Buffer.concat([...text.pieces()]).toString("utf8");
}

/**
 * The value imitates the layout of the file, with quotes, a line break, a key and a closing brace,
 * to mislead any search for record boundaries.
 */
function touched(invoice: Invoice, step: number): Invoice {
  return { ...invoice, causale: `Passo ${step}: "perché"\n  "finto": [\n    }` };
}

/** What commands do to a list, several between two writes. */
const edits: ((invoices: Invoice[], random: Random, step: number) => Invoice[])[] = [
  (invoices, random, step) => [{ ...touched(invoices[0]!, step), id: random.id() }, ...invoices],
  (invoices, random, step) => invoices.with(random.integer(0, invoices.length - 1), touched(invoices[0]!, step)),
  (invoices, random) => invoices.toSpliced(random.integer(0, invoices.length - 1), 1),
  (invoices) => invoices.toReversed(),
  (invoices, random, step) => invoices.map((invoice) => (random.chance(0.1) ? touched(invoice, step) : invoice)),
];

test.each(["read from a file", "sent by record"])("the text follows every change of a document %s", (origin) => {
  const random = new Random(7);
  const text = new DocumentText();
  // An empty known document makes the first change carry everything; after a read, the first
  // change is empty.
  let known: Partial<Snapshot> = {};
  if (origin === "read from a file") {
    text.read(Buffer.from(JSON.stringify(start, null, 2)));
    known = start;
  }
  let document: Snapshot = start;
  for (let step = 0; step < 60; step += 1) {
    text.apply(documentChange(known, document));
    expect(JSON.parse(written(text))).toEqual(document);
    known = document;
    let { invoices } = document;
    for (let count = random.integer(1, 3); count > 0; count -= 1) {
      // The edits use the first invoice, so an emptied list is filled again before they run.
      invoices = invoices.length > 0 ? random.pick(edits)(invoices, random, step) : start.invoices;
    }
    document = { ...document, invoices: step === 30 ? [] : invoices };
  }
});

test("the text is indented by two blanks, and a change sends only what it changes", () => {
  const text = new DocumentText();
  text.apply(documentChange({}, start));
  const { sdiProviderSettings, aiSettings, securitySettings, ...lists } = start;
  const ordered = { sdiProviderSettings, aiSettings, securitySettings, ...lists };
  expect(written(text)).toBe(JSON.stringify(ordered, null, 2));

  const edited = touched(start.invoices[5]!, 1);
  const late = touched(start.invoices[30]!, 1);
  const change = documentChange(start, { ...start, invoices: start.invoices.with(5, edited).with(30, late) });
  expect(change.lists.map(({ key }) => key)).toEqual(["invoices"]);
  // Entries of added can be numbers; what remains after the filter are the records sent in full.
  expect(change.lists[0]!.added.filter((record) => typeof record !== "number")).toEqual([edited, late]);
});
