import { type DesktopBridge, sessionEnded } from "../../shared/contracts";
import { messageOf } from "../../shared/text";
import { appState } from "../records/state";

/** The user who asked has signed out in the meantime: the answer is nobody's business any more. */
class SessionEnded extends Error {}

/** The page's bridge, or the reason why there is none. */
function requireDesktopBridge(): DesktopBridge {
  const bridge = (globalThis as { telvara?: Partial<DesktopBridge> }).telvara;
  if (bridge?.command && bridge.query) return bridge as DesktopBridge;
  throw new Error(
    "Componenti dell'app non caricati correttamente. Chiudi Telvara, installa l'ultimo aggiornamento e riapri l'app.",
  );
}

let endSession: (reason: string) => void = () => {};

/** Says what happens when an answer ends the session, whatever was asked. */
export function whenSessionEnds(end: typeof endSession): void {
  endSession = end;
}

async function answer<Result>(request: Promise<Result>): Promise<Result> {
  const token = appState.session?.token;
  const [outcome] = await Promise.allSettled([request]);
  if (token && token === appState.session?.token && outcome.status === "rejected") {
    if (outcome.reason?.name === sessionEnded) endSession(messageOf(outcome.reason));
  }
  if (token !== appState.session?.token) throw new SessionEnded();
  if (outcome.status === "rejected") throw outcome.reason;
  return outcome.value;
}

/** The way to the data. An answer reaches its caller only while the session that asked for it lasts. */
export const telvara: DesktopBridge = {
  get edition() {
    return (globalThis as { telvara?: DesktopBridge }).telvara?.edition ?? "standard";
  },
  command: async (...request) => answer(requireDesktopBridge().command(...request)),
  query: async (...request) => answer(requireDesktopBridge().query(...request)),
};

export function isNimbraEdition(): boolean {
  return telvara.edition === "nimbra";
}

/** What to tell the user of a failure; nothing when it belongs to a session that has ended. */
export function failureMessage(failure: unknown): string | undefined {
  if (failure instanceof SessionEnded) return undefined;
  return messageOf(failure);
}
