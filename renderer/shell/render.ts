import type { Markup } from "../ui/html";
import { merge, parse } from "../ui/merge";

interface Page {
  root: HTMLElement;
  draw: () => Markup;
  /** Completes the new content before it is merged. */
  prepare: (next: HTMLElement) => void;
  /** Runs once the live page shows it. */
  settle: (root: HTMLElement) => void;
}

let page: Page | undefined;

export function startRendering(started: Page): void {
  page = started;
}

/** Shows the page as `appState` describes it now. */
export function renderApp(): void {
  if (!page) return;
  const next = parse(page.draw());
  page.prepare(next);
  merge(page.root, next);
  page.settle(page.root);
}
