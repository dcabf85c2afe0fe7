/*
 * Measures how long the document work takes: a PDF table of movements, a round trip of invoices
 * through XML, and a check of one invoice against the schema. Each measure hands medianTime a
 * source of input and the work to do on it. The two XML measures throw on a bad result, so that it
 * cannot pass for a time.
 */
import { readFile } from "node:fs/promises";
import { buildAccountingTablePdf } from "../main/services/documents/pdf-writer";
import { parseFatturaPaXml } from "../main/services/invoicing/fatturapa-reader";
import { buildFatturaPaXml } from "../main/services/invoicing/fatturapa-writer";
import { validateFatturaPaXsd } from "../main/services/invoicing/xsd-validator";
import type { Snapshot } from "../shared/contracts";
import { type Benchmark, medianTime } from "./measure";
import { officialSchemaRoot } from "./official-schema";

export const documents: Benchmark = {
  name: "Documenti",
  async run(archive) {
    const same = () => archive;
    return [
      { label: "PDF di 200 righe", value: await medianTime(same, tableOfMovements) },
      { label: "1.000 fatture di 10 righe, scritte e rilette", value: await medianTime(same, writeAndRead) },
      { label: "controllo di una fattura sullo schema ufficiale", value: await schemaCheck() },
    ];
  },
};

function tableOfMovements({ companies, movements }: Snapshot): Buffer[] {
  const labels = ["Data", "Causale", "Descrizione", "Protocollo", "Origine", "Utente"];
  const file = buildAccountingTablePdf({
    title: "Prima nota",
    company: companies[0]!,
    period: "2026",
    columns: labels.map((label) => ({ label, width: 120 })),
    rows: movements
      .slice(0, 200)
      .map((item) => [item.date, item.cause, item.description, item.protocolNumber, item.origin, item.createdByName])
      .map((cells) => cells.map((cell) => cell ?? "-")),
    totals: [],
    note: "",
  });
  // Spreading walks through all that the writer gives, so pieces made on demand are made within
  // the timed call.
  return [...file];
}

function writeAndRead({ companies, customers, invoices }: Snapshot): void {
  for (const invoice of invoices.slice(0, 1000)) {
    // The lines repeat in turn until there are ten: an invoice of three uses 0, 1, 2, 0 and so on.
    // It needs at least one, since index % 0 is NaN and finds no line.
    const lines = Array.from({ length: 10 }, (_, index) => invoice.lines[index % invoice.lines.length]!);
    const xml = buildFatturaPaXml(companies[0]!, customers[0]!, { ...invoice, lines });
    if (parseFatturaPaXml(xml)[0]?.lines.length !== 10) throw new Error("Righe perse.");
  }
}

async function schemaCheck(): Promise<string> {
  const resourcesDir = officialSchemaRoot();
  // Text in place of a time lets the other two rows be shown without the schema.
  if (!resourcesDir) return "senza schema";
  const invoice = await readFile("tests/fixtures/fattura.xml", "utf8");
  const check = async (xml: string) => {
    const { issues } = await validateFatturaPaXsd({ isPackaged: true, resourcesDir }, xml);
    if (issues.length) throw new Error(issues.map(({ message }) => message).join(" "));
  };
  return medianTime(() => invoice, check);
}
