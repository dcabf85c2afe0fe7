import type { CashLedgerPayload, Risk, RiskLevel } from "./contracts";
import { formatEuro } from "./format";

/** A reason to look twice at a document, raised where its condition holds. */
export type RiskCheck = [holds: boolean | undefined, level: "giallo" | "rosso", reason: string];

/** What is said of a cash document whose cost may not be deducted, or that may have been entered twice. */
export const costToJudge = "Costo potenzialmente non deducibile o da verificare.";
export const possibleDouble = "Possibile documento duplicato.";
/** And of an F24 form that nobody has confirmed. */
const taxToCheck = "F24: verificare codici tributo, periodo e riconciliazione con debiti fiscali.";

/** An F24 form waits for the firm to confirm it, and money that left the bank for the document that it has paid. */
export function checksOfPayment({ type, direction }: Pick<CashLedgerPayload, "type" | "direction">): RiskCheck[] {
  return [
    [type === "f24", "giallo", taxToCheck],
    [type === "estratto_conto" && direction === "uscita", "giallo", costToJudge],
  ];
}

/** Of an F24 form that has paid more than its taxes, or doesn't say what. */
export function remarkOnUnnamed(amount: number): string {
  return `Non si sa quale tributo paga per ${formatEuro(amount)}: indicalo.`;
}

const advice: Record<RiskLevel, string> = {
  rosso: "Verifica professionale consigliata prima della validazione finale.",
  giallo: "Attenzione: alcuni dati richiedono controllo prima della conferma.",
  verde: "Operazione ordinaria. Puoi procedere con la registrazione operativa.",
};

/** How much care a document needs: the gravest level that was raised, what it advises, and every reason. */
export function assessRisk(checks: RiskCheck[]): Risk {
  const raised = checks.filter(([holds]) => holds);
  const level = raised.some(([, one]) => one === "rosso") ? "rosso" : raised.length > 0 ? "giallo" : "verde";
  const reasons = raised.map(([, , reason]) => reason);
  if (reasons.length === 0) reasons.push("Operazione ordinaria, dati coerenti, nessuna anomalia evidente.");
  return { level, message: advice[level], reasons };
}

/** A verdict once one of its reasons is settled. Old documents may have none. */
export function riskWithout<Given extends Risk | undefined>(risk: Given, settled: string): Given | Risk {
  if (!risk?.reasons?.includes(settled)) return risk;
  const left = risk.reasons.filter((reason) => reason !== settled);
  return assessRisk(left.map((reason) => [true, reason === possibleDouble ? "rosso" : "giallo", reason]));
}
