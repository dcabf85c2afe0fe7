import type { Company } from "../../shared/contracts";
import { dateIso, monthLabel } from "../../shared/dates";
import { isOpenF24 } from "../../shared/studio";
import { recordsOfCompany } from "../records/active-client";
import { appState } from "../records/state";
import { canOpenView } from "../shell/views";
import { type Figure, figures } from "../ui/components";
import { html, type Markup } from "../ui/html";
import { closureOf } from "./closures";
import { openStudioDeadlines, studioDossier, studioPeriod } from "./perimeter";

/** How far a client's month has come, in the order in which its work is done. Each step leads to where it goes on. */
export function renderClientPeriodProgress({ id, ragioneSociale }: Company): Markup {
  const dossier = studioDossier(id);
  const period = studioPeriod();
  const [year, month] = period.split("-").map(Number) as [number, number];
  // The calendar holds the whole year: of a month is what falls due until the end of the next one.
  const lastDay = dateIso(year, month + 2, 0);
  const isDue = ({ dueDate }: { dueDate: string }) => dueDate <= lastDay;
  const deadlines = openStudioDeadlines().filter(isDue);
  // What a deadline asks for is counted with it.
  const payments = recordsOfCompany(appState.studioF24Workflows, id).filter(
    (item) => isOpenF24(item) && isDue(item) && !item.fiscalDeadlineId,
  );
  const isReported = recordsOfCompany(appState.studioClientReports, id).some((report) => report.period === period);
  const isClosed = closureOf(id, period)?.status === "chiusa";
  const steps: [label: string, open: number, opens: Markup | false][] = [
    ["Documenti", dossier.openRequests + dossier.reviews, html`data-studio-tab="documents"`],
    [
      "Contabilita",
      dossier.unpostedInvoices + dossier.cashRisks,
      canOpenView("accounting") && html`data-studio-open-view="accounting" data-company-id="${id}"`,
    ],
    ["IVA e F24", deadlines.length + payments.length, html`data-studio-tab="tax"`],
    ["Chiusura", dossier.openClosures || (isClosed ? 0 : 1), html`data-studio-tab="vat_closing"`],
    ["Report", isReported ? 0 : 1, html`data-studio-tab="reports"`],
  ];
  return figures(`${ragioneSociale} - ${monthLabel(period)}`, [
    {
      label: `Periodo ${monthLabel(period)}`,
      value: `score ${dossier.score}/100`,
      note: "Completa le fasi in ordine prima di consegnare il report.",
      tone: dossier.tone,
    },
    ...steps.map(
      ([label, open, opens], place): Figure => ({
        label: `${place + 1}. ${label}`,
        value: open > 0 ? `${open} da chiudere` : "completato",
        tone: open > 0 ? "amber" : "green",
        opens,
      }),
    ),
  ]);
}
