import { readFile } from "node:fs/promises";
import { expect, test } from "vitest";
import { readLessons } from "../../../learning/lessons";
import { train } from "../../../learning/train";
import { guess, pack, unpack } from "../../../main/services/assistant/reading/net";

test("what was learnt is from today's lessons: after a change `npm run learn` learns them anew", async () => {
  const { mark } = await readLessons();
  expect(unpack(await readFile("resources/ai-reading/net.bin")).mark).toBe(mark);
});

test("a net reads questions that it has never seen, and reads them alike from its file", () => {
  const lessons = [
    { said: ["quanto mi deve", "chi mi deve ancora", "deve pagarmi"], labels: { what: "sales/open/-", ask: "amount" } },
    { said: ["quando scade", "quando devo versare", "quando pago"], labels: { what: "taxes/open/-", ask: "when" } },
    { said: ["che iva metto", "iva su un libro", "che aliquota ha"], labels: { what: "text", text: "rates" } },
  ];
  const examples = lessons.flatMap(({ said, labels }) =>
    [...said, ...said, ...said, ...said].map((text) => ({ features: text.split(" "), labels })),
  );
  const net = train(examples);
  for (const one of [net, unpack(pack(net))]) {
    const of = (text: string) => guess(one, text.split(" "));
    expect(of("deve ancora").rows[0]!.label).toBe("sales/open/-");
    expect(of("quando versare").of("ask", "taxes/open/-")[0]!.label).toBe("when");
    expect(of("aliquota libro").of("text", "text")[0]!.label).toBe("rates");
  }
});
