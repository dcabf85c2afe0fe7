/** Pages of public bodies. Each is known to be in use: an address that is only guessed leads nowhere. */
export const officialPages = {
  deadlineCalendar: "https://www1.agenziaentrate.gov.it/servizi/scadenzario/main.php",
  deadlinesOfJune:
    "https://www1.agenziaentrate.gov.it/servizi/scadenzario/main.php?entroil=01-06-2026&mesesel=06-2026&op=2",
  taxPenalties: "https://www.normattiva.it/uri-res/N2Ls?urn:nir:stato:decreto.legislativo:1997-12-18;471",
  electronicInvoices: "https://www.fatturapa.gov.it/it/norme-e-regole/documentazione-fattura-elettronica/",
} as const;
