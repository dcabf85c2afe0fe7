/*
 * Finds the payment codes for open taxes by searching the knowledge text itself, so no code is
 * kept here. Each open row is turned into a piece of regular expression that matches the words
 * before its code, and the four digits after them are read out. The wording of the text and these
 * patterns must therefore change together: where they part, the row is silently left out.
 */
import { accountingRegimeOn } from "../../../../shared/companies";
import { monthLabel, todayUtc } from "../../../../shared/dates";
import { ascending } from "../../../../shared/lists";
import { exceeds } from "../../../../shared/money";
import type { AiContext } from "../context";
import { speaksOf } from "../executor/matching";
import { incomeTaxes, type QueryFilter, type Row } from "../query";
import { taxRows } from "../rows/taxes";

// With which codes one's own taxes are paid. The text has them: "agosto 6008", "professionisti e agenti 1040".

const most = 3;

/** Of what is to be paid next, the oldest first. */
export function taxCodes(context: AiContext, text: string, { kind, company, matter }: QueryFilter): string | undefined {
  // With several companies, exactly one must be named, or codes of different taxpayers would be
  // mixed.
  if (context.companyCount > 1 && company?.length !== 1) return undefined;
  const open = taxRows(context)
    .filter((row) => row.states.includes("open") && (!company?.length || company.includes(row.companyId)))
    .filter((row) => !kind?.length || row.kind.some((one) => kind.includes(one)))
    .filter(({ title }) => !matter || speaksOf(matter, title))
    .sort(ascending(({ dueDate = "" }) => dueDate));
  // Of a tax whose amount nobody knows yet the code is known all the same.
  const known = open.filter(({ left = 0 }) => exceeds(left, 0));
  // Rows with nothing left are passed over only if another has an amount and no matter was named.
  const due = known.length > 0 && !matter ? known : open;
  const told = due.flatMap((row) => {
    const regime = accountingRegimeOn(context.companies.get(row.companyId), todayUtc());
    const code = codeOf(row, text, regime === "forfettario");
    const late = row.states.includes("late") && row.kind.includes("iva") ? lateCodes(text) : "";
    return code ? `${row.title}: codice ${code}${late}` : [];
  });
  // Equal lines are merged before the cut to three, so repeats don't use up places.
  return told.length > 0 ? `${[...new Set(told)].slice(0, most).join("; ")}.` : undefined;
}

type Named = Pick<Row, "title" | "kind" | "taxPeriod">;

/**
 * Keyed by the last month of the period; a whole year ends in "12" just as the fourth quarter
 * does.
 */
const quarters: Record<string, string> = {
  "03": "IVA di un trimestre.*primo",
  "06": "IVA di un trimestre.*secondo",
  "09": "IVA di un trimestre.*terzo",
  "12": "Saldo dell'anno",
};

/** What stands before its code. */
function nameOf({ title, kind, taxPeriod }: Named, isFlatRate: boolean): string | undefined {
  const ofIncome = incomeTaxes.find((one) => kind.includes(one));
  if (ofIncome) {
    const name = isFlatRate ? "Imposta sostitutiva del forfettario" : ofIncome.toUpperCase();
    return /^secondo acconto/i.test(title) ? `${name}\\*\\*:.* secondo` : undefined;
  }
  // Tested before the general case below, which would also catch employees' withholdings.
  if (kind.includes("ritenute") && title.includes("dipendenti")) return "Ritenute\\*\\*:.* stipendi";
  if (kind.includes("ritenute")) return "Ritenute\\*\\*: professionisti e agenti";
  if (!kind.includes("iva") || !taxPeriod) return undefined;
  const [first, last] = [taxPeriod.from.slice(0, 7), taxPeriod.to.slice(0, 7)];
  if (title.startsWith("Acconto"))
    return first === last ? "Acconto IVA di dicembre\\*\\*:" : "Acconto IVA di dicembre.*,";
  // April to June 2025 gives "2025-04" and "2025-06", so key "06" and the second quarter. Equal
  // months mean a monthly payer, looked up by the month's name without its year.
  return first === last ? `IVA di un mese.*${monthLabel(last).split(" ")[0]}` : quarters[last.slice(5)];
}

export function codeOf(row: Named, text: string, isFlatRate = false): string | undefined {
  const name = nameOf(row, isFlatRate);
  // The name goes in as regular expression source, hence the escaped asterisks. Its dots don't
  // cross line breaks, so name and code must share a line.
  return name && new RegExp(`${name} (\\d{4})`).exec(text)?.[1];
}

function lateCodes(text: string): string {
  const [, codes] = /IVA pagata in ritardo\*\*: (.+?)\.?$/m.exec(text) ?? [];
  return codes ? `, in ritardo anche ${codes}` : "";
}
