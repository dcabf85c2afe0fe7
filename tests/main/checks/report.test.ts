/*
 * Checks whom the audit report tells what, in which order and at what score, on a firm where Alfa
 * has been given mistakes on purpose. mistaken() builds that snapshot anew for each test. The
 * first two tests go through the application as a given user, while the last calls companyIssues
 * directly to compare ids before and after a further change.
 */
import { expect, test } from "vitest";
import { companyIssues } from "../../../main/services/checks/report";
import { applyChange } from "../../../main/storage/changes";
import type { AuditDomain, AuditIssue, MovementLine, Snapshot } from "../../../shared/contracts";
import { firmOn } from "../../support/firm";
import { application } from "../../support/requests";

/** Alfa with a mistake in each domain. */
function mistaken(): Snapshot {
  return applyChange(firmOn("2026-07-16"), (draft) => {
    const half = { accountCode: "100.001", debit: 1, credit: 0 } as MovementLine;
    // The copy goes to the front, where the last test picks it up as the first movement. Its
    // single line has 1 in debit and 0 in credit, so it cannot balance.
    draft.movements.unshift({
      ...draft.movements[0]!,
      id: "half",
      companyId: "alfa",
      invoiceId: undefined,
      lines: [half],
    });
    const invoice = draft.invoices.find(({ companyId }) => companyId === "alfa")!;
    // Object.assign writes the undefined too, so the hash is really taken away and not left as it
    // was.
    Object.assign(invoice, { totale: 1, xmlHash: undefined });
    draft.costRevenueItems.unshift({ ...{ id: "i", companyId: "alfa", date: "2026-07-01", amount: -1 } } as never);
  }).next;
}

test("everybody is told of what is his business", async () => {
  const app = application(mistaken());
  const told = async (userId: string, companyId?: string) => {
    const { domains } = await app.ask(userId, "audit.report", { companyId });
    // A domain is told when nothing in it is ok. The names come in the key order of the answer,
    // and the expected strings rest on that order.
    const found = (Object.keys(domains) as AuditDomain[]).filter((domain) => domains[domain].ok === 0);
    return found.join(" ");
  };
  const professional = "contabilita iva fatturapa pec studio controllo bilancio conservazione";
  expect(await told("user-admin")).toBe(`${professional} ai`);
  expect(await told("user-admin", "alfa")).toBe(professional);
  expect(await told("partner", "alfa")).toBe(professional);
  expect(await told("bookkeeper")).toBe(professional);
  expect(await told("manager")).toBe("iva fatturapa pec controllo bilancio");
  expect(await told("clerk")).toBe("fatturapa");
  await expect(told("bookkeeper", "beta")).rejects.toThrow("Accesso negato");
});

test("what is critical comes first, client by client, and weighs most", async () => {
  const app = application(mistaken());
  const report = await app.ask("assistant", "audit.report");
  const places = report.issues.map(({ severity, companyName, domain }) => `${severity} ${companyName} ${domain}`);
  // These are all the critical issues there are, six by the totals below, sorted within Alfa by
  // domain.
  expect(places.slice(0, 6)).toEqual([
    "critical Alfa S.r.l. bilancio",
    "critical Alfa S.r.l. conservazione",
    "critical Alfa S.r.l. contabilita",
    "critical Alfa S.r.l. contabilita",
    "critical Alfa S.r.l. controllo",
    "critical Alfa S.r.l. iva",
  ]);
  expect(places.at(-1)).toBe("warning Beta S.n.c. studio");
  expect(report).toMatchObject({ score: 0, totals: { ok: 2, critical: 6, warning: 12 } });
  expect(report.domains.contabilita).toEqual({ ok: 0, warning: 0, critical: 2 });

  const { score, totals } = await app.ask("assistant", "audit.report", { companyId: "beta" });
  // Five warnings at 3 points each: 100 - 15 = 85.
  expect([score, totals]).toEqual([100 - 5 * 3, { ok: 5, warning: 5, critical: 0 }]);
});

test("an issue keeps its id whatever else is found, and is told once", () => {
  const data = mistaken();
  const before = companyIssues(data, "alfa");
  const after = companyIssues(
    applyChange(data, ({ movements }) => {
      const [half] = movements;
      // Two equal lines in one movement, which must not give two issues with the same id.
      movements.unshift({
        ...half!,
        id: "twice",
        lines: [...half!.lines, ...half!.lines].map((line) => ({ ...line, debit: -1 })),
      });
    }).next,
    "alfa",
  );
  const idsOf = (issues: AuditIssue[]) => new Set(issues.map(({ id }) => id));
  expect(idsOf(after).size).toBe(after.length);
  // Only ids that are gone count here; the new movement is free to add issues.
  const changed = before.filter(({ id }) => !idsOf(after).has(id));
  expect(changed.map(({ title }) => title)).toEqual(["Bilancio non producibile"]);
});
