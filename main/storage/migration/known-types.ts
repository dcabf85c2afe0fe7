import { companyDefaults } from "../../../shared/companies";
import { type CollectionKey, collectionKeys, type Risk, type SnapshotCollections } from "../../../shared/contracts";
import { emptyRecords } from "./empty-records";

export const unknownRisk: Risk = { level: "giallo", message: "Documento da controllare.", reasons: [] };

/** What a field holds that a record may lack, or whose value is chosen from a list. */
const examples: { [Key in CollectionKey]?: Partial<SnapshotCollections[Key][number]> } = {
  companies: companyDefaults,
  cashLedgerDocuments: { risk: unknownRisk },
  costRevenueItems: { costCenterCode: "" },
  manualFiscalDeadlines: { type: "manuale", status: "da_verificare", actionView: "studio", requestedRole: "nessuno" },
};

/** For each kind of record a value of the type that a field has. A list shows none that holds another. */
export const knownTypes = Object.fromEntries(
  collectionKeys.map((key) => [key, { ...emptyRecords[key], ...examples[key] }]),
) as { [key: string]: object } as Record<CollectionKey, object>;
