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

const workloads = remembered((users: UserAccount[], roles: Role[], ...companies: OpenWork[]) => {
  const team = users.filter(({ active }) => active).map((user) => ({ user, role: mainRoleForUser(roles, user) }));
  const shared = companies.map((work) => waitingForRoles(work, team));
  const given = team
    .map(({ user }) => ({ user, work: companies.filter(({ companyId }) => user.companyIds.includes(companyId)) }))
    .filter(({ work }) => work.length > 0)
    .map(({ user, work }) => {
      const requests = work.flatMap((one) => one.requests.filter(({ assignedUserId }) => assignedUserId === user.id));
      const cards = work.flatMap((one) => one.cards.filter(({ assignedUserId }) => assignedUserId === user.id));
      const alone = shared.flatMap((one) => one.filter(({ userId }) => userId === user.id));
      return {
        userId: user.id,
        userName: user.fullName,
        roleLabel: roleNamesForUser(roles, user).join(", ") || "Collaboratore",
        companyIds: work.map(({ companyId }) => companyId),
        ...loadOf(
          requests,
          [...cards, ...alone.flatMap((one) => one.cards)],
          alone.flatMap((one) => one.tasks),
        ),
      };
    });
  const free = shared.flatMap((one) => one.filter(({ userId }) => userId === ""));
  const unassigned = {
    userId: "",
    userName: "Da assegnare",
    roleLabel: "Lavoro senza un incaricato",
    companyIds: [...new Set(free.map(({ companyId }) => companyId))],
    ...loadOf(
      [],
      free.flatMap(({ cards }) => cards),
      free.flatMap(({ tasks }) => tasks),
    ),
  };
  return [...given, ...(free.length > 0 ? [unassigned] : [])].sort(
    (one, other) => other.loadScore - one.loadScore || compareItalian(one.userName, other.userName),
  );
});

interface RoleWork extends Pick<OpenWork, "companyId" | "cards" | "tasks"> {
  /** The only one who has the role at this company; nobody where it is shared. */
  userId: string;
}

/** What waits for a role and for nobody by name: it counts once, and for him who is alone in that role. */
function waitingForRoles({ companyId, cards, tasks }: OpenWork, team: { user: UserAccount; role: OperationalRole }[]) {
  const free = cards.filter(({ assignedUserId }) => !assignedUserId);
  const roleOfTask = ({ assignedTo }: StudioClosureTask) => assignedTo || "commercialista";
  const roles = new Set([...free.map(({ assignee }) => assignee), ...tasks.map(roleOfTask)]);
  return [...roles].map((role): RoleWork => {
    const able = team.filter((one) => one.role === role && one.user.companyIds.includes(companyId));
    return {
      companyId,
      userId: able.length === 1 ? able[0]!.user.id : "",
      cards: free.filter(({ assignee }) => assignee === role),
      tasks: tasks.filter((task) => roleOfTask(task) === role),
    };
  });
}

function loadOf(requests: StudioDocumentRequest[], cards: KanbanCard[], tasks: StudioClosureTask[]) {
  const today = todayUtc();
  const dueDates = [...requests, ...cards, ...tasks].flatMap(({ dueDate }) => dueDate || []).sort();
  const overdueItems = dueDates.filter((date) => date < today).length;
  const due7Items = dueDates.filter((date) => date >= today && date <= addDaysIso(today, 7)).length;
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
  return roleIds.flatMap((id) => known.get(id)?.name || []);
}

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
