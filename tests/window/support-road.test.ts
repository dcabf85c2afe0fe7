/*
 * Plays a request for help from both sides in a single window, where a customer and an operator
 * take turns by signing out and in. The administrator first creates both accounts; from then on
 * takeOver changes the person, and what one has written must be found by the other. The order
 * matters: an account's first turn sets its lasting password, and the operator's access exists
 * only between the customer's consent and its end two hours later.
 */
import { readFile } from "node:fs/promises";
import type { Page } from "playwright-core";
import { expect, test } from "vitest";
import { press } from "../support/steps";
import { addUser, enter, fillIn, passFirstNotices, signIn, startApplication } from "./application";

const customer = { email: "paola@officina.example", password: "Provvisoria-Password-1" };
const operator = { email: "carla@telvara.example", password: "Provvisoria-Password-1" };
const chosen = "Definitiva-Password-2";

/**
 * The content is plain text under an image's name and type; the test needs just the same bytes
 * back.
 */
const screenshot = { name: "schermata.png", mimeType: "image/png", buffer: Buffer.from("Errore 404") };

/** Takes the place of whoever sits before the window; at the first time he chooses a password. */
async function takeOver(page: Page, user: typeof customer, isFirst = false): Promise<void> {
  await press(page, "Esci");
  // The first turn of each user must pass isFirst, because it replaces the provisional password by
  // the chosen one, which later turns sign in with.
  await enter(page, isFirst ? user : { ...user, password: chosen });
  if (!isFirst) return press(page, "Ho capito, entra nella demo");
  await fillIn(page, { "Password temporanea": user.password, "Nuova password": chosen });
  await press(page, "Aggiorna password");
  await passFirstNotices(page);
}

async function write(page: Page, message: string): Promise<void> {
  await page.getByRole("textbox", { name: "Messaggio" }).fill(message);
  await press(page, "Invia");
  // Waiting for the message in the conversation makes sure it has arrived before the next step,
  // which may be signing out.
  await page.getByRole("log").getByText(message).waitFor();
}

test("a customer asks for help, and an operator gives it", async () => {
  const application = await startApplication();
  const { page } = application;
  // A locator is looked up anew at each use, so this one serves whoever is signed in.
  const conversation = page.getByRole("log");

  // Before she has an account she can ask already.
  await press(page, /Contatta l'assistenza/);
  const outside = page.getByRole("dialog", { name: "Assistenza Telvara" });
  const request = {
    "Nome e cognome": "Paola Bellini",
    Email: customer.email,
    Oggetto: "Non riesco ad accedere",
    Messaggio: "La mia password: segreta",
  };
  // The message contains a password, and the form must refuse it before anything is sent.
  await fillIn(outside, request);
  await press(page, "Invia richiesta");
  await outside.getByRole("alert").getByText("Non inserire password").waitFor();
  await press(page, "Chiudi assistenza");
  // Closing the dialog puts the focus back on the sign-in form, for those who work by keyboard.
  await page.locator("#login-email:focus").waitFor();
  await press(page, /Contatta l'assistenza/);
  // Only the message is written again. The other fields must have survived the closing, as the
  // operator later finds the request under the name typed before.
  await fillIn(outside, { Messaggio: "Mi serve un account per la mia officina." });
  await press(page, "Invia richiesta");
  await outside.getByText(/^TLR-ACCESS-/).waitFor();
  await press(page, "Chiudi assistenza");

  await signIn(application);
  await addUser(page, { ...customer, fullName: "Paola Bellini", roleId: "role-admin" });
  await addUser(page, { ...operator, fullName: "Carla Serra", roleId: "role-customer-care" });

  await takeOver(page, customer, true);
  await press(page, "Chat e ticket");
  await page.getByText("Nessuna richiesta aperta").waitFor();
  await press(page, "Avvia chat");
  await fillIn(page, { Argomento: "Fattura non consegnata", Descrizione: "Da ieri lo SDI non risponde." });
  await page.getByLabel("Allegato").setInputFiles(screenshot);
  await press(page, "Avvia conversazione");
  await conversation.getByText("Da ieri lo SDI non risponde.").waitFor();
  await page.getByText("In assegnazione").waitFor();

  await takeOver(page, operator, true);
  await page.getByText("Assistenza pre-login - Paola Bellini").waitFor();
  await press(page, /Fattura non consegnata/);
  await press(page, "Prendi in carico");
  await page.getByText("In carico a Carla Serra").waitFor();
  // Waiting for the download starts together with the press; begun afterwards, it could miss the
  // event.
  const [file] = await Promise.all([page.waitForEvent("download"), press(page, /^schermata\.png/)]);
  expect(file.suggestedFilename()).toBe(screenshot.name);
  expect(await readFile(await file.path())).toEqual(screenshot.buffer);
  // The choice holds for one message. The next is written without touching the field again and
  // reaches the customer, while this one must not.
  await page.getByLabel("Destinatario").selectOption("Nota interna");
  await write(page, "Sentire il reparto tecnico");
  await write(page, "Quale numero ha la fattura?");
  await press(page, "Richiedi accesso temporaneo");
  await page.getByText("Consenso richiesto al cliente.").waitFor();

  await takeOver(page, customer);
  await press(page, /^Chat e ticket/);
  await conversation.getByText("Quale numero ha la fattura?").waitFor();
  // The count is taken at once, so it means something only after the other message has shown that
  // the conversation is loaded.
  expect(await page.getByText("Sentire il reparto tecnico").count()).toBe(0);
  await press(page, "Autorizza 2 ore");
  await page.getByText("Accesso temporaneo autorizzato", { exact: true }).waitFor();
  await write(page, "La numero 12");

  await takeOver(page, operator);
  await press(page, /Fattura non consegnata/);
  await page.getByText(/^Accesso temporaneo concesso fino al/).waitFor();
  await conversation.getByText("La numero 12").waitFor();

  // Two hours later
  await page.clock.setFixedTime(Date.now() + 7_201_000);
  await press(page, "Risolvi");
  await page.getByText("Il consenso temporaneo e scaduto.").waitFor();

  await takeOver(page, customer);
  await press(page, /^Chat e ticket/);
  await page.getByText("Richiesta risolta.").waitFor();
  // isVisible doesn't wait, and also gives false for a box that isn't there, so the text before it
  // has to appear first.
  expect(await page.getByRole("textbox", { name: "Messaggio" }).isVisible()).toBe(false);
});
