/*
 * Words the state of the installation for the chat: encryption, access and backups, and whether
 * the session works on the central server or on the local archive. It reads what the context
 * already holds and contacts nothing, so an answer is as recent as that context. Two builders
 * return the parts of an answer, while whereOneWorks returns a single row.
 */
import type { AiContext } from "../context";
import type { Row } from "../query";
import { formatIsoDate } from "../text";
import { toDo } from "./counted";
import type { OperationalAnswerParts } from "./frame";

// The installation: backups, access, the central server.

export function securityParts({ security }: AiContext): OperationalAnswerParts {
  // The caller has to make sure that the context carries security: destructuring undefined would
  // throw here.
  const { settings, recentEvents } = security!;
  const { encryptionAtRest, mfaEnabled, lastBackupAt } = settings;
  const failures = recentEvents.filter(({ status }) => status === "failure");
  // A failed event comes first in the action, even when there is no backup date. The professional
  // text is a string, so linesOf prints it as it is instead of the line for the role.
  return {
    situation: `Archivio cifrato ${encryptionAtRest ? "attivo" : "non confermato"}; MFA ${mfaEnabled ? "attiva" : "non attiva"}; ultimo backup ${lastBackupAt ? formatIsoDate(lastBackupAt) : "non disponibile"}; eventi falliti recenti ${failures.length}.`,
    missing: lastBackupAt
      ? "Va verificata anche la possibilita di ripristino e la separazione delle copie."
      : "Non risulta una data di backup disponibile nella sessione.",
    action: failures[0]
      ? `Controlla l'evento '${failures[0].action}' e risolvi la causa prima di ripetere l'operazione.`
      : lastBackupAt
        ? "Verifica periodicamente integrita e ripristino della copia piu recente."
        : "Crea un backup cifrato e verifica dove viene conservato.",
    professional:
      "Il backup protegge la continuita operativa ma non sostituisce la conservazione a norma dei documenti fiscali.",
  };
}

/** Also for whoever has no panel of the server. */
export function whereOneWorks({ core, companyId }: AiContext): Row[] {
  const title = core.connected
    ? "Questa sessione e collegata al server centrale"
    : "Questa sessione lavora sull'archivio di questo computer, senza server centrale";
  // There is one such row per answer, so a fixed id will do.
  return [toDo({ id: "core", companyId, title })];
}

export function coreParts({ core }: AiContext): OperationalAnswerParts {
  // Compared with undefined, not by truth: revision 0 is shown as "revisione dati 0". The text is
  // used when the session is connected.
  const revision = core.revision === undefined ? "" : `, revisione dati ${core.revision}`;
  return {
    situation: core.connected
      ? `La sessione usa il gateway centrale Telvara Core${revision}.`
      : "La sessione corrente non espone una connessione verificabile a Telvara Core.",
    missing:
      "La chat non riceve il dettaglio della coda tecnica, dei retry, del database o dei servizi Core; questi dati vanno letti nel pannello Core.",
    action: core.connected
      ? "Apri Telvara Core e controlla coda, errori tecnici, ultimo backup e integrita prima di dichiarare l'allineamento completato."
      : "Verifica health del gateway, autenticazione, rete e configurazione server, quindi riprova la sincronizzazione.",
    professional:
      "Controllo infrastrutturale riservato al Super Admin; non modifica dati fiscali e non sostituisce le verifiche contabili.",
  };
}
