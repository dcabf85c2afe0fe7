/*
 * Gathers the gaps in a company's invoices, journal and VAT settlements that keep the assistant's
 * answers provisional, and reports them together as one warning.
 */
import { sidesOf } from "../../../shared/amounts";
import { isUnclassified } from "../../../shared/invoices";
import { differs } from "../../../shared/money";
import { namesOfMissing } from "../registries/missing-data";
import type { Check } from "./check";

/** Whether the assistant's answers can be definite. */
export const checkAssistant: Check = ({ invoices, movements, vatLiquidations }, company) => {
  // The keys are the very words shown in the warning. One offending record is enough for a gap,
  // and an empty collection shows none: a company without VAT settlements isn't reported for open
  // ones.
  const missing = namesOfMissing({
    "fatture senza righe": invoices.some(({ lines }) => lines.length === 0),
    "prima nota non quadrata": movements.some(({ lines }) => {
      const { debit, credit } = sidesOf(lines);
      return differs(debit, credit);
    }),
    "classificazioni mancanti": invoices.some(({ lines }) => lines.some(isUnclassified)),
    "liquidazioni non chiuse": vatLiquidations.some(({ status }) => status !== "chiusa"),
  });
  // No gap means no finding, so the detail never ends in an empty list.
  if (missing.length === 0) return [];
  return [
    {
      severity: "warning",
      title: "AI con limiti dati",
      detail: `Input da completare: ${missing.join(", ")}.`,
      impact: "L'AI puo guidare, ma non deve dare conclusioni definitive su dati incompleti.",
      action: "Completare dati o leggere la risposta come operativa/non definitiva.",
      entityType: "ai",
      entityId: company.id,
    },
  ];
};
