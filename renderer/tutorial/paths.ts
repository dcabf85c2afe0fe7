/*
 * Builds the guided paths as plain data: texts, CSS selectors, places in the application and the
 * events that complete a step. The one exported function picks the builders by the user's role and
 * by the views he may open, and returns their paths in catalog order. Some builders read rights,
 * companies or tickets while they run, so wording and number of steps can differ between calls.
 * The ids do the opposite: they stay stable, because progress is looked up by path id and a
 * position is a step index.
 */
import type { ViewId } from "../../shared/contracts";
import {
  canManageInvoices,
  isAccountantOnlyUser,
  isPlatformUser,
  isStudioOnlyUser,
  isSupportManager,
  isSupportOnlyUser,
  visibleCompanies,
} from "../records/access";
import { appState, ifLoaded } from "../records/state";
import { canOpenView, viewTitle } from "../shell/views";
import type { Place, TutorialPath, TutorialStep } from "./steps";

// The paths are made anew whenever they are asked for: they follow the user's rights and the loaded data.

const places = {
  dashboard: { view: "dashboard" },
  activeInvoices: { view: "invoices", at: { cycle: "active" } },
  receivedInvoices: { view: "invoices", at: { cycle: "passive" } },
  invoiceForm: { view: "invoices", modal: ["invoice", { invoiceType: "TD01" }] },
  cash: { view: "cash", at: { tab: "documents" } },
  cashForm: { view: "cash", modal: ["cashDocument", { cashDocumentType: "scontrino" }] },
  journal: { view: "accounting", at: { tab: "journal" } },
  ledgers: { view: "accounting", at: { tab: "ledgers" } },
  accountingSettings: { view: "accounting", at: { tab: "settings" } },
  studioToday: { view: "studio", at: { tab: "today" } },
  studioClients: { view: "studio", at: { tab: "clients", dossier: "closed" } },
  studioDossier: { view: "studio", at: { tab: "clients", dossier: "open" } },
  studioPractices: { view: "studio", at: { tab: "practices" } },
  support: { view: "support", at: { tab: "inbox" } },
  supportRequest: { view: "support", at: { tab: "inbox", newRequest: "chat" } },
  supportBoard: { view: "support", at: { tab: "board" } },
  assistant: { view: "ai" },
  platform: { view: "platform", at: { tab: "companies" } },
  accountForm: { view: "platform", modal: ["platformUser", {}] },
} as const satisfies Record<string, Place>;

/** The first step of a path: the way to its view. */
function openFromSidebar(id: string, view: ViewId, purpose: string, result: string): TutorialStep {
  // The step names no place, because the click it waits for is what leads to the view. For
  // "invoices" the selector becomes #navigation [data-view="invoices"], and a click on an icon
  // inside that entry counts too, since the handler searches upwards with closest. Without a
  // delayMs the handler's 180 ms apply.
  return {
    id,
    target: `#navigation [data-view="${view}"]`,
    title: `Apri ${viewTitle(view)}`,
    purpose,
    instruction: `Premi "${viewTitle(view)}" nel menu laterale.`,
    result,
    placement: "right",
    interaction: { event: "click" },
  };
}

/**
 * The introduction for users who are neither platform nor studio-only users. An accountant gets
 * the same steps under another title, and the shared id keeps one progress for both.
 */
function buildCompanyIntroPath(): TutorialPath {
  // The search step needs two characters: "R" is ignored, "Ro" starts a wait of 450 ms, and each
  // further valid input starts it afresh, so the tour moves on once typing pauses. The last step
  // points at the button that opens the catalog but awaits no event, because pressing it would
  // call openTutorialCatalog in the middle of the tour.
  return {
    id: "company-intro",
    title: isAccountantOnlyUser() ? "Primi passi contabili" : "Primi passi in azienda",
    description: "La panoramica, le priorita del giorno e la ricerca che trova ogni documento.",
    estimatedMinutes: 3,
    icon: "rocket",
    steps: [
      openFromSidebar(
        "company-dashboard",
        "dashboard",
        "La panoramica raccoglie priorita, scadenze e controlli in una pagina.",
        "Vedi a colpo d'occhio come sta l'azienda.",
      ),
      {
        id: "company-kpis",
        target: "#operations-launch",
        title: "Leggi le priorita del giorno",
        purpose: "Qui stanno i lavori ancora aperti, i piu urgenti per primi.",
        instruction: "Leggi la prima voce: e quella da cui cominciare.",
        result: "Sai che cosa aspetta te, prima ancora di aprire una sezione.",
        place: places.dashboard,
      },
      {
        id: "company-search",
        target: "#global-search",
        title: "Prova la ricerca",
        purpose: "La ricerca trova fatture, clienti, fornitori, F24, messaggi PEC e attivita.",
        instruction: "Scrivi almeno due lettere, per esempio l'inizio del nome di un cliente.",
        result: "I risultati compaiono sotto il campo e si aprono con un clic.",
        placement: "bottom",
        interaction: { event: "input", requireValue: true, delayMs: 450 },
      },
      {
        id: "company-tutorial-menu",
        target: '[data-action="open-tutorial"]',
        title: "Ritrova la guida",
        purpose: "Da qui riapri i percorsi quando vuoi.",
        instruction: 'Ricorda la voce "Tutorial guidato": non serve premerla ora.',
        result: "Ogni percorso riprende da dove lo hai lasciato, per questo account.",
        placement: "right",
      },
    ],
  };
}

function chooseClientStep(): TutorialStep {
  // With a single company there is no other client to change to, so a step waiting for a change
  // event could not be completed. From two companies on, the step is interactive.
  const several = visibleCompanies().length > 1;
  // Id, target and place are the same in both forms, so the step keeps its identity in the path.
  // Without an interaction the tour shows its next button instead of waiting 700 ms after a
  // choice.
  return {
    id: "studio-company",
    target: "[data-studio-global-company]",
    title: several ? "Scegli il cliente attivo" : "Controlla il cliente attivo",
    purpose: "Il cliente attivo decide quali dati mostrano fatture, contabilita, IVA e bilancio.",
    instruction: several
      ? "Scegli dall'elenco l'azienda su cui lavorare."
      : "Il tuo account segue una sola azienda: controlla che sia quella giusta.",
    result: "Tutte le sezioni parlano di questo cliente, e di nessun altro.",
    placement: "bottom",
    interaction: several ? { event: "change", requireValue: true, delayMs: 700 } : undefined,
    place: places.studioToday,
  };
}

function buildStudioIntroPath(): TutorialPath {
  // The client step is built together with the list, and the path has four steps in either of its
  // forms. The step for today's queue is placed on the very tab it asks for: it still completes,
  // because the handler waits for the click itself and not for a change of view.
  return {
    id: "studio-intro",
    title: "Primi passi nello Studio",
    description: "Il cliente attivo, la coda di oggi e gli indicatori dello Studio.",
    estimatedMinutes: 3,
    icon: "briefcase-business",
    steps: [
      openFromSidebar(
        "studio-open",
        "studio",
        "Lo Studio ordina i clienti per rischio, urgenza e prossima azione.",
        "Si apre il centro di lavoro dello Studio.",
      ),
      chooseClientStep(),
      {
        id: "studio-today",
        target: '[data-studio-tab="today"]',
        title: "Apri la coda di oggi",
        purpose: "La coda mette in ordine scadenze, documenti e controlli.",
        instruction: "Premi la prima scheda dello Studio.",
        result: "Vedi che cosa va fatto oggi, il piu urgente per primo.",
        interaction: { event: "click" },
        place: places.studioToday,
      },
      {
        id: "studio-priorities",
        target: "#studio-figures",
        title: "Leggi gli indicatori",
        purpose: "Gli indicatori contano i casi di tutti i clienti.",
        instruction: "Guarda prima cio che e rosso, poi cio che scade.",
        result: "Sai quale cliente ha bisogno di te.",
        place: places.studioToday,
      },
    ],
  };
}

function buildStudioWorkflowPath(): TutorialPath {
  // Starts without openFromSidebar, as the place of the first step already names the Studio view.
  // The place of a click step describes the page before the click, and the following step names
  // the page after it: the clients tab is pressed in studioToday, a dossier is opened in
  // studioClients, its tabs are explained in studioDossier. Keep this chain when inserting a step,
  // or its target may not be on the page. Opening a dossier gets 750 ms instead of the usual 180.
  return {
    id: "studio-workflow",
    title: "Dossier e lavoro dello Studio",
    description: "Dal portafoglio clienti al dossier, alle pratiche e alla chiusura del periodo.",
    estimatedMinutes: 5,
    icon: "workflow",
    steps: [
      {
        id: "studio-clients-tab",
        target: '[data-studio-tab="clients"]',
        title: "Apri i clienti",
        purpose: "L'elenco mostra il portafoglio con lo stato di ogni cliente.",
        instruction: "Premi la scheda dei clienti.",
        result: "Vedi tutti i clienti assegnati al tuo account.",
        interaction: { event: "click" },
        place: places.studioToday,
      },
      {
        id: "studio-dossier-open",
        target: '[data-action="open-studio-dossier"]',
        title: "Apri un dossier",
        purpose: "Il dossier riunisce tutto il lavoro su un cliente.",
        instruction: 'Premi "Apri dossier" accanto a un cliente.',
        result: "Il cliente diventa quello attivo.",
        interaction: { event: "click", delayMs: 750 },
        place: places.studioClients,
      },
      {
        id: "studio-dossier-tabs",
        target: "#studio-dossier-tabs",
        title: "Scopri le aree del dossier",
        purpose: "Pratiche, documenti, IVA, F24, prima nota, controllo e storico stanno una accanto all'altra.",
        instruction: "Scorri i nomi delle schede.",
        result: "Sai dove trovare ogni dato del cliente.",
        place: places.studioDossier,
      },
      {
        id: "studio-practices-tab",
        target: '[data-studio-tab="practices"]',
        title: "Apri le pratiche",
        purpose: "Una pratica trasforma un problema in lavoro assegnato, con una scadenza.",
        instruction: "Premi la scheda delle pratiche.",
        result: "Vedi le pratiche aperte dello Studio.",
        interaction: { event: "click" },
        place: places.studioDossier,
      },
      {
        id: "studio-kanban",
        target: '[data-studio-practice-layout="kanban"]',
        title: "Raggruppa per stato",
        purpose: "La vista a colonne mostra a che punto e ogni pratica.",
        instruction: "Premi il pulsante della vista a colonne.",
        result: "Le pratiche si dispongono per stato.",
        interaction: { event: "click" },
        place: places.studioPractices,
      },
      {
        id: "studio-closing-tab",
        target: '[data-studio-tab="vat_closing"]',
        title: "Guarda la chiusura del periodo",
        purpose: "Un periodo si chiude solo con i controlli fatti e le prove raccolte.",
        instruction: "Premi la scheda di IVA e chiusure.",
        result: "Vedi che cosa manca per chiudere il mese.",
        interaction: { event: "click" },
        place: places.studioPractices,
        demoNote: "Il tutorial non genera checklist e non chiude alcun periodo.",
      },
    ],
  };
}

function buildInvoicesPath(): TutorialPath {
  // These steps open no form, so they also suit users who may not manage invoices. The second
  // starts from the active invoices, so that pressing the passive tab changes the list, and the
  // third is placed where that click leads.
  const review: TutorialStep[] = [
    openFromSidebar(
      "invoice-open",
      "invoices",
      "Qui stanno le fatture emesse e ricevute, con il loro stato.",
      "Si apre l'archivio delle fatture.",
    ),
    {
      id: "invoice-cycle",
      target: '[data-invoice-tab="passive"]',
      title: "Passa alle fatture ricevute",
      purpose: "Le fatture attive sono quelle che emetti, le passive quelle che ricevi.",
      instruction: 'Premi "Fatture passive".',
      result: "L'elenco mostra i documenti dei fornitori.",
      interaction: { event: "click" },
      place: places.activeInvoices,
    },
    {
      id: "invoice-filters",
      target: "#invoice-filters",
      title: "Trova il documento giusto",
      purpose: "Stato, ordine e importo restringono l'elenco.",
      instruction: "Guarda quali filtri ci sono: puoi combinarli.",
      result: "Trovi una fattura anche tra migliaia.",
      place: places.receivedInvoices,
    },
  ];
  // Goes back to the active invoices, since the review steps end on the received ones. The
  // selector is bound to .view and to TD01, so buttons outside the view or for other types do not
  // match. The last two steps both name a place with the invoice modal, so each states by itself
  // that the form has to be open.
  const creation: TutorialStep[] = [
    {
      id: "invoice-create",
      target: '.view [data-modal="invoice"][data-invoice-type="TD01"]',
      title: "Apri una bozza di prova",
      purpose: "Da qui nasce ogni nuova fattura attiva.",
      instruction: 'Premi "+ Fattura attiva".',
      result: "Si apre la scheda di una nuova fattura.",
      interaction: { event: "click" },
      place: places.activeInvoices,
      demoNote: "Non salvare la bozza e non inviarla allo SDI.",
    },
    {
      id: "invoice-lines",
      target: '[data-entry-list="lines"]',
      title: "Guarda le righe",
      purpose: "Ogni riga ha il suo articolo, la quantita, il prezzo e l'aliquota IVA.",
      instruction: "Osserva come il totale segue le righe.",
      result: "Sai che cosa serve per compilare una fattura.",
      place: places.invoiceForm,
      demoNote: "Non inserire dati reali durante il giro guidato.",
    },
    {
      id: "invoice-close",
      target: "[data-modal-close]",
      title: "Chiudi senza salvare",
      purpose: "Chiudere abbandona la bozza di prova.",
      instruction: "Premi la X in alto a destra.",
      result: "L'archivio resta com'era.",
      interaction: { event: "click" },
      place: places.invoiceForm,
    },
  ];
  // Asked once, so that title, description and steps agree: six steps with the right, three
  // without. The review steps come first in both cases, so the indexes 0 to 2 mean the same step
  // under the shared id; putting the creation steps in front would break that.
  const creates = canManageInvoices();
  return {
    id: "invoices",
    title: creates ? "Creare e controllare una fattura" : "Revisionare le fatture",
    description: creates
      ? "L'archivio delle fatture, i filtri e la scheda di una nuova fattura."
      : "L'archivio delle fatture attive e passive e i suoi filtri.",
    estimatedMinutes: 4,
    icon: "files",
    steps: creates ? [...review, ...creation] : review,
  };
}

function buildCashPath(): TutorialPath {
  // The F24 step is completed by a change event with a value; the handler does not compare which
  // view was chosen. The two steps after it form a pair: the button is pressed in places.cash, and
  // the closing step is placed in places.cashForm, which names the cashDocument modal that the
  // button asks for.
  return {
    id: "cash",
    title: "Spese, F24 e banca",
    description: "I documenti di spesa, i modelli F24 e i movimenti della banca.",
    estimatedMinutes: 3,
    icon: "landmark",
    steps: [
      openFromSidebar(
        "cash-open",
        "cash",
        "Qui si registrano spese, incassi, F24 e documenti bancari.",
        "Si apre l'elenco dei documenti di cassa.",
      ),
      {
        id: "cash-summary",
        target: "#cash-summary",
        title: "Leggi il quadro",
        purpose: "Il quadro dice quanto e entrato, quanto e uscito e che cosa va controllato.",
        instruction: "Guarda prima le voci rosse o da verificare.",
        result: "Sai quali documenti chiedono attenzione.",
        place: places.cash,
      },
      {
        id: "cash-f24-filter",
        target: "[data-cash-filter]",
        title: "Mostra solo gli F24",
        purpose: "Le viste dividono i documenti per tipo e dicono quanti sono.",
        instruction: 'Scegli la vista "F24".',
        result: "L'elenco mostra i soli modelli F24.",
        interaction: { event: "change", requireValue: true },
        place: places.cash,
      },
      {
        id: "cash-upload",
        target: '.view [data-modal="cashDocument"]',
        title: "Apri un documento di prova",
        purpose: "Ogni documento si inserisce con la stessa scheda.",
        instruction: 'Premi "Carica documento".',
        result: "Si apre la scheda, ancora vuota.",
        interaction: { event: "click" },
        place: places.cash,
        demoNote: "Non allegare documenti reali e non salvare.",
      },
      {
        id: "cash-close",
        target: "[data-modal-close]",
        title: "Chiudi la prova",
        purpose: "Chiudere non registra alcun movimento.",
        instruction: "Premi la X in alto a destra.",
        result: "L'elenco resta com'era.",
        interaction: { event: "click" },
        place: places.cashForm,
      },
    ],
  };
}

function buildAccountingPath(): TutorialPath {
  // The places follow the tabs: journal until the ledgers are pressed, ledgers until the settings
  // are pressed, then the settings. The balance step finds its figure by the exact text of
  // data-key, so another wording in the page would leave it without a target. The period and the
  // account wait for a change event, which a browser does not send when the same option is chosen
  // again.
  return {
    id: "accounting",
    title: "Prima nota e mastrini",
    description: "Il giornale, la quadratura, i mastrini e il piano dei conti.",
    estimatedMinutes: 4,
    icon: "calculator",
    steps: [
      openFromSidebar(
        "accounting-open",
        "accounting",
        "La prima nota contiene ogni registrazione contabile.",
        "Si apre il giornale.",
      ),
      {
        id: "accounting-period",
        target: "#accounting-period",
        title: "Scegli il periodo",
        purpose: "Il periodo decide quali movimenti vedi.",
        instruction: "Scegli mese, trimestre, semestre o anno.",
        result: "Il giornale si restringe a quei giorni.",
        interaction: { event: "change", requireValue: true },
        place: places.journal,
      },
      {
        id: "accounting-balance",
        target: '.figures [data-key="Differenza Dare/Avere"]',
        title: "Controlla la quadratura",
        purpose: "Dare e avere devono essere uguali.",
        instruction: "La differenza deve essere 0,00 prima di liquidazioni e chiusure.",
        result: "Sai se la contabilita del periodo quadra.",
        place: places.journal,
      },
      {
        id: "accounting-ledgers",
        target: '[data-accounting-tab="ledgers"]',
        title: "Apri i mastrini",
        purpose: "Un mastrino mostra i movimenti di un solo conto.",
        instruction: "Premi la scheda dei mastrini.",
        result: "Si apre la scelta del conto.",
        interaction: { event: "click" },
        place: places.journal,
      },
      {
        id: "accounting-account",
        target: "#accounting-account",
        title: "Scegli un conto",
        purpose: "Ogni conto ha i suoi movimenti e il suo saldo.",
        instruction: "Scegli un conto dall'elenco.",
        result: "Vedi i movimenti con il saldo progressivo.",
        interaction: { event: "change", requireValue: true },
        place: places.ledgers,
      },
      {
        id: "accounting-settings",
        target: '[data-accounting-tab="settings"]',
        title: "Apri le impostazioni contabili",
        purpose: "Causali, centri di costo, commesse e piano dei conti stanno insieme.",
        instruction: "Premi la scheda delle impostazioni.",
        result: "Vedi le tabelle su cui si basa la contabilita.",
        interaction: { event: "click" },
        place: places.ledgers,
      },
      {
        id: "accounting-chart",
        target: "#chart-of-accounts",
        title: "Leggi il piano dei conti",
        purpose: "Ogni conto ha codice, descrizione, gruppo, natura e sezione.",
        instruction: "Cerca il conto che usi piu spesso.",
        result: "Sai quale conto scegliere in una registrazione.",
        place: places.accountingSettings,
      },
    ],
  };
}

function buildAssistantPath(): TutorialPath {
  // Each valid input in the question field restarts the 500 ms wait, so the tour goes on after a
  // pause in typing. Arrow keys in that field stay with the text, because keyAction ignores them
  // in inputs. The last step points at the send button without awaiting a click: with an
  // interaction there, the user would have to send the question to complete the step.
  return {
    id: "kelvo",
    title: "Usare Kelvo in modo efficace",
    description: "Come fare a Kelvo una domanda che porta a una risposta utile.",
    estimatedMinutes: 2,
    icon: "sparkles",
    steps: [
      openFromSidebar(
        "ai-open",
        "ai",
        "Kelvo risponde sui dati che il tuo ruolo puo vedere del cliente attuale.",
        "Si apre la conversazione.",
      ),
      {
        id: "ai-question",
        target: "#ai-question",
        title: "Scrivi una domanda concreta",
        purpose: "Una domanda con periodo e argomento porta alla cifra giusta.",
        instruction: 'Scrivi per esempio "Quanto margine ho fatto questo mese?".',
        result: "La domanda e pronta, ma non ancora inviata.",
        interaction: { event: "input", requireValue: true, delayMs: 500 },
        place: places.assistant,
        demoNote: "Il tutorial non invia nulla e non avvia alcun modello.",
      },
      {
        id: "ai-send",
        target: "#ai-send",
        title: "Rileggi prima di inviare",
        purpose: "La domanda parte solo quando premi questo pulsante.",
        instruction: "Controlla che non contenga password, PIN o dati inutili.",
        result: "Sai come ottenere una risposta con le sue fonti.",
        place: places.assistant,
      },
    ],
  };
}

function buildSupportCustomerPath(): TutorialPath {
  // The button's data-mode and the newRequest value in places.supportRequest are both "chat", so
  // the form step belongs to the request that the click opens. That form step awaits nothing,
  // which lets the user go on without filling it in. After the closing click the path returns to
  // places.support, which names no new request.
  return {
    id: "support-customer",
    title: "Chat e ticket di assistenza",
    description: "Come chiedere aiuto e dove trovare le guide rapide.",
    estimatedMinutes: 3,
    icon: "life-buoy",
    steps: [
      openFromSidebar(
        "support-customer-open",
        "support",
        "Da qui parli con l'assistenza e segui le tue richieste.",
        "Si aprono le tue conversazioni.",
      ),
      {
        id: "support-customer-chat",
        target: '[data-action="support-new-request"][data-mode="chat"]',
        title: "Comincia una chat",
        purpose: "Una chat e la via piu breve per una domanda.",
        instruction: "Premi il pulsante che apre una nuova chat.",
        result: "Si apre la scheda della richiesta.",
        interaction: { event: "click" },
        place: places.support,
        demoNote: "Il tutorial non invia alcuna richiesta.",
      },
      {
        id: "support-customer-form",
        target: "#support-request",
        title: "Descrivi il problema",
        purpose: "Con i fatti giusti l'assistenza risponde al primo messaggio.",
        instruction: "Di' che cosa stavi facendo, che cosa e successo e che cosa ti aspettavi.",
        result: "Sai che cosa scrivere quando servira.",
        place: places.supportRequest,
        demoNote: "Non avviare la conversazione durante il giro guidato.",
      },
      {
        id: "support-customer-close",
        target: '[data-action="support-close-request"]',
        title: "Chiudi l'esempio",
        purpose: "Chiudere non crea alcun ticket.",
        instruction: "Premi il pulsante che chiude la scheda.",
        result: "Torni alle tue conversazioni.",
        interaction: { event: "click" },
        place: places.supportRequest,
      },
      {
        id: "support-customer-guides",
        target: '[data-support-tab="knowledge"]',
        title: "Apri le guide rapide",
        purpose: "Le guide risolvono i casi piu comuni senza attendere.",
        instruction: "Premi la scheda delle guide.",
        result: "Trovi i passi per le domande piu frequenti.",
        interaction: { event: "click" },
        place: places.support,
      },
    ],
  };
}

function ticketStep(): TutorialStep {
  // Shared by both variants, so the step has one id and one place whether or not there are
  // tickets.
  const common = { id: "support-operator-ticket", place: places.support } as const;
  // A length of 0 is falsy, so an empty list takes this branch, as does a falsy result of
  // ifLoaded. A step that waits for a click on a ticket could not be completed without one, so
  // this variant explains the filters and awaits no event.
  if (!ifLoaded(() => appState.supportTickets.length)) {
    return {
      ...common,
      target: "#support-filters",
      title: "Controlla i filtri",
      purpose: "Ora non ci sono ticket: i filtri decidono quali compariranno.",
      instruction: "Guarda per quali aziende e stati puoi restringere l'elenco.",
      result: "Quando arrivera un ticket, saprai come trovarlo.",
      demoNote: "Il tutorial non prende in carico e non risolve ticket.",
    };
  }
  // With a ticket in the list the step can wait for a real click. The selector names no particular
  // ticket, so a click inside whichever one the user picks completes it.
  return {
    ...common,
    target: "[data-support-ticket]",
    title: "Apri un ticket",
    purpose: "Il ticket raccoglie messaggi, incaricato e scadenza.",
    instruction: "Premi un ticket dell'elenco, senza cambiarlo.",
    result: "Vedi la conversazione con il cliente.",
    interaction: { event: "click" },
    demoNote: "Il tutorial non prende in carico e non risolve ticket.",
  };
}

/**
 * The flag changes nothing but the id, so progress is kept apart for the two uses: true for the
 * sole path of a support-only user, false for a support manager's entry among the area paths.
 */
function buildSupportConsolePath(introduction: boolean): TutorialPath {
  // The ticket step is chosen while the list is built and is the fourth of seven steps in either
  // variant, so later indexes do not shift when tickets arrive. The selectors for figures and
  // board start with #view-support, which keeps like-named elements of other views from matching.
  return {
    id: introduction ? "support-intro" : "support-console",
    title: "Console Customer Care",
    description: "La coda dei ticket, la bacheca per stato e le procedure interne.",
    estimatedMinutes: 5,
    icon: "messages-square",
    steps: [
      openFromSidebar(
        "support-operator-open",
        "support",
        "La console mostra le richieste di tutte le aziende, non la vista del cliente.",
        "Si apre il lavoro del Customer Care.",
      ),
      {
        id: "support-operator-kpis",
        target: "#view-support .figures",
        title: "Leggi gli indicatori",
        purpose: "Gli indicatori contano le richieste aperte e quelle in ritardo.",
        instruction: "Guarda prima gli SLA scaduti e i ticket critici.",
        result: "Sai da quale richiesta cominciare.",
        place: places.support,
      },
      {
        id: "support-operator-inbox",
        target: '[data-support-tab="inbox"]',
        title: "Apri la coda",
        purpose: "La coda ordina le richieste per priorita e SLA.",
        instruction: "Premi la scheda della coda.",
        result: "La richiesta piu urgente sta in cima.",
        interaction: { event: "click" },
        place: places.support,
      },
      ticketStep(),
      {
        id: "support-operator-board",
        target: '[data-support-tab="board"]',
        title: "Apri la bacheca",
        purpose: "La bacheca raggruppa i ticket per stato.",
        instruction: "Premi la scheda della bacheca.",
        result: "Vedi a che punto e ogni richiesta.",
        interaction: { event: "click" },
        place: places.support,
      },
      {
        id: "support-operator-columns",
        target: "#view-support .board",
        title: "Leggi le colonne",
        purpose: "Ogni colonna e uno stato; uno spostamento lo cambia e resta nel registro.",
        instruction: "Scorri le colonne da sinistra a destra.",
        result: "Sai dove si fermano le richieste.",
        place: places.supportBoard,
        demoNote: "Non spostare ticket per prova.",
      },
      {
        id: "support-operator-knowledge",
        target: '[data-support-tab="knowledge"]',
        title: "Apri le procedure",
        purpose: "Le procedure interne danno risposte uguali per tutti.",
        instruction: "Premi la scheda delle guide.",
        result: "Trovi i passi per le richieste piu comuni.",
        interaction: { event: "click" },
        place: places.supportBoard,
      },
    ],
  };
}

function buildPlatformPath(): TutorialPath {
  // No step asks for a click to open the user form: the place of the last step names the
  // platformUser modal itself. Apart from the first, the steps await no event, so the user moves
  // on with the next button, which reads "Completa" at the end.
  return {
    id: "platform",
    title: "Amministrazione piattaforma",
    description: "Le aziende clienti, i loro utenti e i loro accessi.",
    estimatedMinutes: 3,
    icon: "shield-check",
    steps: [
      openFromSidebar(
        "platform-open",
        "platform",
        "Qui si gestiscono le aziende clienti e i loro account.",
        "Si apre l'amministrazione della piattaforma.",
      ),
      {
        id: "platform-companies",
        target: "#platform-companies",
        title: "Controlla l'azienda",
        purpose: "Ogni utente lavora per una o piu aziende.",
        instruction: "Cerca l'azienda prima di toccare i suoi utenti.",
        result: "Sai di quale azienda stai per cambiare gli accessi.",
        place: places.platform,
      },
      {
        id: "platform-users",
        target: '[data-form="platform-user"]',
        title: "Guarda la scheda dell'utente",
        purpose: "Ruolo, aziende e aree decidono che cosa un utente vede e fa.",
        instruction: "Leggi i campi della scheda.",
        result: "Sai come dare a una persona l'accesso giusto.",
        place: places.accountForm,
        demoNote: "Il tutorial non crea utenti ne aziende.",
      },
    ],
  };
}

function rolePaths(): TutorialPath[] {
  if (isPlatformUser()) return [buildPlatformPath()];
  // Whoever is neither a platform nor a studio-only user gets the company introduction,
  // accountants included, so the result is never empty.
  return isStudioOnlyUser() ? [buildStudioIntroPath(), buildStudioWorkflowPath()] : [buildCompanyIntroPath()];
}

/**
 * Pairs a view with a function instead of a finished path, so that rights and data are read when
 * the catalog is asked for and not when the module loads. The support entry needs its own function
 * for the same reason: isSupportManager has to be asked for the current user. The order here is
 * the order in the catalog.
 */
const areaPaths: [ViewId, () => TutorialPath][] = [
  ["invoices", buildInvoicesPath],
  ["cash", buildCashPath],
  ["accounting", buildAccountingPath],
  ["ai", buildAssistantPath],
  ["support", () => (isSupportManager() ? buildSupportConsolePath(false) : buildSupportCustomerPath())],
];

/** What the user can learn here, in the order of the catalog. */
export function availableTutorialPaths(): TutorialPath[] {
  if (!appState.session) return [];
  // Returns before the area paths are considered, so a support-only user gets this one path and no
  // second copy of the console under the other id.
  if (isSupportOnlyUser()) return [buildSupportConsolePath(true)];
  // The filter runs before the builders, so no path is built for a view that the user may not
  // open. Example: a studio-only user who may open invoices and support, but is no support
  // manager, gets studio-intro, studio-workflow, invoices and support-customer, in this order.
  return [...rolePaths(), ...areaPaths.filter(([view]) => canOpenView(view)).map(([, build]) => build())];
}
