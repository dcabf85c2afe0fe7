/*
 * Rates an invoice as verde, giallo or rosso and gives the reasons, judging only from the records
 * in appState. checksOf puts the conditions on company, document and lines into one flat list of
 * tuples; assessInvoiceRisk keeps those that hold and takes the gravest level among them. A new
 * rule is one more tuple, with no change to the rating itself. Two checks look beyond the invoice,
 * at all loaded invoices for duplicates and at the whole management series for the margin.
 */
import type {
  Company,
  Counterparty,
  Invoice,
  InvoiceLine,
  ManagementSeriesPoint,
  RiskLevel,
} from "../../shared/contracts";
import { todayUtc } from "../../shared/dates";
import { groupBy } from "../../shared/lists";
import { sumMoney } from "../../shared/money";
import { remembered } from "../../shared/remember";
import { recordById } from "../records/records";
import { appState } from "../records/state";

interface InvoiceRisk {
  level: RiskLevel;
  /** What the level advises. */
  message: string;
  /**
   * Has at least one entry: a verde invoice gets a sentence that says nothing was found.
   */
  reasons: string[];
}

/** A reason to look twice, raised where its condition holds. */
type Check = [holds: boolean, level: "giallo" | "rosso", reason: string];

/**
 * The Record type makes the compiler demand a text for each RiskLevel.
 */
const advice: Record<RiskLevel, string> = {
  rosso: "Verifica professionale consigliata prima della validazione finale.",
  giallo: "Attenzione: alcuni dati richiedono controllo prima della conferma.",
  verde: "Operazione ordinaria. Puoi procedere con la registrazione operativa.",
};

/** How much care an invoice needs, judged from what is loaded. */
export function assessInvoiceRisk(invoice: Invoice): InvoiceRisk {
  const raised = checksOf(invoice).filter(([holds]) => holds);
  // One rosso outweighs any number of giallo: two giallo and one rosso give rosso, two giallo
  // alone give giallo, an empty list gives verde.
  const level = raised.some(([, one]) => one === "rosso") ? "rosso" : raised.length > 0 ? "giallo" : "verde";
  const reasons = raised.map(([, , reason]) => reason);
  // Added after the level is settled, and to reasons rather than to raised, so this sentence
  // doesn't raise the level.
  if (reasons.length === 0) reasons.push("Operazione ordinaria, dati coerenti, nessuna anomalia evidente.");
  return { level, message: advice[level], reasons };
}

function checksOf(invoice: Invoice): Check[] {
  const { cycle, type, state, sdiState, dueDate, imponibile, bolloVirtuale, bolloAmount } = invoice;
  const sale = cycle === "attiva";
  const delivered = sdiState === "consegnata";
  // The conditions are all evaluated while the array is built, whether or not an earlier one
  // holds, and the order here is the order in which the user reads the reasons. A credit note, for
  // example, is rosso whatever its other data say.
  return [
    ...companyChecks(recordById(appState.companies, invoice.companyId)),
    [
      sale && !canReceive(recordById(appState.customers, invoice.customerId)),
      "giallo",
      "Anagrafica cliente incompleta per invio e recapito FatturaPA.",
    ],
    [!sale && !invoice.supplierName, "giallo", "Fornitore non identificato o senza categoria collegata."],
    [
      sale && sdiState === "non_inviata" && state !== "bozza",
      "giallo",
      "Fattura attiva non ancora inviata allo SDI: completa l'invio prima della registrazione contabile definitiva.",
    ],
    ...invoice.lines.flatMap(lineChecks),
    [type === "TD04", "rosso", "Nota di credito: verificare collegamento alla fattura originaria."],
    [
      ["TD16", "TD17", "TD18", "TD19"].includes(type),
      "rosso",
      "Documento reverse charge/estero: verifica professionale consigliata.",
    ],
    [type === "TD20", "rosso", "Autofattura da regolarizzazione: caso potenzialmente complesso."],
    [bolloVirtuale && !(bolloAmount > 0), "giallo", "Bollo virtuale indicato senza importo bollo."],
    [
      sale && delivered && !invoice.accountingMovementId,
      "giallo",
      "Fattura consegnata ma non ancora registrata in contabilita.",
    ],
    [dueDate < todayUtc() && !delivered, "giallo", "Scadenza passata senza consegna/chiusura evidente."],
    [
      (documentsByNumber(appState.invoices).get(documentKey(invoice)) ?? []).some(({ id }) => id !== invoice.id),
      "rosso",
      "Possibile fattura duplicata per numero, anno e ciclo.",
    ],
    [
      sale && imponibile > 0 && loadedMargin(appState.managementSeries) < 0,
      "giallo",
      "Margine gestionale negativo: controllare costi/ricavi collegati.",
    ],
  ];
}

/**
 * A company that isn't loaded falls back to an empty object, and then all three checks hold.
 */
function companyChecks(company: Partial<Company> = {}): Check[] {
  const { partitaIva, regimeFiscale, accountingRegime, defaultVatAccount, codiceSdi, pec, iban, bankName } = company;
  return [
    [
      !(partitaIva && regimeFiscale && accountingRegime && defaultVatAccount),
      "giallo",
      "Dati aziendali fiscali o contabili incompleti.",
    ],
    [!codiceSdi && !pec, "giallo", "Canale SDI/PEC aziendale non configurato."],
    [!iban || !bankName, "giallo", "Dati banca aziendale incompleti per incassi/pagamenti."],
  ];
}

function canReceive(customer: Counterparty | undefined): boolean {
  // Both tax identifiers are required, but of codiceSdi and pec one is enough. An undefined
  // customer gives false, which raises the check.
  return Boolean(customer?.partitaIva && customer.codiceFiscale && (customer.codiceSdi || customer.pec));
}

function lineChecks(line: InvoiceLine): Check[] {
  // The default lets a missing nature be tested like an empty one in the checks below.
  const { description, quantity, unitPrice, vatRate, vatNature = "" } = line;
  const named = `Riga "${description}"`;
  // A line can raise several checks: rate 22 with nature "N6.3" gives giallo for a nature on a
  // positive rate and rosso for reverse charge. !(quantity > 0) catches zero, negative numbers and
  // NaN, while a unit price of zero passes. The pattern takes N6.1 to N6.9 but not a bare N6.
  return [
    [!description.trim(), "giallo", "Riga fattura senza descrizione articolo/servizio."],
    [!(quantity > 0) || unitPrice < 0, "rosso", `${named} con quantita o prezzo non coerente.`],
    [vatRate === 0 && !vatNature, "giallo", `${named} con IVA 0 senza natura IVA.`],
    [vatRate > 0 && vatNature !== "", "giallo", `${named} con natura IVA su aliquota positiva.`],
    [![0, 4, 5, 10, 22].includes(vatRate), "giallo", `Aliquota IVA ${vatRate}% da verificare.`],
    [!line.accountCode || !line.costCenterCode, "giallo", `${named} senza conto o centro costo/ricavo.`],
    [/^N6\.[1-9]$/.test(vatNature), "rosso", `${named} con natura reverse charge: verificare integrazione IVA.`],
  ];
}

function documentKey({ companyId, cycle, year, number }: Invoice): string {
  // JSON keeps the parts apart, so a number that itself contains a comma or a dash can't make two
  // different documents share a key.
  return JSON.stringify([companyId, cycle, year, number]);
}

/**
 * A loaded invoice sits in its own group, so the duplicate check compares ids and looks for
 * another one under the same key.
 */
const documentsByNumber = remembered((invoices: Invoice[]) => groupBy(invoices, documentKey));

/**
 * Adds up the whole loaded series, not the share of one invoice: margins of 500 and -700 give
 * -200, and the check then holds for each sale with a positive imponibile.
 */
const loadedMargin = remembered((series: ManagementSeriesPoint[]) => sumMoney(series, ({ margin }) => margin));
