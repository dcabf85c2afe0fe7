/**
 * The parts that screens are made of, one look for all. A screen composes them and adds no colours or sizes of its own.
 * From top to bottom, a view reads like this; `shell/lists.ts` draws its list:
 *
 *     html`
 *       ${actionLine({ title: "Registro", note: "A cosa serve, in una frase.", actions: html`<button ...>` })}
 *       ${figures("Riepilogo", [{ label: "Scaduti", value: "3", note: "Da gestire oggi.", tone: "red" }])}
 *       ${panel({
 *         title: "Documenti",
 *         content: html`${filters({ id: "filters", label: "Filtri", fields: filter("Stato", html`<select ...>`) })}${list({ ... })}`,
 *       })}
 *       ${folded({ id: "settings", title: "Impostazioni", open: !works, content: panelBody(...) })}`
 *
 * - One line each: `actionLine` for what can be started, `figures` for what is worth knowing, `filters` for what narrows
 *   the list; a long explanation becomes a `note`, which shows when the pointer rests on it.
 * - `list` (from `shell/lists`) is a table of any length, with sorting and pages; `table` one of a few rows. `items` are
 *   short rows with a title, a note and what stands at their end. `emptyState` says how to fill an empty list.
 * - `panel` with `panelBody`, `tabs`, `panes` (a list beside what it opens), `board` (cards in columns), `folded` (what is
 *   set up once), `facts`.
 * - `columnChart`, `bars` and `ring` draw figures, each with its text.
 * - Forms: `field` in a `<div class="fields">`, `formSection`, `checkbox`, `options`, `formFoot`, `entries` for rows that
 *   the user adds and removes (`shell/entries` does it). `ask` and `confirmed` are short questions in a handler:
 *   `const reason = await ask({ ... })` gives nothing when the user turns away, and the text, also an empty one, if not.
 *   `askAll` asks for several texts at once. `told` shows what is to be read once.
 *   `throw new WrongField(...)` leads to the field that keeps a form from being sent, `throw new TurnedAway()` leaves it
 *   as it was typed.
 * - `progressBar` shows how far long work has come.
 * - `pill` marks a state. Red is wrong, amber waits for the user; green and blue are plain text, so that the first two
 *   are seen. The one accent button ("button primary") stands at the right end: that of a view in the top bar, that of a
 *   dialog in its `formFoot`. All others are "button", "button small", "icon-button" or "link-button".
 * - Whatever is cut for want of room shows its whole text under the pointer by itself.
 */
export * from "./charts";
export * from "./dialogs";
export * from "./fields";
export * from "./figures";
export * from "./marks";
export * from "./panels";
export * from "./tables";
