import { withoutAccents } from "../../../shared/text";

type PdfFont = "regular" | "bold";

/** Text that a literal string of a PDF can hold in the standard fonts: printable 7-bit characters, escaped. */
export function pdfText(text: string): string {
  return printable(text).replace(/[\\()]/g, "\\$&");
}

/** Breaks a text between words, so that no line but one of a single long word exceeds the maximum. */
export function wrapPdfLine(text: string, maxLength: number): string[] {
  if (!text) return [""];
  const lines: string[] = [];
  let line = "";
  for (const word of text.split(/\s+/)) {
    const candidate = line ? `${line} ${word}` : word;
    if (line && candidate.length > maxLength) {
      lines.push(line);
      line = word;
    } else {
      line = candidate;
    }
  }
  if (line) lines.push(line);
  return lines;
}

/** Breaks a text into lines that fit a given room: between words, and within one that is longer than a line. */
export function wrapPdfText(text: string, font: PdfFont, size: number, room: number): string[] {
  const fits = (line: string) => pdfTextWidth(line, font, size) <= room;
  return text.split("\n").flatMap((paragraph) => {
    if (fits(paragraph)) return [paragraph];
    const lines: string[] = [];
    let line = "";
    for (const word of paragraph.split(" ")) {
      const longer = line ? `${line} ${word}` : word;
      if (line && !fits(longer)) lines.push(line);
      line = line && !fits(longer) ? word : longer;
      while (line.length > 1 && !fits(line)) {
        let end = line.length - 1;
        while (end > 1 && !fits(line.slice(0, end))) end -= 1;
        lines.push(line.slice(0, end));
        line = line.slice(end);
      }
    }
    return [...lines, line];
  });
}

/**
 * The command that shows a text within a given room. Texts are cut and wrapped by their number of characters; one in
 * capitals is wider than that allows for, and is set narrower in place of running into its neighbour or off the page.
 */
export function showPdfText(text: string, font: PdfFont, size: number, room: number): string {
  const width = pdfTextWidth(text, font, size);
  const show = `(${pdfText(text)}) Tj`;
  return width > room ? `${pdfNumber((room / width) * 100)} Tz ${show} 100 Tz` : show;
}

/** A number as the commands write it: no exponent, no trailing zeros. */
export function pdfNumber(value: number): string {
  return String(Math.round(value * 1000) / 1000);
}

function printable(text: string): string {
  if (/^[\x20-\x7e]*$/.test(text)) return text;
  return withoutAccents(text)
    .replaceAll("€", "EUR")
    .replace(/[^\x20-\x7e]/g, " ");
}

/** The width of a text in points. */
export function pdfTextWidth(text: string, font: PdfFont, size: number): number {
  const widths = characterWidths[font];
  const shown = printable(text);
  let width = 0;
  for (let position = 0; position < shown.length; position++) width += widths[shown.charCodeAt(position) - 0x20] ?? 0;
  return (width * size) / 1000;
}

/** The widths of the characters from the blank to the tilde, in thousandths of the type size. */
const characterWidths: Record<PdfFont, readonly number[]> = {
  // biome-ignore format: one row for each sixteen characters
  regular: [
    278, 278, 355, 556, 556, 889, 667, 222, 333, 333, 389, 584, 278, 333, 278, 278,
    556, 556, 556, 556, 556, 556, 556, 556, 556, 556, 278, 278, 584, 584, 584, 556,
    1015, 667, 667, 722, 722, 667, 611, 778, 722, 278, 500, 667, 556, 833, 722, 778,
    667, 778, 722, 667, 611, 722, 667, 944, 667, 667, 611, 278, 278, 278, 469, 556,
    222, 556, 556, 500, 556, 556, 278, 556, 556, 222, 222, 500, 222, 833, 556, 556,
    556, 556, 333, 500, 278, 556, 500, 722, 500, 500, 500, 334, 260, 334, 584,
  ],
  // biome-ignore format: one row for each sixteen characters
  bold: [
    278, 333, 474, 556, 556, 889, 722, 278, 333, 333, 389, 584, 278, 333, 278, 278,
    556, 556, 556, 556, 556, 556, 556, 556, 556, 556, 333, 333, 584, 584, 584, 611,
    975, 722, 722, 722, 722, 667, 611, 778, 722, 278, 556, 722, 611, 833, 722, 778,
    667, 778, 722, 667, 611, 722, 667, 944, 667, 667, 611, 333, 278, 333, 584, 556,
    278, 556, 611, 556, 611, 556, 333, 611, 611, 278, 278, 556, 278, 889, 611, 611,
    611, 611, 389, 556, 333, 611, 556, 778, 556, 556, 500, 389, 280, 389, 584,
  ],
};
