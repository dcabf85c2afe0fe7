import { todayUtc } from "../../../../shared/dates";
import { topicOf } from "../catalogue/catalogue";
import type { RuleDetail } from "../catalogue/topic";
import { clientMark } from "./clients";
import { type Dealing, dealingAfter, dealingOf, isDealing, saysDealing } from "./dealings";
import { type AskedPeriod, asOne, isOfMonths, joined, monthsOf, ofMonths } from "./periods";
import type { Reading } from "./reading";
import {
  againstOther,
  compares,
  connective,
  details,
  hasOwnTopic,
  howMuch,
  interrogative,
  isTopical,
  namesOnlyOther,
  namesThing,
  object,
  ofAll,
  ofAnyone,
  ofBoth,
  ofHabit,
  ofHim,
  ofOtherMonths,
  ofOtherPeople,
  ofOthers,
  ofReminder,
  ofSpending,
  ofStanding,
  ofThird,
  ofThose,
  ofWhole,
  oneOfThose,
  pronoun,
  refers,
  saysNothingElse,
  supposes,
  thingLeftOut,
  whichInvoices,
} from "./references";
import { asksWhy, isDone, namesOneTax, ofSameTax, ofTaxes, onlyTax } from "./taxes";
import { latestOf, timeMark } from "./times";
import { marks, plainText } from "./words";

// What a question takes from the one before it. It is read twice: as it stands, and with what was spoken of put in, as
// whoever hears it does: "come la pago?" after VAT is "come pago l'IVA?".

/** A question that goes on, with what the one before it tells. */
export function continued(own: Reading, last: Reading, readAlone: (text: string) => Reading): Reading {
  // What was only understood by the invoice that it was on leaves open what was asked before it.
  const { shown, told } = last;
  const isOfOneBefore = shown || (own.time && !hasOwnTopic(own));
  if (!last.topic && isOfOneBefore && last.before?.topic)
    return continued(own, { ...last.before, shown, told }, readAlone);
  const said = plainText(own.text);
  // "E gli altri mesi?" is the same in all of that year.
  if (ofOtherMonths.test(said) && !hasOwnTopic(own) && !own.time && last.time) {
    const time = { ...last.time, period: ofMonths(Number(last.time.period.from.slice(0, 4)), 1, 12) };
    const { each = ofSums.has(last.topic ?? "") && last.topic !== "paid" ? "month" : undefined } = last;
    return { ...last, text: own.text, goesOnFrom: textUpTo(last), time, dueTime: last.dueTime && time, each };
  }
  // "E l'IVA?" after what was sold in a month is that of these sales.
  const isOfDocuments = (last.topic === "sales" || last.topic === "purchases") && last.time && !last.shown;
  if (
    isOfDocuments &&
    last.parties.length + last.unknown.length === 0 &&
    /^(?:e |ma )?(?:l |di )?iva(?: (?:su|di) (?:quell|quest)\w+)?$/.test(own.plain)
  ) {
    const { topic, plain, guesses } = readAlone(`iva ${last.topic === "sales" ? "sulle vendite" : "sugli acquisti"}`);
    return { ...last, text: own.text, topic, plain, guesses, goesOnFrom: textUpTo(last), by: "issue" };
  }
  // "Quanti soldi sono?" is the sum of what was spoken of.
  if (own.topic && ofThatSum.test(said) && (isDealing(last.topic ?? "") || ofTaxes.has(last.topic ?? ""))) {
    return continued({ ...readAlone("quanto"), text: own.text, topic: undefined }, last, readAlone);
  }
  // "Senza?" after a sum with VAT
  if (last.vat && /^(?:e |ma )?(?:con|senza)$/.test(said)) {
    return { ...last, text: own.text, vat: said.endsWith("con") ? "with" : "without", goesOnFrom: textUpTo(last) };
  }
  // "La PEC?" after somebody's data is his.
  if (last.topic === "party-data" && own.topic === "profile" && !/\b(?:mi[ao]|nostr[ao])\b/.test(said)) {
    return { ...last, text: own.text, plain: own.plain, goesOnFrom: textUpTo(last) };
  }
  // "Quanto e uscito? E entrato? Differenza?"
  const flows = [last.topic, last.before?.topic];
  if (ofDifference.test(said) && flows.includes("collected") && flows.includes("paid") && last.parties.length === 0) {
    return { ...last, text: own.text, topic: "in-and-out", goesOnFrom: textUpTo(last) };
  }
  // "In che mese di piu?", "il mese piu caro?" after the VAT of a year
  const isByMonth = own.each !== undefined && own.each !== "document" && !own.time && !namesSomething(own);
  if (isByMonth && ofTaxes.has(last.topic ?? "") && !/\b(?:fattur|sp(?:es|end)|incass|vend|guadagn|cost)/.test(said)) {
    return {
      ...last,
      text: own.text,
      plain: joinedText(last.plain, own.plain),
      goesOnFrom: textUpTo(last),
      each: own.each,
    };
  }
  // "Quanto era?", "di cosa?" after the best month is on that month.
  const best = last.told?.time;
  if (best && !own.time && !own.each && !otherEnd(last.each, said) && !namesSomething(own) && !hasOwnTopic(own)) {
    const ofBest = { ...last, told: { ...last.told!, time: undefined }, each: undefined, time: best, dueTime: best };
    return continued(own, ofBest, readAlone);
  }
  const next = nextInOrder(own, last, said);
  if (next) return next;
  const isOfBoth = ofBoth.test(said) || (ofSum.test(said) && isOnAnother(last));
  const isOfThem = details.has(own.topic ?? "") && ofThem.test(said) && !namesSomething(own);
  const isOfHim =
    (isOfThem || ofHim.test(said) || isOfBest(own, last, said) || ofReminder.test(said)) && !ofAnyone.test(said);
  const previous = isOfHim ? withWhomItTold(last, isOfThem) : last;
  // "E senza contare Rossi?"
  if (own.besides && !own.topic && isDealing(last.topic ?? "")) {
    return { ...last, text: own.text, goesOnFrom: textUpTo(last), parties: [], besides: own.besides };
  }
  // "E in percentuale?" after what somebody was invoiced
  if (ofShare.test(said) && (last.topic === "ranking" || ofSums.has(last.topic ?? ""))) {
    const topic = last.topic === "sales" && last.parties.length > 0 ? "ranking" : last.topic;
    return { ...last, text: own.text, goesOnFrom: textUpTo(last), topic };
  }
  // "E quanto manca a 80.000?" after what was invoiced; the limit of the flat rate is a question of its own.
  if (own.amount && isShortOf.test(own.plain) && ofSums.has(last.topic ?? "")) {
    const { text, amount, plain } = own;
    return own.topic === "flat-rate"
      ? own
      : { ...last, text, amount, plain, goesOnFrom: textUpTo(last), pick: undefined };
  }
  // "Se ne pago una sola oggi quale?" is no question on what falls due today.
  if (own.pick === "urgent" && own.time?.period.to === todayUtc()) {
    return continued({ ...own, time: undefined, dueTime: undefined }, last, readAlone);
  }
  // "E quelli oltre 90?" after those that are late by sixty days
  if (last.overdue && own.amount && !/\beuro\b/.test(said)) {
    return continued({ ...own, amount: undefined, overdue: { days: own.amount.from } }, last, readAlone);
  }
  // "E ricevute?" after the invoices that were issued
  if (last.topic === "sales" && /^(?:e |ma )?(?:quelle )?ricevute$/.test(said)) {
    return continued(readAlone("e fatture dei fornitori"), last, readAlone);
  }
  // "Paga in orario?" is no order.
  if (own.asks === "order" && /^(?:e |ma )?paga\b/.test(said) && previous.parties.length > 0) {
    const { topic, guesses, asks } = readAlone(`xcliente ${own.plain}`);
    if (asks !== "order") return continued({ ...own, topic, guesses, asks }, last, readAlone);
  }
  const compared = withOther(own, previous, said);
  if (compared) return { ...compared, goesOnFrom: textUpTo(last) };
  // "Di solito ritarda cosi?", "lo fa spesso?" after what a customer owes
  const { parties: payers } = withWhomItTold(last);
  if (
    ofPaying.has(last.topic ?? "") &&
    ofHabit.test(said) &&
    !own.time &&
    own.parties.length + own.companies.length === 0 &&
    payers.length > 0
  ) {
    const { companies } = previous;
    const { text, plain, guesses, by } = own;
    const habit = { topic: "payment-days", documents: [], accounts: [], unknown: [], goesOnFrom: textUpTo(last) };
    return { ...habit, text, plain, guesses, by, companies, parties: payers, asks: "data" };
  }
  // "Cambio numero?" of the refused one, "e se non lo manda?" of a document that is awaited
  const isOfThat =
    (last.topic === "rejected" && own.topic === "next-number" && !/\bprossim/.test(said)) ||
    (awaited.has(last.topic ?? "") && own.topic === "unsent" && !/\bfattur/.test(said)) ||
    // "Allora la rimando, cosa scrivo di diverso?"
    (last.shown !== undefined && isRule(own.topic ?? "rejected") && sendsIt.test(said) && own.topic !== "sending-term");
  if (isOfThat) return continued({ ...own, topic: undefined, guesses: [] }, last, readAlone);
  // "E se capita?" after whether there are refused ones
  if (last.topic && topicOf(last.topic).guide && ifItHappens.test(said)) {
    return { ...last, text: own.text, asks: "how", goesOnFrom: textUpTo(last) };
  }
  if ((last.topic === "to-post" || toBeSent.has(last.topic ?? "")) && whatIsLeft.test(said)) {
    return { ...last, text: own.text, asks: "data", goesOnFrom: textUpTo(last) };
  }
  // "E tra quelle emesse?" after those that are to be posted, "e gli acquisti?" after the sales rate by rate
  const toldBySide = ofEachSide[last.topic ?? ""];
  if (toldBySide && onlySide.test(said)) {
    return {
      ...last,
      text: own.text,
      plain: `${toldBySide} ${own.plain.replace(connective, "")}`,
      goesOnFrom: textUpTo(last),
    };
  }
  // "Totale IVA?" after invoices is what stands on them.
  if ((last.topic === "sales" || last.topic === "purchases") && vatOnThem.test(said)) {
    const side = last.topic === "sales" ? "vendite" : "acquisti";
    return {
      ...last,
      text: own.text,
      topic: "vat-rates",
      plain: `iva ${side}`,
      itself: own,
      before: last,
      goesOnFrom: textUpTo(last),
    };
  }
  // "Divisa per aliquota?" after the VAT or the sales of a month is of that month.
  if (own.topic === "vat-rates" && !own.time && last.time) {
    const { companies, parties } = namesSomething(own) ? own : last;
    return { ...own, companies, parties, time: last.time, goesOnFrom: textUpTo(last), isDoubtful: false };
  }
  const isOnInvoice = last.shown !== undefined && /\bse non l\w* (?:ri)?(?:mand|invi|sped|emett)/.test(said);
  if (toBeSent.has(last.topic ?? "") || last.documents.length > 0 || isOnInvoice) {
    // "E se non la mando?"
    if (own.time && (isLeftUndone.test(said) || /\bse\b.*\bsucced/.test(said))) {
      const plain = "fatture da inviare allo sdi";
      return { ...last, text: own.text, topic: "unsent", plain, asks: "data", goesOnFrom: textUpTo(last) };
    }
    if (!namesSomething(own) && isLeftUndone.test(said)) {
      return {
        ...readAlone("cosa rischio se mando la fattura in ritardo"),
        text: own.text,
        goesOnFrom: textUpTo(last),
      };
    }
    // "Entro quando vanno emesse?" after the drafts
    if (!namesSomething(own) && !own.time && last.documents.length === 0 && byWhenSent.test(said)) {
      const plain = joinedText(last.plain, own.plain);
      const clients = last.clients === "which" ? undefined : last.clients;
      return { ...last, text: own.text, plain, clients, asks: "data", goesOnFrom: textUpTo(last), pick: undefined };
    }
  }
  // "Che codice ci metto?" in an invoice is no tax's.
  if (own.topic === "tax-code" && isOfInvoices(last.topic) && !onlyTax.test(own.plain)) {
    const code = readAlone(`codice destinatario ${subjectOf(last, own.asks)}`);
    return { ...code, text: own.text, goesOnFrom: textUpTo(last) };
  }
  // "Dammi i numeri mese per mese" after the communication of the VAT
  if (last.topic === "lipe" && /\b(?:numer[oi]|cifr[ae]|import[oi]|dati)\b/.test(said)) {
    const { time = last.time, dueTime = last.dueTime, companies } = own;
    const whose = companies.length > 0 ? companies : last.companies;
    return { ...own, topic: "vat", time, dueTime, companies: whose, goesOnFrom: textUpTo(last), isDoubtful: false };
  }
  // "Con che codice? Ed entro quando?" is still about the tax.
  const isOfCode =
    /^(?:tax|recipient)-code$/.test(last.topic ?? "") &&
    own.topic !== last.topic &&
    !own.parties.length &&
    !own.documents.length;
  const { topic: taxBefore = "" } = last.before ?? {};
  const isOnIt = ofTaxes.has(taxBefore) || withOwnCode[taxBefore] || isOfInvoices(taxBefore);
  if (isOfCode && isOnIt && /\b(?:quant[oa]|quando|entro|gia)\b/.test(said)) {
    return continued(own, last.before!, readAlone);
  }
  // "Quanto paga?" after what falls due is how much, not how many days he takes.
  if (own.topic === "payment-days" && /\bquanto pagan?o?$/.test(said) && ofTaxes.has(last.topic ?? "")) {
    return continued({ ...own, topic: undefined }, last, readAlone);
  }
  const isOneOfThose = own.pick !== undefined && oneOfThose.test(said);
  const isElliptic =
    !details.has(own.topic ?? "") &&
    (!hasOwnTopic(own) ||
      isOneOfThose ||
      (last.parties.length > 0 && ofOneInvoice.test(said)) ||
      (isDealing(last.topic ?? "") && whichInvoices.test(said)));
  // "Siamo in pari coi pagamenti?" after the rent, or after somebody who was named
  const isStanding = isOpen(own.topic) && namesSomething(last) && standsSo.test(said) && !ofSide.test(said);
  // "In tutto quanti soldi mi servono?" after what falls due by Monday
  const isNeeded = isOpen(own.topic) && isOpen(last.topic) && /\b(?:serv|occorr)(?:e|ono)\b/.test(said);
  const isReferring = isNeeded || refers(said) || ofReminder.test(said) || details.has(own.topic ?? "") || isStanding;
  // The other clients of a firm are named as any of them.
  const isOfOtherClient = own.companies.length > 0;
  const isOfAnyone =
    (ofAnyone.test(said) && !ofHim.test(said) && !isOfBoth) || (ofOtherPeople.test(said) && !isOfOtherClient);
  const before =
    ofOthers.test(said) && !isOfOtherClient
      ? widened(
          /\bil resto\b/.test(said) ? { ...previous, shown: undefined } : previous,
          isOfHim,
          /\bgenerale\b/.test(said),
        )
      : isOfBoth && !isOfOtherClient
        ? withOneBefore(previous, said)
        : previous;
  const companies = own.companies.length > 0 || own.clients || isOfAnyone ? own.companies : before.companies;
  const ownCode = own.topic === "tax-code" && !onlyTax.test(own.plain) ? withOwnCode[before.topic ?? ""] : undefined;
  const tax = before.topic === "late-tax" && ownCode ? `ravvedimento ${taxSpokenOf(before)}` : ownCode;
  if (tax) return { ...own, plain: `${tax} ${own.plain}`, companies, goesOnFrom: textUpTo(before), isDoubtful: false };
  // "Perche cosi tanto?" after the VAT of a time, or of one and another
  if (before.topic === "vat" && asksWhy.test(said) && !namesSomething(own) && !hasOwnTopic(own)) {
    const { time, dueTime } = own.time?.comparedWith ? own : (heldTogether(before) ?? before);
    return { ...before, text: own.text, goesOnFrom: textUpTo(before), time, dueTime, each: undefined };
  }
  const way = nextWay(own, before, said, readAlone);
  if (way) return { ...way, text: own.text, companies, goesOnFrom: textUpTo(before), isDoubtful: false };
  const ofTax = ofSameTax(own, before, said);
  if (ofTax) {
    // "E di IVA?" after what was paid is what was paid of it.
    const plain = onlyTax.test(own.plain)
      ? `${isDone.exec(before.plain)?.[0] ?? ""} ${own.plain}`.trim()
      : ofTax.topic === "tax-code" && namesOneTax.test(own.plain)
        ? own.plain
        : joinedText(before.plain, own.plain);
    return { ...ofTax, isDoubtful: false, plain, goesOnFrom: textUpTo(previous) };
  }
  const isWhole = !isElliptic || (ofSide.test(own.plain) && saysDealing(own.plain));
  // "Ne ho di vecchie?" after by when an invoice is sent
  if (before.topic === "sending-term" && ofSuch.test(said)) return { ...own, topic: "unsent", isDoubtful: false };
  if (isOtherCase(own, before, said, readAlone)) {
    const { topic, guesses, asks } = before;
    const { time = before.time, dueTime = before.dueTime } = own;
    const amount = own.amount ?? (/\d/.test(said) ? undefined : before.amount);
    return {
      ...own,
      time,
      dueTime,
      amount,
      topic,
      guesses,
      asks,
      companies,
      goesOnFrom: textUpTo(before),
      isDoubtful: false,
    };
  }
  // "Quanto mi costa la linea?" after what is to be paid
  const isOfCosts = own.topic === "result" && /\b(?:cost|spend)\w+/.test(own.plain) && namesSomething(own);
  if (isOfCosts && isDealing(before.topic ?? "") && !ofSums.has(before.topic ?? "purchases"))
    return { ...own, companies };
  // "E senza l'affitto?" after the costs; of what is owed or earned no kind can be left out.
  const [, left] =
    (!own.besides && !hasOwnSum.test(own.plain) && isDealingOrResult(before.topic) && thingLeftOut.exec(own.plain)) ||
    [];
  if (left && !(before.topic === "result" && ofSpending.test(before.plain))) {
    if (namesSomething(own)) return { ...own, topic: undefined };
  } else if (left) {
    const { accounts } = own;
    const unknown = accounts.length > 0 ? [] : [left];
    return { ...before, text: own.text, goesOnFrom: textUpTo(before), accounts, unknown, isWithout: true };
  }
  // "E di vino?" after what is spent on light
  const [, thing] =
    /^(?:(?:e|ma|invece|solo) )*(?:di|per|in) (?:(?:il|la|l|le|i|gli) )?(?!euro|media|total|percent|contant)([a-z]{4,})$/.exec(
      own.plain,
    ) ?? [];
  const isOfOther =
    thing && isTopical(thing) && !namesSomething({ ...own, unknown: [] }) && ofSums.has(before.topic ?? "");
  if (isOfOther && (own.topic === undefined || isRule(own.topic))) {
    return { ...before, text: own.text, goesOnFrom: textUpTo(before), accounts: [], unknown: [thing] };
  }
  // "Quale dei tre e andato meglio?"
  const spoken = own.time ? [] : (previous.time?.period.parts ?? timesSpokenOf(previous));
  // "Il mese migliore? Quanto? E il peggiore?" is of all months again.
  if (last.before?.each && spoken.length > 1 && otherEnd(last.before.each, said)) {
    return continued(own, last.before, readAlone);
  }
  if (spoken.length > 1 && ofOneOfThem.test(said)) {
    const time = { period: joined(spoken), preposition: "", isUntil: false };
    const each = /\b(?:meno|pegg\w+)\b/.test(said) ? "least" : "most";
    return { ...previous, text: own.text, goesOnFrom: textUpTo(before), time, dueTime: undefined, each };
  }
  const ofOpen = openOnes(own, before);
  if (
    !ofOpen &&
    own.topic &&
    own.topic !== "beyond" &&
    isWhole &&
    !isReferring &&
    !connective.test(said) &&
    !howMuch.test(said) &&
    !isOfBoth
  ) {
    // "Quale mese ho speso di piu?" after the petrol of one month and another is on the petrol.
    const isOfThing = own.each !== undefined && own.topic === "result" && before.topic === "result" && !own.time;
    if (isOfThing && !namesSomething(own)) {
      const { accounts, unknown } = before;
      return { ...own, accounts, unknown, companies, goesOnFrom: textUpTo(before) };
    }
    // What wasn't understood at first still told whom it is about.
    const parties = namesSomething(own) || (last.topic && !isOfHim) ? own.parties : previous.parties;
    const isShort = said.split(" ").length < 4;
    // "Che natura metto?" after the VAT for a builder
    if (isShort && own.topic === before.topic && isRule(own.topic))
      return { ...own, companies, goesOnFrom: textUpTo(before) };
    // "Utile?" after the costs of a year
    const { time, dueTime } =
      isShort && !own.time && ofSums.has(own.topic) && ofSums.has(last.topic ?? "") ? last : own;
    return ofThird.test(said) || isShort ? { ...own, time, dueTime, companies, parties } : own;
  }

  // "E aumentato?" after one time and another is asked of these.
  const isOfBothTimes = (own.time?.comparedWith && !own.plain.includes(timeMark)) || ofDifference.test(said);
  const both = isOfBothTimes ? heldTogether(previous) : undefined;
  if (both) return { ...previous, text: own.text, goesOnFrom: textUpTo(before), ...both, each: undefined };
  // "Meglio di settembre? E di agosto?"
  const held = last.time?.comparedWith && own.time && !own.time.comparedWith && /^(?:e|o) (?:di|del|dell)\b/.test(said);
  const ownTime = held ? last.time!.period.parts?.find((part) => part !== last.time!.comparedWith) : undefined;
  if (ownTime && isElliptic) {
    const comparedWith = own.time!.period;
    const time = { ...last.time!, period: joined([ownTime, comparedWith]), comparedWith };
    return { ...last, text: own.text, goesOnFrom: textUpTo(last), time, dueTime: undefined };
  }
  // "Piu o meno di ottobre?"
  if (own.time?.comparedWith && (isElliptic || compares.test(said))) {
    const preposition = wordBefore(before) ?? own.time.preposition;
    const [time, dueTime] = [own.time, own.dueTime].map((one) => one && { ...one, preposition });
    return { ...before, text: own.text, goesOnFrom: textUpTo(before), time, dueTime, each: undefined };
  }
  // "Quanto pago di affitto? E quante mensilita devo?"
  const isOfCost = before.accounts.length > 0 && !namesSomething(own) && !ofSide.test(own.plain);
  const isUsual = own.each !== undefined && /\b(?:pag|spend|cost)\w+/.test(own.plain);
  // "Quanto paghiamo al mese?"
  const ofThatCost = isUsual ? "result" : dealingOf(`fornitori ${own.plain}`);
  // "E quanto ho incassato?" after the petrol isn't on the petrol.
  if (isOfCost && (saysDealing(own.plain) || isUsual) && !ofRest.test(own.plain) && !ofIncome.has(ofThatCost)) {
    // "L'ho pagato?" after the rent of November is about that month's.
    const { time, dueTime } = before;
    const isOfThat = !isUsual && !own.time && time && pronoun.test(said);
    return {
      ...own,
      ...(isOfThat ? { time, dueTime, by: "issue" as const } : {}),
      isDoubtful: false,
      goesOnFrom: textUpTo(before),
      topic: ofThatCost,
      companies,
      parties: before.parties,
      accounts: before.accounts,
      besides: before.besides,
    };
  }
  // "Da chi?" after what was spent
  if (before.topic === "result" && /\bda (?:chi|(?:che|qual[ei]) fornitor[ei])\b/.test(said) && !namesSomething(own)) {
    const { accounts, unknown } = before;
    const { time = before.time } = own;
    return {
      ...own,
      topic: "purchases",
      by: "issue",
      isDoubtful: false,
      goesOnFrom: textUpTo(before),
      companies,
      accounts,
      unknown,
      time,
    };
  }
  const whole = readAlone(`${own.plain.replace(object, "")} ${subjectOf(before, own.asks)}`);
  const topic =
    ofOpen ??
    ofLateDocuments(own, before) ??
    (isElliptic ? topicAfter(own, before, whole) : newTopic(own, before, whole, isReferring));
  const isSame = topic === before.topic;
  const isShifted = !isSame && isElliptic && bothDealings(topic, before.topic);
  const goesOn = isSame || isShifted;
  const isNow = own.dueTime !== undefined && own.dueTime.period.from <= todayUtc();
  const isAhead =
    own.dueTime !== undefined &&
    (!isNow || (own.dueTime.period.to > todayUtc() && /\b(?:in scadenza|scade|scadono)\b/.test(said)));
  // "E l'osteria?" after what another client spends on electricity is on the electricity, too.
  const keepsThings =
    !namesSomething({ ...own, companies: [] }) &&
    !(ofAll.test(said) && (isOpen(topic) || ofSide.test(said))) &&
    !isOfAnyone &&
    // "E quanto resta fuori?" after what somebody has paid
    (goesOn || isElliptic || isReferring || (connective.test(said) && !own.time && bothDealings(topic, before.topic)));
  // "A chi?" after the bills that are late is still about bills.
  const keepsNames = keepsThings && !/\b(?:da|a|di) chi\b/.test(said);
  const parties = keepsNames && !isOfOtherClient ? before.parties : own.parties;
  const isOfThing = keepsNames && before.accounts.length > 0 && !ofRest.test(own.plain);
  return {
    ...own,
    goesOnFrom: textUpTo(before),
    topic:
      topic === "due" && isOfThing
        ? "to-pay"
        : topic === "due" || topic === "deadlines"
          ? dueWith(parties, topic)
          : topic,
    guesses: isSame ? before.guesses : whole.topic === topic ? whole.guesses : own.guesses,
    // Whoever goes on has found himself understood; and what is read alike alone and together is certain.
    isDoubtful: !isSame && [own, whole].some((one) => one.topic === topic) && own.isDoubtful && whole.isDoubtful,
    plain:
      isSame || topic === "party-data"
        ? joinedText(keepsNames ? before.plain : withoutThings(before), own.plain)
        : asked(before.plain, (isShifted || whole.topic !== topic) && own.asks === "data" ? own.plain : whole.plain),
    asks: own.asks === "data" && isSame && !interrogative.test(said) && !ofOwn.test(said) ? before.asks : own.asks,
    companies,
    clients: own.clients ?? (goesOn && companies.length === 0 && !isOneOfThose ? before.clients : undefined),
    parties,
    // "Da chi la aspettiamo?"
    documents:
      !isOfOtherClient && (keepsNames || (pronoun.test(said) && !namesSomething(own)))
        ? before.documents
        : own.documents,
    accounts:
      keepsThings && !ofRest.test(own.plain) && !namesThing(own.plain) && !(isOfCost && ofIncome.has(topic ?? ""))
        ? before.accounts
        : own.accounts,
    unknown: keepsThings && !namesThing(own.plain) ? before.unknown : own.unknown,
    pick:
      (before.each && otherEnd(before.each, said) ? undefined : own.pick) ??
      (goesOn &&
      (ofThatAlone.test(said) || ![interrogative, ofStanding, ofNext, ofSide].some((form) => form.test(said)))
        ? before.pick
        : undefined),
    amount: own.amount ?? (goesOn && !(isRule(topic ?? "tax-code") && /\d/.test(said)) ? before.amount : undefined),
    // What is still to come can't be late, and after what is late only that is asked for.
    isAhead:
      own.isAhead ?? (isAhead && isNow && before.overdue ? true : isOfAnyone || !isSame ? undefined : before.isAhead),
    overdue:
      own.overdue ??
      (goesOn &&
      !isAhead &&
      own.isAhead === undefined &&
      !ofWhole.test(said) &&
      // "E da pagare ancora?" after the F24 that are late
      !(topic === "f24" && saysDealing(own.plain)) &&
      (!namesSomething({ ...own, companies: [] }) || /\bsolo\b/.test(said) || namesOnlyOther(own.plain))
        ? before.overdue
        : undefined),
    // "E il prossimo?" after this month is no other invoice.
    besides:
      own.besides ??
      (isOfAnyone && ofOtherPeople.test(said) ? besidesNamed(last) : own.time ? undefined : before.besides),
    isPartly: own.isPartly ?? (goesOn && keepsNames ? before.isPartly : undefined),
    vat: own.vat ?? (goesOn ? before.vat : undefined),
    each:
      (own.each === "average" && /\bquante (?:fattur|bollett)/.test(before.plain) && !/\bmes[ei]|\bmensil/.test(said)
        ? "document"
        : own.each) ??
      // "Quanto fatturo al mese? E quanto spendo?"
      (connective.test(said) && !own.time && before.each === "average" && topic === "result"
        ? before.each
        : undefined) ??
      (goesOn && !own.time && !isOfBoth ? (otherEnd(before.each, said) ?? before.each) : undefined),
    ...timeAfter(own, before, topic),
    ...(isShifted ? ofDocuments(own, before, said) : {}),
  };
}

/** What a customer owes or has paid. */
const ofPaying = new Set(["to-collect", "collected", "payment-days"]);

/** What the last question was about before something else was held against it. */
function firstOf(last: Reading): Reading {
  return last.before && againstOther.test(plainText(last.text)) ? firstOf(last.before) : last;
}

/** "Piu o meno dell'affitto?", "e l'affitto costa di piu?" after the petrol holds the two against each other. */
function withOther(own: Reading, before: Reading, said: string): Reading | undefined {
  const last = firstOf(before);
  // "Piu dell'affitto? E della luce?"
  const isNext = last !== before && /^(?:e |o )(?:di|a|d?all?\w?|dell?\w?|dei) /.test(said);
  const isOther = isNext || againstOther.test(said);
  const isAsked = isOther || (/\b(?:piu|meno)$/.test(said) && !/\b(?:chi|qual\w*|cosa|quando|dove)\b/.test(said));
  if (!isAsked || own.time || own.amount || own.accounts.length + own.parties.length !== 1) return undefined;
  const isAlike =
    own.accounts.length === 1
      ? last.topic === "result" && last.accounts[0] !== own.accounts[0]
      : last.parties.length === 1 && last.parties[0] !== own.parties[0];
  if (!isAlike) return undefined;
  const [one, other] = isOther ? [last, own] : [own, last];
  return {
    ...last,
    text: isNext ? `${before.text} ${own.text}` : own.text,
    plain: joinedText(last.plain, own.plain),
    accounts: [...one.accounts, ...other.accounts],
    parties: [...one.parties, ...other.parties],
    each: undefined,
  };
}

const ofIncome = new Set(["sales", "collected", "to-collect"]);

const ofThatSum =
  /^(?:(?:e|ma|quindi) )*quant\w (?:soldi|euro) (?:e|sono|fa|fanno|viene|vengono)(?: in (?:tutto|totale))?$/;

/** "Ne ho?", "cosa devo fare?" after what a word means */
const ofOwn = /\b(?:ne|ce n) (?:ho|abbiamo|ha|e|sono)\b|\b(?:cosa|che) (?:devo|dobbiamo) fare\b/;

/** What is done next with the same thing. */
const nextActs: [said: RegExp, asks: string][] = [
  [/\b(?:scart|rifiut|respin|bocci)/, "come rimedio allo scarto di"],
  [/\bnon (?:\w+ )?(?:arriv|consegn|ricev)/, "mancata consegna di"],
  [/\bquanto (?:tempo )?ci (?:mett|vuol)/, "quanto ci mette lo sdi a rispondere per"],
  [/\b(?:sbagli|corregg|modific)/, "come correggo"],
  [/\b(?:togli|toglier|cancell|elimin|annull)|\btorn\w+ indietro/, "come cancello"],
  [/\b(?:mand|invi|sped|spedisc)/, "come mando"],
  [/\b(?:pag|sald)/, "come registro il pagamento di"],
  [/\b(?:ricevut|quietanz)/, "dove metto la ricevuta di"],
  [/\bdove (?:l[aoie] |quell[aoie] )?(?:trov|ved|guard)|\britrov/, "dove trovo"],
];

/** "E per mandarla?", "se la sbaglio?" after the way to make an invoice: the way to do that. */
function nextWay(
  own: Reading,
  before: Reading,
  said: string,
  readAlone: (text: string) => Reading,
): Reading | undefined {
  const { guide, isWay, next: after } = before.topic ? topicOf(before.topic) : {};
  // "Ci va il bollo? E poi come la mando?" is still on the way that was told before.
  if (before.topic && isRule(before.topic) && before.before) return nextWay(own, before.before, said, readAlone);
  const isOfWay = before.asks === "how" && (guide !== undefined || isWay === true);
  if (isOfWay && after && onlyNext.test(said)) return readAlone(after);
  const [, verb = "", thing = subjectOf(before, "how")] = wayAsked(before) ?? [];
  const act = nextActs.find(([form]) => form.test(said));
  if (!isOfWay || !verb || !act || own.parties.length + own.documents.length > 0) return undefined;
  const isUndone = verb.startsWith("registr") && /correggo|cancello/.test(act[1]);
  const next = readAlone(`${act[1]} ${isUndone ? "la registrazione di " : ""}${thing}`);
  return next.topic && next.topic !== before.topic && topicOf(next.topic).guide ? next : undefined;
}

/** What is paid with a code of its own, whatever the question on it was. */
const withOwnCode: Record<string, string> = {
  "vat-advance": "acconto iva",
  "stamp-duty": "bollo",
  withholding: "ritenuta",
  "vat-rhythm": "iva",
  "late-tax": "ravvedimento iva",
};

/** "Come registro un incasso?", also before "e se paga solo una parte?" */
function wayAsked({ plain, topic, before }: Reading): RegExpExecArray | undefined {
  const way = /^(?:come|dove) (?:(?:si|faccio a|posso|devo) )*(\w+)(?: (.+))?/.exec(plain);
  return way ?? (before && before.topic === topic ? wayAsked(before) : undefined);
}

/** "E poi?", "e dopo cosa faccio?" */
const onlyNext = /^(?:e |ma )?(?:poi|dopo)(?: (?:che|cosa) (?:faccio|devo fare|si fa))?$/;

/** "Chi mi deve di piu?" */
const asksForBest =
  /^(?=.*\b(?:qual\w*|chi|client\w*)\b).*\b(?:piu|meno|meglio|peggio|prima|(?:miglior|peggior|maggior)\w*)\b/;

/** What is paid late, with codes of its own. */
function taxSpokenOf(before: Reading): string {
  const named = /\b(?:acconto iva|tari|imu|irpef|ires|irap|inps|ritenut\w|boll[oi]|sostitutiva)\b/;
  return named.exec(plainText(textUpTo(before)))?.[0] ?? "iva";
}

/** "Da quando?", "entro quando?" after "chi mi deve di piu?" */
function isOfBest(own: Reading, { plain, told, clients }: Reading, said: string): boolean {
  const isOne =
    (asksForBest.test(plain) && told?.parties.length === 1) || (clients === "which" && told?.companies.length === 1);
  return (
    isOne &&
    !own.time &&
    !namesSomething(own) &&
    (/^(?:(?:e|ma|entro|da|in|di) )*(?:quan(?:do|t\w)|quali?)\b/.test(said) || whichInvoices.test(said))
  );
}

const places = ["prim", "second", "terz", "quart"];
const ofPlace = /\b(?:(second|terz|quart)[oa]|poi|dopo|chi altr[oi]|l altr[oa])\b/;
const besidePlace = /^(?:(?:e|ma|chi|c|il|la|al|subito|viene|di|lui|lei|posto|client\w+|fornitor\w+)(?: |$))*$/;

/** "E il secondo?", "e dopo di lui?" after "chi mi deve di piu?" is the same question on the others. */
function nextInOrder(own: Reading, last: Reading, said: string): Reading | undefined {
  const [whole, place] = ofPlace.exec(said) ?? [];
  if (!whole || own.time || !besidePlace.test(said.replace(whole, "").replace(/ +/g, " ").trim())) return undefined;
  // Something else may have been asked of him in between.
  let top: Reading | undefined = last;
  while (top?.goesOnFrom && !asksForBest.test(plainText(top.text))) top = top.before;
  if (!top || top.pick || !asksForBest.test(plainText(top.text)) || top.told?.parties.length !== 1) return undefined;
  const parties = [...(top.besides?.parties ?? []), ...top.told.parties];
  if (place && places.indexOf(place) !== parties.length) return undefined;
  return { ...top, besides: { parties }, goesOnFrom: textUpTo(last) };
}

/** Whether one may or must. */
const may = /\b(?:posso|possiamo|devo|dobbiamo|deve|si puo|serve|basta|bisogna)\b/;
/** Below that another case of a rule is no question of its own. */
const certainlyOther = 0.95;
/** The same where no more than a thing is named: "e la ritenuta?" */
const likelyOther = 0.85;

/** After a rule "e se e un ufficio?" and "e la benzina?" ask what it says to that. */
function isOtherCase(
  own: Reading,
  { topic, asks, parties, plain }: Reading,
  said: string,
  readAlone: (text: string) => Reading,
): boolean {
  if (!topic) return false;
  const { guide, isWay, answer } = topicOf(topic);
  if (!isRule(topic) && !((guide || isWay) && asks === "how") && answer) return false;
  const [best] = own.guesses;
  if (asksForDetail(own, topic, said)) return true;
  // "Su 1500 quanto e?"; "quindi quanto gli pago?" is on the one of that case, who has no name.
  const isOfCase = own.amount ? !hasOwnTopic(own) : parties.length === 0 && ofThatCase.test(said);
  if (isRule(topic) && isOfCase && !namesSomething(own) && !own.time) return true;
  // "Che codice?" after the document that a purchase needs
  if (topic === "document-types" && own.topic === "tax-code" && !onlyTax.test(own.plain)) return true;
  // "Nelle mie fatture ce ne sono?" is no question on these invoices.
  const isOfThese = ofSuch.test(said) && (own.topic === undefined || isDealing(own.topic));
  if (isRule(topic) && isOfThese) return true;
  const isBare =
    (connective.test(said) || /\banche$/.test(said)) && said.replace(connective, "").split(" ").length <= 3;
  // "E la ritenuta?" after the VAT of a boiler; "e l'IVA?" after a dinner is on the dinner.
  // "E lo recupero?" is on what was spoken of, "e la devo conservare?" another rule on the same.
  const asked = pronoun.test(said)
    ? readAlone(`${own.plain.replace(object, "")} ${subjectOf({ topic, plain }, own.asks)}`)
    : own;
  const isOtherRule =
    asked.topic !== undefined &&
    asked.topic !== topic &&
    asked.topic !== "sale-vat" &&
    (isRule(asked.topic) || asked.topic === "deadlines" || !topicOf(asked.topic).answer) &&
    ((asked.guesses[0]?.confidence ?? 0) >= likelyOther || /\b(?:cu|770|lipe|imu|tari|inps)\b/.test(own.plain));
  const isOther = isOtherRule && !supposes.test(said);
  if (isRule(topic) && !isOther && (isAsWell.test(said) || (namesCase.test(said) && !namesBefore.test(said))))
    return true;
  // "Quindi la posso ignorare?", "e i sanitari li compro io?"
  const isUnclear = (best?.confidence ?? 0) < likelyOther && own.time === undefined;
  const isGuess = own.topic === undefined || (!isDealing(own.topic) && (best?.confidence ?? 0) < 0.6);
  if (isUnclear && isGuess && !isOtherRule && refers(said) && may.test(said) && !namesBefore.test(own.plain))
    return true;
  const isOfMoney = own.topic === undefined || isDealing(own.topic);
  if (isUnclear && isOfMoney && own.unknown.length > 0 && connective.test(said) && !interrogative.test(said))
    return true;
  return (
    (isBare && !saysDealing(own.plain) && !interrogative.test(said) && !isOtherRule) ||
    (supposes.test(said) &&
      ((best?.confidence ?? 0) < certainlyOther ||
        (isRule(topic) && /^(?:e |ma )?se\b/.test(said) && !interrogative.test(said))))
  );
}

/** "Nemmeno se superano 77 euro?" */
const isAsWell = /^(?:e |ma )?(?:anche|nemmeno|neanche|neppure)\b/;
/** "E il trapano nuovo da 700 euro?", "e il vestito che metto in negozio?", but not "e la ritenuta?" */
const namesCase =
  /^(?:(?:(?:e|ma|invece) )+(?:per )?(?:il|lo|la|l|i|gli|le|un|uno|una|al|allo|alla|all|ai|agli) \w+(?! .*\b(?:chi|qual\w*|quant\w*|quando|come|dove|cosa|perche|dev\w+|dobbiamo|poss\w+|puo|serve|va|vanno|bisogna|pag\w+|vers\w+|mett\w+ (?:in fattura|l)|f(?:accio|atto|are))\b)|(?:il|lo|la|l|i|gli|le) \w+(?: \w+)?$)/;

const ofSuch =
  /\bne (?:ho|abbiamo|ha|sono)\b|\bquante (?:mi |le |gli )?mancano\b|^(?:e |ma )?quant\w* (?:soldi |euro )?(?:e|sono|fa|fanno|viene|vengono)\b/;
/** "Quanto gli pago?", "chi lo paga?" */
const ofThatCase =
  /\b(?:gli|le) (?:pag|do\b|dev|dar|vers|trat+|teng|facc|bonific)|\bchi l[oaie] (?:pag|vers|mett|fa\b)|\bl[oa]? (?:ho|ha|hanno|abbiamo) (?:gia )?(?:pagat|versat)|^(?:e |ma )?va (?:mandat|inviat|trasmess|fatt)/;

const detailWords = {
  term: /\b(?:quando|entro|termin\w+|scad\w+|che giorno|giorno dopo|quant\w+ (?:tempo|giorni))\b/,
  years: /\b(?:quanti|piu) anni\b/,
  penalty: /\b(?:mult[ae]|sanzion\w+|ritardo|tardi|dimentic\w+|salt\w+|risch\w+|succede)\b/,
  vat: /\biva\b/,
  refund: /\biva\b(?: (?:la|me|si|posso))* recuper\w+/,
  wording: /\b(?:scriv\w+|dicitur\w+|scritt[ao]|fras[ei])\b(?: metto)?(?: (?:in|nella|sulla) fattura)?/,
  doer: /\b(?:commercialist\w|consulente|studio|io|noi)\b|\bchi (?:la|lo|li|ci|se)\b/,
  // "Dove lo metto?" asks for the way.
  proof:
    /(?<!\b(?:dove|come)\b.*)\b(?:scontrin\w+|ricevut[ae]|senza (?:la )?fattura|non ho (?:la )?fattura)\b(?!.*\b(?:dove|come)\b)/,
  receipt: /\bscontrin\w+/,
  standing:
    /\b(?:a (?:che punto|quanto)|quanto (?:mi |le |gli )?(?:manca|rest|riman)\w*|(?:sta|sto|sono|e) (?:\w+ )?(?:tranquill|larg|comod|dentro|vicin|lontan|sotto|sopra)\w*|rischi\w*(?: di uscire)?)\b/,
} satisfies Record<RuleDetail, RegExp>;

/** "Entro quando lo mando?", "va pagata l'IVA?" after the document for a purchase from abroad */
function asksForDetail(own: Reading, topic: string, said: string): boolean {
  const words = (topicOf(topic).details ?? []).map((detail) => detailWords[detail]).filter((form) => form.test(said));
  // "La multa quant'e se sforiamo?"
  const rest = words
    .reduce((text, form) => text.replace(new RegExp(form, "g"), " "), said)
    .replace(/\bse (?:\w+ )?\w+$/, "");
  return (
    words.length > 0 &&
    !namesSomething(own) &&
    !own.time &&
    !rest.split(" ").some((word) => isTopical(word) && !/^far/.test(word))
  );
}

/** What the law says holds for anybody and at any time. */
function isRule(id: string): boolean {
  const { answer, takes, intent, isWay } = topicOf(id);
  return answer !== undefined && !takes && !intent && !isWay;
}

/** After the best month "e il peggiore?" */
function otherEnd(each: Reading["each"], said: string): Reading["each"] {
  if (each !== "most" && each !== "least") return undefined;
  return /\b(?:peggior|meno|bass)/.test(said) ? "least" : /\b(?:miglior|piu|alt[oa]\b)/.test(said) ? "most" : undefined;
}

function textUpTo({ goesOnFrom, text }: Reading): string {
  return [goesOnFrom, text].filter(Boolean).join(" ");
}

/** Without what it was about, where something else is named: "quanto ho speso in stoffe?", "e da Enel?" */
function withoutThings({ plain, unknown }: Reading): string {
  return plain
    .split(" ")
    .filter((word) => !unknown.includes(word))
    .join(" ");
}

function matterOf(plain: string): string {
  return plain
    .split(" ")
    .filter((word) => marks.test(word) || isTopical(word))
    .join(" ");
}

/** The question anew, about the same: whatever it asks itself takes the place of what was asked before. */
function joinedText(before: string, own: string): string {
  const about =
    saysDealing(own) || /\b(?:solito|pag\w+|vers\w+|scad\w+|devo|dobbiamo|deve)\b/.test(own)
      ? matterOf(before)
      : interrogative.test(own)
        ? before.replace(new RegExp(interrogative, "g"), " ")
        : before;
  return `${about} ${own}`.replace(/ +/g, " ").trim();
}

const ofShare =
  /^(?:(?:e|ma|in|che|quale|quanto|la) )*(?:percentuale|per cento|quota|fetta|pesa|incide)(?: (?:e|fa|sul|del|su)\b.*)?$/;

/** "Quanto mi manca per arrivare a 80.000?" */
export const isShortOf = /\bquanto (?:mi |ci )?manca\w*\b.* xsomma\b/;

const wasDone = /\b(?:ho|ha|abbiamo|hanno|stat[aoei]) (?:gia )?\w+[aiu]t[aoei]\b/;

/** "E di tasse?" after "quanto ho guadagnato?" asks how much, too. */
function asked(before: string, own: string): string {
  return interrogative.test(own) || wasDone.test(own) ? own : `${interrogative.exec(before)?.[0] ?? ""} ${own}`.trim();
}

/** "Quante ne ho incassate?" are those of that time, "e incassato?" is what came in then. */
function ofDocuments(own: Reading, before: Reading, said: string): Partial<Reading> {
  const wasIssued = before.topic === "sales" || before.topic === "purchases";
  // After "quante ne hanno pagate?" it is still about those.
  if (areOfThose(before)) return { plain: `${own.plain} fatture` };
  if (wasIssued && ofThose.test(said)) {
    const { time = latestOf(before.time), dueTime = before.dueTime } = own;
    return { plain: `${own.plain} fatture`, by: "issue", time, dueTime };
  }
  return { by: own.time ? own.by : "due" };
}

/** What was spoken of, in a word or two; with a rule, the case that it was asked for, unless something is to be done. */
function subjectOf({ topic, plain }: Pick<Reading, "topic" | "plain">, asks: Reading["asks"]): string {
  const subject = topic && !(topic === "deductible" && asks === "data") ? topicOf(topic).subject : undefined;
  // "La 39 e partita? Come la invio?"
  if (!topic && /\bxnumero\b/.test(plain)) return "fattura";
  return subject ?? plain.split(" ").filter(isTopical).join(" ");
}

function bothDealings(one: string | undefined, other: string | undefined): boolean {
  return one !== undefined && isDealing(one) && other !== undefined && isDealing(other);
}

/** "E a febbraio?" after what a late payment costs is on the tax again, and so is what comes after a reminder. */
function isAside({ topic, before }: Reading, { time, plain }: Reading): boolean {
  const isOfMonth = topic === "late-tax" && time !== undefined && isOfMonths(time.period);
  return Boolean(before?.topic) && (isOfMonth || (topic?.endsWith("reminder") === true && saysDealing(plain)));
}

const awaited = new Set(["requests", "missing-documents"]);

/** "Sollecitali", "e se non me lo manda?" after the documents that the firm waits for */
function ofLateDocuments(own: Reading, { topic = "" }: Reading): string | undefined {
  const isReminding = ofReminder.test(own.plain) || ifNotHandedIn.test(own.plain);
  return awaited.has(topic) && isReminding && own.topic !== "reminders" ? "request-reminder" : undefined;
}

const ifNotHandedIn =
  /\bse (?:poi )?non (?:(?:me|ce) )?(?:l[aoie] )?(?:mand|invi|port|consegn|arriv|rispond|da\b|danno\b)/;

const sendsIt = /\bla (?:ri)?(?:mand|facc|invi|sped|trasm)\w+/;
const toBeSent = new Set(["unsent", "drafts", "rejected", "sdi-status", "sending-term"]);
const isLeftUndone =
  /\bse (?:poi )?non (?:la|le|l|lo) (?:ho )?(?:ri)?(?:mand|invi|sped|trasm|emett|facc|corregg)|\bse (?:\w+ )*(?:in ritardo$|tardi$|dopo$|aspett|ritard|lasci)|\b(?:rischi|mult[ae]|sanzion)/;
const byWhenSent =
  /^(?:e |ma )?entro (?:quando|(?:che|quale) \w+)$|\b(?:quando|giorn[oi]|tempo)\b.*\b(?:ri)?(?:mand|invi|sped|trasm|emess|emett)\w+$|\b(?:scadono|termine)\b/;
const vatOnThem =
  /^(?:(?:e|ma|di|cui|il) )*(?:totale (?:dell |d |di )?iva|quant[ao] (?:e |era )?(?:l |di |d )?iva(?: c e| c era| in tutto)?|(?:l )?iva (?:in tutto|totale|complessiva))$/;
const ofEachSide: Record<string, string> = { "to-post": "fatture da registrare", "vat-rates": "per aliquota" };
const onlySide =
  /^(?:(?:e|ma|invece|solo|tra|di|dei|da|per|quell[aei]|le|gli|sugli|sulle) )*(?:attive|passive|emesse|ricevute|vendit[ae]|acquist[oi]|client[ie]|fornitor[ie])$/;
/** "Quante mancano?" */
const whatIsLeft =
  /^(?:e |ma )?(?:quant[ei]|qual[ei]|(?:che )?cosa)(?: (?:ne|mi|ci))* (?:manca|mancano|resta|restano)$/;
const ifItHappens = /\bse (?:mi |ci )?(?:succede|capita)$|^(?:e |ma )?come(?: (?:faccio|si fa))?$/;

function isOfInvoices(topic = ""): boolean {
  return toBeSent.has(topic) || topic === "notes" || /^(?:fatture|sdi)\//.test(topic);
}

/** "Quale pago per prima?" and "quali sono pagate a meta?" are on what is open of those. */
function openOnes({ pick, isPartly, plain, overdue }: Reading, { topic }: Reading): string | undefined {
  // "Da quanto e in ritardo?" after the documents that are awaited
  if (topic && awaited.has(topic) && overdue && !/\b(?:pag|fattur|fornitor|f24|iva|soldi|client|vers)/.test(plain)) {
    return "requests";
  }
  // "E tra quelle emesse?" after those of suppliers that are to be posted
  if (topic === "to-post" && /\bquell[ei] (?:emess|ricevut|attiv|passiv|de)/.test(plain)) return topic;
  // "Diviso per cliente?"
  if (
    topic &&
    isDealing(topic) &&
    /^(?:e |ma )?(?:(?:sud)?divis\w+ )?per (?:ogni |singol\w )?(?:client|fornitor)\w+$/.test(plain)
  )
    return topic;
  // "Chi no?", "e quelle no?" after those that are paid
  if (/^(?:e |ma )?(?:qual[ei]|quell[ei]|chi|quant[ei]) (?:invece )?no$/.test(plain)) {
    return topic === "collected" ? "to-collect" : topic === "paid" ? "to-pay" : undefined;
  }
  // "L'ultima volta quando?" after what is open is when it was paid last.
  if (/\bultima volta\b/.test(plain) && isOpen(topic)) return topic === "to-collect" ? "collected" : "paid";
  // "Cosa mi deve arrivare?" after the documents that were asked for
  if (awaited.has(topic ?? "") && /\barriva/.test(plain) && !/\b(?:soldi|bonific|pag)/.test(plain)) return "requests";
  if (!(pick === "urgent" || isPartly) || !topic) return undefined;
  if (isDealing(topic)) return isOpen(topic) ? topic : dealingAfter(topic, `aperte ${plain}`);
  return awaited.has(topic) ? "requests" : undefined;
}

/** Of a question that says one itself. */
function newTopic(own: Reading, before: Reading, whole: Reading, isReferring: boolean): string | undefined {
  const reminder = [whole.topic, own.topic].find((one) => one?.endsWith("reminder"));
  if (reminder && ofReminder.test(own.plain)) return reminder;
  // "Come glielo scrivo senza essere scortese?" after who hasn't paid
  const isOwed = isOpen(before.topic) || before.topic === "collected";
  if (!own.topic && isDealing(whole.topic ?? "sales") && ofReminder.test(own.plain) && isOwed) return "reminder";
  // "E il codice destinatario?" after the own VAT number
  if (before.topic === "profile" && whole.topic === "profile") return "profile";
  // "Gli devo ancora qualcosa?" may be anybody's money.
  const isAnybodys = own.topic === "due" || own.topic === "open-items";
  if (isAnybodys && bothDealings(own.topic, before.topic)) return dealingAfter(before.topic as Dealing, own.plain);
  // "Separati?", "e ad oggi?": what says nothing of money leaves it as it was.
  const isOfMoney = own.guesses[0]?.topic === "dealings";
  if (!own.topic && !isOfMoney && bothDealings(whole.topic, before.topic))
    return dealingAfter(before.topic as Dealing, own.plain);
  if (isReferring || whole.topic !== before.topic || own.topic === "beyond") return surer(own, whole);
  // "E uscito?" after what came in
  return (
    own.topic ??
    (bothDealings(whole.topic, before.topic) ? dealingAfter(before.topic as Dealing, own.plain) : whole.topic)
  );
}

/** What falls due with somebody are his invoices. */
function dueWith(parties: Reading["parties"], topic: string): string {
  if (parties.length === 0) return topic;
  return parties.every(({ kind }) => kind === "fornitore") ? "to-pay" : "to-collect";
}

/** Of a question that says none itself. */
function topicAfter(own: Reading, previous: Reading, whole: Reading): string | undefined {
  if (previous.topic === "profile" && own.parties.length > 0) return "party-data";
  if (ofRest.test(own.plain) && !isOpen(previous.topic)) return "result";
  const { topic: spokenOf, pick, plain } = isAside(previous, own) ? previous.before! : previous;
  // Who buys and sells most is told by the same invoices.
  const isOfMoney = saysDealing(own.plain) || whichInvoices.test(own.plain);
  const isOfParty = spokenOf === "payment-days" || spokenOf === "party";
  // "Cosa aveva comprato?"
  if (isOfParty && /\b(?:comprat|acquistat)/.test(own.plain)) {
    return dueWith(previous.parties, "to-collect") === "to-pay" ? "purchases" : "sales";
  }
  const topic =
    isOfParty && isOfMoney
      ? dueWith(previous.parties, "to-collect")
      : spokenOf === "ranking" && saysDealing(own.plain)
        ? dealingOf(plain)
        : spokenOf;
  if (saysNothingElse(own.plain) && (!topic || !isDealing(topic))) return topic;
  // "L'ultima e arrivata?" after those that are still to be sent
  if (topic === "unsent" && /\b(?:arrivat|consegnat|ricevut)/.test(own.plain)) return "sdi-status";
  // "Entro quando?" after what is owed is when that falls due.
  if (isOpen(topic) && ofWhen.test(own.plain) && !/\b(?:mand|invi|sped|emett|emess)/.test(own.plain)) return topic;
  // "Ne ho da mandare?" after what was invoiced
  if (topic && isDealing(topic) && toBeSent.has(own.topic ?? "")) return own.topic;
  if (topic === "sales" && /\b(?:arrivat|consegnat|ricevut)[ae]\b/.test(own.plain)) return "sdi-status";
  // "E con i fornitori?" after taxes, "quanto ho incassato?" after the limit of the flat rate
  if (topic && !isDealing(topic)) {
    if ((ofTaxes.has(topic) || topic === "company") && ofSide.test(own.plain)) return dealingAfter("due", own.plain);
    // "E stata pagata?" after where it is found, "e le altre sono pagate?" after one that has arrived
    const isMoney =
      isDealing(own.topic ?? "") &&
      saysDealing(own.plain) &&
      (!topicOf(topic).answer ||
        /\b(?:ho|abbiamo|altr[ei]|quanto(?!.*\bquell)|(?:mi|ci) (?:pag|dann|dev)\w+|da (?:incass|pag)\w+|non paga(?:no)?)\b/.test(
          own.plain,
        ));
    if (isMoney && !ofTaxes.has(topic) && !pronoun.test(own.plain)) return own.topic;
  }
  const isOther =
    whole.topic !== undefined &&
    whole.topic !== "beyond" &&
    !isDealing(whole.topic) &&
    !ofBoth.test(own.plain) &&
    // "E l'osteria com'e messa?"
    !(own.companies.length > 0 && ofStanding.test(own.plain)) &&
    (own.asks !== "data" || whole.guesses[0]!.confidence > 0.7);
  // After "la 33 e pagata?" whoever asks "chi non ha pagato?" has a topic of his own.
  const isOnInvoice = previous.documents.length > 0 && !isDealing(own.topic ?? "") && !hasOwnTopic(own);
  if (topic === undefined && own.topic && own.topic !== "beyond" && !isOnInvoice) return own.topic;
  // "Come la mando?" is on the invoice that was shown, whatever was asked of it.
  const isToSend = previous.shown !== undefined && own.asks !== "data" && sendsIt.test(own.plain);
  if (isToSend && !toBeSent.has(topic ?? "")) return "unsent";
  if (topic === undefined || !isDealing(topic)) return isOther ? whole.topic : topic;
  // "E adesso cosa faccio?" after who is late
  if (topic === "to-collect" && whatNow.test(own.plain)) return "pec/Inviare un sollecito di pagamento";
  // "La paghiamo oggi, come la segno?"
  if (own.asks !== "data" && /\b(?:mand|invi|sped)\w*/.test(own.plain)) return own.topic ?? whole.topic;
  if (own.asks !== "data" && (!isOther || saysDealing(own.plain))) return "recording";
  if (isOther && whole.topic !== "ranking" && !ofBoth.test(own.plain)) return whole.topic;
  // "E quanto ha pagato?" after what a client of the firm has collected
  const isOfClient =
    previous.companies.length === 1 &&
    previous.parties.length === 0 &&
    /\bha (?:gia )?(?:pagat|versat|saldat)/.test(own.plain);
  return pick && !ofSide.test(own.plain)
    ? topic
    : dealingAfter(topic, isOfClient ? own.plain.replace(/\bha\b/, `${clientMark} ha`) : own.plain);
}

const whatNow =
  /\bse (?:poi )?non (?:mi |ci )?(?:paga|pagano|salda)\b|\b(?:cosa|che) (?:faccio|facciamo|si fa|(?:devo|posso|dobbiamo|possiamo) fare)\b/;

/** What is told by both counts more than what is said alone; invoices are spoken of in any question. */
function surer(one: Reading, other: Reading): string | undefined {
  const [first = 0, second = 0] = [one, other].map(({ guesses }) => guesses[0]?.confidence);
  if (one.topic === "beyond") return other.topic ?? one.topic;
  if (other.topic === "beyond") return one.topic ?? other.topic;
  // "E la ritenuta me la tolgono?" names what it is about.
  const isNamed = one.topic !== undefined && namesBefore.test(one.plain);
  if (!isNamed && pronoun.test(plainText(one.text)) && other.topic && !isDealing(other.topic)) return other.topic;
  return one.topic && (!other.topic || isDealing(other.topic) || first >= second) ? one.topic : other.topic;
}

const namesBefore =
  /\b(?:il|lo|la|l|i|gli|le) (?:(?:loro|mi[ao]|su[ao]) )?\w{3,} (?:(?:dove|come|quando|non|me|te|ce|se|gli) )*(?:lo|la|l|li|le) \w/;

function namesSomething({ parties, companies, documents, accounts, unknown, besides }: Reading): boolean {
  const named = parties.length + companies.length + documents.length + accounts.length + unknown.length;
  return named > 0 || besides !== undefined;
}

/** "Quelli pagano in orario?" after who has to pay tomorrow */
const ofThem = /\b(?:quelli|questi|loro|pagano)\b/;

/**
 * "Quanto mi deve?", of whoever was the answer to "chi e il mio miglior cliente?", or was spoken of last; of all whom it
 * named, where several are meant.
 */
function withWhomItTold(last: Reading, areSeveral = false): Reading {
  const spokenOf = (one: Reading | undefined): Pick<Reading, "parties" | "companies"> => {
    if (!one) return { parties: [], companies: [] };
    const parties = one.parties.length > 0 ? one.parties : (one.told?.[areSeveral ? "named" : "parties"] ?? []);
    const told = one.told?.companies.length === 1 ? one.told.companies : [];
    const companies = one.companies.length > 0 ? one.companies : told;
    return parties.length + companies.length > 0 || one.clients ? { parties, companies } : spokenOf(one.before);
  };
  return { ...last, ...spokenOf(last) };
}

/** "In totale fa?" */
const ofSum =
  /^(?:e |quindi )?(?:(?:quanto )?(?:fa|fanno) )?(?:in totale|in tutto|il totale|totale)(?: (?:fa|fanno|quant\w))?$/;

/** Whether the same was asked of somebody else before, or of another time. */
function isOnAnother({ topic, parties: [party], time, before }: Reading): boolean {
  if (before?.topic !== topic) return false;
  const isOfOther = party !== undefined && before?.parties.length === 1 && before.parties[0] !== party;
  const [one, other] = [time?.period, before?.time?.period];
  const isOfOtherTime = one && other && !one.parts && !other.parts && (one.to < other.from || other.to < one.from);
  return isOfOther || isOfOtherTime === true;
}

/** "Quale dei due?" Both that were asked for, one after the other. */
function withOneBefore(last: Reading, said: string): Reading {
  const { before, time, parties, accounts, companies } = last;
  if (!before) return last;
  const isOfTimes = time && before.time && time.period.from !== before.time.period.from;
  const period = isOfTimes && joined([before.time!.period, time.period]);
  // "Insieme?" adds them up, "quale dei due?" holds them against each other.
  const isSum = ofSum.test(said) || /\b(?:insieme|in (?:tutto|totale)|ne(?:i|lle) due)\b/.test(said);
  // After who comes first and who comes next
  const inOrder =
    last.besides?.parties && last.told?.parties.length === 1
      ? [...last.besides.parties, ...last.told.parties]
      : undefined;
  return {
    ...last,
    parties: inOrder ?? [...new Set([...before.parties, ...parties])],
    besides: inOrder ? undefined : last.besides,
    accounts: [...new Set([...before.accounts, ...accounts])],
    companies: [...new Set([...before.companies, ...companies])],
    ...(period &&
      (isSum
        ? { time: { ...time, period }, dueTime: undefined }
        : (heldTogether(last) ?? {
            time: { ...time, period, comparedWith: before.time!.period },
            dueTime: undefined,
          }))),
    // What falls due in one time or the other is added up.
    ...(period && last.dueTime && before.dueTime && isOpen(last.topic)
      ? { dueTime: { ...last.dueTime, period: joined([before.dueTime.period, last.dueTime.period]) } }
      : {}),
  };
}

const ofOneOfThem =
  /^(?!.*\b(?:client|fornitor|fattur[ae]\b))(?:e |ma )*(?:(?:(?:in )?quale?|quando|dove)\b.*\b(?:piu|meno|meglio|peggio|migliore|peggiore)$|(?:il|la) (?:miglior|peggior)e$)/;

/** The times that the same was asked of, one after the other. */
function timesSpokenOf({ time, topic, before }: Reading): AskedPeriod[] {
  if (!time || time.period.parts) return [];
  return [...(before && before.topic === topic ? timesSpokenOf(before) : []), time.period];
}

const ofDifference =
  /^(?:e |ma )?(?:(?:la|che|qual e la) )?(?:differenza|variazione|scostamento)(?: (?:in )?(?:percentuale|euro))?$/;

/** Two times of the same length that were asked for one after the other, the later held against the earlier. */
function heldTogether({ before, time, topic }: Reading): Pick<Reading, "time" | "dueTime"> | undefined {
  if (!time) return undefined;
  const earlier = before?.topic === topic ? before?.time?.period : undefined;
  const two =
    time.period.parts?.length === 2 ? time.period.parts : [earlier, time.period].map((one) => one && asOne(one));
  const [one, other] = two;
  if (!one || !other || one.parts || other.parts || one.from === other.from) return undefined;
  if (monthsOf(one).length !== monthsOf(other).length) return undefined;
  const comparedWith = one.from < other.from ? one : other;
  return { time: { ...time, period: joined([one, other]), comparedWith }, dueTime: undefined };
}

/** All who were asked for one after the other. */
function besidesNamed(last: Reading): Reading["besides"] {
  const namedIn = ({ parties, told, before, topic }: Reading): Reading["parties"] => {
    const named = parties.length > 0 ? parties : (told?.named ?? []);
    return named.length === 0 ? [] : [...named, ...(before && before.topic === topic ? namedIn(before) : [])];
  };
  const parties = namedIn(last);
  return parties.length > 0 ? { parties } : undefined;
}

/** Without what narrowed it down. Beside those that are paid, the others are open. */
function widened(before: Reading, isOfHim: boolean, isGeneral: boolean): Reading {
  const { topic, by, time, shown } = before;
  const besides = shown ? { invoice: shown } : undefined;
  if (time && by === "issue" && !isGeneral && (topic === "collected" || topic === "paid")) {
    return { ...before, besides, topic: topic === "paid" ? "to-pay" : "to-collect" };
  }
  // After one that has arrived the others are anybody's.
  const isOnOne = topic !== undefined && !isDealing(topic) && !isOfHim;
  return {
    ...before,
    // "E gli altri documenti?" after the contract
    plain: awaited.has(topic ?? "") ? subjectOf(before, "data") : matterOf(before.plain),
    besides,
    // After what is late the rest isn't.
    isAhead: before.overdue && !shown ? true : undefined,
    parties: isOnOne ? [] : before.parties,
    unknown: [],
    overdue: undefined,
    pick: undefined,
    documents: [],
    time: !shown && ofSums.has(topic ?? "") ? time : undefined,
    dueTime: undefined,
    amount: undefined,
  };
}

/** What is told of all that arose or moved in a time. */
const ofSums = new Set(["result", "sales", "purchases", "collected", "paid"]);

/** "Quanto ho speso senza l'affitto?" says it all. */
const hasOwnSum = /\b(?:spes[oaie]|spend\w+|cost\w+|fatturat\w|incassat\w)\b/;

function isDealingOrResult(topic = ""): boolean {
  return topic === "result" || isDealing(topic);
}

/** "Quanto?", "quando?", "da chi?" after the last payment */
const ofThatAlone =
  /^(?:e |ma )?(?:(?:di )?quant[oi]?(?: (?:e|era|ho pagato|abbiamo pagato))?|quando(?: (?:e|era)(?: stato)?)?|(?:da|di|a) chi(?: (?:e|era))?)$/;

/** "E poi?" after the most urgent one */
const ofNext = /^(?:e )?(?:poi|dopo)\b/;

/** Whether what was paid is told of invoices of some time, not of money that came in then. */
function areOfThose({ topic, by, plain }: Reading): boolean {
  return (topic === "collected" || topic === "paid") && by === "issue" && /\b(?:fattur|bollett)/.test(plain);
}

/** "E Enel quando la devo pagare?" after what is to be paid this week */
const ofWhen = /\b(?:quando|da quant[oi])\b/;

/** "E la fattura di aprile?" after somebody's */
const ofOneInvoice = /^(?:e |ma )?la (?:fattura|bolletta) d\w+ \w+$/;

const standsSo = /\b(?:sono|siamo|stiamo) (?:gia |ancora |tutti )?(?:a posto|in regola|in pari|indietro|in ritardo)\b/;

function timeAfter(own: Reading, before: Reading, topic?: string): Pick<Reading, "time" | "dueTime" | "by"> {
  // "In media quanto faccio al mese?" is about more than the month before it.
  const isOfEach = own.each !== undefined && own.each !== "document";
  if (isOfEach && !own.time && before.time && (before.time.comparedWith || monthsOf(before.time.period).length < 2)) {
    return { by: before.by };
  }
  if (!own.time) {
    const { time, dueTime, by } = before;
    // An average is of more than the month that was spoken of.
    if (own.each === "average" && time && isOfMonths(time.period) && monthsOf(time.period).length === 1) return { by };
    // "Di questi cosa e gia scaduto?" is asked of today.
    if (own.overdue && by === "due" && dueTime && dueTime.period.to >= todayUtc()) return { by };
    // What is still open is so today.
    if (
      // "E gli F24 scaduti?" after the VAT of a month
      (own.overdue && topic === "f24" && topic !== before.topic) ||
      (isOpen(topic) && ofWhole.test(own.plain) && saysDealing(own.plain)) ||
      ofStanding.test(own.plain) ||
      /\bad? (?:oggi|ora|adesso)\b/.test(own.plain) ||
      (by === "due" && ofWhen.test(own.plain) && namesSomething(own)) ||
      (isOpen(topic) && !isOpen(before.topic) && !(areOfThose(before) && !/\bdev\w+/.test(own.plain)))
    )
      return { by };
    return topic === before.topic || !time?.comparedWith ? { time, dueTime, by } : { time: latestOf(time), by };
  }
  // "Quella di luglio quant'e?" is the one that was issued then.
  if (isOpen(before.topic) && /\bquell[ao] d/.test(own.plain))
    return { time: own.time, dueTime: own.dueTime, by: "issue" };
  // "E a settembre?" after "IVA di ottobre" is that of September.
  const isOf = /^d[ei]l*[aeo]?$/.test(own.time.preposition);
  // "Si versa a giugno?" asks for its day.
  const isOfDay = /^(?:e |ma )?(?:si |la )?(?:vers|pag|scad)\w+ (?:a|ad|in)\b/.test(own.plain);
  const preposition = (isOf || isOfDay ? undefined : wordBefore(before)) ?? own.time.preposition;
  return { time: { ...own.time, preposition }, dueTime: own.dueTime, by: before.by };
}

/** What falls due on a day falls due in its month: "l'IVA di lunedi? E il mese prossimo?" */
function wordBefore({ time }: Reading): string | undefined {
  return time?.period.from === time?.period.to ? time && "a" : time?.preposition;
}

/** "Quindi quanto mi resta?" after what came in. */
const ofRest = /\b(?:mi|ci) (?:e |sono )?(?:rest\w+|riman\w+|rimast\w|avanz\w+)\b/;
/** "E i fornitori?" */
const ofSide = /\b(?:client|fornitor)/;

function isOpen(topic: string | undefined): boolean {
  return ["to-collect", "to-pay", "open-items", "due"].includes(topic ?? "");
}
