/*
 * Follows F24 tax forms from an open deadline to a confirmed payment. computeF24OperationalItems
 * joins the computed deadlines with the F24 documents of the cash ledger: a form that pays an open
 * deadline appears under that deadline's item, another under an item of its own.
 * confirmStudioF24Payment takes such an item id and writes the movement, the paid document, a note
 * and a workflow record, after which the lists are computed again from the changed archive. The
 * day given to firmOn, or set later with vi.setSystemTime, decides what is late.
 */
import { expect, test, vi } from "vitest";
import { reverseMovement } from "../../../main/services/accounting/reversals";
import { listProfessionalCases } from "../../../main/services/studio/cases";
import { computeFiscalDeadlines, updateFiscalDeadlineStatus } from "../../../main/services/studio/deadlines";
import { computeF24OperationalItems } from "../../../main/services/studio/f24";
import { confirmStudioF24Payment } from "../../../main/services/studio/f24-payments";
import { createRavvedimentoF24 } from "../../../main/services/taxes/late-payments";
import type { CashLedgerDocument, ManualFiscalDeadline, Snapshot } from "../../../shared/contracts";
import { keeping } from "../../support/books";
import { f24Row } from "../../support/f24";
import { firmOn, partner } from "../../support/firm";

/**
 * The complete proof of payment. The tests below spoil one of its fields at a time to see which
 * one is reported as missing.
 */
const receipt = {
  attachmentName: "quietanza.pdf",
  f24DocumentType: "quietanza_addebito",
  f24Protocol: "P1",
  f24PaymentOutcome: "positivo",
} as const;

/**
 * An unpaid withholdings form of alfa for 300 euro; parts is spread last and so overrides every
 * default. amount and total are separate fields, so a case that sets only total leaves amount at
 * 300.
 */
const f24 = (parts: Partial<CashLedgerDocument>) =>
  ({
    id: "d1",
    companyId: "alfa",
    type: "f24",
    direction: "uscita",
    date: "2026-07-10",
    subjectName: "Agenzia delle Entrate",
    description: "Ritenute di giugno",
    amount: 300,
    vatRate: 0,
    total: 300,
    accountCode: "260.010",
    paymentStatus: "non_pagato",
    risk: { level: "giallo", message: "Da controllare.", reasons: [] },
    ...parts,
  }) as CashLedgerDocument;

const itemsOf = (data: Snapshot, companyId?: string) => computeF24OperationalItems(data, partner, { companyId });

test("what every client has to pay, and what is late, on chosen days", () => {
  // Keeps the deadlines that fall in the same month as the chosen day, by comparing the first
  // seven characters of the dates. Older unpaid ones would otherwise fill the list.
  const due = (day: string, companyId: string) =>
    itemsOf(firmOn(day), companyId)
      .filter(({ dueDate }) => dueDate.startsWith(day.slice(0, 7)))
      .map(({ title, amount, status }) => `${title}: ${amount} ${status}`);
  // Withholdings whose amount is not known yet are listed with 0 instead of being left out.
  expect(due("2026-07-01", "alfa")).toEqual([
    "F24 IVA 2026-06: 132 da_preparare",
    "Ritenute e contributi luglio 2026: 0 da_preparare",
  ]);
  // What is due on 16 August waits until the 20th.
  const inAugust = (status: string) => [
    `F24 IVA 2026-07: 132 ${status}`,
    `Ritenute e contributi agosto 2026: 0 ${status}`,
  ];
  expect(due("2026-08-20", "alfa")).toEqual(inAugust("da_preparare"));
  expect(due("2026-08-21", "alfa")).toEqual(inAugust("bloccato"));
  // A quarterly payer: 399.96 is 396 euro of VAT plus 1 %, which is 3.96.
  expect(due("2026-08-20", "gamma")).toEqual([
    "F24 IVA 2026 Q2: 399.96 da_preparare",
    "INPS contributi fissi 3 rata: 0 da_preparare",
  ]);
  expect(due("2026-08-31", "delta")).toEqual(["INPS contributi fissi 3 rata: 0 bloccato"]);
});

test("an F24 document tells how far its payment is", () => {
  const cases: [Partial<CashLedgerDocument>, status: string, lacks: string][] = [
    [{}, "preparato", "Manca il file"],
    [{ foreignDocument: true }, "bloccato", "Manca il file"],
    // It is paid, whatever proves it: nobody is asked to pay it again.
    [{ paymentStatus: "pagato" }, "pagato", "Manca il file"],
    [{ attachmentName: "f24.pdf" }, "allegato", "Classifica l'allegato"],
    [{ ...receipt, f24DocumentType: "modello" }, "allegato", "Il documento non prova il pagamento"],
    [{ ...receipt, f24Protocol: " " }, "allegato", "Manca il protocollo"],
    [{ ...receipt, f24PaymentOutcome: "negativo" }, "allegato", "L'esito del pagamento non risulta positivo"],
    [receipt, "allegato", "Quietanza completa"],
    [{ ...receipt, paymentStatus: "pagato", paidAt: "2026-07-16" }, "pagato", "Quietanza completa"],
  ];
  // The withholdings of July fall due on this very day, so an unpaid form does not count as late
  // yet.
  const data = firmOn("2026-07-16");
  for (const [parts, status, lacks] of cases) {
    // One that waits for its tax to be paid, and one of a month in which nothing falls due.
    const documents = [f24(parts), f24({ ...parts, id: "d2", date: "2025-01-10" })];
    const items = itemsOf({ ...data, cashLedgerDocuments: documents }, "alfa");
    const asked = "f24-deadline-ritenute-alfa-2026-07";
    // An unpaid d1 is shown under the item of the deadline it is meant for. Once paid it no longer
    // stands for an open deadline and has an item of its own.
    for (const id of [parts.paymentStatus === "pagato" ? "f24-cash-d1" : asked, "f24-cash-d2"]) {
      const item = items.find((one) => one.id === id);
      // The amount is that of the form: the July withholdings have none of their own, as the first
      // test shows.
      expect(item).toMatchObject({ status, amount: 300, detail: expect.stringContaining(lacks) });
    }
    // Exactly one of the two ids may be there, or the same tax would be asked for twice.
    expect(items.filter(({ id }) => [asked, "f24-cash-d1"].includes(id))).toHaveLength(1);
  }
});

test("a form that was prepared, but not paid by its day, is late until its receipt is there", () => {
  const statusOn = (day: string, parts: Partial<CashLedgerDocument>) => {
    const data = { ...firmOn(day), cashLedgerDocuments: [f24(parts)] };
    const item = itemsOf(data, "alfa").find(({ id }) => id === "f24-deadline-ritenute-alfa-2026-07");
    // The detail is cut at its first colon, which leaves the part with the due date and drops the
    // explanation after it.
    return [item?.status, item?.detail.split(":")[0]];
  };
  const late = ["bloccato", "F24 scaduto il 16/7/2026"];
  expect(statusOn("2026-07-16", {})[0]).toBe("preparato");
  // The form turns late the day after its due date, and an attached file that is no receipt does
  // not change that.
  expect(statusOn("2026-07-17", {})).toEqual(late);
  expect(statusOn("2026-07-17", { attachmentName: "f24.pdf" })).toEqual(late);
  expect(statusOn("2026-07-17", receipt)[0]).toBe("allegato");
  // One that was made for a late payment has a day of its own.
  const rows = [f24Row("ritenute 2026-07", 310, { surcharge: 10 })];
  // The form brings its own dueDate, which takes the place of 16 July: prepared on the 24th,
  // blocked on the 25th.
  const latePayment = { date: "2026-07-20", dueDate: "2026-07-24", total: 310, amount: 310, rows };
  expect(statusOn("2026-07-24", latePayment)[0]).toBe("preparato");
  expect(statusOn("2026-07-25", latePayment)[0]).toBe("bloccato");
});

test("a form pays the tax that it names; one of an older archive that of its title, its account or its very amount", () => {
  // Stands under every case: neither this description nor this account says which tax is paid, so
  // each case shows the effect of just what it adds.
  const general = { category: "F24 tributi", description: "Versamento tramite modello F24", accountCode: "260.001" };
  // The third column holds the types of the deadlines that a form is linked to. What pays names
  // goes before everything else: "altro" links to nothing, although account 260.010 and a total of
  // 132 each find a deadline in the cases further down. An IRES named in pays likewise wins over
  // the withholdings account.
  const cases: [date: string, parts: Partial<CashLedgerDocument>, pays: string[]][] = [
    ["2026-06-16", { pays: { tax: "ritenute", period: "2026-06" } }, ["ritenute"]],
    ["2026-06-16", { pays: { tax: "ires-saldo", period: "2026" }, accountCode: "260.010" }, ["ires"]],
    ["2026-06-16", { pays: { tax: "altro", period: "" }, accountCode: "260.010", total: 132 }, []],
    // An invoice that came later has changed the VAT of the month: its form is no second payment.
    ["2026-05-30", { pays: { tax: "iva", period: "2026-05" } }, ["f24"]],

    ["2026-05-30", { description: "F24 IVA 2026-05" }, ["f24"]],
    ["2026-06-10", { description: "IRES: saldo e primo acconto", dueDate: "2026-06-30" }, ["ires"]],
    ["2026-06-29", { accountCode: "260.010" }, ["ritenute"]],
    ["2026-06-29", { accountCode: "260.021" }, ["ires"]],
    ["2026-06-16", {}, []],
    ["2026-06-16", { category: "F24 ritenute" }, []],
    // VAT of 132 euro is open for five months, one of which falls due on the first of these days.
    ["2026-06-16", { total: 132 }, ["f24"]],
    ["2026-06-12", { total: 132 }, ["f24"]],
    ["2026-06-17", { total: 132 }, []],
    ["2026-06-16", { total: 84 }, ["tributi_locali"]],
  ];
  // An amount of 84 serves the last case, where nothing but the total can lead to the deadline.
  const imu = { id: "imu", companyId: "alfa", type: "tributi_locali", title: "IMU", status: "da_preparare" } as const;
  const manualFiscalDeadlines = [{ ...imu, amount: 84, dueDate: "2026-06-16" } as ManualFiscalDeadline];
  for (const [date, parts, pays] of cases) {
    const cashLedgerDocuments = [f24({ ...general, date, ...parts })];
    // Today is 17 June in every case and only the date of the form varies. A form of 132 euro
    // dated 12 or 16 June finds the VAT due on the 16th; dated the 17th, it finds none.
    const data = { ...firmOn("2026-06-17"), manualFiscalDeadlines, cashLedgerDocuments };
    const types = new Map(computeFiscalDeadlines(data, partner).map(({ id, type }) => [id, type]));
    const paid = itemsOf(data, "alfa").filter(({ cashDocumentId }) => cashDocumentId);
    // A form without a deadline yields an empty array, which flatMap drops. So [] in the table
    // means that the form was not linked.
    const found = paid.flatMap(({ fiscalDeadlineId }) => types.get(fiscalDeadlineId ?? "") ?? []);
    // The case is passed as the message, so that a failure tells which row of the table it was.
    expect(found, JSON.stringify([date, parts])).toEqual(pays);
  }
});

test("what is paid of a VAT leaves the list with its form, and the rest waits for another one", () => {
  const archive = keeping(firmOn("2026-06-17"));
  const may = { pays: { tax: "iva", period: "2026-05" }, accountCode: "260.001", date: "2026-06-10" };
  const list = () =>
    itemsOf(archive.data, "alfa")
      .filter(({ title }) => title.endsWith("2026-05"))
      .map(({ amount, status }) => `${amount} ${status}`);
  // Puts a form for the VAT of May, with its full receipt, in front of the ledger. parts is spread
  // last, while amount is set to the same figure as total.
  const add = (parts: Partial<CashLedgerDocument>) =>
    archive.change((draft) => {
      const amounts = { amount: parts.total, description: "F24 IVA 2026-05" };
      draft.cashLedgerDocuments.unshift(f24({ ...receipt, ...may, ...amounts, ...parts }));
    }, undefined);
  expect(list()).toEqual(["132 bloccato"]);
  add({ id: "first", total: 100 });
  // Until it is confirmed, the form of 100 stands under the whole 132 that is open for the month.
  expect(list()).toEqual(["132 allegato"]);
  const itemId = "f24-deadline-f24-iva-alfa-2026-05";
  archive.change(confirmStudioF24Payment, { itemId }, partner);
  // It was paid on the 10th, the rest is due on the 16th.
  expect(list()).toEqual(["100 confermato", "32 bloccato"]);
  add({ id: "second", total: 32 });
  // The same item id serves again: after 132 - 100 the deadline is still open for 32, and the
  // second form has taken its place under it.
  archive.change(confirmStudioF24Payment, { itemId }, partner);
  expect(list()).toEqual(["32 confermato", "100 confermato"]);
  // A sale of May that comes to light is asked for, though all that was known is confirmed.
  archive.change((draft) => {
    // A copy of the sale under a new id raises the VAT of the month from 132 to 352. Less the 100
    // and 32 already paid, 220 is left.
    const sale = draft.invoices.find(({ id }) => id === "alfa-attiva-5")!;
    draft.invoices.unshift({ ...sale, id: "found" });
  }, undefined);
  expect(list()).toEqual(["32 confermato", "100 confermato", "220 bloccato"]);
});

test("deadlines entered by hand say themselves how far they are; an annulled one asks for nothing", () => {
  // The status doubles as id, so the expected strings show directly which deadline got which
  // state.
  const entered = (["pagata", "in_attesa_f24", "completata", "annullata"] as const).map((status) => ({
    id: status,
    companyId: "beta",
    type: "tributi_locali",
    dueDate: "2026-01-12",
    status,
  }));
  // The due date keeps the other deadlines of beta out of the comparison. The completed and the
  // annulled one give no item on either day.
  const statusesOn = (day: string) => {
    const data = { ...firmOn(day), manualFiscalDeadlines: entered as ManualFiscalDeadline[] };
    const items = itemsOf(data, "beta").filter(({ dueDate }) => dueDate === "2026-01-12");
    return items.map(({ fiscalDeadlineId, status }) => `${fiscalDeadlineId} ${status}`);
  };
  expect(statusesOn("2026-01-12")).toEqual(["in_attesa_f24 preparato", "pagata pagato"]);
  // Only the one still waiting for its form turns late with time; the paid one stays paid.
  expect(statusesOn("2026-07-01")).toEqual(["in_attesa_f24 bloccato", "pagata pagato"]);
});

test("a payment is confirmed on its receipt: the bank account moves and the deadline is done", () => {
  const archive = keeping({
    ...firmOn("2026-08-20"),
    cashLedgerDocuments: [f24({ ...receipt, date: "2026-08-10" })],
  });
  const itemId = "f24-deadline-ritenute-alfa-2026-08";
  const confirm = () => archive.change(confirmStudioF24Payment, { itemId, note: " Visto " }, partner);
  // Without paidAt in the request the payment takes the current day, not the 10 August of the
  // form.
  expect(confirm()).toMatchObject({ id: itemId, status: "confermato", paidAt: "2026-08-20" });
  const [movement] = archive.data.movements;
  // The debit clears the withholdings debt on 260.010 and the credit takes the same 300 from the
  // bank on 100.001.
  expect(movement?.lines.map(({ accountCode, debit, credit }) => [accountCode, debit, credit])).toEqual([
    ["260.010", 300, 0],
    ["100.001", 0, 300],
  ]);
  // movementId ties the form to its movement; a reversal needs it to find the way back. The note
  // is stored without its outer spaces.
  expect(archive.data.cashLedgerDocuments[0]).toMatchObject({
    paymentStatus: "pagato",
    paidAt: "2026-08-20",
    movementId: movement?.id,
    notes: "Visto",
  });
  expect(archive.data.professionalNotes[0]?.content).toBe(
    `F24 confermato dal professionista. Pagamento 2026-08-20. Visto [f24-confirmed:${itemId}]`,
  );

  // Paid is paid: the tax waits no more, and its form shows that it was checked.
  const item = () => itemsOf(archive.data).find(({ cashDocumentId }) => cashDocumentId === "d1");
  expect(itemsOf(archive.data).some(({ id }) => id === itemId)).toBe(false);
  // The note may be reopened: the record still stands for the payment.
  archive.change((draft) => {
    for (const note of draft.professionalNotes) note.status = "aperta";
  }, undefined);
  expect(item()).toMatchObject({ id: "f24-cash-d1", status: "confermato" });
  // Months later the state must hold: a confirmed payment does not turn late.
  vi.setSystemTime("2026-11-01");
  expect(item()).toMatchObject({ status: "confermato" });
});

test("taking the payment of an F24 back takes its confirmation", () => {
  const archive = keeping({
    ...firmOn("2026-08-20"),
    cashLedgerDocuments: [f24({ ...receipt, date: "2026-08-10" })],
  });
  const itemId = "f24-deadline-ritenute-alfa-2026-08";
  const confirm = () => archive.change(confirmStudioF24Payment, { itemId }, partner);
  // Read through a function, since a reference taken before a change could show the earlier state.
  const form = () => archive.data.cashLedgerDocuments[0]!;
  confirm();
  expect(form()).toMatchObject({ paymentStatus: "pagato", risk: { level: "verde" } });
  // The confirmation has to come first, for it is what puts movementId on the form.
  archive.change(reverseMovement, { movementId: form().movementId! }, partner);
  expect(form()).toMatchObject({ paymentStatus: "non_pagato", risk: { level: "giallo" } });
  // The workflow record is kept and marked as annulled, not removed.
  expect(archive.data.studioWorkflowRecords).toMatchObject([{ status: "annullato" }]);
  // It waits again, and is confirmed anew once it is paid.
  expect(itemsOf(archive.data).find(({ cashDocumentId }) => cashDocumentId === "d1")).toMatchObject({
    id: itemId,
    status: "allegato",
  });
  // Marks the form as paid without a new confirmation. It then counts as "pagato" and not as
  // "confermato", so the annulled record no longer speaks for it.
  archive.change((draft) => {
    Object.assign(draft.cashLedgerDocuments[0]!, { paymentStatus: "pagato", paidAt: "2026-08-20" });
  }, undefined);
  expect(itemsOf(archive.data).find(({ cashDocumentId }) => cashDocumentId === "d1")?.status).toBe("pagato");
});

test("a late payment that is made later than it was calculated for says what is missing", () => {
  const archive = keeping(firmOn("2026-04-15"));
  // From 16 March to 15 April are 30 days, for which the form is calculated; the payment follows
  // ten days later.
  const late = { taxAmount: 1000, dueDate: "2026-03-16", paymentDate: "2026-04-15" };
  const { id } = archive.change(createRavvedimentoF24, { companyId: "alfa", taxType: "ritenute", ...late }, partner);
  // The calculated form has no receipt, and without one the confirmation would be refused. void
  // discards what Object.assign returns, so the callback returns nothing.
  archive.change((draft) => void Object.assign(draft.cashLedgerDocuments[0]!, receipt), undefined);
  vi.setSystemTime("2026-04-25");
  const item = itemsOf(archive.data, "alfa").find(({ cashDocumentId }) => cashDocumentId === id)!;
  // 13.89 + 1.75 is 15.64, less the 12.50 + 1.32 = 13.82 on the form: 1.82 is missing. \s also
  // matches the non-breaking space that number formatting may put before the euro sign.
  expect(item.detail).toMatch(/^Calcolato per il 15\/4\/2026: oggi mancano 1,82\s€/);
  // The shortfall does not stop the confirmation; it stays visible as a yellow risk on the
  // document.
  archive.change(confirmStudioF24Payment, { itemId: item.id, paidAt: "2026-04-25" }, partner);
  // 40 days: 13.89 and 1.75 in place of 12.50 and 1.32.
  expect(archive.data.cashLedgerDocuments[0]!.risk).toMatchObject({
    level: "giallo",
    reasons: [expect.stringMatching(/calcolato per il 15\/4\/2026 e pagato dopo.*mancano 1,82\s€/)],
  });
});

test("a part of a tax leaves the rest open, and the firm's check of a payment can be taken back", () => {
  const entered = { id: "imu", companyId: "beta", type: "tributi_locali", title: "IMU", amount: 1000 };
  const deadline = { ...entered, dueDate: "2026-06-16", period: "2026-06", status: "da_preparare" };
  // The row names the same tax and period as the deadline but covers only 400 of its 1000 euro.
  const rows = [f24Row("imu 2026-06", 400)];
  const archive = keeping({
    ...firmOn("2026-06-20"),
    manualFiscalDeadlines: [deadline as ManualFiscalDeadline],
    cashLedgerDocuments: [f24({ ...receipt, companyId: "beta", date: "2026-06-16", total: 400, rows })],
  });
  // Gives three views of one tax: the amount still listed, the state of the form, and whether the
  // deadline is among the open cases of the firm.
  const state = () => {
    const listed = computeFiscalDeadlines(archive.data, partner).find(({ id }) => id === "imu");
    const form = itemsOf(archive.data).find(({ cashDocumentId }) => cashDocumentId === "d1");
    const waits = listProfessionalCases(archive.data, partner, {}).some(({ id }) => id === "deadline:imu");
    return [listed?.amount, form?.status, waits];
  };
  archive.change(confirmStudioF24Payment, { itemId: "f24-deadline-imu" }, partner);
  // 1000 - 400 leaves 600, so the case stays open although the form itself is confirmed.
  expect(state()).toEqual([600, "confermato", true]);
  const setStatus = (status: "completata" | "da_verificare") =>
    archive.change(updateFiscalDeadlineStatus, { deadlineId: "imu", status }, partner);
  setStatus("da_verificare");
  // Setting the deadline back to be checked takes the firm's confirmation from the form, but not
  // the payment: 600 is still what remains.
  expect(state()).toEqual([600, "pagato", true]);
  // The firm may know of a reduction.
  setStatus("completata");
  // A deadline the firm declares completed shows its full 1000 again and leaves the open cases,
  // though only 400 were paid.
  expect(state()).toEqual([1000, "pagato", false]);
  // The deadline is done, so the form is now reached under its own id. Confirming it leaves the
  // deadline as it was.
  archive.change(confirmStudioF24Payment, { itemId: "f24-cash-d1" }, partner);
  expect(state()).toEqual([1000, "confermato", false]);
});

test("a payment without proof is not confirmed", () => {
  // Ties the form to the withholdings by name. In the last case the account is 999.999 and could
  // not lead to the deadline, so the item would not be found and the wrong error would come up.
  const withholdings = { pays: { tax: "ritenute", period: "2026-07" } };
  // Each row holds the form, or none at all, what the request adds, and a part of the expected
  // message. The form is dated 10 July, so a payment on the 9th comes one day too early, and 31
  // February is not a day of the calendar.
  const cases: [Partial<CashLedgerDocument> | undefined, { protocol?: string; paidAt?: string }, reason: string][] = [
    [undefined, {}, "Prepara e collega prima il modello F24"],
    [{ ...receipt, total: 0 }, {}, "Importo F24 non valido"],
    [{ ...receipt, attachmentName: undefined }, {}, "Allega la quietanza F24"],
    [{ ...receipt, f24DocumentType: "ricevuta_controllo" }, {}, "non e classificato come quietanza F24"],
    [{ ...receipt, f24Protocol: undefined }, { protocol: " " }, "Inserisci il protocollo"],
    [{ ...receipt, f24PaymentOutcome: "da_verificare" }, {}, "L'esito della quietanza non risulta positivo"],
    [receipt, { paidAt: "2026-02-31" }, "Data pagamento F24 non valida"],
    [receipt, { paidAt: "2026-07-09" }, "non puo precedere la data del documento"],
    [{ ...receipt, ...withholdings, accountCode: "999.999" }, {}, "Conti non presenti nel piano dei conti: 999.999"],
  ];
  for (const [parts, request, reason] of cases) {
    const archive = keeping({ ...firmOn("2026-07-16"), cashLedgerDocuments: parts ? [f24(parts)] : [] });
    const before = archive.data;
    const itemId = "f24-deadline-ritenute-alfa-2026-07";
    expect(() => archive.change(confirmStudioF24Payment, { ...request, itemId }, partner)).toThrow(reason);
    // toBe compares identity: after a refusal the archive must still hold the very same object,
    // with no half-written movement or note.
    expect(archive.data).toBe(before);
  }
});

test("a late payment settles the debt of its own tax; penalty and interest are costs", () => {
  // Each row gives the company, the kind of tax, its debt account, the tax and the cost. Thirty
  // days late, 1000 euro cost 12.50 + 1.32 = 13.82, and 132 euro cost 1.65 + 0.17 = 1.82. Direct
  // taxes use another account for gamma than for alfa.
  const cases = [
    ["alfa", "ritenute", "260.010", 1000, 13.82],
    ["alfa", "iva_periodica", "260.001", 132, 1.82],
    ["alfa", "imposte_dirette", "260.021", 1000, 13.82],
    ["gamma", "imposte_dirette", "260.020", 1000, 13.82],
  ] as const;
  for (const [companyId, taxType, debt, taxAmount, cost] of cases) {
    const archive = keeping(firmOn("2026-04-15"));
    const late = { companyId, taxType, taxAmount, dueDate: "2026-03-16", paymentDate: "2026-04-15" };
    const { id } = archive.change(createRavvedimentoF24, late, partner);
    archive.change((draft) => void Object.assign(draft.cashLedgerDocuments[0]!, receipt), undefined);
    // Found by the document, since the item's own id depends on whether the form is linked to a
    // deadline.
    const item = itemsOf(archive.data, companyId).find(({ cashDocumentId }) => cashDocumentId === id)!;
    // The withholdings that fall due in the month of the late payment are still to be paid.
    expect(item.fiscalDeadlineId ?? "").not.toContain("2026-04");
    archive.change(confirmStudioF24Payment, { itemId: item.id }, partner);
    const lines = archive.data.movements[0]!.lines;
    // The debt is cleared by the bare tax alone, while the bank pays both: for the first row 1000
    // + 13.82 = 1013.82.
    expect(lines.map(({ accountCode, debit, credit }) => [accountCode, debit, credit])).toEqual([
      [debt, taxAmount, 0],
      ["680.001", cost, 0],
      ["100.001", 0, taxAmount + cost],
    ]);
  }
});

test("the 1 % of a quarter that is paid late is a cost as well, and nothing of its VAT is left", () => {
  const archive = keeping(firmOn("2026-06-17"));
  const late = { companyId: "beta", taxType: "iva_periodica", period: "2026 Q1", taxAmount: 399.96 } as const;
  // 396 euro of VAT with 3.96 of interest; thirty days later 5.00 of penalty and 0.53 of interest on both.
  archive.change(createRavvedimentoF24, { ...late, dueDate: "2026-05-18", paymentDate: "2026-06-17" }, partner);
  archive.change((draft) => void Object.assign(draft.cashLedgerDocuments[0]!, receipt), undefined);
  // The deadline of a quarter carries the quarter's last month in its id, here March.
  const asked = () =>
    itemsOf(archive.data, "beta").find(({ fiscalDeadlineId }) => fiscalDeadlineId?.endsWith("2026-03"));
  // The item shows the 399.96 of the deadline, not the 405.49 that the form comes to.
  expect(asked()).toMatchObject({ amount: 399.96, status: "allegato" });
  archive.change(confirmStudioF24Payment, { itemId: asked()!.id }, partner);
  // The 3.96 is booked as a cost and not against the VAT debt: 3.96 + 5.00 + 0.53 = 9.49, and with
  // the 396 of VAT the bank pays 405.49.
  expect(
    archive.data.movements[0]!.lines.map(({ accountCode, debit, credit }) => [accountCode, debit, credit]),
  ).toEqual([
    ["260.001", 396, 0],
    ["680.001", 9.49, 0],
    ["100.001", 0, 405.49],
  ]);
  expect(asked()).toBeUndefined();
});

test("who prepares a form anew because he pays late is told that the first one is too much", () => {
  // Both forms name the same tax and month, which is how the second is recognised as a replacement
  // for the first.
  const pays = { tax: "iva", period: "2026-06" };
  const first = f24({ description: "F24 IVA 2026-06", total: 132, amount: 132, pays });
  const archive = keeping({ ...firmOn("2026-07-20"), cashLedgerDocuments: [first] });
  const late = { companyId: "alfa", taxType: "iva_periodica", taxAmount: 132, pays } as const;
  archive.change(createRavvedimentoF24, { ...late, dueDate: "2026-07-16", paymentDate: "2026-07-20" }, partner);
  // Both items bear the same title, so they are told apart by their document. Of the detail only
  // the first sentence is compared. The first form is past its 16 July by now, yet the hint about
  // the duplicate comes before that of being late.
  const details = itemsOf(archive.data, "alfa")
    .filter(({ title }) => title === "F24 IVA 2026-06")
    .map(({ cashDocumentId, detail }) => [cashDocumentId === first.id, detail.split(".")[0]]);
  // Penalty and interest on top are no reason to doubt the amount of the other.
  expect(details).toEqual([
    [true, "Per lo stesso tributo e pronto un altro F24: storna quello che non versi"],
    [false, "F24 pronto, da versare entro il 20/7/2026"],
  ]);
});
