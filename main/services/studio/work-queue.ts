import { canManageKanbanWorkflow, canSeeStudioPrivate, workProfile } from "../../../shared/authorization";
import type {
  CompanySelection,
  Priority,
  Scope,
  Snapshot,
  WorkItem,
  WorkProfile,
  WorkQueue,
} from "../../../shared/contracts";
import { ascending } from "../../../shared/lists";
import { missingRight } from "../../../shared/rights";
import { cardsGivenTo, priorityWeight } from "../../../shared/studio";
import { isShownTo } from "../common/access";
import { companyItem, scopedCompanyIds, scopeForCompanySelection } from "../common/company-scope";
import { byCompanyName, companyFigures, joined } from "../common/figures";
import { activeUserIds } from "../common/holders";
import { abandonedWork, givenWork, type Work, workCollections, workOn } from "./work-items";

/** What there is to do today for whoever asks, at the companies that he works for. */
export function getWorkQueue(data: Snapshot, scope: Scope, { companyId }: CompanySelection): WorkQueue {
  const selected = scopeForCompanySelection(data, scope, companyId);
  const profile = workProfile(selected);
  const seesPrivate = canSeeStudioPrivate(selected);
  const sends = !missingRight(selected, "invoice.sendSdi");
  const companyIds = scopedCompanyIds(data, selected);
  const active = canManageKanbanWorkflow(selected) ? activeUserIds(data.users) : undefined;
  return queues[profile]([
    ...companyIds.map((id) => companyWork(data, id, profile, seesPrivate, sends)),
    ...companyIds.map((id) => companyGivenWork(data, id, profile, seesPrivate, scope.id, active)),
  ]);
}

/** Whose work each profile sees, and in which order. */
const visibleRoles: Record<WorkProfile, { [Role in WorkProfile]?: number }> = {
  amministratore: { cliente: 1, contabile: 2, commercialista: 2 },
  commercialista: { commercialista: 1, contabile: 2, cliente: 3 },
  contabile: { contabile: 1, cliente: 2 },
  cliente: { cliente: 1 },
};

/** Of a company's own people only who sends its invoices can do anything about those that wait or were refused. */
function concerns({ role, area }: Pick<WorkItem, "role" | "area">, profile: WorkProfile, sends = false): boolean {
  return profile === "cliente" && area === "sdi" ? sends : visibleRoles[profile][role] !== undefined;
}

/** The work of one company, with what there is to see of it. */
export const companyWorkToJudge = companyFigures(
  workCollections,
  (data, _companyId, profile: WorkProfile, seesPrivate: boolean, sends?: boolean): Work[] => {
    const [company] = data.companies;
    if (!company) return [];
    return workOn(data, company, profile, seesPrivate).filter((item) => concerns(item, profile, sends));
  },
);

export const companyWork = companyFigures(
  workCollections,
  (data, companyId, profile: WorkProfile, seesPrivate: boolean, sends?: boolean): WorkItem[] =>
    companyWorkToJudge(data, companyId, profile, seesPrivate, sends).map(({ facts: _, since: __, ...item }) => ({
      ...item,
      ...companyItem(data, companyId),
    })),
);

/**
 * The cards of a company that a user was given himself, as far as he sees them. Who manages the board also has those of
 * people who have left: he names who is `active`.
 */
export const companyGivenWork = companyFigures(
  ["companies", "kanbanCards"],
  (data, companyId, profile: WorkProfile, seesPrivate: boolean, userId: string, active?: string): WorkItem[] => {
    const [company] = data.companies;
    if (!company) return [];
    const cards = data.kanbanCards.filter((card) => isShownTo(seesPrivate, card));
    const present = active?.split("\n");
    const holders = new Set(cards.flatMap(({ assignedUserId }) => assignedUserId || []));
    const left = [...holders].filter((id) => present && !present.includes(id));
    return [
      ...cardsGivenTo(cards, userId).map((card) => givenWork(card, profile)),
      ...left.flatMap((id) => cardsGivenTo(cards, id)).map((card) => abandonedWork(card, profile)),
    ].map((work) => ({ ...work, companyId, companyName: company.ragioneSociale }));
  },
);

function queueOf(profile: WorkProfile) {
  return joined((companies: WorkItem[][]): WorkQueue => {
    const items = companies
      .toSorted(byCompanyName)
      .flat()
      .sort(
        ascending(
          ({ priority }) => -priorityWeight(priority),
          ({ cardId, role }) => (cardId ? 0 : (visibleRoles[profile][role] ?? 0)),
        ),
      );
    const count = (priority: Priority) => items.filter((item) => item.priority === priority).length;
    return {
      profile,
      generatedAt: new Date().toISOString(),
      totals: { critical: count("critical"), high: count("high"), medium: count("medium"), low: count("low") },
      items,
    };
  });
}

const queues: Record<WorkProfile, ReturnType<typeof queueOf>> = {
  amministratore: queueOf("amministratore"),
  commercialista: queueOf("commercialista"),
  contabile: queueOf("contabile"),
  cliente: queueOf("cliente"),
};
