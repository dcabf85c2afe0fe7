import { todayUtc } from "../../../../shared/dates";
import type { Named, Query, QueryFilter } from "../query";
import { type Asked, type Exchange, offersOf } from "./asked";
import { continued, traded } from "./changes";
import { withoutAsides } from "./clauses";
import { composed, filterOf } from "./compose";
import { means } from "./dealing";
import type { Language } from "./lessons";
import { phrasesIn } from "./lexicon";
import { type AskedPeriod, asOne, isYear, joined } from "./periods";
import { reasonAsked } from "./reasons";
import type { Signs } from "./rows";
import { type Known, type Sentence, sentenceOf, unknownWords } from "./sentence";
import { seriesOf, together } from "./series";
import { isFirm, partiesWith, signsOf } from "./signs";
import { isOrder, outcomeAfter, type Reader, staysWithText, whole } from "./texts";
import {
  begins,
  hasAny,
  isAskedOf,
  isOfFigures,
  isOfHim,
  isOfSameTax,
  isPart,
  ofDocuments,
  ofThatDocument,
  placeIn,
  queryIn,
  refersBack,
  spokenIn,
  type Turn,
  whomSpokenOf,
} from "./thread";
import { around, latestYear } from "./time-forms";
import { plainText, withoutGreeting } from "./words";

// From a question to what it asks for.

/** Reads what is asked after the questions before it, the oldest first. Two questions in one are two. */
export function understand(question: string, earlier: readonly Exchange[], known: Known, language: Language): Asked[] {
  const reader = { known, language };
  let before: Turn | undefined;
  for (const { question: asked, named } of earlier) {
    const turn = read(withoutAsides(asked, reader), before, reader);
    // "Devo fare una nota di credito, come faccio?" - "ne ho già fatte?"
    const text = turn.asked.is === "section" ? sentenceOf(asked, known, language).words.join(" ") : turn.text;
    before = withNamed({ ...turn, text }, named, before?.listed);
  }
  const asked = withoutAsides(withoutGreeting(question), reader);
  const turns: Turn[] = [];
  for (const part of partsOf(asked)) turns.push(read(part, turns.at(-1) ?? before, reader));
  const isSeveral = turns.every((turn) => turn.asked.is !== "unsure");
  const told = before?.asked.is === "section" ? before.asked.section : undefined;
  return (isSeveral ? turns : [read(asked, before, reader)]).map(({ asked: one }) =>
    one.is === "section" && one.section === told ? { ...one, isAgain: true } : one,
  );
}

/** Who was the answer is spoken of as if he had been asked about; the last list stays, so that "l'altra" is one of it. */
function withNamed(turn: Turn, named: Named = {}, listed?: QueryFilter): Turn {
  const { per, first, only } = queryIn(turn.asked) ?? {};
  const whom = (["party", "company"] as const).filter(
    (key) => (per === key || only?.matter) && named[key]?.length && (first || named[key].length === 1),
  );
  const several = Object.entries(named).filter(([, ids]) => ids.length > 1);
  return {
    ...turn,
    named,
    listed: { ...listed, ...Object.fromEntries(several) },
    about: { ...turn.about, ...Object.fromEntries(whom.map((key) => [key, named[key]!.slice(0, 1)])) },
  };
}

/** Whom and what a question names: customers and suppliers, clients of the firm, documents. */
export { sentenceOf as namedBy } from "./sentence";

/** "Quanto ho incassato e quanto ho speso?" What only tells why one asks is no question. */
function partsOf(question: string): string[] {
  const word = "(?:quant[oaie]|qual[ei]?|chi|quando|come|cosa)\\b";
  // "E Moretti? È in ritardo?" is one.
  const parts = question
    .replace(/^((?:e|ma) (?:\S+ ){0,2}[^\s?]+)\?\s+(?!(?:e|ma) )(?=\S+ \S)/i, "$1 ")
    .split(new RegExp(`[?;\\n]+\\s*(?=\\S)|(?<=\\b${word}.*),? e (?!chi no\\b)(?=${word})`, "iu"))
    .filter((part) => /\w/.test(part));
  const asking = parts.filter((part) => new RegExp(`\\b${word}`, "i").test(part));
  return asking.length > 0 ? asking : parts;
}

/** What was told, in the words of the list. */
function toldBy({ rows: [rows], only = {}, per, first, state, time }: Query, isOfFirm: boolean): unknown[] {
  const { party, matter, company } = only;
  const isOfTrade = !party && ofDocuments.has(rows!);
  const kind = per && first ? `best-${per}` : matter ? "thing" : isOfTrade && (company ? "client" : "total");
  return [
    "figures",
    rows,
    !time && `${rows}-now`,
    party && "party",
    isOfFirm && `clients-${rows}`,
    state ? `only-${state}` : kind,
  ];
}

/** "È normale?" after a sum asks whether it is more than the year before. */
function withFewWords(question: string, before: Turn | undefined, { known, language }: Reader): string {
  if (!before) return question;
  const query = queryIn(before.asked);
  const figures = query && [...toldBy(query, isFirm(known)), ...(before.named?.state ?? [])];
  const told = [...before.text.split(" "), ...(figures ?? [before.asked.is])];
  const said = plainText(question);
  const after = language.lexicon.after.filter((one) => one.told.some((word) => told.includes(word)));
  const meant = after.reduce((text, one) => text.replace(one.said, one.meant), said);
  return meant === said ? question : meant;
}

/** "In che mese ho venduto di più?" - "chi?", "e i costi?" The month that was the answer is spoken of. */
function ofThatMonth(before: Turn, sentence: Sentence, signs: Signs): Turn {
  const { per, first, ...query } = queryIn(before.asked) ?? { rows: [], ask: "amount" };
  const [month] = before.named?.month ?? [];
  const { period, comparedWith } = sentence.past ?? {};
  const isOfYear = period && isYear(period) && !comparedWith;
  const isRanked = isOfYear || hasAny(signs, "first", "per=month", "ask=average") || placeIn(sentence) !== undefined;
  if (per !== "month" || !first || !month || isRanked) return before;
  const time = { periods: [around(`${month}-01`, "mese")], by: "own" as const };
  return { ...before, asked: { is: "query", query: { ...query, time } } };
}

function read(typed: string, last: Turn | undefined, reader: Reader): Turn {
  const { known, language } = reader;
  const previous = last?.reasonOf ? { ...last.reasonOf, about: aboutOf(last.asked, last.reasonOf.about ?? {}) } : last;
  const question = withFewWords(typed, previous, reader);
  const alone = withItsThing(sentenceOf(question, known, language), previous, reader);
  const text = alone.words.join(" ");
  const [first, second] = last ? offersOf(last.asked) : [];
  const isSecond = /^(?:no )?(?:l[a ] ?)?(?:second|altr)a$/.test(alone.plain);
  const chosen = isSecond
    ? second
    : /^(?:si|esatto|proprio|quell[oa]|ok|certo|(?:la )?prima)\b/.test(alone.plain) && first;
  if (last && chosen)
    return { asked: { ...chosen, ...(chosen.is === "section" && { spokenOf: last.text }) }, text: last.text };
  const said = signsOf(alone, known);
  const before = previous && ofThatMonth(previous, alone, said);
  const spoken = before ? whomSpokenOf(alone, said, before, known) : {};
  const sentence = withWhom(alone, spoken, known);
  const signs = signsOf(sentence, known);
  const figures = before?.asked.is === "section" ? before.figures : before;
  const turn = (read: Asked): Turn => {
    const isOn = before && read.is === "query";
    const own = isOn && amongThose(ofThatDocument(read.query, alone, said, before), alone, before);
    const query = own && withAnything(own, alone, before, known);
    const asked: Asked = query ? { ...read, query } : read;
    // "La fattura di Rossi è partita?" - "entro quando devo mandarla?"
    const { document } = before?.named ?? {};
    if (asked.is === "section" && document?.length === 1 && refersBack(alone) && alone.parties.length === 0)
      asked.about = { document, ...asked.about };
    // "Entro quando consegno le CU?" An accountant who names nobody asks for the rule, not for the client before.
    const isOfNobody = isFirm(known) && alone.companies.length === 0 && !isOfHim(alone);
    const goesOn = before && aboutOf(before.asked, {}).company && (figures !== before || isAskedOf(before, said));
    if (asked.is === "section" && isOfNobody && !goesOn) delete asked.about?.company;
    const party = alone.parties.flat().map(({ id }) => id);
    const whom = party.length > 0 ? { party } : spoken;
    const about = aboutOf(asked, isFirm(known) ? whom : { ...before?.about, ...whom });
    const isText = asked.is === "section";
    const earlier = before && timeBefore(before.asked);
    return {
      asked,
      text,
      about,
      earlier,
      series: before && seriesOf(before),
      figures: isText
        ? (dataNamedBy(sentence, reader) ?? (figures && isAskedOf(figures, said) ? figures : undefined))
        : undefined,
    };
  };
  const isOfThat = before !== undefined && staysWithText(alone, said, before, language);
  // "Che IVA metto sulle pulizie?" - "e al condominio?" is another case of the same rule.
  const isOfCaseToo =
    before?.asked.is === "section" &&
    figures?.text === before.text &&
    (isOfThat || !hasAny(said, "ask=amount", "ask=average", "moved"));
  if (figures && figures !== before && !isOfCaseToo && isOfFigures(alone, said, figures)) {
    const query = goingOn(question, alone, said, figures, spoken, reader);
    if (query) return turn({ is: "query", query });
  }
  const named = filterOf(sentence, { rows: ["sales"] }, known, language.lexicon.things);
  const reason = reasonAsked(sentence, signs, before, named);
  if (reason) return { ...turn({ is: "query", query: reason }), reasonOf: before };
  const outcome = before && outcomeAfter(alone, said, before, language);
  if (outcome) return turn({ is: "section", section: outcome, about: spoken, spokenOf: spokenIn(before) });
  // "Un cliente mi chiede la fattura, devo farla?" has all that a rule needs, whatever was asked before.
  const rule =
    before?.asked.is === "query" && alone.words.length > 6 && (!begins(alone) || (signs.has("if") && !signs.has("ask")))
      ? whole(sentence, undefined, reader)
      : undefined;
  if (rule?.is === "section" && rule.section.startsWith("legge")) return turn(rule);
  const isOn = before !== undefined && isPart(alone, said, composed(sentence, known, language.lexicon), before);
  const isOfWay = isOfThat || signs.has("way") || isOrder(alone, signs);
  const query = before && !isOfWay ? goingOn(question, alone, said, before, spoken, reader) : undefined;
  // Why an invoice was refused is asked of that very one.
  const isReason = query?.ask === "why" && query.state !== "refused";
  if (query) return { ...turn({ is: "query", query }), reasonOf: isReason ? before : undefined };
  const isOfText = before?.asked.is === "section" || isOfWay || refersBack(alone);
  const isNear = before?.asked.is === "section" && alone.words.length < 10;
  const own = whole(sentence, isOfThat || (isOn && isOfText) ? before : undefined, reader, isNear ? before : undefined);
  // "Senza di lui quanto avrei fatto?" What isn't understood by itself goes on, if all of it is read then.
  const rest =
    own.is === "unsure" && before && !isOfWay
      ? goingOn(question, alone, said, before, spoken, reader, true)
      : undefined;
  if (rest && known.hasNothing?.(rest) === false) return turn({ is: "query", query: rest });
  const read = turn(own.is === "query" && before ? { ...own, query: inItsTime(own.query, before, alone) } : own);
  // What is asked back is no matter of its own.
  return own.is === "unsure" && !own.understood ? { ...read, reasonOf: before } : read;
}

/** "Posso scaricare la riparazione della sega?" - "quanto era?" is asked of what was paid for it. */
function dataNamedBy(sentence: Sentence, { known, language }: Reader): Turn | undefined {
  const { rows, only } = composed(sentence, known, language.lexicon)?.query ?? {};
  const { matter, things, kind, party } = only ?? {};
  if (!rows || !(matter || (rows[0] === "taxes" && kind))) return undefined;
  const query: Query = {
    rows,
    only: { ...(matter && { matter }), ...(things && { things }), ...(rows[0] === "taxes" && { kind, party }) },
    ask: "amount",
  };
  const isKnown = known.hasNothing?.(query) === false;
  return isKnown ? { asked: { is: "query", query }, text: sentence.words.join(" ") } : undefined;
}

const isAmongThose =
  /\b(?:di quest[ei](?! temp)|de(?:i|lle) due|(?:tra|fra) (?:loro|i due|le due))\b|^(?:e |ma )?quale (?!.*\b(?:mese|anno|trimestre|client\w+|fornitor\w+)\b)/;

/** "Quanto mi deve Rossi?" - "e Bianchi?" - "chi dei due è più in ritardo?" */
function amongThose(query: Query, sentence: Sentence, before: Turn): Query {
  const { plain, companies, parties, phrases } = sentence;
  const last = queryIn(before.asked);
  if (!last || !isAmongThose.test(plain) || companies.length + parties.length > 0) return query;
  const { things = [], ...those } = together([last, ...(before.series ?? [])]).only ?? {};
  const { per, only } = query;
  if (things.length > 1 && !phrases.some(means("matter", "trade")))
    return { ...query, per: "account", only: { ...only, matter: those.matter, things } };
  const key = (["company", "party"] as const).find((one) => (those[one]?.length ?? 0) > 1);
  return key && (per === "party" || per === "company")
    ? { ...query, per: key, only: { ...only, [key]: those[key] } }
    : query;
}

/** Where the time of the question before leaves nothing of this one, it is asked of any. */
function withAnything(query: Query, alone: Sentence, before: Turn, { hasNothing }: Known): Query {
  const old = queryIn(before.asked);
  // "E le altre?" That there are none is the answer.
  if (!hasNothing?.(query) || /\b(?:gli|le) altr[ie]$/.test(alone.plain)) return query;
  // "Chi ha pagato oggi?" - nobody - "quanto?" is known already.
  if (old && String(old.rows) === String(query.rows) && hasNothing(old)) return query;
  const isOfThatTime = query.time && !alone.past && JSON.stringify(query.time) === JSON.stringify(old?.time);
  const ofAnyTime = { ...query, time: undefined };
  return isOfThatTime && !hasNothing(ofAnyTime) ? ofAnyTime : query;
}

/** "Quanto ho fatturato a novembre?" - "quanto ho speso?" is asked of that month, too, but not "quanto spendo al mese?" */
function inItsTime(query: Query, { asked }: Turn, sentence: Sentence): Query {
  const old = queryIn(asked);
  // "Che scadenze abbiamo ad aprile?" - "le ritenute quanto sono?"
  const isOfThatDay = old?.time?.by === "due" && [old, query].every(({ rows }) => rows.includes("taxes"));
  if (isOfThatDay && !query.time && query.ask === "amount" && !query.value) return { ...query, time: old.time };
  const [period, ...others] = old?.time?.periods ?? [];
  // "E nel 2025?" - "qual è stato il mese migliore?", "quante fatture gli ho fatto?"
  const isHis = isOfHim(sentence);
  const isOfMonth = period !== undefined && (isHis || isYear(period) === (query.per === "month"));
  const isOfTime = isOfMonth && others.length === 0 && old?.time?.by === "own";
  const isOfTrade = [...query.rows, ...(old?.rows ?? [])].every((one) => traded.has(one));
  const { company: _, party, kind = [], ...only } = query.only ?? {};
  const isOfSome = (party && !isHis) || kind.some((one) => one !== "invoice") || Object.keys(only).length > 0;
  const isBare = !query.time && !query.state && !query.value && !isOfSome && !(query.first && !query.per);
  const isPast = /\b(?:(?:ho|ha|abbiamo|hanno) (?:\w+ )?\w+(?:[aiu]tt?|s)|e stat)[oaie]\b/.test(sentence.plain);
  return isOfTime && isOfTrade && isBare && isPast ? { ...query, time: old!.time } : query;
}

const ofThing = /\b(?:l|l[oaie]|ne|gliel\w?) (?:ho|ha|abbiamo|hanno|avev\w+|dev(?:o|e|ono|iamo))\b|^(?:e )?quante ne\b/;
const isItsThing = means("reminder", "draft", "refused", "kind=creditNote", "tax", "adviser");
/** "Come faccio una nota di credito?" - "al canile l'avevamo già fatta?", "quanto tratteniamo al notaio?" - "l'abbiamo versata?" */
function withItsThing(sentence: Sentence, before: Turn | undefined, { language }: Reader): Sentence {
  const isOfOther = sentence.phrases.some(means("tax", "matter", "trade")) || unknownWords(sentence).length > 0;
  if (before?.asked.is !== "section" || isOfOther || !ofThing.test(sentence.plain)) return sentence;
  const spoken = phrasesIn(before.text.split(" "), language.lexicon).filter(isItsThing);
  const named = spoken.map(({ meanings }) => ({ from: 0, to: 0, meanings: meanings.filter((one) => one !== "way") }));
  return { ...sentence, phrases: [...sentence.phrases, ...named] };
}

/** "Di quanto è in ritardo Alfa?" - "e con l'INPS manca qualcuno?" is asked of all clients of a firm. */
function ofAnyClient(before: Turn, { plain }: Sentence, known: Known): Turn {
  const query = queryIn(before.asked);
  const isOfAny = isFirm(known) && /\b(?:qualcuno|nessuno)\b(?! d? ?altro)/.test(plain);
  if (!isOfAny || !query?.only?.company || query.only.party) return before;
  const { company: _, ...only } = query.only;
  return { ...before, asked: { is: "query", query: { ...query, only, per: "company" } } };
}

/** What a question asks for that goes on from figures. */
function goingOn(
  question: string,
  alone: Sentence,
  said: Signs,
  last: Turn,
  spoken: QueryFilter,
  reader: Reader,
  isRest = false,
) {
  const { known, language } = reader;
  const before = ofAnyClient(last, alone, known);
  const whole = composed(withWhom(alone, spoken, known), known, language.lexicon);
  if (!isRest && !isPart(alone, said, whole, before)) return undefined;
  // "L'anno scorso" after a month is that month; the total is the year's, and so is "tutto l'anno scorso".
  const isOfAll = /\b(?:totale|tutto|intero|\w+(?:gh|vr|rs)er?(?:o|emo))\b/.test(alone.plain);
  // "Quanto era l'affitto l'anno scorso?" - "maggio l'ho già pagato?" is asked of the last one: that may still be owed.
  const isOfLast = said.has("whether") && said.has("moved");
  const time = isOfAll || isOfLast ? undefined : timeBefore(before.asked);
  const period = time && { ...time, earlier: before.earlier };
  const later = sentenceOf(question, known, language, period);
  const own = composed(withWhom(later, spoken, known), known, language.lexicon);
  // "Chi è il più indietro con l'IVA?" - "quanto deve in tutto?"
  const isOfHim = isOfSameTax(said, queryIn(before.asked));
  const ofClient = isOfHim ? withWhom(later, { company: spoken.company }, known) : later;
  return continued({ sentence: ofClient, signs: signsOf(ofClient, known), known, language, before, spoken }, own);
}

/** Whoever was spoken of is named, too. */
function withWhom(sentence: Sentence, { company = [], party = [] }: QueryFilter, known: Known): Sentence {
  const companies = known.companies.filter(({ id }) => company.includes(id));
  const records = partiesWith(party, known);
  return {
    ...sentence,
    companies: sentence.companies.length > 0 ? sentence.companies : companies,
    parties: sentence.parties.length > 0 || records.length === 0 ? sentence.parties : [records],
  };
}

/** Whom somebody spoke of is remembered until he speaks of another. */
function aboutOf(asked: Asked, spoken: QueryFilter): QueryFilter {
  return { ...spoken, ...(asked.is === "section" ? asked.about : queryIn(asked)?.only) };
}

/** What arises over time and has none is told of this year. */
function timeBefore(asked: Asked): AskedPeriod | undefined {
  const { time, rows = [], state } = queryIn(asked) ?? {};
  if (!time && !state && rows.some((one) => one === "purchases" || one === "sales"))
    return { ...latestYear(todayUtc()), isAssumed: true };
  const periods = time?.periods ?? [];
  return periods.length > 0 && periods.every(({ from, to }) => from && to) ? asOne(joined(periods)) : undefined;
}
