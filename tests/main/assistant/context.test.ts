/*
 * Checks what contextOf gathers for a user: in whose name he asks, which lists are filled and that
 * other companies stay out. The firm's archive is first filled up by fullArchive, so that an empty
 * list points to a closed area and not to a lack of records. Rights are then read by comparison,
 * with the platform's administrator as the measure of all that can be open.
 */
import { expect, test } from "vitest";
import type { CollectionKey, Scope, Snapshot } from "../../../shared/contracts";
import { fullSecurityLog } from "../../support/archive";
import { contextOf } from "../../support/assistant";
import { firmOn } from "../../support/firm";

/** The firm's archive with one record more of each kind that the assistant reads, for Alfa and for Beta. */
function fullArchive(): Snapshot {
  const data = firmOn("2026-05-15");
  // Gives each company its own copy of the records: two of them become alfa-0, alfa-1, beta-0 and
  // beta-1. The id and companyId come after the spread, so they win over any in the record.
  const ofBoth = (...records: object[]) =>
    ["alfa", "beta"].flatMap((companyId) =>
      records.map((record, n) => ({ ...record, id: `${companyId}-${n}`, companyId })),
    );
  // One record of each visibility, so that a list that shows only shared records is still filled
  // for a client.
  const [shared, own] = [{ visibility: "condivisa" }, { visibility: "solo_studio" }];
  const added: { [Key in CollectionKey]?: object[] } = {
    professionalNotes: ofBoth({ visibility: "studio", status: "aperta", content: "" }),
    kanbanCards: ofBoth({ ...shared, status: "todo" }, { ...own, status: "todo" }),
    studioDocumentRequests: ofBoth({ ...shared, status: "richiesta" }, { ...own, status: "richiesta" }),
    studioClosureTasks: ofBoth({ period: "2026-04", status: "bloccata" }, { period: "2026-03", status: "da_fare" }),
    studioClientReports: ofBoth({ period: "2026-04" }),
    cashLedgerDocuments: ofBoth({
      type: "ricevuta",
      date: "2026-05-02",
      dueDate: "2026-05-02",
      direction: "uscita",
      risk: { level: "verde" },
    }),
    costRevenueItems: ofBoth({ type: "costo", date: "2026-05-02", amount: 1 }),
    vatLiquidations: ofBoth({ period: "2026-04", status: "calcolata" }),
    pecMessages: ofBoth({ status: "da_leggere" }),
    sdiLogs: [{ invoiceId: "alfa-attiva-1" }, { invoiceId: "beta-attiva-1" }],
  };
  // A collection in added takes the place of the firm's own. The cast is needed because the
  // records carry only some of their fields.
  return { ...data, ...added } as Snapshot;
}

// The profile is coarser than the role: admin_azienda and cliente both become "cliente". A balance
// needs a single company, as the partner's two rows show, but that isn't enough: the clerk has one
// company and gets none.
test.each([
  ["partner", undefined, "Studio (5 aziende)", "commercialista", "commercialista", false],
  ["partner", "beta", "Beta S.n.c.", "commercialista", "commercialista", true],
  ["bookkeeper", undefined, "Alfa S.r.l.", "contabile", "contabile", true],
  ["manager", undefined, "Alfa S.r.l.", "admin_azienda", "cliente", true],
  ["clerk", undefined, "Alfa S.r.l.", "cliente", "cliente", false],
  ["user-admin", undefined, "Piattaforma (5 aziende)", "super_admin", "amministratore", false],
  ["user-admin", "beta", "Beta S.n.c.", "super_admin", "amministratore", true],
])("%s who asks about %s speaks of %s", (userId, companyId, companyName, operationalRole, profile, hasBalance) => {
  const context = contextOf(firmOn("2026-05-15"), userId, companyId);
  expect(context).toMatchObject({ companyName, operationalRole, profile });
  expect(context.balance !== undefined).toBe(hasBalance);
});

test("a list is there for whom its area is open", () => {
  const data = fullArchive();
  // Only lists with something in them count; single values and objects of the context are passed
  // over.
  const filled = (userId: string, rights?: Partial<Scope>) =>
    Object.entries(contextOf(data, userId, "alfa", rights))
      .filter(([, list]) => Array.isArray(list) && list.length > 0)
      .map(([name]) => name);
  const everything = filled("user-admin");
  const closed = (...user: Parameters<typeof filled>) => {
    const open = filled(...user);
    // Sorted, so the expected names below must be sorted too wherever they are put together from
    // several groups.
    return everything.filter((name) => !open.includes(name)).sort();
  };
  const channels = ["pecMessages", "sdiLogs"];
  const studio = [
    ...["closureSummaries", "closureTasks", "normativeRadar", "professionalNotes"],
    ...["monthsToClose", "reviewDocuments", "studioReports"],
  ];
  const books = ["deadlines", "movements", "vatLiquidations", "vatRegisters"];
  // A list that is empty even for the administrator could never show up as closed. The fixed
  // number makes such a gap, or a new list, fail here.
  expect(everything).toHaveLength(28);
  expect(closed("partner")).toEqual(channels);
  expect(closed("bookkeeper")).toEqual([...channels, ...studio].sort());
  expect(closed("manager")).toEqual([...books, ...studio].sort());
  // For the clerk the open lists are written out, in the order in which the context holds them, as
  // filled doesn't sort.
  expect(filled("clerk")).toEqual([
    ...[
      "accounts",
      "enabledModules",
      "customers",
      "invoices",
      "settledInvoices",
      "vatOfDocuments",
      "workItems",
      "kanbanCards",
      "documentRequests",
    ],
  ]);
  // An area asks for its permission, too.
  expect(closed("partner", { permissionCodes: ["reports:read"] })).toEqual(
    [...channels, "costRevenueItems", "movements", "vatLiquidations", "vatRegisters"].sort(),
  );
  // The reverse of the case before: the accounting lists open and the studio's close.
  // costRevenueItems is closed in both, so neither permission is enough by itself.
  expect(closed("partner", { permissionCodes: ["accounting:manage"] })).toEqual(
    [...channels, ...studio, "costRevenueItems"].sort(),
  );
});

test("nothing of another company is among what is gathered", () => {
  const data = fullArchive();
  for (const userId of ["partner", "user-admin", "bookkeeper", "manager", "clerk"]) {
    // Security events are left out of the search; the last test looks at them by themselves.
    const { security: _, ...context } = contextOf(data, userId, "alfa");
    expect(JSON.stringify(context)).not.toMatch(/beta|gamma|delta|epsilon/i);
  }
  // Asking for a foreign company is refused with an error, not answered with empty lists.
  expect(() => contextOf(data, "manager", "beta")).toThrow("Accesso negato ai dati di un'altra azienda.");
});

test("who manages security sees the newest events of his companies", () => {
  // Events go to Beta and Alfa in turn. Among 50 neighbouring ones only 25 are Alfa's, so a full
  // 50 below shows that the choice by company comes before the cut.
  const events = fullSecurityLog().map((event, n) => ({ ...event, companyIds: [n % 2 ? "alfa" : "beta"] }));
  const data = { ...firmOn("2026-05-15"), securityEvents: events };
  const seen = contextOf(data, "manager").security!.recentEvents;
  expect(seen).toHaveLength(50);
  expect(new Set(seen.map(({ companyIds }) => companyIds?.join()))).toEqual(new Set(["alfa"]));
  // Without the right to manage security the whole part is missing, not just its events.
  expect(contextOf(data, "partner").security).toBeUndefined();
});
