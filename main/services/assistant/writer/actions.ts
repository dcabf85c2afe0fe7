/*
 * Offers a link for each kind of row the query asks for, where that kind has a place. When all
 * rows found belong to one document, the links open that invoice instead of a general list.
 */
import type { AiAction } from "../../../../shared/contracts";
import type { AiContext } from "../context";
import type { Found } from "../executor/found";
import { asksForRest } from "../executor/worth";
import { type Place, places } from "../knowledge/places";
import type { Row } from "../query";

// Where an answer leads.

const placeOfRows: Partial<Record<Row["rows"], Place>> = {
  sales: places.fatture,
  purchases: places.fatture,
  taxes: places.iva,
  collections: places.cassa,
  payments: places.cassa,
  result: places.gestione,
  money: places.cassa,
  requests: places.lavoro,
  work: places.lavoro,
  parties: places.anagrafiche,
  journal: places["prima-nota"],
};

export function actionsOf({ query, rows }: Found, { companyId }: AiContext): AiAction[] {
  const documents = [...new Set(rows.map(({ documentId }) => documentId))];
  // A row without a document counts as a value of its own here, so one invoice beside such rows
  // gives no single invoice.
  const invoiceId = documents.length === 1 ? documents[0] : undefined;
  // The invoice may belong to another company than the one in the context.
  const owner = invoiceId ? rows[0]!.companyId : companyId;
  return query.rows.flatMap((kind) => {
    const isOfOpen = asksForRest(query) && (kind === "sales" || kind === "purchases") && !invoiceId;
    // Forms are recognised by the kind the query is limited to, not by the rows found.
    const isOfForms = kind === "taxes" && query.only?.kind?.includes("f24");
    const place = isOfOpen ? places.banca : isOfForms ? places.f24 : placeOfRows[kind];
    return place
      ? [
          {
            ...place,
            companyId: owner,
            tone: "primary" as const,
            ...(invoiceId && { invoiceId, label: "Apri la fattura" }),
          },
        ]
      : [];
  });
}
