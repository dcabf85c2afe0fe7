/*
 * Writes the everyday answers on the journal, the bank, the management balance and the margin.
 * Each function reads the context, works out a few figures and returns the situation, what is
 * missing, the next action and, where it applies, the need for a professional. The journal and
 * bank answers also hand over the rows they counted, which are listed below the text; the other
 * two give totals only. None changes the data, and they can be called in any order.
 */
import { sidesOf } from "../../../../shared/amounts";
import { formatEuro } from "../../../../shared/format";
import { agree, roundMoney, sumMoney } from "../../../../shared/money";
import { journalSides } from "../../accounting/journal";
import type { AiContext } from "../context";
import { unbalancedMovements, yearResult } from "../figures";
import { openBankItems } from "../open-work";
import { entered } from "./counted";
import { firstOf, type OperationalAnswerParts } from "./frame";

// The journal, the bank, the balance and the margin.

export function journalParts(context: AiContext): OperationalAnswerParts {
  const { movements } = context;
  const { debit, credit } = journalSides(movements);
  // Two separate checks: the opening sentence rests on the totals of all movements, while the
  // action, the professional flag and the list rest on the single movements. Opposite errors can
  // cancel out: Dare 100 against Avere 90 and Dare 90 against Avere 100 total 190 on both sides.
  const unbalanced = unbalancedMovements(movements);
  // The difference is rounded after subtracting, because floating point leaves tails: 0.3 - 0.1
  // gives 0.19999999999999998.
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
    professional: unbalanced.length > 0,
    counted: unbalanced.map((movement) => {
      const sides = sidesOf(movement.lines);
      // The field for the party carries the two sides here, so that each listed movement shows by
      // how much it is off.
      const partyName = `Dare ${formatEuro(sides.debit)}, Avere ${formatEuro(sides.credit)}`;
      return entered({ ...movement, title: movement.description, partyName });
    }),
  };
}

export function bankParts(context: AiContext): OperationalAnswerParts {
  const open = openBankItems(context);
  const [first] = open;
  // Nothing open is not the same as all reconciled: the text says that unimported movements can't
  // be seen. Without counted rows no list follows.
  if (!first) {
    return {
      situation: "Non risultano movimenti bancari aperti nella riconciliazione visibile.",
      missing: "Non sono visibili conti bancari o movimenti non ancora importati.",
      action: "Importa l'estratto conto piu recente e riesegui il controllo.",
    };
  }
  // Overdue items are a part of the open ones, not an addition: with 5 open and 2 overdue the text
  // says 5 and 2, and the value sums all 5. A single overdue item is enough to call for a
  // professional.
  const overdue = open.filter(({ status }) => status === "pagamento_scaduto").length;
  return {
    situation: `${open.length} elementi bancari non sono riconciliati; ${overdue} riguardano pagamenti o incassi scaduti. Valore ${formatEuro(sumMoney(open, ({ amount }) => amount))}.`,
    missing:
      "Servono estratto conto o contabile bancaria, data valuta, importo e collegamento al documento o alla registrazione.",
    action: `Apri '${first.title}' e abbinalo al movimento o al documento corretto.`,
    professional: overdue > 0,
    counted: open.map((item) => entered({ ...item, partyName: item.counterparty })),
  };
}

export function balanceParts({ balance, companyCount, kpis }: AiContext): OperationalAnswerParts {
  // With several companies the way out is to choose one; with a single company, movements or the
  // calculation are missing. The text on what is missing tells the two cases apart.
  if (!balance) {
    return {
      situation: "Non e disponibile un bilancio gestionale calcolato per il perimetro corrente.",
      missing:
        companyCount > 1
          ? "Seleziona una sola azienda per evitare aggregazioni tra clienti diversi."
          : "Mancano movimenti o calcolo aggiornato del bilancio.",
      action: "Seleziona l'azienda, verifica la prima nota e ricalcola Bilancio e conto economico.",
      professional:
        "Dato gestionale, non bilancio civilistico definitivo. Verifica professionale consigliata prima di chiusure o comunicazioni esterne.",
    };
  }
  // Asks only for an amount on each line, so it serves both assets and liabilities.
  const totalOf = (lines: { amount: number }[]) => formatEuro(sumMoney(lines, ({ amount }) => amount));
  // Closing steps come before regime controls, so the advised action is that of the first open
  // closing step, if there is one. Any status but "ok" counts as open.
  const controls = [...balance.closingSteps, ...balance.regimeControls].filter(({ status }) => status !== "ok");
  // The gross margin stands in only if yearResult gives null or undefined; a result of 0 is kept.
  // The missing text uses || instead, because without open controls an empty text must give way to
  // the general caution.
  return {
    situation: `Analisi di bilancio gestionale ${balance.year}. Conto economico: risultato ${formatEuro(yearResult(balance) ?? kpis.grossMargin)}. Situazione patrimoniale: attivo ${totalOf(balance.assets)}, passivo e patrimonio ${totalOf(balance.liabilities)}. Controlli aperti ${controls.length}.`,
    missing:
      firstOf(controls, 4, ({ title }) => title) ||
      "La vista non include automaticamente assestamenti, stime e documenti esterni non registrati.",
    action: `Azioni consigliate: ${controls[0]?.action ?? "confronta il risultato con prima nota, IVA, banca e documenti di chiusura."}`,
    professional:
      "Dato gestionale, non bilancio civilistico definitivo. Verifica professionale consigliata prima dell'approvazione o deposito.",
  };
}

export function marginParts(context: AiContext): OperationalAnswerParts {
  const { periodLabel, revenueMonth, costMonth, grossMargin, ebitda } = context.kpis;
  // An item lacking both codes counts once: of three items, one without a centre and one without
  // either code make 2. An empty code counts as missing.
  const unclassified = context.costRevenueItems.filter(
    ({ costCenterCode, accountCode }) => !costCenterCode || !accountCode,
  ).length;
  // The count chooses both the caution and the action, so the two texts always fit together. A
  // professional is called for by a negative margin or by a single incomplete item; a margin of
  // exactly 0 doesn't do it alone.
  return {
    situation: `${periodLabel}: ricavi ${formatEuro(revenueMonth)}, costi ${formatEuro(costMonth)}, margine ${formatEuro(grossMargin)}, EBITDA gestionale YTD ${formatEuro(ebitda)}.`,
    missing:
      unclassified > 0
        ? `${unclassified} voci gestionali non hanno conto o centro di costo completo; fatture passive o movimenti banca mancanti possono alterare il risultato.`
        : "Il margine usa i dati caricati: competenze, ratei, costi non ricevuti e movimenti non riconciliati possono cambiarlo.",
    action:
      unclassified > 0
        ? "Classifica le voci incomplete e riconcilia banca e fatture passive, poi aggiorna il controllo di gestione."
        : "Confronta margine, budget e liquidita e analizza gli scostamenti principali.",
    professional: grossMargin < 0 || unclassified > 0,
  };
}
