/*
 * Checks which attention points the radar derives from a company's snapshot on a given day, and
 * how a professional's judgement on a point is remembered. Points are recomputed from the data at
 * each call, while judgements are saved as professional notes and read back from them. The first
 * two tests therefore only compute points, and the last two alternate changes to an archive with a
 * fresh computation to see whether the judgement still applies.
 */
import { expect, test } from "vitest";
import { acknowledgeNormativeRadar, companyRadar } from "../../../main/services/studio/radar";
import type { Invoice, ManualFiscalDeadline, ProfessionalNote, Snapshot } from "../../../shared/contracts";
import { invoice, keeping } from "../../support/books";
import { firmOn, partner } from "../../support/firm";

/**
 * Flattens each point to one string and keeps the radar's own order, so the comparisons below also
 * fix the sorting: graver levels first.
 */
const firedFor = (data: Snapshot, companyId: string) =>
  companyRadar(data, companyId).map(({ level, ruleId, effectiveFrom }) => `${level} ${ruleId} ${effectiveFrom}`);

test("what needs attention as the first contributions of the year fall due", () => {
  // The days sit on the edges of the rules. For the deadline of 16 February, 31 January is 16 days
  // ahead and shows nothing, 1 February is 15 days ahead and gives `attenzione`, and 9 February is
  // 7 days ahead and gives `alta`. The due day itself still counts as upcoming; overdue starts on
  // the 17th.
  const cases: [day: string, expected: string[]][] = [
    // The quarter is over, its communication is due in two months.
    ["2026-01-02", ["alta lipe-open 2026-03-02"]],
    ["2026-01-31", ["alta lipe-open 2026-03-02"]],
    ["2026-02-01", ["alta lipe-open 2026-03-02", "attenzione fiscal-deadline-upcoming 2026-02-16"]],
    ["2026-02-09", ["alta fiscal-deadline-upcoming 2026-02-16", "alta lipe-open 2026-03-02"]],
    ["2026-02-16", ["alta fiscal-deadline-upcoming 2026-02-16", "alta lipe-open 2026-03-02"]],
    [
      "2026-02-17",
      [
        "critica f24-overdue-ravvedimento 2026-02-16",
        "critica fiscal-deadline-overdue 2026-02-16",
        "alta lipe-open 2026-03-02",
        "attenzione fiscal-deadline-upcoming 2026-03-02",
      ],
    ],
  ];
  // The day doubles as the assertion message, so a failure tells which case broke.
  for (const [day, expected] of cases) expect(firedFor(firmOn(day), "gamma"), day).toEqual(expected);
});

test("each point names its items, and what the professional should complete", () => {
  const start = firmOn("2026-02-17");
  const entered = { id: "m1", companyId: "delta", type: "tributi_locali", title: "IMU", dueDate: "2026-01-16" };
  const data: Snapshot = {
    ...start,
    movements: [],
    manualFiscalDeadlines: [
      { ...entered, amount: 1234.5, status: "scaduta" },
      { ...entered, id: "m2", title: "TARI", status: "pagata" },
    ] as ManualFiscalDeadline[],
    invoices: [
      invoice({ id: "new", companyId: "delta", issueDate: "2026-02-12", state: "bozza", sdiState: "non_inviata" }),
      invoice({ id: "bad", companyId: "delta", issueDate: "2026-02-11", sdiState: "scartata", xmlHash: "x" }),
      ...start.invoices,
    ],
  };
  // Keyed by rule for direct access; two points of the same rule would collapse into the last one.
  const points = Object.fromEntries(companyRadar(data, "delta").map((impact) => [impact.ruleId, impact]));
  expect(points["fiscal-deadline-overdue"]).toMatchObject({
    reasons: [
      "IMU: 2026-01-16 (scaduta)",
      "TARI: 2026-01-16 (pagata)",
      "INPS contributi fissi 1 rata: 2026-02-16 (da_versare)",
    ],
    missingData: ["Confermare sullo scadenzario ufficiale le date inserite manualmente."],
  });
  expect(points["f24-overdue-ravvedimento"]?.reasons[0]).toBe("IMU: 1234.50 EUR, scadenza 2026-01-16");
  expect(points["f24-payment-evidence-missing"]?.reasons).toEqual(["TARI: stato pagato"]);
  // Both invoices share one point, which dates from the earlier issue date, 11 February, although
  // that invoice comes second in the list. Neither sets a number, so both read 1/2026 and only the
  // state tells their reasons apart.
  expect(points["sdi-cycle-open"]).toMatchObject({
    level: "critica",
    effectiveFrom: "2026-02-11",
    reasons: ["Fattura 1/2026: non_inviata", "Fattura 1/2026: scartata"],
    missingData: ["Hash XML assente per una o più fatture."],
  });
  expect(points).not.toHaveProperty("lipe-open");
  expect(companyRadar(data, "beta").find(({ ruleId }) => ruleId === "lipe-open")?.missingData).toHaveLength(1);
});

test("a professional's judgement on a point holds until he gives another", () => {
  const archive = keeping(firmOn("2026-02-17"));
  const impactId = "radar-beta-lipe-open";
  // The cast lets a status outside the allowed set past the type checker, which the refusal
  // further down depends on.
  const judge = (status: string) =>
    archive.change(acknowledgeNormativeRadar, { impactId, status: status as "nuovo" }, partner);
  const statusNow = () => companyRadar(archive.data, "beta").find(({ id }) => id === impactId)?.status;

  expect(judge("non_applicabile")).toMatchObject({
    status: "non_applicabile",
    acknowledgedAt: "2026-02-17T08:00:00.000Z",
    acknowledgedByName: "Paola Conti",
  });
  // The judgement lives in a closed note whose text ends in a marker with the impact id and the
  // status. Changing the marker's format would cut the radar off from judgements already saved.
  expect(archive.data.professionalNotes[0]).toMatchObject({
    companyId: "beta",
    status: "chiusa",
    title: "Radar non applicabile: LIPE ancora da completare",
    content: expect.stringMatching(
      /Regola lipe-open, versione .* \[normative-radar:radar-beta-lipe-open:non_applicabile\]$/,
    ),
  });
  expect(judge("nuovo").status).toBe("nuovo");
  judge("preso_in_carico");
  expect(statusNow()).toBe("preso_in_carico");

  // Dated a day after the judgements above, this marker is the latest one. Its status is unknown,
  // so the point returns to `nuovo` instead of falling back to the earlier `preso_in_carico`.
  const unknown = { companyId: "beta", createdAt: "2026-02-18", content: `[normative-radar:${impactId}:archiviato]` };
  archive.change((draft) => draft.professionalNotes.push(unknown as ProfessionalNote), undefined);
  expect(statusNow()).toBe("nuovo");

  // `toString` exists on every ordinary object by inheritance, so a careless lookup in a table of
  // statuses would accept it.
  expect(() => judge("toString")).toThrow("Stato Radar non valido.");
  // No invoice of beta has raised this point here, and a point that is not currently raised cannot
  // be judged.
  const gone = { impactId: "radar-beta-sdi-cycle-open", status: "nuovo" } as const;
  expect(() => archive.change(acknowledgeNormativeRadar, gone, partner)).toThrow("non trovata o non più applicabile");
});

test("what was dismissed comes back with a new cause, and only then", () => {
  const archive = keeping(firmOn("2026-02-17"));
  const refused = (id: string) =>
    archive.change(
      (draft) => draft.invoices.push(invoice({ id, companyId: "beta", state: "scartata", sdiState: "scartata" })),
      undefined,
    );
  const impactId = "radar-beta-sdi-cycle-open";
  const statusNow = () => companyRadar(archive.data, "beta").find(({ id }) => id === impactId)?.status;
  refused("first");
  refused("second");
  archive.change(acknowledgeNormativeRadar, { impactId, status: "non_applicabile" }, partner);
  // Removing one of the two causes adds nothing new, so the dismissal stands.
  archive.change((draft) => draft.invoices.pop(), undefined);
  expect(statusNow()).toBe("non_applicabile");
  // There are two refused invoices again, as when the point was dismissed. Comparing counts would
  // miss the change; what matters is that this invoice was not among the causes then.
  refused("third");
  expect(statusNow()).toBe("nuovo");
  // Nor is one refused that was only waiting then.
  const change = (parts: Partial<Invoice>) =>
    archive.change((draft) => Object.assign(draft.invoices.at(-1)!, parts), undefined);
  change({ state: "emessa", sdiState: "non_inviata" });
  archive.change(acknowledgeNormativeRadar, { impactId, status: "non_applicabile" }, partner);
  expect(statusNow()).toBe("non_applicabile");
  // Same invoice, new state: remembering only the invoice's id would keep the point dismissed.
  change({ state: "scartata", sdiState: "scartata" });
  expect(statusNow()).toBe("nuovo");
});
