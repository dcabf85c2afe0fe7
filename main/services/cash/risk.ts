/*
 * Judges cash documents: which special fiscal cases a posting touched, and how far a professional
 * should look into a document and why. The verdict is worked out from the records passed in and
 * today's date, so a stored risk can be outdated and is replaced. assessedDocuments does that for
 * the documents, and judgedDocuments builds on its result, turning green what the firm has
 * validated. Both hand back the document they were given where nothing differs, and a copy
 * otherwise, so stored records are not altered. Possible doubles are found through a key of
 * company, day, subject and total.
 */
import {
  cashLedgerAmounts,
  dayOfPayment,
  estimatedWithholding,
  isF24,
  isPaidForm,
  isPaymentLate,
  onlyMovesMoney,
} from "../../../shared/cash";
import type {
  CashLedgerDocument,
  CashLedgerPayload,
  FiscalCaseControl,
  Risk,
  Snapshot,
} from "../../../shared/contracts";
import { todayUtc } from "../../../shared/dates";
import { formatEuro } from "../../../shared/format";
import { groupBy } from "../../../shared/lists";
import { cents } from "../../../shared/money";
import { calculationOf, remarkOnDelay } from "../../../shared/ravvedimento";
import { standing } from "../../../shared/reversal";
import { assessRisk, checksOfPayment, costToJudge, possibleDouble, remarkOnUnnamed } from "../../../shared/risk";
import { unnamedAmount } from "../../../shared/taxes";
import { isUsualVatRate } from "../../../shared/vat";
import { recordById } from "../../storage/draft";
import { remembered } from "../../storage/remember";
import { companyFigures } from "../common/figures";
import { cashDocumentToJudge } from "../common/judged-documents";
import { isJudged } from "../common/resolutions";
import { isF24Confirmed } from "../common/workflows";
import { lacksFiscalData } from "../registries/missing-data";

/**
 * Takes the place of the usual hint for reverse charge and for foreign documents when the company
 * is under the flat rate.
 */
const undeducted =
  "La scrittura rileva l'IVA a debito come costo, senza aumentare il debito verso il fornitore: nel regime forfettario non si detrae.";

/** What the posting did for each special case of a document, and what a professional still has to check. */
export function buildFiscalCaseControls(payload: CashLedgerPayload, flatRate: boolean): FiscalCaseControl[] {
  // The VAT is shown even where it is only notional, so both figures are taken from the shared
  // calculation and not from the amount typed in.
  const { amount, vat } = cashLedgerAmounts(payload);
  // An entry is either a control or the falsy flag that ruled it out. The cases don't exclude one
  // another: a foreign document with reverse charge gets both controls.
  const cases: (Omit<FiscalCaseControl, "id"> | false | undefined)[] = [
    payload.reverseCharge && {
      caseType: "reverse_charge",
      severity: "critical",
      title: "Reverse charge da verificare",
      detail: `Imponibile ${formatEuro(amount)} e IVA figurativa ${formatEuro(vat)}.`,
      accountingHint: flatRate
        ? undeducted
        : "La scrittura rileva IVA a credito e IVA a debito senza aumentare il debito verso il fornitore.",
      action: "Controlla tipo documento, natura IVA e integrazione/autofattura prima della chiusura.",
    },
    payload.splitPayment && {
      caseType: "split_payment",
      severity: "critical",
      title: "Split payment",
      detail: `IVA ${formatEuro(vat)} non incassata dal cliente/ente.`,
      accountingHint:
        "L'incasso resta sull'imponibile; l'IVA viene esposta come credito/partita split payment da riconciliare.",
      action: "Verifica cliente soggetto a split payment e quadratura con ricevuta/incasso.",
    },
    payload.withholding && {
      caseType: "withholding",
      severity: "critical",
      title: "Ritenuta presente",
      detail: `Ritenuta stimata ${formatEuro(estimatedWithholding(amount))} calcolata al 20% dell'imponibile.`,
      accountingHint:
        payload.direction === "entrata"
          ? "La ritenuta subita viene separata dal credito/incasso."
          : "La ritenuta da versare viene separata dal debito/pagamento.",
      action: "Controlla aliquota reale, causale, certificazione e versamento F24.",
    },
    payload.asset && {
      caseType: "asset",
      severity: "warning",
      title: "Possibile cespite",
      detail: `Acquisto capitalizzato per ${formatEuro(amount)}.`,
      accountingHint: "La scrittura usa il conto cespiti se il conto scelto non e patrimoniale.",
      action: "Inserisci piano di ammortamento, categoria cespite e quota dell'esercizio.",
    },
    payload.foreignDocument && {
      caseType: "foreign_document",
      severity: "critical",
      title: "Documento estero",
      detail: `Operazione estera per ${formatEuro(amount)} con IVA figurativa ${formatEuro(vat)} se indicata.`,
      accountingHint: flatRate ? undeducted : "La scrittura separa IVA a credito e debito come integrazione/estero.",
      action: "Verifica TD17/TD18/TD19, esterometro, autofattura o integrazione prima della chiusura.",
    },
  ];
  // Drops the cases that don't apply and derives the id from the case type, as in
  // "fiscal-case-asset". A case type stands once in the list, so the id is unique within a
  // document but repeats across documents.
  return cases.flatMap((control) => (control ? [{ id: `fiscal-case-${control.caseType}`, ...control }] : []));
}

/**
 * The three stored fields are optional, so that a payload without a record can be assessed by the
 * same rules as a saved document.
 */
type Assessed = CashLedgerPayload & Partial<Pick<CashLedgerDocument, "id" | "movementId" | "risk">>;

/**
 * The collections that a verdict may draw on. Sources is derived from this list, so a new check
 * that reads another collection doesn't compile until its name is added here, which also passes it
 * to companyFigures.
 */
const judgedBy = ["companies", "cashLedgerDocuments", "ravvedimentoCalculations", "studioWorkflowRecords"] as const;

type Sources = Pick<Snapshot, (typeof judgedBy)[number]>;

/** How far a professional should check a document, and why. A tax and a bank movement have checks of their own. */
export function assessCashLedgerRisk(document: Assessed, data: Sources, companyId: string): Risk {
  const { vatRate, deductible } = document;
  // Incomplete company data and doubtful deductibility matter only for documents that do more than
  // move money.
  const isCost = !onlyMovesMoney(document);
  const delay = remarkOnLatePayment(document, data);
  // Only an F24 hands over its rows; for other documents, or an F24 without rows, the list is
  // empty.
  const unnamed = unnamedAmount((isF24(document) && document.rows) || []);
  // A row holds a condition, a level and the reason to show. The empty text in the row on delay
  // only satisfies the type, since it can occur only with a false condition.
  return assessRisk([
    [
      isCost && lacksFiscalData(recordById(data.companies, companyId)),
      "giallo",
      "Dati aziendali fiscali o contabili incompleti.",
    ],
    [!isUsualVatRate(vatRate), "giallo", "Aliquota IVA non tra quelle operative piu ricorrenti."],
    [isCost && (deductible === "no" || deductible === "da_verificare"), "giallo", costToJudge],
    [document.reverseCharge, "rosso", "Reverse charge: verifica professionale consigliata."],
    [document.splitPayment, "rosso", "Split payment: caso IVA particolare."],
    [document.withholding, "rosso", "Ritenuta presente: controllare registrazione e versamenti."],
    [document.asset, "rosso", "Possibile cespite: valutare ammortamento e capitalizzazione."],
    [document.foreignDocument, "rosso", "Documento estero: controllare integrazione/autofattura e trattamento IVA."],
    ...(isChecked(document, data) ? [] : checksOfPayment(document)),
    [unnamed > 0, "giallo", remarkOnUnnamed(unnamed)],
    [delay !== undefined, "giallo", delay ?? ""],
    [isPaymentLate(document, todayUtc()), "giallo", "Scadenza non pagata o superata."],
    [hasTwin(document, data, companyId), "rosso", possibleDouble],
  ]);
}

/** The same document as long as its verdict is the same. */
const withRisk = remembered(
  (document: CashLedgerDocument, risk: string): CashLedgerDocument => ({ ...document, risk: JSON.parse(risk) }),
);

/**
 * The documents of a company that count, each as it is to be judged today: one that is still unpaid becomes late, and the
 * twin of one that was taken back is none.
 */
export const assessedDocuments = companyFigures(judgedBy, (data, companyId): CashLedgerDocument[] =>
  data.cashLedgerDocuments.map((document) => {
    // Compared as text, because a freshly built risk is a new object and would never equal the
    // stored one by identity. The text also serves as the argument of withRisk, where equal
    // verdicts are equal strings. The order of properties counts in this comparison.
    const risk = JSON.stringify(assessCashLedgerRisk(document, data, companyId));
    return risk === JSON.stringify(document.risk) ? document : withRisk(document, risk);
  }),
);

/** What the firm has validated, as it is, keeps its reasons and asks for nothing. */
const validated = remembered((document: CashLedgerDocument): CashLedgerDocument => {
  // The reasons survive the validation, so it stays visible why the document had been flagged,
  // while the level turns green and the list of controls is emptied.
  const { reasons } = document.risk;
  const risk: Risk = { level: "verde", message: "Controllo validato dallo Studio.", reasons };
  return { ...document, risk, professionalControls: [] };
});

/** The same documents after the firm's word. */
export const judgedDocuments = companyFigures(
  [...judgedBy, "professionalNotes"],
  (data, companyId): CashLedgerDocument[] =>
    assessedDocuments(data, companyId).map((document) => {
      // A green document with no controls has nothing to validate: the length is 0 or undefined,
      // so the firm's word isn't even looked up. A green one that still lists a control does ask
      // for it.
      const asks = document.risk.level !== "verde" || document.professionalControls?.length;
      return asks && isJudged(data, cashDocumentToJudge(document)) ? validated(document) : document;
    }),
);

/** A bank movement that is spent has its place in the journal. Older forms were checked without a record of it. */
function isChecked({ id = "", type, movementId, risk }: Assessed, data: Sources): boolean {
  // For a bank statement the link to a movement alone decides; a green risk stored with it doesn't
  // count.
  if (type === "estratto_conto") return movementId !== undefined;
  // The risk read here is the one the document came with, not the verdict being formed. A document
  // stored as green therefore skips the payment checks when it is assessed again.
  return isF24Confirmed(data, id) || risk?.level === "verde";
}

function remarkOnLatePayment(document: Assessed, data: Sources): string | undefined {
  // The calculation is found through the document's id and compared with the amount and the day of
  // payment. A form that isn't paid yields undefined, which keeps the row on delay out of the
  // verdict.
  const calculated = calculationOf(data.ravvedimentoCalculations, document.id);
  const payment = { paid: document.amount, paidOn: dayOfPayment(document) };
  return isPaidForm(document) ? remarkOnDelay(calculated, payment) : undefined;
}

/** What tells documents apart that may be one. */
export function likeness(
  companyId: string,
  { date, subjectName = "" }: Pick<CashLedgerPayload, "date" | "subjectName">,
  total: number,
): string {
  // Case and outer spaces of the subject are levelled, so "Bar Blu " and "bar blu" give the same
  // key, and a missing subject counts as an empty one. The total goes in as cents, so that
  // rounding noise in the decimals doesn't separate equal amounts.
  return [companyId, date, subjectName.trim().toLowerCase(), cents(total)].join("\n");
}

/**
 * Grouping the documents by key spares hasTwin a walk through the whole list for each document
 * assessed. The key here uses the stored total, while hasTwin computes its own with
 * cashLedgerAmounts, so the two have to agree for a twin to be found.
 */
const byLikeness = remembered((documents: CashLedgerDocument[]) =>
  groupBy(standing(documents), (document) => likeness(document.companyId, document, document.total)),
);

/** Whether another document of the same day, subject and total is there. Two taxes may come to the same amount. */
function hasTwin(document: Assessed, { cashLedgerDocuments }: Sources, companyId: string): boolean {
  // A saved document finds itself in its own group, hence the comparison of ids; one without an id
  // matches any stored document alike. Two F24 forms of 500 euros on the same day are twins only
  // if their descriptions match as well.
  const { id, type, description = "" } = document;
  const alike = byLikeness(cashLedgerDocuments).get(likeness(companyId, document, cashLedgerAmounts(document).total));
  return (alike ?? []).some((other) => other.id !== id && (type !== "f24" || other.description === description.trim()));
}
