/*
 * Works out one row per active user with the requests, cards and closure tasks that wait for him,
 * and a score to sort by. The open work is first gathered per company by openWork; workloads then
 * picks from the companies each user belongs to what falls to him, by his id or by the role
 * derived from the names of his roles. Work that waits for a role can count for several users at
 * once, so the rows don't add up to the total of open work.
 */
import type {
  CompanySelection,
  KanbanCard,
  OperationalRole,
  Role,
  Snapshot,
  StudioClosureTask,
  StudioDocumentRequest,
  TeamWorkloadRow,
  UserAccount,
} from "../../../shared/contracts";
import { addDaysIso, todayUtc } from "../../../shared/dates";
import { compareItalian } from "../../../shared/lists";
import { isDocumentSettled, isKanbanClosed } from "../../../shared/studio";
import { recordsById, remembered } from "../../storage/remember";
import { type Reach, reachedCompanyIds } from "../common/company-scope";
import { companyFigures } from "../common/figures";
import { withHolder } from "../common/holders";

/** How much waits for each user who works for the companies, the most burdened first. */
export function computeStudioTeamWorkload(
  data: Snapshot,
  scope: Reach,
  { companyId }: CompanySelection,
): TeamWorkloadRow[] {
  const work = reachedCompanyIds(data, scope, companyId).map((id) => openWork(data, id));
  return workloads(data.users, data.roles, ...work);
}

/** The open work of one company, each piece with whom it waits for. */
interface OpenWork {
  companyId: string;
  requests: StudioDocumentRequest[];
  cards: KanbanCard[];
  tasks: StudioClosureTask[];
}

const openWork = companyFigures(
  ["studioDocumentRequests", "kanbanCards", "studioClosureTasks"],
  ({ studioDocumentRequests, kanbanCards, studioClosureTasks }, companyId): OpenWork => ({
    companyId,
    requests: studioDocumentRequests.filter(({ status }) => !isDocumentSettled(status)),
    cards: kanbanCards.filter(({ status }) => !isKanbanClosed(status)),
    tasks: studioClosureTasks.filter(({ status }) => status !== "completata"),
  }),
);

/**
 * Inactive users and those without any of the reached companies get no row, while a user who has
 * such a company but no work gets one with zeros. A closure task assigned to nobody counts for
 * each user of its company. Equal scores are ordered by name.
 */
const workloads = remembered((users: UserAccount[], roles: Role[], ...companies: OpenWork[]) =>
  users
    .filter(({ active }) => active)
    .map((user) => ({ user, work: companies.filter(({ companyId }) => user.companyIds.includes(companyId)) }))
    .filter(({ work }) => work.length > 0)
    .map(({ user, work }): TeamWorkloadRow => {
      const role = mainRoleForUser(roles, user);
      return {
        userId: user.id,
        userName: user.fullName,
        roleLabel: roleNamesForUser(roles, user).join(", ") || "Collaboratore",
        companyIds: work.map(({ companyId }) => companyId),
        ...loadOf(
          work.flatMap(({ requests }) => requests.filter(({ assignedUserId }) => assignedUserId === user.id)),
          work.flatMap(({ cards }) => cards.filter((card) => waitsFor(withHolder({ users }, card), user, role))),
          work.flatMap(({ tasks }) => tasks.filter(({ assignedTo }) => !assignedTo || assignedTo === role)),
        ),
      };
    })
    .sort((one, other) => other.loadScore - one.loadScore || compareItalian(one.userName, other.userName)),
);

/** What waits for a role and for nobody by name may fall to each who has it. */
function waitsFor({ assignedUserId, assignee }: KanbanCard, { id }: UserAccount, role: OperationalRole): boolean {
  // A named user settles it, whatever role the card mentions. The role nessuno is ruled out, or
  // users without a recognised role would collect the cards meant for nobody.
  return assignedUserId ? assignedUserId === id : assignee === role && role !== "nessuno";
}

function loadOf(requests: StudioDocumentRequest[], cards: KanbanCard[], tasks: StudioClosureTask[]) {
  const today = todayUtc();
  const dueDates = [...requests, ...cards, ...tasks].flatMap(({ dueDate }) => dueDate || []).sort();
  const overdueItems = dueDates.filter((date) => date < today).length;
  // Both ends count, so today and the seventh day from now are in; earlier days are overdue
  // instead.
  const due7Items = dueDates.filter((date) => date >= today && date <= addDaysIso(today, 7)).length;
  // Urgency comes on top of the points for the kind. Two requests, a card and a task, with one of
  // the four overdue and two due within the week, score 6 + 2 + 4 + 5 + 4 = 21.
  return {
    assignedRequests: requests.length,
    openKanbanCards: cards.length,
    openClosureTasks: tasks.length,
    overdueItems,
    due7Items,
    loadScore: 3 * requests.length + 2 * cards.length + 4 * tasks.length + 5 * overdueItems + 2 * due7Items,
    nextDueDate: dueDates[0],
  };
}

function roleNamesForUser(roles: Role[], { roleIds }: UserAccount): string[] {
  const known = recordsById(roles);
  // A role id that isn't among the roles is skipped.
  return roleIds.flatMap((id) => known.get(id)?.name || []);
}

/**
 * The order decides when several words fit: a role named "Studio Admin" gives commercialista,
 * because studio stands before admin. The words must be in lower case, like the names they are
 * sought in.
 */
const mainRoles: [word: string, role: OperationalRole][] = [
  ["commercialista", "commercialista"],
  ["studio", "commercialista"],
  ["contabile", "contabile"],
  ["admin", "admin"],
  ["operatore", "cliente"],
];

/** As whom a user takes up what waits for a role: the first of these that the names of his roles speak of. */
function mainRoleForUser(roles: Role[], user: UserAccount): OperationalRole {
  const names = roleNamesForUser(roles, user).join(" ").toLowerCase();
  return mainRoles.find(([word]) => names.includes(word))?.[1] ?? "nessuno";
}
