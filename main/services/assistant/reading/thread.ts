import type { Kind, Named, Query, QueryFilter, RowKind, RowState } from "../query";
import type { Asked } from "./asked";
import type { Composed } from "./compose";
import type { AskedPeriod } from "./periods";
import type { Signs } from "./rows";
import { type Known, type Sentence, unknownWords } from "./sentence";
import { isFirm, partiesWith, sideOfNamed } from "./signs";

// Whether a question goes on from the one before, and whom and what it then is about.

/** A question as it was read, whom it was about, and what its answer named. */
export interface Turn {
  asked: Asked;
  text: string;
  about?: QueryFilter;
  named?: Named;
  /** What the last answer with several of them has named: "e l'altra?" */
  listed?: QueryFilter;
  /** What was asked for in a row before it: "insieme quanto mi devono?" */
  series?: readonly Query[];
  /** The time of the question before: "e ad agosto?" - "è andata meglio?" */
  earlier?: AskedPeriod;
  /** The figures that a text was asked of. */
  figures?: Turn;
  /** What a reason was asked of: the next question goes on from that. */
  reasonOf?: Turn;
}

/** "È arrivato" is no "and". */
const connective =
  /^(?:e(?! (?:(?!debit|credit)\w+[aiu]t[oaie]|vero|piu) )|ed|di cui|ma|quindi|allora|invece|anche|o|poi|solo|se|stessa)\b/;
/** "In due quanto mi devono?" */
export const areBoth = /\b(?:tutt[ie] e (?:due|tre)|entramb[ie]|in due(?! (?:volt|rat|part)))\b/;
/** "Sulle vendite quanto?", "quella sugli acquisti": after VAT that is meant. */
export const ofVatOn = /^(?:e )?(?:quella |quanta (?:e )?)?(?:(?:su|de)(?:lle|gli)|di) (?:vendite|acquisti)\b/;
/** "Quanto era la fattura?" */
const ofItsInvoice =
  /^(?:(?:di |a )?quanto|(?:di )?quando|che|per) (?!ho |mi |gli |ha )(?:\w+ )*la fattura$|^la fattura (?:di )?quanto (?:e|era)$/;
/** Said of what was spoken of. */
const ofThat = [
  areBoth,
  // "Quella di luglio", "chi di questi?"
  /\bquell[aeio] (?:d\w*|al?|con|per)\b|\b(?:tra|fra|di) (?:loro|quest[ei]|quell[ei])\b/,
  // "Dove lo segno?", "posso usarlo?", "lo scarico?"
  /^(?:e )?(?:come|dove|(?:entro )?quando) (?:l[oaie]|gli|gliel\w) \w+|\b\w+[aei]r(?:l[oaie]|(?<!\bcar)ne)\b/,
  /\bl[oaie] (?:pag|mand|vers|registr|scaric|us|mett|compr|prend)h?(?:o|a|e|iamo|ano)\b/,
  // "L'ha pagata?", "la devo mandare?", "quante ne abbiamo pagate?"
  /\b(?:l|l[oaie]|ne|gliel\w) (?:ho|ha|abbiamo|hanno|avev\w+|dev[oe]|posso|si)\b/,
  // "È già stata pagata?", "pagata?", "ha pagato?", "entro quando va pagato?"
  /^(?:ma )?(?:(?:quando )?(?:e|era|sono|erano|ha|hanno|risulta) |tutt[ei] )?(?:gia )?(?:stat\w )?(?<!^e )(?!debit|credit|fattur)\w+[aiu]t[oaie](?: (?:in (?:ritardo|tempo)|tardi))?$|\bva \w+[aiu]t[oa]$/,
  // "Da quanto tempo?", "quando scade?", "era da pagare entro quando?", "quanto resta?", "quante sono?"
  /^(?:e )?da quant\w\b/,
  /^(?:e |ma )?(?:era da \w+ )?(?:entro |per )?quando(?: (?:l[ao] )?(?:scad\w+|si \w+|era|(?:(?:dev|dov|va|vann|andav)\w*|(?:era|e) da)(?: \w+)?))?$/,
  /^quanto (?:resta|manca|rimane)\b(?! da inc)|^quant\w+ (?:\w+ )?sono$|^(?:e )?(?:quant\w )?ne (?:manc|rest|rima)\w+/,
  // "Quanto spendo di luce?" - "da pagare ce n'è?"
  /\bce n(?: e|e sono)\b(?! altr)/,
  // "Quanta IVA ho a gennaio?" - "sulle vendite quanto?"
  ofVatOn,
  // "Di chi è?", "a chi era intestata?", "su quale fattura?", "quanta IVA c'è dentro?"
  ofItsInvoice,
  /\b(?:a|di) chi (?:e|era)\b|^(?:su|di|per) qual[ei](?: fattur\w)?$|\b(?:c e dentro|compresa)$/,
];

/** Signs that name no rows by themselves: "e i fornitori?", "il mese più fiacco?", "quante fatture sono?" */
const weak = new Set(
  [
    "- again ask per first of kind some compare average more fewer whether not if me them to-me customer supplier company party named",
    "in out open late in-time in-part billed pending done falls invoice document clients suppliers firm firm-clients money-word",
    "thing matter trade going company-kind compared dated or instalment except others term remedy so-far till weight",
    // "L'ha pagata?"
    "give get sell buy owe money moved owing credits debts duty arrive earn order",
  ].flatMap((line) => line.split(" ")),
);

export function hasAny(signs: Signs, ...names: string[]): boolean {
  return names.some((name) => signs.has(name));
}

/** "Quanto pago di affitto?" - "è pagato gennaio?", "ho pagato agosto?": a time is no subject. */
const ofThatTime =
  /^(?:e |ma )?(?:(?:e|l|ho|ha|abbiamo|hanno|gia|xtempo) )*\w+[aiu]t[oa](?: (?:(?:la fattura|l iva) di )?xtempo)?$/;

export function refersBack({ plain, saysIs, words }: Sentence): boolean {
  const text = words.join(" ");
  if (text.includes("xtempo") && ofThatTime.test(text)) return true;
  // "È pagata?", "è da pagare?", but not "e incassato?"
  const isOfIt = saysIs && /^e (?:gia |ancora |stat\w )*(?:\w+[aiu]t[oaie]|da \w+[aei]re)$/.test(plain);
  return isOfIt || ofThat.some((form) => form.test(plain));
}

/** "E quella di luglio?" */
export function begins({ plain }: Sentence): boolean {
  return connective.test(plain) || /\binvece$/.test(plain);
}

/** Whether it says by itself what it is about, and not only what is done with money. */
export function hasOwnTopic(signs: Signs): boolean {
  // "Quanto deve versare?" after a tax
  const isWeak = (sign: string) =>
    weak.has(sign.split("=")[0]!) || (sign === "tax" && signs.has("duty") && !signs.has("kind"));
  return [...signs].some((sign) => !isWeak(sign));
}

/** "Alfa ha pagato l'IVA?" - "Beta ha pagato?" */
export function isOfSameTax(signs: Signs, query: Query | undefined): boolean {
  // "L'anno scorso a ottobre quanto avevo pagato?" after VAT is asked of that, too.
  // "Sono in regola con l'INPS?" - "quanto devo?"
  const isMine = signs.has("out") && (signs.has("moved") || (signs.has("owing") && query?.only?.kind !== undefined));
  const isOfPayer = isMine || hasAny(signs, "company", "firm");
  const isOfClient = isOfPayer && !hasAny(signs, "get", "clients", "suppliers", "supplier", "invoice", "thing");
  const isOwed = isOfClient && hasAny(signs, "owe", "give");
  return isOwed && query?.rows[0] === "taxes" && !hasOwnTopic(signs);
}

/** What a superlative may have: "qual è il mese migliore?", but not "qual è il più in ritardo?" */
const ofOwnMatter = "tax clients suppliers per me to-me money going habit ask=why ask=number".split(" ");

/** "Che fattura è?", "quanto manca di quella fattura?", "e l'altra loro fattura?" */
export const ofThatInvoice = new RegExp(
  String.raw`\b(?:che|quale|quella|l altra|loro) (?:\w+ )?fattura\b|^(?:e )?(?:che|quali) fatture(?: sono)?$|${ofItsInvoice.source}`,
);

/** "Quanti clienti ho?", "e gennaio com'è andato?" are asked of all, whatever was said before. */
const ofItsOwn =
  /^quant[ie] (?:client|fornitor|aziend|ditt)\w+ (?:ho|abbiamo|segu\w+)(?: in tutto)?$|\bscad(?:e|ono) qualcosa\b|^(?:e )?(?:cosa|che) scad\w+ xtempo$|^(?:e )?(?:poi )?(?:\w{1,3} xtempo )?cosa (?:altro )?(?:scad\w+|c e|dev\w+ pagare)(?: \w{1,3} xtempo)?$|^(?:e |ma )?xtempo (?:com )?e andat[oa]\b|^(?:e )?com(?:e (?:sono|siamo)| e) andat[oai] (?:a )?xtempo$|^(?:xtempo )?(?:sto|stiamo) andando (?:meglio|peggio)\b/;

/** "Quanto devo alla cartiera?" - "quanto mi resta dopo?" is asked of the bank. */
export function isOfLeft(signs: Signs, { rows, state }: Partial<Query> = {}): boolean {
  const isOwing = state === "open" && rows?.every((one) => one === "purchases" || one === "taxes" || one === "money");
  return signs.has("left") && !hasAny(signs, "except", "costs", "result", "dated", "vat-credit") && isOwing === true;
}

/** What all have bought or paid of one company, and not on a single day. */
export function isOfEverybody({ rows, state, per, only = {}, time }: Partial<Query> = {}): boolean {
  const isOfDay = time?.periods.some(({ from, to }) => from === to) === true;
  const isOfSome = Object.keys(only).some((key) => key !== "company");
  const isOfTrade = rows?.every((one) => one === "result" || ofDocuments.has(one)) === true;
  return isOfTrade && !state && !per && !isOfSome && !isOfDay;
}

/** What makes a whole question of a few words. */
const ofWhole = "ask money whether per first send reminder company-kind".split(" ");

/** Too short to be asked alone, or begun as part of what was said. */
export function isPart(sentence: Sentence, signs: Signs, own: Composed | undefined, { asked }: Turn): boolean {
  const { plain, words } = sentence;
  const isAfterText = asked.is === "section";
  // "Quanto ho incassato ad aprile?" - "aprile è andato meglio di marzo?"
  const isHeld = signs.has("compared") && isOfEverybody(queryIn(asked));
  if (isOfLeft(signs, queryIn(asked))) return true;
  // "Quanta IVA devo a marzo?" - "e aprile com'è andato?" is asked of the VAT.
  const isOfAll = ofItsOwn.test(words.join(" ")) && !(queryIn(asked)?.only && sentence.past && signs.has("going"));
  if (isOfAll && !isHeld) return false;
  // "Il bollo entro quando lo pago?" has its own noun.
  const nouns = ["matter", "party", "document", "law", ...(isAfterText ? ["tax", "invoice"] : ["company"])];
  const isOfSuch = !isAfterText && /^(?:e |ma )?quell[aeio] d/.test(plain);
  const hasNoun = !isOfSuch && (hasAny(signs, ...nouns) || unknownWords(sentence).length > 0);
  if (refersBack(sentence) && !hasNoun) return true;
  if (isAfterText) {
    // "E se paga con la carta?", "e i costi?", but not "e quanto mi deve Rossi?"
    const isNamed = signs.has("party") && !begins(sentence);
    const isOwn = own?.left.length === 0 && (isNamed || hasAny(signs, "ask", "whether", "per")) && !signs.has("if");
    return (
      !isOwn &&
      (words.length <= 2 ||
        (signs.has("way") && !hasNoun && words.length <= 4) ||
        (begins(sentence) && !/^(?:ma|se)\b/.test(plain)))
    );
  }
  // "Qual è stato il suo mese migliore?" is asked of the time that was spoken of.
  const isBegun = begins(sentence) || (signs.has("first") && /\bsu[oa]\b/.test(plain));
  // "Quanto devo a Enel?" - "Hera quanto?", but not after "l'affitto l'ho pagato?"
  const { ask, only } = queryIn(asked) ?? {};
  const isOwnSum = hasAny(signs, "party") && hasAny(signs, "ask=amount") && !(ask === "amount" && only?.party);
  const isOfInvoice = signs.has("invoice") && !ofThatInvoice.test(plain);
  const hasRows = isOwnSum || isOfInvoice || hasOwnTopic(signs) || hasAny(signs, "company-kind", "money");
  // "Che tasse ho da pagare?" - "Rossi è in ritardo?" Nobody pays him taxes.
  const isOfTax = queryIn(asked)?.rows.every((one) => !ofDocuments.has(one) && one !== "parties") === true;
  if (isOfTax && hasAny(signs, "customer", "supplier") && !signs.has("tax")) return false;
  // "Quanta IVA arretrata ho?" - "quanto mi costa se pago tutto oggi?"
  if (isOfTax && hasAny(signs, "paying", "late-cost") && !hasNoun) return true;
  // "Da che mese ha smesso di pagare?"
  if (own && isOfSameTax(signs, queryIn(asked))) return words.length <= 9;
  // "L'avvocato è pagato?" - "la ritenuta?" Without a verb nothing is asked of its own.
  const isFragment = words.length <= 3 && !hasAny(signs, ...ofWhole);
  if (own && hasRows) return (isBegun || isFragment) && words.length <= 9;
  // "È più o meno di marzo?", "qual è il più in ritardo?", "chi è il più in ritardo?" after papers that are missing
  const isOwn =
    isOfTax && queryIn(asked)?.rows[0] !== "result" ? hasAny(signs, "tax", "money") : hasAny(signs, ...ofOwnMatter);
  const isBare = !hasNoun && (signs.has("compared") || (hasAny(signs, "late", "first") && !isOwn));
  return isBegun || words.length <= 5 || (isBare && words.length <= 9);
}

/** "Gli", "lui": somebody who was named before. */
const ofHim =
  /\b(?:su[oa]|suoi|sue|(?:\w+r)?gli(?:el\w?)?(?! \w+i\b)|le (?:ho \w+o|dev\w+|verr\w+)|lui|lei|(?<!\b(?:di|tra|fra) )loro|fatto insieme|ci (?:ho|abbiamo) \w*lavorato|lo pag\w+)\b/;
/** "Quanto mi ha pagato?", "quando arriva il bonifico?" */
const ofThird =
  /(?<!\bsi )\b(?:ha|hanno|avev\w+|(?:deve|dov(?:eva|evano|ra|ranno|rebbe|rebbero))(?! (?:uscire|entrare))|devono(?! (?:uscire|entrare|arrivare))|puo|sta(?! andando)|(?:pag|vers|compr)(?:a|ano|ava|avano)|spende|mett(?:e|ono)|la prima|arriva(?:no)?$|e in ritardo|e (?:\w+ )?cliente)\b|\b(?:il (?:bonifico|saldo)|i soldi|quell\w (?:fattura|bolletta|parcella))\b/;
/** "Chi ha comprato?" and "quali clienti pagano?" are asked of somebody, "da chi compra?" of whoever was spoken of. */
const ofAnybody =
  /\b(?:(?<!\b(?:da|a|di|con|per|verso) )chi|tutti|qualcuno|mi[aeo]i?|nostr[aeio]|(?:qual\w*|quant[ei]) (?:e il )?(?:ha|client|fornitor|aziend|ditt)\w*)\b/;
/** Of an accountant: "clienti forfettari", but not "ha clienti che non pagano?" */
const ofMyself =
  /^(?!.*\b(?:ha|deve|aspetta|incassa)\b).*\bclienti\b|\b(?:ho|(?<!\ba quanto )\w+iamo|mando|faccio|devo|sto|mi|elenco)\b/;
/** "Cosa scade lunedì?", "quando si versano?": the verb has its subject. */
const ofThing = /\b(?:scad(?!ut)\w+|si \w+[aeo](?:no)?|c e|sono|detraggo)\b/;

/** What all clients of a firm have. */
const ofClients =
  "tax paper register duty deadline kind company-kind result going work credits debts sell draft refused send".split(
    " ",
  );
/** What is asked of a client, and not of his customer. */
const ofItself =
  "clients suppliers result costs sell get credits debts per going tax paper register send refused draft matter thing".split(
    " ",
  );

/** "Quanto gli costa?", "ha pagato?": asked of somebody who was named before. */
export function isOfHim({ plain }: Sentence): boolean {
  return ofHim.test(plain) || ofThird.test(plain);
}

/** Whom a question is about that names nobody: whoever was spoken of, where it has no subject of its own. */
export function whomSpokenOf(sentence: Sentence, signs: Signs, before: Turn, known: Known): QueryFilter {
  const { plain, companies, parties, documents } = sentence;
  const isOfFirm = isFirm(known);
  // "È un cliente puntuale?"
  const isOfKind =
    hasAny(signs, "clients", "suppliers") && !/\b(?:un|questo|quel|e|nostro) (?:cliente|fornitore)\b/.test(plain);
  const isOfOthers = hasAny(signs, "adviser", "except", "others") || (!isOfFirm && isOfKind);
  if (isOfOthers || companies.length + parties.length > 0) return {};
  const isHis = ofHim.test(plain);
  // "Quanto ha fatturato Alfa?" - "chi è il cliente più grosso?" Customers and suppliers are his, taxes and papers all have.
  const { rows = [], only } = queryIn(before.asked) ?? {};
  const isOfTrade = only?.company?.length === 1 && rows.every((one) => one === "result" || ofDocuments.has(one));
  const isOfClient =
    isOfTrade &&
    hasAny(signs, "clients", "suppliers", "costs", "per") &&
    !hasAny(signs, ...ofClients) &&
    !/\b(?:mi[aeo]i?|nostr\w|tutt[ie]|segu\w+)\b/.test(plain);
  // "Quanto mi hanno trattenuto l'anno scorso?", "quanto ci devono in tutto?", but "quanto ci devono?"
  const isOfMany = !isOfClient && (ofAnybody.test(plain) || (isOfFirm && ofMyself.test(plain)));
  // "Dammi il numero che lo chiamo", but not "qual è la mia PEC?"
  const isOfContact = signs.has("field") && !signs.has("of-row") && !/\b(?:mi[ao]|nostr[ao])\b/.test(plain);
  // "È puntuale?", but not "il peggior pagatore?"
  const isOfHabit = hasAny(signs, "in-time", "habit", "weight") && !signs.has("first") && !ofMyself.test(plain);
  // "Chi è indietro con l'IVA?" - "e con l'INPS?" is asked of all.
  if (isOfFirm && queryIn(before.asked)?.per === "company" && begins(sentence) && !isHis && !ofThird.test(plain))
    return {};
  const isLacking =
    isOfClient ||
    // "Non trovo la fattura di Rossi" - "è stata pagata?"
    (before.asked.is !== "query" && hasAny(signs, "moved", "late") && refersBack(sentence)) ||
    isOfContact ||
    isOfHabit ||
    ofThird.test(plain) ||
    (isOfFirm && !ofThing.test(plain));
  if (!isHis && !isOfContact && (isOfMany || !isLacking)) return {};
  const key = isOfFirm ? "company" : "party";
  const named = before.named?.[key];
  // "Chi è in ritardo?" - "mi dai le mail?"
  const spoken = before.about?.[key] ?? (named?.length === 1 || isOfContact ? (named ?? []) : []);
  // "Quanto devo a Enel?" - "quanti soldi mi devono?" No supplier does, and an invoice has its own customer.
  const side = isOfFirm ? undefined : sideOfNamed({ parties: [partiesWith(spoken, known)] }, known);
  const isOfOther =
    documents.length > 0 ||
    (side && signs.has("open") && hasAny(signs, "in", "out") && !signs.has(side)) ||
    (side === "in" && signs.has("enough"));
  if (!isHis && !isOfContact && isOfOther) return {};
  // "Quanto deve Rossi ad Alfa?" - "paga puntuale?" is asked of Rossi.
  // "Chi è il suo fornitore più grosso?" - "quanto gli deve?"
  const isToHim = /\b(?:gli|le) (?:dev\w+|ha|hanno)\b/.test(plain);
  const isOfCustomer = isOfFirm && (isToHim || !hasAny(signs, ...ofItself));
  const customers = partiesWith((isOfCustomer && before.about?.party) || [], known);
  const party = (isToHim || sideOfNamed({ parties: [customers] }, known) === "in") && before.about?.party;
  return spoken.length > 0 ? { ...(party && { party }), [key]: spoken } : {};
}

const ofOtherMatter = "invoice kind matter trade thing party document clients suppliers".split(" ");

/** Whether a text is asked of the figures before: "che codice ci metto?", but not "come faccio una nota di credito?" */
export function isAskedOf({ asked }: Turn, signs: Signs): boolean {
  const isOfTax = queryIn(asked)?.rows[0] === "taxes";
  return !hasAny(signs, ...ofOtherMatter) && (isOfTax || !signs.has("tax"));
}

const ofSending = new Set<Query["state"]>(["sent", "unsent", "refused", "draft"]);

/** "Ho fatture da mandare?" - "quanto tempo ho?" */
export function isToBeSent({ asked, named }: Turn): boolean {
  return ofSending.has(queryIn(asked)?.state) && /^(?:unsent|refused|draft)$/.test(named?.state?.[0] ?? "");
}

/** "Quanta IVA devo versare?" - "con che codice?" - "entro quando?" When an invoice is to be sent is told by the law. */
export function isOfFigures({ past }: Sentence, signs: Signs, before: Turn): boolean {
  const isOfData =
    past !== undefined || hasAny(signs, "ask", "first", "money", "late", "in-time", "party", "others", "field");
  const isOfRule = signs.has("term") && isToBeSent(before);
  return isOfData && !hasAny(signs, "way", "if", "law") && !isOfRule;
}

export const ofDocuments = new Set<RowKind>(["sales", "purchases", "collections", "payments"]);

const ofOthers =
  "to-me party company thing matter invoice tax clients suppliers per first habit average except others in-time".split(
    " ",
  );

/** The one invoice that was spoken of. */
export function documentSpokenOf({ asked, named }: Turn): string[] | undefined {
  const { only, ask, first } = queryIn(asked) ?? {};
  const isTold = named?.document?.length === 1 && (ask !== "amount" || first !== undefined);
  return only?.document ?? (isTold ? named.document : undefined);
}

/** "Quanto aveva dato?", "da quanti giorni è scaduta?": after one invoice nothing else is meant. */
export function ofThatDocument(query: Query, { plain, past }: Sentence, signs: Signs, before: Turn): Query {
  const document = documentSpokenOf(before);
  const isOfIt =
    (/\b(?:la|quella) fattura$|\b(?:su|di|per) quella$|\bgliel \w+ \w+ta$/.test(plain) && !signs.has("party")) ||
    (hasAny(signs, "moved", "late", "outcome") &&
      !hasAny(signs, ...ofOthers) &&
      !ofMyself.test(plain.replace("siamo", "")));
  const rows = query.rows.filter((one) => ofDocuments.has(one));
  const isOfUsual =
    query.value === "days" ||
    /\b(?:qualcuno|nessuno|mai|sempre)\b/.test(plain) ||
    query.first?.after !== undefined ||
    /\bquell[ei]\b/.test(plain);
  // "Quanto mi trattengono su quella?" stands on it, paid or not.
  const isWithheld = query.value === "withheld" && !signs.has("party") && !/\bhanno\b/.test(plain);
  if (document && isWithheld && !past && !query.only?.document)
    return { ...query, rows: ["sales"], time: undefined, only: { ...query.only, document } };
  if (!document || !isOfIt || isOfUsual || past || rows.length === 0 || query.only?.document) return query;
  return { ...query, rows, only: { ...query.only, document } };
}
const ordinals = ["prim", "second", "terz", "quart", "quint"];
const nextOne =
  /^(?:e |ma )?(?:subito |quell[aeio] |chi (?:c e |viene |arriva )?)?(?:dopo|poi|successiv\w|seguente)(?: di (?:lui|lei|loro|quest\w|quell\w))?(?: chi (?:c e|viene))?$|\b(?:quell[ao] (?:di )?prima|precedente|penultim[ao]|volta prima)\b/;

/** "E il terzo?", "e dopo?", "e l'altra?": its place among those that were told. */
export function placeIn({ plain, words }: Sentence): number | "next" | "other" | undefined {
  // "Il quarto trimestre" is a time.
  const [, ordinal] = /\b(?:il|la|l|al|del|dal|dell) (prim|second|terz|quart|quint)[oa]\b/.exec(words.join(" ")) ?? [];
  if (ordinal) return ordinals.indexOf(ordinal);
  return nextOne.test(plain)
    ? "next"
    : /\b(?:l altr[oa]|(?:gli|le) altr[ie])\b|^(?:e )?chi altr[oi]$/.test(plain)
      ? "other"
      : undefined;
}

/** What a text on it is asked for with. */
const wordsFor: Partial<Record<Kind | RowKind | RowState | NonNullable<Query["value"]>, string>> = {
  ...{ credit: "credito iva", withheld: "ritenuta trattenuta dal cliente" },
  ...{ iva: "iva", ritenute: "ritenuta", creditNote: "nota di credito", inps: "inps", taxes: "tassa" },
  ...{ lipe: "lipe", iva_annuale: "dichiarazione iva", cu: "certificazione unica" },
  ...{ sales: "fattura", purchases: "fattura del fornitore", reminders: "sollecito di pagamento" },
  ...{ collections: "incasso", payments: "pagamento a un fornitore", work: "chiusura del mese" },
  ...{ requests: "documento chiesto dallo studio", unsent: "da inviare allo sdi", paid: "pagata" },
  ...{ refused: "scartata", draft: "bozza", late: "in ritardo", open: "da pagare" },
};

/** What was spoken of, in the words of the texts: "come la mando?" is asked of an invoice. */
export function spokenIn({ asked, text, named = {} }: Turn): string {
  const query = queryIn(asked);
  if (!query) return text;
  const { rows, only, value, against } = query;
  if (against && "limit" in against) return "limite del forfettario";
  // "È arrivata?" - "no, scartata" - "come la sistemo?" is asked of what was told.
  const isTold = query.state !== undefined || named.document?.length === 1 || rows[0] === "taxes";
  const state = (isTold && (named.state?.[0] as RowState | undefined)) || query.state;
  const told = [...(value ? [value] : []), ...(only?.kind ?? []), rows[0]!];
  const [thing] = [...(only?.matter ?? []), ...told.flatMap((one) => wordsFor[one] ?? [])];
  const isUnpaid = (state === "open" || state === "late") && rows[0] === "sales";
  const isOwed = state === "open" && rows[0] === "taxes";
  const standing = isUnpaid ? "non pagata" : isOwed ? "da versare con l'F24" : wordsFor[state!];
  return [thing, standing].filter(Boolean).join(" ") || text;
}

/** What was only understood in part is what the next question goes on from, too. */
export function queryIn(asked: Asked): Query | undefined {
  return asked.is === "query" ? asked.query : asked.is === "unsure" ? asked.understood : undefined;
}
