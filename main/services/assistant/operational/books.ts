/*
 * Words what the books and the fiscal calendar show: whether the journal squares, where VAT stands
 * and which deadlines are open. The builders read the context afresh at each call and return the
 * same set of parts, which the caller puts under its labels. journalAnswer and vatAnswer have an
 * answer even without data. deadlinesAnswer can also hand the question to the F24 payments, or
 * return nothing so that the caller tries another intent.
 */
import type { FiscalDeadline } from "../../../../shared/contracts";
import { formatEuro } from "../../../../shared/format";
import { agree, roundMoney } from "../../../../shared/money";
import type { AiContext } from "../context";
import { journalSides, unbalancedMovements } from "../figures";
import { isOverdue, openDeadlines } from "../open-work";
import { isWithin } from "../period";
import type { Question } from "../question";
import { hasModule } from "../roles";
import { formatIsoDate, holdsPhrase, normalizeQuestion } from "../text";
import { firstAndMore, type OperationalAnswerParts, professionalLine } from "./parts";
import { f24ToPayAnswer } from "./payments";
import { vatFigures } from "./vat-due";

// The journal, VAT and the fiscal calendar.

export function journalAnswer(context: AiContext, _intent: string, { period }: Question): OperationalAnswerParts {
  // Without a period the whole journal counts. A period without movements still gets an answer:
  // the totals are over 0 movements, and the part on what is missing says that there is nothing to
  // analyse.
  const movements = period ? context.movements.filter(({ date }) => isWithin(period, date)) : context.movements;
  const { debit, credit } = journalSides(movements);
  // Looked for apart from the totals, because errors can cancel out: one movement off by +10 and
  // another by -10 leave Dare and Avere equal. The action then still names the first of them.
  const unbalanced = unbalancedMovements(movements);
  const totals = `Dare ${formatEuro(debit)}, Avere ${formatEuro(credit)}, differenza ${formatEuro(roundMoney(debit - credit))}`;
  return {
    situation: agree(debit, credit)
      ? `${period ? `${period.label}: ` : ""}La prima nota risulta quadrata: ${totals} su ${movements.length} movimenti.`
      : `La prima nota non quadra: ${totals}. Movimenti non bilanciati: ${unbalanced.length}.`,
    missing:
      movements.length > 0
        ? "La quadratura matematica non conferma competenza, correttezza dei conti o completezza dei documenti."
        : "Non risultano movimenti contabili da analizzare.",
    action: unbalanced[0]
      ? `Apri il movimento '${unbalanced[0].description}' e correggi le righe Dare/Avere senza forzare la differenza.`
      : "Esegui controllo conti, allegati e competenza prima di chiudere il periodo.",
    professional: professionalLine(context, unbalanced.length > 0),
  };
}

export function vatAnswer(context: AiContext, _intent: string, question: Question): OperationalAnswerParts {
  const { kpis, vatRegisters, vatLiquidations } = context;
  // What the question asks for goes before the dashboard's estimate, which keeps its own period
  // label. Each figure ends with a full stop and a space, so an empty list leaves no trace in the
  // sentence.
  const asked = vatFigures(question, context).map((figure) => `${figure}. `);
  // Any status other than "chiusa" counts as open, so a status added later would count as open as
  // well.
  const open = vatLiquidations.filter(({ status }) => status !== "chiusa");
  const hasEntries = vatRegisters.length > 0;
  return {
    situation: `${asked.join("")}IVA stimata nel cruscotto ${formatEuro(kpis.vatPayable)} per ${kpis.periodLabel}; registri visibili ${vatRegisters.length}; liquidazioni ${vatLiquidations.length}, di cui ${open.length} non chiuse.`,
    missing: hasEntries
      ? "Per confermare servono completezza fatture, note di variazione, registri, detraibilita, reverse charge ed eventuale credito precedente."
      : "Mancano registri IVA sufficienti per confermare la liquidazione.",
    action: open[0]
      ? `Apri la liquidazione ${open[0].period}, riconcilia registri e prima nota, poi sottoponila a verifica.`
      : "Genera la liquidazione del periodo solo dopo aver chiuso i documenti da registrare.",
    professional: professionalLine(context, !hasEntries || open.length > 0),
  };
}

const taxes = ["lipe", "iva", "inps", "inail", "irpef", "ires", "irap", "770", "ritenute", "certificazione unica"];

/** What concerns the taxes that a question names; all where it names none of them. */
export function ofNamedTaxes<Item extends { title: string }>(items: Item[], { asked }: Question): Item[] {
  // Question and titles are searched for the same phrases. With "iva" and "inps" both named, a
  // title that holds either of them stays.
  const named = taxes.filter((tax) => holdsPhrase(asked, tax));
  if (named.length === 0) return items;
  return items.filter(({ title }) => named.some((tax) => holdsPhrase(normalizeQuestion(title), tax)));
}

/** For artisans and traders, who pay contributions on a minimum income. */
const inpsReference =
  "Riferimento INPS 2026 disponibile nella knowledge: minimale di reddito 18.808 euro e contributi fissi con scadenza 18/05/2026, 20/08/2026, 16/11/2026 e 16/02/2027, da verificare sulla posizione del soggetto.";

export function deadlinesAnswer(
  context: AiContext,
  intent: string,
  question: Question,
): OperationalAnswerParts | undefined {
  // Who pays without seeing the calendar knows his payments.
  if (!hasModule(context, "studio") && !hasModule(context, "iva")) return f24ToPayAnswer(context, intent, question);
  // What concerns a quarter falls due after it.
  const period = question.duePeriod?.months.length === 3 ? undefined : question.duePeriod;
  // The taxes are sorted out before the period, so that the next check can tell a tax without open
  // deadlines from a month without any.
  const asked = ofNamedTaxes(openDeadlines(context), question);
  // The calendar has entries but none is open for what was asked: another intent may know more.
  // Only an empty calendar, or a period in which nothing falls due, leads to the text below.
  if (asked.length === 0 && context.deadlines.length > 0) return undefined;
  const open = asked.filter(({ dueDate }) => !period || isWithin(period, dueDate));
  // The order is that of the context; nothing sorts here. This deadline is the one that the action
  // tells the user to open.
  const [first] = open;
  if (!first) {
    return {
      situation: `Non risultano scadenze fiscali aperte nel calendario visibile${period ? ` per ${period.label}` : ""}.`,
      missing: "Mancano eventuali adempimenti non configurati o non ancora sincronizzati.",
      action: "Aggiorna calendario fiscale e dati azienda prima della verifica successiva.",
      professional: professionalLine(context, false),
    };
  }
  // The two lists split the open ones without overlap. What falls due today is not overdue and
  // stands among those ahead.
  const overdue = open.filter(isOverdue);
  const ahead = open.filter((deadline) => !isOverdue(deadline));
  const dates = [
    ahead.length > 0 && `Prossime: ${datesOf(ahead)}.`,
    overdue.length > 0 && `Scadute: ${datesOf(overdue)}.`,
  ];
  // An empty list leaves false in dates, which the filter removes. With 5 open and 2 of them late,
  // the text counts 5 and 2, then gives the next dates before the late ones.
  const situation = [`${open.length} scadenze fiscali aperte; ${overdue.length} scadute.`, ...dates]
    .filter(Boolean)
    .join(" ");
  // The INPS reference is added only when a deadline of that type is among those shown.
  return {
    situation: open.some(({ type }) => type === "inps") ? `${situation} ${inpsReference}` : situation,
    missing:
      "Le date calcolate dall'app vanno confrontate con regime, periodicita, proroghe, posizione del contribuente e documenti del periodo.",
    action: `Apri '${first.title}', completa i dati indicati e assegna il controllo al responsabile.`,
    professional: professionalLine(context, overdue.length > 0 || open.some(({ status }) => status === "attenzione")),
  };
}

/** The first four. Clients of one firm have the same ones. */
function datesOf(deadlines: FiscalDeadline[]): string {
  // Three clients with the same title and date give one entry here, while the count in the answer
  // still says three.
  const dates = [...new Set(deadlines.map(({ title, dueDate }) => `${title} ${formatIsoDate(dueDate)}`))];
  return firstAndMore(dates, 4, (date) => date, "altre");
}
