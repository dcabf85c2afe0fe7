import type { Request } from "./request";

export type AreaModule =
  "fatture" | "sdi" | "pec" | "cash" | "contabilita" | "controllo" | "iva" | "bilancio" | "studio" | "ai" | "support";

/** What roles grant, as far as the application asks for it. A stored role may list others. */
export type PermissionCode =
  | "platform:manage"
  | "invoice:manage"
  | "invoice:review"
  | "cash:manage"
  | "accounting:manage"
  | "automation:manage"
  | "sdi:manage"
  | "reports:read"
  | "security:manage"
  | "support:manage"
  | "support:supervise";

/** The built-in roles, which the application knows by name. An archive may hold others, with ids of their own. */
export type RoleId =
  | "role-platform"
  | "role-admin"
  | "role-accountant"
  | "role-operator"
  | "role-studio"
  | "role-customer-care"
  | "role-customer-care-manager";

export interface LegalAcceptance {
  documentId: string;
  version: string;
  acceptedAt: string;
  source: "desktop";
  appVersion: string;
}

export type AcceptedDocument = Pick<LegalAcceptance, "documentId" | "version">;

export interface PrivacyPreferences {
  telemetryEnabled: boolean;
  updatedAt: string;
}

export interface UserAccount {
  id: string;
  email: string;
  fullName: string;
  scope: "platform" | "company";
  companyIds: string[];
  roleIds: string[];
  active: boolean;
  mustChangePassword?: boolean;
  /** The stored digest; always empty in a record that is sent to the page. */
  passwordHash: string;
  lastLoginAt?: string;
  legalAcceptances?: LegalAcceptance[];
  privacyPreferences?: PrivacyPreferences;
}

/** Who is asking and what he may reach: the whole session, or a session narrowed to one company. */
export interface Scope {
  id: string;
  scope: "platform" | "company";
  companyIds: string[];
  roleIds: string[];
  permissionCodes: string[];
  enabledModules: AreaModule[];
}

export interface SessionUser extends Scope {
  token: string;
  email: string;
  fullName: string;
  mustChangePassword?: boolean;
  legalAcceptances: LegalAcceptance[];
  privacyPreferences: PrivacyPreferences;
}

export interface Permission {
  id: string;
  code: string;
  description: string;
}

export interface Role {
  id: string;
  name: string;
  description: string;
  permissionCodes: string[];
}

export interface LegalDocument {
  id: string;
  type: "terms" | "privacy" | "license" | "disclaimer" | "dpa";
  title: string;
  version: string;
  path: string;
  generatedAt: string;
  /** The user must accept the current version before he goes on. */
  required: boolean;
  summary: string;
  content: string;
  acknowledgementLabel: string;
}

export interface UserReference {
  userId: string;
}

export interface UsersQueries {
  /** Needs no session: the file that tells the administrator's first password, as long as it exists. */
  "auth.firstPasswordFile": Request<undefined, string | undefined>;
  /** Needs no session, either: without a server nobody outside hears a request for help. */
  "auth.hasCentralServer": Request<undefined, boolean>;
  /** A central server also tells what the user may do now. */
  "sync.refresh": Request<
    { force?: boolean } | undefined,
    { syncedAt: string; changed: boolean; session?: SessionUser }
  >;
  "users.list": Request<undefined, UserAccount[]>;
  "roles.list": Request<undefined, Role[]>;
  "permissions.list": Request<undefined, Permission[]>;
  "legal.documents": Request<undefined, LegalDocument[]>;
}

export interface UsersCommands {
  "auth.login": Request<{ email: string; password: string }, SessionUser>;
  "auth.logout": Request<undefined, { ok: true }>;
  "auth.changePassword": Request<{ currentPassword: string; newPassword: string }, SessionUser>;
  "legal.accept": Request<{ acceptances: AcceptedDocument[]; telemetryEnabled: boolean }, SessionUser>;
  /** With the `id` of an account only what changes: the rest stays as it is, all its roles among it. */
  "user.upsert": Request<Partial<UserAccount> & { password?: string }, UserAccount>;
  "user.setActive": Request<UserReference & { active: boolean }, UserAccount>;
  "user.resetPassword": Request<UserReference, { user: UserAccount; temporaryPassword: string }>;
  "user.delete": Request<UserReference, UserReference>;
}
