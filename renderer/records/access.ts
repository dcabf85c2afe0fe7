/*
 * Answers what the current session may see and do, so that screens can offer only that. Each
 * function reads `appState` when called and keeps nothing, so a change of session shows at the
 * next call. Checks on scope, role, permission and enabled module are the base, and the rules for
 * single areas combine them: where a module is asked for, no permission makes up for its absence.
 * The same session also decides which companies the user sees, on which the choice of a client and
 * of the open books builds.
 */
import {
  canManageKanbanWorkflow,
  canSeeStudioPrivate,
  isProfessionalUser as isProfessional,
  sessionHasPermission,
  hasRole as sessionHasRole,
  workProfile,
} from "../../shared/authorization";
import type {
  AreaModule,
  CommandName,
  Company,
  Invoice,
  OperationalRole,
  PermissionCode,
  QueryName,
  RoleId,
  WorkProfile,
} from "../../shared/contracts";
import { type GuardedRequest, mayCorrectPurchase, missingRight } from "../../shared/rights";
import { appState } from "./state";

// What the session may do. The main process refuses the rest anyway; here it isn't even offered.

export function isPlatformUser(): boolean {
  // False without a session too, so "not a platform user" does not mean "a company user".
  return appState.session?.scope === "platform";
}

function isCompanyUser(): boolean {
  return appState.session?.scope === "company";
}

function hasRole(...roleIds: RoleId[]): boolean {
  return sessionHasRole(appState.session, ...roleIds);
}

/** Of several permissions one suffices. */
export function hasPermissionCode(...codes: PermissionCode[]): boolean {
  // Called with no codes it answers false, since `some` finds nothing in an empty list.
  return codes.some((code) => sessionHasPermission(appState.session, code));
}

/**
 * Without a session nothing may be asked. The cast only satisfies the compiler: at run time every
 * name goes to `missingRight` as it is.
 */
export function mayAsk(request: QueryName | CommandName): boolean {
  return appState.session !== undefined && !missingRight(appState.session, request as GuardedRequest);
}

export function isModuleEnabled(module: AreaModule): boolean {
  // A platform user passes without a look at `enabledModules`; without a session the answer is
  // false.
  return isPlatformUser() || (appState.session?.enabledModules.includes(module) ?? false);
}

/** A professional of an accounting firm, who works on one client at a time. */
export function isStudioOnlyUser(): boolean {
  // Whoever is also an accountant or administrator falls outside, and so is never made to choose a
  // client before records appear.
  return isCompanyUser() && hasRole("role-studio") && !hasRole("role-accountant", "role-admin");
}

export function isAccountantOnlyUser(): boolean {
  return isCompanyUser() && hasRole("role-accountant") && !hasRole("role-admin", "role-studio");
}

export function isAccountantOrStudio(): boolean {
  return canSeeStudioPrivate(appState.session);
}

export function isProfessionalUser(): boolean {
  return isProfessional(appState.session);
}

/** Whose work the user does. */
export function ownProfile(): WorkProfile {
  return appState.session ? workProfile(appState.session) : "cliente";
}

/** The role in which others give him work. */
export function ownRole(): OperationalRole {
  // Profiles and operational roles share their names but for one: "amministratore" becomes
  // "admin". Without a session the result is "cliente".
  const profile = ownProfile();
  return profile === "amministratore" ? "admin" : profile;
}

export function isStudioStaff(): boolean {
  return canManageKanbanWorkflow(appState.session);
}

export function isSupportOnlyUser(): boolean {
  return (
    isCompanyUser() &&
    hasRole("role-customer-care", "role-customer-care-manager") &&
    !hasRole("role-admin", "role-accountant", "role-studio", "role-operator")
  );
}

/**
 * Defined by the roles that are absent, so a company user with no role at all counts too.
 */
export function isCompanySideUser(): boolean {
  return (
    isCompanyUser() && !hasRole("role-accountant", "role-studio", "role-customer-care", "role-customer-care-manager")
  );
}

export function isSupportManager(): boolean {
  return hasPermissionCode("support:manage");
}

/** What the reader's own side has not read yet of a support ticket. */
export function unreadCounter(): "unreadBySupport" | "unreadByCustomer" {
  return isSupportManager() ? "unreadBySupport" : "unreadByCustomer";
}

export function canManageInvoices(): boolean {
  return isModuleEnabled("fatture") && hasPermissionCode("invoice:manage");
}

export function canReviewInvoices(): boolean {
  // Managing includes reviewing, but "invoice:review" alone does not satisfy `canManageInvoices`.
  return isModuleEnabled("fatture") && hasPermissionCode("invoice:review", "invoice:manage");
}

export function canPostOrManageInvoices(): boolean {
  return isModuleEnabled("fatture") && hasPermissionCode("accounting:manage", "invoice:manage");
}

/**
 * The right to read reports is enough here, so a true answer does not show that the user may
 * change cash records.
 */
export function canUseCash(): boolean {
  return isModuleEnabled("cash") && hasPermissionCode("cash:manage", "accounting:manage", "reports:read");
}

export function mayCorrectReceived({ accountingMovementId }: Invoice): boolean {
  // The second argument says whether the invoice already has its journal movement; any value but
  // undefined counts as one.
  return isModuleEnabled("fatture") && mayCorrectPurchase(appState.session, accountingMovementId !== undefined);
}

export function canUseAccounting(): boolean {
  return isModuleEnabled("contabilita") && hasPermissionCode("accounting:manage");
}

export function canSendSdi(): boolean {
  // The permission alone is not enough: a company user must hold "role-admin" as well.
  return isModuleEnabled("sdi") && hasPermissionCode("sdi:manage") && (isPlatformUser() || hasRole("role-admin"));
}

export function canUsePec(): boolean {
  return !isStudioOnlyUser() && isModuleEnabled("pec") && hasPermissionCode("sdi:manage", "invoice:manage");
}

export function canManageSecurity(): boolean {
  return hasPermissionCode("security:manage");
}

/**
 * Rests on the same permission as `canManageSecurity`, so granting one grants the other.
 */
export function canEditCompanyData(): boolean {
  return hasPermissionCode("security:manage");
}

export function canSeeStudioCaseAlerts(): boolean {
  return isModuleEnabled("studio") && (isAccountantOrStudio() || hasPermissionCode("invoice:review"));
}

export function visibleCompanies(): Company[] {
  const { session, companies } = appState;
  // This is the very array held in `appState`, so a caller must not sort or change it in place.
  // The filtered list below is a new array at each call.
  if (!session || session.scope === "platform") return companies;
  return companies.filter((company) => session.companyIds.includes(company.id));
}

/** Companies as the choices of a `<select>`. */
export function namedCompanies(companies = visibleCompanies()): [id: string, name: string][] {
  return companies.map(({ id, ragioneSociale }) => [id, ragioneSociale]);
}

/** Whether records of several companies stand side by side: their numbers repeat themselves. */
export function showsSeveralCompanies(): boolean {
  // Counts loaded companies, not the ids in the session: with two ids and one company loaded the
  // answer is false.
  return !isStudioOnlyUser() && visibleCompanies().length > 1;
}
