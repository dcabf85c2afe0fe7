/*
 * Checks how a change to a draft becomes the next document, and how the security log takes new
 * events. Identity matters as much as content here: untouched records are shared between
 * documents, and a change without effect gives back the same object.
 */
import { expect, test } from "vitest";
import { applyChange, newestFirst, withSecurityEvent } from "../../../main/storage/changes";
import { archive, fullSecurityLog } from "../../support/archive";

const user = (id: string) => ({ id, fullName: id, companyIds: ["c1"], passwordHash: "digest" });

test("a change copies what it touches and returns records of the next document", () => {
  const before = archive({ users: [user("anna"), user("bruno")] });

  const { next, result } = applyChange(before, (draft) => {
    const anna = draft.users[0]!;
    anna.companyIds.push("c2");
    // One result is a draft record itself, the other a copy that still holds a nested draft list;
    // both must come out as finished data.
    return { anna, blanked: { ...anna, passwordHash: "" } };
  });

  expect(before.users[0]!.companyIds).toEqual(["c1"]);
  expect(next.users[0]!.companyIds).toEqual(["c1", "c2"]);
  expect(next.users[1]).toBe(before.users[1]);
  expect(result.anna).toBe(next.users[0]);
  expect(result.blanked).toEqual({ ...next.users[0], passwordHash: "" });
  // The next document is frozen, so a later write outside applyChange throws instead of altering
  // it silently.
  expect(() => next.users[0]!.companyIds.push("c3")).toThrow(TypeError);
});

test("a change that alters nothing, or throws, leaves the very same document", () => {
  const before = archive({ users: [user("anna")] });
  expect(applyChange(before, (draft) => draft.users[0]!.fullName).next).toBe(before);
  expect(() =>
    applyChange(before, (draft) => {
      // The draft is altered before the error, to show that half a change does not reach the
      // document.
      draft.users.length = 0;
      throw new Error("refused");
    }),
  ).toThrow("refused");
  expect(before.users).toHaveLength(1);
});

test("a log full of events from a wrong clock still takes new ones", () => {
  // Replaces the four digits of the year, so the stored events are later than any new one by their
  // dates.
  let document = archive({
    securityEvents: fullSecurityLog().map((event) => ({ ...event, occurredAt: `2199${event.occurredAt.slice(4)}` })),
  });
  for (const message of ["first", "second"]) {
    document = applyChange(document, (draft) => {
      withSecurityEvent(draft, { action: "auth.login", status: "success", message });
    }).next;
  }
  expect(document.securityEvents).toHaveLength(500);
  // Sorting by date alone would put the 2199 events first; the new ones must still lead, latest
  // first.
  expect(
    newestFirst(document.securityEvents)
      .map(({ message }) => message)
      .slice(0, 3),
  ).toEqual(["second", "first", ""]);
});

test("a full log gives up its oldest event, wherever that stands", () => {
  const { next } = applyChange(archive({ securityEvents: fullSecurityLog() }), (draft) => {
    withSecurityEvent(draft, { action: "auth.login", status: "success", message: "new" });
  });
  expect(next.securityEvents).toHaveLength(500);
  expect(next.securityEvents[0]).toMatchObject({ action: "auth.login", id: expect.any(String) });
  expect(next.securityEvents[1]!.id).toBe("event-499");
  // The new event plus event-499 down to event-1 make 500, so event-0 has given way.
  expect(next.securityEvents.at(-1)!.id).toBe("event-1");
});
