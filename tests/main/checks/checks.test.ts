/*
 * Runs `companyIssues` over test books and compares the severity and title of what it reports.
 * `findingsAfter` applies a change to the data and returns the titles that are new; small helpers
 * build such changes for the `mistakes` table, and one test runs the whole table from the same
 * starting data. The later tests look at single rules near their limits, or build whole books
 * through the services and expect hardly any findings.
 */
import { expect, test, vi } from "vitest";
import { postAccounting } from "../../../main/services/accounting/posting";
import { createCashLedgerDocument } from "../../../main/services/cash/ledger";
import { companyIssues } from "../../../main/services/checks/report";
import { generateVatLiquidation } from "../../../main/services/vat/liquidations";
import { applyChange } from "../../../main/storage/changes";
import { createSeedData } from "../../../main/storage/seed";
import type {
  CashLedgerDocument,
  CollectionKey,
  Company,
  F24Form,
  Invoice,
  InvoiceLine,
  MovementLine,
  Snapshot,
} from "../../../shared/contracts";
import { formatEuro } from "../../../shared/format";
import { invoice, keeping } from "../../support/books";
import { business } from "../../support/business";
import { f24Row } from "../../support/f24";
import { firmOn, partner } from "../../support/firm";

type Change = (draft: Snapshot) => unknown;

const titlesOf = (data: Snapshot, companyId = "alfa") =>
  companyIssues(data, companyId).map(({ severity, title }) => `${severity} ${title}`);

/** What a change makes the checks say beyond what they said before it. */
function findingsAfter(data: Snapshot, change: Change): string[] {
  // Earlier titles are struck off one for one, not as a set: a title that stood once before and
  // stands twice after is reported once. A title that disappears through the change is not
  // reported.
  const before = titlesOf(data);
  return titlesOf(applyChange(data, change).next).filter((title) => {
    const place = before.indexOf(title);
    if (place >= 0) before.splice(place, 1);
    return place < 0;
  });
}

/**
 * Gives each record an id from its place, such as `movements-0`, and the company alfa, unless it
 * brings its own. Nothing else is filled in: the cast to `object[]` lets incomplete records
 * through, so the checks meet missing fields as undefined.
 */
function added<Key extends CollectionKey>(key: Key, ...records: Partial<Snapshot[Key][number]>[]): Change {
  return (draft) => {
    const complete = records.map((record, index) => ({ id: `${key}-${index}`, companyId: "alfa", ...record }));
    (draft[key] as object[]).unshift(...complete);
  };
}

/**
 * Works on the first company of the books, which has to be alfa, because `findingsAfter` reads the
 * findings of alfa.
 */
const company =
  (parts: Partial<Company>): Change =>
  (draft) =>
    Object.assign(draft.companies[0]!, parts);

/** An invoice of nothing, still a draft: wrong is only what a case says. */
const draftInvoice = (parts: Partial<Invoice>, line: Partial<InvoiceLine> = {}): Change =>
  added("invoices", {
    ...invoice({ companyId: "alfa", issueDate: "2026-07-01", state: "bozza", sdiState: "non_inviata" }),
    ...{ imponibile: 0, imposta: 0, totale: 0, xmlHash: "hash" },
    lines: [
      {
        id: "1",
        description: "",
        quantity: 1,
        unitPrice: 0,
        vatRate: 22,
        accountCode: "705.001",
        costCenterCode: "GEN",
        ...line,
      },
    ],
    ...parts,
  });

const line = (debit: number, credit: number, accountCode = "100.001"): MovementLine => ({
  ...{ id: "1", description: "", accountCode, debit, credit },
});
/**
 * Puts the movement straight into the draft, without the posting service, which is how empty or
 * unbalanced ones get in.
 */
const movement = (...lines: MovementLine[]): Change =>
  added("movements", { date: "2026-08-01", description: "Giro", lines });

/**
 * Spread into a document, these fields bring no finding of their own, so a case lists just what
 * its other fields cause.
 */
const harmless = {
  date: "2026-07-01",
  description: "",
  vatRate: 0,
  risk: { level: "verde", message: "", reasons: [] },
} satisfies Partial<CashLedgerDocument>;

/**
 * Findings are listed in full, since one mistake can trip several checks: 100 against 99.99 is
 * unbalanced, blocks the balance sheet and limits the AI. The fractions case shows the tolerance:
 * 0.1 + 0.2 is not exactly 0.3 in floating point and still counts as balanced. An empty list means
 * that the change must cause nothing new.
 */
const mistakes: [what: string, change: Change, findings: string[]][] = [
  // The company
  ["no IBAN", company({ iban: "" }), ["warning Setup azienda incompleto"]],
  ["an unknown VAT account", company({ defaultVatAccount: "999" }), ["critical Setup azienda incompleto"]],
  [
    "a short VAT number",
    company({ partitaIva: "123" }),
    ["critical Partita IVA azienda non valida", "critical Setup azienda incompleto"],
  ],
  ["an accountant without address", company({ accountantEmail: "" }), ["warning Dati professionista incompleti"]],

  [
    "fuel whose VAT an earlier version has deducted whole",
    (draft) => {
      // The rule lets 40% of the VAT on fuel be recovered. The invoice line is then renamed to a
      // fuel while its VAT stays deducted in full, so rule and deduction no longer agree.
      const rule = { id: "r", category: "Carburante", costDeductibilityPercent: 20, vatRecoverabilityPercent: 40 };
      draft.companies[0]!.deductibilityRules = [{ ...rule, active: true }];
      draft.invoices.find(({ cycle, companyId }) => cycle === "passiva" && companyId === "alfa")!
        .lines[0]!.description = "Gasolio";
    },
    ["warning IVA detratta per intero da verificare"],
  ],

  // The journal
  ["a movement without lines", movement(), ["critical Movimento senza righe"]],
  ["fractions that add up", movement(line(0.1, 0), line(0.2, 0), line(0, 0.3)), []],
  [
    "a cent too little",
    movement(line(100, 0), line(0, 99.99)),
    ["critical Bilancio non producibile", "critical Prima nota non quadrata", "warning AI con limiti dati"],
  ],
  [
    "an unknown account and amounts below zero",
    movement(line(-5, 0, "999"), line(0, -5)),
    ["critical Movimenti fuori piano dei conti", "critical Conto non presente", "critical Riga Dare/Avere incoerente"],
  ],
  [
    "a lost posting",
    (draft) =>
      draft.movements.splice(
        draft.movements.findIndex(({ invoiceId }) => invoiceId === "alfa-attiva-7"),
        1,
      ),
    ["critical Collegamento prima nota mancante"],
  ],
  [
    "a posting twice, of another amount",
    (draft) => {
      // The copy has another id but the same `invoiceId`, which makes the posting double. The cent
      // added to the total then parts the invoice both from its movements and from its own taxable
      // amount and VAT, hence three findings.
      const posting = draft.movements.find(({ invoiceId }) => invoiceId === "alfa-attiva-7")!;
      draft.movements.push({ ...posting, id: "again" });
      draft.invoices.find(({ id }) => id === "alfa-attiva-7")!.totale += 0.01;
    },
    [
      "critical Fattura registrata piu volte",
      "critical Movimento non coerente con fattura",
      "critical Totali IVA incoerenti",
    ],
  ],

  // VAT and FatturaPA
  ["an unusual rate", draftInvoice({}, { vatRate: 7.5 }), ["warning Aliquota IVA da verificare"]],
  ["no VAT and no reason", draftInvoice({}, { vatRate: 0 }), ["critical Natura IVA mancante"]],
  ["VAT and a reason for none", draftInvoice({}, { vatNature: "N4" }), ["critical Natura IVA incoerente"]],
  ["a total off by a cent", draftInvoice({ imponibile: 0.01 }), ["critical Totali IVA incoerenti"]],
  ["stamp duty that is not charged", draftInvoice({ bolloAmount: 2 }), []],
  [
    "a credit note for nothing",
    draftInvoice({ type: "TD04", relatedInvoiceId: "beta-attiva-1" }),
    [
      "critical Fattura collegata non trovata",
      "critical Nota senza fattura collegata",
      "critical Fatture complesse in coda",
    ],
  ],
  ["a date that is none", draftInvoice({ dueDate: "2026-7-1" }), ["critical Date documento non valide"]],
  ["nothing sold", draftInvoice({ lines: [] }), ["critical Fattura senza righe", "warning AI con limiti dati"]],
  [
    "an invoice that was never sent",
    draftInvoice({ state: "emessa", xmlHash: undefined }),
    ["warning Fattura emessa non inviata allo SDI", "warning Hash XML assente"],
  ],

  // PEC
  ["a mailbox that was never read", added("pecMailboxSettings", { enabled: true }), ["warning PEC mai sincronizzata"]],
  [
    "a mailbox out of reach",
    added("pecMailboxSettings", { enabled: false, lastTestStatus: "failure" }),
    ["critical Connessione PEC non riuscita"],
  ],
  [
    "a rejection of nobody knows what",
    added("pecMessages", { receiptType: "scarto" }),
    ["critical PEC con messaggi critici", "warning Ricevute PEC non collegate"],
  ],

  // What waits for the firm
  [
    "a rejected document, overdue",
    added("studioDocumentRequests", { status: "respinta", dueDate: "2026-07-15" }),
    ["warning Richieste documenti scadute"],
  ],
  [
    "a document without its file",
    added("studioDocumentRequests", { status: "caricata", dueDate: "2026-07-16" }),
    ["warning Documenti cliente da verificare", "warning Richieste senza file archiviato"],
  ],
  [
    "an F24 paid without receipt or movement",
    added("cashLedgerDocuments", { ...harmless, type: "f24", paymentStatus: "pagato" }),
    [
      "critical F24 senza quietanza/allegato",
      "warning Allegati prima nota incompleti",
      "warning Pagamenti non riconciliati in prima nota",
    ],
  ],
  [
    "contributions paid with a VAT credit that isn't there",
    added("cashLedgerDocuments", { ...harmless, type: "f24", paymentStatus: "pagato", total: 50, vatCredit: 50 }),
    [
      "critical F24 senza quietanza/allegato",
      "warning Allegati prima nota incompleti",
      "warning Credito IVA compensato oltre il disponibile",
      "warning Pagamenti non riconciliati in prima nota",
    ],
  ],
  [
    "a receipt as data alone",
    added("cashLedgerDocuments", { ...harmless, type: "f24", attachmentDataUrl: "data:application/pdf;base64," }),
    [],
  ],
  [
    "a closing on hold",
    added("studioClosureTasks", { status: "bloccata" }, { status: "da_fare" }),
    ["critical Checklist chiusura bloccata"],
  ],
  [
    "a closing not done",
    added("studioClosureTasks", { status: "in_corso" }, { status: "completata" }),
    ["warning Checklist chiusura non completata"],
  ],
  [
    "a closing whose day is to come",
    added(
      "studioClosureTasks",
      { status: "bloccata", dueDate: "2026-08-20" },
      { status: "da_fare", dueDate: "2026-08-20" },
    ),
    ["warning Checklist chiusura non completata"],
  ],

  // Management
  [
    "a cost below zero, on no account",
    added("costRevenueItems", { date: "2026-07-01", type: "costo", category: " ", amount: -50 }),
    ["critical Importo gestionale negativo", "warning Voce gestionale incompleta"],
  ],
  [
    "no costs",
    (draft) => {
      // The received invoices go together with their movements. A movement without an `invoiceId`
      // stays, because undefined negated is true.
      draft.invoices = draft.invoices.filter(({ cycle }) => cycle === "attiva");
      draft.movements = draft.movements.filter(({ invoiceId }) => !invoiceId?.includes("passiva"));
    },
    ["warning Costi non caricati"],
  ],
];

test("each mistake is found, and nothing else", () => {
  // One starting point serves all cases, so `applyChange` has to leave `start` as it was and
  // return the changed data in `next`; otherwise a mistake would carry over into the next case.
  const start = firmOn("2026-07-16");
  for (const [what, change, findings] of mistakes) {
    // Both lists are sorted, so the order of the checks does not matter, but a finding reported
    // twice has to be listed twice. `toSorted` leaves the table itself unchanged.
    expect(findingsAfter(start, change).sort(), what).toEqual(findings.toSorted());
  }
});

test("a report on the present month is enough, whatever is entered ahead", () => {
  const asksForReport = (...changes: Change[]) =>
    titlesOf(
      applyChange(firmOn("2026-07-16"), (draft) => {
        for (const change of changes) change(draft);
      }).next,
    ).includes("warning Report cliente non generato");
  // A document dated September must not push the wanted month ahead: in July a report on July is
  // enough, and one on June is not.
  const rent = added("cashLedgerDocuments", { ...harmless, date: "2026-09-01" });
  expect(asksForReport(rent, added("studioClientReports", { period: "2026-06" }))).toBe(true);
  expect(asksForReport(rent, added("studioClientReports", { period: "2026-07" }))).toBe(false);
});

test("books that the application keeps are in order, whatever is in them", () => {
  vi.useFakeTimers({ toFake: ["Date"], now: new Date("2026-12-30T09:00:00.000Z") });
  const { customers, invoices, cashDocuments } = business(7);
  const archive = keeping({ ...createSeedData(), customers, invoices });
  const scope = { ...partner, companyIds: ["company-initial"] };
  // The liquidations come last, so that the invoices are posted and the documents entered by the
  // time the VAT of a period is worked out.
  for (const { id: invoiceId } of invoices) archive.change(postAccounting, { invoiceId }, scope);
  for (const document of cashDocuments) archive.change(createCashLedgerDocument, document, scope);
  for (const period of ["2026-02", "2026-05"]) archive.change(generateVatLiquidation, { period }, scope);
  // Findings of other domains are left aside. The set below reduces a title that comes back, as it
  // may for a second period, to one, in the order of first appearance.
  const inBooks = companyIssues(archive.data, "company-initial").filter(({ domain }) =>
    ["contabilita", "iva", "bilancio"].includes(domain),
  );
  // Nobody has paid the VAT yet.
  expect([...new Set(inBooks.map(({ title }) => title))]).toEqual([
    "Chiusura bilancio non salvata: 2026",
    "F24 IVA non collegato",
  ]);
});

test("a collection is right up to what its invoice charged, whatever a note credits of it later", () => {
  // Adds a credit note of 220 on `alfa-attiva-7` and a collection of `amount` for the same
  // invoice, then tells whether the collection is reported as too high.
  const settled = (amount: number, sdiState: Invoice["sdiState"]) =>
    findingsAfter(firmOn("2026-07-16"), (draft) => {
      const credited = { totale: 220, amountDue: 220 };
      draftInvoice({ type: "TD04", relatedInvoiceId: "alfa-attiva-7", ...credited, state: "inviata_sdi", sdiState })(
        draft,
      );
      // The collection of another invoice serves as the pattern, which keeps its cause and
      // remaining fields; id, invoice and lines are replaced.
      draft.movements.unshift({
        ...draft.movements.find(
          ({ invoiceId, cause }) => invoiceId === "alfa-attiva-1" && cause === "INCASSO_FATTURA",
        )!,
        id: "collection",
        invoiceId: "alfa-attiva-7",
        lines: [line(amount, 0), line(0, amount)],
      });
    }).includes("critical Incasso o pagamento superiore al residuo");
  // The invoice charged 1220. If the note lowered the limit to 1220 - 220 = 1000, this collection
  // would be reported.
  expect(settled(1220, "consegnata")).toBe(false);
  // The cent too much that a settlement is allowed.
  expect(settled(1220.01, "consegnata")).toBe(false);
  expect(settled(1220.02, "consegnata")).toBe(true);
});

test("the VAT of a period asks for its F24 until one is prepared for what is left", () => {
  // Works out the VAT of May 2026, adds F24 forms whose rows name `period`, and returns the part
  // of the finding that states the debt, or undefined when no F24 is asked for. The split relies
  // on the words ` con debito ` in the detail.
  const unpaid = (companyId: string, period: string, ...forms: Partial<F24Form>[]) => {
    const archive = keeping(firmOn("2026-08-20"));
    archive.change(generateVatLiquidation, { companyId, period: "2026-05" }, partner);
    const rows = forms.map(({ total = 0 }) => [f24Row(`iva ${period}`, total)]);
    const f24 = { ...harmless, companyId, type: "f24" } as const;
    archive.change(
      added("cashLedgerDocuments", ...forms.map((form, place) => ({ ...f24, ...form, rows: rows[place] }))),
      undefined,
    );
    const issue = companyIssues(archive.data, companyId).find(({ title }) => title === "F24 IVA non collegato");
    return issue?.detail.split(" con debito ")[1];
  };
  const paid = { total: 100, paymentStatus: "pagato" } as const;
  const prepared = { total: 32, paymentStatus: "non_pagato" } as const;
  // alfa owes 132. A payment of 100 leaves 32, and a second form for 32 ends the request though it
  // is not paid yet. Forms for April do not count towards May here, so the full 132 stays open.
  expect(unpaid("alfa", "2026-05")).toContain(formatEuro(132));
  expect(unpaid("alfa", "2026-05", paid)).toContain(formatEuro(32));
  expect(unpaid("alfa", "2026-05", paid, prepared)).toBeUndefined();
  expect(unpaid("alfa", "2026-05", { ...paid, total: 132 })).toBeUndefined();
  expect(unpaid("alfa", "2026-04", paid, prepared)).toContain(formatEuro(132));
  // Any month of a quarter names it.
  expect(unpaid("beta", "2026-04", { ...paid, total: 400 })).toBeUndefined();
});
