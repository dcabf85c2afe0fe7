/*
 * Takes VAT periods through their life, from calculation to closing, reopening and closing again,
 * and prepares late payments with penalty and interest. Each test keeps one archive and sends it
 * one change after another, so a later expectation depends on the steps before it. Refused changes
 * throw at once, which is why they are wrapped in functions or caught.
 */
import { expect, test } from "vitest";
import { reverseCashDocument } from "../../../main/services/accounting/reversals";
import { createRavvedimentoF24 } from "../../../main/services/taxes/late-payments";
import {
  closeVatLiquidation,
  generateVatLiquidation,
  reopenVatLiquidation,
} from "../../../main/services/vat/liquidations";
import type { Company } from "../../../shared/contracts";
import { userGuidanceFromError } from "../../../shared/user-guidance";
import { books, invoice, keeping } from "../../support/books";

const quarterly = { id: "alfa", ragioneSociale: "Alfa", ivaPeriodicity: "trimestrale" } as Company;

test("a quarter has one liquidation, whichever of its months is asked for", () => {
  const archive = keeping(
    books({
      companies: [quarterly],
      invoices: [
        invoice({ id: "f1", issueDate: "2026-04-10" }),
        invoice({ id: "f2", issueDate: "2026-06-10", cycle: "passiva", imposta: 220 }),
        invoice({ id: "f3", issueDate: "2026-05-10", type: "TD04" }),
      ],
    }),
  );
  // April and June belong to the same quarter, so the second calculation takes the place of the
  // first. The credit note f3 cancels the sale f1, which makes salesVat 0, and the purchase leaves
  // 0 - 220 = -220.
  archive.change(generateVatLiquidation, { period: "2026-04" });
  const latest = archive.change(generateVatLiquidation, { period: "2026-06" });
  expect(latest).toMatchObject({ salesVat: 0, purchaseVat: 220, balance: -220, status: "calcolata" });
  expect(archive.data.vatLiquidations).toEqual([latest]);
});

test("a period closes once its documents are posted, and reopens for a reason", () => {
  // f1 is posted, and the rejected f2 and the archived f3 don't hold up the closing, though
  // neither has a movement. That leaves the draft f4, the "1 fattura" of the first refusal.
  const sent = invoice({ id: "f1", issueDate: "2026-04-10", accountingMovementId: "m1" });
  const archive = keeping(
    books({
      companies: [quarterly],
      invoices: [
        sent,
        invoice({ id: "f2", issueDate: "2026-05-10", state: "scartata" }),
        invoice({ id: "f3", issueDate: "2026-05-10", state: "archiviata" }),
        invoice({ id: "f4", issueDate: "2026-06-10", state: "bozza", sdiState: "non_inviata" }),
      ],
    }),
  );
  const { id: liquidationId } = archive.change(generateVatLiquidation, { period: "2026-04" });
  // What is advised is what the invoice lacks: a draft is sent, a purchase only posted.
  const advice = () => {
    try {
      return archive.change(closeVatLiquidation, { liquidationId });
    } catch (refusal) {
      return userGuidanceFromError(refusal);
    }
  };
  expect(advice()).toMatchObject({ code: "PERIOD_UNSENT", message: expect.stringContaining("1 fattura") });
  archive.change((draft) => {
    // Index 3 is f4. As a delivered purchase it has nothing left to send, so the reason moves on
    // from PERIOD_UNSENT to PERIOD_UNPOSTED.
    Object.assign(draft.invoices[3]!, { cycle: "passiva", state: "xml_generato", sdiState: "consegnata" });
  }, undefined);
  expect(advice()).toMatchObject({ code: "PERIOD_UNPOSTED" });

  archive.change((draft) => {
    draft.invoices[3]!.accountingMovementId = "m4";
  }, undefined);
  const closed = archive.change(closeVatLiquidation, { liquidationId });
  expect(closed).toMatchObject({ status: "chiusa", closedByName: "Anna Bianchi" });
  const events = archive.data.securityEvents.length;
  // Closing a closed period gives back the same result and adds no security event.
  expect(archive.change(closeVatLiquidation, { liquidationId })).toEqual(closed);
  expect(archive.data.securityEvents).toHaveLength(events);

  // The text is nine characters long, but seven without the spaces around it, one short of the
  // minimum.
  expect(() => archive.change(reopenVatLiquidation, { liquidationId, reason: " 1234567 " })).toThrow("almeno 8");
  const reopened = archive.change(reopenVatLiquidation, { liquidationId, reason: " Fattura tardiva " });
  // Reopening keeps the time of the earlier closing; the next closing removes the reason.
  expect(reopened).toMatchObject({ status: "calcolata", reopenReason: "Fattura tardiva", closedAt: closed.closedAt });
  expect(archive.change(closeVatLiquidation, { liquidationId })).not.toHaveProperty("reopenReason");
});

test("a late payment is prepared once for each tax, code and amount", () => {
  const archive = keeping(books());
  // Thirty days late: the total is 1000 + 12.50 + 1.32 = 1013.82, where 12.50 is 1.25% of the tax.
  const late = { taxAmount: 1000, taxCode: "6006", dueDate: "2026-03-16", paymentDate: "2026-04-15" };
  const document = archive.change(createRavvedimentoF24, late);
  expect(document).toMatchObject({
    description: "F24 ravvedimento IVA periodica / annuale - 2026-03",
    total: 1013.82,
    f24Protocol: "RAVV-2026-0001",
    notes:
      "Erario 6006 1.000,00\u00a0€ - Tributo originario | Erario 8904 12,50\u00a0€ - Sanzione ridotta | Erario 1991 1,32\u00a0€ - Interessi da ravvedimento",
  });
  // The same request finds the document that exists. Once that is reversed it no longer counts,
  // and a new one is made.
  expect(archive.change(createRavvedimentoF24, late).id).toBe(document.id);
  archive.change(reverseCashDocument, { documentId: document.id });
  expect(archive.change(createRavvedimentoF24, late).id).not.toBe(document.id);
  // The reversed document keeps its number, so a third document gets 0003. Another company starts
  // its own count at 0001.
  expect(archive.change(createRavvedimentoF24, { ...late, taxCode: "6007" }).f24Protocol).toBe("RAVV-2026-0003");
  expect(archive.change(createRavvedimentoF24, { ...late, companyId: "beta" }).f24Protocol).toBe("RAVV-2026-0001");
  expect(() => archive.change(createRavvedimentoF24, { ...late, taxType: "inps" })).toThrow("elementi bloccanti");
});
