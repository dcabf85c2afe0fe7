/*
 * Words the answers about F24 tax payments, missing receipts, late payment and the bank. Each
 * exported function takes open work from the context, looks at its first item and its overdue part
 * where these matter, and returns four texts: situation, missing, action and professional. An
 * empty list gets wording of its own instead of a count of zero. The functions keep no state
 * between calls, so their order is free. The one answer that can be undefined is that on F24 still
 * to pay, and its caller has to handle that.
 */
import type { F24OperationalItem, F24WorkflowStatus } from "../../../../shared/contracts";
import { formatEuro } from "../../../../shared/format";
import { descending, groupBy, ifAny } from "../../../../shared/lists";
import { sumMoney } from "../../../../shared/money";
import type { AiContext } from "../context";
import { isOverdue, openBankItems, openF24, unprovenF24 } from "../open-work";
import { isDueThen, isWithin } from "../period";
import type { Question } from "../question";
import { formatIsoDate } from "../text";
import { ofNamedTaxes } from "./books";
import { firstAndMore, firstOf, type OperationalAnswerParts, professionalLine } from "./parts";

// Tax payments and the bank.

function totalOf(items: { amount: number }[]): string {
  // Asks for nothing but an amount, so F24 items and bank items can both be totalled here.
  return formatEuro(sumMoney(items, ({ amount }) => amount));
}

/**
 * Each phrase is followed by " per '<title>' con scadenza <date>" in f24ToPayAnswer, so a new one
 * must read on into that and carry no full stop.
 */
const f24Actions: { [Status in F24WorkflowStatus]?: string } = {
  bloccato: "Verifica subito ritardo, presupposti e possibile ravvedimento",
  da_preparare: "Prepara il modello con codici, periodo e importi",
  preparato: "Controlla il modello e autorizza il pagamento",
  allegato: "Esegui o verifica il pagamento e acquisisci la quietanza",
};

/**
 * The company name is put in front only when several companies are in view. An amount of zero is
 * left out rather than printed, as the false parts are filtered away before joining: title and due
 * date then stand alone.
 */
function f24List(items: F24OperationalItem[], ofSeveral: boolean): string {
  const described = ({ companyName, title, amount, dueDate }: F24OperationalItem) =>
    [ofSeveral && `${companyName}:`, title, amount > 0 && formatEuro(amount), `entro il ${formatIsoDate(dueDate)}`]
      .filter(Boolean)
      .join(" ");
  return firstAndMore(items, 3, described, "altri");
}

/** Who has most of them. */
function countedByClient(items: F24OperationalItem[]): string {
  // Groups by the company's name, not by an id, so two companies with the same name are counted as
  // one. With three items for Alfa and one for Beta, Alfa comes first with 3, then Beta with 1.
  const byClient = [...groupBy(items, ({ companyName }) => companyName)].sort(descending(([, { length }]) => length));
  return firstOf(byClient, 5, ([name, { length }]) => `${name} ${length}`);
}

export function f24ToPayAnswer(
  context: AiContext,
  _intent: string,
  question: Question,
): OperationalAnswerParts | undefined {
  const { duePeriod: period } = question;
  const asked = ofNamedTaxes(openF24(context), question);
  // Open F24 exist, but none is of the taxes named in the question. Returning undefined avoids
  // saying that nothing is open, which the next branch would do.
  if (asked.length === 0 && openF24(context).length > 0) return undefined;
  // Without a period everything stays. With one, an item stays if it falls due in it, or if its
  // own tax period is among those months: an F24 for March due in April is found by a question on
  // March. The second way is shut when isDueThen holds for the wording, because then the due date
  // alone decides.
  const open = asked.filter(
    (item) =>
      !period || isWithin(period, item.dueDate) || (!isDueThen(question.asked) && period.months.includes(item.period)),
  );
  // Taken in the order in which openF24 and ofNamedTaxes leave the items; nothing is sorted here.
  // This item alone supplies the status, title and date of the suggested action.
  const [first] = open;
  if (!first) {
    return {
      situation: `Non risultano F24 aperti nei dati visibili${period ? ` con scadenza a ${period.label}` : ""}.`,
      missing: "Eventuali F24 predisposti fuori dall'app o non sincronizzati non sono inclusi.",
      action: "Controlla le prossime scadenze fiscali e importa i modelli ricevuti.",
      professional: professionalLine(context, false),
    };
  }
  // The two filters use the same test and its negation, so each open item lands in exactly one of
  // the lists. An empty list adds no sentence.
  const overdue = open.filter(isOverdue);
  const ahead = open.filter((item) => !isOverdue(item));
  const details = [
    ...ifAny(
      overdue,
      () => `Scaduti: ${context.companyCount > 1 ? countedByClient(overdue) : f24List(overdue, false)}.`,
    ),
    ...ifAny(ahead, () => `Prossimi: ${f24List(ahead, context.companyCount > 1)}.`),
  ];
  // Count and total cover overdue and coming items together. A single overdue or blocked item is
  // enough to turn on the flag given to professionalLine.
  return {
    situation: [
      `${open.length} F24 non risultano completati; ${overdue.length} sono scaduti. Totale indicativo ${totalOf(open)}.`,
      ...details,
    ].join(" "),
    missing:
      "Prima del pagamento servono modello, codici tributo, periodo, importi e disponibilita; dopo il pagamento serve la quietanza.",
    action: `${f24Actions[first.status]} per '${first.title}' con scadenza ${formatIsoDate(first.dueDate)}.`,
    professional: professionalLine(context, overdue.length > 0 || open.some(({ status }) => status === "bloccato")),
  };
}

/**
 * Reports payments marked as made that have no receipt linked. The count covers them all while at
 * most a few titles are named, and the action points to the first.
 */
export function f24ReceiptAnswer(context: AiContext): OperationalAnswerParts {
  const unproven = unprovenF24(context);
  const [first] = unproven;
  if (!first) {
    return {
      situation: "Non risultano F24 marcati come pagati senza quietanza nei dati visibili.",
      missing: "Una quietanza archiviata fuori dall'app non e verificabile da questa sessione.",
      action: "Mantieni collegati modello F24, ricevuta e data di pagamento.",
      professional: professionalLine(context, false),
    };
  }
  return {
    situation: `${unproven.length} F24 risultano pagati ma senza quietanza collegata: ${firstOf(unproven, 4, ({ title }) => title)}.`,
    missing: "Manca il documento bancario o telematico che prova addebito ed esito del versamento.",
    action: `Apri '${first.title}', allega la quietanza e fai confermare il pagamento.`,
    professional: professionalLine(context, true),
  };
}

/** A late payment is worked out in its own form: here is what it takes. */
export function ravvedimentoAnswer(context: AiContext): OperationalAnswerParts {
  // No penalty or interest is calculated here: the function only counts and totals the overdue
  // items, and the text sends the user to the calculator. An empty list still gets the full
  // explanation, since violations may exist that the app doesn't hold.
  const overdue = openF24(context).filter(isOverdue);
  const found =
    overdue.length > 0
      ? `${overdue.length} versamenti F24 scaduti potrebbero richiedere valutazione; totale censito ${totalOf(overdue)}.`
      : "Dai dati visibili non risultano F24 scaduti aperti, ma il ravvedimento puo riguardare violazioni non censite nell'app.";
  // The year, the article and the rate are fixed text, not read from the context, so they change
  // only by editing this string.
  return {
    situation: `${found} Per i casi 2026 la knowledge verificata richiama l'art. 13 del D.Lgs. 472/1997 e il tasso legale 2026 dell'1,60% annuo, da applicare giorno per giorno quando pertinente.`,
    missing:
      "Per calcolare servono tributo, codice tributo, periodo, scadenza originaria, data prevista di pagamento, importo, versamenti gia eseguiti ed eventuali atti o controlli ricevuti.",
    action:
      "Apri il calcolatore Ravvedimento, inserisci i dati documentali e conserva il prospetto; non generare l'F24 finche i presupposti non sono verificati.",
    professional:
      "Il ravvedimento e una simulazione operativa, non un esito definitivo. Il caso richiede controllo del professionista, soprattutto in presenza di atti, compensazioni o piu violazioni.",
  };
}

/** What the books say of the accounts that a question names by their codes, else of the bank and the till. */
function balancesOf({ accounts }: Question, { balance }: AiContext): string {
  // A context without a balance gives no lines, and so an empty string at the end.
  const lines = balance ? [...balance.assets, ...balance.liabilities, ...balance.profitAndLoss] : [];
  const named = lines.filter(({ code }) => accounts.some((account) => account.code === code));
  // The "100." accounts stand in only when the question names no account. If it names some and the
  // balance has none of them, nothing is said, rather than giving the figures of other accounts.
  const asked = accounts.length > 0 ? named : lines.filter(({ code }) => code.startsWith("100."));
  const said = asked.map(({ code, label, amount }) => `${code} ${label} ${formatEuro(amount)}`);
  // The closing space matters: bankAnswer puts this text straight before its own sentence.
  return said.length > 0 ? `Saldi in contabilita: ${said.join("; ")}. ` : "";
}

export function bankAnswer(context: AiContext, _intent: string, question: Question): OperationalAnswerParts {
  const open = openBankItems(context);
  const [first] = open;
  // Worked out before the check for open items, because both answers begin with the balances.
  const balances = balancesOf(question, context);
  if (!first) {
    return {
      situation: `${balances}Non risultano movimenti bancari aperti nella riconciliazione visibile.`,
      missing: "Non sono visibili conti bancari o movimenti non ancora importati.",
      action: "Importa l'estratto conto piu recente e riesegui il controllo.",
      professional: professionalLine(context, false),
    };
  }
  const overdue = open.filter(({ status }) => status === "pagamento_scaduto").length;
  return {
    situation: `${balances}${open.length} elementi bancari non sono riconciliati; ${overdue} riguardano pagamenti o incassi scaduti. Valore ${totalOf(open)}.`,
    missing:
      "Servono estratto conto o contabile bancaria, data valuta, importo e collegamento al documento o alla registrazione.",
    action: `Apri '${first.title}' e abbinalo al movimento o al documento corretto.`,
    professional: professionalLine(context, overdue > 0),
  };
}
