/*
 * Builds the details that open from a line of the balance or of the profit and loss. Each function
 * looks its line up by code in the current appState.balance, so it shows the amount of now and not
 * that of when the page was drawn. lineDetail gives both the same layout, with one last field that
 * differs.
 */
import type { BalanceLine } from "../../shared/contracts";
import { formatEuro } from "../../shared/format";
import { appState } from "../records/state";
import type { Detail } from "../shell/registry";
import { facts, renderInfoField } from "../ui/components";
import { html } from "../ui/html";

function lineDetail(title: string, { label, amount }: BalanceLine, name: string, text: string): Detail {
  return {
    title,
    body: facts(html`
      ${renderInfoField("Voce", label)}${renderInfoField("Importo", formatEuro(amount))}${renderInfoField(name, text)}`),
  };
}

/** `id` names the side and the code: "Attivo|100.001". */
export function renderBalanceLine(id: string): Detail | undefined {
  const [side, code] = id.split("|");
  // Any side other than "Attivo" is looked up among the liabilities, which is how
  // "Passivo|200.001" gets there.
  const lines = side === "Attivo" ? appState.balance?.assets : appState.balance?.liabilities;
  const line = lines?.find((candidate) => candidate.code === code);
  // Reached when there is no balance, or when a reload has dropped the code.
  if (!line) return undefined;
  const origin = "Aggregazione da saldi contabili e mapping schema bilancio";
  return lineDetail(`${side} ${code} - ${line.label}`, line, "Origine", origin);
}

export function renderProfitLossLine(code: string): Detail | undefined {
  // Searches all the lines, the RIS one included, because the table lets that row be opened as
  // well.
  const line = appState.balance?.profitAndLoss.find((candidate) => candidate.code === code);
  if (!line) return undefined;
  // The sign alone decides: -600 reduces the result, while zero counts with the increases.
  const effect = line.amount >= 0 ? "Incrementa risultato" : "Riduce risultato";
  return lineDetail(`Conto economico ${code}`, line, "Effetto", effect);
}
