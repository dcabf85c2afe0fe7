import type { Protocol } from "devtools-protocol";
import { isAllowedExternalUrl } from "./addresses";
import type { DevTools } from "./devtools";
import { openWithSystem } from "./system";

interface Rules {
  developerTools: boolean;
  /** The application's window has been closed. */
  closed?(): void;
  /** The closed window is wanted again. */
  activate(): void;
}

/** Lets the application's one window live and refuses every other; gives the session of its page. */
export function keepOneWindow(devtools: DevTools, { developerTools, closed, activate }: Rules): Promise<string> {
  let page: string | undefined;
  let isClosed = false;

  devtools.on("Page.windowOpen", ({ url }) => openOutside(url));
  devtools.on("Page.frameRequestedNavigation", ({ url, disposition }) => {
    if (disposition !== "currentTab") openOutside(url);
  });
  devtools.on("Target.detachedFromTarget", ({ sessionId }) => {
    if (sessionId !== page) return;
    isClosed = true;
    closed?.();
  });

  return new Promise((found) => {
    devtools.on("Target.attachedToTarget", ({ sessionId, targetInfo }) => {
      // A new window waits here before it loads anything, and the page that opened it waits with it.
      devtools.tell("Runtime.runIfWaitingForDebugger", undefined, sessionId);
      const isWindow = targetInfo.type === "page";
      if (isWindow && !page) {
        page = sessionId;
        found(sessionId);
      } else if (isWindow && isClosed) {
        activate();
      } else if (isWindow || (isDeveloperTools(targetInfo) && !developerTools)) {
        devtools.tell("Target.closeTarget", { targetId: targetInfo.targetId });
      }
    });
  });
}

function isDeveloperTools({ url }: Protocol.Target.TargetInfo): boolean {
  return url.startsWith("devtools:");
}

/** A link that asks for a window of its own opens in the user's browser or mail program. */
function openOutside(address: string): void {
  if (!isAllowedExternalUrl(address)) return;
  openWithSystem(address).catch((error) => console.warn("Collegamento non aperto:", error));
}
