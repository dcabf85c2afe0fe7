/*
 * Puts questions and named intents to executeAiReadTools and checks which tools answer, which
 * views are offered as actions, and how each summary begins. The data are those of one firm as it
 * stands on 15 May 2026, seen by a chosen user of alfa. The helper builds a context for each call
 * and lays the changes of a case over it, so that the findings further down can state their data
 * beside the sentence and the tone they should lead to.
 */
import { expect, test } from "vitest";
import type { AiContext } from "../../../main/services/assistant/context";
import { executeAiReadTools } from "../../../main/services/assistant/tools/run";
import type { ReadTool } from "../../../shared/contracts";
import { contextOf } from "../../support/assistant";
import { firmOn } from "../../support/firm";

/**
 * The changes are spread last, so a list given by a case replaces the whole field and isn't merged
 * with it. The day is fixed because overdue and thirty-day counts are reckoned from it.
 */
const context = (changes: object = {}, userId = "partner") =>
  ({ ...contextOf(firmOn("2026-05-15"), userId, "alfa"), ...changes }) as AiContext;

test.each<[string, ...ReadTool[]]>([
  ["Mi serve un documento", "document_gaps"],
  ["Devo andare in banca per l'F24?", "f24_monitor", "bank_reconciliation"],
  [
    "Ricavi, fattura, SDI, prima nota e scadenza",
    ...(["financial_summary", "invoice_exceptions", "sdi_monitor", "accounting_balance"] as const),
  ],
  ["Quanta IVA stimata ho?"],
])("%j is looked up with %s", (question, ...tools) => {
  // The order of the ids counts as well. The last question names no tool, so the rest parameter is
  // an empty array and nothing may be looked up for it.
  expect(executeAiReadTools(question, undefined, context()).tools.map(({ id }) => id)).toEqual(tools);
});

test("an intent decides before the words; each view is offered once", () => {
  // The question speaks of an invoice, yet no invoice tool comes back, since the intent has named
  // others. Three tools lead to two actions here: the number of actions doesn't follow that of the
  // tools.
  const { tools, actions, promptContext } = executeAiReadTools("E la fattura?", "coda_commercialista", context());
  expect(tools.map(({ id }) => id)).toEqual(["studio_queue", "document_gaps", "tax_deadlines"]);
  expect(actions).toEqual([
    { id: "open-work-queue", label: "Apri clienti Studio", view: "studio", companyId: "alfa", tone: "warning" },
    { id: "open-vat", label: "Apri IVA e scadenze", view: "vat", companyId: "alfa", tone: "warning" },
  ]);
  expect(promptContext).toContain("[document_gaps] Richieste documentali 0, aperte 0,");
  const [onBoard] = executeAiReadTools("", "attivita_kanban", context({}, "bookkeeper")).actions;
  expect(onBoard).toMatchObject({ label: "Apri attività", view: "tasks" });
});

test("what is closed to the user isn't told as nothing", () => {
  const { tools, actions } = executeAiReadTools("", "dove_registro_incasso", context({}, "manager"));
  // The manager still gets the tool for the closed area, but its summary has to say "non
  // visibili". Zeros there would read as if there were no entries.
  expect(tools.map(({ id, summary }) => [id, /non visibili/.test(summary)])).toEqual([
    ["invoice_exceptions", false],
    ["bank_reconciliation", false],
    ["accounting_balance", true],
  ]);
  expect(actions.map(({ label }) => label)).toEqual([
    "Apri fatture e documenti",
    "Apri banca e riconciliazione",
    "Apri prima nota",
  ]);
});

/**
 * Shared by two closures that differ in status and month. Its two empty blockers are there to be
 * counted, which gives "2 blocchi".
 */
const closure = { companyName: "Alfa S.r.l.", period: "2026-04", completionPercentage: 40, blockers: [{}, {}] };

/** What the data hold, what the tool says of it, and whether it alarms. */
const findings: [question: string, data: object, summary: string, alarms: boolean][] = [
  [
    "ricavi",
    {},
    "Periodo maggio 2026. Ricavi 1.000,00 EUR, costi 0,00 EUR, margine lordo 1.000,00 EUR, EBITDA 3.400,00 EUR.",
    false,
  ],
  [
    "fatture",
    {},
    "Fatture attive 5, passive 4, attive non chiuse SDI 0, scartate 0, senza movimento contabile collegato 0.",
    false,
  ],
  [
    "sdi",
    { sdiLogs: [{ level: "warn" }, { level: "info" }] },
    "Log SDI visibili 2: errori 0, avvisi 1. Fatture attive con ciclo non concluso 0.",
    false,
  ],
  [
    "quadratura",
    { movements: [{ lines: [{ debit: 1, credit: 0.99 }] }] },
    "Movimenti 1, Dare 1,00 EUR, Avere 0,99 EUR, differenza 0,01 EUR, movimenti non quadrati 0.",
    false,
  ],
  [
    "quadratura",
    { movements: [{ lines: [{ debit: 1, credit: 0.98 }] }] },
    "Movimenti 1, Dare 1,00 EUR, Avere 0,98 EUR, differenza 0,02 EUR, movimenti non quadrati 1.",
    true,
  ],
  [
    "lipe",
    {
      deadlines: ["2026-05-14", "2026-05-15", "2026-06-14", "2026-06-15"].map((dueDate) => ({
        dueDate,
        status: "da_versare",
      })),
    },
    "Scadenze visibili 4, aperte 4, scadute 1, entro 30 giorni 2.",
    true,
  ],
  [
    "f24",
    { f24Items: [{ status: "pagato" }, { status: "preparato" }] },
    "F24 visibili 2, da completare 1, pagati senza quietanza 1, bloccati 0.",
    true,
  ],
  [
    "banca",
    {
      bankReconciliation: [
        { status: "riconciliato", amount: 5 },
        { status: "pagamento_scaduto", amount: 2 },
      ],
    },
    "Elementi visibili 2, da riconciliare 1, pagamenti scaduti 1, importo ancora da verificare 2,00 EUR.",
    true,
  ],
  [
    "chiusura mensile",
    {
      closureSummaries: [
        { ...closure, status: "pronta" },
        { ...closure, status: "bloccata", period: "2026-03" },
      ],
    },
    "Chiusure analizzate 2: bloccate 1, pronte 1, chiuse 0. Alfa S.r.l. 2026-03: 40% e 2 blocchi.",
    true,
  ],
  [
    "cosa cambia",
    { normativeRadar: [{ status: "non_applicabile", level: "critica" }] },
    "Nessun impatto normativo aperto",
    false,
  ],
  ["backup", {}, "Core non confermato, revisione non disponibile, eventi di sicurezza falliti visibili 0.", true],
];

// Several rows sit on either side of a limit. A difference of 0.01 between debit and credit still
// balances, 0.02 doesn't. Counted from 15 May, the deadline of 14 May is late, those of 15 May and
// 14 June lie within thirty days, and that of 15 June is one day too far, hence 1 and 2.
test.each(findings)("on %s, with %j", (question, data, summary, alarms) => {
  const { tools, actions } = executeAiReadTools(question, undefined, context(data));
  // Cut to the length of what is expected, so a summary may go on after it, and a failure still
  // shows both texts side by side.
  expect(tools[0]!.summary.slice(0, summary.length)).toBe(summary);
  expect(actions[0]!.tone).toBe(alarms ? "warning" : "primary");
});
