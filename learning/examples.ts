import type { Kind, Query, RowKind } from "../main/services/assistant/query";
import { type Before, featuresOf, labelsBefore } from "../main/services/assistant/reading/features";
import type { Words } from "../main/services/assistant/reading/language";
import { isTime } from "../main/services/assistant/reading/names";
import type { Labels, Part } from "../main/services/assistant/reading/net";
import { type Known, type Sentence, sentenceOf } from "../main/services/assistant/reading/sentence";
import { thingsIn } from "../main/services/assistant/reading/things";
import type { Company, Counterparty } from "../shared/contracts";
import type { Example } from "./train";

// The examples as they are written: conversations, each line a question in several words, then what it asks for.
//
//   = quanto mi deve xcliente / xcliente ha qualcosa da saldare | sales/open
//   > e da quando / da molto? | sales/late when party=spoken
//
// "=" begins a conversation, ">" goes on from the line above, "+" from the last "=". "@studio" and "@azienda" say who asks
// from there on: an accountant about all his clients, or somebody about his own company.

const counterparty = (kind: Counterparty["kind"], denominazione: string) =>
  ({ id: denominazione, kind, denominazione, companyId: "own" }) as Counterparty;
const people = [counterparty("cliente", "Xcliente"), counterparty("fornitore", "Xfornitore")];
const own = { id: "own", ragioneSociale: "Propria", ateco: "" } as Company;
const clients = [own, { ...own, id: "client", ragioneSociale: "Xazienda" }];
export const known: Known = { companies: [own], partiesOf: () => [people], documentsCalled: () => [] };

const usual = { what: "text", ask: "amount", per: "-", first: "-", kind: "-", against: "none" } as const;

interface Lesson {
  sign: string;
  questions: string[];
  /** What they ask for. */
  written: string;
}

export function lessonIn(line: string): Lesson | undefined {
  const [, sign, questions = "", written = ""] = /^([=>+]) (.*)\| (.+)$/.exec(line) ?? [];
  return sign ? { sign, questions: questions.split(" / ").filter((one) => one.trim()), written } : undefined;
}

/** "Sales/open when party=spoken": what isn't written is as the words have it, or not there; "?" is unknown. */
export function labelsOf(written: string): Labels {
  const [what, ...others] = written.trim().split(" ");
  if (what!.startsWith("text=") || what === "text" || what === "elsewhere") {
    const [, text] = /^text=(.+)$/.exec(written.trim()) ?? [];
    return { what: what === "elsewhere" ? what : "text", ...(text && { text }) };
  }
  const labels: Labels = { ...usual, what: [...what!.split("/"), "-", "-"].slice(0, 3).join("/") };
  for (const one of others) {
    const [part, label] = one.includes("=") ? one.split("=") : ["ask", one];
    labels[part as Part] = label;
  }
  return labels;
}

/** "Spoken" is whoever was named before, unless the question names somebody itself. */
function whomOr(written: string | undefined, isNamed: boolean): string {
  return isNamed && (written ?? "spoken") === "spoken" ? "said" : (written ?? "none");
}

/** "Senza contare xcliente" */
const isExcept = /\b(?:togli\w*|senza|tranne|esclu\w+|lasci\w* fuori|a parte|eccetto)\b/;

const saidTimes = new Set(["own", "due", "untilDue", "tax", "standing"]);

/** All labels of a question: what isn't written is as its words have it, or unknown. */
function allOf(written: Labels, sentence: Sentence, things: readonly string[][], { query }: Before): Labels {
  if (written.what === "text" || written.what === "elsewhere") return written;
  const has = (...marks: string[]) => marks.some((mark) => sentence.words.includes(mark));
  const isOfTime = sentence.words.some(isTime);
  const time = written.time ?? (isOfTime ? "?" : "none");
  const isOfThing = thingsIn(sentence, things).length > 0;
  const ofThing = /purchases|payments/.test(written.what!) ? "said" : "?";
  const isOfOthers = /\baltr[ie]\b/.test(sentence.plain) || isExcept.test(sentence.plain);
  const isNamed = has("xcliente", "xfornitore");
  // "E di spese?" after May was held against April; "e a giugno?" is held against its own year.
  const comparedWith = sentence.past?.comparedWith ? "said" : query?.against && !isOfTime ? "kept" : "year";
  if (isNamed && isExcept.test(sentence.plain) && !written.party)
    return { ...allOf({ ...written, party: "none" }, sentence, things, { query }), without: "said" };
  return {
    ...written,
    party: whomOr(written.party, isNamed),
    company: whomOr(written.company, has("xazienda")),
    document: whomOr(written.document, has("xnumero")),
    without: written.without ?? (isOfOthers ? "?" : "none"),
    matter: written.matter ?? (isOfThing ? ofThing : "none"),
    time: saidTimes.has(time) && !isOfTime ? "?" : time,
    against: written.against === "vs" ? comparedWith : written.against,
    bounds: written.bounds ?? (sentence.atLeast || sentence.atMost ? "said" : has("xsomma") ? "?" : "none"),
  };
}

/** What is spoken of once a question was answered. */
function after(labels: Labels, before: Before): Before {
  const { what, text, ask, per, first, kind, time, against } = labels;
  if (what === "text" || what === "elsewhere")
    return { query: before.query, section: text === "again" ? before.section : (text ?? "?") };
  const [rows, state, value] = what!.split("/");
  const isSaid = (part: Part) => labels[part] !== undefined && labels[part] !== "none";
  const some = ["x"];
  const [which, of] = first!.split(/[-+]/);
  const by = /^tax/.test(time!)
    ? "taxPeriod"
    : time === "standing"
      ? time
      : /^due|^until|^ahead/.test(time!)
        ? "due"
        : "own";
  const query = {
    rows: rows!.split("+") as RowKind[],
    state: state === "-" ? undefined : state,
    value: value === "-" ? undefined : value,
    ask,
    per: per === "-" ? undefined : per,
    first: first === "-" ? undefined : { which, of },
    ...(isSaid("bounds") && { atLeast: {} }),
    only: {
      ...(isSaid("party") && { party: some }),
      ...(isSaid("company") && { company: some }),
      ...(isSaid("matter") && { matter: some }),
      ...(isSaid("document") && { document: some }),
      ...(kind !== "-" && { kind: kind!.split("+") as Kind[] }),
    },
    ...(isSaid("time") && { time: time === "kept" ? before.query?.time : { periods: [], by } }),
    ...(against !== "none" && { against: { limit: 0 } }),
  };
  return { query: query as unknown as Query };
}

/** What owners and accountants have talked about so far. */
export type Talks = Record<"own" | "firm", Before[]>;

export function examplesIn(text: string, language: Words, talks: Talks = { own: [], firm: [] }): Example[] {
  const examples: Example[] = [];
  let isOfFirm = false;
  let [first, last]: Before[] = [{}, {}];
  for (const line of text.split("\n")) {
    if (line.startsWith("@")) isOfFirm = line === "@studio";
    const lesson = lessonIn(line);
    if (!lesson) continue;
    const { sign, questions, written } = lesson;
    const before = sign === "=" ? {} : sign === "+" ? first! : last!;
    const labels = labelsOf(written);
    const said: Labels = {};
    for (const question of questions) {
      const sentence = sentenceOf(question, isOfFirm ? { ...known, companies: clients } : known, language);
      const all = allOf(labels, sentence, language.lexicon.things, before);
      for (const part of ["party", "company", "document", "matter", "time"] as const)
        if (all[part] && all[part] !== "none") said[part] ??= all[part];
      const isKnown = ([, label]: [string, string]) => label !== "?";
      const own = Object.fromEntries(Object.entries(all).filter(isKnown));
      // The law and the application are the same for a firm.
      const askers = all.what === "text" && sign === "=" && !isOfFirm ? [false, true] : [isOfFirm];
      for (const one of askers) {
        const earlier = talks[one ? "firm" : "own"];
        // Whoever begins anew does so in the middle of a talk, too, whatever it was about.
        const other = sign === "=" && sentence.words.length > 1 && earlier[(examples.length * 7919) % earlier.length];
        for (const spoken of other ? [before, other] : [before])
          examples.push({
            features: featuresOf(sentence.words, one, spoken),
            labels: own,
            before: labelsBefore(spoken),
          });
      }
    }
    last = after({ ...said, ...labels }, before);
    talks[isOfFirm ? "firm" : "own"].push(last);
    if (sign === "=") first = last;
  }
  return examples;
}
