import { emptyState, type ViewTab } from "../ui/components";

export function renderDocumentsTab(): ViewTab {
  return {
    content: emptyState({
      title: "Sezione non ancora disponibile",
      text: "Arrivera con un prossimo aggiornamento di Telvara.",
    }),
  };
}
