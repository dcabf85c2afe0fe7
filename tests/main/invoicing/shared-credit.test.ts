/*
 * Checks how one credit note is divided between two invoices, whatever the order of import. The
 * files are imported first and posted afterwards; then the residual of each invoice is compared
 * with the expected one, and the sum of the residuals with what the journal still owes the
 * supplier.
 */
import { expect, test } from "vitest";
import { invoiceResidual } from "../../../main/services/accounting/settlement";
import { receivedXml } from "../../support/received";
import { application } from "../../support/requests";

/**
 * With a line number the reference covers that line of the note; without one it covers the note as
 * a whole.
 */
const reference = (number: string, line = "") =>
  `<DatiFattureCollegate>${line && `<RiferimentoNumeroLinea>${line}</RiferimentoNumeroLinea>`}<IdDocumento>${number}</IdDocumento><Data>2026-03-10</Data></DatiFattureCollegate>`;
const first = receivedXml({ number: "F1", lines: [[100, 22]] });
const second = receivedXml({ number: "F2", lines: [[100, 22]] });
const note = (lines: [number, number][], related: string) =>
  receivedXml({ number: "N1", date: "2026-03-20", type: "TD04", lines, related });

const both = note([[200, 44]], reference("F1") + reference("F2"));
const byLine = note(
  [
    [25, 5.5],
    [75, 16.5],
  ],
  reference("F1", "1") + reference("F2", "2"),
);

// In the last case F2 is absent, and F1 takes the whole note of 122, not just the 30.5 of its
// line.
test.each<[string, string[], number[]]>([
  ["as much as is open of each", [first, second, both], [0, 0]],
  ["as much as is open of each, although it comes first", [both, first, second], [0, 0]],
  ["as its lines say", [first, second, byLine], [91.5, 30.5]],
  ["as its lines say, although it comes between them", [second, byLine, first], [91.5, 30.5]],
  ["to the only one that is known", [first, byLine], [0]],
])("a credit note for two invoices is shared out: %s", async (_, files, open) => {
  const app = application();
  for (const xml of files) await app.command("accountant", "invoice.importPassiveXml", { xml });
  for (const { id } of app.data.invoices) await app.command("accountant", "invoice.postAccounting", { invoiceId: id });
  // An invoice that was not imported drops out, so the list is as long as the expected one.
  const residuals = ["F1", "F2"].flatMap((number) => {
    const invoice = app.data.invoices.find((one) => one.number === number);
    return invoice ? [invoiceResidual(app.data, invoice)] : [];
  });
  expect(residuals).toEqual(open);
  // Credit less debit on the lines that carry a customerId is what is owed: 122 + 122 - 122 = 122,
  // which is 91.5 + 30.5.
  const supplier = app.data.movements
    .flatMap(({ lines }) => lines)
    .filter(({ customerId }) => customerId)
    .reduce((sum, { debit, credit }) => sum + credit - debit, 0);
  expect(supplier).toBeCloseTo(open.reduce((sum, one) => sum + one, 0));
});
