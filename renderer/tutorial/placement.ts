/*
 * Works out where a tooltip goes beside a framed element, as pure arithmetic on viewport pixels;
 * the caller measures and applies the styles. Both functions pick a side first, then derive
 * coordinates from it, and last pull these inside the window, so the tooltip may cover the element
 * when space is short.
 */
import type { Side } from "./steps";

interface Size {
  width: number;
  height: number;
}

type Box = Pick<DOMRect, "top" | "right" | "bottom" | "left" | "width" | "height">;

interface TooltipPosition {
  left: number;
  top: number;
  placement: Side;
  maxHeight: number;
}

const gap = 16;
const edge = 12;

/**
 * When the range is empty, `lowest` wins: a tooltip 320 wide in a window of 300 gives a highest of
 * -32, and left becomes 12.
 */
function between(value: number, lowest: number, highest: number): number {
  return Math.round(Math.min(Math.max(value, lowest), Math.max(lowest, highest)));
}

/** Where the explanation stands beside the framed element: on the wished side, else on the first with enough room. */
export function computeTutorialTooltipPosition(box: Box, tooltip: Size, view: Size, wished?: Side): TooltipPosition {
  // What is left over once gap and tooltip are taken off; below zero it doesn't fit.
  const room: Record<Side, number> = {
    right: view.width - box.right - gap - tooltip.width,
    bottom: view.height - box.bottom - gap - tooltip.height,
    left: box.left - gap - tooltip.width,
    top: box.top - gap - tooltip.height,
  };
  const sides: Side[] = ["right", "bottom", "left", "top"];
  const candidates = wished ? [wished, ...sides.filter((side) => side !== wished)] : sides;
  // Adds the tooltip's size back, so that free pixels beside and above can be compared. On a tie
  // the earlier candidate stays, the wished side first.
  const space = (side: Side) => room[side] + (side === "left" || side === "right" ? tooltip.width : tooltip.height);
  const roomiest = candidates.reduce((best, side) => (space(side) > space(best) ? side : best));
  const placement = candidates.find((side) => room[side] >= 0) ?? roomiest;

  const centred = {
    left: box.left + box.width / 2 - tooltip.width / 2,
    top: box.top + box.height / 2 - tooltip.height / 2,
  };
  const places: Record<Side, { left: number; top: number }> = {
    right: { ...centred, left: box.right + gap },
    bottom: { ...centred, top: box.bottom + gap },
    left: { ...centred, left: box.left - tooltip.width - gap },
    top: { ...centred, top: box.top - tooltip.height - gap },
  };
  const { left, top } = places[placement];
  return {
    left: between(left, edge, view.width - tooltip.width - edge),
    top: between(top, edge, view.height - tooltip.height - edge),
    placement,
    maxHeight: Math.max(180, view.height - 2 * edge),
  };
}

/** In a narrow window the explanation stands above or below, where there is more room. */
export function narrowTooltipPosition(box: Box, tooltip: Size, view: Size): TooltipPosition {
  // 18 is the distance of 10 from the element plus 8 to the window's edge.
  const above = Math.max(0, box.top - 18);
  const below = Math.max(0, view.height - box.bottom - 18);
  const placement = below >= above ? "bottom" : "top";
  const maxHeight = Math.max(116, Math.max(above, below));
  // The measured height may exceed the cap, and `top` must count with the capped one: with box.top
  // 400 and a tooltip of 500, 382 remain and top is 8.
  const height = Math.min(tooltip.height, maxHeight);
  return {
    left: between(box.left + box.width / 2 - tooltip.width / 2, 8, view.width - tooltip.width - 8),
    top: between(placement === "bottom" ? box.bottom + 10 : box.top - height - 10, 8, view.height - height - 8),
    placement,
    maxHeight,
  };
}
