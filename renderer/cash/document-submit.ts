import { onlyMovesMoney } from "../../shared/cash";
import type { CashLedgerPayload, CompanySelection } from "../../shared/contracts";
import { companyOfBooks } from "../records/active-client";
import { recordById } from "../records/records";
import { appState } from "../records/state";
import { telvara } from "../shell/bridge";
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
import { showSavedDocument } from "./navigation";

export async function submitCashDocument(form: HTMLFormElement): Promise<void> {
  const attachment = await readAttachment(form);
  const document = await telvara.command("cash.createDocument", { ...readDocument(form), ...attachment });
  clearPersistedDraft(form);
  showSavedDocument(document);
  await loadAppData();
}

/** F24 forms and bank statements leave out what their hidden fields hold. */
function readDocument(form: HTMLFormElement): CashLedgerPayload & CompanySelection {
  const typed = typedTexts(form);
  const optional = (name: string) => typed(name) || undefined;
  const type = chosen(types, typed("type")) ?? "altro";
  const subjectType = chosen(subjectTypes, typed("subjectType")) ?? "altro";
  const subject = recordById(appState.customers, typed("subjectId"));
  return {
    companyId: companyOfBooks()?.id,
    date: typed("date"),
    type,
    direction: chosen(directions, typed("direction")) ?? "uscita",
    subjectType,
    subjectId: subjectType === "altro" ? undefined : subject?.id,
    subjectName: subjectType === "altro" ? typed("subjectName") : (subject?.denominazione ?? ""),
    category: typed("category"),
    description: typed("description"),
    amount: typedNumber(typed("amount")),
    paymentStatus: chosen(paymentStatuses, typed("paymentStatus")) ?? "non_pagato",
    dueDate: optional("dueDate"),
    paidAt: optional("paidAt"),
    accountCode: typed("accountCode"),
    costCenterCode: typed("costCenterCode"),
    projectCode: typed("projectCode"),
    attachmentName: typed("attachmentName"),
    notes: typed("notes"),
    ...(type === "f24" && {
      f24DocumentType: chosen(f24DocumentTypes, typed("f24DocumentType")),
      f24Protocol: optional("f24Protocol"),
      f24PaymentOutcome: chosen(f24Outcomes, typed("f24PaymentOutcome")),
    }),
    ...(onlyMovesMoney({ type }) ? withoutTax : readTaxData(typed)),
  };
}

const withoutTax = {
  vatRate: 0,
  deductible: "da_verificare",
  costDeductibilityPercent: 0,
  vatRecoverabilityPercent: 0,
} as const;

function readTaxData(typed: (name: string) => string) {
  const optional = (name: string) => typed(name) || undefined;
  const isTicked = (name: string) => typed(name) !== "";
  return {
    vatRate: Number(typed("vatRate")),
    vatNature: optional("vatNature"),
    deductible: chosen(deductibilities, typed("deductible")) ?? "da_verificare",
    costDeductibilityPercent: typedNumber(typed("costDeductibilityPercent")),
    vatRecoverabilityPercent: typedNumber(typed("vatRecoverabilityPercent")),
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
