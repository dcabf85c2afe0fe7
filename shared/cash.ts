// What both processes say about cash documents.

export function cashDocumentTypeLabel(type: string): string {
  const labels: Record<string, string> = {
    f24: "F24",
    estratto_conto: "Estratto conto",
    scontrino: "Scontrino",
    ricevuta: "Ricevuta",
    pagamento: "Pagamento",
    incasso: "Incasso",
  };
  return labels[type] ?? "Documento";
}
