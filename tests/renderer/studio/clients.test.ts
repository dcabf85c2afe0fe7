/*
 * Gives one professional two clients with an invoice each and checks that the list follows the
 * chosen client. Before a choice the page asks for one.
 */
import { expect, test } from "vitest";
import { invoice } from "../../support/books";
import { pageOpener, people, signInAs } from "../../support/page";
import { application } from "../../support/requests";

const openPage = pageOpener();

test("a professional sees the documents of the client that he has chosen, and of no other", async () => {
  const companyIds = ["company-initial", "company-other"];
  const users = await people({ studio: { companyIds } });
  // The index makes the invoices differ: the first company gets number 10, the second 20.
  const invoices = companyIds.map((companyId, index) =>
    invoice({ id: `f${index}`, number: `${index + 1}0`, companyId }),
  );
  const page = await openPage(application({ users, invoices }));
  await signInAs(page, "studio");
  await page.getByRole("button", { name: "Fatture e documenti" }).click();
  await page.getByText("Seleziona un cliente per continuare").waitFor();

  const documents = page.getByRole("button", { name: /^Fattura \d+/ });
  const choose = (client: string) => page.getByLabel("Seleziona il cliente su cui lavorare").selectOption(client);
  await choose("Azienda iniziale S.r.l.");
  // The list is drawn anew some time after the choice, so it is polled. Comparing the whole array
  // also shows that the other client's invoice is gone.
  await expect.poll(() => documents.allTextContents()).toEqual(["Fattura 10/2026"]);
  await choose("Altra azienda S.r.l.");
  await expect.poll(() => documents.allTextContents()).toEqual(["Fattura 20/2026"]);
});
