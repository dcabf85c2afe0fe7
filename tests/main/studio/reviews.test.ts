/*
 * Checks which findings a client's documents give rise to and how they are ranked. The first test
 * calls companyReviews directly on a snapshot with one invoice added, and keeps only that
 * invoice's findings. The second asks the application as the assistant and checks the merged list
 * of requests, company data and audit findings, with its order.
 */
import { expect, test } from "vitest";
import { companyReviews } from "../../../main/services/studio/reviews";
import { applyChange } from "../../../main/storage/changes";
import type { Invoice, StudioDocumentRequest } from "../../../shared/contracts";
import { invoice } from "../../support/books";
import { firmOn } from "../../support/firm";
import { application } from "../../support/requests";

/**
 * Has both an account and a cost center, so a case must replace this line to get the finding on
 * missing codes. The last case drops the cost center alone, and that is enough.
 */
const classified = {
  id: "1",
  description: "",
  quantity: 1,
  unitPrice: 1000,
  vatRate: 22,
  accountCode: "1",
  costCenterCode: "1",
};

test("an invoice is looked at for as long as something is missing", () => {
  const cases: [parts: Partial<Invoice>, reviews: string[]][] = [
    [
      { state: "xml_generato", sdiState: "scartata" },
      ["critical fattura_attiva Scarto SDI da correggere", "high fattura_attiva Documento non ancora completato"],
    ],
    [
      { state: "bozza", sdiState: "non_inviata", cycle: "passiva" },
      ["medium fattura_passiva Documento non ancora completato"],
    ],
    // As it is imported: delivered, and not posted yet.
    [{ state: "xml_generato", sdiState: "consegnata", cycle: "passiva" }, ["high contabilita Documento registrabile"]],
    [{ state: "xml_generato", sdiState: "consegnata", cycle: "passiva", accountingMovementId: "m1" }, []],
    [
      { state: "inviata_sdi", sdiState: "in_coda", lines: [{ ...classified, costCenterCode: undefined }] },
      [
        "high contabilita Documento registrabile",
        "high contabilita Mancano conto contabile",
        "medium fattura_attiva Invio SDI in coda",
      ],
    ],
  ];
  for (const [parts, expected] of cases) {
    const data = applyChange(firmOn("2026-06-12"), (draft) => {
      draft.invoices.unshift(invoice({ id: "new", companyId: "alfa", lines: [classified], ...parts }));
    }).next;
    const reviews = companyReviews(data, "alfa").filter(({ id }) => id.startsWith("review-new-"));
    // Sorting is by text, so each expected list has to be in alphabetical order, whatever order
    // companyReviews gives.
    const texts = reviews.map(({ priority, documentType, reason }) => `${priority} ${documentType} ${reason}`).sort();
    // An expectation needs to match only a part of the text, but the number of findings must
    // agree, so an empty list means that nothing is found.
    expect(texts, JSON.stringify(parts)).toEqual(expected.map((text) => expect.stringContaining(text)));
  }
});

test("the list holds what clients have handed in and the gravest findings, the most urgent first", async () => {
  const request = (id: string, parts: Partial<StudioDocumentRequest>) =>
    ({
      id,
      companyId: "alfa",
      title: id,
      description: "",
      priority: "low",
      category: "banca",
      ...parts,
    }) as StudioDocumentRequest;
  const data = applyChange(firmOn("2026-06-12"), (draft) => {
    draft.studioDocumentRequests.push(
      request("ceduta", { status: "caricata" }),
      request("chiesta", { status: "richiesta" }),
      request("respinta", { status: "respinta", category: "f24", dueDate: "2026-06-30" }),
      request("urgente", { status: "in_verifica", priority: "high", dueDate: "2026-07-31" }),
    );
    draft.companies[0]!.iban = "";
    // Raising the taxable amount alone puts each Alfa invoice at odds with its own VAT totals.
    for (const invoice of draft.invoices) if (invoice.companyId === "alfa") invoice.imponibile += 1;
  }).next;
  const app = application(data);
  const reviews = await app.ask("assistant", "studio.reviewDocuments");
  const ofAlfa = reviews.filter(({ companyId }) => companyId === "alfa");
  // every is also true of a shorter list; that there are eleven follows from the next check, which
  // starts right after them.
  expect(ofAlfa.slice(0, 11).every(({ title, invoiceId }) => title === "Totali IVA incoerenti" && invoiceId)).toBe(
    true,
  );
  // chiesta is missing, as its status is still richiesta. The first part of the id tells the kind
  // of finding; the category f24 leads to the vat view, banca to accounting.
  expect(ofAlfa.slice(11).map(({ id, title, actionView }) => `${id.split("-")[0]} ${title}: ${actionView}`)).toEqual([
    "request Richiesta documenti: urgente: accounting",
    "request Richiesta documenti: respinta: vat",
    "company Anagrafica azienda da revisionare: companies",
    "audit Chiusura bilancio non salvata: 2026: accounting",
    "request Richiesta documenti: ceduta: accounting",
  ]);
  expect(reviews.map(({ companyId }) => companyId)).not.toContain("gamma");
});
