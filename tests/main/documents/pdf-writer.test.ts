/*
 * Builds the two kinds of PDF, a plain text document and an accounting table, and reads them back
 * with `readPdf` to compare the texts, drawing commands and objects of each page. Before that it
 * checks the two steps that prepare text, replacing characters and wrapping lines. Positions are
 * in points from the lower left corner, so a smaller y is further down the page. Page breaks are
 * tested with counts just below and just above what fits.
 */
import { describe, expect, it } from "vitest";
import type { PdfLogoImage } from "../../../main/services/documents/pdf-logo";
import { pdfText, wrapPdfLine } from "../../../main/services/documents/pdf-text";
import {
  type AccountingTablePdfOptions,
  buildAccountingTablePdf,
  buildSimplePdf,
} from "../../../main/services/documents/pdf-writer";
import { readPdf } from "../../support/pdf";
import { pngUrl } from "../../support/png";

/**
 * The data isn't a real deflate stream, as the writer has to pass it on untouched. The bytes 13,
 * 10 and those above 127 would be the first to change if it were treated as text.
 */
const maskedLogo: PdfLogoImage = {
  width: 100,
  height: 50,
  filter: "FlateDecode",
  colorSpace: "DeviceRGB",
  data: Buffer.from([0, 200, 13, 10, 255]),
  smask: { width: 100, height: 50, data: Buffer.from([255, 1]) },
};

const company = { ragioneSociale: "Caffè Rossi", partitaIva: "01234567897", accountantName: "", accountantEmail: "" };

/**
 * The builder gives the document in pieces, which are joined before reading. `options` comes last,
 * so a test replaces whole fields, such as all the columns.
 */
const table = (options: Partial<AccountingTablePdfOptions>) =>
  readPdf(
    Buffer.concat([
      ...buildAccountingTablePdf({
        title: "LIBRO GIORNALE",
        company,
        period: "2026",
        columns: [
          { label: "Descrizione", width: 45 },
          { label: "Dare", width: 60, align: "right" },
        ],
        rows: [],
        totals: [],
        note: "Nota",
        ...options,
      }),
    ]),
  );

const numbered = (count: number, name: string) => Array.from({ length: count }, (_, index) => `${name} ${index + 1}`);

describe("text", () => {
  // Parentheses and backslashes delimit and escape strings in a PDF, so they get a backslash. The
  // emoji takes two UTF-16 units and leaves two spaces.
  it.each([
    ["Città €5", "Citta EUR5"],
    ["a(b)\\c", "a\\(b\\)\\\\c"],
    ["x\ty😀z", "x y  z"],
    ["1.234,50\u00a0€", "1.234,50 EUR"],
  ])("turns %j into %j", (text, expected) => {
    expect(pdfText(text)).toBe(expected);
  });

  // An empty text keeps one empty line, while nothing but spaces gives no line. "aaaa bbbb" has
  // exactly 9 characters and still fits; a word of 12 is left whole on a line of its own.
  it.each([
    ["", [""]],
    ["   ", []],
    ["  a   b  ", ["a b "]],
    ["aaaa bbbb cc", ["aaaa bbbb", "cc"]],
    ["aa bbbbbbbbbbbb cc", ["aa", "bbbbbbbbbbbb", "cc"]],
  ])("wraps %j at 9 characters", (text, expected) => {
    expect(wrapPdfLine(text, 9)).toEqual(expected);
  });
});

describe("text document", () => {
  it("keeps 48 lines on one page, with the logo and its mask", () => {
    const lines = numbered(48, "Riga");
    const { objects, object, stream, pages } = readPdf(buildSimplePdf(lines, maskedLogo));
    expect(pages.map((page) => page.texts)).toEqual([lines]);
    expect(objects).toHaveLength(7);
    expect(pages[0]!.content).toContain("100 0 0 50 410 685 cm");
    // The number of the logo's object is taken from the page's resources, so this follows the
    // reference as a reader of the PDF would.
    expect(object(pages[0]!.body.match(/\/Logo (\d+)/)?.[1])).toContain("/SMask 6 0 R");
    // Latin-1 maps each character to one byte, which gives back the exact bytes of the stream.
    expect(Buffer.from(stream(object("5")), "latin1")).toEqual(maskedLogo.data);
  });

  it("keeps a long name off the logo", () => {
    const lines = [...numbered(5, "Riga"), "M".repeat(50)];
    // `Tz` sets the width of the letters in percent. Where none precedes the name, it is drawn at
    // the normal 100.
    const scaleWith = (logo?: PdfLogoImage) =>
      Number(readPdf(buildSimplePdf(lines, logo)).pages[0]!.content.match(/(\S+) Tz \(M+\)/)?.[1] ?? 100);
    // The text starts at 50 and each M is 8.33 wide, so unscaled it would end at 50 + 416.5 =
    // 466.5, beyond the logo's left edge at 410. The scale must therefore be below about 86.
    expect(50 + (50 * 8.33 * scaleWith(maskedLogo)) / 100).toBeLessThan(410);
    expect(scaleWith()).toBe(100);
  });

  it("goes on to further pages, each of which names the document", () => {
    const lines = numbered(140, "Riga");
    const { pages } = readPdf(buildSimplePdf(lines));
    expect(pages).toHaveLength(4);
    // Compared as sets, because the first two lines recur on each page and would otherwise count
    // four times.
    expect(new Set(pages.flatMap((page) => page.texts))).toEqual(
      new Set([...lines, "", ...numbered(4, "Pagina").map((text) => `${text} di 4`)]),
    );
    for (const page of pages) expect(page.texts.slice(0, 2)).toEqual(["Riga 1", "Riga 2"]);
  });
});

describe("table document", () => {
  // No rows still give one page. 17 rows leave room for 7 totals but not for 8, and an 18th row
  // needs a second page even with just 3 totals.
  it.each([
    [0, 0, 1],
    [17, 7, 1],
    [18, 3, 2],
    [17, 8, 2],
    [1, 70, 3],
  ])("shows %i rows and %i totals on %i pages", (rowCount, totalCount, pageCount) => {
    const totals = numbered(totalCount, "Totale");
    const rows = numbered(rowCount, "Voce").map((text) => [text]);
    const { pages } = table({ rows, totals });
    expect(pages).toHaveLength(pageCount);
    const texts = pages.flatMap((page) => page.texts);
    expect(texts.filter((text) => /^(Voce|Totale) /.test(text))).toEqual([...rows.flat(), ...totals]);

    const bottoms = pages.flatMap((page) => [...page.content.matchAll(/ (\S+) Td/g)].map(([, y]) => Number(y)));
    // The line at 19 is the one text allowed below 32; any other there would have run off the
    // bottom.
    expect(bottoms.filter((y) => y < 32 && y !== 19)).toEqual([]);
  });

  it("goes on below where a text is longer than its column, and on the next page", () => {
    const long = numbered(60, "Conto").join("\n");
    const { pages } = table({ rows: [["Ferramenta Gallo e figli"], [`Precipitevolissimevolmente`], [long], ["fine"]] });
    // A text breaks at a space where it can. A single word that is too long is cut, here after 15
    // letters.
    expect(pages[0]!.texts).toEqual(
      expect.arrayContaining(["Ferramenta", "Gallo e figli", "Precipitevoliss", "imevolmente"]),
    );
    // The long row isn't begun under the two before it but on a fresh page, which takes 44 of its
    // lines; the other 16 go on the third.
    expect(pages.map(({ texts }) => texts.filter((text) => text.startsWith("Conto")).length)).toEqual([0, 44, 16]);
    const bottoms = pages.flatMap((page) => [...page.content.matchAll(/ (\S+) Td/g)].map(([, y]) => Number(y)));
    expect(Math.min(...bottoms.filter((y) => y !== 19))).toBeGreaterThan(152);
  });

  it("keeps an amount in one piece, set narrower", () => {
    // An amount broken over two lines could be read as two smaller ones, so its letters are
    // narrowed instead.
    const { pages } = table({ rows: [["", "-1.234.567.890.123,45"]] });
    expect(pages[0]!.content).toMatch(/\d+ Tz \(-1\.234\.567\.890\.123,45\)/);
  });

  it("shrinks columns that are too wide together", () => {
    // Four columns of 387 make 1548, twice the 774 available. Each is halved to 193.5, so the
    // second starts at 34 + 193.5 = 227.5.
    const { pages } = table({ columns: numbered(4, "Colonna").map((label) => ({ label, width: 387 })) });
    expect(pages[0]!.content).toContain("34 475 774 21 re f");
    expect(pages[0]!.content).toContain("227.5 475 193.5 21 re S");
  });

  it("places the logo within the band at the head", () => {
    const logoDataUrl = pngUrl({ colorType: 6, pixels: 2, samples: [1, 2, 3, 255, 1, 2, 3, 0] });
    const { pages, objects } = table({
      company: { ...company, logoDataUrl },
      rows: numbered(20, "Voce").map((text) => [text]),
    });
    // With 20 rows there is a second page, and the logo is drawn there too, 52 by 26 points.
    expect(pages[1]!.content).toContain("q 52.00 0 0 26.00 34.00 561.00 cm /Logo Do Q");
    expect(pages[1]!.body).toContain("/Logo 9 0 R");
    // Objects are numbered from 1, so index 8 holds object 9, the one that the page refers to.
    expect(objects[8]).toContain("/SMask 10 0 R");
  });
});
