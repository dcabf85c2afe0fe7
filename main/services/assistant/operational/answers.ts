import type { AiAction, AiOperationalRole, AreaModule, OperationalIntent } from "../../../../shared/contracts";
import type { AiContext } from "../context";
import { findGuide } from "../knowledge/guides";
import { hasModule } from "../roles";
import { deadlinesAnswer, journalAnswer, vatAnswer } from "./books";
import { balanceAnswer, marginsAnswer } from "./company";
import { coreAnswer, securityAnswer } from "./installation";
import { classifyOperationalIntent, normalize } from "./intents";
import { invoicesToPostAnswer, sdiStatusAnswer, unsentInvoicesAnswer } from "./invoices";
import { oneInvoiceAnswer } from "./one-invoice";
import { type OperationalAnswerParts, unavailableModule } from "./parts";
import { bankAnswer, f24ReceiptAnswer, f24ToPayAnswer, ravvedimentoAnswer } from "./payments";
import { settlementGuidanceAnswer } from "./settlements";
import { closureAnswer, normativeRadarAnswer, studioQueueAnswer, studioReportAnswer, worksInStudio } from "./studio";
import { kanbanAnswer, missingDocumentsAnswer, requestsAnswer, todayAnswer } from "./work";

interface OperationalAnswer {
  intent: OperationalIntent;
  content: string;
  /** Where it leads first. */
  actions?: AiAction[];
}

type Builder = (context: AiContext, intent: OperationalIntent, question: string) => OperationalAnswerParts;

/** Who answers which question. */
const builders: Record<OperationalIntent, Builder> = {
  dove_registro_incasso: settlementGuidanceAnswer,
  registra_incasso_fattura: settlementGuidanceAnswer,
  registra_pagamento_fornitore: settlementGuidanceAnswer,
  partite_aperte: settlementGuidanceAnswer,
  fattura_non_visibile_incassi: settlementGuidanceAnswer,
  pagamento_parziale: settlementGuidanceAnswer,
  incasso_parziale: settlementGuidanceAnswer,
  prima_nota_incasso: settlementGuidanceAnswer,
  cosa_devo_fare_oggi: todayAnswer,
  fattura_non_inviata: onlyWith("SDI", uses("sdi"), unsentInvoicesAnswer),
  stato_sdi: onlyWith("SDI", uses("sdi"), sdiStatusAnswer),
  fattura_da_registrare: onlyWith("prima nota", uses("contabilita"), invoicesToPostAnswer),
  documento_mancante: missingDocumentsAnswer,
  f24_da_pagare: onlyWith("F24", uses("cash"), f24ToPayAnswer),
  f24_senza_quietanza: onlyWith("F24", uses("cash"), f24ReceiptAnswer),
  movimento_banca_riconciliazione: onlyWith("banca e riconciliazione", uses("cash"), bankAnswer),
  movimento_banca_non_riconciliato: onlyWith("banca e riconciliazione", uses("cash"), bankAnswer),
  prima_nota_non_quadrata: onlyWith("prima nota", uses("contabilita"), journalAnswer),
  iva_da_controllare: onlyWith("IVA e scadenze", uses("iva"), vatAnswer),
  scadenza_fiscale: onlyWith("scadenze fiscali", uses("studio", "iva", "cash"), deadlinesAnswer),
  ravvedimento_operoso: ravvedimentoAnswer,
  bilancio_gestionale: onlyWith("bilancio gestionale", uses("bilancio"), balanceAnswer),
  margini_costi_ricavi: onlyWith("margini, costi e ricavi", uses("fatture", "controllo", "bilancio"), marginsAnswer),
  attivita_kanban: kanbanAnswer,
  richiesta_cliente: requestsAnswer,
  sicurezza_backup: securityAnswer,
  core_sync: onlyWith("Telvara Core", ({ operationalRole }) => operationalRole === "super_admin", coreAnswer),
  coda_commercialista: onlyWith("coda Studio", worksInStudio, studioQueueAnswer),
  report_studio: onlyWith("report Studio", worksInStudio, studioReportAnswer),
  chiusura_contabile: closureAnswer,
  radar_normativo: normativeRadarAnswer,
};

type Test = (context: AiContext) => boolean;

/** Whether the user may use one of these areas. */
function uses(...areas: AreaModule[]): Test {
  return (context) => areas.some((area) => hasModule(context, area));
}

/** Answers whom the test lets in; the others read that this part of the application is closed to them. */
function onlyWith(title: string, isOpen: Test, answer: Builder): Builder {
  return (context, ...asked) => (isOpen(context) ? answer(context, ...asked) : unavailableModule(title, context));
}

/** The answer to an everyday question, from the data alone; nothing for any other question. */
export function createOperationalAiAnswer(question: string, context: AiContext): OperationalAnswer | undefined {
  const role = context.operationalRole;
  const aboutOne = findGuide(question) ? undefined : oneInvoiceAnswer(question, context);
  if (aboutOne) return { ...aboutOne, content: formatAnswer(role, aboutOne.parts) };
  // A question that goes on from an earlier one is about the same.
  const intent = classifyOperationalIntent(question) ?? classifyOperationalIntent(question.split("\n")[0]!);
  if (!intent || (intent === "scadenza_fiscale" && asksForRule(question))) return undefined;
  return { intent, content: formatAnswer(role, builders[intent](context, intent, question)) };
}

/** Whether a question on deadlines asks what the law says, not what is due. */
function asksForRule(question: string): boolean {
  return /\b(minimale|aliquota contributiva|circolare|normativa)\b/.test(normalize(question));
}

const openings: Record<AiOperationalRole, string> = {
  cliente: "ti indico in modo semplice cosa risulta e cosa fare.",
  admin_azienda: "ti restituisco il quadro operativo della tua azienda.",
  contabile: "fornisco una lettura tecnica di registrazioni, quadrature e documenti.",
  commercialista: "ordino il lavoro dello Studio per priorita, scadenza e rischio.",
  super_admin: "fornisco lo stato infrastrutturale autorizzato al Super Admin.",
};

function formatAnswer(role: AiOperationalRole, parts: OperationalAnswerParts): string {
  return [
    `Sulla base dei dati disponibili nella sessione corrente, ${openings[role]}`,
    `Situazione: ${parts.situation}`,
    `Cosa manca: ${parts.missing}`,
    `La prossima azione consigliata e: ${parts.action}`,
    `Verifica professionale: ${parts.professional}`,
  ].join("\n");
}

const labels = ["situazione:", "cosa manca:", "la prossima azione consigliata e:", "verifica professionale:"];

/** A checked wording of an operational answer, when it keeps to the labels; else the answer itself. */
export function enforceAiAnswerGuardrails(candidate: string, answer: string): string {
  const text = normalize(candidate);
  return labels.every((label) => text.includes(label)) ? candidate.trim() : answer;
}
