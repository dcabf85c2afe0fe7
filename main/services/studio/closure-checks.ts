/*
 * Checks whether one company's month is ready to be closed and words the result as a checklist,
 * one task for each area. Every check takes the same Closing and returns an Outcome: status,
 * priority, an Italian sentence and at times a link to a record. closureTasks runs the whole table
 * to make a new checklist, while currentClosureTasks runs it again over stored tasks so that open
 * ones follow the data. The team check stands apart because it needs the whole snapshot, where the
 * others make do with a few collections.
 */
import { canPostInvoiceAccounting } from "../../../shared/amounts";
import { lacks, seat } from "../../../shared/company-rules";
import type { ClosureArea, Company, Snapshot, StudioClosureTask, VatPeriod } from "../../../shared/contracts";
import { formatEuro } from "../../../shared/format";
import { hasOpenExchange } from "../../../shared/invoices";
import { roundMoney } from "../../../shared/money";
import { standing } from "../../../shared/reversal";
import { isDocumentSettled, nextSteps } from "../../../shared/studio";
import { counted } from "../../../shared/text";
import { isFlatRatePeriod, isOfVatPeriod, vatDueDate } from "../../../shared/vat";
import { recordsOfCompany } from "../../storage/remember";
import { accountCodes } from "../common/accounts";
import { onlyCompany } from "../common/company-scope";
import { companyFigures } from "../common/figures";
import { invoicesAtWork } from "../common/judged-documents";
import { namesOfMissing } from "../registries/missing-data";
import { partsOfVat, vatPeriodOf } from "../taxes/periods";
import { entriesForVatPeriod } from "../vat/registers";
import { companyAging } from "./aging";
import { deadlineCollections, openDeadlines } from "./deadlines";
import { companyReconciliation } from "./reconciliation";
import { computeStudioTeamWorkload } from "./workload";

// What must be in order before a month is closed.

const checkedCollections = [...deadlineCollections, "studioDocumentRequests", "studioClosureTasks"] as const;

/**
 * Ties the checks to the collections listed above: one that reads another collection does not
 * compile until that is added to the list.
 */
type Sources = Pick<Snapshot, (typeof checkedCollections)[number]>;

/** One company's month, and the moment at which it is looked at. */
interface Closing<Data = Sources> {
  /**
   * The default suits all checks but the team's. A closing with the whole snapshot can be passed
   * to any of them, since it holds these collections too.
   */
  data: Data;
  company: Company;
  /**
   * Year and month, written as record dates begin, because ofPeriod matches it as a prefix.
   */
  period: string;
  /**
   * An ISO timestamp, taken once so that all checks of a run share one moment. Its first ten
   * characters serve as today's date.
   */
  now: string;
}

/**
 * The part of a task that a check decides. Identity, area, title and due date are not its to set.
 */
type Outcome = Pick<StudioClosureTask, "status" | "priority" | "detail" | "linkedEntityType" | "linkedEntityId">;

type Check<Data> = [title: string, check: (closing: Closing<Data>) => Outcome];

/**
 * The report is taken out of the rest so that it can be put back after the team check. The check
 * functions are declared further down, which works because function declarations are hoisted.
 */
const {
  report,
  ...others
}: Record<Exclude<ClosureArea, "team">, Check<Sources>> = {
  setup: ["Setup fiscale e contabile", checkSetup],
  documenti: ["Documenti del periodo", checkDocuments],
  fatture: ["Ciclo fatture e SDI", checkExchange],
  prima_nota: ["Registrazioni prima nota", checkPostings],
  iva: ["Registri e liquidazione IVA", checkVat],
  f24: ["F24 e pagamenti fiscali", checkF24],
  bilancio: ["Margini e conto economico", checkMargins],
  banca: ["Riconciliazione banca", checkBank],
  crediti_debiti: ["Crediti/debiti e scaduto", checkOverdue],
  fiscale: ["Scadenziario fiscale esteso", checkDeadlines],
  report: ["Report cliente e decisioni professionali", checkReport],
};

/**
 * The order of the keys is the order of the checklist: closureTasks walks them with Object.keys.
 * Typed over every area, so a new area needs a check before this compiles.
 */
const checks: Record<ClosureArea, Check<Snapshot>> = {
  ...others,
  team: ["Carico collaboratori", checkTeam],
  report,
};

/** The checklist of a month as the data stand now. */
export function closureTasks(closing: Closing<Snapshot>): StudioClosureTask[] {
  const { company, period, now } = closing;
  return (Object.keys(checks) as ClosureArea[]).map((area) => {
    const [title, check] = checks[area];
    // Made of company, month and area, so running the same month again yields the same ids and a
    // task can be matched with its earlier self.
    return {
      id: `closure-${company.id}-${period}-${area}`,
      companyId: company.id,
      period,
      area,
      title,
      ...check(closing),
      dueDate: area === "setup" ? undefined : vatDueDate(company, period),
      assignedTo: "commercialista",
      generated: true,
      createdAt: now,
    };
  });
}

/**
 * The checklists of a company, whose open checks say how the data stand now: what has been seen to is completed. How much
 * the firm's people have to do is nothing that one client's data tell.
 */
export const currentClosureTasks = companyFigures(checkedCollections, (data): StudioClosureTask[] => {
  // The data are expected to be those of a single company, so the first is the one meant. Without
  // it the tasks are returned as they are stored.
  const [company] = data.companies;
  const now = new Date().toISOString();
  return data.studioClosureTasks.map((task) => {
    const { area, period, status, generated } = task;
    // Left as stored: tasks that were not generated, those already completed, which later data do
    // not reopen, and the team's. This test must stay ahead of the lookup below, as "others" has
    // no entry for the team.
    if (!company || !generated || status === "completata" || area === "team") return task;
    const [, check] = area === "report" ? report : others[area];
    const outcome = check({ data, company, period, now });
    // A check cannot know that somebody has started. A task in "in_corso" therefore keeps that
    // status where the check says "da_fare", but yields to "completata" or "bloccata". Detail and
    // priority are renewed in either case.
    const isBegun = status === "in_corso" && outcome.status === "da_fare";
    // Builds a new object, so the stored task is not altered. Spreading false adds nothing.
    return { ...task, ...outcome, ...(isBegun && { status }) };
  });
});

/**
 * This and the next two helpers keep status and priority in step: completed is low, blocked is
 * critical, and only open work lets the check choose.
 */
function inOrder(detail: string): Outcome {
  return { status: "completata", priority: "low", detail };
}

function toDo(detail: string, priority: Outcome["priority"] = "high"): Outcome {
  return { status: "da_fare", priority, detail };
}

function blocked(detail: string): Outcome {
  return { status: "bloccata", priority: "critical", detail };
}

/** The records of the company in its month. */
function ofPeriod<Item extends { companyId: string }>(
  records: Item[],
  { company, period }: Closing,
  dateOf: (record: Item) => string,
): Item[] {
  // Filtering keeps the order of the records, so the first one found, to which some checks link,
  // is the first in the data.
  return recordsOfCompany(records, company.id).filter((record) => dateOf(record).startsWith(period));
}

function invoicesOf(closing: Closing) {
  return ofPeriod(closing.data.invoices, closing, ({ issueDate }) => issueDate);
}

/**
 * Undefined where the month has no liquidation yet; the VAT and F24 checks both read that as a
 * state of its own.
 */
function liquidationOf({ data, company, period }: Closing) {
  return data.vatLiquidations.find((liquidation) => isOfVatPeriod(company, liquidation, period));
}

function checkSetup({ data, company }: Closing): Outcome {
  const missing = companySetupMissingAreas(company, accountCodes(data.accounts));
  // A single gap is enough to block the month, and the message names all of them at once. The link
  // to the company is added in either case.
  const outcome =
    missing.length > 0
      ? blocked(`Prima di chiudere correggere: ${missing.join(", ")}.`)
      : inOrder("Dati azienda, conti predefiniti e dati professionista presenti.");
  return { ...outcome, linkedEntityType: "company", linkedEntityId: company.id };
}

function companySetupMissingAreas(company: Company, chart: ReadonlySet<string>): string[] {
  const { accountantName, accountantEmail, accountantFiscalCode } = company;
  // The default accounts must be in the company's chart, not merely filled in.
  const isAccount = (code: string) => chart.has(code);
  // The keys are the very words shown to the user, and true means that the item is lacking. The
  // professional's data lack as soon as one of the three fields is empty.
  return namesOfMissing({
    "ragione sociale reale": lacks(company, ["realName"]),
    "partita IVA reale": lacks(company, ["realVatNumber", "validVatNumber"]),
    "codice fiscale": lacks(company, ["taxCode"]),
    "regime contabile": lacks(company, ["accountingRegime"]),
    "periodicita IVA": lacks(company, ["vatRhythm"]),
    ATECO: lacks(company, ["ateco"]),
    "sede completa": lacks(company, seat),
    IBAN: lacks(company, ["iban"]),
    "conto IVA valido": lacks(company, ["knownVatAccount"], isAccount),
    "conto clienti valido": lacks(company, ["knownCustomerAccount"], isAccount),
    "conto fornitori valido": lacks(company, ["knownSupplierAccount"], isAccount),
    "dati professionista": !(accountantName && accountantEmail && accountantFiscalCode),
    "canale SDI/PEC": lacks(company, ["channel"]),
  });
}

function checkDocuments(closing: Closing): Outcome {
  const requests = recordsOfCompany(closing.data.studioDocumentRequests, closing.company.id);
  // Not limited to the month: a request left open from any period keeps this task open.
  const open = requests.filter(({ status }) => !isDocumentSettled(status)).length;
  if (open > 0)
    return toDo(
      `${counted(open, "richiesta documento ancora aperta", "richieste documento ancora aperte")} verso cliente/studio.`,
    );
  const invoices = invoicesOf(closing);
  const passive = invoices.filter(({ cycle }) => cycle === "passiva").length;
  const documents = ofPeriod(standing(closing.data.cashLedgerDocuments), closing, ({ date }) => date).length;
  // Invoices that are not passive count as active: 5 in the month with 2 passive are told as 2 and
  // 3.
  return inOrder(
    `${counted(passive, "passiva", "passive")}, ${counted(documents, "documento", "documenti")} prima nota e ${counted(invoices.length - passive, "attiva", "attive")} nel periodo.`,
  );
}

function checkExchange(closing: Closing): Outcome {
  // Narrowed first to the invoices still at work, judged with the professional notes, and only
  // then to those with an open exchange.
  const open = invoicesAtWork(invoicesOf(closing), closing.data.professionalNotes).filter(hasOpenExchange);
  if (open.length === 0) return inOrder("Fatture attive del periodo senza blocchi SDI rilevati.");
  const outcome = blocked(
    `${counted(open.length, "fattura attiva non ha", "fatture attive non hanno")} ancora ciclo SDI chiuso.`,
  );
  // The list cannot be empty here, as that case has returned above. The link goes to the first
  // invoice; the detail gives the number.
  return { ...outcome, linkedEntityType: "invoice", linkedEntityId: open[0]!.id };
}

function checkPostings(closing: Closing): Outcome {
  // The same rule by which a case asks for "registrazione", so the checklist and the case list
  // agree on what is still to be posted.
  const unposted = invoicesOf(closing).filter(canPostInvoiceAccounting);
  if (unposted.length === 0) {
    const movements = ofPeriod(closing.data.movements, closing, ({ date }) => date).length;
    return inOrder(
      `${counted(movements, "movimento contabile presente", "movimenti contabili presenti")} nel periodo.`,
    );
  }
  const outcome = toDo(
    `${counted(unposted.length, "documento registrabile non e", "documenti registrabili non sono")} ancora in prima nota.`,
  );
  return { ...outcome, linkedEntityType: "invoice", linkedEntityId: unposted[0]!.id };
}

function checkVat(closing: Closing): Outcome {
  return { ...vatOutcome(closing), linkedEntityType: "vat" };
}

/** A month without operations is closed by its liquidation of nothing. */
function vatOutcome(closing: Closing): Outcome {
  const { data, company, period } = closing;
  // Must come first: a flat-rate month without register rows would otherwise be reported as
  // blocked below.
  if (isFlatRatePeriod(company, period)) {
    return inOrder("Regime forfettario: la liquidazione IVA ordinaria non e prevista.");
  }
  const liquidation = liquidationOf(closing);
  const entries = entriesForVatPeriod(data, company, period).length;
  // Blocks only if both are absent. With a liquidation, 0 rows are fine and the task goes on as
  // "in_corso".
  if (entries === 0 && !liquidation) {
    return blocked("Registri IVA assenti: controllare import XML, fatture attive/passive e regime fiscale.");
  }
  const detail = `Registri IVA con ${counted(entries, "riga", "righe")}. Liquidazione: ${liquidation?.status ?? "non generata"}.`;
  // A liquidation moves the task no further than "in_corso", even one that is closed; completing
  // it is left to a person.
  return liquidation ? { status: "in_corso", priority: "medium", detail } : toDo(detail);
}

function checkF24(closing: Closing): Outcome {
  const { data, company, period } = closing;
  const liquidation = liquidationOf(closing);
  const status = liquidation?.status === "chiusa" ? "in_corso" : "da_fare";
  // A flat-rate month has no liquidation to wait for, so its VAT period is looked up at once.
  const isLiquidated = liquidation || isFlatRatePeriod(company, period);
  const vatPeriod = isLiquidated && vatPeriodOf(data, company, period);
  // The status stands after the spread on purpose: paymentOutcome always says "da_fare", and a
  // closed liquidation has to override that.
  return { ...paymentOutcome(vatPeriod || undefined), status, linkedEntityType: "vat" };
}

function paymentOutcome(vatPeriod: VatPeriod | undefined): Outcome {
  // Payment is tested before the amount due, so that a settled period is reported as paid and not
  // as one without a clear debt.
  if (vatPeriod?.isPaid) return toDo(`IVA del periodo versata: ${formatEuro(vatPeriod.paid)}.`, "medium");
  // Covers a period that is not known yet as well as one with 0 to pay.
  if (!vatPeriod?.toPay) {
    return toDo("Nessun debito IVA chiaro da F24 nel periodo oppure liquidazione non ancora definitiva.", "medium");
  }
  const owed = formatEuro(vatPeriod.toPay);
  return toDo(`Saldo IVA a debito ${owed}: predisporre/controllare F24 dopo quadratura.${partsOfVat(vatPeriod)}`);
}

/**
 * Reads no data: it is a reminder that stays open until somebody completes it. A refresh keeps it
 * in progress once begun.
 */
function checkMargins(): Outcome {
  const detail = "Controllare che costi, ricavi, conti e centri siano coerenti prima del report al cliente.";
  return { ...toDo(detail, "medium"), linkedEntityType: "balance" };
}

function checkBank({ data, company }: Closing): Outcome {
  const open = companyReconciliation(data, company.id).filter(({ status }) => status !== "riconciliato");
  if (open.length === 0) return inOrder("Banca, prima nota e allegati risultano allineati sui dati disponibili.");
  const isOverdue = open.some(({ status }) => status === "pagamento_scaduto");
  // F24 forms are work of their own until they are confirmed.
  const isOfForms = open.every(({ type }) => type === "f24");
  // One overdue payment makes it critical. Otherwise two F24 forms alone give medium, and a form
  // beside an item of another type gives high.
  return toDo(
    `${counted(open.length, "movimento o documento", "movimenti/documenti")} da riconciliare o senza allegato.`,
    isOverdue ? "critical" : isOfForms ? "medium" : "high",
  );
}

function checkOverdue({ data, company }: Closing): Outcome {
  const { overdueReceivables, overduePayables } = companyAging(data, company.id);
  // A credit note that is overdue on one side settles nothing on the other.
  const overdue = roundMoney(Math.max(0, overdueReceivables) + Math.max(0, overduePayables));
  // With receivables at -200 and payables at 500 the sum is 0 + 500 = 500, not 300.
  return overdue > 0
    ? toDo(`Scaduto aperto clienti/fornitori per ${formatEuro(overdue)}.`)
    : inOrder("Nessuno scaduto rilevante nello scadenzario clienti/fornitori.");
}

function checkDeadlines({ data, company, now }: Closing): Outcome {
  const open = nextSteps(openDeadlines(data, company.id));
  if (open.length === 0) return inOrder("Scadenziario fiscale senza adempimenti aperti.");
  // Something due today is not late yet: it leaves the priority at high, and only an earlier day
  // makes it critical.
  return toDo(
    `${counted(open.length, "adempimento fiscale aperto", "adempimenti fiscali aperti")} tra LIPE, CU, 770, Redditi, ritenute, INPS e F24.`,
    open.some(({ dueDate }) => dueDate < now.slice(0, 10)) ? "critical" : "high",
  );
}

/** The checklist itself is no load beside the work that it asks for. */
function checkTeam({ data, company, period }: Closing<Snapshot>): Outcome {
  const studioClosureTasks = data.studioClosureTasks.filter((task) => task.period !== period);
  // Works on a copy of the snapshot with the tasks of this month left out, so the data passed in
  // stay as they are.
  const team = computeStudioTeamWorkload({ ...data, studioClosureTasks }, onlyCompany(company.id), {});
  // The limit is inclusive: a score of 11 passes, 12 counts as overloaded. That never blocks the
  // month; it leaves the task in progress at medium priority.
  const overloaded = team.filter(({ loadScore }) => loadScore >= 12).length;
  if (overloaded === 0) return inOrder("Carico operativo studio sostenibile sui dati assegnati.");
  const detail = `${counted(overloaded, "collaboratore", "collaboratori")} con carico alto o scadenze ravvicinate.`;
  return { status: "in_corso", priority: "medium", detail };
}

/**
 * Like the margins check it depends on no data, so the report is not completed by a refresh.
 */
function checkReport(): Outcome {
  return toDo(
    "Preparare riepilogo chiaro: cosa e stato chiuso, cosa manca, imposte/F24, rischi e prossime azioni.",
    "medium",
  );
}
