/*
 * Computes a company's fiscal deadlines and manages those entered by hand. companyDeadlines brings
 * together the steps of each VAT period, the VAT advance, the tax calendar and the manual entries,
 * marks as done what was paid or settled, and sorts the whole by due date. What it computes isn't
 * stored here but derived anew from documents, tax accounts and resolutions. The two commands at
 * the end change manual deadlines alone, in the draft, and write an audit entry each time.
 */
import { randomUUID } from "node:crypto";
import {
  type Commands,
  type Company,
  type FiscalDeadline,
  type FiscalDeadlineStatus,
  fiscalDeadlineStatuses,
  fiscalDeadlineTypes,
  type Invoice,
  type ManualFiscalDeadline,
  type Scope,
  type Snapshot,
  type TaxAccount,
  type VatLiquidation,
  type VatPeriod,
} from "../../../shared/contracts";
import { isValidIsoDate, isValidPeriod, todayUtc } from "../../../shared/dates";
import { formatEuro } from "../../../shared/format";
import { isUnfinished } from "../../../shared/invoices";
import { ascending } from "../../../shared/lists";
import { roundMoney } from "../../../shared/money";
import { isBacklog, isFiscalDeadlineClosedStatus, isOpenDeadline, noteMarker } from "../../../shared/studio";
import { taxKey } from "../../../shared/taxes";
import { counted } from "../../../shared/text";
import {
  isOfVatPeriod,
  vatDueDate,
  vatFollowedSince,
  vatLeft,
  vatPeriodEnd,
  vatPeriodLabel,
} from "../../../shared/vat";
import { putRecord, reading } from "../../storage/draft";
import { appendOperationalAudit, userName } from "../common/audit";
import { existingRecord, primaryCompanyId, reachedRecord } from "../common/company-scope";
import { type Books, companyFigures, listOverCompanies } from "../common/figures";
import { deadlineToJudge, isJudged, isResolved, isSaidDone, isSaidNotOwed } from "../common/resolutions";
import { annulStudioWorkflows, unmarkWork } from "../common/workflows";
import { applyFiscalDeadlineApplicability, type ComputedDeadline } from "../taxes/applicability";
import { calendarWithAmounts, enteredTaxes } from "../taxes/asked-taxes";
import { asksForPayment, deadlineId, vatAdvance, vatPayment, withholdingsDue } from "../taxes/fiscal-calendar";
import { companyVatAdvances, partsOfVat, vatPeriodOf } from "../taxes/periods";
import { smallAmount } from "../taxes/small-amounts";
import { companyTaxes, isSaidPaid, taxCollections } from "../taxes/taxes";
import { entriesForVatPeriod } from "../vat/registers";

/** All that deadlines are computed from, and what is computed from them in turn. */
export const deadlineCollections = taxCollections;

type Sources = Pick<Snapshot, (typeof deadlineCollections)[number]>;

/** By due date; of the same day those entered by hand come last. */
const inDueOrder = ascending<FiscalDeadline>(
  ({ dueDate }) => dueDate,
  ({ source }) => (source === "manuale" ? 1 : 0),
);

/** The fiscal deadlines of one company. */
export const companyDeadlines = companyFigures(deadlineCollections, (data, companyId): FiscalDeadline[] => {
  const [company] = data.companies;
  if (!company) return [];
  // The accounts know what was paid of each tax. Under their key a deadline finds the account of
  // the tax that it pays, and several deadlines may share one.
  const accounts = companyTaxes(data, companyId);
  const byTax = new Map(accounts.map((account) => [taxKey(account), account]));
  // Whoever withholds owes it, also where his profile says that he doesn't.
  const judged = (deadline: FiscalDeadline) => {
    // A payment with an account is judged by what was paid. All others, also payments without an
    // account, depend on what has been recorded about them.
    const account = deadline.pays && byTax.get(taxKey(deadline.pays));
    return account ? withAccount(deadline, account) : judgedByWord(data, deadline);
  };

  const periods = vatPeriods(data, company);
  const current = currentVatPeriods(company, periods);
  const unliquidated = unliquidatedVatPeriods(data, company, periods);
  // Gathered once for all periods; each then picks the documents that concern it.
  const unfinished = data.invoices.filter(isUnfinished);
  const ofPeriods = periods.flatMap((period) => deadlinesOfVatPeriod(data, company, period, unfinished));
  // Applicability has to be settled before judging, because judgedByWord counts what doesn't apply
  // as done.
  const steps = ofPeriods.map((deadline) => judged(applyFiscalDeadlineApplicability(company, deadline)));
  // What is overdue is asked for until it is made, a payment however long ago it was due.
  const isOverdue = (deadline: FiscalDeadline) =>
    isOpenDeadline(deadline) &&
    (asksForPayment(deadline) || (deadline.type === "iva" && unliquidated.includes(deadline.period)));
  // For a period that is no longer current the steps for registers and documents drop out. An open
  // payment stays, and the liquidation stays only while nobody has worked it out.
  const vat = [...steps, ...vatAdvances(data, company)].filter(
    (deadline) => current.includes(deadline.period) || isOverdue(deadline),
  );
  const taxes = enteredTaxes(data, company);
  // The values from enteredTaxes are spread last and so replace the entered ones of the same name.
  // A deadline that has none there stays as entered.
  const entered = data.manualFiscalDeadlines.map((deadline) =>
    judged({ ...enteredDeadline(company, deadline), ...taxes.get(deadline.id) }),
  );
  // Each source comes in an order of its own, so the sorting is done once over all of them.
  return [...vat, ...calendarDeadlines(data, company, accounts, judged), ...entered].sort(inDueOrder);
});

/** What a company has still to do for the tax office, by due date. */
export function openDeadlines(data: Sources, companyId: string): FiscalDeadline[] {
  return companyDeadlines(data, companyId).filter(isOpenDeadline);
}

/** What was paid of a tax is taken off, and a part of it leaves the rest open. A small amount may wait for the next. */
function withAccount(deadline: FiscalDeadline, account: TaxAccount): FiscalDeadline {
  // An unpaid account replaces the amount with what is left: if 400 of 1000 were paid, the
  // deadline shows 600. Where the account doesn't know the rest, the deadline keeps its own
  // amount.
  if (!account.isPaid) {
    const known = { ...deadline, amount: account.left ?? deadline.amount };
    // The date moves only to a later one; ISO dates compare as text. A reminder takes over the
    // amount but keeps its own day.
    if (deadline.isReminder || account.dueDate <= deadline.dueDate) return known;
    // A first due date on the account means that the rest is paid in instalments. Otherwise the
    // later date comes from the rule for small amounts, and the detail gives that reason.
    const why = account.firstDueDate
      ? "Il resto si versa a rate, con gli interessi."
      : `Fino a ${smallAmount} euro si puo versare con il periodo successivo.`;
    return { ...known, dueDate: account.dueDate, detail: `${deadline.detail} ${why}` };
  }
  // A paid tax closes its deadline, but one that has a closing status already, or is said to be
  // paid, keeps the status it has.
  const saysItself = isFiscalDeadlineClosedStatus(deadline.status) || isSaidPaid(deadline);
  return saysItself ? deadline : { ...deadline, status: "ok" };
}

/** What doesn't concern the company is done, too. */
function judgedByWord(data: Sources, deadline: FiscalDeadline): FiscalDeadline {
  const { id, pays, applicability, status } = deadline;
  if (isFiscalDeadlineClosedStatus(status)) return deadline;
  // A payment asks for a statement that it was done; for other deadlines a resolution or a
  // judgement is enough. The result is a copy, so nothing about the deadline is stored.
  const isSaid = pays ? isSaidDone(data, id) : isResolved(data, id) || isJudged(data, deadlineToJudge(deadline));
  return isSaid || applicability === "non_applicabile" ? { ...deadline, status: "ok" } : deadline;
}

/**
 * The same order is handed on, so that the list over several companies runs by due date as that of
 * a single one does.
 */
export const computeFiscalDeadlines = listOverCompanies(companyDeadlines, inDueOrder);

/** The tax payment that a deadline asks for. */
export function f24ItemId(deadlineId: string): string {
  return `f24-deadline-${deadlineId}`;
}

/** Notes and confirmations that have settled a deadline stay, but settle it no more. */
function unresolveDeadline(draft: Snapshot, scope: Scope, deadlineId: string): void {
  // A confirmation may be filed under the id of a payment that covers several deadlines, so those
  // ids are gathered through the related ones. Taking it back then undoes it for the other
  // deadlines as well.
  const payments = reading(draft.studioWorkflowRecords)
    .filter(({ kind, relatedEntityIds }) => kind === "f24_confirmation" && relatedEntityIds.includes(deadlineId))
    .map(({ entityId }) => entityId);
  // A settlement can be marked in several forms: for the deadline itself, for its case, or as a
  // confirmed F24 under the deadline's id, its item id or that of a joint payment. One that was
  // left out would go on settling the deadline.
  unmarkWork(draft, [
    noteMarker("studio-deadline", deadlineId),
    noteMarker("case", `deadline:${deadlineId}`),
    ...[deadlineId, f24ItemId(deadlineId), ...payments].map((id) => noteMarker("f24-confirmed", id)),
  ]);
  annulStudioWorkflows(draft, scope, "deadline_resolution", deadlineId);
  // Several confirmations may carry the same payment id; the set annuls each id once.
  for (const payment of new Set(payments)) annulStudioWorkflows(draft, scope, "f24_confirmation", payment);
}

/** The months with documents, in their order; without any the current one. */
function activeMonths({ invoices, costRevenueItems }: Books): string[] {
  // Invoices count by issue date, costs and revenues by their own date. Malformed months are
  // dropped, and sorting "YYYY-MM" as text gives the order in time that currentVatPeriods relies
  // on.
  const dates = [...invoices.map(({ issueDate }) => issueDate), ...costRevenueItems.map(({ date }) => date)];
  const months = [...new Set(dates.map((date) => date.slice(0, 7)))].filter(isValidPeriod).sort();
  return months.length > 0 ? months : [todayUtc().slice(0, 7)];
}

// The calendar

/**
 * What this year brings, and what was due before and is still open: also what was withheld months ago. What was closed
 * lately can still be opened again.
 */
function calendarDeadlines(
  data: Sources,
  company: Company,
  accounts: TaxAccount[],
  judged: (deadline: FiscalDeadline) => FiscalDeadline,
): FiscalDeadline[] {
  const calendar = calendarWithAmounts(data, company);
  // Withheld tax that the calendar lists already must not appear twice, so only accounts with an
  // unknown deadline are added.
  const known = new Set(calendar.map(({ id }) => id));
  const withheld = accounts.filter(({ tax, deadlineId }) => tax === "ritenute" && !known.has(deadlineId));
  // split() returns at least one part, which is what the cast tells the compiler.
  const [thisYear] = todayUtc().split("-") as [string];
  // Added withholdings stay only while open. In the calendar a bare year compares well with longer
  // periods: "2025-03" is not less than "2025", while "2024-12" is. Older entries need to be open
  // or not yet backlog to remain.
  return [
    ...withheld.map(({ period }) => judged(withholdingsDue(company, period))).filter(isOpenDeadline),
    ...calendar
      .map(judged)
      .filter((deadline) => deadline.period >= thisYear || isOpenDeadline(deadline) || !isBacklog(deadline)),
  ];
}

// VAT

/** The periods with documents whose VAT is the firm's business. */
function vatPeriods(data: Books, company: Company): string[] {
  const since = vatFollowedSince(company);
  // Months of the same VAT period share its last month, so that January to March of a quarterly
  // company become one "2025-03"; the set removes the repeats.
  const periods = activeMonths(data).map((month) => vatPeriodEnd(company, month));
  // The due date decides, not the period itself: with a company followed since 10 February, the
  // VAT of January due on 16 February is still the firm's business.
  return [...new Set(periods)].filter((period) => vatDueDate(company, period) >= since);
}

/**
 * The latest period with documents, and those before it whose VAT is not due yet: the first invoice of June does not
 * hide what is to be paid for May.
 */
function currentVatPeriods(company: Company, periods: string[]): string[] {
  const thisPeriod = vatPeriodEnd(company, todayUtc().slice(0, 7));
  // Documents dated ahead must not pass for the latest period, so the search stops at the present
  // one. If all periods lie ahead, the last of them is taken. Both steps need the periods in
  // ascending order.
  const latest = periods.findLast((period) => period <= thisPeriod) ?? periods.at(-1);
  return periods.filter((period) => period === latest || vatDueDate(company, period) >= todayUtc());
}

/** Those that nobody has worked out: what was paid of them was. What is older than last year went into its return. */
function unliquidatedVatPeriods(data: Sources, company: Company, periods: string[]): string[] {
  // In 2025 this gives "2024-01".
  const since = `${Number(todayUtc().slice(0, 4)) - 1}-01`;
  return periods.filter((period) => {
    // A period counts as not worked out if nothing was paid of it, it isn't settled and its
    // registers have at least one entry. Without entries there is nothing to liquidate.
    const { paid, isPaid } = vatPeriodOf(data, company, period);
    return period >= since && paid === 0 && !isPaid && entriesForVatPeriod(data, company, period).length > 0;
  });
}

/** The steps of a VAT period, and the documents that hold it up. */
function deadlinesOfVatPeriod(
  data: Sources,
  company: Company,
  period: string,
  unfinished: Invoice[],
): ComputedDeadline[] {
  const vatPeriod = vatPeriodOf(data, company, period);
  const liquidation = data.vatLiquidations.find((one) => isOfVatPeriod(company, one, period));
  const label = vatPeriodLabel(company, period);
  // Unfinished documents of earlier months count too: a draft of March holds up April and May
  // until it is closed.
  const holdingUp = unfinished.filter(({ issueDate }) => issueDate.slice(0, 7) <= period);
  // Registers and liquidation have a step in every period, payment only where there is something
  // to pay. A period with an advance gets its payment from vatAdvances instead, and would
  // otherwise ask for it twice.
  const steps = [
    registersStep(label, entriesForVatPeriod(data, company, period).length),
    liquidationStep(label, vatPeriod, liquidation),
    ...(vatPeriod.toPay > 0 && !vatPeriod.advance ? [paymentStep(label, vatPeriod, liquidation)] : []),
    ...(holdingUp.length > 0 ? [documentsStep(holdingUp.length)] : []),
  ];
  return steps.map((step) => deadlineOfStep(company, vatPeriod, step));
}

/**
 * A step names only what sets it apart; deadlineOfStep fills in the rest. The optional fields are
 * there to replace a default.
 */
interface Step
  extends Pick<ComputedDeadline, "type" | "title" | "pays" | "amount" | "status" | "detail">,
    Partial<Pick<ComputedDeadline, "actionView" | "dueDate">> {
  /** The first part of the deadline's id. */
  stem: string;
}

/**
 * The step is spread last, so that its dueDate or actionView wins over the default. For the same
 * reason a step should leave out a field it has no value for: an explicit undefined would erase
 * the default. The stem goes into the id and is taken out of the rest.
 */
function deadlineOfStep(company: Company, { period }: VatPeriod, { stem, ...step }: Step): ComputedDeadline {
  return {
    id: deadlineId(stem, company, period),
    companyId: company.id,
    companyName: company.ragioneSociale,
    period,
    dueDate: vatDueDate(company, period),
    actionView: "vat",
    source: "calcolata",
    ...step,
  };
}

/**
 * The step exists even without entries, because an empty register may mean that documents weren't
 * imported. It then reads "da_calcolare" instead of "attenzione".
 */
function registersStep(label: string, entries: number): Step {
  return {
    stem: "registri",
    type: "registri",
    title: `Registri IVA ${label}`,
    status: entries > 0 ? "attenzione" : "da_calcolare",
    detail:
      entries > 0
        ? `${counted(entries, "riga", "righe")} registro da controllare prima della liquidazione.`
        : "Nessuna riga registro rilevata nel periodo: verifica fatture attive/passive e import XML.",
  };
}

function liquidationStep(label: string, vatPeriod: VatPeriod, liquidation: VatLiquidation | undefined): Step {
  // The detail quotes the balance of the stored liquidation if there is one and an estimate from
  // the registers if not. The amount comes from the VAT period in both cases, and only a
  // liquidation with status "chiusa" makes the step "ok".
  const { salesVat, purchaseVat, balance } = vatPeriod;
  const figures = liquidation
    ? `Liquidazione ${liquidation.status}. Saldo IVA ${formatEuro(liquidation.balance)}.`
    : `Da generare: IVA vendite ${formatEuro(salesVat)}, IVA acquisti ${formatEuro(purchaseVat)}, saldo stimato ${formatEuro(balance)}.`;
  return {
    stem: "iva",
    type: "iva",
    title: `Liquidazione IVA ${label}`,
    // Little VAT may wait for that of the next period.
    dueDate: vatPeriod.dueDate,
    amount: vatLeft(vatPeriod),
    status: liquidation?.status === "chiusa" ? "ok" : "da_calcolare",
    detail: `${figures}${partsOfVat(vatPeriod)}`,
  };
}

function paymentStep(label: string, vatPeriod: VatPeriod, liquidation: VatLiquidation | undefined): Step {
  // The dueDate serves the status alone and isn't returned, so the deadline starts from the
  // default date; withAccount moves it if the account allows a later one. "da_versare" needs a
  // closed liquidation and a date not yet past: if due on 16 May it still reads so on that day,
  // and "attenzione" from the 17th.
  const { period, toPay, dueDate } = vatPeriod;
  return {
    stem: vatPayment,
    type: "f24",
    title: `F24 IVA ${label}`,
    pays: { tax: "iva", period },
    amount: toPay,
    status: liquidation?.status === "chiusa" && dueDate >= todayUtc() ? "da_versare" : "attenzione",
    detail: `Debito IVA stimato ${formatEuro(toPay)}.${partsOfVat(vatPeriod)} Predisporre delega F24 solo dopo quadratura registri, liquidazione e prima nota.`,
  };
}

/**
 * Leads to the invoices instead of the VAT view. It has no amount, and its date is the one by
 * which the VAT of the period is due.
 */
function documentsStep(unfinished: number): Step {
  return {
    stem: "docs",
    type: "documenti",
    title: "Documenti da chiudere",
    status: "attenzione",
    detail: `${counted(unfinished, "documento non ancora chiuso o inviato: incide", "documenti non ancora chiusi o inviati: incidono")} su IVA, ricavi e controllo.`,
    actionView: "invoices",
  };
}

/** The advance of December, whether or not its month has documents. */
function vatAdvances(data: Sources, company: Company): FiscalDeadline[] {
  // These deadlines don't pass through judged, so whether the advance was declared as not owed is
  // asked right here.
  return companyVatAdvances(data, company.id).map((vatPeriod) => {
    const { period, advance, remainingCredit, paid } = vatPeriod;
    // Used only while the period shows a credit and nothing has been paid: after a payment the
    // hint that none may be owed would come too late.
    const inCredit = ` Finora il periodo chiude a credito di ${formatEuro(remainingCredit)}: se resta cosi, l'acconto non e dovuto.`;
    // The fields of advance replace those named before them, while status and detail come after it
    // and stand in any case.
    const step: Step = {
      stem: vatAdvance,
      type: "f24",
      title: `Acconto IVA ${vatPeriodLabel(company, period)}`,
      pays: { tax: "iva", period },
      ...advance,
      status: isSaidNotOwed(data, deadlineId(vatAdvance, company, period), period) ? "ok" : "da_versare",
      detail: `L'88% di quanto dovuto per lo stesso periodo dell'anno prima. Con il metodo previsionale o delle operazioni effettuate puo essere meno.${remainingCredit > 0 && paid === 0 ? inCredit : ""}`,
    };
    return applyFiscalDeadlineApplicability(company, deadlineOfStep(company, vatPeriod, step));
  });
}

// Deadlines entered by hand

function enteredDeadline(company: Company, deadline: ManualFiscalDeadline): FiscalDeadline {
  // Gives a manual entry the same shape as a computed deadline, so that both can be judged and
  // sorted together. Its applicability is fixed, which means that it becomes done through its
  // status, a payment or a resolution and not because of the company's profile.
  const { id, type, title, period, dueDate, amount, status, detail, actionView, requestedRole } = deadline;
  return {
    id,
    companyId: company.id,
    companyName: company.ragioneSociale,
    type,
    title,
    period,
    dueDate,
    amount,
    status,
    detail,
    actionView,
    source: "manuale",
    applicability: "applicabile",
    ruleVersion: "studio-manuale-v1",
    authority: `Scadenza inserita da ${deadline.createdByName}`,
    sourceUpdatedAt: deadline.updatedAt ?? deadline.createdAt,
    criteria: ["scadenza definita manualmente dallo studio"],
    professionalNote: requestedRole
      ? `Azione richiesta a: ${requestedRole.replaceAll("_", " ")}.`
      : "Controllare il fascicolo e completare la scadenza secondo le istruzioni dello studio.",
  };
}

type Payload = Commands["studio.upsertDeadline"]["payload"];

/** Enters or changes a deadline. Without a company a changed one stays with its own. */
export function upsertFiscalDeadline(draft: Snapshot, scope: Scope, payload: Payload): ManualFiscalDeadline {
  // Trimmed first, so that a title or detail made of blanks is refused like a missing one.
  const title = payload.title?.trim();
  const detail = payload.detail?.trim();
  if (!title || !detail || !isValidIsoDate(payload.dueDate)) {
    throw new Error("Titolo, dettaglio e data di scadenza sono obbligatori.");
  }
  const { type, dueDate, amount, status, actionView, requestedRole } = payload;
  const existing = reading(existingRecord(draft.manualFiscalDeadlines, scope, payload.id));
  // A company named in the request goes before the stored one, so that an entry can be moved; an
  // empty id counts as not given.
  const companyId = primaryCompanyId(draft, scope, payload.companyId || existing?.companyId);
  // The payload's type is a promise of the compiler only, so type and status are compared with the
  // known values when the command runs.
  if (!fiscalDeadlineTypes.includes(type)) throw new Error("Tipo di scadenza non valido.");
  assertKnownStatus(status);
  if (amount && !Number.isFinite(amount)) throw new Error("Importo della scadenza non valido.");
  const now = new Date().toISOString();
  // A change keeps id, author and creation time. An absent amount stays absent, which differs from
  // 0, while -50 becomes 0. Without a period the month of the due date is used: 2025-07-16 gives
  // "2025-07". The first time of completion is kept as long as the status remains a closed one,
  // and cleared otherwise.
  const deadline = putRecord(draft.manualFiscalDeadlines, {
    id: existing?.id ?? randomUUID(),
    companyId,
    type,
    title,
    period: payload.period?.trim() || dueDate.slice(0, 7),
    dueDate,
    amount: amount === undefined ? undefined : Math.max(0, roundMoney(amount)),
    status,
    detail,
    actionView,
    requestedRole,
    createdByUserId: existing?.createdByUserId ?? scope.id,
    createdByName: existing?.createdByName ?? userName(draft, scope.id),
    createdAt: existing?.createdAt ?? now,
    updatedAt: existing && now,
    completedAt: isFiscalDeadlineClosedStatus(status) ? (existing?.completedAt ?? now) : undefined,
  });
  auditDeadline(
    draft,
    scope,
    existing ? "studio.deadlineUpdated" : "studio.deadlineCreated",
    deadline,
    `stato ${status}, scadenza ${dueDate}.`,
  );
  return deadline;
}

function assertKnownStatus(status: FiscalDeadlineStatus): void {
  if (!fiscalDeadlineStatuses.includes(status)) throw new Error("Stato della scadenza non valido.");
}

export function updateFiscalDeadlineStatus(
  draft: Snapshot,
  scope: Scope,
  { deadlineId, status }: Commands["studio.updateDeadlineStatus"]["payload"],
): ManualFiscalDeadline {
  assertKnownStatus(status);
  // Only manual deadlines are stored, so the id of a computed one finds no record here.
  const deadline = reachedRecord(
    draft.manualFiscalDeadlines,
    scope,
    deadlineId,
    "Scadenza manuale non trovata o non modificabile.",
  );
  // An open status alone wouldn't last: a resolution or F24 confirmation still in force would make
  // judgedByWord show the deadline as "ok" at the next computation.
  if (!isFiscalDeadlineClosedStatus(status)) unresolveDeadline(draft, scope, deadline.id);
  const now = new Date().toISOString();
  // Object.assign alone would accept any field; satisfies has the compiler check names and types.
  // Moving between two closed statuses keeps the time of completion.
  Object.assign(deadline, {
    status,
    updatedAt: now,
    completedAt: isFiscalDeadlineClosedStatus(status) ? (deadline.completedAt ?? now) : undefined,
  } satisfies Partial<ManualFiscalDeadline>);
  auditDeadline(draft, scope, "studio.deadlineStatusChanged", deadline, `nuovo stato ${status}.`);
  return deadline;
}

function auditDeadline(
  draft: Snapshot,
  scope: Scope,
  action: string,
  { id, companyId, title }: ManualFiscalDeadline,
  outcome: string,
): void {
  // The title goes in front of the outcome, so that the entry can be read without looking up the
  // deadline.
  appendOperationalAudit(draft, scope, action, companyId, "fiscalDeadline", id, `${title}: ${outcome}`);
}
