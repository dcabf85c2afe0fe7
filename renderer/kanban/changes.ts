import type { Commands, KanbanCard, KanbanStatus } from "../../shared/contracts";
import { formatDateTime } from "../../shared/format";
import { recordById } from "../records/records";
import { appState } from "../records/state";
import { failureMessage, telvara } from "../shell/bridge";
import { loadAppData } from "../shell/loader";
import { endModal } from "../shell/modals";
import { confirmed } from "../ui/components";

/** Shows a card as it is now. What has changed last stands first, as in the archive. */
function showCard(card: KanbanCard): void {
  appState.kanbanCards = [card, ...appState.kanbanCards.filter(({ id }) => id !== card.id)];
}

let upToDate: ReturnType<typeof setTimeout> | undefined;

/** Whatever counts the cards follows by itself, once the user pauses. */
function bringUpToDate(): void {
  clearTimeout(upToDate);
  upToDate = setTimeout(() => loadAppData({ sync: false, silent: true }), 1000);
}

export async function storeCard(payload: Commands["kanban.upsertCard"]["payload"]): Promise<KanbanCard> {
  const card = await telvara.command("kanban.upsertCard", payload);
  showCard(card);
  bringUpToDate();
  return card;
}

// Moving

interface Move {
  status: KanbanStatus;
  /** The card as the archive has it. */
  stored: KanbanCard;
}

/** The last move of each card whose answer is awaited. */
const moves = new Map<string, Move>();

/** Cards stand where they have been moved to, also when they come anew meanwhile. */
export function showMoves(): void {
  for (const [id, { status }] of moves) {
    const card = recordById(appState.kanbanCards, id);
    if (card && card.status !== status) showCard({ ...card, status });
  }
}

/** Moves a card at once; a refusal puts it back. */
export async function moveCard(id: string, status: KanbanStatus): Promise<void> {
  const card = recordById(appState.kanbanCards, id);
  if (!card || card.status === status) return;
  const move: Move = { status, stored: moves.get(id)?.stored ?? card };
  moves.set(id, move);
  showMoves();
  try {
    const stored = await telvara.command("kanban.moveCard", { cardId: id, status });
    const last = moves.get(id);
    if (last) last.stored = stored;
  } catch (failure) {
    // The cards of whoever signs in next are none of this user's business.
    if (!failureMessage(failure)) moves.delete(id);
    throw failure;
  } finally {
    // Whoever moves a card step by step sees the last one only.
    if (moves.get(id) === move) {
      moves.delete(id);
      if (recordById(appState.kanbanCards, id)) showCard(move.stored);
    }
  }
  bringUpToDate();
}

// Taking and deleting

export async function takeCard(cardId: string): Promise<void> {
  try {
    const card = await telvara.command("kanban.takeCard", { cardId });
    showCard(card);
    appState.notice = `${card.code} presa in carico da ${card.takenInChargeByName} il ${takenAt(card)}.`;
  } catch (failure) {
    const reason = failureMessage(failure);
    if (!reason) throw failure;
    await loadAppData({ silent: true });
    const card = recordById(appState.kanbanCards, cardId);
    throw new Error(
      card?.takenInChargeByName
        ? `Documento o attivita gia presa in carico da ${card.takenInChargeByName} il ${takenAt(card)}. Solo un amministratore autorizzato puo riassegnarla.`
        : `Impossibile prendere in carico il documento o l'attivita. ${reason}`,
    );
  }
  bringUpToDate();
}

function takenAt({ takenInChargeAt, updatedAt }: KanbanCard): string {
  return formatDateTime(takenInChargeAt ?? updatedAt);
}

export async function deleteCard(cardId: string): Promise<void> {
  if (!(await confirmed({ question: "Eliminare questa scheda dalla bacheca?", yes: "Elimina" }))) return;
  await telvara.command("kanban.deleteCard", { cardId });
  if (appState.detailRecord?.id === cardId) endModal();
  appState.kanbanCards = appState.kanbanCards.filter(({ id }) => id !== cardId);
  appState.notice = "Scheda eliminata dalla bacheca e operazione registrata nell'audit.";
  bringUpToDate();
}
