/*
 * Makes the rows for companies, customers and suppliers, money accounts, fixed assets and journal
 * movements. Each maker reads the context and returns new rows, spreading the shared blank first
 * so that its own values win over the empty defaults. Balances of money take one of two paths,
 * today's from the balance sheet and a past day's from the journal, and both end in the same row
 * builder, so their ids and signs agree. Nothing is kept between calls.
 */
import { isMoneyAccount } from "../../../../shared/accounts";
import { isVatRelevantInvoice } from "../../../../shared/amounts";
import { counterpartyOperationalKind } from "../../../../shared/cash";
import { accountingRegimeOn, vatPeriodicityOf } from "../../../../shared/companies";
import type { BalanceLine, Company, Counterparty, InvoiceCycle } from "../../../../shared/contracts";
import { todayUtc } from "../../../../shared/dates";
import { groupBy } from "../../../../shared/lists";
import { roundMoney } from "../../../../shared/money";
import { netDebit } from "../../balance/account-balances";
import type { AiContext } from "../context";
import { unbalancedMovements } from "../figures";
import type { Kind, Row } from "../query";

// Whom one deals with, and what one has.

const blank = { matter: [], net: 0, total: 0, states: [] } satisfies Partial<Row>;

/**
 * Empty pieces drop out before joining, so no stray comma or brackets remain: without a street,
 * "20100", "Milano" and "MI" give "20100 Milano (MI)".
 */
function addressOf({ indirizzo, cap, comune, provincia }: Company | Counterparty): string {
  return [indirizzo, [cap, comune, provincia && `(${provincia})`].filter(Boolean).join(" ")].filter(Boolean).join(", ");
}

export function companyRows({ companies }: AiContext): Row[] {
  const today = todayUtc();
  return [...companies.values()].map((company): Row => {
    const { id, ragioneSociale, pec, email, telefono, partitaIva, codiceFiscale, codiceSdi, iban, ateco } = company;
    const regime = accountingRegimeOn(company, today);
    // A forfettario company gets no rhythm: it then drops out of the row's kinds, while the field
    // still says "non da liquidare".
    const vatRhythm = regime === "forfettario" ? undefined : vatPeriodicityOf(company, today);
    return {
      ...blank,
      rows: "companies",
      id,
      title: ragioneSociale,
      companyId: id,
      // "Clienti senza dipendenti"
      matter: company.hasEmployees ? ["Dipendenti"] : [],
      kind: [regime, vatRhythm, company.hasEmployees ? ("dipendenti" as const) : undefined].filter(
        (kind): kind is Exclude<typeof kind, undefined> => kind !== undefined,
      ),
      fields: {
        ...{
          pec,
          email,
          iban,
          ateco,
          phone: telefono,
          vatNumber: partitaIva,
          taxCode: codiceFiscale,
          sdiCode: codiceSdi,
        },
        ...{ address: addressOf(company), regime, vatRhythm: vatRhythm ?? "non da liquidare" },
      },
    };
  });
}

/**
 * The keys must cover whatever counterpartyOperationalKind returns, as the lookup below asserts
 * that it finds one. A party of both sorts carries both kinds, so it turns up among customers and
 * among suppliers.
 */
const kindsOfParty: Record<string, Kind[]> = {
  cliente: ["customer"],
  fornitore: ["supplier"],
  entrambi: ["customer", "supplier"],
};

export function partyRows({ customers, invoices }: AiContext): Row[] {
  // Grouped once, so that the invoices aren't searched again for each party. The cycles found in
  // them go into the party's kind together with the one entered for it.
  const dealings = groupBy(invoices, ({ customerId }) => customerId);
  return customers.map((party): Row => {
    const { id, companyId, kind, denominazione, pec, email, partitaIva, codiceFiscale, codiceSdi } = party;
    const ofParty = dealings.get(id) ?? [];
    const cycles = new Set<InvoiceCycle>(ofParty.map(({ cycle }) => cycle));
    return {
      ...blank,
      rows: "parties",
      id,
      title: denominazione,
      companyId,
      partyId: id,
      partyName: denominazione,
      kind: kindsOfParty[counterpartyOperationalKind(kind, cycles)]!,
      // The day on which one first dealt with him: "clienti nuovi". Nobody has sold anything with a draft.
      date: ofParty.flatMap((one) => (isVatRelevantInvoice(one) ? one.issueDate : [])).sort()[0],
      fields: {
        ...{ pec, email, vatNumber: partitaIva, taxCode: codiceFiscale, sdiCode: codiceSdi },
        address: addressOf(party),
      },
    };
  });
}

/** What the books have on the accounts of banks and of the cash box; an overdrawn one stands among the debts. */
export function moneyRows(context: AiContext): Row[] {
  const today = todayUtc();
  return [...context.companies.keys()].flatMap((companyId) => {
    // With several companies each balance comes from that client's own context, with one from the
    // context itself. Without a balance both lists are empty and the company gets no row.
    const { assets = [], liabilities = [] } =
      (context.companyCount > 1 ? context.ofClient(companyId) : context).balance ?? {};
    // Debts are turned negative so that money adds up across accounts: an overdraft of 500 among
    // the liabilities becomes -500, and beside 800 in another bank the sum is 300.
    const debts = liabilities.map((line) => ({ ...line, amount: -line.amount }));
    return [...assets, ...debts]
      .filter(({ code }) => isMoneyAccount(code))
      .map((line) => moneyRow(companyId, line, today));
  });
}

/**
 * The company is part of the id because two companies may use the same account code. Any label
 * with "cassa" in it, in whatever case, makes the row cash, all others bank.
 */
function moneyRow(companyId: string, { code, label, amount }: BalanceLine, date: string): Row {
  return {
    ...blank,
    rows: "money",
    id: `${companyId} ${code}`,
    title: `${label} (${code})`,
    companyId,
    kind: [/cassa/i.test(label) ? "cash" : "bank"],
    date,
    net: amount,
    total: amount,
  };
}

/** The same on the evening of a day that is past, added up from the journal. */
export function moneyOfDay({ companies, balancesOn, accounts }: AiContext, day: string): Row[] {
  return [...companies.keys()].flatMap((companyId) => {
    const balances = balancesOn(companyId, day);
    // Only accounts that have a balance on that day give a row, so one without any is left out and
    // not shown as zero. Debit less credit already makes an overdrawn account negative.
    return accounts
      .filter(({ code }) => isMoneyAccount(code) && balances.has(code))
      .map(({ code, description }) =>
        moneyRow(companyId, { code, label: description, amount: netDebit(balances, code) }, day),
      );
  });
}

/**
 * The net is what is still to be depreciated, the total what was paid: 1,000 with 400 depreciated
 * gives 600 and 1,000.
 */
export function assetRows({ fixedAssets }: AiContext): Row[] {
  return fixedAssets.map(
    ({
      id,
      companyId,
      description,
      purchaseDate,
      supplierId,
      supplierName,
      historicalCost,
      accumulatedDepreciation,
    }): Row => ({
      ...blank,
      rows: "assets",
      id,
      title: description,
      companyId,
      partyId: supplierId,
      partyName: supplierName,
      matter: [description],
      kind: [],
      date: purchaseDate,
      net: roundMoney(historicalCost - accumulatedDepreciation),
      total: historicalCost,
    }),
  );
}

export function journalRows({ movements }: AiContext): Row[] {
  // Membership goes by object, not by id, so these must be the very movements that are mapped
  // below.
  const unbalanced = new Set(unbalancedMovements(movements));
  return movements.map((movement): Row => {
    const { id, companyId, date, description, lines } = movement;
    // Only the debit side is added, as in a balanced movement debit less credit would be zero:
    // debits of 100 and 22 against a credit of 122 give 122.
    const amount = lines.reduce((sum, { debit }) => sum + debit, 0);
    return {
      ...blank,
      rows: "journal",
      id,
      title: description,
      companyId,
      matter: [description],
      kind: [],
      date,
      net: roundMoney(amount),
      total: roundMoney(amount),
      states: [unbalanced.has(movement) ? "open" : "done"],
    };
  });
}
