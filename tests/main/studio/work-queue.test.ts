/*
 * Exercises the work.today query, which turns a firm's records into a ranked list of tasks for one
 * user. Each test builds a firm as of a fixed day, opens an application on it and compares the
 * priorities, titles or amounts in the answers as short texts. busyFirm supplies the records for
 * two of the tests, so a change to it alters the exact lists expected there, down to the counts in
 * the titles.
 */
import { expect, test } from "vitest";
import { applyChange } from "../../../main/storage/changes";
import type { Snapshot } from "../../../shared/contracts";
import { invoice } from "../../support/books";
import { firmOn } from "../../support/firm";
import { application } from "../../support/requests";

/**
 * Has no account and no cost center. The four drafts and the machine below have one such line
 * each, which makes the 5 righe senza conto o centro of the partner's list; the other added
 * invoices get no lines and don't add to it.
 */
const line = { id: "1", description: "", quantity: 1, unitPrice: 100, vatRate: 22 };

/** Alfa with work of each kind, Beta with a document that it has handed in. */
function busyFirm(): Snapshot {
  return applyChange(firmOn("2026-06-12"), (draft) => {
    const add = (parts: Parameters<typeof invoice>[0], times = 1) => {
      for (let time = 0; time < times; time += 1) {
        // The length grows with each unshift, so the ids stay distinct across calls.
        draft.invoices.unshift(
          invoice({
            id: `new-${draft.invoices.length}`,
            companyId: "alfa",
            issueDate: "2026-06-11",
            lines: [line],
            ...parts,
          }),
        );
      }
    };
    add({ state: "bozza", sdiState: "non_inviata" }, 4);
    add({ state: "emessa", sdiState: "non_inviata", lines: [] });
    add({ sdiState: "scartata", lines: [] });
    add({ sdiState: "in_coda", cycle: "attiva", lines: [] });
    const machine = { id: "l1", description: "Pressa", quantity: 1, unitPrice: 5000, vatRate: 22 };
    // A cost of 5000 in May, the month that the negative margin is reported for.
    add({ cycle: "passiva", imponibile: 5000, lines: [machine], issueDate: "2026-05-30" });
    Object.assign(draft.companies[0]!, { iban: "", email: "", telefono: "" });
    // One cent is enough to unbalance the entry, and the next line makes it Alfa's.
    draft.movements[0]!.lines[0]!.debit += 0.01;
    draft.movements[0]!.companyId = "alfa";
    // r2 is visible to the studio alone, so it reaches the partner and the bookkeeper but not the
    // clerk.
    const requests = [
      {
        id: "r1",
        companyId: "alfa",
        status: "richiesta",
        priority: "low",
        title: "Contratto",
        visibility: "cliente_studio",
      },
      { id: "r2", companyId: "alfa", status: "richiesta", priority: "low", title: "Parere", visibility: "solo_studio" },
      {
        id: "r3",
        companyId: "beta",
        status: "caricata",
        priority: "low",
        title: "Bilancio",
        visibility: "cliente_studio",
      },
    ];
    draft.studioDocumentRequests.push(...(requests as never[]));
    draft.pecMessages.push({ id: "p1", companyId: "alfa", receiptType: "scarto" } as never);
    draft.studioClosureTasks.push({
      id: "c1",
      companyId: "alfa",
      status: "da_fare",
      priority: "low",
      title: "Report",
    } as never);
  }).next;
}

test("the VAT of a month or quarter waits for its liquidation from its end on, and with the backlog after three months", async () => {
  // A draft dated 1 July joins the firm on 2 July only. July has not ended then, so the expected
  // lists gain no period from it and keep June's amount.
  const draft = invoice({ id: "draft", companyId: "alfa", issueDate: "2026-07-01", state: "bozza" });
  const unsent = { ...draft, sdiState: "non_inviata" } as const;
  const months = (...names: string[]) => names.map((month) => `2026-${month}: 132,00 € su 2`);
  // A quarter holds the six rows of its three months: 3 × 132,00 is 396,00, and the balance is one
  // percent higher, which gives 399,96.
  const quarters = (...names: string[]) => names.map((quarter) => `2026 ${quarter}: 399,96 € su 6`);
  // A period enters once it has ended: May is there on 1 June. February is gone by 16 June; April
  // and the first quarter still wait on 16 August and are gone by the 21st.
  const cases: [day: string, alfa: string[], quarterlyBeta: string[]][] = [
    ["2026-06-01", months("02", "03", "04", "05"), quarters("Q1")],
    ["2026-06-16", months("03", "04", "05"), quarters("Q1")],
    ["2026-07-02", months("03", "04", "05", "06"), quarters("Q1", "Q2")],
    ["2026-08-16", months("04", "05", "06", "07"), quarters("Q1")],
    ["2026-08-21", months("05", "06", "07"), []],
  ];
  for (const [day, ...expected] of cases) {
    const firm = firmOn(day);
    const app = application(day === "2026-07-02" ? { ...firm, invoices: [unsent, ...firm.invoices] } : firm);
    // ISO dates compare correctly as text: 2026-08-16 is greater than 2026-08, 2026-07-02 is
    // smaller.
    if (day >= "2026-08") {
      // June settles Beta's second quarter; August belongs to the third.
      await app.command("partner", "vat.generateLiquidation", { companyId: "alfa", period: "2026-08" });
      await app.command("partner", "vat.generateLiquidation", { companyId: "beta", period: "2026-06" });
    }
    const waiting = async (companyId: string) => {
      const { items } = await app.ask("partner", "work.today", { companyId });
      return items.flatMap(({ area, title, detail }) => {
        // A VAT item with another title would come out as undefined and fail the comparison
        // instead of being passed over.
        const [, period] = /^Liquidazione IVA (.*) da controllare$/.exec(title) ?? [];
        const [, amount] = /^Saldo stimato (.*) rig(?:a|he) registro\./.exec(detail) ?? [];
        return area === "iva" ? `${period}: ${amount?.replace("\u00a0", " ")}` : [];
      });
    };
    expect([await waiting("alfa"), await waiting("beta")], day).toEqual(expected);
  }
});

test("everybody sees his own work first, and none that isn't his", async () => {
  const app = application(busyFirm());
  const workOf = async (userId: string, companyId?: string) => {
    const { profile, items } = await app.ask(userId, "work.today", { companyId });
    return [profile, ...items.map((item) => `${item.priority} ${item.companyName.slice(0, 4)}: ${item.title}`)];
  };
  const [, ...forPartner] = await workOf("partner");
  expect(forPartner).toEqual([
    "critical Alfa: 1 scarto SDI da correggere",
    "critical Alfa: Prima nota non quadrata",
    "critical Alfa: 1 messaggio PEC critico",
    ...["Alfa", "Beta", "Epsi", "Gamm"].flatMap((client) =>
      (client === "Alfa" || client === "Epsi" ? ["2026-02", "2026-03", "2026-04", "2026-05"] : ["2026 Q1"]).map(
        (period) => `high ${client}: Liquidazione IVA ${period} da controllare`,
      ),
    ),
    "high Alfa: 2 fatture da registrare in prima nota",
    "high Alfa: 4 fatture in bozza da chiudere",
    "high Alfa: 1 fattura da inviare allo SDI",
    "high Alfa: Margine gestionale negativo",
    "medium Alfa: 1 invio SDI in attesa",
    "medium Alfa: 1 ricevuta PEC non collegata",
    "medium Alfa: 5 righe senza conto o centro",
    "medium Alfa: Profilo azienda da completare",
    "low Alfa: Checklist chiusura: Report",
    "low Beta: Richiesta documento: Bilancio",
    "low Alfa: Richiesta documento: Contratto",
    "low Alfa: Richiesta documento: Parere",
  ]);
  // Besides Beta's request, this removes the liquidations of all clients and the closing
  // checklist. What is left the bookkeeper sees in the partner's order.
  const forStudio = /Liquidazione|Checklist|Beta/;
  expect(await workOf("bookkeeper")).toEqual(["contabile", ...forPartner.filter((work) => !forStudio.test(work))]);
  // Who issues invoices but may not send them is not told to.
  const [, ...forClerk] = await workOf("clerk");
  // Only what the manager has beyond the clerk is compared: the three tasks about invoices and the
  // SDI.
  const [profile, ...forManager] = await workOf("manager");
  expect([profile, ...forManager.filter((work) => !forClerk.includes(work))]).toEqual([
    "cliente",
    "critical Alfa: 1 scarto SDI da correggere",
    "high Alfa: 1 fattura da inviare allo SDI",
    "medium Alfa: 1 invio SDI in attesa",
  ]);
  expect(forClerk).toEqual([
    "critical Alfa: 1 messaggio PEC critico",
    "high Alfa: 4 fatture in bozza da chiudere",
    "high Alfa: Margine gestionale negativo",
    "medium Alfa: Profilo azienda da completare",
    "low Alfa: Documento richiesto: Contratto",
  ]);
  expect((await workOf("user-admin")).slice(0, 2)).toEqual([
    "amministratore",
    "critical Alfa: 1 messaggio PEC critico",
  ]);
  // The profile depends on the question: the same user is amministratore when no client is chosen
  // and contabile within Alfa.
  expect((await workOf("user-admin", "alfa"))[0]).toBe("contabile");
  await expect(workOf("bookkeeper", "beta")).rejects.toThrow("Accesso negato");
});

test("takings count against a loss: a shop has no invoices to show for them", async () => {
  const losses = async (taken: number) => {
    const archive = applyChange(busyFirm(), (draft) => {
      // The taking falls in the same month as the machine. With 0 the record is there too, so the
      // two runs differ in the amount alone.
      const taking = { id: "takings", companyId: "alfa", date: "2026-05-31", type: "ricavo", amount: taken };
      draft.costRevenueItems.push(taking as never);
    }).next;
    const { items } = await application(archive).ask("partner", "work.today", { companyId: "alfa" });
    return items.flatMap(({ title, detail }) => (title === "Margine gestionale negativo" ? detail : []));
  };
  expect(await losses(0)).toEqual([
    expect.stringMatching(/^Margine stimato -.* nel periodo letto\. Periodo: maggio 2026\.$/),
  ]);
  expect(await losses(9000)).toEqual([]);
});

test("a card is work of the one it was given to, the more urgent the nearer its day, as far as he may see it", async () => {
  const card = { companyId: "alfa", assignedUserId: "clerk", status: "todo", priority: "low", tags: [] };
  // Today is 12 June: a card due that day is critical, one due the next day high, and one due on
  // 30 June stays low.
  const given: [title: string, parts: object][] = [
    ["Cassa", { dueDate: "2026-06-30" }],
    ["Banca", { dueDate: "2026-06-13" }],
    ["Posta", { dueDate: "2026-06-12" }],
    ["Fatto", { status: "done" }],
    ["Parere", { visibility: "solo_studio" }],
    ["Altro", { assignedUserId: "bookkeeper" }],
  ];
  // The id is the title, so cardId is readable in the answers; parts come last and override the
  // shared fields.
  const kanbanCards = given.map(([title, parts]) => ({ ...card, id: title, title, ...parts })) as never[];
  const app = application({ ...firmOn("2026-06-12"), kanbanCards });
  const workOf = async (userId: string) => {
    const { items } = await app.ask(userId, "work.today");
    return items.flatMap(({ cardId, priority }) => (cardId ? `${priority} ${cardId}` : []));
  };
  expect(await workOf("clerk")).toEqual(["critical Posta", "high Banca", "low Cassa"]);
  expect(await workOf("bookkeeper")).toEqual(["low Altro"]);
  expect(await workOf("partner")).toEqual([]);
});
