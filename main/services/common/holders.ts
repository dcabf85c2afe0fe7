import type { KanbanCard, Snapshot, UserAccount } from "../../../shared/contracts";
import { remembered } from "../../storage/remember";

// Who has a piece of work in hand. What belongs to somebody who is no longer active belongs to nobody.

/** Who is active, as a text: it stays the same when somebody signs in. */
export const activeUserIds = remembered((users: UserAccount[]) =>
  users
    .flatMap(({ id, active }) => (active ? id : []))
    .sort()
    .join("\n"),
);

const activeUsers = remembered((users: UserAccount[]) => new Set(activeUserIds(users).split("\n")));

export function hasLeft({ users }: Pick<Snapshot, "users">, userId: string | undefined): boolean {
  return Boolean(userId) && !activeUsers(users).has(userId!);
}

/** Work as lists show it: each piece with whoever has it now. */
export function withHolder<Work extends { assignedUserId?: string }>(data: Pick<Snapshot, "users">, work: Work): Work {
  return hasLeft(data, work.assignedUserId) ? unassigned(work) : work;
}

const unassigned = remembered(<Work extends { assignedUserId?: string }>(work: Work) => ({
  ...work,
  assignedUserId: undefined,
  ...("assignedUserName" in work && { assignedUserName: undefined }),
})) as <Work>(work: Work) => Work;

/** A card that can be taken again: nobody has it in charge. */
const untaken = remembered(
  (card: KanbanCard): KanbanCard => ({
    ...card,
    takenInChargeByUserId: undefined,
    takenInChargeByName: undefined,
    takenInChargeAt: undefined,
    assignmentLocked: false,
  }),
);

export function cardInHand(data: Pick<Snapshot, "users">, card: KanbanCard): KanbanCard {
  const held = withHolder(data, card);
  return hasLeft(data, held.takenInChargeByUserId) ? untaken(held) : held;
}
