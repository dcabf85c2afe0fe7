/*
 * Collects what deserves a look in a company's invoices, profile, check results and client
 * document requests, and gives it all one record shape. Each source has its own function that
 * returns no, one or several reviews; the company's id and name are added on the way. Reviews
 * already judged are marked as verified rather than dropped, and openReviews then leaves them out.
 * The id and reason of a review are also what a judgement is tied to, so their wording is more
 * than display text.
 */
import type {
  AuditDomain,
  AuditIssue,
  Company,
  Invoice,
  StudioDocumentRequest,
  StudioReviewDocument,
  ViewId,
} from "../../../shared/contracts";
import { documentName, hasOpenRefusal, isToReplace, isUnfinished } from "../../../shared/invoices";
import { descending } from "../../../shared/lists";
import { remembered } from "../../../shared/remember";
import { isHandedIn, priorityWeight } from "../../../shared/studio";
import { isToClassify, isToPost } from "../../../shared/vat";
import { unpostedInvoice } from "../checks/accounting";
import { checkedCollections } from "../checks/check";
import { companyIssues } from "../checks/report";
import { companyFigures, listOverCompanies } from "../common/figures";
import { invoicesAtWork } from "../common/judged-documents";
import { isJudged, type Judged } from "../common/resolutions";
import { missingProfileData } from "../registries/missing-data";

type Review = Omit<StudioReviewDocument, "companyId" | "companyName">;

/** What the firm should look at in the documents of one company; what it has looked at says so. */
export const companyReviews = companyFigures(checkedCollections, (data, companyId): StudioReviewDocument[] => {
  // The company is the first in data, not looked up by companyId, and the requests below are not
  // filtered either: data must already be narrowed to one company.
  const [company] = data.companies;
  if (!company) return [];
  // The limit of 12 applies after isForReview, so issues that are left out do not use up places.
  // Invoices, requests and the profile have no limit.
  const others = [
    ...reviewsOfCompany(company),
    ...companyIssues(data, companyId).filter(isForReview).slice(0, 12).map(reviewOfIssue),
    ...data.studioDocumentRequests.flatMap(reviewsOfRequest),
  ];
  // Reviews of invoices already carry their company. Passing them through ofCompany again would
  // make new records and undo what remembering them is for.
  const reviews = [
    ...invoicesAtWork(data.invoices, data.professionalNotes).flatMap((invoice) => reviewsOfInvoice(company, invoice)),
    ...others.map((review) => ofCompany(company, review)),
  ];
  // Marks a copy, since the records of invoices are remembered and shared between calls; setting
  // isVerified on them directly would outlast this result.
  return reviews.map((review) => (isJudged(data, reviewToJudge(review)) ? { ...review, isVerified: true } : review));
});

/**
 * The reason is the only fact handed over, so a changed amount or date does not show in it. seenBy
 * records the same facts under the same id, which is why both go through this function.
 */
export function reviewToJudge({ id, reason }: StudioReviewDocument): Judged {
  return { id: `review:${id}`, facts: { matters: [reason] }, since: "" };
}

/** What the firm has still to look at. */
export const openReviews = companyFigures(checkedCollections, (data, companyId) =>
  companyReviews(data, companyId).filter(({ isVerified }) => !isVerified),
);

function ofCompany({ id, ragioneSociale }: Company, review: Review): StudioReviewDocument {
  return { companyId: id, companyName: ragioneSociale, ...review };
}

/** The most urgent first, of these the latest. */
export const computeStudioReviewDocuments = listOverCompanies(
  companyReviews,
  descending(
    ({ priority }) => priorityWeight(priority),
    ({ date }) => date ?? "",
  ),
);

// Invoices

/** Remembered, so that those of an unchanged invoice stay the same records. */
const reviewsOfInvoice = remembered((company: Company, invoice: Invoice): StudioReviewDocument[] => {
  const { cycle, state, sdiState } = invoice;
  const reviews: StudioReviewDocument[] = [];
  // One invoice can gather several reviews, so each condition below adds its own. They may depend
  // only on company and invoice: a value read from elsewhere, such as the clock, could go stale in
  // a remembered result.
  const add = (...review: [Review["priority"], Review["documentType"], reason: string]) =>
    reviews.push(ofCompany(company, reviewFromInvoice(invoice, ...review)));

  // True for a refused invoice that no longer counts as one to replace. The refusal is still
  // reported, but the review for an unfinished document is held back.
  const isReplacing = hasOpenRefusal(invoice) && !isToReplace(invoice);
  if (hasOpenRefusal(invoice)) add("critical", "fattura_attiva", "Scarto SDI da correggere e ritrasmettere.");
  if (sdiState === "in_coda") {
    add("medium", "fattura_attiva", "Invio SDI in coda: monitorare fino a ricevuta o scarto.");
  }
  if (isUnfinished(invoice) && !isReplacing) {
    add(
      state === "bozza" ? "medium" : "high",
      cycle === "passiva" ? "fattura_passiva" : "fattura_attiva",
      "Documento non ancora completato nel ciclo fiscale/operativo.",
    );
  }
  if (isToClassify(company, invoice)) {
    add("high", "contabilita", "Mancano conto contabile o centro di costo/ricavo su una o piu righe.");
  }
  if (isToPost(company, invoice)) {
    add("high", "contabilita", "Documento registrabile non ancora presente in prima nota.");
  }
  return reviews;
});

function reviewFromInvoice(
  invoice: Invoice,
  priority: Review["priority"],
  documentType: Review["documentType"],
  reason: string,
): Review {
  // Type, priority and the start of the reason keep several reviews of one invoice apart. The two
  // "contabilita" reviews with priority "high" differ only by "Mancano conto co" and "Documento
  // regist". Rewording the first 16 characters of a reason, or changing its priority, therefore
  // gives the review a new id, and a note that names the old one no longer reaches it.
  return {
    id: `review-${invoice.id}-${documentType}-${priority}-${reason.slice(0, 16)}`,
    invoiceId: invoice.id,
    cycle: invoice.cycle,
    title: `${invoice.cycle === "passiva" ? "Passiva" : "Attiva"} ${documentName(invoice)}`,
    documentType,
    priority,
    reason,
    amount: invoice.totale,
    date: invoice.issueDate,
    actionView: "invoices",
  };
}

// The company

function reviewsOfCompany(company: Company): Review[] {
  // All gaps share one review with a fixed id, so filling in one of several changes the reason but
  // not the id.
  const missing = missingProfileData(company, "codice SDI/PEC");
  if (missing.length === 0) return [];
  return [
    {
      id: `company-${company.id}`,
      title: "Anagrafica azienda da revisionare",
      documentType: "anagrafica",
      priority: "medium",
      reason: `Dati mancanti: ${missing.join(", ")}.`,
      actionView: "companies",
    },
  ];
}

// What the checks found

/** An invoice that waits for its posting says so itself. */
function isForReview({ domain, severity, title }: AuditIssue): boolean {
  // Issues of "conservazione" count only when critical; the other domains pass with any severity.
  return title !== unpostedInvoice && (domain !== "conservazione" || severity === "critical");
}

function reviewOfIssue({ id, domain, severity, title, detail, action, entityType, entityId }: AuditIssue): Review {
  // Anything short of critical becomes "medium", so no issue arrives here as "high". Spreading
  // false adds no property, so invoiceId is absent unless the issue is about an invoice.
  return {
    id: `audit-${id}`,
    ...(entityType === "invoice" && { invoiceId: entityId }),
    title,
    documentType: reviewDocumentTypeFromAudit(domain, entityType),
    priority: severity === "critical" ? "critical" : "medium",
    reason: `${detail} Azione: ${action}`,
    actionView: actionViews[domain] ?? "invoices",
  };
}

function reviewDocumentTypeFromAudit(
  domain: AuditDomain,
  entityType: AuditIssue["entityType"],
): Review["documentType"] {
  // The domain decides first; the entity type matters only for domains not named here.
  if (domain === "iva") return "iva";
  if (domain === "contabilita" || domain === "bilancio" || domain === "controllo") return "contabilita";
  return entityType === "company" ? "anagrafica" : "fattura_attiva";
}

/**
 * Partial on purpose of its type: for a domain without an entry, reviewOfIssue falls back to
 * "invoices".
 */
const actionViews: { [Domain in AuditDomain]?: ViewId } = {
  iva: "vat",
  contabilita: "accounting",
  bilancio: "accounting",
  controllo: "management",
  conservazione: "security",
};

// Documents that clients hand in

function reviewsOfRequest(request: StudioDocumentRequest): Review[] {
  const { id, title, description, category, status, priority, responseNote = "", dueDate } = request;
  // A request still waiting for the client gives nothing to look at. A rejected one is raised to
  // "high" whatever its own priority, while one handed in keeps the priority it was given. The
  // trim below removes the space left over when there is no response note.
  if (!isHandedIn(status) && status !== "respinta") return [];
  const isVat = category === "iva" || category === "f24";
  const isRejected = status === "respinta";
  return [
    {
      id: `request-${id}`,
      title: `Richiesta documenti: ${title}`,
      documentType: isVat ? "iva" : category === "anagrafica" ? "anagrafica" : "contabilita",
      priority: isRejected ? "high" : priority,
      reason: isRejected
        ? `Documento respinto: serve correzione dal cliente. ${responseNote}`.trim()
        : `Documento caricato o in verifica: completare controllo professionale. ${description}`.trim(),
      date: dueDate,
      actionView: isVat ? "vat" : "accounting",
    },
  ];
}
