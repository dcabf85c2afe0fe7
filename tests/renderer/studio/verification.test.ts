/*
 * Checks the order in which `buildVerificationIssues` merges professional cases with what the
 * client dossiers lack, on its return value and without a page.
 */
import { expect, test } from "vitest";
import { buildVerificationIssues } from "../../../renderer/studio/verification";
import type { ClientDossier, ProfessionalCase } from "../../../shared/contracts";

test("cases come in their order, and what lies with the client himself after the critical ones", () => {
  const dossiers = [
    { companyName: "Beta", pecAlerts: 0, missingSetup: [] },
    { companyName: "Alfa", pecAlerts: 2, missingSetup: ["conto IVA"] },
  ];
  // Titles are the positions in the input, so the two critical cases can be seen to keep their
  // order.
  const cases = ["critical", "critical", "high"].map((priority, index) => ({
    title: `${index}`,
    reason: "",
    priority,
  }));
  const issues = buildVerificationIssues(dossiers as unknown as ClientDossier[], cases as ProfessionalCase[]);
  expect(issues.map(({ tone, title }) => `${tone} ${title}`)).toEqual([
    "red 0",
    "red 1",
    "amber 2",
    "amber PEC da leggere o collegare",
    "amber Setup contabile incompleto",
  ]);
});
