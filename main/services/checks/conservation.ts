import { ifAny } from "../../../shared/lists";
import type { Check, Finding } from "./check";
import { lacksAttachment } from "./studio-queue";

/** Whether documents are kept with their evidence. */
export const checkConservation: Check = ({ invoices, cashLedgerDocuments }, company) => [
  ...ifAny(
    invoices.filter(({ sdiState, xmlHash }) => sdiState === "consegnata" && !xmlHash),
    (count, { id }): Finding => ({
      severity: "critical",
      title: "Documento consegnato senza hash XML",
      detail: `${count} fatture consegnate non hanno hash XML locale.`,
      impact: "La tracciabilita tecnica del documento e incompleta.",
      action: "Rigenera/verifica XML e conserva hash e ricevuta.",
      entityType: "invoice",
      entityId: id,
    }),
  ),
  ...ifAny(
    cashLedgerDocuments.filter(lacksAttachment),
    (count, { id }): Finding => ({
      severity: "warning",
      title: "Allegati prima nota incompleti",
      detail: `${count} documenti prima nota non hanno allegato.`,
      impact: "Per controlli futuri manca evidenza documentale.",
      action: "Carica file o nota giustificativa per ogni documento.",
      entityType: "cash",
      entityId: id,
    }),
  ),
  {
    severity: "warning",
    title: "Conservazione a norma da completare",
    detail:
      "L'app conserva dati e allegati, ma il pacchetto di conservazione sostitutiva con responsabile, manuale, versamenti e marca/controlli non e ancora certificato.",
    impact: "Non dichiarare conservazione a norma verso clienti finche non colleghi provider/processo qualificato.",
    action: "Integra provider di conservazione o procedura AgID prima della vendita come servizio a norma.",
    entityType: "company",
    entityId: company.id,
  },
];
