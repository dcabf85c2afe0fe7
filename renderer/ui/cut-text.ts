/** Names in lists are cut where they find no room: the whole text then shows under the pointer. */
export function showCutText({ target }: Event): void {
  for (let element = target; element instanceof HTMLElement; element = element.parentElement) {
    if (element.scrollWidth <= element.clientWidth || getComputedStyle(element).textOverflow !== "ellipsis") continue;
    const text = element instanceof HTMLSelectElement ? element.selectedOptions[0]?.text : element.textContent;
    if (!element.title) element.title = text?.trim() ?? "";
    return;
  }
}
