import type { Query, QueryFilter, RowKind, RowState } from "../query";
import { askSaid, type Composed, compare, filterOf, orderOf, timeOf, unreadIn } from "./compose";
import type { Language } from "./lessons";
import type { Signs } from "./rows";
import type { Known, Sentence } from "./sentence";
import { type Side, sideOfNamed } from "./signs";
import { hasOwnTopic, ordinalIn, queryIn, refersBack, type Turn } from "./thread";

// Questions that go on: what they say anew takes its place in the query before, and all else stays as it was.

interface Next {
  sentence: Sentence;
  signs: Signs;
  known: Known;
  language: Pick<Language, "lexicon">;
  /** What the answer before named, in its order, and the last one that named several. */
  named: QueryFilter;
  listed: QueryFilter;
}

type Change = (query: Query, next: Next) => Query;

/** The query before with what is said anew; nothing if nothing is. */
export function continued(
  next: Omit<Next, "named" | "listed">,
  before: Turn,
  alone: Composed | undefined,
): Query | undefined {
  const old = queryIn(before.asked);
  const { signs, sentence } = next;
  const { plain } = sentence;
  if (!old) return undefined;
  // "E se incassa tutto?" is told with the limit, "è aumentato?" with "di quanto?"
  if (old.against && ("limit" in old.against ? signs.has("if") : /^(?:e )?di quanto$/.test(plain))) return old;
  // "Quanta IVA c'è dentro?"
  if (signs.has("kind=iva") && /\b(?:dentro|compresa)\b/.test(plain))
    return trimmed({ ...old, value: "vat", ask: "amount", state: undefined });
  // "Quanto ho in banca?" - "e se pago i fornitori?"
  if (old.rows[0] === "money" && alone && (signs.has("if") || /\banche\b/.test(plain)))
    return { ...old, rows: [...new Set([...old.rows, ...alone.query.rows])], state: "open" };
  // "Quanto ho speso di gasolio?" - "e a settembre quanto ho speso?"
  const { rows, state, only, against } = alone?.query ?? {};
  const isSame = String(rows) === String(old.rows) && state === old.state && !only && !against;
  if (alone && !isSame && hasOwnRows(old, next))
    return alone.left.length === 0 ? withOldParts(alone.query, old, signs, plain) : undefined;
  // What it was held against isn't asked for again, but of another.
  const isOfOther = ["party", "company", "matter"].some((sign) => signs.has(sign)) && !sentence.past;
  const whole = isOfOther ? old : { ...old, against: undefined };
  const query = changes.reduce<Query>(
    (changed, change) => change(changed, { ...next, named: before.named ?? {}, listed: before.listed ?? {} }),
    whole,
  );
  if (unreadIn(sentence, query).length > 0) return undefined;
  // "Il totale?" may be what was told already; whatever else changes nothing wasn't understood.
  const isAgain = askSaid(sentence) === "amount" || signs.has("of") || /^(?:e )?(?:qual[ei]|chi|cosa)$/.test(plain);
  return isAgain || JSON.stringify(query) !== JSON.stringify(old) ? trimmed(query) : undefined;
}

const registers = new Set<RowKind>(["companies", "parties"]);
const ofDeed = new Set(["send", "hand", "done", "pending"]);

/** "E quanto ho speso?" says by itself what it asks for, "l'ha pagata?" and "glielo abbiamo mandato?" don't. */
function hasOwnRows(old: Query, { sentence, signs }: Pick<Next, "sentence" | "signs">): boolean {
  // "Ha pagato l'IVA?" - "e Rossi quanto deve?"
  if ((signs.has("owing") || signs.has("company")) && old.rows[0] === "taxes" && !hasOwnTopic(signs)) return false;
  const isOfThat = refersBack(sentence);
  const topics = isOfThat ? new Set([...signs].filter((sign) => !ofDeed.has(sign))) : signs;
  // "Chi di loro ha crediti scaduti?" Registers know of no money. "Ha pagato?" - "quanto ci ha messo?"
  const isOfMoney =
    signs.has("money") && (!isOfThat || signs.has("sell") || old.rows.some((one) => registers.has(one)));
  const isOfDelay = signs.has("of=days") && old.state === "paid";
  return isOfMoney || isOfDelay || (hasOwnTopic(topics) && !(isOfThat && signs.has("of-row")));
}

function trimmed({ only = {}, ...query }: Query): Query {
  const said = Object.entries(only).filter(([, value]) => value !== undefined);
  const parts = Object.entries(query).filter(([, value]) => value !== undefined);
  return Object.fromEntries([
    ...parts,
    ...(said.length > 0 ? [["only", Object.fromEntries(said)]] : []),
  ]) as unknown as Query;
}

/** Other rows than before: whom and when stay. */
function withOldParts({ only: said, ...own }: Query, old: Query, signs: Signs, plain: string): Query {
  const { only = {}, time, rows } = old;
  // "E il mio fatturato?"
  const isOfAll =
    own.rows[0] === "companies" ||
    ["per=party", "clients", "suppliers"].some((sign) => signs.has(sign)) ||
    /\b(?:mi[aeo]i?|sono|siamo)\b/.test(plain);
  const whom = isOfAll ? {} : { party: said?.matter ? undefined : only.party, company: only.company };
  const isSame = own.rows.some((one) => rows.includes(one));
  // What is owed is told until today, what has happened by its own day.
  const kept = own.state === "open" && time?.by !== "due" ? undefined : time;
  return trimmed({
    ...own,
    // "Quanta IVA?" - "e sugli acquisti?"
    value: own.value ?? (old.value === "vat" ? old.value : undefined),
    // "Ho i soldi per pagarlo?"
    rows: own.rows[0] === "money" && own.rows.length > 1 ? ["money", ...rows] : own.rows,
    only: { ...whom, kind: isSame && own.rows[0] === "taxes" ? only.kind : undefined, ...said },
    // "Confronta i ricavi con l'anno scorso" - "e i costi?"
    against: own.against ?? (own.time || own.state ? undefined : old.against),
    time: own.time ?? (kept && { ...kept, by: own.state === "open" || own.rows[0] === "taxes" ? kept.by : "own" }),
  });
}

const isOfPeople = ({ per }: Query) => per === "party" || per === "company";
/** Of one of them nobody asks who it is. */
const ofOne = (query: Query): Query => (isOfPeople(query) ? { ...query, per: undefined, first: undefined } : query);

// Whom and what

const otherSide: Partial<Record<RowKind, RowKind>> = {
  ...{ sales: "purchases", purchases: "sales", collections: "payments", payments: "collections" },
};

function onSide(rows: RowKind[], side: Side | undefined): RowKind[] {
  if (!side) return rows;
  if (rows.length > 1) return rows.includes("purchases") ? [side === "in" ? "sales" : "purchases"] : rows;
  const isIn = rows[0] === "sales" || rows[0] === "collections";
  return isIn === (side === "in") ? rows : rows.map((one) => otherSide[one] ?? one);
}

/** "E il canile?", "e di luce?", "e la 14?" Whoever or whatever is named takes the place of whom and what was. */
const ofOthers: Change = (query, { sentence, signs, known, language }) => {
  const said = filterOf(sentence, query, known, language.lexicon.things);
  const { party, document, matter, ...rest } = query.only ?? {};
  // "Il comune ha pagato?" - "e gli altri?"
  if (signs.has("except") && party && !said.party) return { ...query, only: { ...rest, without: party } };
  if (said.party || said.company) {
    // What was owed for a month by one isn't by another.
    const time = query.state === "open" && query.time?.by === "own" ? undefined : query.time;
    const rows = onSide(query.rows, sideOfNamed(sentence, known));
    return ofOne({ ...query, time, rows, only: { ...rest, ...(matter && { matter }), ...said } });
  }
  // "Quando devo pagarla?" - "e l'affitto?"
  const isDue = said.matter && Array.isArray(query.ask) && query.ask[0] === "dueDate";
  if (isDue) return { ...query, only: { ...rest, ...said }, ask: "when", state: "open", time: undefined };
  if (said.matter || said.document) return { ...query, only: { ...rest, ...said } };
  // "E tra i trimestrali?"
  const kind = signs.has("company-kind") ? [...(rest.kind ?? []), ...said.kind!] : said.kind;
  return { ...query, only: { ...query.only, ...(kind && { kind }) } };
};

/** "Chi altro è in ritardo?" is asked of all, and "totale?" after one of them. */
const ofAll: Change = (query, { sentence }) =>
  /^(?!.*\bsu[oa]\b)(?:.*(?<!\b(?:da|a|di|con|per) )\bchi\b|(?:e )?(?:il )?totale$)/.test(sentence.plain)
    ? { ...query, only: { ...query.only, party: undefined, company: undefined, document: undefined } }
    : query;

/** "E i fornitori?", "e lui a me?" */
const ofOtherSide: Change = (query, { signs, sentence }) => {
  const side = signs.has("clients") ? "in" : signs.has("suppliers") ? "out" : undefined;
  // "Quanto devo al fisco?" - "e ai fornitori?"
  if (side && query.rows[0] === "taxes") {
    const { state, ask, only } = query;
    return { rows: [side === "in" ? "sales" : "purchases"], state, ask, only: { company: only?.company } };
  }
  if (side) return { ...query, rows: onSide(query.rows, side), only: { ...query.only, party: undefined } };
  return { ...query, rows: onSide(query.rows, /\ba (?:me|noi)\b/.test(sentence.plain) ? "in" : undefined) };
};

/** "E il secondo?", "e l'altra?" An invoice is a "la". */
const ofNextNamed: Change = (query, { sentence, listed }) => {
  const place = ordinalIn(sentence);
  if (place === undefined) return query;
  const key = /\b(?:la|l) \w+a\b/.test(sentence.plain) && !isOfPeople(query) ? "document" : "party";
  const ids = listed[key] ?? [];
  const current = query.only?.[key] ?? ids.slice(0, 1);
  const id = /\baltr[oa]\b/.test(sentence.plain) ? ids.find((one) => !current.includes(one)) : ids[place];
  return id ? { ...ofOne(query), only: { ...query.only, [key]: [id] } } : query;
};

/** "L'ha pagata?" after one invoice, and "quante sono?" after "chi ha più crediti?" */
const ofThatOne: Change = (query, { sentence, signs, named }) => {
  const { per, first, only } = query;
  // "Chi deve incassare di più?" - "da chi?"
  if (per === "company" && named.company && /\b(?:da|a|di|con) chi\b/.test(sentence.plain))
    return { ...ofOne(query), only: { ...only, company: named.company.slice(0, 1) } };
  if (["party", "company", "document", "first", "per"].some((sign) => signs.has(sign))) return query;
  const ask = askSaid(sentence);
  if (isOfPeople(query) && (named[per as "party"]?.length === 1 || (first && ask === "number")))
    return { ...ofOne(query), only: { ...only, [per!]: named[per as "party"]?.slice(0, 1) } };
  const isOfInvoice =
    otherSide[query.rows[0]!] !== undefined &&
    refersBack(sentence) &&
    ask !== "number" &&
    (ask !== "amount" || only?.document) &&
    !/\bquell[aeio]\b|\bno$/.test(sentence.plain);
  const document = only?.document ?? (first || named.document?.length === 1 ? named.document?.slice(0, 1) : undefined);
  return isOfInvoice && document ? { ...query, per: undefined, first: undefined, only: { ...only, document } } : query;
};

// How it stands, and when

const billedFor: Partial<Record<RowKind, RowKind>> = { collections: "sales", payments: "purchases" };

function stateSaid(signs: Signs): Query["state"] {
  if (signs.has("in-time")) return "inTime";
  if (signs.has("late")) return signs.has("moved") ? "delayed" : "late";
  if (signs.has("moved")) return "paid";
  if (signs.has("refused")) return "refused";
  if (signs.has("draft")) return "draft";
  if (signs.has("done") && (signs.has("send") || signs.has("hand"))) return "sent";
  return signs.has("open") && !signs.has("falls") ? "open" : undefined;
}

/** What was only asked to be judged is no condition: of "l'ha pagata?" the total isn't that of what was paid. */
const judgedOnly = new Set<Query["state"]>(["paid", "sent", "done", "inTime", "delayed"]);

const opposite: { [State in RowState]?: RowState } = {
  ...{ paid: "open", open: "paid", late: "inTime", inTime: "late", delayed: "inTime" },
  ...{ sent: "unsent", unsent: "sent", done: "open" },
};

const inState: Change = (query, { sentence, signs }) => {
  const billed = query.rows.map((one) => billedFor[one] ?? one);
  // "Quali no?" After money that has moved these are the invoices of which none has.
  if (/\bno$/.test(sentence.plain))
    return query.rows.some((one) => billedFor[one])
      ? { ...query, state: "open", rows: billed, time: undefined }
      : { ...query, state: query.state && opposite[query.state] };
  const said = stateSaid(signs);
  const state = said === "sent" && query.rows[0] === "requests" ? "done" : said;
  if (state && !query.rows.includes("money")) {
    // "Mille euro non me li aveva dati a settembre?" - "quanto resta?" The sum and the day were those of a payment.
    const isOfSum = query.atLeast?.amount !== undefined && query.atLeast.amount === query.atMost?.amount;
    if (isOfSum) return { rows: billed, state, ask: "amount", only: query.only };
    // What is overdue was due before.
    const time = state === "late" && query.time?.by === "due" ? undefined : query.time;
    return { ...query, state, time, rows: billed };
  }
  const ask = askSaid(sentence);
  const wasJudged = ["whether", "when", "why"].includes(String(query.ask)) && judgedOnly.has(query.state);
  // "Quali sono scadute?" - "e Rossi quando scade?"
  if (ask === "when" && signs.has("falls") && query.state === "late" && !query.only?.document)
    return { ...query, state: "open" };
  if (!wasJudged && !/\bera\b/.test(sentence.plain)) return query;
  // "Ha pagato?" - "quando scade il resto?", "chi è messo peggio?", "quant'era?"
  if (signs.has("first") || (ask === "when" && signs.has("falls"))) return { ...query, state: "open" };
  return ask === "amount" || ask === "number" || ask === "average" ? { ...query, state: undefined } : query;
};

const byItsWord = /^(?:d|di|del|dell|dello|della|a|ad|al|all|entro|per)$/;
/** "Con quella di agosto a quanto arriva?" */
const isWith = /^(?:e )?(?:con|anche|piu|compresa|contando) (?:anche )?quell/;

const when: Change = (query, { sentence, signs }) => {
  const said = timeOf(query, sentence, signs);
  if (!said) return query;
  // "E quella di maggio?" is another one.
  const only = { ...query.only, document: undefined };
  const by = byItsWord.test(sentence.past?.preposition ?? "") ? said.by : (query.time?.by ?? said.by);
  if (isWith.test(sentence.plain))
    return { ...query, only, state: "open", time: { periods: said.periods.map(({ to }) => ({ from: "", to })), by } };
  return { ...query, only, time: { ...said, by } };
};

// What is asked, and in which order

const asked: Change = (query, { sentence, signs }) => {
  const ask = askSaid(sentence);
  const { only } = query;
  // "Quando scadeva?", "quando era da pagare?"
  if (ask === "when" && (signs.has("falls") || signs.has("open")) && only?.document)
    return { ...query, ask: ["dueDate"], state: undefined };
  // "La pec?" - "e il telefono?" is a number, and no cost.
  if (Array.isArray(query.ask) && /\b(?:telefono|numero|cellulare)\b/.test(sentence.plain))
    return { ...query, ask: ["phone"], only: { ...only, matter: undefined } };
  if (Array.isArray(ask)) return { ...query, ask, state: only?.document ? undefined : query.state };
  if (ask) return { ...query, ask };
  // "L'ultima l'ha pagata?"
  if (signs.has("whether") && stateSaid(signs)) return { ...query, ask: "whether" };
  const isOfRows =
    signs.has("first") ||
    signs.has("of") ||
    /^(?:e |ma )?(?:(?:da|a|di|con|per) )?(?:chi|qual[ei])\b/.test(sentence.plain);
  return isOfRows ? { ...query, ask: "amount" } : query;
};

const inOrder: Change = (query, { sentence, signs, known }) => {
  // "Chi sono i miei clienti?", "qual è il più importante?"
  const { only = {}, ...rest } = query;
  if (query.rows[0] === "parties" && signs.has("first"))
    return {
      ...rest,
      rows: [only.kind?.includes("supplier") ? "purchases" : "sales"],
      per: "party",
      first: { which: "most", of: "amount" },
    };
  // "Chi ha comprato di più?" - "e meno?"
  const turned = signs.has("fewer") && query.first ? { ...query.first, which: "least" as const } : undefined;
  const { per, first = turned } = orderOf(query, sentence, signs, known);
  const ask = askSaid(sentence);
  const isOfTotal =
    !per &&
    !first &&
    (query.first?.of !== "date" || /\b(?:totale|tutto|somma|fa|fanno)\b/.test(sentence.plain)) &&
    (ask === "amount" || ask === "number" || Array.isArray(ask));
  if (isOfTotal) return { ...query, per: undefined, first: undefined };
  // "La più alta?" is an invoice, "il più grosso?" a customer.
  const isOfInvoice = first && !per && isOfPeople(query) && /\b(?:la|le) (?:piu|meno)\b/.test(sentence.plain);
  // "La prossima quando la pago?" is never the one that was told, "e l'ultimo?" isn't one of that month.
  const isNext = first?.which === "next" && query.rows[0] === "taxes";
  const isLast = first?.which === "last" && !sentence.past;
  return {
    ...query,
    ...((isNext || isLast) && { time: undefined }),
    ...(isNext && { state: "open" }),
    // "Da chi?" after one client of the firm is asked of his customers.
    per: isOfInvoice ? undefined : per === "company" && only.company?.length === 1 ? "party" : (per ?? query.per),
    first: first ?? query.first,
  };
};

const within: Change = (query, { sentence }) => {
  const { atLeast, atMost } = sentence;
  const bounded = {
    ...query,
    ...(atLeast && { atLeast: { ...query.atLeast, ...atLeast } }),
    ...(atMost && { atMost: { ...query.atMost, ...atMost } }),
  };
  compare(bounded, sentence);
  return bounded;
};

const changes: Change[] = [
  ...[ofAll, ofOthers, ofOtherSide, ofNextNamed, ofThatOne],
  ...[inState, when],
  ...[asked, inOrder, within],
];
