/*
 * Prints the assistant's answers to two text files so that they can be read side by side. One
 * application answers the benchmark questions first, then a set of prompts grouped by the users
 * who ask them. Nothing is compared, so the test fails only when a step throws or runs out of
 * time.
 */
import { writeFileSync } from "node:fs";
import { test } from "vitest";
import { aiProfessionalBenchmarkCases } from "../../../shared/ai-professional-benchmark";
import { firmOn } from "../../support/firm";
import { application } from "../../support/requests";

test("print", async () => {
  const app = application(firmOn("2026-05-15"));
  let out = "";
  const ask = async (user: string, question: string, companyId?: string) => {
    const a = await app.command(user, "ai.ask", { question, companyId });
    // The line in angle brackets gives mode, intent, engine, confidence and action views; a view
    // whose tone is warning gets an exclamation mark.
    out += `\n### [${user}${companyId ? "/" + companyId : ""}] ${question}\n<${a.evidence?.answerMode} ${a.evidence?.intent ?? ""} | ${a.evidence?.engineLabel} | ${a.evidence?.confidence} | ${a.actions?.map((x) => x.view + (x.tone === "warning" ? "!" : "")).join(",")}>\n${a.content}\n`;
  };
  for (const { question } of aiProfessionalBenchmarkCases) await ask("partner", question, "alfa");
  writeFileSync("/tmp/bench.txt", out);
  // Emptied after the first write, so the second file holds the prompts alone.
  out = "";
  const prompts: [string[], string[]][] = [
    [
      ["partner"],
      [
        "Coda Studio: mostrami i casi rossi da validare.",
        "Quali impatti del Radar normativo devo prendere in carico per il cliente attivo?",
        "Posso chiudere il periodo del cliente attivo? Indicami blocchi ed evidenze mancanti.",
        "Prepara una nota breve da inviare al cliente.",
      ],
    ],
    [
      ["bookkeeper"],
      [
        "Quali documenti sono da registrare ora?",
        "La prima nota quadra?",
        "Controlla IVA e liquidazione del periodo.",
        "Quali controlli contabili impediscono la chiusura del periodo?",
      ],
    ],
    [
      ["manager", "user-admin"],
      [
        "Cosa devo fare oggi?",
        "Ho fatture non ancora inviate?",
        "Com'e il margine del mese?",
        "Quanta IVA stimata ho?",
      ],
    ],
    [["manager", "partner", "bookkeeper", "user-admin"], ["chi mi deve ancora dei soldi?"]],
  ];
  // Each user of a group asks each of its questions, twenty in all; only the partner names a
  // company.
  for (const [users, questions] of prompts)
    for (const u of users) for (const q of questions) await ask(u, q, u === "partner" ? "alfa" : undefined);
  writeFileSync("/tmp/prompts.txt", out);
});
