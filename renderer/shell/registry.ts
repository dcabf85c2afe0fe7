/**
 * How an area plugs its screens into the page.
 *
 * Each area has one file that says what it offers, `renderer/<area>/index.ts`, and `renderer/areas.ts` lists the areas.
 * The frame knows nothing else of an area, and offers nothing that no area has registered. An example, whole:
 *
 *     export const registries: Area = {
 *       views: { counterparties: { body: renderCounterpartiesView } },
 *       modals: { customer: { title: () => "Nuovo cliente", body: renderCounterpartyForm } },
 *       forms: { customer: { submit: submitCounterpartyForm } },
 *       actions: { "counterparty-ledger": ({ partyId }) => showLedger(partyId) },
 *       controls: { "data-counterparty-tab": { click: sets((tab) => ({ counterpartyTab: tab })) } },
 *     };
 *
 *     function renderCounterpartiesView(): Markup {
 *       return panel({
 *         title: "Clienti e fornitori",
 *         tools: html`<button class="button" data-modal="customer">Nuovo cliente</button>`,
 *         content: counterpartyTable(activeCompanyCustomers()),
 *       });
 *     }
 *
 *     async function submitCounterpartyForm(form: HTMLFormElement) {
 *       const text = typedTexts(form);
 *       await telvara.command("customer.create", { denominazione: text("denominazione"), ... });
 *       await closeSaved("Cliente salvato.");
 *     }
 *
 * What the frame does, so that no screen has to:
 * - Screens are functions from `appState` to markup, made with `html` and the components of `renderer/ui`. A handler
 *   changes `appState`; the page is drawn after it, and again when its promise settles. Call `renderApp` only to show
 *   something in between.
 * - Drawing merges into the live page: typed text, focus, caret, scrolling and open lists survive. A field is recognised
 *   by its name within the nearest element with an `id` or `data-key`, so every form has an `id` of its own, which names
 *   the record where several can follow each other, and the rows of a list that holds fields have a `data-key`. An `id`
 *   names an element on the whole page: two forms that take each other's place share none within them.
 * - Rows of a form that its user adds and removes are `entries`: an action calls `addEntry(button, entry(...))`, and the
 *   form's `refresh` and `submit` read `entriesOf(form, "lines")`. The frame numbers and removes them.
 * - A form that can't be sent as it is throws a `WrongField`: the user is led to the field.
 * - Whoever leaves a view, a modal or the window with something typed and not saved is asked first.
 * - Amounts and other numbers are typed into `amountInput` and `numberInput`, as Italians write them, and read with `typedNumber`.
 * - A handler that fails needs no `catch`: the message is shown to the user, for a form in the form itself. One
 *   submission or action runs at a time, its button is marked busy, and what was typed stays. A form that is still there
 *   after its success calls `showSaved` once the data are loaded: what was written meanwhile stays in it. Only then it
 *   says so: whoever reads that it is saved may close it unasked.
 * - `data-view`, `data-modal`, `data-detail` with `data-id`, `data-modal-close` and `data-action` work on every element.
 *   All other data attributes of an element with `data-view`, `data-modal` or `data-action` are arguments of the view,
 *   modal or action. A link into another area says them there and writes none of that area's state.
 * - A `data-modal` takes the place of an open modal; with `data-over` it lies over that one, which keeps what was typed.
 *
 * What the page holds of the archive stands in `records/state/loaded.ts`: a new list is one line there, which names its
 * query and says whether the list is long and whether it belongs to one client. Its type, its loading after the sign-in
 * and after each change (`loadAppData`), and who may have it all follow from that line.
 * - Short lists are there before any screen is drawn. Long ones come later, first those that the screen in sight reads:
 *   reading one that hasn't come yet ends the drawing, and the screen shows that it is loading. So no screen ever takes
 *   "not yet here" for "there is none", and none has to say what it needs. Draw a part of a screen with `drawSafely`, and
 *   only that part waits; elsewhere `ifLoaded` gives nothing meanwhile. A handler fails with a word to try again.
 * - A user of an accounting firm has the records of one client here, not those of all. What looks across clients is a
 *   query of its own, which gives figures: the main process computes them with `companyFigures`.
 * - Attachments and logos come when they are looked at: `shared/contracts/files.ts` says how.
 * - `loaded` keeps a choice among the records of a list, such as the selected invoice, when the list has come anew.
 *
 * What can grow to thousands of rows is a `list` (`shell/lists`), what can grow to thousands of cards goes through
 * `longList`. Figures over a whole collection are `remembered`: collections are frozen, and replaced when something in
 * them has changed.
 *
 * `tests/renderer/registry.test.ts` fails for an attribute, action or form that nothing handles, and for a handler that
 * no markup uses. Write their names as plain text in the markup, never put together.
 */

import type { Company, ProfessionalCase, ViewId } from "../../shared/contracts";
import type { DetailKind, ModalName } from "../records/names";
import type { LoadedField } from "../records/state";
import type { Markup } from "../ui/html";

type Result = void | Promise<void>;

/** The data attributes of the element that was used, in camel case: `data-page-size` is `pageSize`. */
export type Arguments = Readonly<Record<string, string | undefined>>;

/** A click on a button with `data-action`. `id` is the text of `data-id`, empty without one. */
export type Action = (data: Arguments & { id: string }, button: HTMLElement) => Result;

export interface Form {
  submit: (form: HTMLFormElement) => Result;
  /** The stored record that the form changes: what a colleague has written there meanwhile is not replaced unseen. */
  edits?: (form: HTMLFormElement) => object | undefined;
  /**
   * Brings fields that depend on others into line: hides, disables, adds up. Runs whenever the form has been drawn and
   * after each input or change in it, then with the name of the control.
   */
  refresh?: (form: HTMLFormElement, changed?: string) => void;
  /** The key under which unsaved input outlives the closing of the form, for long forms. */
  draft?: () => string;
  /** The Enter key leads to the next field and submits only on the button: for what cannot be changed once it is saved. */
  enterGoesOn?: boolean;
  /** The text of the submit button meanwhile; "Salvataggio sul server..." when none is given. */
  busyLabel?: string;
}

/**
 * `value` is what the control holds now; on anything but a field, the text of the attribute. With `false` it says that it
 * has done nothing: then nothing is drawn.
 */
type ControlHandler = (value: string, element: HTMLElement, event: Event) => Result | false;

/** The events that reach controls, and whether the page is drawn after their handler. */
export const controlEvents = {
  click: true,
  dblclick: true,
  input: true,
  change: true,
  drop: true,
  focusin: true,
  focusout: false,
  keydown: false,
  pointerdown: false,
  dragstart: false,
  dragover: false,
  dragleave: false,
  dragend: false,
} as const;

export type Control = { [Name in keyof typeof controlEvents]?: ControlHandler };

export interface View {
  body: () => Markup;
  /** Takes over what a link to the view says of the place that it leads to. */
  open?: (data: Arguments) => void;
  /** Runs before that, whenever the user comes from another view, also on his way back. */
  entered?: () => void;
  /** Names what the view shows where that is not always the same: each place is scrolled by itself. */
  place?: () => string;
}

interface Modal {
  title: () => string;
  body: () => Markup;
  /** What is "full" covers the window, and stays there beneath the modals that are opened from it. */
  layout?: "wide" | "full";
  /** Takes over what the opening element says. A failure keeps the modal closed and is shown. */
  open?: (data: Arguments) => void;
  /** Forgets what the modal was opened for, however it ends. */
  close?: () => void;
}

export interface Detail {
  title: string;
  body: Markup;
  layout?: "wide";
}

export interface SetupItem {
  label: string;
  done: boolean;
  detail: string;
  view: ViewId;
  required?: boolean;
}

export interface Area {
  views?: { [view in ViewId]?: View };
  modals?: { [name in ModalName]?: Modal };
  /** What the detail modal shows of a record; nothing when the record is not there. */
  details?: { [kind in DetailKind]?: (id: string) => Detail | undefined };
  actions?: Record<string, Action>;
  forms?: Record<string, Form>;
  controls?: Record<`data-${string}`, Control>;
  /** Drawn over the page, in the order of registration; each writes nothing while it is closed. */
  overlays?: Record<string, () => Markup>;
  /** Run once, when the page is there: for listeners on the whole page. */
  started?: Record<string, () => void>;
  /** Run after each drawing, on the live page. */
  drawn?: Record<string, () => void>;
  /** Run when a list has come anew, before it is drawn: keeps the choice among its records in line with them. */
  loaded?: { [field in LoadedField]?: () => void };
  /** Single places of the frame that an area fills. */
  places?: Partial<Places>;
}

interface Places {
  /** The selector of the active client, in the top bar of a user of an accounting firm. */
  clientSelector: () => Markup;
  /** Takes the place of a view that needs an active client while none is chosen. */
  clientRequired: () => Markup;
  /** What a company must have filled in before its users may work. */
  companySetup: (company: Company) => SetupItem[];
  /** What a professional has to judge. */
  professionalCases: () => Pick<ProfessionalCase, "priority">[];
}

type Registered = { [Part in keyof Required<Area>]: Required<Area>[Part] };

export const registry: Registered = {
  views: {},
  modals: {},
  details: {},
  actions: {},
  forms: {},
  controls: {},
  overlays: {},
  started: {},
  drawn: {},
  loaded: {},
  places: {},
};

export function registerArea(area: Area): void {
  for (const [part, entries] of Object.entries(area)) {
    const known: Record<string, unknown> = registry[part as keyof Area];
    for (const [name, entry] of Object.entries(entries)) {
      if (name in known) throw new Error(`"${name}" is registered twice among the ${part}.`);
      known[name] = entry;
    }
  }
}
