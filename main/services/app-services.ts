import type { Desktop } from "../desktop";
import type { DataStore } from "../storage/data-store";

/** The one service object: every request of the page ends here. */
export class AppServices {
  constructor(
    readonly store: DataStore,
    readonly desktop: Desktop,
  ) {}
}
