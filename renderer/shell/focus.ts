/** The dialog that holds the focus, and where the focus was before it opened. */
let dialog: HTMLElement | undefined;
let opener: Element | null = null;

function topmostDialog(root: HTMLElement): HTMLElement | undefined {
  return [...root.querySelectorAll<HTMLElement>('[aria-modal="true"]')].at(-1);
}

/** In markup that is about to be merged: the keyboard reaches nothing that lies beneath the topmost dialog. */
export function prepareLayers(next: HTMLElement): void {
  const top = topmostDialog(next);
  if (!top) return;
  for (const layer of next.children) {
    const covered = layer.id === "shell" || layer.querySelector('[aria-modal="true"]') !== null;
    if (covered && !layer.contains(top)) layer.setAttribute("inert", "");
  }
}

const fieldsToFill = "[autofocus], input:not([type=hidden]), select:not([data-list-size]), textarea";

/** The field that asks for the focus, else the first that can be used. */
function firstField(within: HTMLElement): HTMLElement {
  const fields = within.querySelectorAll<HTMLElement>(fieldsToFill);
  const usable = [...fields].filter((field) => !field.matches(":disabled") && field.offsetParent !== null);
  return usable.find((field) => field.autofocus) ?? usable[0] ?? within;
}

/** Where whoever signs in goes on typing: after a refused password, at the password. Nowhere while he asks for help. */
function emptySignInField(root: HTMLElement): HTMLElement | null {
  return root.querySelector(
    ".sign-in:not(:has(.support-panel:not([hidden]))) .sign-in-form input:placeholder-shown:enabled",
  );
}

/** A new dialog gets the focus and keeps it; a closed one gives it back to where it came from. */
export function moveFocus(root: HTMLElement): void {
  const top = topmostDialog(root);
  if (top === dialog) {
    // What had it is gone or hidden, or nothing has had it yet.
    const { activeElement } = document;
    if (activeElement === document.body || !activeElement?.checkVisibility()) (top ?? emptySignInField(root))?.focus();
    return;
  }
  if (!dialog) opener = document.activeElement;
  dialog = top;
  if (top) firstField(top).focus();
  else if (opener instanceof HTMLElement && opener.isConnected) opener.focus();
}
