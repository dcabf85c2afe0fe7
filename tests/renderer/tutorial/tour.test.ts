import type { Page } from "playwright-core";
import { expect, test } from "vitest";
import { createArchive } from "../../../bench/archive";
import { pageOpener, people, signInAs } from "../../support/page";
import { application } from "../../support/requests";

const openPage = pageOpener();

/** Does what the present step asks for, as its reader would; `false` when the element that it speaks of is not there. */
async function followStep(page: Page): Promise<boolean> {
  // Between a drawing and the next frame the ring is away: what counts is that it comes.
  const ring = page.locator(".tutorial-ring:not([hidden])");
  const isFramed = await ring.waitFor().then(
    () => true,
    () => false,
  );
  if (!isFramed) return false;
  const next = page.locator('[data-action="tutorial-next"]');
  const control = (await next.isVisible()) ? next : page.locator(":focus");
  const kind = await control.evaluate(({ tagName }) => tagName);
  if (kind === "SELECT") await control.selectOption({ index: -1 + (await control.locator("option").count()) });
  else if (kind === "INPUT" || kind === "TEXTAREA") await control.fill("Ro");
  else await control.click();
  return true;
}

const archive = createArchive({ companies: 2, invoices: 40, movements: 80 });
const companyIds = archive.companies.map(({ id }) => id);

test.each(["operator", "studio", "platform", "support"])(
  "every step of the tours that a new %s is offered finds its element",
  async (user) => {
    const users = (await people()).map((one) => (one.scope === "company" ? { ...one, companyIds } : one));
    const page = await openPage(application({ ...archive, users }));
    await signInAs(page, user);
    await page.getByRole("button", { name: "Tutorial guidato" }).first().click();
    const paths = await page
      .locator('[data-action="tutorial-start"]')
      .evaluateAll((buttons) => buttons.map((button) => (button as HTMLElement).dataset["id"]!));
    const missing: string[] = [];
    for (const path of paths) {
      await page.locator(`[data-action="tutorial-start"][data-id="${path}"]`).click();
      const tour = page.locator("#tutorial-tour");
      while (await tour.isVisible()) {
        const step = await tour.getAttribute("data-step");
        if (!(await followStep(page))) {
          missing.push(`${path}: ${step}`);
          await page.getByRole("button", { name: "Salta passaggio" }).click();
        }
        // On a busy machine the focus may still have been on its way: then the reader tries once more.
        const isPast = { state: "detached", timeout: 5000 } as const;
        await page
          .locator(`#tutorial-tour[data-step="${step}"]`)
          .waitFor(isPast)
          .catch(() => {});
      }
    }
    expect(missing).toEqual([]);
    await page.getByText(`${paths.length}/${paths.length} completati`).waitFor();
  },
);
