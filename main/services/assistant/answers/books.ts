/*
 * Answers questions on the books: whether the journal balances, what was spent or taken in without
 * an invoice, how assets are written off, and what bank and till hold. The answers filter the
 * records of the context by the period or the words of the question and put sums and lines into
 * Italian sentences; nothing is written back. Receipts and the note on takings share one selection
 * of documents. For depreciation the plan of a single named asset is tried first, and the shares
 * of the year follow if that gives nothing.
 */
import type { CashLedgerDocument } from "../../../../shared/contracts";
import { formatEuro } from "../../../../shared/format";
import { descending } from "../../../../shared/lists";
import { agree, exceeds, roundMoney, sumMoney } from "../../../../shared/money";
import { counted } from "../../../../shared/text";
import type { AiContext } from "../context";
import { journalSides, unbalancedMovements } from "../figures";
import { openBankItems } from "../open-work";
import { isEnough } from "../reading/dealings";
import { type AskedPeriod, isWithin, monthsOf, thisYear, usualYear } from "../reading/periods";
import type { Reading } from "../reading/reading";
import { plainText } from "../reading/words";
import { hasModule } from "../roles";
import { conciseAnswer, formatIsoDate } from "../text";
import { type Answer, placeOf } from "./answer";
import { listOf, overdueText, readLine, speaksOf, sumsOf } from "./invoices";
import { professionalLine } from "./parts";
import { accruals } from "./rules";
import { asksYesOrNo } from "./verdict";

// The journal and the bank.

export function journalAnswer({ time }: Reading, context: AiContext): Answer {
  const period = time?.period;
  // Without a period all movements count, and the label is left out of the sentences.
  const movements = period ? context.movements.filter(({ date }) => isWithin(period, date)) : context.movements;
  const { debit, credit } = journalSides(movements);
  // Looked for apart from the totals: one movement with 10 too much in Dare and another with 10
  // too much in Avere leave the totals equal, and the advice below still has to name the first of
  // them.
  const unbalanced = unbalancedMovements(movements);
  const when = period ? `, ${period.label}` : "";
  // Rounded because subtracting decimals leaves traces: 0.3 - 0.1 gives 0.19999999999999998.
  const totals = `Dare ${formatEuro(debit)}, Avere ${formatEuro(credit)}, differenza ${formatEuro(roundMoney(debit - credit))}`;
  return {
    said: agree(debit, credit)
      ? `La prima nota quadra${when}: ${counted(movements.length, "movimento", "movimenti")}, Dare e Avere ${formatEuro(debit)}.`
      : `La prima nota non quadra${when}: differenza ${formatEuro(roundMoney(debit - credit))}, movimenti da correggere ${unbalanced.length}.`,
    parts: {
      situation: agree(debit, credit)
        ? `${period ? `${period.label}: ` : ""}La prima nota risulta quadrata: ${totals} su ${movements.length} movimenti.`
        : `La prima nota non quadra: ${totals}. Movimenti non bilanciati: ${unbalanced.length}.`,
      missing:
        movements.length > 0
          ? "La quadratura matematica non conferma competenza, correttezza dei conti o completezza dei documenti."
          : "Non risultano movimenti contabili da analizzare.",
      action: unbalanced[0]
        ? `Apri il movimento '${unbalanced[0].description}' e correggi le righe Dare/Avere senza forzare la differenza.`
        : "Esegui controllo conti, allegati e competenza prima di chiudere il periodo.",
      professional: professionalLine(context, unbalanced.length > 0),
    },
  };
}

/**
 * F24 and bank statements are left out: the one pays taxes, the other repeats movements, and
 * neither is an expense or a taking. The rest is sorted newest first, an order that both sides
 * keep.
 */
function withoutInvoice(period: AskedPeriod, { cashDocuments }: AiContext) {
  const found = cashDocuments
    .filter(({ type, date }) => type !== "f24" && type !== "estratto_conto" && isWithin(period, date))
    .sort(descending(({ date }) => date));
  // Splits the same documents by direction, so that list and total of a side can't drift apart.
  const ofSide = (side: CashLedgerDocument["direction"]) => {
    const documents = found.filter(({ direction }) => direction === side);
    return { documents, total: sumMoney(documents, ({ total }) => total) };
  };
  return { found, spent: ofSide("uscita"), received: ofSide("entrata") };
}

/** What a shop took in then is no invoice, and is told beside them. */
export function takingsText(period: AskedPeriod, context: AiContext): string {
  const { total } = withoutInvoice(period, context).received;
  // Begins with a space because it is added to a sentence that is already there; with no takings
  // it is empty and leaves no trace.
  return exceeds(total, 0) ? ` Corrispettivi, oltre alle fatture: ${formatEuro(total)} con IVA.` : "";
}

/** Receipts that a shop gives are its takings, those that it gets are expenses. */
const ofTakings = /\b(?:corrispettiv|incass|chiusur|battut|emess|vendut|(?:ho|abbiamo|ha) fatt)/;

/** What was spent and taken in without an invoice. */
export function receiptsAnswer(reading: Reading, context: AiContext): Answer {
  // A question without a time is read for the usual year.
  const period = reading.time?.period ?? usualYear();
  const { found, spent, received } = withoutInvoice(period, context);
  const isOfTakings = ofTakings.test(reading.plain);
  // The plain text has spaces for apostrophes, so "c'è" is looked for as "c e". A question for the
  // sum may also name takings, but it gets no yes or no.
  const asksWhether = asksYesOrNo(reading) && /\b(?:c e|ci sono|sono|ho|abbiamo|risult\w+)\b/.test(reading.plain);
  const sumOf = ({ documents, total }: typeof spent) => `${formatEuro(total)} (${documents.length})`;
  // Told beside the expenses when there is any, with the number of documents in brackets. It isn't
  // subtracted from what was spent.
  const income = received.documents.length > 0 ? `; incassi ${sumOf(received)}` : "";
  const takings = received.documents.length > 0 ? sumOf(received) : "nessuno registrato in Telvara";
  // Asked for takings, the list holds those alone. Otherwise it holds all documents found, those
  // of income too, while the sentence keeps the two sums apart.
  return {
    verdict: isOfTakings && asksWhether ? (received.documents.length > 0 ? "Si" : "No") : undefined,
    said: isOfTakings
      ? `${readLine(period.label, "corrispettivi (incassi con lo scontrino)")}: ${takings}.`
      : `${readLine(period.label, "scontrini, ricevute e altre spese senza fattura")}: ${sumOf(spent)}${income}.`,
    parts: {
      situation:
        listOf(
          isOfTakings ? received.documents : found,
          ({ date, subjectName, description, total }) =>
            `${formatIsoDate(date)} ${subjectName === description ? subjectName : `${subjectName}, ${description}`}: ${formatEuro(total)}`,
          "altri",
          12,
        ) || "nessun documento nei dati visibili.",
      missing: isOfTakings
        ? "Contano gli incassi inseriti in Telvara: quelli che stanno solo nel registratore di cassa non compaiono, neanche nell'IVA."
        : "Contano i documenti inseriti in Telvara: scontrini non caricati non compaiono.",
      action: 'Apri "Spese, F24 e banca" per aggiungerne o allegare il file.',
      professional: professionalLine(context, false),
    },
    actions: [placeOf("open-cash", "Apri spese, F24 e banca", "cash", context)],
  };
}

/**
 * Beginnings of words again, but the plural "costi" is shut out: "costo" and "costato" ask for the
 * price of a thing, "costi" doesn't count as such.
 */
const ofPurchase = /\b(?:pagat|cost(?!i\b)|prezz|comprat|acquist|spes[oa])/;

function assetsNamed({ plain }: Reading, { fixedAssets }: AiContext) {
  // Words of up to three letters are dropped, so articles and prepositions match no description.
  // One longer word is enough, and several assets may be found by it.
  const words = plain.split(" ").filter((word) => word.length > 3);
  return fixedAssets.filter(({ description }) => words.some((word) => speaksOf([word], description)));
}

const asksForYears = /\b(?:quanti anni|(?:all|l|ogni|per) anno|annu\w+|quando finisce|fino a quando)\b/;

/** "In quanti anni scarico il furgone?", "quanto si ammortizza all'anno?": by the plan of that very van. */
export function planOfAsset(reading: Reading, context: AiContext): Answer | undefined {
  // One asset and no more has to be meant: with none, with two, or with an empty plan the result
  // is undefined, and the caller goes on to its own answer. The sentence below needs at least one
  // share in the plan for its first and last year.
  const [asset, ...others] = asksForYears.test(plainText(reading.text)) ? assetsNamed(reading, context) : [];
  if (!asset || others.length > 0 || asset.plan.length === 0) return undefined;
  const { description, plan, annualShare, depreciationRate, historicalCost } = asset;
  // A plan with five shares from 2024 to 2028 is told as "in 5 anni", from the first to the last
  // entry; this relies on the plan being in order of years.
  return {
    said: `${description}: in ${plan.length} anni, ${formatEuro(annualShare)} l'anno dal ${plan[0]!.year} al ${plan.at(-1)!.year} (il ${depreciationRate}% di ${formatEuro(historicalCost)}).`,
    text: "Per il fisco nel primo anno conta la meta della quota (art. 102 del TUIR): lo considera la dichiarazione dei redditi.",
  };
}

/** The shares of a year by the plans of the assets, of those that are named or of all. */
export function depreciationAnswer(reading: Reading, context: AiContext): Answer {
  // Whoever lacks the accounting module must not see the shares, so this returns before any asset
  // is read.
  if (!hasModule(context, "contabilita")) {
    const own = "Le quote dei tuoi cespiti le vede chi tiene la contabilita.";
    return { text: conciseAnswer([own, ...accruals(reading, context)]) };
  }
  const plan = planOfAsset(reading, context);
  if (plan) return plan;
  const { time, plain } = reading;
  const period = time?.period ?? thisYear();
  // A period from November 2024 to February 2025 gives both years, and the full share of each:
  // shares belong to years and aren't divided by months.
  const years = new Set(monthsOf(period).map((month) => Number(month.slice(0, 4))));
  const named = assetsNamed(reading, context);
  // If no asset is recognised in the question, those of the whole context are taken.
  const shares = (named.length > 0 ? named : context.fixedAssets).flatMap((asset) =>
    asset.plan.filter(({ year }) => years.has(year)).map((share) => ({ ...share, asset })),
  );
  const toPost = shares.filter(({ status }) => status === "pianificata");
  // Three shares with one still planned are "in parte". Without shares this would say "gia
  // registrato", but then the sentence says "nessuna quota" and doesn't use it.
  const standing =
    toPost.length === 0 ? "gia registrato" : toPost.length === shares.length ? "non ancora registrato" : "in parte";
  // "E dopo quanto rimane?"
  const last = Math.max(...years);
  if (named.length > 0 && /\b(?:rest|riman)\w+/.test(plainText(reading.text))) {
    // Strictly later years: of five shares of 1000 from 2024 to 2028, asked for 2025, those of
    // 2026 to 2028 remain, 3000 in all. Whether they are posted makes no difference.
    const later = named.flatMap((asset) => asset.plan.filter(({ year }) => year > last));
    const names = named.map(({ description }) => description).join(" e ");
    return {
      said: `${names}: dopo il ${last} restano ${formatEuro(sumMoney(later, ({ amount }) => amount))} da ammortizzare.`,
    };
  }
  // Up to three assets are called by name even if the question named none. With more of them the
  // list stays empty and "tutti i cespiti" stands in its place.
  const those = named.length > 0 || context.fixedAssets.length > 3 ? named : context.fixedAssets;
  const what = those.map(({ description }) => description).join(" e ") || "tutti i cespiti";
  const lines = listOf(
    shares,
    ({ asset, year, amount, status }) =>
      `${context.companyCount > 1 ? `${context.companies.get(asset.companyId)?.ragioneSociale}: ` : ""}${asset.description}, quota ${year} ${formatEuro(amount)} (costo ${formatEuro(asset.historicalCost)}, aliquota ${asset.depreciationRate}%), ${status === "pianificata" ? "da registrare" : "registrata"}`,
    "altri",
    12,
  );
  // "Quanto ho pagato il furgone?"
  if (named.length > 0 && ofPurchase.test(plain) && !/\bammort|\bquot/.test(plain)) {
    // The price is the cost entered with the asset. The shares of the year are still listed below
    // it, as the question may go on to them.
    return {
      said: named
        .map(
          ({ description, historicalCost, purchaseDate }) =>
            `${description}: ${formatEuro(historicalCost)}, acquisto del ${formatIsoDate(purchaseDate)}.`,
        )
        .join("\n"),
      parts: {
        situation: lines || "nessuna quota di ammortamento in quest'anno.",
        missing: "E il costo inserito tra i cespiti; carburante, assicurazione e manutenzione sono a parte.",
        action: 'Apri la parte "Cespiti" della prima nota per il piano completo.',
        professional: professionalLine(context, false),
      },
    };
  }
  const isOfRest = named.length > 0 && /\b(?:residu|val(?:e|ore)\b|(?:rest|riman|manca)\w* )/.test(plain);
  // This goes by what has been written off so far and not by the year asked for: a cost of 20000
  // with 8000 accumulated leaves 12000.
  const rests = named.map(
    ({ description, historicalCost, accumulatedDepreciation }) =>
      `${description}: restano da ammortizzare ${formatEuro(historicalCost - accumulatedDepreciation)} su ${formatEuro(historicalCost)}. `,
  );
  return {
    said: `${isOfRest ? rests.join("") : ""}${readLine([...years].join(" e "), "ammortamento", what)}: ${shares.length > 0 ? `${formatEuro(sumMoney(shares, ({ amount }) => amount))}, ${standing}` : "nessuna quota"}.`,
    parts: {
      situation: lines || "nessun cespite con una quota in quell'anno nei dati visibili.",
      missing: "Contano i cespiti inseriti in Telvara, con l'aliquota del loro piano.",
      action:
        toPost.length > 0
          ? 'Registra la quota dalla parte "Cespiti" della prima nota, di solito a fine anno.'
          : 'Un bene che manca si inserisce nella parte "Cespiti" con "Nuovo cespite".',
      professional: professionalLine(context, false),
    },
  };
}

/**
 * What is left is reckoned before taxes, so a question whether the money is enough for them gets
 * no yes or no from it.
 */
const ofTaxes = /\b(?:iva|tass\w+|f24|impost\w+)\b/;

/** What the books say of the bank and the till. */
export function cashAnswer({ plain }: Reading, context: AiContext): Answer {
  const { balance, companyCount } = context;
  const isMoney = ({ code }: { code: string }) => code.startsWith("100.");
  // The same accounts can stand on either side of the balance: under assets they are money held,
  // under liabilities money owed. Without a balance both lists are empty.
  const [held, owed] = [(balance?.assets ?? []).filter(isMoney), (balance?.liabilities ?? []).filter(isMoney)];
  const lines = [...held, ...owed];
  const said = lines.map(({ code, label, amount }) => `${label} (${code}) ${formatEuro(amount)}`);
  const bills = context.invoices.filter(({ cycle }) => cycle === "passiva");
  const toPay = sumsOf(bills, context);
  const due = exceeds(toPay.open, 0) ? ` Da pagare ai fornitori: ${formatEuro(toPay.open)}${overdueText(toPay)}.` : "";
  const owing = sumsOf(
    context.invoices.filter(({ cycle }) => cycle === "attiva"),
    context,
  );
  const toCome = /\b(?:entra|incass\w+)\b/.test(plain)
    ? ` Da incassare: ${formatEuro(owing.open)}${overdueText(owing)}.`
    : "";
  // With 10000 held, 2000 owed and 5000 open to suppliers, 3000 is left. What customers still have
  // to pay isn't added, since it hasn't come in.
  const left = sumMoney(held, ({ amount }) => amount) - sumMoney(owed, ({ amount }) => amount) - toPay.open;
  const rest = `${formatEuro(left)}, pagati tutti i fornitori e prima delle tasse`;
  const asksIfEnough = isEnough.test(plain) && !ofTaxes.test(plain);
  // Without a balance the remainder would be nothing but the suppliers' bills with a minus, so
  // there is no verdict. A remainder of exactly 0 still counts as enough.
  return {
    verdict: !balance
      ? undefined
      : asksIfEnough
        ? left < 0
          ? `No, per pagare tutti i fornitori mancano ${formatEuro(-left)}`
          : `Si, restano ${rest}`
        : /\b(?:rest[aoi]|rimane|rimangono|rimarrebb\w*|resterebb\w*|avanza)\b/.test(plain)
          ? rest
          : undefined,
    said: balance
      ? `Saldi di banca e cassa in contabilita: ${said.join("; ") || "nessun movimento registrato"}.${due}${toCome}`
      : undefined,
    parts: {
      situation: balance
        ? `contano i movimenti registrati fino a oggi; ${openBankItems(context).length} elementi bancari non sono ancora riconciliati.`
        : companyCount > 1
          ? "i saldi si leggono per una sola azienda: scegli il cliente, oppure nominalo nella domanda."
          : "i saldi di banca e cassa non sono visibili con il tuo ruolo.",
      missing: "Il saldo in banca comprende anche operazioni non ancora registrate: confrontalo con l'estratto conto.",
      action: "Registra incassi, pagamenti e F24 gia passati in banca, poi riconcilia l'estratto conto piu recente.",
      professional: professionalLine(context, false),
    },
  };
}

/**
 * Neither the words nor the time of the question change this answer: it tells all items that are
 * open now.
 */
export function bankAnswer(_reading: Reading, context: AiContext): Answer {
  const open = openBankItems(context);
  const [first] = open;
  // Leaves early when nothing is open, so that the advice at the end can name the first item.
  if (!first) {
    return {
      said: "Movimenti da riconciliare: nessuno.",
      parts: {
        situation: "Non risultano movimenti bancari aperti nella riconciliazione visibile.",
        missing: "Non sono visibili conti bancari o movimenti non ancora importati.",
        action: "Importa l'estratto conto piu recente e riesegui il controllo.",
        professional: professionalLine(context, false),
      },
    };
  }
  // These are among the open items and not beside them: 8 open with 3 late are still 8. One late
  // item is enough to change the professional line.
  const overdue = open.filter(({ status }) => status === "pagamento_scaduto").length;
  // Rounding after each addition keeps the sum in whole cents, however many items there are.
  const total = formatEuro(open.reduce((sum, { amount }) => roundMoney(sum + amount), 0));
  return {
    said: `Movimenti da riconciliare: ${open.length}, in tutto ${total}.`,
    parts: {
      situation: `${open.length} elementi bancari non sono riconciliati; ${overdue} riguardano pagamenti o incassi scaduti. Valore ${total}.`,
      missing:
        "Servono estratto conto o contabile bancaria, data valuta, importo e collegamento al documento o alla registrazione.",
      action: `Apri '${first.title}' e abbinalo al movimento o al documento corretto.`,
      professional: professionalLine(context, overdue > 0),
    },
  };
}
