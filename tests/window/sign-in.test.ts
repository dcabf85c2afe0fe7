/*
 * Signs in, reloads the page and expects the button for signing in to be back.
 */
import { test } from "vitest";
import { signIn, startApplication } from "./application";

test("a reload of the page ends the session", async () => {
  const application = await startApplication();
  await signIn(application);
  await application.page.reload();
  await application.page.getByRole("button", { name: "Accedi" }).waitFor();
});
