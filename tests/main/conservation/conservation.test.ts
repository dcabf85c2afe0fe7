/*
 * Runs the conservation commands against an application with test data and a small HTTP server
 * that plays the provider. A test sets `answer` before it sends anything; the server notes method
 * and body in `requests` and replies with that answer, so a test can check both what was stored
 * and what went out. Server, endpoint and request list are made anew for each test. The last test
 * instead lets separate stores share one central server, to see that an invoice is not handed over
 * twice at once.
 */
import { createServer, type IncomingMessage, type Server } from "node:http";
import type { AddressInfo } from "node:net";
import { afterEach, beforeEach, expect, it, onTestFinished, vi } from "vitest";
import { AppServices } from "../../../main/services/app-services";
import { submitInvoiceToConservation } from "../../../main/services/conservation/submissions";
import { RemoteSnapshotDataStore } from "../../../main/storage/remote-snapshot-store";
import type { Commands, ConservationSettings } from "../../../shared/contracts";
import { invoice } from "../../support/books";
import { CentralServer, centralPassword } from "../../support/central-server";
import { application, desktop } from "../../support/requests";

const companyId = "company-initial";
const xmlHash = "0123456789abcdef".repeat(4);

const form = (parts: Partial<Commands["conservation.updateSettings"]["payload"]> = {}) => ({
  companyId,
  enabled: true,
  providerName: "",
  agreementConfirmed: true,
  ...parts,
});

let provider: Server;
let endpoint: string;
let requests: string[];
let answer: { status: number; headers?: Record<string, string>; body?: string };

beforeEach(async () => {
  requests = [];
  provider = createServer(async (request, response) => {
    requests.push(`${request.method} ${await textOf(request)}`);
    response.writeHead(answer.status, answer.headers).end(answer.body);
  });
  await new Promise<void>((resolve) => provider.listen(0, "127.0.0.1", resolve));
  endpoint = `http://127.0.0.1:${(provider.address() as AddressInfo).port}/`;
});
afterEach(() => {
  // `close` only stops new connections; those that the client keeps alive have to be ended too, or
  // they would hold the server open.
  provider.closeAllConnections();
  provider.close();
});

async function textOf(request: IncomingMessage): Promise<string> {
  let text = "";
  for await (const part of request) text += part;
  return text;
}

/**
 * Without settings no record is stored at all; otherwise the given parts are spread last and
 * override the defaults. Invoice `f1` is delivered and has a hash, while `senza` has none.
 */
const office = (settings?: Partial<ConservationSettings>) =>
  application({
    invoices: [invoice({ companyId, sdiState: "consegnata", xmlHash }), invoice({ id: "senza", companyId })],
    conservationSettings: settings
      ? [
          {
            companyId,
            enabled: true,
            agreementConfirmed: true,
            providerType: "esterno",
            providerName: "Archivio",
            apiKeyStored: Boolean(settings.apiKey),
            ...settings,
          },
        ]
      : [],
  });

it("keeps settings and their key", async () => {
  const app = office();
  // A company that has saved nothing still gets an answer: disabled settings that name the agency.
  const [unsaved] = await app.ask("platform", "conservation.settings");
  expect(unsaved).toMatchObject({ companyId, enabled: false, providerName: "Agenzia delle Entrate" });

  // The endpoint is stored without the spaces around it, and the empty provider name is filled in
  // according to the type.
  const external = form({ providerType: "esterno", endpoint: " https://archivio.test ", apiKey: "chiave" });
  const saved = await app.command("platform", "conservation.updateSettings", external);
  expect(saved).toMatchObject({
    providerName: "Provider esterno",
    endpoint: "https://archivio.test",
    apiKeyStored: true,
  });
  // This form gives neither type, endpoint nor key. The type falls back to the agency and the
  // endpoint is dropped, but the stored key stays.
  const switched = await app.command("platform", "conservation.updateSettings", form());
  expect(switched).toMatchObject({ providerName: "Agenzia delle Entrate", apiKeyStored: true });
  expect(switched.endpoint).toBeUndefined();
  // Answers only tell that a key is stored; the key itself stays in the data.
  expect(JSON.stringify([saved, switched])).not.toContain("chiave");
  expect(app.data.conservationSettings).toMatchObject([{ apiKey: "chiave" }]);
});

it.each([
  [form({ agreementConfirmed: false }), "Conferma prima l'attivazione dell'accordo"],
  [form({ providerType: "esterno" }), "Inserisci l'endpoint"],
])("refuses to enable %j", async (payload, refusal) => {
  const app = office();
  await expect(app.command("platform", "conservation.updateSettings", payload)).rejects.toThrow(refusal);
  // The same payload is accepted when it does not enable the service, so the conditions apply to
  // enabling alone.
  await app.command("platform", "conservation.updateSettings", { ...payload, enabled: false });
});

// Each row gives the settings that differ from a working provider, the status it would answer
// with, and the result. A key is refused over plain http, and one with a line break is refused
// because a header cannot carry it.
it.each<[Partial<ConservationSettings>, number, "success" | "failure", string]>([
  [{}, 204, "success", "Provider raggiunto (204)."],
  [{}, 404, "failure", "Provider raggiunto ma ha risposto 404."],
  [{}, 302, "failure", "Provider raggiunto ma ha risposto 302. Non risponde il servizio ma una pagina web"],
  [{ endpoint: "http://127.0.0.1:2" }, 200, "failure", "ECONNREFUSED"],
  [{ apiKey: "chiave" }, 200, "failure", "https://"],
  [{ apiKey: "chia\nve", endpoint: "https://127.0.0.1:2" }, 200, "failure", "caratteri non ammessi"],
  [{ providerType: "agenzia_entrate" }, 200, "success", "Accordo dichiarato attivo."],
  [{ providerType: "agenzia_entrate", enabled: false }, 200, "failure", "Servizio non attivo"],
])("tests %j", async (settings, status, lastTestStatus, message) => {
  answer = { status, headers: status === 302 ? { location: "/accesso" } : {} };
  const app = office({ endpoint, ...settings });
  const tested = await app.command("platform", "conservation.testConnection", { companyId });
  expect(tested).toMatchObject({ lastTestStatus, lastTestMessage: expect.stringContaining(message) });
  expect(await app.ask("platform", "conservation.settings")).toContainEqual(tested);
  // One request where the provider answered, none elsewhere. This also shows that the 302 was not
  // followed, as its target on the same server would have added a second request.
  expect(requests).toHaveLength(message.startsWith("Provider raggiunto") ? 1 : 0);
});

it("notes what the agency has taken in charge", async () => {
  const app = office({ providerType: "agenzia_entrate" });
  const submission = await app.command("platform", "conservation.submitInvoice", { invoiceId: "f1" });
  // The reference uses the first 16 of the hash's 64 characters.
  expect(submission).toMatchObject({ status: "preso_in_carico", providerReference: "SDI-0123456789abcdef" });

  // An invoice already taken in charge is checked again: once its state is no longer delivered, a
  // new submission is refused.
  await app.store.mutate((draft) => {
    draft.invoices[0]!.sdiState = "in_coda";
  });
  const refused = app.command("platform", "conservation.submitInvoice", { invoiceId: "f1" });
  await expect(refused).rejects.toThrow("non risulta consegnata dallo SDI");
  const withoutXml = app.command("platform", "conservation.submitInvoice", { invoiceId: "senza" });
  await expect(withoutXml).rejects.toThrow("Genera e valida prima il file XML");
});

// A record belongs to an invoice and its hash. A retry reuses the record, keeps its `id` and
// clears the old error, while a changed hash starts a new one: four submissions here leave two
// records.
it("hands over to a provider, again after a failure, with one record for each version", async () => {
  const app = office({ endpoint });
  const submit = () => app.command("platform", "conservation.submitInvoice", { invoiceId: "f1" });

  answer = { status: 500, body: "guasto" };
  const failed = await submit();
  expect(failed).toMatchObject({ status: "scartato", errorMessage: "Provider 500: guasto" });

  answer = { status: 201, headers: { "x-request-id": "R-7" }, body: "ok" };
  const sent = await submit();
  expect(sent).toMatchObject({ id: failed.id, status: "inviato", providerReference: "R-7" });
  expect(sent.errorMessage).toBeUndefined();
  expect(requests[1]).toBe(`POST {"invoiceId":"f1","number":"1","year":2026,"xmlHash":"${xmlHash}"}`);

  answer = { status: 200 };
  // Without an `x-request-id` header the reference is built from the record's own `id`.
  expect(await submit()).toMatchObject({ providerReference: `EXT-${failed.id}` });
  await app.store.mutate((draft) => {
    draft.invoices[0]!.xmlHash = "f".repeat(64);
  });
  await submit();
  expect(await app.ask("platform", "conservation.submissions")).toHaveLength(2);
});

it("counts only what the provider itself has accepted, and for good", async () => {
  const app = office({ endpoint });
  const submit = () => app.command("platform", "conservation.submitInvoice", { invoiceId: "f1" });
  const signIn = { status: 200, headers: { "x-request-id": "R-0" }, body: "<!DOCTYPE html><title>Accedi</title>" };
  // A redirect and a sign-in page both count as refusals, even though the page comes with status
  // 200 and a request id. Two requests in all show that the redirect was not followed.
  for (const page of [{ status: 302, headers: { location: "/accesso" } }, signIn]) {
    answer = page;
    expect(await submit()).toMatchObject({ status: "scartato", errorMessage: expect.stringContaining("pagina web") });
  }
  expect(requests).toHaveLength(2);

  answer = { status: 200, headers: { "x-request-id": "R-7" } };
  const accepted = await submit();
  answer = { status: 503, body: "manutenzione" };
  // A failure after a success keeps the status, reference and time of the accepted submission;
  // only the error message tells of the later attempt.
  expect(await submit()).toMatchObject({
    ...{ status: "inviato", providerReference: "R-7", submittedAt: accepted.submittedAt },
    errorMessage: expect.stringMatching(/^Resta valido l'invio del .*: Provider 503: manutenzione$/),
  });
});

it("reads no more of an answer than it shows", async () => {
  // This body never ends, so code that waited for the whole text would hang. Each piece holds
  // 1,000 times the letter `a`, of which the message may show 300.
  const endless = new ReadableStream({ pull: (controller) => controller.enqueue(new Uint8Array(1000).fill(97)) });
  const answers = vi.spyOn(globalThis, "fetch").mockResolvedValue(new Response(endless, { status: 500 }));
  const app = office({ endpoint });
  const submission = await app.command("platform", "conservation.submitInvoice", { invoiceId: "f1" });
  // `fetch` is restored before the assertion, so that a mismatch does not leave it replaced for
  // later tests.
  answers.mockRestore();
  expect(submission.errorMessage).toBe(`Provider 500: ${"a".repeat(300)}`);
});

it("never sends a key unencrypted", async () => {
  const app = office({ endpoint, apiKey: "chiave" });
  const submission = await app.command("platform", "conservation.submitInvoice", { invoiceId: "f1" });
  expect(submission).toMatchObject({ status: "scartato", errorMessage: expect.stringContaining("https://") });
  expect(requests).toEqual([]);
});

it("never keeps a key that the provider repeats", async () => {
  const app = office({ endpoint: "https://archivio.test", apiKey: "chiave" });
  // The provider's answer contains the key, which must be masked before the message is stored.
  const answers = vi.spyOn(globalThis, "fetch").mockResolvedValue(new Response("ignota: chiave", { status: 401 }));
  const submission = await app.command("platform", "conservation.submitInvoice", { invoiceId: "f1" });
  answers.mockRestore();
  expect(submission.errorMessage).toBe("Provider 401: ignota: ***");
});

it("is handed over once when two colleagues do it at the same moment, and again when an attempt broke off", async () => {
  answer = { status: 201, headers: { "x-request-id": "R-7" } };
  const { data } = office({ endpoint });
  const server = await CentralServer.start(data);
  onTestFinished(() => server.close());
  // Signs in with a store of its own and returns the submission as a function, so that two
  // colleagues can be ready before either begins.
  const workstation = async () => {
    const store = new RemoteSnapshotDataStore({ baseUrl: server.baseUrl, timeoutMs: 5000 }, "", desktop().encryption);
    const session = await store.authenticate("platform@telvara.test", centralPassword);
    return () => submitInvoiceToConservation(new AppServices(store, desktop()), session, { invoiceId: "f1" });
  };
  const [anna, bruno] = [await workstation(), await workstation()];
  const outcomes = await Promise.allSettled([anna(), bruno()]);
  // Which of the two wins is not fixed, so the refused one is looked up by its status.
  expect(outcomes.find(({ status }) => status === "rejected")).toMatchObject({
    reason: { message: expect.stringContaining("Un collega sta già inviando questa fattura") },
  });
  expect(requests).toHaveLength(1);
  expect(server.snapshot.conservationSubmissions).toMatchObject([{ status: "inviato", providerReference: "R-7" }]);

  // The computer of the first went off before it heard of the outcome.
  const begun = (minutesAgo: number) =>
    server.edit(({ conservationSubmissions: [submission] }) => {
      submission!.startedAt = new Date(Date.now() - minutesAgo * 60_000).toISOString();
    });
  begun(0);
  await expect((await workstation())()).rejects.toThrow("Un collega sta già inviando");
  begun(2);
  expect(await (await workstation())()).toMatchObject({ status: "inviato" });
  expect(requests).toHaveLength(2);
});
