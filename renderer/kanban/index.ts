/*
 * Hands the shell one table that ties the kanban functions to the names used in the page's markup.
 * It holds hardly any logic: a key such as "move-kanban" or "kanban-checklist" has to equal the
 * data-action or data-form value that a renderer writes, or the button or form finds no handler.
 * Actions get their arguments by name from the element, so data-check-id arrives as checkId.
 * Handlers then either change appState, as the tab and company controls do through sets, or pass
 * the work on to the modules imported here.
 */
import type { KanbanStatus } from "../../shared/contracts";
import { sets } from "../records/state";
import type { KanbanState } from "../records/state/kanban";
import type { Area } from "../shell/registry";
import { dragCard, droppedCard, markColumn, unmarkColumn } from "./board";
import { renderKanbanBoardModal } from "./board-modal";
import { deleteCard, moveCard, showMoves, takeCard } from "./changes";
import { filterControls } from "./filters";
import {
  alignAssignment,
  cardDraftKey,
  cardFormTitle,
  closeCardForm,
  editedCard,
  openCardForm,
  renderCardForm,
  submitCard,
} from "./form";
import { closeRequest, openRequest, renderRequestedDocument, submitRequestedDocument } from "./requested-document";
import { addAttachment, addCheck, addComment, removeAttachment, removeCheck, renderCard, tickCheck } from "./sheet";
import { openTasks, renderTasksView } from "./tasks-view";

/** The work that a company and its accounting firm give each other. */
export const kanban: Area = {
  views: { tasks: { body: renderTasksView, open: openTasks } },

  modals: {
    kanbanBoard: { title: () => "Bacheca attivita", body: renderKanbanBoardModal, layout: "full" },
    kanbanCard: { title: cardFormTitle, body: renderCardForm, open: openCardForm, close: closeCardForm },
    requestedDocument: {
      title: () => "Invia documento",
      body: renderRequestedDocument,
      open: openRequest,
      close: closeRequest,
    },
  },

  details: { "kanban-card": renderCard },

  forms: {
    "kanban-card": { submit: submitCard, refresh: alignAssignment, edits: editedCard, draft: cardDraftKey },
    "requested-document": { submit: submitRequestedDocument },
    "kanban-comment": { submit: addComment },
    "kanban-checklist": { submit: addCheck },
    "kanban-attachment": { submit: addAttachment },
  },

  actions: {
    "move-kanban": ({ id, status }) => moveCard(id, status as KanbanStatus),
    "take-kanban": ({ id }) => takeCard(id),
    "delete-kanban": ({ id }) => deleteCard(id),
    "kanban-remove-check": ({ id, checkId }) => removeCheck(id, checkId),
    "kanban-remove-attachment": ({ id, attachmentId, name }) => removeAttachment(id, attachmentId, name),
  },

  controls: {
    "data-kanban-tab": { click: sets((tab) => ({ kanbanTab: tab as KanbanState["kanbanTab"] })) },
    "data-kanban-check": { change: tickCheck },
    "data-kanban-company": { change: sets((id) => ({ kanbanFormCompanyId: id })) },
    "data-kanban-card": { dragstart: dragCard },
    "data-kanban-column": {
      dragover: markColumn,
      dragleave: unmarkColumn,
      // The card comes from the drag event and the new status from the column it lands on, so a
      // drop on "review" makes the same moveCard call as the button for that status on the card's
      // sheet. The cast checks nothing: a column's attribute value must itself be a KanbanStatus.
      drop: (status, _column, event) => moveCard(droppedCard(event), status as KanbanStatus),
    },
    ...filterControls,
  },

  loaded: { kanbanCards: showMoves },
};
