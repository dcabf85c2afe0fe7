import {
  canSeeStudioPrivate,
  hasSupportOperatorRole,
  isProfessionalUser,
  sessionHasPermission,
} from "../../../shared/authorization";
import type {
  KanbanCard,
  ProfessionalNote,
  Role,
  Scope,
  Snapshot,
  StudioDocumentRequest,
  UserAccount,
} from "../../../shared/contracts";

// What only services ask of a user's roles.

export function canManageStudioWorkflow(scope: Scope): boolean {
  return canSeeStudioPrivate(scope) || sessionHasPermission(scope, "accounting:manage");
}

export function assertStudioWorkflowAccess(scope: Scope): void {
  if (canManageStudioWorkflow(scope)) return;
  throw new Error("Solo contabili, commercialisti e amministratori autorizzati possono completare il flusso Studio.");
}

export function canManageSupport(scope: Scope): boolean {
  return sessionHasPermission(scope, "support:manage");
}

export function assertSupportManagement(scope: Scope): void {
  if (!canManageSupport(scope)) throw new Error("Operazione riservata agli operatori Customer Care autorizzati.");
}

export function canManageSupportAccount(roles: Role[], user: UserAccount): boolean {
  const granted = roles.some(
    (role) => user.roleIds.includes(role.id) && role.permissionCodes.includes("support:manage"),
  );
  return user.active && (granted || hasSupportOperatorRole(user.roleIds));
}

/** Runs the installation. */
export function isActiveSuperAdmin(user: UserAccount): boolean {
  return user.active && user.scope === "platform" && user.roleIds.includes("role-platform");
}

/** Whether a user may change what all companies of the installation share: none of several may do so for the others. */
export function mayChangeShared({ companies }: Pick<Snapshot, "companies">, scope: Scope): boolean {
  return scope.scope === "platform" || companies.length < 2;
}

/** The mailbox and its credentials belong to the company, not to the firm that keeps its books. */
export function isStudioPecRestricted(scope: Scope): boolean {
  return isProfessionalUser(scope);
}

export function assertPecOperationalAccess(scope: Scope): void {
  if (!isStudioPecRestricted(scope)) return;
  throw new Error(
    "La casella PEC e le relative credenziali sono gestite dall'azienda. Nello Studio sono disponibili solo gli esiti operativi necessari al controllo professionale.",
  );
}

type StudioWork = Pick<KanbanCard | StudioDocumentRequest, "visibility">;

/** Some cards and document requests the firm keeps to itself. */
export function isShownTo(seesPrivate: boolean, { visibility }: StudioWork): boolean {
  return visibility !== "solo_studio" || seesPrivate;
}

export function canSeeStudioWork(scope: Scope, work: StudioWork): boolean {
  return isShownTo(canSeeStudioPrivate(scope), work);
}

export function canSeeProfessionalNote(scope: Scope, { visibility }: Pick<ProfessionalNote, "visibility">): boolean {
  return visibility === "cliente" || canSeeStudioPrivate(scope);
}
