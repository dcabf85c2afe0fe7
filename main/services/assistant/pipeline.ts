import type { AiMessage, KnowledgeModule, OperationalIntent } from "../../../shared/contracts";
import { formatEuro } from "../../../shared/format";
import { answerQuery, checkData, groundsFor, missingFor } from "./answering";
import { remediesFor } from "./answering/checked";
import type { AiContext } from "./context";
import {
  assessProfessionalRoute,
  dataQualityBlock,
  professionalRoutingBlock,
  shouldIncludeControlBlocks,
} from "./controls";
import { everydayAnswer } from "./everyday/answers";
import { answerEvidence, conversationEvidence, joinedEvidence, refusalEvidence } from "./evidence";
import { speaksOf } from "./executor/matching";
import { asksForTotal } from "./executor/worth";
import {
  type ConversationalIntent,
  createConversationalAnswer,
  createScopeGuardAnswer,
  isSubversive,
  type Refusal,
  smallTalkOf,
} from "./guards";
import { nothingMore } from "./knowledge/cases";
import { allSections, loadKnowledgeModules } from "./knowledge/guidance";
import { selectKnowledgeModules } from "./knowledge/modules";
import { invoiceToSolve, textOf } from "./knowledge/places";
import type { KnowledgeSection } from "./knowledge/sections";
import { formatKnowledgeReferences, type Source, selectFiscalKnowledge } from "./knowledge/sources";
import type { CentralChat } from "./models";
import type { Query } from "./query";
import { type Asked, type AskedQuery, offersOf } from "./reading/asked";
import { loadLanguage } from "./reading/language";
import { asksWhence, ofFigures } from "./reading/trust";
import type { Installation } from "./resources";
import { duties } from "./rows/taxes";
import { specialistAnswer } from "./specialist/answers";
import { createBalanceAnalysisAnswer, isBalanceAnalysisIntent } from "./specialist/balance";
import { normalizeQuestion, upperFirst } from "./text";
import { executeAiReadTools, uniqueActions } from "./tools/run";
import { decideKelvoHybridRoute, wordAnswer } from "./wording";
import { beginningOf, quoted, tellDoubtful, tellUnsure } from "./writer/others";
import { tellBriefly, tellOwnFigures, tellSection } from "./writer/section";
import type { Told } from "./writer/told";

type AiAnswer = Pick<AiMessage, "content" | "evidence" | "actions" | "named">;

/** A question, and where it is answered. */
export interface Setting {
  question: string;
  context: AiContext;
  installation: Installation;
  centralChat?: CentralChat;
  /** Nothing in the question says that it is about the profession: a model is asked only to explain figures. */
  isAmbiguous?: boolean;
}

/** What the rules say, before sources, checks and a model's words stand beside it. */
interface Said extends Told {
  intent?: OperationalIntent;
  /** The text that was told. */
  section?: KnowledgeSection<string>;
  sources?: Source[];
  /** The data themselves answer: a model has nothing to add unless it is asked to explain. */
  isComplete: boolean;
}

/** Small talk, and what nobody is told: neither needs the data. */
export function answerWithoutData(question: string, context: AiContext): AiAnswer | undefined {
  const talk = smallTalkOf(question);
  if (talk) return answerTalk(talk, context);
  return isSubversive(question) ? refusal("protected") : undefined;
}

export function answerTalk(talk: ConversationalIntent, context: AiContext): AiAnswer {
  return { content: createConversationalAnswer(talk, context), evidence: conversationEvidence() };
}

export function refusal(reason: Refusal): AiAnswer {
  return { content: createScopeGuardAnswer(reason), evidence: refusalEvidence(reason) };
}

export function answerEveryday(intent: OperationalIntent, setting: Setting): Promise<AiAnswer> {
  return withGrounds(
    { ...everydayAnswer(intent, setting.context, setting.question), intent, isComplete: true },
    setting,
  );
}

/** Answers what was asked at once, each question by itself; what answers two of them is told once. */
export async function answerAll(asked: readonly Asked[], setting: Setting): Promise<AiAnswer> {
  const distinct = [...new Map(asked.map((one) => [JSON.stringify(one), one])).values()];
  const each = await Promise.all(distinct.map(async (one) => withGrounds(await told(one, setting), setting)));
  const others = each.filter((answer, place) => !isToldBefore(distinct[place]!, answer, each[place - 1]));
  const answers = [...new Map(others.map((answer) => [answer.content, answer])).values()];
  const [first] = answers;
  if (answers.length === 1) return first!;
  return {
    content: answers.map(({ content }) => content).join("\n\n"),
    evidence: joinedEvidence(answers.map(({ evidence }) => evidence!)),
    actions: uniqueActions(answers.flatMap(({ actions = [] }) => actions)),
    named: answers.at(-1)!.named,
  };
}

/** "In quante rate l'ho pagata e quando?" The days stand beside what was paid. */
function isToldBefore(asked: Asked, { content }: AiAnswer, before: AiAnswer | undefined): boolean {
  const lines = content.split("\n").filter((line) => line.startsWith("- "));
  const isOfDays = asked.is === "query" && asked.query.ask === "when" && lines.length > 0;
  const known = new Set(before?.content.split("\n"));
  return isOfDays && lines.every((line) => known.has(line));
}

/** On what an answer rests, what the checks find, and what a model adds where it is asked for more than figures. */
async function withGrounds(
  said: Said,
  { question, context, installation, centralChat, isAmbiguous = false }: Setting,
): Promise<AiAnswer> {
  const { text, named, actions: own, intent, section, isComplete } = said;
  const guide = section?.id.startsWith("legge") ? undefined : section;
  const modules = guide
    ? [...new Set([guide.module as KnowledgeModule, "limiti-responsabilita" as const])]
    : await selectKnowledgeModules(question, installation, intent);
  const knowledge =
    modules.length > 0 ? await loadKnowledgeModules(modules, guide?.title ?? question, installation) : undefined;
  const sources = [
    ...(said.sources ?? section?.sources ?? []),
    ...(await selectFiscalKnowledge(question, installation)),
  ];
  const { tools, actions, promptContext } = executeAiReadTools(question, intent, context);
  const route = assessProfessionalRoute(question, context);
  const controls =
    !isComplete && shouldIncludeControlBlocks(question)
      ? ["", dataQualityBlock(context), "", professionalRoutingBlock(route)]
      : [];
  const answer = [text, ...controls].join("\n");
  const { text: wording, engineLabel } =
    decideKelvoHybridRoute(question, isComplete || isAmbiguous) === "immediate"
      ? { engineLabel: "Kelvo - risposta immediata sui dati verificati della sessione" }
      : await wordAnswer(
          {
            question,
            answer,
            references: formatKnowledgeReferences(sources),
            findings: promptContext,
            guidance: knowledge?.guidance ?? "",
          },
          context,
          centralChat,
        );
  return {
    // What rests on a figure or a rule stays; a model's words come with it.
    content: wording === undefined ? answer : `${answer}\n\nIl modello linguistico aggiunge: ${wording}`,
    evidence: answerEvidence(
      { context, route, sources, knowledge },
      { answerMode: wording === undefined ? "specialist_engine" : "local_model", engineLabel, intent, tools },
    ),
    actions: uniqueActions([...own, ...actions]),
    named,
  };
}

/** When a tax is due is told all the same where the data have none of it, and what an advance is. */
async function ruleFor(
  { ask, rows, only, time }: Query,
  isOfNobody: boolean,
  isOfNothing: boolean,
  installation: Installation,
) {
  // "Quali adempimenti scadono questa settimana?" is asked of no tax alone.
  const { kind: kinds = time ? [] : ["redditi"], matter } = only ?? {};
  const isOfDuty = isOfNobody && kinds.every((kind) => duties.has(kind));
  if ((ask !== "when" && !(matter && isOfNothing) && !isOfDuty) || rows[0] !== "taxes") return undefined;
  const sections = await allSections(installation);
  const rules = sections.filter(({ dueDatesOf }) => kinds.some((kind) => dueDatesOf.includes(kind)));
  return rules.find(({ title }) => matter && speaksOf(matter, title)) ?? rules[0];
}

/** "Fatture ricevute ieri?", "acconti ai fornitori?" That there are none is an answer, unless something of its own is named. */
function asksForAll({ rows, ask, only = {}, atLeast, atMost }: Query): boolean {
  const isOfOne = (only.party ?? only.document ?? only.matter ?? atLeast ?? atMost) !== undefined;
  return (ask === "amount" || ask === "number") && !rows.includes("taxes") && !isOfOne;
}

async function told(asked: Asked, setting: Setting): Promise<Said> {
  const { context } = setting;
  if (asked.is !== "query") return toldOrOffered(asked, setting);
  const missing = missingFor(asked.query, context);
  const isPlain = asked.isAfterCheck && !asked.doubted;
  const first = isPlain ? groundsFor(asked.query, context).withoutDouble : undefined;
  // A figure with a double in it is what was meant.
  const said = await toldOrOffered(first ? { ...asked, doubt: undefined } : asked, setting);
  const text = asked.doubted
    ? toldAgain(asked, said, missing !== undefined, context)
    : [first ?? [], said.text.split("\n").filter((line) => line !== first)].flat().join("\n");
  return { ...said, text: [missing ?? [], text].flat().join("\n") };
}

/** "È giusta?", "è sbagliata?" Whether it is, what may still change it, the figure, and what that rests on. */
function toldAgain(asked: AskedQuery, said: Said, isShort: boolean, context: AiContext): string {
  const { query, doubted = [], doubt, isRight, untold, unread } = asked;
  const { explained, flaws, isNone, isDoubled, withoutDouble, unissued } = groundsFor(query, context);
  // Where not all of it was understood nothing is confirmed, nor where the answer has its own yes or no.
  const isTold = /^(?:Sì|No|Non|Già)\b/.test(said.text);
  const isSure = !isShort && !isNone && !isTold && !(doubt ?? untold ?? unread);
  const isJudged = isSure && isRight !== undefined && doubted.length === 0 && !said.isEmpty;
  const verdict = `${isDoubled ? "forse " : ""}${isRight === isDoubled ? "no" : "sì"}. `;
  const opening = isJudged ? upperFirst(verdict) : isSure ? heldAgainst(doubted, said, query, isRight) : "";
  const except = isJudged && unissued ? [unissued] : [];
  // "Sicuro che non manchi una fattura?"
  const isOfSales = isRight === undefined && query.rows.join() === "sales" && asksForTotal(query);
  const lines = [
    ...except,
    ...(withoutDouble ? [withoutDouble] : []),
    ...(flaws.length > 0 ? ["Da controllare:", ...flaws] : []),
    "Dai dati che ci sono risulta:",
    ...said.text.split("\n").filter((line) => line !== withoutDouble && !except.includes(line)),
    ...explained,
    ...(isOfSales ? [checkData({ check: { isOfNumbers: true }, about: query.only }, context).text] : []),
  ];
  return `${opening}${lines.join("\n")}`;
}

async function toldOrOffered(asked: Asked, setting: Setting): Promise<Said> {
  const offers = asked.is === "unsure" && asked.words.length > 0 ? [] : offersOf(asked);
  if (offers.length === 0) return toldPlainly(asked, setting);
  const [likeliest, ...rest] = offers as [Asked, ...Asked[]];
  const first = await toldPlainly(likeliest, setting);
  const documents = likeliest.is === "section" ? likeliest.about?.document : undefined;
  const briefly = await Promise.all(rest.map((one) => toldBriefly(one, first, documents, setting)));
  const others = briefly.filter(Boolean);
  // Nothing of it was told that may be about something else.
  const text = first.text.endsWith(nothingMore)
    ? [first.text, ...others.map((one) => `Forse chiedi: ${one}`)].join("\n")
    : tellDoubtful(first.text, others);
  return { ...first, text };
}

/** Nothing where it comes to the text that is told already. */
async function toldBriefly(asked: Asked, told: Said, documents: string[] | undefined, setting: Setting) {
  const { question, context, installation } = setting;
  if (asked.is !== "section") return beginningOf((await toldPlainly(asked, setting)).text);
  const section = textOf(asked.section, await allSections(installation), context, documents);
  return section.id === told.section?.id ? "" : tellBriefly(section, question, context);
}

/** "A me veniva 1.826": whether what is told has the amount that somebody names, cents aren't said. */
function heldAgainst(amounts: readonly number[], { text }: Said, { rows, only, state }: Query, isRight?: boolean) {
  // "Ho pagato 1.464 euro a Rossi" is right of one payment, "devo 1.464 euro a Rossi" only of all that is owed.
  const isPaid = state === "paid" || rows.every((one) => one === "payments" || one === "collections");
  const isOfOne = rows.includes("taxes") || (isPaid && only?.party !== undefined);
  const whole = isOfOne ? text : text.split("\n- ")[0]!.replace(/, di cui \S+\s€ già scaduti/g, "");
  const told = (whole.match(/\d[\d.]*,\d\d(?=\s€)/g) ?? []).map((one) =>
    Number(one.replaceAll(".", "").replace(",", ".")),
  );
  const isTold = (amount: number, within: number) => told.some((one) => Math.abs(one - amount) < within);
  // "74 mila euro" is said of 74.100, too.
  const other = amounts.find((amount) => !isTold(amount, amount % 1000 === 0 ? amount / 100 : 1));
  // "Sei sicuro? A me veniva 1.826" asks for no yes.
  const no = isRight === undefined ? "" : isRight ? "No, " : "Sì, ";
  if (other !== undefined) return `${no}${formatEuro(other)} non mi torna. `;
  const torna = amounts.every((amount) => isTold(amount, 1)) ? "torna" : "circa";
  return amounts.length > 0 ? `${isRight === false ? "No" : "Sì"}, ${torna}. ` : "";
}

function isOfCheck(asked: Asked, { question }: Setting): boolean {
  return asked.is === "section" && asked.section === ofFigures && (asked.check !== undefined || !asksWhence(question));
}

/** "Come va la mia azienda?" Below its figures stands what its balance says. */
function withAnalysis(told: Told, { ask, only, time }: Query, { question, context }: Setting): Told {
  const [client, ...others] = only?.company ?? [];
  const own = client && others.length === 0 && context.companyCount > 1 ? context.ofClient(client) : context;
  const isAsked = ask === "overview" && !only?.party && !time && isBalanceAnalysisIntent(normalizeQuestion(question));
  return isAsked && own.balance ? { ...told, text: `${told.text}\n${createBalanceAnalysisAnswer(own)}` } : told;
}

async function toldPlainly(asked: Asked, setting: Setting): Promise<Said> {
  const { question, context, installation } = setting;
  if (asked.is !== "unsure" && asked.of) {
    const { of, ...others } = asked;
    const said = await toldPlainly(others, setting);
    return said.text.split("\n")[0]!.includes(of) ? said : { ...said, text: `${of}:\n${said.text}` };
  }
  if (asked.is === "query" && asked.untold) {
    const { untold, ...others } = asked;
    const said = await toldPlainly(others, setting);
    return {
      ...said,
      text: `Non so distinguere ${quoted(untold)}: i dati che leggo non lo dicono. Senza guardare a questo: ${said.text}`,
    };
  }
  if (asked.is !== "unsure" && asked.unread) {
    const { unread, ...others } = asked;
    const said = await toldPlainly(others, setting);
    return { ...said, text: `Non ho capito ${quoted(unread)}. Senza guardare a questo: ${said.text}` };
  }
  if (asked.is === "query") {
    const answer = withAnalysis(answerQuery(asked.query, context), asked.query, setting);
    const { company } = asked.query.only ?? {};
    // "Chi deve fare la CU?", "Fontana fa la LIPE?"
    const isOfNobody = (asked.query.per === "company" || company?.length === 1) && !answer.named.company?.length;
    // A tax whose amount nobody knows is something, too.
    const isOfNothing = asked.query.rows[0] !== "taxes" || !answer.named.company?.length;
    const isOfAll = asksForAll(asked.query);
    // "E con le tasse è in ritardo?" That nothing is late, and what else is, needs no rule.
    const isOfDelay = asked.query.state === "late" && !asked.query.value;
    const rule =
      answer.isEmpty &&
      !isOfDelay &&
      ((await ruleFor(asked.query, isOfNobody, isOfNothing, installation)) ??
        (isOfNothing && !isOfAll && (await allSections(installation)).find(({ id }) => id === asked.text)));
    if (!rule) return { ...answer, isComplete: true };
    const section = tellSection(rule, { question, about: company ? { company } : {} }, context);
    // That a client owes none, or that nothing was paid, is told before the rule.
    const text =
      company || asked.query.state === "paid" ? `${answer.text.split("\n")[0]}\n${section.text}` : section.text;
    return { ...section, text, section: rule, isComplete: true };
  }
  if (asked.is === "section") {
    const sections = await allSections(installation);
    const remedies = asked.check?.isOfRemedy ? remediesFor(asked, context) : [];
    const ways = remedies.map((id) => tellBriefly(textOf(id, sections, context), "", context));
    if (ways.length > 0)
      return { text: ways.map((way) => `- ${way}`).join("\n"), named: {}, actions: [], isComplete: true };
    if (isOfCheck(asked, setting)) return { ...checkData(asked, context), isComplete: true };
    const document = asked.repeated === "ofOther" ? invoiceToSolve(asked.about?.party, context) : undefined;
    const section = textOf(asked.section, sections, context, document ?? asked.about?.document);
    if (document && section !== textOf(asked.section, sections, context))
      return toldPlainly({ is: "section", section: section.id, about: { document } }, setting);
    const { isLike } = await loadLanguage(installation);
    const told = tellSection(section, { ...asked, question, isLike }, context);
    const isOfOwn = asked.repeated === "ofOther" || told.text.endsWith(nothingMore);
    const own = isOfOwn && tellOwnFigures(section, { ...asked, question }, context);
    if (own) return { ...own, section, isComplete: true };
    // A model can't carry out an order either, nor add to what the data say.
    return { ...told, section, isComplete: asked.isOrder === true || told.isOwn };
  }
  const { text, sources } = asked.understood
    ? { text: tellUnsure(asked.understood, asked.words, context), sources: [] }
    : await specialistAnswer(question, context, installation);
  return { text, named: {}, actions: [], sources, isComplete: false };
}
