import { todayUtc } from "../../../../shared/dates";
import { isDealing } from "./dealings";
import { isOfMonths } from "./periods";
import type { Reading } from "./reading";
import { hasOwnTopic } from "./references";
import { latestOf } from "./times";
import { plainText } from "./words";

// Taxes are named by their own words: where these stand, a question about money is about them.

const vat = "(?<!\\b(?:partita|senza) )iva";
const namesVat = new RegExp(`\\b${vat}\\b`);
/** Taxes are paid with their forms. */
export const namesTax =
  /\b(?:tari|imu|inps|contribut\w+|inail|irpef|ires|irap|tass[ae]|f24|tribut\w+|erario|fisco|agenzia delle entrate|(?:al|per )lo stato|sostitutiva|versament\w+(?!.*\bbanc)|metter\w+ in regola)\b|\britenut\w+\b(?=.*\b(?:vers|scad|entro quando))|\b(?:vers|scad)\w*\b.*\britenut/;
const namesDuty =
  /\b(?:dichiarazion\w+|adempiment\w+|certificazion\w+ unic\w+|770|quando .*\b(?:saldo|acconto)|acconto (?:di|a) xtempo|(?:saldo|acconto)\b.* quando)\b/;
const namesLipe = /\blipe\b/;
const namesFlatRate = /\b(?:forfettari\w+|85000|limite (?:di|degli|dei) xsomma)\b/;
/** What is left is told before taxes, and says so. */
const withoutTaxes = /\b(?:tolt[aei]|dopo|al netto d\w+|pagat[aei]) (?:le )?tass[ae]\b/;
/** "Crediti verso il condominio" are no payment, "quanto verso il 16?" is one. */
const isPaidIn = /\bvers(?:a|ano|are|iamo|at[oaie]|o(?! (?:(?:il|la|lo|l|i|gli|le) )?(?!xtempo)[a-z]{3}))\b/;
const toUser = /\b(?:mi|ci|iva|client\w*|xcliente|fornitor\w*|xfornitore|fattur\w*|bonific\w*)\b/;
const namesDelay = /\bravvediment\w+\b/;
const namesCode = /\bcodic[ei]\b(?! (?:fiscal|sdi|destinatari|natura|univoc|errore))/;
const ofOthers = /\b(?:fornitor|xfornitore|fattur|bonific)/;

/** "Beta ha caricato la ricevuta dell'INPS?" asks for a document. */
const handsIn =
  /\b(?:(?:caricat|consegnat|mandat|inviat)\w|manca\w*)\b.*\b(?:ricevut|quietanz|estratt|contratt|document)/;

const isLate =
  /\b(?:dimentic\w+|salt(?:o|i|at\w+|are)|arretrat\w+|ritardo|tardi|indietro|scadut\w+|non (?:l |la )?(?:ho |abbiamo )?(?:pag|vers)\w+|in regola|giorn\w dopo)\b/;
const asksForCost =
  /\b(?:(?:che|cosa) (?:faccio|facciamo|succede|rischi\w+|devo fare)|cost\w+|rimett\w+|perd\w+|convien\w+|aspett\w+|sanzion\w+|mult[ae]|interess\w+|(?:posso|si puo) (?:farlo|pagar\w+|versar\w+))\b/;

/** Whether the words say what was guessed: nobody who asks whether VAT or an F24 is paid means anything else. */
export function saysTax(text: string, topic: string | undefined): boolean {
  if (topic === "deadlines") return /\bscadenz/.test(text);
  if (topic === "lipe") return namesLipe.test(text);
  if (topic === "late-tax") return /\b(?:cost\w+|sanzion\w+|mult[ae]|ravvediment\w+)\b/.test(text);
  const isNamed =
    (topic === "vat" && namesVat.test(text)) ||
    (topic === "f24" && /\b(?:f24|erario|fisco|tasse|tari|imu|inps)\b/.test(text));
  return isNamed && /\b(?:(?:pag|vers)\w+|dev\w+|dobbiamo)\b/.test(text);
}

/** "Sono sopra o sotto l'anno scorso?" is asked of the VAT only where that is spoken of. */
export const speaksOfVat = /\biva\b|\b(?:liquid|regist|quadr|credit|debit|vers|trimestral|erario|imponibil|detra)/;

/** The entries that a question on a tax may have been taken for. */
const open = new Set([undefined, "result", "today", "studio-queue", "sending-term", "payment-days"]);

/** What a plain text that names a tax asks for, given what it was taken for. */
export function taxTopicOf(text: string, topic: string | undefined, asks: Reading["asks"]): string | undefined {
  // "Quanta ritenuta e che codice tributo?": the rule on it tells both.
  if (topic === "tax-code" && /\b(?:quant\w|che|percentual\w+)(?: \w+)? ritenut/.test(text)) return "withholding";
  // "Le ritenute le abbiamo versate?"
  if (topic === "withholding" && asks === "data" && /\b(?:ho|abbiamo) (?:gia )?(?:versat|pagat)[aie]$/.test(text))
    return "f24";
  if (!topic && namesDelay.test(text)) return "late-tax";
  if (!topic && asks === "data" && handsIn.test(text)) return "requests";
  // "Devo aggiungere anche l'1%?" is what those pay more who settle by quarter.
  if ((!topic || topic === "sale-vat") && /(?<![\d.,])1 per cento\b/.test(text)) return "vat-rhythm";
  if (!topic && namesLipe.test(text)) return "lipe";
  if (!topic && namesFlatRate.test(text)) return "flat-rate";
  // "Quanto versa Beta il 16?": customers pay, taxes are "versate".
  if (topic && isDealing(topic) && asks === "data" && isPaidIn.test(text) && !toUser.test(text)) return "f24";
  // "Sara a credito?" is asked of the VAT.
  if (topic && isDealing(topic) && /\ba credito\b/.test(text) && !ofOthers.test(text)) return "vat";
  const isVat = namesVat.test(text);
  // "Acconto IVA di dicembre, entro quando va pagato?"
  const isOfItsDay = (!topic || topic === "vat") && /\bquando\b/.test(text);
  if (isVat && (topic === "deadlines" || isOfItsDay) && /\bacconto\b/.test(text)) return "vat-advance";
  if (isVat && topic === "vat-rhythm" && namesCode.test(text)) return "tax-code";
  if (!isVat && !namesTax.test(text) && !namesDuty.test(text)) return topic;
  if (topic === "result" && withoutTaxes.test(text)) return topic;
  // "F24 IVA pagati da gennaio"
  if (isVat && topic === "f24" && /\bpagat\w\b|\bversat\w\b/.test(text)) return "vat";
  const isOpen = open.has(topic) || isDealing(topic!);
  const isOfTax = isOpen || ["vat", "f24", "deadlines", "unpaid-vat"].includes(topic!);
  // "Ho mai pagato in ritardo?" asks how it was.
  if (topic === "late-tax" && /\bmai\b.*\b(?:pagat|versat)/.test(text)) return isVat ? "vat" : "f24";
  // "Ho dimenticato di pagare l'IVA di ottobre" asks what to do now.
  const isForgotten = /\b(?:ho|abbiamo) (?:dimenticat|saltat)\w\b(?!.*\bqualc)/.test(text);
  if (isOfTax && isLate.test(text) && (isForgotten || asksForCost.test(text)) && !/client|xcliente|fattur/.test(text))
    return "late-tax";
  if ((isOpen || isOfTax || topic === "inps" || topic === "flat-rate") && namesCode.test(text)) return "tax-code";
  const isOfPeriod = topic === "sale-vat" && isVat && /\b(?:xtempo|tribut\w+|vers\w+)\b/.test(text);
  if (isOfPeriod && namesCode.test(text)) return "tax-code";
  // "L'IVA scaduta ad aprile l'ho pagata?" asks for no penalty.
  if (isVat && topic === "late-tax" && /\b(?:ho|ha|abbiamo) (?:gia )?(?:pagat|versat)\w$/.test(text)) return "vat";
  if (isVat && /\bogni quanto\b/.test(text)) return "vat-rhythm";
  if (!isOpen || asks !== "data") return topic;
  if (namesTax.test(text) && !ofOthers.test(text)) return "f24";
  if (isVat && (isDealing(topic!) || isLate.test(text) || /\b(?:vers|pag|quant)/.test(text))) return "vat";
  return namesDuty.test(text) && !topic ? "deadlines" : topic;
}

// What goes on from a question on a tax

export const ofTaxes = new Set(["vat", "f24", "deadlines", "vat-advance", "tax-code", "late-tax"]);
/** Codes, penalties and interest are those of the tax that was spoken of. */
const aboutTax = new Set(["tax-code", "late-tax", "late-interest", "legal-interest"]);
const ofDelay =
  /\b(?:cost\w+|dimentic\w+|rischi\w*|mult[ae]|sanzion\w+|rimett\w+|perd\w+|se (?:aspett\w+|(?:la |lo )?(?:pag|vers)\w+))\b/;
/** "L'ha versata?", "quella di ottobre l'abbiamo pagata?", "a che data?", "quindi quanto devo dare adesso?" */
const ofPayment =
  /\b(?:quando|data|(?:che|il) giorno|anno di riferimento|volta)\b|^(?:(?:e|ma|gia|stat\w) )*(?:pagat|versat)\w\b|\bquant\w\b.*\b(?:dev\w+|dobbiamo|pag\w+|vers\w+|tocca|manca)\b|\b(?:l|la|lo|le|li|quell[aeio])\b.*\b(?:pag|vers)\w+/;
/** "Chi e a credito?", "e sulle vendite?" after VAT */
const ofBalance = /\b(?:credit[oi]|debit[oi]|rimbors\w+|su(?:lle|gli) (?:vendite|acquisti))\b/;
/** "E IRAP?" is about no other. */
export const onlyTax =
  /^(?:(?:e|ma|invece|solo|anche|compres\w|quanto|di|per|con|le|gli|i|l|la) )*(?:ritenut\w+|inps|inail|contribut\w+|tari|imu|irpef|ires|irap|iva|f24)(?: quant\w)?$/;
/** "Il codice dell'IVA?" after the TARI is that of the VAT alone. */
export const namesOneTax = /\b(?:ritenut\w+|inps|inail|contribut\w+|tari|imu|irpef|ires|irap|iva)\b/;
/** "E per la sanzione?", "e gli interessi?" */
const onlySurcharge = /^(?:(?:e|ma|per|di|la|le|gli) )*(?:sanzion|interess)\w+/;
/** "E se la verso tardi?" after a code asks what it costs. */
const ifPaidLate = /\bse (?:\w+ )?(?:pag|vers)\w+/;
/** "Si versa a giugno?" asks for the day on which it is due. */
export const asksForItsDay = /^(?:e |ma )?(?:si |la )?(?:vers|pag|scad)\w+ (?:a|ad|in)\b/;

/** "Come mai e piu alta?" */
export const asksWhy = /\b(?:perche|come mai)\b/;
/** "A quanto ammonta?" */
const ofAmount = /^(?:e |ma )?(?:a )?quanto\b/;
export const isDone = /\b(?:ho|ha|abbiamo|hanno|stat[ao])(?: gia)? (?:pagat|versat)\w/;
const ofElse = /\b(?:fattur|client|fornitor|bollett|soldi|xcliente|xfornitore|iva|f24)/;

/** A question that leaves out which tax it is about. */
export function ofSameTax(own: Reading, before: Reading, said: string): Reading | undefined {
  if (!ofTaxes.has(before.topic ?? "") || own.parties.length + own.documents.length > 0) return undefined;
  const subject = `${before.plain} ${plainText(before.goesOnFrom ?? "")}`;
  const isOpen = open.has(own.topic) || own.topic === "beyond" || isDealing(own.topic!) || !hasOwnTopic(own);
  const isElse = ofElse.test(own.plain) || /\brate\b/.test(own.plain);
  const isOfIt =
    ofPayment.test(own.plain) ||
    (before.topic === "tax-code" && ofAmount.test(said)) ||
    (before.topic === "vat" && ofBalance.test(own.plain));
  const isOfCodes = before.topic === "tax-code" && !/\b(?:quanto|quanta|cost\w+|vien\w+|pag\w+)\b/.test(said);
  // "E IRAP?" after the code of another tax.
  const isOtherCode = before.topic === "tax-code" && onlyTax.test(own.plain);
  if (isOtherCode) return { ...own, topic: "tax-code", companies: before.companies };
  // "Entro quando?", "a quanto ammonta?" after the code of another tax than VAT is asked of that tax.
  if (isOfCodes && !namesVat.test(subject) && /^(?:e |ma )?(?:entro |per |a )?(?:quando|quanto)\b/.test(said)) {
    // What is kept back from a fee is paid by a rule, whoever paid the fee and whenever.
    const topic = /\britenut/.test(subject) ? "withholding" : "f24";
    return { ...own, topic, asks: "data", plain: `${own.plain} ${before.plain}`, companies: before.companies };
  }
  // "Per novembre invece quanto viene?" after what a delay costs: what isn't over can't be late.
  const { period: asked } = own.time ?? {};
  const isToCome =
    before.topic === "late-tax" && isOpen && !isElse && asked && isOfMonths(asked) && asked.to >= todayUtc();
  // "E di ritenute?" is how much of them is due, not what they are.
  const isOther = before.topic !== "tax-code" && before.topic !== "late-tax" && onlyTax.test(own.plain);
  const isOfSums = before.topic === "deadlines" && /\b(?:import[oi]|quant[oaie])\b/.test(said) && isOpen;
  const topic =
    isOther || isOfSums
      ? "f24"
      : aboutTax.has(own.topic ?? "") || onlySurcharge.test(said)
        ? (isOfCodes && !ifPaidLate.test(said)) || own.topic === "tax-code"
          ? "tax-code"
          : "late-tax"
        : isOpen && !isElse && ofDelay.test(said)
          ? "late-tax"
          : isToCome
            ? namesVat.test(subject)
              ? "vat"
              : "f24"
            : isOpen && !isElse && own.asks === "data" && isOfIt
              ? // "Entro quando la verso?" after its code, "l'ho pagata?" after what a delay costs
                (before.topic === "tax-code"
                  ? /\b(?:quando|quanto)\b/
                  : before.topic === "late-tax"
                    ? isDone
                    : /^$/
                ).test(said) && namesVat.test(subject)
                ? "vat"
                : before.topic
              : undefined;
  if (!topic) return undefined;
  // What is only sent in has a penalty of its own.
  if (topic === "late-tax" && namesLipe.test(subject)) return { ...own, topic: "lipe", companies: before.companies };
  // "Quando si paga?" after one time and another, "l'altra volta quanto avevo pagato?" after any
  // "E la TARI?" after the VAT of a month has nothing to do with that month.
  const isAnew = own.pick === "latest" || (isOther && /^de?[il]/.test(before.time?.preposition ?? ""));
  const spokenOf = isAnew ? undefined : latestOf(before.time);
  const dueThen = isAnew ? undefined : latestOf(before.dueTime);
  return {
    ...own,
    topic,
    asks: "data",
    unknown: [],
    // "Quella di prima l'ho pagata?"
    pick: !own.time && /\bquell[ao] (?:di )?prima\b/.test(said) ? "latest" : own.pick,
    overdue: own.overdue ?? (topic === before.topic && !own.time ? before.overdue : undefined),
    companies: own.companies.length > 0 ? own.companies : before.companies,
    // "E se aspetto fino a venerdi?" is when that tax is paid.
    time:
      topic === "late-tax"
        ? (before.time ?? own.time)
        : (own.time ?? (before.topic === "late-tax" ? undefined : spokenOf)),
    dueTime: own.dueTime ?? (before.topic === "late-tax" && topic !== "late-tax" ? undefined : dueThen),
  };
}
