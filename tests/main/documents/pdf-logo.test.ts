/*
 * Checks how a logo given as a data URL becomes image data that a PDF can hold. A PNG is unpacked
 * into colour samples and, where it has transparency, a separate mask; `plain` inflates both so
 * that they can be compared byte by byte. A JPEG keeps its own compression, and just its size and
 * colour space are read from its header. Whatever can't be read gives undefined and doesn't throw.
 */
import { inflateSync } from "node:zlib";
import { describe, expect, it } from "vitest";
import { parseLogoDataUrl, pngFilterValue, unfilterPng } from "../../../main/services/documents/pdf-logo";
import { type Png, pngUrl } from "../../support/png";

function jpegUrl(marker: number, components: number, type = "image/jpeg"): string {
  // The smallest file that tells its size: the start marker, one segment of 4 bytes to be skipped,
  // then the frame header. There the height, 50, comes before the width, 100, and the number of
  // components closes the file.
  const file = [0xff, 0xd8, 0xff, 0xe0, 0, 4, 1, 2, 0xff, marker, 0, 17, 8, 0, 50, 0, 100, components];
  return `data:${type};base64,${Buffer.from(file).toString("base64")}`;
}

const plain = (data: Buffer | undefined) => data && [...inflateSync(data)];

describe("PNG", () => {
  // A transparent colour is stored with two bytes a channel, so `[0, 1, 0, 2, 0, 3]` hides the
  // pixel 1, 2, 3. In the palette case the transparency has one entry, so index 0 gets alpha 10
  // and index 1 stays at 255; index 2 lies beyond the palette and becomes opaque black.
  it.each<[string, Png, number[], number[] | undefined]>([
    ["colours", { colorType: 2, pixels: 1, samples: [1, 2, 3] }, [1, 2, 3], undefined],
    ["alpha", { colorType: 6, pixels: 2, samples: [1, 2, 3, 4, 5, 6, 7, 8] }, [1, 2, 3, 5, 6, 7], [4, 8]],
    [
      "a transparent colour",
      { colorType: 2, pixels: 2, samples: [1, 2, 3, 1, 2, 4], chunks: { tRNS: [0, 1, 0, 2, 0, 3] } },
      [1, 2, 3, 1, 2, 4],
      [0, 255],
    ],
    [
      "greys, one of them transparent",
      { colorType: 0, pixels: 2, samples: [7, 9], chunks: { tRNS: [0, 9] } },
      [7, 7, 7, 9, 9, 9],
      [255, 0],
    ],
    [
      "a palette that is more opaque than its transparency tells",
      { colorType: 3, pixels: 3, samples: [1, 0, 2], chunks: { PLTE: [1, 2, 3, 4, 5, 6], tRNS: [10] } },
      [4, 5, 6, 1, 2, 3, 0, 0, 0],
      [255, 10, 255],
    ],
  ])("reads %s", (_, png, colours, alpha) => {
    const logo = parseLogoDataUrl(pngUrl(png));
    expect(plain(logo?.data)).toEqual(colours);
    expect(plain(logo?.smask?.data)).toEqual(alpha);
  });

  it("undoes each row filter", () => {
    // Six rows of two bytes, each led by its filter number. The fourth row averages: 10 + (0 + 6)
    // / 2 = 13, then 10 + (13 + 11) / 2 = 22. The last row consists of its filter number alone,
    // and its missing bytes come out as 0.
    const rows = [0, 10, 20, 1, 5, 5, 2, 1, 1, 3, 10, 10, 4, 1, 1, 0];
    expect([...unfilterPng(Buffer.from(rows), 2, 6, 1)]).toEqual([10, 20, 5, 10, 6, 11, 13, 22, 14, 23, 0, 0]);
    // Filter 4 takes the neighbour closest to left + up - corner. Here 10 + 20 - 5 = 25 is closest
    // to 20; below, 30 + 10 - 20 = 20 is the corner itself.
    expect(pngFilterValue(4, 10, 20, 5)).toBe(20);
    expect(pngFilterValue(4, 30, 10, 20)).toBe(20);
  });
});

describe("JPEG", () => {
  it.each([
    ["progressive", jpegUrl(0xc2, 3), "DeviceRGB"],
    ["in capital letters", jpegUrl(0xc0, 3, "IMAGE/JPEG"), "DeviceRGB"],
    ["grey", jpegUrl(0xc0, 1), "DeviceGray"],
  ])("reads one that is %s", (_, url, colorSpace) => {
    expect(parseLogoDataUrl(url)).toMatchObject({ width: 100, height: 50, filter: "DCTDecode", colorSpace });
  });
});

describe("what can't be read", () => {
  const colours: Png = { colorType: 2, pixels: 1, samples: [1, 2, 3] };
  // The declared type and the content have to agree, so a JPEG called PNG is refused. The last
  // JPEG has picture data where its frame header should come, which leaves its size unknown.
  it.each([
    ["nothing", undefined],
    ["another type", pngUrl(colours).replace("png", "gif")],
    ["no base64", "data:image/png,abc"],
    ["16 bits", pngUrl({ ...colours, bitDepth: 16 })],
    ["interlaced", pngUrl({ ...colours, interlaced: 1 })],
    ["grey with alpha", pngUrl({ ...colours, colorType: 4 })],
    ["a file cut short", pngUrl(colours).slice(0, 90)],
    ["a JPEG called PNG", jpegUrl(0xc0, 3, "image/png")],
    ["a JPEG that starts with its picture", jpegUrl(0xda, 3)],
  ])("gives no logo: %s", (_, url) => {
    expect(parseLogoDataUrl(url)).toBeUndefined();
  });
});
