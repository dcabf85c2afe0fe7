const smallest = { width: 1180, height: 760 };

/** What the browser's window does not know by itself: a smallest size, and that a dropped file is not a page to open. */
export function guardWindow(): void {
  let settled: number | undefined;
  addEventListener("resize", () => {
    clearTimeout(settled);
    settled = setTimeout(growToSmallest, 200);
  });
  for (const type of ["dragover", "drop"] as const) addEventListener(type, keepPage);
}

function growToSmallest(): void {
  const width = Math.max(outerWidth, Math.min(smallest.width, screen.availWidth));
  const height = Math.max(outerHeight, Math.min(smallest.height, screen.availHeight));
  if (width > outerWidth || height > outerHeight) resizeTo(width, height);
}

function keepPage(event: DragEvent): void {
  const takesFiles = event.target instanceof HTMLInputElement && event.target.type === "file";
  if (event.defaultPrevented || takesFiles || !event.dataTransfer?.types.includes("Files")) return;
  event.preventDefault();
  event.dataTransfer.dropEffect = "none";
}
