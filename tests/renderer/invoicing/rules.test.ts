/*
 * Checks the rules that decide how an invoice is judged and what may be done with it: its risk
 * level, what blocks sending and posting, which buttons are drawn, how far it has come and how its
 * payment stands. No page is opened; the functions are called directly and their messages or
 * markup compared. Several of them also read the shared appState, which is filled afresh before
 * each test and then changed by the tests themselves. Most cases take one delivered and posted
 * invoice and alter a few fields, so that invoice has to stay free of warnings.
 */
import { beforeEach, expect, test } from "vitest";
import {
  renderIssueButton,
  renderSendSdiButton,
  renderSettlementButton,
  renderXmlButton,
  sdiSendBlocker,
} from "../../../renderer/invoicing/guards";
import { invoiceStepActive, invoiceStepDone, stepOrder } from "../../../renderer/invoicing/progress";
import { assessInvoiceRisk } from "../../../renderer/records/invoice-risk";
import { invoicePaymentStatus } from "../../../renderer/records/payment-status";
import { appState, resetAppState } from "../../../renderer/records/state";
import type { Company, Counterparty, Invoice, ManagementSeriesPoint, SessionUser } from "../../../shared/contracts";
import { postingBlocker } from "../../../shared/invoices";

const company = {
  id: "azienda",
  partitaIva: "01234567890",
  regimeFiscale: "RF01",
  accountingRegime: "ordinaria",
  defaultVatAccount: "260.001",
  codiceSdi: "ABC1234",
  iban: "IT60X0542811101000000123456",
  bankName: "Banca",
} as Company;

const customer = {
  id: "cliente",
  partitaIva: "09876543210",
  codiceFiscale: "09876543210",
  pec: "cliente@pec.example",
} as Counterparty;

const line = {
  id: "riga",
  description: "Consulenza",
  quantity: 1,
  unitPrice: 100,
  vatRate: 22,
  accountCode: "705.002",
  costCenterCode: "COMM",
};

/**
 * The base of the cases below: delivered, posted, and with lines that add up to 100 plus 22 VAT.
 * Any flaw added here would show up as an extra reason in the table of risks.
 */
const posted = {
  id: "fattura",
  companyId: company.id,
  customerId: customer.id,
  cycle: "attiva",
  type: "TD01",
  number: "12",
  year: 2026,
  issueDate: "2026-01-10",
  dueDate: "2026-01-31",
  state: "consegnata",
  sdiState: "consegnata",
  imponibile: 100,
  totale: 122,
  accountingMovementId: "movimento",
  lines: [line],
} as unknown as Invoice;

/**
 * Starts without roles, permissions or modules, so a test has to name each right that it relies
 * on.
 */
function signIn(session: Partial<SessionUser>): void {
  appState.session = {
    scope: "company",
    roleIds: [],
    permissionCodes: [],
    enabledModules: [],
    ...session,
  } as SessionUser;
}

/**
 * A private person has a tax code but no VAT number, and the imported company just the reverse.
 * Both are expected to be green, so one of the two identifiers is enough.
 */
const person = { ...customer, id: "privato", partitaIva: "", codiceFiscale: "RSSMRA80A01F205X" };
/** As an imported XML names a company. */
const imported = { ...customer, id: "importato", codiceFiscale: "" };

// Tests overwrite parts of appState, so without this reset one test's companies, session or
// settlements would reach the next.
beforeEach(() => resetAppState({ companies: [company], customers: [customer, person, imported], invoices: [posted] }));

test("an invoice in order is green", () => {
  expect(assessInvoiceRisk(posted)).toEqual({
    level: "verde",
    message: "Operazione ordinaria. Puoi procedere con la registrazione operativa.",
    reasons: ["Operazione ordinaria, dati coerenti, nessuna anomalia evidente."],
  });
});

test("a purchase from abroad without VAT is red until it is integrated", () => {
  const muster = { ...customer, id: "muster", paese: "DE" };
  const lines = [{ ...line, vatRate: 0, vatNature: "N2.1" }];
  const parts = { cycle: "passiva", supplierName: "Muster", customerId: muster.id, imposta: 0, lines } as const;
  const purchase: Invoice = { ...posted, ...parts, id: "acquisto" };
  const integration: Invoice = {
    ...purchase,
    id: "integrazione",
    number: "I1",
    type: "TD17",
    relatedInvoiceId: purchase.id,
  };
  // The same purchase is judged twice and only the invoices around it differ. Once a TD17 document
  // names it in relatedInvoiceId, red turns to green.
  const levels = [[purchase], [purchase, integration]].map((invoices) => {
    Object.assign(appState, { invoices, customers: [muster] });
    return assessInvoiceRisk(purchase).level;
  });
  expect(levels).toEqual(["rosso", "verde"]);
});

const inLine = (text: string) => `Riga "Consulenza" ${text}`;

// Each row gives the changed fields, the level and the full list of reasons in order; an empty
// list stands for the ordinary message. A due date of 2026-01-31 counts as passed for an issued
// invoice, so the draft row moves it to 2999. A credit note stays red with a relatedInvoiceId too;
// here f1 names no invoice in the state. The last row spreads three faults over two lines, and the
// reasons come line by line.
test.each<[change: Partial<Invoice>, level: string, reasons: string[]]>([
  [{ cycle: "passiva", customerId: "altro" }, "giallo", ["Fornitore non identificato o senza categoria collegata."]],
  [{ customerId: person.id }, "verde", []],
  [{ customerId: imported.id }, "verde", []],
  [{ customerId: "altro" }, "giallo", ["Anagrafica cliente incompleta per invio e recapito FatturaPA."]],
  [
    { sdiState: "non_inviata", state: "emessa" },
    "giallo",
    [
      "Fattura attiva non ancora inviata allo SDI: completa l'invio prima della registrazione contabile definitiva.",
      "Scadenza passata senza consegna/chiusura evidente.",
    ],
  ],
  [{ sdiState: "non_inviata", state: "bozza", dueDate: "2999-01-01" }, "verde", []],
  [{ type: "TD04" }, "rosso", ["Nota di credito: verificare collegamento alla fattura originaria."]],
  [
    { type: "TD04", relatedInvoiceId: "f1" },
    "rosso",
    ["Nota di credito: verificare collegamento alla fattura originaria."],
  ],
  [{ type: "TD20" }, "rosso", ["Autofattura da regolarizzazione: caso potenzialmente complesso."]],
  [{ accountingMovementId: undefined }, "giallo", ["Fattura consegnata ma non ancora registrata in contabilita."]],
  [{ bolloVirtuale: true, bolloAmount: 0 }, "giallo", ["Bollo virtuale indicato senza importo bollo."]],
  [{ lines: [{ ...line, quantity: 0 }] }, "rosso", [inLine("con quantita o prezzo non coerente.")]],
  [{ lines: [{ ...line, vatRate: 8 }] }, "giallo", ["Aliquota IVA 8% da verificare."]],
  [{ lines: [{ ...line, vatNature: "N4" }] }, "giallo", [inLine("con natura IVA su aliquota positiva.")]],
  [
    {
      lines: [
        { ...line, vatRate: 0, vatNature: "N6.3", costCenterCode: "" },
        { ...line, vatRate: 0 },
      ],
    },
    "rosso",
    [
      inLine("senza conto o centro costo/ricavo."),
      inLine("con natura reverse charge: verificare integrazione IVA."),
      inLine("con IVA 0 senza natura IVA."),
    ],
  ],
])("an invoice with %j is %s", (change, level, reasons) => {
  const risk = assessInvoiceRisk({ ...posted, ...change });

  expect(risk.level).toBe(level);
  expect(risk.reasons).toEqual(
    reasons.length > 0 ? reasons : ["Operazione ordinaria, dati coerenti, nessuna anomalia evidente."],
  );
});

test("the company, its margin and other documents count as well", () => {
  appState.companies = [{ ...company, iban: "", codiceSdi: "" }];
  const { companyId } = posted;
  // The company's own margins come to 50 - 80 = -30. Counting the other company's 100 would give
  // 70 and hide the warning.
  const margins = [
    { companyId, margin: 50 },
    { companyId, margin: -80 },
    { companyId: "other", margin: 100 },
  ];
  appState.managementSeries = margins as ManagementSeriesPoint[];
  // The copy with another id is the duplicate. The received invoice has the same number and year
  // but belongs to the other cycle.
  appState.invoices = [posted, { ...posted, id: "doppia" }, { ...posted, id: "ricevuta", cycle: "passiva" }];

  // The list of reasons has to match in length and order, so a further warning would fail here as
  // well.
  expect(assessInvoiceRisk(posted)).toMatchObject({
    level: "rosso",
    reasons: [
      "Canale SDI/PEC aziendale non configurato.",
      "Dati banca aziendale incompleti per incassi/pagamenti.",
      "Possibile fattura duplicata per numero, anno e ciclo.",
      "Margine gestionale negativo: controllare costi/ricavi collegati.",
    ],
  });
});

// The two texts are what blocks sending to the SDI and what blocks posting; undefined means that
// nothing does. They are independent: a queued invoice can't be sent again but can be posted, and
// a received one is never sent yet may be posted.
test.each<[change: Partial<Invoice>, dispatch: string | undefined, posting: string | undefined]>([
  [
    { state: "bozza", sdiState: "non_inviata" },
    "Emetti la fattura prima dell'invio allo SDI.",
    "La fattura e ancora in bozza: emetti e invia prima della registrazione.",
  ],
  [
    { state: "emessa", sdiState: "non_inviata" },
    undefined,
    "Da completare: invia la fattura allo SDI prima della registrazione contabile.",
  ],
  [{ state: "inviata_sdi", sdiState: "in_coda" }, "Invio SDI gia in corso.", undefined],
  [{ state: "consegnata", sdiState: "consegnata" }, "Fattura gia consegnata.", undefined],
  [
    { state: "emessa", sdiState: "scartata" },
    "Correggi la fattura scartata prima di ritrasmetterla.",
    "La fattura e scartata: correggi il documento prima della registrazione.",
  ],
  [{ state: "archiviata", sdiState: "consegnata" }, "Fattura gia consegnata.", "La fattura e archiviata."],
  [
    { cycle: "passiva", state: "xml_generato", sdiState: "consegnata" },
    "Solo le fatture attive possono essere inviate allo SDI.",
    undefined,
  ],
])("what blocks an invoice with %j", (change, dispatch, posting) => {
  // The base invoice is already posted, which would answer for every row. The movement is
  // therefore removed first and put back for the last check.
  const invoice = { ...posted, accountingMovementId: undefined, ...change };
  // With the role, the permission and the module all present, what still blocks must come from the
  // invoice itself.
  signIn({ roleIds: ["role-admin"], permissionCodes: ["sdi:manage"], enabledModules: ["sdi"] });

  expect(sdiSendBlocker(invoice)).toBe(dispatch);
  expect(postingBlocker(invoice)).toBe(posting);
  expect(postingBlocker({ ...invoice, accountingMovementId: "m" })).toBe("Fattura gia registrata in contabilita.");
});

test("an administrator is led on the way that the installation has, others on none", () => {
  const issued: Invoice = { ...posted, state: "emessa", sdiState: "non_inviata" };
  const buttons = () => [renderXmlButton(issued), renderSendSdiButton(issued)].map(({ text }) => text).join("");
  // Takes the label of the first primary button out of the markup, or undefined if there is none.
  // It relies on the class attribute ending in "button primary".
  const main = () => /button primary"[^>]*>([^<]*)/.exec(buttons())?.[1];
  const provider = { providerName: "Canale", mode: "pec", apiKeyStored: false } as const;
  const administrator = { permissionCodes: ["sdi:manage"], enabledModules: ["sdi"] } satisfies Partial<SessionUser>;

  signIn({ ...administrator, roleIds: ["role-admin"] });
  // Three stages of the channel: switched off, it leaves the download alone; enabled without
  // transmitting, it adds the send button but keeps the download as the main one; once it
  // transmits, sending becomes the main action.
  appState.sdiProvider = { ...provider, enabled: false, transmits: false };
  expect([main(), buttons().includes("Invia con SDI")]).toEqual(["Scarica XML", false]);
  appState.sdiProvider = { ...provider, enabled: true, transmits: false };
  expect([main(), buttons().includes("Invia con SDI")]).toEqual(["Scarica XML", true]);
  appState.sdiProvider = { ...provider, enabled: true, transmits: true };
  expect(main()).toBe("Invia con SDI");

  // Permission and module stay the same and only the role changes, so the role alone takes the
  // send button away.
  signIn({ ...administrator, roleIds: ["role-operator"] });
  expect([main(), renderSendSdiButton(issued).text]).toEqual([undefined, ""]);
  expect(sdiSendBlocker(issued)).toContain("solo per amministratore azienda");
  // The file that he takes away sends nothing: he reads who does.
  expect(renderXmlButton(issued).text).toContain("la invia l'amministratore dell'azienda");
  // A draft can't be sent by anybody yet, so the hint about the administrator would be premature.
  expect(renderXmlButton({ ...issued, state: "bozza" }).text).not.toContain("amministratore");
});

test("a passive draft shows why it is not issued; a settled invoice shows that it is closed", () => {
  signIn({ scope: "platform" });
  expect(renderIssueButton({ ...posted, cycle: "passiva", state: "bozza" }).text).toContain("disabled");
  expect(renderIssueButton(posted).text).toBe("");
  // One cent still open is enough to offer the collection, while a total of zero counts as closed.
  expect(renderSettlementButton({ ...posted, totale: 0.01 }).text).toContain("Registra incasso");
  expect(renderSettlementButton({ ...posted, totale: 0 }).text).toContain("partita chiusa");
  const note = { ...posted, type: "TD04" };
  // A credit note tied to an invoice has no settlement of its own; one that stands alone can be
  // refunded.
  expect(renderSettlementButton({ ...note, relatedInvoiceId: "f0" }).text).toBe("");
  expect(renderSettlementButton(note).text).toContain("Registra rimborso");
});

// The second and third columns list the steps that are done and active, in the sequence of
// stepOrder. A refused invoice shows only the sending as done, not the steps before it. State and
// sdiState can each mark a step as active, so xml_generato together with consegnata gives two.
test.each<[change: Partial<Invoice>, done: string, active: string]>([
  [{ state: "bozza", sdiState: "non_inviata" }, "bozza", "bozza"],
  [{ state: "emessa", sdiState: "non_inviata" }, "bozza validata emessa", "emessa"],
  [{ state: "inviata_sdi", sdiState: "in_coda" }, "bozza validata emessa xml_generato inviata_sdi", "inviata_sdi"],
  [{ state: "scartata", sdiState: "scartata" }, "inviata_sdi", "inviata_sdi"],
  [
    { state: "xml_generato", sdiState: "consegnata" },
    "bozza validata emessa xml_generato inviata_sdi consegnata",
    "xml_generato consegnata",
  ],
])("how far an invoice with %j has come", (change, done, active) => {
  const invoice = { ...posted, ...change };
  expect(stepOrder.filter((step) => invoiceStepDone(invoice, step)).join(" ")).toBe(done);
  expect(stepOrder.filter((step) => invoiceStepActive(invoice, step)).join(" ")).toBe(active);
});

test("how the payment of an invoice stands", () => {
  // Splits the total of 122 evenly: two dates give 61 each, three give about 40.67 each.
  const due = (...dueDates: string[]) => ({
    ...posted,
    installments: dueDates.map((dueDate, index) => ({ id: `r${index}`, dueDate, amount: 122 / dueDates.length })),
  });
  // A due date in 2999 keeps the invoice from becoming overdue, whenever the test runs.
  const unpaid = due("2999-01-01");
  const collected = (paid: number) => [{ id: posted.id, companyId: "", paid, credited: 0, installments: {} }];

  expect(invoicePaymentStatus({ ...posted, type: "TD04", relatedInvoiceId: "f0" })).toEqual({
    label: "Stornato / nota di credito",
    tone: "blue",
  });
  expect(invoicePaymentStatus(unpaid).label).toBe("Da incassare");
  expect(invoicePaymentStatus({ ...unpaid, cycle: "passiva" }).label).toBe("Da pagare");
  const late = due("2020-01-01");
  expect(invoicePaymentStatus(late).label).toBe("Scaduto");
  appState.settledInvoices = collected(22);
  // Something paid on an overdue instalment counts for more than its date: 22 of 122 reads as
  // partly collected.
  expect(invoicePaymentStatus(late).label).toBe("Incassato parzialmente");
  appState.settledInvoices = collected(61);
  // The 61 paid cover the first instalment, and the second is not due yet.
  expect(invoicePaymentStatus(due("2020-01-01", "2999-01-01")).label).toBe("Incassato parzialmente");
  // Here 61 covers the first 40.67 and about 20.33 of the second. That one is past its date but
  // has received something, so the invoice is not called overdue.
  expect(invoicePaymentStatus(due("2020-01-01", "2020-02-01", "2999-01-01")).label).toBe("Incassato parzialmente");
  // Now the 61 are used up by the first instalment. The second is past its date with nothing paid
  // on it, which makes the invoice overdue.
  expect(invoicePaymentStatus(due("2019-01-01", "2020-01-01")).label).toBe("Scaduto");
  appState.settledInvoices = collected(122);
  expect(invoicePaymentStatus(posted).label).toBe("Incassato");
  // Credit notes of 61 leave 122 - 61 = 61 to pay. As 122 came in, 61 has to go back.
  appState.settledInvoices = [{ ...collected(122)[0]!, credited: 61 }];
  expect(invoicePaymentStatus(posted).label).toBe("Da rimborsare");
});
