/*
 * Plays chosen mornings in a generated firm and compares the pressing cases with the expected
 * lists. The firms are built once for all the days, under a clock that the tests set, and each
 * morning then adds its own work before it is listed. One of the days also checks what single
 * colleagues see.
 */
import { afterEach, expect, test, vi } from "vitest";
import { firmOfForty, mornings, partner, trainee, traineeToDo } from "../../bench/firm";
import { listProfessionalCases } from "../../main/services/studio/cases";
import { listClientDossiers } from "../../main/services/studio/dossiers";
import { getWorkQueue } from "../../main/services/studio/work-queue";
import type { Scope, Snapshot } from "../../shared/contracts";
import { formatDate } from "../../shared/format";
import { isPressing, isUrgent } from "../../shared/studio";

// Runs after a failed test as well, so the false date doesn't stay behind.
afterEach(() => vi.useRealTimers());

function setClock(day: string): void {
  // Only Date is replaced; real timers keep running. Eight o'clock UTC falls on the same calendar
  // day in Italy.
  vi.useFakeTimers({ toFake: ["Date"], now: new Date(`${day}T08:00:00.000Z`) });
}

function listed(firm: Snapshot, scope: Scope): string[] {
  const cases = listProfessionalCases(firm, scope, {}).filter(isPressing);
  return cases.map(({ companyId, title, dueDate, priority }) => {
    return `${priority === "critical" ? "! " : ""}${dueDate ? formatDate(dueDate) : "-"} ${companyId}: ${title}`;
  });
}

test("in a firm of forty clients the first page is the work of the week, and who is in order stays green", {
  timeout: 240_000,
}, () => {
  const reddened: string[] = [];
  const firms = firmOfForty(Object.keys(mornings), setClock, (books, day) => {
    const companyIds = books.companies.map(({ id }) => id);
    const [dossier] = listClientDossiers(books, { ...partner, companyIds }, {});
    // Collected instead of asserted at once, so that a single run names every client and day that
    // went wrong.
    if (dossier!.tone !== "green") reddened.push(`${day} ${dossier!.companyId}: ${dossier!.riskReasons}`);
  });
  expect(reddened).toEqual([]);

  for (const [day, { brings, toDo }] of Object.entries(mornings)) {
    // Set anew for each morning, since building the firms has already gone through the days.
    setClock(day);
    const firm = brings(firms.get(day)!);
    const rows = listed(firm, { ...partner, companyIds: firm.companies.map(({ id }) => id) });
    // Of the same day the clients stand in their own order.
    expect(rows.toSorted(), day).toEqual(toDo.toSorted());
    // Cuts each row before the client: "! 16/12/2026 srl-3: F24" leaves "! 16/12/2026". The sorted
    // comparison above checks the content, this one the order of days and marks.
    const days = (all: string[]) => all.map((row) => row.slice(0, row.search(/ (srl|snc|ditta|forfait)-/)));
    expect(days(rows), day).toEqual(days(toDo));
    if (day !== "2026-12-09") continue;

    const ready = listProfessionalCases(firm, trainee, {}).find(({ title }) => title === "F24 IVA 2026-11");
    expect(ready?.reason).toMatch(/^F24 pronto, da versare entro il 16\/12\/2026\. /);

    // Whoever is given work finds it among his own, and nobody else does.
    const colleague = { ...partner, id: "luca", companyIds: firm.companies.map(({ id }) => id).slice(20) };
    expect(listed(firm, colleague)).toContain("11/12/2026 ditta-6: Chiedere il nuovo IBAN");
    expect(listed(firm, trainee)).toContain("10/12/2026 srl-3: Riordinare gli estratti conto");
    const queue = getWorkQueue(firm, trainee, {}).items.filter(isUrgent);
    expect(queue.map(({ companyId, title, priority }) => `${priority} ${companyId}: ${title}`)).toEqual(traineeToDo);
  }
});
