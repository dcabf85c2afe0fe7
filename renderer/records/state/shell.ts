import type { SessionUser, ViewId } from "../../../shared/contracts";
import type { Markup } from "../../ui/html";
import type { DetailKind, ModalName } from "../names";
import { readStoredSidebarCollapsed, readStoredTheme } from "../preferences";
import type { LoadedField } from "./loaded";

/** How far a user has come in a list. */
export interface ListPlace {
  page?: number;
  /** Rows on a page. */
  size?: number;
  /** The title of the column that sorts it. */
  column?: string;
  descending?: boolean;
  /** The row to which a link has led: the list opens on its page. */
  row?: string;
}

export interface ShellState {
  session?: SessionUser;
  /** The session as it came with changes of others that the page doesn't show yet. */
  news?: SessionUser;
  view: ViewId;
  /** Earlier views, oldest first. */
  viewHistory: ViewId[];
  busy: boolean;
  /** Whether this session's first data are there: until then nothing can be said about any. */
  dataLoaded: boolean;
  /** Some data are still on their way. */
  loading: boolean;
  /** Whoever was interrupted finds his work again once all that it needs is there. */
  resuming?: boolean;
  /** The request whose answer each field holds. */
  filledBy: { [Field in LoadedField]?: string };
  error?: string;
  /** What has gone well; with the path of the file that came of it. */
  notice?: string | { text: string; path: string };
  globalSearch: string;
  /** Whether the results of the search lie below its field. */
  searchOpen: boolean;
  /** Where the user has left each list. */
  lists: Record<string, ListPlace>;
  /** Lists that stay as they are while their user works in them. */
  heldLists: string[];
  /** How far the long lists of the view have been opened. */
  listSteps: Record<string, number>;
  notificationOpen: boolean;
  uiTheme: "light" | "dark";
  sidebarCollapsed: boolean;
  activeModal?: ModalName;
  /** Lies over the active one, where what was typed waits for its end. */
  upperModal?: ModalName;
  /** What covers the whole window beneath it. */
  fullModal?: ModalName;
  detailTitle?: string;
  detailHtml?: Markup;
  detailLayout?: "wide";
  /** The record that the detail modal shows, so that it can be shown again after a load. */
  detailRecord?: { kind: DetailKind; id: string };
}

export function shellState(): ShellState {
  return {
    view: "dashboard",
    viewHistory: [],
    busy: false,
    dataLoaded: false,
    loading: false,
    filledBy: {},
    globalSearch: "",
    searchOpen: false,
    lists: {},
    heldLists: [],
    listSteps: {},
    notificationOpen: false,
    uiTheme: readStoredTheme(),
    sidebarCollapsed: readStoredSidebarCollapsed(),
  };
}
