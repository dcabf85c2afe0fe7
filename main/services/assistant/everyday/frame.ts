import { aiRoleNames } from "../../../../shared/authorization";
import type { AiOperationalRole, Invoice } from "../../../../shared/contracts";
import { documentName } from "../../../../shared/invoices";
import { ifAny } from "../../../../shared/lists";
import type { AiContext } from "../context";
import { openBankItems, openRequests } from "../open-work";
import type { Row } from "../query";

// What the operational answers have in common.

/** The four texts of an operational answer, each under its own label. */
export interface OperationalAnswerParts {
  situation: string;
  missing: string;
  action: string;
  /** What a professional has to do with it, or whether he must look at it. */
  professional?: string | boolean;
  /** What the texts count. */
  counted?: Row[];
}

const openings: Record<AiOperationalRole, string> = {
  cliente: "ti indico in modo semplice cosa risulta e cosa fare.",
  admin_azienda: "ti restituisco il quadro operativo della tua azienda.",
  contabile: "fornisco una lettura tecnica di registrazioni, quadrature e documenti.",
  commercialista: "ordino il lavoro dello Studio per priorita, scadenza e rischio.",
  super_admin: "fornisco lo stato infrastrutturale autorizzato al Super Admin.",
};

export function formatAnswer(parts: OperationalAnswerParts, context: AiContext): string {
  const opening = `Sulla base dei dati disponibili nella sessione corrente, ${openings[context.operationalRole]}`;
  return [opening, ...linesOf(parts, context)].join("\n");
}

export function linesOf(parts: OperationalAnswerParts, { operationalRole }: AiContext): string[] {
  const { situation, missing, action, professional = false } = parts;
  const [required, advised] = professionalLines[operationalRole];
  return [
    `Situazione: ${situation}`,
    `Cosa manca: ${missing}`,
    `La prossima azione consigliata e: ${action}`,
    `Verifica professionale: ${typeof professional === "string" ? professional : professional ? required : advised}`,
  ];
}

/** The answer on an area that is closed to the user. */
export function unavailableModule(title: string, context: AiContext): OperationalAnswerParts {
  return {
    situation: `Il modulo ${title} non e disponibile nel perimetro del ruolo ${aiRoleNames[context.operationalRole].replace(" / ", "/")} o non espone dati alla sessione corrente.`,
    missing: "Mancano dati autorizzati per fornire una risposta operativa affidabile.",
    action:
      "Apri il modulo consentito dal tuo ruolo o chiedi al responsabile di verificare il ruolo e l'azienda selezionata.",
    professional: true,
  };
}

const forClients = [
  "Il caso richiede controllo del professionista.",
  "Non risultano anomalie evidenti; per adempimenti o valutazioni fiscali resta consigliata la verifica professionale.",
] as const;

const forAdministrators =
  "Se il problema coinvolge dati fiscali, inoltra il caso al ruolo professionale competente." as const;

/** Whom to ask before going on, where a professional must look at the case and where he need not. */
const professionalLines: Record<AiOperationalRole, readonly [required: string, advised: string]> = {
  cliente: forClients,
  admin_azienda: forClients,
  contabile: [
    "Verifica professionale consigliata prima della registrazione definitiva o dell'adempimento.",
    "Completa i controlli contabili previsti prima della conferma definitiva.",
  ],
  commercialista: [
    "Il caso richiede controllo del professionista responsabile prima della chiusura.",
    "Non risultano anomalie evidenti, ma invii, versamenti e chiusure vanno validati dal responsabile.",
  ],
  super_admin: [forAdministrators, forAdministrators],
};

/** Whose company it is, and who keeps no books. */
export function isOwner({ operationalRole }: AiContext): boolean {
  return operationalRole === "cliente" || operationalRole === "admin_azienda";
}

/** What the checks miss in the data. */
export function missingDataSummary(context: AiContext): string {
  const { critical } = context.auditReport.totals;
  const pieces = [
    ...(critical > 0 ? [`${critical} criticita audit`] : []),
    ...ifAny(openRequests(context), (count) => `${count} richieste documento aperte`),
    ...ifAny(openBankItems(context), (count) => `${count} riconciliazioni aperte`),
  ];
  return pieces.join("; ") || "Nessuna mancanza specifica rilevata dai controlli disponibili.";
}

/** "TD01 7/2026". */
export function invoiceLabel(invoice: Invoice): string {
  return `${invoice.type} ${documentName(invoice)}`;
}

export function invoiceList(invoices: Invoice[]): string {
  const first = firstOf(invoices, 5, invoiceLabel);
  return invoices.length > 5 ? `${first}; altre ${invoices.length - 5}` : first;
}

/** The first records in one sentence. */
export function firstOf<Item>(items: readonly Item[], count: number, text: (item: Item) => string): string {
  return items.slice(0, count).map(text).join("; ");
}
