import type { SessionUser } from "../../../shared/contracts";
import type { Markup } from "../../ui/html";
import type { DetailKind, ModalName, ViewId } from "../names";
import { readStoredSidebarCollapsed, readStoredTheme } from "../preferences";

export interface ShellState {
  session?: SessionUser;
  view: ViewId;
  /** Earlier views, oldest first. */
  viewHistory: ViewId[];
  busy: boolean;
  /** Whether a load of this session has ended well: until then nothing can be said about the data. */
  dataLoaded: boolean;
  error?: string;
  notice?: string;
  globalSearch: string;
  /** How far the long lists of the view have been opened. */
  listSteps: Record<string, number>;
  notificationOpen: boolean;
  uiTheme: "light" | "dark";
  sidebarCollapsed: boolean;
  activeModal?: ModalName;
  detailTitle?: string;
  detailHtml?: Markup;
  detailLayout?: "wide" | "full";
  /** The record that the detail modal shows, so that it can be shown again after a load. */
  detailRecord?: { kind: DetailKind; id: string };
}

export function shellState(): ShellState {
  return {
    view: "dashboard",
    viewHistory: [],
    busy: false,
    dataLoaded: false,
    globalSearch: "",
    listSteps: {},
    notificationOpen: false,
    uiTheme: readStoredTheme(),
    sidebarCollapsed: readStoredSidebarCollapsed(),
  };
}
