/*
 * Checks the text that answers a query over several documents, with no question being read: each
 * row supplies the query itself, and the Italian question only names the test. A small set of
 * sales, purchases, credit notes and unsent invoices is built, then settled through the real
 * payment operation, and the resulting books go to answerQuery. All rows expect figures from this
 * same set, so changing one document or payment can shift many answers.
 */
import { expect, test } from "vitest";
import { settleInvoice } from "../../../main/services/accounting/payments";
import { answerQuery } from "../../../main/services/assistant/answering";
import type { Query } from "../../../main/services/assistant/query";
import type { Invoice } from "../../../shared/contracts";
import { contextOf } from "../../support/assistant";
import { invoice, keeping } from "../../support/books";
import { firmOn, partner } from "../../support/firm";

// What is told of several documents at once, on 15 September 2026.

function sold(
  id: string,
  customerId: string,
  issueDate: string,
  dueDate: string,
  net: number,
  more: Partial<Invoice> = {},
) {
  const lines = [{ id: "1", description: "Consulenza", quantity: 1, unitPrice: net, vatRate: 22 }];
  const amounts = { imponibile: net, imposta: net * 0.22, totale: net * 1.22, amountDue: net * 1.22 };
  // The extra fields come last so that they can replace the lines, the type or the cycle. Credit
  // notes keep positive amounts here; it is their type TD04 that makes the answers subtract them.
  return invoice({ id, number: id, customerId, issueDate, dueDate, lines, ...amounts, ...more });
}
/**
 * The net given here must equal the one passed to sold, since the totals are worked out from that
 * and not from the lines.
 */
const line = (description: string, net: number) => ({
  lines: [{ id: "1", description, quantity: 1, unitPrice: net, vatRate: 22 }],
});
const unsent = { state: "xml_generato", sdiState: "non_inviata" } as const;

/** Rossi has paid late and doesn't come any more, Bianchi owes most, Verdi has got most invoices. */
function contextOfTrade() {
  // The day decides what is late: invoice 2 fell due on 10 July, 67 days earlier, while invoice 3
  // is due on 20 October and merely open.
  const firm = firmOn("2026-09-15");
  // The amounts open to Bianchi recur in many rows. Invoice 2 is 1.098,00 € with VAT, less 122,00
  // € of credit note 4, which leaves 976,00 € overdue; invoice 3 adds 610,00 €, in all 1.586,00 €.
  // Hence the share of 61,5% and the average of 793,00 €. These documents are tied to an
  // accounting movement, so the firm must have at least one.
  const invoices = [
    sold("1", "Rossi", "2025-02-10", "2025-03-10", 200),
    sold("2", "Bianchi", "2026-06-10", "2026-07-10", 900),
    sold("3", "Bianchi", "2026-06-20", "2026-10-20", 500, line("Corso di agosto 2026", 500)),
    sold("4", "Bianchi", "2026-07-01", "2026-07-01", 100, { type: "TD04" }),
    sold("5", "Verdi", "2026-08-01", "2026-08-31", 100, line("Corso di luglio 2026", 100)),
    sold("6", "Verdi", "2026-08-03", "2026-08-31", 100),
    sold("7", "Verdi", "2026-08-05", "2026-08-31", 100),
    sold("10", "Neri", "2026-07-20", "2026-08-20", 50, { cycle: "passiva" }),
    sold("11", "Rossi", "2024-03-01", "2024-03-01", 50, { type: "TD04" }),
  ].map((one) => ({ ...one, accountingMovementId: firm.movements[0]!.id }));
  // These carry no movement and stay out of the sums, which is why Verdi has three invoices and
  // not five. Invoice 12 is named apart as not counting yet. Refused on 2 April, it had to be sent
  // again within five days, hence the 07/04/2026 expected as the earliest deadline.
  const toSend = [
    sold("8", "Verdi", "2026-09-10", "2026-10-10", 100, unsent),
    sold("9", "Verdi", "2026-09-14", "2026-10-14", 100, unsent),
    sold("12", "Rossi", "2026-04-01", "2026-05-01", 100, {
      state: "scartata",
      sdiState: "scartata",
      refusedAt: "2026-04-02",
    }),
  ];
  // With the cash ledger documents emptied, the money that comes in or goes out on invoices is
  // what is paid below.
  const archive = keeping({ ...firm, cashLedgerDocuments: [], invoices: [...invoices, ...toSend] });
  // The amount is paid on each invoice named and isn't divided among them.
  const pay = (date: string, amount: number, ...ids: string[]) => {
    for (const invoiceId of ids)
      archive.change(settleInvoice, { invoiceId, date, amount, accountCode: "100.001" }, partner);
  };
  // Due on 10/03/2025, so this is 31 days late, the only late payment among the sales.
  pay("2025-04-10", 244, "1");
  // Three times 122,00 € make August's 366,00 €, all before the due date; the purchase paid next
  // takes off 61,00 € and leaves 305,00 €.
  pay("2026-08-20", 122, "5", "6", "7");
  pay("2026-08-20", 61, "10");
  // Settling a credit note on a sale gives money back, so March 2024 must show a repayment and no
  // income.
  pay("2024-03-10", 61, "11");
  // The data is read only after the payments, so that the context contains them.
  return contextOf(archive.data, "partner", "alfa");
}

/**
 * "own" goes by the document's or payment's own date. Rows that need the due date or the date of
 * the invoice paid write "due" or "billed" instead.
 */
const during = (from: string, to: string): Query["time"] => ({ periods: [{ from, to }], by: "own" });
const ever = during("", "");
const august = during("2026-08-01", "2026-08-31");
const most = (of: "amount" | "number" | "days", count?: number) => ({ which: "most" as const, of, count });
/**
 * The least date puts first whoever has been away longest, which is Rossi, last seen on
 * 10/02/2025.
 */
const longestAway = { which: "least", of: "date" } as const;
/**
 * Inside contextOfTrade the same name means the list of documents, not this filter.
 */
const invoices = { kind: ["invoice"] } satisfies Query["only"];

// An expected string is the beginning of the answer, and a regular expression is used where later
// lines or their order matter. Averages leave out the month that is running: five invoices and
// 1.600,00 € over January to August make 0,6 invoices and 200,00 € a month. Descriptions that
// differ only by month are one thing sold, so the two courses add up to 600,00 €.
test.each<[asked: string, query: Partial<Query>, told: string | RegExp]>([
  ["Il cliente con più fatture?", { per: "party", first: most("number") }, "Verdi: 3 fatture, 300,00 € senza IVA"],
  ["Il mese con più fatture?", { per: "month", first: most("number") }, "agosto 2026: 3 fatture, 300,00 €"],
  [
    "I primi due clienti?",
    { per: "party", first: most("amount", 2), time: ever },
    /^Bianchi: .*\nVendite.*:\n- Bianchi: .*\n- Verdi: .*$/,
  ],
  [
    "Le due fatture più alte?",
    { first: most("amount", 2) },
    /^Fattura 2\/.*\nVendite.*:\n- Fattura 2\/.*\n- Fattura 3\/.*\nNon contano/,
  ],
  [
    "Chi non ha comprato ad agosto?",
    { state: "missing", per: "party", time: august },
    /^Senza vendite, .*: 2 clienti\.\n- Rossi: l'ultima volta il 10\/02\/2025\n- Bianchi: l'ultima volta il 20\/06\/2026$/,
  ],
  [
    "Chi non ha comprato dal 2025? All have.",
    { state: "missing", per: "party", time: during("2025-01-01", "2026-12-31") },
    "Tutti hanno comprato. Vendite",
  ],
  [
    "Che mesi sono senza fatture? July has a credit note alone.",
    { state: "missing", per: "month", time: during("2026-05-01", "2026-12-31") },
    /: 2 mesi\.\n- maggio 2026\n- luglio 2026$/,
  ],
  [
    "Mancano mesi nel 2025? Of those before the first invoice nothing is known.",
    { state: "missing", per: "month", time: during("2025-01-01", "2025-12-31") },
    /^Prima di febbraio 2025 non c'è niente\. .*: 10 mesi\.\n- marzo 2025\n/,
  ],
  [
    "Chi non compra più?",
    { per: "party", first: longestAway },
    /^Rossi: l'ultima .*\nVendite.*:\n- Rossi: .*\nNon conta ancora: Fattura 12\//,
  ],
  [
    "Chi non ha comprato ad aprile? Whose invoice of then was refused is told so.",
    { state: "missing", per: "party", time: during("2026-04-01", "2026-04-30") },
    /: 1 cliente\.\n- Rossi: l'ultima volta il 10\/02\/2025\nNon conta ancora: Fattura 12\/.*scartata/,
  ],
  ["Quanti non comprano più?", { ask: "number", per: "party", first: longestAway }, "1 cliente. Rossi: l'ultima"],
  [
    "Chi, senza Rossi, non compra più? None was away for long.",
    { per: "party", first: longestAway, only: { without: ["Rossi"] } },
    "Nessuno manca da più di sei mesi. Bianchi: l'ultima volta il 01/07/2026",
  ],
  [
    "Chi ho perso quest'anno? Whoever has bought before.",
    { per: "party", first: longestAway, time: during("2026-01-01", "2026-12-31") },
    /: 1 cliente\.\n- Rossi: l'ultima volta il 10\/02\/2025/,
  ],
  [
    "Rossi ha pagato a febbraio? Nothing came then, and its invoice was paid later.",
    { rows: ["collections"], ask: "whether", only: { party: ["Rossi"] }, time: during("2025-02-01", "2025-02-28") },
    /^Incassi, Rossi.*febbraio 2025: 0,00 €.*\nSulle fatture di febbraio 2025: .*Fattura 1\/.*incassata il 10\/04\/2025/,
  ],
  [
    "Quanto ho incassato delle fatture di febbraio? All of it, though it came in April.",
    { rows: ["collections"], time: { ...during("2025-02-01", "2025-02-28")!, by: "billed" } },
    /sulle fatture di febbraio 2025: 244,00 €/,
  ],
  ["Chi ha pagato tutto?", { state: "paid", per: "party" }, /^(?!.*Bianchi).*\n- Verdi: .*\n- Rossi: /],
  [
    "Ho fatto più fatture ad agosto che a giugno?",
    { ask: "number", only: invoices, time: august, against: { time: { from: "2026-06-01", to: "2026-06-30" } } },
    /^1 in più\. .*\(3 fatture\)\.\nNel periodo giugno 2026: .*\(2 fatture\)/,
  ],
  ["L'ultima fattura? No sum of the year stands before it.", { first: { which: "last", of: "date" } }, /^Fattura 7\//],
  ["La fattura più alta di Rossi? Of all years.", { first: most("amount"), only: { party: ["Rossi"] } }, /Fattura 1\//],
  [
    "Crediti per mese? They come in when they fall due.",
    { state: "open", per: "month" },
    /^Da incassare, .*, per scadenza: .*\n- luglio 2026: 976,00 € .*\n- ottobre 2026: 610,00 €/,
  ],
  [
    "Entro quando mando le fatture?",
    { state: "unsent", ask: "when" },
    /^07\/04\/2026, già passato\. .*\n- Fattura 12\/.*\n- Fattura 8\/.*\n- Fattura 9\//,
  ],
  [
    "Fatture sopra i 600 euro? One of 610 with its VAT is.",
    { atLeast: { amount: 600 } },
    /\(2 fatture\)\.\n- Fattura 3\//,
  ],
  ["Quanto devo avere?", { state: "open" }, /: 1\.586,00 € \(.*\), di cui 976,00 € già scaduti \(1\)\./],
  [
    "Quanto è scaduto?",
    { state: "late" },
    /: 976,00 € \(1 fattura\)\.\n.* 122,00 € compensati con nota di credito 4\/2026/,
  ],
  [
    "Quanto è scaduto, in percentuale?",
    { state: "late", value: "share" },
    "61,5% di tutto quello che è aperto (1.586,00 €)",
  ],
  ["L'importo medio dei crediti?", { state: "open", ask: "average" }, /: in media 793,00 € a fattura\.$/],
  [
    "Entrate e uscite di agosto?",
    { rows: ["collections", "payments"], time: august },
    /incassi 366,00 € .*; pagamenti 61,00 € .*; 305,00 € in più in entrata\.\n/,
  ],
  [
    "Gli incassi di marzo 2024? What was paid back is none.",
    { rows: ["collections"], time: during("2024-03-01", "2024-03-31") },
    /\(1 restituzione\)\.\n- Nota di credito .*: restituiti il 10\/03\/2024/,
  ],
  [
    "Quante fatture faccio in media al mese?",
    { ask: "average", per: "month", only: invoices },
    /: in media 0,6 fatture al mese, 200,00 €/,
  ],
  [
    "Quante fatture per cliente?",
    { ask: "number", per: "party", only: invoices },
    /: 5 fatture e 1 nota di credito, 1\.600,00 € .*\n- Verdi: 3 fatture, .*\n- Bianchi: 2 fatture/,
  ],
  [
    "Cosa vendo di più? A month tells no thing apart.",
    { per: "account", first: most("amount"), time: ever },
    /^Consulenza: 1\.300,00 € .*\n- Corso: 600,00 € .*$/s,
  ],
  [
    "Chi paga in ritardo?",
    { rows: ["collections"], value: "days", per: "party", first: most("days"), time: ever },
    /^Adesso in ritardo: Bianchi da 67 giorni .* Finora: Rossi: 31 giorni di ritardo.*\nIncassi.*:\n- Rossi: .*$/,
  ],
  [
    "Il cliente che ha comprato di meno? With an invoice that was refused it is another one.",
    { per: "party", first: { which: "least", of: "amount" }, time: during("2026-01-01", "2026-12-31") },
    /^Verdi: 300,00 € .*\nNon contano ancora: .*Fattura 12\//,
  ],
  [
    "Rossi mi deve qualcosa?",
    { state: "open", ask: "whether", only: { party: ["Rossi"] } },
    /^Tutto pagato\. .*\nNon conta ancora: Fattura 12\//s,
  ],
  [
    "Perché la fattura di aprile a Rossi non va?",
    { ask: "why", amounts: [], only: { party: ["Rossi"] }, time: during("2026-04-01", "2026-04-30") },
    /^Il motivo non è registrato qui: .*\n- Fattura 12\/.*scartata/,
  ],
  [
    "Fatture scadute questo mese?",
    { state: "late", ask: "whether", time: { periods: [{ from: "2026-09-01", to: "2026-09-30" }], by: "due" } },
    /\nGià scaduti da prima: 976,00 € /,
  ],
  [
    "Bianchi è in ritardo? What is to be given back to him is taken off.",
    { state: "late", ask: "whether", only: { party: ["Bianchi"] } },
    /^Ci sono ritardi\. .*: da incassare 976,00 €/,
  ],
  [
    "Le fatture pagate in ritardo?",
    { state: "delayed" },
    /^1 incassata in ritardo, 1 ancora aperta\. .*\n- Fattura 1\/.*\n- Fattura 2\//,
  ],
  [
    "I clienti pagano puntuali?",
    { state: "inTime", ask: "whether" },
    /^No\. 1 incassata in ritardo, 1 ancora aperta\. .*: restano 976,00 € \(1 fattura\), già scaduti\./,
  ],
  [
    "Cosa non è ancora scaduto?",
    { state: "open", time: { periods: [{ from: "2026-09-15", to: "" }], by: "due" } },
    /^Da incassare, .*, non ancora scaduti: 610,00 € \(1 fattura\)\.\n- Fattura 3\/.*\nNon contano/,
  ],
  [
    "Quanto resta in banca, pagati i fornitori?",
    { rows: ["money", "purchases"], state: "open" },
    "In banca e in cassa, secondo la contabilità - Da pagare ai fornitori",
  ],
  [
    "Di chi è l'ultima fattura ricevuta?",
    { rows: ["purchases"], ask: ["party"], first: { which: "last", of: "date" } },
    "Fattura 10/2026 del 20/07/2026: di Neri. ",
  ],
  [
    "Cosa ho venduto a Bianchi?",
    { ask: ["purpose"], only: { party: ["Bianchi"] } },
    /^Vendite, Bianchi, .*: per Consulenza e per Corso di agosto 2026\.\n/,
  ],
  [
    "Con che clienti sono in perdita? A supplier is none.",
    { rows: ["result"], per: "party", atMost: { amount: 0 } },
    /, in perdita: nessuno\.$/,
  ],
])("%s", (_asked, query, told) => {
  // A row states only what differs from asking for the amount of sales, and its fields win because
  // they are spread last. The books are built anew for each row.
  const { text } = answerQuery({ rows: ["sales"], ask: "amount", ...query }, contextOfTrade());
  const said = text.replaceAll("\u00a0", " ");
  // In the patterns a dot doesn't cross a line break unless the s flag is set, so each \n pins an
  // entry to a line of its own, and a closing $ forbids further lines.
  if (typeof told === "string") expect(said.slice(0, told.length)).toBe(told);
  else expect(said).toMatch(told);
});
