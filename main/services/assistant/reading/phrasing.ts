import { isFlatRate } from "../../../../shared/companies";
import { todayUtc } from "../../../../shared/dates";
import { refusalOf, smallTalkOf } from "../guards";
import { asFor, seeing } from "./asking";
import { language } from "./lessons";
import { isCalled, isNameWord } from "./names";
import type { Reading } from "./reading";
import { inPresent, type Tense, tenseOf } from "./tense";
import { type KnownNames, namesFor } from "./whom";
import { meaningOf, plainText, spellOut, withoutGreeting } from "./words";

// What was typed, in the words that questions are read by.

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

/** "Con chi e piu esposta?" */
const exposed = /\b(?:con|verso) chi (e|sono|siamo) (?:piu )?espost\w\b/;
const owing: Record<string, string> = { e: "deve", sono: "devo", siamo: "dobbiamo" };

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

function inKnownWords(typed: string): string {
  return inPresent(typed)
    .replace(onAccount, "incassat$1")
    .replace(/\bfuori (?:termin[ei]|tempo)\b/, "in ritardo")
    .replace(/\b(?:soli|sole)\b/, "solo")
    .replace(/\bdi (?=qui a)/, "da ")
    .replace(/\bst([aeio]) (?=settiman|mes[ei]\b|giorn|trimestr|ann[oi]\b)/, "quest$1 ")
    .replace(/\b(?:sces|diminuit)([aeio])\b/, "calat$1")
    .replace(/\bultimi (\w+) mesi\b(.*) o (?:in )?quelli (?:di )?prima$/, "ultimi $1 mesi$2 o nei $1 mesi prima")
    .replace(/\bcome (?:esce|salta fuori|viene fuori)\b/, "come si calcola")
    .replace(/\b(?:ha|hanno) (?:ancora )?da (?:dar|pagar)([mc]i)\b/, "$1 deve ancora")
    .replace(exposed, (_, verb: string) => `a chi ${owing[verb]} di piu`)
    .replace(dearest, "$1 con piu spese")
    .replace(/\b(?:e|era) piu alt([aoei])$/, "e aumentat$1")
    .replace(seeing, " ")
    .replace(asFor, "")
    .replace(whatWasWanted, "i documenti chiesti")
    .replace(courtesies, " ")
    .replace(/\b(?:con|a|di)(?: l)? iva (?=com e mess)/, "saldo iva ")
    .replace(/\bci sono altri mesi (?:indietro|arretrati|da pagare|scoperti)\b/, "quali mesi devo ancora pagare")
    .replace(howItStands, " $<whose> ")
    .replace(howOpen, " $<whose> in sospeso saldo ")
    .replace(notBehind, "$1 in regola")
    .replace(/ +/g, " ")
    .trim();
}

const conditional = /r(?:ebbe|ebbero|emmo)$/;

/** Where a slip may be: no name, and no code. */
const slips = /(?<![\p{L}\d])[a-z]{6,}(?![\p{L}\d])/gu;

function withoutSlip(word: string, spelt: (said: string) => string): string {
  const meant = spelt(word);
  return meant.includes(" ") ? word : meant;
}

export interface Phrased {
  /** The question as it was asked, without what somebody says of himself. */
  text: string;
  /** The same in small letters. */
  spoken: string;
  /** Clients of the firm by their names, however they were called. */
  typed: string;
  tense: Tense | undefined;
  /** Without slips of the pen and courtesies. */
  plain: string;
  /** Written with a capital within the question. */
  capitals: ReadonlySet<string>;
}

export function phrase(asked: string, names: KnownNames, before?: Reading): Phrased {
  const { companies, parties } = namesFor(names);
  const isName = (word: string) => isNameWord(word, companies) || isNameWord(word, parties);
  const greeted = withoutGreeting(asked);
  const text = withoutPreamble(greeted, isName);
  const spoken = plainText(text);
  const called = withoutPeople(withoutAdvisers(spoken, names.advisers), names, (word) => isCalled(word, parties));
  const isClientNamed = called.split(" ").some((word) => !kindWord.test(word) && isNameWord(word, companies));
  const typed = withoutKinds(called, names, isClientNamed, before);
  // What is refused is no slip of another word, and neither is "verrebbe".
  const isKept = (word: string) => isName(word) || conditional.test(word) || refusalOf(word, word) !== undefined;
  const spelt = (said: string) => spellOut(said, language.value.vocabulary, isKept);
  return {
    text: smallTalkOf(asked)
      ? asked
      : (text === greeted ? asked : text).replace(slips, (word) => withoutSlip(word, spelt)),
    spoken,
    typed,
    tense: tenseOf(typed),
    plain: spelt(inKnownWords(typed)),
    capitals: new Set([...text.matchAll(/(?<=[\p{L}\d,] )\p{Lu}\p{Ll}+/gu)].map(([word]) => plainText(word))),
  };
}
