/*
 * Puts queries, periods, parties and groups into Italian words. A query becomes either a heading
 * that says what was read or a question that a user could ask, and both consist of a subject taken
 * from a table and of the same conditions. The subject depends on the kind of rows and on the
 * state, the conditions on names, time and bounds. Ids are resolved through the context, and one
 * that isn't found is shown as it is. Nothing here changes the query or reads the rows of a
 * register.
 */
import { dateIso, monthLabel, quarterLabel, todayUtc } from "../../../../shared/dates";
import { formatEuro } from "../../../../shared/format";
import type { AiContext } from "../context";
import { billedFor, type Kind, type Period, type Query, type Row, type RowKind, type RowState } from "../query";
import { sources } from "../rows/rows";
import { duties } from "../rows/taxes";
import { formatIsoDate, upperFirst } from "../text";

// What was read of a question, in the words of the screens: it stands first in every answer.

type Subject = Partial<Record<RowState, string>> & { all: string };

/**
 * The wording "all" is required because it stands in for each state that a kind has no words for:
 * paid collections are simply "Incassi". A state added without an entry is therefore not told in
 * the heading.
 */
const subjects: Record<RowKind, Subject> = {
  sales: {
    all: "Vendite",
    open: "Da incassare",
    late: "Da incassare e già scaduto",
    paid: "Vendite incassate",
    inPart: "Incassate solo in parte",
    inTime: "Sempre in tempo",
    delayed: "Incassato in ritardo, o scaduto",
    draft: "Fatture in bozza",
    unsent: "Fatture da inviare allo SDI",
    sent: "Fatture inviate allo SDI",
    refused: "Fatture scartate dallo SDI",
    unposted: "Fatture emesse da registrare in contabilità",
    posted: "Fatture emesse registrate in contabilità",
    missing: "Senza vendite",
  },
  purchases: {
    all: "Acquisti e spese",
    open: "Da pagare ai fornitori",
    late: "Da pagare ai fornitori e già scaduto",
    paid: "Acquisti pagati",
    inPart: "Pagate solo in parte",
    inTime: "Sempre in tempo",
    delayed: "Pagato in ritardo, o scaduto",
    unposted: "Fatture ricevute da registrare in contabilità",
    posted: "Fatture ricevute registrate in contabilità",
    missing: "Senza acquisti",
  },
  taxes: {
    all: "Tributi",
    open: "Da versare",
    late: "Versamenti scaduti",
    paid: "Versati",
    inTime: "Versati in tempo",
    inPart: "Versato in parte, resta da versare",
    delayed: "Versato in ritardo, o scaduto",
  },
  collections: { all: "Incassi", late: "Incassi in ritardo", inPart: "Acconti incassati", missing: "Senza incassi" },
  payments: { all: "Pagamenti", late: "Pagamenti in ritardo", inPart: "Acconti pagati" },
  result: { all: "Ricavi meno costi, senza IVA e prima delle tasse" },
  money: { all: "In banca e in cassa, secondo la contabilità" },
  work: { all: "Attività", open: "Da fare", late: "Da fare e già scaduto", done: "Attività concluse" },
  requests: {
    all: "Documenti chiesti dallo studio",
    open: "Documenti chiesti che mancano",
    missing: "Documenti chiesti che mancano",
    late: "Documenti chiesti che mancano e già scaduti",
    done: "Documenti arrivati",
    toCheck: "Documenti arrivati da controllare",
  },
  companies: { all: "Aziende" },
  parties: { all: "Clienti e fornitori" },
  reminders: { all: "Solleciti", sent: "Solleciti inviati", unsent: "Solleciti da inviare" },
  assets: { all: "Beni ammortizzabili" },
  journal: { all: "Movimenti in prima nota" },
};

/**
 * A kind without an entry is left out of the heading without notice. These words follow a subject,
 * which is why some begin with "con" or "in", as in "Aziende con dipendenti".
 */
const kindNames: Partial<Record<Kind, string>> = {
  creditNote: "note di credito",
  debitNote: "note di debito",
  invoice: "fatture",
  receipt: "scontrini e ricevute",
  f24: "F24",
  duty: "adempimenti",
  iva: "IVA",
  ritenute: "ritenute",
  inps: "INPS",
  inail: "INAIL",
  irpef: "IRPEF",
  ires: "IRES",
  irap: "IRAP",
  tributi_locali: "tributi locali",
  lipe: "LIPE",
  cu: "Certificazione Unica",
  iva_annuale: "dichiarazione IVA",
  redditi: "dichiarazione dei redditi",
  "770": "770",
  closure: "chiusura del mese",
  card: "bacheca",
  bank: "in banca, secondo la contabilità",
  cash: "in cassa, secondo la contabilità",
  customer: "clienti",
  supplier: "fornitori",
  dipendenti: "con dipendenti",
  mensile: "con IVA mensile",
  trimestrale: "con IVA trimestrale",
  ordinaria: "in contabilità ordinaria",
  semplificata: "in contabilità semplificata",
  forfettario: "in regime forfettario",
};

/**
 * Three words give "a, b e c", one stands alone, and none give an empty string.
 */
export function listed(words: readonly string[]): string {
  return words.length > 1 ? `${words.slice(0, -1).join(", ")} e ${words.at(-1)}` : (words[0] ?? "");
}

/**
 * An empty "from" has no beginning and an empty "to" no end. Both empty has to be tested first, or
 * it would be taken for a period with an open beginning and a date would be made of nothing.
 */
export function periodLabel({ from, to }: Period): string {
  if (from === to && to === "") return "in tutto";
  if (from === "") return `fino al ${formatIsoDate(to)}`;
  if (to === "") return `dal ${formatIsoDate(from)}`;
  if (from === to) return formatIsoDate(from);
  const year = from.slice(0, 4);
  // A period counts as whole months if it starts on the first and ends on the last day of a month
  // in the same year. Day 0 of the following month is that last day, whatever the length of the
  // month.
  const [first, last] = [Number(from.slice(5, 7)), Number(to.slice(5, 7))];
  const isOfMonths =
    from.endsWith("-01") && to === dateIso(Number(year), last + 1, 0) && year === to.slice(0, 4) && first <= last;
  // The widest name that fits is used. January to December is the year alone, and 1 April to 30
  // June is a quarter, since 6 - 4 is 2 and 6 can be divided by 3. February to April also spans
  // three months but is no quarter, so its dates are written out.
  if (isOfMonths && last - first === 11) return year;
  if (isOfMonths && first === last) return monthLabel(from);
  if (isOfMonths && last - first === 2 && last % 3 === 0) return quarterLabel(from);
  return `dal ${formatIsoDate(from)} al ${formatIsoDate(to)}`;
}

/**
 * The space at the end belongs to the prefix, as the label is put right behind it. Other ways of
 * dating have no entry and get no prefix.
 */
const byDate: Record<string, string> = { due: "in scadenza ", taxPeriod: "di competenza " };

/** "Di maggio 2026", "del 2026", "del 3° trimestre", "dal 1° marzo". */
export const ofTime = (label: string) =>
  `${/^\d/.test(label) ? "del " : /^(?:dal|fino) /.test(label) ? "" : "di "}${label}`;

/**
 * The special readings come first, each with its own wording, and only what is left is named by
 * its periods. Without a time there is no label.
 */
function timeLabel({ rows, time }: Query): string | undefined {
  // What is in the bank is so on a day.
  if (time?.by === "own" && rows.every((one) => one === "money")) {
    // A balance has no duration, so only the end of the last period matters. If that is today or
    // later, the balance is the present one and no date is added.
    const day = time.periods.at(-1)!.to;
    return day < todayUtc() ? `il ${formatIsoDate(day)}` : undefined;
  }
  if (time?.by === "standing") return `situazione al ${formatIsoDate(time.periods[0]!.to)}`;
  // Due from today on without an end means whatever isn't overdue yet, and it is said like that
  // instead of with today's date. All periods have to be of this form.
  const isAhead = time?.by === "due" && time.periods.every(({ from, to }) => from === todayUtc() && to === "");
  if (isAhead) return "non ancora scaduti";
  const label = time && listed(time.periods.map(periodLabel));
  // Payments can be selected by the date of their invoices. Then the label has to say so, or the
  // period would be read as that of the payment.
  const isOfBills = time?.by === "billed" && rows.every((kind) => kind in billedFor);
  return time && (isOfBills ? `sulle fatture ${ofTime(label!)}` : `${byDate[time.by] ?? ""}${label}`);
}

export function partyName(id: string, { customers }: Pick<AiContext, "customers">): string {
  return customers.find((party) => party.id === id)?.denominazione ?? id;
}

/** One may be entered as customer and as supplier. */
export function partyNames(ids: readonly string[], context: Pick<AiContext, "customers">): string[] {
  // Duplicates are removed by name and not by id, because the two entries of one party have
  // different ids.
  return [...new Set(ids.map((id) => partyName(id, context)))];
}

/**
 * Also used on text that may already be a name: what isn't the id of a company comes back
 * unchanged.
 */
export function companyName(id: string, { companies }: AiContext): string {
  return companies.get(id)?.ragioneSociale ?? id;
}

/** "Da oltre 60 giorni, oltre 4.000,00 €". */
function boundsOf({ atLeast = {}, atMost = {} }: Query): string[] {
  // Two cases end early and leave out the bounds in days: an upper limit of zero, and equal
  // limits, which mean one exact amount. Otherwise each bound that is set adds its own words, so
  // 60 days and 4.000 euro at least give two conditions.
  const { amount: least, days } = atLeast;
  const { amount: most, days: mostDays } = atMost;
  // Of results only.
  if (most === 0) return ["in perdita"];
  if (least !== undefined && least === most) return [`di ${formatEuro(least)}`];
  return [
    days !== undefined && `da almeno ${days} giorni`,
    mostDays !== undefined && `da non più di ${mostDays} giorni`,
    least !== undefined && `da ${formatEuro(least)} in su`,
    most !== undefined && `fino a ${formatEuro(most)}`,
  ].filter((bound): bound is string => Boolean(bound));
}

/** "Fatture da inviare allo SDI", "da pagare ai fornitori", "quanto ho fatturato": that they are invoices is said already. */
function kindsBeside(said: string, kinds: readonly Kind[] = []): string[] {
  // "Fatture" is dropped if the heading speaks of invoices or of suppliers in any form. Beside
  // "Vendite" it stays, since sales may be receipts as well.
  const names = kinds.flatMap((kind) => kindNames[kind] ?? []);
  return names.filter(
    (name) => !said.toLowerCase().includes(name) && (name !== kindNames.invoice || !/fattur|fornitor/i.test(said)),
  );
}

/** Of a register that has both customers and suppliers, or of bank and cash, whichever is meant. */
function sideIn({ only }: Query): string | undefined {
  // Exactly one kind has to be asked for. With both customers and suppliers the general name of
  // the register is right.
  const [kind, ...others] = only?.kind ?? [];
  return kind && others.length === 0 && /^(?:customer|supplier|bank|cash)$/.test(kind) ? kindNames[kind] : undefined;
}

/**
 * A side replaces the whole heading, while kinds are added behind it.
 */
function subjectOf(rows: RowKind, query: Query): string {
  const { state, only, value } = query;
  const side = (rows === "parties" || rows === "money") && sideIn(query);
  if (side) return upperFirst(side);
  const subject = subjects[rows];
  // One kind that isn't a duty is enough to call them all taxes. Without any kind this is falsy as
  // well.
  const isDuty = rows === "taxes" && only?.kind?.length && only.kind.every((kind) => duties.has(kind));
  const ofDuties = state === "late" ? "Adempimenti non segnati come fatti" : "Adempimenti";
  const said = isDuty ? ofDuties : (state && subject[state]) || subject.all;
  // A query may read several registers with one list of kinds. Each heading takes only those that
  // its own register knows, so that a kind of tax doesn't appear beside sales.
  const known = (only?.kind ?? []).filter((kind) => sources[rows].kinds.includes(kind));
  const kinds = kindsBeside(said, [...new Set(known)]);
  // What is asked for outweighs the state and the kinds: a credit or a withholding has a heading
  // of its own, and for the latter the side tells whether it was withheld from suppliers or
  // suffered.
  if (value === "credit") return "Credito IVA";
  if (value === "withheld")
    return rows === "purchases" || rows === "payments" ? "Ritenute sulle fatture dei fornitori" : "Ritenute subite";
  // Companies are described without a comma, "Aziende con dipendenti", whereas other kinds are set
  // apart by one: "Tributi, IRPEF".
  return kinds.length > 0 ? `${said}${rows === "companies" ? "" : ","} ${listed(kinds)}` : said;
}

/** "Di Bologna", "all'estero": where nobody lives whom one knows, these words stand for him. No record has such an id. */
export const isPlace = (id: string) => /[ ']/.test(id);

/**
 * These two sets tell which side of the trade a query is on. One that reads from both belongs to
 * neither.
 */
const sold: ReadonlySet<RowKind> = new Set(["sales", "collections"]);
const bought: ReadonlySet<RowKind> = new Set(["purchases", "payments"]);

/** Of all who live in a town only the customers have bought anything. */
function ofSide(ids: readonly string[], { rows }: Query, { customers }: AiContext): readonly string[] {
  // Here stands the side to leave out, or nothing if the rows are mixed. An id that isn't among
  // the customers is kept, as its side is unknown.
  const other = rows.every((one) => sold.has(one))
    ? "fornitore"
    : rows.every((one) => bought.has(one))
      ? "cliente"
      : "";
  // If nobody would remain, all are named: a heading with somebody too many is better than one
  // that drops whom the question named.
  const own = ids.filter((id) => customers.find((one) => one.id === id)?.kind !== other);
  return own.length > 0 ? own : ids;
}

/** Of whom, of what and of when: "Hotel Miramare Srl, in scadenza settembre 2026". */
function conditionsOf(query: Query, context: AiContext): string[] {
  // If no things are given, the first word of the matter stands for them; the others aren't shown.
  const { without = [], matter = [], things = matter.slice(0, 1), except = [], instalment } = query.only ?? {};
  // Places are taken out here because they aren't ids and have no name to look up. The heading
  // puts them directly behind its subject.
  const [party, company] = [query.only?.party, query.only?.company].map((ids = []) => ids.filter((id) => !isPlace(id)));
  // Each excluded id is tried as a party and then as a company. If neither knows it, it comes back
  // as it was, is found in the list of ids and is dropped.
  const apart = [...new Set(without.map((id) => companyName(partyName(id, context), context)))].filter(
    (name) => !without.includes(name),
  );
  // Where there are several clients and only one is being looked at, its name is shown even if the
  // question didn't mention it, so that one sees whose figures these are.
  const isOfClient = context.firmClients > 1 && context.companyCount === 1 && query.rows[0] !== "companies";
  // "Gli altri due hanno pagato?" These are named; of what is late only some of them may have any.
  const others = [...context.companies.keys()].filter((id) => !without.includes(id));
  // Up to three remaining companies are listed by name, and "senza" is then left out as it would
  // say the same again. With five companies of which two are excluded, the other three are named.
  const areFew = query.state === "paid" && others.length < 4 && without.some((id) => context.companies.has(id));
  // Companies named in the question come first, then the one being looked at, then the few that
  // remain.
  const whose = company!.length > 0 ? company! : isOfClient ? [context.companyId] : areFew ? others : [];
  // The order here is that of the sentence. Conditions that don't apply are false, undefined or
  // empty, and the filter at the end removes them.
  return [
    things.length > 0 && listed(things.map((one) => `"${one}"`)),
    instalment && `rata ${instalment}`,
    except.length > 0 && `senza ${listed(except.map(([one]) => `"${one}"`))}`,
    party!.length > 0 && listed(partyNames(ofSide(party!, query, context), context)),
    whose.length > 0 && listed(whose.map((id) => companyName(id, context))),
    // Of an invoice that isn't meant nobody has to hear the number.
    apart.length > 0 && !areFew && `senza ${listed(apart)}`,
    apart.length === 0 && without.length > 1 && "le altre",
    timeLabel(query),
    ...boundsOf(query),
  ].filter((one): one is string => Boolean(one));
}

/** "Da incassare, Hotel Miramare Srl, in scadenza settembre 2026". */
export function whatWasRead(query: Query, context: AiContext): string {
  // What is taken off what one has is no part of it.
  const isOff = (one: RowKind) => query.rows.includes("money") && (one === "purchases" || one === "taxes");
  // The first subject has no sign in front. For money with purchases and taxes this gives three
  // subjects joined by " - ", while sales and purchases are joined by " + ".
  const said = query.rows.map(
    (one, place) => `${place === 0 ? "" : isOff(one) ? " - " : " + "}${subjectOf(one, query)}`,
  );
  // The three kinds have to come in exactly this order, since they are compared as one string. In
  // another order the three separate headings are written.
  const isAllLate = query.state === "late" && query.rows.join() === "sales,purchases,taxes";
  const { party = [], company = [] } = query.only ?? {};
  // A place follows its subject after a space and not after a comma, so that it reads "Vendite di
  // Bologna".
  const places = [...party, ...company].filter(isPlace);
  const subject = isAllLate ? "Già scaduto" : said.join("");
  return [[subject, ...places].join(" "), ...conditionsOf(query, context)].join(", ");
}

/**
 * Written in small letters because several may be joined into one sentence. A state without a
 * question of its own falls back on "all", as in the headings.
 */
const questions: Record<RowKind, Subject> = {
  sales: {
    all: "quanto ho fatturato",
    open: "quanto devo incassare",
    late: "quanto mi devono i clienti in ritardo",
    draft: "quali fatture sono in bozza",
    unsent: "quali fatture devo ancora inviare",
    refused: "quali fatture sono state scartate",
  },
  purchases: {
    all: "quanto ho speso",
    open: "quanto devo pagare ai fornitori",
    late: "quanto devo ai fornitori di scaduto",
  },
  taxes: { all: "quanto devo versare di tasse", paid: "quante tasse ho versato", late: "quali tasse sono in ritardo" },
  collections: { all: "quanto ho incassato" },
  payments: { all: "quanto ho pagato" },
  result: { all: "quanto ho guadagnato" },
  money: { all: "quanto ho in banca" },
  work: { all: "cosa ho da fare" },
  requests: {
    all: "quali documenti mancano",
    done: "quali documenti sono arrivati",
    toCheck: "quali documenti devo controllare",
  },
  companies: { all: "quali aziende ci sono" },
  parties: { all: "chi sono i clienti e i fornitori" },
  reminders: { all: "quali solleciti ho mandato" },
  assets: { all: "quali beni ammortizzabili ho" },
  journal: { all: "quali movimenti ci sono in prima nota" },
};

/** A query as somebody would ask it: "Quanto devo incassare (Hotel Miramare Srl)?" */
export function asQuestion(query: Query, context: AiContext): string {
  // Customers or suppliers alone get their own question; everything else is taken from the table,
  // one question for each kind of rows.
  const { state, only, ask } = query;
  const side = query.rows.join() === "parties" && sideIn(query);
  const said = side
    ? [`chi sono i ${side}`]
    : query.rows.map((rows) => (state && questions[rows][state]) || questions[rows].all);
  const conditions = [...kindsBeside(said.join(), only?.kind), ...conditionsOf(query, context)].join(", ");
  // Only the word at the very beginning is changed, so "quanto devo incassare" becomes "quando
  // devo incassare" if the query asks for a date. Questions that begin otherwise stay as they are.
  const question = listed(said).replace(/^quanto/, ask === "when" ? "quando" : "quanto");
  // Without conditions this part is an empty string, and no empty brackets appear.
  return `${question}${conditions && ` (${conditions})`}?`;
}

/** How the key of a group reads. */
export function groupName(key: string, { per }: Query, rows: readonly Row[], context: AiContext): string {
  // The name written on the row is preferred, and the customers are searched only if the first row
  // has none.
  if (per === "party") return rows[0]?.partyName ?? partyName(key, context);
  if (per === "company") return companyName(key, context);
  if (per === "month") {
    // Only the first row is looked at, and its tax period has to end in the month of the key. For
    // the key 2026-06 a period from 1 April to 30 June is named as the quarter, while without a
    // tax period it is the month.
    const { taxPeriod } = rows[0] ?? {};
    // Who pays every three months owes the VAT of a quarter.
    const name = taxPeriod?.to.startsWith(key) ? periodLabel(taxPeriod) : monthLabel(key);
    // The current month isn't complete, and its figure would otherwise be compared with those of
    // full months.
    return name + (todayUtc().startsWith(key) ? ", ancora in corso" : "");
  }
  if (per === "day") return formatIsoDate(key);
  // The first ten characters of the key are a date; whatever follows is ignored.
  if (per === "week") return `settimana del ${formatIsoDate(key.slice(0, 10))}`;
  // The year is read from the first four characters and the number of the quarter from the seventh
  // on. The two between them are skipped, so a change to the form of the key has to be made here
  // as well.
  if (per === "quarter") return `${key.slice(6)}° trimestre ${key.slice(0, 4)}`;
  // For any other grouping, such as by account, the key is already readable.
  return key;
}
