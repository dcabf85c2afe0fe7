import { expect, test } from "vitest";
import { listProfessionalCases } from "../../../main/services/studio/cases";
import { companyDeadlines } from "../../../main/services/studio/deadlines";
import { listClientDossiers } from "../../../main/services/studio/dossiers";
import type { Invoice, ProfessionalNote, Snapshot, StudioDocumentRequest } from "../../../shared/contracts";
import { formatEuro } from "../../../shared/format";
import { firmOn, partner } from "../../support/firm";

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
  for (const [key, records] of Object.entries(parts)) data[key] = [...records!, ...(data[key] as object[])];
  return data as unknown as Snapshot;
}

function note(title: string, content: string, status: ProfessionalNote["status"] = "chiusa"): object {
  return { id: title, companyId: "delta", title, content, status, visibility: "studio", createdAt: "2026-05-01" };
}

function casesOf(data: Snapshot, companyId = "delta") {
  return listProfessionalCases(data, partner, { companyId });
}

const titles = (data: Snapshot) => casesOf(data).map(({ title }) => title);

const request = (id: string, title: string): Partial<StudioDocumentRequest> => {
  return { id, companyId: "delta", title, description: "", status: "richiesta", priority: "high", category: "banca" };
};

test("a professional judges risky documents, open deadlines and urgent work, the most pressing first", () => {
  const [march] = firmOn("2026-05-19").invoices.filter(({ id }) => id === "delta-attiva-3");
  const rejected: Partial<Invoice> = { ...march, id: "storno", type: "TD04", number: "90", dueDate: "2026-05-19" };
  const data = firm("2026-05-19", { invoices: [rejected], studioDocumentRequests: [request("r1", "Estratto conto")] });

  const found = casesOf(data).map(({ id, riskLevel, actionRequired }) => `${id} ${riskLevel} ${actionRequired}`);
  const wanted = [
    "deadline:inps-02-delta-2026 rosso validazione",
    "invoice:storno rosso validazione",
    "deadline:inps-08-delta-2026 rosso validazione",
    "work:doc-request-r1 giallo integrazione",
  ];
  expect(found.filter((one) => wanted.includes(one))).toEqual(wanted);
});

test("taxes that are late head the list, and what is paid is not overdue however much it lacks", () => {
  const archive = firmOn("2026-07-20");
  const [paid] = archive.invoices.filter(({ id }) => id === "alfa-passiva-3");
  const lacksAccount = (invoice: Invoice) => ({
    ...invoice,
    lines: invoice.lines.map((line) => ({ ...line, accountCode: undefined })),
  });
  const installments = [{ id: "r1", dueDate: "2026-02-01", amount: paid!.totale }];
  const unpaid = { ...lacksAccount(paid!), id: "aperta", number: "99", installments };
  const data = firm("2026-07-20", { invoices: [unpaid] });
  const invoices = data.invoices.map((one) => (one.id === paid!.id ? lacksAccount(one) : one));
  const cases = casesOf({ ...data, invoices }, "alfa");
  const dueDateOf = (id: string) => cases.find(({ entityId }) => entityId === id)!.dueDate;
  expect([dueDateOf("aperta"), dueDateOf(paid!.id)]).toEqual(["2026-02-01", undefined]);
  // The VAT of May was due on 16 June.
  const place = (id: string) => cases.findIndex((one) => one.id === id);
  expect(place("deadline:f24-iva-alfa-2026-05")).toBeGreaterThanOrEqual(0);
  expect(place("deadline:f24-iva-alfa-2026-05")).toBeLessThan(place("invoice:aperta"));
});

test("purchases of the same number come from different suppliers, unless they are doubles", () => {
  const twin = (customerId: string) => {
    const [first] = firmOn("2026-05-19").invoices.filter(({ id }) => id === "delta-passiva-2");
    return firm("2026-05-19", { invoices: [{ ...first, id: "altra", customerId, supplierName: "Altri" }] });
  };
  const doubles = (data: Snapshot) => casesOf(data).filter(({ reason }) => reason.startsWith("Possibile fattura"));
  expect(doubles(twin("altro-fornitore"))).toEqual([]);
  expect(doubles(twin("delta-fornitore")).map(({ entityId }) => entityId)).toEqual(["altra", "delta-passiva-2"]);
});

test.each<[string, object, isGone: boolean]>([
  ["validated", note("Validazione: Estratto conto", "Visto. [case:work:doc-request-r1]"), false],
  [
    "validated by its title",
    note("Validazione: Richiesta documento: Estratto conto", "[case:work:doc-request-r1]"),
    true,
  ],
  ["dismissed", note("Non rilevante: Richiesta documento: Estratto conto", "[case:work:doc-request-r1]"), true],
  ["noted", note("Nota controllo: Richiesta documento: Estratto conto", "[case:work:doc-request-r1]"), false],
  [
    "still open",
    note("Validazione: Richiesta documento: Estratto conto", "[case:work:doc-request-r1]", "aperta"),
    false,
  ],
])("a case that is %s leaves the others of its client alone", (_, professionalNote, isGone) => {
  const studioDocumentRequests = [request("r1", "Estratto conto"), request("r2", "Visura")];
  const found = titles(firm("2026-05-19", { studioDocumentRequests, professionalNotes: [professionalNote] }));
  expect(found.includes("Richiesta documento: Estratto conto")).toBe(!isGone);
  expect(found).toContain("Richiesta documento: Visura");
});

test("work that was dismissed stays so until there is more of it, whatever its title says by now", () => {
  const [sent] = firmOn("2026-05-19").invoices.filter(({ id }) => id === "delta-attiva-3");
  const unsent = (id: string) => ({ ...sent, id, number: id, state: "emessa", sdiState: "non_inviata" });
  const professionalNotes = [note("Non rilevante: 1 fatture da inviare allo SDI", "[case:work:sdi-not-sent-delta]")];
  const one = titles(firm("2026-05-19", { invoices: [unsent("90")], professionalNotes }));
  expect(one.filter((title) => title.includes("da inviare"))).toEqual([]);
  expect(titles(firm("2026-05-19", { invoices: [unsent("90")] }))).toContain("1 fattura da inviare allo SDI");
  const two = titles(firm("2026-05-19", { invoices: [unsent("90"), unsent("91")], professionalNotes }));
  expect(two).toContain("2 fatture da inviare allo SDI");
});

test("a deadline that a professional has completed is no case, whoever entered it", () => {
  const entered = { id: "imu", companyId: "delta", title: "IMU", type: "tributi_locali", dueDate: "2026-05-20" };
  const manualFiscalDeadlines = [{ ...entered, status: "da_preparare", detail: "", createdAt: "2026-05-01" }];
  expect(titles(firm("2026-05-19", { manualFiscalDeadlines }))).toContain("IMU");
  const professionalNotes = [note("Completata scadenza: IMU", "[studio-deadline:imu]")];
  expect(titles(firm("2026-05-19", { manualFiscalDeadlines, professionalNotes }))).not.toContain("IMU");
});

/** The firm has completed all that was due before a day. */
function upToDate(day: string, parts: Parts = {}): Snapshot {
  const data = firm(day, parts);
  const done = data.companies.flatMap(({ id: companyId }) =>
    companyDeadlines(data, companyId)
      .filter(({ dueDate }) => dueDate < day)
      .map(({ id }) => ({ ...note(`Completata ${id}`, `[studio-deadline:${id}]`), companyId })),
  );
  return firm(day, { ...parts, professionalNotes: done });
}

const dossier = (data: Snapshot, companyId = "delta") => listClientDossiers(data, partner, { companyId })[0]!;

test("a client in order has the full score, though the calendar of the year lies before him", () => {
  const calm = dossier(upToDate("2026-05-19"));
  expect(calm).toMatchObject({ score: 100, tone: "green", due7: 0, overdueDeadlines: 0 });
  expect(calm.openDeadlines).toBeGreaterThan(0);
  expect(calm.riskReasons).toEqual(["Nessuna criticita professionale aperta"]);
  expect(calm.checklist.map(({ status }) => status)).toEqual([
    "ok",
    "ok",
    "ok",
    "warning",
    "warning",
    "ok",
    "ok",
    "ok",
  ]);

  // INPS is due on the 18th: a red case costs 18 points, a deadline within a week 5.
  expect(dossier(upToDate("2026-05-12"))).toMatchObject({ score: 77, tone: "red", redCases: 1, due7: 1 });
  // Missed, it costs 16 besides its red case.
  const { professionalNotes } = upToDate("2026-05-12");
  const missed = dossier(firm("2026-05-19", { professionalNotes }));
  expect(missed).toMatchObject({ score: 66, tone: "red", redCases: 1, due7: 0, overdueDeadlines: 1 });
  expect(dossier(firm("2026-05-19"))).toMatchObject({ tone: "red", overdueDeadlines: 3 });
});

test("clients stand by urgency, and a loss is told", () => {
  const item = { companyId: "delta", date: "2026-05-02", category: "", description: "", accountCode: "" };
  const costRevenueItems = [
    { ...item, id: "r", type: "ricavo", amount: 100 },
    { ...item, id: "c", type: "costo", amount: 3298.5 },
  ];
  const data = upToDate("2026-05-19", { costRevenueItems });
  const { revenue, margin, riskReasons, checklist } = dossier(data);
  expect([revenue, margin, riskReasons.at(-1)]).toEqual([5100, -150.5, "Margine gestionale negativo"]);
  expect(checklist.at(-1)).toMatchObject({ status: "critical", detail: `Margine ${formatEuro(-150.5)}.` });

  const names = listClientDossiers(upToDate("2026-05-19"), partner, {}).map(({ companyName }) => companyName);
  expect(names).toEqual(["Alfa S.r.l.", "Beta S.n.c.", "Epsilon S.r.l.", "Gamma Neri", "Dario Longo"]);
});
