import { readFileSync } from "node:fs";
import { createContext, runInContext } from "node:vm";
import { expect, test } from "vitest";
import { answerPage } from "../../main/desktop/page-answers";
import type { DesktopBridge, IpcEnvelope } from "../../shared/contracts";

const bridgeScript = readFileSync("dist/bridge.js", "utf8");

/** A page with its bridge, whose requests are answered by `fetch`. */
function pageWith(fetch: object, bridgeArguments: string[] = []): DesktopBridge {
  const addEventListener = () => {};
  const page = createContext({ bridgeArguments, fetch, addEventListener, navigation: { addEventListener } });
  runInContext(bridgeScript, page);
  return page["telvara"];
}

/** The same over a main process that answers as told and keeps the tokens it was sent. */
function openPage(answers: Record<string, object>, bridgeArguments: string[] = []) {
  const tokens: unknown[] = [];
  const fetch = async (_channel: string, { body }: { body: string }) => {
    const { name, authToken }: IpcEnvelope = JSON.parse(body);
    tokens.push(authToken);
    return { json: async () => answers[name] };
  };
  return { telvara: pageWith(fetch, bridgeArguments), tokens };
}

test.each([
  [["--lang=it", "--tlr-edition=nimbra"], "nimbra"],
  [["--tlr-edition=nimbra2"], "standard"],
  [[], "standard"],
])("the edition comes with the arguments %j", (bridgeArguments, edition) => {
  expect(openPage({}, bridgeArguments).telvara.edition).toBe(edition);
});

test("the token of a sign-in goes with every request until a sign-out succeeds", async () => {
  const answers: Record<string, object> = {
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

  expect(tokens).toEqual([undefined, "t-1", "t-1", "t-1", "t-1", undefined]);
});

test("a list is sent once in a session, then only what has changed in it", async () => {
  let companies = Array.from({ length: 1000 }, (_, id) => ({ id, ragioneSociale: "Azienda" }));
  const sizes: number[] = [];
  const fetch = async (channel: string, { body }: { body: string }) => {
    const request = { method: "POST", url: `https://telvara${channel}`, isNavigation: false, body: Buffer.from(body) };
    const handle = async (_: string, { name }: IpcEnvelope) => (name === "auth.login" ? { token: "t" } : companies);
    const answer = await answerPage({ home: "https://telvara/" }, handle, request);
    sizes.push(answer!.body!.length);
    return { json: async () => JSON.parse(answer!.body!.toString()) };
  };
  const telvara = pageWith(fetch);

  const first = await telvara.query("companies.list");
  expect(await telvara.query("companies.list")).toBe(first);
  companies = companies.map((company) => (company.id === 500 ? { ...company, ragioneSociale: "Nuova" } : company));
  expect(JSON.parse(JSON.stringify(await telvara.query("companies.list")))).toEqual(companies);
  await telvara.command("auth.login", { email: "a@b.it", password: "x" });
  await telvara.query("companies.list");

  const [whole, unchanged, changed, , again] = sizes as [number, number, number, number, number];
  expect(unchanged).toBeLessThan(100);
  expect(changed).toBeLessThan(200);
  expect(again).toBeGreaterThan(whole / 2);
});
