const smallest = { width: 1180, height: 760 };

/** What the browser's window does not know by itself: a smallest size, and that it shows its one page and nothing else. */
export function guardWindow(): void {
  let settled: number | undefined;
  addEventListener("resize", () => {
    clearTimeout(settled);
    settled = setTimeout(growToSmallest, 200);
  });
  for (const type of ["dragover", "drop"] as const) addEventListener(type, refuseFile);
  navigation.addEventListener("navigate", refuseBlob);
}

function growToSmallest(): void {
  const width = Math.max(outerWidth, Math.min(smallest.width, screen.availWidth));
  const height = Math.max(outerHeight, Math.min(smallest.height, screen.availHeight));
  if (width > outerWidth || height > outerHeight) resizeTo(width, height);
}

function refuseFile(event: DragEvent): void {
  const takesFiles = event.target instanceof HTMLInputElement && event.target.type === "file";
  if (event.defaultPrevented || takesFiles || !event.dataTransfer?.types.includes("Files")) return;
  event.preventDefault();
  event.dataTransfer.dropEffect = "none";
}

/** Whatever the page asks for is judged outside of it. What it can show without asking would pass that by. */
function refuseBlob(event: NavigateEvent): void {
  const isRequest = event.destination.url.startsWith("http");
  if (!isRequest && event.downloadRequest === null) event.preventDefault();
}
