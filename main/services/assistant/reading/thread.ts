import type { Kind, Query, QueryFilter, RowKind, RowState } from "../query";
import type { Asked } from "./asked";
import { askSaid } from "./compose";
import type { Sentence } from "./sentence";

// Whether a question goes on from the one before, and whom and what it then is about.

/** A question as it was read, and what its answer named. */
export interface Turn {
  asked: Asked;
  text: string;
  named?: QueryFilter;
}

/** "E arrivato", typed so, is no "and". */
const connective =
  /^(?:e(?! (?:\w+[aiu]t[oaie]|vero|possibile|normale|giusto|gia|piu) )|ed|ma|quindi|allora|invece|anche|o|oppure|poi|solo|con)\b/;
/** "Quella di luglio", without what it is. */
const ofThat = /\bquell[aeio] (?:d|di|del|della|dell|dei|a|ad|al|con|per|scadut\w|x\w+)\b/;
/** "Quante fatture sono?", "quanto fa in tutto?" */
const ofSame =
  /^(?:quant\w+|quali|chi|di (?:chi|quanto|cosa))(?: \w+)? (?:sono|e|era|erano|fa|fanno|viene)(?: (?:in tutto|in totale))?$/;

/** "Posso usarlo per l'INPS?", "come la mando?" */
const ofObject =
  /\b\w+[aei]r(?:l[oaie]|ne)\b|\b(?:l[oaie]?|ne|gliel\w) (?:(?:si|posso|devo|puo|deve) (?=\w+[aei]r)|ho|ha|abbiamo|(?:pag|mand|vers|registr|us|scaric)[oa]|faccio|fa|metto|mette|correggo|invio)\b/;

/** Too short to be asked alone. */
export function isShort({ words }: Sentence): boolean {
  return words.length <= 5;
}

export function beginsAsPart({ plain }: Sentence): boolean {
  return connective.test(plain);
}

export function refersBack({ plain, words, parties, companies, documents }: Sentence): boolean {
  const isOfNobody = parties.length + companies.length + documents.length === 0;
  return isOfNobody && words.length <= 8 && ofObject.test(plain);
}

/** "Quante fatture sono?", "quella di luglio l'ho pagata?", "e se fattura altri 9600?": whatever else it says, it is asked of the same. */
export function isOfSame(sentence: Sentence): boolean {
  const { plain, parties, companies } = sentence;
  const isOfCase = /^(?:e )?se /.test(plain) && !askSaid(sentence) && parties.length + companies.length === 0;
  return isOfCase || ofSame.test(plain) || ofThat.test(plain);
}

/** What was spoken of, in the words that a text on it is asked for with: "come la mando?" is asked of an invoice. */
export function thingOf({ rows, state, only, value }: Query): string {
  const things: Partial<Record<RowKind, string>> = {
    sales: "fattura",
    purchases: "fattura del fornitore",
    collections: "incasso",
    payments: "pagamento",
    taxes: "tassa",
    requests: "documento chiesto",
    work: "pratica",
  };
  const kinds: Partial<Record<Kind, string>> = {
    iva: "iva",
    ritenute: "ritenuta",
    creditNote: "nota di credito",
    inps: "inps",
  };
  const states: Partial<Record<RowState, string>> = {
    refused: "scartata",
    draft: "bozza",
    late: "in ritardo",
    paid: rows.includes("taxes") ? "pagata in ritardo" : "",
    unsent: "da inviare allo sdi",
  };
  const kind = only?.kind?.map((one) => kinds[one]).find(Boolean);
  const thing = value === "credit" ? "credito iva" : (kind ?? things[rows[0]!] ?? "");
  return [thing, states[state!]].filter(Boolean).join(" ");
}

/** "Quanto mi ha pagato?", "gli", "lui": somebody who was named before. */
const ofThird =
  /\b(?:gli|lui|lei|suo|sua|suoi|sue|(?:mi|ci) (?:ha|deve|paga|da|devono)|(?<!\bsi )(?:ha|deve|puo|sta|rischia|sfora|supera|incassa|paga|versa|compra|spende|guadagna)|(?:il|la) prim[oa]|(?:il|la) second[oa])\b/;

/** Whom it is about where it names nobody: the one who was named, or was the answer. */
export function spokenOf(sentence: Sentence, { asked, named }: Turn): QueryFilter {
  const { plain, signals, companies, parties, documents } = sentence;
  const isOfAnybody = ["per=party", "clients", "suppliers", "firm-clients"].some((name) => signals.has(name));
  const only = onlyOf(asked);
  // "A chi era?", "gliel'ho mandata?"
  const isOfDocument = ofObject.test(plain) || signals.has("field=party");
  if (isOfDocument && only.document && documents.length === 0) return { document: only.document };
  const refers = ofThird.test(plain) && documents.length === 0;
  // "Chi le deve dei soldi?" is asked of the client who was spoken of.
  if (/\b(?:gli|le) dev/.test(plain) && only.company && companies.length === 0) return { company: only.company };
  if (companies.length + parties.length > 0 || isOfAnybody || !refers) return {};
  // "Il primo" is the first that the answer named, whoever was asked about.
  const place = ordinalIn(sentence);
  const pick = (ids: string[] | undefined) => ids?.slice(place ?? 0, (place ?? 0) + 1);
  const party = (place === undefined ? only.party : undefined) ?? pick(named?.party);
  const company = only.company ?? (party ? undefined : pick(named?.company));
  return { ...(party && { party }), ...(company && { company }) };
}

/** What was only understood in part is what the next question goes on from, too. */
export function queryIn(asked: Asked): Query | undefined {
  return asked.is === "query" ? asked.query : asked.is === "unsure" ? asked.understood : undefined;
}

export function onlyOf(asked: Asked): QueryFilter {
  const query = queryIn(asked);
  if (query) return query.only ?? {};
  return asked.is === "section" ? (asked.about ?? {}) : {};
}

const ofTimes: ReadonlySet<RowKind> = new Set(["sales", "purchases", "collections", "payments", "result"]);

/** Other rows than before: of what was said only whom, when and, among taxes, which one stay. */
export function withOldParts({ only: said, ...query }: Query, { rows, state, only = {}, time }: Query): Query {
  const isSame = query.rows.some((one) => rows.includes(one));
  // What was sold and spent in May are of one time, and what is in the bank now isn't.
  const isOfTimes = time?.by === "due" || [...rows, ...query.rows].every((one) => ofTimes.has(one));
  const keepsTime = state === query.state ? isSame || isOfTimes : isSame && time?.by !== "own";
  const { party, company, kind } = only;
  const kept = { ...(party && { party }), ...(company && { company }), ...(isSame && kind && { kind }) };
  const all = { ...kept, ...said };
  return {
    ...query,
    ...(Object.keys(all).length > 0 && { only: all }),
    ...(time && !query.time && keepsTime && { time }),
  };
}

/** "E il secondo?" */
export function ordinalIn({ plain }: Sentence): number | undefined {
  const [, said] = /\b(?:il|la|al|del|dal) (prim|second|terz)[oa]\b/.exec(plain) ?? [];
  return said ? ["prim", "second", "terz"].indexOf(said) : undefined;
}
