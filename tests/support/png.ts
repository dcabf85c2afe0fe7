/*
 * Builds a PNG one pixel high from raw samples and returns it as a data URL. Header, extra chunks,
 * packed samples and end mark pass in this order through one helper that frames them.
 */
import { crc32, deflateSync } from "node:zlib";

export interface Png {
  colorType: number;
  /** One pixel after the other, in one row. */
  samples: number[];
  /**
   * The width, written into a single byte of the header, so at most 255.
   */
  pixels: number;
  bitDepth?: number;
  interlaced?: number;
  chunks?: Record<string, number[]>;
}

/** A picture as a company keeps its logo. */
export function pngUrl({ colorType, samples, pixels, bitDepth = 8, interlaced = 0, chunks = {} }: Png): string {
  const chunk = (type: string, data: Uint8Array) => {
    const length = Buffer.alloc(4);
    length.writeUInt32BE(data.length);
    // The checksum covers type and data, but not the length.
    const content = Buffer.concat([Buffer.from(type), data]);
    const checksum = Buffer.alloc(4);
    checksum.writeUInt32BE(crc32(content));
    return Buffer.concat([length, content, checksum]);
  };
  const header = Buffer.from([0, 0, 0, pixels, 0, 0, 0, 1, bitDepth, colorType, 0, 0, interlaced]);
  // Extra chunks stand before IDAT, where a palette has to be. The 0 ahead of the samples is the
  // row's filter type: none.
  const file = Buffer.concat([
    Buffer.from("89504e470d0a1a0a", "hex"),
    chunk("IHDR", header),
    ...Object.entries(chunks).map(([type, data]) => chunk(type, Buffer.from(data))),
    chunk("IDAT", deflateSync(Buffer.from([0, ...samples]))),
    chunk("IEND", Buffer.alloc(0)),
  ]);
  return `data:image/png;base64,${file.toString("base64")}`;
}
