/*
 * Enters cash documents into test books and compares what they leave there: the journal movement,
 * the management item, the risk and the controls, or the message of a refusal. `enter` lays a few
 * fields over the paid `receipt`, runs `createCashLedgerDocument` and hands back the document with
 * the first movement and item; `entries` turns that movement into short strings for the tables of
 * cases. Tests that go on to pay, complete or reverse send further changes through the same
 * `ledger` and read `ledger.data` again afterwards.
 */
import { expect, onTestFinished, test, vi } from "vitest";
import { accountLedger } from "../../../main/services/accounting/ledger-export";
import { reverseCashDocument } from "../../../main/services/accounting/reversals";
import { completeF24 } from "../../../main/services/cash/f24";
import { createCashLedgerDocument, listCashLedgerDocuments } from "../../../main/services/cash/ledger";
import { payCashDocument } from "../../../main/services/cash/payments";
import type { CashLedgerPayload, Company, F24Form, F24Payload } from "../../../shared/contracts";
import { groupBy } from "../../../shared/lists";
import { sumMoney } from "../../../shared/money";
import { costToJudge } from "../../../shared/risk";
import { accountant, books, invoice, keeping } from "../../support/books";
import { f24Row } from "../../support/f24";

/**
 * A paid purchase of 100 plus 22% VAT, 122 in all, which is accepted as it stands, so that a case
 * names just what it changes. The recoverability of 100 has to be written out, because a receipt
 * without it gets its whole VAT as cost.
 */
const receipt: CashLedgerPayload = {
  date: "2026-03-05",
  type: "scontrino",
  direction: "uscita",
  subjectName: " Cartoleria Neri ",
  category: "Cancelleria",
  description: "Carta",
  amount: 100,
  vatRate: 22,
  paymentStatus: "pagato",
  accountCode: "610.001",
  deductible: "si",
  vatRecoverabilityPercent: 100,
};
/**
 * An open payment needs a due date. This one lies far ahead, so that a missed deadline adds no
 * finding to cases about something else.
 */
const unpaid = { paymentStatus: "non_pagato", dueDate: "2099-12-31" } as const;

/**
 * `parts` is spread last, so a key given as undefined takes the value of `receipt` away; the cases
 * with `vatRecoverabilityPercent: undefined` depend on that. The default `books()` is evaluated at
 * each call, which keeps the cases apart. Movement and item are undefined where the document makes
 * none.
 */
const enter = (parts: Partial<CashLedgerPayload>, archive = books()) => {
  const ledger = keeping(archive);
  const document = ledger.change(createCashLedgerDocument, { ...receipt, ...parts });
  return { ledger, document, movement: ledger.data.movements[0], item: ledger.data.costRevenueItems[0] };
};

/**
 * A debit is written as a positive number and a credit as a negative one: debit 0 and credit 122
 * give `100.001 -122`. The amounts of a balanced movement therefore add up to zero.
 */
const entries = ({ movement }: ReturnType<typeof enter>) =>
  movement!.lines.map(({ accountCode, debit, credit }) => `${accountCode} ${debit || -credit}`);

test("the movement of a document follows its direction, payment and special cases", () => {
  // Withholding is 20% of the amount before VAT: the second case owes the supplier 1000 + 220 -
  // 200 = 1020. With reverse charge the supplier gets no VAT, so 110 stands on 260.002 and, with
  // the other sign, on 260.001, and the bank pays 500 - 100 = 400. At 40% recoverability 22 x 0.4
  // = 8.8 is recovered and the other 13.2 joins the cost, which gives 113.2. The lists are
  // compared in order too.
  const cases: [Partial<CashLedgerPayload>, string[]][] = [
    [{}, ["610.001 100", "260.002 22", "100.001 -122"]],
    [{ ...unpaid, amount: 1000, withholding: true }, ["610.001 1000", "260.002 220", "260.010 -200", "220.001 -1020"]],
    [
      { amount: 500, reverseCharge: true, withholding: true },
      ["610.001 500", "260.002 110", "260.001 -110", "260.010 -100", "100.001 -400"],
    ],
    [{ asset: true, splitPayment: true }, ["150.001 100", "260.002 22", "100.001 -122"]],
    [{ asset: true, accountCode: " 120.010" }, ["120.010 100", "260.002 22", "100.001 -122"]],
    [{ direction: "entrata", vatRate: 10, accountCode: "705.002" }, ["100.001 110", "705.002 -100", "260.001 -10"]],
    [
      {
        direction: "entrata",
        amount: 1000,
        accountCode: "705.002",
        splitPayment: true,
        withholding: true,
        asset: true,
      },
      ["100.001 800", "120.010 200", "260.004 220", "705.002 -1000", "260.001 -220"],
    ],
    [
      { ...unpaid, direction: "entrata", accountCode: "705.002", reverseCharge: true },
      ["120.001 122", "705.002 -100", "260.001 -22"],
    ],
    // Contributions that are paid with VAT credit take it off the VAT accounts, and so much less off the bank.
    [
      { type: "f24", vatRate: 0, rows: [f24Row("inps-02 2026", 100)], vatCredit: 80 },
      ["270.001 100", "260.001 -80", "100.001 -20"],
    ],
    // What the State gives back comes into the bank.
    [
      { type: "f24", direction: "entrata", vatRate: 0, rows: [f24Row("iva 2026-02", 100)] },
      ["100.001 100", "260.001 -100"],
    ],
    [{ type: "f24", vatRate: 0, accountCode: "270.001" }, ["270.001 100", "100.001 -100"]],
    [{ type: "f24", accountCode: "270.001" }, ["270.001 122", "100.001 -122"]],
    // What is not recovered of the VAT is cost: all of it on receipts, unless somebody says otherwise.
    [{ vatRecoverabilityPercent: undefined }, ["610.001 122", "100.001 -122"]],
    [{ type: "altro", vatRecoverabilityPercent: undefined }, ["610.001 100", "260.002 22", "100.001 -122"]],
    // VAT that the buyer owes himself comes back, whatever paper the supplier sent.
    [
      {
        type: "ricevuta",
        amount: 500,
        foreignDocument: true,
        reverseCharge: true,
        vatRecoverabilityPercent: undefined,
      },
      ["610.001 500", "260.002 110", "260.001 -110", "100.001 -500"],
    ],
    [{ vatRecoverabilityPercent: 40 }, ["610.001 113.2", "260.002 8.8", "100.001 -122"]],
    [{ reverseCharge: true, vatRecoverabilityPercent: 0 }, ["610.001 122", "260.001 -22", "100.001 -100"]],
  ];
  for (const [parts, lines] of cases) expect(entries(enter(parts))).toEqual(lines);

  // A company's own accounts replace the usual 260.001, 120.001 and 220.001. VAT on a purchase is
  // not touched by `defaultVatAccount` and stays on 260.002. Both documents are unpaid, since a
  // paid one goes against the bank and would not reach the customer or supplier account.
  const own = { defaultVatAccount: "260.003", defaultCustomerAccount: "120.010", defaultSupplierAccount: "260.010" };
  const archive = books({ companies: [{ id: "alfa", ...own } as Company] });
  const sale = { ...unpaid, direction: "entrata", accountCode: "705.002" } as const;
  expect(entries(enter(sale, archive))).toEqual(["120.010 122", "705.002 -100", "260.003 -22"]);
  expect(entries(enter(unpaid, archive))).toEqual(["610.001 100", "260.002 22", "260.010 -122"]);
});

// The base purchase costs 122 here although `receipt` says that its VAT is recovered in full: the
// regime outweighs that field. With `foreignDocument` the supplier gets 100, and the other 22
// stands as a debt on 260.003.
test("under the flat rate VAT belongs to the price, and only a supplier's that the company owes itself is to be paid", () => {
  const flatRate = books({ companies: [{ id: "alfa", accountingRegime: "forfettario" }] });
  const cases: [Partial<CashLedgerPayload>, string[]][] = [
    [{}, ["610.001 122", "100.001 -122"]],
    [{ foreignDocument: true }, ["610.001 122", "260.003 -22", "100.001 -100"]],
    [{ direction: "entrata", accountCode: "705.002", vatRate: 0, vatNature: "N2.2" }, ["100.001 100", "705.002 -100"]],
  ];
  for (const [parts, lines] of cases) expect(entries(enter(parts, flatRate))).toEqual(lines);
  // The sale inherits the 22% of `receipt`, which is enough for the refusal. The accepted sale
  // above sets rate 0, and with it the nature that rate 0 requires.
  expect(() => enter({ direction: "entrata" }, flatRate)).toThrow("In regime forfettario un incasso non ha IVA");
});

test("a document leaves its movement and its item, as far as its type has them", () => {
  // `deductible: "no"` outweighs the 80 beside it, so the stored percentage is 0. The management
  // item does not follow deductibility: its 113.2 is 100 plus the 60% of 22 that is not recovered.
  const { document, movement, item, ledger } = enter({
    ...{ deductible: "no", costDeductibilityPercent: 80, vatRecoverabilityPercent: 40 },
  });
  expect(document).toMatchObject({
    subjectName: "Cartoleria Neri",
    total: 122,
    costDeductibilityPercent: 0,
    movementId: movement!.id,
    managementItemId: item!.id,
  });
  expect(movement).toMatchObject({
    cause: "PRIMA_NOTA_CASSA_SCONTRINO",
    description: "scontrino - Cartoleria Neri - Carta",
    origin: "spesa",
    status: "validata",
    validatedByName: "Anna Bianchi",
  });
  expect(item).toMatchObject({
    type: "costo",
    amount: 113.2,
    accountCode: "610.001",
    description: "scontrino - Carta",
  });
  expect(ledger.data.managementSeries).toMatchObject([{ month: "Mar", directCosts: 113.2 }]);
  expect(listCashLedgerDocuments(ledger.data, accountant, { companyId: "beta" })).toEqual([]);

  // An F24 is posted when it is paid; until then it has a document and no movement. Without rows,
  // its whole amount becomes a single row with the tax `da-indicare`.
  const f24 = { type: "f24" as const, vatRate: 0, f24Protocol: " 42 ", rows: [f24Row("altro", 100)] };
  expect(enter({ ...f24, ...unpaid })).toMatchObject({ document: { f24Protocol: "42" }, movement: undefined });
  expect(enter(f24)).toMatchObject({ movement: { origin: "f24" }, item: undefined });
  expect(enter({ ...f24, rows: undefined, costCenterCode: "SEDE" })).toMatchObject({
    document: { rows: [{ tax: "da-indicare", amount: 100 }] },
    movement: { lines: [{ costCenterCode: "SEDE" }, { accountCode: "100.001" }] },
  });
  // A bank statement makes neither record, and account 999.999 passes here, though a receipt with
  // the same account is refused.
  expect(enter({ type: "estratto_conto", accountCode: "999.999" })).toMatchObject({
    movement: undefined,
    item: undefined,
  });
  expect(enter({ f24Protocol: "42" }).document).not.toHaveProperty("f24Protocol");
});

test("money that comes in or goes out is a revenue or a cost only where something was sold or bought", () => {
  // The direction decides between `costo` and `ricavo`, and the account decides whether there is
  // an item at all. An asset, marked by `asset` or by account 150.230, still gives a cost item,
  // but with amount 0.
  const cases: [Partial<CashLedgerPayload>, ["costo" | "ricavo", number] | undefined][] = [
    [{}, ["costo", 100]],
    [{ direction: "entrata", accountCode: "700.001" }, ["ricavo", 100]],
    // An insurance that gives back a part of its premium.
    [{ direction: "entrata", accountCode: "630.001" }, ["ricavo", 100]],
    [{ asset: true }, ["costo", 0]],
    [{ accountCode: "150.230" }, ["costo", 0]],
    [{ direction: "entrata", accountCode: "300.010" }, undefined],
    [{ direction: "entrata", accountCode: "120.001" }, undefined],
    [{ accountCode: "220.001" }, undefined],
    // An old debt to a supplier abroad, and VAT of an earlier year.
    [{ accountCode: "220.002" }, undefined],
    [{ accountCode: "260.001" }, undefined],
    [{ accountCode: "260.003" }, undefined],
    [{ accountCode: "270.001" }, ["costo", 100]],
    // Wages: the journal may have them as a cost before, management control has them from here alone.
    [{ accountCode: "280.001" }, ["costo", 100]],
  ];
  for (const [parts, expected] of cases) {
    const { item } = enter({ type: "altro", vatRate: 0, vatNature: "N2.2", ...parts });
    expect(item && [item.type, item.amount]).toEqual(expected);
  }
});

test("what a customer owes for a receipt stands in his own ledger until he pays", async () => {
  const sale = { direction: "entrata", accountCode: "705.002", subjectType: "cliente", subjectId: "rossi" } as const;
  const { ledger, document } = enter({ ...unpaid, ...sale });
  // Reads `ledger.data` at the time of the call, so that the second call sees the payment: 122
  // less 100 leaves 22.
  const owed = async () => {
    const selection = { accountCode: "120.001", partyId: "rossi" };
    return (await accountLedger(ledger.data, "alfa", selection)).current.balance;
  };
  expect(await owed()).toBe(122);
  ledger.change(payCashDocument, { documentId: document.id, date: "2026-03-06", amount: 100 });
  expect(await owed()).toBe(22);
});

test("a document is refused at the first rule it breaks", () => {
  // Several cases lie just past a limit: 30 February has the right form but is no day, 5,242,881
  // is one byte above 5 x 1024 x 1024, and 0.004 is above zero but less than half a cent. The
  // dates of 4 March are one day before the document. The texts are parts of the messages, as
  // `toThrow` looks for a substring.
  const cases: [string, Partial<CashLedgerPayload>][] = [
    ["Data documento obbligatoria", { date: "" }],
    ["Data documento non valida", { date: "2026-02-30" }],
    ["soggetto obbligatorio", { subjectName: " " }],
    ["Categoria", { category: "" }],
    ["Descrizione", { description: "" }],
    ["importo positivo", { amount: 0.004 }],
    ["Aliquota IVA non valida", { vatRate: 101 }],
    ["Con IVA 0 indica la natura", { vatRate: 0 }],
    ["solo con aliquota 0", { vatNature: "N2.2" }],
    ["Conto contabile", { accountCode: " " }],
    ["anagrafica filtrata", { subjectType: "cliente" }],
    ["di deducibilita del costo", { costDeductibilityPercent: 100.01 }],
    ["di detraibilita IVA", { vatRecoverabilityPercent: -1 }],
    ["serve una scadenza", { paymentStatus: "parziale" }],
    ["Scadenza non valida", { dueDate: "31/12/2026" }],
    ["La scadenza non puo precedere", { dueDate: "2026-03-04" }],
    ["Data pagamento non valida", { paidAt: "oggi" }],
    ["La data di pagamento non puo precedere", { paidAt: "2026-03-04" }],
    ["data futura", { paidAt: "2062-03-10" }],
    ["limite 5 MB", { attachmentSize: 5_242_881 }],
    ["piano dei conti: 999.999", { accountCode: "999.999" }],
  ];
  for (const [message, parts] of cases) expect(() => enter(parts), message).toThrow(message);
});

test("a counterparty is chosen as what it is, by its record or by its invoices", () => {
  // `rossi` exists in the books but is not classified as a supplier, while `verdi` is not found,
  // so the two get different messages. A received invoice then lets the same `rossi` pass.
  const supplier = { subjectType: "fornitore", subjectId: "rossi" } as const;
  expect(() => enter(supplier)).toThrow("non e classificata come fornitore");
  expect(() => enter({ ...supplier, subjectId: "verdi" })).toThrow("Seleziona un fornitore presente");
  const received = books({ invoices: [invoice({ cycle: "passiva" })] });
  expect(enter(supplier, received).document.subjectId).toBe("rossi");
  expect(enter({ subjectType: "altro", subjectId: "rossi" }).document.subjectId).toBeUndefined();
});

test("the traffic light and the controls name what a professional has to check", () => {
  const ordinary = enter({});
  expect(ordinary.document).toMatchObject({ professionalControls: [], risk: { level: "verde" } });
  expect(ordinary.document.risk.reasons).toEqual(["Operazione ordinaria, dati coerenti, nessuna anomalia evidente."]);

  // The number is how many reasons the risk gives. A green document still has one, the sentence
  // about an ordinary operation, so with a count of 1 it is the level that tells whether something
  // was found.
  const levels: [string, Partial<CashLedgerPayload>, number][] = [
    ["giallo", { vatRate: 6 }, 1],
    // A tax waits to be confirmed, paid or not, and money that left the bank for its document.
    ["giallo", { type: "f24", vatRate: 0, rows: [f24Row("altro", 100)], deductible: "no", ...unpaid }, 1],
    ["giallo", { type: "f24", vatRate: 0, rows: [f24Row("altro", 100)], deductible: "da_verificare" }, 1],
    ["giallo", { type: "estratto_conto", vatRate: 0, deductible: "da_verificare" }, 1],
    ["verde", { type: "estratto_conto", direction: "entrata", vatRate: 0, deductible: "da_verificare" }, 1],
    ["giallo", { deductible: "da_verificare" }, 1],
    ["rosso", { splitPayment: true, paymentStatus: "non_pagato", dueDate: "2026-03-06" }, 2],
  ];
  for (const [level, parts, reasons] of levels) {
    const { risk } = enter(parts).document;
    expect([risk.level, risk.reasons.length], level).toEqual([level, reasons]);
  }

  const { document } = enter({
    amount: 1000,
    reverseCharge: true,
    splitPayment: true,
    withholding: true,
    asset: true,
    foreignDocument: true,
  });
  expect(document.professionalControls!.map(({ id, severity }) => `${id} ${severity}`)).toEqual([
    "fiscal-case-reverse_charge critical",
    "fiscal-case-split_payment critical",
    "fiscal-case-withholding critical",
    "fiscal-case-asset warning",
    "fiscal-case-foreign_document critical",
  ]);
  // The third control is the withholding, 20% of 1000. The Italian currency format puts a no-break
  // space before the euro sign, so an ordinary space would not match.
  expect(document.professionalControls![2]!.detail).toContain("200,00\u00a0€");

  // Enters the receipt in books that already hold it. The name differs in capitals and outer
  // spaces and still counts as the same, while two cents more on the amount make it another
  // document.
  const again = (parts: Partial<CashLedgerPayload>) =>
    enter({ subjectName: "CARTOLERIA neri", ...parts }, ordinary.ledger.data).document.risk.reasons;
  expect(again({})).toEqual(["Possibile documento duplicato."]);
  expect(again({ amount: 100.02 })).not.toContain("Possibile documento duplicato.");
});

test("a tax that gets its name after the payment moves to its own account, also when the form is taken back", () => {
  // No rows are given, so the whole 600 stands on 260.001 until the form is completed.
  const { ledger, document } = enter({ type: "f24", vatRate: 0, accountCode: "260.001", amount: 600 });
  // Sums debit less credit per account over the whole journal and drops the accounts that come to
  // exactly 0, so an empty object means that all postings cancel out.
  const balances = () => {
    const lines = ledger.data.movements.flatMap((movement) => movement.lines);
    const accounts = groupBy(lines, ({ accountCode }) => accountCode);
    const sums = [...accounts].map(([account, own]) => [account, sumMoney(own, ({ debit, credit }) => debit - credit)]);
    return Object.fromEntries(sums.filter(([, sum]) => sum !== 0));
  };
  // The rows split the same 600 into 550 and 50, so the bank stays at -600 and 50 moves from
  // 260.001 to 260.020.
  const rows = [f24Row("iva 2026-02", 550), f24Row("secondo-acconto 2025", 50, { accountCode: "260.020" })];
  const complete = () => ledger.change(completeF24, { ...(document as F24Form), rows, documentId: document.id });
  expect(balances()).toEqual({ "260.001": 600, "100.001": -600 });
  complete();
  expect(balances()).toEqual({ "260.001": 550, "260.020": 50, "100.001": -600 });
  complete();
  expect(ledger.data.movements).toHaveLength(3);
  // The reversal has to take back the move between the tax accounts along with the payment, or
  // those accounts would keep a balance.
  ledger.change(reverseCashDocument, { documentId: document.id });
  expect(balances()).toEqual({});
});

test("a prepared F24 is completed where it stands, and what the journal holds of it changes no more", () => {
  const withheld = f24Row("ritenute 2026-04", 200, { accountCode: "260.010" });
  // The rows decide the total: 506.91 + 200 + 50 = 756.91, whatever the 100 that `receipt` brings
  // along.
  const { ledger, document } = enter({
    ...{ type: "f24", vatRate: 0, description: "IVA e ritenute" },
    rows: [f24Row("iva 2026-02", 506.91, { surcharge: 6.91 }), withheld, f24Row("altro", 50)],
    ...{ ...unpaid, attachmentName: "modello.pdf" },
  });
  expect(ledger.data.movements).toEqual([]);
  // Sends the whole form each time: the fields as first entered with `parts` over them, not the
  // state after the last completion. A case therefore has to repeat `paid`, or it would send the
  // form as unpaid.
  const complete = (parts: Partial<CashLedgerPayload>) =>
    ledger.change(completeF24, { ...document, ...parts, documentId: document.id } as F24Payload & {
      documentId: string;
    });
  const paid = { paymentStatus: "pagato", paidAt: "2026-04-20", f24Protocol: "T-1" } as const;
  const kept = { id: document.id, attachmentName: "modello.pdf", risk: { level: "giallo" } };
  expect(document.risk.level).toBe("giallo");
  expect(complete({ ...paid, attachmentName: "" })).toMatchObject(kept);
  expect(ledger.data.cashLedgerDocuments).toHaveLength(1);
  // The money moved on the day of the payment, and penalty and interest are no VAT.
  const [movement] = ledger.data.movements;
  expect(movement).toMatchObject({ date: "2026-04-20", origin: "f24" });
  expect(movement!.lines.map(({ accountCode, debit, credit }) => [accountCode, debit - credit])).toEqual([
    ["260.001", 500],
    ["260.010", 200],
    ["270.001", 50],
    ["680.001", 6.91],
    ["100.001", -756.91],
  ]);

  const proof = { f24DocumentType: "quietanza_addebito", f24PaymentOutcome: "positivo" } as const;
  // What was entered as another tax may still be named.
  const [vat, , other] = (document as F24Form).rows!;
  // The renamed row keeps its amount of 50, so the journal needs no new line and still has one
  // movement.
  const named = [vat!, withheld, { ...other!, tax: "inps-05", period: "2026" }];
  expect(complete({ ...paid, ...proof, rows: named })).toMatchObject({ ...proof, rows: named });
  expect(ledger.data.movements).toHaveLength(1);
  // Once the payment is in the journal, a change to what was posted is refused: another amount,
  // day or VAT period, a surcharge left out, or a return to unpaid. Other cases fail on the form
  // itself, such as a surcharge of 600 above its row's 506.91 or a VAT credit of 800 above the
  // total of 756.91.
  const refused: [Partial<CashLedgerPayload>, reason: string][] = [
    [{ ...paid, rows: [vat!, withheld, f24Row("inps-05 2026", 60)] }, "gia in prima nota"],
    [{ ...paid, paidAt: "2026-04-21" }, "gia in prima nota"],
    [{ ...paid, rows: [f24Row("iva 2026-02", 506.91), ...named.slice(1)] }, "gia in prima nota"],
    [{ ...paid, rows: [{ ...vat!, period: "2026-03" }, ...named.slice(1)] }, "gia in prima nota"],
    [unpaid, "gia in prima nota"],
    [{ ...paid, rows: [{ ...vat!, surcharge: 600 }] }, "non possono superare l'importo"],
    [{ ...paid, rows: [{ ...vat!, period: "marzo" }] }, "Periodo IVA non valido"],
    [{ ...paid, rows: [] }, "gia in prima nota"],
    [{ ...paid, rows: named, vatCredit: 800 }, "non puo superare l'importo"],
    [{ ...paid, type: "altro", vatNature: "N2.2" }, "Solo un F24 gia preparato"],
  ];
  // `toBe` compares the object itself, so it shows that none of the refused changes was stored.
  const before = ledger.data;
  for (const [parts, reason] of refused) expect(() => complete(parts), JSON.stringify(parts)).toThrow(reason);
  expect(ledger.data).toBe(before);
});

test("a document is judged by what there is today", () => {
  // Faking is limited to `Date`, so timers keep running. `onTestFinished` puts the clock back even
  // when an assertion fails.
  vi.useFakeTimers({ now: new Date("2026-11-09T09:00:00Z"), toFake: ["Date"] });
  onTestFinished(() => void vi.useRealTimers());
  const ledger = keeping(books());
  const remarks = () =>
    listCashLedgerDocuments(ledger.data, accountant, {}).map(({ risk }) =>
      risk.reasons.filter((reason) => /duplicato|superata/.test(reason)),
    );
  const lunch = { ...receipt, ...unpaid, dueDate: "2026-11-12", description: "Pranzo" };
  const [first] = [ledger.change(createCashLedgerDocument, lunch), ledger.change(createCashLedgerDocument, lunch)];
  // The earlier lunch gets the remark too, though it had no twin when it was entered: the risk is
  // judged when the list is read.
  expect(remarks()).toEqual([["Possibile documento duplicato."], ["Possibile documento duplicato."]]);
  ledger.change(reverseCashDocument, { documentId: first.id });
  expect(remarks()[0]).toEqual([]);
  const before = listCashLedgerDocuments(ledger.data, accountant, {});
  // With the same data on the same day the very same array comes back. A new day must still lead
  // to a new judgement: by the 17th the due date of the 12th has passed, with no change to the
  // data.
  expect(listCashLedgerDocuments(ledger.data, accountant, {})).toBe(before);
  vi.setSystemTime(new Date("2026-11-17T09:00:00Z"));
  expect(remarks()[0]).toEqual(["Scadenza non pagata o superata."]);
});

test("money that left the bank is to be judged until it has its place in the journal", () => {
  const statement = { type: "estratto_conto", accountCode: "100.001", vatRate: 0, paidAt: "2026-03-05" } as const;
  const { ledger } = enter(statement);
  // Judges a copy of the data in which the documents carry the given movement id, or none;
  // `ledger` itself stays as it was.
  const reasonsOf = (movementId?: string) => {
    const cashLedgerDocuments = ledger.data.cashLedgerDocuments.map((one) => ({ ...one, movementId }));
    return listCashLedgerDocuments({ ...ledger.data, cashLedgerDocuments }, accountant, {})[0]!.risk.reasons;
  };
  expect(reasonsOf()).toContain(costToJudge);
  expect(reasonsOf("m1")).not.toContain(costToJudge);
});
