import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { reverseMovement } from "../../../main/services/accounting/reversals";
import type { AiContext } from "../../../main/services/assistant/context";
import { openF24 } from "../../../main/services/assistant/open-work";
import { completeF24, createF24 } from "../../../main/services/cash/f24";
import { listProfessionalCases } from "../../../main/services/studio/cases";
import { companyDeadlines, upsertFiscalDeadline } from "../../../main/services/studio/deadlines";
import { computeF24OperationalItems } from "../../../main/services/studio/f24";
import { confirmStudioF24Payment } from "../../../main/services/studio/f24-payments";
import { computeNormativeRadarForScope } from "../../../main/services/studio/radar";
import { createRavvedimentoF24 } from "../../../main/services/taxes/late-payments";
import { companyTaxes, listOpenTaxes } from "../../../main/services/taxes/taxes";
import type {
  AccountingMovement,
  CashLedgerDocument,
  Company,
  F24Form,
  F24Payload,
  F24Row,
  Invoice,
  ManualFiscalDeadline,
  ProfessionalNote,
  RavvedimentoTaxType,
} from "../../../shared/contracts";
import { calculateRavvedimentoOperoso } from "../../../shared/ravvedimento";
import { isOpenDeadline } from "../../../shared/studio";
import { taxKey } from "../../../shared/taxes";
import { books, invoice, keeping } from "../../support/books";
import { f24Row } from "../../support/f24";
import { partner } from "../../support/firm";

beforeEach(() => vi.useFakeTimers({ toFake: ["Date"], now: new Date("2026-06-20T09:00:00Z") }));
afterEach(() => vi.useRealTimers());

const company = {
  ...{ id: "alfa", ragioneSociale: "Alfa", ivaPeriodicity: "mensile", legalForm: "societa_capitali" },
  ...{ withholdingAgent: true, hasEmployees: false, inpsManagement: "nessuna", irapSubject: true },
  clientSince: "2026-04-01",
} as Company;

const withVat = (vat: number, issueDate: string): Invoice => {
  const line = { id: "l1", description: "Merce", quantity: 1, unitPrice: vat / 0.22, vatRate: 22 };
  return invoice({ id: issueDate, issueDate, lines: [line] });
};

/** 1,000 of a consultant, of which 200 were withheld when he was paid. */
const fee = invoice({
  ...{
    id: "fee",
    cycle: "passiva",
    issueDate: "2026-04-02",
    imponibile: 1000,
    imposta: 0,
    totale: 1000,
    amountDue: 800,
  },
  lines: [{ id: "l1", description: "Consulenza", quantity: 1, unitPrice: 1000, vatRate: 0, vatNature: "N2.2" }],
  withholding: { type: "RT01", rate: 20, taxableAmount: 1000, amount: 200, paymentReason: "A" },
  accountingMovementId: "fee-posted",
} as Partial<Invoice>);

const feePaid = (date: string, amount = 800) =>
  ({
    ...{
      id: `fee-${date}`,
      companyId: "alfa",
      invoiceId: "fee",
      date,
      cause: "PAGAMENTO_FATTURA",
      origin: "pagamento",
    },
    lines: [
      { id: "1", accountCode: "220.001", description: "", debit: amount, credit: 0 },
      { id: "2", accountCode: "100.001", description: "", debit: 0, credit: amount },
    ],
  }) as unknown as AccountingMovement;

const imu = {
  ...{ id: "imu", companyId: "alfa", type: "tributi_locali", title: "IMU", period: "2026-06", amount: 1000 },
  ...{ dueDate: "2026-06-16", status: "da_versare" },
} as ManualFiscalDeadline;

function client(parts: Parameters<typeof books>[0] = {}) {
  const archive = keeping(
    books({
      companies: [company],
      invoices: [withVat(660, "2026-05-10"), withVat(440, "2026-06-10"), fee],
      movements: [feePaid("2026-04-20")],
      manualFiscalDeadlines: [imu],
      ...parts,
    }),
  );
  const form = (rows: F24Row[], more: Partial<F24Payload> = {}): F24Payload => ({
    ...{ date: "2026-06-01", type: "f24", direction: "uscita", subjectName: "Agenzia delle Entrate", category: "F24" },
    ...{ description: "F24", amount: 0, vatRate: 0, accountCode: "260.001", deductible: "no" },
    ...{ paymentStatus: "pagato", paidAt: "2026-06-16", rows },
    ...more,
  });
  return {
    archive,
    form,
    pay: (...rows: F24Row[]) => archive.change(createF24, form(rows)),
    prepare: (...rows: F24Row[]) =>
      archive.change(createF24, {
        ...form(rows, { attachmentName: "f24.pdf", f24DocumentType: "quietanza_addebito", f24Protocol: "P1" }),
        ...{ f24PaymentOutcome: "positivo", paymentStatus: "non_pagato", paidAt: undefined, dueDate: "2026-06-16" },
      }),
    /** What is left of each tax, "?" where nobody knows how much it is. */
    left: (...taxes: string[]) => {
      const accounts = new Map(companyTaxes(archive.data, "alfa").map((account) => [taxKey(account), account]));
      return taxes.map((key) => {
        const account = accounts.get(key);
        return account && (account.isPaid ? 0 : (account.left ?? "?"));
      });
    },
  };
}

const withheld = "ritenute 2026-05";
const owed = { accountCode: "260.010" };

test("one form pays several taxes, each for as much as its row says", () => {
  const { pay, form, left, archive } = client();
  expect(left("iva 2026-05", "iva 2026-06", withheld, "imu 2026-06")).toEqual([660, 440, 200, 1000]);
  pay(f24Row("iva 2026-05", 660), f24Row(withheld, 200, owed), f24Row("imu 2026-06", 400));
  expect(left("iva 2026-05", "iva 2026-06", withheld, "imu 2026-06")).toEqual([0, 440, 0, 600]);
  expect(
    archive.data.movements[0]!.lines.map(({ accountCode, debit, credit }) => [accountCode, debit - credit]),
  ).toEqual([
    ["260.001", 660],
    ["260.010", 200],
    ["270.001", 400],
    ["100.001", -1260],
  ]);
  // A refund pays nothing.
  archive.change(createF24, form([f24Row("iva 2026-06", 440)], { direction: "entrata" }));
  expect(left("iva 2026-06")).toEqual([440]);
  // The rest, sixteen days late.
  pay(f24Row("imu 2026-06", 607.92, { surcharge: 7.92 }));
  expect(left("imu 2026-06")).toEqual([0]);
});

test("up to 100 euro may wait for the next period within the year, and is paid with it in one row", () => {
  const { archive, form } = client({
    companies: [{ ...company, clientSince: "2026-01-01" }],
    invoices: [withVat(88, "2026-01-10"), withVat(44, "2026-02-10"), withVat(22, "2026-09-10"), fee],
    movements: [feePaid("2026-04-20", 400), feePaid("2026-05-20", 400)],
    manualFiscalDeadlines: [],
  });
  const due = (day: string) => {
    vi.setSystemTime(day);
    return companyTaxes(archive.data, "alfa").flatMap(({ left, dueDate, ...tax }) =>
      left && tax.period.slice(0, 7) <= day ? `${taxKey(tax)}: ${left} by ${dueDate}` : [],
    );
  };
  expect(due("2026-02-10")[0]).toBe("iva 2026-01: 88 by 2026-02-16");
  expect(due("2026-03-16")).toEqual(["iva 2026-01: 88 by 2026-03-16", "iva 2026-02: 44 by 2026-03-16"]);
  archive.change(createF24, form([f24Row("iva 2026-02", 132)], { date: "2026-03-16", paidAt: "2026-03-16" }));
  expect(due("2026-06-10")).toEqual(["ritenute 2026-05: 100 by 2026-06-16", "ritenute 2026-06: 100 by 2026-06-16"]);
  archive.change(
    createF24,
    form([f24Row("ritenute 2026-06", 200, owed)], { date: "2026-06-10", paidAt: "2026-06-10" }),
  );
  expect(due("2026-11-20")).toEqual(["iva 2026-09: 22 by 2026-12-16"]);
  // Then nothing waits any longer, and it is late since that day.
  expect(due("2026-12-17")).toEqual(["iva 2026-09: 22 by 2026-12-16"]);
  // What was paid with the next one was in time.
  expect(companyTaxes(archive.data, "alfa").find((tax) => taxKey(tax) === "iva 2026-01")?.dueDate).toBe("2026-03-16");
});

test.each([
  ["in time", "2026-05-18"],
  ["late", "2026-06-04"],
])("a form that was paid %s and is entered long after has paid the small amounts right before it, too", (_, day) => {
  const { archive, form } = client({
    companies: [{ ...company, clientSince: "2026-01-01" }],
    invoices: [withVat(33, "2026-01-10"), withVat(88, "2026-03-10"), withVat(440, "2026-04-10")],
    manualFiscalDeadlines: [],
  });
  vi.setSystemTime("2026-12-20");
  archive.change(createF24, form([f24Row("iva 2026-04", 528)], { date: day, paidAt: day }));
  const vat = companyTaxes(archive.data, "alfa").filter(({ tax }) => tax === "iva");
  expect(vat.flatMap(({ period, left }) => (left ? `${period} ${left}` : []))).toEqual(["2026-01 33"]);
  // What could wait for April is late since then.
  expect(vat.find(({ period }) => period === "2026-03")?.dueDate).toBe("2026-05-18");
});

test("a late payment is for the tax of its own company, whatever others owe on that day", () => {
  const companies = [company, { ...company, id: "beta" }];
  const { archive } = client({ companies, manualFiscalDeadlines: [{ ...imu, id: "other", companyId: "beta" }, imu] });
  const late = { taxAmount: 1000, dueDate: "2026-06-16", paymentDate: "2026-06-20", period: "2026" };
  const { rows } = archive.change(createRavvedimentoF24, { companyId: "alfa", taxType: "altro", ...late });
  expect(rows?.map(taxKey)).toEqual(["imu 2026-06"]);
});

test("the amount that the firm enters for a tax of the calendar is asked for once", () => {
  const craftsman = { ...company, inpsManagement: "artigiani" } as Company;
  const inps = {
    ...imu,
    id: "fixed",
    type: "inps",
    title: "INPS fissi",
    dueDate: "2026-05-16",
    amount: 1130.34,
  } as const;
  const asked = (...manualFiscalDeadlines: ManualFiscalDeadline[]) =>
    companyTaxes(books({ companies: [craftsman], manualFiscalDeadlines }), "alfa").flatMap(
      ({ deadlineType, title, left }) => (deadlineType === "inps" ? `${title} ${left ?? "?"}` : []),
    );
  const others = ["INPS contributi fissi 3 rata ?", "INPS contributi fissi 4 rata ?"];
  expect(asked()).toEqual(["INPS contributi fissi 2 rata ?", ...others]);
  expect(asked(inps)).toEqual(["INPS fissi 1130.34", ...others]);
  // What another client owes says nothing, and what was paid by its own name stays so.
  expect(asked({ ...inps, companyId: "beta" })).toHaveLength(3);
  const paid = client({ companies: [craftsman], manualFiscalDeadlines: [inps] });
  paid.pay(f24Row("inps-05 2026", 1130.34));
  expect(paid.left("inps-05 2026", "fixed 2026-06")).toEqual([0, undefined]);
  // What is entered among "Acconti e saldi" says by its title which tax it is.
  const june = (client: Company, ...entered: string[]) => {
    const manualFiscalDeadlines = entered.map((title, at): ManualFiscalDeadline => {
      return { ...imu, id: `june-${at}`, type: "acconti_saldi", title, dueDate: "2026-06-30", amount: 2640 };
    });
    const taxes = companyTaxes(books({ companies: [client], manualFiscalDeadlines }), "alfa");
    return taxes.flatMap(({ dueDate, title }) => (dueDate === "2026-06-30" ? title : []));
  };
  expect(june(company)).toEqual(["IRES: saldo e primo acconto", "IRAP: saldo e primo acconto"]);
  expect(june(company, "Saldo IRES 2025").sort()).toEqual(["IRAP: saldo e primo acconto", "Saldo IRES 2025"]);
  expect(june(company, "Saldo di un socio")).toHaveLength(3);
  const flatRate = {
    ...craftsman,
    legalForm: "ditta_individuale",
    accountingRegime: "forfettario",
    irapSubject: false,
  };
  expect(june(flatRate as Company, "Saldo imposta sostitutiva")).toEqual(["Saldo imposta sostitutiva"]);
  // Of another day, or without an amount, it is another one.
  expect(asked({ ...inps, dueDate: "2026-05-29" })).toHaveLength(4);
  expect(asked({ ...inps, amount: undefined })).toHaveLength(4);
});

test("of what the firm enters for a tax that the client has paid, the very amount of it isn't asked for again", () => {
  vi.setSystemTime("2026-07-25T09:00:00Z");
  const craftsman = { ...company, inpsManagement: "artigiani" } as Company;
  type Amount = [type: "inps" | "ires", dueDate: string, amount: number];
  const fixed = (amount: number): Amount => ["inps", "2026-05-18", amount];
  const ires = (amount: number): Amount => ["ires", "2026-06-30", amount];
  const cases: [paid: [tax: string, day: string, ...amounts: number[]], entered: Amount[], asked: number[]][] = [
    [["inps-05 2026", "2026-05-18", 1130.34], [fixed(1130.34)], []],
    [["ires-saldo 2026", "2026-06-30", 3000], [ires(3000)], []],
    // In July with 0.40 % more.
    [["ires-saldo 2026", "2026-07-20", 3012], [ires(3000)], []],
    // A collaborator's stays owed, whichever was entered first.
    [["inps-05 2026", "2026-05-18", 1130.34], [fixed(1128), fixed(1130.34)], [1128]],
    [["inps-05 2026", "2026-05-20", 1130.34], [fixed(1128), fixed(1130.34)], [1128]],
    [["inps-05 2026", "2026-05-18", 1130.34], [fixed(1130.34), fixed(1130.34)], [1130.34]],
    [["inps-05 2026", "2026-05-18", 1130.34, 1128], [fixed(1128), fixed(1130.34)], []],
    [["inps-05 2026", "2026-05-18", 600, 530.34], [fixed(1130.34)], []],
    // Nobody knows what else it was for.
    [["inps-05 2026", "2026-05-18", 600], [fixed(1130.34)], [1130.34]],
  ];
  for (const [[tax, paidAt, ...amounts], entered, asked] of cases) {
    const { archive, form } = client({
      companies: [craftsman],
      invoices: [],
      movements: [],
      manualFiscalDeadlines: [],
    });
    for (const amount of amounts) {
      archive.change(createF24, form([f24Row(tax, amount)], { date: "2026-05-18", paidAt }));
    }
    for (const [type, dueDate, amount] of entered) {
      const deadline = { title: "Avviso", detail: "Avviso", status: "da_versare", actionView: "cash" } as const;
      archive.change(upsertFiscalDeadline, { ...deadline, companyId: "alfa", period: "2026", type, dueDate, amount });
    }
    const due = (until: string) => (one: { dueDate: string }) => one.dueDate <= until;
    const left = companyTaxes(archive.data, "alfa").filter(due("2026-06-30"));
    const deadlines = companyDeadlines(archive.data, "alfa").filter(due("2026-06-30"));
    const open = deadlines.filter((one) => one.source === "manuale" && isOpenDeadline(one));
    const of = JSON.stringify([tax, amounts, entered]);
    expect(
      left.flatMap((one) => one.left || []),
      of,
    ).toEqual(asked);
    expect(
      open.map(({ amount }) => amount),
      of,
    ).toEqual(asked);
  }
});

test("a fixed contribution is as much as the one before, but May's, with which a new year begins", () => {
  const craftsman = { ...company, inpsManagement: "artigiani", clientSince: "2026-01-01" } as Company;
  const { pay, left } = client({ companies: [craftsman] });
  const instalments = ["inps-02 2026", "inps-05 2026", "inps-08 2026", "inps-11 2026", "inps-02 2027", "inps-05 2027"];
  expect(left(...instalments)).toEqual(["?", "?", "?", "?", undefined, undefined]);
  pay(f24Row("inps-02 2026", 1130.34));
  // That of May is late, August comes next.
  expect(left(...instalments)).toEqual([0, "?", "?", "?", undefined, undefined]);
  pay(f24Row("inps-05 2026", 1128));
  expect(left(...instalments)).toEqual([0, 0, 1128, "?", undefined, undefined]);
  vi.setSystemTime("2027-05-04T09:00:00Z");
  expect(left(...instalments)).toEqual([0, 0, 1128, 1128, 1128, "?"]);
});

test("what is withheld is due in the month after each payment, until it is paid", () => {
  vi.setSystemTime("2026-09-20");
  const parts = client({ movements: [feePaid("2026-04-20", 200), feePaid("2026-06-20", 600)] });
  expect(parts.left(withheld, "ritenute 2026-06", "ritenute 2026-07")).toEqual([50, undefined, 150]);
  const [due] = companyTaxes(parts.archive.data, "alfa").filter(({ tax }) => tax === "ritenute");
  // As little as that waits for the next one.
  expect(due?.dueDate).toBe("2026-07-16");
  // Part of the fee is paid back: what was withheld of it is taken off what comes next.
  const refund = { ...feePaid("2026-05-20", 400), cause: "RIMBORSO_FATTURA" };
  const refunded = client({ movements: [feePaid("2026-04-20"), refund, feePaid("2026-07-10", 400)] });
  expect(refunded.left(withheld, "ritenute 2026-06", "ritenute 2026-08")).toEqual([200, 0, 0]);
  // Of a receipt, too, each part that is paid has its share.
  const receipt = {
    ...{ id: "receipt", companyId: "alfa", type: "ricevuta", direction: "uscita", date: "2026-04-10", amount: 500 },
    ...{ vatRate: 0, withholding: true, paymentStatus: "pagato", paidAt: "2026-07-02" },
    payments: [
      { movementId: "1", date: "2026-04-30", amount: 100 },
      { movementId: "2", date: "2026-07-02", amount: 300 },
    ],
  } as unknown as CashLedgerDocument;
  const paidInParts = client({ movements: [], cashLedgerDocuments: [receipt] });
  expect(paidInParts.left(withheld, "ritenute 2026-08")).toEqual([25, 75]);
  // An older form on their account has paid those of its month, however long ago that was.
  const older = {
    ...{
      id: "older",
      companyId: "alfa",
      type: "f24",
      direction: "uscita",
      date: "2026-05-18",
      description: "Ritenute",
    },
    ...{ paymentStatus: "pagato", total: 200, accountCode: "260.010", category: "F24" },
  } as CashLedgerDocument;
  expect(client({ cashLedgerDocuments: [older] }).left(withheld)).toEqual([0]);
  // One on another account has, too, if it names them and pays just what was withheld: else nobody can tell.
  const named = (parts: Partial<CashLedgerDocument>) =>
    client({ cashLedgerDocuments: [{ ...older, accountCode: "260.001", ...parts } as CashLedgerDocument] }).left(
      withheld,
    );
  expect(named({ description: "F24 ritenute aprile" })).toEqual([0]);
  expect([named({ total: 190 }), named({ description: "F24 IMU" })]).toEqual([[200], [200]]);
  // Who pays wages withholds more than invoices tell.
  const employer = client({ companies: [{ ...company, hasEmployees: true }] });
  expect(employer.left(withheld, "ritenute 2026-09")).toEqual([200, "?"]);
  employer.pay(f24Row(withheld, 900, owed));
  expect(employer.left(withheld)).toEqual([0]);
});

test("what was paid of a withholding follows its fee when the fee gets another day; what was paid for wages covers none", () => {
  const june = "ritenute 2026-06";
  const moved = (hasEmployees: boolean, paid: number) => {
    vi.setSystemTime("2026-06-16T09:00:00Z");
    const { archive, pay, left } = client({
      companies: [{ ...company, hasEmployees }],
      movements: [{ ...feePaid("2026-04-20"), createdAt: "2026-04-20T09:00:00Z" }],
    });
    pay(f24Row(withheld, paid, owed));
    vi.setSystemTime("2026-06-17T09:00:00Z");
    archive.change(reverseMovement, { movementId: "fee-2026-04-20" });
    const again = { ...feePaid("2026-05-02"), createdAt: "2026-06-17T09:00:00Z" };
    archive.change((draft) => void draft.movements.unshift(again), undefined);
    return left(withheld, june);
  };
  expect(moved(false, 200)).toEqual([0, 0]);
  // What June owes for wages nobody knows.
  expect(moved(true, 900)).toEqual([0, "?"]);

  // A part of the fee that was paid in May was never among what was paid for April.
  const employer = client({
    companies: [{ ...company, hasEmployees: true }],
    movements: [feePaid("2026-04-20", 400), feePaid("2026-05-02", 400)],
  });
  employer.pay(f24Row(withheld, 900, owed));
  expect(employer.left(withheld, june)).toEqual([0, 100]);
});

test("a fee that was moved is paid for once, however much is paid for wages later", () => {
  vi.setSystemTime("2026-05-18T09:00:00Z");
  const part = (date: string, createdAt = `${date}T09:00:00Z`) => ({ ...feePaid(date, 400), createdAt });
  const { archive, pay, form, left } = client({
    companies: [{ ...company, hasEmployees: true }],
    movements: [part("2026-04-20")],
  });
  archive.change(createF24, { ...form([f24Row(withheld, 900, owed)]), date: "2026-05-18", paidAt: "2026-05-18" });
  vi.setSystemTime("2026-05-20T09:00:00Z");
  archive.change(reverseMovement, { movementId: "fee-2026-04-20" });
  archive.change((draft) => void draft.movements.unshift(part("2026-05-02", "2026-05-20T09:00:00Z")), undefined);
  vi.setSystemTime("2026-06-16T09:00:00Z");
  pay(f24Row("ritenute 2026-06", 900, owed));
  vi.setSystemTime("2026-07-10T09:00:00Z");
  archive.change((draft) => void draft.movements.unshift(part("2026-06-20")), undefined);
  expect(left(withheld, "ritenute 2026-06", "ritenute 2026-07")).toEqual([0, 0, 100]);
});

test("a form that has paid less than it was prepared for leaves the rest, until the firm says that it isn't owed", () => {
  const { archive, prepare, form, left } = client();
  const { id } = prepare(f24Row("ires-saldo 2026", 1500));
  archive.change(completeF24, { ...form([f24Row("ires-saldo 2026", 900)]), documentId: id });
  expect(left("ires-saldo 2026")).toEqual([600]);
  const before = archive.data;

  archive.change(reverseMovement, { movementId: before.movements[0]!.id });
  expect(left("ires-saldo 2026")).toEqual([1500]);

  const say = (content: string) => {
    const note = {
      companyId: "alfa",
      status: "chiusa",
      content,
      createdAt: "2026-06-20T09:00:00Z",
    } as ProfessionalNote;
    const data = { ...before, professionalNotes: [note] };
    return companyTaxes(data, "alfa").find((account) => taxKey(account) === "ires-saldo 2026")?.left;
  };
  const marker = "[studio-deadline:ires-saldo-alfa-2026]";
  expect(say(marker)).toBe(0);
  // Earlier versions have left the same mark on each payment that was confirmed.
  expect(say(`[f24-confirmed:f24-deadline-ires-saldo-alfa-2026] ${marker}`)).toBe(600);
});

test("what customers withheld isn't owed to the State", () => {
  const sale = { ...fee, id: "sale", cycle: "attiva" as const };
  const collected = { ...feePaid("2026-04-20"), invoiceId: "sale", cause: "INCASSO_FATTURA" };
  const taking = {
    ...{ id: "taking", companyId: "alfa", type: "ricevuta", direction: "entrata", date: "2026-04-10", amount: 500 },
    ...{ vatRate: 0, withholding: true, paymentStatus: "pagato", paidAt: "2026-04-10" },
  } as CashLedgerDocument;
  const archive = { invoices: [sale], movements: [collected], cashLedgerDocuments: [taking] };
  expect(client(archive).left(withheld)).toEqual([0]);
  // The same papers the other way round.
  const bought = { ...archive, cashLedgerDocuments: [{ ...taking, direction: "uscita" as const }] };
  expect(client(bought).left(withheld)).toEqual([100]);
});

/** What a form pays, row by row. */
const paidWith = ({ rows = [] }: F24Form) =>
  rows.map((row) => [taxKey(row), row.amount, ...(row.surcharge ? [row.surcharge] : [])]);

test("what is paid beyond a debt is taken, and is neither tax nor credit until somebody names it", () => {
  const cases: [F24Row[], paid: unknown[], june: number][] = [
    [
      [f24Row("iva 2026-05", 6600)],
      [
        ["iva 2026-05", 660],
        ["da-indicare 2026-05", 5940],
      ],
      440,
    ],
    [
      [f24Row("iva 2026-05", 660), f24Row("iva 2026-05", 100)],
      [
        ["iva 2026-05", 660],
        ["da-indicare 2026-05", 100],
      ],
      440,
    ],
    [
      [f24Row("iva 2026-05", 660), f24Row("credito-iva 2026-05", 100)],
      [
        ["iva 2026-05", 660],
        ["credito-iva 2026-05", 100],
      ],
      340,
    ],
    // Four days late, with what the delay costs and without a word on it.
    [[f24Row("iva 2026-05", 662.32)], [["iva 2026-05", 662.32, 2.32]], 440],
  ];
  for (const [rows, paid, june] of cases) {
    const { archive, form, left } = client();
    const late = archive.change(createF24, form(rows, { paidAt: "2026-06-20" }));
    expect(paidWith(late)).toEqual(paid);
    expect(left("iva 2026-05", "iva 2026-06")).toEqual([0, june]);
  }
  // Once it stands in the journal it can still be named.
  const { archive, form, left } = client();
  const paid = archive.change(createF24, form([f24Row("iva 2026-05", 760)]));
  expect(paid.risk.reasons).toContainEqual(expect.stringMatching(/paga per 100,00\s€: indicalo/));
  const named = form([f24Row("iva 2026-05", 660), f24Row("credito-iva 2026-05", 100)], { amount: 760 });
  expect(archive.change(completeF24, { ...named, documentId: paid.id }).risk.reasons).toHaveLength(1);
  expect(left("iva 2026-05", "iva 2026-06")).toEqual([0, 340]);
});

test("what documents took off a VAT after its form was made is credit, and what was paid is taken as it was", () => {
  const { archive, prepare, left } = client();
  const { id } = prepare(f24Row("iva 2026-05", 660));
  vi.setSystemTime("2026-06-22");
  const purchase = { ...withVat(110, "2026-05-29"), cycle: "passiva" as const, createdAt: "2026-06-21T08:00:00.000Z" };
  archive.change((draft) => void draft.invoices.push(purchase), undefined);
  expect(left("iva 2026-05", "iva 2026-06")).toEqual([550, 440]);
  const item = computeF24OperationalItems(archive.data, partner).find(({ cashDocumentId }) => cashDocumentId === id)!;
  archive.change(confirmStudioF24Payment, { itemId: item.id }, partner);
  expect(paidWith(archive.data.cashLedgerDocuments[0] as F24Form)).toEqual([["iva 2026-05", 660]]);
  expect(left("iva 2026-05", "iva 2026-06")).toEqual([0, 330]);
});

test.each([
  ["as it was paid", undefined],
  ["with the interest that was asked for then", 10.88],
])("what was paid in December is all tax, though it is entered in February, %s", (_what, surcharge) => {
  vi.setSystemTime("2027-02-10T09:00:00Z");
  const quarterly = { ...company, ivaPeriodicity: "trimestrale" } as Company;
  const { archive, form, left } = client({ companies: [quarterly], invoices: [withVat(1088, "2026-11-10")] });
  const paid = form([f24Row("iva 2026-12", 1098.88, { surcharge })], { date: "2026-12-28", paidAt: "2026-12-28" });
  expect(left("iva 2026-12")).toEqual([1098.88]);
  archive.change(createF24, paid);
  expect(left("iva 2026-12")).toEqual([0]);
  // December's last takings: (1088 + 904.16 - 1098.88) * 1.01.
  archive.change((draft) => void draft.invoices.push(withVat(904.16, "2026-12-29")), undefined);
  expect(left("iva 2026-12")).toEqual([902.21]);
});

test("what the advance of December has paid beyond its VAT is credit, though it is entered in February", () => {
  vi.setSystemTime("2027-02-10T09:00:00Z");
  const { archive, form, left } = client({ invoices: [withVat(600, "2026-12-10"), withVat(500, "2027-01-10")] });
  const paid = form([f24Row("iva 2026-12", 704)], { date: "2026-12-28", paidAt: "2026-12-28" });
  expect(paidWith(archive.change(createF24, paid))).toEqual([["iva 2026-12", 704]]);
  expect(left("iva 2026-12", "iva 2027-01")).toEqual([0, 396]);
});

test("where nobody knows a debt it may be paid in parts, even in equal ones that were prepared together", () => {
  const { pay, prepare, form, archive } = client();
  pay(f24Row("ires-saldo 2026", 500));
  const offered = listOpenTaxes(archive.data, partner, {}).find(({ tax }) => tax === "ires-saldo");
  expect(offered).toMatchObject({ isPaid: true, paid: 500 });
  expect(paidWith(pay(f24Row("ires-saldo 2026", 800)))).toEqual([["ires-saldo 2026", 800]]);
  // VAT whose documents are kept elsewhere, too.
  pay(f24Row("iva 2026-04", 400));
  expect(paidWith(pay(f24Row("iva 2026-04", 260)))).toEqual([["iva 2026-04", 260]]);
  const instalments = ["ires-saldo 2026", "inail 2026"].flatMap((tax) =>
    [250, 250].map((part) => prepare(f24Row(tax, part))),
  );
  for (const { id, rows } of instalments) {
    const item = computeF24OperationalItems(archive.data, partner).find(({ cashDocumentId }) => cashDocumentId === id)!;
    expect(item.isNeedless).toBeUndefined();
    expect(archive.change(completeF24, { ...form(rows!), documentId: id }).movementId).toBeDefined();
  }
});

test("whoever has begun in time to pay in parts is late with none before its day, and what a form says is to come stays asked for", () => {
  vi.setSystemTime("2026-07-10T09:00:00Z");
  const { form, archive } = client();
  const paidOn = (paidAt: string, description: string) =>
    archive.change(createF24, form([f24Row("ires-saldo 2026", 500)], { paidAt, description }));
  const offered = () => listOpenTaxes(archive.data, partner, {}).find(({ tax }) => tax === "ires-saldo");
  paidOn("2026-06-30", "IRES, rata 1 di 2");
  expect(offered()).toMatchObject({ isPaid: false, paid: 500, left: undefined, dueDate: "2026-07-16" });
  const deadline = companyDeadlines(archive.data, "alfa").find(
    ({ pays, isReminder }) => pays?.tax === "ires-saldo" && !isReminder,
  );
  expect(deadline).toMatchObject({ dueDate: "2026-07-16", detail: expect.stringContaining("a rate") });
  vi.setSystemTime("2026-07-20T09:00:00Z");
  paidOn("2026-07-16", "IRES, rata 2 di 2");
  // Perhaps there is more: that would be due in August.
  expect(offered()).toMatchObject({ isPaid: true, paid: 1000, dueDate: "2026-08-20", firstDueDate: "2026-06-30" });
});

test("a part that the firm has entered as a deadline of its own isn't asked for twice", () => {
  vi.setSystemTime("2026-07-10T09:00:00Z");
  const part = (number: number, dueDate: string) =>
    ({
      ...{ ...imu, id: `part-${number}`, type: "acconti_saldi", period: "2026", amount: 500, dueDate },
      title: `IRES, rata ${number} di 3`,
    }) as ManualFiscalDeadline;
  const restWith = (...manualFiscalDeadlines: ManualFiscalDeadline[]) => {
    const { form, archive } = client({ manualFiscalDeadlines });
    const first = { paidAt: "2026-06-30", description: "IRES, rata 1 di 3" };
    archive.change(createF24, form([f24Row("ires-saldo 2026", 500)], first));
    return companyTaxes(archive.data, "alfa").find(({ tax }) => tax === "ires-saldo");
  };
  expect(restWith()).toMatchObject({ isPaid: false, left: undefined, dueDate: "2026-07-16" });
  expect(restWith(part(2, "2026-07-16"))).toMatchObject({ isPaid: false, left: undefined, dueDate: "2026-08-20" });
  expect(restWith(part(2, "2026-07-16"), part(3, "2026-08-20"))).toMatchObject({ isPaid: true, left: 0 });
});

test("a late payment gets its F24 whatever the documents say, and names what they don't tell of", () => {
  const { archive, pay, left } = client();
  const late = {
    taxType: "iva_periodica",
    period: "2026-05",
    dueDate: "2026-06-16",
    paymentDate: "2026-06-20",
  } as const;
  // Four days: 0.3333 % of 840 are 2.80, and 0.15 of interest.
  const form = archive.change(createRavvedimentoF24, { ...late, taxAmount: 840 }, partner);
  expect(paidWith(form)).toEqual([
    ["iva 2026-05", 662.95, 2.95],
    ["da-indicare 2026-05", 180],
  ]);
  expect(form.risk.reasons[1]).toMatch(/^180,00\s€ oltre quanto risulta da versare/);
  pay(f24Row("iva 2026-05", 660));
  const more = archive.change(createRavvedimentoF24, { ...late, taxAmount: 80 }, partner);
  expect(paidWith(more)).toEqual([
    ["iva 2026-05", 0.28, 0.28],
    ["da-indicare 2026-05", 80],
  ]);
  expect(left("iva 2026-05", "iva 2026-06")).toEqual([0, 440]);
});

test("the same payment is booked once, whoever enters it", () => {
  const { pay, prepare, left, form, archive } = client();
  const refused = { ...form([f24Row("iva 2026-05", 660)]), f24PaymentOutcome: "negativo" } as const;
  expect(() => archive.change(createF24, refused)).toThrow("esito negativo");
  pay(f24Row("iva 2026-05", 660), f24Row("credito-iva 2026-05", 100));
  expect(left("iva 2026-05", "iva 2026-06")).toEqual([0, 340]);

  // What a delay costs may be paid by itself, as often as somebody forgets some of it.
  for (const cost of [5, 5]) expect(paidWith(pay(f24Row("iva 2026-05", cost, { surcharge: cost })))).toHaveLength(1);

  const prepared = prepare(f24Row("iva 2026-06", 340));
  pay(f24Row("iva 2026-06", 340));
  const paid = archive.data.movements.length;
  const complete = { ...form(prepared.rows!), documentId: prepared.id };
  expect(() => archive.change(completeF24, complete)).toThrow("gia versato");
  const item = computeF24OperationalItems(archive.data, partner).find(
    ({ cashDocumentId }) => cashDocumentId === prepared.id,
  )!;
  expect(item).toMatchObject({ isNeedless: true, detail: expect.stringContaining("gia versato: ritira questo F24") });
  expect(() => archive.change(confirmStudioF24Payment, { itemId: item.id }, partner)).toThrow("gia versato");
  expect(archive.data.movements).toHaveLength(paid);
});

test("an F24 that the firm has prepared waits for nothing once the client has paid with his own", () => {
  const { archive, prepare, pay } = client();
  const { id } = prepare(f24Row("iva 2026-05", 660));
  const late = () => [
    ...computeNormativeRadarForScope(archive.data, partner).flatMap(({ ruleId, causes }) =>
      ruleId === "f24-overdue-ravvedimento" ? causes : [],
    ),
    ...listProfessionalCases(archive.data, partner, {}).flatMap((one) => (one.entityId === id ? one.id : [])),
    ...openF24({ f24Items: computeF24OperationalItems(archive.data, partner), vatPeriods: [] } as unknown as AiContext)
      .filter(({ cashDocumentId }) => cashDocumentId === id)
      .map((item) => item.id),
  ];
  expect(late()).toContain("f24-deadline-f24-iva-alfa-2026-05");
  pay(f24Row("iva 2026-05", 660));
  expect(late().filter((one) => one.includes("iva") || one.includes("cash"))).toEqual([]);
});

test("a tax whose amount nobody knows is open until something is paid, and its form says how much it is", () => {
  const { pay, prepare, left } = client();
  expect(left("ires-saldo 2026", "secondo-acconto 2026")).toEqual(["?", "?"]);
  prepare(f24Row("ires-saldo 2026", 1000));
  expect(left("ires-saldo 2026")).toEqual([1000]);
  vi.setSystemTime("2026-06-21");
  pay(f24Row("ires-saldo 2026", 300));
  expect(left("ires-saldo 2026")).toEqual([700]);
  // A second form is made for what the first one has left.
  vi.setSystemTime("2026-06-22");
  prepare(f24Row("ires-saldo 2026", 700));
  expect(left("ires-saldo 2026")).toEqual([700]);
  pay(f24Row("secondo-acconto 2026", 500));
  expect(left("secondo-acconto 2026")).toEqual([0]);
});

test("a late payment under another name closes the tax of its kind that was due on that day", () => {
  vi.setSystemTime("2026-07-10");
  const { archive } = client();
  const late = { taxAmount: 900, dueDate: "2026-06-30", paymentDate: "2026-07-10" };
  const { rows } = archive.change(createRavvedimentoF24, { ...late, taxType: "irap", period: "2025" }, partner);
  expect(rows).toMatchObject([{ tax: "irap-saldo", period: "2026" }]);
});

test("the penalty of a late payment rises with the return of its year, not after 365 days", () => {
  const rate = (taxType: RavvedimentoTaxType, dueDate: string, paymentDate: string) => {
    const { penaltyRate, penalty } = calculateRavvedimentoOperoso({
      legalInterestRate: 1.6,
      taxAmount: 10_000,
      taxType,
      dueDate,
      paymentDate,
    });
    return [penaltyRate, penalty];
  };
  expect(rate("iva_periodica", "2025-12-16", "2026-04-30")).toEqual([3.125, 312.5]);
  expect(rate("iva_periodica", "2025-12-16", "2026-06-20")).toEqual([3.5714, 357.14]);
  expect(rate("iva_periodica", "2026-01-16", "2027-03-20")).toEqual([3.125, 312.5]);
  expect(rate("ritenute", "2025-12-16", "2026-10-30")).toEqual([3.125, 312.5]);
  expect(rate("ritenute", "2025-12-16", "2026-11-10")).toEqual([3.5714, 357.14]);
  // Local taxes have no yearly return: their year runs from the day on which they were due.
  expect(rate("altro", "2025-06-16", "2026-06-16")).toEqual([3.125, 312.5]);
  expect(rate("altro", "2025-06-16", "2026-06-17")).toEqual([3.5714, 357.14]);
});
