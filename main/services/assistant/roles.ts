import { hasRole, sessionHasPermission, workProfile } from "../../../shared/authorization";
import type { AiOperationalRole, AreaModule, PermissionCode, Scope } from "../../../shared/contracts";

export function aiOperationalRole(scope: Scope): AiOperationalRole {
  const profile = workProfile(scope);
  if (profile === "amministratore") return "super_admin";
  return profile === "cliente" && hasRole(scope, "role-admin") ? "admin_azienda" : profile;
}

/** What an area asks for beside being open; of several permissions one suffices. */
const areaPermissions: { [Area in AreaModule]?: PermissionCode[] } = {
  pec: ["sdi:manage", "invoice:manage"],
  cash: ["cash:manage", "accounting:manage", "reports:read"],
  contabilita: ["accounting:manage"],
  iva: ["accounting:manage"],
  controllo: ["automation:manage"],
  studio: ["reports:read"],
};

/** The areas that are open to a user and that his permissions let him use. */
export function usableAreas(scope: Scope): AreaModule[] {
  return scope.enabledModules.filter((area) => {
    const permissions = areaPermissions[area];
    return !permissions || permissions.some((permission) => sessionHasPermission(scope, permission));
  });
}

/** Whether an answer may speak of an area. */
export function hasModule(
  { operationalRole, enabledModules }: { operationalRole: AiOperationalRole; enabledModules: AreaModule[] },
  area: AreaModule,
): boolean {
  return operationalRole === "super_admin" || enabledModules.includes(area);
}

const introductions: Record<AiOperationalRole, string> = {
  commercialista:
    "Modalita commercialista: ragiono per portafoglio clienti, scadenze fiscali, revisione documentale, quadrature e consulenza.",
  contabile:
    "Modalita contabile: do priorita a prima nota, registri IVA, classificazioni, quadrature e documenti da registrare.",
  admin_azienda:
    "Modalita admin azienda: evidenzio processi operativi, documenti, scadenze e stato dei moduli della sola azienda autorizzata.",
  super_admin:
    "Modalita Super Admin: seguo infrastruttura, Core, sincronizzazione, sicurezza e continuita del servizio, senza trarre conclusioni fiscali.",
  cliente: "Modalita cliente: traduco i dati in azioni semplici, rischi chiari e prossimi passi comprensibili.",
};

/** How the assistant works for the user that it speaks to. */
export function profileIntroLine({ operationalRole }: { operationalRole: AiOperationalRole }): string {
  return introductions[operationalRole];
}
