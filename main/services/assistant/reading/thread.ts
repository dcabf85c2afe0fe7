import type { Kind, Query, QueryFilter, RowKind, RowState } from "../query";
import type { Asked } from "./asked";
import { askSaid, type Composed, compare, composed, filterOf, orderOf, timeOf } from "./compose";
import type { Language } from "./lessons";
import type { Signs } from "./rows";
import type { Known, Sentence } from "./sentence";
import { sideOfNamed } from "./signs";

// Whether a question goes on from the one before, and whom and what it then is about.

/** A question as it was read, whom it was about, and what its answer named. */
export interface Turn {
  asked: Asked;
  text: string;
  about?: QueryFilter;
  named?: QueryFilter;
}

/** "E arrivato", typed so, is no "and". */
const connective =
  /^(?:e(?! (?:\w+[aiu]t[oaie]|vero|possibile|normale|giusto|gia|piu) )|ed|ma|quindi|allora|invece|anche|o|oppure|poi|solo|con|se)\b/;
/** "L'ha pagata?", "quella di luglio", "di chi è?": said of what was spoken of. */
const ofThat =
  /\bquell[aeio] (?:d|di|del|della|dell|dei|a|ad|al|con|per|scadut\w|x\w+)\b|\b(?:l|la|lo|le|li|gliel\w) (?:ho|hai|ha|abbiamo|hanno|devo|dobbiamo)\b|\b\w+[aei]r(?:l[oaie]|ne)\b|\b(?:l[oaie]|ne|gliel\w) (?:si|posso|puo|deve)\b|\bl[oaie] (?:pag|mand|invi|vers|registr|us|scaric|mett)\w+|^di chi e\b|^quant\w+ (?:\w+ )?(?:sono|fa|fanno|viene|vengono)(?: in tut\w+| in totale)?$|^(?:quando|a quanto) (?:scade\w*|era|e)$/;

/** Signs that name no rows by themselves: "e i fornitori?", "il mese più fiacco?", "quante fatture sono?" */
const weak = new Set([
  ...[
    "-",
    "clients",
    "suppliers",
    "in",
    "out",
    "first",
    "per",
    "of",
    "ask",
    "invoice",
    "document",
    "falls",
    "open",
    "late",
  ],
  ...["customer", "supplier", "company", "party", "whether", "not", "them", "me", "to-me", "billed", "money-word"],
  ...[
    "compare",
    "thing",
    "matter",
    "average",
    "in-time",
    "pending",
    "done",
    "going",
    "if",
    "firm",
    "named",
    "more",
    "fewer",
    "trade",
    "firm-clients",
    "kind",
  ],
]);

export function refersBack({ plain }: Sentence): boolean {
  return ofThat.test(plain);
}

const isWith = /^(?:e )?(?:con|anche|piu|compresa|contando) (?:anche )?quell/;

function hasOwnTopic(signs: Signs): boolean {
  return [...signs].some((sign) => !weak.has(sign.split("=")[0]!) && !ofDealing.has(sign));
}

/** What is done with money says nothing of what: "l'ha pagata?" */
const ofDealing = new Set([
  "give",
  "get",
  "sell",
  "buy",
  "owe",
  "money",
  "moved",
  "owing",
  "credits",
  "debts",
  "duty",
  "arrive",
  "earn",
]);

/** "E se incassa tutto?" */
const ofCase = /^(?:e |ma |allora )?se (?!.*\b(?:quant\w|qual\w|chi|cosa|che|come|quando)\b)/;

/** Too short to be asked alone, or begun as part of what was said. */
export function isPart({ plain, words }: Sentence, signs: Signs, own: Composed | undefined, { asked }: Turn): boolean {
  if (asked.is === "unsure" && !asked.understood) return false;
  const isShort = words.length <= 5;
  const begins = connective.test(plain);
  const isOfOther = ["matter", "party", "company", "document"].some((sign) => signs.has(sign));
  if ((ofThat.test(plain) && words.length <= 12 && !isOfOther) || ofCase.test(plain)) return true;
  if (!own) return isShort || begins;
  if (hasOwnTopic(signs) || signs.has("money") || signs.has("invoice")) return isShort && begins;
  return begins || (isShort && asked.is !== "section");
}

/** "Quanto mi ha pagato?", "gli", "lui": somebody who was named before. */
const ofThird =
  /\b(?:gli|lui|lei|suo|sua|suoi|sue|(?:mi|ci) (?:ha|deve|paga|da)|(?<!\bsi )(?:ha|hanno|deve|puo|sta|rischia|sfora|supera|incassa|paga|versa|compra|spende|guadagna)|(?:il|la) (?:prim|second|terz)[oa])\b/;
const ofAnybody = /\b(?:chi|tutti|quali|quale|quanti|ognuno|ciascuno|miei|nostri)\b/;

/** Whom a question is about that names nobody. A firm stays with the client it spoke of. */
export function whomSpokenOf(sentence: Sentence, signs: Signs, before: Turn, isFirm: boolean): QueryFilter {
  const { plain, companies, parties, documents } = sentence;
  if (companies.length > 0 || documents.length > 0) return {};
  const isHis = /\b(?:suo|sua|suoi|sue|gli|le dev\w+|lui|lei)\b/.test(plain);
  // "Che scadenze abbiamo?" is asked of all.
  const isOfAnybody =
    !isHis && (ofAnybody.test(plain) || (isFirm && /\b(?:ho|abbiamo|devo|dobbiamo|elenco|lista)\b/.test(plain)));
  const { company, party } = before.about ?? {};
  const ids = (key: "company" | "party") => before.named?.[key];
  const place = ordinalIn(sentence);
  const pick = (all: string[] | undefined) => all?.slice(place ?? 0, (place ?? 0) + 1);
  if (isFirm) {
    if (isOfAnybody || (signs.has("firm-clients") && !isHis)) return {};
    const spoken = company ?? (ofThird.test(plain) ? pick(ids("company")) : undefined);
    return spoken?.length ? { company: spoken } : {};
  }
  if (parties.length > 0 || isOfAnybody || signs.has("clients") || signs.has("suppliers") || !ofThird.test(plain))
    return {};
  const spoken = (place === undefined ? party : undefined) ?? pick(ids("party"));
  return spoken?.length ? { party: spoken } : {};
}

/** "E il secondo?" */
function ordinalIn({ plain }: Sentence): number | undefined {
  const [, said] = /\b(?:il|la|al|del|dal) (prim|second|terz)[oa]\b/.exec(plain) ?? [];
  return said ? ["prim", "second", "terz"].indexOf(said) : undefined;
}

/** What was spoken of, in the words that a text on it is asked for with: "come la mando?" is asked of an invoice. */
export function spokenIn({ asked, text }: Turn): string {
  const query = queryIn(asked);
  if (!query) return text;
  const { rows, state, only, value } = query;
  const kinds: Partial<Record<Kind, string>> = {
    iva: "iva",
    ritenute: "ritenuta",
    creditNote: "nota di credito",
    inps: "inps",
  };
  const things: Partial<Record<RowKind, string>> = {
    sales: "fattura",
    purchases: "fattura del fornitore",
    taxes: "tassa",
  };
  const states: Partial<Record<RowState, string>> = {
    refused: "scartata",
    draft: "bozza",
    late: "in ritardo",
    unsent: "da inviare allo sdi",
  };
  const thing =
    value === "credit" ? "credito iva" : (only?.kind?.map((kind) => kinds[kind]).find(Boolean) ?? things[rows[0]!]);
  const standing = state === "paid" && rows[0] === "taxes" ? "pagata in ritardo" : states[state!];
  return [thing, standing].filter(Boolean).join(" ") || text;
}

/** What was only understood in part is what the next question goes on from, too. */
export function queryIn(asked: Asked): Query | undefined {
  return asked.is === "query" ? asked.query : asked.is === "unsure" ? asked.understood : undefined;
}

const otherSide: Partial<Record<RowKind, RowKind>> = {
  sales: "purchases",
  purchases: "sales",
  collections: "payments",
  payments: "collections",
};
const ofSales = new Set<RowKind>(["sales", "collections"]);

function onSide(rows: RowKind[], side: "in" | "out" | undefined): RowKind[] {
  if (!side || rows.length > 1)
    return side && rows.includes("purchases") ? [side === "in" ? "sales" : "purchases"] : rows;
  return rows.map((one) => (otherSide[one] && ofSales.has(one) !== (side === "in") ? otherSide[one]! : one));
}

/** The query before with what is said anew in its place; nothing if nothing is. */
export function continued(
  sentence: Sentence,
  signs: Signs,
  before: Turn,
  { known, language }: { known: Known; language: Language },
): Query | undefined {
  const old = queryIn(before.asked);
  if (!old) return undefined;
  const isOfThat = ofThat.test(sentence.plain);
  // "E se incassa tutto?" The limit is told with all that is still to come in.
  if (signs.has("if") && old.against && "limit" in old.against) return old;
  const hasOwn = isOfThat ? hasOwnTopic(signs) && !signs.has("of-row") : hasOwnTopic(signs) || signs.has("money");
  const own = hasOwn ? composed(sentence, known, language.lexicon) : undefined;
  if (own) return own.left.length === 0 ? withOldParts(own.query, old, signs) : undefined;
  const query: Query = { ...old, only: { ...old.only } };
  const only = query.only!;
  const said = filterOf(sentence, old, known, language.lexicon.things);
  const order = orderOf(old, sentence, signs, known);
  const place = ordinalIn(sentence);
  if (said.party || said.company || said.document || said.matter || said.kind) {
    if (said.party || said.company) {
      delete only.party;
      delete only.document;
      delete query.per;
      delete query.first;
      if (said.company) delete only.company;
      query.rows = onSide(query.rows, sideOfNamed(sentence, known));
    }
    if (said.document) delete only.document;
    Object.assign(only, said);
  } else if (place !== undefined && before.named?.party?.[place]) {
    Object.assign(only, { party: [before.named.party[place]] });
    delete query.per;
    delete query.first;
  }
  if (signs.has("clients") || signs.has("suppliers")) {
    query.rows = onSide(query.rows, signs.has("clients") ? "in" : "out");
    delete only.party;
  }
  if (isOfThat && !said.party && !said.company && askSaid(sentence) !== "number") {
    const document =
      only.document ??
      (old.first || before.named?.document?.length === 1 ? before.named?.document?.slice(0, 1) : undefined);
    const isOfTime = /\bquell[aeio]\b/.test(sentence.plain);
    if (document && !isOfTime) {
      only.document = document;
      delete query.first;
      delete query.per;
    }
  }
  // "Quante fatture sono?" after "quale cliente ha più crediti?" is asked of that one.
  const isOfBest = old.first && old.per && askSaid(sentence) === "number" && !order.first && !order.per;
  const best =
    isOfBest && (old.per === "party" || old.per === "company") ? before.named?.[old.per]?.slice(0, 1) : undefined;
  if (best) Object.assign(only, { [old.per!]: best });
  const state = stateSaid(signs);
  if (state && !query.rows.includes("money")) {
    query.state = state;
    query.rows = query.rows.map((one) => billedFor[one] ?? one);
  }
  const time = timeOf(query, sentence, signs);
  const isSaid = /^(?:d|di|del|dell|dello|della|a|ad|al|all|entro|per)$/.test(sentence.past?.preposition ?? "");
  if (time) query.time = { ...time, by: isSaid ? time.by : (old.time?.by ?? time.by) };
  // "Con quella di agosto a quanto arriva?"
  if (isWith.test(sentence.plain) && query.time && old.state === "late") {
    query.state = "open";
    query.time.periods = query.time.periods.map(({ to }) => ({ from: "", to }));
  }
  const ask = askSaid(sentence);
  // "Quando scadeva?"
  const isOfDay = ask === "when" && signs.has("falls") && only.document !== undefined;
  if (isOfDay) Object.assign(query, { ask: ["dueDate"], state: undefined });
  else if (ask) query.ask = ask;
  else if (order.first) query.ask = "amount";
  else if (signs.has("whether") && state) query.ask = "whether";
  if (order.per) query.per = order.per;
  if (order.first) query.first = order.first;
  // "Il totale quanto fa?"
  if (ask === "amount" || ask === "number" || Array.isArray(ask)) {
    if (!order.per && !order.first) {
      delete query.per;
      delete query.first;
    }
  }
  const { atLeast, atMost } = sentence;
  if (atLeast) query.atLeast = { ...query.atLeast, ...atLeast };
  if (atMost) query.atMost = { ...query.atMost, ...atMost };
  compare(query, sentence);
  if (Object.keys(only).length === 0) delete query.only;
  if (Array.isArray(query.ask)) delete query.state;
  // "Il totale?" may be what was told already; whatever else changes nothing wasn't understood.
  return ask !== "amount" && JSON.stringify(query) === JSON.stringify(old) ? undefined : query;
}

/** Other rows than before: whom and when stay. */
function withOldParts({ only: said, ...own }: Query, { only = {}, time, rows }: Query, signs: Signs): Query {
  const isOfAll = signs.has("per=party") || signs.has("clients") || signs.has("suppliers");
  const { party, company, kind } = only;
  const isSame = own.rows.some((one) => rows.includes(one));
  const kept = { ...(party && !isOfAll && { party }), ...(company && { company }), ...(kind && isSame && { kind }) };
  const all = { ...kept, ...said };
  const isTimely = own.state !== "open" || time?.by === "due";
  return {
    ...own,
    ...(Object.keys(all).length > 0 && { only: all }),
    ...(time && !own.time && isTimely && { time }),
  };
}

const billedFor: Partial<Record<RowKind, RowKind>> = { collections: "sales", payments: "purchases" };

function stateSaid(signs: Signs): Query["state"] {
  if (signs.has("in-time")) return "inTime";
  if (signs.has("late")) return "late";
  if (signs.has("moved")) return "paid";
  if (signs.has("refused")) return "refused";
  if (signs.has("draft")) return "draft";
  return signs.has("open") && !signs.has("falls") ? "open" : undefined;
}
