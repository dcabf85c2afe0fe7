/*
 * Writes PDF files by hand, without a PDF library: a portrait document of plain lines and a
 * landscape accounting table. Both builders lay out their pages, turn them into drawing commands
 * and pass the object bodies to buildPdfObjects, which numbers them by their order alone.
 * References such as the content number of a page are worked out beforehand, so the order of the
 * bodies and the number formulas must change together. Positions are in points from the bottom
 * left corner of the page.
 */
import type { Company } from "../../../shared/contracts";
import { type PdfLogoImage, parseLogoDataUrl, pdfImageObject, pdfMaskObject } from "./pdf-logo";
import { pdfNumber, pdfTextWidth, showPdfText, wrapPdfLine, wrapPdfText } from "./pdf-text";

// File

/**
 * A PDF 1.4 file that holds these bodies as objects 1, 2, 3 ... Every character of a body is one byte. The file comes in
 * pieces: a long document is written to disk while it is made.
 */
function* buildPdfObjects(bodies: Iterable<string>): Generator<Buffer> {
  // The cross-reference table needs the byte offset of each object, so length runs along with what
  // is yielded. The first object starts at 9, the length of the head.
  const head = "%PDF-1.4\n";
  yield Buffer.from(head);
  let length = head.length;
  const offsets: string[] = [];
  for (const body of bodies) {
    // An entry must be exactly 20 bytes long, which is why a blank stands before the line break.
    offsets.push(`${String(length).padStart(10, "0")} 00000 n \n`);
    // latin1 writes one byte per character and so passes the compressed logo data through
    // unchanged; UTF-8 would turn each byte from 128 up into two and spoil the lengths.
    const object = Buffer.from(`${offsets.length} 0 obj\n${body}\nendobj\n`, "latin1");
    yield object;
    length += object.length;
  }
  const size = offsets.length + 1;
  yield Buffer.from(
    `xref\n0 ${size}\n0000000000 65535 f \n${offsets.join("")}trailer\n<< /Size ${size} /Root 1 0 R >>\nstartxref\n${length}\n%%EOF\n`,
  );
}

/**
 * Expects the page tree as object 2; the trailer expects this one as object 1.
 */
const catalogObject = "<< /Type /Catalog /Pages 2 0 R >>";

function pageTreeObject(pageNumbers: number[]): string {
  const kids = pageNumbers.map((number) => `${number} 0 R`).join(" ");
  return `<< /Type /Pages /Kids [${kids}] /Count ${pageNumbers.length} >>`;
}

function fontObject(name: string): string {
  return `<< /Type /Font /Subtype /Type1 /BaseFont /${name} >>`;
}

function pageObject(size: string, fonts: string, logoNumber: number | undefined, contentNumber: number): string {
  const logo = logoNumber ? ` /XObject << /Logo ${logoNumber} 0 R >>` : "";
  const resources = `/Resources << /Font << ${fonts} >>${logo} >>`;
  return `<< /Type /Page /Parent 2 0 R /MediaBox [0 0 ${size}] ${resources} /Contents ${contentNumber} 0 R >>`;
}

function contentObject(commands: string[]): string {
  const content = commands.join("\n");
  // Counting characters is enough because buildPdfObjects writes each of them as one byte.
  return `<< /Length ${content.length} >>\nstream\n${content}\nendstream`;
}

/** The logo's objects, the first of which gets the given number. */
function logoObjects(logo: PdfLogoImage | undefined, number: number): string[] {
  if (!logo) return [];
  if (!logo.smask) return [pdfImageObject(logo)];
  return [pdfImageObject(logo, number + 1), pdfMaskObject(logo.smask)];
}

function slices<Item>(items: Item[], size: number): Item[][] {
  const count = Math.ceil(items.length / size);
  return Array.from({ length: count }, (_, index) => items.slice(index * size, (index + 1) * size));
}

// Text document

const textLinesPerPage = 48;
const textLineLength = 94;
const textWidth = 495;

/** Where the first page of a text document has its logo. */
const logoBox = { left: 410, bottom: 665, width: 135, height: 70 };
const logoTop = logoBox.bottom + logoBox.height;

/**
 * A portrait document of plain lines. The first is its title and the second names it: both stand again at the head of
 * every further page.
 */
export function buildSimplePdf(lines: string[], logo?: PdfLogoImage): Buffer {
  const wrapped = lines.flatMap((line) => wrapPdfLine(line, textLineLength));
  const title = wrapped[0] ?? "Documento";
  const firstPage = wrapped.slice(1, textLinesPerPage);
  const heading = [wrapped[1] ?? "", ""];
  // One line goes to the title and two to the heading, which leaves 45. With 100 wrapped lines the
  // first page takes 47 below the title, and the other 52 fill pages of 45 and 7.
  const furtherPages = slices(wrapped.slice(textLinesPerPage), textLinesPerPage - 1 - heading.length);
  const pages = [firstPage, ...furtherPages.map((page) => [...heading, ...page])];

  const images = logoObjects(logo, 5);
  const firstContent = 5 + images.length;
  // The first page is object 3; the later ones stand in pairs of page and content after the first
  // content. Without a logo that content is 5 and page two is 6 with content 7; a logo with a mask
  // moves them to 7, 8 and 9.
  const pageNumber = (index: number) => (index === 0 ? 3 : firstContent + index * 2 - 1);
  const objects = pages.map((page, index) => {
    const commands = textPageCommands(title, page, index === 0 ? logo : undefined);
    if (pages.length > 1) commands.push(`BT\n/F1 8 Tf\n50 50 Td\n(Pagina ${index + 1} di ${pages.length}) Tj\nET`);
    return {
      page: pageObject("595 842", "/F1 4 0 R", logo && 5, firstContent + index * 2),
      content: contentObject(commands),
    };
  });
  const [first, ...further] = objects;
  const file = buildPdfObjects([
    catalogObject,
    pageTreeObject(pages.map((_, index) => pageNumber(index))),
    first!.page,
    fontObject("Helvetica"),
    ...images,
    first!.content,
    ...further.flatMap(({ page, content }) => [page, content]),
  ]);
  return Buffer.concat([...file]);
}

function textPageCommands(title: string, lines: string[], logo: PdfLogoImage | undefined): string[] {
  const roomOf = (index: number) => {
    const baseline = 785 - 15 * index;
    const isBesideLogo = logo && baseline < logoTop && baseline > logoBox.bottom - 8;
    return isBesideLogo ? logoBox.left - 60 : textWidth;
  };
  return [
    ...(logo ? [renderLogoPdfCommand(logo)] : []),
    "BT",
    "/F1 16 Tf",
    "50 800 Td",
    showPdfText(title, "regular", 16, textWidth),
    "/F1 10 Tf",
    ...lines.map((line, index) => `0 -15 Td ${showPdfText(line, "regular", 10, roomOf(index))}`),
    "ET",
  ];
}

/** The logo at the right of a text document, never enlarged. */
function renderLogoPdfCommand(logo: PdfLogoImage): string {
  // A logo of 270 by 70 is halved to 135 by 35 and starts at 700, so its top edge stays at 735.
  const ratio = Math.min(logoBox.width / logo.width, logoBox.height / logo.height, 1);
  const [width, height] = [Math.round(logo.width * ratio), Math.round(logo.height * ratio)];
  return `q\n${width} 0 0 ${height} ${logoBox.left} ${logoTop - height} cm\n/Logo Do\nQ`;
}

// Table document

export interface TablePdfColumn {
  label: string;
  /** In points; all columns shrink together when the page is too narrow. */
  width: number;
  align?: "right";
}

export interface AccountingTablePdfOptions {
  title: string;
  /** Whose logo and name stand at the head of every page. */
  company: Pick<Company, "ragioneSociale" | "partitaIva" | "accountantName" | "accountantEmail" | "logoDataUrl">;
  /** Printed after the company on every page. */
  period: string;
  columns: TablePdfColumn[];
  /** The texts of the cells in the order of the columns. One that is too long for its column goes on below. */
  rows: string[][];
  /** Printed below the last row. */
  totals: string[];
  /** Printed at the foot of every page. */
  note: string;
}

const margin = 34;
const tableWidth = 774;
/**
 * The lower edge of the table's head: the first row hangs from here and the rest follow downwards.
 */
const tableTop = 475;
const rowHeight = 19;
/** What each further line adds to a row. */
const lineHeight = 7;
const rowsHeight = 17 * rowHeight;
/**
 * 44 lines: the first takes 19 points, and 304 remain for further ones of 7. A full part of a row
 * is thus 320 high and fits into the 323 of rowsHeight.
 */
const linesPerPage = 1 + Math.floor((rowsHeight - rowHeight) / lineHeight);
const totalHeight = 14;
/**
 * Totals end above this height, which keeps them clear of the note at 19.
 */
const footTop = 32;

interface TableRow {
  /** The lines of each cell. */
  cells: string[][];
  height: number;
}

interface TablePage {
  rows: TableRow[];
  height: number;
  totals: string[];
}

interface Cell {
  left: number;
  width: number;
  align?: "right";
}

/** A landscape table over as many pages as its rows and totals need: the pieces of its file. */
export function buildAccountingTablePdf(options: AccountingTablePdfOptions): Iterable<Buffer> {
  // Nothing is made until the caller walks through the pieces, which works only once.
  return buildPdfObjects(tableObjects(options));
}

function* tableObjects(options: AccountingTablePdfOptions): Generator<string> {
  const logo = parseLogoDataUrl(options.company.logoDataUrl);
  const columns = layOutColumns(options.columns);
  const totals = options.totals.flatMap((total) => wrapPdfText(total, "bold", 7, widthOf(columns) - 12));
  // All pages are laid out before the first piece is yielded, since the page tree and the line
  // with the page number need their count. The drawing commands are then built page by page.
  const pages = tablePages(options.rows, columns, totals);
  const generatedAt = new Date().toLocaleString("it-IT");
  // The first four numbers belong to the catalog, the page tree and the two fonts; each page then
  // takes two. With three pages these are 5 to 10, and the logo is 11.
  const logoNumber = 5 + pages.length * 2;
  yield catalogObject;
  yield pageTreeObject(pages.map((_, index) => 5 + index * 2));
  yield fontObject("Helvetica");
  yield fontObject("Helvetica-Bold");
  for (const [index, page] of pages.entries()) {
    yield pageObject("842 595", "/F1 3 0 R /F2 4 0 R", logo && logoNumber, 6 + index * 2);
    yield contentObject([
      ...pageHead(options, logo, `Generato il ${generatedAt} | Pagina ${index + 1} di ${pages.length}`),
      ...tableHead(options.columns, columns),
      ...tableRows(page, columns),
      ...totalsBox(page, columns),
      text(options.note, "F1", 6, "0.35 0.4 0.48", margin, 19),
    ]);
  }
  yield* logoObjects(logo, logoNumber);
}

/** A row that is longer than a page goes on at the head of the next one. */
function tableRowsOf(texts: string[], columns: Cell[]): TableRow[] {
  const cells = columns.map((column, index) => cellLines(texts[index] ?? "", column));
  const lines = Math.max(1, ...cells.map(({ length }) => length));
  // A row of 100 lines becomes parts of 44, 44 and 12, the last of them 19 + 7 * 11 = 96 high. A
  // cell with fewer lines gives empty slices in the later parts.
  return Array.from({ length: Math.ceil(lines / linesPerPage) }, (_, part) => {
    const start = part * linesPerPage;
    const count = Math.min(linesPerPage, lines - start);
    return {
      cells: cells.map((cell) => cell.slice(start, start + count)),
      height: rowHeight + lineHeight * (count - 1),
    };
  });
}

/** Amounts stay in one piece. */
function cellLines(value: string, { width, align }: Cell): string[] {
  return align === "right" ? [value] : wrapPdfText(value, "regular", cellSize, width - cellPadding);
}

/** Totals that find no room below the last rows go on to pages of their own. */
function tablePages(rows: string[][], columns: Cell[], totals: string[]): TablePage[] {
  const pages: TablePage[] = [];
  for (const row of rows.flatMap((texts) => tableRowsOf(texts, columns))) {
    const last = pages.at(-1);
    const page = last && last.height + row.height <= rowsHeight ? last : addPage(pages);
    page.rows.push(row);
    page.height += row.height;
  }
  let rest = totals;
  // Runs once even without totals, which gives an empty table its one page. There is room for 7
  // totals below a page full of rows and for 30 on an empty one, so rest shrinks with each pass.
  do {
    const last = pages.at(-1);
    const page = last && last.totals.length === 0 ? last : addPage(pages);
    const room = Math.floor((totalsTop(page) - 5 - footTop) / totalHeight);
    page.totals = rest.slice(0, room);
    rest = rest.slice(room);
  } while (rest.length);
  return pages;
}

function addPage(pages: TablePage[]): TablePage {
  const page: TablePage = { rows: [], height: 0, totals: [] };
  pages.push(page);
  return page;
}

function layOutColumns(columns: TablePdfColumn[]): Cell[] {
  const total = columns.reduce((sum, column) => sum + column.width, 0);
  // Columns of 860 points in total are scaled by 0.9, while a narrower table keeps its widths. The
  // 1 avoids a division by zero when there are no columns.
  const scale = Math.min(1, tableWidth / Math.max(1, total));
  let left = margin;
  return columns.map(({ width, align }) => {
    const cell = { left, width: width * scale, align };
    left += cell.width;
    return cell;
  });
}

function pageHead(
  { title, company, period }: AccountingTablePdfOptions,
  logo: PdfLogoImage | undefined,
  generation: string,
): string[] {
  const accountant = `Studio/Commercialista: ${company.accountantName || "non indicato"}`;
  const accountantEmail = company.accountantEmail ? ` | ${company.accountantEmail}` : "";
  const companyLine = `${company.ragioneSociale} | P.IVA ${company.partitaIva} | ${period}`;
  // The dark band must be drawn first, since later commands paint over earlier ones. With a logo
  // the title starts at 116, ten points after the 72 that the logo may take.
  return [
    filled("0.03 0.12 0.28", 0, 553, 842, 42),
    ...(logo ? [renderLogoPdfCommandAt(logo, margin, 561, 72, 26)] : []),
    text(title, "F2", 13, "1 1 1", logo ? 116 : margin, 569),
    text(companyLine, "F1", 7, "0.12 0.18 0.29", margin, 535),
    text(accountant + accountantEmail, "F1", 6.5, "0.3 0.36 0.44", margin, 523),
    text(generation, "F1", 6.5, "0.3 0.36 0.44", margin, 512),
  ];
}

/** The logo as large as it fits into a box, in its middle, on white: logos are made for paper, not for a dark band. */
function renderLogoPdfCommandAt(
  logo: PdfLogoImage,
  left: number,
  bottom: number,
  maxWidth: number,
  maxHeight: number,
): string {
  // A logo of 144 by 26 is halved to 72 by 13 and raised by 6.5, half of the height left over.
  const scale = Math.min(maxWidth / logo.width, maxHeight / logo.height);
  const [width, height] = [logo.width * scale, logo.height * scale];
  const y = bottom + (maxHeight - height) / 2;
  const place = [width, 0, 0, height, left, y].map((value) => (value ? value.toFixed(2) : "0")).join(" ");
  return `${filled("1 1 1", left - 3, y - 3, width + 6, height + 6)}\nq ${place} cm /Logo Do Q`;
}

function tableHead(columns: TablePdfColumn[], cells: Cell[]): string[] {
  return [
    filled("0.88 0.93 0.98", margin, tableTop, widthOf(cells), 21),
    ...cells.flatMap((cell, index) => [
      outlined("0.55 0.65 0.76", 0.35, cell.left, tableTop, cell.width, 21),
      pdfCellText(columns[index]!.label, cell, 482, "bold"),
    ]),
  ];
}

function tableRows({ rows }: TablePage, columns: Cell[]): string[] {
  let bottom = tableTop;
  return rows.flatMap(({ cells, height }, position) => {
    bottom -= height;
    // The first baseline lies 12.5 below the top of the row. A row of three lines is 33 high; at
    // the head of the page it reaches down to 442, with text at 462.5, 455.5 and 448.5.
    const first = bottom + height - rowHeight + 6.5;
    return [
      ...(position % 2 ? [filled("0.965 0.976 0.99", margin, bottom, widthOf(columns), height)] : []),
      ...columns.flatMap((column, index) => [
        outlined("0.78 0.82 0.88", 0.25, column.left, bottom, column.width, height),
        ...cells[index]!.map((line, place) => pdfCellText(line, column, first - lineHeight * place, "regular")),
      ]),
    ];
  });
}

function totalsTop(page: TablePage): number {
  return tableTop - page.height - 14;
}

function totalsBox(page: TablePage, cells: Cell[]): string[] {
  if (!page.totals.length) return [];
  const top = totalsTop(page);
  const height = totalHeight * page.totals.length + 5;
  return [
    filled("0.93 0.96 0.99", margin, top - height, widthOf(cells), height),
    ...page.totals.map((total, index) => text(total, "F2", 7, "0.04 0.14 0.3", 40, top - 12 - totalHeight * index)),
  ];
}

/**
 * Wrapping in cellLines and drawing in pdfCellText must share this size and the padding, or
 * wrapped lines would no longer match their room.
 */
const cellSize = 5.8;
const cellPadding = 7;

/** One line of a cell. */
function pdfCellText(value: string, cell: Cell, y: number, font: "regular" | "bold"): string {
  const size = font === "bold" ? 6.3 : cellSize;
  const room = cell.width - cellPadding;
  // Capped at the room because showPdfText squeezes a wider text to it; otherwise a long
  // right-aligned amount could start left of its cell.
  const width = Math.min(room, pdfTextWidth(value, font, size));
  const x = cell.align === "right" ? cell.left + cell.width - width - 4 : cell.left + 4;
  const show = showPdfText(value, font, size, room);
  return `BT /${font === "bold" ? "F2" : "F1"} ${size} Tf 0.08 0.12 0.2 rg ${x.toFixed(2)} ${y.toFixed(2)} Td ${show} ET`;
}

function widthOf(cells: Cell[]): number {
  return cells.reduce((sum, cell) => sum + cell.width, 0);
}

function text(value: string, font: "F1" | "F2", size: number, colour: string, x: number, y: number): string {
  const show = showPdfText(value, font === "F2" ? "bold" : "regular", size, 842 - margin - x);
  return `BT\n/${font} ${size} Tf\n${colour} rg\n${pdfNumber(x)} ${pdfNumber(y)} Td\n${show}\nET`;
}

function filled(colour: string, x: number, y: number, width: number, height: number): string {
  // q and Q confine the colour to this shape.
  return `q\n${colour} rg\n${[x, y, width, height].map(pdfNumber).join(" ")} re f\nQ`;
}

function outlined(colour: string, line: number, x: number, y: number, width: number, height: number): string {
  return `q\n${colour} RG\n${line} w\n${[x, y, width, height].map(pdfNumber).join(" ")} re S\nQ`;
}
