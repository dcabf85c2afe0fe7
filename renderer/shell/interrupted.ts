import { type AppState, forgetData, ownState } from "../records/state";

/** The page of a user whose session ended while he was typing. Nobody sees it before he has signed in again. */
interface Interrupted {
  content: ChildNode[];
  /** The state that it was drawn from, once another user needs his own. */
  state?: Partial<AppState>;
}

/** By user. */
const interrupted = new Map<string, Interrupted>();

function root(): HTMLElement {
  return document.getElementById("app")!;
}

export function isWorkInterrupted(): boolean {
  return interrupted.size > 0;
}

/** Takes the page away as it is, without what was loaded for it. */
export function interruptWork(userId: string): void {
  interrupted.set(userId, { content: [...root().childNodes] });
  root().replaceChildren();
  forgetData();
}

/** The state of a user's interrupted work; nothing where he has none. */
export function interruptedState(userId: string): Partial<AppState> | undefined {
  for (const work of interrupted.values()) {
    // Not before: handlers that were still under way have ended now.
    work.state ??= ownState();
  }
  return interrupted.get(userId)?.state;
}

/** Puts the page back: with the next drawing it shows the newest data, and what its user had typed. */
export function resumeWork(userId: string): void {
  root().replaceChildren(...interrupted.get(userId)!.content);
  interrupted.delete(userId);
}
