import { topicOf } from "../../catalogue/catalogue";
import { isDealing } from "../dealings";
import type { Reading } from "../reading";
import { isRule, subjectOf, textUpTo } from "./matter";
import type { Turn } from "./turn";

// What is done next with the same thing, after the way to do something was told.

/** "E per mandarla?" after the way to make an invoice */
export function wayAfterWay({ own, said, readAlone, before, companies }: Turn): Reading | undefined {
  const way = nextWay(own, before, said, readAlone);
  return way ? { ...way, text: own.text, companies, goesOnFrom: textUpTo(before), isDoubtful: false } : undefined;
}

/** "Dove lo segno quando pago il resto?" after a bill that is paid in part */
export function wayToRecord({ own, last, companies }: Turn): Reading | undefined {
  const isOfRecord = own.asks === "how" && /\b(?:dove|come) (?:lo|la|li|le) (?:segn|registr)/.test(own.plain);
  if (!isOfRecord || own.topic || !isDealing(last.topic ?? "")) return undefined;
  const plain = /^(?:paid|to-pay|purchases|due)$/.test(last.topic!) ? `fornitore ${own.plain}` : own.plain;
  return { ...own, plain, topic: "recording", companies, goesOnFrom: textUpTo(last), isDoubtful: false };
}

/** What is done next with the same thing. */
const nextActs: [said: RegExp, asks: string][] = [
  [/\b(?:scart|rifiut|respin|bocci)/, "come rimedio allo scarto di"],
  [/\bnon (?:\w+ )?(?:arriv|consegn|ricev)/, "mancata consegna di"],
  [/\bquanto (?:tempo )?ci (?:mett|vuol)/, "quanto ci mette lo sdi a rispondere per"],
  [/\b(?:sbagli|corregg|modific)/, "come correggo"],
  [/\b(?:togli|toglier|cancell|elimin|annull)|\btorn\w+ indietro/, "come cancello"],
  [/\b(?:mand|invi|sped|spedisc)/, "come mando"],
  [/\b(?:pag|sald)/, "come registro il pagamento di"],
  [/\b(?:ricevut|quietanz)/, "dove metto la ricevuta di"],
  [/\bdove (?:l[aoie] |quell[aoie] )?(?:trov|ved|guard)|\britrov/, "dove trovo"],
];

/** "E per mandarla?", "se la sbaglio?" after the way to make an invoice: the way to do that. */
function nextWay(
  own: Reading,
  before: Reading,
  said: string,
  readAlone: (text: string) => Reading,
): Reading | undefined {
  const { guide, isWay, next: after } = before.topic ? topicOf(before.topic) : {};
  // "Ci va il bollo? E poi come la mando?" is still on the way that was told before.
  if (before.topic && isRule(before.topic) && before.before) return nextWay(own, before.before, said, readAlone);
  const isOfWay = before.asks === "how" && (guide !== undefined || isWay === true);
  if (isOfWay && after && onlyNext.test(said)) return readAlone(after);
  const [, verb = "", thing = subjectOf(before, "how")] = wayAsked(before) ?? [];
  const act = nextActs.find(([form]) => form.test(said));
  if (!isOfWay || !verb || !act || own.parties.length + own.documents.length > 0) return undefined;
  const isUndone = verb.startsWith("registr") && /correggo|cancello/.test(act[1]);
  const next = readAlone(`${act[1]} ${isUndone ? "la registrazione di " : ""}${thing}`);
  return next.topic && next.topic !== before.topic && topicOf(next.topic).guide ? next : undefined;
}

/** "Come registro un incasso?", also before "e se paga solo una parte?" */
function wayAsked({ plain, topic, before }: Reading): RegExpExecArray | undefined {
  const way = /^(?:come|dove) (?:(?:si|faccio a|posso|devo) )*(\w+)(?: (.+))?/.exec(plain);
  return way ?? (before && before.topic === topic ? wayAsked(before) : undefined);
}

/** "E poi?", "e dopo cosa faccio?" */
const onlyNext = /^(?:e |ma )?(?:poi|dopo)(?: (?:che|cosa) (?:faccio|devo fare|si fa))?$/;
