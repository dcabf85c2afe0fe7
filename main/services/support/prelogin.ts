import { randomUUID } from "node:crypto";
import {
  PRELOGIN_SUPPORT_COMPANY_ID,
  type PreloginSupportPayload,
  type PreloginSupportReceipt,
  type Snapshot,
} from "../../../shared/contracts";
import { lockedOutAdvice, normalizePreloginSupportPayload } from "../../../shared/prelogin-support";
import { findRecord } from "../../storage/draft";
import { addTicket } from "./tickets";

/**
 * A request for help from somebody who can't sign in to this archive, which nobody outside reads. Under the address of an active user it is his: he finds it among
 * his own once he is in again.
 */
export function createPreloginSupportTicket(draft: Snapshot, payload: PreloginSupportPayload): PreloginSupportReceipt {
  const { name, email, subject, message } = normalizePreloginSupportPayload(payload);
  const user = findRecord(draft.users, (account) => account.active && account.email.trim().toLowerCase() === email);
  const now = new Date().toISOString();
  const { code, createdAt } = addTicket(
    draft,
    {
      code: `TLR-ACCESS-${now.slice(0, 10).replaceAll("-", "")}-${randomUUID().slice(0, 6).toUpperCase()}`,
      companyId: user?.companyIds[0] ?? PRELOGIN_SUPPORT_COMPANY_ID,
      requesterUserId: user?.id,
      requesterName: name,
      requesterEmail: email,
      subject,
      description: message,
      status: "da_assegnare",
      priority: "media",
      category: "accesso",
      tags: ["pre-login"],
    },
    now,
  );
  return { code, createdAt, message: lockedOutAdvice };
}
