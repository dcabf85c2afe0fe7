/*
 * Turns an F24 that is prepared, or already recorded as paid, into a confirmed one. The computed
 * item leads to its cash document, and the document has to pass the proof checks before anything
 * on it is changed. Then come the document's own fields, its ledger movement, and the traces:
 * workflow record, closed note and audit entry. The movement and the traces read the document as
 * it was just updated, so these steps can't change places.
 */
import { isF24, isF24Receipt, isPaidForm } from "../../../shared/cash";
import type { Commands, F24Form, F24OperationalItem, Scope, Snapshot } from "../../../shared/contracts";
import { isValidIsoDate, localToday } from "../../../shared/dates";
import { isPositiveAmount } from "../../../shared/money";
import { noteMarker } from "../../../shared/studio";
import { writtenRows } from "../../../shared/taxes";
import { filledText } from "../../../shared/text";
import { restOn } from "../../storage/changes";
import { recordById } from "../../storage/draft";
import { assertMoved, storeMovement } from "../accounting/movements";
import { buildCashLedgerMovement } from "../cash/posting";
import { assessCashLedgerRisk } from "../cash/risk";
import { assertStudioWorkflowAccess } from "../common/access";
import { hasAttachment } from "../common/attachments";
import { appendOperationalAudit } from "../common/audit";
import { recordStudioWorkflow } from "../common/workflows";
import { paidRows } from "../taxes/overpayment";
import { companyF24Rows } from "../taxes/periods";
import { taxAccountOf } from "../taxes/taxes";
import { computeF24OperationalItems } from "./f24";
import { leaveClosedNote } from "./notes";

/** Confirms that an F24 is paid: its document proves it, the bank account moves, and its deadline is done. */
export function confirmStudioF24Payment(
  draft: Snapshot,
  scope: Scope,
  request: Commands["studio.confirmF24Payment"]["payload"],
): F24OperationalItem {
  assertStudioWorkflowAccess(scope);
  // A form that serves an open tax is listed under the id of its deadline, any other under
  // `f24-cash-` and its own id. An id kept from an earlier list may therefore be gone by now.
  const item = computeF24OperationalItems(draft, scope, {}).find(({ id }) => id === request.itemId);
  if (!item) throw new Error("F24 operativo non trovato.");
  if (!item.cashDocumentId) {
    throw new Error("Prepara e collega prima il modello F24 nella sezione Spese, F24 e banca.");
  }
  const document = recordById(draft.cashLedgerDocuments, item.cashDocumentId);
  if (!document || !isF24(document)) throw new Error("Documento F24 collegato non trovato.");
  // The two amounts may differ: the item of a tax carries what is left on its account, the
  // document its own total. Either one can stop the confirmation.
  if (!isPositiveAmount(item.amount) || !isPositiveAmount(document.total)) {
    throw new Error("Importo F24 non valido: controlla il modello prima della conferma.");
  }
  const protocol = filledText(request.protocol) ?? filledText(document.f24Protocol);
  const paidAt = request.paidAt || localToday();
  assertProvesPayment(document, protocol, paidAt);

  // Read before the status is written below, because it decides how the rows are taken and whether
  // status and date are written at all.
  const isPaid = isPaidForm(document);
  const known = companyF24Rows(draft, document.companyId).get(document.id);
  const written = known?.length ? known : writtenRows(document);
  // The document still lacks its new rows and date here, so an unpaid form is passed on as a copy
  // that has them.
  const rows = isPaid ? written : paidRows(draft, { ...document, rows: written, paidAt }, true);
  // A row without a tax account, or without a deadline on it, adds nothing to the list.
  const deadlineIds = rows.flatMap((row) => taxAccountOf(draft, document.companyId, row)?.deadlineId ?? []);

  const note = filledText(request.note);
  // A form that was already paid keeps its own day, even if the request names another. Notes are
  // appended: "a" and "b" become "a | b".
  Object.assign(document, {
    ...(!isPaid && { paymentStatus: "pagato", paidAt, wasPrepared: true }),
    f24Protocol: protocol,
    rows,
    notes: [document.notes, note].filter(Boolean).join(" | ") || undefined,
  } satisfies Partial<F24Form>);
  // A movement that is already linked stays, so the same payment isn't posted twice.
  if (!document.movementId) {
    const movement = buildCashLedgerMovement(draft, document, new Date().toISOString());
    document.movementId = storeMovement(draft, scope, movement).id;
  }
  recordConfirmation(draft, scope, item, document, deadlineIds, note);
  document.risk = assessCashLedgerRisk(document, draft, document.companyId);
  return { ...item, status: "confermato", paidAt: document.paidAt };
}

/**
 * Asks for the same evidence as `missingEvidence` in the list of items, except that the protocol
 * may also come with the request.
 */
function assertProvesPayment(document: F24Form, protocol: string | undefined, paidAt: string): void {
  if (!hasAttachment(document)) throw new Error("Allega la quietanza F24 prima della conferma del pagamento.");
  if (!isF24Receipt(document.f24DocumentType)) {
    throw new Error(
      "Il file collegato non e classificato come quietanza F24. Apri Spese, F24 e banca, seleziona Quietanza di addebito o Quietanza saldo zero e riprova.",
    );
  }
  if (!protocol) {
    throw new Error("Inserisci il protocollo o identificativo della quietanza F24 prima della conferma.");
  }
  if (document.f24PaymentOutcome !== "positivo") {
    throw new Error(
      "L'esito della quietanza non risulta positivo. Verifica il documento e imposta Esito positivo prima di confermare il pagamento.",
    );
  }
  // The format comes first, since dates are compared as text: "2025-9-1" would count as later than
  // "2025-10-01".
  if (!isValidIsoDate(paidAt)) throw new Error("Data pagamento F24 non valida. Usa il formato AAAA-MM-GG.");
  assertMoved(paidAt);
  if (paidAt < document.date) {
    throw new Error("La data di pagamento F24 non puo precedere la data del documento collegato.");
  }
}

function recordConfirmation(
  draft: Snapshot,
  scope: Scope,
  { id, companyId, title, period }: F24OperationalItem,
  document: F24Form,
  deadlineIds: string[],
  note = "",
): void {
  restOn(draft, "cashLedgerDocuments", document.id);
  const { total: amount, paidAt = "", f24Protocol: protocol = "", f24DocumentType: documentType = null } = document;
  recordStudioWorkflow(draft, scope, {
    companyId,
    kind: "f24_confirmation",
    entityId: id,
    period,
    relatedEntityIds: [document.id, ...deadlineIds],
    metadata: { paidAt, protocol, amount, documentType },
  });
  leaveClosedNote(draft, scope, {
    companyId,
    category: "fiscale",
    title: `F24 confermato: ${title}`,
    content: `F24 confermato dal professionista. Pagamento ${paidAt}. ${note} ${noteMarker("f24-confirmed", id)}`,
  });
  appendOperationalAudit(
    draft,
    scope,
    "studio.f24PaymentConfirmed",
    companyId,
    "f24",
    id,
    `${title}: pagamento ${paidAt}, protocollo ${protocol}.`,
  );
}
