import { startingCompany } from "../../../shared/companies";
import type { Company } from "../../../shared/contracts";

const example = startingCompany();

/** Whether the company still bears the name that a new installation starts with. */
export function lacksName({ ragioneSociale }: Company): boolean {
  return !ragioneSociale || ragioneSociale === example.ragioneSociale;
}

export function lacksSeat({ indirizzo, cap, comune, provincia }: Company): boolean {
  return !(indirizzo && cap && comune && provincia);
}

/** Without either, no electronic invoice finds the company. */
export function lacksChannel({ codiceSdi, pec }: Company): boolean {
  return !codiceSdi && !pec;
}

/** The names of what is missing. */
export function namesOfMissing(data: Record<string, boolean>): string[] {
  return Object.keys(data).filter((name) => data[name]);
}
