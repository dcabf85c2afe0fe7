import { daysBetween, todayUtc } from "../../../../shared/dates";
import {
  type Kind,
  movedFor,
  otherSide,
  type Period,
  type Query,
  type QueryFilter,
  type RowKind,
  type RowState,
} from "../query";
import { askSaid, type Composed, compare, filterOf, latePayment, orderOf, owed, timeOf, unreadIn } from "./compose";
import { means } from "./dealing";
import type { Language } from "./lessons";
import { moved } from "./periods";
import type { Signs } from "./rows";
import type { Known, Sentence } from "./sentence";
import { seriesOf, together } from "./series";
import { type Side, sideOfNamed } from "./signs";
import {
  areBoth,
  documentSpokenOf,
  hasAny,
  hasOwnTopic,
  isOfEverybody,
  isOfLeft,
  isOfSameTax,
  ofThatInvoice,
  ofVatOn,
  placeIn,
  queryIn,
  refersBack,
  type Turn,
} from "./thread";
import { around } from "./time-forms";

// Questions that go on: what they say anew takes its place in the query before, and all else stays as it was.

interface Next {
  sentence: Sentence;
  signs: Signs;
  known: Known;
  language: Pick<Language, "lexicon">;
  before: Turn;
  /** Who was spoken of, where the question is about him. */
  spoken: QueryFilter;
}

type Change = (query: Query, next: Next) => Query;

/** "E se incassa tutto?", "quanto manca?" */
function isOfRest(signs: Signs): boolean {
  return (
    !signs.has("limit") && (hasAny(signs, "if", "left") || (signs.has("open") && !hasAny(signs, "money", "falls")))
  );
}

const ofAnother =
  "party company document thing matter others except moved late in-time send if not ask=why whether".split(" ");
/** "Rossi ha pagato?" - "no" - "quale?", "quanto?", "la più vecchia?" What was told is asked about, not what was paid. */
function asTold({ sentence, signs, before }: Next): Turn {
  const query = queryIn(before.asked);
  const { state: [told] = [], document } = before.named ?? {};
  const isDenied = told && query?.ask === "whether" && /^(?:paid|sent)$/.test(query.state ?? "");
  if (!isDenied || sentence.past || placeIn(sentence) !== undefined || hasAny(signs, ...ofAnother)) return before;
  const state = told === "late" ? "open" : (told as RowState);
  const rows = query.rows.map((one) => billedFor[one] ?? one);
  const only = { ...query.only, ...(document?.length === 1 && { document }) };
  return { ...before, asked: { is: "query", query: { rows, state, only, ask: "amount" } } };
}

/** The query before with what is said anew; nothing if nothing is. */
export function continued(asked: Next, alone: Composed | undefined): Query | undefined {
  const next = { ...asked, before: asTold(asked) };
  const { signs, sentence } = next;
  const { plain } = sentence;
  const before = queryIn(next.before.asked);
  if (!before) return undefined;
  const { amounts: _, ...old } = before;
  // "E se incassa tutto?" and "quanto manca?" are told with the limit, "è aumentato?" with "di quanto?"
  const isOfLimit = old.against && "limit" in old.against && isOfRest(signs);
  const isOfChange = old.against && (signs.has("weight") || /^(?:e )?di quanto$/.test(plain));
  if (isOfLimit || isOfChange) return old;
  // "Quanta IVA c'è dentro?", "e l'IVA?"
  const document = sentence.words.length <= 3 ? documentSpokenOf(next.before) : undefined;
  if (
    signs.has("kind=iva") &&
    old.rows.every((one) => traded.has(one)) &&
    (document || /\b(?:dentro|compresa)\b/.test(plain))
  )
    return trimmed({ ...old, value: "vat", ask: "amount", state: undefined, only: { ...old.only, document } });
  // "Quanto mi deve Rossi?" - "con l'IVA o senza?"
  if (signs.has("with-vat") && owed.has(old.state)) return trimmed({ ...ofOne(old), value: "vat", ask: "whether" });
  // "Quanta IVA arretrata ho?" - "quanto mi costa se pago tutto oggi?"
  if (signs.has("paying") && !signs.has("suppliers") && old.rows.every((one) => one === "taxes")) {
    const { paidOn, time = old.time } = latePayment(sentence);
    return trimmed({ ...old, per: undefined, value: "lateCost", ask: "amount", paidOn, time });
  }
  // "Chi mi compra di più?" - "quanto pesa sul totale?"
  if (signs.has("weight")) {
    const only = { ...old.only, ...alone?.query.only };
    // "Quanto ho guadagnato?" - "in percentuale?" Of what was sold.
    const isPart = only.party || only.matter || old.rows[0] === "result";
    return isPart && !signs.has("sales") ? trimmed({ ...ofOne(old), value: "share", ask: "amount", only }) : undefined;
  }
  // "Devo versare IVA questo mese?" - "quanto credito mi resta?" is asked of today.
  if (alone?.query.value === "credit")
    return trimmed({ ...alone.query, only: { company: old.only?.company, ...alone.query.only } });
  if (isOfLeft(signs, old))
    return trimmed({ ...old, rows: [...new Set(["money" as const, ...old.rows])], ask: "amount" });
  // "Quanto ho fatturato?" - "e quanto resta?", but not "chi manca?"
  if (isOfRest(signs) && !hasAny(signs, "if", "late", "clients", "suppliers", "per") && isOfEverybody(old))
    return trimmed({ ...old, rows: ["result"], ask: "amount" });
  // "Quanto ho speso di gasolio?" - "e a settembre quanto ho speso?"
  const { rows, state, only, against, value } = alone?.query ?? {};
  const isOfRows = String(rows) === String(old.rows) && !against;
  // "Chi è indietro con l'IVA?" - "e con l'INPS?"
  const isOfKind =
    rows?.[0] === "taxes" && !state && Object.keys(only ?? {}).join() === "kind" && /^(?:e|di cui) /.test(plain);
  const isInState = state === old.state;
  const isSame = areBoth.test(plain) || (isOfRows && ((isInState && !only && value === old.value) || isOfKind));
  if (alone && !isSame && hasOwnRows(old, next))
    return alone.left.length === 0 ? withOldParts(alone.query, old, next) : undefined;
  // What it was held against isn't asked for again, but of another.
  const isOfOther = hasAny(signs, "party", "company", "matter", "thing");
  const first = isOfOther ? old : { ...old, against: undefined };
  const query = changes.reduce<Query>((changed, change) => change(changed, next), first);
  if (unreadIn(sentence, query).length > 0) return undefined;
  // "Il totale?" may be what was told already; whatever else changes nothing wasn't understood.
  const isAgain =
    isTotal(sentence) ||
    hasAny(signs, "ask=amount", "ask=number", "ask=why", "again", "per=party") ||
    ofThatInvoice.test(plain) ||
    (query.state && stateSaid(signs) === query.state);
  return isAgain || JSON.stringify(query) !== JSON.stringify(old) ? trimmed(query) : undefined;
}

/** What is bought and sold. */
export const traded = new Set<RowKind>(["sales", "purchases", "collections", "payments", "result"]);
/** Nothing of theirs falls due. */
const registers = new Set<RowKind>(["companies", "parties", "money", "result"]);
const ofDeed = new Set(["send", "hand", "done", "pending"]);

/** "E quanto ho speso?" says by itself what it asks for, "l'ha pagata?" and "glielo abbiamo mandato?" don't. */
function hasOwnRows(old: Query, { sentence, signs }: Next): boolean {
  // "Quanta IVA devo ad aprile?" - "e per maggio come siamo messi?"
  const isOfOtherTime = old.only && sentence.past && hasAny(signs, "going", "standing") && !signs.has("money");
  if (isOfOtherTime || isOfSameTax(signs, old)) return false;
  const isOfThat = refersBack(sentence);
  // "Che documenti mancano?" - "da quanto li aspetto?"
  const isWaited = (sign: string) => old.rows[0] === "requests" && /^(?:want|wait|of)\b/.test(sign);
  // "Cosa manca ad Alfa?" - "quando scade?" names no tax.
  const isGuess = (sign: string) => sign === "tax" && !sentence.phrases.some(means("tax"));
  const isWeak = (sign: string) => ofDeed.has(sign) || isWaited(sign) || isGuess(sign);
  const topics = isOfThat ? new Set([...signs].filter((sign) => !isWeak(sign))) : signs;
  // "Chi di loro ha crediti scaduti?" Registers know of no money. "Ha pagato?" - "quanto ci ha messo?"
  const isOfRegister = old.rows.some((one) => registers.has(one));
  const isOfMoney = isOfRegister
    ? hasAny(signs, "money", "invoice", "late", "ask=when")
    : signs.has("money") && !isOfThat;
  const isOfDelay =
    signs.has("of=days") && (signs.has("ask=average") || (judgedOnly.has(old.state) && old.rows[0] !== "taxes"));
  // "Quanto deve versare?" - "chi è il suo cliente migliore?", "è in regola coi fornitori?", "va meglio dell'anno scorso?"
  const isOfTrade =
    old.rows.every((one) => !traded.has(one)) &&
    (!signs.has("firm-clients") || /\b(?:su[oa]|suoi|sue)\b/.test(sentence.plain)) &&
    hasAny(signs, "clients", "suppliers") &&
    hasAny(signs, "first", "in-time", "late");
  return isOfMoney || isOfDelay || isOfTrade || (hasOwnTopic(topics) && !signs.has("of-row"));
}

/** Without what isn't asked for. */
function trimmed(query: Query): Query {
  const { only = {}, ...rest } = JSON.parse(JSON.stringify(query));
  return Object.keys(only).length > 0 ? { ...rest, only } : rest;
}

/** "La fattura di Rossi è scaduta?" - "ce ne sono altre?" */
const whomTold = ({ named }: Turn) => (named?.party?.length === 1 ? named.party : undefined);

/** Other rows than before: whom and when stay. */
function withOldParts({ only: said, ...own }: Query, old: Query, { signs, sentence, before }: Next): Query {
  const { plain } = sentence;
  const { only = {} } = old;
  // "Quanta IVA ho a gennaio?" - "sulle vendite quanto?" Invoices are of no tax's time.
  const isOfTax = old.time?.by === "taxPeriod" && traded.has(own.rows[0]!);
  const time: Query["time"] = isOfTax ? { ...old.time!, by: "own" } : old.time;
  // "E in banca quanto c'è?" An account has neither customers nor months.
  if (own.rows[0] === "money") return { ...own, ...(said && { only: said }) };
  // "E il mio fatturato?"
  const isOfAll =
    hasAny(signs, "per=party", "clients", "suppliers") ||
    /\bmi[aeo]i?\b|^(?!.*\bquali\b).*(?<!\bne )\bsono\b/.test(plain);
  // How it stands is asked of today: "quanto ha fatturato l'anno scorso?" - "ha fornitori scaduti?", "quanto manca al limite?"
  const isOfToday = /^(?:open|late|inTime)$/.test(own.state ?? "") || "limit" in (own.against ?? {});
  const isOwed = isOfToday && (time?.by === "own" || time?.by === "taxPeriod") && own.rows[0] !== "work";
  // "Quanto mi è rimasto in tasca?" Only companies have a result.
  const isOfCompany = said?.matter !== undefined || own.rows[0] === "result";
  const whom = isOfAll ? {} : { party: isOfCompany ? undefined : only.party, company: only.company };
  // "Quanto ho speso di argilla?" - "da chi la compro?", "quanto costava?"
  const isOfIt = refersBack(sentence) && own.rows[0] === "purchases" && !own.state;
  const isOfVat = old.value === "vat" || (only.kind?.includes("iva") && ofVatOn.test(plain));
  // "Quanto ho in banca?" - "e se pago tutti i fornitori?"
  const isOfLeft = old.rows[0] === "money" && signs.has("if") && own.state === "open";
  return trimmed({
    ...own,
    rows: isOfLeft ? ["money", ...own.rows] : own.rows,
    // "Quanta IVA?" - "e sugli acquisti?"
    value: own.value ?? (isOfVat && !own.state ? "vat" : undefined),
    only: {
      ...whom,
      // "Quanta IVA pago a luglio?" - "e altre tasse?"
      kind: own.rows[0] !== "taxes" || /\b(?:tass|impost)e\b/.test(plain) ? undefined : only.kind,
      matter: isOfIt ? only.matter : undefined,
      ...said,
      ...(hasAny(signs, "except", "others") && {
        party: undefined,
        without: documentsTold(own, before) ?? only.party ?? whomTold(before),
      }),
    },
    // "Confronta i ricavi con l'anno scorso" - "e i costi?", but not "e di affitto quanto pago?"
    against:
      own.against ?? (old.against && "time" in old.against && !signs.has("ask=amount") ? old.against : undefined),
    // What is owed is told until today.
    time: own.time ?? (own.ask === "overview" || own.value === "days" || isOwed ? undefined : time),
  });
}

const isOfPeople = ({ per }: Query) => per === "party" || per === "company";
/** Of one of them nobody asks who it is. */
const ofOne = (query: Query): Query => (isOfPeople(query) ? { ...query, per: undefined, first: undefined } : query);

// Whom and what

function onSide(rows: RowKind[], side: Side | undefined): RowKind[] {
  if (!side) return rows;
  if (rows.length > 1) return [side === "in" ? "sales" : "purchases"];
  const isIn = rows[0] === "sales" || rows[0] === "collections";
  return isIn === (side === "in") ? rows : rows.map((one) => otherSide[one] ?? one);
}

const isSold = ({ rows: [rows] }: Query) => rows === "sales" || rows === "collections";

/** "Ci sono fatture scartate?" - "ne ho altre da spedire?" The customer of that one may have others. */
function documentsTold({ state }: Query, { named }: Turn): string[] | undefined {
  return state === "unsent" || state === "draft" || state === "refused" ? named?.document : undefined;
}

/** What companies are told apart by. */
const ofCompanies = new Set<Kind>(["trimestrale", "mensile", "ordinaria", "semplificata", "forfettario"]);

/** "E il canile?", "e di luce?", "e la 14?" Whoever or whatever is named takes the place of whom and what was. */
const ofOthers: Change = (query, { sentence, signs, known, language, before }) => {
  const said = filterOf(sentence, query, known, language.lexicon.things);
  const { party, document, matter, ...rest } = query.only ?? {};
  // "Il comune ha pagato?" - "e gli altri?"
  if (hasAny(signs, "except", "others") && !said.party) {
    // "Rossi ha pagato l'ultima?" - "e le altre?" are his, too; "ne ha altre?" is asked of what is open, as the one was.
    if (party && !signs.has("send") && /\baltre\b/.test(sentence.plain)) {
      return { ...query, first: undefined, only: { ...rest, party, without: before.named?.document } };
    }
    const { company, ...others } = rest;
    const clients = company ?? (query.per === "company" ? before.named?.company : undefined);
    if (clients && !party) return { ...query, per: "company", only: { ...others, without: clients } };
    // "E le altre?" Those that weren't told.
    const told = documentsTold(query, before) ?? party ?? whomTold(before) ?? before.named?.document;
    return { ...query, only: { ...rest, without: told } };
  }
  if (said.party || said.company) {
    const rows = onSide(query.rows, sideOfNamed(sentence, known));
    // "Chi deve soldi ad Alfa?" - "e Rossi?" may be a customer of another client.
    const theirs = sentence.parties.flat().map(({ companyId }) => companyId);
    const company = theirs.length > 0 ? rest.company?.filter((id) => theirs.includes(id)) : rest.company;
    // "Quanto ho speso di affitto?" - "e la lavanderia?" Whoever is named takes the place of the thing.
    const isKept = !said.party || query.rows[0] === "taxes";
    const thing = isKept ? matter : undefined;
    const only = { ...rest, matter: thing, company: company?.length ? company : undefined, ...said };
    // "E quella dopo?" - "e Rossi?" is asked of his own.
    const first = query.first && { ...query.first, after: undefined };
    return ofOne({ ...query, rows, only, first });
  }
  // "Quanto ho incassato?" - "e la luce?", "l'ultima bolletta quanto era?"
  if (said.matter) {
    const time = signs.has("first=last") ? undefined : query.time;
    // No rent is paid to the State.
    const rows = query.rows.length > 1 ? query.rows.filter((one) => one !== "taxes") : query.rows;
    const same = { ...query, rows, time, only: { ...rest, ...said } };
    // "E di birra?" may be bought and sold.
    const other = { ...same, rows: onSide(query.rows, isSold(query) ? "out" : "in") };
    return known.hasNothing?.(same) && !known.hasNothing(other) ? other : same;
  }
  if (said.document) return { ...query, time: undefined, only: { ...rest, ...said } };
  // "E tra i trimestrali?"
  const kind = signs.has("company-kind")
    ? [...(rest.kind ?? []).filter((one) => !ofCompanies.has(one)), ...said.kind!]
    : said.kind;
  return { ...query, only: { ...query.only, ...(kind && { kind }) } };
};

const ofEverybody = /\btutt[ie] (?:(?:i|gli|quanti|assieme)\b|insieme$|$)|\bin (?:tutto|totale)\b.* devo\b/;

/** "Chi altro è in ritardo?" is asked of all, "chi deve versare il 16?" of all that falls due then. */
const ofAll: Change = (before, { sentence, signs, spoken }) => {
  // "Ne ha altre?" - "quante ne ho fatte?" Nobody counts a single one.
  const { document, without, ...others } = before.only ?? {};
  const query = askSaid(sentence) === "number" ? { ...before, only: others } : before;
  // "Quanto mi deve Rossi?" - "e tutti insieme?"
  if (ofEverybody.test(sentence.plain) && !areBoth.test(sentence.plain)) {
    const { party: _, company: __, ...only } = query.only ?? {};
    return { ...query, only };
  }
  if (/\b(?:qualcuno|nessuno)\b/.test(sentence.plain)) return { ...query, time: undefined, only: undefined };
  const isOfSome = Object.keys(spoken).length > 0 || signs.has("others");
  if (isOfSome || !/(?<!\b(?:da|a|di|con|per|verso) )\bchi\b/.test(sentence.plain)) return query;
  const { kind, matter } = query.only ?? {};
  return { ...query, only: { kind, matter } };
};

/** "E i fornitori?", "e lui a me?", "e noi a lui?" */
const ofOtherSide: Change = (query, { signs, sentence }) => {
  // "Per quali clienti la devo fare?" is asked of those of the firm, "ha clienti che non pagano?" of his.
  const areOfFirm = signs.has("firm-clients") && (!query.only?.company || ofEverybody.test(sentence.plain));
  const areCustomers = signs.has("clients") && !areOfFirm;
  const side = areCustomers ? "in" : signs.has("suppliers") ? "out" : undefined;
  // "Quanto devo al fisco?" - "e ai fornitori?"
  if (side && query.rows[0] === "taxes") {
    const { state, ask, only } = query;
    return { rows: [side === "in" ? "sales" : "purchases"], state, ask, only: { company: only?.company } };
  }
  const { party: _, matter: __, document: ___, ...only } = query.only ?? {};
  if (side) return { ...query, rows: onSide(query.rows, side), only };
  const isToMe = /\ba (?:me|noi)\b|^(?:e |ma )?noi\b.*\bfatt[aeio]\b/.test(sentence.plain);
  return {
    ...query,
    rows: onSide(query.rows, isToMe ? "in" : / a l(?:ui|ei|oro)$/.test(sentence.plain) ? "out" : undefined),
  };
};

/** "E il secondo?", "e dopo?", "e l'altra?" In a ranking it is the next one, of whom one of a list was spoken it is another of that list. */
const inItsPlace: Change = (query, { sentence, signs, known, before: { asked, listed = {}, named = {} } }) => {
  const place = placeIn(sentence);
  if (place === undefined) return query;
  const { per, first } = queryIn(asked)!;
  // "La più grossa?" - "e le altre quanto fanno?", "chi mi deve di più?" - "e gli altri?"
  const [others] = /\b(?:gli altri|le altre)\b/.exec(sentence.plain) ?? [];
  if (others && (per || first)) {
    const told = first && named[others === "le altre" ? "document" : (per as "party")]?.slice(0, 1);
    // "Chi è in ritardo?" - "e gli altri?" are not.
    const state = first ? query.state : (opposite[query.state!] ?? query.state);
    const without = told ?? named[per as "party"] ?? query.only?.without;
    return { ...query, state, first: undefined, only: { ...query.only, without } };
  }
  if (per || first) {
    const after = typeof place === "number" ? place : (first?.after ?? 0) + 1;
    // "A chi devo di più?" - "la prima quando scade?" is asked of that one.
    const told = per && askSaid(sentence) ? named[per as "party"]?.[after] : undefined;
    if (told) return { ...ofOne(query), only: { ...query.only, [per!]: [told] } };
    return { ...query, first: { ...(first ?? { which: "most", of: "amount" }), after } };
  }
  // "Quando scade?" - "e quella dopo?"
  if (place === "next" && query.rows[0] === "taxes" && !/\bpr(?:ima|eced)/.test(sentence.plain))
    return { ...query, state: "open", time: undefined, first: { which: "next", of: "date", after: 1 } };
  // "E quello prima?" of a month, and "e gli altri?" are told otherwise.
  if ((sentence.past && query.time) || signs.has("except")) return query;
  const key = /\bla? \w+a\b/.test(sentence.plain) ? "document" : "party";
  // "Cosa devo ai fornitori?" - "quando scadeva Enel?" - "e l'altra?" is Enel's, too.
  const isHis = (one: string) => !known.hasNothing?.({ ...query, only: { ...query.only, [key]: [one] } });
  const left = listed[key]?.filter((one) => one !== named[key]?.[0] && isHis(one)) ?? [];
  const id = typeof place === "number" ? listed[key]?.[place] : left[0];
  const { atLeast: _, atMost: __, ...rest } = query;
  if (id) return { ...rest, only: { ...query.only, [key]: [id] } };
  // "L'ultima l'ha pagata?" - "e quella prima?"
  const { document = named.document, ...only } = query.only ?? {};
  if (document?.length !== 1) return query;
  // "Quando scadeva?" - "e l'altra?"
  if (place === "other" && owed.has(query.state))
    return { ...rest, state: "open", only: { ...only, without: document } };
  return { ...query, only, first: { which: "last", of: "date", after: 1 } };
};

/** "L'ha pagata?" after one invoice, and "quante sono?" after "chi ha più crediti?" */
const isTotal = ({ plain }: Sentence) => /\b(?:totale|in tutto|insieme|complessivamente)\b/.test(plain);
const ofThatOne: Change = (query, { sentence, signs, spoken, before: { named = {} } }) => {
  const { per, first, only } = query;
  if (
    isTotal(sentence) ||
    only?.without ||
    placeIn(sentence) !== undefined ||
    hasAny(signs, "party", "company", "document", "first", "per", "kind", "matter", "thing")
  )
    return query;
  const ask = askSaid(sentence);
  // "Chi mi deve di più?" - "è in ritardo?", "è più dell'anno scorso?"
  const isOfTime = sentence.past && !sentence.past.comparedWith;
  const isOfHim = named[per as "party"]?.length === 1 || (first && spoken[per as "party"]);
  const isOfFirst = first && ((ask && ask !== "when" && ask !== "why") || signs.has("compared"));
  if (isOfPeople(query) && !isOfTime && (isOfHim || isOfFirst))
    return { ...ofOne(query), only: { ...only, [per!]: named[per as "party"]?.slice(0, 1) } };
  // "Di quanto è?"
  const isOfIt = refersBack(sentence) && !/\bce ne?\b/.test(sentence.plain) && ask !== "amount" && ask !== "number";
  const isOfInvoice =
    otherSide[query.rows[0]!] &&
    (isOfIt || (!per && /^(?:e |ma )?(?:di )?quant\w* e(?:ra)?$/.test(sentence.plain))) &&
    !/\bquell[aeio]\b/.test(sentence.plain);
  const document = only?.document ?? (first || named.document?.length === 1 ? named.document?.slice(0, 1) : undefined);
  return isOfInvoice && document
    ? { ...query, per: undefined, first: undefined, only: { ...only, kind: undefined, document } }
    : query;
};

// How it stands, and when

const billedFor: Partial<Record<RowKind, RowKind>> = { collections: "sales", payments: "purchases" };

function stateSaid(signs: Signs, past?: Sentence["past"]): Query["state"] {
  if (signs.has("draft")) return "draft";
  if (hasAny(signs, "part", "in-part")) return "inPart";
  if (signs.has("in-time")) return "inTime";
  if (signs.has("late")) return signs.has("moved") ? "delayed" : "late";
  if (signs.has("moved")) return "paid";
  if (hasAny(signs, "send", "hand") && hasAny(signs, "done", "pending")) return signs.has("done") ? "sent" : "unsent";
  // "E quelli che scadono a ottobre?"
  if (signs.has("falls")) return past && !signs.has("ask=when") ? "open" : undefined;
  return signs.has("open") ? "open" : undefined;
}

/** What was only asked to be judged is no condition: of "l'ha pagata?" the total isn't that of what was paid. */
const judgedOnly = new Set<Query["state"]>(["paid", "sent", "done", "inTime", "delayed"]);

const opposite: { [State in RowState]?: RowState } = {
  ...{ open: "paid", late: "inTime", delayed: "inTime", inTime: "late", sent: "unsent", unsent: "sent" },
};

/** "L'affitto l'abbiamo pagato?" - "ma è aumentato?" is asked of the amount, not of how it stands. */
const compared: Change = (query, { sentence }) => {
  if (!sentence.past?.comparedWith) return query;
  const { document: _, ...only } = query.only ?? {};
  const state = query.ask === "amount" && !owed.has(query.state) ? query.state : undefined;
  const per = query.per === "month" ? undefined : query.per;
  return { ...query, only, state, ask: "amount", per, first: per && query.first };
};

const inState: Change = (query, { sentence, signs, before: { asked, named = {} } }) => {
  const billed = query.rows.map((one) => billedFor[one] ?? one);
  // "Chi mi ha pagato?" - "chi no?" After money that has moved these are the invoices of which none has.
  if (/^(?:e )?(?:chi|qual\w|quant\w) (?:invece )?no$/.test(sentence.plain)) {
    const time = String(billed) === String(query.rows) ? query.time : undefined;
    return { ...query, state: opposite[query.state!] ?? "open", rows: billed, time };
  }
  const said = stateSaid(signs, sentence.past);
  const ofPapers = { sent: "done", unsent: "open" } as const;
  const state = query.rows[0] === "requests" ? (ofPapers[said as "sent"] ?? said) : said;
  if (state) {
    // "Mille euro non me li aveva dati a settembre?" - "quanto resta?" The sum and the day were those of a payment.
    const isOfSum = query.atLeast?.amount !== undefined && query.atLeast.amount === query.atMost?.amount;
    if (isOfSum) return { rows: billed, state, ask: "amount", only: query.only };
    // What is overdue was due before, and "ha fornitori scaduti?" is asked of today, whatever his customers were asked of.
    const isOfOtherSide = String(query.rows) !== String(queryIn(asked)?.rows);
    // "Ha pagato qualcosa a gennaio?" - "quanto manca?"
    const isOfPaid = state === "open" && String(billed) !== String(query.rows);
    // "Quanto ho speso quest'anno?" - "cosa è scaduto?" What is late is so today, whenever it was billed.
    const isOfYear = query.time?.periods.some(({ from, to }) => daysBetween(from, to) > 100);
    const isLate = state === "late" || state === "inTime";
    const isOfNow = isOfPaid || (isLate && (isOfOtherSide || isOfYear || query.time?.by === "due"));
    const time = isOfNow ? undefined : query.time;
    // "Chi paga peggio?" - "e di scaduto quanto ha?"
    const isOver = query.value === "share" || (query.value === "days" && !signs.has("of=days"));
    return { ...query, state, time, rows: billed, value: isOver ? undefined : query.value };
  }
  const ask = askSaid(sentence);
  // "Ha pagato la 13?" - "di quando è la fattura?", "quando l'abbiamo fatta?"
  if (signs.has("billed") || (ask === "when" && signs.has("invoice"))) return { ...query, state: undefined };
  // "Ha pagato qualcosa?" - "quando?", "quanto?"
  if ((ask === "when" || ask === "amount") && query.state === "inPart" && !hasAny(signs, "falls", "open"))
    return {
      ...query,
      state: undefined,
      rows: query.rows.map((one) => movedFor[one] ?? one),
      only: { ...query.only, document: query.only?.document ?? documentSpokenOf({ asked, named } as Turn) },
    };
  const wasJudged = judgedOnly.has(query.state);
  // "Quali sono scadute?" - "e Rossi quando scade?"
  if (ask === "when" && signs.has("falls") && !query.only?.document) return { ...query, state: "open" };
  // "Cosa ho dimenticato di pagare?" - "quant'era?"
  const isOfSeveral = owed.has(query.state) && query.rows.length > 1;
  if (!wasJudged && (isOfSeveral || !/\bera\b/.test(sentence.plain))) return query;
  // "L'affitto l'ho pagato?" - "quant'era?" is asked of the last one.
  const isOfLast = wasJudged && ask === "amount" && !query.time && !query.only?.party && !query.only?.document;
  if (isOfLast && /\bera(?:no)?$/.test(sentence.plain)) return { ...query, first: { which: "last", of: "date" } };
  const isKept = query.ask === "amount" || (query.rows[0] === "taxes" && !sentence.past);
  return !isKept && (ask === "amount" || ask === "average") ? { ...query, state: undefined } : query;
};

/** "Quest'anno abbiamo lavorato di più dell'anno scorso?" - "e a maggio?" is held against that May. */
function heldLike({ time, against }: Query, [period, ...others]: Period[]): Query["against"] {
  if (!against || !("time" in against) || against.isGuess || !time || !period || others.length > 0) return undefined;
  const yearOf = ({ from }: Period) => Number(from.slice(0, 4));
  const years = yearOf(against.time) - yearOf(time.periods[0]!);
  return years < 0 ? { time: moved(period, 12 * years) } : undefined;
}

const when: Change = (query, { sentence, signs, before }) => {
  const ahead = timeOf(query, sentence, signs);
  // "Quanta IVA devo?" - "e a febbraio?" in November: of next year nobody knows anything yet.
  const isFar = ahead?.by === "due" && daysBetween(todayUtc(), ahead.periods[0]!.from || todayUtc()) > 60;
  const said: Query["time"] = isFar ? { ...ahead, periods: ahead.periods.map((one) => moved(one, -12)) } : ahead;
  // "E dopo?" in a ranking is no later month.
  if (!said || (query.first && placeIn(sentence) === "next")) return query;
  // "E quella di maggio?" is another one.
  const isOwn = /^d/.test(sentence.past?.preposition ?? "") || signs.has("moved");
  const by = isOwn ? said.by : (query.time?.by ?? said.by);
  const against = heldLike(queryIn(before.asked)!, said.periods);
  // "Quanto era l'INPS di novembre?" - "e quello di agosto?" What is over may be paid.
  const isOver = query.rows[0] === "taxes" && !signs.has("open") && said.periods.every(({ to }) => to < todayUtc());
  const state = isOver && query.state === "open" ? undefined : query.state;
  return { ...query, state, only: { ...query.only, document: undefined }, time: { ...said, by }, against };
};

// What is asked, and in which order

const asked: Change = (query, { sentence, signs }) => {
  const ask = askSaid(sentence);
  // "Quando era da pagare?"
  if (ask === "when" && signs.has("open") && query.only?.document)
    return { ...query, ask: ["dueDate"], state: undefined };
  if (Array.isArray(ask)) {
    const isJudged = judgedOnly.has(query.state) || query.only?.document !== undefined;
    return { ...query, ask, state: isJudged ? undefined : query.state };
  }
  // "È partita?" - "no, scartata" - "perché?" The reason stands with how it is.
  if (ask === "why" && query.ask === "whether" && query.rows[0] !== "taxes") return query;
  // "La ritenuta quando la verso?" - "quant'è?" is asked of the next one.
  const isOfNext = ask === "amount" && query.ask === "when" && query.rows[0] === "taxes" && !query.time;
  if (ask) return { ...query, ask, ...(isOfNext && { first: { which: "next", of: "date" } }) };
  // "L'ultima l'ha pagata?"
  if (signs.has("whether") && (stateSaid(signs) || signs.has("others"))) return { ...query, ask: "whether" };
  const isWho = /^(?:e |ma )?(?:(?:da|a|di|con|per|verso) )?(?:chi|qual[ei]|(?:che )?cosa)\b/.test(sentence.plain);
  return isWho || hasAny(signs, "first", "of", "per", "again") ? { ...query, ask: "amount" } : query;
};

const inOrder: Change = (before, { sentence, signs, known, spoken: { company } }) => {
  // "Quale cliente ha più debiti?" - "verso chi?"
  const isOfHis = company && before.per === "company" && signs.has("per=party");
  const query = isOfHis ? { ...before, first: undefined, only: { ...before.only, company } } : before;
  // "Chi ha comprato di più?" - "e meno?"
  const turned = signs.has("fewer") && query.first ? { ...query.first, which: "least" as const } : undefined;
  const { per, first: said } = orderOf(query, sentence, signs, known);
  // "Quanto ho speso a marzo?" - "mese per mese?", "in media?" One month is told beside the others of its year.
  const [period] = (per === "month" && !sentence.past && query.time?.periods) || [];
  const isOfMonth = period && daysBetween(period.from, period.to) < 31;
  const time = isOfMonth ? { ...query.time!, periods: [around(period.from, "anno")] } : query.time;
  // "Chi sono i clienti migliori?" - "e l'ultimo?"
  const isOfRanking = query.per && query.first?.of !== "date" && said?.which === "last" && !hasAny(signs, "invoice");
  const last = { which: query.first?.which === "least" ? "most" : "least", of: "amount" } as const;
  const first = isOfRanking ? last : (said ?? turned);
  // "La più vecchia?" - "quante sono?", but "quanto era?" is asked of that one.
  const ask = askSaid(sentence);
  const isOfAll = isTotal(sentence) || (ask === "number" && query.first && !signs.has("invoice"));
  // "Chi mi deve più di mille euro?" - "quanto in tutto?" Who they are goes by what each of them owes.
  const isBound = query.atLeast !== undefined || query.atMost !== undefined;
  const isSum = isOfAll || (ask === "amount" && (!query.first || query.first.of === "days"));
  const isOfTotal = !per && !first && !isBound && isSum;
  if (isOfTotal) return { ...query, per: undefined, first: undefined };
  // "La più alta?" is an invoice, "il più grosso?" a customer.
  const isOfInvoice = first && /\bla (?:piu|meno)\b/.test(sentence.plain);
  const isNext = first?.which === "next" && query.rows[0] === "taxes";
  return {
    ...query,
    time,
    ...(isNext && { time: undefined, state: "open" }),
    // "Da chi?" after one client of the firm is asked of his customers.
    per: isOfInvoice
      ? undefined
      : per === "company" && query.only?.company?.length === 1
        ? "party"
        : (per ?? query.per),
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

/** "Quanto mi deve Rossi?" - "e Bianchi?" - "e insieme?", "il totale?", "e insieme a Verdi?" */
const ofBoth: Change = (query, { sentence, signs, known, language, before }) => {
  const last = queryIn(before.asked)!;
  const isOfAll = areBoth.test(sentence.plain);
  if (!isOfAll && (!isTotal(sentence) || hasAny(signs, "thing", "party", "company"))) return query;
  const only = filterOf(sentence, query, known, language.lexicon.things);
  const earlier = isOfAll ? (before.series ?? []) : seriesOf(before).slice(1);
  const series = Object.keys(only).length > 0 ? [last, { ...last, only }] : [last, ...earlier];
  const all = together(series);
  if (series.length < 2) return query;
  // Things are told one by one.
  return {
    ...ofOne({ ...query, first: undefined, only: all.only, time: all.time }),
    ...(all.only?.things && { per: "account", ask: "amount" }),
  };
};

const changes: Change[] = [
  ...[ofAll, ofOthers, ofOtherSide, inItsPlace, ofThatOne],
  ...[compared, inState, when],
  ...[asked, inOrder, within, ofBoth],
];
