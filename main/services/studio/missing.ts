import type { StudioDocumentRequest } from "../../../shared/contracts";
import { formatDate, formatEuro } from "../../../shared/format";
import { isDocumentSettled, isHandedIn, isPressing, isUnpaidF24 } from "../../../shared/studio";
import { companyFigures } from "../common/figures";
import { vatPeriodOf } from "../taxes/periods";
import { deadlineCollections } from "./deadlines";
import { companyF24Items } from "./f24";

/** What a client's month still lacks: the documents that he was asked for, and the form for VAT that is due. */
export const missingOfPeriod = companyFigures(
  [...deadlineCollections, "studioDocumentRequests"],
  (data, companyId, period: string): string[] => [
    ...data.studioDocumentRequests.filter(({ status }) => !isDocumentSettled(status)).map(nameOfRequest),
    ...formsToPrepare(data, companyId, period),
  ],
);

function nameOfRequest({ title, status, dueDate }: StudioDocumentRequest): string {
  if (isHandedIn(status)) return `${title} (ricevuto, da verificare)`;
  return dueDate ? `${title} (atteso entro il ${formatDate(dueDate)})` : `${title} (atteso)`;
}

function formsToPrepare(data: Parameters<typeof companyF24Items>[0], companyId: string, month: string): string[] {
  const [company] = data.companies;
  if (!company) return [];
  const { period, advance } = vatPeriodOf(data, company, month);
  // An advance is paid by last year's figures, whatever the month lacks.
  if (advance) return [];
  return companyF24Items(data, companyId)
    .filter(({ pays }) => pays?.tax === "iva" && pays.period === period)
    .filter((item) => isUnpaidF24(item) && isPressing(item) && !item.cashDocumentId)
    .map(
      ({ title, amount, dueDate }) =>
        `${title} di ${formatEuro(amount)} (da predisporre entro il ${formatDate(dueDate)})`,
    );
}
