import { setImmediate } from "node:timers/promises";
import { flatRateLimit, isFlatRate } from "../../../../shared/companies";
import type { Company, Counterparty, LedgerAccount } from "../../../../shared/contracts";
import { monthNames, todayUtc } from "../../../../shared/dates";
import { remembered } from "../../../../shared/remember";
import { catalogue, topicOf } from "../catalogue/catalogue";
import { examplesOf } from "../catalogue/topic";
import { refusalOf, smallTalkOf } from "../guards";
import { findAccounts, isAccountWord } from "./accounts";
import { asFor, asksForWay, asksOf, asksWhere, seeing, withoutWhere } from "./asking";
import { atOnce, type Classifier, type Example, featuresOf, learning } from "./classifier";
import { asksHowTheyDo, clientMark, firmTopicOf, readClients } from "./clients";
import { pickOf, readConditions } from "./conditions";
import { balanceOf, dealingOf, isDealing, isEnough, saysDealing } from "./dealings";
import { findNames, isCalled, isNamePlace, isNameWord, type Names } from "./names";
import { monthOfDay, usualYear } from "./periods";
import type { Reading } from "./reading";
import {
  besidesDocument,
  continues,
  hasOwnTopic,
  inAll,
  leavesOut,
  namesOnlyOther,
  ofAnyone,
  ofOneOrOther,
  ofOtherPeople,
  ofSpending,
  ofThemAll,
  ofThird,
} from "./references";
import { ofTaxes, saysTax, speaksOfVat, taxTopicOf } from "./taxes";
import { inPresent, tenseOf } from "./tense";
import { continued, isShortOf } from "./thread";
import { type AskedTime, readTime, timeMark, timeWords } from "./times";
import { likenessOf, marks, meaningOf, plainText, spellOut, withoutGreeting } from "./words";

/** Whom a question may name. Nobody out of the user's reach is among them. */
interface KnownNames {
  companies: readonly Company[];
  /** The only one that the conversation is about. */
  chosen?: Company;
  /** The customers and suppliers of a company, or of all that the answer may speak of, list by list. */
  partiesOf: (company: Company | undefined) => (readonly Counterparty[])[];
  accounts: readonly LedgerAccount[];
  /** What the people of the firm are called by the user, in small letters. */
  advisers?: readonly string[];
  /** The first names of those who work for a client of the firm, in small letters. */
  people?: readonly { name: string; company: Company }[];
  /** What the earlier questions were answered with, one by one. */
  answers?: readonly Answered[];
}

interface Answered {
  /** The invoice that it leads to, by its id. */
  shown?: string;
  /** What it said first. */
  told: string;
}

const nameOfCompany = ({ ragioneSociale }: Company) => ragioneSociale;
const nameOfParty = ({ denominazione }: Counterparty) => denominazione;

// What the examples teach

/** Entries on invoices and their money are told apart by who pays whom. */
const dealing = "dealings";

const [customerMark, supplierMark] = ["xcliente", "xfornitore"];

/** Names in the examples stand for anybody's. */
function withoutNames(text: string): string {
  return text
    .replace(/\bBeta\b/g, clientMark)
    .replace(/\bEnel\b/g, supplierMark)
    .replace(/\b(Rossi|Bianchi|Mario)\b/g, customerMark);
}

function asExample(text: string): string {
  const { rest } = readConditions(inPresent(plainText(withoutNames(text))));
  return readTime(rest, "last").rest;
}

interface Language {
  /** How often the examples use a word. */
  vocabulary: ReadonlyMap<string, number>;
  /** The words, and what they mean, that are used to ask for a topic. */
  wordsOf: ReadonlyMap<string, ReadonlySet<string>>;
  classify: Classifier;
  /** What it is learnt from by whoever asks how something is done. */
  examplesOfWays: Example[];
}

/** What the examples teach, in short steps. */
function* lessons(): Generator<void, Language> {
  const examples: (Example & { isOfData: boolean; isOfWays: boolean })[] = [];
  const vocabulary = new Map(timeWords.map((word) => [word, 1]));
  for (const topic of catalogue) {
    const { id, answer, guide, isWay, takes } = topic;
    for (const text of examplesOf(topic)) {
      if (examples.length % atOnce === 0) yield;
      const isWayAsked = asksForWay(plainText(text));
      const example = asExample(text);
      examples.push({
        topic: isDealing(id) ? dealing : id,
        text: example,
        features: featuresOf(example),
        isOfData: !isWayAsked || (!isWay && (Boolean(answer) || !guide)),
        isOfWays: isWayAsked || Boolean(guide) || Boolean(isWay) || !takes,
      });
      // Times have their mark in what is learnt, but they are words like any other.
      for (const word of plainText(withoutNames(text)).split(" ")) vocabulary.set(word, 1);
    }
  }
  const wordsOf = new Map<string, Set<string>>();
  for (const { topic, text } of examples) {
    const own = wordsOf.get(topic) ?? new Set();
    wordsOf.set(topic, own);
    for (const word of text.split(" ")) {
      vocabulary.set(word, (vocabulary.get(word) ?? 0) + 1);
      own.add(word).add(meaningOf(word) ?? "");
    }
  }
  return {
    vocabulary,
    wordsOf,
    classify: yield* learning(examples.filter(({ isOfData }) => isOfData)),
    examplesOfWays: examples.filter(({ isOfWays }) => isOfWays),
  };
}

/** Learnt once, step by step; what is still missing when it is needed is learnt with it. */
function learntFrom<Learnt>(steps: Generator<void, Learnt>) {
  let learnt: { value: Learnt } | undefined;
  const goOn = () => {
    const step = steps.next();
    if (step.done) learnt = { value: step.value };
  };
  return {
    get value(): Learnt {
      while (!learnt) goOn();
      return learnt.value;
    },
    /** Leaves the application free between two steps. */
    async ahead(): Promise<void> {
      while (!learnt) {
        goOn();
        await setImmediate();
      }
    },
  };
}

function* lessonsOnWays(): Generator<void, Classifier> {
  return yield* learning(language.value.examplesOfWays);
}

const language = learntFrom(lessons());
const ways = learntFrom(lessonsOnWays());

/** What any question needs. */
export const learn = language.ahead;

export async function learnAll(): Promise<void> {
  await language.ahead();
  await ways.ahead();
}

/** Below that Kelvo says that he isn't sure, and gives no answer. */
const certain = 0.5;
/** The same for invoices and their money where the words say it. */
const likely = 0.35;
/** Below that he answers and says to what, unless nothing else comes near. */
const sure = 0.7;
const near = 0.12;

// Reading

/** Reads what is asked after the questions before it, the oldest first. Two questions in one are two. */
export function readQuestions(asked: string, earlier: readonly string[], names: KnownNames): Reading[] {
  const isTalk = (text: string) => smallTalkOf(withoutGreeting(text)) !== undefined;
  let before: Reading | undefined;
  for (const [place, question] of earlier.entries()) {
    if (isTalk(question)) continue;
    const answer = names.answers?.[place];
    const reading = read(question, names, before);
    // Nobody goes on from what was refused.
    if (refusalOf(question, reading.plain)) continue;
    // "Quanto e l'IVA?" that was answered by an invoice asks for no rule.
    const isOfInvoice = reading.topic === "sale-vat" && answer?.shown !== undefined;
    const topic = isOfInvoice ? undefined : reading.topic;
    before = { ...reading, topic, shown: answer?.shown, told: answer && toldIn(answer, reading, names) };
  }
  const readings = partsOf(asked, names).map((part) => {
    const reading = read(part, names, isTalk(part) ? undefined : before);
    before = reading;
    return reading;
  });
  // "Quanto ho incassato e quanto ho speso a ottobre?"
  const { time, dueTime } = readings.at(-1)!;
  return readings.map((reading) => (reading.time ? reading : { ...reading, time, dueTime }));
}

/** The clients of the firm whom the last answer named, the only customer or supplier, and the month that stood out. */
function toldIn(
  answer: Answered,
  { each, topic }: Reading,
  { companies, chosen, partiesOf }: KnownNames,
): Reading["told"] {
  // Who is left out wasn't told.
  const told = answer.told.replace(/ \(senza [^)]+\)/, "");
  const parties = partiesOf(chosen).flatMap((list) => list.filter(({ denominazione }) => told.includes(denominazione)));
  const clients = companies.filter(({ ragioneSociale }) => told.includes(ragioneSociale));
  const names = new Set(parties.map(({ denominazione }) => denominazione));
  // "Ottobre 2026, costi": the best month stands first.
  const { time } = each === "most" || each === "least" ? readTime(plainText(told.split(",")[0]!), "last") : {};
  // "IVA da versare: 587,60 € (dicembre 2026) entro il 18/01/2027"
  const [, arisen] = (topic === "vat" && /\(([^()]+ 20\d\d)\)/.exec(told)) || [];
  const arisenIn = arisen ? readTime(plainText(arisen), "last").time?.period : undefined;
  return { named: parties, parties: names.size === 1 ? parties : [], companies: clients, time, arisenIn };
}

/** "Scusa se rompo", "non sono molto pratica": what somebody says of himself before he asks. */
const ofOneself =
  /^(?:scusa\w*|perdona\w*|abbi pazienza|ogni volta|mi perdo|senti|guarda|allora|ti (?:chiedo|disturbo)|mi (?:di)?spiace|auguri|buon\w* (?:ann|fest|natal|lavor)\w+|rientr\w+|(?:oggi|domani|stamattina|lunedi) (?:ri)?(?:apr|cominc|part)\w+|(?:non )?(?:sono|sn|ci capisco|me ne intendo))\b/;

function withoutPreamble(asked: string, isName: (word: string) => boolean): string {
  const [first, question] = /^(.+?)[.,;:!]+\s+(?=\S)/.exec(asked) ?? [];
  const said = plainText(question ?? "");
  const isOfMatter = said
    .split(" ")
    .some((word) => isName(word) || (meaningOf(word)?.startsWith("=") && word !== "negozio"));
  return first && ofOneself.test(said) && !isOfMatter ? asked.slice(first.length) : asked;
}

/** What may stand in any question and means nothing there. */
const courtesies =
  /\b((?<=\b(?:piu|meno) )di tutti|per (?:favore|piacere|caso|ora|cortesia|curiosita)|(?:sono?|ero) (?:solo )?curios[oa]|di (?:preciso|nuovo|fatto)|(?:da )?(?:qui|qua) dentro(?= come|$)|(?:alla|in) fine?|in (?:generale|tutto|pratica|realta|sostanza)|(?:(?:almeno|anche solo) una|ogni|qualche) volta|al momento|a (?:memoria|occhio|proposito|breve)|(?:come faccio a|(?:come )?posso) (?:vedere|sapere)|(?:mi )?(?:puoi|potresti|potrebbe|puo|sai|sapresti|riesc[ei] a) (?:dire|dirmi|mostrare|mostrarmi|far vedere)|mi (?:dici|spieghi|fai vedere)|dimmi|(?:avrei|ho) bisogno di (?:capire|sapere)|non (?:so|capisco)(?= come| dove)|vorrei sapere|volevo sapere|volevo dire|intendevo|intendo dire|mi serve sapere|fammi sapere|gentilmente|esattamente|precisamente|complessivamente)\b/g;

/** "IVA di novembre, come siamo messi?" and "Beta com'e messa con l'IVA?" ask for the VAT. */
const messed = "come? (?:siamo|stiamo|sono|sto|sta|stanno|e) mess\\w+";
const standing = `(?:${messed}|a che punto siamo|(?:siamo|sono) (?:a posto|in regola))`;
const ofTax = "(?= (?:(?:l|gli|le|dell|degli|delle) )?(?:iva|f24|tasse)\\b)";
const howItStands = new RegExp(
  [
    `(?<=\\biva\\b.*)\\b${standing}\\b`,
    `\\b${standing} con(?= (?:l )?iva\\b)`,
    `\\b${messed}(?: la| il| l)?(?<whose>(?: \\w+){0,3}) con${ofTax}`,
    `(?:\\bcome? e (?:messa )?)?\\b(?:la )?(?:nostra |mia )?situazione(?: con)?${ofTax}`,
  ].join("|"),
);

/** "Com'e messa Beta coi fornitori?" asks what is open with them. */
const howOpen = new RegExp(
  `\\b(?:${messed}|a che punto (?:siamo|sono))(?<whose>(?: \\w+){0,4}) co(?:n|i|n i|n gli|n tutti i)(?= (?:(?:pagamenti d\\w+ )?(?:fornitori|clienti)|incassi|crediti|debiti)\\b)`,
);

/** "Quanti ne ho visti davvero sul conto?" */
const onAccount = /\b(?:vist|arrivat|entrat|finit)(\w)(?: \w+)? (?:sul|nel) (?:mio |nostro )?conto\b/g;

/** Who "non e in ritardo" is in order; an invoice that isn't late is still to come. */
const notBehind =
  /(?<!\b(?:fattur|bollett|scadenz|pagament)\w+ (?:\w+ )*)\bnon (e|sono|sta|stanno|siamo) (?:in (?:ritardo|arretrato)|indietro)\b/;

/** "Beta ha mandato tutto quello che gli avevo chiesto?" */
const whatWasWanted =
  /\b(?:quello|cio|quanto|(?:le )?cose) che (?:(?:gli|le|vi|ci|mi) )?(?:ho|ha|avevo|aveva|abbiamo|avevamo) (?:ri)?chiest\w\b/;

/** "Cosa vuole la Paola?" asks for what the firm wants. "Quanto sara?" names nobody. */
function withoutAdvisers(plain: string, advisers: readonly string[] = []): string {
  const title = "(?:\\b(?:la|il|dott\\w*|signora?) )*";
  const verb = "(?<!\\b(?:quant\\w|quando|come|qual|quale|cosa|ci|non|iva) )";
  const named = (name: string) => new RegExp(`${title}${verb}\\b${name}\\b`, "g");
  return advisers.reduce((text, name) => text.replace(named(name), "commercialista"), plain);
}

/** "Carlo ha mandato l'estratto conto?" asks a firm about Carlo's company, "san Carlo" doesn't. */
function withoutPeople(plain: string, { people = [] }: KnownNames, isParty: (word: string) => boolean): string {
  return people.reduce((text, { name, company }) => {
    const named = new RegExp(`(?<!\\bsan )\\b${name}\\b`, "g");
    return named.test(text) && !isParty(name) ? text.replace(named, plainText(company.ragioneSociale)) : text;
  }, plain);
}

/** What is dear is paid for. */
const dearest = /\b(mes[ei]|periodo|trimestre) (?:(?:e|era) )?(?:(?:stat[oi]|il|i) )*piu car[oi]\b/;

const asksAfterMoney = /\b(?:quant\w|incass\w+|fattur\w+|pag\w+|vers\w+|perdita|utile|dev\w+)\b/;

/** What clients of a firm are called by their trade, and how the codes of their activity begin. */
const trades: Record<string, string> = {
  idraulic: "43.22",
  elettricist: "43.21",
  ristorant: "56.10",
  trattori: "56.10",
  bar: "56.30",
  negozi: "47",
};

/** "La srl", "la forfettaria", "l'idraulico": what only one client of the firm is. */
const kind =
  /(?<=\b(?:la|il|l|lo|gli|d?alla|della|d?al|del|d?all|dell) )(?:(srls?|snc|sas|spa)|(forfettari[ao])|(idraulic|elettricist|ristorant|trattori|bar|negozi)[aeio]*)\b/g;

const kindWord = /^(?:\w{1,3}|del\w*|dal\w*)$/;

function withoutKinds(plain: string, { companies, chosen }: KnownNames, isNamed: boolean, before?: Reading): string {
  if (companies.length < 2 || chosen || isNamed) return plain;
  return plain.replace(kind, (said, form?: string, flat?: string, trade?: string) => {
    // A rule is asked of anybody of that kind, "e il ristorante?" after another client is one of them.
    const isNext = before !== undefined && before.companies.length > 0 && plain.split(" ").length < 5;
    if (!form && !isNext && !asksAfterMoney.test(plain)) return said;
    const [only, ...others] = companies.filter((company) =>
      form
        ? plainText(company.ragioneSociale).replaceAll(" ", "").endsWith(form)
        : flat
          ? isFlatRate(company, todayUtc())
          : company.ateco?.startsWith(trades[trade!]!),
    );
    return only && others.length === 0 ? plainText(only.ragioneSociale) : said;
  });
}

function read(asked: string, names: KnownNames, before?: Reading): Reading {
  const { vocabulary, wordsOf, classify } = language.value;
  const { companies: companyNames, parties: partyNames } = namesFor(names);
  const isName = (word: string) => isNameWord(word, companyNames) || isNameWord(word, partyNames);
  const greeted = withoutGreeting(asked);
  const text = withoutPreamble(greeted, isName);
  const spoken = withoutAdvisers(plainText(text), names.advisers);
  const called = withoutPeople(spoken, names, (word) => isCalled(word, partyNames));
  const isClientNamed = called.split(" ").some((word) => !kindWord.test(word) && isNameWord(word, companyNames));
  const typed = withoutKinds(called, names, isClientNamed, before);
  const tense = tenseOf(typed);
  const plain = spellOut(
    inPresent(typed)
      .replace(onAccount, "incassat$1")
      .replace(dearest, "$1 con piu spese")
      .replace(/\b(?:e|era) piu alt([aoei])$/, "e aumentat$1")
      .replace(seeing, " ")
      .replace(asFor, "")
      .replace(whatWasWanted, "i documenti chiesti")
      .replace(courtesies, " ")
      .replace(howItStands, " $<whose> ")
      .replace(howOpen, " $<whose> in sospeso saldo ")
      .replace(notBehind, "$1 in regola")
      .replace(/ +/g, " ")
      .trim(),
    vocabulary,
    // What is refused is no slip of another word.
    (word) => isName(word) || refusalOf(word, word) !== undefined,
  );
  const goesOn = continues(plain);
  const spokenOf = goesOn ? before : undefined;
  // "E per 100?" after an amount is one, too.
  const lastNumber = spokenOf?.amount
    ? /(?<=^|[a-z] )\d[\d.,]*(?=$| (?:allora|invece)$)/
    : /(?<=\b(?:sono|per|su) )(?!20[12]\d$)\d[\d.,]{2,}$/;
  const whole = spokenOf ? plain.replace(lastNumber, "$& euro") : plain;
  const { rest: unconditioned, ...conditions } = readConditions(whole);
  // How late something is paid is no time that the next question counts from.
  const earlier = spokenOf?.topic === "late-tax" ? undefined : spokenOf;
  // Taxes are held against those of another month, also where the day was named on which they are paid.
  const timeBefore = (asked?: AskedTime) =>
    asked && (ofTaxes.has(earlier?.topic ?? "") ? monthOfDay(notHeldAgainst(asked)!.period) : asked.period);
  const spokenTime = timeBefore(earlier?.told?.time ?? earlier?.time) ?? earlier?.told?.arisenIn;
  const { time, rest } = readTime(unconditioned, "last", spokenTime);
  // "Non paga da gennaio" began in the past.
  const isOver =
    tense === "over" || /\bnon (?:\w+ ){0,3}(?:pag|sald|vers)\w* (?:\w+ )?d(?:a|al|all) /.test(unconditioned);
  const due = tense === "ahead" ? "ahead" : isOver ? "last" : "next";
  const dueTime = readTime(unconditioned, due, timeBefore(earlier?.told?.time ?? earlier?.dueTime)).time;

  const capitals = new Set([...text.matchAll(/(?<=[\p{L}\d,] )\p{Lu}\p{Ll}+/gu)].map(([word]) => plainText(word)));
  const named = withoutLeftOut(
    nameThem(rest.split(" "), names, {
      vocabulary,
      capitals,
      isThing: (word) => isAccountWord(word, names.accounts),
      isReply:
        spokenOf !== undefined &&
        (spokenOf.parties.length + spokenOf.companies.length > 0 || isOfSomebody(spokenOf.topic)),
    }),
    names,
  );
  const isOfFirm = names.companies.length > 1 && !names.chosen && named.companies.length + named.parties.length === 0;
  const { clients: ofFirm, rest: marked } = readFirm(named.words.join(" "), isOfFirm, classify);
  const words = marked.split(" ");
  // What holds no word that means something is about nothing.
  const isAboutSomething = words.some(
    (word) => (marks.test(word) && word !== clientMark) || (vocabulary.has(word) && meaningOf(word)),
  );
  const isForWay = asksForWay(plainText(text));
  const guesses = asksHowTheyDo(marked)
    ? [{ topic: "party", confidence: 1 }]
    : isAboutSomething
      ? (isForWay ? ways.value : classify)(marked)
      : [];
  // "Dove vedo i miei debiti" asks for the figure as well.
  const isSureWay = (guesses[0]?.confidence ?? 0) >= sure;
  const figures = isForWay && !isSureWay && asksWhere(marked) ? classify(withoutWhere(marked)) : [];
  if ((figures[0]?.confidence ?? 0) > (guesses[0]?.confidence ?? 0)) guesses.splice(0, guesses.length, ...figures);
  // What is still to be sent tells of what was refused, too.
  const isRefusedOrUnsent = refusedOrUnsent.test(marked) && guesses.some(({ topic }) => topic === "unsent");
  if (isRefusedOrUnsent) guesses.splice(0, guesses.length, { topic: "unsent", confidence: 1 });
  if (guesses[0]?.topic === "vat" && !speaksOfVat.test(plain)) {
    const others = 1 - guesses.shift()!.confidence;
    for (const guess of guesses) guess.confidence /= others;
  }
  const [best, next] = guesses;
  const things = findAccounts(words, names.accounts);
  const isCost = things.length > 0 && things.every(({ nature }) => nature === "costo");
  // What is sold is told by either of two, and so is what something costs.
  const toldAlike = new Set([dealing, "ranking", ...(isCost ? ["result"] : [])]);
  const isToldAlike =
    best &&
    next &&
    [toldAlike, new Set(["vat", "vat-rates"]), new Set(["requests", "missing-documents"])].some(
      (alike) => alike.has(best.topic) && alike.has(next.topic),
    );
  const confidence = (best?.confidence ?? 0) + (isToldAlike ? next.confidence : 0);
  // Who pays whom, and whether it is done, tells more than the likeness to examples.
  const isSaid = saysDealing(marked) || ofSales.test(marked);
  // What is told by the month is money.
  const isOfMonth = conditions.each !== undefined && conditions.each !== "document";
  const isOfBestTime = conditions.each === "most" || conditions.each === "least";
  const isLikely = (best?.topic === dealing && isSaid) || (isOfMonth && toldByMonth.has(best?.topic ?? ""));
  const least = isOfBestTime && best?.topic === dealing ? 0 : isLikely ? likely : certain;
  // "Lavoro di piu con Rossi o con Bianchi?" holds the two against each other.
  const isBetween =
    named.parties.length > 1 && ofOneOrOther.test(marked) && (best?.topic === "ranking" || best?.topic === dealing);
  // What falls due is told by either of the two.
  const isOfDue = best?.topic === "deadlines" && next?.topic === dealing && dealingOf(marked) === "due";
  const guess = isBetween
    ? dealingOf(marked)
    : best && (confidence >= least || isOfDue)
      ? entryOf(best.topic, marked)
      : undefined;
  // "Chi e piu incasinato" compares something else than what is sold, and who doesn't buy any more isn't told.
  const isOfOther =
    (guess === "ranking" && unknownMeasure(marked, vocabulary)) ||
    /\bsenza (?:la |una )?(?:data di )?scadenza\b/.test(marked) ||
    (!isOfFirm && (guess === "ranking" || isDealing(guess ?? "")) && whoDoesNot.test(marked));
  // What says nothing of money is taken for sales only where that is certain.
  const isGuessed =
    guess === "sales" &&
    best!.confidence < sure &&
    !isSaid &&
    !isOfMonth &&
    !/\bfattur|\blavor|\b(?:cresciut|calat)/.test(marked);
  const isOfMoney =
    best !== undefined && (best.topic === dealing || best.topic === "result" || best.topic === "ranking");
  // Whoever is under the flat rate has its limit in mind, which goes by what came in.
  const isOfLimit =
    conditions.amount?.to === flatRateLimit &&
    isShortOf.test(marked) &&
    (named.companies.length > 0 ? named.companies : names.companies).every((one) => isFlatRate(one, todayUtc()));
  const balance = isOfMoney && named.parties.length === 0 ? balanceOf(marked) : undefined;
  // "Quanto mi manca per arrivare a 80.000?", "il mio mese record"
  const isOfWhom = best?.topic === "ranking" && /\b(?:chi|client|fornitor|xcliente|xfornitore)/.test(marked);
  const isOfSales =
    (isOfBestTime && best !== undefined && !isOfWhom && (guess === undefined || !toldByMonth.has(best.topic))) ||
    (isShortOf.test(marked) && best?.topic === dealing && named.parties.length === 0);
  // "Rossi com'e messo?" asks for him, not for the own company, "va meglio dell'anno scorso?" for what it earned.
  const ofCompany = named.parties.length > 0 ? "party" : time?.comparedWith ? "result" : guess;
  const ofParty = guess === "company" ? ofCompany : guess;
  const entry =
    balance ??
    (isOfLimit
      ? "flat-rate"
      : isOfSales
        ? /\bincass/.test(marked)
          ? "collected"
          : "sales"
        : isGuessed || isOfOther
          ? undefined
          : ofParty);
  // What arises in a time has begun, also where its tax is still to be paid.
  const isOfTax = ofTaxes.has(spokenOf?.topic ?? "");
  // "Ho entrate a dicembre?" is asked of what is still to come.
  const isExpecting =
    /\b(?:ho|abbiamo|ci sono) (?:\w+ )?(?:entrate|incassi)\b/.test(marked) &&
    dueTime !== undefined &&
    dueTime.period.from > todayUtc();
  const ofMoneyAhead =
    (tense === "ahead" || isExpecting) && !isOfTax && (entry === "result" || isDealing(entry ?? ""))
      ? dueTime
      : undefined;
  const meant = ofMoneyAhead ?? time;
  const later =
    meant &&
    (meant.period.from > todayUtc() ||
      // "Quanto incassa entro fine mese?"
      ((meant.period.from === todayUtc() || (meant.isUntil && tense !== "over")) && meant.period.to > todayUtc()))
      ? (toCome[entry === "result" && /\bsp(?:es|end)/.test(marked) ? "paid" : (entry ?? "")] ?? entry)
      : entry;
  // A plumber sells "manutenzioni", for which others have an account of costs.
  const isSold = isCost && ofSales.test(marked) && !ofFuel.test(marked) && !/\bconsum/.test(marked);
  const isOfBoth = things.some(({ nature }) => nature === "costo") && !isCost;
  const accounts = isSold
    ? []
    : isOfBoth && /\b(?:spes|spend|cost)/.test(marked)
      ? things.filter(({ nature }) => nature === "costo")
      : things;
  const isOfSum = conditions.amount !== undefined && ofWhose.test(marked);
  const asks = isOfSum || (time && /^differenza/.test(marked)) ? "data" : asksOf(plainText(text));
  // "Mi costa di piu la luce o la merce?"
  const isOfKinds = isCost && things.length > 1 && later === "ranking";
  // "Quanto devo di luce?"
  const isOwed =
    isCost &&
    later === "result" &&
    ["to-pay", "due"].includes(dealingOf(marked)) &&
    !/\bquanto (?:pag(?:o|hiamo)|esce)\b/.test(marked);
  // "Pago in tempo i fornitori?"
  const isOfPaying = later === "payment-days" && /\bfornitor/.test(marked) && asks === "data";
  const ofMoney =
    isOwed || isOfPaying
      ? "to-pay"
      : isOfKinds
        ? "result"
        : isSold && later === "result"
          ? "sales"
          : isCost && !isSold
            ? (ofCosts[later ?? ""] ?? later)
            : later;
  // "Chi paga piu luce?"
  const isOfPayer = isCost && (ofFirm === "which" || /(?<!\b(?:a|da|di) )\bchi (?!(?:mi|ci|dev\w+)\b)/.test(marked));
  const isOfOneOf = isOfPayer || (balance && /\b(?:chi|qualcuno|nessuno)\b/.test(marked));
  const clients = ofFirm ?? (isOfFirm && isOfOneOf ? "which" : undefined);
  const isOfSeveral = clients !== undefined || named.companies.length > 1;
  // "E senza Rossi?" can't be told, and Rossi alone is no answer. Of costs one kind can be left out.
  const isSum = later === "result" || isDealing(later ?? "");
  const isLeftOut =
    (isSum &&
      !conditions.isAhead &&
      ((leavesOut.test(marked) && named.parties.length + accounts.length > 0) || besidesDocument.test(marked))) ||
    (later === "result" && named.besides !== undefined) ||
    // Who the best customer is has to be asked first.
    (isDealing(later ?? "") && bestCustomer.test(marked));
  const isOfThings = accounts.length > 0 && named.parties.length === 0 && named.besides === undefined;
  const isWithout = isLeftOut && isOfThings && later === "result" && ofSpending.test(marked);
  // "Lavoro di piu con Rossi o con Bianchi?" holds these two against each other.
  const isOfNamed =
    (later === "ranking" || isDealing(later ?? "")) &&
    /\b(?:piu|meno)\b/.test(marked) &&
    new Set(named.parties.map(nameOfParty)).size > 1;
  const ofThem = isOfNamed
    ? dealingOf(marked)
    : names.companies.length > 1
      ? firmTopicOf(marked, ofMoney, isOfSeveral)
      : ofMoney;
  // "Quali abbiamo pagato solo per meta?" asks for those, not how a part is recorded.
  const isOfOpen = conditions.isPartly || (conditions.overdue !== undefined && ofThem === "ranking");
  const ofPart = isOfOpen && asks === "data" ? dealingOf(`fatture aperte ${marked}`) : ofThem;
  // "Sono indietro con l'affitto?": what is paid for and whether it is done tell enough.
  const isLikelyBeyond = later === undefined || (later === "beyond" && best!.confidence < sure);
  const isOfCost =
    ((isCost && !isSold) || (named.parties.length > 0 && later === undefined && best?.topic !== "profile")) &&
    !conditions.isPartly &&
    isLikelyBeyond &&
    asks === "data" &&
    saysDealing(marked);
  // What the clients of a firm have to "versare" are their taxes.
  const isOfTaxes = isOfFirm && isDealing(ofPart ?? "") && /\bdev\w+ versare\b/.test(marked) && asks === "data";
  const ofMatter = isOfTaxes
    ? "f24"
    : isOfFirm && isOfPayer && isLikelyBeyond
      ? "result"
      : isOfCost
        ? dealingOf(isCost ? `fornitori ${marked}` : marked)
        : ofPart;
  // The advance of November is that on income, the one on VAT is paid in December.
  const isOfIncome = ofMatter === "vat-advance" && !/\biva\b/.test(marked) && time?.period.from.slice(5, 7) === "11";
  const told = isLeftOut && !isWithout ? undefined : isOfIncome ? "f24" : taxTopicOf(marked, ofMatter, asks);
  // "Cosa non ho ancora pagato di ottobre?" is about the invoices of that month.
  const isOfPast = told === "due" && time !== undefined && time.period.to < todayUtc();
  const topic = isOfPast && dateOf(time, marked, typed) === "issue" ? "to-pay" : isOfSum ? "sales" : told;
  // "Chi fattura di piu?" may be taken for either.
  const isSame = (other: string) => other === topic || [topic, other].every((one) => ofTurnover.has(one));
  const usual = wordsOf.get(best?.topic ?? spokenOf?.guesses[0]?.topic ?? "") ?? vocabulary;
  // Whoever hasn't paid a tax is late with it.
  const isUnpaid =
    clients === "which" && /\bnon (?:l )?(?:ha|hanno|e|sono)(?: ancora)? (?:stat\w )?(?:versat|pagat)/.test(marked);
  // Whoever is to be called about his money is late, and "oggi" is when he is called.
  const isReminding = topic === "to-collect" && reminds.test(marked);
  const by = topic === "sales" || topic === "purchases" ? "issue" : dateOf(meant, marked, typed);
  const isOfCall = isReminding && by === "due";
  // Who is in order has nothing that is late.
  const isInOrder = clients === "which" && /\b(?:in regola|a posto|in pari)\b/.test(marked);
  const overdue =
    conditions.overdue ??
    (isUnpaid || isInOrder || (isReminding && named.parties.length === 0) ? { days: 1 } : undefined);
  // "Sono in ritardo con qualcosa questo mese?" is asked of today, "cosa e scaduto questo mese?" of the month.
  const isOfToday =
    overdue !== undefined &&
    dueTime !== undefined &&
    !dueTime.isUntil &&
    dueTime.period.to >= todayUtc() &&
    !new RegExp(`\\bscadut[aeio] (?:\\w+ )?${timeMark}|${timeMark} .*\\bscadut`).test(marked);
  // "Il pastificio mi ha pagata?" says whom. Two who are compared need no more words.
  const isNamed = best !== undefined && toldAlike.has(best.topic) && named.parties.length > (isSaid ? 0 : 1);
  // "Qualcuno deve qualcosa a me?" says who owes whom.
  const isPlain = best?.topic === dealing && isSaid && best.confidence > 2 * (next?.confidence ?? 0);
  const own: Reading = {
    ...conditions,
    overdue,
    text: text === greeted ? asked : text,
    plain: marked,
    guesses,
    topic,
    isDoubtful:
      !isOfDue &&
      !isOfSum &&
      !isOfMonth &&
      !(accounts.length > 0 && topic === "result") &&
      !isNamed &&
      !isPlain &&
      // Who names a kind of cost asks for it.
      !(isCost && topic === "result") &&
      topic === ofThem &&
      !saysTax(marked, topic) &&
      !balance &&
      // "Quali mesi di affitto sono indietro?" says what is paid for, and whether it is done.
      !(isCost && isSaid && isDealing(topic ?? "")) &&
      confidence < sure &&
      next !== undefined &&
      next.confidence > near &&
      !isSame(entryOf(next.topic, marked)) &&
      !(topic && hasExampleLike(marked, topic)),
    asks,
    companies: named.companies,
    clients,
    parties: named.parties,
    besides: named.besides,
    accounts,
    isWithout: isWithout || undefined,
    // "Il telefono di Rossi" is no sale.
    unknown:
      isSold && isOfMoney
        ? words.filter((word) => isAccountWord(word, names.accounts))
        : accounts.length > 0
          ? []
          : unknownIn(words, usual, capitals, vocabulary),
    pick: isOfBestTime ? undefined : pickOf(marked),
    time:
      (isOfCall ? undefined : isOfNamed && ofOneOrOther.test(marked) ? notHeldAgainst(meant) : meant) ??
      // "Chi ne ha di piu?" is about what was spoken of.
      (isOfSeveral &&
      !earlier?.time &&
      (!earlier || hasOwnTopic({ plain: marked, unknown: [] })) &&
      (later === "ranking" || later === "result")
        ? { period: usualYear(), preposition: "", isUntil: false }
        : undefined),
    dueTime: isOfCall || isOfToday ? undefined : dueTime,
    by,
  };
  if (!before) return own;
  if (doubts.test(plainText(text))) return before;
  if (!goesOn) return { ...own, companies: isOfFirm && !ofFirm ? clientOf(own, before) : own.companies, before };
  const ofWhom = withOtherClients(own, before, names);
  const thread = continued(ofWhom, before, (text) => read(text, names));
  // Each is asked for documents of his own.
  const isOfOwnDocuments = ofWhom !== own && thread.topic === "requests";
  const matter = isOfOwnDocuments ? { plain: marked, time: own.time, dueTime: own.dueTime } : {};
  // "Rossi ha pagato? E Bianchi?" asks the same of somebody else.
  const form = thread.topic === before.topic && namesOnlyOther(own.plain) ? { text: before.text } : {};
  return { ...thread, ...form, ...matter, ...ofSameName(own, thread, before, names), itself: own, before };
}

/** "Di piu da Rossi o da Bianchi nel 2026?" holds them against each other, and not the year against another. */
function notHeldAgainst(time: Reading["time"]): Reading["time"] {
  const { comparedWith, ...rest } = time ?? {};
  const period = time?.period.parts?.find((part) => part !== comparedWith);
  return comparedWith && period ? { ...time!, ...rest, period, comparedWith: undefined } : time;
}

/** "Sicuro?" asks the same again. */
export const doubts = /^(?:e |ma )?(?:(?:ne )?sei |e )?(?:proprio )?(?:sicur[oa]|cert[oa]|davvero)\??$/;

function isOfSomebody(topic: string | undefined): boolean {
  return topic !== undefined && topicOf(topic).takes?.includes("party") === true;
}

/** Nearly the same words, or others that mean the same, are no doubtful question. */
function hasExampleLike(marked: string, topic: string): boolean {
  return examplesOf(topicOf(topic)).some((example) => likenessOf(marked, asExample(example)) >= 0.8);
}

/** "Al 5% che tasse ha?": a firm that says nobody's name speaks of the client that it spoke of last. */
function clientOf({ plain, companies }: Reading, before: Reading): Company[] {
  const isOfOne = before.companies.length === 1 && ofThird.test(plain) && !ofAnyone.test(plain);
  return isOfOne ? before.companies : companies;
}

/**
 * "E dagli altri cosa aspetto?" after some clients of the firm names those who weren't spoken of, "e di tutti?" all of
 * them, and "totale?" those who were.
 */
function withOtherClients(own: Reading, before: Reading, { companies, chosen }: KnownNames): Reading {
  const spokenOf = clientsSpokenOf(before);
  if (chosen || before.parties.length + own.companies.length > 0 || spokenOf.length === 0) return own;
  const said = plainText(own.text);
  if (ofThemAll.test(said)) return { ...own, clients: "all" };
  if (inAll.test(said) && spokenOf.length > 1) return { ...own, companies: [...new Set(spokenOf)] };
  const left = companies.filter((company) => !spokenOf.includes(company));
  return ofOtherPeople.test(said) && left.length > 0 ? { ...own, companies: left, clients: undefined } : own;
}

/** "E l'osteria?" after what another client owes to Enel is about its own account with Enel. */
function ofSameName(own: Reading, { topic }: Reading, before: Reading, { partiesOf }: KnownNames): Partial<Reading> {
  const [company, ...others] = own.companies;
  const isSame = company && others.length === 0 && before.parties.length > 0 && topic === before.topic;
  if (!isSame || hasOwnTopic(own) || own.parties.length + own.accounts.length + own.unknown.length > 0) return {};
  const called = new Set(before.parties.map(nameOfParty));
  const parties = partiesOf(company).flatMap((list) => list.filter((party) => called.has(nameOfParty(party))));
  return parties.length > 0 ? { parties } : { unknown: [...called] };
}

/** Those of whom the same was asked one after the other, or who were the answer to it. */
function clientsSpokenOf({ companies, clients, told, topic, goesOnFrom, before }: Reading): Company[] {
  const earlier = goesOnFrom && before?.topic === topic ? clientsSpokenOf(before!) : [];
  return [...(companies.length > 0 || clients !== "which" ? companies : (told?.companies ?? [])), ...earlier];
}

/** What has a best and a worst month. */
const toldByMonth = new Set([dealing, "result", "vat", "in-and-out", "f24", "receipts"]);

/** Whether it is asked who is more of something that no question is known for. */
function unknownMeasure(marked: string, vocabulary: Language["vocabulary"]): boolean {
  const measure = /\b(?:piu|meno) ([a-z]{4,})\b/.exec(marked)?.[1];
  return (
    measure !== undefined && !vocabulary.has(measure) && !meaningOf(measure)?.startsWith("=") && !marks.test(measure)
  );
}

/** How many clients there are, which, and who comes first are questions of their own. */
function readFirm(marked: string, isOfFirm: boolean, classify: Classifier): ReturnType<typeof readClients> {
  const found = isOfFirm ? readClients(marked) : { rest: marked };
  const [best] = found.clients ? classify(marked) : [];
  const isOwn = best?.topic === "parties" || best?.topic === "studio-queue";
  return isOwn && best.confidence >= certain ? { rest: marked } : found;
}

/** "Scartate o non inviate", "da mandare o respinte". */
const unsent = "(?:(?:non|mai) (?:\\w+ )?(?:inviat|mandat|spedit|partit|trasmess)|da (?:inviar|mandar|spedir))\\w+";
const refused = "(?:scartat|respint|rifiutat)\\w";
const refusedOrUnsent = new RegExp(`\\b(?:${refused} (?:o|e) ${unsent}|${unsent} (?:o|e) ${refused})\\b`);

const bestCustomer =
  /\b(?:mi[ao]|nostr[ao]) (?:(?:miglior\w*|principale?|maggiore?) (?:client|fornitor)|(?:client|fornitor)\w+ (?:miglior|principal|maggior))/;
const somebody = "x(?:cliente|fornitore|azienda)\\b";
/** "Tranne Rossi", "senza contare le fatture di Rossi e Bianchi", "Rossi escluso". */
const leavesOutSomebody = new RegExp(
  `(?:\\b(?:ditt|client|fornitor|aziend)\\w+ )?\\bche non (?:sono|sia|siano) (?:(?!x)\\w{1,5} )?${somebody}|${leavesOut.source} (?:(?!x|per\\b)\\w+ ){0,4}${somebody}(?:(?: (?:e|o|ne|di|il|la|l))* ${somebody})*|(?:(?:il|la|l) )?${somebody} (?:esclus\\w|a parte)\\b(?! (?:l|le|la|gli|i|quell\\w|fattur\\w+)\\b)`,
);

/** "Quali fornitori non hanno mandato fattura?", "chi non compra piu?", "clienti che non ho ancora fatturato" */
const whoDoesNot =
  /\b(?:chi|client\w+|fornitor\w+)\b.*\bnon (?:(?:mi|ci|gli) )?(?:\w+[aeo] piu\b|(?:ho|abbiamo|ha|hanno)(?: (?:ancora|mai|piu))* (?:fatturat|comprat|acquistat|ordinat|vendut|lavorat|(?:mandat|inviat|fatt|emess)\w (?:\w+ )?fattur))/;

const reminds =
  /\b(?<!\b(?:ho|abbiamo) )(?:(?:sollecit|chiam|contatt|telefon)(?:are|o|iamo)|chiedere (?:dei |i )?soldi|sent(?:ire|o|iamo)|rincorrere)\b/;

/** What is paid and collected in time to come is still open. */
const toCome: Record<string, string> = { "in-and-out": "open-items", paid: "due", collected: "to-collect" };

const ofTurnover = new Set<string | undefined>(["ranking", "sales", "purchases"]);

/** What is paid for is nobody's debt to the user. */
const ofCosts: Record<string, string> = {
  sales: "purchases",
  collected: "paid",
  "to-collect": "to-pay",
  "open-items": "to-pay",
  due: "to-pay",
  // "Chi paga piu luce?"
  "payment-days": "result",
};

/** "Quanto gasolio ho fatto?" */
const ofFuel =
  /\bfatto\b.*\b(?:gasolio|benzina|diesel|carburante)\b|\b(?:gasolio|benzina|diesel|carburante)\b.*\bfatto\b/;
const ofSales = /\b(ho fatto|abbiamo fatto|fatturat|vend[ou]|vendit|incass|client|xcliente|emess)/;

/** "Quante camicie ho venduto?": pieces are counted nowhere. */
const piecesSold =
  /\bquant[ie] (?!fattur|document|x?client|ditt|aziend|parcell|volt|sold|euro|lavor|cos|mes|giorn)\w+ (?:\w+ )?(?:ho|abbiamo|ha) (?:gia )?vendut/;

/** "5548,56 di chi e?", "cos'e quel 587,60?" look for whatever comes to that. */
const ofWhose =
  /^(?:e |ma )?(?:(?:di|a|da) chi|cos|(?:che|quale) (?:fattura|bonifico))\b.*\bxsomma$|^xsomma (?:(?:di|a|da) chi|cos)\b/;

/** "A chi devo ancora fare fattura?" */
const toIssue =
  /\bdev\w+ (?:ancora )?(?:fare|emettere) (?:\w+ )?fattur|\bfattur\w+ (?:che )?(?:dev\w+|da) (?:ancora )?emettere|\b(?:rest|riman|manca|ho|lavor)\w* (?:ancora )?da fatturare\b/;

/** "Che fatture devo mandare entro venerdi?" */
const toSend = new RegExp(`\\bfattur\\w+ (?:\\w+ )?(?:${unsent}|dev\\w+ (?:ancora )?(?:inviar|mandar|spedir)e\\b)`);

const isBroughtBack =
  /\b(?:riporta(?:no)?|rend(?:e|ono)|restituisc(?:e|ono)|(?:mi|ci) (?:ha|hanno) (?:riportat|res|restituit)\w+)\b/;

/** "Rossi di solito e in ritardo?" */
const howHePays = /(?=.*\bxcliente\b)(?=.*\b(?:xmese|sempre|spesso)\b).*\b(?:ritard|tardi\b|puntual)/;

/** The entry that a guess stands for. */
export function entryOf(topic: string, marked: string): string {
  // "L'acquisto piu caro" is a document, and nobody who buys.
  const isOfDocument = pickOf(marked) === "largest" && /\b(?:fattura|acquisto|bolletta|spesa)\b/.test(marked);
  // "Chi mi deve di piu?" asks for what is open.
  if (topic === "ranking" && (isOfDocument || /^to-/.test(dealingOf(marked)))) return dealingOf(marked);
  // "Spese di ottobre divise per fornitore"
  if (topic === "result" && /\bper (?:ogni |singol\w )?fornitor/.test(marked)) return "ranking";
  // "Com'e andata come fatturato?", "confronto acquisti 2026 e 2025"
  if (topic === "result" && !/\b(?:cost|spes|spend|ricav|margin|guadagn|util|rest)/.test(marked)) {
    const [isOfSales, isOfPurchases] = [/\bfatturat/, /\bacquisti\b/].map((form) => form.test(marked));
    if (isOfSales !== isOfPurchases) return isOfSales ? "sales" : "purchases";
  }
  // The slowest customer is the one who pays last.
  if (topic === "ranking" && /\bpiu (?:lent|puntual)/.test(marked)) return "payment-days";
  if (topic === dealing && howHePays.test(marked)) return "payment-days";
  // What a customer brings back was sold with an invoice only where that is said.
  if (topic === "notes" && isBroughtBack.test(marked) && !/\b(?:fattur|xcliente|fornitor|xfornitore)/.test(marked))
    return "receipt-duty";
  if (topic !== dealing) return topic;
  if (isEnough.test(marked)) return "cash";
  if (piecesSold.test(marked)) return "beyond";
  if (/\bfattur\w+ (?:\w+ )?(?:scartat|respint|rifiutat)/.test(marked)) return "rejected";
  if (toIssue.test(marked)) return "drafts";
  if (toSend.test(marked)) return "unsent";
  if (/\bcon lo sdi\b/.test(marked)) return "sdi-status";
  // What is sold without an invoice is no part of them.
  return /\b(?:corrispettiv|scontrin)/.test(marked) && !/\b(?:fattur|vendit)/.test(marked)
    ? "receipts"
    : dealingOf(marked);
}

const namesFor = remembered((names: KnownNames): { companies: Names<Company>; parties: Names<Counterparty> } => ({
  companies: { lists: [names.companies], nameOf: nameOfCompany },
  parties: { lists: names.partiesOf(names.chosen), nameOf: nameOfParty },
}));

/** Clients of the firm, and customers and suppliers; in the text marks stand in their place. */
function nameThem(words: string[], names: KnownNames, known: Parameters<typeof findNames>[2]) {
  const { companies: companyNames } = namesFor(names);
  // The customers of the client that the conversation is about come before the firm's other clients.
  const ownParties: Names<Counterparty> = {
    lists: names.chosen ? names.partiesOf(names.chosen) : [],
    nameOf: nameOfParty,
  };
  const mine = findNames(words, ownParties, known);
  const isTaken = (from: number) => mine.some((one) => from >= one.from && from < one.to);
  const companies = findNames(words, companyNames, known).filter(
    ({ from, items }) => !isTaken(from) && items.length === 1,
  );
  const only = companies.length === 1 ? companies[0]!.items[0] : undefined;
  const others = names.chosen
    ? []
    : findNames(words, { lists: names.partiesOf(only), nameOf: nameOfParty }, known).filter(
        ({ from }) => !companies.some((one) => from >= one.from && from < one.to),
      );
  const parties = [...mine, ...others];
  const marks = [
    ...companies.map(({ from, to }) => ({ from, to, mark: clientMark })),
    ...parties.map(({ from, to, items }) => ({
      from,
      to,
      mark: items.every(({ kind }) => kind === "fornitore") ? supplierMark : customerMark,
    })),
  ].sort((one, other) => other.from - one.from);
  const marked = [...words];
  for (const { from, to, mark } of marks) marked.splice(from, to - from, mark);
  return {
    words: marked,
    companies: [...new Set(companies.flatMap(({ items }) => items))],
    parties: [...new Set(parties.flatMap(({ items }) => items))],
  };
}

/** Whoever is left out is nobody whom it is about: the others are. */
function withoutLeftOut(
  named: ReturnType<typeof nameThem>,
  { companies }: KnownNames,
): ReturnType<typeof nameThem> & Pick<Reading, "besides"> {
  const text = named.words.join(" ");
  // Whose kind they are tells the side.
  const kinds = new Set(named.parties.map(({ kind }) => (kind === "fornitore" ? "fornitori" : "clienti")));
  const others = /\b(?:client|fornitor|chi\b)/.test(text) ? "" : [...kinds].join(" ");
  const rest = text.replace(leavesOutSomebody, ` ${others} `).replace(/ +/g, " ").trim();
  if (rest === text || new RegExp(somebody).test(rest)) return named;
  return {
    words: rest.split(" "),
    companies: named.companies.length > 0 ? companies.filter((company) => !named.companies.includes(company)) : [],
    parties: [],
    besides: named.parties.length > 0 ? { parties: named.parties } : undefined,
  };
}

/** After these the one stands whom it is about. */
const strongPlace =
  /^(fatturato|incassato|pagato|venduto|deve|devo|devono|dobbiamo|cliente|fornitore|ditta|societa|signor|signora|condominio|spes[ae]|cost[oi]|acquisti|vendite|incassi|pagamenti|bollett[ae])$/;
const ofDealing =
  /\b(dev[eo]|devono|fattur\w*|incassat\w*|pagat\w*|saldat\w*|pago|compr\w+|vendut\w+|spes[oa]|spend\w+|acquist\w+|clienti?|fornitor\w+|bollett\w+|cost\w+|incass\w+)\b/;

/** Numbers, adverbs, verbs: "quanto ho fatturato finora", "il fatturato e cresciuto". */
const isNoName =
  /^\d|[ai](?:me|ce)(?:l[aoei]|ne)$|^(?:second[oa]|terz[oa]|co[il]|qu[ia]|st[oa]|stanno|avanti|cosi|stiamo|cento|var|variazione)$|(?:mente|(?:\w{2}[aei]|\bd[ai]|\bfa)r(?:lo|la|li|le|gli|mi|ci)|[aei]re|ando|endo)$|^(?:glie\w+|puntual\w+|peggior\w|miglior\w|differenza|abbastanza|troppo|molto|tanto|poco|meglio|peggio|lui|lei|suo|sua|suoi|sue|due|insieme|quindi|allora|dunque|insomma|cioe|invece|sotto|sopra|oltre|circa|verso|meno|fuori|dentro|finora|adesso|sempre|ancora|oggi|prima|dopo|quasi|circa|totale|giorn\w|mes[ei]|ann[oi]|settiman\w|trimestr\w|meta|parte|tutt[oaie]|stess[oaie]|parecchi\w?|divers\w|cui|vero|mi[ao]|miei|mie|nostr\w|loro|noi|voi|altr[aeio]|ciascun\w?|ognun\w|singol\w|interscambio|dettagli\w*|(?:d|n|s)?(?:ell|all|ull)[aoei]?|quell[aoei]?|elettronic\w+|entro|fino|gente|persone|almeno|\w{3,}ono|\w{2,}iamo)$/;

/** "Diviso", "messo", "scoperte": how something is, and nobody unless a name must stand there. */
const participle =
  /(?:[aiu]t|(?:mes|divi|pre|spe|per|chiu|clu|cor|deci|mor|aper|coper|scrit|fat|det|let|rot|corret|diret|vis|chies|rimas|pos|tol|col|vol|scel|giun|tin|vin)[st])[oaie]$/;
const ofNamesOnly = /^(?:a|ad|di|da|con|deve|devo|devono|dobbiamo|signora?)$/;

const toSomebody = /^(?:dal|dall[aoe]?|dai|dagli|al|all[aoe]?|ai|agli)$/;

const ofSomebody = /^x(?:cliente|fornitore|azienda)$/;

/** "Quanto mi deve il comune?" */
const isOwingPlace = /\bquanto (?:mi|ci) deve(?: ancora)? (?:il|la|lo|l)$/;
const anyCustomer = /^(?:client|ditt|aziend|societa|stato|erario|fisco)/;

/** Words that so many questions use name nobody. */
const often = 5;

/** "Quanto legno ho comprato?" */
const thingBought =
  /\bquant[oaie] (?!volte|cose|roba|euro)([a-z]{4,}) (?:ho|abbiamo|ha) (?:\w+ )?(?:comprat|acquistat|ordinat|pres|vendut)[oaie]\b/;

/** What stands where a name stands and is no word that such questions use. */
function unknownIn(
  words: readonly string[],
  usual: ReadonlySet<string> | ReadonlyMap<string, number>,
  capitals: ReadonlySet<string>,
  vocabulary: ReadonlyMap<string, number>,
): string[] {
  const isOfDealing = ofDealing.test(words.join(" "));
  const isUsual = (word: string) => usual.has(word) || usual.has(meaningOf(word) ?? "");
  const isSaid = (word: string) => word.length < 3 || marks.test(word) || isUsual(word) || isNoName.test(word);
  const isPlace = (place: number) =>
    strongPlace.test(words[place - 1] ?? "") || (isNamePlace(words, place) && (isOfDealing || words.length <= 3));
  const bought = thingBought.exec(words.join(" "))?.[1];
  return words.filter((word, place) => {
    const previous = words[place - 1] ?? "";
    if (word === bought) return !meaningOf(word)?.startsWith("=") && !isNoName.test(word);
    // "Il signor Bianchi", "la ditta Alfa"
    if (/^(?:il|la|lo|l|d?al|d?all[ao]?|del|dell[ao]?)$/.test(previous) && ofSomebody.test(words[place + 1] ?? ""))
      return false;
    // Whoever is owed something is somebody: "ai cinesi", "all'elettricista".
    if (isOfDealing && toSomebody.test(previous) && word.length > 4 && !marks.test(word) && !isNoName.test(word))
      return !usual.has(word);
    if (isOwingPlace.test(words.slice(0, place).join(" ")) && !words.some((one) => marks.test(one)))
      return !isNoName.test(word) && !anyCustomer.test(word);
    // "Quanto devo a mia moglie?"
    if (/^mi[ao]$/.test(previous) && isOfDealing && isPlace(place) && !isUsual(word))
      return !meaningOf(word)?.startsWith("=");
    if (isSaid(word) || (vocabulary.get(word) ?? 0) > often) return false;
    if (capitals.has(word)) return true;
    // What has a meaning of its own is nobody's name.
    if (meaningOf(word)?.startsWith("=")) return false;
    // "Quanto mi deve studio ferretti"
    const isSecond = isOfDealing && !isSaid(previous) && isPlace(place - 1);
    // "La commessa" is somebody.
    const isNoun = /^(?:il|la|lo|l|i|gli|mi[ao])$/.test(previous);
    if (participle.test(word) && !isSecond && !isNoun && !ofNamesOnly.test(previous)) return false;
    return isSecond || isPlace(place);
  });
}

/** "Mi ha pagato settembre?" is about its invoice, "mi ha pagato ieri?" about the money. */
const paidMonth = new RegExp(`\\b(?:pagat|saldat|incassat)\\w (?:${monthNames.join("|")})\\b`);

/** "Di novembre" is when it was issued, "a novembre" and "che scadono" when it falls due. */
function dateOf(time: Reading["time"], marked: string, typed: string): Reading["by"] {
  const preposition = time?.isUntil ? "" : (time?.preposition ?? "");
  // "Mi devono ancora dei soldi per ottobre?"
  if (preposition === "per" && time!.period.to < todayUtc()) return "issue";
  if (/\b(scad\w*|entro)\b/.test(marked) && !/\bscadut\w+/.test(marked)) return "due";
  if (
    new RegExp(
      `\\b(emess\\w*|fatt[ei]|fatturat\\w*|ricevut\\w*|arrivat\\w*) (?:(?:\\w+|prima d\\w+) )?${timeMark}`,
    ).test(marked)
  )
    return "issue";
  // "Fatture Rossi 2026 da incassare"
  const isOfYear =
    time !== undefined && /^\d{4}$/.test(time.period.label) && !/^(?:in|nel|entro|per)$/.test(preposition);
  if (isOfYear && new RegExp(`\\bfattur\\w+ .*${timeMark}`).test(marked)) return "issue";
  return /^(di|del|dell|della|dello|dei|delle|fatture|emesse)$/.test(preposition) || paidMonth.test(typed)
    ? "issue"
    : "due";
}

// Two questions in one

const interrogative = "(?:quant[oaei]|qual[ei]?|chi|quando|come|dove|(?:che )?cosa|posso|devo|dimmi|mostrami)\\b";

/** "Quanto ho speso di luce e di stoffe?": one is a kind of cost, the other stands in the lines of invoices. */
const ofTwoThings =
  /^(.*\b(?:spes|spend|cost)\p{L}*\b.*\b(?:di|per|in|tra)) (\p{L}{3,}) (?:[eo]|che) (?:(?:di|per|in) )?(\p{L}{3,})((?: al mese| all'anno| quest'anno)?)\??$/iu;

/** "Chi e a debito e chi a credito di IVA?" */
const debtAndCredit = /\ba (?:debito\b.*\bcredito|credito\b.*\bdebito)\b/;

/** "Quanto devo a Enel e quanto mi deve Rossi?" */
function partsOf(asked: string, names: KnownNames): string[] {
  const things = ofTwoThings.exec(asked);
  if (things) {
    const [, spending, one, other, each] = things as unknown as string[] as [string, string, string, string, string];
    const isKind = (thing: string) => isAccountWord(plainText(thing), names.accounts);
    if (isKind(one) !== isKind(other))
      return [one, other].map((thing) => `${spending.replace(/ tra$/i, " di")} ${thing}${each}`);
  }
  const joint = new RegExp(
    `[?;\\n]+\\s*(?=\\S)|[,.]?\\s+(?=(?:e|ed|poi)\\s+(?:poi\\s+|anche\\s+)?(?:${interrogative}|(?:le |gli |l')?(?:scadenze|fatture|f24|totale)\\b))|(?<=\\b${interrogative}.*),\\s*(?=${interrogative})`,
    "giu",
  );
  const parts = asked.split(joint).filter((part) => part.trim());
  if (parts.length < 2 || parts.length > 3) return [asked];
  const { topic, plain } = read(asked, names);
  if (["open-items", "in-and-out"].includes(topic ?? "") || debtAndCredit.test(plain)) return [asked];
  const readings = parts.map((part) => read(part, names));
  const isWhole = readings.every(
    (one) =>
      one.topic &&
      topicOf(one.topic).answer &&
      one.asks === "data" &&
      (hasOwnTopic(one) || saysDealing(one.plain) || one.parties.length > 0),
  );
  if (!isWhole) return [asked];
  // "Quanto mi deve Rossi e quando deve pagare?" is about the same money.
  const [first, ...others] = parts as [string, ...string[]];
  const inTurn = [read(first, names)];
  for (const part of others) inTurn.push(read(part, names, inTurn.at(-1)));
  return new Set(inTurn.map(({ topic, parties }) => `${topic} ${parties.length}`)).size > 1 ? parts : [asked];
}
