/*
 * Tests the checks around an answer: whether a question calls for them, how risky question and
 * data are together, and how far the data can be relied on. The last two start from orderly data
 * and change one thing at a time, so that a level can be traced to its cause.
 */
import { expect, test } from "vitest";
import type { AiContext } from "../../../main/services/assistant/context";
import {
  assessProfessionalRoute,
  dataQualityBlock,
  shouldIncludeControlBlocks,
} from "../../../main/services/assistant/controls";
import { contextOf } from "../../support/assistant";
import { firmOn } from "../../support/firm";

// Parts of words aren't enough: "rischio" counts as a noun but not as a verb, and "controllori"
// doesn't count as a control.
test.each([
  ["Posso chiudere il trimestre?", true],
  ["C'è un'anomalia?", true],
  ["C'è un rischio?", true],
  ["Che multa rischio se la mando tardi?", false],
  ["Chi sono i controllori?", false],
])("%j asks how far the data can be relied on: %s", (question, expected) => {
  expect(shouldIncludeControlBlocks(question)).toBe(expected);
});

/** Data without a fault. */
function orderly(changes: object = {}): AiContext {
  const context = contextOf(firmOn("2026-05-15"), "partner", "alfa");
  const auditReport = { score: 100, totals: { critical: 0, warning: 0 }, issues: [] };
  const nothing: object = { workItems: [], reviewDocuments: [], invoices: [], movements: [], auditReport };
  // The changes come last and replace whole fields, so a changed auditReport must bring its score,
  // totals and issues along.
  return { ...context, ...nothing, kpis: { ...context.kpis, vatPayable: 0 }, ...changes } as AiContext;
}

/**
 * One cent of difference is enough to turn the level red.
 */
const unbalanced = { movements: [{ lines: [{ debit: 10, credit: 9.99 }] }] };
/**
 * The domain is what matters: the same warning turns "Le bozze" yellow under "iva" and leaves it
 * green under "conservazione".
 */
const warned = (domain: string) => ({
  auditReport: {
    score: 90,
    totals: { critical: 0, warning: 1 },
    issues: [{ severity: "warning", domain, title: "T" }],
  },
});

test.each<[question: string, data: object, level: string, reason: string]>([
  ["Dove vedo le bozze?", {}, "verde", "nessuna anomalia evidente nei dati locali e nella domanda"],
  ["Un documento", {}, "verde", "nessuna anomalia evidente nei dati locali e nella domanda"],
  ["Il ravvedimento", {}, "rosso", "tema sensibile: ravvedimento"],
  ["La banca", {}, "giallo", "richiede controllo dati: banca"],
  ["Le bozze", unbalanced, "rosso", "prima nota non quadrata: Dare 10,00 €, Avere 9,99 €"],
  ["Le bozze", { workItems: [{ priority: "critical", title: "Scarto" }] }, "rosso", "priorita critica: Scarto"],
  ["Le bozze", warned("iva"), "giallo", "audit iva: T"],
  ["Le bozze", warned("conservazione"), "verde", "nessuna anomalia evidente nei dati locali e nella domanda"],
])("%j with %j is %s", (question, data, level, reason) => {
  const route = assessProfessionalRoute(question, orderly(data));
  // Amounts have a no-break space before the euro sign; it is replaced so that the expected text
  // can be typed with a plain one.
  expect([route.level, ...route.reasons.map((one) => one.replaceAll("\u00a0", " "))]).toEqual([level, reason]);
});

test("data are told as good only where nothing is open", () => {
  expect(dataQualityBlock(orderly())).toMatch(/^Affidabilita dati: buona/);
  // The audit still gives 100 out of 100 here, so the unbalanced entry alone makes the data
  // incomplete.
  expect(dataQualityBlock(orderly(unbalanced))).toMatch(
    /^Affidabilita dati: da completare .*\nAudit dati: 100\/100, 0 critici, 0 attenzioni\.\nPunti aperti: prima nota non quadrata/,
  );
});
