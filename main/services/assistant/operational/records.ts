/*
 * Answers questions that pick out records: a named party, payments in a period, the registry, a
 * ranking, an account or a list of invoices. Most functions first test the wording and return
 * undefined when the question isn't theirs, so that the caller can try something else. Those that
 * go on filter the invoices, payments, movements or balance in the context, add up the amounts and
 * word the result with a button that leads to the right view. The question's text is matched with
 * patterns that expect lower case and no accents. No state is kept between calls.
 */
import type {
  AiAction,
  Counterparty,
  Invoice,
  InvoiceCycle,
  LedgerAccount,
  OperationalIntent,
} from "../../../../shared/contracts";
import { todayUtc } from "../../../../shared/dates";
import { formatEuro } from "../../../../shared/format";
import { documentName } from "../../../../shared/invoices";
import { compareItalian, descending, groupBy } from "../../../../shared/lists";
import { exceeds, sumMoney } from "../../../../shared/money";
import { closeSentence, counted } from "../../../../shared/text";
import { invoiceCounterpartyName } from "../../common/counterparties";
import type { AiContext } from "../context";
import { classifyProfessionalScope } from "../guards";
import { isWithin } from "../period";
import type { AskedAmount, Question } from "../question";
import { fiscalTopics } from "../specialist/fiscal-topics";
import { formatIsoDate, holdsPhrase, normalizeQuestion } from "../text";
import { isUnknown } from "../words";
import {
  askedCycle,
  chosenInvoices,
  dueTime,
  type InvoiceSums,
  invoiceLines,
  openOf,
  overdueText,
  sumsOf,
} from "./invoice-choice";
import { openInvoice } from "./one-invoice";
import { firstAndMore, type OperationalAnswerParts, professionalLine } from "./parts";

// Questions that name somebody or something among the records, or ask for a list of them.

export interface RecordsAnswer {
  /**
   * Chosen by each answer for itself, so it can differ from what the question was first taken for.
   */
  intent: OperationalIntent;
  parts: OperationalAnswerParts;
  /** Where it leads first. */
  actions?: AiAction[];
}

/**
 * Each entry holds the pattern that asks for a detail, its label, and how to read it from the
 * party. The order here is the order in the reply when several are asked. The address is joined
 * from whichever parts are filled in; with none it becomes an empty string, which partyAnswer
 * shows as "non indicato".
 */
const fromRegistry: [RegExp, string, (party: Counterparty) => string | undefined][] = [
  [/\bpartita iva\b|\bp\.? ?iva\b|\bpiva\b/i, "partita IVA", ({ partitaIva }) => partitaIva],
  [/\bcodice fiscale\b|\bcf\b/i, "codice fiscale", ({ codiceFiscale }) => codiceFiscale],
  [/\b(codice (sdi|destinatario|univoco)|sdi)\b/i, "codice SDI", ({ codiceSdi }) => codiceSdi],
  [/\bpec\b/i, "PEC", ({ pec }) => pec],
  [/\b(e ?mail|mail|posta)\b/, "email", ({ email }) => email],
  [
    /\b(indirizzo|sede|via|dove (sta|si trova))\b/i,
    "indirizzo",
    ({ indirizzo, cap, comune, provincia }) => [indirizzo, cap, comune, provincia].filter(Boolean).join(" "),
  ],
];

/** Whatever is asked of somebody: what is open, what was invoiced, and the documents; the asked one first. */
export function partyAnswer(question: Question, context: AiContext): RecordsAnswer | undefined {
  const { parties, asked } = question;
  if (parties.length === 0) return undefined;
  const wanted = fromRegistry.filter(([form]) => form.test(asked));
  // Words about money win over registry details. "Partita iva" is taken out before the test, since
  // "partita iva di Alfa" would otherwise match "iva di" and be read as a question on VAT amounts.
  const isRegistry = wanted.length > 0 && !/\b(fattur|quant|iva di|dev)/.test(asked.replace(/\b(partita|p) iva\b/, ""));
  // Records with the same name are treated as one party, such as a firm entered both as customer
  // and as supplier. Registry details come from the first of these records only, while
  // standingWith counts the invoices of them all. A group has at least one record, which is why
  // the first can be read without a check.
  const situations = [...groupBy(parties, ({ denominazione }) => denominazione)].map(([name, those]) =>
    isRegistry
      ? `${name}: ${wanted.map(([, label, read]) => `${label} ${read(those[0]!) || "non indicato"}`).join("; ")}.`
      : standingWith(name, those, question, context),
  );
  return {
    intent: "partite_aperte",
    parts: {
      situation: situations.join("\n"),
      missing: isRegistry
        ? "I dati sono quelli dell'anagrafica: verificali prima di usarli in un documento."
        : "Contano le fatture registrate in contabilita e gli incassi e pagamenti collegati.",
      action: 'Apri "Clienti e fornitori" per documenti, partite aperte e solleciti.',
      professional: professionalLine(context, false),
    },
    actions: [placeOf("open-counterparties", "Apri clienti e fornitori", "counterparties", context)],
  };
}

/** The words for the two sides. */
const sides: Record<InvoiceCycle, Record<"open" | "total" | "settled", string>> = {
  attiva: { open: "Da incassare da", total: "Fatturato a", settled: "Incassato da" },
  passiva: { open: "Da pagare a", total: "Acquisti da", settled: "Pagato a" },
};

/**
 * The order of the tests decides mixed questions: "quanto abbiamo gia pagato per acquisti" matches
 * both patterns and counts as settled. "Quanto ho speso" has no verb of paying, so it gives the
 * total. Anything else is taken to ask what is open.
 */
function measureOf(asked: string): "open" | "total" | "settled" {
  if (/\b(ho|abbiamo|ha|hanno) (gia )?(incassat|pagat|versat|ricevut)|\bincassat/i.test(asked)) return "settled";
  if (/\b(fatturat|fatturo|fatturiamo|spes[oi]|spend|cost|compr|vendut|acquist|ricav)/i.test(asked)) return "total";
  return "open";
}

function standingWith(name: string, parties: Counterparty[], question: Question, context: AiContext): string {
  const { period, asked } = question;
  // The parties are replaced by those of this one name, so a question that names two firms gets a
  // separate list of documents for each.
  const found = chosenInvoices({ ...question, parties }, context);
  const all = context.invoices.filter(({ customerId }) => parties.some(({ id }) => id === customerId));
  // The side to speak of when there isn't a single invoice yet: purchases for a supplier, sales
  // for any other kind. The reply then shows zero amounts on that side instead of no sentence.
  const usual = parties[0]!.kind === "fornitore" ? "passiva" : "attiva";
  const dealt = (["attiva", "passiva"] as const).filter((cycle) => all.some((invoice) => invoice.cycle === cycle));
  const measure = measureOf(asked);
  const texts = (dealt.length > 0 ? dealt : [usual as InvoiceCycle]).map((cycle) => {
    const ofCycle = all.filter((invoice) => invoice.cycle === cycle);
    // The period limits only the invoiced total here. What is open is counted over all time,
    // because a debt from before the period is still owed, and settledText applies the period
    // itself, to the payment dates.
    const inPeriod = period ? ofCycle.filter(({ issueDate }) => isWithin(period, issueDate)) : ofCycle;
    const sentences = {
      open: openText(`${sides[cycle].open} ${name}`, sumsOf(ofCycle, context)),
      total: totalText(`${sides[cycle].total} ${name}${period ? `, ${period.label}` : ""}`, sumsOf(inPeriod, context)),
      settled: settledText(`${sides[cycle].settled} ${name}`, ofCycle, question, context),
    };
    // All three sentences are given, with the one asked for in front: a question on what was
    // settled gets settled, open, total.
    const others = (["open", "total", "settled"] as const).filter((other) => other !== measure);
    return [measure, ...others].map((one) => sentences[one]).join(" ");
  });
  // For the latest document, drafts are dropped before taking the first, or a draft could be shown
  // as the last invoice. Nothing is sorted here, so the result leans on the order that
  // chosenInvoices returns.
  const shown = /\bultim\w+ (fattur|not|document|bollett)/.test(asked)
    ? found.filter(({ state }) => state !== "bozza").slice(0, 1)
    : found;
  const list =
    shown.length > 0
      ? `\n${invoiceLines(shown, context, false)}`
      : "\n- Nessun documento corrisponde a quello che chiedi.";
  // With no invoices at all the list is left out, so the line saying that no document matches
  // appears only when the party has documents but none fits the question.
  return `${texts.join(" ")}${all.length > 0 ? list : ""}`;
}

function openText(label: string, sums: InvoiceSums): string {
  return `${label}: ${formatEuro(sums.open)}${overdueText(sums)}.`;
}

function totalText(label: string, { count, net, total }: InvoiceSums): string {
  return `${label}: ${formatEuro(net)} piu IVA, in tutto ${formatEuro(total)} (${counted(count, "documento", "documenti")}).`;
}

/**
 * Counts payments by their own date, not by the date of the invoice: one invoiced in December and
 * paid in January belongs to January. Invoices without an entry in the payments map add nothing.
 */
function settledText(label: string, invoices: Invoice[], { period }: Question, { payments }: AiContext): string {
  const paid = invoices
    .flatMap(({ id }) => payments.get(id) ?? [])
    .filter(({ date }) => !period || isWithin(period, date));
  // The dates are sorted as text, which is also their order in time as long as they are written
  // year first: "2026-01-15" comes before "2026-03-02". With no payments the last is undefined and
  // its words are dropped.
  const last = paid
    .map(({ date }) => date)
    .sort()
    .at(-1);
  const lastTime = last ? `, l'ultima volta il ${formatIsoDate(last)}` : "";
  return `${label}${period ? `, ${period.label}` : ""}: ${formatEuro(sumMoney(paid, ({ amount }) => amount))}${lastTime}.`;
}

/** What has been collected or paid, not what is still open. */
export function asksForPayments({ asked, duePeriod }: Question): boolean {
  // Nouns such as "pagamenti" count as payments made only if the period has already begun; for a
  // later one they would mean what is going to fall due. Without a period, only participles such
  // as "pagate" are accepted.
  const hasBegun = duePeriod !== undefined && duePeriod.from <= todayUtc();
  const form = hasBegun
    ? /\b(incassat[oiae]|pagat[oiae]|ricevut[oiae]|incass[oi]|pagament[oi])\b/
    : /\b(incassat|pagat|ricevut)[oiae]\b/;
  // These words turn the sense round: "fatture non pagate" contains a participle of paying, but
  // asks for what is still open.
  return form.test(asked) && !/\b(non|ancora|da|devo|dobbiamo)\b/.test(asked);
}

/** What was collected and paid in some time, on whichever invoices. */
export function paymentsAnswer({ period, asked }: Question, context: AiContext): OperationalAnswerParts {
  // Any wording that doesn't speak of money coming in is read as payments made. This local name
  // hides the table of labels above, so that table can't be used inside this function.
  const sides = /\bincass|\bricevut|\b(mi|ci) (ha|hanno)\b/.test(asked)
    ? (["attiva"] as const)
    : (["passiva"] as const);
  const texts = sides.map((cycle) => {
    // Each payment is given its invoice, because a payment alone can't tell the document or the
    // party. The period must be set by the time this runs: the code asserts it and has no
    // fallback.
    const paid = context.invoices
      .filter((invoice) => invoice.cycle === cycle)
      .flatMap((invoice) => (context.payments.get(invoice.id) ?? []).map((payment) => ({ ...payment, invoice })))
      .filter(({ date }) => isWithin(period!, date));
    // Only eight payments are listed, in the order of the invoices, but the total below adds them
    // all. With ten payments the sum can therefore be more than the visible lines add up to.
    const lines = paid
      .slice(0, 8)
      .map(
        ({ date, amount, invoice }) =>
          `- ${formatEuro(amount)} il ${formatIsoDate(date)}, ${documentName(invoice)} ${invoiceCounterpartyName(context, invoice)}`,
      );
    const total = `${cycle === "attiva" ? "Incassati" : "Pagati"} ${formatEuro(sumMoney(paid, ({ amount }) => amount))} su fatture`;
    return [`${period!.label}. ${total}${lines.length > 0 ? ":" : "."}`, ...lines].join("\n");
  });
  return {
    situation: texts.join("\n"),
    missing: "Contano incassi e pagamenti registrati sulle fatture; F24, scontrini e altre uscite sono a parte.",
    action: 'Apri "Spese, F24 e banca" per i movimenti di cassa e banca.',
    professional: professionalLine(context, false),
  };
}

/** How many customers and suppliers there are, and who. */
export function registryAnswer({ asked, words }: Question, context: AiContext): RecordsAnswer | undefined {
  const isAsked = /\b(quanti|quali|elenc\w+|lista|i miei|chi sono)\b.*\b(client|fornitor)/.test(asked);
  // Each remaining word must itself be about customers, suppliers or the registry. One more word,
  // such as a place or a product, would ask for a selection that isn't made here, so the question
  // is passed on.
  if (!isAsked || !words.every((word) => /^(client|fornitor|anagrafic)/.test(word))) return undefined;
  // The third value is the kind to leave out, not the one to keep. A party whose kind is neither
  // "cliente" nor "fornitore" is therefore counted in both lists.
  const kinds = [
    ["clienti", /client/, "fornitore"],
    ["fornitori", /fornitor/, "cliente"],
  ] as const;
  const texts = kinds.flatMap(([label, form, other]) => {
    if (!form.test(asked)) return [];
    // Filter and map make a new array, so the sort below, which works in place, doesn't reorder
    // the customers in the context.
    const names = context.customers.filter(({ kind }) => kind !== other).map(({ denominazione }) => denominazione);
    return [
      closeSentence(
        `${names.length} ${label} in anagrafica: ${firstAndMore(names.sort(compareItalian), 10, (name) => name, "altri")}`,
      ),
    ];
  });
  return {
    intent: "partite_aperte",
    parts: {
      situation: texts.join(" "),
      missing: "Contano le anagrafiche dei dati visibili.",
      action: 'Apri "Clienti e fornitori" per l\'elenco completo.',
      professional: professionalLine(context, false),
    },
    actions: [placeOf("open-counterparties", "Apri clienti e fornitori", "counterparties", context)],
  };
}

/** What is done with customers and suppliers. */
const inBusiness = /^(vend|compr|fattur|acquist|spes|spend|dev|pag|incass|guadagn|sold|miglior|pegg)/;

/** Who counts most, by what was invoiced or by what he owes. */
export function rankingAnswer(question: Question, context: AiContext): RecordsAnswer | undefined {
  const { asked, period, words } = question;
  const isRanking = /\b(miglior|peggior|pag\w* peggio|maggior|principal|grand|top|classific|piu|meno)\w*/i.test(asked);
  // "Chi" is enough without naming customers or suppliers, provided that no amount is given and
  // the other words are only about doing business. A word for anything else would make it a
  // different question.
  const isOfPeople =
    /\b(client|fornitor)/i.test(asked) ||
    (/\bchi\b/.test(asked) && question.amount === undefined && words.every((word) => inBusiness.test(word)));
  if (!isRanking || !isOfPeople) return undefined;
  // When the wording doesn't tell the side, the ranking is of customers.
  const cycle = askedCycle(question) ?? "attiva";
  // Chooses what is measured: with words of debt or delay the open amounts are added up, otherwise
  // the net invoiced. The period filter is on the issue date in both cases.
  const byDebt = /\b(dev|debit|ritard|pegg|scadut|pag)/i.test(asked);
  const invoices = context.invoices.filter(
    (invoice) => invoice.cycle === cycle && (!period || isWithin(period, invoice.issueDate)),
  );
  const nameOf = new Map(context.customers.map(({ id, denominazione }) => [id, denominazione]));
  // Grouped by id, so parties with the same name stay apart. The name comes from the registry,
  // else from the invoice, else the id itself is shown. Amounts not above zero are dropped before
  // sorting: open sums of 300, 0 and 900 give 900 and 300, and the settled party isn't listed.
  const ranked = [...groupBy(invoices, ({ customerId }) => customerId)]
    .map(([id, those]) => ({
      name: nameOf.get(id) ?? those[0]!.supplierName ?? id,
      amount: byDebt ? sumMoney(those, (invoice) => openOf(invoice, context)) : sumsOf(those, context).net,
    }))
    .filter(({ amount }) => exceeds(amount, 0))
    .sort(descending(({ amount }) => amount));
  const label = `${cycle === "attiva" ? "Clienti" : "Fornitori"} per ${byDebt ? "importo ancora aperto" : "imponibile fatturato"}${period ? `, ${period.label}` : ""}`;
  const lines = ranked.slice(0, 5).map(({ name, amount }) => `- ${name}: ${formatEuro(amount)}`);
  return {
    intent: "partite_aperte",
    parts: {
      situation: lines.length > 0 ? `${label}:\n${lines.join("\n")}` : `${label}: nessun documento nei dati visibili.`,
      missing: "Contano le fatture emesse e ricevute presenti nell'app, senza bozze e documenti da inviare.",
      action: 'Apri "Clienti e fornitori" per i documenti di ognuno.',
      professional: professionalLine(context, false),
    },
    actions: [placeOf("open-counterparties", "Apri clienti e fornitori", "counterparties", context)],
  };
}

/** What was spent on or earned with something that has an account of its own. */
export function accountAnswer(question: Question, context: AiContext): RecordsAnswer | undefined {
  const { accounts, asked, period } = question;
  const isAsked = /\b(quant|cost|spes|spend|ricav|guadagn|saldo|conto|mastrin|pag[ho])/.test(asked);
  // True for an empty list too, so the check on the number of accounts in the next line is needed.
  // One account that is neither cost nor revenue is enough to give up the whole answer.
  const areOfResults = accounts.every(({ nature }) => nature === "costo" || nature === "ricavo");
  if (accounts.length === 0 || !isAsked || !areOfResults || question.asks !== "data") return undefined;
  const { balance, movements } = context;
  const year = String(balance?.year);
  // The balance covers one whole year, so it serves only when no period is given or the period is
  // that very year. A single month or another year is added up from the movements.
  const isYear = !period || (period.months.length === 12 && period.label === year);
  const amountOf = ({ code }: LedgerAccount): number | undefined => {
    // An account missing from an existing balance had no amounts and counts as 0. Without a
    // balance, or without movements below, the result is undefined, which means unknown and must
    // not be shown as zero.
    if (isYear) return balance && (balance.profitAndLoss.find((line) => line.code === code)?.amount ?? 0);
    if (movements.length === 0) return undefined;
    const lines = movements
      .filter(({ date }) => isWithin(period, date))
      .flatMap(({ lines }) => lines.filter(({ accountCode }) => accountCode === code));
    // Credit minus debit makes revenue positive and costs negative. A cost account with 500 in
    // debit and 50 in credit gives -450, and the sign is turned when the text is made, so 450 is
    // shown. Figures from the balance go through the same turn.
    return sumMoney(lines, ({ debit, credit }) => credit - debit);
  };
  const amounts = accounts.map((account) => ({ account, amount: amountOf(account) }));
  const known = amounts.filter(({ amount }) => amount !== undefined);
  const text = known.map(({ account: { code, description, nature }, amount }) => {
    const sum = formatEuro(nature === "costo" ? -amount! : amount!);
    return `${description} (${code}): ${nature === "costo" ? "costi" : "ricavi"} ${sum}`;
  });
  const label = isYear ? year : period.label;
  // Tried only when no account has a known amount: the invoices themselves may still answer. If
  // that gives nothing either, the reply says that the figure can't be told.
  const byInvoice = known.length === 0 && invoiceListAnswer(question, context);
  if (byInvoice) return byInvoice;
  return {
    intent: "margini_costi_ricavi",
    parts: {
      situation:
        known.length > 0
          ? `${label}. ${text.join("; ")}.`
          : `non posso dirti quanto vale ${accounts.map(({ description }) => description).join(", ")}${period ? ` per ${period.label}` : ""} con i dati che vedi.`,
      missing: "Contano i documenti registrati in contabilita, senza IVA detraibile.",
      action: 'Apri "Costi, ricavi e margini" per il dettaglio per categoria e per mese.',
      professional: professionalLine(context, false),
    },
  };
}

/**
 * Beginnings of words that merely describe an invoice, its state or its payment. In
 * invoiceListAnswer, what matches neither this nor the verbs of spending is taken as the name of a
 * thing to look for in the invoice lines.
 */
const ofInvoices =
  /^(fattur|document|bozz|not[ae]|credit|debit|variazion|emess|emett|ricevut|attiv|passiv|vendit|acquist|client|fornitor|pag|incass|sald|scad|scart|apert|insolut|sospes|sdi|invi|mand|sped|trasm|import|euro|numer|dev|total|fatt[eo]$|arretrat|ritard|bonific|moviment|arriv|sold)/;

const asksForMeaning = /\b(che differenza|differenza (tra|fra)|vuol dire|significa\w*)\b/;

/** Whether the lines of an invoice speak of all these things, in any number. */
function isFor(things: string[], { lines }: Invoice): boolean {
  // The last vowel is dropped and the match starts at the beginning of a word, so "sedia" becomes
  // "sedi" and finds "sedie". The space put before the text lets its first word match too. A thing
  // of three letters or fewer makes the whole test fail.
  const text = normalizeQuestion(lines.map(({ description }) => description).join(" "));
  return things.every((thing) => thing.length > 3 && ` ${text}`.includes(` ${thing.replace(/[aeio]$/, "")}`));
}

const amountLabels: Record<AskedAmount["is"], string> = { exactly: "da", atLeast: "da almeno", atMost: "fino a" };

/** A list of invoices, by the time, the side, the state or the amount that is asked for. */
export function invoiceListAnswer(question: Question, context: AiContext): RecordsAnswer | undefined {
  const { asked, words, period, amount, accounts, asks } = question;
  const isAsked = /\b(fattur\w*|document[oi]|bozz[ae]|not[ae] di)\b/.test(asked);
  const others = words.filter((word) => !ofInvoices.test(word) && !/^(spes|spend|cost|compr)/.test(word));
  // Lets a question in that has no word for invoice, such as one asking whether the rent was paid:
  // it needs an account or a named thing together with a word of paying, falling due, arriving or
  // spending.
  const isOfThings =
    accounts.length + others.length > 0 &&
    /\b(pagat[aoie]|pagare|saldat[aoie]|saldare|scad\w+|arrivat[aoie]|spes[oi]|cost\w+|comprat\w)\b/.test(asked);
  if (asks === "order" || asksForMeaning.test(asked) || !(isAsked || amount !== undefined || isOfThings))
    return undefined;
  const chosen = chosenInvoices(question, context);
  const found = others.length > 0 ? chosen.filter((invoice) => isFor(others, invoice)) : chosen;
  // Things were named but no invoice line speaks of them. Passing the question on avoids a reply
  // that would sound as if nothing had been bought or sold.
  if (others.length > 0 && found.length === 0) return undefined;
  const cycle = amount?.is === "exactly" ? undefined : askedCycle(question);
  const dueIn = dueTime(question);
  const isLast = /\bultim[ao]\b/.test(asked);
  // Completes the stem to agree with the noun: "Ultima fattura emessa", but "Fatture emesse".
  const side = cycle && `${{ attiva: "emess", passiva: "ricevut" }[cycle]}${isLast ? "a" : "e"}`;
  // The parts that don't apply are filtered out and the rest joined with commas. A due time takes
  // the place of the period, so the two are never both named.
  const label = [
    [isLast ? "Ultima fattura" : "Fatture", side].filter(Boolean).join(" "),
    ...accounts.map(({ description }) => description),
    others.length > 0 && `con "${others.join(" ")}"`,
    dueIn ? `in scadenza: ${dueIn.label}` : period?.label,
    amount && `${amountLabels[amount.is]} ${formatEuro(amount.euro)}`,
  ].filter(Boolean);
  const shown = isLast ? found.filter(({ state }) => state !== "bozza").slice(0, 1) : found;
  const sums = sumsOf(found, context);
  // Some documents found may not count in the sums. With five found and four counted, the text
  // adds "su 4 che contano", so that the number of documents and the total don't seem to disagree.
  const unsettled = `${formatEuro(sums.total)} IVA compresa${sums.count < found.length ? ` su ${sums.count} che contano` : ""}; ancora aperti ${formatEuro(sums.open)}${overdueText(sums)}`;
  // If none of them counts, the sums would say zero, so the plain totals of the documents are
  // added up instead and nothing is said of open amounts.
  const value = sums.count > 0 ? unsettled : `${formatEuro(sumMoney(found, ({ totale }) => totale))} IVA compresa`;
  const total = isLast ? ":" : `: ${counted(found.length, "documento", "documenti")}, ${value}.`;
  return {
    intent: /\b(pag|incass|sald|scad|apert)/i.test(asked) ? "partite_aperte" : "stato_sdi",
    parts: {
      situation:
        found.length > 0
          ? `${label.join(", ")}${total}\n${invoiceLines(shown, context, true)}`
          : `${label.join(", ")}: nessun documento corrisponde nei dati visibili.`,
      missing: "Documenti non ancora creati o importati non compaiono.",
      action: 'Apri "Fatture e documenti" per filtrare, aprire e completare i documenti.',
      professional: professionalLine(context, false),
    },
    actions: [
      shown.length === 1
        ? openInvoice(shown[0]!)
        : placeOf("open-invoices", "Apri fatture e documenti", "invoices", context),
    ],
  };
}

/** What speaks of the company's own figures and documents. */
const ofOwnData = /\b(quant[oaie]|saldo|fattur\w+|deve|devono|dati|scadenze|margine|debit[oi]|credit[oi]|incass\w+)\b/;

/**
 * What is asked names something that is not among the user's data: no figure of anything else stands in its place. What
 * belongs to others is told like what doesn't exist.
 */
export function unknownAnswer(
  { words, asked, asks }: Question,
  intent: OperationalIntent | undefined,
  context: AiContext,
): RecordsAnswer | undefined {
  const unknown = words.filter(isUnknown);
  // A recognised intent is enough. Without one, the wording must speak of the company's own
  // figures and lie within the allowed scope; otherwise an unknown word is no reason to refuse.
  const wantsFigures = intent ?? (ofOwnData.test(asked) && classifyProfessionalScope(asked) === "allowed");
  // A question that names a fiscal topic is let through even with unknown words, since it can be
  // answered without the user's records.
  if (unknown.length === 0 || asks !== "data" || !wantsFigures || fiscalTopics.some(({ names }) => names.test(asked))) {
    return undefined;
  }
  const names = [...context.companies.values()].map(({ ragioneSociale }) => normalizeQuestion(ragioneSociale));
  // The words aren't unknown after all if each is part of the name of a company in the context.
  // The user is then asked to take one company at a time, instead of being told that the name
  // wasn't found.
  if (unknown.every((word) => names.some((name) => holdsPhrase(name, word)))) {
    return {
      intent: intent ?? "partite_aperte",
      parts: {
        situation: "hai nominato piu aziende: ti do le cifre di una alla volta.",
        missing: "Serve sapere da quale azienda cominciare.",
        action: "Ripeti la domanda con il nome di una sola azienda, poi con quello dell'altra.",
        professional: professionalLine(context, false),
      },
    };
  }
  return {
    intent: intent ?? "partite_aperte",
    parts: {
      situation: `non trovo "${unknown.join(" ")}" tra clienti, fornitori, conti e documenti che puoi vedere, quindi non ti do cifre che riguardano altro.`,
      missing: "Il nome potrebbe essere scritto in un altro modo o non essere tra i tuoi dati.",
      action:
        'Controlla il nome in "Clienti e fornitori", oppure ripeti la domanda senza: ti rispondo per tutta l\'azienda.',
      professional: professionalLine(context, false),
    },
    actions: [placeOf("open-counterparties", "Apri clienti e fornitori", "counterparties", context)],
  };
}

/**
 * Ties the button to the company of the context, so that the view opens on the same data the
 * answer was made from.
 */
function placeOf(id: string, label: string, view: AiAction["view"], { companyId }: AiContext): AiAction {
  return { id, label, view, companyId, tone: "primary" };
}
