import { daysBetween, todayUtc } from "../../../../shared/dates";
import { formatEuro } from "../../../../shared/format";
import { exceeds } from "../../../../shared/money";
import { counted } from "../../../../shared/text";
import type { Reading } from "../reading/reading";
import { ofStanding } from "../reading/references";
import { inPresent } from "../reading/tense";
import { plainText, withoutGreeting } from "../reading/words";

// "Si" or "No", for whoever asks whether something is so.

const asksWhat = /\b(?:chi|quant\w*|qual|quale|quali|quando|come|dove|cosa|cos|che|perche|non)\b/;
const asksWhether =
  /\btutt[ei] (?:gia )?(?:pagat|versat|saldat|incassat)[ei]$|\b(?:arrivat|entrat)i (?:tutti )?i soldi\b|\b(?:pagat|versat|saldat|incassat)[oa](?: tutt[oa])?$|\b(?:entra|arriva|scade|scadut\w)(?:no)? (?:qualc\w+|soldi|dei(?! client| fornitor)|un)\b|\b(?:ho|hai|abbiamo|ha|hanno|stat[aoei]|e|sono)(?: (?:gia|mai|poi|tutt[eio]))? (?:pagat|versat|saldat|incassat|dat[oi] (?:i |dei |tutti i )?soldi)\w*|\bli (?:ha|hanno) dati\b|\b(?:mi|ci) dev(?:e|ono)\b|\b(?:dev(?:o|e|ono|i)|dobbiamo) (?:ancora |gia |anche )?(?:qualcosa|(?:dei )?soldi|niente|fare|(?:pag|vers|sald|arriv|entr)ar\w+|dare)\b|^(?!.*\ba debito\b).*\b(?:e|sono|siamo|sta|sto|era) (?!quell)(?:\w+ )?a credito\b|^(?:ma |e )?(?:ho|abbiamo|ci sono|c e) (?!da\b)|\b(?:pago|paghiamo|verso|versiamo) (?:l |le |gli |qualche )?(?:iva|tass\w+|f24|inps|qualc\w+)\b|\bne (?:ho|abbiamo)$|\b(?:c e|ci sono|ho|abbiamo) (?:gia |ancora )?(?:qualc\w+|da pagare (?:qualc\w+|tasse))|\b(?:in regola|a posto|in pari|mess[oaie] bene)\b|^(?:mi|ci) manca\w*\b|^(?:(?:e|ma|quindi|allora|l iva|le tasse) )*(?:si|la|le|li) (?:vers|pag|scad)\w{1,4} (?:ad?|in|entro|il|lunedi|domani)\b|^(?:(?:e|ma|quindi|allora|la|lo|li) )+(?:pago|verso|paghiamo|versiamo)$|\b(?:e|sono|siamo|sto|sta|stiamo) (?:\w+ )?(?:in (?:ritardo|arretrato)|indietro)\b|\b(?:ha|hanno) (?:ancora |gia |qualche |dei |delle |degli |altr[ei] )*(?:tass|fattur|debit|f24|arretrat|scadenz|pagament|bollett|insolut)/;
const asksWhetherThereAre =
  /^(?:e |ma )?(?:(?:mi |ci )?(?:e|sono|ha|hanno)(?: gia)? (?:arrivat|entrat|mandat|inviat)|(?:ho|abbiamo|c e|ci sono)\b(?! (?:da|piu)\b))|\b(?:mi|ci) (?:ha|hanno)(?: gia)? (?:fatturat|mandat|inviat)|\b(?:fatturat|vendut|comprat|incassat|pagat|dat)o (?:gia )?qualcosa\b|\b(?:entrat|arrivat)i (?:dei )?(?:soldi|bonifici|pagamenti)\b/;
const isDone =
  /\b(?:pagat|versat|saldat|incassat)\w*|\bdat[oi] (?:i |dei |tutti i )?soldi\b|\bli (?:ha|hanno) dati\b|\b(?:arrivat|entrat)i (?:tutti )?i soldi\b/;

/** "Pago prima Rossi o Bianchi?", but not "ha pagato tutto o manca qualcosa?" */
const oneOrOther = /(?<!\bsi) o (?!.*\b(?:no|meno|mi|ci|gli|sono|siamo|e|ho|ha|c|dev\w+|manca\w*|resta\w*)\b)/;

/** Whether no word asks for anything but "si" or "no". */
export function asksYesOrNo({ text }: Reading): boolean {
  return !asksWhat.test(plainText(text).replace(/\b(?:vero|quell[oaie]) che\b/, ""));
}

/** "Quando la pago?", "entro che giorno?" */
export function asksWhen({ text }: Reading): boolean {
  return /\b(?:quand[oe]?|qnd|(?:che|il) giorno$|che giorno|entro (?:che|quale)|(?:che|quale) data|data|scade|scadono|prossim[ao] (?:scadenza|tassa|f24|rata|versamento))\b|\bentro$|^(?:e |ma )?(?:la )?scadenza\b/.test(
    plainText(text),
  );
}

/** "Chi non l'ha versata?", "quali clienti..." */
export function asksWho({ text, clients }: Reading): boolean {
  return clients === "which" || /\b(?:chi|ki|a testa|(?:quali|che) (?:client|aziend|ditt)\w*)\b/.test(plainText(text));
}

/** "Piu o meno di ottobre?" */
export const eitherWay =
  /\b(?:piu|meglio|aumentat\w) o (?:di )?(?:meno|peggio|peggior\w*|inferior\w*|diminuit\w|calat\w)\b|\bmeno o (?:di )?piu\b|\b(?:sopra|avanti) o (?:sotto|indietro)\b/;
const less =
  /\b(?:meno|crescente|cal(?:at|and|o)\w*|diminu\w+|sces\w+|scend\w+|sotto la|brutto|poc[oh]i?|ridott\w+|bass\w+|piccol\w+|minor\w*)\b/;
/** "Dal piu grande al piu piccolo" */
export const inOrder = /\bdal(?:la)? (?:piu |meno )?(\w+) al(?:la)? (?:piu |meno )?\w+\b/;

/** Whether less was asked for: "chi ha comprato meno?" Whoever owes most is "messo peggio". */
export function asksLess({ text }: Pick<Reading, "text">, isOwed = false): boolean {
  const said = plainText(text).replace(inOrder, "$1");
  return (
    (less.test(said) || (isOwed ? /\b(?:meglio|miglior\w*)\b/ : /\bpeggi\w+\b/).test(said)) && !eitherWay.test(said)
  );
}

/** "Abbiamo fatture non pagate?" */
const notPaid = /\bnon (?:ancora )?(?:pagat|incassat|saldat)\w*/i;

function whether({ text, goesOnFrom = "" }: Pick<Reading, "text" | "goesOnFrom">): string | undefined {
  const said = inPresent(plainText(withoutGreeting(text)))
    .replace(/\bnon (?:mi |me lo )?(?:ricordo|so)\b/, "")
    .replace(/ o no$/, "")
    // "Rossi dice che ha pagato, risulta?"
    .replace(/^.*\b(?:dice|dicono|detto) (?:che|di) | (?:ti |ci |mi )?risulta$/g, "")
    // "E quelli in ritardo?"
    .replace(/^e (?=quell[ei] )/, "");
  // "Quanto ho fatturato? E incassato?"
  if (/^e (?:pagat|versat|saldat|incassat)o$/.test(said) && /\bquant/.test(plainText(goesOnFrom))) return undefined;
  const isOther = [asksWhat, eitherWay, oneOrOther].some((form) => form.test(said));
  return [asksWhether, onTime].some((form) => form.test(said)) && !isOther ? said : undefined;
}

/** "Pago in tempo i fornitori?" */
const onTime = /\b(?:in tempo|in orario|puntual[ei]|regolarmente)\b/;

interface Amounts {
  paid: number;
  open: number;
  overdue: number;
}

/** Whether all is paid: "Rossi ha pagato?", "ho versato l'IVA di ottobre?", "siamo in regola con Enel?" */
export function paidVerdict(reading: Reading, { paid, open, overdue }: Amounts): string | undefined {
  const said = whether(reading);
  const isOfStanding = [ofStanding, onTime].some((form) => form.test(said ?? ""));
  if (!said || /\b(?:pagat|versat|saldat|incassat|dat)o qualcosa\b/.test(said) || (!isDone.test(said) && !isOfStanding))
    return undefined;
  if (!exceeds(open, 0)) return exceeds(paid, 0) ? "Si" : undefined;
  if (exceeds(overdue, 0)) return exceeds(paid, 0) && !isOfStanding ? "No, non tutto" : "No";
  return isOfStanding ? "Si, niente e scaduto" : "No, non ancora tutto, ma niente e scaduto";
}

/** "Di quanti giorni?", "da quanto tempo?" of what is late. */
export function sinceVerdict({ text }: Reading, dueDate: string): string | undefined {
  const days = daysBetween(dueDate, todayUtc());
  return days > 0 && /\b(?:quanti giorni|da quant\w+)\b/.test(plainText(text))
    ? `Da ${counted(days, "giorno", "giorni")}`
    : undefined;
}

const onlyHowMuch =
  /^(?:(?:e|ma|quindi|allora|di|a|in|tutto|totale) )*(?:quant[oaie]?|(?:che )?import[oi])(?: (?:e|era|sono|saranno|viene|fa|fanno|ammonta|esattamente|in|tutto|totale))*$/;

/** "Quanto?", "quant'e?" after a question that asked something else. */
export function amountVerdict({ text }: Reading, amount: number): string | undefined {
  return onlyHowMuch.test(plainText(text)) && exceeds(amount, 0) ? formatEuro(amount) : undefined;
}

/** Whether something is owed: "Rossi mi deve qualcosa?", "ho fatture scadute?" */
export function owedVerdict(reading: Reading, open: number): string | undefined {
  const said = whether(reading) ?? whether({ text: reading.text.replace(notPaid, "") });
  // "Ci sono fatture pagate solo in parte?"
  if (!said || (isDone.test(said) && !reading.isPartly) || ofStanding.test(said) || onTime.test(said)) return undefined;
  return exceeds(open, 0) ? "Si" : "No";
}

/** Whether there are such documents: "e arrivata la fattura di Enel?", "ho fatto fatture a Rossi?" */
export function existsVerdict({ text, goesOnFrom = "" }: Reading, count: number): string | undefined {
  const said = inPresent(plainText(text));
  // "Quanto e uscito? E entrato?"
  if (/^e \w+o$/.test(said) && /\bquant/.test(plainText(goesOnFrom))) return undefined;
  // "Ho lavorato di piu nei primi mesi?" isn't answered by that there was work.
  if (!asksWhetherThereAre.test(said) || asksWhat.test(said) || /\b(?:piu|meno|meglio|peggio)\b/.test(said))
    return undefined;
  return count > 0 ? "Si" : "No";
}
