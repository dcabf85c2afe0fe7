/*
 * Creates F24 forms and completes prepared ones, posting them to the journal once they are paid.
 * Both ways start with withRows, which gives the payload at least one row and sets its amount from
 * the rows, then validate it and build the record with newForm. A paid form gets its final rows
 * from paidRows before its movement is built, because the journal lines come from those rows.
 * Completing a form that already has a movement takes another path: booked values must stay, and a
 * tax that is named later can lead to a reversal and a new posting.
 */
import { bookedF24Fields, cashLedgerAmounts, isF24, isPaidForm } from "../../../shared/cash";
import type {
  Commands,
  CompanySelection,
  F24Form,
  F24Payload,
  F24Row,
  Scope,
  Snapshot,
} from "../../../shared/contracts";
import { isValidPeriod } from "../../../shared/dates";
import { groupBy } from "../../../shared/lists";
import { exceeds, isAmount, isPositiveAmount, roundMoney } from "../../../shared/money";
import { stands } from "../../../shared/reversal";
import {
  f24Surcharge,
  f24Total,
  isOfVat,
  isSameRow,
  mayBeNamed,
  paysTaxes,
  unknownTax,
  writtenRows,
} from "../../../shared/taxes";
import { filledText } from "../../../shared/text";
import { reading, recordById } from "../../storage/draft";
import { storeMovement } from "../accounting/movements";
import { enterOpposite } from "../accounting/reversals";
import { assertAttachmentSize } from "../common/attachments";
import { primaryCompanyId, reachedRecord } from "../common/company-scope";
import { paidRows } from "../taxes/overpayment";
import { assertSubject, assertValid, commonFields, enterDocument } from "./entry";
import { buildCashLedgerMovement } from "./posting";
import { assessCashLedgerRisk } from "./risk";

// F24 forms: they are prepared, paid and completed with their receipt.

/** A form is posted once it is paid. */
export function createF24(draft: Snapshot, scope: Scope, request: F24Payload & CompanySelection): F24Form {
  // Rows come first, because the validation below checks the amount that withRows sets and not the
  // one that was sent.
  const payload = withRows(request);
  assertValidF24(payload);
  const companyId = primaryCompanyId(draft, scope, payload.companyId);
  assertSubject(draft, companyId, payload);
  const form = newForm(draft, companyId, payload, new Date().toISOString());
  // This has to precede enterDocument, which builds the movement from the rows of the form.
  if (isPaidForm(form)) payWith(draft, form, paidRows(draft, form));
  return enterDocument(draft, scope, form, isPaidForm(form));
}

/**
 * The risk was assessed while the form was built, with the rows as they were sent, so new rows
 * call for a new assessment.
 */
function payWith(data: Snapshot, form: F24Form, rows: F24Row[]): void {
  form.rows = rows;
  form.risk = assessCashLedgerRisk(form, data, form.companyId);
}

/** The amount of a form is the sum of its rows. One that comes without them doesn't say yet what it pays. */
function withRows<Payload extends F24Payload>(payload: Payload): Payload {
  const { rows = [], accountCode } = payload;
  if (rows.length > 0) return { ...payload, amount: f24Total(rows) };
  const { total: amount } = cashLedgerAmounts(payload);
  return { ...payload, rows: [{ tax: unknownTax, period: "", amount, accountCode }] };
}

/**
 * Completes a prepared F24 form. A file that was attached stays until another one takes its place, and so does what is
 * known of its receipt where the request doesn't speak of it.
 */
export function completeF24(
  draft: Snapshot,
  scope: Scope,
  { documentId, ...request }: Commands["cash.completeF24"]["payload"],
): F24Form {
  const document = reachedRecord(draft.cashLedgerDocuments, scope, documentId, "Documento F24 non trovato.");
  // Both sides must be F24 forms, and a form that was taken back can't be completed.
  if (!isF24(document) || !isF24(request) || !stands(document)) {
    throw new Error("Solo un F24 gia preparato e non stornato si puo completare.");
  }
  const { f24DocumentType, f24Protocol, f24PaymentOutcome, notes } = document;
  // A key that is present in the request wins, even if its value is empty or undefined. The stored
  // value returns only for a key that is absent.
  const payload = withRows({ f24DocumentType, f24Protocol, f24PaymentOutcome, notes, ...request });
  assertValidF24(payload);
  const { id, companyId, createdAt, movementId } = document;
  assertSubject(draft, companyId, payload);

  const { attachmentName, attachmentMimeType, attachmentSize, attachmentDataUrl } = document;
  // With new file data nothing is carried over and the fields built from the payload stand.
  // Without it the stored file stays, though the request may still give it another name.
  const file = payload.attachmentDataUrl
    ? {}
    : {
        attachmentName: filledText(payload.attachmentName) ?? attachmentName,
        attachmentMimeType,
        attachmentSize,
        attachmentDataUrl,
      };
  // The later spreads win: the kept file replaces the attachment fields of the new form, and
  // movementId, which newForm doesn't set, is carried over. Passing id and createdAt keeps the
  // form's identity.
  const completed: F24Form = { ...newForm(draft, companyId, payload, createdAt, id), ...file, movementId };
  // A movement means that the payment is booked already. Without one, this request may be the one
  // that marks the form as paid; if it doesn't, the form is just stored anew and stays unposted.
  if (movementId) {
    assertJournalStays(document, completed);
    bookNamed(draft, scope, reading(document), completed);
  } else if (isPaidForm(completed)) {
    const rows = paidRows(draft, completed, true);
    payWith(draft, completed, rows);
    completed.wasPrepared = true;
    const prepared = writtenRows(reading(document));
    // The prepared rows are kept only where they came to more than what was paid. With 500
    // prepared and 450 paid they are stored; with equal totals they are not.
    if (exceeds(f24Total(prepared), f24Total(rows))) completed.preparedRows = prepared;
    const movement = buildCashLedgerMovement(draft, completed, new Date().toISOString());
    completed.movementId = storeMovement(draft, scope, movement).id;
  }
  // This comes last, since the steps above compare the stored form with the new one. The record is
  // changed in place and keeps its position in the cash book; fields that the new form lacks, such
  // as wasPrepared on a later completion, survive.
  return Object.assign(document, completed);
}

/** What the journal says of a payment is corrected there. Rows that name no tax yet may still be given one. */
function assertJournalStays(before: F24Form, after: F24Form): void {
  // Through `|| ""` an absent value, an empty text and 0 count as equal, so a field that was
  // merely left out is no change. Rows that may still be named are left out of the comparison, and
  // each of the others must be found again among the new rows.
  const isSame = [...bookedF24Fields, "total"] as const;
  const known = writtenRows(before).filter((row) => !mayBeNamed(row));
  if (
    isSame.every((field) => (before[field] || "") === (after[field] || "")) &&
    known.every((row) => after.rows?.some((other) => isSameRow(row, other)))
  )
    return;
  throw new Error(
    "Il pagamento di questo F24 e gia in prima nota: importo, date, conto e tributo non si cambiano piu. Per correggerli storna la registrazione.",
  );
}

/** A tax that gets its name later leaves the account where it waited: the journal takes the payment back and anew. */
function bookNamed(draft: Snapshot, scope: Scope, before: F24Form, after: F24Form): void {
  const movement = recordById(reading(draft.movements), before.movementId);
  // If the accounts get the same sums as before, the journal is left alone, even if the name of a
  // tax has changed.
  if (!movement || !stands(movement) || onAccounts(before) === onAccounts(after)) return;
  const description = `Storno registrazione ${movement.sequenceNumber}: indicato il tributo pagato`;
  enterOpposite(draft, scope, movement, description);
  // The new id is set before completeF24 copies the form into the draft, so the document points to
  // the new movement and not to the reversed one.
  after.movementId = storeMovement(draft, scope, buildCashLedgerMovement(draft, after, new Date().toISOString())).id;
}

/** What a form brings to each account, as one text to compare. */
function onAccounts(form: F24Form): string {
  // Rows of 60 and 40 on one account give the same text as a single row of 100, and sorting makes
  // the order of the rows irrelevant. The surcharge is compared separately, because f24Lines posts
  // it to a cost account of its own.
  const rows = groupBy(writtenRows(form), ({ accountCode }) => accountCode);
  return [...rows]
    .map(([account, paid]) => `${account} ${f24Total(paid)} ${f24Surcharge(paid)}`)
    .sort()
    .join();
}

function newForm(data: Snapshot, companyId: string, payload: F24Payload, createdAt: string, id?: string): F24Form {
  // The payload must have been through withRows, or rows[0] may not exist. The account of the
  // first row replaces the one from commonFields, and a VAT credit is dropped where the form pays
  // no taxes.
  const { rows = [], vatCredit = 0, f24DocumentType, f24Protocol, f24PaymentOutcome } = payload;
  return {
    ...commonFields(data, companyId, payload, createdAt, id),
    type: "f24",
    accountCode: rows[0]!.accountCode.trim(),
    rows: rows.map(plainRow),
    vatCredit: (paysTaxes(payload) && roundMoney(vatCredit)) || undefined,
    f24DocumentType: f24DocumentType || undefined,
    f24Protocol: filledText(f24Protocol),
    f24PaymentOutcome,
  };
}

function assertValidF24(payload: F24Payload): void {
  assertValid(payload);
  const { rows = [], vatCredit = 0, amount, f24PaymentOutcome } = payload;
  if (isPaidForm(payload) && f24PaymentOutcome === "negativo") {
    throw new Error(
      "Con esito negativo l'F24 non risulta pagato: indicalo come non pagato. Se il pagamento e gia in prima nota, storna prima la registrazione.",
    );
  }
  for (const { tax, period, amount: paid, surcharge = 0, accountCode } of rows) {
    // The declared types don't hold at run time for what a request brings, hence the typeof
    // checks. An empty period passes here and is refused below for VAT rows.
    if (typeof tax !== "string" || typeof period !== "string" || !tax) {
      throw new Error("Indica il tributo di ogni riga dell'F24.");
    }
    if (isOfVat({ tax }) && !isValidPeriod(period)) {
      throw new Error("Periodo IVA non valido. Usa il formato AAAA-MM.");
    }
    if (!isPositiveAmount(paid)) throw new Error("Ogni riga dell'F24 vuole un importo positivo.");
    // The surcharge is part of the row's amount, not added to it. A row of 100 with a surcharge of
    // 8 is posted as 92 against the tax and 8 as a cost, so a surcharge of 120 would turn the tax
    // line negative.
    if (!isAmount(surcharge) || surcharge > paid) {
      throw new Error("Sanzioni e interessi non possono superare l'importo della loro riga.");
    }
    if (!accountCode?.trim()) throw new Error("Indica il conto di ogni riga dell'F24.");
  }
  // The bank line is the total less this credit: 1000 with a credit of 300 takes 700 from the
  // bank. A credit equal to the amount is allowed and leaves no bank line.
  if (!isAmount(vatCredit) || vatCredit > amount) {
    throw new Error("Il credito IVA compensato non puo superare l'importo dell'F24.");
  }
  assertAttachmentSize(payload);
}

function plainRow({ tax, period, amount, surcharge = 0, accountCode }: F24Row): F24Row {
  // Copying field by field keeps stray keys of the request out of storage, and a surcharge that
  // rounds to 0 is left out altogether.
  const cost = roundMoney(surcharge);
  return {
    tax,
    period,
    amount: roundMoney(amount),
    ...(cost > 0 && { surcharge: cost }),
    accountCode: accountCode.trim(),
  };
}
