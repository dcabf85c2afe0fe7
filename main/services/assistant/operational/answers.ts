/*
 * Turns a question about everyday work into a text under fixed labels, drawn from the data in the
 * context. createOperationalAiAnswer is the way in: it collects the intents that the words
 * suggest, tries the records that the question names, then the builders of the everyday table, and
 * last a list of invoices or an answer that the figure can't be given. Builders return parts,
 * which said and formatAnswer word for the user's role. A builder that returns nothing passes the
 * question to the next intent, so the order of intents decides who answers.
 * enforceAiAnswerGuardrails accepts another wording of such a text only with its labels.
 */
import type { AiAction, AiOperationalRole, AreaModule, OperationalIntent } from "../../../../shared/contracts";
import type { AiContext } from "../context";
import { findGuide } from "../knowledge/guides";
import type { Question } from "../question";
import { hasModule } from "../roles";
import { fiscalTopics } from "../specialist/fiscal-topics";
import { deadlinesAnswer, journalAnswer, vatAnswer } from "./books";
import { balanceAnswer, marginsAnswer } from "./company";
import { dueAnswer } from "./due";
import { coreAnswer, securityAnswer } from "./installation";
import { normalize, operationalIntents } from "./intents";
import { invoicesToPostAnswer, sdiStatusAnswer, unsentInvoicesAnswer } from "./invoices";
import { namedInvoice, oneInvoiceAnswer, openInvoice } from "./one-invoice";
import { type OperationalAnswerParts, unavailableModule } from "./parts";
import { bankAnswer, f24ReceiptAnswer, f24ToPayAnswer, ravvedimentoAnswer } from "./payments";
import {
  accountAnswer,
  asksForPayments,
  invoiceListAnswer,
  partyAnswer,
  paymentsAnswer,
  type RecordsAnswer,
  rankingAnswer,
  registryAnswer,
  unknownAnswer,
} from "./records";
import { settlementGuidanceAnswer } from "./settlements";
import { closureAnswer, normativeRadarAnswer, studioQueueAnswer, studioReportAnswer, worksInStudio } from "./studio";
import { kanbanAnswer, missingDocumentsAnswer, requestsAnswer, todayAnswer } from "./work";

/**
 * What leaves here: the parts are already worded into one text, and the intent tells which subject
 * it was answered under.
 */
interface OperationalAnswer {
  intent: OperationalIntent;
  content: string;
  /** Where it leads first. */
  actions?: AiAction[];
}

/** Nothing when the data don't hold what exactly is asked. */
type Builder = (
  context: AiContext,
  intent: OperationalIntent,
  question: Question,
) => OperationalAnswerParts | undefined;

/**
 * One row of the table. With speaksOf, takesAll refuses a question that holds a word, account,
 * period or amount which the figures would ignore. Without it the row fits any wording and, unless
 * plain data are asked for, goes first as guidance, before any record is looked up.
 */
interface Everyday {
  answer: Builder;
  /** The words that its figures take into account. What only guides or sums up the work goes with any. */
  speaksOf?: RegExp;
  /** Whether its figures can be those of a certain time. */
  inTime?: true;
  /** Whether it knows what stands on an account. */
  ofAccounts?: true;
}

/**
 * These are beginnings of words: "pag" covers "pago", "pagare" and "pagamenti". One word of the
 * question outside the list is enough for takesAll to drop the intent, so each stem added here
 * widens what openItemsAnswer is allowed to answer.
 */
const owed = wordsOn(
  ...[
    "dev",
    "dobb",
    "pag",
    "sald",
    "incass",
    "riscuo",
    "riscoss",
    "ricev",
    "sold",
    "denar",
    "client",
    "fornitor",
    "fattur",
  ],
  ...["scad", "insolut", "moros", "credit", "debit", "apert", "partit", "document", "sospes", "residu", "manc", "rest"],
  ...[
    "riman",
    "import",
    "euro",
    "arretrat",
    "ritard",
    "situazion",
    "qualcos",
    "regist",
    "mett",
    "nota",
    "parzial",
    "prima",
  ],
  ...["avanz", "esc", "compar", "sparit", "vedo", "gia", "scaden", "prend", "arriv", "entra", "sollecit", "aspett"],
);
/**
 * Stems may be small patterns: "pers[oi]" lets "perso" and "persi" through, but not "persa".
 */
const earned = wordsOn(
  ...["fattur", "ricav", "cost", "spes", "spend", "guadagn", "margin", "util", "perd", "ebitda", "redditiv", "vend"],
  ...["entrat", "uscit", "sold", "denar", "azienda", "impresa", "attivita", "ditta", "societa", "cash", "flow", "nett"],
  ...[
    "lord",
    "import",
    "euro",
    "medi",
    "andament",
    "incassat",
    "azienda",
    "confront",
    "spiega",
    "analizz",
    "analisi",
    "pers[oi]",
    "rimett",
    "acquist",
    "imponibil",
    "rispett",
  ],
);
/**
 * Serves both the unsent invoices and the SDI status. Neither row has inTime, so a question about
 * one month is refused by takesAll even when its words all fit, and goes on to the answers after
 * the loop.
 */
const sent = wordsOn(
  ...["fattur", "document", "sdi", "invi", "mand", "sped", "trasm", "emess", "emett", "attiv", "ferm", "dev", "client"],
  ...[
    "stat",
    "esit",
    "ricevut",
    "scart",
    "consegn",
    "coda",
    "partit",
    "arrivat",
    "bozz",
    "elettronic",
    "pront",
    "fine",
  ],
);
const posted = wordsOn(
  ...[
    "fattur",
    "document",
    "registr",
    "contabil",
    "prima",
    "nota",
    "passiv",
    "attiv",
    "acquist",
    "vendit",
    "manc",
    "dev",
  ],
  ...["entrat", "moviment", "tutt", "client", "fornitor"],
);
/**
 * Shared by the F24 to pay, the F24 without receipt and the fiscal deadlines: a stem added here
 * widens all three at once. Of these only the one on receipts refuses a period.
 */
const taxes = wordsOn(
  ...[
    "f24",
    "pag",
    "vers",
    "tass",
    "impost",
    "tribut",
    "contribut",
    "ritenut",
    "scad",
    "prepar",
    "dev",
    "delegh",
    "apert",
  ],
  ...[
    "iva",
    "inps",
    "inail",
    "ires",
    "irpef",
    "irap",
    "pront",
    "manc",
    "import",
    "euro",
    "quietanz",
    "ricevut",
    "addebit",
  ],
  ...[
    "deadline",
    "fiscal",
    "adempiment",
    "lipe",
    "cu",
    "certificazion",
    "unica",
    "770",
    "reddit",
    "dichiarazion",
    "client",
  ],
  ...["fisco", "erario", "studio", "azienda", "calendario", "sold", "predispo", "corrent", "accont", "sald", "imu"],
);
/**
 * Belongs to the one row that also accepts an account. The same bankAnswer stands under
 * movimento_banca_riconciliazione without a word list, where it counts as guidance.
 */
const atBank = wordsOn(
  ...[
    "banc",
    "moviment",
    "riconcil",
    "estratt",
    "conto",
    "saldo",
    "cassa",
    "liquid",
    "disponib",
    "sold",
    "bonific",
    "abbin",
  ],
  ...["colleg", "match", "incass", "pagament", "mastrin", "contabil", "apert", "manc", "quadr", "torn"],
);

/**
 * Short stems reach far: "not" takes in "nota" and "note", and "cont" takes in "conto", "conti"
 * and "contabile".
 */
const inJournal = wordsOn(
  ...["prim", "not", "quadr", "squadr", "dare", "avere", "moviment", "registrazion", "scrittur", "bilanci", "sbilanci"],
  ...["differenz", "torn", "cont", "giornale", "errat", "sbagli"],
);

/**
 * Tied to the start of a word and open at its end: "dev" passes "devo" and "deve". The stems go in
 * as pattern source, so a character such as "." or "(" would act as syntax. The lists above call
 * this before it appears, which works for a function declaration but would fail for a const.
 */
function wordsOn(...stems: string[]): RegExp {
  return new RegExp(`^(${stems.join("|")})`);
}

/** Who answers which question. */
const everyday: Record<OperationalIntent, Everyday> = {
  dove_registro_incasso: { answer: settlementGuidanceAnswer },
  registra_incasso_fattura: { answer: settlementGuidanceAnswer },
  registra_pagamento_fornitore: { answer: settlementGuidanceAnswer },
  partite_aperte: { answer: openItemsAnswer, speaksOf: owed, inTime: true },
  fattura_non_visibile_incassi: { answer: settlementGuidanceAnswer },
  pagamento_parziale: { answer: settlementGuidanceAnswer },
  incasso_parziale: { answer: settlementGuidanceAnswer },
  prima_nota_incasso: { answer: settlementGuidanceAnswer },
  cosa_devo_fare_oggi: { answer: todayAnswer },
  fattura_non_inviata: { answer: onlyWith("SDI", uses("sdi"), unsentInvoicesAnswer), speaksOf: sent },
  stato_sdi: { answer: onlyWith("SDI", uses("sdi"), sdiStatusAnswer), speaksOf: sent },
  fattura_da_registrare: {
    answer: onlyWith("prima nota", uses("contabilita"), invoicesToPostAnswer),
    speaksOf: posted,
  },
  documento_mancante: { answer: missingDocumentsAnswer },
  f24_da_pagare: { answer: onlyWith("F24", uses("cash"), f24ToPayAnswer), speaksOf: taxes, inTime: true },
  f24_senza_quietanza: { answer: onlyWith("F24", uses("cash"), f24ReceiptAnswer), speaksOf: taxes },
  movimento_banca_riconciliazione: { answer: onlyWith("banca e riconciliazione", uses("cash"), bankAnswer) },
  movimento_banca_non_riconciliato: {
    answer: onlyWith("banca e riconciliazione", uses("cash"), bankAnswer),
    speaksOf: atBank,
    ofAccounts: true,
  },
  prima_nota_non_quadrata: {
    answer: onlyWith("prima nota", uses("contabilita"), journalAnswer),
    speaksOf: inJournal,
    inTime: true,
  },
  iva_da_controllare: { answer: onlyWith("IVA e scadenze", uses("iva"), vatAnswer), inTime: true },
  scadenza_fiscale: {
    answer: onlyWith("scadenze fiscali", uses("studio", "iva", "cash"), fallingDueAnswer),
    speaksOf: taxes,
    inTime: true,
  },
  ravvedimento_operoso: { answer: ravvedimentoAnswer },
  bilancio_gestionale: { answer: onlyWith("bilancio gestionale", uses("bilancio"), balanceAnswer) },
  margini_costi_ricavi: {
    answer: onlyWith("margini, costi e ricavi", uses("fatture", "controllo", "bilancio"), marginsAnswer),
    speaksOf: earned,
    inTime: true,
  },
  attivita_kanban: { answer: kanbanAnswer },
  richiesta_cliente: { answer: requestsAnswer },
  sicurezza_backup: { answer: securityAnswer },
  core_sync: {
    answer: onlyWith("Telvara Core", ({ operationalRole }) => operationalRole === "super_admin", coreAnswer),
  },
  coda_commercialista: { answer: onlyWith("coda Studio", worksInStudio, studioQueueAnswer) },
  report_studio: { answer: onlyWith("report Studio", worksInStudio, studioReportAnswer) },
  chiusura_contabile: { answer: closureAnswer },
  radar_normativo: { answer: normativeRadarAnswer },
};

/** What is open, or of a certain time what falls due or was paid then. */
function openItemsAnswer(...[context, intent, question]: Parameters<Builder>): ReturnType<Builder> {
  // This result is final for the intent: when paymentsAnswer has nothing, the question moves on to
  // the next intent, not to the lines below.
  if (question.period && asksForPayments(question)) return paymentsAnswer(question, context);
  return question.duePeriod ? dueAnswer(context, question) : settlementGuidanceAnswer(context, intent, question);
}

/** Who asks for the deadlines of some days means invoices as well, unless he names a tax. */
function fallingDueAnswer(...[context, intent, question]: Parameters<Builder>): ReturnType<Builder> {
  const { duePeriod, plain } = question;
  // There is no word boundary at the end, so these are stems too: "tass" finds "tasse" and
  // "fiscal" finds "fiscali".
  const ofTaxes = /\b(fiscal|iva|lipe|cu|certificazion|770|redditi|inps|inail|ritenut|f24|tribut|tass|impost)/i.test(
    plain,
  );
  // A single month, or some days, whose list of months is empty, goes to dueAnswer; two months or
  // more stay with the fiscal calendar. So the deadlines of March go to dueAnswer, but the IVA
  // deadlines of March to deadlinesAnswer.
  if (!duePeriod || ofTaxes || duePeriod.months.length > 1) return deadlinesAnswer(context, intent, question);
  return dueAnswer(context, question);
}

type Test = (context: AiContext) => boolean;

/** Whether the user may use one of these areas. */
function uses(...areas: AreaModule[]): Test {
  // One area is enough. For the fiscal deadlines a user with "cash" alone gets in, and
  // deadlinesAnswer then turns him to his F24 payments.
  return (context) => areas.some((area) => hasModule(context, area));
}

/** Answers whom the test lets in; the others read that this part of the application is closed to them. */
function onlyWith(title: string, isOpen: Test, answer: Builder): Builder {
  // The table is built once, when the module loads, but the test runs at each answer with the
  // context of that question, so access follows the current user and company.
  return (context, ...asked) => (isOpen(context) ? answer(context, ...asked) : unavailableModule(title, context));
}

/** Whether an everyday answer can take into account all that a question says. */
function takesAll({ speaksOf, inTime, ofAccounts }: Everyday, { words, period, accounts, amount }: Question): boolean {
  if (!speaksOf) return true;
  // No row declares that it can pick by amount, so an amount rules out all rows with a word list.
  // Periods and accounts pass only where the row says so; otherwise overall totals would be taken
  // for those of that time or account.
  if ((accounts.length > 0 && !ofAccounts) || amount !== undefined || (period && !inTime)) return false;
  // One foreign word fails the whole: against atBank "banca" and "movimenti" pass, but "fornitore"
  // beside them drops the intent. An empty list of words passes.
  return words.every((word) => speaksOf.test(word));
}

/**
 * The answer to an everyday question, from the data alone; nothing for any other question. Where figures are asked for
 * that no answer can give just so, it says so in their place.
 */
export function createOperationalAiAnswer(question: Question, context: AiContext): OperationalAnswer | undefined {
  // A guide holds back the answers on records and the fallbacks at the end. Intents that fit the
  // question still get their turn in between.
  const isGuided = question.asks !== "data" && findGuide(question) !== undefined;
  // A question that goes on from an earlier one is about the same.
  const [first = ""] = question.plain.split("\n");
  const isOfPractice = fiscalTopics.some(({ names }) => names.test(question.asked));
  // Whoever asks why wants more than figures.
  const bySubject = question.asks === "data" && !isOfPractice && !/\bperche\b/.test(question.asked);
  // With several lines, both the whole text and its first line are searched, the whole first. For
  // a single line the two are equal and the Set keeps one, which saves a second search.
  const texts = [...new Set([question.plain, first])];
  // The Set drops an intent found twice but keeps its first place. The place matters, because the
  // loop below returns the first answer it gets.
  const intents = [...new Set(texts.flatMap((text) => operationalIntents(text, bySubject)))].filter(
    (intent) => intent !== "scadenza_fiscale" || !asksForRule(question.plain),
  );
  // The first intent without a word list, unless plain data are asked for. It then stands alone:
  // records aren't searched and the other intents don't reach the loop.
  const guidance = intents.find((intent) => question.asks !== "data" && !everyday[intent].speaksOf);
  // Records go before the table, since whoever names an invoice or a customer would otherwise read
  // totals for everybody.
  const found = isGuided || guidance ? undefined : recordsAnswer(question, context);
  if (found) {
    // Nothing is carried out here. An order is told so straight after the label "Situazione:",
    // hence the small first letter, and the state of things follows.
    const ownHands = question.asks === "order" ? "non posso farlo io, ma ti dico come sta. " : "";
    const situation = `${ownHands}${found.parts.situation}`;
    return said({ ...found, parts: { ...found.parts, situation } }, context);
  }

  const fitting = guidance ? [guidance] : intents.filter((one) => takesAll(everyday[one], question));
  for (const intent of fitting) {
    // The invoice decides only the button, not the builder's text. Where none is named, actions
    // stays undefined.
    const invoice = namedInvoice(question, context);
    const parts = everyday[intent].answer(context, intent, question);
    // A builder may decline, as deadlinesAnswer does when the tax that is named has no open
    // deadline; the next fitting intent is then tried.
    if (parts) return said({ intent, parts, actions: invoice && [openInvoice(invoice)] }, context);
  }
  // This must come before the fallbacks: unknownAnswer could otherwise reply that there is no
  // figure to a question for which a guide exists.
  if (isGuided) return undefined;
  // intents[0] is undefined when the words suggested no intent, and unknownAnswer is called all
  // the same.
  const other = invoiceListAnswer(question, context) ?? unknownAnswer(question, intents[0], context);
  return other && said(other, context);
}

/** Answers on the invoices, the customers and the accounts that a question names. */
function recordsAnswer(question: Question, context: AiContext): RecordsAnswer | undefined {
  // The first that finds something wins and the later ones don't run. When an invoice is found,
  // the question is answered on it even if it names the customer as well.
  return (
    oneInvoiceAnswer(question, context) ??
    partyAnswer(question, context) ??
    accountAnswer(question, context) ??
    rankingAnswer(question, context) ??
    registryAnswer(question, context)
  );
}

function said({ intent, parts, actions }: RecordsAnswer, { operationalRole }: AiContext): OperationalAnswer {
  return { intent, content: formatAnswer(operationalRole, parts), actions };
}

/** Whether a question on deadlines asks what the law says, not what is due. */
function asksForRule(question: string): boolean {
  // Such a question loses only the scadenza_fiscale intent, so a list of dates doesn't stand in
  // for the rule; its other intents remain.
  return /\b(minimale|aliquota contributiva|circolare|normativa)\b/.test(normalize(question));
}

/**
 * Each text goes on with the sentence that formatAnswer begins, hence the small first letter. The
 * Record type makes a new role fail to compile until it has its line.
 */
const openings: Record<AiOperationalRole, string> = {
  cliente: "ti indico in modo semplice cosa risulta e cosa fare.",
  admin_azienda: "ti restituisco il quadro operativo della tua azienda.",
  contabile: "fornisco una lettura tecnica di registrazioni, quadrature e documenti.",
  commercialista: "ordino il lavoro dello Studio per priorita, scadenza e rischio.",
  super_admin: "fornisco lo stato infrastrutturale autorizzato al Super Admin.",
};

/**
 * The labels before the colons are looked for again by enforceAiAnswerGuardrails. Whoever changes
 * one here has to change it in labels too, or wordings that follow the new text are turned down.
 */
function formatAnswer(role: AiOperationalRole, parts: OperationalAnswerParts): string {
  return [
    `Sulla base dei dati disponibili nella sessione corrente, ${openings[role]}`,
    `Situazione: ${parts.situation}`,
    `Cosa manca: ${parts.missing}`,
    `La prossima azione consigliata e: ${parts.action}`,
    `Verifica professionale: ${parts.professional}`,
  ].join("\n");
}

/**
 * Kept in the form that is compared after normalize, and so without the capitals that formatAnswer
 * writes.
 */
const labels = ["situazione:", "cosa manca:", "la prossima azione consigliata e:", "verifica professionale:"];

/** A checked wording of an operational answer, when it keeps to the labels; else the answer itself. */
export function enforceAiAnswerGuardrails(candidate: string, answer: string): string {
  const text = normalize(candidate);
  // All four labels must be present; with three of them the answer itself comes back. The
  // normalized text serves only the test, so an accepted candidate keeps its own capitals and
  // accents.
  return labels.every((label) => text.includes(label)) ? candidate.trim() : answer;
}
