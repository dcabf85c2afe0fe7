import { flatRateLimit, isFlatRate } from "../../../../shared/companies";
import { monthNames, todayUtc } from "../../../../shared/dates";
import { topicOf } from "../catalogue/catalogue";
import { refusalOf, smallTalkOf } from "../guards";
import { findAccounts, isAccountWord } from "./accounts";
import { asFor, asksForWay, asksOf, asksWhere, seeing, withoutWhere } from "./asking";
import type { Classifier } from "./classifier";
import { asksHowTheyDo, clientMark, firmTopicOf, readClients } from "./clients";
import { pickOf, readConditions } from "./conditions";
import { balanceOf, dealingOf, isDealing, saysDealing } from "./dealings";
import { entryOf, refusedOrUnsent } from "./entries";
import { certain, dealing, hasExampleLike, type Language, language, likely, near, sure, ways } from "./lessons";
import { isCalled, isNameWord } from "./names";
import { unknownIn } from "./nobody";
import { monthOfDay, usualYear } from "./periods";
import {
  courtesies,
  dearest,
  howItStands,
  howOpen,
  kindWord,
  notBehind,
  onAccount,
  whatWasWanted,
  withoutAdvisers,
  withoutKinds,
  withoutPeople,
  withoutPreamble,
} from "./phrasing";
import type { Reading } from "./reading";
import {
  besidesDocument,
  continues,
  hasOwnTopic,
  leavesOut,
  namesOnlyOther,
  ofOneOrOther,
  ofSpending,
} from "./references";
import { partsOf } from "./several";
import { clientOf, doubts, ofSameName, toldIn, withOtherClients } from "./spoken";
import { ofTaxes, saysTax, speaksOfVat, taxTopicOf } from "./taxes";
import { inPresent, tenseOf } from "./tense";
import { continued } from "./thread";
import { isShortOf } from "./thread/sums";
import { type AskedTime, readTime, timeMark } from "./times";
import { type KnownNames, nameOfParty, namesFor, nameThem, withoutLeftOut } from "./whom";
import { marks, meaningOf, plainText, spellOut, withoutGreeting } from "./words";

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
  const readings = partsOf(asked, names, read).map((part) => {
    const reading = read(part, names, isTalk(part) ? undefined : before);
    before = reading;
    return reading;
  });
  // "Quanto ho incassato e quanto ho speso a ottobre?"
  const { time, dueTime } = readings.at(-1)!;
  return readings.map((reading) => (reading.time ? reading : { ...reading, time, dueTime }));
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
  // "La luce e pagata?"
  const isOfPayment = isCost && later === "result" && /\b(?:e|sono|stat\w) (?:gia )?(?:pagat|saldat)\w$/.test(marked);
  // "Pago in tempo i fornitori?"
  const isOfPaying = later === "payment-days" && /\bfornitor/.test(marked) && asks === "data";
  const ofMoney =
    isOwed || isOfPaying
      ? "to-pay"
      : isOfPayment
        ? "paid"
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
  // "Fatture oltre 90 giorni" are open ones, too.
  const isOfOpen =
    conditions.isPartly || (conditions.overdue !== undefined && /^(?:ranking|sales|purchases)$/.test(ofThem ?? ""));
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

function isOfSomebody(topic: string | undefined): boolean {
  return topic !== undefined && topicOf(topic).takes?.includes("party") === true;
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

const bestCustomer =
  /\b(?:mi[ao]|nostr[ao]) (?:(?:miglior\w*|principale?|maggiore?) (?:client|fornitor)|(?:client|fornitor)\w+ (?:miglior|principal|maggior))/;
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

/** "5548,56 di chi e?", "cos'e quel 587,60?" look for whatever comes to that. */
const ofWhose =
  /^(?:e |ma )?(?:(?:di|a|da) chi|cos|(?:che|quale) (?:fattura|bonifico))\b.*\bxsomma$|^xsomma (?:(?:di|a|da) chi|cos)\b/;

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
