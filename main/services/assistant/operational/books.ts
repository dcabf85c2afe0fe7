import type { FiscalDeadline } from "../../../../shared/contracts";
import { formatEuro } from "../../../../shared/format";
import { agree, roundMoney } from "../../../../shared/money";
import type { AiContext } from "../context";
import { journalSides, unbalancedMovements } from "../figures";
import { isOverdue, openDeadlines } from "../open-work";
import { formatIsoDate, holdsPhrase, normalizeQuestion } from "../text";
import { firstOf, type OperationalAnswerParts, professionalLine } from "./parts";

// The journal, VAT and the fiscal calendar.

export function journalAnswer(context: AiContext): OperationalAnswerParts {
  const { movements } = context;
  const { debit, credit } = journalSides(movements);
  const unbalanced = unbalancedMovements(movements);
  const totals = `Dare ${formatEuro(debit)}, Avere ${formatEuro(credit)}, differenza ${formatEuro(roundMoney(debit - credit))}`;
  return {
    situation: agree(debit, credit)
      ? `La prima nota risulta quadrata: ${totals} su ${movements.length} movimenti.`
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

export function vatAnswer(context: AiContext): OperationalAnswerParts {
  const { kpis, vatRegisters, vatLiquidations } = context;
  const open = vatLiquidations.filter(({ status }) => status !== "chiusa");
  const hasEntries = vatRegisters.length > 0;
  return {
    situation: `IVA stimata nel cruscotto ${formatEuro(kpis.vatPayable)} per ${kpis.periodLabel}; registri visibili ${vatRegisters.length}; liquidazioni ${vatLiquidations.length}, di cui ${open.length} non chiuse.`,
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

/** The deadlines of the taxes that a question names; all where it names none of them. */
function askedDeadlines(deadlines: FiscalDeadline[], question: string): FiscalDeadline[] {
  const text = normalizeQuestion(question);
  const named = taxes.filter((tax) => holdsPhrase(text, tax));
  const asked = deadlines.filter(({ title }) => named.some((tax) => holdsPhrase(normalizeQuestion(title), tax)));
  return asked.length > 0 ? asked : deadlines;
}

/** For artisans and traders, who pay contributions on a minimum income. */
const inpsReference =
  "Riferimento INPS 2026 disponibile nella knowledge: minimale di reddito 18.808 euro e contributi fissi con scadenza 18/05/2026, 20/08/2026, 16/11/2026 e 16/02/2027, da verificare sulla posizione del soggetto.";

export function deadlinesAnswer(context: AiContext, _intent: string, question: string): OperationalAnswerParts {
  const open = askedDeadlines(openDeadlines(context), question);
  const [first] = open;
  if (!first) {
    return {
      situation: "Non risultano scadenze fiscali aperte nel calendario visibile.",
      missing: "Mancano eventuali adempimenti non configurati o non ancora sincronizzati.",
      action: "Aggiorna calendario fiscale e dati azienda prima della verifica successiva.",
      professional: professionalLine(context, false),
    };
  }
  const overdue = open.filter(isOverdue).length;
  // Clients of one firm have the same ones.
  const dates = [...new Set(open.map(({ title, dueDate }) => `${title} ${formatIsoDate(dueDate)}`))];
  const next = firstOf(dates, 4, (date) => date);
  const situation = `${open.length} scadenze fiscali aperte; ${overdue} scadute. Prossime: ${next}.`;
  return {
    situation: open.some(({ type }) => type === "inps") ? `${situation} ${inpsReference}` : situation,
    missing:
      "Le date calcolate dall'app vanno confrontate con regime, periodicita, proroghe, posizione del contribuente e documenti del periodo.",
    action: `Apri '${first.title}', completa i dati indicati e assegna il controllo al responsabile.`,
    professional: professionalLine(context, overdue > 0 || open.some(({ status }) => status === "attenzione")),
  };
}
