/*
 * Runs the page's side of the bridge against main processes written into the tests. openPage
 * answers by request name and records the tokens it is sent. pageOver also hands back the sizes of
 * what passed, which show whether an answer travelled whole or only as a change. Some answers are
 * swapped between two requests, so the awaited calls must keep their order.
 */
import { expect, test } from "vitest";
import type { IpcEnvelope } from "../../shared/contracts";
import { pageOver, pageWith } from "../support/page-client";

interface Answer {
  result?: unknown;
  error?: string;
}

/** A page over a main process that answers as told and keeps the tokens it was sent. */
function openPage(answers: Record<string, Answer>, bridgeArguments: string[] = []) {
  const tokens: unknown[] = [];
  const fetch = async (_channel: string, { body }: { body: string }) => {
    // The body is a JSON array, and only its first envelope is read, so a test using this must not
    // rely on several requests sharing one body.
    const [{ name, authToken }]: [IpcEnvelope] = JSON.parse(body);
    tokens.push(authToken);
    const { error, result } = answers[name]!;
    // The error goes on the first line and the result on the second. Without an error the first
    // line is an empty object.
    return new Response(`${JSON.stringify({ error })}\n${JSON.stringify(result)}`);
  };
  return { telvara: pageWith(fetch, bridgeArguments), tokens };
}

// The edition has to match in full: nimbra2 merely begins like nimbra and still gives the standard
// one.
test.each([
  [["--lang=it", "--tlr-edition=nimbra"], "nimbra"],
  [["--tlr-edition=nimbra2"], "standard"],
  [[], "standard"],
])("the edition comes with the arguments %j", (bridgeArguments, edition) => {
  expect(openPage({}, bridgeArguments).telvara.edition).toBe(edition);
});

test("the token of a sign-in goes with every request until a sign-out succeeds", async () => {
  const answers: Record<string, Answer> = {
    "auth.login": { result: { token: "t-1" } },
    "users.list": { result: [] },
    "auth.logout": { error: "Server occupato." },
  };
  const { telvara, tokens } = openPage(answers);

  await telvara.command("auth.login", { email: "a@b.it", password: "x" });
  await telvara.query("users.list");
  await expect(telvara.command("auth.logout")).rejects.toThrow("Server occupato.");
  await telvara.query("users.list");
  answers["auth.logout"] = { result: { ok: true } };
  await telvara.command("auth.logout");
  await telvara.query("users.list");

  // One entry per request: the sign-in goes without a token, the next four carry t-1, the refused
  // sign-out and the accepted one among them, and the last has none again.
  expect(tokens).toEqual([undefined, "t-1", "t-1", "t-1", "t-1", undefined]);
});

test("a request that no way could carry is refused, and those beside it are answered", async () => {
  const { telvara } = openPage({ "users.list": { result: [] } });
  // Not awaited yet, so that the list is asked for while this request is still pending.
  const tooLong = telvara.command("company.upsert", { logoDataUrl: "x".repeat(100_000_001) } as never);
  const beside = telvara.query("users.list");
  await expect(tooLong).rejects.toThrow("File troppo grande");
  expect(await beside).toEqual([]);
});

test("a list is sent once in a session, then only what has changed in it", async () => {
  let companies = Array.from({ length: 1000 }, (_, id) => ({ id, ragioneSociale: "Azienda" }));
  const { telvara, sizes } = pageOver(async (_, { name }) => (name === "auth.login" ? { token: "t" } : companies));

  const first = await telvara.query("companies.list");
  expect(await telvara.query("companies.list")).toBe(first);
  companies = companies.map((company) => (company.id === 500 ? { ...company, ragioneSociale: "Nuova" } : company));
  expect(JSON.parse(JSON.stringify(await telvara.query("companies.list")))).toEqual(companies);
  await telvara.command("auth.login", { email: "a@b.it", password: "x" });
  await telvara.query("companies.list");

  // The fourth size belongs to the sign-in and is skipped. The fifth shows that a new sign-in
  // makes the list travel whole again.
  const [whole, unchanged, changed, , again] = sizes as [number, number, number, number, number];
  expect(unchanged).toBeLessThan(100);
  expect(changed).toBeLessThan(200);
  expect(again).toBeGreaterThan(whole / 2);
});

test("what is no list is sent again once it says something else", async () => {
  let report = { score: 88, issues: Array.from({ length: 100 }, (_, id) => ({ id })) };
  const { telvara, sizes } = pageOver(async () => report);
  const first = await telvara.query("audit.report");
  expect(await telvara.query("audit.report")).toBe(first);
  expect(sizes[1]).toBeLessThan(100);
  // with() returns a copy, so the report sent before stays as it was and differs in one issue and
  // the score.
  report = { score: 100, issues: report.issues.with(50, { id: 1050 }) };
  expect(JSON.parse(JSON.stringify(await telvara.query("audit.report")))).toEqual(report);
  expect(sizes[2]).toBeLessThan(200);
});

test("an answer of any length comes whole, in messages that the browser can take", async () => {
  const invoices = Array.from({ length: 20_000 }, (_, id) => ({ id, causale: "Perché no? ".repeat(50) }));
  // Each emoji takes four bytes in UTF-8, so this text has 80 million bytes, more than the
  // 73,400,320 allowed below for one message.
  const xml = `<a>${"😀".repeat(20_000_000)}</a>`;
  const { telvara, sizes } = pageOver(async (_, { name }) => (name === "invoices.list" ? invoices : xml));

  const [preview, list, again] = await Promise.all([
    telvara.query("invoice.xmlPreview", { invoiceId: "f1" }),
    telvara.query("invoices.list"),
    telvara.query("invoice.xmlPreview", { invoiceId: "f2" }),
  ]);
  expect(JSON.stringify(list)).toBe(JSON.stringify(invoices));
  // Compared to booleans first, so that a failure does not print the huge texts.
  expect([preview === xml, again === xml]).toEqual([true, true]);
  expect(Math.max(...sizes)).toBeLessThan(70 * 2 ** 20);
});
