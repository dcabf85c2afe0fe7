/*
 * Ties each kind of row to the function that makes it, the areas that open it and the conditions
 * that can narrow it. The table holds functions, so looking up a source makes no rows until its
 * function is called with a context. The access check reads only the table's areas and the modules
 * of the context.
 */
import type { AreaModule } from "../../../../shared/contracts";
import type { AiContext } from "../context";
import type { Kind, Row, RowKind } from "../query";
import { hasModule } from "../roles";
import { movedRows, purchaseRows, resultRows, saleRows } from "./documents";
import { assetRows, companyRows, journalRows, moneyRows, partyRows } from "./registers";
import { taxRows } from "./taxes";
import { reminderRows, requestRows, workRows } from "./work";

interface Source {
  /** Of these one must be open to the user; what is closed to him is something else than none. */
  areas: AreaModule[];
  /**
   * Called with the context alone, so taxRows keeps its default and splits wages and instalments
   * into rows of their own.
   */
  rows: (context: AiContext) => Row[];
  /** What its rows can be narrowed by: a condition binds none that don't know it. */
  knows: ("party" | "document" | "matter")[];
  /**
   * Empty where rows carry no kind, as those of assets and journal do.
   */
  kinds: Kind[];
}

const documentKinds: Kind[] = ["invoice", "creditNote", "debitNote", "receipt"];

/**
 * Typed as a full Record, so a new RowKind doesn't compile until it has an entry here.
 */
export const sources: Record<RowKind, Source> = {
  sales: { areas: ["fatture"], rows: saleRows, knows: ["party", "document", "matter"], kinds: documentKinds },
  purchases: { areas: ["fatture"], rows: purchaseRows, knows: ["party", "document", "matter"], kinds: documentKinds },
  result: { areas: ["fatture"], rows: resultRows, knows: ["party", "matter"], kinds: ["revenue", "cost"] },
  collections: {
    areas: ["fatture"],
    // Money taken in belongs to the "attiva" cycle, money paid out to "passiva".
    rows: (context) => movedRows("attiva", context),
    knows: ["party", "document", "matter"],
    kinds: documentKinds,
  },
  payments: {
    areas: ["fatture"],
    rows: (context) => movedRows("passiva", context),
    knows: ["party", "document", "matter"],
    kinds: [...documentKinds, "f24", "iva", "ritenute", "inps", "inail"],
  },
  taxes: {
    areas: ["iva", "cash", "bilancio", "studio"],
    rows: taxRows,
    knows: ["matter"],
    kinds: [
      ...(["f24", "duty", "iva", "ritenute", "inps", "inail", "irpef", "ires", "irap", "tributi_locali"] as const),
      ...(["lipe", "cu", "iva_annuale", "redditi", "770", "bilancio"] as const),
    ],
  },
  money: { areas: ["bilancio"], rows: moneyRows, knows: [], kinds: ["bank", "cash"] },
  work: { areas: [], rows: workRows, knows: ["matter"], kinds: ["closure", "card", "f24"] },
  requests: { areas: [], rows: requestRows, knows: ["matter"], kinds: [] },
  companies: {
    areas: [],
    rows: companyRows,
    knows: ["matter"],
    kinds: ["dipendenti", "mensile", "trimestrale", "ordinaria", "semplificata", "forfettario"],
  },
  parties: { areas: ["fatture"], rows: partyRows, knows: ["party"], kinds: ["customer", "supplier"] },
  reminders: { areas: ["fatture"], rows: reminderRows, knows: ["party", "document"], kinds: [] },
  assets: { areas: ["contabilita"], rows: assetRows, knows: ["party", "matter"], kinds: [] },
  journal: { areas: ["contabilita"], rows: journalRows, knows: ["matter"], kinds: [] },
};

/**
 * One open area is enough: taxes are closed only to whoever has none of their four. An empty list
 * means open to all, and needs the length check, since "some" on it is false and would close the
 * rows.
 */
export function isClosed(rows: RowKind, context: AiContext): boolean {
  const { areas } = sources[rows];
  return areas.length > 0 && !areas.some((area) => hasModule(context, area));
}
