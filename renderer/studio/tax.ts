/*
 * Draws the tab for deadlines, tax payments, bank and regulatory notices as one choice among
 * several lists, with figures above that lead into them. Each entry in lists knows its label and
 * how to draw itself, and all but the aging one also hand out their rows. Figures and lists take
 * their rows from the same place, so both follow the same filter and the same perimeter. The
 * chosen list is kept in appState, and renderTaxTab checks on each drawing whether it can be
 * offered.
 */
import type { CompanyItem, FiscalDeadline } from "../../shared/contracts";
import { todayUtc } from "../../shared/dates";
import { ifAny } from "../../shared/lists";
import { remembered } from "../../shared/remember";
import { isOpenDeadline, isOpenF24 } from "../../shared/studio";
import { counted } from "../../shared/text";
import { appState } from "../records/state";
import type { StudioTaxList } from "../records/state/studio";
import { clientViewButton } from "../shell/books";
import { drawSafely } from "../shell/guidance";
import { emptyState, type Figure, figures, filter, filters, options, type ViewTab } from "../ui/components";
import { type Content, html, type Markup } from "../ui/html";
import { renderAging } from "./aging";
import { isOverdueDeadline, renderDeadlineList, renderProfileCompletion, waitsForProfile } from "./deadlines";
import { lacksReceipt, renderF24List } from "./f24";
import { inPerimeter, openStudioDeadlines, studioClient, studioDeadlines } from "./perimeter";
import { isSerious, isToJudge, renderRadarList } from "./radar";
import { isUnreconciled, renderReconciliationList } from "./reconciliation";
import { renderReconciliationButtons } from "./reconciliation-form";

// Deadlines, tax payments, the bank and what the law says of them, each in a list of its own.

interface TaxList {
  label: string;
  /** Each list keeps its own page, under this id. */
  draw: (id: string) => Markup;
}

/**
 * The filter does not read the day. It is passed so that the arguments differ once the date
 * changes, even if rows and test have stayed the same.
 */
const passing = remembered(<Row>(rows: Row[], passes: (row: Row) => boolean, _today: string) => rows.filter(passes));

/**
 * The source comes as a function, so the state is read when rows are asked for and not when this
 * table is built at load time. Drawing goes through the same rows function that the figures use.
 */
function taxList<Row extends CompanyItem>(
  label: string,
  all: () => Row[],
  passes: (row: Row) => boolean,
  draw: (id: string, rows: Row[]) => Markup,
): TaxList & { rows: () => Row[] } {
  const rows = () => passing(all(), passes as (row: unknown) => boolean, todayUtc()) as Row[];
  return { label, rows, draw: (id) => draw(id, rows()) };
}

/** What does not concern a client is no deadline of his. */
function deadlineList(
  label: string,
  all: () => FiscalDeadline[],
  empty: string,
  passes: (deadline: FiscalDeadline) => boolean = () => true,
) {
  // Deadlines marked as not applicable are dropped before the list's own test. This matters most
  // for the closed ones, whose test asks only whether a deadline is still open and would let such
  // an entry in.
  return taxList(
    label,
    all,
    (deadline) => deadline.applicability !== "non_applicabile" && passes(deadline),
    (id, deadlines) => renderDeadlineList(id, deadlines, renderEmpty(empty)),
  );
}

const f24Items = () => inPerimeter(appState.studioF24Workflows);

/**
 * Checked with satisfies instead of a type annotation, so that each entry keeps its own shape:
 * rows can be called on the entries made by taxList, while aging has none. The aging entry draws
 * just the first record of the perimeter, which is why it needs a single client.
 */
const lists = {
  openDeadlines: deadlineList("Scadenze aperte", openStudioDeadlines, "Nessuna scadenza aperta."),
  uncertainDeadlines: deadlineList(
    "Profilo fiscale incompleto",
    openStudioDeadlines,
    "Il profilo fiscale determina tutte le scadenze.",
    waitsForProfile,
  ),
  closedDeadlines: deadlineList(
    "Scadenze chiuse",
    studioDeadlines,
    "Nessuna scadenza ancora chiusa.",
    (deadline) => !isOpenDeadline(deadline),
  ),
  // What nobody needs any more can be withdrawn here.
  openF24: taxList(
    "F24 operativi",
    f24Items,
    (item) => isOpenF24(item) || item.isNeedless === true,
    (id, items) => renderF24List(id, items, renderEmpty("Nessun F24 aperto.")),
  ),
  missingReceipts: taxList("Quietanze mancanti", f24Items, lacksReceipt, (id, items) =>
    renderF24List(id, items, renderEmpty("Nessuna quietanza da acquisire.")),
  ),
  bank: taxList(
    "Banca da riconciliare",
    () => inPerimeter(appState.studioBankReconciliation),
    isUnreconciled,
    (id, items) => renderReconciliationList(id, items, renderEmpty("Banca riconciliata.")),
  ),
  aging: { label: "Crediti e debiti", draw: () => renderAging(inPerimeter(appState.studioAging)[0]) },
  radar: taxList(
    "Radar normativo",
    () => inPerimeter(appState.normativeRadar),
    () => true,
    renderRadarList,
  ),
} satisfies Record<StudioTaxList, TaxList>;

function renderEmpty(title: string): Markup {
  return emptyState({ title, text: "Le voci nascono da fatture, prima nota e documenti dei clienti." });
}

export function openTaxList(name: string): void {
  // The name is not checked here. One that is not on offer does no harm, since renderTaxTab then
  // falls back to the open deadlines.
  appState.studioTaxList = name as StudioTaxList;
}

/** What a single client owes and is owed says nothing when it is added up over all. */
function offeredLists(): StudioTaxList[] {
  // The order of declaration in lists is also the order of the choices in the select.
  const names = Object.keys(lists) as StudioTaxList[];
  return studioClient() ? names : names.filter((name) => name !== "aging");
}

export function renderTaxTab(): ViewTab {
  const offered = offeredLists();
  // Someone who looks at the aging list and then turns to all clients sees the open deadlines
  // instead. The stored choice is not overwritten, so the aging list returns once a client is
  // chosen again.
  const current = offered.includes(appState.studioTaxList) ? appState.studioTaxList : "openDeadlines";
  const choices = offered.map((name): [string, string] => [name, lists[name].label]);
  // Figures and list are each drawn in a drawSafely of their own, so trouble with one does not
  // take the other's place, and the select stays usable.
  return {
    above: drawSafely(renderTaxFigures),
    content: html`
      ${filters({
        id: "studio-tax",
        label: "Elenco",
        fields: filter(
          "Vista",
          html`<select id="studio-tax-choice" data-studio-tax-choice>${options(choices, current)}</select>`,
          "named",
        ),
        end: renderTools(current),
      })}
      ${drawSafely(() => lists[current].draw(`studio-${current}`))}`,
  };
}

function renderTaxFigures(): Markup {
  const { openDeadlines, uncertainDeadlines, openF24, missingReceipts, bank, radar } = lists;
  // The overdue ones are part of the open ones and not added to them: 12 open with 3 overdue show
  // the value 12, the note "3 scadute" and red.
  const overdue = openDeadlines.rows().filter(isOverdueDeadline).length;
  // The figure counts only what is still to be judged, while the list it opens holds every notice,
  // so the list may be longer than the number. One serious notice among those to judge makes it
  // red, any other makes it amber, and none leaves it green.
  const toJudge = radar.rows().filter(isToJudge);
  const uncertain = uncertainDeadlines.rows();
  return figures("Adempimenti e quietanze", [
    {
      label: "Scadenze aperte",
      value: openDeadlines.rows().length,
      note: `${overdue} scadute`,
      tone: overdue > 0 ? "red" : "blue",
      opens: html`data-studio-tax-list="openDeadlines"`,
    },
    {
      label: "F24 operativi",
      value: openF24.rows().length,
      note: "Da completare",
      tone: openF24.rows().length > 0 ? "amber" : "green",
      opens: html`data-studio-tax-list="openF24"`,
    },
    {
      label: "Quietanze mancanti",
      value: missingReceipts.rows().length,
      note: "Da acquisire",
      tone: missingReceipts.rows().length > 0 ? "red" : "green",
      opens: html`data-studio-tax-list="missingReceipts"`,
    },
    {
      label: "Banca da riconciliare",
      value: bank.rows().length,
      note: "Movimenti aperti",
      opens: html`data-studio-tax-list="bank"`,
    },
    {
      label: "Radar normativo",
      value: toJudge.length,
      note: "Segnalazioni da valutare",
      tone: toJudge.some(isSerious) ? "red" : toJudge.length > 0 ? "amber" : "green",
      opens: html`data-studio-tax-list="radar"`,
    },
    ...ifAny(uncertain, renderProfileFigure),
  ]);
}

function renderProfileFigure(count: number): Figure {
  return {
    label: "Profilo fiscale incompleto",
    value: counted(count, "scadenza incerta", "scadenze incerte"),
    note: "Non possono essere determinate con affidabilita: completa il profilo aziendale prima di pianificare gli adempimenti.",
    tone: "amber",
    opens: html`data-studio-tax-list="uncertainDeadlines"`,
  };
}

/** What can be started for the client from the list in sight. */
function renderTools(current: StudioTaxList): Content {
  const client = studioClient();
  // The buttons below act on one client and need his id, so the view over all clients offers none.
  if (!client) return undefined;
  if (current === "bank") return renderReconciliationButtons(client);
  // Once no deadline is uncertain any more, there is nothing left to complete, and this list gets
  // the general steps below like the others.
  if (current === "uncertainDeadlines" && lists.uncertainDeadlines.rows().length > 0) {
    return renderProfileCompletion(client.id);
  }
  // The button for a new deadline hangs on the name of the list: "openDeadlines",
  // "uncertainDeadlines" and "closedDeadlines" get it, "openF24" does not. A new list whose name
  // ends in "Deadlines" would get it as well, and renaming one of these could take it away.
  return [
    clientViewButton("accounting", client.id, "1. Controlla prima nota"),
    clientViewButton("vat", client.id, "2. Calcola IVA", html`data-tab="liquidations"`),
    clientViewButton("cash", client.id, "3. Gestisci F24 e banca"),
    current.endsWith("Deadlines") &&
      html`<button type="button" class="button small" data-modal="fiscalDeadline">Nuova scadenza</button>`,
  ];
}
