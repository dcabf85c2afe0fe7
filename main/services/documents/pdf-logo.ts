import { deflateSync, inflateSync } from "node:zlib";

/** A logo ready for a page. */
export interface PdfLogoImage {
  width: number;
  height: number;
  /** How `data` is encoded: a whole JPEG file, or samples in zlib format. */
  filter: "DCTDecode" | "FlateDecode";
  colorSpace: "DeviceGray" | "DeviceRGB" | "DeviceCMYK";
  data: Buffer;
  smask?: PdfSoftMask;
}

/** One alpha sample for each pixel, in zlib format. */
interface PdfSoftMask {
  width: number;
  height: number;
  data: Buffer;
}

/** The logo of a company, or nothing when there is none or it can't be read: a document is then written without. */
export function parseLogoDataUrl(dataUrl: string | undefined): PdfLogoImage | undefined {
  const [, type, content] = dataUrl?.match(/^data:image\/(png|jpeg);base64,(.+)$/is) ?? [];
  if (!type || !content) return undefined;
  const file = Buffer.from(content, "base64");
  try {
    return type.toLowerCase() === "png" ? parsePngLogo(file) : parseJpegLogo(file);
  } catch {
    return undefined;
  }
}

const jpegColorSpaces: Record<number, PdfLogoImage["colorSpace"]> = {
  1: "DeviceGray",
  3: "DeviceRGB",
  4: "DeviceCMYK",
};

/** A JPEG goes into the document as it is; only its size and colours are read. */
function parseJpegLogo(file: Buffer): PdfLogoImage | undefined {
  if (file.readUInt16BE(0) !== 0xffd8) return undefined;
  let position = 2;
  while (file[position] === 0xff) {
    const marker = file.readUInt8(position + 1);
    if (marker === 0xd9 || marker === 0xda) return undefined;
    const segment = position + 2;
    if (marker >= 0xc0 && marker <= 0xc2) {
      const colorSpace = jpegColorSpaces[file.readUInt8(segment + 7)];
      if (!colorSpace) return undefined;
      const [height, width] = [file.readUInt16BE(segment + 3), file.readUInt16BE(segment + 5)];
      return { width, height, filter: "DCTDecode", colorSpace, data: file };
    }
    position = segment + file.readUInt16BE(segment);
  }
  return undefined;
}

const pngSignature = Buffer.from("89504e470d0a1a0a", "hex");

/** Samples per pixel of each colour type that is read: grey, colours, palette, colours with alpha. */
const pngSamples: Record<number, number> = { 0: 1, 2: 3, 3: 1, 6: 4 };

/** Beyond this a small file would fill the memory. */
const maxSamples = 200_000_000;

function parsePngLogo(file: Buffer): PdfLogoImage | undefined {
  if (!file.subarray(0, 8).equals(pngSignature)) return undefined;
  const { header, imageData, palette, transparency } = readPngChunks(file);
  if (!header) return undefined;

  const [width, height] = [header.readUInt32BE(0), header.readUInt32BE(4)];
  const [bitDepth, colorType, interlaced] = [header.readUInt8(8), header.readUInt8(9), header.readUInt8(12)];
  const samples = pngSamples[colorType];
  const pixels = width * height;
  if (!samples || !pixels || pixels * samples > maxSamples || bitDepth !== 8 || interlaced) return undefined;

  const filtered = inflateSync(Buffer.concat(imageData), { maxOutputLength: maxSamples + height });
  const raw = unfilterPng(filtered, width, height, samples);
  const rgb = Buffer.alloc(pixels * 3);
  for (let pixel = 0; pixel < pixels; pixel++) {
    for (let channel = 0; channel < 3; channel++) {
      const sample = raw[pixel * samples + (samples === 1 ? 0 : channel)]!;
      rgb[pixel * 3 + channel] = colorType === 3 ? (palette?.[sample * 3 + channel] ?? 0) : sample;
    }
  }
  const logo: PdfLogoImage = { width, height, filter: "FlateDecode", colorSpace: "DeviceRGB", data: deflateSync(rgb) };
  if (colorType !== 6 && !transparency) return logo;

  const alpha = Buffer.alloc(pixels, 255);
  const alphaOf = pngAlpha(colorType, transparency);
  for (let pixel = 0; pixel < pixels; pixel++) alpha[pixel] = alphaOf(raw, pixel * samples);
  return { ...logo, smask: { width, height, data: deflateSync(alpha) } };
}

function readPngChunks(file: Buffer) {
  const imageData: Buffer[] = [];
  const others = new Map<string, Buffer>();
  for (let position = 8; ; ) {
    const length = file.readUInt32BE(position);
    const type = file.toString("latin1", position + 4, position + 8);
    if (type === "IEND") break;
    const data = file.subarray(position + 8, position + 8 + length);
    if (type === "IDAT") imageData.push(data);
    else others.set(type, data);
    position += length + 12;
  }
  return { imageData, header: others.get("IHDR"), palette: others.get("PLTE"), transparency: others.get("tRNS") };
}

/** How the alpha of the pixel that starts at a position of the samples is found. */
function pngAlpha(colorType: number, transparency: Buffer | undefined): (raw: Buffer, start: number) => number {
  if (colorType === 6) return (raw, start) => raw[start + 3]!;
  if (colorType === 3) return (raw, start) => transparency?.[raw[start]!] ?? 255;

  // One colour of the image stands for "transparent", each of its samples written in 16 bits.
  const samples = pngSamples[colorType]!;
  if (transparency?.length !== samples * 2) return () => 255;
  const clear = Array.from({ length: samples }, (_, channel) => transparency.readUInt16BE(channel * 2));
  return (raw, start) => (clear.every((value, channel) => raw[start + channel] === value) ? 0 : 255);
}

/** Undoes the row filters: each row starts with the kind of its filter. Missing data count as zeros. */
export function unfilterPng(data: Buffer, width: number, height: number, samples: number): Buffer {
  const rowLength = width * samples;
  const raw = Buffer.alloc(rowLength * height);
  for (let row = 0; row < height; row++) {
    const input = row * (rowLength + 1);
    const output = row * rowLength;
    const filter = data[input] ?? 0;
    for (let column = 0; column < rowLength; column++) {
      const left = column < samples ? 0 : raw[output + column - samples]!;
      const up = row === 0 ? 0 : raw[output + column - rowLength]!;
      const upperLeft = column < samples || row === 0 ? 0 : raw[output + column - rowLength - samples]!;
      raw[output + column] = (data[input + 1 + column] ?? 0) + pngFilterValue(filter, left, up, upperLeft);
    }
  }
  return raw;
}

/** What a row filter expects a sample to be, from its neighbours. */
export function pngFilterValue(filter: number, left: number, up: number, upperLeft: number): number {
  if (filter === 1) return left;
  if (filter === 2) return up;
  if (filter === 3) return (left + up) >> 1;
  if (filter !== 4) return 0;
  const estimate = left + up - upperLeft;
  const toLeft = Math.abs(estimate - left);
  const toUp = Math.abs(estimate - up);
  const toUpperLeft = Math.abs(estimate - upperLeft);
  if (toLeft <= toUp && toLeft <= toUpperLeft) return left;
  return toUp <= toUpperLeft ? up : upperLeft;
}

export function pdfImageObject(logo: PdfLogoImage, maskNumber?: number): string {
  // Programs write the four inks of a JPEG inverted.
  const decode = logo.colorSpace === "DeviceCMYK" ? " /Decode [1 0 1 0 1 0 1 0]" : "";
  const mask = maskNumber ? ` /SMask ${maskNumber} 0 R` : "";
  return imageObject(logo, logo.colorSpace, `${logo.filter}${decode}${mask}`);
}

export function pdfMaskObject(mask: PdfSoftMask): string {
  return imageObject(mask, "DeviceGray", "FlateDecode");
}

function imageObject(image: PdfSoftMask, colorSpace: string, filter: string): string {
  const dictionary =
    `<< /Type /XObject /Subtype /Image /Width ${image.width} /Height ${image.height} /ColorSpace /${colorSpace}` +
    ` /BitsPerComponent 8 /Filter /${filter} /Length ${image.data.length} >>`;
  return `${dictionary}\nstream\n${image.data.toString("latin1")}\nendstream`;
}
