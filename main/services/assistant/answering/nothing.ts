import { isFlatRate } from "../../../../shared/companies";
import { latest, todayUtc } from "../../../../shared/dates";
import { formatEuro } from "../../../../shared/format";
import type { AiContext } from "../context";
import { isForgotten, isNothing, type RowsOf } from "../executor/found";
import { run } from "../executor/run";
import { ofLastYear } from "../executor/states";
import { asksForTotal, sumOf } from "../executor/worth";
import { ever, isEver, type Query, type Row } from "../query";
import { formatIsoDate } from "../text";
import { fixedContributions } from "../writer/contributions";
import { figureText } from "../writer/figures";
import { nextOfRegular } from "../writer/habit";
import { companyName, listed } from "../writer/labels";
import { unknownText } from "../writer/remarks";
import { rowLine } from "../writer/rows";
import { tell } from "../writer/tell";
import { namedIn, type Told } from "../writer/told";
import { withoutVatAdvance } from "../writer/vat-advance";
import { asksForAllDue } from "./beside";
import { meantInstead } from "./meant";
import { notice, paidByForm } from "./usual";

// What is told where a question comes to nothing.

interface Nothing {
  /** The answer that says so. */
  told: Told;
  rowsOf: RowsOf;
  context: AiContext;
  /** Answers another query. */
  answer: (query: Query) => Told;
}

type Instead = (query: Query, nothing: Nothing) => Told | undefined;

const linesOf = (rows: readonly Row[], context: AiContext) => rows.map((row) => rowLine(row, context)).join("; ");

/** "L'estratto conto di maggio l'ho mandato?" Papers are called by their month, whenever they were asked for. */
const ofPapersOfMonth: Instead = ({ time, ...query }, { answer }) => {
  if (query.rows.join() !== "requests" || time?.by !== "own") return undefined;
  const told = answer({ ...query, time: { ...time, by: "taxPeriod" } });
  return told.isEmpty ? undefined : told;
};

/** "Cosa manca?" What has come says more than that nothing is missing. */
const ofPapers: Instead = (query, { told, rowsOf, context }) => {
  if (query.rows[0] !== "requests" || query.state !== "open") return undefined;
  const arrived = run({ ...query, state: "done", ask: "amount", per: undefined }, rowsOf).rows;
  if (arrived.length > 0) return { ...told, text: `Non manca nulla. ${linesOf(arrived, context)}.`, isEmpty: false };
  // "Mi ha mandato tutto?" Nobody has asked him for anything: what came last tells how far his papers go.
  if (query.ask !== "whether" || query.only?.matter || query.only?.party) return undefined;
  const { company } = query.only ?? {};
  // Of another time there may be some.
  if (run({ rows: ["requests"], state: "open", ask: "amount", only: { company } }, rowsOf).rows.length > 0)
    return undefined;
  const documents = run({ rows: ["sales", "purchases"], ask: "amount", only: { company }, time: ever }, rowsOf).rows;
  const last = latest(documents.map(({ date = "" }) => date));
  const until = last ? ` L'ultimo documento è del ${formatIsoDate(last)}.` : "";
  return { ...told, text: `Nessuna richiesta di documenti aperta.${until}` };
};

/** "Zeni è in regola con l'IVA?" Whoever is under the flat rate owes none, unless he has bought in reverse charge. */
const ofFlatRate: Instead = ({ only, value, time }, { told, rowsOf, context }) => {
  const { kind, company = [...context.companies.keys()] } = only ?? {};
  const day = time?.periods.at(-1)?.to || todayUtc();
  if (kind?.join() !== "iva" || value || !company.every((id) => isFlatRate(context.companies.get(id), day)))
    return undefined;
  if (run({ rows: ["taxes"], ask: "amount", only: { kind, company } }, rowsOf).rows.length > 0) return undefined;
  const names = listed(company.map((id) => companyName(id, context)));
  return { ...told, text: `${names}: nessuna IVA da versare in regime forfettario.`, isEmpty: false };
};

/** Why nobody owes an advance in December. */
const ofVatAdvance: Instead = ({ only, state }, { told, context }) => {
  const isOfAdvance = only?.kind?.join() === "iva" && only.matter?.[0] === "acconto" && state !== "paid";
  const text = isOfAdvance ? withoutVatAdvance(context) : undefined;
  return text ? { ...told, text, isEmpty: false } : undefined;
};

/** "Siamo a debito o a credito di IVA?" */
const ofDebt: Instead = (query, { rowsOf, answer }) => {
  if (query.value !== "credit") return undefined;
  const ofRest: Query = { ...query, value: undefined, state: "open", ask: "amount" };
  const owed = answer(ofRest);
  // "Ottobre, IVA a debito e a credito?"
  const [row, ...others] = run(ofRest, rowsOf).rows;
  const madeUp = row?.reason && others.length === 0 ? ` ${row.title}: ${row.reason}.` : "";
  return { ...owed, text: `Nessun credito IVA.${madeUp} ${owed.text}` };
};

/** What may have been meant instead. */
const ofMeant: Instead = (query, { told, rowsOf, context, answer }) => {
  for (const rule of meantInstead) {
    const meant = rule(query, rowsOf, context) || undefined;
    const other = meant && answer(meant.query);
    if (other && !other.isEmpty)
      return { ...other, text: meant.said?.(other.text, told.text.split("\n")[0]!) ?? other.text };
  }
  return undefined;
};

/** "Quanta IVA devo per il terzo trimestre?" What was due and is paid is no nothing. */
const ofPaidTax: Instead = (query, { told, rowsOf, context, answer }) => {
  const { rows, state, time, only, first } = query;
  // "Quanta IRES ho pagato?" - "la prossima rata?" After the balance comes the second advance.
  const isOfNext = rows[0] === "taxes" && first?.which === "next" && only?.matter?.[0] === "saldo";
  const next = isOfNext && answer({ ...query, time: undefined, only: { ...only, matter: undefined } });
  if (next && !next.isEmpty) return next;
  const isOfNone = rows[0] === "taxes" && state === "open" && time && !told.named.company?.length;
  const known = isOfNone ? run({ ...query, state: "paid" }, rowsOf).rows.filter(({ left }) => left !== undefined) : [];
  const all = known.filter((row) => !isNothing(row));
  const paid = isEver(time) ? ofLastYear(all) : all;
  // "Quanto devo per marzo?" It left a credit.
  if (known.length > 0 && known.every(({ credit }) => credit))
    return { ...told, text: `Nulla da versare. ${linesOf(known.slice(0, 5), context)}.`, isEmpty: false };
  const inAll = paid.length > 1 ? `${formatEuro(sumOf(paid, { state: "paid" }))}: ` : "";
  // "Chi non ha ancora versato l'IVA di marzo?"
  const nobody = query.per === "company" ? "Nessuno ha ancora da versare. " : "";
  // "Mi mancano tasse di giugno?" Nobody knows it of those without an amount.
  const unknown = unknownText(run(query, rowsOf).apart, context);
  const text = `${unknown ? `${unknown}\n` : nobody}Già versato: ${inAll}${linesOf(paid.slice(0, 5), context)}.`;
  return paid.length > 0 ? { ...told, text, isEmpty: false } : undefined;
};

/** "Che scadenze ha Tosi da qui a fine mese?" Where no tax falls due, suppliers may have to be paid. */
const ofBillsThen: Instead = (query, { rowsOf, answer }) => {
  if (!asksForAllDue(query) || query.rows.length > 1 || isEver(query.time)) return undefined;
  if (run({ ...query, rows: ["purchases"] }, rowsOf).rows.length === 0) return undefined;
  const all = answer({ ...query, rows: ["purchases", "taxes"] });
  return { ...all, text: `Nessuna tassa in questo periodo. ${all.text}` };
};

/** "La terza rata è versata?" Only the forms say which part of a tax they have paid. */
const ofInstalment: Instead = ({ only: { instalment, ...only } = {}, ...query }, { rowsOf, context, answer }) => {
  if (!instalment) return undefined;
  const whole = run({ ...query, state: "paid", ask: "number", only }, rowsOf);
  const payments = whole.rows.flatMap((row) => row.payments ?? (row.rows === "payments" ? row : []));
  if (payments.length === 0) return answer({ ...query, only });
  const said = payments.some((one) => one.instalment)
    ? `Nessun F24 pagato risulta come rata ${instalment}.`
    : "Non so distinguere le rate: gli F24 non dicono quali sono.";
  const told = tell({ ...whole, query: { ...whole.query, ask: "amount" } }, context);
  return { ...told, text: `${said} ${told.text}`, isEmpty: false };
};

/** "Il comune ha pagato la 10?" - that one is somebody else's. */
const ofAnother: Instead = (query, { told, rowsOf, context }) => {
  const { party, ...unowned } = query.only ?? {};
  const others = party && unowned.document ? run({ ...query, only: unowned, state: undefined }, rowsOf).rows : [];
  return others.length > 0 ? { ...told, text: `È di un altro: ${linesOf(others, context)}.` } : undefined;
};

/** That nothing speaks of a word which the list doesn't know is no finding: what there is without it stands beside. */
const withoutWord: Instead = (query, { told, rowsOf, answer }) => {
  const { matter: [word, ...more] = [], things: _, ...besides } = query.only ?? {};
  const { party, company, document } = besides;
  const isOfRest = query.state === "open" || query.state === "late";
  // "Quante traduzioni ho venduto?" An invoice may call them otherwise: what was bought is booked by what it is.
  const isSold = query.rows.every((kind) => kind === "sales" || kind === "collections");
  const isMeant = party || isSold || (more.length === 0 && (company || document || isOfRest));
  if (!word || word === "acconto" || word === notice || told.named.company?.length || !isMeant) return undefined;
  // "Quanto ho venduto di irrigazione a ottobre?" What was sold at another time is known by its name.
  if (isSold && query.time && run({ ...query, ask: "amount", time: ever }, rowsOf).rows.length > 0) return undefined;
  const whole = answer({ ...query, only: besides });
  if (whole.isEmpty) return undefined;
  // "Quanto abbiamo speso di gasolio?" - "e da Malchiodi?" He sells tyres.
  const isOfAmount = query.ask === "amount" || query.ask === "number" || !party;
  const text = isOfAmount
    ? `Di "${word}" non risulta nulla. Senza guardare a questo: ${whole.text}`
    : `${whole.text}\nI documenti non nominano "${word}": ho guardato tutti quelli che ci sono.`;
  return { ...(party ? whole : told), text };
};

/**
 * "Luce e telefono quanto fanno?" Electricity may have been taken for its supplier, who sells no telephone: each is told by
 * itself, and the sum.
 */
const besideEachOther: Instead = (query, { rowsOf, context }) => {
  const { rows, only = {} } = query;
  const { party, matter, things, ...besides } = only;
  if (!party || !matter || !asksForTotal(query) || rows.join() !== "purchases") return undefined;
  const thing = run({ ...query, only: { ...besides, matter, ...(things && { things }) } }, rowsOf);
  const { time } = thing.query;
  const ofParty = run({ ...query, only: { ...besides, party }, ...(time && { time }) }, rowsOf);
  if (thing.rows.length === 0 || ofParty.rows.length === 0) return undefined;
  const all = [...ofParty.rows, ...thing.rows];
  const [own, other] = [ofParty, thing].map(
    (found) => tell({ ...found, bills: undefined }, context).text.split("\n")[0],
  );
  return {
    text: [own, other, `Insieme: ${figureText(all, query)}.`].join("\n"),
    named: namedIn(all),
    actions: [],
  };
};

/**
 * "Tasse scadute?", "INPS versata nel 2026?" Where nothing is late, or nothing was paid, it is told whether that is so, and
 * what there is instead.
 */
const asVerdict: Instead = (query, { rowsOf, context, answer }) => {
  const { rows, state, ask, only, time, value, first, atLeast, atMost } = query;
  // That none is above 1.000 euro says nothing of the others.
  const isOfOthers = (first && first.of !== "days") ?? atLeast ?? atMost;
  if ((ask !== "amount" && ask !== "number") || value || isOfOthers) return undefined;
  const isOfForms = rows.join() === "payments" && !state && only?.kind?.every((kind) => paidByForm.has(kind));
  const isOfLate = rows.join() === "taxes" && (state === "late" || state === "delayed");
  if (!isOfForms && !isOfLate) return undefined;
  const { rows: found, nearest, closed } = run(query, rowsOf);
  // "Di quanti giorni ho pagato tardi l'IVA di luglio?" Of that one it is told how it stands.
  if (found.length > 0 || (nearest && !(isOfLate && time?.by === "taxPeriod")) || closed.length > 0) return undefined;
  const whether: Query = {
    ...{ rows: ["taxes"], state: isOfLate ? "late" : "paid", ask: "whether" },
    ...(only && { only }),
    ...(time && { time: { ...time, by: isOfLate ? time.by : "due" } }),
  };
  const such = run(whether, rowsOf);
  if (isOfLate && such.rows.length === 0 && !such.apart.some(isForgotten)) {
    const next = run({ ...whether, state: "open", ask: "amount", first: { which: "next", of: "date" } }, rowsOf).rows;
    const lines = next.slice(0, 5).map((row) => rowLine(row, context));
    const text = `Nessun ritardo. Il prossimo: ${lines.join("; ")}.`;
    return next.length > 0 ? { text, named: namedIn(next), actions: [], isEmpty: false } : undefined;
  }
  if (such.rows.length === 0 || (!isOfLate && such.rows.every(isNothing))) return undefined;
  // Of what has no amount nobody knows whether it was paid.
  const isOfUnknown = isOfLate && such.rows.every(isForgotten);
  const told = isOfUnknown
    ? tell({ ...such, query: { ...such.query, ask }, holds: undefined }, context)
    : answer(whether);
  const text = [
    told.text.replace(/^(?:No|Non risulta)\. /, "Nessun versamento registrato. "),
    isOfUnknown && "Da controllare: i dati non dicono se sono stati pagati.",
    only?.kind?.join() === "inps" && fixedContributions(context),
  ];
  return { ...told, text: text.filter(Boolean).join("\n"), isEmpty: false };
};

/** The first that has an answer is told. */
export const insteadOfNothing: readonly Instead[] = [
  ofInstalment,
  (query, { rowsOf, context }) => nextOfRegular(query, rowsOf, context),
  ofFlatRate,
  asVerdict,
  ofPapersOfMonth,
  ofPapers,
  ofVatAdvance,
  ofDebt,
  ofMeant,
  ofPaidTax,
  ofBillsThen,
  ofAnother,
  besideEachOther,
  withoutWord,
];
