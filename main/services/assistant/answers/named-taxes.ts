import { formatEuro } from "../../../../shared/format";
import { sumMoney } from "../../../../shared/money";
import type { AiContext } from "../context";
import { paysInpsWithTaxes } from "../open-work";
import type { Reading } from "../reading/reading";
import { holdsPhrase, normalizeQuestion } from "../text";

// Which taxes a question names, and whether it asks for what was paid of them.

export function totalOf(items: readonly { amount?: number }[]): string {
  return formatEuro(sumMoney(items, ({ amount }) => amount ?? 0));
}

/** How taxes are named, and their entry in the calendar. */
const taxes: Record<string, string> = {
  lipe: "lipe",
  iva: "iva",
  "dichiarazione iva": "dichiarazione iva",
  "dichiarazione annuale iva": "dichiarazione iva",
  "iva annuale": "dichiarazione iva",
  inps: "inps",
  inail: "inail",
  irpef: "irpef",
  ires: "ires",
  irap: "irap",
  redditi: "dichiarazione redditi",
  "770": "770",
  ritenute: "ritenute",
  ritenuta: "ritenute",
  "certificazione unica": "certificazione unica",
  "certificazioni uniche": "certificazione unica",
  cu: "certificazione unica",
  contributi: "contributi",
  saldo: "saldo e primo acconto",
  bollo: "bollo",
  imu: "imu",
  tari: "tari",
  rifiuti: "tari",
  spazzatura: "tari",
  acconto: "acconto",
  "secondo acconto": "secondo acconto",
  "acconto imposte": "acconto imposte",
  "acconto iva": "acconto iva",
};

/** What concerns the taxes that a question names; all where it names none of them. */
export function ofNamedTaxes<Item extends { title: string; companyId: string }>(
  items: Item[],
  { plain }: Reading,
  { companies }: AiContext,
): { items: Item[]; named: string[] } {
  // "Tasse e INPS" are all of them, "il saldo delle tasse" and "la tassa rifiuti" aren't.
  if (/\btass/.test(plain) && !/\b(?:saldo|rifiuti|spazzatura)\b/.test(plain)) return { items, named: [] };
  const said = Object.keys(taxes).filter((name) => holdsPhrase(plain, name));
  // "Dichiarazione IVA" isn't VAT.
  const whole = said.filter((name) => !said.some((other) => other !== name && other.includes(name)));
  const all = [...new Set(whole.map((name) => taxes[name]!))];
  // "Secondo acconto IRPEF" is no VAT advance.
  const own = all.filter((tax) => !/acconto$/.test(tax));
  const named = own.length > 0 && !own.includes("iva") ? own : all;
  if (named.length === 0) return { items, named };
  const isNamed = ({ title, companyId }: Item) =>
    named.some((tax) => {
      // Balance and advances are those of all income taxes.
      const isOfIncome = tax === "irpef" || tax === "ires" || tax === "irap";
      const isWithIncome = isOfIncome || (tax === "inps" && paysInpsWithTaxes(companies.get(companyId)));
      return holdsPhrase(normalizeQuestion(title), tax) || (isWithIncome && title.includes("acconto imposte"));
    });
  return { items: items.filter(isNamed), named };
}

export const hasPaid =
  /\b(?:ho|hai|abbiamo|ha|hanno|gia|stat[oi])( gia)? (?:pagat|versat|spes|(?:dat|fatt)[oi]\b)|(?<!\b(?:va|vanno|essere) )\b(?:pagat[aeio]|versat[aeio])\b/;
