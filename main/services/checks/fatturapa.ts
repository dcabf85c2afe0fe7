/*
 * Tests the company's own master data once, then every invoice that has not been replaced, and
 * returns one flat list of findings. The company's gaps come first, followed by those of the
 * invoices in their given order. Nothing is stored or changed here. The findings carry no id or
 * domain yet: the report adds both when it runs this check.
 */
import { lacks } from "../../../shared/company-rules";
import type { Company, Invoice } from "../../../shared/contracts";
import { isValidIsoDate } from "../../../shared/dates";
import { documentName, isAdjustmentNote, isOwnDocument, isReplaced } from "../../../shared/invoices";
import { recordsById } from "../../storage/remember";
import type { Check, Finding } from "./check";

/** Whether the company and its documents are fit for the exchange system. */
export const checkFatturaPa: Check = ({ invoices }, company) => {
  // Built from all invoices, before the replaced ones are dropped below: a note whose original has
  // since been replaced must still find it and not be reported as pointing to nothing.
  const known = recordsById(invoices);
  const standing = invoices.filter((invoice) => !isReplaced(invoice));
  return [...checkCompany(company), ...standing.flatMap((invoice) => checkInvoice(invoice, known))];
};

/**
 * The two gaps are tested separately, so a company can get both findings at once. Both point to
 * the company, so they are told once however many invoices suffer from them.
 */
function checkCompany(company: Company): Finding[] {
  const entity = { entityType: "company", entityId: company.id } as const;
  const findings: Finding[] = [];
  if (lacks(company, ["validVatNumber"])) {
    findings.push({
      severity: "critical",
      title: "Partita IVA azienda non valida",
      detail: "La partita IVA del cedente deve essere formalmente valida per il formato FatturaPA.",
      impact: "Gli XML possono essere scartati o non generabili.",
      action: "Completa l'anagrafica azienda.",
      ...entity,
    });
  }
  if (lacks(company, ["channel"])) {
    findings.push({
      severity: "warning",
      title: "Canale ricezione mancante",
      detail: "Mancano codice SDI e PEC aziendali.",
      impact: "La ricezione/gestione documenti puo essere incompleta.",
      action: "Inserisci codice SDI o PEC.",
      ...entity,
    });
  }
  return findings;
}

/**
 * A note that names its original only by number passes both link tests. One that has an unknown id
 * and no number fails both and gives two critical findings. The map accepts undefined as a key to
 * look up, so a missing id needs no guard of its own.
 */
function checkInvoice(invoice: Invoice, known: ReadonlyMap<string | undefined, Invoice>): Finding[] {
  const { type, state, sdiState, issueDate, dueDate, lines, xmlHash } = invoice;
  const { relatedInvoiceId, relatedInvoiceNumber } = invoice;
  const number = documentName(invoice);
  const name = `${type === "TD04" ? "nota di credito" : type === "TD05" ? "nota di debito" : "fattura"} ${number}`;
  // Each row pairs a condition with a function that builds its finding, so texts are only put
  // together for rows that hold. The rows do not exclude each other: a draft without lines and
  // with an invalid due date gives two findings. Drafts are spared the last two rows, as they need
  // not have been sent or hashed yet.
  const checks: [found: boolean, finding: () => Omit<Finding, "entityType" | "entityId">][] = [
    [
      isAdjustmentNote(invoice) && !relatedInvoiceNumber && !known.has(relatedInvoiceId),
      () => ({
        severity: "critical",
        title: "Nota senza fattura collegata",
        detail: `La ${name} non riporta la fattura originaria.`,
        impact: "Nota di credito/debito senza riferimento indebolisce tracciato XML, audit e giustificazione fiscale.",
        action: "Collega la fattura originaria o annulla e ricrea la nota dal dettaglio della fattura rettificata.",
      }),
    ],
    [
      Boolean(relatedInvoiceId) && !known.has(relatedInvoiceId),
      () => ({
        severity: "critical",
        title: "Fattura collegata non trovata",
        detail: `La ${name} punta a un documento originario non presente nel fascicolo cliente.`,
        impact: "Il collegamento documentale non e verificabile.",
        action: "Importa o ripristina la fattura originaria oppure correggi il riferimento della nota.",
      }),
    ],
    [
      !isValidIsoDate(issueDate) || !isValidIsoDate(dueDate),
      () => ({
        severity: "critical",
        title: "Date documento non valide",
        detail: `Fattura ${number} con data emissione/scadenza non valida.`,
        impact: "XML e scadenziario possono essere errati.",
        action: "Correggi le date della fattura.",
      }),
    ],
    [
      lines.length === 0,
      () => ({
        severity: "critical",
        title: "Fattura senza righe",
        detail: `La fattura ${number} non ha righe beni/servizi.`,
        impact: "XML non generabile correttamente.",
        action: "Inserisci almeno una riga documento.",
      }),
    ],
    [
      state !== "bozza" && isOwnDocument(invoice) && sdiState === "non_inviata",
      () => ({
        severity: "warning",
        title: "Fattura emessa non inviata allo SDI",
        detail: `Fattura ${number} emessa ma non ancora inviata/consegnata.`,
        impact: "Il ciclo fiscale non e chiuso.",
        action: "Invia allo SDI o collega ricevuta/export tracciato.",
      }),
    ],
    [
      state !== "bozza" && !xmlHash,
      () => ({
        severity: "warning",
        title: "Hash XML assente",
        detail: `Fattura ${number} senza hash XML salvato.`,
        impact: "Manca una prova tecnica locale del documento generato.",
        action: "Genera o valida XML e conserva hash.",
      }),
    ],
  ];
  // A row that does not hold becomes an empty array, which flatMap drops, so findings keep the
  // order of the table. The entity is the invoice for all rows and is therefore added here.
  return checks.flatMap(([found, finding]) =>
    found ? [{ ...finding(), entityType: "invoice" as const, entityId: invoice.id }] : [],
  );
}
