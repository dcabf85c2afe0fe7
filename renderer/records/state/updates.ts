/**
 * Tells whether an update is being installed; it starts as false.
 */
export interface UpdatesState {
  updateInstalling: boolean;
}

export function updatesState(): UpdatesState {
  return {
    updateInstalling: false,
  };
}
