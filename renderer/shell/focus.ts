interface Layer {
  dialog: HTMLElement;
  /** What had the focus before it opened. */
  opener: Element | null;
}

/** The open dialogs, the topmost last. */
let layers: Layer[] = [];

function openDialogs(root: HTMLElement): HTMLElement[] {
  return [...root.querySelectorAll<HTMLElement>('[aria-modal="true"]')];
}

/** In markup that is about to be merged: the keyboard reaches nothing that lies beneath the topmost dialog. */
export function prepareLayers(next: HTMLElement): void {
  const top = openDialogs(next).at(-1);
  if (!top) return;
  for (const layer of next.children) {
    const covered = layer.id === "shell" || layer.querySelector('[aria-modal="true"]') !== null;
    if (covered && !layer.contains(top)) layer.setAttribute("inert", "");
  }
}

const fieldsToFill = "[autofocus], input:not([type=hidden]), select:not([data-list-size]), textarea";

/** The field that asks for the focus, else the first that can be used. What stands below a list is for who has read it. */
function firstField(within: HTMLElement): HTMLElement {
  const fields = within.querySelectorAll<HTMLElement>(fieldsToFill);
  const usable = [...fields].filter(
    (field) => !field.matches(":disabled") && field.offsetParent !== null && !field.closest(".panel-foot"),
  );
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
  const dialogs = openDialogs(root);
  const top = dialogs.at(-1);
  const closed = layers.find(({ dialog }) => !dialogs.includes(dialog));
  layers = layers.filter(({ dialog }) => dialogs.includes(dialog));
  if (top && top !== layers.at(-1)?.dialog) {
    // One that takes the place of another gives the focus back to where that one had it from.
    layers.push({ dialog: top, opener: closed ? closed.opener : document.activeElement });
    firstField(top).focus();
  } else if (closed) {
    if (closed.opener instanceof HTMLElement && closed.opener.isConnected) closed.opener.focus();
    else if (top) firstField(top).focus();
  } else {
    // What had it is gone or hidden, or nothing has had it yet.
    const { activeElement } = document;
    if (activeElement === document.body || !activeElement?.checkVisibility()) (top ?? emptySignInField(root))?.focus();
  }
}
