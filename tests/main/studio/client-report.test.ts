/*
 * Runs the export of a client's monthly report under a given role and checks its sentences, its
 * counts, the PDF on disk and the note left in the client's file. Each test takes the books of a
 * sample firm on a fixed day, changes them, wraps them in an application and sends it commands.
 * The order of commands matters, since each works on the data that the ones before it left behind.
 * Reviews and deadlines count as settled through closed notes whose text carries a marker with
 * their id.
 */
import { readFileSync } from "node:fs";
import { basename } from "node:path";
import { expect, test } from "vitest";
import { companyDeadlines } from "../../../main/services/studio/deadlines";
import { companyReviews } from "../../../main/services/studio/reviews";
import { applyChange } from "../../../main/storage/changes";
import type { FiscalDeadline, ManagementItem, ProfessionalNote } from "../../../shared/contracts";
import { invoice } from "../../support/books";
import { firmOn, unpaid } from "../../support/firm";
import { readPdf } from "../../support/pdf";
import { application } from "../../support/requests";

test("a client is told how he stands, on paper and in his file", async () => {
  const data = applyChange(unpaid(firmOn("2026-06-12"), "alfa-attiva-3"), (draft) => {
    // A credit note of 100 plus 22 of VAT against the May sale of 1,000. It brings revenue down to
    // 900 and the VAT balance to 220 - 22 - 88 = 110, where 88 is the VAT on purchases of 400.
    const lines = [{ id: "l1", description: "Sconto", quantity: 1, unitPrice: 100, vatRate: 22 }];
    const note = { id: "n", type: "TD04", number: "N1", lines, imponibile: 100, issueDate: "2026-05-31" };
    draft.invoices.push(
      invoice({
        ...note,
        companyId: "alfa",
        relatedInvoiceId: "alfa-attiva-5",
        state: "consegnata",
        sdiState: "consegnata",
      }),
    );
    // The draft adds nothing to revenue, which stays at 1,000 - 100 = 900. The cost entry that
    // follows does count: 400 of purchases plus 800 give costs of 1,200 and a margin of -300.
    draft.invoices.push(
      invoice({ id: "d", companyId: "alfa", issueDate: "2026-05-31", state: "bozza", sdiState: "non_inviata" }),
    );
    draft.costRevenueItems.push({
      companyId: "alfa",
      date: "2026-05-02",
      type: "costo",
      amount: 800,
    } as ManagementItem);
    // A slash in a file name would split the path into folders. The export puts a hyphen in its
    // place, while the heading inside the PDF keeps the name as it is.
    draft.companies[0]!.ragioneSociale = "Alfa/Delta";
  }).next;
  const app = application(data);
  const ask = { companyId: "alfa", period: "2026-05" };
  const { path, report } = await app.command("partner", "studio.exportClientReport", ask);
  // The currency format sets a no-break space before the euro sign, which is replaced here so that
  // the expected texts can use plain spaces. The 528 of earlier periods is four months at 132.
  expect(report.sections.map(({ status, detail }) => `${status}: ${detail.replaceAll("\u00a0", " ")}`)).toEqual([
    "critical: Ricavi 900,00 €, costi 1.200,00 €, margine -300,00 €.",
    // Nobody has paid the four months before.
    "warning: Saldo IVA stimato 110,00 €. Periodi precedenti ancora da versare 528,00 €. Scadenze aperte: 24.",
    "warning: Crediti 1.220,00 €, debiti 488,00 €, scaduto clienti 1.220,00 €.",
    "critical: 16 F24 da completare, 2 movimenti/documenti da riconciliare.",
    "critical: 14 documenti da revisionare. Documenti prima nota nel periodo: 0.",
  ]);
  // The total adds up what the sections count: 24 deadlines, 14 documents to review, 16 F24 forms
  // and 2 items to reconcile, 56 in all. The note in the client's file must repeat that 56.
  expect(report.metrics.openIssues).toBe(24 + 14 + 16 + 2);
  expect(app.data.professionalNotes[0]).toMatchObject({
    companyId: "alfa",
    title: "Report cliente generato: 2026-05",
    content: expect.stringContaining(`criticita aperte 56. [studio-report:${report.id}]`),
  });

  expect(basename(path)).toBe("report-studio-Alfa-Delta-2026-05-2026-06-12T08-00-00-000Z.pdf");
  const { texts } = readPdf(readFileSync(path)).pages[0]!;
  expect(texts).toContain("REPORT STUDIO ALFA/DELTA - 2026-05");
  expect(texts).toContain("Ricavi 900,00 | Costi 1.200,00 | Margine -300,00");
  expect(texts).toContain("Crediti 1.220,00 EUR, debiti 488,00 EUR, scaduto clienti 1.220,00 EUR.");

  const review = (await app.ask("partner", "studio.reviewDocuments")).find(({ companyId }) => companyId === "alfa");
  await app.command("partner", "studio.upsertNote", {
    companyId: "alfa",
    category: "contabile",
    visibility: "studio",
    status: "chiusa",
    title: "Verificato documento",
    content: `[studio-review:${review!.id}]`,
  });
  // Without a period the report covers the month of the working day, here June. The count of
  // documents to review falls by the one just verified, from 14 to 13, although the month has
  // changed.
  const later = await app.command("partner", "studio.exportClientReport", { companyId: "alfa" });
  expect(later.report.sections[4]!.detail, "what is verified is no longer open").toContain("13 documenti");
  const reports = await app.ask("partner", "studio.clientReports", { companyId: "alfa" });
  expect(reports.map(({ period }) => period).sort()).toEqual(["2026-05", "2026-06"]);
  await expect(app.command("clerk", "studio.exportClientReport", ask)).rejects.toThrow("Permesso insufficiente");
});

test("what the calendar brings later is open and worries nobody; without it nothing is left", async () => {
  const data = firmOn("2026-06-12");
  const done = (marker: string, id: string) =>
    ({
      id,
      companyId: "delta",
      status: "chiusa",
      createdAt: "2026-06-11",
      content: `[${marker}:${id}]`,
    }) as ProfessionalNote;
  const reviewed = companyReviews(data, "delta").map(({ id }) => done("studio-review", id));
  const reportOn = async (settled: FiscalDeadline[]) => {
    const professionalNotes = [...reviewed, ...settled.map(({ id }) => done("studio-deadline", id))];
    const app = application({ ...data, professionalNotes });
    return (await app.command("partner", "studio.exportClientReport", { companyId: "delta" })).report;
  };
  const deadlines = companyDeadlines(data, "delta");
  // Notes settle what is due before 20 June. The later deadlines keep the number of open issues
  // above zero and still leave each section ok, so a section's status can't be derived from that
  // number.
  const { sections, metrics } = await reportOn(deadlines.filter(({ dueDate }) => dueDate < "2026-06-20"));
  expect(sections.filter(({ status }) => status !== "ok")).toEqual([]);
  expect(metrics.openIssues).toBeGreaterThan(0);
  const { summary } = await reportOn(deadlines);
  expect(summary).toBe("Report generato senza criticita operative aperte rilevate dai dati disponibili.");
});

test("a client who has sent nothing is told so, and his month isn't closed unawares", async () => {
  const data = firmOn("2026-06-15");
  // Without this purchase May owes the full VAT on its sale, 220 instead of 220 - 88 = 132.
  const invoices = data.invoices.filter(({ id }) => id !== "alfa-passiva-5");
  const app = application({ ...data, invoices });
  const may = { companyId: "alfa", period: "2026-05" };
  const asked = { companyId: "alfa", title: "Acquisti di maggio", description: "", category: "fatture" } as const;
  const request = { ...asked, priority: "high", visibility: "cliente_studio", dueDate: "2026-06-10" } as const;
  await app.command("partner", "studio.upsertDocumentRequest", request);

  const missing =
    "Acquisti di maggio (atteso entro il 10/6/2026); F24 IVA 2026-05 di 220,00 € (da predisporre entro il 16/6/2026)";
  const { report } = await app.command("partner", "studio.exportClientReport", may);
  expect(report.summary.replaceAll("\u00a0", " ")).toContain(`Manca ancora: ${missing}.`);
  expect(report.sections[0]).toMatchObject({
    status: "warning",
    detail: expect.stringContaining("Nessun acquisto registrato nel periodo."),
  });
  expect(report.sections[4]!.detail).toContain("Richieste documento aperte: 1.");
  // Finalizing wants the checks completed, so they are ticked off first. Missing papers don't stop
  // it once the declaration is given: they come back in the same words as in the report, and the
  // newest note records them.
  const tasks = await app.command("partner", "studio.generateClosureChecklist", may);
  for (const { id: taskId } of tasks) {
    await app.command("partner", "studio.updateClosureTaskStatus", { taskId, status: "completata" });
  }
  const closed = await app.command("partner", "studio.finalizeClosure", { ...may, declaration: true });
  expect(closed.missing.join("; ").replaceAll("\u00a0", " ")).toBe(missing);
  expect(app.data.professionalNotes[0]!.content).toContain("Chiuso senza: Acquisti di maggio");

  // The advance of December holds up no month of its quarter.
  const december = application(firmOn("2026-12-22"));
  // Beta settles its VAT by the quarter, so November alone has no payment that could be missing.
  const november = { companyId: "beta", period: "2026-11" };
  expect(await december.ask("partner", "studio.closureSummaries", november)).toMatchObject([{ missing: [] }]);
});

test("a very long company name leaves the report a name that the disk takes", async () => {
  const data = applyChange(firmOn("2026-06-12"), ({ companies }) => {
    // This makes 400 characters, where common file systems take about 255 for a name. The pattern
    // below lets the company name be cut, but period and time must survive at the end.
    companies[0]!.ragioneSociale = "Società ".repeat(50);
  }).next;
  const { path } = await application(data).command("partner", "studio.exportClientReport", {
    companyId: "alfa",
    period: "2026-05",
  });
  expect(basename(path)).toMatch(/^report-studio-Società-.*-2026-05-2026-06-12T08-00-00-000Z\.pdf$/);
  expect(readFileSync(path).length).toBeGreaterThan(0);
});
