import { formatDateTime, formatTimeOfDay } from "../../shared/format";
import { type Content, html, type Markup } from "./html";

/** One thing that has been said. */
interface Said {
  key: string;
  author: Content;
  /** The user himself has said it. */
  own?: boolean;
  picture?: Content;
  /** When, as an ISO time. */
  time?: string;
  /** Days may lie between this and the next. */
  dated?: boolean;
  text: Content;
  /** What belongs to it: buttons, files, details. */
  more?: Content;
}

interface Conversation {
  id: string;
  label: string;
  /** An answer is on its way. */
  busy?: boolean;
  /** What has been `said`, or a word to begin with. */
  content: Content;
}

/** What people have said to each other, the newest at the end and in sight. It scrolls by itself. */
export function conversation({ id, label, busy = false, content }: Conversation): Markup {
  return html`
    <div id="${id}" class="conversation" role="log" aria-label="${label}" aria-busy="${String(busy)}" tabindex="0">
      <div>${content}</div>
    </div>`;
}

export function said({ key, author, own, picture, time, dated, text, more }: Said): Markup {
  const format = dated ? formatDateTime : formatTimeOfDay;
  return html`
    <article class="said ${own && "own"}" data-key="${key}">
      <header>${picture}<strong>${author}</strong>${time && html`<time datetime="${time}">${format(time)}</time>`}</header>
      <div class="text">${text}</div>
      ${more}
    </article>`;
}

/** The newest entry that each conversation has shown. */
const shown = new WeakMap<Element, string | undefined>();

/** Leads to what has just been said, and to the newest when a conversation is opened. A long answer is read from its top. */
export function showNewest(): void {
  for (const talk of document.querySelectorAll(".conversation")) {
    const newest = talk.querySelector<HTMLElement>(".said:last-child");
    const key = newest?.dataset["key"];
    if (shown.has(talk) && shown.get(talk) === key) continue;
    newest?.scrollIntoView({ block: "nearest", behavior: shown.has(talk) ? "smooth" : "instant" });
    shown.set(talk, key);
  }
}
