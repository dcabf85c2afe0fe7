// Which copy of an archive helps against what, and how it is put back: said on the page, and when an archive doesn't open.

export const backupUse =
  "Il backup cifrato (telvara-backup-...json) rimedia a dati guasti o cancellati e a una cartella persa: si apre solo con lo stesso utente su questo computer.";

export const exportUse =
  "L'esportazione (telvara-export-...json) rimedia a un computer perso o cambiato: si apre ovunque e riporta tutto cio che vede chi la crea, tranne le password. Chiunque la trovi puo leggerla.";

export const howToPutBack =
  'Per rimettere una copia chiudi Telvara, copiala nella cartella dei dati al posto di telvara-data.json, con quel nome, e riavvia. Dopo un\'esportazione si entra come la prima volta, con la password scritta nel file primo-accesso.txt; agli altri utenti la dai da "Aziende e account".';
