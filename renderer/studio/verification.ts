/*
 * Puts together the verification package: sums over all dossiers, followed by the matters that
 * need attention. Dossiers and pressing cases are fetched once in renderVerificationPackage and
 * passed to buildVerificationIssues, so the sums and the list rest on the same data. Cases become
 * issues one to one, while a dossier adds up to two of its own. The list is sorted with red first
 * and cut only when it is drawn.
 */
import type { ClientDossier, ProfessionalCase } from "../../shared/contracts";
import { formatDate } from "../../shared/format";
import { ascending, ifAny } from "../../shared/lists";
import { remembered } from "../../shared/remember";
import { counted } from "../../shared/text";
import type { Detail } from "../shell/registry";
import { facts, items, pill, renderInfoField } from "../ui/components";
import { html } from "../ui/html";
import { pressingCases, studioDossiers, total } from "./perimeter";

// Everything that was checked at once, with what came of it.

interface VerificationIssue {
  companyName: string;
  title: string;
  reason: string;
  /**
   * There is no green: whatever becomes an issue needs attention, and only a critical case makes
   * it red.
   */
  tone: "red" | "amber";
  dueDate?: string;
}

/**
 * The lower number comes first. The sort keeps equal items in place, so within amber the cases
 * stand before the matters of the dossiers.
 */
const toneOrder: Record<VerificationIssue["tone"], number> = { red: 0, amber: 1 };

/** What stands in the way at these clients, the gravest first: each matter is a case, or lies with the client himself. */
export const buildVerificationIssues = remembered(
  (dossiers: ClientDossier[], cases: ProfessionalCase[]): VerificationIssue[] =>
    [
      ...cases.map(
        ({ companyName, title, reason, priority, dueDate }): VerificationIssue => ({
          companyName,
          title,
          reason,
          tone: priority === "critical" ? "red" : "amber",
          dueDate,
        }),
      ),
      ...dossiers.flatMap(issuesOfDossier),
    ].sort(ascending(({ tone }) => toneOrder[tone])),
);

/**
 * Gives no issue, one or two for a client, always amber and without a due date, so they land after
 * the red cases. Several unread messages make one issue with their number, and all missing setup
 * steps are joined into one reason.
 */
function issuesOfDossier({ companyName, pecAlerts, missingSetup }: ClientDossier): VerificationIssue[] {
  // Built even when the count is zero, but used only when there are messages.
  const reason = `${counted(pecAlerts, "messaggio PEC richiede", "messaggi PEC richiedono")} controllo documentale.`;
  return [
    ...(pecAlerts > 0 ? [{ companyName, title: "PEC da leggere o collegare", reason, tone: "amber" as const }] : []),
    ...ifAny(missingSetup, () => ({
      companyName,
      title: "Setup contabile incompleto",
      reason: missingSetup.join(", "),
      tone: "amber" as const,
    })),
  ];
}

/**
 * Limits what is drawn, not what is built. As the sort comes first, the cut falls on amber issues
 * before red ones: with 12 red and 25 amber, 18 amber remain.
 */
const shownIssues = 30;

const marks = { red: "critico", amber: "attenzione" };

/**
 * Only the list is shortened; the sums cover all dossiers. The number of cases there may therefore
 * differ from the number of rows below, which also hold matters from the dossiers. The rows are
 * keyed by their place, since company and title may repeat.
 */
export function renderVerificationPackage(): Detail {
  const dossiers = studioDossiers();
  // Binds the dossiers, so that each field below only has to say what it counts. A count may
  // combine values, as the SDI and PEC alerts do.
  const sum = (count: (dossier: ClientDossier) => number) => total(dossiers, count);
  const cases = pressingCases();
  // Same rule as for the tone of an issue: critical is red, the rest amber. Of 7 cases with 2
  // critical ones, the field shows 2 red and 5 yellow.
  const red = cases.filter(({ priority }) => priority === "critical").length;
  const issues = buildVerificationIssues(dossiers, cases);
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
