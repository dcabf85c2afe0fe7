/*
 * Answers questions on taxes: open F24 forms, paid ones without a receipt, VAT, coming deadlines
 * and late payments. Each builder takes its records from the context through the shared open-work
 * and row helpers, which keeps the meaning of open, overdue and doubtful the same between answers.
 * It then writes the texts and returns the rows behind them. Doubtful items are kept apart from
 * what is called late, and amounts that aren't known are put last or left out of the total.
 */
import type { F24OperationalItem, F24WorkflowStatus, FiscalDeadline } from "../../../../shared/contracts";
import { formatEuro } from "../../../../shared/format";
import { ascending } from "../../../../shared/lists";
import { exceeds, sumMoney } from "../../../../shared/money";
import type { AiContext } from "../context";
import { isDoubtful, isOverdue, openDeadlines, openF24, unprovenF24 } from "../open-work";
import type { Row } from "../query";
import { hasModule } from "../roles";
import { taxRows } from "../rows/taxes";
import { formatIsoDate } from "../text";
import { entered, toPay } from "./counted";
import { firstOf, type OperationalAnswerParts } from "./frame";

// Taxes: what is to be paid, by when, and what proves it.

const f24Actions: { [Status in F24WorkflowStatus]?: string } = {
  bloccato: "Verifica subito ritardo, presupposti e possibile ravvedimento",
  da_preparare: "Prepara il modello con codici, periodo e importi",
  preparato: "Controlla il modello e autorizza il pagamento",
  allegato: "Esegui o verifica il pagamento e acquisisci la quietanza",
};

const totalOf = (items: readonly { amount: number }[]) => formatEuro(sumMoney(items, ({ amount }) => amount));

/**
 * Lists doubtful forms too, but counts them separately: they are part of the open number and not
 * of the late one.
 */
export function f24Parts(context: AiContext): OperationalAnswerParts {
  const open = openF24(context);
  const overdue = open.filter(isOverdue);
  // With 5 overdue forms of which 2 are doubtful, the text reads "3 sono scaduti, più 2 di importo
  // non noto".
  const late = overdue.filter((item) => !isDoubtful(context, item));
  // What has no amount may never have been owed: it is named beside them.
  const unknown = overdue.length > late.length ? `, più ${overdue.length - late.length} di importo non noto` : "";
  // The arrow matters: toPay takes a second argument, and map would pass it the index.
  const counted = knownFirst(open.map((item) => toPay(item)));
  // Rows set apart stay in the counted list but don't enter the total, so the total can be less
  // than the sum of all that is listed.
  const owed = counted.filter(({ isApart }) => !isApart);
  // Prefers a form with an amount above zero as the one to act on and falls back to the first of
  // all. It is therefore undefined just when no form is open, which the check below relies on.
  const first = open.find(({ amount }) => exceeds(amount, 0)) ?? open[0];
  if (!first) {
    return {
      situation: "Non risultano F24 aperti nei dati visibili.",
      missing: "Eventuali F24 predisposti fuori dall'app o non sincronizzati non sono inclusi.",
      action: "Controlla le prossime scadenze fiscali e importa i modelli ricevuti.",
    };
  }
  // f24Actions doesn't cover every status, hence the general wording as a fallback. A blocked form
  // asks for the professional even if nothing is late.
  return {
    situation: `${open.length} F24 non risultano completati; ${late.length} sono scaduti${unknown}. Totale indicativo ${formatEuro(sumMoney(owed, ({ total }) => total))}.`,
    missing:
      "Prima del pagamento servono modello, codici tributo, periodo, importi e disponibilita; dopo il pagamento serve la quietanza.",
    action: `${f24Actions[first.status] ?? "Controlla lo stato operativo"} per '${first.title}' con scadenza ${formatIsoDate(first.dueDate)}.`,
    professional: late.length > 0 || open.some(({ status }) => status === "bloccato"),
    counted,
  };
}

export function receiptParts(context: AiContext): OperationalAnswerParts {
  const unproven = unprovenF24(context);
  const [first] = unproven;
  if (!first) {
    return {
      situation: "Non risultano F24 marcati come pagati senza quietanza nei dati visibili.",
      missing: "Una quietanza archiviata fuori dall'app non e verificabile da questa sessione.",
      action: "Mantieni collegati modello F24, ricevuta e data di pagamento.",
    };
  }
  // The number covers all of them, the names stop at four with no hint of the rest: 6 forms give
  // "6 F24" and four titles. The counted rows are dated by the payment, or by the due date where
  // no payment date is recorded.
  return {
    situation: `${unproven.length} F24 risultano pagati ma senza quietanza collegata: ${firstOf(unproven, 4, ({ title }) => title)}.`,
    missing: "Manca il documento bancario o telematico che prova addebito ed esito del versamento.",
    action: `Apri '${first.title}', allega la quietanza e fai confermare il pagamento.`,
    professional: true,
    counted: unproven.map((item) => entered({ ...item, date: item.paidAt ?? item.dueDate })),
  };
}

/**
 * Gives the estimate of the dashboard to everyone and adds the registers and settlements for roles
 * that have the VAT module.
 */
export function vatParts(context: AiContext): OperationalAnswerParts {
  const { kpis, vatRegisters, vatLiquidations } = context;
  // Every status but "chiusa" counts as open: of 4 settlements with 1 closed, the text says 3 are
  // not.
  const open = vatLiquidations.filter(({ status }) => status !== "chiusa");
  // Whoever doesn't open the registers sees the VAT to pay all the same.
  const seesRegisters = hasModule(context, "iva");
  // True for whoever can't see the registers, so that they aren't told that registers are missing
  // when they are merely out of view.
  const hasEntries = !seesRegisters || vatRegisters.length > 0;
  const registers = seesRegisters
    ? `; registri visibili ${vatRegisters.length}; liquidazioni ${vatLiquidations.length}, di cui ${open.length} non chiuse`
    : "";
  // These rows come from taxRows, not from the settlements above, so their number can differ from
  // the one in the text. Closed ones are dropped further down unless they are set apart.
  const rows = taxRows(context).filter(({ kind }) => kind.includes("iva"));
  return {
    situation: `IVA stimata nel cruscotto ${formatEuro(kpis.vatPayable)}${registers}.`,
    missing: hasEntries
      ? "Per confermare servono completezza fatture, note di variazione, registri, detraibilita, reverse charge ed eventuale credito precedente."
      : "Mancano registri IVA sufficienti per confermare la liquidazione.",
    action: open[0]
      ? `Apri la liquidazione ${open[0].period}, riconcilia registri e prima nota, poi sottoponila a verifica.`
      : "Genera la liquidazione del periodo solo dopo aver chiuso i documenti da registrare.",
    professional: !hasEntries || open.length > 0,
    counted: rows.filter(({ states, isApart }) => states.includes("open") || isApart),
  };
}

/**
 * The common shape of F24 forms and calendar deadlines, so that both can be sorted and worded
 * together. The type is optional because a form need not have one, and status is a plain string
 * because the two kinds have their own sets.
 */
type Dated = Pick<F24OperationalItem, "id" | "companyId" | "title" | "dueDate" | "pays"> &
  Partial<Pick<FiscalDeadline, "type" | "amount">> & { status: string };

/** Of what has no amount one can't say what is to be paid. */
function knownFirst(rows: Row[]): Row[] {
  // The sort is stable, so within each group the given order holds. A residue of 0 is known and
  // stays in front; undefined alone moves a row back.
  return rows.toSorted(ascending(({ left }) => (left === undefined ? 1 : 0)));
}

/**
 * Merges what falls due into one list by date. The text looks ahead, while the action names the
 * earliest open item, which may already be late.
 */
export function deadlineParts(context: AiContext): OperationalAnswerParts {
  const seesCalendar = hasModule(context, "studio") || hasModule(context, "iva");
  // Without the studio or VAT module, F24 forms are added to the deadlines; with either, the
  // deadlines stand alone.
  const dated: Dated[] = seesCalendar ? openDeadlines(context) : [...openF24(context), ...openDeadlines(context)];
  // Doubtful items go out before anything is counted, so unlike in f24Parts they appear in no
  // figure here.
  const open = dated.filter((one) => !isDoubtful(context, one)).toSorted(ascending(({ dueDate }) => dueDate));
  const late = open.filter(isOverdue);
  const [first] = open;
  if (!first) {
    return {
      situation: "Non risultano scadenze fiscali aperte nel calendario visibile.",
      missing: "Mancano eventuali adempimenti non configurati o non ancora sincronizzati.",
      action: "Aggiorna calendario fiscale e dati azienda prima della verifica successiva.",
    };
  }
  const ahead = open.filter((deadline) => !isOverdue(deadline));
  // If everything is already late, the late ones are named instead, so that "Prossime" is never
  // empty.
  const next = ahead.length > 0 ? ahead : open;
  // Two deadlines with the same title and day are named once, though both are counted. The set
  // keeps insertion order, so the earliest still comes first.
  const named = new Set(next.map(({ title, dueDate }) => `${title} ${formatIsoDate(dueDate)}`));
  // The rows are sorted by three keys: late ones last, then by date, then those without a known
  // residue. Something due on the 16th with an amount thus precedes one of the same day without,
  // and both precede anything overdue. What neither pays nor is of type "manuale" is marked as a
  // duty.
  return {
    situation: `${open.length} scadenze fiscali aperte; ${late.length} scadute. Prossime: ${firstOf([...named], 4, (one) => one)}.${open.some(({ type }) => type === "inps") ? ` ${context.quoted("INPS tra le scadenze").text}` : ""}`,
    missing:
      "Le date calcolate dall'app vanno confrontate con regime, periodicita, proroghe, posizione del contribuente e documenti del periodo.",
    action: `Apri '${first.title}', completa i dati indicati e assegna il controllo al responsabile.`,
    professional: late.length > 0 || open.some(({ status }) => status === "attenzione"),
    // What comes next first, of one day what has an amount.
    counted: [...ahead, ...late]
      .map((one) => toPay(one, one.pays || one.type === "manuale" ? [] : ["duty"]))
      .toSorted(
        ascending(
          ({ states }) => (states.includes("late") ? 1 : 0),
          ({ dueDate = "" }) => dueDate,
          ({ left }) => (left === undefined ? 1 : 0),
        ),
      ),
  };
}

/**
 * Takes late forms by the same two tests as f24Parts, so both answers give the same number.
 */
export function latePaymentParts(context: AiContext): OperationalAnswerParts {
  const late = openF24(context).filter((item) => isOverdue(item) && !isDoubtful(context, item));
  const found =
    late.length > 0
      ? `${late.length} versamenti F24 scaduti potrebbero richiedere valutazione; totale censito ${totalOf(late)}.`
      : "Dai dati visibili non risultano F24 scaduti aperti, ma il ravvedimento puo riguardare violazioni non censite nell'app.";
  // The quoted rule is added even when nothing is late, because the question may be about a
  // payment the app doesn't know.
  const law = context.quoted("Norma e tasso del ravvedimento nel 2026", "Norma e tasso del ravvedimento dal 2027").text;
  return {
    situation: `${found} ${law}`,
    missing:
      "Per calcolare servono tributo, codice tributo, periodo, scadenza originaria, data prevista di pagamento, importo, versamenti gia eseguiti ed eventuali atti o controlli ricevuti.",
    action:
      "Apri il calcolatore Ravvedimento, inserisci i dati documentali e conserva il prospetto; non generare l'F24 finche i presupposti non sono verificati.",
    professional:
      "Il ravvedimento e una simulazione operativa, non un esito definitivo. Il caso richiede controllo del professionista, soprattutto in presenza di atti, compensazioni o piu violazioni.",
    counted: late.map((item) => toPay(item)),
  };
}
