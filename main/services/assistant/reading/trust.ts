import type { Query } from "../query";
import { normalizeQuestion } from "../text";
import { strangersIn } from "./accounted";
import { ownWords } from "./again";
import type { Asked, AskedQuery, Check } from "./asked";
import { isMark, isTime } from "./names";
import { isYear, monthsOf } from "./periods";
import { isFirm, type Known, type Sentence } from "./sentence";
import type { Spoken } from "./spoken";
import { thingsIn } from "./things";
import { amountsIn, periodsOf, some } from "./values";

// Whether the data are right, or the figure that was told just before.

/** "I calcoli sono corretti?" is answered by checking them; where they come from, and of what day a rule is, by the text. */
export const ofFigures = "limiti-responsabilita/Numeri, date e norme";
const ofAnswers = "limiti-responsabilita/Che cosa può concludere Kelvo";

export const asksWhence = (question: string) =>
  /\b(?:norm[ae]|legg[ei]|aliquot[ae]|aggiornat\w*|dove|invent\w*|stim[ae]\w*|prend\w*)\b/.test(
    normalizeQuestion(question),
  );

const figuresSaid = "(?:dati|numeri|cifre|importi|total[ei]|conti|calcol\\w+|registrazioni|contabilita|prima nota)";
const rightOrNot =
  "(?:corrett|giust|affidabil|attendibil|sbagliat|esatt|errat|quadra|torna(?:no)?\\b|ver[oiae]\\b)\\w*";
/** What to do about it, and whether it may be, is told by a text. */
const notOfRemedy =
  "(?!.*\\b(?:come|puo|si fa|faccio|succede|grave|levo|(?:poss|problem|tol[gt]|togl|elimin|ritir)\\w+)\\b)";
const twice = "(?:(?<!\\bin )due volte|duplicat[aeio]|(?:due|fatture) uguali|doppi(?:a|e|one|oni))";
/** "Spese doppie", "ce ne sono doppie?", but not "camere doppie" */
const bills =
  "(?:fattur|bollett|parcell|spes|caric|registr|inser|mess[aeio]\\b|contat|quell|doppion|(?:altre|sono)(?: di)? doppie)";
/** Neither "ho pagato due volte la bolletta?", "ho mandato due volte la stessa fattura?" nor "quanto devo senza la doppia?" */
const notReceived = "(?!.*\\b(?:pag|incass|vendut|senza\\b|(?:ho|abbiamo) (?:emess|mandat|inviat|spedit|fatturat)))";
/** Whoever says so wants the data checked, whatever else may be understood. */
const toBeChecked = [
  // "L'ho registrata due volte?", "mi sa che è doppia, controlli?", but not "ho una fattura doppia".
  `^${notOfRemedy}${notReceived}(?=.*(?:\\?|\\b(?:controll|verific|guard|ci? (?:e|sono)\\b)))(?=.*\\b${bills}).*\\b${twice}\\b`,
  // "Ho pagato due volte l'affitto?", but neither "Rossi mi ha pagato due volte?" nor the VAT
  `^${notOfRemedy}(?!.*\\b(?:[mc]i ha|iva|f24|tasse|inps|contribut)).*\\bpagat[oaie]\\b(?=.*\\?).*\\b${twice}\\b`,
  // "I dati di Rossi sono corretti?", "i conti tornano?"
  `^(?:\\w{1,3} (?:su\\w+ )?)?${figuresSaid}\\b(?: \\w+){0,6} ${rightOrNot}(?: o .*)?\\??$`,
  // "Mi posso fidare dei conti?", "non mi tornano i conti", "c'è qualche errore nelle registrazioni?"
  `^(?!.*\\b(?:come|corregg\\w+)\\b)(?:\\w+ ){0,3}(?:fid\\w+|torna(?:no)?|(?:verifica|controlla)(?:mi)?|error[ei])(?: \\w+){0,2} ${figuresSaid}\\b(?! (?:anagraf|bancari|di contatto))`,
  // "Ci sono anomalie?", "c'è qualcosa che non quadra?"
  "\\b(?:anomali[ae]|(?:qualcosa|altro|niente|nulla) che non (?:mi |ti )?(?:quadra|torna))\\b",
  // "C'è qualcosa che non va nelle ultime fatture?"
  "^(?=.*\\b(?:fatture|registrazioni|conti|dati)\\b).*\\b(?:qualcosa|altro|niente|nulla) che non va(?:da)?\\b",
  // "Manca qualche numero nelle fatture?", "i numeri delle fatture sono in fila?"
  `^${notOfRemedy}(?=.*\\b(?:buc(?:o|hi)|salt\\w+|manca(?:no)? (?:qualche|un|dei|alcuni)|fila|sequenza)\\b).*\\bnumer(?:[oi]|azione)\\b(?! di (?:tel|cell))`,
].map((form) => new RegExp(form));
const isOfFigures = new RegExp(`\\b${figuresSaid}\\b`);
const isOfTruth = new RegExp(`\\b(?:${rightOrNot}|error\\w*)\\b`);

export function asksForCheck(question: string): boolean {
  const asked = `${normalizeQuestion(question)}${question.includes("?") ? "?" : ""}`;
  return toBeChecked.some((form) => form.test(asked));
}

/** "Il totale è giusto?", "posso fidarmi di questa cifra?", but not "qual è il totale giusto?" */
const isOfThatFigure =
  /^(?!.*\b(?:qual[ei]?|quant\w+|come|dove|chi|perche|quando)\b)(?=.*\b(?:cifra|totale|importo|numero|somma|risultato|calcolo|conto)\b(?! d\w* )).*\b(?:giust|buon|ver[oa]\b|esatt|corrett|affidabil|attendibil|sbagliat|sicur|fid)\w*/;

const rightSaid = "(?:giust|corrett|esatt|sbagliat|complet)[oaie]";
/** What says no more than that a figure may be wrong. */
const doubts = [
  // "Sei sicuro che l'IVA di giugno sia 1.430?"
  "^(?:ma |e |quindi )*(?:ne )?sei (?:proprio |davvero )?(?:sicur|cert)[oa] (?:che |di |del)",
  // "Posso fidarmi del fatturato di maggio?"
  "^(?:ma |e |quindi )*(?:[mc]i )?(?:poss\\w+ )?fid\\w+ (?:di |del ?|de(?=i |gli ))",
  // "Mi sono segnata 1.844 euro di IVA a maggio"
  "^(?:io )?m[ie] (?:sono|ero) segnat[oa] ",
  // "L'IVA di aprile mi pare un po' strana", "a me sembra poco quello che ho fatturato", but not "mi sembra pagata"
  "[,;]?(?: a me)? (?:non )?(?:[mtv]i )?(?:pareva|(?:pare|paiono|sembra(?:no)?) (?!che |di |già |pag|vers|incass|sald))(?:.*?(?= quello che )|.*$)",
  // "Non mi torna", "quadra?"
  "[,;]? (?:non )?(?:[mtvc]i )?(?:torna|quadra)(?:no)?(?:\\?|\\W*$)",
  // "È giusta l'IVA di giugno?", "avete calcolato bene le ritenute?"
  `^(?:secondo te )?(?:(?:è|sono) ${rightSaid}|(?:avete|hai|hanno) calcolato (?:${rightSaid}|bene|male)) (?=il calcolo|l['’](?:iva|utile)|(?:l[ae]|il?) (?:ritenut|vendite|spese|fatturat|ricavi|costi))`,
  // "L'IVA di giugno è giusta?", "è giusto o manca qualcosa?", "l'avete calcolata bene?"
  `(?<!,) (?:è|e'|sia|sono|siano|l['’](?:avete|hai|hanno)(?= calc)) (?:${rightSaid}|calcolat[oaie] (?:${rightSaid}|correttamente|bene|male))(?: o (?:manca|c'è|no|non)(?!\\p{L}).*)?(?:,? secondo (?:te|voi|lei))?\\W*$`,
].map((said) => new RegExp(said, "iu"));
/** "A maggio ho fatto 9.000 euro, è giusto?" Without an amount that only asks for yes or no. */
const askingBack = /,? (?:(?:è|e') )?(?:(?:giust|ver|corrett|esatt)[oa]|possibile)\W*$/i;
/** "A me risulta di dovere 6.000 euro a Rossi, torna?", "Rossi dice che gli devo 7.000 euro, ha ragione?" */
const claims = [/^a me risulta (?:(?:di|che) )?/i, /,? (?:confermi|ha ragione)\W*$/i];

/** Neither a rate, a code or a paper, nor what isn't there or is asked by itself: "perché l'IVA mi sembra alta?" */
const figureNamed =
  /^(?!.*\b(?:aliquot\w+|al? (?:4|5|10|22)|codice|fattura|partita|senza|non|se|qua(?:nd|nt|l)\w*|come|perche|dove|chi|cosa)\b).*\b(?:iva|ritenut[ae]|inps|tasse|fatturato|vendite|ricavi|incass[oi]|spese|costi|acquisti|utile)\b/;

/** "L'IVA di ottobre che vedo", "il calcolo dell'IVA di ottobre" is the IVA of October. */
const asSeen = /^il calcolo (?:del ?|de(?=i ))| che (?:vedo|leggo|mi (?:dai|dici|hai (?:dato|detto)))(?!\p{L})/iu;

/** "Sei sicuro che l'IVA di giugno sia giusta?" is asked of that figure: the question for it alone. */
export function figureDoubted(question: string, isAfterFigure = false): string | undefined {
  const hasAmount = /\d{3}|\d ?mila\b/.test(question.replace(/\b20[12]\d\b/g, ""));
  const all = hasAmount ? [...doubts, askingBack, ...claims] : doubts;
  const rest = all.reduce((left, said) => left.replace(said, ""), question).replace(/^dovere /i, "devo ");
  const plain = normalizeQuestion(rest);
  // "E marzo è completo?"
  const isOfFigure = figureNamed.test(plain) || (isAfterFigure && /^e (?:a )?\w+$/.test(plain));
  if (rest !== question && isOfFigure) return rest.replace(asSeen, "");
  const isClaim = hasAmount && claims.some((said) => said.test(question));
  return isClaim && !/\b(?:qua(?:nd|nt|l)\w*|come|chi|cosa|se)\b/.test(plain) ? rest : undefined;
}

const judged =
  "(?:calcolat\\w (?:bene|male)|sbagliat|errat|giust|corrett|esatt|affidabil|attendibil|fid|torna|quadra|conferm|ragione)";
const isJudged = new RegExp(`(?<!\\bnon (?:e |sono |[mtvc]i )?)\\b${judged}`);

/** "È giusta?", "ti torna?", "è sbagliata?" Whoever finds it strange asks for neither. */
function isRightIn({ plain }: Sentence): boolean | undefined {
  const [said] = isJudged.exec(plain) ?? [];
  return said ? !/^(?:sbagliat|errat)|male$/.test(said) : undefined;
}

/** "1.844 euro di IVA a maggio, torna?" Whoever names an amount means the time that has it. */
export function asDoubted(read: AskedQuery, question: Sentence, { due }: Sentence, { hasNothing }: Known): AskedQuery {
  const { ask } = read.query;
  // "L'IVA che ho versato è giusta?" That it was paid isn't asked.
  const said: Query = { ...read.query, ask: ask === "whether" ? "amount" : ask };
  // "Ho fatturato 80 mila euro, giusto?" Where nothing comes to that, it is held against all there is.
  const query = hasNothing?.(said) ? { ...said, atLeast: undefined, atMost: undefined } : said;
  const asked = { ...read, query, isRight: isRightIn(question) };
  const doubted = amountsIn(question);
  const ofDue: Query[] = query.time && due ? [{ ...query, time: { periods: periodsOf(due), by: "due" } }] : [];
  const isOfAmount = (one: Query) =>
    doubted.some((amount) => {
      const bounds = { atLeast: { amount: amount - 1 }, atMost: { amount: amount + 1 } };
      return hasNothing?.({ ...one, ...bounds }) === false;
    });
  const meant = [query, ...ofDue].find(isOfAmount);
  return meant ? { ...asked, query: meant, doubted, doubt: undefined } : { ...asked, doubted };
}

/** "La ritenuta sulla fattura 3 è sbagliata?" It is reckoned from that invoice, whoever says so. */
function withheldDoubted(sentence: Sentence, { documentsCalled, hasNothing }: Known): Asked | undefined {
  const isRight = isRightIn(sentence);
  const document = sentence.documents.flatMap((number) => documentsCalled(number, sentence)).slice(0, 1);
  if (!/\britenut/.test(sentence.plain) || document.length === 0 || isRight === undefined) return undefined;
  const company = some(sentence.companies.map(({ id }) => id));
  const only = { document, ...(company && { company }) };
  const ofSide = (side: "sales" | "purchases"): Query => ({ rows: [side], only, value: "withheld", ask: "amount" });
  const query = [ofSide("sales"), ofSide("purchases")].find((one) => hasNothing?.(one) === false);
  return query && { is: "query", query, doubted: [], isRight };
}

/** "Sei sicuro?" The same is told again, with what it rests on. */
function doubtIn(question: string, sentence: Sentence, asked: Asked, { asked: told }: Spoken): Asked | undefined {
  if (!told || told.is === "unsure" || (told.is === "section" && (told.check ?? told.isGuess))) return undefined;
  const doubted = amountsIn(sentence);
  if (told.is === "query" && isOfThatFigure.test(normalizeQuestion(question)))
    return { ...told, doubted, isRight: isRightIn(sentence) };
  const isOfTrust = asked.is === "section" && (asked.section === ofAnswers || asked.section === ofFigures);
  if (!isOfTrust || asksForCheck(question) || asksWhence(question)) return undefined;
  if (told.is === "section") return { ...told, repeated: "doubted", isAgain: undefined, doubt: undefined };
  // "Mi sembra il doppio" may be right of bills; of VAT a double takes off.
  const isOfBills = told.query.rows.every((one) => one === "purchases" || one === "payments");
  const isRight = isOfBills && /\bil doppio\b/.test(sentence.plain) ? false : undefined;
  return { ...told, doubted, isRight, doubt: asked.doubt ?? told.doubt };
}

/** "Duplicate" is spelt so. */
const ofDoubles = new RegExp(`\\b(?:${twice}|duplicare)\\b`);
/** "Manca qualche numero?", but not "i numeri tornano o manca qualcosa?" */
const ofNumbers =
  /\bnumerazione\b|\bnumer[oi] (?:\w+ )*(?:in|di) (?:fila|sequenza)\b|\b(?:manc|salt|buc)\w+ (?:\w+ )*numer[oi]\b|\bnumer[oi] (?:che )?(?:manc|salt)\w+/;
/** "Altri pasticci?" */
const ofAnyFlaw = /\b(?:pasticc|casin|problem|magagn|guai|anomal|stran)\w*|\bmanca\b/;
const ofFirst =
  /\bda (?:dove|cosa|che cosa|quale) (?:\w+ )?(?:cominc|iniz|part)\w+|\b(?:cosa|quale) .*\bper prim[ao]\b/;

/** What a check is asked for; after one for doubles, "nel Tralcio ce ne sono?" is asked of doubles. */
function checkIn(sentence: Sentence, { asked: told, named, listed }: Spoken, isDoubted: boolean): Check {
  const { plain, past, companies } = sentence;
  const before = told?.is === "section" ? told.check : undefined;
  if (before && ofFirst.test(plain)) return { ...before, isOfFirst: true };
  const isOfOthers = /\baltr[aeio]\b(?! (?:client|aziend|ditt))/.test(plain);
  const besides = isOfOthers && { besides: [...(named.document ?? []), ...(listed.document ?? [])] };
  if (before && isDoubted) return { ...before, ...besides, isAgain: true };
  const isOfSame = ![isOfFigures, isOfTruth, ofAnyFlaw].some((other) => other.test(plain));
  if (ofDoubles.test(plain) || (before?.isOfDoubles && isOfSame)) {
    const isOfWhich = /\b(?:qual[ei]?|quant\w+|che importo)\b/.test(plain);
    const asked: Check = { ...(isOfWhich && { isOfWhich }), ...(/\bpagat[oaie]\b/.test(plain) && { isOfPaid: true }) };
    return { isOfDoubles: true, ...besides, ...(past && { period: past.period }), ...asked };
  }
  if (ofNumbers.test(plain) || (before?.isOfNumbers && isOfSame))
    return { isOfNumbers: true, ...(past && isYear(past.period) && { period: past.period }) };
  // Numbers are left out between two months as well.
  const isShort = past && monthsOf(past.period).length <= 3 && !/\bnumer\w+ (?:\w+ )?fattur/.test(plain);
  if (isShort) return { period: past.period };
  if (/\b(?:calcol[io]|dati|audit|qualita|prima nota)\b/.test(plain)) return { isReport: true };
  // "Vedi sbagli in ottobre?" - "e Rossi è pulito?"
  if (companies.length > 0 && !past && before?.period) return { period: before.period };
  return { ...besides };
}

/** Whose data are checked: "i suoi conti tornano?" is asked of who was spoken of, "e gli altri clienti?" of all others. */
function checkedIn({ companies, plain }: Sentence, { company, section }: Spoken, known: Known): string[] | undefined {
  if (companies.length > 0) return companies.map(({ id }) => id);
  const isOfOthers = /(?:gli|le) altr[ie]\b|\baltr[ie] (?:client|aziend|ditt)/.test(plain);
  if (company && isOfOthers) return known.companies.flatMap(({ id }) => (company.includes(id) ? [] : id));
  return section === ofFigures || /\b(?:su[oaei]i?|loro)\b/.test(plain) ? company : undefined;
}

/** "La pago o no?", "va pagata?", but not "come la pago?" */
const toBePaid =
  /^(?!.*\b(?:come|quando|dove|rate|tardi|se)\b).*\b(?:l[aeio] (?:(?:dev[oe]|dobbiamo) pagare|pag(?:o|a|hiamo))|pagarl[aeio]|va(?:nno)? pagat[aei])\b/;
/** "L'ho anche pagata doppia?", "devo farmi ridare i soldi?", but not "ho pagato i fornitori?" */
const wasPaid =
  /^(?!.*\b(?:come|quant\w*|qual\w*|chi|quando|iva|tasse|fornitor\w+|client\w+)\b).*\b(?:pagat[aeo]|soldi|rimbors\w+|restitu\w+|indietro)\b/;

/** "Allora la pago o no?" after a check is asked of the bills that it has named. */
function payingAfterCheck({ plain }: Sentence, { asked: told, named }: Spoken, known: Known): Asked | undefined {
  if (told?.is !== "section" || !told.check || !named.document?.length) return undefined;
  if (!toBePaid.test(plain)) {
    const isOfThem = told.check.isOfDoubles || ofDoubles.test(plain);
    return isOfThem && wasPaid.test(plain) ? { ...told, check: { isOfDoubles: true, isOfPaid: true } } : undefined;
  }
  const query: Query = { rows: ["purchases"], state: "open", ask: "whether", only: { document: named.document } };
  return known.hasNothing?.(query) === false ? { is: "query", query } : undefined;
}

export const ofDouble = "fatture/Fattura ricevuta importata due volte o per errore";
export const ofGap = "fatture/Numero mancante tra le fatture emesse";
/** "E cosa devo fare?", "è grave?", "perché manca?" */
const ofRemedy =
  /^(?!.*\b(?:sicur|cominc|iniz|part|iva)\w*).*\b(?:rimedi|corregg|sistem|risolv|grave|problem|perche|(?:cosa|che|come) (?:\w+ )?(?:dev[oe]|dobbiamo|facci|fa(?:re|i)?\b|poss)|chi l[oaie]\b)/;

const ofTooMuch =
  /^(?!.*\b(?:come|quant\w*|qual\w*|chi|cosa)\b).*\b(?:cost[io]|spes[ae]|speso|acquisti)\b.*\b(?:gonfi\w*|sbagliat\w|fals\w*|tropp\w*|piu|meno)\b/;

/** "Ho fatture doppie?" - "come ne tolgo una?", "quanto cambia l'IVA?" */
function afterDoubles(
  { plain, words, past, companies }: Sentence,
  asked: Asked,
  { asked: told, section, company }: Spoken,
): Asked | undefined {
  const before = told?.is === "section" ? told.check : undefined;
  // Of all that a check finds only a double is taken away.
  const isOfRemedy = /\b(?:tolg|togl|lev[aio]|cambi|divent)/.test(plain);
  // "Manca qualche numero?" - "e tra quelle dei fornitori?" Only the text knows.
  const isShort = words.length < 8 && !past && companies.length === 0;
  const isOfText = before?.isOfNumbers && /\bfornitor/.test(plain);
  if (before && !isOfRemedy && isShort && (isOfText || ofRemedy.test(plain))) {
    const text = before.isOfDoubles ? ofDouble : before.isOfNumbers ? ofGap : undefined;
    return {
      is: "section",
      section: text ?? ofFigures,
      about: { company },
      ...(!text && { check: { isOfRemedy: true } }),
    };
  }
  const isOfThem = section === ofDouble || (isOfRemedy ? before : before?.isOfDoubles);
  const isOfVat = /^(?!.*\bcome\b).*\b(?:iva|liquidazion\w+|f24)\b/.test(plain);
  const isOfVatText = isOfVat && asked.is === "section" && [ofDouble, ofFigures].includes(asked.section);
  // "Quindi i costi di luglio sono gonfiati?"
  const isOfCosts = ofTooMuch.test(plain);
  if (!isOfThem || !(isOfVatText || isOfCosts || isOfRemedy)) return undefined;
  const about = { company: some(companies.map(({ id }) => id)) ?? company };
  if (!isOfVat && !isOfCosts) return { is: "section", section: ofDouble, about };
  const ofWhat: Check = isOfVat ? { isOfVat: true } : { isOfCosts: true };
  const check: Check = { isOfDoubles: true, ...ofWhat, ...(past && { period: past.period }) };
  return { is: "section", section: ofFigures, check, about };
}

/** "Sei sicuro?", "i numeri di Rossi sono affidabili?" - "e quelli di Bianchi?" */
export function ofTrust(
  question: string,
  sentence: Sentence,
  asked: Asked,
  spoken: Spoken,
  known: Known,
  things: readonly string[][],
): Asked | undefined {
  const isOfOther = sentence.words.some((word) => isTime(word) || isMark(word));
  const ofSame = () => payingAfterCheck(sentence, spoken, known) ?? doubtIn(question, sentence, asked, spoken);
  const again =
    afterDoubles(sentence, asked, spoken) ?? (isOfOther ? undefined : ofSame()) ?? withheldDoubted(sentence, known);
  if (again) return again;
  const isOf = (section: string) => asked.is === "section" && asked.section === section;
  // "C'è una fattura doppia?" - "e di Rossi?", "e a maggio?"
  const { isOfDoubles, isOfNumbers } = (spoken.asked?.is === "section" && spoken.asked.check) || {};
  const isNamed = sentence.companies.length > 0 || ((isOfDoubles || isOfNumbers) && isOfOther);
  const isDoubted = isOf(ofAnswers) || /\bsicur[oa] che non\b/.test(sentence.plain);
  const isOfSame = isNamed ? ownWords(sentence).length === 0 : isDoubted;
  const isAgain = spoken.section === ofFigures && (isOfSame || ofFirst.test(sentence.plain));
  const isSure = isAgain || asksForCheck(question);
  if (!isSure && (!isOf(ofFigures) || asksWhence(question))) return undefined;
  const company = checkedIn(sentence, spoken, known);
  const party = some(sentence.parties.flat().map(({ id }) => id));
  const matter = some(thingsIn(sentence, things).flat());
  return {
    ...{ is: "section", section: ofFigures, check: checkIn(sentence, spoken, isOfSame && !isNamed) },
    unread: isFirm(known) ? some(strangersIn(sentence, { only: { company, party } })) : undefined,
    ...((company ?? party ?? matter) && {
      about: { ...(company && { company }), ...(party && { party }), ...(matter && { matter }) },
    }),
    ...(!isSure && asked.is === "section" && { doubt: asked.doubt, isGuess: asked.isGuess }),
  };
}
