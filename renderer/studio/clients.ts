import { emptyState, type ViewTab } from "../ui/components";

export function renderClientsTab(): ViewTab {
  return {
    content: emptyState({
      title: "Sezione non ancora disponibile",
      text: "Arrivera con un prossimo aggiornamento di Telvara.",
    }),
  };
}
