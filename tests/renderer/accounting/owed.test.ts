/*
 * Carries one invoice through its states, from draft to credited, and demands the same open amount
 * from the views, reports and assistant that name it. Each table row gives the invoices, what was
 * collected of f1, and the result split into what the journal holds and what is still to be
 * posted. archiveWith first collects on a posted f1 and then swaps in the row's invoices, so money
 * can rest on an invoice that was refused later. The same data then feed the renderer through the
 * app state and the services directly, so a rule changed in one place alone shows up as a
 * difference.
 */
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { settleInvoice } from "../../../main/services/accounting/payments";
import { listSettledInvoices } from "../../../main/services/accounting/settlement";
import { answerQuery } from "../../../main/services/assistant/answering";
import type { Query } from "../../../main/services/assistant/query";
import { companyAging } from "../../../main/services/studio/aging";
import { renderOpenItemsTab } from "../../../renderer/accounting/open-items";
import { renderDashboardView } from "../../../renderer/dashboard/dashboard-view";
import { openInvoiceDocument } from "../../../renderer/invoicing/detail";
import { renderInvoicesView } from "../../../renderer/invoicing/invoices-view";
import { computeManagementKpis } from "../../../renderer/management/analysis";
import { resetAppState } from "../../../renderer/records/state";
import { renderCounterpartiesView } from "../../../renderer/registries/counterparties-view";
import type { Markup } from "../../../renderer/ui/html";
import type { Invoice, Scope, SessionUser } from "../../../shared/contracts";
import { formatEuro } from "../../../shared/format";
import { contextOf } from "../../support/assistant";
import { accountant, books, invoice, keeping } from "../../support/books";

// What is open of an invoice, asked of every view that names it.

beforeEach(() => {
  // The day is fixed within 2026, the managementYear handed to the state below, so the figures do
  // not depend on when the tests run.
  vi.useFakeTimers({ now: new Date("2026-05-15T12:00:00+01:00") });
});

afterEach(() => vi.useRealTimers());

/**
 * These wider rights go to the assistant's question at the end; listSettledInvoices gets the plain
 * accountant.
 */
const rights: Scope = {
  ...accountant,
  permissionCodes: ["accounting:manage", "invoice:manage"],
  enabledModules: ["fatture"],
};

const delivered = { state: "consegnata", sdiState: "consegnata" } as const;
/**
 * The id has to match the movement that archiveWith puts in the journal, as that link is what
 * makes f1 a posted invoice.
 */
const posted = { ...delivered, accountingMovementId: "m1" };
const refused = { state: "scartata", sdiState: "scartata" } as const;
const replacing = { id: "f2", number: "2", replacesInvoiceId: "f1" };
/**
 * The credit note takes 220 from the 1220 of f1, which leaves the 1000 expected in the two
 * credited rows.
 */
const note = { id: "n1", number: "3", type: "TD04", relatedInvoiceId: "f1", amountDue: 220, totale: 220 };

/** What is collected is collected while the invoice stands in the journal, as it is before its state changes. */
function archiveWith(invoices: Partial<Invoice>[], collected: number) {
  // The ledger starts with f1 posted as m1 whatever the row asks for, so that settleInvoice finds
  // an invoice it can collect on.
  const ledger = keeping(
    books({
      users: [{ ...accountant, fullName: "Anna Bianchi" }],
      invoices: [invoice(posted)],
      movements: [{ id: "m1", companyId: "alfa", invoiceId: "f1", lines: [] }],
    }),
  );
  const payment = { invoiceId: "f1", date: "2026-04-01", amount: collected, accountCode: "100.001" };
  // Rows without a collection skip the call, so no payment of zero is ever attempted.
  if (collected > 0) ledger.change(settleInvoice, payment);
  // The movements, including the collection, stay as the ledger has them; the invoices alone are
  // replaced by those of the row.
  return { ...ledger.data, invoices: invoices.map(invoice) };
}

/**
 * Tags become spaces so that neighbouring cells do not run together. The second pattern folds
 * plain spaces and line breaks, not \s, because a non-breaking space, as currency formatting may
 * put before the euro sign, has to survive to match formatEuro.
 */
const textOf = ({ text }: Markup) =>
  text
    .replace(/<[^>]*>/g, " ")
    .replace(/[ \n]+/g, " ")
    .trim();

// The last two numbers are what is open in the journal and what is still to post. Partly paid
// leaves 1220 - 500 = 720 in the journal. A refused invoice is owed nothing, so 500 already
// collected turns into -500. Where a delivered invoice replaces it, the 500 count towards the new
// one: 0 in the journal and 720 to post.
test.each<[name: string, invoices: Partial<Invoice>[], collected: number, inJournal: number, toPost: number]>([
  ["drafted", [{ state: "bozza", sdiState: "non_inviata" }], 0, 0, 0],
  ["issued, not sent", [{ state: "emessa", sdiState: "non_inviata" }], 0, 0, 0],
  ["delivered", [delivered], 0, 0, 1220],
  ["posted", [posted], 0, 1220, 0],
  ["partly paid", [posted], 500, 720, 0],
  ["paid", [posted], 1220, 0, 0],
  ["refused", [refused], 0, 0, 0],
  ["refused when a part was collected", [refused], 500, -500, 0],
  [
    "replaced by a draft",
    [
      { ...refused, state: "archiviata" },
      { ...replacing, state: "bozza", sdiState: "non_inviata" },
    ],
    0,
    0,
    0,
  ],
  [
    "replaced when a part was collected",
    [
      { ...refused, state: "archiviata" },
      { ...delivered, ...replacing },
    ],
    500,
    0,
    720,
  ],
  ["credited", [posted, { ...delivered, ...note }], 0, 1000, 0],
  ["credited before it is posted", [delivered, { ...delivered, ...note }], 0, 0, 1000],
])("an invoice that is %s", (_, invoices, collected, inJournal, toPost) => {
  const data = archiveWith(invoices, collected);
  const total = formatEuro(inJournal + toPost);
  // The second half appears only with something to post, and filter(Boolean) drops the false left
  // otherwise. With 0 and 720 the text is the formatted zero, then "e 1 da registrare:" and the
  // formatted 720.
  const figure = [formatEuro(inJournal), toPost > 0 && `e 1 da registrare: ${formatEuro(toPost)}`]
    .filter(Boolean)
    .join(" ");

  // The renderer gets its settled amounts from listSettledInvoices over the same data, so both
  // sides start from one ledger.
  resetAppState({
    ...{ companies: data.companies, customers: data.customers, invoices: data.invoices, managementYear: 2026 },
    settledInvoices: listSettledInvoices(data, accountant, {}),
    session: { ...accountant, scope: "platform" } as unknown as SessionUser,
  });
  const view = textOf(renderDashboardView());
  // The words after the figure close the match: an unexpected "e 1 da registrare" between them
  // would make it fail.
  expect(view).toContain(`Fatture attive aperte ${figure} Fatture passive`);
  expect(textOf(renderOpenItemsTab().above as Markup)).toContain(`Crediti aperti ${figure} `);
  expect(textOf(renderCounterpartiesView())).toContain(`Crediti aperti ${figure} `);
  expect(formatEuro(computeManagementKpis().receivable)).toBe(total);

  // The pattern admits a minus sign, for the invoice on which more was collected than is owed.
  const listed = [...renderInvoicesView().text.matchAll(/Residuo (-?[\d.,]+\s€)/g)].map(([, amount]) => amount);
  // Each invoice has to show a Residuo in its detail; without a match the index on null throws and
  // the row fails.
  const detailed = data.invoices.map(
    ({ id }) => /Residuo (-?[\d.,]+\s€)/.exec(textOf(openInvoiceDocument(id)!.body as Markup))![1],
  );
  // No row has both amounts different from zero, so at most one invoice is open and its remainder
  // equals the total. The zeros of the others are filtered out before comparing.
  const open = inJournal + toPost === 0 ? [] : [total];
  expect(listed.filter((amount) => amount !== formatEuro(0))).toEqual(open);
  expect(detailed.filter((amount) => amount !== formatEuro(0))).toEqual(open);

  // The client's report names the same.
  expect(formatEuro(companyAging(data, "alfa").receivablesTotal)).toBe(total);

  const owed = { rows: ["sales"], state: "open", ask: "amount" } satisfies Query;
  const answer = answerQuery(owed, contextOf(data, "user-anna", "alfa", rights));
  expect(answer.text).toContain(`Da incassare, Alfa Srl: ${total}`);
});
