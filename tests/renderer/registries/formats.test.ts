/*
 * Checks which fields slipsIn reports for a set of keys, from check digits to a tax regime that
 * contradicts the accounting one.
 */
import { expect, test } from "vitest";
import { slipsIn } from "../../../renderer/registries/formats";

// A bad row is mostly a good one with two digits swapped: 07643520567 passes, 07643520576 does
// not. Empty strings count as not filled in, and small letters and spaces do no harm.
test.each([
  [{ partitaIva: "07643520567", iban: "IT60 X054 2811 1010 0000 0123 456" }, []],
  [{ iban: "DE89370400440532013000" }, []],
  [{ partitaIva: "07643520576", iban: "IT60X0542811101000000123465" }, ["partitaIva", "iban"]],
  [{ iban: "IT60X054281110100000012345" }, ["iban"]],
  [{ partitaIva: "", codiceFiscale: "", iban: "" }, []],
  [{ codiceFiscale: "rssmra80a01h501u" }, []],
  [{ codiceFiscale: "RSSMRA80A01F205X" }, []],
  // Of two people whose codes would be the same, one has letters in place of digits.
  [{ codiceFiscale: "RSSMRA80A01F20RS" }, []],
  [{ codiceFiscale: "07643520567" }, []],
  [{ codiceFiscale: "RSSMRA80A10H501U" }, ["codiceFiscale"]],
  [{ codiceFiscale: "07643520576" }, ["codiceFiscale"]],
  [{ regimeFiscale: "RF01", accountingRegime: "forfettario" as const }, ["regimeFiscale"]],
  [{ regimeFiscale: "RF19", accountingRegime: "forfettario" as const }, []],
])("a slip of the keys in %j is noticed", (numbers, fields) => {
  // The order counts as well: partitaIva has to come before iban.
  expect(slipsIn(numbers).map(({ name }) => name)).toEqual(fields);
});
