/*
 * Puts questions to an assistant through the `ai.ask` command and checks its Italian answers,
 * whose conversation they land in and what clearing removes. A test sets up books for 15 May 2026,
 * sometimes alters single invoices or messages, and opens an application on them. Within one
 * application the messages pile up, so a later question may lean on an earlier one and the order
 * of the calls counts. Refusals and clearing are checked on the stored messages themselves.
 */
import { expect, test } from "vitest";
import type { AiMessage, Invoice } from "../../../shared/contracts";
import { firmOn, unpaid } from "../../support/firm";
import { application } from "../../support/requests";

const [alfa, beta] = [{ companyId: "alfa" }, { companyId: "beta" }];

test("a question and its answer stand in the conversation of who has asked", async () => {
  const app = application(firmOn("2026-05-15"));
  const answer = await app.command("partner", "ai.ask", { question: "  Grazie!\n", ...beta });
  expect(answer).toMatchObject({ role: "assistant", companyId: "beta", userId: "partner" });
  // The stored question equals the answer but for the fields overridden here: its text is trimmed,
  // from "  Grazie!\n" to "Grazie!", and it has no evidence. `toEqual` takes an undefined field
  // like an absent one. The question has to come before its answer.
  expect(await app.ask("partner", "ai.messages")).toEqual([
    {
      ...answer,
      id: expect.any(String),
      role: "user",
      content: "Grazie!",
      evidence: undefined,
      createdAt: expect.any(String),
    },
    answer,
  ]);
  expect(await app.ask("bookkeeper", "ai.messages")).toEqual([]);
});

test("an invoice is looked for among those of who is named: many have the same number, or amount", async () => {
  const app = application(unpaid(firmOn("2026-05-15"), "alfa-attiva-3"));
  const beginningOf = async (question: string) => {
    const { content } = await app.command("partner", "ai.ask", { question });
    // Cuts before the first slash, so "Fattura 3/2026" ends as "Fattura 3" and just verdict and
    // number are compared.
    return content.slice(0, content.indexOf("/"));
  };
  expect(await beginningOf("la fattura 3 di Alfa è stata pagata?")).toBe("Non ancora pagata. Fattura 3");
  expect(await beginningOf("la fattura 3 di Beta è stata pagata?")).toBe("Già pagata. Fattura 3");
});

test("a figure that is doubted is told again with what may change it, and a check goes on to another client", async () => {
  const firm = firmOn("2026-05-15");
  const unposted = ({ id }: { id: string }) => id === "alfa-attiva-4";
  // Without its movement id this one invoice counts as not posted, which the checks below have to
  // find for Alfa and not for Beta.
  const invoices = firm.invoices.map((one) => (unposted(one) ? { ...one, accountingMovementId: undefined } : one));
  const app = application({ ...firm, invoices });
  const ask = async (question: string) =>
    (await app.command("partner", "ai.ask", { question })).content.replaceAll("\u00a0", " ");
  const told = await ask("Quanto ha fatturato Alfa ad aprile?");
  const flaw = "- Fattura 4/2026 del 10/04/2026 non ancora registrata in contabilità, Cliente di alfa, 1.220,00 €";
  // Doubting a total leans on the question just before. The answer has to repeat `told` word for
  // word below the unposted invoice, so nothing may be asked between the two.
  expect(await ask("il totale è giusto?")).toBe(`Sì. Da controllare:\n${flaw}\nDai dati che ci sono risulta:\n${told}`);
  expect(await ask("il totale è sbagliato?")).toMatch(/^No\. Da controllare:/);
  expect(await ask("quest'anno Alfa ha fatturato 80 mila euro, giusto?")).toMatch(/^No, 80\.000,00 € non mi torna\. /);
  expect(await ask("i numeri di Alfa sono affidabili?")).toMatch(`Non tutto torna, da controllare:\n${flaw}\n`);
  // Names no check of its own: it takes that over from the question about Alfa's figures and
  // changes just the client.
  expect(await ask("e quelli di Beta?")).toMatch(/^Tutto torna, per quanto posso controllare/);
  expect(await ask("ma sei sicuro?")).toMatch(/^Ho guardato \d+ fatture: .*\nTutto torna/);
  expect(await ask("fammi il controllo qualità dati di Alfa")).toMatch(
    /^Non tutto torna, da controllare:\n.*\nRisposta: controlli qualita dati per Alfa S\.r\.l\.\n/s,
  );
});

test("an everyday question is answered whatever was said before", async () => {
  const firm = firmOn("2026-05-15");
  const invoices = firm.invoices.map((one) =>
    one.id === "alfa-attiva-3" ? { ...one, state: "scartata" as const } : one,
  );
  const app = application({ ...firm, invoices });
  const ask = async (question: string) => (await app.command("partner", "ai.ask", { question })).content;
  const told = await ask("cosa devo fare adesso?");
  await ask("la fattura 3 di Alfa è arrivata?");
  // The rejected invoice is in the books both times, so just the talk about it in between could
  // make the two answers differ.
  expect(await ask("cosa devo fare adesso?")).toBe(told);
});

test("a supplier's bill is known by the end of its number", async () => {
  const firm = firmOn("2026-05-15");
  const numbered = firm.invoices.map((one) => (one.id === "alfa-passiva-3" ? { ...one, number: "C0140" } : one));
  const app = application({ ...firm, invoices: numbered });
  const { content } = await app.command("manager", "ai.ask", { question: "la fattura 140 è stata pagata?" });
  expect(content).toMatch(/^Già pagata\. Fattura C0140\/2026/);
});

test("a number with which bills of several suppliers end is none of theirs", async () => {
  const firm = firmOn("2026-05-15");
  const numbers: Record<string, Partial<Invoice>> = {
    "alfa-passiva-3": { number: "C140" },
    "alfa-passiva-4": { number: "L140", customerId: "other" },
  };
  // Spreading `numbers[one.id]` adds nothing where an id has no entry. The other `customerId`
  // matters: 140 now ends the numbers of bills from two suppliers, and neither may be picked.
  const app = application({ ...firm, invoices: firm.invoices.map((one) => ({ ...one, ...numbers[one.id] })) });
  const { content } = await app.command("manager", "ai.ask", { question: "la fattura 140 è stata pagata?" });
  expect(content).toMatch(/^Nei tuoi dati non c'è nessun documento con questo numero\./);
});

test("those of a town are the customers of a company, and the clients of a firm", async () => {
  const firm = firmOn("2026-05-15");
  const inTodi = <Item extends { id: string }>(one: Item) =>
    one.id.startsWith("alfa") ? { ...one, comune: "Todi" } : one;
  const app = application({ ...firm, customers: firm.customers.map(inTodi), companies: firm.companies.map(inTodi) });
  const told = async (userId: string, question: string) =>
    (await app.command(userId, "ai.ask", { question })).content.replace("Se ho capito bene:\n", "");
  expect(await told("manager", "quanto mi devono i clienti di Todi?")).toMatch(
    /^Da incassare, Cliente di alfa: 1\.220/,
  );
  expect(await told("manager", "quanto mi devono i clienti di Bologna?")).toMatch(/^Da incassare di Bologna: 0,00/);
  expect(await told("partner", "quanto hanno fatturato i clienti di Todi?")).toMatch(
    /^Vendite, Alfa S\.r\.l\., 2026: 5/,
  );
});

test("what can't be asked leaves no trace", async () => {
  const app = application(firmOn("2026-05-15"));
  const before = app.data.aiMessages;
  const ask = (question: string, companyId?: string) => app.command("manager", "ai.ask", { question, companyId });
  await expect(ask(" \n")).rejects.toThrow("Scrivi una domanda per il motore AI.");
  await expect(ask("x".repeat(2001))).rejects.toThrow("La domanda è troppo lunga: scrivi al massimo 2000 caratteri.");
  await expect(ask("Grazie", "beta")).rejects.toThrow("Accesso negato ai dati di un'altra azienda.");
  await expect(app.command("clerk", "ai.ask", { question: "Grazie" })).rejects.toThrow("non e abilitat");
  // `toBe` compares identity: the refused commands may not even have replaced the array by an
  // equal one.
  expect(app.data.aiMessages).toBe(before);
});

test("a conversation is cleared by company or as a whole, and nobody else's with it", async () => {
  const said = (id: string, userId?: string, companyId?: string) =>
    ({ id, userId, companyId, role: "user", content: "", createdAt: "" }) as AiMessage;
  const aiMessages = [
    said("greeting", undefined, "alfa"),
    said("alfa", "partner", "alfa"),
    said("beta", "partner", "beta"),
    said("general", "partner"),
    said("gone", "partner", "ceduta"),
    said("colleague", "assistant", "alfa"),
  ];
  // Opens a new application for each call, since clearing changes the stored messages. The
  // reported count has to match what is gone: 2 of 6 for Alfa, 4 of 6 for the whole, 0 for the
  // manager, who has said nothing here.
  const left = async (userId: string, selection?: { companyId?: string }) => {
    const app = application({ ...firmOn("2026-05-15"), aiMessages });
    const { cleared } = await app.command(userId, "ai.clear", selection);
    expect(cleared).toBe(aiMessages.length - app.data.aiMessages.length);
    return app.data.aiMessages.map(({ id }) => id);
  };
  // Clearing by company also takes "general", the message tied to no company. The greeting without
  // a user and the colleague's message about Alfa stay.
  expect(await left("partner", alfa)).toEqual(["greeting", "beta", "gone", "colleague"]);
  expect(await left("partner")).toEqual(["greeting", "colleague"]);
  expect(await left("manager", alfa)).toHaveLength(6);
  await expect(left("manager", beta)).rejects.toThrow("Accesso negato ai dati di un'altra azienda.");
  const app = application({ ...firmOn("2026-05-15"), aiMessages });
  // Of the partner's own messages the one of "ceduta" isn't listed, though clearing as a whole
  // removes it.
  expect((await app.ask("partner", "ai.messages")).map(({ id }) => id)).toEqual(["alfa", "beta", "general"]);
});
