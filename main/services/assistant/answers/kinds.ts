/*
 * Answers what costs and revenues were for: by account, by a thing named in the lines of
 * documents, or by project. kindsAnswer is the centre: kindsFound gathers the matching entries
 * once, for all dates, and the other helpers sum that result for whatever period they need. The
 * figure is then told in one of three ways: over time, as kinds side by side, or as a plain total
 * with its highest account. costOfThing is a way into kindsAnswer for questions that name only a
 * thing, while projectsAnswer works on its own from entries that carry a project code.
 */
import type { LedgerAccount } from "../../../../shared/contracts";
import { todayUtc } from "../../../../shared/dates";
import { formatEuro } from "../../../../shared/format";
import { descending, groupBy } from "../../../../shared/lists";
import { exceeds, sumMoney } from "../../../../shared/money";
import { counted } from "../../../../shared/text";
import type { AiContext } from "../context";
import { isAccountWord } from "../reading/accounts";
import { type AskedPeriod, isWithin, ofMonths, thisYear } from "../reading/periods";
import type { Reading } from "../reading/reading";
import { type Answer, placeOf } from "./answer";
import { areCompared, sideBySide } from "./comparison";
import { amountOf, type Entry, entriesOf, everything, paidText } from "./entries";
import { listOf, readLine, thingsOf } from "./invoices";
import { eachMonthText, overTime, yearOf } from "./over-time";
import { professionalLine } from "./parts";

// Costs and revenues by what they are for.

/** What something costs that isn't recognised as a question on costs: "il magazzino quanto mi viene a costare". */
export function costOfThing(reading: Reading, context: AiContext): Answer | undefined {
  const isOfCost = /\b(?:mi|ci) (?:\w+ )?(?:(?:a )?cost)|\b(?:spes|spend|cost(?:o|i)\b)/;
  // "Pranzi di lavoro 2026 totale"
  const isOfSum = reading.topic === undefined && /\b(?:total|in media\b|mediamente)/.test(reading.plain);
  // Words for a total or an average count only when no topic was recognised; words for spending
  // count with any topic. Without either the result is undefined, and so it is when no document
  // speaks of the thing.
  if (!isOfSum && !isOfCost.test(reading.plain)) return undefined;
  // The topic "result" makes thingsOf search purchase invoices and cost items, not sales.
  const unknown = thingsOf(reading, context, "result");
  return unknown.length > 0 ? kindsAnswer({ ...reading, unknown }, context) : undefined;
}

// By kind

export const asksForKinds =
  /\b(fiss[ei]\b|maggior|in cosa|(?:cosa|dove) .*(?:spes|spend|pesa|cost(?:a|at\w) (?:di )?piu)|principal|categori|voc[ei] |tip[oi]\b|tipolog|dettaglio|composizione|per cosa|in cosa|dove (spendo|spendiamo|vanno)|piu alt|quali sono (?:i|le) (?:costi|spese)|(?:quali|che) (?:costi|spese)|di cosa)/;

/** Each kind of cost that was named, the first one first: "la stoffa mi costa piu della luce?" */
function kindsNamed({ accounts, unknown, plain }: Reading) {
  // All unknown words together make one kind, not one each. With no account and no unknown word
  // the same object, relabelled, sets no condition and so stands for all categories.
  const thing = { label: `"${unknown.join(" ")}"`, accounts: [], unknown };
  if (accounts.length === 0) return [unknown.length > 0 ? thing : { ...thing, label: "per categoria" }];
  const kinds = accounts.map((account) => ({
    label: account.description,
    accounts: [account],
    unknown: [] as string[],
  }));
  if (unknown.length === 0) return kinds;
  // Keeps the order of the question, which the comparison is told in. In "la stoffa mi costa piu
  // della luce", stoffa is word 1 and luce word 6, so the thing goes before the account.
  const words = plain.split(" ");
  const accountAt = words.findIndex((word) => isAccountWord(word, accounts));
  return words.indexOf(unknown[0]!) < accountAt ? [thing, ...kinds] : [...kinds, thing];
}

/** "Margine per commessa": only what is marked with one can be told apart. */
export function projectsAnswer(reading: Reading, context: AiContext): Answer {
  const period = yearOf(reading);
  // Entries without a project code are left out here, so the margins need not add up to that of
  // the whole period.
  const marked = entriesOf(reading, context).filter(({ date, projectCode }) => projectCode && isWithin(period, date));
  const projects = [...groupBy(marked, ({ projectCode }) => projectCode!)]
    .map(([code, those]) => ({ code, margin: amountOf(those, "margin") }))
    .sort(descending(({ margin }) => margin));
  // Undefined when nothing in the period is marked; the sentence then says why the margin can't be
  // divided.
  const [best] = projects;
  return {
    said: `${readLine(period.label, "margine per commessa")}: ${best ? `la migliore e ${best.code} con ${formatEuro(best.margin)}` : "nessun costo o ricavo ha una commessa, quindi non posso dividerlo"}.`,
    parts: {
      situation: `${counted(projects.length, "commessa", "commesse")}.${listOf(projects, ({ code, margin }) => `${code}: ${formatEuro(margin)}`, "altre", 10)}`,
      missing: "Contano solo le righe e le voci con una commessa.",
      action: "Indica la commessa nelle regole automatiche, negli articoli o in ogni nuovo costo o ricavo.",
      professional: professionalLine(context, false),
    },
    actions: [placeOf("open-management", "Apri costi e ricavi", "management", context)],
  };
}

/** "Quanto spendo di luce", "costi principali": by account, each month where that is asked for. */
const ofShare = /\b(?:incid|pes)(?:e|a|ono|ano)\b(?!.*\b(?:fatturat|ricav|incass))|\bpercentual\w+\b/;

export function kindsAnswer(reading: Reading, context: AiContext): Answer {
  const { accounts, isWithout } = reading;
  const found = kindsFound(reading, context);
  const { period, kinds, entries, total, isRevenue } = found;
  const what = kinds.map(({ label }) => label).join(" e ");
  const sumOf = (part: AskedPeriod) => sumIn(part, found);
  // "Spendo di piu di luce o di telefono?"
  const isOfKinds = kinds.length > 1 && !isWithout;
  // With a second time to compare with, the question is about change over time, so overTime gets
  // it rather than the comparison of kinds.
  const isCompared = isOfKinds && areCompared(reading) && !reading.time?.comparedWith;
  // The order matters: overTime is tried first, and the kinds are set side by side only if it
  // gives nothing. When isCompared holds, told is undefined, so held comes from sideBySide.
  const told = isCompared ? undefined : overTime(reading, period, sumOf, context);
  const held = isOfKinds && !told ? sideBySide(kinds, reading) : undefined;
  const byAccount = sumsByAccount(entries);
  const [most] = byAccount;
  const nameOf = (code: string) =>
    context.accounts.find((account: LedgerAccount) => account.code === code)?.description ?? "Senza conto";
  // A highest account is worth naming only if there are at least two, the question named none, and
  // the answer isn't about time.
  const isMost = most !== undefined && byAccount.length > 1 && accounts.length === 0 && !told;
  // Asked for directly, the largest account becomes the verdict; otherwise it is added to the end
  // of the sentence, never both.
  const isLargest = isMost && (reading.pick === "largest" || /\bcosa\b.*\bdi piu\b/.test(reading.plain));
  const highest =
    isMost && !isLargest ? `; la voce piu alta e ${nameOf(most.code)} con ${formatEuro(most.amount)}` : "";
  // An answer over time replaces the whole figure, so the total, the paid part and the monthly
  // cost are told only without one.
  const figure =
    told?.said ??
    `${formatEuro(total)} senza IVA${isRevenue ? "" : paidText(entries, total)}${besideText(reading, found, held === undefined, context)}${held ? `; ${held.said}` : ""}`;
  const asksForFixed = what === "per categoria" && /\bfiss[ei]\b/.test(reading.plain);
  const fixed = asksForFixed ? "Costi fissi e variabili qui non sono distinti, ti dico tutti i costi. " : "";
  const label = readLine(
    told ? told.label : period.label,
    isRevenue ? "ricavi" : "costi",
    isWithout ? `senza ${what}` : what,
  );
  const account = /\b(?:che|quale) conto\b/.test(reading.plain) && accounts[0];
  const lines = listOf(
    byAccount,
    ({ code, amount }) =>
      `${nameOf(code)} (${code || "da classificare"}): ${isRevenue ? "ricavi" : "costi"} ${formatEuro(amount)}`,
    "altre voci",
    10,
  );
  // The first that applies wins: the account asked for by name, the largest one, then the
  // comparison or the share of costs, and last the verdict over time or side by side. The share is
  // skipped when told is set, as it holds for the asked period alone.
  return {
    verdict: account
      ? `Conto ${account.code}, ${account.description}`
      : isLargest
        ? `${nameOf(most.code)}, ${formatEuro(most.amount)}`
        : ((isCompared ? held?.verdict : told ? undefined : shareText(reading, found, context)) ??
          (told ?? held)?.verdict),
    said: isCompared
      ? `${readLine(period.label, "costi")}: ${held!.said}, senza IVA.`
      : `${fixed}${label}: ${figure}${highest}.`,
    amount: told?.change ?? total,
    parts: {
      situation: `${lines || "nessuna voce nei dati visibili."}${told?.lines ?? ""}`,
      missing: "Contano fatture e voci gestionali per data del documento, senza IVA detraibile.",
      action: 'Apri "Costi, ricavi e margini" per il dettaglio per categoria e per mese.',
      professional: professionalLine(context, false),
    },
    actions: [placeOf("open-management", "Apri costi e ricavi", "management", context)],
  };
}

interface Kinds {
  period: AskedPeriod;
  isRevenue: boolean;
  /** What each that was named came to in the time. */
  kinds: { label: string; net: number; total: number }[];
  /** At any time, and in the one that is asked for. */
  all: Entry[];
  /**
   * The entries of all that fall within period; total is their sum without VAT.
   */
  entries: Entry[];
  total: number;
}

function kindsFound(reading: Reading, context: AiContext): Kinds {
  const { accounts, isWithout } = reading;
  const period = yearOf(reading);
  // Revenue only if every named account is one. With none named, or costs and revenues mixed, the
  // answer is on costs; the length check is needed because every() is true for an empty list.
  const isRevenue = accounts.length > 0 && accounts.every(({ nature }) => nature === "ricavo");
  const isThen = ({ date }: Entry) => isWithin(period, date);
  const named = kindsNamed(reading).map((kind) => {
    const codes = new Set(kind.accounts.map(({ code }) => code));
    // The kind's own accounts and unknown words replace those of the reading, so each kind is
    // searched for alone. The test isCost !== isRevenue keeps costs for a question on costs and
    // revenues for one on revenues.
    const entries = entriesOf({ ...reading, ...kind }, context).filter(
      ({ isCost, accountCode }) => isCost !== isRevenue && (codes.size === 0 || codes.has(accountCode)),
    );
    // Only the sum is limited to the period; the entries keep all dates for sumIn.
    const net = sumMoney(entries.filter(isThen), ({ amount }) => amount);
    return { label: kind.label, net, total: net, entries };
  });
  const those = named.flatMap(({ entries }) => entries);
  // "Without" is a subtraction: all costs, plus the named ones again with the sign turned. With
  // costs of 1.000 and luce at 200 the total is 800, and luce itself comes to 0, which
  // sumsByAccount drops from the list.
  const all = isWithout
    ? [
        ...entriesOf(everything, context).filter(({ isCost }) => isCost !== isRevenue),
        ...those.map((entry) => ({ ...entry, amount: -entry.amount, withVat: -entry.withVat })),
      ]
    : those;
  const entries = all.filter(isThen);
  return { period, isRevenue, kinds: named, all, entries, total: sumMoney(entries, ({ amount }) => amount) };
}

/**
 * Reads all and not entries, because the periods it is asked for may lie outside the one of the
 * question. For costs, total includes VAT; for revenues both figures are the net one.
 */
function sumIn(period: AskedPeriod, { all, isRevenue }: Kinds): { net: number; total: number } {
  const those = all.filter(({ date }) => isWithin(period, date));
  const net = sumMoney(those, ({ amount }) => amount);
  return { net, total: isRevenue ? net : sumMoney(those, ({ withVat }) => withVat) };
}

/**
 * Entries with an empty account code form a group of their own, which kindsAnswer shows as "Senza
 * conto". Accounts that come to exactly zero are left out.
 */
function sumsByAccount(entries: readonly Entry[]): { code: string; amount: number }[] {
  return [...groupBy(entries, ({ accountCode }) => accountCode)]
    .map(([code, those]) => ({ code, amount: sumMoney(those, ({ amount }) => amount) }))
    .filter(({ amount }) => amount !== 0)
    .sort(descending(({ amount }) => amount));
}

/** What it costs each month; and of a year that has just begun the one before tells more. */
function besideText(reading: Reading, found: Kinds, isAlone: boolean, context: AiContext): string {
  const { period, isRevenue } = found;
  // A monthly figure is given for a single account or a named thing, not for several accounts or
  // for all costs together.
  const isOfOne = reading.accounts.length === 1 || reading.unknown.length > 0;
  const sumOf = (part: AskedPeriod) => sumIn(part, found);
  const each = isOfOne && !isRevenue ? eachMonthText(reading, period, sumOf, context) : "";
  // Dates are compared as text, month first: "03-31" is before "04-01", so this holds from January
  // to March. It needs the current year as period and no kinds told side by side, since the extra
  // sum covers them all together.
  const isYoung = period.label === thisYear().label && todayUtc().slice(5) < "04-01" && isAlone;
  if (!isYoung) return each;
  // On 10 February 2026 this gives 2025, summed from January to December.
  const year = Number(todayUtc().slice(0, 4)) - 1;
  return `${each}; nel ${year} ${formatEuro(sumOf(ofMonths(year, 1, 12)).net)} senza IVA`;
}

/** "Quanto incide l'affitto sui costi?" */
function shareText({ accounts, plain }: Reading, found: Kinds, context: AiContext): string | undefined {
  const { period, isRevenue, total } = found;
  // A total of zero or less gets no share, nor does a question that names no account.
  if (accounts.length === 0 || isRevenue || !ofShare.test(plain) || !exceeds(total, 0)) return undefined;
  const costs = entriesOf(everything, context).filter(({ isCost, date }) => isCost && isWithin(period, date));
  // The named costs over all costs of the same period, in whole percent: 1.200 of 8.000 gives 15%.
  return `Il ${Math.round((total / sumMoney(costs, ({ amount }) => amount)) * 100)}% dei costi`;
}
