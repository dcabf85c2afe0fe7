/*
 * Reads the yearly INPS figure for a company's management out of a quoted text and tells it as
 * four equal instalments. It gives undefined unless there is exactly one company, with a
 * management named here and a matching line in the text.
 */
import type { Company } from "../../../../shared/contracts";
import { formatEuro } from "../../../../shared/format";
import { roundMoney } from "../../../../shared/money";
import type { AiContext } from "../context";

const names: { [Management in NonNullable<Company["inpsManagement"]>]?: string } = {
  artigiani: "Artigiani",
  commercianti: "Commercianti",
};

/** What craftsmen and traders pay to INPS in any case, in four instalments: no document of theirs tells it. */
export function fixedContributions({ companies, quoted }: AiContext): string | undefined {
  const [company, ...others] = companies.values();
  const name = others.length === 0 && names[company?.inpsManagement ?? "altro"];
  const { text, outdated } = quoted("Contributi fissi INPS");
  const [, said] = (name && new RegExp(`^- ${name}: ([\\d.,]+)`, "m").exec(text)) || [];
  if (!said) return undefined;
  // Italian figures are turned into what `Number` reads: "4.200,50" loses its point, then the
  // comma becomes one, giving 4200.50.
  const year = Number(said.replaceAll(".", "").replace(",", "."));
  const [, known = ""] = /^- Anno: (\d+)/m.exec(text) ?? [];
  const told = `Con le cifre del ${known} ogni rata fissa è di ${formatEuro(roundMoney(year / 4))}, ${formatEuro(year)} l'anno, salvo riduzioni. Sul reddito oltre il minimale si paga di più.`;
  return [told, outdated].filter(Boolean).join(" ");
}
