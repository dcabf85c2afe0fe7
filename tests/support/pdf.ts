/** A PDF file read back by its own table of objects, so that a wrong offset or length fails. */
export function readPdf(bytes: Buffer) {
  // Latin-1 gives one character per byte, so the byte offsets in the file serve as string indexes.
  const file = bytes.toString("latin1");
  const table = Number(file.match(/startxref\n(\d+)\n%%EOF\n$/)?.[1]);
  // Only entries in use match. The free entry of object 0 ends in "f", so index 0 here is object
  // 1.
  const entries = file.slice(table).match(/\d{10} 00000 n \n/g) ?? [];
  const objects = entries.map((entry, index) => {
    const head = `${index + 1} 0 obj\n`;
    const offset = Number(entry.slice(0, 10));
    if (!file.startsWith(head, offset)) throw new Error(`Object ${index + 1} does not stand at ${offset}.`);
    return file.slice(offset + head.length, file.indexOf("\nendobj\n", offset));
  });
  // The count includes object 0: five objects need "0 6". An entry in another form is not counted
  // and fails here, too.
  if (!file.startsWith(`xref\n0 ${objects.length + 1}\n`, table)) throw new Error("The table of objects is missing.");

  // "5 0 R" parses to 5 and reads index 4. A missing reference gives an empty body instead of an
  // error.
  const object = (reference: string | undefined) => objects[Number.parseInt(reference ?? "", 10) - 1] ?? "";
  const stream = (body: string) => {
    const start = body.indexOf("stream\n") + "stream\n".length;
    const content = body.slice(start, start + Number(body.match(/\/Length (\d+)/)?.[1]));
    if (body.slice(start + content.length) !== "\nendstream") throw new Error("A stream has a wrong length.");
    return content;
  };
  // Object 2 must be the page tree, and any reference in it counts as a page.
  const kids = object("2").match(/\d+ 0 R/g) ?? [];
  const pages = kids.map((kid) => {
    const content = stream(object(object(kid).match(/\/Contents (\d+ 0 R)/)?.[1]));
    const texts = [...content.matchAll(/\(((?:\\.|[^\\)])*)\) Tj/g)].map(([, text]) => text!.replace(/\\(.)/g, "$1"));
    return { body: object(kid), content, texts };
  });
  return { objects, object, stream, pages };
}
