/*
 * Lists, moves, assigns and deletes the cards of the kanban board. Each change first fetches its
 * card through requireCard, which checks reach and studio visibility, then checks the right to the
 * action, and only then writes. Taking a card locks it to one user, and otherHolder reads that
 * lock when somebody else tries.
 */
import { canManageKanbanWorkflow, hasRole } from "../../../shared/authorization";
import type {
  Commands,
  CompanySelection,
  KanbanCard,
  KanbanStatus,
  OperationalRole,
  Scope,
  Snapshot,
} from "../../../shared/contracts";
import { descending } from "../../../shared/lists";
import { reading } from "../../storage/draft";
import { canSeeStudioWork } from "../common/access";
import { userName } from "../common/audit";
import { auditCard, closingTimes, moveCard, withStep } from "../common/card-steps";
import { reachedRecord, reachedRecords } from "../common/company-scope";
import { cardInHand } from "../common/holders";

export function listKanbanCards(data: Snapshot, scope: Scope, { companyId }: CompanySelection): KanbanCard[] {
  // The filter builds a new array, so sorting leaves the stored order alone. A card without
  // updatedAt gets an empty key, which is below any date.
  return reachedRecords(data.kanbanCards, scope, companyId)
    .filter((card) => canSeeStudioWork(scope, card))
    .map((card) => cardInHand(data, card))
    .sort(
      descending(
        ({ updatedAt }) => updatedAt ?? "",
        ({ createdAt }) => createdAt,
      ),
    );
}

/**
 * The last argument completes the message: "modificabile" gives "Scheda privata studio non
 * modificabile."
 */
function requireCard(draft: Snapshot, scope: Scope, cardId: string, denied: string): KanbanCard {
  const card = reachedRecord(draft.kanbanCards, scope, cardId, "Scheda non trovata.");
  if (!canSeeStudioWork(scope, card)) throw new Error(`Scheda privata studio non ${denied}.`);
  return card;
}

export function moveKanbanCard(
  draft: Snapshot,
  scope: Scope,
  { cardId, status }: Commands["kanban.moveCard"]["payload"],
): KanbanCard {
  const card = requireCard(draft, scope, cardId, "modificabile");
  assertKanbanStatusChangeAllowed(scope, card, status);
  moveCard(draft, scope, card, status);
  return card;
}

/** Clients complete what waits for them; all else is moved by those who manage the board. */
function assertKanbanStatusChangeAllowed(scope: Scope, card: KanbanCard, next: KanbanStatus): void {
  if (canManageKanbanWorkflow(scope)) return;
  // actionRequiredTo outweighs assignee: a client can't complete a card assigned to cliente while
  // it requires action from contabile.
  const waitsFor = card.actionRequiredTo || card.assignee;
  if (next === "done" && card.visibility === "cliente_studio" && waitsFor === "cliente") return;
  throw new Error(
    "Puoi completare soltanto le attivita visibili per cui e richiesta un'azione al cliente. Per gli altri passaggi interviene lo Studio.",
  );
}

/** Puts a card into the user's hands: from then on nobody else takes it. */
export function takeKanbanCard(
  draft: Snapshot,
  scope: Scope,
  { cardId }: Commands["kanban.takeCard"]["payload"],
): KanbanCard {
  const card = requireCard(draft, scope, cardId, "accessibile");
  if (!canManageKanbanWorkflow(scope)) {
    throw new Error("La presa in carico e riservata a contabili, commercialisti e amministratori autorizzati.");
  }
  // The holder is judged, and the time of taking read, before anything is written. Taking one's
  // own card again passes and keeps the first takenInChargeAt.
  const before = cardInHand(draft, reading(card));
  const holder = otherHolder(scope, before);
  if (holder) throw new Error(`Scheda gia presa in carico da ${holder}.`);

  const now = new Date().toISOString();
  const role = roleOnBoard(scope);
  const takenInChargeByName = userName(draft, scope.id);
  const note = "Presa in carico registrata e assegnazione bloccata.";
  // The whole object is built before the card is touched, so the history still sees the old
  // status: a done card records a step from done to taken. closingTimes is spread first, so that
  // the fields after it win.
  Object.assign(card, {
    ...closingTimes("taken", card, now),
    history: withStep(
      draft,
      scope,
      card.history,
      { action: "taken", fromStatus: card.status, toStatus: "taken", note },
      now,
    ),
    status: "taken",
    assignee: role,
    actionRequiredTo: role,
    assignedUserId: scope.id,
    takenInChargeByUserId: scope.id,
    takenInChargeByName,
    takenInChargeAt: before.takenInChargeAt ?? now,
    assignmentLocked: true,
    updatedAt: now,
  } satisfies Partial<KanbanCard>);
  auditCard(draft, scope, "ticketTaken", card, `${card.code || card.id} preso in carico da ${takenInChargeByName}.`);
  return card;
}

/** Who else has taken a card in charge. */
export function otherHolder(
  scope: Scope,
  { assignmentLocked, takenInChargeByUserId, takenInChargeByName }: KanbanCard,
): string | undefined {
  // Without the lock a card counts as free, even if it names somebody, and one's own lock is no
  // obstacle.
  if (!assignmentLocked || takenInChargeByUserId === scope.id) return undefined;
  return takenInChargeByName || "un altro operatore";
}

/**
 * The first match counts: with both roles a user acts as commercialista, with neither as admin. As
 * admin is also the fallback, the right to manage the board has to be checked before.
 */
function roleOnBoard(scope: Scope): OperationalRole {
  if (hasRole(scope, "role-studio")) return "commercialista";
  return hasRole(scope, "role-accountant") ? "contabile" : "admin";
}

export function deleteKanbanCard(
  draft: Snapshot,
  scope: Scope,
  { cardId }: Commands["kanban.deleteCard"]["payload"],
): { cardId: string } {
  const card = requireCard(draft, scope, cardId, "eliminabile");
  if (!canManageKanbanWorkflow(scope)) {
    throw new Error("Solo contabili, commercialisti e amministratori possono eliminare una scheda operativa.");
  }
  // The audit entry is written while the card is still in the draft; afterwards only its id is
  // returned.
  auditCard(draft, scope, "ticketDeleted", card, `${card.code || card.id} - ${card.title} eliminato.`);
  draft.kanbanCards = reading(draft.kanbanCards).filter(({ id }) => id !== cardId);
  return { cardId };
}
