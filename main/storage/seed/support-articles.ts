/*
 * Supplies the help articles of the support knowledge base, in Italian, as records with a
 * category, a summary, the full text and keywords. The single function builds them from literals,
 * and the only thing that comes from outside is the time stamp, which goes into all of them.
 * Several texts describe how the application behaves, such as how long a consent lasts or who can
 * open a backup, so a change to that behaviour elsewhere needs a matching change of wording here.
 */
import type { SupportKnowledgeArticle } from "../../../shared/contracts";

/**
 * The caller chooses updatedAt, and it is stored as given, without a check of its format. All six
 * articles carry the same value, so it tells when the set was stamped and not when a single text
 * was last edited. Calls with different stamps give records that differ in that field even where
 * the wording is the same; with the same stamp the content is equal, in new objects and new
 * keyword arrays.
 */
export function supportArticles(updatedAt: string): SupportKnowledgeArticle[] {
  // The id is what tells articles apart: the category "accesso" belongs to both
  // "support-kb-accesso" and "support-kb-consenso", and the keyword "accesso" stands in both as
  // well. Periods such as the two hours of a consent or the five days for sending a rejected
  // invoice again are plain words, not derived from a setting. The backup article matches
  // serializeBackup, which adds the protected key to the copy for the same user of the same
  // computer.
  return [
    {
      id: "support-kb-accesso",
      title: "Ripristino accesso e password",
      category: "accesso",
      summary: "Cosa controllare se l'accesso non riesce o la password deve essere ripristinata.",
      content:
        "Controlla che l'indirizzo email sia scritto correttamente e che il blocco maiuscole sia disattivato. " +
        "Se la password non è più valida o l'account è disattivato, chiedi all'amministratore di ripristinarlo: riceverai una password temporanea da cambiare al primo accesso. " +
        "Se non riesci comunque a entrare, apri una richiesta dalla schermata di accesso e riporta il messaggio di errore. " +
        "Non inviare mai password, PIN, token o chiavi private.",
      keywords: ["accesso", "password", "login", "account"],
      updatedAt,
    },
    {
      id: "support-kb-sdi",
      title: "Fattura non consegnata o scartata",
      category: "sdi",
      summary: "Controlli iniziali su stato invio, ricevute e codice errore SDI.",
      content:
        "Apri la fattura e controlla lo stato di invio e le ricevute arrivate via PEC. " +
        "Una fattura scartata non risulta emessa: leggi il codice di errore, correggi il documento e ripeti l'invio entro cinque giorni dalla ricevuta di scarto. " +
        "Una fattura non consegnata è invece emessa: avvisa il cliente, che la trova nella propria area riservata dell'Agenzia delle Entrate. " +
        "Se chiedi assistenza, indica numero e data della fattura e il codice di errore.",
      keywords: ["sdi", "scarto", "ricevuta", "fattura"],
      updatedAt,
    },
    {
      id: "support-kb-contabilita",
      title: "Quando serve il professionista",
      category: "contabilita",
      summary: "Distingui l'assistenza sull'app dalla verifica contabile o fiscale.",
      content:
        "Il Customer Care aiuta a usare l'applicazione: accesso, schermate, invii, messaggi di errore. " +
        "Il trattamento IVA di un'operazione, la deducibilità di un costo, gli importi di un F24 e le scelte di bilancio spettano al commercialista. " +
        "Se la domanda riguarda entrambi, descrivi il problema nella richiesta e indica quale verifica fiscale serve, così può essere passata al professionista.",
      keywords: ["contabilita", "iva", "f24", "commercialista", "escalation"],
      updatedAt,
    },
    {
      id: "support-kb-richiesta",
      title: "Come aprire una richiesta efficace",
      category: "altro",
      summary: "Le informazioni utili per ricevere una risposta piu rapida.",
      content:
        "Scrivi un oggetto breve e spiega che cosa stavi facendo, che cosa ti aspettavi e che cosa è successo. " +
        "Riporta il messaggio di errore con il suo riferimento e indica numero e data del documento interessato. " +
        "Apri una richiesta per ogni problema, così ciascuna arriva alla persona giusta. " +
        "Non inserire password, PIN, token o chiavi private.",
      keywords: ["ticket", "chat", "richiesta", "assistenza", "errore"],
      updatedAt,
    },
    {
      id: "support-kb-consenso",
      title: "Accesso temporaneo ai dati",
      category: "accesso",
      summary: "Come funziona il consenso richiesto dal Customer Care.",
      content:
        "Se per risolvere un problema servono i dati dell'azienda, l'operatore chiede un consenso temporaneo e indica le aree interessate. " +
        "Puoi concederlo o rifiutarlo: la richiesta resta aperta in ogni caso. " +
        "Il consenso dura due ore e puoi revocarlo in qualsiasi momento dalla conversazione. " +
        "Nessun operatore ha bisogno della tua password o del tuo PIN.",
      keywords: ["consenso", "accesso", "dati", "privacy", "revoca"],
      updatedAt,
    },
    {
      id: "support-kb-sicurezza",
      title: "Backup, aggiornamenti e conservazione",
      category: "aggiornamenti",
      summary: "Differenze tra protezione dei dati, aggiornamento e conservazione a norma.",
      content:
        "Il backup è una copia cifrata dell'archivio: protegge da guasti ed errori e si apre solo con l'utente e sul computer che l'hanno creata. " +
        "Gli aggiornamenti migliorano il programma e non modificano i documenti già emessi. " +
        "Né il backup né gli aggiornamenti sostituiscono la conservazione digitale a norma delle fatture, che va attivata a parte.",
      keywords: ["backup", "aggiornamento", "ripristino", "conservazione", "sicurezza"],
      updatedAt,
    },
  ];
}
