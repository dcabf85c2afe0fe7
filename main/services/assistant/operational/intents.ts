/*
 * Maps each everyday question to the function that writes its four texts and, where needed, to a
 * check on who may see it. An intent reaches operationalAnswer by name, which tests access before
 * building anything. A structured query gets there through intentOf, which looks for a row of
 * ofRows that asks the same thing and gives undefined when the query is too specific. Both paths
 * depend on the two tables agreeing on intent names, which the OperationalIntent type enforces.
 */
import type { AreaModule, OperationalIntent } from "../../../../shared/contracts";
import type { AiContext } from "../context";
import type { Query } from "../query";
import { hasModule } from "../roles";
import { balanceParts, bankParts, journalParts, marginParts } from "./books";
import { exchangeParts, missingDocumentParts, settlementParts, unpostedParts, unsentParts } from "./documents";
import { formatAnswer, type OperationalAnswerParts, unavailableModule } from "./frame";
import { coreParts, securityParts } from "./installation";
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

interface Operational {
  /**
   * Called after the access check has passed, so these functions need not repeat it for the area
   * named below.
   */
  parts: (context: AiContext) => OperationalAnswerParts;
  /** Whoever it is closed to is told so: what it is called, and for whom it is open. */
  area?: [title: string, isOpen: (context: AiContext) => boolean];
}

/**
 * One of the given modules is enough: uses("studio", "iva") opens to a role that has just "iva".
 * The check runs per context, so the table can be built once at load.
 */
function uses(...areas: AreaModule[]): (context: AiContext) => boolean {
  return (context) => areas.some((area) => hasModule(context, area));
}

const collecting = { parts: (context: AiContext) => settlementParts(context, "attiva") };
const paying = { parts: (context: AiContext) => settlementParts(context, "passiva") };
const either = { parts: (context: AiContext) => settlementParts(context) };
const bank: Operational = { parts: bankParts, area: ["banca e riconciliazione", uses("cash")] };

/**
 * The Record type demands an entry for each OperationalIntent, so a new intent doesn't compile
 * until it has its texts. An entry without area is open to everyone.
 */
const operational: Record<OperationalIntent, Operational> = {
  dove_registro_incasso: collecting,
  registra_incasso_fattura: collecting,
  incasso_parziale: collecting,
  prima_nota_incasso: collecting,
  registra_pagamento_fornitore: paying,
  pagamento_parziale: paying,
  partite_aperte: either,
  fattura_non_visibile_incassi: either,
  fattura_non_inviata: { parts: unsentParts, area: ["SDI", uses("sdi")] },
  stato_sdi: { parts: exchangeParts, area: ["SDI", uses("sdi")] },
  fattura_da_registrare: { parts: unpostedParts, area: ["prima nota", uses("contabilita")] },
  documento_mancante: { parts: missingDocumentParts },
  f24_da_pagare: { parts: f24Parts, area: ["F24", uses("cash")] },
  f24_senza_quietanza: { parts: receiptParts, area: ["F24", uses("cash")] },
  movimento_banca_riconciliazione: bank,
  movimento_banca_non_riconciliato: bank,
  prima_nota_non_quadrata: { parts: journalParts, area: ["prima nota", uses("contabilita")] },
  iva_da_controllare: { parts: vatParts, area: ["IVA e scadenze", uses("iva")] },
  scadenza_fiscale: { parts: deadlineParts, area: ["scadenze fiscali", uses("studio", "iva")] },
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
  sicurezza_backup: { parts: securityParts },
  core_sync: { parts: coreParts, area: ["Telvara Core", ({ operationalRole }) => operationalRole === "super_admin"] },
};

/**
 * Without an area the optional call gives undefined, which ?? turns into true. A plain false from
 * the check is kept, since ?? replaces just null and undefined.
 */
export function isOpenTo(intent: OperationalIntent, context: AiContext): boolean {
  return operational[intent].area?.[1](context) ?? true;
}

/**
 * Narrows a free string to a known intent by looking it up among the keys of the table, so there
 * is no second list of names to maintain.
 */
export function isIntent(name: string): name is OperationalIntent {
  return name in operational;
}

export function operationalAnswer(intent: OperationalIntent, context: AiContext): string {
  const { parts, area } = operational[intent];
  // The assertion on area holds because isOpenTo can be false only when an area exists. The parts
  // function isn't called for a closed area, so its texts are not even built.
  return formatAnswer(isOpenTo(intent, context) ? parts(context) : unavailableModule(area![0], context), context);
}

interface OfRows {
  /**
   * The row names of a query joined by "+", in the same order as the query lists them:
   * "sales+purchases" doesn't match purchases followed by sales.
   */
  rows: string;
  intent: OperationalIntent;
  /**
   * Left out, it matches a query in whatever state, so a row with a state must stand before the
   * row for the same kind without one. If the "requests" row without state came first, missing
   * documents would be answered as richiesta_cliente.
   */
  state?: Query["state"];
  /**
   * Left out, it matches only a query that names no kind, unlike state. An open query on taxes of
   * kind "iva" passes over the plain "taxes" row, and one on two kinds at once gives "f24+iva",
   * which matches none.
   */
  kind?: string;
  /**
   * Compared strictly, also when left out: work per company goes to coda_commercialista, and work
   * without a grouping to cosa_devo_fare_oggi.
   */
  per?: Query["per"];
  /** The four texts say it all: that the journal balances isn't told by its rows. */
  isWhole?: true;
}

/** Rows in a state, asked for as a whole, that are one of these questions. */
const ofRows: OfRows[] = [
  { rows: "sales", state: "unsent", intent: "fattura_non_inviata" },
  { rows: "sales", state: "sent", intent: "stato_sdi" },
  { rows: "sales", state: "refused", intent: "stato_sdi" },
  { rows: "sales", state: "unposted", intent: "fattura_da_registrare" },
  { rows: "purchases", state: "unposted", intent: "fattura_da_registrare" },
  { rows: "sales+purchases", state: "unposted", intent: "fattura_da_registrare" },
  { rows: "sales+purchases", state: "open", intent: "partite_aperte" },
  { rows: "requests", state: "missing", intent: "documento_mancante" },
  { rows: "requests", intent: "richiesta_cliente" },
  { rows: "taxes", state: "missing", kind: "f24", intent: "f24_senza_quietanza", isWhole: true },
  { rows: "taxes", state: "open", kind: "f24", intent: "f24_da_pagare" },
  { rows: "taxes", state: "open", kind: "iva", intent: "iva_da_controllare" },
  { rows: "taxes", state: "open", intent: "scadenza_fiscale" },
  { rows: "result", intent: "margini_costi_ricavi" },
  { rows: "money", state: "unposted", intent: "movimento_banca_non_riconciliato", isWhole: true },
  { rows: "journal", intent: "prima_nota_non_quadrata", isWhole: true },
  { rows: "work", kind: "card", intent: "attivita_kanban" },
  { rows: "work", kind: "closure", intent: "chiusura_contabile" },
  { rows: "work", per: "company", intent: "coda_commercialista" },
  { rows: "work", intent: "cosa_devo_fare_oggi" },
];

/** Whoever names a customer, a time or a bound asks for figures alone. Work is asked for today, or for a month to close. */
export function intentOf({ rows, state, only = {}, ...query }: Query): OfRows | undefined {
  // The company is taken out because choosing one doesn't count as narrowing. Whatever else is
  // left in only does, unless its list is empty.
  const { kind = [], company: _, ...narrower } = only;
  const isNarrowed = Object.values(narrower).some((values) => values?.length);
  const { ask, time, atLeast, atMost, value, per, first, against } = query;
  const isOfAll = ask === "amount" || ask === "number" || ask === "whether" || ask === "why";
  // A time rules out the ready-made texts except for work, where the four texts already speak of
  // today or of a month to close.
  const isOfTime = time !== undefined && !rows.includes("work");
  // Undefined tells the caller that no ready-made answer fits, so a query with a bound, a ranking
  // or a comparison doesn't get a general text that ignores it.
  if (!isOfAll || isNarrowed || isOfTime || atLeast || atMost || value || first || against) return undefined;
  // The first matching row wins, which makes the order of ofRows part of its meaning.
  return ofRows.find(
    (one) =>
      one.rows === rows.join("+") &&
      (one.state ?? state) === state &&
      (one.kind ?? "") === kind.join("+") &&
      one.per === per,
  );
}
