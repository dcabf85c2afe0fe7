import { applyChange } from "../../main/storage/changes";
import { createSeedData } from "../../main/storage/seed";
import type { Invoice, Scope, Snapshot } from "../../shared/contracts";
import { archive } from "./archive";

export const accountant: Scope = {
  id: "user-anna",
  scope: "company",
  companyIds: ["alfa", "beta"],
  roleIds: ["role-accountant"],
  permissionCodes: ["accounting:manage"],
  enabledModules: ["contabilita"],
};

const company = { accountingRegime: "ordinaria", regimeFiscale: "RF01", partitaIva: "01234567890" } as const;

/** An archive with two companies and a chart of accounts, and whatever a test adds. */
export function books(parts: Parameters<typeof archive>[0] = {}): Snapshot {
  return archive({
    companies: [
      { id: "alfa", ragioneSociale: "Alfa Srl", ...company },
      { id: "beta", ragioneSociale: "Beta Snc", ...company },
    ],
    customers: [{ id: "rossi", companyId: "alfa", kind: "cliente", denominazione: "Rossi Spa" }],
    users: [{ id: "user-anna", fullName: "Anna Bianchi" }],
    accounts: createSeedData().accounts,
    ...parts,
  });
}

/** An active invoice of 1.000,00 euro plus VAT, sent and not yet posted. */
export function invoice(parts: Partial<Invoice> = {}): Invoice {
  const document = { ...posted, ...parts };
  const { id, dueDate, amountDue } = document;
  return { installments: [{ id: `${id}-rata-1`, dueDate, amount: amountDue ?? document.totale }], ...document };
}

const posted: Omit<Invoice, "installments"> = {
  id: "f1",
  companyId: "alfa",
  customerId: "rossi",
  cycle: "attiva",
  number: "1",
  year: 2026,
  issueDate: "2026-03-10",
  dueDate: "2026-04-10",
  type: "TD01",
  paymentMode: "MP05",
  paymentTerms: "TP02",
  bolloVirtuale: false,
  bolloAmount: 0,
  amountDue: 1220,
  state: "inviata_sdi",
  sdiState: "inviata",
  lines: [{ id: "l1", description: "Consulenza", quantity: 1, unitPrice: 1000, vatRate: 22 }],
  imponibile: 1000,
  imposta: 220,
  totale: 1220,
  createdAt: "2026-03-10T09:00:00.000Z",
  updatedAt: "2026-03-10T09:00:00.000Z",
};

/** Runs one change after another, as the store does. */
export function keeping(start: Snapshot) {
  let snapshot = start;
  return {
    get data() {
      return snapshot;
    },
    change<Payload, Result>(
      service: (draft: Snapshot, scope: Scope, payload: Payload) => Result,
      payload: Payload,
      scope = accountant,
    ): Result {
      const { next, result } = applyChange(snapshot, (draft) => service(draft, scope, payload));
      snapshot = next;
      return result;
    },
  };
}
