import type { Company, Counterparty } from "../../shared/contracts";
import { remembered } from "../../shared/remember";
import { appState, ifLoaded } from "./state";

type Words = (string | number | undefined)[];

const noNames: Counterparty[] = [];

/** What the search field holds, as texts in lower case are searched for it. */
export function searchedText(): string {
  return appState.globalSearch.trim().toLowerCase();
}

/**
 * Looks for a query, trimmed and in lower case, in the words of records; gives the first that hold it. The text of a
 * record is made once, and again only when customers have other names.
 */
export function searcher<Item extends object>(
  words: (item: Item) => Words,
): (items: readonly Item[], query: string, most?: number) => Item[] {
  const textsWith = remembered((_names: Counterparty[]) => new WeakMap<Item, string>());
  return (items, query, most = Number.POSITIVE_INFINITY) => {
    const texts = textsWith(ifLoaded(() => appState.customers) ?? noNames);
    const found: Item[] = [];
    for (const item of items) {
      let text = texts.get(item);
      if (text === undefined) {
        text = words(item).filter(Boolean).join(" ").toLowerCase();
        texts.set(item, text);
      }
      if (text.includes(query) && found.push(item) >= most) break;
    }
    return found;
  };
}

export const searchCompanies = searcher<Company>(({ ragioneSociale, partitaIva, codiceFiscale, pec }) => [
  ragioneSociale,
  partitaIva,
  codiceFiscale,
  pec,
]);
