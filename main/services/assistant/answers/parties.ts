/*
 * Answers questions about customers, suppliers and the user's own companies, from contact data and
 * rankings to how punctually customers pay. The answers take the reading of a question and the
 * context; those about money narrow the context's invoices with fitting and often inTime, add them
 * up with sumsOf and word the result in Italian. Pattern tables and tests on the question's words
 * choose which fields, regime, direction or verdict apply. Two answers can hand the question on:
 * rankingAnswer to documentsAnswer when times are compared or split, paymentDaysAnswer to
 * openAnswer when the question is about unpaid delay. Nothing is kept between calls.
 */
import { accountingRegimeOn, settlesByQuarter } from "../../../../shared/companies";
import type { Company, Counterparty, Invoice, InvoiceCycle } from "../../../../shared/contracts";
import { daysBetween, todayUtc } from "../../../../shared/dates";
import { formatEuro } from "../../../../shared/format";
import { ascending, compareItalian, descending, groupBy } from "../../../../shared/lists";
import { exceeds, sumMoney } from "../../../../shared/money";
import { counted } from "../../../../shared/text";
import { invoiceCounterpartyName } from "../../common/counterparties";
import type { AiContext } from "../context";
import { isOverdue } from "../open-work";
import { type AskedPeriod, usualYear } from "../reading/periods";
import type { Reading } from "../reading/reading";
import { againstOther, ofHabit } from "../reading/references";
import { plainText } from "../reading/words";
import { formatIsoDate } from "../text";
import { type Answer, type Answering, placeOf } from "./answer";
import { heldAgainst } from "./comparison";
import { documentsAnswer } from "./documents";
import {
  byParty,
  fitting,
  inTime,
  invoiceLines,
  listOf,
  openOf,
  overdueText,
  readLine,
  sumsOf,
  whoOf,
} from "./invoices";
import { askedFor, enumerated } from "./lead";
import { openAnswer } from "./open-invoices";
import { firstAndMore, professionalLine } from "./parts";
import { asksLess, asksYesOrNo } from "./verdict";

// Customers and suppliers.

const counterparties = (context: AiContext) =>
  placeOf("open-counterparties", "Apri clienti e fornitori", "counterparties", context);

/**
 * Limited to fields that a company has as well as a counterparty, so that the same readers serve
 * the registry and, through ownFields, the user's own company.
 */
type Contacts = Pick<
  Counterparty,
  "partitaIva" | "codiceFiscale" | "codiceSdi" | "pec" | "email" | "indirizzo" | "cap" | "comune" | "provincia"
>;

/**
 * Each row holds the words that ask for a field, its label and its reader. Every row that matches
 * is shown, in table order, so one question may ask for several. Empty parts of an address are
 * dropped before joining; with none left the reader gives an empty string, which is told as "non
 * indicato".
 */
const fields: [RegExp, string, (whose: Contacts) => string | undefined][] = [
  [/\bpartita iva\b/, "partita IVA", ({ partitaIva }) => partitaIva],
  [/\bcodice fiscale\b/, "codice fiscale", ({ codiceFiscale }) => codiceFiscale],
  [/\bcodice (sdi|destinatario|univoco)\b/, "codice SDI", ({ codiceSdi }) => codiceSdi],
  [/\bpec\b/, "PEC", ({ pec }) => pec],
  [/\b(email|mail|posta)\b/, "email", ({ email }) => email],
  [
    /\b(indirizzo|sede|via|dove)\b/,
    "indirizzo",
    ({ indirizzo, cap, comune, provincia }) => [indirizzo, cap, comune, provincia].filter(Boolean).join(" "),
  ],
];

/** What only the user's own company tells of itself. */
const ownFields: [RegExp, string, (company: Company) => string | undefined][] = [
  ...fields,
  [/\b(?:iban|numero di conto|coordinate)\b/, "IBAN", ({ iban }) => iban],
  [/\btelefon/, "telefono", ({ telefono }) => telefono],
];

/** What the registry holds of somebody: what was asked for, else all of it. */
export function partyDataAnswer({ parties, plain }: Reading, context: AiContext): Answer {
  const asked = fields.filter(([form]) => form.test(plain));
  const shown = asked.length > 0 ? asked : fields;
  // Parties that share a name are told once, with the data of the first of them. The || also turns
  // an empty string into "non indicato", which ?? would let through.
  const texts = [...groupBy(parties, ({ denominazione }) => denominazione)].map(
    ([name, [party]]) =>
      `${name}: ${shown.map(([, label, read]) => `${label} ${read(party!) || "non indicato"}`).join("; ")}.`,
  );
  // "Hai il suo numero?" is for calling him.
  const isPhone = asked.length === 0 && /\btelefon|\bnumero\b|\biban\b/.test(plain);
  // Phone and IBAN have no row in fields, so a question for them alone matches nothing and gets
  // all the data, with the verdict saying that those two are absent. With no party found the
  // verdict is left out and the text asks for a name instead.
  return {
    verdict: isPhone && texts.length > 0 ? "Telefono e IBAN non sono tra i dati dell'anagrafica" : undefined,
    said: texts.join("\n") || "Non so di chi parli: scrivimi il nome del cliente o del fornitore.",
    parts: {
      situation: isPhone
        ? "telefono e IBAN non sono tra i dati dell'anagrafica."
        : texts.length > 0
          ? "sono i dati dell'anagrafica."
          : "non so di chi parli: nomina il cliente o il fornitore.",
      missing: "Verificali prima di usarli in un documento.",
      action: 'Apri "Clienti e fornitori" per tutta la scheda.',
      professional: professionalLine(context, false),
    },
    actions: [counterparties(context)],
  };
}

/**
 * The first form that matches wins, so the order counts: "senza dipendenti" has to stand before
 * "con dipendenti", whose form matches the same word. The tests on employees compare with true and
 * false strictly, so a company where this is undefined belongs to neither. The calls to isFlat and
 * regimeOf sit inside arrow functions because both constants are only initialised below this
 * table.
 */
const regimes: [name: string, isOf: (company: Company) => boolean, form: RegExp][] = [
  ["regime forfettario", (company) => isFlat(company), /\bforfe?ttar|\bforfait/],
  ["contabilita semplificata", (company) => regimeOf(company) === "semplificata", /\bsemplificat/],
  ["contabilita ordinaria", (company) => regimeOf(company) === "ordinaria", /\bordinari/],
  [
    "IVA trimestrale",
    (company) => !isFlat(company) && settlesByQuarter(company, todayUtc()),
    /\btrimestral|\bogni (?:tre|3) mesi\b/,
  ],
  ["IVA mensile", (company) => !isFlat(company) && !settlesByQuarter(company, todayUtc()), /\bmensil/],
  ["senza dipendenti", ({ hasEmployees }) => hasEmployees === false, /\b(?:non|senza)\b.*\bdipendent/],
  ["soggetti a IRAP", ({ irapSubject }) => irapSubject === true, /\birap\b/],
  ["con dipendenti", ({ hasEmployees }) => hasEmployees === true, /\bdipendent/],
];
/**
 * Judged as of today at each call, so a regime that changes with the date needs no update here.
 */
const regimeOf = (company: Company) => accountingRegimeOn(company, todayUtc());
const isFlat = (company: Company) => regimeOf(company) === "forfettario";

/** All that matters of somebody: how much he buys or sells, what is open, how he pays. */
export function partyAnswer(reading: Reading, context: AiContext): Answer {
  const period = reading.time?.period ?? usualYear();
  // Not yet cut to the period: the open amounts and the first and last documents below are taken
  // from all of these.
  const invoices = fitting(context.invoices, reading, context);
  // Somebody may be both customer and supplier, so each cycle gives a text of its own. A cycle
  // without documents returns an empty list, which flatMap drops.
  const texts = (["attiva", "passiva"] as const).flatMap((cycle) => {
    const own = invoices.filter((invoice) => invoice.cycle === cycle);
    if (own.length === 0) return [];
    // Two different spans on purpose of the wording: what was invoiced is counted within the
    // period, what is open over all time. An unpaid invoice from an earlier year therefore shows
    // under "da incassare" though it is not among the "fatturati".
    const [sums, open] = [sumsOf(inTime(own, period, "issue"), context), sumsOf(own, context)];
    const [done, left] = cycle === "attiva" ? ["fatturati", "da incassare"] : ["comprati", "da pagare"];
    return `${done} ${formatEuro(sums.net)} senza IVA (${counted(sums.count, "documento", "documenti")}), ${left} ${formatEuro(open.open)}${overdueText(open)}`;
  });
  // ISO dates sort correctly as plain strings, so the first is the earliest; it is undefined where
  // there are no invoices, and the verdict and situation below depend on that.
  const first = invoices.map(({ issueDate }) => issueDate).sort()[0];
  const last = invoices.toSorted(descending(({ issueDate }) => issueDate));
  // "Almeno" because the earliest invoice in the data proves only that the relation is no younger
  // than that.
  return {
    verdict:
      first && /\bda quan(?:do|to)\b/.test(plainText(reading.text)) ? `Almeno dal ${formatIsoDate(first)}` : undefined,
    said: `${readLine(whoOf(reading, undefined), period.label)}: ${texts.join("; ") || "nessun documento"}.`,
    parts: {
      situation: first
        ? `primo documento del ${formatIsoDate(first)}, ultimi:\n${invoiceLines(last.slice(0, 5), context, false)}`
        : "nessun documento nei dati visibili.",
      missing: 'Chiedi "in quanti giorni paga" per i tempi di pagamento.',
      action: 'Apri "Clienti e fornitori" per la scheda completa.',
      professional: professionalLine(context, false),
    },
    actions: [counterparties(context)],
  };
}

/** How many customers and suppliers there are, and who. The clients of a firm are the companies that it looks after. */
export function partiesAnswer({ plain, text, companies: asked }: Reading, context: AiContext): Answer {
  const { customers, companies, companyCount, operationalRole, firmClients } = context;
  // Who asks about one client of the firm asks for that client's customers.
  const isOfFirm = operationalRole === "commercialista" && !/\bfornitor/.test(plain) && asked.length === 0;
  // The third entry is the kind to leave out, not the one to keep. A counterparty whose kind is
  // neither of the two is thus counted in both lists.
  const kinds = [
    ["clienti", /client/, "fornitore"],
    ["fornitori", /fornitor/, "cliente"],
  ] as const;
  const named = kinds.filter(([, form]) => form.test(plain));
  // Where the question names neither customers nor suppliers, both are told.
  const texts = (named.length > 0 ? named : kinds).map(([label, , other]) => {
    const names = customers.filter(({ kind }) => kind !== other).map(({ denominazione }) => denominazione);
    return `${names.length === 1 ? `1 ${other === "fornitore" ? "cliente" : "fornitore"}` : `${names.length} ${label}`} in anagrafica: ${firstAndMore([...new Set(names)].sort(compareItalian), 15, (name) => name, "altri")}`;
  });
  // "Mensile" is no condition here.
  const [regime, ofRegime] = regimes.find(([, , form]) => form.test(plainText(text))) ?? [];
  // Without a regime in the question ofRegime is undefined and every company stays.
  const names = [...companies.values()]
    .filter((company) => !ofRegime || ofRegime(company))
    .map(({ ragioneSociale }) => ragioneSociale)
    .sort(compareItalian);
  // With a regime the number is that of the companies that passed the filter; without one it is
  // the firm's own count of clients. The names follow only where more than one company is in view.
  return {
    said: isOfFirm
      ? `Clienti dello Studio${regime ? `, ${regime}` : ""}: ${regime ? names.length : firmClients}${companyCount > 1 && names.length > 0 ? `, ${names.join("; ")}` : ""}.`
      : `${texts.join(". ")}.`,
    parts: {
      situation:
        isOfFirm && companyCount === 1
          ? `${names[0]}: ${texts.join(". ")}.`
          : isOfFirm
            ? "sono le aziende assegnate a te."
            : "sono le anagrafiche dell'azienda.",
      missing: "Contano le anagrafiche dei dati visibili.",
      action: 'Apri "Clienti e fornitori" per l\'elenco completo.',
      professional: professionalLine(context, false),
    },
    actions: [counterparties(context)],
  };
}

/** "Chi e cresciuto di piu?": who, and from how much to how much. */
function mostChanged(cycle: InvoiceCycle, reading: Reading, context: AiContext): string | undefined {
  // The assertions rest on the caller: this may run only for a reading whose time has comparedWith
  // and whose period has parts.
  const { period, comparedWith } = reading.time!;
  // Parts are told apart by object identity, so comparedWith must be the very object that stands
  // in parts, not an equal copy.
  const [own, other] = [period.parts!.find((part) => part !== comparedWith)!, comparedWith!];
  const isOfFirm = context.companyCount > 1;
  const nameOf = (invoice: Invoice) =>
    isOfFirm ? context.companies.get(invoice.companyId)!.ragioneSociale : invoiceCounterpartyName(context, invoice);
  const invoices = fitting(context.invoices, reading, context).filter((invoice) => invoice.cycle === cycle);
  // With no documents in the earlier time every change would merely be the whole present figure,
  // so the caller gets undefined and goes on without this sentence.
  if (inTime(invoices, other, "issue").length === 0) return undefined;
  const figure = (those: Invoice[], part: AskedPeriod) => ({
    label: part.label,
    isTime: true,
    ...sumsOf(inTime(those, part, "issue"), context),
  });
  const order = asksLess(reading) ? ascending : descending;
  // Grouping covers the whole period, so somebody with documents in only one of the two times
  // still takes part. The order is by difference in euros, not by percentage: from 1000 to 1500
  // counts as 500 and stands before from 100 to 400, which counts as 300. Asked for less, the
  // largest fall comes first.
  const [most] = [...groupBy(inTime(invoices, period, "issue"), nameOf)]
    .map(([name, those]) => ({ name, now: figure(those, own), before: figure(those, other) }))
    .sort(order(({ now, before }) => now.net - before.net));
  // The first in order need not have moved the way that was asked. If the best change is from 1000
  // to 900, nobody has grown, and the sentence opens with "Nessuno" before naming the one who
  // comes closest.
  const isSo =
    most && (asksLess(reading) ? exceeds(most.before.net, most.now.net) : exceeds(most.now.net, most.before.net));
  return (
    most &&
    `${isSo ? "" : "Nessuno. Chi ci va piu vicino e "}${most.name}: ${heldAgainst(most.now, most.before, reading).said}`
  );
}

/** Who counts most, by what was invoiced. */
export function rankingAnswer(reading: Reading, context: AiContext): Answer {
  // Words of buying or spending turn the ranking to suppliers; anything else is about customers.
  const cycle: InvoiceCycle = /\bfornitor|\bda chi\b|\bcost|\bspend|\bspes|\bacquist|\bdo piu\b/.test(reading.plain)
    ? "passiva"
    : "attiva";
  const period = reading.time?.period ?? usualYear();
  const { amount, parties } = reading;
  // "Clienti in crescita"
  const asksWho = askedFor(reading) === "who" || /^(?:client|fornitor)/.test(reading.plain);
  // A comparison that doesn't ask for a person is about the totals, which documentsAnswer tells.
  if (reading.time?.comparedWith && !asksWho) return documentsAnswer(cycle)(reading, context);
  const changed = reading.time?.comparedWith ? mostChanged(cycle, reading, context) : undefined;
  // For several times the breakdown comes from documentsAnswer, asked with "per cliente" added to
  // the words. If mostChanged found somebody, its sentence goes first and the verdict is cleared,
  // so that the answer doesn't open with another one.
  if (period.parts) {
    const all = documentsAnswer(cycle)({ ...reading, plain: `${reading.plain} per cliente` }, context);
    return changed ? { ...all, verdict: undefined, said: `${changed}.\n${all.said}` } : all;
  }
  // The amount, the parties and the exclusions are taken out so that found holds everybody's
  // documents: its total is the whole against which each share is measured.
  const all = fitting(context.invoices, { ...reading, amount: undefined, parties: [], besides: undefined }, context);
  const found = inTime(all, period, "issue").filter((invoice) => invoice.cycle === cycle);
  // Whoever is named is told with his share of all.
  const asked = fitting(found, { ...reading, amount: undefined }, context);
  // For a firm its clients are the companies that it looks after.
  const isOfFirm = context.companyCount > 1 && !/\bfornitor/.test(reading.plain);
  // For a firm the documents are grouped by the company they belong to. Otherwise byParty is given
  // one invoice at a time just for the name it would group it under, so the figure passed is a
  // constant 0.
  const nameOf = (invoice: Invoice) =>
    isOfFirm
      ? (context.companies.get(invoice.companyId)?.ragioneSociale ?? "")
      : byParty([invoice], () => 0, context)[0]!.name;
  // The amount limits apply to each party's sum, not to single documents, which is why the amount
  // was removed from the filters above. Two invoices of 600 make 1200 and pass a lower limit of
  // 1000, though neither would alone. Parties whose sum is zero or negative are left out.
  const ranked = [...groupBy(asked, nameOf)]
    .map(([name, those]) => ({ name, ...sumsOf(those, context) }))
    .filter(({ net }) => exceeds(net, 0) && (!amount || (net >= amount.from && net <= amount.to)))
    .sort((asksLess(reading) ? ascending : descending)(({ net }) => net));
  const total = sumsOf(found, context).net;
  const label = readLine(
    period.label,
    cycle === "attiva" ? "clienti per fatturato" : "fornitori per spesa",
    asksLess(reading) && "dal piu basso",
  );
  // A net of 250 in a total of 1000 gives 25%. If others have negative sums, one party can exceed
  // the total, and then no percentage is told. As ranked nets are above zero, the check also keeps
  // a total of zero from being divided by.
  const share = (net: number) => (net <= total ? `, il ${Math.round((net / total) * 100)}%` : "");
  // "E il secondo?"
  const place = /\b(?:(second[oa])|terz[oa])\b(?! trimestre)/.exec(plainText(reading.text));
  // "Secondo" takes index 1, "terzo" index 2, anything else the top. The pattern skips "secondo
  // trimestre", which names a time and not a rank. When less was asked for, the places count from
  // the lowest.
  const first = ranked[place ? (place[1] ? 1 : 2) : 0];
  const isOfEach = /\b(?:per (?:client|fornitor)|ogni|ciascun|divis|elenco|lista|quali (?:client|fornitor|sono))/.test(
    reading.plain,
  );
  // One name is the verdict unless the question asks for a list and there is more than one to
  // list.
  const isAlone = ranked.length === 1 || !isOfEach;
  const each = ranked.map(({ name, net }) => `${name} ${formatEuro(net)}`);
  const asksForShare = /\b(?:percentual\w+|per cento|quota|fetta|pesa|incide)\b/.test(plainText(reading.text));
  // Asked for a share, the percentage leads; otherwise the amount does, with the share after it.
  const alone =
    first &&
    (asksForShare && first.net <= total
      ? `Il ${Math.round((first.net / total) * 100)}%, ${first.name}: ${formatEuro(first.net)} senza IVA`
      : `${first.name}: ${formatEuro(first.net)} senza IVA${share(first.net)}`);
  return {
    verdict: first && (isAlone ? alone : enumerated(each, 6)),
    said: first
      ? `${label}: in tutto ${formatEuro(total)}.`
      : `${readLine(label, parties.length > 0 && whoOf(reading, cycle))}: nessun documento.`,
    parts: {
      situation:
        listOf(ranked, ({ name, net }) => `${name}: ${formatEuro(net)}${share(net)}`, "altri", 10) ||
        "nessun documento nei dati visibili.",
      missing: "Contano le fatture emesse e ricevute presenti nell'app, senza bozze e documenti da inviare.",
      action: 'Apri "Clienti e fornitori" per i documenti di ognuno.',
      professional: professionalLine(context, false),
    },
    actions: [counterparties(context)],
  };
}

/** What a company is to the tax office. */
export function profileAnswer(reading: Reading, context: AiContext): Answer {
  const asked = ownFields.filter(([form]) => form.test(reading.plain));
  const lines = [...context.companies.values()].map((company) => {
    // Questions for particular fields get just those, and the summary of regime and VAT is
    // skipped.
    if (asked.length > 0) {
      const said = asked.map(([, label, read]) => `${label} ${read(company) || "non indicato"}`);
      return `${company.ragioneSociale}: ${said.join("; ")}.`;
    }
    const { ragioneSociale, partitaIva, codiceSdi, pec, ateco, hasEmployees } = company;
    const rhythm = isFlat(company)
      ? "nessuna IVA da liquidare"
      : `IVA ${settlesByQuarter(company, todayUtc()) ? "trimestrale" : "mensile"}`;
    const regime = isFlat(company) ? "regime forfettario" : `contabilita ${regimeOf(company)}`;
    // Undefined means not known, so nothing is said rather than "senza dipendenti".
    const staff = hasEmployees === undefined ? "" : `, ${hasEmployees ? "con" : "senza"} dipendenti`;
    return `${ragioneSociale}: ${regime}, ${rhythm}${staff}, partita IVA ${partitaIva || "non indicata"}, codice SDI ${codiceSdi || "non indicato"}, PEC ${pec || "non indicata"}, codice ATECO ${ateco || "non indicato"}.`;
  });
  const [company] = context.companies.values();
  const asksForStaff = /\bdipendent/.test(reading.plain) && context.companyCount === 1 && asksYesOrNo(reading);
  // False when staff isn't asked about or isn't known, which lets the line below fall back on the
  // VAT rhythm.
  const verdict = asksForStaff && company?.hasEmployees !== undefined && (company.hasEmployees ? "Si. " : "No. ");
  const asksForRhythm = /\b(?:mensil\w|trimestral\w|ogni (?:mese|tre|trimestre))\b/.test(plainText(reading.text));
  const isQuarterly = company !== undefined && settlesByQuarter(company, todayUtc());
  // Only for a single company, since one sentence couldn't hold for several, and not for the flat
  // regime, where there is no VAT to settle.
  const rhythm =
    asksForRhythm && context.companyCount === 1 && company && !isFlat(company)
      ? `L'IVA si versa ogni ${isQuarterly ? "trimestre" : "mese"}. `
      : "";
  // The short reply is put before the first company's line only; both it and the rhythm are filled
  // just where one company is in view.
  return {
    text: [
      `${verdict || rhythm}${lines[0] ?? ""}`,
      ...lines.slice(1),
      'I dati si cambiano in "Dati azienda"; regime e periodicita li conferma il commercialista.',
    ].join("\n"),
  };
}

/**
 * Rounded to whole days. An empty list gives 0 instead of NaN, which reads the same as a true
 * average of 0, so callers must check that there was something to average.
 */
const mean = (numbers: readonly number[]) =>
  Math.round(numbers.reduce((sum, one) => sum + one, 0) / Math.max(1, numbers.length));

/**
 * Takes days relative to the due date: 3 is "3 giorni dopo la scadenza", -3 is "3 giorni prima
 * della scadenza".
 */
function lateText(days: number): string {
  if (days === 0) return "alla scadenza";
  return `${counted(Math.abs(days), "giorno", "giorni")} ${days > 0 ? "dopo la" : "prima della"} scadenza`;
}

/** How long customers take to pay. Who hasn't paid at all for months isn't punctual: that is told with it. */
export const paymentDaysAnswer: Answering = (reading, context) => {
  // "Da quanto e in ritardo?" is about what he hasn't paid, not about his habits.
  if (reading.overdue && /\bda (?:quanto|quando|quanti giorni)\b/.test(plainText(reading.text))) {
    return openAnswer("attiva")(reading, context);
  }
  const today = todayUtc();
  // The overdue condition is lifted, or only bad cases would be averaged. An overdue invoice with
  // something open counts as running until today, others until their last payment; those with
  // neither are left out, as they tell nothing yet. Due 30 days after issue and last paid 40 days
  // after it, an invoice has days 40 and late 10.
  const sales = fitting(context.invoices, { ...reading, overdue: undefined }, context).flatMap((invoice) => {
    if (invoice.cycle !== "attiva") return [];
    const open = isOverdue(invoice) ? openOf(invoice, context) : 0;
    const last = (context.payments.get(invoice.id) ?? [])
      .map(({ date }) => date)
      .sort()
      .at(-1);
    const paidOn = exceeds(open, 0) ? today : last;
    if (!paidOn) return [];
    const days = daysBetween(invoice.issueDate, paidOn);
    return [{ invoice, open, days, late: daysBetween(invoice.dueDate, paidOn) }];
  });
  // Averages count paid invoices only, as the days of an unpaid one still grow. With none paid,
  // late is 0 and means nothing. Math.max runs only behind the length check, since on an empty
  // list it would give -Infinity.
  const howTheyPay = (those: typeof sales) => {
    const paid = those.filter(({ open }) => open === 0);
    const unpaid = those.filter(({ open }) => open > 0);
    const late = mean(paid.map(({ late }) => late));
    return {
      late,
      unpaid: unpaid.length,
      text: [
        paid.length > 0 &&
          `in media ${mean(paid.map(({ days }) => days))} giorni dalla fattura, ${lateText(late)} (${counted(paid.length, "fattura pagata", "fatture pagate")})`,
        unpaid.length > 0 &&
          `non ancora pagati ${formatEuro(sumMoney(unpaid, ({ open }) => open))} (${counted(unpaid.length, "fattura", "fatture")}), ${unpaid.length > 1 ? "la piu vecchia scaduta" : "scaduta"} da ${counted(Math.max(...unpaid.map(({ late }) => late)), "giorno", "giorni")}`,
      ]
        .filter(Boolean)
        .join("; "),
    };
  };
  const nameOf = new Map(context.customers.map(({ id, denominazione }) => [id, denominazione]));
  // "Chi paga meglio? E il peggiore?"
  const isBestFirst = [...reading.plain.matchAll(howPaid)].at(-1)?.[1] !== undefined;
  // Rank averages all of a customer's invoices, unpaid ones up to today, while the text averages
  // the paid ones. With one paid 2 days late and one 60 days overdue, the rank is 31 though the
  // text says 2, so whoever stopped paying doesn't pass for punctual. The sign turns the ascending
  // sort round for worst first. A customer missing from the registry is shown by id.
  const parties = [...groupBy(sales, ({ invoice }) => invoice.customerId)]
    .map(([id, those]) => ({
      name: nameOf.get(id) ?? id,
      rank: (isBestFirst ? 1 : -1) * mean(those.map(({ late }) => late)),
      isNeverLate: those.every(({ late }) => late <= 0),
      ...howTheyPay(those),
    }))
    .sort(ascending(({ rank }) => rank));
  const all = howTheyPay(sales);
  // "Paga meglio di Rossi?"
  const areSeveral = reading.parties.length > 1 && againstOther.test(plainText(reading.text));
  // Newest due date first, so the position of the first paid invoice is the number of latest ones
  // in a row that are unpaid. Three unpaid before a paid one give 3; findIndex returns -1 where
  // none is paid, and then all count.
  const inOrder = sales.toSorted(descending(({ invoice }) => invoice.dueDate));
  const lastPaid = inOrder.findIndex(({ open }) => open === 0);
  const sinceThen = lastPaid < 0 ? inOrder.length : lastPaid;
  const neverLate = parties.filter(({ isNeverLate }) => isNeverLate).map(({ name }) => name);
  // The first test that fits decides, so the narrow questions stand before the general ones. It is
  // called only when there are sales, which guarantees at least one party and one invoice to judge
  // by.
  const verdictOnPaying = (): string | undefined => {
    const said = plainText(reading.text);
    // Counts overdue unpaid invoices too, as their delay is measured up to today.
    const lateOnes = sales.filter(({ late }) => late > 0).length;
    if (howOften.test(said)) return `${counted(lateOnes, "volta", "volte")} su ${sales.length}`;
    if (askedFor(reading) === "who" || (reading.parties.length === 0 && ofMost.test(reading.plain))) {
      // The first party is the best or the worst payer, depending on how the question set the
      // sort. "Sempre" and "mai" ask for everyone who fits instead, and "Nessuno" stands in when
      // nobody does.
      if (!alwaysOnTime.test(said)) return parties[0]?.name;
      return enumerated(neverLate.length > 0 ? neverLate : ["Nessuno"], 5);
    }
    if (/\bmai\b.*\britardo\b/.test(reading.plain) && asksYesOrNo(reading)) return lateOnes > 0 ? "Si" : "No";
    // Needs at least one paid invoice; without it the average of 0 would be told as paying on the
    // due date.
    if (howLate.test(said) && sales.length > all.unpaid) return `In media ${lateText(all.late)}`;
    if (asksYesOrNo(reading) && (ofHabit.test(said) || ofLateness.test(said)) && !asksWhetherPunctual.test(said)) {
      const isAlways = lateOnes === sales.length;
      const often = `${lateOnes} volte su ${sales.length}`;
      // Here "Si" means that he does pay late, the reverse of the answer on punctuality further
      // down.
      if (/\b(?:ritard\w*|tardi|spesso|volte)\b/.test(said) && !/\bcosi\b/.test(said)) {
        if (lateOnes === 0 || isAlways) return lateOnes === 0 ? "No, mai" : "Si, sempre";
        if (/\bsempre\b/.test(said)) return `Non sempre, ${often}`;
        if (/\b(?:qualche|altre)\b/.test(said)) return `Si, ${often}`;
        // More than half is needed for a yes: 6 late out of 10 is "Si", 5 out of 10 is "No".
        return `${2 * lateOnes > sales.length ? "Si" : "No"}, ${often}`;
      }
      return sales.length > all.unpaid ? `Di solito paga ${lateText(all.late)}` : undefined;
    }
    if (!asksWhetherPunctual.test(said)) return undefined;
    if (all.unpaid === 0 && all.late <= 0) return "Si";
    // An average of 1 to 5 days late is "Quasi", from 6 on it is "No".
    if (all.unpaid === 0) return `${all.late <= daysOfGrace ? "Quasi" : "No"}, in media paga ${lateText(all.late)}`;
    // A run of unpaid invoices says something about one customer only; over several it would mix
    // their documents, so the answer stays at "Non sempre".
    return sinceThen > 1 && parties.length === 1
      ? `No, le ultime ${sinceThen} fatture scadute non sono pagate`
      : "Non sempre";
  };
  return {
    verdict: sales.length > 0 ? verdictOnPaying() : undefined,
    said: areSeveral
      ? `Tempi di pagamento. ${parties.map(({ name, text }) => `${name}: ${text}`).join(". ")}.`
      : `Tempi di pagamento, ${whoOf(reading, "attiva")}: ${all.text || "non ci sono incassi registrati da cui calcolarli"}.`,
    parts: {
      situation:
        parties.length > 1
          ? `dal piu ${isBestFirst ? "puntuale al piu lento" : "lento al piu puntuale"}:${listOf(parties, ({ name, text }) => `${name}: ${text}`, "altri", 10)}`
          : all.unpaid > 0
            ? `scadute e non pagate:\n${invoiceLines(
                sales.filter(({ open }) => open > 0).map(({ invoice }) => invoice),
                context,
                false,
              )}`
            : "nessuna fattura scaduta e da pagare.",
      missing: "La media conta le fatture pagate; quelle scadute e non pagate stanno a parte.",
      action: "Chiedi gli scaduti di un cliente prima di concedergli altro credito.",
      professional: professionalLine(context, false),
    },
    actions: [counterparties(context)],
  };
};

/** Nobody who pays some days late is called a bad payer. */
const daysOfGrace = 5;

/** "Quanto ritardo fa in media?" */
const howLate = /\b(?:quant\w|che) (?:\w+ )?(?:ritardo|giorni di ritardo)\b/;
const ofLateness = /\b(?:ritard\w*|tardi)\b/;
/** "Quante volte mi ha pagato in ritardo?" */
const howOften = /\bquante volte\b.*\b(?:in ritardo|tardi|dopo)\b/;

/**
 * The lookahead rejects questions with words such as "quanto", "quando", "chi" or "quale" anywhere
 * in them, as these can't be answered with yes or no.
 */
const asksWhetherPunctual =
  /^(?!.*\b(?:quant|quand|chi|qual)).*\b(?:puntual|in tempo\b|in orario\b|nei tempi\b|regolar|buon pagator|affidabil)/;

/** "Il cliente piu puntuale?" */
const ofMost = /\bpiu (?:puntual|lent|veloc|affidabil)|\b(?:miglior|peggior)e$/;

/**
 * The group is filled only by the good words, so its absence in a match means slow or bad. The
 * last match decides: "meglio" followed by "peggiore" lists the worst first, and so does no match
 * at all. The g flag is required, because matchAll throws without it.
 */
const howPaid = /\b(?:(puntual|ben[ei]|meglio|miglior|prim[ao]|veloc|subito)|peggi|lent)/g;

/** "Chi non ha mai pagato in ritardo?", "chi paga sempre puntuale?" */
const alwaysOnTime = /\bnon\b.*\bmai\b.*\britard|\bsempre\b.*\b(?:puntual|in tempo\b|in orario\b|subito\b)/;
