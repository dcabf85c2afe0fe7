import { type Queries, type QueryName, type SessionUser, type Snapshot, storedFile } from "../../shared/contracts";
import { remembered } from "../../shared/remember";
import type { GuardedRequest } from "../../shared/rights";
import type { AppServices } from "../services/app-services";
import { queries } from "../services/registry";
import { authorize } from "./authorization";

type ListName = QueryName & GuardedRequest;

/** The lists whose records carry files, each with the commands that answer with one of these records. */
const fileLists: { [Name in ListName]?: string[] } = {
  "companies.list": ["company.upsert"],
  "cash.documents": [
    "cash.createDocument",
    "cash.completeF24",
    "cash.payDocument",
    "cash.reverseDocument",
    "ravvedimento.createF24",
  ],
  "studio.documentRequests": ["studio.upsertDocumentRequest", "studio.updateDocumentRequestStatus"],
  "kanban.cards": ["kanban.upsertCard", "kanban.moveCard", "kanban.takeCard"],
  "support.tickets": [
    "support.createTicket",
    "support.updateTicket",
    "support.requestAccess",
    "support.updateAccessGrant",
    "support.markRead",
  ],
  "support.messages": ["support.addMessage"],
};

const listOfRequest = new Map(
  Object.entries(fileLists).flatMap(([list, commands]) => [list, ...commands].map((name) => [name, list] as const)),
);

interface Named {
  id?: string;
  /** Messages are listed by their ticket. */
  ticketId?: string;
}

/** A value with another text for each file in it; the value itself where there is none. `place` is the way to it. */
function withFiles<Value>(value: Value, place: string, textFor: (file: string, place: string) => string): Value {
  if (typeof value !== "object" || value === null) return value;
  const parts = Object.entries(value);
  const next = parts.map(([key, part]) => {
    const inner = `${place}/${encodeURIComponent((Array.isArray(value) && (part as Named)?.id) || key)}`;
    const isFile = /dataUrl$/i.test(key) && typeof part === "string" && part !== "";
    return isFile ? textFor(part, inner) : withFiles(part, inner, textFor);
  });
  if (next.every((part, index) => part === parts[index]![1])) return value;
  if (Array.isArray(value)) return next as Value;
  return Object.fromEntries(parts.map(([key], index) => [key, next[index]])) as Value;
}

// What the page is sent

/** The place of a file, with a mark by which the page sees that there is another one now. */
function standIn(content: string, place: string): string {
  const sample = Array.from({ length: 40 }, (_, part) => content[Math.floor((content.length * part) / 40)]);
  return `${storedFile}${place}#${encodeURIComponent(content.length + sample.join(""))}`;
}

const recordWithoutFiles = remembered((record: Named, list: string) => {
  const { ticketId = "", id = "" } = record;
  return withFiles(record, [list, ticketId, id].map(encodeURIComponent).join("/"), standIn);
});

const listWithoutFiles = remembered((records: Named[], list: string) =>
  records.map((record) => recordWithoutFiles(record, list)),
);

/** The answer to a request as the page gets it: lists of records whose files come when they are looked at. */
export function withoutFiles(request: string, answer: unknown): unknown {
  const list = listOfRequest.get(request);
  if (!list || typeof answer !== "object" || answer === null) return answer;
  return Array.isArray(answer) ? listWithoutFiles(answer, list) : recordWithoutFiles(answer, list);
}

// What the page asks for and sends back

/** Finds the content of files in the lists that the session is shown: who sees a record may have its files. */
function fileReader(services: AppServices, session: SessionUser, snapshot: Snapshot): (file: string) => string {
  return (file) => {
    const [place = ""] = file.slice(storedFile.length).split("#");
    const [list = "", ticketId, ...way] = place.split("/").map(decodeURIComponent);
    let found: unknown;
    if (list in fileLists) {
      authorize(session, list as ListName);
      found = queries.get(list)?.(snapshot, session, { ticketId } as never, services);
    }
    for (const name of way) {
      found = Array.isArray(found)
        ? found.find(({ id }: Named) => id === name)
        : (found as Record<string, unknown> | undefined)?.[name];
    }
    if (typeof found === "string" && found !== "") return found;
    throw new Error("Il file non e piu disponibile. Ricarica i dati e riprova.");
  };
}

export async function fileContent(
  services: AppServices,
  session: SessionUser,
  { file }: Queries["file.content"]["payload"],
): Promise<string> {
  return fileReader(services, session, await services.store.load())(file);
}

/** What a command was sent, with the content of each file that the page has only heard of. */
export async function withStoredFiles<Payload>(
  services: AppServices,
  session: SessionUser,
  payload: Payload,
): Promise<Payload> {
  const read = fileReader(services, session, await services.store.load());
  return withFiles(payload, "", (file) => (file.startsWith(storedFile) ? read(file) : file));
}
