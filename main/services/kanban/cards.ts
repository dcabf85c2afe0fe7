/*
 * Creates or changes a card of the board in one pass over the draft. The payload is first made
 * whole with what is stored, then turned into content and merged with identity, comments,
 * attachments and history; the result is checked, and only then stored. After that a new file may
 * answer a document request, and the change goes to the audit. The caller's role decides whether
 * the content sent counts at all. The card from before the save is passed along because dates,
 * reassignment, history and new files are judged by their difference from it.
 */
import { randomUUID } from "node:crypto";
import { canManageKanbanWorkflow } from "../../../shared/authorization";
import type {
  Commands,
  KanbanAttachment,
  KanbanCard,
  KanbanChecklistItem,
  KanbanComment,
  KanbanDepartment,
  KanbanLink,
  Scope,
  Snapshot,
} from "../../../shared/contracts";
import { isValidIsoDate } from "../../../shared/dates";
import { filledText } from "../../../shared/text";
import { putRecord, reading, recordById } from "../../storage/draft";
import { recordsOfCompany } from "../../storage/remember";
import { canSeeStudioWork } from "../common/access";
import { assertAttachmentSize, contentSize } from "../common/attachments";
import { userName } from "../common/audit";
import { auditCard, closingTimes, type Step, withStep } from "../common/card-steps";
import { assertCanBeAssigned, existingRecord, primaryCompanyId } from "../common/company-scope";
import { cardInHand } from "../common/holders";
import { nextFreeNumber, numberedId } from "../common/numbers";
import { otherHolder } from "./board";
import { handInDocument } from "./requested-documents";

type Payload = Commands["kanban.upsertCard"]["payload"];
type WholeCard = Extract<Payload, { status: unknown }>;

/**
 * Stores a card. Who manages the board decides what stands on it; others ask the studio for work, and add comments and
 * attachments to a card that is there.
 */
export function upsertKanbanCard(draft: Snapshot, scope: Scope, payload: Payload): KanbanCard {
  const existing = reading(existingRecord(draft.kanbanCards, scope, payload.id));
  // The card as stored is checked here, and the card as it will be is checked in
  // assertCanBeStored: hiding a card and changing a hidden one both need the right.
  if (existing && !canSeeStudioWork(scope, existing)) throw new Error("Scheda privata studio non modificabile.");
  const sent = wholeCard(existing, payload);
  if (!sent.title.trim()) throw new Error("Titolo scheda obbligatorio.");

  const manages = canManageKanbanWorkflow(scope);
  // Whoever doesn't manage the board can't move a stored card to another company: the company they
  // send is passed over for the card's own.
  const requestedCompany = (existing && !manages) || !sent.companyId ? existing?.companyId : sent.companyId;
  const companyId = primaryCompanyId(draft, scope, requestedCompany);
  const now = new Date().toISOString();
  const signature = { authorUserId: scope.id, authorName: userName(draft, scope.id), createdAt: now };
  const content = contentOf(sent, existing, signature);
  const { id, code } = existing ?? nextCardIdentity(draft, companyId, sent.id);
  // Later spreads win. A manager's content goes over the stored card; others get the stored card
  // back as it is or, for a new one, their own title, description, priority, dates and tags with
  // clientRequest laid over the rest. Authorship and history come after that, so the payload can't
  // overwrite them.
  const card: KanbanCard = {
    ...existing,
    ...(manages ? content : (existing ?? { ...content, ...clientRequest })),
    id,
    code,
    companyId,
    comments: withComments(existing?.comments ?? [], sent.comments ?? [], signature),
    attachments: attachmentsOf(sent.attachments, existing?.attachments ?? [], now),
    history: existing?.history ?? [],
    createdByUserId: existing?.createdByUserId ?? scope.id,
    createdByName: existing?.createdByName ?? signature.authorName,
    createdAt: existing?.createdAt ?? now,
    updatedAt: now,
  };
  Object.assign(card, closingTimes(card.status, existing, now));
  assertCanBeStored(draft, scope, card, existing);
  card.history = withStep(draft, scope, card.history, stepTo(card, existing), now);

  const stored = putRecord(draft.kanbanCards, card);
  handInDocument(draft, scope, card, existing);
  auditCard(
    draft,
    scope,
    existing ? "ticketUpdated" : "ticketCreated",
    stored,
    `${card.code} - ${card.title}: stato ${card.status}, azione richiesta a ${card.actionRequiredTo}.`,
  );
  return stored;
}

/**
 * Dates are checked only where they differ from the stored card, so an older one in another form
 * doesn't block a later comment. An empty due date passes and means none.
 */
function assertCanBeStored(data: Snapshot, scope: Scope, card: KanbanCard, existing: KanbanCard | undefined): void {
  if (!canSeeStudioWork(scope, card)) {
    throw new Error("Solo studio, contabili e amministratori possono creare schede private studio.");
  }
  const { startDate, dueDate } = card;
  if (startDate !== existing?.startDate && !isValidIsoDate(startDate)) {
    throw new Error("Data inizio non valida. Usa il formato AAAA-MM-GG.");
  }
  if (dueDate && dueDate !== existing?.dueDate && !isValidIsoDate(dueDate)) {
    throw new Error("Scadenza non valida. Usa il formato AAAA-MM-GG.");
  }
  assertCanBeAssigned(data, card, existing);
  // The holder is looked up with the card as stored, so the change being asked for has no say in
  // it. A new card has no holder, and a platform scope may reassign in spite of one.
  const holder = existing && otherHolder(scope, cardInHand(data, existing));
  if (holder && isReassigned(card, existing) && scope.scope !== "platform") {
    throw new Error(`Scheda presa in carico da ${holder}. L'assegnazione e bloccata.`);
  }
}

/**
 * A change of assignee alone doesn't count. Whoever doesn't manage the board keeps both stored
 * values, so their comments pass while someone else holds the card.
 */
function isReassigned(card: KanbanCard, before: KanbanCard): boolean {
  return card.assignedUserId !== before.assignedUserId || card.actionRequiredTo !== before.actionRequiredTo;
}

function stepTo(card: KanbanCard, before: KanbanCard | undefined): Step {
  const { status: toStatus, actionRequiredTo, comments } = card;
  if (!before) return { action: "created", toStatus, note: "Attivita creata." };
  if (toStatus !== before.status) {
    const action = toStatus === "done" ? "completed" : toStatus === "archived" ? "archived" : "status_changed";
    return { action, fromStatus: before.status, toStatus };
  }
  if (isReassigned(card, before)) return { action: "assigned", note: `Azione richiesta a: ${actionRequiredTo}.` };
  if (comments.length > before.comments.length) return { action: "commented", note: "Commento aggiunto." };
  return { action: "updated", note: "Dettagli aggiornati." };
}

/** What the next card of a company is known by, "ATT-2026-0007". A card that went to another company keeps its code. */
function nextCardIdentity(data: Snapshot, companyId: string, wantedId?: string): Pick<KanbanCard, "id" | "code"> {
  const codes = recordsOfCompany(data.kanbanCards, companyId).map(({ code }) => code);
  const year = new Date().getFullYear();
  const identity = (number: number) => {
    const code = `ATT-${year}-${String(number).padStart(4, "0")}`;
    return { id: numberedId("card", companyId, code), code };
  };
  // A number is taken if the company has its code or if a card of whatever company has its id. The
  // second test is for a card that went to another company: it is no longer among the codes here,
  // but it keeps its id.
  const number = nextFreeNumber(codes.length, (candidate) => {
    const { id, code } = identity(candidate);
    return codes.includes(code) || recordById(data.kanbanCards, id) !== undefined;
  });
  const next = identity(number);
  // An id sent with a new card replaces only the id; the code still comes from the numbering.
  return { ...next, id: wantedId || next.id };
}

// What stands on a card

interface Signature {
  authorUserId: string;
  authorName: string;
  createdAt: string;
}

/** What whoever doesn't manage the board can ask for. */
const clientRequest = {
  status: "todo",
  assignee: "commercialista",
  actionRequiredTo: "commercialista",
  department: "cliente",
  visibility: "cliente_studio",
  assignedUserId: undefined,
} as const;

/**
 * An empty due date or assigned user is cleared, whereas an empty start date falls back to the
 * stored one and then to the day of the save in UTC: 2026-03-05T09:30:00.000Z gives 2026-03-05. A
 * cover color left undefined stays as it was.
 */
function contentOf(sent: WholeCard, existing: KanbanCard | undefined, { authorName, createdAt }: Signature) {
  return {
    title: sent.title.trim(),
    description: sent.description?.trim() ?? "",
    status: sent.status,
    priority: sent.priority,
    assignee: sent.assignee,
    actionRequiredTo: sent.actionRequiredTo || sent.assignee,
    department: sent.department || departmentOf(sent),
    requestedBy: filledText(sent.requestedBy) ?? existing?.requestedBy ?? authorName,
    visibility: sent.visibility,
    startDate: sent.startDate || existing?.startDate || createdAt.slice(0, 10),
    dueDate: sent.dueDate || undefined,
    tags: (sent.tags ?? []).flatMap((tag) => filledText(tag) ?? []),
    assignedUserId: sent.assignedUserId || undefined,
    linkedEntityType: sent.linkedEntityType ?? "none",
    linkedEntityId: filledText(sent.linkedEntityId),
    checklist: checklistOf(sent.checklist ?? existing?.checklist ?? []),
    coverColor: sent.coverColor === undefined ? existing?.coverColor : filledText(sent.coverColor),
  };
}

const departments: { [Link in KanbanLink]?: KanbanDepartment } = {
  invoice: "documenti",
  document: "documenti",
  cash: "banca",
  bank: "banca",
  f24: "banca",
  vat: "fiscale",
  deadline: "fiscale",
  movement: "contabilita",
  balance: "contabilita",
};

/**
 * A link found in the table decides, and visibility only where there is none: f24 gives banca,
 * none with solo_studio gives studio. A card that has a department keeps it when its link changes,
 * as contentOf asks here only when none is set.
 */
function departmentOf({ linkedEntityType = "none", visibility }: WholeCard): KanbanDepartment {
  return departments[linkedEntityType] ?? (visibility === "solo_studio" ? "studio" : "amministrazione");
}

// Lists of a card

function isWhole(payload: Payload): payload is WholeCard {
  return ["title", "status", "priority", "assignee", "visibility"].every((field) => field in payload);
}

/** What is to be stored, with all that stays of the card as it is. */
function wholeCard(existing: KanbanCard | undefined, payload: Payload): WholeCard {
  // A title marks a full edit: each field sent replaces the stored one, so a checklist sent here
  // stands for the whole list.
  if (existing && payload.title !== undefined) return { ...existing, ...payload };
  if (existing) {
    // Without a title only the three lists are read, and a status sent along is ignored. Comments
    // are just those sent, because withComments adds them to the stored ones itself.
    return {
      ...existing,
      comments: payload.comments ?? [],
      checklist: withEntries(existing.checklist, payload.checklist ?? []),
      attachments: withEntries(existing.attachments, payload.attachments ?? []),
    };
  }
  if (!isWhole(payload)) throw new Error("Scheda non trovata.");
  return payload;
}

/**
 * With a and b stored, sending a changed b and an entry without an id gives a, the changed b, then
 * the new entry. It gets its id later, in checklistOf or attachmentsOf.
 */
function withEntries<Entry extends { id: string }>(stored: Entry[], changed: Partial<Entry>[]): Partial<Entry>[] {
  const isStored = ({ id }: Partial<Entry>) => stored.some((entry) => entry.id === id);
  return [
    ...stored.map((entry) => ({ ...entry, ...changed.find(({ id }) => id === entry.id) })),
    ...changed.filter((entry) => !isStored(entry)),
  ];
}

function checklistOf(items: Partial<KanbanChecklistItem>[]): KanbanChecklistItem[] {
  const kept = items.flatMap(({ id, text, done }) => {
    const filled = filledText(text);
    return filled ? [{ id: id || randomUUID(), text: filled, done: Boolean(done) }] : [];
  });
  // Entries without text are gone by now and take up no place; beyond 60 the last ones are
  // dropped.
  return kept.slice(0, 60);
}

/** New comments follow the stored ones. What a page still has before them was cut off long ago. */
function withComments(stored: KanbanComment[], sent: Partial<KanbanComment>[], signature: Signature): KanbanComment[] {
  // With c1 and c2 stored and old, c1, c2, x sent, the index is 2 and only x is added. If none of
  // those sent is stored it is -1, and all of them count as new. Author and time come from the
  // signature, not from the payload.
  const lastStored = sent.findLastIndex(({ id }) => stored.some((comment) => comment.id === id));
  const added = sent.slice(lastStored + 1).flatMap(({ id, content }) => {
    const filled = filledText(content);
    return filled ? [{ id: id || randomUUID(), ...signature, content: filled }] : [];
  });
  // The newest 120 stay: 119 stored and 3 added make 122, and the oldest two go.
  return [...stored, ...added].slice(-120);
}

function attachmentsOf(
  sent: Partial<KanbanAttachment>[] | undefined,
  stored: KanbanAttachment[],
  now: string,
): KanbanAttachment[] {
  const files = new Set(stored.map(({ dataUrl }) => dataUrl));
  // No list sent means that the stored one stays. An entry without a name, or with neither file
  // nor link, is dropped without an error.
  const kept = (sent ?? stored).flatMap(({ id, name, mimeType, size, dataUrl, url, createdAt }) => {
    const [filledName, link] = [filledText(name), filledText(url)];
    if (!filledName || !(dataUrl || link)) return [];
    // A file that is already on the card isn't measured against the limit again, so it can't block
    // a later save.
    if (!files.has(dataUrl)) assertAttachmentSize({ attachmentSize: size, attachmentDataUrl: dataUrl });
    return [
      {
        id: id || randomUUID(),
        name: filledName,
        mimeType,
        size: contentSize(dataUrl) || size,
        dataUrl,
        url: link,
        createdAt: createdAt || now,
      },
    ];
  });
  return kept.slice(0, 30);
}
