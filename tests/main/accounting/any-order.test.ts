/*
 * Walks through random bookkeeping requests and checks that independent computations of the same
 * books agree. For each seed a fresh application gets requests chosen from its current data.
 * Refused ones must leave that data alone, and accepted ones are regularly followed by a
 * comparison of journal, open items and VAT. At the end the movements are reversed round by round
 * until each account stands at zero. The seed fixes the dice, and the history of accepted requests
 * is the message of a failed comparison.
 */
import { expect, test, vi } from "vitest";
import { Random } from "../../../bench/random";
import { postAccounting } from "../../../main/services/accounting/posting";
import { invoiceResidual } from "../../../main/services/accounting/settlement";
import { onlyCompany } from "../../../main/services/common/company-scope";
import { companyVatPeriods } from "../../../main/services/taxes/periods";
import { computeVatRegisters } from "../../../main/services/vat/registers";
import { canPostInvoiceAccounting } from "../../../shared/amounts";
import type { CommandName, Commands, Counterparty, Invoice, MovementLine, Snapshot } from "../../../shared/contracts";
import { isRejected } from "../../../shared/invoices";
import { roundMoney, sumMoney } from "../../../shared/money";
import { standing } from "../../../shared/reversal";
import { vatTotals } from "../../../shared/vat";
import { accountant, keeping } from "../../support/books";
import { f24Row } from "../../support/f24";
import { receivedXml } from "../../support/received";
import { application, realCompany, rossi } from "../../support/requests";

const companyId = "company-initial";
const today = "2026-11-20";
/**
 * Their joint balance is held against the VAT periods in expectAgreement.
 */
const vatAccounts = ["260.001", "260.002", "260.003"];

const customers = ["01234567890", "01234567891"].map(
  (number): Counterparty => ({
    ...rossi,
    id: `customer-${number}`,
    kind: "cliente",
    denominazione: `Ditta ${number}`,
    partitaIva: number,
    codiceFiscale: number,
  }),
);

/**
 * Indexing the mapped type by its own keys gives a union of pairs, so a name can only stand beside
 * its own payload.
 */
type Request = { [Name in CommandName]: [name: Name, payload: Commands[Name]["payload"]] }[CommandName];

/**
 * The latest possible day is 15 October, so these documents are dated before today.
 */
const someDay = (random: Random) => `2026-${String(random.integer(1, 10)).padStart(2, "0")}-15`;
const isSent = ({ cycle, sdiState }: Invoice) => cycle === "attiva" && ["inviata", "consegnata"].includes(sdiState);

/** A document over so much, for whom or for which invoice it is written. */
function written(
  unitPrice: number,
  parts: Pick<Invoice, "customerId" | "issueDate" | "type"> & Partial<Invoice>,
): Request {
  // A price of 333.33 gives VAT of 73.3326, so rounding to cents comes into play, which 1000 alone
  // would not bring about.
  const line = { description: "Consulenza", quantity: 1, unitPrice, vatRate: 22, accountCode: "705.002" };
  return [
    "invoice.create",
    {
      dueDate: "2026-12-31",
      paymentMode: "MP05",
      paymentTerms: "TP02",
      lines: [{ ...line, costCenterCode: "GEN" }],
      ...parts,
    },
  ];
}

function cashDocument(parts: Partial<Commands["cash.createDocument"]["payload"]>): Request {
  const document = { subjectName: "Ditta", category: "Varie", description: "Documento", direction: "uscita" } as const;
  const paid = { paymentStatus: "pagato", deductible: "si", accountCode: "610.001", vatRate: 22 } as const;
  return ["cash.createDocument", { ...document, ...paid, type: "ricevuta", date: today, amount: 100, ...parts }];
}

/** What a user may do next, as long as there is something to do it with. */
const requests: ((random: Random, data: Snapshot) => Request | undefined)[] = [
  (random) =>
    written(random.pick([1000, 333.33]), {
      customerId: random.pick(customers).id,
      issueDate: someDay(random),
      type: "TD01",
    }),
  (random) => {
    // The company's own VAT number is the customer, which makes the document a purchase.
    const xml = receivedXml({ number: random.digits(3), date: someDay(random), customer: realCompany().partitaIva });
    return ["invoice.importXml", { cycle: "passiva", xml }];
  },
  (random, { invoices }) => on(random, invoices, ({ state }) => state === "bozza", "invoice.issue"),
  (random, { invoices }) => on(random, invoices, ({ state }) => state === "emessa", "invoice.exportXml"),
  (random, { invoices }) => on(random, invoices, canPostInvoiceAccounting, "invoice.postAccounting"),
  (random, { invoices }) => {
    // Invoices already refused are drawn too, so an outcome can be recorded over an earlier one.
    const sent = some(random, invoices, (one) => isSent(one) || isRejected(one));
    const outcome = random.pick(["consegnata", "scartata", "non_inviata"] as const);
    return sent && ["invoice.recordOutcome", { invoiceId: sent.id, outcome }];
  },
  (random, { invoices }) => {
    const refused = some(random, invoices, (one) => one.state === "scartata" && one.type === "TD01");
    // Drawn anew, so the replacement may go to another customer than the refused invoice did.
    const customerId = random.pick(customers).id;
    return refused && written(900, { customerId, issueDate: today, type: "TD01", replacesInvoiceId: refused.id });
  },
  (random, { invoices }) => {
    const corrected = some(random, invoices, (one) => isSent(one) && one.type === "TD01");
    if (!corrected) return undefined;
    const { id: relatedInvoiceId, customerId, imponibile } = corrected;
    // Either the whole net amount or a fixed 100, so several notes can pile up on one invoice.
    const credited = random.pick([imponibile, 100]);
    return written(credited, { customerId, issueDate: today, type: "TD04", relatedInvoiceId });
  },
  settlement,
  settlement,
  (random) => cashDocument({ date: someDay(random), amount: random.pick([50, 5000]) }),
  (random, data) => {
    const owed = some(random, companyVatPeriods(data, companyId), ({ toPay }) => toPay > 0);
    const form = { type: "f24", vatRate: 0, deductible: "no" } as const;
    return owed && cashDocument({ ...form, rows: [f24Row(`iva ${owed.period}`, owed.toPay)] });
  },
  (random, data) => {
    // With VAT credit, whether or not there is so much.
    const owed = some(random, companyVatPeriods(data, companyId), ({ balance }) => balance > 0);
    // When no period has a positive balance, the second choice is undefined, and drawing it means
    // no request.
    const paid = random.pick([f24Row("inps-02 2026", 300), owed && f24Row(`iva ${owed.period}`, owed.balance)]);
    const vatCredit = paid && random.pick([paid.amount, 20]);
    return paid && cashDocument({ type: "f24", vatRate: 0, deductible: "no", rows: [paid], vatCredit });
  },
  (random, { movements }) => {
    const movement = some(random, standing(movements), () => true);
    return movement && ["accounting.reverseMovement", { movementId: movement.id }];
  },
];

/**
 * An empty choice gives undefined without a roll of the dice.
 */
function some<Item>(random: Random, items: Item[], fits: (item: Item) => boolean): Item | undefined {
  const fitting = items.filter(fits);
  return fitting.length > 0 ? random.pick(fitting) : undefined;
}

function on(
  random: Random,
  invoices: Invoice[],
  fits: (invoice: Invoice) => boolean,
  name: "invoice.issue" | "invoice.exportXml" | "invoice.postAccounting",
): Request | undefined {
  const invoice = some(random, invoices, fits);
  return invoice && [name, { invoiceId: invoice.id }];
}

/** Collects, pays or pays back, the whole or a part. */
function settlement(random: Random, data: Snapshot): Request | undefined {
  // A refused invoice counts even without a posting, since what was collected on it may have to be
  // paid back. The residual is then below zero, hence the test against zero and not for a positive
  // amount.
  const isOpen = (one: Invoice) =>
    Boolean(one.accountingMovementId || isRejected(one)) && invoiceResidual(data, one) !== 0;
  const invoice = some(random, data.invoices, isOpen);
  if (!invoice) return undefined;
  // The amount is sent without its sign, for a refund as for a payment. With -610 open, the
  // request is for 610, or for 203.33 when the 3 is drawn.
  const amount = roundMoney(Math.abs(invoiceResidual(data, invoice)) / random.pick([1, 1, 3]));
  return ["accounting.settleInvoice", { invoiceId: invoice.id, date: today, amount, accountCode: "100.001" }];
}

/**
 * Adding 0 turns -0 into 0, because toBe(0) tells the two apart.
 */
const balance = (lines: MovementLine[]) => sumMoney(lines, ({ debit, credit }) => debit - credit) + 0;
const linesOf = ({ movements }: Snapshot) => movements.flatMap(({ lines }) => lines);

/** Once all is posted, the journal and what is computed from the documents say the same. */
function expectAgreement(data: Snapshot, history: string): void {
  // What is still unposted is posted in a ledger of its own. The walk goes on from the
  // application's data, where those invoices remain to be posted.
  const ledger = keeping(data);
  for (const { id: invoiceId } of data.invoices.filter(canPostInvoiceAccounting)) {
    ledger.change(postAccounting, { invoiceId }, { ...accountant, companyIds: [companyId] });
  }
  const lines = linesOf(ledger.data);
  for (const { id } of data.customers) {
    // One party may both buy and sell, so purchases count against sales: 1,220 open on a sale and
    // 406.66 on a purchase must leave 813.34 in debit on its account.
    const open = sumMoney(
      ledger.data.invoices.filter(({ customerId }) => customerId === id),
      (one) => (one.cycle === "attiva" ? 1 : -1) * invoiceResidual(ledger.data, one),
    );
    expect(balance(lines.filter(({ customerId }) => customerId === id)), history).toBeCloseTo(open, 2);
  }

  const periods = companyVatPeriods(ledger.data, companyId);
  const overdrawn = sumMoney(periods, ({ overdrawnCredit = 0 }) => overdrawnCredit);
  // Debts add up over the periods, but credit left over is taken from the last one alone. With 220
  // to pay in one period and 50 of credit left at the end, the accounts must show 170 in credit.
  // Without any period the credit is 0.
  const owed = sumMoney(periods, ({ toPay }) => toPay) + overdrawn - (periods.at(-1)?.remainingCredit ?? 0);
  expect(-balance(lines.filter(({ accountCode }) => vatAccounts.includes(accountCode))), history).toBeCloseTo(owed, 2);
  const registers = vatTotals(computeVatRegisters(ledger.data, onlyCompany(companyId)));
  expect(
    sumMoney(periods, (one) => one.balance),
    history,
  ).toBeCloseTo(registers.balance, 2);
}

test("whatever is entered and taken back, in any order, open items, VAT and journal agree, and all of it can be undone", async () => {
  // Only Date is faked, so real timers and promises go on working while the application answers.
  vi.useFakeTimers({ toFake: ["Date"], now: new Date(`${today}T08:00:00.000Z`) });
  for (const seed of [1, 2, 3, 4, 5, 6, 7, 8]) {
    const random = new Random(seed);
    const app = application({ companies: [realCompany()], customers, invoices: [], movements: [] });
    const history: string[] = [];
    const send = async ([name, payload]: Request) => {
      const before = app.data;
      // The faked clock stands still by itself, so each request moves it on by a minute. It is not
      // set back between seeds.
      vi.setSystemTime(Date.now() + 60_000);
      const refusal = await app.command("platform", name, payload).then(() => undefined, String);
      // A refusal may leave a trace in the security events and nowhere else, so these are blanked
      // on both sides before comparing. The text of the refusal is the message if anything else
      // has changed.
      if (refusal) expect({ ...app.data, securityEvents: [] }, refusal).toEqual({ ...before, securityEvents: [] });
      else history.push(`${name} ${JSON.stringify(payload).slice(0, 200)}`);
      return !refusal;
    };
    for (let step = 0; step < 150; step++) {
      const request = random.pick(requests)(random, app.data);
      // Only an accepted request on every fifth step is followed by the comparison, so there are
      // at most 30 in a walk of 150.
      if (request && (await send(request)) && step % 5 === 0) expectAgreement(app.data, history.join("\n"));
    }

    // A walk in which nearly everything was refused would pass the other checks without showing
    // much.
    expect(history.length).toBeGreaterThan(60);

    // What rests on others is named by their refusal, and goes first.
    const undo = async (): Promise<void> => {
      let undone = 0;
      for (const { id, cause } of standing(app.data.movements)) {
        // The list was taken when the round began, and an earlier reversal may have removed this
        // movement since, so it is looked up again.
        const isThere = standing(app.data.movements).some((one) => one.id === id);
        if (isThere && (await send(["accounting.reverseMovement", { movementId: id }])) && cause !== "GIROCONTO")
          undone++;
      }
      // Another round runs only if this one took back something other than a GIROCONTO. A movement
      // refused in one round can go in the next, once what rested on it is gone, and the recursion
      // ends when a round brings no such progress.
      if (undone > 0) await undo();
    };
    await undo();
    // Reversals add lines and do not delete any, so each account ever touched is still found here
    // and has to come out at exactly zero.
    const accountCodes = new Set(linesOf(app.data).map(({ accountCode }) => accountCode));
    for (const code of accountCodes) {
      expect(balance(linesOf(app.data).filter(({ accountCode }) => accountCode === code)), code).toBe(0);
    }
  }
  vi.useRealTimers();
});
