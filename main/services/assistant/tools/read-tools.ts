/*
 * Turns the assistant's context into short Italian findings, one function for each read tool. Each
 * one filters and counts lists of the context, writes the numbers into a summary and names the
 * view where the user can see more. Most of them also set the tone of the button through `toneOf`,
 * from the counts they treat as alarms. The functions do not depend on each other; the caller
 * picks them by key, and that key becomes the id of the finding.
 */
import type { AiAction, AiToolEvidence, ReadTool } from "../../../../shared/contracts";
import { addDaysIso, todayUtc } from "../../../../shared/dates";
import { formatAmount } from "../../../../shared/format";
import { isToReplace, isUndelivered } from "../../../../shared/invoices";
import { sumMoney } from "../../../../shared/money";
import { isUrgent } from "../../../../shared/studio";
import { journalSides } from "../../accounting/journal";
import { hasAttachment } from "../../common/attachments";
import type { AiContext } from "../context";
import { unbalancedMovements } from "../figures";
import { places } from "../knowledge/places";
import { isOverdue, openBankItems, openCards, openDeadlines, openF24, openRequests, unprovenF24 } from "../open-work";

/** What a read tool has counted, and the view where the user sees more. */
interface Finding extends Omit<AiToolEvidence, "id"> {
  /**
   * The tone may be missing, as in `financial_summary`; `executeAiReadTools` then fills in
   * "primary" and also adds the company.
   */
  action: Pick<AiAction, "id" | "label" | "view"> & Partial<Pick<AiAction, "tone">>;
}

/**
 * As a `Record` over `ReadTool` the table must have an entry for each tool, or it does not
 * compile. Callers can therefore index it without a check.
 */
export const readTools: Record<ReadTool, (context: AiContext) => Finding> = {
  // The amounts come ready from `kpis` and are not added up from the items. With no items the
  // count is 0, yet the amounts are still shown.
  financial_summary: ({ kpis, costRevenueItems }) => ({
    label: "Riepilogo economico gestionale",
    recordCount: costRevenueItems.length,
    summary: `Periodo ${kpis.periodLabel}. Ricavi ${money(kpis.revenueMonth)}, costi ${money(kpis.costMonth)}, margine lordo ${money(kpis.grossMargin)}, EBITDA ${money(kpis.ebitda)}. Le voci gestionali disponibili sono ${costRevenueItems.length}.`,
    action: places.gestione,
  }),

  // Only rejected invoices turn the button to a warning; waiting and unposted ones are just
  // reported.
  invoice_exceptions: ({ invoices }) => {
    // Whatever is not "attiva" is reported as passive by subtraction: 10 invoices with 6 issued
    // give 4.
    const issued = invoices.filter(({ cycle }) => cycle === "attiva");
    const waiting = issued.filter(({ sdiState }) => sdiState === "non_inviata" || sdiState === "in_coda");
    const rejected = issued.filter(isToReplace).length;
    // Taken over both cycles, unlike the two counts above, since purchases need a movement as
    // well. An empty id counts as none.
    const unposted = invoices.filter(({ accountingMovementId }) => !accountingMovementId);
    return {
      label: "Controllo fatture",
      recordCount: invoices.length,
      summary: `Fatture attive ${issued.length}, passive ${invoices.length - issued.length}, attive non chiuse SDI ${waiting.length}, scartate ${rejected}, senza movimento contabile collegato ${unposted.length}.`,
      action: { ...places.fatture, tone: toneOf(rejected) },
    };
  },

  sdi_monitor: ({ sdiLogs, invoices }) => {
    const count = (level: string) => sdiLogs.filter((log) => log.level === level).length;
    // Purchases are left out: only issued invoices have a delivery to follow here. Their number
    // does not affect the tone, which depends on logged errors alone.
    const open = invoices.filter((invoice) => invoice.cycle === "attiva" && isUndelivered(invoice));
    return {
      label: "Monitor SDI",
      recordCount: sdiLogs.length,
      summary: `Log SDI visibili ${sdiLogs.length}: errori ${count("error")}, avvisi ${count("warn")}. Fatture attive con ciclo non concluso ${open.length}. L'assenza di errori non equivale a consegna se il documento non risulta consegnato.`,
      action: { id: "open-sdi", label: "Controlla invio SDI", view: "sdi", tone: toneOf(count("error")) },
    };
  },

  accounting_balance: ({ movements }) => {
    const { debit, credit } = journalSides(movements);
    // Counted apart from the totals because errors can cancel out: one movement with 10 too much
    // in Dare and another with 10 too much in Avere leave a difference of 0. The tone follows this
    // count, not the difference.
    const unbalanced = unbalancedMovements(movements).length;
    return {
      label: "Quadratura prima nota",
      recordCount: movements.length,
      summary: `Movimenti ${movements.length}, Dare ${money(debit)}, Avere ${money(credit)}, differenza ${money(debit - credit)}, movimenti non quadrati ${unbalanced}.`,
      action: { ...places["prima-nota"], tone: toneOf(unbalanced) },
    };
  },

  tax_deadlines: (context) => {
    const open = openDeadlines(context);
    const overdue = open.filter(isOverdue).length;
    // The last day still counted as near: from 2026-03-05 it is 2026-04-04. ISO dates sort as text
    // in the order of time, so `<=` on the strings is enough.
    const limit = addDaysIso(todayUtc(), 30);
    // Overdue deadlines also lie before the limit; without the first condition they would be
    // counted twice in the summary.
    const soon = open.filter((deadline) => !isOverdue(deadline) && deadline.dueDate <= limit);
    return {
      label: "Scadenziario fiscale",
      recordCount: context.deadlines.length,
      summary: `Scadenze visibili ${context.deadlines.length}, aperte ${open.length}, scadute ${overdue}, entro 30 giorni ${soon.length}.`,
      action: { ...places.iva, tone: toneOf(overdue) },
    };
  },

  f24_monitor: (context) => {
    const unproven = unprovenF24(context).length;
    // Looked for among all F24 items, not just the open ones. An item both blocked and unproven
    // would add 2 to the sum below, which does no harm because `toneOf` only asks whether it is
    // above zero.
    const blocked = context.f24Items.filter(({ status }) => status === "bloccato").length;
    return {
      label: "Controllo F24",
      recordCount: context.f24Items.length,
      summary: `F24 visibili ${context.f24Items.length}, da completare ${openF24(context).length}, pagati senza quietanza ${unproven}, bloccati ${blocked}.`,
      action: { ...places.f24, tone: toneOf(blocked + unproven) },
    };
  },

  bank_reconciliation: (context) => {
    const open = openBankItems(context);
    // A part of the open items, so its payments are already in the amount to verify and must not
    // be added to it.
    const overdue = open.filter(({ status }) => status === "pagamento_scaduto");
    return {
      label: "Riconciliazione banca",
      recordCount: context.bankReconciliation.length,
      summary: `Elementi visibili ${context.bankReconciliation.length}, da riconciliare ${open.length}, pagamenti scaduti ${overdue.length}, importo ancora da verificare ${money(sumMoney(open, ({ amount }) => amount))}.`,
      action: { id: "open-bank", label: "Apri banca e riconciliazione", view: "cash", tone: toneOf(open.length) },
    };
  },

  // The record count takes in all cards, while the summary gives the open ones; the two need not
  // agree.
  studio_queue: (context) => {
    const { workItems, kanbanCards } = context;
    const urgent = workItems.filter(isUrgent).length;
    return {
      label: "Coda operativa",
      recordCount: workItems.length + kanbanCards.length,
      summary: `Azioni operative ${workItems.length}, priorita alte o critiche ${urgent}, schede Kanban aperte ${openCards(context).length}.`,
      action: {
        id: "open-work-queue",
        ...workPlace(context, "Apri clienti Studio", "Apri attività"),
        tone: toneOf(urgent),
      },
    };
  },

  document_gaps: (context) => {
    const { documentRequests, reviewDocuments } = context;
    const open = openRequests(context);
    // Requests that are open but already have an attachment do not raise the tone.
    const empty = open.filter((request) => !hasAttachment(request)).length;
    return {
      label: "Documenti mancanti e revisioni",
      recordCount: documentRequests.length + reviewDocuments.length,
      summary: `Richieste documentali ${documentRequests.length}, aperte ${open.length}, aperte senza allegato ${empty}, documenti da revisionare ${reviewDocuments.length}.`,
      action: {
        id: "open-document-requests",
        ...workPlace(context, "Apri richieste Studio", "Apri attività documentali"),
        tone: toneOf(empty),
      },
    };
  },

  closure_gate: ({ closureSummaries }) => {
    const inState = (state: string) => closureSummaries.filter(({ status }) => status === state);
    const [blocked, ready, closed] = [inState("bloccata"), inState("pronta"), inState("chiusa")];
    // The one closure described in detail: the first blocked, else the first ready, else the first
    // of the list. With "chiusa", "pronta", "bloccata" it is the third. It is undefined only for
    // an empty list, which gets its own sentence.
    const current = blocked[0] ?? ready[0] ?? closureSummaries[0];
    return {
      label: "Chiusura contabile guidata",
      recordCount: closureSummaries.length,
      summary: current
        ? `Chiusure analizzate ${closureSummaries.length}: bloccate ${blocked.length}, pronte ${ready.length}, chiuse ${closed.length}. ${current.companyName} ${current.period}: ${current.completionPercentage}% e ${current.blockers.length} blocchi.`
        : "Nessuna checklist di chiusura calcolata nel perimetro autorizzato.",
      action: {
        id: "open-studio-closing",
        label: "Apri chiusura contabile",
        view: "studio",
        tone: toneOf(blocked.length),
      },
    };
  },

  normative_radar: ({ normativeRadar }) => {
    // What does not apply is left out of every number in the summary but stays in `recordCount`.
    // So three records that are all "non_applicabile" give a count of 3 and the sentence that
    // nothing is open.
    const active = normativeRadar.filter(({ status }) => status !== "non_applicabile");
    const critical = active.filter(({ level }) => level === "critica");
    const high = active.filter(({ level }) => level === "alta");
    // Newness and level are independent: one critical new impact is in both counts, so they do not
    // add up to the active ones.
    const fresh = active.filter(({ status }) => status === "nuovo");
    const top = critical[0] ?? high[0] ?? active[0];
    return {
      label: "Radar normativo",
      recordCount: normativeRadar.length,
      summary: top
        ? `Impatti aperti ${active.length}: nuovi ${fresh.length}, critici ${critical.length}, alti ${high.length}. Priorita: ${top.title}. Fonte ${top.authority}, regola ${top.ruleVersion}.`
        : "Nessun impatto normativo aperto generato dai dati autorizzati.",
      action: {
        id: "open-normative-radar",
        label: "Apri Radar normativo",
        view: "studio",
        tone: toneOf(critical.length + high.length),
      },
    };
  },

  // Without security data the events are an empty list and the failures 0. A Core that is not
  // connected is a warning by itself, even with no failures.
  core_sync: ({ core, security }) => {
    const events = security?.recentEvents ?? [];
    const failures = events.filter(({ status }) => status === "failure").length;
    return {
      label: "Stato Core e sicurezza",
      recordCount: events.length,
      summary: `Core ${core.connected ? "collegato" : "non confermato"}, revisione ${core.revision ?? "non disponibile"}, eventi di sicurezza falliti visibili ${failures}.`,
      action: { ...places.sicurezza, tone: core.connected ? toneOf(failures) : "warning" },
    };
  },
};

/** Where the user does his work: a firm's professional among his clients, everybody else on the board. */
function workPlace(
  { operationalRole }: AiContext,
  inStudio: string,
  onBoard: string,
): Pick<AiAction, "label" | "view"> {
  return operationalRole === "commercialista" ? { label: inStudio, view: "studio" } : { label: onBoard, view: "tasks" };
}

/**
 * The argument is a number of alarms, so callers may pass a sum; only zero or less gives
 * "primary".
 */
function toneOf(alarms: number): AiAction["tone"] {
  return alarms > 0 ? "warning" : "primary";
}

/** 1234.5 as "1.234,50 EUR". */
function money(amount: number): string {
  return `${formatAmount(amount)} EUR`;
}
