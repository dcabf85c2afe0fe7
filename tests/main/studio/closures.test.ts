/*
 * Takes the closing of a month through its whole life on sample books: checklist, ticking off,
 * finalizing, later changes, reopening and closing again. A helper binds one client and May 2026
 * to the commands, so that the steps of a test work on the same stored data. Their order counts:
 * finalizing needs a checklist with its checks completed, and reopening needs a recorded closing.
 * A fingerprint of the month's data links the two ends, because a difference from the one taken at
 * the closing shows the month as changed. The last test pins down the exact text behind it.
 */
import { expect, test, vi } from "vitest";
import { closureSnapshotHash } from "../../../main/services/studio/closure-summary";
import { sha256 } from "../../../main/sha256";
import { applyChange } from "../../../main/storage/changes";
import type {
  BankMatch,
  ProfessionalNote,
  Snapshot,
  StudioDocumentRequest,
  StudioWorkflowRecord,
} from "../../../shared/contracts";
import { formatEuro } from "../../../shared/format";
import { invoice } from "../../support/books";
import { f24Row } from "../../support/f24";
import { firmOn, unpaid } from "../../support/firm";
import { application } from "../../support/requests";

const period = "2026-05";

/** The partner at work on the closing of May, on the morning of 12 June unless a day is given. */
function closing(companyId = "alfa", data: Snapshot = firmOn("2026-06-12")) {
  const app = application(data);
  const month = { companyId, period };
  // The question returns a list, and with one client and one period the first entry is the one
  // wanted. Another client can be passed in to see that work on the first leaves him alone.
  const summary = async (client = companyId) => {
    const [only] = await app.ask("partner", "studio.closureSummaries", { companyId: client, period });
    return only!;
  };
  return {
    app,
    summary,
    generate: () => app.command("partner", "studio.generateClosureChecklist", month),
    // Reads the stored checks, so it needs a generated checklist. Checks that are already
    // completed are skipped, which leaves them exactly as they were.
    complete: async () => {
      const tasks = await app.ask("partner", "studio.closureTasks", month);
      for (const { id: taskId, status } of tasks) {
        if (status === "completata") continue;
        await app.command("partner", "studio.updateClosureTaskStatus", { taskId, status: "completata" });
      }
    },
    finalize: () => app.command("partner", "studio.finalizeClosure", { ...month, declaration: true }),
    reopen: (reason: string) => app.command("partner", "studio.reopenClosure", { ...month, reason }),
  };
}

test("an open check counts against a client once its day has passed", async () => {
  const { app, generate } = closing("alfa", unpaid(firmOn("2026-06-12"), "alfa-attiva-3"));
  await generate();
  expect(await app.ask("partner", "studio.closureTasks", { companyId: "alfa", period })).toContainEqual(
    expect.objectContaining({ area: "banca", priority: "critical", dueDate: "2026-06-16" }),
  );
  // Keeps just the cases that come from the checklist, because the same list also carries other
  // matters of the client.
  const cases = async () => {
    const all = await app.ask("partner", "studio.cases", { companyId: "alfa" });
    return all.filter(({ title }) => title.startsWith("Checklist chiusura")).map(({ title }) => title);
  };
  expect(await cases()).toEqual([]);
  // The bank check is due on 16 June. On the 12th it raises no case, on the 17th it does, with
  // nothing changed but the clock.
  vi.setSystemTime("2026-06-17T09:00:00Z");
  expect(await cases()).toContain("Checklist chiusura: Riconciliazione banca");
});

test("a month is closed, changed, and closed again", async () => {
  const { app, summary, generate, complete, finalize, reopen } = closing();
  expect((await summary()).status).toBe("non_avviata");
  await expect(finalize()).rejects.toThrow("Genera prima la checklist di chiusura del periodo.");

  await generate();
  expect(await summary()).toMatchObject({ status: "in_lavorazione", completionPercentage: 58, blockers: [] });
  // The refusal counts all five open checks but names three of them, so the message stays short
  // however long the checklist is.
  await expect(finalize()).rejects.toThrow(
    "Completa prima 5 controlli: Registri e liquidazione IVA, F24 e pagamenti fiscali, Margini e conto economico.",
  );
  await complete();
  expect((await summary()).status).toBe("pronta");

  // Taken before alfa is closed and compared at the end of the test, to show that closing,
  // changing and reopening one client leaves the summary of another untouched.
  const other = await summary("beta");
  const closed = await finalize();
  expect(closed).toMatchObject({ status: "chiusa", closureVersion: 1, closedByName: "Paola Conti" });
  const records = app.data.studioWorkflowRecords.length;
  // Finalizing a month that is already closed gives back the same summary and adds no record. A
  // repeated click therefore can't raise the closure version.
  expect(await finalize()).toEqual(closed);
  expect(app.data.studioWorkflowRecords).toHaveLength(records);

  const lines = [
    { accountCode: "630.002", description: "Spese", debit: 5, credit: 0 },
    { accountCode: "100.001", description: "Banca", debit: 0, credit: 5 },
  ];
  // The movement balances, 5 against 5, so what puts the month back to work is its date in May and
  // not an error in the journal. The version stays at 1 until the month is closed again.
  const movement = { companyId: "alfa", date: "2026-05-31", cause: "BANCA", description: "Commissioni", lines };
  await app.command("partner", "accounting.createMovement", movement);
  const changed = await summary();
  expect(changed).toMatchObject({ status: "in_lavorazione", changedAfterClose: true, closureVersion: 1 });
  expect(changed.warnings[0]).toContain("cambiati dopo la chiusura");

  // With its spaces the reason is 9 characters long, without them 6. The refusal shows that the
  // length is measured after trimming.
  await expect(reopen("  Errore ")).rejects.toThrow("almeno 8 caratteri");
  expect(await reopen("Commissioni dimenticate")).toMatchObject({ version: 1, metadata: { closedVersion: 1 } });
  // Reopening keeps the completed checks, so the month is ready to be closed again at once. It
  // also ends the active closing, which is why a second reopening is refused even with a reason
  // that is long enough.
  expect(await summary()).toMatchObject({ status: "pronta", changedAfterClose: false });
  await expect(reopen("Ancora una volta")).rejects.toThrow("Non risulta una chiusura attiva");
  const again = await finalize();
  expect(again).toMatchObject({ status: "chiusa", closureVersion: 2 });
  expect(again.closedSnapshotHash).not.toBe(closed.closedSnapshotHash);
  expect(await summary("beta")).toEqual(other);
});

test("open checks say how the data stand today, completed ones stay", async () => {
  const { app, summary, generate } = closing();
  await generate();
  const check = async (area: string) => {
    const tasks = await app.ask("partner", "studio.closureTasks", { companyId: "alfa", period });
    return tasks.find((task) => task.area === area)!;
  };
  // No new checklist is generated between the two readings. The detail and the status of an open
  // check are worked out from the data when it is read.
  expect((await check("iva")).detail).toContain("Liquidazione: non generata.");
  await app.command("partner", "vat.generateLiquidation", { companyId: "alfa", period });
  expect(await check("iva")).toMatchObject({
    status: "in_corso",
    detail: expect.stringContaining("Liquidazione: calcolata."),
  });

  const { id: taskId } = await check("banca");
  await app.command("partner", "studio.updateClosureTaskStatus", { taskId, status: "completata" });
  const before = await check("banca");
  // Takes the collection of the May sale out of the ledger, which concerns the bank check. That
  // check is completed and must keep its text and status, and it must not count as blocked either.
  await app.store.mutate((draft) => {
    draft.movements = draft.movements.filter(
      ({ invoiceId, origin }) => invoiceId !== "alfa-attiva-5" || origin !== "banca",
    );
  });
  expect(await check("banca")).toEqual(before);
  expect((await summary()).counts.blocked).toBe(0);
});

test("what is blocked keeps a month open", async () => {
  const unsent = invoice({ companyId: "alfa", issueDate: "2026-05-31", state: "bozza", sdiState: "non_inviata" });
  const data = applyChange(firmOn("2026-06-12"), (draft) => {
    draft.invoices.unshift(unsent);
    // This name and this VAT number are ones that the service doesn't accept as real, so the setup
    // check is blocked. The unsent draft blocks the check on invoices as a second, separate
    // reason.
    Object.assign(draft.companies[0]!, { ragioneSociale: "Azienda iniziale S.r.l.", partitaIva: "12345678901" });
  }).next;
  const { app, summary, generate, finalize } = closing("alfa", data);
  await generate();
  const { status, blockers } = await summary();
  expect([status, blockers.map(({ detail }) => detail)]).toEqual([
    "bloccata",
    [
      "Prima di chiudere correggere: ragione sociale reale, partita IVA reale.",
      "1 fattura attiva non ha ancora ciclo SDI chiuso.",
    ],
  ]);
  // The id of a check is made of client, period and area, which lets a test name one without
  // asking for the list first.
  const taskId = "closure-alfa-2026-05-fatture";
  await expect(
    app.command("partner", "studio.updateClosureTaskStatus", { taskId, status: "completata" }),
  ).rejects.toThrow("Controllo ancora bloccato: 1 fattura attiva");
  await expect(finalize()).rejects.toThrow(
    "Chiusura bloccata: Setup fiscale e contabile, Ciclo fatture e SDI. Risolvi",
  );
});

test("a checklist says of a month's VAT whether it is paid", async () => {
  const { app, generate } = closing();
  // Generates the checklist anew at each call and finds the check by its title, so each reading
  // reflects the books of that moment.
  const said = async () => (await generate()).find(({ title }) => title === "F24 e pagamenti fiscali")!.detail;
  const month = { companyId: "alfa", period };
  const { balance } = await app.command("partner", "vat.generateLiquidation", month);
  expect(await said()).toContain(`Saldo IVA a debito ${formatEuro(balance)}`);
  // The row of the form names the tax and the period it pays. With the full balance on it, the
  // check passes from a debt to a payment made.
  await app.command("partner", "cash.createDocument", {
    ...{ companyId: "alfa", type: "f24", direction: "uscita", date: "2026-06-12", paymentStatus: "pagato" },
    ...{ subjectName: "Agenzia delle Entrate", category: "F24", description: "IVA", accountCode: "260.001" },
    ...{ amount: balance, vatRate: 0, deductible: "no", rows: [f24Row(`iva ${period}`, balance)] },
  });
  expect(await said()).toBe(`IVA del periodo versata: ${formatEuro(balance)}.`);
});

test("what a client owes his suppliers stays overdue, whatever he owes a customer", async () => {
  const data = unpaid(firmOn("2026-06-12"), "alfa-passiva-4");
  // A large credit note that is overdue as well. If it were set off against the unpaid purchase,
  // it could hide the supplier's bill, so the two sides must be looked at separately.
  const note = invoice({ id: "note", companyId: "alfa", type: "TD04", dueDate: "2026-05-01", amountDue: 5000 });
  const tasks = await closing("alfa", { ...data, invoices: [note, ...data.invoices] }).generate();
  expect(tasks.map(({ detail }) => detail)).toContainEqual(
    expect.stringContaining("Scaduto aperto clienti/fornitori per"),
  );
});

test("a month whose journal is out of balance says by how much", async () => {
  // Adds one movement with a single line, so that debit and credit differ by exactly what the case
  // asks for. It returns the warning, the stated difference and the status, which have to agree.
  const journal = async (date: string, debit: number, credit: number) => {
    const { next } = applyChange(firmOn("2026-06-12"), (draft) => {
      const [first] = draft.movements;
      const line = { id: "1", accountCode: "100.001", description: "", debit, credit };
      draft.movements.unshift({ ...first!, id: "halved", companyId: "alfa", date, lines: [line] });
    });
    const { warnings, evidence } = await closing("alfa", next).summary();
    // Splitting at a comma with a space is safe for the amounts, since the comma in 12,34 has no
    // space after it.
    const { value, status } = evidence.find(({ label }) => label === "Prima nota")!;
    return [warnings.filter((text) => text.startsWith("Prima nota")), value.split(", ")[1], status];
  };
  const told = (amount: string) => [[`Prima nota non quadrata per ${amount}.`], `differenza ${amount}`, "critical"];
  expect(await journal("2026-05-31", 12.34, 0)).toEqual(told(formatEuro(12.34)));
  // Here credit exceeds debit, and the difference is still given without a sign. A gap of two
  // cents is enough to be reported.
  expect(await journal("2026-05-31", 0, 0.02)).toEqual(told(formatEuro(0.02)));
  const inOrder = [[], `differenza ${formatEuro(0)}`, "ok"];
  expect(await journal("2026-05-31", 5, 5)).toEqual(inOrder);
  // The same gap on 1 June lies outside the month and must not trouble May.
  expect(await journal("2026-06-01", 12.34, 0)).toEqual(inOrder);
});

test("a company without VAT closes, and so does a month without operations", async () => {
  const flatRate = closing("delta");
  const tasks = await flatRate.generate();
  expect(tasks.find(({ area }) => area === "iva")).toMatchObject({
    status: "completata",
    priority: "low",
    detail: "Regime forfettario: la liquidazione IVA ordinaria non e prevista.",
  });
  await flatRate.complete();
  expect((await flatRate.finalize()).status).toBe("chiusa");

  // The flat rate holds for the months since it was chosen.
  const companies = firmOn("2026-06-12").companies.map((one) => ({
    ...one,
    accountingRegime: "ordinaria" as const,
    earlierRegimes: [{ accountingRegime: "forfettario" as const, until: "2026-06-01" }],
  }));
  // The companies are under the ordinary regime now, but May lies before the day on which the flat
  // rate ended. The regime of the month decides, not the present one.
  const before = await closing("delta", { ...firmOn("2026-06-12"), companies }).generate();
  expect(before.find(({ area }) => area === "iva")?.status).toBe("completata");

  const data = firmOn("2026-06-12");
  const quiet = closing("alfa", {
    ...data,
    invoices: data.invoices.filter(({ issueDate }) => !issueDate.startsWith(period)),
  });
  await quiet.generate();
  // A month without invoices still needs its VAT settlement, even though there is nothing in it.
  // Until it is generated the VAT check blocks the closing.
  expect((await quiet.summary()).blockers.map(({ area }) => area)).toEqual(["iva"]);
  await quiet.app.command("partner", "vat.generateLiquidation", { companyId: "alfa", period });
  await quiet.generate();
  await quiet.complete();
  expect((await quiet.finalize()).status).toBe("chiusa");
});

test("a checklist made anew keeps what is done, and opens again what has come undone", async () => {
  const { app, generate, complete } = closing();
  await generate();
  await complete();
  await app.command("partner", "studio.updateClosureTaskStatus", {
    taskId: "closure-alfa-2026-05-report",
    status: "in_corso",
  });
  const request = { title: "Estratto conto", description: "", category: "banca", priority: "high" } as const;
  await app.command("partner", "studio.upsertDocumentRequest", {
    ...request,
    companyId: "alfa",
    visibility: "cliente_studio",
  });
  // Two checks are open again: the one on documents, because a request has come in, and the one on
  // the report, because it was set back by hand. Neither keeps a completion time. The others stay
  // completed.
  const open = (await generate()).filter(({ status }) => status !== "completata");
  expect(open.map(({ area, status, completedAt }) => [area, status, completedAt])).toEqual([
    ["documenti", "da_fare", undefined],
    ["report", "da_fare", undefined],
  ]);
});

test("a month closed before closings were recorded is known by its note", async () => {
  const note = {
    ...{ id: "old", companyId: "alfa", authorName: "Paola Conti", createdAt: "2026-06-01T08:00:00.000Z" },
    content: "Chiusura. [studio-close:alfa:2026-05]",
  } as ProfessionalNote;
  const { summary, reopen } = closing("alfa", { ...firmOn("2026-06-12"), professionalNotes: [note] });
  // The marker in the note is enough to show the month as closed, with the note's time and author.
  // It isn't enough to reopen it, as that needs a recorded closing to cancel.
  expect(await summary()).toMatchObject({ status: "chiusa", closedAt: note.createdAt, closedByName: "Paola Conti" });
  await expect(reopen("Fattura arrivata tardi")).rejects.toThrow("Non risulta una chiusura attiva");
});

test("what the firm asks for after the closing changes no closed month, what becomes of earlier requests does", async () => {
  const { app, summary, generate, complete, finalize } = closing();
  const request = { companyId: "alfa", description: "", category: "banca", priority: "high" } as const;
  const ask = (more: { id?: string; title: string; attachmentName?: string }) =>
    app.command("partner", "studio.upsertDocumentRequest", { ...request, visibility: "cliente_studio", ...more });
  const { id } = await ask({ title: "Estratto conto di maggio" });
  await generate();
  await complete();
  await finalize();

  // The clock moves on a day so that the new request and the settlement are younger than the
  // closing. The summary leaves such later arrivals out when it compares the month with its closed
  // state.
  vi.setSystemTime("2026-06-13T08:00:00.000Z");
  await ask({ title: "Estratto conto di giugno" });
  const settlement = { id: "s1", companyId: "alfa", createdAt: "2026-06-13T08:00:00.000Z" } as BankMatch;
  await app.store.mutate(({ studioSettlements }) => studioSettlements.push(settlement));
  expect(await summary()).toMatchObject({ status: "chiusa", changedAfterClose: false });
  // With an id the command updates the existing request. That one was there at the closing, so the
  // file attached to it counts as a change.
  await ask({ id, title: "Estratto conto di maggio", attachmentName: "maggio.pdf" });
  expect(await summary()).toMatchObject({ status: "in_lavorazione", changedAfterClose: true });
});

test("a month that an older archive holds as closed twice is opened in one go", async () => {
  const month = { companyId: "alfa", period, kind: "period_closure", entityId: `alfa:${period}` } as const;
  const signature = { actorName: "Paola Conti", createdAt: "2026-06-10T08:00:00.000Z" };
  // Two active closings of the same month, both with version 1 and without a stored fingerprint.
  // The month still has to be read as closed.
  const studioWorkflowRecords = ["a", "b"].map(
    (id): StudioWorkflowRecord => ({
      ...month,
      ...signature,
      id,
      status: "attivo",
      version: 1,
      relatedEntityIds: [],
      metadata: {},
    }),
  );
  const { app, summary, generate, complete, finalize, reopen } = closing("alfa", {
    ...firmOn("2026-06-12"),
    studioWorkflowRecords,
  });
  await generate();
  await complete();
  expect((await summary()).status).toBe("chiusa");
  // One reopening must cancel both records and name both. If one stayed active, the month would
  // remain closed.
  expect(await reopen("Fattura arrivata tardi")).toMatchObject({ relatedEntityIds: ["a", "b"] });
  expect((await summary()).status).toBe("pronta");
  // The next version follows the highest one and not the number of records: two closings with
  // version 1 lead to version 2.
  expect(await finalize()).toMatchObject({ status: "chiusa", closureVersion: 2 });
  // Closing and reopening are records of their own and stand ahead of the older ones. The two old
  // closings are kept as cancelled, not deleted.
  expect(app.data.studioWorkflowRecords.map(({ status }) => status)).toEqual([
    ...["attivo", "attivo"],
    ...["annullato", "annullato"],
  ]);
});

test("the fingerprint of a month is the same on every workstation and in every version", () => {
  const data = firmOn("2026-05-10");
  const none = '"invoices":[],"movements":[],"cashDocuments":[],"vatRegisters":[]';
  // An empty month still has all six lists, in this order and without spaces. Another order or
  // format would give another hash, and months closed earlier would then appear as changed.
  expect(closureSnapshotHash(data, "alfa", "2025-12")).toBe(sha256(`{${none},"requests":[],"settlements":[]}`));

  const [posting, collection, payment] = data.movements.filter(
    ({ companyId, date }) => companyId === "alfa" && date >= "2026-05",
  );
  // Makes sure that alfa has exactly two movements from May on. A third one would be missing from
  // the expected text below and make the hash fail for no visible reason.
  expect(payment).toBeUndefined();
  const [sale] = data.invoices.filter(({ id }) => id === "alfa-attiva-5");
  const movements = [
    `["${posting!.id}","2026-05-10",[["100.001",1220,0],["120.001",0,1220]]]`,
    `["${collection!.id}","2026-05-10",[["120.001",1220,0],["705.002",0,1000],["260.001",0,220]]]`,
  ];
  // Each entry is a bare array, so the position of a value carries its meaning. The movements are
  // sorted as text, which means by id, since each begins with it; the order in the archive
  // therefore has no effect.
  const content = [
    `"invoices":[["alfa-attiva-5","${sale!.updatedAt}","consegnata","consegnata",1220,"${sale!.accountingMovementId}"]]`,
    `"movements":[${movements.sort().join()}]`,
    '"cashDocuments":[],"vatRegisters":[]',
    '"requests":[["r1","richiesta",""]],"settlements":[]',
  ];
  const request = { id: "r1", companyId: "alfa", status: "richiesta" } as StudioDocumentRequest;
  const asked = { ...data, studioDocumentRequests: [request] };
  expect(closureSnapshotHash(asked, "alfa", period)).toBe(sha256(`{${content.join()}}`));
});
