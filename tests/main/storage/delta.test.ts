/*
 * Checks the package that carries a change from one copy of the archive to another. applyChange
 * gives the next document, createSnapshotDelta lists the differing records and settings with
 * hashes of their earlier state, and applySnapshotDelta compares those hashes with its own
 * document before it takes the values. The hash tests come first because everything else rests on
 * them: both ends must get the same digest for the same record.
 */
import { describe, expect, test } from "vitest";
import { canonicalText, snapshotValueHash } from "../../../main/storage/canonical";
import { applyChange } from "../../../main/storage/changes";
import { rememberReceived } from "../../../main/storage/received";
import { applySnapshotDelta, createSnapshotDelta, snapshotDeltaSize } from "../../../main/storage/snapshot-delta";
import type { Snapshot } from "../../../shared/contracts";
import { archive } from "../../support/archive";

/** The package of one change, and the document after it. */
function changed(before: Snapshot, change: (draft: Snapshot) => unknown) {
  const { next } = applyChange(before, change);
  return { next, delta: createSnapshotDelta(before, next, 7, "package-1") };
}

describe("hash", () => {
  test("comes from a text that the order of keys does not change", () => {
    // Keys are sorted at every depth and an undefined property is left out.
    expect(canonicalText({ id: "p1", b: { x: 1e-7, gone: undefined }, a: [1, null, "è\n"] })).toBe(
      '{"a":[1,null,"è\\n"],"b":{"x":1e-7},"id":"p1"}',
    );
    // Within a list undefined keeps its place and its name, where JSON.stringify would write null.
    expect(canonicalText([undefined, -0, Number.NaN, 1e21, 1.5, true])).toBe("[undefined,0,null,1e+21,1.5,true]");
    // Digests made with another program: the server must come to the same ones.
    expect(snapshotValueHash("products", { id: "p1", b: { x: 1e-7 }, a: [1, null, "è\n"] })).toBe(
      "513926f104df3db2c3f27a7c9858481955a3885a2a668fc4a17005651f6ed85a",
    );
    expect(snapshotValueHash("securitySettings", undefined)).toBe(
      "eb045d78d273107348b0300c01d29b7552d622abbc6faf81b3ec55359aa9950c",
    );
  });

  test("leaves the secrets out", () => {
    const blank = "eb528f3bfabc911235aa2401856bfd92dc0383e46862f5bbe769d1bf75dc1601";
    // Both forms of the user must give one digest, so a copy without the password hash is not
    // taken for a different record.
    expect(snapshotValueHash("users", { id: "u1", passwordHash: "scrypt$1" })).toBe(blank);
    expect(snapshotValueHash("users", { id: "u1" })).toBe(blank);
    expect(snapshotValueHash("pecMailboxSettings", { id: "p", password: "x" })).toBe(
      snapshotValueHash("pecMailboxSettings", { id: "p" }),
    );
  });
});

describe("package", () => {
  test("holds what changed, in the order of the collections, with the hashes of what was there", () => {
    const before = archive({
      customers: [{ id: "rossi" }, { id: "bianchi" }, { id: "verdi" }],
      products: [{ id: "hours" }],
      aiSettings: { model: "kelvo" },
    });
    // The settings are touched first and the customers last, yet the package lists customers
    // before products: its order does not follow the order of the edits.
    const { next, delta } = changed(before, (draft) => {
      draft.aiSettings.model = "other";
      draft.products.unshift({ id: "days" } as Snapshot["products"][number]);
      draft.customers[1]!.denominazione = "Bianchi";
      draft.customers.pop();
    });
    expect(delta).toMatchObject({
      packageId: "package-1",
      revision: 7,
      schemaVersion: "1.1",
      sentAt: expect.stringMatching(/^\d{4}-.*Z$/),
    });
    // The product "hours" is missing although "days" now stands before it, as a mere move is no
    // change. A null beforeHash says that the record did not exist.
    expect(delta.records).toEqual([
      {
        collection: "customers",
        id: "bianchi",
        operation: "upsert",
        beforeHash: snapshotValueHash("customers", { id: "bianchi" }),
        value: { id: "bianchi", denominazione: "Bianchi" },
      },
      {
        collection: "customers",
        id: "verdi",
        operation: "delete",
        beforeHash: snapshotValueHash("customers", { id: "verdi" }),
      },
      { collection: "products", id: "days", operation: "upsert", beforeHash: null, value: { id: "days" } },
    ]);
    expect(delta.settings).toEqual([
      {
        setting: "aiSettings",
        beforeHash: snapshotValueHash("aiSettings", { model: "kelvo" }),
        value: { model: "other" },
      },
    ]);
    // Records with an id carry no position, so "days" goes to the end here while it stands first
    // in next.
    expect(applySnapshotDelta(before, delta)).toEqual({
      ...next,
      products: [{ id: "hours" }, { id: "days" }],
    });
  });

  // Each row gives a name, the starting archive, the edit and the expected number of changes in
  // the package.
  test.each<[string, Parameters<typeof archive>[0], (draft: Snapshot) => unknown, number]>([
    ["nothing", {}, () => undefined, 0],
    [
      "the same record with its keys in another order",
      { products: [{ id: "p", code: "1" }] },
      (draft) => {
        draft.products[0] = { code: "1", id: "p" } as Snapshot["products"][number];
      },
      0,
    ],
    [
      "a new password",
      { users: [{ id: "u", passwordHash: "old" }] },
      (draft) => {
        // Counts although the hash leaves passwords out, so comparing hashes alone would miss it.
        draft.users[0]!.passwordHash = "new";
      },
      1,
    ],
    [
      "a cleared password",
      { users: [{ id: "u", passwordHash: "old" }] },
      (draft) => {
        // An emptied password is not sent, so a copy with blanked secrets cannot wipe the real
        // ones elsewhere.
        draft.users[0]!.passwordHash = "";
      },
      0,
    ],
    [
      "the first of two records with one id",
      { products: [{ id: "p" }, { id: "p" }] },
      (draft) => {
        draft.products[0]!.code = "1";
      },
      1,
    ],
  ])("%s", (_, parts, change, size) => {
    const { delta } = changed(archive(parts), change);
    expect(snapshotDeltaSize(delta)).toBe(size);
  });

  test("rows without an id go by their position", () => {
    const before = archive({ conservationSettings: [{ companyId: "a" }, { companyId: "b" }] });
    const { next, delta } = changed(before, (draft) => {
      // Every row moves down by one: position 0 turns from a to c, position 1 from b to a, and b
      // is new at position 2. Hence three records for one insertion, but the order is kept on
      // applying.
      draft.conservationSettings.unshift({ companyId: "c" } as Snapshot["conservationSettings"][number]);
    });
    expect(delta.records.map(({ id }) => id)).toEqual([0, 1, 2].map((position) => `conservationSettings-${position}`));
    expect(applySnapshotDelta(before, delta)).toEqual(next);

    const emptied = changed(next, (draft) => {
      draft.conservationSettings = [];
    });
    // The three deletions name positions in the full list; counting them anew as the list shrinks
    // would miss rows.
    expect(applySnapshotDelta(next, emptied.delta)).toEqual(emptied.next);
  });

  test("a month is known by company, year and month", () => {
    const { delta } = changed(archive(), (draft) => {
      draft.managementSeries = [{ companyId: "a", year: 2026, month: "Gen" }, {}] as Snapshot["managementSeries"];
    });
    // A row without company, year and month falls back to "global", "legacy" and its position,
    // here 1.
    expect(delta.records.map(({ id }) => id)).toEqual(["a:2026:Gen", "global:legacy:row-1"]);
  });

  test("is refused as a whole when one record has moved on", () => {
    const before = archive({ products: [{ id: "hours" }, { id: "days" }] });
    const { delta } = changed(before, (draft) => {
      for (const product of draft.products) product.code = "mine";
    });
    // Only "days" differs from the state the package was made from; "hours" would still fit, but
    // the whole call throws.
    const meanwhile = changed(before, (draft) => {
      draft.products[1]!.code = "theirs";
    }).next;
    expect(() => applySnapshotDelta(meanwhile, delta)).toThrow(
      expect.objectContaining({
        name: "SnapshotDeltaConflictError",
        message: "Il record products/days e stato aggiornato da un'altra postazione.",
      }),
    );
    const [first] = delta.records;
    const malformed = (change: object) => ({ ...delta, records: [{ ...first!, ...change }] });
    expect(() => applySnapshotDelta(before, malformed({ value: undefined }))).toThrow(
      "Valore mancante per products/hours.",
    );
    expect(() => applySnapshotDelta(before, malformed({ value: { id: "other" } }))).toThrow(
      "Identificativo incoerente per products/hours.",
    );
  });

  test("a record that the migration completed carries the hash of what the server holds", () => {
    const month = { year: 2026, month: "Gen" } as const;
    const received = archive({ products: [{ id: "old" }], managementSeries: [month] });
    const before = archive({
      products: [{ id: "old", code: "filled" }],
      costCenters: [{ id: "gen" }, { id: "amm" }],
      managementSeries: [{ ...month, companyId: "a" }],
    });
    // Must come before the change: it ties the completed document to the one received, so that
    // hashes are taken from the latter.
    rememberReceived(received, before);
    const { next, delta } = changed(before, (draft) => {
      draft.products[0]!.description = "changed";
      draft.costCenters[0]!.name = "changed";
      draft.costCenters.pop();
      draft.managementSeries[0]!.budget = 100;
    });
    // "old" is hashed without the code that was filled in. "gen" was not in the received document,
    // hence null, and "amm" was not either, so its removal needs no record. The month had no
    // company there, so its key changes from global to a, which makes one deletion and one new
    // record.
    expect(delta.records.map(({ id, operation, beforeHash }) => [id, operation, beforeHash])).toEqual([
      ["old", "upsert", snapshotValueHash("products", { id: "old" })],
      ["gen", "upsert", null],
      ["global:2026:Gen", "delete", snapshotValueHash("managementSeries", month)],
      ["a:2026:Gen", "upsert", null],
    ]);
    // Applied to the received document, not to the completed one, as that is what the hashes
    // describe.
    expect(applySnapshotDelta(received, delta)).toEqual(next);
  });
});
