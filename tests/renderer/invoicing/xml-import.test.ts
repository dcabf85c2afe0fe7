/*
 * Checks that imported XML bytes are decoded by their declared encoding, with UTF-8 as the
 * fallback.
 */
import { expect, test } from "vitest";
import { decodeXml } from "../../../renderer/invoicing/xml-import";

test("a file is read in the encoding that it declares", () => {
  const cases: [string, BufferEncoding][] = [
    [`<?xml version="1.0" encoding="UTF-8"?><a>Società</a>`, "utf8"],
    [`<?xml version='1.0' encoding='windows-1252' ?><a>Società</a>`, "latin1"],
    [`<?xml version="1.0" encoding="unheard-of"?><a>Società</a>`, "utf8"],
    ["\uFEFF<a>Società</a>", "utf8"],
  ];
  for (const [text, encoding] of cases) {
    // Copying gives the bytes a buffer of their own; a small Buffer may share a larger pool.
    const bytes = Uint8Array.from(Buffer.from(text, encoding));
    expect(decodeXml(bytes.buffer)).toBe(text.replace("\uFEFF", ""));
  }
});
