import type { Page } from "playwright-core";

// What users do on a page, by the words that they read there.

export const press = (page: Page, name: string | RegExp) =>
  page.getByRole("button", { name, exact: true }).first().click();

export const tab = (page: Page, name: string) => page.getByRole("tab", { name }).first().click();

/** Answers a question, or sends the form of a dialog. */
export const submit = (page: Page, name: string) =>
  page.getByRole("dialog").getByRole("button", { name, exact: true }).click();

/** That of the dialog, while one is open. */
export const choice = (page: Page, name: string) => page.getByRole("combobox", { name, exact: true }).last();

export const field = (page: Page, label: string) => page.getByRole("dialog").getByLabel(label, { exact: true });

/** Ticks a tax of the F24 form, or names what is paid beside them. */
export async function paysTax(page: Page, name: string | RegExp, amount?: string): Promise<void> {
  const dialog = page.getByRole("dialog");
  await dialog.getByRole("checkbox", { name }).check();
  if (!amount) return;
  const start = typeof name === "string" ? name : name.source.replace(/^\^/, "");
  await dialog.getByLabel(new RegExp(`^Importo di ${start}`)).fill(amount);
}

/** What a view says at a glance. */
export const figure = (page: Page, label: string) =>
  page.locator(`.figures [data-key="${label}"] strong`).textContent();
