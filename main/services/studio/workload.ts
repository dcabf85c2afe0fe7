import type {
  CompanySelection,
  OperationalRole,
  Role,
  Snapshot,
  TeamWorkloadRow,
  UserAccount,
} from "../../../shared/contracts";
import { addDaysIso, todayUtc } from "../../../shared/dates";
import { compareItalian } from "../../../shared/lists";
import { isDocumentSettled, isKanbanClosed } from "../../../shared/studio";
import { recordsById } from "../../storage/remember";
import { type Reach, reachedCompanyIds } from "../common/company-scope";
import { companyFigures } from "../common/figures";

/** How much waits for each user who works for the companies, the most burdened first. */
export function computeStudioTeamWorkload(
  data: Snapshot,
  scope: Reach,
  { companyId }: CompanySelection,
): TeamWorkloadRow[] {
  const covered = new Set(reachedCompanyIds(data, scope, companyId));
  return data.users
    .map((user) => ({ user, companyIds: user.companyIds.filter((id) => covered.has(id)) }))
    .filter(({ user, companyIds }) => user.active && companyIds.length > 0)
    .map(({ user, companyIds }) => workloadOf(data, user, companyIds))
    .sort((one, other) => other.loadScore - one.loadScore || compareItalian(one.userName, other.userName));
}

/** The open work of one company, each piece with whom it waits for. */
const openWork = companyFigures(
  ["studioDocumentRequests", "kanbanCards", "studioClosureTasks"],
  ({ studioDocumentRequests, kanbanCards, studioClosureTasks }) => ({
    requests: studioDocumentRequests.filter(({ status }) => !isDocumentSettled(status)),
    cards: kanbanCards.filter(({ status }) => !isKanbanClosed(status)),
    tasks: studioClosureTasks.filter(({ status }) => status !== "completata"),
  }),
);

function workloadOf(data: Snapshot, user: UserAccount, companyIds: string[]): TeamWorkloadRow {
  const role = mainRoleForUser(data, user);
  const work = companyIds.map((companyId) => openWork(data, companyId));
  const requests = work.flatMap((one) => one.requests.filter(({ assignedUserId }) => assignedUserId === user.id));
  const cards = work.flatMap((one) =>
    one.cards.filter(({ assignedUserId, assignee }) => assignedUserId === user.id || assignee === role),
  );
  const tasks = work.flatMap((one) => one.tasks.filter(({ assignedTo }) => !assignedTo || assignedTo === role));

  const today = todayUtc();
  const dueDates = [...requests, ...cards, ...tasks].flatMap(({ dueDate }) => dueDate || []).sort();
  const overdueItems = dueDates.filter((date) => date < today).length;
  const due7Items = dueDates.filter((date) => date >= today && date <= addDaysIso(today, 7)).length;
  return {
    userId: user.id,
    userName: user.fullName,
    roleLabel: roleNamesForUser(data, user).join(", ") || "Collaboratore",
    companyIds,
    assignedRequests: requests.length,
    openKanbanCards: cards.length,
    openClosureTasks: tasks.length,
    overdueItems,
    due7Items,
    loadScore: 3 * requests.length + 2 * cards.length + 4 * tasks.length + 5 * overdueItems + 2 * due7Items,
    nextDueDate: dueDates[0],
  };
}

type Roles = { roles: Role[] };

function roleNamesForUser(data: Roles, { roleIds }: UserAccount): string[] {
  const roles = recordsById(data.roles);
  return roleIds.flatMap((id) => roles.get(id)?.name || []);
}

const mainRoles: [word: string, role: OperationalRole][] = [
  ["commercialista", "commercialista"],
  ["studio", "commercialista"],
  ["contabile", "contabile"],
  ["admin", "admin"],
  ["operatore", "cliente"],
];

/** As whom a user takes up what waits for a role: the first of these that the names of his roles speak of. */
function mainRoleForUser(data: Roles, user: UserAccount): OperationalRole {
  const names = roleNamesForUser(data, user).join(" ").toLowerCase();
  return mainRoles.find(([word]) => names.includes(word))?.[1] ?? "nessuno";
}
