// Reads the message box with the given title, and presses its button: `node confirm.mjs KOFFI TITLE`.
import { createRequire } from "node:module";
import { setTimeout as delay } from "node:timers/promises";

const [koffi, title] = process.argv.slice(2);
const user32 = createRequire(import.meta.url)(koffi).load("user32.dll");
const findWindow = user32.func("void * __stdcall FindWindowW(const char16_t *type, const char16_t *title)");
const findControl = user32.func("void * __stdcall GetDlgItem(void *window, int id)");
const readText = user32.func(
  "intptr_t __stdcall SendMessageW(void *control, uint32_t message, uintptr_t size, _Out_ uint8_t *text)",
);
const post = user32.func("bool __stdcall PostMessageW(void *window, uint32_t message, uintptr_t id, intptr_t control)");
const [messageBox, text, ok, getText, command] = ["#32770", 0xffff, 1, 0x0d, 0x111];

let window = null;
// The caller may ask before the box is open, so it is looked for every 50 milliseconds.
while (!window) {
  await delay(50);
  window = findWindow(messageBox, title);
}
const letters = Buffer.alloc(4000);
/**
 * The size is in characters of two bytes: 4000 bytes hold 2000. The returned length counts the
 * same way, hence its doubling below.
 */
const length = readText(findControl(window, text), getText, letters.length / 2, letters);
console.warn(letters.toString("utf16le", 0, length * 2));
// Posting doesn't wait for the box to handle the message, so this program can end at once.
post(window, command, ok, 0);
