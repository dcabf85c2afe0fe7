/*
 * Draws the dashboard from what the state holds at that moment, and changes none of it.
 * Permissions and the user's work profile decide which parts, buttons and links appear; the
 * amounts come partly ready from the dashboard data and partly from sums over invoices, VAT
 * periods and open taxes. Figures and buttons carry data attributes that name the view, filter,
 * tab or dialog to open, so no click is handled here. The exported function at the end puts the
 * parts in order.
 */
import { invoiceAccountingSign } from "../../shared/amounts";
import type {
  Invoice,
  ManagementSeriesPoint,
  SettledInvoice,
  TaxAccount,
  VatPeriod,
  ViewId,
  WorkProfile,
} from "../../shared/contracts";
import { shortMonthNames, todayUtc } from "../../shared/dates";
import { formatDate, formatEuro } from "../../shared/format";
import { addsOnlyVat, isRejected } from "../../shared/invoices";
import { ascending, ifAny } from "../../shared/lists";
import { sumMoney } from "../../shared/money";
import { remembered } from "../../shared/remember";
import { counted } from "../../shared/text";
import { renderManagementMonthlyChart } from "../management/charts";
import {
  canSendSdi,
  canUseAccounting,
  canUseCash,
  hasPermissionCode,
  isAccountantOnlyUser,
  isModuleEnabled,
  ownProfile,
  visibleCompanies,
} from "../records/access";
import { cardsGivenToUser, urgentWorkQueueItems } from "../records/active-client";
import { invoicesToPost, waitingForSdi } from "../records/invoices";
import { advanceAmount, lateAmount, lateTaxes, overdueVat, unpaidVat } from "../records/open-taxes";
import { invoiceResidual, isLate, isOpenItem, stillToPost } from "../records/receivables";
import { appState } from "../records/state";
import { missingRequiredSetupItems } from "../shell/company-setup";
import { drawSafely } from "../shell/guidance";
import { canOpenView, viewTitle } from "../shell/views";
import { actionLine, type Figure, figures, items, panel, panelBody, pill } from "../ui/components";
import { html, type Markup, nothing } from "../ui/html";
import { opensFor } from "./autopilot";
import { renderManagementInsightsPanel } from "./diagnosis";
import { renderOperationsLaunchPanel } from "./operations";

/**
 * Gives false when the user can't open the view, so callers can place it in a template without
 * asking first.
 */
function viewButton(view: ViewId, label = viewTitle(view)): Markup | false {
  return canOpenView(view) && html`<button type="button" class="button small" data-view="${view}">${label}</button>`;
}

/**
 * The Record type demands an entry for each work profile: a new profile doesn't compile until it
 * has its texts here. The view is a wish only, since the button goes through viewButton and
 * disappears where that view is closed to the user.
 */
const roles: Record<WorkProfile, { title: string; text: string; label: string; view: ViewId }> = {
  cliente: {
    title: "Vista cliente",
    text: "Poche priorita chiare: dati azienda, fatture, documenti, scadenze e cosa manca per lavorare senza confusione.",
    label: "Apri dati azienda",
    view: "companies",
  },
  contabile: {
    title: "Vista contabile",
    text: "Prima nota, quadrature, IVA, conti e documenti da registrare sono messi davanti alle funzioni commerciali.",
    label: "Apri contabilita",
    view: "accounting",
  },
  commercialista: {
    title: "Vista commercialista",
    text: "Multi-azienda, anomalie, scadenze IVA/F24 e documenti da revisionare in un unico quadro.",
    label: "Apri studio",
    view: "studio",
  },
  amministratore: {
    title: "Vista amministratore",
    text: "Aziende, ruoli, utenti, aggiornamenti e salute del sistema sotto controllo in un solo posto.",
    label: "Gestisci clienti",
    view: "platform",
  },
};

/** What this user's role is for, and the way to where it mostly works. */
function renderRoleDashboardHeader(): Markup {
  const { title, text, label, view } = roles[ownProfile()];
  // Counts the gaps of all visible companies together. The count changes the label only where the
  // role's button leads to the companies, which is the case for the client profile; for the others
  // it has no effect.
  const missing = visibleCompanies().flatMap(missingRequiredSetupItems).length;
  return actionLine({
    title,
    note: text,
    actions: viewButton(view, view === "companies" && missing > 0 ? "Completa azienda" : label),
  });
}

/** How the last month of activity went, and how much is urgent. */
function renderMonth(): Markup {
  // The zeros stand in while the dashboard data are absent, so the figures can be drawn before
  // they arrive.
  const {
    periodLabel,
    revenueMonth = 0,
    costMonth = 0,
    grossMargin = 0,
    ebitda = 0,
    draftRevenue = 0,
  } = appState.dashboard ?? {};
  // Compared with zero rather than tested for being greater, so a negative sum of drafts is shown
  // as well.
  const drafts = draftRevenue !== 0 && `Bozze o SDI da inviare: ${formatEuro(draftRevenue)}`;
  const urgent = urgentWorkQueueItems();
  // A card given to the user turns red on its due day itself: due on the 10th, it is amber on the
  // 9th and red from the 10th. The days are compared as text, which works because the year comes
  // first, then month and day. A card without a due date stays amber.
  return figures("Il mese", [
    // It may be long past: the first figure says for all three which month it is.
    {
      label: ["Ricavi", periodLabel].filter(Boolean).join(" - "),
      value: formatEuro(revenueMonth),
      note: drafts,
    },
    { label: "Costi", value: formatEuro(costMonth) },
    { label: "Margine", value: formatEuro(grossMargin), tone: grossMargin < 0 ? "red" : undefined },
    { label: "EBITDA YTD", value: formatEuro(ebitda), tone: ebitda < 0 ? "red" : undefined },
    {
      label: "Priorita alte",
      value: urgent.length,
      tone: urgent.length > 0 ? "red" : undefined,
      opens: html`data-view="tasks" data-filter="work"`,
    },
    ...ifAny(cardsGivenToUser(), (count, { title, dueDate }) => ({
      label: "Affidate a te",
      value: count,
      note: dueDate ? `${title}, entro il ${formatDate(dueDate)}` : title,
      tone: dueDate && dueDate <= todayUtc() ? ("red" as const) : ("amber" as const),
      opens: html`data-view="tasks" data-filter="given"`,
    })),
  ]);
}

/** What is still to be collected changes with the settlements as well. */
const cycleFigures = remembered((all: Invoice[], _settled: SettledInvoice[], today: string) => {
  // Archived invoices leave before anything is summed or counted, so none of the figures below
  // includes them. The settlements are not read in this body; they are an argument because the
  // residuals depend on them.
  const invoices = all.filter(({ state }) => state !== "archiviata");
  const sales = invoices.filter(({ cycle }) => cycle === "attiva");
  const purchases = invoices.filter(({ cycle }) => cycle === "passiva");
  // The sign lets an invoice reduce the sum: purchases of 1000 and one of 100 with a negative sign
  // make 900.
  const total = (invoice: Invoice) => invoice.totale * invoiceAccountingSign(invoice);
  // The two values toSend and drafts, which the cockpit reads, come in with the spread. Late
  // invoices are counted among the sales alone, rejected ones in both cycles.
  return {
    receivable: sumMoney(sales.filter(isOpenItem), invoiceResidual),
    receivableToPost: stillToPost(sales),
    // An integration isn't bought a second time.
    purchases: sumMoney(purchases, (invoice) => (addsOnlyVat(invoice) ? 0 : total(invoice))),
    ...waitingForSdi(invoices),
    overdue: sales.filter((invoice) => isLate(invoice, today)).length,
    rejected: invoices.filter(isRejected).length,
  };
});

/** The VAT that is to be paid next, of all companies together: what is due on one day is one amount. */
function vatFigure(unpaid: VatPeriod[]): Pick<Figure, "label" | "value"> {
  // Where a period has an advance, the day of the advance counts and not the period's own.
  const dayOf = ({ advance, dueDate }: VatPeriod) => advance?.dueDate ?? dueDate;
  // Sorted as text, which for ISO days is the order of time. An empty list gives undefined.
  const day = unpaid.map(dayOf).sort()[0];
  // With nothing unpaid, the estimate of the dashboard data takes the place of a dated amount.
  if (!day) return { label: "IVA stimata", value: formatEuro(appState.dashboard?.vatPayable ?? 0) };
  // With 300 and 200 due on the 16th and 50 on the 20th, the first two are taken and the figure
  // says 500.
  const next = unpaid.filter((period) => dayOf(period) === day);
  // The empty array makes flatMap drop the periods that have no advance.
  const advances = next.flatMap(({ advance }) => advance ?? []);
  if (advances.length > 0) {
    // A single unknown amount makes the whole sum unknown: 300 and an unknown one must not be
    // shown as 300.
    const isKnown = advances.every(({ amount }) => amount !== undefined);
    // The zero never enters the sum, since by now each amount is known; it is there for the type.
    const amount = isKnown ? sumMoney(advances, (advance) => advance.amount ?? 0) : undefined;
    return { label: `Acconto IVA entro il ${formatDate(day)}`, value: advanceAmount({ dueDate: day, amount }) };
  }
  // On the due day itself the text still says that it is to be paid; it counts as expired from the
  // day after.
  return {
    label: `${day < todayUtc() ? "IVA scaduta il" : "IVA da versare entro il"} ${formatDate(day)}`,
    value: formatEuro(sumMoney(next, ({ toPay }) => toPay)),
  };
}

/**
 * Gathers all late taxes in one figure, whose note names each with its day. The result is a list
 * so that the cockpit can spread it among its own figures. The link to the late payments needs the
 * right to use the cash view; without it the figure still shows.
 */
function otherTaxesFigure(late: TaxAccount[]): Figure[] {
  return ifAny(late, () => ({
    label: "Altri tributi scaduti",
    value: lateAmount(late),
    note: late.map(({ title, dueDate }) => `${title} (${formatDate(dueDate)})`).join(", "),
    tone: "red",
    opens: canUseCash() && html`data-view="cash" data-tab="latePayments"`,
  }));
}

/** The way to the invoices that wait for the journal, at the company of the first. */
function opensPosting([first]: Invoice[]): Markup | false {
  // The invoices may belong to several companies but the link can open only one, so the first
  // decides. With none waiting, it leads to the journal as such.
  return first
    ? html`${opensFor(first.companyId, "accounting")} data-invoice-id="${first.id}"`
    : html`data-view="accounting"`;
}

/** How far the invoices of both cycles have come. */
function renderClientCockpit(): Markup {
  const { companies, invoices, settledInvoices } = appState;
  const toPost = invoicesToPost(invoices, companies);
  const { receivable, receivableToPost, purchases, toSend, drafts, overdue, rejected } = cycleFigures(
    invoices,
    settledInvoices,
    todayUtc(),
  );
  // Adds counts, not distinct invoices: one that is both late and still to be posted counts as two
  // checks.
  const checks = rejected + toSend + toPost.length + overdue;
  const unpaid = unpaidVat(appState.vatPeriods);
  // Covers all overdue periods, whereas the figure's amount covers the nearest day alone. With 100
  // overdue since the 16th of two different months, the amount says 100 and the note 200.
  const lateVat = sumMoney(overdueVat(unpaid), ({ toPay }) => toPay);
  // Names no company, unlike opensFor, so it suits figures that add up several.
  const opens = (view: ViewId) => canOpenView(view) && html`data-view="${view}"`;
  // One rejected invoice makes the pill red whatever else waits; otherwise any check makes it
  // amber, and none green. In the VAT figure the note and tone come after the spread and add the
  // overdue part to it. Who can't use the accounting is led from the invoices to post to the list
  // of invoices instead.
  return panel({
    title: "Quadro operativo cliente",
    tools: html`
      ${pill(rejected > 0 ? "red" : checks > 0 ? "amber" : "green", counted(checks, "controllo", "controlli"))}
      ${
        canUseCash() &&
        html`
          <button type="button" class="button small" data-modal="cashDocument" data-cash-document-type="f24">Nuovo F24</button>
          <button type="button" class="button small" data-modal="cashDocument">Carica documento</button>`
      }`,
    content: figures("Quadro operativo cliente", [
      {
        label: "Fatture attive aperte",
        value: formatEuro(receivable),
        beside: receivableToPost,
        opens: opens("invoices"),
      },
      { label: "Fatture passive caricate", value: formatEuro(purchases), opens: opens("invoices") },
      {
        ...vatFigure(unpaid),
        note: lateVat > 0 && `Scaduta e non versata: ${formatEuro(lateVat)}`,
        tone: lateVat > 0 ? "red" : undefined,
        opens: opens(isModuleEnabled("iva") ? "vat" : "invoices"),
      },
      ...otherTaxesFigure(lateTaxes(appState.openTaxes)),
      {
        label: "Da inviare SDI",
        value: toSend,
        beside: drafts,
        tone: toSend > 0 ? "amber" : undefined,
        opens: opens("invoices"),
      },
      {
        label: "Da registrare",
        value: toPost.length,
        tone: toPost.length > 0 ? "amber" : undefined,
        opens: canUseAccounting() ? opensPosting(toPost) : opens("invoices"),
      },
    ]),
  });
}

const shortcutTitles: Record<WorkProfile, string> = {
  cliente: "",
  commercialista: "Area professionale commercialista",
  contabile: "Area professionale contabile",
  amministratore: "Area amministratore",
};

function renderRoleShortcutsPanel(): Markup {
  const title = shortcutTitles[ownProfile()];
  // A profile without a title gets no panel; this is how the client is left out.
  if (!title) return nothing;
  // Some buttons need a right of their own besides an open view. Those without a condition here
  // are still tested by viewButton.
  return actionLine({
    title,
    actions: html`
      ${canUseAccounting() && viewButton("accounting")}
      ${hasPermissionCode("accounting:manage") && viewButton("vat", "Apri IVA")}
      ${viewButton("balance")}
      ${viewButton("automation")}
      ${canSendSdi() && viewButton("sdi")}
      ${viewButton("ai", "Apri Kelvo")}`,
  });
}

/**
 * Compares the place of the month's name and ignores the year, so it suits points of a single
 * year. A name that is not in the list has the place -1 and goes to the front.
 */
const byMonth = ascending<ManagementSeriesPoint>(({ month }) => shortMonthNames.indexOf(month));

function renderMonthlyChart(): Markup {
  const { dashboardSeries: series } = appState;
  // An empty series hides the panel only from users who can't open the management view. The others
  // see the panel with a hint on how the chart gets filled.
  if (series.length === 0 && !canOpenView("management")) return nothing;
  // The sort works on a copy, because the series belongs to the state and other parts read it too.
  return panel({
    title: "Ricavi, costi e budget",
    tools: viewButton("management", "Apri controllo"),
    content: panelBody(
      series.length > 0
        ? renderManagementMonthlyChart(series.toSorted(byMonth))
        : html`<p>Il grafico si riempie con i primi ricavi e costi registrati.</p>`,
    ),
  });
}

function renderStatus(): Markup {
  // The count becomes part of the title; the key stays the same when the count changes.
  const line = (key: string, count: number, text: string) => ({ key, title: `${count} ${text}` });
  // Who does nothing but accounting sees how full the books are; the others see the alerts,
  // document types and products.
  if (isAccountantOnlyUser()) {
    const toPost = invoicesToPost(appState.invoices, appState.companies).length;
    return panel({
      title: "Stato contabile",
      tools: pill(toPost > 0 ? "amber" : "green", `${toPost} da registrare`),
      content: items(
        "Stato contabile",
        [
          line("movements", appState.movements.length, "movimenti di prima nota disponibili"),
          line("accounts", appState.accounts.length, "conti movimentabili nel piano dei conti"),
          line("vat", appState.vatRegisters.length, "righe presenti nei registri IVA"),
        ],
        nothing,
      ),
    });
  }
  const { dashboard, catalogs, products } = appState;
  // Absent dashboard data count as no alerts.
  const alerts = dashboard?.sdiAlerts ?? 0;
  return panel({
    title: "Stato operativo",
    tools: pill(alerts > 0 ? "red" : "green", `${alerts} alert SDI`),
    content: items(
      "Stato operativo",
      [
        line("types", catalogs?.invoiceTypes.length ?? 0, "tipi documento FatturaPA disponibili"),
        line("natures", catalogs?.vatNatures.length ?? 0, "nature IVA codificate"),
        line("products", products.length, "articoli/servizi configurati"),
      ],
      nothing,
    ),
  });
}

/** What to do next, and how things stand. Each part shows as soon as its data are there. */
export function renderDashboardView(): Markup {
  // The header is drawn directly, the other parts each through drawSafely. The chart and the
  // status share one grid; the other parts stand one below the other.
  return html`
    ${renderRoleDashboardHeader()}
    ${[renderMonth, renderOperationsLaunchPanel, renderClientCockpit, renderRoleShortcutsPanel].map(drawSafely)}
    <div class="grid">${[renderMonthlyChart, renderStatus].map(drawSafely)}</div>
    ${drawSafely(renderManagementInsightsPanel)}`;
}
