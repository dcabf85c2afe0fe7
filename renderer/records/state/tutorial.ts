/**
 * Keeps how far the tutorial has come: it starts closed, at step 0, and without a path.
 */
export interface TutorialState {
  tutorialOpen: boolean;
  tutorialCatalogOpen: boolean;
  tutorialFirstAccessPrompt: boolean;
  tutorialStep: number;
  tutorialAutoShown: boolean;
  tutorialPathId?: string;
}

export function tutorialState(): TutorialState {
  return {
    tutorialOpen: false,
    tutorialCatalogOpen: false,
    tutorialFirstAccessPrompt: false,
    tutorialStep: 0,
    tutorialAutoShown: false,
  };
}
