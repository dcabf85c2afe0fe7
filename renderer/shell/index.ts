import { showListsFromStart } from "../records/list-places";
import type { DetailKind, ModalName } from "../records/names";
import { storeSidebarCollapsed, storeTheme } from "../records/preferences";
import { appState, sets } from "../records/state";
import { showNewest } from "../ui/conversation";
import { boardControls } from "./boards";
import { telvara } from "./bridge";
import { openEntityDetail, renderDetail } from "./detail";
import { removeEntry } from "./entries";
import { dispatchButtonAction } from "./events";
import { saveFile } from "./files";
import { closeLegalNotice, submitLegalAcceptance } from "./legal-notice";
import { listControls } from "./lists";
import { loadAppData } from "./loader";
import { lengthenList } from "./long-list";
import { endModal, openModal } from "./modals";
import { navigateBack, navigateToView } from "./navigation";
import type { Area } from "./registry";
import { searchControls } from "./search";
import { logout, submitLogin, submitPasswordChange, submitPreloginSupportRequest } from "./sign-in";

/** Where the pointer went down: a text selected beyond the edge of a dialog must not close it. */
let pressed: EventTarget | null = null;

/** What the frame itself offers; it registers like every area. */
export const shell: Area = {
  modals: {
    detail: {
      title: () => appState.detailTitle ?? "Dettaglio",
      body: renderDetail,
      get layout() {
        return appState.detailLayout;
      },
      close: () => {
        appState.detailRecord = undefined;
      },
    },
  },

  actions: {
    "toggle-sidebar": () => {
      appState.sidebarCollapsed = !appState.sidebarCollapsed;
      storeSidebarCollapsed(appState.sidebarCollapsed);
    },
    "toggle-theme": () => {
      appState.uiTheme = appState.uiTheme === "dark" ? "light" : "dark";
      storeTheme(appState.uiTheme);
    },
    "skip-menu": () => document.querySelector<HTMLElement>(".view")?.focus(),
    "navigate-back": navigateBack,
    "toggle-notifications": sets(() => ({ notificationOpen: !appState.notificationOpen })),
    "close-notifications": sets(() => ({ notificationOpen: false })),
    "dismiss-notice": sets(() => ({ notice: undefined })),
    "dismiss-error": sets(() => ({ error: undefined })),
    "clear-search": () => {
      appState.globalSearch = "";
      showListsFromStart();
      document.getElementById("global-search")?.focus();
    },
    "demo-notice-ack": sets(() => ({ demoNoticeOpen: false })),
    "open-legal": sets(() => ({ legalNoticeOpen: true })),
    "close-legal": closeLegalNotice,
    refresh: () => {
      appState.heldLists = [];
      return loadAppData();
    },
    unfold: ({ id }) => {
      const section = document.getElementById(id);
      if (!(section instanceof HTMLDetailsElement)) return;
      section.open = true;
      section.scrollIntoView();
    },
    "remove-entry": (_, button) => removeEntry(button),
    "save-file": ({ file = "", name }) => saveFile(file, name || "documento"),
    logout,
    "open-export": async ({ path = "" }) => void (await telvara.command("file.openExport", { path })),
    "show-export": async ({ path = "" }) => void (await telvara.command("file.showExportInFolder", { path })),
  },

  forms: {
    login: { submit: submitLogin, busyLabel: "Accesso in corso..." },
    "login-support": { submit: submitPreloginSupportRequest, busyLabel: "Invio in corso..." },
    "password-change": { submit: submitPasswordChange },
    "legal-acceptance": { submit: submitLegalAcceptance, busyLabel: "Salvataggio..." },
  },

  drawn: { conversations: showNewest },

  controls: {
    "data-view": {
      click: (view, { dataset }) => navigateToView(view, dataset),
    },
    "data-modal": { click: (name, { dataset }) => openModal(name as ModalName, dataset) },
    "data-modal-close": { click: endModal },
    "data-modal-overlay": {
      pointerdown: (_, _overlay, event) => {
        pressed = event.target;
      },
      click: (_, overlay, event) => {
        if (event.target !== overlay || pressed !== overlay) return false;
        endModal();
      },
    },
    "data-detail": { click: (kind, { dataset }) => openEntityDetail(kind as DetailKind, dataset["id"] ?? "") },
    "data-action": { click: (_, button) => dispatchButtonAction(button) },
    "data-longer-list": { click: lengthenList },
    ...boardControls,
    ...listControls,
    ...searchControls,
    "data-login-toggle-password": {
      click: (_, button) => {
        appState.loginPasswordVisible = !appState.loginPasswordVisible;
        button.closest(".sign-in-field")?.querySelector("input")?.focus();
      },
    },
    "data-login-help": { click: sets(() => ({ loginHelpVisible: !appState.loginHelpVisible })) },
    "data-login-support-open": { click: sets(() => ({ loginSupportOpen: !appState.loginSupportOpen })) },
    "data-login-support-close": { click: sets(() => ({ loginSupportOpen: false })) },
    "data-login-support-new": { click: sets(() => ({ loginSupportReceipt: undefined })) },
  },
};
