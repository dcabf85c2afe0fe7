import { workProfile } from "../../shared/authorization";
import type { KanbanCard, OperationalRole } from "../../shared/contracts";
import { addDaysIso, todayUtc } from "../../shared/dates";
import { formatDate } from "../../shared/format";
import { isProfessionalUser } from "../records/access";
import { companyOfBooks } from "../records/active-client";
import { kanbanRoles } from "../records/labels";
import { appState } from "../records/state";
import { telvara } from "../shell/bridge";
import { canOpenDetail, openEntityDetail } from "../shell/detail";
import { canOpenView } from "../shell/views";
import { emptyState, panel, pill, table, twoLines } from "../ui/components";
import { counted } from "../ui/format";
import { html, type Markup } from "../ui/html";
import { icon } from "../ui/icons";
import { buildDailyPriorities, type DailyPriority, recordsOf } from "./priorities";

/** A priority of one company that a user can turn into a card of the activity board. */
interface AutopilotProposal extends DailyPriority {
  companyId: string;
  companyName: string;
  dueDate: string;
  /** The card that already follows it. */
  card: KanbanCard | undefined;
}

const longestPlan = 5;

function buildAutopilotProposals(): AutopilotProposal[] {
  const company = companyOfBooks();
  if (!company) return [];
  return buildDailyPriorities(recordsOf(company))
    .slice(0, longestPlan)
    .map((priority) => {
      const id = `${company.id}:${priority.id}`;
      return {
        ...priority,
        id,
        companyId: company.id,
        companyName: company.ragioneSociale,
        dueDate: addDaysIso(todayUtc(), priority.tone === "red" ? 1 : 3),
        card: appState.kanbanCards.find(({ tags }) => tags.includes(tagOf(id))),
      };
    });
}

function tagOf(proposalId: string): string {
  return `autopilota:${proposalId}`;
}

/** Whoever works on this data: the work goes to the role that the user has himself. */
function assignee(): OperationalRole {
  const profile = appState.session ? workProfile(appState.session) : "cliente";
  return profile === "amministratore" ? "admin" : profile;
}

function stateOf({ card }: AutopilotProposal): string {
  if (!card) return "Da approvare";
  return card.status === "done" ? "Completata" : "Approvata";
}

function renderDecision(proposal: AutopilotProposal): Markup {
  const { id, view, card } = proposal;
  const follows = card && canOpenDetail("kanban-card");
  return html`
    <span class="actions">
      ${canOpenView(view) && html`<button type="button" class="button small" data-view="${view}">Apri dati</button>`}
      ${!card && html`<button type="button" class="button small" data-action="approve-autopilot" data-id="${id}">Approva attivita</button>`}
      ${follows && html`<button type="button" class="button small" data-detail="kanban-card" data-id="${card.id}">${card.status === "done" ? "Vedi esito" : "Apri attivita"}</button>`}
    </span>`;
}

export function renderAutopilotPanel(): Markup {
  const proposals = buildAutopilotProposals();
  const approved = proposals.filter(({ card }) => card).length;
  const open = proposals.filter(({ card }) => card?.status !== "done").length;
  const role = kanbanRoles[assignee()];
  return panel({
    id: "autopilot",
    title: "Piano operativo verificabile",
    description:
      "Kelvo Autopilota trasforma dati, anomalie e scadenze reali in attivita approvabili. Ogni proposta mostra prove, responsabilita e livello di controllo richiesto.",
    tools: html`
      <span aria-label="Riepilogo Autopilota">${counted(proposals.length, "proposta", "proposte")}, ${approved} approvate, ${open} aperte</span>
      <span title="Nessuna operazione fiscale viene eseguita automaticamente: l'utente approva e il professionista valida quando necessario.">${icon("shield-check")}</span>`,
    content: table({
      label: "Proposte",
      rows: proposals,
      key: ({ id }) => id,
      hasButton: true,
      columns: [
        { title: "Proposta", cell: ({ title, detail }) => twoLines(title, detail) },
        {
          title: "Prove usate",
          cell: ({ impact, companyName }) => twoLines(impact, `Azienda analizzata: ${companyName}`),
        },
        {
          title: "Responsabile",
          kind: "fit",
          cell: ({ professional }) => twoLines(role, professional ? "Verifica professionale" : "Verifica operativa"),
        },
        { title: "Entro", kind: "fit", cell: ({ dueDate }) => formatDate(dueDate) },
        {
          title: "Stato",
          kind: "fit",
          cell: (proposal) => (proposal.card ? stateOf(proposal) : pill(proposal.tone, stateOf(proposal))),
        },
        { title: "Decisione", kind: "fit", cell: renderDecision },
      ],
      empty: emptyState({
        title: "Nessuna proposta urgente",
        text: "Sui dati disponibili non risultano azioni prioritarie da trasformare in attivita.",
      }),
    }),
  });
}

/** Creates the card that follows a proposal. It never carries out what the proposal speaks of. */
export async function approveAutopilotProposal(proposalId: string): Promise<void> {
  const proposal = buildAutopilotProposals().find(({ id }) => id === proposalId);
  if (!proposal) throw new Error("La proposta non e piu disponibile. Ricarica i dati e riprova.");
  const { companyId, title, detail, impact, actionLabel, professional, tone, dueDate } = proposal;
  if (proposal.card) {
    openEntityDetail("kanban-card", proposal.card.id);
    return;
  }
  const approvedBy = appState.session?.fullName ?? "Utente Telvara";
  const card = await telvara.command("kanban.upsertCard", {
    companyId,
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
    assignee: assignee(),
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
  appState.kanbanCards = [card, ...appState.kanbanCards];
  appState.notice = "Attivita approvata e tracciata nella bacheca.";
}
