import { startingCompany } from "../../../shared/companies";
import { type Company, collectionKeys, type Snapshot } from "../../../shared/contracts";
import { reading } from "../../storage/draft";
import { createSeedData } from "../../storage/seed";

/**
 * The company that a new installation has invented, as long as nobody has made anything of it: the first real one takes
 * its place.
 */
export function unusedStartingCompany(draft: Snapshot): Company | undefined {
  const data = reading(draft);
  const company = data.companies.find(isInvented);
  return company && !hasUsers(data, company) && !hasOwnRecords(data, company) ? company : undefined;
}

function isInvented(company: Company): boolean {
  const fields = Object.entries(startingCompany()) as [keyof Company, unknown][];
  return fields.every(([field, value]) => company[field] === value);
}

function hasUsers({ users }: Snapshot, { id }: Company): boolean {
  return users.some(({ scope, companyIds }) => scope !== "platform" && companyIds.includes(id));
}

/** Whether the archive holds more of a company than the installation has brought. */
function hasOwnRecords(data: Snapshot, { id: companyId }: Company): boolean {
  const seed = createSeedData();
  return collectionKeys.some((key) => {
    const [records, brought]: Owned[][] = [data[key], seed[key]];
    return records!.some((record) => record.companyId === companyId && !brought!.some(({ id }) => id === record.id));
  });
}

interface Owned {
  id?: string;
  companyId?: string;
}
