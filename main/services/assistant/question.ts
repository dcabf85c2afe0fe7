import type { Company, Counterparty, LedgerAccount } from "../../../shared/contracts";
import { remembered } from "../../../shared/remember";
import { withoutAccents } from "../../../shared/text";
import { classifyConversationalIntent, classifyProfessionalScope } from "./guards";
import { counterpartyNames, findNamed, indexNames, withoutWords } from "./names";
import { classifyOperationalIntent } from "./operational/intents";
import { type AskedPeriod, askedPeriod } from "./period";
import { normalizeQuestion } from "./text";
import { isFiller, isUnknown, spellOut } from "./words";

/**
 * What a question means, read once and after those before it. Every answer takes from here whom, what and when it is
 * about; one that can't take all of it into account gives no figure.
 */
export interface Question {
  /** In whole words; what only goes on from an earlier question stands below that one. */
  text: string;
  /** The same without the names of companies, customers and suppliers. */
  plain: string;
  /** That without accents and punctuation, all in small letters. */
  asked: string;
  /** An order is something that the user has to do himself. */
  asks: "order" | "how" | "data";
  /** A client of the firm, or the user's own company. */
  company?: Company;
  /** Customers and suppliers; several may share a name. */
  parties: Counterparty[];
  /** The numbers of invoices in small letters: "3", "3/2026", "e145". */
  documents: string[];
  amount?: AskedAmount;
  period?: AskedPeriod;
  /** The same for what falls due: a month without its year is the nearest one. */
  duePeriod?: AskedPeriod;
  /** Costs and revenues, by the code of their account or by what they are for. */
  accounts: LedgerAccount[];
  /** The words that are none of all this, nor of those that any question may hold. */
  words: string[];
}

/** "976 euro", "oltre i 1.000 euro". */
export interface AskedAmount {
  euro: number;
  is: "exactly" | "atLeast" | "atMost";
}

/** Whom a question may name. Nobody out of the user's reach is among them. */
export interface KnownNames {
  companies: readonly Company[];
  /** The only one that the conversation is about. */
  chosen?: Company;
  /** The customers and suppliers of a company, or of all that the answer may speak of, list by list. */
  partiesOf: (company: Company | undefined) => (readonly Counterparty[])[];
  accounts: readonly LedgerAccount[];
}

/** Reads what is asked after the questions before it, the oldest first. Two questions in one are two. */
export function readQuestions(asked: string, earlier: readonly string[], names: KnownNames): Question[] {
  const isTalk = (text: string) => classifyConversationalIntent(withoutGreeting(text)) !== undefined;
  let before: Question | undefined;
  for (const question of earlier) if (!isTalk(question)) before = readOn(question, before, names);
  return partsOf(asked).map((part) => {
    const question = readOn(part, isTalk(part) ? undefined : before, names);
    before = question;
    return question;
  });
}

/** "Buongiorno Kelvo, quanto mi deve Rossi?" */
function withoutGreeting(asked: string): string {
  const greeting =
    /^\s*(?:(?:ciao|salve|buongiorno|buonasera|ehi|hey|scusa(?:mi)?|senti|ok|per favore|kelvo)\b[\s,.!]*)+(?=\p{L})/iu;
  const said = asked.replace(/[\s,]*\bkelvo\b/gi, "");
  return said.replace(greeting, "") || said || asked;
}

// What a question leaves out

/** A verb without the one that it speaks of: "Quando scade?", "È pagata?", "Quanto gli devo?" */
const withoutSubject = [
  /^(e |ma )?(da |entro )?(quando )?(scade(va)?|scadono|(va|e da) (pagat\w+|incassat\w+)|(l|la|le|lo) (devo|pago|incasso).*)$/,
  /^(e |ma )?(quando |come mai |perche )?(non )?(e|era|sono|risulta) (gia |ancora |mai )?(stat[aoei] )?(pagat|incassat|inviat|mandat|spedit|consegnat|partit|arrivat|registrat|saldat|scadut|scartat|apert)\w*$/,
  /^(e |ma )?(a |di |per |da )?(chi|quanto|quant|come|perche|qual|dove) (e|era|sta)( il| l| la)?( (client|fornitor|import|total|iva|scadenza)\w*)?$/,
  /\b(l (ho|hai|abbiamo|ha)|gliel\w+|(gli|le) (devo|dobbiamo|ho|abbiamo)|lui|lei)\b/,
  /^(e |ma )?(quanto|quando) (mi|ci) (deve|paga)$/,
  /^(e |ma )?(quanto|cosa) (manca|resta|rimane)( ancora)?( da \w+)?$/,
  /^(e |ma )?(quali|che|quante|le|i) (su[eo]i? )?(fattur\w+|document\w+|scadenz\w+|pagament\w+)$|\b(il su[oa]|la sua|le sue|i suoi)\b/,
  /^[a-z]+(al|il|el)[aoe]$|\b[a-z]+(ar|er|ir)(la|lo|gli)\b|^[a-z]+agli\b/,
];

function lacksSubject(text: string): boolean {
  return withoutSubject.some((form) => form.test(text));
}

const goesOn = /^(e|ed|ma|invece|anche|allora|quindi|poi)\b/;

/** Whether a question says by itself what it wants to know. */
function hasTopic({ plain }: Question): boolean {
  return classifyProfessionalScope(plain) !== "ambiguous" || classifyOperationalIntent(plain) !== undefined;
}

/** Reads a question, with what it leaves out from the one before it. */
function readOn(asked: string, before: Question | undefined, names: KnownNames): Question {
  const own = read(spellOut(withoutGreeting(asked), isNameIn(names)), names);
  if (!before) return own;
  const text = normalizeQuestion(own.text);
  const isShort = text.split(" ").length <= 8;
  const namesSomebody = own.parties.length + own.documents.length > 0 || own.words.some(isUnknown);
  const about = namesSomebody ? own : before;
  if (isShort && !hasTopic(own) && (goesOn.test(text) || own.words.length === 0 || namesSomebody)) {
    const known = namesSomebody ? before.words.filter((word) => !isUnknown(word)) : before.words;
    return {
      ...before,
      text: `${before.text.split("\n")[0]}\n${own.text}`,
      plain: `${before.plain.split("\n")[0]}\n${own.plain}`,
      asked: normalizeQuestion(`${before.plain.split("\n")[0]}\n${own.plain}`),
      company: own.company ?? before.company,
      parties: about.parties,
      documents: about.documents,
      amount: about.amount,
      period: own.period ?? before.period,
      duePeriod: own.duePeriod ?? before.duePeriod,
      accounts: own.accounts.length > 0 ? own.accounts : before.accounts,
      words: [...new Set([...known, ...own.words])],
    };
  }
  const takesOver = isShort && !namesSomebody && lacksSubject(text);
  const { parties, documents } = takesOver ? before : own;
  const { period, duePeriod } = !own.period && goesOn.test(text) && figures.test(own.plain) ? before : own;
  // "Annullala": the invoice that was spoken of.
  const said = takesOver && documents.length > 0 ? " la fattura" : "";
  const meant = own.asked + said;
  const asks = isOrder(meant) ? "order" : own.asks;
  return { ...own, plain: own.plain + said, asked: meant, asks, parties, documents, period, duePeriod };
}

/** What is reckoned by months. */
const figures = /\b(iva|cost|ricav|spes|spend|guadagn|margin|utile|perdit|fattur|incassat|vendut)/i;

const interrogative = "(?:quant[oaei]|qual[ei]?|chi|quando|come|dove|(?:che )?cosa|posso|devo|dimmi|mostrami)\\b";

/** "Quanto devo a Enel e quanto mi deve Rossi?" */
function partsOf(asked: string): string[] {
  const joint = new RegExp(
    `[?;\\n]+\\s*(?=\\S)|[,.]?\\s+(?=(?:e|ed|poi)\\s+(?:poi\\s+|anche\\s+)?(?:${interrogative}|(?:le |gli |l')?(?:scadenze|fatture|f24)\\b))|,\\s*(?=${interrogative})`,
    "giu",
  );
  const parts = asked.split(joint).filter((part) => part.trim());
  const isWhole = (part: string) => {
    const text = spellOut(part);
    const topic = classifyProfessionalScope(text) !== "ambiguous" || classifyOperationalIntent(text) !== undefined;
    return topic && !lacksSubject(normalizeQuestion(text));
  };
  return parts.length > 1 && parts.length <= 3 && parts.every(isWhole) ? parts : [asked];
}

// One line

const namesOfAccounts = remembered((accounts: readonly LedgerAccount[]) =>
  indexNames(accounts, ({ description }) => description),
);

const companyNames = remembered((companies: readonly Company[]) =>
  indexNames(companies, ({ ragioneSociale }) => ragioneSociale),
);

function isNameIn({ companies, partiesOf }: KnownNames): (word: string) => boolean {
  const indexes = [companyNames(companies), ...partiesOf(undefined).map((parties) => counterpartyNames(parties))];
  return (word) => indexes.some((index) => index.has(word));
}

function read(text: string, names: KnownNames): Question {
  const company = namedCompany(text, names);
  const withoutCompany = withoutWords(text, company?.words);
  const parties = namedParties(withoutCompany, names.partiesOf(company?.item), names.accounts);
  const plain = withoutWords(withoutCompany, parties.words).trim();
  const asked = normalizeQuestion(plain);
  const { amount, rest } = readAmount(plain);
  const documents = namedDocuments(rest);
  const accounts = namedAccounts(asked, names.accounts);
  const words = asked
    .split(" ")
    .filter((word) => word && !isFiller(word) && !accounts.words.includes(word) && !documents.includes(word));
  return {
    text,
    plain,
    asked,
    asks: isOrder(text.includes("?") ? asked : normalizeQuestion(text))
      ? "order"
      : asksHow.test(asked)
        ? "how"
        : "data",
    company: company?.item,
    parties: parties.items,
    documents,
    amount,
    period: askedPeriod(rest),
    duePeriod: askedPeriod(rest, "nearest"),
    accounts: accounts.items,
    words,
  };
}

/** The one client that is named, but not by a word that the chosen one's own customers are known by. */
function namedCompany(text: string, { companies, chosen, partiesOf, accounts }: KnownNames) {
  const others = chosen ? partiesOf(chosen).map((parties) => counterpartyNames(parties)) : [];
  const isMeantOtherwise = (word: string, isCapital: boolean) =>
    others.some((index) => index.has(word)) || (!isCapital && namesOfAccounts(accounts).has(word));
  const found = findNamed(text, [companyNames(companies)], isMeantOtherwise);
  return found?.items.length === 1 ? { item: found.items[0]!, words: found.words } : undefined;
}

/** Several may be named one after the other. */
function namedParties(
  text: string,
  lists: (readonly Counterparty[])[],
  accounts: readonly LedgerAccount[],
): { items: Counterparty[]; words: string[] } {
  const isOfAccount = (word: string, isCapital: boolean) => !isCapital && namesOfAccounts(accounts).has(word);
  const indexes = lists.filter(({ length }) => length > 0).map((parties) => counterpartyNames(parties));
  const [items, words]: [Counterparty[], string[]] = [[], []];
  for (let place = 0; place < 4; place++) {
    const found = findNamed(withoutWords(text, words), indexes, isOfAccount);
    if (!found) break;
    items.push(...found.items);
    words.push(...found.words);
  }
  return { items: [...new Set(items)], words };
}

const notANumber =
  "(?! ?(?:€|euro|eur\\b|mes[ei]|giorn[oi]|ann[oi]|settiman|gennaio|febbraio|marzo|aprile|maggio|giugno|luglio|agosto|settembre|ottobre|novembre|dicembre))";
const number = `(?:n\\.?|nr\\.?|num\\.?|numero|n°)?\\s*([\\p{L}\\d]*\\d[\\p{L}\\d/-]*)\\b${notANumber}`;
const documentMention = new RegExp(
  `\\b(?:fattura|bozza|nota(?: di (?:credito|debito))?|td\\d\\d|documento)\\s+${number}|^\\s*(?:(?:e|ed|invece|ma)\\s+)?(?:la|il(?= n))\\s+${number}|\\b(?:fatture|fattura \\S+|la)\\s+${number}(?=\\s*(?:$|[?,.]|(?:e|sono)\\b))|\\b(?:e|ed) (?:la )?${number}\\s*\\??$|\\b((?!(?:f24|td\\d\\d|n\\d|rf\\d\\d|a\\d|h24)\\b)[a-z]{1,6}[/-]?\\d{2,}[\\w/-]*)\\b`,
  "giu",
);

/** "Fattura 3", "la n. 3/2026", "e la 5?", "E145". */
function namedDocuments(text: string): string[] {
  const found = [...text.matchAll(documentMention)].flatMap((mention) => mention.slice(1).find(Boolean) ?? []);
  return [...new Set(found.map((named) => named.toLowerCase()))].filter((named) => !/^20\d\d$/.test(named));
}

const sum = "(\\d[\\d.]*(?:,\\d{1,2})?)(?![\\d/-])";
const bounds = [
  ["atLeast", "piu di|oltre|sopra|almeno|superior[ei] a|maggior[ei] di|supera(?:no)?"],
  ["atMost", "meno di|sotto|inferior[ei] a|minor[ei] di|fino a|massimo"],
] as const;
const anyBound = bounds.map(([, words]) => words).join("|");

/** "976 euro", "€ 1.200,50", "2mila euro"; without the currency "oltre i 1000" and "la fattura da 610". */
const amounts = [
  new RegExp(`${sum} ?(mila)? ?(?:€|(?:euro|eur)\\b)`, "i"),
  new RegExp(`€ ?${sum}`, "i"),
  new RegExp(
    `\\b(?:(?:${anyBound})(?: ?[ai]| gli)?|(?:fattur|bonific|incass|pagament|versament|import)\\w* (?:da|di)) (?!20[12]\\d\\b|\\d\\b)${sum}(?: ?(mila))?(?= *(?:$|[?!,;.]|(?:a|e|che|chi|da|di|non)\\b))`,
    "i",
  ),
];

/** An amount, and the text without it: 2000 euro are no year, and an invoice of 610 has another number. */
function readAmount(text: string): { amount?: AskedAmount; rest: string } {
  const said = withoutAccents(text);
  const found = amounts.map((form) => form.exec(said)).find(Boolean);
  if (!found) return { rest: text };
  const [whole, digits, thousands] = found;
  const euro = Number(digits!.replaceAll(".", "").replace(",", ".")) * (thousands ? 1000 : 1);
  const until = said.slice(0, found.index + whole.indexOf(digits!));
  const is = bounds.find(([, words]) => new RegExp(`\\b(${words})(?: ?[ai]| gli)? *€? *$`, "i").test(until))?.[0];
  return { amount: { euro, is: is ?? "exactly" }, rest: said.replace(whole, " ") };
}

/** What people call the things that they pay for, and what their account is called. */
const everydayNames: Record<string, string> = {
  luce: "energia",
  corrente: "energia",
  elettricita: "energia",
  bolletta: "energia",
  bollette: "energia",
  benzina: "carburante",
  gasolio: "carburante",
  diesel: "carburante",
  telefono: "telefonia",
  cellulare: "telefonia",
};

/** Words in the names of accounts that say nothing of one. */
const generalAccounts =
  /^(cost|ricav|vendit|acquist|spes|altr|general|oneri|client|fornitor|deducibil|verificar|impost|tass|tribut|contribut|gestion|servizi|prestazion|bancari)/;

const accountWords = remembered((accounts: readonly LedgerAccount[]) =>
  indexNames(
    accounts.filter(({ nature }) => nature === "costo" || nature === "ricavo"),
    ({ description }) => description,
  ),
);

function namedAccounts(asked: string, accounts: readonly LedgerAccount[]): { items: LedgerAccount[]; words: string[] } {
  const byCode = accounts.filter(({ code }) => asked.includes(code.replace(".", " ")));
  if (byCode.length > 0) return { items: byCode, words: [] };
  const index = accountWords(accounts);
  const singular = (word: string) => word.replace(/[aeio]$/, "");
  const named = asked.split(" ").flatMap((word) => {
    if (word.length < 4 || isFiller(word) || generalAccounts.test(word)) return [];
    const meant = singular(everydayNames[word] ?? word);
    const items = [...index].flatMap(([known, those]) => (singular(known) === meant ? those : []));
    return items.length > 0 ? [{ word, items }] : [];
  });
  const most = named.reduce<LedgerAccount[]>((found, { items }) => {
    const both = found.filter((account) => items.includes(account));
    return found.length === 0 ? items : both.length > 0 ? both : found;
  }, []);
  return { items: most, words: named.map(({ word }) => word) };
}

// What is wanted

const asksHow =
  /^(sollecito|storno|annullamento|nota (di )?credito .*\bfattura)\b|\b(come(?! (va|vanno|sta|stanno|siamo|stiamo|mai|sono andat\w+)\b)|dove|posso|si (puo|possono|scaric\w+|detra\w+|dedu\w+|paga\w*|registra\w*|fa|compila\w*|calcola\w*)|non riesco|non trovo|che differenz\w+|(cosa|che) (faccio|devo fare|si fa|vuol dire|significa)|cosa (sono|e)|cos e|puoi|ho (perso la|dimenticato|sbagliato)|non funziona|sbagliat[oaie])\b/;

const acts =
  "annull|cancell|elimin|mand|invi|spedi|spedisc|trasmett|registr|pag|vers|stamp|scaric|emett|cre|modific|corregg|cambi|aggiung|inser|inserisc|chiud|riapr|colleg|import|caric|sollecit|segn|approv|valid|storn|compil|sald|post|attiv|disattiv|ripristin|blocc|prepar|firm|f";
const polite = "(?:(?:puoi|potresti|riesci a|mi puoi|devi|vorrei|per favore|adesso|ora|allora) )*";

/** "Annulla la fattura 5", "Mi mandi il PDF?", but not "Mandami l'elenco". */
const order = new RegExp(
  `^${polite}(?:(?:${acts})(?:a|i|e|ai)(?:mi|ci|la|lo|gli|le|li)?|(?:${acts})(?:ar|er|ir)(?:e|mi|la|lo|gli|le)|fare|fammi) (?!(?:.* )?(?:elenc\\w*|riepilog\\w*|list\\w*|punto|riassunt\\w*|veder\\w*|sapere|confront\\w*|analisi|previsione|situazione|total\\w*)\\b)`,
);

function isOrder(asked: string): boolean {
  return order.test(asked) && !/^(fa|mandami|inviami) (le|i|gli|un) (?!pdf|xml|copia)/.test(asked);
}
