/*
 * Drives the tax and deadline pages through a Playwright page and compares what they show with the
 * records in `app.data`. Most tests start at `openTaxTab`, which builds an application from an
 * archive, signs the studio user in and stops at the deadlines; the test then picks a client or a
 * group of cases and works on from there. Commands run while the test goes on, so a test waits for
 * the page to show the result before it reads the changed records. The rule for competing bank
 * proposals is checked on `proposedShares` directly, without a page.
 */
import type { Page } from "playwright-core";
import { expect, test } from "vitest";
import { proposedShares } from "../../../renderer/studio/reconciliation-form";
import type { BankReconciliationItem, CashLedgerDocument, ProfessionalNote, Snapshot } from "../../../shared/contracts";
import { formatEuro } from "../../../shared/format";
import { firmOn, unpaid } from "../../support/firm";
import { enterAs, pageOpener, people, signInAs } from "../../support/page";
import { application } from "../../support/requests";
import { figure, press, submit, tab } from "../../support/steps";

const openPage = pageOpener();

/** The firm's partner before the deadlines of all clients. */
async function openTaxTab(archive: Snapshot, parts: Partial<Snapshot> = {}, roleIds = ["role-studio"]) {
  // The user is assigned each company of the archive, since these tests look at lists that span
  // several clients.
  const companyIds = archive.companies.map(({ id }) => id);
  const users = await people({ studio: { companyIds, roleIds } });
  // `parts` is spread last and replaces whole collections: a test that passes
  // `cashLedgerDocuments` gets exactly those documents, not those of the archive with its own
  // added.
  const app = application({ ...archive, users, ...parts });
  const page = await openPage(app);
  await signInAs(page, "studio");
  await page.getByRole("button", { name: "Studio professionale" }).click();
  await page.getByRole("tab", { name: "Scadenze e F24" }).click();
  return { app, page };
}

/**
 * A locator is looked up anew at each use, so a row can be named before it exists and followed
 * from list to list. The text may be just a part of the row's; where several rows can match,
 * callers add `first()`, as an action on more than one element fails.
 */
const row = (page: Page, text: string) => page.getByRole("row").filter({ hasText: text });

/**
 * `amount` copies `total`, which fits the VAT rate of 0, so callers give the total once. The cast
 * hides what has no default: `id`, `date` and `total` must come from the caller.
 */
const document = (parts: Partial<CashLedgerDocument>) =>
  ({
    companyId: "alfa",
    type: "estratto_conto",
    direction: "entrata",
    subjectName: "Banca",
    description: "Bonifico",
    amount: parts.total,
    vatRate: 0,
    accountCode: "100.001",
    attachmentName: "conto.pdf",
    attachmentDataUrl: "data:application/pdf;base64,JVBERi0=",
    risk: { level: "verde", message: "", reasons: [] },
    ...parts,
  }) as CashLedgerDocument;

// Three invoices meet three movements of 1220 each. The first is settled in two steps, 1000.50 and
// then 219.50, to show that a partial match leaves the rest of both invoice and movement open for
// another share.
test("bank movements are reconciled with invoices, one by one and several at once", async () => {
  const sales = ["alfa-attiva-1", "alfa-attiva-2", "alfa-attiva-3"];
  const { app, page } = await openTaxTab(unpaid(firmOn("2026-05-20"), ...sales), {
    cashLedgerDocuments: [
      document({ id: "s1", date: "2026-02-11", total: 1220 }),
      document({ id: "s2", date: "2026-03-11", total: 1220 }),
      document({ id: "s3", date: "2026-04-11", total: 1220 }),
    ],
  });
  await press(page, /^Banca da riconciliare/);
  await row(page, "Incasso non riconciliato 1/2026").getByRole("button", { name: "Alfa S.r.l." }).click();
  // This button appears once the list is narrowed to one client; waiting for it keeps the next
  // clicks off the old list.
  await page.getByRole("button", { name: "Tutti i clienti" }).waitFor();

  // Whoever turns away from a question has confirmed nothing.
  const confirm = () => row(page, "Incasso non riconciliato 1/2026").getByRole("button", { name: "Conferma" }).click();
  await confirm();
  await submit(page, "Annulla");
  expect(app.data.studioSettlements).toEqual([]);
  await confirm();
  // Amounts are typed the Italian way, with a dot for thousands and a comma for decimals:
  // "1.000,50" must be stored as 1000.5.
  await page.getByLabel("Importo da riconciliare").fill("1.000,50");
  await submit(page, "Conferma abbinamento");
  await page.getByText(`${formatEuro(1000.5)} riconciliati`).waitFor();
  expect(app.data.studioSettlements).toMatchObject([{ invoiceId: "alfa-attiva-1", amount: 1000.5 }]);

  await press(page, "Abbina le 3 proposte");
  // Removing the first of three proposals leaves two, so the share added next is number 3, the
  // group looked up below.
  await press(page, "Elimina abbinamento 1");
  await press(page, "Aggiungi quota");
  const last = page.getByRole("group", { name: "abbinamento 3" });
  await last.getByLabel("Fattura / partita").selectOption("alfa-attiva-1");
  await last.getByLabel("Movimento banca").selectOption("s1");
  // 1220 less the 1000.50 already matched leaves 219.50, which uses up both the invoice and
  // movement s1.
  await last.getByLabel("Quota abbinata").fill("219,50");
  await press(page, "Conferma ripartizione");
  await page.getByText("3 quote riconciliate e registrate in prima nota.").waitFor();
  // Polled, because the figure may be refreshed later than the message appears.
  await expect.poll(() => figure(page, "Banca da riconciliare")).toBe("0");
  // The newest settlement stands first: the share added by hand was the last of the three and
  // leads, while the earlier 1000.50 lies beyond the slice.
  expect(app.data.studioSettlements.slice(0, 3).map(({ invoiceId, amount }) => [invoiceId, amount])).toEqual([
    ["alfa-attiva-1", 219.5],
    ["alfa-attiva-3", 1220],
    ["alfa-attiva-2", 1220],
  ]);
});

test("a bank movement that fits several invoices is proposed for the surest", () => {
  const proposal = (invoiceId: string, cashDocumentId: string, confidence: number) => ({
    status: "candidato",
    invoiceId,
    cashDocumentIds: [cashDocumentId],
    matchedAmount: 100,
    confidence,
  });
  // f1 and f2 both claim movement s1. f2 wins with 90 against 58 although f1 comes first, and f1
  // gets no share at all; f3 keeps s2 with the same 58, as nobody else wants it.
  const items = [proposal("f1", "s1", 58), proposal("f2", "s1", 90), proposal("f3", "s2", 58)];
  const shares = proposedShares(items as BankReconciliationItem[]);
  expect(shares.map(({ invoiceId, cashDocumentId }) => [invoiceId, cashDocumentId])).toEqual([
    ["f2", "s1"],
    ["f3", "s2"],
  ]);
});

/**
 * Paid on 18 May, while the tests that use it run on 20 May, so a payment booked under the current
 * day would be told apart from one booked under the receipt's.
 */
const receipt = document({
  id: "f24",
  type: "f24",
  direction: "uscita",
  date: "2026-05-18",
  dueDate: "2026-05-18",
  description: "F24 IVA di aprile",
  total: 132,
  paymentStatus: "pagato",
  paidAt: "2026-05-18",
  f24DocumentType: "quietanza_addebito",
  f24Protocol: "B123",
  f24PaymentOutcome: "positivo",
});

test("an F24 is confirmed as paid on the day of its receipt", async () => {
  const { app, page } = await openTaxTab(firmOn("2026-05-20"), { cashLedgerDocuments: [receipt] });
  await page.getByLabel("Seleziona il cliente su cui lavorare").selectOption("Alfa S.r.l.");
  await press(page, /^F24 operativi/);
  // The row is found by its button, as this is the one still to be confirmed; the same words then
  // name the button that submits the form.
  const payment = page.getByRole("row").filter({ hasText: "Valida pagamento" });
  await payment.getByRole("button", { name: "Valida pagamento" }).click();
  await page.getByLabel("Nota interna").fill("Controllata");
  await submit(page, "Valida pagamento");
  await page.getByText("Pagamento F24 confermato").waitFor();
  await page.getByRole("row").filter({ hasText: "F24 IVA di aprile" }).getByText("fatto").waitFor();
  expect(app.data.cashLedgerDocuments).toMatchObject([{ paidAt: "2026-05-18", notes: "Controllata" }]);
  // The confirmation also books a movement, and that too must carry the receipt's day.
  expect(app.data.movements[0]).toMatchObject({ date: "2026-05-18" });
});

test("an F24 that waits for its confirmation among the cases of the day gets it there and leaves them", async () => {
  // The reason given here is the text by which the case is found in the day's list. The spread
  // below makes a copy, so the shared `receipt` stays unchanged.
  const risk = { level: "giallo" as const, message: "", reasons: ["F24: verificare codici tributo."] };
  const { page } = await openTaxTab(firmOn("2026-05-20"), { cashLedgerDocuments: [{ ...receipt, risk }] });
  await page.getByLabel("Seleziona il cliente su cui lavorare").selectOption("Alfa S.r.l.");
  await page.getByRole("tab", { name: /^Oggi/ }).click();
  const waiting = page.getByRole("row").filter({ hasText: "F24: verificare codici tributo" });
  await waiting.getByRole("button", { name: "Continua" }).click();
  await submit(page, "Valida pagamento");
  // The locator still asks for the same reason, so its row disappearing shows that the case has
  // left the list.
  await waiting.waitFor({ state: "detached" });
});

test("what is left of a VAT is in sight, though its F24 was confirmed", async () => {
  const paid = document({
    ...{ id: "f24", type: "f24", direction: "uscita", date: "2026-05-18", total: 100, paymentStatus: "pagato" },
    pays: { tax: "iva", period: "2026-04" },
  });
  // The closed note ties itself to the deadline by the marks in its text: both contain the id
  // `f24-iva-alfa-2026-04`, the first with `f24-deadline-` before it.
  const content =
    "F24 confermato. [f24-confirmed:f24-deadline-f24-iva-alfa-2026-04] [studio-deadline:f24-iva-alfa-2026-04]";
  const { page } = await openTaxTab(firmOn("2026-05-20"), {
    cashLedgerDocuments: [paid],
    professionalNotes: [{ id: "n1", companyId: "alfa", status: "chiusa", content } as ProfessionalNote],
  });
  await page.getByLabel("Seleziona il cliente su cui lavorare").selectOption("Alfa S.r.l.");
  // 100 paid and 32 left make 132, the total of the receipt used above. Without `exact`, a cell
  // showing 132 would match as well, since its text contains that of 32.
  await row(page, "F24 IVA 2026-04")
    .getByRole("cell", { name: formatEuro(32), exact: true })
    .waitFor();
});

test("a deadline is entered for a client, completed and opened again", async () => {
  const { app, page } = await openTaxTab(firmOn("2026-05-20"));
  await page.getByLabel("Seleziona il cliente su cui lavorare").selectOption("Beta S.n.c.");
  await press(page, "Nuova scadenza");
  await page.getByLabel("Titolo operativo").fill("Diritto camerale");
  // Labels match by part of their text and regardless of case, so `exact` keeps this to the date
  // field.
  await page.getByLabel("Scadenza", { exact: true }).fill("2026-06-30");
  await page.getByLabel("Importo, se disponibile").fill("1.120,50");
  await page.getByLabel("Dettaglio e controllo richiesto").fill("Verificare il fatturato");
  await press(page, "Crea scadenza");
  const entered = row(page, "Diritto camerale");
  await entered.getByRole("button", { name: "Completa" }).click();
  await page.getByText("Scadenza completata e archiviata nello storico.").waitFor();
  expect(app.data.manualFiscalDeadlines).toMatchObject([{ companyId: "beta", amount: 1120.5, status: "completata" }]);
  // A completed deadline moves to the closed ones, so the view must change before the row can be
  // opened again.
  await page.getByLabel("Vista").selectOption("closedDeadlines");
  await entered.getByRole("button", { name: "Riapri" }).click();
  await entered.getByRole("button", { name: "Completa" }).waitFor();
  expect(app.data.manualFiscalDeadlines).toMatchObject([{ status: "da_verificare" }]);
});

test("what a client's fiscal profile lacks is completed from his deadlines", async () => {
  const { page } = await openTaxTab(firmOn("2026-05-20"), {}, ["role-studio", "role-admin"]);
  await press(page, /^Profilo fiscale incompleto/);
  // The profiles of the others are complete, though not every deadline follows from them.
  const clients = page.locator(".list tbody [data-studio-client]");
  // One client may have several incomplete deadlines; the sets count him once and ignore the
  // order.
  expect(new Set(await clients.allTextContents())).toEqual(new Set(["Epsilon S.r.l."]));

  await row(page, "Dati mancanti: forma giuridica").first().getByText("Dati mancanti").click();
  await press(page, "Completa profilo");
  // Keys are field labels, values are options of the selects. Yes and no are the strings "true"
  // and "false", because an option carries text.
  const answers = {
    "Forma giuridica": "societa_capitali",
    "Sostituto d'imposta": "false",
    "Dipendenti/collaboratori": "false",
    "Gestione INPS": "nessuna",
    "Soggettivita IRAP": "true",
  };
  for (const [label, choice] of Object.entries(answers)) await page.getByLabel(label).selectOption(choice);
  await press(page, "Salva azienda");
  // The button goes away altogether when no profile is incomplete, hence a count of 0 and not a
  // figure of 0.
  await expect.poll(() => page.getByRole("button", { name: /^Profilo fiscale incompleto/ }).count()).toBe(0);
});

// Set up by hand instead of through `openTaxTab`, because one answer has to be held back and the
// test begins at the day's cases.
test("a tax among the day's cases leads to its payment, and nowhere before the F24 forms have come", async () => {
  const archive = firmOn("2026-12-22");
  const companyIds = archive.companies.map(({ id }) => id);
  const users = await people({ studio: { companyIds, roleIds: ["role-studio"] } });
  let letFormsCome = () => {};
  // The promise runs its function at once, so `letFormsCome` already holds the real resolver when
  // the page asks for the forms.
  const formsCome = new Promise<void>((resolve) => {
    letFormsCome = resolve;
  });
  const app = application({ ...archive, users });
  const page = await openPage(app, {
    "studio.f24Workflows": async (_, send) => {
      await formsCome;
      return send();
    },
  });
  await enterAs(page, "studio");
  const tax = row(page, "INPS contributi fissi 4 rata").first();
  const goOn = tax.getByRole("button", { name: "Continua" });
  await goOn.waitFor();
  // While the forms are pending the button is there but disabled, so a click can't lead to a
  // payment that isn't loaded yet.
  expect(await goOn.isDisabled()).toBe(true);
  letFormsCome();
  // `click` itself waits until the button is enabled.
  await goOn.click();
  await page.getByRole("dialog", { name: "Nuovo F24" }).waitFor();
  await page.keyboard.press("Escape");
  await press(page, "Torna alla pagina precedente");

  // No word pays it.
  await tax.getByText("INPS contributi fissi 4 rata").click();
  await press(page, "Vai al pagamento");
  await page.getByRole("dialog", { name: "Nuovo F24" }).waitFor();
  // Both ways to the form were taken and neither left a note: opening the payment doesn't count as
  // paying.
  expect(app.data.professionalNotes).toEqual([]);
});

test("a declaration that was sent is done in every list, and comes back in every list", async () => {
  const { page } = await openTaxTab(firmOn("2026-03-10"));
  await page.getByLabel("Seleziona il cliente su cui lavorare").selectOption("Alfa S.r.l.");
  const declaration = row(page, "Certificazione Unica");
  await tab(page, "Oggi");
  await declaration.getByText("Certificazione Unica").click();
  await press(page, "Valida");
  await declaration.getByText("fatto").waitFor();
  await tab(page, "Scadenze e F24");
  // `count` doesn't wait. Another row must be there first, or the 0 below could come from a list
  // that hasn't loaded.
  await row(page, "Ritenute e contributi").first().waitFor();
  expect(await declaration.count()).toBe(0);
  await page.getByLabel("Vista").selectOption("closedDeadlines");
  await declaration.getByRole("button", { name: "Ripristina" }).click();
  await page.getByText("Caso di nuovo da gestire.").waitFor();
  await page.getByLabel("Vista").selectOption("openDeadlines");
  await declaration.waitFor();
  await tab(page, "Oggi");
  await declaration.waitFor();
});
