import type { IpcMessage } from "../../shared/contracts";

// The browser ends the connection at a message of 100 MiB, and the page stands still while it reads one.

export const longestText = 8 * 2 ** 20;
const longestListText = 4 * 2 ** 20;
/** So few records fit into one text whatever they hold. */
const together = 50;

/** Part of an answer's content, which the next one may go on with. */
interface Part {
  text: string;
  isLast: boolean;
}

/** The records as JSON lists that follow one another. */
function* listTexts(records: readonly unknown[]): Generator<Part> {
  let texts: string[] = [];
  let length = 0;
  for (let start = 0; start < records.length; start += together) {
    const text = JSON.stringify(records.slice(start, start + together)).slice(1, -1);
    texts.push(text);
    length += text.length;
    if (length < longestListText || start + together >= records.length) continue;
    yield { text: `[${texts.join()}]`, isLast: false };
    texts = [];
    length = 0;
  }
  yield { text: `[${texts.join()}]`, isLast: true };
}

/** The text as it is, or in pieces that are cut between two characters. */
function* pieces(text: string): Generator<Part> {
  let start = 0;
  while (text.length - start > longestText) {
    let end = start + longestText;
    if (/[\uD800-\uDBFF]/.test(text[end - 1]!)) end -= 1;
    yield { text: text.slice(start, end), isLast: false };
    start = end;
  }
  yield { text: text.slice(start), isLast: true };
}

export interface Answer {
  /** What its first message says of it. */
  head?: IpcMessage;
  result?: unknown;
  /** In place of a result: the records of a list. */
  records?: readonly unknown[];
}

function message(line: IpcMessage, text = ""): string {
  return `${JSON.stringify(line)}\n${text}`;
}

/** In the place of an answer that comes with the next message. */
export function laterMessage(answer: number): string {
  return message({ isCut: true, rest: answer });
}

/** An answer in messages, of which each but the last says by which number the next is to be had. */
export function* messagesOf({ head, result, records }: Answer, rest: number): Generator<Part> {
  let first = head;
  for (const content of records ? listTexts(records) : [{ text: JSON.stringify(result) ?? "", isLast: true }]) {
    for (const piece of pieces(content.text)) {
      const isLast = piece.isLast && content.isLast;
      const line: IpcMessage = { ...first, isCut: !piece.isLast || undefined, rest: isLast ? undefined : rest };
      yield { text: message(line, piece.text), isLast };
      first = undefined;
    }
  }
}
