/*
 * Checks how a proxy is chosen, from the environment, from a system callback or from a Windows
 * setting, and then that a remote store reaches its server through one. The network tests run on
 * local servers with free ports: `officeNetwork` puts a central server behind a proxy, and
 * `storeAt` builds the client that calls it. The last tests check the wording of failures caused
 * by certificate dates or a broken line. The environment and the system callback belong to the
 * whole process, so they are reset around each test.
 */
import { type AddressInfo, connect, createServer as createPlainServer } from "node:net";
import tls, { createServer } from "node:tls";
import { afterEach, beforeEach, expect, onTestFinished, test, vi } from "vitest";
import { followSystemProxy, proxyFor } from "../../main/connections";
import { namedProxy } from "../../main/desktop/windows-proxy";
import { RemoteSnapshotDataStore } from "../../main/storage/remote-snapshot-store";
import { CentralServer, centralPassword } from "../support/central-server";
import { makeCertificate } from "../support/certificate";
import { startProxy } from "../support/proxy";
import { office } from "../support/requests";

beforeEach(() => {
  for (const name of ["http_proxy", "https_proxy", "no_proxy"]) {
    // Both spellings are emptied, or proxy variables set on the machine that runs the tests would
    // decide the results.
    vi.stubEnv(name, "");
    vi.stubEnv(name.toUpperCase(), "");
  }
});

afterEach(() => {
  vi.unstubAllEnvs();
  followSystemProxy(async () => undefined);
});

test("the environment names the proxy of an address, or else the system", async () => {
  followSystemProxy(async ({ hostname }) => `sistema:${hostname.length}`);
  const cases: [address: string, variables: Record<string, string>, proxy: string | undefined][] = [
    ["https://core.example", {}, "http://sistema:12"],
    ["https://core.example", { HTTPS_PROXY: "http://a:1", HTTP_PROXY: "http://b:2" }, "http://a:1"],
    ["http://core.example", { HTTPS_PROXY: "http://a:1", HTTP_PROXY: "http://b:2" }, "http://b:2"],
    ["https://core.example", { https_proxy: "utente:segreta@a:1", HTTPS_PROXY: "b:2" }, "http://utente:segreta@a:1"],
    ["https://core.example", { https_proxy: "a:1", no_proxy: "altro.example, .example" }, undefined],
    ["https://core.example", { https_proxy: "a:1", NO_PROXY: "*.example:8443,ore.example" }, "http://a:1"],
    ["https://core.example:8443", { https_proxy: "a:1", NO_PROXY: "*.example:8443" }, undefined],
    ["https://core.example", { https_proxy: "a:1", NO_PROXY: "*" }, undefined],
    ...["localhost:1", "127.0.0.1", "[::1]:80", "telvara.localhost"].map(
      (host): [string, Record<string, string>, undefined] => [`http://${host}`, { HTTP_PROXY: "a:1" }, undefined],
    ),
  ];
  for (const [address, variables, proxy] of cases) {
    for (const [name, value] of Object.entries(variables)) vi.stubEnv(name, value);
    expect(await proxyFor(new URL(address)), `${address} ${JSON.stringify(variables)}`).toBe(proxy);
    // A variable left over from one case would choose the proxy of the next.
    for (const name of Object.keys(variables)) vi.stubEnv(name, "");
  }
});

test("the setting of Windows names one proxy, or one for each protocol, and exceptions", () => {
  // `<local>` exempts names without a dot, so it covers `core` but not `core.example`. Patterns
  // ignore case, and a list that names only other protocols, such as `ftp` and `socks`, gives no
  // proxy.
  const cases: [address: string, proxy: string, exceptions: string, expected: string | undefined][] = [
    ["https://core.example", "", "", undefined],
    ["https://core.example", "a:1", "*.altro.example;<local>", "a:1"],
    ["https://core.example", "a:1", "<local>; *.EXAMPLE", undefined],
    ["https://core.example", "a:1", "core*", undefined],
    ["http://core", "a:1", "<local>", undefined],
    ["https://core.example", "http=a:1;https=b:2", "", "b:2"],
    ["http://core.example", "http=a:1;https=b:2", "", "a:1"],
    ["https://core.example", "ftp=a:1;socks=b:2", "", undefined],
  ];
  for (const [address, proxy, exceptions, expected] of cases) {
    expect(namedProxy(new URL(address), { proxy, exceptions }), `${address} ${proxy} ${exceptions}`).toBe(expected);
  }
});

/** A central server that only the proxy knows, and that encrypts where the proxy hands everything on. */
async function officeNetwork(scheme: "http" | "https") {
  const central = await CentralServer.start(office());
  onTestFinished(() => central.close());
  const centralPort = Number(new URL(central.baseUrl).port);
  // Ends the encryption and passes the plain bytes to the central server and back, so the same
  // server can be tested under both schemes.
  const encrypting = createServer(makeCertificate(), (socket) => {
    const onward = connect(centralPort, "127.0.0.1");
    // An `error` event without a listener is thrown, so a connection cut off at either end would
    // bring down the test run.
    for (const end of [socket, onward]) end.on("error", () => {});
    socket.pipe(onward).pipe(socket);
  });
  await new Promise<void>((resolve) => encrypting.listen(0, "127.0.0.1", resolve));
  onTestFinished(() => void encrypting.close());
  const port = scheme === "http" ? centralPort : (encrypting.address() as AddressInfo).port;
  const proxy = await startProxy(port, "ufficio:p@ss");
  const baseUrl = `${scheme}://core.telvara.test`;
  return { central, proxy, store: (timeoutMs?: number) => storeAt(baseUrl, timeoutMs) };
}

function storeAt(baseUrl: string, timeoutMs = 20_000): RemoteSnapshotDataStore {
  const encryption = { algorithm: "test", name: "Chiave di prova", key: new Uint8Array(32) };
  return new RemoteSnapshotDataStore({ baseUrl, timeoutMs }, "/tmp/api-cache", encryption);
}

test.each(["http", "https"] as const)("a central server is reached over %s through the proxy", async (scheme) => {
  const { central, proxy, store } = await officeNetwork(scheme);
  // The `@` of the password is written `%40` in the address, while the proxy was started with the
  // plain character, so the client has to decode it.
  vi.stubEnv(`${scheme}_proxy`, `http://ufficio:p%40ss@${proxy.address}`);
  // The certificate is self-signed, so checking is switched off for this test; Node warns about
  // that, and the warning is muted.
  vi.stubEnv("NODE_TLS_REJECT_UNAUTHORIZED", "0");
  vi.spyOn(process, "emitWarning").mockReturnValue();
  // An answer of five million characters has to arrive whole, though it comes through the proxy in
  // many pieces.
  central.edit(({ companies }) => {
    companies[0]!.logoDataUrl = "x".repeat(5_000_000);
  });

  const archive = store();
  const { email } = await archive.authenticate("platform@telvara.test", centralPassword);
  expect(email).toBe("platform@telvara.test");
  expect((await archive.load()).companies[0]!.logoDataUrl).toHaveLength(5_000_000);
  // Over https the proxy sees only a request for a tunnel to host and port; over http it gets the
  // request itself, with the full address.
  expect(proxy.passed[0]).toBe(
    scheme === "https" ? "CONNECT core.telvara.test:443" : "POST http://core.telvara.test/api/core-gateway/auth/login",
  );

  // This answer never comes, so only the limit of 300 ms can end the call.
  central.next("GET /api/core-gateway/health", () => new Promise<never>(() => {}));
  await expect(store(300).checkHealth()).rejects.toThrow("timeout connessione");
});

test("a proxy neither hides a false certificate nor its own refusal", async () => {
  const { central, proxy, store } = await officeNetwork("https");
  vi.stubEnv("HTTPS_PROXY", `http://ufficio:p%40ss@${proxy.address}`);
  await expect(store().checkHealth()).rejects.toThrow("Server non raggiungibile: self-signed certificate");
  vi.stubEnv("HTTPS_PROXY", `http://ufficio:altra@${proxy.address}`);
  await expect(store().checkHealth()).rejects.toThrow("connessione rifiutata dal proxy");
  // Neither attempt got as far as a request: the first stopped at the certificate, the second at
  // the proxy.
  expect(central.requests).toEqual([]);
});

// The first message blames the clock alone; the second also allows that the clock is right and the
// certificate has expired.
test.each([
  [400, "controlla data e ora di questo computer, che non sono quelle del server"],
  [-400, "controlla data e ora di questo computer: se sono giuste, il certificato del server è scaduto"],
])("a computer whose date is %i days behind the server's reads that it is to be checked", async (days, reason) => {
  const certificate = makeCertificate(days);
  const encrypting = createServer(certificate, () => {});
  await new Promise<void>((resolve) => encrypting.listen(0, "localhost", resolve));
  onTestFinished(() => void encrypting.close());
  // The original function is taken out before the spy is set, or `trusting` would call itself
  // without end. Naming the certificate as its own authority leaves only its dates to object to.
  const { connect: connectEncrypted } = tls;
  const trusting = (options: tls.ConnectionOptions) => connectEncrypted({ ...options, ca: certificate.cert });
  vi.spyOn(tls, "connect").mockImplementation(trusting as typeof tls.connect);
  onTestFinished(() => void vi.restoreAllMocks());
  const baseUrl = `https://localhost:${(encrypting.address() as AddressInfo).port}`;
  // An `Error` is compared by its whole message, where a string would only have to be contained in
  // it.
  await expect(storeAt(baseUrl).checkHealth()).rejects.toThrow(new Error(`Server non raggiungibile: ${reason}.`));
});

test("a line that breaks is told in Italian", async () => {
  // Closes the connection as soon as the request arrives, without a byte of answer.
  const breaking = createPlainServer((socket) => socket.once("data", () => socket.end()));
  await new Promise<void>((resolve) => breaking.listen(0, "127.0.0.1", resolve));
  onTestFinished(() => void breaking.close());
  const baseUrl = `http://127.0.0.1:${(breaking.address() as AddressInfo).port}`;
  await expect(storeAt(baseUrl).checkHealth()).rejects.toThrow(
    new Error("Server non raggiungibile: connessione interrotta."),
  );
});
