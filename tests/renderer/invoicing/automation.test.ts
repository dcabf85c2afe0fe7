/*
 * Signs in as an accountant and follows one classification rule through the page: its proposal
 * shows, goes when the rule is switched off and returns when it is switched on again. The page
 * works on the same application whose data the test reads, so the screen and the stored rule are
 * both checked.
 */
import { expect, test } from "vitest";
import type { ClassificationRule } from "../../../shared/contracts";
import { invoice } from "../../support/books";
import { pageOpener, people, signInAs } from "../../support/page";
import { application } from "../../support/requests";
import { press } from "../../support/steps";

const openPage = pageOpener();
const companyId = "company-initial";

test("a rule that takes over every line is switched off, and on again", async () => {
  const rule = { id: "all", companyId, name: "Tutto a costi", source: "description", match: "a,e,i,o" } as const;
  const proposal = { accountCode: "610.001", costCenterCode: "", revenueCenterCode: "", projectCode: "" };
  const classificationRules: ClassificationRule[] = [{ ...rule, ...proposal, priority: 99, active: true }];
  const app = application({ users: await people(), invoices: [invoice({ companyId })], classificationRules });
  const page = await openPage(app);
  await signInAs(page, "accountant");
  await press(page, "Regole automatiche");
  const proposed = page.getByText('Regola "Tutto a costi" su description');
  await proposed.waitFor();

  // The locator is resolved afresh at each wait, so one serves all three. Without waiting for the
  // text to go, the last wait could be met by the old proposal.
  await press(page, "Disattiva");
  await proposed.waitFor({ state: "detached" });
  await page.getByRole("row", { name: /Tutto a costi .* Disattivata/ }).waitFor();
  // Arrays must agree in length here, so switching off has to leave the rule stored, and as the
  // only one.
  expect(app.data.classificationRules).toMatchObject([{ ...rule, active: false }]);
  await press(page, "Riattiva");
  await proposed.waitFor();
});
