/*
 * Records a studio action through the application, then looks up the stored security event by the
 * returned id. Another company's id or an unknown action is refused.
 */
import { expect, test } from "vitest";
import { application } from "../../support/requests";

test("the trail says whose data a professional looked at", async () => {
  const app = application();
  const { auditEventId } = await app.command("studio", "studio.recordAudit", {
    action: "clientSelected",
    companyId: "company-initial",
    newValue: "company-initial",
    notes: " ",
  });
  // The new value follows dopo= in the message, and the blank note adds nothing to it.
  expect(app.data.securityEvents.find(({ id }) => id === auditEventId)).toMatchObject({
    action: "studio.clientSelected",
    entityType: "studioWorkspace",
    companyIds: ["company-initial"],
    message: "Utente studio (role-studio) - clientSelected | dopo=company-initial",
  });

  const refused = [
    [{ action: "clientSelected", companyId: "company-other" }, "Accesso negato"],
    [{ action: "passwordRead" }, "Azione di audit Studio non valida."],
  ] as const;
  for (const [request, reason] of refused) {
    await expect(app.command("studio", "studio.recordAudit", request)).rejects.toThrow(reason);
  }
});
