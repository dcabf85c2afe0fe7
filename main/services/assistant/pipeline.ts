import type { AiMessage, KnowledgeModule } from "../../../shared/contracts";
import { todayUtc } from "../../../shared/dates";
import { invoiceTitle } from "../../../shared/invoices";
import { descending } from "../../../shared/lists";
import { closeSentence } from "../../../shared/text";
import type { Desktop } from "../../desktop";
import { invoiceCounterpartyName } from "../common/counterparties";
import { asksForMoney } from "./answers/all-due";
import { type Answer, placeOf } from "./answers/answer";
import { clientByClient, clientsOf } from "./answers/clients";
import { cycleOf, isFor, speaksOf, standingOf, thingsOf } from "./answers/invoices";
import { isWholeQuestion, withoutKept } from "./answers/kept";
import { costOfThing } from "./answers/kinds";
import { oneInvoiceAnswer, openInvoice } from "./answers/one-invoice";
import { formatAnswer, professionalLine, unavailableModule } from "./answers/parts";
import { worksInStudio } from "./answers/studio";
import { meaningOfTerm } from "./answers/terms";
import { namedInvoice } from "./answers/which-invoice";
import { handIn, requestToHandIn } from "./answers/work";
import { topicOf } from "./catalogue/catalogue";
import type { Guide, Topic } from "./catalogue/topic";
import type { AiContext } from "./context";
import {
  assessProfessionalRoute,
  dataQualityBlock,
  professionalRoutingBlock,
  shouldIncludeControlBlocks,
} from "./controls";
import { answerEvidence, conversationEvidence, joinedEvidence, refusalEvidence } from "./evidence";
import {
  createConversationalAnswer,
  createScopeGuardAnswer,
  isOfLeisure,
  type Refusal,
  refusalOf,
  smallTalkOf,
} from "./guards";
import { otherDoer } from "./knowledge/doers";
import { loadKnowledgeModules, type ModuleKnowledge } from "./knowledge/guidance";
import { selectKnowledgeModules } from "./knowledge/modules";
import { placeOfGuide, waitsForClient, whereShown, withOwnNames } from "./knowledge/places";
import { formatKnowledgeReferences, selectFiscalKnowledge, sourcesBy } from "./knowledge/sources";
import type { CentralChat } from "./models";
import { asksOnlyWhere, asksWhere } from "./reading/asking";
import { dealingOf, saysDealing } from "./reading/dealings";
import { entryOf } from "./reading/entries";
import type { Reading } from "./reading/reading";
import { ofEither } from "./reading/references";
import type { AskedTime } from "./reading/times";
import { plainText } from "./reading/words";
import { conciseAnswer } from "./text";
import { executeAiReadTools, uniqueActions } from "./tools/run";
import { unsureAnswer, withDoubt } from "./unsure";
import { decideKelvoHybridRoute, wordAnswer } from "./wording";

type Installation = Pick<Desktop, "resourcesDir">;
type AiAnswer = Pick<AiMessage, "content" | "evidence" | "actions">;

/** Answers what was asked at once, each question by itself. */
export async function createPrivateAiAnswer(
  readings: Reading[],
  context: AiContext,
  installation: Installation,
  centralChat?: CentralChat,
): Promise<AiAnswer> {
  const [first, ...others] = await Promise.all(
    readings.map((reading) => answerTo(reading, context, installation, centralChat)),
  );
  if (others.length === 0) return first!;
  const all = [first!, ...others];
  return {
    content: all.map(({ content }) => content).join("\n\n"),
    evidence: joinedEvidence(all.map(({ evidence }) => evidence!)),
    actions: uniqueActions(all.flatMap(({ actions = [] }) => actions)),
  };
}

async function answerTo(
  reading: Reading,
  context: AiContext,
  installation: Installation,
  centralChat?: CentralChat,
): Promise<AiAnswer> {
  const { text } = reading;
  const smallTalk = smallTalkOf(text);
  if (smallTalk) {
    return { content: createConversationalAnswer(smallTalk, context), evidence: conversationEvidence() };
  }
  const refusal = refusalFor(reading);
  if (refusal) return { content: createScopeGuardAnswer(refusal), evidence: refusalEvidence(refusal) };

  const isOfPlace = reading.before?.topic !== undefined && asksOnlyWhere(plainText(text));
  const asked = isOfPlace ? reading.before!.topic : reading.topic;
  const topic = asked ? topicOf(asked) : undefined;
  const way = topic ?? likelyWay(reading);
  const invoice = way && isOnAnyInvoice(way, reading) ? undefined : oneInvoiceAnswer(reading, context);
  const place = topic && placeOfData(topic, reading, context);
  const isGuided = !invoice && topic && !place && (!topic.answer || wantsGuide(topic, reading));
  const isLikely = !invoice && !topic && way;
  const guide = isGuided || isLikely ? guideOf(way!, reading, context) : undefined;
  const modules: KnowledgeModule[] = guide
    ? [guide[0], "limiti-responsabilita"]
    : selectKnowledgeModules(text, topic?.intent);
  const knowledge =
    modules.length > 0 ? await loadKnowledgeModules(modules, guide?.[1] ?? text, installation) : undefined;
  const answer = guide
    ? guidedAnswer(guide, reading, context, knowledge)
    : (invoice ?? topicAnswer(topic, reading, context));

  const intent = guide ? undefined : (answer.intent ?? topic?.intent);
  const sources = [...sourcesBy(topic?.sources), ...selectFiscalKnowledge(text)];
  const { tools, actions, promptContext } = executeAiReadTools(text, intent, context);
  const route = assessProfessionalRoute(text, context);
  const controls =
    !intent && !guide && topic && shouldIncludeControlBlocks(text)
      ? ["", dataQualityBlock(context), "", professionalRoutingBlock(route)]
      : [];
  // "Dove lo vedo?" has heard the rest before.
  const said = conciseAnswer([place, place && isOfPlace ? undefined : contentOf(answer, context)]);
  // The steps of somebody else name what he sees.
  const told = guide && otherDoer(guide[1], context) ? said : withOwnNames(said, context);
  const term = invoice ? undefined : meaningOfTerm(reading);
  const isDoubtful = reading.isDoubtful && topic?.answer && !invoice && !guide;
  // What a word means is certain, whatever else may have been asked.
  const own = term
    ? [term, ...(topic && !isDoubtful ? [told, ...controls] : [])].join("\n")
    : [isDoubtful ? withDoubt(told, reading) : told, ...controls].join("\n");
  const { text: wording, engineLabel } =
    decideKelvoHybridRoute(text, Boolean(intent)) === "immediate"
      ? { engineLabel: "Kelvo - risposta immediata sui dati verificati della sessione" }
      : await wordAnswer(
          {
            question: text,
            answer: own,
            references: formatKnowledgeReferences(sources),
            findings: promptContext,
            guidance: knowledge?.guidance ?? "",
          },
          context,
          centralChat,
        );
  return {
    // What rests on a figure or a rule stays; a model's words come with it.
    content: wording === undefined ? own : `${own}\n\nIl modello linguistico aggiunge: ${wording}`,
    evidence: answerEvidence(
      {
        context,
        route,
        sources: sources.filter((source, place) => sources.indexOf(source) === place).slice(0, 5),
        knowledge,
      },
      { answerMode: wording === undefined ? "specialist_engine" : "local_model", engineLabel, intent, tools },
    ),
    actions: uniqueActions([...(answer.actions ?? []), ...(topic && topic.id !== "beyond" ? actions : [])]),
  };
}

/** What something means is told by the law where the topic is one, else by the guide. */
function wantsGuide({ intent }: Topic, { asks }: Reading): boolean {
  return asks === "how" || asks === "order" || (asks === "meaning" && intent !== undefined);
}

/** Where the user finds it himself, for whoever asks. */
function placeOfData({ id, answer, area }: Topic, { text }: Reading, context: AiContext): string | undefined {
  const isOpen = answer !== undefined && (!area || area[1](context));
  return isOpen && asksWhere(plainText(text)) ? whereShown(id, context) : undefined;
}

/** "Come registro la nota di credito di un fornitore" is on none that the data hold; a refused one is known by itself. */
function isOnAnyInvoice(
  { id, guide, answer }: Topic,
  { asks, before, documents, parties, time, amount }: Reading,
): boolean {
  const isTold = before ?? time ?? amount ?? (documents.length > 0 || parties.length > 0);
  return !answer || (guide !== undefined && id !== "rejected" && asks === "how" && !isTold);
}

/**
 * How something is done may also be told where the question isn't certain: nobody takes it for a figure of something
 * else.
 */
function likelyWay({ plain, asks, guesses: [best, next] }: Reading): Topic | undefined {
  const isLikely = best && best.confidence > 0.4 && best.confidence > 2 * (next?.confidence ?? 0);
  return isLikely && (asks === "how" || asks === "order") ? topicOf(entryOf(best.topic, plain)) : undefined;
}

function guideOf({ guide, clientGuide = guide }: Topic, reading: Reading, context: AiContext): Guide | undefined {
  if (worksInStudio(context)) return guide;
  // Uploaded as an expense, a document that the firm has asked for would leave its request open.
  const isAskedFor = clientGuide?.[1] === uploading && requestToHandIn(reading, context) !== undefined;
  return isAskedFor ? topicOf("requests").clientGuide : clientGuide;
}

const uploading = "Caricare scontrini, ricevute ed estratti conto";
const handingIn = "Mandare un documento allo studio";

function refusalFor(reading: Reading): Refusal | undefined {
  const { text, plain, topic, guesses } = reading;
  const refusal = refusalOf(text, plain);
  if (refusal || (topic && topic !== "beyond")) return refusal;
  if (isOfLeisure(plain)) return "out_of_scope";
  return guesses.length === 0 ? "ambiguous" : undefined;
}

/** Whoever works for several companies reads of which one it is. */
function contentOf(
  { verdict, said, parts, text }: Answer,
  { operationalRole, companyName, firmClients }: AiContext,
): string {
  const owner = said && firmClients > 1 ? `${companyName} - ` : "";
  return (
    [
      (verdict ? `${verdict.replace(/\.$/, "")}. ` : "") + owner + (said ?? ""),
      text,
      parts && formatAnswer(operationalRole, parts),
    ]
      .filter(Boolean)
      .join("\n")
      // "S.r.l." closes the sentence, too.
      .replace(/(?<=\w)\.\.(?!\.)/g, ".")
  );
}

// What the catalogue tells

function topicAnswer(asked: Topic | undefined, reading: Reading, context: AiContext): Answer {
  const isKnown = asked?.answer !== undefined;
  // "Mi costano di piu le stoffe o la luce?"
  const isOfOther = reading.accounts.length === 1 && asked?.id === "result" && ofEither.test(plainText(reading.text));
  const things =
    reading.accounts.length === 0 || isOfOther ? thingsOf(reading, context, isKnown ? asked.id : "result") : [];
  // What is due to somebody or for something is no tax, and "l'ho pagato?" is no question on its cost.
  const isOfSomething = things.length + reading.unknown.length > 0;
  const isPayment = !isKnown && things.length > 0 && reading.asks === "data" && saysDealing(reading.plain);
  // What stands in receipts alone was paid when it was bought.
  const isOfReceipts =
    things.length > 0 &&
    (isKnown || reading.asks === "data") &&
    !context.invoices.some((invoice) => isFor(things, invoice));
  // Who keeps the books of others asks for their deadlines, "cosa devo pagare?" is on his own money.
  const isOfDeadlines =
    worksInStudio(context) &&
    /\bscad(?:e|ono|enza)\b/.test(reading.plain) &&
    !reading.overdue &&
    !reading.amount &&
    !asksForMoney(reading) &&
    !/\bfornitor/.test(reading.plain);
  const topic = isOfReceipts
    ? topicOf("result")
    : asked?.id === "due" && (isOfSomething || isOfDeadlines)
      ? topicOf(isOfSomething ? "to-pay" : "deadlines")
      : isPayment
        ? topicOf(dealingOf(`fornitori ${reading.plain}`))
        : asked;
  if (!topic?.answer) {
    const cost = reading.asks === "data" ? costOfThing(reading, context) : undefined;
    return cost ?? unsureAnswer(reading, context);
  }
  const { area: [title, isOpen] = [], takes = [] } = topic;
  if (isOpen && !isOpen(context)) {
    const said = `Con il tuo ruolo non vedi questa parte (${title}): chiedi a chi tiene la contabilita o allo studio.`;
    return { said, parts: unavailableModule(title!, context) };
  }
  const narrowed = { ...reading, unknown: things.length > 0 ? things : reading.unknown };
  const clients = clientsOf(reading, topic, context);
  const ofClients = clients.length > 0 ? clientByClient(clients, topic.answer, narrowed, context) : undefined;
  const answer = ofClients ?? withoutKept(topic.answer(narrowed, context), narrowed, topic.answer, context);
  // A rule holds for anybody and at any time.
  if (!ofClients && !answer.said && !answer.parts) return answer;
  if (!topic.isWay && reading.unknown.length > 0 && takes.includes("party") && !isKnownThing(narrowed, context)) {
    // Who wasn't found is no condition of the next question.
    const { itself } = reading;
    if (itself?.unknown.length === 0 && isWholeQuestion(itself))
      return topicAnswer(asked, { ...reading, unknown: [], parties: itself.parties }, context);
    return nobodyAnswer(reading, context);
  }
  // A time that only the question before was about is none of this one.
  const ignored = ignoredBy(topic, { ...reading, time: (reading.itself ?? reading).time });
  if (ignored.length === 0) return answer;
  const remark = `Non ho potuto tenere conto di ${ignored.join(" e ")}: la risposta vale senza.`;
  return { ...answer, verdict: undefined, said: [remark, answer.said].filter(Boolean).join("\n") };
}

/** How something was paid, and whether it was too much, is told by no figure. */
const manners =
  /\b(?:in (?:contant\w+|anticipo)|(?<!\b(?:gg|giorn[oi]|mes[ei]|settiman[ae]) )(?:prima|dopo) (?:della|la) scadenza|(?:solo )?d?a(?:i|gli|lle)? (?:soli )?(?:privati|stranieri)|con (?:(?:la|il|un) )?(?:carta|bancomat|bonifico|assegno|paypal|pos)|(?:due|tre|piu) volte|trop+[oaie]|piu del dovuto|per (?:sbaglio|errore))\b/;

/** A condition that was understood and that the answer can't take. */
function ignoredBy({ takes = [], intent, isWay }: Topic, reading: Reading): string[] {
  if (!intent) return [];
  // What only the question before spoke of may be left out in silence.
  const { parties, time, amount, accounts, each, text } = reading.itself ?? reading;
  // "Ho speso troppo?" is held against other months.
  const [manner] = (!each && !isWay && manners.exec(plainText(text))) || [];
  return [
    manner && `"${manner}"`,
    parties.length > 0 && !takes.includes("party") && parties[0]!.denominazione,
    time && !takes.includes("time") && !isOfNow(time) && `"${time.period.label}"`,
    amount && !takes.includes("amount") && "un importo",
    // "La commercialista ha pagato l'IVA?" speaks of no cost.
    accounts.length > 0 &&
      !takes.includes("account") &&
      takes.includes("time") &&
      !/^commercialist/i.test(accounts[0]!.description) &&
      accounts[0]!.description,
  ].filter((one): one is string => Boolean(one));
}

/** What stands so at the moment stands so today. */
function isOfNow({ period: { from, to } }: AskedTime): boolean {
  return from === to && to === todayUtc();
}

/** What is no name may stand in the lines of invoices: "quanto ho speso per la caldaia". */
function isKnownThing({ unknown }: Reading, { invoices, costRevenueItems }: AiContext): boolean {
  return (
    invoices.some((invoice) => isFor(unknown, invoice)) ||
    costRevenueItems.some(({ description }) => speaksOf(unknown, description))
  );
}

/** What belongs to others is told like what doesn't exist. */
function nobodyAnswer({ unknown, topic }: Reading, context: AiContext): Answer {
  const side = cycleOf(topic ?? "");
  const latest = context.invoices
    .filter(({ cycle }) => !side || cycle === side)
    .toSorted(descending(({ issueDate }) => issueDate));
  const names = [...new Set(latest.map((invoice) => invoiceCounterpartyName(context, invoice)))].slice(0, 5);
  const whose = side === "passiva" ? "Gli ultimi fornitori" : side ? "Gli ultimi clienti" : "Gli ultimi nomi";
  return {
    said: `Non trovo "${unknown.join(" ")}" tra clienti, fornitori, conti e documenti che puoi vedere, quindi non ti do cifre che riguardano altro.${names.length > 0 ? closeSentence(` ${whose} nei tuoi documenti: ${names.join(", ")}`) : ""}`,
    parts: {
      situation: "il nome potrebbe essere scritto in un altro modo o non essere tra i tuoi dati.",
      missing:
        context.firmClients > 1
          ? "Serve il nome come sta nei documenti."
          : "Delle altre aziende non vedi nulla, come loro non vedono nulla della tua.",
      action:
        'Controlla il nome in "Clienti e fornitori", oppure ripeti la domanda senza: ti rispondo per tutta l\'azienda.',
      professional: professionalLine(context, false),
    },
    actions: [placeOf("open-counterparties", "Apri clienti e fornitori", "counterparties", context)],
  };
}

// How it is done

/** The guide's text. Nothing is done in the user's name. */
function guidedAnswer(
  [module, title]: Guide,
  reading: Reading,
  context: AiContext,
  knowledge?: ModuleKnowledge,
): Answer {
  const section = knowledge?.sections.find((candidate) => candidate.title === title);
  const invoice = namedInvoice(reading, context);
  const place = placeOfGuide(module, title);
  const other = otherDoer(title, context);
  const request = title === handingIn ? requestToHandIn(reading, context) : undefined;
  const isOfOne = !other && !request && place !== undefined && waitsForClient(place, context);
  const first = [request ? handIn(request) : other, isOfOne && "Scegli prima il cliente nel selettore in alto."]
    .filter(Boolean)
    .map((step) => `- ${step}\n`)
    .join("");
  return {
    text: conciseAnswer([
      reading.topic ? undefined : "Non sono sicuro di aver capito la domanda: forse cerchi questo.",
      reading.asks === "order" ? "Non posso farlo io: ecco dove lo fai tu." : undefined,
      `${title}:\n${first}${section?.content ?? ""}`,
      invoice && `${invoiceTitle(invoice)}: ${standingOf(invoice, context)}.`,
    ]),
    actions: [
      ...(invoice ? [openInvoice(invoice)] : []),
      ...(place ? [{ ...place, companyId: context.companyId, tone: "primary" as const }] : []),
    ],
  };
}
