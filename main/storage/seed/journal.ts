/*
 * Holds the starting data for bookkeeping as compact rows and turns them into full records:
 * accounting causes, cost centres and deductibility rules. The functions build new objects at each
 * call, so a caller can change its records without altering the rows or what another caller got.
 * The position of a value in its row decides which field it fills.
 */
import { accounts } from "../../../shared/accounts";
import type { AccountingCause, CostCenter, DeductibilityRule } from "../../../shared/contracts";
import { carRule } from "../../../shared/deductibility";

/**
 * The two accounts are given together or both left out: the credit account is copied only when a
 * debit account is there.
 */
type CauseRow = [name: string, code: string, label: string, debitAccountCode?: string, creditAccountCode?: string];

const causes: CauseRow[] = [
  ["sale-invoice", "FATTURA_VENDITA", "Fattura vendita", "120.001", "700.001"],
  ["purchase-invoice", "FATTURA_ACQUISTO", "Fattura acquisto", "610.001", "220.001"],
  ["customer-receipt", "INCASSO_CLIENTE", "Incasso cliente", "100.001", "120.001"],
  ["supplier-payment", "PAGAMENTO_FORNITORE", "Pagamento fornitore", "220.001", "100.001"],
  ["f24", "PAGAMENTO_F24", "Pagamento F24", "260.003", "100.001"],
  ["withholding", "RITENUTA_ACCONTO", "Ritenuta d'acconto", "260.010", "100.001"],
  ["transfer", "GIROCONTO", "Giroconto", "100.002", "100.001"],
  ["credit-sale", "NOTA_CREDITO_EMESSA", "Nota credito emessa", "700.001", "120.001"],
  ["credit-purchase", "NOTA_CREDITO_RICEVUTA", "Nota credito ricevuta", "220.001", "610.001"],
  ["vat", "REGISTRAZIONE_IVA", "Registrazione IVA", "260.001", "260.003"],
  ["depreciation", "AMMORTAMENTO", "Ammortamento", "660.001", "250.900"],
  ["asset", "CESPITE", "Cespite", "150.200", "220.001"],
  ["payroll", "STIPENDI_CONTRIBUTI", "Stipendi e contributi", "650.001", "280.001"],
  ["bank", "BANCA", "Banca", "100.001", "610.001"],
  ["cash", "CASSA", "Cassa", "100.002", "610.001"],
  ["adjustment", "RETTIFICA", "Rettifica"],
  ["accrual", "RATEO", "Rateo"],
  ["prepayment", "RISCONTO", "Risconto"],
  ["other", "ALTRO", "Altro"],
];

export function accountingCauses(): AccountingCause[] {
  // A row without accounts, such as RETTIFICA, yields a record without the two account fields, not
  // one that holds them as undefined.
  return causes.map(([name, code, label, debitAccountCode, creditAccountCode]) => ({
    id: `cause-${name}`,
    code,
    label,
    ...(debitAccountCode && { debitAccountCode, creditAccountCode }),
    active: true,
    system: true,
  }));
}

type CenterRow = [name: string, code: string, label: string, kind: CostCenter["kind"]];

const centers: CenterRow[] = [
  ["general", "GEN", "Generale", "generale"],
  ["admin", "AMM", "Amministrazione", "costo"],
  ["sales", "COMM", "Commerciale", "ricavo"],
  ["production", "PROD", "Produzione", "costo"],
  ["marketing", "MKT", "Marketing", "costo"],
  ["warehouse", "MAG", "Magazzino", "costo"],
];

/** The centres that every company has. */
export function defaultCostCenters(companyId: string): CostCenter[] {
  // The id is made from the code in small letters: for a company "c1" the row GEN gives
  // "center-c1-gen".
  return centers.map((row) => costCenter(`center-${companyId}-${row[1].toLowerCase()}`, companyId, row));
}

export function startingCostCenters(): CostCenter[] {
  // Here the id takes the row's name instead, as in "center-initial-general". The same centre from
  // defaultCostCenters has another id, so the two lists cannot be matched by id.
  return centers.map((row) => costCenter(`center-initial-${row[0]}`, "company-initial", row));
}

function costCenter(id: string, companyId: string, [, code, name, kind]: CenterRow): CostCenter {
  // The row's first value is skipped, as it serves only for ids; the third becomes the record's
  // name.
  return { id, companyId, code, name, kind, active: true };
}

/**
 * The cost percentage stands before the VAT percentage: the row for Telefonia means 80 for cost
 * and 50 for VAT. Swapping them would still compile, since both are numbers.
 */
type RuleRow = [id: string, category: string, sector: string, cost: number, vat: number, note: string];

const deductibilityRules: RuleRow[] = [
  [
    "rule-carburante-promiscuo",
    "Carburante",
    "generale",
    20,
    40,
    "Veicolo a uso promiscuo: percentuali da validare in base al soggetto e all'impiego.",
  ],
  [
    "rule-trasporti-carburante",
    "Carburante",
    "trasporti",
    100,
    100,
    "Impiego esclusivamente strumentale da documentare e validare.",
  ],
  [
    "rule-telefonia",
    "Telefonia",
    "generale",
    80,
    50,
    "Regola aziendale configurabile; verificare inerenza e uso effettivo.",
  ],
  [
    "rule-ordinario",
    "Servizi",
    "generale",
    100,
    100,
    "Applicare solo a costi documentati, inerenti e fiscalmente ammessi.",
  ],
];

/** The rules that every company starts with. */
export function defaultDeductibilityRules(): DeductibilityRule[] {
  // Account and cause are the same for all the rows, so they are set here and not repeated in the
  // table.
  const rules = deductibilityRules.map(([id, category, sector, cost, vat, note]) => ({
    id,
    category,
    sector,
    costDeductibilityPercent: cost,
    vatRecoverabilityPercent: vat,
    suggestedAccountCode: accounts.generalCosts,
    suggestedCause: "DOCUMENTO_SPESA",
    note,
    active: true,
  }));
  // The car rule is shared with other code, so a copy is added: changing a field of the returned
  // rule leaves the shared one as it is.
  return [...rules, { ...carRule }];
}
