/*
 * Turns the filled form into a command and saves it: a new document, or the completion of an F24
 * that was already there. The closed years are checked first, then the fields and the attachment
 * are read, and the type decides which tax data goes along. After a successful save the draft is
 * cleared, the document shown and the app data loaded again.
 */
import { bookedF24Fields, onlyMovesMoney } from "../../shared/cash";
import type { CashLedgerDocument, CompanySelection, F24Form, F24Payload } from "../../shared/contracts";
import { companyOfBooks } from "../records/active-client";
import { recordById } from "../records/records";
import { appState } from "../records/state";
import { telvara } from "../shell/bridge";
import { mayChangeYears } from "../shell/closed-years";
import { readAttachment } from "../shell/files";
import { changesTo, clearPersistedDraft, typedTexts } from "../shell/forms";
import { loadAppData } from "../shell/loader";
import { chosen, TurnedAway } from "../ui/components";
import { typedNumber } from "../ui/inputs";
import { directions, paymentStatuses, subjectTypes, types } from "./document-choices";
import { readF24 } from "./f24-form";
import { completedF24 } from "./f24-rows";
import { showSavedDocument } from "./navigation";
import { readTaxData } from "./voucher-form";

export async function submitCashDocument(form: HTMLFormElement): Promise<void> {
  // This comes before the file is read or anything is sent. A refusal throws, so the form and its
  // draft stay as they were.
  if (!(await mayChangeYears(bookedDays(form)))) throw new TurnedAway();
  // The attachment is spread last, so what it returns wins over a field of the same name read from
  // the form.
  const common = { ...readCommon(form), ...(await readAttachment(form)) };
  const type = chosen(types, typedTexts(form)("type")) ?? "altro";
  const prepared = completedF24();
  // A prepared F24 goes to sendF24 whatever the type field says. In both branches the tax values
  // come first and the common fields after them.
  const document =
    prepared || type === "f24"
      ? await sendF24({ ...withoutTax, ...common, ...readF24(form) }, prepared)
      : await telvara.command("cash.createDocument", {
          ...(onlyMovesMoney({ type }) ? withoutTax : readTaxData(form)),
          ...common,
          type,
        });
  // A failed command throws before this line, which keeps the draft for another try.
  clearPersistedDraft(form);
  showSavedDocument(document);
  await loadAppData();
}

/** When it changes the journal: a receipt on its day, an F24 when it is paid. */
function bookedDays(form: HTMLFormElement): string[] {
  // An F24 not yet paid books nothing and gives an empty list. A paid one without a payment day
  // counts on its document date.
  const text = typedTexts(form);
  if (text("type") !== "f24") return [text("date")];
  return text("paymentStatus") === "pagato" ? [text("paidAt") || text("date")] : [];
}

/**
 * What the journal holds of a form is shown, and can't be changed. Of its receipt only what the user has changed is sent:
 * a colleague may have entered it meanwhile.
 */
function sendF24(typed: F24Payload & CompanySelection, prepared: F24Form | undefined): Promise<CashLedgerDocument> {
  if (!prepared) return telvara.command("cash.createDocument", typed);
  // Once a movement exists, the booked fields are taken from the saved form, whatever the inputs
  // hold.
  const booked = prepared.movementId ? bookedF24Fields.map((name) => [name, prepared[name]]) : [];
  const { f24DocumentType, f24Protocol, f24PaymentOutcome, notes, ...form } = typed;
  // The select shows "da_verificare" when no outcome is saved. The same default here keeps an
  // untouched select from counting as a change.
  const shown = { ...prepared, f24PaymentOutcome: prepared.f24PaymentOutcome ?? "da_verificare" };
  const changes = Object.entries(changesTo(shown, { f24DocumentType, f24Protocol, f24PaymentOutcome, notes }));
  // Order matters: the booked values come after the typed ones and overwrite them.
  return telvara.command("cash.completeF24", {
    ...form,
    ...Object.fromEntries(booked),
    // What isn't sent stays: an empty text takes it away.
    ...Object.fromEntries(changes.map(([name, value]) => [name, value ?? ""])),
    documentId: prepared.id,
  });
}

/** F24 forms and bank statements leave out what their hidden fields hold. */
const withoutTax = {
  vatRate: 0,
  deductible: "da_verificare",
  costDeductibilityPercent: 0,
  vatRecoverabilityPercent: 0,
} as const;

/**
 * Blank dates become undefined rather than empty texts. For "altro" the typed name is sent without
 * an id; for a customer or supplier the name comes from the record, so text left in the hidden
 * name field is ignored.
 */
function readCommon(form: HTMLFormElement) {
  const text = typedTexts(form);
  const optional = (name: string) => text(name) || undefined;
  const amount = typedNumber(text("amount"));
  const subjectType = chosen(subjectTypes, text("subjectType")) ?? "altro";
  const subject = recordById(appState.customers, text("subjectId"));
  return {
    companyId: companyOfBooks()?.id,
    date: text("date"),
    direction: chosen(directions, text("direction")) ?? "uscita",
    subjectType,
    subjectId: subjectType === "altro" ? undefined : subject?.id,
    subjectName: subjectType === "altro" ? text("subjectName") : (subject?.denominazione ?? ""),
    category: text("category"),
    description: text("description"),
    amount,
    paymentStatus: chosen(paymentStatuses, text("paymentStatus")) ?? "non_pagato",
    dueDate: optional("dueDate"),
    paidAt: optional("paidAt"),
    accountCode: text("accountCode"),
    costCenterCode: text("costCenterCode"),
    projectCode: text("projectCode"),
    attachmentName: text("attachmentName"),
    notes: text("notes"),
  };
}
