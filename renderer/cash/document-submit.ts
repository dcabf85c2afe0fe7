import { bookedF24Fields, onlyMovesMoney } from "../../shared/cash";
import type { CashLedgerPayload, CompanySelection, F24Form, F24Payload } from "../../shared/contracts";
import { companyOfBooks } from "../records/active-client";
import { recordById } from "../records/records";
import { appState } from "../records/state";
import { telvara } from "../shell/bridge";
import { mayChangeYears } from "../shell/closed-years";
import { readAttachment } from "../shell/files";
import { clearPersistedDraft, typedTexts } from "../shell/forms";
import { loadAppData } from "../shell/loader";
import { chosen } from "../ui/components";
import { typedNumber } from "../ui/inputs";
import {
  deductibilities,
  directions,
  f24DocumentTypes,
  f24Outcomes,
  paymentStatuses,
  subjectTypes,
  types,
} from "./document-choices";
import { completedF24, readF24Rows } from "./f24-rows";
import { showSavedDocument } from "./navigation";

export async function submitCashDocument(form: HTMLFormElement): Promise<void> {
  if (!(await mayChangeYears([typedTexts(form)("date")]))) return;
  const attachment = await readAttachment(form);
  const prepared = completedF24();
  const document = prepared
    ? await telvara.command("cash.completeF24", {
        ...{ ...readF24(form), ...attachment },
        ...{ ...bookedIn(prepared), documentId: prepared.id },
      })
    : await telvara.command("cash.createDocument", { ...readDocument(form), ...attachment });
  clearPersistedDraft(form);
  showSavedDocument(document);
  await loadAppData();
}

/** The form shows it, and can't change it. */
function bookedIn(prepared: F24Form): Partial<F24Payload> {
  return Object.fromEntries(prepared.movementId ? bookedF24Fields.map((name) => [name, prepared[name]]) : []);
}

/** F24 forms and bank statements leave out what their hidden fields hold. */
function readDocument(form: HTMLFormElement): CashLedgerPayload & CompanySelection {
  const text = typedTexts(form);
  const type = chosen(types, text("type")) ?? "altro";
  if (type === "f24") return readF24(form);
  return { ...readCommon(form), ...(onlyMovesMoney({ type }) ? withoutTax : readTaxData(text)), type };
}

function readF24(form: HTMLFormElement): F24Payload & CompanySelection {
  const text = typedTexts(form);
  return {
    ...readCommon(form),
    ...withoutTax,
    type: "f24",
    rows: readF24Rows(form, text("accountCode")),
    vatCredit: typedNumber(text("vatCredit")) || undefined,
    f24DocumentType: chosen(f24DocumentTypes, text("f24DocumentType")),
    f24Protocol: text("f24Protocol") || undefined,
    f24PaymentOutcome: chosen(f24Outcomes, text("f24PaymentOutcome")),
  };
}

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

const withoutTax = {
  vatRate: 0,
  deductible: "da_verificare",
  costDeductibilityPercent: 0,
  vatRecoverabilityPercent: 0,
} as const;

function readTaxData(text: (name: string) => string) {
  const optional = (name: string) => text(name) || undefined;
  const isTicked = (name: string) => Boolean(text(name));
  return {
    vatRate: Number(text("vatRate")),
    vatNature: optional("vatNature"),
    deductible: chosen(deductibilities, text("deductible")) ?? "da_verificare",
    costDeductibilityPercent: typedNumber(text("costDeductibilityPercent")),
    vatRecoverabilityPercent: typedNumber(text("vatRecoverabilityPercent")),
    deductibilityRuleId: optional("deductibilityRuleId"),
    deductibilityReason: optional("deductibilityReason"),
    businessSector: optional("businessSector"),
    professionalNote: optional("professionalNote"),
    professionalOverride: isTicked("professionalOverride"),
    reverseCharge: isTicked("reverseCharge"),
    splitPayment: isTicked("splitPayment"),
    withholding: isTicked("withholding"),
    asset: isTicked("asset"),
    foreignDocument: isTicked("foreignDocument"),
  };
}
