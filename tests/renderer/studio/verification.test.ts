import { expect, test } from "vitest";
import { buildVerificationIssues } from "../../../renderer/studio/verification";
import type { ClientDossier, FiscalDeadline, ProfessionalCase, StudioReviewDocument } from "../../../shared/contracts";

const clear = { companyName: "Beta", tone: "green", sdiAlerts: 0, pecAlerts: 0, missingSetup: [], unpostedInvoices: 0 };
const busy = {
  ...clear,
  companyName: "Alfa",
  tone: "amber",
  sdiAlerts: 2,
  missingSetup: ["conto IVA"],
  unpostedInvoices: 3,
};

const deadline = (id: string, status: string, dueDate: string) =>
  ({ id, companyName: "Beta", title: id, detail: "Da fare", status, dueDate }) as FiscalDeadline;

test("the gravest stands first, and a deadline that is a case is told once", () => {
  const cases = [{ id: "deadline:iva", companyName: "Beta", title: "iva", reason: "", riskLevel: "giallo" }];
  const reviews = [
    { companyName: "Beta", title: "Scarto", reason: "", priority: "critical", date: "2020-01-02" },
    { companyName: "Beta", title: "Bozza", reason: "", priority: "medium" },
  ];
  const issues = buildVerificationIssues(
    [clear, busy] as unknown as ClientDossier[],
    cases as ProfessionalCase[],
    [
      deadline("iva", "attenzione", "2999-01-01"),
      deadline("lipe", "attenzione", "2999-01-02"),
      deadline("inps", "da_versare", "2999-01-03"),
      deadline("cu", "attenzione", "2020-01-01"),
      deadline("imu", "completata", "2020-01-01"),
    ],
    reviews as StudioReviewDocument[],
  );
  expect(issues.map(({ tone, title }) => `${tone} ${title}`)).toEqual([
    "red cu",
    "red Scarto",
    "red inps",
    "red SDI da controllare",
    "amber lipe",
    "amber Setup contabile incompleto",
    "amber iva",
    "blue Fatture da registrare",
  ]);
});
