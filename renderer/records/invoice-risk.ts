import type { Company, Counterparty, Invoice, InvoiceLine, ManagementSeriesPoint, Risk } from "../../shared/contracts";
import { todayUtc } from "../../shared/dates";
import { groupBy } from "../../shared/lists";
import { sumMoney } from "../../shared/money";
import { remembered } from "../../shared/remember";
import { assessRisk, type RiskCheck } from "../../shared/risk";
import { recordById } from "./records";
import { appState } from "./state";

/** How much care an invoice needs, judged from what is loaded. */
export function assessInvoiceRisk(invoice: Invoice): Risk {
  return assessRisk(checksOf(invoice));
}

function checksOf(invoice: Invoice): RiskCheck[] {
  const { cycle, type, state, sdiState, dueDate, imponibile, bolloVirtuale, bolloAmount } = invoice;
  const sale = cycle === "attiva";
  const delivered = sdiState === "consegnata";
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
    [hasTwin(invoice), "rosso", "Possibile fattura duplicata per numero, anno e ciclo."],
    [
      sale && imponibile > 0 && loadedMargin(appState.managementSeries) < 0,
      "giallo",
      "Margine gestionale negativo: controllare costi/ricavi collegati.",
    ],
  ];
}

function companyChecks(company: Partial<Company> = {}): RiskCheck[] {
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

/** A private person has no VAT number. */
function canReceive(customer: Counterparty | undefined): boolean {
  return Boolean(customer?.codiceFiscale && (customer.codiceSdi || customer.pec));
}

function lineChecks(line: InvoiceLine): RiskCheck[] {
  const { description, quantity, unitPrice, vatRate, vatNature = "" } = line;
  const named = `Riga "${description}"`;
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

const documentsByNumber = remembered((invoices: Invoice[]) => groupBy(invoices, ({ number }) => number));

function hasTwin({ id, companyId, cycle, year, number }: Invoice): boolean {
  const alike = documentsByNumber(appState.invoices).get(number) ?? [];
  return alike.some(
    (other) => other.id !== id && other.companyId === companyId && other.cycle === cycle && other.year === year,
  );
}

const loadedMargin = remembered((series: ManagementSeriesPoint[]) => sumMoney(series, ({ margin }) => margin));
