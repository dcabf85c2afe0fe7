// Who pays whom, and whether it is done: said by the grammar of a question more than by its words.

/** What a question on invoices and their money is about. */
export type Dealing =
  "sales" | "purchases" | "collected" | "paid" | "to-collect" | "to-pay" | "open-items" | "due" | "in-and-out";

const any = (...forms: string[]) => new RegExp(`\\b(?:${forms.join("|")})`);

/** "Devo pagare", "ho da saldare". */
const weMust = "(?:devo|dobbiamo|debbo|dovevo|dovevamo|ho da|abbiamo da|c e da|convien\\w+|meglio)(?: ancora| gia)?";
/** "Quanto vuole?", "quando gli do i soldi?" */
const weGive = "(?:quanto (?:vuole|vogliono)\\b(?! di (?:iva|tass))|(?:do|diamo) (?:i |dei |altri )?soldi)";
const weHave = "(?:ho|abbiamo)(?: gia| mai)?";

/** "Mi sono arrivati", but not the invoice. */
const moneyCame =
  "(?<!(?:fattur|bollett).*)(?:mi|ci) (?:e|sono) (?:gia |ancora )?(?:arrivat|entrat)\\w(?! da pag| (?:la |una |le |delle |qualche |altre )?(?:fattur|bollett|nuov))";

/** They owe and pay the user. */
const incoming = any(
  "client",
  "xcliente",
  "attiv[aeio]\\b",
  "emess",
  "emett",
  "(?:mi|ci) (?:dev|ha|hanno|pag|entra|entrere|danno|da\\b|arriva(?:no)?\\b(?!.*\\b(?:fattur|bollett)))",
  "(?:incass|intasc|riscuo|riscoss|vend|insolut|moros|sollecit|avanz|entra)",
  "fattur(?:at[oi]|o|iamo|ando)\\b",
  "credit[oi]\\b(?! iva| di iva)",
  "debitor[ei]\\b",
  "(?:client\\w+|gente|qualcuno) che non (?:mi |ci )?paga(?:no)?\\b",
  "quando (?:paga|pagano|salda|saldano)\\b",
  // Who should have paid owes the user.
  "dev(?:e|ono) (?:gia )?aver\\w* (?:gia )?(?:pagat|saldat|dat)",
  "(?:ricevere|(?:da|di) avere|prendere|prendo|prendiamo|pagarmi|pagarci|portat\\w+ a casa)\\b",
  "(?:ho |abbiamo |pagamenti |bonifici )ricevut\\w+(?= (?:un |il |dei |qualche )?(?:pagam|bonif|soldi)|$)",
  "ricevut\\w+ (?:pagam|bonif|soldi)",
  "(?:devo|dobbiamo) (?:chiamare|sentire|telefonare|contattare|rincorrere|chiedere (?:dei |i )?soldi)",
  "chi (?:chiamo|sento|sollecito)\\b",
  "(?:gli|le) chiedo\\b",
  "aspett\\w+ (?:ancora )?xsomma",
  "(?:qualcuno|chi|client\\w+) (?:che )?ritarda(?:no)?\\b",
  "(?<!\\ba )chi (?:e che )?(?:(?:e|sta) (?:quello )?(?:piu )?(?:in ritardo|indietro)|(?:fa il furbo e )?non paga|ha (?:ancora )?fattur|non ha|ha pag|ha sald|ha (?:il |un |dei |i )?debit|deve)",
  "(?:qualcuno|nessuno) (?:(?:mi |ci )?ha (?:gia )?(?:pag|sald)|e (?:ancora )?(?:in ritardo|indietro))",
  "(?:ho fatto|abbiamo fatto|fatte)\\b",
  "arrivat\\w+ (?:\\w+ )?(?:soldi|bonific|pagament)",
  "lavor[oi] (?:non|gia|ancora|da) ",
  "(?<!\\bdev\\w+ )in giro\\b",
  "(?:ancora|soldi(?: ho| abbiamo)?) fuori\\b",
  "(?:soldi|euro|quanto) (?:mi |sto |stiamo )?aspett(?:o|iamo|ando)\\b",
  "aspett\\w+ (?:ancora )?(?:\\w{3,5} )?(?:soldi|pagament|bonific)",
  moneyCame,
  "tirat\\w su\\b",
  "(?:soldi|pagamenti|bonifici) in arrivo",
  "(?:pagament[oi]|bonific[oi]|soldi) (?:che (?:ho|abbiamo) )?ricevut",
  "far(?:mi|ci) pagare",
  "(?:arrivarmi|arrivarci|entrarmi|entrarci|vedere arrivare)\\b",
  "arriva(?:no)? (?:\\w+ ){0,2}(?:bonific|soldi|pagament)",
);

/** The user owes and pays them. */
const outgoing = any(
  "fornitor",
  "xfornitore",
  "passiv",
  "bollett",
  "spes[ae]\\b",
  "(?:fattur\\w*|document\\w*) (?:\\w+ )?(?:ricevut|arrivat)",
  "(?<!(?:pagament|bonific|sold)\\w (?:che )?)ho ricevuto (?!(?:un |il |dei |qualche )?(?:pagam|bonif|soldi))",
  "fattur\\w* mi sono arriv",
  "arrivat\\w+ (?:qualche |delle |una |altre )?(?:fattur|nuov|bollett)",
  "fattur\\w* (?:nuov|di spesa)",
  "quant\\w (?!sold|euro)[a-z]{4,} (?:ho|abbiamo) pres",
  "(?:acquist|compr(?:o|at|iamo)|merce\\b|debit(?!or)|creditor|uscit|usc(?:ire|iranno)|esc(?:e|ono)\\b)",
  `${weMust} (?:pagare|saldare|dare|versare|tirare)`,
  "tirare fuori",
  weGive,
  "a (?:c[hu]i|quali? fornitor\\w) dev\\w+",
  "(?:a chi|a quale\\w*(?: \\w+)?|quanto|cosa|soldi|chi) (?:devo|dobbiamo)(?: ancora)?(?: dei| soldi| pagare| dare| a\\b| ai| all\\w*| di piu| in\\b|$)",
  "(?:devo|dobbiamo)(?: (?:ancora )?qualcosa|(?: ancora)?$)",
  `${weHave} (?:(?:pagat|versat|saldat|spes|sborsat|dat)[oaie]|tirato fuori)\\b`,
  // What a client of the firm has paid
  "xazienda (?:non )?(?:ha|hanno) (?:gia |mai )?(?:pagat|versat|saldat)",
  "(?:riman|rest|rimast)\\w+ (?:ancora )?da (?:dare|pagare|saldare|versare)\\b",
  "(?:pago|paghiamo|da pagare)\\b",
  "pagament\\w+ (?:fatt|effettuat|in scadenza|in arretrato|in ritardo)",
  "bonifici (?:(?:che )?(?:ho|abbiamo) )?fatt",
  "(?:in ritardo|indietro) (?:con|coi|a pag)",
  "(?:prossim\\w+|che|quali|ho) pagament",
  "(?:scappat|sfuggit)\\w+ (?:qualche|un|dei) pagament",
  "soldi (?:mi |ci )?serv",
  "(?:dimenticato di pagare|a posto con|in regola con|in pari|per pagare)",
);

/** "Com'e messo?", "e fermo da marzo" */
const howOneStands = "(?:e|sono|sta|stanno|stiamo|siamo) (?:\\w+ )?(?:mess|ferm)[oaie]\\b";

const done = "(?:pagat|saldat|incassat|versat)\\w";

/** Still to be paid. */
const open = any(
  "non\\b.*\\b(?:pagat|incassat|saldat|pag(?:an?o?|o|hiamo)\\b|sald(?:o|iamo)\\b|ha\\b|hanno\\b)",
  `non ${moneyCame}`,
  "(?:da|devo|dobbiamo|debbo|dovevo|dovevamo|deve|devono|convien\\w+|meglio)(?: \\w+){0,2} (?:pagar|saldar|incassar|riscuoter|ricever|prender|dar|aver|entrar|arrivar(?!e \\w+ (?:fattur|bollett))|uscir|versar|chiuder|sollecitar|mandar|chiamar|sentir|telefonar|contattar|rincorrer|chieder|tirar)(?:e|mi|ci|gli|l[aeio])\\b",
  "chi (?:chiamo|sento|sollecito)\\b",
  "(?:gli|le) chiedo\\b",
  "aspett\\w+ (?:ancora )?xsomma",
  "(?:qualcuno|chi|client\\w+) (?:che )?ritarda(?:no)?\\b",
  weGive,
  "(?:tirare fuori|(?:pago|paghiamo) qualcosa)\\b",
  "quando (?:\\w+ )?(?:pag(?:a|ano|o|hiamo)|sald(?:a|ano|o|iamo)|incass(?:o|iamo))\\b",
  "(?:apert|saltat|scopert|sospes|pendent|indietro|espost|esposizion|sforat|scappat|sfuggit|scad|debit|credit|insolut|moros|residu|arretrat|(?:in|di) ritardo|resta|rimane|manca|sollec|avanzo|in giro|aspett)",
  "(?:mi|ci) (?:dev|pagano|paga\\b|danno|arriva(?:no)?\\b(?!.*\\b(?:fattur|bollett)))",
  "(?:pagassero|entrerebb)",
  "(?:in sospeso|saldo (?:client|fornitor))",
  // "Rossi di quanto e sotto?"
  "(?<=\\bx(?:cliente|fornitore)\\b.*)(?:e|sta) sotto$",
  "senza (?:il |un |nessun |ancora )*(?:pagament|incass|sald|bonific)",
  "a c[hu]i dev\\w+",
  "client\\w+ che (?:mi |ci )?dev\\w+",
  "(?:a chi|quanto|cosa) (?:devo|dobbiamo)",
  "(?:dev[eo]|devono|dobbiamo) (?:ancora |piu |meno |di |xsomma )*(?:a|ai|all|dei|soldi|qualcosa|tanto|molto|di piu|xsomma)\\b",
  "quan[td]o dev(?:e|ono)\\b",
  "(?:devo|dobbiamo)(?: ancora)?$",
  "dev(?:e|ono) xcliente",
  "(?:pagament\\w+ .*da fare|per pagare)",
  "(?:in arrivo|prevision|previst|prevediamo|prevedo|prossim\\w+ (?:pag|inc)|che pagamenti ho|pagamenti d\\w+ prossim)",
  "dev(?:e|ono) (?:\\w+ )?(?:pagarmi|pagarci|darmi|darci)\\b",
  "(?:pago|incasso|prendo|paghiamo|incassiamo|prendiamo) (?:a|in|il|xtempo|entro|da qui)\\b",
  "xtempo .*\\b(?:pago|incasso|prendo|paghiamo|incassiamo|prendiamo)$",
  "(?:vuole|vogliono) (?:ancora )?(?:dei |altri |tanti )?soldi\\b",
  "(?:vuole|vogliono|avanza(?:no)?)\\b.*\\b(?:ancora|da (?:me|noi))\\b",
  "quando (?:prend(?:o|iamo)|arrivano)\\b",
  "soldi (?:mi |ci )?serv",
  "(?:entra(?:no)?|esc(?:e|ono)|uscire)\\b",
  "arriva(?:no)? (?:\\w+ ){0,2}(?:bonific|soldi|pagament)",
  "(?:ancora|sono) (?:pagare|fuori)|soldi (?:(?:ho|abbiamo) )?fuori",
  "dev(?:e|ono) (?:gia )?(?:aver|esser)\\w* (?:gia )?(?:pagat|saldat|dat)\\w",
  "gia passat[aei]",
  "(?:a posto|in regola|sono puntuale|siamo puntuali)\\b",
  "in pari\\b",
  howOneStands,
  "dimenticato di pagare",
  "pagament\\w+ (?:piu )?urgent",
  // "Mi hanno pagato tutti?" asks who hasn't; of somebody who is named, what he has paid tells more.
  `(?<!.*\\b(?:quant|qual|ch[ie]\\b|cosa|quando|x(?:cliente|fornitore)).*)${done} tutt[aeio]\\b(?!.*\\bx(?:cliente|fornitore))`,
  `(?<=^(?:e |ma )?(?:i|tutti i) (?:\\w+ )?(?:clienti|fornitori) .*)${done}$`,
  // "Beta ha pagato i fornitori?"
  `(?<!\\b(?:quant|qual|ch[ie]\\b|cosa|quando).*)${done} (?:tutti )?(?:i|gli) (?:\\w+ )?fornitori$`,
);

const settled = any(
  "(?<!\\bquant\\w (?!sold|euro)[a-z]{4,} )(?:ho|abbiamo) (?:gia )?pres[oi]\\b",
  "(?:incass|intasc|pagat|saldat|sborsat|riscoss|pagament|bonific|entrat|uscit|versato|soldi)",
  "(?<!\\blavoro )(?:mi|ci) ha\\w* (?:gia )?dato(?! (?:(?:piu |meno |tanto )?lavoro|da (?:lavorare|fare)))",
  moneyCame,
  "tirat\\w su\\b",
  `${weHave} (?:dato|tirato fuori)\\b`,
  "quanto (?:ho|abbiamo) visto",
  "portat\\w+ a casa",
);

const both = any(
  "partit\\w+ (?:(?:sono|ancora) )*(?:apert|da chiu)",
  "crediti .*\\bdebiti",
  "debiti .*\\bcrediti",
  "(?:avere|prendere|ricevere)\\b.*\\bdare\\b",
  "dare\\b.*\\b(?:avere|prendere|ricevere)\\b",
  "incass\\w*\\b.*\\bpaga",
  "pagament\\w+ e incass",
  "entr(?!o\\b)\\w+ .*\\b(?:esc|usc)",
  "clienti e fornitori",
  "residuo complessivo",
  "totale aperto",
  "chi deve (?:dare )?a chi",
  "(?:devo|dobbiamo)\\b.* o .*\\b(?:(?:mi|ci) dev(?:e|ono)|client|xcliente)",
  "(?:mi|ci) dev(?:e|ono)\\b.* o .*\\b(?:devo|dobbiamo)",
  "quanto (?:mi|ci) devono\\b.* e quanto (?:(?:gli|io) )*(?:devo|dobbiamo)(?: io)?$",
);

const came = "(?:incass(?:at[oaie]|o|iamo|i)|entrat[oaie]|entra|riscoss[oa])";
const went =
  "(?:pagat[oaie]|pag(?:o|hiamo|amenti)|spes[oaie]|spend(?:o|iamo)|uscit[oaie]|esc(?:e|ono)|versat[oi]|sborsat[oi])";
/** Money that has come and gone, or comes and goes as a rule. */
export const bothWays = new RegExp(`\\b${came}\\b.*\\b${went}\\b|\\b${went}\\b.*\\b${came}\\b`);
const isOver = /\b(?:incassat|entrat|riscoss|uscit)\w\b|\b(?:incassi|pagamenti)\b.*\bxtempo\b/;
const isHeldTogether = /\b(?:piu|meno|vs|contro|rispetto)\b|\bsuper/;
/** "Ce la faccio a pagare tutti?", "bastano i soldi per i fornitori?" */
export const isEnough =
  /\b(?:ce la (?:faccio|facciamo)|riesco|riusciamo|basta(?:no)?|(?:posso|possiamo)(?=.* con (?:quello|i soldi)\b)) .*\b(?:pagar\w*|coprir\w*|saldar\w*|fornitor\w*)\b/;
const sold = "(?:fattur(?:at[oi]|o|iamo)|vend(?:ut[oi]|o|iamo)|ricavi|guadagn(?:at[oi]|o|iamo))";
const spent = "(?:spes[oe]|spend(?:o|e|iamo)|cost[oi]|(?:comprat|acquistat)o)";
const soldAndSpent = new RegExp(`\\b${sold}\\b.*\\b${spent}\\b|\\b${spent}\\b.*\\b${sold}\\b`);

/** What comes in held against what goes out: the money itself, or costs and revenues. */
export function balanceOf(asked: string): "in-and-out" | "result" | undefined {
  const text = withoutPronouns(asked);
  const isCompared = isHeldTogether.test(text);
  if (isCompared && soldAndSpent.test(text)) return "result";
  // "Quanto ho incassato e quanto ho speso" are two questions.
  if (!bothWays.test(text) || /\be quanto\b.*\bspes/.test(text)) return undefined;
  const isExpected = /\b(?:previst|attes|da (?:incass|pag)|non|dev\w+|scad\w+|fattur\w*|sospes\w+|apert\w+)/.test(text);
  return !isExpected && (isOver.test(text) || isCompared) ? "in-and-out" : undefined;
}

const withSupplier = any("fornitor", "xfornitore", "passiv", "acquist");
const withTaxes = any("tass", "impost", "tribut", "f24", "fisco", "erario");
const withDocument = any(
  "fornitor",
  "xfornitore",
  "fattur",
  "bollett",
  "debit",
  "creditor",
  "a (?:chi|quale)",
  "chi devo",
  "passiv",
);
const withCustomer = any("client", "xcliente", "emess", "attiv", "mi\\b", "ci\\b", "incass", "entrat");

/** "Da Enel quanta roba ho preso?", "da chi l'ho preso?", but not "da Enel ho preso dei soldi" */
const tookGoods =
  /^(?!.*\b(?:soldi|euro|bonific|pagament|acconto|rimbors)).*\b(?:xfornitore|fornitor|roba|merc[ei]\b|material|(?:l[aeio]?|cosa) (?:ho|abbiamo) pres)/;

/** "Quanto gli devo" is "quanto devo", "me le ha pagate" "mi ha pagate". */
function withoutPronouns(text: string): string {
  return (
    (tookGoods.test(text) ? text.replace(/\b(ho|abbiamo|ha)( gia)? pres([oaie])\b/g, "$1$2 comprat$3") : text)
      .replace(/\b(?:gli|le|vi|ne|glie\w+) (?=(?:dev|dobb|debb)\w+|ho |abbiamo )/g, "")
      // Who buys from the user is sold to.
      .replace(/\b(?:mi|ci) (?:ha|hanno|compra|comprano)(?: gia)? (?:comprat|acquistat)\w*/g, "vendite ai clienti")
      .replace(/\bme (?:l[aoei]?|ne)\b/g, "mi")
      // "Quanto gli manca da darmi?"
      .replace(/\b(?:manca\w*|rest\w+) (?:ancora )?da (?:dar|pagar|saldar)[mc]i\b/g, "mi deve")
      .replace(/\b(dev(?:e|ono)(?: \w+){0,3}) a (?:me|noi)\b/g, "mi $1")
      // "Incassi di dicembre, chi ha pagato?"
      .replace(/(?<=\bincass.*)\b(chi (?:mi |ci )?ha|clienti (?:che )?hanno)( gia)? pagat\w/g, "$1$2 saldato")
      // Invoices go out and come in, and nobody has paid yet.
      .replace(/\b(fattur\w+|document\w+)((?: \w+){0,2}) uscit[ei]\b/g, "$1$2 emesse")
      .replace(/\b(fattur\w+|document\w+)((?: \w+){0,2}) entrat[ei]\b/g, "$1 ricevute")
      .replace(/\bce (?:l[aoei]?|ne) (?=ha|hann|dev|dann|pag)/g, "ci ")
  );
}

/** What of all that a plain text asks for. */
export function dealingOf(asked: string): Dealing {
  const text = withoutPronouns(asked);
  // "Quanto manca a 15.000 euro di fatturato?"
  const [, goal] = /\bmanca\w*\b.*\bxsomma\b.*\b(fatturat|vendit|incass)/.exec(text) ?? [];
  if (goal) return goal === "incass" ? "collected" : "sales";
  const [isIn, isOut] = [incoming.test(text), outgoing.test(text)];
  if (balanceOf(text) === "in-and-out") return "in-and-out";
  if (both.test(text) || /^fatture (ancora )?aperte$/.test(text)) return "open-items";
  if (/\b(?:bonific|pagament)\w+ da fare\b/.test(text) && !withSupplier.test(text)) return "due";
  if (withTaxes.test(text) && withSupplier.test(text) && !settled.test(text)) return "due";
  if (open.test(text)) {
    if (isOut && (!isIn || withSupplier.test(text))) {
      return withDocument.test(text) && !withTaxes.test(text) ? "to-pay" : "due";
    }
    if (isIn) return "to-collect";
    // "Fatture scadute", "la piu vecchia non pagata" may be anybody's.
    return /\bfattur|\bla piu \w+ .*pagata\b/.test(text) ? "open-items" : "due";
  }
  if (settled.test(text)) {
    // "Pagamenti" alone are those that one makes.
    const isPaid = isOut || (!isIn && /\bpagament/.test(text));
    return isPaid && !(isIn && withCustomer.test(text)) ? "paid" : "collected";
  }
  return isOut && !/\bxcliente|\bclient|\bemess|\battiv/.test(text) ? "purchases" : "sales";
}

/** Whether a text says by itself that something is open or done. */
export function saysDealing(asked: string): boolean {
  const text = withoutPronouns(asked);
  return open.test(text) || settled.test(text);
}

/** Whether it says who pays whom. */
export function saysSide(asked: string): boolean {
  const text = withoutPronouns(asked);
  return incoming.test(text) || outgoing.test(text);
}

const dealings = new Set<string>([
  "sales",
  "purchases",
  "collected",
  "paid",
  "to-collect",
  "to-pay",
  "open-items",
  "due",
  "in-and-out",
] satisfies Dealing[]);

/** Whether an entry of the catalogue is one of them. */
export function isDealing(topic: string): topic is Dealing {
  return dealings.has(topic);
}

/** What is asked for after another of them: "e i fornitori?", "quante ne ho incassate?" */
export function dealingAfter(before: Dealing, text: string): Dealing {
  const isSided = incoming.test(text) !== outgoing.test(text);
  const isStated = saysDealing(text);
  if (!isSided && (!isStated || (open.test(text) && isOpenDealing(before)))) return before;
  const after = dealingOf(`${isStated ? "" : stateOf(before)} ${isSided ? "" : sideOf(before)} ${text}`.trim());
  // "Quante ne restano da pagare?" after invoices is about these.
  return after === "due" && before !== "due" && !withTaxes.test(text) ? "to-pay" : after;
}

function isOpenDealing(dealing: Dealing): boolean {
  return ["to-collect", "to-pay", "open-items", "due"].includes(dealing);
}

function sideOf(dealing: Dealing): string {
  return ["purchases", "paid", "to-pay", "due"].includes(dealing) ? "fornitori" : "clienti";
}

function stateOf(dealing: Dealing): string {
  if (dealing === "sales" || dealing === "purchases") return "fatture";
  return dealing === "collected" || dealing === "paid" ? "saldato" : "da saldare";
}
