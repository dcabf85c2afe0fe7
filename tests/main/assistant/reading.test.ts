/*
 * Puts Italian questions about a small business's books to `understand` and `namedBy` and compares
 * the outcome with what is expected: a query on the data, a section of the help texts, or a result
 * that admits which words weren't understood. Conversations go through `read`, which passes the
 * last question on with those before it and trims the result so that it can be compared as a
 * whole. Two sets of lookups stand in for the archive: `owner` asks about his own business, `firm`
 * about its clients. Single cases swap one lookup where what the archive holds decides the
 * reading. Today is set anew before each test, and the relative dates in the tables are counted
 * from it. A few cases call `countingArrears`, `latePayment` and `asQuestion` directly.
 */
import { beforeEach, describe, expect, test } from "vitest";
import type { AiContext } from "../../../main/services/assistant/context";
import { ever, type Query } from "../../../main/services/assistant/query";
import { countingArrears } from "../../../main/services/assistant/reading/arrears";
import type { Asked, Exchange } from "../../../main/services/assistant/reading/asked";
import { latePayment } from "../../../main/services/assistant/reading/due";
import { loadLanguage, notInData } from "../../../main/services/assistant/reading/language";
import type { Known } from "../../../main/services/assistant/reading/sentence";
import { namedBy, understand } from "../../../main/services/assistant/reading/understand";
import { asQuestion } from "../../../main/services/assistant/writer/labels";
import type { Company, Counterparty } from "../../../shared/contracts";
import { firmOn } from "../../support/firm";

// A vet and his advisers: neither the examples nor the words know them.

const party = (id: string, kind: Counterparty["kind"], denominazione: string) =>
  ({ id, kind, denominazione, companyId: "vet" }) as Counterparty;
/**
 * Expected queries name a party by its id, so an id can't change without the tables. The kind
 * decides on which side a party is looked for by place, and the one that is "entrambi" is asked
 * for as customer or as supplier, whichever the words say. Several names are also ordinary words
 * or hold one, such as a trade, a colour or a verb form, and rows below depend on that. The order
 * counts, too: lookups filter this list, so several matches come back in this order.
 */
const parties = [
  party("stable", "cliente", "Scuderia Valverde S.s."),
  party("kennel", "cliente", "Canile Comunale di Orvieto"),
  party("lab", "fornitore", "Laboratorio Analisi Zeta S.r.l."),
  party("surveyor", "cliente", "Landi Luca Geometra"),
  party("farrier", "fornitore", "Mascalcia Bruni"),
  party("inn", "cliente", "Locanda Belvedere"),
  party("riders", "cliente", "Reitstall Huber GmbH"),
  party("bakery", "cliente", "Forno Scalette"),
  party("rider", "cliente", "Ca' Rosso"),
  party("therapist", "cliente", "Conti Sara Logopedista"),
  party("chandler", "entrambi", "Cereria Corona"),
];
/**
 * The order is relied on: `owner` takes the first entry alone, and later cases compare with
 * `companies[0]` and `companies[1]`. With `ateco` a client can be found by his trade: "il
 * veterinario" is expected to give the first one and "il giardiniere" the second, though neither
 * name says so. The cast is needed because just the fields that matter here are filled in.
 */
const companies = [
  { id: "vet", ragioneSociale: "Ambulatorio Ferri", ateco: "75.00.00" },
  { id: "farm", ragioneSociale: "Agricola Montebello S.r.l.", ateco: "81.30.00" },
] as Company[];

/**
 * Keys are ids of parties and of companies alike. Each value is a list of places divided by
 * blanks, so "de estero" puts one customer both in Germany and abroad: "i tedeschi" and
 * "all'estero" both lead to him. Whoever has no entry lives nowhere as far as `livingIn` is
 * concerned. That a supplier, a customer and a client company share one town lets the side named
 * in the question decide between them.
 */
const residents: Record<string, string> = {
  ...{ riders: "de estero", bakery: "todi", lab: "todi", kennel: "pubblico", farm: "todi" },
};

/**
 * Whoever asks has one company, so "clienti" are those who buy from him. The functions answer what
 * the reading needs to know of the archive, and they compare with words in small letters.
 * `hasNothing` is the one that can turn a reading down: it says yes for collections on "luce", and
 * so "e la luce?" after "quanto ho incassato a ottobre?" is expected to end in payments of October
 * instead of collections.
 */
const owner: Known = {
  companies: companies.slice(0, 1),
  advisers: ["silvia"],
  // The result is a list of lists, here with one group that holds everybody. Cases that need other
  // people replace this function and have to keep the nesting.
  partiesOf: () => [parties],
  // The side matters: "mascalcia" is known as something bought, "vaccini" as something sold. One
  // word can therefore be a thing and part of a name: "quanto ho speso di mascalcia?" has to
  // become a matter, while "quanto devo a mascalcia?" has to become the supplier with that word in
  // his name.
  isTraded: (word, cycle) => word === (cycle === "passiva" ? "mascalcia" : "vaccini"),
  // Whoever is known here is paid wages, which changes what "prende" means: "quanto prende" of a
  // worker asks for the average of payments by month, while "quanto prende l'avvocato?" asks for
  // purchases.
  isWorker: (word) => word === "ornella" || word === "ivo",
  // One town that lies close to "basta" in its letters. Because it is known as a place, "quanto
  // vendo a bastia?" must not be corrected into that word and answered with a figure.
  isPlace: (word) => word === "bastia",
  // "azienda" looks among the companies, and anything else, also no side at all, among the
  // parties. Todi shows all the ways: "clienti di Todi" gives the bakery to `owner` and the farm
  // to `firm`, "fornitori di Todi" gives the lab, and "e di Todi?" without a side gives the lab
  // and the bakery, in the order of `parties`.
  livingIn: (place, whom) =>
    (whom === "azienda" ? companies : parties).filter((one) => {
      // Companies have no `kind`, so they pass whatever side is asked for; without this test they
      // would be compared with "azienda" and none would be left. For a party the kind has to be
      // the very side that was asked for, so one who is "entrambi" is found just when no side is
      // given.
      const isOfSide = !("kind" in one) || !whom || one.kind === whom;
      return isOfSide && residents[one.id]?.split(" ").includes(place);
    }),
  // The same invoice is found by its number, which comes as text, and by its amount, which comes
  // as a number. The comparison is strict, so "12" and 610 match but 12 and "610" don't. Hence
  // "belvedere ha pagato la 12?" and "la fattura da 610 è pagata?" both end at "vet-12". Any other
  // name gives an empty list, which leaves the question without a document.
  documentsCalled: (name) => (name === "12" || name === 610 ? ["vet-12"] : []),
  // Nobody buys power from a vet.
  hasNothing: ({ rows: [rows], only }) => rows === "collections" && only?.matter?.includes("luce") === true,
};
/**
 * Takes over the lookups of `owner` and differs in three things: it has both companies, it has no
 * advisers, and it knows the titles of papers it has asked for. Those titles decide between two
 * readings of "la ricevuta INPS l'ha mandata?": it must become a request with the matter "ricevuta
 * inps", and no question about the tax of that name.
 */
const firm: Known = { ...owner, companies, advisers: [], papers: ["Ricevuta INPS di agosto", "Fatture di giugno"] };

// Runs before each test, so a case that sets another day for itself needn't set it back. The day
// is a Friday: "lunedì" is therefore the 23rd, "questa settimana" the 16th to the 22nd, and "il
// mese prossimo" December. Moving it would shift most of the expected periods, and would turn some
// months that are over into months to come.
beforeEach(() => {
  firmOn("2026-11-20");
});

/** The last question of a conversation, as it is read. */
async function read(questions: string[], known = owner, named?: Exchange["named"]): Promise<Asked[]> {
  // All questions but the last become the conversation, and each of them gets the same `named`, as
  // if each answer had told the same people, documents and dates. A case in which the answers
  // differ from one another can't use `read` and builds its exchanges itself. With one question
  // the list is empty.
  const earlier = questions.slice(0, -1).map((question) => ({ question, named }));
  // The last question is the one that is read, so the list must not be empty. Both the language
  // and the sections that results point to come from the real resources, looked up from the
  // working directory: a change in those texts can alter an expectation here without any change in
  // the code.
  const asked = understand(questions.at(-1)!, earlier, known, await loadLanguage({ resourcesDir: "resources" }));
  // Which text may be meant where there is nothing is no part of the query.
  return asked.map((one) =>
    one.is === "query" ? { is: "query", query: one.query, ...(one.untold && { untold: one.untold }) } : one,
  );
}

/**
 * Builds the list of periods that a query's time holds. With one argument the period is a single
 * day, so `during("2026-11-23")` is that Monday from beginning to end. It gives a list even for
 * one period because a query may ask for several; where a comparison needs a single one, cases
 * take the first with `[0]`.
 */
const during = (from: string, to = from) => [{ from, to }];
/**
 * With "own" an entry is counted on its own date, the way turnover, spending and collections are
 * asked for. `as const` keeps the type at the word "own" instead of any text. As the running month
 * it goes to the 30th, although today is the 20th.
 */
const november = { by: "own" as const, periods: during("2026-11-01", "2026-11-30") };
/**
 * The same month is asked for in different ways, and cases change just the `by`: "own" for what
 * was billed or paid in it, "due" in "ho pagato tutti a ottobre?", and "taxPeriod" in the wages of
 * October. Where two months are asked for together the later one comes first in the list, and the
 * comparison depends on that order.
 */
const october = { by: "own" as const, periods: during("2026-10-01", "2026-10-31") };
/**
 * October of the year before last month's. It is meant when the conversation was about 2025: after
 * "quanto ho speso di affitto nel 2025?" the month in "ottobre l'ho già pagato?" is one of that
 * year, whereas the same words after a question without a year mean October 2026.
 */
const octoberBefore = { by: "own" as const, periods: during("2025-10-01", "2025-10-31") };
/**
 * Used where one entry is picked by date and not by size. "La prossima" asks for the next one that
 * falls due; one further on is written as `after: 1` beside it, as in "quando scade?" followed by
 * "e quella dopo?".
 */
const next = { which: "next", of: "date" } as const;
/**
 * Counterpart of `next` for what has already happened: "la scuderia ha pagato l'ultimo parto?" or
 * "da quanto non compra?". Together with `after: 1` it is the one before the last, and with a
 * `count` it is several, such as the last three collections.
 */
const last = { which: "last", of: "date" } as const;
/**
 * "L'IVA di settembre" is the tax that arose in September, whenever it is paid. This has to hold
 * against other hints in the sentence: "L'IVA di settembre l'ho versata a ottobre?" keeps
 * September as the period of the tax, and "quanta iva devo pagare per settembre?" is no question
 * about payments due in that month.
 */
const taxOfSeptember = { by: "taxPeriod" as const, periods: during("2026-09-01", "2026-09-30") };
/**
 * March that is over, as the tense says: "quanto dovevo versare a marzo?" asks what was due in
 * 2026. The contribution of March that "è stata pagata" belongs there, too.
 */
const dueInMarch = { by: "due" as const, periods: during("2026-03-01", "2026-03-31") };
/**
 * March that is still to come. Seen from 20 November 2026, "cosa c'è a marzo?" and "quanto mi deve
 * entrare a marzo?" can't mean the one that is over, so the year is 2027. Together with
 * `dueInMarch` this shows that the tense and not the month decides the year.
 */
const dueInMarchToCome = { by: "due" as const, periods: during("2027-03-01", "2027-03-31") };
/**
 * The Monday after today, as a period of one day. It is counted by due date because "cosa mi parte
 * lunedì?" asks what has to be paid then.
 */
const onMonday = { by: "due" as const, periods: during("2026-11-23") };
/**
 * What a question such as "la luce costa di più?" is read as when it says no time: the whole of
 * 2026 against the whole of 2025. `isGuess` marks that the year to compare with was assumed. It is
 * part of the comparison, so a reading that finds the right years but loses the mark fails.
 */
const grownThisYear: Pick<Query, "time" | "against"> = {
  time: { by: "own", periods: during("2026-01-01", "2026-12-31") },
  against: { time: { from: "2025-01-01", to: "2025-12-31" }, isGuess: true },
};
/**
 * The shape is that of `against`, with one period and no `by`. When the words themselves say
 * "dell'anno scorso" this takes the place of the guessed comparison, and the mark for a guess is
 * gone. Where last year is the time of a query, cases take `lastYear.time` out of it and put it
 * into a list of periods.
 */
const lastYear = { time: { from: "2025-01-01", to: "2025-12-31" } };
/**
 * What has to be paid when nobody says to whom: bills as well as taxes. "Quanto devo in tutto?"
 * takes these rows, while "cosa devo ai fornitori?" stays with purchases. The order is part of the
 * comparison.
 */
const due: Query["rows"] = ["purchases", "taxes"];
/**
 * Money that customers still owe. The state makes the difference: "quanto mi devono i clienti?"
 * needs it, "quanto ho fatturato?" must not have it. Cases spread this and change single parts,
 * and as the later key wins, `{ ...owed, state: "late" }` asks for what is overdue and `{ ...owed,
 * ask: "when" }` for the day it is expected.
 */
const owed: Query = { rows: ["sales"], state: "open", ask: "amount" };
/**
 * The other direction of `owed`, for suppliers alone. Who owes whom has to come from the verb and
 * its pronouns, not from the kind of the party: "quanto devo al canile?" gives these rows for a
 * customer, and "e lui a me?" after a supplier gives `owed` for that same supplier.
 */
const owing: Query = { rows: ["purchases"], state: "open", ask: "amount" };
/**
 * Invoices to customers whatever their state, so it stands for turnover. Whether somebody has paid
 * is asked of these rows with the state "paid", since the answer lies in his invoice. What came in
 * is something else and is asked of `received`.
 */
const sold: Query = { rows: ["sales"], ask: "amount" };
/**
 * Bills received, whether they are paid or not. "Quanto ho pagato ai fornitori a ottobre?" is no
 * such question: it takes the rows "payments", because there the money that left in October counts
 * and not the bills of that month.
 */
const spent: Query = { rows: ["purchases"], ask: "amount" };
/**
 * Wages are looked for among payments, by the name of the worker as a matter, not among bills by a
 * party. Questions about the usual pay add an average by month; those that say a time or ask what
 * was given keep the sum.
 */
const wages: Query = { rows: ["payments"], state: "paid", ask: "amount", only: { matter: ["ornella"] } };
/**
 * Money that has come in, counted when it came. Beside the amount these rows carry the days that
 * somebody took to pay and what was withheld, so "chi paga sempre tardi?" asks them with the value
 * "days" and "quanto mi ha trattenuto il canile?" with "withheld".
 */
const received: Query = { rows: ["collections"], ask: "amount" };
/**
 * Basis for other taxes as well. A spread replaces `only` as a whole, so `{ ...vat, only: { kind:
 * ["ritenute"] } }` keeps nothing of "iva". Where a case needs to be rid of it altogether it sets
 * `only: undefined`, which `toEqual` treats like a missing key. A narrower question repeats the
 * kind, as the advance does with `{ kind: ["iva"], matter: ["acconto"] }`.
 */
const vat: Query = { rows: ["taxes"], ask: "amount", only: { kind: ["iva"] } };
/**
 * For an invoice of which nobody knows yet whether it was sold or bought. "La fattura da 610 è
 * pagata?" has to look on both sides, while "belvedere ha pagato la 12?" names who pays and so
 * leaves sales alone.
 */
const both: Query["rows"] = ["sales", "purchases"];
/**
 * No list but a matcher in its place: any rows that contain "sales" will do. It serves questions
 * about invoice 12 such as "di che cliente è?", where the sales side has to be among the rows and
 * whatever else is looked at makes no difference.
 */
const sold12: Query["rows"] = expect.arrayContaining(["sales"]);
/**
 * Asks why a figure is what it is. The amounts that were said go along so that the answer can
 * explain the gap: "solo 500 euro e non 610" gives `[500, 610]`, "non era di 610?" gives `[610]`,
 * and "perché così poco?" names none and leaves the list empty.
 */
const whyLess: Query = { rows: both, ask: "why", amounts: [] };
/**
 * Ranks by amount, and makes sense together with a `per` that says what is ranked. With `after` it
 * skips places from the top: "il secondo" is `after: 1`.
 */
const most = { which: "most", of: "amount" } as const;
/**
 * Same ranking from the other end. It also stands for "nothing at all": "c'è un mese in cui non ho
 * fatturato?" is answered by the month with the least.
 */
const least = { which: "least", of: "amount" } as const;
/**
 * What is left to do for a client's closure, without any time. It is the same before and after
 * "cosa gli manca?": after a question about the closure these words must not go over to missing
 * documents, which is what "cosa manca a Montebello?" means by itself.
 */
const closureOfFarm: Query = {
  rows: ["work"],
  state: "open",
  ask: "amount",
  only: { company: ["farm"], kind: ["closure"] },
};
/**
 * All three kinds of rows with something to be settled, though without a state, which the case
 * adds. "Quindi non c'è niente di scaduto?" after a question about VAT takes these rows and leaves
 * VAT behind, because "niente" covers both directions.
 */
const allOwed: Query = { rows: ["sales", "purchases", "taxes"], ask: "amount" };
/**
 * Names and ids are matched by position, so both lists have to be changed together. Each value is
 * a whole `only`, which can be used as it is or be spread into a larger one, as in `{ ...ofLab,
 * kind: ["ritenute"] }`.
 */
const [ofStable, ofKennel, ofLab, ofFarrier, ofSurveyor] = ["stable", "kennel", "lab", "farrier", "surveyor"].map(
  (id) => ({ party: [id] }),
);
/**
 * "Affitto" stands for a family of words, since a bill may call it otherwise. The list has to be
 * equal in content and order to what the reading gives, so a word added to the family in the
 * resources has to be added here in the same place.
 */
const rent = [
  ...["affitto", "canone", "canone di affitto", "canone d affitto", "affitti"],
  ...["locazione", "canone di locazione", "pigione"],
];
/**
 * The family of words for hiring something. In the cases it follows "noleggio ecografo", the thing
 * with its own name, which comes first both for "il noleggio dell'ecografo" and for "l'ecografo a
 * noleggio": the order in which it is said makes no difference.
 */
const hire = ["noleggio", "noleggi", "nolo", "leasing"];
/**
 * The one document that `documentsCalled` knows. In conversations it also turns up without its
 * number being said, namely when the answer before it named "vet-12" and the next question asks
 * for one invoice, such as "scadenza?" or "è da pagare?".
 */
const of12 = { document: ["vet-12"] };

// Nothing comes before these questions, so what the words leave open must come from defaults. A
// worked example is "il canile ha pagato negli ultimi tre mesi?": three months back from 20
// November begin on 21 August, and both ends count. Since that question names a time, it is asked
// of collections with "own", while "il canile ha pagato?" without one is asked of sales that are
// paid.
describe("a question by itself", () => {
  test.each<[string, Query]>([
    ["qual è stato il mese migliore di sempre?", { ...sold, per: "month", first: most, time: ever }],
    [
      "il canile ha pagato negli ultimi tre mesi?",
      {
        ...{ rows: ["collections"], ask: "whether", only: ofKennel! },
        time: { by: "own", periods: during("2026-08-21", "2026-11-20") },
      },
    ],
    // Who pays whom.
    ["quanto mi devono i clienti?", owed],
    ["quanto prendo se pagano tutti?", owed],
    [
      "se adesso mi pagano tutti e io pago i fornitori quanto mi resta?",
      { ...owed, rows: ["money", "sales", "purchases"] },
    ],
    ["se pago tutto quello che è scaduto quanto mi resta?", { ...owed, rows: ["money", ...due], state: "late" }],
    ["quanto mi resta da incassare se Valverde paga?", { ...owed, only: { without: ["stable"] } }],
    ["il canile ha pagato almeno un pezzo?", { ...sold, state: "inPart", ask: "whether", only: ofKennel }],
    ["alla fine quanto m'è rimasto a ottobre?", { rows: ["result"], ask: "amount", time: october }],
    // In the middle of Italy verbs are shorter.
    ["domani vado al canile a magnà, quanto gli devo chiede?", { ...owed, only: ofKennel }],
    ["quanto devo paga al laboratorio?", { ...owing, only: ofLab }],
    ["la fattura del canile è a posto", { ...sold, ask: "overview", only: ofKennel }],
    // Whoever is in a hurry shortens his words, calls money otherwise, and tells where he is.
    ["ft canile scad", { ...owed, ask: "when", only: ofKennel }],
    ["da pag forn", owing],
    ["tot forn scad", { ...owing, state: "late" }],
    ["sono in macchina dimmi quanti schei devo prendere", owed],
    ["ma Valverde mi sta prendendo in giro? quanto mi deve?", { ...owed, only: ofStable }],
    ["ricevuto il bonifico del canile?", { ...sold, state: "paid", ask: "whether", only: ofKennel }],
    ["che pagamenti ho fatto a ottobre?", { rows: ["payments"], ask: "amount", time: october }],
    ["incassi di luglio?", { ...received, time: { by: "own", periods: during("2026-07-01", "2026-07-31") } }],
    ["i clienti che spendono meno", { ...sold, per: "party", first: least }],
    // What is owed, or was last sold, may be named.
    ["quanto devo ancora al laboratorio per la biopsia?", { ...owing, only: { ...ofLab, matter: ["biopsia"] } }],
    ["la scuderia ha pagato l'ultimo parto?", { ...sold, state: "paid", ask: "whether", first: last, only: ofStable }],
    // The number of an invoice, and no telephone's.
    ["non trovo la fattura del geometra, che numero ha?", { ...sold, ask: ["number"], only: ofSurveyor }],
    ["n ultima ft", { ...sold, ask: ["number"], first: last }],
    ["il laboratorio analisizeta quanto gli devo?", { ...owing, only: ofLab }],
    ["chi nn mi a ancora pagato", { ...owed, per: "party" }],
    ["how much does Valverde owe me?", { ...owed, only: ofStable }],
    // Which one it is and how it stands are told by all that he has got.
    ["a che punto è la fattura del canile?", { ...sold, ask: "overview", only: ofKennel }],
    ["che fine ha fatto la fattura del canile?", { ...sold, ask: "overview", only: ofKennel }],
    // Without a time what arises is that of this year, unless all of it is asked for.
    ["quanto ho speso di mangimi in tutto?", { ...spent, only: { matter: ["mangimi"] }, time: ever }],
    ["spendo di più di mangimi?", { ...spent, only: { matter: ["mangimi"] }, ...grownThisYear }],
    // What goes by a day to come is still to be paid.
    [
      "quanto se ne va entro fine mese?",
      { ...owing, rows: due, time: { by: "due", periods: during("", "2026-11-30") } },
    ],
    // What fell due before isn't ahead.
    [
      "cosa devo pagare da qui a fine mese?",
      { ...owing, rows: due, time: { by: "due", periods: during("2026-11-20", "2026-11-30") } },
    ],
    ["quanto devo al laboratorio?", { ...owing, only: ofLab }],
    // Customers are called by their town, their country and their trade, one's own company by its name.
    ["quanto mi devono i tedeschi?", { ...owed, only: { party: ["riders"] } }],
    ["quanto ho venduto all'estero?", { ...sold, only: { party: ["riders"] } }],
    ["i clienti di todi hanno pagato?", { ...sold, state: "paid", ask: "whether", only: { party: ["bakery"] } }],
    ["i panifici hanno pagato?", { ...sold, state: "paid", ask: "whether", only: { party: ["bakery"] } }],
    // "Fatto in cassa" is what the till took, "in cassa" what is in it.
    ["quanto ho fatto in cassa a ottobre?", { ...sold, time: october, only: { kind: ["receipt"] } }],
    ["quanto ho in cassa?", { rows: ["money"], ask: "amount", only: { kind: ["cash"] } }],
    // Whoever asks for what hasn't arrived wants none of those that have.
    ["quali fatture non sono state consegnate?", { ...sold, state: "unsent" }],
    ["quali fatture il cliente non ha ricevuto?", { ...sold, state: "unsent" }],
    // One's own company spends, as a customer does who is named.
    ["quanto ha speso l'ambulatorio?", { ...spent, only: { company: ["vet"] } }],
    [
      "perché abbiamo fatto una nota di credito a Valverde?",
      { ...sold, ask: ["purpose"], only: { ...ofStable, kind: ["creditNote"] } },
    ],
    // Whoever brings something sells it, and what others have bought was sold.
    ["chi ci fornisce i vaccini?", { ...spent, per: "party", only: { matter: ["vaccini"] } }],
    ["chi ha comprato i vaccini?", { ...sold, per: "party", only: { matter: ["vaccini"] } }],
    // An invoice is called by what it was for.
    ["la fattura per i vaccini è partita?", { ...sold, state: "sent", ask: "whether", only: { matter: ["vaccini"] } }],
    [
      "chi mi deve di più, la scuderia o il canile?",
      { ...owed, per: "party", first: most, only: { party: ["stable", "kennel"] } },
    ],
    ["quanto devo a Bruni?", { ...owing, only: ofFarrier }],
    ["chi è in debito con noi?", { ...owed, per: "party" }],
    // Who buys and sells is asked for on the side that the words name.
    ["quanto devo a Corona?", { ...owing, only: { party: ["chandler"] } }],
    ["quanto devo al canile?", { ...owing, only: ofKennel }],
    ["quanto mi deve Corona?", { ...owed, only: { party: ["chandler"] } }],
    // In a few words a trade is a name, too, and what is asked of him is what is open.
    ["geometra quanto", { ...owed, only: ofSurveyor }],
    ["quanto pago al laboratorio?", { ...owing, only: ofLab }],
    // Letters that have changed places, also in names, in greetings and in words that are known by their beginning.
    ["buogniorno, quanti soldi sono entarti a ottobre?", { ...received, time: october }],
    ["quanto mi deve la scuderia valvedre?", { ...owed, only: ofStable }],
    ["quanto devo in tutto di arretrato?", { rows: ["purchases", "taxes"], state: "late", ask: "amount" }],
    [
      "quanto pago di inps per i dipendenti?",
      {
        rows: ["taxes"],
        state: "open",
        ask: "amount",
        only: { kind: ["inps"], matter: expect.arrayContaining(["dipendenti"]) },
      },
    ],
    // Whoever names nobody may have forgotten a tax as well as a bill.
    ["mi sono dimenticato qualche pagamento?", { rows: ["purchases", "taxes"], state: "late", ask: "whether" }],
    ["ho pagato tutto?", { rows: ["purchases", "taxes"], state: "paid", ask: "whether" }],
    // Some names look like verbs, and an invoice may be called by its amount.
    ["belvedere ha pagato la 12?", { ...sold, state: "paid", ask: "whether", only: { party: ["inn"], ...of12 } }],
    ["la fattura da 610 è pagata?", { ...sold, rows: both, state: "paid", ask: "whether", only: of12 }],
    // One settles with people; who is called about money is late.
    ["quanto manca per chiudere con Zeta?", { ...owing, only: ofLab }],
    ["quanto mi manca per pagare il laboratorio?", { ...owing, only: ofLab }],
    ["quanti soldi ho visto da Valverde?", { ...received, only: ofStable }],
    ["chi non ha ancora chiuso il conto?", { ...owed, per: "party" }],
    ["ho clienti che mi devono più di 5000 euro?", { ...owed, per: "party", atLeast: { amount: 5000 } }],
    ["chi devo chiamare stamattina?", { ...owed, state: "late", per: "party" }],
    ["quanto mi dovrebbe arrivare?", owed],
    ["l'affitto è partito?", { ...spent, state: "paid", ask: "whether", only: { matter: rent } }],
    // Whether an invoice has arrived stands in the data, whoever complains.
    ["Valverde giura che non ha visto nessuna fattura", { ...sold, state: "sent", ask: "whether", only: ofStable }],
    [
      "una lettera del fisco per l'iva di settembre, ma non l'avevo versata?",
      { ...vat, state: "paid", ask: "whether", time: taxOfSeptember },
    ],
    ["Valverde dice di non aver ricevuto la fattura", { ...sold, state: "sent", ask: "whether", only: ofStable }],
    [
      "la scuderia si lamenta che non ha ricevuto la fattura",
      { ...sold, state: "sent", ask: "whether", only: ofStable },
    ],
    [
      "mi è arrivata una lettera dell'agenzia sull'iva di settembre, risulta pagata?",
      { ...vat, state: "paid", ask: "whether", time: taxOfSeptember },
    ],
    ["il laboratorio ci ha mandato la fattura?", { ...spent, ask: "whether", only: ofLab }],
    ["Valverde mi sta pagando?", { ...sold, state: "inTime", ask: "whether", only: ofStable }],
    ["di chi è la bozza?", { ...sold, state: "draft", ask: ["party"] }],
    ["qual è il nostro iban?", { rows: ["companies"], ask: ["iban"] }],
    [
      "quante ritenute mi hanno tolto?",
      { ...received, ask: "number", value: "withheld", only: { kind: ["ritenute"] } },
    ],
    ["di quanto faccio il bonifico a Zeta?", { ...owing, only: ofLab }],
    ["il conto del laboratorio l'ho pagato?", { ...spent, state: "paid", ask: "whether", only: ofLab }],
    ["quanto devo tirar fuori?", { ...owing, rows: ["purchases", "taxes"] }],
    ["chi mi ha fatto lavorare di più?", { ...sold, per: "party", first: most }],
    ["la scuderia non mi aveva già dato qualcosa?", { ...sold, state: "inPart", ask: "whether", only: ofStable }],
    ["chi aspettiamo da più tempo?", { ...owed, state: "late", per: "party", first: { which: "most", of: "days" } }],
    ["peggior pagatore", { ...received, value: "days", per: "party", first: { which: "most", of: "days" } }],
    ["è arrivato qualcosa dal canile?", { ...received, ask: "whether", only: ofKennel }],
    ["chi paga sempre tardi?", { ...received, value: "days", per: "party", first: { which: "most", of: "days" } }],
    // An F24 that is to come is the one to be paid then.
    [
      "che F24 ho da preparare x gennaio?",
      {
        ...{ rows: ["taxes"], ask: "amount", only: { kind: ["f24"] } },
        time: { by: "due", periods: during("2027-01-01", "2027-01-31") },
      },
    ],
    [
      "quanto devo ai fornitori tra scaduti e novembre?",
      { ...owing, time: { by: "due", periods: during("", "2026-11-30") } },
    ],
    // A month beside the VAT is its own, whatever is asked of it.
    ["settembre, l'iva quando scade?", { ...vat, state: "open", ask: "when", time: taxOfSeptember }],
    ["l'F24 dell'iva di settembre l'ho pagato?", { ...vat, state: "paid", ask: "whether", time: taxOfSeptember }],
    [
      "quando pago l'iva di dicembre?",
      {
        ...{ ...vat, state: "open", ask: "when" },
        time: { by: "taxPeriod", periods: during("2026-12-01", "2026-12-31") },
      },
    ],
    [
      "l'f24 di novembre quanto viene?",
      {
        ...{ rows: ["taxes"], ask: "amount", only: { kind: ["f24"] } },
        time: { by: "due", periods: during("2026-11-01", "2026-11-30") },
      },
    ],
    [
      "quanta iva devo versare questo mese?",
      { ...vat, state: "open", time: { by: "due", periods: during("2026-11-01", "2026-11-30") } },
    ],
    ["c'è un mese in cui non ho fatturato?", { ...sold, per: "month", first: least }],
    [
      "quanto devo versare di acconto iva a dicembre?",
      {
        ...{ ...vat, state: "open", only: { matter: ["acconto"], kind: ["iva"] } },
        time: { by: "due", periods: during("2026-12-01", "2026-12-31") },
      },
    ],
    [
      "quando ho fatturato di più, ad agosto o a settembre?",
      {
        ...{ ...sold, per: "month", first: most },
        time: { by: "own", periods: [...during("2026-09-01", "2026-09-30"), ...during("2026-08-01", "2026-08-31")] },
      },
    ],
    [
      "meglio ottobre o settembre?",
      { ...sold, time: october, against: { time: { from: "2026-09-01", to: "2026-09-30" } } },
    ],
    // A month that is paid is its invoice.
    ["il canile ottobre me l'ha pagato?", { ...sold, state: "paid", ask: "whether", only: ofKennel, time: october }],
    // Whoever names a time asks for what there was.
    ["le fatture di ottobre", { ...sold, only: { kind: ["invoice"] }, time: october }],
    [
      "quante fatture sono arrivate a ottobre?",
      { ...spent, ask: "number", only: { kind: ["invoice"] }, time: october },
    ],
    ["che fatture abbiamo ricevuto a ottobre?", { ...spent, only: { kind: ["invoice"] }, time: october }],
    ["quanto ho incassato a ottobre senza gli scontrini?", { ...received, only: { kind: ["invoice"] }, time: october }],
    // How one asks, and why.
    ["Buonasera, mi può dire per cortesia quanto devo a Bruni? Mi serve per la banca", { ...owing, only: ofFarrier }],
    ["sono in macchina, quanto mi deve la scuderia?", { ...owed, only: ofStable }],
    ["domani vedo il titolare, il canile mi deve qualcosa?", { ...owed, ask: "whether", only: ofKennel }],
    ["devo chiudere ottobre. quanto abbiamo speso?", { ...spent, time: october }],
    // Who wants to know it, and for what; no word of that chooses the subject, or has to be known.
    ["la banca chiede se il canile ha pagato", { ...sold, state: "paid", ask: "whether", only: ofKennel }],
    ["il canile vuole sapere quanto ci deve", { ...owed, only: ofKennel }],
    ["tra mezz'ora sono in banca, mi serve il fatturato di ottobre", { ...sold, time: october }],
    ["mi serve il fatturato di ottobre per la banca", { ...sold, time: october }],
    ["finisco il caffè e preparo i bonifici: cosa devo ai fornitori?", owing],
    ["quanto dovevo versare a marzo?", { rows: ["taxes"], state: "open", ask: "amount", time: dueInMarch }],
    ["parto da Bruni, quanto gli devo?", { ...owing, only: ofFarrier }],
    ["prima di pranzo pago Zeta, quant'è?", { ...owing, only: ofLab }],
    ["mica male! quanto mi deve il canile?", { ...owed, only: ofKennel }],
    ["il notaio vuole il fatturato di ottobre", { ...sold, time: october }],
    ["devo decidere se assumere, quanto mi devono i clienti?", owed],
    ["il canile ritira i mangimi, mi deve qualcosa?", { ...owed, ask: "whether", only: ofKennel }],
    ["controlla se il canile ha pagato", { ...sold, state: "paid", ask: "whether", only: ofKennel }],
    ["il canile dice che ha già pagato, è vero?", { ...sold, state: "paid", ask: "whether", only: ofKennel }],
    ["che freddo stamattina! quanto devo a Bruni?", { ...owing, only: ofFarrier }],
    ["il canile mi deve qualcosa? che domani ci vado a pranzo", { ...owed, ask: "whether", only: ofKennel }],
    ["il canile non paga da mesi, chi altro mi deve soldi?", { ...owed, per: "party", only: { without: ["kennel"] } }],
    // As it is spoken: endings are dropped, and whoever hurries says so.
    ["me fai sapè quanto devo ancora dà a Bruni?", { ...owing, only: ofFarrier }],
    ["er canile m'ha da pagà ancora quarcosa?", { ...owed, ask: "whether", only: ofKennel }],
    ["quanto me deve il canile che li sento tra 10 minuti", { ...owed, only: ofKennel }],
    ["fammi vede che devo ancora pagà ai fornitori", owing],
    [
      "canile e scuderia, chi mi deve di più?",
      { ...owed, per: "party", first: most, only: { party: ["kennel", "stable"] } },
    ],
    ["sti fornitori quanto li devo ancora paga, a spanne?", owing],
    ["potresti darmi la mail del canile?", { rows: ["parties"], ask: ["email"], only: ofKennel }],
    ["le risulta che il canile ha pagato?", { ...sold, state: "paid", ask: "whether", only: ofKennel }],
    ["sommando tutto, quanto devo onestamente a Bruni?", { ...owing, only: ofFarrier }],
    ["una domanda: le dispiace dirmi quanto mi deve Bruni?", { ...owed, only: ofFarrier }],
    ["potrebbe verificare se il canile ha pagato?", { ...sold, state: "paid", ask: "whether", only: ofKennel }],
    ["che errore ha la fattura 12?", { ...sold, state: "refused", ask: "why", only: of12 }],
    ["la fattura 12 è stata registrata?", { ...sold, rows: both, state: "posted", ask: "whether", only: of12 }],
    ["la fattura 12 è andata?", { ...sold, state: "sent", ask: "whether", only: of12 }],
    ["il mese top", { ...sold, per: "month", first: most }],
    ["quanto mi deve Bruni?", { ...owed, only: ofFarrier }],
    ["quanti clienti non pagano?", { ...owed, ask: "number", per: "party" }],
    ["chi mi compra di più?", { ...sold, per: "party", first: most }],
    ["entrate e uscite di ottobre", { rows: ["collections", "payments"], ask: "amount", time: october }],
    ["cosa mi costa di più?", { ...spent, per: "account", first: most }],
    [
      "qualcuno ha pagato il 10 novembre?",
      { ...received, ask: "whether", time: { ...october, periods: during("2026-11-10") } },
    ],
    ["che entrate ho a dicembre?", { ...owed, time: { by: "due", periods: during("2026-12-01", "2026-12-31") } }],
    ["le scadenze dei clienti?", owed],
    ["guardando bene, quanto mi deve la scuderia?", { ...owed, only: ofStable }],
    ["quanto mi va via di siringhe?", { ...spent, only: { matter: ["siringhe"] } }],
    ["il canile quanto mi ha dato da lavorare?", { ...sold, only: ofKennel }],
    ["quanto abbiamo preso dal laboratorio?", { ...spent, only: ofLab }],
    ["mi fai l'estratto conto della scuderia?", { ...owed, only: ofStable }],
    ["a chi devo mandare i solleciti?", { ...owed, state: "late", per: "party" }],
    // How far it is.
    ["quanti soldi sono arrivati a ottobre?", { ...received, ask: "amount", time: october }],
    ["aspetto dei soldi dalla scuderia?", { ...owed, ask: "whether", only: ofStable }],
    ["il canile è preciso coi pagamenti?", { ...sold, state: "inTime", ask: "whether", only: ofKennel }],
    ["quanto o incassato a ottobre", { ...received, time: october }],
    [
      "quanto incasso la settimana prossima?",
      { ...owed, time: { by: "due", periods: during("2026-11-23", "2026-11-29") } },
    ],
    ["quanto mi devono i clienti tranne la scuderia?", { ...owed, only: { without: ["stable"] } }],
    ["gli ultimi tre incassi", { ...received, first: { which: "last", of: "date", count: 3 } }],
    ["la scuderia mi deve soldi?", { ...owed, ask: "whether", only: ofStable }],
    ["il canile ha pagato?", { ...sold, state: "paid", ask: "whether", only: ofKennel }],
    ["il canile paga puntuale?", { ...sold, state: "inTime", ask: "whether", only: ofKennel }],
    [
      "da quanti giorni è scaduta la 12?",
      { ...sold, rows: ["sales", "purchases"], state: "late", only: of12, first: { which: "most", of: "days" } },
    ],
    // A bill that was paid is no balance.
    ["il conto di Bruni l'ho pagato?", { ...spent, state: "paid", ask: "whether", only: ofFarrier }],
    ["quando scadeva la 12?", { rows: ["sales", "purchases"], ask: ["dueDate"], only: of12 }],
    ["ho più da prendere o da dare?", { ...owed, rows: ["sales", "purchases"] }],
    ["la rata di ottobre è arrivata?", { ...sold, state: "paid", ask: "whether", time: { ...october, by: "due" } }],
    ["ho registrato tutte le fatture?", { ...sold, rows: ["sales", "purchases"], state: "posted", ask: "whether" }],
    ["l'ultimo bonifico che ho ricevuto?", { ...received, first: { which: "last", of: "date" } }],
    [
      "il canile non mi aveva già dato 500 euro?",
      { ...received, ask: "whether", only: ofKennel, atLeast: { amount: 500 }, atMost: { amount: 500 } },
    ],
    ["come mai il canile mi ha dato solo 500 euro e non 610?", { ...whyLess, amounts: [500, 610], only: ofKennel }],
    [
      "quanto ci dovevano i clienti al 31 ottobre?",
      { ...owed, time: { by: "standing", periods: during("", "2026-10-31") } },
    ],
    ["il canile mi ha già dato un acconto?", { ...sold, state: "inPart", ask: "whether", only: ofKennel }],
    ["quanto mi ha trattenuto il canile?", { ...received, value: "withheld", only: ofKennel }],
    [
      "quante ritenute mi hanno fatto?",
      { ...received, value: "withheld", ask: "number", only: { kind: ["ritenute"] } },
    ],
    // When, how much, in which order.
    // No "dice" is in it.
    [
      "a dicembre quanto devo versare?",
      {
        rows: ["taxes"],
        state: "open",
        ask: "amount",
        time: { by: "due", periods: during("2026-12-01", "2026-12-31") },
      },
    ],
    ["ft 12 pagata?", expect.objectContaining({ only: of12 })],
    ["qnt ho speso x la luce?", expect.objectContaining({ rows: ["purchases"] })],
    ["il secondo acconto quando?", { rows: ["taxes"], state: "open", ask: "when", only: { matter: ["secondo"] } }],
    [
      "cosa devo pagare entro il 30?",
      { ...owing, rows: ["purchases", "taxes"], time: { by: "due", periods: during("", "2026-11-30") } },
    ],
    ["chi mi deve più di mille euro", { ...owed, per: "party", atLeast: { amount: 1000 } }],
    [
      "chi mi ha dato più lavoro da gennaio a giugno?",
      { ...sold, per: "party", first: most, time: { by: "own", periods: during("2026-01-01", "2026-06-30") } },
    ],
    ["il mese più brutto?", { ...sold, per: "month", first: least }],
    ["qual è il mio cliente migliore?", { ...sold, per: "party", first: most }],
    ["il mese più fiacco?", { ...sold, per: "month", first: least }],
    ["il mese più fiacco per gli scontrini?", { ...sold, per: "month", first: least, only: { kind: ["receipt"] } }],
    [
      "chi ci mette di più a pagare?",
      { ...received, value: "days", per: "party", first: { which: "most", of: "days" } },
    ],
    ["quando ho incassato di più?", { ...received, per: "month", first: most }],
    ["chi paga prima?", { ...received, value: "days", per: "party", first: { which: "least", of: "days" } }],
    [
      "quando scade la prossima tassa?",
      { rows: ["taxes"], state: "open", ask: "when", first: { which: "next", of: "date" } },
    ],
    [
      "quanta iva devo pagare a dicembre?",
      { ...vat, state: "open", time: { by: "due", periods: during("2026-12-01", "2026-12-31") } },
    ],
    [
      "quanta iva verso a dicembre?",
      { ...vat, state: "open", time: { by: "due", periods: during("2026-12-01", "2026-12-31") } },
    ],
    [
      "ho superato il limite nel 2025?",
      {
        ...{ rows: ["collections"], ask: "whether", against: { limit: 85000 } },
        time: { by: "own", periods: during("2025-01-01", "2025-12-31") },
      },
    ],
    ["iva settembre", { ...vat, time: taxOfSeptember }],
    [
      "scadenze di dicembre",
      { ...owing, rows: ["purchases", "taxes"], time: { by: "due", periods: during("2026-12-01", "2026-12-31") } },
    ],
    [
      "a dicembre abbiamo ritenute da versare?",
      {
        ...{ rows: ["taxes"], state: "open", ask: "whether", only: { kind: ["ritenute"] } },
        time: { by: "due", periods: during("2026-12-01", "2026-12-31") },
      },
    ],
    ["ho pagato l'iva di settembre?", { ...vat, state: "paid", ask: "whether", time: taxOfSeptember }],
    [
      "la ritenuta trattenuta a settembre al geometra è stata versata?",
      {
        ...vat,
        state: "paid",
        ask: "whether",
        only: expect.objectContaining({ kind: ["ritenute"] }),
        time: taxOfSeptember,
      },
    ],
    // A time beside a tax may be the one in which it is paid.
    [
      "l'iva che dovevo girare allo stato a metà ottobre risulta pagata?",
      { ...vat, state: "paid", ask: "whether", time: { by: "due", periods: during("2026-10-01", "2026-10-16") } },
    ],
    [
      "l'iva che va via il 16 di questo mese di che mese è?",
      { ...vat, state: "open", ask: ["purpose"], time: { by: "due", periods: during("2026-11-16") } },
    ],
    [
      "dopo dicembre quando verso di nuovo l'iva?",
      { ...vat, state: "open", ask: "when", first: next, time: { by: "due", periods: during("2027-01-01", "") } },
    ],
    [
      "l'iva che si dà sotto natale l'abbiamo data?",
      {
        ...{ ...vat, state: "paid", ask: "whether", only: { kind: ["iva"], matter: ["acconto"] } },
        time: { by: "due", periods: during("2025-12-01", "2025-12-31") },
      },
    ],
    // On the 20th what was due in November is over.
    [
      "quanta iva devo pagare per novembre?",
      { ...vat, state: "open", time: { by: "taxPeriod", periods: during("2026-11-01", "2026-11-30") } },
    ],
    ["quanta iva devo pagare per settembre?", { ...vat, state: "open", time: taxOfSeptember }],
    ["quanta iva ho versato per settembre?", { ...vat, state: "paid", time: taxOfSeptember }],
    // That day is over, and nobody asks for the next September.
    ["quando scadeva l'iva di settembre?", { ...vat, ask: "when", time: taxOfSeptember }],
    [
      "la ritenuta sulla parcella pagata a settembre è versata?",
      { ...vat, state: "paid", ask: "whether", only: { kind: ["ritenute"] }, time: taxOfSeptember },
    ],
    [
      "la ritenuta sulla parcella di settembre è versata?",
      {
        ...vat,
        state: "paid",
        ask: "whether",
        only: { kind: ["ritenute"], matter: ["parcella"] },
        time: taxOfSeptember,
      },
    ],
    [
      "la ritenuta di settembre versata?",
      { ...vat, state: "paid", ask: "whether", only: { kind: ["ritenute"] }, time: taxOfSeptember },
    ],
    [
      "quando va pagato il terzo trimestre iva?",
      { ...vat, state: "open", ask: "when", time: { by: "taxPeriod", periods: during("2026-07-01", "2026-09-30") } },
    ],
    [
      "fino a che giorno posso pagare l'iva di settembre?",
      { ...vat, state: "open", ask: "when", time: taxOfSeptember },
    ],
    // A tax has a balance, too, and it isn't the bank's.
    ["quando va mandata la lipe?", { rows: ["taxes"], ask: "when", only: { kind: ["lipe"] } }],
    [
      "entro quando va pagato il saldo irpef?",
      { ...vat, state: "open", ask: "when", only: { kind: ["irpef"], matter: ["saldo"] } },
    ],
    // Beside the month in which it is paid "of the quarter" only tells how often.
    [
      "quanta iva del trimestre devo versare a dicembre?",
      { ...vat, state: "open", time: { by: "due", periods: during("2026-12-01", "2026-12-31") } },
    ],
    ["quanto mi fanno pagare di solito di affitto?", { ...spent, ask: "average", only: expect.anything() }],
    ["quanto incasso in media a settimana?", { ...received, ask: "average", per: "week" }],
    // What leaves the account are bills and taxes, and it is the next Monday.
    ["quanto mi parte dal conto lunedì?", { ...owing, rows: due, time: onMonday }],
    ["quanto devo avere in banca per lunedì?", { ...owing, rows: due, time: onMonday }],
    [
      "l'affitto di dicembre l'ho pagato?",
      {
        ...{ ...spent, state: "paid", ask: "whether", only: { matter: rent } },
        time: { by: "own", periods: during("2026-12-01", "2026-12-31") },
      },
    ],
    [
      "quanto ho fatturato rispetto all'anno scorso a oggi?",
      {
        ...{ ...sold, time: { by: "own", periods: during("2026-01-01", "2026-11-20") } },
        against: { time: { from: "2025-01-01", to: "2025-11-20" } },
      },
    ],
    [
      "i clienti pagano più tardi dell'anno scorso?",
      { ...received, value: "days", ask: "average", ...grownThisYear, against: lastYear },
    ],
    ["la luce costa di più?", { ...spent, only: expect.anything(), ...grownThisYear }],
    ["cosa mi parte lunedì?", { ...owing, rows: due, time: onMonday }],
    ["cosa c'è a marzo?", { rows: due, state: "open", ask: "amount", time: dueInMarchToCome }],
    ["il commercialista è aumentato?", { ...spent, only: expect.anything(), ...grownThisYear }],
    ["di solito quanto incasso?", { ...received, ask: "average", per: "month" }],
    ["di quanti giorni tardano di solito i clienti?", { ...received, ask: "average", value: "days" }],
    [
      "dove se ne vanno più soldi?",
      { ...spent, ask: "amount", per: "account", first: { which: "most", of: "amount" } },
    ],
    ["ho fatture da mandare oggi?", { ...sold, state: "unsent", ask: "whether" }],
    ["quante fatture mi sono arrivate?", { ...spent, ask: "number", only: { kind: ["invoice"] } }],
    ["chi non paga da mesi?", { ...sold, state: "late", per: "party" }],
    ["chi non mi deve niente?", { ...sold, state: "open", per: "party", isOfOthers: true }],
    ["qual è il trimestre più forte?", { ...sold, per: "quarter", first: most }],
    ["settembre IVA pagata o no", { ...vat, state: "paid", ask: "whether", time: taxOfSeptember }],
    ["l'F24 dell'IVA di settembre è stato pagato?", { ...vat, state: "paid", ask: "whether", time: taxOfSeptember }],
    ["che scadenza ha l'iva di settembre?", { ...vat, state: "open", ask: "when", time: taxOfSeptember }],
    // A year that is said stays, though another December is near.
    [
      "iva dicembre 2025 pagata?",
      {
        ...{ ...vat, state: "paid", ask: "whether" },
        time: { by: "taxPeriod", periods: during("2025-12-01", "2025-12-31") },
      },
    ],
    ["iva settembre da versare", { ...vat, state: "open", time: taxOfSeptember }],
    // In November January is near; what falls due then is asked.
    [
      "a gennaio quanto ho di iva?",
      { ...vat, state: undefined, time: { by: "due", periods: during("2027-01-01", "2027-01-31") } },
    ],
    [
      "il terzo trimestre l'ho versato?",
      { ...vat, state: "paid", ask: "whether", time: { by: "taxPeriod", periods: during("2026-07-01", "2026-09-30") } },
    ],
    [
      "ho pagato la rata inps di novembre?",
      {
        ...{ rows: ["taxes"], state: "paid", ask: "whether", only: { kind: ["inps"] } },
        time: { by: "due", periods: during("2026-11-01", "2026-11-30") },
      },
    ],
    ["quanto mi è costata l'iva?", { ...vat, state: "paid" }],
    ["siamo trimestrali?", { rows: ["companies"], ask: ["regime", "vatRhythm"] }],
    [
      "le tasse di gennaio quanto saranno?",
      { rows: ["taxes"], ask: "amount", time: { by: "due", periods: during("2027-01-01", "2027-01-31") } },
    ],
    ["abbiamo finito di pagare la 12?", { ...sold, rows: both, state: "paid", ask: "whether", only: of12 }],
    ["quanto metto da parte?", { rows: ["taxes"], state: "open", ask: "amount" }],
    ["quanto devo tenere in banca per l'iva?", { ...vat, state: "open" }],
    ["quanto devo tenere via per l'inps?", { ...vat, state: "open", only: { kind: ["inps"] } }],
    ["quanto mi costa averla saltata?", { rows: ["taxes"], state: "late", value: "lateCost", ask: "amount" }],
    [
      "posso restare nel forfettario?",
      { rows: ["collections"], ask: "whether", only: { kind: ["forfettario"] }, against: { limit: 85000 } },
    ],
    ["quanto avevo anticipato di iva?", { ...vat, state: "paid", only: { kind: ["iva"], matter: ["acconto"] } }],
    [
      "di iva ho dato qualcosa in anticipo?",
      { ...vat, state: "paid", ask: "whether", only: { kind: ["iva"], matter: ["acconto"] } },
    ],
    ["quanta iva ho anticipato?", { ...vat, state: "paid", only: { kind: ["iva"], matter: ["acconto"] } }],
    [
      "ho pagato l'acconto iva?",
      { ...vat, state: "paid", ask: "whether", only: { kind: ["iva"], matter: ["acconto"] } },
    ],
    // What for.
    ["quanto ho speso di siringhe?", { ...spent, only: { matter: ["siringhe"] } }],
    [
      "quanto ho speso di siringhe e garze?",
      { ...spent, only: { matter: ["siringhe", "garze"], things: ["siringhe", "garze"] } },
    ],
    ["quanto ho guadagnato a ottobre?", { rows: ["result"], ask: "amount", time: october }],
    ["com'è messa la scuderia?", { rows: ["result"], ask: "overview", only: ofStable }],
    ["se il canile paga tutto quanto ho in banca?", { ...owed, rows: ["money", "sales"], only: ofKennel }],
    ["mi bastano i soldi per le tasse?", { ...owed, rows: ["money", "taxes"], ask: "whether" }],
    ["ho fatture da mandare?", { ...sold, state: "unsent", ask: "whether" }],
    [
      "abbiamo consegnato l'estratto conto?",
      { rows: ["requests"], state: "done", ask: "whether", only: { matter: ["estratto conto"] } },
    ],
    [
      "quanto costa pagare oggi l'iva di settembre?",
      {
        ...{ rows: ["taxes"], state: "late", value: "lateCost", ask: "amount", paidOn: "2026-11-20" },
        ...{ only: { kind: ["iva"] }, time: taxOfSeptember },
      },
    ],
    [
      "quanto mi viene se pago l'iva di settembre il 25?",
      {
        ...{ ...vat, state: "open", value: "lateCost", paidOn: "2026-11-25" },
        time: taxOfSeptember,
      },
    ],
    ["se pago tutto oggi quanto spendo?", { ...owing, rows: ["purchases", "taxes"] }],
    [
      "come andiamo rispetto al 2025?",
      {
        ...{ rows: ["result"], ask: "overview", time: { by: "own", periods: during("2026-01-01", "2026-12-31") } },
        against: { time: during("2025-01-01", "2025-12-31")[0]! },
      },
    ],
    ["chi non paga in tempo?", { ...owed, state: "late", per: "party" }],
    [
      "che tasse e contributi pago a dicembre?",
      { ...owing, rows: ["taxes"], time: { by: "due", periods: during("2026-12-01", "2026-12-31") } },
    ],
    ["termine invio redditi pf", { ...vat, ask: "when", only: { kind: ["redditi"] } }],
    ["ritenuta da versare, quant'è?", { ...vat, state: "open", only: { kind: ["ritenute"] } }],
    ["cosa vuole la silvia da me?", { ...owed, rows: ["requests"] }],
    ["qual è la pec del canile?", { rows: ["parties"], ask: ["pec"], only: ofKennel }],
    // A shop's takings are those of its till, and who keeps the books is known by that.
    ["quanto ha fatto il negozio a ottobre?", { ...sold, only: { kind: ["receipt"] }, time: october }],
    ["quanto ci costa la commercialista?", { ...spent, only: { matter: ["contabilita", "commercialista"] } }],
    // The last time, where nothing is owed; money that is expected, though an invoice is named.
    ["da quanto non compra la scuderia?", { ...sold, ask: "when", only: ofStable, first: last }],
    ["da quant'è che il canile non fa un bonifico?", { ...received, ask: "when", only: ofKennel, first: last }],
    ["per la fattura di ottobre quanto mi arriva dal canile?", { ...owed, only: ofKennel, time: october }],
    ["quanto mi deve il canile al netto della ritenuta?", { ...owed, only: ofKennel }],
    ["a chi dobbiamo soldi noi?", { ...owing, per: "party" }],
    ["quanto costa il noleggio dell'ecografo?", { ...spent, only: { matter: ["noleggio ecografo", ...hire] } }],
    ["l'ecografo a noleggio quanto costa?", { ...spent, only: { matter: ["noleggio ecografo", ...hire] } }],
    ["ho fornitori che aspettano da un po'?", { ...owing, state: "late", ask: "whether" }],
    ["chi aspetta di essere pagato?", { ...owing, per: "party" }],
    ["chi sto pagando in ritardo?", { ...spent, state: "delayed", per: "party" }],
    ["quanto pesa il canile sul fatturato?", { ...sold, value: "share", only: ofKennel }],
    ["quanto incide l'affitto?", { ...spent, value: "share", only: { matter: rent } }],
    ["chi è il secondo cliente per fatturato?", { ...sold, per: "party", first: { ...most, after: 1 } }],
    [
      "quanto incasso in più del mese scorso?",
      {
        ...{ ...received, time: { by: "own", periods: during("2026-11-01", "2026-11-30") } },
        against: { time: during("2026-10-01", "2026-10-31")[0]! },
      },
    ],
    [
      "chi mi ha fatto un bonifico da 610?",
      { ...received, per: "party", atLeast: { amount: 610 }, atMost: { amount: 610 } },
    ],
    ["la ritenuta l'ho versata?", { ...vat, state: "paid", ask: "whether", only: { kind: ["ritenute"] } }],
    ["la scuderia quanto ha preso?", { ...sold, only: ofStable }],
    [
      "quanto avremo in banca a fine mese?",
      {
        ...{ ...owed, rows: ["money", "sales", "purchases", "taxes"] },
        time: { by: "due", periods: during("", "2026-11-30") },
      },
    ],
    ["il recinto del canile ha pagato?", { ...sold, state: "paid", ask: "whether", only: ofKennel }],
    [
      "quanto ho speso di consegne?",
      { ...spent, only: { matter: ["consegne", "spedizione", "spedizioni", "trasporto"] } },
    ],
    ["quant'è l'iva?", vat],
    ["quanto ho speso per lo xeropsalter?", { ...spent, only: { matter: ["xeropsalter"] } }],
    ["fatture fatte a ottobre ancora aperte", { ...owed, time: october }],
    [
      "chi mi deve mandare la cu?",
      {
        ...{ ...received, value: "withheld", per: "party", only: { kind: ["cu"] } },
        time: { by: "own", periods: during("2025-01-01", "2025-12-31") },
      },
    ],
    ["soldi in arrivo a dicembre?", { ...owed, time: { by: "due", periods: during("2026-12-01", "2026-12-31") } }],
    ["sono indietro con l'iva, quanto devo?", { ...vat, state: "open" }],
    ["ci guadagno o ci rimetto?", { rows: ["result"], ask: "amount" }],
    ["ci sto dentro a pagare i fornitori?", { ...owing, rows: ["money", "purchases"], ask: "whether" }],
    ["ho abbastanza per le tasse e i fornitori?", { ...owing, rows: ["money", "purchases", "taxes"], ask: "whether" }],
    // Whether there is enough is asked of all that is to be paid by then.
    [
      "mi bastano per i fornitori di dicembre?",
      {
        ...{ ...owing, rows: ["money", "purchases"], ask: "whether" },
        time: { by: "due", periods: during("", "2026-12-31") },
      },
    ],
    ["a chi ho fatto la ritenuta?", { ...vat, ask: "why", only: { kind: ["ritenute"] } }],
    ["quanto ho fatturato alla scuderia da quando è cliente?", { ...sold, only: ofStable }],
    [
      "da quando è cliente la scuderia?",
      { ...sold, ask: "when", only: ofStable, first: { which: "least", of: "date" } },
    ],
    [
      "l'INPS di marzo è stata pagata?",
      { ...vat, state: "paid", ask: "whether", only: { kind: ["inps"] }, time: dueInMarch },
    ],
    ["quanto ho speso per i fornitori?", { ...spent, only: { kind: ["invoice"] } }],
    // What begins like a verb is something else: "restauri" aren't what remains, nor "saldature" what was paid.
    ["quanto ho incassato di restauri?", { ...received, only: { matter: ["restauri"] } }],
    ["quanto ho speso di saldature?", { ...spent, only: { matter: ["saldature"] } }],
    ["perché il canile non ha ricevuto la fattura?", { ...sold, state: "sent", ask: "why", only: ofKennel }],
    ["quanto rendono i vaccini?", { ...sold, only: { matter: ["vaccini"] } }],
    ["quanto vuole il laboratorio?", { ...owing, only: { party: ["lab"] } }],
    // Wages are those of whoever is named, month by month unless a time is said.
    ["che stipendio prende Ornella?", { ...wages, ask: "average", per: "month" }],
    ["quanto guadagna Ornella?", { ...wages, ask: "average", per: "month" }],
    ["lo stipendio di Ornella di ottobre", { ...wages, time: { ...october, by: "taxPeriod" } }],
    ["quanto ho dato a Ornella a ottobre?", { ...wages, time: october }],
    ["quanto ho dato a Ornella?", wages],
    ["Ornella vuole un aumento, quanto prende?", { ...wages, ask: "average", per: "month" }],
    [
      "chi prende di più, Ornella o Ivo?",
      { ...wages, per: "account", first: most, only: { matter: ["ornella", "ivo"], things: ["ornella", "ivo"] } },
    ],
    ["ho pagato Ornella?", { ...wages, ask: "whether" }],
    [
      "quanto prende l'avvocato?",
      { ...spent, only: { matter: ["avvocato", "avvocati", "avvocata", "avvocatessa", "avv", "legale"] } },
    ],
    // What is bought is no supplier's name, unless one pays him.
    ["quanto ho speso di mascalcia?", { ...spent, only: { matter: ["mascalcia"] } }],
    ["quanto ho incassato coi vaccini?", { ...received, only: { matter: ["vaccini"] } }],
    ["quanto devo a mascalcia?", { ...owing, only: { party: ["farrier"] } }],
    ["quanto mi ha dato di acconto il canile?", { ...received, state: "inPart", only: ofKennel }],
    ["quando arriva il resto dal canile?", { ...owed, ask: "when", only: ofKennel }],
    [
      "quando ha pagato la fattura di ottobre il canile?",
      { ...sold, state: "paid", ask: "when", only: ofKennel, time: october },
    ],
    ["quanto mi resta dopo aver pagato i fornitori?", { ...owing, rows: ["money", "purchases"] }],
    ["chi non compra più da noi?", { ...sold, per: "party", first: { which: "least", of: "date" } }],
    [
      "chi sono i nuovi clienti di ottobre?",
      { rows: ["parties"], ask: "amount", only: { kind: ["customer"] }, time: october },
    ],
    ["elenco insoluti", { ...owed, state: "late" }],
    ["la 12 è arrivata al cliente?", { ...sold, state: "sent", ask: "whether", only: of12 }],
    ["quanto resta dopo aver pagato l'iva?", { ...vat, rows: ["money", "taxes"], state: "open" }],
    ["la fattura al canile perché è stata scartata?", { ...sold, state: "refused", ask: "why", only: ofKennel }],
    ["l'IVA sulla fattura del canile chi la versa?", { rows: ["sales"], ask: "why", amounts: [], only: ofKennel }],
    ["cosa c'è in bozza?", { ...sold, state: "draft" }],
    ["chi non mi paga da mesi?", { ...owed, state: "late", per: "party" }],
    [
      "le spese di ottobre sono più alte di settembre?",
      { ...spent, time: october, against: { time: { from: "2026-09-01", to: "2026-09-30" } } },
    ],
    ["ho pagato tutti a ottobre?", { ...spent, state: "paid", ask: "whether", time: { ...october, by: "due" } }],
    [
      "quanto ho pagato ai fornitori a ottobre?",
      { ...spent, rows: ["payments"], only: { kind: ["invoice"] }, time: october },
    ],
    ["com'è finita la fattura del canile?", { ...sold, state: "sent", ask: "whether", only: ofKennel }],
    [
      "quali fatture scadono prima di fine ottobre?",
      { ...owed, rows: both, time: { by: "due", periods: during("", "2026-10-31") } },
    ],
    [
      "per cosa sono i 610 euro di ritenute?",
      { ...vat, ask: "why", only: { kind: ["ritenute"] }, atLeast: { amount: 610 }, atMost: { amount: 610 } },
    ],
    ["qual è stato l'anno migliore?", { ...sold, per: "year", first: most }],
    ["che giorno facciamo più soldi?", { ...received, per: "day", first: most }],
    ["a chi ho mandato un sollecito?", { rows: ["reminders"], ask: "amount", per: "party" }],
    ["quanti soldi mi servono?", { ...owing, rows: ["purchases", "taxes"] }],
    // What it was for, and who has paid so much.
    ["la fattura di Zeta per cos'era?", { ...spent, ask: ["purpose"], only: ofLab }],
    ["cosa compra di solito la scuderia?", { ...sold, ask: ["purpose"], only: ofStable }],
    ["data e importo della fattura 12?", { rows: both, ask: ["date"], only: of12 }],
    ["il fieno lo vendo al 4 vero?", expect.objectContaining({ ...sold, value: "vat", ask: "whether" })],
    [
      "sono arrivati 940 euro in banca, a che fattura corrispondono?",
      { ...received, atLeast: { amount: 940 }, atMost: { amount: 940 } },
    ],
    ["ho ancora soldi da prendere dal canile?", { ...owed, ask: "whether", only: ofKennel }],
    [
      "da quanto tempo lavoriamo con la scuderia?",
      { ...sold, ask: "when", only: ofStable, first: { which: "least", of: "date" } },
    ],
    ["le fatture ottobre non pagate", { ...owed, time: october }],
    ["clienti persi a ottobre", { ...sold, per: "party", first: { which: "least", of: "date" } }],
    ["quanti soldi ho adesso?", { rows: ["money"], ask: "amount" }],
    [
      "differenza tra il fatturato di ottobre e settembre",
      { ...sold, time: october, against: { time: { from: "2026-09-01", to: "2026-09-30" } } },
    ],
    ["non ho pagato l'iva di settembre, quanto devo versare?", { ...vat, state: "open", time: taxOfSeptember }],
    ["il canile ha mai pagato in ritardo?", { ...sold, state: "delayed", ask: "whether", only: ofKennel }],
    ["quanti interventi abbiamo fatto al canile?", { ...sold, ask: "number", only: ofKennel }],
    [
      "quanto legno abbiamo fatto?",
      { ...sold, rows: both, only: { matter: ["legno", "legname", "legna", "rovere", "abete", "tavole"] } },
    ],
    ["la scuderia perché non paga?", { ...owed, ask: "why", only: ofStable }],
    ["ottobre è stato il mese migliore?", { ...sold, per: "month", first: most }],
    ["siamo a credito con l'iva?", { ...vat, value: "credit", ask: "whether" }],
    ["siamo in attivo o in passivo?", { rows: ["result"], ask: "whether" }],
    ["quanto devo tra fornitori e stato?", { state: "open", rows: ["purchases", "taxes"], ask: "amount" }],
    ["siamo riusciti a pagare tutto?", { state: "paid", rows: ["purchases", "taxes"], ask: "whether" }],
    ["se pago i fornitori scaduti quanto mi resta?", { state: "late", rows: ["money", "purchases"], ask: "amount" }],
    ["quale studio ci dà più lavoro?", { ...sold, per: "party", first: most }],
    [
      "che fatture ho fatto quest'anno?",
      {
        ...sold,
        only: { kind: ["invoice"] },
        time: { by: "own", periods: [{ from: "2026-01-01", to: "2026-12-31" }] },
      },
    ],
    ["da chi posso farmi pagare?", { ...owed, per: "party" }],
    ["da dove escono le ritenute?", { ...vat, ask: "why", only: { kind: ["ritenute"] } }],
  ])("%j", async (question, query) => {
    // The whole list is compared, so three things are checked at once: the question gives one
    // reading, that reading is a query, and it has no part that wasn't expected, `untold`
    // included. `toEqual` ignores keys that are undefined, which is why a row may write `state:
    // undefined` and mean no state.
    expect(await read([question])).toEqual([{ is: "query", query }]);
  });

  // Two readings compete here: a rule on how much is withheld from a lawyer, and the figure for
  // the one who is named. The name has to win. As no time is said the query gets the whole year
  // 2026, and it is counted by tax period because what was withheld is a tax.
  test("what is withheld from a lawyer who is named is told from the data", async () => {
    // The lawyer isn't among the common parties, so this case brings an archive in which he is the
    // one person known. Without him the name would mean nobody, and the trade alone would be left
    // to go by.
    const known: Known = { ...owner, partiesOf: () => [[party("lawyer", "fornitore", "Avv. Zorzi Pia")]] };
    // The expected `only` holds the party and the kind of tax together; losing either would give a
    // figure for somebody else or for another tax.
    expect(await read(["quanta ritenuta ho trattenuto all'avvocato zorzi?"], known)).toEqual([
      {
        is: "query",
        query: {
          ...vat,
          only: { party: ["lawyer"], kind: ["ritenute"] },
          time: { by: "taxPeriod", periods: during("2026-01-01", "2026-12-31") },
        },
      },
    ]);
  });
});

// The last question of each list is read in the light of those before it. What it says anew
// replaces the old part, and what it leaves out is kept: "quanto ho incassato a ottobre?" and "e
// dalla scuderia?" give October with the stable. Places in a ranking add up: after "chi mi deve di
// più?" the words "e il secondo?" give `after: 1`, and "e dopo?" after that gives `after: 2`. A
// question that is complete by itself takes nothing over.
test.each<[string[], Query]>([
  // What differs between questions in a row counts together, or is held against each other.
  [["quanto devo al laboratorio?", "e a Bruni?", "il totale?"], { ...owing, only: { party: ["farrier", "lab"] } }],
  [
    ["quanto ho speso a ottobre?", "e a novembre?", "quanto in tutto?"],
    { ...spent, time: { by: "own", periods: [...november.periods, ...october.periods] } },
  ],
  [
    ["quanto mi deve la scuderia?", "e il canile?", "chi dei due è più in ritardo?"],
    {
      ...owed,
      state: "late",
      per: "party",
      first: { which: "most", of: "days" },
      only: { party: ["kennel", "stable"] },
    },
  ],
  [
    ["il canile è in ritardo?", "chi altro è in ritardo?"],
    { ...owed, state: "late", per: "party", only: { without: ["kennel"] } },
  ],
  [["quanto ho da incassare?", "e da pagare?"], { ...owing, rows: ["purchases", "taxes"] }],
  [["quanto pago di affitto?", "è da pagare?"], { ...owing, ask: "whether", only: { matter: rent, ...of12 } }],
  // "La più alta" of what was just added up.
  [["quanto ho speso a ottobre?", "la fattura più alta?"], { ...spent, time: october, first: most }],
  [
    ["quanto pago di affitto?", "ho pagato ottobre?"],
    { ...spent, state: "paid", ask: "whether", time: october, only: { matter: rent } },
  ],
  [
    ["quanto pago di affitto?", "è pagato ottobre?"],
    { ...spent, state: "paid", ask: "whether", time: october, only: { matter: rent } },
  ],
  [
    ["quanto mi deve il canile?", "è la prima volta che ritardano?"],
    { ...sold, state: "delayed", ask: "whether", only: ofKennel },
  ],
  // A few words without a verb are asked of whoever was spoken of.
  [["quanto devo a Zeta?", "la ritenuta?"], { ...vat, only: { ...ofLab, kind: ["ritenute"] } }],
  [["quanto mi deve il canile?", "telefono?"], { rows: ["parties"], ask: ["phone"], only: ofKennel }],
  [["quanto mi deve il canile?", "scadenza?"], { ...sold, ask: ["dueDate"], only: { ...ofKennel, ...of12 } }],
  // How somebody paid in a time that is over.
  [
    ["quanto mi deve il canile?", "ma l'anno scorso pagava?"],
    {
      ...{ ...sold, state: "inTime", ask: "whether", only: ofKennel },
      time: { by: "own", periods: during("2025-01-01", "2025-12-31") },
    },
  ],
  // The sum is that of whoever was asked about in a row.
  [
    ["quanto mi deve il canile?", "e la scuderia?", "quindi insieme quanto mi devono?"],
    { ...owed, only: { party: ["stable", "kennel"] } },
  ],
  [["quanto mi deve il canile?", "e in totale quanto devo prendere?"], owed],
  [
    ["quanto mi deve il canile?", "qual è la + vecchia?"],
    { ...owed, only: ofKennel, first: { which: "least", of: "date" } },
  ],
  [["quanto mi deve il canile?", "e se non paga lui quanto incasso?"], { ...owed, only: { without: ["kennel"] } }],
  [["quanto ho incassato?", "chi manca?"], { ...owed, per: "party" }],
  // A name may mean something else, too.
  [["quanto mi deve ca' rosso?"], { ...owed, only: { party: ["rider"] } }],
  [["quanto ci deve ancora la sig.ra rosso?"], { ...owed, only: { party: ["rider"] } }],
  [["quanto ci deve la conti?"], { ...owed, only: { party: ["therapist"] } }],
  // What may still be owed is the last one, whatever year was spoken of.
  [
    ["quanto ho speso di affitto nel 2025?", "ottobre l'ho già pagato?"],
    { ...spent, state: "paid", ask: "whether", time: octoberBefore, only: { matter: rent } },
  ],
  [
    ["l'affitto è aumentato?", "ottobre l'abbiamo pagato?"],
    { ...spent, state: "paid", ask: "whether", time: october, only: { matter: rent } },
  ],
  [
    ["quanto devo versare di iva?", "quando scade?", "e quella dopo?"],
    { ...vat, state: "open", ask: "when", first: { ...next, after: 1 } },
  ],
  // Parts that are said anew take the place of the old ones.
  [["quanto ho incassato a ottobre?", "e dalla scuderia?"], { ...received, only: ofStable, time: october }],
  [["quanto mi deve la scuderia?", "e il canile?"], { ...owed, only: ofKennel }],
  [["l'iva l'ho pagata?", "quanto era?"], { ...vat, state: "paid", first: last }],
  [
    ["l'iva di settembre l'ho pagata in ritardo?", "di quanti giorni?"],
    expect.objectContaining({ time: taxOfSeptember, first: { which: "most", of: "days" } }),
  ],
  [["quanto mi deve la scuderia?", "mica male! e il canile?"], { ...owed, only: ofKennel }],
  [["quanto mi deve la scuderia?", "ahia. entro quando?"], { ...owed, ask: "when", only: { ...ofStable, ...of12 } }],
  [["quanto ho speso dal laboratorio?", "e di mangimi?"], { ...spent, only: { matter: ["mangimi"] } }],
  // Who names nothing but another time or somebody else asks the same again.
  [
    ["questo mese deve ancora entrare qualcosa?", "e a dicembre?"],
    { ...owed, ask: "whether", time: { by: "due", periods: during("2026-12-01", "2026-12-31") } },
  ],
  [["il mese migliore della scuderia?", "e il canile?"], { ...sold, per: "month", first: most, only: ofKennel }],
  [
    ["quanto ho speso per fornitore quest'anno?", "e nel 2025?"],
    { ...spent, per: "party", time: { by: "own", periods: during("2025-01-01", "2025-12-31") } },
  ],
  [["il canile ha pagato?", "perché?"], { ...sold, state: "paid", ask: "why", only: ofKennel }],
  [
    ["la fattura 7 è registrata in contabilità?", "e la 12?"],
    { ...sold, rows: both, state: "posted", ask: "whether", only: of12 },
  ],
  [["il canile ha pagato?", "e la 12?"], { ...sold, state: "paid", ask: "whether", only: of12 }],
  [["qual è stato il mese migliore?", "e il peggiore?"], { ...sold, per: "month", first: least }],
  [["chi mi deve soldi?", "solo quelli scaduti"], { ...owed, state: "late", per: "party" }],
  [["quanto ho fatturato a ottobre?", "il totale?"], { ...sold, time: october }],
  [
    ["quanta iva devo pagare a novembre?", "e quella di settembre l'ho pagata?"],
    { ...vat, state: "paid", ask: "whether", time: taxOfSeptember },
  ],
  [["quanto devo a Bruni?", "e lui a me?"], { ...owed, only: ofFarrier }],
  [["quanto mi deve la scuderia?", "e noi a loro dobbiamo qualcosa?"], { ...owing, ask: "whether", only: ofStable }],
  [["quanto ho fatturato a ottobre?", "ho fornitori scaduti?"], { ...owing, state: "late", ask: "whether" }],
  // The day on which one pays is no due date.
  [["quanto devo a Bruni?", "di quanto faccio il bonifico oggi?"], { ...owing, only: ofFarrier }],
  [["quanto devo al fisco?", "e ai fornitori?"], owing],
  [["quanto ho fatturato a ottobre?", "quanto ho speso?"], { ...spent, time: october }],
  [["quanto ho fatturato a ottobre?", "quanto spendo di affitto?"], { ...spent, only: { matter: rent } }],
  [
    ["il canile ha pagato?", "e le altre volte?"],
    { ...sold, state: "paid", ask: "whether", only: { ...ofKennel, without: of12.document } },
  ],
  [["quanto mi deve il canile?", "quali fatture?"], { ...owed, only: ofKennel }],
  [
    ["quanto ho fatturato a settembre?", "e questo mese?", "differenza?"],
    { ...sold, time: november, against: { time: during("2026-09-01", "2026-09-30")[0]! } },
  ],
  [["come si emette una bozza?", "quante ne ho?"], { ...sold, state: "draft", ask: "number" }],
  [
    ["devo fare una nota di credito, come faccio?", "ne ho già fatte?"],
    { ...sold, ask: "whether", only: { kind: ["creditNote"] } },
  ],
  [["quanta iva ho a ottobre?", "sulle vendite quanto?"], { ...sold, value: "vat", time: october }],
  [["quanto ho speso di mangimi?", "da chi li compro?"], { ...spent, per: "party", only: { matter: ["mangimi"] } }],
  [["sono in regola con l'iva?", "quanto devo?"], { ...vat, state: "open" }],
  [
    ["quante fatture sono scadute?", "la più grossa?", "e le altre quanto fanno?"],
    expect.objectContaining({ state: "late", ask: "amount" }),
  ],
  [["quanto ho speso di mangimi?", "ce n'è da pagare?"], { ...owing, only: { matter: ["mangimi"] } }],
  [["quanto mi deve il canile?", "e tutti insieme?"], owed],
  [["quanto ho fatturato?", "e quanto resta?"], { rows: ["result"], ask: "amount" }],
  [["ho fatto note di credito?", "quante ne ho fatte?"], { ...sold, ask: "number", only: { kind: ["creditNote"] } }],
  [["quanto devo ai fornitori?", "chi è il primo da pagare?"], { ...owing, per: "party", first: next }],
  [
    ["il canile ha pagato?", "ha mai pagato in ritardo?"],
    { ...sold, state: "delayed", ask: "whether", only: ofKennel },
  ],
  // No supplier owes anything, and an invoice has its own customer.
  [["quanto devo al laboratorio?", "quanti soldi mi devono?"], owed],
  [
    ["quanto devo al laboratorio?", "la fattura 12 l'hanno saldata?"],
    { ...sold, rows: both, state: "paid", ask: "whether", only: of12 },
  ],
  [["devo versare l'IVA?", "e quanto credito ho?"], { ...vat, value: "credit" }],
  // A year that is named as a whole is no month of it, and a limit is that of this year.
  [
    ["quanto ho fatturato a marzo?", "e tutto l'anno scorso?"],
    { rows: ["sales"], ask: "amount", time: { by: "own", periods: during("2025-01-01", "2025-12-31") } },
  ],
  [
    ["quanto ho incassato l'anno scorso?", "quanto manca al limite degli 85000?"],
    { rows: ["collections"], ask: "amount", against: { limit: 85000 } },
  ],
  [
    ["ho fatturato più dell'anno scorso?", "e di mangimi quanto spendo?"],
    { ...spent, only: { matter: ["mangimi"] }, time: { by: "own", periods: during("2026-01-01", "2026-12-31") } },
  ],
  // A document that is known tells itself whether it was sold or bought.
  [["la fattura 12 è pagata?", "di che cliente è?"], { rows: sold12, ask: ["party"], only: of12 }],
  [["la fattura 12 è pagata?", "e l'iva?"], { rows: both, ask: "amount", value: "vat", only: of12 }],
  [["quanto ho speso a ottobre?", "quante ne ho pagate?"], { ...spent, state: "paid", ask: "number", time: october }],
  [["quanto ho speso a ottobre?", "quante ne ho pagate?", "quali no?"], { ...owing, time: october }],
  [["chi mi ha pagato a ottobre?", "chi no?"], { ...owed, per: "party" }],
  [
    ["quanto ho speso di siringhe?", "quanta iva c'è dentro?"],
    { ...spent, value: "vat", only: { matter: ["siringhe"] } },
  ],
  [
    ["cosa vuole la silvia da me?", "glielo abbiamo mandato?"],
    { ...owed, rows: ["requests"], state: "done", ask: "whether" },
  ],
  [["il canile mi ha dato 500 euro a settembre?", "quanto resta?"], { ...owed, only: ofKennel }],
  [
    ["quanto mi deve il canile?", "e la scuderia?", "in due quanto mi devono?"],
    { ...owed, only: { party: ["stable", "kennel"] } },
  ],
  [["il canile paga sempre così tardi?"], { ...sold, state: "delayed", ask: "whether", only: ofKennel }],
  [["quanto mi ha pagato il canile?", "paga puntuale?"], { ...sold, state: "inTime", ask: "whether", only: ofKennel }],
  [
    ["ho pagato l'iva di settembre?", "la prossima quando la pago?"],
    { ...vat, state: "open", ask: "when", first: next },
  ],
  [["il canile ha pagato?", "quanto ci ha messo?"], { ...received, ask: "average", value: "days", only: ofKennel }],
  [["quanto mi deve il canile?", "perché così poco?"], { ...whyLess, only: of12 }],
  [["quanto mi deve il canile?", "ma la fattura non era di 610?"], { ...whyLess, amounts: [610], only: of12 }],
  [
    ["quanto mi deve il canile?", "di quanto è in ritardo?"],
    { ...owed, state: "late", only: ofKennel, first: { which: "most", of: "days" } },
  ],
  [["quanto mi deve il canile?", "totale?"], { ...owed, only: ofKennel }],
  [["il canile mi deve soldi?", "e gli altri?"], { ...owed, ask: "whether", only: { without: ["kennel"] } }],
  [["chi mi deve di più?", "e meno?"], { ...owed, per: "party", first: least }],
  [["chi è il cliente migliore?", "quanto?"], { ...sold, only: ofKennel }],
  [["quanto mi deve il canile?", "senza iva?"], { ...owed, only: ofKennel }],
  [
    ["quanto mi deve il canile?", "di quando è la fattura?"],
    expect.objectContaining({ ask: ["date"], only: expect.objectContaining(ofKennel) }),
  ],
  [
    ["quanto mi deve il canile?", "e in banca quanto c'è?"],
    { rows: ["money"], ask: "amount", only: { kind: ["bank"] } },
  ],
  [["chi è il cliente migliore?", "e quello che mi deve di più?"], { ...owed, per: "party", first: most }],
  [["che mail ha il canile?", "e il telefono?"], { rows: ["parties"], ask: ["phone"], only: ofKennel }],
  [
    ["quanto devo pagare di iva?", "e il mese prossimo?"],
    { ...vat, state: "open", time: { by: "due", periods: during("2026-12-01", "2026-12-31") } },
  ],
  [
    ["quanto devo pagare di iva?", "a ottobre quanto avevo pagato?"],
    { ...vat, state: "paid", time: { by: "due", periods: during("2026-10-01", "2026-10-31") } },
  ],
  [["qual è stato il mese migliore?", "quanto?"], { ...sold, per: "month", first: most }],
  [
    ["che scadenze ho a dicembre?", "le ritenute quanto sono?"],
    { ...vat, only: { kind: ["ritenute"] }, time: { by: "due", periods: during("2026-12-01", "2026-12-31") } },
  ],
  [
    ["quanta iva pago a dicembre?", "e altre tasse?"],
    {
      ...{ ...vat, state: "open", only: undefined, time: { by: "due", periods: during("2026-12-01", "2026-12-31") } },
      apart: { ...vat, state: "open", time: { by: "due", periods: during("2026-12-01", "2026-12-31") } },
    },
  ],
  [
    ["quanta iva ho versato nel 2025?", "e di tasse quanto pagherò a dicembre?"],
    { ...vat, state: "open", only: undefined, time: { by: "due", periods: during("2026-12-01", "2026-12-31") } },
  ],
  // The day was that of the next one, and so is the amount.
  [["quando devo pagare l'iva?", "quant'è?"], { ...vat, state: "open", first: { which: "next", of: "date" } }],
  [["quanta iva devo?", "scadenza?"], { ...vat, state: "open", ask: "when" }],
  [["quanto ho in banca?", "e se pago tutti i fornitori?"], { ...owing, rows: ["money", "purchases"] }],
  [["quanto ho incassato a ottobre?", "e la luce?"], expect.objectContaining({ rows: ["payments"], time: october })],
  [
    ["come faccio una nota di credito?", "quante ne abbiamo fatte a ottobre?"],
    { ...sold, ask: "number", only: { kind: ["creditNote"] }, time: october },
  ],
  [
    ["quante fatture abbiamo ricevuto a ottobre?", "e noi quante ne abbiamo fatte?"],
    { ...sold, ask: "number", only: { kind: ["invoice"] }, time: october },
  ],
  [["ho fatture scartate?", "ne ho altre da mandare?"], expect.objectContaining({ rows: ["sales"], state: "unsent" })],
  [["quanto mi deve il canile?", "l'ultima fattura?"], { ...sold, only: ofKennel, first: last }],
  [["il canile ha pagato la 12?", "l'ultima fattura della scuderia?"], { ...sold, only: ofStable, first: last }],
  [["quanto mi deve il canile?", "c'è qualcuno in ritardo?"], { ...owed, state: "late", ask: "whether" }],
  [
    ["il canile mi deve soldi?", "di quanti giorni in media?"],
    { ...received, ask: "average", value: "days", only: ofKennel },
  ],
  [["chi mi deve di più?", "com'è andato ottobre?"], { rows: ["result"], ask: "amount", time: october }],
  [
    ["quanto ho fatturato a ottobre 2025?", "quindi stiamo andando meglio del 2025?"],
    { ...sold, time: october, against: { time: during("2025-10-01", "2025-10-31")[0]! } },
  ],
  [["quanta iva ho pagato a ottobre?", "quanto è?"], expect.objectContaining({ ...vat, state: "paid" })],
  [
    ["quanto devo a Zeta?", "ne ho pagata una parte?"],
    { ...owing, state: "inPart", ask: "whether", only: { ...ofLab, ...of12 } },
  ],
  [["quanto devo a Zeta?", "quanto mi resta dopo?"], { ...owing, rows: ["money", "purchases"], only: ofLab }],
  [["quanto mi ha pagato il canile a ottobre?", "quanto manca?"], { ...owed, only: ofKennel }],
  [["quanto devo a Zeta?", "e l'altra?"], { ...owing, only: { ...ofLab, without: ["vet-12"] } }],
  [["quali fatture devo ancora mandare?", "quella in bozza di chi è?"], { ...sold, state: "draft", ask: ["party"] }],
  [["quanto mi deve il canile?", "per cosa era?"], { ...owed, ask: ["purpose"], only: ofKennel }],
  [["la fattura 12 è pagata?", "perché l'abbiamo fatta?"], { rows: sold12, ask: ["purpose"], only: of12 }],
  [["quanto devo a Zeta?", "cosa avevamo preso?"], { ...owing, ask: ["purpose"], only: ofLab }],
  [
    ["quanto ho incassato ieri?", "sto andando meglio dell'anno scorso?"],
    expect.not.objectContaining({ rows: ["collections"] }),
  ],
  // "Entro il 30" has no beginning, "da sempre" no end: what goes on from it is counted from the 30th, or from today.
  [
    ["cosa devo pagare entro il 30?", "e il mese dopo?"],
    { ...owing, rows: ["purchases", "taxes"], time: { by: "due", periods: during("2026-12-01", "2026-12-31") } },
  ],
  [
    ["quanto ho incassato in tutto da sempre?", "e l'anno scorso?"],
    { ...received, time: { by: "own", periods: during("2025-01-01", "2025-12-31") } },
  ],
  [
    ["com'è andato ottobre?", "settembre era meglio?"],
    expect.objectContaining({ against: { time: october.periods[0] } }),
  ],
  // With other rows whom and when stay.
  [["quanto ho fatturato a ottobre?", "e quanto ho speso?"], { ...spent, time: october }],
  [["quanto mi deve il canile?", "quanto pesa sul totale?"], { ...owed, value: "share", only: ofKennel }],
  [["chi mi compra di più?", "che percentuale fa?"], { ...sold, value: "share", only: ofKennel }],
  [
    ["quanta iva devo?", "se la verso il 10 gennaio che succede?"],
    { ...vat, state: "open", value: "lateCost", paidOn: "2027-01-10" },
  ],
  [["quanta iva devo?", "e se pago tutto oggi?"], { ...vat, state: "open", value: "lateCost", paidOn: "2026-11-20" }],
  [
    ["quanto ho speso di siringhe?", "è pagata?"],
    { ...spent, state: "paid", ask: "whether", only: { document: ["vet-12"], matter: ["siringhe"] } },
  ],
  // Whom or what the answer named.
  [["chi mi deve di più?", "e lui quanto mi ha pagato?"], { ...received, only: ofKennel }],
  [["chi mi deve di più?", "e il secondo?"], { ...owed, per: "party", first: { ...most, after: 1 } }],
  [["chi mi deve di più?", "e il secondo?", "e dopo?"], { ...owed, per: "party", first: { ...most, after: 2 } }],
  // A quarter that is over has a second one, too.
  [
    ["iva terzo trimestre", "e il secondo?"],
    { ...vat, time: { by: "taxPeriod", periods: during("2026-04-01", "2026-06-30") } },
  ],
  [["quanto mi deve il canile?", "e l'altro?"], { ...owed, only: ofStable }],
  [
    ["l'ultima fattura l'hanno pagata?", "e quella prima?"],
    { ...sold, state: "paid", ask: "whether", first: { which: "last", of: "date", after: 1 } },
  ],
  [["la 12 è stata pagata?", "a chi era intestata?"], { ...sold, rows: sold12, ask: ["party"], only: of12 }],
  [["quanto mi deve il canile?", "quanto ci devono?"], { ...owed, only: ofKennel }],
  [["qual è la fattura più alta?", "l'ha pagata?"], { ...sold, state: "paid", ask: "whether", only: of12 }],
  [
    ["qual è la fattura più alta?", "l'abbiamo incassata in tempo?"],
    { ...sold, state: "inTime", ask: "whether", only: of12 },
  ],
  // All others stand alone.
  [["quanto mi deve il canile?", "quanto devo in tutto?"], { ...owing, rows: due }],
  [["chi non mi ha ancora pagato?", "quanto devo?"], { ...owing, rows: due }],
  [["il canile ha pagato?", "quanto ho in banca?"], { rows: ["money"], ask: "amount", only: { kind: ["bank"] } }],
  [["quanta iva devo?", "quanto devo in tutto?"], { ...owing, rows: due }],
  [["quanto devo in tutto?", "e quanto devo avere?"], owed],
  [["quanto ho fatturato a ottobre?", "solo di scontrini?"], { ...sold, time: october, only: { kind: ["receipt"] } }],
  [["quanta iva devo?", "quindi non c'è niente di scaduto?"], { ...allOwed, state: "late", ask: "whether" }],
  [["quanto ho fatturato l'anno scorso?", "quanto ho incassato a ottobre?"], { ...received, time: october }],
  [["quanto mi deve la scuderia?", "quanto ho fatturato a ottobre?"], { ...sold, time: october }],
  [
    ["quanto mi devono i clienti?", "quanto devo pagare questo mese?"],
    { ...owing, rows: ["purchases", "taxes"], time: { by: "due", periods: during("2026-11-01", "2026-11-30") } },
  ],
])("%j", async (questions, query) => {
  // Stands for what the earlier answers told, the same for every row. The order matters: the
  // kennel comes first, so it is "lui" and the best customer, and the stable is "l'altro" and the
  // second. The single document is what "l'ha pagata?" and "la fattura" point to, even in rows
  // about rent, where the expected query then also holds "vet-12".
  const named = { party: ["kennel", "stable"], document: ["vet-12"] };
  // Rows that don't refer back to an answer must come out the same although people and a document
  // were named. "Quanto ho in banca?" after a question about the kennel, for instance, has to be
  // free of the kennel and of the invoice.
  expect(await read(questions, owner, named)).toEqual([{ is: "query", query }]);
});

// For a firm "chi" and "clienti" mostly mean the companies it looks after. "Chi aspetta soldi?" is
// grouped by company, but "chi deve soldi a Montebello?" by party within that company, since a
// client's debtors are his own customers. Questions on the state of a month go to "work", and
// "cosa manca dai clienti?" goes to "requests". A client who was named stays until others are
// meant: "chi ha bozze?" drops him.
test.each<[string[], Query]>([
  [["chi ha il margine peggiore?"], { rows: ["result"], ask: "amount", per: "company", first: least }],
  [["chi ha dipendenti?"], { rows: ["companies"], ask: "amount", only: { kind: ["dipendenti"] } }],
  [["cosa manca dai clienti?"], { rows: ["requests"], state: "open", ask: "amount" }],
  [
    ["quanto deve Montebello di arretrato?"],
    { ...owing, rows: ["purchases", "taxes"], state: "late", only: { company: ["farm"] } },
  ],
  [["quale cliente ha più debiti?"], { ...owing, per: "company", first: most }],
  [["chi deve soldi a Montebello?"], { ...owed, per: "party", only: { company: ["farm"] } }],
  [["a chi deve soldi Montebello?"], { ...owing, per: "party", only: { company: ["farm"] } }],
  [
    ["Montebello ha versato settembre?"],
    { ...vat, state: "paid", ask: "whether", only: { company: ["farm"], kind: ["iva"] }, time: taxOfSeptember },
  ],
  [
    ["chi è indietro con settembre?"],
    { rows: ["work"], state: "open", ask: "amount", per: "company", only: { kind: ["closure"] }, time: taxOfSeptember },
  ],
  [
    ["a che punto è settembre di Montebello?"],
    {
      ...{ rows: ["work"], state: "open", ask: "amount" },
      ...{ only: { company: ["farm"], kind: ["closure"] }, time: taxOfSeptember },
    },
  ],
  [["chi aspetta soldi?"], { ...owed, per: "company" }],
  [
    ["quali documenti ci deve Montebello?"],
    { rows: ["requests"], state: "open", ask: "amount", only: { company: ["farm"] } },
  ],
  [["il più grosso per fatturato?"], { ...sold, per: "company", first: most }],
  [["chi versa l'iva ogni tre mesi?"], { rows: ["companies"], ask: "amount", only: { kind: ["trimestrale"] } }],
  [
    ["cosa devono versare i clienti a dicembre?"],
    {
      ...{ rows: ["taxes"], state: "open", ask: "amount" },
      time: { by: "due", periods: during("2026-12-01", "2026-12-31") },
    },
  ],
  [
    ["quando versano il terzo trimestre?"],
    {
      ...{ rows: ["taxes"], state: "open", ask: "when", only: { kind: ["iva"] } },
      time: { by: "taxPeriod", periods: during("2026-07-01", "2026-09-30") },
    },
  ],
  [
    ["ci sono ancora chiusure da fare?"],
    { rows: ["work"], state: "open", ask: "whether", only: { kind: ["closure"] } },
  ],
  // Whoever is late with anything may be so with suppliers or with taxes.
  [
    ["Montebello ha versato l'IVA di ottobre?", "e Montebello è in regola coi pagamenti?"],
    { rows: due, state: "late", ask: "whether", only: { company: ["farm"] } },
  ],
  [["Montebello è forfettaria?"], { rows: ["companies"], ask: ["regime", "vatRhythm"], only: { company: ["farm"] } }],
  [["quanto hanno fatturato i forfettari?"], { ...sold, only: { kind: ["forfettario"] } }],
  // Who was the answer before isn't meant by "qualcuno"; whoever is late with papers is asked for them.
  [
    ["Montebello è indietro con l'iva?", "e con l'inps manca qualcuno?"],
    expect.objectContaining({ rows: ["taxes"], only: { kind: ["inps"] } }),
  ],
  [
    ["quali documenti mancano?", "chi devo sollecitare?"],
    expect.objectContaining({ rows: ["requests"], state: "late" }),
  ],
  // What the firm has asked for is called by its title.
  [
    ["Montebello la ricevuta INPS l'ha mandata?"],
    { rows: ["requests"], state: "done", ask: "whether", only: { company: ["farm"], matter: ["ricevuta inps"] } },
  ],
  [["quante aziende seguiamo?"], { rows: ["companies"], ask: "number" }],
  [["chi non ha pagato l'iva di settembre?", "quante aziende seguo?"], { rows: ["companies"], ask: "number" }],
  [["quali clienti sono trimestrali?"], { rows: ["companies"], ask: "amount", only: { kind: ["trimestrale"] } }],
  // A firm stays with the client it spoke of, until somebody else is meant.
  [
    ["quanto ha fatturato Montebello a ottobre?", "ha pagato l'iva?"],
    { ...vat, state: "paid", ask: "whether", only: { company: ["farm"], kind: ["iva"] } },
  ],
  [["quanto ha fatturato Montebello a ottobre?", "chi ha bozze?"], { ...sold, state: "draft", per: "company" }],
  [
    ["Montebello ha fatto la LIPE?", "quali fatture sono scadute?"],
    { ...owed, rows: ["sales", "purchases"], state: "late", only: { company: ["farm"] } },
  ],
  [
    ["quanto ha fatturato Montebello a ottobre?", "cosa scade a dicembre?"],
    { ...owing, rows: due, time: { by: "due", periods: during("2026-12-01", "2026-12-31") } },
  ],
  [
    ["come si registra un incasso?", "e quanto ha in banca Montebello?"],
    { rows: ["money"], ask: "amount", only: { company: ["farm"], kind: ["bank"] } },
  ],
  [
    ["quanto ha fatturato Montebello a ottobre?", "chi è il suo cliente principale?"],
    { ...sold, time: october, only: { company: ["farm"] }, per: "party", first: most },
  ],
  [
    ["chi non ha pagato l'iva di settembre?", "e tra i trimestrali?"],
    { ...vat, state: "open", per: "company", only: { kind: ["iva", "trimestrale"] }, time: taxOfSeptember },
  ],
  [
    ["Ferri ha pagato l'iva di settembre?", "e Montebello quanto deve?"],
    { ...vat, state: "open", only: { company: ["farm"], kind: ["iva"] }, time: taxOfSeptember },
  ],
  [
    ["Ferri ha pagato l'IVA di settembre?", "Montebello ha pagato?"],
    { ...vat, state: "paid", ask: "whether", only: { company: ["farm"], kind: ["iva"] }, time: taxOfSeptember },
  ],
  [
    ["quanta iva deve Montebello?", "chi è il suo cliente migliore?"],
    { ...sold, only: { company: ["farm"] }, per: "party", first: most },
  ],
  [["quanta iva deve Montebello?", "chi gli deve soldi?"], { ...owed, only: { company: ["farm"] }, per: "party" }],
  [
    ["il canile deve soldi a Montebello?", "e gli altri?"],
    { ...owed, ask: "whether", only: { company: ["farm"], without: ["kennel"] } },
  ],
  [
    ["quanta iva deve Montebello?", "e gli altri?"],
    { ...vat, state: "open", per: "company", only: { kind: ["iva"], without: ["farm"] } },
  ],
  [["chi è indietro con l'iva?", "e con l'inps?"], { ...vat, state: "late", per: "company", only: { kind: ["inps"] } }],
  [
    ["entro quando si manda la lipe del quarto trimestre?", "quali clienti la devono fare?"],
    expect.objectContaining({ rows: ["taxes"], only: { kind: ["lipe"] } }),
  ],
  [
    ["cosa mi ha mandato Montebello?"],
    { rows: ["requests"], state: "done", ask: "amount", only: { company: ["farm"] } },
  ],
  [
    ["cosa doveva mandarmi Montebello?"],
    { rows: ["requests"], state: "open", ask: "amount", only: { company: ["farm"] } },
  ],
  [["cosa hanno mandato i clienti?"], { rows: ["requests"], state: "done", ask: "amount" }],
  [["è arrivato qualcosa da controllare?"], { rows: ["requests"], state: "toCheck", ask: "whether" }],
  [
    ["che documenti mancano a Montebello?", "da quanto li aspetto?"],
    {
      rows: ["requests"],
      state: "open",
      ask: "amount",
      only: { company: ["farm"] },
      first: { which: "most", of: "days" },
    },
  ],
  [["quanti clienti seguo?", "chi di loro ha crediti scaduti?"], { ...owed, state: "late", per: "company" }],
  [
    ["quanto ha fatturato Montebello a ottobre?", "clienti forfettari"],
    { rows: ["companies"], ask: "amount", only: { kind: ["forfettario"] } },
  ],
  [["i mensili quando pagano?"], { rows: ["taxes"], state: "open", ask: "when", only: { kind: ["mensile"] } }],
  [
    ["i mensili quanto dovevano di iva per agosto?"],
    expect.objectContaining({ time: { by: "taxPeriod", periods: during("2026-08-01", "2026-08-31") } }),
  ],
  [
    ["quanta iva devono i clienti mensili?", "e i trimestrali?"],
    { ...vat, state: "open", only: { kind: ["iva", "trimestrale"] } },
  ],
  [
    ["quanto ha fatturato Montebello a ottobre?", "e tra i mensili?"],
    {
      ...{ rows: ["sales"], ask: "amount", only: { kind: ["mensile"] } },
      time: { by: "own", periods: during("2026-10-01", "2026-10-31") },
    },
  ],
  [
    ["Montebello è in regola?", "e gli altri?"],
    { rows: ["result"], ask: "overview", isOfOrder: true, only: { without: ["farm"] } },
  ],
  [
    ["quando scade la lipe?", "per quali clienti la devo fare?"],
    expect.objectContaining({ rows: ["taxes"], only: { kind: ["lipe"] }, per: "company" }),
  ],
  [
    ["Ferri ha chiuso ottobre?", "cosa manca per chiuderlo?"],
    {
      ...{ rows: ["work"], state: "open", ask: "amount", only: { company: ["vet"], kind: ["closure"] } },
      time: { ...october, by: "taxPeriod" },
    },
  ],
  [["Montebello a che punto è con la chiusura?", "cosa gli manca?"], closureOfFarm],
  [["Montebello chi non gli ha pagato?"], { ...owed, per: "party", only: { company: ["farm"] } }],
  [
    ["quanto ha fatturato Montebello?", "chi è il cliente più grosso?"],
    { ...sold, per: "party", first: most, only: { company: ["farm"] } },
  ],
  [
    ["cosa manca a Montebello?", "quando scade?"],
    { rows: ["requests"], state: "open", ask: "when", only: { company: ["farm"] } },
  ],
  [
    ["quanto deve la scuderia a Montebello?", "quanto ha comprato?"],
    { ...sold, only: { party: ["stable"], company: ["farm"] } },
  ],
  [["chi è in regola con l'iva?"], { ...vat, state: "inTime", per: "company" }],
  [["chi non ha pagato l'iva?"], { ...vat, state: "late", per: "company" }],
  [
    ["che documenti mancano?", "chi è il più in ritardo?"],
    { rows: ["requests"], state: "late", ask: "amount", per: "company", first: { which: "most", of: "days" } },
  ],
  [
    ["quanto ha fatturato Montebello?", "da chi compra di più?"],
    { ...spent, per: "party", first: most, only: { company: ["farm"] } },
  ],
  [
    ["Montebello ha crediti scaduti?", "e debiti scaduti?"],
    { ...owing, rows: ["purchases", "taxes"], state: "late", ask: "whether", only: { company: ["farm"] } },
  ],
  // A duty that the law told of is asked of the clients.
  [
    ["entro quando si manda la LIPE?", "quali clienti la devono fare?"],
    { rows: ["taxes"], state: "open", ask: "amount", per: "company", only: { kind: ["lipe"] } },
  ],
  [
    ["che documenti mi mancano dai clienti?", "quello di Montebello per quando era?"],
    { rows: ["requests"], state: "open", ask: "when", only: { company: ["farm"] } },
  ],
  [
    ["quanta iva deve Montebello?", "da che mese ha smesso di pagare?"],
    {
      ...{ rows: ["taxes"], state: "late", ask: "when", only: { company: ["farm"], kind: ["iva"] } },
      first: { which: "least", of: "date" },
    },
  ],
  // What a client has to pay is no money that he gets, and without a tax or a supplier it is all of it.
  [["quanto ha da pagare Montebello?"], { ...owing, rows: due, only: { company: ["farm"] } }],
  [
    ["cosa scade a dicembre per Montebello?", "quanti soldi deve tirar fuori Montebello entro dicembre?"],
    {
      ...{ ...owing, rows: due, only: { company: ["farm"] } },
      time: { by: "due", periods: [{ from: "", to: "2026-12-31" }] },
    },
  ],
  [
    ["quanti soldi deve tirar fuori Montebello per l'iva?"],
    { ...owing, rows: ["taxes"], only: { company: ["farm"], kind: ["iva"] } },
  ],
])("a firm: %j", async (questions, query) => {
  // No `named` is passed, so whatever a second question takes over has to come from the earlier
  // words alone. An example is "ha pagato l'iva?" after the turnover of one client in October: the
  // client is kept, the month isn't, because October was the time of the turnover and not of the
  // tax.
  expect(await read(questions, firm)).toEqual([{ is: "query", query }]);
});

/**
 * The whole calendar year, up to 31 December though today is in November. "Quest'anno" has to give
 * this, and a single month that is split up "mese per mese" is widened to it.
 */
const thisYear = { by: "own" as const, periods: during("2026-01-01", "2026-12-31") };
/**
 * The month that `bestMonth` lists first. It is what "in che mese ho venduto di più?" was answered
 * with, so "chi?" and "e i costi?" are asked of May and no longer of all months.
 */
const may = { by: "own" as const, periods: during("2026-05-01", "2026-05-31") };
/**
 * The answer to a ranking of months, best first. The parties beside it must not be mistaken for
 * the answer: what goes on from such a ranking is bound to the month and leaves the stable and the
 * kennel out.
 */
const bestMonth = { month: ["2026-05", "2026-03"], party: ["stable", "kennel"] };
/**
 * The answer to a ranking of customers, best first. "Perché?" and "da quando?" are then asked
 * about the stable, "e il prossimo?" about the second place, and "e le altre?" after a sum
 * excludes the two documents that were told.
 */
const bestCustomer = { party: ["stable", "kennel"], document: ["vet-12", "vet-9"] };
/**
 * Checks that "luce" is among the matters without listing the words that come with it. Used where
 * the point is that the matter survives the next question, not which family of words it belongs
 * to.
 */
const light = expect.objectContaining({ matter: expect.arrayContaining(["luce"]) });

// Here a row gives just the part of the query that it is about, so it may be silent on everything
// else. In "a chi devo di più?" followed by "la prima quando scade?" the supplier comes from
// `named`, and the question changes from a ranking to a day. The third column chooses who asks,
// because the same "cosa scade lunedì?" after a client's turnover is a question for all that has
// to be paid.
test.each<[string[], Exchange["named"], Known, object]>([
  [["quanta IVA devo a ottobre?", "e per novembre come siamo messi?"], undefined, owner, { rows: ["taxes"] }],
  [["a chi devo di più?", "la prima quando scade?"], { party: ["lab"] }, owner, { ...owing, ask: "when", only: ofLab }],
  [["chi paga peggio?", "e di scaduto quanto ha?"], { party: ["stable"] }, owner, { ...owed, state: "late" }],
  [["quanto ho incassato?", "bel numero, e di vaccini quanto ho speso?"], undefined, owner, spent],
  [["mi dai la mail della scuderia che la sollecito"], undefined, owner, { rows: ["parties"], ask: ["email"] }],
  [["il laboratorio Zeta quanto avanza?"], undefined, owner, { ...owing, only: ofLab }],
  [["i clienti quanto tardano in media?"], undefined, owner, { ...received, value: "days", ask: "average" }],
  [["ci hanno mandato fatture questa settimana?"], undefined, owner, { rows: ["purchases"] }],
  [["quanto ha fatturato Montebello?", "cosa scade lunedì?"], undefined, firm, { rows: due, time: onMonday }],
  [["chi deve pagare di più a dicembre?"], undefined, firm, { rows: ["taxes"], per: "company" }],
  // A verb without a subject goes on from the client that was spoken of.
  [
    ["Montebello ha versato l'IVA?", "ha clienti che dovevano pagare e non l'hanno fatto?"],
    { company: ["farm"] },
    firm,
    { rows: ["sales"], state: "late", only: { company: ["farm"] } },
  ],
  [["chi mi deve ancora dare i corrispettivi?"], undefined, firm, { rows: ["requests"], state: "open" }],
  // Whoever was named is meant until another is, and those who were told are no others.
  [
    ["Montebello novembre: che f24 ci sono da preparare?", "a dicembre altro?"],
    undefined,
    firm,
    { rows: ["taxes"], only: { company: ["farm"] }, time: { by: "due", periods: during("2026-12-01", "2026-12-31") } },
  ],
  [
    ["quali clienti fanno l'iva ogni tre mesi?", "tra questi chi non ha ancora versato quella di settembre?"],
    { company: ["vet", "farm"] },
    firm,
    { rows: ["taxes"], only: { company: ["vet", "farm"] } },
  ],
  [
    ["tra i trimestrali c'è qualcuno con l'iva arretrata?", "e contando anche i mensili quanto fa in tutto"],
    undefined,
    firm,
    { rows: ["taxes"], state: "late", only: { kind: ["iva"] } },
  ],
  [["quanto deve pagare Montebello?"], undefined, firm, { rows: due, state: "open", only: { company: ["farm"] } }],
  // The usual amount is none of what is missing, and who is late isn't punctual.
  [
    ["mi sa che una bolletta della luce non è mai arrivata, quale?", "di solito di quant'è?"],
    undefined,
    owner,
    { rows: ["purchases"], ask: "average", only: light },
  ],
  [
    ["chi paga puntuale e chi no?", "di quanti giorni sfora di solito?"],
    { party: ["stable", "kennel"] },
    owner,
    { value: "days", first: { which: "most", of: "days" } },
  ],
])("what is asked in passing: %j", async (questions, named, known, query) => {
  // Takes the first reading apart from the rest, so that a loose comparison of the query can go
  // with a strict one on how many readings there are.
  const [asked, ...others] = await read(questions, known, named);
  // An aside such as "bel numero" or "che la sollecito" must not become a question of its own.
  // With `toMatchObject` on the first reading alone a second one would go unnoticed.
  expect(others).toEqual([]);
  // Parts that the row doesn't mention are free to be there. For "e di vaccini quanto ho speso?"
  // the row says that it has become spending and leaves the matter unchecked.
  expect(asked).toMatchObject({ is: "query", query });
});

// What a few words ask for after any figure.
test.each<[string[], Exchange["named"], object]>([
  [["quanto ho fatturato quest'anno?", "me li elenchi?"], undefined, { ...sold, time: thisYear }],
  [["quanto ho fatturato quest'anno?", "quando scade?"], undefined, { ...owed, ask: "when", time: thisYear }],
  [["quanto ho fatturato quest'anno?", "in percentuale?"], undefined, { ...sold, time: thisYear, against: lastYear }],
  [["quanto ho fatturato quest'anno?", "è normale?"], undefined, { ...sold, time: thisYear, against: lastYear }],
  [
    ["quanto ho fatturato quest'anno?", "e le altre?"],
    bestCustomer,
    { ...sold, time: thisYear, only: { without: ["vet-12", "vet-9"] } },
  ],
  [
    ["quanto ho guadagnato l'anno scorso?", "in percentuale?"],
    undefined,
    { rows: ["result"], ask: "amount", value: "share", time: { ...thisYear, periods: [lastYear.time] } },
  ],
  // One month is told beside the others of its year, and what it went on is asked of that month.
  [["quanto ho speso a ottobre?", "mese per mese?"], undefined, { ...spent, per: "month", time: thisYear }],
  [
    ["quanto ho speso a ottobre?", "dove vanno più soldi?"],
    undefined,
    { ...spent, per: "account", first: most, time: october },
  ],
  // Why so much, and what comes next.
  [
    ["quanto spendo di luce?", "come mai così tanto?"],
    undefined,
    { ...spent, ask: "why", only: light, time: thisYear, against: lastYear, amounts: [] },
  ],
  [["quanto spendo di luce?", "e la prossima?"], undefined, { ...owing, ask: "when", only: light }],
  [["quanto spendo di luce?", "e se pago domani?"], undefined, { ...owing, ask: "when", only: light }],
  [["quanta IVA devo versare?", "per cosa?"], undefined, { ...vat, state: "open", ask: "why" }],
  [
    ["quanta IVA devo versare?", "ci sono i soldi?"],
    undefined,
    { rows: expect.arrayContaining(["money", "taxes"]), state: "open", ask: "whether" },
  ],
  [
    ["quante ritenute devo versare?", "a chi le ho fatte?"],
    undefined,
    { ...vat, ask: "why", only: { kind: ["ritenute"] } },
  ],
  [["l'IVA di settembre", "come mai?"], undefined, { ...vat, ask: "why", time: taxOfSeptember }],
  [["quanta IVA devo versare?", "quante sono?"], undefined, { ...vat, state: "open", ask: "number" }],
  [
    ["quanta IVA devo versare?", "e a febbraio?"],
    undefined,
    { ...vat, time: { by: "due", periods: during("2026-02-01", "2026-02-28") } },
  ],
  [
    ["quanta IVA devo versare?", "e se pago domani?"],
    undefined,
    { ...vat, state: "open", value: "lateCost", paidOn: "2026-11-21" },
  ],
  // Whoever was the answer of a ranking is spoken of, and so is the month.
  [["qual è il mio cliente migliore?", "perché?"], bestCustomer, { ...sold, only: ofStable }],
  [
    ["qual è il mio cliente migliore?", "è più dell'anno scorso?"],
    bestCustomer,
    { ...sold, only: ofStable, time: thisYear, against: lastYear },
  ],
  [
    ["qual è il mio cliente migliore?", "e il prossimo?"],
    bestCustomer,
    { ...sold, per: "party", first: { ...most, after: 1 } },
  ],
  [
    ["qual è il mio cliente migliore?", "da quando?"],
    bestCustomer,
    { ...sold, ask: "when", first: { which: "least", of: "date" }, only: ofStable },
  ],
  // The bank is asked for what is owed, whoever buys most.
  [
    ["qual è il mio cliente migliore?", "basta quello che ho in banca?"],
    bestCustomer,
    { rows: ["money", ...due], state: "open", ask: "whether" },
  ],
  [
    ["quanto ho guadagnato l'anno scorso?", "per cliente?"],
    undefined,
    { ...sold, per: "party", time: { ...thisYear, periods: [lastYear.time] } },
  ],
  [
    ["quanta IVA devo versare?", "e il mese prima?"],
    { period: ["2026-10-01", "2026-10-31"] },
    { ...vat, time: { by: "taxPeriod", periods: during("2026-09-01", "2026-09-30") } },
  ],
  [["in che mese ho venduto di più?", "chi?"], bestMonth, { ...sold, per: "party", time: may }],
  [["in che mese ho venduto di più?", "e i costi?"], bestMonth, { ...spent, time: may }],
  [
    ["in che mese ho venduto di più?", "e l'anno scorso?"],
    bestMonth,
    { ...sold, per: "month", first: most, time: { ...thisYear, periods: [lastYear.time] } },
  ],
])("%j after what was told: %j", async (questions, named, query) => {
  // `named` differs from row to row here, since the meaning of "perché?" or "chi?" hangs on the
  // answer before it. After a sum "perché?" explains the sum; after a ranking of customers it
  // shows the sales of the one who came first. The full comparison also makes sure that a guessed
  // year has turned into a plain `time`: "in percentuale?" holds 2026 against 2025 without the
  // mark of a guess.
  expect(await read(questions, owner, named)).toEqual([{ is: "query", query }]);
});

/**
 * An answer that told a due day together with the month the tax belongs to: VAT of November, to be
 * paid on 16 December. Both are needed, as some questions go on from the day and others from the
 * month.
 */
const due16 = { due: "2026-12-16", period: ["2026-11-01", "2026-11-30"] };
/**
 * Begins on the day after the one that was told. If it began on the 16th, "e dopo?" would be
 * answered with the very payment that had just been named.
 */
const afterThat = { by: "due" as const, periods: during("2026-12-17", "") };
/**
 * The same two dates as `within` in `bestSince`. The question that follows has to take over the
 * stretch for which the ranking was told, or the amount for the best customer would be counted
 * over another time than his rank.
 */
const twelveMonths = { by: "own" as const, periods: during("2025-11-01", "2026-11-20") };
/**
 * Adds to the ranking of customers the time that the answer assumed. "Quanto?" is expected to give
 * the sales of the first customer in just that time, though no question ever said it.
 */
const bestSince = { ...bestCustomer, within: ["2025-11-01", "2026-11-20"] };
// Who says one part of what was asked changes that part, and keeps all others.
test.each<[string[], Exchange["named"], object]>([
  [["quanto ho incassato a ottobre?", "e dal canile?"], undefined, { ...received, only: ofKennel, time: october }],
  [["quanto ho fatturato al canile a ottobre?", "e in totale?"], undefined, { ...sold, time: october }],
  [["quanta IVA devo versare?", "e in tutto?"], undefined, { rows: ["taxes"], state: "open", ask: "amount" }],
  [
    ["quanta IVA devo versare?", "e il resto?"],
    undefined,
    { rows: ["taxes"], state: "open", ask: "amount", apart: { ...vat, state: "open" } },
  ],
  [
    ["quando devo pagare l'IVA?", "e dopo?"],
    due16,
    { ...vat, state: "open", ask: "when", first: next, time: afterThat },
  ],
  [["quando devo pagare l'IVA?", "e l'IRES?"], due16, { ...vat, state: "open", ask: "when", only: { kind: ["ires"] } }],
  [["quando devo pagare l'IVA?", "e il canile?"], due16, { ...owed, ask: "when", only: ofKennel }],
  // What has still to be paid is asked about, and no payment before it.
  [
    ["quanta IVA devo versare?", "l'ho già pagata?"],
    due16,
    { ...vat, state: "paid", ask: "whether", time: { by: "due", periods: during("2026-12-16") } },
  ],
  // A time that was only guessed is kept as it was told.
  [["qual è il mio cliente migliore?", "quanto?"], bestSince, { ...sold, only: ofStable, time: twelveMonths }],
  [["chi mi deve dei soldi?", "quanto?"], bestCustomer, { ...owed, per: "party" }],
  [["quanto ho fatturato a ottobre?", "quanto manca?"], undefined, { ...owed, time: october }],
  [
    ["quanto devo incassare a dicembre?", "e il prossimo?"],
    undefined,
    { ...owed, time: { by: "due", periods: during("2027-01-01", "2027-01-31") } },
  ],
  [
    ["quanto devo incassare?", "di cui scaduto?", "e il resto per quando?"],
    undefined,
    { ...owed, ask: "when", time: { by: "due", periods: during("2026-11-20", "") } },
  ],
  [["quanto ho incassato a ottobre?", "il canile niente?"], undefined, { ...received, only: ofKennel, time: october }],
  [
    ["quanto è entrato a ottobre?", "e quanto è uscito?", "quindi siamo sotto?"],
    undefined,
    { rows: ["collections", "payments"], ask: "amount", time: october },
  ],
])("%j changes one part", async (questions, named, query) => {
  // Checks above all what is kept. "E dal canile?" changes whom and keeps October; "e in totale?"
  // drops whom and still keeps October; "e il resto?" after VAT asks for all taxes but holds the
  // VAT in `apart`, so that it can be taken off. "L'ho già pagata?" goes by the due day 16
  // December, which keeps an older payment from being told instead.
  expect(await read(questions, owner, named)).toEqual([{ is: "query", query }]);
});

/**
 * Monday to Sunday of the week that holds today, so it also covers days that are over. In the row
 * that uses it, it must outlast a question in between about the account, since "quindi quanto mi
 * resta?" sets the balance against what was due this week.
 */
const thisWeek = { by: "due" as const, periods: during("2026-11-16", "2026-11-22") };
/**
 * The same Monday as `onMonday`, but with what was due before it. "Con gli arretrati invece?"
 * leads from one to the other, and "senza contare gli arretrati" leaves the single day as it was.
 */
const untilMonday = { by: "due" as const, periods: during("", "2026-11-23") };
/**
 * All money, without saying which kind. Comparisons between clients go on from one another: after
 * one client's balance "chi ne ha di meno?" drops that client and ranks all of them by company.
 */
const inBank: Query = { rows: ["money"], ask: "amount" };
/**
 * Invoices of either side that haven't been entered in the books. For a firm "di chi sono?" asks
 * for its clients and hence groups by company, not by the customers that the invoices were made
 * out to.
 */
const unposted = { rows: both, state: "unposted", ask: "amount", per: "company" };
// Few words ask for another side of what was told.
test.each<[string[], Exchange["named"], Known, object]>([
  // What is in the bank less just that, and neither the year's profit nor what customers owe.
  [
    ["cosa devo pagare questa settimana?", "quanto c'è sul conto?", "quindi quanto mi resta?"],
    undefined,
    owner,
    { rows: ["money", ...due], state: "open", ask: "amount", time: thisWeek },
  ],
  [
    ["quanto ho venduto a ottobre?", "quanto mi resta?"],
    undefined,
    owner,
    { rows: ["result"], ask: "amount", time: october },
  ],
  [
    ["chi paga l'IVA lunedì?", "con gli arretrati invece?"],
    undefined,
    firm,
    { ...vat, state: "open", per: "company", time: untilMonday },
  ],
  [
    ["chi paga l'IVA lunedì?", "senza contare gli arretrati, vero?"],
    undefined,
    firm,
    { ...vat, state: "open", per: "company", time: onMonday },
  ],
  [["chi ha meno soldi in banca?", "e chi ne ha di più?"], undefined, firm, { ...inBank, per: "company", first: most }],
  [
    ["quanto ha in banca Montebello?", "chi ne ha di meno?"],
    undefined,
    firm,
    { ...inBank, per: "company", first: least },
  ],
  [["ci sono fatture da registrare?", "di chi sono?"], undefined, firm, unposted],
  [
    ["chi non ha mandato i documenti?", "era per quando?"],
    { company: ["vet", "farm"] },
    firm,
    { rows: ["requests"], state: "open", ask: ["dueDate"] },
  ],
  // What is paid isn't late any more.
  [
    ["l'affitto di ottobre è pagato?", "con quanti giorni di ritardo?"],
    { document: ["vet-12"], state: [] },
    owner,
    { ...spent, state: "delayed", ask: "whether", only: { matter: rent }, time: october },
  ],
  [
    ["l'IVA di settembre", "puntuale?"],
    undefined,
    owner,
    { ...vat, state: "inTime", ask: "whether", time: taxOfSeptember },
  ],
  [["quanta IVA devo versare?", "e a settembre quant'era?"], undefined, owner, { ...vat, time: taxOfSeptember }],
  [
    ["Ferri ha versato l'acconto IVA?", "e quello di Montebello di quanto era?"],
    undefined,
    firm,
    { ...vat, only: { company: ["farm"], kind: ["iva"], matter: ["acconto"] } },
  ],
  [
    ["a chi manca ancora l'acconto IVA?", "a Ferri quanto tocca?"],
    undefined,
    firm,
    { ...vat, state: "open", only: { company: ["vet"], kind: ["iva"], matter: ["acconto"] } },
  ],
  // An advance leaves the rest of its own month.
  [
    ["l'acconto IVA di dicembre quant'era?", "e a gennaio quanto restava da versare?"],
    { period: ["2025-12-01", "2025-12-31"] },
    owner,
    { ...vat, state: "open", time: { by: "due", periods: during("2026-01-01", "2026-01-31") } },
  ],
  [
    ["l'acconto IVA l'ho versato?", "e il resto di dicembre quando l'ho saldato?"],
    { period: ["2025-12-01", "2025-12-31"] },
    owner,
    { ...vat, state: "paid", ask: "when", time: { by: "taxPeriod", periods: during("2025-12-01", "2025-12-31") } },
  ],
  [
    ["l'acconto IVA l'ho versato?", "e la differenza quando è uscita?"],
    { period: ["2025-12-01", "2025-12-31"] },
    owner,
    { ...vat, state: "paid", ask: "when", time: { by: "taxPeriod", periods: during("2025-12-01", "2025-12-31") } },
  ],
  // How often VAT is paid is still asked of VAT.
  [
    ["verso l'IVA ogni mese o ogni trimestre?", "e la prossima?"],
    undefined,
    owner,
    { ...vat, state: "open", ask: "when", first: { which: "next", of: "date" } },
  ],
  // Each instalment has its own month.
  [
    ["la seconda rata IRES l'ho pagata a luglio?", "di quanto era la prima?"],
    undefined,
    owner,
    {
      ...{ rows: ["taxes"], state: "paid", ask: "amount", only: { kind: ["ires"], instalment: 1 } },
      time: { by: "due", periods: during("2026-01-01", "2026-12-31") },
    },
  ],
  [
    ["l'IVA di settembre l'ho versata?", "e quelle di prima quando?"],
    undefined,
    owner,
    {
      ...{ ...vat, state: "paid", ask: "when" },
      time: { by: "taxPeriod", periods: [{ from: "", to: "2026-08-31" }] },
    },
  ],
  // Whether somebody's invoices are in a figure, and in VAT.
  [
    ["quanto ho fatturato a ottobre?", "ma sei sicuro? il canile l'hai contato?"],
    undefined,
    owner,
    { ...sold, ask: "whether", only: ofKennel, time: october },
  ],
  [
    ["quanto ho speso a ottobre?", "quella della scuderia c'è?", "e l'affitto l'hai contato?"],
    undefined,
    owner,
    { ...spent, ask: "whether", only: { matter: rent }, time: october },
  ],
  [
    ["l'IVA di ottobre", "c'è dentro anche il canile?"],
    { period: ["2026-10-01", "2026-10-31"] },
    owner,
    { rows: ["sales", "purchases"], ask: "whether", only: ofKennel, time: october },
  ],
  // A new subject.
  [
    ["quanto mi deve la scuderia?", "senti, ma l'IVA di settembre quant'è?"],
    undefined,
    owner,
    { ...vat, time: taxOfSeptember },
  ],
  [
    ["quanto ho in banca?", "torniamo ai clienti, se mi pagano tutti quelli in ritardo quanto incasso?"],
    undefined,
    owner,
    { ...owed, state: "late" },
  ],
  [
    ["clienti in ritardo", "la scuderia mi doveva di più"],
    undefined,
    owner,
    expect.not.objectContaining({ first: expect.anything() }),
  ],
  [
    ["Montebello ha versato l'IVA?", "c'è qualcuno indietro coi versamenti?"],
    undefined,
    firm,
    { rows: ["taxes"], state: "late", ask: "whether" },
  ],
  [
    ["quanti soldi mi dovrebbero entrare a dicembre?", "e usciranno?"],
    undefined,
    owner,
    { rows: due, state: "open", ask: "amount", time: { by: "due", periods: during("2026-12-01", "2026-12-31") } },
  ],
])("%j after what was told: %j", async (questions, named, known, query) => {
  // Compared in full, with one exception: the row that is wrapped in a matcher says just that no
  // ranking may appear. "La scuderia mi doveva di più" is a statement, and "di più" in it asks for
  // no first place. An advance is told apart from the rest in the same way: after December's
  // advance "il resto di dicembre" is looked for by the tax period December 2025 and without the
  // matter "acconto".
  expect(await read(questions, known, named)).toEqual([{ is: "query", query }]);
});

/**
 * Says that somebody hasn't paid: his invoices are late, and there are two of them. What follows a
 * question with "ha pagato?" is then asked of the open invoices, so "quante sono?" counts what is
 * owed and not what was paid.
 */
const notPaid = { party: ["stable"], document: ["vet-12", "vet-9"], state: ["late"] };
/**
 * Says that the invoice wasn't delivered but refused. "Quanto?" after it keeps the state from the
 * answer, "refused", and not the "sent" that was asked about.
 */
const notSent = { party: ["kennel"], document: ["vet-12"], state: ["refused"] };
/**
 * Serves twice: as what the answer told and as the `only` of the query that is expected after it.
 * Because more than one party is named, "che numero hanno?" asks for telephones, while "che numero
 * ha?" after a question about one invoice asks for the invoice's number.
 */
const severalLate = { party: ["stable", "kennel"], state: ["late"] };
// The state in an answer can contradict the question. These rows put a question that is answered
// with no and then a few words that make sense just for what the answer told. "E se paga?" after
// it adds the money in the bank to what the stable owes.
test.each<[string[], Exchange["named"], Query]>([
  // After a no, what was told is asked about.
  [["la scuderia ha pagato?", "quante sono?"], notPaid, { ...owed, ask: "number", only: ofStable }],
  [["la scuderia ha pagato?", "quale?"], notPaid, { ...owed, only: ofStable }],
  [
    ["la fattura del canile è partita?", "quanto?"],
    notSent,
    { ...sold, state: "refused", only: { ...ofKennel, ...of12 } },
  ],
  [["la scuderia ha pagato?", "me le elenchi?"], notPaid, { ...owed, only: ofStable }],
  [["la scuderia ha pagato?", "di quando sono?"], notPaid, { ...owed, ask: ["date"], only: ofStable }],
  [["il canile è in ritardo?", "quanto manca?"], notPaid, { ...owed, state: "late", only: ofKennel }],
  // An invoice has a number, its customer a telephone; of several who are late each has one.
  [["la fattura 12 è pagata?", "che numero ha?"], notPaid, { rows: sold12, ask: ["number"], only: of12 }],
  [["chi è in ritardo?", "che numero hanno?"], severalLate, { rows: ["parties"], ask: ["phone"], only: severalLate }],
  // What is in the bank then.
  [["la scuderia ha pagato?", "e se paga?"], notPaid, { ...owed, rows: ["money", "sales"], only: ofStable }],
])("what goes on from an answer: %j", async (questions, named, query) => {
  // `severalLate` carries a `state` that belongs to answers, whereas a query has its state outside
  // `only`. It is taken off here so that one constant can serve for both. For the other rows this
  // changes nothing. Every row has to have an `only`, since taking apart an undefined value would
  // throw.
  const { state: _, ...only } = query.only as NonNullable<Exchange["named"]>;
  // The expected query is put together again with the `only` that has lost its state; everything
  // else stays as the row says. `named` still goes in with its state, because that is what turns
  // the reading.
  expect(await read(questions, owner, named)).toEqual([{ is: "query", query: { ...query, only } }]);
});

// "Se non paga" could go on with the sum that is owed, but "cosa succede?" asks for consequences.
// These stand in a text on the law and in no figure, so the result must be a section although the
// question before was a query.
test("who doesn't pay is taken to court, whatever was asked of him", async () => {
  // Just the section is compared. That the stable was spoken of may show in other parts of the
  // result, which this case leaves open.
  expect(await read(["quanto mi deve la scuderia?", "se non paga cosa succede?"])).toMatchObject([
    { section: "legge-incassi/Avvocato e causa a un cliente che non paga" },
  ]);
});

// Word order decides. "L'ultima fattura l'ha pagata?" picks the last invoice and asks for its
// state. "L'ultima che ha pagato" picks by payment, and the last payment may belong to an older
// invoice, so the rows must be collections.
test("whether the last one was paid is asked of that one, what was paid last is a payment", async () => {
  const last = { which: "last", of: "date" } as const;
  // Put together from the parts that matter and without the rows, which the comparison therefore
  // doesn't look at. The customer comes from the question before, as the second one names nobody.
  const paid = { state: "paid", ask: "whether", only: ofStable, first: last };
  expect(await read(["la scuderia mi deve soldi?", "l'ultima fattura l'ha pagata?"])).toMatchObject([{ query: paid }]);
  expect(await read(["qual è l'ultima che ha pagato la scuderia?"])).toMatchObject([
    { query: { rows: ["collections"], ask: "amount", first: last } },
  ]);
});

// "Altre" excludes what was just told. The answer named an invoice and its customer, and leaving
// out the customer would hide other invoices of the same customer that are still waiting. So
// `without` must hold the document alone.
test("of invoices that are still to be sent the refused one is left out, and not its customer", async () => {
  // Both ids are given so that the choice between them is a real one: with the document alone the
  // customer couldn't be left out by mistake.
  const named = { party: ["kennel"], document: ["vet-12"] };
  const [asked] = await read(["ci sono fatture scartate?", "ne ho altre da spedire?"], owner, named);
  // `without` is compared as a list, so the customer's id beside the document's would fail here,
  // too. The state has to become "unsent", since "da spedire" replaces the refused ones that the
  // first question was about.
  expect(asked).toMatchObject({ query: { state: "unsent", only: { without: ["vet-12"] } } });
});

// The second question has no "come" of its own. It must take that over from the first, otherwise
// "registrare un incasso" could be read as a question about collections and be answered with a
// figure.
test("what goes on from how something is done asks how, too", async () => {
  expect(await read(["come faccio una nota di credito?", "e per registrare un incasso?"])).toMatchObject([
    { section: "banca/Registrare un incasso o un pagamento" },
  ]);
});

// Follows a list through several turns. Two invoices were told at first, then "vet-12" was the
// highest and the one asked about. What is left of the list is "vet-9", and that is "l'altra",
// though its last mention lies three questions back. "Paid" comes from the question just before.
test("'l'altra' is the one of a list that nobody has spoken of since", async () => {
  // Written out by hand because `read` gives every earlier question the same `named`. Here the
  // first answer holds both documents and the later ones hold one, and the difference between them
  // is what the result is worked out from.
  const earlier: Exchange[] = [
    { question: "quante fatture ho fatto a ottobre?", named: { document: ["vet-12", "vet-9"] } },
    { question: "qual è la più alta?", named: { document: ["vet-12"] } },
    { question: "l'ha pagata?", named: { document: ["vet-12"] } },
  ];
  // Calls `understand` itself for the same reason. The result isn't trimmed as in `read`, so it is
  // compared with `toMatchObject`, which lets further fields pass.
  const asked = understand("e l'altra?", earlier, owner, await loadLanguage({ resourcesDir: "resources" }));
  expect(asked).toMatchObject([{ query: { state: "paid", only: { document: ["vet-9"] } } }]);
});

// A question after a help text could be taken for a continuation of it, and words that nobody
// knows could be forced into something known. Both must not end in a figure.
test("what has words of its own doesn't go on from a text", async () => {
  const [weather] = await read(["come aggiungo un cliente?", "quanti gradi ci sono fuori?"]);
  // Leaves open what the result is, as long as it is no query: "quanti" alone is no reason to
  // count something in the books.
  expect(weather!.is).not.toBe("query");
  // A place is no slip of "basta".
  expect(await read(["quanto vendo a bastia?"])).not.toMatchObject([{ is: "query" }]);
});

// An "e" may join two questions or two parts of one. The cases show both sides, and how parts that
// are said once are shared between the halves.
test("two questions in one are two", async () => {
  // Two verbs with a "quanto" each make two readings. The length is all that is checked here; the
  // next lines look into the contents.
  expect(await read(["quanto ho incassato e quanto ho speso?"])).toHaveLength(2);
  // "A ottobre" is said once, at the very end, yet it has to hold for what was collected as well
  // as for what was spent. If it stuck to its own half, a total without October would stand beside
  // one for October.
  const ofBoth = await read(["quanto ho incassato e quanto ho speso a ottobre?"]);
  expect(ofBoth).toMatchObject([{ query: { time: october } }, { query: { time: october } }]);
  // The second half has neither a verb nor a "quanto". That both halves begin with "mese" and rank
  // it differently is what makes them two.
  expect(await read(["mese migliore e mese peggiore del 2025?"])).toHaveLength(2);
  // Here the "e" makes no second question: "e quanto" wants the amount beside each client who
  // hasn't paid, and the same list can tell both.
  expect(await read(["chi non ha pagato l'iva e quanto?"], firm)).toHaveLength(1);
  // The second goes on from what the first is answered.
  const namedOf = () => ({ document: ["vet-12"] });
  // `namedOf` gives what the first half would be answered with, before anybody has seen an answer.
  // So "quando scade?" can be asked of "vet-12", the last invoice. Without it the second half
  // would have nothing to refer to. The local `due` hides the rows of the same name above.
  const [, due] = await read(["qual è l'ultima fattura e quando scade?"], { ...owner, namedOf });
  expect(due).toMatchObject({ query: { only: { document: ["vet-12"] } } });
});

// These questions look much like those on the data but ask for a rule or a way to do something. A
// section is named by its file and its heading, so changing a heading in the resources breaks the
// row. "Posso", "devo" and "come" are typical signs, yet not enough: "quanti giorni ho per fare la
// fattura?" has none of them and is still a rule. With `isOrder` the person has told the assistant
// to do a thing, and gets the text on how it is done.
test.each<[string[], object]>([
  [["come si corregge una fattura già mandata?"], { is: "section" }],
  // The law has its months, too.
  [
    ["è arrivata una fattura di dicembre, l'iva va a dicembre o a gennaio?"],
    { section: "legge-spese/In che mese si detrae l'IVA di una fattura ricevuta" },
  ],
  // No example has these two words, which are alike to others.
  // Written beside a text, word for word.
  [["Quando posso usare il reverse charge?"], { section: "legge-spese/Acquisti dall'estero senza IVA" }],
  [["posso cestinare i faldoni vecchi?"], { section: "legge-documenti/Per quanti anni si tengono i documenti" }],
  // All words of it mean something in the data, too.
  [
    ["quanti giorni ho per fare la fattura?"],
    { is: "section", section: "legge-fatture/Entro quando si manda la fattura" },
  ],
  [["a mio cugino ci vuole la fattura?"], { section: "legge-fatture/Fattura o scontrino" }],
  [
    ["quanto abbiamo fatturato?", "un cliente mi chiede la fattura invece dello scontrino, devo farla?"],
    { section: "legge-fatture/Fattura o scontrino" },
  ],
  [["monto un lavandino in una casa, che iva?"], { section: expect.stringMatching("^legge-iva/IVA su") }],
  [["ho preso una stampante, quanto recupero?"], { section: "legge-spese/Computer, macchinari e attrezzi" }],
  [["devo emettere fattura se mi paga un parente?"], { section: "legge-fatture/Fattura o scontrino" }],
  [
    ["quanti giorni ha un'azienda per pagare?", "gli posso mettere gli interessi di mora?"],
    { section: "legge-incassi/Interessi ai clienti che pagano tardi" },
  ],
  [["ti conviene restare nel forfettario?"], { section: "legge-altro/Mi conviene: regime, acquisti, partita IVA" }],
  // Whoever is paid so isn't a worker, unless he is named as one.
  [["questa la potrei pagare in contanti?"], { section: "legge-incassi/Contanti" }],
  [["all'operaio posso dare i soldi in mano?"], { section: "legge-incassi/Stipendi in contanti" }],
  [["le brioche che butto la sera vanno segnate?"], { section: "legge-spese/Merce buttata, rubata o persa" }],
  [["dove la faccio una richiesta documenti?"], { section: "studio/Richiedere documenti al cliente" }],
  // "Posso chiudere ottobre?" is told by the data.
  [["chiudere ottobre come si fa?"], { section: "studio/Chiudere il mese" }],
  [["il programma è lento"], { section: "core/Chiedere assistenza" }],
  [["lo sdi mi ha rifiutato la fattura, e adesso?"], { section: "sdi/Fattura scartata" }],
  // The last day to send an invoice isn't the invoice's own.
  [["entro che giorno devo mandare la fattura 12?"], { section: "legge-fatture/Entro quando si manda la fattura" }],
  [
    ["entro quando devo mandare la fattura?"],
    { is: "section", section: "legge-fatture/Entro quando si manda la fattura" },
  ],
  [
    ["posso scaricare il pranzo con un cliente?", "e se pago in contanti?"],
    { is: "section", section: "legge-spese/Cene con clienti e cena di Natale" },
  ],
  [["paga l'f24 di ottobre"], { section: "f24/Dal modello al pagamento confermato", isOrder: true }],
  [["ho fatture da mandare?", "allora mandale"], { section: "sdi/Inviare una fattura allo SDI", isOrder: true }],
  // What follows is told of the very thing that was spoken of.
  [
    ["devo fare lo scontrino per un caffè?", "e se me lo dimentico?"],
    { section: "legge-incassi/Multa per lo scontrino non fatto" },
  ],
  [["posso incassare 6000 euro in contanti?", "che multa rischio?"], { section: "legge-incassi/Contanti" }],
  [
    ["quanta IVA devo versare?", "e se la pago fra un mese?"],
    { section: "legge-versamenti/Pagare una tassa in ritardo: il ravvedimento" },
  ],
  [["posso scaricare i pranzi?", "e le cene?"], { section: "legge-spese/Cene con clienti e cena di Natale" }],
  [["posso scaricare il furgone?", "che multa rischio?"], { section: "legge-altro/Che cosa si rischia" }],
  // What the text speaks of is asked of it, not of one's own figures.
  [
    ["la scuola paga senza IVA?", "l'IVA chi la versa?"],
    { section: "legge-iva/Split payment: fatture a enti pubblici" },
  ],
  [["mi lasciano una caparra, la fatturo?", "ci metto l'IVA?"], { section: "legge-fatture/Acconti, caparre e saldo" }],
  [["posso farmi pagare 7000 euro in contanti?", "metà e metà?"], { section: "legge-incassi/Contanti" }],
  [["quanto mi hanno trattenuto?", "poi me li ridanno?"], { section: "legge-ritenute/Ritenuta che ti tolgono" }],
  [["a che punto sono con gli 85mila?", "e se li supero?"], { section: expect.stringMatching("limiti e requisiti$") }],
  [["cosa succede se supero gli 85mila?", "e a che punto sono?"], { section: expect.stringMatching("requisiti$") }],
  [["come invio una fattura?", "ne sei certo?"], { section: "sdi/Inviare una fattura allo SDI", repeated: "doubted" }],
  // Something new has its own text.
  [
    ["devo mettere il bollo?", "un paziente vuole pagarmi in contanti, va bene?"],
    { section: "legge-incassi/Contanti" },
  ],
  [
    ["posso scaricare i pranzi?", "e un computer da 450 euro?"],
    { section: "legge-spese/Computer, macchinari e attrezzi" },
  ],
  [["devo mettere il bollo in fattura?", "e i contributi?"], { section: "legge-versamenti/Contributi INPS" }],
  // Another case of the same, but another thing.
  [["se pulisco un appartamento che iva metto?", "e per un ufficio?"], { section: "legge-iva/IVA sulle pulizie" }],
  [
    ["fattura a un cliente tedesco, che iva metto?", "e a un privato?"],
    { section: "legge-iva/Vendere a clienti esteri" },
  ],
  [["posso scaricare il computer?", "e l'auto?"], { section: "legge-spese/Auto, furgone e carburante" }],
  [["mi è arrivata una cartella, cosa faccio?"], { section: "legge-altro/Cartelle, avvisi e rate con il fisco" }],
  [["monto una cucina a una coppia, quanta iva?"], { section: expect.stringMatching("^legge-iva/IVA sui lavori in") }],
  // No way in the application tells it.
  [
    ["se il cliente non mi paga l'iva la devo versare lo stesso?", "e come la recupero?"],
    { section: "legge-incassi/Fattura non pagata e IVA" },
  ],
  [
    ["ho sbagliato l'importo in una fattura già mandata, che faccio?", "come si fa nel programma?"],
    { section: "fatture/Correggere una fattura con una nota" },
  ],
  [
    ["posso scaricare i regali ai clienti?", "fino a che cifra?", "e l'iva la recupero?"],
    { section: "legge-spese/Regali ai clienti" },
  ],
  [["ho fatto un acquisto, recupero l'iva?"], { section: "legge-spese/IVA degli acquisti: se si recupera" }],
  [["quando pago l'iva?", "posso pagarla a rate?"], { section: "legge-altro/Pagare a rate" }],
  [
    ["quanto pago col ravvedimento?", "codice tributo della sanzione"],
    { section: "legge-versamenti/Codici tributo F24" },
  ],
  [["quante ritenute devo versare?", "con che codice?"], { about: { kind: ["ritenute"] } }],
  // Who is paid wages needs no name, and the text that was told has a case on them.
  [["posso pagare un fornitore in contanti?", "e lo stipendio di Ornella?"], { section: "legge-incassi/Contanti" }],
  [["la mia fattura va al 10 o al 22?"], { section: "legge-iva/Aliquote IVA di merce e servizi" }],
  // What is exempt, withheld from an author or asked for by a public body has texts of its own.
  [
    ["come mai l'odontotecnico non mette l'IVA sulle dentiere?"],
    { section: "legge-iva/IVA su medici, dentisti e protesi" },
  ],
  [["a una scrittrice quanto trattengo sui diritti?"], { section: "legge-ritenute/Ritenuta sui diritti d'autore" }],
  [["la provincia vuole il CIG?"], { section: "legge-fatture/Fattura a un ente pubblico: CIG e codice ufficio" }],
  [
    ["a una paziente serve la fattura elettronica?"],
    { section: "legge-fatture/Fattura ai pazienti e Tessera Sanitaria" },
  ],
  [
    ["una fattura già mandata si può correggere?", "c'è un limite di tempo?"],
    { section: "legge-fatture/Correggere una fattura già inviata" },
  ],
  [["se faccio la messa in piega a domicilio l'iva cambia?"], { section: "legge-iva/Aliquote IVA di merce e servizi" }],
  [["quanto devo di iva?", "si può dividere?"], { section: "legge-altro/Pagare a rate" }],
  // What is to be done is asked of what was told before it.
  [["devo annullare una fattura, da dove parto?"], { section: "fatture/Correggere una fattura con una nota" }],
  [["il telefono lo scarico?", "tutto?"], { section: "legge-spese/Telefono e internet" }],
  // The thing itself needs no example.
  [["che IVA ha uno scolapasta?"], { section: "legge-iva/Aliquote IVA di merce e servizi" }],
  // What is sold or done says more than to whom.
  [["che IVA metto su una culla usata presa da un privato?"], { section: "legge-iva/Vendere merce usata" }],
  [
    ["che IVA metto in fattura per riparare una bici a un privato?"],
    { section: "legge-iva/IVA sulle riparazioni di oggetti" },
  ],
  // What one tells of a case is no aside.
  [
    ["sostituisco la frizione a un cliente, quanta IVA?"],
    { section: "legge-iva/IVA sulle riparazioni di auto e moto" },
  ],
  [["conta l'incassato o il fatturato?"], { section: "legge-forfettario/Regime forfettario: limiti e requisiti" }],
  [
    ["perché si versa il 18 e non il 16?"],
    { section: "legge-versamenti/Scadenze di sabato, nei giorni festivi e in agosto" },
  ],
  [["quanto si trattiene a un avvocato?", "quando si versa?"], { section: "legge-ritenute/Ritenuta che trattieni tu" }],
  [
    ["serve il bollo in fattura?", "e quando lo pago?"],
    { section: "legge-fatture/Bollo sulle fatture: entro quando si paga" },
  ],
  [
    ["posso pagare Zeta a rate?", "e se pago tardi?"],
    { section: "legge-incassi/Pagare un fornitore a rate o in ritardo" },
  ],
  [["ho fatture scartate?", "devo cambiare numero?"], { section: "sdi/Fattura scartata" }],
  [["le mie fatture vanno con iva o senza?"], { section: "legge-iva/Mettere l'IVA in fattura" }],
  [["se fatturo al comune cambia qualcosa?"], { section: "legge-iva/Split payment: fatture a enti pubblici" }],
  [
    ["come scarico il pdf di una fattura?", "e per mandarla per mail?"],
    { section: "fatture/Mandare al cliente la copia della fattura" },
  ],
  [["mi serve la lista dei fornitori in excel"], { section: "fatture/Elenchi che non si stampano né si esportano" }],
  [["come consegno le fatture di aprile alla commercialista?"], { section: "studio/Far avere le fatture allo studio" }],
  [
    ["posso spostare la scadenza di una fattura già inviata?"],
    { section: "fatture/Cambiare la scadenza di una fattura" },
  ],
  [
    ["come chiedo un documento a un cliente?", "gli arriva un avviso?"],
    { section: "studio/Richiedere documenti al cliente" },
  ],
  [["apri la finestra"], { section: "limiti-responsabilita/Che cosa Kelvo non fa", isOrder: true }],
  [
    ["entro quando va mandata la fattura?", "se me ne dimentico che sanzione rischio?"],
    { section: "legge-fatture/Multa per una fattura in ritardo o mai fatta" },
  ],
  [
    ["che bollette devo pagare?", "e se le pago a gennaio?"],
    { section: "legge-incassi/Pagare un fornitore a rate o in ritardo" },
  ],
  // Of a day that is named the text has the last one.
  [["ho consegnato un tavolo il 12 novembre, entro quando mando la fattura?"], { day: "2026-11-12" }],
  [["ho finito un lavoro il 12 novembre, entro quando mando la fattura?"], { day: undefined }],
  // Who pays how stands in no data, what one may take in cash in a text.
  [
    ["quanti fornitori ho?", "chi di loro si fa pagare con la carta?"],
    { section: "limiti-responsabilita/Che cosa non è nei dati" },
  ],
  [["un cliente può pagarmi in contanti?"], { section: "legge-incassi/Contanti" }],
  // What a client owes to the firm isn't in that client's books.
])("%j is told by a text", async (questions, asked) => {
  // One result is expected, and of that result just the fields in the row. Some rows are therefore
  // about something other than the section: the day from which a term is counted, or the kind of
  // tax that a code is wanted for.
  expect(await read(questions)).toEqual([expect.objectContaining(asked)]);
});

// The same follow-up leads to different texts depending on the state that the answer told. "Che
// faccio?" after a refused invoice leads to what to do with it, and "come mi muovo?" after a late
// customer to the reminder. The subject counts as well as the state: a late bill leads to paying a
// supplier, late VAT to the surcharge. Without a state the text of the first question has to carry
// on by itself, unless a new thing is named.
test.each<[string, string | undefined, string, string]>([
  ["la fattura della scuderia è arrivata?", "refused", "e adesso che faccio?", "sdi/Fattura scartata"],
  ["la fattura della scuderia è arrivata?", "refused", "serve una nota di credito?", "sdi/Fattura scartata"],
  ["la fattura della scuderia è arrivata?", "refused", "quanto tempo ho?", "sdi/Fattura scartata"],
  ["la fattura della scuderia è arrivata?", "refused", "e in questi casi come si fa?", "sdi/Fattura scartata"],
  ["la scuderia mi ha pagato?", "late", "come mi muovo?", "pec/Inviare un sollecito di pagamento"],
  ["quanto devo a Zeta?", "late", "cosa devo fare?", "banca/Pagare un fornitore"],
  ["ho versato l'iva?", "late", "come faccio il ravvedimento?", "ravvedimento/Calcolare il ravvedimento in Telvara"],
  ["ho fatture da mandare?", "unsent", "che termine ho?", "legge-fatture/Entro quando si manda la fattura"],
  ["posso pagare l'iva a rate?", undefined, "come mai?", "legge-altro/Pagare a rate"],
  ["la luce è pagata?", "late", "la pago oggi, poi come lo segno?", "banca/Registrare un incasso o un pagamento"],
  [
    "posso scaricare il telefono?",
    undefined,
    "ho comprato un pc, lo scarico?",
    "legge-spese/Computer, macchinari e attrezzi",
  ],
])("%j, told as %j: %j is asked of that", async (question, state, next, section) => {
  // The state is put into a list, the way an answer tells it, and nothing else is named. Rows
  // without a state pass no `named` at all instead of an empty one.
  const asked = await read([question, next], owner, state ? { state: [state] } : undefined);
  expect(asked).toMatchObject([{ section }]);
});

// Few words refer to the rows of the question before, and the same words would mean something else
// by themselves. The two halves show it for the data and for the texts.
test("what is told of a tax, and what a firm waits for, is what the next question is about", async () => {
  // "Le" stands for the amounts withheld. The kind has to be kept while the state turns from what
  // is to be paid into what was paid.
  expect(await read(["quante ritenute devo versare?", "le abbiamo versate?"])).toMatchObject([
    { is: "query", query: { rows: ["taxes"], state: "paid", only: { kind: ["ritenute"] } } },
  ]);
  // By itself "sollecito" is about customers who owe money. After a question about missing
  // documents it has to be the reminder for those, so the text is the one on asking a client for
  // documents.
  expect(await read(["chi non ha mandato i documenti?", "mando un sollecito?"], firm)).toMatchObject([
    { section: "studio/Richiedere documenti al cliente" },
  ]);
});

// A text can be asked for in general or with one client in mind, and `about` has to tell which.
// The first row leaves the client behind, since handing certificates to professionals is a rule
// for everybody. In the other two the verb or the pronoun still points to him.
test.each<[string[], string[] | undefined]>([
  [["Montebello è forfettaria?", "entro quando consegno le cu ai professionisti?"], undefined],
  [["Montebello è forfettaria?", "può assumere un dipendente?"], ["farm"]],
  [["quanta iva deve Montebello?", "che codice tributo ci metto?"], ["farm"]],
])("a firm: %j is a rule for %j", async (questions, company) => {
  // Further readings are ignored; the check is on whom the first one is about.
  const [asked] = await read(questions, firm);
  expect(asked).toMatchObject({ is: "section" });
  // If the result weren't a section the expression would be `false`, and that isn't equal to
  // `undefined`. So the row that expects no company can't pass by way of another kind of result.
  expect(asked?.is === "section" && asked.about?.company).toEqual(company);
});

// "È pulito?" says nothing about what is to be checked. The check and its month have to come from
// the question on the first client, and just the client is exchanged.
test("after a check of one client's data another one's are checked for the same", async () => {
  // October is named as the month to be closed, not as the time of a figure. It has to turn up in
  // the check as the period from the 1st to the 31st, and it must not be lost when the second
  // client is named.
  const questions = ["prima di chiudere ottobre c'è qualcosa che non quadra da Montebello?", "e Ferri è pulito?"];
  expect(await read(questions, firm)).toMatchObject([
    { is: "section", check: { period: october.periods[0] }, about: { company: ["vet"] } },
  ]);
  // The same beginning, but "scartate" is a state that invoices have in the data. It therefore
  // leads from a check to a query, with the client kept.
  const [refused] = await read(["Montebello ha fatture doppie?", "e scartate dallo sdi?"], firm);
  expect(refused).toMatchObject({ query: { state: "refused", only: { company: ["farm"] } } });
});

// "Ci deve" from a firm means its own fees. The client's books hold what others owe him and what
// he owes them, so a figure from there would be about something else. The expected section is the
// one that says it isn't in the data.
test("what a client owes to the firm isn't in that client's books", async () => {
  expect(await read(["quanto ci deve Montebello?"], firm)).toMatchObject([{ section: notInData }]);
  // With "ai fornitori" the same verb is about the client's own debts again, and those can be
  // told. The pair shows that it isn't the name of the client that stops the figure.
  expect(await read(["quanto deve Montebello ai fornitori?"], firm)).toMatchObject([
    { is: "query", query: { only: { company: ["farm"] } } },
  ]);
});

// A figure for something else than what was asked is worse than none.
test.each([
  ["quanto mi deve Pizzaferro?"],
  ["quanti cavalli ho visitato?"],
  ["è arrivata la posta?"],
  ["il canile ha confermato l'appuntamento?"],
  ["abbiamo pagato due volte qualcuno?"],
  ["quanto è alta la torre di Pisa?"],
])("%j: no figure", async (...questions) => {
  // Each row holds one question here; they are collected into a list because `read` expects a
  // conversation.
  const [asked] = await read(questions);
  // Any other result will do, a text as well as one that says it is unsure. The rows bring words
  // that the data know beside something they don't: the verb for owing beside an unknown name,
  // "quanti" beside horses, "pagato" beside a question on double payments.
  expect(asked!.is).not.toBe("query");
});

// A query is put into words, and these words are read again. Both directions have to agree, since
// a question that is offered to somebody and then asked must bring up what it promised. Parts have
// to survive, too: the customer in brackets, and a month written with its year.
test.each<[Query, string]>([
  [{ ...owed, only: ofStable }, "quanto devo incassare (Scuderia Valverde S.s.)?"],
  [{ ...owed, ask: "when" }, "quando devo incassare?"],
  [{ ...sold, time: october }, "quanto ho fatturato (ottobre 2026)?"],
  [{ ...sold, state: "refused" }, "quali fatture sono state scartate?"],
  [{ ...sold, state: "unsent" }, "quali fatture devo ancora inviare?"],
  [{ ...sold, state: "draft" }, "quali fatture sono in bozza?"],
  [{ ...owed, state: "late" }, "quanto mi devono i clienti in ritardo?"],
  [owing, "quanto devo pagare ai fornitori?"],
  [spent, "quanto ho speso?"],
  [received, "quanto ho incassato?"],
  [{ ...received, rows: ["payments"] }, "quanto ho pagato?"],
  [{ rows: ["taxes"], state: "open", ask: "amount" }, "quanto devo versare di tasse?"],
  [{ rows: ["result"], ask: "amount" }, "quanto ho guadagnato?"],
  [{ rows: ["requests"], state: "open", ask: "amount" }, "quali documenti mancano?"],
])("%j is offered as %j, and read as such", async (query, question) => {
  // Just the four fields that are filled in are there, hence the cast by way of `unknown`. The
  // customers are needed so that an id in a query can be written as a name.
  const context = { customers: parties, companies: new Map(), firmClients: 1, companyCount: 1 } as unknown as AiContext;
  // The wording is compared letter by letter, so a change of label has to be made here as well as
  // in the writer.
  expect(asQuestion(query, context)).toBe(question);
  // Read without any conversation. An offered question therefore has to be complete in itself and
  // can't lean on what was said before.
  expect(await read([question])).toEqual([{ is: "query", query }]);
});

// An unknown name must not be passed over in silence, nor should the rest of the question be lost.
// The result keeps both: the word that wasn't understood and the query that is left without it.
test("what was understood without a word is offered, and whoever says yes has asked it", async () => {
  const question = "quanto mi deve Pizzaferro?";
  // `understood` is the question about all customers. It is held ready and not answered, because a
  // total for all would look like the sum for the one who was named.
  expect(await read([question])).toMatchObject([{ words: ["pizzaferro"], understood: owed }]);
  // "Sì" takes the query that was held ready and makes it the question. Now it is a full query,
  // compared in every part.
  expect(await read([question, "sì"])).toEqual([{ is: "query", query: owed }]);
  // Anything but a yes leaves the offer behind and is read as what it is. Paying by instalments
  // has a text of its own.
  expect(await read([question, "si può fare a rate?"])).toMatchObject([{ is: "section" }]);
});

// Looks at the names alone, apart from what is asked. A person may be named by part of his name,
// by the number of his invoice or by his trade. The last three rows have words that come close
// without naming anybody: "ambulatorio" after "che iva metto" is a kind of building to work on,
// although a company's name begins with it.
test.each([
  ["la scuderia ha pagato?", true],
  ["quanto devo a Zeta?", true],
  ["la 12 è stata pagata?", true],
  ["quanto devo al mascalcio?", true],
  ["che iva metto sull'ambulatorio?", false],
  ["quali fatture devo ancora mandare?", false],
  ["ci sono F24 da pagare?", false],
])("%j names somebody: %j", async (question, isOfSomebody) => {
  // These names hide the lists above within this function: here they are what was found in the
  // question, not who is known.
  const { parties, companies, documents } = namedBy(question, owner, await loadLanguage({ resourcesDir: "resources" }));
  // It makes no difference in which of the three lists somebody was found; one entry is enough.
  expect(parties.length + companies.length + documents.length > 0).toBe(isOfSomebody);
});

// Where nobody matches, the result isn't empty but holds an entry with the words themselves, such
// as "di Bologna". That keeps the condition alive: with no entry the question would be about all
// customers. An empty list is right just where the words name no place at all, as in "clienti a
// rischio". "Fornitori esteri" finds no one either, because the one who lives abroad is a
// customer.
test.each<[question: string, known: Known, ids: string[]]>([
  ["clienti di Todi", owner, ["bakery"]],
  ["fornitori di Todi", owner, ["lab"]],
  // They go on from either.
  ["e di Todi?", owner, ["lab", "bakery"]],
  ["clienti di Todi", firm, ["farm"]],
  ["clienti della pubblica amministrazione", owner, ["kennel"]],
  // Nobody lives there whom one knows: all the others aren't meant.
  ["clienti di Bologna", owner, ["di Bologna"]],
  ["quali clienti ho a Bologna?", firm, ["di Bologna"]],
  ["fornitori esteri", owner, ["all'estero"]],
  // No town.
  ["clienti a rischio", owner, []],
  ["clienti da sollecitare", firm, []],
  ["fornitori di dicembre", owner, []],
])("%s: those who live there", async (question, known, ids) => {
  // Parties and companies are kept apart by new names, since the expected ids may come from either
  // list depending on who asks.
  const { parties: named, companies: clients } = namedBy(
    question,
    known,
    await loadLanguage({ resourcesDir: "resources" }),
  );
  // Parties come in groups and are flattened, then the companies follow. Within a group the order
  // is that of the list they were found in, which is why the lab stands before the bakery.
  expect([...named.flat(), ...clients].map(({ id }) => id)).toEqual(ids);
});

// A supplier's name often holds the thing he sells. "Carburante" alone asks for a kind of cost and
// must not be narrowed to one seller, or bills from others would be missing. The full name, or the
// part that is his alone, does mean him.
test("what is bought isn't whoever is called like it, unless he is named", async () => {
  const sellers = [
    party("pump", "fornitore", "Marecchia Carburanti Snc"),
    party("ads", "fornitore", "Pixel Pubblicità"),
  ];
  // Loaded once for all questions of this case, which then run without waiting.
  const language = await loadLanguage({ resourcesDir: "resources" });
  // Replaces everybody in the archive by the two sellers. Of each group that was found the first
  // one is taken, so the result can be compared as a plain list of ids.
  const named = (question: string) =>
    namedBy(question, { ...owner, partiesOf: () => [sellers] }, language).parties.flatMap(([one]) => one?.id);
  // None of the three may name a seller: two hold the word for fuel, once beside a year, and the
  // third has a word that begins like the other seller's trade.
  expect(["carburante", "spese carburante 2026", "pubblica amministrazione"].flatMap(named)).toEqual([]);
  // All three do name one, in the order of the questions. The middle one is the full name without
  // any verb, and there the trade word counts as part of the name.
  expect(["quanto devo a Marecchia?", "Marecchia Carburanti", "quanto devo a Pixel?"].flatMap(named)).toEqual([
    "pump",
    "pump",
    "ads",
  ]);
});

// The name of this client is also the word for accounts. Whether it is he depends on the sentence:
// as the one who pays, owes or sells he is meant, with an article in the plural he isn't.
test("a name that is a word, too, is somebody's before what he does", async () => {
  const conti = { id: "conti", ragioneSociale: "Panetteria Conti S.n.c." } as Company;
  // Adds the new client to the two others and doesn't replace them, so he has to be found among
  // several.
  const known = { ...firm, companies: [...companies, conti] };
  const language = await loadLanguage({ resourcesDir: "resources" });
  const named = (question: string) => namedBy(question, known, language).companies;
  const asked = ["conti ha pagato l'iva?", "quanto deve conti di iva?", "quanto ha fatturato conti?"];
  // The name stands first, in the middle and last, and has no capital letter that would give it
  // away. Each time exactly this client has to be found.
  expect(asked.map(named)).toEqual([[conti], [conti], [conti]]);
  expect(["e conti invece?", "fatture doppie nella contabilità di conti?"].map(named)).toEqual([[conti], [conti]]);
  // The same word with "i" or "quanti" is a common noun. Both lists must be empty; a client found
  // here would narrow a question about all of them.
  expect(["i conti tornano?", "quanti conti correnti hanno?"].map(named)).toEqual([[], []]);
});

// A trade can belong to a client of the firm and to a supplier in somebody's books. What is asked
// decides: VAT is paid by the clients that the firm looks after, so the company is meant.
test("who owes taxes is a client of the firm before a supplier of the same trade", async () => {
  // The supplier has the trade in his name, while the client has it just by his code. That makes
  // the supplier the closer match in letters, and the client has to win all the same.
  const known = { ...firm, partiesOf: () => [[party("other", "fornitore", "Veterinario Neri")]] };
  const language = await loadLanguage({ resourcesDir: "resources" });
  expect(namedBy("il veterinario ha versato l'iva?", known, language).companies).toEqual([companies[0]]);
});

// The two names are equal up to the legal form, which is mostly left out when people ask. As long
// as it is said it has to count, otherwise both would be found and the figure would be for two
// companies.
test("of two clients whose names differ in the legal form alone, the one named in full is meant", async () => {
  const sister = { id: "sister", ragioneSociale: "Agricola Montebello S.n.c." } as Company;
  const known = { ...firm, companies: [...companies, sister] };
  const question = "quanto deve pagare Agricola Montebello S.r.l. di IVA?";
  // Exactly one company, the second of the list. The question has the name with its dots and in
  // the midst of other words, so the legal form has to be recognised there.
  expect(namedBy(question, known, await loadLanguage({ resourcesDir: "resources" })).companies).toEqual([companies[1]]);
});

// A month that is the running one and also lies in the year before can be meant either way. The
// year that was spoken of decides, and without one it is the present January.
test("in January a month is of last year only after a question about that year", async () => {
  // Takes the place of the day that was set before the test. It has to be a day in January, since
  // in November there would be just one January that is over.
  firmOn("2027-01-12");
  // Two conversations that differ in "nel 2026" alone. The first leads to a period that begins on
  // 1 January 2027, the second to one that begins on 1 January 2026. Just the beginning is
  // compared, and the end is left open.
  for (const [first, from] of [
    ["quanto ho fatturato?", "2027-01-01"],
    ["quanto ho fatturato nel 2026?", "2026-01-01"],
  ] as const)
    expect(await read([first, "e a gennaio?"])).toMatchObject([{ query: { time: { periods: [{ from }] } } }]);
});

// "L'iva del mese" can be the VAT that is paid in this month or the one that arises in it. On 20
// November the payment day of the 16th is over, so the month's own VAT is meant; on the 10th it is
// still ahead, and the payment is.
test("until its day the VAT of the month is the one to be paid, then that of the month itself", async () => {
  // Just the periods, without a `by`, because the two readings differ in that alone. It hides the
  // constant of the same name, which has the "own" that is wrong for both.
  const november = during("2026-11-01", "2026-11-30");
  expect(await read(["quant'è l'iva del mese?"])).toMatchObject([
    { query: { time: { by: "taxPeriod", periods: november } } },
  ]);
  // Moves today before the 16th within the test. Whatever is read from here on is read on this
  // day.
  firmOn("2026-11-10");
  expect(await read(["quant'è l'iva del mese?"])).toMatchObject([
    { query: { time: { by: "due", periods: november } } },
  ]);
  // On the same 10th an estimate is asked for. What is paid on the 16th is known already, so
  // "stimato" can only be about the month that is still running, and the tax period comes back.
  expect(await read(["saldo iva stimato del mese"])).toMatchObject([
    { query: { time: { by: "taxPeriod", periods: november } } },
  ]);
});

// What is taken over from the question before is a guess, and the archive can prove it wrong. If
// the query finds nothing with it, the part that was taken over is dropped, not what the person
// said.
test("where the time of the question before leaves nothing, it no longer binds", async () => {
  // Says yes to every query that has a time, whichever it is. In this archive a query finds
  // something just when it is asked without one.
  const isOfOctober = ({ time }: Query) => time !== undefined;
  const questions = ["quanto devo pagare a ottobre?", "e l'affitto quando scade?"];
  // The rent without any time, which is what has to be left at the end. The first check adds
  // October to it, the second compares it as it is.
  const ofRent: Query = { rows: ["purchases"], state: "open", ask: "when", only: { matter: rent } };
  // With the usual archive nothing speaks against October, so it is kept from the first question.
  expect(await read(questions)).toMatchObject([{ query: { ...ofRent, time: { periods: october.periods } } }]);
  // The same words on an archive that has nothing for October. Compared in full, so the time has
  // to be gone, while the matter and the state from the second question stay.
  expect(await read(questions, { ...owner, hasNothing: isOfOctober })).toEqual([{ is: "query", query: ofRent }]);
  // The bill before it is the last of those before its month.
  const bills = ["l'affitto di ottobre è pagato?", "e quello prima?"];
  // "Quello prima" is counted from the month that was asked about: everything up to the last day
  // of September, and of that the last one. This time is said by the words and not just taken
  // over, so it stays although the archive says yes to it, too.
  expect(await read(bills, { ...owner, hasNothing: isOfOctober }, { document: ["rent"] })).toMatchObject([
    {
      query: {
        rows: ["purchases"],
        only: { matter: rent },
        first: last,
        time: { periods: [{ from: "", to: "2026-09-30" }] },
      },
    },
  ]);
  // Nor whom it was about.
  const isOfLab = ({ only }: Query) => only?.party !== undefined;
  // The same for a person: any query with a party finds nothing here. The lab from the first
  // question has to give way, as the rent is paid to somebody else.
  const [asked] = await read(["quanto ho pagato al laboratorio?", "quanto pago di affitto?"], {
    ...owner,
    hasNothing: isOfLab,
  });
  // Two checks: the matter that was said is there, and the lab isn't. The first alone would also
  // pass with the lab still beside it.
  expect(asked).toMatchObject({ query: { only: { matter: rent } } });
  expect(asked).not.toMatchObject({ query: { only: ofLab } });
});

// "La fattura per il corso" doesn't say who made it out. At first it is looked for among the
// purchases; if nothing was bought under that name, it has to be an invoice to a customer.
test("an invoice for what nobody has bought is one of one's own", async () => {
  // "Corso" brings its family of words along. They are listed in the order in which the reading
  // gives them, as the comparison is a full one.
  const paid: Query = { ...spent, state: "paid", ask: "whether", only: { matter: ["corso", "corsi", "formazione"] } };
  // It is passed as `hasNothing`, so its yes means that the purchases hold nothing on the matter.
  // It looks at the first kind of rows alone, which is enough to turn down the first reading and
  // to let the one on sales pass.
  const isBought = ({ rows }: Query) => rows[0] === "purchases";
  const question = "la fattura per il corso è stata pagata?";
  expect(await read([question])).toEqual([{ is: "query", query: paid }]);
  const query = { ...paid, rows: ["sales"] };
  // Nothing but the rows changes: state, question and matter have to be the same on the other
  // side.
  expect(await read([question], { ...owner, hasNothing: isBought })).toEqual([{ is: "query", query }]);
});

// The first two things stand side by side without a comma or an "e". Each has to be found for
// itself; taken as one long name they would match no bill.
test("of several things that are named each counts", async () => {
  const [asked] = await read(["quanto ho speso di affitto luce e gas?"]);
  const matter = asked?.is === "query" ? asked.query.only?.matter : undefined;
  // Each thing may bring related words along, so it is checked that the three are there and not
  // that they are alone.
  expect(matter).toEqual(expect.arrayContaining(["affitto", "luce", "gas"]));
});

// A month without a year is placed by the verb. What is to be paid or expected lies ahead, and
// what has been paid or collected lies behind, seen from 20 November 2026.
test("what is to be paid or to come in falls due in the month to come, and in none that is over", async () => {
  const inJanuary = { by: "due", periods: during("2027-01-01", "2027-01-31") };
  const inDecember = { by: "due", periods: during("2026-12-01", "2026-12-31") };
  // Gives the query of the first reading, or nothing if it is another kind of result, in which
  // case the comparison fails.
  const query = (asked: Asked[]) => (asked[0]?.is === "query" ? asked[0].query : undefined);
  // "Pago" is in the present, but January 2026 is long over, so it is January 2027 and counted by
  // due date.
  expect(query(await read(["Quanta IVA pago a gennaio?"]))).toMatchObject({ rows: ["taxes"], time: inJanuary });
  expect(query(await read(["Quanto dovrò versare di IVA a gennaio?"]))).toMatchObject({ time: inJanuary });
  // Here no verb for paying is left, just "mi tocca", and the sentence goes on after a comma. It
  // still has to be one question about what is open in January.
  expect(query(await read(["A gennaio invece mi tocca l'IVA, di che cifra parliamo per adesso?"]))).toMatchObject({
    state: "open",
    time: inJanuary,
  });
  // "Incasso" in the present is money to come, so it is asked of sales by their due date and not
  // of collections, which for December can't exist yet.
  expect(query(await read(["Quanto incasso a dicembre?"]))).toMatchObject({ rows: ["sales"], time: inDecember });
  // One word more, "ho incassato", and everything turns: the rows are collections, and December is
  // that of 2025, the last one that is over.
  expect(query(await read(["Quanto ho incassato a dicembre?"]))).toMatchObject({
    rows: ["collections"],
    time: { periods: during("2025-12-01", "2025-12-31") },
  });
});

// Takes the step that decides about arrears out of the reading and tries it by itself. With
// arrears the single Monday becomes everything up to that Monday; without them a time that was
// said stays as it is. If no time was said and overdue amounts are left out, what remains begins
// today, on 20 November.
test.each<[string, Query["time"], Query["time"]]>([
  ["con gli arretrati invece?", onMonday, { by: "due", periods: during("", "2026-11-23") }],
  ["il 23 quanto verso, arretrati compresi?", onMonday, { by: "due", periods: during("", "2026-11-23") }],
  ["senza contare gli arretrati vero?", taxOfSeptember, taxOfSeptember],
  ["quanta iva devo senza lo scaduto?", undefined, { by: "due", periods: during("2026-11-20", "") }],
])("whether arrears count is said by the words: %s", (plain, time, counted) => {
  // Starts from a query that has taken the word "arretrati" for a question about late payments and
  // what they cost. The time is put in just where the row has one, so that a query without a time
  // has no such key.
  const asked: Query = { rows: ["taxes"], state: "late", value: "lateCost", ask: "amount", ...(time && { time }) };
  // State and value both have to be corrected: what is asked is the open amount, not the late one
  // or its surcharge. The words are all that is passed besides the query.
  expect(countingArrears(asked, { plain })).toEqual({ rows: ["taxes"], state: "open", ask: "amount", time: counted });
});

// The same words without "con", "senza" or "compresi". Here they say by what the customers are
// ranked, and widening it to all that is open would name another customer.
test.each(["chi ha più scaduto?", "il cliente con lo scaduto maggiore"])(
  "%s is asked of what is late alone",
  (plain) => {
    const late: Query = { rows: ["sales"], state: "late", ask: "amount", per: "party", first: most };
    // The query has to come back as it was, ranking and state included.
    expect(countingArrears(late, { plain })).toEqual(late);
  },
);

// A month beside a late tax can be the time at which it will be paid or the one it was owed for.
// The words tell which, and `latePayment` has to give either a day of payment or a period.
test("a tax that is late is paid at a time to come, and isn't owed for it", () => {
  // Builds a time the way it was found in a sentence: its period, the preposition before it, and
  // whether it was said with "until", which is never the case here.
  const of = (from: string, to: string, preposition = "") => ({ period: { from, to }, preposition, isUntil: false });
  // Two ways to read "fine mese": as November as a whole or as its last days, from the 24th on.
  // They go in as `past` and `due`, and the function has to choose.
  const [ofNovember, lastDays] = [of("2026-11-01", "2026-11-30"), of("2026-11-24", "2026-11-30")];
  const atEnd = { plain: "e se aspetta fine mese", past: ofNovember, due: lastDays };
  // "Se aspetta" speaks of waiting, so the last of those days, the 30th, is when the payment is
  // made. No period may be left, or the tax would be narrowed to November.
  expect(latePayment(atEnd)).toEqual({ paidOn: "2026-11-30", time: undefined });
  // May that is over and May to come, both with the preposition "di". As "quella di maggio" is the
  // tax of that month and it is late already, it can't be the one of 2027.
  const [lastMay, nextMay] = [of("2026-05-01", "2026-05-31", "di"), of("2027-05-01", "2027-05-31", "di")];
  expect(latePayment({ plain: "e quella di maggio", past: lastMay, due: nextMay }).time).toMatchObject({
    periods: during("2026-05-01", "2026-05-31"),
  });
});

// The verb for selling is understood, the thing isn't. The answer may take several forms, but in
// each the thing has to be mentioned, or the total of all sales would be taken for the sum asked
// for.
test("a thing that no document names isn't taken for all that was sold", async () => {
  // Each entry has the word that must turn up again and the question it comes from, one of them
  // with "fatto di" in place of a verb for selling.
  for (const [thing, question] of [
    ["gerani", "Quanti gerani ho venduto?"],
    ["petunie", "Quante petunie ho venduto?"],
    ["manodopera", "Quanto ho fatto di manodopera?"],
  ] as const) {
    const [asked] = await read([question]);
    // Saying that it isn't in the data is a right answer without repeating the word, so there is
    // nothing more to look at.
    if (asked?.is === "section" && asked.section === notInData) continue;
    // Looks for the thing where each kind of result keeps it: for a query among the words that no
    // row tells or else among its matters, for an unsure result among the words not understood.
    // For any other result the value is `false`, and its text doesn't hold the thing, so the check
    // fails.
    const said =
      asked?.is === "query" ? (asked.untold ?? asked.query.only?.matter) : asked?.is === "unsure" && asked.words;
    // A list becomes one text here, which makes the check independent of whether the thing stands
    // alone or among related words.
    expect(String(said)).toContain(thing);
  }
});

// Instalments belong to the balance of one tax. "La prossima" and "quante ne mancano?" have to
// stay with that tax and with its balance, though neither is said again.
test("what goes on from instalments is asked of them, and of no other tax", async () => {
  // What has to be found in the query each time: the kind of tax and "saldo" as its matter, which
  // the first question implied by speaking of instalments.
  const ofJune = { rows: ["taxes"], only: { kind: ["ires"], matter: ["saldo"] } };
  // Asks each follow-up directly after the same first question, so the cases don't build on one
  // another.
  const goingOn = async (question: string) => {
    const [asked] = await read(["quante rate di ires ho pagato?", question]);
    return asked?.is === "query" ? asked.query : undefined;
  };
  // From what was paid to what is still open: the next one, and when. The "paid" of the first
  // question must not be kept.
  expect(await goingOn("e la prossima?")).toMatchObject({ ...ofJune, state: "open", ask: "when", first: next });
  expect(await goingOn("quante ne mancano?")).toMatchObject({ ...ofJune, state: "open" });
  // Here the advance is named, which is another payment than the balance. Which matter comes in
  // its place is left open; it just can't be the old one.
  expect((await goingOn("e l'acconto di novembre?"))?.only?.matter).not.toEqual(["saldo"]);
});

// "Senza iva" can mean two things. "Vendite senza iva" are sales that carry none, which the rows
// can't tell apart, so the words have to be reported. "Quanto ho fatturato senza iva?" wants the
// net amount of all sales, and there is nothing to report.
test.each([
  ["vendite senza iva quest'anno", ["senza iva"]],
  ["quante fatture ho fatto senza iva?", ["senza iva"]],
  ["quanto ho venduto di esente quest'anno?", ["esente"]],
  // These ask for the amount without its VAT.
  ["quanto ho fatturato senza iva?", undefined],
  ["totale vendite senza iva di ottobre", undefined],
])("%j can't be told apart by %j", async (question, untold) => {
  // A question about sales goes before each row. The words must be judged by themselves and not be
  // taken for a change of what was asked there.
  const [asked] = await read(["quanto ho venduto a settembre?", question]);
  expect(asked).toMatchObject({ is: "query", query: { rows: ["sales"] } });
  // In the rows that expect nothing a result of another kind would give `false` here, which isn't
  // `undefined`, so it couldn't pass.
  expect(asked?.is === "query" && asked.untold).toEqual(untold);
});

// Nobody and nothing is called so in this archive.
const unsold: Known = { ...owner, hasNothing: ({ only }) => only?.matter !== undefined };

// Where no row can tell something, `untold` has to repeat it in the words of the person, with what
// belongs to it: "vino rosso" and not "vino", "ai privati" with its preposition. The third column
// is needed just where the rows aren't sales. What is undefined shows the limits: people who are
// mentioned in passing, the notary who wants a figure, and words that were taken back with "dimmi
// almeno il totale" aren't reported.
test.each<[questions: string[], untold: string[] | undefined, rows?: Query["rows"]]>([
  [["quanto ha venduto Marco a luglio?"], ["Marco"]],
  [["quanto ha venduto Giulia a marzo?", "e Marco?"], ["Marco"]],
  [["quanto prosecco abbiamo venduto?"], ["prosecco"]],
  [["quanto vino rosso abbiamo venduto?"], ["vino rosso"]],
  [["quanto ho venduto a settembre?", "e di profumi da uomo?"], ["profumi da uomo"]],
  [["quanto ho venduto a settembre?", "e con le perizie del tribunale?"], ["perizie del tribunale"]],
  [["rendono di più le caldaie o i condizionatori?"], ["le caldaie o i condizionatori"]],
  [["la birra alla spina quanto pesa sulle vendite?"], ["birra alla spina"]],
  [
    ["quanto ho venduto ad agosto?", "e tra pranzo e cena?"],
    ["pranzo", "cena"],
  ],
  [["quanto mi è costata la commessa?"], ["commessa"], ["purchases"]],
  [["quanto spendo in ammorbidente?"], ["ammorbidente"], ["purchases"]],
  [["quanto mi deve il fioraio?"], ["fioraio"]],
  [["quanto ho venduto alla regione?"], ["regione"]],
  [["quanto ho venduto ai privati?"], ["ai privati"]],
  [["totale fatture fatte in reverse charge"], ["in reverse charge"]],
  [["quanto ho fatturato al 10%?"], ["al 10%"]],
  [["quanto ho venduto a settembre?", "e col pos?"], ["col pos"]],
  [["quanto ho fatto quest'anno col fotovoltaico?"], ["fotovoltaico"]],
  [["quanto ho venduto al banco?"], ["al banco"]],
  [
    ["quanto ho venduto a settembre?", "e ai turisti di passaggio?"],
    ["passaggio", "turisti"],
  ],
  [["quanto ho venduto col pos a settembre?", "vabbè dimmi almeno il totale"], undefined],
  // One's own, what is only mentioned, and what is asked of the law
  [["quanto ho venduto ad agosto?", "l'anno scorso stava meglio?"], undefined],
  [["il notaio vuole il fatturato di ottobre"], undefined],
  [["il canile ritira i mangimi, mi deve qualcosa?"], undefined],
])("%j: no row tells %j", async (questions, untold, rows = ["sales"]) => {
  // `unsold` says that nothing is found as soon as a query has a matter. So none of these things
  // can be settled by looking it up, and it has to be admitted.
  const [asked] = await read(questions, unsold);
  expect(asked).toMatchObject({ is: "query", query: { rows } });
  // Capital letters and order are part of it: a name comes back as it was written, and two things
  // come back as two entries.
  expect(asked?.is === "query" && asked.untold).toEqual(untold);
});

// "Posso" makes it a question about what is allowed. The same words without it would ask for cash
// that was collected, so a wrong reading would give a figure in place of the limit.
test("how much one may take in cash is no question about what was taken", async () => {
  expect(await read(["quanto posso prendere in contanti?"])).toMatchObject([{ is: "section" }]);
  // Asked again after a question on sales in September, which must not draw the second question
  // over to the data.
  expect(await read(["quanto ho venduto a settembre?", "quanto posso prendere in contanti?"])).toMatchObject([
    { is: "section" },
  ]);
});

// With two things held against each other a common sum is of no use. They are put into `things`,
// where each is counted for itself and the larger comes first.
test("of two things that are held against each other each has its own sum, and one may be called by who sells it", async () => {
  // Grouped by account even if one side is a supplier, because both have to be in the same
  // ranking.
  const dearest: Query = { ...spent, per: "account", first: most };
  // The supplier appears by his full name and not by his id, as he stands among things here.
  // "Bruni" in the question has to be completed to it.
  const [power, courier] = [["luce"], ["Mascalcia Bruni"]];
  for (const [question, things] of [
    ["spendo più di luce o di internet?", [...power, "internet"]],
    ["costa di più la luce o Bruni?", [...power, ...courier]],
  ] as const)
    expect(await read([question])).toMatchObject([{ query: { ...dearest, only: { things } } }]);
});

// Leaving somebody out has to be kept as a condition. If it got lost, the answer would be the sum
// for all, and if it were turned round, the sum for just the one who is to be left out.
test("whoever is left out of a sum isn't all of it", async () => {
  const [asked] = await read(["quanto ho venduto a maggio senza contare Valverde?"]);
  // Compared in full: `without` is the only condition, so the name may not turn up as the party as
  // well.
  expect(asked?.is === "query" && asked.query.only).toEqual({ without: ["stable"] });
  // "Lui" is whoever was told last.
  for (const [said, without] of [
    ["questi due", ["stable", "kennel"]],
    ["lui", ["stable"]],
  ] as const) {
    // Two people are spoken of one after the other, the kennel and then the stable. "Questi due"
    // are both, the latest first, and "lui" is the one who came last.
    const talk = ["quanto mi deve il canile?", "e Valverde?", `oltre a ${said} chi mi deve soldi?`];
    expect(await read(talk)).toMatchObject([{ query: { rows: ["sales"], only: { without } } }]);
  }
  // The same with a tax. The second question goes beyond VAT to everything that falls due, so the
  // rows have to be widened to bills and taxes and the VAT be taken out of them.
  const others = await read(["quanta iva devo pagare?", "oltre all'iva cosa mi scade a dicembre?"]);
  // `except` is a list of lists, one for each thing that is left out, while `without` holds ids. A
  // kind of tax has no id and therefore goes here.
  expect(others).toMatchObject([{ query: { rows: due, only: { except: [["iva"]] } } }]);
});

// A country narrows the sales to those who live in it. For Germany that is one customer. For
// France there is nobody, and then the words take the place of an id, so that the query finds
// nothing instead of everything.
test("what was sold in a country where nobody lives isn't all that was sold", async () => {
  for (const [question, whom] of [
    ["Quanto ho venduto in Germania?", "riders"],
    ["Quanto ho venduto in Francia?", "in Francia"],
  ] as const)
    expect(await read([question])).toMatchObject([{ query: { rows: ["sales"], only: { party: [whom] } } }]);
});

// Several small rules about whom a question is asked of: all, one, or those who are left when the
// ones already told are taken away.
test("'nobody' is asked of all, and of each client of a firm the same as of the one before", async () => {
  // Takes the whole result of `read` and gives the query of its first reading, if that is one.
  const query = ([asked]: Asked[]) => (asked?.is === "query" ? asked.query : undefined);
  // The second question draws a conclusion from the first, "quindi", but "nessuno" is wider than
  // the one who was asked about. It has to lose the party and keep the direction of the debt.
  const debts = query(await read(["Locanda Belvedere mi deve soldi?", "Quindi nessuno mi deve niente?"]));
  expect(debts).toMatchObject({ rows: ["sales"] });
  expect(debts?.only?.party).toBeUndefined();
  // Whoever has paid none is asked about all the same.
  const known = { ...firm, hasNothing: ({ only }: Query) => only?.company?.includes("farm") === true };
  // The archive says that it has nothing for the second client. Elsewhere that makes a reading
  // give way; here he was named by the person himself, so he stays, and so does the advance, which
  // is what is asked of him.
  const advance = await read(["Ambulatorio Ferri ha versato l'acconto IVA?", "E Agricola Montebello?"], known);
  expect(query(advance)?.only).toMatchObject({ company: ["farm"], matter: ["acconto"] });
  // "Chi ha pagato" must not be turned into its opposite: a state "open" would list those who
  // haven't.
  expect(query(await read(["Chi ha pagato l'IVA di ottobre?"], firm))?.state).not.toBe("open");
  // "Trimestrale" is a kind of client and "IVA" a kind of tax. Both stand in the same list, in
  // this order.
  expect(query(await read(["Qualche trimestrale è indietro con l'IVA?"], firm))).toMatchObject({
    only: { kind: ["iva", "trimestrale"] },
  });
  // "The others" are those of whom nothing was told; whoever has but his own company means others than that.
  const rest = ["Chi ha saltato qualche versamento?", "Gli altri hanno pagato tutto?"];
  // The answer told one client who had missed a payment, so "gli altri" are all but him, and he
  // goes into `without`.
  expect(query(await read(rest, firm, { company: ["farm"] }))?.only?.without).toEqual(["farm"]);
  // The same two questions from somebody with a company of his own. Taking that out would leave
  // nothing to ask about, so the condition must not be there.
  expect(query(await read(rest, owner, { company: ["own"] }))?.only?.without).toBeUndefined();
});

// For a firm a trade can stand for a client. If one has it he is meant; if none has, the question
// can't simply be asked of all, as the answer would look like that of one client.
test("a client may be called by his trade, and where nobody has it all clients aren't meant", async () => {
  // The code of the farm's trade leads there, although the word isn't in its name.
  expect(await read(["Il giardiniere quanto deve di IVA?"], firm)).toMatchObject([
    { is: "query", query: { rows: ["taxes"], only: { company: ["farm"] } } },
  ]);
  // Three ways to ask about a trade that no client has: how much, whether all is in order, and
  // what has to be paid. Each must stop at the word itself, with its article taken off.
  for (const question of [
    "La fioraia quanto deve di IVA?",
    "La fioraia è a posto con l'IVA?",
    "Cosa deve versare la fioraia?",
  ])
    expect(await read([question], firm)).toMatchObject([{ is: "unsure", words: ["fioraia"] }]);
  // A check goes through the books and gives no sum, so its result reports the unknown client in
  // another field, and with both words of the trade.
  expect(await read(["I conti della casa editrice tornano?"], firm)).toMatchObject([{ unread: ["casa editrice"] }]);
});

// "Ago" in the name is also short for August. If it were read as a month, the question would have
// two times or the wrong one; the only month is October.
test("a word inside a client's name is no month, and his trade has a feminine, too", async () => {
  // The trade is in the name just as an English word, so "la tatuatrice" has to be found by the
  // code, and in the feminine.
  const tattoo = { id: "tattoo", ragioneSociale: "Ago Nero Tattoo", ateco: "96.09.02" } as Company;
  const known = { ...firm, companies: [...companies, tattoo] };
  // Both ways to call the client have to lead to the same query, which is why one expectation
  // serves for the two.
  for (const client of ["Ago Nero", "la tatuatrice"])
    expect(await read([`Quanto ha fatturato ${client} a ottobre?`], known)).toMatchObject([
      { query: { rows: ["sales"], only: { company: ["tattoo"] }, time: october } },
    ]);
});

// "Il negozio online" names the client by what it is. "Online" could also be a way of selling that
// no row knows, and "negozio" could lead to the takings of a till. Neither may happen once a
// client fits both words.
test("a shop is called by what it is, and what it is called by is no way to sell", async () => {
  const shop = { id: "shop", ragioneSociale: "Zefiro S.r.l.", ateco: "47.91.10" } as Company;
  const known = { ...firm, companies: [...companies, shop] };
  const [asked] = await read(["Quanto ha venduto il negozio online a ottobre?"], known);
  expect(asked).toMatchObject({ query: { rows: ["sales"], only: { company: ["shop"] }, time: october } });
  // `read` puts the field into a query just when there is something in it. That it is missing
  // therefore means that no word was left over.
  expect(asked).not.toHaveProperty("untold");
});

// A text can be worked out for a case, and the case then goes on: another client or another number
// of days changes one part, while tax and delay are kept.
test("what a text was asked for holds for whoever is named next, and for what it has a case for", async () => {
  const fine = "Che sanzione c'è se un cliente versa l'IVA con 12 giorni di ritardo?";
  // The client is new, the tax and the twelve days come from the question before. All three have
  // to be in the result, since the sum is worked out from them.
  expect(await read([fine, "Mi fai il conto per Montebello?"], firm)).toMatchObject([
    { is: "section", about: { company: ["farm"] }, taxes: { kind: ["iva"] }, late: { daysLate: 12 } },
  ]);
  // Just a number is said, and it takes the place of the twelve days.
  expect(await read([fine, "E se fossero 20 giorni?"], firm)).toMatchObject([{ late: { daysLate: 20 } }]);
  // The second question asks for a detail of the text that was just told. The section stays the
  // same, and `isAgain` marks that it is asked once more.
  expect(await read(["Come registro i corrispettivi?", "Ogni giorno o basta a fine mese?"])).toMatchObject([
    { section: "iva/Corrispettivi", isAgain: true },
  ]);
  // Unless another text is surely meant.
  expect(
    await read(["Devo stornare 200 euro, come si fa?", "E la bozza che ho fatto ieri la posso buttare?"]),
  ).toMatchObject([{ section: "fatture/Correggere o togliere una bozza" }]);
});

// No rows tell how many syringes were used, so the first question has no figure. What it said
// about the time is still known, and the next question is about October, too.
test("the time of what can't be told is that of the next question", async () => {
  // The second wording has "del mese", which could also be the running month. After October has
  // been spoken of, it is October.
  for (const question of ["E quanto ho incassato?", "Allora il totale incassato del mese"])
    expect(await read(["Quante siringhe ho usato a ottobre?", question])).toMatchObject([
      { query: { rows: ["collections"], time: october } },
    ]);
});

// What goes over from one question to the next for a firm's clients: a day that was told for one
// isn't that of another, while a month that is asked for again in words is kept.
test("a client of the firm has his own day, the same month as the one before, and suppliers of his own", async () => {
  // Says that nothing is found for any query by due date. That tests which times are given up on
  // that account and which are kept because they were said.
  const known: Known = { ...firm, hasNothing: ({ time }) => time?.by === "due" };
  // Both questions are asked on that archive, and the query of the first reading is given back, or
  // nothing if it isn't one.
  const queryAfter = async (before: string, question: string) => {
    const [asked] = await read([before, question], known);
    return asked?.is === "query" ? asked.query : undefined;
  };
  const after = "Ambulatorio Ferri quanto dovrà versare di IVA a dicembre?";
  // The 16th of December was asked of all clients. The one who is named next may pay on another
  // day, and the archive has nothing for him then, so the time has to go.
  expect((await queryAfter("A chi scade l'IVA il 16 dicembre?", "E Montebello quando la paga?"))?.time).toBeUndefined();
  // "Nello stesso mese" says the time anew, and so it is kept although the archive has nothing
  // there. It has to be December by due date, just as in the question before.
  expect(await queryAfter(after, "Agricola Montebello nello stesso mese?")).toMatchObject({
    only: { company: ["farm"] },
    time: { by: "due", periods: during("2026-12-01", "2026-12-31") },
  });
  // Money in and money out of the same month: the second question changes the direction and keeps
  // January 2027.
  expect(await queryAfter("Quanto entra a gennaio a Montebello?", "E quanto esce?")).toMatchObject({
    time: { by: "due", periods: during("2027-01-01", "2027-01-31") },
  });
  // The first question was about one bill of the client. "Altri fornitori" leaves that bill but
  // not the client, so the rows are his purchases.
  expect(await queryAfter("Montebello ha pagato la luce?", "E altri fornitori scaduti?")).toMatchObject({
    rows: ["purchases"],
    only: { company: ["farm"] },
  });
  // Two times in one sentence, the month of the tax and the last day to pay it. The month has to
  // become the time of the query: the 16th of November would otherwise be taken for a second
  // condition or push October out. Asked of the usual archive, not of the one above.
  const byMonth = await read(["Chi deve versare l'IVA di ottobre entro il 16 novembre?"], firm);
  expect(byMonth).toMatchObject([
    { query: { only: { kind: ["iva"] }, time: { by: "taxPeriod", periods: october.periods } } },
  ]);
});

// The days on which the business is closed aren't the time that is asked about; they are where it
// ends. "Prima" turns them into everything that falls due up to the first of these days, so the
// week from the 5th to the 12th leaves just the 5th.
test.each([
  ["Il 27 novembre chiudo per ferie, cosa devo pagare prima?", "2026-11-27"],
  ["Dal 5 al 12 dicembre siamo chiusi, c'è qualcosa da saldare prima?", "2026-12-05"],
])("%j is asked of what falls due until then", async (question, to) => {
  const [asked] = await read([question]);
  // The last day includes the first day of the closure itself. The state is "open", for what has
  // been paid already is no longer of interest before leaving.
  expect(asked).toMatchObject({ query: { state: "open", time: { by: "due", periods: [{ from: "", to }] } } });
});

// The apprentice isn't known as a worker, and what is asked isn't his wage but what he brings in.
// No row tells that, so his word has to be reported as untold and the total not be passed off as
// his.
test("who earns something for somebody isn't he", async () => {
  // Nothing that was sold is called so.
  const known: Known = { ...owner, hasNothing: ({ only }) => only?.matter?.includes("apprendista") === true };
  expect(await read(["L'apprendista quanto mi fa guadagnare?"], known)).toMatchObject([{ untold: ["apprendista"] }]);
});

// In rankings of payers by days "most" is who takes longest and "least" who pays soonest. Good and
// bad therefore run against large and small, and "meno puntuale" turns it round once more.
test("whoever asks for the best payer doesn't mean the worst one, nor the other way round", async () => {
  // Gives just the direction of the ranking, or nothing where none was read.
  const whichOf = async (question: string) => {
    const [asked] = await read([question]);
    return asked?.is === "query" ? asked.query.first?.which : undefined;
  };
  // Two customers are named and "chi paga meglio?" chooses between them. The direction must not be
  // that of the slowest.
  expect(await whichOf("Forno Scalette o Ca' Rosso, chi paga meglio?")).not.toBe("most");
  // "Meno" alone would point to the least, but less punctual means more days.
  expect(await whichOf("Chi paga meno puntuale?")).not.toBe("least");
});

// "Di più" beside two times compares them and asks for no first place. One season becomes the
// time, the other the one to hold it against.
test("of two times that are held against each other nothing is ranked", async () => {
  // The last complete summer before today, from 1 June to 31 August 2026.
  const summer = during("2026-06-01", "2026-08-31");
  const [asked] = await read(["Vendiamo di più in inverno o in estate?"]);
  // Winter runs over the turn of the year: it begins in December 2025 and ends in February 2026.
  // The next one hasn't begun on 20 November.
  const against = { time: during("2025-12-01", "2026-02-28")[0] };
  expect(asked).toMatchObject({
    query: { rows: ["sales"], ask: "amount", time: { by: "own", periods: summer }, against },
  });
  // A ranking left over beside the comparison would pass the check above, since that ignores
  // further fields.
  expect(asked).not.toHaveProperty("query.first");
});

// "Il secondo" has no noun. After clients who pay every three months it is the second quarter,
// April to June 2026, and not the second client of a list.
test("whoever pays by quarter has a second one", async () => {
  const [asked] = await read(["Chi versa l'IVA ogni tre mesi?", "Chi non ha ancora versato il secondo?"], firm);
  expect(asked).toMatchObject({ query: { time: { by: "taxPeriod", periods: during("2026-04-01", "2026-06-30") } } });
});

// Both months have to be used. The earlier one goes into `against`, so the difference is counted
// from September to October; with one period alone the answer would be an amount and no
// difference.
test("the difference between two months is told, and not the later one", async () => {
  expect(await read(["Differenza tra l'IVA di settembre e ottobre?"])).toMatchObject([
    { query: { rows: ["taxes"], against: { time: during("2026-09-01", "2026-09-30")[0] } } },
  ]);
});

// Gives parts of queries, each with the one point that could go wrong. In the first row the months
// are told from the weakest to the best: August is the first, and "quello migliore" is the last,
// October, so August is held against October. `within` in the row on September asks whether one
// month is contained in another query, which is passed along whole.
test.each<[string[], Exchange["named"], Partial<Query>]>([
  // What was ranked is held against another of the same list, or against all of it.
  [
    ["qual è il mese più fiacco?", "di quanto sotto a quello migliore?"],
    { month: ["2026-08", "2026-05", "2026-10"] },
    { time: { by: "own", periods: during("2026-08-01", "2026-08-31") }, against: { time: october.periods[0]! } },
  ],
  [
    ["da chi compro di più?", "che percentuale è sul totale degli acquisti?"],
    { party: ["lab", "farrier"] },
    { rows: ["purchases"], value: "share", only: ofLab },
  ],
  // What falls due next isn't paid, either.
  [["quali tasse non ho ancora pagato?"], undefined, { rows: ["taxes"], state: "open" }],
  [["che fatture non ho ancora saldato?"], undefined, { rows: ["purchases"], state: "open" }],
  [["con la mascalcia Bruni siamo pari?"], undefined, { rows: ["purchases"], state: "paid" }],
  // Both sides of one month, and no taxes to suppliers.
  [
    ["quanto mi deve entrare a marzo?", "e quanto devo tirare fuori per i fornitori?"],
    undefined,
    { rows: ["purchases"], state: "open", time: dueInMarchToCome },
  ],
  // That somebody does isn't that all do.
  [
    ["c'è qualcuno che salda sempre entro la scadenza?"],
    undefined,
    { per: "party", first: { which: "least", of: "days" } },
  ],
  // Nobody is neither the landlord nor suppliers alone.
  [["ci sono affitti arretrati?", "quindi non devo soldi a nessuno?"], undefined, { rows: due, state: "open" }],
  [
    ["quanta IVA devo versare a dicembre?", "ma lì dentro c'è anche settembre?"],
    undefined,
    { time: taxOfSeptember, within: expect.objectContaining({ rows: ["taxes"], state: "open" }) },
  ],
  // What was billed in a month fell due later.
  [["chi non ha ancora saldato la roba di ottobre?"], undefined, { rows: ["sales"], state: "open", time: october }],
  // Whoever asks when isn't told "yes", and one buys from suppliers.
  [["quando ha girato all'erario la ritenuta di settembre?"], undefined, { rows: ["taxes"], ask: "when" }],
  [["quanto ho venduto a ottobre?", "da chi compra di più?"], undefined, { rows: ["purchases"], per: "party" }],
])("what is meant by %j", async (questions, named, query) => {
  // `toMatchObject` with a list also checks its length, so there has to be exactly one reading
  // even though its query is compared in part.
  expect(await read(questions, owner, named)).toMatchObject([{ query }]);
});

// One preposition makes the difference: "a settembre" says when the payment was made, "di
// settembre" which tax it was. Mixing them up would give the amount of another month, as the tax
// of a month is paid later.
test("the VAT that was paid in a month isn't the VAT of that month", async () => {
  // Gives the time of the query alone, or nothing if there is none or the result is no query.
  const timeOf = async (question: string) => {
    const [asked] = await read([question]);
    return asked?.is === "query" ? asked.query.time : undefined;
  };
  // Which `by` takes its place is left open; the month may just not be read as that of the tax.
  expect((await timeOf("Ho versato l'IVA a settembre?"))?.by).not.toBe("taxPeriod");
  expect((await timeOf("Ho versato l'IVA di settembre?"))?.by).toBe("taxPeriod");
  // One month names the tax, the other the payment.
  expect(await timeOf("L'IVA di settembre l'ho versata a ottobre?")).toEqual(taxOfSeptember);
});
