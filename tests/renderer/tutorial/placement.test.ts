/*
 * Pins down by exact numbers where the tutorial's explanation stands beside its target, in a wide
 * window and in a narrow one.
 */
import { expect, test } from "vitest";
import { computeTutorialTooltipPosition, narrowTooltipPosition } from "../../../renderer/tutorial/placement";

const box = (left: number, top: number, width = 100, height = 40) => ({
  left,
  top,
  width,
  height,
  right: left + width,
  bottom: top + height,
});
const tooltip = { width: 420, height: 300 };
const desktop = { width: 1380, height: 900 };

// A gap of 16 separates box and explanation, which is centred on the box and kept 12 from the
// edges. The box at 1200 ends at 1300, so 420 more don't fit on its right; beneath it, centring
// gives 1250 - 210 = 1040, which is held at 1380 - 420 - 12 = 948.
test.each([
  ["beside the sidebar", box(10, 200), "right", { placement: "right", left: 126, top: 70 }],
  ["beneath a field at the top", box(600, 20, 300), "bottom", { placement: "bottom", left: 540, top: 76 }],
  [
    "without a wish, on the first side with room",
    box(1200, 100),
    undefined,
    { placement: "bottom", left: 948, top: 156 },
  ],
  [
    "where the wished side has no room, on the next",
    box(1200, 100),
    "right",
    { placement: "bottom", left: 948, top: 156 },
  ],
  [
    "over an element that fills the window, inside it",
    box(0, 0, 1380, 900),
    undefined,
    { placement: "right", left: 948, top: 300 },
  ],
] as const)("the explanation stands %s", (_, target, wished, expected) => {
  expect(computeTutorialTooltipPosition(target, tooltip, desktop, wished)).toEqual({ ...expected, maxHeight: 876 });
});

test("in a narrow window it stands where there is more room, and no higher than that", () => {
  const view = { width: 700, height: 500 };
  expect(narrowTooltipPosition(box(100, 100), tooltip, view)).toEqual({
    placement: "bottom",
    left: 8,
    top: 150,
    maxHeight: 342,
  });
  // Above the box there are 300 - 10 - 8 = 282, beneath it only 142, so it goes above and loses 18
  // of its 300.
  expect(narrowTooltipPosition(box(100, 300), tooltip, view)).toMatchObject({
    placement: "top",
    top: 8,
    maxHeight: 282,
  });
});
