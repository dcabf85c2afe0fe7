/*
 * Maps each everyday intent to the function that writes its texts and, where needed, to the area a
 * user must have open. An answer first checks that access, then takes either the real texts or the
 * notice that the area is closed, and sets the counted rows below them as lines. The same rows
 * yield the names returned with the text, so the list and what it names can't drift apart. The
 * table is the one place where an intent, its texts and its access meet.
 */
import type { AreaModule, OperationalIntent } from "../../../../shared/contracts";
import { ascending } from "../../../../shared/lists";
import type { AiContext } from "../context";
import { speaksOf } from "../executor/matching";
import type { Row } from "../query";
import { hasModule } from "../roles";
import { flawsIn } from "../rows/flaws";
import { isOfRunningTime } from "../writer/figures";
import { listOf, rowLine } from "../writer/rows";
import { namedIn, type Told } from "../writer/told";
import { balanceParts, bankParts, journalParts, marginParts } from "./books";
import { exchangeParts, missingDocumentParts, settlementParts, unpostedParts, unsentParts } from "./documents";
import { formatAnswer, type OperationalAnswerParts, unavailableModule } from "./frame";
import { coreParts, securityParts, whereOneWorks } from "./installation";
import { deadlineParts, f24Parts, latePaymentParts, receiptParts, vatParts } from "./taxes";
import {
  boardParts,
  closureParts,
  queueParts,
  radarParts,
  reportParts,
  requestParts,
  todayParts,
  worksInStudio,
} from "./work";

// The everyday questions that have four texts of their own.

interface Answer {
  /**
   * Called only when the area is open, so it needn't check access itself.
   */
  parts: (context: AiContext) => OperationalAnswerParts;
  /** Whoever it is closed to is told so: what it is called, for whom it is open, and what others see all the same. */
  area?: [title: string, isOpen: (context: AiContext) => boolean, seen?: (context: AiContext) => Row[]];
}

function uses(...areas: AreaModule[]): (context: AiContext) => boolean {
  // One of the areas is enough: with uses("sdi", "fatture"), a user who has only "fatture" gets
  // the answer.
  return (context) => areas.some((area) => hasModule(context, area));
}

/**
 * Wrapped in a function because settlementParts needs the side as well, while the table calls
 * parts with the context alone. The third variant below names no side.
 */
const collecting = { parts: (context: AiContext) => settlementParts(context, "attiva") };
const paying = { parts: (context: AiContext) => settlementParts(context, "passiva") };
const either = { parts: (context: AiContext) => settlementParts(context) };
/**
 * The type has to be written out: without it the area would be inferred as a plain array, which
 * doesn't fit the tuple the table expects.
 */
const bank: Answer = { parts: bankParts, area: ["banca e riconciliazione", uses("cash")] };

/**
 * The Record type makes the compiler ask for an entry whenever an intent is added. An entry
 * without an area is open to everyone, so a restricted answer must name one. A third member in the
 * area, as flawsIn for the journal, supplies rows that are listed even to those it is closed to.
 */
const answers: Record<OperationalIntent, Answer> = {
  dove_registro_incasso: collecting,
  registra_incasso_fattura: collecting,
  incasso_parziale: collecting,
  prima_nota_incasso: collecting,
  registra_pagamento_fornitore: paying,
  pagamento_parziale: paying,
  partite_aperte: either,
  fattura_non_visibile_incassi: either,
  fattura_non_inviata: { parts: unsentParts, area: ["SDI", uses("sdi", "fatture")] },
  stato_sdi: { parts: exchangeParts, area: ["SDI", uses("sdi", "fatture")] },
  fattura_da_registrare: { parts: unpostedParts, area: ["prima nota", uses("contabilita", "fatture")] },
  documento_mancante: { parts: missingDocumentParts },
  f24_da_pagare: { parts: f24Parts, area: ["F24", uses("cash")] },
  f24_senza_quietanza: { parts: receiptParts, area: ["F24", uses("cash")] },
  movimento_banca_riconciliazione: bank,
  movimento_banca_non_riconciliato: bank,
  prima_nota_non_quadrata: { parts: journalParts, area: ["prima nota", uses("contabilita"), flawsIn] },
  iva_da_controllare: { parts: vatParts, area: ["IVA e scadenze", uses("iva", "cash")] },
  scadenza_fiscale: { parts: deadlineParts, area: ["scadenze fiscali", uses("studio", "iva", "cash")] },
  ravvedimento_operoso: { parts: latePaymentParts },
  bilancio_gestionale: { parts: balanceParts, area: ["bilancio gestionale", uses("bilancio")] },
  margini_costi_ricavi: {
    parts: marginParts,
    area: ["margini, costi e ricavi", uses("fatture", "controllo", "bilancio")],
  },
  cosa_devo_fare_oggi: { parts: todayParts },
  attivita_kanban: { parts: boardParts },
  richiesta_cliente: { parts: requestParts },
  coda_commercialista: { parts: queueParts, area: ["coda Studio", worksInStudio] },
  report_studio: { parts: reportParts, area: ["report Studio", worksInStudio] },
  chiusura_contabile: { parts: closureParts },
  radar_normativo: { parts: radarParts },
  sicurezza_backup: { parts: securityParts, area: ["sicurezza e backup", ({ security }) => security !== undefined] },
  core_sync: {
    parts: coreParts,
    area: ["Telvara Core", ({ operationalRole }) => operationalRole === "super_admin", whereOneWorks],
  },
};

export function isOpenTo(intent: OperationalIntent, context: AiContext): boolean {
  // Without an area the call is skipped and gives undefined, which becomes true. A false from the
  // check stays false, because ?? replaces only null and undefined.
  return answers[intent].area?.[1](context) ?? true;
}

export function isIntent(name: string): name is OperationalIntent {
  return name in answers;
}

/** These answers keep their words: VAT of a time that still runs has no day in them, nor has what was paid in part. */
function plainLine(row: Row, context: AiContext): string {
  // A row paid ahead keeps its day even while its time still runs.
  const dueDate = isOfRunningTime(row) && !row.paidAhead ? undefined : row.dueDate;
  // Works on a copy: the row itself keeps its dates for namedIn, which gets the rows as they were
  // counted.
  return rowLine({ ...row, dueDate, partPaidOn: undefined }, context);
}

/** Its opening and the four texts, and below them what they count: first what the question names, as the LIPE. */
export function everydayAnswer(intent: OperationalIntent, context: AiContext, question = ""): Told {
  const { parts, area } = answers[intent];
  // The empty title stands in for intents without an area. It is never shown, since those are open
  // and take the other branch below.
  const [title, , seen] = area ?? [""];
  const texts = isOpenTo(intent, context)
    ? parts(context)
    : { ...unavailableModule(title, context), counted: seen?.(context) };
  // Words of one or two characters are dropped, so "Quando scade la LIPE?" leaves "Quando",
  // "scade" and "LIPE". Without a question no words are left.
  const words = question.split(/[^\p{L}\d]+/u).filter((word) => word.length > 2);
  // Rows whose title matches get 0 and the others 1. The sort is stable, so within each group the
  // order of the parts function holds, and toSorted leaves its array untouched.
  const counted = (texts.counted ?? []).toSorted(ascending(({ title }) => (speaksOf(words, title) ? 0 : 1)));
  return {
    text: [formatAnswer(texts, context), ...listOf(counted, (row) => plainLine(row, context))].join("\n"),
    named: namedIn(counted),
    actions: [],
  };
}
