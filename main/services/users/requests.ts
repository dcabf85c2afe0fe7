/*
 * Ties the names of user requests to their handlers: queries and changes work on the data they are
 * handed, while operations get the services, because they digest passwords before changing
 * anything.
 */
import type { AreaRequests } from "../requests";
import { deleteUser, listRoles, listUsers, resetUserPassword, setUserActive, upsertUser } from "./users";

export const usersRequests = {
  queries: {
    "users.list": listUsers,
    "roles.list": listRoles,
    "permissions.list": ({ permissions }) => permissions,
    "legal.documents": ({ legalDocuments }) => legalDocuments,
  },
  changes: {
    "user.setActive": setUserActive,
    "user.delete": deleteUser,
  },
  operations: {
    "user.upsert": upsertUser,
    "user.resetPassword": resetUserPassword,
  },
} satisfies AreaRequests;
