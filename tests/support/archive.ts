import { freeze } from "../../main/storage/changes";
import { collectionKeys, type SecurityEvent, type Snapshot, settingsKeys } from "../../shared/contracts";

type RecordsOf<Parts> = {
  [Key in keyof Parts]?: Parts[Key] extends (infer Item)[] ? Partial<Item>[] : Partial<Parts[Key]>;
};

/** A document with nothing in it but what a test names; its records hold only the fields that matter there. */
export function archive(parts: RecordsOf<Snapshot> = {}): Snapshot {
  const empty = [...collectionKeys.map((key) => [key, []]), ...settingsKeys.map((key) => [key, {}])];
  return freeze({ ...Object.fromEntries(empty), ...parts });
}

/** As many security events as the log keeps, "event-0" to "event-499": the oldest first, as the server may send them. */
export function fullSecurityLog(): SecurityEvent[] {
  return Array.from({ length: 500 }, (_, minute) => ({
    id: `event-${minute}`,
    occurredAt: new Date(Date.UTC(2026, 0, 1, 0, minute)).toISOString(),
    action: "invoice.create",
    status: "success",
    message: "",
  }));
}
