/** How far an account has come, kept in the page's local storage. */
interface TutorialProgress {
  version: 1;
  /** Whether the user has answered the question of his first access. */
  promptDismissed: boolean;
  paths: Record<string, { stepIndex: number; completed: boolean; updatedAt: string }>;
}

function tutorialProgressKey(userId: string): string {
  return `telvara.guided-tutorial.v1.${encodeURIComponent(userId)}`;
}

function isRecord(value: unknown): value is Record<string, unknown> {
  return typeof value === "object" && value !== null && !Array.isArray(value);
}

/** What can't be read counts as never begun. */
export function loadTutorialProgress(userId: string): TutorialProgress {
  const empty: TutorialProgress = { version: 1, promptDismissed: false, paths: {} };
  try {
    const stored: unknown = JSON.parse(localStorage.getItem(tutorialProgressKey(userId)) ?? "null");
    if (!isRecord(stored) || stored["version"] !== 1 || !isRecord(stored["paths"])) return empty;
    const paths = stored["paths"] as TutorialProgress["paths"];
    return { version: 1, promptDismissed: stored["promptDismissed"] === true, paths };
  } catch {
    return empty;
  }
}

/** Without its storage the tour goes on, and only forgets how far it came. */
function storeTutorialProgress(userId: string, progress: TutorialProgress): void {
  try {
    localStorage.setItem(tutorialProgressKey(userId), JSON.stringify(progress));
  } catch {
    // Nothing depends on it.
  }
}

export function saveTutorialPathProgress(userId: string, pathId: string, stepIndex: number, completed: boolean): void {
  const progress = loadTutorialProgress(userId);
  const entry = { stepIndex, completed, updatedAt: new Date().toISOString() };
  storeTutorialProgress(userId, { ...progress, paths: { ...progress.paths, [pathId]: entry } });
}

export function dismissTutorialPrompt(userId: string): void {
  storeTutorialProgress(userId, { ...loadTutorialProgress(userId), promptDismissed: true });
}
