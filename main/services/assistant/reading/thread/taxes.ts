import type { Reading } from "../reading";
import { hasOwnTopic } from "../references";
import { asksWhy, isDone, namesOneTax, ofSameTax, ofTaxes, onlyTax } from "../taxes";
import { plainText } from "../words";
import { isOfInvoices } from "./documents";
import { askedAgain, joinedText, namesSomething, textUpTo } from "./matter";
import { heldTogether } from "./times";
import type { Turn } from "./turn";

// What is asked of a tax that was spoken of: its code, its figures, why it is so much.

/** "Dammi i numeri mese per mese" after the communication of the VAT */
export function figuresOfReport({ own, last, said }: Turn): Reading | undefined {
  if (last.topic !== "lipe" || !/\b(?:numer[oi]|cifr[ae]|import[oi]|dati)\b/.test(said)) return undefined;
  const { time = last.time, dueTime = last.dueTime, companies } = own;
  const whose = companies.length > 0 ? companies : last.companies;
  return { ...own, topic: "vat", time, dueTime, companies: whose, goesOnFrom: textUpTo(last), isDoubtful: false };
}

/** "Con che codice? Ed entro quando?" is still about the tax. */
export function taxOfThatCode({ own, last, said, goOn }: Turn): Reading | undefined {
  const isOfCode =
    /^(?:tax|recipient)-code$/.test(last.topic ?? "") &&
    own.topic !== last.topic &&
    !own.parties.length &&
    !own.documents.length;
  const { topic: taxBefore = "" } = last.before ?? {};
  const isOnIt = ofTaxes.has(taxBefore) || withOwnCode[taxBefore] || isOfInvoices(taxBefore);
  if (!isOfCode || !isOnIt || !/\b(?:quant[oa]|quando|entro|gia)\b/.test(said)) return undefined;
  return goOn(own, last.before!);
}

/** "L'F24 risulta versato?" after the VAT of a quarter asks for that VAT. */
export function formOfThatTax({ own, last, companies }: Turn): Reading | undefined {
  if (last.topic !== "vat" || own.topic !== "f24" || own.time || !ofItsForm.test(own.plain)) return undefined;
  const { time, dueTime } = last;
  return {
    ...own,
    plain: "l iva e stata versata",
    topic: "vat",
    time,
    dueTime,
    companies,
    goesOnFrom: textUpTo(last),
    isDoubtful: false,
  };
}

const ofItsForm = /^(?:l f24|i versamenti|il versamento)\b/;

/** "Quanto paga?" after what falls due is how much, not how many days he takes. */
export function amountDue({ own, last, said, goOn }: Turn): Reading | undefined {
  if (own.topic !== "payment-days" || !/\bquanto pagan?o?$/.test(said) || !ofTaxes.has(last.topic ?? ""))
    return undefined;
  return goOn({ ...own, topic: undefined }, last);
}

/** "Con che codice?" after the advance on VAT, the stamp duty or what is paid late */
export function codeOfTax({ own, before, companies }: Turn): Reading | undefined {
  const ownCode = own.topic === "tax-code" && !onlyTax.test(own.plain) ? withOwnCode[before.topic ?? ""] : undefined;
  const tax = before.topic === "late-tax" && ownCode ? `ravvedimento ${taxSpokenOf(before)}` : ownCode;
  return tax
    ? { ...own, plain: `${tax} ${own.plain}`, companies, goesOnFrom: textUpTo(before), isDoubtful: false }
    : undefined;
}

/** "Sull'ultima c'e?" after the stamp duty */
export function stampOnThat({ own, said, before, companies }: Turn): Reading | undefined {
  if (before.topic !== "stamp-duty" || !own.pick || !/\bc e$/.test(said)) return undefined;
  const { topic } = before;
  return { ...own, topic, companies, goesOnFrom: textUpTo(before), isDoubtful: false };
}

/** "Perche cosi tanto?" after the VAT of a time, or of one and another */
export function whySoMuch({ own, said, before }: Turn): Reading | undefined {
  if (before.topic !== "vat" || !asksWhy.test(said) || namesSomething(own) || hasOwnTopic(own)) return undefined;
  const { time, dueTime } = own.time?.comparedWith ? own : (heldTogether(before) ?? before);
  return { ...askedAgain(own, before), time, dueTime, each: undefined };
}

/** "Entro quando la verso?" after the code of a tax, "l'ho pagata?" after what a delay costs */
export function onSameTax({ own, said, previous, before }: Turn): Reading | undefined {
  const ofTax = ofSameTax(own, before, said);
  if (!ofTax) return undefined;
  // "E di IVA?" after what was paid is what was paid of it.
  const plain = onlyTax.test(own.plain)
    ? `${isDone.exec(before.plain)?.[0] ?? ""} ${own.plain}`.trim()
    : ofTax.topic === "tax-code" && namesOneTax.test(own.plain)
      ? own.plain
      : joinedText(before.plain, own.plain);
  return { ...ofTax, isDoubtful: false, plain, goesOnFrom: textUpTo(previous) };
}

/** What is paid with a code of its own, whatever the question on it was. */
const withOwnCode: Record<string, string> = {
  "vat-advance": "acconto iva",
  "stamp-duty": "bollo",
  withholding: "ritenuta",
  "vat-rhythm": "iva",
  "late-tax": "ravvedimento iva",
};

/** What is paid late, with codes of its own. */
function taxSpokenOf(before: Reading): string {
  const named = /\b(?:acconto iva|tari|imu|irpef|ires|irap|inps|ritenut\w|boll[oi]|sostitutiva)\b/;
  return named.exec(plainText(textUpTo(before)))?.[0] ?? "iva";
}
