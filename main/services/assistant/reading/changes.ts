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
  if (!old) return undefined;
  // "E se incassa tutto?" The limit is told with all that is still to come in.
  if (signs.has("if") && old.against && "limit" in old.against) return old;
  // "È aumentato l'affitto?" - "di quanto?"
  if (old.against && /^(?:e )?di quanto$/.test(sentence.plain)) return old;
  // "Quanta IVA c'è dentro?"
  if (signs.has("kind=iva") && /\b(?:dentro|compresa)\b/.test(sentence.plain))
    return trimmed({ ...old, value: "vat", ask: "amount", state: undefined });
  // "Quanto ho in banca?" - "e se pago i fornitori?"
  if (old.rows[0] === "money" && alone && (signs.has("if") || /\banche\b/.test(sentence.plain)))
    return { ...old, rows: [...new Set([...old.rows, ...alone.query.rows])], state: "open" };
  const isOfThat = refersBack(sentence);
  // "Chi di loro ha crediti scaduti?" Registers know of no money.
  const isOfTrade = signs.has("sell") || signs.has("buy");
  const isOfClients = old.value === "lateCost" && signs.has("clients");
  // "Ha pagato?" - "quanto ci ha messo?"
  const isOfDelay = signs.has("of=days") && old.state === "paid" && !signs.has("first");
  const isOfMoney =
    isOfClients ||
    isOfDelay ||
    (signs.has("money") && (!isOfThat || isOfTrade || old.rows.some((one) => registers.has(one))));
  // "Glielo abbiamo mandato?"
  const topics = isOfThat ? new Set([...signs].filter((sign) => !ofDeed.has(sign))) : signs;
  // "Ha pagato l'IVA?" - "e Rossi quanto deve?"
  const isSameDebt = signs.has("owing") && old.rows[0] === "taxes" && !signs.has("suppliers") && !signs.has("party");
  const hasRows = !isSameDebt && ((hasOwnTopic(topics) && !(isOfThat && signs.has("of-row"))) || isOfMoney);
  if (hasRows && alone) return alone.left.length === 0 ? withOldParts(alone.query, old, signs) : undefined;
  // What it was held against isn't asked for again.
  const { against: _, ...whole } = old;
  const start = isRestOf(whole, signs) ? restOf(whole) : whole;
  const query = changes.reduce<Query>(
    (changed, change) => change(changed, { ...next, named: before.named ?? {}, listed: before.listed ?? {} }),
    start,
  );
  if (unreadIn(sentence, query).length > 0) return undefined;
  // "Il totale?" may be what was told already; whatever else changes nothing wasn't understood.
  const isAgain =
    askSaid(sentence) === "amount" || signs.has("of") || /^(?:e )?(?:qual[ei]|chi|cosa)$/.test(sentence.plain);
  return isAgain || JSON.stringify(query) !== JSON.stringify(old) ? trimmed(query) : undefined;
}

/** "Mille euro non me li aveva dati a settembre?" - "quanto resta?" The sum and the day were those of a payment. */
function isRestOf({ atLeast, atMost }: Query, signs: Signs): boolean {
  const isExact = atLeast?.amount !== undefined && atLeast.amount === atMost?.amount;
  return isExact && (signs.has("open") || signs.has("late"));
}

function restOf({ atLeast: _, atMost: __, time: ___, rows: [first], ...query }: Query): Query {
  return { ...query, rows: [first === "payments" || first === "purchases" ? "purchases" : "sales"], ask: "amount" };
}

const ofDeed = new Set(["send", "hand", "done", "pending"]);
const registers = new Set<RowKind>(["companies", "parties"]);

function trimmed({ only = {}, ...query }: Query): Query {
  const said = Object.entries(only).filter(([, value]) => value !== undefined);
  const parts = Object.entries(query).filter(([, value]) => value !== undefined);
  return Object.fromEntries([
    ...parts,
    ...(said.length > 0 ? [["only", Object.fromEntries(said)]] : []),
  ]) as unknown as Query;
}

/** Other rows than before: whom and when stay. */
function withOldParts({ only: said, ...own }: Query, old: Query, signs: Signs): Query {
  const { only = {}, time, rows } = old;
  const isOfAll = signs.has("per=party") || signs.has("clients") || signs.has("suppliers");
  const { party, company, kind } = only;
  const isSame = own.rows.some((one) => rows.includes(one));
  // "La cartiera l'ho pagata?" - "e i colori?" A thing is nobody's any more.
  const whom = {
    ...(!isOfAll && { party: said?.matter ? undefined : party, company }),
    kind: isSame && !kind?.includes("invoice") ? kind : undefined,
  };
  // "Ho i soldi per pagarlo?"
  const isForThat = own.rows[0] === "money" && own.rows.length > 1 && !rows.includes("money");
  const isTimely = own.state !== "open" || time?.by === "due";
  // What has happened is told by its own day, whatever was asked before.
  const kept =
    time?.by === "due" && own.state !== "open" && own.rows[0] !== "taxes" ? { ...time, by: "own" as const } : time;
  return trimmed({
    ...own,
    // "E quello in cui ho incassato di più?"
    per: own.per ?? (own.first && !isOfPeople(old) ? old.per : undefined),
    // "E sugli acquisti?"
    value: own.value ?? (old.value === "vat" ? old.value : undefined),
    rows: isForThat ? ["money", ...rows] : own.rows,
    only: { ...whom, ...said },
    time: own.time ?? (isTimely ? kept : undefined),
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

/** "E il canile?", "e di luce?" */
const ofOthers: Change = (query, { sentence, signs, known, language }) => {
  const said = filterOf(sentence, query, known, language.lexicon.things);
  const { party, document, ...rest } = query.only ?? {};
  // "Il comune ha pagato?" - "e gli altri?"
  if (signs.has("except") && party && !said.party && !said.matter)
    return { ...query, only: { ...rest, without: party } };
  if (!said.party && !said.company) {
    const isOfOther = said.matter !== undefined || said.document !== undefined;
    // "E tra i trimestrali?"
    const kind = signs.has("company-kind") ? [...(query.only?.kind ?? []), ...said.kind!] : said.kind;
    // "La cartiera l'ho pagata?" - "e i colori?" Another thing is nobody's any more, "e di colori?" still is.
    const isOther = said.matter !== undefined && /^(?:e |ma )?(?:il|lo|la|l|i|gli|le) /.test(sentence.plain);
    const only = {
      ...query.only,
      ...(isOfOther && { document: undefined }),
      ...(isOther && { party: undefined }),
      ...said,
      ...(kind && { kind }),
    };
    // "Quando devo pagarla?" - "e l'affitto?"
    const isDue = said.matter !== undefined && Array.isArray(query.ask) && query.ask[0] === "dueDate";
    return isDue ? { ...query, only, ask: "when", state: "open", time: undefined } : { ...query, only };
  }
  // What was owed for a month by one isn't by another.
  const time = query.state === "open" && query.time?.by === "own" ? undefined : query.time;
  return ofOne({ ...query, time, rows: onSide(query.rows, sideOfNamed(sentence, known)), only: { ...rest, ...said } });
};

/** "Chi altro è in ritardo?" is asked of all, and "totale?" after one of them. */
const ofAll: Change = (query, { sentence }) =>
  /^(?!.*\bsu[oa]\b)(?:.*(?<!\b(?:da|a|di|con|per) )\bchi\b|(?:e )?(?:il )?totale$)/.test(sentence.plain)
    ? { ...query, only: { ...query.only, party: undefined, company: undefined, document: undefined } }
    : query;

/** "E i fornitori?" */
const ofOtherSide: Change = (query, { signs, sentence }) => {
  const side = signs.has("clients") ? "in" : signs.has("suppliers") ? "out" : undefined;
  // "Quanto devo al fisco?" - "e ai fornitori?"
  if (side && query.rows[0] === "taxes" && !query.only?.company)
    return { rows: [side === "in" ? "sales" : "purchases"], state: query.state, ask: query.ask };
  if (side) return { ...query, rows: onSide(query.rows, side), only: { ...query.only, party: undefined } };
  // "E lui a me?", "e io a loro?"
  const turned = /\ba (?:me|noi)$/.test(sentence.plain)
    ? "in"
    : /^e (?:io|noi) a\b/.test(sentence.plain)
      ? "out"
      : undefined;
  return { ...query, rows: onSide(query.rows, turned) };
};

/** "E il secondo?", "e l'altra?" An invoice is a "la". */
const ofNextNamed: Change = (query, { sentence, listed }) => {
  const place = ordinalIn(sentence);
  if (place === undefined) return query;
  const isOfInvoice = /\b(?:la|l) \w+a\b/.test(sentence.plain) && !isOfPeople(query);
  const key = isOfInvoice ? "document" : "party";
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
  const isNamed = ["party", "company", "document"].some((sign) => signs.has(sign));
  if (isNamed || signs.has("first") || signs.has("per")) return query;
  const ask = askSaid(sentence);
  const group = per === "party" || per === "company" ? per : undefined;
  const isOnly = group !== undefined && named[group]?.length === 1;
  if (group && (isOnly || (first && ask === "number"))) {
    return { ...ofOne(query), only: { ...only, [group]: named[group]?.slice(0, 1) } };
  }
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
  return signs.has("open") && !signs.has("falls") ? "open" : undefined;
}

/** What was only asked to be judged is no condition: of "l'ha pagata?" the total isn't that of what was paid. */
const judgedOnly = new Set<Query["state"]>(["paid", "sent", "done", "inTime", "delayed"]);

const opposite: { [State in RowState]?: RowState } = {
  ...{ paid: "open", open: "paid", late: "inTime", inTime: "late", delayed: "inTime" },
  ...{ sent: "unsent", unsent: "sent", done: "open" },
};

const inState: Change = (query, { sentence, signs }) => {
  // "Quali no?" After money that has moved these are the invoices of which none has.
  const isMoved = query.rows.some((one) => billedFor[one]);
  const other = isMoved ? "open" : query.state && opposite[query.state];
  if (/\bno$/.test(sentence.plain) && other)
    return {
      ...query,
      state: other,
      rows: query.rows.map((one) => billedFor[one] ?? one),
      ...(isMoved && { time: undefined }),
    };
  const isHanded = signs.has("done") && (signs.has("send") || signs.has("hand"));
  if (isHanded && query.rows[0] === "requests")
    return { ...query, state: "done", ask: signs.has("whether") ? "whether" : query.ask };
  const state = isHanded && query.rows[0] === "sales" ? "sent" : stateSaid(signs);
  const ask = askSaid(sentence);
  const wasJudged = ["whether", "when", "why"].includes(String(query.ask)) && judgedOnly.has(query.state);
  const isOfAmount = ask === "amount" || ask === "number" || ask === "average";
  if (!state && isOfAmount && (wasJudged || /\bera\b|\bammontav/.test(sentence.plain)))
    return { ...query, state: undefined };
  // "Ha pagato?" - "quando scade il resto?"
  if (!state && ask === "when" && wasJudged && signs.has("falls")) return { ...query, state: "open" };
  // "Hanno pagato tutti?", "chi è messo peggio?"
  if (!state && wasJudged && signs.has("first")) return { ...query, state: "open" };
  if (!state || query.rows.includes("money")) return query;
  // What is overdue was due before.
  const time = state === "late" && query.time?.by === "due" ? undefined : query.time;
  return { ...query, state, time, rows: query.rows.map((one) => billedFor[one] ?? one) };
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
  if (isWith.test(sentence.plain) && query.state === "late") {
    return { ...query, only, state: "open", time: { periods: said.periods.map(({ to }) => ({ from: "", to })), by } };
  }
  return { ...query, only, time: { ...said, by } };
};

// What is asked, and in which order

const asked: Change = (query, { sentence, signs }) => {
  const ask = askSaid(sentence);
  const { only } = query;
  // "Quando scadeva?", "quando era da pagare?"
  if (ask === "when" && (signs.has("falls") || signs.has("open")) && only?.document)
    return { ...query, ask: ["dueDate"], state: undefined };
  // "E il telefono?" after an address is a number.
  if (Array.isArray(query.ask) && /\b(?:telefono|numero|cellulare)\b/.test(sentence.plain)) {
    return { ...query, ask: ["phone"], only: { ...only, matter: undefined } };
  }
  if (Array.isArray(ask)) return { ...query, ask, state: only?.document ? undefined : query.state };
  if (ask) return { ...query, ask };
  if (signs.has("whether") && stateSaid(signs)) return { ...query, ask: "whether" };
  const isOfRows =
    signs.has("first") ||
    signs.has("of") ||
    /^(?:e |ma )?(?:(?:da|a|di|con|per) )?(?:chi|qual[ei])\b/.test(sentence.plain);
  return isOfRows ? { ...query, ask: "amount" } : query;
};

const inOrder: Change = (query, { sentence, signs, known }) => {
  const { only = {} } = query;
  // "Chi sono i miei clienti?", "qual è il più importante?"
  if (query.rows[0] === "parties" && signs.has("first")) {
    const rows: RowKind[] = [only.kind?.includes("supplier") ? "purchases" : "sales"];
    return inOrder({ ...query, rows, per: "party", only: { ...only, kind: undefined } }, {
      sentence,
      signs,
      known,
    } as Next);
  }
  // "Chi ha comprato di più?" - "e meno?"
  const turned = signs.has("fewer") && query.first ? { ...query.first, which: "least" as const } : undefined;
  const { per, first = turned } = orderOf(query, sentence, signs, known);
  // "Da chi?" after one client of the firm is asked of his customers.
  const by = per === "company" && only.company?.length === 1 ? "party" : per;
  const ask = askSaid(sentence);
  const isOfTotal =
    !per &&
    !first &&
    (query.first?.of !== "date" || /\b(?:totale|tutto|somma|fa|fanno)\b/.test(sentence.plain)) &&
    (ask === "amount" || ask === "number" || Array.isArray(ask));
  if (isOfTotal) return { ...query, per: undefined, first: undefined };
  // "La più alta?" is an invoice, "il più grosso?" a customer.
  const isOfInvoice = first && !per && isOfPeople(query) && /\b(?:la|le) (?:piu|meno)\b/.test(sentence.plain);
  // "La prossima quando la pago?" is never the one that was told.
  const isNext = first?.which === "next" && query.rows[0] === "taxes";
  return {
    ...query,
    ...(isNext && { time: undefined, state: "open" }),
    per: isOfInvoice ? undefined : (by ?? query.per),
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
