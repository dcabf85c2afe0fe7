/*
 * Handles the keydown events of a board. An arrow key becomes a step in columns and rows, which
 * either picks the card to focus or, with Ctrl, clicks that card's own button for the step.
 */
import type { Control } from "./registry";

// The keyboard walks a board from card to card, and with Ctrl takes the card along where it can be moved.

type Way = [columns: number, rows: number];

const ways: Record<string, Way> = {
  ArrowUp: [0, -1],
  ArrowDown: [0, 1],
  ArrowLeft: [-1, 0],
  ArrowRight: [1, 0],
};

function neighbour(board: HTMLElement, card: Element | null, [columns, rows]: Way): Element | undefined {
  const lists = [...board.querySelectorAll("ul")].map((list) => [...list.children]);
  const column = lists.findIndex((cards) => card && cards.includes(card));
  // With no card focused yet, any arrow enters at the first card of the first list.
  if (!card || column < 0) return lists[0]?.[0];
  const cards = lists[column + columns] ?? [];
  const row = lists[column]!.indexOf(card) + rows;
  // Sideways from row 4 into a list of 2 cards, min(4, 1) gives its last card. Past an edge the
  // result is undefined and focus stays.
  return cards[columns === 0 ? row : Math.min(row, cards.length - 1)];
}

function walk(_value: string, board: HTMLElement, event: Event): void {
  const { key, ctrlKey, target } = event as KeyboardEvent;
  const way = ways[key];
  if (!way || !(target as HTMLElement).matches(".board, li > button")) return;
  event.preventDefault();
  const card = (target as HTMLElement).closest("li");
  if (ctrlKey) card?.querySelector<HTMLElement>(`[data-step="${key}"]`)?.click();
  else neighbour(board, card, way)?.querySelector("button")?.focus();
  document.activeElement?.scrollIntoView({ block: "nearest", inline: "nearest" });
}

export const boardControls: Record<`data-${string}`, Control> = { "data-board": { keydown: walk } };
