/*
 * Works out, for an Italian answer, the taxable amount and VAT of sales and purchases in a period.
 * The entries in the context's document VAT are first filtered by period, rate or reverse charge,
 * party and kind of document, then split by side and, where there is more than one company, by
 * company. Each group left becomes one line of text, with the amounts rate by rate if the question
 * mentions rates. A question that names no side takes it from the questions it follows on.
 */
import type { InvoiceCycle, VatRegisterEntry } from "../../../../shared/contracts";
import { formatEuro } from "../../../../shared/format";
import { descending, groupBy } from "../../../../shared/lists";
import { sumMoney } from "../../../../shared/money";
import { counted } from "../../../../shared/text";
import { vatTreatment } from "../../../../shared/vat";
import type { AiContext } from "../context";
import { isWithin, thisYear } from "../reading/periods";
import type { Reading } from "../reading/reading";
import { plainText } from "../reading/words";
import type { Answer } from "./answer";
import { withoutVat } from "./company-data";
import { readLine } from "./invoices";
import { professionalLine } from "./parts";

// Taxable amount and tax of what was sold and bought, also rate by rate, as the registers add them up.

const words: Record<InvoiceCycle, RegExp> = {
  attiva: /\b(?:vendit|vend[oiu]|vendut|fatturat|emess|attiv|client|incass|corrispettiv)/g,
  passiva: /\b(?:acquist|compr|ricevut|passiv|fornitor|spes|spend|cost)/g,
};

/** The sides that were asked for, here or before. */
function sidesOf({ text, itself, before }: Reading): InvoiceCycle[] {
  const said = plainText(text);
  // The shared patterns carry the g flag, with which test() would remember its last position
  // between calls. search() starts at the beginning each time, so one question can't disturb the
  // next.
  const sides = (["attiva", "passiva"] as const).filter((side) => said.search(words[side]) >= 0);
  if (sides.length > 0) return sides;
  // The nearest question that names a side decides. One that stands alone and names none gets
  // both, sales first.
  return itself && before ? sidesOf(before) : ["attiva", "passiva"];
}

const ofReverseCharge = /\b(?:reverse|inversione)\b/;

/** "Al 10%", "al 10 e al 22", "in reverse charge". */
function isAsked({ plain }: Reading): (entry: VatRegisterEntry) => boolean {
  // Only these four numbers count, and only as whole words: "al 10 e al 22" gives [10, 22], while
  // "2022" gives nothing.
  const rates = [...plain.matchAll(/\b(4|5|10|22)\b/g)].map(([, rate]) => Number(rate));
  const isReverse = ofReverseCharge.test(plain);
  // Reverse charge wins over any rates named beside it. An entry without a nature fails that test,
  // since undefined isn't true; with neither reverse charge nor rates asked for, each entry
  // passes.
  return ({ vatRate, vatNature }) =>
    isReverse ? vatNature?.startsWith("N6") === true : rates.length === 0 || rates.includes(vatRate);
}

function amountsOf(entries: readonly VatRegisterEntry[]): string {
  return `imponibile ${formatEuro(sumMoney(entries, ({ taxable }) => taxable))}, IVA ${formatEuro(sumMoney(entries, ({ vat }) => vat))}`;
}

/** "22% imponibile 100,00 €, IVA 22,00 €", or no more than the sum where no rates were asked for. */
function textOf(entries: readonly VatRegisterEntry[], isByRate: boolean): string {
  const sum = sumMoney(entries, ({ taxable, vat }) => taxable + vat);
  // An invoice with both 22% and 10% has several entries under one id, so ids are counted and not
  // entries.
  const documents = counted(new Set(entries.map(({ invoiceId }) => invoiceId)).size, "documento", "documenti");
  const inAll = `${amountsOf(entries)}, totale ${formatEuro(sum)} (${documents})`;
  const rates = isByRate ? [...groupBy(entries, vatTreatment)] : [];
  const texts = rates
    .sort(descending(([, [first]]) => first!.vatRate))
    .map(([rate, own]) => `${rate} ${amountsOf(own)}`);
  // A single rate already says all the amounts, so the sum is left out. With 22% and 10% there are
  // three parts, the last one opening with "in tutto"; without rates the sum stands alone.
  // filter(Boolean) drops the false left by the condition.
  return [...texts, texts.length !== 1 && `${isByRate ? "in tutto " : ""}${inAll}`].filter(Boolean).join("; ");
}

const ofRates = /\b(?:aliquot\w+|4|5|10|22)\b/;

export function vatRatesAnswer(reading: Reading, context: AiContext): Answer {
  if (context.accountingRegime === "forfettario") return { text: withoutVat };
  const period = reading.time?.period ?? thisYear();
  // Entries are matched by the name they carry, not by an id. The set also keeps parties of the
  // same name from being repeated in the label.
  const names = new Set(reading.parties.map(({ denominazione }) => denominazione));
  const isOf = isAsked(reading);
  const isByRate = ofRates.test(reading.plain);
  const found = context.documentVat.filter(
    (entry) =>
      isWithin(period, entry.date) &&
      isOf(entry) &&
      // The VAT of what was bought with a receipt isn't deducted.
      !(entry.registerType === "acquisti" && entry.invoiceId.startsWith("cash:")) &&
      (names.size === 0 || names.has(entry.subjectName)),
  );
  const said = sidesOf(reading).flatMap((side) => {
    // Two booleans are compared, so whatever isn't in the "acquisti" register counts as a sale.
    const own = found.filter(({ registerType }) => (registerType === "acquisti") === (side === "passiva"));
    const label = `${side === "attiva" ? "vendite" : "acquisti"}${ofReverseCharge.test(reading.plain) ? " in reverse charge" : isByRate ? " per aliquota IVA" : ""}`;
    // With one company the group is made even when it is empty, which is how "niente" comes to be
    // said. With more, a side without entries has no groups and gives no line.
    const owners = context.companyCount > 1 ? [...groupBy(own, ({ companyId }) => companyId)] : [["", own] as const];
    return owners.map(([companyId, entries]) => {
      const owner = context.companies.get(companyId)?.ragioneSociale;
      return `${readLine(period.label, owner, label, [...names].join(" e "))}: ${entries.length > 0 ? textOf(entries, isByRate) : "niente"}.`;
    });
  });
  // The fallback is reached where several companies are open and neither side has an entry.
  return {
    said: said.join("\n") || `${readLine(period.label)}: nessun documento con IVA.`,
    parts: {
      situation: "importi dei documenti emessi e ricevuti in quel periodo.",
      missing: "Non contano bozze, fatture da inviare e scartate, ne scontrini e ricevute senza IVA.",
      action: 'Apri "IVA e scadenze", "Registri IVA", per vedere le singole righe ed esportarle.',
      professional: professionalLine(context, false),
    },
  };
}
