/*
 * Divides the invoices and bank movements of one client into shares and confirms them together.
 * `openReconciliation` records in `appState` whether to start from the proposals, and
 * `renderReconciliationForm` reads that flag, so it has to be set before the form is drawn.
 * `shareRows` builds the rows both at first rendering and when a share is added, and
 * `submitReconciliationBatch` reads them back by field name. A pair of invoice and movement may
 * occur once in a batch.
 */
import type { BankReconciliationItem, CashLedgerDocument, Company, Invoice } from "../../shared/contracts";
import { formatDate, formatEuro } from "../../shared/format";
import { documentName } from "../../shared/invoices";
import { descending } from "../../shared/lists";
import { standing } from "../../shared/reversal";
import { counted } from "../../shared/text";
import { recordsOfCompany } from "../records/active-client";
import { invoicePartyName } from "../records/labels";
import { invoiceResidual, listOpenRegisteredInvoices } from "../records/receivables";
import { recordById } from "../records/records";
import { appState } from "../records/state";
import { telvara } from "../shell/bridge";
import { addEntry, entriesOf } from "../shell/entries";
import { closeSaved, typedTexts } from "../shell/forms";
import type { Arguments } from "../shell/registry";
import { closeButton, emptyState, entries, entry, field, formFoot, options, panel, WrongField } from "../ui/components";
import { type Content, html, type Markup } from "../ui/html";
import { icon } from "../ui/icons";
import { amountInput, typedNumber } from "../ui/inputs";
import { studioClient } from "./perimeter";
import { inOrderOfCertainty, isProposal, isUnreconciled } from "./reconciliation";

// Several invoices and bank movements of one client at once, each pair with its share.

interface Share {
  /**
   * All three are optional because an empty object stands for a fresh row with nothing chosen;
   * `readShare` returns them all present.
   */
  invoiceId?: string;
  cashDocumentId?: string;
  amount?: number;
}

/** The form begins with all proposals, or with an empty row. */
export function openReconciliation({ proposals }: Arguments): void {
  // A bare `data-proposals` attribute reads as an empty string in the DOM, so presence is tested
  // and not truth.
  appState.studioProposalsChosen = proposals !== undefined;
}

function openInvoices({ id }: Company): Invoice[] {
  return listOpenRegisteredInvoices(id);
}

/** The bank statements that still have something to give, the newest first. */
function openStatements({ id }: Company): CashLedgerDocument[] {
  const isUsedUp = (document: CashLedgerDocument) => {
    // The state of a movement sits in a separate list, under `bank-cash-` plus the document id. A
    // statement without such an entry counts as still usable.
    const item = recordById(appState.studioBankReconciliation, `bank-cash-${document.id}`);
    return item !== undefined && !isUnreconciled(item);
  };
  return standing(recordsOfCompany(appState.cashDocuments, id))
    .filter((document) => document.type === "estratto_conto" && !isUsedUp(document))
    .sort(descending(({ date }) => date));
}

/** A movement that is proposed for several invoices goes to the one that it fits best. */
export function proposedShares(items: BankReconciliationItem[]): Share[] {
  // Movements already given away. If invoice A at 90 and invoice B at 70 both propose movement M,
  // A comes first by confidence and takes it, and B gets no row.
  const used = new Set<string>();
  return inOrderOfCertainty(items)
    .filter(isProposal)
    .flatMap(({ invoiceId, cashDocumentIds, matchedAmount }) => {
      // Just the first movement of a proposal is taken, with the whole matched amount; further ids
      // are left out of the batch.
      const [cashDocumentId] = cashDocumentIds;
      if (!cashDocumentId || used.has(cashDocumentId)) return [];
      used.add(cashDocumentId);
      return [{ invoiceId, cashDocumentId, amount: matchedAmount }];
    });
}

/** Nothing while the client has no invoice or no bank movement to bring together. */
export function renderReconciliationButtons(client: Company): Content {
  if (openInvoices(client).length === 0 || openStatements(client).length === 0) return undefined;
  const proposals = proposedShares(recordsOfCompany(appState.studioBankReconciliation, client.id)).length;
  // The button for proposals needs at least two of them; a single one can be confirmed from its
  // row in the reconciliation list.
  return [
    proposals > 1 &&
      html`<button type="button" class="button small" data-modal="reconciliation" data-proposals>Abbina le ${proposals} proposte</button>`,
    html`<button type="button" class="button small" data-modal="reconciliation">Ripartizione avanzata</button>`,
  ];
}

export function renderReconciliationForm(): Markup {
  const client = studioClient();
  if (!client) return noClient;
  const proposals = appState.studioProposalsChosen
    ? proposedShares(recordsOfCompany(appState.studioBankReconciliation, client.id))
    : [];
  // Without proposals, wanted or found, one empty row remains to be filled, in keeping with
  // `least: 1` below.
  const rows = proposals.length > 0 ? proposals : [{}];
  return html`
    <form id="reconciliation-${client.id}" class="form" data-form="studio-reconciliation-batch">
      <p class="muted">
        Abbina piu fatture allo stesso movimento o suddividi una fattura tra piu movimenti. Ogni riga registra soltanto la quota indicata.
      </p>
      ${panel({
        id: "reconciliation-shares",
        title: "Quote da riconciliare",
        content: html`
          ${entries({ name: "shares", one: "abbinamento", least: 1, rows: rows.map(shareRows(client)) })}
          <footer class="panel-foot">
            <button type="button" class="button small" data-action="studio-add-share" data-entries="shares">${icon("plus")}Aggiungi quota</button>
          </footer>`,
      })}
      <div class="fields">
        ${field(
          { label: "Nota di verifica", whole: true },
          html`<input name="note" value="Ripartizione verificata su documento, importo, direzione e data">`,
        )}
      </div>
      ${formFoot("Conferma ripartizione", closeButton("Annulla"))}
    </form>`;
}

const noClient = emptyState({
  title: "Nessun cliente selezionato.",
  text: "Scegli il cliente di cui riconciliare la banca.",
});

/** What all rows offer is read once. */
function shareRows(client: Company): (share: Share) => Markup {
  // Runs once per call of `shareRows`, before the returned function is applied to the shares, so
  // ten rows use one reading of the invoices and statements.
  const invoices = openInvoices(client).map((invoice): [string, string] => {
    const open = invoiceResidual(invoice);
    // A negative residual is a refund whatever the cycle: -50 on an `attiva` invoice reads
    // `Rimborso` with a residual of 50, while +50 reads `Credito`.
    const side = open < 0 ? "Rimborso" : invoice.cycle === "attiva" ? "Credito" : "Debito";
    const residual = formatEuro(Math.abs(open));
    return [invoice.id, `${side} ${documentName(invoice)} - ${invoicePartyName(invoice)} - residuo ${residual}`];
  });
  const statements = openStatements(client).map(({ id, date, subjectName, total }): [string, string] => [
    id,
    `${formatDate(date)} - ${subjectName} - ${formatEuro(total)}`,
  ]);
  return ({ invoiceId, cashDocumentId, amount }) =>
    entry(html`
      ${field(
        { label: "Fattura / partita", width: "wide" },
        html`<select name="invoiceId" required>${options([["", "Seleziona documento"], ...invoices], invoiceId)}</select>`,
      )}
      ${field(
        { label: "Movimento banca", width: "wide" },
        html`<select name="cashDocumentId" required>${options([["", "Seleziona movimento"], ...statements], cashDocumentId)}</select>`,
      )}
      ${field(
        { label: "Quota abbinata", width: "medium" },
        amountInput("amount", amount, html`min="0.01" required placeholder="0,00"`),
      )}`);
}

export function addShare(button: HTMLElement): void {
  const client = studioClient();
  // The options are computed afresh from the present state, and the new row starts empty.
  if (client) addEntry(button, shareRows(client)({}));
}

function readShare(row: HTMLElement): Required<Share> {
  // The names are those that `shareRows` writes; after renaming a field there, this lookup would
  // find null and throw.
  const text = (name: string) => row.querySelector<HTMLInputElement | HTMLSelectElement>(`[name="${name}"]`)!.value;
  return {
    invoiceId: text("invoiceId"),
    cashDocumentId: text("cashDocumentId"),
    amount: typedNumber(text("amount")),
  };
}

export async function submitReconciliationBatch(form: HTMLFormElement): Promise<void> {
  const allocations = entriesOf(form, "shares").map(readShare);
  const pairs = allocations.map(({ invoiceId, cashDocumentId }) => `${invoiceId}:${cashDocumentId}`);
  // Finds the first row that repeats an earlier pair. With pairs A:X, B:Y, A:X, the one at place 2
  // first occurs at 0, so `twice` is 2 and the error names row 3. An invoice may still recur with
  // other movements.
  const twice = pairs.findIndex((pair, place) => pairs.indexOf(pair) < place);
  if (twice >= 0) {
    throw new WrongField(
      "La stessa coppia fattura/movimento e presente piu volte. Unisci le quote in una sola riga.",
      "cashDocumentId",
      twice + 1,
    );
  }
  // An emptied note is sent as undefined.
  const note = typedTexts(form)("note") || undefined;
  await telvara.command("studio.confirmReconciliationBatch", { allocations, note });
  const reconciled = counted(allocations.length, "quota riconciliata", "quote riconciliate");
  await closeSaved(`${reconciled} e registrate in prima nota.`);
}
