/*
 * Checks the answers to everyday questions, which depend on the intent, the data and the role of
 * whoever asks. Some tests hand an intent and a context straight to `everydayAnswer` and compare
 * the lines of its text. Others send a question as the command `ai.ask` to an `application`, so
 * that the wording has to lead to the right answer as well. Where `firmOn` is used, the day is
 * 2026-05-15, and lateness is counted from it.
 */
import { expect, test } from "vitest";
import type { AiContext } from "../../../main/services/assistant/context";
import { everydayAnswer } from "../../../main/services/assistant/everyday/answers";
import { quickPrompts } from "../../../renderer/assistant/quick-prompts";
import { aiProfessionalBenchmarkCases } from "../../../shared/ai-professional-benchmark";
import { createSessionUser } from "../../../shared/auth";
import { workProfile } from "../../../shared/authorization";
import { startingCompany } from "../../../shared/companies";
import type { OperationalIntent } from "../../../shared/contracts";
import { contextOf } from "../../support/assistant";
import { invoice } from "../../support/books";
import { firmOn } from "../../support/firm";
import { application } from "../../support/requests";

/** The four texts of an answer, and how what they count stands. */
function textsOf(intent: OperationalIntent, context: AiContext): string[] {
  // The first line is a heading and is dropped.
  const [, ...lines] = everydayAnswer(intent, context).text.replaceAll("\u00a0", " ").split("\n");
  // Cuts off the label up to the first colon, so "- Label: INAIL: rata" becomes "INAIL: rata". In
  // a line without ": " `indexOf` gives -1, and the slice from 1 takes off just the first
  // character.
  return lines.map((line) => line.slice(line.indexOf(": ") + 2));
}

const blocked = { companyName: "Alfa S.r.l.", period: "2026-04", status: "bloccata", completionPercentage: 40 };
/**
 * The blocked closure comes second, and the answer still has to be about it and not about the one
 * that is ready. Its 2 of 5 checks agree with the 40 percent.
 */
const closures = [
  { ...blocked, status: "pronta", blockers: [], warnings: [] },
  { ...blocked, counts: { completed: 2, total: 5, blocked: 1 }, blockers: [{ title: "IVA", detail: "Da chiudere." }] },
];
/**
 * Each row of the radar adds its own `level`. The critical impact doesn't count there, being
 * "non_applicabile", which leaves 2 open ones, and "alta" is told before "attenzione" although it
 * stands later in the list.
 */
const impact = {
  status: "nuovo",
  title: "LIPE",
  summary: "Da inviare.",
  recommendedAction: "Invia.",
  missingData: ["F24"],
};

/**
 * An amount of 0 stands for one that nobody knows. Whether such a form is work of the day depends
 * on its age and on the deadline it points to: on 2026-05-15 the one due 29 days ago is listed,
 * but neither the one due 119 days ago nor the one whose deadline is "da_verificare".
 */
const unknownAmount = { status: "da_preparare", companyName: "Alfa S.r.l.", amount: 0 };

/** Who asks what, what the data hold, and how the texts of the answer begin. */
const answers: [userId: string, intent: OperationalIntent, data: object, texts: string[]][] = [
  [
    "manager",
    "fattura_non_inviata",
    {
      invoices: [1, 2, 3, 4, 5, 6, 7].map((n) =>
        invoice({ number: `${n}`, state: n > 1 ? "emessa" : "bozza", sdiState: "non_inviata" }),
      ),
    },
    [
      "7 fatture attive risultano non inviate allo SDI: TD01 1/2026; TD01 2/2026; TD01 3/2026; TD01 4/2026; TD01 5/2026; altre 2.",
      "1 sono ancora in bozza.",
    ],
  ],
  [
    "manager",
    "stato_sdi",
    { invoices: [invoice({ number: "8", sdiState: "scartata" }), invoice({ state: "archiviata" })] },
    [
      "Stati visibili: non inviate 0, in coda 0, inviate 0, consegnate 0, scartate 1.",
      "Non risultano log",
      "Apri lo scarto di TD01 8/2026",
    ],
  ],
  [
    "bookkeeper",
    "fattura_da_registrare",
    {
      invoices: [
        invoice({ state: "emessa", sdiState: "non_inviata" }),
        invoice({ number: "3", cycle: "passiva", state: "emessa", sdiState: "consegnata" }),
      ],
    },
    ["1 fatture risultano senza movimento contabile collegato: TD01 3/2026."],
  ],
  [
    "partner",
    "f24_da_pagare",
    {
      f24Items: [
        { status: "bloccato", title: "F24 IVA marzo", dueDate: "2026-05-14", amount: 100.1 },
        { status: "preparato", title: "F24 ritenute", dueDate: "2026-05-15", amount: 0.2 },
        { status: "pagato", dueDate: "2026-01-16", amount: 7 },
      ],
    },
    [
      "2 F24 non risultano completati; 1 sono scaduti. Totale indicativo 100,30 €.",
      "Prima del pagamento",
      "Verifica subito ritardo, presupposti e possibile ravvedimento per 'F24 IVA marzo' con scadenza 14/05/2026.",
      "Il caso richiede controllo",
      "da versare 100,10 €, scadenza 14/05/2026, in ritardo di 1 giorno",
      "da versare 0,20 €, entro il 15/05/2026",
    ],
  ],
  // The VAT of a month that still runs isn't owed, but for its advance.
  [
    "manager",
    "f24_da_pagare",
    {
      f24Items: [
        { title: "Acconto", dueDate: "2026-05-27", amount: 50, pays: { tax: "iva", period: "2026-05" } },
        { title: "IVA", dueDate: "2026-06-16", amount: 132, pays: { tax: "iva", period: "2026-05" } },
        { title: "IRES", dueDate: "2026-06-30", amount: 0 },
        { title: "INPS", dueDate: "2026-02-16", amount: 0 },
      ],
    },
    [
      "4 F24 non risultano completati; 0 sono scaduti, più 1 di importo non noto. Totale indicativo 50,00 €.",
      "",
      "",
      "",
      "da versare 50,00 €, entro il 27/05/2026",
      "periodo ancora in corso, finora 132,00 €",
      "importo non noto, entro il 30/06/2026",
    ],
  ],
  [
    "partner",
    "scadenza_fiscale",
    { deadlines: [{ status: "da_versare", type: "iva", title: "IVA", dueDate: "2026-04-16", amount: 132 }] },
    ["1 scadenze fiscali aperte; 1 scadute. Prossime: IVA 16/04/2026."],
  ],
  // A tax that is due is work of the day; one of which nobody knows whether it was ever owed is none.
  [
    "manager",
    "cosa_devo_fare_oggi",
    {
      workItems: [{ companyName: "Alfa S.r.l.", title: "Bozza", actionLabel: "Apri", priority: "medium" }],
      f24Items: [
        { status: "da_preparare", companyName: "Alfa S.r.l.", title: "IVA", dueDate: "2026-05-18", amount: 132 },
        { status: "bloccato", companyName: "Alfa S.r.l.", title: "INAIL", dueDate: "2025-02-17", amount: 0 },
      ],
    },
    [
      "Priorita operative: 2 attivita visibili. In ordine: Alfa S.r.l.: IVA; Alfa S.r.l.: Bozza.",
      "",
      "Versa IVA per Alfa S.r.l., poi passa alla priorita successiva.",
      "Il caso richiede controllo",
      "da versare 132,00 €, entro il 18/05/2026",
    ],
  ],
  // Without an amount it is some weeks long, where the client's profile says that he owes it.
  [
    "partner",
    "cosa_devo_fare_oggi",
    {
      workItems: [],
      deadlines: [
        { id: "wages", applicability: "applicabile" },
        { id: "inps", applicability: "da_verificare" },
      ],
      f24Items: [
        { ...unknownAmount, fiscalDeadlineId: "wages", title: "Ritenute aprile", dueDate: "2026-04-16" },
        { ...unknownAmount, fiscalDeadlineId: "wages", title: "Ritenute gennaio", dueDate: "2026-01-16" },
        { ...unknownAmount, fiscalDeadlineId: "inps", title: "INPS", dueDate: "2026-04-16" },
      ],
    },
    ["Priorita operative: 1 attivita visibili. In ordine: Alfa S.r.l.: Ritenute aprile."],
  ],
  [
    "manager",
    "ravvedimento_operoso",
    { f24Items: [] },
    [
      "Dai dati visibili non risultano F24 scaduti aperti, ma il ravvedimento puo riguardare violazioni non censite nell'app. Per i casi 2026 la knowledge verificata richiama l'art. 13 del D.Lgs. 472/1997",
    ],
  ],
  [
    "bookkeeper",
    "prima_nota_non_quadrata",
    {
      movements: [
        { lines: [{ debit: 100, credit: 100 }] },
        { description: "Cassa", date: "2026-05-04", lines: [{ debit: 50, credit: 40 }] },
      ],
    },
    [
      "La prima nota non quadra: Dare 150,00 €, Avere 140,00 €, differenza 10,00 €. Movimenti non bilanciati: 1.",
      "La quadratura",
      "Apri il movimento 'Cassa'",
    ],
  ],
  [
    "bookkeeper",
    "prima_nota_non_quadrata",
    { movements: [{ lines: [{ debit: 1000.01, credit: 1000 }] }] },
    ["La prima nota risulta quadrata: Dare 1.000,01 €, Avere 1.000,00 €, differenza 0,01 € su 1 movimenti."],
  ],
  [
    "partner",
    "scadenza_fiscale",
    {
      deadlines: [
        { status: "completata", title: "Fatta", dueDate: "2026-05-01" },
        { status: "da_versare", type: "inps", title: "Contributi", dueDate: "2026-05-18" },
      ],
    },
    ["1 scadenze fiscali aperte; 0 scadute. Prossime: Contributi 18/05/2026. Riferimento INPS 2026"],
  ],
  [
    "partner",
    "scadenza_fiscale",
    {
      deadlines: [
        { status: "scaduta", title: "INAIL: autoliquidazione", dueDate: "2026-02-16" },
        { status: "da_preparare", title: "LIPE 1 trimestre", dueDate: "2026-06-01" },
        { status: "da_preparare", title: "LIPE 1 trimestre", dueDate: "2026-06-01" },
      ],
    },
    ["2 scadenze fiscali aperte; 0 scadute. Prossime: LIPE 1 trimestre 01/06/2026."],
  ],
  [
    "partner",
    "chiusura_contabile",
    { closureSummaries: closures },
    [
      "Alfa S.r.l., periodo 2026-04: stato bloccata, avanzamento 40%, 2/5 controlli completati e 1 bloccati.",
      "1 blocchi impediscono la chiusura. Primo blocco: IVA - Da chiudere.",
      "Risolvi 'IVA'",
    ],
  ],
  [
    "partner",
    "radar_normativo",
    {
      normativeRadar: [
        { ...impact, level: "attenzione" },
        { ...impact, level: "critica", status: "non_applicabile" },
        { ...impact, level: "alta", title: "F24", professionalValidation: true },
      ],
    },
    [
      "2 impatti aperti. Priorita alta: F24. Da inviare.",
      "F24",
      "Invia. Dopo il controllo",
      "Il caso richiede controllo del professionista sulla fonte",
    ],
  ],
  [
    "partner",
    "report_studio",
    {
      studioReports: [
        { title: "Aprile", generatedAt: "2026-05-02T09:00:00.000Z" },
        { title: "Maggio", generatedAt: "2026-06-01T08:00:00.000Z", metrics: { openIssues: 2, margin: 10 } },
      ],
    },
    ["Ultimo report: 'Maggio', generato il 01/06/2026. Punti aperti 2; margine 10,00 €."],
  ],
  [
    "manager",
    "attivita_kanban",
    {
      kanbanCards: [
        { status: "archived", title: "Vecchia", dueDate: "2026-01-01" },
        { status: "todo", title: "Banca", assignee: "nessuno" },
        { status: "doing", title: "IVA", dueDate: "2026-05-14", priority: "high" },
      ],
    },
    [
      "2 schede Kanban aperte, 1 scadute e 1 non assegnate.",
      "Le schede",
      "Apri 'IVA'",
      "Il caso richiede controllo del professionista.",
    ],
  ],
  [
    "partner",
    "richiesta_cliente",
    { documentRequests: [{ status: "respinta", title: "Visura" }, { status: "verificata" }] },
    [
      "1 richieste cliente aperte: 0 in attesa e 0 caricate o in verifica.",
      "Visura (respinta)",
      "Controlla il fascicolo",
    ],
  ],
  [
    "manager",
    "sicurezza_backup",
    { security: { settings: { encryptionAtRest: true }, recentEvents: [] } },
    [
      "Archivio cifrato attivo; MFA non attiva; ultimo backup non disponibile; eventi falliti recenti 0.",
      "Non risulta",
      "Crea un backup cifrato",
    ],
  ],
  [
    "user-admin",
    "core_sync",
    { core: { connected: true, revision: 42 } },
    ["La sessione usa il gateway centrale Telvara Core, revisione dati 42."],
  ],
  // At break-even the balance has no line for the result.
  [
    "manager",
    "bilancio_gestionale",
    {
      balance: {
        year: 2026,
        profitAndLoss: [
          { code: "705.002", amount: 9 },
          { code: "610.001", amount: -9 },
        ],
        assets: [],
        liabilities: [],
        closingSteps: [],
        regimeControls: [],
      },
    },
    ["Analisi di bilancio gestionale 2026. Conto economico: risultato 0,00 €."],
  ],
  ["manager", "chiusura_contabile", {}, ["La chiusura contabile guidata e riservata"]],
  [
    "partner",
    "bilancio_gestionale",
    { balance: undefined, companyCount: 3 },
    ["Non e disponibile", "Seleziona una sola azienda"],
  ],
];

// The edges in the rows matter: an F24 due on 14 May is one day late, and one due on the 15th
// isn't late yet. Paid forms stay out of the total, so 100.10 + 0.20 gives 100,30 € without the 7.
// Of seven invoices five are named and the rest is counted as "altre 2".
test.each(answers)("%s asks %s", (userId, intent, data, texts) => {
  // The row's data replace whole fields of the firm's context and aren't merged into them: the
  // `f24Items` of a row are all the forms there are, while fields it doesn't name keep the firm's
  // values. An explicit `undefined`, as for `balance`, overrides as well.
  const context = { ...contextOf(firmOn("2026-05-15"), userId, "alfa"), ...data } as AiContext;
  const answer = textsOf(intent, context);
  // Each expected text is compared only with the beginning of the line in its place. An empty one
  // therefore accepts whatever is there and serves to reach a later line, and lines after the last
  // expected text aren't looked at. If the answer has too few lines, `slice` on undefined throws
  // and the test fails.
  expect(texts.map((text, place) => answer[place]!.slice(0, text.length))).toEqual(texts);
});

test("an F24 that was typed by hand counts as late, too", async () => {
  const app = application(firmOn("2026-05-15"));
  // The form is entered by command and not put into the data beforehand. The question has to go to
  // the same `app`, or it wouldn't find the document.
  await app.command("partner", "cash.createDocument", {
    companyId: "delta",
    type: "f24",
    direction: "uscita",
    date: "2026-04-01",
    dueDate: "2026-04-16",
    subjectType: "altro",
    subjectName: "Agenzia delle Entrate",
    category: "F24 tributi",
    description: "Tributi vari",
    amount: 1500,
    vatRate: 0,
    paymentStatus: "non_pagato",
    accountCode: "260.001",
    deductible: "si",
  });
  const { content } = await app.command("partner", "ai.ask", { question: "Ci sono F24 scaduti?", companyId: "delta" });
  // From 16 April to 15 May it is 14 + 15 = 29 days. The flag `m` ties `^` and `$` to a single
  // line, so other lines may stand around it.
  expect(content.replaceAll("\u00a0", " ")).toMatch(
    /^- .*1\.500,00 €, scadenza 16\/04\/2026, in ritardo di 29 giorni$/m,
  );
});

test("what falls due later is not called overdue where nothing is", async () => {
  // Due in 2099, neither bill is late. `as const` keeps "passiva" a literal type when the object
  // is spread into `invoice`.
  const owed = {
    companyId: "company-initial",
    cycle: "passiva",
    dueDate: "2099-12-31",
    supplierName: "Rossi",
  } as const;
  const app = application({
    // Taxes have fallen due since, of which nobody knows the amount.
    companies: [{ ...startingCompany(), createdAt: "2026-01-01" }],
    invoices: ["1", "2"].map((id) => invoice({ ...owed, id, number: id })),
  });
  const { content } = await app.command("admin", "ai.ask", { question: "Ci sono pagamenti scaduti?" });
  // "Nessun ritardo" is limited to payments of a known amount, and what is merely open follows as
  // a remainder, not as a delay.
  expect(content.replaceAll("\u00a0", " ")).toMatch(
    /^Nessun ritardo tra i versamenti di importo noto\. Da pagare ai fornitori \+ Da versare: restano 2\.440,00 €/,
  );
});

// The first four rows ask for a module outside the role, and the answer names it in place of
// figures. The last three are open to the role and must not be refused.
test.each<[userId: string, intent: OperationalIntent, situation: RegExp]>([
  ["bookkeeper", "coda_commercialista", /^Il modulo coda Studio non e disponibile nel perimetro del ruolo Contabile o/],
  ["partner", "sicurezza_backup", /^Il modulo sicurezza e backup non .* ruolo Commercialista\/Studio o/],
  ["manager", "prima_nota_non_quadrata", /^Il modulo prima nota non e disponibile/],
  ["manager", "core_sync", /^Il modulo Telvara Core non e disponibile/],
  // He sees the same on his own screens.
  ["bookkeeper", "stato_sdi", /^Stati visibili: /],
  ["manager", "scadenza_fiscale", /^\d+ scadenze fiscali aperte/],
  ["manager", "iva_da_controllare", /^IVA stimata nel cruscotto [\d.,]+ €\.$/],
])("%s, who asks %s, hears what is open to him", (userId, intent, situation) => {
  expect(textsOf(intent, contextOf(firmOn("2026-05-15"), userId, "alfa"))[0]).toMatch(situation);
});

test("who doesn't see the journal hears all the same which of his invoices are wrong", () => {
  const firm = firmOn("2026-05-15");
  // The copy has another id but the same number, so the answer calls both of them 3/2026.
  const twice = firm.invoices.filter(({ id }) => id === "alfa-passiva-3").map((one) => ({ ...one, id: "again" }));
  const { text } = everydayAnswer(
    "prima_nota_non_quadrata",
    contextOf({ ...firm, invoices: [...firm.invoices, ...twice] }, "manager"),
  );
  // Without the flag `m`, `$` is the end of the text, so the hint has to be its last line.
  expect(text).toMatch(/\n- Fattura 3\/2026 .* forse doppia di Fattura 3\/2026 [^\n]*$/);
});

test("where one works is told to everybody", () => {
  const context = contextOf(firmOn("2026-05-15"), "manager");
  // `core` is replaced as a whole and has no revision here. The manager is refused the details of
  // this module, but still learns where his session works.
  const told = (connected: boolean) => everydayAnswer("core_sync", { ...context, core: { connected } }).text;
  expect([told(true), told(false)]).toEqual([
    expect.stringMatching(/\n- Questa sessione e collegata al server centrale$/),
    expect.stringMatching(/\n- Questa sessione lavora sull'archivio di questo computer, senza server centrale$/),
  ]);
});

/**
 * Tells a refusal by its wording. The flag `m` lets `^` match at every line, so a refusal further
 * down in an answer counts, too. The flag `g` must stay away: `test` would keep its position
 * between calls, and the loops below could miss matches.
 */
const refusals =
  /^Non ho elementi sufficienti|^Questa richiesta non rientra|non e disponibile nel perimetro|e riservat[ao]/m;

test("the questions that are offered lead to answers", async () => {
  const app = application(firmOn("2026-05-15"));
  for (const userId of ["partner", "bookkeeper", "manager", "user-admin"]) {
    // The prompts are listed by work profile, which is taken from the session and not from the
    // user's id.
    const session = createSessionUser(app.data, app.data.users.find(({ id }) => id === userId)!);
    for (const { question } of quickPrompts[workProfile(session)]) {
      // A refusal passes only where the answer also has a list. The question is given to `expect`
      // as its message, so a failure names it.
      const { content } = await app.command(userId, "ai.ask", { question, companyId: "alfa" });
      // Whoever doesn't see the firm's checklist is told of what his own views have.
      expect(content.includes("\n- ") || !refusals.test(content), question).toBe(true);
    }
  }
});

test("every reference question has an answer", async () => {
  const app = application(firmOn("2026-05-15"));
  // Collected and compared at the end, so that a failure shows all unanswered questions at once.
  const unanswered: string[] = [];
  for (const { area, question } of aiProfessionalBenchmarkCases) {
    // The partner is refused the module for security and backups, as a table above has it, so the
    // manager asks those questions.
    const userId = area === "sicurezza" ? "manager" : "partner";
    const { content } = await app.command(userId, "ai.ask", { question, companyId: "alfa" });
    // Stricter than with the prompts: a list beside the refusal doesn't help.
    if (refusals.test(content)) unanswered.push(question);
  }
  expect(unanswered).toEqual([]);
});

// The wording varies in capitals and question marks, and a question needn't share its key word
// with the title: "mastrini" leads to the guide on the chart of accounts.
test.each([
  ["come faccio una fattura?", "Creare una fattura"],
  ["Come registro uno scontrino?", "Caricare scontrini, ricevute ed estratti conto"],
  ["Ho sbagliato l'importo di uno scontrino, come lo correggo?", "Correggere una registrazione"],
  ["posso cancellare una fattura?", "Correggere una fattura con una nota"],
  ["fattura scartata, cosa faccio", "Fattura scartata"],
  ["non riesco a inviare la fattura", "Inviare una fattura allo SDI"],
  ["come registro una fattura passiva", "Registrare le fatture"],
  ["come inserisco un cliente nuovo", "Clienti e fornitori"],
  ["come pago l'f24", "Dal modello al pagamento confermato"],
  ["dove trovo i mastrini", "Piano dei conti, causali e centri"],
  ["ho dimenticato la password", "Accessi e password"],
])("whoever asks %j reads how it is done", async (question, title) => {
  const { content, evidence } = await application().command("accountant", "ai.ask", { question });
  // The title goes into the pattern unescaped, which works as long as it has no character that is
  // special in regular expressions; one with a question mark or brackets would need escaping.
  expect(content).toMatch(new RegExp(`^${title}:\n- `));
  // The section named first as evidence has to be the guide that the text opens with; its other
  // fields aren't compared.
  expect(evidence!.retrievalSections![0]).toMatchObject({ title });
});
