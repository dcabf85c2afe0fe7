/*
 * Turns the daily priorities of the visible companies into proposals, and an approved proposal
 * into a card of the activity board. Proposals are not stored: each render and each approval
 * builds the list anew from the state, so the id has to come out the same both times. The approve
 * button carries that id, and the card created from it carries a tag made of the same id. On the
 * next build that tag finds the card again, and the proposal then shows as decided.
 */
import type { Company, KanbanCard, ViewId } from "../../shared/contracts";
import { addDaysIso, todayUtc } from "../../shared/dates";
import { formatDate } from "../../shared/format";
import { ascending } from "../../shared/lists";
import { remembered } from "../../shared/remember";
import { storeCard } from "../kanban/changes";
import { isProfessionalUser, ownRole, showsSeveralCompanies, visibleCompanies } from "../records/access";
import { kanbanRoles } from "../records/labels";
import { appState } from "../records/state";
import { openEntityDetail } from "../shell/detail";
import { steady } from "../shell/steady";
import { canOpenView } from "../shell/views";
import { emptyState, type Item, items, pill } from "../ui/components";
import { type Content, html, type Markup } from "../ui/html";
import { buildDailyPriorities, type DailyPriority, recordsOf } from "./priorities";

/** A priority of one company that a user can turn into a card of the activity board. */
interface AutopilotProposal extends DailyPriority {
  company: Company;
  dueDate: string;
  /** The card that already follows it. */
  card: KanbanCard | undefined;
}

/**
 * Cuts only the rows that are drawn; an approval searches the whole list.
 */
const longestPlan = 5;

/**
 * A Map keeps the last value set for a key, so the reversed order lets the first card of the list
 * win. With cards A and B under one tag, B is set first and A replaces it. The copy made by
 * toReversed leaves the order in the state as it was.
 */
const cardsByTag = remembered(
  (cards: KanbanCard[]) =>
    new Map(cards.toReversed().flatMap((card) => card.tags.map((tag): [string, KanbanCard] => [tag, card]))),
);

/** What nobody has decided on yet, the most urgent first; then what is on the board already. Each names one company. */
function buildAutopilotProposals(): AutopilotProposal[] {
  const cards = cardsByTag(appState.kanbanCards);
  const proposals = visibleCompanies().flatMap((company) =>
    buildDailyPriorities(recordsOf(company)).map((priority) => {
      // The company belongs to the id, since two companies can have the same priority. Cards
      // already stored hold this form in their tags: another form would no longer find them.
      const id = `${company.id}:${priority.id}`;
      // Approved on the 10th, a red one is due on the 11th, the others on the 13th.
      const dueDate = addDaysIso(todayUtc(), priority.tone === "red" ? 1 : 3);
      // The id has to follow the spread, or the priority's own id would replace the one with the
      // company.
      return { ...priority, id, company, dueDate, card: cards.get(tagOf(id)) };
    }),
  );
  // Of each kind the first before the second of any: what all companies lack leaves room for the rest.
  const ofKind = new Map<number, number>();
  // Undecided proposals of ranks 1, 1 and 2 get the turns 0, 1 and 0, so the list runs rank 1,
  // rank 2, then the second of rank 1. One with a card gets an infinite turn and goes behind them.
  const placed = proposals.map((proposal) => {
    const turn = proposal.card ? Number.POSITIVE_INFINITY : (ofKind.get(proposal.rank) ?? 0);
    // A proposal with a card uses up no turn, so the next undecided one of its rank moves forward.
    if (!proposal.card) ofKind.set(proposal.rank, turn + 1);
    return { proposal, turn };
  });
  return placed
    .sort(
      ascending(
        ({ turn }) => turn,
        ({ proposal }) => proposal.rank,
      ),
    )
    .map(({ proposal }) => proposal);
}

/**
 * Both the search for a card and its creation use this, which keeps the two in step.
 */
function tagOf(proposalId: string): string {
  return `autopilota:${proposalId}`;
}

/** What is to be done first, row by row. A click leads to the data; the button makes a card of it. */
export function renderPlan(): Content {
  const { rows } = steady("daily-plan", buildAutopilotProposals(), ({ id }) => id);
  return html`
    <div data-list="daily-plan">
      ${items(
        "Piano operativo verificabile",
        rows.slice(0, longestPlan).map(renderProposal),
        emptyState({
          title: "Nessuna proposta urgente",
          text: "Sui dati disponibili non risultano azioni prioritarie da trasformare in attivita.",
        }),
      )}
    </div>`;
}

/** What leads to a view with the books of a company, as attributes. */
export function opensFor(companyId: string, view: ViewId): Markup | false {
  // False stands for no way there. The company is named only for users who see several.
  if (!canOpenView(view)) return false;
  if (!showsSeveralCompanies()) return html`data-view="${view}"`;
  return html`data-studio-open-view="${view}" data-company-id="${companyId}"`;
}

function renderProposal(proposal: AutopilotProposal): Item {
  const { id, title, detail, impact, company, view, tone, dueDate, card } = proposal;
  return {
    key: id,
    title,
    note: html`${showsSeveralCompanies() && `${company.ragioneSociale}: `}${detail} ${impact}`,
    opens: opensFor(company.id, view),
    end: html`${card ? undefined : pill(tone, `entro ${formatDate(dueDate)}`)}${renderDecision(proposal)}`,
  };
}

/**
 * With a card the button opens that card; without one it asks for approval under the proposal's
 * id.
 */
function renderDecision({ id, professional, card }: AutopilotProposal): Content {
  if (card) {
    const isDone = card.status === "done";
    return html`
      <span class="muted">${isDone ? "Completata" : "Approvata"}</span>
      <button type="button" class="button small" data-detail="kanban-card" data-id="${card.id}">${isDone ? "Vedi esito" : "Apri attivita"}</button>`;
  }
  const check = professional ? "Verifica professionale" : "Verifica operativa";
  return html`
    <button
      type="button"
      class="button small"
      data-action="approve-autopilot"
      data-id="${id}"
      title="Responsabile: ${kanbanRoles[ownRole()]}. Controllo: ${check}. Nessuna operazione fiscale viene eseguita automaticamente: l'utente approva e il professionista valida quando necessario."
    >
      Approva attivita
    </button>`;
}

/** Creates the card that follows a proposal. It never carries out what the proposal speaks of. */
export async function approveAutopilotProposal(proposalId: string): Promise<void> {
  // The data may have changed since the button was drawn, so the id can be gone by now.
  const proposal = buildAutopilotProposals().find(({ id }) => id === proposalId);
  if (!proposal) throw new Error("La proposta non e piu disponibile. Ricarica i dati e riprova.");
  const { company, title, detail, impact, actionLabel, professional, tone, dueDate } = proposal;
  // A second approval opens the existing card instead of storing another with the same tag.
  if (proposal.card) {
    openEntityDetail("kanban-card", proposal.card.id);
    return;
  }
  const approvedBy = appState.session?.fullName ?? "Utente Telvara";
  await storeCard({
    companyId: company.id,
    title: `Autopilota - ${title}`,
    description: [
      "Origine: Kelvo Autopilota verificabile.",
      `Situazione: ${detail}`,
      `Impatto: ${impact}`,
      `Prossima azione consigliata: ${actionLabel}.`,
      `Approvata da: ${approvedBy} il ${new Date().toISOString()}.`,
      professional
        ? "Il caso richiede controllo del professionista prima della chiusura."
        : "Il caso richiede conferma operativa prima della chiusura.",
      "Nessuna operazione fiscale e stata eseguita automaticamente.",
    ].join("\n"),
    status: "todo",
    priority: tone === "red" ? "critical" : "high",
    // Whoever works on this data.
    assignee: ownRole(),
    visibility: isProfessionalUser() ? "solo_studio" : "cliente_studio",
    dueDate,
    tags: ["autopilota", tagOf(proposalId), professional ? "verifica-professionale" : "verifica-operativa"],
    linkedEntityType: "none",
    linkedEntityId: "",
    checklist: [
      "Controlla le prove indicate dall'Autopilota",
      actionLabel,
      professional ? "Registra l'esito della verifica professionale" : "Conferma l'esito operativo",
    ].map((text) => ({ text, done: false })),
    comments: [],
    attachments: [],
  });
  // Set after the awaited store, so a failed one leaves no notice of success.
  appState.notice = "Attivita approvata e tracciata nella bacheca.";
}
