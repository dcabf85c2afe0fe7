import type { ClientDossier, FiscalDeadline, ProfessionalCase, StudioReviewDocument } from "../../shared/contracts";
import { dateOrLast, todayUtc } from "../../shared/dates";
import { formatDate, formatEuro } from "../../shared/format";
import { ascending } from "../../shared/lists";
import { remembered } from "../../shared/remember";
import { isOpenDeadline, isPressing, isUrgent } from "../../shared/studio";
import { counted } from "../../shared/text";
import type { Detail } from "../shell/registry";
import { facts, items, pill, renderInfoField } from "../ui/components";
import { html } from "../ui/html";
import { pressingCases, studioDeadlines, studioDossiers, studioReviews, total } from "./perimeter";

// Everything that was checked at once, with what came of it.

interface VerificationIssue {
  companyName: string;
  title: string;
  reason: string;
  tone: "red" | "amber" | "blue";
  dueDate?: string;
}

const toneOrder: Record<VerificationIssue["tone"], number> = { red: 0, amber: 1, blue: 2 };

/** What stands in the way at these clients, the gravest first. */
export const buildVerificationIssues = remembered(
  (
    dossiers: ClientDossier[],
    cases: ProfessionalCase[],
    deadlines: FiscalDeadline[],
    reviews: StudioReviewDocument[],
  ): VerificationIssue[] => {
    const told = new Set(cases.map(({ id }) => id));
    return [
      ...cases.map(
        ({ companyName, title, reason, riskLevel, dueDate }): VerificationIssue => ({
          companyName,
          title,
          reason,
          tone: riskLevel === "rosso" ? "red" : "amber",
          dueDate,
        }),
      ),
      ...reviews.filter(isUrgent).map(issueOfReview),
      ...deadlines
        .filter((deadline) => isOpenDeadline(deadline) && !told.has(`deadline:${deadline.id}`))
        .map(issueOfDeadline),
      ...dossiers.flatMap(issuesOfDossier),
    ].sort(
      ascending(
        ({ tone }) => toneOrder[tone],
        ({ dueDate }) => dateOrLast(dueDate),
        ({ companyName }) => companyName,
      ),
    );
  },
);

function issueOfReview({ companyName, title, reason, priority, date }: StudioReviewDocument): VerificationIssue {
  return { companyName, title, reason, tone: priority === "critical" ? "red" : "amber", dueDate: date };
}

function issueOfDeadline({ companyName, title, detail, amount, status, dueDate }: FiscalDeadline): VerificationIssue {
  const isUrgent = status === "da_versare" || dueDate < todayUtc();
  const reason = amount ? `${detail} - ${formatEuro(amount)}` : detail;
  return { companyName, title, reason, tone: isUrgent ? "red" : "amber", dueDate };
}

function issuesOfDossier(dossier: ClientDossier): VerificationIssue[] {
  const { companyName, sdiAlerts, pecAlerts, missingSetup, unpostedInvoices, tone } = dossier;
  const found: [count: number, issue: Omit<VerificationIssue, "companyName">][] = [
    [
      sdiAlerts,
      {
        title: "SDI da controllare",
        reason: `${counted(sdiAlerts, "fattura attiva non inviata o scartata", "fatture attive non inviate o scartate")}.`,
        tone: "red",
      },
    ],
    [
      pecAlerts,
      {
        title: "PEC da leggere o collegare",
        reason: `${counted(pecAlerts, "messaggio PEC richiede", "messaggi PEC richiedono")} controllo documentale.`,
        tone: "amber",
      },
    ],
    [
      missingSetup.length,
      {
        title: "Setup contabile incompleto",
        reason: missingSetup.join(", "),
        tone: tone === "red" ? "red" : "amber",
      },
    ],
    [
      unpostedInvoices,
      {
        title: "Fatture da registrare",
        reason: `${counted(unpostedInvoices, "fattura pronta", "fatture pronte")} per la prima nota.`,
        tone: "blue",
      },
    ],
  ];
  return found.flatMap(([count, issue]) => (count > 0 ? [{ companyName, ...issue }] : []));
}

const shownIssues = 30;

const marks = { red: "critico", amber: "attenzione", blue: "info" };

export function renderVerificationPackage(): Detail {
  const dossiers = studioDossiers();
  const sum = (count: (dossier: ClientDossier) => number) => total(dossiers, count);
  const cases = pressingCases();
  const red = cases.filter(({ riskLevel }) => riskLevel === "rosso").length;
  const deadlines = studioDeadlines().filter(({ dueDate }) => isPressing({ source: "deadline", dueDate }));
  const issues = buildVerificationIssues(dossiers, cases, deadlines, studioReviews());
  return {
    title: "Pacchetto verifica commercialista",
    body: html`
      ${facts(html`
        ${renderInfoField("Aziende", dossiers.length)}
        ${renderInfoField(
          "Fatture",
          sum(({ invoices }) => invoices),
        )}
        ${renderInfoField(
          "Prima nota",
          sum(({ cashDocuments }) => cashDocuments),
        )}
        ${renderInfoField(
          "Movimenti",
          sum(({ movements }) => movements),
        )}
        ${renderInfoField(
          "Registri IVA",
          sum(({ vatRegisters }) => vatRegisters),
        )}
        ${renderInfoField(
          "Attivita Kanban aperte",
          sum(({ openCards }) => openCards),
        )}
        ${renderInfoField("Clienti critici", dossiers.filter(({ tone }) => tone === "red").length)}
        ${renderInfoField(
          "Documenti review",
          sum(({ reviews }) => reviews),
        )}
        ${renderInfoField(
          "Scadenze aperte",
          sum(({ openDeadlines }) => openDeadlines),
        )}
        ${renderInfoField(
          "Alert SDI/PEC",
          sum(({ sdiAlerts, pecAlerts }) => sdiAlerts + pecAlerts),
        )}
        ${renderInfoField(
          "Setup da completare",
          sum(({ missingSetup }) => missingSetup.length),
        )}
        ${renderInfoField("Casi professionali", `${red} rossi / ${cases.length - red} gialli`)}`)}
      <section class="stack">
        <h3>Priorita da verificare</h3>
        ${items(
          "Priorita da verificare",
          issues.slice(0, shownIssues).map(({ companyName, title, reason, tone, dueDate }, place) => ({
            key: String(place),
            title: [companyName, title, dueDate && formatDate(dueDate)].filter(Boolean).join(" - "),
            note: reason,
            end: pill(tone, marks[tone]),
          })),
          html`<p class="muted">Nessuna priorita aperta.</p>`,
        )}
      </section>
      <p class="muted">
        <strong>Contenuto pacchetto:</strong> Fatture attive/passive, prima nota cassa, F24/scontrini/estratti conto caricati, movimenti contabili, registri IVA, conto economico, casi rossi/gialli, note professionali e attivita Kanban.
      </p>`,
  };
}
