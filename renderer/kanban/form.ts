/*
 * Runs the form for a new or an existing card, from opening to saving. Opening notes in appState
 * which card is edited or what a new one starts with, rendering fills the fields from there, and
 * submitCard reads them back and sends them through storeCard. Meanwhile alignAssignment keeps
 * roles and visibility in step with the other fields. Status, assignment and department are drawn
 * for staff only, so submitCard brings defaults for a new card without them. Closing must clear
 * the state that belongs to the form.
 */
import type {
  KanbanCard,
  KanbanChecklistItem,
  KanbanDepartment,
  KanbanLink,
  KanbanStatus,
  OperationalRole,
  Priority,
  RoleId,
} from "../../shared/contracts";
import { splitList } from "../../shared/text";
import { isAccountantOrStudio, isStudioStaff, namedCompanies } from "../records/access";
import { companyOfBooks } from "../records/active-client";
import {
  activeCompanyUsers,
  companyDisplayName,
  kanbanDepartments,
  kanbanLinks,
  kanbanRoles,
  kanbanStatuses,
  priorityChoices,
  userRoleNames,
  visibilityNames,
} from "../records/labels";
import { recordById } from "../records/records";
import { appState } from "../records/state";
import { openEntityDetail } from "../shell/detail";
import { changesTo, typedTexts } from "../shell/forms";
import { endModal } from "../shell/modals";
import type { Arguments } from "../shell/registry";
import { closeButton, field, formFoot, formSection, options } from "../ui/components";
import { type Content, html, type Markup } from "../ui/html";
import { userFullName } from "./cards";
import { storeCard } from "./changes";
import { coverChoices } from "./covers";
import { attachmentFields, typedAttachments } from "./sheet";

/** `id` names the card to change; `status` the column in which a new one begins. The rest fills a new one in. */
export function openCardForm({ id, status, ...proposal }: Arguments): void {
  // No id means a new card: the title of the form, the draft key and editedCard all go by this.
  appState.editingKanbanCardId = id;
  const { companyId, title, description, assignedUserId } = proposal;
  // A proposal needs a title; without one the other values are dropped. It starts at high
  // priority, while a blank card starts at medium.
  appState.kanbanProposal = title ? { companyId, title, description, assignedUserId, priority: "high" } : undefined;
  appState.kanbanDefaultStatus = status as KanbanStatus | undefined;
}

export function closeCardForm(): void {
  appState.editingKanbanCardId = undefined;
  appState.kanbanDefaultStatus = undefined;
  // openCardForm resets the other three entries but not this one: a company left here would decide
  // whose users the next form offers.
  appState.kanbanFormCompanyId = undefined;
  appState.kanbanProposal = undefined;
}

export function editedCard(): KanbanCard | undefined {
  // Looks the card up at each call, so it comes as appState holds it now, not as it was when the
  // form was opened.
  return recordById(appState.kanbanCards, appState.editingKanbanCardId);
}

export function cardFormTitle(): string {
  return appState.editingKanbanCardId ? "Modifica scheda attivita" : "Nuova scheda attivita";
}

export function cardDraftKey(): string {
  // Each card and each proposal has a key of its own, so their drafts do not mix: a proposal
  // titled "Banca" gives "kanban-card-Banca", a blank card "kanban-card-new".
  return `kanban-card-${appState.editingKanbanCardId ?? appState.kanbanProposal?.title ?? "new"}`;
}

export function renderCardForm(): Markup {
  const card = editedCard();
  const companies = namedCompanies();
  const shown: Partial<KanbanCard> = card ?? appState.kanbanProposal ?? {};
  // If this stays undefined, the choice of company begins with an empty entry, and "required"
  // holds the form back until a client is chosen.
  const companyId = shown.companyId ?? companyOfBooks()?.id;
  // Sets the height of the description between 3 and 8 rows: 1 line gives 3 rows, 5 lines give 5,
  // and 20 lines give 8.
  const lines = shown.description?.split("\n").length ?? 0;
  return html`
    <form id="kanban-card" class="form" data-form="kanban-card">
      ${renderHolder(card)}
      <div class="fields">
        ${
          companies.length > 1 &&
          field(
            { label: "Azienda", whole: true },
            html`
              <select name="companyId" required data-kanban-company>
                ${options(companyId ? companies : [["", "Seleziona il cliente"], ...companies], companyId)}
              </select>`,
          )
        }
        ${field(
          { label: "Titolo", whole: true },
          html`<input name="title" required autofocus autocomplete="off" value="${shown.title}" placeholder="Es. Caricare F24, controllare scadenza, chiamare fornitore">`,
        )}
        ${field(
          { label: "Descrizione", whole: true },
          html`<textarea name="description" rows="${Math.min(Math.max(lines, 3), 8)}" placeholder="Scrivi liberamente cosa deve essere fatto, controllato o ricordato">${shown.description}</textarea>`,
        )}
        ${field({ label: "Priorita" }, html`<select name="priority">${options(priorityChoices("medium", "high", "critical", "low"), shown.priority ?? "medium")}</select>`)}
        ${field({ label: "Scadenza" }, html`<input type="date" name="dueDate" value="${card?.dueDate}">`)}
        ${isStudioStaff() && renderAssignment(shown, appState.kanbanFormCompanyId ?? companyId)}
      </div>
      ${renderDetails(card)}
      ${formFoot(card ? "Aggiorna scheda" : "Salva scheda", closeButton("Annulla"))}
    </form>`;
}

/**
 * This notice only informs: renderAssignment draws the same fields whether the card is locked or
 * not.
 */
function renderHolder(card: KanbanCard | undefined): Content {
  return (
    card?.assignmentLocked &&
    html`
      <div class="notice">
        <p>
          <strong>Assegnazione bloccata dalla presa in carico</strong><br>
          ${card.takenInChargeByName || "Un operatore"} ha preso in carico l'attivita. Le modifiche di assegnazione restano tracciate e sono riservate ai profili autorizzati.
        </p>
      </div>`
  );
}

/** The users of the company, and whoever has the card now: saving takes it from nobody. */
function people({ assignedUserId: stored }: Partial<KanbanCard>, companyId: string | undefined): [string, string][] {
  // Without a company there are no users to offer, only the empty entry and whoever has the card
  // already.
  const users = companyId ? activeCompanyUsers(companyId) : [];
  const choices = users.map((user): [string, string] => [
    user.id,
    `${user.fullName} - ${user.email} (${userRoleNames(user)})`,
  ]);
  // A select cannot hold a value for which it has no option. It would fall back to the empty
  // entry, and saving would send that as a change. Somebody who is no longer among the company's
  // active users therefore gets an entry, with the id in place of a name that is not found.
  const isMissing = stored && !users.some(({ id }) => id === stored);
  return [
    ["", "Non assegnata a persona"],
    ...(isMissing ? [[stored, userFullName(stored)] satisfies [string, string]] : []),
    ...choices,
  ];
}

/** Who works on it, who sees it and how far it is: decided by those who manage the board. */
function renderAssignment(card: Partial<KanbanCard>, companyId: string | undefined): Markup {
  const { status, actionRequiredTo, assignee, assignedUserId, visibility } = card;
  // A card that is already hidden keeps the hidden choice, whoever edits it. Without that option
  // the select would fall to "cliente_studio", and saving would show the card to the client.
  const mayHide = isAccountantOrStudio() || visibility === "solo_studio";
  const { cliente_studio } = visibilityNames;
  // The awaited role falls back to the assignee: with assignee "contabile" and no
  // actionRequiredTo, both fields show "contabile"; with neither, both show "cliente".
  const awaited = (actionRequiredTo || assignee) ?? "cliente";
  return html`
    ${field({ label: "Stato" }, html`<select name="status">${options(kanbanStatuses, status ?? appState.kanbanDefaultStatus ?? "todo")}</select>`)}
    ${field({ label: "Azione richiesta a" }, html`<select name="actionRequiredTo">${options(kanbanRoles, awaited)}</select>`)}
    ${field({ label: "Assegnata a" }, html`<select name="assignee">${options(kanbanRoles, assignee ?? "cliente")}</select>`)}
    ${field({ label: "Utente specifico" }, html`<select name="assignedUserId">${options(people(card, companyId), assignedUserId)}</select>`)}
    ${field({ label: "Visibilita" }, html`<select name="visibility">${options(mayHide ? visibilityNames : { cliente_studio }, visibility)}</select>`)}`;
}

/** A card waits for the role of whoever gets it, until another is chosen. */
export function alignAssignment(form: HTMLFormElement, changed?: string): void {
  // Roles come before audience, because alignAudience reads the actionRequiredTo that alignRoles
  // has just set. Values set by script fire no change event, so the second step has to be called
  // here.
  if (changed === "assignedUserId") alignRoles(form);
  if (changed === "visibility") withOwnAudience.add(form);
  if (changed === "assignedUserId" || changed === "actionRequiredTo") alignAudience(form);
}

function choose(form: HTMLFormElement, name: string, value: string): void {
  const choice = form.elements.namedItem(name) as HTMLSelectElement;
  // A value that the select does not offer is passed over, since assigning it would leave nothing
  // selected. This is what happens to "solo_studio" for those who may not hide a card.
  if ([...choice.options].some((option) => option.value === value)) choice.value = value;
}

function alignRoles(form: HTMLFormElement): void {
  const user = recordById(appState.users, typedTexts(form)("assignedUserId"));
  // Taking the person away leaves both roles as they are.
  if (!user) return;
  const has = (roleId: RoleId) => user.roleIds.includes(roleId);
  // The studio role wins: a user who has both becomes "commercialista", and one who has neither
  // counts as "cliente".
  const role = has("role-studio") ? "commercialista" : has("role-accountant") ? "contabile" : "cliente";
  for (const name of ["actionRequiredTo", "assignee"]) choose(form, name, role satisfies OperationalRole);
}

/** The forms whose author has said himself who sees the card. */
const withOwnAudience = new WeakSet<HTMLFormElement>();

/** What a new card gives to a colleague is no business of the client, unless its author says so. */
function alignAudience(form: HTMLFormElement): void {
  // A stored card keeps its visibility, and so does a form whose author has chosen one. The note
  // is kept for each form element, so a newly built form starts without it.
  if (editedCard() || withOwnAudience.has(form)) return;
  // Giving a new card to an accountant sets "contabile" and with it "solo_studio"; giving it to a
  // client afterwards turns it back to "cliente_studio".
  const isForFirm = ["commercialista", "contabile"].includes(typedTexts(form)("actionRequiredTo"));
  choose(form, "visibility", isForFirm ? "solo_studio" : "cliente_studio");
}

function renderDetails(card: KanbanCard | undefined): Markup {
  const staff = isStudioStaff();
  return formSection({
    title: "Dettagli",
    fields: html`
      ${staff && field({ label: "Reparto" }, html`<select name="department">${options(kanbanDepartments, card?.department ?? "amministrazione")}</select>`)}
      ${field(
        { label: "Richiesta da" },
        html`<input name="requestedBy" autocomplete="off" value="${card?.requestedBy || appState.session?.fullName}" placeholder="Persona o reparto richiedente">`,
      )}
      ${field({ label: "Data inizio" }, html`<input type="date" name="startDate" value="${card?.startDate}">`)}
      ${field({ label: "Tag" }, html`<input name="tags" autocomplete="off" value="${card?.tags.join(", ")}" placeholder="documenti, urgente, banca">`)}
      ${field({ label: "Colore copertina" }, html`<select name="coverColor">${options(coverChoices(), card?.coverColor)}</select>`)}
      ${field({ label: "Collegamento" }, html`<select name="linkedEntityType">${options(kanbanLinks, card?.linkedEntityType ?? "none")}</select>`)}
      ${field(
        { label: "ID/numero collegato", width: "wide" },
        html`<input name="linkedEntityId" autocomplete="off" value="${card?.linkedEntityId}" placeholder="Es. ID fattura, F24, movimento, periodo IVA">`,
      )}
      ${field(
        { label: "Checklist", whole: true },
        html`<textarea name="checklist" rows="3" placeholder="Un punto per riga">${checklistText(card)}</textarea>`,
      )}
      ${!card && field({ label: "Allegati", whole: true }, html`<span class="one-field">${attachmentFields()}</span>`)}`,
  });
}

/**
 * Writes what parseChecklistText reads. submitCard also compares the typed text with this one to
 * tell whether the checklist was touched, so the two formats have to change together.
 */
function checklistText(card: KanbanCard | undefined): string {
  return (card?.checklist ?? []).map(({ text, done }) => (done ? `[x] ${text}` : text)).join("\n");
}

/** One item a line, "[x]" before what is done. An item that was there keeps its identity, and stays done. */
export function parseChecklistText(text: string, existing: KanbanChecklistItem[] = []): Partial<KanbanChecklistItem>[] {
  // Items are recognised by their text, whatever its case. A line that has been reworded matches
  // none and becomes a new item without an id.
  const known = new Map(existing.map((item) => [item.text.toLowerCase(), item]));
  return text.split("\n").flatMap((line) => {
    // "[X] Caricare F24" becomes "Caricare F24". An empty line, or a mark with nothing behind it,
    // leaves no text and is dropped.
    const typed = line.trim().replace(/^\[x\]\s*/i, "");
    if (!typed) return [];
    const item = known.get(typed.toLowerCase());
    // The mark is looked for in the line as typed, since it has been cut from the text; hence the
    // allowance for leading spaces.
    return [{ id: item?.id, text: typed, done: item?.done || /^\s*\[x\]/i.test(line) }];
  });
}

/** Sends what has been changed of a stored card: what a colleague has done to it meanwhile stays. */
export async function submitCard(form: HTMLFormElement): Promise<void> {
  const card = editedCard();
  const text = typedTexts(form);
  // The company field is there only when there are several to choose from. Otherwise the card
  // keeps its own company, and a new one goes to the company whose books are open.
  const companyId = text("companyId") || card?.companyId || companyOfBooks()?.id;
  if (!companyId) throw new Error("Seleziona il cliente prima di creare o modificare una pratica.");
  const assignee = (text("assignee") || "cliente") as OperationalRole;
  const title = text("title");
  const content = {
    companyId,
    description: text("description"),
    priority: text("priority") as Priority,
    dueDate: text("dueDate"),
    startDate: text("startDate"),
    requestedBy: text("requestedBy"),
    coverColor: text("coverColor"),
    linkedEntityType: text("linkedEntityType") as KanbanLink,
    linkedEntityId: text("linkedEntityId"),
    status: (text("status") || "todo") as KanbanStatus,
    assignee,
    actionRequiredTo: (text("actionRequiredTo") || assignee) as OperationalRole,
    assignedUserId: text("assignedUserId"),
    department: (text("department") || "amministrazione") as KanbanDepartment,
    visibility: (text("visibility") || "cliente_studio") as KanbanCard["visibility"],
  };
  const tags = splitList(text("tags"));
  const checklist = parseChecklistText(text("checklist"), card?.checklist);
  if (card) {
    const { id } = card;
    // Tags and checklist are lists and are compared as text, apart from the other fields; when
    // unchanged they are left out of the payload altogether. The id and the title are sent each
    // time.
    await storeCard({
      id,
      title,
      ...changesTo(card, content),
      ...(tags.join() !== card.tags.join() && { tags }),
      ...(text("checklist") !== checklistText(card) && { checklist }),
    });
    // Reached only once the card is stored: a failure is thrown before this, and the form stays
    // open.
    endModal();
    openEntityDetail("kanban-card", id);
  } else {
    // Attachments are read before anything is sent, so a file that fails leaves no half-made card
    // behind. Only a new card has them in this form.
    await storeCard({ title, ...content, tags, checklist, attachments: await typedAttachments(form) });
    endModal();
  }
  // Where no client is chosen, no board shows the card.
  const board = companyOfBooks() ? "nella bacheca" : `nella bacheca di ${companyDisplayName(companyId)}`;
  appState.notice = `Scheda salvata ${board}.`;
}
