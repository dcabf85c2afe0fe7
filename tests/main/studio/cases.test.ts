/*
 * Checks which matters the firm is shown for a client, in what order, and what makes them go away
 * or come back. Most tests build the firm's books for a day, add a few records and read the list
 * of cases; some compare it with the work queue, the dossiers, the radar or the audit report.
 * Where something happens over time, the books are wrapped by keeping(), and changes go through
 * archive.change, so that each later reading sees the earlier steps. Notes of a professional carry
 * a mark in brackets that names the case or deadline they speak of.
 */
import { expect, test } from "vitest";
import { createCashLedgerDocument, listCashLedgerDocuments } from "../../../main/services/cash/ledger";
import { getAuditReport } from "../../../main/services/checks/report";
import { createInvoice } from "../../../main/services/invoicing/invoices";
import { listProfessionalCases } from "../../../main/services/studio/cases";
import { companyDeadlines } from "../../../main/services/studio/deadlines";
import { listClientDossiers } from "../../../main/services/studio/dossiers";
import { followSince } from "../../../main/services/studio/following";
import { upsertProfessionalNote } from "../../../main/services/studio/notes";
import { companyRadar } from "../../../main/services/studio/radar";
import { companyReviews } from "../../../main/services/studio/reviews";
import { getWorkQueue } from "../../../main/services/studio/work-queue";
import type {
  CashLedgerPayload,
  Invoice,
  ProfessionalNote,
  Snapshot,
  StudioDocumentRequest,
} from "../../../shared/contracts";
import { formatEuro } from "../../../shared/format";
import { isOpenDeadline, isPressing } from "../../../shared/studio";
import { keeping } from "../../support/books";
import { firmOn, partner } from "../../support/firm";

/**
 * Records need only be objects here, so a test can give just the fields it is about; firm() casts
 * the result to a Snapshot.
 */
type Parts = { [Key in keyof Snapshot]?: object[] };

/** The firm on a day, with more records in some of its collections. */
function firm(day: string, parts: Parts = {}): Snapshot {
  const archive = firmOn(day);
  // Purchases name their supplier, as imported ones do, and clients have a channel to the exchange system.
  const data: Record<string, unknown> = {
    ...archive,
    companies: archive.companies.map((company) => ({ ...company, sdiChannel: "provider" })),
    invoices: archive.invoices.map((invoice) => ({ ...invoice, supplierName: "Materiali S.r.l." })),
  };
  // Added records go in front of the firm's own. Tests rely on this when they change a record by
  // its position, such as invoices[0] for the first one they passed in.
  for (const [key, records] of Object.entries(parts)) data[key] = [...records!, ...(data[key] as object[])];
  return data as unknown as Snapshot;
}

function note(title: string, content: string, status: ProfessionalNote["status"] = "chiusa"): object {
  // The title serves as the id too, so two notes of one test need different titles.
  return { id: title, companyId: "delta", title, content, status, visibility: "studio", createdAt: "2026-05-01" };
}

function casesOf(data: Snapshot, companyId = "delta") {
  // The list is read through the partner's rights and narrowed to one client, which is delta
  // unless a test names another.
  return listProfessionalCases(data, partner, { companyId });
}

const titles = (data: Snapshot) => casesOf(data).map(({ title }) => title);

/**
 * A request has no due date, so its case has none either and stands behind dated cases of the same
 * priority.
 */
const request = (id: string, title: string): Partial<StudioDocumentRequest> => {
  return { id, companyId: "delta", title, description: "", status: "richiesta", priority: "high", category: "banca" };
};

test("what is critical comes first, of that what isn't late yet, then what has the nearer day, and each matter once", () => {
  // The books are built once beforehand just to have complete invoices to copy from; the copies
  // then change only the fields that matter.
  const { invoices } = firmOn("2026-12-11");
  const like = (id: string, parts: Partial<Invoice>) => ({
    ...invoices.find((one) => one.id === id)!,
    supplierName: "Materiali S.r.l.",
    ...parts,
  });
  const refused = { state: "scartata", sdiState: "scartata", refusedAt: "2026-12-06T10:00:00.000Z" } as const;
  const unsent = { state: "emessa", sdiState: "non_inviata", accountingMovementId: undefined } as const;
  // Starting from a firm with its past deadlines completed keeps old taxes out of the expected
  // list. The refused invoice comes with a rejection message as well, and the two must still make
  // a single case.
  const data = upToDate("2026-12-11", {
    invoices: [
      like("alfa-attiva-11", { id: "late", number: "90", ...unsent, issueDate: "2026-11-20" }),
      like("alfa-attiva-11", { id: "refused", number: "91", ...refused, accountingMovementId: undefined }),
      like("alfa-attiva-11", { id: "new", number: "92", ...unsent, issueDate: "2026-12-03" }),
      like("alfa-attiva-11", { id: "to-post", number: "93", accountingMovementId: undefined }),
      like("alfa-passiva-11", { id: "to-post-too", number: "94", accountingMovementId: undefined }),
    ],
    pecMessages: [{ id: "p1", companyId: "alfa", receiptType: "scarto", linkedInvoiceId: "refused" }],
    studioDocumentRequests: [{ ...request("r1", "Estratto conto"), companyId: "alfa" }],
  });
  const found = casesOf(data, "alfa").filter(isPressing);
  // A refused invoice has five days, from 6 to 11 December, and an unsent one twelve from its
  // issue, so 20 November gives 2 December and 3 December gives the 15th. Number 91 is due today
  // and precedes number 90, which is already late. The two delivered invoices without a movement
  // share one row; the refused and the unsent ones aren't counted in it.
  expect(found.map(({ title, priority, dueDate }) => `${priority} ${dueDate}: ${title}`)).toEqual([
    "critical 2026-12-11: Fattura 91/2026",
    "critical 2026-12-02: Fattura 90/2026",
    "high 2026-12-15: Fattura 92/2026",
    "high 2026-12-16: Liquidazione IVA 2026-11",
    "high 2026-12-16: Ritenute e contributi dicembre 2026",
    "high 2026-12-16: 2 fatture da registrare in prima nota",
    "high undefined: Richiesta documento: Estratto conto",
  ]);
});

test("the VAT of a period is one matter: it is settled, then paid, and not asked for while the period runs", () => {
  // Only days after the given one are kept, so VAT that is already late from earlier months
  // doesn't show up in these results.
  const vatOn = (day: string, parts: Parts = {}) =>
    casesOf(firm(day, parts), "alfa")
      .filter(({ title, dueDate }) => title.includes("IVA") && dueDate! > day)
      .map(({ title, amount }) => `${title}: ${amount}`);
  expect(vatOn("2026-05-31")).toEqual([]);
  // In June the period of May is over, so its liquidation appears; once a closed liquidation is in
  // the books, the same 132 is asked for as a payment instead.
  expect(vatOn("2026-06-12")).toEqual(["Liquidazione IVA 2026-05: 132"]);
  const settled = { id: "l1", companyId: "alfa", period: "2026-05", status: "chiusa", balance: 132 };
  expect(vatOn("2026-06-12", { vatLiquidations: [settled] })).toEqual(["F24 IVA 2026-05: 132"]);
  // Whoever passes over the liquidation still has to pay.
  const dismissed = note("Non rilevante: Liquidazione IVA 2026-05", "[case:deadline:iva-alfa-2026-05]");
  const professionalNotes = [{ ...dismissed, companyId: "alfa" }];
  expect(vatOn("2026-06-12", { professionalNotes })).toEqual(["F24 IVA 2026-05: 132"]);
});

test("how much the advance is, the form tells that is ready for it", () => {
  const rows = [{ tax: "iva", period: "2026-12", amount: 300, accountCode: "260.001" }];
  const form = { id: "f1", companyId: "alfa", type: "f24", direction: "uscita", date: "2026-12-22", total: 300, rows };
  // The form is for the period 2026-12, is unpaid and has a green risk level; the advance takes
  // its amount from there.
  const advance = (data: Snapshot) => casesOf(data, "alfa").find(({ title }) => title.startsWith("Acconto IVA"));
  const ready = {
    ...form,
    amount: 300,
    paymentStatus: "non_pagato",
    risk: { level: "verde", reasons: [], message: "" },
  };
  // Without a form the advance is still a case, but no amount is made up for it.
  expect(advance(firm("2026-12-22"))?.amount).toBeUndefined();
  expect(advance(firm("2026-12-22", { cashLedgerDocuments: [ready] }))).toMatchObject({
    amount: 300,
    reason: expect.stringContaining("F24 pronto"),
  });
});

test("what was due months ago is one row for a client, until somebody answers for it", () => {
  const day = "2026-12-11";
  // The id prefix picks out the collecting row alone, whatever number its title gives.
  const backlog = (parts: Parts = {}, companyId = "delta") =>
    casesOf(firm(day, parts), companyId)
      .filter(({ id }) => id.startsWith("work:backlog"))
      .map(({ title, amount, priority }) => [title, amount, priority]);
  // The four old deadlines of delta have no known amount, so the row shows none and stays at high;
  // the known VAT debt of alfa makes its row critical.
  expect(backlog()).toEqual([["4 scadenze arretrate", undefined, "high"]]);
  // VAT of seven months is owed for certain.
  expect(backlog({}, "alfa")).toEqual([[expect.stringMatching(/scadenze arretrate$/), 7 * 132, "critical"]]);
  const judged = note("Completata scadenza: INPS contributi fissi 1 rata", "[studio-deadline:inps-02-delta-2026]");
  // Completing one of the deadlines takes it out of the count, 4 - 1 = 3, and leaves the row in
  // place for the others.
  expect(backlog({ professionalNotes: [judged] })).toEqual([["3 scadenze arretrate", undefined, "high"]]);
  // 12 September is 90 days before this day, and nothing older may stand as a case of its own. A
  // case without a date is given the current day here, so it passes the filter.
  expect(casesOf(firm(day)).filter(({ dueDate = day }) => dueDate < "2026-09-12")).toEqual([]);
});

test("what was due before the firm followed a client is asked for no more", () => {
  const paper = {
    companyId: "alfa",
    direction: "uscita",
    total: 10,
    risk: { level: "giallo", reasons: ["Da verificare."] },
  };
  // The three papers share the same open doubt and differ in type and date, so only these can
  // decide which are still shown once following begins.
  const cashLedgerDocuments = [
    { ...paper, id: "old receipt", type: "scontrino", date: "2026-03-10" },
    { ...paper, id: "old form", type: "f24", date: "2026-03-10", paymentStatus: "pagato" },
    { ...paper, id: "receipt", type: "scontrino", date: "2026-11-10" },
  ];
  const [sale] = firmOn("2026-12-11").invoices.filter(({ id }) => id === "alfa-attiva-3");
  // A line without an account makes an invoice a case, so both copies would be listed if their age
  // didn't matter.
  const lines = sale!.lines.map((line) => ({ ...line, accountCode: undefined }));
  const invoices = [
    { ...sale, lines, id: "old sale", number: "98" },
    { ...sale, lines, id: "unsent sale", number: "99", state: "emessa", sdiState: "non_inviata" },
  ];
  const archive = keeping(firm("2026-12-11", { cashLedgerDocuments, invoices }));
  const follow = (since: string) => archive.change(followSince, { companyId: "alfa", since }, partner);
  expect(titles(archive.data)).toContain("4 scadenze arretrate");
  // The day is required and may not lie in the future: 12 December is one day after the day of
  // these books.
  for (const since of ["", "2026-12-12"]) expect(() => follow(since)).toThrow("Indica da quale giorno");
  follow("2026-11-01");
  // The checks cover two sides: no deadline before 1 November is left, while the one of 16
  // November, after the start, must still be there.
  const deadlines = casesOf(archive.data, "alfa").filter(({ source }) => source === "deadline");
  const days = deadlines.flatMap(({ dueDate }) => dueDate ?? []);
  expect(days.filter((day) => day < "2026-11-01")).toEqual([]);
  expect(days).toContain("2026-11-16");
  expect(casesOf(archive.data, "alfa").filter(({ title }) => title.includes("arretrate"))).toEqual([]);
  // Nor are papers of that time looked at, but for what was paid to the State and what the exchange system waits for.
  const papers = casesOf(archive.data, "alfa").filter(({ source }) => source === "cash" || source === "invoice");
  // The old receipt and the old sale are gone. The old form and the unsent sale stay in spite of
  // their dates, and the receipt of 10 November is younger than the start.
  expect(papers.map(({ entityId }) => entityId).toSorted()).toEqual(["old form", "receipt", "unsent sale"]);
});

test("an invoice that lacks an account has no day of its own", () => {
  const archive = firmOn("2026-07-20");
  const [first] = archive.invoices.filter(({ id }) => id === "alfa-passiva-3");
  const lines = first!.lines.map((line) => ({ ...line, accountCode: undefined }));
  // The invoice is given a payment day long past, so that using it as the day of the case would be
  // noticed.
  const data = firm("2026-07-20", {
    invoices: [{ ...first, lines, id: "aperta", number: "99", dueDate: "2026-02-01" }],
  });
  const cases = casesOf(data, "alfa");
  const place = (id: string) => cases.findIndex((one) => one.id === id);
  // A missing account is a matter of bookkeeping: the payment day of 1 February isn't taken over,
  // and the case doesn't become critical through it.
  expect(cases[place("invoice:aperta")]).toMatchObject({ priority: "high", dueDate: undefined });
  // The VAT of May was due on 16 June.
  expect(cases[place("deadline:iva-alfa-2026-05")]).toMatchObject({ priority: "critical", amount: 132 });
  expect(place("deadline:iva-alfa-2026-05")).toBeLessThan(place("invoice:aperta"));
});

test("purchases of the same number come from different suppliers, unless they are doubles", () => {
  const twin = (customerId: string) => {
    const [first] = firmOn("2026-05-19").invoices.filter(({ id }) => id === "delta-passiva-2");
    // The supplier's name is the same in both runs and differs from that of the first invoice, so
    // customerId alone decides whether the two are doubles.
    return firm("2026-05-19", { invoices: [{ ...first, id: "altra", customerId, supplierName: "Altri" }] });
  };
  const doubles = (data: Snapshot) => casesOf(data).filter(({ reason }) => reason.startsWith("Possibile fattura"));
  expect(doubles(twin("altro-fornitore"))).toEqual([]);
  // Both invoices of a pair are reported, not just the one that came later.
  expect(doubles(twin("delta-fornitore")).map(({ entityId }) => entityId)).toEqual(["altra", "delta-passiva-2"]);
});

test("a credit note is a case until somebody has validated it", () => {
  const [corrected] = firmOn("2026-05-19").invoices.filter(({ id }) => id === "delta-attiva-3");
  const credit = { ...corrected, id: "n1", number: "90", type: "TD04", relatedInvoiceId: corrected!.id };
  const judged = note("Validazione: Nota di credito 90/2026", "[case:invoice:n1]");
  // The same books are read twice, first without a note and then with the validation, so the note
  // is the only difference between the two results.
  const found = [[], [judged]].map((professionalNotes) =>
    casesOf(firm("2026-05-19", { invoices: [credit], professionalNotes })).find(({ entityId }) => entityId === "n1"),
  );
  expect(found).toEqual([expect.objectContaining({ riskLevel: "rosso" }), undefined]);
});

/** What a professional says of a case or a deadline, as it stands then. */
function judging(archive: ReturnType<typeof keeping>, companyId = "delta") {
  // The notes go through the service that the program itself uses and not straight into the
  // collection, so whatever it stores of the case at that moment is there for the later
  // comparisons.
  const say = (title: string, content: string, status: ProfessionalNote["status"] = "chiusa") =>
    archive.change(
      upsertProfessionalNote,
      { companyId, category: "contabile", visibility: "studio", status, title, content },
      partner,
    );
  return {
    // The mark in brackets says which case is meant. A remark carries the same mark as a
    // validation, but another title and the status of an open note.
    validate: (id: string) => say("Validazione: caso", `Visto. [case:${id}]`),
    dismiss: (id: string) => say("Non rilevante: caso", `Visto. [case:${id}]`),
    complete: (id: string) => say("Completata scadenza", `Fatta. [studio-deadline:${id}]`),
    note: (id: string) => say("Nota controllo: caso", `Da valutare. [case:${id}]`, "aperta"),
  };
}

test("a case that was validated or dismissed leaves the others of its client alone, and a remark closes none", () => {
  for (const [word, isGone] of [
    ["validate", true],
    ["dismiss", true],
    ["note", false],
  ] as const) {
    const studioDocumentRequests = [request("r1", "Estratto conto"), request("r2", "Visura")];
    const archive = keeping(firm("2026-05-19", { studioDocumentRequests }));
    // Two requests of one client are open and only r1 is judged, so r2 shows whether the word
    // reaches further than its own case.
    judging(archive)[word]("work:doc-request-r1");
    expect(titles(archive.data).includes("Richiesta documento: Estratto conto"), word).toBe(!isGone);
    expect(titles(archive.data)).toContain("Richiesta documento: Visura");
  }
});

test("a receipt that was validated worries neither the client nor the checks, until there is more to it", () => {
  const archive = keeping(firm("2026-05-19"));
  const lunch: CashLedgerPayload = {
    ...{ date: "2026-05-11", type: "ricevuta", direction: "uscita", subjectName: "Trattoria", category: "Spese" },
    ...{ description: "Pranzo", amount: 100, vatRate: 22, paymentStatus: "pagato", accountCode: "610.001" },
    ...{ deductible: "si", withholding: true },
  };
  const enter = () => archive.change(createCashLedgerDocument, { ...lunch, companyId: "delta" }, partner);
  const { id } = enter();
  // Gives the risk level of the first receipt, and the number of audit issues about the cash
  // journal for the whole client. Both must follow the same word, or the two places would
  // contradict each other.
  const worries = () => {
    const listed = listCashLedgerDocuments(archive.data, partner, { companyId: "delta" }).find((one) => one.id === id)!;
    const { issues } = getAuditReport(archive.data, partner, {});
    const found = issues.filter(
      ({ companyId, title }) => companyId === "delta" && /prima nota (?:da|con)/i.test(title),
    );
    return [listed.risk.level, found.length];
  };
  expect(worries()).toEqual(["rosso", 2]);
  judging(archive).validate(`cash:${id}`);
  expect(worries()).toEqual(["verde", 0]);
  // An equal second receipt is something the professional hadn't seen, so the first one turns red
  // again although its validation is still there.
  enter();
  expect(worries()).toEqual(["rosso", 2]);
});

test("a word holds for what was seen: not for the paper that arrives, the next invoice or a greater loss", () => {
  const [sent] = firmOn("2026-05-19").invoices.filter(({ id }) => id === "delta-attiva-3");
  // The copy is a delivered invoice without its journal movement. The id serves as its number too,
  // so the copies aren't taken for doubles.
  const unposted = (id: string, parts: Partial<Invoice> = {}): Invoice => {
    return { ...sent!, id, number: id, accountingMovementId: undefined, ...parts };
  };
  const loss = (id: string, date: string, amount: number) => ({ id, companyId: "delta", type: "costo", date, amount });
  // Each row gives a case, the records that cause it, a change that must leave it closed and one
  // that must bring it back. The third invoice starts as a draft and isn't counted. After both
  // changes two invoices are unposted, as many as at the validation, so which ones they are
  // matters and not how many.
  const cases: [id: string, parts: Parts, better: (draft: Snapshot) => void, worse: (draft: Snapshot) => void][] = [
    [
      "work:doc-request-r1",
      { studioDocumentRequests: [request("r1", "Estratto conto")] },
      (draft) => Object.assign(draft.studioDocumentRequests[0]!, { title: "Estratto conto di maggio" }),
      (draft) => Object.assign(draft.studioDocumentRequests[0]!, { status: "caricata", fileId: "1" }),
    ],
    [
      "work:unposted-delta",
      { invoices: [unposted("90"), unposted("91"), unposted("89", { state: "bozza", sdiState: "non_inviata" })] },
      (draft) => Object.assign(draft.invoices[0]!, { accountingMovementId: "m1" }),
      // It was drafted before.
      (draft) => Object.assign(draft.invoices[2]!, { state: "consegnata", sdiState: "consegnata" }),
    ],
    [
      "work:margin-negative-delta",
      { costRevenueItems: [loss("c1", "2026-04-02", 5000)] },
      (draft) => Object.assign(draft.costRevenueItems[0]!, { amount: 4900 }),
      (draft) => Object.assign(draft.costRevenueItems[0]!, { amount: 5001 }),
    ],
  ];
  // Both changes are made to the same books, one after the other, so the worse one starts from
  // what the better one left. For the loss the cost goes from 5000 to 4900, which keeps the case
  // closed, and then to 5001, just above what was seen.
  for (const [id, parts, better, worse] of cases) {
    const archive = keeping(firm("2026-05-19", parts));
    const isThere = () => casesOf(archive.data).some((one) => one.id === id);
    expect(isThere(), id).toBe(true);
    judging(archive).validate(id);
    expect(isThere(), id).toBe(false);
    archive.change(better, undefined);
    expect(isThere(), `${id}, better`).toBe(false);
    archive.change(worse, undefined);
    expect(isThere(), `${id}, worse`).toBe(true);
  }
});

test("neither a tax nor a refused invoice is done by being validated", () => {
  const refused = { state: "scartata", sdiState: "scartata", refusedAt: "2026-06-09T10:00:00.000Z" } as const;
  const [sale] = firmOn("2026-06-12").invoices.filter(({ id }) => id === "alfa-attiva-5");
  const invoices = [{ ...sale, id: "refused", number: "91", ...refused }];
  const entered = {
    companyId: "alfa",
    dueDate: "2026-06-16",
    status: "da_pagare",
    detail: "",
    createdAt: "2026-06-01",
  };
  // The three entries separate the rules: a tax with a known amount, a tax without one, and a
  // deadline that is no tax.
  const manualFiscalDeadlines = [
    { ...entered, id: "imu", title: "IMU", type: "tributi_locali", amount: 300 },
    { ...entered, id: "tari", title: "TARI", type: "tributi_locali" },
    { ...entered, id: "visura", title: "Visura", type: "manuale" },
  ];
  const archive = keeping(firm("2026-06-12", { invoices, manualFiscalDeadlines }));
  const { validate, dismiss } = judging(archive, "alfa");
  const left = () => {
    // Only the four matters of this test are looked at, since the client has other cases on the
    // same day.
    const open = ["deadline:imu", "deadline:tari", "deadline:visura", "invoice:refused"];
    return casesOf(archive.data, "alfa")
      .flatMap(({ id }) => (open.includes(id) ? id : []))
      .toSorted();
  };
  const judge = (say: (id: string) => void) => {
    // The words add up: the dismissals are given to the same books after the validations, and a
    // case already closed simply stays closed.
    for (const id of ["deadline:imu", "deadline:tari", "deadline:visura", "invoice:refused"]) say(id);
    return left();
  };
  // Validating closes only the deadline that is no tax.
  expect(judge(validate)).toEqual(["deadline:imu", "deadline:tari", "invoice:refused"]);
  // A known debt stays until it is paid. Nobody writes the invoice again: no list asks for it.
  expect(judge(dismiss)).toEqual(["deadline:imu"]);
  // The deadlines themselves must agree with the cases: of the entered ones only the tax of 300 is
  // still open.
  const openDeadlines = companyDeadlines(archive.data, "alfa").filter(isOpenDeadline);
  expect(openDeadlines.flatMap(({ source, id }) => (source === "manuale" ? id : []))).toEqual(["imu"]);
  // Gathers every place that could ask for the dismissed invoice. The search over the whole text
  // of each entry finds its number or the word for a refusal in whichever field it stands.
  const lists = [
    ...listProfessionalCases(archive.data, partner, { companyId: "alfa" }),
    ...getWorkQueue(archive.data, partner, { companyId: "alfa" }).items,
    ...companyRadar(archive.data, "alfa").filter(({ ruleId }) => ruleId === "sdi-cycle-open"),
    ...companyReviews(archive.data, "alfa").filter(({ invoiceId }) => invoiceId === "refused"),
  ];
  expect(lists.filter((one) => /91\/2026|scart/i.test(JSON.stringify(one)))).toEqual([]);
  expect(dossier(archive.data, "alfa").sdiAlerts).toBe(0);
});

test("what was refused stays one matter until what replaces it is sent, five days after the refusal", () => {
  const [sale] = firmOn("2026-06-12").invoices.filter(({ id }) => id === "alfa-attiva-5");
  const refused = { state: "scartata", sdiState: "scartata", refusedAt: "2026-06-09T10:00:00.000Z" } as const;
  const archive = keeping(firm("2026-06-12", { invoices: [{ ...sale, id: "refused", number: "91", ...refused }] }));
  // Puts the invoice cases and the matching entries of the work queue side by side, so that each
  // step shows whether the two lists still agree.
  const found = () => {
    const cases = casesOf(archive.data, "alfa").filter(({ source }) => source === "invoice");
    const { items } = getWorkQueue(archive.data, partner, { companyId: "alfa" });
    const work = items.filter(({ title }) => /scarto|bozza|da inviare/.test(title));
    return [...cases.map(({ title, dueDate }) => `${title} ${dueDate}`), ...work.map(({ title }) => title)];
  };
  // The refusal of 9 June plus five days gives 14 June.
  expect(found()).toEqual(["Fattura 91/2026 2026-06-14", "1 scarto SDI da correggere"]);
  const { customerId, lines } = sale!;
  const draft = { type: "TD01", issueDate: "2026-06-12", dueDate: "2026-07-12", paymentTerms: "TP02" } as const;
  // The new invoice names the refused one through replacesInvoiceId; this link lets its progress
  // settle the old matter.
  const { id } = archive.change(
    createInvoice,
    { ...draft, paymentMode: "MP05", customerId, lines, replacesInvoiceId: "refused" },
    partner,
  );
  // A draft changes nothing yet, as it could still be left lying.
  expect(found()).toEqual(["Fattura 91/2026 2026-06-14", "1 scarto SDI da correggere"]);
  // Sets the state directly in the books, so the test needs no real sending.
  const change = (parts: Partial<Invoice>) =>
    archive.change(({ invoices }) => Object.assign(invoices.find((one) => one.id === id)!, parts), undefined);
  change({ state: "emessa" });
  // Once issued, the replacement has to be sent and no longer corrected, so the work changes its
  // name, while the case keeps its day until the sending.
  expect(found()).toEqual(["Fattura 91/2026 2026-06-14", "1 fattura da inviare allo SDI"]);
  change({ state: "inviata_sdi", sdiState: "inviata" });
  expect(found()).toEqual([]);
});

test("words of earlier versions hold for what was there, but hide neither a tax nor a refused invoice", () => {
  const [sent] = firmOn("2026-05-19").invoices.filter(({ id }) => id === "delta-attiva-3");
  const refused = { state: "scartata", sdiState: "scartata", refusedAt: "2026-04-28" } as const;
  const invoices = [
    { ...sent, id: "old", number: "90", createdAt: "2026-03-10T08:00:00.000Z", accountingMovementId: undefined },
    { ...sent, id: "refused", number: "91", ...refused },
  ];
  // These notes are put into the books directly and carry only the mark, without anything the
  // service would add. What they can cover has to be judged by their day, 1 May.
  const professionalNotes = [
    note("Non rilevante: 2 fatture da registrare", "[case:work:unposted-delta]"),
    note("Non rilevante: Fattura 91/2026", "[case:invoice:refused]"),
    note("Non rilevante: INPS contributi fissi 2 rata", "[case:deadline:inps-05-delta-2026]"),
  ];
  const found = (...more: object[]) =>
    titles(firm("2026-05-19", { invoices: [...more, ...invoices], professionalNotes }));
  // The unposted invoice was created on 10 March, before the note, so the note still hides it.
  expect(found()).not.toContain("1 fattura da registrare in prima nota");
  expect(found()).toEqual(expect.arrayContaining(["Fattura 91/2026", "INPS contributi fissi 2 rata"]));
  const newer = { ...invoices[0], id: "new", number: "92", createdAt: "2026-05-12T08:00:00.000Z" };
  // The invoice of 12 May is younger than the note. It brings the row back, and the older invoice
  // is counted in it again, hence two.
  expect(found(newer)).toContain("2 fatture da registrare in prima nota");
});

test("a deadline that a professional has completed is no case, whoever entered it", () => {
  const entered = { id: "imu", companyId: "delta", title: "IMU", type: "tributi_locali", dueDate: "2026-05-20" };
  const manualFiscalDeadlines = [{ ...entered, status: "da_preparare", detail: "", createdAt: "2026-05-01" }];
  expect(titles(firm("2026-05-19", { manualFiscalDeadlines }))).toContain("IMU");
  // Completing is stronger than validating: it closes even a tax, which a validation leaves open.
  const professionalNotes = [note("Completata scadenza: IMU", "[studio-deadline:imu]")];
  expect(titles(firm("2026-05-19", { manualFiscalDeadlines, professionalNotes }))).not.toContain("IMU");
});

/** The firm has completed all that was due before a day. */
function upToDate(day: string, parts: Parts = {}): Snapshot {
  // The books are built twice: first to learn which deadlines exist, then with a note for each
  // that is past. A deadline on the day itself stays open. Notes passed in parts are replaced by
  // these.
  const data = firm(day, parts);
  const done = data.companies.flatMap(({ id: companyId }) =>
    companyDeadlines(data, companyId)
      .filter(({ dueDate }) => dueDate < day)
      .map(({ id }) => ({ ...note(`Completata ${id}`, `[studio-deadline:${id}]`), companyId, createdAt: day })),
  );
  return firm(day, { ...parts, professionalNotes: done });
}

/**
 * Takes the first dossier of a list narrowed to one client, so the client must exist in the books.
 */
const dossier = (data: Snapshot, companyId = "delta") => listClientDossiers(data, partner, { companyId })[0]!;

test("a client in order has the full score, though the calendar of the year lies before him", () => {
  const calm = dossier(upToDate("2026-05-19"));
  expect(calm).toMatchObject({ score: 100, tone: "green", due7: 0, overdueDeadlines: 0 });
  expect(calm.openDeadlines).toBeGreaterThan(0);
  expect(calm.riskReasons).toEqual(["Nessuna criticita professionale aperta"]);
  // One point of the checklist may be a warning without costing any of the 100 points.
  expect(calm.checklist.map(({ status }) => status)).toEqual(["ok", "ok", "ok", "ok", "warning", "ok", "ok", "ok"]);

  // INPS is due on the 18th: that is work of the firm, and no fault until the day has passed.
  for (const day of ["2026-05-12", "2026-05-18"]) {
    expect(dossier(upToDate(day)), day).toMatchObject({ score: 100, tone: "green", redCases: 0, due7: 1 });
  }
  const { professionalNotes } = upToDate("2026-05-12");
  // The notes of 12 May cover only what was past by then. Read on the 19th, the deadline of the
  // 18th is the single one missed, which brings the score from 100 to 59.
  const missed = dossier(firm("2026-05-19", { professionalNotes }));
  expect(missed).toMatchObject({ score: 59, tone: "red", redCases: 1, due7: 0, overdueDeadlines: 1 });
  // With no notes at all, an earlier deadline is overdue as well, which makes two.
  expect(dossier(firm("2026-05-19"))).toMatchObject({ tone: "red", overdueDeadlines: 2 });
});

test("clients stand by urgency, and a loss is told", () => {
  const item = { companyId: "delta", date: "2026-05-02", category: "", description: "", accountCode: "" };
  const costRevenueItems = [
    { ...item, id: "r", type: "ricavo", amount: 100 },
    { ...item, id: "c", type: "costo", amount: 3298.5 },
  ];
  const data = upToDate("2026-05-19", { costRevenueItems });
  const { revenue, margin, riskReasons, checklist } = dossier(data);
  // The added revenue of 100 comes on top of 5000 from the firm's other records. The added cost of
  // 3298.5 meets 1952 already there, so the margin is 5100 - 5250.5 = -150.5.
  expect([revenue, margin, riskReasons.at(-1)]).toEqual([5100, -150.5, "Margine gestionale negativo"]);
  expect(checklist.at(-1)).toMatchObject({ status: "critical", detail: `Margine ${formatEuro(-150.5)}.` });

  const names = listClientDossiers(upToDate("2026-05-19"), partner, {}).map(({ companyName }) => companyName);
  // The last client would stand third by alphabet, so the name doesn't come first in the order;
  // the other four follow it among themselves.
  expect(names).toEqual(["Alfa S.r.l.", "Beta S.n.c.", "Epsilon S.r.l.", "Gamma Neri", "Dario Longo"]);
});
