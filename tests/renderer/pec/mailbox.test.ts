/*
 * Fills in the form of a certified mailbox and follows its password through a refused saving, a
 * successful one and a third without any password. The page talks to a real application, except
 * that the command which saves the settings is intercepted to fail once. The order of the three
 * attempts matters, as each starts from what the one before has left in the form.
 */
import { expect, test } from "vitest";
import { pageOpener, people, signInAs } from "../../support/page";
import { application } from "../../support/requests";

const openPage = pageOpener();

test("a mailbox takes over its provider's servers and keeps its password", async () => {
  const refused = ["La casella e occupata da un'altra azienda."];
  const app = application({ users: await people() });
  const page = await openPage(app, {
    "pec.updateSettings": (_, send) => {
      // Popping the message empties the list, so only the first attempt is refused and later ones
      // reach the application through send.
      if (refused.length > 0) throw new Error(refused.pop());
      return send();
    },
  });
  await signInAs(page, "platform");
  await page.getByRole("button", { name: "PEC e ricevute" }).click();
  const value = (label: string) => page.getByLabel(label, { exact: true }).inputValue();
  const provider = page.getByRole("combobox", { name: "Provider", exact: true });
  await provider.selectOption("Aruba PEC");
  await provider.selectOption("Altro provider");
  // The entry for other providers has no servers of its own to propose, so those of the provider
  // chosen before stay.
  expect(await value("Server ricezione IMAP")).toBe("imaps.pec.aruba.it");

  await page.getByLabel("Password", { exact: true }).fill("segreta");
  await page.getByRole("button", { name: "Salva PEC" }).click();
  await page.getByRole("alert").getByText("La casella e occupata da un'altra azienda.").waitFor();
  expect(await value("Password")).toBe("segreta");
  await page.getByRole("button", { name: "Salva PEC" }).click();
  await page.getByText("salvata nell'archivio cifrato").waitFor();
  // Once stored, the password is no longer kept in the form. After the refusal it was, so that the
  // user need not type it again.
  expect(await value("Password")).toBe("");

  // An empty password field means that nothing changes, and must not wipe the stored one.
  await page.getByRole("button", { name: "Salva PEC" }).click();
  await page.getByText("Casella PEC salvata.").waitFor();
  expect(app.data.pecMailboxSettings).toMatchObject([{ password: "segreta", smtpHost: "smtps.pec.aruba.it" }]);
});
