import type { F24OperationalItem, F24WorkflowStatus, FiscalDeadline } from "../../../../shared/contracts";
import { addDaysIso, todayUtc } from "../../../../shared/dates";
import { formatEuro } from "../../../../shared/format";
import { ascending, descending, groupBy, ifAny } from "../../../../shared/lists";
import { exceeds, sumMoney } from "../../../../shared/money";
import {
  calculateRavvedimentoOperoso2026,
  DEFAULT_RAVVEDIMENTO_2026_LEGAL_INTEREST_RATE,
} from "../../../../shared/ravvedimento";
import { counted } from "../../../../shared/text";
import { fiscalCalendarDeadlinesForCompany } from "../../studio/fiscal-calendar";
import type { AiContext } from "../context";
import { isOverdue, isPaidF24, openDeadlines, openF24, unprovenF24 } from "../open-work";
import { isOfMonths, isWithin, monthsOf, usualYear } from "../reading/periods";
import type { Reading } from "../reading/reading";
import { hasModule } from "../roles";
import { formatIsoDate, holdsPhrase, normalizeQuestion } from "../text";
import type { Answer } from "./answer";
import { isTaxDueBy, owedText, toSendText, vatAdvances } from "./due";
import { flatRateTaxes } from "./flat-rate";
import { listOf, readLine } from "./invoices";
import { firstOf, type OperationalAnswerParts, professionalLine } from "./parts";
import { paidVerdict } from "./verdict";

// Tax payments, and what else the tax office wants by some day.

function totalOf(items: { amount?: number }[]): string {
  return formatEuro(sumMoney(items, ({ amount }) => amount ?? 0));
}

/** How taxes are named, and their entry in the calendar. */
const taxes: Record<string, string> = {
  lipe: "lipe",
  iva: "iva",
  "dichiarazione iva": "dichiarazione iva",
  "dichiarazione annuale iva": "dichiarazione iva",
  "iva annuale": "dichiarazione iva",
  inps: "inps",
  inail: "inail",
  irpef: "irpef",
  ires: "ires",
  irap: "irap",
  redditi: "dichiarazione redditi",
  "770": "770",
  ritenute: "ritenute",
  ritenuta: "ritenute",
  "certificazione unica": "certificazione unica",
  "certificazioni uniche": "certificazione unica",
  cu: "certificazione unica",
  imu: "imu",
  tari: "tari",
  acconto: "acconto",
  "acconto iva": "acconto iva",
};

/** What concerns the taxes that a question names; all where it names none of them. */
function ofNamedTaxes<Item extends { title: string }>(
  items: Item[],
  { plain }: Reading,
): { items: Item[]; named: string[] } {
  // "Tasse e INPS" are all of them.
  if (/\btass/.test(plain)) return { items, named: [] };
  const said = Object.keys(taxes).filter((name) => holdsPhrase(plain, name));
  // "Dichiarazione IVA" isn't VAT.
  const whole = said.filter((name) => !said.some((other) => other !== name && other.includes(name)));
  const named = [...new Set(whole.map((name) => taxes[name]!))];
  if (named.length === 0) return { items, named };
  const isNamed = ({ title }: Item) => named.some((tax) => holdsPhrase(normalizeQuestion(title), tax));
  return { items: items.filter(isNamed), named };
}

const f24Actions: { [Status in F24WorkflowStatus]?: string } = {
  bloccato: "Verifica subito ritardo, presupposti e possibile ravvedimento",
  da_preparare: "Prepara il modello con codici, periodo e importi",
  preparato: "Controlla il modello e autorizza il pagamento",
  allegato: "Esegui o verifica il pagamento e acquisisci la quietanza",
};

const hasPaid =
  /\b(?:ho|hai|abbiamo|ha|hanno|gia|stat[oi])( gia)? (?:pagat|versat|spes)|\b(?:pagat[aeio]|versat[aeio])\b/;

export function f24Answer(reading: Reading, context: AiContext): Answer {
  const estimate = flatRateTaxes(reading, context);
  if (estimate) return estimate;
  const isOfPayments = hasPaid.test(reading.plain) && !/\bnon\b|\bda pagare\b/.test(reading.plain);
  return isOfPayments ? f24Paid(reading, context) : f24ToPay(reading, context);
}

/** "F24 di ottobre" may be due in it or be about it. */
function isMeant(item: F24OperationalItem, reading: Reading): boolean {
  const { dueTime, time } = reading;
  if (isTaxDueBy(item, reading)) return true;
  const isAbout = dueTime && !dueTime.isUntil && /^(di|del|dell|della)$/.test(dueTime.preposition);
  return Boolean(isAbout) && isOfMonths(time!.period) && monthsOf(time!.period).includes(item.period);
}

/** "1.000,00 €, di cui 300,00 € gia scaduti". */
function amountsOf(open: F24OperationalItem[], late: F24OperationalItem[]): string {
  const known = open.filter(({ amount }) => amount > 0);
  if (known.length === 0) return "nessuno con un importo";
  const lateKnown = late.filter(({ amount }) => amount > 0);
  return `${totalOf(open)}${lateKnown.length > 0 ? `, di cui ${totalOf(lateKnown)} gia scaduti` : ""}`;
}

function f24ToPay(reading: Reading, context: AiContext): Answer {
  const { dueTime, overdue } = reading;
  const { items: asked, named } = ofNamedTaxes(openF24(context), reading);
  const open = asked.filter((item) => isMeant(item, reading));
  const late = open.filter(isOverdue);
  // What has an amount comes first, then what is still to come: without one, the past may well have been paid.
  const urgency = (item: F24OperationalItem) => (item.amount > 0 ? 0 : isOverdue(item) ? 2 : 1);
  const [first] = open.toSorted(ascending(urgency));
  const when = dueTime && `${dueTime.isUntil ? `entro il ${formatIsoDate(dueTime.period.to)}` : dueTime.period.label}`;
  const label = readLine(
    when,
    `F24 ${overdue ? "scaduti" : "da pagare"}`,
    named.length > 0 && named.join(" e ").toUpperCase(),
  );
  const lateKnown = late.filter(({ amount }) => amount > 0);
  if (!first) {
    return {
      said: `${label}: nessuno.`,
      parts: {
        situation: "Non risultano F24 aperti nei dati visibili.",
        missing: "Eventuali F24 predisposti fuori dall'app o non sincronizzati non sono inclusi.",
        action: "Controlla le prossime scadenze fiscali e importa i modelli ricevuti.",
        professional: professionalLine(context, false),
      },
    };
  }
  const amount = (items: F24OperationalItem[]) => sumMoney(items, (item) => item.amount);
  const overdueAmount = amount(late);
  // What is late without an amount may have been paid elsewhere: nobody is told that all is well.
  const isKnown = late.length === 0 || exceeds(overdueAmount, 0);
  return {
    verdict: isKnown ? paidVerdict(reading, { paid: 1, open: amount(open), overdue: overdueAmount }) : undefined,
    said: `${label}: ${amountsOf(open, overdue ? [] : late)}.${owedText(open, context, named.length === 0 ? vatAdvances(reading, context) : [])}`,
    parts: {
      situation: `${open.length} F24 non risultano completati; ${lateKnown.length} sono scaduti. Totale indicativo ${totalOf(open)}.`,
      missing:
        first.amount === 0 && /\b(acconto|saldo) imposte\b/i.test(first.title)
          ? "L'importo di saldo e acconti viene dalla dichiarazione dei redditi, come quello dei contributi INPS: lo conosce lo studio."
          : "Prima del pagamento servono modello, codici tributo, periodo, importi e disponibilita; dopo il pagamento serve la quietanza.",
      action: `${f24Actions[first.status]} per '${first.title}' con scadenza ${formatIsoDate(first.dueDate)}.`,
      professional: professionalLine(context, late.length > 0 || open.some(({ status }) => status === "bloccato")),
    },
  };
}

/** What was paid in some time, or for it. */
function f24Paid(reading: Reading, context: AiContext): Answer {
  const period = reading.time?.period ?? usualYear();
  const paid = context.f24Items.filter(isPaidF24);
  const { items, named } = ofNamedTaxes(paid, reading);
  const isAbout = reading.by === "issue" && reading.time !== undefined && isOfMonths(period);
  const found = items
    .filter(
      ({ paidAt, dueDate, period: about }) =>
        isWithin(period, paidAt ?? dueDate) ||
        (isAbout && monthsOf(period).length === 1 && monthsOf(period).includes(about)),
    )
    .sort(descending(({ paidAt, dueDate }) => paidAt ?? dueDate));
  const label = readLine(period.label, "F24 pagati", named.length > 0 && named.join(" e ").toUpperCase());
  const lines = listOf(
    found,
    ({ title, amount, paidAt, companyName }) =>
      `${context.companyCount > 1 ? `${companyName}: ` : ""}${title} ${formatEuro(amount)}${paidAt ? ` il ${formatIsoDate(paidAt)}` : ""}`,
    "altri",
    12,
  );
  return {
    said: `${label}: ${found.length > 0 ? `${totalOf(found)} (${found.length})` : "nessuno registrato"}.`,
    parts: {
      situation: lines || "Non risultano F24 pagati in questo periodo nei dati visibili.",
      missing:
        "Contano gli F24 registrati in Telvara come pagati: quelli versati altrove e non caricati non compaiono.",
      action: 'Apri "Spese, F24 e banca" per modelli e quietanze.',
      professional: professionalLine(context, false),
    },
  };
}

export function f24ReceiptAnswer(_reading: Reading, context: AiContext): Answer {
  const unproven = unprovenF24(context);
  const [first] = unproven;
  const parts: OperationalAnswerParts = first
    ? {
        situation: `${unproven.length} F24 risultano pagati ma senza quietanza collegata: ${firstOf(unproven, 4, ({ title }) => title)}.`,
        missing: "Manca il documento bancario o telematico che prova addebito ed esito del versamento.",
        action: `Apri '${first.title}', allega la quietanza e fai confermare il pagamento.`,
        professional: professionalLine(context, true),
      }
    : {
        situation: "Non risultano F24 marcati come pagati senza quietanza nei dati visibili.",
        missing: "Una quietanza archiviata fuori dall'app non e verificabile da questa sessione.",
        action: "Mantieni collegati modello F24, ricevuta e data di pagamento.",
        professional: professionalLine(context, false),
      };
  return { parts };
}

/** For a year whose own rate isn't known yet. */
const legalInterestRate = DEFAULT_RAVVEDIMENTO_2026_LEGAL_INTEREST_RATE;

/** "Se la verso lunedi": a day to come, else today. */
function paymentDay({ dueTime }: Reading): string {
  const today = todayUtc();
  const said = dueTime ? (dueTime.period.parts ?? [dueTime.period]) : [];
  return said.find(({ from, to }) => from === to && from > today)?.from ?? today;
}

/** What a payment that is late costs today or on the day that is named, and for so many days as the question names. */
function costOfDelay(reading: Reading, context: AiContext): string | undefined {
  const today = todayUtc();
  const days = Number(/\b(\d{1,3}) giorn/.exec(reading.plain)?.[1] ?? 0);
  if (days > 0) {
    const { penaltyRate } = calculateRavvedimentoOperoso2026({
      taxAmount: 1000,
      dueDate: addDaysIso(today, -days),
      paymentDate: today,
      legalInterestRate,
    });
    const rate = penaltyRate.toFixed(2).replace(".", ",");
    return `Ravvedimento con ${counted(days, "giorno", "giorni")} di ritardo: sanzione ${rate}% del tributo, piu gli interessi legali giorno per giorno.`;
  }
  const paymentDate = paymentDay(reading);
  const late = ofNamedTaxes(openF24(context), reading)
    .items.filter(({ dueDate, amount }) => dueDate < paymentDate && amount > 0)
    .sort(descending(({ dueDate }) => dueDate));
  if (late.length === 0) return undefined;
  const costs = late.map((item) => ({
    item,
    ...calculateRavvedimentoOperoso2026({
      taxAmount: item.amount,
      dueDate: item.dueDate,
      paymentDate,
      legalInterestRate,
    }),
  }));
  const extra = sumMoney(costs, ({ penalty, interest }) => penalty + interest);
  const lines = listOf(
    costs,
    ({ item, penalty, interest, totalDue }) =>
      `${context.companyCount > 1 ? `${item.companyName}: ` : ""}${item.title} ${formatEuro(item.amount)}, scadenza ${formatIsoDate(item.dueDate)}: sanzione ${formatEuro(penalty)}, interessi ${formatEuro(interest)}, in tutto ${formatEuro(totalDue)}`,
    "altri",
    8,
  );
  return `Pagando ${paymentDate === today ? "oggi" : `il ${formatIsoDate(paymentDate)}`} con il ravvedimento: ${formatEuro(extra)} in piu, tra sanzioni e interessi.${lines}`;
}

/** What a late payment costs, for whoever asks no more than that. */
const penaltyRates =
  "Sanzione ridotta del ravvedimento: 0,083% del tributo per ogni giorno fino al 14°, 1,25% dal 15° al 30°, 1,39% fino al 90°, 3,13% entro un anno, 3,57% dopo; piu gli interessi legali, giorno per giorno.";

/** A late payment is worked out in its own form: here is what it takes. */
export function ravvedimentoAnswer(reading: Reading, context: AiContext): Answer {
  const overdue = openF24(context).filter(isOverdue);
  const found =
    overdue.length > 0
      ? `${overdue.length} versamenti F24 scaduti potrebbero richiedere valutazione; totale censito ${totalOf(overdue)}.`
      : "Dai dati visibili non risultano F24 scaduti aperti, ma il ravvedimento puo riguardare violazioni non censite nell'app.";
  return {
    said:
      costOfDelay(reading, context) ??
      (/\b(sanzion|percentual|quant|cost[ai]|perd|rimett)/.test(reading.plain) ? penaltyRates : undefined),
    parts: {
      situation: `${found} Per i casi 2026 la knowledge verificata richiama l'art. 13 del D.Lgs. 472/1997 e il tasso legale 2026 dell'1,60% annuo, da applicare giorno per giorno quando pertinente.${todayUtc() >= "2027" ? " Dal 1 gennaio 2027 il ravvedimento e raccolto nell'art. 14 del D.Lgs. 173/2024, e gli interessi seguono il tasso del nuovo anno." : ""}`,
      missing:
        "Per calcolare servono tributo, codice tributo, periodo, scadenza originaria, data prevista di pagamento, importo, versamenti gia eseguiti ed eventuali atti o controlli ricevuti.",
      action:
        "Apri il calcolatore Ravvedimento, inserisci i dati documentali e conserva il prospetto; non generare l'F24 finche i presupposti non sono verificati.",
      professional:
        "Il ravvedimento e una simulazione operativa, non un esito definitivo. Il caso richiede controllo del professionista, soprattutto in presenza di atti, compensazioni o piu violazioni.",
    },
  };
}

// Deadlines

/** For artisans and traders, who pay contributions on a minimum income. */
const inpsReference =
  "Riferimento INPS 2026 disponibile nella knowledge: minimale di reddito 18.808 euro e contributi fissi con scadenza 18/05/2026, 20/08/2026, 16/11/2026 e 16/02/2027, da verificare sulla posizione del soggetto.";

export function deadlinesAnswer(reading: Reading, context: AiContext): Answer {
  const { dueTime, overdue } = reading;
  const { items: asked, named } = ofNamedTaxes(openDeadlines(context), reading);
  // Who sees no calendar of his own knows his payments, and what the law asks of everybody.
  if (!hasModule(context, "studio") && !hasModule(context, "iva")) {
    const isPaid = ofNamedTaxes(openF24(context), reading).items.length > 0;
    if (named.length === 0 || isPaid) {
      const payments = f24ToPay(reading, context);
      return named.length > 0 ? payments : { ...payments, said: `${payments.said}${toSendText(reading, context)}` };
    }
    return lawfulDates(named, reading, context);
  }
  // What concerns a quarter falls due after it.
  const isOfQuarter = dueTime !== undefined && monthsOf(dueTime.period).length === 3 && !dueTime.isUntil;
  const open = asked.filter((deadline) => isTaxDueBy(deadline, isOfQuarter ? { overdue } : reading));
  const late = open.filter(isOverdue);
  const ahead = open.filter((deadline) => !isOverdue(deadline));
  const [first] = open;
  const toSend = named.length === 0 && dueTime ? toSendText(reading, context) : "";
  const when = dueTime && !isOfQuarter && `${dueTime.isUntil ? "entro " : ""}${dueTime.period.label}`;
  const label = readLine(
    when,
    `scadenze fiscali${overdue ? " superate" : ""}`,
    named.length > 0 && named.join(" e ").toUpperCase(),
  );
  if (!first) {
    return {
      said: `${label}: nessuna aperta.${toSend}`,
      parts: {
        situation: "Non risultano scadenze fiscali aperte nel calendario visibile.",
        missing: "Mancano eventuali adempimenti non configurati o non ancora sincronizzati.",
        action: "Aggiorna calendario fiscale e dati azienda prima della verifica successiva.",
        professional: professionalLine(context, false),
      },
    };
  }
  const paid = new Set(open.map(({ id }) => id));
  const owed = openF24(context).filter(
    ({ fiscalDeadlineId, amount }) => paid.has(fiscalDeadlineId ?? "") && amount > 0,
  );
  const advances = named.length === 0 || named.includes("iva") ? vatAdvances(reading, context) : [];
  const payments = [owedText(owed, context), listOf(advances, (one) => one, "altri", 12), toSend]
    .filter(Boolean)
    .join("");
  const dates = [
    ...ifAny(ahead, () => `Prossime: ${datesOf(ahead, context, dueTime ? 40 : 8)}`),
    // What has long passed without an amount alarms for nothing.
    ...(overdue || ahead.length === 0 ? ifAny(late, () => `Scadute: ${datesOf(late, context, 12)}`) : []),
  ];
  const situation = [`${open.length} scadenze fiscali aperte; ${late.length} scadute.`, ...dates].join("\n");
  const dated = ({ title, dueDate }: FiscalDeadline) => `${title} ${formatIsoDate(dueDate)}`;
  const [next] = ahead;
  const nearest =
    next && !overdue
      ? `la prossima e ${dated(next)}`
      : `${late.length}${overdue ? "" : " superate"}, la prima ${dated(first)}`;
  return {
    said: `${label}: ${nearest}.${payments}`,
    parts: {
      situation: open.some(({ type }) => type === "inps") ? `${situation}\n${inpsReference}` : situation,
      missing:
        "Le date calcolate dall'app vanno confrontate con regime, periodicita, proroghe, posizione del contribuente e documenti del periodo.",
      action: `Apri '${first.title}', completa i dati indicati e assegna il controllo al responsabile.`,
      professional: professionalLine(context, late.length > 0 || open.some(({ status }) => status === "attenzione")),
    },
  };
}

/** When the law wants something of a company, whoever prepares it. */
function lawfulDates(named: string[], reading: Reading, { companies }: AiContext): Answer {
  const year = Number(todayUtc().slice(0, 4));
  const dates = [...companies.values()]
    .flatMap((company) => [year - 1, year, year + 1].flatMap((one) => fiscalCalendarDeadlinesForCompany(company, one)))
    .filter(({ applicability }) => applicability !== "non_applicabile");
  const ahead = ofNamedTaxes(dates, reading)
    .items.filter((item) => !isOverdue(item))
    .sort(ascending(({ dueDate }) => dueDate));
  const label = readLine("scadenze fiscali", named.join(" e ").toUpperCase());
  const [next, ...others] = ahead.map(({ title, dueDate }) => `${title} ${formatIsoDate(dueDate)}`);
  return {
    text: [
      next ? `${label}: la prossima e ${next}.` : `${label}: non risulta dovuta con il regime dell'azienda.`,
      others.length > 0 && `Poi: ${others.slice(0, 4).join("; ")}.`,
      "E la data di legge: di solito se ne occupa il commercialista, che conferma proroghe e casi particolari.",
    ]
      .filter(Boolean)
      .join("\n"),
  };
}

/** Clients of one firm have the same ones. */
function datesOf(deadlines: FiscalDeadline[], { companyCount }: AiContext, most: number): string {
  const byDate = [...groupBy(deadlines, ({ title, dueDate }) => `${title} ${formatIsoDate(dueDate)}`)];
  const text = ([date, those]: [string, FiscalDeadline[]]) =>
    companyCount > 1 ? `${date}: ${firstOf(those, 4, ({ companyName }) => companyName)}` : date;
  return byDate.length > 1 ? listOf(byDate, text, "altre", most) : `${text(byDate[0]!)}.`;
}
