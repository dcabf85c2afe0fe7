import { invoicePayableAmount, vatPaidByBuyer } from "../../../../shared/amounts";
import type { Invoice } from "../../../../shared/contracts";
import { vatNatures } from "../../../../shared/fiscal-catalogs";
import { formatEuro } from "../../../../shared/format";
import { invoiceTitle } from "../../../../shared/invoices";
import { descending } from "../../../../shared/lists";
import { exceeds, sumMoney } from "../../../../shared/money";
import { recordsById } from "../../../storage/remember";
import { creditsOn } from "../../accounting/settlement";
import type { AiContext } from "../context";
import type { RowsOf } from "../executor/found";
import { speaksOf } from "../executor/matching";
import { run } from "../executor/run";
import { ever, type Query, type Row } from "../query";
import { formatIsoDate, lowerFirst, upperFirst } from "../text";
import { listed } from "./labels";
import { listOf, rowLine } from "./rows";
import { namedIn, type Told } from "./told";

// Why what is paid of a document isn't its total.

interface Reasoned {
  row: Row;
  /** What is paid of it by other ways, or not at all. */
  reasons: string[];
  /** All amounts under which it may be spoken of. */
  amounts: number[];
}

function reasonedOf(row: Row, context: AiContext): Reasoned[] {
  const invoice = recordsById(context.invoices).get(row.id);
  if (!invoice || row.isApart || row.kind.includes("creditNote")) return [];
  const { totale, withholding, cycle } = invoice;
  const isSale = cycle === "attiva";
  const paid = context.payments.get(row.id) ?? [];
  const sum = sumMoney(paid, ({ amount }) => amount);
  const vat = vatPaidByBuyer(invoice);
  const withheld = withholding?.amount ?? 0;
  const isOpen = exceeds(row.left ?? 0, 0);
  const reasons = [
    exceeds(vat, 0) &&
      `l'IVA di ${formatEuro(vat)} ${isSale ? "la versa il cliente direttamente allo Stato (split payment)" : "la versi tu allo Stato, non al fornitore"}`,
    exceeds(withheld, 0) &&
      `la ritenuta d'acconto di ${formatEuro(withheld)} ${isSale ? "la trattiene il cliente e la versa allo Stato per te" : "la trattieni tu e la versi allo Stato con l'F24"}`,
    ...creditsOn(context, invoice.id).map(
      ({ note, amount }) => `la ${lowerFirst(invoiceTitle(note))} toglie ${formatEuro(amount)}`,
    ),
    isOpen &&
      exceeds(sum, 0) &&
      `${formatEuro(sum)} sono già ${isSale ? "incassati" : "pagati"} (${listed(paid.map(({ date }) => formatIsoDate(date)))})`,
    isOpen && (row.dues?.length ?? 0) > 1 && `si paga a rate, la prossima di ${formatEuro(row.dues![0]!.left!)}`,
  ].filter((one): one is string => Boolean(one));
  if (reasons.length === 0) reasons.push(...untaxed(invoice));
  const amounts = [
    totale,
    invoicePayableAmount(invoice),
    row.left ?? 0,
    sum,
    ...(row.dues ?? []).map(({ left = 0 }) => left),
  ];
  return reasons.length > 0 ? [{ row, reasons, amounts }] : [];
}

/** Why there is no VAT on it. */
function untaxed({ imposta, lines }: Invoice): string[] {
  if (exceeds(imposta, 0)) return [];
  const natures = vatNatures.filter(({ code }) => lines.some(({ vatNature }) => vatNature === code));
  return natures.map(({ code, label }) => `non c'è IVA: la natura è ${code}, ${lowerFirst(label)}`);
}

/** At which rates those lines are billed that are spoken of. */
function ratesOn({ lines }: Invoice, matter: readonly string[] = []): string {
  const own = lines.filter(({ description }) => speaksOf(matter, description));
  const rates = (own.length > 0 ? own : lines).flatMap(({ vatRate }) => vatRate || []);
  return listed([...new Set(rates)].map((rate) => `${rate}%`));
}

/** "La fattura 17 è con IVA o senza?", "l'olio lo vendo al 4?" What several have in common is said once. */
export function vatOn(query: Query, rowsOf: RowsOf, context: AiContext): Told | undefined {
  const isOfOne = query.ask === "amount" && query.only?.document?.length === 1;
  if (query.value !== "vat" || !(query.ask === "whether" || isOfOne)) return undefined;
  const invoices = recordsById(context.invoices);
  // "Le camere sono con IVA?" Their laundry tells nothing of that: a bill is for what it names first.
  const { matter } = query.only ?? {};
  const isOfThing = ({ rows, fields }: Row) =>
    !matter || rows === "sales" || speaksOf(matter, `${fields?.account} ${fields?.purpose?.split(" ")[0]}`);
  const billed = (rows: Query["rows"]) =>
    run({ ...query, rows }, rowsOf).rows.filter((row) => invoices.has(row.id) && isOfThing(row));
  const own = billed(query.rows);
  const found = latestOf(own.length > 0 ? own : billed(["sales"]), (row) => row);
  const said = found.map(({ id }) => {
    const invoice = invoices.get(id)!;
    const [reason = "non c'è IVA"] = untaxed(invoice);
    const amount = found.length === 1 ? `, ${formatEuro(invoice.imposta)},` : "";
    return exceeds(invoice.imposta, 0) ? `con IVA${amount} al ${ratesOn(invoice, query.only?.matter)}` : reason;
  });
  const lines = [...new Set(said)].flatMap((one) => [
    `${upperFirst(one)}.`,
    ...listOf(
      found.filter((_, place) => said[place] === one),
      (row) => rowLine(row, context),
    ),
  ]);
  const none = "Nei tuoi documenti non risulta, quindi non so dirti l'IVA.";
  return { text: lines.join("\n") || none, named: namedIn(found), actions: [], isEmpty: lines.length === 0 };
}

/** "Perché mi ha pagato 1.000 invece di 1.220?" */
export function reasonsOf(query: Query, rowsOf: RowsOf, context: AiContext): Told | Query | undefined {
  const { rows, only, amounts: said, time } = query;
  // "Come mai?" after a month without sales asks for no difference.
  if (!said || (said.length === 0 && !only?.party && !only?.document && !only?.matter)) return undefined;
  // "Perché la fattura di agosto non va?" It was refused.
  const refused: Query = { rows, only, ...(time && { time }), state: "refused", ask: "why" };
  if (said.length === 0 && run(refused, rowsOf).holds) return refused;
  // Amounts may be those of a bill as well as of an invoice.
  const sides: Query["rows"] = said.length > 0 ? ["sales", "purchases"] : rows;
  const among = (whose: Query["only"]) => run({ rows: sides, only: whose, ask: "number", time: ever }, rowsOf).rows;
  const own = only ? among(only) : [];
  const reasoned = (found: Row[]) => found.flatMap((row) => reasonedOf(row, context));
  const all = reasoned(own);
  const open = all.filter(({ row }) => exceeds(row.left ?? 0, 0));
  let found = withAmounts(all, said);
  // Whoever names the amounts of another document means that one.
  if (found.length === 0 && said.length > 0) found = withAmounts(reasoned(among({ company: only?.company })), said);
  if (found.length === 0) found = open.length > 0 ? open : all;
  const told = latestOf(found, ({ row }) => row);
  const lines = told.map(({ row, reasons }) => `Perché ${listed(reasons)}.\n- ${rowLine(row, context)}`);
  // "Quanto mi deve Rossi?" - "perché così poco?" Nothing was taken off: it is all that he owes.
  const [first, ...more] = own.filter(({ states }) => states.includes("open"));
  const areOfOne = first?.rows === "sales" && more.every(({ partyId }) => partyId === first.partyId);
  if (areOfOne && more.length > 0 && lines.length + said.length === 0)
    return { rows: ["sales"], state: "open", ask: "amount", only: { party: [first.partyId!] } };
  const others = latestOf(own, (row) => row);
  const none = [
    own.length > 0 ? "Nessuna differenza: conta l'intero importo." : "Non trovo un documento con questi importi.",
    ...listOf(others, (row) => rowLine(row, context)),
  ];
  return {
    text: (lines.length > 0 ? lines : none).join("\n"),
    named: namedIn(lines.length > 0 ? told.map(({ row }) => row) : others),
    actions: [],
    isEmpty: own.length + lines.length === 0,
  };
}

function latestOf<Item>(items: readonly Item[], rowOf: (item: Item) => Row): Item[] {
  return items.toSorted(descending((item) => rowOf(item).date ?? "")).slice(0, 3);
}

/** Those of which most of the amounts were said: "5.002" is said of 5.002,40 as well. */
function withAmounts(found: readonly Reasoned[], said: readonly number[]): Reasoned[] {
  const count = ({ amounts }: Reasoned) => said.filter((one) => amounts.some((own) => Math.abs(own - one) < 1)).length;
  const most = Math.max(1, ...found.map(count));
  return found.filter((one) => count(one) === most);
}
