import type { Area } from "../shell/registry";
import { submitSecuritySettings } from "./access-settings";
import { createBackup, exportData } from "./archive";
import { renderSecurityEvent } from "./audit-log";
import { openSecurity, openSecurityTab, renderSecurityView } from "./security-view";

/** The archive and its copies, who has access, and what has happened. */
export const security: Area = {
  views: { security: { body: renderSecurityView, open: openSecurity } },
  details: { "security-event": renderSecurityEvent },
  forms: { "security-settings": { submit: submitSecuritySettings } },
  actions: { "security-backup": createBackup, "security-export": exportData },
  controls: { "data-security-tab": { click: openSecurityTab } },
};
