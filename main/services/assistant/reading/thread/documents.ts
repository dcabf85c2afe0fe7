import { todayUtc } from "../../../../../shared/dates";
import { topicOf } from "../../catalogue/catalogue";
import type { Reading } from "../reading";
import { connective } from "../references";
import { onlyTax } from "../taxes";
import {
  askedAgain,
  awaited,
  isRule,
  joinedText,
  namesSomething,
  ofSuch,
  sendsIt,
  subjectOf,
  textUpTo,
  toBeSent,
} from "./matter";
import type { Turn } from "./turn";

// What is asked of invoices and other documents that were spoken of: whether they went out, what is left to be done.

/** "Se ne pago una sola oggi quale?" is no question on what falls due today. */
export function mostUrgent({ own, last, goOn }: Turn): Reading | undefined {
  if (own.pick !== "urgent" || own.time?.period.to !== todayUtc()) return undefined;
  return goOn({ ...own, time: undefined, dueTime: undefined }, last);
}

/** "E quelli oltre 90?" after those that are late by sixty days */
export function laterThanThose({ own, last, said, goOn }: Turn): Reading | undefined {
  if (!last.overdue || last.amount || !own.amount || /\beuro\b/.test(said)) return undefined;
  return goOn({ ...own, amount: undefined, overdue: { days: own.amount.from } }, last);
}

/** "E ricevute?" after the invoices that were issued */
export function receivedOnes({ last, said, readAlone, goOn }: Turn): Reading | undefined {
  if (last.topic !== "sales" || !/^(?:e |ma )?(?:quelle )?ricevute$/.test(said)) return undefined;
  return goOn(readAlone("e fatture dei fornitori"), last);
}

/** "Cambio numero?" of the refused one, "e se non lo manda?" of a document that is awaited */
export function onThatDocument({ own, last, said, goOn }: Turn): Reading | undefined {
  const isOfThat =
    (last.topic === "rejected" && own.topic === "next-number" && !/\bprossim/.test(said)) ||
    (awaited.has(last.topic ?? "") && own.topic === "unsent" && !/\bfattur/.test(said)) ||
    // "Allora la rimando, cosa scrivo di diverso?"
    (last.shown !== undefined && isRule(own.topic ?? "rejected") && sendsIt.test(said) && own.topic !== "sending-term");
  return isOfThat ? goOn({ ...own, topic: undefined, guesses: [] }, last) : undefined;
}

/** "E se capita?" after whether there are refused ones */
export function wayIfItHappens({ own, last, said }: Turn): Reading | undefined {
  if (!last.topic || !topicOf(last.topic).guide || !ifItHappens.test(said)) return undefined;
  return { ...askedAgain(own, last), asks: "how" };
}

/** "Quante mancano?" after what is to be posted or sent */
export function leftToBeDone({ own, last, said }: Turn): Reading | undefined {
  if (!(last.topic === "to-post" || toBeSent.has(last.topic ?? "")) || !whatIsLeft.test(said)) return undefined;
  return { ...askedAgain(own, last), asks: "data" };
}

/** "E tra quelle emesse?" after those that are to be posted, "e gli acquisti?" after the sales rate by rate */
export function ofOneSide({ own, last, said }: Turn): Reading | undefined {
  const toldBySide = ofEachSide[last.topic ?? ""];
  if (!toldBySide || !onlySide.test(said)) return undefined;
  return {
    ...askedAgain(own, last),
    plain: `${toldBySide} ${own.plain.replace(connective, "")}`,
  };
}

/** "E se non la mando?", "entro quando?" after what is to be sent */
export function sendingLate({ own, last, said, readAlone }: Turn): Reading | undefined {
  const isOnInvoice = last.shown !== undefined && /\bse non l\w* (?:ri)?(?:mand|invi|sped|emett)/.test(said);
  if (!toBeSent.has(last.topic ?? "") && last.documents.length === 0 && !isOnInvoice) return undefined;
  // "E se non la mando?"
  if (own.time && (isLeftUndone.test(said) || /\bse\b.*\bsucced/.test(said))) {
    const plain = "fatture da inviare allo sdi";
    return { ...askedAgain(own, last), topic: "unsent", plain, asks: "data" };
  }
  if (!namesSomething(own) && isLeftUndone.test(said)) {
    return {
      ...readAlone("cosa rischio se mando la fattura in ritardo"),
      text: own.text,
      goesOnFrom: textUpTo(last),
    };
  }
  // "Entro quando vanno emesse?" after the drafts
  if (!namesSomething(own) && !own.time && last.documents.length === 0 && byWhenSent.test(said)) {
    const plain = joinedText(last.plain, own.plain);
    const clients = last.clients === "which" ? undefined : last.clients;
    return { ...askedAgain(own, last), plain, clients, asks: "data", pick: undefined };
  }
  return undefined;
}

/** "Che codice ci metto?" in an invoice is no tax's. */
export function codeInInvoice({ own, last, readAlone }: Turn): Reading | undefined {
  if (own.topic !== "tax-code" || !isOfInvoices(last.topic) || onlyTax.test(own.plain)) return undefined;
  const code = readAlone(`codice destinatario ${subjectOf(last, own.asks)}`);
  return { ...code, text: own.text, goesOnFrom: textUpTo(last) };
}

/** "Ne ho di vecchie?" after by when an invoice is sent */
export function unsentOnes({ own, said, before }: Turn): Reading | undefined {
  return before.topic === "sending-term" && ofSuch.test(said)
    ? { ...own, topic: "unsent", isDoubtful: false }
    : undefined;
}

const isLeftUndone =
  /\bse (?:poi )?non (?:la|le|l|lo) (?:ho )?(?:ri)?(?:mand|invi|sped|trasm|emett|facc|corregg)|\bse (?:\w+ )*(?:in ritardo$|tardi$|dopo$|aspett|ritard|lasci)|\b(?:rischi|mult[ae]|sanzion)/;

const byWhenSent =
  /^(?:e |ma )?entro (?:quando|(?:che|quale) \w+)$|\b(?:quando|giorn[oi]|tempo)\b.*\b(?:ri)?(?:mand|invi|sped|trasm|emess|emett)\w+$|\b(?:scadono|termine)\b/;

const ofEachSide: Record<string, string> = { "to-post": "fatture da registrare", "vat-rates": "per aliquota" };

const onlySide =
  /^(?:(?:e|ma|invece|solo|tra|di|dei|da|per|quell[aei]|le|gli|sugli|sulle) )*(?:attive|passive|emesse|ricevute|vendit[ae]|acquist[oi]|client[ie]|fornitor[ie])$/;

/** "Quante mancano?" */
const whatIsLeft =
  /^(?:e |ma )?(?:quant[ei]|qual[ei]|(?:che )?cosa)(?: (?:ne|mi|ci))* (?:manca|mancano|resta|restano)$/;

const ifItHappens = /\bse (?:mi |ci )?(?:succede|capita)$|^(?:e |ma )?come(?: (?:faccio|si fa))?$/;

export function isOfInvoices(topic = ""): boolean {
  return toBeSent.has(topic) || topic === "notes" || /^(?:fatture|sdi)\//.test(topic);
}
