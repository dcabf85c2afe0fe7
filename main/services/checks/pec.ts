/*
 * Looks first at the state of the mailbox, then compares messages and invoices in both directions:
 * receipts that belong to no invoice, and delivered sales invoices that no delivery receipt points
 * to. The mailbox gives separate findings for each fault, while messages and invoices are summed
 * up in one finding per kind, with a count.
 */
import type { Company, PecMailboxSettings } from "../../../shared/contracts";
import { ifAny } from "../../../shared/lists";
import { isCriticalPecMessage, isUnlinkedReceipt } from "../../../shared/pec";
import type { Check, Finding } from "./check";

/** Whether receipts arrive by certified mail and find their invoices. */
export const checkPec: Check = ({ pecMailboxSettings, pecMessages, invoices }, company) => {
  // Holds the invoices that a delivery receipt is linked to. Messages of another type do not
  // count, so an invoice linked only to one of those is still reported. A receipt without a link
  // may add undefined, which matches no invoice id.
  const received = new Set(
    pecMessages.filter(({ receiptType }) => receiptType === "consegna").map(({ linkedInvoiceId }) => linkedInvoiceId),
  );
  // Only the first mailbox is looked at. With an empty list it is undefined, which checkMailbox
  // takes as not configured.
  return [
    ...checkMailbox(company, pecMailboxSettings[0]),
    ...ifAny(
      pecMessages.filter(isCriticalPecMessage),
      (count, { id }): Finding => ({
        severity: "critical",
        title: "PEC con messaggi critici",
        detail: `${count} messaggi PEC indicano scarto, mancata consegna o attenzione.`,
        impact: "Una fattura potrebbe non essere valida o non consegnata.",
        action: "Apri Inbox PEC e gestisci i messaggi critici.",
        entityType: "pec",
        entityId: id,
      }),
    ),
    ...ifAny(
      pecMessages.filter(isUnlinkedReceipt),
      (count, { id }): Finding => ({
        severity: "warning",
        title: "Ricevute PEC non collegate",
        detail: `${count} ricevute PEC non sono collegate a una fattura.`,
        impact: "Il ciclo documento-ricevuta resta incompleto.",
        action: "Apri PEC e collega o verifica manualmente le ricevute.",
        entityType: "pec",
        entityId: id,
      }),
    ),
    ...ifAny(
      invoices.filter(
        ({ id, cycle, sdiState }) => cycle === "attiva" && sdiState === "consegnata" && !received.has(id),
      ),
      (count, { id }): Finding => ({
        severity: "warning",
        title: "Fatture consegnate senza ricevuta PEC collegata",
        detail: `${count} fatture consegnate non hanno una ricevuta PEC di consegna collegata.`,
        impact: "La tracciabilita documento-ricevuta non e completa.",
        action: "Sincronizza PEC o collega la ricevuta corretta.",
        entityType: "invoice",
        entityId: id,
      }),
    ),
  ];
};

function checkMailbox({ id, pec }: Company, mailbox: PecMailboxSettings | undefined): Finding[] {
  if (!mailbox) {
    // Without a PEC address on the company there is no mailbox to expect, so nothing is reported.
    if (!pec) return [];
    return [
      {
        severity: "warning",
        title: "PEC aziendale non configurata",
        detail: "L'azienda ha una PEC in anagrafica ma la casella non e ancora configurata nella sezione PEC.",
        impact: "Ricevute, allegati e messaggi non vengono raccolti automaticamente nell'app.",
        action: "Apri PEC, scegli il provider e salva la casella.",
        entityType: "pec",
        entityId: id,
      },
    ];
  }
  // From here on findings point to the mailbox, whereas the one above has to use the company's id
  // because no mailbox exists yet.
  const entity = { entityType: "pec", entityId: mailbox.id } as const;
  const findings: Finding[] = [];
  // A mailbox that is switched off may stay without a synchronisation.
  if (mailbox.enabled && !mailbox.lastSyncAt) {
    findings.push({
      severity: "warning",
      title: "PEC mai sincronizzata",
      detail: "La casella PEC e attiva ma non risulta ancora una sincronizzazione dell'inbox.",
      impact: "Le ricevute SDI e gli allegati fiscali potrebbero restare fuori dal controllo.",
      action: "Esegui Sincronizza inbox nella sezione PEC.",
      ...entity,
    });
  }
  // Counts for a disabled mailbox too, and only after a recorded failure: one that was never
  // tested gives nothing here. An empty test message also falls back to the fixed text, which is
  // why the operator is || and not ??.
  if (mailbox.lastTestStatus === "failure") {
    findings.push({
      severity: "critical",
      title: "Connessione PEC non riuscita",
      detail: mailbox.lastTestMessage || "Ultimo test PEC fallito.",
      impact: "La casella non e affidabile finche IMAP/SMTP o credenziali non sono corretti.",
      action: "Correggi provider, email, password e ripeti il test.",
      ...entity,
    });
  }
  return findings;
}
