/*
 * Shows either the table of all clients or, once one is chosen, that client's dossier in its
 * place. The rows come ready from the dossiers, while the person responsible and the count of open
 * F24 forms are looked up for each client in data that may arrive later. Those cells must
 * therefore cope with missing values, and fill in when the table is drawn again after the load.
 */
import type { ClientDossier, TeamWorkloadRow } from "../../shared/contracts";
import { dateOrLast } from "../../shared/dates";
import { formatDate } from "../../shared/format";
import { remembered } from "../../shared/remember";
import { counted } from "../../shared/text";
import { visibleCompanies } from "../records/access";
import { recordById } from "../records/records";
import { appState, ifLoaded } from "../records/state";
import { list } from "../shell/lists";
import { type Column, pill, twoLines, type ViewTab } from "../ui/components";
import { html, nothing } from "../ui/html";
import { dossierStatus, openF24Count, renderDossier } from "./dossier";
import { studioClient, studioDossiers } from "./perimeter";

// All clients with how they stand, and everything about the one that is chosen.

export function renderClientsTab(): ViewTab {
  // The chosen client decides alone; the portfolio is not even gathered while a dossier is open.
  const client = studioClient();
  if (client) return renderDossier(client);
  const dossiers = studioDossiers();
  return {
    content: html`
      ${list({
        id: "studio-clients",
        label: "Portafoglio clienti",
        columns,
        rows: dossiers,
        key: ({ companyId }) => companyId,
        opens: ({ companyId }) => html`data-action="open-studio-dossier" data-id="${companyId}"`,
        hasButton: true,
        empty: nothing,
      })}
      <p class="muted">
        <strong>Come leggere lo score</strong> 80-100 regolare, 60-79 attenzione, sotto 60 intervento prioritario. E un indicatore gestionale ricavato dai controlli visibili nel dossier.
      </p>`,
  };
}

/** Whoever has most to do answers for a client. */
const responsibles = remembered((rows: TeamWorkloadRow[]) => {
  const byClient = new Map<string, TeamWorkloadRow>();
  for (const row of rows) {
    for (const id of row.companyIds) {
      const known = byClient.get(id);
      // Only a greater load replaces the known row, so on a tie the earlier one stays. With loads
      // of 40, 55 and 55 for the same client, the second row wins.
      if (!known || row.loadScore > known.loadScore) byClient.set(id, row);
    }
  }
  return byClient;
});

/**
 * Undefined both when the workload is not loaded and when nobody has the client; the column shows
 * "Da assegnare" either way.
 */
function responsible({ companyId }: ClientDossier): TeamWorkloadRow | undefined {
  return ifLoaded(() => responsibles(appState.studioTeamWorkload).get(companyId));
}

const columns: Column<ClientDossier>[] = [
  {
    title: "Cliente",
    cell: ({ companyId, companyName }) =>
      twoLines(companyName, recordById(visibleCompanies(), companyId)?.partitaIva || "P.IVA non disponibile"),
    // Uses the name alone, so the VAT number on the second line has no part in the order.
    order: ({ companyName }) => companyName,
    wide: true,
  },
  {
    title: "Stato",
    kind: "fit",
    cell: (dossier) => twoLines(pill(dossier.tone, dossierStatus(dossier)), `${dossier.score}/100`),
    // Ordered by the score, not by the label: 59 and 60 stand side by side although they fall in
    // different bands.
    order: ({ score }) => score,
  },
  {
    title: "Prossima scadenza",
    cell: ({ nextDeadline }) =>
      nextDeadline ? twoLines(formatDate(nextDeadline.dueDate), nextDeadline.title) : "Nessuna",
    order: ({ nextDeadline }) => dateOrLast(nextDeadline?.dueDate),
  },
  {
    title: "Attivita",
    kind: "amount",
    // The urgent ones are a second line only; sorting goes by all open tasks.
    cell: ({ openTasks, highPriorityTasks }) => twoLines(openTasks, counted(highPriorityTasks, "urgente", "urgenti")),
    order: ({ openTasks }) => openTasks,
  },
  {
    title: "Documenti",
    kind: "amount",
    cell: ({ reviews, openRequests }) => twoLines(reviews, counted(openRequests, "richiesta", "richieste")),
    order: ({ reviews }) => reviews,
  },
  {
    title: "F24",
    kind: "amount",
    cell: ({ companyId }) => ifLoaded(() => openF24Count(companyId)),
    // Not yet loaded counts as zero here, so the column can be sorted before the forms arrive,
    // while its cell stays without a number.
    order: ({ companyId }) => ifLoaded(() => openF24Count(companyId)) ?? 0,
  },
  {
    title: "Responsabile",
    spare: true,
    cell: (dossier) => {
      // The empty object lets both names be taken out even when nobody was found.
      const { userName, roleLabel } = responsible(dossier) ?? {};
      return userName ? twoLines(userName, roleLabel) : "Da assegnare";
    },
    order: (dossier) => responsible(dossier)?.userName ?? "",
  },
  {
    title: "Azione",
    kind: "fit",
    cell: ({ companyId }) =>
      html`<button type="button" class="button small" data-action="open-studio-dossier" data-id="${companyId}">Apri dossier</button>`,
  },
];
