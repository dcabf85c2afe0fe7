/*
 * Tests the draft logic without a browser: draftFigures works out total, net and taxable amounts,
 * and checkedInvoiceDraft either returns what is to be sent or throws the first problem it meets.
 * Cases are mostly built by changing one valid draft of 1000 plus 22% VAT, due in a single
 * instalment of 1220. Defaults for new lines depend on the shared appState, which is therefore
 * reset before each test.
 */
import { beforeEach, expect, test } from "vitest";
import { checkedInvoiceDraft, draftFigures, type InvoiceDraft } from "../../../renderer/invoicing/draft";
import { defaultInvoiceLine } from "../../../renderer/invoicing/editor";
import { appState, resetAppState } from "../../../renderer/records/state";
import { startingCompany } from "../../../shared/companies";
import type { Invoice } from "../../../shared/contracts";
import { invoice } from "../../support/books";

const line = { description: "Consulenza", quantity: 1, unitPrice: 1000, vatRate: 22 };
const withholding = { type: "RT01", rate: 20, paymentReason: "A" };
const pensionFund = { fundType: "TC01", rate: 4, vatRate: 22, withholdingApplied: true };

/**
 * The change replaces whole top-level fields and is not merged any deeper. The instalment stays at
 * 1220 when the lines change, so a case with another net brings its own plan where the two are
 * compared.
 */
function draft(change: Partial<InvoiceDraft> = {}): InvoiceDraft {
  return {
    customerId: "rossi",
    issueDate: "2026-03-10",
    dueDate: "2026-04-10",
    type: "TD01",
    paymentMode: "MP05",
    paymentTerms: "TP02",
    lines: [line],
    installments: [{ dueDate: "2026-04-10", amount: 1220 }],
    ...change,
  };
}

beforeEach(() => resetAppState({}));

test("a pension fund that is subject to withholding enters its base; what is typed goes before what follows", () => {
  // The fund adds 4% of 1000, which is 40. Withholding then takes 20% of 1040, which is 208. The
  // total is 1040 plus 22% VAT, 1268.80, and the net is 1268.80 - 208 = 1060.80.
  expect(draftFigures(draft({ withholding, pensionFund }))).toMatchObject({
    total: 1268.8,
    netDue: 1060.8,
    pensionFund: { taxableAmount: 1000, contributionAmount: 40 },
    withholding: { taxableAmount: 1040, amount: 208 },
  });
  // A typed zero counts as an amount, not as a missing one: the fund drops out and the total falls
  // back to 1220. Withholding takes 20% of the typed 500, so 1220 - 100 = 1120 remains.
  const typed = {
    withholding: { ...withholding, taxableAmount: 500 },
    pensionFund: { ...pensionFund, taxableAmount: 0 },
  };
  expect(draftFigures(draft(typed))).toMatchObject({ total: 1220, netDue: 1120 });
});

test("a note on a part of an invoice computes fund and withholding on that part", () => {
  const expenses = { ...line, id: "l2", unitPrice: 100, vatRate: 0, vatNature: "N1" };
  const lines = [{ ...line, id: "l1", unitPrice: 3000 }, expenses];
  // Dividing by 25 and by 5 gives 4% and 20%, the rates declared at the top. Change a rate there
  // and these divisors have to follow.
  const corrected = (fundBase: number, withheldBase: number) =>
    invoice({
      lines,
      pensionFund: {
        ...pensionFund,
        withholdingApplied: false,
        taxableAmount: fundBase,
        contributionAmount: fundBase / 25,
      },
      withholding: { ...withholding, taxableAmount: withheldBase, amount: withheldBase / 5 },
    });
  // The last figure is what is withheld on a note of 500. Where the origin withheld on all its
  // fees, that is 20% of 500 = 100; where it withheld on 1500 of 3000, only half of the note
  // counts, 20% of 250 = 50. A base of 3100 covers every line, so the expenses do not thin out the
  // share.
  const cases: [name: string, corrected: Invoice, withheld: number][] = [
    ["on the fees", corrected(3000, 3000), 100],
    ["on the expenses as well", corrected(3100, 3100), 100],
    ["on half of the fees", corrected(3000, 1500), 50],
  ];
  for (const [name, origin, withheld] of cases) {
    const { withholding, pensionFund } = origin;
    // The copied bases are cleared so that they are worked out anew for the note. Left in place
    // they would count as typed and win over its lines.
    const charges = {
      withholding: { ...withholding!, taxableAmount: undefined },
      pensionFund: { ...pensionFund!, taxableAmount: undefined },
    };
    const half = draft({ type: "TD04", lines: [{ ...line, unitPrice: 500 }], ...charges, corrected: origin });
    // The fund adds 4% of 500 = 20, and 520 plus 22% VAT is 634.40 in all three cases; only the
    // withheld part differs.
    expect(draftFigures(half), name).toMatchObject({
      total: 634.4,
      netDue: 634.4 - withheld,
      pensionFund: { taxableAmount: 500, contributionAmount: 20 },
      withholding: { amount: withheld },
    });
    // A note on all the lines has to arrive at the very bases and amounts of the invoice that it
    // corrects.
    expect(draftFigures({ ...half, lines }), name).toMatchObject({ withholding, pensionFund });
  }
});

test("many lines with fractions of a cent come to what the services count", () => {
  // Each line comes to 0.999 and is rounded to 1.00 before adding up: 20.00 plus 4.40 VAT is
  // 24.40. Rounding only at the end would give 19.98 + 4.40 = 24.38, two cents off and more than
  // the plan may differ.
  const lines = Array.from({ length: 20 }, () => ({ ...line, quantity: 3, unitPrice: 0.333 }));
  const sent = checkedInvoiceDraft(
    draft({ lines, installments: [{ dueDate: "2026-04-10", amount: 24.4 }] }),
    undefined,
  );
  expect(sent).toMatchObject({ bolloVirtuale: false, bolloAmount: 0, lines });
});

/**
 * This invoice was delivered and can be corrected. The table below passes undefined in its place,
 * which is why its TD04 row is refused.
 */
const origin = invoice({ sdiState: "consegnata", state: "consegnata" });

test.each<[change: Partial<InvoiceDraft>, problem: string | undefined]>([
  [{}, undefined],
  [{ installments: [{ dueDate: "2026-04-10", amount: 1219.99 }] }, undefined],
  [
    { installments: [{ dueDate: "2026-04-10", amount: 1219.98 }] },
    "Il piano rate (1.219,98\u00a0€) deve coincidere con il netto da incassare (1.220,00\u00a0€).",
  ],
  [{ type: "TD04", lines: [] }, "Seleziona una fattura attiva originaria valida prima di creare la nota."],
  [{ lines: [] }, "Inserisci almeno una riga nel documento."],
  [{ lines: [line, { ...line, description: "" }] }, "Riga 2: inserisci la descrizione."],
  [{ lines: [{ ...line, quantity: 0 }] }, "Riga 1: la quantita deve essere maggiore di zero."],
  [{ lines: [{ ...line, unitPrice: Number.NaN }] }, "Riga 1: il prezzo non puo essere negativo."],
  [{ lines: [{ ...line, vatRate: 101 }] }, "Riga 1: aliquota IVA non valida."],
  [
    { lines: [line, { ...line, vatRate: 0 }, { ...line, quantity: 0 }] },
    "Riga 2: seleziona la natura IVA per l'aliquota 0%.",
  ],
  [{ pensionFund: { ...pensionFund, taxableAmount: -1 } }, "L'imponibile della cassa previdenziale non e valido."],
  [{ pensionFund: { ...pensionFund, rate: 0 } }, "Inserisci un'aliquota valida per la cassa previdenziale."],
  [
    { pensionFund: { ...pensionFund, vatRate: 0 } },
    "Seleziona la natura IVA applicabile alla cassa previdenziale con aliquota 0%.",
  ],
  [{ withholding: { ...withholding, taxableAmount: 0 } }, "L'imponibile della ritenuta deve essere maggiore di zero."],
  [{ withholding: { ...withholding, rate: 101 } }, "Inserisci un'aliquota valida per la ritenuta."],
  [
    {
      withholding: { ...withholding, paymentReason: "ZO" },
      installments: [{ dueDate: "2026-04-10", amount: 1020 }],
    },
    "La causale pagamento della ritenuta deve essere una lettera da A a Z.",
  ],
  [
    { withholding: { ...withholding, paymentReason: "1" }, dueDate: "2026-03-09" },
    "La causale pagamento della ritenuta deve contenere uno o due caratteri alfabetici.",
  ],
  [{ dueDate: "2026-03-09" }, "La scadenza non puo precedere la data di emissione."],
  [{ installments: [{ dueDate: "2026-03-09", amount: 1220 }] }, "La rata 1 non puo scadere prima dell'emissione."],
  [{ installments: [{ dueDate: "", amount: 1220 }] }, "Rata 1: inserisci la scadenza."],
  [
    { installments: [draft().installments[0]!, { dueDate: "2026-05-10", amount: 0 }] },
    "Rata 2: inserisci un importo maggiore di zero.",
  ],
])("a draft with %j: %s", (change, problem) => {
  const check = () => checkedInvoiceDraft(draft(change), undefined);
  // The matcher compares the entire message, whereas a plain string would be content with a part
  // of it.
  if (problem) expect(check).toThrow(expect.objectContaining({ message: problem }));
  else expect(check).not.toThrow();
});

test("a note needs an invoice that was sent and still stands", () => {
  const note = draft({ type: "TD04", relatedInvoiceId: origin.id });
  expect(checkedInvoiceDraft(note, origin)).toMatchObject({ relatedInvoiceId: origin.id });
  // Only the state changes here, while sdiState still says delivered: a discarded invoice cannot
  // be corrected all the same.
  expect(() => checkedInvoiceDraft(note, { ...origin, state: "scartata" })).toThrow("fattura attiva originaria valida");
});

test("under the flat rate only the integration of a purchase bears VAT", () => {
  resetAppState({ companies: [{ ...startingCompany(), accountingRegime: "forfettario" }] });
  appState.session = { scope: "platform" } as never;
  expect(defaultInvoiceLine()).toMatchObject({ vatRate: 0, vatNature: "N2.2" });
  // The type is not passed in: defaultInvoiceLine reads it from appState, as it does the company's
  // regime.
  appState.invoiceDraftType = "TD17";
  expect(defaultInvoiceLine()).toMatchObject({ vatRate: 22 });
});

test("what is to be paid follows from what a document belongs together with", () => {
  const received = invoice({ cycle: "passiva", customerId: "rossi" });
  const credit = [{ ...line, unitPrice: -150 }];
  // The net is what the supplier is to get, so a service from abroad costs 1000 and its VAT of 220
  // stays out. An invoice or credit note that was received already carries its own amount, and
  // integrating it adds 0. A credit of 150 on a received invoice does count, as -150.
  const cases: [what: string, draft: Partial<InvoiceDraft>, netDue: number, hasPlan: boolean][] = [
    ["a service from abroad", { type: "TD17" }, 1000, true],
    ["the VAT of an invoice that was received", { type: "TD16", integrated: received }, 0, false],
    ["a credit", { type: "TD17", lines: credit }, -150, false],
    ["a credit on an invoice", { type: "TD16", lines: credit, integrated: received }, -150, false],
    [
      "a credit note that was received",
      { type: "TD16", lines: credit, integrated: { ...received, type: "TD04" } },
      0,
      false,
    ],
    ["a gift", { type: "TD27" }, 0, false],
  ];
  for (const [what, change, netDue, hasPlan] of cases) {
    expect(draftFigures(draft(change)), what).toMatchObject({ netDue, hasPlan });
    // Without a plan, an instalment of 0 or -150 must not stop the draft, although the table above
    // refuses an instalment of 0 on an ordinary invoice.
    expect(
      checkedInvoiceDraft(draft({ ...change, installments: [{ dueDate: "2026-04-10", amount: netDue }] }), undefined)
        .lines,
      what,
    ).toHaveLength(1);
  }
});
